/*
 * Builds the controls of the property drawer and ties them to the design. The callbacks hold the
 * live record rather than a copy of it, so a slider or a picker writes straight into the draft and
 * then has the selection brought into line. Lists of installed parts share editor_.selected: they
 * correct it when it doesn't fit, change it on a choice and hand back the record it points to.
 * Controls go to the drawer's sections unless a parent is given.
 */
#include "workshop/editor/form_kit.hpp"

#include <algorithm>
#include <numeric>

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/numeric_entry.hpp"
#include "workshop/editor/part_places.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/capacity.hpp"

namespace tess {

namespace {

constexpr std::string_view AXES[]{"左右 X", "高度 Y", "前后 Z"};
constexpr std::string_view RING_AXES[]{"座圈左右 X", "座圈安装高度 Y", "座圈前后 Z"};

// How far a part may be moved to either side of the vehicle's origin.
Vec3 reach(const Dict& design, const Vec3& start, bool ring) {
  const Dict hull = design.dict("hull");
  // Sideways the larger of the two widths at the centre counts, upwards 2.8 m, and lengthwise 0.64
  // of the length plus a rear shift above zero. A length of 6 with a shift of 0.5 gives 3.84 + 0.5
  // = 4.34.
  Vec3 reach(std::max(Hull::width_at_center(hull, true), Hull::width_at_center(hull, false)), 2.8,
             hull.real("length") * 0.64 + std::max(0.0, hull.real("rear_shift")));
  // A ring gets at least this much room, however small the hull is.
  if (ring) reach = glm::max(reach, Vec3(8.5, 3.5, 8.5));
  // Keeps a part that already lies further out within its own slider: at 5 m with a limit of 4.34,
  // the limit becomes 5.1.
  return glm::max(reach, glm::abs(start) + Vec3(0.1));
}

}  // namespace

Node& FormKit::target(Node* parent) const {
  return parent ? *parent : editor_.sections();
}

// ---- Numbers

SliderRow& FormKit::slider(SliderSpec spec) {
  Node& parent = target(spec.parent);
  // Copied first, because the call below moves spec away while it also needs the title.
  const std::string title = spec.title;
  return parent.add<SliderRow>(title, editor_, std::move(spec));
}

SliderSpec FieldSpec::slider(double value) const {
  return {.title = std::string(title),
          .value = value,
          .low = low,
          .high = high,
          .step = step,
          .unit = std::string(unit)};
}

void FormKit::fields(Dict data, std::span<const FieldSpec> fields, bool paired, Node* parent) {
  // The hull and the running gear can be brought back to those of a blank design.
  Dict blank;
  for (const char* part : {"hull", "running"})
    if (data.same(editor_.design.dict(part))) blank = Design::blank().dict(part);
  for (const FieldSpec& field : fields) {
    SliderSpec spec = field.slider(data.real(field.key, field.usual));
    spec.parent = parent;
    // The key is copied into a string, since the callback lives on after the caller's span of
    // fields may be gone.
    spec.apply = [this, data, key = std::string(field.key), paired](double value) mutable {
      data.set(key, value);
      if (paired) editor_.selection.sync_component();
    };
    // A field that the blank design lacks gets no value to go back to.
    if (blank.has(field.key)) spec.restore = blank.real(field.key);
    slider(std::move(spec));
  }
}

NumberField& FormKit::number(const FieldSpec& field, double value, std::function<void(double)> apply,
                             Node* parent) {
  Row& row = UI::row(target(parent));
  Label& title = UI::label(row, field.title, 14);
  title.set_wrap(Wrap::WORDS);
  title.expand();
  NumberField& number = row.add<NumberField>(field.title);
  number.set_minimum_size({122, 40});
  number.set_range(field.low, field.high, field.step);
  number.set_unit(field.unit);
  number.set_value(value);
  // Connected last, so that filling in the range and the first value cannot reach apply.
  number.changed.connect(std::move(apply));
  return number;
}

void FormKit::open_numeric_value(SliderRow& row) {
  if (typing()) return;
  // During a drag the call only ends that drag and opens nothing; the value can be typed at the
  // next call.
  if (editor_.gestures.dragging()) return editor_.gestures.finish_drag();
  editor_.gestures.forget_pointers();
  entry_ = &editor_.overlay_layer().add<NumericEntry>("NumericEntry", row);
}

OptionPicker& FormKit::choice(Dict data, std::string_view key, std::span<const std::string_view> names,
                              std::string_view said, int fallback) {
  // The fallback is only shown when the key is missing; nothing is written before a choice is
  // made. Without a text to say, the change counts as a plain value and the form stays. With one
  // it is treated like a new part, and everything is drawn anew.
  return UI::options(editor_.sections(), names, int(data.whole(key, fallback)),
                     [this, data, key = std::string(key), said = std::string(said)](int entry) mutable {
                       data.set(key, double(entry));
                       editor_.selection.sync_component();
                       if (said.empty())
                         editor_.changed();
                       else
                         editor_.installed(said);
                     });
}

Switch& FormKit::toggle(std::string_view title, bool on, std::function<void(bool)> switched) {
  Switch& made = editor_.sections().add<Switch>({}, title);
  made.set_minimum_size({0, 42});
  // Set before the callback is connected, so that the first state cannot reach it.
  made.set_on(on);
  made.toggled.connect(std::move(switched));
  return made;
}

bool FormKit::typing() const {
  // An entry may still exist after it has closed; it then no longer counts as typing.
  return entry_ && entry_->is_open();
}

void FormKit::close_numeric_value() {
  if (entry_) entry_->cancel();
}

// ---- The selected part

void FormKit::position(Dict part, Node* parent) {
  // Kept as a string of its own, because the callbacks below use it long after this call, when the
  // selection may be in another list.
  const std::string list(editor_.selection.collection());
  const Vec3 start = PartPlaces::point(editor_.design, list, part);
  const bool ring = list == "turrets" && WeaponLayout::mount_mode(part) == WeaponLayout::MountMode::RING;
  const Vec3 limit = reach(editor_.design, start, ring);
  // The axis named here gets no slider. A number outside 0 to 2 leaves all three.
  const int bound = PartPlaces::bound_axis(editor_.context(), list, part);
  for (int axis = 0; axis < 3; ++axis) {
    if (axis == bound) continue;
    slider({.title = std::string((ring ? RING_AXES : AXES)[axis]),
            .value = start[axis],
            .low = -limit[axis],
            .high = limit[axis],
            .unit = " m",
            .apply =
                [this, part, list, axis](double value) mutable {
                  // Read anew at each change instead of taken from start, because the other
                  // sliders may have moved the part meanwhile. From (1, 0, 0) with Z slid to 2,
                  // setting X to 1.5 has to give (1.5, 0, 2); with start it would fall back to Z =
                  // 0.
                  Vec3 point = PartPlaces::point(editor_.design, list, part);
                  point[axis] = value;
                  PartPlaces::move(editor_.design, list, part, point, editor_.snap_enabled);
                  // A part that has been placed by hand no longer counts as provisional.
                  part.remove("provisional");
                  editor_.selection.sync_component();
                },
            .on_change = [this, list] { editor_.part_moved(list); },
            .parent = parent});
  }
}

void FormKit::rotation_fields(Dict part, Node* parent) {
  static constexpr FieldSpec FIELDS[]{{"yaw", "水平旋转 Y", -180, 180, 0.1, "°"},
                                      {"tilt", "俯仰旋转 X", -90, 90, 0.1, "°"},
                                      {"roll", "侧倾旋转 Z", -180, 180, 0.1, "°"}};
  const std::string list(editor_.selection.collection());
  for (const FieldSpec& field : FIELDS) {
    SliderSpec spec = field.slider(part.real(field.key, field.usual));
    spec.parent = parent;
    // Each angle goes back to zero, whatever the part had when the form was drawn.
    spec.restore = 0.0;
    spec.apply = [this, part, key = field.key](double value) mutable {
      part.set(key, value);
      editor_.selection.sync_component();
    };
    spec.on_change = [this, list] { editor_.part_moved(list); };
    slider(std::move(spec));
  }
}

Button& FormKit::remove(std::string_view caption) {
  return UI::button(editor_.sections(), caption, [this] { editor_.selection.delete_component(); });
}

// ---- What is installed

Dict FormKit::list(const Array& items, const std::vector<std::string>& labels) {
  // Nothing is left out here, so entry and index are the same: 0, 1, 2 and so on.
  std::vector<int> all(items.size());
  std::iota(all.begin(), all.end(), 0);
  return indexed_list(items, labels, all);
}

Dict FormKit::indexed_list(const Array& items, const std::vector<std::string>& labels,
                           const std::vector<int>& indices) {
  // With nothing to list, the selection is cleared and the record is empty, so callers have to
  // check for that before they draw its fields.
  if (indices.empty()) {
    editor_.selected = -1;
    return {};
  }
  // The picker counts its entries, editor_.selected counts the items, and indices leads from one
  // to the other; labels must be as long as indices. With indices {1, 4} and 4 selected, entry 1
  // is active. With 2 selected, which is not listed, entry 0 is active and the selection becomes
  // 1.
  const auto found = std::ranges::find(indices, editor_.selected);
  const int active = found == indices.end() ? 0 : int(found - indices.begin());
  editor_.selected = indices[active];

  OptionPicker& picker = UI::options(editor_.sections(), labels, active, [this, indices](int entry) {
    editor_.selected = indices[entry];
    editor_.rebuild_form();
    static constexpr std::string_view SHOWN[]{"optics", "hatches",    "cupolas",
                                              "gun",    "autocannon", "reactive_armor"};
    // On these pages refresh_preview() takes the place of the two calls below.
    if (Pages::is_composite(editor_.page) || std::ranges::find(SHOWN, editor_.page) != std::end(SHOWN))
      return editor_.refresh_preview();
    editor_.refresh_form();
    editor_.selection.refresh();  // its outline
  });
  picker.set_name("InstalledPart");
  return items.dict(std::size_t(editor_.selected));
}

Dict FormKit::part_list(std::string_view list,
                        const std::function<std::string(const Dict& part, int index)>& label) {
  const Array parts = editor_.design.array(list);
  // An empty label leaves a part out, but the others keep their place in the whole list. If the
  // second of three parts has none, indices is {0, 2}, and choosing the second entry selects part
  // 2.
  std::vector<int> indices;
  std::vector<std::string> labels;
  for (int i = 0; i < int(parts.size()); ++i) {
    std::string text = label(parts.dict(std::size_t(i)), i);
    if (text.empty()) continue;
    indices.push_back(i);
    labels.push_back(std::move(text));
  }
  return indexed_list(parts, labels, indices);
}

bool FormKit::has_room(std::string_view list, std::size_t more) {
  // Asks for room for `more` further parts. The player is told of a refusal here, so the caller
  // only has to stop.
  if (Edit::has_room(editor_.design, list, more)) return true;
  editor_.message(list == "armor" ? "装甲件数量已达上限。" : "已达到当前车辆的部件数量上限。");
  return false;
}

std::vector<std::string> FormKit::station_labels(std::string_view list) const {
  // In the order of the design's list, so a label is found by position and not by id.
  std::vector<std::string> labels;
  for (const Dict& station : records(editor_.design, list))
    labels.push_back(WeaponLayout::label(editor_.design, list, id_of(station)));
  return labels;
}

std::vector<int> FormKit::turret_ids(bool with_hull) const {
  std::vector<int> ids;
  // Id 0 stands for the hull and comes first.
  if (with_hull) ids.push_back(0);
  for (const Dict& turret : records(editor_.design, "turrets")) ids.push_back(id_of(turret));
  return ids;
}

std::vector<int> FormKit::gun_ids() const {
  std::vector<int> ids;
  // Machine guns lie in the same list and are passed over.
  for (const Dict& gun : records(editor_.design, "guns"))
    if (!is_machine_gun(gun)) ids.push_back(id_of(gun));
  return ids;
}

OptionPicker& FormKit::station_picker(Node& parent, const Stations& stations,
                                      std::function<void(int id)> action) {
  std::vector<std::string> entries;
  for (const int id : stations.ids) {
    std::string text = id == 0 && !stations.zero_text.empty()
                           ? std::string(stations.zero_text)
                           : WeaponLayout::label(editor_.design, stations.list, id);
    if (!stations.prefix.empty()) text = Text::format("%s · %s", stations.prefix, text);
    entries.push_back(std::move(text));
  }
  // With ids {0, 3}, a chosen 3 makes entry 1 active. An id that is not listed shows entry 0, yet
  // action is not called for it, so the caller's own choice stays as it was. Without ids nothing
  // is active.
  const auto found = std::ranges::find(stations.ids, stations.chosen);
  const int active = stations.ids.empty()          ? -1
                     : found == stations.ids.end() ? 0
                                                   : int(found - stations.ids.begin());
  // The ids are copied into the callback, which hands on the id and not the number of the entry.
  OptionPicker& picker =
      UI::options(parent, entries, active,
                  [ids = stations.ids, action = std::move(action)](int entry) { action(ids[entry]); });
  picker.expand(true, false);
  return picker;
}

Row& FormKit::answers(Node& parent) {
  Row& row = UI::row(parent);
  row.set(Look::GAP, ANSWER_GAP);
  return row;
}

void FormKit::pager(int page, int pages, std::function<void(int)> turn, Node* parent) {
  // Pages count from 0 and are shown from 1: page 0 of 3 reads "1 / 3" with the way back disabled.
  // The row stands for this one page and does not follow by itself, so turn has to see to it that
  // it is drawn again.
  Row& row = UI::row(target(parent));
  UI::button(row, "上一页", [turn, page] { turn(page - 1); }).set_disabled(page == 0);
  Label& counter = UI::label(row, Text::format("%d / %d", page + 1, pages), 14, UI::MUTED);
  counter.set_align(Align::CENTER);
  counter.expand();
  // With no pages at all this button is disabled as well.
  UI::button(row, "下一页", [turn, page] { turn(page + 1); }).set_disabled(page + 1 >= pages);
}

Button& FormKit::star(Node& parent, std::vector<std::string>& favorites, const std::string& id,
                      std::function<void()> changed) {
  // The state is fixed when the button is made, and with it what a tap does. changed() therefore
  // has to lead to a new button; a second tap on the same one would repeat the first action.
  const bool marked = std::ranges::find(favorites, id) != favorites.end();
  // The list is held by reference and must outlive the button.
  Button& button =
      UI::button(parent, marked ? "★" : "☆", [&favorites, id, marked, changed = std::move(changed)] {
        if (marked)
          std::erase(favorites, id);
        else
          favorites.push_back(id);
        (void)Preferences::save_values();
        changed();
      });
  button.set_minimum_size({44, 44});
  button.set_spoken_name(marked ? "取消收藏" : "收藏");
  button.set_tooltip(marked ? "取消收藏" : "收藏");
  return button;
}

bool FormKit::fold(std::string_view title, bool& open, const std::function<void()>& draw) {
  // open is held by reference, too, and must outlive the form's controls. A tap only flips it and
  // has the form rebuilt; the content appears or goes when this function runs again.
  Button& head = UI::quiet(UI::button(editor_.sections(), title, [this, &open] {
    open = !open;
    editor_.rebuild_form();
  }));
  head.set_align(Align::BEGIN);
  head.set_icon(open ? UI::glyph("M4.5 7.5L10 13l5.5-5.5") : UI::icon("chevron"));
  head.set(Look::ICON_WIDTH, 18);
  if (open) draw();
  return open;
}

}  // namespace tess
