/*
 * Carries what is mounted on a hull or turret over to its changed surface, and finds what the
 * change puts in the way. follow() builds the surface of the host before and after, and one
 * Follower that maps points from the first to the second. Mounted parts go first, then hatches;
 * both are changed in place in the records of `next`, and what finds no fitting plate is marked
 * surface_missing and named in the texts. new_troubles() reads two designs and changes neither.
 * section_flow() stands apart: it maps a point by the cross-sections on either side of it.
 */
#include "workshop/planning/surface_following.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "workshop/planning/host_surface.hpp"

namespace tess::Plan {

namespace {

constexpr double NOTABLE = 0.02;  // m: shorter ways are not worth a word

// ---- Finding the plate again

// Whether a frame lies on what has become of the plate under another one.
bool same_plate(const MountFrame& frame, const MountFrame& former) {
  // A negative id means none, and the plain panel number stands in for it.
  const int plate = former.panel_id >= 0 ? former.panel_id : former.panel;
  if (frame.legacy == plate) return true;
  if (frame.panel_id < 0) return frame.panel == plate;
  // A plate with another id still counts when the old one is in its lineage: former 7 matches a
  // frame 12 whose lineage holds 7.
  return frame.panel_id == plate || std::ranges::find(frame.lineage, plate) != frame.lineage.end();
}

// Keeps references to both surfaces and to the motion, so all three have to outlive it.
class Follower {
 public:
  Follower(const HostSurface& old, const HostSurface& next, int host, const Motion& motion)
      : old_(old), next_(next), host_(host), motion_(motion) {
    // After a rebuild, or when either structure is not an active Free one, plate numbers alone
    // don't decide: a frame with the same `face` will do as well.
    any_plate_ = motion.rebuilt || !Free::active(old.structure) || !Free::active(next.structure);
    // The transpose of a rotation is its inverse, so this takes a direction from the old stand of
    // the host to the new one.
    turn_ = next.pose.basis * glm::transpose(old.pose.basis);
  }

  // Where a point on the old surface settles on the new one.
  std::optional<MountSpot> settle(const Vec3& point, const MountFrame& former) const {
    // The alignment is a cosine: the new plate may face up to about 52° away from where the old
    // one would face now.
    constexpr double MIN_ALIGNMENT = 0.62, MOST_BESIDE = 0.04, FARTHEST = 1.8;  // m
    constexpr double SAME_GAP = 1e-6;  // m: plates in one plane, of which the nearer edge wins
    const Vec3 goal = moved(point, former.panel), facing = turn_ * former.basis[2];
    std::optional<MountSpot> best;
    double least_gap = FARTHEST, least_beside = INF;
    for (const MountFrame& frame : *next_.frames) {
      if (frame.host != host_ || !frame.present || dot(frame.basis[2], facing) < MIN_ALIGNMENT) continue;
      if (!same_plate(frame, former) && !(any_plate_ && frame.face == former.face)) continue;
      // Vector times basis projects onto the frame's axes; z is then the height along its normal,
      // to be held against plane_z.
      const Vec3 local = goal * frame.basis;
      const double gap = std::abs(local.z - frame.plane_z);
      // Until a plate is found the limit is FARTHEST itself; later a tie within SAME_GAP may pass,
      // for the next test to settle.
      if (gap > least_gap + (best ? SAME_GAP : 0)) continue;
      const Vec2 foot = Plate::on_polygon(Vec2(local), frame.polygon);
      const double beside = distance(foot, Vec2(local));
      // Of two plates in one plane, both 0.1 m off, one with its foot 0.03 m beside the point and
      // one right under it, the second wins in either order. More than 0.04 m beside is refused
      // even without a rival.
      if (beside > MOST_BESIDE || (gap > least_gap - SAME_GAP && beside >= least_beside)) continue;
      best = MountSpot{&frame, frame.to_vehicle(foot), gap};
      least_gap = gap;
      least_beside = beside;
    }
    return best;
  }

 private:
  Vec3 moved(const Vec3& point, int panel) const {
    // Through the host's own coordinates, so that without a `move` the point simply goes along
    // with the host.
    const Vec3 local = old_.pose.rigid_inverse() * point;
    return next_.pose * (motion_.move ? motion_.move(local, panel) : local);
  }

  const HostSurface &old_, &next_;
  int host_;
  const Motion& motion_;
  bool any_plate_ = false;
  Basis turn_{1.0};  // of the host itself
};

// ---- Mounted parts

std::string part_label(std::string_view list, const Dict& part, int index) {
  if (list == "optics")
    return std::string(Observation::DEVICES[part["type"].whole(0, 0, Observation::DEVICES.size() - 1)].name);
  if (list == "armor") return Text::format("附加装甲 #%d", index + 1);
  const AccessoryKind* kind = Addons::spec(part.text("type"));
  return kind ? std::string(kind->name) : part.text("type");
}

bool holds_optic(const Dict& device, const MountSpot& spot) {
  // The trial needs a copy: reseat() writes through the Dict it is given, and the device must stay
  // as it was if it doesn't fit.
  const Dict trial = device.copy();
  reseat(trial, spot, false);
  return Observation::fits(trial, spot.frame);
}

// Stays where it is without a face.
void stand_free(Dict part, const Transform& stands) {
  set_pose(part, stands);
  part.remove("shift");
}

void follow_mounts(const DesignContext& old, const HostSurface& before, const Dict& next, int host,
                   const Follower& follower, std::vector<std::string>& texts) {
  for (const std::string_view list : {"optics", "armor", "accessories"}) {
    const bool optic = list == "optics", accessory = list == "accessories";
    const Array parts = next.array(list);
    for (int i = 0; i < int(parts.size()); ++i) {
      Dict part = parts.dict(i), mount = part.dict("mount");
      // Parts without a mount, or on another host, are left alone.
      if (mount.empty() || mount_host(part) != host) continue;
      const MountFrame* former = Plate::frame_for(*before.frames, mount);
      if (!former) continue;
      // Parts may hang out over the edge of their face.
      const Vec2 at = Plate::mounted_at(mount, former->rect), edge = Plate::on_polygon(at, former->polygon);
      // The nearest point on the face is settled, not the part's own: settle() refuses what lies
      // more than 0.04 m beside a plate. The overhang is added again along the new axes, so 0.05 m
      // over the edge stays 0.05 m.
      std::optional<MountSpot> spot = follower.settle(former->to_vehicle(edge), *former);
      if (spot) spot->point += spot->frame->basis * Vec3(at - edge, 0);
      if (!spot || (optic && !holds_optic(part, *spot))) {
        // An optic keeps its record apart from the mark; the others get the pose they had on the
        // old surface written down as their own.
        if (!optic)
          stand_free(part,
                     accessory ? Addons::pose(part, *before.frames, old) : Plate::pose(part, *before.frames));
        mount.set("surface_missing", true);
        texts.push_back(part_label(list, part, i) + " · 安装面已变化");
        continue;
      }
      // Has to be read before reseat() writes the new place.
      const Vec3 stood = Plate::pose(part, *before.frames).origin;
      reseat(part, *spot, accessory);
      if (distance(part.vec3("p"), stood) > NOTABLE)
        texts.push_back(part_label(list, part, i) + " · 跟随安装面");
    }
  }
}

// ---- Hatches

void follow_hatches(const HostSurface& before, const HostSurface& after, const Dict& next, int host,
                    const Follower& follower, std::vector<std::string>& texts) {
  constexpr double REACH = 0.22;  // m
  for (Dict hatch : records(next, "hatches")) {
    if (host_of(hatch) != host) continue;
    const std::string label(Hatch::name_of(hatch));
    const Vec3 stood = before.pose * hatch.vec3("p");
    // A hatch's plate is looked up by place and direction; one farther than REACH from any that
    // matches is left alone.
    const std::optional<MountSpot> former = Plate::nearest(
        *before.frames, stood, {.host = host, .aligned_with = before.pose.direction(hatch.vec3("normal"))});
    if (!former || former->distance > REACH) continue;
    const std::optional<MountSpot> spot = follower.settle(stood, *former->frame);
    if (!spot) {
      hatch.set("surface_missing", true);
      texts.push_back(label + " · 需重新吸附");
      continue;
    }
    // Tried out apart from the record, so a hatch whose base isn't supported keeps its old place
    // and normal.
    Dict trial = hatch.without({"surface_missing"});
    trial.merge({{"p", numbers(after.pose.rigid_inverse() * spot->point)},
                 {"normal", numbers(spot->frame->local_normal)}});
    if (!Hatch::resolve(trial, after.structure, after.shells)) {
      hatch.set("surface_missing", true);
      texts.push_back(label + " · 底座支撑不足");
      continue;
    }
    hatch.merge(trial);
    // Merging only adds or replaces entries; a mark from an earlier change has to be taken away by
    // itself.
    hatch.remove("surface_missing");
    if (distance(spot->point, stood) > NOTABLE) texts.push_back(label + " · 底座和开口随动");
  }
}

}  // namespace

void reseat(Dict part, const MountSpot& spot, bool accessory) {
  const Dict mount = part.dict("mount");
  if (!accessory) {  // the angles of accessories count from their face
    // What is left of the part's turn once that of its old face is undone. A part 10° askew on the
    // old face stands 10° askew on the new one.
    const Basis relative = glm::transpose(rotation(degrees(mount.vec3("rotation")))) * rotation(part);
    set_angles(part, spot.frame->basis * relative);
  }
  Plate::attach(part, *spot.frame, spot.point, false, mount.real("gap"));
}

std::vector<std::string> follow(const DesignContext& old, const Dict& next, int host, const Motion& motion) {
  std::vector<std::string> texts;
  const HostSurface before(old, host), after(next, host);
  const Follower follower(before, after, host, motion);
  follow_mounts(old, before, next, host, follower, texts);
  follow_hatches(before, after, next, host, follower, texts);
  return texts;
}

// ---- What gets in the way

namespace {

void add_module_troubles(const DesignContext& old, const DesignContext& next,
                         std::vector<std::string>& texts) {
  // An issue counts as known only with the same index and the same text, so modules must keep
  // their order between the two designs, and a changed wording is told again.
  const Issues known = Design::module_issues(old);
  for (const Issue& issue : Design::module_issues(next)) {
    const auto is_it = [&](const Issue& other) {
      return other.index == issue.index && other.text == issue.text;
    };
    if (std::ranges::none_of(known, is_it)) texts.push_back(issue.text);
  }
}

void add_ring_troubles(const DesignContext& next, std::vector<std::string>& texts) {
  const Dict hull = next.structure(0);
  if (!Free::active(hull)) return;
  for (const Dict& turret : records(next.design, "turrets")) {
    if (WeaponLayout::mount_mode(turret) != WeaponLayout::MountMode::RING) continue;
    const Vec3 at = WeaponLayout::ring_roof_pose(next, turret).origin;
    if (Free::fit_at_plane(*Free::solid(hull), at, UP, WeaponLayout::ring_radius(turret))) continue;
    texts.push_back(WeaponLayout::label(next.design, "turrets", id_of(turret)) +
                    " · 可缩小座圈或移到较平的车顶");
  }
}

}  // namespace

std::vector<std::string> new_troubles(const DesignContext& old, const DesignContext& next, int host) {
  std::vector<std::string> texts;
  add_module_troubles(old, next, texts);
  if (host == 0) add_ring_troubles(next, texts);
  return texts;
}

// ---- Between sections

namespace {

// 0 for an empty or reversed span, which avoids dividing by zero; beyond the ends it stays at 0 or
// 1.
double way_between(double from, double to, double x) {
  return to > from ? clamp(inverse_lerp(from, to, x), 0, 1) : 0;
}

// The cross-section at a share of the way from one section to the next.
Dict slice(const Dict& a, const Dict& b, double way) {
  constexpr int GRADUAL = 1, STEP = 2;
  // The later section's join governs the stretch that leads to it. STEP takes one section whole:
  // 0.4 gives the first, 0.5 the second. GRADUAL eases the way: 0.25 becomes about 0.16.
  const std::int64_t join = b.whole("join");
  if (join == STEP) way = way < 0.5 ? 0 : 1;
  if (join == GRADUAL) way = smoothstep(0, 1, way);
  return Free::interpolate_section(a, b, way);
}

// `height` is a share from bottom to top, not metres, here and in half_width().
double center_at(const Dict& slice, double height) {
  return slice.real("center") + slice.real("lean") * height;
}

double half_width(const Dict& slice, double height, std::string_view side) {
  constexpr double LEAST = 0.04;  // m
  // `lower` and `upper` are full widths, and the side's own extra counts at the top only: lower 2,
  // upper 1.6 and extra 0.1 give 0.95 at half height. The minimum also keeps section_flow() from
  // dividing by zero.
  return std::max(LEAST, lerp(slice.real("lower") / 2, slice.real("upper") / 2 + slice.real(side), height));
}

}  // namespace

Vec3 section_flow(const Vec3& point, const Array& before, const Array& after) {
  constexpr double ON_SECTION = 0.002;  // m
  if (before.size() < 2 || after.size() < before.size()) return point;
  // Ends at the first section not behind the point, with the tolerance keeping a point on a
  // section in the stretch before it. This needs sections in rising z.
  std::size_t end = 1;
  while (end + 1 < before.size() && point.z > before.dict(end).real("z") + ON_SECTION) ++end;

  const Dict a = before.dict(end - 1), b = before.dict(end);
  const Dict new_a = after.dict(end - 1), new_b = after.dict(end);
  const double way = way_between(a.real("z"), b.real("z"), point.z);
  const Dict was = slice(a, b, way), is = slice(new_a, new_b, way);

  const double height = way_between(was.real("bottom"), was.real("top"), point.y);
  const double off_center = point.x - center_at(was, height);
  const std::string_view side = off_center < 0 ? "left" : "right";
  // Distance from the centre scales with the half-width on that side: 0.5 m out of 1 becomes 0.6
  // out of 1.2. It isn't clamped, whereas height and way are, so a point above the roof or past
  // the last section lands level with it.
  const double stretch = half_width(is, height, side) / half_width(was, height, side);
  return {center_at(is, height) + off_center * stretch, lerp(is.real("bottom"), is.real("top"), height),
          lerp(new_a.real("z"), new_b.real("z"), way)};
}

}  // namespace tess::Plan
