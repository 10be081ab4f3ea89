/*
 * Collects boxes around what already stands on a vehicle, so that a new part can be tested against
 * them. `parts` builds on `fittings` and adds the room the turrets sweep, while `openings` is a
 * separate list that a caller has to join itself if hatches and optics must stay clear. `is_free`
 * takes any such list, and `search_grid` supplies the offsets to try in order of preference.
 */
#include "vehicle/outside/exterior.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Exterior {

namespace {

// A plate, tile or skirt with all its layers and its bulge.
Box plate_box(const Dict& part, const Transform& pose) {
  const double thickness = part.real("thickness") / 1000;
  const double depth = thickness + Plate::layer_center(part, Plate::layers(part) - 1) + part.real("curve");
  const Vec3 size{part.real("width"), part.real("height"), depth};
  // The box grows outward only: moving its centre by half the extra depth keeps the back half a
  // thickness behind the origin. A plate of 0.02 m with a depth of 0.08 m spans z from −0.01 to
  // 0.07.
  return transformed(Box::around({0, 0, (depth - thickness) / 2}, size), pose);
}

Box accessory_box(const Dict& part, const Transform& pose) {
  const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
  // The foot is where the box begins in height, so its centre lies half a height above that.
  return transformed(Box::around({0, Addons::foot(part) + size.y / 2, 0}, size), pose);
}

}  // namespace

std::vector<Box> fittings(const DesignContext& context, int host) {
  std::vector<Box> boxes;
  const Shared<MountFrames> frames = Plate::frames(context, true);
  for (const Dict& part : records(context.design, "armor")) {
    if (!part.has("composite")) {
      boxes.push_back(plate_box(part, Plate::pose(part, *frames)));
      continue;
    }
    if (part.dict("composite").flag("inside")) continue;
    const Shared<Composite::Layout> layout = Composite::layout(context, part);
    if (!layout) continue;
    const std::vector<Box> cells = Composite::boxes(*layout, layout->pose);
    // One box a cell instead of one around them all, so gaps between cells still count as room.
    boxes.insert(boxes.end(), cells.begin(), cells.end());
  }
  for (const Dict& part : records(context.design, "accessories"))
    if (Addons::host(part) == host)
      boxes.push_back(accessory_box(part, Addons::pose(part, *frames, context)));
  return boxes;
}

std::vector<Box> parts(const DesignContext& context, int host) {
  std::vector<Box> boxes = fittings(context, host);
  if (host != 0) return boxes;
  for (const Dict& turret : records(context.design, "turrets")) boxes.push_back(turret_deck(context, turret));
  return boxes;
}

std::vector<Box> openings(const DesignContext& context, int host) {
  std::vector<Box> boxes;
  const Shared<MountFrames> frames = Plate::frames(context);
  // Just the origin of the pose is used, so a device's box stays parallel to the vehicle's axes
  // however the device is turned.
  for (const Dict& device : records(context.design, "optics"))
    if (mount_host(device) == host)
      boxes.push_back(
          Box::around(Plate::pose(device, *frames).origin, Observation::DEVICES[device.whole("type")].size));
  const Transform stands = WeaponLayout::host_pose(context, host);
  for (const Hatch::Fitting& hatch : *Hatch::layouts(context, host)) {
    const Vec2 low = hatch.bounds.low, high = hatch.bounds.high;
    const Box lid{{low.x, 0, low.y}, {high.x, Hatch::pivot_height(hatch.part), high.y}};
    boxes.push_back(transformed(lid, stands * hatch.visual));
  }
  return boxes;
}

Box turret_deck(const DesignContext& context, const Dict& turret) {
  // The diagonal is the width of the circle that the corners sweep: 3 m by 4 m gives a square of 5
  // m.
  const double across = std::hypot(turret.real("width"), turret.real("length"));
  const Vec3 foot = WeaponLayout::turret_pose(context, turret).origin;
  // In height it reaches from 0.08 m below the foot to 0.38 m above it.
  return Box::around(foot + UP * 0.15, {across, 0.46, across});
}

bool is_free(std::span<const Box> occupied, const Box& candidate) {
  constexpr double CLEARANCE = 0.008;  // m
  const Box needed = candidate.grown(CLEARANCE);
  return std::ranges::none_of(occupied, [&](const Box& box) { return box.overlaps(needed); });
}

std::vector<Vec2> search_grid(int samples, const Vec2& preferred) {
  std::vector<Vec2> offsets;
  // Needs at least 2 samples, as the step is 1 / (samples − 1); 3 samples give −0.5, 0 and 0.5.
  for (int row = 0; row < samples; ++row)
    for (int column = 0; column < samples; ++column)
      offsets.push_back(Vec2(column, row) / (samples - 1.0) - 0.5);
  // Rounded, so that equal distances stay in the order of rows.
  std::ranges::stable_sort(
      offsets, {}, [&](const Vec2& offset) { return std::round(length_squared(offset - preferred) * 1e9); });
  return offsets;
}

}  // namespace tess::Exterior
