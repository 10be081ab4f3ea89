/*
 * Finds room on a vehicle's plates for small fittings and adds their triangles to the caller's
 * surfaces. For the hull, `add` makes a `Builder`, which first gathers mount plates and the boxes
 * already occupied, then searches the plates for lamps and hooks, looks for a place for a splash
 * board, and returns where the headlamps ended up. `turret` gathers the same for one host and
 * gives a cast one side rails, any other roof eyes. Occupied boxes are in vehicle space and must
 * be complete before the first search; pieces placed here are not added to them.
 */
#include "vehicle/model/outfit/road_kit_art.hpp"

#include <algorithm>
#include <array>
#include <optional>

#include "engine/core/polygon.hpp"
#include "engine/render/shapes.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/weapon_kind.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/outside/exterior.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::RoadKitArt {

namespace {

constexpr std::uint32_t GLASS = 0x7b8685, RED = 0x6e2420;

using Machined::put;

MeshSurface block(const Vec3& size) {
  return Machined::block(size)->surface(0);
}
// Without its underside: seen from afar it would show through the plate that the board stands on.
MeshSurface standing_board(const Vec3& size) {
  MeshSurface board = Shapes::box(size);
  // Gives each triangle its own three corners, so dropping vertices by normal drops whole
  // triangles and leaves no index pointing at a missing one.
  dissolve_index(board);
  MeshSurface open;
  for (std::size_t i = 0; i < board.positions.size(); ++i) {
    // A box's normals have y of 1, 0 or −1, so this takes out the underside alone.
    if (board.normals[i].y < -0.5) continue;
    open.positions.push_back(board.positions[i]);
    open.normals.push_back(board.normals[i]);
  }
  return open;
}
// A pose at the middle of the two points with y running from a to b. The helper axis must not be
// parallel to the bar: for a bar along x the cross product with RIGHT would be zero, so UP serves
// there. The points must differ, or there is no direction.
Transform between(const Vec3& a, const Vec3& b) {
  const Vec3 along = normalized(b - a),
             across = normalized(cross(std::abs(along.x) < 0.9 ? RIGHT : UP, along));
  return {Basis(across, along, cross(across, along)), (a + b) / 2.0};
}
void put_bar(MeshSurface& to, const Vec3& a, const Vec3& b, double radius, int sides = 5) {
  put(to,
      Shapes::cylinder({.bottom = radius,
                        .top = radius,
                        .height = distance(a, b) + radius,
                        .sides = sides,
                        .bottom_cap = false,
                        .top_cap = false}),
      between(a, b));
}

// Points into the mount frames without owning them, so the frames must be held for as long as a
// spot is in use.
struct Spot {
  const MountFrame* plate = nullptr;
  Vec2 at{0.0};  // frame coordinates

  // y out of the plate, x level, z down along it.
  Transform seat() const { return {plate->standing(), plate->to_vehicle(at)}; }
  const Vec3& out() const { return plate->basis[2]; }
};

struct Need {
  double radius = 0, height = 0;  // m, free round the place and above it
  double up = 0.5;                // where on the plate it looks best: 0 its lower edge … 1
  bool outward = true;            // as far to the side as there is room, else near `aside`
  double aside = 0;               // m from the middle
};

// Hatches and vision devices of a host, vehicle space.
void add_fittings(std::vector<Box>& taken, const DesignContext& context, const MountFrames& frames,
                  int host) {
  const Transform pose = WeaponLayout::host_pose(context, host);
  for (const Hatch::Fitting& hatch : *Hatch::layouts(context, host)) {
    const Rect& area = hatch.bounds;
    // The hatch's outline is flat, its second coordinate becoming z. The box reaches 0.02 below
    // and 0.1 above, so a fitting cannot stand on the lid or close over it.
    const Box lid{{area.low.x, -0.02, area.low.y}, {area.high.x, 0.1, area.high.y}};
    taken.push_back(transformed(lid, pose * hatch.visual));
  }
  for (const Dict& optic : records(context.design, "optics")) {
    const MountFrame* plate = Plate::frame_for(frames, optic.dict("mount"));
    // An optic without a plate, or on another host, takes no room here.
    if (!plate || plate->host != host) continue;
    const Vec3 size = Observation::DEVICES[optic.whole("type")].size;
    // Half as large again as the device: one 0.2 wide keeps 0.05 free on either side.
    taken.push_back(transformed(Box::around(Vec3(0.0), size * 1.5),
                                Observation::mount_pose(optic, *plate, plate->host_pose)));
  }
}

// Serves host 0 alone. It writes into two surfaces owned by the caller, and keeps simpler far
// forms of the coloured pieces apart until `build` ends.
class Builder {
 public:
  Builder(MeshSurface& painted, MeshSurface& bare, const DesignContext& context)
      : painted_(painted), bare_(bare), frames_(Plate::frames(context)), taken_(Exterior::parts(context)) {
    add_fittings(taken_, context, *frames_, 0);
    for (const Dict& gun : records(context.design, "guns")) {
      if (host_of(gun) != 0) continue;
      // The full edge of a cube about the gun's origin, so 0.5 keeps 0.25 m free each way.
      const double reach = is_machine_gun(gun) ? 0.5 : 1.3;  // with what protects it
      taken_.push_back(Box::around(WeaponLayout::gun_pose(context, gun).origin, Vec3(reach)));
    }
  }

  void build(const Dict& design) {
    // Forward is −z. An upright front plate has y = 0 and so counts as lower front: it can carry
    // hooks but no headlamps. One leaning back, with a normal of about (0, 0.5, −0.87), is upper
    // front.
    const auto upper_front = [](const Vec3& out) { return out.z < -0.12 && out.y > 0.05; };
    const auto lower_front = [](const Vec3& out) { return out.z < -0.5 && out.y <= 0.05; };
    const auto upper_rear = [](const Vec3& out) { return out.z > 0.6 && out.y > -0.2; };
    const auto rear = [](const Vec3& out) { return out.z > 0.5; };
    // The fenders are tried only when neither side found a place; a single lamp on the front plate
    // is enough to skip them.
    if (!pair(upper_front, {.radius = 0.11, .height = 0.2, .up = 0.3}, &Builder::headlamp))
      add_fender_lamps(design);
    pair(lower_front, {.radius = 0.1, .height = 0.1, .up = 0.7, .outward = false, .aside = 0.62},
         &Builder::hook);
    pair(upper_rear, {.radius = 0.07, .height = 0.06, .up = 0.85}, &Builder::tail_lamp);
    pair(rear, {.radius = 0.1, .height = 0.1, .up = 0.25, .outward = false, .aside = 0.62}, &Builder::hook);
    splash_board();
    // Without a coloured piece there is nothing to simplify, and the bare surface gets no far
    // steps.
    if (far_.positions.empty()) return;
    // Lamps catch the eye: they stay for longer than other things so small.
    constexpr double FAR = 0.012, GONE = 0.12;  // m of error
    add_reduced(bare_, far_, FAR);
    // This step holds no triangles and so ends the list: it must come after the simplified one,
    // whose error is smaller.
    bare_.reduced.push_back({.error = GONE});
  }

  std::vector<Vec3> headlamps;

 private:
  // ---- Where there is room

  bool is_free(const Spot& spot, const Need& need) const {
    // The inside test is needed beside the distance, since a point outside the outline can be just
    // as far from it.
    if (!contains(spot.plate->polygon, spot.at) ||
        distance(nearest_on_outline(spot.plate->polygon, spot.at), spot.at) < need.radius)
      return false;
    const Vec3 foot = spot.plate->to_vehicle(spot.at);
    // Cubes about the foot and the top, joined to one box along the axes. Headlamps on a level
    // plate ask for 0.22 m across and from 0.11 below to 0.31 above the foot. On a slope the box
    // is roomier than the lamp needs.
    Box room = Box::around(foot, Vec3(2 * need.radius));
    room.add(Box::around(foot + spot.out() * need.height, Vec3(2 * need.radius)));
    return Exterior::is_free(taken_, room);
  }

  template <class Facing>
  std::optional<Spot> find(Facing facing, const Need& need, double side) const {
    // Tries a grid over each fitting plate and keeps the cheapest free point. The result is empty
    // when no plate faces the right way or none has room.
    constexpr double STEP = 0.05;  // m
    std::optional<Spot> best;
    double least = INF;
    for (const MountFrame& plate : *frames_) {
      if (plate.host != 0 || !plate.present || !facing(plate.basis[2])) continue;
      const Vec2 size = plate.rect.size();
      for (double up = STEP; up < size.y; up += STEP) {
        for (double along = STEP; along < size.x; along += STEP) {
          const Spot spot{&plate, plate.rect.low + Vec2(along, up)};
          // Positive on the wanted side. Less than the radius would let the piece reach across the
          // middle.
          const double aside = side * plate.to_vehicle(spot.at).x;
          if (aside < need.radius) continue;
          // Lower is better, and may be negative. A tenth of the plate's height weighs as much as
          // 0.07 m sideways. Wanting 0.3 up and outward, a point 0.5 up and 1.2 m out costs 0.14 −
          // 1.2 = −1.06 and beats one at the ideal height 1.0 m out.
          const double cost =
              0.7 * std::abs(up / size.y - need.up) + (need.outward ? -aside : std::abs(aside - need.aside));
          // The cost is compared first because the room test is the dearer one. On a tie the
          // earlier point stays.
          if (cost >= least || !is_free(spot, need)) continue;
          least = cost;
          best = spot;
        }
      }
    }
    return best;
  }

  template <class Facing>
  int pair(Facing facing, const Need& need, void (Builder::*add)(const Transform&)) {
    std::array<std::optional<Spot>, 2> spots{find(facing, need, -1), find(facing, need, 1)};
    if (spots[0] && spots[1]) {  // where one stands farther in, so does the other
      const auto x = [&](int i) { return std::abs(spots[i]->plate->to_vehicle(spots[i]->at).x); };
      const int inner = x(0) < x(1) ? 0 : 1;
      // The spot nearer the middle is mirrored, and the outer one gives way to it.
      const Vec3 image = spots[inner]->plate->to_vehicle(spots[inner]->at) * Vec3(-1, 1, 1);
      const MountFrame& plate = *spots[1 - inner]->plate;
      // The basis is a rotation, so its transpose turns a vehicle point into the plate's axes.
      // There z is the height over the origin and must match the plate's own plane within 5 mm;
      // otherwise the image is not on that plate and the first find stays.
      const Vec3 there = transpose(plate.basis) * image;
      const Spot twin{&plate, {there.x, there.y}};
      if (std::abs(there.z - plate.plane_z) < 0.005 && is_free(twin, need)) spots[1 - inner] = twin;
    }
    int count = 0;
    for (const std::optional<Spot>& spot : spots) {
      // A side without room is left out and the other still gets its piece.
      if (!spot) continue;
      (this->*add)(spot->seat());
      ++count;
    }
    return count;
  }

  // On the covers over the tracks, where they begin to lie level.
  void add_fender_lamps(const Dict& design) {
    constexpr double BACK = 0.14, STEP = 0.08, NEED = 0.09;  // m
    for (const Dict& plate : records(design, "armor")) {
      if (!plate.has("external") || !External::is_covered(plate)) continue;
      const Dict cover = plate.dict("skirt_cover");
      const Vec3 middle = plate.vec3("p");
      // The sloping front part, held to 0.3 of the length: a 5 m cover counts at most 1.5 m.
      const double length = plate.real("width"), run = std::min(cover.real("front_run"), 0.3 * length);
      // Starts on the cover's upper face, drawn in towards the middle: x = ±1.5 with a reach of
      // 0.5 gives ±1.2. Thickness is in millimetres, so 2000 yields half of it in metres. The
      // front end is at −z, and run and BACK are measured back from there.
      Vec3 at{middle.x - std::copysign(0.6 * cover.real("reach"), middle.x),
              middle.y + plate.real("height") / 2 + plate.real("thickness") / 2000,
              middle.z - length / 2 + run + BACK};
      // Eight tries, reaching 0.56 m back. If all are blocked, this cover gets no lamp.
      for (int i = 0; i < 8; ++i, at.z += STEP) {
        // The box spans 0.02 to 0.20 above the surface, so the cover itself does not block the
        // lamp.
        if (!Exterior::is_free(taken_, Box::around(at + UP * (NEED + 0.02), Vec3(2 * NEED)))) continue;
        // The namespace is spelled out because the local `at` hides the function.
        headlamp(tess::at(at));
        break;
      }
    }
  }

  // ---- Pieces

  void paint(MeshSurface part, const Transform& pose) { put(painted_, std::move(part), pose); }
  // From afar it is simply a face, a little before the lamp: behind that it would vanish.
  void color(std::uint32_t rgb_color, MeshSurface part, MeshSurface from_afar, const Transform& pose) {
    for (const auto& [all, form] : {std::pair(&bare_, &part), {&far_, &from_afar}}) {
      // Placed by itself first, so that the colour count equals the vertex count before it joins
      // the rest.
      MeshSurface placed;
      put(placed, std::move(*form), pose);
      placed.colors.assign(placed.positions.size(), rgb(rgb_color));
      add_surface(*all, placed);
    }
  }
  void bar(const Vec3& a, const Vec3& b, double radius, int sides = 5) {
    put_bar(painted_, a, b, radius, sides);
  }

  // ---- Fittings

  void headlamp(const Transform& seat) {
    constexpr double RADIUS = 0.078, DEPTH = 0.12, WIRE = 0.0075;  // m
    const Vec3 &out = seat.basis[1], &foot = seat.origin;
    // How far the lamp, lying along z, reaches towards the plate. On a level plate that is its
    // radius, 0.078, and on an upright one half its depth, 0.06. With out.z = −0.6 it is 0.036 +
    // 0.0624 = 0.0984, and the 0.022 added next keeps a gap for the stalk.
    const double lean = std::abs(out.z), clear = DEPTH / 2 * lean + RADIUS * std::sqrt(1 - lean * lean);
    const Vec3 middle = foot + out * (clear + 0.022);
    const Transform ahead{rotation(RIGHT, PI / 2), middle};  // its bottom looks forward
    paint(Shapes::cylinder({.bottom = RADIUS, .top = 0.6 * RADIUS, .height = DEPTH, .sides = 14}), ahead);
    paint(Shapes::cylinder({.bottom = RADIUS + 0.006, .top = RADIUS + 0.006, .height = 0.022, .sides = 14}),
          ahead * at({0, 0.011 - DEPTH / 2, 0}));
    // The near glass stands 0.015 before the casing's face, the far one 0.027.
    color(
        GLASS,
        Shapes::cylinder(
            {.bottom = 0.55 * RADIUS, .top = RADIUS - 0.006, .height = 0.016, .sides = 14, .top_cap = false}),
        Shapes::cylinder(
            {.bottom = RADIUS - 0.006, .top = RADIUS, .height = 0.04, .sides = 6, .top_cap = false}),
        ahead * at({0, -0.007 - DEPTH / 2, 0}));
    bar(foot, middle, 0.019, 6);
    headlamps.push_back(middle + FORWARD * (DEPTH / 2));

    // Hoops keep branches off.
    const auto on_plate = [&](const Vec3& point) { return point - out * dot(point - foot, out); };
    std::array<Vec3, 2> brow;
    for (const int i : {0, 1}) {
      const double x = i == 0 ? -0.05 : 0.05;
      const auto by = [&](double up, double back) { return middle + Vec3(x, up, back); };
      // The two ends are dropped onto the plate along its normal, so the hoop stands on it at any
      // slope. The points between keep their distance from the lamp.
      const std::array way{
          on_plate(by(-0.05, -0.075)), by(-0.03, -0.092), by(0.05, -0.095), by(0.092, -0.06), by(0.092, 0.02),
          on_plate(by(0.06, 0.035))};
      for (std::size_t k = 1; k < way.size(); ++k) bar(way[k - 1], way[k], WIRE);
      // The fourth point is the front of the top, where a crossbar joins both hoops; it moves if
      // points are added before it.
      brow[i] = way[3];
    }
    bar(brow[0], brow[1], WIRE);
  }

  void tail_lamp(const Transform& seat) {
    paint(block({0.12, 0.05, 0.075}), seat * at({0, 0.025, 0}));
    // The seat's z runs down the plate, so −0.026 is the upper side.
    paint(block({0.136, 0.01, 0.05}), seat * at({0, 0.055, -0.026}));  // a hood
    color(RED, block({0.088, 0.008, 0.042}), Shapes::box({0.088, 0.03, 0.042}), seat * at({0, 0.052, 0.008}));
  }

  void hook(const Transform& seat) {
    constexpr double BEND = 0.048;  // m
    constexpr int PIECES = 7;
    paint(block({0.14, 0.022, 0.18}), seat * at({0, 0.011, 0}));
    for (const double x : {-0.05, 0.05})
      for (const double z : {-0.068, 0.068})
        paint(Shapes::cylinder(
                  {.bottom = 0.013, .top = 0.011, .height = 0.01, .sides = 6, .bottom_cap = false}),
              seat * at({x, 0.027, z}));
    const auto point = [&](int i) {
      // Begins at −55°, where the bend is 0.0227 out and touches the 0.022 base, goes over the top
      // and stops at 195°, still 0.05 out, which leaves the mouth open.
      const double turn = radians(lerp(-55, 195, double(i) / PIECES));
      return seat * Vec3(0, 0.062 + BEND * std::sin(turn), BEND * std::cos(turn));
    };
    // Tapers from the root to the tip.
    for (int i = 1; i <= PIECES; ++i) bar(point(i - 1), point(i), lerp(0.022, 0.014, double(i) / PIECES), 7);
    paint(Shapes::cylinder({.bottom = 0.014, .top = 0.008, .height = 0.012, .sides = 7}),
          between(point(PIECES - 1), point(PIECES)) * at({0, 0.012, 0}));
  }

  // Two boards that meet ahead of the driver.
  void splash_board() {
    constexpr double HIGH = 0.07, THICK = 0.007, SWEEP = 0.32, INSET = 0.12;  // m, but SWEEP
    for (const MountFrame& plate : *frames_) {
      const Vec3& out = plate.basis[2];
      // Takes plates that lean forward but lie fairly flat; a level deck, with z = 0, is left out.
      if (plate.host != 0 || !plate.present || out.z > -0.15 || out.y < 0.72) continue;
      const double middle = (transpose(plate.basis) * Vec3(0.0)).x, size = plate.rect.size().y;
      // Places up the plate in order of preference. The first with enough room wins, and only one
      // splash board is made.
      for (const double share : {0.42, 0.32, 0.22, 0.52}) {
        const Vec2 apex{middle, plate.rect.low.y + share * size};
        if (!contains(plate.polygon, apex)) continue;
        // The shorter side rules, so both boards are equal. Room of 0.78 and 0.66 gives 0.54,
        // which passes the 0.45 limit.
        const double reach = std::min(room(plate, apex, -1, SWEEP), room(plate, apex, 1, SWEEP)) - INSET;
        if (reach < 0.45) continue;
        for (const double side : {-1.0, 1.0}) {
          // The ends lie 0.32 m farther up the plate for each metre sideways, so the apex points
          // forward.
          const Vec3 from = plate.to_vehicle(apex), to = plate.to_vehicle(apex + Vec2(side, SWEEP) * reach);
          const Vec3 along = normalized(to - from);
          // y must be the plate's normal: the board stands along it, and its missing underside
          // then lies on the plate.
          const Transform pose{Basis(cross(out, along), out, along), (from + to) / 2.0 + out * (HIGH / 2)};
          paint(standing_board({THICK, HIGH, distance(from, to) + THICK}), pose);
          for (const double foot : {0.12, 0.5, 0.88})  // stays behind it
            paint(block({0.05, 0.008, 0.03}),
                  {pose.basis, lerp(from, to, foot) + out * 0.004 + plate.basis[1] * 0.026});
        }
        return;
      }
    }
  }
  double room(const MountFrame& plate, const Vec2& from, double side, double sweep) const {
    constexpr double STEP = 0.06;  // m
    double reach = 0;
    // Ends because the outline is finite and a point outside it is not free. The result is the
    // first blocked step, up to 0.06 beyond the last free one, which INSET more than covers. A
    // blocked start gives 0.
    while (is_free({&plate, from + Vec2(side, sweep) * reach}, {.radius = 0.035, .height = 0.06}))
      reach += STEP;
    return reach;
  }

  MeshSurface &painted_, &bare_;
  MeshSurface far_;  // what is not painted, from some metres
  Shared<MountFrames> frames_;
  std::vector<Box> taken_;
};

// ---- On turrets

// Rails for those who ride on the turret, where its side has room.
void add_rail(MeshSurface& painted, const DesignContext& context, int host, double side,
              std::span<const Box> taken) {
  constexpr double WIRE = 0.016, OFF = 0.066;  // m
  constexpr int POINTS = 5;
  const Dict turret = context.structure(host);
  const ArmorSolids solids = Hull::solids(context, host);
  const Transform pose = WeaponLayout::host_pose(context, host);
  const double length = turret.real("length"), height = turret.real("height");
  // Checks five points and draws only when all pass, so a failed try leaves nothing behind.
  const auto fits = [&](double middle, double half) {
    std::array<Vec3, POINTS> rail, foot;
    for (int i = 0; i < POINTS; ++i) {
      // Starts 6 m out to the side at 0.56 of the height and looks inward, so the turret's side
      // must lie within that distance.
      const Vec3 from{side * 6, 0.56 * height, lerp(middle - half, middle + half, i / (POINTS - 1.0))};
      const std::optional<SkinHit> skin = Hull::skin_hit(solids, from, RIGHT * -side, turret);
      // The skin must face mostly sideways, within about 39°, or the rail would bend round the
      // front or rear.
      if (!skin || std::abs(skin->normal.x) < 0.78) return false;
      foot[i] = skin->point;
      rail[i] = skin->point + skin->facing() * OFF;
      // Occupied boxes are in vehicle space, while the rail is drawn in the host's own.
      if (!Exterior::is_free(taken, Box::around(pose * rail[i], Vec3(0.16)))) return false;
    }
    for (std::size_t i = 1; i < POINTS; ++i) put_bar(painted, rail[i - 1], rail[i], WIRE, 6);
    // Posts at both ends and in the middle.
    for (const std::size_t i : {0, POINTS / 2, POINTS - 1}) put_bar(painted, foot[i], rail[i], WIRE, 6);
    return true;
  };
  // Each middle is tried with the longest rail before a shorter one is considered. On a turret 2 m
  // long the first try is 0.96 m of rail centred at z = 0.1. If none fits, the side stays bare.
  for (const double half : {0.24, 0.17, 0.11})
    for (const double middle : {0.05, 0.14, -0.06, 0.22})
      if (fits(middle * length, half * length)) return;
}

// Eyes to lift it by, near the corners of a flat roof.
void add_roof_eyes(MeshSurface& painted, const DesignContext& context, int host, std::span<const Box> taken) {
  constexpr double BEND = 0.032, WIRE = 0.0105, INSET = 0.1;  // m
  constexpr int PIECES = 5;
  const Transform inward = WeaponLayout::host_pose(context, host).rigid_inverse();
  // Held by name so that the frames live through the loop.
  const Shared<MountFrames> frames = Plate::frames(context);
  for (const MountFrame& plate : *frames) {
    if (plate.host != host || !plate.present || plate.basis[2].y < 0.9) continue;
    const Vec2 middle = plate.rect.center();
    for (const Vec2& corner : {Vec2(-1, -1), Vec2(1, -1), Vec2(1, 1), Vec2(-1, 1)}) {
      Vec2 at = middle + corner * plate.rect.size() / 2.0;
      // Walks from the rectangle's corner towards the middle, 8 % of what is left at a time; the
      // last try still has about 0.4 of the way to go. A corner with no room gets no eye.
      for (int step = 0; step < 12; ++step, at = lerp(at, middle, 0.08)) {
        if (!contains(plate.polygon, at) || distance(nearest_on_outline(plate.polygon, at), at) < INSET)
          continue;
        const Transform seat{plate.standing(), plate.to_vehicle(at)};
        if (!Exterior::is_free(taken, Box::around(seat * Vec3(0, 0.05, 0), Vec3(0.1)))) continue;
        const auto point = [&](int i) {
          const double turn = PI * i / PIECES;
          // The seat gives vehicle space, and the inverse pose takes the point back to the host's
          // space, in which the surface is returned.
          return inward * (seat * Vec3(0, BEND * std::sin(turn), BEND * std::cos(turn)));
        };
        for (int i = 1; i <= PIECES; ++i) put_bar(painted, point(i - 1), point(i), WIRE);
        break;
      }
    }
  }
}

}  // namespace

MeshSurface turret(const DesignContext& context, int host) {
  MeshSurface painted;
  std::vector<Box> taken = Exterior::parts(context, host);
  add_fittings(taken, context, *Plate::frames(context), host);
  if (Cast::uses(context.structure(host)))
    for (const double side : {-1.0, 1.0}) add_rail(painted, context, host, side, taken);
  else
    add_roof_eyes(painted, context, host, taken);
  return painted;
}

// Adds to both surfaces without clearing them. The points returned are the middles of the lamp
// faces in vehicle space, none if no lamp found room.
std::vector<Vec3> add(MeshSurface& painted, MeshSurface& bare, const DesignContext& context) {
  Builder builder(painted, bare, context);
  builder.build(context.design);
  return builder.headlamps;
}

}  // namespace tess::RoadKitArt
