/*
 * Carries out orders for hatch covers and cupolas and reports on their state. An order first asks
 * the carrier for its operation fault, then looks the hatch up among the roof fittings, and moves
 * something only if its turret is still in place and the parts work. Nothing is remembered between
 * calls: position comes from the roof, damage from the condition. The summary decides which way
 * the common switch goes.
 */
#include "vehicle/simulation/hatches.hpp"

#include "engine/core/text.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/model/outfit/roof_fittings.hpp"
#include "vehicle/weapons/hatch.hpp"

namespace tess {

bool Hatches::thrown(int host) const {
  const TurretFrame* turret = parts_.frames.turret(host);
  return turret && turret->thrown;
}

bool Hatches::works(int hatch, int cover) const {
  return parts_.condition.efficiency({PartKind::HATCH_LEAF, hatch, cover}) > 0 &&
         parts_.condition.efficiency({PartKind::HATCH_FRAME, hatch}) > 0;
}

std::string Hatches::command(int hatch, int cover, bool open) {
  const std::string lock = parts_.carrier.operation_fault();
  const auto station = parts_.roof.hatches.find(hatch);
  // An unknown hatch answers with the carrier's text too, so it is passed over silently when there
  // is no lock.
  if (!lock.empty() || station == parts_.roof.hatches.end()) return lock;
  const HatchArt::Station::Cover* leaf = station->second.art.cover(cover);
  if (!leaf || thrown(station->second.host)) return "舱门已脱离车体。";
  if (!works(hatch, cover)) return "舱门机构受损，需要先维修。";
  if (leaf->opened != open) parts_.roof.operate_hatch(hatch, cover, open);
  return {};
}

std::string Hatches::turn_cupola(int hatch, double degrees) {
  const std::string lock = parts_.carrier.operation_fault();
  const auto station = parts_.roof.hatches.find(hatch);
  if (!lock.empty() || station == parts_.roof.hatches.end()) return lock;
  if (thrown(station->second.host) || !station->second.art.part.flag("swivel") || !std::isfinite(degrees) ||
      parts_.condition.efficiency({PartKind::CUPOLA, hatch}) == 0)
    return "指挥塔当前无法旋转。";
  parts_.roof.rotate_cupola(hatch, degrees);
  return {};
}

std::string Hatches::toggle_all() {
  if (std::string lock = parts_.carrier.operation_fault(); !lock.empty()) return lock;
  const Summary now = summary();
  if (now.working == 0) return "当前没有可操作的舱门。";
  // With three working covers of which one is open, this is false: that one is closed and the
  // answer counts 1.
  const bool open = now.open == 0;
  int moved = 0;
  for (const auto& [id, station] : parts_.roof.hatches) {
    if (thrown(station.host)) continue;
    for (const HatchArt::Station::Cover& cover : station.art.covers) {
      if (cover.opened == open || !works(id, cover.shape.number)) continue;
      parts_.roof.operate_hatch(id, cover.shape.number, open);
      ++moved;
    }
  }
  return Text::format("%s舱门 · %d 扇", open ? "开启" : "关闭", moved);
}

Hatches::Summary Hatches::summary() const {
  Summary sum;
  for (const auto& [id, station] : parts_.roof.hatches) {
    if (thrown(station.host)) continue;
    for (const HatchArt::Station::Cover& cover : station.art.covers) {
      ++sum.covers;
      // A broken cover that is stuck open must not count as open, or toggle_all() would choose
      // closing again and again and move nothing.
      if (!works(id, cover.shape.number)) continue;
      ++sum.working;
      sum.open += cover.opened;
    }
  }
  return sum;
}

double Hatches::opening(int hatch) const {
  const auto station = parts_.roof.hatches.find(hatch);
  if (station == parts_.roof.hatches.end()) return 1;
  const HatchArt::Station& art = station->second.art;
  // Only the first cover matters, and only for a weapon flagged external; otherwise 1 means that
  // no lid is in the way.
  return art.part.flag("external") && !art.covers.empty() ? art.covers[0].open : 1;
}

}  // namespace tess
