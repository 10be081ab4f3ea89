// Liveries on a finished vehicle, in the open.

#include <deque>

#include "engine/render/camera.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Of a vehicle whose armour nobody shoots at.
struct Exhibit {
  explicit Exhibit(VehicleBody& shown) : body(shown), armor(shown) {}
  VehicleBody& body;
  ArmorShell armor;
};

const Page LIVERIES{
    "liveries", "--subject is the beginning of a livery's id, --inside 1 wears it out", [](Stage& stage) {
      // A deque leaves its elements in place as it grows, so the references to an Exhibit and its
      // armor taken in the loop stay good when the next one is added. Being static, they also
      // outlive this builder.
      static std::deque<Exhibit> exhibits;
      Graphics::apply(SceneView::main());
      Node3D& field = open_ground(stage);
      const Blueprint blueprint = Compiler::compile(*find_design("offensive_tank"));
      std::vector<std::string> ids;
      // Takes the first nine that match, in the order of the catalogue. With no subject given each
      // id matches, so the first nine presets are shown.
      for (const LiveryCatalog::Preset& livery : LiveryCatalog::presets())
        if (livery.id.starts_with(wish.subject) && ids.size() < 9) ids.push_back(livery.id);

      if (ids.empty()) ids.push_back("");  // the usual paint
      const int columns = ids.size() > 1 ? 3 : 1;
      for (std::size_t i = 0; i < ids.size(); ++i) {
        VehicleBody& body = field.add(std::make_unique<VehicleBody>(blueprint.context));
        const double height = blueprint.report->spawn;
        // Whole division gives the row. With three columns, the sixth vehicle (i = 5) stands at x
        // = (2 - 1) * 6 = 6 and z = 1 * 9.5; a lone one stands at 0, 0.
        body.set_position({(int(i) % columns - (columns - 1) / 2.0) * 6, height, int(i) / columns * 9.5});
        Exhibit& exhibit = exhibits.emplace_back(body);
        VehicleModel& model = VehicleModel::dress(body, exhibit.armor, nullptr);
        if (!body.turrets().empty()) model.set_turret_angle(body.turrets()[0].id, 0.4);
        ShellLight::bake_now(body);
        model.set_livery({{"id", ids[i]}, {"wear", wish.inside ? 2.0 : 1.0}});
      }
      auto& camera = field.add<Camera>("Camera");
      // The grid has its own fixed view and ignores --from, which counts for a single vehicle.
      const Vec3 from = columns > 1 ? Vec3(-9, 9, -16) : wish.from.value_or(Vec3(-5, 2.6, -8)),
                 to{0, columns > 1 ? 0.0 : 1.0, columns > 1 ? 7.5 : 0};
      camera.set_pose({facing(to - from), from});
      camera.lens.fov = 42;
    }};

}  // namespace

}  // namespace tess
