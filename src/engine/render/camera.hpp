#pragma once

#include "engine/render/lens.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

// Looks along its −z axis. The first camera in a view is the one it looks through.
class Camera : public Node3D {
 public:
  using Node3D::Node3D;

  Lens lens;
  Vec2 shift{0.0};             // m along its own right and up; moves the eye, not the node
  std::uint32_t layers = ~0u;  // of drawables that it sees

  void make_current();

  // ---- The screen, in the units that controls are laid out in

  Vec2 to_screen(const Vec3& point) const;  // as drawn; also outside of the screen
  bool behind(const Vec3& point) const;     // then to_screen() means nothing
  bool in_view(const Vec3& point) const;
  Sightline ray(const Vec2& at) const;  // from the eye through a place on the screen

  Eye eye() const;        // as it stands now
  Eye drawn_eye() const;  // as the picture is drawn

 protected:
  void kind_entered() override;
  void kind_leaving() override;

 private:
  Eye eye_at(const Transform& pose) const;

  SceneView* view_ = nullptr;
};

}  // namespace tess
