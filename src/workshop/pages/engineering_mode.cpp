/*
 * Runs the analysis of the vehicle under edit. An edit drops the cached figures; while the mode is
 * open, a short delay then leads to a compile, an evaluation for the chosen load, and a redraw of
 * the panel and the scene layers. Tabs, picks and toggles change the shared shown_ state and
 * redraw from the figures already held. setup() must run first, and open() and close() bracket the
 * changes to camera, pose and materials so that the editor gets them back.
 */
#include "workshop/pages/engineering_mode.hpp"

#include <algorithm>

#include "engine/core/kind_table.hpp"
#include "engine/scene/timer.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"

namespace tess {

namespace {

constexpr PerKind<AnalysisTab, std::string_view> TAB_NAMES({"重心", "分布", "悬挂", "稳定", "动力", "接地",
                                                            "构成", "惯量", "诊断", "内部"});
constexpr double WAIT = 0.17;  // s after the last edit

Button& toggle(Node& parent, std::string_view text, UI::Action act, bool on = false) {
  Button& button = UI::button(parent, text, std::move(act));
  button.set_toggles(true);
  button.set_on(on);
  return button;
}

// Where the figures find a thing that was picked.
PartName name_of(const Dict& design, const ScenePick& pick) {
  switch (pick.kind) {
    case ScenePick::Kind::HULL:
      return {"hull", 0};
    case ScenePick::Kind::ADD_ON:
      return {"armor", pick.face};
    // A pick carries the turret's id, but the figures go by its place in the list: with ids 4 and
    // 9, a pick of 9 gives index 1. An id not in the design gives an empty name.
    case ScenePick::Kind::TURRET: {
      int index = 0;
      for (const Dict& turret : records(design, "turrets")) {
        if (id_of(turret) == pick.turret) return {"turrets", index};
        ++index;
      }
      return {};
    }
    default:
      // A negative index is raised to 0 so that it can still match a part.
      return {pick.collection, std::max(0, pick.index), pick.side};
  }
}

}  // namespace

// ---- The frame

void EngineeringMode::setup(Workshop& workshop, Control& dock, Control& center) {
  editor_ = &workshop;
  layers_ = &workshop.space().add<AnalysisLayers>("AnalysisLayers");
  layers_->set_visible(false);
  // The position in views_ is cast to and from the camera's enum, so the buttons must stay in the
  // enum's order.
  workshop.space().camera.analysis_view_changed.connect(this, [this](WorkshopCamera::Analysis view) {
    for (int i = 0; i < 4; ++i) views_[i]->set_on(i == int(view));
  });
  build_tools(center);
  build_panel(dock);
}

void EngineeringMode::build_tools(Control& center) {
  Column& tools = center.insert(0, std::make_unique<Column>());
  tools_ = &tools;
  Flow& first = tools.add<Flow>();
  // The panel's present visibility is passed as the wish to fold, which makes the one button work
  // both ways.
  fold_ = &UI::button(first, "收起分析", [this] { fold(panel_->visible()); });
  UI::options(first, Analysis::LOADS, load_, [this](int load) {
    load_ = load;
    // With nothing compiled the load is only remembered; the next compute() shows it.
    if (compiled_) show_load();
  }).set_minimum_size({188, 44});
  constexpr std::string_view VIEWS[]{"常规", "俯视", "侧视", "正视"};
  for (int i = 0; i < 4; ++i) {
    views_[i] = &toggle(
        first, VIEWS[i], [this, i] { editor_->space().camera.analysis_view(WorkshopCamera::Analysis(i)); },
        i == 0);
  }
  inside_button_ = &toggle(first, "内构", [this] {
    inside_ = !inside_;
    show_inside();
  });
  inspections_ = &UI::options(first, {"全部内构", "炮塔内构", "车体内构"}, 0, [this](int view) {
    inspection_ = view;
    show_inside();
  });
  inspections_->set_minimum_size({48 + 4.0 * UI::font_size(16), 44});  // all that it says
  toggle(first, "透明装甲", [this] {
    ghost_ = !ghost_;
    set_ghost(ghost_);
    find_boxes();
    refresh_layers();
  });

  Flow& second = tools.add<Flow>();
  summary_ = &UI::label(UI::panel(second), "", 15, UI::ACCENT);
  constexpr std::string_view FLAGS[]{"重心标记", "支撑面", "负载热力", "当前图层"};
  for (std::size_t i = 0; i < 4; ++i) {
    flags_[i] = &toggle(
        second, FLAGS[i],
        [this, i] {
          shown_.flags[i] = !shown_.flags[i];
          refresh_layers();
        },
        shown_.flags[i]);
  }
  Row& zoom = UI::row(second);
  // The two factors multiply to about 1.00005, so a step out and a step in nearly cancel.
  UI::button(zoom, "−", [this] { editor_->space().camera.zoom(1.13); }).set_minimum_size({44, 44});
  UI::button(zoom, "＋", [this] { editor_->space().camera.zoom(0.885); }).set_minimum_size({44, 44});

  Panel& card = UI::panel(center);
  legend_card_ = &card;
  legend_ = &UI::notice(card, "");
  tools_->set_visible(false);
  legend_card_->set_visible(false);
}

void EngineeringMode::build_panel(Control& dock) {
  Panel& panel = UI::panel(dock);
  panel_ = &panel;
  Column& column = UI::column(panel);
  column.set_minimum_size({320, 0});
  Row& head = UI::row(column);
  UI::label(head, "工程分析", 21, UI::ACCENT).expand();
  UI::button(head, "返回建造", [this] { editor_->navigation.toggle_engineering_analysis(); });
  Grid& grid = column.add<Grid>("AnalysisTabs", 5);
  for (int i = 0; i < 10; ++i) {
    tabs_[i] = &toggle(
        grid, TAB_NAMES[i], [this, i] { choose_tab(i); }, i == tab_);
    tabs_[i]->expand(true, false);
  }
  title_ = &UI::label(column, "", 17);
  UI::line(column);
  scroll_ = &UI::form_scroll(column);
  UI::fill(*scroll_);
  body_ = &UI::column(*scroll_);
  body_->expand(true, false);
  panel.set_visible(false);
}

void EngineeringMode::fold(bool folded) {
  panel_->set_visible(!folded);
  fold_->set_text(folded ? "展开分析" : "收起分析");
}

void EngineeringMode::open() {
  active_ = true;
  camera_ = editor_->space().camera.state();
  // The mode starts from the editor's interior choice but keeps its own copy, which close()
  // compares with the editor's.
  inside_ = editor_->interior_open;
  inspection_ = editor_->interior_view;
  inside_button_->set_on(inside_);
  inspections_->select(inspection_);
  inspections_->set_visible(inside_);
  for (int i = 0; i < 4; ++i) views_[i]->set_on(i == 0);
  tools_->set_visible(true);
  legend_card_->set_visible(true);
  fold(false);
  // invalidate() empties compiled_ even while the mode is closed, so a value still here matches
  // the design and needs no new compile.
  if (compiled_)
    show_load();
  else
    compute();
  tabs_[tab_]->grab_focus();
}

void EngineeringMode::close() {
  active_ = false;
  // Moving the count on makes a pending timer from invalidate() stale, so it won't compute for a
  // closed mode.
  ++timer_;
  set_ghost(false);
  if (model_) model_->body().set_pose(level_);
  layers_->set_visible(false);
  for (Control* control : {tools_, panel_, legend_card_}) control->set_visible(false);
  // The interior view counts as different only if the interior is open here; otherwise the choice
  // in the list shows nothing.
  const bool other = inside_ != editor_->interior_open || (inside_ && inspection_ != editor_->interior_view);
  // Forgetting the model makes the next open() treat even the same one as new, so its level pose
  // is taken and its ghosting applied again.
  model_ = nullptr;
  editor_->space().camera.restore(camera_);
  if (other) editor_->refresh_preview();
}

// Clears the focus and the chosen part, so select_part() must switch tabs before it sets them.
void EngineeringMode::choose_tab(int tab) {
  tab_ = tab;
  for (int i = 0; i < 10; ++i) tabs_[i]->set_on(i == tab);
  shown_.focus.reset();
  shown_.part.reset();
  shown_.boxes.clear();
  using Flag = AnalysisLayers::Shown::Flag;
  // These tabs turn on the layer they depend on; leaving the tab doesn't turn it off again.
  if (tab == STABILITY || tab == PRESSURE) shown_.flags[Flag::SUPPORT] = true;
  if (tab == SUSPENSION) shown_.flags[Flag::LOADS] = true;
  for (std::size_t i = 0; i < 4; ++i) flags_[i]->set_on(shown_.flags[i]);
  scroll_->set_offset({0, 0});
  redraw();
  refresh_layers();
}

void EngineeringMode::show_inside() {
  inspections_->set_visible(inside_);
  inside_button_->set_on(inside_);
  // The paint goes back on before the preview is refreshed, while the ghosted nodes are still
  // those of the current model. The camera view is read before the refresh and set again after it.
  set_ghost(false);
  const WorkshopCamera::Analysis view = editor_->space().camera.analysis();
  editor_->refresh_preview();
  if (view != WorkshopCamera::Analysis::OFF) editor_->space().camera.analysis_view(view);
}

// ---- Results

void EngineeringMode::invalidate() {
  compiled_.reset();
  results_.clear();
  // result_ points into results_, so it must be dropped together with it.
  result_ = nullptr;
  interior_.reset();
  inertia_.clear();
  wheel_.reset();
  shown_.part.reset();
  shown_.focus.reset();
  shown_.boxes.clear();
  if (!active_) return;
  // Every edit starts its own timer with its own number. Three quick edits get, say, 5, 6 and 7;
  // when they fire, timer_ is 7 and only the last one computes.
  after(WAIT, this, [this, turn = ++timer_] {
    if (turn == timer_) compute();
  });
}

void EngineeringMode::compute() {
  if (!active_) return;
  compiled_ = Compiler::compile(editor_->design, {.draft_report = true, .mass_breakdown = true});
  interior_.reset();
  show_load();
}

// Needs compiled_ to hold a value. Evaluations are kept by load, so going back to an earlier load
// costs nothing until the next edit. Without a report result_ stays null, which hides the layers
// and makes picks do nothing.
void EngineeringMode::show_load() {
  result_ = nullptr;
  if (compiled_->report) {
    if (!results_.contains(load_)) results_[load_] = Analysis::evaluate(*compiled_, Analysis::Load(load_));
    result_ = &results_[load_];
  }
  wheel_.reset();
  shown_.part.reset();
  redraw();
  model_changed();
}

void EngineeringMode::model_changed() {
  VehicleModel* model = editor_->space().model();
  if (!active_ || !model) return;
  if (model_ != model) {
    // Both lists are emptied before set_ghost() so that it doesn't restore nodes of the previous
    // model. The level pose is read here, before refresh_layers() can tilt the model.
    ghosts_.clear();
    revealed_.clear();
    model_ = model;
    level_ = model->body().pose();
    set_ghost(ghost_);
    find_boxes();
  }
  refresh_layers();
}

void EngineeringMode::refresh_layers() {
  layers_->set_visible(result_ && model_);
  if (!result_ || !model_) return;
  // Comes first because the layers and the stability figures below use the tilted pose.
  tilt();
  const Transform& stands = model_->body().pose();
  layers_->set_pose(stands);
  shown_.tab = tab_;
  // The transpose of a rotation is its inverse, so this turns the world's downward direction into
  // the vehicle's own frame.
  shown_.projected =
      Balance::stability(result_->balance, result_->center, glm::transpose(stands.basis) * -UP);
  const Dict hull = editor_->design.dict("hull");
  // Half of each dimension plus a tenth of that half: a hull 3 wide and 6 long gives 1.65 by 3.3.
  shown_.quarter = Vec2(hull.real("width"), hull.real("length")) * 0.55;
  layers_->draw(*result_, shown_);
  update_stability();

  constexpr const char* USUAL = "黄色球标为整车重心 · 拖动旋转 · 捏合或滚轮缩放 · 点按查看部件";
  constexpr PerKind<AnalysisTab, const char*> LEGENDS(
      {USUAL, "暖色表示本车占比更大的区域 · 俯视可对照四区",
       "负载  绿 <75%  ·  黄 75–90%  ·  橙 90–100%  ·  红 >100%  ·  灰 未承载或待求",
       "黄线为重力投影 · 绿区有余量 · 橙区临近边缘 · 红区超出支撑", USUAL,
       "颜色随预计履带接地压力升高而变暖 · 单位 kPa", "黄色边框高亮分类部件 · 黄色十字标出部件的质量中心",
       "红 X 俯仰  ·  绿 Y 偏航  ·  蓝 Z 横滚", USUAL, "覆盖率按现有装甲内表面估算 · 区域按各自尺寸计算"});
  legend_->set_text(LEGENDS[tab_]);
}

// It stands on its lowest point, however it leans.
void EngineeringMode::tilt() {
  // Starts from the level pose each time, so repeated calls don't add up.
  Transform pose = level_;
  if (slope_ != Vec2(0.0)) {
    const Basis lean =
        rotation(Vec3(1, 0, 0), radians(slope_.x)) * rotation(Vec3(0, 0, 1), radians(slope_.y));
    pose.basis = lean * level_.basis;
    const Box box = seen_bounds(model_->body());
    // How far the lean pushes the lowest point below its level height. If that point goes from 0
    // to -0.3, the vehicle is raised by 0.3; a negative difference is ignored, so it is never
    // lowered.
    const double lower = transformed(box, level_).low.y - transformed(box, pose).low.y;
    pose.origin.y += std::max(0.0, lower);
  }
  editor_->space().place_vehicle(pose);
}

void EngineeringMode::set_ghost(bool shown) {
  // The former state is undone first, even when ghosting is wanted again. Otherwise the ghost
  // material would be saved as a node's own paint and could not be taken off. Handles whose node
  // is gone are skipped.
  for (const auto& [node, paint] : ghosts_)
    if (node) node->material = paint;
  for (const Handle<Node3D>& node : revealed_)
    if (node) node->set_visible(false);
  ghosts_.clear();
  revealed_.clear();
  if (!shown || !model_) return;
  static const MaterialRef GHOST = Material::make(
      {.albedo = Color{0.61, 0.68, 0.62, 0.23}, .mixing = Material::Mixing::ALPHA, .both_faces = true});
  const auto reveal = [this](Node3D& node) {
    // Nodes already visible are not recorded, so undoing the ghosting hides just those that it
    // revealed.
    if (node.visible()) return;
    node.set_visible(true);
    revealed_.push_back(&node);
  };
  VehicleBody& body = model_->body();
  reveal(body.cabin());
  for (const TurretFrame& turret : body.turrets()) reveal(*turret.interior);
  for (Drawable* drawn : body.shell().below<Drawable>()) {
    ghosts_.emplace_back(drawn, drawn->material);
    drawn->material = GHOST;
  }
}

void EngineeringMode::find_boxes() {
  shown_.boxes.clear();
  if (!shown_.focus || !result_) return;
  std::vector<PartName> names;
  for (const Analysis::Part& part : result_->parts)
    if (part.category == *shown_.focus) names.push_back({part.collection, part.index, part.side});
  shown_.boxes = engineering_bounds(editor_->space(), names);
}

// ---- Choosing

void EngineeringMode::pick(const Vec2& at) {
  if (!result_) return;
  const ScenePick hit = pick_part(editor_->space(), at, ghost_);
  if (!hit) return;
  // A wheel with a slot in the balance opens the suspension tab; one without falls through and is
  // treated as an ordinary part.
  if (hit.collection == "wheels" || hit.collection == "road_wheels") {
    const std::vector<Balance::Slot>& slots = result_->balance.slots;
    const auto slot = std::ranges::find_if(slots, [&](const Balance::Slot& known) {
      return known.road == (hit.collection == "road_wheels") && known.index == hit.index &&
             known.side == hit.side;
    });
    if (slot != slots.end()) return select_wheel(int(slot - slots.begin()));
  }
  const PartName name = name_of(editor_->design, hit);
  std::optional<Analysis::Part> chosen;
  Vec3 moment(0.0);
  int count = 0;
  // Parts sharing a collection and index are merged into one with a mass-weighted centre: 300 at x
  // = 0 and 100 at x = 2 give 400 at x = 0.5. The side is not compared.
  for (const Analysis::Part& part : result_->parts) {
    if (part.collection != name.collection || part.index != name.index) continue;
    if (!chosen) {
      chosen = part;
      // Zeroed so that the first part is added below like the others, not counted twice.
      chosen->mass = 0;
    }
    chosen->mass += part.mass;
    moment += part.center * part.mass;
    ++count;
  }
  if (!chosen) return;
  // With no mass there is nothing to divide by, and the first part's own centre stays.
  if (chosen->mass > 0) chosen->center = moment / chosen->mass;
  // The title is cut at its first separator, or kept whole if it has none, before the suffix is
  // added.
  if (count > 1) chosen->title = chosen->title.substr(0, chosen->title.find(" · ")) + " · 含装载";
  select_part(*chosen);
}

void EngineeringMode::select_part(const Analysis::Part& part) {
  // Copied because the argument may refer to shown_.part, which choose_tab() resets.
  const Analysis::Part chosen = part;
  if (tab_ != PARTS) choose_tab(PARTS);
  shown_.part = chosen;
  shown_.focus = chosen.category;
  find_boxes();
  fold(false);
  scroll_->set_offset({0, 0});
  redraw();
  refresh_layers();
}

void EngineeringMode::select_wheel(int slot) {
  if (tab_ != SUSPENSION) choose_tab(SUSPENSION);
  // An index into the slots of the current result, which is why show_load() clears it when the
  // result changes.
  wheel_ = slot;
  fold(false);
  scroll_->set_offset({0, 0});
  redraw();
}

void EngineeringMode::focus(MassRow::Category category) {
  const Vec2 scrolled = scroll_->offset();
  // Choosing the focused category again clears the focus. The scroll offset is carried across the
  // redraw so that the list stays where it was.
  if (shown_.focus == category)
    shown_.focus.reset();
  else
    shown_.focus = category;
  shown_.part.reset();
  find_boxes();
  redraw();
  scroll_->set_offset(scrolled);
  refresh_layers();
}

// The vehicle's own solids, as they touch the ground on the range.
Basis EngineeringMode::inertia() {
  // Kept by load, since mass and centre change with it; invalidate() empties the store. On a miss,
  // both compiled_ and result_ must be set.
  if (const auto known = inertia_.find(load_); known != inertia_.end()) return known->second;
  struct Measured : VehicleBody {
    using VehicleBody::VehicleBody;
    ArmorShell armor{*this};
  };
  // A separate body is built from the compiled vehicle, leaving the shown model alone. Its
  // contacts, mass and centre must be in place before the inertia is read.
  RigidBody solid;
  Measured& body = solid.add(std::make_unique<Measured>(compiled_->context));
  VehicleModel::dress(body, body.armor, &solid);
  body.add_contacts(solid);
  solid.set_mass(result_->mass);
  solid.set_center(result_->center);
  return inertia_[load_] = solid.inertia();
}

}  // namespace tess
