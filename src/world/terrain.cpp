/*
 * Turns a grid of heights into square mesh nodes and picks the colours and pictures for the
 * ground. add_sectors() goes through the rows, and for each node a Sector copies its samples,
 * hangs a hem around them and adds coarser triangle lists, each with the error it brings.
 * dryness() ties the parts together: it is stored in the vertices and also used by
 * Palette::meadow(). The graphics level decides which pictures are loaded.
 */
#include "world/terrain.hpp"

#include <numeric>

#include "engine/core/files.hpp"
#include "engine/core/noise.hpp"
#include "settings/graphics.hpp"

namespace tess::Terrain {
namespace {

// Slope between the two neighbours, or between the point and its one neighbour at the grid's edge,
// where the divisor is one spacing instead of two. Needs at least two columns and two rows. It
// reads the whole grid, not the sector, so adjoining sectors have equal normals along their common
// edge.
Vec3 normal_at(const HeightGrid& grid, int column, int row) {
  const int left = std::max(column - 1, 0), right = std::min(column + 1, grid.columns - 1);
  const int above = std::max(row - 1, 0), below = std::min(row + 1, grid.rows - 1);
  const double along_x =
      (grid.sample(right, row) - grid.sample(left, row)) / ((right - left) * grid.spacing.x);
  const double along_z =
      (grid.sample(column, below) - grid.sample(column, above)) / ((below - above) * grid.spacing.y);
  return normalized({-along_x, 1, -along_z});
}

// A part of the grid as a mesh: all its samples, row by row, then those along its
// edges once more, lowered.
class Sector {
 public:
  // The last sector takes what is left: 105 columns are 104 cells, six sectors of 16 and one of 8.
  Sector(const HeightGrid& grid, int first_column, int first_row, double skirt)
      : width_(std::min(SECTOR, grid.columns - 1 - first_column)),
        depth_(std::min(SECTOR, grid.rows - 1 - first_row)) {
    for (int row = 0; row <= depth_; ++row)
      for (int column = 0; column <= width_; ++column)
        add_point(grid, first_column + column, first_row + row);
    // A full sector has 17 · 17 = 289 points of surface, so its hem starts at 289 and adds 64.
    hem_ = int(surface_.positions.size());
    for (int corner : edge(1)) {
      surface_.positions.push_back(surface_.positions[corner] - UP * skirt);
      surface_.normals.push_back(surface_.normals[corner]);
      surface_.colors.push_back(surface_.colors[corner]);
    }
    surface_.indices = triangles(1);
    // A step has to divide both sides, or the coarser triangles would miss an edge: 16 by 16 cells
    // allow 2, 4, 8 and 16, 8 by 16 allow up to 8, and an odd side allows none. All lists share
    // the same points.
    const int common = std::gcd(width_, depth_);
    for (int step = 2; step <= SECTOR && common % step == 0; step *= 2)
      surface_.reduced.push_back({error(step), triangles(step)});
  }

  // Moves the mesh out, so it can be called once.
  MeshSurface surface() { return std::move(surface_); }

 private:
  void add_point(const HeightGrid& grid, int column, int row) {
    const Vec3 point = grid.point(column, row);
    surface_.positions.push_back(point);
    surface_.normals.push_back(normal_at(grid, column, row));
    surface_.colors.push_back({dryness({point.x, point.z}), 0, 0, 1});
  }

  int corner(int column, int row) const { return row * (width_ + 1) + column; }

  // Every so many points along the edge, clockwise from above, without the first again.
  std::vector<int> edge(int step) const {
    // Each side leaves out its last corner, with which the next side begins. As the step divides
    // both sides, point i here is point i · step of edge(1); triangles() relies on that to find
    // the hem.
    std::vector<int> around;
    for (int i = 0; i < width_; i += step) around.push_back(corner(i, 0));
    for (int i = 0; i < depth_; i += step) around.push_back(corner(width_, i));
    for (int i = width_; i > 0; i -= step) around.push_back(corner(i, depth_));
    for (int i = depth_; i > 0; i -= step) around.push_back(corner(0, i));
    return around;
  }

  std::vector<std::uint32_t> triangles(int step) const {
    std::vector<std::uint32_t> all;
    auto add = [&](int a, int b, int c) { all.insert(all.end(), {unsigned(a), unsigned(b), unsigned(c)}); };
    for (int row = 0; row < depth_; row += step) {
      for (int column = 0; column < width_; column += step) {
        const int here = corner(column, row), right = corner(column + step, row),
                  below = corner(column, row + step), across = corner(column + step, row + step);
        add(here, right, below);
        add(right, across, below);
      }
    }
    const std::vector<int> around = edge(step);
    const int count = int(around.size());
    // The hem's points were stored in the order of edge(1), hence i · step. The last piece wraps
    // around to the first point. At step 16 a full sector is down to 2 triangles of surface and 8
    // of hem.
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count, low = hem_ + i * step, low_next = hem_ + next * step;
      add(around[i], low, around[next]);
      add(around[next], low, low_next);
    }
    return all;
  }

  // Twice what the points left out lie beside the coarser surface, on average. The
  // colours that go with them count as well, or they would change in plain view.
  double error(int step) const {
    constexpr double TINT = 1.2;  // m for a full change of colour
    constexpr double HOLE = 0.7;  // of the depth of a hole that it would cover, and the water in it
    double sum = 0, covered = 0;
    auto between = [&](auto&& value, int column, int row) {
      // In the last column or row, left equals right or above equals below, and the weight is 0,
      // so nothing outside the sector is read.
      const int left = column / step * step, above = row / step * step;
      const int right = std::min(left + step, width_), below = std::min(above + step, depth_);
      const double x = double(column - left) / step, z = double(row - above) / step;
      return lerp(lerp(value(left, above), value(right, above), x),
                  lerp(value(left, below), value(right, below), x), z);
    };
    auto height = [&](int column, int row) { return surface_.positions[corner(column, row)].y; };
    auto tint = [&](int column, int row) { return surface_.colors[corner(column, row)].r * TINT; };
    for (int row = 0; row <= depth_; ++row) {
      for (int column = 0; column <= width_; ++column) {
        const double off = height(column, row) - between(height, column, row);
        const double off_tint = tint(column, row) - between(tint, column, row);
        sum += off * off + off_tint * off_tint;
        // `off` is negative where the coarse surface lies above the true one. A hollow covered by
        // 0.5 m gives an error of at least 0.35 m, however small the average is.
        covered = std::max(covered, -off);
      }
    }
    return std::max(2 * std::sqrt(sum / ((width_ + 1) * (depth_ + 1))), HOLE * covered);
  }

  int width_, depth_;  // in cells
  int hem_ = 0;        // its first point
  MeshSurface surface_;
};

// An input may appear at several levels; both ends of the range count. Level 0 gets variation and
// grain, level 1 variation, grass and soil, and level 3 the normals as well.
struct Picture {
  const char *input, *file;
  int lowest, highest;  // level at which it is shown
};
constexpr const char* VARIATION = "maps/border_town/finish/grass_variation.png";
constexpr const char *GRAIN = "assets/biomes/battlefield/grain.png",
                     *GRASS = "assets/biomes/battlefield/grass.jpg";
constexpr Picture PICTURES[] = {
    {"ground_variation", VARIATION, 0, 3},
    {"grain", GRAIN, 0, 0},
    {"grass_photo", GRASS, 1, 3},
    {"soil_photo", "assets/biomes/battlefield/soil.jpg", 1, 3},
    {"grass_normal", "assets/biomes/battlefield/grass_normal.jpg", 3, 3},
    {"soil_normal", "assets/biomes/battlefield/soil_normal.jpg", 3, 3},
};

// Serves both ground_material() and load_ahead(), so what is loaded early is what the material
// asks for at the same level.
template <class F>
void each_picture(F&& show) {
  const int quality = Graphics::level(Graphics::TERRAIN);
  for (const Picture& picture : PICTURES)
    if (quality >= picture.lowest && quality <= picture.highest)
      show(picture.input, Texture::load_pattern(picture.file));
}

}  // namespace

double dryness(const Vec2& point) {
  // Broad patches of some 60 m with smaller ones of 14 m in them. Together they can leave 0 … 1,
  // hence the clamp.
  static const Noise broad(6021, {.frequency = 1 / 60.0}), small(6022, {.frequency = 1 / 14.0});
  return clamp(0.52 + 0.42 * broad.at(point.x, point.y) + 0.2 * small.at(point.x, point.y), 0, 1);
}

Color Palette::meadow(const Vec2& point) const {
  double patch = 0;
  if (Graphics::level(Graphics::TERRAIN) > 0) {  // as in ground.glsl
    static const Image variation = Image::read(Files::data(VARIATION));
    // The picture repeats every 62.5 m. fract() also brings negative places into 0 … 1: x = −10
    // gives −0.16 and so 0.84 of the width.
    const Vec2 place = glm::fract(point * 0.016) * Vec2(variation.width(), variation.height());
    patch = variation.pixel(int(place.x), int(place.y)).r - 0.5;
  }
  const double light = 1 + 0.25 * patch;  // of a colour as it is seen
  // A patch of ±0.5 shifts dryness by ±0.45 and brightness by an eighth. At level 0 it stays 0.
  return lerp(fresh, dry, clamp(dryness(point) + 0.9 * patch, 0, 1)) * Color{light, light, light};
}

MaterialRef ground_material(const Palette& palette, std::string_view effect) {
  MaterialRef ground = Material::make(Effect::named(effect, Graphics::level(Graphics::TERRAIN)));
  ground->priority = 2;  // after what stands on it and hides it
  ground->set("fresh", palette.fresh);
  ground->set("dry", palette.dry);
  ground->set("earth", palette.earth);
  each_picture([&](const char* input, const TextureRef& picture) { ground->set(input, picture); });
  return ground;
}

TextureRef turf(int quality) {
  return Texture::load_pattern(quality == 0 ? GRAIN : GRASS);
}

std::vector<TextureRef> load_ahead() {
  std::vector<TextureRef> pictures;
  each_picture([&](const char*, const TextureRef& picture) { pictures.push_back(picture); });
  return pictures;
}

int sector_rows(const HeightGrid& heights) {
  // Rows of cells, rounded up to whole sectors: 97 rows of samples give 95 / 16 + 1 = 6, and 18
  // give 2.
  return (heights.rows - 2) / SECTOR + 1;
}

void add_sector_row(Node3D& parent, std::string_view name, const HeightGrid& heights, int row,
                    const MaterialRef& material, double skirt) {
  // Stops where no cell is left: with 97 columns the last sector starts at 80, not at 96.
  for (int column = 0; column + 1 < heights.columns; column += SECTOR) {
    MeshNode& node = parent.add<MeshNode>(
        name, Mesh::make(Sector(heights, column, row * SECTOR, skirt).surface()), material);
    node.shadow = Casting::OFF;
  }
}

void add_sectors(Node3D& parent, std::string_view name, const HeightGrid& heights,
                 const MaterialRef& material, double skirt) {
  for (int row = 0; row < sector_rows(heights); ++row)
    add_sector_row(parent, name, heights, row, material, skirt);
}

}  // namespace tess::Terrain
