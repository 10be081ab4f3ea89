/*
 * Builds the instrument card once and keeps pointers to the controls that change; show() then
 * fills them with texts from Readouts. The engine and supply part starts folded, and the header
 * button toggles it. While it is folded, show() leaves its labels alone, so they can hold old
 * values. The unfolded signal lets the owner call show() again at once.
 */
#include "combat/display/instruments.hpp"

#include "combat/display/readouts.hpp"
#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr double WIDTH = 226;
constexpr Color EDGE = rgb(0x67604e), FUEL = rgb(0xcda257), EMPTY = rgb(0x303632);

Column& tight(Node& parent) {
  Column& column = UI::column(parent);
  column.set(Look::GAP, 2);
  return column;
}

}  // namespace

Instruments::Instruments(const std::string& title, const Color& surface) {
  BoxStyle box = UI::rail_style(surface, EDGE);
  box.margins = {9, 5, 8, 6};
  set(Look::BOX, box);
  set_fit(Fit::BEGIN, Fit::BEGIN);
  Column& card = tight(*this);
  card.set_minimum_size({WIDTH, 0});

  header_ = &UI::row(card);
  Row& header = *header_;
  UI::label(header, title, 13, UI::MUTED).expand(true, false);
  Button& more = UI::quiet(UI::with_icon(UI::button(header, ""), "detail"));
  more.set_minimum_size({44, 44});
  more.set_tooltip("发动机与行驶详情");
  more.set_spoken_name("发动机与行驶详情");
  more.pressed.connect(this, [this] {
    details_->set_visible(!details_->visible());
    // Sent on folding as well as unfolding, since the height of the card changes both times.
    unfolded.emit();
  });

  Row& motion = UI::row(card);
  speed_ = &UI::label(motion, "0.0", 28);
  speed_->set_minimum_size({60, 0});
  UI::label(motion, "km/h", 12, UI::MUTED);
  UI::spacer(motion);
  UI::label(motion, "挡位", 13, UI::MUTED);
  gear_ = &UI::label(motion, "N", 21, UI::ACCENT);
  gear_->set_minimum_size({18, 0});

  Row& meter = UI::row(card);
  PictureBox& pump = meter.add<PictureBox>("", UI::icon("fuel"));
  pump.set_minimum_size({16, 16});
  fuel_ = &UI::progress(meter, FUEL);
  fuel_->set(Look::BOX, {.fill = EMPTY, .radius = 2});
  liters_ = &UI::label(meter, "", 13, UI::MUTED);

  weapon_ = &UI::label(card, "", 14);
  weapon_->set_wrap(Wrap::WORDS_FIRST);
  weapon_->set_maximum_size({235, INF});

  details_ = &tight(card);
  details_->set_visible(false);
  UI::line(*details_);
  supply_ = &UI::label(*details_, "", 13, UI::ACCENT);
  drive_ = &UI::label(*details_, "", 14, UI::MUTED);
  drive_->set(Look::LINE_SPACING, 0);
}

void Instruments::show(const Vehicle& vehicle, const std::string& arc_status) {
  speed_->set_text(Readouts::speed(vehicle));
  gear_->set_text(Readouts::gear(vehicle));
  const double fuel = vehicle.plant.fuel;
  // The lower bound of 1 litre avoids a division by zero when the vehicle has no fuel capacity.
  fuel_->set_value(fuel / std::max(1.0, vehicle.report.fuel_capacity));
  fuel_->set(Look::FILLED, {.fill = Readouts::fuel_low(vehicle) ? UI::WARN : FUEL, .radius = 2});
  fuel_->set_tooltip(Readouts::fuel(vehicle));
  liters_->set_text(Text::format("%.0f L", fuel));
  // The height is taken before the new text is set, so the label can grow for a two-line status
  // but does not shrink back afterwards.
  weapon_->set_minimum_size({0, weapon_->size().y});  // what stands below must not jump with every shot
  weapon_->set_text(Readouts::weapon(vehicle));

  if (!details_->visible()) return;
  const std::optional<Readouts::Supply> supply = Readouts::supply(vehicle);
  // A vehicle with neither power packs nor electrical devices has no supply, and its row is
  // hidden.
  supply_->set_visible(supply.has_value());
  if (supply) {
    supply_->set_text(supply->text);
    supply_->set(Look::TEXT, supply->warns ? UI::WARN : UI::ACCENT);
  }
  drive_->set_text(Readouts::drive(vehicle, arc_status));
}

}  // namespace tess
