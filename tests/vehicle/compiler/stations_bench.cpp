/*
 * Times gun poses, mantlet fitting, armour openings and the search for lining surfaces on an armed
 * vehicle. The argument of each benchmark is the turret form, and the design is built before the
 * timed loop. gun_poses reuses one DesignContext, while open_armor and find_lining_sites make a
 * new one in each pass, so their times include building it.
 */
#include <benchmark/benchmark.h>

#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/kit/turreted_hull.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// A hull with a turret of that form, three guns, three hatches and three vision devices.
Dict armed_design(int form) {
  Dict design = turreted_hull(form);
  const int gun = WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(1));
  // The coaxial gun refers to the cannon by the id that insert returned, so the cannon must go in
  // first.
  WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(1, 0, MG::COAX, gun));
  WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(0, 0, MG::BALL, 0));
  const double roof = WeaponLayout::roof(design);
  for (const auto& [style, host, at] : {std::tuple{"cupola_german", 1, Vec3(0.35, 0.8, 0.4)},
                                        {"hatch_round", 1, Vec3(-0.4, 0.8, 0.3)},
                                        {"hatch_rectangular", 0, Vec3(0, roof, 1.7)}}) {
    Dict hatch = Hatch::defaults(style);
    // The same 0.6 by 0.6 overrides the defaults of each style, so the hatches differ in style and
    // place but not in size.
    hatch.merge({{"turret_id", double(host)}, {"p", numbers(at)}, {"width", 0.6}, {"length", 0.6}});
    WeaponLayout::insert(design, "hatches", hatch);
  }
  Array optics = design.make_array("optics");
  // optics is a handle to the list inside the design, so each recommendation is made with the
  // earlier devices already in place.
  for (const auto& [kind, host] : {std::pair{2, 0}, {0, 0}, {6, 1}})
    optics.push(Observation::recommend(design, kind, {0.4, 0.5, -2}, host));
  return design;
}

void gun_poses(benchmark::State& state) {
  const Dict design = armed_design(int(state.range(0)));
  // Built outside the loop, so anything the context keeps from the first pass is there for the
  // later ones.
  const DesignContext context(design);
  const Array guns = design.array("guns");
  for (auto _ : state)
    for (const Dict& gun : records(guns)) benchmark::DoNotOptimize(WeaponLayout::gun_pose(context, gun));
}
BENCHMARK(gun_poses)->Arg(1);

void fit_mantlet(benchmark::State& state) {
  const Dict design = armed_design(int(state.range(0)));
  for (auto _ : state) benchmark::DoNotOptimize(Mantlet::fit(design, design.array("guns").dict(0)));
}
BENCHMARK(fit_mantlet)->Arg(1)->Arg(6);

void open_armor(benchmark::State& state) {
  const Dict design = armed_design(int(state.range(0)));
  for (auto _ : state) {
    const DesignContext context(design);
    // Host 0 is the hull and 1 the turret; both share the context of this pass.
    for (const int host : {0, 1}) benchmark::DoNotOptimize(opened_armor(context, host));
  }
}
BENCHMARK(open_armor)->Arg(1)->Arg(6);

void find_lining_sites(benchmark::State& state) {
  const Dict design = armed_design(int(state.range(0)));
  for (auto _ : state) {
    const DesignContext context(design);
    for (const int host : {0, 1}) benchmark::DoNotOptimize(InteriorLayout::surfaces(context, host));
  }
}
BENCHMARK(find_lining_sites)->Arg(1)->Arg(6);

}  // namespace
}  // namespace tess
