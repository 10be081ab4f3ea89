// The pages and fields. What happens in the picture is in interior_picture.cpp.

#include "workshop/pages/interior_tools.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/color_button.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/inside/interior_art.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {

using namespace InteriorLayout;

namespace {

// The order is that of enum Page: page() turns the position of the name found here straight into a
// Page, so "interior_liners" at position 2 becomes LINERS. Change both together.
constexpr std::string_view PAGES[]{"interior_regions", "interior_bulkheads", "interior_liners",
                                   "interior_view"};
// Indexed by page, with no entry for INSPECTION, so it may be read on the three item pages alone.
// The same holds for ids_ and kinds_.
constexpr int MOST[]{MAX_REGIONS, MAX_BOARDS, MAX_LINERS};
constexpr double REACH = 16;  // m from the host's origin

// The Dict comes by value but shares its data with the caller's, so the write lands in the
// design's record. Whoever wants a separate item must call copy() first, as draw_copies does.
void write_part(Dict item, std::string_view key, int axis, double value) {
  Vec3 all = item.vec3(key);
  all[axis] = value;
  item.set(key, numbers(all));
}

}  // namespace

// A page name that is not in PAGES also counts as INSPECTION, which has no list to edit.
InteriorTools::Page InteriorTools::page() const {
  const auto found = std::ranges::find(PAGES, editor.page);
  return found == std::end(PAGES) ? INSPECTION : Page(found - std::begin(PAGES));
}
std::string_view InteriorTools::group() const {
  return page() == INSPECTION ? std::string_view() : GROUPS[page()];
}
Array InteriorTools::items() const {
  return InteriorLayout::items(editor.design, group());
}
// INSPECTION has to be sorted out before ids_ is read, which has three entries.
Dict InteriorTools::selected() const {
  return page() == INSPECTION ? Dict() : by_id(editor.design, group(), ids_[page()]);
}
// Made for BOARDS and LINERS. Any other page would use its number on the liner ids, so callers
// check the page first.
std::string_view InteriorTools::kind() const {
  const auto chosen = std::size_t(kinds_[page()]);
  return page() == BOARDS ? BOARD_KINDS[chosen].id : LINER_IDS[chosen];
}
// Host 0 is the hull, other numbers are turrets. A hull 1.5 high gives y = 0.12; a turret without
// a height counts as 1 high and gives y = 0.47.
Vec3 InteriorTools::middle(int of) const {
  if (of == 0) return {0, 0.08 * editor.design.dict("hull").real("height"), 0};
  return {0, 0.47 * WeaponLayout::turret(editor.design, of).real("height", 1), 0};
}

// ---- Coming and going

void InteriorTools::entered() {
  clear_previews();
  view.reset();
  // This must be read before show_interior(true) changes it, or left() would bring back the state
  // of these pages instead of the earlier one.
  before_ = {editor.interior_open, editor.interior_view};
  editor.show_interior(true);
}

void InteriorTools::left() {
  clear_previews();
  view.reset();
  // In planning mode the inside stays open on the other pages too; otherwise it goes back to what
  // entered() noted.
  editor.show_interior(planning_ || before_.first, before_.second);
  inspection_.forget();
}

// Gives up what is staged or being picked but keeps the selected items in ids_. The overlay is
// marked because it may still show what was dropped.
void InteriorTools::clear_previews() {
  boards_.drop();
  liners_.drop();
  inspection_.end_section();
  mark();
}

// False means that nothing was begun here. A liner preview without picking does not count as
// begun.
bool InteriorTools::back() {
  const bool begun = boards_.staged() || liners_.picking();
  if (!begun) return false;
  clear_previews();
  editor.rebuild_form();
  return true;
}

void InteriorTools::rebuild() {
  editor.rebuild_form();
  editor.selection.refresh();
  mark();
}

// ---- The pages

void InteriorTools::draw() {
  // The turret that new parts were meant for may have been deleted since; they then go to the
  // hull.
  if (host != 0 && WeaponLayout::turret(editor.design, host).empty()) host = 0;
  mark();
  Column& sections = editor.sections();
  if (page() == INSPECTION) return inspection_.draw();
  if (page() == REGIONS) {
    UI::options(sections, {"自由建造", "规划建造"}, planning_, [this](int mode) {
      planning_ = mode == 1;
      rebuild();
    });
    // Free building ends the page here, without catalog or list. Regions already in the design are
    // not touched.
    if (!planning_) {
      UI::notice(sections, "可直接建造。需要划分空间时切换至规划建造。");
      return;
    }
    draw_catalog();
    editor.kit.toggle("显示区域名称", names_, [this](bool on) {
      names_ = on;
      mark();
    });
    UI::options(sections, {"显示全部区域", "仅显示选中区域", "隐藏全部区域"}, shown_, [this](int shown) {
      shown_ = shown;
      mark();
      editor.selection.refresh();
    });
  } else if (page() == BOARDS) {
    // A staged board has the page to itself, so that the list or the catalog can't change the
    // selection or the host under it.
    if (boards_.staged()) return boards_.draw(selected());
    draw_catalog();
  } else {
    draw_catalog();
    liners_.draw();
  }

  const Array all = items();
  if (all.empty()) return;
  UI::line(sections);
  std::vector<std::string> labels;
  std::vector<int> ids;
  for (const Dict& item : records(all)) {
    ids.push_back(id_of(item));
    labels.push_back(
        Text::format("%02d  %s", id_of(item), page() == REGIONS ? item.text("name") : name_of(item)));
  }
  int& id = ids_[page()];
  // The stored id may be 0 after remove(), or its item may be gone. The last item then takes its
  // place: with items 1, 4 and 6 and a stored 5, it is 6. So selected() finds something for
  // draw_item below.
  if (std::ranges::find(ids, id) == ids.end()) id = ids.back();
  // The picker knows entry numbers, not ids. The callback keeps its own copy of ids, in the order
  // of the labels, because it runs after draw() has returned.
  list_ = &UI::options(sections, labels, int(std::ranges::find(ids, id) - ids.begin()),
                       [this, ids](int entry) { choose(ids[entry]); });
  list_->set_name("InstalledPart");
  list_->set_ellipsis(true);
  draw_item(selected());
}

void InteriorTools::draw_catalog() {
  Column& sections = editor.sections();
  std::vector<std::string> names;
  if (page() == REGIONS) names.assign(REGION_NAMES.begin(), REGION_NAMES.end());
  if (page() == BOARDS)
    for (const BoardKind& board : BOARD_KINDS) names.emplace_back(board.name);
  if (page() == LINERS) names.assign(LINER_NAMES.begin(), LINER_NAMES.end());
  UI::options(sections, names, kinds_[page()], [this](int chosen) {
    kinds_[page()] = chosen;
    // Another kind makes a liner preview out of date, but the walls chosen for it remain valid, so
    // this is not a full drop().
    liners_.drop_preview();
    rebuild();
  }).set_name("Kind");
  editor.kit.station_picker(sections, {.ids = editor.kit.turret_ids(true), .chosen = host}, [this](int id) {
    host = id;
    // Staged parts and chosen walls belong to one host, so everything begun is given up here.
    clear_previews();
    rebuild();
  });
  if (page() != REGIONS) {
    if (const std::string file = InteriorArt::card_file(kind()); Files::has_data(file)) {
      PictureBox& card =
          sections.add<PictureBox>("Card", Texture::load(file, {.filter = Texture::Filter::MIPMAPS}));
      card.set_minimum_size({0, 76});
    }
  }
  // Liners have their own buttons, which depend on the laying method; see LinerLaying::draw.
  if (page() == LINERS) return;
  UI::prominent(UI::button(sections, page() == REGIONS ? "创建区域" : "安装隔板", [this] {
    add(page() == REGIONS ? region(kinds_[REGIONS], host, middle(host)) : board(kind(), host, middle(host)));
  }));
}

void InteriorTools::draw_item(const Dict& item) {
  draw_copies(item);
  if (page() == REGIONS) draw_region_fields(item);
  if (page() == BOARDS) boards_.draw(item);
  if (boards_.staged()) return;
  if (page() == LINERS) liners_.draw_liner(item);
  // A liner laid on a surface is adjusted by its share of the wall and its twist, in draw_liner.
  // The fields for position and angles are for items that stand free.
  if (item.text("surface").empty()) draw_placement(item);
}

void InteriorTools::draw_copies(const Dict& item) {
  Row& row = UI::row(editor.sections());
  UI::button(row, "复制", [this, item] {
    // The copy is made on the click, so it has the values of that moment. It moves 0.12 m aside to
    // be told from the first, and stays within REACH: from x = 15.95 it goes to 16, not 16.07.
    const Dict twin = item.copy();
    write_part(twin, "p", 0, std::clamp(item.vec3("p").x + 0.12, -REACH, REACH));
    add(twin);
  });
  if (page() == BOARDS) {
    UI::button(row, "镜像复制", [this, item] {
      Dict twin = item.copy();
      // Mirrored across the host's plane x = 0. Turns about Y and Z change sign, those about X
      // don't: p (0.5, 0.2, 1) with angles (10, 30, 5) becomes (-0.5, 0.2, 1) with (10, -30, -5).
      // The outline has to be mirrored too, or a lopsided board would keep its old shape.
      twin.set("p", numbers(item.vec3("p") * Vec3(-1, 1, 1)));
      twin.set("angles", numbers(item.vec3("angles") * Vec3(1, -1, -1)));
      Array points;
      for (const Vec2& point : mirrored(outline(item))) points.push(numbers(point));
      twin.set("outline", points);
      add(twin);
    });
  }
  UI::quiet(UI::button(row, "删除", [this] { editor.selection.delete_component(); }));
}

// ---- Regions

void InteriorTools::draw_region_fields(Dict region) {
  Column& sections = editor.sections();
  text_field(region, "name", "区域名称", 36);
  text_field(region, "purpose", "用途备注", 96);
  UI::options(sections, REGION_NAMES, int(region.whole("type")), [this, region](int type) mutable {
    region.set("type", double(type));
    changed();
  });
  color_picker(sections, region, "color");
  editor.kit.toggle("显示", region.flag("visible"), [this, region](bool on) mutable {
    region.set("visible", on);
    changed();
    editor.selection.refresh();
  });
  volume_ = &UI::notice(sections, "", UI::ACCENT);
  volume_->set_name("ZoneVolume");
}

void InteriorTools::text_field(Dict region, std::string_view key, std::string_view caption, int limit) {
  TextField& field = editor.sections().add<TextField>(key, region.text(key));
  field.set_placeholder(caption);
  field.set_limit(limit);
  auto save = [this, region, &field, key = std::string(key)]() mutable {
    std::string text(Text::trim(field.text()));
    // A region always keeps a name: an emptied one gets that of its type. The purpose may be
    // empty.
    if (text.empty() && key == "name") text = REGION_NAMES[region.whole("type")];
    // Both Enter and leaving the field save. Comparing first keeps the second from recording the
    // same edit again.
    if (text != region.text(key)) {
      region.set(key, text);
      changed();
      // The entry is renamed in place, without a rebuild that would replace the field being left.
      if (list_ && key == "name")
        list_->set_entry_text(list_->selected(), Text::format("%02d  %s", id_of(region), text));
    }
    if (field.text() != text) field.set_text(text);
  };
  field.submitted.connect(&field, [save](const std::string&) mutable { save(); });
  field.focus_left.connect(&field, save);
}

// ---- What several pages have

void InteriorTools::color_picker(Node& parent, Dict item, std::string_view key) {
  ColorButton& button = parent.add<ColorButton>("Color");
  button.set_minimum_size({0, 44});
  button.set_color(hex_color(item.text(key, "ffffff")));
  // While the picker is open, colors go straight into the item and just the picture follows. The
  // edit begun on opening and finished on closing holds them all together, so dragging does not
  // fill the history.
  button.changed.connect([this, item, key = std::string(key)](const Color& color) mutable {
    item.set(key, color.hex());
    if (page() == REGIONS)
      mark();
    else
      fittings_changed();
  });
  button.opened.connect([this] { editor.history.begin_edit(); });
  button.closed.connect([this] {
    // Has to come before finish_edit(), so that changed() still finds the edit open.
    changed();
    editor.history.finish_edit();
  });
}

void InteriorTools::draw_placement(const Dict& item) {
  Column& sections = editor.sections();
  UI::line(sections);
  UI::notice(sections, "所属组件");
  editor.kit.station_picker(sections, {.ids = editor.kit.turret_ids(true), .chosen = int(item.whole("host"))},
                            [this, item](int id) { move_to_host(item, id); });

  const auto slider = [this, item](std::string_view title, std::string_view key, int axis, double low,
                                   double high, double step, std::string_view unit) {
    editor.kit.slider({.title = std::string(title),
                       .value = item.vec3(key)[axis],
                       .low = low,
                       .high = high,
                       .step = step,
                       .unit = std::string(unit),
                       .apply = [item, key, axis](double value) { write_part(item, key, axis, value); },
                       .on_change = [this] { changed(); }});
  };
  slider("宽度", "size", 0, 0.04, 12, 0.01, " m");
  slider("高度", "size", 1, 0.04, 12, 0.01, " m");
  // The third size is a length for regions and a thin thickness for boards; liners have no field
  // for it.
  if (page() == REGIONS) slider("长度", "size", 2, 0.04, 12, 0.01, " m");
  if (page() == BOARDS) slider("厚度", "size", 2, 0.006, 0.3, 0.001, " m");

  editor.kit.toggle("三维旋转轴", editor.selection.rotating, [this](bool on) {
    editor.selection.direct = true;
    editor.selection.select_transform(on);
  });
  constexpr std::string_view MOVES[]{"横向 X", "垂直 Y", "纵向 Z"};
  constexpr std::string_view TURNS[]{"俯仰 X", "水平旋转 Y", "侧倾 Z"};
  for (int axis = 0; axis < 3; ++axis) {
    slider(MOVES[axis], "p", axis, -REACH, REACH, 0.01, " m");
    slider(TURNS[axis], "angles", axis, -180, 180, 0.1, "°");
  }
}

// It stays where it is in the vehicle.
void InteriorTools::move_to_host(const Dict& item, int to) {
  // The pose in the vehicle is taken while the item still has its old host. Seen from the new one
  // it gives p and angles: standing at (0.3, 1.8, 0), with an unturned host at (0, 1.5, 0), p
  // becomes (0.3, 0.3, 0). Only clamping to REACH can shift it.
  const Transform stands = placement(context(), item);
  const Transform local = WeaponLayout::host_pose(context(), to).inverse() * stands;
  const Angles turned = angles_of(local.basis);
  Dict moved = item;
  moved.set("host", double(to));
  moved.set("p", numbers(glm::clamp(local.origin, Vec3(-REACH), Vec3(REACH))));
  moved.set("angles", numbers(Vec3(turned.tilt, turned.yaw, turned.roll)));
  changed();
  rebuild();
}

// ---- Items come, change and go

bool InteriorTools::add(Dict item) {
  // The count is of the page's own list, over all hosts.
  if (int(items().size()) >= MOST[page()]) {
    editor.message("已达到当前车辆的部件数量上限。");
    return false;
  }
  install({std::move(item)});
  return true;
}

void InteriorTools::install(const std::vector<Dict>& all) {
  // Each round overwrites the selection, so the last item keeps it. The limit is not checked here:
  // add() does so before, and LinerLaying::stage() while it fills the preview.
  for (const Dict& item : all) ids_[page()] = InteriorLayout::add(editor.design, group(), item);
  editor.selection.direct = true;
  editor.selection.dismissed = false;
  changed();
  rebuild();
}

void InteriorTools::choose(int id) {
  ids_[page()] = id;
  editor.selection.direct = true;
  editor.selection.dismissed = false;
  boards_.drop();
  rebuild();
}

bool InteriorTools::remove() {
  Array all = items();
  for (std::size_t i = 0; i < all.size(); ++i) {
    if (id_of(all.dict(i)) != ids_[page()]) continue;
    // Removing shifts the entries behind it, so the loop must end after this one. The 0 lets
    // draw() select the last of the rest.
    all.remove(i);
    ids_[page()] = 0;
    boards_.drop();
    changed();
    rebuild();
    break;
  }
  return true;
}

void InteriorTools::changed() {
  mark();
  if (page() == REGIONS) {  // nothing is built of them: the vehicle stays ready
    // Within an open edit nothing is remembered here; the edit is one step as a whole.
    if (!editor.history.editing()) editor.history.remember();
    if (AnalysisMode* analysis = editor.analysis()) analysis->invalidate();
    return;
  }
  // Boards and liners are part of the vehicle, so unlike regions they go through the editor's own
  // change handling.
  fittings_due_ = true;
  editor.changed(false);
}

}  // namespace tess
