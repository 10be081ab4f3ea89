/*
 * Describes reactive armour: its models, how their boxes are grouped on a mounted part, and how
 * far they weaken a round. A part's record holds a model number and a layout, which `model_of` and
 * `layout` read within limits; footprint, poses, mass and label all follow from these two and the
 * MODELS table. Chevron groups come from JSON files instead, are read once on first use and are
 * tied to a model by their finish kind. `reduction` and `backing_risk` need no record, only a
 * model number and the circumstances of a hit.
 */
#include "vehicle/outside/era.hpp"

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/log.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess {

// Scales the case to two wings that meet at a seam and reach the edges of the span. With a height
// of 0.5 and an upper share of 0.5 the seam is 0.0045, each wing is 0.24775 high, and their
// centres lie at y = ±0.126125.
std::array<Transform, 2> Chevron::poses(const Vec3& case_size, const Vec2& span) const {
  const double seam = 0.009 * span.y;
  const double upper = span.y * upper_share - seam / 2, lower = span.y * (1 - upper_share) - seam / 2;
  const double across = span.x / case_size.x;
  Transform top = scaled({across, upper / case_size.y, 1});
  // Negative scales in both x and y amount to a half turn about z, not a mirror image, so the
  // faces keep their winding.
  Transform bottom = scaled({-across * lower_width, -lower / case_size.y, 1});  // half a turn
  top.origin.y = (span.y - upper) / 2;
  bottom.origin.y = (lower - span.y) / 2;
  return {top, bottom};
}

}  // namespace tess

namespace tess::ERA {

// clang-format off
const std::array<Model, 7> MODELS = std::to_array<Model>({
    {"ERA_K1", "Kontakt-1（接触-1）", {0.32, 0.2, 0.078}, 7.4, "",
     "轻型盒式模块，对破甲弹提供一次性防护。",
     {.heat = 0.57}, 0.68, 2.0, 0},
    {"ERA_K5", "Kontakt-5（接触-5）", {0.43, 0.26, 0.111}, 18.0, "",
     "厚盖楔形模块，兼顾破甲弹和动能穿甲弹。",
     {.heat = 0.65, .apfsds = 0.21, .apds = 0.19, .ap = 0.13}, 0.85, 3.0, 1},
    {"ERA_RLK", "Relikt（化石）", {0.52, 0.3, 0.144}, 28.5, "",
     "分盖重型模块，提升对动能弹的防护，直接命中的碎甲弹也能触发。",
     {.heat = 0.73, .apfsds = 0.36, .apds = 0.32, .ap = 0.23, .hesh = 0.42}, 1.0, 4.0, 2},
    {"ERA_ARAT_I", "ARAT I（M19）", {0.46, 0.29, 0.116}, 15.8, "assets/reactive_armor/ERA_ARAT_I.glb",
     "带压边和外扣的板式金属盒。",
     {.heat = 0.61}, 0.77, 2.5, 0},
    {"ERA_ARAT_II", "ARAT II（M32）", {0.46, 0.34, 0.153}, 21.6, "assets/reactive_armor/ERA_ARAT_II.glb",
     "外鼓弧面和双侧固定点，瓦片可独立安装。",
     {.heat = 0.68, .apfsds = 0.17, .apds = 0.15, .ap = 0.1}, 0.87, 3.5, 1},
    {"ERA_NOZH", "利刃", {0.55, 0.29, 0.092}, 18.9, "assets/reactive_armor/ERA_NOZH.glb",
     "低轮廓宽面外壳，带压边和短固定耳。",
     {.heat = 0.63, .apfsds = 0.25, .apds = 0.21, .ap = 0.15}, 0.84, 3.0, 1},
    {"ERA_FY5", "反应5（FY-5）", {0.54, 0.32, 0.125}, 24.2, "assets/reactive_armor/ERA_FY5.glb",
     "带折面盖板和分件接缝的宽体模块。",
     {.heat = 0.7, .apfsds = 0.29, .apds = 0.25, .ap = 0.18}, 0.93, 3.6, 2},
});
// clang-format on

namespace {

// Must stay in step with the order of the table, as `supports_layout` and `chevron_wedge` compare
// model numbers with it.
constexpr int RELIKT = 2;  // of MODELS
constexpr std::string_view FOLDER = "assets/reactive_armor/";

// The limits follow the size of the table, so callers can index MODELS with the result unchecked.
int model_of(const Dict& part) {
  return int(part["era"].whole(0, 0, std::ssize(MODELS) - 1));
}

// How the boxes of a group stand side by side.
struct Grid {
  int columns, rows;
  // The share of its pitch that a box takes up; the remainder is the gap to its neighbours.
  Vec2 fill;  // of the pitch
};
Grid grid(Layout layout) {
  switch (layout) {
    case Layout::QUAD:
      return {2, 2, {0.962, 0.955}};
    case Layout::SIDE_PANEL:
      return {3, 1, {0.996, 1}};
    // Meant for the side pack. `cell_poses` deals with single boxes and chevrons before it asks
    // for a grid.
    default:
      return {3, 1, {0.958, 1}};
  }
}

std::vector<Chevron> read_chevrons() {
  std::vector<Chevron> chevrons;
  for (const char* name : {"ERA_K5_V", "ERA_RLK_V"}) {
    const Loaded<Value> file = Json::load(Files::data(std::string(FOLDER) + name + ".json"));
    const Dict record = file.content.dict();
    // A file that is missing or malformed costs only its own group: the error is logged, and
    // `supports_layout` then refuses the chevron for that model.
    if (!record["asset_id"].is_text()) {
      Log::error(std::string("the reactive armour group ") + name + " cannot be read");
      continue;
    }
    chevrons.push_back({.asset_id = record.text("asset_id"),
                        .title = record.text("title"),
                        .thumbnail = record.text("thumbnail"),
                        .finish_kind = int(record.whole("finish_kind")),
                        .width = record.real("width", 0.9),
                        .height = record.real("height", 0.5),
                        .upper_share = record.real("upper_share", 0.5),
                        .lower_width = record.real("lower_width", 1)});
  }
  return chevrons;
}

}  // namespace

std::span<const Chevron> chevrons() {
  // Filled at the first call and left unchanged until the program ends, so the pointers that
  // `chevron_for` hands out stay valid.
  static const std::vector<Chevron> CHEVRONS = read_chevrons();
  return CHEVRONS;
}

// Null if no group was read for the model, which callers have to check. If two groups shared a
// finish kind, the first would win.
const Chevron* chevron_for(int model) {
  const auto found = std::ranges::find(chevrons(), model, &Chevron::finish_kind);
  return found == chevrons().end() ? nullptr : &*found;
}

bool chevron_known(std::string_view asset_id) {
  return std::ranges::find(chevrons(), asset_id, &Chevron::asset_id) != chevrons().end();
}

std::string thumbnail(int model) {
  return std::string(FOLDER) + std::string(MODELS[model].asset_id) + ".png";
}

// ---- Records

Layout layout(const Dict& part) {
  // `new_part` stores no layout for a single box, so a record without the key falls back to 0.
  return Layout(part["era_layout"].whole(0, 0, count_kinds<Layout>() - 1));
}

bool supports_layout(int model, Layout layout) {
  switch (layout) {
    case Layout::QUAD:
      return model != RELIKT;
    case Layout::CHEVRON:
      return chevron_for(model) != nullptr;
    default:
      return true;
  }
}

int skin(const Dict& part) {
  const Layout arrangement = layout(part);
  // A model with its own mesh file, or a group of four, uses skin 0 whatever the layout; elsewhere
  // the skin number equals the layout number.
  if (!MODELS[model_of(part)].model.empty() || arrangement == Layout::QUAD) return 0;
  return int(arrangement);
}

Vec2 default_footprint(int model, Layout layout, bool square) {
  const Vec2 box(MODELS[model].size);
  switch (layout) {
    case Layout::QUAD:
      // The factors leave room for the gaps in `grid`: 2.08 / 2 × 0.962 is about 1, so boxes in a
      // group of four keep nearly their own width. A square group takes its side from the width of
      // the box alone.
      return square ? Vec2(2.08 * box.x) : box * Vec2(2.08, 2.1);
    case Layout::SIDE_PANEL:
      return box * Vec2(3.36, 1.72);
    case Layout::SIDE_PACK:
      return box * Vec2(3.28, 1.63);
    case Layout::CHEVRON:
      if (const Chevron* chevron = chevron_for(model)) return {chevron->width, chevron->height};
      // Without a chevron group the footprint falls back to that of one box.
      return box;
    default:
      return box;
  }
}

Dict new_part(int model, Layout layout, bool square) {
  const Vec2 footprint = default_footprint(model, layout, square);
  Dict part{{"era", double(model)},
            {"p", numbers(Vec3(0.0))},
            {"width", footprint.x},
            {"height", footprint.y},
            {"thickness", MODELS[model].size.z * 1000},
            {"yaw", 0.0},
            {"tilt", 0.0},
            {"roll", 0.0}};
  if (layout != Layout::SINGLE) part.set("era_layout", double(layout));
  if (layout == Layout::CHEVRON) {
    if (const Chevron* chevron = chevron_for(model)) part.set("era_asset", chevron->asset_id);
  }
  return part;
}

std::vector<Transform> cell_poses(const Dict& part) {
  const int model = model_of(part);
  const Vec3 box = MODELS[model].size;
  const Vec2 span{part.real("width"), part.real("height")};
  const Layout arrangement = layout(part);
  // Only width and height stretch the box; its thickness stays that of the model.
  if (arrangement == Layout::SINGLE) return {scaled({span.x / box.x, span.y / box.y, 1})};
  if (arrangement == Layout::CHEVRON) {
    const Chevron* chevron = chevron_for(model);
    // No group means no boxes, so callers must cope with an empty list.
    if (!chevron) return {};
    const std::array<Transform, 2> wings = chevron->poses(box, span);
    return {wings.begin(), wings.end()};
  }
  const auto [columns, rows, fill] = grid(arrangement);
  const Vec2 pitch = span / Vec2(columns, rows);
  std::vector<Transform> cells;
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      Transform& cell = cells.emplace_back(scaled({pitch.x * fill.x / box.x, pitch.y * fill.y / box.y, 1}));
      // Cells run row by row from the lowest y, centred on the part. ERA_K1 in a group of four,
      // 0.6656 × 0.42 m, has a pitch of 0.3328 × 0.21 m, and its first box sits at (-0.1664,
      // -0.105).
      cell.origin = {(column + 0.5) * pitch.x - span.x / 2, (row + 0.5) * pitch.y - span.y / 2, 0};
    }
  }
  return cells;
}

Wedge chevron_wedge(int model) {
  return model == RELIKT ? Wedge{1.2, 1.355, 0.72} : Wedge{0.94, 1.012, 0.65};
}

double mass(const Dict& part) {
  const int model = model_of(part);
  const double box = MODELS[model].mass;
  const Layout arrangement = layout(part);
  switch (arrangement) {
    case Layout::SINGLE:
      return box;
    case Layout::QUAD:
      return 4 * box;
    case Layout::CHEVRON:
      return 2 * box;
    default:  // side groups are cut to any size
      const Vec2 usual = default_footprint(model, arrangement);
      // Mass grows with area, from three boxes at the default footprint. A side group of ERA_K1
      // weighs 22.2 kg at that size and 11.1 kg at half the width. The other layouts weigh the
      // same however they are stretched.
      return 3 * box * part.real("width") * part.real("height") / (usual.x * usual.y);
  }
}

std::string key(const Dict& part, int cell) {
  const std::string key = "era:" + std::to_string(id_of(part));
  // A single box is named by its part alone, as in era:12, while a box in a group adds its cell
  // number, as in era:12:3.
  return layout(part) == Layout::SINGLE ? key : key + ":" + std::to_string(cell);
}

std::string label(const Dict& part) {
  const int model = model_of(part);
  const Layout arrangement = layout(part);
  const Chevron* chevron = arrangement == Layout::CHEVRON ? chevron_for(model) : nullptr;
  std::string label = chevron ? chevron->title : std::string(MODELS[model].name);
  // A chevron carries its own title. If its group could not be read, the label falls back to the
  // model's name and the layout's.
  if (!chevron && arrangement != Layout::SINGLE) label += " · " + std::string(LAYOUT_NAMES[arrangement]);
  return label + "  #" + std::to_string(id_of(part));
}

// ---- Hits

RoundKind incoming_kind(const Round& round) {
  // A round's separate warhead, where it has one, decides how the armour reacts, ahead of the kind
  // of the round itself.
  return round.warhead.value_or(round.kind);
}

double reduction(int model, RoundKind kind, double budget, double facing) {
  constexpr double MIN_BUDGET = 1, MIN_AP_BUDGET = 38, MIN_FACING = 0.24;  // mm, cosine
  // The box has no effect on a round that is nearly spent or that strikes more than about 76° from
  // the normal.
  if (budget <= MIN_BUDGET || facing < MIN_FACING) return 0;
  const Reduction& share = MODELS[model].reduction;
  using enum Arms::RoundTraits::Reactive;
  switch (Arms::round_traits(kind).reactive) {
    case UNIMPEDED:
      return 0;
    case AS_HEAT:
      return share.heat;
    case AS_APFSDS:
      return share.apfsds;
    case AS_APDS:
      return share.apds;
    case AS_AP:
      // Plain armour-piercing rounds need a larger budget than the others before the box counts.
      // Against ERA_K5 a budget of 100 mm gives 0.13, and one of 30 mm gives 0.
      return budget < MIN_AP_BUDGET ? 0 : share.ap;
    case AS_HESH:
      return share.hesh;
  }
  return 0;
}

double backing_risk(int model, double backing_mm) {
  // Falls in a straight line from the model's full backlash with no armour behind the box to 0 at
  // MIN_BACKING_MM; half that backing leaves half the risk. The clamp keeps thicker armour from
  // giving a negative value.
  return MODELS[model].backlash * clamp((MIN_BACKING_MM - backing_mm) / MIN_BACKING_MM, 0, 1);
}

}  // namespace tess::ERA
