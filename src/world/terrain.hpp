#pragma once

// Ground from a grid of heights: what is seen, and what vehicles drive on.
//
//   body.add_shape(Shape::field(heights));
//   Terrain::add_sectors(body, "Rolling terrain", heights, ground, look);

#include <functional>

#include "engine/core/height_grid.hpp"
#include "engine/render/drawable.hpp"

namespace tess::Terrain {

// How dry the meadow is there: 0 fresh … 1 straw. The same for ground and grass.
double dryness(const Vec2& point);
struct Palette {
  Color fresh = rgb(0x676d42), dry = rgb(0x988a62), earth = rgb(0x857560), woods = rgb(0x38452d);
  Color meadow(const Vec2& point) const;  // as the ground's material shows it, without its grain
};

// As good as the graphics level for ground has it. A map may have an effect of its own,
// with the same inputs as far as it wants them.
MaterialRef ground_material(const Palette& palette = {}, std::string_view effect = "world/field_ground");
TextureRef turf(int quality);          // its picture of grass at a level
std::vector<TextureRef> load_ahead();  // its pictures, on a worker; keep them until it is made

// The grid as square nodes that get coarser with distance. `skirt`: how deep their
// hems reach, to hide the gaps between them, m. For builds that are spread over
// frames, `row` names one row of nodes.
inline constexpr int SECTOR = 16;  // cells along the side of a node
int sector_rows(const HeightGrid& heights);
void add_sector_row(Node3D& parent, std::string_view name, const HeightGrid& heights, int row,
                    const MaterialRef& material, double skirt = 0.6);
void add_sectors(Node3D& parent, std::string_view name, const HeightGrid& heights,
                 const MaterialRef& material, double skirt = 0.6);

}  // namespace tess::Terrain
