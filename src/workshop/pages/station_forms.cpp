/*
 * Draws the editor pages for modules tied to one gun or turret. On both pages the header picks the
 * station for the next module, describe puts that pick into the request, and draw_part edits the
 * selected module. A Dict shares its record with the design, so handlers write through captured
 * copies and then report the change. Moving a module reseats it at the new station and ends in
 * tell_seated, which checks the place it was given. The drive page also compiles the design to
 * show the selected drive's rated speed.
 */
#include "workshop/pages/station_forms.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/model_preview.hpp"
#include "workshop/pages/weapon_stations.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

namespace {

// Ids in the order of the design's gun list; empty when it has no guns, which draw_header answers
// with a notice.
std::vector<int> gun_ids(const Dict& design) {
  std::vector<int> ids;
  for (const Dict& gun : records(design, "guns")) ids.push_back(id_of(gun));
  return ids;
}

// It stands at its mechanism's own mount again.
void seat_at(Dict part, int host) {
  // The part comes by value, yet these writes reach the design because the copy shares the record.
  // Host 0 is the hull, so the zone follows from the id: 0 gives "hull", 2 gives "turret".
  part.set("turret_id", host);
  part.set("zone", host ? "turret" : "hull");
  part.set("p", numbers(Vec3(0.0)));
  // Twins share a `pair` number; a part moved alone must not stay tied to the one it left behind.
  part.remove("pair");
}

}  // namespace

// ---- Drives

void EquipmentForm::draw_header() {
  // Either branch may end early with a notice: a traverse drive needs a turret, an elevation drive
  // needs a gun.
  Column& page = editor.sections();
  // refresh does nothing while this is null, so the speed sliders can call it even when no drive
  // is drawn below; draw_part sets it again.
  speed_ = nullptr;
  if (!editor.design.array("guns").empty()) {
    speed_slider(0, "整车方向机速度比例");
    speed_slider(1, "整车高低机速度比例");
  }
  if (is_traverse(chosen())) {
    const std::vector<int> turrets = editor.kit.turret_ids(false);
    if (turrets.empty())
      UI::notice(page, "先安装炮塔，再添加方向机。");
    else
      pick_host("方向机安装座", turrets);
    return;
  }
  const std::vector<int> guns = gun_ids(editor.design);
  if (guns.empty()) {
    UI::notice(page, "先安装火炮，再添加高低机。");
    return;
  }
  // The remembered gun may have been removed since; the primary one then takes its place, so the
  // picker opens on a gun that exists.
  if (std::ranges::find(guns, gun) == guns.end()) gun = WeaponLayout::primary(editor.design);
  pick_gun("高低机安装座", guns);
}

// Axis 0 is traverse and 1 is elevation. The value is a percentage of the rated speed and belongs
// to the whole design, not to the selected drive.
void EquipmentForm::speed_slider(int axis, const char* title) {
  const Design::ControlSpeed speed = Design::control_speed(editor.design);
  editor.kit.slider(
      {.title = title,
       .value = axis ? speed.elevation : speed.traverse,
       .low = 0,
       .high = 100,
       .step = 1,
       .unit = "%",
       .apply = [this, axis](double value) { Design::set_control_speed(editor.design, axis, value); },
       .on_change =
           [this] {
             // The label's second figure depends on the share just written, so it is worked out
             // again after the change is reported.
             editor.changed(false);
             refresh();
           },
       .restore = 100.0});
}

// Only the field that fits the kind is filled: a turret for a traverse drive, a gun for an
// elevation drive.
void EquipmentForm::describe(Design::ModuleRequest& request) {
  if (is_traverse(request.kind)) request.host = host;
  if (is_elevation(request.kind)) request.gun_id = gun;
}

// Drops each station that already has a drive of this sort but keeps the part's own, so the picker
// can show the current choice. With turrets 1, 2 and 3, and drives on 1 and 2, the drive of turret
// 1 gets 1 and 3.
std::vector<int> EquipmentForm::free_stations(const Dict& part) const {
  const ModuleKind kind = module_kind(part);
  const bool elevation = is_elevation(kind);
  const int own = elevation ? int(part.whole("gun_id")) : host_of(part);
  std::vector<int> ids = elevation ? gun_ids(editor.design) : editor.kit.turret_ids(false);
  std::erase_if(ids,
                [&](int id) { return id != own && WeaponLayout::drive_index(editor.design, kind, id) >= 0; });
  return ids;
}

void EquipmentForm::draw_part(Dict part) {
  const ModuleKind kind = module_kind(part);
  if (!is_drive(kind)) return;
  Column& page = editor.sections();
  const bool elevation = is_elevation(kind);
  const int own = elevation ? int(part.whole("gun_id")) : host_of(part);
  const std::vector<int> stations = free_stations(part);
  editor.kit.station_picker(
      page, {.list = elevation ? "guns" : "turrets", .ids = stations, .chosen = own, .prefix = "关联"},
      [this, part](int id) { move_to(part, id); });
  // Apart from its own, the stations listed have no drive, so the first other one can take the
  // copy. From 1 and 3 with own 1, that is 3.
  const auto other = std::ranges::find_if(stations, [&](int id) { return id != own; });
  if (other != stations.end())
    UI::button(page, "复制到空安装座", [this, part, id = *other] { copy_to(part, id); });

  // Electric units have no choice of power; the others store it as drive_type, 0 for hand and 1
  // for engine assistance.
  if (kind == ModuleKind::ELECTRIC_ELEVATION_UNIT || kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT) {
    UI::notice(page, "由发动机或供电模块供电。断电时停止对应轴运动。");
  } else {
    UI::options(page, {"手动机构", "发动机助力"}, WeaponLayout::powered(part),
                [this, part](int entry) mutable {
                  part.set("drive_type", double(entry));
                  editor.selection.sync_component();
                  editor.changed();
                });
  }
  // Made empty here and filled by the refresh at the end, which needs the label to exist.
  speed_ = &UI::notice(page, "");
  static constexpr FieldSpec SCALE[]{{"scale", "机构尺寸倍率", 0.65, 1.4, 0.05, "", 1}};
  editor.kit.fields(part, SCALE, true);
  refresh();
}

// For a traverse drive the station is the turret that carries it. For an elevation drive it is a
// gun, and the drive sits in that gun's host: moved to gun 5 on turret 2, it gets gun_id 5 and is
// seated in turret 2.
void EquipmentForm::move_to(const Dict& part, int station) {
  Dict drive = part;
  int carrier = station;
  if (is_elevation(module_kind(part))) {
    Dict served = WeaponLayout::gun(editor.design, station);
    served.set("elevation_link", 0);  // it elevates by itself from now on
    drive.set("gun_id", station);
    carrier = host_of(served);
  }
  seat_at(drive, carrier);
  Design::clear_seat(editor.design, editor.selected);
  editor.selection.sync_component();
  // Told last, since the check for a free place must see the part where it now stands.
  tell_seated(editor, editor.selected, "已吸附到新的安装座。");
}

// Makes a fresh module at the station instead of cloning the record, so it gets its own seat; only
// power and scale are carried over.
void EquipmentForm::copy_to(const Dict& part, int station) {
  const ModuleKind kind = module_kind(part);
  // The conditional below picks which field is assigned; the other keeps its default.
  Design::ModuleRequest request{.kind = kind};
  (is_elevation(kind) ? request.gun_id : request.host) = station;
  const int made = Plan::add_module(editor.design, request);
  if (made < 0) return;
  editor.selection.select(made);
  Dict copy = editor.design.array("modules").dict(std::size_t(made));
  if (kind == ModuleKind::ELEVATION_UNIT || kind == ModuleKind::TRAVERSE_UNIT)
    copy.set("drive_type", WeaponLayout::powered(part) ? 1.0 : 0.0);
  copy.set("scale", part.real("scale", 1));
  editor.selection.sync_component();
  tell_seated(editor, made, "机构已复制并吸附到可用安装座。");
}

// Leaves the old text standing when there is no report or the report has no entry for the station.
void EquipmentForm::refresh() {
  const Dict part = selected_part();
  if (!speed_ || part.empty()) return;
  const Blueprint made = Compiler::compile(editor.design, {.draft_report = true});
  if (!made.report) return;
  const Design::ControlSpeed share = Design::control_speed(editor.design);
  double rated = 0, percent = 100;
  if (is_elevation(module_kind(part))) {
    const Dict served = WeaponLayout::gun(editor.design, int(part.whole("gun_id")));
    // The rate is looked up under the gun that owns the pitch, which for a linked gun can be
    // another one.
    const auto weapon = made.report->weapons.find(WeaponLayout::pitch_owner(editor.design, served));
    if (weapon == made.report->weapons.end()) return;
    rated = weapon->second.elevate_rate;
    percent = share.elevation;
  } else {
    const auto traverse = made.report->traverses.find(host_of(part));
    if (traverse == made.report->traverses.end()) return;
    rated = traverse->second.speed;
    percent = share.traverse;
  }
  // The share is a percentage, hence the 0.01: rated 20°/s at 75 % shows 15.0°/s.
  speed_->set_text(Text::format("系统额定 %.1f°/s\n修正后额定 %.1f°/s", rated, rated * percent * 0.01));
}

// ---- Stabilisers

std::vector<int> StabilizerForm::guns(ModuleKind kind, int current) const {
  // Machine guns never take a stabiliser. For a new one `current` stays 0; draw_part passes the
  // part's own gun, which would otherwise be missing as already served.
  std::vector<int> ids;
  for (const Dict& gun : records(editor.design, "guns")) {
    if (is_machine_gun(gun)) continue;
    if (id_of(gun) == current || FireControl::installed(editor.design, kind, id_of(gun)) < 0)
      ids.push_back(id_of(gun));
  }
  return ids;
}

// Uses the same list as can_add, so the notice appears just when nothing can be added.
void StabilizerForm::draw_header() {
  const std::vector<int> free = guns(chosen());
  if (free.empty())
    UI::notice(editor.sections(), "没有可安装该稳定器的火炮。");
  else
    pick_gun("配属火炮", free);
}

void StabilizerForm::draw_part(Dict part) {
  const ModuleKind kind = module_kind(part);
  const int own = int(part.whole("gun_id"));
  editor.kit.station_picker(editor.sections(),
                            {.list = "guns", .ids = guns(kind, own), .chosen = own, .prefix = "配属火炮"},
                            [this, part, own](int id) mutable {
                              // Picking the same gun again must not reset the position, which
                              // seat_at sets to zero.
                              if (id == own) return;
                              part.set("gun_id", id);
                              // A stabiliser is seated in the host of its gun, so the host is read
                              // from the newly chosen gun.
                              seat_at(part, host_of(WeaponLayout::gun(editor.design, id)));
                              Design::clear_seat(editor.design, editor.selected);
                              editor.selection.sync_component();
                              tell_seated(editor, editor.selected, "已调整稳定器配属。");
                            });
  show_model(editor.sections(), key(kind), Design::module_spec(kind).size);
  UI::notice(editor.sections(), "有电时补偿行驶造成的瞄准偏移。");
}

}  // namespace tess
