#pragma once

// What the records of a design have in common: an id, a host, a place and an attitude.
// Points are stored as lists: record.vec3("p") reads one, numbers(v) writes one.
//
// A function that changes a record takes its Dict by value: the handle is copied,
// the record is the caller's.
//
//   for (const Dict& gun : records(design, "guns")) barrels += gun.real("size") > 0;
//   for (Dict gun : records(design, "guns")) gun.set("group", 1.0);

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess {

// The entries of a list as records.
class Records {
 public:
  class Iterator {
   public:
    using difference_type = std::ptrdiff_t;
    using value_type = Dict;

    Iterator() = default;
    explicit Iterator(const Value* at) : at_(at) {}
    Dict operator*() const { return at_->dict(); }
    Iterator& operator++() {
      ++at_;
      return *this;
    }
    Iterator operator++(int) { return Iterator(at_++); }
    bool operator==(const Iterator&) const = default;

   private:
    const Value* at_ = nullptr;
  };

  explicit Records(Array list) : list_(std::move(list)) {}
  Iterator begin() const { return Iterator(list_.begin()); }
  Iterator end() const { return Iterator(list_.end()); }

 private:
  Array list_;
};
inline Records records(const Array& list) {
  return Records(list);
}
inline Records records(const Dict& record, KeyView list) {
  return Records(record.array(list));
}
// Takes out those that pass the test, from the last to the first.
template <class Test>
void remove_records(Array list, Test test) {
  for (std::size_t i = list.size(); i-- > 0;)
    if (test(list.dict(i))) list.remove(i);
}

inline int id_of(const Dict& record) {
  return int(record.whole("id"));
}
// The host that a gun or module stands on: 0 the hull, else a turret's id.
inline int host_of(const Dict& record) {
  return int(record.whole("turret_id"));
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
