#pragma once

// Geometry for planning the inside of a vehicle: what a bulkhead or a region touches, how a
// bulkhead fits its walls, which walls a region's liners cover, and how much is lined. The records
// are those of InteriorLayout; nothing here changes the design.

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vehicle/interior/interior_layout.hpp"

namespace tess::InteriorGeometry {

using InteriorLayout::Sites;
using HostSites = std::map<int, Shared<Sites>>;  // the walls inside each host
HostSites all_sites(const DesignContext& context);

// ---- Looking at the walls

struct SurfaceHit {
  int host = 0;
  std::string surface;  // the site's id
  Vec3 point{0.0};      // vehicle space
  double distance = 0;
};
// The first wall that a ray in vehicle space meets, of the given hosts only. `front_only` leaves
// out walls seen from behind, so that one looks into an open vehicle.
std::optional<SurfaceHit> pick_surface(const DesignContext& context, const HostSites& sites,
                                       const Vec3& origin, const Vec3& direction, bool front_only = true);

// What the plane coordinate[axis] = distance cuts, in vehicle space.
struct Section {
  std::vector<Vec3> lines;  // two points each
  Box bounds{Vec3(0.0), Vec3(0.0)};
};
Section section(const DesignContext& context, const HostSites& sites, int axis, double distance);
std::vector<Vec3> section_lines(std::span<const Vec3> triangles, int axis, double distance);

// ---- Equipment

struct ModuleBox {
  Transform pose;  // vehicle space
  Box bounds;      // in the module's own space
  std::string_view name;
};
std::vector<ModuleBox> module_boxes(const DesignContext& context);

// ---- Bulkheads

// The ways out of a bulkhead's middle, in its own plane.
enum Side { LEFT_EDGE, RIGHT_EDGE, TOP_EDGE, BOTTOM_EDGE };
inline constexpr std::array<Vec2, 4> SIDES{{{-1, 0}, {1, 0}, {0, 1}, {0, -1}}};

struct Readout {                          // lists of four by Side, in m
  std::array<double, 4> stops{};          // from the middle to the wall; infinite where there is none
  std::array<double, 4> gaps{};           // from the edge to the wall; negative when it reaches through
  std::vector<std::string_view> overlap;  // names of the equipment in the way
};
Readout bounds(const DesignContext& context, const Dict& board, const Sites& sites,
               std::span<const ModuleBox> modules);

enum class Fit { SECTION, LEFT, RIGHT, TOP, BOTTOM, CENTER };
// A copy that fills the cross-section where the bulkhead stands, touches that wall or stands in
// the middle; `inset` is left free. None where the walls don't close round it.
std::optional<Dict> proposal(const Dict& board, const Sites& sites, Fit fit, double inset,
                             const Readout& readout);

// ---- Liners

// New liners for all of a host's walls inside the region.
std::vector<Dict> region_linings(const DesignContext& context, int host, const Sites& sites,
                                 const Dict& region, std::string_view kind);

// ---- Figures

struct Statistics {
  struct Region {
    std::string name;
    Vec3 size{0.0};
    double volume = 0;                    // m³
    std::vector<std::string_view> names;  // of the equipment in it
    double occupied = 0;                  // share of the volume, 0 … 1
  };
  std::vector<Region> regions;
  double main_area = 0;   // m² of all walls
  double union_area = 0;  // of the walls that are lined
  double free_area = 0;   // of liners that stand free
  int boards = 0, liners = 0;
};
// `installed` is InteriorLayout::installed().
Statistics analyze(const DesignContext& context, const HostSites& sites,
                   std::span<const InteriorLayout::Fitting> installed);

}  // namespace tess::InteriorGeometry
