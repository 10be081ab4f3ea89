#pragma once

// What every battle map offers to those who fight on it: bounds, starts, an objective,
// roads, and a build in numbered steps that a loading screen can spread over frames.
//
// Points of the map are (x, z), metres. "No point" is NOWHERE.

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "engine/physics/trigger.hpp"
#include "engine/system/loader.hpp"
#include "engine/ui/text_node.hpp"
#include "ground/crushable.hpp"
#include "world/field_landscape.hpp"

namespace tess {

inline const Vec3 NOWHERE{INF};

// A vehicle as far as roads care.
struct Traveller {
  double width = 0;        // m
  double turn_radius = 0;  // m; 0 turns on the spot
  double road_grip = 1, field_grip = 1;
};

// Roads between points on the ground. Of equally near points the first counts.
class RoadGraph {
 public:
  int add_point(const Vec3& at);                                // its number
  void connect(int a, int b, double width, bool dirt = false);  // both ways

  const Vec3& at(int point) const { return points_[point].at; }
  int nearest(const Vec3& to) const;  // −1 when there are no points

  // A way for the traveller from the point nearest `start` to `destination`, clear of
  // `blocked`; empty when every way is too narrow.
  std::vector<Vec3> route(const Vec3& start, const Vec3& destination, const Traveller& who,
                          const Vec3& blocked = NOWHERE) const;

 private:
  struct Road {
    int to = 0;
    double width = 0;
    bool dirt = false;
  };
  struct Point {
    Vec3 at;
    std::vector<Road> roads;
  };
  double cost(const Point& from, const Road& road, const Vec3* before, const Traveller& who,
              const Vec3& blocked) const;

  std::vector<Point> points_;
};

class Battlefield : public Landscape {
 public:
  // ---- Set by the map when it is made
  std::string map_title;
  Rect bounds;
  std::string minimap_picture, open_minimap;  // files; the second where nothing is to be captured
  int build_steps = 0;
  int weather_count = 3;           // kinds of weather it offers, from the first on
  std::vector<Handle<Body>> soil;  // the bare ground, without anything that stands on it

  // ---- Set by its owner before it comes into the tree
  bool staged_build = false;  // the owner takes the build steps itself, each once and in order
  bool objective_enabled = true;

  virtual void build_step(int step) = 0;

  // Parked cars, in the same order for everybody who builds this map.
  std::vector<Handle<Crushable>> crushables;
  Signal<int> crushed;  // its place among them

  Handle<Trigger> objective;          // notices vehicles in the zone; none until it is built
  Handle<TextNode> objective_marker;  // the letter above it
  double objective_radius() const { return objective_radius_; }

  // ---- Places
  virtual Transform spawn_pose(int team, int slot) const = 0;  // 0 … 2, on the ground, facing into the map
  virtual Vec3 support_point(int team) const = 0;              // to gather behind the line
  virtual double elevation(const Vec2& point) const;
  Vec3 on_ground(const Vec2& point) const { return {point.x, elevation(point), point.y}; }

  // Where player 0 … 3 of a free-for-all starts, that far in from the corner.
  virtual Transform corner_pose(int player, const Vec2& inset) const;
  // Rounds that such a player drives around the middle, a quarter turn with each step.
  virtual Vec3 patrol_point(int player, int step) const;

  // Points to drive to in turn; empty when there is no way.
  virtual std::vector<Vec3> road_route(const Vec3& start, const Vec3& destination, const Traveller& who,
                                       const Vec3& blocked = NOWHERE) const = 0;

 protected:
  void build_objective(const Vec2& center, double radius);
  Crushable& add_crushable(Node& parent, const Transform& pose, const Vec3& size, SurfaceKind surface);
  void build_border(double inset = 0);  // around its bounds, or so many m inside

 private:
  void entered() override;
  double objective_radius_ = 0;
};

// What the loader gives for a map's path: makes the map on the main thread.
struct MapScene : Resource {
  std::function<std::unique_ptr<Battlefield>()> make;
};

}  // namespace tess
