/*
 * Builds the village map from a shared town plan, one numbered step at a time. The first step
 * makes the terrain body, ground material and cover that later steps draw on, so it has to run
 * before them. Terrain sectors follow in eight portions, then houses and props, plants, horizon,
 * roads and the boundary. The plan also answers where teams start and how high the ground is.
 */
#include "maps/border_town.hpp"

#include "engine/core/run_facts.hpp"
#include "ground/surfaces.hpp"
#include "maps/battle_maps.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "world/terrain.hpp"

namespace tess {

namespace {

constexpr int TERRAIN_STEPS = 8;
// PREPARE is 0, the terrain takes 1 to 8, HOUSES is 9 and STEPS comes to 14. HOUSES must stay
// TERRAIN + TERRAIN_STEPS, or its number would cut into the terrain's.
enum Step { PREPARE, TERRAIN, HOUSES = TERRAIN + TERRAIN_STEPS, PLANTS, HORIZON, ROADS, BOUNDARY, STEPS };

SurfaceKind surface_of(const Color& cover) {
  // Green is tested first, so a spot with r 0.3 and g 0.5 is road and not soil.
  if (cover.g > 0.39) return SurfaceKind::ROAD;
  return cover.r > 0.27 || cover.b > 0.24 ? SurfaceKind::SOIL : SurfaceKind::GRASS;
}

}  // namespace

BorderTown::BorderTown(std::shared_ptr<const TownPlan> plan) : plan_(std::move(plan)) {
  BattleMaps::introduce(*this, "town");
  bounds = plan_->bounds;
  build_steps = STEPS;
}

void BorderTown::build_step(int step) {
  switch (step) {
    case PREPARE:
      return build_ground();
    case HOUSES:
      build_houses();
      return build_props();
    case PLANTS:
      return build_plants();
    case HORIZON:
      return build_horizon();
    case ROADS:
      return build_roads();
    case BOUNDARY:
      build_border();
      return build_objective(plan_->market, plan_->market_radius);
    default: {
      const int rows = Terrain::sector_rows(plan_->heights), part = step - TERRAIN;
      // Integer bounds meet without gap or overlap: of 20 rows, part 0 takes 0 and 1, part 1 takes
      // 2 to 4, and part 7 ends with 19.
      for (int row = rows * part / TERRAIN_STEPS; row < rows * (part + 1) / TERRAIN_STEPS; ++row)
        Terrain::add_sector_row(*terrain_, "Terrain", plan_->heights, row, ground_);
    }
  }
}

void BorderTown::build_ground() {
  auto& view = SceneView::of(*this);
  if (RunFacts::has("android") && Graphics::level(Graphics::LOD) >= 1) {
    hides_by_houses_ = true;
    // The view outlives this map, so its setting is kept here for leaving() to put back.
    hid_before_ = view.settings.occlusion;
    view.settings.occlusion = true;
  }
  Geometry::paint_world(*this, false);
  light_field(*this);
  first<SunNode>()->energy = 1.08;
  auto& air = *first<EnvironmentNode>()->environment;
  air.ambient_energy = 0.4;
  air.fog_density = 0.00058;
  add_clouds();

  terrain_ = &add<StaticBody>("Terrain");
  soil = {terrain_};
  terrain_->add_shape(Shape::field(plan_->heights));
  // The function holds its own share of the plan and does not depend on this map's member.
  surface_marks(*terrain_).mapped = [plan = plan_](const Vec2& point) {
    return surface_of(plan->cover_at(point));
  };

  ground_ = Terrain::ground_material({}, "maps/town_ground");
  const auto picture = [](const char* name) {
    return Texture::load_pattern(TownPlan::FOLDER + "finish/" + name);
  };
  ground_->set("stone", picture("paving.jpg"));
  if (Graphics::level(Graphics::TERRAIN) >= 3) ground_->set("stone_normal", picture("paving_normal.jpg"));
  cover_.emplace(bounds, plan_->cover);
  cover_->apply(*ground_);
  add_ground_material(ground_);
}

void BorderTown::leaving() {
  if (hides_by_houses_) SceneView::of(*this).settings.occlusion = hid_before_;
}

void BorderTown::build_roads() {
  for (const TownPlan::Junction& junction : plan_->junctions) roads_.add_point(on_ground(junction.at));
  for (const TownPlan::Road& road : plan_->roads)
    for (std::size_t i = 1; i < road.way.size(); ++i)
      roads_.connect(road.way[i - 1], road.way[i], road.width, road.dirt);
}

// ---- Places

Transform BorderTown::spawn_pose(int team, int slot) const {
  return pose_at(on_ground(plan_->spawns[team][slot]), {0, team == 0 ? -90.0 : 90.0, 0});
}

Vec3 BorderTown::support_point(int team) const {
  return on_ground(plan_->junction(team == 0 ? "west_main" : "east_main"));
}

}  // namespace tess
