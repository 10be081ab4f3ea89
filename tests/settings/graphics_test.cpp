/*
 * Sets the tier, custom levels, safe mode and device features, then checks the option levels that
 * result and what apply() and light_shadows() make of them in a view and a sun. These choices are
 * static, so the graphics tests build on FreshRun, which resets them before and after. The
 * CombatLayout tests need no such state: they pass a layout record through its setters, read() and
 * bounds().
 */
#include "engine/render/camera.hpp"
#include "engine/render/light_nodes.hpp"
#include "fresh_run.hpp"
#include "settings/combat_layout.hpp"

using namespace tess;
using namespace tess::Graphics;

class GraphicsLevels : public FreshRun {};

TEST_F(GraphicsLevels, FollowTierDeviceAndSafeMode) {
  EXPECT_EQ(level(SCALE), 5);
  EXPECT_EQ(level(HAZE), 2);
  {
    const FeatureSwitch android("android", true);
    EXPECT_EQ(level(SCALE), 3);
    EXPECT_EQ(level(HAZE), 0);
    EXPECT_EQ(level(SHADOWS), 2);
  }
  tier = CUSTOM;
  // With no custom level set yet, CUSTOM falls back to the MEDIUM preset.
  for (int i = 0; i < OPTION_COUNT; ++i) EXPECT_EQ(level(Option(i)), preset(Option(i), MEDIUM));
  custom.levels[PARTICLES] = 4;
  EXPECT_EQ(particle_count(10), 12);
  EXPECT_EQ(current().custom, custom);
  // Safe mode changes the answer, not the choice: PARTICLES reads 0 while custom still holds 4.
  // Ten particles shrink to 2, yet a single one stays 1, so a small effect does not vanish.
  safe_mode = true;
  EXPECT_EQ(level(PARTICLES), 0);
  EXPECT_EQ(particle_count(10), 2);
  EXPECT_EQ(particle_count(1), 1);
  EXPECT_EQ(custom.levels[PARTICLES], 4);
  tier = ULTRA_HIGH;
  EXPECT_TRUE(current().custom.empty());
}

TEST_F(GraphicsLevels, ProfilesAreMadeWhole) {
  // 12 is cut to 8 and -4 raised to 0, 2.0 passes as 2, the unknown key is dropped, and GRASS,
  // which is missing, comes from HIGH.
  const Profile profile = profile_from(Dict{{"scale", 12}, {"msaa", 2.0}, {"fog", -4}, {"else", 1}}, HIGH);
  EXPECT_EQ(profile.levels[SCALE], 8);
  EXPECT_EQ(profile.levels[MSAA], 2);
  EXPECT_EQ(profile.levels[FOG], 0);
  EXPECT_EQ(profile.levels[GRASS], 3);
  EXPECT_EQ(profile_from(profile.record()), profile);
  EXPECT_EQ(profile_from("text", LOW).levels[SCALE], 2);
  EXPECT_EQ(profile.record().size(), std::size_t(OPTION_COUNT));
}

TEST(CombatLayout, PlacesControlsBySideAndScale) {
  const auto fire = [](const Dict& layout, const Vec2& area, double ui = 1) {
    return CombatLayout::bounds(layout, "fire", area, ui);
  };
  // The button keeps its distance from the right and bottom edges, here 130 and 115. Twice the
  // area doubles everything; 2000 by 700 is wider but no taller, so the scale stays 1 and x is
  // 2000 - 130.
  EXPECT_EQ(fire({}, {1260, 700}), Rect::at({1130, 585}, {116, 102}));
  EXPECT_EQ(fire({}, {2520, 1400}), Rect::at({2260, 1170}, {232, 204}));
  EXPECT_EQ(fire({}, {2000, 700}), Rect::at({1870, 585}, {116, 102}));
  Dict layout;
  // A center beyond the edge is pulled back until the whole button fits, and scale 2 is held at
  // 1.5: 116 * 1.5 = 174.
  CombatLayout::set_center(layout, "fire", {1.4, 0});
  CombatLayout::set_scale(layout, "fire", 2);
  EXPECT_EQ(fire(layout, {1260, 700}), Rect::at({1260 - 174, 0}, {174, 153}));
  EXPECT_EQ(layout, CombatLayout::read(layout));
}

TEST(CombatLayout, ReadsWhatOlderVersionsAndStrangersWrote) {
  // Only fire and move survive: scope has no finite number, gun is no record, and horn is no known
  // control. Without current_geometry, fire keeps its older nominal size.
  const Dict stored{{"fire", Dict{{"scale", 0.1}}},
                    {"move", Dict{{"center", Array{0.5, 0.5}}, {"current_geometry", true}}},
                    {"scope", Dict{{"center", Vec2{NOT_A_NUMBER, 0}}, {"scale", INF}}},
                    {"gun", 5},
                    {"horn", Dict{{"scale", 1}}}};
  const Dict layout = CombatLayout::read(stored);
  EXPECT_EQ(layout.size(), 2u);
  EXPECT_EQ(CombatLayout::nominal(layout, "fire"), Vec2(154, 132));  // as it was when this was saved
  EXPECT_EQ(CombatLayout::scale(layout, "fire"), 0.75);
  EXPECT_EQ(CombatLayout::nominal(layout, "move"), Vec2(176, 176));
  EXPECT_TRUE(CombatLayout::read(Array{1, 2}).empty());
}

TEST_F(GraphicsLevels, ReachTheViewAndComeBack) {
  SceneView view;
  apply(view);
  const SceneView::Settings before = view.settings;
  struct Row {
    Tier tier;
    double scale;
    int samples;
    double detail;
    int lamps, sun;
  };
  const Row rows[] = {{ULTRA_LOW, 0.5, 1, 3.4, 0, 0},
                      {LOW, 0.67, 1, 1.9, 1024, 1024},
                      {MEDIUM, 0.9, 2, 1.0, 1024, 2048},
                      {HIGH, 1.0, 4, 0.8, 2048, 2048},
                      {ULTRA_HIGH, 1.25, 4, 0.6, 4096, 4096}};
  for (const bool mobile : {false, true}) {
    const FeatureSwitch kind("mobile", mobile);
    for (const Row& row : rows) {
      tier = row.tier;
      apply(view);
      EXPECT_EQ(view.settings.scale, row.scale);
      EXPECT_EQ(view.settings.samples, mobile ? 1 : row.samples);
      // Mobile swaps multisampling for smoothing: 1, 2 and 4 samples become 0, 1 and 2.
      EXPECT_EQ(int(view.settings.smoothing), mobile ? row.samples / 2 : 0);
      EXPECT_EQ(view.settings.detail, row.detail);
      EXPECT_EQ(view.settings.lamp_map, row.lamps);
      EXPECT_EQ(SceneView::sun_map, row.sun);
    }
  }
  tier = MEDIUM;
  // The mobile switch has ended with the loop, so equal settings show that no other tier left a
  // trace in the view.
  apply(view);
  EXPECT_EQ(view.settings, before);
}

TEST_F(GraphicsLevels, AskLittleOfDoubtfulDrivers) {
  const FeatureSwitch phone("mobile", true);
  SceneView view;
  SunNode sun;
  tier = ULTRA_HIGH;
  const std::pair<const char*, std::array<int, 4>> sets[] = {
      {"mobile", {1, 4096, 4096, 4}}, {"mobile", {1, 4096, 4096, 4}}, {"compatibility", {4, 1024, 1024, 1}}};
  for (preferred_renderer = 0; preferred_renderer < 3; ++preferred_renderer) {
    apply(view);
    light_shadows(sun, 100);
    const auto& [name, features] = sets[preferred_renderer];
    EXPECT_EQ(renderer(), name);
    EXPECT_EQ(
        (std::array{view.settings.samples, view.settings.lamp_map, SceneView::sun_map, sun.shadow.maps}),
        features);
  }
  // FreshRun does not reset the renderer, and the loop leaves it at 3.
  preferred_renderer = 0;
}

TEST_F(GraphicsLevels, SetTheSunsShadows) {
  SunNode sun;
  light_shadows(sun, 100);
  EXPECT_TRUE(sun.shadows);
  EXPECT_EQ(sun.shadow.maps, 2);
  EXPECT_DOUBLE_EQ(sun.shadow.distance, 74);
  tier = ULTRA_HIGH;
  light_shadows(sun, 100);
  EXPECT_EQ(sun.shadow.maps, 4);
  EXPECT_TRUE(sun.shadow.blend);
  // The same sun is used again, so shadows switched on earlier must be switched off here.
  tier = ULTRA_LOW;
  light_shadows(sun, 100);
  EXPECT_FALSE(sun.shadows);

  Camera camera;
  EXPECT_DOUBLE_EQ(projected_distance(&camera, {0, 0, -50}), 50);
  // A narrow lens magnifies, so the same point counts as nearer than its real 50.
  camera.lens.fov = 20;
  EXPECT_LT(projected_distance(&camera, {0, 0, -50}), 20);
  EXPECT_EQ(projected_distance(nullptr, {0, 0, -50}), 0);
}
