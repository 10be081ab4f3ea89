#include "vehicle/compiler/handicaps.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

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

// Machine guns bring their own belts.
void check_rounds(const Blueprint& blueprint, Issues& found) {
  const Dict& design = blueprint.design;
  for (const Dict& gun : records(design, "guns")) {
    if (gun.has("mg")) continue;
    int rounds = 0, store = -1;
    for (const auto& [module, magazine] : blueprint.report->magazines) {
      if (id_of(WeaponLayout::served_gun(design, design.array("modules").dict(std::size_t(module)))) !=
          id_of(gun))
        continue;
      rounds += int(magazine.size());
      store = module;
    }
    if (rounds > 0) continue;
    const std::string name = WeaponLayout::label(design, "guns", id_of(gun));
    const bool empty = store >= 0 && design.array("modules").dict(std::size_t(store)).real("capacity") <= 0;
    found.push_back(handicap("ammo",
                             name + (store < 0 ? " 没有炮弹，请安装弹药架。"
                                     : empty   ? " 没有炮弹，弹药架是空的。"
                                               : " 没有炮弹，弹药架装不下它的炮弹。"),
                             store));
  }
}

}  // namespace

Issues handicaps(const Blueprint& blueprint) {
  Issues found;
  if (!blueprint.ready()) return found;
  check_driver(*blueprint.report, found);
  check_rounds(blueprint, found);
  return found;
}

}  // namespace tess::Design
