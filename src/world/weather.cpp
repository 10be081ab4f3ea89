/*
 * Blends a weather kind and a time of day into values for the sun, air, sky, clouds, ground,
 * plants and lamps of a bound map, and runs rain, its sounds and lightning on top. The two choices
 * pick rows of constant tables, and set_conditions has light() mix them before it starts or stops
 * the effects. Nothing shows until configure has bound a map, kept its own fog and shadow settings
 * and made the drops. After that frame() moves the rain and times the flashes, which are added to
 * the base values light() left in sunlight_, fill_ and exposure_.
 */
#include "world/weather.hpp"

#include <algorithm>

#include "engine/core/run_facts.hpp"
#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

struct Daytime {
  Angles rotation;  // of the sun
  Color light;
  double energy;
  Color ambient;
  double fill;                    // energy of the ambient light
  Color horizon, middle, zenith;  // of the sky
  Color cloud;
  double sun;       // how bright its disc is
  double exposure;  // as eyes get used to it, under a clear sky
};
// Picked by TimeOfDay, so the order of the rows matters. Exposure rises as the sun weakens: 1,
// 1.55 and 3 for energies of 1.23, 0.96 and 0.32.
constexpr PerKind<TimeOfDay, Daytime> TIMES({
    {.rotation = {-62, 129, 0},
     .light = rgb(0xfff2dd),
     .energy = 1.23,
     .ambient = rgb(0xcad9ed),
     .fill = 0.55,
     .horizon = rgb(0xb3cada),
     .middle = rgb(0x649cc8),
     .zenith = rgb(0x3672aa),
     .cloud = rgb(0xeeeeeb),
     .sun = 1.0,
     .exposure = 1},
    {.rotation = {-10, 116, 0},
     .light = rgb(0xffbb78),
     .energy = 0.96,
     .ambient = rgb(0xb7b5cf),
     .fill = 0.64,
     .horizon = rgb(0xedb38e),
     .middle = rgb(0x9e89a6),
     .zenith = rgb(0x55598a),
     .cloud = rgb(0xe0bbba),
     .sun = 0.79,
     .exposure = 1.55},
    {.rotation = {-42, -104, 0},
     .light = rgb(0xb1d1ff),
     .energy = 0.32,
     .ambient = rgb(0x9aaed0),
     .fill = 0.35,
     .horizon = rgb(0x3d506d),
     .middle = rgb(0x28384f),
     .zenith = rgb(0x17233e),
     .cloud = rgb(0x57708e),
     .sun = 0.18,
     .exposure = 3},
});

// Cover is also the weight by which light() mixes the tint into the colours of the day. Wetness
// above 0 is what turns the effects on.
struct Sky {
  double wetness, cover;  // of the ground with water, of the sky with clouds
  Color tint;
  std::array<int, 4> drops;  // by the level of rain
  double wind;               // m/s
};
// The dry rows leave their drops empty, which means 0 at every level of rain.
constexpr PerKind<WeatherKind, Sky> KINDS({
    {0, 0, rgb(0xffffff), {}, 0},
    {0.76, 0.76, rgb(0x9aa6b0), {0, 350, 710, 1180}, 5.8},
    {1, 1, rgb(0x798691), {0, 505, 960, 1600}, 10.3},
    {0, 0.62, rgb(0xaeb0a8), {}, 0},
    {0, 0.62, rgb(0xa2acb0), {}, 0},
});
constexpr Color SMOKE = rgb(0xb5aea2);
// FOG_WEATHER replaces the map's own density, STORM_FOG is what that density is blended towards by
// wetness, and NIGHT_FOG is added to either.
constexpr double STORM_FOG = 0.013, FOG_WEATHER = 0.011, NIGHT_FOG = 0.0008;  // a metre

constexpr double FALL = 19.2;  // m/s
constexpr int MOST_DROPS_ON_PHONES = 960;
constexpr double FLASH = 0.36, BOLT = 0.105;  // s

bool on_phone() {
  return RunFacts::has("android");
}

// A few drops that fall together: so many single ones would cost the processor too much.
const MeshRef& shower() {
  // Built on the first call and shared from then on. The fixed seed keeps the pattern the same.
  static const MeshRef mesh = [] {
    constexpr int DROPS = 8;
    constexpr Vec3 ROOM{1.2, 1.8, 1.2};  // m from the middle
    constexpr Vec2 CORNERS[] = {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}};
    Random random(97);
    MeshSurface drops;
    for (int i = 0; i < DROPS; ++i) {
      const double x = random.real(-1, 1), y = random.real(-1, 1), z = random.real(-1, 1);
      // All six corners of a drop get the same position, so its triangles have no extent of their
      // own. Only uv tells the corners apart, which leaves spreading them to the effect.
      for (const Vec2& corner : CORNERS) {
        drops.positions.push_back(Vec3(x, y, z) * ROOM);
        drops.uv.push_back(corner);
      }
    }
    return Mesh::make(std::move(drops));
  }();
  return mesh;
}

// One stretch of lightning, as a ribbon that stands across the view.
void add_ribbon(MeshSurface& bolt, const Vec3& from, const Vec3& to, const Vec3& half, double current) {
  add_quad(bolt, from - half, from + half, to + half, to - half);
  // Six values for the six corners of the two triangles: u runs from 0 on the one long edge to 1
  // on the other. The count has to match what the quad adds, or later ribbons would get the wrong
  // ones.
  for (const double u : {0, 1, 1, 0, 1, 0}) bolt.uv.emplace_back(u, 0);
  // Fills in just the new corners, so ribbons added earlier keep their own current.
  bolt.colors.resize(bolt.positions.size(), Color(current, 0, 0));
}

}  // namespace

// Has to stay of unit length, because move_rain() multiplies it by the wind in m/s.
Weather::Weather() : wind_direction(normalized(Vec2(0.78, -0.44))) {
  set_name("Weather");
}

std::string Weather::description() const {
  return std::string(WEATHER_NAMES[kind_]) + " · " + TIME_NAMES[time_];
}

// ---- Binding

void Weather::configure(Landscape& map, const Camera& camera, std::function<bool()> is_in_vehicle) {
  map_ = &map;
  camera_ = &camera;
  is_in_vehicle_ = std::move(is_in_vehicle);
  sun_ = map.first<SunNode>();
  if (EnvironmentNode* surroundings = map.first<EnvironmentNode>()) air_ = surroundings->environment;
  // Read before light() runs for the first time, since that overwrites the same fields of the air.
  // Read later, the fog of some weather would pass for the map's own.
  if (air_) dry_.fog = air_->fog, dry_.fog_density = air_->fog_density;
  if (sun_) dry_.shadows = sun_->shadows;

  for (const MaterialRef& plant : map.weathered().plants) plant->set("wind_direction", wind_direction);
  if (const MaterialRef& clouds = map.weathered().clouds) clouds->set("wind_direction", wind_direction);
  ground_wetness_changed.connect(&map, &Landscape::set_weather_wetness);
  // The signal is emitted only on a change, and the wetness may have been set before the map was
  // bound, so the map is told directly once.
  map.set_weather_wetness(wetness_);
  // Drops and bolt come before the conditions are applied: stop_effects() uses the drops even in
  // dry weather, and the first bolt is placed by the camera bound above.
  make_rain();
  make_lightning();
  set_conditions(kind_, time_);
}

// ---- Conditions

void Weather::activate_effects() {
  effects_allowed = true;
  set_conditions(kind_, time_);
}

void Weather::set_conditions(WeatherKind kind, TimeOfDay time) {
  kind_ = kind;
  time_ = time;
  const Sky& weather = KINDS[kind];
  // Listeners hear of a change of wetness even while no map is bound. The rest waits for
  // configure(), which applies the stored pair again.
  if (weather.wetness != wetness_) {
    wetness_ = weather.wetness;
    ground_wetness_changed.emit(wetness_);
  }
  if (!map_) return;

  light();
  map_->set_time_of_day(time);
  for (LampNode* lamp : map_->weathered().lamps) lamp->set_visible(time != TimeOfDay::NOON);
  for (const MaterialRef& ground : map_->weathered().grounds) ground->set("wetness", wetness_);
  for (const MaterialRef& plant : map_->weathered().plants) plant->set("weather_bend", wetness_);

  // Ends a flash or a thunder that is under way. light() has just written the values without a
  // flash, so no glow stays behind.
  flash_left_ = 0;
  thunder_delay_ = -1;
  if (thunder_) thunder_->stop();
  if (bolt_) bolt_->set_visible(false);
  if (wetness_ > 0 && effects_allowed)
    start_effects();
  else
    stop_effects();
}

void Weather::light() {
  const Daytime& day = TIMES[time_];
  const Sky& weather = KINDS[kind_];
  // The thicker of smoke and clouds decides both amount and tint. In rain, with a cover of 0.76,
  // smoke of 0.8 takes over, while smoke of 0.5 changes nothing.
  const bool smoky = map_->smoke() > weather.cover;
  const double cover = smoky ? map_->smoke() : weather.cover;
  const Color& tint = smoky ? SMOKE : weather.tint;
  const bool night = time_ == TimeOfDay::NIGHT;
  const bool thick = kind_ == WeatherKind::FOG || kind_ == WeatherKind::STORM;
  // The tints are far brighter than a night sky, so they count for less then: in rain 0.76 * 0.35
  // = 0.27, against 0.76 * 0.74 = 0.56 by day.
  Color horizon = lerp(day.horizon, tint, cover * (night ? 0.35 : 0.74));
  if (night) horizon = lerp(horizon, rgb(0x293546), cover * 0.37);

  Vec3 to_sun = rotation(day.rotation) * BACK;
  // Kept in fields because a flash is added to them later and has to fade back to them. In a storm
  // at noon the energy falls from 1.23 to 0.52 and the exposure rises from 1 to 1.45.
  sunlight_ = day.energy * lerp(1, 0.42, cover);
  // A low sun gives so little that clouds take nothing away.
  fill_ = day.fill * lerp(1, time_ == TimeOfDay::DUSK ? 1 : 0.72, cover);
  exposure_ = day.exposure * lerp(1, 1.45, cover);
  if (sun_) {
    sun_->set_angles(day.rotation);
    sun_->color = lerp(day.light, tint, cover * 0.56);
    sun_->shadows = dry_.shadows;
    sun_->energy = sunlight_;
  }
  if (air_) {
    air_->ambient_color = lerp(day.ambient, tint, cover * 0.4);
    air_->ambient_energy = fill_;
    air_->background = horizon;
    air_->exposure = exposure_;
    air_->moonlight = night ? 0.8 : 0;
    // One may do without haze, but nobody sees through weather that hides him from others.
    air_->fog = thick || (dry_.fog && kind_ != WeatherKind::RAIN);
    air_->fog_color = lerp(horizon, rgb(0x6f8190), cover * (night ? 0.21 : 0.55));
    // Dry weather other than fog has a wetness of 0 and so keeps the map's density. A storm has 1
    // and gets 0.013, or 0.0138 at night.
    air_->fog_density =
        (kind_ == WeatherKind::FOG ? FOG_WEATHER : lerp(dry_.fog_density, STORM_FOG, wetness_)) +
        (night ? NIGHT_FOG : 0);
    // With clouds drawn, a cover of 1 veils 0.72 of the sky's own colours. Without them fog and
    // storm veil them wholly, and rain nearly so: 1.3 * 0.76 = 0.99.
    if (air_->sky) {
      // Where no clouds are drawn, the sky itself has to be grey.
      const double veiled = map_->weathered().clouds ? 0.72 * cover : thick ? 1 : std::min(1.3 * cover, 1.0);
      air_->sky->set("horizon_color", horizon);
      air_->sky->set("mid_color", lerp(day.middle, horizon, veiled));
      air_->sky->set("zenith_color", lerp(day.zenith, horizon.darkened(0.33), veiled));
      air_->sky->set("sun_direction", to_sun);
      air_->sky->set("sunlight", day.sun * lerp(1, 0.03, cover));
      // The least cover, of clouds or of smoke, switches this off; there is no blend.
      air_->sky->set("night", night && cover == 0 ? 1.0 : 0.0);
    }
  }
  // Clouds get the same sun direction and horizon as the sky, or the two would not match.
  if (const MaterialRef& clouds = map_->weathered().clouds) {
    clouds->set("sun_direction", to_sun);
    clouds->set("light_tint", lerp(day.cloud, horizon, cover * 0.75));
    clouds->set("underside", horizon.darkened(0.23 + 0.11 * cover));
    clouds->set("horizon_haze", horizon);
    clouds->set("overcast", cover);
  }
}

// ---- Effects

void Weather::start_effects() {
  if (!sounds_) sounds_ = &add<RainMixer>("Rain sounds", *camera_, is_in_vehicle_, wind_direction);
  // Must be there before the first frame of a storm, since thunder_and_lightning() plays it
  // without asking. It is kept for later storms.
  if (kind_ == WeatherKind::STORM && !thunder_) make_thunder();
  start_rain();
  sounds_->set_strength(wetness_);
  // The first flash comes sooner than the later ones, which are 11 to 22 s apart.
  next_flash_ = Random::common().real(4.8, 8.5);
}

// Both are there from the beginning, so that no picture waits for them when the weather changes.
void Weather::make_lightning() {
  // Without a bolt no flash is ever started, so sun and air stay steady, but the thunder still
  // rolls.
  if (Graphics::level(Graphics::LIGHTNING) == 0) return;
  bolt_ = &add<MeshNode>("Lightning", Mesh::make());
  bolt_->material = Material::make(Effect::named("world/lightning"));
  bolt_->material->mixing = Material::Mixing::ADDITIVE;
  bolt_->material->fog = false;
  bolt_->material->both_faces = true;
  bolt_->shadow = Casting::OFF;
  bolt_->set_visible(false);
  draw_bolt();
}

void Weather::make_rain() {
  const MaterialRef water = Material::make(Effect::named("world/rain"));
  water->mixing = Material::Mixing::ALPHA;
  water->both_faces = true;
  drops_ = &add<Particles>("Camera area rainfall", shower(), water);
  // Amount, direction and speed are filled in by start_rain() and move_rain(). In a life of 0.79 s
  // a drop falls about 15 m, from 7 m above the eye to 8 m below it. The run ahead is nearly a
  // whole life, so the air is full at once except on phones.
  drops_->emission = {.life = 0.79,
                      .pre_run = on_phone() ? 0 : 0.72,
                      .source = {12, 2, 13},
                      .spread = 0,
                      .scale = {0.68, 1.15},
                      .color = Color(1, 1, 1, 0.28),
                      .along_motion = true};
  drops_->shadow = Casting::OFF;
  drops_->set_visible(false);
}

void Weather::make_thunder() {
  thunder_ = &add<SoundPlayer>("Thunder");
  thunder_->set_clip(Clip::load("assets/audio/weather_thunder.wav"));
  thunder_->set_bus("Environment");
  thunder_->set_volume(-9);
}

void Weather::start_rain() {
  const int wanted = KINDS[kind_].drops[Graphics::level(Graphics::RAIN)];
  if (wanted == 0) return;
  // Each of these is a shower of eight drops, so 1600 make 12800. On phones 1600 becomes 960,
  // while 505 stays as it is.
  drops_->emission.amount = on_phone() ? std::min(wanted, MOST_DROPS_ON_PHONES) : wanted;
  // Before the start, so that the first drops already have the place, slant and speed of this
  // weather.
  move_rain();
  drops_->set_visible(true);
  drops_->start();
}

void Weather::stop_effects() {
  drops_->stop();
  drops_->set_visible(false);
  if (sounds_) sounds_->set_strength(0);
}

void Weather::frame(double seconds) {
  // The gusts stand still too while it is dry, since their clock counts rain only.
  if (wetness_ == 0 || !effects_allowed || !camera_) return;
  gust_clock_ += seconds;
  move_rain();
  if (kind_ == WeatherKind::STORM) thunder_and_lightning(seconds);
}

// The drops fall around the camera, mostly where it looks, and drift there with the wind.
void Weather::move_rain() {
  // Gusts swing the wind between 0.85 and 1.15 of its strength, about once in 9 s. At a storm's
  // mean of 10.3 m/s the drops fall at 21.8 m/s, spread from 20.5 to 23.1.
  const double wind = KINDS[kind_].wind, gust = 1 + 0.15 * std::sin(0.7 * gust_clock_);
  const Vec3 blown = Vec3(wind_direction.x, 0, wind_direction.y) * wind;
  const Vec3 fall = blown * gust - UP * FALL;
  drops_->emission.direction = normalized(fall);
  drops_->emission.speed = {0.94 * length(fall), 1.06 * length(fall)};
  const Transform& eye = camera_->world();
  // Set upwind by 0.36 s of wind, 3.7 m in a storm. That is about how long a drop takes for the
  // 7.3 m down to the eye, so the wind brings it back into view.
  const Vec3 cloud = eye.origin + UP * 7.3 + 5.0 * eye.direction(FORWARD) - blown * 0.36;
  // Where the view jumps to, it has rained all the time.
  constexpr double JUMP = 6;  // m in a frame
  // Has to come before the new position is set, which would leave no way to measure.
  if (const Vec3 way = cloud - drops_->position(); length(way) > JUMP) drops_->carry(way);
  drops_->set_position(cloud);
}

void Weather::thunder_and_lightning(double seconds) {
  auto& random = Random::common();
  next_flash_ -= seconds;
  if (next_flash_ <= 0) {
    next_flash_ = random.real(11, 22);
    // Shorter than the least pause between flashes, so one timer is enough: a thunder has rolled
    // before the next is due.
    thunder_delay_ = random.real(0.72, 1.86);
    if (bolt_) {
      flash_left_ = FLASH;
      draw_bolt();
    }
  }
  if (flash_left_ > 0) {
    // Stops at exactly 0, where the glow is 0 too. The last pass thus writes the plain values
    // back, and nothing else has to restore them.
    flash_left_ = std::max(0.0, flash_left_ - seconds);
    // Shows the bolt for the first 0.105 s only, while more than 0.255 s are left; the glow fades
    // over the whole 0.36 s.
    bolt_->set_visible(flash_left_ > FLASH - BOLT);
    const double glow = smoothstep(0, FLASH, flash_left_);
    if (sun_) sun_->energy = sunlight_ + 0.72 * glow;
    if (air_) {
      air_->ambient_energy = fill_ + 0.31 * glow;
      air_->exposure = lerp(exposure_, 1, 0.6 * glow);  // it dazzles whoever is used to the dark
    }
  }
  if (thunder_delay_ >= 0) {
    thunder_delay_ -= seconds;
    // Reached once for each thunder, as the delay then stays negative until the next flash sets
    // it.
    if (thunder_delay_ < 0) {
      thunder_->set_pitch(random.real(0.86, 1.13));
      thunder_->play();
    }
  }
}

// Out of the clouds and into the ground, with branches that die out on their way.
void Weather::draw_bolt() {
  constexpr double AWAY = 126, ASIDE = 47, CLOUDS = 260, DEEP = -30;  // m
  constexpr double STRETCH = 4.8, BEND = 3.2, GLOW = 1.7;             // m; half the width of the glow
  auto& random = Random::common();
  const Vec3 view = camera_->world().direction(FORWARD);
  // The height of the view is dropped, so the bolt stands upright at the same distance however the
  // camera is tilted.
  const Vec3 ahead = normalized(Vec3(view.x, 0, view.z)), right = cross(ahead, UP);
  // The foot is level with the camera, not with the ground, hence the further 30 m down.
  const Vec3 foot = camera_->world_position() + ahead * AWAY + right * random.real(-ASIDE, ASIDE);
  MeshSurface ribbons;
  Vec3 from = foot + UP * CLOUDS;
  while (from.y > foot.y + DEEP) {
    // Moves just sideways and down, so all ribbons lie in one plane across the view. Each step
    // falls at least 2.88 m, which makes the loop end; some 60 steps cover the 290 m.
    const Vec3 to = from + right * random.real(-BEND, BEND) - UP * (STRETCH * random.real(0.6, 1.4));
    add_ribbon(ribbons, from, to, right * GLOW, 1);
    if (random.chance(0.14)) {
      const double side = random.chance(0.5) ? 1 : -1;
      Vec3 tip = to;
      // Thirteen ribbons, from a current of 0.5 down to 0.046. Their half width shrinks with it,
      // from 1.36 m to 0.59 m.
      for (double current = 0.5; current > 0.04; current *= 0.82) {
        const Vec3 next =
            tip + right * (side * random.real(0.2, 1.5) * BEND) - UP * (STRETCH * random.real(0.3, 1));
        add_ribbon(ribbons, tip, next, right * (GLOW * (0.3 + current)), current);
        tip = next;
      }
    }
    from = to;
  }
  bolt_->mesh = Mesh::make(std::move(ribbons));
}

}  // namespace tess
