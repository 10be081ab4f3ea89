#pragma once

// What shells strike: the kinds of surface, the layers that rays ask for, and the
// marks that tell of every body what it is made of.
//
//   auto& wall = map.add<StaticBody>("Wall");
//   surface_marks(wall).surface = SurfaceKind::TIMBER;
//   auto struck = Surfaces::at(*hit.body, hit.point, hit.normal);

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/core/color.hpp"
#include "engine/core/geometry.hpp"
#include "engine/physics/body.hpp"
#include "engine/scene/marks.hpp"

namespace tess {

enum class TravelGround : std::uint8_t;  // see ground.hpp

// These numbers are stored and sent.
enum class SurfaceKind : std::uint8_t { SOIL, SAND, GRASS, ROAD, MASONRY, TIMBER, METAL, WATER };

// Bodies stand on one of these layers.
namespace Layers {
inline constexpr std::uint32_t SUPPORT = 1;  // ground and scenery that vehicles stand on and run into
inline constexpr std::uint32_t VEHICLE = 2;  // vehicles; their own mask is SUPPORT
// Stops shots and views, but no vehicle: rails, crates, cornices.
inline constexpr std::uint32_t SCENE_ONLY = 4;
// Around a map, seen by nobody: it stops vehicles, and neither shells nor eyes.
inline constexpr std::uint32_t BORDER = 16;
// Roofs, and what juts out of walls: a camera that follows a vehicle stays outside, as it does with SUPPORT.
inline constexpr std::uint32_t CAMERA = 128;
// With SUPPORT, for things and trees that are no houses. Under the hull of a heavy vehicle LOW ones give way
// and its tracks roll over them; FRAIL ones do so for everybody who is wedged between them.
inline constexpr std::uint32_t LOW = 8, FRAIL = 32;
inline constexpr std::uint32_t CRUSHABLE = 64;  // with SUPPORT: heavy vehicles flatten it, see Crushable
constexpr std::uint32_t prop(double height) {   // m
  return height > 3 ? SUPPORT : height > 1 ? SUPPORT | FRAIL : SUPPORT | FRAIL | LOW;
}

// What rays ask for.
inline constexpr std::uint32_t SHOT = SUPPORT | SCENE_ONLY;  // shells and probes of the ground: no vehicle
inline constexpr std::uint32_t SIGHT = SHOT | VEHICLE;       // aiming and lines of sight
}  // namespace Layers

// What a body says about its surface. Several may be set; the first in this order
// counts. Points are (x, z) in the world.
struct SurfaceMarks {
  template <class Kind>
  struct Zone {
    Rect area;
    Kind kind;
  };

  // For shells. Without any, level ground is soil and steep faces are masonry.
  std::optional<double> armor;                           // mm of steel: metal, and shells have to pierce it
  std::function<SurfaceKind(const Vec2& point)> mapped;  // by a map's own plan
  std::vector<Zone<SurfaceKind>> zones;                  // the first that holds the point
  bool paved = false;                                    // a road, rolling as loud as concrete
  std::optional<SurfaceKind> surface;

  // For wheels and tracks. Without any, they go by what shells strike.
  std::optional<TravelGround> travel;
  std::function<TravelGround(const Vec2& point)> travel_mapped;
  std::vector<Zone<TravelGround>> travel_zones;  // not read when one of the two above is set
};

inline SurfaceMarks& surface_marks(Body& body) {
  return body.marks().record<SurfaceMarks>();
}

namespace Surfaces {

struct Profile {
  std::string_view label;  // as the player reads it
  Color dust, chip, mark;  // the cloud of a hit, its fragments, the stain that stays
  std::string_view sound;  // the cue of a hit
  int sparks = 0;
  double linger = 0;  // s that the cloud lives
};
const Profile& profile(SurfaceKind surface);

// What a body is made of where it was touched. Allocates nothing.
SurfaceKind at(const Body& body, const Vec3& point, const Vec3& normal);

}  // namespace Surfaces
}  // namespace tess
