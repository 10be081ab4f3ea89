/*
 * Matches vision devices with the drivers and commanders near them, finds who is left without one,
 * and adds a device for him. observation_crew() judges a single device, without_view() gathers its
 * answers over all devices of a role, and seed_observation() acts on what that finds. Members are
 * known by their place in `modules`, so an index holds only while that array keeps its order.
 */
#include "vehicle/modules/lookouts.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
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
    // Measured from the eyes, not the seat: a device 1.5 m away serves a commander but no driver.
    if (distance(part_pose(context, part) * head, at) <= reach) crew.push_back(i);
  }
  return crew;
}

int suitable_device(const Dict& member, Duty role) {
  if (role == Duty::COMMANDER) return 5;
  return Staffing::posture(member) == Anatomy::RECLINED ? 3 : 2;
}

int without_view(const DesignContext& context, Duty role) {
  std::vector<int> served;
  const Shared<MountFrames> frames = Plate::frames(context);
  for (const Dict& device : records(context.design, "optics")) {
    const int kind = int(device.whole("type"));
    if (Observation::role(kind) != role) continue;
    const std::vector<int> crew =
        observation_crew(context, kind, mount_host(device), Plate::pose(device, *frames).origin);
    // Someone with two devices is entered twice, which does no harm, as the list is only searched.
    served.insert(served.end(), crew.begin(), crew.end());
  }
  const Array modules = context.design.array("modules");
  for (int i = 0; i < int(modules.size()); ++i)
    if (has_role(modules.dict(i), role) && std::ranges::find(served, i) == served.end()) return i;
  return -1;
}

Vec3 wants_device_at(const DesignContext& context, const Dict& member) {
  constexpr double AHEAD = 0.23;  // m
  // Ahead is where the host faces, whichever way the seat is turned.
  const Vec3 ahead = WeaponLayout::host_pose(context, host_of(member)).direction(FORWARD) * AHEAD;
  return part_pose(context, member).origin + ahead;
}

void seed_observation(Dict design) {
  for (const Duty role : {Duty::DRIVER, Duty::COMMANDER}) {
    // Made anew for each role, so that the commander's turn sees the device just added for the
    // driver.
    const DesignContext context(design);
    const int index = without_view(context, role);
    if (index < 0) continue;
    const Dict member = design.array("modules").dict(std::size_t(index));
    const Dict device = Observation::recommend(context, suitable_device(member, role),
                                               wants_device_at(context, member), host_of(member));
    // Without a recommendation the design stays as it is, and the next role still gets its turn.
    if (!device.empty()) design.make_array("optics").push(device);
  }
}

}  // namespace tess::Design
