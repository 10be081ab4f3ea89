#pragma once

// Hatches and commander's cupolas: roof fittings that cut an opening into the
// armour under them.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/polygon.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Hatch {

struct Model {
  std::string_view style, name;
  int era = 1;
  double width = 0, length = 0;  // m
  double height = 0;             // m; above 0 for cupolas only
};
extern const std::array<Model, 12> MODELS;
const Model* model(std::string_view style);
inline constexpr auto MOUNTS =
    std::to_array<std::string_view>({"无机枪座", "固定前置座", "旋转前置座", "全周环形座"});

inline constexpr double SEAT = 0.045;  // m that a cupola's ring sinks into its frame

bool cupola(const Dict& hatch);
bool open_ring(const Dict& hatch);  // a cupola without a roof, for a machine gun
std::string_view name_of(const Dict& hatch);
Dict defaults(std::string_view style);
Polygon outline(std::string_view style, double width, double length, double ratio = 1);  // x and z
Polygon aperture(const Dict& hatch);
double pivot_height(const Dict& hatch);  // m
double mass(const Dict& hatch);          // kg

// A hatch seated on its host's skin.
struct Fitting {
  Dict part;                  // the hatch record
  int index = -1;             // its place in the design's `hatches`
  Transform pose;             // host space: y along the skin's normal, −z about forward
  Transform visual;           // raised onto the skin: where art and mass stand
  Polygon opening, outer;     // x and z in pose space
  std::vector<double> skirt;  // the skin's height under every corner of `outer`
  double low = 0, high = 0;   // lowest and highest skin found there
  double raise = 0;
  int zone = 0;
  Rect bounds;  // of `outer`
};
using Fittings = std::vector<Fitting>;

std::optional<Fitting> resolve(const Dict& hatch, const Dict& structure,
                               std::span<const Shared<ArmorSolid>> shells);
// All of one host's that find a place, without overlapping ones.
Fittings lay_out(const Array& hatches, int host, const Dict& structure,
                 std::span<const Shared<ArmorSolid>> shells);
Shared<Fittings> layouts(const DesignContext& context, int host);                // of the design; remembered
std::optional<Fitting> station(const DesignContext& context, int id, int host);  // a cupola by its id

ArmorPanels ports(ArmorPanels panels, std::span<const Fitting> fittings);  // with their openings cut
Fittings installed(std::span<const Fitting> fittings, std::span<const ArmorPanel> panels);

}  // namespace tess::Hatch
