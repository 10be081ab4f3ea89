// A sheet of every control in every state.

#include "engine/ui/canvas/images.hpp"
#include "engine/ui/controls/color_button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/file_dialog.hpp"
#include "engine/ui/controls/foldable.hpp"
#include "engine/ui/controls/long_text.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/simple.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/controls/text_log.hpp"
#include "pages.hpp"

namespace tess {

namespace {

TextureRef icon(int index) {
  static const char* PATHS[] = {"M3 9.5 10 4l7 5.5V17H3zM8 17v-5h4v5", "M4 10h12M11 5l5 5-5 5",
                                "M10 2.5l2.3 4.9 5.3.7-3.9 3.7 1 5.3-4.7-2.6-4.7 2.6 1-5.3L2.4 8.1l5.3-.7z"};
  static TextureRef made[3];
  if (!made[index]) made[index] = line_icon(PATHS[index]);
  return made[index];
}

Column& section(Node& parent, std::string_view title) {
  auto& column = parent.add<Column>(title);
  auto& label = column.add<Label>("title", title);
  label.set(Look::TEXT, label.look(Look::PLACEHOLDER));
  return column;
}

// Shows a state that only the pointer brings about.
void wear(Button& button, LookEntry<BoxStyle> box, LookEntry<Color> text) {
  button.set(Look::BOX, button.look(box));
  button.set(Look::TEXT, button.look(text));
}

void add_buttons(Node& parent) {
  auto& column = section(parent, "按钮 Buttons");
  auto& states = column.add<Row>("states");
  states.add<Button>({}, "普通");
  wear(states.add<Button>({}, "悬停"), Look::BOX_HOVERED, Look::TEXT_HOVERED);
  states.add<Button>({}, "按下").show_pressed(true);
  auto& focused = states.add<Button>("focused", "焦点");
  auto& off = states.add<Button>("off", "禁用");
  off.set_disabled(true);
  off.set_tooltip("需要先完成底盘\n装甲车体须有至少一组履带或车轮，之后才能安装发动机。");
  call_later(&focused, [&focused] { focused.grab_focus(); });

  auto& icons = column.add<Row>("icons");
  for (int i = 0; i < 3; ++i) {
    auto& button = icons.add<Button>({}, i == 1 ? "" : "制造车间");
    button.set_icon(icon(i));
    button.set(Look::ICON_WIDTH, 18);
    button.set_disabled(i == 2);
  }
  auto& flat = icons.add<Button>({}, "扁平");
  flat.set_flat(true);
  auto& narrow = icons.add<Button>({}, "写不下的长标题");
  narrow.set_ellipsis(true);
  narrow.set_minimum_size({96, 0});

  auto& toggles = column.add<Row>("toggles");
  auto group = std::make_shared<ButtonGroup>();
  for (const char* name : {"图形", "音频", "操作"}) {
    auto& tab = toggles.add<Button>({}, name);
    tab.set_group(group);
    tab.set_on(name == std::string_view("音频"));
  }
  for (bool on : {false, true}) toggles.add<CheckBox>({}, on ? "已选" : "未选").set_on(on);
  toggles.add<CheckBox>({}, "禁用").set_disabled(true);

  auto& switches = column.add<Row>("switches");
  for (bool on : {false, true}) {
    auto& button = switches.add<Switch>({}, "反转 Y 轴");
    button.set_on(on);
    button.expand(true, false);
  }
  switches.add<Switch>({}, "禁用").set_disabled(true);
}

// What custom controls draw with.
class Shapes : public Control {
 public:
  Shapes() { set_minimum_size({0, 96}); }

 protected:
  void draw(Canvas& canvas) override {
    const Color light = look(Look::TEXT), gold = look(Look::MARK), red = hex_color("fb6b50"),
                dark = hex_color("922620");
    canvas.circle({40, 48}, 30, gold);
    canvas.ring({110, 48}, 28, light, 1.5);
    canvas.arc({110, 48}, 20, 0, 0.86 * TAU, gold, 4);
    canvas.line({150, 20}, {230, 34}, light);
    canvas.line({150, 34}, {230, 48}, gold, 3);
    canvas.dashed_line({150, 52}, {230, 66}, gold, 1.5, 8);
    canvas.line({150, 80}, {230, 80}, light);
    canvas.polyline(std::array{Vec2(250, 20), Vec2(270, 76), Vec2(290, 20), Vec2(310, 76)}, light, 6);
    const Vec2 heart[] = {{345, 30}, {357, 18}, {369, 30}, {381, 18},
                          {393, 30}, {393, 48}, {369, 76}, {345, 48}};
    std::vector<Color> colors;
    for (const auto& point : heart) colors.push_back(lerp(red, dark, (point.y - 18) / 58));
    canvas.polygon(heart, colors);
    canvas.polyline(heart, light.with_alpha(0.5), 1, true);
    canvas.gradient({{410, 18}, {500, 46}}, std::array{red, gold, light});
    canvas.box({{410, 54}, {500, 78}}, {.fill = dark, .line = gold, .border = {6, 2, 2, 2}, .radius = 10});
  }
};

void add_pictures(Node& parent) {
  auto& column = section(parent, "画布与图片 Canvas and pictures");
  column.add<Shapes>("shapes");
  Image image(160, 80, Image::Format::RGBA);
  for (int y = 0; y < 80; ++y)
    for (int x = 0; x < 160; ++x)
      image.set_pixel(x, y, (x / 10 + y / 10) % 2 ? hex_color("3a5252") : hex_color("e6bb78"));
  const auto texture = Texture::make(std::move(image), {.filter = Texture::Filter::MIPMAPS});
  auto& row = column.add<Row>("pictures");
  for (auto scaling : {Scaling::STRETCH, Scaling::FIT, Scaling::COVER, Scaling::FIT}) {
    auto& panel = row.add<Panel>("panel");
    panel.expand(true, false);
    auto& picture = panel.add<PictureBox>("picture", row.children().size() < 4 ? texture : nullptr, scaling);
    picture.set_minimum_size({0, 60});
  }
}

void add_fields(Node& parent) {
  auto& column = section(parent, "输入 Fields");
  auto& first = column.add<Row>("first");
  for (int i = 0; i < 4; ++i) {
    auto& field = first.add<TextField>({}, i == 0   ? ""
                                           : i == 1 ? "铁壁 Mk.2"
                                           : i == 2 ? "只读文本"
                                                    : "secret");
    field.expand(true, false);
    field.set_placeholder("输入车辆名称");
    field.set_clear_button(i == 1);
    field.set_read_only(i == 2);
    field.set_secret(i == 3);
  }
  auto& second = column.add<Row>("second");
  auto& number = second.add<NumberField>("number");
  number.set_range(0, 200, 0.5);
  number.set_value(82.5);
  number.set_unit(" mm");
  number.expand(true, false);
  auto& off = second.add<NumberField>();
  off.set_value(12);
  off.set_disabled(true);
  auto& picker = second.add<OptionPicker>("picker");
  picker.set_entries({"超低", "低", "中", "高", "超高", "自定义"});
  picker.select(3);
  auto& none = second.add<OptionPicker>("none");
  none.set_entries({"中文", "English"});
  auto& menu = second.add<MenuButton>("menu-button", "菜单");
  menu.menu().add_item("复制", -1, icon(2));
  menu.menu().add_tick("显示网格", -1, true);
  menu.menu().add_separator("视角");
  menu.menu().add_radio("自由", -1, true);
  menu.menu().add_radio("锁定", -1, false);
  menu.menu().add_separator();
  menu.menu().add_item("删除");
  menu.menu().set_item_disabled(6, true);
  auto& more = menu.menu().add_submenu("更多");
  more.add_item("导出");
  more.add_item("分享");
  auto& color = second.add<ColorButton>("color");
  color.set_color(hex_color("7d8a55"));
  color.set_minimum_size({60, 0});
}

void add_ranges(Node& parent) {
  auto& column = section(parent, "数值 Ranges");
  auto& sliders = column.add<Row>("sliders");
  for (double value : {0.0, 0.35, 1.0}) {
    auto& slider = sliders.add<Slider>();
    slider.set_value(value);
    slider.expand(true, false);
    slider.set_disabled(value == 1);
  }
  auto& bars = column.add<Row>("bars");
  for (double value : {0.0, 0.35, 1.0}) {
    auto& bar = bars.add<ProgressBar>();
    bar.set_value(value);
    bar.expand(true, false);
  }
}

void add_text(Node& parent) {
  auto& column = section(parent, "文字 Text");
  auto& big = column.add<Label>({}, "击毁目标！Destroyed");
  big.set(Look::FONT_SIZE, 30);
  big.set(Look::TEXT, hex_color("ff946d"));
  big.set(Look::OUTLINE, 2);
  auto& wrapped = column.add<Label>(
      {},
      "履带张紧度会影响转向阻力；Донаудампф，戦車の装甲は八十ミリ。右侧空间不足时以省略号结尾，"
      "最多两行，其余文字不再显示，请注意查看说明。");
  wrapped.set_wrap(Wrap::WORDS_FIRST, 2);
  wrapped.set_ellipsis(true);
  auto& shadow = column.add<Label>({}, "阴影 ★ ☆ ✓ ○ ± ² ³ · × – — … ← → ≥ ▸ ▾ 《》「」／＋");
  shadow.set(Look::TEXT_SHADOW, {0, 0, 0, 0.8});
  shadow.set(Look::SHADOW_Y, 2);
  column.add<Divider>({}, hex_color("e6bb78"), 2);
}

void add_long_fields(Node& parent) {
  auto& column = section(parent, "多行 Many lines");
  auto& row = column.add<Row>("row");
  row.expand();
  auto& area =
      row.add<TextField>("area", "第一行说明。\n第二行会在写不下的时候自动换到下一行，光标可以上下移动。");
  area.set_many_lines(true);
  area.expand();
  auto& log = row.add<TextLog>("log");
  log.expand();
  for (int i = 0; i < 80; ++i)
    log.add_line({{"玩家" + std::to_string(i) + "：", i % 2 ? hex_color("a7c5a4") : hex_color("e6bb78")},
                  {i % 3 ? "准备好了" : "[color=red]这不是标记", hex_color("f0efe9")}});
}

void add_boxes(Node& parent) {
  auto& column = section(parent, "容器 Containers");
  auto& row = column.add<Row>("row");
  auto& open = row.add<Foldable>("open", "传动系统");
  open.expand(true, false);
  open.set_fit(Fit::FILL, Fit::BEGIN);
  open.content().add<Label>({}, "变速箱：六挡");
  open.content().add<Button>({}, "更换");
  auto& folded = row.add<Foldable>("folded", "已折叠");
  folded.set_folded(true);
  folded.expand(true, false);
  folded.set_fit(Fit::FILL, Fit::BEGIN);

  auto& frame = row.add<Panel>("frame");
  frame.expand();
  auto& text = frame.add<LongText>("long");
  text.set_minimum_size({0, 120});
  std::string lines = "第三方语音鸣谢\nhttps://example.org/voices\n";
  for (int i = 1; i < 30; ++i) lines += "第 " + std::to_string(i) + " 行：授权文本，可以滚动阅读。\n";
  text.set_text(lines);
}

void build(Stage& stage) {
  auto& back = stage.add<ColorRect>("back", hex_color("141618"));
  back.fill_parent();
  auto& page = stage.add<Margins>("page");
  page.fill_parent();
  page.set_margins(Sides::all(18));
  auto& columns = page.add<Row>("columns");
  columns.set(Look::GAP, 26);
  auto& left = columns.add<Column>("left");
  auto& right = columns.add<Column>("right");
  for (auto* column : {&left, &right}) {
    column->expand();
    column->set(Look::GAP, 14);
  }
  add_buttons(left);
  add_ranges(left);
  add_text(left);
  add_fields(right);
  add_boxes(right);
  add_long_fields(right);
  add_pictures(right);
}

const Page CONTROLS{"controls", "every control in every state", build};

const Page FILES{"files", "the file dialog", [](Stage& stage) {
                   auto& dialog = stage.add<FileDialog>("dialog", FileDialog::Mode::SAVE);
                   dialog.set_title("保存 铁壁.tmk");
                   dialog.set_filters({{"*.hpp", "车辆蓝图"}, {"", "所有文件"}});
                   dialog.set_folder(".");
                   dialog.set_file_name("铁壁.tmk");
                   dialog.open_centered(stage.interface().size() * 0.76);
                 }};

const Page DIALOG{"dialog", "a dialog over the controls", [](Stage& stage) {
                    build(stage);
                    stage.frames();
                    auto& dialog = stage.add<Dialog>("dialog");
                    dialog.set_title("重命名车辆");
                    auto& field = dialog.add<TextField>("name", "铁壁 Mk.2");
                    field.place({0, 0, 1, 0}, {14, 18, -14, 66});
                    dialog.open_centered({430, 146});
                    field.grab_focus();
                    field.select_all();
                  }};

}  // namespace

}  // namespace tess
