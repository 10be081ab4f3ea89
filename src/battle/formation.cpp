/*
 * Turns stored vehicles into prepared ones with a verdict on their fitness, keeps the player's
 * line-up and the computer's pool in two settings files, and draws a battle's whole roster from a
 * seed. The results of prepare() are held in compiled_ by vehicle id, and load_slots() relies on
 * them to choose a first line-up. In contrast, plan() takes vehicles that are already prepared and
 * reads neither file. An empty problem text marks a vehicle as fit.
 */
#include "battle/formation.hpp"

#include <algorithm>
#include <numeric>

#include "engine/core/kind_table.hpp"
#include "engine/core/random.hpp"
#include "engine/core/shared_settings.hpp"
#include "engine/core/text.hpp"
#include "sharing/library.hpp"
#include "vehicle/compiler/blueprint_cache.hpp"
#include "vehicle/compiler/handicaps.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

SharedSettings line_up_file("encounter_formation.cfg"), pool_file("encounter_ai_pool.cfg");

}  // namespace

int EncounterPlan::Member::remaining() const {
  // A vehicle in use still counts as remaining; it drops out once its slot is marked destroyed.
  return int(std::ranges::count_if(slots, [](auto& slot) { return slot.state != Slot::DESTROYED; }));
}

std::string_view slot_text(EncounterPlan::Slot state) {
  constexpr PerKind<EncounterPlan::Slot, std::string_view> TEXTS(
      {"可出击", "正在使用", "已击毁", "准备出击"});
  return TEXTS[state];
}

Shared<PreparedVehicle> Formation::prepare(const StoredVehicle& listed) {
  const StoredVehicle entry = Library::whole(listed);
  // A reference into compiled_: assigning to known below is what stores the result, and it is null
  // at the first call for an id.
  auto& known = compiled_[entry.id];
  if (entry.design.empty()) {  // deleted meanwhile, by another game
    const PreparedVehicle gone{entry, std::make_shared<Blueprint>(), "这辆车已不在车辆仓库中。", {}};
    return known ? known : std::make_shared<PreparedVehicle>(gone);
  }
  const std::string key = BlueprintCache::key(entry.design);
  // The name is compared too, because a rename leaves the design and its key as they were but
  // would leave the old name in the entry.
  if (known && known->key == key && known->entry.name == entry.name) return known;
  const int archived = listed.design.empty() ? entry.id : 0;  // and checked for a list
  if (Library::left_alone(archived, Library::Unasked::CHECK)) {
    const char* const reason = "检查这辆车时游戏曾两次意外退出，请在制造车间重新保存后再试。";
    // Stored with its key, so further calls return this refusal until the design or the name
    // changes.
    return known = std::make_shared<PreparedVehicle>(
               PreparedVehicle{entry, std::make_shared<Blueprint>(), reason, key});
  }
  // Stays in scope to the end of the function, so the attempt spans both the compiling and the
  // fitness check.
  const Library::Attempt attempt(archived, Library::Unasked::CHECK);
  auto blueprint = std::make_shared<Blueprint>(BlueprintCache::prepare(entry.design, key));
  // Has to be worked out before the blueprint is moved away below.
  std::string problem = Design::unfit_for_battle(*blueprint).text;
  known = std::make_shared<PreparedVehicle>(
      PreparedVehicle{entry, std::move(blueprint), std::move(problem), key});
  return known;
}

// ---- What is kept between runs

Formation::LineUp Formation::load_slots(const std::vector<StoredVehicle>& catalogue) {
  LineUp slots{};
  if (const Loaded<Dict> file = line_up_file.load()) {
    constexpr int REPLACED = -11, REPLACEMENT = -16;  // a vehicle of older versions
    const Dict section = file.content.dict("formation");
    for (int i = 0; i < SLOTS; ++i) {
      slots[i] = int(section[std::to_string(i)].whole(0, -1'000'000, 1'000'000'000));
      // Swapped in memory only; the file keeps the old number until save_slots() is called.
      if (slots[i] == REPLACED) slots[i] = REPLACEMENT;
    }
    return slots;
  }
  int filled = 0;
  for (const StoredVehicle& entry : catalogue) {
    if (filled == SLOTS) break;
    // Without a file, the first fit vehicles are taken in catalogue order: fit, unfit, fit fills
    // slots 0 and 1 with the first and the third. Slots left over stay 0.
    if (prepare(entry)->problem.empty()) slots[filled++] = entry.id;
  }
  return slots;
}

FileError Formation::save_slots(const LineUp& slots) {
  Dict section;
  for (int i = 0; i < SLOTS; ++i) section.set(std::to_string(i), slots[i]);
  return line_up_file.save({{"formation", section}});
}

std::vector<int> Formation::load_ai_pool() {
  std::vector<int> ids;
  const Loaded<Dict> file = pool_file.load();
  // The lower bound is 0 here, whereas the line-up also admits negative ids.
  for (const Value& id : file.content.dict("pool").array("warehouse_slots"))
    ids.push_back(int(id.whole(0, 0, 1'000'000'000)));
  return ids;
}

FileError Formation::save_ai_pool(const std::vector<int>& ids) {
  Array list;
  for (const int id : ids) list.push(id);
  return pool_file.save({{"pool", Dict{{"warehouse_slots", list}}}});
}

// ---- The plan

namespace {

std::vector<int> shuffled(int first, int count, Random& random) {
  std::vector<int> numbers(count);
  std::iota(numbers.begin(), numbers.end(), first);
  random.shuffle(numbers);
  return numbers;
}

// A computer's crew: one vehicle, then others as far as there are any.
Formation::Vehicles reserves_after(const Shared<PreparedVehicle>& first, const Formation::Vehicles& pool,
                                   int sorties, Random& random) {
  Formation::Vehicles others;
  std::ranges::copy_if(pool, std::back_inserter(others),
                       [&](const auto& vehicle) { return vehicle->entry.id != first->entry.id; });
  random.shuffle(others);
  Formation::Vehicles line_up{first};
  // The others are reused in turn: first A, others B and C and 4 sorties give A, B, C, B. With no
  // others, A fills every sortie.
  for (int i = 0; i < sorties - 1; ++i)
    line_up.push_back(others.empty() ? first : others[std::size_t(i) % others.size()]);
  return line_up;
}

}  // namespace

// The order of the draws is part of what a seed means.
EncounterPlan Formation::plan(const Vehicles& line_up, const Vehicles& pool, std::uint32_t seed,
                              bool free_for_all) {
  Random random(seed);
  const int count = free_for_all ? FFA_SIZE : 2 * TEAM_SIZE;
  // A permutation, so no two members share a number; being shuffled, a number does not tell the
  // team.
  const std::vector<int> numbers = shuffled(1, count, random);
  EncounterPlan plan{.seed = seed, .kind = {.free_for_all = free_for_all}};
  plan.player_index = int(random.whole(0, count - 1));
  Vehicles variety = pool;
  random.shuffle(variety);
  // Both lists are drawn even when everyone fights alone and only the first is used; leaving one
  // out would shift every later draw. PROFILES must be no smaller than the number of members
  // indexing a list.
  const std::vector<int> profiles[] = {shuffled(0, PROFILES, random), shuffled(0, PROFILES, random)};

  std::size_t next = 0;
  for (int i = 0; i < count; ++i) {
    EncounterPlan::Member member;
    member.number = numbers[i];
    member.name = Text::format("玩家%02d", member.number);
    // The first TEAM_SIZE members form team 0 and the rest team 1. Alone, each member is a team of
    // his own, and the rules name the winner by that index.
    member.team = free_for_all ? i : i / TEAM_SIZE;
    member.spawn = free_for_all ? 0 : i % TEAM_SIZE;
    member.player = i == plan.player_index;
    member.profile = free_for_all ? profiles[0][i] : profiles[member.team][member.spawn];

    Vehicles vehicles = line_up;
    if (!member.player)
      vehicles = reserves_after(variety[next++ % variety.size()], variety, free_for_all ? FFA_SORTIES : SLOTS,
                                random);
    else if (free_for_all)
      vehicles.push_back(line_up.front());
    for (std::shared_ptr<const PreparedVehicle>& vehicle : vehicles)
      member.slots.push_back({std::move(vehicle)});
    plan.roster.push_back(std::move(member));
  }
  return plan;
}

// ---- Texts

std::string Formation::vehicle_text(const StoredVehicle& entry, const Blueprint* blueprint) {
  const Dict gun = WeaponLayout::gun(entry.design, WeaponLayout::primary(entry.design));
  std::string weapon = "未安装主要武器";
  if (is_machine_gun(gun))
    weapon = Text::format("机枪 %.1f mm", gun.real("size"));
  else if (!gun.empty())
    weapon = Text::format("%s %.0f mm", weapon_traits(weapon_kind(gun)).name, gun.real("size"));

  const Report* report = blueprint ? blueprint->report.get() : nullptr;
  // Without a report the mass comes from the stored summary, and crew and speed are left out. A
  // mass of 32500 reads 32.5 t.
  if (!report) return Text::format("%s · %.1f t", weapon, entry.summary.real("mass") / 1000);
  return Text::format("%s · %.1f t\n乘员 %d · 估算 %.0f km/h", weapon, report->mass / 1000, report->crew,
                      report->estimated_kph);
}

}  // namespace tess
