/*
 * Builds each plate preset as a 1 by 0.6 m plate of 40 mm and inspects the nodes left under the
 * parent: closed layers of the right volume, and spacers and fasteners that agree with the plate's
 * record.
 */
#include "vehicle/model/armor/plate_art.hpp"

#include <gtest/gtest.h>

#include "engine/scene/marks.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/common/art_marks.hpp"

namespace tess {
namespace {

TEST(PlateArt, DrawsClosedLayersWithSpacersAndFasteners) {
  for (int preset = 0; preset < 5; ++preset) {
    Dict plate = Plate::preset(preset);
    plate.merge({{"width", 1.0}, {"height", 0.6}, {"thickness", 40.0}});
    Node3D parent;
    const auto volumes = PlateArt::build(parent, plate, hex_color("808060"));
    ASSERT_EQ(int(volumes.size()), Plate::layers(plate));
    int layers = 0, spacers = 0, fasteners = 0;
    for (const Node* child : parent.children()) {
      spacers += child->name().starts_with("Armor spacer");
      fasteners += child->name() == "Fasteners";
      if (!child->marks().flag(ArtMarks::ARMOR_LAYER)) continue;
      ++layers;
      const MeshSurface& surface = dynamic_cast<const MeshNode&>(*child).mesh->surface(0);
      Vec3 gap{0.0};
      // The area vectors of a closed surface cancel out, so a remainder means a hole.
      for (std::size_t i = 0; i < surface.positions.size(); i += 3)
        gap += area_vector(std::span(surface.positions).subspan(i, 3));
      EXPECT_LT(length(gap), 1e-9);
      // The outline is scaled by width and height, and each layer has the full 0.04 m, not a share
      // of it.
      const double flat = signed_area(Plate::outline(plate)) * 1.0 * 0.6;
      EXPECT_NEAR(-moments(surface.positions).volume, flat * 0.04, 1e-9);  // meshes wind the other way
    }
    EXPECT_EQ(layers, Plate::layers(plate));
    EXPECT_EQ(spacers, 2 * (layers - 1));
    EXPECT_EQ(fasteners, plate.whole("joint") != 0);
  }
}

}  // namespace
}  // namespace tess
