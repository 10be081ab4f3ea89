/*
 * Runs the workshop screen: it maps pages to forms, hands input to the gestures and carries each
 * edit of the shared draft to what depends on it. Edits end in changed(), which drops the cached
 * context and any proposal, outdates the blueprint and, where needed, schedules a new model;
 * part_moved() and installed() build on it. The form is only marked as outdated there, and frame()
 * has it redrawn through freshen_form() once no preview is due and no hand is on it.
 */
#include "workshop/editor/workshop.hpp"

#include <algorithm>

#include "audio/game_audio.hpp"
#include "engine/ui/controls/popup.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "engine/ui/interface.hpp"
#include "ui/kit/screen_root.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/running/road_layout.hpp"
#include "workshop/editor/part_places.hpp"
#include "workshop/planning/going_along.hpp"

namespace tess {

Workshop::Workshop() {
  for (const Forms::Entry& entry : Forms::entries) {
    forms_.push_back(entry.make(*this));
    // Several pages may share one form: forms_ owns it, and the map merely points to it.
    for (const std::string_view served : entry.pages)
      forms_by_page_[std::string(served)] = forms_.back().get();
  }
}
Workshop::~Workshop() = default;

void Workshop::ready() {
  space_ = &add<WorkshopSpace>("Space");
  if (!thumbnails && Screens::thumbnails) thumbnails = &add(Screens::thumbnails());
  build_ui();
  history.start();
  navigation.refresh();
  refresh_buttons();
  rebuild_form(true);
  refresh_preview();

  // Only without a start card or greeting may production take up where it was; if it does, the
  // messages below are left out.
  if (!offers_start && greeting.empty() && production.take_up()) return;
  const Array wheels = design.array("wheels");
  const bool blank = wheels.array(0).empty() && wheels.array(1).empty() && design.array("modules").empty();
  message(!greeting.empty() ? greeting
          : blank           ? "当前是空白底盘。可逐件安装，或从样车中选择一辆。"
                            : "正在编辑现有设计。生成车辆后可进入测试。");
  if (offers_start) drafts.open_start();
}

void Workshop::frame(double seconds) {
  history.frame();
  if (Form* shown = form(); shown && !navigation.analyzing()) {
    for (const std::unique_ptr<Form>& other : forms_)
      if (other.get() != shown) other->beside(seconds);
    shown->frame(seconds);
    // While a proposal is open, the gizmo gets an empty component and overlay, so there is nothing
    // to take hold of.
    gizmo_->update_view(*space_, proposal ? Component() : selection.component(),
                        proposal ? ShapeOverlay() : shown->overlay());
  }
  preview.frame(seconds);
  if (!preview.scheduled() && !proposal && !navigation.analyzing()) freshen_form();
}

// ---- Input

void Workshop::raw_input(InputEvent& event) {
  gestures.take_early(event);
}
void Workshop::late_input(InputEvent& event) {
  gestures.take(event);
}
void Workshop::notice(Notice notice) {
  if (notice == Notice::FOCUS_LOST || notice == Notice::APP_PAUSED) gestures.focus_lost();
}

// Each press closes one thing, from the innermost outwards: the number being typed, the analysis,
// a proposal, the form's own step, a wait for a tap, the catalog, the list of reports, then
// whatever drafts still has open. Home is requested only when none of these takes the press.
void Workshop::go_back() {
  GameAudio::get().ui("back");
  if (kit.typing()) return kit.close_numeric_value();
  gestures.finish_drag();  // what a hand still holds stays where it is, as a step
  history.finish_edit();
  if (navigation.analyzing() && !drafts.overlay_open()) return navigation.toggle_engineering_analysis();
  // An open overlay covers all of these, so the press goes past them to drafts.
  if (!drafts.overlay_open()) {
    if (proposal) return proposal.cancel();
    if (form() && form()->back()) return;
    if (form() && form()->waits_for_tap()) return stop_waiting();
    if (navigation.catalog_open()) return navigation.show_catalog(-1);
    if (production.shows_list()) return production.fold_list();
  }
  if (drafts.go_back()) return;
  settle();
  home_requested.emit();
}

// May only be called while the page has a form, as go_back() makes sure. The form is reset before
// it is drawn, or it would still show that it waits.
void Workshop::stop_waiting() {
  form()->reset();
  rebuild_form();
  form()->refresh();
  selection.refresh();
  message("已取消。");
}

// ---- After an edit

void Workshop::changed(bool refresh_model) {
  context_.reset();
  form_outdated_ = true;
  // While history moves the parts itself, it is told that the model is outdated, and no rebuild is
  // scheduled here.
  if (refresh_model && history.moves_parts()) {
    history.model_outdated();
    refresh_model = false;
  }
  // Read before drop() clears it, because two decisions below depend on it.
  const bool previewed = bool(proposal);
  proposal.drop();
  if (refresh_model && Pages::is_protection(page) && !previewed) preview.only_panels_changed();
  // Within a bracketed edit nothing is remembered here; otherwise a drag would leave an undo step
  // for every value it passes.
  if (!history.editing()) history.remember();
  invalidate();
  if (!history.editing()) tell_lost();
  if (refresh_model) preview.schedule(Pages::is_sight(page) ? 0 : 0.07);
  // Put off because the caller may be a callback of a control that rebuild_form() frees.
  if (previewed) call_later(this, [this] { rebuild_form(); });
}

void Workshop::invalidate() {
  context_.reset();
  if (analysis_) analysis_->invalidate();
  production.outdate();
}

// Compares the draft with the head of the history and, if its shape differs, moves what depends on
// it within the draft. The context is reset in between, since newly_lost() has to see the draft
// after that move. Clearing lost_ first keeps an old loss from being told again.
void Workshop::take_along() {
  lost_.clear();
  if (!Plan::reshaped(history.head(), design)) return;
  Plan::go_along(history.head_context(), design);
  context_.reset();
  lost_ = Plan::newly_lost(history.head_context(), context());
}

void Workshop::tell_lost() {
  if (!lost_.empty()) message(lost_);
}

Dict Workshop::with_all_along() const {
  if (!history.editing() || !Plan::reshaped(history.head(), design)) return design;
  // go_along() writes into the Dict it is given, so a copy keeps the draft as it is until the edit
  // ends.
  const Dict next = design.copy();
  Plan::go_along(history.head_context(), next);
  return next;
}

// What was moved goes along at once. The vehicle is built anew when the part is dropped, or the
// hand rests on a slider: else the camera would move under a handle.
void Workshop::part_moved(std::string_view list) {
  const bool planned = bool(proposal);
  changed();
  const VehicleModel* model = space_->model();
  if (planned || !model || history.moves_parts()) return;
  // Shifts the parts of the standing model by the difference between the design it was built from
  // and the draft. The rebuild that changed() scheduled is then withdrawn during a drag, or merely
  // delayed otherwise.
  space_->carry(PartPlaces::shifts(model->body().context(), context(), list));
  if (gestures.dragging())
    preview.unschedule();
  else
    preview.put_off();
}

void Workshop::installed(std::string_view said, std::string_view cue) {
  const std::string text(said);  // it may belong to the form that is drawn anew
  if (cue.empty())
    GameAudio::get().ui("choose");
  else
    GameAudio::get().workshop(cue);
  changed();
  rebuild_form(true);
  refresh_preview();
  message(lost_.empty() ? text : text + "\n" + lost_);
}

// Built on first use and kept until the next reset, so an edit in place does not show here before
// changed() is called. The reference ends with that reset and must not be held across an edit.
const DesignContext& Workshop::context() const {
  if (!context_) context_ = std::make_unique<DesignContext>(design);
  return *context_;
}

void Workshop::settle() {
  if (form()) form()->settle();
}

// Settles first, so that only what still needs the player's answer gets in the way. True means
// that the caller has to stop.
bool Workshop::refuses_unconfirmed() {
  settle();
  if (!proposal && !(form() && form()->unconfirmed())) return false;
  message("请先确认或取消当前方案。");
  return true;
}

// ---- The page

Form* Workshop::form(std::string_view key) const {
  const auto found = forms_by_page_.find(key);
  return found == forms_by_page_.end() ? nullptr : found->second;
}

void Workshop::turn_to(std::string_view next) {
  // Taken before the page changes, since form() looks it up by page. Turning between two pages of
  // the same form calls neither left() nor entered().
  Form* const before = form();
  page = next;
  if (form() == before) return;
  if (before) before->left();
  if (form()) form()->entered();
}

void Workshop::reset_forms() {
  for (const std::unique_ptr<Form>& form : forms_) form->reset();
}

// Whether a hand is on it: a press, a list that is open, a name that is being typed.
bool Workshop::form_in_use() {
  if (history.editing() || gestures.hand_down() || kit.typing()) return true;
  const auto lists = sections().below<Popup>();
  if (std::ranges::any_of(lists, &Popup::is_open)) return true;
  const auto fields = sections().below<TextField>();
  return std::ranges::any_of(fields, &TextField::has_focus);
}

void Workshop::freshen_form() {
  if (form_outdated_ && !form_in_use()) rebuild_form();
  // rebuild_form() sets this flag, so a form redrawn one line above gets its figures in the same
  // call.
  if (form_unread_) refresh_form();
}

void Workshop::refresh_form() {
  if (form()) form()->refresh();
  form_unread_ = false;
}

void Workshop::rebuild_form(bool reset_scroll) {
  form_outdated_ = false;
  form_unread_ = true;
  // Read while the old content still stands, because the children are freed next.
  const double scrolled = reset_scroll ? 0 : navigation.scrolled();
  navigation.below_sections().free_children();
  sections().free_children();
  Form* shown = form();
  // The first case that fits wins: a form that draws alone goes before a proposal, and a proposal
  // before the request to tap a part. Without a form and with nothing cleared, the page stays
  // empty.
  if (shown && shown->draws_alone()) {
    shown->draw();
  } else if (proposal) {
    proposal.draw();
    refresh_buttons();
    return navigation.scroll_to(0);
  } else if (selection.cleared && (!shown || shown->needs_selection())) {
    UI::notice(sections(), "点按车辆上的部件开始编辑。");
  } else if (shown) {
    shown->draw();
    draw_layout_lock();
    shown->draw_end();
  }
  navigation.scroll_to(scrolled);
  refresh_buttons();
}

// What helps with the layout leaves such a part where it is.
void Workshop::draw_layout_lock() {
  const Component component = selection.component();
  if (!component || component.own || component.kind == "wheels" || !form()->shows_part()) return;
  kit.toggle("锁定辅助布局", component.part.flag("layout_locked"),
             [this, part = component.part](bool on) mutable {
               part.set("layout_locked", on);
               // No new model is asked for, but the step is remembered and the blueprint outdated
               // as with other edits.
               changed(false);
             })
      .set_name("LayoutLock");
}

void Workshop::set_build_level(int level) {
  // A tapped toggle has already flipped itself, so the buttons are refreshed even when the level
  // stays, to show the real one again.
  if (level == build_level) return refresh_buttons();
  if (proposal) {
    message("请先确认或取消当前预览。");
    return refresh_buttons();
  }
  // Remembers which of the two precise levels was used: going from 2 to 0 and back to precise
  // building leads to 2 again.
  if (level > 0) precise_level = level;
  build_level = level;
  reset_forms();
  selection.cleared = false;
  selection.set_pick_mode(PickMode::PART);
  rebuild_form(true);
  refresh_preview();
  if (navigation.catalog_open()) navigation.show_catalog(Pages::category_of(page));
}

void Workshop::show_interior(bool open, int view) {
  interior_open = open;
  interior_view = view;
  refresh_buttons();
}

void Workshop::look_from_outside() {
  if (!interior_open) return;
  show_interior(false);
  refresh_preview();
}

void Workshop::toggle_mirror() {
  // With an active road layout on this page the switch belongs to the design, so it counts as an
  // edit. Elsewhere it is a setting of the editor and leaves the draft alone.
  if (page == "running" && RoadLayout::active(design)) {
    Dict road = design.dict("road");
    const bool on = !road.flag("mirror");
    road.set("mirror", on);
    changed(false);
    rebuild_form();
    return message(on ? "左右轮参数同步已开启。" : "可以独立编辑左右轮。");
  }
  mirror_enabled = !mirror_enabled;
  if (form()) form()->mirror_switched();
  refresh_buttons();
  message(mirror_enabled ? "左右镜像已开启。" : "左右镜像已关闭。");
}

void Workshop::open_analysis() {
  // Made when first opened, then kept and merely opened again.
  if (!analysis_) {
    analysis_ = &add(AnalysisMode::make());
    analysis_->setup(*this, *dock_, *center_);
  }
  analysis_->open();
}

}  // namespace tess
