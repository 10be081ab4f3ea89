#pragma once

// What a picture shows for the first time, it waits for: shaders, textures, vertices. A
// loading cover makes all that ready a little a frame, under every light that may reach
// it later, so that the first shot in a battle runs as smoothly as the hundredth.
//
//   Preparation ready(view);  // until it is gone, only the background is drawn
//   ready.add(battle);
//   while (!ready.work()) co_await next_frame();
//
// Sun and surroundings must stand already: they decide what the shaders do. Other lights
// may come later, but one that throws shadows has to hang below the scene from the start,
// if only hidden. A pool whose nodes do so too needs nothing more.

#include <set>
#include <tuple>
#include <vector>

#include "engine/render/drawable.hpp"

namespace tess {

// For what comes later, as effects do: hangs it below the scene, hidden, where it is found.
void show_later(Node& scene, MeshRef mesh, MaterialRef material = {});

class Preparation {
 public:
  // Without a cover the view's picture goes on while things are made ready for it.
  explicit Preparation(SceneView& view, bool covered = true) : view_(view), covered_(covered) {
    if (covered) view_.covered_ = ++covers_ > 0;
  }
  ~Preparation() {
    if (covered_) view_.covered_ = --covers_ > 0;
  }
  Preparation(const Preparation&) = delete;
  Preparation& operator=(const Preparation&) = delete;

  static bool hides(const SceneView& view);  // one of them does, until it is gone

  void add(const Node& scene);                  // itself and all below, hidden or not
  void no_more_lamps() { last_lamps_ = true; }  // what is added has all that it will ever have

  bool work(double seconds = 0.03);  // for about so long; true when nothing is left
  double share() const;              // of it that is done, 0 … 1

 private:
  // A picture of one thing by itself, for which a card may need another shader. Meshes and materials
  // stay alive, so that no new one takes an old one's place.
  struct Rehearsal {
    MeshRef mesh;
    int surface = 0;
    MaterialRef material;
    bool over = false, see_through = false;
    int lamps = 0;
  };
  using Kind = std::tuple<const Material*, MeshSurface::Kind, bool, bool, int>;

  void step();
  void look_at(const Drawable& node);
  void rehearse(const Rehearsal& one, SceneView::Rehearsal how);

  static inline int covers_ = 0;  // the next screen may have one before the last screen is gone

  SceneView& view_;
  const bool covered_;
  std::vector<Handle<const Drawable>> nodes_;
  bool lamp_shadows_ = false, last_lamps_ = false;
  std::size_t next_ = 0;  // of the nodes, and within it:
  int surface_ = 0, lamps_ = 0;
  bool over_ = false;  // its overlay
  // All programs are ordered before the first is used, so that the driver builds them side by side.
  std::set<Kind> known_;
  std::vector<Rehearsal> rehearsals_;
  std::size_t drawn_ = 0;  // of them
};

}  // namespace tess
