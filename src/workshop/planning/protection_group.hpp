#pragma once

// What the planners of skirt groups share.

#include <map>

#include "vehicle/outside/external.hpp"
#include "workshop/planning/protection_layout.hpp"

namespace tess::ProtectionLayout {

// The place of a plate in its group.
struct Place {
  int side = 0, slot = 0;
  auto operator<=>(const Place&) const = default;
};
Place place_of(const Dict& part);

inline int group_of(const Dict& part) {  // 0: on its own
  return int(part.dict("external").whole("group"));
}
inline bool is_edited(const Dict& part) {
  return part.dict("external").flag("manual");
}

std::map<Place, Dict> installed(const Dict& design, int group);
bool emptied(const Dict& group, const Place& place);  // by the player

// The installed plate whose place a planned one takes keeps its id.
void take_over(Dict part, const std::map<Place, Dict>& installed);

// A new plate of the group's kind, size and material.
Dict make_panel(const Dict& group, const Place& place, double width);

// How far a box reaches that way, which is along an axis.
inline double reach(const Box& box, const Vec3& out) {
  return dot(box.support(out), out);
}

// The faces of the hull that look about that way.
MountFrames hull_faces(std::span<const MountFrame> frames, const Vec3& out, double least);

// The face that a plate beside the hull hangs on: the first one inward of `from`, else the nearest
// to `otherwise`. It belongs to `faces`.
std::optional<MountSpot> support(std::span<const MountFrame> faces, const Vec3& from, const Vec3& out,
                                 const Vec3& otherwise);

Plan plan_covers(const DesignContext& context, const Dict& group, bool keep);  // the long kinds
Plan plan_full_length(const DesignContext& context, const Dict& group);        // kinds 7 and 8

}  // namespace tess::ProtectionLayout
