/*
 * Walks a node's visible subtree, either to visit what is drawn or to add up its box. Flags on the
 * nodes make both walks skip the workshop's overlays and gun mounts.
 */
#include "workshop/hall/seen.hpp"

#include "engine/scene/marks.hpp"

namespace tess {

namespace {

constexpr const char *OVERLAY = "selection_outline", *GUN_MOUNT = "weapon_mount";

// Asked only of children, never of the node a walk starts from: a gun mount passed in directly is
// still looked at.
bool left_out(const Node3D& node) {
  return is_overlay(node) || node.marks().flag(GUN_MOUNT);
}

}  // namespace

Node3D& overlay(Node3D& parent, std::string_view name) {
  Node3D& node = parent.add<Node3D>(name);
  node.marks().set(OVERLAY, true);
  return node;
}

bool is_overlay(const Node3D& node) {
  return node.marks().flag(OVERLAY);
}

void mark_gun_mount(Node3D& mount) {
  mount.marks().set(GUN_MOUNT, true);
}

void for_each_seen(const Node3D& node, const std::function<void(const Drawable&)>& visit) {
  if (!node.visible()) return;
  if (const auto* drawn = dynamic_cast<const Drawable*>(&node)) visit(*drawn);
  for (const Node* child : node.children()) {
    const auto* part = dynamic_cast<const Node3D*>(child);
    if (part && !left_out(*part)) for_each_seen(*part, visit);
  }
}

Box seen_bounds(const Node3D& node) {
  if (!node.visible()) return {};
  Box all;
  if (const auto* drawn = dynamic_cast<const Drawable*>(&node)) all = drawn->bounds();
  for (const Node* child : node.children()) {
    const auto* part = dynamic_cast<const Node3D*>(child);
    if (!part || left_out(*part)) continue;
    // Each child's box goes through that child's pose into its parent's space, level by level;
    // empty ones are not transformed at all.
    if (const Box box = seen_bounds(*part); box.has_volume()) all.add(transformed(box, part->pose()));
  }
  return all;
}

}  // namespace tess
