/*
 * Adds to the general module page what a crew member needs: a preview of a seat before it exists,
 * then posture, role, extra duties and the gun served. preview() stores the candidate role and
 * opens the interior; refresh() hands the seat proposed for that role to the vehicle model and
 * renews the figures of the selected member. Until the player picks a role, chosen() supplies one
 * that nobody fills. Edits write to the part first and then synchronise the component, announce
 * the change and redraw what depends on it.
 */
#include "workshop/pages/crew_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/optic_form.hpp"
#include "workshop/planning/shape_operations.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

namespace {

// Indexed by Duty. The last one can only be an additional duty: draw_details() leaves it out of
// the main roles.
constexpr PerKind<Duty, std::string_view> DUTY_NAMES({"驾驶员", "车长", "炮手", "装填手", "通讯员",
                                                      "车体机枪手"});

// Asks for all roles and not just the main one, so a member who loads or aims as an additional
// duty gets the gun choice too.
bool serves_guns(const Dict& part) {
  return std::ranges::any_of(Staffing::roles(part),
                             [](Duty duty) { return duty == Duty::GUNNER || duty == Duty::LOADER; });
}

}  // namespace

void CrewForm::draw() {
  editor.navigation.crew_language_picker(editor.sections());
  UI::line(editor.sections());
  ModuleForm::draw();
}

// ---- A seat before it is there

void CrewForm::draw_header() {
  Row& row = UI::row(editor.sections());
  UI::button(row, "预览安置", [this] { preview(chosen()); });
  OptionPicker& picker = UI::options(row, {"显示人物", "空间轮廓", "人物和空间", "隐藏乘员"},
                                     int(editor.crew_shown), [this](int entry) {
                                       // The entries stand in the order of CrewShown, as the index
                                       // is cast to it.
                                       editor.crew_shown = CrewShown(entry);
                                       editor.refresh_preview();
                                     });
  picker.set_name("CrewVisibility");
  picker.expand();
}

// Until the player has chosen a role, it is the one that is missing most.
ModuleKind CrewForm::chosen() const {
  if (decided_) return ModuleForm::chosen();
  const Array modules = editor.design.array("modules");
  using enum ModuleKind;
  const auto missing = [&](ModuleKind kind) {
    const Duty duty = Staffing::main_role(kind);
    // A duty that somebody covers, even beside his main role, counts as filled. The list below is
    // in order of urgency: with a driver but neither gunner nor commander, GUNNER is proposed.
    return std::ranges::none_of(records(modules), [&](const Dict& part) {
      return std::ranges::count(Staffing::roles(part), duty) > 0;
    });
  };
  for (const ModuleKind kind : {DRIVER, GUNNER, COMMANDER, LOADER, RADIO_OPERATOR})
    if (missing(kind)) return kind;
  return DRIVER;
}

void CrewForm::kind_chosen() {
  decided_ = true;
  preview(chosen());
}

void CrewForm::preview(ModuleKind kind) {
  candidate_ = kind;
  // With the crew hidden the proposed seat could not be seen. The rebuild makes the visibility
  // picker show the new setting.
  if (editor.crew_shown == CrewShown::NOTHING) {
    editor.crew_shown = CrewShown::BOTH;
    editor.rebuild_form();
  }
  editor.show_interior(true);
  editor.refresh_preview();
  editor.message("半透明人物表示推荐座位。点击添加后可拖动和旋转座位。");
}

void CrewForm::refresh() {
  VehicleModel* model = editor.space().model();
  if (model && editor.interior_open) {
    // Without a candidate an empty record is passed, so no proposed seat is drawn beside the real
    // crew.
    const Dict pending =
        candidate_ == ModuleKind::UNKNOWN ? Dict() : Plan::crew_member(editor.design, candidate_);
    model->crew.present(editor.crew_shown, pending, CutawayView(editor.interior_view));
  }
  const Dict part = selected_part();
  // The label may outlive the selection it was made for, so the part is checked again before its
  // figures are written.
  if (readout_ && is_crew(module_kind(part))) readout_->set_text(figures(part));
}

std::string CrewForm::figures(const Dict& part) const {
  const Vec3 size = Staffing::local_space(part).size();
  // bounds_problem() answers with a text, and an empty one means that the seat fits.
  const bool conflict = !Plan::bounds_problem(editor.context(), editor.selected).empty();
  return Text::format("当前姿势外廓 %.2f × %.2f × %.2f m%s\n主要岗位效率 %.0f%%", size.x, size.y, size.z,
                      conflict ? " · 有空间干涉" : "",
                      Plan::crew_efficiency(editor.context(), editor.selected) * 100);
}

// ---- One member

void CrewForm::draw_part(Dict part) {
  Column& page = editor.sections();
  const ModuleKind kind = module_kind(part);
  if (kind == ModuleKind::DRIVER || kind == ModuleKind::COMMANDER) {
    UI::button(page, "安装对应观察装置", [this, part, kind] {
      const Duty role = kind == ModuleKind::COMMANDER ? Duty::COMMANDER : Duty::DRIVER;
      // The device is chosen before the page is turned, so the optics page opens with it. Without
      // that form only the page changes.
      if (OpticForm* optics = editor.find_form<OpticForm>())
        optics->choose(Design::suitable_device(part, role));
      editor.navigation.select_page("optics");
    });
  }
  UI::options(page, Staffing::POSES, Staffing::posture(part), [this, part](int pose) mutable {
    // He goes on sitting on the same floor.
    const double before = Staffing::local_space(part).low.y;
    part.set("pose", double(pose));
    Vec3 seat = part.vec3("p");
    // Raises or lowers the seat by as much as the lowest point has moved. If it was at -0.45 and
    // the new pose puts it at -0.60, the seat rises by 0.15. The old value must therefore be read
    // before the pose is set.
    seat.y += before - Staffing::local_space(part).low.y;
    part.set("p", numbers(seat));
    editor.selection.sync_component();
    editor.changed();
    editor.rebuild_form();
    editor.refresh_preview();
  }).set_name("CrewPose");
  readout_ = &UI::notice(page, "查看人物和空间轮廓。", UI::ACCENT);
  // Replaces the placeholder text of the new label with real figures at once.
  refresh();

  Button& details = UI::button(page, "岗位与座位", [this] {
    details_ = !details_;
    editor.rebuild_form();
    editor.refresh_preview();
  });
  details.set_toggles(true);
  details.set_on(details_);
  if (details_) draw_details(part);
}

void CrewForm::draw_details(Dict part) {
  Column& page = editor.sections();
  // Relies on the crew kinds following DRIVER in the same order as the duties, so the difference
  // is the index of the main role.
  const int role = int(module_kind(part)) - int(ModuleKind::DRIVER);
  std::vector<std::string> roles(DUTY_NAMES.begin(), DUTY_NAMES.end() - 1);
  UI::options(page, roles, role, [this, part](int next) mutable {
    part.set("pose", double(Staffing::posture(part)));  // the new role may have another by itself
    part.set("type", Staffing::ROLES[Duty(next)]);
    apply("已更新主要岗位，保留座位。");
  });
  if (!editor.design.array("guns").empty() && serves_guns(part)) draw_guns(part);
  UI::options(page, {"橄榄制服", "灰绿制服", "棕色制服"}, int(part.whole("appearance")),
              [this, part](int uniform) mutable {
                part.set("appearance", double(uniform));
                editor.selection.sync_component();
                editor.changed();
              });
  static constexpr FieldSpec SEAT[]{{"seat_height", "座垫高度微调", -0.18, 0.18, 0.01, " m"}};
  editor.kit.fields(part, SEAT, true);

  for (int duty = 0; duty < DUTIES; ++duty) {
    // The main role cannot be taken on a second time as an extra.
    if (duty == role) continue;
    CheckBox& box = page.add<CheckBox>({}, Text::format("兼任%s", DUTY_NAMES[Duty(duty)]));
    box.set_minimum_size({0, 44});
    // Bit n of the mask stands for duty n: a value of 5 has bits 0 and 2 set and ticks 驾驶员 and 炮手,
    // unless one of them is the main role.
    box.set_on(part.whole("duties") >> duty & 1);
    box.toggled.connect([this, part, duty](bool on) mutable {
      // The mask is read again at each click, so that the ticks made since this box was drawn are
      // not lost.
      const std::int64_t bit = std::int64_t(1) << duty, duties = part.whole("duties");
      part.set("duties", double(on ? duties | bit : duties & ~bit));
      editor.selection.sync_component();
      editor.changed();
      // These two duties decide whether the gun choice is shown, so the form has to be rebuilt.
      if (Duty(duty) == Duty::GUNNER || Duty(duty) == Duty::LOADER) editor.rebuild_form();
    });
  }
}

void CrewForm::draw_guns(Dict part) {
  // Both share the field "gun_id" with the real ids of guns; ids and names run in step, so an
  // entry's index finds its value.
  constexpr int NEAREST = 0, ALL = -1;
  std::vector<int> ids{NEAREST, ALL};
  std::vector<std::string> names{"负责火炮 · 本舱自动", "负责火炮 · 本舱共用"};
  for (const Dict& served : records(editor.design, "guns")) {
    if (!Design::can_serve_mount(editor.context(), part, served)) continue;
    ids.push_back(id_of(served));
    names.push_back("负责火炮 · " + WeaponLayout::label(editor.design, "guns", id_of(served)));
  }
  const auto found = std::ranges::find(ids, int(part.whole("gun_id")));
  // A stored gun that this seat can no longer serve is not in the list. The picker then shows the
  // first entry, and the record stays as it is until the player chooses.
  OptionPicker& picker =
      UI::options(editor.sections(), names, found == ids.end() ? 0 : int(found - ids.begin()),
                  [this, part, ids](int entry) mutable {
                    part.set("gun_id", ids[entry]);
                    apply("已更新乘员火炮配属。");
                  });
  picker.set_ellipsis(true);
}

}  // namespace tess
