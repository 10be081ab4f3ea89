// Mount frames and the parts that stand on them.

#include <algorithm>

#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Plate {

namespace {

// Also the fallback when a stored mount has no profile, which lets such a mount match frames of
// this profile exactly.
constexpr int PLAIN_PROFILE = 8;  // of mounts that do not say

// A vector times a matrix multiplies by the transpose, which for an orthonormal basis is the
// inverse. The result is in the frame's axes but still measured from the vehicle's origin, which
// is why plane_z is needed as well.
Vec3 to_frame(const MountFrame& frame, const Vec3& at) {
  return at * frame.basis;  // by the transposed basis
}

// ---- Building

std::optional<MountFrame> frame_of(const ArmorPanel& panel, const Transform& host_pose) {
  // Lays a panel out flat: its corners become a 2D polygon in axes whose z is the outward normal
  // in vehicle space, and plane_z holds the height they share.
  MountFrame frame;
  frame.basis = Hull::face_basis(host_pose.direction(panel.normal));
  frame.polygon.reserve(panel.points.size());
  for (const Vec3& point : panel.points) {
    const Vec3 at = to_frame(frame, host_pose * point);
    frame.polygon.emplace_back(at.x, at.y);
    frame.plane_z = at.z;
  }
  frame.rect = Rect::of(frame.polygon);
  const Vec2 size = frame.rect.size();
  // Slivers give no frame. This also keeps share_of from dividing by a zero size.
  if (std::min(size.x, size.y) < 0.0001) return {};

  frame.rotation = radians(angles_of(frame.basis));
  frame.local_normal = panel.normal;
  frame.host_pose = host_pose;
  frame.face = panel.face;
  frame.panel = panel.panel;
  frame.profile = panel.profile;
  frame.plane_index = panel.plane_index;
  frame.segment = panel.segment;
  // Only free panels carry an identity of their own. attach stores a panel_id when it is not
  // negative, and find_frame then searches by it.
  if (panel.free) {
    frame.panel_id = panel.panel;
    frame.lineage = panel.lineage;
    frame.legacy = panel.legacy;
  }
  return frame;
}

// Goes through each host's panel pieces in their order. That order matters, because patch numbers
// are counted from it and stored mounts refer to them.
MountFrames build_frames(const DesignContext& context, bool floors) {
  MountFrames frames;
  for (const int host : context.hosts()) {
    const Dict structure = context.structure(host);
    // Host 0 is the hull, whose space is the vehicle's; other hosts are turrets with a pose of
    // their own.
    const Transform host_pose = host == 0 ? Transform() : WeaponLayout::turret_pose(context, structure);
    const Armor::OpenPanels open(structure);
    std::array<int, Armor::COUNT> patches{};
    for (const ArmorPanel& panel : Hull::panel_pieces(Hull::solids(context, host))) {
      if (panel.triangles || panel.points.size() < 3 || (panel.face == Armor::FLOOR && !floors)) continue;
      std::optional<MountFrame> frame = frame_of(panel, host_pose);
      if (!frame) continue;
      frame->host = host;
      // Counted for each face of a host after the skips above. Absent panels count too, so opening
      // one does not renumber its neighbors.
      frame->patch = patches[panel.face]++;
      // Ports and opened panels stay in the list, marked absent, so that parts mounted there can
      // still find their frame.
      frame->present = !panel.port && !open.contains(panel.panel);
      frame->armor_mm = Armor::piece_mm(structure, panel);
      frames.push_back(std::move(*frame));
    }
  }
  return frames;
}

// ---- Stored mounts

struct Mount {
  // Identifies a frame in several ways, since a rebuilt design may keep only some of them.
  // find_frame decides which ones count.
  int host, support_id, face, patch, profile, plane_index, segment, panel_id;
  bool lost;  // it stands free, or its face has gone
  std::optional<Vec3> local_normal;
  Basis rotation;  // of the frame when the part was attached

  explicit Mount(const Dict& record)
      : host(record.is("host", "turret") ? number(record, "turret_id", 0) : 0),
        support_id(number(record, "support_id", 0)),
        face(number(record, "face", 0)),
        patch(number(record, "patch", 0)),
        profile(number(record, "profile", PLAIN_PROFILE)),
        plane_index(number(record, "plane_index", -1)),
        segment(number(record, "segment", 0)),
        panel_id(number(record, "panel_id", -1)),
        lost(record.flag("free") || record.flag("surface_missing")) {
    if (record.has("local_normal")) local_normal = record.vec3("local_normal");
    // attach stores the angles in radians, hence the conversion before the matrix is built.
    rotation = tess::rotation(degrees(record.vec3("rotation")));
  }

 private:
  static int number(const Dict& record, const char* key, int fallback) {
    return int(record.whole(key, fallback));
  }
};

// Looks for the exact frame first and settles for the closest one on the same host and support.
// The result points into `frames` and is null when the mount is lost or nothing fits.
const MountFrame* find_frame(std::span<const MountFrame> frames, const Mount& mount) {
  if (mount.lost) return nullptr;
  // Without a stored local normal, the old frame's z axis stands in. That one is in vehicle space,
  // so the score below compares it with basis[2] instead of the frame's local normal.
  const Vec3 normal = mount.local_normal.value_or(mount.rotation[2]);
  const MountFrame* fallback = nullptr;
  double best = -INF;
  for (const MountFrame& frame : frames) {
    if (frame.host != mount.host || frame.support_id != mount.support_id) continue;
    // On a support only the same patch will do; there is no closest match.
    if (mount.support_id > 0) {
      if (frame.patch == mount.patch) return &frame;
      continue;
    }
    if (frame.face == Armor::FLOOR && mount.face != Armor::FLOOR) continue;
    // A free panel is matched by its id and must be present. The same plane wins, otherwise the
    // first piece of that panel, and never a piece of another one.
    if (mount.panel_id >= 0) {
      if (frame.panel_id != mount.panel_id || !frame.present) continue;
      if (frame.plane_index == mount.plane_index) return &frame;
      if (!fallback) fallback = &frame;
      continue;
    }
    if (frame.profile == mount.profile) {
      // Plane and segment decide when a plane was stored; otherwise face and patch do. Both are
      // trusted only under an unchanged profile, as the numbering may differ in another.
      const bool same = mount.plane_index >= 0
                            ? frame.plane_index == mount.plane_index && frame.segment == mount.segment
                            : frame.face == mount.face && frame.patch == mount.patch;
      if (same) return &frame;
    }
    // The normals add between -1 and 1, and the same face adds 2. So a frame on the stored face
    // scores at least 1 and one elsewhere at most 1, which puts the face before the angle. On a
    // tie the earlier frame stays.
    const double score = dot(normal, mount.local_normal ? frame.local_normal : frame.basis[2]) +
                         (frame.face == mount.face ? 2 : 0);
    if (score <= best) continue;
    best = score;
    fallback = &frame;
  }
  return fallback;
}

// How far a part's origin lies above its back.
double center_offset(const Dict& part) {
  // Thickness is in mm, so dividing by 2000 gives half of it in meters: 20 mm lifts the origin by
  // 0.01. A composite part has its origin at its back.
  return part.has("composite") ? 0 : part.real("thickness") / 2000;
}

// The inverse of mounted_at as long as the point lies within reach. Points outside the rectangle
// give shares below 0 or above 1.
Vec2 share_of(const Rect& rect, const Vec2& at) {
  return (at - rect.low) / rect.size();
}

Transform pose_on(const Dict& part, const Dict& record, const Mount& mount, const MountFrame& frame) {
  Vec2 at = mounted_at(record, frame.rect);
  // After a change of profile the old shares may fall outside the new outline, so the part is
  // pulled onto it. Under the same profile it may overhang.
  if (frame.profile != mount.profile) at = on_polygon(at, frame.polygon);
  Vec3 place{at.x, at.y, frame.plane_z + record.real("gap") + center_offset(part)};
  if (part.has("external")) place += part.dict("external").vec3("shift");
  // The part's angles were stored against the old frame. Undoing that frame's rotation and
  // applying the present one turns the part with its face; if the face has not turned, the two
  // cancel out.
  return {frame.basis * glm::transpose(mount.rotation) * rotation(part), frame.basis * place};
}

void set_uv(Dict mount, const Vec2& uv) {
  mount.set("u", uv.x);
  mount.set("v", uv.y);
}

}  // namespace

Shared<MountFrames> frames(const DesignContext& context, bool floors) {
  // Two slots, indexed by `floors`, so lists with and without floors are each built at most once
  // for a context's notes.
  struct Notes : std::array<Once<Shared<MountFrames>>, 2> {};
  return context.notes<Notes>()[floors].get(
      [&] { return std::make_shared<MountFrames>(build_frames(context, floors)); });
}

const MountFrame* frame_for(std::span<const MountFrame> frames, const Dict& mount) {
  return find_frame(frames, Mount(mount));
}

// Measures to the polygon itself, not to its endless plane. The spot returned points into
// `frames`, so the list must outlive it.
std::optional<MountSpot> nearest(std::span<const MountFrame> frames, const Vec3& at, const Wanted& wanted) {
  std::optional<MountSpot> best;
  double least = wanted.farthest;
  for (const MountFrame& frame : frames) {
    if ((!frame.present && !wanted.removed) || (frame.face == Armor::FLOOR && !wanted.floors)) continue;
    if (wanted.host && frame.host != *wanted.host) continue;
    if (wanted.face && frame.face != *wanted.face) continue;
    // A zero vector switches this filter off. 0.78 allows about 39 degrees between the normals.
    if (wanted.aligned_with != Vec3(0.0) && dot(frame.basis[2], wanted.aligned_with) < 0.78) continue;
    const Vec3 local = to_frame(frame, at);
    const double above = frame.plane_z - local.z;
    // The distance to the plane can't exceed the distance to the polygon, so this skips the
    // outline search for frames that can't win.
    if (std::abs(above) >= least) continue;
    const Vec2 near = on_polygon({local.x, local.y}, frame.polygon);
    const double away = length(Vec3(near.x - local.x, near.y - local.y, above));
    if (away >= least) continue;
    least = away;
    best = MountSpot{&frame, frame.to_vehicle(near), away};
  }
  return best;
}

Vec2 on_polygon(const Vec2& at, std::span<const Vec2> polygon) {
  return contains(polygon, at) ? at : nearest_on_outline(polygon, at);
}

Vec2 mounted_at(const Dict& mount, const Rect& rect) {
  // A part may hang beside a face however narrow, but not out of its reach.
  const Vec2 at = rect.low + rect.size() * Vec2(mount.real("u"), mount.real("v"));
  // Limits only the position used here; the stored shares stay as they are.
  return glm::clamp(at, rect.low - REACH, rect.high + REACH);
}

// A part without a mount, or whose frame can't be found, stands at its own stored pose.
Transform pose(const Dict& part, std::span<const MountFrame> frames) {
  const Dict record = part.dict("mount");
  if (record.empty()) return own_pose(part);
  const Mount mount(record);
  const MountFrame* frame = find_frame(frames, mount);
  return frame ? pose_on(part, record, mount, *frame) : own_pose(part);
}

// Records both the frame's identity and its present rotation, the reference from which pose_on
// later turns the part.
void attach(Dict part, const MountFrame& frame, const Vec3& at, bool align, double gap) {
  Dict mount{{"host", frame.host == 0 ? "hull" : "turret"},
             {"turret_id", double(frame.host)},
             {"face", double(frame.face)},
             {"patch", double(frame.patch)},
             {"profile", double(frame.profile)},
             {"plane_index", double(frame.plane_index)},
             {"segment", double(frame.segment)},
             {"local_normal", numbers(frame.local_normal)},
             {"u", 0.0},
             {"v", 0.0},
             {"gap", gap},
             {"rotation", numbers(frame.rotation)}};
  const Vec3 local = to_frame(frame, at);
  // The shares are taken from the point as given, without clamping. Any limit applies when the
  // pose is worked out.
  set_uv(mount, share_of(frame.rect, {local.x, local.y}));
  if (frame.panel_id >= 0) mount.set("panel_id", double(frame.panel_id));
  if (frame.support_id > 0) mount.set("support_id", double(frame.support_id));
  part.set("mount", mount);
  // Must come before the pose below, which reads the part's angles.
  if (align) set_angles(part, frame.basis);
  // The stored position comes from the finished mount, so it includes the gap, the part's half
  // thickness and the limit on reach, and can differ from `at`.
  part.set("p", numbers(pose(part, {&frame, 1}).origin));
}

void detach(Dict part, std::span<const MountFrame> frames) {
  // Read while the mount is still there, since it decides where the part stands.
  const Transform stood = pose(part, frames);
  part.remove("mount");
  set_pose(part, stood);
}

void move(Dict part, std::span<const MountFrame> frames, const Vec3& at) {
  Dict mount = part.dict("mount");
  const MountFrame* frame = mount.empty() ? nullptr : frame_for(frames, mount);
  if (frame && part.has("external")) {
    Dict external = part.dict("external");
    // An external part keeps its shares and gap; the move is added to its shift, in the frame's
    // axes.
    const Vec3 way = to_frame(*frame, at - pose(part, frames).origin);
    external.set("shift", numbers(external.vec3("shift") + way));
  } else if (frame) {
    const Vec3 local = to_frame(*frame, at);
    set_uv(mount, share_of(frame->rect, {local.x, local.y}));
    // Solves pose_on's height for the gap. With the plane at 1.0, the part at 1.06 and a thickness
    // of 20 mm, the gap is 0.05.
    mount.set("gap", local.z - frame->plane_z - center_offset(part));
  }
  part.set("p", numbers(at));
  part.remove("provisional");
}

void reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames,
             std::optional<int> mirrored_host) {
  // Worked out from the source first, as the copy's own mount would still name the source's face.
  const Transform there = mirrored(pose(source, frames));
  copy.remove("mount");
  set_pose(copy, there);
  if (copy.has("vertices"))
    copy.set("vertices", Hull::encoded(mirrored(Hull::decoded(copy.array("vertices")))));

  // The copy already stands free at the mirrored pose. It stays so if the source had no mount or
  // no matching face is found.
  const Dict record = source.dict("mount");
  if (record.empty()) return;
  const Mount mount(record);
  // Searches the opposite face, on the mirrored host if one is given and on the source's host
  // otherwise.
  const std::optional<MountSpot> spot =
      nearest(frames, there.origin,
              {.host = mirrored_host.value_or(mount.host), .face = Armor::opposite(mount.face)});
  // Not aligned, so the mirrored angles survive. The spot lies on the face itself, so the source's
  // gap is passed on to restore the distance.
  if (spot) attach(copy, *spot->frame, spot->point, false, record.real("gap"));
}

}  // namespace tess::Plate
