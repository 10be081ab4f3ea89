/*
 * Places road wheels: add_wheel picks a free spot along the hull, and the other functions turn a
 * wheel's record into a point in metres. A wheel's z is a share of the hull's length, while its
 * heights and trims are lengths.
 */
#include "vehicle/running/wheels.hpp"

#include <algorithm>
#include <vector>

#include "vehicle/design/record.hpp"
#include "vehicle/running/track_wheels.hpp"

namespace tess::Design {

bool add_wheel(Dict design, int side) {
  constexpr double END = 0.49, STEP = 0.01;  // shares of the hull's length
  Array wheels = design.array("wheels").array(side);
  if (wheels.size() >= MAX_WHEELS) return false;

  std::vector<double> taken{-END, END};
  for (const Dict& wheel : records(wheels)) taken.push_back(wheel.real("z"));
  std::ranges::sort(taken);
  // The hull's ends count as taken. A first wheel lands at 0; the second finds two equal gaps and
  // takes the front one, near −0.245.
  std::size_t widest = 1;
  for (std::size_t i = 2; i < taken.size(); ++i)
    if (taken[i] - taken[i - 1] > taken[widest] - taken[widest - 1]) widest = i;

  Dict wheel = TrackWheels::new_road_wheel(design.dict("running").real("layout_radius", 0.36));
  wheel.set("z", snap((taken[widest - 1] + taken[widest]) / 2, STEP));
  wheels.push(wheel);
  // The belt begins with the second wheel. Testing for exactly two keeps later wheels from
  // resetting the end wheels.
  if (wheels.size() == 2 && design.array("tracks").flag(side)) TrackWheels::install_track(design, side);
  return true;
}

double suspension_height(const Dict& design) {
  return -design.dict("hull").real("height") / 2 + 0.27 + design.dict("running").real("mount_y");
}

double wheel_rest(const Dict& design, const Dict& wheel) {
  // A rest of 0.3 with a trim of −0.28 gives 0.07, not 0.02.
  return std::max(0.07, design.dict("running").real("rest") + wheel.real("rest_trim"));
}

Vec3 wheel_anchor(const Dict& design, int side, const Dict& wheel) {
  // Added before mirroring, so a positive trim moves the wheel outward on either side.
  const double across = design.dict("running").real("offset") + wheel.real("x_trim");
  return {side == 0 ? -across : across, suspension_height(design) + wheel.real("y"),
          wheel.real("z") * design.dict("hull").real("length")};
}

}  // namespace tess::Design
