#pragma once

// Draws one picture of a 3D scene: shadows, what is opaque, the sky, what is
// transparent. Its answer is light, not yet a picture for the screen.
//
//   painter.begin(eye, environment, seconds);
//   painter.set_sun(sun);
//   painter.add_lamp(lamp);              // lights first
//   painter.add(thing, bounds, casting);
//   painter.paint(target);

#include <array>
#include <vector>

#include "engine/render/draw_list.hpp"
#include "engine/render/environment.hpp"
#include "engine/render/frame_block.hpp"
#include "engine/render/lens.hpp"
#include "engine/render/sky.hpp"
#include "engine/render/sun_map.hpp"

namespace tess {

struct Sun {
  Vec3 direction = -UP;  // the way it shines
  Color color{1, 1, 1};
  double energy = 0;
  bool shadows = false;
  ShadowOptions shadow;
};

// A point light, or a spot when it has a cone.
struct Lamp {
  Vec3 position{0.0}, direction{0, 0, -1};
  Color color{1, 1, 1};
  double energy = 1;
  double range = 5;    // m
  double falloff = 1;  // exponent: how fast it weakens towards its range
  double cone = 0;     // degrees from the middle to the edge; 0 shines all around
};

struct PaintCounts {
  int calls = 0;
  std::int64_t triangles = 0;
};

enum class Casting : std::uint8_t { OFF, ON, ONLY };  // shadows

class ScenePainter {
 public:
  void begin(const Eye& eye, const Vec2& pixels, const EnvironmentRef& environment, double seconds);
  void set_sun(const Sun& sun);
  void add_lamp(const Lamp& lamp);  // the first 32 count
  const Eye& eye() const { return eye_; }

  // `item` without its lights and distance; `box` encloses it in the world.
  void add(DrawItem item, const Box& box, Casting casting);

  void paint(Target& target, bool with_background);
  const PaintCounts& counts() const { return counts_; }

 private:
  std::uint32_t lamps_reaching(const Box& box) const;
  void paint_shadows();
  void count(const DrawList& list);

  Eye eye_;
  std::array<Plane, 5> sides_;
  EnvironmentRef environment_;
  Sun sun_;
  std::vector<Lamp> lamps_;
  FrameBlock block_;
  FrameData data_;
  SunMap sun_map_;
  Sky sky_;
  DrawList opaque_, transparent_;
  std::array<DrawList, 4> casters_;
  std::array<FrameData::Place, 4> caster_frames_{};
  FrameData::Place frame_ = 0;
  PaintCounts counts_;
};

}  // namespace tess
