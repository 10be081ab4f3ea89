/*
 * Finds outside fittings that stand in each other or in the way of a turning turret or a moving
 * gun. Fittings become boxes with a pose and a host. Those on one host are compared pair by pair,
 * by testing a grid of points from one box against the other box. For turrets on a ring, the
 * shell, the mantlet and what the turret carries are swept round the axis and held against what
 * stands on the hull. The findings are messages, sorted and freed of repeats at the end.
 */
#include "vehicles/collisions.hpp"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "vehicle/design/record.hpp"
#include "vehicle/design/weapon_kind.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

// Boxes, triangles and the cells of Sweep share this step, so neighbouring samples lie no further
// apart than a cell is wide. Halving it gives about eight times the points for a box.
constexpr double STEP = 0.02;    // m between the points that stand for a body
// When two things are compared both boxes shrink by this much, so they may overlap by 0.03 m
// before they are reported.
constexpr double TOUCH = 0.015;  // m that neighbours may share: boxes are rougher than what they hold

// The pose is undone with rigid_inverse, so it may only turn and move. Any stretch belongs in the
// box.
struct Thing {
  std::string name;
  int host = 0;
  Transform pose;        // vehicle space
  Box box;               // its own frame
  bool fitting = false;  // a hatch: part of the roof, but nothing may stand on it
  // This spares it the comparison with things on its own host only; the turning check still counts
  // it.
  bool basket = false;   // there to be filled
};

// A side of 0.1 shrinks to 0.07, which makes 4 intervals of 0.0175 and so 5 points. A body with
// nothing left on some side gives no points, which also keeps the division by count from meeting
// zero.
std::vector<Vec3> points_of(const Thing& thing) {
  const Box box = thing.box.grown(-TOUCH);
  const Vec3 size = box.size();
  std::vector<Vec3> points;
  if (std::min({size.x, size.y, size.z}) <= 0) return points;
  const Vec3 count = glm::ceil(size / STEP);
  for (double x = 0; x <= count.x; ++x) {
    for (double y = 0; y <= count.y; ++y)
      for (double z = 0; z <= count.z; ++z)
        points.push_back(thing.pose * (box.low + size * Vec3(x, y, z) / count));
  }
  return points;
}

// ---- What stands on the outside

void add_accessories(const DesignContext& context, const MountFrames& frames, std::vector<Thing>& things) {
  for (const Dict& part : records(context.design, "accessories")) {
    const Vec3 stretch = Addons::stretch(part), size = Addons::base_size(part) * stretch;
    const AccessoryKind* kind = Addons::spec(part.text("type"));
    // A mounted part stands on its origin, a free one is centred on it, unless base_aligned says
    // otherwise. At 0.4 high and unstretched, the bottom is 0 or -0.2.
    const double bottom = part.flag("base_aligned", part.has("mount")) ? 0 : -kind->size.y * stretch.y / 2;
    // The reference holds only until the vector grows again, so it must not outlive this pass.
    Thing& thing = things.emplace_back();
    thing.name = kind->name;
    thing.host = Addons::host(part);
    thing.pose = Addons::pose(part, frames, context);
    thing.box = Box::around({0, bottom + size.y / 2, 0}, size);
    thing.basket = part.is("type", "dec033") || part.is("type", "dec034");
  }
}

void add_devices(const DesignContext& context, const MountFrames& frames, std::vector<Thing>& things) {
  for (const Dict& optic : records(context.design, "optics")) {
    const MountFrame* frame = Plate::frame_for(frames, optic.dict("mount"));
    // An optic whose mount leads to no frame has no place and is passed over.
    if (!frame) continue;
    const Observation::Device& device = Observation::DEVICES[optic.whole("type")];
    // Types from 2 on stand on their mount, so their box is raised by half its height; the others
    // sit in the plate, centred on it.
    const bool on_roof = optic.whole("type") >= 2;
    things.push_back({std::string(device.name), frame->host,
                      Observation::mount_pose(optic, *frame, frame->host_pose),
                      Box::around({0, on_roof ? device.size.y / 2 : 0, 0}, device.size)});
  }
}

void add_hatches(const DesignContext& context, std::vector<Thing>& things) {
  constexpr double LID = 0.08;  // m
  for (const int host : context.hosts()) {
    for (const Hatch::Fitting& hatch : *Hatch::layouts(context, host)) {
      const Rect& area = hatch.bounds;
      const double height = LID + hatch.part.real("height");
      things.push_back({std::string(Hatch::name_of(hatch.part)),
                        host,
                        WeaponLayout::host_pose(context, host) * hatch.visual,
                        {{area.low.x, 0, area.low.y}, {area.high.x, height, area.high.y}},
                        true});
    }
  }
}

void add_tiles(const DesignContext& context, std::vector<Thing>& things) {
  const auto carriers = ReactiveMounts::frames(context);
  for (const Dict& part : records(context.design, "armor")) {
    if (!part.has("era")) continue;
    // Thickness is kept in millimetres, width and height in metres.
    const Vec3 size{part.real("width"), part.real("height"), part.real("thickness") / 1000};
    things.push_back(
        {"反应装甲", mount_host(part), Plate::pose(part, *carriers), Box::around(Vec3(0.0), size)});
  }
}

// ---- Turning

// Where a body comes in a full turn: its points by their distance from the axis and their height.
class Sweep {
 public:
  // Turning about the axis changes neither a point's distance from it nor its height, so one cell
  // stands for the full circle. Points must come in the turret's own frame. Nothing is filled in,
  // so room between the axis and the body stays free.
  void add(const Vec3& point) { cells_.insert(cell(point)); }
  // For each height only the furthest ring is kept, since everything inside it counts as solid.
  // This suits the turret's shell, of which only the skin is sampled.
  void fill(const Vec3& point) {  // and all that lies between it and the axis
    auto [out, up] = cell(point);
    int& reach = reach_.try_emplace(up, out).first->second;
    reach = std::max(reach, out);
  }
  bool meets(const Vec3& point) const {
    const auto at = cell(point);
    const auto reach = reach_.find(at.second);
    return cells_.contains(at) || (reach != reach_.end() && at.first <= reach->second);
  }

 private:
  // (0.3, 0.05, 0.41) lies 0.508 from the axis and falls in cell (25, 2). floor keeps heights just
  // below zero apart from those just above, where a plain cast would put both in cell 0.
  static std::pair<int, int> cell(const Vec3& point) {
    return {int(std::floor(std::hypot(point.x, point.z) / STEP)), int(std::floor(point.y / STEP))};
  }
  std::set<std::pair<int, int>> cells_;
  std::map<int, int> reach_;
};

// Lays a grid over the triangle a, b, c; i + k never exceeds count, so no point leaves it. A
// longest side of 0.05 gives count 3 and 10 points; a triangle shrunk to a point still gives 3.
template <class Use>
void each_point(const Vec3& a, const Vec3& b, const Vec3& c, Use use) {
  const int count = 1 + int(std::max({distance(a, b), distance(b, c), distance(c, a)}) / STEP);
  for (int i = 0; i <= count; ++i)
    for (int k = 0; k <= count - i; ++k)
      use(a + (b - a) * (double(i) / count) + (c - a) * (double(k) / count));
}

// The mantlet's skin at every elevation, in host space.
template <class Use>
void each_mantlet_point(const DesignContext& context, const Dict& gun, Use use) {
  const auto fit = Mantlet::fit(context, gun);
  const Vec3 pivot = WeaponLayout::pivot_offset(gun);
  for (double pitch = gun.real("depression"); pitch <= gun.real("elevation"); pitch += 2) {
    // A fixed shield doesn't follow the gun: it is sampled once, level, and the loop is left. A
    // moving one from -8 to 14 degrees is sampled in 12 poses.
    const double raised = fit->shield.fixed ? 0 : pitch;
    // Read from the right: the skin is set in the shield's place, tilted about the gun's pivot,
    // then carried to its station on the host.
    const Transform pose = fit->station * WeaponLayout::pivot_pose(pivot, raised, 0) * fit->pose;
    const std::vector<Vec3>& faces = fit->shape.faces;
    for (std::size_t i = 0; i + 2 < faces.size(); i += 3)
      each_point(pose * faces[i], pose * faces[i + 1], pose * faces[i + 2], use);
    if (fit->shield.fixed) return;
  }
}

void check_turret(const DesignContext& context, const Dict& turret, const std::vector<Thing>& things,
                  std::vector<std::string>& found) {
  const int host = id_of(turret);
  // Shell and mantlet are in the turret's space, things in the vehicle's. pose leads from the
  // first to the second, inward back.
  const Transform pose = WeaponLayout::turret_pose(context, turret), inward = pose.rigid_inverse();
  Sweep shell, mantlet;
  for (const ArmorPanel& panel : Hull::panel_pieces(Hull::solids(context, host))) {
    // A fan from the first point: a panel of 5 points becomes 3 triangles.
    for (std::size_t i = 2; i < panel.points.size(); ++i)
      each_point(panel.points[0], panel.points[i - 1], panel.points[i],
                 [&](const Vec3& at) { shell.fill(at); });
  }
  for (const Dict& gun : records(context.design, "guns")) {
    if (host_of(gun) != host || is_machine_gun(gun)) continue;
    each_mantlet_point(context, gun, [&](const Vec3& at) {
      mantlet.add(at);
      // Here the thing rides on the same turret, so only the gun's elevation can bring the two
      // together. Many points may report the same thing; the repeats go at the end of
      // collisions().
      for (const Thing& thing : things) {
        if (thing.host != host || thing.fitting) continue;
        if (thing.box.grown(-TOUCH).contains(thing.pose.rigid_inverse() * (pose * at)))
          found.push_back(thing.name + "挡住炮盾俯仰");
      }
    });
  }
  std::vector<std::pair<std::string, Sweep>> sweeps{{"炮塔", shell}, {"炮盾", mantlet}};
  for (const Thing& thing : things) {
    if (thing.host != host || thing.fitting) continue;
    Sweep sweep;
    for (const Vec3& at : points_of(thing)) sweep.add(inward * at);
    sweeps.emplace_back(thing.name, std::move(sweep));
  }
  for (const Thing& thing : things) {
    // Only what stands on the hull is held against the sweeps; things on this turret turn along
    // with it.
    if (thing.host != 0 || thing.fitting) continue;
    const std::vector<Vec3> points = points_of(thing);
    for (const auto& [name, sweep] : sweeps)
      if (std::ranges::any_of(points, [&](const Vec3& at) { return sweep.meets(inward * at); }))
        found.push_back("转动的" + name + "碰到" + thing.name);
  }
}

}  // namespace

std::vector<std::string> collisions(const DesignContext& context) {
  const auto frames = Plate::frames(context, true);
  std::vector<Thing> things;
  add_accessories(context, *frames, things);
  add_devices(context, *frames, things);
  add_hatches(context, things);
  add_tiles(context, things);

  std::vector<std::string> found;
  for (std::size_t i = 0; i < things.size(); ++i) {
    const std::vector<Vec3> points = points_of(things[i]);
    // Both orders are tried, because the points of a large body can pass by a small one while the
    // small one's points lie inside the large.
    for (std::size_t k = 0; k < things.size(); ++k) {
      const Thing &one = things[i], &other = things[k];
      // Equal names are passed over, so a row of the same part may touch or overlap.
      if (i == k || one.host != other.host || (one.fitting && other.fitting) || one.basket || other.basket ||
          one.name == other.name)
        continue;
      const Transform inward = other.pose.rigid_inverse();
      const Box box = other.box.grown(-TOUCH);
      if (std::ranges::any_of(points, [&](const Vec3& at) { return box.contains(inward * at); }))
        found.push_back(std::min(one.name, other.name) + "与" + std::max(one.name, other.name) + "重叠");
    }
  }
  for (const Dict& turret : records(context.design, "turrets"))
    if (WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING)
      check_turret(context, turret, things, found);
  // unique drops only neighbours, so the sort has to come first.
  std::ranges::sort(found);
  const auto twice = std::ranges::unique(found);
  found.erase(twice.begin(), twice.end());
  return found;
}

}  // namespace tess
