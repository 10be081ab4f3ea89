#pragma once

// The border town: its plan, its models and their finishes.

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/noise.hpp"
#include "kit/model_file.hpp"
#include "kit/outputs.hpp"

namespace tess::Town {

inline const std::string FOLDER = "assets/maps/border_town/";

void make_plan();      // layout, heights, surface mask
void make_models();    // buildings and what stands in the streets
void make_finishes();  // their pictures, and the paving

// Of a wave that is the same for both sides: turned half round about the middle nothing changes, and
// neither looks down on the other.
inline double even(const Noise& wave, const Vec2& p) {
  return 0.7 * (wave.at(p.x, p.y) + wave.at(-p.x, -p.y));
}

// ---- Buildings. Their fronts look towards +z, their footprints lie around the origin.

struct Building {
  std::string_view key;
  Vec2 footprint;  // m, along x and z
  double wall;     // m, up to the eaves
  void (*build)(const Building& self, Form& walls, Form& roof);
};
extern const std::vector<Building> BUILDINGS;

struct Prop {
  std::string_view key;
  void (*build)(Form& form);
};
extern const std::vector<Prop> PROPS;
// `of_bags`: it is made of sandbags, which get a coarser form of their own.
void save_prop(const std::string& path, void (*build)(Form& form), bool of_bags);

// ---- Finishes, each with the picture of its name. Their colours are near white: the paint
// of the vertices gives them theirs.

inline const Finish PLASTER{"plaster", 0, 0.94, 0.3};
inline const Finish TILES{"tiles", 0, 0.9, 0.5};
inline const Finish MASONRY{"masonry", 0, 0.95, 0.5};
inline const Finish BRICK{"brick", 0, 0.93, 0.7};
inline const Finish BOARDS{"boards", 0, 0.92, 0.55};
inline const Finish OPENINGS{"openings", 0, 0.8, 1};
inline const Finish IRON{"iron", 0.3, 0.7, 1};

// Of the plaster, of the roofs, of the plinths, as seen.
inline const Paint WALL{&PLASTER, {0.97, 0.95, 0.92}, 0, {}, 0.05};  // the game tints it
inline const Paint ROOF{&TILES, rgb(0x96604b), 0, {}, 0.16};
inline const Paint STONE{&MASONRY, rgb(0x8b8574), 0, {}, 0.12};
inline const Paint BRICKS{&BRICK, rgb(0xa3705a), 0, {}, 0.12};
inline const Paint TIMBER{&BOARDS, rgb(0x7f6d55), 0, {}, 0.14};
inline const Paint DARK_TIMBER{&BOARDS, rgb(0x54483b), 0, {}, 0.14};
inline const Paint CHARRED{&BOARDS, rgb(0x2e2a27), 0, {}, 0.2};
inline const Paint RUSTED{&IRON, rgb(0x6b5546), 0, {}, 0.2};
inline const Paint METAL{&IRON, rgb(0x4d504c), 0, {}, 0.08};

// ---- Parts of houses

// What is in the picture of openings, left to right and top to bottom.
enum Opening { WINDOW, SHUTTERED, BROKEN, BOARDED, DOOR, SHOP, GATE, ARCH };

struct Hole {
  Opening kind;
  double x, y;  // of the middle of its sill, from the middle of the wall, m
  Vec2 size;
};
inline Hole window(double x, double y, Opening kind = WINDOW) {
  return {kind, x, y, {0.95, 1.25}};
}
inline Hole door(double x, double y = 0.1) {
  return {DOOR, x, y, {1.1, 2.15}};
}

// An upright wall, `pose` in the middle of its foot, seen from +z. Holes are 16 cm deep.
void add_wall(Form& form, const Transform& pose, double width, double low, double high,
              const std::vector<Hole>& holes = {});
// Four walls around the origin: front (+z), right, back, left.
void add_walls(Form& form, const Vec2& size, double low, double high,
               const std::array<std::vector<Hole>, 4>& holes);
void add_plinth(Form& form, const Vec2& size, double high = 0.5);

struct Gable {
  double eaves, ridge;     // heights, m
  double overhang = 0.45;  // at the eaves; less at the gables
  double hip = 0;          // how far the ridge ends before the wall's end, m
  double sag = 0.16;       // of the ridge
};
// A roof whose ridge runs along x, and the walls' upper ends below it.
void add_roof(Form& form, const Vec2& size, const Gable& gable, const Paint& gable_paint = WALL);
void add_chimney(Form& form, const Vec3& foot, double height);
void add_rubble(Form& form, const Vec3& middle, const Vec2& reach, int pieces, std::uint64_t seed);

// Splashed soil at the foot of walls, damp below the eaves.
void age_walls(Form& form, double eaves);

}  // namespace tess::Town
