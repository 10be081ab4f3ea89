/*
 * Shapes the land from the edge of the field to 3950 m beyond it and sets woods and bushes on it.
 * The constructor samples the landform once into `heights_`, ring by ring along the points of
 * `seam_`; the mesh and `height_at` both read that grid, so what stands on the land fits what is
 * drawn. On entering the tree the land is built first, then the plants. Noise and chance have
 * fixed seeds and are drawn in a fixed order, so equal settings give equal land and woods.
 */
#include "world/horizon.hpp"

#include <algorithm>
#include <span>

#include "engine/render/instance_set.hpp"
#include "world/plants.hpp"

namespace tess {

const std::vector<Horizon::Woods> Horizon::RANGE_WOODS{
    {{-158, -83}, {32, 18}, 26},  {{-194, -184}, {39, 22}, 39}, {{-281, -262}, {56, 39}, 46},
    {{-143, -353}, {56, 28}, 35}, {{72, -363}, {48, 38}, 40},   {{177, -186}, {45, 26}, 45},
    {{246, -113}, {58, 38}, 43},  {{171, 55}, {26, 44}, 29},    {{126, 163}, {40, 36}, 44},
    {{-106, 195}, {48, 28}, 38},  {{-172, 90}, {32, 42}, 31},   {{283, 138}, {50, 33}, 33},
    {{-405, 74}, {90, 53}, 38},   {{396, -409}, {82, 55}, 42},  {{-351, -541}, {104, 64}, 49},
    {{54, -685}, {125, 54}, 43},  {{-152, 491}, {103, 46}, 41}, {{544, 177}, {116, 56}, 47},
};

namespace {

// How far beyond the seam the rings of points lie, m.
constexpr double FEW_BANDS[] = {0,   12,  32,   59,   95,   150,  226,  332, 470,
                                650, 890, 1200, 1590, 2060, 2580, 3200, 3950};
constexpr double SOME_BANDS[] = {0,   8,   18,  32,  48,  67,   93,   123,  159,  202,  253,  316,
                                 389, 470, 592, 751, 955, 1210, 1520, 1830, 2170, 2560, 3010, 3950};
constexpr double ALL_BANDS[] = {0,   8,   18,  32,  48,   67,   93,   123,  159,  202,  253,  316,  389, 470,
                                565, 678, 805, 955, 1120, 1320, 1550, 1840, 2180, 2570, 3010, 3460, 3950};

// By detail 0 to 3: of 40 trees listed, 10, 21, 31 or 46 are tried.
constexpr double TREE_SHARE[] = {0.26, 0.52, 0.78, 1.14};
constexpr int BUSHES[] = {2, 4, 8, 9};  // along every plot

// Fields near the proving ground: middle, width and half their depth.
constexpr Vec4 FARM_PLOTS[] = {{-67, -189, 33, 27}, {-105, -252, 34, 22}, {-34, -239, 31, 17},
                               {96, -193, 40, 24},  {164, -227, 32, 24},  {70, 143, 32, 18},
                               {-58, 154, 28, 22},  {-159, 31, 14, 27}};

std::span<const double> bands(int detail) {
  if (detail == 0) return FEW_BANDS;
  if (detail == 1) return SOME_BANDS;
  return ALL_BANDS;
}

// Rises over `approach` metres to 1 at its peak, and falls again.
double ridge(double beyond, double peak, double approach, double falloff) {
  // Peak 400, approach 165 and falloff 196 give 0 up to 235 m, 0.5 at 317.5, 1 at 400 and 0 again
  // from 596.
  return smoothstep(peak - approach, peak, beyond) * (1 - smoothstep(peak, peak + falloff, beyond));
}

}  // namespace

Horizon::Horizon(Settings settings)
    : Node3D("Hills, farms and wooded horizon"),
      settings_(std::move(settings)),
      broad_(20273, {.frequency = 0.0044, .octaves = 3, .gain = 0.55}),
      local_(84238, {.frequency = 0.014, .octaves = 3, .gain = 0.55}),
      random_(381929) {
  form_land();
}

void Horizon::entered() {
  build_land();
  plant_woods();
  plant_brush();
  if (!settings_.range_landmarks) return;
  build_farms();
  build_power_line();
}

// ---- The form of the land. How it differs from bearing to bearing is held back, so that
// ridges stay chains and don't fall apart into teeth.

double Horizon::mountains(const Vec2& p, const Bearing& at) const {
  const Vec2& u = at.outward;
  const double d = at.beyond, small = local_.at(p.x, p.y);
  // Noise taken along a circle in the direction of the bearing: it is the same all the way out,
  // and closes on itself after a full turn.
  const double shape = 0.5 * broad_.at(u.x * 642 + 57, u.y * 642 - 14);
  const double aspect = 0.5 * broad_.at(u.x * 893 - 104, u.y * 893 - 316);
  const double valley = broad_.at(p.x * 0.5 + 941, p.y * 0.5 - 820);
  // Mountains are seen from the field only: they differ from bearing to bearing, and their spurs
  // and ravines run down towards it. `fine`: how often they do.
  const auto folds = [&](double fine, double shift) {
    const double turned = fine + 0.12 * d;
    return broad_.at(u.x * turned + shift, u.y * turned - shift);
  };
  const auto range = [&](double fine, double shift, double spurs) {
    const double massif = 0.5 + 0.5 * folds(0.3 * fine, shift);
    // Without the 0.1 this would be 1 minus the plain amount of the noise, which has a sharp edge
    // at 0; now it rounds off at 0.9.
    const double crest = 1 - std::hypot(folds(fine, shift + 400), 0.1);  // worn: nothing ends in a point
    return massif * (0.58 + 0.42 * crest + spurs * folds(2.6 * fine, shift + 900));
  };
  // Foothills, then five ridges whose peaks lie about 194, 405, 751, 1750 and 2870 m out. They
  // overlap and add up. The lower limits of 4 and 24 keep two of them from sinking into gaps or
  // below zero where the noise is low.
  return smoothstep(12, 98, d) * (3.6 + 5 * valley + 1.4 * small) +
         ridge(d, 194 + 64 * shape, 158 + 38 * aspect, 196) *
             std::max(4.0, 17 + 22 * shape + 17 * valley + 3 * small) +
         ridge(d, 405 + 92 * aspect, 165, 196) * (13 + 23 * valley + 3 * small) +
         ridge(d, 751 + 110 * shape, 321, 477) * std::max(24.0, 130 * range(600, 70, 0.3) + 6 * small) +
         ridge(d, 1750 + 210 * aspect, 691, 775) * 280 * range(640, 500, 0.3) +
         ridge(d, 2870 - 240 * shape, 1090, 1320) * (60 + 570 * range(620, -300, 0.3));
}

double Horizon::gentle_hills(const Vec2& p, const Bearing& at) const {
  const Vec2& u = at.outward;
  const double d = at.beyond, small = local_.at(p.x, p.y);
  // Smaller circles than in `mountains`, so fewer changes from bearing to bearing. With all noise
  // at 0 the three ridges, each by itself, reach 12, 57 and 205 m.
  const double shape = 0.5 * broad_.at(u.x * 215 + 57, u.y * 215 - 14);
  const double aspect = 0.5 * broad_.at(u.x * 275 - 104, u.y * 275 - 316);
  const double valley = broad_.at(p.x * 0.14 + 941, p.y * 0.14 - 820);
  return ridge(d, 145 + 46 * shape, 140, 215) * (12 + 10 * shape + 8 * valley + 1.4 * small) +
         ridge(d, 690 + 218 * aspect, 450, 665) * (57 + 39 * shape + 43 * valley) +
         ridge(d, 1980 + 440 * shape, 1150, 1640) * (205 + 112 * aspect + 89 * valley);
}

double Horizon::landform(const Vec2& point, const Bearing& at) const {
  const double hills = settings_.soft_ridges ? gentle_hills(point, at) : mountains(point, at);
  // The height of the seam fades out over this many metres while the hills grow to full height in
  // 18. At 0 m just the edge height counts, so the land joins the field without a step; at 9 m,
  // with 59, it is 0.94 of that plus half of the hills.
  const double blend = settings_.soft_ridges ? 50 : 59;
  // Some foothills would reach back to the seam and stand there as a wall: they begin behind it.
  return settings_.terrain_edge(at.seam) * (1 - smoothstep(0, blend, at.beyond)) +
         hills * smoothstep(0, 18, at.beyond);
}

Horizon::Bearing Horizon::bearing(const Vec2& point) const {
  const Vec2 offset = point - settings_.center;
  const double away = length(offset);
  const Vec2 outward = offset / std::max(1.0, away);
  // How far it is to the edge of the rectangle this way: with a half field of 100 × 60 and
  // `outward` (0.8, 0.6), the lesser of 125 and 100. A point 200 m away is then 100 beyond, with
  // its seam at (80, 60) from the center. Within the field `beyond` is 0.
  const double to_edge = std::min(settings_.half_field.x / std::max(0.0001, std::abs(outward.x)),
                                  settings_.half_field.y / std::max(0.0001, std::abs(outward.y)));
  return {outward, std::max(0.0, away - to_edge), settings_.center + outward * to_edge};
}

// Finds the cell of the grid that the point lies over and interpolates with the same split into
// triangles that `land` draws, not on the landform itself, which would leave trees floating or
// buried between the rings.
double Horizon::height_at(const Vec2& point) const {
  const Bearing at = bearing(point);
  const std::span<const double> rings = bands(settings_.detail);
  const std::size_t around = seam_.size();
  // The first and last ring are kept out of the search, so that `ring + 1` always exists; past the
  // last ring `out` stays 1. In `FEW_BANDS`, 40 m falls between 32 and 59: ring 2, `out` 8/27.
  const auto outer = std::upper_bound(rings.begin() + 1, rings.end() - 1, at.beyond);
  const std::size_t ring = std::size_t(outer - rings.begin()) - 1;
  const double out = clamp(inverse_lerp(rings[ring], rings[ring + 1], at.beyond), 0, 1);

  // Where the seam point lies along the edges, in steps from the first corner.
  const Vec2 half = settings_.half_field, from_corner = at.seam - settings_.center + half;
  const Vec2 steps = 2.0 * half / settings_.seam_step;
  // Must round to the same counts as in `form_land`, or the places along the seam would shift.
  const double columns = std::round(steps.x), rows = std::round(steps.y);
  const Vec2 share = from_corner / (2.0 * half);
  const double from_edge = std::min({share.x, share.y, 1 - share.x, 1 - share.y});
  // Sides in the order in which `form_land` lays them. The exact comparisons work as `from_edge`
  // is one of these very values. With 20 columns and 10 rows, the middle of the third side is 20 +
  // 10 + 0.5 × 20 = 40.
  const double place = share.y == from_edge       ? share.x * columns
                       : 1 - share.x == from_edge ? columns + share.y * rows
                       : 1 - share.y == from_edge ? columns + rows + (1 - share.x) * columns
                                                  : 2 * columns + rows + (1 - share.y) * rows;
  const double whole = std::floor(place), along = place - whole;
  const std::size_t here = std::size_t(whole) % around, next = (here + 1) % around;

  auto height = [&](std::size_t band, std::size_t i) { return heights_[band * around + i]; };
  const double inner_next = height(ring, next), outer_here = height(ring + 1, here);
  if (out + along <= 1) {
    const double inner = height(ring, here);
    return inner + out * (outer_here - inner) + along * (inner_next - inner);
  }
  const double across = height(ring + 1, next);
  return across + (1 - out) * (inner_next - across) + (1 - along) * (outer_here - across);
}

bool Horizon::in_field(const Vec2& point) const {
  constexpr double MARGIN = 9;
  const Vec2 offset = glm::abs(point - settings_.center);
  return offset.x <= settings_.half_field.x + MARGIN && offset.y <= settings_.half_field.y + MARGIN;
}

// ---- Land

void Horizon::form_land() {
  const Vec2 half = settings_.half_field, step = settings_.seam_step;
  const int columns = int(std::lround(2 * half.x / step.x)), rows = int(std::lround(2 * half.y / step.y));
  auto side = [&](const Vec2& from, const Vec2& to, int count) {
    // `to` is left out since the next side begins with it: 20 columns and 10 rows give 60 points,
    // no corner twice.
    for (int i = 0; i < count; ++i) seam_.push_back(settings_.center + lerp(from, to, double(i) / count));
  };
  side({-half.x, -half.y}, {half.x, -half.y}, columns);
  side({half.x, -half.y}, {half.x, half.y}, rows);
  side({half.x, half.y}, {-half.x, half.y}, columns);
  side({-half.x, half.y}, {-half.x, -half.y}, rows);
  // One whole ring after the other: `height_at` and `land` rely on this order when they index
  // `heights_`.
  for (double beyond : bands(settings_.detail)) {
    for (Vec2& start : seam_) {
      const Vec2 outward = normalized(start - settings_.center);
      heights_.push_back(landform(start + outward * beyond, {outward, beyond, start}));
    }
  }
}

// All rings of points, the first of them twice: as a hem below the seam, so that no
// light comes through it.
MeshSurface Horizon::land() const {
  constexpr double HEM = 1.2;  // m
  const std::span<const double> rings = bands(settings_.detail);
  const int around = int(seam_.size());
  MeshSurface land;
  for (int band = -1; band < int(rings.size()); ++band) {
    const int ring = std::max(band, 0);
    for (int i = 0; i < around; ++i) {
      const Vec2 point = seam_[i] + normalized(seam_[i] - settings_.center) * rings[ring];
      land.positions.push_back({point.x, heights_[ring * around + i] - (band < 0 ? HEM : 0), point.y});
    }
  }
  for (int band = 0; band < int(rings.size()); ++band) {
    for (int i = 0; i < around; ++i) {
      const unsigned inner = band * around + i, next = band * around + (i + 1) % around;
      land.indices.insert(land.indices.end(),
                          {inner, inner + around, next, next, inner + around, next + around});
    }
  }
  make_smooth_normals(land);

  // The first rings are lit as the ground that they go on from.
  for (int i = 0; i < 2 * around; ++i) {
    constexpr double STEP = 2;  // m
    const Vec2 at = seam_[i % around], inward = normalized(settings_.center - at);
    // The slope of the map's own ground over the last 2 m before the seam. Rising from 2 to 3 m
    // gives 0.5, and the normal leans back towards the field.
    const double rise = (settings_.terrain_edge(at) - settings_.terrain_edge(at + inward * STEP)) / STEP;
    land.normals[i] = normalized({inward.x * rise, 1, inward.y * rise});
  }

  // How dry, wooded, rocky and farmed it is, and how much like the map's own ground.
  for (int i = 0; i < int(land.positions.size()); ++i) {
    const Vec3& p = land.positions[i];
    // Row 0 is the hem and row 1 the seam, both at 0 m. `steep` is 0 on the level and about 0.13
    // on a slope of 30°.
    const double outside = smoothstep(10, 70, rings[std::max(i / around - 1, 0)]),
                 steep = 1 - land.normals[i].y;
    const double clumps = broad_.at(p.x * 1.7 + 300, p.z * 1.7 - 90);
    const double woods = 0.7 * smoothstep(0.03, 0.14, steep) + 0.55 * smoothstep(45, 170, p.y) + 0.5 * clumps;
    // A slope of 30° counts as 40 m of height, so with `clumps` at 0 rock begins there at about
    // 150 m and not at 190.
    const double rock = settings_.soft_ridges ? 0 : smoothstep(190, 330, p.y + 70 * clumps + 300 * steep);
    const double farmed = (1 - smoothstep(0.02, 0.08, steep)) * (1 - smoothstep(60, 130, p.y));
    land.colors.push_back(
        {Terrain::dryness({p.x, p.z}), outside * clamp(woods, 0, 1), rock, outside * farmed});
    land.uv.push_back({0, 1 - outside});
  }
  return land;
}

MaterialRef Horizon::hills() const {
  MaterialRef hills = Material::make(Effect::named("world/far_hills", settings_.detail));
  hills->priority = 3;  // most of it is hidden: draw it last
  hills->set("ground_variation", Texture::load_pattern("maps/border_town/finish/grass_variation.png"));
  hills->set("rock_pattern", Texture::load_pattern("assets/finish/concrete.png"));
  hills->set("turf", Terrain::turf(settings_.detail));
  // The same plots along which `plant_brush` sets its bushes.
  hills->set("field_plots", std::vector<Vec4>(std::begin(FARM_PLOTS), std::end(FARM_PLOTS)));
  hills->set("range_landmarks", settings_.range_landmarks);
  hills->set("fresh", settings_.palette.fresh);
  hills->set("dry", settings_.palette.dry);
  hills->set("earth", settings_.palette.earth);
  hills->set("woods", settings_.palette.woods);
  return hills;
}

// In slices, of which a camera sees a few.
void Horizon::build_land() {
  constexpr int SLICES = 10;
  const MeshSurface whole = land();
  const MaterialRef material = hills();
  const int around = int(seam_.size()), rows = int(whole.positions.size()) / around;
  for (int slice = 0; slice < SLICES; ++slice) {
    // One column more than its share, the first of the next slice, so that no gap is left. With 64
    // points the last slice begins at 57 and is 8 wide; its last column wraps round to 0.
    const int first = around * slice / SLICES, width = around * (slice + 1) / SLICES - first + 1;
    MeshSurface part;
    for (int row = 0; row < rows; ++row) {
      for (int i = 0; i < width; ++i) {
        const int from = row * around + (first + i) % around;
        part.positions.push_back(whole.positions[from]);
        part.normals.push_back(whole.normals[from]);
        part.colors.push_back(whole.colors[from]);
        part.uv.push_back(whole.uv[from]);
        if (row == 0 || i == 0) continue;
        const unsigned outer = row * width + i - 1, inner = outer - width;
        part.indices.insert(part.indices.end(), {inner, outer, inner + 1, inner + 1, outer, outer + 1});
      }
    }
    add<MeshNode>("Continuous valley and ridgelines", Mesh::make(std::move(part)), material).shadow =
        Casting::OFF;
  }
}

// ---- What stands on it

Transform Horizon::placed(const Vec2& point, double heading, const Vec3& scale, double sunk) const {
  // Set 0.13 m into the ground and `sunk` more, as a level foot would stand clear of a slope on
  // one side.
  const Vec3 at(point.x, height_at(point) - 0.13 - sunk, point.y);
  return {rotation(UP, heading) * scaled(scale).basis, at};
}

void Horizon::add_batch(std::string_view name, const MeshRef& mesh,
                        const std::vector<Transform>& placements) {
  if (placements.empty() || !mesh) return;
  InstanceSetRef instances = InstanceSet::make(mesh);
  instances->resize(int(placements.size()));
  for (int i = 0; i < instances->size(); ++i) instances->set_pose(i, placements[i]);
  add<BatchNode>(name, instances).shadow = Casting::OFF;
}

void Horizon::plant_woods() {
  for (Woods& site : settings_.woods) {
    std::array<std::vector<Transform>, 3> trees;
    const int count = int(std::lround(site.trees * TREE_SHARE[settings_.detail]));
    for (int i = 0; i < count; ++i) {
      // The root spreads trees evenly over the ellipse; without it they would crowd at the hub.
      const double angle = random_.real(0, TAU), radius = std::sqrt(random_.real());
      const Vec2 point = site.hub + Vec2(std::cos(angle), std::sin(angle)) * radius * site.reach;
      if (in_field(point) || local_.at(point.x + 98, point.y + 110) < -0.19) continue;  // clearings
      // The share of spruces goes from 0.53 within 350 m of the origin to 0.85 beyond 820.
      const bool spruce = random_.chance(0.53 + 0.32 * smoothstep(350, 820, length(point)));
      const std::size_t species = spruce ? 0 : std::size_t(random_.whole(1, 2));
      const double size = random_.real(0.55, 1.14), height = size * random_.real(0.96, 1.36);
      trees[species].push_back(placed(point, random_.real(0, TAU), {size, height, size}));
    }
    for (std::size_t species = 0; species < 3; ++species)
      add_batch("Woodland crowns", settings_.trees[species], trees[species]);
  }
}

void Horizon::plant_brush() {
  std::vector<Transform> bushes;
  for (const Vec4& plot : FARM_PLOTS) {
    for (int i = 0; i < BUSHES[settings_.detail]; ++i) {
      // Along the high z edge of the plot, 5.7 m apart. For the first plot: from x −83.8, with z
      // between −169 and −158.
      const Vec2 point(plot.x + 5.7 * i - 0.51 * plot.z, plot.y + plot.w + random_.real(-7, 4));
      if (in_field(point)) continue;
      // Drawn in a line of its own: as arguments of one call, the two draws would have no fixed
      // order, and the bushes could differ between builds.
      const double heading = random_.real(0, TAU);
      bushes.push_back(placed(point, heading, Vec3(random_.real(0.77, 1.81))));
    }
  }
  add_batch("Field edge brush", settings_.shrub, bushes);
}

}  // namespace tess
