// Skirts and track covers: groups of add-on plates along both sides of the hull.

#include "kit/outputs.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "vehicles/yard.hpp"

namespace tess {

namespace {

// What lies beside the hull, for one side; x counts outward.
struct Flank {
  // 1 for the right side, -1 for the left. Multiplying an outward distance by it gives a vehicle
  // x.
  double side = 1;
  MountFrames frames;  // those that face this way
  Box hull, gear;      // vehicle space

  Vec3 out() const { return RIGHT * side; }
  // How far a box extends outward. On the left a box with low.x = -1.1 reaches 1.1.
  double reach(const Box& box) const { return side > 0 ? box.high.x : -box.low.x; }
};

Flank flank(const DesignContext& context, double side) {
  Flank flank{.side = side};
  for (const MountFrame& frame : *Plate::frames(context)) {
    if (frame.host != 0) continue;
    // Done before the test for direction, so the box spans the whole hull, both sides included.
    for (const Vec2& corner : frame.polygon) flank.hull.add(frame.to_vehicle(corner));
    // basis[2] is the outward normal. The limit of 0.18 drops faces turned more than about 80
    // degrees from sideways, such as a straight front plate.
    if (frame.present && frame.basis[2].x * side > 0.18) flank.frames.push_back(frame);
  }
  for (const Box& box : *Clearance::running_space(context))
    if (box.center().x * side > 0) flank.gear.add(box);
  return flank;
}

// Hangs a plate on the nearest face inward of `anchor`, so that it stands at `pose`.
void hang(const Dict& plate, const Flank& flank, const Vec3& anchor, const Transform& pose) {
  // Looks inward from the anchor first and takes the nearest face when that misses. The face is
  // what carries the plate; the plate's own place is `pose`.
  auto face = External::face_inward(flank.frames, 0, anchor, flank.out());
  if (!face) face = Plate::nearest(flank.frames, anchor);
  if (!face) give_up("no side to hang the skirt on");
  External::install(plate, *face->frame, face->point, pose);
}

Dict fresh(const Dict& group, const Flank& flank, int slot) {
  Dict plate = External::fresh(int(group.whole("kind")));
  for (const char* key : {"height", "thickness", "material"}) plate.set(key, group[key]);
  // Needs the id that inserting the group gives it, so the group must be in the design first.
  plate.dict("external")
      .merge(
          {{"group", group["id"]}, {"slot", double(slot)}, {"side", flank.side}, {"flip", flank.side > 0}});
  External::set_shape(plate, int(group.whole("shape")));
  return plate;
}

double ground(const Dict& design) {
  // Starts at infinity, so the design needs at least one wheel for a usable height.
  double low = INF;
  for (const Dict& wheel : records(design.array("wheels").array(0)))
    low = std::min(low, Design::wheel_center(design, 0, wheel).y - wheel.real("radius"));
  return low - Tracks::ground_clearance(design.dict("running").real("belt_thickness"));
}

// One cover over the whole track, folded down at both ends.
Dict track_cover(const Dict& design, const Dict& group, const Flank& flank, const Dict& edits) {
  const double depth = group.real("thickness") / 1000, height = group.real("height");
  const Box& gear = flank.gear;
  const double half = gear.size().z * group.real("length_scale") / 2 + 0.105 + depth / 2;
  const double front = gear.center().z - half - group.real("front_extension");
  const double rear = gear.center().z + half + group.real("rear_extension");
  const double wall =
      std::max(flank.reach(flank.hull), flank.reach(gear)) + 0.055 + group.real("lateral") + depth / 2;
  const double inner = flank.side > 0 ? gear.low.x : -gear.high.x;
  // The wished height gives way where it would touch the gear: the top stays at least 0.095 m
  // above it.
  const double top =
      std::max(ground(design) + group.real("ground_gap") + height, gear.high.y + 0.095 + depth / 2);

  Dict plate = fresh(group, flank, 0);
  Dict cover = Long::cover_for(int(group.whole("kind")));
  cover.set("ribs", group["count"]);
  // The folds begin beyond the gear, so that nothing above it bends down.
  cover.set("front_run", std::min(cover.real("front_run"), gear.low.z - front - 0.02 - depth));
  cover.set("rear_run", std::min(cover.real("rear_run"), rear - gear.high.z - 0.02 - depth));
  // Comes after the limits on the folds and before the reach, so edits can change the folds, while
  // `reach` is computed regardless.
  cover.merge(edits);
  cover.set("reach", clamp(wall - inner + 0.03, 0.14, 4.5));
  // An end less than 0.07 m beyond the gear has no room for a deep fold, so its drop is set to
  // 0.08.
  if (front > gear.low.z - 0.07) cover.set("front_drop", 0.08);
  if (rear < gear.high.z + 0.07) cover.set("rear_drop", 0.08);
  plate.set("width", rear - front);
  plate.set("skirt_cover", cover);
  const Vec3 center{flank.side * wall, top - height / 2, (front + rear) / 2};
  // Kept below the hull's top edge, so that the look inward does not pass over the hull.
  hang(plate, flank, {center.x, std::min(top - 0.065, flank.hull.high.y - 0.02), center.z},
       {facing(-flank.out()), center});
  return plate;
}

// One piece of a row, between two places along the hull.
Dict panel(const Dict& group, const Flank& flank, const Box& gear, int slot, double from, double to) {
  const double depth = group.real("thickness") / 1000, height = group.real("height");
  const double y = flank.hull.center().y + group.real("vertical");
  const double clear = std::max(flank.reach(flank.hull), flank.reach(gear)) + 1.18 * depth + 0.085;
  Dict plate = fresh(group, flank, slot);
  plate.set("width", to - from);
  const Vec3 center{flank.side * (clear + group.real("lateral")), y, (from + to) / 2};
  // The anchor is 1 m outside the hull and above the plate's middle, at 0.36 of its height, where
  // 0.5 would be the upper edge.
  hang(plate, flank, {flank.side * (flank.reach(flank.hull) + 1), y + 0.36 * height, center.z},
       {facing(-flank.out()), center});
  return plate;
}

}  // namespace

void Yard::skirts(int kind, const Dict& settings, const Dict& edits) {
  Dict group = External::group_defaults(kind);
  // Set before the caller's settings, which can therefore replace it.
  if (External::is_long(kind)) group.merge({{"front_extension", 0.1}, {"rear_extension", 0.1}});
  group.merge(settings);
  WeaponLayout::insert(design_, "skirt_groups", group);
  std::vector<Dict> plates;  // left and right by turns
  {
    const DesignContext context(design_);
    const Flank left = flank(context, -1), right = flank(context, 1);
    if (External::is_long(kind)) {
      plates = {track_cover(design_, group, left, edits), track_cover(design_, group, right, edits)};
    } else {
      const double length = left.hull.size().z, count = group.real("count"), gap = group.real("gap");
      // `start` counts from the middle of the hull in hull lengths, so -0.5 is the front end.
      const double first =
          left.hull.low.z + (group.real("start") + 0.5) * length + group.real("longitudinal");
      const double width = (length * (group.real("end") - group.real("start")) - gap * (count - 1)) / count;
      for (int slot = 0; slot < int(count); ++slot) {
        const double from = first + slot * (width + gap);
        for (const Flank* side : {&left, &right})
          plates.push_back(panel(group, *side, side->gear, slot, from, from + width));
      }
    }
  }
  // Gives the plates their ids, which the pairing below reads.
  for (const Dict& plate : plates) WeaponLayout::insert(design_, "armor", plate);
  for (std::size_t i = 0; i < plates.size(); ++i)
    plates[i].dict("external").merge({{"peer", plates[i ^ 1]["id"]}, {"manual", External::is_long(kind)}});
}

}  // namespace tess
