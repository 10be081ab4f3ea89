/*
 * Turns workshop state into line drawings on the vehicle (gun arcs, smoke paths, view sectors,
 * wheel travel) and answers where a ray meets a fitted part and which boxes are taken. The
 * previews gather points into a `MeshSurface` and hand it to `show` under a named overlay of the
 * vehicle body. Points therefore have to be in vehicle space by then; what is worked out in world
 * space goes through the inverse of the body's transform first. Without a model nothing is drawn,
 * picked or reported. The overlay names tie drawing and removal together, so both have to use the
 * same one.
 */
#include "workshop/hall/aids.hpp"

#include "engine/ui/text_node.hpp"
#include "kernels/smoke_cloud.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/weapons/observation.hpp"
#include "workshop/hall/picking.hpp"

namespace tess {

namespace {

const Material OVER_ALL{
    .vertex_colors = true, .unshaded = true, .fog = false, .both_faces = true, .depth_test = false};

MeshSurface lines() {
  return {.kind = MeshSurface::Kind::LINES};
}

// An empty surface adds no mesh node, so callers may pass on whatever they gathered without
// testing it.
void show(Node3D& parent, MeshSurface surface, const Material& look) {
  if (surface.positions.empty()) return;
  parent.add<MeshNode>("Mesh", Mesh::make(std::move(surface), Material::make(look))).shadow = Casting::OFF;
}

void remove(Node3D& vehicle, std::string_view name) {
  if (Node* old = vehicle.child(name)) old->free();
}

// ---- Where guns point

// Around an axis of the frame, from where it looks ahead; degrees.
std::vector<Vec3> arc(const Transform& frame, const Vec3& axis, const Vec2& span, double radius) {
  // At most 6 degrees to a chord: a span of −10 to 20 gives 5 steps and 6 points. At least one
  // step, so that a span of zero yields two equal points and `i / steps` never divides by zero.
  const int steps = std::max(1, int(std::ceil((span.y - span.x) / 6)));
  std::vector<Vec3> points;
  // Both ends are included, so a full turn begins and ends on the same spot, up to rounding.
  for (int i = 0; i <= steps; ++i)
    points.push_back(frame *
                     (rotation(axis, radians(lerp(span.x, span.y, i / double(steps)))) * FORWARD * radius));
  return points;
}

// Needs at least one point unless `closed`, because the spokes run to the first and the last;
// `arc` gives two or more.
void add_sector(MeshSurface& outline, MeshSurface& fill, const Vec3& origin, std::span<const Vec3> points,
                const Color& color, double alpha, bool closed) {
  for (std::size_t i = 1; i < points.size(); ++i) {
    add_line(outline, points[i - 1], points[i], color);
    // An alpha of 0 leaves the outline alone and adds nothing to the fill.
    if (alpha == 0) continue;
    add_triangle(fill, origin, points[i - 1], points[i]);
    // Colors only the corners just added. Those of an earlier sector in the same surface keep
    // their own color, which is how amber and turquoise share one mesh.
    fill.colors.resize(fill.positions.size(), color.with_alpha(alpha));
  }
  if (closed) return;
  add_line(outline, origin, points.front(), color);
  // With a span of zero both spokes would be the same line, so the second is left out.
  if (points.back() != points.front()) add_line(outline, points.back(), origin, color);
}

void add_label(Node3D& parent, const std::string& text, const Vec3& at, const Color& color) {
  TextNode& label = parent.add<TextNode>("Label");
  label.style = {
      .text = text, .size = 28, .outline = 5, .pixel = 0.006, .color = color, .over_everything = true};
  label.set_position(at);
}

std::string degrees_text(const char* what, double angle) {
  return std::string(what) + " " + std::to_string(std::lround(angle)) + "°";
}

}  // namespace

void weapon_arc_preview(WorkshopSpace& space, const WeaponArc& arc_of) {
  clear_weapon_arc(space);
  // The old drawing is already gone by now, so an unknown gun id leaves the vehicle without an
  // arc.
  const GunFrame* gun = space.model() ? space.model()->body().gun(arc_of.gun) : nullptr;
  if (!gun) return;
  VehicleBody& body = space.model()->body();
  // Elevation turns about the gun's outer pitch node. Traverse turns about the host's outside node
  // if the whole turret goes round, otherwise about the gun's own yaw node.
  const Transform trunnion = gun->outer.pitch->relative_to(body),
                  traverse = (arc_of.full_turn ? body.outside(gun->host) : *gun->outer.yaw).relative_to(body);
  // Follows the barrel only within limits: 3 m gives 3.55, while 1.5 m is raised to 2.6 and 6 m is
  // cut to 4.9.
  const double radius = clamp(arc_of.barrel + 0.55, 2.6, 4.9);
  constexpr double TRAVERSE_RADIUS = 3.25;
  const Color amber = hex_color("ffbf66"), turquoise = hex_color("79d9c7"), pale = hex_color("fff3d5");
  const bool elevates = arc_of.elevation != Vec2(0.0), swivels = arc_of.traverse != Vec2(0.0);

  MeshSurface outline = lines(), fill;
  const std::vector<Vec3> raised = arc(trunnion, RIGHT, arc_of.elevation, radius);
  // A gun that cannot elevate gets no fill, as its sector has no area; its one line still shows
  // where it points.
  add_sector(outline, fill, trunnion.origin, raised, amber, elevates ? 0.14 : 0, false);
  if (arc_of.full_turn || swivels) {
    // A full turn is drawn as a closed ring, without the two spokes that would suggest a limit at
    // the back.
    const Vec2 span = arc_of.full_turn ? Vec2{-180, 180} : arc_of.traverse;
    add_sector(outline, fill, traverse.origin, arc(traverse, UP, span, TRAVERSE_RADIUS), turquoise, 0.085,
               arc_of.full_turn);
  }
  // Ahead is −Z in the frame of the trunnion. The tip lies at the radius of the elevation arc, and
  // the two barbs run back 0.22 m from it, 0.11 m to either side.
  const Vec3 tip = trunnion * Vec3{0, 0, -radius};
  add_line(outline, trunnion.origin, tip, pale);
  for (const double side : {-0.11, 0.11})
    add_line(outline, tip, trunnion * Vec3{side, 0, -radius + 0.22}, pale);

  Node3D& drawn = overlay(body, "WeaponArcOverlay");
  // A copy, because the sector fill needs blending for its low alpha and `OVER_ALL` does not set
  // it.
  Material look = OVER_ALL;
  look.mixing = Material::Mixing::ALPHA;
  show(drawn, std::move(fill), look);
  show(drawn, std::move(outline), look);
  add_label(drawn, arc_of.host, trunnion.origin + UP * 0.28, pale);
  // `raised` runs from the lowest to the highest angle, so its last point belongs to this label
  // and its first to the next one. There the sign is turned: −8 reads as 8°.
  if (arc_of.elevation.y != 0)
    add_label(drawn, degrees_text("仰角", arc_of.elevation.y), raised.back() + UP * 0.07, amber);
  if (arc_of.elevation.x != 0)
    add_label(drawn, degrees_text("俯角", -arc_of.elevation.x), raised.front() + UP * 0.07, amber);
}

void clear_weapon_arc(WorkshopSpace& space) {
  if (space.model()) remove(space.model()->body(), "WeaponArcOverlay");
}

// ---- Smoke

namespace {

using Launcher = Accessories::Launcher;

// A launcher whose record names no group belongs to group 1.
int group_of(const Launcher& launcher) {
  return int(launcher.part.dict("smoke").whole("group", 1));
}

// (launcher, tube) that the group's rule fires next.
std::set<std::pair<int, int>> fired_next(const Accessories& accessories, const Dict& rule, int group,
                                         int step) {
  // A sequence lists its tubes outright, by step; other modes let `Smoke::choose` pick among the
  // loaded tubes of the group. A step outside the list plans nothing.
  std::set<std::pair<int, int>> planned;
  const auto mode = Smoke::Mode(rule.whole("mode"));
  const Array steps = rule.array("steps");
  if (mode == Smoke::Mode::SEQUENCE) {
    if (step < 0 || step >= int(steps.size())) return planned;
    for (const Value& tube : steps[step].dict().array("tubes"))
      planned.emplace(int(tube.array().whole(0)), int(tube.array().whole(1)));
    return planned;
  }
  std::vector<std::pair<int, Smoke::TubeRef>> ready;  // in the order of mounting
  for (const auto& [id, launcher] : accessories.smoke_launchers) {
    // The group is tested in the loop condition, so launchers of other groups run through no
    // tubes.
    for (int tube = 0; group_of(launcher) == group && tube < std::ssize(launcher.model.tubes); ++tube)
      if (launcher.model.tubes[tube].loaded) ready.push_back({launcher.accessory, {id, tube, launcher.bank}});
  }
  // The map goes by launcher id, but the order of mounting is that of `accessory`: if id 3 is
  // accessory 2 and id 5 is accessory 0, the tubes of 5 come first. A stable sort keeps the tubes
  // of one launcher in their own order.
  std::ranges::stable_sort(ready, {}, [](const auto& one) { return one.first; });
  std::vector<Smoke::TubeRef> tubes;
  for (const auto& [accessory, tube] : ready) tubes.push_back(tube);
  for (const Smoke::TubeRef& tube :
       Smoke::choose(tubes, mode, int(rule.whole("single")), int(rule.whole("batch")), 1))
    planned.emplace(tube.id, tube.tube);
  return planned;
}

struct SmokePath {
  bool path = false, cloud = false;
  Color color;
};

// World space.
void add_smoke_path(MeshSurface& drawn, const Transform& muzzle, const SmokePath& look) {
  constexpr double GROUND = 0.125, GRAVITY = 9.81;
  constexpr int STEPS = 26, SIDES = 32;
  const Smoke::Launch launch = Smoke::flight(muzzle);
  // Clamped to 0, so that a muzzle below `GROUND` cannot put a negative number under the root.
  const double fall = std::max(0.0, launch.point.y - GROUND), rise = launch.velocity.y;
  // The later root of rise·t − g·t²/2 = −fall. A muzzle at 2.125 m with a rise of 5 m/s falls 2 m:
  // (5 + √(25 + 39.24)) / 9.81 ≈ 1.33 s. The end of the path meets the ground only while
  // `Smoke::ballistic` falls with the same `GRAVITY`.
  const double flight = std::max(0.0, (rise + std::sqrt(rise * rise + 2 * GRAVITY * fall)) / GRAVITY);
  // The share is one of time, not of length: 0 is the muzzle and 1 the landing.
  const auto place = [&](double share) {
    return Smoke::ballistic(launch.point, launch.velocity, share * flight);
  };
  if (look.path) {
    for (int i = 0; i < STEPS; ++i)
      add_line(drawn, place(i / double(STEPS)), place((i + 1) / double(STEPS)), look.color);
    add_line(drawn, launch.point, launch.point + normalized(launch.velocity) * 0.65, hex_color("ffefb9"));
  }
  if (!look.cloud) return;
  const Vec3 landing = place(1);
  const Smoke::Cloud cloud = Smoke::state_at(5, landing);
  for (const Vec3& way : {RIGHT, BACK}) add_line(drawn, landing - way * 0.4, landing + way * 0.4, look.color);
  // Laid flat just above the landing point, whatever the height of the cloud's center.
  // `rim(SIDES)` is a full turn, which closes the ring.
  const auto rim = [&](int i) {
    const double angle = TAU * i / SIDES;
    return Vec3{cloud.center.x + std::cos(angle) * cloud.radii.x, landing.y + 0.025,
                cloud.center.z + std::sin(angle) * cloud.radii.z};
  };
  for (int i = 0; i < SIDES; ++i) add_line(drawn, rim(i), rim(i + 1), look.color);
}

}  // namespace

void smoke_preview(WorkshopSpace& space, const SmokePlan& plan) {
  if (!space.model()) return;
  const Accessories& accessories = space.model()->accessories;
  const auto chosen = accessories.smoke_launchers.find(plan.launcher);
  if (chosen == accessories.smoke_launchers.end()) return;
  const int group = group_of(chosen->second);
  const std::set<std::pair<int, int>> planned =
      fired_next(accessories, Smoke::profile(space.design(), group), group, plan.step);

  MeshSurface drawn = lines();
  for (const auto& [id, launcher] : accessories.smoke_launchers) {
    if (group_of(launcher) != group) continue;
    for (int i = 0; i < std::ssize(launcher.model.tubes); ++i) {
      const SmokeArt::LauncherModel::Tube& tube = launcher.model.tubes[i];
      // A step of a sequence may name a tube that is not loaded, so being planned is not enough to
      // count as active.
      const bool own = id == plan.launcher, active = tube.loaded && planned.contains({id, i});
      // Tubes that will not fire are shown only for the chosen launcher and only in the advanced
      // view; other launchers of the group show just their active ones.
      if (!active && !(plan.advanced && own)) continue;
      const bool selected = plan.advanced && own && i == plan.tube;
      add_smoke_path(drawn, tube.muzzle->world(),
                     {.path = plan.advanced || active,  // the cloud may lie outside the picture
                      .cloud = active || selected,
                      .color = hex_color(selected ? "ffd48a"
                                         : active ? "82e5c5"
                                                  : "72837d")});
    }
  }
  VehicleBody& body = space.model()->body();
  // Paths are computed in world space, where gravity and ground are, but the mesh hangs below the
  // body. Without this step the body's transform would be applied twice.
  for (Vec3& point : drawn.positions) point = body.world().inverse() * point;
  show(overlay(body, "Smoke preview"), std::move(drawn), OVER_ALL);
}

int pick_smoke_tube(const WorkshopSpace& space, const Vec2& at, int launcher) {
  if (!space.model()) return -1;
  const std::map<int, Launcher>& launchers = space.model()->accessories.smoke_launchers;
  const auto found = launchers.find(launcher);
  if (found == launchers.end()) return -1;
  const Sightline line = space.camera.ray(at);
  // The ray becomes a segment up to the far plane, the same one for each tube.
  const Vec3 end = line.origin + line.direction * space.camera.lens.far;
  int nearest = -1;
  double least = INF;
  for (int i = 0; const SmokeArt::LauncherModel::Tube& tube : found->second.model.tubes) {
    // Each box is tested in the space of its own tube. The entry is a share of the segment, which
    // such a change of space leaves as it is, so shares of different tubes can be compared.
    const Transform inward = tube.axis->world().inverse();
    const std::optional<double> entry = tube.bounds.entry(inward * line.origin, inward * end);
    if (entry && *entry < least) {
      least = *entry;
      nearest = i;
    }
    // Counted by hand beside the range loop; a `continue` added above would shift the indices that
    // follow.
    ++i;
  }
  return nearest;
}

// ---- What is seen

void observation_preview(WorkshopSpace& space, int index) {
  if (!space.model()) return;
  const std::map<int, RoofFittings::Device>& devices = space.model()->roof.devices;
  const auto found = devices.find(index);
  if (found == devices.end()) return;
  constexpr double RADIUS = 2.9;
  constexpr int CHORDS = 12;
  const ObservationArt::DeviceModel& device = found->second.model;
  // The view is spread evenly to both sides of the sight: 60 degrees run from −30 to 30, in 12
  // chords of 5.
  const double half = Observation::DEVICES[device.kind].view.x / 2;
  VehicleBody& body = space.model()->body();
  const Transform inward = body.world().inverse();
  MeshSurface drawn = lines();
  const Color color = hex_color("81e4ce");
  for (const Handle<Node3D>& sight : device.sights) {
    // The handle may no longer lead to a node.
    if (!sight) continue;
    const Vec3 eye = sight->world_position(), ahead = sight->world().direction(FORWARD);
    // Turns about the world's up, not the sight's own, and only then goes into vehicle space.
    const auto edge = [&](int i) {
      return inward * (eye + rotation(UP, radians(lerp(-half, half, i / double(CHORDS)))) * ahead * RADIUS);
    };
    add_line(drawn, inward * eye, edge(0), color);
    for (int i = 0; i < CHORDS; ++i) add_line(drawn, edge(i), edge(i + 1), color);
    add_line(drawn, edge(CHORDS), inward * eye, color);
  }
  show(overlay(body, "Observation sectors"), std::move(drawn), OVER_ALL);
}

// ---- Where wheels go

void road_envelopes(WorkshopSpace& space, const std::set<std::pair<int, int>>& blocked, int selected) {
  constexpr const char* NAME = "Wheel travel envelopes";
  if (!space.model()) return;
  VehicleBody& body = space.model()->body();
  // Goes first, so that envelopes of an earlier selection cannot stay beside the new ones.
  remove(body, NAME);
  MeshSurface drawn = lines();
  // A wheel seen from the side, in the YZ plane, then turned about the vertical by `turned`
  // degrees.
  const auto circle = [&](const Vec3& center, double radius, double turned, const Color& color) {
    constexpr int CHORDS = 24;
    const auto point = [&](int i) {
      const double angle = TAU * i / CHORDS;
      return center +
             rotation(UP, radians(turned)) * Vec3{0, std::cos(angle) * radius, std::sin(angle) * radius};
    };
    for (int i = 0; i < CHORDS; ++i) add_line(drawn, point(i), point(i + 1), color);
  };
  for (int index = 0; const Dict& axle : records(space.design().dict("road"), "axles")) {
    // Counts in the condition itself, so that skipped axles keep their number. `selected` is a
    // place in the list, whereas `blocked` goes by axle id.
    if (const int number = index++; selected != -1 && selected != number) continue;
    for (const int side : {0, 1}) {
      const Dict wheel = axle.array("wheels")[side].dict();
      const double radius = wheel.real("radius"), stroke = RoadLayout::travel(axle, wheel);
      const Color ink = blocked.contains({id_of(axle), side}) ? Color{0.96, 0.37, 0.25, 0.81}
                                                              : Color{0.24, 0.86, 0.71, 0.78};
      for (const auto& [a, b] : RoadLayout::extent(axle, side).edges()) add_line(drawn, a, b, ink);
      circle(RoadLayout::center(axle, side), radius, 0, {0.98, 0.77, 0.43, 0.91});
      // Axles that do not steer have no lock, and both circles below stay straight.
      const double lock = axle.whole("steer") != 0 ? axle.real("angle") : 0;
      // Splits the stroke into 0.62 up and 0.38 down: with 0.3 m the wheel center rises 0.186 and
      // drops 0.114. The upper circle shows one steering lock and the lower one the other.
      const Vec3 zero = RoadLayout::anchor(axle, side) - UP * RoadLayout::rest(axle, wheel);
      circle(zero + UP * (0.62 * stroke), radius, lock, ink);
      circle(zero - UP * (0.38 * stroke), radius, -lock, ink);
    }
  }
  Material look = OVER_ALL;
  look.mixing = Material::Mixing::ALPHA;
  // Unlike the other drawings, this one is hidden by what stands in front of it.
  look.depth_test = true;
  show(overlay(body, NAME), std::move(drawn), look);
}

// ---- Where things can be put

std::optional<ReactiveAnchor> reactive_anchor(const WorkshopSpace& space, const Sightline& line,
                                              double reach) {
  // Walks through the parts and shortens `reach` at each hit, so that the last hit left standing
  // is the nearest.
  std::optional<ReactiveAnchor> nearest;
  for (const ScenePick& part : pickable_parts(space)) {
    const bool carries = part.collection == "guns" || part.collection == "accessories" ||
                         part.collection == "hatches" || part.collection == "optics";
    // Parts that cannot carry anything get an empty box and drop out at the volume test, which
    // also keeps the division by the box size below from meeting a zero.
    const Box box = carries ? seen_bounds(*part.node) : Box();
    if (!box.has_volume()) continue;
    const Transform inward = part.node->world().inverse();
    const Vec3 from = inward * line.origin;
    const std::optional<double> share = box.entry(from, inward * (line.origin + line.direction * reach));
    // The share counts along the present reach, so 1 or more means no nearer than the hit already
    // held.
    if (!share || *share >= 1) continue;
    const Vec3 entry = from + inward.direction(line.direction) * (reach * *share);
    // The face that it lies on is the one along which it is farthest out.
    const Vec3 out = (entry - box.center()) / (box.size() * 0.5);
    // In halves of the box: for a size of 2 × 1 × 0.5 and a hit 1, 0.2 and 0.1 from the center,
    // `out` is 1, 0.4 and 0.4, so the face is the one towards +X.
    int axis = 0;
    for (const int other : {1, 2})
      if (std::abs(out[other]) > std::abs(out[axis])) axis = other;
    Vec3 normal(0.0);
    normal[axis] = sign(out[axis]);

    const Transform stands = part.node->relative_to(space.model()->body());
    const Dict record = space.design().array(part.collection)[part.index].dict();
    nearest = {.point = stands * entry,
               .normal = stands.normal(normal),
               .host = record.has("turret_id") ? int(record.whole("turret_id")) : mount_host(record),
               .gun = part.collection == "guns" ? id_of(record) : 0};
    // Has to come after `entry`, which still needs the old reach. From 10 m a share of 0.4 leaves
    // 4 m, within which the next part must be hit.
    reach *= *share;
  }
  return nearest;
}

Obstacles decoration_obstacles(const WorkshopSpace& space) {
  Obstacles obstacles;
  if (!space.model()) return obstacles;
  const VehicleBody& body = space.model()->body();
  // Nodes that are missing or show nothing with a volume add no box. The others are brought from
  // their own space into that of the vehicle.
  const auto add = [&](std::vector<Box>& boxes, const Node3D* node) {
    const Box box = node ? seen_bounds(*node) : Box();
    if (box.has_volume()) boxes.push_back(transformed(box, node->relative_to(body)));
  };
  for (const ScenePick& part : pickable_parts(space))
    if (part.collection == "accessories" || part.collection == "optics" || part.collection == "hatches" ||
        part.collection == "guns")
      add(obstacles.occupied, part.node.get());
  for (const Handle<Node3D>& node : space.model()->add_on.nodes) add(obstacles.occupied, node.get());
  // Turret armor goes into a list of its own, so that callers can treat it differently from fitted
  // parts.
  for (const TurretFrame& turret : body.turrets()) add(obstacles.turrets, armor_skin(body, turret.id));
  return obstacles;
}

}  // namespace tess
