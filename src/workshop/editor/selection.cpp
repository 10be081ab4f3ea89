/*
 * Works out which part the player is editing, keeps its mirrored twin in step, removes it and
 * shows it in the scene. collection() and items() find the list behind the page, component() turns
 * the editor's index into a part, and refresh() derives action buttons, gizmo and highlight from
 * it. select(), set_pick_mode() and select_transform() change the flags that component() and
 * refresh() read.
 */
#include "workshop/editor/selection.hpp"

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/running/wheels.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/editor/part_places.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/protection_layout.hpp"

namespace tess {

// ---- What a page edits

std::string_view Selection::collection() const {
  const std::string_view list = Pages::collection(editor_.page);
  return editor_.form() && !editor_.form()->edits_parts() ? std::string_view() : list;
}

Array Selection::items(std::string_view list) const {
  // Wheels are stored as one list for each side, other parts in a single list.
  return list == "wheels" ? editor_.design.array(list).array(std::size_t(editor_.side))
                          : editor_.design.array(list);
}

bool Selection::has(std::string_view list) const {
  // Measures the outer list, so it suits parts that are not split by side; wheels have to go
  // through items().
  return editor_.selected >= 0 && std::size_t(editor_.selected) < editor_.design.array(list).size();
}

Dict Selection::part(std::string_view list) const {
  return has(list) ? editor_.design.array(list).dict(std::size_t(editor_.selected)) : Dict();
}

Component Selection::component() const {
  Form* form = editor_.form();
  if (!form || form->waits_for_tap()) return {};
  // Pages that pick for themselves know what they hold, whatever was tapped before.
  if (dismissed && !form->picks_itself() && !Pages::is_interior(editor_.page)) return {};

  // What the editor's index points at, left empty if that is out of range. The form has the last
  // word and may return something else.
  Component usual;
  const std::string_view list = collection();
  if (const Array all = items(list);
      !list.empty() && editor_.selected >= 0 && std::size_t(editor_.selected) < all.size()) {
    usual.kind = list;
    usual.part = all.dict(std::size_t(editor_.selected));
    usual.point = list == "wheels" ? Design::wheel_center(editor_.design, editor_.side, usual.part)
                                   : PartPlaces::point(editor_.context(), list, usual.part);
  }
  return form->component(usual);
}

void Selection::select(int index) {
  editor_.selected = index;
  direct = true;
  cleared = dismissed = false;
}

// ---- Changing it

void Selection::sync_component() {
  if (Pages::is_protection(editor_.page)) {
    if (collection().empty() || !has("armor")) return;
    const Dict panel = part("armor");
    // Marked before mirroring, so that the twin is made from a panel that already has the flag.
    panel.dict("external").set("manual", true);
    if (editor_.mirror_enabled)
      ProtectionLayout::mirror_module(editor_.design, panel, *Plate::frames(editor_.context()));
    return;
  }
  const std::string_view list = collection();
  if (!editor_.mirror_enabled || list.empty() || list == "optics") return;
  if (list == "wheels") return Edit::mirror_wheel(editor_.design, editor_.side, editor_.selected);

  // Its twin is found by where it stood before.
  const Array before = editor_.history.head().array(list);
  // With equal lengths an index is taken to mean the same part in both lists. After an addition or
  // removal, say 4 before and 5 now, it may not, so the twin is sought without an earlier state.
  const bool same = before.size() == editor_.design.array(list).size();
  const DesignContext context(editor_.design);
  const Dict part = items(list).dict(std::size_t(editor_.selected));
  Edit::sync_part(editor_.design, list, editor_.selected,
                  same ? before.dict(std::size_t(editor_.selected)) : Dict(),
                  *PartPlaces::frames(context, list, part));
}

void Selection::delete_component() {
  // The form may do the removal itself; then nothing below runs.
  if (editor_.form() && editor_.form()->remove()) return;
  const std::string_view list = collection();
  if (editor_.selected < 0 || std::size_t(editor_.selected) >= items(list).size()) return;

  // Another handle on the same design, not a copy: the removals below change the vehicle.
  const Dict design = editor_.design;
  std::string along;
  if (list == "wheels") {
    Edit::remove_wheel(design, editor_.side, editor_.selected, editor_.mirror_enabled);
  } else if (list == "optics") {
    design.array(list).remove(std::size_t(editor_.selected));
  } else if (Pages::is_protection(editor_.page)) {
    ProtectionLayout::remove_module(design, items(list).dict(std::size_t(editor_.selected)),
                                    editor_.mirror_enabled);
  } else {
    along = Edit::remove_part(design, list, editor_.selected, editor_.mirror_enabled);
  }
  GameAudio::get().workshop("remove");
  direct = false;
  editor_.changed();
  editor_.rebuild_form();
  editor_.refresh_preview();
  editor_.message("部件已拆除。可用「撤销」恢复。" + along);
}

// ---- Modes

void Selection::set_pick_mode(PickMode mode) {
  mode_ = mode;
  direct = cleared = false;
  // Outside PART mode the page's part is let go: component() is then empty, except on pages that
  // pick for themselves or show the interior.
  dismissed = mode != PickMode::PART;
  armor_face = armor_panel = -1;
  if (editor_.page == "base_armor") editor_.rebuild_form(true);
  refresh();
  if (mode == PickMode::PANEL) editor_.message("点按车体或炮塔，选中独立结构面。");
  if (mode == PickMode::VERTEX) editor_.message("点按车体或炮塔，在右侧编辑轮廓顶点。");
}

void Selection::select_transform(bool rotate) {
  rotating = rotate;
  dismissed = false;
  if (editor_.form()) editor_.form()->transform_chosen();
  refresh();
  editor_.message(rotate ? "拖动三轴手柄旋转部件。" : "拖动三轴手柄移动部件。");
}

// Leaves the armour choice alone; forget_all() drops that too.
void Selection::forget() {
  direct = cleared = dismissed = rotating = false;
}
void Selection::forget_all() {
  forget();
  armor_host = 0;
  armor_face = armor_panel = -1;
}

// ---- Showing it

ScenePick Selection::highlighted(const Component& component) const {
  ScenePick pick;
  const std::string_view page = editor_.page;
  if (page == "base_armor") {
    if (armor_panel < 0 && armor_face < 0) return pick;
    // Host 0 is the hull; another value is a turret's id.
    pick.kind = armor_host ? ScenePick::Kind::TURRET : ScenePick::Kind::HULL;
    pick.turret = armor_host;
    pick.face = armor_face;
    pick.panel = armor_panel;
  } else if (page == "hull") {
    pick.kind = ScenePick::Kind::HULL;
  } else if (page == "turret") {
    if (!has("turrets")) return pick;
    pick.kind = ScenePick::Kind::TURRET;
    pick.turret = id_of(part("turrets"));
  } else if (!component || (component.own && component.kind != "road_wheels")) {
    // Components marked `own` light up nothing here, road wheels excepted.
    return pick;
  } else if (component.kind == "armor") {
    pick.kind = ScenePick::Kind::ADD_ON;
    pick.face = editor_.selected;
  } else {
    pick.kind = ScenePick::Kind::PART;
    pick.collection = component.kind;
    pick.index = editor_.selected;
    if (component.kind.ends_with("wheels")) pick.side = editor_.side;
  }
  return pick;
}

void Selection::refresh() {
  if (editor_.navigation.analyzing()) return;
  if (editor_.proposal) return editor_.show_actions({});  // they would act on the vehicle behind it
  const Component component = this->component();
  if (editor_.form() && editor_.form()->picks_itself()) {
    editor_.show_actions({});
    editor_.gizmo().rotating = component.turns;
    return editor_.space().highlight({});
  }
  const bool panel = editor_.page == "base_armor" && armor_panel >= 0;
  const bool full_skirt =
      component.part.has("external") && External::is_full_length(External::kind(component.part));
  // Full-length skirts do not count as a part here, so they can be neither moved nor rotated.
  const bool part = mode_ == PickMode::PART && component && !full_skirt;

  Workshop::Actions actions;
  actions.modes = editor_.build_level > 0;
  // The handles need a part or panel that was chosen directly, not one the page merely opened
  // with.
  actions.transform = direct && (part || panel);
  actions.move = part;
  // Parts of these kinds can be moved but not rotated.
  static constexpr std::string_view UPRIGHT[]{"wheels", "road_wheels", "optics", "hatches"};
  actions.rotate = part && std::ranges::find(UPRIGHT, component.kind) == std::end(UPRIGHT);
  // For a plate of the base armour the caption depends on its state: one that is present can be
  // taken off, a removed one put back.
  actions.remove = !panel                                                                 ? "拆除"
                   : Armor::present(editor_.context().structure(armor_host), armor_panel) ? "拆除面"
                                                                                          : "装回面";
  editor_.show_actions(actions);

  const bool map = armor_heat && (editor_.page == "base_armor" || editor_.page == "add_armor");
  // The heat map suppresses the highlight on both armour pages. Otherwise a direct choice, a panel
  // or a chosen face lights up, and in other cases an empty pick is passed.
  const bool shown = !map && (direct || panel || (editor_.page == "base_armor" && armor_face >= 0));
  editor_.space().highlight(shown ? highlighted(component) : ScenePick());
}

}  // namespace tess
