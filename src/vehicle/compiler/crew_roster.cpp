// How well every crew member is placed for his duties.

#include <algorithm>
#include <map>

#include "vehicle/compiler/inspection.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

using Staffing::fit_range;

// For crew, a positive number orders him to that gun, -1 to the guns of his own host, and anything
// else leaves him to the nearest one. For ammunition it is the gun that the store feeds.
int served(const Dict& part) {
  return int(part.whole("gun_id"));
}

Vec3 seat(const DesignContext& context, const Dict& crew) {
  return part_pose(context, crew).origin;
}

// The gun that a member without orders works.
int nearest_gun(const DesignContext& context, const Dict& crew) {
  const Array guns = context.design.array("guns");
  const int host = host_of(crew);
  const Vec3 from = seat(context, crew);
  int nearest = 0;
  double best = INF;
  for (const Dict& gun : records(guns)) {
    // A member in the hull can take a gun elsewhere only if the design has a single gun, and
    // machine guns count towards that number.
    const bool reachable = host_of(gun) == host || (host == 0 && guns.size() == 1);
    if (is_machine_gun(gun) || !reachable) continue;
    const double away = distance(from, breech_point(context, gun));
    // On equal distance the gun listed first stays. The result is 0 if no gun is within reach.
    if (away >= best) continue;
    best = away;
    nearest = id_of(gun);
  }
  return nearest;
}

// How much room each module's crew keeps, by the findings about it.
std::map<int, double> confinement(std::span<const Issue> notices) {
  constexpr double WORST = 0.64;
  std::map<int, double> fits;
  for (const Issue& notice : notices) {
    const std::string& page = notice.page;
    // On these pages the indices are taken as places in the module list, the numbers by which
    // crew_roster() looks them up.
    if (page != "crew" && page != "power" && page != "equipment" && page != "electrical") continue;
    for (const int index : {notice.index, notice.other}) {
      if (index < 0) continue;
      double& fit = fits.try_emplace(index, 1).first->second;
      // The worst finding decides. One without a figure counts as 0.64, so findings of 0.8 and of
      // no figure leave 0.64.
      fit = std::min(fit, notice.crew_fit > 0 ? notice.crew_fit : WORST);
    }
  }
  return fits;
}

// A store of ammunition: the id of the gun it feeds, and its place in the vehicle.
struct Rack {
  int gun = 0;
  Vec3 at;
};

class Roster {
 public:
  explicit Roster(const DesignContext& context) : context_(context), guns_(context.design.array("guns")) {
    const Dict hull = context.structure(0);
    const double width = hull.real("width"), length = hull.real("length");
    // Places are shares of the hull's size, with the front at -z: a hull 3 wide and 6 long puts
    // the driver's controls at (-0.66, -0.1, -1.86).
    controls_ = {-0.22 * width, -0.1, -0.31 * length};
    radio_ = {0.22 * width, -0.1, -0.31 * length};
    bow_gun_ = {0.22 * width, 0, -0.39 * length};
    for (const Dict& part : records(context.design, "modules")) {
      const ModuleKind kind = module_kind(part);
      // A real hull machine gun replaces the assumed place; with several, the last one listed
      // counts.
      if (kind == ModuleKind::HULL_MG) bow_gun_ = world_bounds(context, part).center();
      // A single round counts without a capacity, while other stores need one above zero.
      if (!is_ammunition(kind) || (kind != ModuleKind::ROUND && part.real("capacity") <= 0)) continue;
      racks_.push_back({served(part), part_pose(context, part).origin});
    }
  }

  // `room`: 1 when nothing is in his way.
  CrewMember member(const Dict& part, int index, double room) const {
    // Grades the member for each duty, whether or not he holds it; `roles` tells which grades
    // apply. Gun stations are added just for guns that he can serve.
    CrewMember member{.index = index,
                      .roles = Staffing::roles(part),
                      .position = seat(context_, part),
                      .zone = part.text("zone", "hull"),
                      .host = host_of(part)};
    // Lying back lowers his grade as commander and as loader of a cannon, but not as driver, radio
    // operator or gunner.
    const double lift = Staffing::posture(part) == Anatomy::RECLINED ? 0.8 : 1;
    const bool in_hull = member.zone == "hull";
    const auto away = [&](const Vec3& from) { return distance(member.position, from); };
    const auto place = [&](Duty duty, double fit) { member.placement[std::size_t(duty)] = fit * room; };
    place(Duty::DRIVER, fit_range(away(controls_), 0.68, 3.2) * (in_hull ? 1 : 0.64));
    place(Duty::COMMANDER, fit_range(away(hatch(member)), 0.92, 2.7) * lift);
    place(Duty::RADIO_OPERATOR, fit_range(away(radio_), 0.8, 3));
    place(Duty::HULL_GUNNER, fit_range(away(bow_gun_), 0.86, 2.6) * (in_hull ? 1 : 0.54));

    for (const Dict& gun : records(guns_)) {
      std::optional<CrewStation> station =
          is_machine_gun(gun) ? machine_gun(member, part, gun) : cannon(member, part, gun);
      if (!station) continue;
      station->gunner *= room;
      // `operated_by` is set for machine guns alone, so this spares them the cut for a reclined
      // seat.
      station->loader *= room * (station->operated_by ? 1 : lift);
      member.stations[id_of(gun)] = *station;
    }
    return member;
  }

 private:
  Vec3 hatch(const CrewMember& member) const {
    const Dict turret = WeaponLayout::turret(context_.design, member.host);
    // In the hull he is measured against his own seat, a distance of 0. In a turret it is a fixed
    // point at roof height, not the hatches of the design.
    if (turret.empty()) return member.position;
    return WeaponLayout::turret_pose(context_, turret) * Vec3(0.33, turret.real("height"), 0.32);
  }

  std::optional<CrewStation> machine_gun(const CrewMember& member, const Dict& part, const Dict& gun) const {
    const Duty role = MG::role(gun);
    if (!member.has(role) || !can_serve_mount(context_, part, gun)) return {};
    const int ordered = served(part);
    const int parent = MG::mount(gun) == MG::COAX ? int(gun.dict("mg").whole("parent")) : id_of(gun);
    // A gunner ordered to one gun does not take another's machine gun. A coaxial one goes with its
    // parent: orders for gun 1 include the machine gun whose parent is 1. Other roles are not
    // bound by orders here.
    if (role == Duty::GUNNER && ordered > 0 && ordered != id_of(gun) && ordered != parent) return {};
    const double away = distance(member.position, WeaponLayout::gun_pose(context_, gun).origin);
    const double fit = fit_range(away, 1, 3);
    return CrewStation{.gunner = fit, .loader = fit, .operated_by = role};
  }

  std::optional<CrewStation> cannon(const CrewMember& member, const Dict& part, const Dict& gun) const {
    if (!serves_gun(context_, part, gun)) return {};
    const double away = distance(member.position, breech_point(context_, gun));
    // Stands for "no store near": it lies beyond the 2.65 at which the grading below ends, and a
    // store farther off than this changes nothing.
    double to_rack = 3.8;
    for (const Rack& rack : racks_)
      if (rack.gun == id_of(gun)) to_rack = std::min(to_rack, distance(member.position, rack.at));
    const Dict turret = WeaponLayout::turret(context_.design, host_of(gun));
    const double volume = turret.real("width") * turret.real("length") * turret.real("height");
    // A small turret slows loading: 1.2 by 1.4 by 0.6 is 1.008, and 1.008 / 1.55 gives 0.65. From
    // 1.55 up there is no loss, and 0.54 is the least. A gun in the hull has no such limit.
    const double space = turret.empty() ? 1 : clamp(volume / 1.55, 0.54, 1);
    return CrewStation{.gunner = fit_range(away, 0.86, 2.6),
                       .loader = fit_range(away, 1.05, 2.8) * fit_range(to_rack, 0.75, 2.65) * space,
                       .operated_by = {}};
  }

  // A reference, so the roster must not outlive the context.
  const DesignContext& context_;
  const Array guns_;
  Vec3 controls_, radio_, bow_gun_;  // where driver, radio operator and bow gunner work
  std::vector<Rack> racks_;
};

}  // namespace

// On the same host distance does not matter. A hull member may also reach up to a mount elsewhere
// within Staffing::REACH, but a turret's crew cannot serve another host.
bool can_serve_mount(const DesignContext& context, const Dict& crew, const Dict& gun) {
  if (host_of(crew) == host_of(gun)) return true;
  return host_of(crew) == 0 &&
         distance(seat(context, crew), WeaponLayout::gun_pose(context, gun).origin) < Staffing::REACH;
}

// Orders for a gun still need it to be within reach. Without orders the nearest gun is his;
// nearest_gun() passes over machine guns, so one is not served this way.
bool serves_gun(const DesignContext& context, const Dict& crew, const Dict& gun) {
  const int ordered = served(crew);
  if (ordered > 0) return ordered == id_of(gun) && can_serve_mount(context, crew, gun);
  if (ordered == -1) return host_of(crew) == host_of(gun);
  return nearest_gun(context, crew) == id_of(gun);
}

// A gun needs a man to load it if it could take a bustle loader and has no autoloader assigned to
// it.
bool waits_for_loader(const Dict& design, const Dict& gun) {
  return WeaponLayout::takes_autoloader(gun, ModuleKind::BUSTLE_LOADER) &&
         WeaponLayout::autoloader_index(design, id_of(gun)) < 0;
}

std::vector<int> guns_without(const DesignContext& context, Duty duty) {
  const Dict& design = context.design;
  std::vector<int> ids;
  for (const Dict& gun : records(design, "guns")) {
    // Machine guns are left out, and when loaders are asked for, so are guns that do not wait for
    // one.
    if (is_machine_gun(gun) || (duty == Duty::LOADER && !waits_for_loader(design, gun))) continue;
    const bool served = std::ranges::any_of(records(design, "modules"), [&](const Dict& part) {
      return is_crew(module_kind(part)) && std::ranges::count(Staffing::roles(part), duty) > 0 &&
             serves_gun(context, part, gun);
    });
    if (!served) ids.push_back(id_of(gun));
  }
  return ids;
}

std::vector<CrewMember> crew_roster(const DesignContext& context, std::span<const Issue> notices) {
  const Roster roster(context);
  const std::map<int, double> room = confinement(notices);
  std::vector<CrewMember> members;
  const Array modules = context.design.array("modules");
  for (int i = 0; i < int(modules.size()); ++i) {
    const Dict part = modules.dict(i);
    if (!is_crew(module_kind(part))) continue;
    const auto cramped = room.find(i);
    // The index is that of the whole module list, which the findings use too. A member without a
    // finding has full room, 1.
    members.push_back(roster.member(part, i, cramped == room.end() ? 1 : cramped->second));
  }
  return members;
}

}  // namespace tess::Design
