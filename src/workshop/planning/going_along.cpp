/*
 * Carries the parts on a hull or turret along when its skin changes shape or place. For each host
 * found in both designs, SurfaceWay pairs the old skin with the new one and says where a spot on
 * the one lies on the other. Companions measures parts against that pair and queues the resulting
 * edits, then runs the queue once all hosts are measured and finally pulls in parts left standing
 * off the armour. Hatches are placed before vision devices, which must avoid the boxes claimed in
 * `taken_`. The edits go straight into the records of the new design, and newly_lost compares both
 * designs for parts without a place.
 */
#include "workshop/planning/going_along.hpp"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "engine/core/text.hpp"
#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/outfit.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/running_layout.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "workshop/planning/equipment_plans.hpp"
#include "workshop/planning/host_surface.hpp"

namespace tess::Plan {

namespace {

// ---- The way of the plates

class SurfaceWay {
 public:
  // Members are initialised in the order they are declared, so `before_` and `after_` must stay
  // declared ahead of the boxes computed from their shells.
  SurfaceWay(const DesignContext& old, const DesignContext& next, int host)
      : host_(host),
        before_(old, host),
        after_(next, host),
        was_(bounds(before_.shells)),
        is_(bounds(after_.shells)) {}

  const HostSurface& before() const { return before_; }
  const HostSurface& after() const { return after_; }
  bool moves() const { return before_.structure != after_.structure || before_.pose != after_.pose; }

  // The plate that is still the same one; null when the host has quite another form now, though some
  // plate may have its numbers.
  const MountFrame* kept(const MountFrame& plate) const {
    // Plate numbers only mean the same thing while the form and the count of outline points are
    // unchanged. Even then a number may have passed to another plate, which is why near() has the
    // last say.
    if (remade()) return nullptr;
    const auto same = std::ranges::find_if(*after_.frames, [&](const MountFrame& frame) {
      return frame.host == host_ && frame.profile == plate.profile && frame.segment == plate.segment &&
             frame.plane_index == plate.plane_index && frame.panel_id == plate.panel_id && near(plate, frame);
    });
    return same == after_.frames->end() ? nullptr : &*same;
  }

  // The plate beside a place in vehicle space.
  std::optional<MountSpot> beside(const Vec3& at) const {
    // A part farther from the old skin than this finds no plate, so goal() returns nothing and the
    // part is left where it is.
    constexpr double FARTHEST = 0.6;  // m
    return Plate::nearest(*before_.frames, at, {.host = host_, .farthest = FARTHEST, .removed = true});
  }

  // Where a place on the old skin is now: at the same share of its plate, else of the whole host.
  // `turned` lets it come to a plate that faces quite another way.
  std::optional<MountSpot> follow(const MountSpot& spot, bool turned = false) const {
    constexpr double BEYOND = 1;  // m
    const MountFrame& plate = *spot.frame;
    if (const MountFrame* frame = kept(plate)) {
      // Multiplying the point from the left projects it onto the plate's axes. On a plate reaching
      // from -1 to 1, a point at 0.5 has share 0.75; if the plate now reaches from -2 to 2, the
      // point goes to 1.
      const Vec2 share = (Vec2(spot.point * plate.basis) - plate.rect.low) / plate.rect.size();
      return MountSpot{frame, frame->to_vehicle(frame->rect.low + frame->rect.size() * share), 0};
    }
    // Without a surviving plate the place is scaled with the host's bounding box, then dropped
    // onto the new skin in the direction the old plate faced. All this happens in host space, so
    // the host's own move comes in only with `after_.pose`.
    const Vec3 stood = before_.pose.rigid_inverse() * spot.point, scaled = in_share(stood);
    const Vec3 found = on_skin(scaled, plate.local_normal).value_or(scaled);
    // Where a part of the host grew, another may have stayed, and the skin in share is far beyond it.
    const Vec3 at = after_.pose * (distance(found, scaled) < BEYOND ? found : stood);
    // A plate facing the old way is preferred even if another lies nearer, so a part from the side
    // does not slip onto the roof at an edge.
    const std::optional<MountSpot> aligned = Plate::nearest(
        *after_.frames, at, {.host = host_, .aligned_with = after_.pose.direction(plate.local_normal)});
    return aligned || !turned ? aligned : Plate::nearest(*after_.frames, at, {.host = host_});
  }

  // Where a place in host space is at the same share of the whole host.
  Vec3 in_share(const Vec3& at) const {
    // Measured from the centres of both boxes: on a host grown from 6 m to 7 m about the same
    // centre, a place 1.5 m from it goes to 1.75 m. The lower bound of 0.01 keeps a flat box from
    // dividing by zero.
    return is_.center() + (at - was_.center()) * is_.size() / glm::max(was_.size(), Vec3(0.01));
  }
  // How much wider the host is at a place along it than it was at another.
  double growth(double was_at, double is_at) const {
    // A width of 0 means that no ray met the skin at that place along the host. Taking it as a
    // real width would move wheels by the whole width of the hull, so it counts as no growth.
    const double was = width(before_, was_, was_at), is = width(after_, is_, is_at);
    return was > 0 && is > 0 ? is - was : 0;
  }

  // Whether the skin is where it was, though it consists of other plates now.
  bool same_place(const MountSpot& from, const MountSpot& to) const {
    constexpr double LEAST = 0.01;  // m
    // Both points are compared in host space, so a turret that merely moved as a whole still
    // counts as the same place.
    const Vec3 was = before_.pose.rigid_inverse() * from.point, is = after_.pose.rigid_inverse() * to.point;
    return !kept(*from.frame) && distance(was, is) < LEAST;
  }

  // The new skin above or beside a place in host space; that of walls at its own height.
  std::optional<Vec3> on_skin(const Vec3& at, const Vec3& normal) const {
    constexpr double FAR = 12, WALL = 0.7;  // m, sine of a wall's greatest slope
    // A wall with normal.y of 0.5 is met by a level ray, so the place keeps its height instead of
    // sliding along the slope. Steeper values, such as a roof's, use the normal itself. The ray
    // starts well outside and runs inward, so it meets the outer skin first.
    const Vec3 level(normal.x, 0, normal.z);
    const Vec3 out = std::abs(normal.y) < WALL ? normalized(level) : normal;
    const std::optional<SkinHit> hit = Hull::skin_hit(after_.shells, at + out * FAR, -out, after_.structure);
    return hit ? std::optional(hit->point) : std::nullopt;
  }

 private:
  static double width(const HostSurface& host, const Box& bounds, double z) {
    // Eleven heights between floor and roof are tried, leaving out both ends, where a ray would
    // only graze the edge of the box. The widest one counts, since the sides may lean or bulge.
    constexpr int STEPS = 12;
    double widest = 0;
    for (int i = 1; i < STEPS; ++i) {
      const double height = lerp(bounds.low.y, bounds.high.y, i / double(STEPS));
      const auto side = [&](double from, const Vec3& way) {
        const std::optional<SkinHit> hit =
            Hull::skin_hit(host.shells, {from, height, z}, way, host.structure);
        return hit ? hit->point.x : 0;
      };
      widest = std::max(widest, side(bounds.high.x + 1, -RIGHT) - side(bounds.low.x - 1, RIGHT));
    }
    return widest;
  }
  bool remade() const {
    const Dict &was = before_.structure, &is = after_.structure;
    return was["form"] != is["form"] || was.array("outline").size() != is.array("outline").size();
  }
  bool near(const MountFrame& old, const MountFrame& next) const {
    constexpr double SAME_WAY = 0.5, SAME_PART = 0.35;  // cosine, share of the host's size
    const auto center = [](const MountFrame& frame) {
      return frame.host_pose.rigid_inverse() * frame.to_vehicle(frame.rect.low + frame.rect.size() / 2.0);
    };
    // The shift of the plate's centre is taken per axis, after allowing for the host's growth. On
    // a host 6 m long, 2 m along it is a share of 0.33 and passes, while 2.2 m gives 0.37 and
    // fails. The cosine lets the plate lean by up to 60 degrees.
    const Vec3 way = glm::abs(in_share(center(old)) - center(next)) / glm::max(is_.size(), Vec3(0.01));
    return dot(old.local_normal, next.local_normal) > SAME_WAY && std::max({way.x, way.y, way.z}) < SAME_PART;
  }

  static Box bounds(const ArmorSolids& shells) {
    Box box;
    for (const std::shared_ptr<const ArmorSolid>& shell : shells)
      for (const Vec3& point : shell->points) box.add(point);
    return box;
  }

  int host_;
  HostSurface before_, after_;
  Box was_, is_;
};

// ---- What goes it

class Companions {
 public:
  Companions(const DesignContext& old, const Dict& next) : old_(old), design_(next), next_(next) {}

  // The order matters twice: hatches claim their room before devices look for theirs, and no
  // record changes until all hosts are measured.
  void carry_out() {
    const std::vector<int> hosts = next_.hosts();
    for (const int host : old_.hosts()) {
      // A turret that was just added or removed has no skin to compare with, so its parts are not
      // touched here.
      if (std::ranges::find(hosts, host) == hosts.end()) continue;
      const SurfaceWay way(old_, next_, host);
      if (!way.moves()) continue;
      // Host 0 is the hull, the only host whose shape the running gear depends on.
      if (host == 0) RoadLayout::active(design_) ? take_axles(way) : take_tracks(way);
      take_accessories(way, host);
      take_armor(way, host);
      take_hatches(way, host);
      take_devices(way, host);
    }
    // Running these earlier would alter records that `next_` still reads and whose hashes each()
    // compares. Gaps can only be measured on the design as it stands afterwards.
    for (const auto& change : changes_) change();
    close_gaps();
  }

 private:
  template <class Take>
  void each(const char* list, Take take) const {
    // Records are matched by content and not by index, so parts keep their match when an entry
    // before them is added or removed. A part edited by the change itself has another hash and is
    // passed over.
    std::unordered_set<std::uint64_t> untouched;
    for (const Dict& part : records(old_.design, list)) untouched.insert(part.hash());
    for (const Dict& part : records(design_, list))
      if (untouched.contains(part.hash())) take(part);
  }
  void later(std::function<void()> change) { changes_.push_back(std::move(change)); }

  // Whether the mount leads the part by itself.
  static bool led(const SurfaceWay& way, const Dict& part) {
    // A part on a support, or on a plate that still exists, follows through its mount, and moving
    // it here as well would shift it twice. One whose plate is gone is not led and must be given a
    // new plate.
    const Dict mount = part.dict("mount");
    if (mount.empty()) return false;
    if (mount.whole("support_id") > 0) return true;
    const MountFrame* plate = Plate::frame_for(*way.before().frames, mount);
    return plate && way.kept(*plate);
  }

  // As far from the hull's side as before, where it is widest beside them.
  void take_tracks(const SurfaceWay& way) {
    constexpr double NEAREST = 0.75, FARTHEST = 2.8;  // m from the middle, as the garage offers them
    Dict running = design_.dict("running");
    // Running gear that the change itself has set is left as it was set.
    if (running != old_.design.dict("running")) return;
    // The hull is measured at its middle, at the wheels and, with a belt, at the end supports, so
    // a bulge elsewhere along it does not push the tracks out.
    std::vector<double> places{0};  // along the hull
    for (const Dict& wheel : records(design_.array("wheels").array(0)))
      places.push_back(Design::wheel_anchor(design_, 0, wheel).z);
    if (TrackWheels::has_belt(design_, 0))
      for (const RunningLayout::EndSupport& end : RunningLayout::fixed_layout(design_, 0))
        places.push_back(end.point.z);
    const auto side = [&](const HostSurface& hull, const Dict& design) {
      double widest = 0;
      for (const double z : places) {
        // The ray comes from well outside the farthest offset at the height of the suspension, so
        // what counts is the side beside the running gear and not the widest part of the hull.
        const Vec3 arms(2 * FARTHEST, Design::suspension_height(design), z);
        const std::optional<SkinHit> hit = Hull::skin_hit(hull.shells, arms, -RIGHT, hull.structure);
        if (hit) widest = std::max(widest, hit->point.x);
      }
      return widest;
    };
    const double was = side(way.before(), old_.design), is = side(way.after(), design_);
    if (was <= 0 || is <= 0 || std::abs(is - was) < 0.001) return;
    const double offset = running.real("offset");
    // With the side going from 1.4 to 1.5, an offset of 1.6 becomes 1.7. The limits widen to
    // include the present offset, so one already at 3.0 is not pulled in to 2.8 merely because the
    // hull changed a little.
    const double next = clamp(offset + is - was, std::min(offset, NEAREST), std::max(offset, FARTHEST));
    later([running, next]() mutable { running.set("offset", next); });
  }

  // Axles keep their share of the hull's length, and their wheels the distance to its sides.
  void take_axles(const SurfaceWay& way) {
    constexpr double LEAST = 0.001;  // m
    const Dict road = design_.dict("road");
    if (road != old_.design.dict("road")) return;
    for (const Dict& axle : records(road, "axles")) {
      const auto move = [&](std::string_view key, double to) {
        // The entry is read without a check, so both keys used below must be listed in
        // AXLE_LIMITS.
        const auto limit = std::ranges::find(RoadLayout::AXLE_LIMITS, key, &RoadLayout::Limit::key);
        const double next = clamp(to, limit->low, limit->high);
        if (std::abs(next - axle.real(key)) > LEAST)
          later([axle = Dict(axle), key, next]() mutable { axle.set(key, next); });
      };
      // The gauge grows by the difference between the old width at the old place and the new width
      // at the new place, so it also answers to an axle sliding to a narrower part of the hull.
      const double was_at = axle.real("z"), is_at = way.in_share({0, 0, was_at}).z;
      move("z", is_at);
      move("gauge", axle.real("gauge") + way.growth(was_at, is_at));
    }
  }

  // Where a part comes to stand: as far off the plate beside it, and turned to its host, as before.
  struct Goal {
    MountSpot from, to;
    Transform pose;
  };
  static std::optional<Goal> goal(const SurfaceWay& way, const Transform& stood) {
    // The nearest plate serves as reference for free parts and mounted ones alike. Another heading
    // is allowed, because a part on a leaning or turned plate should tilt with it rather than stay
    // behind.
    const std::optional<MountSpot> from = way.beside(stood.origin);
    const std::optional<MountSpot> to = from ? way.follow(*from, true) : std::nullopt;
    if (!to) return {};
    // Read from the right: out of the old host's pose, from the old plate's normal to the new
    // one's in host space, then into the new host's pose. The offset from the plate turns
    // likewise, so a part 0.1 m above a roof that now leans is still 0.1 m off along its new
    // normal.
    const Basis turn = way.after().pose.basis *
                       shortest_turn(from->frame->local_normal, to->frame->local_normal) *
                       glm::transpose(way.before().pose.basis);
    return Goal{*from, *to, {turn * stood.basis, to->point + turn * (stood.origin - from->point)}};
  }

  static bool stays(const Transform& pose, const Transform& goal) {
    // Two axes are enough, since they fix the third. The cosine allows about 0.8 degrees, so
    // rounding alone does not rewrite a record.
    constexpr double LEAST = 0.001, SAME_WAY = 0.9999;  // m, cosine
    return distance(pose.origin, goal.origin) < LEAST && dot(pose.basis[0], goal.basis[0]) > SAME_WAY &&
           dot(pose.basis[1], goal.basis[1]) > SAME_WAY;
  }

  void take_accessories(const SurfaceWay& way, int host) {
    each("accessories", [&](Dict part) {
      // Parts carried by a gun or a storage do not take their place from the skin of this host.
      if (part.is("decor_carrier", "gun") || part.is("decor_carrier", "storage")) return;
      if (Addons::host(part) != host || led(way, part)) return;
      // The pose comes from the old frames and the old design, since the part's record is the same
      // in both but its plate is not.
      const Transform stood = Addons::pose(part, *way.before().frames, old_);
      const std::optional<Goal> goal = this->goal(way, stood);
      if (!goal) return;
      // Mounted parts get a new plate and may need their gap closed later. Free ones are moved
      // only if the skin beside them really shifted and the new design does not already put them
      // at the goal, as it may for a part bound to its host.
      if (part.has("mount"))
        remounted(
            part, goal->to, [part, stood, goal] { remount(part, *goal, stood); }, "accessories");
      else if (!way.same_place(goal->from, goal->to) &&
               !stays(Addons::pose(part, *way.after().frames, next_), goal->pose))
        later([part, host, goal, carrier = way.after().pose] {
          if (part.has("decor_local"))
            Addons::bind(part, Addons::Carrier::BODY, 0, host, carrier, goal->pose);
          else
            set_pose(part, goal->pose);
        });
    });
  }

  // What lay against a curve may stand off a flat wall, and the other way round.
  struct Remounted {
    std::string_view list;
    Dict part;
    Vec3 inward;      // vehicle space
    double distance;  // m that it was from the armour
  };
  void remounted(const Dict& part, const MountSpot& to, std::function<void()> change, std::string_view list) {
    // The distance is taken in the old design now, before the queued change moves the part. The
    // third axis of the plate points outward, so its negative leads to the armour.
    remounted_.push_back({list, part, -to.frame->basis[2], Design::distance_to_armor(old_, list, part)});
    later(std::move(change));
  }
  void close_gaps() const {
    constexpr double LEAST = 0.02;  // m
    if (remounted_.empty()) return;
    // A new context is needed because the queued changes have run. It is built on a copy, so
    // moving one part does not alter what the next one is measured against.
    const DesignContext now(design_.copy());
    const Shared<MountFrames> frames = Plate::frames(now, true);
    for (const auto& [list, part, inward, before] : remounted_) {
      // Only growth counts: a part 0.05 m off that is now 0.12 m off moves in by 0.07 m, while one
      // that came closer stays. Growth under 2 cm is ignored, and an infinite gap gives no
      // distance to move by.
      const double gap = Design::distance_to_armor(now, list, part) - before;
      if (gap < LEAST || gap == INF) continue;
      if (list == "armor")
        Plate::move(part, *frames, Plate::pose(part, *frames).origin + inward * gap);
      else
        Addons::move(part, *frames, Addons::pose(part, *frames, now).origin + inward * gap, false, now);
    }
  }

  // On the plate that took the old one's place, as far off it and turned to it as before.
  static void remount(Dict part, const Goal& goal, const Transform& stood) {
    // This maps all axes of the old plate onto the new one's, so the part also keeps its heading
    // within the plate and not just its tilt.
    const Basis turn = goal.to.frame->basis * glm::transpose(goal.from.frame->basis);
    const Basis to_base = glm::transpose(goal.to.frame->standing());
    // Seating comes first because the shift is what remains between the wanted place and the `p`
    // read after it. Shift and angles are both stored in the axes of the plate's standing base.
    Addons::seat(part, *goal.to.frame, goal.to.point);
    const Vec3 off = goal.to.point + turn * (stood.origin - goal.from.point) - part.vec3("p");
    if (length(off) > 0.001) part.set("shift", numbers(to_base * off));
    set_angles(part, to_base * turn * stood.basis);
  }

  void take_armor(const SurfaceWay& way, int host) {
    each("armor", [&](Dict part) {
      if (mount_host(part) != host || led(way, part)) return;
      const Transform stood = Plate::pose(part, *way.before().frames);
      const std::optional<Goal> goal = this->goal(way, stood);
      if (!goal) return;
      // Armour whose mount names no plate of the old skin stands free, and is moved by its pose
      // instead of being seated.
      if (Plate::frame_for(*way.before().frames, part.dict("mount")))
        remounted(
            part, goal->to, [part, goal] { reseat(part, goal->to, false); }, "armor");
      else if (!stays(stood, goal->pose))
        later([part, goal] { set_pose(part, goal->pose); });
    });
  }

  void take_devices(const SurfaceWay& way, int host) {
    const auto room = [](const Dict& device, const MountFrame& frame) {
      return Box::around(Observation::surface(device, frame),
                         Observation::DEVICES[device.whole("type")].size);
    };
    // Devices must be wholly uncovered, while hatches below put up with a little cover.
    const auto is_free = [&](const DesignContext& design, const Dict& device, const MountFrame& frame) {
      const Transform stands{frame.standing(), Observation::surface(device, frame)};
      return Design::covered(design, stands, Observation::DEVICES[device.whole("type")].size, host) == 0;
    };
    std::vector<Dict> displaced;
    each("optics", [&](const Dict& part) {
      if (mount_host(part) != host) return;
      const MountFrame* old = Plate::frame_for(*way.before().frames, part.dict("mount"));
      const MountFrame* now = Plate::frame_for(*way.after().frames, part.dict("mount"));
      // A device that was already blocked or did not fit before has lost nothing through this
      // change, so it is neither moved nor given room.
      if (!old || !Observation::fits(part, old) || !is_free(old_, part, *old)) return;
      if (Observation::fits(part, now) && is_free(next_, part, *now))
        taken_.push_back(room(part, *now));
      else
        displaced.push_back(part);
    });
    // The search begins once all devices that can stay have claimed their room, so a displaced one
    // cannot take it. Each find is claimed at once, which keeps two displaced devices apart.
    for (const Dict& part : displaced) {
      const MountFrame& old = *Plate::frame_for(*way.before().frames, part.dict("mount"));
      const Dict best =
          free_device(next_, int(part.whole("type")), host, Observation::surface(part, old), taken_);
      // With no free place the device keeps its old record, and the change is still carried out
      // for the others.
      if (best.empty()) continue;
      taken_.push_back(room(best, *Plate::frame_for(*way.after().frames, best.dict("mount"))));
      // Only the mount and the place are replaced, so the device keeps its type and its other
      // settings.
      later([part = Dict(part), best]() mutable {
        part.merge({{"mount", best["mount"]}, {"p", best["p"]}});
      });
    }
  }

  // They keep their place where they can, since crews sit below, and else go as far with their
  // plate as they must for all to find one.
  void take_hatches(const SurfaceWay& way, int host) {
    constexpr int STEPS = 5;
    constexpr double LEAST = 0.001, SAME_WAY = 0.9999;  // m, cosine
    struct Course {
      Dict hatch;
      Vec3 stays{0.0}, goes{0.0}, normal{0.0};  // host space
    };
    std::vector<Course> courses;
    each("hatches", [&](const Dict& hatch) {
      if (host_of(hatch) != host) return;
      const Vec3 normal = hatch.vec3("normal"), stood = hatch.vec3("p");
      // Until a plate is found, the goal equals the present place, so such a hatch stays put at
      // any share apart from being set onto the skin.
      Course course{hatch, stood, stood, normal};
      const std::optional<MountSpot> plate =
          Plate::nearest(*way.before().frames, way.before().pose * stood,
                         {.host = host, .aligned_with = way.before().pose.direction(normal)});
      if (const std::optional<MountSpot> to = plate ? way.follow(*plate) : std::nullopt) {
        course.goes = way.after().pose.rigid_inverse() * to->point;
        course.normal = to->frame->local_normal;
      }
      courses.push_back(course);
    });
    if (courses.empty()) return;

    // The place between both ends is a straight line that may run through or above the armour, so
    // it is dropped onto the skin again. Fields that barely differ are not written, which leaves
    // an unmoved hatch's record as it was.
    const auto moved = [&](const Course& course, double share) {
      Dict hatch = course.hatch.copy();
      const Vec3 at = lerp(course.stays, course.goes, share);
      const Vec3 found = way.on_skin(at, course.normal).value_or(at);
      if (distance(found, course.stays) > LEAST) hatch.set("p", numbers(found));
      if (dot(course.normal, hatch.vec3("normal")) < SAME_WAY) hatch.set("normal", numbers(course.normal));
      return hatch;
    };
    const auto usable = [&](const Hatch::Fittings& fittings, const DesignContext& design,
                            const HostSurface& surface) {
      // A fitting counts as usable with less than a quarter of it covered, so a slight overlap
      // with a neighbour does not send the hatches travelling.
      return std::ranges::count_if(fittings, [&](const Hatch::Fitting& fitting) {
        const Vec3 size(fitting.part.real("width"), Hatch::pivot_height(fitting.part),
                        fitting.part.real("length"));
        return Design::covered(design, surface.pose * fitting.visual, size, host) < 0.25;
      });
    };
    // The old design sets the goal: hatches that were already covered are not required to become
    // usable. Multiplying by 0 merely gives `most` the same count type.
    const auto wanted = usable(*Hatch::layouts(old_, host), old_, way.before());
    auto most = wanted * 0;
    double best = 0;
    // All hatches move by one common share, tried as 0, 0.2 and so on up to 1. If 3 were usable
    // and the shares 0, 0.2 and 0.4 give 2, 2 and 3, then 0.4 is taken and the search ends.
    for (int i = 0; i <= STEPS && most < wanted; ++i) {
      Array trial;
      for (const Course& course : courses) trial.push(moved(course, i / double(STEPS)));
      const auto fitted =
          usable(Hatch::lay_out(trial, host, way.after().structure, way.after().shells), next_, way.after());
      // Ties go to the smaller share, so hatches do not move without a gain. If no trial leaves a
      // usable hatch, the share stays 0.
      if (fitted <= most) continue;
      most = fitted;
      best = i / double(STEPS);
    }
    for (const Course& course : courses) {
      const Dict next = moved(course, best);
      const double across = std::max(next.real("width"), next.real("length"));
      // The longer side is used in all directions, as the box does not turn with the hatch.
      // Devices placed later keep clear of it.
      taken_.push_back(Box::around(way.after().pose * next.vec3("p"), Vec3(across)));
      later([hatch = course.hatch, next]() mutable { hatch.merge(next); });
    }
  }

  const DesignContext& old_;
  const Dict design_;
  // Built on the same records that the changes write to, hence its use before they run.
  const DesignContext next_;                    // asked only for what the changes leave alone
  std::vector<std::function<void()>> changes_;  // once all places are known
  std::vector<Remounted> remounted_;
  std::vector<Box> taken_;  // by hatches and vision devices, where they will be
};

std::string name_of_part(const Dict& design, const Issue& issue) {
  // An index alone does not tell which list it belongs to, so the page must agree too. If index 2
  // exists among both accessories and armour, the record whose page matches the issue gives the
  // name.
  for (const char* list : {"accessories", "armor", "hatches", "optics"}) {
    const Dict part = design.array(list).dict(std::size_t(issue.index));
    if (!part.empty() && Outfit::page(list, part) == issue.page) return Outfit::name(list, part);
  }
  return issue.text;
}

}  // namespace

bool reshaped(const Dict& old, const Dict& next) {
  return old["hull"] != next["hull"] || old["turrets"] != next["turrets"];
}

void go_along(const DesignContext& old, const Dict& next) {
  // Other edits, such as to the running gear alone, leave the skin as it was, so the costly
  // comparison is skipped.
  if (reshaped(old.design, next)) Companions(old, next).carry_out();
}

std::string newly_lost(const DesignContext& old, const DesignContext& next) {
  const Issues found = Design::loose_parts(next);
  if (found.empty()) return "";
  const Issues known = Design::loose_parts(old);
  std::vector<std::string> names;
  // Issues are matched by text, because indices shift when a part is removed. What was already
  // loose before this step is not reported again.
  for (const Issue& issue : found)
    if (std::ranges::find(known, issue.text, &Issue::text) == known.end())
      names.push_back(name_of_part(next.design, issue));
  return names.empty() ? ""
                       : Text::format("失去安装位：%s。可移动部件，或撤销这一步。", Outfit::listed(names));
}

}  // namespace tess::Plan
