/*
 * Reads a map's layout, ground picture, height samples and models into one plan, and refuses it
 * with a sentence that tells the problem. The models come first, since the props of the layout
 * point at the kinds of things read before them. The layout is checked as it is read: field size,
 * the ground under it, the number of height samples, the starts of both teams. Once loaded the
 * plan is const, and ground_at answers from its puddles and its ground picture.
 */
#include "maps/front_plan.hpp"

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "maps/finishes.hpp"
#include "maps/shared_plan.hpp"
#include "maps/town_plan.hpp"

namespace tess {

const std::string FrontPlan::FOLDER = "assets/maps/shattered_frontline/",
                  FrontPlan::KIT = "assets/war_environment/";

namespace {

// Null when the file cannot be read. The kind stays in `relics` without a model, and read_layout
// then skips the props that ask for it.
ModelRef read_model(const std::string& path) {
  const Loaded<Bytes> file = Files::read(Files::data(path));
  return file ? Model::read(file.content, path) : nullptr;
}

// A word it does not know, or an empty one, counts as soil.
SurfaceKind surface_named(std::string_view word) {
  if (word == "metal") return SurfaceKind::METAL;
  if (word == "timber") return SurfaceKind::TIMBER;
  return word == "masonry" ? SurfaceKind::MASONRY : SurfaceKind::SOIL;
}

}  // namespace

std::shared_ptr<const FrontPlan> FrontPlan::load() {
  return shared_plan("the shattered frontline", &FrontPlan::read);
}

// Puddles win over the picture, whatever is painted below them.
TravelGround FrontPlan::ground_at(const Vec2& spot) const {
  for (const Puddle& puddle : puddles)
    if (length_squared(spot - puddle.at) < puddle.radius * puddle.radius) return TravelGround::PUDDLE;
  // The low corner falls on pixel 0, the high one on the last: halfway across a picture 1025 wide
  // gives 512.
  const Vec2 place = (spot - bounds.low) / bounds.size() * Vec2(cover.width() - 1, cover.height() - 1);
  const Color ground = cover.pixel(int(place.x), int(place.y));
  // Asked before green, so a pixel with red 0.4 and green 0.5 is gravel.
  if (ground.r > 0.34 || ground.b > 0.53) return TravelGround::GRAVEL;
  return ground.g > 0.32 ? TravelGround::SOIL : TravelGround::GRASS;
}

// ---- Reading

std::string FrontPlan::read() {
  // Before the layout: its props keep pointers to entries of `relics`. A std::map does not move
  // its entries when others are added, but a copied plan would still point into the old one.
  read_relics();
  const Loaded<Value> layout = Json::load(Files::data(FOLDER + "layout.json"));
  if (!layout) return "layout.json is missing or broken";
  if (std::string problem = read_layout(layout.content.dict()); !problem.empty()) return problem;
  constexpr std::int64_t MOST_PIXELS = 4096 * 4096;
  cover = Image::read(Files::data(FOLDER + "surface_mask.png"), MOST_PIXELS);
  if (cover.empty()) return "surface_mask.png is missing or broken";
  for (int tree = 1; tree <= 4; ++tree)
    if (const auto found = relics.find("snapped_tree_0" + std::to_string(tree));
        found == relics.end() || !found->second.model)
      return "its trees are missing";
  return {};
}

void FrontPlan::read_relics() {
  // One box each, its middle on that of the model. The debris below gets none and so becomes
  // litter.
  relics["existing_burned_shop"] = {
      read_model(TownPlan::FOLDER + "models/burned_shop.glb"), {{{10.2, 5.9, 8.6}}}, SurfaceKind::MASONRY};
  relics["existing_truck_wreck"] = {
      read_model(TownPlan::FOLDER + "models/truck_wreck.glb"), {{{2.06, 1.18, 4.8}}}, SurfaceKind::METAL};
  relics["existing_debris"] = {read_model(TownPlan::FOLDER + "models/debris.glb")};
  const Loaded<Value> catalog = Json::load(Files::data(KIT + "catalog.json"));
  for (const Value& value : catalog.content.array()) {
    const Dict entry = value.dict();
    const std::string id = entry.text("id");
    Relic& relic = relics[id];
    // Replaces the whole entry, solids too: an id that comes twice keeps the boxes of the last one
    // instead of gathering both.
    relic = {read_model(entry.text("scene")), {}, surface_named(entry.text("surface"))};
    for (const Value& row : entry.array("solids")) {
      const Array box = row.array();
      // Five numbers: width, height and depth, then x and z of the middle.
      relic.solids.push_back({{box.real(0), box.real(1), box.real(2)}, point_of(box, 3)});
    }
  }
  // After the catalog, so that the kinds from both sources get their flags by the same rules.
  for (auto& [id, relic] : relics) {
    // Stumps have no solids either, but do not count as litter.
    relic.is_litter = relic.solids.empty() && !id.starts_with("stump");
    relic.has_windows = id.starts_with("ruin_") || id.ends_with("burned_shop");
    if (relic.has_windows && relic.model) keep_windows(relic.model->root(), Windows::HOLES);
  }
}

std::string FrontPlan::read_layout(const Dict& layout) {
  const Array area = layout.array("bounds"), grid = layout.array("grid");
  bounds = {point_of(area), point_of(area, 2)};
  const Vec2 size = bounds.size();
  if (std::min(size.x, size.y) < 50 || std::max(size.x, size.y) > 2000) return "its bounds make no field";

  // Clamped as doubles, before they become int: a huge number would not fit. At most 2048 × 2048
  // samples can be asked for.
  heights = {.origin = point_of(grid),
             .spacing = Vec2(grid.real(4)),
             .columns = int(clamp(grid.real(2), 0, 2048)),
             .rows = int(clamp(grid.real(3), 0, 2048)),
             .heights = {}};
  // Samples stand on the corners of the squares: 401 columns 1 m apart cover 400 m.
  const Rect ground = Rect::at(heights.origin, Vec2(heights.columns - 1, heights.rows - 1) * heights.spacing);
  if (heights.spacing.x <= 0 || glm::any(glm::greaterThan(ground.low, bounds.low)) ||
      glm::any(glm::lessThan(ground.high, bounds.high)))
    return "its ground does not cover the field";
  const std::optional<std::vector<double>> samples =
      reals_from(Files::read(Files::data(FOLDER + "heightfield.bin")).content);
  if (!samples || samples->size() != std::size_t(heights.columns) * heights.rows)
    return "heightfield.bin is missing or broken";
  heights.heights = {samples->begin(), samples->end()};

  for (const Value& entry : layout.array("props")) {
    const Array row = entry.array();
    const auto relic = relics.find(row.text(0));
    // An unknown kind, or one without a model, costs its props but not the map.
    if (relic == relics.end() || !relic->second.model) {
      Log::error_once(row.text(0), "the frontline knows no " + row.text(0));
      continue;
    }
    props.push_back(
        {&relic->second, relic->first, point_of(row, 1), row.real(3), row.real(4), row.real(5, 1)});
  }
  for (const Value& entry : layout.array("puddles")) {
    const Array row = entry.array();
    puddles.push_back({point_of(row), row.real(2)});
  }
  for (std::size_t team = 0; team < 2; ++team) {
    for (std::size_t slot = 0; slot < 3; ++slot) {
      // A start that is not given becomes infinite, and so fails the check below.
      spawns[team][slot] = layout.array("spawns").array(team)[slot].vec2(Vec2(INF));
      if (!bounds.contains(spawns[team][slot])) return "a start lies outside of the field";
    }
  }
  for (std::size_t i = 0; i < 4; ++i) alone[i] = layout.array("ffa")[i].vec2();
  objective = layout.array("objectives")[0].vec2();
  objective_radius = layout.real("objective_radius");
  return lanes.read(layout);
}

}  // namespace tess
