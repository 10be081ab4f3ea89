/*
 * Turns a posture and a kind of work into bone transforms, and finds where a ray meets the posed
 * body. bend() gives a bone's angles at one place in the cycle, make_clip() samples them at the
 * keys, and clip() keeps the results in a table built on first use. joints() mixes neighbouring
 * keys, fades from rest by the weight and chains the bones into the body frame. struck() can take
 * those joints, or none for the body at rest.
 */
#include "vehicle/crew/crew_pose.hpp"

#include "engine/core/kind_table.hpp"

namespace tess::Anatomy {

namespace {

constexpr double CYCLE = 1.2;  // s
constexpr int KEYS = 4;        // in a cycle; the first comes again at its end

// Indices into Joints and BONES, so the order must match theirs. bend() moves only these; the
// other four bones keep their rest bend.
enum { HIPS, SPINE, HEAD, UPPER_ARM_L, FOREARM_L, UPPER_ARM_R, FOREARM_R };

bool any_of(int bone, std::initializer_list<int> bones) {
  return std::ranges::find(bones, bone) != bones.end();
}

// `s` and `c`: sine and cosine of the place in the cycle.
Angles bend(int posture, CrewActivity work, int bone, double s, double c) {
  Angles turned = rest_bend(posture, bone);
  const bool upper_arm = any_of(bone, {UPPER_ARM_L, UPPER_ARM_R}),
             forearm = any_of(bone, {FOREARM_L, FOREARM_R});
  switch (work) {
    case CrewActivity::REST:
      break;
    case CrewActivity::DRIVE:
      if (upper_arm) turned.tilt = 66 + (bone == UPPER_ARM_L ? 14 : -14) * s;
      if (forearm) turned.tilt = 35 + 10 * c;
      if (bone == HEAD) turned.yaw = 10 * s;
      break;
    case CrewActivity::AIM:
      if (upper_arm) turned.tilt = 66 + 8 * c;
      if (forearm) turned.tilt = 39 + 17 * s;
      // Added to the rest angle, unlike the arms' tilts, so the head keeps its posture's lean.
      if (bone == HEAD) turned.tilt += 9 * s - 12;
      break;
    case CrewActivity::LOAD:
      if (bone == SPINE) turned.yaw = 25 * s;
      if (upper_arm) turned.tilt = 56 + 31 * c;
      if (forearm) turned.tilt = 47 + 32 * s;
      break;
    case CrewActivity::OBSERVE:
      if (bone == HEAD) turned.yaw = 36 * s;
      if (bone == SPINE) turned.tilt -= 11;
      if (upper_arm) turned.tilt = 40 + 10 * c;
      break;
    case CrewActivity::RADIO:
      if (bone == UPPER_ARM_L) turned.tilt = 64;
      if (bone == FOREARM_L) turned = {90, -15, 9 * s};
      break;
    case CrewActivity::DOWN:
      if (bone == SPINE) turned.tilt -= 25;
      if (bone == HEAD) turned.roll = 20;
      // Leaves before the correction for a reclined trunk, so limp arms stay as they rest.
      return turned;
  }
  // All work is ahead of a trunk that sits upright.
  if (upper_arm && posture == RECLINED && work != CrewActivity::REST)
    turned.tilt -= rest_bend(RECLINED, SPINE).tilt - rest_bend(0, SPINE).tilt;
  return turned;
}

// Every bone in its parent's frame at every key.
using Key = Joints;
using Clip = std::array<Key, KEYS>;

Clip make_clip(int posture, CrewActivity work) {
  Clip clip;
  for (int key = 0; key < KEYS; ++key) {
    // The keys are quarter turns: (s, c) runs (0, 1), (1, 0), (0, -1), (-1, 0).
    const double s = std::sin(TAU * key / KEYS), c = std::cos(TAU * key / KEYS);
    for (int bone = 0; bone < std::ssize(clip[key]); ++bone)
      clip[key][bone] = pose_at(rest_position(posture, bone), bend(posture, work, bone, s, c));
    if (work == CrewActivity::OBSERVE && posture != RECLINED) clip[key][HIPS].origin.y += 0.026 + 0.034 * s;
  }
  return clip;
}

// Rows are postures, columns activities: with seven activities, posture 2 at AIM is entry 2 * 7 +
// 2 = 16. The posture must be 0 to 3, as nothing checks it here.
const Clip& clip(int posture, CrewActivity work) {
  constexpr int WORKS = count_kinds<CrewActivity>();
  static const std::vector<Clip> all = [] {
    std::vector<Clip> clips;
    for (int i = 0; i < 4 * WORKS; ++i) clips.push_back(make_clip(i / WORKS, CrewActivity(i % WORKS)));
    return clips;
  }();
  return all[posture * WORKS + int(work)];
}

Transform between(const Transform& a, const Transform& b, double t) {
  return {slerp(a.basis, b.basis, t), lerp(a.origin, b.origin, t)};
}

}  // namespace

Joints joints(const CrewPose& pose) {
  const double weight = clamp(pose.weight, 0, 1);
  // A time of 0.45 s gives 0.45 / 1.2 * 4 = 1.5: halfway from key 1 to key 2.
  const double at = remainder(pose.time, CYCLE) / CYCLE * KEYS;
  const int key = std::min(int(at), KEYS - 1);
  const Clip &rest = clip(pose.posture, CrewActivity::REST), &work = clip(pose.posture, pose.work);
  // Any key would do, as REST doesn't move.
  Joints all = rest[0];
  for (int bone = 0; bone < std::ssize(all); ++bone) {
    if (weight > 0) {
      const Transform busy = between(work[key][bone], work[(key + 1) % KEYS][bone], at - key);
      all[bone] = between(all[bone], busy, weight);
    }
    // Parents must stand before their children in BONES: the parent has to be in the body frame
    // already when its child is multiplied onto it.
    if (const int parent = BONES[bone].parent; parent >= 0) all[bone] = all[parent] * all[bone];
  }
  return all;
}

// Clips the ray against the planes of each convex piece and keeps the nearest stretch. The results
// are multiples of `heading`, so they are distances only if it has unit length. A ray that starts
// inside a piece enters at `near`.
std::optional<std::pair<double, double>> struck(int posture, const Joints* joints, const Vec3& origin,
                                                const Vec3& heading, double near, double far) {
  constexpr double ALONG = 0.00001;
  const Body& rest = neutral(posture);
  std::optional<std::pair<double, double>> first;
  for (std::size_t i = 0; i < PIECES.size(); ++i) {
    const Body::Piece& piece = rest.pieces[i];
    const double until = first ? std::min(far, first->first) : far;
    // The boxes belong to the body at rest, so they can rule out a piece only when there are no
    // joints.
    if (!joints && !piece.bounds.entry(origin + heading * near, origin + heading * until)) continue;
    const Transform inside =
        (joints ? (*joints)[PIECES[i].bone] * piece_transform(PIECES[i]) : piece.frame).inverse();
    const Vec3 from = inside * origin, way = inside.direction(heading);
    double enters = near, leaves = far;
    for (const Plane& plane : piece.geometry->planes) {
      const double away = plane.distance(from), closing = dot(plane.normal, way);
      // Nearly parallel to the plane: dividing by `closing` would blow up, so the ray is either
      // wholly outside or not limited by this plane.
      if (std::abs(closing) < ALONG) {
        if (away > 0) leaves = -INF;
      } else if (closing < 0) {
        // 0.3 outside and closing at -0.6 per unit means entry at 0.5. The last entry and the
        // first exit bound the stretch.
        enters = std::max(enters, -away / closing);
      } else {
        leaves = std::min(leaves, -away / closing);
      }
      if (enters >= leaves) break;
    }
    if (enters < leaves && (!first || enters < first->first)) first = {enters, leaves};
  }
  return first;
}

}  // namespace tess::Anatomy
