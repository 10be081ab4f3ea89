#include "vehicle/model/running/mudguard_art.hpp"

#include <algorithm>
#include <array>
#include <span>

#include "engine/core/polygon.hpp"
#include "kernels/track.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/running/running_layout.hpp"

namespace tess::MudguardArt {

namespace {

constexpr double GAP = 0.035;                 // m above the belt
constexpr double SHEET = 0.006, LIP = 0.045;  // m: how thick it is, how far its edge is bent down
constexpr double END = 0.5;                   // how much it still faces up where it ends

struct Station {
  Vec2 at, out;  // z and y
};

// Over the belt at rest, from the rear to the front.
std::vector<Station> stations(const Dict& design, int side, double above) {
  const Polygon around = convex_hull(RunningLayout::rest_route(design, side).points);
  const std::size_t count = around.size();
  if (count < 3) return {};
  const auto facing = [&](std::size_t i) {
    const Vec2 along = around[(i + 1) % count] - around[i % count];
    return normalized(Vec2(along.y, -along.x));
  };
  std::vector<Station> all(count);
  for (std::size_t i = 0; i < count; ++i) {
    const Vec2 out = normalized(facing(i + count - 1) + facing(i));
    all[i] = {around[i] + out * above, out};
  }
  const auto covers = [](const Station& one) { return one.out.y > END; };
  const auto low = std::ranges::find_if_not(all, covers);
  if (low == all.end()) return {};
  std::ranges::rotate(all, low);
  std::erase_if(all, [&](const Station& one) { return !covers(one); });
  return all;
}

bool has_long_skirt(const DesignContext& context, double hand) {
  return std::ranges::any_of(records(context.design, "armor"), [&](const Dict& plate) {
    return plate.has("external") && External::is_covered(plate) &&
           plate.dict("external").real("side") * hand > 0;
  });
}

std::vector<Station> every_third(std::span<const Station> way) {
  std::vector<Station> left;
  for (std::size_t i = 0; i < way.size(); ++i)
    if (i % 3 == 0 || i + 1 == way.size()) left.push_back(way[i]);
  return left;
}

// Its section goes from the hull outward, round the lip and back below; from afar without what is below.
void add_side(MeshSurface& sheet, const DesignContext& context, int side, bool far) {
  const Dict running = context.design.dict("running");
  const double hand = side == 0 ? -1 : 1, thickness = running.real("belt_thickness"),
               middle = running.real("offset"), half = running.real("width") / 2;
  if (has_long_skirt(context, hand)) return;
  std::vector<Station> way = stations(
      context.design, side, Tracks::ground_clearance(thickness) - Tracks::pitch_radius(thickness) + GAP);
  if (far) way = every_third(way);

  const double inner = middle - half, outer = middle + half + 0.012;
  const std::array<Vec2, 6> section{
      Vec2(inner, 0),  // x, and m above its face
      {outer, 0},     {outer, -LIP}, {outer - SHEET, -LIP}, {outer - SHEET, -SHEET}, {inner, -SHEET}};
  const auto corner = [&](const Station& here, const Vec2& point) {
    const Vec2 at = here.at + here.out * point.y;
    return Vec3(hand * point.x, at.y, at.x);
  };
  for (std::size_t i = 1; i < way.size(); ++i) {
    for (std::size_t k = 1; k < (far ? 3 : section.size()); ++k) {
      const Vec3 a = corner(way[i - 1], section[k - 1]), b = corner(way[i - 1], section[k]),
                 c = corner(way[i], section[k]), d = corner(way[i], section[k - 1]);
      hand > 0 ? add_quad(sheet, a, d, c, b) : add_quad(sheet, a, b, c, d);
    }
  }
}

}  // namespace

void add(MeshSurface& sheets, MeshSurface& far, const DesignContext& context) {
  if (RoadLayout::active(context.design)) return;
  for (MeshSurface* all : {&sheets, &far}) {
    MeshSurface own;
    for (const int side : {0, 1})
      if (TrackWheels::has_belt(context.design, side)) add_side(own, context, side, all == &far);
    if (own.positions.empty()) continue;
    make_flat_normals(own);
    own.uv.assign(own.positions.size(), {1, 0});
    add_surface(*all, own);
  }
}

}  // namespace tess::MudguardArt
