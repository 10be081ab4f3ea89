/*
 * Computes the figures of a blueprint for one state of loading. evaluate() walks the rows of the
 * report's mass breakdown; loaded() turns each into point masses for that loading, and these feed
 * the sums by part, group and quarter and, unless the design's own loading is asked for, a fresh
 * weighing. Mass and centre then go to rest(), which sets the vehicle on level ground and falls
 * back to a nominal height when no balance holds. Diagnosis comes last because it reads the
 * finished balance, centre and power figures.
 */
#include "workshop/planning/engineering_analysis.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "kernels/mass_report.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Analysis {

namespace {

// Indexed by Load. The first entry is not read: DESIGNED takes the report's own samples and fuel
// instead.
constexpr PerKind<Load, double> SHARES({1, 1, 0.5, 0});  // of all that can be loaded

// ---- What is on board

using Samples = std::vector<MassSample>;

// Keeps the proportions of the kinds; the new counts add up to the capacity.
Dict scaled_mix(const Dict& mix, std::span<const RoundKind> kinds, int capacity) {
  // Rounds the running total rather than each kind, so rounding errors can't pile up. Three equal
  // kinds in 10 places have running totals of 3.3, 6.7 and 10, rounded to 3, 7 and 10, which gives
  // 3, 4 and 3.
  double configured = 0;
  for (const RoundKind kind : kinds) configured += mix.real(Arms::key(kind));
  Dict scaled;
  double running = 0, given = 0;
  for (const RoundKind kind : kinds) {
    running += mix.real(Arms::key(kind));
    // With nothing configured each kind gets 0, which also avoids dividing by 0.
    const double until = configured > 0 ? round_half_up(running * capacity / configured) : 0;
    scaled.set(Arms::key(kind), until - given);
    given = until;
  }
  return scaled;
}

// Refills a copy of the module to the share and takes one sample for each round in it.
// count_rounds() relies on that: it takes the number of samples as the number of rounds.
Samples stowed_rounds(const DesignContext& context, int index, double share) {
  const Dict& design = context.design;
  const Dict module = design.array("modules").dict(index);
  const Dict gun = WeaponLayout::served_gun(design, module);
  const double mm = Ammo::caliber(design, module);
  const bool single = module_kind(module) == ModuleKind::ROUND;
  // Rounded down: 7 places at half load hold 3 rounds, and a module for a single round holds none.
  const int capacity = int((single ? 1 : Ammo::storage_limit(module, mm, gun)) * share);
  if (capacity <= 0) return {};

  Dict filled = module.copy();
  filled.set("capacity", double(capacity));
  if (module.is("round_type", Arms::MIX) && module.has("load_mix"))
    filled.set("load_mix", scaled_mix(module.dict("load_mix"), Ammo::mix_types(module, gun), capacity));
  const Transform pose = Design::part_pose(context, module);
  Samples samples;
  for (const StowedRound& round : Ammo::contents(design, filled))
    samples.emplace_back(pose * round.at, Ammo::mass(mm, round.kind));
  return samples;
}

// Rows that don't change with the load keep the report's samples. Tanks and racks are rebuilt from
// their capacity, not scaled from what is on board, so FULL can exceed the design's own loading. A
// row without samples stays empty even then.
Samples loaded(const MassRow& row, const Blueprint& blueprint, Load load) {
  if (load == DESIGNED || row.load == MassRow::Load::FIXED) return row.samples;
  const double share = SHARES[load];
  if (share == 0 || row.samples.empty()) return {};
  switch (row.load) {
    case MassRow::Load::FUEL: {
      const Report& report = *blueprint.report;
      const auto cell = report.fuel_cells.find(row.index);
      if (cell == report.fuel_cells.end()) return {};
      return {Vec4(cell->second.point, cell->second.capacity * report.fuel_density * share)};
    }
    case MassRow::Load::BELT: {
      const Dict gun = blueprint.design.array("guns").dict(row.index);
      // Whole rounds only: a stock of 75 gives 37 at half load. They lie where the row's first
      // sample is, which exists because empty rows have returned above.
      const int rounds = int(MG::stock(gun).left() * share);
      return {Vec4(Vec3(row.samples[0]), rounds * MG::round_mass(gun))};
    }
    default:
      return stowed_rounds(*blueprint.context, row.index, share);
  }
}

// A belt is one lump, so its rounds come from its mass divided by that of one round. The quotient
// is rounded because floating point may leave it just below the whole number, and a cut would lose
// a round.
int count_rounds(const MassRow& row, const Samples& samples, const Dict& design) {
  if (row.load == MassRow::Load::ROUNDS) return int(samples.size());
  if (row.load != MassRow::Load::BELT || samples.empty()) return 0;
  return int(std::lround(samples[0].w / MG::round_mass(design.array("guns").dict(row.index))));
}

// ---- Where it lies

// Shares of a mass by REGIONS; one on a border belongs to both sides.
Vec4 region_share(const Vec3& at) {
  constexpr double BORDER = 0.0002;  // m
  const auto share = [](double x) { return std::abs(x) < BORDER ? 0.5 : x > 0 ? 1.0 : 0.0; };
  // A mass at x = 0 and z = 1 has right 0.5 and rear 1, so the two rear quarters get half each.
  // The four shares add up to 1.
  const double right = share(at.x), rear = share(at.z);
  return {(1 - right) * (1 - rear), right * (1 - rear), (1 - right) * rear, right * rear};
}

void add_row(Result& result, const MassRow& row, const Samples& samples) {
  constexpr double NOTHING = 0.0001;  // kg
  Part part{row.category, row.collection, row.index, row.side, row.title};
  Vec3 moment{0.0};
  for (const MassSample& sample : samples) {
    part.mass += sample.w;
    moment += Vec3(sample) * sample.w;
    // A row with shares of its own is spread by them after the loop; the others are split here,
    // sample by sample. For these the line after the loop adds 0, so no mass is counted twice.
    if (row.regions == Vec4(0.0)) result.regions += region_share(Vec3(sample)) * sample.w;
  }
  result.regions += row.regions * part.mass;  // of shells, which lie in all four
  // Comes after the regions, so a negligible mass still counts there but makes no part. It also
  // keeps the division below from a mass of 0.
  if (part.mass <= NOTHING) return;
  part.center = moment / part.mass;
  result.groups[std::size_t(row.category)] += part.mass;
  result.parts.push_back(std::move(part));
}

// ---- How it stands

bool hull_grounds(const DesignContext& context, const Balance::Result& balance) {
  // Compares the points of the hull's solids with the ground of the balance, so that must be a
  // valid one. A point may dip 25 mm below the ground before it counts.
  constexpr double TOUCHING = 0.025;  // m
  for (const std::shared_ptr<const ArmorSolid>& shell : Hull::solids(context, 0)) {
    for (const Vec3& point : shell->points)
      if (point.y < Balance::floor_height(balance, {point.x, point.z}) - TOUCHING) return true;
  }
  return false;
}

Balance::Result rest(const Blueprint& blueprint, double mass, const Vec3& center) {
  Balance::Result balance = Balance::solve(Balance::geometry(blueprint.design), mass, center);
  // A balance that puts the hull into the ground is rejected and marked as bottomed, which lets
  // Diagnosis name the cause.
  if (balance.valid && hull_grounds(*blueprint.context, balance)) {
    balance.valid = false;
    balance.bottomed = true;
  }
  if (!balance.valid) {
    // Without a balance the ground is level and at the layout's resting height. This also
    // overwrites the solution that was rejected above.
    balance.offset = -RunningLayout::resting_height(blueprint.design);
    balance.gradient = Vec2(0.0);
  }
  return balance;
}

std::string drive_label(const Dict& design) {
  // Tyres take precedence, so tracks that are still switched on don't show in the label.
  if (RoadLayout::active(design)) return "轮式 · " + RoadLayout::drive_label(design.dict("road"));
  const Array tracks = design.array("tracks");
  const int count = int(tracks.flag(0)) + int(tracks.flag(1));
  constexpr std::array<std::string_view, 3> LABELS{"履带底盘 · 未装履带", "履带底盘 · 单侧履带",
                                                   "履带式 · 双侧履带"};
  return std::string(LABELS[count]);
}

std::string engine_label(const Blueprint& blueprint) {
  const Report& report = *blueprint.report;
  if (report.engine_index < 0) return "未安装发动机";
  const Dict engine = blueprint.design.array("modules").dict(report.engine_index);
  // The position of the family among the keys picks the name, so both tables must keep the same
  // order. An engine of no known family goes by its profile's name, if it has one.
  const auto family = std::ranges::find(Power::ENGINE_KEYS, engine.text("engine_family"));
  if (family != Power::ENGINE_KEYS.end())
    return std::string(Power::ENGINE_NAMES[family - Power::ENGINE_KEYS.begin()]);
  const bool named = report.engine_profile && !report.engine_profile->name.empty();
  return std::string(named ? report.engine_profile->name : "旧式发动机");
}

// ---- What an engineer would object to

class Diagnosis {
 public:
  // Keeps references into the result, which must outlive it and be filled in before notes() is
  // called.
  explicit Diagnosis(const Result& result) : result_(result), balance_(result.balance) {}

  // Tipping, wheel loads and ground pressure are judged only with a valid balance; otherwise one
  // note tells why there is none. Power is judged either way.
  std::vector<std::string> notes() {
    if (balance_.valid) {
      check_tipping();
      for (const Balance::Slot& slot : balance_.slots) check_wheel(slot);
      check_ground();
    } else {
      note(balance_.bottomed ? "按预计压缩量，车体底部会接地，无法仅凭轮位估计稳定性。可提高离地间隙。"
                             : "未找到仅由当前轮位支撑的静态平衡。检查行走机构、重心位置和悬挂行程。");
    }
    check_power();
    return std::move(notes_);
  }

 private:
  template <class... T>
  void note(std::string_view pattern, const T&... values) {
    notes_.push_back(Text::format(pattern, values...));
  }

  void check_tipping() {
    constexpr double STEADY = 28;  // °
    const Balance::Stability stability = Balance::stability(balance_, result_.center, -UP);
    if (!stability.inside) {
      note("重心投影超出有效支撑区域。检查承载轮和重型部件的安装位置。");
    } else if (stability.directions) {
      const std::array<double, 4>& edges = *stability.directions;
      const int side = edges[0] < edges[1] ? 0 : 1;
      // Only left and right are judged, by the nearer edge. An edge 1.0 m away at a height of 2.0
      // m gives 26.6°, which is below the limit and noted.
      const double angle = degrees(std::atan2(edges[side], stability.height));
      if (angle < STEADY)
        note("%s静态倾覆角约 %.1f°。可降低上层质量或增加承载轮距。", DIRECTIONS[side], angle);
    }
  }

  void check_wheel(const Balance::Slot& slot) {
    constexpr double RESERVE = 0.12;  // of the travel
    // A rating of 0 skips this test.
    if (slot.rating > 0 && slot.load > slot.rating)
      note("%s承载约为轮胎额定值的 %.0f%%。可调整配重或更换承载更高的轮胎。", slot.label,
           slot.load / slot.rating * 100);
    // The travel left before the stop: with a maximum of 200 mm the note appears below 24 mm.
    const double left = slot.maximum - slot.compression;
    if (slot.load > Balance::CONTACT_LOAD) {
      if (left < RESERVE * slot.maximum)
        note("%s只剩约 %.0f mm 压缩行程。检查刚度和安装高度。", slot.label, left * 1000);
    } else if (slot.eligible) {
      note("%s在静态模型中没有承载。检查轮位高度与悬挂伸展范围。", slot.label);
    }
  }

  void check_ground() {
    constexpr double SOFT = 120;  // kPa
    for (const Balance::Strip& strip : balance_.strips) {
      if (strip.kpa > SOFT)
        note("%s预计平均接地压力 %.0f kPa。松软地面可考虑增加有效接地面积。",
             strip.side == 0 ? "左履带" : "右履带", strip.kpa);
    }
  }

  void check_power() {
    constexpr double LIVELY = 6;  // kW/t
    if (result_.kw_t <= 0)
      note("当前设计没有可用额定动力。");
    else if (result_.kw_t < LIVELY)
      note("额定功重比为 %.1f kW/t。减重或提高参与驱动的额定功率可改善这一指标。", result_.kw_t);
  }

  const Result& result_;
  const Balance::Result& balance_;
  std::vector<std::string> notes_;
};

}  // namespace

Result evaluate(const Blueprint& blueprint, Load load) {
  Result result{.load = load};
  if (!blueprint.report) return result;
  const Report& report = *blueprint.report;
  const Dict& design = blueprint.design;

  Samples all;
  for (const MassRow& row : report.mass_breakdown) {
    const Samples samples = loaded(row, blueprint, load);
    const int rounds = count_rounds(row, samples, design);
    result.ammo += rounds;
    if (row.load == MassRow::Load::BELT) result.belted += rounds;
    add_row(result, row, samples);
    all.insert(all.end(), samples.begin(), samples.end());
  }
  // Stable, so parts of equal mass stay in the order of the breakdown.
  std::ranges::stable_sort(result.parts, std::greater(), &Part::mass);

  if (load == DESIGNED) {
    result.mass = report.mass;
    result.center = report.center;
    result.fuel = report.fuel;
  } else {
    // The samples include the fixed rows, so this weighs the whole vehicle and not just its load.
    const Kernels::MassReport weighed =
        Kernels::mass_report(all, report.power * report.drive.efficiency, report.drive.speed);
    result.mass = weighed.mass;
    result.center = weighed.center;
    result.fuel = report.fuel_capacity * SHARES[load];
  }

  result.balance = rest(blueprint, result.mass, result.center);
  result.power = report.power;
  // kW over kg times 1000 is kW/t: 300 kW in 20 000 kg gives 15.
  result.kw_t = result.mass > 0 ? report.power * 1000 / result.mass : 0;
  result.drive_label = drive_label(design);
  result.engine = engine_label(blueprint);
  const Array tracks = design.array("tracks");
  result.mixed_saved = RoadLayout::active(design) && (tracks.flag(0) || tracks.flag(1));
  result.diagnoses = Diagnosis(result).notes();
  return result;
}

}  // namespace tess::Analysis
