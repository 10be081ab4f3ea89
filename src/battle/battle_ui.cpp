#include "battle/battle_ui.hpp"

#include <cmath>

#include "battle/battle_kind.hpp"
#include "battle/formation.hpp"
#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "sharing/library.hpp"
#include "world/objective.hpp"

namespace tess::BattleUi {

namespace {

constexpr Vec2 MAP_PICTURE{126, 76};
constexpr double VEHICLE_PICTURE = 172, TWO_LINES = 39;
constexpr Color TINT = rgb(0x0e1012), DIMMED{0.59, 0.58, 0.54};

TextureRef picture(const std::string& path) {
  return Files::has_data(path) ? Texture::load(path, {.filter = Texture::Filter::MIPMAPS}) : nullptr;
}

}  // namespace

// ---- Maps

TextureRef map_preview(const BattleMaps::Entry& map) {
  TextureRef preview = picture(map.preview());
  return preview ? preview : minimap(map);
}

TextureRef minimap(const BattleMaps::Entry& map) {
  return picture(map.minimap());
}

TextureRef preview_for_scene(std::string_view path) {
  for (const BattleMaps::Entry& map : BattleMaps::MAPS)
    if (map.scene() == path) return map_preview(map);
  return nullptr;
}

TextureRef backdrop() {
  for (const BattleMaps::Entry& map : BattleMaps::MAPS)
    if (TextureRef preview = map_preview(map)) return preview;
  return nullptr;
}

void cover(Layer& layer, double shade, TextureRef picture) {
  const double opacity = picture ? shade : 1;
  layer.insert(0, std::make_unique<ColorRect>(TINT.with_alpha(opacity))).fill_parent();
  if (picture)
    layer.insert(0, std::make_unique<PictureBox>(std::move(picture), Scaling::COVER)).fill_parent();
}

namespace {

std::string heading(const BattleMaps::Entry& map) {
  return *map.number ? Text::format("%s · %s", map.number, map.english) : map.name;
}

std::string detail(const BattleMaps::Entry& map, bool show_description) {
  std::string text = Text::join({std::begin(BattleMaps::MODES), std::end(BattleMaps::MODES)}, " / ");
  if (*map.area) text = Text::format("%s · %s", map.area, text);
  if (!show_description) return text;
  text += map.points > 0 ? Text::format(" · 争夺 %s 点／歼灭", OBJECTIVE_NAME) : " · 歼灭";
  return *map.description ? text + "\n" + map.description : text;
}

}  // namespace

void map_detail(Node& parent, OptionPicker& choice, std::vector<const BattleMaps::Entry*> maps,
                bool show_description) {
  Row& row = UI::row(parent);
  row.set(Look::GAP, 12);
  PictureBox& preview = row.add<PictureBox>({}, nullptr, Scaling::COVER);
  preview.set_minimum_size(MAP_PICTURE);
  Column& texts = UI::column(row);
  texts.expand(true, false);
  texts.set_fit(Fit::FILL, Fit::CENTER);
  Label& title = UI::label(texts, "", 16, UI::ACCENT);
  Label& about = UI::notice(texts, "");
  about.set_touch(Touch::PASS);  // it has a tooltip

  const auto show = [&row, &preview, &title, &about, maps = std::move(maps), show_description](int index) {
    const BattleMaps::Entry* map = index >= 0 && index < std::ssize(maps) ? maps[index] : nullptr;
    row.set_visible(map && (show_description || *map->area));
    if (!row.visible()) return;
    preview.set_texture(map_preview(*map));
    title.set_text(heading(*map));
    about.set_text(detail(*map, show_description));
    about.set_tooltip(map->description);
  };
  show(choice.selected());
  choice.chosen.connect(&row, show);
}

// ---- Vehicles

// That of an archived vehicle may have been drawn since the entry was read.
TextureRef vehicle_picture(const StoredVehicle& vehicle) {
  const std::string file = vehicle.id > 0 ? Library::thumbnail_path(vehicle.id) : vehicle.picture;
  return Files::exists(file) || Files::has_data(file)
             ? Texture::load(file, {.filter = Texture::Filter::MIPMAPS})
             : nullptr;
}

Button& vehicle_card(Node& parent, const VehicleCard& card, UI::Action select) {
  Panel& panel = UI::panel(parent);
  panel.expand(true, false);
  panel.set(Look::BOX, UI::rail_style(UI::PANEL, card.highlighted ? UI::ACCENT : UI::SEAM));
  Column& content = UI::column(panel);
  content.set(Look::GAP, 7);

  Row& head = UI::row(content);
  UI::label(head, Text::format("出击位 %d", card.slot + 1), 15, card.highlighted ? UI::ACCENT : UI::MUTED);
  UI::spacer(head);
  UI::label(head, card.state, 15, !card.enabled ? UI::MUTED : card.ready ? UI::GOOD : UI::TEXT);

  PictureBox& picture = content.add<PictureBox>({}, card.picture, Scaling::COVER);
  picture.set_minimum_size({0, VEHICLE_PICTURE});
  if (!card.enabled) picture.set_tint(DIMMED);

  Label& name = UI::label(content, card.entry ? card.entry->name : "未选择载具", 18);
  name.set_ellipsis(true);
  name.set_tooltip(name.text());
  name.set_touch(Touch::PASS);
  Label& summary = UI::notice(
      content, card.entry ? Formation::vehicle_text(*card.entry, card.blueprint) : "从预设或仓库选择");
  summary.set_wrap(Wrap::WORDS);
  summary.set_minimum_size({0, TWO_LINES});

  Button& button = UI::button(content, card.action, std::move(select));
  if (card.highlighted) UI::prominent(button);
  button.set_disabled(!card.enabled);
  return button;
}

std::string aim_text(const BattleKind& kind) {
  if (kind.free_for_all) return "四人混战：击毁其他参战者的全部载具。";
  return kind.has_objective() ? Text::format("占领 %s 点耗尽敌方积分，或消灭敌方全部载具。", OBJECTIVE_NAME)
                              : "消灭敌方全部载具。";
}

std::string time_text(double seconds) {
  const auto whole = std::int64_t(std::ceil(std::max(0.0, seconds)));
  return Text::format("%02d:%02d", whole / 60, whole % 60);
}

}  // namespace tess::BattleUi
