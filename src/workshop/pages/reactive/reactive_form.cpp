/*
 * Runs the page on which reactive tiles are chosen, previewed and put down. model, mode and host
 * hold the choice: draw() builds the page from them and leaves the part for fills and chevrons to
 * its helpers, while refresh() only renews the ghosts and the coverage text. An open series takes
 * over both the page and the picture. A change of mode goes together with reset(), so that no
 * plan, move or series begun under the old mode lives on.
 */
#include "workshop/pages/reactive/reactive_form.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/reactive/tile_ghosts.hpp"

namespace tess {

namespace {

constexpr int MODELS = int(ERA::MODELS.size());
// In the order of Mode, since draw_modes() turns a position straight into a Mode. The chevron
// modes stand last so that they can be cut off.
constexpr PerKind<ReactiveForm::Mode, std::string_view> MODES({"单块安装", "智能成片", "L 型跨面包覆",
                                                               "四联组", "板式侧挂", "书包式侧挂",
                                                               "智能〈型安装", "独立〈型安装"});

// Without the file the result is null and the asset simply has no picture.
TextureRef picture_of(const std::string& file) {
  return Files::has_data(file) ? Texture::load(file, {.filter = Texture::Filter::MIPMAPS}) : nullptr;
}

// Where an asset stands among those offered: the models, then the chevrons.
int chevron_entry(int model) {
  // The distance from the start of the chevron list is the chevron's position: with 10 models, the
  // third chevron is entry 12. The model must have a chevron, or the subtraction means nothing.
  return MODELS + int(ERA::chevron_for(model) - ERA::chevrons().data());
}

}  // namespace

ReactiveForm::ReactiveForm(Workshop& workshop)
    : Form(workshop),
      fill_(workshop, *this),
      series_(workshop, *this),
      chevrons_(workshop, *this),
      installed_(workshop, *this) {}

ERA::Layout ReactiveForm::layout() const {
  switch (mode) {
    case Mode::QUAD:
      return ERA::Layout::QUAD;
    case Mode::SIDE_PANEL:
      return ERA::Layout::SIDE_PANEL;
    case Mode::SIDE_PACK:
      return ERA::Layout::SIDE_PACK;
    default:
      // FILL and CORNER count as SINGLE here, as do all modes before the chevrons that are not
      // named above.
      return chevrons() ? ERA::Layout::CHEVRON : ERA::Layout::SINGLE;
  }
}

// ---- The page

void ReactiveForm::draw() {
  if (series_.open()) {
    // A series that is open but does not draw itself is dropped, and the usual page follows.
    if (series_.draw()) return;
    reset();
  }
  // The model may have changed under a mode it does not support, such as QUAD. The mode falls back
  // before anything is drawn from it.
  if (!ERA::supports_layout(model, layout())) {
    mode = Mode::SINGLE;
    reset();
  }
  draw_assets();
  draw_modes();
  draw_mode();
  draw_details();
  coverage_ = &UI::notice(editor.sections(), "", UI::ACCENT);
  installed_.draw();
  // Last, because it fills the notices and buttons that the steps above have just created.
  refresh();
}

void ReactiveForm::draw_assets() {
  std::vector<std::string> names;
  std::vector<TextureRef> pictures;
  for (int i = 0; i < MODELS; ++i) {
    names.emplace_back(ERA::MODELS[i].name);
    pictures.push_back(picture_of(ERA::thumbnail(i)));
  }
  // Chevrons have to follow the models in both lists: choose_asset() subtracts MODELS to find
  // them.
  for (const Chevron& chevron : ERA::chevrons()) {
    names.push_back(chevron.title);
    pictures.push_back(picture_of(chevron.thumbnail));
  }
  // Only CHEVRON_FREE marks the chevron's own entry; CHEVRON_SMART leaves the mark on the model.
  const int active = mode == Mode::CHEVRON_FREE ? chevron_entry(model) : model;
  Column& page = editor.sections();
  if (!RunFacts::has("mobile")) {
    OptionPicker& picker = UI::options(page, names, active, [this](int entry) { choose_asset(entry); });
    picker.set_name("Asset");
    picker.menu().set(Look::ICON_WIDTH, 64);
    for (std::size_t i = 0; i < pictures.size(); ++i) picker.menu().set_item_icon(i, pictures[i]);
    return;
  }
  // A menu of pictures would not fit a phone: the list unfolds in the page.
  Button& toggle = UI::button(page, names[active]);
  toggle.set_name("Asset");
  toggle.set_icon(UI::glyph("M4.5 7.5L10 13l5.5-5.5"));
  toggle.set(Look::ICON_WIDTH, 18);
  toggle.set_toggles(true);
  Column& list = UI::column(page);
  list.set_visible(false);
  toggle.toggled.connect(&list, [&list](bool on) { list.set_visible(on); });
  for (int i = 0; i < int(names.size()); ++i) {
    Button& entry = UI::button(list, names[i], [this, i] { choose_asset(i); });
    entry.set_minimum_size({0, 48});
    entry.set_align(Align::BEGIN);
    entry.set_wrap(Wrap::WORDS);
    entry.set(Look::ICON_WIDTH, 60);
    entry.set_icon(pictures[i]);
    entry.set_toggles(true);
    entry.set_on(i == active);
  }
  // Kept so that back() can fold the list and release the button together.
  asset_toggle_ = &toggle;
  asset_list_ = &list;
}

// An entry from MODELS on is a chevron: it sets the model to the chevron's finish and switches to
// free placing. A lower entry is the model itself.
void ReactiveForm::choose_asset(int entry) {
  if (entry >= MODELS) {
    model = ERA::chevrons()[entry - MODELS].finish_kind;
    mode = Mode::CHEVRON_FREE;
    reset();
  } else {
    // Only chevron work is thrown away. A fill or corner keeps its picked faces, and replan()
    // below lays the new model over them.
    if (chevrons()) reset();
    if (mode == Mode::CHEVRON_FREE) mode = Mode::SINGLE;
    model = entry;
  }
  editor.rebuild_form();
  replan();
}

void ReactiveForm::draw_modes() {
  // The chevron modes are offered only for a model that has a chevron. Cutting at the end leaves
  // the other positions equal to their Mode.
  const std::size_t offered = ERA::chevron_for(model) ? MODES.size() : std::size_t(Mode::CHEVRON_SMART);
  OptionPicker& picker =
      UI::options(editor.sections(), {MODES.begin(), MODES.begin() + offered}, int(mode), [this](int entry) {
        mode = Mode(entry);
        reset();
        editor.rebuild_form();
        refresh();
      });
  picker.set_name("Mode");
  // Disabled and not left out, since a gap in the middle would shift the later entries away from
  // their Mode.
  picker.set_entry_disabled(int(Mode::QUAD), !ERA::supports_layout(model, ERA::Layout::QUAD));
}

void ReactiveForm::draw_mode() {
  constexpr std::string_view TAP = "点选车身、武器或空处安装，安装后可用三轴调整。";
  Column& page = editor.sections();
  if (chevrons()) return chevrons_.draw();
  if (mode == Mode::FILL || mode == Mode::CORNER) return fill_.draw();
  if (mode == Mode::SINGLE) {
    UI::button(page, "点击安装爆反", [this, TAP] { start_placing(TAP); });
    return;
  }
  draw_turrets();
  if (mode == Mode::QUAD) {
    UI::options(page, {"矩形 2×2", "方形 2×2"}, square_, [this](int entry) {
      square_ = entry == 1;
    }).set_name("Square");
    UI::notice(page, "点一次安装四块，可选择矩形或方形排列。");
  } else {
    UI::notice(page, "点选车体或裙甲外侧。安装后可调节长度、高度和离面距离。");
  }
  UI::button(page, Text::format("点选安装 %s", ERA::LAYOUT_NAMES[layout()]),
             [this, TAP] { start_placing(TAP); });
}

void ReactiveForm::draw_turrets() {
  // Corrects host even when no picker is shown: an id that is no longer there becomes the first
  // turret, or 0 if there is none. With a single turret there is nothing to choose.
  const std::vector<int> turrets = editor.kit.turret_ids(false);
  if (std::ranges::find(turrets, host) == turrets.end()) host = turrets.empty() ? 0 : turrets[0];
  if (turrets.size() < 2) return;
  editor.kit.station_picker(editor.sections(), {.ids = turrets, .chosen = host}, [this](int id) {
    host = id;
    replan();
  });
}

void ReactiveForm::draw_thumbnail(Node& parent, const std::string& file) {
  PictureBox& picture = parent.add<PictureBox>("Thumbnail", picture_of(file));
  picture.set_minimum_size({0, 94});
  picture.set_touch(Touch::IGNORE);
}

void ReactiveForm::draw_details() {
  Column& page = editor.sections();
  const ERA::Model& box = ERA::MODELS[model];
  if (chevrons()) {
    const Chevron& chevron = *ERA::chevron_for(model);
    // Two boxes make one chevron, hence the double mass: a 9.5 kg box is shown as 19.0 kg.
    UI::notice(page, Text::format("两片折面 · %.1f kg · %.0f × %.0f cm", 2 * box.mass, 100 * chevron.width,
                                  100 * chevron.height));
  } else {
    Column& card = UI::column(UI::panel(page));
    draw_thumbnail(card, ERA::thumbnail(model));
    const Vec3 cm = 100.0 * box.size;
    UI::notice(card,
               Text::format("%s\n%.1f kg · %.0f × %.0f × %.0f cm", box.note, box.mass, cm.x, cm.y, cm.z));
  }
  std::vector<std::string> kinds;
  for (const auto& [name, share] : {std::pair("HEAT", box.reduction.heat),
                                    {"APFSDS", box.reduction.apfsds},
                                    {"HESH", box.reduction.hesh}}) {
    // A share of 0.35 reads −35%; a share of 0 is written out as none.
    kinds.push_back(share > 0 ? Text::format("%s\u00a0\u00a0−%.0f%%", name, share * 100)
                              : Text::format("%s\u00a0\u00a0无", name));
  }
  UI::notice(page, "游戏侵彻预算削弱 · " + Text::join(kinds, "   "));
}

// ---- The picture

void ReactiveForm::refresh() {
  if (!editor.space().model()) return;
  // Cleared before any branch, so that old ghosts go even when the current mode draws none.
  TileGhosts::clear(editor.space());
  if (series_.open()) return series_.refresh();
  installed_.refresh();
  show_coverage();
  if (chevrons())
    chevrons_.refresh();
  else if (mode == Mode::FILL || mode == Mode::CORNER)
    fill_.refresh();
}

void ReactiveForm::show_coverage() {
  if (!coverage_) return;
  constexpr std::string_view ZONES[]{"车首", "车体两侧", "炮塔正面", "炮塔两侧", "炮塔顶部"};
  // The planned tiles are added to a shallow copy: the estimate counts them as if installed, while
  // the design's own list does not grow.
  Array armor = editor.design.array("armor").shallow();
  for (const Dict& tile : fill_.tiles()) armor.push(tile);
  const std::array<double, 5> shares =
      ReactiveLayout::coverage(armor, *ReactiveMounts::frames(editor.context()), host);
  std::vector<std::string> texts;
  for (std::size_t i = 0; i < shares.size(); ++i)
    if (shares[i] >= 0) texts.push_back(Text::format("%s\u00a0%.0f%%", ZONES[i], shares[i]));
  coverage_->set_text("爆反布置面积估计\n" + Text::join(texts, "  ·  "));
}

void ReactiveForm::replan() {
  if (mode == Mode::FILL || mode == Mode::CORNER)
    fill_.replan();
  else
    refresh();
}

Component ReactiveForm::component(const Component& usual) {
  return usual.part.has("era") ? usual : Component();
}

// ---- Keeping order

void ReactiveForm::reset() {
  placing_ = false;
  moving_ = 0;
  fill_.reset();
  series_.reset();
  chevrons_.reset();
}

// Takes over the model and host of the tile that was selected. A part without "era" leaves the
// page as it is.
void ReactiveForm::opened(const ScenePick&) {
  const Dict tile = editor.selection.part("armor");
  if (!tile.has("era")) return;
  reset();
  editor.selection.direct = true;
  model = int(tile.whole("era"));
  host = mount_host(tile);
  // A chevron also sets the mode, by whether it stands free. Another tile only leads out of the
  // chevron modes, so FILL or QUAD stays chosen.
  if (ERA::layout(tile) == ERA::Layout::CHEVRON)
    mode = tile.dict("mount").flag("free") ? Mode::CHEVRON_FREE : Mode::CHEVRON_SMART;
  else if (chevrons())
    mode = Mode::SINGLE;
}

void ReactiveForm::mirror_switched() {
  if (chevrons() || series_.open()) refresh();
}

// Undoes one step per call, the innermost first: the unfolded list, then the series, then placing.
// False tells the caller that there was nothing to undo here.
bool ReactiveForm::back() {
  if (asset_list_ && asset_list_->visible()) {
    asset_list_->set_visible(false);
    asset_toggle_->set_on(false);
  } else if (series_.open()) {
    series_.cancel();
  } else if (placing_ && chevrons()) {
    chevrons_.cancel();
  } else if (placing_) {
    reset();
    editor.rebuild_form();
    editor.selection.refresh();
  } else {
    return false;
  }
  return true;
}

}  // namespace tess
