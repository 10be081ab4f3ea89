/*
 * Builds the card in which a lobby dialog stands, keeps its size fitted to the form and the
 * screen, and offers makers for captioned fields. add_card() has to come first, since it sets the
 * panel and the wished size that fit() works on. add_form() is optional and puts a scrolling
 * column into the card. From then on fit() runs when the frame is resized and when the least size
 * of the form changes.
 */
#include "online/lobby/lobby_dialog.hpp"

#include <algorithm>

#include "audio/game_audio.hpp"
#include "engine/core/run_facts.hpp"
#include "online/protocol/protocol.hpp"
#include "ui/kit/screen_root.hpp"

namespace tess {

namespace {

constexpr double SHADE = 0.89, FIELD = 44;
constexpr Vec2 LEAST_BESIDE{35, 58};  // that stays free of the screen, both sides together

}  // namespace

Column& LobbyDialog::add_card(std::string_view title, const Vec2& size) {
  size_ = size;
  ScreenFrame& frame = UI::root(*this, UI::DIALOG);
  UI::shade(frame, SHADE);
  Column& card = UI::centered_card(frame, size.x);
  panel_ = card.above<Panel>();
  Row& head = UI::row(card);
  Label& heading = UI::label(head, title, 20);
  heading.set_ellipsis(true);
  heading.expand(true, false);
  UI::quiet(UI::with_icon(UI::button(head, "关闭", [this] { dismissed.emit(); }), "close"));
  frame.resized.connect(this, &LobbyDialog::fit);
  fit();
  return card;
}

Column& LobbyDialog::add_form(Column& card) {
  Scroll& scroll = UI::form_scroll(card);
  UI::fill(scroll);
  content_ = &UI::column(scroll);
  content_->set(Look::GAP, 8);
  content_->minimum_size_changed.connect(this, &LobbyDialog::fit);
  return *content_;
}

void LobbyDialog::fit() {
  const Vec2 room = UI::safe_rect().size() - LEAST_BESIDE;
  Vec2 size = glm::min(size_, room);
  // Before the first layout the form has no width, and its height cannot be worked out without
  // one. Until then the wished size stands, cut to the screen.
  if (content_ && content_->size().x > 0) {
    // What stands around the form does not change with its height.
    const double around = panel_->size().y - content_->above<Scroll>()->size().y;
    // The wished height is the lower bound, so a short form never shrinks the card. With a panel
    // of 300 around a scroll of 200, 100 stand around the form: one that needs 350 gives 450, one
    // that needs 120 stays at a wished 300. size.y was cut to room.y above, so the bounds are in
    // order.
    size.y = std::clamp(around + content_->minimum_height(content_->size().x), size.y, room.y);
  }
  panel_->set_minimum_size(size);
}

bool LobbyDialog::takes_focus() {
  return !RunFacts::has("mobile");
}

namespace LobbyForm {

namespace {

Column& captioned(Node& parent, std::string_view caption) {
  Column& group = UI::column(parent);
  group.set(Look::GAP, 3);
  group.expand(true, false);
  UI::label(group, caption, 14, UI::MUTED);
  return group;
}

}  // namespace

TextField& text_field(Node& parent, std::string_view caption, std::string_view text, int limit) {
  TextField& field = captioned(parent, caption).add<TextField>(caption, text);
  field.set_placeholder(caption);
  field.set_spoken_name(caption);
  field.set_limit(limit);
  field.set_minimum_size({0, FIELD});
  return field;
}

TextField& password_field(Node& parent, std::string_view caption, std::string_view text) {
  TextField& field = text_field(parent, caption, text, OnlineProtocol::LONGEST_PASSWORD);
  field.set_secret(true);
  return field;
}

NumberField& number_field(Node& parent, std::string_view caption, int value, int low, int high) {
  NumberField& number = captioned(parent, caption).add<NumberField>(caption);
  number.set_range(low, high);
  number.set_value(value);
  number.field().set_spoken_name(caption);
  number.set_minimum_size({0, FIELD});
  return number;
}

OptionPicker& choice(Node& parent, std::string_view caption, const std::vector<std::string>& entries,
                     int active, std::function<void(int)> chosen) {
  OptionPicker& picker = UI::options(captioned(parent, caption), entries, active, std::move(chosen));
  picker.set_spoken_name(caption);
  return picker;
}

Button& tick(Node& parent, std::string_view text, bool on) {
  CheckBox& box = parent.add<CheckBox>({}, text);
  box.set_minimum_size({0, FIELD});
  box.set_on(on);
  // Connected after set_on(), so that the state a box starts with makes no sound.
  box.toggled.connect([] { GameAudio::get().ui(); });
  return box;
}

}  // namespace LobbyForm
}  // namespace tess
