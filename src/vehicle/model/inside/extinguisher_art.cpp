/*
 * Models a fire extinguisher from a turned bottle and small primitives, with the bottle scaled by
 * its variant's entry in SIZES. build() hangs the parts on the given parent and returns handles to
 * the two that change later. show_spent() repaints the vessel and drops the lever through those
 * handles, and passes over one that is empty.
 */
#include "vehicle/model/inside/extinguisher_art.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/modules/extinguisher.hpp"

namespace tess::ExtinguisherArt {

using namespace Extinguisher;

namespace {

using Geometry::box;
using Geometry::cylinder;
using Geometry::material;

constexpr const char* COATED_STEEL = "assets/finish/coated-steel.png";

double bottle_radius(const Vec3& size) {
  return 0.34 * size.z;
}
double bottle_height(const Vec3& size) {
  return 0.78 * size.y;
}

// The same for all bottles of a variant.
const MeshRef& bottle(int variant) {
  // Both variants are built at the first call and only looked up afterwards, so `variant` must be
  // 0 or 1.
  static const std::array<MeshRef, 2> meshes = [] {
    // Shares of radius and height, listed from the bottom up. The first and last points lie on the
    // axis and so close the bottle.
    constexpr std::array<Vec2, 9> PROFILE{{{0, -0.5},
                                           {0.72, -0.5},
                                           {0.94, -0.46},
                                           {1, -0.39},
                                           {1, 0.32},
                                           {0.96, 0.4},
                                           {0.72, 0.46},
                                           {0.34, 0.49},
                                           {0, 0.49}}};
    std::array<MeshRef, 2> made;
    for (int i = 0; i < 2; ++i) {
      std::vector<Vec2> profile;
      for (const Vec2& point : PROFILE)
        profile.push_back(point * Vec2(bottle_radius(SIZES[i]), bottle_height(SIZES[i])));
      // turned() is given the outline from the top down.
      std::ranges::reverse(profile);
      made[i] = Machined::turned(profile, 16);
    }
    return made;
  }();
  return meshes[variant];
}

MeshNode& along_z(MeshNode& upright) {
  upright.set_tilt(90);
  return upright;
}

void add_hose(Node& parent, const Vec3& from, const Vec3& to, double radius, const MaterialRef& paint) {
  // The leg is centred between its ends, so the extra 0.007 lets it stick out by 0.0035 at each,
  // and neighbours overlap at a bend.
  MeshNode& leg = cylinder(parent, "Discharge hose", radius, distance(from, to) + 0.007, {}, paint, 8);
  leg.set_pose({standing_on(normalized(to - from)), (from + to) / 2.0});
}

}  // namespace

BottleModel build(Node& parent, const Dict& part) {
  const int kind = variant(part);
  const Vec3 size = SIZES[kind];
  const double r = bottle_radius(size), h = bottle_height(size);
  // The bottle's middle lies 0.07 of the height below the origin. Half of its 0.78 brings the
  // valve to 0.32 of size.y.
  const Vec3 middle{0, -0.07 * size.y, 0}, valve = middle + Vec3(0, h / 2, 0);
  const MaterialRef steel = material(hex_color("4c4b40"), 0.52, 0.67),
                    rubber = material(hex_color("292b28"), 0.02, 0.89),
                    brass = material(hex_color("938253"), 0.62, 0.46),
                    plate = material(hex_color("b3a17b"), 0.28, 0.85);

  BottleModel model;
  MeshNode& vessel =
      Geometry::mesh(parent, "Painted pressure vessel", bottle(kind),
                     Geometry::finish(hex_color("8c4831"), COATED_STEEL, 4.5, 0.24, 0.63, false), middle);
  // The turned mesh has its axis along z; this stands it upright.
  vessel.set_tilt(-90);
  model.vessel = &vessel;
  box(parent, "Wall mounting spine", {1.62 * r, 0.8 * h, 0.016}, middle + Vec3(0, 0, r + 0.012), steel);
  for (const double height : {-0.27, 0.23}) {
    const Vec3 band = middle + Vec3(0, height * h, 0);
    // The band bites 0.001 into the bottle and stands 0.005 proud of it. The buckle faces the
    // room, the rivets the wall.
    Machined::ring(parent, "Steel retaining band", {.outer = r + 0.005, .inner = r - 0.001, .length = 0.026},
                   Machined::Along::Y, band, steel);
    box(parent, "Retaining buckle", {0.047, 0.033, 0.013}, band - Vec3(0, 0, r + 0.006), brass);
    along_z(cylinder(parent, "Mount rivet", 0.008, 0.019, band + Vec3(0.044, -0.037, r + 0.014), brass, 6));
  }
  cylinder(parent, "Threaded valve neck", 0.024, 0.028, valve, brass, 8);
  box(parent, "Cast valve", {0.062, 0.027, 0.04}, valve + Vec3(0, 0.014, 0), brass);
  MeshNode& lever = box(parent, "Squeeze lever", {0.102, 0.012, 0.026}, valve + Vec3(0.023, 0.033, 0), steel);
  lever.set_roll(degrees(0.19));
  model.lever = &lever;
  along_z(cylinder(parent, "Safety pin", 0.008, 0.05, valve + Vec3(-0.019, 0.024, -0.004), steel, 8));

  // Corners of the hose; each neighbouring pair becomes one straight leg. Variant 0 stops after
  // the second, so its nozzle hangs beside the valve.
  std::vector<Vec3> hose{valve + Vec3(-0.024, 0.013, 0), valve + Vec3(-r - 0.012, -0.009, -0.011)};
  if (kind == 1) {  // it runs down the bottle's side
    hose.push_back(middle + Vec3(-r - 0.027, 0.28 * h, -0.018));
    hose.push_back(middle + Vec3(-r - 0.027, -0.2 * h, -0.023));
    hose.push_back(middle + Vec3(-r - 0.011, -0.3 * h, -0.028));
  }
  for (std::size_t i = 1; i < hose.size(); ++i) add_hose(parent, hose[i - 1], hose[i], 0.009, rubber);
  add_hose(parent, hose.back(), hose.back() + Vec3(0.012, -0.038, 0), 0.013, brass);
  box(parent, "Stamped instruction plate", {0.058, 0.072, 0.003}, middle + Vec3(0, -0.008, -r), plate);
  return model;
}

void BottleModel::show_spent() {
  if (vessel) vessel->material = Geometry::finish(hex_color("504b42"), COATED_STEEL, 4.5, 0.24, 0.74, false);
  // The lever was built at 0.19 rad, about 11 degrees; it now tips the other way, to about -14.
  if (lever) lever->set_roll(degrees(-0.24));
}

}  // namespace tess::ExtinguisherArt
