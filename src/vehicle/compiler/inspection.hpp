#pragma once

// Inspection: every finding about a design, in a fixed order, and the crew's fit
// for their duties that follows from it.

#include <span>

#include "vehicle/design/context.hpp"
#include "vehicle/design/issue.hpp"
#include "vehicle/modules/weapon_profile.hpp"

namespace tess::Design {

Issues inspect(const DesignContext& context, const Weapons& weapons = {});
Issues module_issues(const DesignContext& context, const Weapons& weapons = {});  // that stage alone

// What is wrong with the place of a machine gun on deck; cupolas keep theirs in order.
std::string_view misplaced(const DesignContext& context, const Dict& gun);

bool can_serve_mount(const DesignContext& context, const Dict& crew, const Dict& gun);
bool serves_gun(const DesignContext& context, const Dict& crew, const Dict& gun);  // not for machine guns
bool waits_for_loader(const Dict& design, const Dict& gun);  // it neither has nor is an automatic one
// Main guns and autocannons that nobody aims, or that wait for somebody to load them; by their ids.
std::vector<int> guns_without(const DesignContext& context, Duty duty);
bool takes_rounds(const Dict& gun, const Dict& rack);  // of the kind that is to lie there
std::vector<CrewMember> crew_roster(const DesignContext& context, std::span<const Issue> notices);

}  // namespace tess::Design
