/*
 * Adds machine guns to the design and edits the selected one. The choices for the next gun are
 * kept in the form's fields; add() installs it in a copy of the design and hands that copy to the
 * proposal. The controls of an existing gun write straight into its "mg" record. Those that move
 * it then place it again, call follow_gun(), sync the selection and report, in that order. The
 * readout is filled by refresh(), which looks up the selected gun anew.
 */
#include "workshop/pages/machine_gun_form.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/weapon_stations.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

namespace {

// Keeps the order of MG::MODELS, because the picker's entry is used as the index of the model.
std::vector<std::string> model_names() {
  std::vector<std::string> names;
  for (const MG::Model& model : MG::MODELS)
    names.push_back(Text::format("%s · %s · %.2f mm", model.nation, model.name, model.caliber));
  return names;
}
// The entry is compared with MG::COAX, MG::ROOF and the like, so the names must stand in the order
// of those values.
std::vector<std::string> mount_names() {
  return {MG::MOUNTS.begin(), MG::MOUNTS.end()};
}

}  // namespace

Dict MachineGunForm::selected() const {
  return editor.selection.part("guns");
}

// ---- Adding

void MachineGunForm::draw() {
  // draw_gun() sets this again only when a gun is selected; refresh() takes null to mean that
  // there is nothing to fill.
  readout_ = nullptr;
  draw_adding();
  // The "guns" list holds cannons too; for these the label is left empty.
  const Dict gun = editor.kit.part_list("guns", [this](const Dict& each, int) {
    return is_machine_gun(each) ? WeaponLayout::label(editor.design, "guns", id_of(each)) : std::string();
  });
  if (!gun.empty()) draw_gun(gun);
}

void MachineGunForm::draw_adding() {
  Column& page = editor.sections();
  const std::vector<int> parents = editor.kit.gun_ids();
  // The gun chosen earlier may have been removed. The first of those left takes its place, or 0
  // when there are none, which add() reads as having no parent.
  if (std::ranges::find(parents, parent_) == parents.end()) parent_ = parents.empty() ? 0 : parents.front();
  UI::options(page, model_names(), model_, [this](int entry) { model_ = entry; });
  // Unlike the model, the mount rebuilds the form, since it decides which picker comes next.
  UI::options(page, mount_names(), mount_, [this](int entry) {
    mount_ = entry;
    editor.rebuild_form();
  });
  // A coaxial gun needs a gun to sit beside, a roof or free one needs a host. A ball mount gets no
  // picker, and neither does a coaxial one while there is no gun.
  if (mount_ == MG::COAX && !parents.empty()) {
    editor.kit.station_picker(page, {.list = "guns", .ids = parents, .chosen = parent_, .prefix = "依附火炮"},
                              [this](int id) { parent_ = id; });
  } else if (mount_ == MG::ROOF || mount_ == MG::FREE) {
    editor.kit.station_picker(
        page, {.ids = editor.kit.turret_ids(true), .chosen = next_host(editor, host_), .prefix = "安装座"},
        [this](int id) { host_ = id; });
  }
  UI::prominent(UI::button(page, "加装机枪", [this] { add(); }));
}

void MachineGunForm::add() {
  if (mount_ == MG::COAX && parent_ == 0) return editor.message("请先安装一门火炮或机炮。");
  // Installed in a copy, so that a refusal leaves the design as it was.
  const Dict draft = editor.design.copy();
  const int made = Mounts::install_machine_gun(draft, next_host(editor, host_), model_, mount_, parent_);
  if (made < 0) return editor.message("已达到武器安装上限。");
  editor.proposal.present_install(draft, "guns", made, MG::MODELS[model_].name);
}

// ---- One of them

void MachineGunForm::draw_gun(const Dict& gun) {
  Column& page = editor.sections();
  // This is a handle on the gun's own record and not a copy, so handlers that capture it by value
  // still write into the design.
  Dict settings = gun.dict("mg");
  UI::line(page);
  // Made empty and filled by refresh(), so that its text is put together in one place.
  readout_ = &UI::notice(page, "", UI::ACCENT);
  refresh();
  UI::options(page, model_names(), int(settings.whole("model")), [this, gun](int model) {
    MG::change_model(gun, model);
    editor.selection.sync_component();
    editor.installed("已更换机枪型号。");
  });
  UI::options(page, mount_names(), MG::mount(gun), [this, gun, settings](int mount) mutable {
    // Refused before anything is written; rebuilding puts the picker back to the mount that the
    // gun still has.
    if (mount == MG::COAX && editor.kit.gun_ids().empty()) {
      editor.rebuild_form();
      return editor.message("请先安装一门火炮或机炮。");
    }
    // Mount and parent are stored before the placing, which is given just the gun and so finds
    // them in its record. parent_ belongs to the controls for adding, where draw_adding() has
    // already checked it against the guns present.
    settings.set("mount", double(mount));
    settings.set("parent", parent_);
    Mounts::place_machine_gun(editor.design, gun);
    Edit::follow_gun(editor.design, gun);
    editor.selection.sync_component();
    editor.installed("已切换机枪安装座。");
  });
  draw_seat(gun);
  draw_limits(gun);
  draw_belts(gun);

  Row& row = UI::row(page);
  // A gun with no setting of its own counts as preferred when it is the primary one.
  const bool preferred = settings.flag("preferred", gun.flag("primary"));
  Button& first = UI::button(row, preferred ? "默认机枪" : "设为默认机枪", [this, id = id_of(gun)] {
    // Writes true to this gun and false to the other machine guns, so that one is preferred and
    // none falls back to its "primary" flag.
    for (const Dict& other : records(editor.design, "guns"))
      if (is_machine_gun(other)) other.dict("mg").set("preferred", id_of(other) == id);
    editor.installed("机枪按钮会优先操作这挺机枪。");
  });
  first.set_disabled(preferred);
  first.expand();
  UI::button(row, "复制", [this] { copy_station(editor, "guns"); }).expand();
  editor.kit.position(gun);
  editor.kit.rotation_fields(gun);
  editor.kit.remove("拆除选中机枪");
}

// The controls follow the mount: a coaxial gun gets its parent and side, a ball mount nothing, a
// free one its host, and a roof gun its host and the brackets of cupolas.
void MachineGunForm::draw_seat(const Dict& gun) {
  Column& page = editor.sections();
  Dict settings = gun.dict("mg");
  const int mount = MG::mount(gun);
  if (mount == MG::COAX) {
    editor.kit.station_picker(page,
                              {.list = "guns",
                               .ids = editor.kit.gun_ids(),
                               .chosen = int(settings.whole("parent")),
                               .prefix = "依附火炮"},
                              [this, gun, settings](int id) mutable {
                                settings.set("parent", id);
                                Mounts::place_machine_gun(editor.design, gun);
                                Edit::follow_gun(editor.design, gun);
                                editor.selection.sync_component();
                                editor.installed("已联动对应火炮。");
                              });
    // side is a sign: 1 lies to the right of the axis and -1 to the left; a missing value counts
    // as right.
    UI::options(page, {"轴线左侧", "轴线右侧"}, settings.real("side", 1) > 0,
                [this, settings](int right) mutable {
                  settings.set("side", right ? 1.0 : -1.0);
                  editor.selection.sync_component();
                  editor.changed();
                });
    return;
  }
  if (mount == MG::BALL) return;
  editor.kit.station_picker(page,
                            {.ids = editor.kit.turret_ids(true), .chosen = host_of(gun), .prefix = "安装座"},
                            [this, gun](int id) { move_gun_to(editor, gun, id); });
  if (mount != MG::ROOF) return;

  UI::button(page, "安装到指挥塔前置支架", [this, gun] { fit_cupola(gun); });
  std::vector<Dict> seats;
  // names starts with a heading that seats lacks, so entry 2 means seats[1] and entry 0 does
  // nothing.
  std::vector<std::string> names{"指定指挥塔支架"};
  for (const Dict& hatch : records(editor.design, "hatches")) {
    if (!Hatch::cupola(hatch) || hatch.whole("bracket") == 0) continue;
    seats.push_back(hatch);
    names.push_back(Text::format("%s #%d", Hatch::name_of(hatch), id_of(hatch)));
  }
  if (!seats.empty()) {
    UI::options(page, names, 0, [this, gun, seats](int entry) {
      if (entry > 0) fit_cupola(gun, seats[entry - 1]);
    });
  }
  if (const std::optional<WeaponLayout::CupolaSeat> seat =
          WeaponLayout::cupola_mount(editor.context(), gun)) {
    // The arc counts to each side: 60 is shown as 60° left and right, while 180 is a full circle.
    UI::notice(page, seat->arc < 180 ? Text::format("前置支架 · 水平射界 左右各 %.0f°", seat->arc)
                                     : std::string("前置支架 · 360° 水平旋转"));
  }
}

// With a seat, the gun first moves to the host of that cupola; without one it stays on its host,
// and bind_cupola() gets the id of an empty record. As gun is a handle into the design, the old
// host is kept and put back when the binding fails.
void MachineGunForm::fit_cupola(Dict gun, const Dict& seat) {
  const Value host = gun["turret_id"];
  if (!seat.empty()) gun.set("turret_id", host_of(seat));
  if (!WeaponLayout::bind_cupola(editor.design, gun, false, id_of(seat))) {
    gun.set("turret_id", host);
    return editor.message("当前安装座没有可吸附的指挥塔。");
  }
  Edit::follow_gun(editor.design, gun);
  editor.selection.sync_component();
  editor.installed("已安装到指挥塔前部。水平射界由支架决定。", "snap");
}

void MachineGunForm::draw_limits(const Dict& gun) {
  const Dict settings = gun.dict("mg");
  const int mount = MG::mount(gun);
  const bool ball = mount == MG::BALL;
  static constexpr FieldSpec HEIGHT[]{{"height", "支架高度", 0.1, 0.8, 0.01, " m"}};
  static constexpr FieldSpec SEAT[]{{"mount_height", "炮座相对高度", 0.25, 0.75}};
  if (mount == MG::ROOF || mount == MG::FREE) editor.kit.fields(settings, HEIGHT, true);
  if (ball) editor.kit.fields(gun, SEAT, true);
  // The field is left out for a coaxial gun, which goes with its parent, and for one on a cupola,
  // where the bracket sets the arc.
  if (mount != MG::COAX && !WeaponLayout::cupola_mount(editor.context(), gun)) {
    // Not static like the specs above, because the upper end depends on the mount: 18° for a ball,
    // 180° for others.
    const FieldSpec arc[]{{"arc", "单侧水平射界", 5, ball ? 18.0 : 180.0, 1, "°"}};
    editor.kit.fields(settings, arc, true);
  }
  const FieldSpec rise[]{{"down", "俯角上限", 0, ball ? 22.0 : 35.0, 1, "°"},
                         {"up", "仰角上限", 0, ball ? 30.0 : 75.0, 1, "°"}};
  editor.kit.fields(settings, rise, true);
}

void MachineGunForm::draw_belts(const Dict& gun) {
  Dict settings = gun.dict("mg");
  std::vector<std::string> roles{"自动匹配岗位"};
  roles.insert(roles.end(), MG::ROLE_LABELS.begin(), MG::ROLE_LABELS.end());
  // The stored role is one less than the entry: entry 0 is -1, the automatic choice, and entry 3
  // is role 2.
  UI::options(editor.sections(), roles, int(settings.whole("role", -1)) + 1,
              [this, settings](int entry) mutable {
                settings.set("role", double(entry - 1));
                editor.selection.sync_component();
                editor.changed();
              });
  static constexpr std::string_view BELTS[]{"短弹链包 · 120 发", "标准弹箱 · 120 发"};
  editor.kit.choice(settings, "belt", BELTS, "", 1);
  static constexpr FieldSpec STOCK[]{{"boxes", "随车弹箱", 0, 16, 1, " 箱"},
                                     {"ap_ratio", "非曳光弹中穿甲比例", 0, 1, 0.05}};
  editor.kit.fields(settings, STOCK, true);
  // Shown in percent but stored as a share: 35 on the slider becomes 0.35 in the record.
  editor.kit.slider({.title = "曳光弹占比",
                     .value = settings.real("tracer_ratio") * 100,
                     .low = 0,
                     .high = 100,
                     .step = 5,
                     .unit = "%",
                     .apply = [this, settings](double value) mutable {
                       settings.set("tracer_ratio", value * 0.01);
                       editor.selection.sync_component();
                     }});
  constexpr const char* TITLES[]{"供弹座 X", "供弹座 Y", "供弹座 Z"};
  for (int axis = 0; axis < 3; ++axis) {
    editor.kit.slider({.title = TITLES[axis],
                       .value = settings.vec3("feed_trim")[axis],
                       .low = -0.5,
                       .high = 0.5,
                       .unit = " m",
                       .apply = [this, settings, axis](double value) mutable {
                         // Read again at each change, because the three sliders write the same
                         // vector. A value captured while drawing would undo what the other two
                         // have set since.
                         Vec3 trim = settings.vec3("feed_trim");
                         trim[axis] = value;
                         settings.set("feed_trim", numbers(trim));
                         editor.selection.sync_component();
                       }});
  }
}

void MachineGunForm::refresh() {
  const Dict gun = selected();
  // Nothing to do when draw() made no readout, or when the selection has moved on to something
  // that is not a machine gun.
  if (!readout_ || !is_machine_gun(gun)) return;
  const MG::Model& model = MG::spec(gun);
  const MG::Stock stock = MG::stock(gun);
  // The place found in ROLES also indexes ROLE_LABELS, so both must keep the same order; a role
  // not found leaves the text blank.
  const auto role = std::ranges::find(MG::ROLES, MG::role(gun));
  readout_->set_text(
      Text::format("%.2f mm · %.0f 发/分 · %.1f kg（含枪架）\n每次供弹 %d 发\n普通 %d · 穿甲 %d · 曳光 %d\n"
                   "操作岗位 · %s",
                   model.caliber, model.rate, MG::profile(gun).mass, MG::FEED_ROUNDS, stock.ball,
                   stock.piercing, stock.tracer,
                   role == MG::ROLES.end() ? std::string_view() : MG::ROLE_LABELS[role - MG::ROLES.begin()]));
}

}  // namespace tess
