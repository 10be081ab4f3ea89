/*
 * Builds the meshes and paints of reactive armour boxes, shaped in code from stacked outlines or
 * taken from a model file. mesh() and trace_geometry() both go through surface_of(), where the row
 * in ERA::MODELS decides between the two sources; draw() and batch() put the shared mesh into a
 * scene. Shapes made in code grow inside one Casting, which gathers triangles with a normal and a
 * colour per corner. Meshes, paints and trace forms are kept in static tables, so equal requests
 * share one result. Changing a form in its `plain` branch changes what rounds meet, not just a
 * picture.
 */
#include "vehicle/model/armor/reactive_art.hpp"

#include <algorithm>
#include <map>

#include "engine/core/polygon.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/render/model.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/outside/era.hpp"

namespace tess::ReactiveArt {

namespace {

// The numbers must agree with what ERA::skin() returns. Value 1 has no name here, and built()
// sends it to build_box() like BOX.
enum Skin { BOX, SIDE_PANEL = 2, SIDE_PACK, CHEVRON };  // ERA::skin()
// These double as row numbers in ERA::MODELS, so their order matters. They also enter into sums,
// such as the depth of studs and the darkening of torn flaps.
enum Row { KONTAKT_1, KONTAKT_5, RELIKT };              // those that are built here

const Color SKIN = hex_color("fbfcf7"), RIM = hex_color("b7b9ae"), FASTENER = hex_color("dadcce"),
            SCORCH = hex_color("666059"), EXPOSED = hex_color("9c9080");

// ---- A box in the making. Sizes are shares of its width, height and depth, depths count from
// its back.

using Ring = std::vector<Vec3>;

// A slope tilts a ring, its upper edge outward.
struct Tilt {
  // A share of the depth: the highest point of a ring moves out by this much and the lowest moves
  // in. A slope of 0.24 at depth 0.735 puts the upper edge at 0.975 and the lower one at 0.495.
  double slope = 0;
  // Shares of width and height. The lean is worked out before this shift, so a ring tilts about
  // its own middle.
  Vec2 offset{0.0};
};

class Casting {
 public:
  explicit Casting(const Vec3& size) : size_(size) {}

  MeshSurface surface;

  // 0 is the back at -size.z / 2 and 1 the outer face. Shares above 1 stick out beyond the box.
  double deep(double share) const { return (share - 0.5) * size_.z; }

  // A rectangle with cut corners. `clip` is a share of its shorter half side.
  Polygon outline(const Vec2& half, double clip) const { return cut(half * Vec2(size_), clip); }

  // Each height is divided by the largest one in the outline, so the full slope is reached at the
  // upper edge, whatever the outline's size.
  Ring ring(const Polygon& outline, double depth, const Tilt& tilt = {}) const {
    // Starts above zero so that an outline without height cannot cause a division by zero.
    double most = 0.001;
    for (const Vec2& point : outline) most = std::max(most, std::abs(point.y));
    Ring ring;
    for (const Vec2& point : outline) {
      ring.emplace_back(point + tilt.offset * Vec2(size_),
                        deep(depth) + tilt.slope * size_.z * point.y / most);
    }
    return ring;
  }

  // Joins rings into a closed solid: bands between neighbouring rings, then front and back. All
  // rings need equally many points in the same order, counterclockwise as seen from +z, because
  // point i is joined to point i of the next ring and the normals follow from the winding.
  void loft(const std::vector<Ring>& rings, const Color& color) {
    const int count = int(rings[0].size());
    for (int k = 0; k + 1 < std::ssize(rings); ++k) {
      const Ring &low = rings[k], &high = rings[k + 1];
      for (int i = 0; i < count; ++i) {
        const int j = (i + 1) % count;
        // A sine of the side's number makes neighbouring sides differ. In the first band they are
        // darkened by 0.07 to 0.23, and each further band is 0.04 lighter.
        const Color shade = color.darkened(0.15 - 0.08 * std::sin(3.4 * i + k) - 0.04 * k);
        triangle(low[i], low[j], high[j], shade);
        triangle(low[i], high[j], high[i], shade);
      }
    }
    // The back reuses the front's triangles with their corners reversed, so that it faces away.
    // The first ring must therefore be shaped enough like the last for the same division to fit.
    Polygon front;
    for (const Vec3& point : rings.back()) front.emplace_back(point);
    for (const auto& [a, b, c] : triangulate(front)) {
      triangle(rings.back()[a], rings.back()[b], rings.back()[c], color);
      triangle(rings[0][c], rings[0][b], rings[0][a], color.darkened(0.17));
    }
  }

  // `at` is the middle of the bracket, in shares of the box with z from its back. At depth 0.97
  // and 0.06 thick, it reaches from 0.94 to 1.
  void bracket(const Vec3& at, const Vec3& size, const Color& color) {
    const Vec3 whole = size * size_;
    bracket_at({at.x * size_.x, at.y * size_.y, deep(at.z)}, whole, color);
  }
  void brackets(const Vec3& at, const Vec3& size, const Color& color) {  // left and right
    for (const double side : {-1, 1}) bracket(at * Vec3(side, 1, 1), size, color);
  }
  void bracket_at(const Vec3& at, const Vec3& size, const Color& color) {  // metres
    Ring low, high;
    for (const Vec2& point : cut(Vec2(size) / 2.0, 0.19)) {
      low.emplace_back(point + Vec2(at), at.z - size.z / 2);
      high.emplace_back(point + Vec2(at), at.z + size.z / 2);
    }
    loft({low, high}, color);
  }

  // Its radius depends on the box's height alone, so the six sides stay even on a wide box.
  void stud(const Vec2& at, double depth, const Color& color) {
    const double radius = 0.041 * size_.y;
    Ring low, high;
    for (const Vec2& point : ellipse(Vec2(radius), 6, at * Vec2(size_))) {
      low.emplace_back(point, deep(depth));
      high.emplace_back(point, deep(depth) + 0.57 * radius);
    }
    loft({low, high}, color);
  }

  // A torn sheet, and its mirror image: `low` to `high` at each point of the left one.
  void flaps(const Polygon& left, const std::function<std::array<Vec3, 2>(int)>& edge, const Color& color) {
    for (const bool mirror : {false, true}) {
      Ring low, high;
      for (int i = 0; i < std::ssize(left); ++i) {
        const auto [from, to] = edge(i);
        const Vec3 side(mirror ? -1 : 1, 1, 1);
        low.push_back(from * side);
        high.push_back(to * side);
      }
      // Mirroring x turns the winding round, which would make the normals point inward. Reversing
      // both rings together restores it and keeps the pairs of points matched.
      if (mirror) {
        std::ranges::reverse(low);
        std::ranges::reverse(high);
      }
      loft({low, high}, color);
    }
  }

  const Vec3& size() const { return size_; }

 private:
  // Eight points, counterclockwise from the lower left, so any two outlines cut here can be lofted
  // together. With half sides of 0.2 and 0.1 and a clip of 0.16, 0.016 goes off each corner.
  static Polygon cut(const Vec2& half, double clip) {
    const double e = std::min(half.x, half.y) * clip, x = half.x, y = half.y;
    return {{-x + e, -y}, {x - e, -y}, {x, -y + e}, {x, y - e},
            {x - e, y},   {-x + e, y}, {-x, y - e}, {-x, -y + e}};
  }

  // The normal takes a, b, c as counterclockwise, but they are stored as a, c, b, the winding of
  // drawn faces. color_towards() relies on that order.
  void triangle(const Vec3& a, const Vec3& b, const Vec3& c, const Color& color) {
    const Vec3 normal = normalized(cross(b - a, c - a));
    surface.positions.insert(surface.positions.end(), {a, c, b});
    surface.normals.insert(surface.normals.end(), 3, normal);
    surface.colors.insert(surface.colors.end(), 3, color);
  }

  Vec3 size_;
};

// What a burst leaves: two flaps of torn steel on a scorched base.
void add_ruin(Casting& box, int model) {
  // The left flap in shares of width and height, counterclockwise as loft() needs it.
  const Polygon flap{{-0.48, -0.45}, {-0.24, -0.46}, {-0.16, -0.24}, {-0.26, -0.11},
                     {-0.17, 0.07},  {-0.38, 0.17},  {-0.33, 0.46},  {-0.48, 0.47}};
  const Vec2 face(box.size());
  const auto edge = [&](int i) -> std::array<Vec3, 2> {
    const Vec2 at = flap[i] * face;
    // The torn rim rises to between 0.22 and 0.43 of the depth. The model shifts the sine, so
    // kinds tear differently, yet one kind comes out the same every time.
    const double torn = 0.22 + 0.21 * std::abs(std::sin(2 * i + model + 1));
    return {Vec3(at, box.deep(0.16)), Vec3(at.x + 0.035 * face.x, at.y, box.deep(torn))};
  };
  box.flaps(flap, edge, EXPOSED.darkened(0.11 * model));
  box.bracket({0, -0.42, 0.21}, {0.72, 0.055, 0.09}, SCORCH);
}

// ---- Boxes on the armour

void add_cover(Casting& box, int model, bool plain) {
  // The same outline ends the foot in build_box(), so cover and foot meet without a sideways step.
  // Change both together.
  const Polygon seal = box.outline({0.465, 0.465}, 0.16);
  if (model == KONTAKT_1) {
    const Polygon plate = box.outline({0.425, 0.425}, 0.16);
    box.loft({box.ring(seal, 0.24), box.ring(seal, 0.76), box.ring(plate, 0.94)}, SKIN);
    box.brackets({0.33, -0.36, 0.97}, {0.15, 0.07, 0.06}, FASTENER);
  } else if (model == KONTAKT_5) {
    const Polygon cover = box.outline({0.428, 0.392}, 0.22);
    // The plain cover leans less: it runs from 0.57 at its lower edge to 0.95 at its upper one,
    // against 0.495 to 0.975 for the full form.
    const double front = plain ? 0.76 : 0.735, slope = plain ? 0.19 : 0.24;
    box.loft({box.ring(seal, 0.23), box.ring(seal, 0.42),
              box.ring(cover, front, {.slope = slope, .offset = {0, 0.028}})},
             SKIN.darkened(0.09));
    box.bracket({0, 0.075, 0.84}, {0.48, 0.055, 0.045}, RIM);
    box.brackets({0.34, 0.3, 0.905}, {0.086, 0.09, 0.052}, FASTENER);
  } else {
    // The two lids sit 0.231 off the middle with half widths of 0.221, so a gap of 0.02 of the
    // width stays open between them.
    const Polygon seat = box.outline({0.221, 0.419}, 0.21), cap = box.outline({0.193, 0.357}, 0.24);
    box.loft({box.ring(seal, 0.23), box.ring(seal, 0.5)}, RIM);
    for (const double side : {-0.231, 0.231}) {
      const Vec2 offset(side, 0);
      box.loft(
          {box.ring(seat, 0.49, {.offset = offset}), box.ring(seat, 0.73, {.slope = 0.058, .offset = offset}),
           box.ring(cap, 0.925, {.slope = 0.08, .offset = offset})},
          side < 0 ? SKIN.lightened(0.075) : SKIN);
    }
    for (const double y : {-0.387, 0.387}) box.bracket({0, y, 0.56}, {0.86, 0.045, 0.08}, FASTENER);
  }
}

void add_case_details(Casting& box, int model) {
  if (model == KONTAKT_1) {
    box.bracket({0, 0.434, 0.89}, {0.82, 0.045, 0.052}, RIM);
    box.brackets({0.38, -0.42, 0.19}, {0.16, 0.09, 0.13}, RIM.darkened(0.16));
  } else if (model == KONTAKT_5) {
    box.bracket({0, 0.345, 0.91}, {0.82, 0.064, 0.09}, RIM.darkened(0.27));
    box.brackets({0.31, -0.31, 0.586}, {0.12, 0.13, 0.12}, FASTENER.darkened(0.11));
  } else {
    box.brackets({0.437, 0, 0.66}, {0.04, 0.78, 0.09}, RIM.darkened(0.12));
    box.brackets({0.23, 0.31, 0.916}, {0.19, 0.055, 0.045}, FASTENER.darkened(0.05));
  }
}

// Foot and studs are there in both states. `plain` matters only to a ready box, since a spent one
// gets neither cover nor details.
void build_box(Casting& box, const Look& look) {
  const Polygon foot = box.outline({0.49, 0.49}, 0.12), seal = box.outline({0.465, 0.465}, 0.16);
  box.loft({box.ring(foot, 0), box.ring(foot, 0.14), box.ring(seal, 0.23)}, look.spent ? SCORCH : RIM);
  if (look.spent)
    add_ruin(box, look.model);
  else
    add_cover(box, look.model, look.plain);
  // Studs of ready boxes stand at 0.29, 0.34 and 0.39 of the depth for models 0, 1 and 2; those of
  // spent ones stay low at 0.24.
  for (const double x : {-0.424, 0.424})
    for (const double y : {-0.374, 0.374})
      box.stud({x, y}, look.spent ? 0.24 : 0.29 + 0.05 * look.model, look.spent ? EXPOSED : FASTENER);
  if (!look.spent && !look.plain) add_case_details(box, look.model);
}

// ---- Boxes that hang on the sides, of steel or of cloth

void add_torn_pouch(Casting& box) {
  const Polygon tear{{-0.465, 0.34}, {-0.465, -0.35}, {-0.23, -0.37}, {-0.15, -0.11},
                     {-0.25, 0.02},  {-0.18, 0.21},   {-0.32, 0.32}};
  const Vec2 face(box.size());
  const auto edge = [&](int i) -> std::array<Vec3, 2> {
    // The largest distance from the middle among the points of `tear`. It keeps the lean within
    // 0.08 either way, so the rim lies between 0.18 and about 0.33. It has to change with the
    // points.
    constexpr double HIGHEST = 0.37;
    const double slope = 0.08 * tear[i].y / HIGHEST;
    return {Vec3(tear[i] * face, box.deep(0.11)), Vec3(tear[i] * face, box.deep(0.26 + slope))};
  };
  box.flaps(tear, edge, hex_color("7f7969"));
  box.brackets({0.28, 0.28, 0.35}, {0.052, 0.125, 0.094}, hex_color("98937d"));
}

// `plain` is not looked at, because these covers have no simpler form; trace_geometry() asks for
// the full one.
void build_side_cover(Casting& box, const Look& look) {
  const bool fabric = look.skin == SIDE_PACK;
  if (look.spent) {
    const Polygon lip = box.outline({0.5, 0.46}, 0.17);
    box.loft({box.ring(lip, 0), box.ring(lip, 0.11)}, SCORCH);
    // A panel takes the tear pattern of KONTAKT_5, whatever its own model is.
    fabric ? add_torn_pouch(box) : add_ruin(box, KONTAKT_5);
  } else if (fabric) {
    const Polygon edge = box.outline({0.43, 0.454}, 0.38), body = box.outline({0.492, 0.488}, 0.34),
                  front = box.outline({0.429, 0.423}, 0.39), flap = box.outline({0.405, 0.116}, 0.34);
    // The outline widens up to 0.38, holds until 0.65 and narrows again. The front leans back at
    // the top, with its upper edge at 0.895 and its lower one at 0.965.
    box.loft({box.ring(edge, 0), box.ring(body, 0.38), box.ring(body, 0.65),
              box.ring(front, 0.93, {.slope = -0.035})},
             hex_color("c5c9b0"));
    // Both rings share this tilt, so the flap is equally thick all over, 0.104 of the depth.
    const Tilt hanging{.slope = -0.04, .offset = {0, 0.248}};
    box.loft({box.ring(flap, 0.849, hanging), box.ring(flap, 0.953, hanging)}, hex_color("afb39d"));
    box.brackets({0.285, 0.009, 0.957}, {0.058, 0.76, 0.04}, hex_color("878c73"));
    box.brackets({0.285, 0.266, 0.989}, {0.082, 0.081, 0.056}, FASTENER.darkened(0.18));
  } else {
    const Polygon lip = box.outline({0.5, 0.46}, 0.17), shoulder = box.outline({0.5, 0.49}, 0.17),
                  face = box.outline({0.467, 0.441}, 0.18);
    box.loft({box.ring(lip, 0), box.ring(shoulder, 0.2), box.ring(shoulder, 0.74), box.ring(face, 0.958)},
             SKIN.darkened(0.07));
    box.bracket({0, 0.427, 0.933}, {0.96, 0.074, 0.092}, RIM.darkened(0.14));
    box.brackets({0.35, 0.374, 0.977}, {0.092, 0.059, 0.045}, FASTENER);
  }
}

// ---- Wings of an arrowhead

void build_chevron(Casting& box, const Look& look) {
  const bool heavy = look.model == RELIKT;
  const Polygon base = box.outline({0.486, 0.495}, 0.09);
  if (look.spent) {
    box.loft({box.ring(base, 0), box.ring(base, 0.14)}, SCORCH);
    return add_ruin(box, look.model);
  }
  const Polygon shoulder = box.outline({0.5, 0.496}, heavy ? 0.075 : 0.045),
                lid = box.outline({0.475, 0.49}, heavy ? 0.095 : 0.05);
  const ERA::Wedge wedge = ERA::chevron_wedge(look.model);
  // A positive slant takes the upper edge back and brings the lower one forward.
  const Tilt lean{.slope = -wedge.slant};
  box.loft({box.ring(base, 0), box.ring(base, 0.13), box.ring(shoulder, wedge.lip, lean)},
           RIM.darkened(heavy ? 0.13 : 0.19));
  // Starts on the leaned ring that ends the base, so no gap opens between the two solids.
  box.loft({box.ring(shoulder, wedge.lip, lean), box.ring(shoulder, wedge.lip + 0.041, lean),
            box.ring(lid, wedge.cap, lean)},
           SKIN.darkened(heavy ? 0.045 : 0.025));
  if (look.plain) return;
  const double y = heavy ? -0.451 : -0.428;
  const std::vector<double> places = heavy ? std::vector{-0.39, 0.0, 0.39} : std::vector{-0.415, 0.415};
  // The lid leans in proportion to y over its half height of 0.49, and the same term sets the
  // fasteners on its face. At y = -0.451 they come out by 0.92 of the slant.
  for (const double x : places)
    box.bracket({x, y, wedge.cap + lean.slope * y / 0.49}, {0.043, 0.033, 0.055}, FASTENER.darkened(0.13));
}

// The model serves directly as an index, so callers have to pass a valid row. Skins not tested
// here become boxes.
MeshSurface built(const Look& look) {
  Casting box(ERA::MODELS[look.model].size);
  if (look.skin == CHEVRON)
    build_chevron(box, look);
  else if (look.skin == SIDE_PANEL || look.skin == SIDE_PACK)
    build_side_cover(box, look);
  else
    build_box(box, look);
  return std::move(box.surface);
}

// ---- Modelled ones

// Files hold light where meshes made in code hold screen colours; one finish serves both.
MeshSurface in_screen_colors(MeshSurface surface) {
  // The sRGB curve: linear near black and a power above that. A light of 0.5 becomes about 0.735.
  // Alpha is left out, as it is no light.
  const auto seen = [](double light) {
    return light <= 0.0031308 ? light * 12.92 : 1.055 * std::pow(light, 1 / 2.4) - 0.055;
  };
  for (Color& color : surface.colors) color = {seen(color.r), seen(color.g), seen(color.b), color.a};
  return surface;
}

// Spent wins over plain when the part is chosen, and only its first surface is used. If the file,
// the part or its mesh is missing, a bare box of the model's size takes its place, a fifth as deep
// when spent.
MeshSurface modelled(const Look& look) {
  const ERA::Model& kind = ERA::MODELS[look.model];
  const ModelRef file = Model::load(std::string(kind.model));
  const Model::Part* part = file ? file->root().child(look.spent   ? "Spent"
                                                      : look.plain ? "Trace"
                                                                   : "Exterior")
                                 : nullptr;
  if (part && part->mesh && part->mesh->size() > 0) return in_screen_colors(part->mesh->surface(0));
  return Shapes::box(kind.size * Vec3(1, 1, look.spent ? 0.2 : 1));
}

MeshSurface surface_of(const Look& look) {
  return ERA::MODELS[look.model].model.empty() ? built(look) : modelled(look);
}

// ---- As seen from afar

Color color_towards(const MeshSurface& surface, const Vec3& way) {
  // The cosine of about 46 degrees, the widest angle at which a face still counts. It holds only
  // if `way` has unit length.
  constexpr double ALIKE = 0.7;
  Vec3 sum(0.0);
  double area = 0;
  for (std::size_t i = 0; i + 2 < surface.corner_count(); i += 3) {
    const Vec3& from = surface.positions[surface.corner(i)];
    // Taking corner 2 before corner 1 undoes the stored winding, so this points out of the face.
    // Its length is twice the area, a factor that cancels in the division below.
    const Vec3 face = cross(surface.positions[surface.corner(i + 2)] - from,
                            surface.positions[surface.corner(i + 1)] - from);
    if (dot(face, way) < ALIKE * length(face)) continue;
    const Color& color = surface.colors[surface.corner(i)];
    sum += Vec3(color.r, color.g, color.b) * length(face), area += length(face);
  }
  // With no face looking that way there is nothing to average.
  if (area <= 0) return SKIN;
  sum /= area;
  return {sum.x, sum.y, sum.z};
}

// The gaps between tiles and their lit sides are what is left to see. Nobody sees their backs.
MeshSurface distant_box(const MeshSurface& tile) {
  // Two tiles that touch are thus seen with a gap of 5% of their width between them.
  constexpr double BODY = 0.95;  // without what sticks out
  const Box space = bounds(tile);
  MeshSurface box = Shapes::box(space.size() * Vec3(BODY, BODY, 1));
  std::vector<std::uint32_t> seen;
  // This relies on one normal for each side of the box, so that triangles stay or go as a whole.
  for (std::size_t i = 0; i < box.corner_count(); ++i)
    if (box.normals[box.corner(i)].z > -0.5) seen.push_back(box.corner(i));
  box.indices = std::move(seen);
  for (std::size_t i = 0; i < box.positions.size(); ++i) {
    box.positions[i] += space.center();
    box.colors.push_back(color_towards(tile, box.normals[i]));
  }
  return box;
}

}  // namespace

// Gives the ready state only. Entries of a std::map never move, so a returned reference stays good
// while others are added.
const TraceGeometry& trace_geometry(int model, int skin) {
  static std::map<std::pair<int, int>, TraceGeometry> known;
  const auto [found, is_new] = known.try_emplace({model, skin});
  TraceGeometry& geometry = found->second;
  if (is_new) {
    MeshSurface surface = surface_of({.model = model, .skin = skin, .plain = skin == BOX || skin == CHEVRON});
    dissolve_index(surface);
    // Measured before the positions are moved out below. The extra millimetre keeps points on the
    // very surface inside the bounds.
    geometry.bounds = bounds(surface).grown(0.001);
    geometry.points = std::move(surface.positions);
    geometry.normals = std::move(surface.normals);
  }
  return geometry;
}

MaterialRef finish(const MaterialRef& host, int skin) {
  struct Tint {
    Color color;
    bool fabric;
  };
  static std::vector<std::pair<Tint, MaterialRef>> known;
  const Tint tint{host && host->standard() ? host->albedo : Geometry::VEHICLE_PAINT, skin == SIDE_PACK};
  for (const auto& [key, paint] : known)
    if (key.color == tint.color && key.fabric == tint.fabric) return paint;
  const char* texture = tint.fabric ? "assets/finish/field-canvas.png" : "assets/finish/coated-steel.png";
  // OBJECT mapping lays the texture by position, as Casting makes no texture coordinates.
  // `vertex_colors` brings in the shades of the single parts.
  const MaterialRef paint = Material::make(
      {.albedo = tint.color,
       .albedo_texture = Texture::load(texture, {.filter = Texture::Filter::MIPMAPS, .repeat = true}),
       .vertex_colors = true,
       .metallic = tint.fabric ? 0.02 : 0.27,
       .roughness = tint.fabric ? 0.94 : 0.72,
       .mapping = Material::Mapping::OBJECT,
       .uv_scale = Vec3(4.2)});
  known.emplace_back(tint, paint);
  return paint;
}

MeshRef mesh(const Look& look) {
  static std::map<Look, MeshRef> known;
  MeshRef& mesh = known[look];
  if (mesh) return mesh;
  MeshSurface surface = surface_of(look);
  make_reduced(surface);
  constexpr double SIMPLE = 0.25;  // of its depth, that the form is off by
  // distant_box() reads vertex colours, so surfaces without them are passed over. Spent tiles and
  // chevrons are too, as a box around their bounds would fill out the torn or slanted form.
  if (!look.spent && look.skin != CHEVRON && !surface.colors.empty())
    add_reduced(surface, distant_box(surface), SIMPLE * bounds(surface).size().z);
  mesh = Mesh::make(std::move(surface), finish({}, look.skin));
  return mesh;
}

MeshNode& draw(Node& parent, const Look& look, const Transform& pose, const MaterialRef& host) {
  MeshNode& tile = Geometry::mesh(parent, "Reactive tile", mesh(look), finish(host, look.skin));
  tile.set_pose(pose);
  return tile;
}

// Row i goes to pose i, so a caller that keeps rows of its own has to number them in the same
// order, as ReactiveTiles::add() does.
BatchNode& batch(Node& parent, const Look& look, std::span<const Transform> poses, const MaterialRef& paint) {
  const InstanceSetRef tiles = InstanceSet::make(mesh(look));
  tiles->resize(int(poses.size()));
  for (int i = 0; i < std::ssize(poses); ++i) set_batch_cell(*tiles, i, poses[i], i);
  return parent.add<BatchNode>("Reactive tiles", tiles, paint);
}

// Leaves the slot's colour alone; whoever moves a tile copies that as well.
void set_batch_cell(InstanceSet& tiles, int slot, const Transform& pose, int paint_row) {
  tiles.set_pose(slot, pose);
  // Splits the row in two: 300 becomes 44 and 1, and 1 * 256 + 44 gives it back.
  tiles.set_custom(slot, {paint_row % 256, paint_row / 256, 0, 0});
}

}  // namespace tess::ReactiveArt
