/*
 * Puts a CombatResult into words at three lengths. hit_outcome() picks one phrase for what became
 * of the round, hit_losses() names the crew and parts that failed, and hit_report() builds a text
 * of several lines on top of the first, with every layer and part if expanded. Without an impact,
 * hit_outcome() and hit_report() give nothing, while hit_losses() needs only the hits. Lines for
 * parts merge repeated hits on one part.
 */
#include "combat/hits/hit_report.hpp"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "combat/hits/damage_view.hpp"
#include "engine/core/text.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

// The first case that fits wins, so the order is a ranking: an ammunition blast hides a fire, and
// both hide how the round itself fared beyond whether it penetrated.
std::string_view hit_outcome(const CombatResult& result) {
  if (!result.impact) return "";
  const Impact& impact = *result.impact;
  if (Arms::terminal_family(impact.kind) == Arms::TerminalFamily::SMOKE) return "烟幕已展开";
  const bool penetrated = impact.penetrated;
  if (result.ammo_blast) return penetrated ? "击穿并引发殉爆" : "命中并引发殉爆";
  if (!result.ignitions.empty()) return penetrated ? "击穿并引发起火" : "命中并引发起火";
  if (impact.spall) return "背面剥落";
  if (impact.burst_point) return penetrated ? "击穿 · 舱内起爆" : "舱内起爆";
  if (impact.outcome == Outcome::OVERPENETRATION) return "过穿 · 弹体穿出";
  if (impact.outcome == Outcome::PARTIAL) return "部分击穿 · 未穿透舱壁";
  if (impact.ricochet) return impact.internal ? "击穿后跳弹" : "跳弹";
  if (impact.internal && !penetrated) return "命中舱内部件";
  if (impact.internal) return impact.pass_through ? "贯穿" : "击穿后停下";
  // This return also guards back() below, which must not be called on an empty list.
  if (impact.layers.empty()) return "命中外部部件";
  const bool last = impact.layers.back().step.penetrated;
  if (impact.outer_penetrated && !last) return "外层击穿 · 后方挡住";
  return last ? "击穿外甲" : "未击穿";
}

std::string hit_losses(const CombatResult& result) {
  constexpr std::size_t MOST = 3;
  std::vector<std::string> people, parts;
  for (const PartHit& hit : result.hits) {
    const bool crew = !hit.crew_after.empty();
    const PartSpec::Need need = part_spec(hit.kind).needed_for;
    const bool one_of_many = hit.kind == PartKind::WHEEL || hit.kind == PartKind::SUSPENSION;
    if (!crew && (need == PartSpec::UNKNOWN || need == PartSpec::LATER || one_of_many)) continue;
    const double fails = crew ? Condition::CREW_FAILS : Condition::PART_FAILS;
    // Counts only the hit that takes a part across its limit: it was above before and is at or
    // below after. Damage that stops short, or comes when the part has already failed, adds
    // nothing.
    if (hit.before <= fails || hit.after > fails) continue;
    // The state comes from the last hit on the same part, as later ones may have changed it.
    const PartHit& last = *std::ranges::find(result.hits | std::views::reverse, hit.key, &PartHit::key);
    (crew ? people : parts).push_back(hit.label + " " + (crew ? last.crew_after : "失效"));
  }
  people.insert(people.end(), parts.begin(), parts.end());
  // The count is taken before the cut: with 5 losses, 3 are named, crew first, and the text ends
  // in the total of 5.
  const std::size_t count = people.size();
  people.resize(std::min(count, MOST));
  return Text::join(people, "、") + (count > MOST ? Text::format(" 等 %d 处", int(count)) : "");
}

namespace {

std::string place(const char* name, const Vec3& at) {
  return Text::format("%s X %.2f  Y %.2f  Z %.2f m", name, at.x, at.y, at.z);
}

std::string layer_line(const LayerHit& layer) {
  // A tile gets no thickness or angle; a reduction of 0.35 reads as 35%, and 0 as not set off.
  if (layer.tile) {
    return layer.label + " · " +
           (layer.reduction > 0 ? Text::format("已触发 · 侵彻预算削弱 %.0f%%", layer.reduction * 100)
                                : std::string("未触发 · 外壳命中"));
  }
  std::string name = layer.label, thickness = Text::format("%.0f mm", layer.thickness);
  if (!layer.path_mm) name += " · " + std::string(Armor::MATERIALS[layer.material]);
  if (layer.fraction < 0.995) thickness += Text::format("（原 %.0f mm）", layer.original_thickness);
  const char* decision = layer.step.penetrated ? "击穿" : layer.step.ricochet ? "跳弹" : "挡住";
  return Text::format("%s · %s · %.0f° · %s · 余 %.0f", name, thickness, layer.incidence_deg, decision,
                      layer.step.remaining);
}

// Every part once, from its first state to its last.
std::vector<std::string> part_lines(const Vehicle& target, const std::vector<PartHit>& hits) {
  struct Part {
    PartHit first;
    std::vector<std::string> sources;
  };
  std::vector<Part> parts;
  for (const PartHit& hit : hits) {
    auto known = std::ranges::find_if(parts, [&](const Part& part) { return part.first.key == hit.key; });
    // insert() may move the whole list, so known is set anew from what it returns.
    if (known == parts.end()) known = parts.insert(parts.end(), {hit, {}});
    // The health before stays that of the first hit: hits from 1.0 to 0.6 and from 0.6 to 0.2
    // become one line, 100% to 20%.
    known->first.after = hit.after;
    known->first.crew_after = hit.crew_after;
    const std::string source(HARMS[hit.source].name);
    if (std::ranges::find(known->sources, source) == known->sources.end()) known->sources.push_back(source);
  }
  std::vector<std::string> lines;
  for (const auto& [hit, sources] : parts) {
    const bool crew = hit.key.kind == PartKind::MODULE && target.condition.is_seat(hit.key.station);
    const int level = damage_level(hit.after, crew ? Condition::CREW_FAILS : Condition::PART_FAILS);
    lines.push_back(Text::format(
        "%s · %s %d%% → %d%% · %s", hit.label, hit.crew_after.empty() ? DAMAGE_STATES[level] : hit.crew_after,
        int(std::lround(hit.before * 100)), int(std::lround(hit.after * 100)), Text::join(sources, "、")));
  }
  return lines;
}

}  // namespace

std::string hit_report(const Vehicle& target, const CombatResult& hit, bool expanded) {
  if (!hit.impact) return {};
  const Impact& impact = *hit.impact;
  const std::string effects = DamageView::effect_caption(hit);
  // The status kept with the hit comes first; when it is empty, the vehicle's state at the time of
  // the call stands in, which may have changed since.
  std::vector<std::string> lines{Text::format("%s · %s", Arms::ammo_name(impact.kind), hit_outcome(hit)),
                                 hit.status.empty() ? target.combat_status() : hit.status};
  if (!expanded) {
    if (!effects.empty()) lines.push_back(effects);
    return Text::join(lines, "\n");
  }
  lines.push_back(place("命中", hit.point));
  lines.push_back(
      Text::format("弹着 %.0f m/s · 侵彻余量 %.0f → %.0f", impact.speed, impact.initial, impact.remaining));
  if (!effects.empty()) lines.push_back("后效 · " + effects);
  if (impact.burst_point) lines.push_back(place("舱内起爆", *impact.burst_point));
  if (impact.fragment_samples > 0)
    lines.push_back(
        Text::format("破片方向 %d · 装甲遮挡查询 %d", impact.fragment_samples, impact.screen_queries));
  if (impact.fuse == Fuse::EXITED) lines.emplace_back("引信已激活 · 弹体离开舱室");
  if (impact.fuse == Fuse::BURST_OUTSIDE) lines.emplace_back("引信已激活 · 在舱外起爆");
  for (const LayerHit& layer : impact.layers) lines.push_back(layer_line(layer));
  for (std::string& line : part_lines(target, hit.hits)) lines.push_back(std::move(line));
  lines.insert(lines.end(), hit.events.begin(), hit.events.end());
  return Text::join(lines, "\n");
}

}  // namespace tess
