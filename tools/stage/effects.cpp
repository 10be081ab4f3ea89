// What battle looks like, at any moment and in any light:
//
//   stage effects --subject explosion,dusk --wait 0.5 --wait 0.1 --out fire.png
//
// Everything begins half a second after the page has opened.

#include "effects/effects.hpp"

#include "ballistics/impact_effects.hpp"
#include "effects/exhaust_stream.hpp"
#include "effects/fire_effect.hpp"
#include "effects/gun_feedback.hpp"
#include "effects/smoke_field.hpp"
#include "effects/track_marks.hpp"
#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/timer.hpp"
#include "ground/ground.hpp"
#include "ground/surfaces.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "world/field_landscape.hpp"
#include "world/proving_field.hpp"
#include "world/weather.hpp"

namespace tess {

namespace {

MaterialRef paint(std::string_view color) {
  return Material::make(Material{.albedo = hex_color(color), .roughness = 0.92});
}

struct Hour {
  std::string_view name, top, horizon, ambient, sun;
  double ambient_energy, sun_energy;
  Angles sun_angles;
};
constexpr Hour HOURS[] = {
    {"day", "4f83b8", "b4cbd8", "bdcbd3", "fff2df", 0.5, 1.25, {-38, -52, 0}},
    {"dusk", "6d6488", "e0a987", "c0a0a8", "ffb27a", 0.34, 0.75, {-9, -75, 0}},
    {"night", "0d1526", "22304a", "7f96c4", "a9bfe8", 0.1, 0.07, {-35, -60, 0}},
};

void add_surroundings(Node& root, const Hour& hour) {
  auto environment = Environment::make();
  environment->sky =
      make_sky({hex_color(hour.top), hex_color(hour.horizon), hex_color(hour.horizon).darkened(0.4),
                hex_color(hour.horizon).darkened(0.15)});
  environment->ambient_color = hex_color(hour.ambient);
  environment->ambient_energy = hour.ambient_energy;
  environment->fog = true;
  environment->fog_color = hex_color(hour.horizon);
  environment->fog_density = 0.0022;
  environment->glow = Graphics::level(Graphics::GLOW) > 0;
  root.add<EnvironmentNode>("Environment", environment);
  auto& sun = root.add<SunNode>("KeyLight");
  sun.set_angles(hour.sun_angles);
  sun.color = hex_color(hour.sun);
  sun.energy = hour.sun_energy;
  Graphics::light_shadows(sun, 122);

  auto put = [&](MeshSurface surface, std::string_view color, const Transform& where) {
    root.add<MeshNode>("Solid", Mesh::make(std::move(surface), paint(color))).set_pose(where);
  };
  put(Shapes::plane({1600, 1600}), "77764f", {});
  auto& ground = root.add<StaticBody>("Ground");
  ground.add_shape(Shape::box({200, 2, 200}), at({0, -1, 0}));
  surface_marks(ground).surface = SurfaceKind::SOIL;
  put(Shapes::box({9, 3.4, 6}), "a09484", pose_at({-13, 1.7, -7}, {0, 24, 0}));
  put(Shapes::prism({9.8, 2.2, 6.8}), "7a4a3a", pose_at({-13, 4.5, -7}, {0, 24, 0}));
  auto crowns = InstanceSet::make(
      Mesh::make(Shapes::cylinder({.bottom = 1.9, .top = 0.05, .height = 6, .sides = 9}), paint("4a5c38")));
  crowns->resize(160);
  Random random(7);
  for (int i = 0; i < 160; ++i)
    crowns->set_pose(
        i, at({random.real(-150, 150), 3.4, random.real(-190, -42)}) * scaled(Vec3(random.real(0.7, 1.7))));
  root.add<BatchNode>("Trees", crowns);
}

// The open field, with a level place of it at the origin.
class Meadow : public Landscape {
  void entered() override {
    constexpr Vec2 PLACE(0, 40);
    set_position({-PLACE.x, -ProvingField::height_at(PLACE), -PLACE.y});
    Geometry::paint_world(*this, false);
    light_field(*this);
    make_field();
    build_range_surroundings();
  }
};

Camera& look(Node& parent, const Vec3& from, const Vec3& to, double fov) {
  auto& camera = parent.add<Camera>("Camera");
  camera.set_pose({facing(to - from), from});
  camera.lens.fov = fov;
  return camera;
}

struct Subject {
  std::string_view name;
  Vec3 from, to;  // of the camera
  double fov;
  void (*play)(Node& parent);
};

void fire_gun(Node& parent, const GunFeedback::Gun& gun, const Vec3& muzzle, int shots, double pause) {
  const double radius = gun.caliber * 0.0008 + 0.01, barrel = gun.barrel;
  auto& tube = parent.add<MeshNode>(
      "Barrel", Mesh::make(Shapes::cylinder({.bottom = radius * 1.4, .top = radius, .height = barrel}),
                           paint("3d4035")));
  tube.set_pose({rotation(BACK, -PI / 2), muzzle - RIGHT * (barrel / 2)});
  for (int i = 0; i < shots; ++i)
    after(i * pause, &parent, [&parent, gun, muzzle, i] {
      auto next = gun;
      next.shot = i;
      GunFeedback::fire(parent, {.muzzle = {facing(RIGHT), muzzle}, .traits = GunFeedback::traits(next)});
    });
}

void burn(Node& parent, const Vec3& where, double strength, bool smoke_only = false) {
  auto& anchor = parent.add<Node3D>("Burning part");
  anchor.set_position(where);
  parent.add<FireEffect>(
      "Fire",
      FireEffect::Source{.anchor = &anchor, .strength = [=] { return strength; }, .smoke_only = smoke_only});
}

// An engine that starts, idles, and pulls away after three seconds.
class Engine : public Node3D {
 public:
  explicit Engine(ExhaustStream::Engine kind) : stream_(add<ExhaustStream>("Exhaust stream", kind)) {}

 private:
  void ready() override {
    stream_.ignite();
    stream_.turbine_ignite();
  }
  void step(double seconds) override {
    if (time_ < 3 && time_ + seconds >= 3) {
      stream_.ignite();
      stream_.turbine_launch();
    }
    time_ += seconds;
    const double load = time_ < 3 ? 0 : 0.9;
    stream_.update_flow(true, load, seconds);
    stream_.update_turbine(std::min(time_ / 3, 0.9), load, 1, true, seconds);
  }
  ExhaustStream& stream_;
  double time_ = 0;
};

void add_engine(Node& parent, double x, ExhaustStream::Engine kind) {
  auto& body = parent.add<MeshNode>("Hull", Mesh::make(Shapes::box({3, 1.4, 2}), paint("6f7558")));
  body.set_position({x, 0.9, -1.2});
  parent.add<Engine>("Engine", kind).set_pose(pose_at({x, 1.3, -0.1}, {-25, 0, 0}));
}

void screen(Node& parent) {
  auto& field =
      parent.add<SmokeField>("Smoke field", Mesh::make(Shapes::box({0.1, 0.1, 0.2}), paint("505050")));
  for (int i = -1; i <= 1; ++i) field.trigger({i * 11.0, 0, i * 2.0}, UP, {});
}

// Eight surfaces side by side, struck by the same round from the left.
void strike(Node& parent, RoundKind kind, double caliber) {
  auto& marks = parent.add<ImpactMarks>("Impact marks");
  for (int i = 0; i < 8; ++i) {
    ImpactEvent event;
    event.surface = SurfaceKind(i);
    event.point = {(i % 4 - 1.5) * 6.4 + 4, 0, i / 4 * 9.0 - 6};
    event.normal = UP;
    event.direction = normalized(Vec3(0.8, -0.5, -0.3));
    event.round = {.kind = kind, .caliber = caliber, .speed = 800, .damage = 34};
    event.speed = 700;
    if (event.surface == SurfaceKind::METAL || event.surface == SurfaceKind::MASONRY) {  // upright
      parent
          .add<MeshNode>("Wall",
                         Mesh::make(Shapes::box({3.4, 2.6, 0.3}), paint(i == 6 ? "5b5f60" : "9a7b66")))
          .set_position(event.point + Vec3(0, 1.3, -0.15));
      event.point.y = 1.3;
      event.normal = BACK;
      event.direction = normalized(Vec3(0.3, -0.1, -0.9));
    }
    const double size = Effects::scene_impact(parent, event);
    if (size > 0) marks.add_mark(Effects::mark_of(event), size);
  }
}

// Soil, road and steel by rows, each struck by AP, HE, HEAT, a dart, and at a low angle.
void show_marks(Node& parent) {
  auto& marks = parent.add<ImpactMarks>("Impact marks");
  using Family = ImpactMarks::Family;
  const SurfaceKind rows[] = {SurfaceKind::SOIL, SurfaceKind::ROAD, SurfaceKind::METAL};
  for (int row = 0; row < 3; ++row) {
    parent
        .add<MeshNode>("Strip", Mesh::make(Shapes::box({14, 0.02, 2.8}), paint(row == 0   ? "8a7a5c"
                                                                               : row == 1 ? "8d8a84"
                                                                                          : "6f7474")))
        .set_position({0, 0, row * 3.0 - 4});
    for (int i = 0; i < 5; ++i) {
      const Family families[] = {Family::PROJECTILE, Family::BURST, Family::JET, Family::DART,
                                 Family::PROJECTILE};
      marks.add_mark({.point = {i * 2.6 - 5.2, 0.01, row * 3.0 - 4},
                      .direction = normalized(Vec3(1, -0.4, -0.3)),
                      .surface = rows[row],
                      .family = families[i],
                      .ricochet = i == 4},
                     i == 1 ? 2.1 : 0.9);
    }
  }
}

// All kinds of ground by strips, each driven over by four tracks and three tyres; the far half
// of every path was slid.
void show_prints(Node& parent) {
  auto& marks = parent.add(std::make_unique<TrackMarks>(INF));
  const TravelGround rows[] = {TravelGround::GRASS, TravelGround::SOIL, TravelGround::WET_MUD,
                               TravelGround::COBBLES};
  const std::string_view colors[] = {"6f7a45", "8a7a5c", "5f4f3c", "8d8a84"};
  for (int row = 0; row < 4; ++row) {
    parent.add<MeshNode>("Strip", Mesh::make(Shapes::box({9, 0.02, 2.9}), paint(colors[row])))
        .set_position({0, -0.009, row * 3.0 - 5});
    const Ground::Profile& ground = Ground::profile(rows[row]);
    for (int kind = 0; kind < 7; ++kind) {
      for (int i = 0; i < 6; ++i) {
        const double slid = i < 3 ? 0.8 : 0, width = kind < 4 ? 0.58 : 0.4;
        marks.lay({.point = {kind * 1.2 - 3.6, 0, row * 3.0 - 6.1 + i * 0.42},
                   .normal = UP,
                   .direction = FORWARD,
                   .width = width,
                   .length = 0.45,
                   .tiles = 3,
                   .mode = {double(kind), slid},
                   .color = ground.mark.with_alpha(ground.alpha * clamp(0.8 + 0.21 * slid, 0, 1))});
      }
    }
  }
}

const Subject SUBJECTS[] = {
    {"explosion",
     {0, 2.4, 27},
     {0, 3.4, 0},
     26,
     [](Node& parent) {
       Effects::explosion(parent, {0, 0.05, 0}, {0, 1.6, 0}, true);
     }},
    {"small_explosion",
     {0, 2.4, 27},
     {0, 3.4, 0},
     26,
     [](Node& parent) {
       Effects::explosion(parent, {0, 0.05, 0}, {0, 1.6, 0}, false);
     }},
    {"cannon",
     {2, 1.9, 15},
     {2, 2.1, 0},
     28,
     [](Node& parent) {
       fire_gun(parent, {.caliber = 100, .barrel = 5.2, .impulse = 900}, {0, 1.9, 0}, 1, 1);
     }},
    {"cannon_behind",
     {-14, 4.2, 1.5},
     {4, 2.1, 0},
     50,
     [](Node& parent) {
       fire_gun(parent, {.caliber = 100, .barrel = 5.2, .impulse = 900}, {0, 1.9, 0}, 1, 1);
     }},
    {"autocannon",
     {0.8, 1.9, 8},
     {0.8, 1.9, 0},
     28,
     [](Node& parent) {
       fire_gun(parent, {.caliber = 30, .barrel = 2.4, .autocannon = true}, {0, 1.9, 0}, 40, 0.12);
     }},
    {"machine_gun",
     {0.3, 1.9, 4},
     {0.3, 1.9, 0},
     28,
     [](Node& parent) {
       fire_gun(parent, {.caliber = 12.7, .barrel = 1.1}, {0, 1.9, 0}, 60, 0.09);
     }},
    {"fire",
     {0, 2, 20},
     {0, 2.3, 0},
     28,
     [](Node& parent) {
       for (int i = 0; i < 4; ++i)
         burn(parent, {-5.5 + i * 3.6, 0, 0}, i == 0 ? 0.46 : 0.12 + 0.4 * (i - 1), i == 0);
     }},
    {"exhaust",
     {0, 2, 15},
     {0, 2.2, 0},
     32,
     [](Node& parent) {
       add_engine(parent, -2.6, ExhaustStream::Engine::DIESEL);
       add_engine(parent, 2.6, ExhaustStream::Engine::TURBINE);
     }},
    {"hits_he", {4, 12, 22}, {4, 0, -2}, 36, [](Node& parent) { strike(parent, RoundKind::HE, 100); }},
    {"hits_ap", {4, 12, 22}, {4, 0, -2}, 36, [](Node& parent) { strike(parent, RoundKind::AP, 100); }},
    {"hits_heat", {4, 12, 22}, {4, 0, -2}, 36, [](Node& parent) { strike(parent, RoundKind::HEAT, 100); }},
    {"hits_mg", {4, 12, 22}, {4, 0, -2}, 36, [](Node& parent) { strike(parent, RoundKind::MG, 12.7); }},
    {"marks", {0, 9, 9}, {0, 0, -1}, 44, [](Node& parent) { show_marks(parent); }},
    {"prints", {0, 7.5, 8}, {0, 0, -0.6}, 44, [](Node& parent) { show_prints(parent); }},
    {"smoke", {0, 1.9, 42}, {0, 3, 0}, 34, &screen},
    {"beside_smoke", {-2, 1.9, 14}, {3, 3, 0}, 62, &screen},
    {"in_smoke", {0, 1.9, 0.5}, {-20, 3, -20}, 50, &screen},
};

void show(Stage& stage) {
  Graphics::apply(SceneView::main());
  const std::string wanted = wish.subject.empty() ? "explosion" : wish.subject;
  const std::vector<std::string_view> words = Text::split(wanted, ",");
  const auto subject = std::ranges::find(SUBJECTS, words[0], &Subject::name);
  if (subject == std::end(SUBJECTS)) return;
  const auto said = [&](std::string_view word) { return std::ranges::count(words, word) > 0; };

  auto& root = stage.add<Node3D>("Effects");
  const Camera& camera = look(root, subject->from, subject->to, subject->fov);
  if (said("field")) {
    auto& field = root.add<Meadow>("Field");
    auto& weather = root.add<Weather>("Weather");
    weather.set_conditions(said("rain") ? WeatherKind::RAIN : WeatherKind::CLEAR,
                           said("night")  ? TimeOfDay::NIGHT
                           : said("dusk") ? TimeOfDay::DUSK
                                          : TimeOfDay::NOON);
    weather.configure(field, camera);
  } else {
    const auto hour = std::ranges::find_if(HOURS, [&](const Hour& known) { return said(known.name); });
    add_surroundings(root, hour == std::end(HOURS) ? HOURS[0] : *hour);
  }
  Effects::prepare(root);
  after(0.5, &root, [&root, play = subject->play] { play(root); });
}

const Page EFFECTS{"effects", "--subject explosion, ... and ,field ,dusk ,night or ,rain", show};

}  // namespace

}  // namespace tess
