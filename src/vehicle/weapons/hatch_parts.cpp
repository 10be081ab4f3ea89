/*
 * Derives the moving covers, the windows and the armour pieces of a hatch from its record and its
 * seated fitting. Places around a cupola are counted in sides of its outline, and `windows` and
 * the armour share one table of them, so the view points and the panes agree. `armor` builds a
 * foot that follows the skin, then adds the cupola's ring and panes, the bracket, the shields and
 * the lids. Lids are built in their hinge's space, and `cover_pose` carries them from there into
 * the fitting's space.
 */
#include "vehicle/weapons/hatch_parts.hpp"

#include <algorithm>

#include "engine/core/text.hpp"

namespace tess::Hatch {

namespace {

// Where a cupola's windows are, in sides of its outline from +x towards −z.
std::span<const double> window_places(const Dict& hatch) {
  // Halves are the middle of a side, whole numbers a corner. On the 12 sides of the German cupola
  // 2.5 is 75°; on the 24 of the American one 7 is 105°.
  static constexpr double SOVIET[]{5.5, 9.5, 2.5}, AMERICAN[]{1, 7, 13, 19},
      GERMAN[]{0.5, 2.5, 4.5, 6.5, 8.5, 10.5}, OCTAGON[]{0.5, 2.5, 4.5, 6.5};
  if (glass(hatch) == 0) return {};
  if (hatch.is("style", "cupola_soviet")) return SOVIET;
  if (hatch.is("style", "cupola_american")) return AMERICAN;
  if (hatch.is("style", "cupola_german")) return GERMAN;
  if (hatch.is("style", "cupola_british") || hatch.is("style", "cupola_modern")) return OCTAGON;
  return {};
}

// The middle of the window, not its sill: `add_cupola` extends the pane equally up and down from
// it.
double window_height(const Dict& hatch) {  // m above the foot of the ring
  return hatch.real("height") * (hatch.is("style", "cupola_soviet") ? 0.62 : 0.64);
}

}  // namespace

// ---- Covers

std::vector<Cover> covers(const Dict& hatch) {
  constexpr double HINGE = 0.452;  // of the width
  std::vector<Cover> covers;
  if (!hatch.flag("lid")) return covers;
  const double scale = hatch.real("lid_scale", 1);
  const Vec3 size{hatch.real("width") * scale, hatch.real("thickness") / 1000, hatch.real("length") * scale};
  // Both halves of a split hatch carry the size of the whole; `cover_outline` cuts them apart. At
  // a width of 0.91 their hinges lie at x = -0.411 and 0.411.
  for (int i = 0; i < (hatch.is("style", "hatch_split") ? 2 : 1); ++i) {
    const double side = i == 0 ? -1 : 1;
    covers.push_back({i, side, {side * HINGE * size.x, pivot_height(hatch), 0}, size});
  }
  return covers;
}

Polygon cover_outline(std::string_view style, double side, const Vec2& size) {
  const Model* known = model(style);
  const double share = known && known->height > 0 ? 0.87 : 0.93;  // a cupola's roof shows around it
  const Polygon whole = outline(style, size.x, size.y, share);
  if (style != "hatch_split") return whole;
  constexpr double GAP = 0.003;  // m, to the other half
  // The cutting rectangle reaches a full width outwards, twice as far as the rim, so it trims
  // nothing but the middle. Each half stays 1.5 mm from the centre line.
  const double far = side * size.x, from = side * GAP / 2;
  const Polygon half{{from, -size.y}, {far, -size.y}, {far, size.y}, {from, size.y}};
  const std::vector<Polygon> cut = intersect(whole, half);
  return cut.empty() ? whole : cut[0];
}

Transform cover_pose(const Dict& hatch, const Cover& cover, double open) {
  const double sense = hatch.flag("flip") ? -1 : 1;
  const double angle = radians(hatch.real("angle")) * open * sense;
  // The side in the angle mirrors the turn, so that both halves of a split hatch rise from their
  // own hinges. `flip` reverses it.
  if (!hatch.is("style", "hatch_sliding")) return {rotation(BACK, -cover.side * angle), cover.hinge};
  constexpr double WAY = 0.4, RISE = 0.055;  // of the width; m
  // The sine lifts the lid early, before it has slid far: half open it is already 0.039 m up, of
  // 0.055 m. `flip` reverses the slide and the turn, but not the rise.
  const Vec3 slid{cover.side * hatch.real("width") * WAY * open * sense, RISE * std::sin(open * PI / 2), 0};
  return {rotation(UP, angle), cover.hinge + slid};
}

// ---- Eyes

double glass(const Dict& hatch) {
  constexpr std::array<double, 3> MM{0, 9, 17};
  return cupola(hatch) ? MM[hatch["optic"].whole(0, 0, MM.size() - 1)] : 0;
}

std::vector<Transform> windows(const Dict& hatch) {
  std::vector<Transform> windows;
  // The ring is sunk into the frame by SEAT, so its foot is at `frame` - SEAT. `add_cupola` uses
  // the same foot.
  const double height = hatch.real("frame") - SEAT + window_height(hatch);
  const auto sides = double(outline(hatch.text("style"), 1, 1).size());
  for (const double place : window_places(hatch)) {
    const double bearing = TAU * place / sides;
    // The minus makes the bearing run from +x towards -z, as the table of places counts.
    const Vec3 out{std::cos(bearing), 0, -std::sin(bearing)};
    // 0.51 of the size instead of a half puts the view point just outside the rim.
    const Vec3 at = out * Vec3(hatch.real("width"), 0, hatch.real("length")) * 0.51;
    windows.push_back({facing(out), at + UP * height});
  }
  return windows;
}

Vec3 bracket(const Dict& hatch) {
  const double top = hatch.real("height") + hatch.real("frame") - SEAT;
  // Ahead of the rim, at 60% of the ring's top but no lower than 0.055 m. A top of 0.16 gives
  // 0.096.
  return {0, std::max(0.055, 0.6 * top), -0.51 * hatch.real("length")};
}

// ---- Armour

namespace {

// What stands upright over a polygon in x and z.
std::vector<Vec3> pillar(const Polygon& base, double low, double high) {
  // The convex hull closes the body and makes the order of the corners irrelevant, so mirrored
  // plates need no special care. A hollow in the base would be filled.
  std::vector<Vec3> points;
  for (const Vec2& corner : base)
    for (const double y : {low, high}) points.emplace_back(corner.x, y, corner.y);
  return convex_hull(points);
}

std::vector<Vec3> block(const Vec3& size, const Transform& pose) {
  std::vector<Vec3> points;
  for (const Vec3& corner : Box::around({}, size).corners()) points.push_back(pose * corner);
  return convex_hull(points);
}

// A wall between the rim and the opening of a fitting, made of blocks side by side.
class Ring {
 public:
  // Keeps references to the fitting's two polygons, so the fitting must outlive the ring. `low`
  // holds one height per corner, or a single one that then applies all round.
  Ring(const Fitting& fitting, std::vector<double> low, double high)
      : outer_(fitting.outer), inner_(fitting.opening), low_(std::move(low)), high_(high) {}

  // From one place on the outline to another, counted in sides. `ends` closes them.
  void add(double from, double to, double low, double high, bool first_end, bool last_end) {
    // Builds one block from four faces: outside, inside, top and bottom. Ends are closed on
    // request, since between neighbouring blocks they would be walls inside the solid.
    const Corner a = corner(from, low, high), b = corner(to, low, high);
    quad(a.outer_low, a.outer_high, b.outer_high, b.outer_low);
    quad(a.inner_low, b.inner_low, b.inner_high, a.inner_high);
    quad(a.outer_high, a.inner_high, b.inner_high, b.outer_high);
    quad(a.outer_low, b.outer_low, b.inner_low, a.inner_low);
    if (first_end) quad(a.outer_low, a.inner_low, a.inner_high, a.outer_high);
    if (last_end) quad(b.outer_low, b.outer_high, b.inner_high, b.inner_low);
  }
  void add(double from, double to, bool first_end = false, bool last_end = false) {
    // NaN stands for "down to the seat" and is replaced in `corner`.
    add(from, to, NOT_A_NUMBER, high_, first_end, last_end);
  }

  std::vector<Vec3> triangles;

 private:
  struct Corner {
    Vec3 outer_low, outer_high, inner_low, inner_high;
  };
  Corner corner(double place, double low, double high) const {
    // Wraps around, so the place after the last side is corner 0 again. Places must not be
    // negative, because the floor is converted to an unsigned number.
    const std::size_t sides = outer_.size(), before = std::size_t(std::floor(place)) % sides;
    const double share = place - std::floor(place);
    // The remainder by the list's own size lets a list of one height serve every corner.
    const auto between = [&](const auto& list) {
      return lerp(list[before % list.size()], list[(before + 1) % list.size()], share);
    };
    const Vec2 rim = between(outer_), hole = between(inner_);
    if (std::isnan(low)) low = between(low_);  // down to the seat
    return {{rim.x, low, rim.y}, {rim.x, high, rim.y}, {hole.x, low, hole.y}, {hole.x, high, hole.y}};
  }
  void quad(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d) {
    triangles.insert(triangles.end(), {a, b, c, a, c, d});
  }

  const Polygon &outer_, &inner_;
  std::vector<double> low_;
  double high_;
};

// The ring of a cupola, and the panes in its windows.
void add_cupola(std::vector<ArmorPiece>& pieces, const Fitting& fitting) {
  const Dict& hatch = fitting.part;
  const double low = hatch.real("frame") - SEAT, high = low + hatch.real("height"), wall = hatch.real("wall");
  const int sides = int(fitting.outer.size());
  Ring ring(fitting, {low}, high);
  if (open_ring(hatch)) {  // protects from ahead alone
    for (int side = 13; side <= sides; ++side) ring.add(side, side + 1, side == 13, side == sides);
    pieces.push_back({ArmorPiece::Kind::RING, 0, wall, std::move(ring.triangles)});
    return;
  }

  constexpr Vec2 WINDOW{0.2, 0.075};  // m
  // The first side's length converts metres into sides, as if the sides were equally long.
  const double side_length = distance(fitting.outer[0], fitting.outer[1]);
  std::vector<std::pair<double, double>> gaps;  // along the outline, which runs from +x towards +z
  for (const double place : window_places(hatch)) {
    // Half a window in sides: a German side of 0.238 m gives 0.1 / 0.238 = 0.42. The other two
    // limits keep the gap from touching the seam at 0, where a gap would have to be split in two.
    const double half = std::min({WINDOW.x / 2 / side_length, 0.95 * place, 0.95 * (sides - place)});
    // Places count towards -z but the outline runs towards +z, hence the mirroring: place 0.5 of
    // 12 becomes 11.5.
    gaps.emplace_back(sides - place - half, sides - place + half);
  }
  // Cuts at all corners and window edges, so that a stretch between two cuts is straight and lies
  // wholly inside or outside a window. A window that spans a corner, as on the American cupola,
  // becomes two stretches.
  std::vector<double> cuts;
  for (int side = 0; side <= sides; ++side) cuts.push_back(side);
  for (const auto& [from, to] : gaps) cuts.insert(cuts.end(), {from, to});
  std::ranges::sort(cuts);

  Ring panes(fitting, {low}, high);
  const double eyes = low + window_height(hatch);
  const auto in_window = [&](double place) {
    return std::ranges::any_of(gaps,
                               [&](const auto& gap) { return place > gap.first && place < gap.second; });
  };
  for (std::size_t i = 0; i + 1 < cuts.size(); ++i) {
    constexpr double BESIDE = 1e-4;
    const double from = cuts[i], to = cuts[i + 1];
    // A window edge that falls on a corner gives two equal cuts; the empty stretch between them is
    // skipped.
    if (to - from < 2 * BESIDE) continue;
    const bool window = in_window((from + to) / 2);
    // Compares with a point just beyond each cut: an end is closed where window and wall meet, and
    // left open at a mere corner.
    const bool first = in_window(from - BESIDE) != window, last = in_window(to + BESIDE) != window;
    if (window) {
      // A window stretch has wall below and above, and the pane between them goes into a solid of
      // its own with the glass's thickness.
      ring.add(from, to, low, eyes - WINDOW.y / 2, first, last);
      panes.add(from, to, eyes - WINDOW.y / 2, eyes + WINDOW.y / 2, first, last);
      ring.add(from, to, eyes + WINDOW.y / 2, high, first, last);
    } else {
      ring.add(from, to, first, last);
    }
  }
  pieces.push_back({ArmorPiece::Kind::RING, 0, wall, std::move(ring.triangles)});
  if (!panes.triangles.empty())
    pieces.push_back({ArmorPiece::Kind::WINDOW, 0, glass(hatch), std::move(panes.triangles)});
}

std::vector<Vec3> cover_body(const Dict& hatch, const Cover& cover) {
  Polygon lid = cover_outline(hatch.text("style"), cover.side, {cover.size.x, cover.size.z});
  // Moves the lid so that its hinge is the origin. `cover_pose` puts the hinge back, and turning
  // then happens about it.
  for (Vec2& corner : lid) corner.x -= cover.hinge.x;
  return pillar(lid, 0, cover.size.y);
}

}  // namespace

std::vector<ArmorPiece> armor(const Fitting& fitting) {
  using enum ArmorPiece::Kind;
  constexpr double SKIRT = 0.034, LEAST = 18, SUPPORT = 16, SHIELD_MM = 24;  // m, then mm
  const Dict& hatch = fitting.part;
  const double frame = hatch.real("frame"), wall = hatch.real("wall");
  std::vector<double> seat;
  // Pieces stand on the raised pose, so the skin lies below zero here. Skin at 0.01 with a raise
  // of 0.03 gives -0.054, which buries the foot 34 mm deep and leaves no gap under it.
  for (const double skin : fitting.skirt) seat.push_back(skin - fitting.raise - SKIRT);

  Ring foot(fitting, seat, frame);
  // No ends are closed, since the blocks join up all the way round.
  for (std::size_t side = 0; side < fitting.outer.size(); ++side) foot.add(double(side), double(side) + 1);
  std::vector<ArmorPiece> pieces{{FRAME, 0, std::max(LEAST, wall), std::move(foot.triangles)}};
  if (cupola(hatch)) add_cupola(pieces, fitting);
  if (cupola(hatch) && hatch.whole("bracket") != 0)
    pieces.push_back({BRACKET, 0, SUPPORT, block({0.19, 0.1, 0.075}, at(bracket(hatch)))});
  if (open_ring(hatch) && hatch.flag("shield")) {
    const Vec2 size{hatch.real("width"), hatch.real("length")};
    // The top of the open ring: `pivot_height` is just the frame here, so the sum equals the
    // ring's foot plus its height.
    const double foot_height = pivot_height(hatch) + hatch.real("height") - SEAT;
    for (const int number : {0, 1}) {
      Polygon plate{{0.5, 0}, {0.39, -0.33}, {0.37, -0.31}, {0.475, 0}};
      // The plate is given for +x in shares of width and length; number 0 is its mirror image.
      for (Vec2& corner : plate) corner *= size * Vec2(number == 0 ? -1 : 1, 1);
      pieces.push_back({SHIELD, number, SHIELD_MM, pillar(plate, foot_height, foot_height + 0.26)});
    }
  }
  for (const Cover& cover : covers(hatch))
    pieces.push_back({COVER, cover.number, hatch.real("thickness"), cover_body(hatch, cover)});
  return pieces;
}

// Stands in for `resolve` when there is no host: the skirt is flat at 0 and the poses, heights and
// index keep their defaults.
Fitting on_flat_armor(const Dict& hatch) {
  const Vec2 size(hatch.real("width"), hatch.real("length"));
  Fitting fitting{
      .part = hatch, .opening = aperture(hatch), .outer = outline(hatch.text("style"), size.x, size.y)};
  fitting.skirt.assign(fitting.outer.size(), 0);
  fitting.bounds = Rect::of(fitting.outer);
  return fitting;
}

std::string thumbnail(std::string_view style) {
  return Text::format("assets/roof_fittings/%s.png", style);
}

}  // namespace tess::Hatch
