#pragma once

// A view of a 3D world: who can be seen, through which camera, and how well it is
// drawn. Nodes join by themselves as they come into the tree: the view of the
// nearest OffscreenView above them, else the main one, which fills the window.

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/core/math.hpp"
#include "engine/render/environment.hpp"
#include "engine/scene/node.hpp"

namespace tess {

class Camera;
struct Eye;
class Drawable;
class EnvironmentNode;
class LampNode;
class OccluderNode;
class SunNode;

namespace drawing {
struct DrawItem;
}

class SceneView {
 public:
  enum class Smoothing : std::uint8_t { OFF, FAST, FINE };  // anti-aliasing of the finished picture

  struct Settings {
    double scale = 1;  // pixels drawn for each on the screen, along either side; 0.5 … 1.25
    int samples = 1;   // of edges, for each pixel (MSAA): 1, 2 or 4
    Smoothing smoothing = Smoothing::OFF;
    double detail = 1;    // pixels by which a simplified mesh may be off
    int lamp_map = 2048;  // texels along the side of all lamps' shadow maps; 0: no shadows
    bool lamp_map_16_bits = false;
    bool occlusion = false;  // culling: leave out what stands behind large boxes
    bool operator==(const Settings&) const = default;
  };

  // What the last picture took. What the driver cannot tell is negative.
  struct Counters {
    int calls = 0;
    int made = 0;  // shaders, textures, meshes that it had to wait for: see Preparation
    std::int64_t triangles = 0;
    double processor_ms = 0;
    double graphics_ms = -1;  // measured only while `timed`
  };

  SceneView();
  ~SceneView();
  SceneView(const SceneView&) = delete;
  SceneView& operator=(const SceneView&) = delete;
  static SceneView& main();
  static SceneView& of(const Node& node);  // that the node is in, or would join where it stands

  // Texels along the side of a sun's shadow maps, which all views share; 0: no shadows.
  inline static int sun_map = 2048;
  inline static bool sun_map_16_bits = false;

  Settings settings;
  bool transparent = false;  // no background
  bool timed = false;
  Vec2 size{1280, 720};  // in the units that the camera's screen functions speak

  // Null when there is none. The first that comes is taken; when it goes, the last of
  // the others takes over.
  Camera* camera() const { return camera_; }
  void set_camera(Camera& camera) { camera_ = &camera; }

  void draw(const Vec2& pixels);  // into what is being drawn into, over all of it
  const Counters& counters() const { return counters_; }

  // ---- Kept by the nodes: who is in the tree and visible, in no order

  std::vector<Drawable*> drawables;
  std::vector<SunNode*> suns;
  std::vector<LampNode*> lamps;
  std::vector<EnvironmentNode*> environments;
  std::vector<OccluderNode*> occluders;
  void add(Camera& camera);
  void remove(Camera& camera);

 private:
  friend class Preparation;
  struct Studio;  // all that drawing needs

  bool covered_ = false;  // something hides the whole picture: only the background is drawn
  Vec2 backdrop_{0.0};    // pixels of that, while it stands

  Studio& studio();
  void begin(const Eye& eye, const Vec2& pixels);  // a picture: its surroundings and the first sun
  const EnvironmentRef& surroundings() const;
  void add_other_suns();
  // Draws a thing into next to nothing.
  enum class Lamps : std::uint8_t { NONE, PLAIN, WITH_SHADOWS };  // that reach it
  void rehearse(const drawing::DrawItem& item, bool casts, Lamps lamps);

  std::vector<Camera*> cameras_;
  Camera* camera_ = nullptr;
  std::unique_ptr<Studio> studio_;
  Counters counters_;
};

// A node's place in one of a view's lists, for as long as it is shown.
template <class T>
class Joined {
 public:
  Joined() = default;
  ~Joined() { leave(); }
  Joined(const Joined&) = delete;
  Joined& operator=(const Joined&) = delete;

  void update(T& node, std::vector<T*> SceneView::*list) {
    if (!node.visible_in_tree()) return leave();
    if (list_) return;
    list_ = &(SceneView::of(node).*list);
    place_ = list_->size();
    list_->push_back(&node);
  }
  void leave() {
    if (!list_) return;
    (*list_)[place_] = list_->back();
    (*list_)[place_]->joined_.place_ = place_;
    list_->pop_back();
    list_ = nullptr;
  }

 private:
  std::vector<T*>* list_ = nullptr;
  std::size_t place_ = 0;
};

}  // namespace tess
