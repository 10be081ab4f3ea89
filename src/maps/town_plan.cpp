/*
 * Reads the layout, the ground cover, the models and the heights of a town into one TownPlan,
 * which load() hands out through shared_plan. The layout comes first, since its buildings and
 * props say which models are to be read, its bounds place the heights, and its number of cells
 * tells how many samples to expect. Each reading step returns an empty string when all is well,
 * else a sentence on what is wrong, and the first such sentence ends the reading.
 */
#include "maps/town_plan.hpp"

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "maps/finishes.hpp"
#include "maps/shared_plan.hpp"

namespace tess {

const std::string TownPlan::FOLDER = "assets/maps/border_town/";

std::shared_ptr<const TownPlan> TownPlan::load() {
  return shared_plan("the border town", &TownPlan::read);
}

// The name has to be in the list, for the result of the search is used unchecked. read_layout()
// makes sure only of "west_main" and "east_main".
Vec2 TownPlan::junction(std::string_view name) const {
  return std::ranges::find(junctions, name, &Junction::name)->at;
}

Color TownPlan::cover_at(const Vec2& point) const {
  // Scales the place within the bounds to pixels: in a field 1000 m wide under a cover of 2048
  // pixels, a point 250 m from the low edge falls on column 512.
  const Vec2 place = (point - bounds.low) / bounds.size() * Vec2(cover.width(), cover.height());
  return cover.pixel(int(place.x), int(place.y));
}

// ---- Reading

std::string TownPlan::read() {
  const Loaded<Value> layout = Json::load(Files::data(FOLDER + "layout.json"));
  if (!layout) return "layout.json is missing or broken";
  if (std::string problem = read_layout(layout.content.dict()); !problem.empty()) return problem;

  constexpr std::int64_t MOST_PIXELS = 4096 * 4096;
  cover = Image::read(Files::data(FOLDER + "surface_mask.png"), MOST_PIXELS);
  if (cover.empty()) return "surface_mask.png is missing or broken";

  for (const std::vector<Thing>* things : {&buildings, &props}) {
    for (const Thing& thing : *things) {
      // The first thing of a model makes its entry, later ones find it and are skipped, so that
      // each model is read once.
      const auto [entry, is_new] = models.try_emplace(thing.model);
      if (!is_new) continue;
      const std::string path = FOLDER + "models/" + thing.model + ".glb";
      const Loaded<Bytes> file = Files::read(Files::data(path));
      if (file) entry->second = Model::read(file.content, path);
      // The entry stays null both when the file can't be read and when its content is no model, so
      // one test serves for both.
      if (!entry->second) return "the model " + thing.model + " is missing or broken";
      // Buildings are gone through before props, so a model that serves as both is still treated
      // as a building here.
      if (things == &buildings) keep_windows(entry->second->root(), Windows::HOLES);
    }
  }
  return {};
}

std::string TownPlan::read_layout(const Dict& layout) {
  const Array area = layout.array("bounds");
  // Four numbers: the low corner, then the high one from index 2 on.
  bounds = {point_of(area), point_of(area, 2)};
  const Vec2 size = bounds.size();
  if (std::min(size.x, size.y) < 50 || std::max(size.x, size.y) > 2000) return "its bounds make no field";

  const Array square = layout.array("square"), starts = layout.array("spawns");
  market = point_of(square);
  market_radius = square.real(2);
  for (std::size_t team = 0; team < 2; ++team) {
    for (std::size_t slot = 0; slot < 3; ++slot) {
      // A missing start becomes infinite, which lies in no bounds, so the next line reports it
      // like one that is misplaced.
      spawns[team][slot] = starts.array(team)[slot].vec2(Vec2(INF));
      if (!bounds.contains(spawns[team][slot])) return "a start lies outside of the field";
    }
  }

  // Roads keep the index of a junction instead of its name. So junctions are read before roads,
  // and their order must not change afterwards.
  for (const auto& [name, at] : layout.dict("junctions")) junctions.push_back({name.text(), at.vec2()});
  for (const char* wanted : {"west_main", "east_main"})
    if (!std::ranges::count(junctions, wanted, &Junction::name)) return std::string("no junction ") + wanted;
  // A road is its width, its kind and the names of its junctions in driving order. Any kind but
  // "dirt" leaves the flag false.
  for (const Value& entry : layout.array("roads")) {
    const Array road = entry.array();
    Road& made = roads.emplace_back(Road{road.real(0), road.text(1) == "dirt", {}});
    for (const Value& name : road.array(2)) {
      const auto found = std::ranges::find(junctions, name.text(), &Junction::name);
      if (found == junctions.end()) return "a road leads to " + name.text() + ", which is nowhere";
      made.way.push_back(int(found - junctions.begin()));
    }
  }

  const auto things = [&](const char* key) {
    std::vector<Thing> all;
    for (const Value& entry : layout.array(key)) {
      const Array thing = entry.array();
      all.push_back({thing.text(0), point_of(thing, 1), thing.real(3), point_of(thing, 4)});
    }
    return all;
  };
  buildings = things("buildings");
  props = things("props");
  for (const Value& entry : layout.array("groves")) {
    const Array grove = entry.array();
    // Limited before it becomes an int, so no number in the file can ask for more than 1000 trees.
    groves.push_back({point_of(grove), point_of(grove, 2), int(clamp(grove.real(4), 0, 1000))});
  }
  for (const Value& tree : layout.array("yard_trees")) yard_trees.push_back(tree.vec2());
  return read_heights(int(layout.whole("terrain_cells")));
}

// The file's samples span the bounds from edge to edge. Those of the ground stand on a grid of
// even squares, whose numbers are exact in any precision.
std::string TownPlan::read_heights(int cells) {
  constexpr double UNIT = 0.125;  // m
  if (cells < 8 || cells > 1024 || cells % 8 != 0) return Text::format("%d is no number of cells", cells);
  const Loaded<Bytes> file = Files::read(Files::data(FOLDER + "heightfield.bin"));
  const std::optional<std::vector<double>> samples = reals_from(file.content);
  // Samples stand at both ends of each row of cells: 8 cells need 9 by 9, which is 81.
  const int across = cells + 1;
  if (!samples || samples->size() != std::size_t(across) * across)
    return "heightfield.bin is missing or broken";
  const HeightGrid source{.origin = bounds.low,
                          .spacing = bounds.size() / double(cells),
                          .columns = across,
                          .rows = across,
                          .heights = {samples->begin(), samples->end()}};

  const Vec2 size = bounds.size();
  // Rounded up to a whole eighth, so the square is no narrower than the longer side. With 1000 m
  // and 256 cells, 31.25 eighths become 32, the spacing 4 m and the square 1024 m.
  const double spacing = std::ceil(std::max(size.x, size.y) / (cells * UNIT)) * UNIT;
  const Vec2 center = glm::round(bounds.center() / UNIT) * UNIT;
  // The centre lies on the lattice, and as the cells are a multiple of 8, half the width is a
  // whole number of eighths too. Hence the origin also lies on it.
  heights = {.origin = center - Vec2(spacing * cells / 2),
             .spacing = Vec2(spacing),
             .columns = across,
             .rows = across,
             .heights = {}};
  heights.heights.reserve(samples->size());
  for (int row = 0; row < across; ++row)
    for (int column = 0; column < across; ++column)
      heights.heights.push_back(float(source.at(heights.origin + Vec2(column, row) * spacing)));
  return {};
}

}  // namespace tess
