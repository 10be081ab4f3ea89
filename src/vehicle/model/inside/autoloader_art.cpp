/*
 * Puts the housing of an autoloader into a module as one mesh of unit size, stretched by the
 * node's scale. A bustle's housing is assembled here from boxes and bars gathered by paint, in a
 * full or a compact form; other loaders take a ready mesh. The result is kept for each pairing of
 * form and loader group.
 */
#include "vehicle/model/inside/autoloader_art.hpp"

#include <map>

#include "engine/render/shapes.hpp"
#include "vehicle/model/common/machined.hpp"
#include "vehicle/model/guns/assets.hpp"

namespace tess::AutoloaderArt {

namespace {

// Two rows of rounds behind the turret, in a box of unit size.
class BustleHousing {
 public:
  // The paints are initialised with the members, before this body runs, so the steps can already
  // use them.
  explicit BustleHousing(bool compact) : compact_(compact) {
    add_frame();
    add_sides();
    add_slots();
  }

  MeshRef mesh() const { return parts_.mesh(); }

 private:
  void add_frame() {
    box({0.96, 0.105, 0.97}, {0, -0.447, 0}, rail_);
    box({0.94, 0.73, 0.064}, {0, 0, 0.451}, insert_);
    box({0.94, 0.088, 0.1}, {0, 0.447, 0.442}, painted_);
  }

  void add_sides() {
    for (const double side : {-1, 1}) {
      // The roll changes sign with the side, so the two walls lean by about 3.2° as mirror images.
      box({0.074, 0.8, 0.923}, {0.446 * side, -0.022, -0.018}, painted_, degrees(-0.055) * side);
      box({0.13, 0.075, 0.91}, {0.418 * side, 0.462, 0.004}, rail_);
      box({0.082, 0.89, 0.056}, {0.439 * side, -0.006, -0.465}, rail_);
      if (compact_) continue;
      box({0.02, 0.104, 0.69}, {0.476 * side, 0.164, 0.011}, rail_);    // a rib
      box({0.049, 0.144, 0.073}, {0.474 * side, -0.19, 0.3}, insert_);  // a clasp
      for (const double z : {-0.3, 0.3}) {
        const Transform across = pose_at({0.482 * side, -0.21, z}, {0, 90, 0});
        parts_.add(*Machined::bar(0.017, 0.022, 6), across, rail_);
      }
    }
  }

  void add_slots() {
    for (const double y : {-0.316, -0.008}) {
      // Seven bars at a pitch of 0.127 run from x = −0.381 to 0.381 and leave six gaps in each of
      // the two rows.
      for (int i = 0; i < 7; ++i) box({0.02, 0.075, 0.845}, {0.127 * (i - 3), y, 0.031}, rail_);
      if (!compact_) box({0.79, 0.065, 0.039}, {0, y, 0.413}, painted_);  // what stops the rounds
    }
    if (compact_) return;
    for (int i = 0; i < 5; ++i) box({0.256, 0.035, 0.022}, {0.24, 0.1 * (i - 2), 0.49}, rail_);
  }

  void box(const Vec3& size, const Vec3& at, const MaterialRef& paint, double roll = 0) {
    static const MeshRef PLAIN = Mesh::make(Shapes::box(Vec3(1.0)));
    const Transform place = pose_at(at, {0, 0, roll});
    // Compact boxes are one plain cube stretched before it is rolled, which keeps the corners
    // square. Full ones are made at their size.
    if (compact_)
      parts_.add(*PLAIN, place * scaled(size), paint);
    else
      parts_.add(*Machined::block(size), place, paint);
  }

  bool compact_;
  Geometry::Batches parts_;
  MaterialRef painted_ = Geometry::material(hex_color("606c61"), 0.36, 0.69);
  MaterialRef rail_ = Geometry::material(hex_color("838677"), 0.48, 0.61);
  MaterialRef insert_ = Geometry::material(hex_color("3d4641"), 0.24, 0.78);
};

}  // namespace

MeshNode& build(Node& parent, ModuleKind loader, const Vec3& size, bool compact) {
  const bool bustle = loader == ModuleKind::BUSTLE_LOADER;
  static std::map<std::pair<bool, bool>, MeshRef> known;
  // Size is no part of the key, because the meshes fill a unit box. Whoever changes one changes it
  // for every housing that shares it.
  MeshRef& mesh = known[{bustle, compact}];
  if (!mesh) {
    mesh = bustle ? BustleHousing(compact).mesh()
                  : Assets::mesh(compact ? "carousel_carrier_low" : "carousel_carrier");
  }
  MeshNode& housing = Geometry::mesh(parent, "装弹机壳体", mesh, {});
  housing.set_scale(size);
  if (compact) housing.shadow = Casting::OFF;
  return housing;
}

}  // namespace tess::AutoloaderArt
