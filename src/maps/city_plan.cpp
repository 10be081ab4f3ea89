/*
 * Reads the layout, two street images and the building models of a district into one CityPlan.
 * `load` passes the member function `read` to `shared_plan`; `read` takes the layout first, then
 * the images, then the models, because the lists filled by `read_layout` name the models to fetch.
 * Both report failure as text, and an empty string means success. A model that cannot be read is
 * only logged and does not fail the plan.
 */
#include "maps/city_plan.hpp"

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "maps/finishes.hpp"
#include "maps/shared_plan.hpp"

namespace tess {

const std::string CityPlan::FOLDER = "assets/maps/greybay_district/",
                  CityPlan::KIT = "assets/urban_environment/";

namespace {

// The low corner of the field sits at (-123.5, -123.5) whatever the size, so only a field of 247
// by 247 m is centred on the origin.
constexpr double PLAY_EDGE = 123.5;  // m
constexpr int GROUND_PIXELS = 256;

// Columns: 0 model, 1 and 2 place, 3 yaw, 4 to 6 size. A row with a zero or negative side is
// dropped silently.
std::vector<CityPlan::House> houses_of(const Array& rows) {
  std::vector<CityPlan::House> all;
  for (const Value& entry : rows) {
    const Array row = entry.array();
    const Vec3 size{row.real(4), row.real(5), row.real(6)};
    if (std::min({size.x, size.y, size.z}) > 0)
      all.push_back({row.text(0), point_of(row, 1), row.real(3), size});
  }
  return all;
}

std::vector<CityPlan::Prop> props_of(const Array& rows) {
  std::vector<CityPlan::Prop> all;
  for (const Value& entry : rows) {
    const Array row = entry.array();
    all.push_back({row.text(0), point_of(row, 1), row.real(3), row.real(4, 1), row.real(5)});
  }
  return all;
}

// An unknown word counts as masonry.
SurfaceKind surface_named(std::string_view word) {
  if (word == "metal") return SurfaceKind::METAL;
  return word == "soil" ? SurfaceKind::SOIL : SurfaceKind::MASONRY;
}

}  // namespace

std::shared_ptr<const CityPlan> CityPlan::load() {
  return shared_plan("the Greybay district", &CityPlan::read);
}

std::string CityPlan::read() {
  const Loaded<Value> layout = Json::load(Files::data(FOLDER + "layout.json"));
  if (!layout) return "layout.json is missing or broken";
  if (std::string problem = read_layout(layout.content.dict()); !problem.empty()) return problem;

  constexpr std::int64_t MOST_PIXELS = 4096 * 4096;
  surface = Image::read(Files::data(FOLDER + "surface_plan.png"), MOST_PIXELS);
  outskirts_surface = Image::read(Files::data(FOLDER + "outskirts_plan.png"), MOST_PIXELS);
  if (surface.empty() || outskirts_surface.empty()) return "a plan of the streets is missing or broken";
  // This has to follow the check for empty images. The copy is square even if the plan is not.
  ground = surface.resized(GROUND_PIXELS, GROUND_PIXELS);

  // The entry is made before the file is read, so a name is tried once even if it fails, and a
  // failed read leaves a null model under it. The first request also decides whether windows are
  // treated: later ones return early.
  const auto need = [this](const std::string& model, bool has_windows = false) {
    const auto [entry, is_new] = models.try_emplace(model);
    if (!is_new) return;
    const std::string path = KIT + "models/" + model + ".glb";
    const Loaded<Bytes> file = Files::read(Files::data(path));
    if (file) entry->second = Model::read(file.content, path);
    if (!entry->second || !entry->second->first_mesh()) return Log::error("城区模型没有可用网格：" + model);
    if (has_windows) keep_windows(entry->second->root(), Windows::PICTURES);
  };
  for (const House& house : houses) need(house.model, true);
  for (const Prop& prop : props) need(prop.model);
  for (const Block& block : outskirts) {
    for (const House& house : block.front) need(house.model, true);
    for (const House& house : block.background) need(house.model, true);
    for (const Prop& prop : block.details) need(prop.model);
  }
  return {};
}

std::string CityPlan::read_layout(const Dict& layout) {
  const Vec2 size = layout.vec2("size");
  if (std::min(size.x, size.y) < 50 || std::max(size.x, size.y) > 2000) return "its size makes no field";
  bounds = Rect::at(Vec2(-PLAY_EDGE), size);
  // The size check above keeps `size.x` at 2000 or less, so the lower limit cannot pass the upper
  // one. With a width of 247, a span of 100 becomes 247.
  outskirts_span = clamp(layout.real("outskirts_span"), size.x, 2000);
  houses = houses_of(layout.array("buildings"));
  props = props_of(layout.array("props"));
  for (const auto& [name, entry] : layout.dict("colliders")) {
    const Array row = entry.array();
    solids.insert_or_assign(name.text(),
                            Solid{{row.real(0), row.real(1), row.real(2)}, surface_named(row.text(3))});
  }
  for (const Value& entry : layout.array("outskirts")) {
    const Dict block = entry.dict();
    outskirts.push_back({houses_of(block.array("front")), houses_of(block.array("background")),
                         props_of(block.array("details"))});
  }
  for (const Value& entry : layout.array("markings")) {
    const Array row = entry.array();
    markings.push_back({{point_of(row), point_of(row, 2)}, row.real(4), row.real(5)});
  }
  for (const Value& tree : layout.array("trees")) trees.push_back(tree.vec2());

  const Array zone = layout.array("objective");
  objective = point_of(zone);
  objective_radius = zone.real(2);
  const auto start = [](const Array& row) { return Start{point_of(row), row.real(2)}; };
  for (std::size_t team = 0; team < 2; ++team) {
    for (std::size_t slot = 0; slot < 3; ++slot) {
      // `bounds` must be set by now, as each team start is tested against it.
      teams[team][slot] = start(layout.array("teams").array(team).array(slot));
      if (!bounds.contains(teams[team][slot].at)) return "a start lies outside of the field";
    }
    support[team] = layout.array("support")[team].vec2();
  }
  for (std::size_t i = 0; i < 4; ++i) alone[i] = start(layout.array("ffa").array(i));
  for (const Value& entry : layout.array("patrol")) patrol.push_back(entry.vec2());
  if (patrol.size() < 4) return "there is no round to patrol";
  return lanes.read(layout);
}

}  // namespace tess
