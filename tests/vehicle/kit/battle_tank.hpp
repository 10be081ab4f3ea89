/*
 * Builds a heavily fitted tank for tests, along with helpers that find a spot on a host's face and
 * hang parts there. battle_tank() starts from sample_tank(), adds wheels and modules, then armour,
 * hatches, weapons, optics and interior parts. Mount frames are taken once for most of this and
 * again for the reactive tiles. Host 0 is the hull and host 1 the turret.
 */
#pragma once

#include "vehicle/compiler/clearance.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {

// The nearest face of a host, looked for from a point in vehicle space.
inline MountSpot spot_near(const MountFrames& frames, const Vec3& at, int host, int face) {
  // The answer is used unchecked, so the host must have that face among the frames.
  return *Plate::nearest(frames, at, {.host = host, .face = face, .floors = true});
}

inline Dict composite_module(const MountSpot& spot, double width, double height, bool inside = false) {
  const Dict scheme{{"name", "复合板"},
                    {"shell", 6.0},
                    {"layers", Array{Dict{{"material", "ceramic"}, {"mm", 20.0}},
                                     Dict{{"material", "fiber"}, {"mm", 15.0}}}}};
  Dict part = Composite::make(scheme, 0, inside, true);
  // The size replaces whatever make() chose, and is set before the part is attached.
  part.merge({{"width", width}, {"height", height}});
  Plate::attach(part, *spot.frame, spot.point, true, 0);
  return part;
}

// Hung beside the hull, clear of the tracks.
inline Dict skirt(const Dict& design, const MountSpot& spot, int kind) {
  Dict plate = External::fresh(kind);
  const Basis& facing = spot.frame->basis;
  // Stands 10 cm off the face, along its outward axis.
  const Transform beside{facing, spot.point + facing[2] * 0.1};
  // Installed twice: separate_running() is given a plate that already hangs somewhere, and the
  // second call takes the origin it returns while keeping the facing.
  External::install(plate, *spot.frame, spot.point, beside);
  External::install(plate, *spot.frame, spot.point,
                    {facing, Clearance::separate_running(design, plate, beside)});
  return plate;
}

// A tank with some of everything: this is what a player's finished vehicle asks of the compiler.
inline Dict battle_tank() {
  const Dict design = sample_tank(1);
  const auto sides = {-1.0, 1.0};
  for (const int side : {0, 1})
    for (int i = 0; i < 3; ++i) Design::add_wheel(design, side);
  // A second AMMO and a second FUEL, as equipped() has put in one of each.
  add_modules(design,
              {ModuleKind::AMMO, ModuleKind::EXTINGUISHER, ModuleKind::FUEL, ModuleKind::RADIO_OPERATOR});

  // Each part is a handle, so this sets the capacity in the design itself, for both AMMO modules.
  for (Dict part : records(design, "modules"))
    if (module_kind(part) == ModuleKind::AMMO) part.set("capacity", 24.0);

  // A copy that later additions leave as it is, so spots do not depend on the order in which parts
  // go on.
  const auto frames = *Plate::frames(design, true);
  const auto put = [&](std::string_view list, const Dict& part) { WeaponLayout::insert(design, list, part); };
  const Vec3 turret = WeaponLayout::host_pose(design, 1).origin;
  // From here on, face 2 goes with the left side (-1) and face 3 with the right (1).
  for (const double side : sides) {
    const Vec3 out = RIGHT * side;
    put("hatches", [&] {
      Dict hatch = Hatch::defaults(side < 0 ? "hatch_round" : "cupola_modern");
      hatch.merge({{"turret_id", 1.0},
                   {"width", 0.6},
                   {"length", 0.6},
                   {"p", numbers(Vec3(0.34 * side, 0.77, 0.3))}});
      return hatch;
    }());
    Mounts::add_accessory(design, Smoke::KIND,
                          spot_near(frames, turret + out * 2.0 + Vec3(0, 0.4, 0.55), 1, side < 0 ? 2 : 3));
    put("armor",
        composite_module(spot_near(frames, turret + Vec3(side, 0.4, -0.35), 1, side < 0 ? 2 : 3), 0.5, 0.3));
    // Five plates 0.9 m apart, from z = -1.8 to 1.8; the rearmost is of kind 5.
    for (int i = -2; i <= 2; ++i) {
      put("armor", skirt(design, spot_near(frames, Vec3(3 * side, -0.2, i * 0.9), 0, side < 0 ? 2 : 3),
                         i == 2 ? 5 : 0));
    }
  }
  put("armor", composite_module(spot_near(frames, {0, 0.3, -4}, 0, 4), 1.2, 0.4));
  Mounts::add_armor(design, 3, Mounts::ChosenSurface{{0, -0.3, 4}, 0, 6});
  Mounts::add_accessory(design, "dec033", spot_near(frames, turret + Vec3(0, 2, 0.6), 1, 0));
  design.array("optics").push(Observation::recommend(design, 2, {-0.5, 0.6, -2}, 0));
  design.array("optics").push(Observation::recommend(design, 6, turret + Vec3(0, 0.8, -0.5), 1));
  Mounts::install_machine_gun(design, 1, 0, MG::COAX, 2);
  Mounts::install_machine_gun(design, 1, 2, MG::ROOF, 0);

  // Taken from the design as it is now, with the modules and skirts already on it.
  const auto surfaces = *ReactiveMounts::frames(design);
  for (int i = -2; i <= 2; ++i) {
    // Five tiles 0.4 m apart, from x = -0.8 to 0.8.
    const MountSpot spot = spot_near(surfaces, {0.4 * i, -0.3, -4}, 0, 5);
    put("armor", ReactiveMounts::fit(0, *spot.frame, spot.point, surfaces));
  }
  InteriorLayout::add(design, InteriorLayout::BOARDS, InteriorLayout::board("BH05", 0, {0, 0, 1.2}));
  // Uses the first surface in the map, so the turret must have at least one.
  InteriorLayout::add(design, InteriorLayout::LINERS,
                      InteriorLayout::liner("SL01", 1, InteriorLayout::surfaces(design, 1)->begin()->first));
  return design;
}

}  // namespace tess
