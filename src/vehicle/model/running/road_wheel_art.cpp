#include "vehicle/model/running/road_wheel_art.hpp"

#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"

namespace tess::RoadWheelArt {

namespace {

using Geometry::Station;

const Basis ALONG_X = rotation(Angles{0, -90, 0});  // z becomes −x

MeshSurface around_x(std::span<const Station> stations, int sides) {
  MeshSurface turned;
  add_surface(turned, Geometry::lathe(stations, sides), {ALONG_X, {}});
  return turned;
}

// ---- Tyres

constexpr int SIDES = 40;
constexpr double NO_TREAD = 0.03;  // m of error from which on it isn't drawn

MeshSurface tire_wall() {
  constexpr double HALF = TIRE_WIDTH / 2;
  // From the bead out over the shoulder, across below the tread, and back in.
  constexpr std::array<Station, 12> PROFILE{{{0.262, 0.118},
                                             {0.29, 0.133},
                                             {0.345, 0.153},
                                             {0.402, HALF},
                                             {0.448, 0.146},
                                             {0.474, 0.124},
                                             {0.474, -0.124},
                                             {0.448, -0.146},
                                             {0.402, -HALF},
                                             {0.345, -0.153},
                                             {0.29, -0.133},
                                             {0.262, -0.118}}};
  MeshSurface wall = around_x(PROFILE, SIDES);
  // Corners in its outline are what one sees first, from afar too. Once the tread is gone it is as large
  // as with it.
  const auto plain = [](double radius, int sides) {
    const std::array<Station, 6> profile{{{0.262, 0.118},
                                          {0.86 * radius, HALF},
                                          {radius, 0.124},
                                          {radius, -0.124},
                                          {0.86 * radius, -HALF},
                                          {0.262, -0.118}}};
    return around_x(profile, sides);
  };
  add_reduced(wall, plain(0.474, 20), 0.01);
  add_reduced(wall, plain(0.494, 16), NO_TREAD);
  add_reduced(wall, plain(0.494, 10), 0.12);
  return wall;
}

// A block of rubber on the tyre: `turn` around the axle, `x` along it, `skew` across the running direction.
void add_lug(MeshSurface& tread, double turn, double x, double skew, const Vec3& size) {
  static const MeshSurface BLOCK = [] {  // without the face that sits on the tyre
    MeshSurface box = Shapes::box(Vec3(1)), open;
    dissolve_index(box);
    for (std::size_t i = 0; i < box.positions.size(); ++i) {
      if (box.normals[i].y < -0.5) continue;
      open.positions.push_back(box.positions[i]);
      open.normals.push_back(box.normals[i]);
    }
    make_index(open);
    return open;
  }();
  const Transform stands = Transform{rotation(RIGHT, turn), {}} * at({x, TIRE_RADIUS - size.y / 2, 0}) *
                           Transform{rotation(UP, skew), {}};
  add_surface(tread, BLOCK, stands * scaled(size));
}

// From some metres a tread is a row of bars on each side, then a band, and from afar nothing: the tyre
// below it grows.
MeshSurface with_coarser(MeshSurface tread, const MeshSurface& bars) {
  constexpr std::array<Station, 4> BAND{{{0.476, 0.155}, {0.492, 0.13}, {0.492, -0.13}, {0.476, -0.155}}};
  add_reduced(tread, bars, 0.004);
  add_reduced(tread, around_x(BAND, 20), 0.014);
  tread.reduced.push_back({.error = NO_TREAD});
  return tread;
}

MeshSurface road_tread() {  // ribs that run around, cut by fine sipes
  MeshSurface tread;
  constexpr int BLOCKS = 54;
  for (int i = 0; i < BLOCKS; ++i) {
    const double turn = i * TAU / BLOCKS, length = TAU * TIRE_RADIUS / BLOCKS;
    for (int rib = -2; rib <= 2; ++rib)
      add_lug(tread, turn + (rib % 2 == 0 ? 0 : 0.5) * TAU / BLOCKS, rib * 0.051, 0,
              {0.043, 0.032, length * 0.86});
  }
  MeshSurface ribs;  // the sipes are too fine to be seen
  for (int rib = -2; rib <= 2; ++rib) {
    const double x = rib * 0.051;
    const std::array<Station, 4> PROFILE{
        {{0.47, x + 0.0215}, {0.5, x + 0.0215}, {0.5, x - 0.0215}, {0.47, x - 0.0215}}};
    add_surface(ribs, around_x(PROFILE, 24));
  }
  return with_coarser(std::move(tread), ribs);
}

MeshSurface chevrons(int count, double height, double thickness, double skew) {
  MeshSurface tread, bars;
  for (int i = 0; i < count; ++i) {
    for (const int side : {-1, 1}) {
      const double turn = (i + (side < 0 ? 0 : 0.5)) * TAU / count;
      add_lug(tread, turn, side * 0.066, side * skew, {0.142, height, thickness});
      add_lug(bars, turn, side * 0.074, side * skew, {0.158, height, thickness});
      add_lug(tread, turn + side * 0.02, side * 0.138, side * skew * 0.4,
              {0.03, height * 1.25, thickness * 1.15});
    }
  }
  return with_coarser(std::move(tread), bars);
}

// ---- Rims

void add_bolts(MeshSurface& bare, int count, double ring, double x) {
  static constexpr std::array<Station, 3> NUT{{{0.0105, 0.012}, {0.0105, -0.01}, {0, -0.012}}};
  const MeshSurface nut = around_x(NUT, 6);
  for (int i = 0; i < count; ++i) {
    const double turn = i * TAU / count;
    add_surface(bare, nut, at({x, ring * std::cos(turn), ring * std::sin(turn)}));
  }
}

Rim make_rim(int kind) {
  // The outer face looks to +x: low z of the profile.
  static constexpr std::array<Station, 9> PRESSED{{{0.262, 0.16},
                                                   {0.266, 0.15},
                                                   {0.246, 0.13},
                                                   {0.24, -0.1},
                                                   {0.262, -0.168},
                                                   {0.266, -0.175},
                                                   {0.238, -0.15},
                                                   {0.15, -0.06},
                                                   {0.075, -0.1}}};
  static constexpr std::array<Station, 9> SPLIT{{{0.262, 0.16},
                                                 {0.266, 0.15},
                                                 {0.246, 0.13},
                                                 {0.24, -0.1},
                                                 {0.264, -0.17},
                                                 {0.266, -0.175},
                                                 {0.215, -0.165},
                                                 {0.2, -0.085},
                                                 {0.08, -0.085}}};
  static constexpr std::array<Station, 9> HEAVY{{{0.262, 0.16},
                                                 {0.266, 0.15},
                                                 {0.246, 0.13},
                                                 {0.24, -0.1},
                                                 {0.262, -0.168},
                                                 {0.266, -0.175},
                                                 {0.225, -0.16},
                                                 {0.17, -0.14},
                                                 {0.09, -0.165}}};
  const auto& profile = kind == 1 ? SPLIT : kind == 2 ? HEAVY : PRESSED;
  MeshSurface disc = around_x(profile, SIDES);
  if (kind == 2) {  // ribs between the nuts
    for (int i = 0; i < 8; ++i) {
      const double turn = (i + 0.5) * TAU / 8;
      Geometry::add_box(disc, {0.02, 0.11, 0.024},
                        Transform{rotation(RIGHT, turn), {}} * at({0.157, 0.165, 0}));
    }
  }
  static constexpr std::array<Station, 5> CAP{
      {{0.092, -0.08}, {0.09, -0.125}, {0.06, -0.17}, {0.048, -0.178}, {0, -0.18}}};
  MeshSurface bare = around_x(CAP, 20);
  add_bolts(bare, kind == 0 ? 8 : 10, 0.125, kind == 1 ? 0.095 : kind == 2 ? 0.158 : 0.092);
  if (kind == 1) add_bolts(bare, 16, 0.232, 0.172);  // hold both halves together
  return {Mesh::make(std::move(disc)), Mesh::make(std::move(bare))};
}

}  // namespace

const Tire& tire(int kind) {
  static const std::array<Tire, 3> tires = [] {
    const MeshRef wall = Mesh::make(tire_wall());
    return std::array<Tire, 3>{{{wall, Mesh::make(road_tread())},
                                {wall, Mesh::make(chevrons(30, 0.036, 0.052, 0.42))},
                                {wall, Mesh::make(chevrons(21, 0.05, 0.062, 0.62))}}};
  }();
  return tires[std::clamp(kind, 0, 2)];
}

const Rim& rim(int kind) {
  static const std::array<Rim, 3> rims{make_rim(0), make_rim(1), make_rim(2)};
  return rims[std::clamp(kind, 0, 2)];
}

MeshRef link(Link kind) {
  static const std::array<MeshRef, 3> links = [] {
    constexpr std::array<Station, 8> SHAFT{{{0, 0},
                                            {0.062, -0.002},
                                            {0.062, -0.09},
                                            {0.045, -0.12},
                                            {0.045, -0.88},
                                            {0.062, -0.91},
                                            {0.062, -0.998},
                                            {0, -1}}};
    MeshSurface arm;  // two bars that meet at the knuckle
    for (const int side : {-1, 1}) {
      const Vec3 foot{side * 0.11, 0, 0}, tip{side * 0.018, 0, -1};
      Geometry::add_box(arm, {0.04, 0.05, distance(foot, tip)}, {facing(tip - foot), (foot + tip) / 2.0});
    }
    Geometry::add_box(arm, {0.27, 0.058, 0.06}, at({0, 0, -0.03}));
    constexpr std::array<Station, 8> DAMPER{{{0, 0},
                                             {0.05, -0.004},
                                             {0.05, -0.52},
                                             {0.036, -0.55},
                                             {0.024, -0.56},
                                             {0.024, -0.94},
                                             {0.04, -0.96},
                                             {0, -1}}};
    MeshSurface spring = Geometry::lathe(DAMPER, 10);
    for (int i = 0; i < 7; ++i) {  // coils, without their inner sides
      const double z = -0.12 - 0.11 * i;
      const std::array<Station, 3> coil{{{0.06, z + 0.012}, {0.082, z}, {0.06, z - 0.012}}};
      add_surface(spring, Geometry::lathe(coil, 10));
    }
    return std::array<MeshRef, 3>{Mesh::make(Geometry::lathe(SHAFT, 14)), Mesh::make(std::move(arm)),
                                  Mesh::make(std::move(spring))};
  }();
  return links[kind];
}

}  // namespace tess::RoadWheelArt
