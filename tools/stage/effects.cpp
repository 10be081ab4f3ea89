// What battle looks like, at any moment and in any light:
//
//   stage effects --subject explosion,dusk --wait 0.5 --wait 0.1 --out fire.png
//
// Everything begins half a second after the page has opened.

#include "effects/effects.hpp"
#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/timer.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"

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
  put(Shapes::box({9, 3.4, 6}), "a09484", pose({-13, 1.7, -7}, {0, 24, 0}));
  put(Shapes::prism({9.8, 2.2, 6.8}), "7a4a3a", pose({-13, 4.5, -7}, {0, 24, 0}));
  auto crowns = InstanceSet::make(
      Mesh::make(Shapes::cylinder({.bottom = 1.9, .top = 0.05, .height = 6, .sides = 9}), paint("4a5c38")));
  crowns->resize(160);
  Random random(7);
  for (int i = 0; i < 160; ++i)
    crowns->set_pose(
        i, at({random.real(-150, 150), 3.4, random.real(-190, -42)}) * scaled(Vec3(random.real(0.7, 1.7))));
  root.add<BatchNode>("Trees", crowns);
}

void look(Node& parent, const Vec3& from, const Vec3& to, double fov) {
  auto& camera = parent.add<Camera>("Camera");
  camera.set_pose({facing(to - from), from});
  camera.lens.fov = fov;
}

struct Subject {
  std::string_view name;
  Vec3 from, to;  // of the camera
  double fov;
  void (*play)(Node& parent);
};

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
};

const Page EFFECTS{"effects", "--subject explosion, ... and ,dusk or ,night", [](Stage& stage) {
                     Graphics::apply(SceneView::main());
                     const std::string subject_text = wish.subject.empty() ? "explosion" : wish.subject;
                     const auto words = Text::split(subject_text, ",");
                     const Hour* hour = HOURS;
                     for (auto& known : HOURS)
                       if (words.size() > 1 && words[1] == known.name) hour = &known;
                     auto& root = stage.add<Node3D>("Effects");
                     add_surroundings(root, *hour);
                     Effects::prepare();
                     for (auto& subject : SUBJECTS) {
                       if (subject.name != words[0]) continue;
                       look(root, subject.from, subject.to, subject.fov);
                       after(0.5, &root, [&root, play = subject.play] { play(root); });
                     }
                   }};

}  // namespace

}  // namespace tess
