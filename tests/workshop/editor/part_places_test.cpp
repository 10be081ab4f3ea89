/*
 * Moves the first part of each listed collection along each axis, in eight steps one way or the
 * other, and checks that the design can still be decoded afterwards.
 */
#include "workshop/editor/part_places.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

// Whoever pushes a part across the hall can still store his vehicle.
TEST(PartPlaces, KeepPartsAtTheVehicle) {
  const Dict sample = Samples::read(-21)->design;
  for (const char* list : {"armor", "modules", "guns", "turrets", "accessories", "optics", "hatches"}) {
    for (const Vec3& way : {Vec3(1, 0, 0), Vec3(0, 1, 0), Vec3(0, 0, 1)}) {
      for (const double step : {3.0, -40.0}) {
        const Dict design = sample.copy();
        const Dict part = design.array(list).dict(0);
        for (int i = 0; i < 8; ++i) {
          // Read anew for each step, so the next one starts from where the part has really ended
          // up.
          const Vec3 stands = PartPlaces::point(design, list, part);
          PartPlaces::move(design, list, part, stands + way * step, false);
        }
        EXPECT_FALSE(Design::decode(design.copy()).empty()) << list << " " << step;
      }
    }
  }
}

}  // namespace
}  // namespace tess
