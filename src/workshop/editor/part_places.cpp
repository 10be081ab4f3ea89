/*
 * Turns the place that each list stores for its parts into a pose in vehicle space, and turns a
 * wanted point there back into what the list stores. `pose` reads, `place` writes the reverse, and
 * both choose by the name of the list, so a new way of storing needs a branch in each. `move`
 * wraps `place` and undoes it if the part could no longer be stored. `shifts` compares the poses
 * of two versions of a design.
 */
#include "workshop/editor/part_places.hpp"

#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::PartPlaces {

namespace {

// Guns store their place relative to their seat, in the axes of what carries them.
Basis gun_axes(const DesignContext& design, const Dict& gun) {
  // A gun may sit on another gun: then the axes are those of the parent's own pose, else those of
  // its host.
  if (const Dict parent = WeaponLayout::gun(design.design, int(gun.dict("mg").whole("parent")));
      !parent.empty())
    return WeaponLayout::gun_pose(design, parent).basis;
  return WeaponLayout::host_pose(design, host_of(gun)).basis;
}

}  // namespace

Shared<MountFrames> frames(const DesignContext& design, std::string_view list, const Dict& part) {
  return list == "armor" && part.has("era") ? ReactiveMounts::frames(design) : Plate::frames(design);
}

Transform pose(const DesignContext& design, std::string_view list, const Dict& part) {
  if (list == "armor" || list == "optics") return Plate::pose(part, *frames(design, list, part));
  // `p` is in the space of the host, whose pose brings it to vehicle space; `place` applies the
  // inverse.
  if (list == "hatches") return at(WeaponLayout::host_pose(design, host_of(part)) * part.vec3("p"));
  if (list == "accessories") return Addons::pose(part, *Plate::frames(design), design);
  if (list == "modules") return Design::part_pose(design, part);
  if (list == "guns") return WeaponLayout::gun_pose(design, part);
  if (list == "turrets") return WeaponLayout::turret_pose(design, part);
  return at(part.vec3("p"));
}

int bound_axis(const DesignContext& design, std::string_view list, const Dict& part) {
  // About 14°. A normal of (0, 0.98, 0.2) gives axis 1; one tilted by 20° has 0.94 at most along
  // its nearest axis and binds none. Other lists keep the zero normal and so get −1.
  constexpr double ALONG = 0.97;  // cosine
  Vec3 normal(0.0);
  if (list == "hatches")
    normal = WeaponLayout::host_pose(design, host_of(part)).direction(part.vec3("normal"));
  if (list == "optics") {
    const MountFrame* frame = Plate::frame_for(*Plate::frames(design), part.dict("mount"));
    if (frame) normal = frame->basis[2];
  }
  for (int axis = 0; axis < 3; ++axis)
    if (std::abs(normal[axis]) > ALONG) return axis;
  return -1;
}

std::vector<WorkshopSpace::Shift> shifts(const DesignContext& before, const DesignContext& now,
                                         std::string_view list) {
  std::vector<WorkshopSpace::Shift> found;
  const auto compare = [&](const Array& old_parts, const Array& parts, int side, const auto& pose_of) {
    // Parts are paired by index, up to the shorter list: of 3 old and 4 new ones, the fourth is
    // left out.
    for (std::size_t i = 0; i < std::min(parts.size(), old_parts.size()); ++i) {
      const Dict was = old_parts.dict(i), is = parts.dict(i);
      if (was == is) continue;
      ScenePick pick{
          .kind = ScenePick::Kind::PART, .collection = std::string(list), .index = int(i), .side = side};
      // Armor is picked by face, which here holds the index, and turrets by id.
      if (list == "armor") pick = {.kind = ScenePick::Kind::ADD_ON, .face = int(i)};
      if (list == "turrets") pick = {.kind = ScenePick::Kind::TURRET, .turret = id_of(is)};
      // Undoes the old pose, then applies the new one: for a part that only slid from x = 1 to x =
      // 3, a shift by 2.
      found.push_back({pick, pose_of(now, is) * pose_of(before, was).inverse()});
    }
  };
  const Dict &old_design = before.design, &design = now.design;
  // Wheels have a list for each side. An axle is one entry for both, so a changed one gives two
  // shifts.
  for (const int side : {0, 1}) {
    if (list == "wheels") {
      compare(old_design.array(list).array(std::size_t(side)), design.array(list).array(std::size_t(side)),
              side, [&](const DesignContext& context, const Dict& wheel) {
                return at(Design::wheel_center(context.design, side, wheel));
              });
    } else if (list == "road_wheels") {
      compare(old_design.dict("road").array("axles"), design.dict("road").array("axles"), side,
              [&](const DesignContext&, const Dict& axle) { return at(RoadLayout::center(axle, side)); });
    }
  }
  if (list != "wheels" && list != "road_wheels") {
    compare(old_design.array(list), design.array(list), -1,
            [&](const DesignContext& context, const Dict& part) { return pose(context, list, part); });
  }
  return found;
}

namespace {

void place(const DesignContext& context, std::string_view list, Dict part, const Vec3& at, bool snap) {
  // Adds the missing way to the old `p`, turned into the carrier's axes; the transpose is the
  // inverse of a pure rotation. The seat itself needn't be known.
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
    // Without a frame or a device that fits, nothing has been written yet and the part stays as it
    // was.
    if (made.empty()) return;
    part.set("mount", made["mount"]);
    part.set("p", made["p"]);
  } else if (list == "hatches") {
    const Value before = part["p"];
    part.set("p", numbers(WeaponLayout::host_pose(context, host_of(part)).inverse() * at));
    const int host = host_of(part);
    // The new point has to be in `p` before `resolve` looks at the part; if that fails, the old
    // one returns.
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

}  // namespace

void move(const Dict& design, std::string_view list, Dict part, const Vec3& at, bool snap) {
  const DesignContext context(design);
  const Dict before = part.copy();
  const bool sound = Design::storable_part(context, list, part);
  place(context, list, part, at, snap);
  // A part that couldn't be stored even before may go anywhere, or it could never be moved out of
  // its bad place.
  if (!sound || Design::storable_part(context, list, part)) return;
  // Emptied and refilled rather than replaced, since the caller holds this same dictionary;
  // clearing also removes keys that the move added.
  part.clear();  // it would have left the vehicle
  part.merge(before);
}

}  // namespace tess::PartPlaces
