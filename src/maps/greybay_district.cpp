/*
 * Builds a city map step by step from a shared, read-only plan, then tells where vehicles start
 * and how they drive. The first step makes the air, materials and ground, and sorts houses and
 * props into eight zones; the steps after it build the zones, then the blocks around the field,
 * and the last one the lanes, plants, hills and lights. Later steps rely on what the first has
 * set. Without a viewer the contacts and lanes are still made, but no pictures. Routes can be
 * asked for once the last step has filled the lanes.
 */
#include "maps/greybay_district.hpp"

#include "engine/physics/world.hpp"
#include "engine/scene/tree.hpp"
#include "ground/ground.hpp"
#include "maps/battle_maps.hpp"
#include "maps/crumpled.hpp"
#include "maps/road_paint.hpp"
#include "maps/upper_floors.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/model/paint/visual_batches.hpp"
#include "world/horizon.hpp"

namespace tess {

namespace {

// Step 0 prepares, steps 1 to 8 build the zones, so the outskirts begin at step 9.
constexpr int ZONES = 8, AFTER_ZONES = 1 + ZONES;
constexpr double ZONE_WIDTH = 62, GROUND_SIDE = 555;  // m

constexpr const char* SMALL_DECOR[] = {"bench",        "cone",  "ac_unit", "refuse_bin",  "hydrant",
                                       "glass_shards", "drain", "manhole", "pallet_stack"};

// What tanks drive over: the rest of it is too heavy, or stands in the ground.
constexpr std::string_view PARKED[] = {"car", "car_red", "car_sand", "van"};

// Zero at the lowest level: no near trees, just distant ones.
constexpr double NEAR_TREES[] = {0, 30, 55, 85};  // m, by the level of trees
constexpr double GRASS_RANGE[] = {0, 36, 55, 80},
                 GRASS_SPACING[] = {0, 1.2, 0.8, 0.62};  // m, by that of grass

// The plan is drawn from above: its y is the z of the world, and `base` the height.
Transform standing(const Vec2& at, double yaw, double base = 0) {
  return pose_at({at.x, base, at.y}, {0, yaw, 0});
}

// A piece of street; `dark`: how much it was mended.
void lay(MeshSurface& surface, const Rect& area, double height = 0, double dark = 0) {
  // The corners are counted from here, so that many pieces can share one surface.
  const auto first = std::uint32_t(surface.positions.size());
  for (const Vec2& p : {area.low, Vec2(area.high.x, area.low.y), area.high, Vec2(area.low.x, area.high.y)}) {
    surface.positions.push_back({p.x, height, p.y});
    surface.normals.push_back(UP);
    // The street effect gets the mending through the red of the corners.
    surface.colors.push_back({dark, 0, 0});
  }
  for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) surface.indices.push_back(first + corner);
}

// Balconies and cornices reach beyond them, over the pavement.
Vec3 size_of_walls(const Mesh& house) {
  constexpr double GROUND_FLOOR = 2;  // m
  Box walls;
  // Width and depth come from the points near the ground, the height from the whole house. Were a
  // balcony counted that makes a 10 m house 11 m wide, the walls would be drawn narrower than the
  // box that stops shells.
  for (int i = 0; i < house.size(); ++i)
    for (const Vec3& point : house.surface(i).positions)
      if (point.y < GROUND_FLOOR) walls.add(point);
  return {walls.size().x, house.bounds().size().y, walls.size().z};
}

// Draws all that stands still below the node with few calls.
std::vector<Handle<Drawable>> merge(Node3D& node) {
  // Nodes that were replaced are freed here: a pointer to one of them must not be used afterwards.
  VisualBatches::Installed installed = VisualBatches::install(node, VisualBatches::build(node));
  for (const Handle<Node3D>& old : installed.replaced)
    if (old) old->free();
  return installed.batches;
}

}  // namespace

GreybayDistrict::GreybayDistrict(std::shared_ptr<const CityPlan> plan) : plan_(std::move(plan)) {
  BattleMaps::introduce(*this, "city");
  bounds = plan_->bounds;
  // With four blocks this makes 14 steps: 0 prepares, 1 to 8 are zones, 9 to 12 blocks, 13
  // finishes.
  build_steps = AFTER_ZONES + int(plan_->outskirts.size()) + 1;
}

void GreybayDistrict::build_step(int step) {
  if (step == 0) return prepare();
  if (step < AFTER_ZONES) return build_zone(zones_[step - 1]);
  if (step < build_steps - 1) return build_outskirts(plan_->outskirts[step - AFTER_ZONES]);
  build_lanes();
  build_objective(plan_->objective, plan_->objective_radius);
  if (seen_) {
    plant_trees();
    if (grass_ > 0) grow_lawns();
    build_hills();
    light_streets();
  }
  // The nodes hold their meshes themselves; the table just spared making a model twice during the
  // build.
  kit_.clear();
}

// ---- Ground

void GreybayDistrict::prepare() {
  // Set first, as the rest of the build asks it. When it is false, walls_ and lamps_ stay null.
  seen_ = !tree()->headless();
  Geometry::paint_world(*this, false);
  light_field(*this);
  auto& air = *first<EnvironmentNode>()->environment;
  air.fog_density = 0.00095;
  air.ambient_energy = 0.46;
  if (seen_) {
    add_clouds();
    build_streets();
    const Texture::Options fine{.filter = Texture::Filter::ANISOTROPIC};
    walls_ =
        Material::make({.name = "surface",
                        .albedo_texture = Texture::load(CityPlan::KIT + "textures/architecture.png", fine),
                        .vertex_colors = true,
                        .vertex_colors_linear = true,
                        .roughness = 0.89,
                        .specular = 0.25});
    if (Graphics::level(Graphics::TERRAIN) > 0) {
      // Has to be set before the first mesh is made: mesh() looks at it to decide whether surfaces
      // need tangents.
      walls_->normal_map = Texture::load(CityPlan::KIT + "textures/architecture_normal.png", fine);
      walls_->normal_strength = 0.25;
    }
    // Copied once the walls are complete, so that the lamps share their pictures. A material of
    // its own lets set_time_of_day brighten what glows and leave the walls alone.
    lamps_ = walls_->copy();
    lamps_->name = "lamps";
    lamps_->emission = rgb(0xffedda);
    lamps_->emission_texture = walls_->albedo_texture;
    lamps_->emission_strength = 0.04;
  }

  StaticBody& ground = add<StaticBody>("City ground");
  ground.set_mask(0);
  // 37 squares of 15 m make the 555 m, from -277.5 to 277.5. They need 38 × 38 corners, whose
  // heights start as zero, in keeping with elevation().
  constexpr int SQUARES = 37;
  ground.add_shape(Shape::field({.origin = Vec2(-GROUND_SIDE / 2),
                                 .spacing = Vec2(GROUND_SIDE / SQUARES),
                                 .columns = SQUARES + 1,
                                 .rows = SQUARES + 1,
                                 .heights = std::vector<float>((SQUARES + 1) * (SQUARES + 1))}));
  SurfaceMarks& marks = surface_marks(ground);
  marks.surface = SurfaceKind::ROAD;
  // Holds the plan itself instead of `this`, so it does not depend on the life of the map. One
  // factor serves both axes: the picture is taken to be square.
  marks.travel_mapped = [plan = plan_](const Vec2& point) {
    const Vec2 pixel = (point - plan->bounds.low) / plan->bounds.size() * double(plan->ground.width() - 1);
    return plan->ground.pixel(int(pixel.x), int(pixel.y)).r > 0.45 ? TravelGround::CONCRETE
                                                                   : TravelGround::ASPHALT;
  };

  build_border(0.85);  // where the barriers close its streets
  const auto zone_of = [this](const Vec2& at) -> Zone& {
    // Four columns in two rows. From a low edge at -124, x = 10 gives 134 / 62 = 2.16, so column
    // 2; with z ≥ 0 that is zone 6. Clamping puts what stands beyond the edge into the outer
    // columns.
    const int column = int(clamp(std::floor((at.x - bounds.low.x) / ZONE_WIDTH), 0, 3));
    return zones_[column + (at.y >= 0 ? 4 : 0)];
  };
  // The zones point into the plan, which stays alive and unchanged as long as this map holds it.
  for (const CityPlan::House& house : plan_->houses) zone_of(house.at).houses.push_back(&house);
  for (const CityPlan::Prop& prop : plan_->props) zone_of(prop.at).props.push_back(&prop);
}

MaterialRef GreybayDistrict::street_paint() const {
  int detail = Graphics::level(Graphics::TERRAIN);
  // The highest detail needs both settings at these levels; terrain alone stops at 3.
  if (detail == 3 && Graphics::level(Graphics::LOD) == 4) detail = 4;
  MaterialRef streets = Material::make(Effect::named("maps/city_streets", detail));
  streets->priority = 2;  // after what stands on them
  const auto plan_of = [](const Image& image) {
    return std::make_shared<Texture>(image, Texture::Options{.filter = Texture::Filter::ANISOTROPIC});
  };
  streets->set("city_plan", TextureRef(plan_of(plan_->surface)));
  streets->set("outskirts_plan", TextureRef(plan_of(plan_->outskirts_surface)));
  streets->set("playable_span", bounds.size().x);
  streets->set("outskirts_span", plan_->outskirts_span);
  streets->set("grass", LAWN);
  const auto picture = [&](const char* input, const char* name) {
    streets->set(input, Texture::load_pattern(CityPlan::KIT + "textures/streets/" + name));
  };
  picture("asphalt", "asphalt.jpg");
  if (detail > 0) picture("paving", "pavement.jpg");
  if (detail >= 2) {
    picture("asphalt_detail", "asphalt_detail.png");
    picture("paving_detail", "pavement_detail.png");
  }
  return streets;
}

void GreybayDistrict::build_streets() {
  // In squares, so that no lamp has to be asked for on streets that it does not light.
  constexpr int SQUARES = 4;
  constexpr std::size_t AROUND = SQUARES * SQUARES;  // what lies around them all
  // Patches lie above the street and lines above patches; at one height they would flicker through
  // each other.
  constexpr double PATCH = 0.006, PAINT = 0.012;     // m above the street
  std::array<MeshSurface, AROUND + 1> surfaces;
  std::array<std::vector<Rect>, AROUND + 1> lines;
  const Vec2 &low = bounds.low, &high = bounds.high;
  const Vec2 square = bounds.size() / double(SQUARES);
  // Counted row by row: square 6 is column 2 of row 1.
  for (std::size_t i = 0; i < AROUND; ++i)
    lay(surfaces[i], Rect::at(low + Vec2(i % SQUARES, i / SQUARES) * square, square));
  const double half = plan_->outskirts_span / 2;
  // The first two strips run the full width, the other two just fill the gap between them, so that
  // the corners are not laid twice.
  for (const Rect& side : {Rect{Vec2(-half), {half, low.y}}, Rect{{-half, high.y}, Vec2(half)},
                           Rect{{-half, low.y}, {low.x, high.y}}, Rect{{high.x, low.y}, {half, high.y}}})
    lay(surfaces[AROUND], side);
  for (const CityPlan::Marking& marking : plan_->markings) {
    const Vec2 place = (marking.area.center() - low) / square;
    const bool inside = bounds.contains(marking.area.center());
    // A marking belongs to the square of its middle, even if it reaches into the next: at (2.6,
    // 1.3) squares from the corner it goes to 2 + 1 × 4 = 6.
    const std::size_t there = inside ? std::size_t(int(place.x) + int(place.y) * SQUARES) : AROUND;
    // White ones are collected and painted as lines later; the others become part of the street's
    // own surface, a little higher and darker.
    if (marking.white > 0)
      lines[there].push_back(marking.area);
    else
      lay(surfaces[there], marking.area, PATCH, marking.dark);
  }

  const MaterialRef streets = street_paint();
  add_ground_material(streets);
  for (std::size_t i = 0; i < surfaces.size(); ++i) {
    add<MeshNode>("City streets", Mesh::make(std::move(surfaces[i])), streets).shadow = Casting::OFF;
    if (!lines[i].empty()) paint_lines(*this, "Road lines", lines[i], PAINT, rgb(0xc7c4ba));
  }
}

// ---- Houses and props

MeshRef GreybayDistrict::mesh(const std::string& model) {
  // The entry is made before the model is looked at, so one without a mesh is remembered as null
  // and not tried again. Needs walls_, hence to be called only when somebody looks.
  const auto [entry, is_new] = kit_.try_emplace(model);
  if (!is_new) return entry->second;
  // The name must be among the plan's models, even if its model is null: the result of the search
  // is not checked.
  const ModelRef& source = plan_->models.find(model)->second;
  const MeshRef first = source ? source->first_mesh() : nullptr;
  if (!first) return nullptr;
  const bool post = model == "street_lamp" || model == "traffic_light";
  const MaterialRef paint = post ? on_post(walls_) : walls_;
  MeshRef painted = Mesh::make();
  for (int i = 0; i < first->size(); ++i) {
    // A copy, since tangents may be added and the model belongs to the shared plan.
    MeshSurface surface = first->surface(i);
    if (walls_->normal_map) make_tangents(surface);
    // Parts whose material has "night" in its name get the lamps' material, through which
    // set_time_of_day reaches them.
    const bool glows = first->material(i) && first->material(i)->name.find("night") != std::string::npos;
    painted->add(std::move(surface), glows ? lamps_ : paint);
  }
  return entry->second = painted;
}

void GreybayDistrict::show_house(Node& parent, const CityPlan::House& house, bool in_background) {
  const MeshRef shape = mesh(house.model);
  if (!shape) return;
  MeshNode& node = parent.add<MeshNode>(house.model, shape);
  // Stretches the model until its walls fill the size in the plan, as the contact box does: walls
  // 10 m wide for a 12 m house are scaled by 1.2. Scaling comes before turning, so it follows the
  // house's own sides.
  node.set_pose(standing(house.at, house.yaw) * scaled(house.size / size_of_walls(*shape)));
  if (in_background)
    node.shadow = Casting::OFF;
  else
    keep_cameras_out(*this, node, Roof::FLAT);
}

MeshNode* GreybayDistrict::show_prop(Node& parent, const CityPlan::Prop& prop) {
  const MeshRef shape = mesh(prop.model);
  if (!shape) return nullptr;
  MeshNode& node = parent.add<MeshNode>(prop.model, shape);
  node.set_pose(standing(prop.at, prop.yaw, prop.base) * scaled(Vec3(prop.scale)));
  node.shadow = Casting::OFF;
  return &node;
}

void GreybayDistrict::park(Node& parent, const CityPlan::Prop& prop, const CityPlan::Solid& solid) {
  Crushable& car =
      add_crushable(parent, standing(prop.at, prop.yaw, prop.base), solid.size * prop.scale, solid.surface);
  if (!seen_) return;
  // Stands at the origin of the car, which already has the place, turn and height; just the scale
  // is still to be given.
  MeshNode* look =
      show_prop(car, {.model = prop.model, .at = {0, 0}, .yaw = 0, .scale = prop.scale, .base = 0});
  // The mesh comes from the kit and is shared with other cars of that model. This one gets another
  // mesh in its place, so the others keep their shape.
  if (look) car.flattened.connect(look, [look] { look->mesh = crumpled(*look->mesh); });
}

void GreybayDistrict::build_zone(const Zone& zone) {
  Node3D& block = add<Node3D>("Street block");
  // One body for each pair of surface and layer, made when the first shape asks for it, instead of
  // one for each house or prop.
  std::map<std::pair<SurfaceKind, std::uint32_t>, StaticBody*> contacts;
  const auto body_of = [&](SurfaceKind surface, std::uint32_t layer) -> StaticBody& {
    auto& body = contacts[{surface, layer}];
    if (!body) {
      body =
          &block.add<StaticBody>(surface == SurfaceKind::MASONRY ? "Building contacts" : "Roadside contacts");
      body->set_layer(layer);
      body->set_mask(0);
      surface_marks(*body).surface = surface;
    }
    return *body;
  };
  for (const CityPlan::House* house : zone.houses) {
    body_of(SurfaceKind::MASONRY, Layers::SUPPORT)
        .add_shape(Shape::box(house->size), standing(house->at, house->yaw, house->size.y / 2));
    // Boxes are placed by their middle, hence half the height in the line above; the picture
    // stands on its foot.
    if (seen_) show_house(block, *house);
  }

  // What stops shells is seen from everywhere, or one would aim through it.
  Node3D &obstacles = block.add<Node3D>("Street obstacles"), &litter = block.add<Node3D>("Street dressing");
  const int detail = Graphics::level(Graphics::LOD);
  for (const CityPlan::Prop* prop : zone.props) {
    const auto solid = plan_->solids.find(prop->model);
    const bool is_solid = solid != plan_->solids.end();
    // Parked cars go straight below the block, not among the obstacles: merged with them, a single
    // car could no longer be crumpled.
    if (is_solid && std::ranges::count(PARKED, prop->model) > 0) {
      park(block, *prop, solid->second);
      continue;
    }
    if (is_solid) {
      const Vec3 size = solid->second.size * prop->scale;
      // The layer depends on how high the top reaches above the street, so one model can land on
      // different layers when its base or scale differs.
      body_of(solid->second.surface, Layers::prop(prop->base + size.y))
          .add_shape(Shape::box(size), standing(prop->at, prop->yaw, prop->base + size.y / 2));
    }
    const bool small = !is_solid && std::ranges::count(SMALL_DECOR, prop->model) > 0;
    if (!seen_ || (detail == 0 && small)) continue;
    // Kept apart because litter alone gets a range below; obstacles stay visible.
    const MeshNode* shown = show_prop(is_solid ? obstacles : litter, *prop);
    if (!shown || !is_solid) continue;
    const Vec2 size(solid->second.size.x, solid->second.size.z);  // the monument is higher
    keep_cameras_out(*this, *shown, Roof::FLAT, Rect::at(-size / 2.0, size));
  }
  if (!seen_) return;
  merge(obstacles);
  merge(litter);
  // After the merge, as it is the merged drawables that need the range; those from before may be
  // gone.
  for (Drawable* view : litter.below<Drawable>())
    view->range = {.end = detail < 2 ? 110.0 : 167.0, .end_margin = 10};
}

void GreybayDistrict::build_outskirts(const CityPlan::Block& block) {
  StaticBody& frontage = add<StaticBody>("Frontage contacts");
  frontage.set_mask(0);
  surface_marks(frontage).surface = SurfaceKind::MASONRY;
  // The front row can be hit from the field, so it has contacts with or without a viewer. What
  // lies behind is just a picture, without contacts or shadows, and can be merged.
  for (const CityPlan::House& house : block.front) {
    frontage.add_shape(Shape::box(house.size), standing(house.at, house.yaw, house.size.y / 2));
    if (seen_) show_house(frontage, house);
  }
  if (!seen_) return;
  Node3D& beyond = add<Node3D>("Outlying city blocks");
  for (const CityPlan::House& house : block.background) show_house(beyond, house, true);
  for (const CityPlan::Prop& prop : block.details) show_prop(beyond, prop);
  merge(beyond);
}

void GreybayDistrict::plant_trees() {
  const int level = Graphics::level(Graphics::TREES);
  // A fixed seed: the trees have the same sizes each time the map is built.
  Random random(970);
  Plants::Placements rows;
  for (const Vec2& tree : plan_->trees)
    rows.push_back(Plants::standing({tree.x, 0, tree.y}, random, Vec3(random.real(0.62, 0.82))));
  // At level 2 that is 55 m, or 46.75 m on mobile. With a range of 0 there is no near mesh, and
  // the distant one stands alone.
  const double range = NEAR_TREES[level] * (mobile_ ? 0.85 : 1);
  const MeshRef near = range > 0 ? Plants::mesh(Plants::TREES[Plants::OAK], 0.08) : nullptr;
  const MeshRef distant = Plants::mesh(Plants::DISTANT_TREES[Plants::OAK]);
  for (const std::vector<Transform>& patch : Plants::patches(rows))
    add_trees("Street trees", near, distant, patch, range);
}

// Nobody has mown them this summer.
void GreybayDistrict::grow_lawns() {
  Random random(971);
  Plants::Placements tufts;
  const Image& ground = plan_->surface;
  const double spacing = GRASS_SPACING[grass_];
  for (double z = bounds.low.y; z < bounds.high.y; z += spacing) {
    for (double x = bounds.low.x; x < bounds.high.x; x += spacing) {
      // Drawn one after the other in a fixed order; as arguments of one call, their order would be
      // up to the compiler. The first two shift the tuft within its square, which hides the grid.
      const double aside = random.real(), along = random.real(), size = random.real(0.2, 0.55);
      const Vec2 at = Vec2(x, z) + Vec2(aside, along) * spacing;
      const Vec2 pixel = (at - bounds.low) / bounds.size() * Vec2(ground.width(), ground.height());
      // Lawns are strongly blue in the surface picture. A fifth of the tufts is left out even
      // there.
      if (ground.pixel(int(pixel.x), int(pixel.y)).b < 0.9 || random.chance(0.2)) continue;
      tufts.push_back(Plants::standing(on_ground(at), random, {1.7 * size, size, 1.7 * size}));
    }
  }
  const MaterialRef paint = meadow_material(GRASS_RANGE[grass_], 0.3, {1.1, 1.08, 1.05});
  // The batches reach 24 m further than the range given to the paint: 104 m for 80.
  for (const std::vector<Transform>& patch : Plants::patches(tufts, 48))
    add_batch("Lawn", Plants::mesh(Plants::UNDERGROWTH[Plants::FIELD_GRASS]), patch, paint,
              {.end = GRASS_RANGE[grass_] + 24});
}

// At the end of the streets.
void GreybayDistrict::build_hills() {
  const double half = plan_->outskirts_span / 2;
  // The horizon begins where the outskirts end, at height 0 like the streets, so that no gap
  // shows. Its seam has 60 steps on each side.
  add<Horizon>({}, Horizon::Settings{.terrain_edge = [](const Vec2&) { return 0.0; },
                                     .center = Vec2(0.0),
                                     .half_field = Vec2(half),
                                     .seam_step = Vec2(half / 30),
                                     .woods = {},
                                     .range_landmarks = false,
                                     .soft_ridges = true,
                                     .detail = std::min(Graphics::level(Graphics::HORIZON), 1)});
}

// ---- Light

void GreybayDistrict::light_streets() {
  constexpr Vec3 HEAD{1.15, 5.9, 0};  // m from the foot
  for (const CityPlan::Prop& prop : plan_->props)
    if (prop.model == "street_lamp")
      add_street_lamp(standing(prop.at, prop.yaw, prop.base) * (HEAD * prop.scale), HEAD.y * prop.scale);
}

void GreybayDistrict::set_time_of_day(TimeOfDay time) {
  // One material for whatever glows, so this changes it everywhere at once. It is null when nobody
  // looks.
  if (lamps_)
    lamps_->emission_strength = time == TimeOfDay::NIGHT ? 1.6 : time == TimeOfDay::DUSK ? 0.45 : 0.04;
}

// ---- Places

Transform GreybayDistrict::spawn_pose(int team, int slot) const {
  const CityPlan::Start& start = plan_->teams[team][slot];
  return standing(start.at, start.yaw);
}

Transform GreybayDistrict::corner_pose(int player, const Vec2& inset) const {
  const CityPlan::Start& start = plan_->alone[player];
  // An inset of (13, 13) leaves the start where it is. (23, 13) moves it 7 m along the street,
  // (13, 23) 3.5 m the other way, and none moves it sideways.
  const double along = 0.7 * (inset.x - 13) - 0.35 * (inset.y - 13);  // its street: beside it stand houses
  Transform pose = standing(start.at, start.yaw);
  pose.origin -= pose.basis[2] * along;
  return pose;
}

Vec3 GreybayDistrict::patrol_point(int player, int step) const {
  constexpr int FIRST[] = {0, 1, 3, 2};  // the ring runs around, the corners are counted row by row
  // Wraps around the ring: with four points, player 2 begins at 3 and goes on to 0. The plan must
  // have at least one point.
  return on_ground(plan_->patrol[std::size_t(FIRST[player] + step) % plan_->patrol.size()]);
}

// ---- Ways

void GreybayDistrict::build_lanes() {
  for (const Vec2& node : plan_->lanes.nodes) {
    // Both lists are filled in the same order, since reachable_lane uses the number of a graph
    // point as an index into lane_points_, and the routes name nodes by the same numbers.
    lane_points_.push_back(on_ground(node));
    lanes_.add_point(lane_points_.back());
  }
  for (const Lanes::Route& route : plan_->lanes.routes)
    for (std::size_t i = 1; i < route.way.size(); ++i)
      lanes_.connect(route.way[i - 1], route.way[i], route.width);
}

bool GreybayDistrict::passage_open(const Vec3& from, const Vec3& to, double width,
                                   const Vec3& blocked) const {
  constexpr double HEIGHT = 0.54, NEXT_TO_IT = 0.4, MARGIN = 0.18;  // m; m²; m on each side
  const Vec3 a{from.x, HEIGHT, from.z}, b{to.x, HEIGHT, to.z};
  // Anything nearer than about 0.63 m counts as reached. This also keeps the direction below from
  // being made out of a length of zero.
  if (length_squared(b - a) < NEXT_TO_IT) return true;
  if (blocked != NOWHERE) {
    const Vec3 obstacle{blocked.x, HEIGHT, blocked.z};
    // Keeps clear of the named obstacle by the full width and 1.8 m: a vehicle 3.5 m wide must
    // pass its middle at 5.3 m or more.
    if (distance(nearest_on_segment(obstacle, a, b), obstacle) < width + 1.8) return false;
  }
  // For a width of 3.6 m the outer rays run 1.98 m to each side of the middle one.
  const Vec3 aside = normalized(cross(b - a, UP)) * (width / 2 + MARGIN);
  RayHit hit;
  for (const double side : {0.0, 1.0, -1.0}) {
    const Vec3 shift = aside * side;
    if (World::current().cast(
            {.from = a + shift, .to = b + shift, .mask = Layers::SUPPORT, .from_inside = true}, hit))
      return false;
  }
  return true;
}

std::optional<Vec3> GreybayDistrict::reachable_lane(const Vec3& point, double width) const {
  constexpr double REACH = 50;  // m
  // Needs at least one lane point; road_route makes sure of that. The nearest is taken at any
  // distance if the way is open; REACH limits just the search that follows.
  const Vec3 nearest = lane_points_[lanes_.nearest(point)];
  if (passage_open(point, nearest, width)) return nearest;
  std::optional<Vec3> found;
  double best = REACH * REACH;
  for (const Vec3& lane : lane_points_) {
    const double away = length_squared(lane - point);
    // Distance is asked first, as it costs far less than casting rays. `best` shrinks with each
    // find, so the nearest open point remains.
    if (away >= best || !passage_open(point, lane, width)) continue;
    best = away;
    found = lane;
  }
  return found;
}

std::vector<Vec3> GreybayDistrict::road_route(const Vec3& start, const Vec3& destination,
                                              const Traveller& who, const Vec3& blocked) const {
  constexpr double STRAIGHT = 45;  // m
  // Further than 45 m it takes the lanes even if the straight way is open.
  if (length_squared(destination - start) < STRAIGHT * STRAIGHT &&
      passage_open(start, destination, who.width, blocked))
    return {destination};
  if (lane_points_.empty()) return {};
  const std::optional<Vec3> source = reachable_lane(start, who.width),
                            target = reachable_lane(destination, who.width);
  // An empty list means that no way was found; a straight drive gives a list with the destination
  // alone.
  if (!source || !target) return {};
  std::vector<Vec3> way = lanes_.route(*source, *target, who, blocked);
  if (way.empty()) return {};
  // If the second point can be reached directly, the first would be a detour, perhaps even
  // backwards.
  if (way.size() >= 2 && passage_open(start, way[1], who.width, blocked)) way.erase(way.begin());
  // Lanes end at their own points, so the last stretch is added unless the destination lies within
  // 1 m of that point.
  if (length_squared(*target - destination) > 1) way.push_back(destination);
  return way;
}

}  // namespace tess
