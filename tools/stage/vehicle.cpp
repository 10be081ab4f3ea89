// A vehicle as the compiler sees it: `--subject` is a sample's file stem or a design file;
// with ":portrait" behind it, as lists of vehicles show it.

#include "pages.hpp"
#include "showroom/find_design.hpp"
#include "showroom/scene.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

// Applies the wished aim to all turrets and guns of a body. The turn is converted to radians,
// while the elevation is passed on in degrees.
void aim(VehicleBody& body) {
  for (const TurretFrame& turret : body.turrets()) body.set_turret_angle(turret.id, radians(wish.aim.y));
  for (const GunFrame& gun : body.guns()) body.elevate_gun(gun.id, wish.aim.x);
}

const Page VEHICLE{"vehicle",
                   "a vehicle from all sides, or as seen --from a direction; --subject SAMPLE or a file",
                   [](Stage& stage) {
                     // Without a colon, find gives npos and substr keeps the whole text.
                     const std::string subject = wish.subject.substr(0, wish.subject.find(':'));
                     const auto design = find_design(subject);
                     if (!design) return;
                     const Blueprint blueprint = Compiler::compile(*design, {.draft_report = true});
                     // Printed before the check of the report, so that a design that cannot be
                     // shown still tells why.
                     for (const std::string& error : blueprint.errors) std::printf("! %s\n", error.c_str());
                     for (const Issue& issue : blueprint.warnings) std::printf("- %s\n", issue.text.c_str());
                     if (!blueprint.report) return;
                     const VehicleLook look = wish.inside ? VehicleLook::INSIDE : VehicleLook::WHOLE;
                     auto& root = stage.add<Node3D>("Showroom");
                     // The two differ only if there was a colon, so any word after it asks for the
                     // portrait, which also goes before a wished direction.
                     if (subject != wish.subject)
                       portray(root, blueprint);
                     else if (wish.from)
                       exhibit(root, blueprint, {.from = *wish.from, .look = look});
                     else
                       draw_sheet(root, blueprint, look);
                     // Comes last, since the bodies exist only once the scene is built; a scene
                     // may hold several.
                     for (VehicleBody* body : root.below<VehicleBody>()) aim(*body);
                   }};

}  // namespace

}  // namespace tess
