/*
 * Checks the meshes of stowed accessories against their catalogue sizes, the chamfer on thin
 * blocks, and that masts can bend one by one. Meshes are shared between calls, while each mast has
 * its own material.
 */
#include <gtest/gtest.h>

#include "vehicle/model/outfit/accessory_art.hpp"
#include "vehicle/model/outfit/stowage_builder.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess {
namespace {

TEST(AccessoryArt, FillsItsCatalogueSize) {
  for (const char* kind :
       {"log", "tow_cable", "canvas", "pack", "crate", "toolbox", "pioneer", "drum", "net"}) {
    const MeshRef mesh = AccessoryArt::mesh(kind);
    EXPECT_EQ(mesh, AccessoryArt::mesh(kind));
    const Vec3 size = mesh->bounds().size(), wanted = Addons::spec(kind)->size;
    for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(size[axis], wanted[axis], 0.09) << kind << axis;
    EXPECT_NEAR(mesh->bounds().low.y, 0, 0.03) << kind;
    // Closed or not, what is seen from outside faces outward.
    double volume = 0;
    // Sums signed volumes over the triangles. Their corners are reversed first, since moments()
    // counts the opposite winding as outward; a positive sum means the faces look outward.
    for (int i = 0; i < mesh->size(); ++i) {
      std::vector<Vec3> corners;
      for (std::size_t k = 0; k < mesh->surface(i).corner_count(); ++k)
        corners.push_back(mesh->surface(i).positions[mesh->surface(i).corner(k)]);
      volume += moments(reversed_winding(corners)).volume;
    }
    EXPECT_GT(volume, 0) << kind;
  }
  // A kind without art of its own gives an empty mesh, not null.
  EXPECT_EQ(AccessoryArt::mesh("spare")->size(), 0);
}

TEST(AccessoryArt, CutsNarrowBlocksLess) {
  StowageBuilder builder;
  builder.block("steel", {0.02, 0.4, 0.3}, {}, 0.018);
  double widest_foot = 0;  // along x, where it is cut in by 0.62 of the chamfer
  const MeshRef mesh = builder.finish();
  for (const Vec3& point : mesh->surface(0).positions)
    if (point.y < -0.1999) widest_foot = std::max(widest_foot, point.x);
  // The chamfer is cut from 0.018 to 0.0075. In full it would take 0.62 * 0.018 = 0.0112 off a
  // half width of 0.01, more than there is.
  EXPECT_NEAR(widest_foot, 0.01 - 0.62 * 0.0075, 1e-9);
}

TEST(AccessoryArt, MastsBendAlone) {
  Node3D root;
  MeshNode &one = AccessoryArt::mast(root, 1.2), &other = AccessoryArt::mast(root, 1.2);
  // The bend lives in the material, so the mesh can be shared.
  one.material->set("bend", Vec2(0.3, 0));
  EXPECT_EQ(std::get<Vec2>(one.material->get("bend")), Vec2(0.3, 0));
  EXPECT_EQ(std::get<Vec2>(other.material->get("bend")), Vec2(0, 0));
  EXPECT_EQ(one.mesh, other.mesh);
}

}  // namespace
}  // namespace tess
