/*
 * Finds ways along roads for vehicles of different width and agility, and builds what the maps
 * share: border, parked cars, objective, starts and patrol points. A route is a cheapest-first
 * search over the road points, priced by road, traveller and the bend from the point before. Once
 * in the tree, a battlefield takes its build steps in order by itself, unless its owner staged the
 * build. Places are set on the ground through `elevation`, which a map can override.
 */
#include "world/battlefield.hpp"

#include "ground/surfaces.hpp"
#include "world/objective.hpp"
#include "world/proving_field.hpp"

namespace tess {

// ---- Roads

int RoadGraph::add_point(const Vec3& at) {
  points_.push_back({at, {}});
  return int(points_.size()) - 1;
}

void RoadGraph::connect(int a, int b, double width, bool dirt) {
  points_[a].roads.push_back({b, width, dirt});
  points_[b].roads.push_back({a, width, dirt});
}

int RoadGraph::nearest(const Vec3& to) const {
  const auto found =
      std::ranges::min_element(points_, {}, [&](const Point& point) { return distance(point.at, to); });
  return found == points_.end() ? -1 : int(found - points_.begin());
}

double RoadGraph::cost(const Point& from, const Road& road, const Vec3* before, const Traveller& who,
                       const Vec3& blocked) const {
  const Vec3& to = at(road.to);
  // Tight roads count as longer: 3 m of vehicle on 4 m of road gives a ratio of 0.75 and 1.26
  // times the length. The cap at 0.85 limits this to about 1.3.
  double cost = distance(from.at, to) * (1 + 0.35 * clamp(who.width / road.width, 0, 0.85));
  if (who.turn_radius > 0) {  // who turns on the spot minds neither mud nor corners
    const double grip = road.dirt ? who.field_grip : who.road_grip;
    cost *= 1 + std::max(0.0, 0.98 - grip) * 0.55;
    if (before) {
      const double bend = angle_between(from.at - *before, to - from.at);
      const double room = std::max(0.8, road.width - who.width);
      // The bend in radians times the turn radius is the length of the arc, which costs more where
      // the road leaves less room than that radius. With radius 8, room 3 and a right angle: 12.6
      // × (1 + 5 × 0.17), about 23 m.
      cost += who.turn_radius * bend * (1 + std::max(0.0, who.turn_radius - room) * 0.17);
    }
  }
  // A surcharge and no ban: with no cheaper way round, the route still leads past the blocked
  // place.
  if (blocked != NOWHERE && distance(nearest_on_segment(blocked, from.at, to), blocked) < who.width + 3)
    cost += 180;
  return cost;
}

std::vector<Vec3> RoadGraph::route(const Vec3& start, const Vec3& destination, const Traveller& who,
                                   const Vec3& blocked) const {
  constexpr double CLEARANCE = 0.65;
  struct Reached {
    double cost = INF;
    int before = -1;
    bool open = false;
  };
  if (points_.empty()) return {};
  const int source = nearest(start), target = nearest(destination);
  std::vector<Reached> reached(points_.size());
  reached[source] = {.cost = 0, .open = true};
  std::vector<int> open{source};
  while (!open.empty()) {
    const auto next = std::ranges::min_element(open, {}, [&](int point) { return reached[point].cost; });
    const int current = *next;
    open.erase(next);
    if (current == target) break;
    reached[current].open = false;
    const int before = reached[current].before;
    for (const Road& road : points_[current].roads) {
      if (road.width < who.width + CLEARANCE) continue;
      const double total = reached[current].cost +
                           cost(points_[current], road, before < 0 ? nullptr : &at(before), who, blocked);
      Reached& there = reached[road.to];
      if (total >= there.cost) continue;
      // A point that was closed opens again when a cheaper way to it turns up; the flag keeps it
      // from standing in `open` twice.
      if (!there.open) open.push_back(road.to);
      there = {total, current, true};
    }
  }
  if (reached[target].cost == INF) return {};

  std::vector<Vec3> way;
  for (int point = target; point >= 0; point = reached[point].before) way.push_back(at(point));
  std::ranges::reverse(way);
  const Vec3 rest = destination - way.back();
  // The last road point serves as the end if the destination is within about 1.4 m of it, the
  // square root of 2.
  if (dot(rest, rest) > 2) way.push_back(destination);
  return way;
}

// ---- The field

void Battlefield::entered() {
  set_name(map_title);
  if (staged_build) return;
  for (int step = 0; step < build_steps; ++step) build_step(step);
}

double Battlefield::elevation(const Vec2& point) const {
  return ProvingField::height_at(point);
}

Transform Battlefield::corner_pose(int player, const Vec2& inset) const {
  // Players 0 and 1 share the low z edge, 2 and 3 the high one; even numbers take low x. In bounds
  // from −100 to 100, player 1 with inset 13 stands at (87, −87).
  const Vec2 corner{player % 2 == 0 ? bounds.low.x : bounds.high.x,
                    player < 2 ? bounds.low.y : bounds.high.y};
  const Vec2 point = corner + glm::sign(bounds.center() - corner) * inset;
  const Vec2 inwards = bounds.center() - point;
  return {facing({inwards.x, 0, inwards.y}), on_ground(point)};
}

Vec3 Battlefield::patrol_point(int player, int step) const {
  constexpr double ROUND = 35, MARGIN = 4;
  const Vec3 corner = corner_pose(player, Vec2(13)).origin;
  const Vec2 out = normalized(Vec2(corner.x, corner.z) - bounds.center());
  const double turn = step * PI / 2;
  const Vec2 turned{out.x * std::cos(turn) - out.y * std::sin(turn),
                    out.x * std::sin(turn) + out.y * std::cos(turn)};
  // Step 0 lies towards the player's own corner. On a map 50 m square, 35 m along the diagonal
  // would be 24.7 m on each axis, and is held to 21.
  return on_ground(bounds.grown(-MARGIN).clamped(bounds.center() + ROUND * turned));
}

// Four level fields that stand upright: along boxes, and from one to the next, vehicles would catch.
void Battlefield::build_border(double inset) {
  constexpr double LOW = -12, HIGH = 42;  // m
  auto& border = add<StaticBody>("Border");
  border.set_layer(Layers::BORDER);
  border.set_mask(Layers::VEHICLE | Layers::SUPPORT);  // and what flies off vehicles
  const Vec2 size = bounds.size() - 2 * inset;
  for (const Vec2& side : {Vec2(1, 0), Vec2(-1, 0), Vec2(0, 1), Vec2(0, -1)}) {
    const Vec2 foot = bounds.center() + side * size / 2.0;
    const Vec3 inwards(-side.x, 0, -side.y);
    const double length = std::abs(dot(Vec2(side.y, side.x), size));
    // The grid's second coordinate runs up the wall, since the basis turns the field's own up to
    // face inwards; four zero heights keep it flat.
    border.add_shape(Shape::field({.origin = Vec2(-length / 2, LOW),
                                   .spacing = Vec2(length, HIGH - LOW),
                                   .columns = 2,
                                   .rows = 2,
                                   .heights = std::vector<float>(4)}),
                     {Basis(cross(inwards, UP), inwards, UP), {foot.x, 0, foot.y}});
  }
}

Crushable& Battlefield::add_crushable(Node& parent, const Transform& pose, const Vec3& size,
                                      SurfaceKind surface) {
  Crushable& made = parent.add<Crushable>("Parked car", size, surface);
  made.set_pose(pose);
  // The number is taken before the car joins the list, so it is the place that the car is about to
  // get.
  made.flattened.connect(this, [this, number = int(crushables.size())] { crushed.emit(number); });
  crushables.emplace_back(&made);
  return made;
}

void Battlefield::build_objective(const Vec2& center, double radius) {
  if (!objective_enabled) return;
  Trigger& zone = add<Trigger>("ObjectiveA");
  zone.set_position(on_ground(center));
  zone.set_mask(Layers::VEHICLE);
  zone.add_shape(Shape::cylinder(radius, 5), at({0, 1, 0}));
  TextNode& letter = zone.add<TextNode>("Letter");
  letter.set_position({0, 5.3, 0});
  letter.style = {.text = OBJECTIVE_NAME,
                  .size = 72,
                  .outline = 12,
                  .pixel = 0.013,
                  .color = hex_color("efc788"),
                  .over_everything = true};
  objective = &zone;
  objective_marker = &letter;
  objective_radius_ = radius;
}

}  // namespace tess
