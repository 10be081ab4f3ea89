/*
 * Gives a node a pose that is worked out only when read. The own pose exists in two forms, a
 * transform and angles with scale, and setting one marks the other as stale. A change also marks
 * the world poses of all followers below as unknown, and reading one multiplies its way up through
 * space_ again. For drawing, a node looks to the nearest smoothed node at or above it and takes
 * over that node's shift between its last two steps.
 */
#include "engine/scene/node3d.hpp"

#include "engine/scene/tree.hpp"

namespace tess {

Node3D::Node3D(std::string_view name) : Node(name) {
  is_3d_ = true;
}

Node3D::Node3D(const Transform& pose, std::string_view name) : Node3D(name) {
  set_pose(pose);
}

// ---- Own pose

const Transform& Node3D::pose() const {
  if (!basis_known_) {
    // Only the basis can be stale; the origin is always current, which is why the position is read
    // and set without coming here.
    pose_.basis = rotation(angles_) * scaled(scale_).basis;
    basis_known_ = true;
  }
  return pose_;
}

void Node3D::set_pose(const Transform& pose) {
  // The comparison also brings the basis up to date, so the two forms are never stale at once.
  if (pose == this->pose()) return;
  pose_ = pose;
  parts_known_ = false;
  moved();
}

void Node3D::set_position(const Vec3& position) {
  if (position == pose_.origin) return;
  pose_.origin = position;
  moved();
}

const Angles& Node3D::angles() const {
  if (!parts_known_) split();
  return angles_;
}

const Vec3& Node3D::scale() const {
  if (!parts_known_) split();
  return scale_;
}

void Node3D::set_angles(const Angles& degrees) {
  // Reading angles() splits a stale pose first, so scale_ is right before the basis is given up.
  // set_scale() does the same for the angles.
  if (degrees == angles()) return;
  angles_ = degrees;
  basis_known_ = false;
  moved();
}

void Node3D::set_scale(const Vec3& factors) {
  if (factors == scale()) return;
  scale_ = factors;
  basis_known_ = false;
  moved();
}

// A mirroring basis counts as turned and scaled by negative factors on all axes.
void Node3D::split() const {
  // A basis that mirrors x alone with factors -2, 1, 1 yields the scale -2, -1, -1 and a half turn
  // about x, which multiply back to the same basis.
  const double side = pose_.mirrors() ? -1 : 1;
  const Basis& basis = pose_.basis;
  scale_ = side * Vec3(length(basis[0]), length(basis[1]), length(basis[2]));
  angles_ = angles_of(orthonormalized(side * basis));
  parts_known_ = true;
}

std::unique_ptr<Node> Node3D::kind_copy() const {
  return std::make_unique<Node3D>();
}

void Node3D::take_pose(const Node3D& other) {
  pose_ = other.pose();
  angles_ = other.angles();
  scale_ = other.scale();
  follows_ = other.follows_;
  world_known_ = false;
  // Last, because it records world() as both steps and so needs the new pose in place.
  set_smoothed(other.smoothed());
}

// ---- Pose in the world. A node whose world pose is known has only such nodes above it,
// so marking stops where it is unknown already.

void Node3D::moved() {
  if (!world_known_) return;
  world_known_ = false;
  kind_moved();
  for (Node* child : children()) {
    // Nodes that do not follow, or have no pose, shield what is below them from the change.
    if (!child->is_3d_) continue;
    auto* node = static_cast<Node3D*>(child);
    if (node->follows_) node->moved();
  }
}

void Node3D::kind_parent_changed() {
  // Null for a topmost node and for one that does not follow; its own pose is then its world pose.
  space_ = follows_ && parent() && parent()->is_3d_ ? static_cast<Node3D*>(parent()) : nullptr;
  find_glider();
  moved();
}

const Transform& Node3D::world() const {
  if (!world_known_) {
    // The recursion makes the world poses above known as well, which is what moved() relies on
    // when it stops early.
    world_ = space_ ? space_->world() * pose() : pose();
    world_known_ = true;
  }
  return world_;
}

void Node3D::set_world(const Transform& pose) {
  // With an unturned, unscaled parent at x = 10, a wanted x of 12 becomes an own x of 2.
  set_pose(space_ ? space_->world().inverse() * pose : pose);
}

Transform Node3D::relative_to(const Node3D& ancestor) const {
  Transform pose = this->pose();
  // Multiplies own poses only, so no inverse adds rounding. A chain that ends without meeting the
  // ancestor goes through the world, also when a node is asked about itself.
  for (Node3D* node = space_; node != &ancestor; node = node->space_) {
    if (!node) return ancestor.world().inverse() * world();  // not above this one
    pose = node->pose() * pose;
  }
  return pose;
}

bool Node3D::move_to_in_place(Node& parent) {
  const Transform pose = world();
  if (!move_to(parent)) return false;
  set_world(pose);
  return true;
}

void Node3D::set_follows_parent(bool follows) {
  if (follows == follows_) return;
  // Taken by value before space_ changes: with a plain parent at x = 10, an own x of 2 becomes 12
  // when it stops following.
  const Transform pose = world();
  follows_ = follows;
  kind_parent_changed();
  set_world(pose);
}

// ---- What is drawn

void Node3D::set_smoothed(bool smoothed) {
  if (smoothed == (steps_ != nullptr)) return;
  steps_.reset(smoothed ? new Steps{world(), world()} : nullptr);
  // Must follow each change of steps_: drawn_world() reads the glider's steps without a check, so
  // no node may keep pointing to one that has lost them.
  find_glider();
  if (tree()) tree()->set_smoothed(*this, smoothed);
}

void Node3D::find_glider() {
  Node3D* glider = steps_ ? this : space_ ? space_->glider_ : nullptr;
  if (glider == glider_) return;
  glider_ = glider;
  for (Node* child : children())
    if (child->is_3d_) static_cast<Node3D*>(child)->find_glider();
}

void Node3D::reset_smoothing() {
  if (steps_) steps_->before = steps_->now = world();
}

void Node3D::remember_step() {
  steps_->before = steps_->now;
  steps_->now = world();
}

Transform Node3D::drawn_world() const {
  if (!glider_ || !tree()) return world();
  const Steps& steps = *glider_->steps_;
  // A pose set since the last step is drawn as it is, or the node would lag behind its jump.
  const bool moved_since = steps.now != glider_->world();  // outside the steps
  if (steps.before == steps.now || moved_since) return world();
  return glider_->drawn_shift() * world();
}

const Transform& Node3D::drawn_shift() const {
  auto& [before, now, shift, drawn] = *steps_;
  if (drawn == tree()->moment()) return shift;
  drawn = tree()->moment();
  const double share = tree()->step_share();
  // At a share of 0.25 between x = 0 and x = 4 the glider is drawn at 1, a shift of -3, so a
  // follower at 6 appears at 3.
  Transform pose{before.basis + share * (now.basis - before.basis), lerp(before.origin, now.origin, share)};
  for (int axis = 0; axis < 3; ++axis) {  // a blend of two turned axes is too short
    const double size = length(pose.basis[axis]);
    // Two unit axes a right angle apart blend halfway to a length of about 0.71 and are stretched
    // back to 1. Opposite ones may cancel out, and zero cannot be stretched.
    if (size > 0) pose.basis[axis] *= lerp(length(before.basis[axis]), length(now.basis[axis]), share) / size;
  }
  shift = pose * now.inverse();
  return shift;
}

}  // namespace tess
