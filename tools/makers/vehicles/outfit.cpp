// What sits on the skin: hatches, vision devices, accessories, reactive and composite armour.

#include <cmath>

#include "kit/outputs.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "vehicles/yard.hpp"

namespace tess {

// `where.near` is in the host's space and is brought into vehicle space before the search, which
// is limited to the given host and face. The result refers to one of `frames`, so callers keep the
// frames in a local for as long as they use the spot.
MountSpot Yard::spot(const MountFrames& frames, const Where& where) const {
  const Vec3 at = WeaponLayout::host_pose(design_, where.host) * where.near;
  const auto found = Plate::nearest(frames, at, {.host = where.host, .face = where.face});
  if (!found) give_up("there is no such face");
  return *found;
}

// ---- Crew openings

void Yard::hatch(std::string_view style, int host, const Vec2& at, const Dict& fields) {
  // `at` holds x and z. A ray from 5 m up goes straight down onto the host's solids, so the hatch
  // takes its height and its tilt from the roof it hits.
  const auto skin = Hull::skin_hit(Hull::solids(design_, host), {at.x, 5, at.y}, -UP);
  if (!skin) give_up("there is no roof under the hatch");
  Dict hatch = Hatch::defaults(style);
  hatch.set("turret_id", double(host));
  hatch.set("p", numbers(skin->point));
  hatch.set("normal", numbers(skin->normal));
  hatch.merge(fields);
  // Inserted before the check, because the layouts are worked out from the design. If the new id
  // is not among the fittings, the hatch found no room and the build stops.
  const int id = WeaponLayout::insert(design_, "hatches", hatch);
  const auto seated = Hatch::layouts(design_, host);
  if (std::ranges::none_of(*seated, [&](const Hatch::Fitting& one) { return id_of(one.part) == id; }))
    give_up("there is no room for a " + std::string(style));
}

// `near` is a wish in the host's space; the recommendation decides the final place. An empty
// record means that no face would do.
void Yard::optic(int kind, int host, const Vec3& near) {
  const Vec3 at = WeaponLayout::host_pose(design_, host) * near;
  const Dict device = Observation::recommend(design_, kind, at, host);
  if (device.empty()) give_up("no face takes the vision device");
  design_.make_array("optics").push(device);
}

// ---- Accessories

namespace {

// Dict and Array are handles on shared data, so pushing through a const design still changes it.
// Launchers go through insert, as hatches and weapons' parts that need an id do.
void add(const Dict& design, Dict part) {
  if (part.is("type", Smoke::KIND))
    WeaponLayout::insert(design, "accessories", part);
  else
    Array(design.array("accessories")).push(part);
}

// Launchers on a wall look away from it. Turned like this, those of both sides lay one curtain
// between the vehicle and whoever stands ahead.
void aim_ahead(const Dict& launcher, const Vec3& wall) {
  constexpr double ASIDE = 18;  // degrees off the front
  // Angles grow to the left, and the azimuth counts from the wall's normal. A right wall faces -90
  // and wants -18, so it gets 72; a left wall faces 90 and gets -72.
  const double facing = degrees(std::atan2(-wall.x, -wall.z)), wanted = wall.x > 0 ? -ASIDE : ASIDE;
  Smoke::configure(launcher).merge(
      {{"azimuth", std::round(wanted - facing)}, {"spacing", 0.23}});  // none fires into the next
}

}  // namespace

void Yard::accessory(std::string_view kind, const Where& where, const Dict& fields, Sides sides) {
  const auto frames = Plate::frames(design_, true);
  const MountSpot place = spot(*frames, where);
  Mounts::add_accessory(design_, kind, place);
  // Relies on the new accessory being the last in the array. `part` shares its data with that
  // record, so the merges below change the design itself.
  Dict part = design_.array("accessories").back().dict();
  // Comes before the caller's fields, so that an explicit azimuth wins over the computed one.
  if (kind == Smoke::KIND) aim_ahead(part, place.frame->basis[2]);
  part.merge(fields);
  if (sides == Sides::ONE) return;
  // Copied after the merge, so the twin carries the caller's fields too. Without copy() both names
  // would mean one record.
  Dict twin = part.copy();
  if (!Addons::reflect(part, twin, *frames, where.host)) give_up("the accessory has no mirror image");
  if (kind == Smoke::KIND) Smoke::mirror_config(part, twin);
  add(design_, twin);
}

void Yard::loose(std::string_view kind, int host, const Transform& at, Sides sides) {
  const Transform body = WeaponLayout::host_pose(design_, host);
  const auto place = [&](const Transform& stands) {
    Dict part{{"type", kind}};
    Addons::bind(part, Addons::Carrier::BODY, 0, host, body, body * stands);
    add(design_, part);
  };
  place(at);
  // The mirror image is taken in the host's space: x changes sign and the basis is mirrored with
  // it.
  if (sides == Sides::BOTH) place({mirrored(at.basis), at.origin * Vec3(-1, 1, 1)});
}

void Yard::fender_load(std::string_view kind, double z) {
  for (const Dict& cover : records(design_, "armor")) {
    const Vec3 at = cover.vec3("p");
    // Takes the first cover on the right; loose() then serves the left side by mirroring. skirts()
    // must have run before.
    if (!External::is_covered(cover) || at.x < 0) continue;
    // Thickness is in millimetres, so dividing by 2000 gives half of it in metres: 4 mm adds 0.002
    // m.
    const double top = at.y + cover.real("height") / 2 + cover.real("thickness") / 2000;
    // `reach` runs inward from the outer wall, so half of it leads to the middle of the shelf.
    const double x = at.x - cover.dict("skirt_cover").real("reach") / 2;
    loose(kind, 0, pose_at({x, top, z}, {0, 90, 0}), Sides::BOTH);
    return;
  }
  give_up("there is no fender");
}

// ---- Armour

void Yard::tiles(int model, const Where& where, Cell count, Sides sides) {
  constexpr double GAP = 0.012;  // m
  const auto surfaces = ReactiveMounts::frames(design_);
  const MountSpot middle = spot(*surfaces, where);
  const Dict model_tile = ERA::new_part(model);
  const Vec2 pitch = Vec2(model_tile.real("width"), model_tile.real("height")) + GAP;
  for (int row = 0; row < count.y; ++row) {
    for (int column = 0; column < count.x; ++column) {
      // Counts from the middle of the grid. With six columns the first lies 2.5 pitches to one
      // side and the last 2.5 to the other.
      const Vec2 away = (Vec2(column, row) - Vec2(count.x - 1, count.y - 1) / 2.0) * pitch;
      const Vec3 at = middle.point + middle.frame->basis * Vec3(away, 0);
      const Dict tile = ReactiveMounts::snap(model_tile.copy(), *middle.frame, at, *surfaces);
      WeaponLayout::insert(design_, "armor", tile);
      if (sides == Sides::ONE) continue;
      const Dict twin = tile.copy();
      ReactiveMounts::reflect(tile, twin, *surfaces, where.host);
      WeaponLayout::insert(design_, "armor", twin);
    }
  }
}

void Yard::girdle(int model, int turret, double height, std::initializer_list<double> angles,
                  ERA::Layout layout) {
  // Read once before the loop, so each tile is placed against the same surfaces.
  const auto surfaces = ReactiveMounts::frames(design_);
  const Transform host = WeaponLayout::host_pose(design_, turret);
  for (const double angle : angles) {
    const Vec3 out = rotation(UP, -radians(angle)) * FORWARD;  // to the right
    // The ray starts 4 m out from the turret's axis and runs 4 m back to it, so it meets the wall
    // from outside. Angles should stay clear of 0, where a tile and its twin would overlap.
    const auto place = ReactiveMounts::cast(*surfaces, host * (out * 4.0 + UP * height), -out, 4,
                                            {.host = turret, .support = 0});
    if (!place) give_up("no wall for a reactive tile");
    const Dict tile =
        ReactiveMounts::snap(ERA::new_part(model, layout), *place->frame, place->point, *surfaces);
    WeaponLayout::insert(design_, "armor", tile);
    const Dict twin = tile.copy();
    ReactiveMounts::reflect(tile, twin, *surfaces, turret);
    WeaponLayout::insert(design_, "armor", twin);
  }
}

void Yard::composite(const Dict& scheme, const Where& where, const Dict& fields, const Dict& settings,
                     Sides sides) {
  const auto frames = Plate::frames(design_, true);
  const MountSpot place = spot(*frames, where);
  Dict part = Composite::make(scheme, int(settings.whole("shape")), false, settings.flag("fit", true));
  part.dict("composite").merge(settings);
  Plate::attach(part, *place.frame, place.point, true, settings.real("gap"));
  // Merged after attaching, so the caller's size or position has the last word, and before the
  // copy, so the twin gets it too.
  part.merge(fields);
  WeaponLayout::insert(design_, "armor", part);
  if (sides == Sides::ONE) return;
  const Dict twin = part.copy();
  if (!Composite::reflect(part, twin, *frames, where.host)) give_up("the module has no mirror image");
  WeaponLayout::insert(design_, "armor", twin);
}

}  // namespace tess
