#include "workshop/editor/part_places.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::PartPlaces {

namespace {

// Guns store their place relative to their seat, in the axes of what carries them.
Basis gun_axes(const DesignContext& design, const Dict& gun) {
  if (const Dict parent = WeaponLayout::gun(design.design, int(gun.dict("mg").whole("parent")));
      !parent.empty()) {
    return WeaponLayout::gun_pose(design, parent).basis;
  }
  return WeaponLayout::host_pose(design, host_of(gun)).basis;
}

}  // namespace

Shared<MountFrames> frames(const DesignContext& design, std::string_view list, const Dict& part) {
  return list == "armor" && part.has("era") ? ReactiveMounts::frames(design) : Plate::frames(design);
}

Vec3 point(const DesignContext& design, std::string_view list, const Dict& part) {
  if (list == "armor" || list == "optics") return Plate::pose(part, *frames(design, list, part)).origin;
  if (list == "hatches") return WeaponLayout::host_pose(design, host_of(part)) * part.vec3("p");
  if (list == "accessories") return Addons::pose(part, *Plate::frames(design), design).origin;
  if (list == "modules") return Design::part_pose(design, part).origin;
  if (list == "guns") return WeaponLayout::gun_pose(design, part).origin;
  if (list == "turrets") return WeaponLayout::turret_pose(design, part).origin;
  return part.vec3("p");
}

void move(const Dict& design, std::string_view list, Dict part, const Vec3& at, bool snap) {
  const DesignContext context(design);
  const auto shift = [&](const Basis& axes) {
    const Vec3 way = at - point(context, list, part);
    part.set("p", numbers(part.vec3("p") + glm::transpose(axes) * way));
  };

  if (list == "armor") {
    Plate::move(part, *frames(context, list, part), at);
  } else if (list == "optics") {
    const Shared<MountFrames> all = Plate::frames(context);
    const MountFrame* frame = Plate::frame_for(*all, part.dict("mount"));
    const Dict made = frame ? Observation::make(int(part.whole("type")), *frame, at) : Dict();
    if (made.empty()) return;
    part.set("mount", made["mount"]);
    part.set("p", made["p"]);
  } else if (list == "hatches") {
    const Value before = part["p"];
    part.set("p", numbers(WeaponLayout::host_pose(context, host_of(part)).inverse() * at));
    const int host = host_of(part);
    if (!Hatch::resolve(part, context.structure(host), Hull::solids(context, host))) part.set("p", before);
  } else if (list == "accessories") {
    Addons::move(part, *Plate::frames(context), at, snap, context);
  } else if (list == "modules") {
    Design::set_part_point(context, part, at);
  } else if (list == "guns") {
    shift(gun_axes(context, part));
  } else if (list == "turrets") {
    shift(Basis(1.0));
  } else {
    part.set("p", numbers(at));
  }
}

}  // namespace tess::PartPlaces
