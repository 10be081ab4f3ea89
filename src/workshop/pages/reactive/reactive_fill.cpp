/*
 * Plans tiles over armour areas, shows the plan as ghosts and puts it into the design on
 * confirmation. The areas come from a region of the list or from faces the player taps.
 * make_plan() turns them into plan_, which refresh() reads for the readout, the button and the
 * ghosts, and commit() installs, so what is previewed is what is installed. Taps, region changes
 * and sliders lead back to make_plan(), directly or through the form's replan(). Drawing goes
 * through the form's refresh(), which clears the old ghosts first.
 */
#include "workshop/pages/reactive/reactive_fill.hpp"

#include <algorithm>
#include <array>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"
#include "workshop/pages/reactive/tile_ghosts.hpp"

namespace tess {

using namespace ReactiveLayout;

namespace {

constexpr std::string_view NEXT_FACE = "依次点选同一车体或炮塔上的相邻表面。";

// Positions in REGIONS and in AREAS below: the names, the areas and these numbers have to be
// reordered together.
enum Region { MIRRORED = 5, CUSTOM = 6, T90 = 8, ARROW = 9 };
constexpr std::string_view REGIONS[]{"车体正面",     "车体左右侧", "炮塔正面",     "炮塔左右侧", "炮塔顶部",
                                     "左右对称填充", "自定义区域", "T-80BVM 风格", "T-90M 风格", "V 形排列"};

// One group of faces, on the hull or on the turret that the form has chosen as host.
struct Wanted {
  bool turret = false;
  FaceGroup group = FRONT;
};
// The index is not checked, so region has to be a position in REGIONS. MIRRORED asks for the left
// hull side alone, since its plan is made with the mirror setting on. CUSTOM is empty because its
// area comes from a tap.
const std::vector<Wanted>& wanted(int region) {
  static const std::array<std::vector<Wanted>, std::size(REGIONS)> AREAS{{
      {{false, FRONT}},
      {{false, LEFT_SIDE}, {false, RIGHT_SIDE}},
      {{true, FRONT}},
      {{true, LEFT_SIDE}, {true, RIGHT_SIDE}},
      {{true, ROOF}},
      {{false, LEFT_SIDE}},
      {},
      {{true, FRONT}, {true, LEFT_SIDE}, {true, RIGHT_SIDE}},
      {{true, FRONT},
       {true, LEFT_SIDE},
       {true, RIGHT_SIDE},
       {true, ROOF},
       {false, LEFT_SIDE},
       {false, RIGHT_SIDE}},
      {{true, FRONT}},
  }};
  return AREAS[region];
}

// A steep bow has no middle way between its plates: each is filled by itself.
std::vector<Area> plate_by_plate(std::span<const Area> regions) {
  std::vector<Area> plates;
  for (const Area& region : regions) {
    for (const MountFrame& face : region.faces) {
      Area plate = ReactiveLayout::area(region.faces, region.group, &face);
      // Several faces may lead to an area with the same faces, which would otherwise be planned
      // once for each of them.
      const auto same = [&](const Area& known) { return known.same_faces(plate); };
      if (std::ranges::none_of(plates, same)) plates.push_back(std::move(plate));
    }
  }
  return plates;
}

}  // namespace

// In this mode region_ keeps its value but has no say: the areas, the mirroring and the arrow roll
// all ask corner() first.
bool ReactiveFill::corner() const {
  return form_.mode == ReactiveForm::Mode::CORNER;
}
bool ReactiveFill::picks_region() const {
  return corner() || region_ == CUSTOM;
}
// MIRRORED and ARROW mirror even with the editor's switch off. The switch itself counts for every
// region and for corners too.
bool ReactiveFill::mirrored() const {
  return editor_.mirror_enabled || (!corner() && (region_ == MIRRORED || region_ == ARROW));
}

// Region, portion, gap and roll stay, so the next plan starts from the same numbers.
void ReactiveFill::reset() {
  picked_.clear();
  edges_.clear();
  plan_ = {};
}

// ---- The page

void ReactiveFill::draw() {
  if (corner())
    draw_corner();
  else
    draw_region();
  Column& page = editor_.sections();
  // Created empty: refresh(), which the form calls at the end of its draw(), fills in the text and
  // enables the button.
  readout_ = &UI::notice(page, "");
  confirm_ = &UI::prominent(UI::button(page, "确认安装预览", [this] { commit(); }));
  UI::button(page, arranges_ ? "收起排列参数" : "微调范围、间距和方向", [this] {
    arranges_ = !arranges_;
    editor_.rebuild_form();
  });
  if (arranges_) draw_arrangement();
}

void ReactiveFill::draw_region() {
  Column& page = editor_.sections();
  form_.draw_turrets();
  UI::options(page, REGIONS, region_, [this](int entry) {
    region_ = entry;
    // Drops the old region's plan and tapped faces and ends placing. The page is rebuilt before
    // the new plan, because make_plan() ends by writing into the readout and the button. CUSTOM is
    // not planned here: with no face picked yet it would only be refused.
    form_.reset();
    editor_.rebuild_form();
    if (entry != CUSTOM) make_plan();
  }).set_name("Region");
  if (region_ == CUSTOM)
    UI::button(page, "点选区域中心", [this] { start(true); });
  else
    UI::button(page, "预览覆盖", [this] { make_plan(); });
}

void ReactiveFill::draw_corner() {
  Column& page = editor_.sections();
  // start(false) keeps the faces picked so far, so the chain goes on from the last one.
  UI::button(page, picked_.empty() ? "选取相邻表面" : "继续点选相邻面", [this] { start(false); });
  if (picked_.empty()) return;
  UI::button(page, "重新选择表面", [this] {
    form_.reset();
    editor_.rebuild_form();
    start(false);
  });
}

void ReactiveFill::draw_arrangement() {
  // range holds low, high and step in x, y and z. The numbers shape the plan and not the design,
  // hence edits_design is off and an edit ends in a new plan.
  const auto number = [this](const char* title, double value, const Vec3& range, const char* unit,
                             std::function<void(double)> apply) {
    editor_.kit.slider({.title = title,
                        .value = value,
                        .low = range.x,
                        .high = range.y,
                        .step = range.z,
                        .unit = unit,
                        .apply = std::move(apply),
                        .edits_design = false,
                        .after_edit = [this] { form_.replan(); }});
  };
  // Shown in percent but stored as a share: 75 on the slider becomes 0.75.
  number("覆盖宽度", portion_.x * 100, {25, 100, 1}, " %",
         [this](double value) { portion_.x = value / 100; });
  number("覆盖高度", portion_.y * 100, {25, 100, 1}, " %",
         [this](double value) { portion_.y = value / 100; });
  number("模块间距", gap_, {0.008, 0.16, 0.002}, " m", [this](double value) { gap_ = value; });
  number("排列转角", roll_, {-33, 33, 1}, "°", [this](double value) { roll_ = value; });
}

// ---- Picking faces

void ReactiveFill::start(bool afresh) {
  if (afresh) reset();
  form_.start_placing(corner() ? NEXT_FACE : "点选要填充的外部装甲区域。");
}

// Takes the mount under the tap, if there is one, and makes an area of it. The area is added to
// the corner chain or replaces the custom region, and a plan follows at once.
void ReactiveFill::tap(const std::optional<MountSpot>& hit) {
  if (!hit) return editor_.message("成片安装需要选取板面，也可改用单块自由安装。");
  Area area = from_click(context(ReactiveMounts::frames(editor_.context())), *hit);
  if (area.empty()) return;
  const int host = area.host;
  const std::size_t before = picked_.size();
  if (corner()) {
    add_corner(std::move(area));
    // add_corner() shows a refusal only by leaving the size as it was. A refused face then changes
    // neither the host nor the plan.
    if (picked_.size() == before) return;
  } else {
    picked_ = {std::move(area)};
    // A custom region is a single area, so one tap is enough; corner picking stays on for the next
    // face.
    form_.stop_placing();
  }
  // 0 is the hull, while form_.host names a turret: a tap on the hull leaves the chosen turret
  // alone.
  if (host != 0) form_.host = host;
  editor_.rebuild_form();
  make_plan();
}

// Joins the face to the last one picked. Edge i lies between faces i and i + 1, so three faces
// have two edges. Both refusals come before anything is changed.
void ReactiveFill::add_corner(Area area) {
  if (!picked_.empty()) {
    const std::optional<SharedEdge> edge = shared_edge(picked_.back(), area);
    if (!edge) return editor_.message("这个面没有与上一块面相连的转角。请点同一车体或炮塔上的相邻面。");
    if (std::ranges::any_of(picked_, [&](const Area& known) { return known.same_faces(area); }))
      return editor_.message("该面已经在包覆预览中。");
    // Both faces are anchored at the edge they share and take its direction as their seam. A face
    // in the middle of the chain therefore ends up with the values of its later edge.
    picked_.back().anchor = edge->a;
    area.anchor = edge->b;
    picked_.back().seam = area.seam = edge->to - edge->from;
    edges_.push_back(*edge);
  }
  picked_.push_back(std::move(area));
}

// ---- The plan

std::vector<Area> ReactiveFill::region_areas() const {
  const Surfaces surfaces = context(ReactiveMounts::frames(editor_.context()));
  std::vector<Area> areas;
  for (const auto& [turret, group] : wanted(region_)) {
    // Without a turret the host is 0, which would fetch the hull's faces for a turret group.
    if (turret && form_.host == 0) continue;
    Area area = ReactiveLayout::area(surfaces.of(turret ? form_.host : 0), group);
    const auto same = [&](const Area& known) { return known.same_faces(area); };
    if (!area.empty() && std::ranges::none_of(areas, same)) areas.push_back(std::move(area));
  }
  return areas;
}

void ReactiveFill::replan() {
  // With neither a plan nor a picked face, a slider moved before the first preview must not start
  // a plan or bring up a refusal.
  if (!plan_.parts.empty() || !picked_.empty())
    make_plan();
  else
    form_.refresh();
}

// Gathers the areas, plans them with the current settings and ends in the form's refresh() on each
// path, so that readout and ghosts follow a refusal as well.
void ReactiveFill::make_plan() {
  constexpr double ARROW_ROLL = 17;  // °
  editor_.look_from_outside();
  // Only this class's own last refusal is wiped; a different message on show stays.
  if (editor_.production.shown() == refusal_) editor_.message("");  // of another region
  const auto refuse = [this](std::string_view reason) { editor_.message(refusal_ = reason); };
  const std::vector<Area> areas = picks_region() ? picked_ : region_areas();
  // Emptied before the count is checked, so that a refusal also disables the button and removes
  // the old ghosts.
  plan_ = {};
  // A corner needs two faces, anything else one area.
  if (areas.size() < (corner() ? 2 : 1)) {
    refuse(corner() && areas.size() == 1 ? "还需要点选一个相邻表面。" : "此区域没有适合的外部装甲面。");
    return form_.refresh();
  }
  const bool arrow = !corner() && region_ == ARROW;
  const Surfaces surfaces = context(ReactiveMounts::frames(editor_.context()));
  // ARROW takes 17° while the slider stands at 0; a slider at -5 gives -5. Other regions and
  // corners use the slider's value as it is, 0 included.
  const FillSettings settings{.kind = form_.model,
                              .mirror = mirrored(),
                              .chevron = arrow,
                              .roll = arrow && roll_ == 0 ? ARROW_ROLL : roll_,
                              .gap = gap_,
                              .portion = portion_};
  plan_ = plan(areas, editor_.design, surfaces, settings);
  // The second try is only for regions of the list; faces that the player tapped are not split up.
  if (plan_.parts.empty() && !picks_region())
    plan_ = plan(plate_by_plate(areas), editor_.design, surfaces, settings);
  if (plan_.parts.empty())
    refuse("当前区域没有吸附落点。可调整覆盖范围，或切换单块自由安装。");
  else if (corner() && form_.placing())
    editor_.message(NEXT_FACE);
  form_.refresh();
}

namespace {

// Crosses where no armour carries a tile, and the edges that two faces share.
void draw_marks(Node3D& layer, const FillPlan& plan, std::span<const SharedEdge> edges) {
  // The lifts keep the lines from lying in the armour's own surface, where they would flicker or
  // vanish.
  constexpr double LIFT = 0.011, ARM = 0.061, EDGE_LIFT = 0.014;  // m
  const Color gap = hex_color("e1a368"), edge = hex_color("6edccc");
  MeshSurface lines;
  lines.kind = MeshSurface::Kind::LINES;
  for (const auto& [point, normal] : plan.missing) {
    const Vec3 middle = point + normal * LIFT;
    // cross(UP, normal) shrinks towards zero as the normal nears the vertical and could not be
    // normalized. From 0.94, about 20° off the vertical, RIGHT takes its place.
    const Vec3 flat = std::abs(normal.y) < 0.94 ? normalized(cross(UP, normal)) : RIGHT;
    const Vec3 side = normalized(cross(normal, flat));
    // flat and side are perpendicular and of length 1, so each diagonal is 1.41 long and an arm
    // reaches about 0.086 m from the middle.
    for (const Vec3& way : {flat + side, flat - side})
      add_line(lines, middle - way * ARM, middle + way * ARM, gap);
  }
  for (const SharedEdge& shared : edges)
    add_line(lines, shared.from + UP * EDGE_LIFT, shared.to + UP * EDGE_LIFT, edge);
  if (lines.positions.empty()) return;
  const MaterialRef ink = Material::make({.vertex_colors = true, .unshaded = true});
  layer.add<MeshNode>("Marks", Mesh::make(std::move(lines), ink)).shadow = Casting::OFF;
}

std::string plan_text(const FillPlan& plan) {
  std::string text =
      Text::format("预计 %d 块 · %.1f kg · 薄装甲 %d 块", plan.parts.size(), plan.mass, plan.thin);
  std::vector<std::string> issues;
  // Counted by reason, and put on a second line only if there are gaps.
  for (const auto& [reason, count] : plan.issues) issues.push_back(Text::format("%s %d 处", reason, count));
  if (!issues.empty()) text += "\n空缺 · " + Text::join(issues, "、");
  return text;
}

}  // namespace

void ReactiveFill::refresh() {
  if (confirm_) confirm_->set_disabled(plan_.parts.empty());
  if (readout_) {
    readout_->set_text(!plan_.parts.empty() ? plan_text(plan_)
                       : corner()           ? "先选相邻面，再预览。"
                                            : "选择覆盖区域并预览。");
  }
  // Shared edges are drawn even before there is a plan, so that the player sees how the picked
  // faces join.
  if (plan_.parts.empty() && edges_.empty()) return;

  const Shared<MountFrames> frames = ReactiveMounts::frames(editor_.context());
  std::vector<Dict> sound, thin;
  for (const Dict& tile : plan_.parts) {
    const MountFrame* seat = Plate::frame_for(*frames, tile.dict("mount"));
    (seat && seat->armor_mm >= ERA::MIN_BACKING_MM ? sound : thin).push_back(tile);
  }
  Node3D& layer = TileGhosts::layer(editor_.space());
  TileGhosts::draw(layer, sound, *frames, TileGhosts::SOUND);
  TileGhosts::draw(layer, thin, *frames, TileGhosts::THIN);
  draw_marks(layer, plan_, edges_);
}

// ---- Installing it

void ReactiveFill::commit() {
  // A copy, because form_.reset() below empties plan_ while the closing message still needs its
  // count and mass.
  const FillPlan done = plan_;
  // Room is asked for all tiles at once, so that a plan is installed whole or not at all.
  if (done.parts.empty() || !editor_.kit.has_room("armor", done.parts.size())) return;
  // Taken before the insertion: with 20 tiles in the list, the first new one gets index 20 and is
  // selected.
  const int first = int(editor_.design.array("armor").size());
  for (const Dict& tile : done.parts) WeaponLayout::insert(editor_.design, "armor", tile);
  if (mirrored()) pair_tiles(editor_.design, done.parts, *ReactiveMounts::frames(editor_.context()));
  editor_.selected = first;
  editor_.selection.direct = true;
  editor_.selection.cleared = false;
  form_.reset();
  editor_.installed(Text::format("已安装 %d 块爆反 · 新增 %.1f kg", done.parts.size(), done.mass), "mount");
}

void pair_tiles(const Dict& design, std::span<const Dict> tiles, std::span<const MountFrame> frames) {
  constexpr double MIDDLE = 0.04, NEAR = 0.045;  // m
  constexpr int FIRST_PAIR = 100000;
  std::vector<Vec3> places;
  for (const Dict& tile : tiles) places.push_back(Plate::pose(tile, frames).origin);
  for (std::size_t i = 0; i < tiles.size(); ++i) {
    // A tile within 4 cm of the middle plane practically covers its own mirror image and has no
    // twin.
    if (tiles[i].has("pair") || std::abs(places[i].x) < MIDDLE) continue;
    const int opposite = WeaponLayout::paired_id(design.array("turrets"), mount_host(tiles[i]));
    // Starting after i finds each couple once. Tiles that already have a pair are passed over, so
    // none gets two twins, and the first match wins.
    for (std::size_t j = i + 1; j < tiles.size(); ++j) {
      if (tiles[j].has("pair") || mount_host(tiles[j]) != opposite ||
          distance(places[j], mirrored(places[i])) > NEAR)
        continue;
      // Both get the same number, made from the first tile's id: 37 gives 100037.
      for (Dict tile : {tiles[i], tiles[j]}) tile.set("pair", double(FIRST_PAIR + id_of(tiles[i])));
      break;
    }
  }
}

}  // namespace tess
