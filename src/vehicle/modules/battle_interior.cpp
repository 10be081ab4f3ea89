/*
 * Works out for each module whether closed armour hides it, in the order of the design's modules,
 * so that a place in the plan is a place in that array. Armour with openings hides nothing; behind
 * closed armour a crew member must keep his head below the roof as well. The plan is made once and
 * kept in the context's notes.
 */
#include "vehicle/modules/battle_interior.hpp"

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::BattleInterior {

namespace {

// A head may reach this far above the roof's outside and still count as covered.
constexpr double HEADROOM = 0.055;

bool head_below(const DesignContext& context, const Dict& member, double roof) {
  const Transform seat = Design::part_local(context, member);
  // The limit is brought into the member's own space, where his height is given, so a tilted seat
  // counts too.
  const Vec3 limit = seat.rigid_inverse() * Vec3(seat.origin.x, roof + HEADROOM, seat.origin.z);
  return limit.y >= Staffing::local_space(member).high.y - 1e-9;
}

std::vector<std::uint8_t> make_plan(const DesignContext& context) {
  std::vector<std::uint8_t> plan;
  for (const Dict& part : records(context.design, "modules")) {
    const Dict turret = WeaponLayout::turret(context.design, host_of(part));
    const bool in_hull = turret.empty();
    bool covered = !Armor::has_openings(in_hull ? context.structure(0) : turret);
    if (covered && is_crew(module_kind(part)))
      covered = head_below(context, part, in_hull ? WeaponLayout::roof(context) : turret.real("height"));
    plan.push_back(covered);
  }
  return plan;
}

}  // namespace

Shared<std::vector<std::uint8_t>> plan(const DesignContext& context) {
  struct Notes : Once<Shared<std::vector<std::uint8_t>>> {};
  return context.notes<Notes>().get(
      [&] { return std::make_shared<std::vector<std::uint8_t>>(make_plan(context)); });
}

}  // namespace tess::BattleInterior
