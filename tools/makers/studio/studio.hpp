#pragma once

// Photographs things for cards: on a transparent ground, under the same light.
//
//   Studio studio;
//   studio.stage().add<MeshNode>("Can", mesh);
//   Image card = studio.shoot({.width = 256, .height = 192});

#include <functional>
#include <memory>

#include "engine/render/camera.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/offscreen_view.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"

namespace tess {

class Studio {
 public:
  struct Shot {
    int width = 256, height = 192;
    Angles from{-24, 33, 0};  // the camera's; yaw 0 looks along −z
    double margin = 0.04;     // free on every side, as a share of the picture
    double distance = 0;      // m; 0: fills the picture
  };

  Studio();
  ~Studio();

  Node3D& stage();  // what stands there is cleared away with every shot
  Image shoot(const Shot& shot);
  // A scene with a camera, light and ground of its own.
  Image shoot_scene(int width, int height, const std::function<void(Node&)>& build);

 private:
  void frame(const Shot& shot);

  Window window_;
  std::unique_ptr<SceneTree> tree_;
  OffscreenView* view_ = nullptr;
  Camera* camera_ = nullptr;
  SunNode* key_ = nullptr;
  Node3D* stage_ = nullptr;
};

// Half as wide and high, each pixel the mean of four.
Image halved(const Image& image);

}  // namespace tess
