/*
 * Turns the state of a vehicle into the short texts that the combat displays show, without
 * changing the vehicle. Most functions test causes from the gravest down and return at the first
 * match, so the order of the tests decides what the player reads. Where nothing needs saying, an
 * empty string or an empty optional comes back. drive() and standstill() build on engine(), and
 * parts() lists the hull, the turrets and the listed parts and crew, each in the colour of its
 * state.
 */
#include "combat/display/readouts.hpp"

#include <cmath>
#include <set>

#include "combat/display/condition_map.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/skin.hpp"
#include "vehicle/body/armor_shell.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Readouts {

namespace {

// These limits only choose the wording in engine(); they do not stop the engine themselves.
constexpr double HOT = 95, TOO_HOT = 134;  // °C
constexpr double ENGINE_FAILS = 0.08;      // condition
constexpr const char* BLIND = "驾驶视野中断";

}  // namespace

// ---- Instruments

std::string speed(const Vehicle& vehicle) {
  // Slight backward drift gets no sign, so the display does not flicker around zero: -0.1 reads
  // 0.1, while -3.2 reads −3.2.
  return Text::format("%s%.1f", vehicle.speed_kph < -0.15 ? "−" : "", std::abs(vehicle.speed_kph));
}

std::string gear(const Vehicle& vehicle) {
  const int gear = vehicle.plant.gear;
  if (gear == 0) return "N";
  if (gear > 0) return std::to_string(gear);
  // Reverse gears are negative. The number is added only when there are several: -2 gives R2, but
  // a lone reverse gear is just R.
  return vehicle.report.drive.reverse > 1 ? Text::format("R%d", -gear) : "R";
}

std::string fuel(const Vehicle& vehicle) {
  return Text::format("燃油 %.1f L · 耗油 %.1f L/h", vehicle.plant.fuel, vehicle.plant.fuel_lph);
}

bool fuel_low(const Vehicle& vehicle) {
  // 15 % of the tank, but at most 20 L: a 100 L tank is low below 15 L, a 400 L tank below 20 L.
  return vehicle.plant.fuel < std::min(20.0, 0.15 * vehicle.report.fuel_capacity);
}

std::string weapon(const Vehicle& vehicle) {
  const WeaponState* weapon = vehicle.gunnery.current_weapon();
  if (!weapon) return "未安装火炮";
  // An empty failure means that the gun works, and only then is its loading state asked for. A
  // wreck overrides both.
  std::string status = vehicle.gunnery.gun_failure(weapon->id);
  if (vehicle.wrecked())
    status = "火力已停用";
  else if (status.empty())
    status = weapon->automatic() ? vehicle.gunnery.autocannon_status(*weapon)
                                 : vehicle.gunnery.reload_status(*weapon);
  // Counted in bytes, not characters: a Chinese character takes three in UTF-8, so about five fit.
  // A longer status moves to a second line.
  constexpr std::size_t SHORT = 15;  // bytes that stand beside the longest round's name
  return Text::format("%s %d%s%s", Arms::ammo_name(weapon->kind), weapon->stock.count(weapon->kind),
                      status.size() > SHORT ? "\n" : " · ", status);
}

// ---- Engine

std::string engine(const Vehicle& vehicle) {
  const PowerPlant& plant = vehicle.plant;
  // Lasting causes come before the phase, so a stopped engine with a dry tank reports the missing
  // fuel and not merely that it is off.
  if (vehicle.wrecked()) return "车辆已击毁";
  if (!plant.usable) return "未安装排气 · 无法启动";
  if (plant.fuel <= 0) return "燃油耗尽";
  if (plant.condition <= ENGINE_FAILS) return "发动机故障";
  if (plant.temperature >= TOO_HOT) return "过热停机";
  // Only starting, stopping and stopped phases return here. The running ones go on to the tests
  // below, where limited power and heat count for more than the load.
  switch (plant.phase) {
    case EnginePhase::STARTING:
      return Text::format("启动中 %.1f s", plant.ignition_delay);
    case EnginePhase::SPOOLING:
      return Text::format("涡轮升速 %.1f s", plant.ignition_delay);
    case EnginePhase::SHUTTING_DOWN:
      return "停机降速";
    case EnginePhase::FAULT:
      return "故障停机 · 可启动";
    case EnginePhase::OFF:
      return "发动机已停";
    default:
      break;
  }
  // Reduced output comes before high temperature, as it already tells of the heat. The margin lets
  // 0.995 still pass as full power.
  if (plant.output < 0.99) return "过热限功率";
  if (plant.temperature >= HOT) return "发动机高温";
  if (plant.phase == EnginePhase::IDLE) return plant.turbine() ? "涡轮怠速" : "发动机怠速";
  if (plant.phase == EnginePhase::DECELERATING) return "降速中";
  return plant.phase == EnginePhase::HIGH_LOAD ? "高负载" : "发动机运行";
}

std::string engine_command(const Vehicle& vehicle) {
  const PowerPlant& plant = vehicle.plant;
  // Names what the button would do next, not the present state. Ignition that is on without a
  // running engine means a start under way, which can only be cancelled.
  if (!plant.ignition_on) return "启动发动机";
  if (plant.running) return "关闭发动机";
  return plant.phase == EnginePhase::SPOOLING ? "取消升速" : "取消启动";
}

std::string drive(const Vehicle& vehicle, const std::string& arc_status) {
  const PowerPlant& plant = vehicle.plant;
  // A turbine shows its speed as a share of the redline: 15000 of 20000 rpm reads 75 %.
  const std::string turning = plant.turbine()
                                  ? Text::format("涡轮 %.0f%%", 100 * plant.rpm / plant.engine()->redline)
                                  : Text::format("转速 %.0f rpm", plant.rpm);
  std::string text = Text::format("机温 %.0f °C  ·  %s", plant.temperature, engine(vehicle));
  text += Text::format("\n%s  ·  负载 %.0f%%", turning, 100 * plant.load);
  text += Text::format("\n耗油 %.1f L/h  ·  车重 %.2f t", plant.fuel_lph, vehicle.mass() / 1000);
  if (!arc_status.empty()) text += "\n" + arc_status;
  if (fuel_low(vehicle)) text += "\n燃油储备低";
  const double gearbox = plant.transmission_health();
  // Below three quarters of its health the gearbox counts as damaged, at zero as failed. A wreck
  // gets neither line.
  if (!vehicle.wrecked() && gearbox < 0.75) text += gearbox <= 0 ? "\n传动失效" : "\n传动受损";
  if (const std::optional<TrackDrive>& tracks = vehicle.tracks)
    text += Text::format("\n履带 %+.1f / %+.1f m/s  ·  接地 %d", tracks->speed[0], tracks->speed[1],
                         tracks->ground.contacts);
  // Slip can exceed 1, so it is capped to read at most 100 %.
  if (const std::optional<RoadMotion>& road = vehicle.road)
    text += Text::format("\n轮胎接地 %d/%d  ·  滑移 %.0f%%", int(road->contacts.size()),
                         int(road->wheels.size()), 100 * std::min(1.0, road->slipping));
  if (!vehicle.operation_locked() && !vehicle.optics.driver_sees()) text += Text::format("\n%s", BLIND);
  return text;
}

std::string standstill(const Vehicle& vehicle) {
  const Condition& condition = vehicle.condition;
  // Gives the first reason why the vehicle cannot move, or an empty string when it can. The engine
  // comes first, then the driver, his view, the gearbox and last the running gear.
  if (!vehicle.plant.running) return engine(vehicle);
  if (condition.rates[int(Duty::DRIVER)] <= Condition::UNMANNED) return "驾驶员无法操作";
  if (!vehicle.optics.driver_sees()) return BLIND;
  if (vehicle.plant.transmission_health() <= 0) return "传动失效";
  const bool rolls =
      vehicle.tracks ? vehicle.tracks->can_drive(condition) : vehicle.road->can_drive(condition);
  return rolls ? "" : "行走机构失效";
}

std::optional<Supply> supply(const Vehicle& vehicle) {
  const Electrical& electrics = vehicle.electrics;
  const int packs = int(electrics.charges.size()), damaged = int(electrics.damaged.size());
  // With devices but no packs there is still something to tell: whether the generator feeds them.
  if (packs == 0 && !electrics.has_devices) return {};
  const double full = packs * Electrical::SECONDS_PER_PACK;
  // The reserve is in seconds, as is the full charge of all packs. Two packs with one pack's worth
  // left give 50 %. Without packs the division would be by zero.
  const int charge = packs > 0 ? int(std::round(100 * electrics.reserve / full)) : 0;
  const bool generator = vehicle.generator_online();

  // Warns of any damaged pack, and without a generator also when 5 seconds or less are left.
  Supply supply{.warns = damaged > 0 || (!generator && electrics.reserve <= 5)};
  if (vehicle.wrecked())
    supply.text = "电气停止";
  else if (generator)
    supply.text = packs > 0 ? Text::format("发动机供电 · 电量 %d%%", charge) : "发动机供电";
  else if (vehicle.electrical_online())
    supply.text = Text::format("备用供电 · %d%% · 剩余 %d 秒", charge, int(std::ceil(electrics.reserve)));
  else if (packs == 0)
    supply.text = "断电 · 未装供电模块";
  else
    supply.text = electrics.working == 0 ? "断电 · 供电模块失效" : "断电 · 备用电量耗尽";
  // Left out when neither the generator nor any pack works, as the first line then already tells
  // that the power is gone.
  if (damaged > 0 && (generator || electrics.working > 0))
    supply.text += Text::format("\n供电模块受损 %d/%d", damaged, packs);
  return supply;
}

// ---- Crew and condition

std::string crew(const Vehicle& vehicle) {
  return Text::format("乘员 %d/%d", vehicle.damage.effective_crew(), int(vehicle.condition.crew.size()));
}

// Takes health in percent, unlike the fractions in a hit result: crash() multiplies by 100, so
// 0.15 arrives as 15 and reads as unable to act.
std::string injury(const Vehicle& vehicle, int seat, double health) {
  const ModuleKind kind = module_kind(vehicle.design().array("modules").dict(seat));
  const std::string state = health <= 0    ? "阵亡"
                            : health <= 20 ? "失去行动能力"
                                           : Text::format("受伤 · 体力剩 %.0f%%", health);
  return Text::format("%s · %s", Design::module_spec(kind).name, state);
}

std::string crash(const Vehicle& vehicle, const CombatResult& result) {
  if (result.type != CombatResult::Type::COLLISION || vehicle.wrecked()) return "";
  // Only the first hit that reached a crew member is reported, even if the collision hurt several.
  const auto hurt =
      std::ranges::find_if(result.hits, [](const PartHit& hit) { return !hit.crew_after.empty(); });
  return hurt == result.hits.end() ? "" : "撞击 · " + injury(vehicle, hurt->key.station, 100 * hurt->after);
}

std::string crew_changes(const Vehicle& vehicle) {
  return vehicle.crew_change.description(vehicle.condition.crew, vehicle.operation_locked());
}

std::string condition(const Vehicle& vehicle, bool details) {
  const bool waits = vehicle.battle_hold && !vehicle.wrecked();
  // Without a fire, a vehicle held back before battle says nothing, while any other tells its
  // trouble. A fire is reported in both cases.
  if (vehicle.damage.fires.empty()) return waits ? "" : vehicle.trouble();
  const std::string status = waits ? "待命" : vehicle.combat_status();
  // The missing extinguisher is mentioned only in the detailed view, and not for a wreck.
  const bool helpless = details && !vehicle.wrecked() && vehicle.work.extinguishers(vehicle) == 0;
  return status + " · 起火" + (helpless ? "\n没有可用灭火器" : "");
}

std::string work(const Vehicle& vehicle) {
  const BattleWork& work = vehicle.work;
  if (work.mode == BattleWork::NONE) return "";
  // Paused work shows what it waits for in place of the time left.
  const std::string state =
      work.paused ? std::string("等待车辆停稳")
                  : Text::format("剩余 %.1f 秒 · 已锁定驾驶、开火及岗位操作", work.seconds_left(vehicle));
  return Text::format("%s · %s\n%s", work.mode == BattleWork::REPAIR ? "正在维修" : "正在灭火",
                      work.current.label, state);
}

// ---- Every part

namespace {

// Collects the coloured lines for parts(): hull armour first, then the turrets, then the listed
// hit zones in their own order. An object serves for one write(), which moves the lines out.
class PartList {
 public:
  explicit PartList(const Vehicle& vehicle) : vehicle_(vehicle) {}

  std::vector<Label::Part> write() {
    const ArmorShell& armor = vehicle_.armor;
    // The hull is shell 0, and turrets use their own id. A level indexes both the state names and
    // the health colours; armour knows only 0 for whole and 2 for pierced, and a thrown turret
    // gets 3.
    add("车体装甲", armor.breaches.any_of("shell:0:") ? 2 : 0);
    for (const TurretFrame& turret : vehicle_.body.turrets()) {
      const bool pierced = armor.breaches.any_of(Text::format("shell:%d:", turret.id));
      add(WeaponLayout::label(vehicle_.design(), "turrets", turret.id), turret.thrown ? 3 : pierced ? 2 : 0);
    }
    std::set<PartKey> seen;
    for (const HitZone& zone : vehicle_.damage.damage.zones) {
      // Several zones can share one key, and the set lets only the first of them write a line.
      // Unlisted kinds are dropped before they reach the set.
      if (!part_spec(zone.kind()).listed || !seen.insert(zone.key).second) continue;
      const TurretFrame* turret = vehicle_.body.turret(zone.host);
      // Crew in a thrown turret take the other branch: they are listed like a part, without the
      // seat's status, but still by the crew's failure limit.
      if (zone.crew && !(turret && turret->thrown)) {
        add_member(zone);
      } else {
        const double failure = zone.crew ? Condition::CREW_FAILS : Condition::PART_FAILS;
        // A zone that has no anchor or is no longer present gets level 3, whatever health is
        // recorded for it.
        const bool there = zone.anchor && vehicle_.damage.damage_zone_present(zone);
        const BattleWork& work = vehicle_.work;
        add(zone.label, there ? damage_level(vehicle_.condition.health(zone.key), failure) : 3,
            work.mode == BattleWork::REPAIR && work.current.key == zone.key);
      }
    }
    return std::move(lines_);
  }

 private:
  void add(const std::string& name, int level, bool repairing = false) {
    // Repair replaces both the word and the colour of the damage level.
    add(name, repairing ? "维修中" : DAMAGE_STATES[level], repairing ? UI::ACCENT : HEALTH_COLORS[level]);
  }
  void add(const std::string& name, const std::string& state, const Color& color) {
    // The break stands before every line but the first, so the joined text does not end in an
    // empty line.
    lines_.push_back({Text::format("%s● %s · %s", lines_.empty() ? "" : "\n", name, state), color});
  }
  void add_member(const HitZone& zone) {
    const int seat = zone.key.station;
    const CrewChange& change = vehicle_.crew_change;
    std::string state = change.seat_status(seat, vehicle_.condition.crew);
    // A change at this seat is told first; only without one does the member's own condition show.
    if (state.empty()) state = vehicle_.damage.crew_condition(seat);
    const int level = damage_level(vehicle_.condition.health(zone.key), Condition::CREW_FAILS);
    // Stun counts only for someone still able to act, so it cannot hide the colour of a graver
    // injury.
    const bool stunned = vehicle_.condition.able(seat) && vehicle_.condition.stun.contains(seat);
    // The first match sets the colour: a job or a departure at this seat, then an empty seat, then
    // stun, then health.
    add(zone.label, state,
        change.jobs.contains(seat) || change.departing.contains(seat) ? UI::ACCENT
        : !change.occupants.contains(seat)                            ? UI::MUTED
        : stunned                                                     ? UI::WARN
                                                                      : HEALTH_COLORS[level]);
  }

  const Vehicle& vehicle_;
  std::vector<Label::Part> lines_;
};

}  // namespace

std::vector<Label::Part> parts(const Vehicle& vehicle) {
  return PartList(vehicle).write();
}

}  // namespace tess::Readouts
