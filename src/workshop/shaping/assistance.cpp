/*
 * Draws the workshop's help in the form: the choice of how much help is wanted, a list of assembly
 * steps, and advice for an engine out of bounds. Each step is judged from the design when the form
 * is drawn, and its button only leads to the page for it. The saved preference decides both
 * whether the list is offered and whether engine advice appears. Advice ends in a proposal to look
 * at, not in a change made here.
 */
#include "workshop/shaping/assistance.hpp"

#include <algorithm>

#include "settings/preferences.hpp"
#include "ui/kit/unwritten.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/running/road_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/equipment_plans.hpp"
#include "workshop/planning/hull_templates.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {

namespace {

constexpr int FULL = 0, MANUAL = 2;  // of Plan::ASSIST

// `done` is a plain function pointer, so the lambdas in the table can't capture anything; `page`
// is the name handed to select_page().
struct Step {
  std::string_view title, page;
  bool (*done)(const Dict& design);
};

bool has(const Dict& design, ModuleKind kind) {
  return std::ranges::any_of(records(design, "modules"),
                             [kind](const Dict& part) { return module_kind(part) == kind; });
}

const Step STEPS[]{
    {"车体", "hull", [](const Dict&) { return true; }},
    {"炮塔或固定战斗室", "turret", [](const Dict& design) { return !design.array("turrets").empty(); }},
    {"武器", "gun", [](const Dict& design) { return !design.array("guns").empty(); }},
    {"发动机与燃油", "power",
     [](const Dict& design) { return has(design, ModuleKind::ENGINE) && has(design, ModuleKind::FUEL); }},
    {"排气", "exhaust",
     [](const Dict& design) {
       return std::ranges::any_of(records(design, "accessories"),
                                  [](const Dict& part) { return Addons::is_exhaust(part.text("type")); });
     }},
    {"左右行走组", "running",
     [](const Dict& design) {
       // Without an active road layout both track flags have to be set; one side alone doesn't
       // count.
       return RoadLayout::active(design) ||
              (design.array("tracks").flag(0) && design.array("tracks").flag(1));
     }},
    {"乘员", "crew",
     [](const Dict& design) { return has(design, ModuleKind::DRIVER) && has(design, ModuleKind::GUNNER); }},
    {"观察设备", "optics", [](const Dict& design) { return !design.array("optics").empty(); }},
    {"弹药", "ammo",
     [](const Dict& design) { return has(design, ModuleKind::AMMO) || has(design, ModuleKind::ROUND); }},
    {"乘员舱门", "hatches", [](const Dict& design) {
       return std::ranges::any_of(records(design, "hatches"),
                                  [](const Dict& hatch) { return hatch.flag("lid", true); });
     }}};

}  // namespace

void draw_assistance(Workshop& editor, bool& open) {
  Column& page = editor.sections();
  // Refers to the live preference itself, so the callback may still write to it after this
  // function has returned. `open` is captured the same way and has to outlive the buttons.
  int& wish = Preferences::live.engineering_assist;
  UI::options(page, Plan::ASSIST, wish, [&editor, &wish](int chosen) {
    wish = chosen;
    // A failed save is only reported; the new choice stays in force.
    if (const FileError error = Preferences::save_values(); error != FileError::NONE)
      editor.message(UI::unwritten(error, "辅助强度未能写入设置。"));
    editor.rebuild_form();
  });
  // Below full help the button shows only while the list is open, so that it can still be folded
  // away.
  if (wish != FULL && !open) return;
  UI::button(page, open ? "收起装配引导" : "展开装配引导", [&editor, &open] {
    open = !open;
    editor.rebuild_form();
  });
  if (!open) return;
  for (const Step& step : STEPS) {
    const std::string state = step.done(editor.design) ? "已配置 · " : "配置 · ";
    // Holding on to `step` is fine because STEPS lives as long as the program.
    UI::button(page, state + std::string(step.title), [&editor, &step] {
      editor.navigation.select_page(step.page);
    }).set_align(Align::BEGIN);
  }
}

void draw_engine_advice(Workshop& editor, int engine) {
  // Quiet while another proposal is pending, so that these buttons can't replace it.
  if (editor.proposal || Preferences::live.engineering_assist >= MANUAL) return;
  const std::string problem = Plan::bounds_problem(editor.context(), engine);
  if (problem.empty()) return;
  Column& page = editor.sections();
  UI::notice(page, problem, UI::WARN);
  UI::button(page, "预览局部增高动力舱",
             [&editor, engine] { editor.proposal.present(Plan::raise_engine(editor.design, engine)); });
  UI::button(page, "预览移动到附近空位",
             [&editor, engine] { editor.proposal.present(Plan::relocate_engine(editor.design, engine)); });
}

}  // namespace tess
