#pragma once

// What is seen of a vehicle's nodes, without what the workshop draws onto them.

#include <functional>

#include "engine/render/drawable.hpp"

namespace tess {

// A new node below `parent` for what is drawn onto the vehicle and is no part of it.
Node3D& overlay(Node3D& parent, std::string_view name);
bool is_overlay(const Node3D& node);

// Guns are parts of their own: whoever looks at a turret leaves them out.
void mark_gun_mount(Node3D& mount);

// The node itself, and all below it that is visible, but for overlays and what stands on gun
// mounts. Whether anything above it is hidden does not count.
void for_each_seen(const Node3D& node, const std::function<void(const Drawable&)>& visit);

Box seen_bounds(const Node3D& node);  // of the same, in the node's own space

}  // namespace tess
