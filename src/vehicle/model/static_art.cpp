#include "vehicle/model/static_art.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/scene/marks.hpp"
#include "engine/scene/tree.hpp"
#include "settings/graphics.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/paint/visual_batches.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Kept with the design: the second vehicle of it reads no mesh.
struct KnownRecipes {
  Graphics::Choice settings;
  std::vector<VisualBatches::Recipe> recipes;  // of its frames
};

// What takes a livery is looked for later. Where its colour lies in the vertices already, only that counts.
bool keeps_paint(const MaterialRef& paint) {
  return LiveryArt::takes_livery(paint) && !(paint->vertex_colors && paint->albedo == Color{1, 1, 1});
}

MeshRef mesh_of(const Drawable& part) {
  if (const auto* batch = dynamic_cast<const BatchNode*>(&part)) return batch->instances->mesh;
  const auto* single = dynamic_cast<const MeshNode*>(&part);
  return single ? single->mesh : nullptr;
}

// From afar everything is drawn with fewer triangles. What came from a model file knows how, and steel
// learns it with its light. Other vehicles share the meshes, so this one may be gone by then.
void add_reduced(const VehicleBody& vehicle) {
  Object* const owner = &SceneTree::current()->top();
  std::set<MeshRef> meshes;
  for (const Drawable* part : vehicle.below<Drawable>())
    if (const MeshRef mesh = mesh_of(*part);
        part->visible() && mesh && mesh->size() > 0 && !ShellLight::shared(*part))
      meshes.insert(mesh);
  for (const MeshRef& mesh : meshes)
    if (mesh->surface(0).reduced.empty() && mesh->surface(0).blends.empty())
      VisualBatches::add_reduced(mesh, owner);
}

}  // namespace

StaticArt::StaticArt(VehicleModel& model) : Node("Static art"), model_(model) {
  listen(FRAME, Gpu::ready());
  for (Node3D* frame : moving_frames()) waiting_.emplace_back(frame);
}

std::vector<Node3D*> StaticArt::frames() const {
  const VehicleBody& body = model_.body();
  std::vector<Node3D*> frames;
  for (const int host : body.context().hosts()) frames.push_back(&body.outside(host));
  for (const WeaponStation& weapon : model_.weapons)
    for (Node3D* frame : weapon.frames())
      if (frame->is_below(body.shell())) frames.push_back(frame);
  for (const auto& [id, hatch] : model_.roof.hatches) {
    frames.push_back(hatch.art.rotor.get());
    for (const HatchArt::Station::Cover& cover : hatch.art.covers) frames.push_back(cover.hinge.get());
  }
  for (const auto& [index, device] : model_.roof.devices) {
    Node3D* head = device.model.head.get();
    if (head && head != device.model.root.get()) frames.push_back(head);
  }
  return frames;
}

std::set<const Node*> StaticArt::loose_art() const {
  std::set<const Node*> loose;
  for (const WeaponStation& weapon : model_.weapons)
    for (const MeshNode* piece : weapon.loose_pieces()) loose.insert(piece);
  for (const auto& [key, panel] : model_.add_on.panels.panels) loose.insert(panel.root.get());
  for (const auto& [key, module] : model_.add_on.modules.modules) loose.insert(module.root.get());
  for (const auto& [index, device] : model_.roof.devices) {  // blasts throw their lids off
    loose.insert(device.model.cover.get());
    loose.insert(device.model.lid.get());
  }
  for (const auto& [index, sight] : model_.accessories.sights) loose.insert(sight.root.get());
  for (const auto& [id, launcher] : model_.accessories.smoke_launchers)
    for (const SmokeArt::LauncherModel::Tube& tube : launcher.model.tubes) loose.insert(tube.round.get());
  const Array fitted = model_.body().design().array("accessories");
  for (std::size_t i = 0; i < model_.accessories.nodes.size(); ++i) {
    const std::string kind = fitted[i].dict().text("type");
    if (kind == "antenna" || Decor::flexible(kind)) loose.insert(model_.accessories.nodes[i].get());
  }
  // Their light is worked out later, they change with their health, or bring their own forms.
  for (const Drawable* steel : model_.body().shell().below<Drawable>())
    if (steel->marks().flag(ArtMarks::ARMOR_LAYER) || steel->marks().flag(ArtMarks::OWN_FORMS) ||
        ShellLight::shared(*steel))
      loose.insert(steel);
  return loose;
}

bool StaticArt::batch_next() {
  VehicleBody& vehicle = model_.body();
  KnownRecipes& known = vehicle.context().notes<KnownRecipes>();
  if (batched_ == 0) {
    if (known.settings != Graphics::current()) known = {.settings = Graphics::current()};
    frames_ = frames();
    apart_ = loose_art();
    apart_.insert(frames_.begin(), frames_.end());
  }
  Node3D& frame = *frames_[batched_];
  const bool is_new = batched_ == known.recipes.size();
  if (is_new) {
    apart_.erase(&frame);
    known.recipes.push_back(VisualBatches::build(
        frame, apart_, {.separate_details = RunFacts::has("android"), .keeps_paint = keeps_paint}));
    apart_.insert(&frame);
  }
  const VisualBatches::Installed installed = VisualBatches::install(frame, known.recipes[batched_]);
  details_.insert(details_.end(), installed.details.begin(), installed.details.end());
  if (++batched_ < frames_.size()) return true;

  drop_small_shadows();
  if (is_new && Gpu::ready() && SceneTree::current()) add_reduced(vehicle);
  frames_.clear();
  apart_.clear();
  return false;
}

// What is this small throws no shadow that anybody would miss, but is drawn once more for each map.
void StaticArt::drop_small_shadows() {
  constexpr double SMALL = 0.23;  // m
  for (Drawable* part : model_.body().shell().below<Drawable>()) {
    const Vec3 size = part->bounds().size() * part->scale();
    if (std::max({size.x, size.y, size.z}) < SMALL) part->shadow = Casting::OFF;
  }
}

// ---- Once it is painted and lit

std::vector<Node3D*> StaticArt::moving_frames() const {
  const VehicleBody& body = model_.body();
  std::vector<Node3D*> frames;
  for (const int host : body.context().hosts()) frames.push_back(&body.outside(host));
  for (const WeaponStation& weapon : model_.weapons) {
    const GunFrame::Chain& chain = weapon.frame().outer;
    for (Node3D* frame : weapon.frames())  // mounts stand still, and so do barrels but for their slides
      if (frame != chain.mount && frame != chain.barrel && frame->is_below(body.shell()))
        frames.push_back(frame);
  }
  return frames;
}

void StaticArt::watch_resting(double seconds) {
  constexpr double WHILE = 0.04;  // s that nobody misses of a lid's way
  next_watch_ -= seconds;
  if (next_watch_ > 0) return;
  next_watch_ = WHILE;
  resting_.look();
  if (!waiting_.empty() && ShellLight::known(model_.body())) gather_resting();
}

// One frame at a time, since copying what hangs on it takes a while.
void StaticArt::gather_resting() {
  VehicleBody& body = model_.body();
  const Handle<Node3D> frame = waiting_.front();
  waiting_.pop_front();
  if (!frame) return;
  const std::vector<Node3D*> frames = moving_frames();
  std::set<const Node*> apart(frames.begin(), frames.end());
  // Holes and heat show on the shells themselves.
  for (const int host : body.context().hosts()) apart.insert(armor_skin(body, host));
  for (const Handle<Drawable>& detail : details_) apart.insert(detail.get());
  if (!resting_.gather(body, body.context(), *frame, apart)) waiting_.push_back(frame);
}

// ---- From afar, on phones

void StaticArt::frame(double seconds) {
  watch_resting(seconds);
  if (!RunFacts::has("android")) return;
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
  const double limit = LIMIT[std::min(Graphics::level(Graphics::LOD), 4)];
  const double away = Graphics::projected_distance(camera, model_.body().world_position());
  const bool far = !model_.cutaway.active() && away > limit + (far_ ? -BAND : BAND);
  if (std::exchange(far_, far) == far) return;
  for (const Handle<Drawable>& detail : details_)
    if (detail) detail->set_visible(!far);
  for (RunningSide* side : model_.running_sides)
    if (side) side->set_distant_art(far);
}

}  // namespace tess
