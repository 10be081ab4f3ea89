// What the game's screens are built of.

#include "engine/ui/controls/slider.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "pages.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/touch_menu.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

namespace {

// Lays out one panel for each icon key, seven to a line, with the icon beside its name.
void show_icons(Stage& stage) {
  auto& frame = UI::root(stage.tree().top(), 1, 26);
  UI::shade(frame);
  auto& grid = frame.add<Grid>({}, 7);
  for (auto key : UI::glyph_keys()) {
    auto& entry = UI::row(UI::panel(grid));
    entry.set(Look::GAP, 10);
    auto& picture = entry.add<PictureBox>({}, UI::icon(key));
    picture.set_minimum_size({40, 40});
    UI::label(entry, key, 13, UI::MUTED);
    // The variable entry is only the row inside the panel. The panel itself is the grid's newest
    // child, so both calls must come before the next one is added.
    grid.children().back()->set_name(key);
    static_cast<Control*>(grid.children().back())->expand(true, false);
  }
}

// Shows the looks of a button side by side: plain, prominent, quiet, with an icon and disabled.
// The helpers hand the button on, so they can be nested. None of these buttons has an action.
void add_buttons(Node& parent) {
  auto& row = UI::row(parent);
  UI::prominent(UI::button(row, "应用设置"));
  UI::with_icon(UI::button(row, "工作车间"), "workshop");
  UI::with_icon(UI::prominent(UI::button(row, "保存")), "save");
  UI::quiet(UI::button(row, "取消"));
  UI::with_icon(UI::quiet(UI::button(row, "返回")), "back");
  UI::button(row, "禁用").set_disabled(true);
}

// Two by two cards: the title is short in the first line and long enough to wrap in the second,
// and the right column has the picture.
void add_cards(Node& parent) {
  auto& grid = parent.add<Grid>({}, 2);
  for (bool wrap : {false, true})
    for (bool picture : {false, true})
      UI::card(grid, wrap ? "双人炮塔总成：长身管火炮与测距仪" : "双人炮塔总成",
               "铸造装甲，可装 76 至 100 毫米火炮，战斗全重增加约 5.4 吨",
               picture ? UI::icon("turret") : nullptr, {}, wrap)
          .expand(true, false);
}

void show_toolkit(Stage& stage) {
  auto& frame = UI::root(stage.tree().top(), 1, 20);
  UI::shade(frame);
  auto& page = UI::column(UI::panel(frame));
  UI::label(page, "控件总览", 27, UI::ACCENT);
  UI::line(page);
  UI::notice(page,
             "说明文字在写不下时换行。装甲厚度、倾角与材料共同决定防护水平；厚度以毫米计，倾角以度计。");
  add_buttons(page);

  auto& choices = UI::row(page);
  auto& picker = UI::options(choices, {"超低", "低", "中", "高", "超高", "自定义"}, 2, {});
  picker.set_name("picker");
  picker.set_minimum_size({200, 44});
  auto& field = choices.add<TextField>();
  field.set_placeholder("输入车辆名称");
  field.expand(true, false);
  auto& slider = choices.add<Slider>();
  slider.set_value(0.6);
  slider.expand(true, false);
  // One switch on and one off, to compare both states.
  choices.add<Switch>({}, "反转 Y 轴").set_on(true);
  choices.add<Switch>({}, "镜头震动");

  add_cards(page);
  auto& colors = UI::row(page);
  // The first entry spells out std::pair, because the type of the list is deduced from it; the
  // bare braces after it cannot supply one.
  for (auto [name, color] : {std::pair{"TEXT", UI::TEXT},
                             {"MUTED", UI::MUTED},
                             {"ACCENT", UI::ACCENT},
                             {"GOOD", UI::GOOD},
                             {"WARN", UI::WARN}})
    UI::label(colors, name, 15, color);
  page.add<ProgressBar>().set_value(0.4);
  // Capturing page by reference works because it is a node of the tree and outlives this function;
  // a local variable would be gone by the click. The dialog's callback ignores the new name.
  UI::button(page, "改名", [&page] { UI::vehicle_name_dialog(page, "铁壁", [](const std::string&) {}); });
  UI::button(page, "提示", [&page] { UI::message(page, "制造车间", "这一部分尚未开放。"); });
}

const Page ICONS{"icons", "all line icons with their names", show_icons};
const Page TOOLKIT{"toolkit", "the controls in the game's look, and its dialogs", show_toolkit};

}  // namespace

}  // namespace tess
