/*
 * Checks what a kind of weather and a time of day do to sky, fog, ground, rain, sunlight and
 * sound. Weather::configure ties the weather to a landscape and a camera, and set_conditions may
 * come before or after it. Results are mostly read where they take effect: in the environment, in
 * material inputs, in the particles and in the gains of the loops.
 */
#include "world/weather.hpp"

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "ground/surfaces.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"

namespace tess {
namespace {

class Outdoors : public Landscape {
 private:
  void entered() override {
    Geometry::paint_world(*this, false);
    light_field(*this);
    make_field();
    add_clouds();
  }
};

class Weathers : public testing::Test {
 protected:
  // The body runs after all members are made, so weather and told exist by now. The tree is
  // declared first because the references below it are made from it.
  Weathers() {
    weather.ground_wetness_changed.connect([this](double now) { told.push_back(now); });
  }
  const Environment& air() const { return *map.first<EnvironmentNode>()->environment; }
  double shown(const MaterialRef& material, const char* input) const {
    return std::get<double>(material->get(input));
  }

  SceneTree tree;
  Outdoors& map = tree.add<Outdoors>("Map");
  Camera& camera = tree.add<Camera>("Camera");
  Weather& weather = tree.add<Weather>("Weather");
  std::vector<double> told;
};

TEST_F(Weathers, ChangeSkyAirAndGround) {
  weather.effects_allowed = false;
  weather.set_conditions(WeatherKind::STORM, TimeOfDay::NIGHT);
  // The wetness is told even before there is a landscape; configure then has to take over the
  // conditions chosen earlier.
  EXPECT_EQ(told, std::vector{1.0});
  weather.configure(map, camera);
  EXPECT_EQ(weather.description(), "雷雨 · 夜晚");

  // The haze of clear air. Night adds 0.0008 to it, which gives 0.00125, and likewise turns the
  // storm's 0.013 into 0.0138.
  const double dry = 0.00045;
  const struct {
    WeatherKind kind;
    TimeOfDay time;
    double wetness, fog, stars;  // no fog: 0
  } table[] = {
      {WeatherKind::STORM, TimeOfDay::NIGHT, 1, 0.0138, 0},
      {WeatherKind::STORM, TimeOfDay::NOON, 1, 0.013, 0},
      {WeatherKind::RAIN, TimeOfDay::NOON, 0.76, 0, 0},
      {WeatherKind::CLEAR, TimeOfDay::NIGHT, 0, dry + 0.0008, 1},
      {WeatherKind::OVERCAST_SKY, TimeOfDay::NIGHT, 0, dry + 0.0008, 0},
      {WeatherKind::FOG, TimeOfDay::DUSK, 0, 0.011, 0},
      {WeatherKind::CLEAR, TimeOfDay::NOON, 0, dry, 0},
  };
  for (const auto& row : table) {
    weather.set_conditions(row.kind, row.time);
    const std::string name = weather.description();
    EXPECT_EQ(weather.ground_wetness(), row.wetness) << name;
    EXPECT_NEAR(air().fog ? air().fog_density : 0, row.fog, 1e-9) << name;
    EXPECT_EQ(shown(air().sky, "night"), row.stars) << name;
    EXPECT_EQ(shown(map.weathered().grounds[0], "wetness"), row.wetness) << name;
  }
  // The 1.0 was told before the table began, and its two storms add nothing. Rain then tells 0.76,
  // the first dry row 0, and the three dry rows after it are silent.
  EXPECT_EQ(told, (std::vector{1.0, 0.76, 0.0})) << "only when it changes";
  // The last row leaves a clear noon, with the sun about 62° high, as the sine of 62° is 0.8829.
  EXPECT_NEAR(map.first<SunNode>()->world().direction(BACK).y, 0.8829, 1e-4);
}

// Who plays without haze must not see through weather that hides him from others.
TEST_F(Weathers, HideTheSameAtEveryLevel) {
  // Each tier gets a tree of its own, since the map is built under the tier that holds when it is
  // added.
  const auto fogs_at = [](Graphics::Tier tier) {
    Graphics::tier = tier;
    SceneTree tree;
    auto& map = tree.add<Outdoors>("Map");
    auto& weather = tree.add<Weather>("Weather");
    weather.configure(map, tree.add<Camera>("Camera"));
    std::vector<double> fogs;
    for (const WeatherKind kind : {WeatherKind::FOG, WeatherKind::STORM, WeatherKind::CLEAR}) {
      weather.set_conditions(kind, TimeOfDay::DUSK);
      const Environment& air = *map.first<EnvironmentNode>()->environment;
      fogs.push_back(air.fog ? air.fog_density : 0);
    }
    return fogs;
  };
  const std::vector lowest = fogs_at(Graphics::ULTRA_LOW), highest = fogs_at(Graphics::ULTRA_HIGH);
  // The tier is global and this fixture does not set it back, so it is done here before anything
  // is compared.
  Graphics::tier = Graphics::MEDIUM;
  EXPECT_EQ(lowest, (std::vector{0.011, 0.013, 0.0}));
  EXPECT_EQ(highest, (std::vector{0.011, 0.013, 0.00045}));
}

TEST_F(Weathers, RainFallsOnceTheyMayBeSeen) {
  const auto rain = [&] { return weather.first<Particles>(); };
  const auto falls = [&] { return rain()->visible() && rain()->alive() > 100; };
  weather.effects_allowed = false;
  weather.configure(map, camera);
  weather.set_conditions(WeatherKind::STORM, TimeOfDay::NOON);
  tree.frame(0.1);
  EXPECT_FALSE(falls());
  weather.activate_effects();
  tree.frame(0.1);
  EXPECT_TRUE(falls());
  EXPECT_GT(distance(rain()->world_position(), camera.world_position()), 7);

  for (int i = 0; i < 60; ++i) tree.frame(SceneTree::STEP);
  camera.set_position({80, 30, -60});
  tree.frame(SceneTree::STEP);
  // Drops left behind at the old place would stretch the bounds across the whole jump and past 45.
  const Vec3 room = rain()->bounds().size();
  EXPECT_LT(std::max(room.x, room.z), 45) << "it also falls at once where the view has jumped to";

  // Over half a minute it flashes, and each flash passes.
  auto& sun = *map.first<SunNode>();
  const double usual = sun.energy;
  double brightest = 0;
  // 600 frames of 0.05 s make 30 s. The brightest is kept, as a flash may be over by the last
  // frame.
  for (int i = 0; i < 600; ++i) {
    tree.frame(0.05);
    brightest = std::max(brightest, sun.energy);
  }
  EXPECT_GT(brightest, usual + 0.4);
  weather.set_conditions(WeatherKind::CLEAR, TimeOfDay::NOON);
  // No frame runs in between, so the rain has to be hidden by set_conditions itself.
  EXPECT_FALSE(rain()->visible());
}

TEST_F(Weathers, RainSoundsLikeWhatItFallsOn) {
  bool inside = false;
  const Vec2 wind(1, 0);
  // The mixer asks the function again as time runs, so changing inside later is enough to move the
  // listener into a vehicle.
  auto& sounds = tree.add<RainMixer>(
      "Sounds", camera, [&inside] { return inside; }, wind);
  const auto settles = [&](const std::array<double, RainMixer::LOOPS>& gains, const char* where) {
    // Gains need time to settle after a change, so they are read only after 180 steps.
    for (int i = 0; i < 180; ++i) tree.frame(SceneTree::STEP);
    for (int i = 0; i < RainMixer::LOOPS; ++i)
      EXPECT_NEAR(sounds.gain(RainMixer::Loop(i)), gains[i], 1e-3) << where << ", loop " << i;
  };
  camera.set_position({-80, 2, 0});
  sounds.set_strength(0.76);
  settles({0.1178, 0.16477, 0.2432, 0, 0}, "on grass");
  sounds.set_strength(1);
  // The roof hangs 4 above the camera. The loop for grass must fall silent and the one at index 3
  // take its place.
  Geometry::body(map, "Roof", {9, 0.2, 9}, {-80, 6, 0}, nullptr);
  surface_marks(*map.child<StaticBody>("Roof")).surface = SurfaceKind::TIMBER;
  settles({0.06589, 0.0858, 0, 0.27, 0}, "below a roof");
  // The roof is still there, but being inside goes before it.
  inside = true;
  settles({0.04062, 0.0364, 0, 0, 0.21}, "in a vehicle");
  sounds.set_strength(0);
  settles({0, 0, 0, 0, 0}, "when it is over");
}

}  // namespace
}  // namespace tess
