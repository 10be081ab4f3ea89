/*
 * Runs the pages for hatches and for cupolas, two halves of one list told apart by whether the
 * model has a height. Placing is a small state machine: choose() notes the style and what is to be
 * moved or copied, tap() turns a touched armour surface into a record, and place() writes it and
 * ends the waiting. Fields of an existing hatch write into its record at once and sync the
 * component. Machine guns on a cupola follow it when it moves and are placed elsewhere when it
 * loses its bracket. Opened lids are a matter of the preview and stay out of the design.
 */
#include "workshop/pages/hatch_form.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/equipment_plans.hpp"

namespace tess {

namespace {

constexpr int NO_HELP = 2;  // of the preference for engineering assistance
constexpr std::string_view ERAS[]{"Ⅰ", "Ⅱ", "Ⅲ", "Ⅳ", "Ⅴ"};
// Styles outside the cupola page that have a single diameter in place of width and length.
constexpr std::string_view ROUND[]{"hatch_round", "hatch_split", "hatch_sliding"};

// The hatch must find its seat on its host's structure, judged together with the solids there.
// Nothing is written, so a record can be tried before it enters the design.
bool fits(const DesignContext& design, const Dict& hatch) {
  const int host = host_of(hatch);
  return Hatch::resolve(hatch, design.structure(host), Hull::solids(design, host)).has_value();
}

// The machine guns on a cupola go with it.
template <class Change>
void for_riders(const Dict& design, int cupola, Change change) {
  for (const Dict& gun : records(design, "guns"))
    if (is_machine_gun(gun) && gun.dict("mg").whole("cupola_id") == cupola) change(gun);
}

}  // namespace

bool HatchForm::cupolas() const {
  return editor.page == "cupolas";
}

Dict HatchForm::selected() const {
  return editor.selection.part("hatches");
}

// Ends a placement under way and forgets which lids were open. place() calls it too, so lids close
// after each placement.
void HatchForm::reset() {
  placing_.clear();
  moving_ = -1;
  open_.clear();
}

// ---- The page

void HatchForm::draw() {
  Column& page = editor.sections();
  readout_ = nullptr;
  std::vector<std::string> styles, names;
  for (const Hatch::Model& model : Hatch::MODELS) {
    // Keeps styles and names in step, so that the picker's entry can serve as an index into the
    // styles.
    if ((model.height > 0) != cupolas()) continue;
    styles.emplace_back(model.style);
    names.emplace_back(model.name);
  }
  UI::options(page, names, int(std::ranges::find(styles, style()) - styles.begin()),
              [this, styles](int entry) {
                style() = styles[entry];
                editor.rebuild_form();
              });
  const std::string file = Text::format("assets/roof_fittings/%s.png", style());
  if (Files::has_data(file)) {
    PictureBox& picture = page.add<PictureBox>({}, Texture::load(file, {.filter = Texture::Filter::MIPMAPS}));
    picture.set_minimum_size({0, 102});
    picture.set_touch(Touch::IGNORE);
  }
  Row& row = FormKit::answers(page);
  UI::prominent(UI::button(row, "安装", [this] { choose(style(), -1); })).expand();
  // While a surface is awaited, the button for automatic installation gives way to one that
  // cancels.
  if (placing_.empty()) {
    UI::button(row, "自动安装", [this] { install_above_crew(); }).expand();
  } else {
    UI::button(row, "取消放置", [this] { editor.stop_waiting(); }).expand();
  }

  const Dict part = editor.kit.part_list("hatches", [this](const Dict& hatch, int) {
    return std::string(Hatch::cupola(hatch) == cupolas() ? Hatch::name_of(hatch) : "");
  });
  if (part.empty()) {
    UI::notice(page, "点选装甲面安装。");
    return;
  }
  draw_hatch(part);
}

void HatchForm::number(const Dict& part, const char* title, const char* key, double low, double high,
                       double step, const char* unit) {
  const FieldSpec field[]{{key, title, low, high, step, unit}};
  editor.kit.fields(part, field, true);
}

void HatchForm::toggle(Dict part, const char* title, const char* key) {
  CheckBox& box = editor.sections().add<CheckBox>({}, title);
  box.set_minimum_size({0, 42});
  box.set_on(part.flag(key));
  box.toggled.connect([this, part, key](bool on) mutable {
    part.set(key, on);
    editor.selection.sync_component();
    editor.changed();
    // The preview buttons depend on the lid, so the form has to be rebuilt for this flag.
    if (std::string_view(key) == "lid") editor.rebuild_form();
  });
}

void HatchForm::choice(Dict part, const char* key, const std::vector<std::string>& names) {
  UI::options(editor.sections(), names, int(part.whole(key)), [this, part, key](int entry) mutable {
    part.set(key, double(entry));
    editor.selection.sync_component();
    // Must follow the sync, which brings a mirrored twin up to date; only then does the search
    // find both cupolas without a bracket.
    if (std::string_view(key) == "bracket") unseat_guns();
    editor.changed();
  });
}

// Who lost his bracket, the twin's rider too, finds another place.
void HatchForm::unseat_guns() {
  // Goes through all hatches and not just the edited one, because the twin may carry a gun as
  // well.
  for (const Dict& hatch : records(editor.design, "hatches"))
    if (hatch.whole("bracket") == 0)
      for_riders(editor.design, id_of(hatch),
                 [this](const Dict& gun) { Mounts::place_machine_gun(editor.design, gun); });
}

void HatchForm::draw_hatch(Dict part) {
  Column& page = editor.sections();
  const Hatch::Model* model = Hatch::model(part.text("style"));
  // Eras count from 1 and the table from 0, so era 3 reads index 2. An unknown style falls back to
  // the first entry.
  UI::notice(page, Text::format("%s · 技术时代 %s级 · 估重 %.0f kg", Hatch::name_of(part),
                                ERAS[model ? model->era - 1 : 0], Hatch::mass(part)));
  readout_ = &UI::notice(page, "", UI::ACCENT);
  // The label is new and blank, so it is filled at once.
  refresh();
  UI::button(page, "重新吸附", [this, part] { choose(part.text("style"), editor.selected); });
  UI::button(page, "换用所选母胚", [this, part] { exchange(part); });

  if (cupolas() || std::ranges::find(ROUND, part.text("style")) != std::end(ROUND)) {
    editor.kit.slider({.title = "底座直径",
                       .value = part.real("width"),
                       .low = 0.55,
                       .high = 1.3,
                       .unit = " m",
                       .apply = [this, part](double value) mutable {
                         // Both sides take the same value, which keeps the base round.
                         part.set("width", value);
                         part.set("length", value);
                         editor.selection.sync_component();
                       }});
  } else {
    number(part, "舱门宽度", "width", 0.55, 1.3, 0.01, " m");
    number(part, "舱门长度", "length", 0.55, 1.46, 0.01, " m");
  }
  number(part, "舱盖装甲", "thickness", 8, 200, 1, " mm");
  number(part, "框架高度", "frame", 0.02, 0.14, 0.005, " m");
  number(part, "表面偏移", "offset", -0.02, 0.03, 0.005, " m");
  number(part, "沿装甲旋转", "yaw", -180, 180, 1, "°");
  number(part, "开启角度", "angle", 40, 165, 1, "°");
  if (cupolas()) draw_cupola(part);
  toggle(part, "反向开启", "flip");
  draw_preview(part);
  UI::button(page, "聚焦部件", [this] {
    const Component component = editor.selection.component();
    const VehicleModel* shown = editor.space().model();
    // The component's point is in the frame of the body and the camera needs it in the world.
    if (component && shown) editor.space().camera.focus_part(shown->body().world() * component.point);
  });
  UI::button(page, "复制并选择安装面", [this, part] { choose(part.text("style"), editor.selected, true); });
  editor.kit.position(part);
  editor.kit.remove(cupolas() ? "拆除指挥塔与关联武器" : "拆除舱门");
}

void HatchForm::draw_cupola(const Dict& part) {
  number(part, "指挥塔高度", "height", 0.095, 0.55, 0.005, " m");
  number(part, "指挥塔装甲", "wall", 8, 100, 1, " mm");
  number(part, "舱盖尺寸比例", "lid_scale", 0.93, 1.08, 0.01, "×");
  toggle(part, "安装内置舱盖", "lid");
  toggle(part, "允许独立转动", "swivel");
  choice(part, "optic", {"无光学操作", "观察缝", "棱镜观察"});
  choice(part, "bracket", {Hatch::MOUNTS.begin(), Hatch::MOUNTS.end()});
  toggle(part, "外露操作需要开启舱盖", "external");
  // The shield belongs to an open ring and is not offered for other cupolas.
  if (Hatch::open_ring(part)) toggle(part, "安装轻型护盾", "shield");
}

// ---- Looking at it open

void HatchForm::draw_preview(const Dict& part) {
  Column& page = editor.sections();
  const int id = id_of(part);
  const auto cover = [&](const char* title, int number) {
    UI::button(page, title, [this, id, number] {
      VehicleModel* model = editor.space().model();
      // The button may outlast the hatch it was made for, and a hatch that found no seat is not in
      // the model.
      if (!model || !model->roof.hatches.contains(id)) return;
      // The insertion tells the state: if it succeeds the lid was closed and now opens, if the
      // pair was there already it is taken out and the lid closes.
      const bool open = open_.insert({id, number}).second;
      if (!open) open_.erase({id, number});
      model->roof.operate_hatch(id, number, open);
    });
  };
  if (part.flag("lid", true)) {
    if (part.text("style") == "hatch_split") {
      cover("预览左盖", 0);
      cover("预览右盖", 1);
    } else {
      cover("预览开闭", 0);
    }
  }
  if (!cupolas() || !part.flag("swivel")) return;
  UI::button(page, "预览旋转", [this, id] {
    if (VehicleModel* model = editor.space().model()) model->roof.rotate_cupola(id, 35);
  });
}

void HatchForm::refresh() {
  const Dict part = selected();
  VehicleModel* model = editor.space().model();
  if (part.empty() || !model) return;
  // The model holds only hatches that could be seated, so presence there decides the message
  // below.
  const bool seated = model->roof.hatches.contains(id_of(part));
  if (seated) {
    // Open lids are remembered here and not in the design, so they are opened again on the model
    // at each refresh.
    for (const auto& [id, cover] : open_)
      if (id == id_of(part)) model->roof.operate_hatch(id, cover, true, false);
  }
  if (readout_) {
    readout_->set_text(seated ? "已就位 · " + WeaponLayout::label(editor.design, "turrets", host_of(part))
                              : "安装面支撑不足或与其他舱口冲突。请缩小尺寸或重新吸附。");
  }
}

// ---- Placing

void HatchForm::choose(const std::string& style, int index, bool copy) {
  placing_ = style;
  moving_ = index;
  copying_ = copy;
  // Comes after the state is set, so that the rebuilt page already shows the cancel button.
  editor.rebuild_form();
  editor.message("点选车体或炮塔装甲面。");
}

void HatchForm::install_above_crew() {
  const Dict found = Plan::hatch_for_crew(editor.design, style());
  if (found.empty()) return editor.message("乘员上方没有容得下它的空位。可先布置乘员，或点选安装。");
  place(found);
}

bool HatchForm::tap(const Vec2& at) {
  // False leaves the tap to others. While placing, each tap is taken, even one that misses the
  // armour, and the waiting goes on.
  if (placing_.empty()) return false;
  const ScenePick hit = pick_armor(editor.space(), at, {});
  if (!hit) return true;
  const Array hatches = editor.design.array("hatches");
  // A move works on a copy of the record, so a surface that does not fit leaves the original as it
  // was.
  Dict part = moving_ >= 0 ? hatches.dict(std::size_t(moving_)).copy() : Hatch::defaults(placing_);
  // Point and normal are stored in the frame of the host, so that the hatch turns with its turret.
  // The normal goes through direction(), as a shift must not affect it; one of zero length is
  // replaced by UP.
  const Transform inside = WeaponLayout::host_pose(editor.context(), hit.turret).rigid_inverse();
  part.remove("surface_missing");
  part.set("turret_id", hit.turret);
  part.set("p", numbers(inside * hit.point));
  part.set("normal", numbers(length(hit.normal) > 0 ? inside.direction(hit.normal) : UP));
  if (fits(editor.context(), part)) {
    place(part);
  } else if (Preferences::live.engineering_assist < NO_HELP) {
    editor.proposal.present(Plan::hatch_install(editor.design, part, moving_, copying_),
                            "原位置支撑不足，可确认采用附近安装位。");
  } else {
    editor.message("框架边缘需要完整支撑。可换较宽的安装面或缩小底座。");
  }
  return true;
}

void HatchForm::place(Dict part) {
  if (moving_ < 0 || copying_) {
    // A copy must not keep the original's tie to its mirrored partner.
    part.remove("pair");
    WeaponLayout::insert(editor.design, "hatches", part);
    // The new record is the last of the list.
    editor.selected = int(editor.design.array("hatches").size()) - 1;
  } else {
    editor.design.array("hatches").set(std::size_t(moving_), part);
    editor.selected = moving_;
    // The moved cupola keeps its id, so its guns are still found by it. They take over the host
    // first and are then brought to the new position.
    for_riders(editor.design, id_of(part), [&](Dict gun) {
      gun.set("turret_id", host_of(part));
      Edit::follow_gun(editor.design, gun);
    });
  }
  // Only now, since the branches above still need moving_ and copying_.
  reset();
  editor.selection.select(editor.selected);
  editor.selection.sync_component();
  editor.installed("结构已吸附。可调整尺寸和预览开闭。", "mount");
}

void HatchForm::exchange(const Dict& part) {
  Dict next = Hatch::defaults(style());
  const auto keep = [&](std::initializer_list<const char*> keys) {
    // A key that the old hatch lacks keeps the default of the new style. Sizes are not carried
    // over, as they belong to the style.
    for (const char* key : keys)
      if (part.has(key)) next.set(key, part[key]);
  };
  keep({"id", "turret_id", "p", "normal", "yaw", "pair"});
  // Tested before anything is written, so a refusal leaves the old hatch in place.
  if (!fits(editor.context(), next)) return editor.message("该母胚需要更大的安装面。请重新选择位置。");
  // Keeping the id and the bracket lets the machine guns on the cupola stay where they are.
  if (cupolas()) keep({"bracket", "external", "swivel"});
  if (Hatch::open_ring(next)) next.set("shield", part.flag("shield"));
  editor.design.array("hatches").set(std::size_t(editor.selected), next);
  editor.selection.sync_component();
  editor.installed("已替换母胚。", "mount");
}

}  // namespace tess
