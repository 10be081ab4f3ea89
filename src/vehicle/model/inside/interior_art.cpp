/*
 * Turns one fitting of an interior layout into a mesh node under a given root. build() looks up
 * the fitting's kind as a place in the layout's lists, then has either a Board assembled or a
 * liner patch skinned, in paints shaded by the fitting's finish. A Board gathers its faces, rims
 * and small parts into one surface per paint, and the small parts are unit-sized shapes stretched
 * to measure. Materials, patterns and part shapes are kept between calls and shared by fittings,
 * so changing one in place changes it wherever it is used.
 */
#include "vehicle/model/inside/interior_art.hpp"

#include <algorithm>
#include <array>
#include <map>

#include "engine/core/cache.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/core/text.hpp"
#include "engine/render/shapes.hpp"

namespace tess::InteriorArt {

namespace {

// ---- Materials

enum Paint {
  // The order is that of the rows in PAINTS, and palette() fills its array in the same order, so a
  // new paint needs its row at the same place.
  STEEL,
  METAL,
  PLATE,
  FIREPROOF,
  GREEN_CLOTH,
  SAND_CLOTH,
  FIBER,
  LINING,
  BOLTS,
  STITCHING,
  RUBBER,
  WORN
};
enum class Pattern { NONE, STEEL, WEAVE };

struct PaintKind {
  std::string_view name, color;
  double metallic, roughness;
  // Whether the fitting's finish shades this paint; the others keep their own color under any
  // finish.
  bool tinted;
  Pattern pattern;
};
// clang-format off
constexpr PerKind<Paint, PaintKind> PAINTS({
    {"车内涂漆钢材",   "616b59", 0.31, 0.76, true,  Pattern::STEEL},
    {"普通工业金属",   "676963", 0.47, 0.71, false, Pattern::STEEL},
    {"厚重板件金属",   "414a47", 0.36, 0.78, true,  Pattern::STEEL},
    {"耐热外观涂装",   "73665a", 0.16, 0.85, true,  Pattern::STEEL},
    {"军绿色保护织物", "66694b", 0.01, 0.96, true,  Pattern::WEAVE},
    {"沙黄保护织物",   "998667", 0.01, 0.94, true,  Pattern::WEAVE},
    {"深灰色复合纤维", "535a57", 0.08, 0.87, true,  Pattern::WEAVE},
    {"模块化衬层",     "555d4f", 0.16, 0.84, true,  Pattern::WEAVE},
    {"紧固件金属",     "a1a08b", 0.5,  0.57, false, Pattern::STEEL},
    {"缝线与包覆",     "8e8162", 0.02, 0.91, false, Pattern::WEAVE},
    {"橡胶密封",       "333936", 0.02, 0.94, false, Pattern::NONE},
    {"轻磨损表面",     "7b7a6c", 0.28, 0.84, false, Pattern::STEEL},
});
// clang-format on

constexpr Texture::Options TILED{.filter = Texture::Filter::MIPMAPS, .repeat = true};

// Calls brightness once a pixel with whole pixel coordinates. The result is clamped, so a pattern
// may add up to slightly more than 1, as a waved liner can: 0.91 + 0.055 + 0.055 = 1.02.
template <class Brightness>
TextureRef grey_tile(int size, Brightness brightness) {
  Image image(size, size, Image::Format::GREY);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const double grey = clamp(brightness(x, y), 0, 1);
      image.set_pixel(x, y, {grey, grey, grey});
    }
  }
  return Texture::make(std::move(image), TILED);
}

TextureRef weave() {
  // A wave is 6.4 pixels long, so 128 pixels hold exactly 20 and the picture repeats without a
  // break. Another size or wavelength has to keep that ratio whole. The last term is a faint grain
  // of at most 0.018.
  static const TextureRef PICTURE = grey_tile(128, [](int x, int y) {
    return 0.86 + 0.105 * std::sin(TAU * x / 6.4) * std::sin(TAU * y / 6.4) +
           0.018 * std::sin(124.0 * x + 311.0 * y);
  });
  return PICTURE;
}

// Goes 80% of the way from the paint's own color to that color times the tint. White therefore
// changes nothing, and a tint channel of 0.5 leaves 0.2 + 0.8 * 0.5 = 0.6 of the paint's channel.
Color tinted(const PaintKind& kind, const Color& tint) {
  const Color color = hex_color(kind.color);
  return kind.tinted ? lerp(color, color * tint, 0.8) : color;
}

using Palette = std::array<MaterialRef, PAINTS.size()>;

const Palette& palette(const std::string& tint) {
  // Keyed by the finish as text, so two spellings of one color get separate palettes.
  static Cache<std::string, Palette> known(24);
  return known.get(tint, [&] {
    Palette palette;
    for (std::size_t i = 0; i < PAINTS.size(); ++i) {
      const PaintKind& kind = PAINTS[i];
      palette[i] = Material::make({.name = Text::format("MAT_INT%02d %s", int(i) + 1, kind.name),
                                   .albedo = tinted(kind, hex_color(tint, {1, 1, 1})),
                                   .metallic = kind.metallic,
                                   .roughness = kind.roughness,
                                   .both_faces = true});
      if (kind.pattern == Pattern::STEEL)
        palette[i]->albedo_texture = Texture::load("assets/finish/coated-steel.png", TILED);
      if (kind.pattern == Pattern::WEAVE) palette[i]->albedo_texture = weave();
    }
    return palette;
  });
}

// ---- Liners

struct LinerKind {
  Paint paint;
  // What one repeat of the picture covers; liner_mesh() divides by it.
  Vec2 tile;  // m
  bool wave;
  int seams;  // sides of a tile that have one: 0, 2 or 4
  bool stud;
};
// In the order of LINER_IDS, since build() uses the place of a kind in that list as the style. The
// array's size follows the list, but the order is not checked.
constexpr std::array<LinerKind, InteriorLayout::LINER_IDS.size()> LINERS{
    {{GREEN_CLOTH, {0.23, 0.23}, true, 4, false},
     {FIBER, {0.26, 0.26}, false, 0, false},
     {LINING, {0.34, 0.34}, false, 4, true},
     {SAND_CLOTH, {0.44, 0.31}, true, 0, false},
     {FIBER, {0.23, 0.42}, false, 2, false},
     {GREEN_CLOTH, {0.34, 0.34}, true, 4, true}}};

// Draws a single tile of the style, at its first use, and keeps it. The style has to be below
// LINERS.size().
TextureRef liner_pattern(std::size_t style) {
  static std::array<TextureRef, LINERS.size()> known;
  if (known[style]) return known[style];
  constexpr int SIZE = 96;
  return known[style] = grey_tile(SIZE, [&](int x, int y) {
           const LinerKind& kind = LINERS[style];
           // Half a pixel is added to sample at pixel centers. That makes u and v run evenly from
           // 0.005 to 0.995, so opposite edges are equally far from their seams.
           const double u = (x + 0.5) / SIZE, v = (y + 0.5) / SIZE;
           // Sixteen whole waves of 6 pixels each, so the fine weave meets itself at the tile's
           // edges; the broad wave below has one period for the same reason.
           double brightness = 0.91 + 0.055 * std::sin(16 * TAU * u) * std::sin(16 * TAU * v);
           if (kind.wave) brightness += 0.055 * std::sin(TAU * u) * std::sin(TAU * v);
           // Distance to the nearest edge that has a seam. A tile draws half of the seam, and its
           // neighbor draws the other half.
           const double aside = std::min(u, 1 - u),
                        seam = kind.seams == 4 ? std::min({aside, v, 1 - v}) : aside;
           // Darkest up to 0.017 from the edge and gone at 0.055. On a tile of 0.34 m that is
           // about 6 mm and 19 mm.
           if (kind.seams > 0) brightness -= 0.22 * (1 - smoothstep(0.017, 0.055, seam));
           // One stud a tile, near the corner where u and v are 0: a bright head of radius 0.027
           // in a dark ring that has faded out at 0.059. Its center is 0.115 from the edges, so
           // the ring ends at 0.056, just clear of the seam's shade.
           const double from_stud = length(Vec2(u, v) - 0.115);
           const double stud = from_stud < 0.027 ? 1 : 0.67;
           return kind.stud ? lerp(brightness, stud, 1 - smoothstep(0.038, 0.059, from_stud)) : brightness;
         });
}

MaterialRef liner_material(std::size_t style, const std::string& tint) {
  static Cache<std::pair<std::size_t, std::string>, MaterialRef> known(96);
  return known.get({style, tint}, [&] {
    const PaintKind& kind = PAINTS[LINERS[style].paint];
    return Material::make({.albedo = tinted(kind, hex_color(tint, {1, 1, 1})),
                           .albedo_texture = liner_pattern(style),
                           .metallic = kind.metallic,
                           .roughness = kind.roughness,
                           .both_faces = true});
  });
}

// Gives each triangle its own three corners and one flat normal, so bends in the patch stay sharp.
// The patch needs a uv for every corner in triangles.
MeshRef liner_mesh(const InteriorLayout::Patch& patch, std::size_t style, const std::string& tint) {
  MeshSurface skin;
  for (std::size_t i = 0; i + 2 < patch.triangles.size(); i += 3) {
    const Vec3* corner = &patch.triangles[i];
    const Vec3 normal = normalized(cross(corner[1] - corner[0], corner[2] - corner[0]));
    // The normal comes from the order 0, 1, 2 but the corners are stored as 0, 2, 1, so they run
    // clockwise when seen from the side the normal points to. Board::add_faces() keeps the same
    // winding.
    for (const std::size_t k : {0, 2, 1}) {
      skin.positions.push_back(corner[k]);
      skin.normals.push_back(normal);
      // Turns lengths into repeats: 0.46 on a tile of 0.23 gives 2.
      skin.uv.push_back(patch.uv[i + k] / LINERS[style].tile);
    }
  }
  return Mesh::make(std::move(skin), liner_material(style, tint));
}

// ---- Small parts of boards, each about one unit across

enum Part {
  CHANNEL_RIB,
  HAT_RIB,
  CORNER_ANGLE,
  STEPPED_ANGLE,
  FOOT_BRACKET,
  GUSSET_BRACKET,
  SADDLE_BRACKET,
  ROUND_DOOR,
  RECT_DOOR,
  PULL_HANDLE,
  CAM_LATCH,
  BARREL_HINGE,
  STRAP_HINGE,
  RUBBER_BINDING,
  FLUSH_JOIN,
  // The count, which sizes the store in part_surface(); it has to stay last.
  PARTS
};

// Makes one part from boxes and cylinders. The helpers that finish a shape move surface_ out, so a
// builder is good for a single build().
class PartBuilder {
 public:
  MeshSurface build(Part part) {
    switch (part) {
      case CHANNEL_RIB:
      case FLUSH_JOIN:
        return folded(0);
      case HAT_RIB:
        // Has to come before folded(), which hands the surface over.
        box({1, 0.44, 0.16}, at({0, 0, 0.28}));
        return folded(0.43);
      case RUBBER_BINDING:
        return folded(0.43);
      case CORNER_ANGLE:
        return angled(-0.32, {0}, 0, false);
      case STEPPED_ANGLE:
        return angled(0, {-0.33, 0.33}, 0, false);
      case FOOT_BRACKET:
        return angled(0, {0}, 0, true);
      case GUSSET_BRACKET:
        return angled(0, {-0.33, 0.33}, 0.43, false);
      case SADDLE_BRACKET:
        return angled(0, {-0.33, 0.33}, 0.43, true);
      case ROUND_DOOR:
        disc(0.48, 0.62, 20, -0.08), disc(0.39, 0.18, 20, 0.27), disc(0.14, 0.12, 20, 0.42);
        return std::move(surface_);
      case RECT_DOOR:
        box({0.96, 0.96, 0.63}, at({0, 0, -0.11}));
        box({0.78, 0.77, 0.24}, at({0, 0, 0.24}));
        for (const double x : {-0.33, 0.33}) box({0.062, 0.72, 0.13}, at({x, 0, 0.36}));
        return std::move(surface_);
      case PULL_HANDLE:
        return handle(PI / 2);
      case CAM_LATCH:
        return handle(1.2);
      case BARREL_HINGE:
        return hinge(0.53);
      case STRAP_HINGE:
        return hinge(0.83);
      case PARTS:
        break;
    }
    return {};
  }

 private:
  void box(const Vec3& size, const Transform& pose) { add_surface(surface_, Shapes::box(size), pose); }
  void cylinder(double radius, double length, int sides, const Transform& pose) {
    add_surface(surface_,
                Shapes::cylinder({.bottom = radius, .top = radius, .height = length, .sides = sides}), pose);
  }
  // Tips the upright cylinder a quarter turn about x, so that its flat ends face along z, the
  // board's front and back.
  void disc(double radius, double length, int sides, double z) {
    cylinder(radius, length, sides, {rotation(RIGHT, PI / 2), {0, 0, z}});
  }

  // A base with two walls along its long sides. The turn tilts the walls in opposite directions,
  // so the profile stays symmetric; 0 leaves them upright.
  MeshSurface folded(double turn) {
    box({1, 0.92, 0.26}, at({0, 0, -0.305}));
    for (const double side : {-1, 1})
      box({1, 0.19, 0.63}, {rotation(RIGHT, turn * side), {0, side * 0.34, 0}});
    return std::move(surface_);
  }
  // A base and one wall, with a brace at each x in the list. {0} is therefore a single brace in
  // the middle, not an absence of braces.
  MeshSurface angled(double lean, std::initializer_list<double> braces, double brace_lean, bool sockets) {
    box({0.96, 0.7, 0.23}, at({0, -0.12, -0.36}));
    box({0.88, 0.22, 0.75}, {rotation(RIGHT, lean), {0, 0.23, 0}});
    for (const double x : braces) box({0.16, 0.64, 0.42}, {rotation(RIGHT, brace_lean), {x, 0, -0.12}});
    if (sockets)
      for (const double x : {-0.28, 0.28})
        cylinder(0.11, 0.14, 8, {rotation(RIGHT, PI / 2), {x, -0.19, -0.04}});
    return std::move(surface_);
  }
  // Two posts and a bar across them. A quarter turn lays the bar straight from post to post, while
  // the latch's 1.2 rad, about 69 degrees, leaves it aslant.
  MeshSurface handle(double turn) {
    for (const double x : {-0.36, 0.36}) box({0.18, 0.68, 0.56}, at({x, 0, 0}));
    cylinder(0.22, 0.81, 10, {rotation(BACK, turn), {0, 0, 0.36}});
    return std::move(surface_);
  }
  // The three barrels stand 0.34 apart and are 0.27 long, which leaves gaps of 0.07 between them.
  MeshSurface hinge(double leaf) {
    box({0.92, leaf, 0.22}, at({0, 0, -0.34}));
    for (const double x : {-0.34, 0.0, 0.34}) cylinder(0.22, 0.27, 9, {rotation(BACK, PI / 2), {x, 0, 0.17}});
    return std::move(surface_);
  }

  MeshSurface surface_;
};

// Builds a shape when it is first asked for; an empty surface means it has not been built yet. The
// array never grows, so the references stay valid.
const MeshSurface& part_surface(Part part) {
  static std::array<MeshSurface, PARTS> known;
  if (known[part].positions.empty()) known[part] = PartBuilder().build(part);
  return known[part];
}

// ---- Boards. They lie in x and y, their front towards +z.

class Board {
 public:
  // Keeps a reference to the shape, which must outlive the Board. Faces and rims follow the shape,
  // while the small parts are placed by the part's "size", so the two have to agree.
  Board(const InteriorLayout::BoardShape& shape, const Dict& part, int kind)
      : shape_(shape),
        kind_(kind),
        size_(part.array("size").real(0), part.array("size").real(1)),
        half_(shape.depth / 2),
        front_(half_ + 0.008) {}

  MeshRef build(const Palette& paints, bool simplified) {
    // Indexed by the board's kind, like the switch in add_own_parts(): a new kind needs an entry
    // here as well.
    constexpr std::array FACES{STEEL, STEEL, PLATE, PLATE, FIREPROOF, STEEL, STEEL, METAL};
    add_faces(FACES[kind_]);
    add_rim(shape_.outline, METAL, 0);
    for (const Polygon& hole : shape_.holes) add_rim(hole, RUBBER, 0.006);
    if (!simplified) add_edges();
    add_own_parts(simplified);

    const MeshRef mesh = Mesh::make();
    // Everything of one paint has been merged by now, so the mesh gets as many surfaces as there
    // are paints in use, however many parts were attached. The surfaces are moved out, so build()
    // works once for each Board.
    for (auto& [paint, surface] : surfaces_) {
      make_index(surface);
      mesh->add(std::move(surface), paints[paint]);
    }
    return mesh;
  }

 private:
  // Finds the surface of a paint or starts one. Starting one may move the others in memory, so a
  // returned reference holds only until surface() is called for a new paint.
  MeshSurface& surface(Paint paint) {
    for (auto& [known, surface] : surfaces_)
      if (known == paint) return surface;
    return surfaces_.emplace_back(paint, MeshSurface()).second;
  }

  void add_faces(Paint paint) {
    constexpr double REPEAT = 0.8;  // of the picture a metre
    MeshSurface& face = surface(paint);
    for (const double side : {1, -1}) {
      for (std::size_t i = 0; i + 2 < shape_.triangles.size(); i += 3) {
        const Vec2* corner = &shape_.triangles[i];
        // Twice the signed area as seen from this side, so its sign flips for the back. Slivers
        // are skipped.
        const double turn = cross(corner[1] - corner[0], corner[2] - corner[0]) * side;
        if (std::abs(turn) < 1e-6) continue;
        // Gives both sides the same winding, whichever way the shape's triangles run. For (0,0),
        // (1,0), (0,1) the front has turn 1 and takes 0, 2, 1; the back has -1 and takes 0, 1, 2.
        for (const int k : turn > 0 ? std::array{0, 2, 1} : std::array{0, 1, 2}) {
          face.positions.emplace_back(corner[k], side * half_);
          face.normals.emplace_back(0, 0, side);
          face.uv.push_back(corner[k] * REPEAT);
        }
      }
    }
  }

  // Closes an edge; the lip of an opening stands out in front.
  void add_rim(const Polygon& loop, Paint paint, double lip) {
    MeshSurface& rim = surface(paint);
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const Vec2 &a = loop[i], &b = loop[(i + 1) % loop.size()];
      const double low = -half_, high = half_ + lip, along = distance(a, b), deep = high - low;
      // Points that coincide give no direction for a normal.
      if (along < 1e-6) continue;
      add_quad(rim, {a, low}, {b, low}, {b, high}, {a, high});
      // Fills in normals for just the corners that add_quad() appended, which relies on normals
      // and positions having been equally long before. The normal points left of the way from a to
      // b: (0,0) to (1,0) gives (0,1). The direction of the loop thus decides which way the rim
      // faces.
      rim.normals.resize(rim.positions.size(), normalized(Vec3(a.y - b.y, b.x - a.x, 0)));
      // Six entries for the quad's two triangles, in the order of their corners, measured in
      // metres.
      for (const Vec2& uv :
           {Vec2(0, 0), Vec2(along, 0), Vec2(along, deep), Vec2(0, 0), Vec2(along, deep), Vec2(0, deep)})
        rim.uv.push_back(uv);
    }
  }

  // The scale works along the part's own axes before the pose turns it. As parts are about one
  // unit across, it is roughly their size in metres, with x as the length.
  void attach(Part part, Paint paint, const Vec3& scale, const Transform& pose) {
    add_surface(surface(paint), part_surface(part), pose * scaled(scale));
  }
  void attach(Part part, Paint paint, const Vec3& scale, const Vec3& at, double turn = 0) {
    attach(part, paint, scale, Transform{rotation(BACK, turn), at});
  }

  void add_edges() {
    constexpr std::array BRACKETS{FOOT_BRACKET, GUSSET_BRACKET, SADDLE_BRACKET};
    // The place of that kind in the layout's list, the same as case 4 in add_own_parts().
    constexpr int FIREWALL = 4;
    const bool rubber = kind_ == FIREWALL;
    for (std::size_t i = 0; i < shape_.outline.size(); ++i) {
      const Vec2 &a = shape_.outline[i], &b = shape_.outline[(i + 1) % shape_.outline.size()];
      const Vec2 middle = (a + b) / 2.0;
      // Lays the part's x axis along the side. From (0,0) to (0,2) the angle is PI / 2, and the
      // strip is 2 long and centered on (0,1).
      const double turn = std::atan2(b.y - a.y, b.x - a.x);
      attach(rubber ? RUBBER_BINDING : FLUSH_JOIN, rubber ? RUBBER : WORN, {distance(a, b), 0.038, 0.012},
             {middle, front_}, turn);
      // Every second side gets a bracket at the back, so an outline of four sides has two. Its
      // length shrinks on boards narrower than 1 m: at 0.5 m it is 0.08.
      if (i % 2 == 0)
        attach(BRACKETS[kind_ % 3], METAL, {std::min(0.16, 0.16 * size_.x), 0.075, 0.034}, {middle, -front_},
               turn);
    }
  }

  void add_own_parts(bool simplified) {
    const double w = size_.x, h = size_.y, upright = PI / 2;
    // Its length is a share of the height, so the rib needs the upright turn to run up the board.
    const Vec3 rib{0.78 * h, 0.094, 0.024};
    switch (kind_) {
      case 0:
        if (!simplified) attach(CORNER_ANGLE, METAL, {0.19, 0.1, 0.023}, {-0.36 * w, -0.34 * h, front_});
        break;
      case 1:
        // Not tied to simplified, so these ribs remain on the plain version of the board too.
        for (const double x : {-0.28, 0.0, 0.28})
          attach(CHANNEL_RIB, METAL, rib, {x * w, 0, front_}, upright);
        break;
      case 2:
        for (const double x : {-0.29, 0.29})
          if (!simplified) attach(HAT_RIB, METAL, rib, {x * w, 0, -front_}, upright);
        break;
      case 3:
        // The sign leans the two ribs in opposite directions, each by 0.37 rad.
        for (const double x : {-0.29, 0.29})
          if (!simplified)
            attach(HAT_RIB, METAL, {0.59 * h, rib.y, rib.z}, {x * w, 0, front_}, 0.37 * sign(x));
        break;
      case 4:
        for (const double x : {-0.29, 0.29})
          if (!simplified) attach(CHANNEL_RIB, RUBBER, rib, {x * w, 0, front_}, upright);
        break;
      case 5:
        add_door(ROUND_DOOR, BARREL_HINGE, simplified);
        break;
      case 6:
        add_door(RECT_DOOR, STRAP_HINGE, simplified);
        break;
      default:
        for (const double x : {-0.2, 0.2})
          attach(SADDLE_BRACKET, METAL, {0.27 * w, 0.14, 0.045}, {x * w, -0.25 * h, front_});
        attach(STEPPED_ANGLE, WORN, {0.68 * w, 0.08, 0.023}, {0, 0.28 * h, front_});
    }
  }

  // Stands open, as far as one can look through.
  void add_door(Part leaf, Part hinge, bool simplified) {
    if (shape_.holes.empty()) return;
    // Only the size of the first hole is used. The hinge line is put half a width left of the
    // board's origin, so the door fits an opening centered there.
    const Vec2 size = Rect::of(shape_.holes[0]).size();
    const Vec3 hinges{-0.5 * size.x, 0, front_};
    const Basis swing = rotation(UP, -1);
    // Swings the leaf 1 rad, about 57 degrees, around the hinge line instead of its own middle.
    // With a hole 0.6 wide, the leaf's center comes to lie about 0.23 in front of the hinges.
    const Transform door{swing, hinges + swing * Vec3(0.45 * size.x, 0, 0.009)};
    attach(leaf, PLATE, {size, 0.034}, door);
    if (simplified) return;
    // Handle and latch are placed relative to the door and swing with it; the hinges below are
    // placed on the board and stay put.
    attach(PULL_HANDLE, BOLTS, {0.146, 0.06, 0.034}, door * at({0.22 * size.x, 0, 0.035}));
    attach(CAM_LATCH, BOLTS, {0.07, 0.045, 0.025}, door * at({0.34 * size.x, -0.19 * size.y, 0.035}));
    for (const double y : {-0.29, 0.29})
      attach(hinge, METAL, {0.124, 0.071, 0.033}, {hinges.x, y * size.y, front_ + 0.019}, PI / 2);
  }

  const InteriorLayout::BoardShape& shape_;
  int kind_;
  Vec2 size_;  // m
  // front_ is where parts are mounted, 8 mm beyond the face. It is computed from half_, which must
  // stay declared before it.
  double half_, front_;
  std::vector<std::pair<Paint, MeshSurface>> surfaces_;
};

// A kind that is not in the list counts as the first one, so the result is a valid index as long
// as the list is not empty.
template <class Ids>
int place_of(const Ids& ids, const std::string& kind) {
  const auto found = std::ranges::find(ids, kind);
  return found == std::end(ids) ? 0 : int(found - std::begin(ids));
}

}  // namespace

// A board wins over a liner if a fitting has both; with neither, the node is still added, with an
// empty mesh. A missing finish means white, which leaves the paints as they are.
MeshNode& build(Node& root, const InteriorLayout::Fitting& fitting, bool simplified) {
  const std::string kind = fitting.part.text("kind"), tint = fitting.part.text("finish", "ffffff");
  MeshRef mesh = Mesh::make();
  if (fitting.board) {
    // Copies out the ids so that place_of() can search them. The place found is the number Board
    // works with, so reordering BOARD_KINDS changes how boards look.
    std::array<std::string_view, InteriorLayout::BOARD_KINDS.size()> ids;
    std::ranges::transform(InteriorLayout::BOARD_KINDS, ids.begin(), &InteriorLayout::BoardKind::id);
    mesh = Board(*fitting.board, fitting.part, place_of(ids, kind)).build(palette(tint), simplified);
  } else if (fitting.liner) {
    mesh = liner_mesh(*fitting.liner, place_of(InteriorLayout::LINER_IDS, kind), tint);
  }
  MeshNode& node =
      root.add<MeshNode>(simplified ? "Interior fitting" : InteriorLayout::name_of(fitting.part), mesh);
  // Liners cast no shadow at any level of detail, boards only when built in full.
  if (simplified || fitting.liner) node.shadow = Casting::OFF;
  return node;
}

MaterialRef roof_inspection_material() {
  // See-through by the last two digits of the color, its alpha: 6b is about 0.42, which takes
  // effect through the ALPHA mixing. All callers share this one material.
  static const MaterialRef GLASSY = Material::make({.albedo = hex_color("99ad8c6b"),
                                                    .roughness = 0.96,
                                                    .mixing = Material::Mixing::ALPHA,
                                                    .both_faces = true});
  return GLASSY;
}

// The name is lowered, so the picture files need lowercase names. Whether the file exists is not
// checked here.
std::string card_file(std::string_view kind) {
  return Text::format("assets/interior_structure/cards/%s.png", Text::lower(kind));
}

}  // namespace tess::InteriorArt
