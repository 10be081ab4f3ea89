#pragma once

// Draws one picture of a 3D scene: shadows, what is opaque, the sky, what is
// transparent. Its answer is light, not yet a picture for the screen.
//
//   painter.begin(eye, environment, seconds);
//   painter.set_sun(sun);
//   painter.add_lamp(lamp);              // lights first
//   painter.add(item, painter.reach_of(box, Casting::ON));
//   painter.paint(target);

#include <array>
#include <memory>
#include <vector>

#include "engine/render/draw_list.hpp"
#include "engine/render/drawn_copy.hpp"
#include "engine/render/environment.hpp"
#include "engine/render/frame_block.hpp"
#include "engine/render/lens.hpp"
#include "engine/render/occluders.hpp"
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

// What a lamp gives: all around, or in a cone.
struct LampLight {
  Color color{1, 1, 1};
  double energy = 1;   // that arrives at 1 m
  double range = 5;    // m
  double falloff = 1;  // exponent: it weakens by distance^falloff, and ends at its range
  double cone = 0;     // degrees from the middle to the edge; 0 shines all around
  bool shadows = false;
};
struct Lamp : LampLight {
  Vec3 position{0.0}, direction{0, 0, -1};
};

struct PaintCounts {
  int calls = 0;
  std::int64_t triangles = 0;
};

enum class Casting : std::uint8_t { OFF, ON, ONLY };  // shadows

// Where a thing shows up in the picture, worked out once for all its surfaces.
struct Reach {
  bool seen = false;        // by the camera
  std::uint8_t maps = 0;    // a bit for each shadow map that it belongs into: four of the sun, four of lamps
  std::uint32_t lamps = 0;  // a bit for each lamp that reaches it
  float distance = 0;       // m from the camera
  bool any() const { return seen || maps; }
  Reach without_shadow() const { return {seen, 0, lamps, distance}; }
};

class ScenePainter {
 public:
  void begin(const Eye& eye, const Vec2& pixels, const EnvironmentRef& environment, double seconds);
  void set_lamp_maps(int side, bool sixteen_bits);  // texels along the side of all lamps' maps; 0 for none
  void set_sun(const Sun& sun);
  void add_lamp(
      const Lamp& lamp);  // the first 32 count; the first four may throw shadows, if they have a cone
  void add_sun_without_shadows(const Sun& sun);  // counts as a lamp
  void add_occluder(const Vec3& size, const Transform& pose) { occluders_.add(eye_.pose.origin, size, pose); }
  const Eye& eye() const { return eye_; }

  Reach reach_of(const Box& box, Casting casting) const;  // `box` encloses the thing in the world
  void add(DrawItem item, const Reach& reach);            // `item` without lights and distance

  void paint(Target& target, bool with_background);
  const PaintCounts& counts() const { return counts_; }

 private:
  static constexpr int SUN_MAPS = 4, LAMP_MAPS = 4;

  // What one shadow map is made of.
  struct ShadowPass {
    DrawList casters;
    Matrix clip_from_place;
    FrameData::Place frame = 0;
    bool used = false;
  };

  void prepare_shadows();
  void paint_shadows();
  void paint_occlusion();
  void count(const DrawList& list);

  Eye eye_;
  std::array<Plane, 5> sides_;
  EnvironmentRef environment_;
  Sun sun_;
  std::vector<Lamp> lamps_;
  Occluders occluders_;
  FrameBlock block_;
  FrameData data_;
  SunMap sun_map_;
  ShadowAtlas lamp_map_;
  Sky sky_;
  DrawnCopy drawn_;
  std::unique_ptr<Target> occlusion_;
  DrawList opaque_, transparent_;
  std::array<ShadowPass, SUN_MAPS + LAMP_MAPS> shadows_;
  std::array<std::array<Plane, 5>, LAMP_MAPS> lamp_sides_;  // of what they shine on
  int mapped_lamps_ = 0, lamp_map_side_ = 0;
  FrameData::Place frame_ = 0;
  PaintCounts counts_;
};

}  // namespace tess
