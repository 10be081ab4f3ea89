/*
 * Reads the place and attitude of a design's record as angles, a Basis or a Transform, and writes
 * them back with the angles in degrees.
 */
#include "vehicle/design/record.hpp"

namespace tess {

Angles angles(const Dict& record) {
  return {record.real("tilt"), record.real("yaw"), record.real("roll")};
}

Basis rotation(const Dict& record) {
  return rotation(angles(record));
}

Transform own_pose(const Dict& record) {
  return {rotation(record), record.vec3("p")};
}

// The basis is split into angles anew, so the same attitude may be stored with other numbers than
// before.
void set_angles(Dict record, const Basis& rotation) {
  const Angles turned = angles_of(rotation);
  record.set("tilt", turned.tilt);
  record.set("yaw", turned.yaw);
  record.set("roll", turned.roll);
}

void set_pose(Dict record, const Transform& pose) {
  record.set("p", numbers(pose.origin));
  set_angles(record, pose.basis);
}

Vec3 radians(const Angles& degrees) {
  return {radians(degrees.tilt), radians(degrees.yaw), radians(degrees.roll)};
}

Angles degrees(const Vec3& radians) {
  return {degrees(radians.x), degrees(radians.y), degrees(radians.z)};
}

}  // namespace tess
