// The solid geometry of add-on plates.

#include <algorithm>

#include "engine/core/cache.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess::External {

namespace {

using Section = Authored::Section;  // a prism: its outline, and where it begins and ends in z

// Every number that shapes a layout, headed by its sort.
using Shape = std::vector<double>;
// Unscoped, so that a value turns into the double at the head of a `Shape` without a cast.
enum Sort { PLAIN, CORNER, COVERED, WRAPPED };

// The key is compared number by number, so whatever `make` reads that changes the geometry has to
// be in `shape`; otherwise a plate gets the layout of another. Each calling lambda is a type of
// its own and thus has its own cache of 96.
template <class Make>
Shared<Layout> remembered(const Shape& shape, Make make) {
  static Cache<Shape, Shared<Layout>> known(96);
  if (const Shared<Layout>* layout = known.find(shape)) return *layout;
  Layout layout = make();  // may ask for other layouts
  return known.add(shape, std::make_shared<const Layout>(std::move(layout)));
}

void append(Shape& shape, std::initializer_list<double> more) {
  shape.insert(shape.end(), more);
}

// ---- Prisms

class Builder {
 public:
  // Outlines are multiplied by width and height, depths by the thickness.
  explicit Builder(const Vec3& size) : size_(size) {}

  // Adds one prism between two depths. Prisms are not merged: where two overlap, volume and centre
  // count both.
  void add(Polygon outline, double low, double high) {
    // The walls' normals below point outward only on a counter-clockwise outline.
    if (is_clockwise(outline)) std::ranges::reverse(outline);
    const std::vector<std::array<int, 3>> triangles = triangulate(outline);
    // An outline that can't be triangulated adds nothing, not even to the bounds.
    if (triangles.empty()) return;
    std::vector<Vec3> front, back;
    for (const Vec2& at : outline) {
      front.push_back(Vec3(at, high) * size_);
      back.push_back(Vec3(at, low) * size_);
    }
    for (const auto& [a, b, c] : triangles) {
      // BACK is +z, the outward side. The rear face swaps two corners, so that its winding turns
      // along with its normal.
      add_triangle(front[a], front[b], front[c], BACK);
      add_triangle(back[a], back[c], back[b], FORWARD);
      const double area = cross(Vec2(front[b] - front[a]), Vec2(front[c] - front[a])) / 2;
      // Each triangle stands for a prism of its own. A sheet of 1 m by 1 m by 0.02 m is cut into
      // two of 0.01 m³ each.
      const double volume = std::abs(area) * (high - low) * size_.z;
      layout_.volume += volume;
      // The mean of the six corners is the prism's centre. The sum is weighted by volume and
      // becomes a position only in `finished`.
      layout_.center += (front[a] + front[b] + front[c] + back[a] + back[b] + back[c]) / 6.0 * volume;
    }
    for (std::size_t i = 0; i < outline.size(); ++i) {
      const std::size_t j = (i + 1) % outline.size();
      // The edge turned clockwise by a quarter: a bottom edge along (1, 0) gets the normal (0,
      // −1).
      const Vec3 edge = front[j] - front[i], outward = normalized(Vec3(edge.y, -edge.x, 0));
      add_triangle(back[i], back[j], front[j], outward);
      add_triangle(back[i], front[j], front[i], outward);
    }
    for (const std::vector<Vec3>* points : {&front, &back}) {
      layout_.corners.insert(layout_.corners.end(), points->begin(), points->end());
      layout_.bounds.add(Box::of(*points));
    }
  }

  Layout finished() {
    // The lower limit avoids dividing by zero when nothing was added; the centre is then the
    // origin. The layout is moved out, so a builder can be finished once.
    layout_.center /= std::max(layout_.volume, 1e-7);
    return std::move(layout_);
  }

 private:
  void add_triangle(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& normal) {
    layout_.triangles.insert(layout_.triangles.end(), {a, b, c});
    layout_.normals.insert(layout_.normals.end(), 3, normal);
  }

  Vec3 size_;
  Layout layout_;
};

// One sheet of the given outline, thickness around z = 0.
Layout sheet(Polygon outline, const Vec3& size) {
  Builder builder(size);
  builder.add(std::move(outline), -0.5, 0.5);
  return builder.finished();
}

Layout slab(const Vec3& size) {
  return sheet(Plate::preset_outline(0), size);
}

Piece piece(Layout layout, const Transform& pose, bool curved = false) {
  return {std::make_shared<const Layout>(std::move(layout)), pose, curved};
}

// Joins pieces into one layout in the space of their poses. It leaves `corners`, `skirt_cells` and
// `standard` at their defaults, so callers that need them set them afterwards. Volumes are added
// unchanged, which holds for rigid poses.
Layout combined(std::span<const Piece> pieces, std::vector<Layout::Rail> rails) {
  Layout whole;
  // Starts as a point at the origin, so the origin is part of the bounds wherever the pieces lie.
  whole.bounds = {Vec3(0.0), Vec3(0.0)};
  for (const auto& [geometry, pose, curved] : pieces) {
    for (const Vec3& point : geometry->triangles) whole.triangles.push_back(pose * point);
    for (const Vec3& normal : geometry->normals) whole.normals.push_back(pose.direction(normal));
    if (!geometry->bounds.empty()) whole.bounds.add(transformed(geometry->bounds, pose));
    whole.volume += geometry->volume;
    // Evaluated from the left: the centre is placed by the pose first and weighted afterwards.
    whole.center += pose * geometry->center * geometry->volume;
  }
  whole.center /= std::max(whole.volume, 1e-7);
  whole.rails = std::move(rails);
  return whole;
}

// ---- Plain plates and grilles

Vec3 size_of(const Dict& plate) {
  return {plate.real("width"), plate.real("height"), plate.real("thickness") / 1000};
}

// Members along an edited outline, in place of the authored frame.
void add_rim(Builder& builder, const Polygon& outline, double low, double high) {
  constexpr double RIM = 0.035;  // shares
  const std::size_t count = outline.size();
  const auto inward = [&](std::size_t edge) {
    const Vec2 way = outline[(edge + 1) % count] - outline[edge % count];
    // The edge turned counter-clockwise by a quarter, which points inward on a counter-clockwise
    // outline: (1, 0) gives (0, 1).
    return normalized(Vec2(-way.y, way.x));
  };
  Polygon inner;
  // Each corner moves 0.035 along the bisector of its two edges, so at a right angle the member is
  // about 0.025 wide. Adding `count` − 1 names the previous edge without going below zero at the
  // first corner.
  for (std::size_t i = 0; i < count; ++i)
    inner.push_back(outline[i] + normalized(inward(i) + inward(i + count - 1)) * RIM);
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t j = (i + 1) % count;
    // Clipped to the outline, since near a notch a member could stick out of it. That may leave
    // several pieces or none.
    for (Polygon& member : intersect(Polygon{outline[i], outline[j], inner[j], inner[i]}, outline))
      builder.add(std::move(member), low, high);
  }
}

void add_open_panel(Builder& builder, int kind, const Polygon& outline, bool standard, bool flip) {
  constexpr std::size_t FRAME = 4;  // the first members
  std::span<const Section> members = asset(kind).sections;
  if (!standard) {
    // An edited outline no longer fits the authored frame, so those members are left out and a rim
    // replaces them. The minimum keeps this valid for kinds with fewer than four.
    members = members.subspan(std::min(FRAME, members.size()));
    if (kind == CAGE)
      add_rim(builder, outline, -1.05, 0.92);
    else
      add_rim(builder, outline, -0.53, 0.53);
  }
  for (const Section& member : members) {
    // Sections are authored for the unflipped side and have to follow the plate's flip before they
    // are clipped.
    const Polygon seen = flip ? mirrored(member.outline) : member.outline;
    if (standard)
      builder.add(seen, member.low, member.high);
    else
      for (Polygon& piece : intersect(seen, outline)) builder.add(std::move(piece), member.low, member.high);
  }
}

Layout plain_layout(const Dict& plate, int kind, const Vec3& size, const Polygon& outline, bool flip) {
  // A broken outline gives an empty layout, for which `contacts` returns no bodies.
  if (triangulate(outline).empty()) return {};
  // Kinds of whole sides and long skirts are never standard, even if their vertices match the
  // authored ones.
  const bool standard = !is_full_length(kind) && !is_long(kind) && has_authored_outline(plate);
  Builder builder(size);
  if (PROFILES[kind].open)
    add_open_panel(builder, kind, outline, standard, flip);
  else
    builder.add(outline, -0.5, 0.5);
  Layout layout = builder.finished();
  layout.standard = standard;
  if (is_long(kind)) layout.skirt_cells = Long::cells(outline, size);
  return layout;
}

Layout corner_layout(const Dict& plate) {
  const Vec3 size = size_of(plate);
  // The post is 2.4 thicknesses wide within limits: 30 mm gives 0.072 m, while 10 mm is raised to
  // 0.05 m and 60 mm held at 0.12 m.
  const double post = clamp(2.4 * size.z, 0.05, 0.12);
  std::vector<Piece> pieces;
  std::vector<Layout::Rail> rails;
  for (const auto& [panel, pose] : corner_wings(plate)) {
    // The wings come without their `corner` record, so this call does not lead back here, and each
    // wing is cached as a plate of its own.
    pieces.push_back({layout(panel), pose});
    rails.push_back({pieces.back().geometry->bounds, pose});
  }
  pieces.push_back(piece(slab({post, size.y, post}), {}));
  return combined(pieces, std::move(rails));
}

// ---- Long skirts with their top cover

// The side sheet, and a sheet over every stretch of its top edge that reaches inward.
Layout covered_layout(const Dict& plate) {
  const Vec3 size = size_of(plate);
  const double reach = plate.dict("skirt_cover").real("reach");
  std::vector<Plane> cells;
  std::vector<Piece> pieces;
  const auto add = [&](const Polygon& outline, const Vec3& extent, const Transform& pose) {
    pieces.push_back(piece(sheet(outline, extent), pose));
    for (const Plane& wall : Long::cells(outline, extent)) cells.push_back(transformed(wall, pose));
  };
  // The side sheet has to be the first piece, because its bounds become the rail below.
  add(Long::cover_outline(plate), size, {});
  const std::array<Vec2, 6> profile = Long::cover_profile(plate);
  for (std::size_t i = 1; i < profile.size(); ++i) {
    const Vec3 from(profile[i - 1], 0), to(profile[i], 0), run = normalized(to - from);
    // The extra 0.55 thicknesses in length let neighbouring sheets overlap where the profile
    // bends. Together with the centre below, the sheet runs from the side's outer face to `reach`
    // inward of the plate's middle.
    const Vec3 extent{distance(from, to) + 0.55 * size.z, reach + size.z / 2, size.z};
    const Vec3 center = (from + to) / 2.0 + FORWARD * (reach / 2 - size.z / 4);
    // The sheet's width follows the edge, its height points inward and its thickness upward.
    add(Plate::preset_outline(0), extent, {{run, FORWARD, cross(run, FORWARD)}, center});
  }
  Layout layout = combined(pieces, {{pieces[0].geometry->bounds, {}}});
  layout.skirt_cells = std::move(cells);
  // The pieces are given away last, since the combined layout and its rail are read from them.
  layout.clearance_pieces = std::move(pieces);
  return layout;
}

// ---- Skirts wrapped around the running gear

// The upright space beside the track: x along it, y up, z outward, origin at the plate's.
struct Wrap {
  // A pure rotation in effect: both spaces have the plate's origin, and they differ by the plate's
  // lean and tilt.
  Transform to_plate;
  Box gear;
  std::array<Vec2, 2> ends;        // centres of the end wheels, by ascending x
  double height = 0, depth = 0;    // m, of the plate
  double up = 1, rake = 0;         // the cosine of its lean, and how far it leans out per metre
  double top = 0, bottom = 0;      // its edges
  double low = 0, high = 0;        // its ends
  double inboard = 0, offset = 0;  // where the roof ends; how far the side moves out

  Wrap(const Vec3& size, const Transform& upright, const Transform& pose, const Envelope& envelope)
      : to_plate(pose.rigid_inverse() * upright), height(size.y), depth(size.z) {
    const Transform inward = upright.rigid_inverse();
    gear = transformed(envelope.span, inward);
    ends = {Vec2(inward * envelope.ends[0]), Vec2(inward * envelope.ends[1])};
    // The track's axis may run either way along the vehicle; the arcs rely on end 0 lying towards
    // `low` and end 1 towards `high`.
    if (ends[0].x > ends[1].x) std::swap(ends[0], ends[1]);
    up = pose.basis[1].y;
    // Outward part over upward part of the plate's height axis: a lean of 30° gives 0.5 / 0.866,
    // or 0.577 m a metre.
    rake = dot(pose.basis[1], upright.basis[2]) / up;
    // The plate's own extent is kept and enlarged only where the gear needs it. With half a height
    // of 0.5 m, gear up to 0.6 m and a depth of 0.01 m, the top rises to 0.66 m.
    top = std::max(height / 2 * up, gear.high.y + 0.055 + depth / 2);
    bottom = -height / 2 * up;
    low = std::min(-size.x / 2, gear.low.x - 0.07 - depth / 2);
    high = std::max(size.x / 2, gear.high.x + 0.07 + depth / 2);
    inboard = gear.low.z - 0.02;
    // The edge that leans farthest inward has to clear the gear by 35 mm and half a sheet.
    // Upright, with gear out to 0.1 m and a sheet of 0.01 m, the side moves out to 0.14 m; it is
    // never drawn inward.
    offset = std::max(0.0, gear.high.z + 0.035 + depth / 2 - std::min(top * rake, bottom * rake));
  }

  // From the inboard end to the outer face of the side at its top edge.
  double roof_width() const { return top * rake + offset - inboard + depth / 2; }

  // From the top down to the edge, around an end wheel.
  Polygon arc(int end) const {
    constexpr int STEPS = 12;
    const Vec2& center = ends[end];
    const double hem = bottom + 0.19 * height, rise = top - center.y,
                 run = (end == 0 ? low : high) - center.x;
    // The arc covers at least a quarter turn, and goes on below the wheel's centre if the hem lies
    // lower, up to about 113°. A hem 0.2 m below the centre with a rise of 0.6 m gives about 109°.
    const double sweep = std::acos(clamp((std::min(hem, center.y) - center.y) / rise, -0.39, 0));
    Polygon points;
    for (int i = 0; i <= STEPS; ++i) {
      const double turn = sweep * i / STEPS;
      // The first point is straight above the wheel at `top`; a quarter turn reaches `low` or
      // `high`. `run` is negative at end 0, which bends that arc the other way.
      points.push_back(center + Vec2(run * std::sin(turn), rise * std::cos(turn)));
    }
    return points;
  }

  // Outward of an end's arc.
  Vec2 radial(int end, const Vec2& point) const {
    const Vec2 radii{(end == 0 ? low : high) - ends[end].x, top - ends[end].y};
    // Dividing by the squared radii gives the normal of an ellipse, which differs from the
    // direction to the centre unless the radii are equal.
    return normalized((point - ends[end]) / (radii * radii));
  }
};

Layout side_sheet(const Wrap& wrap) {
  const Polygon first = wrap.arc(0), second = wrap.arc(1);
  Polygon outline(first.rbegin(), first.rend());
  // If both ends share a centre, their arcs begin at the same point, and the second one's is
  // skipped to avoid a duplicate.
  outline.insert(outline.end(), second.begin() + (second[0] == first[0]), second.end());
  // The lower corners are cut back by 18 % of the length: 0.36 m on 2 m, but 0.48 m at most.
  const double left = first.back().x, right = second.back().x, taper = std::min(0.48, 0.18 * (right - left));
  outline.emplace_back(right - taper, wrap.bottom);
  outline.emplace_back(left + taper, wrap.bottom);
  // Heights were measured upright; along the leaning sheet they are longer by the inverse of the
  // cosine.
  for (Vec2& point : outline) point.y /= wrap.up;
  return sheet(std::move(outline), {1, 1, wrap.depth});
}

// The roof bent down around an end wheel, its outer edge following the leaning side.
Layout arch(const Wrap& wrap, int end) {
  Polygon outline = wrap.arc(end);
  // Returns along the inner face, one sheet further in. The size is read before the first point is
  // added, so the loop sees the outer arc alone.
  for (std::size_t i = outline.size(); i-- > 0;)
    outline.push_back(outline[i] - wrap.radial(end, outline[i]) * wrap.depth);
  Layout arch = sheet(std::move(outline), {1, 1, wrap.roof_width()});
  for (std::size_t i = 0; i < arch.triangles.size(); ++i) {
    Vec3 &point = arch.triangles[i], &normal = arch.normals[i];
    const Vec3 radial(wrap.radial(end, Vec2(point)), 0);
    const double along = dot(normal, radial);
    // Normals within about 37° of the radial are replaced by it, which rounds the shading; the
    // sign keeps the inner face pointing inward. The flat ends keep theirs.
    if (std::abs(along) > 0.8) normal = radial * sign(along);
    // Points with positive z belong to the outer edge. The shift is zero at the top and grows
    // downward, as the side does; volume and centre stay those of the straight sheet.
    if (point.z > 0) point.z += wrap.rake * (point.y - wrap.top);
    arch.bounds.add(point);
  }
  return arch;
}

Layout wrapped(const Wrap& wrap) {
  const double width = wrap.roof_width(), middle = wrap.inboard + width / 2;
  // Moves the side outward without turning it, so it keeps the plate's lean, while the roof pieces
  // are placed in the upright space.
  const Transform side = at(wrap.to_plate.direction(BACK * wrap.offset));
  const Vec2 &from = wrap.ends[0], &to = wrap.ends[1];
  // Lays the slab flat: its height points outward and its thickness down. Half a depth below `top`
  // puts its upper face level with the arches.
  const Transform lying{{RIGHT, BACK, -UP}, {(from.x + to.x) / 2, wrap.top - wrap.depth / 2, middle}};
  std::vector<Piece> pieces{piece(side_sheet(wrap), side),
                            piece(slab({to.x - from.x, width, wrap.depth}), wrap.to_plate * lying),
                            piece(arch(wrap, 0), wrap.to_plate * at(BACK * middle), true),
                            piece(arch(wrap, 1), wrap.to_plate * at(BACK * middle), true)};
  Layout layout = combined(pieces, {{pieces[0].geometry->bounds, side}});
  layout.clearance_pieces = std::move(pieces);
  return layout;
}

}  // namespace

std::array<Wing, 2> corner_wings(const Dict& plate) {
  const Dict corner = plate.dict("corner"), side = plate.without({"corner"});
  // A copy of the top level, so that the new width does not reach the other wing.
  Dict returning = side.shallow();
  const double width = corner.real("return_width");
  returning.set("width", width);
  const Basis turned = rotation(UP, radians(corner.real("turn")));
  // The origin is the joint of the wings, and each is pushed half its width away. With `along` 1
  // and a width of 2 m, the side's centre is at x = 1 and its near edge at 0.
  return {{{side, at(RIGHT * (corner.real("along") * plate.real("width") / 2))},
           {returning, {turned, turned[0] * (corner.real("across") * width / 2)}}}};
}

Shared<Layout> layout(const Dict& plate) {
  const int kind = External::kind(plate);
  const Vec3 size = size_of(plate);
  if (is_covered(plate)) {
    Shape shape{COVERED, double(kind), size.x, size.y, size.z, plate.dict("external").real("side")};
    const Dict cover = plate.dict("skirt_cover");
    for (const char* key : {"reach", "front_run", "rear_run", "front_drop", "rear_drop", "mid_depth"})
      shape.push_back(cover.real(key));
    return remembered(shape, [&] { return covered_layout(plate); });
  }

  const bool bent = plate.has("corner"), flip = plate.dict("external").flag("flip");
  const Polygon outline = Plate::outline(plate);
  Shape shape{double(bent ? CORNER : PLAIN), double(kind), size.x, size.y, size.z, double(flip)};
  // The vertices are part of the key, so an edited plate gets a layout of its own.
  for (const Vec2& point : outline) append(shape, {point.x, point.y});
  if (!bent) return remembered(shape, [&] { return plain_layout(plate, kind, size, outline, flip); });
  const Dict corner = plate.dict("corner");
  for (const char* key : {"return_width", "turn", "along", "across"}) shape.push_back(corner.real(key));
  return remembered(shape, [&] { return corner_layout(plate); });
}

Shared<Layout> wrapped_layout(const Dict& plate, const Transform& pose, const Envelope& envelope) {
  constexpr double STEEPEST = 0.3;  // cosine; what lies flatter can't hang beside a track
  const Vec3 along = normalized(pose.basis[0] * Vec3(1, 0, 1));
  // A plate leaning more than about 72°, or one whose width axis is vertical, keeps its ordinary
  // layout. This also keeps the divisions by the cosine in `Wrap` away from zero.
  if (along == Vec3(0.0) || pose.basis[1].y < STEEPEST) return layout(plate);
  const Wrap wrap(size_of(plate), {{along, UP, cross(along, UP)}, pose.origin}, pose, envelope);

  Shape shape{WRAPPED, double(kind(plate)), plate.real("width"), wrap.height, wrap.depth};
  for (int axis = 0; axis < 3; ++axis) {
    const Vec3& turned = wrap.to_plate.basis[axis];
    // The gear is taken relative to the plate, so equal places on different vehicles share a
    // layout. The rotation is enough, as the transform has no offset.
    append(shape, {turned.x, turned.y, turned.z, wrap.gear.low[axis], wrap.gear.high[axis]});
  }
  for (const Vec2& end : wrap.ends) append(shape, {end.x, end.y});
  return remembered(shape, [&] { return wrapped(wrap); });
}

std::vector<Contact> contacts(const Dict& plate, const Layout& layout) {
  constexpr double TALLEST = 0.95, RAIL = 0.075;  // m
  if (layout.triangles.empty()) return {};
  const bool hangs = PROFILES[kind(plate)].open || is_rubber(plate) || page(plate) == Long::PAGE;
  std::vector<Layout::Rail> segments = layout.rails;
  // Without rails of its own the whole layout acts as one segment.
  if (segments.empty()) segments.push_back({layout.bounds, {}});
  std::vector<Contact> contacts;
  for (const auto& [bounds, pose] : segments) {
    const Vec3 size = bounds.size();
    // Stiff plates up to 0.95 m tall collide with their full shape. Hanging or taller ones get a
    // low box near the top, so that their lower part does not catch.
    if (!hangs && size.y <= TALLEST) {
      contacts.push_back({.pose = pose, .points = layout.corners});
      continue;
    }
    const double height = std::min(RAIL, size.y);
    Vec3 center = bounds.center();
    // The box stays under the upper edge, yet no higher than 0.38 of the height: on a plate 1 m
    // tall its centre is at 0.38, not 0.4625.
    center.y = std::min(bounds.high.y - height / 2, 0.38 * plate.real("height"));
    contacts.push_back({.pose = pose * at(center), .size = Vec3(0.8 * size.x, height, size.z)});
  }
  return contacts;
}

}  // namespace tess::External
