#pragma once

// Draws one picture of a 3D scene: shadows, what is opaque, the sky, what is
// transparent. Its answer is light, not yet a picture for the screen.
//
//   painter.begin(eye, pixels, environment, seconds);
//   painter.set_sun(sun);
//   painter.add_lamp(lamp);              // lights first
//   painter.add(item, painter.reach_of(box, Casting::ON));
//   painter.prepare(target, true);
//   painter.paint(target);

#include <array>
#include <memory>
#include <vector>

#include "engine/render/drawing/draw_list.hpp"
#include "engine/render/drawing/drawn_copy.hpp"
#include "engine/render/drawing/frame_block.hpp"
#include "engine/render/drawing/kept_picture.hpp"
#include "engine/render/drawing/occluders.hpp"
#include "engine/render/drawing/sky.hpp"
#include "engine/render/drawing/sun_map.hpp"
#include "engine/render/environment.hpp"
#include "engine/render/lens.hpp"
#include "engine/render/lights.hpp"

namespace tess::drawing {

// Where a thing shows up in the picture, worked out once for all its surfaces.
struct Reach {
  bool seen = false;        // by the camera
  std::uint32_t maps = 0;   // a bit for each shadow map that it belongs into: the sun's, then the lamps'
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
  void add_lamp(const Lamp& lamp);               // the first 32 count; the first four may throw shadows
  void add_sun_without_shadows(const Sun& sun);  // counts as a lamp
  void add_occluder(const Vec3& size, const Transform& pose) { occluders_.add(eye_.pose.origin, size, pose); }
  const Eye& eye() const { return eye_; }

  Reach reach_of(const Box& box, Casting casting) const;  // `box` encloses the thing in the world
  void add(DrawItem item, const Reach& reach);            // `item` without lights and distance

  // All that can be done before anything is drawn.
  void prepare(const Target& target, bool with_background, KeptPicture* kept = nullptr);
  bool unchanged() const { return kept_ && kept_->unchanged(); }  // the target still holds what would come
  void paint(Target& target);
  void order_programs(const Target& target, bool with_background) const;  // that painting will take
  void rehearse(Target& target, bool with_background);  // paints, but leaves the shadow maps as they are
  const PaintCounts& counts() const { return counts_; }

 private:
  static constexpr int SUN_MAPS = 4, MAPPED_LAMPS = 4, MAPS_PER_LAMP = 6;

  // What one shadow map is made of.
  struct ShadowPass {
    DrawList casters;
    Matrix clip_from_place;
    FrameData::Place frame = 0;
    bool used = false;
    // Of lamps only:
    std::array<Plane, 5> sides;  // of what it shows
    Vec2 corner{0.0};            // in the texture, texels
    int side = 0;
  };

  Conditions conditions(const Target& target, bool with_background) const;
  KeptPicture::Use plan(const Target& target);
  void paint(Target& target, bool new_shadows);
  void paint_opaque(Target& target, bool new_shadows);
  void bind_surroundings() const;
  void map_lamp(int number, FrameBlock::Light& light);
  void add_lamp_map(int index, const Eye& from_lamp, const Vec2& corner, int side);
  void prepare_shadows();
  void clear_shadows();
  void paint_shadows(const DrawList::Choice& wanted);
  void paint_occlusion();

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
  std::array<ShadowPass, SUN_MAPS + MAPPED_LAMPS * MAPS_PER_LAMP> shadows_;
  int mapped_lamps_ = 0, lamp_map_side_ = 0;
  FrameData::Place frame_ = 0;
  PaintCounts counts_;
  bool with_background_ = true;

  KeptPicture* kept_ = nullptr;
  KeptPicture::Use use_ = KeptPicture::Use::NOTHING;
  std::vector<std::uint64_t> prints_;
  int rehearsals_ = 0;
};

}  // namespace tess::drawing
