/*
 * Builds the equipment of a service place out of plain boxes and cylinders, then hangs a lamp
 * above it. The helpers fill one shared collection, and ready() turns it into a single mesh once
 * all have run. Sizes and places are metres around the bay's origin; parts that exist on both
 * sides are mirrored by a factor of −1 or 1.
 */
#include "workshop/hall/service_bay.hpp"

#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"

namespace tess {

namespace {

// Everything is drawn as one mesh.
class Equipment {
 public:
  const MaterialRef steel = Geometry::material(hex_color("4d5750"), 0.25),
                    iron = Geometry::material(hex_color("1d2022"), 0.17),
                    safety = Geometry::material(hex_color("c08a2b"), 0.18),
                    pale = Geometry::material(hex_color("b4b8b6"), 0.12);

  void box(const Vec3& size, const Vec3& at, const MaterialRef& paint, const Basis& turned = Basis(1.0)) {
    parts_.add(*Mesh::make(Shapes::box(size)), {turned, at}, paint);
  }
  void cylinder(double radius, double height, const Vec3& at, const MaterialRef& paint, int sides) {
    const Shapes::Cylinder shape{.bottom = radius, .top = radius, .height = height, .sides = sides};
    parts_.add(*Mesh::make(Shapes::cylinder(shape)), tess::at(at), paint);
  }
  MeshRef mesh() const { return parts_.mesh(); }

 private:
  Geometry::Batches parts_;
};

void add_floor(Equipment& all, double side) {
  all.box({0.37, 0.018, 7.7}, {3.95 * side, -0.015, 0}, all.iron);  // a drain, and its grate
  // The bars lie evenly around the middle: i − 8.5 runs from −8.5 to 8.5, so their centres reach
  // from −3.57 to 3.57 m, within the 7.7 m of the drain.
  for (int i = 0; i < 18; ++i)
    all.box({0.3, 0.025, 0.048}, {3.95 * side, -0.004, (i - 8.5) * 0.42}, all.steel);
  for (int i = 0; i < 9; ++i)
    all.box({0.12, 0.013, 0.25}, {side * (2.16 + 0.14 * i), 0.124, -4.16}, all.safety, rotation(UP, 0.65));
  for (const double z : {-2.75, 2.75}) all.box({0.52, 0.015, 0.33}, {2.96 * side, 0.126, z}, all.steel);
}

// Posts, beam and hoist share this depth; moving one of them alone would pull the crane apart.
constexpr double CRANE_Z = 4.45;

void add_crane_post(Equipment& all, double side) {
  const double x = 4.75 * side;
  all.box({0.92, 0.27, 1.58}, {x, 0.13, CRANE_Z}, all.iron);
  all.box({0.34, 4.69, 0.39}, {x, 2.42, CRANE_Z}, all.safety);
  all.box({0.76, 0.32, 0.49}, {x, 4.38, CRANE_Z}, all.steel);
  // The post's face lies at 4.45 − 0.195 = 4.255. These plates reach from 4.238 to 4.256, so they
  // stand 1 mm proud and do not flicker against it.
  for (int i = 0; i < 4; ++i) all.box({0.35, 0.1, 0.018}, {x, 0.35 + 0.2 * i, 4.247}, all.iron);
}

void add_hoist(Equipment& all) {
  all.box({9.96, 0.44, 0.26}, {0, 4.73, CRANE_Z}, all.safety);
  for (const double y : {4.53, 4.96}) all.box({10, 0.083, 0.44}, {0, y, CRANE_Z}, all.safety);
  all.box({0.78, 0.34, 0.58}, {-1.48, 4.39, CRANE_Z}, all.steel);
  // The cable runs from 3.405 to 4.235 m, 15 mm into the block below and into the trolley above,
  // so that no gap shows.
  all.cylinder(0.014, 0.83, {-1.48, 3.82, CRANE_Z}, all.iron, 6);
  all.box({0.27, 0.2, 0.24}, {-1.48, 3.32, CRANE_Z}, all.safety);
  all.box({0.13, 0.19, 0.1}, {-1.52, 3.16, CRANE_Z}, all.steel, rotation(BACK, -0.35));
}

void add_bench(Equipment& all, const Vec3& at) {
  all.box({1.78, 0.12, 0.7}, at + Vec3{0, 0.94, 0}, all.steel);
  for (const double x : {-0.73, 0.73}) all.box({0.11, 0.91, 0.59}, at + Vec3{x, 0.47, 0}, all.iron);
  all.box({1.62, 0.083, 0.6}, at + Vec3{0, 0.31, 0}, all.steel);
  all.box({0.31, 0.22, 0.26}, at + Vec3{-0.41, 1.1, -0.12}, all.safety);  // a vice
  all.box({0.35, 0.095, 0.2}, at + Vec3{-0.41, 1.23, -0.12}, all.iron);
  for (const int i : {0, 1}) {  // gas for welding
    const Vec3 bottle = at + Vec3{1.02 + 0.32 * i, 0.57, 0.43};
    all.cylinder(0.13, 1.08, bottle, i == 0 ? all.steel : all.safety, 10);
    all.cylinder(0.037, 0.13, bottle + UP * 0.58, all.pale, 8);
  }
}

void add_pallet(Equipment& all, const Vec3& at) {
  for (const double x : {-0.42, 0.0, 0.42}) all.box({0.12, 0.13, 0.88}, at + Vec3{x, 0.07, 0}, all.steel);
  for (const double z : {-0.33, 0.0, 0.33}) all.box({1.2, 0.06, 0.17}, at + Vec3{0, 0.17, z}, all.pale);
  for (const double x : {-0.28, 0.28}) {
    // The slats end at 0.17 + 0.03 = 0.2 m, which is where the bins begin: 0.43 − 0.23.
    const Vec3 bin = at + Vec3{x, 0.43, 0};
    all.box({0.52, 0.46, 0.57}, bin, all.steel);
    all.box({0.54, 0.07, 0.62}, bin + UP * 0.24, all.iron);
  }
}

}  // namespace

void ServiceBay::ready() {
  Equipment all;
  for (const double side : {-1, 1}) {
    add_floor(all, side);
    add_crane_post(all, side);
  }
  add_hoist(all);
  add_bench(all, {-4.9, 0, 3.05});
  add_pallet(all, {4.75, 0, 3.4});
  // Taken only now, as the mesh has to hold what all the helpers above have added.
  add<MeshNode>("Equipment", all.mesh());

  LampNode& lamp = add<LampNode>("Task light");
  const Vec3 from{-1.5, 5.8, -2.5}, to{0, 1, 0};
  // The lamp hangs above and to one side, and is turned to a point 1 m over the origin.
  lamp.set_pose({facing(to - from), from});
  lamp.color = hex_color("ffe2b8");
  lamp.energy = 2.18;
  lamp.range = 12;
  lamp.cone = 44;
  lamp.falloff = 0.8;
}

}  // namespace tess
