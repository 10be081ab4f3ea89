#include "vehicle/model/running/road_gear.hpp"

#include "shapes/geometry.hpp"
#include "vehicle/model/running/road_wheel_art.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

// Stretches a link between two points of the hull.
void place_link(Drawable& link, const Vec3& base, const Vec3& end, double thickness) {
  const Vec3 way = end - base;
  const double reach = std::max(0.001, length(way));
  const Vec3 up = std::abs(way.y) / reach > 0.95 ? RIGHT : UP;
  link.set_pose({facing(way, up) * scaled({thickness, thickness, reach}).basis, base});
}

double side_sign(int side) {
  return side == 0 ? -1 : 1;
}

}  // namespace

RoadGear::RoadGear(const Dict& design) : Node3D("WheeledRunningGear") {
  for (const Value& entry : design.dict("road").array("axles")) {
    const Dict axle = entry.dict();
    Node3D& node = add<Node3D>("Axle" + std::to_string(axle.whole("id")));
    Pair pair{.rack_middle = {0, axle.real("y") - 0.093, axle.real("z") - 0.11},
              .rack_reach = {std::max(0.15, axle.real("gauge") / 2 - 0.33), 0, 0}};
    const auto link = [&](std::string_view name) {
      return &node.add<MeshNode>(name, RoadWheelArt::link(RoadWheelArt::BEAM),
                                 Geometry::material(hex_color("3f4541"), 0.3, 0.7));
    };
    if (axle.whole("susp") == RoadLayout::BEAM) pair.beam = link("LiveAxle");
    if (axle.whole("steer") > 0) pair.rack = link("SteeringRack");
    for (const int side : {0, 1}) add_side(node, pair, axle, side);
    pairs_.push_back(std::move(pair));
  }
  for (Station& station : stations)
    pose_wheel(station, RoadLayout::center(station.axle, station.side), 0, 0, 1, 1);
  pose_axles();
}

void RoadGear::add_side(Node3D& parent, Pair& pair, const Dict& axle, int side) {
  using namespace RoadWheelArt;
  Station station{.axle = axle,
                  .wheel = axle.array("wheels").dict(side),
                  .side = side,
                  .suspension = RoadLayout::SuspensionType(axle["susp"].whole(0, 0, RoadLayout::HYDRAULIC)),
                  .steers = axle.whole("steer") != 0};
  const Dict& wheel = station.wheel;
  const double radius = wheel.real("radius"), width = wheel.real("width"), hub = wheel.real("hub"),
               sign = side_sign(side);
  station.inboard = width / 2 + 0.018;
  station.pivot = &parent.add<Node3D>(side == 0 ? "Left" : "Right");
  pair.pivots[side] = station.pivot;
  station.tire = &station.pivot->add<Node3D>("TireSection");
  Node3D& rubber = station.tire->add<Node3D>("RubberRotation");
  Node3D& turning = station.pivot->add<Node3D>("HubRotation");
  station.spinning = {&rubber, &turning};

  const RoadWheelArt::Tire& tire = RoadWheelArt::tire(int(wheel.whole("tire")));
  const Vec3 stretch{width / TIRE_WIDTH, radius / TIRE_RADIUS, radius / TIRE_RADIUS};
  for (const bool tread : {false, true}) {
    MaterialRef paint = Material::make(Effect::named("vehicle/model/running/road_rubber"));
    paint->set("rubber_tint", hex_color(wheel.text("rubber", "21211f")));
    paint->set("bead_radius", hub * TIRE_RADIUS);
    paint->set("tread_face", tread);
    MeshNode& part =
        rubber.add<MeshNode>(tread ? "Tread" : "Sidewall", tread ? tire.tread : tire.wall, paint);
    part.set_scale(stretch);
    station.rubber.push_back(&part);
  }
  const RoadWheelArt::Rim& rim = RoadWheelArt::rim(int(wheel.whole("rim")));
  const Vec3 size{sign * width / RIM_WIDTH, radius * hub / RIM_RADIUS, radius * hub / RIM_RADIUS};
  station.rim = &turning.add<MeshNode>(
      "Rim", rim.painted, Geometry::material(hex_color(wheel.text("color", "777d63")), 0.42, 0.72));
  MeshNode& bare = turning.add<MeshNode>("Hub", rim.bare, Geometry::material(hex_color("5b5d55"), 0.5, 0.55));
  for (MeshNode* part : {station.rim, &bare}) part->set_scale(size);

  station.mount = RoadLayout::anchor(axle, side) - Vec3(sign * (width / 2 + 0.3), 0, 0);
  auto link = [&](std::string_view name, Link kind) {
    station.links.push_back(&parent.add<MeshNode>(name, RoadWheelArt::link(kind),
                                                  Geometry::material(hex_color("454b46"), 0.34, 0.66)));
  };
  link("SpringDamper", HYDRAULIC);
  if (station.suspension == RoadLayout::WISHBONE) {
    link("UpperArm", WISHBONE);
    link("LowerArm", WISHBONE);
  } else if (station.suspension == RoadLayout::HYDRAULIC) {
    link("TrailingArm", BEAM);
  }
  if (station.steers) link("TieRod", BEAM);
  station.spring = &parent.add<Node3D>("SuspensionDamage");
  station.joint = &parent.add<Node3D>("JointDamage");
  stations.push_back(std::move(station));
}

void RoadGear::pose_wheel(Station& station, const Vec3& center, double steer, double spin, double casing,
                          double hub) {
  const double sign = side_sign(station.side);
  const Basis turned = rotation(UP, -steer);
  station.pivot->set_pose({turned * rotation(BACK, std::sin(spin) * (1 - hub) * 0.061), center});
  for (Node3D* part : station.spinning) part->set_tilt(degrees(spin));
  if (casing < 1 || station.casing < 1) {
    station.casing = casing;
    const Vec2 down{-std::cos(spin), std::sin(spin)};  // as the turning tyre sees it
    for (MeshNode* part : station.rubber)
      part->material->set("ground", down * (casing * RoadWheelArt::TIRE_RADIUS));
  }

  const Vec3 hinge = station.mount, knuckle = center + turned * Vec3(-sign * station.inboard, 0, 0),
             shock = lerp(knuckle, hinge, 0.27), top = hinge + UP * 0.14;
  place_link(*station.links[0], top, shock, 0.74);
  station.spring->set_position((top + shock) / 2.0);
  station.joint->set_position(lerp(knuckle, hinge, 0.26));
  if (station.suspension == RoadLayout::WISHBONE) {
    place_link(*station.links[1], knuckle + UP * 0.07, hinge - UP * 0.1, 0.75);
    place_link(*station.links[2], knuckle - UP * 0.1, hinge - UP * 0.19, 0.92);
  } else if (station.suspension == RoadLayout::HYDRAULIC) {
    place_link(*station.links[1], hinge + Vec3(0, -0.07, 0.21), knuckle, 0.55);
  }
  if (station.steers)
    place_link(*station.links.back(), hinge + Vec3(0, -0.093, -0.11), knuckle + turned * Vec3(0, 0, -0.12),
               0.28);
}

void RoadGear::pose_axles() {
  for (Pair& pair : pairs_) {
    if (pair.beam) {
      const Vec3 left = pair.pivots[0]->position(), right = pair.pivots[1]->position(),
                 inset = normalized(right - left) * 0.15;
      place_link(*pair.beam, left + inset, right - inset, 1);
    }
    if (pair.rack)
      place_link(*pair.rack, pair.rack_middle - pair.rack_reach, pair.rack_middle + pair.rack_reach, 0.27);
  }
}

void RoadGear::wear(Station& station, double dirt, double water) {
  if (std::abs(station.dirt - dirt) + std::abs(station.water - water) < 0.055) return;
  station.dirt = dirt;
  station.water = water;
  for (MeshNode* part : station.rubber) {
    part->material->set("dirt", dirt);
    part->material->set("water", water);
  }
}

}  // namespace tess
