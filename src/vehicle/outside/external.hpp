#pragma once

// Add-on plates: skirts, grilles and side skirts (entries of `armor` with an
// `external` record), the groups they are laid out in, and their geometry.
//
// Plate space: x across the width, y up, z outward, origin at the plate's centre.
// Outlines are in shares of width and height.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/polygon.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/outside/long_skirt.hpp"

namespace tess {
class Mesh;
}

namespace tess::External {

inline constexpr std::string_view DIRECTORY = "assets/external_armor/";
inline constexpr auto SHAPES =
    std::to_array<std::string_view>({"母胚轮廓", "平直", "斜切", "阶梯", "局部缺口"});
using Long::FRONT_SLOT, Long::REAR_SLOT;
inline constexpr int CORNER_SLOT = 3000;
inline constexpr double MAX_FULL_LENGTH = 16;  // m

struct Profile {
  std::string_view name, era, info;
  Vec2 size{0.0};  // m
  double mm = 0;
  bool open = false;  // see-through mesh or grille
  bool rubber = false;
  double hold = 1;    // divides hit losses
  double screen = 1;  // share of the thickness that protects
};
extern const std::array<Profile, 15> PROFILES;
inline constexpr int BARS = 5, CAGE = 6;  // the kinds of grilles; a cage is the deeper one
constexpr bool is_grille(int kind) {
  return kind == BARS || kind == CAGE;
}
constexpr bool is_full_length(int kind) {
  return kind == 7 || kind == 8;
}
constexpr bool is_long(int kind) {
  return kind >= Long::FIRST;
}

// What is authored of a kind, for the game and for its model alike: an entry of
// profiles.json. Places are in shares of width and height, depths in multiples of
// the thickness.
struct Authored {
  struct Detail {      // a box that the outline does not show, such as a hanger
    double share = 0;  // of the plate's own box, by volume
    Vec3 at{0.0};
    bool rubber = false;  // else steel
    Vec3 size{0.0};
  };
  struct Section {  // a bar of a see-through panel; the first four frame it
    Polygon outline;
    double low = 0, high = 0;
  };

  std::string file;  // base name of its model and card
  Polygon outline;
  std::vector<Detail> details;
  std::vector<Section> sections;  // open kinds only
};
const Authored& asset(int kind);
std::string model_file(int kind);
std::string card_file(int kind);

// ---- Records

int kind(const Dict& plate);
std::string label(const Dict& plate);
std::string_view group_page(int kind);
std::string_view page(const Dict& plate);
bool is_rubber(const Dict& plate);
bool is_covered(const Dict& plate);  // a long skirt in one piece, with its top cover
double screen(const Dict& plate);    // share of the thickness that protects
std::string key(const Dict& plate);  // damage key
Polygon outline(const Dict& plate);  // in shares of width and height

Dict fresh(int kind);               // unmounted, without an id
Dict group_defaults(int kind = 0);  // a new group
Dict full_length_defaults();        // what groups of whole sides have besides
void set_shape(Dict plate, int shape);
bool has_authored_outline(const Dict& plate);  // its kind's own, seen from its side
void change_kind(Dict plate, int kind);        // an edited outline stays

// ---- On the vehicle

// Where the mount sits on its frame, in vehicle space; neither gap nor shift count.
Vec3 mount_point(const Dict& plate, const MountFrame& frame);
// The first of the host's faces met from `start` against the outward direction.
std::optional<MountSpot> face_inward(std::span<const MountFrame> frames, int host, const Vec3& start,
                                     const Vec3& outward);
// Hangs the plate on the frame so that it stands at `pose`, vehicle space.
void install(Dict plate, const MountFrame& frame, const Vec3& anchor, const Transform& pose);
// Makes `copy` the mirror image across x = 0 on that host. False, and the copy is
// unchanged, when there is no face for it or it would lie on the source itself.
bool reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames, int host);

// ---- Geometry, in plate space

struct Piece;
struct Layout {
  std::vector<Vec3> triangles;
  std::vector<Vec3> normals;  // one a point
  std::vector<Vec3> corners;  // plain layouts: every corner of every section
  Box bounds;
  double volume = 0;  // m³
  Vec3 center{0.0};
  bool standard = false;           // it has the kind's authored outline
  std::vector<Plane> skirt_cells;  // prisms that shots are traced through, five planes each
  struct Rail {                    // what carries the plate
    Box bounds;
    Transform pose;
  };
  std::vector<Rail> rails;
  std::vector<Piece> clearance_pieces;  // combined layouts: parts tested one by one
  mutable std::shared_ptr<Mesh> drawn;  // made when it is first shown
};
struct Piece {
  Shared<Layout> geometry;
  Transform pose;
  bool curved = false;
};

// The last 96 layouts are kept.
Shared<Layout> layout(const Dict& plate);
struct Envelope {  // of one side's running gear, vehicle space
  Box span;        // empty when there is none
  std::array<Vec3, 2> ends{Vec3(0.0), Vec3(0.0)};
};
Shared<Layout> wrapped_layout(const Dict& plate, const Transform& pose, const Envelope& envelope);

struct Wing {
  Dict panel;
  Transform pose;
};
std::array<Wing, 2> corner_wings(const Dict& plate);

struct Contact {  // a collision body: a box, or the hull of points
  Transform pose;
  std::optional<Vec3> size;
  std::vector<Vec3> points;
};
std::vector<Contact> contacts(const Dict& plate, const Layout& layout);

// ---- Brackets and weight

struct Brace {
  Vec3 start{0.0}, end{0.0};  // from the plate to the armour
};
struct BraceMember {  // one steel box of a bracket
  Vec3 size{0.0}, at{0.0};
  Basis axes{1.0};
};
struct Metrics {
  double mass = 0;  // kg
  Vec3 local_center{0.0};
  Transform pose;  // vehicle space
  std::vector<Brace> braces;
};
std::vector<Brace> supports(const Dict& plate, std::span<const MountFrame> frames, const Transform& placed);
std::vector<BraceMember> members(std::span<const Brace> braces);
Metrics metrics(const Dict& plate, std::span<const MountFrame> frames, const Layout* layout = nullptr);
double inertia(const Dict& plate, const Transform& pose, const Metrics& metrics);  // kg·m², vertical axis

}  // namespace tess::External
