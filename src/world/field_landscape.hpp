#pragma once

// Open country: what every battle map is built on, and the surroundings of the
// proving ground.
//
// A map derives from it and overrides
//   entered()        to build itself; a bare landscape makes the proving ground's surroundings,
//   meadow_color()   when its ground is not in the colours of the proving ground.
// It builds with the functions below, by hand or in steps spread over frames:
//
//   Geometry::paint_world(*this, false);
//   light_field(*this);
//   make_field();                       // or a body of its own, see terrain.hpp
//   build_range_surroundings();         // or add_clouds(), add_trees(), add_batch()

#include <map>
#include <optional>
#include <unordered_map>

#include "engine/core/random.hpp"
#include "engine/physics/body.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/instance_set.hpp"
#include "engine/render/light_nodes.hpp"
#include "world/conditions.hpp"
#include "world/plants.hpp"
#include "world/surface_plan.hpp"

namespace tess {

inline constexpr Angles AFTERNOON_SUN{-37, 129, 0};

// Gives the sky, the air and the sun of an afternoon to a map that has an
// EnvironmentNode and a SunNode among its children.
void light_field(Node& map);

class Landscape : public Node3D {
 public:
  Landscape();
  explicit Landscape(std::string_view name);

  // Presses down the grass under a track or a wheel: a rectangle around `at`, for good.
  // Does nothing at the lower two levels of grass.
  void flatten_grass(const Vec3& at, const Vec3& forward, double width, double length);

  // Leaves, trunks and posts between the camera and this place give way; with none, only those
  // right before the eye.
  void keep_in_sight(const std::optional<Vec3>& place);
  // The same paint for posts, lamps and bare trunks, so that they do so.
  MaterialRef on_post(const MaterialRef& paint);
  // The light of one, which shines in the dark. `height`: its own above the ground, m.
  void add_street_lamp(const Vec3& at, double height);

  // What answers to the weather, beside sky, air and sun. Maps add what they make
  // themselves; batches of plants are entered on their own.
  struct Weathered {
    std::vector<MaterialRef> grounds;  // have the input `wetness`
    std::vector<MaterialRef> plants;   // have `wind_direction` and `weather_bend`, or only `watched`
    MaterialRef clouds;                // null at the lowest level
    std::vector<LampNode*> lamps;      // shine in the dark
  };
  const Weathered& weathered() const { return weathered_; }
  // For maps on which the weather changes more than that.
  virtual void set_weather_wetness(double) {}  // 0 dry … 1
  virtual void set_time_of_day(TimeOfDay) {}
  virtual double smoke() const { return 0; }  // covers so much of the sky on clear days too: 0 … 1

 protected:
  // ---- Building

  StaticBody& make_field();  // the ground of the proving ground, see proving_field.hpp
  void build_range_surroundings();
  void add_clouds();
  void add_ground_material(const MaterialRef& material);  // for the weather

  // Trees that are near to the camera get their full form.
  void add_trees(std::string_view label, const MeshRef& near, const MeshRef& distant,
                 const Plants::Placements& placements, double near_range);
  struct Showing {
    bool shadows = false;
    double begin = 0, end = 0;  // m from the camera; end 0: no limit
    double fading = 4;          // m over which it comes and goes there
  };
  // One mesh in many places; `paint` replaces its own materials. What wears a
  // meadow material takes the colour of the ground below, and can be pressed down.
  BatchNode& add_batch(std::string_view label, const MeshRef& mesh, const Plants::Placements& placements,
                       const MaterialRef& paint, const Showing& showing);
  static MaterialRef meadow_material(double view_distance, double wind_strength,
                                     const Color& ground_tint = {1, 1, 1});

  virtual Color meadow_color(const Vec2& point) const;  // as the ground looks there, without its grain

  const bool mobile_;  // a phone or tablet
  const int grass_;    // level of detail 0 … 3

 private:
  struct Tuft {
    Vec3 root;
    InstanceSetRef batch;
    int index = 0;
  };

  void entered() override;
  void plant_woods(Random& random);
  void plant_meadow(Random& random);

  Weathered weathered_;
  std::map<MaterialRef, MaterialRef> posts_;             // by what they wear elsewhere
  MaterialRef field_ground_;                             // of the proving ground, once it is made
  std::optional<SurfacePlan> field_plan_;                // what it shows
  std::unordered_map<Cell, std::vector<Tuft>> upright_;  // grass that can be pressed down, by square metre
};

}  // namespace tess
