/*
 * Builds a smoke launcher under a given root: a bracket whose extras depend on the pattern, then
 * one aimed tube for each entry of arrangement(). build() lets configure() go over a copy of the
 * launcher before Builder and arrangement() read it. Meshes are made once and shared between
 * launchers, so what differs from one to the next belongs on the nodes: pose, scale, visibility
 * and, for blocks, paint.
 */
#include "vehicle/model/outfit/smoke_art.hpp"

#include <algorithm>
#include <map>

#include "engine/core/cache.hpp"
#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"

namespace tess::SmokeArt {

using namespace Smoke;

namespace {

using Geometry::Station;

// The same for barrel, collar, liner and canister, so that the sides of shapes lying inside one
// another run parallel.
constexpr int FACETS = 14;
// The barrel ends at −0.146, so the muzzle marker floats 0.007 in front of it.
constexpr double MUZZLE = 0.153;  // m ahead of a tube's origin

MaterialRef tube_paint() {
  return Geometry::finish(hex_color("62685e"), "assets/finish/coated-steel.png", 5.8, 0.39, 0.66, false);
}
MaterialRef fastener_paint() {
  return Geometry::material(hex_color("8b8a75"), 0.63, 0.6);
}

// ---- Shared meshes

MeshRef tube_mesh() {
  // Each station is a radius and a place along the axis, with the muzzle towards −z. The profile
  // runs from the closed bottom at 0.143 to the muzzle at −0.146.
  static const MeshRef mesh = Mesh::make(Geometry::lathe(std::array<Station, 8>{{{0, 0.143},
                                                                                 {0.065, 0.143},
                                                                                 {0.065, 0.108},
                                                                                 {0.059, 0.1},
                                                                                 {0.059, -0.12},
                                                                                 {0.068, -0.132},
                                                                                 {0.068, -0.146},
                                                                                 {0.048, -0.146}}},
                                                         FACETS),
                                         tube_paint());
  return mesh;
}

// The bore: a rim just behind the muzzle, the wall and the bottom.
MeshRef liner_mesh() {
  // Runs from muzzle to bottom, against the direction of the barrel's profile, so its faces look
  // inwards. The rim reaches out to 0.05 and so closes the gap to the barrel's edge at 0.048.
  static const MeshRef mesh = Mesh::make(
      Geometry::lathe(std::array<Station, 4>{{{0.05, -0.1455}, {0.04, -0.1455}, {0.04, 0.118}, {0, 0.118}}},
                      FACETS),
      Geometry::material(hex_color("222824"), 0.3, 0.86));
  return mesh;
}

MeshRef collar_mesh() {
  static const MeshRef mesh =
      Mesh::make(Geometry::lathe(
                     std::array<Station, 5>{
                         {{0.059, 0.024}, {0.069, 0.024}, {0.069, -0.024}, {0.059, -0.024}, {0.059, 0.024}}},
                     FACETS),
                 fastener_paint());
  return mesh;
}

// A box with its upright edges cut off.
MeshRef block_mesh(const Vec3& size, double bevel) {
  // The cached mesh carries no paint, because blocks of one size may be steel on one launcher and
  // dark on another; block() paints the node instead.
  static Cache<std::array<double, 4>, MeshRef> known(512);
  return known.get({size.x, size.y, size.z, bevel}, [&] {
    // Leaves part of each side flat however large the bevel: a guard wall 0.044 thick asks for
    // 0.021 and gets 0.58 · 0.022, about 0.0128.
    const double cut = std::min(bevel, 0.58 * std::min(size.x, size.z) / 2);
    const Vec3 half = size / 2.0;
    std::vector<Vec3> corners;
    for (const double y : {-half.y, half.y}) {
      for (const double x : {-1, 1}) {
        for (const double z : {-1, 1}) {
          corners.emplace_back(x * (half.x - cut), y, z * half.z);
          corners.emplace_back(x * half.x, y, z * (half.z - cut));
        }
      }
    }
    MeshSurface surface{.positions = reversed_winding(convex_hull(corners))};
    make_flat_normals(surface);
    return Mesh::make(std::move(surface));
  });
}

// ---- Building

class Builder {
 public:
  Builder(Node3D& root, const Dict& launcher, MaterialRef steel, MaterialRef dark)
      : root_(root),
        pattern_(launcher.dict("smoke").whole("pattern")),
        size_(dimensions(launcher)),
        steel_(std::move(steel)),
        dark_(std::move(dark)) {}

  void add_bracket() {
    const double half = size_.x / 2, rail = size_.x - 0.025;
    // The high ridge makes the cross rail span 0.058 to 0.198 above the mount, the low one 0.07 to
    // 0.13.
    const double ridge = pattern_ == 1 || pattern_ == 3 ? 0.14 : 0.06;
    block("Base plate", {rail, 0.043, 0.76 * size_.z}, {0, 0.032, 0}, 0.028);
    block("Cross rail", {0.94 * rail, ridge, 0.064}, {0, 0.079 + 0.35 * ridge, 0.109}, 0.018, dark_);
    for (const double side : {-1, 1}) add_lug({side * (half - 0.052), 0.045, -0.018});
    switch (pattern_) {
      case 1:
        // The lean is written in radians and converted, 0.16 being about 9.2°; multiplying by
        // `side` mirrors it.
        for (const double side : {-1, 1}) {
          block("Cheek", {0.043, 0.211, 0.22}, {side * (half - 0.043), 0.149, 0.012}, 0.022)
              .set_angles({.roll = degrees(-0.16) * side});
        }
        break;
      case 2:
        for (const double side : {-1, 1}) {
          block("Wing", {0.51 * rail, 0.034, 0.11}, {side * 0.62 * half, 0.074, 0.1}, 0.016)
              .set_yaw(degrees(0.22) * side);
        }
        break;
      case 3:
        add_guard(half, rail);
        break;
      case 4:
        for (const double side : {-1, 1})
          block("Rail", {0.041, 0.064, 0.28}, {side * 0.62 * half, 0.062, 0.034}, 0.014);
        break;
      // Other patterns keep to the plate, the cross rail and the lugs.
      default:
        break;
    }
  }

  LauncherModel::Tube add_tube(const Tube& tube, const Basis& ahead, double elevation) {
    const Vec3& at = tube.point;
    // For a tube at height 0.2 the support is 0.113 high around 0.104, so its foot at 0.0475 sinks
    // into the base plate, whose top is at 0.0535. The lower limits keep a support under tubes
    // that sit close to the plate.
    block("Tube support", {0.086, std::max(0.075, at.y - 0.087), 0.083},
          {at.x, std::max(0.074, 0.52 * at.y), at.z + 0.045}, 0.013, dark_);

    Node3D& axis = root_.add<Node3D>("Tube");
    // The launcher's elevation and the tube's own pitch add up before the limit applies: 31 and 60
    // give 80, not 91.
    const double pitch = clamp(elevation + tube.pitch, -27, 80);
    axis.set_pose({ahead * rotation(Angles{.tilt = pitch, .yaw = tube.yaw}), at});
    Geometry::mesh(axis, "Barrel", tube_mesh(), {});
    Geometry::mesh(axis, "Collar", collar_mesh(), {}, {0, 0, 0.047});
    Geometry::mesh(axis, "Liner", liner_mesh(), {});
    Geometry::mesh(axis, "Breech block", block_mesh({0.098, 0.048, 0.051}, 0.01), dark_, {0, -0.049, 0.119});
    // At this place the can reaches from −0.111 to 0.082, between the rim at −0.1455 and the
    // bottom of the bore at 0.118.
    MeshNode& round = Geometry::mesh(axis, "Grenade", canister_mesh(), {}, {0, 0, -0.019});
    // Narrows the can from 0.047 to about 0.0385, within the bore's 0.04; its length stays.
    round.set_scale({0.82, 0.82, 1});
    // An empty tube has the node as well, only hidden, so LauncherModel::Tube::round can be filled
    // in for either state.
    round.set_visible(tube.loaded);
    Node3D& muzzle = axis.add<Node3D>("Muzzle");
    muzzle.set_position({0, 0, -MUZZLE});
    const Vec3 low{-0.071, -0.071, -0.145};
    return {.axis = axis,
            .muzzle = muzzle,
            .round = round,
            .loaded = tube.loaded,
            .bounds = {low, low + Vec3(0.142, 0.142, 0.298)}};
  }

  Box bounds() const {
    const Vec3 low{-size_.x / 2, 0.009, -0.38 * size_.z};
    return {low, low + Vec3(size_.x, 0.069, 0.76 * size_.z)};
  }

 private:
  MeshNode& block(std::string_view name, const Vec3& size, const Vec3& at, double bevel,
                  const MaterialRef& paint = {}) {
    return Geometry::mesh(root_, name, block_mesh(size, bevel), paint ? paint : steel_, at);
  }

  void add_lug(const Vec3& at) {
    static const MeshRef head =
        Mesh::make(Shapes::cylinder({.bottom = 0.017, .top = 0.017, .height = 0.019, .sides = 6}));
    block("Lug", {0.092, 0.034, 0.166}, at, 0.018);
    for (const double along : {-0.045, 0.045})
      Geometry::mesh(root_, "Fastener", head, fastener_paint(), at + Vec3(0, 0.022, along));
  }

  void add_guard(double half, double rail) {
    // The 0.05 is room for the roof, whose top lies 0.0505 above the walls: a launcher 0.3 high
    // gets walls of 0.25.
    const double height = std::min(0.355, size_.y - 0.05);
    for (const double side : {-1, 1})
      block("Guard wall", {0.044, height, 0.38}, {side * (half - 0.018), height / 2, 0.008}, 0.021);
    block("Guard roof", {0.93 * rail, 0.047, 0.37}, {0, height + 0.027, 0.013}, 0.018);
    block("Guard face", {0.91 * rail, 0.55 * height, 0.041}, {0, 0.44 * height, 0.173}, 0.015, dark_);
  }

  Node3D& root_;
  std::int64_t pattern_;
  Vec3 size_;
  MaterialRef steel_, dark_;
};

// The direction that the tubes look in before they are turned and raised: away from a wall,
// on a roof to the launcher's own front.
Basis base_direction(const Vec3& up) {
  // About 45.6° of lean. Two cases are needed because a direction along `up` slides to nothing: on
  // a level roof that happens to the launcher's UP, on an upright wall it can happen to its
  // FORWARD. A mount leaning by 60° has up.y = 0.5 and counts as a wall.
  constexpr double STEEP = 0.7;  // cosine
  const bool on_wall = up.y < STEEP;
  return facing(normalized(slide(on_wall ? UP : FORWARD, up)), up);
}

}  // namespace

LauncherModel build(Node3D& root, const Dict& launcher, const Vec3& up, const MaterialRef& steel,
                    const MaterialRef& dark) {
  Dict part = launcher.shallow();
  const Dict smoke = configure(part);
  Builder builder(root, part, steel, dark);
  builder.add_bracket();
  LauncherModel model{.bounds = builder.bounds()};
  // The azimuth turns about the vehicle's up and not the plate's, so on a leaning plate elevations
  // are still measured from the level.
  const Basis ahead = base_direction(up) * rotation(UP, radians(smoke.real("azimuth")));
  for (const Tube& tube : arrangement(part))
    model.tubes.push_back(builder.add_tube(tube, ahead, smoke.real("elevation", 31)));
  return model;
}

// A can with a light band at each end.
MeshRef canister_mesh() {
  static const MeshRef mesh = [] {
    constexpr std::array<Station, 6> PROFILE{
        {{0, 0.101}, {0.039, 0.101}, {0.047, 0.09}, {0.047, -0.078}, {0.036, -0.092}, {0, -0.092}}};
    MeshSurface can;
    // Each pair of stations is lathed apart, so neighbouring bands share no corners and their
    // colours meet in a sharp edge. Of the five bands, numbers 1 and 3 are the light ones.
    for (std::size_t i = 0; i + 1 < PROFILE.size(); ++i) {
      MeshSurface part = Geometry::lathe(std::span(PROFILE).subspan(i, 2), FACETS);
      part.colors.assign(part.positions.size(), hex_color(i % 2 == 0 ? "647266" : "b3ad86"));
      add_surface(can, part);
    }
    return Mesh::make(std::move(can),
                      Material::make({.vertex_colors = true, .metallic = 0.35, .roughness = 0.67}));
  }();
  return mesh;
}

}  // namespace tess::SmokeArt
