#include "battle/crews/route.hpp"

#include <algorithm>
#include <cmath>

#include "battle/crews/drivetrain.hpp"
#include "battle/crews/level.hpp"

namespace tess {

namespace {

constexpr double NEAR = 60;                        // m that need no road
constexpr double SAME_GOAL = 5, BESIDE_GOAL = 25;  // m that a goal may move and the way stay, but for its end
constexpr double ASTRAY = 4;                       // m off its way: it needs another
constexpr double NEXT_PLAN[]{0.81, 1.38};          // s until it may think again
constexpr double ROUNDABOUT = 1.6, SHORTER = 0.85;  // times the straight way, the way by road: worth another
constexpr double CORNER = 3;  // m to a corner that tracks pass at least; on wheels a share of `near`
constexpr double WHEEL_CORNER = 0.6;

// What has stopped it
constexpr double SAME_OBSTACLE = 4;      // m
constexpr double MEMORY = 25;            // s
constexpr int AGAIN = 3, HEAVIEST = 9;   // times the weight, each time it is stopped there; at most
constexpr double FELT = 9;               // m ahead
constexpr double SLOW = 8, AHEAD = 0.4;  // km/h and rad: who turns or drives on sees later what stands there

}  // namespace

Route::Places Route::hindrances(double now) const {
  Places places;
  for (const Obstacle& obstacle : obstacles_)
    if (obstacle.until > now) places.insert(places.end(), std::size_t(obstacle.weight), obstacle.at);
  if (my_.others) std::ranges::copy(my_.others(), std::back_inserter(places));
  return places;
}

// Whether it can go there in a straight line.
bool Route::clear_to(const Vec3& there) const {
  const Vec3 here = my_.tank.world_position();
  return my_.ground.straight(here, there) && !OpenGround::passed(here, there, hindrances_);
}

// It keeps to its route as long as that leads to the goal and it hasn't been pushed off it. Of two
// ways that are equally long, each new plan might take the other, and it would turn to and fro.
bool Route::on_course(const Vec3& goal) const {
  if (corners.empty() || distance(goal, goal_) > SAME_GOAL) return false;
  const Vec3 here = my_.tank.world_position(), &corner = corners[next];
  return flat_distance(nearest_on_segment(here, leg_start_, corner), here) < ASTRAY ||
         my_.ground.straight(here, corner);
}

void Route::plan(const Vec3& goal, double now) {
  const bool due = now >= next_plan;
  if (due && !corners.empty() && distance(goal, goal_) > SAME_GOAL) bend(goal);
  if (on_course(goal) && !(due && surprised(now))) {
    corners.back() = goal;
    return;
  }
  if (!due && !corners.empty()) return;
  hindrances_ = hindrances(now);
  const auto block = std::ranges::find_if(obstacles_, [&](const Obstacle& old) { return old.until > now; });
  roadblock_ = block == obstacles_.end() ? NOWHERE : block->at;
  if (distance(my_.tank.world_position(), goal) < NEAR && clear_to(goal))
    corners = {goal};
  else if (due)
    corners = find(goal);
  else
    return;
  if (due) next_plan = now + my_.chance.real(NEXT_PLAN[0], NEXT_PLAN[1]);
  goal_ = goal;
  next = 0;
  leg_start_ = my_.tank.world_position();
}

// The same way leads to a goal beside the old one, but for its end.
void Route::bend(const Vec3& goal) {
  if (on_last_leg() || distance(goal, goal_) > BESIDE_GOAL) return;
  const Vec3 corner = corners.end()[-2];
  const Places end =
      my_.ground.straight(corner, goal) ? Places{goal} : my_.ground.way(corner, goal, hindrances_);
  if (end.empty()) return;
  corners.pop_back();
  corners.insert(corners.end(), end.begin(), end.end());
  goal_ = goal;
}

// Near, or where no road leads, across open ground alone.
Route::Places Route::find(const Vec3& goal) const {
  const Vec3 here = my_.tank.world_position();
  if (distance(here, goal) < NEAR)
    if (Places way = my_.ground.way(here, goal, hindrances_); !way.empty()) return way;
  const Places way = find_by_road(goal);
  // A goal may lie behind a house, near the road and yet far from it.
  const double length = way_length(here, way);
  if (!way.empty() && length < ROUNDABOUT * flat_distance(here, goal)) return way;
  Places across = my_.ground.way(here, goal, hindrances_);
  const bool shorter = !across.empty() && way_length(here, across) < SHORTER * length;
  return way.empty() || shorter ? across : way;
}

// And across open ground to the road and round what stands on it.
Route::Places Route::find_by_road(const Vec3& goal) const {
  const Vec3 here = my_.tank.world_position();
  const std::optional<RoadReport>& road = my_.tank.report.road;
  const Traveller who{.width = my_.width,
                      .turn_radius = Drivetrain::turn_radius(my_.tank),
                      .road_grip = road ? road->road_grip : 1,
                      .field_grip = road ? road->field_grip : 1};
  Places turns = my_.map.road_route(here, goal, who, roadblock_);
  if (turns.empty()) return {};
  if (distance(turns.back(), goal) > 1) turns.push_back(goal);
  // The corner nearest to an end often lies behind it.
  const auto behind = [](const Vec3& end, const Vec3& nearest, const Vec3& next) {
    return flat_distance(end, next) <= flat_distance(nearest, next);
  };
  while (turns.size() > 1 && behind(here, turns[0], turns[1])) turns.erase(turns.begin());
  while (turns.size() > 2 && behind(goal, turns.end()[-2], turns.end()[-3])) turns.erase(turns.end() - 2);
  Places way;
  Vec3 from = here;
  for (const Vec3& turn : turns) {
    Places leg;
    if (!my_.ground.straight(from, turn)) leg = my_.ground.way(from, turn, hindrances_);
    if (leg.empty()) leg = {turn};
    way.insert(way.end(), leg.begin(), leg.end());
    from = turn;
  }
  return way;
}

void Route::follow(double near) {
  const Vehicle& tank = my_.tank;
  const double there = tank.road ? WHEEL_CORNER * near : CORNER;
  const Vec3 here = tank.world_position(), forward = -tank.world().basis[2];
  const double circle = tank.road ? tank.report.road->turn.radius : 0;  // wheels come no nearer inside it
  while (!on_last_leg()) {
    const Vec3& corner = corners[next];
    const double left = length(flat(corner - here)), angle = bearing(forward, corner - here);
    const Vec2 aside(std::abs(left * std::sin(angle)) - circle, left * std::cos(angle));
    const bool reachable = length(aside) >= circle;
    // Unless something stands between it and the next one.
    if ((left >= near && reachable) || (left > there && !clear_to(corners[next + 1]))) return;
    leg_start_ = here;
    ++next;
  }
}

// ---- What no survey knows

Route::Obstacle* Route::known_obstacle(const Vec3& at, double now) {
  const auto known = std::ranges::find_if(obstacles_, [&](const Obstacle& old) {
    return old.until > now && flat_distance(at, old.at) < SAME_OBSTACLE;
  });
  return known == obstacles_.end() ? nullptr : &*known;
}

// What stops it again and again is worth a long way round: a street may be full of wrecks.
void Route::remember_obstacle(const Vec3& at, double now) {
  if (Obstacle* known = known_obstacle(at, now)) {
    known->until = now + 2 * MEMORY;
    known->weight = std::min(HEAVIEST, AGAIN * known->weight);
    return;
  }
  obstacles_[next_obstacle_] = {at, now + MEMORY};
  next_obstacle_ = (next_obstacle_ + 1) % obstacles_.size();
}

Vec3 Route::unknown_ahead() const {
  const double gap = my_.feelers.ahead;
  const Vec3 place = my_.tank.world_position() - level(my_.tank.world().basis[2]) * (std::min(gap, FELT) + 1);
  return gap < FELT && my_.ground.open(place) ? place : NOWHERE;
}

// Whether something stands on its next leg that the plan didn't know.
bool Route::surprised(double now) {
  const Vehicle& tank = my_.tank;
  const Vec3 place = unknown_ahead(), way = corners[next] - tank.world_position();
  if (!known(place) || my_.feelers.ahead > length(flat(way)) || std::abs(tank.speed_kph) > SLOW ||
      std::abs(bearing(-tank.world().basis[2], way)) > AHEAD || known_obstacle(place, now))
    return false;
  remember_obstacle(place, now);
  return true;
}

}  // namespace tess
