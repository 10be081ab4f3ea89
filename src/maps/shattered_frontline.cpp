/*
 * Turns a FrontPlan into the map, one build step at a time, and answers where to start and how to
 * drive on it. prepare() comes first, since it makes the ground and sorts the props into the tiles
 * that later steps use; then follow strips of ground with their grass, tiles of props, and at last
 * border, roads and water. Materials that rain darkens and discs of water are collected meanwhile
 * in `wet_` and `waters_`, for set_weather_wetness() to change. road_route() needs `roads_`, which
 * the last step fills.
 */
#include "maps/shattered_frontline.hpp"

#include "effects/fire_effect.hpp"
#include "effects/puffs.hpp"
#include "engine/audio/sound_player.hpp"
#include "engine/physics/world.hpp"
#include "engine/render/particles.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "maps/battle_maps.hpp"
#include "maps/finishes.hpp"
#include "maps/upper_floors.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/paint/visual_batches.hpp"
#include "world/horizon.hpp"
#include "world/terrain.hpp"

namespace tess {

namespace {

constexpr int PHASES = 8;
constexpr double TILE = 52;    // m
constexpr Vec2 WRECK{27, 44};  // it still burns
const Terrain::Palette PALETTE{rgb(0x645b4c), rgb(0x7d715f), rgb(0x64594c), rgb(0x42403b)};

// By the level of grass.
constexpr double GRASS_RANGE[] = {22, 36, 55, 80};  // m
// The side of a square that gets one try at a plant: about 13 tries on 100 square metres at level
// 0, 100 at level 3.
constexpr double GRASS_SPACING[] = {2.8, 2, 1.3, 1};

constexpr double WATER_LEVEL = 0.114;  // m above the middle of a crater

constexpr const char* WEATHERED[] = {"masonry", "plaster", "boards", "brick"};

}  // namespace

ShatteredFrontline::ShatteredFrontline(std::shared_ptr<const FrontPlan> plan) : plan_(std::move(plan)) {
  BattleMaps::introduce(*this, "frontline");
  bounds = plan_->bounds;
  // Step 0 prepares, ROW_STEPS steps lay the ground, PHASES steps place the props, and one
  // finishes.
  build_steps = ROW_STEPS + PHASES + 2;
}

void ShatteredFrontline::build_step(int step) {
  if (step == 0) return prepare();
  if (step <= ROW_STEPS) {
    const int rows = Terrain::sector_rows(plan_->heights), part = step - 1;
    // Multiplying before dividing shares out the rows without gap or overlap: 10 rows in 4 parts
    // would give 2, 3, 2 and 3.
    for (int row = rows * part / ROW_STEPS; row < rows * (part + 1) / ROW_STEPS; ++row)
      Terrain::add_sector_row(*terrain_, "Ground", plan_->heights, row, ground_, 1.5);
    return plant_grass(part);
  }
  if (step < build_steps - 1) {
    // The first of these steps places tiles 0, 8, 16 and so on, the last one 7, 15, 23. With fewer
    // than eight tiles some steps have nothing to place.
    for (std::size_t tile = std::size_t(step - 1 - ROW_STEPS); tile < tiles_.size(); tile += PHASES)
      place(tiles_[tile]);
    if (step == build_steps - 2) build_horizon();
    return;
  }
  build_border();
  // The points go in by the order of the plan, because the routes name them by their number there.
  for (const Vec2& node : plan_->lanes.nodes) roads_.add_point(on_ground(node));
  // A way of 4, 7, 9 connects 4 with 7 and 7 with 9; a single number connects nothing.
  for (const Lanes::Route& route : plan_->lanes.routes)
    for (std::size_t i = 1; i < route.way.size(); ++i)
      roads_.connect(route.way[i - 1], route.way[i], route.width, true);
  build_objective(plan_->objective, plan_->objective_radius);
  build_atmosphere();
}

Color ShatteredFrontline::meadow_color(const Vec2& point) const {
  return PALETTE.meadow(point);
}

// ---- Ground

void ShatteredFrontline::prepare() {
  Geometry::paint_world(*this, false);
  light_field(*this);
  auto& air = *first<EnvironmentNode>()->environment;
  air.fog_color = rgb(0xa6a29a);
  air.fog_density = 0.00155;
  add_clouds();

  terrain_ = &add<StaticBody>("Frontline heightfield");
  soil = {terrain_};
  terrain_->set_mask(0);
  terrain_->add_shape(Shape::field(plan_->heights));
  SurfaceMarks& marks = surface_marks(*terrain_);
  // This function and the next hold their own share of the plan, so they don't depend on the map
  // to keep it alive.
  marks.travel_mapped = [plan = plan_](const Vec2& point) { return plan->ground_at(point); };
  marks.mapped = [plan = plan_](const Vec2& point) {
    const TravelGround ground = plan->ground_at(point);
    if (ground == TravelGround::PUDDLE) return SurfaceKind::WATER;
    // What is neither puddle nor grass counts as soil here, while travel_mapped passes on the
    // finer kinds.
    return ground == TravelGround::GRASS ? SurfaceKind::GRASS : SurfaceKind::SOIL;
  };
  ground_ = Terrain::ground_material(PALETTE, "maps/frontline_ground");
  SurfacePlan(bounds, plan_->cover).apply(*ground_);
  if (Graphics::level(Graphics::TERRAIN) > 0) {
    const auto picture = [](const char* name) {
      return Texture::load_pattern(FrontPlan::KIT + "materials/" + name);
    };
    ground_->set("churned", picture("shell_soil.jpg"));
    ground_->set("road", picture("mud_ruts.jpg"));
  }
  add_ground_material(ground_);

  for (const FrontPlan::Prop& prop : plan_->props) {
    const Vec2 place = prop.at - bounds.low;
    // Squares are counted from the low corner of the bounds: 60 m along x and 10 m along z is
    // square (1, 0). A tile is made with its first prop, so empty squares have none.
    const Cell square{cell(place.x, TILE), cell(place.y, TILE)};
    auto tile = std::ranges::find(tiles_, square, &Tile::place);
    if (tile == tiles_.end()) tile = tiles_.insert(tile, Tile{square, {}});
    // Points into the plan's own list, which `plan_` keeps alive and unchanged while the tiles are
    // in use.
    tile->props.push_back(&prop);
  }
}

// ---- Relics

MaterialRef ShatteredFrontline::wet_copy(const MaterialRef& dry) {
  // Other materials stay shared as they are. These are copied once for each dry one, so that rain
  // changes neither its other users nor the colour that set_weather_wetness() starts from.
  if (!std::ranges::count(WEATHERED, dry->name)) return dry;
  auto& wet = wet_[dry];
  if (!wet) wet = dry->copy();
  return wet;
}

void ShatteredFrontline::place(const Tile& tile) {
  Node3D& group = add<Node3D>("Frontline props");
  // Square (1, 0) has its middle 78 m along x and 26 m along z from the low corner, the same count
  // that prepare() sorted by.
  const Vec2 middle = bounds.low + (Vec2(tile.place.x, tile.place.y) + 0.5) * TILE;
  group.set_position({middle.x, 0, middle.y});
  Node3D &ruins = group.add<Node3D>("Ruins"), &others = group.add<Node3D>("Others");
  for (const FrontPlan::Prop* prop : tile.props) {
    const FrontPlan::Relic& relic = *prop->relic;
    Node3D& made = (relic.has_windows ? ruins : others).add(relic.model->make_nodes());
    made.set_name(prop->name);
    // Relative to the group, which stands at height 0, so the height of the ground goes in
    // unchanged.
    const Vec3 foot = on_ground(prop->at) + UP * prop->lift - group.position();
    made.set_pose(Transform{rotation(UP, prop->yaw), foot} * scaled(Vec3(prop->scale)));
    double width = 0;
    for (const FrontPlan::Solid& solid : relic.solids)
      width = std::max({width, solid.size.x * prop->scale, solid.size.z * prop->scale});
    constexpr double TRUNK = 1.2;  // m; the shells have left nothing slimmer but trees
    // The widest solid decides: 0.5 m at a scale of 1.5 is 0.75 m, a tree. Without solids the
    // width stays 0, which makes no tree.
    const bool is_tree = width > 0 && width < TRUNK;
    const auto dress = [&](MeshNode& part) {
      if (relic.is_litter) part.shadow = Casting::OFF;
      for (int i = 0; i < part.mesh->size(); ++i) {
        if (!part.mesh->material(i)) continue;
        const MaterialRef paint = wet_copy(finished(*part.mesh->material(i)));
        part.set_surface_material(i, is_tree ? on_post(paint) : paint);
      }
    };
    // The root of a model can be a mesh itself, so it is dressed apart from the nodes below it.
    if (auto* whole = dynamic_cast<MeshNode*>(&made)) dress(*whole);
    for (MeshNode* part : made.below<MeshNode>()) dress(*part);
    if (relic.solids.empty()) continue;
    if (relic.has_windows) keep_cameras_out(group, made, Roof::FALLEN);
    StaticBody& cover = group.add<StaticBody>("Cover");  // not stretched with the model
    cover.set_mask(0);
    cover.set_pose({rotation(UP, prop->yaw), foot});
    surface_marks(cover).surface = relic.surface;
    double height = 0;
    for (const FrontPlan::Solid& solid : relic.solids) {
      const Vec3 size = solid.size * prop->scale;
      const Vec2 aside = solid.at * prop->scale;
      // The middle is at 0.4 of the height, so a tenth of the box is sunk in the ground: one 2 m
      // tall reaches from -0.2 to 1.8 m. The height below counts the 0.9 that stand out.
      cover.add_shape(Shape::box(size), at({aside.x, 0.4 * size.y, aside.y}));
      height = std::max(height, 0.9 * size.y + prop->lift);
    }
    // Trees keep SUPPORT, the layer that passage_open() casts its rays against, and are marked
    // frail; for the rest the height decides.
    cover.set_layer(is_tree ? Layers::SUPPORT | Layers::FRAIL : Layers::prop(height));
  }
  for (Node3D* part : {&ruins, &others}) {
    const VisualBatches::Recipe recipe = VisualBatches::build(*part);
    if (part == &others) VisualBatches::add_reduced(recipe, this);  // of ruins, bare bricks would be left
    for (const Handle<Node3D>& old : VisualBatches::install(*part, recipe).replaced)
      if (old) old->free();
  }
  // Set after the batching, so that it reaches the drawables that are left. What casts no shadow,
  // such as litter, ends at this distance.
  const double range = Graphics::level(Graphics::TERRAIN) < Graphics::HIGH ? 103 : 158;
  for (Drawable* part : group.below<Drawable>())
    if (part->shadow == Casting::OFF) part->range = {.end = range, .end_margin = 12};
}

void ShatteredFrontline::set_weather_wetness(double wetness) {
  wetness_ = wetness;
  for (const auto& [dry, wet] : wet_) {
    // Reckoned from the dry material each time, so repeated calls don't add up and 0 brings the
    // dry look back. At 1 a roughness of 0.9 becomes 0.69.
    wet->albedo = dry->albedo.darkened(wetness * 0.22);
    wet->roughness = dry->roughness - wetness * 0.21;
    // Trees wear on_post() of the copy, so the new albedo has to be set before it is handed on.
    on_post(wet)->set("tint", wet->albedo);
  }
  // Full wetness widens the pools by 21 percent; their height stays.
  for (MeshNode* water : waters_) water->set_scale({1 + wetness * 0.21, 1, 1 + wetness * 0.21});
}

// ---- Around it

void ShatteredFrontline::build_horizon() {
  const HeightGrid& grid = plan_->heights;
  // Points have one gap fewer than their number: 101 columns 2 m apart span 200 m, half of which
  // is 100.
  const Vec2 half = Vec2(grid.columns - 1, grid.rows - 1) * grid.spacing / 2.0;
  Horizon& horizon = add<Horizon>(
      {}, Horizon::Settings{.terrain_edge = [plan = plan_](const Vec2& p) { return plan->heights.at(p); },
                            .center = grid.origin + half,
                            .half_field = half,
                            .seam_step = grid.spacing,
                            .woods = {},
                            .range_landmarks = false,
                            .soft_ridges = true,
                            .detail = Graphics::level(Graphics::HORIZON),
                            .palette = PALETTE});

  // A fixed seed gives the same wood each time. One more draw anywhere in the loop would move the
  // trees after it.
  Random random(521'557);
  for (int side = 0; side < 4; ++side) {
    Plants::Placements trees;
    // Sides 0 and 2 lie at the low and high end of x, 1 and 3 at those of z; the other axis is
    // free along the edge.
    const int axis = side % 2;
    for (int i = 0; i < 44; ++i) {
      Vec2 at;
      at[axis] = (side < 2 ? -1 : 1) * (bounds.size()[axis] / 2 + random.real(12, 86));
      at[1 - axis] = random.real(-145, 145);
      const double scale = random.real(0.54, 1.25);
      trees.push_back(Plants::standing({at.x, horizon.height_at(at) - 0.1, at.y}, random, Vec3(scale)));
    }
    // The plan has to hold snapped_tree_01 to snapped_tree_04, one for each side.
    const FrontPlan::Relic& relic = plan_->relics.find("snapped_tree_0" + std::to_string(side + 1))->second;
    const MeshRef mesh = relic.model->first_mesh();
    add_batch("Distant burned wood", mesh, trees, on_post(finished(*mesh->material(0))), {});
  }
}

// What grass there is has not been mown for years; reeds stand round the water.
void ShatteredFrontline::plant_grass(int part) {
  // With a seed of its own, a strip grows the same plants whatever was drawn for the others.
  Random random(std::uint64_t(521'557 + part));
  const Rect strip =
      Rect::at(bounds.low + Vec2(0, bounds.size().y * part / ROW_STEPS), bounds.size() / Vec2(1, ROW_STEPS));
  std::array<Plants::Placements, 4> cover;
  const auto grow = [&](int kind, const Vec2& at, double size) {
    cover[kind].push_back(Plants::standing(on_ground(at), random, {1.6 * size, size, 1.6 * size}));
  };
  const double spacing = GRASS_SPACING[grass_];
  // Keeps the grid 3 m off the bounds, in the first and last strip as well as at the sides.
  for (double z = std::max(strip.low.y, bounds.low.y + 3); z < std::min(strip.high.y, bounds.high.y - 3);
       z += spacing) {
    for (double x = bounds.low.x + 3; x < bounds.high.x - 3; x += spacing) {
      const double aside = random.real(), along = random.real(), size = random.real(0.45, 1.05);
      const Vec2 at = Vec2(x, z) + Vec2(aside, along) * spacing;
      const double lush = std::sin(0.11 * at.x + std::sin(0.17 * at.y)) * std::cos(0.13 * at.y);
      // `lush` lies between -1 and 1. At level 0 nothing grows below 0.1 and everywhere above 0.5,
      // which makes separate patches; at higher levels the chance is 0.5 to 1.
      const double coverage = grass_ == 0 ? smoothstep(0.1, 0.5, lush) : 0.75 + 0.25 * lush;
      if (plan_->ground_at(at) != TravelGround::GRASS || !random.chance(coverage)) continue;
      grow(random.chance(0.3) ? Plants::DRY_GRASS : Plants::FIELD_GRASS, at, size);
    }
  }
  for (const FrontPlan::Puddle& puddle : plan_->puddles) {
    if (!strip.contains(puddle.at)) continue;
    // At level 2 a radius of 3.7 m gets 2 * 2 * 3 = 12 reeds. Level 0 and radii below 1 m get
    // none.
    for (int i = 0; i < 2 * grass_ * int(puddle.radius); ++i) {
      // Stopping at 0.9 of a turn leaves a gap of 36 degrees in the reeds.
      const double turn = 0.9 * random.real(0, TAU), away = puddle.radius * random.real(0.92, 1.3);
      grow(Plants::REEDS, puddle.at + Vec2(std::cos(turn), std::sin(turn)) * away, random.real(0.5, 0.95));
    }
  }
  // Made with the first strip and shared by the later ones.
  if (!grass_paint_) grass_paint_ = meadow_material(GRASS_RANGE[grass_], 0.4, {0.96, 0.965, 0.965});
  for (int kind = 0; kind < Plants::SHRUB; ++kind)
    for (const std::vector<Transform>& patch : Plants::patches(cover[kind], 48))
      add_batch("Withered grass", Plants::mesh(Plants::UNDERGROWTH[kind]), patch, grass_paint_,
                {.end = GRASS_RANGE[grass_] + 24});
}

// A disc of water. Its vertices' alpha is 0 at the shore and 1 where one can't see the ground.
MeshRef ShatteredFrontline::pool(const Vec2& middle, double radius) const {
  // The rings are closer together near the shore, where the alpha changes most. Ring 0 has 32
  // vertices in one spot, so that vertex `side` of a ring is at ring * SIDES + side.
  constexpr double RINGS[] = {0, 0.4, 0.6, 0.72, 0.82, 0.94, 1}, MURKY = 0.05;  // m
  constexpr std::uint32_t SIDES = 32, LAST = std::size(RINGS) - 1;
  constexpr double BAYS = 0.03;  // of its radius: what the shore loses with half of its sides
  const double level = on_ground(middle).y + WATER_LEVEL;
  MeshSurface water;
  for (const double ring : RINGS) {
    for (std::uint32_t side = 0; side < SIDES; ++side) {
      const double turn = TAU * side / SIDES;
      // Whole waves, 2 and 5 to a turn, let the shore close without a step, and the place of the
      // pool shifts them so that pools differ. The outermost ring stays between 0.74 and 1.06 of
      // the radius.
      const double bay = 0.1 * std::sin(2 * turn + middle.x) + 0.06 * std::sin(5 * turn + middle.y);
      const Vec2 away = Vec2(std::cos(turn), std::sin(turn)) * (ring * radius * (0.9 + bay * ring));
      // Water 2 cm deep gives 0.4, and ground above the level a negative number, which is clamped
      // to 0. The other limit below brings the last ring to 0 however deep it is there.
      const double deep = (level - on_ground(middle + away).y) / MURKY;
      water.positions.emplace_back(away.x, 0, away.y);
      water.colors.push_back(Color(1, 1, 1, clamp(std::min(deep, 16 * (1 - ring)), 0, 1)));
    }
  }
  // With one in so many of the sides.
  const auto disc = [](std::uint32_t step) {
    std::vector<std::uint32_t> corners;
    for (std::uint32_t side = 0; side < SIDES; side += step) {
      const std::uint32_t next = (side + step) % SIDES;
      // A fan around the middle, then two triangles for each ring further out. That makes 352 for
      // a step of 1 and 176 for 2; the step has to divide SIDES for the circle to close.
      corners.insert(corners.end(), {0, SIDES + side, SIDES + next});
      for (std::uint32_t ring = 1; ring < LAST; ++ring) {
        const std::uint32_t inner = ring * SIDES, outer = inner + SIDES;
        corners.insert(corners.end(),
                       {inner + side, outer + side, outer + next, inner + side, outer + next, inner + next});
      }
    }
    return corners;
  };
  water.indices = disc(1);
  // The coarser disc uses the same vertices. For a radius of 5 m its error is given as 0.15 m.
  water.reduced.push_back({BAYS * radius, disc(2)});
  water.normals.assign(water.positions.size(), UP);
  return Mesh::make(std::move(water));
}

void ShatteredFrontline::build_atmosphere() {
  const MaterialRef water = Material::make(Effect::named("maps/crater_water"));
  water->name = "shallow_water";
  water->mixing = Material::Mixing::ALPHA;
  water->set("ripples", Texture::load("maps/border_town/finish/grass_variation.png",
                                      {.filter = Texture::Filter::MIPMAPS, .repeat = true}));
  for (const FrontPlan::Puddle& puddle : plan_->puddles) {
    MeshNode& disc = add<MeshNode>("Crater water", pool(puddle.at, puddle.radius), water);
    // The same level from which pool() measured the depth; both have to change together.
    disc.set_position(on_ground(puddle.at) + UP * WATER_LEVEL);
    disc.shadow = Casting::OFF;
    waters_.push_back(&disc);
  }
  // The weather may have been set before the pools and wet copies were made, so it is applied
  // again to what exists now.
  set_weather_wetness(wetness_);

  const auto loop = [this](const char* name, const char* clip, double decibels) -> SoundPlayer& {
    SoundPlayer& player = add<SoundPlayer>(name);
    player.set_clip(Clip::load(clip).looped());
    player.set_bus("Environment");
    player.set_volume(decibels);
    return player;
  };
  loop("Wind", "assets/audio/weather_wind_gust.wav", -32).play();
  SoundPlayer& fire = loop("Burning wreck", "assets/audio/fire_loop.wav", -24);
  fire.set_position(on_ground(WRECK));
  fire.set_reach(4, 17);
  fire.play();

  // Sounds are set up before this; without a screen the flames and smoke are left out.
  if (tree()->headless()) return;
  Node3D& truck = add<Node3D>("Burning truck");
  truck.set_position(on_ground(WRECK));
  add<FireEffect>(
      "Fire",
      FireEffect::Source{.anchor = &truck, .strength = [] { return 2; }, .vent_offset = 1.1, .reach = 4});
  if (Graphics::level(Graphics::SMOKE) == 0) return;
  for (const Vec3& place : {Vec3(-90, 2.5, -174), Vec3(143, 2.5, 87)}) add_smoke(place);
}

// Where it burns beyond the hills.
void ShatteredFrontline::add_smoke(const Vec3& at) {
  constexpr double LIFE = 11;  // s
  static const MeshRef puff = Puffs::cloud(4.5);
  Particles& plume = add<Particles>("Residual dust and smoke", puff);
  // Running for one whole life beforehand shows a full plume from the start. The ramp begins and
  // ends at alpha 0, so puffs neither pop up nor vanish at once.
  plume.emission = {.amount = 24,
                    .life = LIFE,
                    .pre_run = LIFE,
                    .updates = 15,
                    .direction = normalized(Vec3(0.4, 0.92, 0.13)),
                    .spread = 8,
                    .speed = {1.9, 2.3},
                    .acceleration = {0.12, 0.09, 0.035},
                    .angle = {-180, 180},
                    .scale = {1.6, 2.6},
                    .growth = Puffs::growth({{0, 0.35}, {0.4, 0.8}, {1, 1.3}}),
                    .ramp = {{0, rgb(0x35312e).with_alpha(0)},
                             {0.1, rgb(0x35312e).with_alpha(0.9)},
                             {0.5, rgb(0x4c4845).with_alpha(0.6)},
                             {1, rgb(0x77726c).with_alpha(0)}}};
  plume.set_position(at);
  plume.shadow = Casting::OFF;
  plume.start();
}

// ---- Places

Transform ShatteredFrontline::spawn_pose(int team, int slot) const {
  return pose_at(on_ground(plan_->spawns[team][slot]), {0, team == 0 ? 180.0 : 0.0, 0});
}

Vec3 ShatteredFrontline::support_point(int team) const {
  return on_ground(team == 0 ? Vec2(-30, -56) : Vec2(32, 51));
}

Transform ShatteredFrontline::corner_pose(int player, const Vec2& inset) const {
  // Moves in from the corner by what the inset has above 13: (100, -80) with an inset of 20 on
  // both axes gives (93, -73). A smaller inset moves it outwards.
  const Vec2 corner = plan_->alone[player], point = corner - glm::sign(corner) * (inset - 13.0);
  const Vec2 inwards = bounds.center() - point;
  return {facing({inwards.x, 0, inwards.y}), on_ground(point)};
}

// ---- Ways

bool ShatteredFrontline::passage_open(const Vec3& from, const Vec3& to, double width,
                                      const Vec3& blocked) const {
  constexpr double NEXT_TO_IT = 0.75, MARGIN = 0.22, STEP = 1.5, STEEP = 0.49, EYES = 0.65;  // m
  // Tested before the short way below, so that even a near point is refused when something blocks
  // it.
  if (blocked != NOWHERE && distance(nearest_on_segment(blocked, from, to), blocked) < width + 2.2)
    return false;
  const Vec2 a(from.x, from.z), b(to.x, to.z);
  const double way = distance(a, b);
  // Also keeps the division by `way` from meeting zero.
  if (way <= NEXT_TO_IT) return true;
  // At right angles to the way: for a width of 3.6 m the outer lines run 2.02 m from the middle
  // one.
  const Vec2 aside = Vec2(a.y - b.y, b.x - a.x) / way * (width / 2 + MARGIN);
  // A way of 20 m is cut into 14 pieces of 1.43 m. A change of more than 0.49 m over one of them,
  // about 19 degrees, is too steep.
  const int steps = std::max(1, int(std::ceil(way / STEP)));
  RayHit hit;
  for (const double side : {0.0, 1.0, -1.0}) {
    const Vec2 start = a + aside * side, end = b + aside * side;
    double last = elevation(start);
    for (int i = 1; i <= steps; ++i) {
      const double height = elevation(lerp(start, end, double(i) / steps));
      if (std::abs(height - last) > STEEP) return false;
      last = height;
    }
    if (World::current().cast(
            {.from = on_ground(start) + UP * EYES, .to = on_ground(end) + UP * EYES, .mask = Layers::SUPPORT},
            hit))
      return false;
  }
  return true;
}

std::vector<Vec3> ShatteredFrontline::road_route(const Vec3& start, const Vec3& destination,
                                                 const Traveller& who, const Vec3& blocked) const {
  constexpr double STRAIGHT = 50;  // m
  // A near and open destination is the whole answer; the start isn't part of it.
  if (distance(start, destination) < STRAIGHT && passage_open(start, destination, who.width, blocked))
    return {destination};
  std::vector<Vec3> way = roads_.route(start, destination, who, blocked);
  // Saves driving back to the first point of the network when the second can be reached directly.
  if (way.size() > 1 && passage_open(start, way[1], who.width, blocked)) way.erase(way.begin());
  // Here the last leg is tested, and its end dropped when it isn't open, so the way then stops at
  // the point before. A way of one point is left alone.
  if (way.size() > 1 && !passage_open(way[way.size() - 2], way.back(), who.width)) way.pop_back();
  return way;
}

}  // namespace tess
