/*
 * Draws the editor's pages for exhausts, rangefinders and sights, and puts such accessories onto
 * the vehicle. The form is drawn from the editor's page and selection and from whether a tap is
 * awaited; buttons change that state and have the form rebuilt. A new part comes either from a
 * card or button that starts a placement, which a later tap on the vehicle completes, or from
 * automatic installation. Both ways select the new part, sync it and then report it to the editor.
 * Fields of an installed part write into its record and sync in the same manner.
 */
#include "workshop/pages/accessory_form.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/pages/model_preview.hpp"

namespace tess {

namespace {

void add_picture(Node& parent, const std::string& file, double height) {
  // Without the file nothing is added, and the form simply closes up.
  if (!Files::has_data(file)) return;
  PictureBox& picture = parent.add<PictureBox>({}, Texture::load(file, {.filter = Texture::Filter::MIPMAPS}));
  picture.set_minimum_size({0, height});
  // Lets a tap through to the card on which the picture lies.
  picture.set_touch(Touch::IGNORE);
}

}  // namespace

// The kinds that belong to the open page. They decide both the catalogue and which installed
// accessories are listed. A page not named here gets the thermal sights.
std::vector<std::string_view> AccessoryForm::kinds() const {
  const auto list = [](const auto& kinds) {
    return std::vector<std::string_view>(kinds.begin(), kinds.end());
  };
  const std::string& page = editor.page;
  if (page == "exhaust") return list(Addons::EXHAUSTS);
  if (page == "rangefinders") return list(FireControl::RANGERS);
  if (page == "sight_optics") return list(Sights::OPTICAL);
  return list(page == "sight_night" ? Sights::NIGHT : Sights::THERMAL);
}

// ---- The page

void AccessoryForm::draw() {
  Column& page = editor.sections();
  const bool exhaust = editor.page == "exhaust", sights = Pages::is_sight(editor.page);
  if (exhaust) {
    draw_exhausts();
  } else {
    UI::notice(page, sights ? "安装时让观察窗朝向车辆前方。夜视、热像及数字镜需要供电。"
                            : "将镜头朝向射区。光学测距手动操作，激光测距需要供电，可在战斗中启用自动读取。");
  }

  const std::vector<std::string_view> own = kinds();
  const Dict part = editor.kit.part_list("accessories", [&](const Dict& each, int) {
    const std::string kind = each.text("type");
    // All pages share the one list of accessories, so a name is given just to those of this page.
    // The kind is looked up before its spec is followed, so a type foreign to the page is not
    // dereferenced.
    return std::string(std::ranges::find(own, kind) != own.end() ? Addons::spec(kind)->name : "");
  });
  if (!exhaust) draw_catalog();
  // While an exhaust waits for its tap, the form shrinks to the hint and the cancel button. The
  // other pages keep the fields of the selected part.
  if (!part.empty() && !(exhaust && waits_for_tap())) draw_part(part);
}

void AccessoryForm::draw_exhausts() {
  Column& page = editor.sections();
  if (waits_for_tap()) {
    UI::notice(page, Text::format("%s · 点选车体或炮塔表面", Addons::spec(placement_.kind())->name),
               UI::ACCENT);
    UI::button(page, "取消放置", [this] { editor.stop_waiting(); });
    return;
  }
  UI::notice(page, "生成车辆和启动发动机至少需要一件排气。");
  std::vector<std::string> names;
  // In the order of EXHAUSTS, so that the chosen entry is also the index of the kind.
  for (const std::string_view kind : Addons::EXHAUSTS) names.emplace_back(Addons::spec(kind)->name);
  UI::options(page, names, exhaust_, [this](int entry) {
    exhaust_ = entry;
    editor.rebuild_form();
  }).set_name("ExhaustType");
  // A string of its own, which the two buttons below copy: they are pressed long after this
  // function has returned.
  const std::string kind(Addons::EXHAUSTS[exhaust_]);
  add_picture(page, Text::format("assets/exhaust/cards/%s.png", kind), 112);
  Row& row = UI::row(page);
  UI::prominent(UI::button(row, "自动安装", [this, kind] { install(kind); })).expand();
  // Nothing is installed yet. This begins the wait that tap() ends.
  UI::button(row, "点选安装", [this, kind] { placement_.start(kind); }).expand();
}

// ---- The catalogue

void AccessoryForm::draw_catalog() {
  Column& page = editor.sections();
  const bool installed = editor.selected >= 0;
  if (waits_for_tap()) {
    UI::notice(page, Text::format("%s · 点击车体或炮塔安装", Addons::spec(placement_.kind())->name),
               UI::ACCENT);
    UI::button(page, "取消放置", [this] { editor.stop_waiting(); });
  } else if (installed) {
    const char* title = Pages::is_sight(editor.page) ? "选择观瞄设备" : "选择测距仪";
    Button& button = UI::button(page, catalog_ ? "收起目录" : title, [this] {
      catalog_ = !catalog_;
      editor.rebuild_form();
    });
    button.set_toggles(true);
    button.set_on(catalog_);
  }
  // With nothing selected the catalogue is open whatever catalog_ says; with a part selected it
  // can be folded away to make room for its fields.
  if (!catalog_ && installed) return;
  Grid& grid = page.add<Grid>("Catalog", 2);
  for (const std::string_view kind : kinds()) draw_card(grid, kind);
}

void AccessoryForm::draw_card(Node& grid, std::string_view kind) {
  const bool sight = Sights::contains(kind);
  const AccessoryKind& spec = *Addons::spec(kind);
  // The callback owns its copy of the name, since the view it is made from need not last as long
  // as the card.
  Button& card = UI::button(grid, "", [this, kind = std::string(kind)] { placement_.start(kind); });
  card.set_tooltip(spec.name);
  // The button's own text is empty, so the name has to be given separately to be spoken.
  card.set_spoken_name(spec.name);
  const double letters = 1.5 * UI::font_size(14);  // a line of them
  // Room for the picture and one line of text, or two for a sight. If a line takes 21, a sight
  // needs 51 + 42 = 93 and the others 72, so 74 holds. At 30 a line they grow to 111 and 81.
  card.set_minimum_size({0, std::max(sight ? 93.0 : 74.0, 51 + letters * (sight ? 2 : 1))});
  card.expand(true, false);
  card.show_pressed(placement_.kind() == kind);
  Column& content = UI::column(card);
  content.fill_parent(3);
  content.set(Look::GAP, 0);
  if (sight)
    add_picture(content, Text::format("%s%s.png", Sights::PATH, kind), 45);
  else
    show_model(content, kind, spec.size, 45);
  Label& name = UI::label(content, spec.name, 14);
  name.set_align(Align::CENTER, Align::CENTER);
  name.expand(true, true);
  name.set_touch(Touch::IGNORE);
  // Sights may use the second line that the height above allows for. The others have one and are
  // cut short.
  if (sight)
    name.set_wrap(Wrap::WORDS);
  else
    name.set_ellipsis(true);
}

// ---- What is installed

void AccessoryForm::draw_part(const Dict& part) {
  Column& page = editor.sections();
  UI::notice(page,
             Text::format("%s · %.1f kg", WeaponLayout::label(editor.design, "turrets", Addons::host(part)),
                          Addons::mass(part)));
  Row& row = UI::row(page);
  UI::button(row, "更换安装面", [this, part] {
    // The selected index goes along, so that this part gets the new surface. The catalogue's cards
    // start without one, for a new part.
    placement_.start(part.text("type"), editor.selected);
  }).expand();
  UI::button(row, "复制", [this] { placement_.copy_selected("已复制配件，可拖动至合适位置。"); }).expand();
  if (Pages::is_sight(editor.page)) draw_follow(part);
  draw_size(part);
  editor.kit.position(part);
  editor.kit.rotation_fields(part);
  editor.kit.remove("拆除选中配件");
}

// Lets a sight follow a gun on its own host. Machine guns and guns on other hosts are not offered.
void AccessoryForm::draw_follow(Dict part) {
  // Runs parallel to the names, with 0 for following the mount. Guns 3 and 5 give {0, 3, 5}, so a
  // stored 5 shows as entry 2.
  std::vector<int> guns{0};
  std::vector<std::string> names{"跟随安装面"};
  for (const Dict& gun : records(editor.design, "guns")) {
    if (is_machine_gun(gun) || host_of(gun) != Addons::host(part)) continue;
    guns.push_back(id_of(gun));
    names.push_back("随动 · " + WeaponLayout::label(editor.design, "guns", id_of(gun)));
  }
  // A gun that is no longer offered, because it was removed or sits on another host, shows as
  // entry 0. The record itself stays as it is until the player chooses.
  const auto found = std::ranges::find(guns, int(part.whole("sight_weapon")));
  UI::options(editor.sections(), names, found == guns.end() ? 0 : int(found - guns.begin()),
              [this, part, guns](int entry) mutable {
                // Following the mount is stored as the absence of the key, not as a 0.
                if (entry == 0)
                  part.remove("sight_weapon");
                else
                  part.set("sight_weapon", guns[entry]);
                editor.selection.sync_component();
                editor.changed();
                editor.refresh_preview();
              })
      .set_name("SightFollow");
}

void AccessoryForm::draw_size(Dict part) {
  // Axes of a Vec3: length runs along z, width along x, height along y.
  constexpr std::pair<const char*, int> ROWS[]{{"长度", 2}, {"宽度", 0}, {"高度", 1}};
  const bool sight = Pages::is_sight(editor.page);
  const double low = sight ? Sights::MIN_SCALE : 0.15, high = sight ? Sights::MAX_SCALE : 5;
  const Vec3 size = Addons::base_size(part), stretch = Addons::stretch(part);
  for (const auto& [title, axis] : ROWS) {
    const double base = size[axis];
    // The slider speaks in metres and the record in factors. A base of 0.4 m with factors from
    // 0.15 to 5 runs from 0.06 to 2 m, and 0.6 m is stored as 1.5.
    editor.kit.slider({.title = title,
                       .value = base * stretch[axis],
                       .low = base * low,
                       .high = base * high,
                       .step = 0.001,
                       .unit = " m",
                       .apply =
                           [this, part, axis = axis, base, low, high](double value) mutable {
                             // Read anew at each change, not taken from the value above, so that
                             // this axis does not undo what another slider has set since the form
                             // was drawn.
                             Vec3 next = Addons::stretch(part);
                             // Clamped again as a factor, since steps and division may land a
                             // little outside the limits.
                             next[axis] = std::clamp(value / base, low, high);
                             part.set("stretch", numbers(next));
                             // While the slider moves the part is merely synced. The form is
                             // rebuilt after the edit, because that replaces the sliders
                             // themselves.
                             editor.selection.sync_component();
                           },
                       .after_edit = [this] { editor.rebuild_form(); }});
  }
}

// ---- Placing

bool AccessoryForm::tap(const Vec2& at) {
  // The result says whether the tap was used. While a placement waits it is true even if no place
  // was found, so a miss does not count as a tap on something else.
  if (!waits_for_tap()) return false;
  if (const std::optional<int> placed = placement_.place(at)) {
    // Selected before the sync, which is meant for the new part and not for the one selected until
    // now.
    editor.selection.select(*placed);
    editor.selection.sync_component();
    editor.installed("配件已按表面方向吸附。", "mount");
  }
  return true;
}

void AccessoryForm::install(const std::string& kind) {
  // Room is checked first, so a full list is not added to. If either step fails, the selection
  // stays as it was.
  if (!editor.kit.has_room("accessories") || !Mounts::add_accessory(editor.design, kind)) return;
  const Array accessories = editor.design.array("accessories");
  // The new accessory is the last in the list: with four of them, index 3.
  editor.selection.select(int(accessories.size()) - 1);
  const std::string_view said = placed_text(accessories.dict(accessories.size() - 1));
  editor.selection.sync_component();
  editor.installed(said, "mount");
}

}  // namespace tess
