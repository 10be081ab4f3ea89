/*
 * Hands made-up impacts to the surface rules and to the effects, and checks the numbers they
 * return and how many bursts they start. A burst count is the difference in running emitters
 * before and after a call. The tree is never stepped here, so no burst can end between the two and
 * spoil the count.
 */
#include "ballistics/impact_effects.hpp"

#include <gtest/gtest.h>

#include "effects/effects.hpp"
#include "engine/scene/tree.hpp"

namespace tess {
namespace {

struct ImpactEffects : testing::Test {
  SceneTree tree;
  // Made from the tree, which therefore has to be declared first.
  Node& scene = tree.add<Node3D>("Shot effects");

  static Round round(RoundKind kind, double caliber = 75) {
    return {.kind = kind, .caliber = caliber, .speed = 800, .damage = 31};
  }
  static ImpactEvent event(RoundKind kind, SurfaceKind surface) {
    ImpactEvent event;
    event.normal = UP;
    event.direction = normalized(Vec3(1, -1, 0));
    event.surface = surface;
    event.round = round(kind);
    event.speed = 800;
    return event;
  }
  // How many bursts something shows.
  template <class F>
  int bursts(F&& show) {
    const int before = Emitters::under(scene).running();
    show();
    return Emitters::under(scene).running() - before;
  }
};

TEST_F(ImpactEffects, ScalesContactsByTheRound) {
  EXPECT_NEAR(Surfaces::strength(round(RoundKind::AP), 800), 1.1, 1e-9);
  // Extreme input on both sides: a huge, very fast round may reach 2.2 and no more, and a tiny one
  // without speed still has 0.072.
  EXPECT_EQ(Surfaces::strength(round(RoundKind::AP, 225), 5000), 2.2);
  EXPECT_EQ(Surfaces::strength(round(RoundKind::MG, 1), 0), 0.072);
  EXPECT_EQ(Surfaces::charge(round(RoundKind::HE)), 1);
  EXPECT_EQ(Surfaces::charge(round(RoundKind::AP)), 0);
  Impact report{.kind = RoundKind::HESH, .spall = true};
  EXPECT_EQ(Surfaces::charge(round(RoundKind::HESH), &report), 0.62);
  report = {.kind = RoundKind::APHE};
  // The kind alone is not enough for this round: it counts as a charge once the report says that
  // it detonated.
  EXPECT_EQ(Surfaces::charge(round(RoundKind::APHE), &report), 0);
  report.detonated = true;
  EXPECT_EQ(Surfaces::charge(round(RoundKind::APHE), &report), 0.7);
}

TEST_F(ImpactEffects, LeaveMarksBySurfaceAndFamily) {
  auto mark = [&](const ImpactEvent& hit) { return Effects::scene_impact(scene, hit); };
  // 1.1 is the strength of a 75 mm round at 800, as checked above, so the plain mark is 0.681. The
  // dart on metal leaves 0.681 * 0.69 = 0.470, and the explosive on soil (0.681 + 0.38) * 1.2 =
  // 1.273.
  const double plain = 0.065 + 0.56 * 1.1;
  EXPECT_NEAR(mark(event(RoundKind::AP, SurfaceKind::ROAD)), plain, 1e-9);
  EXPECT_NEAR(mark(event(RoundKind::APFSDS, SurfaceKind::METAL)), plain * 0.69, 1e-9);
  EXPECT_NEAR(mark(event(RoundKind::HE, SurfaceKind::SOIL)), (plain + 0.38) * 1.2, 1e-9);
  EXPECT_EQ(mark(event(RoundKind::HE, SurfaceKind::WATER)), 0);
  auto burst = event(RoundKind::HE, SurfaceKind::METAL);
  burst.air_burst = true;
  EXPECT_EQ(bursts([&] { EXPECT_EQ(mark(burst), 0); }), 2);  // fire and smoke alone
  auto broken = event(RoundKind::HE, SurfaceKind::SOIL);
  // A speed that is not a number must end the call before anything is drawn, not merely give a
  // mark of zero.
  broken.speed = NOT_A_NUMBER;
  EXPECT_EQ(bursts([&] { EXPECT_EQ(mark(broken), 0); }), 0);
}

TEST_F(ImpactEffects, ShowWhatTheVehicleReports) {
  Impact report{.kind = RoundKind::AP, .direction = FORWARD, .ricochet = true};
  // Nine places inside are reported, more than will be drawn: the full hit below shows four of
  // them, and the ricochets none.
  report.origins.assign(9, {EffectKind::SPALL, {}, FORWARD, 1, 1});
  auto show = [&](RoundKind kind, double caliber) {
    return bursts([&] { Effects::impact(scene, {}, BACK, report, round(kind, caliber), 800); });
  };
  EXPECT_EQ(show(RoundKind::AP, 30), 1);  // sparks that glance off
  EXPECT_EQ(show(RoundKind::AP, 75), 2);  // and splinters
  report.ricochet = false;
  EXPECT_EQ(show(RoundKind::AP, 75), 4 + 4);  // smoke, flash, sparks, splinters; four of what is inside

  // What burst inside is not drawn at the contact again.
  report = {.kind = RoundKind::APHE, .family = Arms::TerminalFamily::FUSED, .detonated = true};
  // The new report has no list of origins, so the nine from before add nothing to the count below.
  report.burst_point = Vec3(0, 0, -1);
  EXPECT_EQ(show(RoundKind::APHE, 75), 4 + 3);
}

}  // namespace
}  // namespace tess
