/*
 * Poses a jointed figure and finds where it overlaps another figure or an oriented box. Static
 * tables describe bones, the pieces hung on them and the postures; the rings of a profile become
 * one shared unit-size solid with corners, edges and outward planes. Joint frames combined with
 * piece frames turn those solids into a rest body for each posture, built once and then placed
 * anew under a caller's transform. Contact tests compare bounding boxes first and look at corners,
 * edges and planes only for what remains. Bodies point into the shared solids, so they own just
 * their frames, corners and bounds.
 */
#include "vehicle/crew/anatomy.hpp"

#include <algorithm>

#include "engine/core/kind_table.hpp"

namespace tess::Anatomy {

// ---- Tables

constexpr std::array<Bone, 11> BONES = std::to_array<Bone>({{"Hips", -1, {0, 0, 0}},
                                                            {"Spine", 0, {0, 0.18, 0}},
                                                            {"Head", 1, {0, 0.39, 0}},
                                                            {"UpperArmL", 1, {-0.183, 0.245, 0}},
                                                            {"ForearmL", 3, {0, -0.28, 0}},
                                                            {"UpperArmR", 1, {0.183, 0.245, 0}},
                                                            {"ForearmR", 5, {0, -0.28, 0}},
                                                            {"ThighL", 0, {-0.1, -0.036, 0}},
                                                            {"CalfL", 7, {0, -0.39, 0}},
                                                            {"ThighR", 0, {0.1, -0.036, 0}},
                                                            {"CalfR", 9, {0, -0.39, 0}}});

// The second field is an index into BONES, so reordering that table would hang pieces on other
// limbs: Glove L names 4 and follows ForearmL.
constexpr std::array<Piece, 16> PIECES = std::to_array<Piece>(
    {{"Field jacket", 1, 0, Profile::JACKET, {0, 0.147, 0.006}, {0.363, 0.409, 0.231}},
     {"Trouser seat", 0, 1, Profile::TROUSERS, {0, -0.003, 0.012}, {0.322, 0.207, 0.22}},
     {"Head", 2, 3, Profile::ROUNDED, {0, 0.058, -0.005}, {0.164, 0.211, 0.184}},
     {"Padded crew helmet", 2, 4, Profile::HELMET, {0, 0.146, 0.009}, {0.21, 0.137, 0.216}},
     {"Upper sleeve L", 3, 0, Profile::SLEEVE, {0, -0.127, 0}, {0.113, 0.31, 0.131}},
     {"Forearm L", 4, 0, Profile::SLEEVE, {0, -0.097, 0.003}, {0.091, 0.253, 0.103}},
     {"Glove L", 4, 2, Profile::ROUNDED, {0, -0.231, -0.008}, {0.079, 0.117, 0.076}},
     {"Upper sleeve R", 5, 0, Profile::SLEEVE, {0, -0.127, 0}, {0.113, 0.31, 0.131}},
     {"Forearm R", 6, 0, Profile::SLEEVE, {0, -0.097, 0.003}, {0.091, 0.253, 0.103}},
     {"Glove R", 6, 2, Profile::ROUNDED, {0, -0.231, -0.008}, {0.079, 0.117, 0.076}},
     {"Trouser leg L", 7, 1, Profile::TROUSERS, {0, -0.168, 0.002}, {0.146, 0.399, 0.162}},
     {"Boot shaft L", 8, 2, Profile::BOOT, {0, -0.154, -0.006}, {0.104, 0.345, 0.131}},
     {"Boot L", 8, 2, Profile::BOOT, {0, -0.353, -0.054}, {0.112, 0.102, 0.22}},
     {"Trouser leg R", 9, 1, Profile::TROUSERS, {0, -0.168, 0.002}, {0.146, 0.399, 0.162}},
     {"Boot shaft R", 10, 2, Profile::BOOT, {0, -0.154, -0.006}, {0.104, 0.345, 0.131}},
     {"Boot R", 10, 2, Profile::BOOT, {0, -0.353, -0.054}, {0.112, 0.102, 0.22}}});

namespace {

// Angles are relative to the parent bone, because joints() multiplies each onto its parent's
// frame. In the third row a thigh of 91 and a calf of -140 leave the lower leg at about -49.
struct Posture {
  double hips = 0;                                                    // m, their height
  double spine = 0, upper_arm = 0, forearm = 0, thigh = 0, calf = 0;  // degrees, forward
};
constexpr auto POSTURES = std::to_array<Posture>({{-0.13, -5, 26, 67, 84, -88},
                                                  {-0.02, 2, 6, 18, 6, -9},
                                                  {-0.19, -24, 16, 74, 91, -140},
                                                  {-0.12, 69, 20, 13, 80, -8}});

// Cross-sections from the bottom up, in shares of a piece's size. Every profile is
// convex: the tests below rely on it.
struct Ring {
  double height = 0, width = 0;
};
// Corner i of ring r is number r * SIDES + i; edges and faces are built on that.
constexpr int SIDES = 8;  // corners of a ring

// The spans outlive the call because the arrays are static. Each list rises from -0.5 to 0.5 and
// its widest ring is 1, so a piece's size is its full extent along all three axes.
std::span<const Ring> rings(Profile profile) {
  static constexpr Ring ROUNDED[]{{-0.5, 0.45}, {-0.29, 0.81}, {0, 1}, {0.29, 0.81}, {0.5, 0.45}};
  static constexpr Ring JACKET[]{{-0.5, 0.7}, {-0.32, 0.82}, {0.24, 1}, {0.5, 0.76}};
  static constexpr Ring SLEEVE[]{{-0.5, 0.63}, {-0.32, 0.79}, {0.23, 1}, {0.5, 0.63}};
  static constexpr Ring TROUSERS[]{{-0.5, 0.56}, {-0.26, 0.76}, {0.23, 1}, {0.5, 0.8}};
  static constexpr Ring HELMET[]{{-0.5, 0.93}, {-0.34, 1}, {0.18, 0.91}, {0.43, 0.56}, {0.5, 0.32}};
  static constexpr Ring BOOT[]{{-0.5, 0.77}, {-0.36, 1}, {0.32, 0.92}, {0.5, 0.72}};
  static constexpr Ring TRIM[]{{-0.5, 0.82}, {-0.3, 1}, {0.3, 1}, {0.5, 0.82}};
  switch (profile) {
    case Profile::ROUNDED:
      return ROUNDED;
    case Profile::JACKET:
      return JACKET;
    case Profile::SLEEVE:
      return SLEEVE;
    case Profile::TROUSERS:
      return TROUSERS;
    case Profile::HELMET:
      return HELMET;
    case Profile::BOOT:
      return BOOT;
    case Profile::TRIM:
      return TRIM;
  }
  return {};
}

// Corners must follow the rim, in either direction, and lie in one plane, since only the first
// three define it.
void add_face(Model& model, std::span<const int> corners) {
  const auto corner = [&](std::size_t i) { return model.points[corners[i]]; };
  Plane plane = Plane::through(corner(0), corner(1), corner(2));
  // The two caps are listed in the same turning order, so one of them starts with a negative d and
  // has to be flipped.
  const bool outward = plane.d > 0;  // the origin lies inside
  model.planes.push_back(outward ? plane : plane.flipped());
  // A fan from the first corner: a four-sided face gives two triangles, a cap six. Swapping a and
  // b turns the winding along with the plane.
  for (std::size_t i = 2; i < corners.size(); ++i) {
    const Vec3 a = corner(i - 1), b = corner(i);
    model.triangles.insert(model.triangles.end(), {corner(0), outward ? a : b, outward ? b : a});
  }
}

// Side faces are flat because neighbouring rings are scaled copies of one octagon, which makes a
// face's lower and upper sides parallel. Five rings give 40 corners, 72 edges and 34 planes.
Model build_model(Profile profile) {
  Model model;
  const std::span<const Ring> stack = rings(profile);
  for (const Ring& ring : stack) {
    for (int i = 0; i < SIDES; ++i) {
      const double turn = TAU * i / SIDES, radius = ring.width / 2;
      model.points.emplace_back(std::cos(turn) * radius, ring.height, std::sin(turn) * radius);
    }
  }

  const int top = int(stack.size() - 1) * SIDES;
  for (int ring = 0; ring <= top; ring += SIDES) {
    for (int i = 0; i < SIDES; ++i) {
      // The remainder closes the ring: after corner 7 comes corner 0 of the same ring, not the
      // first of the next.
      const int a = ring + i, b = ring + (i + 1) % SIDES;
      model.edges.emplace_back(a, b);
      if (ring == top) continue;
      model.edges.emplace_back(a, a + SIDES);
      add_face(model, std::array{a, b, b + SIDES, a + SIDES});
    }
  }
  for (const int ring : {0, top}) {
    std::array<int, SIDES> corners;
    for (int i = 0; i < SIDES; ++i) corners[i] = ring + i;
    add_face(model, corners);
  }
  return model;
}

}  // namespace

// All solids are built on the first call and stay in place afterwards, which the geometry pointers
// in bodies rely on.
const Model& model(Profile profile) {
  static const auto models = [] {
    std::array<Model, count_kinds<Profile>()> all;
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = build_model(Profile(i));
    return all;
  }();
  return models[std::size_t(profile)];
}

// ---- Postures

Vec3 rest_position(int posture, int bone) {
  // Only the hips take their place from the posture; their offset in the table is not used.
  return bone == 0 ? Vec3(0, POSTURES[posture].hips, 0) : BONES[bone].offset;
}

// Left and right limbs share a tilt and take opposite roll or yaw, which keeps the figure
// symmetrical.
Angles rest_bend(int posture, int bone) {
  const Posture& rest = POSTURES[posture];
  switch (bone) {
    case 1:
      return {.tilt = rest.spine};
    case 2:
      // Takes back 65% of the spine's lean: with the spine at 69 the head bends by -44.85, so
      // 24.15 remains in the body frame.
      return {.tilt = -0.65 * rest.spine};
    case 3:
      return {.tilt = rest.upper_arm, .roll = 4.5};
    case 4:
      return {.tilt = rest.forearm, .yaw = 5};
    case 5:
      return {.tilt = rest.upper_arm, .roll = -4.5};
    case 6:
      return {.tilt = rest.forearm, .yaw = -5};
    case 7:
      return {.tilt = rest.thigh, .roll = 2.8};
    case 9:
      return {.tilt = rest.thigh, .roll = -2.8};
    case 8:
    case 10:
      return {.tilt = rest.calf};
    default:
      return {};
  }
}

// Relies on BONES listing a parent before its children, as all[parent] must already be in the body
// frame. ForearmL multiplies onto UpperArmL, which by then includes the spine and hips.
std::array<Transform, 11> joints(int posture) {
  std::array<Transform, 11> all;
  for (int bone = 0; bone < int(all.size()); ++bone) {
    all[bone] = pose_at(rest_position(posture, bone), rest_bend(posture, bone));
    if (const int parent = BONES[bone].parent; parent >= 0) all[bone] = all[parent] * all[bone];
  }
  return all;
}

// Scaling comes first, so the centre stays in metres. The top of the Head piece, 0.5 in unit size,
// lands at 0.5 * 0.211 + 0.058 = 0.1635 m above its bone.
Transform piece_transform(const Piece& piece) {
  return at(piece.center) * scaled(piece.size);
}

// ---- Bodies

namespace {

// Corners of a piece must form one unbroken run in the shared list, so `first` is taken before the
// loop and pieces are placed one after another.
void place(Body& body, std::size_t index, const Model& geometry, const Transform& frame) {
  Body::Piece& piece = body.pieces[index];
  piece = {.geometry = &geometry, .frame = frame, .first = int(body.points.size())};
  for (const Vec3& point : geometry.points) {
    body.points.push_back(frame * point);
    piece.bounds.add(body.points.back());
  }
  body.bounds.add(piece.bounds);
}

Body rest_body(int posture) {
  Body body;
  const std::array<Transform, 11> frames = joints(posture);
  for (std::size_t i = 0; i < PIECES.size(); ++i)
    place(body, i, model(PIECES[i].profile), frames[PIECES[i].bone] * piece_transform(PIECES[i]));
  return body;
}

}  // namespace

// The four bodies are built together on the first call; `posture` must be 0 to 3.
const Body& neutral(int posture) {
  static const std::array<Body, 4> bodies{rest_body(0), rest_body(1), rest_body(2), rest_body(3)};
  return bodies[posture];
}

// Reuses the rest frames, so no joint is computed again. Bounds are gathered from the new corners,
// because turning the old boxes would give looser ones.
Body body(int posture, const Transform& frame) {
  const Body& rest = neutral(posture);
  Body placed;
  placed.points.reserve(rest.points.size());
  for (std::size_t i = 0; i < rest.pieces.size(); ++i)
    place(placed, i, *rest.pieces[i].geometry, frame * rest.pieces[i].frame);
  return placed;
}

// A shift changes neither orientation nor size, so adding `way` is enough. Frames, corners and
// both levels of bounds must move together, since the contact tests combine them.
Body moved(Body body, const Vec3& way) {
  const auto move = [&](Box& box) { box = {box.low + way, box.high + way}; };
  for (Body::Piece& piece : body.pieces) {
    piece.frame.origin += way;
    move(piece.bounds);
  }
  for (Vec3& point : body.points) point += way;
  move(body.bounds);
  return body;
}

std::vector<Vec3> samples(const Body& body, const Body::Piece& piece, bool edges) {
  const std::span<const Vec3> corners = body.corners(piece);
  std::vector<Vec3> all(corners.begin(), corners.end());
  if (!edges) return all;
  // Edges number corners within their piece, hence the lookup in `corners` and not in body.points.
  // A piece of five rings yields 40 points, or 112 with edges.
  for (const auto& [a, b] : piece.geometry->edges) all.push_back((corners[a] + corners[b]) * 0.5);
  return all;
}

// ---- Contacts

namespace {

// A convex solid in space: a piece of a body, or a box.
struct Solid {
  // These members borrow their data, so a Solid must not outlive the body or local arrays it was
  // made from. The points are already in the common space, unlike the planes.
  std::span<const Vec3> points;
  std::span<const std::pair<int, int>> edges;
  std::span<const Plane> planes;  // in its own space
  const Transform& frame;         // from there
  const Box& bounds;
};

// Boxes that merely touch, or overlap by too little on a single axis, are turned away.
bool close(const Box& a, const Box& b) {
  const Vec3 common = glm::min(a.high, b.high) - glm::max(a.low, b.low);
  return common.x > OVERLAP_MARGIN && common.y > OVERLAP_MARGIN && common.z > OVERLAP_MARGIN;
}

// Where the way from `start` to `end` comes in through a face.
std::optional<Vec3> entry(std::span<const Plane> planes, const Vec3& start, const Vec3& end) {
  constexpr double SHORT = 1e-5, LEVEL = 1e-5;
  const double reach = length(end - start);
  // Dividing by a length near zero would give no usable direction.
  if (reach < SHORT) return {};
  const Vec3 way = (end - start) / reach;
  // The stretch of the line that is inside all planes seen so far. Faces passed inward raise
  // `lower`, faces passed outward cut `upper`: going from x = -3 to 3 through a slab from -1 to 1
  // gives 2 and 4, so the entry is at x = -1.
  double lower = -INF, upper = INF;
  for (const Plane& plane : planes) {
    const double distance = plane.distance(start), approach = dot(plane.normal, way);
    // A line parallel to a face is either wholly outside it, which settles the answer, or not
    // limited by it.
    if (std::abs(approach) <= LEVEL) {
      if (distance > 0) return {};
      continue;
    }
    const double travel = -distance / approach;
    if (approach > 0) upper = std::min(upper, travel);
    if (approach < 0) lower = std::max(lower, travel);
    if (lower >= upper) return {};
  }
  // A start that is already inside gives a negative `lower` and no result; crossing() has tested
  // the corners before it asks about edges.
  if (lower < 0 || lower > reach) return {};
  return start + way * lower;
}

// A point of `source`, by a corner or an edge, inside `target` and a little below its surface.
std::optional<Vec3> crossing(const Solid& source, const Solid& target) {
  // Fits five rings: 32 side faces, two caps and 40 corners. A profile with more rings needs both
  // limits raised.
  constexpr std::size_t MOST_PLANES = 34, MOST_POINTS = 40;
  const Transform into = target.frame.inverse();

  std::array<Plane, MOST_PLANES> shrunk;
  const Basis to_normals = glm::transpose(into.basis);
  for (std::size_t i = 0; i < target.planes.size(); ++i) {
    shrunk[i] = target.planes[i];
    // Moves each face inward by half the margin, converted from metres to the target's own units.
    // If the target is scaled by 0.2 along a face's normal, the length is 5 and d shrinks by 0.009
    // * 5 = 0.045, which is 0.009 m in space.
    shrunk[i].d -= OVERLAP_MARGIN / 2 * length(to_normals * shrunk[i].normal);
  }
  const auto planes = std::span(shrunk).first(target.planes.size());

  std::array<Vec3, MOST_POINTS> points;
  for (std::size_t i = 0; i < source.points.size(); ++i) {
    // Unless a corner ends the search here, the loop leaves every corner converted, which the
    // edges below need.
    points[i] = into * source.points[i];
    if (inside(planes, points[i])) return source.points[i];
  }
  // An edge can run through the target with both ends outside. entry() answers in the target's
  // space, so the point is carried back.
  for (const auto& [a, b] : source.edges)
    if (const std::optional<Vec3> point = entry(planes, points[a], points[b])) return target.frame * *point;
  return {};
}

// Both directions are needed: a thin solid may pierce a broad face while no corner or edge of the
// broad one enters the thin one.
std::optional<Vec3> meeting(const Solid& a, const Solid& b) {
  if (!close(a.bounds, b.bounds)) return {};
  const std::optional<Vec3> point = crossing(a, b);
  return point ? point : crossing(b, a);
}

Solid solid(const Body& body, const Body::Piece& piece) {
  return {body.corners(piece), piece.geometry->edges, piece.geometry->planes, piece.frame, piece.bounds};
}

}  // namespace

// Gives the first meeting in piece order, which need not be the deepest.
std::optional<Vec3> contact(const Body& body, const Body& other) {
  if (!close(body.bounds, other.bounds)) return {};
  for (const Body::Piece& mine : body.pieces) {
    // One test against the whole other body can spare sixteen against its pieces.
    if (!close(mine.bounds, other.bounds)) continue;
    for (const Body::Piece& theirs : other.pieces)
      if (const std::optional<Vec3> point = meeting(solid(body, mine), solid(other, theirs))) return point;
  }
  return {};
}

std::optional<Vec3> box_contact(const Body& body, const Box& box, const Transform& pose) {
  // An upright box around the posed one, good for the quick rejection only; the exact test uses
  // the planes.
  const Box bounds = transformed(box, pose);
  if (!close(body.bounds, bounds)) return {};

  // As Box::corners() numbers them.
  static constexpr std::array<std::pair<int, int>, 12> EDGES{
      {{0, 1}, {0, 2}, {0, 4}, {1, 3}, {1, 5}, {2, 3}, {2, 6}, {3, 7}, {4, 5}, {4, 6}, {5, 7}, {6, 7}}};
  std::array<Vec3, 8> corners = box.corners();
  for (Vec3& corner : corners) corner = pose * corner;
  // Kept in the box's own space, with `pose` as the link to the body's. The low sides are negated
  // to fit the form normal · p <= d: x >= low.x becomes -x <= -low.x.
  const std::array<Plane, 6> planes{{{RIGHT, box.high.x},
                                     {-RIGHT, -box.low.x},
                                     {UP, box.high.y},
                                     {-UP, -box.low.y},
                                     {BACK, box.high.z},
                                     {FORWARD, -box.low.z}}};
  const Solid block{corners, EDGES, planes, pose, bounds};
  for (const Body::Piece& piece : body.pieces)
    if (const std::optional<Vec3> point = meeting(solid(body, piece), block)) return point;
  return {};
}

}  // namespace tess::Anatomy
