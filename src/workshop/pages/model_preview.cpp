/*
 * Renders still pictures of parts for a form. stage() builds a picture box with an offscreen view,
 * a parallel camera and two lights, and answers an empty node; the other functions hang scaled
 * meshes under it. The size given to stage() must cover all that is hung there, since the camera
 * is set from it alone.
 */
#include "workshop/pages/model_preview.hpp"

#include <algorithm>

#include "engine/render/camera.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/offscreen_view.hpp"
#include "engine/ui/controls/simple.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/inside/ammo_art.hpp"

namespace tess {

namespace {

// A picture of what is put under the node that it answers; `framed` is its size.
Node3D& stage(Node& parent, const Vec3& framed, double height = 100) {
  PictureBox& box = parent.add<PictureBox>("ModelPreview");
  box.set_touch(Touch::IGNORE);
  box.set_minimum_size({0, height});
  OffscreenView& picture = box.add<OffscreenView>();
  picture.set_size(int(height * 5.2), int(height * 2));  // as wide as a form, and sharp on dense screens
  picture.view.transparent = true;
  picture.view.settings.samples = 4;
  picture.update = OffscreenView::Update::ONCE;
  box.set_texture(picture.texture());

  // The eye moves away with the longest side, so small and large parts are seen from the same
  // direction and fill the picture alike.
  const double reach = std::max({framed.x, framed.y, framed.z});
  Camera& camera = picture.add<Camera>();
  camera.lens.parallel = true;
  const Vec3 eye = Vec3(2.6, 1.45, -2.4) * reach;
  const Basis view = facing(-eye);
  // view[1] is the camera's up axis, so the dot product is the height of the slanted box as seen,
  // with 4 % to spare. The other term keeps flat parts from being blown up.
  camera.lens.height = std::max(0.96 * reach, 1.04 * dot(abs(view[1]), framed));  // nothing is cut off
  camera.set_pose({view, eye});
  const auto light = [&](const Angles& angles, double energy) {
    SunNode& sun = picture.add<SunNode>();
    sun.set_pose({rotation(angles), {}});
    sun.energy = energy;
  };
  light({-48, -156, 0}, 1.25);
  light({-18, 50, 0}, 0.65);
  return picture.add<Node3D>("Content");
}

// size serves directly as the scale, so the mesh is expected to measure one unit along each axis.
MeshNode& piece(Node& parent, const MeshRef& mesh, const Vec3& size, double x = 0) {
  MeshNode& node = parent.add<MeshNode>({}, mesh);
  node.set_pose({scaled(size).basis, {x, 0, 0}});
  return node;
}

}  // namespace

void show_model(Node& parent, std::string_view asset, const Vec3& size, double height) {
  // Many models stand on their origin.
  Assets::mount(stage(parent, size, height), asset, size, -size * Assets::mesh(asset)->bounds().center());
}

void show_round(Node& parent, RoundKind kind, const Vec3& size) {
  piece(stage(parent, size), AmmoArt::round_mesh(kind), size);
}

void show_carousel_pair(Node& parent, RoundKind kind, double mm) {
  const Vec3 projectile = Ammo::carousel_piece_size(mm, kind), charge = Ammo::carousel_piece_size(mm, {});
  // With two pieces 0.15 m wide, width is 0.35 and the centres lie 0.0945 m to either side, which
  // leaves 0.039 m between them.
  const double width = projectile.x + charge.x + 0.05;
  Node3D& content =
      stage(parent, {width, std::max(projectile.y, charge.y), std::max(projectile.z, charge.z)});
  piece(content, AmmoArt::carousel_piece_mesh(kind), projectile, -0.27 * width).set_name("Projectile");
  piece(content, AmmoArt::carousel_piece_mesh({}), charge, 0.27 * width).set_name("Charge");
}

}  // namespace tess
