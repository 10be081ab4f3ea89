#include "vehicle/model/outfit/deck_art.hpp"

#include <algorithm>
#include <cmath>

#include "engine/render/particles.hpp"
#include "engine/render/shapes.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/model/common/painted_value.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::DeckArt {

namespace {

constexpr double LEVEL = 0.94;     // cosine: what is steeper is no deck
constexpr double MARGIN = 0.07;    // m, free along the plate's edges
constexpr double LEAST = 0.34;     // m, that a deck has to be long …
constexpr double NARROWEST = 0.6;  // … and wide

// How far the plate reaches to both sides at that distance.
std::optional<Interval> width_at(const ArmorPanel& plate, double z) {
  Interval reach{INF, -INF};
  for (std::size_t i = 0; i < plate.points.size(); ++i) {
    const Vec3 &a = plate.points[i], &b = plate.points[(i + 1) % plate.points.size()];
    if ((a.z < z) == (b.z < z)) continue;
    const double x = lerp(a.x, b.x, (z - a.z) / (b.z - a.z));
    reach = {std::min(reach.low, x), std::max(reach.high, x)};
  }
  if (reach.low >= reach.high) return {};
  return reach;
}

struct Area {
  double left, right, front, rear;  // x and z
  double width() const { return right - left; }
  double length() const { return rear - front; }
};

class Builder {
 public:
  explicit Builder(const DesignContext& context) : context_(context) {}

  Deck build() {
    for (const Value& entry : context_.design.array("modules")) {
      const Dict part = entry.dict();
      if (module_kind(part) != ModuleKind::ENGINE || part.whole("turret_id") != 0) continue;
      cover(Design::part_local(context_, part).origin);
      break;  // others stand beside it
    }
    return std::move(deck_);
  }

 private:
  void cover(const Vec3& engine) {
    const ArmorPanels plates = Hull::panel_pieces(Hull::solids(context_, 0));
    const ArmorPanel* deck = nullptr;
    for (const ArmorPanel& plate : plates) {
      if (plate.inner || plate.triangles || plate.cast || plate.normal.y < LEVEL) continue;
      const Box box = Box::of(plate.points);
      if (engine.z < box.low.z || engine.z > box.high.z || box.high.y < engine.y) continue;
      if (!deck ||
          box.size().z * box.size().x > Box::of(deck->points).size().z * Box::of(deck->points).size().x)
        deck = &plate;
    }
    if (!deck) return;
    plate_ = deck;
    const Box box = Box::of(deck->points);
    Area area{box.low.x, box.high.x, box.low.z + MARGIN, box.high.z - MARGIN};
    for (const Dict& turret : records(context_.design, "turrets")) {
      const Vec3 ring = WeaponLayout::turret_pose(context_, turret).origin;
      const double reach = 1.1 * WeaponLayout::ring_radius(turret) + 0.03;
      if (engine.z > ring.z)
        area.front = std::max(area.front, ring.z + reach);
      else
        area.rear = std::min(area.rear, ring.z - reach);
    }
    for (int i = 0; i <= 6; ++i) {
      const std::optional<Interval> reach = width_at(*deck, lerp(area.front, area.rear, i / 6.0));
      if (!reach) return;
      area.left = std::max(area.left, reach->low + MARGIN);
      area.right = std::min(area.right, reach->high - MARGIN);
    }
    for (const Hatch::Fitting& hatch : opened_armor(context_, 0, true)->fittings) {
      double reach = 0;
      for (const Vec2& corner : hatch.outer) reach = std::max(reach, length(corner));
      const Vec3& at = hatch.visual.origin;
      taken_.push_back({at.x - reach, at.x + reach, at.z - reach, at.z + reach});
    }
    if (area.length() >= LEAST && area.width() >= NARROWEST) lay_out(area);
    add_eyes();
  }

  void lay_out(const Area& area) {
    const double middle = (area.left + area.right) / 2, wide = area.width();
    const bool two_rows = area.length() > 0.85;
    const double split = two_rows ? area.front + 0.54 * area.length() : area.rear;
    // Over the engine a large plate between two small ones …
    const double gap = 0.018, inner = (two_rows ? 0.26 : 0.2) * wide;
    if (two_rows)
      add_plate({middle - inner, middle + inner, area.front, split - gap}, true);
    else
      add_grille({middle - inner, middle + inner, area.front, split});
    const Area left{area.left, middle - inner - gap, area.front, split - gap},
        right{middle + inner + gap, area.right, area.front, split - gap};
    const double half = (left.front + left.rear) / 2;
    for (const Area& side : {left, right}) {
      if (side.length() > 0.6) {
        add_plate({side.left, side.right, side.front, half - gap / 2}, false);
        add_plate({side.left, side.right, half + gap / 2, side.rear}, false);
      } else {
        add_plate(side, false);
      }
      add_cap({(side.left + side.right) / 2, (side.front + std::min(half, side.rear)) / 2});
    }
    // … and behind it the air comes out.
    if (!two_rows) return;
    add_grille({area.left, middle - gap / 2, split, area.rear});
    add_grille({middle + gap / 2, area.right, split, area.rear});
  }

  bool is_free(const Area& area) const {
    return std::ranges::none_of(taken_, [&](const Area& other) {
      return other.left < area.right && other.right > area.left && other.front < area.rear &&
             other.rear > area.front;
    });
  }

  // On the deck: x to the right, y out of it.
  Transform seat(const Vec2& at, double height = 0) const {
    const Vec3& n = plate_->normal;
    const double y =
        plate_->points[0].y - (n.x * (at.x - plate_->points[0].x) + n.z * (at.y - plate_->points[0].z)) / n.y;
    const Vec3 right = normalized(slide(RIGHT, n));
    return {Basis(right, n, cross(right, n)), Vec3(at.x, y, at.y) + n * height};
  }
  // Those of a block whose normal's height lies between two.
  static MeshSurface faces(const Vec3& size, const Interval& heights) {
    MeshSurface part = Machined::block(size)->surface(0);
    std::vector<std::uint32_t> left;
    for (std::size_t i = 0; i + 2 < part.corner_count(); i += 3)
      if (const double up = part.normals[part.corner(i)].y; up >= heights.low && up <= heights.high)
        for (const int k : {0, 1, 2}) left.push_back(part.corner(i + k));
    part.indices = std::move(left);
    return part;
  }

  // Without its underside: nobody sees it, but from afar its dark corners would do for the top's.
  void block(const Vec3& size, const Transform& pose) {
    Machined::put(deck_.plates, faces(size, {-0.5, 1}), pose);
  }
  // So low that its sides are about a pixel high: if they were dark, chance would decide where one sees them.
  void plate(const Vec3& size, const Transform& pose) {
    constexpr double LIGHT = 0.6;
    Machined::put(deck_.plates, faces(size, {0.5, 1}), pose);
    MeshSurface sides;
    Machined::put(sides, faces(size, {-0.5, 0.5}), pose);
    light(sides, LIGHT, pose.basis[1]);
    add_surface(deck_.thin, sides);
    add_surface(deck_.simple, sides);
  }

  void bolt(const Vec2& at, double height) {
    constexpr double HIGH = 0.007;
    static const MeshSurface HEAD =
        Shapes::cylinder({.bottom = 0.0125, .top = 0.0105, .height = HIGH, .sides = 6, .bottom_cap = false});
    Machined::put(deck_.plates, HEAD, seat(at, height + HIGH / 2));
  }

  void add_plate(const Area& area, bool handles) {
    constexpr double HIGH = 0.012, INSET = 0.03, PITCH = 0.2;  // m
    if (!is_free(area) || area.width() < 0.1 || area.length() < 0.1) return;
    const Vec2 middle{(area.left + area.right) / 2, (area.front + area.rear) / 2};
    plate({area.width(), HIGH, area.length()}, seat(middle, HIGH / 2));
    const auto along = [&](double from, double to, const auto& place) {
      const int count = std::max(1, int((to - from) / PITCH));
      for (int i = 0; i <= count; ++i) place(lerp(from, to, double(i) / count), i == 0 || i == count);
    };
    along(area.left + INSET, area.right - INSET, [&](double x, bool) {
      for (const double z : {area.front + INSET, area.rear - INSET}) bolt({x, z}, HIGH);
    });
    along(area.front + INSET, area.rear - INSET, [&](double z, bool corner) {
      if (!corner)
        for (const double x : {area.left + INSET, area.right - INSET}) bolt({x, z}, HIGH);
    });
    if (!handles) return;
    for (const double side : {-0.3, 0.3}) {
      const Vec2 at{middle.x + side * area.width(), middle.y};
      block({0.014, 0.012, 0.15}, seat(at, HIGH + 0.026));
      for (const double end : {-0.068, 0.068})
        block({0.014, 0.028, 0.014}, seat(at + Vec2(0, end), HIGH + 0.012));
    }
  }

  void add_grille(const Area& area) {
    constexpr double RIM = 0.028, HIGH = 0.024;  // m
    if (!is_free(area) || area.width() < 0.15 || area.length() < 0.15) return;
    const Vec2 middle{(area.left + area.right) / 2, (area.front + area.rear) / 2};
    for (const double x : {area.left + RIM / 2, area.right - RIM / 2})
      plate({RIM, HIGH, area.length()}, seat({x, middle.y}, HIGH / 2));
    for (const double z : {area.front + RIM / 2, area.rear - RIM / 2})
      plate({area.width() - 2 * RIM, HIGH, RIM}, seat({middle.x, z}, HIGH / 2));
    if (area.width() > 0.7) plate({RIM, HIGH, area.length() - 2 * RIM}, seat(middle, HIGH / 2));
    add_slats({area.left + RIM, area.right - RIM, area.front + RIM, area.rear - RIM});
  }

  // Slats over the dark, and bars that hold them and are seen from further off. Before slats would
  // flicker one face does for them, as bright as all of it; from afar the bars go too.
  void add_slats(const Area& area) {
    constexpr double PITCH = 0.046, DEEP = 0.034;  // m
    constexpr double BAR = 0.03, BETWEEN = 0.16;   // m
    constexpr double LEAN = 16;    // degrees towards the rear: who drives sees their lit sides
    constexpr double SOOT = 0.77;  // hides so much of the paint …
    constexpr double AFAR = 0.7;   // … and so much together with the bars
    constexpr double MEAN = 0.8;   // of the light from all around
    const Vec2 middle{(area.left + area.right) / 2, (area.front + area.rear) / 2},
        size{area.width(), area.length()};
    const Transform lean{rotation(RIGHT, radians(LEAN)), {}};
    add_face(deck_.thin, size, seat(middle, 0.003), 1, -UP, 0);
    const int slats = std::max(2, int(area.length() / PITCH)), panes = int(area.width() / BETWEEN);
    for (int i = 0; i < slats; ++i) {
      const double z = lerp(area.front, area.rear, (i + 0.5) / slats);
      add_face(deck_.thin, {area.width(), DEEP}, seat({middle.x, z}, 0.0145) * lean, 1, UP, SOOT);
    }
    add_face(deck_.simple, size, seat(middle, 0.0145), MEAN, UP, SOOT);
    add_face(deck_.far, size, seat(middle, 0.0145), MEAN, UP, AFAR);
    for (int i = 1; i < panes; ++i) {
      const double x = lerp(area.left, area.right, double(i) / panes);
      for (MeshSurface* form : {&deck_.thin, &deck_.simple})
        add_face(*form, {BAR, area.length()}, seat({x, middle.y}, 0.022), 1, UP, 0);
    }
  }

  // Gives faces a light of their own, as beads of welds have. What looks down is dark.
  static void light(MeshSurface& faces, double share, const Vec3& normal, double soot = 0) {
    faces.normals.assign(faces.positions.size(), normal);
    faces.uv.assign(faces.positions.size(), {share, soot});
    faces.colors.assign(faces.positions.size(), {share, share, share, sooty_value(soot)});
  }
  static void add_face(MeshSurface& to, const Vec2& size, const Transform& pose, double share,
                       const Vec3& normal, double soot) {
    MeshSurface face = Shapes::plane(size);
    light(face, share, normal, soot);
    add_surface(to, face, pose);
  }

  void add_cap(const Vec2& at) {
    constexpr double SIZE = 0.062;  // m
    if (!is_free({at.x - SIZE, at.x + SIZE, at.y - SIZE, at.y + SIZE})) return;
    Machined::put(deck_.plates,
                  Shapes::cylinder({.bottom = SIZE, .top = SIZE - 0.006, .height = 0.022, .sides = 20}),
                  seat(at, 0.021));
    block({0.095, 0.012, 0.016}, seat(at, 0.037));
  }

  void add_eyes() {
    constexpr double BEND = 0.034, WIRE = 0.011, INSET = 0.075;  // m
    constexpr int PIECES = 6;
    const Box box = Box::of(plate_->points);
    for (const double z : {box.low.z + INSET, box.high.z - INSET}) {
      const std::optional<Interval> reach = width_at(*plate_, z);
      if (!reach || reach->high - reach->low < 4 * INSET) continue;
      for (const double x : {reach->low + INSET, reach->high - INSET}) {
        if (!is_free({x - BEND, x + BEND, z - BEND, z + BEND})) continue;
        for (int i = 0; i < PIECES; ++i) {
          const double turn = PI * (i + 0.5) / PIECES;
          const Transform piece{rotation(RIGHT, -turn), Vec3(0, std::sin(turn), std::cos(turn)) * BEND};
          Machined::put(
              deck_.plates,
              Shapes::cylinder({.bottom = WIRE, .top = WIRE, .height = 1.1 * PI * BEND / PIECES, .sides = 6}),
              seat({x, z}) * piece);
        }
      }
    }
  }

  const DesignContext& context_;
  const ArmorPanel* plate_ = nullptr;
  std::vector<Area> taken_;
  Deck deck_;
};

}  // namespace

Deck build(const DesignContext& context) {
  return Builder(context).build();
}

}  // namespace tess::DeckArt
