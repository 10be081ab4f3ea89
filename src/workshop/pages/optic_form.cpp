/*
 * Lets the player install, re-snap, aim and remove the observation devices of a design. A button
 * calls pick, which sets placing_ and so makes the form wait; tap then turns the touched armour
 * into a device record, and place writes it into the "optics" array and ends the wait. The buttons
 * for driver and commander skip the tap and hand place a record fitted to the crew member's seat.
 * draw rebuilds the controls and finishes with refresh, which fills the status line of the
 * selected device.
 */
#include "workshop/pages/optic_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/planning/equipment_plans.hpp"

namespace tess {

namespace {

constexpr int NO_HELP = 2;  // of the preference for engineering assistance

// One name per record in the order of the array, so a position in the list is also the index of
// the device.
std::vector<std::string> names_of(const Array& devices) {
  std::vector<std::string> names;
  for (const Dict& device : records(devices))
    names.emplace_back(Observation::DEVICES[device.whole("type")].name);
  return names;
}

}  // namespace

Dict OpticForm::selected() const {
  return editor.selection.part("optics");
}

void OpticForm::draw() {
  Column& page = editor.sections();
  // draw may return before a new status line is made, and refresh takes null to mean that there is
  // none to write.
  status_ = nullptr;
  Row& row = UI::row(page);
  OptionPicker& picker =
      UI::options(row, UI::names(Observation::DEVICES), kind_, [this](int entry) { kind_ = entry; });
  picker.expand();
  const Array devices = editor.design.array("optics");
  Button& install = UI::button(row, "安装", [this, devices] {
    if (int(devices.size()) >= Observation::LIMIT) return editor.message("观察装置已达数量上限。");
    pick(kind_, false);
  });
  // offer_device answers false when no driver lacks a view, but also when the limit is reached.
  // Either way the plain install button gets the emphasis instead of the driver's.
  const bool driver_sees = !offer_device(Duty::DRIVER);
  offer_device(Duty::COMMANDER);
  if (driver_sees) UI::prominent(install);

  Dict part = editor.kit.list(devices, names_of(devices));
  if (part.empty()) {
    UI::notice(page, "观察缝与观察窗装在车体立面。潜望镜和指挥塔装在顶部。");
    return;
  }
  const int kind = int(part.whole("type"));
  const Observation::Device& device = Observation::DEVICES[kind];
  UI::notice(
      page,
      Text::format("%s · %s\n每扇区 %.0f° × %.0f° · %d 个方向\n玻璃 %.0f mm · 边框 %.0f mm · 盖板 %.0f mm",
                   Observation::role(kind) == Duty::DRIVER ? "驾驶员" : "车长",
                   WeaponLayout::label(editor.design, "turrets", mount_host(part)), device.view.x,
                   device.view.y, device.sectors, device.glass, device.frame, device.cover));
  status_ = &UI::notice(page, "", UI::ACCENT);
  // Keeps the kind of the selected device, while the next button takes what the picker holds at
  // the moment it is pressed.
  UI::button(page, "重新吸附选中装置", [this, kind] { pick(kind, true); });
  UI::button(page, "选表面并换为所选型号", [this] { pick(kind_, true); });
  const double most = kind <= 1 ? 15 : 180;  // slits only look ahead
  // The clamp concerns the value shown, not the record: a stored bearing of 40 on kind 1 appears
  // as 15.
  editor.kit.slider({.title = "观察方向",
                     .value = std::clamp(part.real("bearing"), -most, most),
                     .low = -most,
                     .high = most,
                     .step = 1,
                     .unit = "°",
                     .apply = [part](double value) mutable { part.set("bearing", value); }});
  editor.kit.position(part);
  editor.kit.remove("拆除观察装置");
  refresh();
}

// For who sees nothing yet.
bool OpticForm::offer_device(Duty role) {
  // Index into "modules" of a crew member of this role without a view, negative if there is none.
  const int index = Design::without_view(editor.context(), role);
  if (index < 0 || int(editor.design.array("optics").size()) >= Observation::LIMIT) return false;
  const std::string who = role == Duty::DRIVER ? "驾驶员" : "车长";
  Button& button = UI::button(editor.sections(), "为" + who + "自动安装", [this, role, who, index] {
    const Dict member = editor.design.array("modules").dict(std::size_t(index));
    const Dict device = Design::device_for(editor.context(), member, role);
    if (device.empty()) return editor.message(who + "附近没有容得下观察装置的表面。可移动座位或点选安装。");
    // If this were still set from an earlier pick, place would overwrite the selected device
    // instead of adding one.
    replacing_ = false;
    place(device);
  });
  if (role == Duty::DRIVER) UI::prominent(button);
  return true;
}

void OpticForm::refresh() {
  const Dict part = selected();
  const VehicleModel* model = editor.space().model();
  if (part.empty() || !model) return;
  observation_preview(editor.space(), editor.selected);
  if (!status_) return;
  // The index is that of the "optics" array; a device the model has not taken up is reported as
  // lacking room.
  if (!model->roof.devices.contains(editor.selected))
    return status_->set_text("安装面空间不足，请重新吸附。");
  const Vec3 at = Plate::pose(part, *Plate::frames(editor.context())).origin;
  const std::vector<int> crew =
      Design::observation_crew(editor.context(), int(part.whole("type")), mount_host(part), at);
  // Crew indices start at 0 and the display at 1, so index 2 reads #03.
  status_->set_text(
      Text::format("已就位 · %s\nX %.2f · Y %.2f · Z %.2f m",
                   crew.empty() ? "未匹配可到达的乘员" : Text::format("已匹配乘员 #%02d", crew.front() + 1),
                   at.x, at.y, at.z));
}

// ---- Placing

void OpticForm::pick(int kind, bool replace) {
  placing_ = kind;
  replacing_ = replace;
  editor.message(kind >= 2 ? "点选顶部安装面。" : "点选车体首部或侧面装甲。");
}

// While a kind is waiting every tap is consumed, even one that misses. A miss or an unsuitable
// surface leaves placing_ as it is, so the player can simply tap again.
bool OpticForm::tap(const Vec2& at) {
  if (placing_ < 0) return false;
  const ScenePick hit = pick_armor(editor.space(), at, {});
  if (!hit) return true;
  // Restricted to the host and face that were hit, so a closer frame on a neighbouring surface is
  // not taken.
  const std::optional<MountSpot> spot =
      Plate::nearest(*Plate::frames(editor.context()), hit.point, {.host = hit.turret, .face = hit.face});
  if (!spot || !Observation::eligible(placing_, *spot->frame)) {
    editor.message("该型号与安装面不匹配。请选择允许的车体或炮塔表面。");
    return true;
  }
  const Dict made = Observation::make(placing_, *spot->frame, hit.point);
  if (!made.empty()) {
    place(made);
  } else if (Preferences::live.engineering_assist < NO_HELP) {
    // The tapped point has no room for the device, so a plan is proposed rather than the design
    // changed here. For it, -1 means a new device and any other number the one to replace.
    editor.proposal.present(
        Plan::optic_install(editor.design, {.kind = placing_,
                                            .host = hit.turret,
                                            .face = hit.face,
                                            .at = hit.point,
                                            .replacing = replacing_ ? editor.selected : -1}),
        "原位置靠近装甲边缘。");
  } else {
    editor.message("边缘空间不足。请选择更靠近板面中央的位置。");
  }
  return true;
}

// Replacing keeps the index and carries over bearing and station_id, provided something is still
// selected; otherwise the record is appended and becomes the selection.
void OpticForm::place(Dict made) {
  Array devices = editor.design.make_array("optics");
  const Dict old = selected();
  if (replacing_ && !old.empty()) {
    for (const char* key : {"bearing", "station_id"})
      if (old.has(key)) made.set(key, old[key]);
    devices.set(std::size_t(editor.selected), made);
  } else {
    devices.push(made);
    editor.selected = int(devices.size()) - 1;
  }
  placing_ = -1;
  editor.selection.select(editor.selected);
  editor.installed("装置已吸附。查看内构可检查目镜与乘员位置。", "mount");
}

}  // namespace tess
