/*
 * Works out where an accessory stands and rewrites its record when it is seated, moved, mirrored,
 * bound or loaded. A Dict passed by value still refers to the shared record, so the setters change
 * the design itself. The keys present decide how a pose is found: decor_local puts the item in the
 * axes of its carrier, a mount in those of a face, and otherwise its own pose counts. Angles and
 * shifts are relative to that base, so a change of base has to take the old pose first and convert
 * it. Storage items can hold one another, hence the guards against circles in the functions that
 * walk up such chains.
 */
#include "vehicle/outside/addons.hpp"

#include <algorithm>
#include <map>
#include <set>

#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/design/weapon_kind.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Addons {

namespace {

constexpr double MOUNT_GAP = 0.002;  // m between an item and its face
constexpr auto BINDING =
    std::to_array<std::string_view>({"decor_local", "decor_carrier", "decor_target", "decor_host"});

// This one key decides; valid_decoration() refuses records that have other binding keys without
// it.
bool bound(const Dict& part) {
  return part.has("decor_local");
}
bool stored(const Dict& part) {  // in another decoration
  return bound(part) && part.is("decor_carrier", "storage");
}
int target_of(const Dict& part) {
  return int(part.whole("decor_target"));
}
// The test for empty covers a container that is gone, for which Containers::of() gives an empty
// Dict.
bool can_carry(const Dict& part) {
  return !part.empty() && Decor::support(part.text("type"));
}

void remove_binding(Dict part) {
  for (const std::string_view key : BINDING) part.remove(key);
}

// Decorations by id, to follow chains of containers.
struct Containers : std::map<int, Dict> {
  Containers() = default;
  // The result of add() is ignored here: of two records with one id, the first is kept.
  // normalize_decorations() adds them itself to notice this.
  explicit Containers(const Dict& design) {
    for (const Dict& part : records(design, "accessories")) add(part);
  }
  // Records without a positive id pass without being stored, as nothing can refer to them.
  bool add(const Dict& part) {  // false when the id is taken
    const int id = int(part.whole("decor_id"));
    return id <= 0 || emplace(id, part).second;
  }
  Dict of(const Dict& part) const {  // what holds it; empty when that is gone
    const auto found = find(target_of(part));
    return found == end() ? Dict() : found->second;
  }
};

// Kept in the notes of the context, so that following a chain does not index the accessories again
// at each step.
const Containers& containers(const DesignContext& context) {
  struct Notes : Once<Containers> {};
  return context.notes<Notes>().get([&] { return Containers(context.design); });
}

// ---- Poses

// Where a mounted item's own angles and shift start from; none when its face is gone.
std::optional<Transform> mount_base(const Dict& part, std::span<const MountFrame> frames) {
  const Dict mount = part.dict("mount");
  const MountFrame* frame = mount.empty() ? nullptr : Plate::frame_for(frames, mount);
  if (!frame) return {};
  return Transform{frame->standing(), Plate::pose(part, {frame, 1}).origin};
}

// The shift is in the axes of the base, not of the vehicle. Without a usable face the item falls
// back to the pose in its own record.
Transform mounted_pose(const Dict& part, std::span<const MountFrame> frames) {
  const std::optional<Transform> base = mount_base(part, frames);
  return base ? *base * Transform{rotation(part), part.vec3("shift")} : own_pose(part);
}

// Deeper chains of containers than this are circles, and end at the host.
constexpr int MAX_NESTING = 64;

// Declared ahead because pose_at() and carrier_at() call each other, one level of nesting per
// round.
Transform pose_at(const Dict& part, std::span<const MountFrame> frames, const DesignContext& context,
                  int depth);

Transform carrier_at(const Dict& part, std::span<const MountFrame> frames, const DesignContext& context,
                     int depth) {
  // A gun that no longer exists falls through to the pose of the host, so the item still gets a
  // place.
  if (part.is("decor_carrier", "gun")) {
    const Dict gun = WeaponLayout::gun(context.design, target_of(part));
    if (!gun.empty()) return WeaponLayout::gun_pose(context, gun);
  }
  // If A lies in B and B in A, the depth grows to MAX_NESTING and the host's pose ends the
  // recursion.
  if (stored(part) && depth < MAX_NESTING) {
    const Dict container = containers(context).of(part);
    if (!container.empty()) return pose_at(container, frames, context, depth + 1);
  }
  return WeaponLayout::host_pose(context, host(part));
}

Transform pose_at(const Dict& part, std::span<const MountFrame> frames, const DesignContext& context,
                  int depth) {
  if (!bound(part)) return mounted_pose(part, frames);
  return carrier_at(part, frames, context, depth) * Transform{rotation(part), part.vec3("decor_local")};
}

}  // namespace

// ---- Figures

int host(const Dict& part) {
  // The host stored with a binding goes before that of the mount. It is a copy, which
  // update_decoration_hosts() has to renew when a container changes hosts.
  return int(part.whole("decor_host", mount_host(part)));
}

Transform pose(const Dict& part, std::span<const MountFrame> frames, const DesignContext& context) {
  return pose_at(part, frames, context, 0);
}

Transform carrier(const Dict& part, const DesignContext& context, std::span<const MountFrame> frames) {
  return carrier_at(part, frames, context, 0);
}

// Mass grows with volume: a toolbox of 16 kg at scale 0.5 weighs 16 × 0.5 × 0.5 × 0.5 = 2 kg. An
// unknown kind weighs 0.
double mass(const Dict& part) {
  if (part.is("type", Smoke::KIND)) return Smoke::mass(part);
  const AccessoryKind* kind = spec(part.text("type"));
  const Vec3 factors = stretch(part);
  return kind ? kind->mass * factors.x * factors.y * factors.z : 0;
}

// Factors per axis go before the single scale. Smoke launchers get 1, as Smoke works out their
// mass and dimensions itself.
Vec3 stretch(const Dict& part) {
  if (part.is("type", Smoke::KIND)) return Vec3(1.0);
  return part.vec3("stretch", Vec3(part.real("scale", 1)));
}

Vec3 base_size(const Dict& part) {
  if (part.is("type", Smoke::KIND)) return Smoke::dimensions(part);
  const AccessoryKind* kind = spec(part.text("type"));
  Vec3 size = kind ? kind->size : Vec3(0.0);
  // The height in the catalogue is replaced for antennas: at the default length it is 0.174 + 1.28
  // = 1.454 m.
  if (part.is("type", "antenna")) size.y = 0.174 + part.real("length", 1.28);
  return size;
}

bool stands(const Dict& part) {
  return part.flag("base_aligned", part.has("mount"));
}

// For an item with its origin in the middle this is negative: an unstretched crate, 0.31 m high,
// gives −0.155.
double foot(const Dict& part) {
  const AccessoryKind* kind = spec(part.text("type"));
  return stands(part) || !kind ? 0 : -kind->size.y * stretch(part).y / 2;
}

// ---- Placing

void seat(Dict part, const MountFrame& frame, const Vec3& at) {
  // Has to come first: host() reads the binding and the mount, which the next lines replace.
  if (frame.host != host(part)) part.remove("sight_weapon");
  remove_binding(part);
  Plate::attach(part, frame, at, false, MOUNT_GAP);
  part.set("base_aligned", true);
  // The old shift was measured from the former base and would push the item off its new place.
  part.remove("shift");
  part.remove("provisional");
}

void move(Dict part, std::span<const MountFrame> frames, const Vec3& at, bool snap,
          const DesignContext& context) {
  constexpr double SNAP_DISTANCE = 0.045;  // m
  if (bound(part)) {
    // The point goes into the axes of the carrier, while p keeps it in those of the vehicle for
    // the day the carrier is gone.
    part.set("decor_local", numbers(carrier(part, context, frames).rigid_inverse() * at));
    part.set("p", numbers(at));
    return;
  }
  const std::optional<Transform> base = mount_base(part, frames);
  if (!base) {
    part.set("p", numbers(at));
    return;
  }
  if (snap) {
    // Looks just at faces of the same host that point the same way as the present one. A face 0.03
    // m away takes the item over; at 0.06 m the item is merely shifted.
    const std::optional<MountSpot> spot =
        Plate::nearest(frames, at, {.host = host(part), .aligned_with = base->basis[1]});
    if (spot && spot->distance < SNAP_DISTANCE) return seat(part, *spot->frame, at);
  }
  const Vec3 way = at - mounted_pose(part, frames).origin;
  // A vector times a rotation matrix is multiplied by its transpose, here the inverse. This turns
  // the way into the axes of the base, so the new origin comes out exactly at the wanted point.
  part.set("shift", numbers(part.vec3("shift") + way * base->basis));
}

// Mirrors the pose, then expresses it in the axes of the nearest matching face of the peer host.
// When there is none it returns false, but by then the copy has lost its mount and shift and has a
// new p.
bool reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames, int peer_host) {
  auto [turned, point] = mirrored(mounted_pose(source, frames));
  copy.remove("mount");
  copy.remove("shift");
  copy.set("p", numbers(point));

  if (const std::optional<Transform> base = mount_base(source, frames)) {
    const std::optional<MountSpot> spot =
        Plate::nearest(frames, point, {.host = peer_host, .aligned_with = mirrored(base->basis[1])});
    if (!spot) return false;
    seat(copy, *spot->frame, point);
    const Basis to_base = glm::transpose(spot->frame->standing());
    // Set after seat(), which removes the shift. It covers what is left between the seated place
    // and the mirrored point.
    copy.set("shift", numbers(to_base * (point - copy.vec3("p"))));
    turned = to_base * turned;
  }
  // The weapon of a sight carries over only within one host, whatever seat() has kept or dropped.
  copy.remove("sight_weapon");
  if (source.has("sight_weapon") && peer_host == host(source))
    copy.set("sight_weapon", source["sight_weapon"]);
  set_angles(copy, turned);
  return true;
}

void detach(Dict part, std::span<const MountFrame> frames) {
  // Taken before the mount and shift are removed, as it depends on both.
  const Transform stands = mounted_pose(part, frames);
  for (const char* key : {"mount", "shift", "sight_weapon"}) part.remove(key);
  set_pose(part, stands);
}

// ---- Decorations that others carry

Dict decoration_by_id(const Dict& design, int id) {
  // Ids start at 1, so 0 means that there is none.
  if (id <= 0) return {};
  for (const Dict& part : records(design, "accessories"))
    if (part.whole("decor_id") == id) return part;
  return {};
}

int identify(Dict design, Dict part) {
  if (!part.has("decor_id")) {
    std::int64_t last = 0;
    // One more than the highest in use: after 1, 3 and 4 comes 5, and gaps are not filled.
    for (const Dict& other : records(design, "accessories")) last = std::max(last, other.whole("decor_id"));
    part.set("decor_id", double(last + 1));
  }
  return int(part.whole("decor_id"));
}

// Stores the pose relative to the carrier, so that carrier times local gives the old pose and the
// item does not jump. The binding keys are written together, as valid_decoration() expects them.
void bind(Dict part, Carrier kind, int id, int carrier_host, const Transform& carrier, const Transform& at) {
  const Transform local = carrier.rigid_inverse() * at;
  for (const char* key : {"mount", "shift", "provisional"}) part.remove(key);
  part.merge({{"base_aligned", true},
              {"decor_carrier", CARRIERS[kind]},
              {"decor_target", double(id)},
              {"decor_host", double(carrier_host)},
              {"decor_local", numbers(local.origin)},
              {"p", numbers(at.origin)}});
  set_angles(part, local.basis);
}

// The pose has to be worked out by the caller while the binding still exists, since it cannot be
// found from the record afterwards.
void unbind(Dict part, const Transform& at) {
  remove_binding(part);
  part.remove("mount");
  part.remove("shift");
  set_pose(part, at);
}

// Climbs from the target through its containers and refuses when it meets the part itself. If A
// holds B, then A cannot go into B: the climb from B reaches A. The count of steps ends a circle
// that does not include the part.
bool can_follow(const Dict& design, const Dict& part, const Dict& target) {
  Dict holder = target;
  for (std::size_t steps = design.array("accessories").size() + 1; steps > 0; --steps) {
    if (holder.same(part)) return false;
    if (!stored(holder)) return true;
    holder = decoration_by_id(design, target_of(holder));
  }
  return false;  // a circle without the part
}

void release_contents(Dict design, const Dict& holder, std::span<const MountFrame> frames) {
  if (!holder.has("decor_id")) return;
  std::vector<std::pair<Dict, Transform>> contents;
  {
    // Poses are gathered before the first record changes, and the context ends with this block.
    // Only direct contents are released; what lies in them stays bound to them.
    const DesignContext context(design);
    for (const Dict& part : records(design, "accessories"))
      if (stored(part) && target_of(part) == holder.whole("decor_id"))
        contents.emplace_back(part, pose(part, frames, context));
  }
  for (const auto& [part, at] : contents) unbind(part, at);
  update_decoration_hosts(design);
}

// Walks up from each stored item and remembers the host for every container passed. With A in B, B
// in C and C on host 2, the walk from A notes 2 for B and C; the walk from B then stops at C and
// reads 2.
void update_decoration_hosts(Dict design) {
  const Containers all(design);
  std::map<int, int> hosts;  // of the contents of a container
  for (Dict value : records(design, "accessories")) {
    if (!stored(value)) continue;
    std::vector<int> chain;
    Dict part = value;
    while (stored(part) && hosts.emplace(target_of(part), 0).second) {  // 0 also ends a circle
      chain.push_back(target_of(part));
      part = all.of(part);
    }
    // Still stored here means that the walk met a container already noted, so its host is taken
    // over.
    const int end = stored(part) ? hosts[target_of(part)] : host(part);
    for (const int id : chain) hosts[id] = end;
    value.set("decor_host", double(end));
  }
}

// ---- Checks of stored records

bool valid_decoration(const Dict& part) {
  using enum Rule::Kind;
  using enum Rule::Presence;
  constexpr Rule LOOK[]{{"decor_color", TEXT, OPTIONAL},         {"decor_wheel", TEXT, OPTIONAL},
                        {"decor_dual", FLAG, OPTIONAL},          {"decor_track_long", FLAG, OPTIONAL},
                        {"decor_links", WHOLE, 1, 12, OPTIONAL}, {"decor_track", WHOLE, 0, 3, OPTIONAL},
                        {"decor_flag", WHOLE, 0, 2, OPTIONAL}};
  if (!fits(part, LOOK) || (part.has("decor_id") && !is_id(part["decor_id"]))) return false;
  if (part.has("decor_color") && !is_rgb(part["decor_color"])) return false;
  if (part.has("decor_wheel")) {
    const std::string wheel = part.text("decor_wheel");
    // A wheel name is allowed just on a spare wheel, and has to be an entry of the catalogue that
    // starts with RW.
    if (!part.is("type", "spare_wheel") || !wheel.starts_with("RW") || !TrackWheelCatalog::find(wheel))
      return false;
  }

  if (!bound(part)) return std::ranges::none_of(BINDING, [&](std::string_view key) { return part.has(key); });
  return numbers_within(part["decor_local"], 3, -60, 60) && part["decor_carrier"].is_text() &&
         std::ranges::find(CARRIERS, part.text("decor_carrier")) != CARRIERS.end() &&
         is_id(part["decor_target"], 0) && is_id(part["decor_host"], 0);
}

namespace {

// Containers whose chains are known to end are collected in sound, where later walks can stop.
// Meeting an id twice within one chain is a circle.
bool circular(const Containers& all, const Array& accessories) {
  std::set<int> sound;
  for (const Dict& value : records(accessories)) {
    std::set<int> chain;
    for (Dict part = value; stored(part) && !sound.contains(target_of(part)); part = all.of(part)) {
      if (!chain.insert(target_of(part)).second) return true;
      // normalize_decorations() unbinds an item whose holder cannot carry it, so the chain ends
      // here.
      if (!can_carry(all.of(part))) break;
    }
    sound.merge(chain);
  }
  return false;
}

}  // namespace

bool normalize_decorations(Dict design) {
  const Array accessories = design.array("accessories");
  Containers all;
  for (const Dict& part : records(accessories))
    if (!all.add(part)) return false;
  // Both refusals come before the first change, so a design that is turned down is left as it was.
  if (circular(all, accessories)) return false;

  for (Dict part : records(accessories)) {
    if (stored(part)) {
      if (!can_carry(all.of(part))) unbind(part, own_pose(part));
    } else if (part.is("decor_carrier", "gun")) {
      const Dict gun = WeaponLayout::gun(design, target_of(part));
      if (gun.empty() || is_machine_gun(gun))
        unbind(part, own_pose(part));
      else
        part.set("decor_host", double(host_of(gun)));
    }
  }
  // Comes last, because contents take over the hosts of containers that the loop may just have
  // unbound or given a new host.
  update_decoration_hosts(design);
  return true;
}

}  // namespace tess::Addons
