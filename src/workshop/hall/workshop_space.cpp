/*
 * Shows one vehicle in the hall and keeps three things in step with it: which protection is
 * visible, the corners the camera must hold in view, and the blocks the hall mirrors. A full
 * preview builds a new body; the refreshes exchange one list of parts on the standing model and
 * answer false when that will not do. Both end by measuring the outline, after visibility is
 * settled, because hidden nodes are not measured. A showcase goes another way: a task builds the
 * vehicle over several frames, keeps the finished scene in a list shared by all spaces, and shows
 * a copy of it.
 */
#include "workshop/hall/workshop_space.hpp"

#include "engine/render/gpu.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/compiler/blueprint_cache.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/paint/visual_batches.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/hall/exhibited_vehicle.hpp"
#include "workshop/hall/industrial_hall.hpp"

namespace tess {

namespace {

// What a showcase has shown, the oldest first.
struct Display {
  std::string key;
  std::unique_ptr<Node3D> scene;
  // In the vehicle's own space, so it still fits when the copy is placed at another height.
  Silhouette outline;
};
// A fourth display pushes out the one that was built first. Showing a known one again does not
// move it up the list.
constexpr std::size_t MOST_DISPLAYS = 3;
// Static, so the displays outlast the space that built them and another showcase finds them ready.
std::deque<Display>& displays() {
  static std::deque<Display> all;
  return all;
}

// Corners of all that is seen, but for those within the others. Aerials may run out of a picture.
std::vector<Vec3> corners_of(const Node3D& vehicle) {
  std::vector<Vec3> corners;
  const std::function<void(const Node3D&, const Transform&)> add = [&](const Node3D& node,
                                                                       const Transform& pose) {
    // Returning here leaves out the whole branch: the children of a hidden or unframed node are
    // not visited.
    if (!node.visible() || is_overlay(node) || node.marks().flag(ArtMarks::UNFRAMED)) return;
    const auto add_box = [&](const Box& box, const Transform& stands) {
      for (const Vec3& corner : box.corners()) corners.push_back(stands * corner);
    };
    // A batch draws one mesh at many poses, so its box is added once for each drawn instance, at
    // the instance's pose within the batch.
    if (const auto* batch = dynamic_cast<const BatchNode*>(&node); batch && batch->shown_mesh())
      for (int i = 0; i < batch->instances->drawn(); ++i)
        add_box(batch->shown_mesh()->bounds(), pose * batch->instances->pose(i));
    else if (const auto* mesh = dynamic_cast<const MeshNode*>(&node); mesh && !mesh->bounds().empty())
      add_box(mesh->bounds(), pose);
    for (const Node* child : node.children())
      if (const auto* part = dynamic_cast<const Node3D*>(child)) add(*part, pose * part->pose());
  };
  // Starts from the identity and not from the vehicle's own pose. The corners are therefore in
  // vehicle space, and frame_vehicle() can place them anywhere without measuring again.
  add(vehicle, {});
  std::vector<Vec3> hull = convex_hull(corners);
  // unique() drops equal points only where they are neighbours, so they are sorted together first.
  std::ranges::sort(
      hull, [](const Vec3& a, const Vec3& b) { return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z); });
  hull.erase(std::ranges::unique(hull).begin(), hull.end());
  return hull;
}

Silhouette outline_of(const VehicleBody& body) {
  Silhouette outline{.corners = corners_of(body)};
  // The bounds of one host's armor in the body's space. Host 0 is the hull; turrets go by their
  // ids.
  const auto armor = [&body](int host) {
    const MeshNode* shell = armor_skin(body, host);
    return shell ? transformed(shell->bounds(), shell->relative_to(body)) : Box();
  };
  // The hull with its running gear, and all turrets.
  outline.blocks[0] = seen_bounds(body);
  // The seen bounds reach up over the turrets. Cut at the top of the hull's armor, this block
  // leaves the space above to the second one.
  outline.blocks[0].high.y = armor(0).high.y;
  for (const TurretFrame& turret : body.turrets()) outline.blocks[1].add(armor(turret.id));
  return outline;
}

// Whether one may wear the other's light for a moment. Another vehicle's would leave black walls.
bool alike(const Dict& last, const Dict& next) {
  const Dict before = last.dict("hull"), now = next.dict("hull");
  // A free hull and one that is not are unlike, whatever their sizes.
  if (Free::active(before) != Free::active(now)) return false;
  return std::ranges::all_of(std::array{"length", "width", "height"}, [&](const char* size) {
    // Less than 15% of the last size. After a length of 6, 6.8 passes (0.8 < 0.9) and 7 does not
    // (1 > 0.9). A last size of 0 lets nothing pass.
    return std::abs(now.real(size) - before.real(size)) < 0.15 * before.real(size);
  });
}

Vec3 stands_at(const Dict& design) {
  return {0, RunningLayout::resting_height(design) + IndustrialHall::FLOOR, 0};
}

}  // namespace

bool VehicleSight::operator==(const VehicleSight& other) const {
  // Ties references to the fields that count, so the comparison copies nothing. A field added to
  // VehicleSight must be named here too, or the refreshes will overlook a change in it.
  const auto told = [](const VehicleSight& sight) {
    return std::tie(sight.cutaway, sight.view, sight.bare_gear, sight.issue.text, sight.issue.index,
                    sight.issue.point, sight.issue.wall);
  };
  return told(*this) == told(other);
}

// The children get the parameter and not showcase_, which is declared after them and so has no
// value yet when they are made.
WorkshopSpace::WorkshopSpace(bool showcase)
    : hall(add<IndustrialHall>("Hall", showcase)),
      camera(add<WorkshopCamera>("Camera", showcase)),
      showcase_(showcase) {}

void WorkshopSpace::ready() {
  // The camera keeps a span, not a copy: the hall's obstacles must stay in place as long as the
  // camera reads them.
  camera.obstacles = hall.obstacles();
}

// ---- The vehicle

void WorkshopSpace::preview(const Dict& design, const VehicleSight& sight) {
  // The handles and the planned group below belong to the vehicle that goes. hidden_ is left
  // alone, since it holds from one preview to the next.
  if (shown_) shown_->free();
  filled_.clear();
  carried_.clear();
  planned_group_ = 0;
  if (showcase_) {
    // A task still building the last choice is stopped before the next one starts. The new one
    // gets a copy of the design, because it reads it over several frames.
    display_.stop();
    display_ = build_display(design.copy());
    return;
  }

  design_ = design.copy();
  sight_ = sight;
  const auto context = std::make_shared<DesignContext>(design_);
  // Must come before model_ is replaced below: both the comparison and the light need the last
  // vehicle's context.
  if (model_ && alike(model_->body().design(), design_))
    ShellLight::hand_on(model_->body().context(), *context);
  ExhibitedVehicle& body = add(std::make_unique<ExhibitedVehicle>(context));
  body.set_name("Vehicle");
  body.set_position(stands_at(design_));
  shown_ = body;
  model_ = VehicleModel::dress(body, body.armor, nullptr);
  mark_gun_mounts();
  body.add_ground_shade();
  // Needs shown_ and model_, and comes before refit_camera(), so that panels put aside do not
  // widen the picture.
  show_protection();
  if (sight.cutaway) model_->cutaway.open(sight.view, sight.issue);
  refit_camera();
  camera.set_cutaway(sight.cutaway);
  hall.set_inspection(sight.cutaway);
  model_->armor_display.mark_issue(sight.issue);
}

// Run again after accessories are exchanged, because the new nodes do not carry the marks yet.
void WorkshopSpace::mark_gun_mounts() {
  for (const GunFrame& gun : model_->body().guns()) {
    for (Node3D* mount : {gun.outer.mount, gun.inner.mount}) mark_gun_mount(*mount);
    // Sights and tiles that ride on a gun are parts of their own, too.
    for (const std::vector<Handle<Node3D>>& riders : {model_->accessories.nodes, model_->add_on.nodes}) {
      for (const Handle<Node3D>& rider : riders)
        if (rider && rider->is_below(*gun.outer.mount)) mark_gun_mount(*rider);
    }
  }
}

// The same vehicle with other entries in one list.
bool WorkshopSpace::differs_only_in(std::string_view list, const Dict& design,
                                    const VehicleSight& sight) const {
  // The sizes must agree because the loop walks the new design's keys and would not notice one
  // that has been removed.
  if (!model_ || !(sight == sight_) || sight.bare_gear || design.size() != design_.size()) return false;
  for (const auto& [key, value] : design)
    if (key != list && design_[key] != value) return false;
  return true;
}

bool WorkshopSpace::refresh_external(const Dict& design, const VehicleSight& sight) {
  if (!differs_only_in("armor", design, sight)) return false;
  const Array armor = design.array("armor");
  if (armor == design_.array("armor")) return true;
  // design_ is still the old one here, so a failed exchange leaves it matching the last preview.
  if (!model_->exchange_panels(armor)) return false;
  design_ = design.copy();
  show_protection();
  refit_camera();
  return true;
}

bool WorkshopSpace::refresh_accessories(const Dict& design, const VehicleSight& sight) {
  if (!differs_only_in("accessories", design, sight)) return false;
  const Array accessories = design.array("accessories").copy();
  if (accessories == design_.array("accessories")) return true;
  // Set before the exchange, unlike the armor above. After a false, design_ already holds the new
  // list and a second try would find nothing to do, so preview() has to follow.
  design_.set("accessories", accessories);  // of the vehicle, too: they stand on each other
  if (!model_->exchange_accessories(accessories)) return false;
  mark_gun_mounts();
  refit_camera();
  return true;
}

// Measures the vehicle anew, which walks all its nodes. When it has merely moved, frame_vehicle()
// is enough.
void WorkshopSpace::refit_camera() {
  outline_ = outline_of(model_->body());
  frame_vehicle();
}

void WorkshopSpace::frame_vehicle() {
  const Transform& stands = shown_->world();
  std::vector<Vec3> corners;
  for (const Vec3& corner : outline_.corners) corners.push_back(stands * corner);
  camera.set_bounds(std::move(corners));
  hall.mirror({transformed(outline_.blocks[0], stands), transformed(outline_.blocks[1], stands)});
}

void WorkshopSpace::place_vehicle(const Transform& pose) {
  // An unchanged pose costs no more than this comparison. Otherwise the pose is set first, as
  // frame_vehicle() reads the world transform.
  if (shown_->pose() == pose) return;
  shown_->set_pose(pose);
  frame_vehicle();
}

// ---- Behind the main menu

Task WorkshopSpace::build_display(Dict design) {
  // The design is taken by value, so it lives in the task through all its waits.
  const std::string key = BlueprintCache::key(design);
  std::deque<Display>& known = displays();
  if (std::ranges::find(known, key, &Display::key) == known.end()) {
    // Built in the light of the hall, and then drawn in few calls.
    ExhibitedVehicle& body = add(std::make_unique<ExhibitedVehicle>(std::make_shared<DesignContext>(design)));
    // Noted before the first wait: if preview() stops this task midway, it can still free the
    // unfinished body.
    shown_ = body;
    co_await VehicleModel::begin(body, body.armor, nullptr).build_slowly();
    if (Gpu::ready()) ShellLight::bake(body);
    const auto lit = [&body] { return !ShellLight::awaited(body); };
    // The scene is made from the lit body, so it has to wait until no light is awaited.
    co_await until(lit);
    body.add_ground_shade();
    body.cabin().set_visible(false);
    // Makes room before the new display is added, so the list does not grow past its limit.
    if (known.size() >= MOST_DISPLAYS) known.pop_front();
    std::unique_ptr<Node3D> scene = VisualBatches::display(body, &tree()->top());
    co_await next_frame();
    // The outline is taken while the body still stands. The cabin was hidden above and does not
    // count in it.
    known.push_back({key, std::move(scene), outline_of(body)});
    body.free();
  }
  const auto found = std::ranges::find(known, key, &Display::key);
  // A copy is shown and the kept scene stays in the list, so the next preview() can free what is
  // shown without losing the display.
  std::unique_ptr<Node> scene = found->scene->copy_all();
  Node3D& shown = add(std::unique_ptr<Node3D>(static_cast<Node3D*>(scene.release())));
  shown.set_position(stands_at(design));
  shown_ = shown;
  outline_ = found->outline;
  frame_vehicle();
}

void WorkshopSpace::forget_showcase_models() {
  // Scenes on show are copies and stay. A vehicle shown later is built anew.
  displays().clear();
}

// ---- Protection that is put aside

void WorkshopSpace::set_external_hidden(const std::string& key, bool hidden) {
  // "all" has its special meaning only when taking back; hiding must name a key that is_hidden()
  // looks for.
  if (hidden)
    hidden_.insert(key);
  else if (key == "all")
    hidden_.clear();
  else
    hidden_.erase(key);
  show_protection();
}

bool WorkshopSpace::is_hidden(const Dict& part, const Node3D& node) const {
  if (part.has("composite")) {
    // The general key "composite" covers parts on the outside. Those inside are hidden by their
    // own key alone.
    return hidden_.contains(Composite::key(part)) ||
           (!part.dict("composite").flag("inside") && hidden_.contains("composite"));
  }
  if (sight_.bare_gear && mount_host(part) == 0) return true;
  const Dict panel = part.dict("external");
  int side = int(panel.whole("side"));
  // A panel without a side gets one from where it stands. Within 0.02 of the middle it counts as
  // central: x = 0.015 gives "side:0", x = -0.3 gives "side:-1".
  if (side == 0) {
    const double x = node.relative_to(*shown_).origin.x;
    side = x < -0.02 ? -1 : x > 0.02 ? 1 : 0;
  }
  return hidden_.contains(std::string(External::page(part))) || hidden_.contains(External::key(part)) ||
         hidden_.contains("side:" + std::to_string(side)) ||
         (planned_group_ > 0 && panel.whole("group") == planned_group_);
}

void WorkshopSpace::show_protection() {
  if (!model_) return;
  const Array armor = design_.array("armor");
  const std::vector<Handle<Node3D>>& nodes = model_->add_on.nodes;
  // Nodes and armor entries belong together by index; the shorter list ends the loop. Entries that
  // are neither composite nor external keep the visibility they have.
  for (std::size_t i = 0; i < armor.size() && i < nodes.size(); ++i) {
    const Dict part = armor[i].dict();
    if (nodes[i] && (part.has("composite") || part.has("external")))
      nodes[i]->set_visible(!is_hidden(part, *nodes[i]));
  }
}

}  // namespace tess
