// Few calls for what stands still on a vehicle in battle, and less of it from afar.

#include "engine/core/run_facts.hpp"
#include "engine/render/scene_view.hpp"
#include "settings/graphics.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/model/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/model/visual_batches.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/fire_control.hpp"

namespace tess {

namespace {

// Kept with the design: the second vehicle of it reads no mesh.
struct KnownRecipes {
  Graphics::Choice settings;
  std::map<std::array<int, 3>, VisualBatches::Recipe> recipes;  // of a body or of a gun's lane
};
enum Root { BODY, GUN };

// It turns, swings, is exchanged or falls off.
bool moves(std::string_view accessory) {
  return accessory == "antenna" || accessory == Smoke::KIND || Decor::flexible(accessory) ||
         Addons::is_exhaust(accessory) || std::ranges::count(FireControl::RANGERS, accessory);
}

}  // namespace

std::set<const Node*> VehicleModel::moving_art() const {
  std::set<const Node*> moving;
  for (const TurretFrame& turret : body_.turrets()) moving.insert(turret.exterior);
  for (const GunFrame& gun : body_.guns()) moving.insert(gun.outer.mount);
  for (const auto& [key, panel] : add_on.panels.panels) moving.insert(panel.root.get());
  for (const auto& [key, module] : add_on.modules.modules) moving.insert(module.root.get());
  for (const auto& [id, hatch] : roof.hatches) moving.insert(hatch.art.root.get());
  for (const auto& [index, device] : roof.devices) moving.insert(device.model.root.get());
  for (const auto& [index, sight] : accessories.sights) moving.insert(sight.root.get());
  const Array fitted = body_.design().array("accessories");
  for (std::size_t i = 0; i < accessories.nodes.size(); ++i)
    if (moves(fitted[i].dict().text("type"))) moving.insert(accessories.nodes[i].get());
  // Their light is worked out later, or they change with their health.
  for (const Drawable* steel : body_.shell().below<Drawable>())
    if (steel->marks().flag("armor_layer") || ShellLight::shared(*steel)) moving.insert(steel);
  return moving;
}

void VehicleModel::batch_art() {
  auto& known = body_.context().notes<KnownRecipes>();
  if (known.settings != Graphics::current()) known = {.settings = Graphics::current()};
  const bool phone = RunFacts::has("android");
  const auto batch = [&](Node3D& root, const std::set<const Node*>& moving, const std::array<int, 3>& key) {
    auto recipe = known.recipes.find(key);
    if (recipe == known.recipes.end()) {
      recipe = known.recipes.emplace(key, VisualBatches::build(root, moving, phone)).first;
      if (Gpu::ready()) VisualBatches::add_reduced(recipe->second, &body_);
    }
    const auto installed = VisualBatches::install(root, recipe->second);
    details_.insert(details_.end(), installed.details.begin(), installed.details.end());
  };

  // What is this small throws no shadow that anybody would miss, but is drawn once more for each map.
  constexpr double SMALL = 0.23;  // m
  for (Drawable* part : body_.shell().below<Drawable>()) {
    const Vec3 size = part->bounds().size() * part->scale();
    if (std::max({size.x, size.y, size.z}) < SMALL) part->shadow = Casting::OFF;
  }

  const std::set<const Node*> moving = moving_art();
  for (const int host : body_.context().hosts()) {
    Node3D& body = body_.outside(host);
    std::set<const Node*> others = moving;
    others.erase(&body);
    batch(body, others, {BODY, host, 0});
  }
  for (const WeaponStation& weapon : weapons) {
    for (int lane = 0; lane < std::ssize(weapon.lanes); ++lane)
      if (Node3D* slide = weapon.lanes[std::size_t(lane)].slide.get())
        batch(*slide, moving, {GUN, weapon.id(), lane});
    if (weapon.lanes.empty() && weapon.slide) batch(*weapon.slide, moving, {GUN, weapon.id(), 0});
  }
}

// ---- From afar, on phones

void VehicleModel::frame(double seconds) {
  check_distance(seconds);
  for (RunningSide* side : running_sides)
    if (side) side->flush_visuals();
}

void VehicleModel::check_distance(double seconds) {
  constexpr std::array LIMIT{27.0, 38.0, 65.0, 93.0, 125.0};  // m, by the level of detail
  constexpr double BAND = 5;
  next_look_ -= seconds;
  if (next_look_ > 0) return;
  next_look_ = 0.18;
  const Camera* camera = SceneView::of(body_).camera();
  if (!camera) return;
  const double limit = LIMIT[std::size_t(std::min(Graphics::level(Graphics::LOD), 4))];
  const double away = Graphics::projected_distance(camera, body_.world_position());
  const bool far = !cutaway.active() && away > limit + (far_ ? -BAND : BAND);
  if (std::exchange(far_, far) == far) return;
  for (const Handle<Drawable>& detail : details_)
    if (detail) detail->set_visible(!far);
  for (RunningSide* side : running_sides)
    if (side) side->set_distant_art(far);
}

}  // namespace tess
