/*
 * Turns a design into a blueprint in two stages. First the design is inspected and its findings
 * are sorted into errors and warnings; blocking ones end the work there unless a draft report is
 * wanted. Then a PartPass gathers mass samples and sums from the parts, and a chain of steps fills
 * in its report: transmission, weight, engine, tyres, armour. These steps share the pass and read
 * what earlier ones left there, so their order matters.
 */
#include "vehicle/compiler/compiler.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "kernels/core.hpp"
#include "kernels/mass_report.hpp"
#include "vehicle/compiler/burden.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/part_pass.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Compiler {

namespace {

// ---- Composite modules that cannot be built

Issue module_issue(const Dict& module, int index, std::string_view text, const Vec3& point) {
  // The text is joined straight to the label, so it has to bring its own leading space. `index` is
  // the place in the whole armour list.
  return {.page = std::string(Composite::page(module)),
          .text = Composite::label(module) + std::string(text),
          .index = index,
          .point = point};
}

struct Placed {
  int host = 0;
  Shared<Composite::Layout> layout;
};

// Exact equality is meant: a copy that was moved by a millimetre is not a twin. Both layouts must
// exist.
bool coincide(const Placed& a, const Placed& b) {
  return a.host == b.host && a.layout->pose == b.layout->pose && a.layout->bounds == b.layout->bounds &&
         std::ranges::equal(a.layout->covers, b.layout->covers, {}, &Composite::Run::faces,
                            &Composite::Run::faces);
}

Issue without_geometry(const Dict& module, int index) {
  // With no layout there is no pose to point at, so the module's stored `p` serves.
  return module_issue(module, index, " 没有可用几何，请重新选择安装面或缩小切口。", module.vec3("p"));
}

// Nothing can be measured or weighed.
void report_missing_core(const Dict& design, Issues& issues) {
  issues.push_back({.text = "车辆计算组件未能加载，请安装适用于本平台的完整版本。"});
  const Array armor = design.array("armor");
  for (int i = 0; i < std::ssize(armor); ++i)
    if (armor.dict(i).has("composite")) issues.push_back(without_geometry(armor.dict(i), i));
}

void check_composites(const DesignContext& context, Issues& issues) {
  const Array armor = context.design.array("armor");
  // One finding stands for all modules here, and no single layout is asked for after it.
  if (Composite::collect(context)->too_fine) {
    issues.push_back(
        {.page = "composite",
         .text = "复合装甲贴合的细碎装甲面过多。请减少模块和切口，或将模块改装到平整的装甲面。"});
    return;
  }
  std::vector<Placed> placed;
  for (int i = 0; i < std::ssize(armor); ++i) {
    const Dict module = armor.dict(i);
    if (!module.has("composite")) continue;
    const Placed here{mount_host(module), Composite::layout(context, module)};
    // Has to come before the search for twins, which follows the pointer.
    if (!here.layout) {
      issues.push_back(without_geometry(module, i));
      continue;
    }
    // A twin is not added to `placed`, so three equal modules give two findings, both against the
    // first.
    const bool twin = std::ranges::any_of(placed, [&](const Placed& other) { return coincide(here, other); });
    if (twin) {
      issues.push_back(module_issue(module, i, " 与另一模块的实体完全重合。请移动或拆除其中一块。",
                                    here.layout->pose.origin));
    } else {
      placed.push_back(here);
    }
  }
}

// ---- The report

void install_transmission(PartPass& pass) {
  constexpr double BASE_MASS = 125;                                  // kg
  constexpr double FREE_DISTANCE = 1.25, LOSS = 0.035, MOST = 0.16;  // m, share a metre
  Report& report = pass.report;
  const Dict running = pass.design.dict("running");
  // An empty record stands for a missing gearbox. The index, the distance and the drive centre
  // used here come from weigh_parts().
  const Dict gearbox =
      report.gearbox_index < 0 ? Dict() : pass.design.array("modules").dict(report.gearbox_index);
  const double radius = report.road ? report.road->radius : TrackWheels::drive_radius(running);
  const bool legacy = report.engine_profile && report.engine_profile->legacy;
  report.drive = Power::transmission(running, radius, gearbox, legacy);
  if (report.drive.installed && report.drive.legacy) {
    // Distance beyond 1.25 m costs 3.5 points a metre: at 3.25 m the efficiency drops by 0.07. The
    // loss stops at 0.16, reached at about 5.8 m.
    report.drive.efficiency -= std::min(MOST, std::max(0.0, pass.gearbox_distance - FREE_DISTANCE) * LOSS);
  } else if (report.engine_profile && !report.drive.installed) {
    // An engine without a gearbox still gets a basic drive of 125 kg. It has to be added before
    // weigh_vehicle() to count in the mass.
    pass.add(pass.drive_center, BASE_MASS);
    pass.row([] { return MassRow{.category = MassRow::Category::TRANSMISSION, .title = "基础传动机构"}; });
  }
}

void add_fuel(PartPass& pass) {
  Report& report = pass.report;
  if (report.engine_profile) report.fuel_density = report.engine_profile->density;
  if (report.fuel <= 0) return;
  // The moment is a sum of points times litres, so dividing by litres gives the centre; the return
  // above keeps out a division by zero.
  report.fuel_center = pass.fuel_moment / report.fuel;
  pass.add(report.fuel_center, report.fuel * report.fuel_density);
}

void weigh_vehicle(PartPass& pass) {
  Report& report = pass.report;
  const double delivered = report.power * report.drive.efficiency;
  const Kernels::MassReport dry = Kernels::mass_report(pass.samples, delivered, report.drive.speed);
  report.dry_mass = dry.mass;
  report.dry_center = dry.center;
  // Adds the fuel to the same samples. The report before this line is therefore the dry vehicle
  // and the one after it the full one.
  add_fuel(pass);
  const Kernels::MassReport full = Kernels::mass_report(pass.samples, delivered, report.drive.speed,
                                                        report.road ? report.road->rolling : 0);
  report.mass = full.mass;
  report.center = full.center;
  report.estimated_kph = full.estimated_kph;
  report.power_weight = full.power_weight;
}

void judge_engine(PartPass& pass) {
  constexpr double CRUISE_LOAD = 0.55;
  Report& report = pass.report;
  if (!report.engine_profile) return;
  const EngineProfile& engine = *report.engine_profile;
  report.torque = engine.torque;
  report.heating = engine.heating;
  report.cooling_need = Power::cooling_need(engine.heating);
  const double cruise = Power::fuel_rate(engine, CRUISE_LOAD);  // L/h
  // Hours of fuel times 0.65 of the estimated speed: 1000 L at 200 L/h and 60 km/h give 5 × 60 ×
  // 0.65 = 195 km.
  if (cruise > 0) report.range_km = report.fuel / cruise * report.estimated_kph * 0.65;

  if (report.power > 0 && report.cooling + 0.05 < report.cooling_need)
    pass.warn("power", "有效散热不足，持续高负载可能过热。", report.engine_index);
  // `cruise` is litres an hour, so a quarter of it is what 15 minutes use.
  if (engine.turbine() && report.fuel > 0 && report.fuel < cruise / 4)
    pass.warn("power", "按参考负载估算，燃气轮机的出发油量不足以连续运行 15 分钟。", report.engine_index);
}

void judge_tires(PartPass& pass) {
  if (pass.report.road && pass.report.mass > pass.report.road->capacity)
    pass.warn("road_wheels", "车重超过轮胎合计的额定承载量，操控和抓地会受影响。");
}

void sum_armor(PartPass& pass) {
  Report& report = pass.report;
  ArmorMass& armor = report.armor_mass;
  armor.total =
      armor.structure + armor.internal + armor.external + armor.spaced + armor.other + armor.era.value_or(0);
  armor.fraction = armor.total / std::max(1.0, report.mass);
  if (pass.thickness.y > 0) report.armor = pass.thickness;
  // Clamped so that a sum that fell below zero is not shown as a negative volume.
  report.cabin_volume = std::max(0.0, report.cabin_volume);
  report.turret_volume = std::max(0.0, report.turret_volume);

  const double mass = pass.interior_moment.w;
  if (mass <= 0) return;
  // Takes the fittings out of the balance; xyz of the moment is mass times position and w the
  // mass. At 40000 kg with the centre at z 0.10, fittings of 1000 kg at 2.05 leave (4000 - 2050) /
  // 39000 = 0.05, so they shift it by 0.05.
  const Vec3 without =
      (report.center * report.mass - Vec3(pass.interior_moment)) / std::max(1.0, report.mass - mass);
  report.interior_fittings = {mass, report.center - without};
}

// Rows for display alone: the fuel is already in the mass as one sample. The density is final only
// after add_fuel() has run.
void add_fuel_rows(PartPass& pass) {
  for (const auto& [index, cell] : pass.report.fuel_cells) {
    pass.report.mass_breakdown.push_back(
        {.samples = {Vec4(cell.point, cell.liters * pass.report.fuel_density)},
         .category = MassRow::Category::FUEL,
         .collection = "modules",
         .index = index,
         .title = Text::format("燃油箱 #%d · 燃油", index + 1),
         .load = MassRow::Load::FUEL});
  }
}

}  // namespace

Blueprint compile(const Dict& design, const Options& options) {
  const std::optional<Issue> overload = Design::overload(design);
  if (overload && !options.draft_report) return {.errors = {overload->text}, .issues = {*overload}};
  // The context works on its own copy, which the blueprint later shares, so the caller's design
  // stays as it was.
  const auto context = std::make_shared<DesignContext>(design.copy());
  Weapons weapons = Design::weapon_profiles(*context);

  Blueprint blueprint{.issues = Design::inspect(*context, weapons)};
  const bool measurable = Kernels::core_available();
  if (measurable)
    check_composites(*context, blueprint.issues);
  else
    report_missing_core(context->design, blueprint.issues);
  if (overload) blueprint.issues.push_back(*overload);
  // Errors keep just the text, warnings the whole finding; `issues` goes on holding both.
  for (const Issue& issue : blueprint.issues)
    if (issue.blocking)
      blueprint.errors.push_back(issue.text);
    else
      blueprint.warnings.push_back(issue);
  // Without the core even a draft gets no report, and the blueprint returned here has no design or
  // context either.
  if (!measurable || (!blueprint.errors.empty() && !options.draft_report)) return blueprint;

  // Reads the findings to see who is cramped, so it follows the inspection.
  std::vector<CrewMember> roster = Design::crew_roster(*context, blueprint.issues);
  Design::finish_fire_controls(*context, weapons, roster);
  PartPass pass(*context, weapons, options.mass_breakdown);
  weigh_parts(pass);
  install_transmission(pass);
  weigh_vehicle(pass);
  judge_engine(pass);
  judge_tires(pass);
  sum_armor(pass);
  if (options.mass_breakdown) add_fuel_rows(pass);
  pass.report.weapons = std::move(weapons);
  pass.report.roster = std::move(roster);

  std::ranges::move(pass.warnings, std::back_inserter(blueprint.warnings));
  // Clearance findings go to `issues` alone. The sorting above is over, so they do not become
  // errors or warnings.
  std::ranges::move(pass.clearance, std::back_inserter(blueprint.issues));
  blueprint.report = std::make_shared<Report>(std::move(pass.report));
  blueprint.design = context->design;
  blueprint.context = context;
  return blueprint;
}

Dict summary(const Dict& design) {
  // A draft, so that an unfinished vehicle still shows its mass; `ready` tells whether errors
  // remain. The mass is 0 when there is no report.
  const Blueprint blueprint = compile(design, {.draft_report = true});
  const Dict gun = WeaponLayout::gun(design, WeaponLayout::primary(design));
  return {{"mass", blueprint.report ? blueprint.report->mass : 0.0},
          {"turrets", design.array("turrets").size()},
          {"guns", design.array("guns").size()},
          {"caliber", gun.real("size")},
          {"weapon", weapon_traits(weapon_kind(gun)).name},
          {"ready", blueprint.errors.empty()}};
}

}  // namespace tess::Compiler
