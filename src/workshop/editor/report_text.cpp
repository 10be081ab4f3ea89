/*
 * Turns a compiled vehicle's report into text for the player: generated() gives the full account,
 * overview() a short one. Both list machine gun rounds apart and take them off the total, so the
 * plain ammunition figure stands for the other rounds. Both read through `made.report`, which must
 * be set.
 */
#include "workshop/editor/report_text.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess::ReportText {

namespace {

// Rated, as everywhere that players compare vehicles by it.
double specific_power(const Report& report) {
  // Mass is in kg, so 450 kW at 30000 kg gives 15 kW/t; a mass of zero gives 0 instead of a
  // division by zero.
  return report.mass > 0 ? report.power * 1000 / report.mass : 0;
}

std::string gears(const Transmission& drive) {
  static constexpr std::string_view COUNTS[]{"一", "二", "三", "四", "五", "六", "七", "八"};
  if (!drive.installed) return "基础传动";
  // Counts outside the table are held to its ends: 5 reads entry 4, 0 gives the first word and 12
  // the last.
  return std::string(COUNTS[std::clamp(drive.forward, 1, 8) - 1]) + "挡传动";
}

// The rounds of machine guns: so many that among them nobody would see how few shells there are.
int belts(const Dict& design) {
  int rounds = 0;
  for (const Dict& gun : records(design, "guns"))
    if (is_machine_gun(gun)) rounds += MG::stock(gun).left();
  return rounds;
}

bool has_composite(const Dict& design) {
  return std::ranges::any_of(records(design, "armor"),
                             [](const Dict& part) { return part.has("composite"); });
}

}  // namespace

std::string generated(const Blueprint& made) {
  const Report& report = *made.report;
  // Taken off `report.ammo` below: a total of 2040 with 2000 for machine guns shows 40, and the
  // 2000 separately.
  const int cartridges = belts(made.design);
  std::string text = Text::format(
      "车辆已生成  %.2f t  /  %.1f kW/t  /  估算 %.1f km/h  /  %s\n"
      "燃油 %.1f / %.1f L  ·  巡航约 %.0f km  /  装甲 %.0f–%.0f mm  /  乘员 %d  /  弹药 %d\n"
      "重心 X %.2f  Y %.2f  Z %.2f m  /  车体舱 %.2f  炮塔舱 %.2f m³",
      report.mass * 0.001, specific_power(report), report.estimated_kph, gears(report.drive), report.fuel,
      report.fuel_capacity, report.range_km, report.armor.x, report.armor.y, report.crew,
      report.ammo - cartridges, report.center.x, report.center.y, report.center.z, report.cabin_volume,
      report.turret_volume);
  if (cartridges > 0) text += Text::format("  /  机枪弹 %d", cartridges);
  if (!has_composite(made.design)) return text;
  // Reached if at least one armour part is composite. `fraction` is a share of 1, so 0.35 prints
  // as 35.0%.
  const ArmorMass& armor = report.armor_mass;
  return text + Text::format("\n装甲 %.1f t · 占整车 %.1f%% · 内置／外置／间隙 %.0f／%.0f／%.0f kg",
                             armor.total * 0.001, armor.fraction * 100, armor.internal, armor.external,
                             armor.spaced);
}

std::string overview(const Blueprint& made) {
  const Report& report = *made.report;
  const int cartridges = belts(made.design);
  std::string text = Text::format("重量   %.2f t\n乘员   %d 人     弹药   %d 发", report.mass * 0.001,
                                  report.crew, report.ammo - cartridges);
  if (cartridges > 0) text += Text::format("     机枪弹   %d 发", cartridges);
  return text + Text::format("\n动力   %.1f kW/t", specific_power(report));
}

}  // namespace tess::ReportText
