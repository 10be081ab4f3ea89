#include "workshop/hall/workshop_space.hpp"

#include "vehicle/running/running_layout.hpp"

namespace tess {

namespace {

constexpr const char* OVERLAY = "selection_outline";  // marks of nodes
constexpr const char* GUN_MOUNT = "weapon_mount";

// Nobody shoots at it.
struct Exhibited : VehicleBody {
  using VehicleBody::VehicleBody;
  ArmorShell armor{*this};
};

}  // namespace

bool VehicleSight::operator==(const VehicleSight& other) const {
  const auto marked = [](const Issue& one) {
    return std::tie(one.page, one.text, one.index, one.point, one.wall);
  };
  return cutaway == other.cutaway && view == other.view && bare_gear == other.bare_gear &&
         marked(issue) == marked(other.issue);
}

WorkshopSpace::WorkshopSpace(bool showcase)
    : hall(add<IndustrialHall>("Hall", showcase)),
      camera(add<WorkshopCamera>("Camera", showcase)),
      showcase_(showcase) {}

void WorkshopSpace::ready() {
  camera.obstacles = hall.obstacles();
}

void WorkshopSpace::preview(const Dict& design, const VehicleSight& sight) {
  if (shown_) shown_->discard();
  design_ = design.copy();
  sight_ = sight;
  auto& body = add(std::make_unique<Exhibited>(std::make_shared<DesignContext>(design_)));
  body.set_name("Vehicle");
  body.set_position({0, RunningLayout::resting_height(design_) + IndustrialHall::FLOOR, 0});
  shown_ = body;
  model_ = VehicleModel::dress(body, body.armor, nullptr);
  for (const GunFrame& gun : body.guns())
    for (Node3D* mount : {gun.outer.mount, gun.inner.mount}) mount->marks().set(GUN_MOUNT, true);
  refit_camera();
  camera.set_cutaway(sight.cutaway);
  hall.set_inspection(sight.cutaway);
}

bool WorkshopSpace::refresh_external(const Dict&, const VehicleSight&) {
  return false;
}

bool WorkshopSpace::refresh_accessories(const Dict&, const VehicleSight&, Fittings) {
  return false;
}

void WorkshopSpace::set_external_hidden(const std::string& key, bool hidden) {
  if (hidden)
    hidden_.insert(key);
  else if (key == "all")
    hidden_.clear();
  else
    hidden_.erase(key);
}

void WorkshopSpace::forget_showcase_models() {}

void WorkshopSpace::refit_camera() {
  if (const Box box = seen_bounds(*shown_); box.has_volume())
    camera.set_bounds(transformed(box, shown_->world()));
}

// ---- What is drawn onto it

Node3D& overlay(Node3D& parent, std::string_view name) {
  auto& node = parent.add<Node3D>(name);
  node.marks().set(OVERLAY, true);
  return node;
}

bool is_overlay(const Node3D& node) {
  return node.marks().flag(OVERLAY);
}

Box seen_bounds(const Node3D& node) {
  if (!node.visible()) return {};
  Box all;
  if (const auto* drawn = dynamic_cast<const Drawable*>(&node)) all = drawn->bounds();
  for (const Node* child : node.children()) {
    const auto* part = dynamic_cast<const Node3D*>(child);
    if (!part || is_overlay(*part) || part->marks().flag(GUN_MOUNT)) continue;
    if (const Box box = seen_bounds(*part); box.has_volume()) all.add(transformed(box, part->pose()));
  }
  return all;
}

}  // namespace tess
