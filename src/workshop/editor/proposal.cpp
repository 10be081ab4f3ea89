/*
 * Keeps a changed design beside the vehicle until the player confirms or cancels it. present()
 * stores the plan and the camera, then has the editor rebuild its form and preview; draw() fills
 * the drawer, and refresh() sets the highlight, warning text or camera focus. An installation
 * takes the same path, but taps and the height slider can still move its part within the plan's
 * design. commit() writes that design into the editor, while drop() discards it and restores the
 * earlier view.
 */
#include "workshop/editor/proposal.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/hull.hpp"
#include "workshop/editor/part_places.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/shape_operations.hpp"
#include "workshop/planning/snap.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

namespace {

// The player may have turned the view meanwhile.
void look_back(WorkshopCamera& camera, const WorkshopCamera::Orbit& before) {
  // Starts from the present orbit, so the angles stay as the player left them.
  WorkshopCamera::Orbit orbit = camera.orbit();
  orbit.focus = before.focus;
  orbit.magnification = before.magnification;
  camera.set_orbit(orbit);
}

}  // namespace

// Returns false for a refused plan and leaves one that already waits in place. A plan presented
// over another takes on the saved orbit and interior view of the first, since the editor by then
// shows a preview.
bool Proposal::present(EngineeringPlan plan, std::string_view warning) {
  if (!plan) {
    editor_.message(plan.error);
    return false;
  }
  // The way back leads to before the first of several.
  if (!plan_)
    orbit_ = editor_.space().camera.orbit();
  else if (plan_->previous_view)
    plan.previous_view = plan_->previous_view;
  if (!warning.empty()) plan.warning = warning;
  plan_ = std::make_unique<EngineeringPlan>(std::move(plan));
  editor_.rebuild_form(true);
  editor_.refresh_preview();
  editor_.message("当前显示方案预览。确认后写入车辆。");
  return true;
}

void Proposal::draw() {
  if (installs()) return draw_install();
  Column& page = editor_.sections();
  const std::string title = plan_->running_only ? "行走机构预览"
                            : plan_->power_pack ? "整体动力包预览"
                                                : Text::format("方案预览 · 装甲 %+0.1f kg · 内舱 %+0.2f m³",
                                                               plan_->mass, plan_->volume);
  UI::notice(page, title, UI::ACCENT);
  if (!plan_->warning.empty()) UI::notice(page, plan_->warning, UI::WARN);
  if (!plan_->before_shape.empty()) UI::notice(page, "绿色标出新增表面，红线标出移除范围。");
  const std::vector<std::string>& affected = plan_->affected;
  // Groups repeated lines by first appearance. For A, B, A the first A counts 2 from its place to
  // the end, B is printed without a count, and the last A is skipped because find() stops at the
  // first.
  for (auto text = affected.begin(); text != affected.end(); ++text) {
    if (std::find(affected.begin(), text, *text) != text) continue;  // of several alike, one to read
    const auto alike = std::count(text, affected.end(), *text);
    UI::notice(page, alike > 1 ? Text::format("%d 处 · %s", alike, *text) : *text);
  }

  Column& actions = editor_.navigation.below_sections();  // however much there is to read
  UI::prominent(UI::button(actions, "确认应用", [this] { commit(); }));
  if (!plan_->alternative.empty()) {
    UI::button(actions, "应用轮组并保留车体", [this] {
      plan_->design = plan_->alternative;
      commit();
    });
  }
  UI::button(actions, "取消预览", [this] { cancel(); });
}

// Takes the plan out before anything else, so the editor calls below find no proposal waiting. A
// second press finds no plan and does nothing.
void Proposal::commit() {
  if (!plan_) return;
  const EngineeringPlan plan = std::move(*plan_);
  plan_.reset();
  if (!plan.new_draft.empty()) {
    editor_.set_build_level(0);
    return editor_.drafts.replace(plan.design,
                                  Text::format("已使用%s。新草稿可继续编辑或撤销。", plan.new_draft), true);
  }

  WorkshopCamera& camera = editor_.space().camera;
  // If the focus moved during the preview, the old focus and zoom return. With the focus
  // unchanged, a zoom made meanwhile is kept.
  if (camera.orbit().focus != orbit_.focus) look_back(camera, orbit_);
  editor_.reset_forms();
  if (plan.selection) editor_.selected = *plan.selection;
  Dict next = plan.design;
  // The plan carries these keys as they were when it was made. The editor's present values win,
  // and a key the editor no longer has stays out.
  for (const char* key : {"warehouse", "warehouse_slot"}) {  // it may have got another name meanwhile
    next.remove(key);
    if (editor_.design.has(key)) next.set(key, editor_.design[key]);
  }
  editor_.design.clear();
  editor_.design.merge(next);
  if (!plan.install_kind.empty()) return install_done(plan);
  editor_.installed(
      plan.power_pack ? "已安装整体动力包，各部件可独立编辑。" : "已应用工程结构，整项操作可一次撤销。",
      "mount");
}

void Proposal::cancel() {
  if (!plan_) return;
  drop();
  editor_.rebuild_form(true);
  editor_.refresh_preview();
  editor_.message("已取消方案预览。");
}

// Restores the view but rebuilds nothing; cancel() does that itself, once the plan is gone.
void Proposal::drop() {
  if (!plan_) return;
  if (plan_->previous_view) {
    editor_.interior_open = plan_->previous_view->open;
    editor_.interior_view = plan_->previous_view->view;
    editor_.refresh_buttons();
  }
  plan_.reset();
  look_back(editor_.space().camera, orbit_);
}

// ---- Installing a part

void Proposal::present_install(const Dict& draft, std::string_view list, int index,
                               std::string_view caption) {
  editor_.navigation.open_properties();
  EngineeringPlan plan;
  plan.design = draft;
  plan.selection = index;
  plan.install_kind = list;
  plan.install_name = caption;
  // Noted before show_interior() below switches the view, so that drop() can put it back.
  plan.previous_view = EngineeringPlan::InteriorView{editor_.interior_open, editor_.interior_view};
  if (list == "modules" && !Plan::bounds_problem(draft, index).empty())
    plan.warning = "没有容得下它的空位。可移动其他部件、换用较小的型号或另选舱位。\n";
  if (list == "turrets" && draft.array(list).dict(std::size_t(index)).flag("provisional"))
    plan.warning = "车顶没有容得下炮塔的空位。可移动车顶部件、换用较小的炮塔或加大车体。\n";
  editor_.show_interior(list == "modules");
  if (present(std::move(plan)))
    editor_.message(Text::format("正在预览「%s」。确认安装后写入车辆。", caption));
}

Dict Proposal::part() const {
  return plan_->design.array(plan_->install_kind).dict(std::size_t(plan_->selection.value_or(0)));
}

void Proposal::draw_install() {
  Column& page = editor_.sections();
  UI::label(page, "安装预览 · " + plan_->install_name, 17, UI::ACCENT).set_wrap(Wrap::WORDS);
  UI::notice(page, "点击车辆上新的位置，在当前高度移动部件。拖动空处旋转视角。");
  warning_ = &UI::notice(page, "", UI::WARN);
  Row& buttons = FormKit::answers(page);
  UI::prominent(UI::button(buttons, "确认安装", [this] { commit(); })).expand();
  UI::button(buttons, "取消", [this] { cancel(); }).expand();

  // The slider spans 2 m either way of the height at the time of drawing: a part at 1.5 m can go
  // from -0.5 to 3.5 m.
  const double height = PartPlaces::point(plan_->design, plan_->install_kind, part()).y;
  editor_.kit.slider({.title = "预览高度",
                      .value = height,
                      .low = height - 2,
                      .high = height + 2,
                      .unit = " m",
                      .apply =
                          [this](double value) {
                            // Does nothing once the plan has been committed or dropped; part()
                            // would otherwise read through a null plan.
                            if (!plan_) return;
                            Vec3 point = PartPlaces::point(plan_->design, plan_->install_kind, part());
                            point.y = value;
                            PartPlaces::move(plan_->design, plan_->install_kind, part(), point,
                                             editor_.snap_enabled);
                            editor_.preview.schedule();
                          },
                      .edits_design = false});
}

void Proposal::move_to(const Vec2& at) {
  if (!installs()) return;
  const std::string& list = plan_->install_kind;
  const DesignContext context(plan_->design);
  const Vec3 now = PartPlaces::point(context, list, part());
  const std::optional<Vec3> hit = editor_.on_level(at, now.y);
  if (!hit) return;

  const Dict hull = plan_->design.dict("hull");
  // Limits either side of the centre, `y` standing for the lengthwise one. A width of 3 m and a
  // length of 6 m give 1.8 and 3.9 m. A part that already stands farther out, say 2.1 m across,
  // widens the limit to its own place instead of being pulled in.
  const Vec2 most(std::max(0.6 * Hull::width_at_center(hull, true), std::abs(now.x)),
                  std::max(0.65 * hull.real("length"), std::abs(now.z)));
  Vec3 wanted(std::clamp(hit->x, -most.x, most.x), now.y, std::clamp(hit->z, -most.y, most.y));
  if (editor_.snap_enabled) {
    constexpr double REACH = 0.085;  // m
    const Snap::Part moved{
        .list = list, .index = plan_->selection.value_or(0), .side = editor_.side, .point = now};
    for (const Snap::Axis axis : {Snap::ACROSS, Snap::ALONG}) {
      // Distances are measured from the place before snapping. For 0.50 with targets at 0.56, 0.47
      // and 0.60, the first is taken (0.06 away), 0.47 replaces it (0.03) and 0.60 is passed over.
      // Of two equally near, the first stays.
      const double raw = wanted[axis];
      double best = REACH;
      for (const Snap::Target& target :
           Snap::targets(context, moved, axis, *PartPlaces::frames(context, list, part()))) {
        if (std::abs(target.value - raw) >= best) continue;
        best = std::abs(target.value - raw);
        wanted[axis] = target.value;
      }
    }
  }
  PartPlaces::move(plan_->design, list, part(), wanted, editor_.snap_enabled);
  if (list == "turrets") Mounts::look_out(plan_->design, part());
  editor_.refresh_preview();
}

void Proposal::refresh() {
  editor_.selection.refresh();
  if (!installs()) return focus_engine();
  std::string text;
  if (part().flag("provisional")) text = plan_->warning + "暂定安装位，请检查空间或调整位置。";
  const int index = plan_->selection.value_or(0);
  ScenePick shown;
  if (plan_->install_kind == "turrets") {
    shown.kind = ScenePick::Kind::TURRET;
    shown.turret = id_of(part());
  } else {
    shown.kind = ScenePick::Kind::PART;
    shown.collection = plan_->install_kind;
    shown.index = index;
  }
  if (plan_->install_kind == "modules") {
    // A problem of place replaces the provisional note instead of joining it; the plan's own
    // warning stands before either.
    if (const std::string warning = Plan::place_problem(plan_->design, index); !warning.empty())
      text = plan_->warning + warning;
  }
  editor_.space().highlight(shown);
  if (!warning_) return;
  warning_->set_text(text.empty() ? "待确认 · 已显示建议安装位" : text);
  warning_->set(Look::TEXT, text.empty() ? UI::GOOD : UI::WARN);
}

// Of an engine that moves, or whose roof is raised, on its own page.
void Proposal::focus_engine() {
  const Array modules = plan_->design.array("modules");
  const int index = plan_->selection.value_or(editor_.selected);
  // Nothing happens on other pages, at a build level above 0, for a whole power pack or for a plan
  // that affects nothing. The index may come from the editor's selection, so it is checked against
  // the plan's list.
  if (editor_.page != "power" || editor_.build_level > 0 || plan_->power_pack || plan_->affected.empty() ||
      index < 0 || std::size_t(index) >= modules.size())
    return;
  // The point is in the vehicle's own coordinates; the body's transform takes it into the world
  // for the camera. commit() and drop() undo the move through `orbit_`.
  const Vec3 point = PartPlaces::point(plan_->design, "modules", modules.dict(std::size_t(index)));
  if (const VehicleModel* model = editor_.space().model())
    editor_.space().camera.focus_part(model->body().world() * point);
}

void Proposal::install_done(const EngineeringPlan& plan) {
  // Relies on commit() having written the design and set `selected`. The twin is brought into line
  // before installed() is told.
  editor_.selection.select(editor_.selected);
  editor_.selection.sync_component();
  editor_.installed("已安装。可继续添加同类部件，或修改下方属性。", "mount");
  if (plan.install_kind == "modules") {
    const std::string warning = Plan::place_problem(editor_.design, editor_.selected);
    if (!warning.empty()) editor_.message("已安装 · " + warning);
  }
}

}  // namespace tess
