/*
 * Builds the sections for a gun's shield, for an autocannon and for linking the vehicle's weapons.
 * Each draws its controls from the design as it stands and leaves callbacks behind, which write to
 * the gun's record through a captured handle and then let the editor sync the selected component.
 * Choices of a style or mounting also report themselves as installed. The link section differs:
 * its controls share one mode and one list of members, and each change stores both together.
 */
#include "workshop/pages/gun_fields.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mantlet.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/suggestions.hpp"

namespace tess {

// ---- The shield

void draw_mantlet(Workshop& editor, Dict gun) {
  Column& page = editor.sections();
  // Settings resolves the shield against the structure of the gun's host, so the sliders below
  // have a size to show even after the stored width and height are removed.
  const Mantlet::Settings shield = Mantlet::settings(gun, editor.context().structure(host_of(gun)));
  UI::label(page, "炮盾", 17, UI::ACCENT);
  UI::options(page, Mantlet::NAMES, shield.style, [&editor, gun](int style) mutable {
    gun.set("shield_style", double(style));
    gun.remove("shield_width");  // each has a size of its own
    gun.remove("shield_height");
    editor.selection.sync_component();
    editor.installed("已更新炮盾。");
  });
  // Style 0 leaves just the style picker, as there is nothing to size or place.
  if (shield.style == 0) return;
  UI::options(page, {"随炮活动", "固定在炮座"}, shield.fixed, [&editor, gun](int fixed) mutable {
    gun.set("shield_fixed", fixed == 1);
    editor.selection.sync_component();
    editor.changed();
  });

  // Each slider writes its own value first and syncs the component second, so that the sync sees
  // the new number.
  const auto row = [&](std::string title, double value, double low, double high, double step,
                       const char* unit, std::function<void(double)> write) {
    editor.kit.slider({.title = std::move(title),
                       .value = value,
                       .low = low,
                       .high = high,
                       .step = step,
                       .unit = unit,
                       .apply = [&editor, write = std::move(write)](double next) {
                         write(next);
                         editor.selection.sync_component();
                       }});
  };
  // The key is kept as a bare pointer, so pass a literal that outlives the page.
  const auto store = [gun](const char* key) {
    return [gun, key](double value) mutable { gun.set(key, value); };
  };
  // The shield has to reach past the gun's socket: a full port width of 0.30 m gives a lower limit
  // of 0.38 m, while one of 0.10 m falls back to 0.26 m.
  const Vec2 port = Mantlet::socket(gun) * 2.0;
  row("炮盾宽度", shield.width, std::max(0.26, port.x + 0.08), 2.5, 0.01, " m", store("shield_width"));
  row("炮盾高度", shield.height, std::max(0.26, port.y + 0.08), 1.6, 0.01, " m", store("shield_height"));
  row("炮盾厚度", shield.mm, Armor::MIN_MM, Armor::MAX_MM, 1, " mm", store("shield_mm"));

  constexpr const char* SHIFTS[]{"炮盾横向微调", "炮盾高度微调", "炮盾前后微调"};
  constexpr const char* TURNS[]{"炮盾俯仰微调", "炮盾水平微调", "炮盾侧倾微调"};
  // The sliders show the distance from the rest offset, so zero means the normal position and not
  // a stored zero.
  const Vec3 shift = shield.offset - Mantlet::REST_OFFSET, turn = gun.vec3("shield_angles");
  for (int axis = 0; axis < 3; ++axis) {
    // The range grows to hold a stored value beyond it: a shift of 0.3 m raises the upper end from
    // 0.24 to 0.3.
    row(SHIFTS[axis], shift[axis], std::min(-0.24, shift[axis]), std::max(0.24, shift[axis]), 0.01, " m",
        [gun, axis](double value) mutable {
          // Read again at each change, since another axis may have been moved after the page was
          // drawn.
          Vec3 offset = gun.vec3("shield_offset", Mantlet::REST_OFFSET);
          // The limit applies to the whole offset, with the rest position added: if that is 0.2 on
          // this axis, a slider at 0.24 makes 0.44 and 0.4 is stored.
          offset[axis] = std::clamp(value + Mantlet::REST_OFFSET[axis], -0.4, 0.4);
          gun.set("shield_offset", numbers(offset));
        });
  }
  for (int axis = 0; axis < 3; ++axis) {
    row(TURNS[axis], turn[axis], -18, 18, 1, "°", [gun, axis](double value) mutable {
      Vec3 angles = gun.vec3("shield_angles");
      angles[axis] = value;
      gun.set("shield_angles", numbers(angles));
    });
  }
  // The keys are removed and not set to zero, because a missing offset reads as the rest offset
  // and a zero one would not.
  UI::button(page, "恢复炮盾自动安装", [&editor, gun]() mutable {
    gun.remove("shield_offset");
    gun.remove("shield_angles");
    editor.selection.sync_component();
    editor.installed("已恢复炮盾自动安装。");
  });
}

// ---- Autocannons

namespace {

void add_rack(Workshop& editor, const Dict& gun) {
  const Array modules = editor.design.make_array("modules");
  if (modules.size() >= Design::MAX_MODULES) return editor.message("无法添加备用弹架。");
  // The result is an index into the modules, negative if no place was found. The array handle
  // taken above is used with it, after the rack has been added.
  const int rack = Plan::add_spare_rack(editor.design, id_of(gun));
  if (rack < 0) return editor.message("炮塔和车体内都没有容得下备用弹架的空位。可先移动其他部件。");
  modules.dict(std::size_t(rack)).set("round_type", Arms::MIX);
  // The selection is an index into the list of the open page, so the page is turned before the
  // rack is chosen.
  editor.turn_to("ammo");
  editor.selected = rack;
  editor.navigation.refresh();
  editor.installed("已配属备用弹架，可在此选择装填弹种。");
}

}  // namespace

void draw_autocannon(Workshop& editor, const Dict& gun) {
  Column& page = editor.sections();
  Dict settings = gun.dict("auto");
  // Entry 1 sets the flag and entry 0 clears it. These flags live in the nested "auto" record,
  // while the barrel fields below belong to the gun itself.
  const auto flag = [&](const char* key, std::vector<std::string> names, const char* said) {
    UI::options(page, names, settings.flag(key), [&editor, settings, key, said](int entry) mutable {
      settings.set(key, entry == 1);
      editor.selection.sync_component();
      editor.installed(said);
    });
  };
  flag("twin", {"单联装", "双联装"}, "已调整机炮联装。");
  flag("open", {"装甲内嵌炮架", "开放式炮架"}, "已调整机炮安装方式。");
  static constexpr FieldSpec BARREL[]{{"size", "口径", 20, 45, 1, " mm"},
                                      {"calibers", "倍径", 18, 80, 1},
                                      {"wall", "炮管厚度", 3, 26, 1, " mm"}};
  editor.kit.fields(gun, BARREL, true);
  editor.kit.choice(settings, "feed", Auto::FEEDS);
  editor.kit.slider({.title = "供弹容量上限（每侧）",
                     .value = double(Auto::capacity(gun)),
                     .low = 1,
                     .high = double(Auto::room(gun)),
                     .step = 1,
                     .unit = " 发",
                     .apply = [&editor, settings](double value) mutable {
                       settings.set("capacity", std::round(value));
                       editor.selection.sync_component();
                     }});
  // The firing mode is offered just for a twin mounting.
  if (settings.flag("twin")) editor.kit.choice(settings, "mode", Auto::MODES);
  UI::button(page, "加装机炮备用弹架", [&editor, gun] { add_rack(editor, gun); });
}

// ---- Guns that work together

void draw_weapon_links(Workshop& editor, bool& open) {
  const std::vector<int> guns = editor.kit.gun_ids();
  if (guns.size() < 2) return;

  const Dict controls = editor.design.dict(Design::CONTROL_FIELD);
  // Mode and members are shared pointers because the callbacks outlive this function and must all
  // see the same values.
  const auto mode = std::make_shared<int>(int(controls.whole("mode")));
  const auto members = std::make_shared<std::vector<int>>();
  for (const Value& id : controls.array("guns")) members->push_back(int(id.whole()));

  Column& page = editor.sections();
  Button& head = UI::button(page, "");
  head.set_toggles(true);
  // The caller's flag is held by reference in the callback, so it must outlive these controls; it
  // keeps the section open or folded across redraws.
  head.set_on(open);
  Column& body = UI::column(page);
  body.set_visible(open);
  head.toggled.connect([&open, &body](bool on) {
    open = on;
    body.set_visible(on);
  });
  OptionPicker& picker = UI::options(body, Design::WEAPON_LINK_NAMES, *mode, {});
  picker.set_name("WeaponLinkMode");
  const auto show = [&head, &picker, mode, members] {
    head.set_text(Text::format("武器控制 · %s", Design::WEAPON_LINK_NAMES[Design::WeaponLink(*mode)]));
    picker.select(*mode);
    // Both linked modes need two members, so with fewer only entry 0 can be chosen.
    for (int i = 1; i < 3; ++i) picker.set_entry_disabled(i, members->size() < 2);
  };
  const auto store = [&editor, mode, members, show] {
    Design::set_weapon_link(editor.design, Design::WeaponLink(*mode), *members);
    show();
    editor.changed(false);
  };
  // Runs before the handler is connected, so that drawing the page does not store anything.
  show();
  picker.chosen.connect([mode, store](int entry) {
    *mode = entry;
    store();
  });
  UI::notice(body, "选择至少两门参与联动的火炮或机炮。");
  for (const int id : guns) {
    CheckBox& box = body.add<CheckBox>({}, WeaponLayout::label(editor.design, "guns", id));
    box.set_minimum_size({0, 44});
    box.set_on(std::ranges::find(*members, id) != members->end());
    box.toggled.connect([id, mode, members, store](bool on) {
      // Erasing first keeps an id from being listed twice. Below two members the link is dropped:
      // with guns 3 and 5 linked, clearing 5 leaves one member and sets the mode to 0.
      std::erase(*members, id);
      if (on) members->push_back(id);
      if (members->size() < 2) *mode = 0;
      store();
    });
  }
}

}  // namespace tess
