#include "vehicle/model/static_art.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/render/scene_view.hpp"
#include "settings/graphics.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/model/shell_light.hpp"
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

StaticArt::StaticArt(VehicleModel& model) : Node("Static art"), model_(model) {
  listen(FRAME, RunFacts::has("android"));
  batch_art();
}

std::set<const Node*> StaticArt::moving_art() const {
  const VehicleBody& body = model_.body();
  std::set<const Node*> moving;
  for (const TurretFrame& turret : body.turrets()) moving.insert(turret.exterior);
  for (const GunFrame& gun : body.guns()) moving.insert(gun.outer.mount);
  for (const auto& [key, panel] : model_.add_on.panels.panels) moving.insert(panel.root.get());
  for (const auto& [key, module] : model_.add_on.modules.modules) moving.insert(module.root.get());
  for (const auto& [id, hatch] : model_.roof.hatches) moving.insert(hatch.art.root.get());
  for (const auto& [index, device] : model_.roof.devices) moving.insert(device.model.root.get());
  for (const auto& [index, sight] : model_.accessories.sights) moving.insert(sight.root.get());
  const Array fitted = body.design().array("accessories");
  for (std::size_t i = 0; i < model_.accessories.nodes.size(); ++i)
    if (moves(fitted[i].dict().text("type"))) moving.insert(model_.accessories.nodes[i].get());
  // Their light is worked out later, or they change with their health.
  for (const Drawable* steel : body.shell().below<Drawable>())
    if (steel->marks().flag("armor_layer") || ShellLight::shared(*steel)) moving.insert(steel);
  return moving;
}

void StaticArt::batch_art() {
  VehicleBody& vehicle = model_.body();
  auto& known = vehicle.context().notes<KnownRecipes>();
  if (known.settings != Graphics::current()) known = {.settings = Graphics::current()};
  const bool phone = RunFacts::has("android");
  const auto batch = [&](Node3D& root, const std::set<const Node*>& moving, const std::array<int, 3>& key) {
    auto recipe = known.recipes.find(key);
    if (recipe == known.recipes.end()) {
      recipe = known.recipes.emplace(key, VisualBatches::build(root, moving, phone)).first;
      if (Gpu::ready()) VisualBatches::add_reduced(recipe->second, &vehicle);
    }
    const auto installed = VisualBatches::install(root, recipe->second);
    details_.insert(details_.end(), installed.details.begin(), installed.details.end());
  };

  // What is this small throws no shadow that anybody would miss, but is drawn once more for each map.
  constexpr double SMALL = 0.23;  // m
  for (Drawable* part : vehicle.shell().below<Drawable>()) {
    const Vec3 size = part->bounds().size() * part->scale();
    if (std::max({size.x, size.y, size.z}) < SMALL) part->shadow = Casting::OFF;
  }

  const std::set<const Node*> moving = moving_art();
  for (const int host : vehicle.context().hosts()) {
    Node3D& body = vehicle.outside(host);
    std::set<const Node*> others = moving;
    others.erase(&body);
    batch(body, others, {BODY, host, 0});
  }
  for (const WeaponStation& weapon : model_.weapons) {
    for (int lane = 0; lane < std::ssize(weapon.lanes); ++lane)
      if (Node3D* slide = weapon.lanes[std::size_t(lane)].slide.get())
        batch(*slide, moving, {GUN, weapon.id(), lane});
    if (weapon.lanes.empty() && weapon.slide) batch(*weapon.slide, moving, {GUN, weapon.id(), 0});
  }
}

// ---- From afar, on phones

void StaticArt::frame(double seconds) {
  check_distance(seconds);
  for (RunningSide* side : model_.running_sides)
    if (side) side->flush_visuals();
}

void StaticArt::check_distance(double seconds) {
  constexpr std::array LIMIT{27.0, 38.0, 65.0, 93.0, 125.0};  // m, by the level of detail
  constexpr double BAND = 5;
  next_look_ -= seconds;
  if (next_look_ > 0) return;
  next_look_ = 0.18;
  const Camera* camera = SceneView::of(model_.body()).camera();
  if (!camera) return;
  const double limit = LIMIT[std::size_t(std::min(Graphics::level(Graphics::LOD), 4))];
  const double away = Graphics::projected_distance(camera, model_.body().world_position());
  const bool far = !model_.cutaway.active() && away > limit + (far_ ? -BAND : BAND);
  if (std::exchange(far_, far) == far) return;
  for (const Handle<Drawable>& detail : details_)
    if (detail) detail->set_visible(!far);
  for (RunningSide* side : model_.running_sides)
    if (side) side->set_distant_art(far);
}

}  // namespace tess
