/*
 * Models a crew member as one upright mesh for each pairing of headgear and controls, and bends it
 * into a pose vertex by vertex. A Sculptor adds lofts, tubes and pads, and notes for each vertex
 * its joint, its share of the bend, its paint slot and its shade. sculpture() keeps those meshes,
 * frames_of() works out where bones and controls stand, and skin() joins the two into a coloured
 * surface. seated() and seat() keep finished meshes for the postures at rest.
 */
#include "vehicle/model/inside/figure_art.hpp"

#include <functional>
#include <map>
#include <mutex>

#include "engine/render/shapes.hpp"

namespace tess::FigureArt {

namespace {

// The slots up to METAL index the rows of PAINTS, while EYES and IRON have fixed colours. IRON has
// to stay last, because it sizes the array of paints in skin().
enum Slot { JACKET, TROUSERS, LEATHER, SKIN, HELMET, METAL, EYES, IRON };

// ---- The frames that a skin hangs on: all bones, then what stands beside the body

enum Joint {
  // The bones must keep the order of Anatomy::BONES, since frames_of() copies the joints straight
  // over them and skin() looks up parents by the same index.
  HIPS,
  SPINE,
  HEAD,
  UPPER_ARM_L,
  FOREARM_L,
  UPPER_ARM_R,
  FOREARM_R,
  THIGH_L,
  CALF_L,
  THIGH_R,
  CALF_R,
  HANDLE_L,
  HANDLE_R,
  PIVOT_L,  // of levers, on the floor
  PIVOT_R,
  MOUNT,  // of a yoke
  JOINTS
};

// The body is modelled upright with its arms down: there every bone stands at the sum of offsets.
// Handles are modelled beside it, with the grip at their joint and the shaft downward.
const std::array<Vec3, JOINTS>& upright() {
  // Worked out once. Each bone adds its offset to its parent's sum, so a parent must come before
  // its children in BONES.
  static const auto places = [] {
    std::array<Vec3, JOINTS> all{};
    for (int bone = 0; bone < std::ssize(Anatomy::BONES); ++bone) {
      const Anatomy::Bone& one = Anatomy::BONES[bone];
      all[bone] = one.offset + (one.parent < 0 ? Vec3(0.0) : all[one.parent]);
    }
    for (const double side : {-1, 1}) {
      // The grips stand 0.4 to either side at the height of the hips, with the pivots 0.6 below
      // them. MOUNT is not set here and keeps the origin, round which the yoke is modelled.
      const Vec3 grip{side * 0.4, 0, 0};
      all[side < 0 ? HANDLE_L : HANDLE_R] = grip;
      all[side < 0 ? PIVOT_L : PIVOT_R] = grip - UP * 0.6;
    }
    return all;
  }();
  return places;
}

// ---- Modelling

// A vertex turns with a share of its joint's bend, so that cloth folds round it.
struct Hold {
  int joint = HIPS;
  double share = 1;  // 0: as the bone above
};

// Positions, normals, holds, slots and shades run in parallel, one entry per vertex. `indices` has
// three entries per triangle, and `reduced` holds coarser index lists over the same vertices.
struct Sculpture {
  std::vector<Vec3> positions, normals;
  std::vector<Hold> holds;
  std::vector<std::uint8_t> slots;
  std::vector<float> shades;
  std::vector<std::uint32_t> indices;
  std::vector<MeshSurface::Reduced> reduced;
};

using Holder = std::function<Hold(const Vec3&)>;
// For hard parts and whatever must not bend: the vertex takes the full turn of its joint.
Holder rigid(int joint) {
  return [=](const Vec3&) { return Hold{joint, 1}; };
}

// Cloth between two bones follows the lower one the more, the farther it is below the joint.
Holder limb(int upper, int lower, double soft) {
  return [=](const Vec3& at) {
    // The height halfway between the joints decides which bone a vertex hangs on. Share 1 of the
    // upper bone and share 0 of the lower one give the same turn, so the cloth does not tear at
    // that line.
    const double shoulder = upright()[upper].y, elbow = upright()[lower].y;
    if (at.y > 0.5 * (shoulder + elbow))
      return Hold{upper, smoothstep(shoulder + 0.6 * soft, shoulder - soft, at.y)};
    // With `soft` at 0.062, a vertex 0.062 above the elbow has share 0, one level with it 0.5, and
    // one 0.062 below it 1.
    return Hold{lower, smoothstep(elbow + soft, elbow - soft, at.y)};
  };
}

// A cross-section: half its width, and how far it reaches ahead and behind of its middle.
struct Ring {
  double y = 0, half = 0, ahead = 0, behind = 0;
  double z = 0;
  // A factor on the slot's paint. It may exceed 1 to brighten; skin() stops each channel at 1.
  double shade = 1;
  double inward = 0;  // m towards the middle of the body
};

// Adds shape after shape to the same arrays. finish() works out the normals and moves the result
// away, so one Sculptor makes one Sculpture.
class Sculptor {
 public:
  // How a shape is painted and held. `hold` is called for each vertex as it is added, so it must
  // be set.
  struct Cloth {
    Slot slot = JACKET;
    Holder hold;
    double x = 0;  // of its middle
    int sides = 12;
    double square = 0;  // 0 round … 1 a box
    double folds = 0;   // share of the width
  };

  // From the bottom up or from the top down; closed at both ends.
  void loft(std::span<const Ring> rings, const Cloth& cloth) {
    // Earlier shapes may fill the arrays already, so this shape's indices count from here.
    const auto first = std::uint32_t(made_.positions.size());
    // Only the first and last ring decide the direction, and with it the winding. Rings between
    // may turn back, as the collar does when it goes from 0.549 down to 0.54.
    const bool upward = rings.back().y > rings.front().y;
    const int sides = cloth.sides;
    for (std::size_t r = 0; r < rings.size(); ++r) {
      const Ring& ring = rings[r];
      for (int i = 0; i < sides; ++i) {
        // The half step keeps corners off the axes: with 8 sides they lie at 22.5, 67.5 degrees
        // and so on, which gives a pad flat faces to the front, the back and the sides.
        const double turn = TAU * (i + 0.5) / sides, c = std::cos(turn), s = std::sin(turn);
        // A power below 1 pushes the points outward into a box. At `square` 1 it is 0.28, so the
        // 0.71 of a corner at 45 degrees becomes about 0.91; at 0 the ring stays round.
        const double power = 1 - 0.72 * cloth.square;
        const double across = sign(c) * std::pow(std::abs(c), power),
                     along = sign(s) * std::pow(std::abs(s), power);
        // Two waves that shift from ring to ring give uneven creases which come out the same each
        // time. cloth.x is part of the phase, so the left and right limbs differ. With `folds`
        // 0.035 a width changes by at most 3.5 %.
        const double fold = 1 + cloth.folds * std::sin(3.7 * turn + 2.3 * double(r) + 9 * cloth.x) *
                                    std::cos(1.9 * turn - 1.3 * double(r));
        // `ahead` goes towards −z, where he faces, and `behind` towards +z. `inward` is taken off
        // on whichever side the limb stands.
        add({cloth.x - sign(cloth.x) * ring.inward + ring.half * across * fold, ring.y,
             ring.z + (along < 0 ? ring.ahead : ring.behind) * along * fold},
            cloth, ring.shade);
      }
    }
    const auto at = [&](std::size_t r, int i) {
      return first + std::uint32_t(r) * sides + std::uint32_t(i % sides);
    };
    for (std::size_t r = 0; r + 1 < rings.size(); ++r) {
      for (int i = 0; i < sides; ++i) {
        face(at(r, i), at(r, i + 1), at(r + 1, i), upward);
        face(at(r, i + 1), at(r + 1, i + 1), at(r + 1, i), upward);
      }
    }
    // A fan from the first corner closes each end. The two fans wind opposite ways, so that one
    // faces down and the other up.
    for (const std::size_t end : {std::size_t(0), rings.size() - 1})
      for (int i = 1; i + 1 < sides; ++i) face(at(end, 0), at(end, i + 1), at(end, i), upward == (end == 0));
  }

  // A bent tube; `thick`: its radius.
  void tube(std::span<const Vec3> way, double thick, const Cloth& cloth, double shade = 1) {
    const auto first = std::uint32_t(made_.positions.size());
    const int sides = cloth.sides;
    Vec3 side{0.0};
    for (std::size_t p = 0; p < way.size(); ++p) {
      // The direction at a point runs from the one before to the one after, and at an end along
      // the only piece there is. Those two points must not coincide, or there is no direction to
      // normalise.
      const Vec3 along = normalized(way[std::min(p + 1, way.size() - 1)] - way[p == 0 ? 0 : p - 1]);
      // Each ring takes over the side of the last one, slid into its own plane, so the tube does
      // not twist along a bend. The first ring starts from UP, or from RIGHT if the tube is nearly
      // upright, where almost nothing of UP would be left after sliding.
      const Vec3 hint = p == 0 ? (std::abs(along.y) < 0.9 ? UP : RIGHT) : side;
      side = normalized(slide(hint, along));
      const Vec3 other = cross(along, side);
      // The first and last ring are narrower, which rounds off the ends a little.
      const double round = p == 0 || p + 1 == way.size() ? 0.7 * thick : thick;
      for (int i = 0; i < sides; ++i) {
        const double turn = TAU * i / sides;
        add(way[p] + (side * std::cos(turn) + other * std::sin(turn)) * round, cloth, shade);
      }
    }
    const auto at = [&](std::size_t p, int i) {
      return first + std::uint32_t(p) * sides + std::uint32_t(i % sides);
    };
    for (std::size_t p = 0; p + 1 < way.size(); ++p) {
      for (int i = 0; i < sides; ++i) {
        face(at(p, i), at(p + 1, i), at(p, i + 1), true);
        face(at(p, i + 1), at(p + 1, i), at(p + 1, i + 1), true);
      }
    }
    for (int i = 1; i + 1 < sides; ++i) {
      face(at(0, 0), at(0, i), at(0, i + 1), true);
      face(at(way.size() - 1, 0), at(way.size() - 1, i + 1), at(way.size() - 1, i), true);
    }
  }

  // A cushioned block.
  void pad(const Vec3& center, const Vec3& size, Cloth cloth, double shade = 1) {
    // `cloth` is a copy: its `x` and `sides` are overwritten here whatever the caller gave.
    cloth.x = center.x;
    cloth.sides = 8;
    // 0 counts as not given, so a rounder pad needs a small value, such as the 0.2 of the eyes.
    if (cloth.square == 0) cloth.square = 0.7;
    const double h = size.y / 2, w = size.x / 2, d = size.z / 2;
    const auto ring = [&](double up, double share) {
      return Ring{center.y + up * h, w * share, d * share, d * share, center.z, shade};
    };
    // The full size holds over the middle 60 % of the height; the top and bottom faces shrink to
    // 0.78 of it, which gives the soft edge.
    loft(std::array{ring(-1, 0.78), ring(-0.6, 1), ring(0.6, 1), ring(1, 0.78)}, cloth);
  }

  // Moves and shades what has been added since `from`.
  void shape(std::size_t from, const std::function<void(Vec3& at, float& shade)>& hand) {
    // The holds were chosen when the vertices were added and do not change with a move. Normals
    // come later, in finish(), so they fit the moved shape.
    for (std::size_t i = from; i < made_.positions.size(); ++i) hand(made_.positions[i], made_.shades[i]);
  }
  std::size_t size() const { return made_.positions.size(); }

  Sculpture finish() {
    made_.normals.assign(made_.positions.size(), Vec3(0.0));
    for (std::size_t i = 0; i + 2 < made_.indices.size(); i += 3) {
      const std::uint32_t a = made_.indices[i], b = made_.indices[i + 1], c = made_.indices[i + 2];
      // With this order of the product, a face that points outward has its corners clockwise as
      // seen from outside. add_face(), loft() and tube() all rely on finish() for this, so winding
      // and normals must change together.
      const Vec3 normal =
          cross(made_.positions[c] - made_.positions[a], made_.positions[b] - made_.positions[a]);
      // The product is not normalised, so a large face weighs more in the normal of its corners
      // than a small one.
      for (const std::uint32_t corner : {a, b, c}) made_.normals[corner] += normal;
    }
    // A vertex whose faces cancel out or have no area has no direction of its own and takes UP.
    for (Vec3& normal : made_.normals) normal = length(normal) > 0 ? normalized(normal) : UP;
    return std::move(made_);
  }

 private:
  void add(const Vec3& at, const Cloth& cloth, double shade) {
    made_.positions.push_back(at);
    made_.holds.push_back(cloth.hold(at));
    made_.slots.push_back(std::uint8_t(cloth.slot));
    made_.shades.push_back(float(shade));
  }
  void face(std::uint32_t a, std::uint32_t b, std::uint32_t c, bool as_is) {
    if (!as_is) std::swap(b, c);
    made_.indices.insert(made_.indices.end(), {a, b, c});
  }

  Sculpture made_;
};

using Cloth = Sculptor::Cloth;

// ---- The body, upright: hips at the origin, facing −z

void add_trunk(Sculptor& form) {
  // Up to 0.03 the trunk stays with the bone above the spine, from 0.2 on it turns fully with the
  // spine, and at 0.115 it is halfway.
  const Holder waist = [](const Vec3& at) { return Hold{SPINE, smoothstep(0.03, 0.2, at.y)}; };
  // The seat of the trousers, then the jacket over it, drawn in by the belt.
  form.loft(std::array<Ring, 6>{{{-0.098, 0.05, 0.05, 0.07, 0.01, 0.5},
                                 {-0.07, 0.11, 0.078, 0.096, 0.01, 0.62},
                                 {-0.02, 0.156, 0.098, 0.112, 0.01, 0.86},
                                 {0.04, 0.154, 0.098, 0.108, 0.008},
                                 {0.09, 0.142, 0.093, 0.1, 0.006, 0.85},
                                 {0.12, 0.128, 0.085, 0.09, 0.005, 0.7}}},
            {.slot = TROUSERS, .hold = waist, .sides = 16, .square = 0.12, .folds = 0.02});
  // The jacket starts at 0.072, below the trousers' upper edge at 0.12, and is wider there, so
  // that edge is hidden inside it.
  form.loft(std::array<Ring, 13>{{{0.072, 0.152, 0.103, 0.11, 0.004, 0.72},
                                  {0.088, 0.155, 0.106, 0.113, 0.004, 0.95},
                                  {0.125, 0.147, 0.101, 0.107, 0.004},
                                  {0.152, 0.136, 0.097, 0.1, 0.002, 0.8},
                                  {0.185, 0.146, 0.104, 0.103, 0.003},
                                  {0.25, 0.156, 0.112, 0.106, 0.004},
                                  {0.32, 0.169, 0.116, 0.111, 0.006},
                                  {0.38, 0.178, 0.112, 0.113, 0.007},
                                  {0.425, 0.182, 0.1, 0.108, 0.01},
                                  {0.458, 0.172, 0.086, 0.098, 0.013},
                                  {0.485, 0.142, 0.073, 0.086, 0.014},
                                  {0.508, 0.1, 0.062, 0.073, 0.013, 0.95},
                                  {0.525, 0.066, 0.052, 0.06, 0.01, 0.6}}},
            {.slot = JACKET, .hold = waist, .sides = 20, .square = 0.16, .folds = 0.018});

  const Holder chest = rigid(SPINE);
  // The belt is held by the same rule as the cloth beneath it, so that both bend alike; the buckle
  // and the pockets are stiff and go with the chest.
  form.loft(std::array<Ring, 4>{{{0.136, 0.138, 0.1, 0.103, 0.002},
                                 {0.14, 0.145, 0.107, 0.109, 0.002},
                                 {0.17, 0.145, 0.107, 0.109, 0.002},
                                 {0.174, 0.138, 0.1, 0.103, 0.002}}},
            {.slot = LEATHER, .hold = waist, .sides = 16, .square = 0.14});
  form.pad({0, 0.156, -0.107}, {0.05, 0.034, 0.014}, {.slot = METAL, .hold = chest});
  form.tube(std::array<Vec3, 6>{{{0, 0.18, -0.094},
                                 {0, 0.25, -0.101},
                                 {0, 0.32, -0.103},
                                 {0, 0.38, -0.098},
                                 {0, 0.43, -0.084},
                                 {0, 0.475, -0.064}}},
            0.0125, {.slot = JACKET, .hold = chest, .sides = 6}, 0.92);  // over the buttons
  // −1 is his left, since he faces −z.
  for (const double side : {-1, 1}) {
    form.pad({side * 0.087, 0.345, -0.106}, {0.086, 0.082, 0.022}, {.slot = JACKET, .hold = chest}, 0.94);
    form.pad({side * 0.087, 0.384, -0.109}, {0.092, 0.024, 0.023}, {.slot = JACKET, .hold = chest}, 1.06);
    form.pad({side * 0.087, 0.378, -0.1205}, {0.012, 0.012, 0.006}, {.slot = METAL, .hold = chest});
    // Shoulder straps and the points of the collar.
    const std::array<Vec3, 3> strap{
        {{side * 0.085, 0.508, 0.01}, {side * 0.13, 0.489, 0.008}, {side * 0.174, 0.457, 0.006}}};
    form.tube(strap, 0.014, {.slot = TROUSERS, .hold = chest, .sides = 6});
    form.pad({side * 0.04, 0.492, -0.064}, {0.034, 0.04, 0.014},
             {.slot = METAL, .hold = chest, .square = 0.5});
  }
  // The last ring is lower and narrower than the one before, which turns the collar's edge inward.
  form.loft(std::array<Ring, 5>{{{0.49, 0.082, 0.066, 0.075, 0.01, 0.8},
                                 {0.51, 0.076, 0.065, 0.073, 0.008},
                                 {0.535, 0.069, 0.06, 0.067, 0.006},
                                 {0.549, 0.064, 0.054, 0.063, 0.005, 1.05},
                                 {0.54, 0.056, 0.046, 0.056, 0.005, 0.6}}},
            {.slot = TROUSERS, .hold = chest, .sides = 14});
  // The neck twists between chest and head: at 0.52 it does not follow the head yet, at 0.59 it
  // does so fully. Its lower end stays inside the collar.
  form.loft(std::array<Ring, 3>{{{0.5, 0.05, 0.048, 0.052, 0.004, 0.62},
                                 {0.545, 0.048, 0.046, 0.052, 0.004, 0.72},
                                 {0.59, 0.05, 0.046, 0.056, 0.006, 0.8}}},
            {.slot = SKIN, .hold = [](const Vec3& at) {
               return Hold{HEAD, smoothstep(0.52, 0.59, at.y)};
             }});
}

void add_arm(Sculptor& form, double side) {
  const int upper = side < 0 ? UPPER_ARM_L : UPPER_ARM_R, lower = side < 0 ? FOREARM_L : FOREARM_R;
  const double x = side * 0.185;
  // The top of the sleeve is drawn in by 0.034, so its middle lies at 0.185 − 0.034 = 0.151,
  // inside the jacket's half width of about 0.172 there, and the closed end does not show. Further
  // down, narrow dark rings between wider ones make the creases.
  form.loft(std::array<Ring, 17>{{{0.459, 0.012, 0.014, 0.014, 0.004, 1, 0.034},
                                  {0.456, 0.03, 0.032, 0.034, 0.004, 1, 0.03},
                                  {0.447, 0.045, 0.048, 0.051, 0.003, 1, 0.022},
                                  {0.435, 0.055, 0.058, 0.061, 0.002, 1, 0.011},
                                  {0.41, 0.06, 0.063, 0.065, 0.002, 1, 0.003},
                                  {0.36, 0.059, 0.064, 0.065},
                                  {0.29, 0.056, 0.061, 0.062},
                                  {0.22, 0.053, 0.057, 0.058},
                                  {0.185, 0.055, 0.059, 0.058, 0, 1.03},
                                  {0.165, 0.049, 0.053, 0.053, 0, 0.86},
                                  {0.145, 0.053, 0.056, 0.056, 0, 1.02},
                                  {0.122, 0.048, 0.051, 0.052, 0, 0.88},
                                  {0.09, 0.049, 0.053, 0.053},
                                  {0.03, 0.044, 0.048, 0.049},
                                  {-0.02, 0.039, 0.042, 0.042},
                                  {-0.028, 0.043, 0.046, 0.046, 0, 1.06},
                                  {-0.052, 0.042, 0.045, 0.045, 0, 0.95}}},
            {.slot = JACKET, .hold = limb(upper, lower, 0.062), .x = x, .sides = 12, .folds = 0.035});

  // A gloved hand, closed round what lies along z; the palm faces the body.
  const Holder hand = rigid(lower);
  // Towards the body: +1 for the left hand, −1 for the right. Fingers and thumb curl that way.
  const double in = -side;
  const Cloth glove{.slot = LEATHER, .hold = hand, .x = x, .sides = 6};
  form.loft(std::array<Ring, 5>{{{-0.035, 0.03, 0.033, 0.033, 0, 0.9},
                                 {-0.06, 0.028, 0.031, 0.031},
                                 {-0.078, 0.021, 0.037, 0.036},
                                 {-0.105, 0.018, 0.041, 0.038},
                                 {-0.118, 0.013, 0.038, 0.035}}},
            {.slot = LEATHER, .hold = hand, .x = x, .sides = 10, .square = 0.3});
  // The four fingers lie side by side along z, from −0.03 to 0.0315, and the outer two are a tenth
  // shorter. Where they close must agree with grip(), which puts a held thing there.
  for (int finger = 0; finger < 4; ++finger) {
    const double z = -0.03 + 0.0205 * finger, long_one = finger == 1 || finger == 2 ? 1 : 0.9;
    const std::array<Vec3, 5> way{{{x, -0.108, z},
                                   {x + in * 0.006, -0.108 - 0.026 * long_one, z},
                                   {x + in * 0.026, -0.108 - 0.034 * long_one, z},
                                   {x + in * 0.043, -0.116, z},
                                   {x + in * 0.038, -0.1, z}}};
    // Lighter and darker fingers take turns, so that they can be told apart.
    form.tube(way, 0.0105, glove, finger % 2 ? 0.95 : 1.08);
  }
  const std::array<Vec3, 4> thumb{{{x + in * 0.004, -0.066, -0.032},
                                   {x + in * 0.022, -0.082, -0.043},
                                   {x + in * 0.038, -0.1, -0.038},
                                   {x + in * 0.046, -0.108, -0.022}}};
  form.tube(thumb, 0.0125, glove, 1.05);
}

void add_leg(Sculptor& form, double side) {
  const int upper = side < 0 ? THIGH_L : THIGH_R, lower = side < 0 ? CALF_L : CALF_R;
  const double x = side * 0.1;
  // The closed top reaches out to 0.1 + 0.05 = 0.15, just within the seat of the trousers, which
  // is about 0.154 wide there, so the joint between the two is covered.
  form.loft(std::array<Ring, 14>{{{0.03, 0.05, 0.06, 0.06, 0.008},
                                  {0.005, 0.08, 0.08, 0.083, 0.006, 1, 0.012},
                                  {-0.06, 0.088, 0.087, 0.09, 0.004, 1, 0.012},
                                  {-0.16, 0.08, 0.082, 0.084, 0.002, 1, 0.007},
                                  {-0.27, 0.067, 0.075, 0.075},
                                  {-0.35, 0.061, 0.07, 0.067, -0.002},
                                  {-0.385, 0.063, 0.072, 0.068, -0.002, 1.03},
                                  {-0.41, 0.057, 0.066, 0.061, -0.002, 0.87},
                                  {-0.435, 0.061, 0.07, 0.064, -0.002, 1.02},
                                  {-0.462, 0.056, 0.063, 0.061, 0, 0.88},
                                  {-0.51, 0.058, 0.063, 0.067, 0.002},
                                  {-0.57, 0.06, 0.064, 0.069, 0.002},
                                  {-0.595, 0.055, 0.06, 0.064, 0.002, 0.85},
                                  {-0.605, 0.042, 0.046, 0.05, 0.002, 0.6}}},
            {.slot = TROUSERS, .hold = limb(upper, lower, 0.075), .x = x, .sides = 12, .folds = 0.03});
  const Holder foot = rigid(lower);
  // The boot begins at −0.585, inside the trouser leg that ends at −0.605. Lower down `ahead`
  // grows to 0.16 while `behind` hardly changes, which makes the toe.
  form.loft(std::array<Ring, 10>{{{-0.585, 0.045, 0.049, 0.053, 0.003, 0.8},
                                  {-0.65, 0.045, 0.048, 0.053, 0.003},
                                  {-0.7, 0.04, 0.045, 0.048, 0.004, 0.94},
                                  {-0.725, 0.041, 0.055, 0.05, 0.004},
                                  {-0.75, 0.044, 0.082, 0.053, 0.003, 1.05},
                                  {-0.775, 0.048, 0.122, 0.056, 0.002, 1.05},
                                  {-0.797, 0.051, 0.15, 0.057},
                                  {-0.808, 0.051, 0.156, 0.056, 0, 0.9},
                                  {-0.81, 0.054, 0.16, 0.058, 0, 0.55},
                                  {-0.829, 0.053, 0.158, 0.057, 0, 0.5}}},
            {.slot = LEATHER, .hold = foot, .x = x, .sides = 12, .square = 0.15});
}

// 1 at the middle, about 0.37 one width away on either side and 0.02 at two, so features fade out
// without an edge.
double bump(double at, double middle, double width) {
  const double t = (at - middle) / width;
  return std::exp(-t * t);
}

void add_face(Sculptor& form) {
  const Holder head = rigid(HEAD);
  // Remembered so that shape() touches only the head and not the body made before it.
  const std::size_t from = form.size();
  // Rings about 0.01 apart and 26 sides give the vertices that the features below are pressed
  // into; with fewer, a bump a few millimetres high could fall between them.
  form.loft(std::array<Ring, 16>{{{0.53, 0.028, 0.042, 0.03, -0.028, 0.8},
                                  {0.541, 0.042, 0.058, 0.045, -0.026, 0.9},
                                  {0.555, 0.053, 0.067, 0.06, -0.02},
                                  {0.567, 0.059, 0.071, 0.07, -0.016},
                                  {0.577, 0.062, 0.073, 0.076, -0.014},
                                  {0.588, 0.065, 0.074, 0.082, -0.012},
                                  {0.598, 0.068, 0.075, 0.085, -0.011},
                                  {0.608, 0.07, 0.076, 0.088, -0.01},
                                  {0.618, 0.072, 0.077, 0.09, -0.009},
                                  {0.628, 0.073, 0.077, 0.091, -0.008},
                                  {0.638, 0.074, 0.078, 0.092, -0.007},
                                  {0.649, 0.075, 0.08, 0.093, -0.006},
                                  {0.66, 0.075, 0.08, 0.093, -0.005},
                                  {0.69, 0.074, 0.077, 0.09, -0.003},
                                  {0.715, 0.06, 0.062, 0.074, 0, 0.9},
                                  {0.73, 0.03, 0.032, 0.04, 0, 0.9}}},
            {.slot = SKIN, .hold = head, .sides = 26, .square = 0.08});
  form.shape(from, [](Vec3& at, float& shade) {
    // `front` is 0 behind z = −0.02 and 1 from −0.06 forward. The mirrored `x` lets one bump serve
    // both eyes, both brows or both cheeks.
    const double front = smoothstep(-0.02, -0.06, at.z), x = std::abs(at.x);
    // Away from the face nothing moves; only the hair is darkened. Its edge lies at 0.6 at the
    // back of the head and rises to 0.63 by z = 0.
    if (front == 0) {
      // Cropped hair.
      if (at.y > 0.6 + 0.03 * smoothstep(0.06, 0, at.z)) shade = 0.42f;
      return;
    }
    // The nose: full height at 0.606, just above its lower end, then thinning to a quarter at
    // 0.648. With 0.026 that is 0.026 at the tip and 0.0065 at the root.
    const double ridge = smoothstep(0.594, 0.606, at.y) * lerp(1, 0.25, smoothstep(0.606, 0.648, at.y));
    double out = 0.026 * ridge * bump(at.x, 0, 0.0115);
    out += 0.006 * bump(at.y, 0.579, 0.006) * bump(at.x, 0, 0.024);    // lips
    out += 0.006 * bump(at.y, 0.55, 0.01) * bump(at.x, 0, 0.022);      // chin
    out += 0.005 * bump(at.y, 0.653, 0.007) * bump(x, 0.03, 0.02);     // brow
    out -= 0.010 * bump(at.y, 0.638, 0.0085) * bump(x, 0.031, 0.014);  // eyes
    out += 0.004 * bump(at.y, 0.615, 0.012) * bump(x, 0.046, 0.014);   // cheeks
    // Outward is −z here. `front` lets the features run out towards the temples.
    at.z -= out * front;
    // The hollows of the eyes are darkened by up to 30 % as well as sunk, so they still read in
    // flat light.
    shade *= float(1 - 0.3 * front * bump(at.y, 0.638, 0.008) * bump(x, 0.031, 0.013));
    shade *= float(1 - 0.2 * front * bump(at.y, 0.578, 0.005) * bump(at.x, 0, 0.02));
    shade *= float(1 - 0.12 * smoothstep(0.59, 0.56, at.y) * front);  // beard
  });
  for (const double side : {-1, 1}) {
    form.pad({side * 0.0305, 0.638, -0.0745}, {0.022, 0.008, 0.012},
             {.slot = EYES, .hold = head, .square = 0.2}, 1);
    // The pupil is a smaller pad of the same slot, set 0.005 further ahead and darkened to 0.16.
    form.pad({side * 0.0305, 0.638, -0.0795}, {0.009, 0.008, 0.006},
             {.slot = EYES, .hold = head, .square = 0.2}, 0.16);
    form.pad({side * 0.031, 0.6545, -0.0865}, {0.034, 0.0075, 0.01},
             {.slot = LEATHER, .hold = head, .square = 0.4});
    form.pad({side * 0.077, 0.632, 0.004}, {0.016, 0.05, 0.03}, {.slot = SKIN, .hold = head, .square = 0.3},
             0.9);
  }
}

// ---- Headgear

std::array<Vec3, 7> over_the_head(double x, double reach, double height, double from) {
  std::array<Vec3, 7> way;
  for (int i = 0; i < 7; ++i) {
    // The arc runs from the brow over the crown to the neck, with `from` radians cut off at both
    // ends. For x = 0 in the padded helmet, `height` 0.104 brings its crown to 0.672 + 0.104 =
    // 0.776, just over the dome's 0.772.
    const double turn = from + (PI - 2 * from) * i / 6;
    way[i] = {x, 0.672 + std::sin(turn) * height, 0.004 - std::cos(turn) * reach};
  }
  return way;
}

void add_ear_cups(Sculptor& form, double height, Slot slot, double shade = 1) {
  for (const double side : {-1, 1})
    form.pad({side * 0.09, 0.636, 0.006}, {0.032, height, 0.068},
             {.slot = slot, .hold = rigid(HEAD), .square = 0.35}, shade);
}

void add_chin_strap(Sculptor& form) {
  const std::array<Vec3, 7> strap{{{-0.083, 0.61, 0},
                                   {-0.07, 0.565, -0.022},
                                   {-0.04, 0.534, -0.045},
                                   {0, 0.524, -0.055},
                                   {0.04, 0.534, -0.045},
                                   {0.07, 0.565, -0.022},
                                   {0.083, 0.61, 0}}};
  form.tube(strap, 0.006, {.slot = LEATHER, .hold = rigid(HEAD), .sides = 5});
}

void add_dome(Sculptor& form, double width, double top, double ribs, Slot slot) {
  const std::size_t from = form.size();
  const double w = width;
  // The upper rings stand at shares of the way from 0.715 to `top`, so a taller dome keeps its
  // curve. With `top` 0.772 the share 0.45 lies at about 0.741.
  form.loft(std::array<Ring, 8>{{{0.652, w * 0.95, w * 0.95, w * 1.0, 0.006, 0.7},
                                 {0.66, w, w, w * 1.05, 0.006},
                                 {0.69, w, w * 0.99, w * 1.05, 0.006},
                                 {0.715, w * 0.95, w * 0.94, w, 0.006},
                                 {lerp(0.715, top, 0.45), w * 0.82, w * 0.82, w * 0.87, 0.006},
                                 {lerp(0.715, top, 0.75), w * 0.6, w * 0.6, w * 0.65, 0.006},
                                 {lerp(0.715, top, 0.94), w * 0.34, w * 0.34, w * 0.36, 0.006},
                                 {top, w * 0.1, w * 0.1, w * 0.1, 0.006}}},
            {.slot = slot, .hold = rigid(HEAD), .sides = ribs > 0 ? 28 : 18});
  if (ribs == 0) return;
  // The ribs are a wave round the dome's axis, which stands at z = 0.006. A crest is 3.5 % wider
  // and takes shade 1.02, a groove 3.5 % narrower with 0.74. `ribs` has to be a whole number, or
  // the wave would break where the angle wraps round.
  form.shape(from, [&](Vec3& at, float& shade) {
    const double wave = std::cos(std::atan2(at.z - 0.006, at.x) * ribs);
    const double lift = 1 + 0.035 * wave;
    at.x *= lift;
    at.z = 0.006 + (at.z - 0.006) * lift;
    shade *= float(0.88 + 0.14 * wave);
  });
}

void add_headgear(Sculptor& form, Headgear kind) {
  const Holder head = rigid(HEAD);
  const Cloth helmet{.slot = HELMET, .hold = head, .sides = 7},
      leather{.slot = LEATHER, .hold = head, .sides = 6};
  switch (kind) {
    case Headgear::PADDED:  // cloth with stuffed rolls from the brow to the neck
      add_dome(form, 0.094, 0.772, 0, HELMET);
      // The middle roll is longer and higher than the outer two, because the dome is highest
      // there.
      for (const double x : {-0.046, 0.0, 0.046})
        form.tube(over_the_head(x, x == 0 ? 0.099 : 0.09, x == 0 ? 0.104 : 0.094, 0.1), 0.0135, helmet, 1.14);
      form.tube(std::array<Vec3, 7>{{{-0.094, 0.664, -0.01},
                                     {-0.075, 0.667, -0.06},
                                     {-0.04, 0.669, -0.089},
                                     {0, 0.67, -0.097},
                                     {0.04, 0.669, -0.089},
                                     {0.075, 0.667, -0.06},
                                     {0.094, 0.664, -0.01}}},
                0.012, helmet, 1.1);
      add_ear_cups(form, 0.088, HELMET, 0.92);
      form.pad({0, 0.615, 0.088}, {0.12, 0.085, 0.024}, {.slot = HELMET, .hold = head, .square = 0.4}, 0.9);
      add_chin_strap(form);
      break;
    case Headgear::SHELL:  // a hard shell over headphones, with a microphone before the mouth
      add_dome(form, 0.1, 0.785, 0, HELMET);
      form.tube(over_the_head(0, 0.104, 0.11, 0.2), 0.009, helmet, 0.85);
      add_ear_cups(form, 0.082, LEATHER, 1.2);
      form.tube(std::array<Vec3, 4>{{{-0.098, 0.62, -0.015},
                                     {-0.09, 0.59, -0.06},
                                     {-0.055, 0.577, -0.096},
                                     {-0.02, 0.576, -0.106}}},
                0.0045, leather);
      form.pad({-0.014, 0.576, -0.106}, {0.024, 0.018, 0.016},
               {.slot = LEATHER, .hold = head, .square = 0.3});
      add_chin_strap(form);
      break;
    case Headgear::CAP: {  // a folded field cap under headphones
      form.loft(std::array<Ring, 6>{{{0.658, 0.077, 0.083, 0.094, 0.001, 0.7},
                                     {0.664, 0.081, 0.088, 0.098, 0.001},
                                     {0.698, 0.08, 0.088, 0.099, 0.003},
                                     {0.7, 0.075, 0.086, 0.095, 0.003, 0.8},
                                     {0.738, 0.04, 0.083, 0.09, 0.003},
                                     {0.75, 0.012, 0.072, 0.08, 0.003, 0.9}}},
                {.slot = HELMET, .hold = head, .sides = 16});
      form.pad({0, 0.69, -0.088}, {0.018, 0.014, 0.008}, {.slot = METAL, .hold = head}, 1.5);
      std::array<Vec3, 9> band;
      // This band runs from ear to ear, across the arcs that over_the_head() gives. Its crown, at
      // 0.655 + 0.106 = 0.761, clears the top of the cap at 0.75.
      for (int i = 0; i < 9; ++i) {
        const double turn = PI * i / 8;
        band[i] = {-std::cos(turn) * 0.094, 0.655 + std::sin(turn) * 0.106, 0.012};
      }
      form.tube(band, 0.0065, leather, 1.2);
      add_ear_cups(form, 0.064, LEATHER, 1.25);
      break;
    }
    case Headgear::QUILTED:  // quilted all round, with goggles on the brow
      add_dome(form, 0.094, 0.772, 10, HELMET);
      for (const double side : {-1, 1})
        form.pad({side * 0.086, 0.62, 0.01}, {0.022, 0.1, 0.075},
                 {.slot = HELMET, .hold = head, .square = 0.4}, 0.92);
      form.pad({0, 0.61, 0.088}, {0.13, 0.1, 0.016}, {.slot = HELMET, .hold = head, .square = 0.4}, 0.9);
      for (const double side : {-1, 1}) {
        form.pad({side * 0.034, 0.697, -0.1}, {0.056, 0.036, 0.02},
                 {.slot = LEATHER, .hold = head, .square = 0.3});
        // The glass shares the slot of the eyes and is darkened to 0.55; it stands a little ahead
        // of its frame.
        form.pad({side * 0.034, 0.697, -0.108}, {0.042, 0.025, 0.012},
                 {.slot = EYES, .hold = head, .square = 0.3}, 0.55);
      }
      add_chin_strap(form);
      break;
  }
}

// ---- What they hold

void add_controls(Sculptor& form, Controls kind) {
  if (kind == Controls::NONE) return;
  for (const auto& [handle, pivot] : {std::pair(HANDLE_L, PIVOT_L), std::pair(HANDLE_R, PIVOT_R)}) {
    const Vec3 grip = upright()[handle];
    const auto along = [&](double y) { return grip + UP * y; };
    // For a yoke, the shaft is a short stub below the hand.
    Vec3 foot = along(-0.075);
    Holder shaft = rigid(handle);
    if (kind == Controls::LEVERS) {  // it reaches from the floor to the hand, wherever that is
      foot = upright()[pivot];
      // The tube has vertices only at its two ends. Those below half of the foot's −0.6 go with
      // the pivot and the others with the handle, so the lever stretches between floor and hand
      // without either end coming loose.
      shaft = [=](const Vec3& at) { return Hold{at.y < foot.y / 2 ? pivot : handle, 1}; };
      form.pad(foot + UP * 0.04, {0.045, 0.08, 0.1}, {.slot = IRON, .hold = rigid(pivot)}, 0.85);
    }
    form.tube(std::array{foot, along(0.05)}, 0.0085, {.slot = IRON, .hold = shaft, .sides = 7});
    form.tube(std::array{along(-0.05), along(-0.045), along(0.05), along(0.058)}, 0.0145,
              {.slot = LEATHER, .hold = rigid(handle), .sides = 8}, 0.8);
  }
  if (kind == Controls::LEVERS) return;
  const Cloth iron{.slot = IRON, .hold = rigid(MOUNT), .sides = 8};
  // The crossbar hangs just under the stubs, which end at −0.075. It follows MOUNT, while each
  // grip follows its own hand.
  form.tube(std::array<Vec3, 2>{{{-0.2, -0.08, 0}, {0.2, -0.08, 0}}}, 0.011, iron);
  form.pad({0, -0.09, -0.025}, {0.11, 0.07, 0.06}, iron, 0.9);
}

// Whoever wants one that a worker is modelling waits for it.
const Sculpture& sculpture(Headgear headgear, Controls controls) {
  static std::mutex guard;
  static std::map<std::pair<Headgear, Controls>, Sculpture> known;
  const std::lock_guard lock(guard);
  // The entry exists, empty, before it is modelled, but the lock is held until it is filled, so no
  // one else gets to see it unfinished. A std::map does not move its entries when others are
  // added, so the returned reference stays valid.
  const auto [made, fresh] = known.try_emplace({headgear, controls});
  if (!fresh) return made->second;
  Sculptor form;
  add_trunk(form);
  for (const double side : {-1, 1}) {
    add_arm(form, side);
    add_leg(form, side);
  }
  add_face(form);
  add_headgear(form, headgear);
  add_controls(form, controls);
  Sculpture& body = made->second = form.finish();
  MeshSurface whole{.positions = body.positions, .normals = body.normals, .indices = body.indices};
  // Without new vertices the coarser levels index the very array that skin() fills, so one
  // reduction serves every pose.
  make_reduced(whole, {.new_vertices = false});
  body.reduced = std::move(whole.reduced);
  return body;
}

// ---- Posing

// Where a closed hand holds something, in the frame of its forearm.
Vec3 grip(double side) {
  // The x is towards the body on either side: +0.024 for the left hand, −0.024 for the right.
  return {-side * 0.024, -0.256, 0};
}

using Frames = std::array<Transform, JOINTS>;

// `holding`: the controls follow the hands; otherwise they stay where those are at rest.
Frames frames_of(const Anatomy::Joints& joints, int posture, Controls controls, bool holding) {
  Frames frames;
  std::ranges::copy(joints, frames.begin());
  // No vertex hangs on the other frames when there are no controls, so they are left alone.
  if (controls == Controls::NONE) return frames;
  const Anatomy::Joints rest = Anatomy::joints(posture);
  const Anatomy::Joints& hands = holding ? joints : rest;
  const auto middle = [](const Anatomy::Joints& of) {
    return (of[FOREARM_L] * grip(-1) + of[FOREARM_R] * grip(1)) / 2.0;
  };
  // Taken from the rest posture even while the controls follow the hands, because the feet of the
  // shafts below must stay where they are when a hand moves.
  const Vec3 mount = middle(rest);
  for (const int side : {0, 1}) {
    const double x = side ? 0.2 : -0.2;
    const Vec3 held = hands[side ? FOREARM_R : FOREARM_L] * grip(side ? 1 : -1);
    // The grips of a yoke lean as though their shafts met the column 0.3 below its mount; levers
    // replace this point with their pivot on the floor.
    Vec3 foot = mount + Vec3(x, -0.3, 0);
    if (controls == Controls::LEVERS) {
      // The floor is the lowest point of the posture's neutral bounds, and the pivot lies 0.06
      // ahead of the hands at rest.
      foot = {x, Anatomy::neutral(posture).bounds.low.y, mount.z - 0.06};
      frames[side ? PIVOT_R : PIVOT_L] = at(foot);
    }
    // A handle is modelled with its shaft straight down from the grip. Turning UP to the line from
    // foot to hand lays the shaft along that line, so a hand straight above the foot gives no turn
    // at all.
    frames[side ? HANDLE_R : HANDLE_L] = {shortest_turn(UP, normalized(held - foot)), held};
  }
  // The crossbar shifts with the middle between the hands but does not turn.
  frames[MOUNT] = at(middle(hands));
  return frames;
}

}  // namespace

// Three languages have headgear of their own; any other code falls through to the padded helmet.
Headgear headgear(std::string_view language) {
  return language == "en"   ? Headgear::SHELL
         : language == "de" ? Headgear::CAP
         : language == "ja" ? Headgear::QUILTED
                            : Headgear::PADDED;
}

Color paint(int uniform, int slot) {
  // One row per slot and one column per uniform, 0 to 2. The row of the trousers is empty, because
  // their colour is derived from the jacket below.
  static constexpr std::array<std::array<std::uint32_t, 3>, 6> PAINTS{{{0x62654b, 0x565e55, 0x73654d},
                                                                       {},
                                                                       {0x342e27, 0x342e27, 0x342e27},
                                                                       {0xba8e69, 0x9b7155, 0xd4a882},
                                                                       {0x474a38, 0x474b49, 0x504a3e},
                                                                       {0x676956, 0x676956, 0x676956}}};
  // These two slots lie beyond the last row of the table, so they have to be answered before it is
  // read.
  if (slot == EYES) return hex_color("cfc6b8");
  if (slot == IRON) return hex_color("5a5d55");
  if (slot != TROUSERS) return rgb(PAINTS[slot][uniform]);
  const Color jacket = rgb(PAINTS[JACKET][uniform]);
  return {jacket.r * 0.82, jacket.g * 0.82, jacket.b * 0.82};
}

MeshSurface skin(const Look& look, const Anatomy::Joints& joints, int posture, bool holding) {
  constexpr int STEPS = 8;  // of a joint's bend
  const Sculpture& body = sculpture(look.headgear, look.controls);
  const Frames frames = frames_of(joints, posture, look.controls, holding);
  // Nine turns per joint are worked out beforehand, from step 0, as the parent, to step 8, as the
  // joint itself. The loop over the vertices then only looks them up instead of blending for each
  // one.
  std::array<std::array<Basis, STEPS + 1>, JOINTS> turns;
  for (int joint = 0; joint < JOINTS; ++joint) {
    // Hips, handles, pivots and mount have no parent, so all their steps are their own turn and a
    // share has no effect.
    const int parent = joint < std::ssize(Anatomy::BONES) ? Anatomy::BONES[joint].parent : -1;
    for (int step = 0; step <= STEPS; ++step) {
      turns[joint][step] = parent < 0
                               ? frames[joint].basis
                               : slerp(frames[parent].basis, frames[joint].basis, double(step) / STEPS);
    }
  }
  std::array<Color, IRON + 1> paints;
  for (int slot = 0; slot <= IRON; ++slot) {
    paints[slot] = paint(look.uniform, slot);
    // A ghost keeps 29 % of each paint and takes the rest from one tint.
    if (look.ghost) paints[slot] = lerp(hex_color("68d1cb"), paints[slot], 0.29);
  }

  MeshSurface surface;
  const std::size_t count = body.positions.size();
  surface.positions.resize(count);
  surface.normals.resize(count);
  surface.colors.resize(count);
  // The triangles do not depend on the pose, so full and reduced index lists are copied as they
  // are.
  surface.indices = body.indices;
  surface.reduced = body.reduced;
  for (std::size_t i = 0; i < count; ++i) {
    const Hold& hold = body.holds[i];
    // The share goes to the nearest eighth: 0.83 gives 7.14, cut to step 7.
    const Basis& turn = turns[hold.joint][int(hold.share * STEPS + 0.5)];
    // The vertex is taken relative to its joint in the upright body, turned, and set at the
    // joint's present place. The share affects only the turn and not the place, so cloth pivots
    // round the joint itself.
    surface.positions[i] = frames[hold.joint].origin + turn * (body.positions[i] - upright()[hold.joint]);
    surface.normals[i] = turn * body.normals[i];
    const Color& paint = paints[body.slots[i]];
    const double shade = body.shades[i];
    // Shades above 1 could push a bright paint past full, so each channel is capped.
    surface.colors[i] = {std::min(1.0, paint.r * shade), std::min(1.0, paint.g * shade),
                         std::min(1.0, paint.b * shade)};
  }
  return surface;
}

// Colours come from the vertices, so these two materials do for all uniforms.
MaterialRef material(const Look& look) {
  static const MaterialRef CLOTH = Material::make({.name = "Crew", .vertex_colors = true, .roughness = 0.85});
  static const MaterialRef GHOST = Material::make({.name = "Recommended crew",
                                                   .albedo = {1, 1, 1, 0.38},
                                                   .vertex_colors = true,
                                                   .unshaded = true,
                                                   .mixing = Material::Mixing::ALPHA});
  return look.ghost ? GHOST : CLOTH;
}

MeshRef seated(const Look& look, int posture) {
  static std::map<std::pair<Look, int>, MeshRef> known;
  // A missing key makes an empty entry, which is then filled once and kept. There is no lock here
  // or in seat(), so calls to either must not overlap with others to the same one.
  MeshRef& mesh = known[{look, posture}];
  if (!mesh) mesh = Mesh::make(skin(look, Anatomy::joints(posture), posture));
  return mesh;
}

// ---- Seats

MeshRef seat(const Look& look, int posture) {
  constexpr int STANDING = 1, RECLINED = 3;
  // A caller must expect null for this posture.
  if (posture == STANDING) return nullptr;
  static std::map<std::tuple<int, bool, int>, MeshRef> known;
  // Headgear and controls are left out of the key, since a seat looks the same with any of them.
  MeshRef& mesh = known[{look.uniform, look.ghost, posture}];
  if (mesh) return mesh;
  MeshSurface seat;
  const auto add = [&](const Vec3& size, const Transform& pose, int slot, double shade, double soft) {
    Sculptor form;
    // add() calls the holder for each vertex, so it has to be given, though a seat is never bent
    // and its holds are dropped.
    form.pad({}, size, {.slot = Slot(slot), .hold = rigid(HIPS), .square = 1 - soft});
    const Sculpture block = form.finish();
    const Color color = paint(look.uniform, slot);
    MeshSurface part{.positions = block.positions, .normals = block.normals, .indices = block.indices};
    const Color ghost = lerp(hex_color("68d1cb"), color, 0.29);
    // One colour for the whole block. A ghost leaves out the shade, so its seat is tinted evenly.
    part.colors.assign(part.positions.size(),
                       look.ghost ? ghost : Color{color.r * shade, color.g * shade, color.b * shade});
    add_surface(seat, part, pose);
  };
  add({0.34, 0.066, 0.31}, at({0, 0, 0.045}), LEATHER, 1.15, 0.3);
  add({0.29, 0.03, 0.25}, at({0, -0.057, 0.049}), HELMET, 1, 0.1);
  // Only these two postures get a backrest; the others sit on the cushion alone.
  if (posture == 0 || posture == RECLINED) {
    const double lean = posture == RECLINED ? 0.88 : 0;
    add({0.29, 0.33, 0.048}, {rotation(RIGHT, lean), {0, 0.16, 0.162}}, LEATHER, 1.15, 0.3);
  }
  return mesh = Mesh::make(std::move(seat));
}

Vec3 seat_place(int posture) {
  constexpr double BELOW_HIPS = 0.1;  // m
  // Measured from the hips at rest and not from the moving ones, so the seat stays put while he
  // works.
  return Anatomy::rest_position(posture, HIPS) - UP * BELOW_HIPS;
}

// Models all twelve pairings beforehand, so that a later skin() finds its sculpture ready. It may
// run on a worker, as sculpture() takes its own lock.
void make_ahead() {
  for (const Headgear headgear : {Headgear::PADDED, Headgear::SHELL, Headgear::CAP, Headgear::QUILTED})
    for (const Controls controls : {Controls::NONE, Controls::LEVERS, Controls::YOKE})
      sculpture(headgear, controls);
}

}  // namespace tess::FigureArt
