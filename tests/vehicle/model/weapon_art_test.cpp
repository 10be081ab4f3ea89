/*
 * Checks the art of rounds and sights by what can be measured on the finished nodes and meshes:
 * how many instances are drawn, how large they are, whether a surface is closed and which coarser
 * forms it has.
 */
#include <gtest/gtest.h>

#include "engine/render/instance_set.hpp"
#include "vehicle/model/inside/ammo_art.hpp"
#include "vehicle/model/outfit/sights_art.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

using enum RoundKind;

TEST(AmmoArt, KeepsItsBatchesWhileRoundsAreSpent) {
  Node3D parent;
  AmmoArt::RoundBatches batches(parent, false);
  // Gives -1 where there is no batch, to tell that from a batch that stays but draws 0.
  const auto drawn = [&](std::string_view name) {
    const BatchNode* batch = parent.child<BatchNode>(name);
    return batch ? batch->instances->drawn() : -1;
  };
  const StowedRound ap{.kind = AP, .at = {0, 0, 1}}, tracer{.kind = AP_TRACER};
  batches.show(75, {ap, tracer, ap, ap});
  EXPECT_EQ(drawn("AP"), 3);
  EXPECT_EQ(drawn("AP_TRACER"), 1);
  batches.show(75, {ap});
  EXPECT_EQ(drawn("AP"), 1);
  EXPECT_EQ(drawn("AP_TRACER"), 0);
  batches.show(75, {ap, ap, ap});
  EXPECT_EQ(drawn("AP"), 3);
  // Three calls with changing counts still leave one node for each of the two kinds.
  EXPECT_EQ(parent.children().size(), 2u);

  const Box box = parent.child<BatchNode>("AP")->instances->bounds();
  EXPECT_NEAR(box.size().x, 0.081, 0.001);
  EXPECT_NEAR(box.size().z, 0.49, 1e-6);
  EXPECT_NEAR(box.center().z, 1, 1e-6);
}

TEST(AmmoArt, LathesClosedRounds) {
  const MeshSurface& round = AmmoArt::round_mesh(APCR)->surface(0);
  // The area vectors of a closed surface cancel out. A missing triangle would leave its own vector
  // as the gap.
  Vec3 gap{0.0};
  for (std::size_t i = 0; i < round.positions.size(); i += 3)
    gap += area_vector(std::span(round.positions).subspan(i, 3));
  EXPECT_LT(length(gap), 1e-9);
  EXPECT_LT(moments(round.positions).volume, -0.3);  // meshes wind the other way
}

TEST(SightsArt, IsOneThingToDrawInBattle) {
  Node3D workshop, battle;
  const Vec3 size(0.3, 0.5, 0.4);
  const Node3D& axis = SightsArt::build(workshop, "unmodelled", size, {}, false);
  EXPECT_TRUE(about_equal(axis.position(), Vec3(0, 0.3, -0.216)));
  SightsArt::build(battle, "opt01", size, {}, true);
  ASSERT_EQ(battle.below<MeshNode>().size(), 1u);
  const MeshRef& mesh = battle.below<MeshNode>()[0]->mesh;
  ASSERT_TRUE(mesh);
  for (int i = 0; i < mesh->size(); ++i) {
    const auto& forms = mesh->surface(i).reduced;
    EXPECT_TRUE(std::ranges::is_sorted(forms, {}, &MeshSurface::Reduced::error));
    // The error is compared exactly, so a form must be made for these very values, not for one
    // near them.
    for (const double far : {0.05, 0.15})  // the models for afar
      EXPECT_TRUE(std::ranges::find(forms, far, &MeshSurface::Reduced::error) != forms.end());
  }
}

}  // namespace
}  // namespace tess
