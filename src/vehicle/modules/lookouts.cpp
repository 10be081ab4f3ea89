#include "vehicle/modules/lookouts.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

bool has_role(const Dict& part, Duty role) {
  return std::ranges::count(Staffing::roles(part), role) > 0;
}

}  // namespace

std::vector<int> observation_crew(const DesignContext& context, int device, int host, const Vec3& at) {
  constexpr double EYES = 0.1;  // m below the top of the head
  const Duty role = Observation::role(device);
  const double reach = role == Duty::COMMANDER ? 1.55 : 1.35;
  std::vector<int> crew;
  const Array modules = context.design.array("modules");
  for (int i = 0; i < int(modules.size()); ++i) {
    const Dict part = modules.dict(i);
    if (host_of(part) != host || !has_role(part, role)) continue;
    const Vec3 head(0, Staffing::local_space(part).high.y - EYES, 0);
    if (distance(part_pose(context, part) * head, at) <= reach) crew.push_back(i);
  }
  return crew;
}

int suitable_device(const Dict& member, Duty role) {
  if (role == Duty::COMMANDER) return 5;
  return Staffing::posture(member) == Anatomy::RECLINED ? 3 : 2;
}

void seed_observation(Dict design) {
  constexpr double AHEAD = 0.23;  // m
  for (const Duty role : {Duty::DRIVER, Duty::COMMANDER}) {
    const Array modules = design.array("modules");
    const Value* found =
        std::ranges::find_if(modules, [&](const Value& part) { return has_role(part.dict(), role); });
    if (found == modules.end()) continue;
    const Dict member = found->dict();
    const DesignContext context(design);
    const int host = host_of(member);
    const Vec3 ahead = WeaponLayout::host_pose(context, host).direction(FORWARD) * AHEAD;
    const Vec3 near = part_pose(context, member).origin + ahead;
    const Dict device = Observation::recommend(context, suitable_device(member, role), near, host);
    if (!device.empty()) design.make_array("optics").push(device);
  }
}

}  // namespace tess::Design
