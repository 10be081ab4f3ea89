// Armour that is bolted onto a vehicle, as battles leave it.

#include "engine/render/camera.hpp"
#include "pages.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Films the add-on armour of one design from close by, whole or after a pretended battle. The
// design is compiled, its vehicle frozen at spawn height and lit, and a second of stage time
// passes before damage is applied and the camera is set. In Target the order of the members
// matters: the shell is made from the body and the model from both, and members are initialised in
// the order of their declaration.
struct Target : RigidBody {
  explicit Target(const Blueprint& blueprint)
      : body(add(std::make_unique<VehicleBody>(blueprint.context))),
        armor(body),
        model(VehicleModel::dress(body, armor, this)) {}
  VehicleBody& body;
  ArmorShell armor;
  VehicleModel& model;
};

void show(Stage& stage) {
  const std::string stem = wish.subject.empty() ? "breakthrough_tank_av" : wish.subject;
  const auto design = find_design(stem);
  if (!design) return;
  const Blueprint blueprint = Compiler::compile(*design);
  Node3D& field = open_ground(stage);
  Target& target = field.add(std::make_unique<Target>(blueprint));
  target.set_frozen(true);
  target.set_position({0, blueprint.report->spawn, 0});
  ShellLight::bake_now(target.body);
  stage.seconds(1);  // what rests is drawn together by then, as in a battle

  AddOnArmor& armor = target.model.add_on;
  if (wish.inside) {
    // From whole to lost, again and again.
    constexpr std::array HEALTH{1.0, 0.7, 0.4, 0.0};
    int count = 0;
    // The healths repeat after four panels, so the fifth is whole again.
    for (const auto& [key, panel] : armor.panels.panels) armor.set_panel_health(key, HEALTH[count++ % 4]);
    for (const auto& [key, module] : armor.modules.modules) armor.modules.show_health(key, 0.2);
    // The count runs on from the panels: after 6 of them the first tile sees 6 and is spent, then
    // the fourth.
    for (const ReactiveTile& tile : target.armor.tiles())
      if (count++ % 3 == 0) armor.tiles.spend(tile.key);
  }
  // Only the direction of the wish counts; the camera is put 11 m from the origin along it.
  const Vec3 from = normalized(wish.from.value_or(Vec3(-1, 0.5, -1.2))) * 11.0;
  auto& camera = field.add<Camera>("Camera");
  camera.set_pose({facing(Vec3(0, 0.9, 0) - from), from});
  camera.lens.fov = 38;
}

const Page ADD_ON_ARMOR{"add-on-armour",
                        "a sample in battle; --inside 1 after many hits, some panels falling off", show};

}  // namespace

}  // namespace tess
