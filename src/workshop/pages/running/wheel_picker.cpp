/*
 * Lets the user choose a wheel model and the wheels it should go to, and tries the choice out on a
 * copy of the design. Target and model are kept as members, and update() turns them into a fresh
 * draft, a status text and a new preview. Handlers that change what the page offers rebuild the
 * form instead, and draw() ends with the same update. Applying repeats the operation on the live
 * design and hands the chosen wheel back to the editor, while cancelling just drops the draft.
 */
#include "workshop/pages/running/wheel_picker.hpp"

#include <algorithm>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/widgets.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/planning/edit.hpp"

namespace tess {

using TrackWheels::Role;
using TrackWheels::Scope;

namespace {

constexpr std::string_view SIDES[]{"左侧", "右侧"};
constexpr std::string_view SCOPES[]{"仅当前轮组", "当前轮组和镜像轮", "本侧同类轮组", "整车同类轮组"};

std::string model_name(std::string_view id) {
  const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(id);
  return std::string(model ? model->name : "经典轮型");
}

}  // namespace

// ---- Opening and closing

void WheelPicker::launch(Role role, int slot, bool batch) {
  role_ = role;
  side_ = editor_.side;
  slot_ = std::max(0, slot);
  scope_ = batch ? Scope::VEHICLE : Scope::CURRENT;
  uniform_ = aimed_ = false;
  // Reads the role, side and slot, so these must be set first. The page then opens with the model
  // that the wheel already has marked as chosen.
  model_ = installed_model();
  open_ = true;
  editor_.selection.direct = editor_.selection.cleared = false;
  editor_.selection.dismissed = true;
  editor_.rebuild_form(true);
}

void WheelPicker::close() {
  open_ = false;
  draft_ = {};
}

void WheelPicker::cancel() {
  close();
  editor_.rebuild_form(true);
  editor_.refresh_preview();
}

// Returns a reference into either the draft or the live design, so it should not be kept across
// update() or close(), which replace the draft.
const Dict& WheelPicker::shown() const {
  return draft_.empty() ? editor_.design : draft_;
}

std::string WheelPicker::installed_model() const {
  const Dict design = editor_.design;
  // A slot without a wheel gives an empty id, the same value that stands for the classic wheel.
  // The check also keeps the array lookups below within the wheels that exist.
  if (slot_ >= TrackWheels::wheel_count(design, role_, side_)) return {};
  const Dict wheel = role_ == Role::ROAD
                         ? design.array("wheels").array(std::size_t(side_)).dict(std::size_t(slot_))
                         : TrackWheels::fixed_record(design.dict("running"), side_, role_, slot_);
  return wheel.text("model");
}

// ---- The page

void WheelPicker::draw() {
  UI::button(editor_.sections(), "← 返回轮组与悬挂", [this] { cancel(); });
  draw_targets();
  resize_ = &editor_.sections().add<Switch>("UniformWheels", "按母胚统一直径与宽度");
  resize_->set_minimum_size({0, 44});
  resize_->set_on(uniform_);
  resize_->toggled.connect([this](bool on) {
    uniform_ = on;
    update(false);
  });
  draw_models();

  // They stay in sight while the models scroll.
  Column& actions = editor_.navigation.below_sections();
  outcome_ = &UI::notice(actions, "", UI::ACCENT);
  outcome_->set_name("TrackWheelPreviewStatus");
  apply_ = &UI::prominent(UI::button(actions, "应用更换", [this] { apply(); }));
  apply_->set_name("ApplyTrackWheelSwap");
  // Must come last, since it writes to the status label, the apply button and the switch created
  // above. It also brings the draft in line with a role, scope or side that was changed just
  // before the form was rebuilt.
  update(false);
}

void WheelPicker::draw_targets() {
  Column& page = editor_.sections();
  UI::options(page, TrackWheelCatalog::ROLES, int(role_), [this](int role) {
    // Model ids belong to one role by their prefix, so the old choice cannot be kept; it is read
    // again from the first wheel of the new role.
    role_ = Role(role);
    slot_ = 0;
    model_ = installed_model();
    editor_.rebuild_form(true);
  }).set_name("TrackWheelCategory");
  UI::options(page, SCOPES, int(scope_), [this](int scope) {
    scope_ = Scope(scope);
    editor_.rebuild_form();
  }).set_name("TrackWheelScope");
  // The whole vehicle needs neither a side nor a slot, and a whole side needs no slot, so those
  // choices are left out.
  if (scope_ == Scope::VEHICLE) return;

  UI::options(page, SIDES, side_, [this](int side) {
    side_ = side;
    slot_ = 0;
    editor_.rebuild_form();
  }).set_name("TrackWheelSide");
  const int count = TrackWheels::wheel_count(editor_.design, role_, side_);
  if (!for_one() || count < 2) return;
  slot_ = std::min(slot_, count - 1);
  UI::options(page, Edit::numbered(count, TrackWheelCatalog::ROLES[role_]), slot_, [this](int slot) {
    // Nothing else on the page depends on the slot, so an update is enough and the form is not
    // rebuilt. The chosen model stays, ready to be tried on the other wheel.
    slot_ = slot;
    update(false);
  }).set_name("TrackWheelSlot");
}

void WheelPicker::draw_models() {
  Column& page = editor_.sections();
  models_ = std::make_shared<ButtonGroup>();
  const auto offer = [this](Button& button, std::string_view id) {
    button.set_group(models_);
    // The current model is marked before the handler is connected, so that marking it does not
    // count as a choice. The handler also ignores the button being switched off when another one
    // in the group takes over.
    button.set_on(model_ == id);
    button.toggled.connect([this, id = std::string(id)](bool on) {
      if (!on) return;
      model_ = id;
      update(true);
    });
  };
  Button& classic = UI::button(page, "换用经典轮型");
  classic.set_name("TrackWheelClassic");
  offer(classic, "");

  std::string_view era;
  for (const TrackWheelCatalog::Model& model : TrackWheelCatalog::MODELS) {
    if (!model.id.starts_with(TrackWheelCatalog::PREFIXES[role_])) continue;
    // A heading is added wherever the era differs from that of the previous model offered, so
    // models of one era have to stand together in the catalog to share a heading. Only road wheels
    // get headings.
    if (role_ == Role::ROAD && model.era != era) UI::label(page, model.era, 15, UI::ACCENT);
    era = model.era;
    std::string about(model.description);
    if (model.paired) about += " · 双轮";
    if (model.rubber > 0) about += " · 可调橡胶缘";
    const std::string picture = Text::format("%sthumbs/%s.png", TrackWheelCatalog::DIRECTORY, model.id);
    Button& card = UI::card(
        page, model.name, about,
        Files::has_data(picture) ? Texture::load(picture, {.filter = Texture::Filter::MIPMAPS}) : nullptr,
        {});
    card.set_name(model.id);
    offer(card, model.id);
  }
}

// ---- The choice

TrackWheels::WheelPick WheelPicker::wheel(const Dict& design) const {
  // The peer is looked up only for a road wheel that exists and is to be mirrored; otherwise it is
  // -1. The slot test comes first so that wheel_peer() is not asked about a missing wheel.
  const bool twin = role_ == Role::ROAD && scope_ == Scope::MIRROR &&
                    slot_ < TrackWheels::wheel_count(design, Role::ROAD, side_);
  return {role_, side_, slot_, twin ? Edit::wheel_peer(design, side_, slot_) : -1};
}

void WheelPicker::update(bool aim) {
  // The copy is essential: apply_model() writes into the design it is given, and the live one must
  // stay untouched for cancel() to work.
  const Dict design = editor_.design.copy();
  const int changed = TrackWheels::apply_model(design, wheel(design), scope_, model_, uniform_);
  draft_ = changed > 0 ? design : Dict();
  show_outcome(changed);
  editor_.refresh_preview();
  // The camera moves only when a model is picked, not when a target or the size switch changes.
  // For a whole side or vehicle it moves once per opening, so browsing models does not keep
  // pulling the view back.
  if (aim && changed > 0 && (!aimed_ || for_one())) aim_camera();
}

void WheelPicker::show_outcome(int changed) {
  if (!outcome_) return;
  apply_->set_disabled(changed == 0);
  resize_->set_disabled(model_.empty());
  const auto count = [this](int side) { return TrackWheels::wheel_count(editor_.design, role_, side); };
  // Separates the two reasons for a count of zero: the wheels already match the choice, or there
  // are none to change. For the whole vehicle, wheels on either side are enough.
  const bool stands = count(side_) > 0 || (scope_ == Scope::VEHICLE && count(1 - side_) > 0);
  std::string text = changed > 0 ? Text::format("%s · 预览 %d 组", model_name(model_), changed)
                     : stands    ? "当前选择已应用。"
                                 : "请先装配对应轮组。";
  const bool alone =
      scope_ == Scope::MIRROR && role_ == Role::ROAD && count(side_) > 0 && wheel(editor_.design).peer < 0;
  if (alone) text += " 对侧没有对应轮。";
  outcome_->set_text(text);
}

void WheelPicker::aim_camera() {
  const VehicleModel* model = editor_.space().model();
  // With the whole vehicle as the target, the chosen side may have no such wheels, so the other
  // side is shown. The slot is then limited to that side's count: slot 5 with four wheels becomes
  // 3.
  const int side = TrackWheels::wheel_count(editor_.design, role_, side_) > 0 ? side_ : 1 - side_;
  const RunningSide* gear = model ? model->running_sides[side] : nullptr;
  if (!gear) return;
  const int slot = std::min(slot_, TrackWheels::wheel_count(editor_.design, role_, side) - 1);
  const Node3D* shown = nullptr;
  if (role_ == Role::ROAD) {
    if (std::size_t(slot) < gear->wheels.size()) shown = gear->wheels[slot];
  } else if (const auto place = std::size_t(TrackWheels::fixed_index(role_, slot));
             place < gear->fixed.size()) {
    shown = gear->fixed[place].pivot.get();
  }
  if (!shown) return;
  editor_.space().camera.frame_running_gear(side, shown->world().origin, for_one());
  // Set only once a wheel has really been framed; after an early return the next pick tries again.
  aimed_ = true;
}

void WheelPicker::apply() {
  const int changed =
      TrackWheels::apply_model(editor_.design, wheel(editor_.design), scope_, model_, uniform_);
  if (changed == 0) return;
  // Leaves the editor on the wheel just changed. Road wheels are selected through the editor and
  // the other roles through the view's slot, so the slot goes to a different place for each.
  editor_.side = side_;
  view_.role = role_;
  (role_ == Role::ROAD ? editor_.selected : view_.slot) = slot_;
  // Closing comes before installed(), so that shown() already returns the live design and not the
  // draft.
  close();
  editor_.installed(Text::format("已更换 %d 组%s。", changed, TrackWheelCatalog::ROLES[role_]));
}

}  // namespace tess
