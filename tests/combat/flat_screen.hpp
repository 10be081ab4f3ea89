/*
 * A combat screen that needs no real map: one driven tank at the origin of a flat floor. It writes
 * down each order before passing it on, so tests can see what was asked for as well as what came
 * of it.
 */
#pragma once

#include "combat/combat_screen.hpp"
#include "combat/hud.hpp"
#include "engine/ui/stage.hpp"
#include "vehicle/simulation/field.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

struct FlatMap : Battlefield {
  FlatMap() { add<StaticBody>("Floor").add_shape(Shape::box({4000, 2, 4000}), at({0, -1, 0})); }
  void build_step(int) override {}
  Transform spawn_pose(int, int) const override { return {}; }
  Vec3 support_point(int) const override { return {}; }
  std::vector<Vec3> road_route(const Vec3&, const Vec3&, const Traveller&, const Vec3&) const override {
    return {};
  }
};

// One tank with a main gun and a twin autocannon on a floor without end.
class FlatScreen : public CombatScreen {
 public:
  std::string ordered;     // by the driver
  bool elsewhere = false;  // his orders are only written down

  void spawn() override {
    // Called again once there is a vehicle, it only notes the wish for a new one and leaves the
    // old in place.
    if (driven()) {
      ordered += "anew ";
      return;
    }
    // Compiled once and then shared by every FlatScreen of the run, so a test may change its
    // vehicle but not this blueprint.
    static const auto built = [] {
      Dict design = sample("heavy_assault_tank");
      Dict gun = WeaponLayout::new_autocannon(0);
      // Set before the gun goes into the design and the design is compiled, so the blueprint has
      // the twin.
      gun.dict("auto").set("twin", true);
      WeaponLayout::insert(design, "guns", gun);
      return std::make_shared<Blueprint>(Compiler::compile(design));
    }();
    fleet.drive(fleet.enroll({.name = "坦克", .design = built->design}, built, Fleet::Role::DRIVER, {}, 0));
  }
  void obey(std::string_view word, const Value& value) override {
    ordered += std::string(word) + " ";
    // Without this call the word is noted and nothing in the game changes.
    if (!elsewhere) CombatScreen::obey(word, value);
  }
  std::unique_ptr<Battlefield> make_map() override { return std::make_unique<FlatMap>(); }
};

}  // namespace tess
