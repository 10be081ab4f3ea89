// Vehicles as players build them: unpainted, unnamed, with nothing that isn't needed. They drive,
// fight and perish on one field, and are seen meanwhile.

#include "combat/flat_screen.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/weapons/observation.hpp"
#include "workshop/planning/hull_templates.hpp"

namespace tess {
namespace {

// What the workshop's list of faults asks for, and no more.
Dict finished(Dict design) {
  if (design.array("turrets").empty()) WeaponLayout::insert(design, "turrets", WeaponLayout::new_turret());
  WeaponLayout::insert(design, "guns",
                       WeaponLayout::new_gun(int(design.array("turrets").dict(0).whole("id"))));
  // A design without "road" gets tracks and suspension on both sides and three wheels on each. One
  // with it is left as it is.
  if (!design.has("road")) {
    design.set("suspension", Array{true, true});
    design.set("tracks", Array{true, true});
    for (const int side : {0, 1, 0, 1, 0, 1}) Design::add_wheel(design, side);
  }
  equipped(design);
  for (Dict part : records(design, "modules")) {
    if (module_kind(part) == ModuleKind::AMMO) part.set("capacity", 24.0);
    if (module_kind(part) != ModuleKind::DRIVER) continue;
    // Each driver gets an optic of his own, placed 1 above and 0.5 in front of his seat.
    design.array("optics").push(Observation::recommend(design, 2, part.vec3("p") + Vec3(0, 1, -0.5), 0));
  }
  return design;
}

// All on one field, in two rows that face each other.
class Parade : public CombatScreen {
 public:
  void spawn() override {
    for (int i = 0; i < int(Design::HULL_NAMES.size()); ++i) add(finished(Design::hull_template(i)));
    for (int i = 0; i < int(Plan::TEMPLATE_NAMES.size()); ++i) add(finished(Plan::hull_template(i)));
    add(sample("offensive_tank_modernized").without({LiveryCatalog::FIELD, "warehouse"}));
    // Picked by its place in the fleet, so the order of the lines above decides which one is
    // driven, and there have to be at least seven.
    fleet.drive(fleet.items()[6].id);
  }
  std::unique_ptr<Battlefield> make_map() override { return std::make_unique<FlatMap>(); }

 private:
  void add(const Dict& design) {
    // The count so far gives the place: even ones stand at z = 0, odd ones at -40 turned about,
    // and each pair is 6 further along. Numbers 4 and 5 both stand at x = 12.
    const int count = int(fleet.items().size());
    const bool faces_south = count % 2;
    const Vec3 at{6.0 * (count / 2), 0, faces_south ? -40.0 : 0.0};
    const auto built = std::make_shared<Blueprint>(Compiler::compile(design));
    // On failure this leaves add() only, so the vehicle is reported and left out while the rest
    // are still enrolled.
    ASSERT_TRUE(built->ready()) << count << "\n" << texts(built->issues);
    fleet.enroll({.design = design}, built, Fleet::Role::TARGET, at, faces_south ? PI : 0);
  }
};

class OwnVehicles : public FreshStage {
 protected:
  OwnVehicles() : FreshStage(Window::Kind::OFFSCREEN) {}
  void watch(double seconds) { pass(seconds, 0.1); }

  // One shell at each, from that side.
  void shoot(Parade& field, Shot shot, double side) {
    // The shot is a copy of one that a vehicle fired. Without a shooter it belongs to nobody on
    // the field.
    shot.shooter = {};
    for (const Handle<Vehicle>& target : field.fleet.vehicles()) {
      // Starts 4 away and 1 up, turned about the target by side in radians, and flies straight at
      // its position.
      shot.start = target->world_position() + rotation(UP, side) * Vec3(0, 1, 4);
      shot.velocity = normalized(target->world_position() - shot.start) * 800.0;
      field.gunfire.spawn_shell(shot, {}, true);
    }
  }
};

TEST_F(OwnVehicles, DriveFightAndPerish) {
  Parade& field = stage.add<Parade>("field");
  const auto& vehicles = field.fleet.vehicles();
  std::vector<Vec3> starts;
  std::vector<Shot> shots;
  for (const Handle<Vehicle>& vehicle : vehicles) {
    starts.push_back(vehicle->world_position());
    // Everything is released and told to go forward, for most of them have no driver to do it. The
    // driven one takes its controls from the keys, hence the W below.
    vehicle->set_frozen(false);
    vehicle->set_engine(true, true);
    vehicle->controls = {0, 1};
    vehicle->fired.connect([&](const Shot& shot) { shots.push_back(shot); });
  }
  stage.key_down(KeyCode::W);  // for the one that is driven
  watch(3);
  stage.key_up(KeyCode::W);
  for (std::size_t i = 0; i < vehicles.size(); ++i) {
    SCOPED_TRACE(i);
    Vehicle& vehicle = *vehicles[i];
    EXPECT_GT(distance(vehicle.world_position(), starts[i]), 2) << vehicle.operation_fault();
    EXPECT_TRUE(vehicle.gunnery.fire()) << vehicle.gunnery.last_fire_fault;
  }
  watch(0.5);
  // The shells below are copied from the last shot, so there has to be one.
  ASSERT_FALSE(shots.empty());
  // Steps of 1.4 radians, about 80 degrees, so each vehicle is hit from four sides all round.
  for (const double side : {0.0, 1.4, 2.8, 4.2}) {
    shoot(field, Shot(shots.back()), side);
    watch(0.5);
  }
  for (const Handle<Vehicle>& vehicle : vehicles) {
    // Whoever outlived the shells is ended by a crash, so that the last second shows nothing but
    // wrecks.
    CombatResult crash{.type = CombatResult::Type::COLLISION, .structural_failure = true};
    if (!vehicle->wrecked()) vehicle->damage.finish(crash);
  }
  watch(1);
}

}  // namespace
}  // namespace tess
