// Where everything stands. How it runs is in running_belt.cpp.

#include "vehicle/model/running/running_side.hpp"

#include <map>
#include <tuple>

#include "engine/core/cache.hpp"
#include "engine/core/run_facts.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/running/wheels.hpp"

namespace tess {

using TrackWheels::Role;

namespace {

// TORSION_BAR has no branch of its own in add_suspension: it gets arms but no springs.
enum SuspensionKind { TORSION_BAR, SPRING_BOGIE, LEAF_SPRING };  // values of `layout_type`

struct WheelPaints {
  MaterialRef dark = Geometry::material(hex_color("333730"), 0.14);
  MaterialRef steel = Geometry::material(hex_color("787762"), 0.22);
};

// Cylinders lie with their axis along x.
MeshNode& disc(Node& parent, std::string_view name, double radius, double width, const Vec3& at,
               const MaterialRef& paint, int sides) {
  MeshNode& node = Geometry::cylinder(parent, name, radius, width, at, paint, sides);
  node.set_angles({0, 0, 90});
  return node;
}

// All parts of a plain wheel as one mesh, shared by all that are alike.
MeshRef merged_wheel(double radius, double width, double handed, bool teeth, int style) {
  // The key holds every argument that shapes the wheel; a new one in build_wheel must join it, or
  // different wheels would share a mesh.
  static Cache<std::tuple<double, double, double, bool, int>, MeshRef> known(96);
  return known.get({radius, width, handed, teeth, style}, [&] {
    Node3D workbench;
    // Built at the origin on a node that lives only for this call, so the parts' poses are those
    // within the wheel. The cast below needs every child to be a MeshNode, as build_wheel makes
    // them.
    Node3D& wheel = RunningSide::build_wheel(workbench, "Wheel", {}, radius, width, handed, teeth, style);
    Geometry::Batches parts;
    for (Node* part : wheel.children()) {
      const auto& mesh = static_cast<const MeshNode&>(*part);
      parts.add(*mesh.mesh, mesh.pose(), mesh.material);
    }
    return parts.mesh();
  });
}

}  // namespace

Node3D& RunningSide::build_wheel(Node& parent, std::string_view name, const Vec3& center, double radius,
                                 double width, double handed, bool teeth, int style) {
  const WheelPaints paints;
  Node3D& wheel = parent.add<Node3D>(name);
  wheel.set_position(center);
  // On the outer side, just within the rim: at width 0.3 the face's centre is 0.141 out and its
  // surface 0.166, past the drum's 0.15.
  const double face = handed * width * 0.47;
  const auto turns = [](MeshNode& part) { part.marks().set(ArtMarks::TURNS, true); };
  const auto around = [&](std::string_view title, int count, const Vec3& size, double x, double out) {
    std::vector<MeshNode*> parts;
    for (int i = 0; i < count; ++i) {
      const double angle = 360.0 * i / count;
      // The same angle turns the place and the box, so each box points outwards; 15 teeth stand
      // 24° apart.
      const Basis turn = rotation(RIGHT, radians(angle));
      parts.push_back(&Geometry::box(wheel, title, size, turn * Vec3(x, out, 0), paints.steel));
      parts.back()->set_angles({angle, 0, 0});
    }
    return parts;
  };
  if (style == 2) {
    // Each disc reaches from 0.05 to 0.49 of the width, which leaves a gap of a tenth between the
    // two.
    for (const double at : {-0.27, 0.27})
      disc(wheel, "Twin road-wheel rim", radius, width * 0.44, {at * width, 0, 0}, paints.dark, 22);
    turns(disc(wheel, "Twin wheel hub", 0.38 * radius, width, {}, paints.steel, 14));
  } else {
    // The drum shrinks for teeth: they reach from 0.845 to 1.015 of the radius, so their feet sink
    // into it and their tips stand out.
    disc(wheel, "Wheel drum", teeth ? 0.9 * radius : radius, width, {}, paints.dark, 22);
  }
  if (style == 1)
    for (MeshNode* spoke :
         around("Wheel spoke", 6, {0.048, 0.64 * radius, 0.15 * radius}, face, 0.48 * radius))
      turns(*spoke);
  else
    turns(disc(wheel, "Wheel face", 0.77 * radius, 0.05, {face, 0, 0}, paints.steel, 22));
  disc(wheel, "Hub", 0.29 * radius, 0.068, {face + handed * 0.035, 0, 0}, paints.dark, 12);
  if (teeth) around("Sprocket tooth", 15, {0.92 * width, 0.17 * radius, 0.16 * radius}, 0, 0.93 * radius);
  return wheel;
}

// A model named by the record comes first; failing that, battle takes the merged mesh and other
// uses get separate parts. In battle a wheel is thus a single mesh, which build_batches can join
// with its equals.
Node3D& RunningSide::add_wheel(std::string_view name, const Vec3& center, double radius, double width,
                               bool teeth, int style, const Dict& record) {
  const MeshRef art = TrackWheelArt::mesh_for(record);
  if (!art && !battle_) return build_wheel(*this, name, center, radius, width, handed_, teeth, style);
  Node3D& pivot = add<Node3D>(name);
  pivot.set_position(center);
  MeshNode& assembly =
      pivot.add<MeshNode>("Wheel assembly", art ? art : merged_wheel(radius, width, handed_, teeth, style));
  assembly.marks().set(ArtMarks::WHEEL, true);
  if (art) {
    // Art counts as having radius 1 and width 1 along x. A merged wheel is made at full size with
    // its face on the proper side, so it is neither scaled nor turned.
    assembly.set_scale({width, radius, radius});
    if (handed_ < 0) assembly.set_yaw(180);
  }
  return pivot;
}

// The order matters: arms are fitted to wheels that already stand, the belt is laid round road and
// fixed wheels together, and batches come last because they gather all of them.
RunningSide::RunningSide(const Dict& design, int side, bool battle)
    : Node3D(side == 0 ? "Left running gear" : "Right running gear"),
      side_(side),
      battle_(battle),
      handed_(side == 0 ? -1 : 1) {
  const bool phone = RunFacts::has("android");
  deferred_ = battle && phone;
  shows_dirt_ = !phone || Graphics::level(Graphics::TRACKS) >= Graphics::MEDIUM;

  const Dict running = design.dict("running");
  track_x = handed_ * running.real("offset");
  track_width = running.real("width");
  track_thickness = running.real("belt_thickness");
  track_style = int(running.whole("track_style"));
  arrangement_ = TrackWheels::arrangement(running, side);
  centered_belt_ = arrangement_ != TrackWheels::Arrangement::FOLLOW_WHEELS;

  std::vector<Vec3> centers;
  for (const Dict& wheel : records(design.array("wheels").array(side))) {
    const Vec3 center = Design::wheel_center(design, side, wheel);
    // One wheel more than 1 mm aside is enough to make the belt follow the wheels' x.
    lateral_tuned_ |= !centered_belt_ && std::abs(center.x - track_x) > 0.001;
    const int style = int(wheel.whole("style", running.whole("wheel_style")));
    const double radius = wheel.real("radius");
    wheels.push_back(&add_wheel("Road wheel", center, radius, TrackWheels::road_width(running, wheel), false,
                                style, wheel));
    // These lists share their index with `wheels`, so they must grow together.
    road_radii.push_back(radius);
    rest_y_.push_back(center.y);
    centers.push_back(center);
  }
  const Dict hull = design.dict("hull");
  // Keeps the mounts inside the hull: half a width of 1.5 less a recess of 0.4 gives a reach of
  // 1.045, which wins over a track_x of 1.3 less 0.08.
  const double reach = std::max(0.15, (hull.real("width") * 0.5 - hull.real("recess")) * 0.95);
  const double mount_x = handed_ * std::min(std::abs(track_x) - 0.08, reach);
  if (design.array("suspension").flag(side)) {
    const double body_y = Design::suspension_height(design);
    Geometry::box(*this, "Suspension rail", {0.13, 0.14, hull.real("length") * 0.82}, {mount_x, body_y, 0},
                  Geometry::material(hex_color("514f42"), 0.22));
    // Only x and y are final here; add_suspension gives each arm its z.
    arm_origins_.assign(centers.size(), {mount_x, body_y, 0});
    add_suspension(design, centers);
  }
  fit_arms();
  if (TrackWheels::has_belt(design, side)) {
    add_fixed(design, mount_x);
    build_belt(design);
  }
  if (battle_) build_batches();
}

void RunningSide::add_suspension(const Dict& design, std::span<const Vec3> centers) {
  const auto kind = SuspensionKind(design.dict("running").whole("layout_type"));
  const MaterialRef springs = Geometry::material(hex_color("8c8363"), 0.24);
  const MaterialRef bars = Geometry::material(hex_color("64624f"), 0.24);
  const int count = int(centers.size());
  std::vector<int> order(count);
  for (int i = 0; i < count; ++i) order[i] = i;
  // Makes neighbours in `order` neighbours along the side, however the design lists them: `place`
  // counts along z, `i` is the wheel's index.
  std::ranges::stable_sort(order, {},
                           [&](int i) { return design.array("wheels").array(side_).dict(i).real("z"); });

  const auto spring_at = [&](double drop, double z) {
    // Takes x and y from the mount, then goes 0.095 m further out. It reads the first arm's
    // origin, so at least one wheel must exist.
    return arm_origins_[0] * Vec3(1, 1, 0) + Vec3(handed_ * 0.095, drop, z);
  };
  for (int place = 0; place < count; ++place) {
    const int i = order[place];
    double z = centers[i].z + 0.19;
    if (kind == SPRING_BOGIE) {
      // Flipping the lowest bit pairs places 0 and 1, 2 and 3, and so on. Wheels at z 1.0 and 1.8
      // share an origin at 1.4 and one spring, made at the even place; the last of an odd number
      // is its own peer.
      const int partner = place ^ 1, peer = partner < count ? order[partner] : i;
      if (peer != i) z = (centers[i].z + centers[peer].z) / 2;
      if (place % 2 == 0) {
        const Vec3 at = spring_at(-0.03, z);
        springs_.push_back(
            {&Geometry::cylinder(*this, "Bogie spring", 0.083, 0.24, at, springs, 10), at, i, peer, true});
      }
    } else if (kind == LEAF_SPRING) {
      // The leaves get shorter downwards: 0.49, 0.39 and 0.29 m.
      for (int leaf = 0; leaf < 3; ++leaf) {
        const Vec3 at = spring_at(-0.031 * leaf, z);
        springs_.push_back(
            {&Geometry::box(*this, "Leaf spring", {0.13, 0.026, 0.49 - 0.1 * leaf}, at, springs), at, i, i,
             false});
      }
    }
    arm_origins_[i].z = z;
  }
  // Made in the order of `wheels`, not of `order`, since fit_arms matches the two by index. It
  // also gives these unit boxes their size.
  for (int i = 0; i < count; ++i)
    arms.push_back(&Geometry::box(*this, "Suspension swing arm", Vec3(1.0), {}, bars));
}

void RunningSide::add_fixed(const Dict& design, double mount_x) {
  const MaterialRef paint = Geometry::material(hex_color("514f42"), 0.2);
  for (const RunningLayout::EndSupport& end : RunningLayout::fixed_layout(design, side_)) {
    Node3D& pivot = add_wheel(end.name, end.point, end.radius, end.width, end.drive(), 0, end.record);
    fixed.push_back({&pivot, end.radius, end.role, end.slot});
    // Has to be settled before build_belt, whose first drawing of the links reads it.
    lateral_tuned_ |= !centered_belt_ && std::abs(end.point.x - track_x) > 0.001;
    if (end.role == Role::ROLLER) continue;
    const Vec3 middle{(mount_x + end.point.x) / 2, end.point.y, end.point.z};
    MeshNode& axle = disc(*this, "End wheel axle", 0.105, std::abs(end.point.x - mount_x), middle, paint, 10);
    if (end.drive()) drive_axle = &axle;
  }
}

void RunningSide::fit_arms() {
  bool moved = false;
  // Infinity marks an arm not yet placed, so the first call fits them all; later ones skip wheels
  // that have not moved.
  arm_positions_.resize(arms.size(), Vec3(INF));
  for (std::size_t i = 0; i < arms.size(); ++i) {
    const Vec3 wheel = wheels[i]->position();
    if (finite(arm_positions_[i]) && about_equal(arm_positions_[i], wheel)) continue;
    arm_positions_[i] = wheel;
    moved = true;
    const Vec3 span = wheel - arm_origins_[i];
    const double long_way = length(span);
    // Too short to have a direction: dividing by its length would spoil the pose.
    if (long_way < 0.001) continue;
    const Vec3 along = span / long_way, across = normalized(cross(along, BACK)), deep = cross(across, along);
    // Stretches the unit box so that its y runs from mount to wheel, 0.12 by 0.14 m thick, with
    // its centre halfway.
    arms[i]->set_pose({Basis(across * 0.12, along * long_way, deep * 0.14), (wheel + arm_origins_[i]) * 0.5});
  }
  if (!moved) return;
  for (const Spring& spring : springs_) {
    const auto risen = [&](int wheel) { return wheels[wheel]->position().y - rest_y_[wheel]; };
    // A wheel that is its own peer simply counts by its own rise. Rises of 0.1 and 0 give 0.05:
    // the spring goes up 0.021 m, and a coil shrinks to 0.88 of its height.
    const double movement = (risen(spring.wheel) + risen(spring.peer)) / 2;
    spring.mesh->set_position(spring.rest + UP * (movement * 0.42));
    if (spring.coil)
      spring.mesh->set_scale({1, clamp(1 - movement * 2.4, 0.48, 1.45), 1});
    else
      spring.mesh->set_tilt(degrees(clamp(movement * 1.8, -0.4, 0.4)));
  }
}

}  // namespace tess
