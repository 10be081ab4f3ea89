/*
 * Builds an Eye from the node's pose at each question and lets it do the sums. Questions about the
 * picture use the drawn pose, ray() the present one. Between kind_entered() and kind_leaving(),
 * view_ holds the camera's view.
 */
#include "engine/render/camera.hpp"

namespace tess {

void Camera::make_current() {
  if (view_) view_->set_camera(*this);
}

Vec2 Camera::to_screen(const Vec3& point) const {
  return drawn_eye().to_picture(point);
}

bool Camera::behind(const Vec3& point) const {
  return drawn_eye().behind(point);
}

bool Camera::in_view(const Vec3& point) const {
  return drawn_eye().in_view(point);
}

Sightline Camera::ray(const Vec2& at) const {
  return eye().ray(at);
}

Eye Camera::eye() const {
  return eye_at(world());
}

Eye Camera::drawn_eye() const {
  return eye_at(drawn_world());
}

Eye Camera::eye_at(const Transform& pose) const {
  Eye eye{{orthonormalized(pose.basis), pose.origin}, lens, (view_ ? *view_ : SceneView::of(*this)).size};
  // The axes have lost their scale by now, so shift stays in metres even under a scaled node.
  eye.pose.origin += eye.pose.basis[0] * shift.x + eye.pose.basis[1] * shift.y;
  return eye;
}

void Camera::kind_entered() {
  Node3D::kind_entered();
  view_ = &SceneView::of(*this);
  view_->add(*this);
}

void Camera::kind_leaving() {
  if (view_) view_->remove(*this);
  view_ = nullptr;
  Node3D::kind_leaving();
}

}  // namespace tess
