// What a tap on the picture means.

#include "audio/game_audio.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/outfit.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/picking.hpp"

namespace tess {

namespace {

// Picks name a turret by its id, while the editor's `selected` is a place in the list; -1 means
// that no turret has the id.
int index_for_turret(const Dict& design, int id) {
  int index = 0;
  for (const Dict& turret : records(design, "turrets")) {
    if (id_of(turret) == id) return index;
    ++index;
  }
  return -1;
}

std::string_view page_of(const Dict& design, const ScenePick& pick) {
  const Dict part = design.array(pick.collection).dict(std::size_t(std::max(0, pick.index)));
  if (pick.collection == "guns") return weapon_traits(weapon_kind(part)).page;
  if (pick.collection == "modules") return Design::module_spec(module_kind(part)).page;
  if (pick.collection.ends_with("wheels")) return "running";
  return Outfit::page(pick.collection, part);
}

}  // namespace

// The tap is offered in turn to the analysis, a waiting proposal and the form. What none of them
// takes is looked up in the scene.
void Workshop::select_in_scene(const Vec2& at) {
  if (!on_stage(at)) return;
  if (navigation.analyzing()) return analysis_->pick(at);
  if (proposal) return proposal.move_to(at);
  if (form() && form()->tap(at)) return;

  const ScenePick pick =
      selection.mode() == PickMode::PART ? pick_part(*space_, at) : pick_armor(*space_, at);
  if (pick) {
    open_picked(pick);
    if (selection.mode() == PickMode::VERTEX && form()->picks_itself()) form()->tap(at);  // lights the plate
    return;
  }

  // The tap hit nothing: the choice is let go, but the page stays.
  selection.direct = false;
  selection.cleared = selection.mode() != PickMode::PANEL && page != "base_armor";
  selection.dismissed = true;
  selection.armor_face = selection.armor_panel = -1;
  rebuild_form();
  selection.refresh();
}

void Workshop::open_picked(const ScenePick& pick) {
  GameAudio::get().ui("choose");
  const bool parts = selection.mode() == PickMode::PART;
  selection.direct = true;
  selection.cleared = selection.rotating = false;
  selection.dismissed = !parts || pick.collection == "fixed_wheels";
  preview.issue = {};
  const std::string before = page;

  // A hull or turret leads to the armour page in PANEL mode, with the heat map on, or if that page
  // is open already; otherwise to its own page.
  const bool plates = selection.mode() == PickMode::PANEL || selection.armor_heat || page == "base_armor";
  if (pick.structure() && plates) {
    turn_to("base_armor");
    selection.armor_host = pick.turret;
    selection.armor_face = pick.face;
    selection.armor_panel = pick.panel;
  } else if (pick.kind == ScenePick::Kind::HULL) {
    turn_to("hull");
  } else if (pick.kind == ScenePick::Kind::TURRET) {
    turn_to("turret");
    selected = index_for_turret(design, pick.turret);
  } else if (pick.kind == ScenePick::Kind::ADD_ON) {
    // For an add-on, `face` is its index in the armour list, not a plate.
    turn_to(Outfit::page("armor", design.array("armor").dict(std::size_t(pick.face))));
    selected = pick.face;
  } else {
    turn_to(page_of(design, pick));
    selected = pick.index;
    // A negative side means that the pick has none, so the editor's side stays.
    if (pick.side >= 0) side = pick.side;
  }
  if (page != before) reset_forms();
  // The form hears of the pick once page, selection and side are set, and before it is rebuilt.
  if (form()) form()->opened(pick);
  navigation.open_properties();
  navigation.refresh();
  rebuild_form(true);
  refresh_preview();
}

}  // namespace tess
