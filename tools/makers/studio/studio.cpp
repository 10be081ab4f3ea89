/*
 * Draws what stands on a stage, or a whole scene built by the caller, into images of a given size.
 * Pictures are drawn twice as wide and high and then halved, which smooths their edges. For a
 * shot, frame first places the camera and the main light by the meshes on the stage; then the view
 * is drawn and read, and the stage is replaced by an empty one.
 */
#include "studio/studio.hpp"

#include "engine/render/environment.hpp"
#include "engine/render/gpu.hpp"
#include "kit/outputs.hpp"

namespace tess {

Studio::Studio() {
  const std::string problem = window_.open({.width = 64, .height = 64, .kind = Window::Kind::OFFSCREEN});
  if (!problem.empty()) give_up("cannot draw: " + problem);
  Gpu::start();
  tree_ = std::make_unique<SceneTree>();
  view_ = &tree_->add<OffscreenView>("Studio");
  // Nothing is drawn on its own; shoot calls draw when the stage is ready.
  view_->update = OffscreenView::Update::NEVER;
  view_->view.transparent = true;

  Environment& air = *view_->add<EnvironmentNode>("Air").environment;
  air.sky = make_sky({.top = hex_color("aab4ba"),
                      .horizon = hex_color("d9d8d0"),
                      .ground_bottom = hex_color("4c4a45"),
                      .ground_horizon = hex_color("8a867c"),
                      .curve = 0.5,
                      .sun_glow = 30});
  air.ambient_color = hex_color("d6dce0");
  air.ambient_energy = 0.42;

  key_ = &view_->add<SunNode>("Key");
  key_->color = hex_color("fff2df");
  key_->energy = 1.75;
  key_->shadows = true;
  key_->shadow.maps = 1;
  SceneView::sun_map = 1024;
  SunNode& rim = view_->add<SunNode>("Rim");
  rim.color = hex_color("cfe0ee");
  rim.energy = 0.5;
  rim.set_angles({-28, 165, 0});

  camera_ = &view_->add<Camera>("Camera");
  camera_->lens.fov = 20;
  stage_ = &view_->add<Node3D>("Stage");
}

Studio::~Studio() {
  // The tree goes while the graphics still run, as its nodes may hold things that live there;
  // stopping comes after.
  tree_.reset();
  Gpu::stop();
}

Node3D& Studio::stage() {
  return *stage_;
}

Image Studio::shoot(const Shot& shot) {
  view_->set_size(shot.width * 2, shot.height * 2);
  frame(shot);
  view_->draw();
  const Image picture = halved(view_->read());
  for (MeshNode* node : stage_->below<MeshNode>()) node->set_visible(false);
  stage_->free();
  // A new stage each time, so ask stage() again after a shot instead of keeping its reference.
  stage_ = &view_->add<Node3D>("Stage");
  return picture;
}

Image Studio::shoot_scene(int width, int height, const std::function<void(Node&)>& build) {
  OffscreenView& view = tree_->add<OffscreenView>("Scene");
  view.update = OffscreenView::Update::NEVER;
  view.set_size(width * 2, height * 2);
  build(view);
  view.draw();
  const Image picture = halved(view.read());
  view.free();
  return picture;
}

// Stands the camera so that all points are just seen.
void Studio::frame(const Shot& shot) {
  const Basis turn = rotation(shot.from);
  // Half the height seen at distance 1, less the margin: a lens of 20 degrees and a margin of 0.04
  // give 0.176 * 0.92 = 0.162.
  const double high = std::tan(radians(camera_->lens.fov / 2)) * (1 - 2 * shot.margin);
  const Vec2 reach(high * shot.width / shot.height, high);
  Vec2 most(-INF), least(-INF);  // of what touches each side of the picture
  Vec3 low(INF), top(-INF);
  for (const MeshNode* node : stage_->below<MeshNode>()) {
    if (!node->mesh) continue;
    const Transform pose = node->world();
    for (int i = 0; i < node->mesh->size(); ++i) {
      for (const Vec3& point : node->mesh->surface(i).positions) {
        // Multiplying from the left turns the point back into the camera's axes, where z points
        // towards the camera.
        const Vec3 world = pose * point, seen = world * turn;
        low = glm::min(low, world);
        top = glm::max(top, world);
        most = glm::max(most, Vec2(seen.x, seen.y) + reach * seen.z);
        least = glm::max(least, -Vec2(seen.x, seen.y) + reach * seen.z);
      }
    }
  }
  // A camera at height z sees a point if its offset from the middle is at most reach times the
  // depth between them. Solved for opposite sides, the sum gives the distance and the difference
  // the middle. A flat square from -1 to 1 with a reach of 0.25 gives 2 / 0.5 = 4. The larger
  // distance of the two axes fits both.
  const Vec2 away = (most + least) / (2.0 * reach), middle = (most - least) * 0.5;
  const double distance = shot.distance > 0 ? shot.distance : std::max(away.x, away.y);
  const double size = length(top - low);
  camera_->set_pose({turn, turn * Vec3(middle, distance)});
  // Three diagonals to both sides hold all the meshes; near must stay above zero.
  camera_->lens.near = std::max(0.01, distance - 3 * size);
  camera_->lens.far = distance + 3 * size;
  // The main light turns with the camera, so things are lit from the same side of the picture at
  // every yaw.
  key_->set_pose({rotation(Angles{-42, shot.from.yaw - 40, 0}), {}});
  key_->shadow.distance = distance + size;
}

Image halved(const Image& image) {
  Image result(image.width() / 2, image.height() / 2, image.format());
  const int parts = image.pixel_bytes();
  const auto from = image.bytes();
  const auto to = result.bytes();
  for (int y = 0; y < result.height(); ++y) {
    for (int x = 0; x < result.width(); ++x) {
      // Colours are weighted by alpha, so clear pixels do not darken an edge. One opaque pixel of
      // 200 among three clear ones stays 200, with alpha (255 + 2) / 4 = 64. Four clear ones have
      // weight 0 and give black without a division.
      int sums[4] = {}, weight = 0;
      for (int k = 0; k < 4; ++k) {
        const auto* pixel = &from[(std::size_t(2 * y + k / 2) * image.width() + 2 * x + k % 2) * parts];
        const int alpha = parts == 4 ? pixel[3] : 255;
        for (int part = 0; part < std::min(parts, 3); ++part) sums[part] += pixel[part] * alpha;
        weight += alpha;
      }
      auto* pixel = &to[(std::size_t(y) * result.width() + x) * parts];
      for (int part = 0; part < std::min(parts, 3); ++part)
        pixel[part] = std::uint8_t(weight ? (sums[part] + weight / 2) / weight : 0);
      if (parts == 4) pixel[3] = std::uint8_t((weight + 2) / 4);
    }
  }
  return result;
}

}  // namespace tess
