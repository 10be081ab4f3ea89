#pragma once

// What the records of a design have in common: an id, a host, a place and an attitude.
// Points are stored as lists: record.vec3("p") reads one, numbers(v) writes one.
//
// A function that changes a record takes its Dict by value: the handle is copied,
// the record is the caller's.

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess {

inline int id_of(const Dict& record) {
  return static_cast<int>(record.whole("id"));
}
// The host that a gun or module stands on: 0 the hull, else a turret's id.
inline int host_of(const Dict& record) {
  return static_cast<int>(record.whole("turret_id"));
}
// The host of the face that a plate, tile or accessory is mounted on.
inline int mount_host(const Dict& record) {
  return host_of(record.dict("mount"));
}

Angles angles(const Dict& record);       // `tilt`, `yaw`, `roll`; missing ones 0
Basis rotation(const Dict& record);      // of those angles
Transform own_pose(const Dict& record);  // turned so and standing at `p`
void set_angles(Dict record, const Basis& rotation);
void set_pose(Dict record, const Transform& pose);  // `p` and the angles

// On the other side of the vehicle.
constexpr Vec3 mirrored(const Vec3& v) {
  return {-v.x, v.y, v.z};
}
inline Transform mirrored(const Transform& pose) {
  return {mirrored(pose.basis), mirrored(pose.origin)};
}

// (tilt, yaw, roll) in radians is the form that mounts store.
Vec3 radians(const Angles& degrees);
Angles degrees(const Vec3& radians);

}  // namespace tess
