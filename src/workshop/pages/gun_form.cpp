/*
 * Runs the two pages for guns, main guns and autocannons, with one form that asks the editor which
 * page is open. Drawing lists the guns of the current kind and builds the controls of the selected
 * one, along with an empty readout. Refreshing then compiles the draft and fills that readout, and
 * shows the arc of fire if it is switched on. New guns go into a copy of the design that is
 * offered as a proposal, while changes to an existing gun go straight into its record. A
 * demonstration of recoil runs separately, started by a button and advanced frame by frame.
 */
#include "workshop/pages/gun_form.hpp"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/guns/gun_art.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/hall/gun_riders.hpp"
#include "workshop/pages/gun_fields.hpp"
#include "workshop/pages/weapon_stations.hpp"

namespace tess {

namespace {

// The order matters to draw_gun: it drops the first entry for an exposed weapon and raises the
// upper limit of the third for a howitzer, from 45° to 82°.
constexpr FieldSpec LIMITS[]{{"mount_height", "炮座相对高度", 0.25, 0.75},
                             {"depression", "炮架俯角限位", -20, -2, 1, "°"},
                             {"elevation", "炮架仰角限位", 5, 45, 1, "°"}};
constexpr double HOWITZER_ELEVATION = 82;  // °
constexpr std::string_view BARRELS[]{"母胚身管", "直筒身管", "锥形身管", "阶梯身管"};
constexpr std::string_view GROUPS[]{"单独控制", "控制组 1", "控制组 2", "控制组 3", "控制组 4"};

// The drive that moves it, by name.
std::string drive_label(const Dict& design, int module, std::string_view without) {
  // A negative index means that no module drives it, and the caller's own wording for that case is
  // used.
  if (module < 0) return std::string(without);
  const Dict drive = design.array("modules").dict(std::size_t(module));
  const ModuleKind kind = module_kind(drive);
  // Electric units go by their own name; other drives are described by whether they are powered.
  if (kind == ModuleKind::ELECTRIC_ELEVATION_UNIT || kind == ModuleKind::ELECTRIC_TRAVERSE_UNIT)
    return std::string(Design::module_spec(kind).name);
  return WeaponLayout::powered(drive) ? "发动机助力" : "手动机构";
}

}  // namespace

// Asked anew at each call, so the same form object changes its behaviour with the page.
bool GunForm::automatic() const {
  return editor.page == "autocannon";
}

// Empty when no gun is selected, which the callers check before they use it.
Dict GunForm::selected() const {
  return editor.selection.part("guns");
}

std::string_view GunForm::kind_name() const {
  return automatic() ? "机炮" : Arms::FAMILY_NAMES[family_];
}

// ---- Adding

void GunForm::add() {
  // The gun is installed in a copy, so neither a failure nor an undecided proposal touches the
  // draft.
  const Dict draft = editor.design.copy();
  // The chosen host may still be −1, meaning that the player has not picked one; next_host settles
  // it.
  const int made = Mounts::install_gun(draft, next_host(editor, host_), automatic(), family_);
  if (made < 0) return editor.message("已达到火炮安装上限。");
  editor.proposal.present_install(draft, "guns", made, kind_name());
}

// An empty function means no offer. The offer is made for the "gun" card and just while the design
// has no guns at all, so a single machine gun also ends it.
std::function<void()> GunForm::quick_install(std::string_view card) {
  if (card != "gun" || !editor.design.array("guns").empty()) return {};
  return [this] {
    // Forgets an earlier choice of host, so that add() finds one by itself.
    host_ = -1;
    add();
  };
}

void GunForm::opened(const ScenePick&) {
  const Dict gun = selected();
  // The list shows one family at a time, so the page has to switch to that of the picked gun or it
  // would not appear. An autocannon leaves the family as it was.
  if (!gun.empty() && !is_autocannon(gun)) family_ = Arms::family(gun);
  demo_time_ = -1;
}

// The page begins with guns that the vehicle has, if there are any.
void GunForm::entered() {
  // The current family stays if the vehicle has a gun of it. Otherwise the first main gun decides:
  // on the rifled page, a vehicle with a smoothbore gun followed by a howitzer opens at
  // smoothbore. With no main gun nothing changes.
  std::optional<GunFamily> first;
  for (const Dict& gun : records(editor.design, "guns")) {
    if (is_autocannon(gun) || is_machine_gun(gun)) continue;
    if (Arms::family(gun) == family_) return;
    if (!first) first = Arms::family(gun);
  }
  family_ = first.value_or(family_);
}

// ---- The page

void GunForm::draw_families() {
  Row& row = UI::row(editor.sections());
  for (int i = 0; i < int(Arms::FAMILY_NAMES.size()); ++i) {
    Button& button = UI::button(row, Arms::FAMILY_NAMES[GunFamily(i)], [this, i] {
      family_ = GunFamily(i);
      // The selected index belongs to a gun of the former family, so it is cleared before the form
      // is rebuilt.
      editor.selected = -1;
      editor.rebuild_form(true);
      editor.refresh_preview();
    });
    button.expand();
    button.set_toggles(true);
    button.set_on(int(family_) == i);
  }
}

void GunForm::draw() {
  Column& page = editor.sections();
  // Cleared first, and made again by draw_gun. While it is null, as with no gun selected,
  // refresh() stops before it compiles anything.
  readout_ = nullptr;
  if (!automatic()) draw_families();
  Row& row = UI::row(page);
  // Choosing a station here moves no gun; it is remembered for the next one added.
  editor.kit.station_picker(row, {.ids = editor.kit.turret_ids(true), .chosen = next_host(editor, host_)},
                            [this](int id) { host_ = id; });
  UI::button(row, Text::format("加装%s", kind_name()), [this] { add(); });

  if (!automatic() && family_ != GunFamily::RIFLED)
    UI::label(page, family_ == GunFamily::SMOOTHBORE ? "抽烟器式滑膛炮" : "双筒摇架榴弹炮", 15, UI::ACCENT);
  // An empty label keeps a gun out of the list. Each page takes its own kind, the main gun page
  // further narrowed to the current family, and machine guns appear on neither.
  const Dict gun = editor.kit.part_list("guns", [this](const Dict& each, int) {
    const bool own = is_autocannon(each) ? automatic() : !automatic() && Arms::family(each) == family_;
    return own && !is_machine_gun(each) ? WeaponLayout::label(editor.design, "guns", id_of(each))
                                        : std::string();
  });
  // The links concern the vehicle's guns together, so they are drawn even when none is selected.
  if (gun.empty()) return draw_weapon_links(editor, links_);
  draw_gun(gun);
}

void GunForm::draw_gun(const Dict& gun) {
  Column& page = editor.sections();
  if (automatic())
    editor.kit.choice(gun, "profile", Auto::PATTERNS).set_name("GunPattern");
  else if (family_ == GunFamily::RIFLED)
    editor.kit.choice(gun, "profile", UI::names(Arms::PATTERNS)).set_name("GunPattern");
  // Left blank here, since the figures need a compiled design; refresh() writes them.
  readout_ = &UI::notice(page, "", UI::ACCENT);
  Button& arc = UI::button(page, "显示射界", [this] {
    // The switch is a member and survives a redraw. refresh() removes the old arc either way and
    // draws a new one if it is on.
    arc_ = !arc_;
    refresh();
  });
  arc.set_toggles(true);
  arc.set_on(arc_);
  draw_weapon_links(editor, links_);
  if (automatic())
    draw_autocannon(editor, gun);
  else
    draw_main_gun(gun);
  draw_mantlet(editor, gun);
  draw_mount(gun);

  editor.kit.choice(gun, "shape", BARRELS);
  const bool exposed = WeaponLayout::weapon_exposed(editor.context(), gun);
  FieldSpec limits[]{LIMITS[0], LIMITS[1], LIMITS[2]};
  if (!automatic() && family_ == GunFamily::HOWITZER) limits[2].high = HOWITZER_ELEVATION;
  // The flag serves as a count: an exposed weapon skips one entry, the mount height, and any other
  // skips none.
  editor.kit.fields(gun, std::span(limits).subspan(exposed), true);
  // A rigid mount has no trunnion to shift.
  if (!gun.flag("rigid_mount")) {
    static constexpr FieldSpec TRUNNION[]{{"trunnion_z", "耳轴前后偏移", -0.15, 0.15, 0.01, " m"}};
    editor.kit.fields(gun, TRUNNION, true);
  }
  editor.kit.position(gun);
  editor.kit.rotation_fields(gun);
  editor.kit.remove(automatic() ? "拆除所选机炮" : "拆除所选火炮");
}

void GunForm::draw_main_gun(Dict gun) {
  Column& page = editor.sections();
  // Negative without an autoloader, in which case the notice speaks of the crew and not of a fixed
  // rate.
  const int loader = WeaponLayout::autoloader_index(editor.design, id_of(gun));
  if (loader >= 0) {
    const ModuleKind kind = module_kind(editor.design.array("modules").dict(std::size_t(loader)));
    UI::notice(page, Text::format("%s · 最快 %.0f 秒/发 · 需要供电", Design::module_spec(kind).name,
                                  WeaponLayout::loader_seconds(kind)));
  } else {
    UI::notice(page, "装填由弹药、炮闩和可用乘员决定，弹架位置影响取弹。");
  }
  if (family_ == GunFamily::HOWITZER) {
    // The flag is inverted because entry 0 is the high-angle mount. A gun without the flag counts
    // as elevated, so it shows entry 0 as well.
    UI::options(page, {"高角炮架", "装甲内嵌炮架"}, !gun.flag("elevated_mount", true),
                [this, gun](int entry) mutable {
                  gun.set("elevated_mount", entry == 0);
                  editor.selection.sync_component();
                  editor.installed("已切换榴弹炮安装方式。");
                });
    UI::notice(page, "安装高低机可使用更大的曲射仰角。");
  }
  // The range stretches to include the present length: a gun of 90 calibers gets 12 to 90, one of
  // 10 gets 10 to 80. A fixed range could not show such a gun as it is.
  const double calibers = gun.real("calibers");
  const FieldSpec barrel[]{{"size", "口径", 30, Arms::MAIN_GUN_MAX_MM, 1, " mm"},
                           {"calibers", "倍径", std::min(12.0, calibers), std::max(80.0, calibers), 1},
                           {"wall", "炮管厚度", 8, 85, 1, " mm"}};
  editor.kit.fields(gun, barrel, true);
  UI::label(page, "炮口装置", 15, UI::MUTED);
  editor.kit.choice(gun, "muzzle_device", GunArt::MUZZLE_DEVICES);
  OptionPicker& loading =
      UI::options(page, {"整装弹", "分装弹"}, gun.flag("split_load"), [this, gun](int entry) mutable {
        gun.set("split_load", entry == 1);
        editor.selection.sync_component();
        editor.changed();
      });
  // A carousel bound to this gun works with split rounds, so the entry for whole rounds is closed.
  // The stored flag is not changed here.
  if (WeaponLayout::uses_carousel(editor.design, id_of(gun))) {
    loading.set_entry_disabled(0, true);
    UI::notice(page, "底部转盘已绑定此炮，使用分装弹。");
  }
}

void GunForm::draw_mount(Dict gun) {
  Column& page = editor.sections();
  const bool primary = WeaponLayout::primary(editor.design) == id_of(gun);
  Row& row = UI::row(page);
  Button& first = UI::button(row, primary ? "当前主武器" : "设为主武器", [this, gun] {
    WeaponLayout::set_primary(editor.design, id_of(gun));
    editor.installed("已更新主炮。");
  });
  // The button of the present primary weapon is dead and serves as a label.
  first.set_disabled(primary);
  first.expand();
  UI::button(row, automatic() ? "复制机炮" : "复制火炮", [this] { copy_station(editor, "guns"); }).expand();
  editor.kit.choice(gun, "group", GROUPS);
  editor.kit.station_picker(page,
                            {.ids = editor.kit.turret_ids(true), .chosen = host_of(gun), .prefix = "安装座"},
                            [this, gun](int id) { move_gun_to(editor, gun, id); });
  UI::options(page, {"活动炮架", "刚性炮架"}, gun.flag("rigid_mount"), [this, gun](int entry) mutable {
    gun.set("rigid_mount", entry == 1);
    editor.selection.sync_component();
    editor.installed("已调整炮架连接方式。");
  });

  // An empty turret record means that the gun sits in the hull. There, or in a fixed turret, the
  // mount itself does the traversing, so its sideways limit is worth setting; a rigid mount has no
  // such movement.
  const Dict turret = WeaponLayout::turret(editor.design, host_of(gun));
  const bool fixed = turret.empty() || WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::FIXED;
  if (!gun.flag("rigid_mount") && fixed) {
    editor.kit.slider({.title = "炮架单侧水平限位",
                       .value = gun.real("horizontal_arc", WeaponLayout::HAND_ARC),
                       .low = 0,
                       .high = 25,
                       .step = 1,
                       .unit = "°",
                       .apply = [this, gun](double value) mutable {
                         gun.set("horizontal_arc", value);
                         editor.selection.sync_component();
                       }});
  }
  draw_elevation(gun);
  UI::button(page, automatic() ? "演示自动机与后坐" : "演示炮闩与后坐", [this, gun] { demonstrate(gun); });
}

void GunForm::draw_elevation(Dict gun) {
  const int id = id_of(gun);
  const bool driven = WeaponLayout::drive_index(editor.design, ModuleKind::ELEVATION_UNIT, id) >= 0;
  // A rigid gun has no use for an elevation drive, but one that already has a drive still gets the
  // controls for it.
  if (!driven && gun.flag("rigid_mount")) return;
  draw_drive(editor, ModuleKind::ELEVATION_UNIT, ModuleKind::ELECTRIC_ELEVATION_UNIT, id, "安装独立高低机",
             "安装电动高低机");
  // A gun with its own drive needs no link to another.
  if (driven) return;
  // Zero stands for independent movement. Candidates share the host, are not rigid and have a
  // drive of their own: if guns 1 and 2 share a turret and only 1 is driven, gun 2 is offered 0
  // and 1. With zero alone there is nothing to choose, so no picker is drawn.
  std::vector<int> others{0};
  for (const Dict& other : records(editor.design, "guns"))
    if (id_of(other) != id && host_of(other) == host_of(gun) && !other.flag("rigid_mount") &&
        WeaponLayout::drive_index(editor.design, ModuleKind::ELEVATION_UNIT, id_of(other)) >= 0)
      others.push_back(id_of(other));
  if (others.size() == 1) return;
  editor.kit.station_picker(editor.sections(),
                            {.list = "guns",
                             .ids = others,
                             .chosen = int(gun.whole("elevation_link")),
                             .prefix = "联动",
                             .zero_text = "独立活动"},
                            [this, gun](int other) mutable {
                              gun.set("elevation_link", other);
                              editor.selection.sync_component();
                              editor.installed("已调整俯仰关联。");
                            });
}

// ---- Figures and arcs

void GunForm::refresh() {
  WorkshopSpace& space = editor.space();
  // Comes before the early returns, so that no arc of a former gun or state stays behind.
  clear_weapon_arc(space);
  const Dict gun = selected();
  if (gun.empty() || !readout_) return;
  const Blueprint made = Compiler::compile(editor.design, {.draft_report = true});
  if (!made.report) return;
  const auto weapon = made.report->weapons.find(id_of(gun));
  // The draft may compile without a profile for this gun; the readout then keeps its text.
  if (weapon == made.report->weapons.end()) return;
  const auto found = made.report->traverses.find(host_of(gun));
  // Points into the report, so it is valid only as long as the compiled blueprint above. Null
  // means that the host has no traverse of its own.
  const TraverseProfile* traverse = found == made.report->traverses.end() ? nullptr : &found->second;
  readout_->set_text(report(gun, weapon->second, traverse));
  if (!arc_) return;
  weapon_arc_preview(space, {.gun = id_of(gun),
                             .elevation = {weapon->second.depression, weapon->second.elevation},
                             .traverse = weapon->second.yaw_arc,
                             .full_turn = traverse && traverse->speed > 0,
                             .barrel = Arms::barrel_length(gun),
                             .host = WeaponLayout::label(editor.design, "turrets", host_of(gun))});
}

std::string GunForm::report(const Dict& gun, const WeaponProfile& weapon, const TraverseProfile* traverse) {
  const Dict& design = editor.design;
  std::string across =
      Text::format("左 %d° · 右 %d°", std::lround(weapon.yaw_arc.y), std::lround(-weapon.yaw_arc.x));
  std::string turning = "车体转向";
  const Dict turret = WeaponLayout::turret(design, host_of(gun));
  // The first case that holds wins: a host that turns, then a mount with some arc of its own, then
  // a turret without its ring. If none does, the text set above stands and the gun is aimed by
  // turning the vehicle.
  if (traverse && traverse->speed > 0) {
    // The id of a turret that the gun would hit on its way round, or zero if it turns freely.
    const int other = Design::turret_in_the_way(editor.context(), gun);
    across = "左 180° · 右 180°（" +
             (other ? "会碰到" + WeaponLayout::label(design, "turrets", other) : std::string("整周")) + "）";
    turning = Text::format("%s %.1f°/s", drive_label(design, traverse->drive, "基础手摇"), traverse->speed);
  } else if (weapon.yaw_arc != Vec2(0.0)) {
    turning = Text::format("炮架手动 %.1f°/s", weapon.fixed_traverse_rate);
  } else if (!turret.empty() && WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::UNSEATED) {
    turning = "座圈已拆除";
  }
  const std::string raising =
      weapon.rigid
          ? "刚性固定"
          : Text::format("%s %.1f°/s", drive_label(design, weapon.drive, "基础手动"), weapon.elevate_rate);
  std::string text =
      Text::format("俯角 %d° · 仰角 %d°\n水平 %s\n方向 · %s\n高低 · %s\n限制 · %s\n",
                   std::lround(-weapon.depression), std::lround(weapon.elevation), across, turning, raising,
                   weapon.limits.empty() ? std::string("炮架限位") : Text::join(weapon.limits, "、"));

  text += automatic() ? autocannon_figures(gun, weapon) : main_gun_figures(gun, weapon);
  if (weapon.mantlet_status.empty()) return text;
  // The mass of the mounting frame is mentioned only if there is one.
  return text + (weapon.frame_mass > 0
                     ? Text::format("\n安装座 %.0f kg · %s", weapon.frame_mass, weapon.mantlet_status)
                     : "\n" + weapon.mantlet_status);
}

std::string GunForm::autocannon_figures(const Dict& gun, const WeaponProfile& weapon) {
  std::vector<std::string> feeds;
  for (const int rounds : weapon.feed_capacities) feeds.push_back(std::to_string(rounds));
  // The interval is in seconds per shot, so 0.1 s gives 600 rounds a minute.
  const std::string figures = Text::format(
      "%.0f 发/分（单管） · 身管 %.2f m\n供弹 %s 发 · 炮组 %.0f kg · 炮盾 %.0f kg", 60 / weapon.interval,
      Arms::barrel_length(gun), Text::join(feeds, " / "), weapon.bare_mass, weapon.shield_mass);
  const int wanted = Auto::capacity(gun);
  // The smallest feed decides: with 80 and 60 rounds against a setting of 80, the warning is
  // added. The check for an empty list must come first, as it has no minimum.
  if (feeds.empty() || std::ranges::min(weapon.feed_capacities) >= wanted) return figures;
  return figures + Text::format("\n空间不足，装不下设定的 %d 发", wanted);
}

std::string GunForm::main_gun_figures(const Dict& gun, const WeaponProfile& weapon) const {
  const std::vector<RoundKind> kinds = Arms::ammo_types(gun);
  // The first type of ammunition stands for the gun in muzzle velocity and recoil. This needs a
  // list that is not empty.
  const Round round = Arms::round_profile(weapon, kinds.front());
  std::vector<std::string> names;
  for (const RoundKind kind : kinds) names.emplace_back(Arms::ammo_name(kind));
  const auto rangefinders =
      std::ranges::count_if(records(editor.design, "accessories"), [&](const Dict& part) {
        const int host = mount_host(part);
        // Rangefinders on host 0 count for each gun, others only for guns on the same host.
        return std::ranges::count(FireControl::RANGERS, part.text("type")) > 0 &&
               (host == 0 || host == host_of(gun));
      });
  const double length = Arms::barrel_length(gun);
  // Axis 0 is traverse and axis 1 elevation; a negative entry means that no stabilizer is fitted.
  const auto fitted = [&](int axis) { return weapon.stabilizers[axis] >= 0 ? "已装" : "未装"; };
  return Text::format(
      "%s · %.0f mm · %.2f m / L/%.0f\n%s · 装填 %.1f s · 初速 %.0f m/s\n炮组 %.0f kg · 炮盾 %.0f kg\n"
      "后坐冲量 %.0f N·s · 行程 %.2f m\n方向稳定 %s · 高低稳定 %s · 测距仪 %d 具\n可用弹药 · %s",
      Arms::FAMILY_NAMES[weapon.family], weapon.caliber, length, length * 1000 / weapon.caliber,
      Arms::ammo_name(kinds.front()), weapon.ready_reload, round.speed, weapon.bare_mass, weapon.shield_mass,
      round.impulse, weapon.stroke, fitted(0), fitted(1), rangefinders, Text::join(names, "、"));
}

// ---- The mechanism at work

void GunForm::demonstrate(const Dict& gun) {
  editor.show_interior(true, host_of(gun) ? 1 : 2);
  editor.refresh_preview();
  // Kept as a copy, so the demonstration runs to its end with the values it began with, even if
  // the gun is edited meanwhile.
  demo_ = Design::weapon_profile(editor.context(), gun);
  demo_gun_ = id_of(gun);
  // Any time from zero up makes frame() play the cycle.
  demo_time_ = 0;
}

// A main gun is laid, aimed and rebuilt alone while its values change.
bool GunForm::can_move_model() const {
  // Other families answer no here, and move_model() then leaves the model as it is.
  const Dict gun = selected();
  return editor.page == "gun" && !gun.empty() && Arms::family(gun) == GunFamily::SMOOTHBORE;
}

void GunForm::move_model() {
  VehicleModel* model = editor.space().model();
  if (!model || !can_move_model()) return;
  const int gun = id_of(selected());
  std::vector<int> changed{gun};
  const int twin = WeaponLayout::paired_id(editor.design.array("guns"), gun);
  // With mirroring on, the paired gun has to change too. The comparison keeps a gun without a
  // partner from being refitted twice.
  if (editor.mirror_enabled && twin != gun) changed.push_back(twin);
  for (const int id : changed) {
    // Tested for each gun, since the check above covered only the selected one.
    if (Arms::family(WeaponLayout::gun(editor.design, id)) != GunFamily::SMOOTHBORE) continue;
    WeaponStation* station = model->weapon(id);
    if (!station) continue;
    // Not read again, but needed for its lifetime: it is made before the refit and goes at the end
    // of the pass, after it.
    const GunRiders riders(*model, *model->body().gun(id)->outer.mount);
    station->refit(editor.context(), model->metals());
  }
}

void GunForm::frame(double seconds) {
  VehicleModel* model = editor.space().model();
  // No station while nothing plays, or if the model or the gun is absent. The clock then stands
  // still.
  WeaponStation* station = demo_time_ >= 0 && model ? model->weapon(demo_gun_) : nullptr;
  if (!station) return;
  demo_time_ += seconds;
  // The reload from ready ammunition is preferred; without one the general figure is used.
  const double reload = demo_.ready_reload > 0 ? demo_.ready_reload : demo_.reload;
  const Arms::CyclePose pose = Arms::cycle_pose(
      {demo_.kick_hold, demo_.recovery, demo_.return_curve, demo_.stroke}, demo_time_, reload);
  station->animate(pose.travel, pose.breech);
  // The cycle lasts as long as the slower part: with a reload of 6 s and a recovery of 0.8 s it
  // stops after 6 s. The pose is applied before this test, so the last one is still shown.
  if (demo_time_ >= std::max(reload, demo_.recovery)) demo_time_ = -1;
}

}  // namespace tess
