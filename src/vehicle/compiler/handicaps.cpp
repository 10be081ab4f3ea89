/*
 * Turns a compiled blueprint into warnings and into a verdict on whether the vehicle may fight.
 * Both entry points read the blueprint's report: crew roster, driver's view and the rounds in its
 * magazines. handicaps lists what it finds about the driver and the guns, while unfit_for_battle
 * stops at the first reason. Every issue made here is non-blocking, so callers must judge by its
 * text.
 */
#include "vehicle/compiler/handicaps.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

// Compared with the efficiency of a duty: at 0.05 or less the post counts as empty.
constexpr double UNMANNED = 0.05;  // a duty done this badly is not done

Issue handicap(std::string_view page, std::string text, int index = -1) {
  return {.page = std::string(page), .text = std::move(text), .index = index, .blocking = false};
}

void check_driver(const Report& report, Issues& found) {
  if (Staffing::efficiency(report.roster)[int(Duty::DRIVER)] <= UNMANNED)
    found.push_back(handicap("crew", "没有能够驾驶的乘员，车辆无法行驶。"));
  else if (!report.driver_view)
    found.push_back(handicap("optics", "驾驶员缺少可用观察装置，车辆无法正常行驶。"));
}

// `store`: of the rounds that it ought to have, −1 for none; then one without a gun, if there is any.
std::string why_empty(const Dict& design, const Dict& gun, int& store) {
  // Without a rack of its own, the gun is pointed to the first ammunition module with gun_id 0,
  // and store then carries that index back for the issue. With a rack, a wrong kind of round is
  // named before an empty rack, and what remains is a rack too small for the shell.
  const Array modules = design.array("modules");
  if (store < 0) {
    const auto is_spare = [](const Value& part) {
      return is_ammunition(module_kind(part.dict())) && part.dict().whole("gun_id") == 0;
    };
    const auto spare = std::ranges::find_if(modules, is_spare);
    if (spare == modules.end()) return "请安装弹药架。";
    store = int(spare - modules.begin());
    return "弹药架尚未配属给它。";
  }
  const Dict part = modules.dict(std::size_t(store));
  if (!takes_rounds(gun, part)) return "弹药架中的弹种与它不兼容。";
  return part.real("capacity") <= 0 ? "弹药架是空的。" : "弹药架装不下它的炮弹。";
}

// Machine guns bring their own belts.
void check_rounds(const Blueprint& blueprint, Issues& found) {
  const Dict& design = blueprint.design;
  for (const Dict& gun : records(design, "guns")) {
    if (is_machine_gun(gun)) continue;
    int rounds = 0, store = -1;
    for (const auto& [module, magazine] : blueprint.report->magazines) {
      // Rounds are summed over all racks that serve this gun. If none holds any, store keeps the
      // last such rack, or −1 when there was none.
      if (id_of(WeaponLayout::served_gun(design, design.array("modules").dict(std::size_t(module)))) !=
          id_of(gun))
        continue;
      rounds += int(magazine.size());
      store = module;
    }
    if (rounds > 0) continue;
    const std::string name = WeaponLayout::label(design, "guns", id_of(gun));
    const std::string why = why_empty(design, gun, store);
    found.push_back(handicap("ammo", name + " 没有炮弹，" + why, store));
  }
}

bool has_rounds(const Report& report, const Array& modules, int gun) {
  return std::ranges::any_of(report.magazines, [&](const auto& magazine) {
    const auto& [module, rounds] = magazine;
    return !rounds.empty() && modules[std::size_t(module)].dict().whole("gun_id") == gun;
  });
}

bool is_armed(const Report& report, const Dict& design) {
  const Array modules = design.array("modules");
  for (const Dict& gun : records(design, "guns")) {
    // One working weapon is enough. A gun needs its own gunner as well as ammunition, so a loaded
    // gun that nobody aims does not count.
    if (Staffing::weapon_efficiency(report.roster, {}, id_of(gun)).gunner <= UNMANNED) continue;
    if (is_machine_gun(gun) ? MG::stock(gun).left() > 0 : has_rounds(report, modules, id_of(gun)))
      return true;
  }
  // Hull machine guns are modules, not entries in guns, so they are looked for separately, with
  // their own duty.
  const DutyRates crew = Staffing::efficiency(report.roster);
  return crew[int(Duty::HULL_GUNNER)] > UNMANNED && std::ranges::any_of(modules, [](const Value& module) {
           return module_kind(module.dict()) == ModuleKind::HULL_MG && module.dict().real("capacity") > 0;
         });
}

}  // namespace

Issues handicaps(const Blueprint& blueprint) {
  Issues found;
  // The checks below dereference the report, so an unready blueprint yields an empty list.
  if (!blueprint.ready()) return found;
  check_driver(*blueprint.report, found);
  check_rounds(blueprint, found);
  return found;
}

Issue unfit_for_battle(const Blueprint& blueprint) {
  // Errors come first, because the report is read only when there are none.
  if (!blueprint.errors.empty()) return handicap("", blueprint.errors.front());
  const Report& report = *blueprint.report;
  const bool driven = Staffing::efficiency(report.roster)[int(Duty::DRIVER)] > UNMANNED;
  if (report.usable_hatches == 0)
    return handicap("hatches", "该车辆不符合参战条件：至少需要安装一个乘员舱门。");
  if (report.crew < 2) return handicap("crew", "至少需要两名可用乘员。");
  // The page follows the first lack: crew if nobody drives, optics if the driver merely cannot
  // see.
  if (!driven || !report.driver_view)
    return handicap(driven ? "optics" : "crew", "驾驶员缺少可用岗位或观察装置。");
  if (report.power <= 0 || report.fuel <= 0) return handicap("power", "需要可用的动力和燃油。");
  if (!is_armed(report, blueprint.design)) return handicap("ammo", "需要可用的武器、对应操作乘员和弹药。");
  return {};
}

}  // namespace tess::Design
