#include "workshop/hall/industrial_hall.hpp"

#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"

namespace tess {

namespace {

LampNode& hang(Node& hall, std::string_view name, const Vec3& from, const Vec3& to, double energy) {
  auto& lamp = hall.add<LampNode>(name);
  lamp.set_pose({facing(to - from), from});
  lamp.energy = energy;
  lamp.range = 21;
  lamp.cone = 52;
  lamp.falloff = 0.74;
  return lamp;
}

}  // namespace

void IndustrialHall::ready() {
  const int quality = Graphics::level(Graphics::WORKSHOP);
  auto surroundings = Environment::make();
  surroundings->background = hex_color("87929a");
  surroundings->ambient_color = hex_color("c6ced4");
  surroundings->ambient_energy = quality == 0 ? 0.53 : 0.45;
  surroundings->glow = Graphics::level(Graphics::GLOW) > 0;
  surroundings->glow_intensity = 0.14;
  surroundings->glow_bloom = 0.015;
  add<EnvironmentNode>("Air", surroundings);

  auto& day = add<SunNode>("High window daylight");
  day.set_angles({-29, -68, -10});
  day.color = hex_color("cfe0ee");
  day.energy = 0.46;
  LampNode& key = hang(*this, "Bay key", {-4.4, 8.25, -3.9}, {}, 4.1);
  key.color = hex_color("ffe9c8");
  key.shadows = Graphics::level(Graphics::SHADOWS) > 0;
  if (quality > 0) hang(*this, "Bay rim", {4.8, 7.15, 4.8}, {0, 1.1, 0.6}, 2.8).color = hex_color("dfeaf5");

  fill_ = add<LampNode>("Interior inspection fill");
  fill_->set_position({1.25, 3.1, -0.77});
  fill_->energy = 0.91;
  fill_->range = 6.6;
  fill_->set_visible(false);

  const MaterialRef floor = Geometry::material(hex_color("83868a")),
                    wall = Geometry::material(hex_color("9a9f9e"));
  Geometry::box(*this, "Floor", {36, 0.2, 42.9}, {0, FLOOR - 0.1, 0}, floor);
  for (const double side : {-1, 1}) {
    Geometry::box(*this, "Wall", {0.4, 11, 43}, {18.2 * side, 5.5, 0}, wall);
    Geometry::box(*this, "Wall", {36, 11, 0.4}, {0, 5.5, 21.65 * side}, wall);
  }
}

void IndustrialHall::set_inspection(bool active) {
  if (fill_) fill_->set_visible(active);
}

}  // namespace tess
