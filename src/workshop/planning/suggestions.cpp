/*
 * Finds places for new modules and crew and judges the places they have. add_module() tries
 * smaller racks and tanks until one fits, and accepts an overlap only if the request allows it;
 * crew go through crew_member(), which walks the bays in order of preference and picks a seat from
 * which the chosen gun can be served. The modules are written straight into the design passed in,
 * while crew_member() only returns a record. crew_efficiency() rates one person alone, and
 * place_problem() turns a rating of zero into a message.
 */
#include "workshop/planning/suggestions.hpp"

#include <algorithm>
#include <utility>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess::Plan {

namespace {

using enum ModuleKind;

// A rack is as deep as the gun's rounds are long. Where there is no room for the usual one, it is smaller,
// and so are tanks.
std::vector<Dict> sizes(const Dict& design, const Design::ModuleRequest& wish) {
  constexpr double WALLS = 0.03;  // m
  constexpr std::array<double, 3> SHARES{1, 0.8, 0.6};
  std::vector<Dict> configurations;
  if (wish.kind == AMMO && !wish.configuration.has("rack_size")) {
    Design::ModuleRequest usual = wish;
    // The usual rack is wanted for its size only, so it need not fit anywhere.
    usual.require_fit = usual.search = false;
    const Dict rack = Design::planned_module(design, usual);
    const Vec3 least =
        Ammo::grid(rack, Ammo::caliber(design, rack), WeaponLayout::served_gun(design, rack)).pitch + WALLS;
    // No side shrinks below one round's pitch plus the walls. A side of 0.9 is tried at 0.9, 0.72
    // and 0.54, but with a least size of 0.65 the last becomes 0.65.
    for (const double share : SHARES)
      configurations.push_back({{"rack_size", numbers(glm::max(Ammo::rack_size(rack) * share, least))}});
  } else if (wish.kind == FUEL && wish.configuration.empty()) {
    // The empty configuration stands for the usual tank and is tried first, which is why a share
    // of 1 is skipped below.
    configurations.emplace_back();
    for (const double share : SHARES) {
      if (share == 1) continue;
      Dict tank{{"tank_size", numbers(Power::TANK_SIZE * share)}};
      tank.set("capacity", std::floor(Power::fuel_capacity(tank)));
      configurations.push_back(tank);
    }
  } else {
    configurations.push_back(wish.configuration);
  }
  return configurations;
}

bool place(Dict design, Design::ModuleRequest wish) {
  if (is_crew(wish.kind)) {
    const Dict member = crew_member(design, wish.kind);
    if (!member.empty()) design.make_array("modules").push(member);
    return !member.empty();
  }
  const std::vector<Dict> configurations = sizes(design, wish);
  // A fit is demanded for every size at first, whatever the request says; its own wish is
  // remembered for the end.
  const bool may_overlap = !std::exchange(wish.require_fit, true);
  for (const Dict& configuration : configurations) {
    wish.configuration = configuration;
    if (Design::add_module(design, wish)) return true;
  }
  if (!may_overlap) return false;
  // With overlap allowed, the largest size is placed without a search, not the smallest. Each
  // branch of sizes() adds at least one entry, so there is a front.
  wish.configuration = configurations.front();
  wish.require_fit = wish.search = false;
  return Design::add_module(design, wish);
}

}  // namespace

int add_spare_rack(Dict design, int gun) {
  const int host = host_of(WeaponLayout::gun(design, gun));
  // The gun's own bay comes first, then the hull. A fit is required, so the result is -1 rather
  // than an overlapping rack.
  for (const int bay : {host, 0}) {
    const int made = add_module(
        design,
        {.kind = AMMO, .zone = bay ? "turret" : "hull", .host = bay, .gun_id = gun, .require_fit = true});
    if (made >= 0) return made;
  }
  return -1;
}

int add_module(Dict design, const Design::ModuleRequest& wish) {
  if (!place(design, wish)) return -1;
  const Array modules = design.array("modules");
  const int made = int(modules.size()) - 1;
  Dict part = modules.dict(std::size_t(made));
  Design::clear_seat(design, made);
  if (wish.kind == AMMO) {
    const Dict gun = WeaponLayout::served_gun(design, part);
    // Set after placing, because the size that was finally chosen decides how many rounds go in.
    part.set("capacity", double(Ammo::storage_limit(part, Ammo::caliber(design, part), gun)));
  }
  return made;
}

// ---- Crew

namespace {

// Where he looks for a seat, the best first; `usual` is what his kind would choose.
std::vector<std::string> bays(ModuleKind kind, const Dict& turret, const std::string& usual) {
  if (turret.empty() || kind == DRIVER) return {usual};
  if (kind != RADIO_OPERATOR && WeaponLayout::mount_mode(turret) != WeaponLayout::MountMode::RING)
    return {"turret", "hull"};
  std::vector<std::string> others{"turret"};
  if (kind == RADIO_OPERATOR || kind == LOADER) others.emplace_back("ring");
  if (kind != RADIO_OPERATOR) others.emplace_back("hull");
  // The usual bay is moved to the front without being listed twice: a loader whose usual place is
  // the hull looks in the hull, the turret and then the ring.
  std::erase(others, usual);
  others.insert(others.begin(), usual);
  return others;
}

}  // namespace

Dict crew_member(const Dict& design, ModuleKind kind) {
  const DesignContext context(design);
  int served = WeaponLayout::primary(design);
  std::vector<int> waiting;
  if (kind == GUNNER || kind == LOADER) waiting = Design::guns_without(context, Staffing::main_role(kind));
  // The primary gun keeps priority if it lacks someone. With guns 3 and 5 waiting and gun 1 as the
  // primary, the new member serves gun 3.
  if (!waiting.empty() && std::ranges::find(waiting, served) == waiting.end()) served = waiting.front();
  const Dict gun = WeaponLayout::gun(design, served);
  const int turret = host_of(gun);

  const Dict usual = Design::planned_module(design, {.kind = kind, .gun_id = served, .search = false});
  if (usual.empty()) return {};
  Dict lying;  // only where he can't sit anywhere
  for (const std::string& zone : bays(kind, WeaponLayout::turret(design, turret), usual.text("zone"))) {
    // A seat in the ring belongs to the turret as well; only the hull is host 0.
    const int host = zone == "hull" ? 0 : turret;
    Dict member = Design::planned_module(
        design, {.kind = kind, .zone = zone, .host = host, .gun_id = served, .require_fit = true});
    if (member.empty()) continue;
    if (!waiting.empty()) {
      if (!Design::can_serve_mount(context, member, gun)) continue;
      // By himself he would take another one, or lose it when the vehicle gets a second.
      if (host_of(member) != turret || !Design::serves_gun(context, member, gun))
        member.set("gun_id", double(served));
    }
    // The first seat that isn't reclined ends the search. A reclined one is kept in reserve, and
    // if no bay offers anything, the usual place is returned even though it may not fit.
    if (Staffing::posture(member) != Anatomy::RECLINED) return member;
    if (lying.empty()) lying = member;
  }
  return lying.empty() ? usual : lying;
}

double crew_efficiency(const DesignContext& context, int module) {
  std::vector<CrewMember> alone =
      Design::crew_roster(context, Design::module_issues(context, Design::weapon_profiles(context)));
  // With the rest of the crew removed, nobody else's work can hide that this seat is useless.
  std::erase_if(alone, [&](const CrewMember& member) { return member.index != module; });
  if (alone.empty() || alone[0].roles.empty()) return 0;
  const Duty role = alone[0].roles.front();
  double best = Staffing::efficiency(alone)[std::size_t(role)];
  // Gunners and loaders count by the gun they serve best: rates of 0.4 and 0.7 give 0.7, so only
  // one who reaches no gun at all gets 0.
  for (const Dict& gun : records(context.design, "guns")) {
    const Staffing::GunRates rates = Staffing::weapon_efficiency(alone, {}, id_of(gun));
    if (role == Duty::GUNNER) best = std::max(best, rates.gunner);
    if (role == Duty::LOADER) best = std::max(best, rates.loader);
  }
  return best;
}

std::string place_problem(const DesignContext& context, int module) {
  const std::string problem = bounds_problem(context, module);
  const Dict part = context.design.array("modules").dict(std::size_t(module));
  // Without guns in the design nobody is called idle, since there is nothing to reach yet.
  const bool idle = is_crew(module_kind(part)) && !context.design.array("guns").empty() &&
                    crew_efficiency(context, module) == 0;
  if (!idle) return problem;
  return "在这个座位上够不到火炮，岗位效率 0%。可移近火炮，或换到火炮所在的舱位。" + problem;
}

}  // namespace tess::Plan
