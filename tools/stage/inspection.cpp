// A sample as the workshop looks into it and at its armour.

#include "engine/render/camera.hpp"
#include "pages.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Shows one compiled sample opened up, in either of two ways. Normally show() sets six copies on
// open ground through exhibit(), each with another cutaway or armour display switched on. With
// `--inside` it dresses a single vehicle on a rigid body instead and opens its roof hatches. A
// model is dressed with an armour shell that it does not own, so the shells are kept in static
// storage and outlast the functions that make them.
VehicleModel& exhibit(Node& field, const Blueprint& blueprint, const Vec3& at) {
  auto& body = field.add(std::make_unique<VehicleBody>(blueprint.context));
  static std::vector<std::unique_ptr<ArmorShell>> shells;  // as long as the program
  shells.push_back(std::make_unique<ArmorShell>(body));
  VehicleModel& model = VehicleModel::dress(body, *shells.back(), nullptr);
  body.set_position(at + UP * blueprint.report->spawn);
  return model;
}

void show(Stage& stage) {
  const std::string stem = wish.subject.empty() ? "breakthrough_tank_av" : wish.subject;
  const auto design = find_design(stem);
  if (!design) return;
  const Blueprint blueprint = Compiler::compile(*design);
  Node3D& field = open_ground(stage);

  if (wish.inside) {  // in battle, its hatches open
    auto& solid = field.add<RigidBody>("Vehicle");
    // Frozen, the body stays at its spawn height while frames run, and the camera set below keeps
    // its aim.
    solid.set_frozen(true);
    solid.set_position(UP * blueprint.report->spawn);
    auto& body = solid.add(std::make_unique<VehicleBody>(blueprint.context));
    // Held beyond the return, because the model is still drawn with it afterwards.
    static std::unique_ptr<ArmorShell> shell;
    shell = std::make_unique<ArmorShell>(body);
    VehicleModel& model = VehicleModel::dress(body, *shell, &solid);
    Vec3 middle{0.0};
    for (auto& [id, hatch] : model.roof.hatches) {
      for (const auto& cover : hatch.art.covers)
        model.roof.operate_hatch(id, cover.shape.number, true, false);
      // Adds up to the mean of the hatches' positions, which the camera looks at: two hatches at x
      // -0.4 and 0.6 give 0.1. Without hatches the loop does not run, and the middle stays at the
      // origin.
      middle += hatch.art.root->world_position() / double(model.roof.hatches.size());
    }
    const Vec3 from = normalized(wish.from.value_or(Vec3(-0.5, 1.5, -0.6)));
    auto& camera = field.add<Camera>("Camera");
    camera.set_pose({facing(-from), middle + from * 4.5});
    camera.lens.fov = 40;
    return;
  }

  const auto place = [&](int column, int row) -> VehicleModel& {
    // Three columns 6.5 apart and two rows 11 apart, centred on the origin: place(2, 1) stands at
    // x 6.5, z 5.5.
    return exhibit(field, blueprint, {(column - 1) * 6.5, 0, (row - 0.5) * 11});
  };
  place(0, 0).cutaway.open();
  place(1, 0).cutaway.open(CutawayView::TURRETS);
  place(2, 0).cutaway.open(CutawayView::HULL, {.index = 0, .wall = 2});
  place(0, 1).armor_display.show_thickness(true);
  VehicleModel& chosen = place(1, 1);
  chosen.armor_display.highlight({.face = 4});
  chosen.armor_display.mark_issue({.index = 0, .point = {0, 0.3, 1}});
  VehicleModel& inside = place(2, 1);
  inside.cutaway.open();
  // Thickness colours are asked for with the cutaway option, as this copy has been opened just
  // before.
  inside.armor_display.show_thickness(true, {.cutaway = true});

  const Vec3 from = normalized(wish.from.value_or(Vec3(-0.45, 1.1, -1))) * 32.0;
  auto& camera = field.add<Camera>("Camera");
  camera.set_pose({facing(-from), from});
  camera.lens.fov = 32;
}

const Page INSPECTION{
    "inspection",
    "a sample cut away in all views, its armour's thickness, a chosen plate; --inside 1 its open hatches",
    show};

}  // namespace

}  // namespace tess
