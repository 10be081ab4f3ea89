// Houses, what stands in the streets, plants, and the land beyond.

#include "engine/core/run_facts.hpp"
#include "ground/surfaces.hpp"
#include "maps/border_town.hpp"
#include "maps/finishes.hpp"
#include "maps/upper_floors.hpp"
#include "settings/graphics.hpp"
#include "vehicle/model/paint/visual_batches.hpp"
#include "world/horizon.hpp"

namespace tess {

namespace {

// ---- Houses

double wall_height(std::string_view model) {
  // The prefix also takes in "shed_breach". A model not named here gets 5.9, so a new one with
  // other walls needs its own line; solids, occluders and the choice of exact outlines in
  // build_houses depend on this height.
  if (model == "cottage" || model == "farm_hip") return 3.25;
  if (model.starts_with("shed")) return 4.3;
  if (model == "church") return 7;
  return model == "town_hall" ? 7.5 : 5.9;
}

// These get no occluders in build_houses, because a closed panel would hide what can be seen
// through their gaps.
bool is_open_ruin(std::string_view model) {
  constexpr const char* RUINS[] = {"church", "brick_breach", "burned_shop", "shed_breach"};
  return std::ranges::count(RUINS, model) > 0;
}

// `middle` is the height of the box's centre above the thing's origin, not of its foot. The body
// is returned so that the caller can still change its layer, as build_props does.
StaticBody& add_solid(Node3D& thing, const Vec3& size, double middle, SurfaceKind surface) {
  StaticBody& solid = thing.add<StaticBody>("Solid");
  solid.set_mask(0);
  solid.add_shape(Shape::box(size), at({0, middle, 0}));
  surface_marks(solid).surface = surface;
  return solid;
}

void add_occluder(Node3D& thing, const Vec3& size, const Vec3& middle) {
  thing.add<OccluderNode>("Occluder", size).set_position(middle);
}

// ---- Props

struct Obstacle {
  std::string_view model;
  Vec3 size;
  SurfaceKind surface;
};
constexpr Obstacle OBSTACLES[] = {
    {"stone_wall", {6.0, 0.88, 0.66}, SurfaceKind::MASONRY},
    {"fountain", {4.52, 0.5, 4.52}, SurfaceKind::MASONRY},
    {"truck_wreck", {2.06, 1.33, 4.9}, SurfaceKind::METAL},
    {"rock", {2.4, 0.51, 1.38}, SurfaceKind::MASONRY},
};
// Vehicles drive over them, shells hit them.
constexpr const char* SMALL_PROPS[] = {"fence", "crate", "barrels", "sandbags", "pole", "lamp", "sign"};
// STREET_CELL is the edge of the squares by which build_props gathers props under one node.
constexpr double STREET_CELL = 30, LAMP_HEIGHT = 3.75;  // m

// Slim, or vehicles drive through it: it gives way before the camera instead of stopping it.
constexpr const char* IN_THE_WAY[] = {"pole", "lamp", "sign", "hay", "stall", "well", "fountain"};

// ---- Plants

const Color CANOPY_TINT{0.94, 0.96, 0.9};
constexpr double PATCH = 48;  // m

// By the level of trees.
constexpr double NEAR_RANGE[] = {0, 38, 64, 92};  // m
constexpr double LEAF_WIND[] = {0, 0, 0.1, 0.17};

// By the level of grass.
constexpr double GRASS_RANGE[] = {22, 40, 65, 95};   // m
constexpr double SPACING[] = {2.8, 2.3, 1.6, 1.25};  // m
constexpr double MEADOW_WIND[] = {0, 0.22, 0.5, 0.72};
constexpr int YARD_TUFTS[] = {1, 4, 10, 12};
constexpr double VERGE_STRIDE[] = {5.0, 2.6, 1.3, 0.95};  // m
// The zeros are not reached: sow_verge lays gravel from level 2 on, and show_gravel returns when
// there is none.
constexpr double GRAVEL_RANGE[] = {0, 0, 30, 56};         // m

Vec2 direction(Random& random) {
  const double angle = random.real(0, TAU);
  return {std::cos(angle), std::sin(angle)};
}

}  // namespace

// The model must be among the plan's, since the lookup is dereferenced untested. `shift` is the
// parent's position; taking it off the world position keeps the thing in its place under a parent
// that is not at the origin.
Node3D& BorderTown::place(Node& parent, const TownPlan::Thing& thing, const Vec3& shift) {
  Node3D& made = parent.add(plan_->models.find(thing.model)->second->make_nodes());
  made.set_name(thing.model);
  made.set_pose(pose_at(on_ground(thing.at) - shift, {0, thing.yaw, 0}));
  // The tint comes from the position, so it stays the same on each run and uses up no random
  // numbers. At (10, -20) the sum is 10, which is then wrapped to the number of plasters.
  const int tint = int(std::abs(thing.at.x * 7 + thing.at.y * 3)) % int(PLASTERS.size());
  const bool gives_way = std::ranges::count(IN_THE_WAY, thing.model) > 0;
  const auto dress = [this, tint, gives_way](MeshNode& part) {
    for (int i = 0; i < part.mesh->size(); ++i) {
      if (!part.mesh->material(i)) continue;
      const MaterialRef paint = finished(*part.mesh->material(i), tint);
      // Glowing surfaces keep their ordinary paint even on things that give way before the camera.
      part.set_surface_material(i, gives_way && paint->emission == Color{0, 0, 0} ? on_post(paint) : paint);
    }
  };
  // A model may be a single mesh or a tree of them, so the node itself is dressed as well as the
  // parts below it.
  if (auto* whole = dynamic_cast<MeshNode*>(&made)) dress(*whole);
  for (MeshNode* part : made.below<MeshNode>()) dress(*part);
  return made;
}

// Each mesh is made into what shells strike once.
void BorderTown::stop_shots(MeshNode& part, SurfaceKind surface) {
  // This refers to the entry in the map, so filling it below keeps the shape for the next part
  // with the same mesh. The key is a bare address: a mesh must live as long as its entry, or
  // another at that address would get the wrong shape.
  Shape& outline = outlines_[part.mesh.get()];
  if (!outline) {
    std::vector<Vec3> triangles;
    for (int i = 0; i < part.mesh->size(); ++i) {
      const MeshSurface& side = part.mesh->surface(i);
      // Corners are looked up through the surface, which gives a plain list of points in triangle
      // order, with shared points repeated.
      for (std::size_t corner = 0; corner < side.corner_count(); ++corner)
        triangles.push_back(side.positions[side.corner(corner)]);
    }
    outline = Shape::mesh(triangles);
  }
  StaticBody& solid = part.add<StaticBody>("Outline");
  solid.set_layer(Layers::SCENE_ONLY);
  solid.set_mask(0);
  solid.add_shape(outline);
  surface_marks(solid).surface = surface;
}

void BorderTown::build_houses() {
  for (const TownPlan::Thing& house : plan_->buildings) {
    Node3D& made = place(*this, house);
    const double height = wall_height(house.model);
    const Vec2& size = house.footprint;
    // Lowered by 0.06, the box reaches slightly into the ground: with a height of 5.9 it spans
    // -0.06 to 5.84.
    add_solid(made, {size.x, height, size.y}, height / 2 - 0.06, SurfaceKind::MASONRY);
    // The box ends near the top of the walls, so shells would pass through roofs and gables. Parts
    // that rise above the walls therefore get their exact outline too.
    for (MeshNode* part : made.below<MeshNode>())
      if (part->mesh->bounds().high.y > height) stop_shots(*part, SurfaceKind::MASONRY);
    keep_cameras_out(*this, made, Roof::PITCHED);

    if (!hides_by_houses_ || is_open_ruin(house.model)) continue;
    // Thin panels just within the side walls. For a house 10 wide they stand at x = ±4.83 with the
    // outer face at 4.92, so they do not stick out and hide things in plain view.
    for (const double side : {-1.0, 1.0})
      add_occluder(made, {0.18, height - 0.14, 0.54 * size.y - 1.56},
                   {side * (size.x / 2 - 0.17), height / 2, 0});
    // A third panel stands at the low z end. A plain shed goes without it; "shed_breach" has
    // already been left out as a ruin.
    if (house.model != "shed")
      add_occluder(made, {0.54 * size.x - 1.56, height - 0.14, 0.18}, {0, height / 2, 0.17 - size.y / 2});
  }
}

void BorderTown::build_props() {
  std::map<Cell, Node3D*> streets;
  for (const TownPlan::Thing& prop : plan_->props) {
    const Cell square{cell(prop.at.x, STREET_CELL), cell(prop.at.y, STREET_CELL)};
    // A square seen for the first time yields a null pointer, and the reference lets the new node
    // be stored right in the map. The node of square (2, 0) stands at (60, 0, 0).
    Node3D*& street = streets[square];
    if (!street) {
      street = &add<Node3D>("Street props");
      street->set_position(Vec3(square.x, 0, square.y) * STREET_CELL);
    }
    Node3D& made = place(*street, prop, street->position());
    if (prop.model == "lamp") add_street_lamp(on_ground(prop.at) + UP * LAMP_HEIGHT, LAMP_HEIGHT);
    const auto obstacle = std::ranges::find(OBSTACLES, prop.model, &Obstacle::model);
    if (obstacle != std::end(OBSTACLES)) {
      // The box is sunk by 0.05. A stone wall 0.88 high gets its centre at 0.39 and spans -0.05 to
      // 0.83; that upper edge also decides its layer.
      const double height = obstacle->size.y - 0.05;
      add_solid(made, obstacle->size, height - obstacle->size.y / 2, obstacle->surface)
          .set_layer(Layers::prop(height));
      // The occluder is smaller than the wall in each direction, so it hides nothing that shows
      // past the wall's edges.
      if (hides_by_houses_ && prop.model == "stone_wall")
        add_occluder(made, {5.94, 0.75, 0.55}, {0, 0.39, 0});
    } else if (std::ranges::count(SMALL_PROPS, prop.model)) {
      const SurfaceKind surface = prop.model == "lamp" ? SurfaceKind::METAL : SurfaceKind::TIMBER;
      if (auto* whole = dynamic_cast<MeshNode*>(&made)) stop_shots(*whole, surface);
      for (MeshNode* part : made.below<MeshNode>()) stop_shots(*part, surface);
    }
  }
  // Batching comes after the loop because each recipe is built from a street with its props in
  // place.
  if (!RunFacts::has("android")) return;
  for (const auto& [square, street] : streets) {
    const VisualBatches::Recipe recipe = VisualBatches::build(*street);
    VisualBatches::add_reduced(recipe, street);
    VisualBatches::install(*street, recipe);
  }
}

// ---- Plants: the same on every run at the same level, and those that can hide somebody at every level

struct BorderTown::Planting {
  // Must stay the first member: plan, inner and level are initialised from it, and members are
  // initialised in the order of declaration.
  BorderTown& town;
  const TownPlan& plan = *town.plan_;
  const Rect inner = town.bounds.grown(-2);
  const int level = town.grass_;
  // Bushes draw from their own numbers because the grass draws differ by level. Trees share
  // `random` with the grass but are planted before it, so they too stand in the same places at
  // every level.
  Random random{2'176'409}, bushes{6'023'117};

  std::array<Plants::Placements, 3> trees;
  std::array<Plants::Placements, 4> cover;  // grass and bushes
  Plants::Placements gravel;

  void plant_bushes();
  // In this order, since all draw from the same random numbers.
  void plant_groves();
  void plant_yard_trees();
  void sow_meadows();  // thick in some places and none in others
  void sow_verges();   // of field roads
  void sow_yards();

  void show_trees();
  void show_cover();
  void show_gravel();

 private:
  // This draws from `random` as well, so one more or one fewer plant shifts whatever is sown
  // afterwards. Bushes must go through plant_bush instead.
  Transform standing(const Vec2& point, const Vec3& scale) {
    return Plants::standing(town.on_ground(point), random, scale);
  }
  void plant_bush(const Vec2& point, double size) {
    cover[Plants::SHRUB].push_back(
        Plants::standing(town.on_ground(point), bushes, {1.3 * size, size, 1.3 * size}));
  }
  void plant(int species, const Vec2& point, double size);
  void add_trunk(const Vec2& point, double size);
  void grow(int kind, const Vec2& point, const Vec3& scale) { cover[kind].push_back(standing(point, scale)); }
  void sow_meadow(const Vec2& point);
  void sow_verge(const Vec2& point, const Vec2& inward);
};

void BorderTown::build_plants() {
  Planting plants{*this};
  plants.plant_groves();
  plants.plant_yard_trees();
  // Planting trees has shaded the cover since build_ground applied it, so it is applied to the
  // ground material again.
  cover_->apply(*ground_);
  plants.show_trees();

  plants.plant_bushes();
  plants.sow_meadows();
  plants.sow_verges();
  plants.sow_yards();
  plants.show_cover();
  plants.show_gravel();
}

void BorderTown::Planting::plant(int species, const Vec2& point, double size) {
  trees[species].push_back(standing(point, Vec3(size)));
  // The shaded patch grows with the tree, as its radius is the crown of the species times the
  // size.
  town.cover_->shade(point, Plants::CROWN[species] * size, 0.4);
}

void BorderTown::Planting::add_trunk(const Vec2& point, double size) {
  StaticBody& trunk = town.add<StaticBody>("Trunk");
  // At size 1 the cylinder is 2.4 high around 1.02, so it reaches from 0.18 below the ground to
  // 2.22 above. The part below closes the gap on a slope.
  trunk.set_position(town.on_ground(point) + UP * (1.02 * size));
  trunk.set_layer(Layers::SUPPORT | Layers::FRAIL);
  trunk.set_mask(0);
  trunk.add_shape(Shape::cylinder(0.22 * size, 2.4 * size));
  surface_marks(trunk).surface = SurfaceKind::TIMBER;
}

void BorderTown::Planting::plant_groves() {
  for (const TownPlan::Grove& grove : plan.groves) {
    for (int i = 0; i < grove.trees; ++i) {
      // The root spreads trees evenly over the disc; without it they would crowd the middle. A
      // draw of 0.25 with a reach of 20 m lands 10 m out, and a quarter of the disc's area lies
      // within that.
      const Vec2 way = direction(random), point = grove.at + way * std::sqrt(random.real()) * grove.reach;
      const Color ground = plan.cover_at(point);
      // A try on unsuitable ground is dropped and not repeated, so a grove can have fewer trees
      // than its plan says.
      if (!inner.contains(point) || ground.r > 0.04 || ground.g > 0.04 || ground.b > 0.13) continue;
      const int species = int(random.whole(point.y < 0 ? Plants::PINE : Plants::BIRCH, Plants::OAK));
      const double size = random.real(0.61, 1.21);
      plant(species, point, size);
      add_trunk(point, size);
    }
  }
}

void BorderTown::Planting::plant_yard_trees() {
  // Species alternate by index, so reordering yard_trees changes what grows where. These trees get
  // no trunk body here, unlike those of the groves.
  for (std::size_t i = 0; i < plan.yard_trees.size(); ++i)
    plant(Plants::BIRCH + int(i % 2), plan.yard_trees[i], random.real(0.73, 1.03));
}

// In yards and along the brook.
void BorderTown::Planting::plant_bushes() {
  constexpr int IN_YARD = 3;
  constexpr double ALONG_BROOK = 90, APART = 2.3;  // m
  for (const Vec2& tree : plan.yard_trees) {
    for (int i = 0; i < IN_YARD; ++i) {
      const Vec2 way = direction(bushes), point = tree + way * bushes.real(1.0, 5.4);
      const Color ground = plan.cover_at(point);
      if (ground.r < 0.09 && ground.g < 0.09) plant_bush(point, bushes.real(0.65, 1.26));
    }
  }
  for (double y = ALONG_BROOK; y < inner.high.y; y += APART) {
    for (double x = inner.low.x; x < inner.high.x; x += APART) {
      // Drawn one after the other in named values: as arguments of one call their order would be
      // left to the compiler, and the bushes could differ between platforms.
      const double aside = bushes.real(), along = bushes.real();
      const Vec2 point = Vec2(x, y) + Vec2(aside, along) * APART;
      const Color ground = plan.cover_at(point);
      // The blue band above 0.035 and up to 0.31 picks the ground along the brook; one in ten of
      // the cells that pass gets a bush.
      if (ground.r > 0.09 || ground.g > 0.04 || ground.b <= 0.035 || ground.b > 0.31) continue;
      if (bushes.chance(0.1)) plant_bush(point, bushes.real(0.55, 1.2));
    }
  }
}

void BorderTown::Planting::sow_meadows() {
  const double spacing = SPACING[level];
  // The 8 leaves a margin of 4 m on either side. A field 240 m wide at a spacing of 1.6 gets 145
  // columns, and each try is shifted only within its own cell.
  const Vec2 counts = glm::floor((town.bounds.size() - 8.0) / spacing);
  for (int row = 0; row < int(counts.y); ++row) {
    for (int column = 0; column < int(counts.x); ++column) {
      const double aside = random.real(), along = random.real();
      sow_meadow(town.bounds.low + 4.0 + (Vec2(column, row) + Vec2(aside, along)) * spacing);
    }
  }
}

void BorderTown::Planting::sow_meadow(const Vec2& point) {
  const Color ground = plan.cover_at(point);
  if (ground.r > 0.09 || ground.g > 0.04 || ground.b > 0.31) return;
  const bool in_town = std::abs(point.x) < 87 && std::abs(point.y) < 84;  // where somebody mows it
  // Lies between -1 and 1 and depends on the position alone, so thick and thin places stay where
  // they are at each level.
  const double lush =
      std::sin(0.161 * point.x + 0.78 * std::sin(0.193 * point.y)) * std::cos(0.123 * point.y);
  // With lush at 0.3, level 0 gives a chance of 0.5, the town 0.685 and the fields 0.97. At level
  // 0 nothing grows where lush is 0.1 or less, while the other levels keep a thin cover there.
  const double coverage = level == 0 ? smoothstep(0.1, 0.5, lush)
                          : in_town  ? 0.55 + 0.45 * lush
                                     : 0.85 + 0.4 * lush;
  if (!random.chance(coverage)) return;
  int kind = random.chance(0.16) ? Plants::DRY_GRASS : Plants::FIELD_GRASS;
  if (point.y > 90 && ground.b > 0.035 && random.chance(0.24)) kind = Plants::REEDS;  // along the brook
  const double size = random.real(0.5, 1.1) * (in_town ? 1 : 1.1);
  grow(kind, point, {1.53 * size, size, 1.53 * size});
  // From level 2 on, some field grass gets a lower tuft 0.73 m beside it. These extra draws are
  // one reason why the sequence differs between levels.
  if (level < 2 || kind != Plants::FIELD_GRASS || !random.chance(0.3)) return;
  const Vec2 beside = point + 0.73 * direction(random);
  if (plan.cover_at(beside).r < 0.07) grow(kind, beside, {1.06 * size, 0.64 * size, 1.06 * size});
}

void BorderTown::Planting::sow_verges() {
  const double stride = VERGE_STRIDE[level];
  for (const TownPlan::Road& road : plan.roads) {
    // Paved roads end the loop at once, as the test for dirt is part of its condition.
    for (std::size_t i = 1; road.dirt && i < road.way.size(); ++i) {
      const Vec2 from = plan.junctions[road.way[i - 1]].at, to = plan.junctions[road.way[i]].at;
      const double length = distance(from, to);
      // A unit vector square to the road: a way of (1, 0) gives (0, -1). Multiplied by `edge` it
      // points away from the middle on either side, and by -edge back towards it.
      const Vec2 way = (to - from) / length, out(way.y, -way.x);
      for (int tick = 0; tick < int(length / stride); ++tick) {
        for (const double edge : {-1.0, 1.0}) {
          const double along = (tick + random.real()) * stride;
          // Tufts stand beyond the edge: for a road 4 m wide, between 2.88 and 4.75 m from its
          // middle.
          sow_verge(from + way * along + out * (edge * (road.width / 2 + random.real(0.88, 2.75))),
                    -edge * out);
        }
      }
    }
  }
}

// `inward`: to the middle of the road.
void BorderTown::Planting::sow_verge(const Vec2& point, const Vec2& inward) {
  const Color ground = plan.cover_at(point);
  if (!inner.contains(point) || ground.r > 0.08 || ground.g > 0.06 || ground.b > 0.34) return;
  if (random.chance(0.18)) return;
  const double size = random.real(0.65, 1.3);
  const int kind = random.chance(0.35) ? Plants::DRY_GRASS : Plants::FIELD_GRASS;
  grow(kind, point, {1.44 * size, size, 1.44 * size});
  // A step back towards the road. From a tuft 1 m beyond the edge it ends 0.7 to 2.4 m inside; the
  // chip is laid only if the cover there is red enough to be a track.
  const Vec2 shoulder = point + inward * random.real(1.7, 3.4);
  if (level < 2 || plan.cover_at(shoulder).r <= 0.22 || !random.chance(0.68)) return;
  const double chip = random.real(0.045, 0.105);
  gravel.push_back(standing(shoulder, {chip, 0.58 * chip, chip}));
}

void BorderTown::Planting::sow_yards() {
  for (const Vec2& tree : plan.yard_trees) {
    // The table counts tries, so a yard with much bare or paved ground ends up with fewer tufts.
    for (int i = 0; i < YARD_TUFTS[level]; ++i) {
      const Vec2 way = direction(random), point = tree + way * random.real(1.0, 5.4);
      const Color ground = plan.cover_at(point);
      if (ground.r >= 0.09 || ground.g >= 0.09) continue;
      const double size = random.real(0.65, 1.26);
      grow(Plants::FIELD_GRASS, point, {1.3 * size, size, 1.3 * size});
    }
  }
}

void BorderTown::Planting::show_trees() {
  // Trees have their own setting, apart from the grass level that the sowing uses.
  const int tree_level = Graphics::level(Graphics::TREES);
  for (int species = 0; species < 3; ++species) {
    // With a near range of 0, as at the lowest level, no detailed mesh is loaded and the distant
    // one has to serve at each distance.
    const MeshRef near = NEAR_RANGE[tree_level] > 0
                             ? Plants::mesh(Plants::TREES[species], LEAF_WIND[tree_level], CANOPY_TINT)
                             : nullptr;
    const MeshRef distant = Plants::mesh(Plants::DISTANT_TREES[species], 0, CANOPY_TINT);
    for (const std::vector<Transform>& patch : Plants::patches(trees[species]))
      town.add_trees("Trees", near, distant, patch, NEAR_RANGE[tree_level]);
  }
}

void BorderTown::Planting::show_cover() {
  const MaterialRef meadow = meadow_material(GRASS_RANGE[level], MEADOW_WIND[level]);
  for (int kind = 0; kind < 4; ++kind) {
    const bool bushes = kind == Plants::SHRUB;  // seen from anywhere, as they hide what stands behind them
    const MeshRef mesh = Plants::mesh(Plants::UNDERGROWTH[kind], 0, bushes ? CANOPY_TINT : Color{1, 1, 1});
    // The added 24 is half of PATCH. At level 2 the material gets 65 m but the batch ends at 89,
    // so a large patch is not dropped while its nearer grass is still due.
    for (const std::vector<Transform>& patch : Plants::patches(cover[kind], PATCH))
      town.add_batch("Ground cover", mesh, patch, bushes ? nullptr : meadow,
                     {.end = bushes ? 0 : GRASS_RANGE[level] + 24});
  }
}

void BorderTown::Planting::show_gravel() {
  // Below level 2 there is no gravel, and the rock model need not be loaded.
  if (gravel.empty()) return;
  const MeshRef rock = Plants::mesh(TownPlan::FOLDER + "models/rock.glb");
  for (const std::vector<Transform>& patch : Plants::patches(gravel, PATCH))
    town.add_batch("Roadside gravel", rock, patch, nullptr, {.end = GRAVEL_RANGE[level]});
}

// ---- Beyond the fields

void BorderTown::build_horizon() {
  const HeightGrid& grid = plan_->heights;
  // Columns and rows count points, and there is one gap fewer: 101 columns at 2.5 m span 250 m,
  // which makes half of it 125.
  const Vec2 half = Vec2(grid.columns - 1, grid.rows - 1) * grid.spacing / 2.0;
  const Vec2 &low = bounds.low, &high = bounds.high;
  // The horizon gets the field's own heights and grid spacing, so that the land beyond can join
  // its edge. The height function holds a share of the plan for as long as the horizon keeps it.
  Horizon::Settings around{
      .terrain_edge = [plan = plan_](const Vec2& point) { return plan->heights.at(point); },
      .center = grid.origin + half,
      .half_field = half,
      .seam_step = grid.spacing,
      .woods = {{{low.x - 51, -120}, {50, 99}, 32},
                {{high.x + 83, -233}, {77, 98}, 31},
                {{-235, low.y - 52}, {117, 53}, 42},
                {{148, low.y - 74}, {90, 72}, 40},
                {{low.x - 114, 250}, {80, 131}, 35},
                {{321, high.y + 72}, {84, 49}, 24}},
      .range_landmarks = false,
      .soft_ridges = true,
      .detail = Graphics::level(Graphics::HORIZON),
      .shrub = Plants::mesh(Plants::UNDERGROWTH[Plants::SHRUB])};
  for (std::size_t i = 0; i < 3; ++i)
    around.trees[i] = Plants::mesh(Plants::DISTANT_TREES[i], 0, CANOPY_TINT);
  // The settings are moved, so `around` must be complete, trees included, before this.
  add<Horizon>({}, std::move(around));
}

}  // namespace tess
