/*
 * Builds rows that pair a caption with a control and write straight into the bound value. Edits
 * follow one path: the control reports, the value is written, then `edited` tells the page. Rows
 * bound to a setting also listen to `restoring`, which puts the default back into the preferences.
 */
#include "ui/shell/settings_form.hpp"

#include <cmath>

#include "audio/game_audio.hpp"
#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr double ROW_HEIGHT = 44, CAPTION_WIDTH = 210, READOUT_WIDTH = 56;
constexpr double SLIDER_STEP = 0.05;

std::string percent(double value) {
  // Rounded first, since a product such as 0.29 * 100 comes out just under 29.
  return Text::format("%d%%", std::round(value * 100));
}

}  // namespace

Row& SettingsForm::row(std::string_view caption) {
  Row& row = UI::row(*this);
  row.set_minimum_size({0, ROW_HEIGHT});
  row.set(Look::GAP, 14);
  UI::label(row, caption).set_minimum_size({CAPTION_WIDTH, 0});
  return row;
}

OptionPicker& SettingsForm::picker(std::string_view caption, const std::vector<std::string>& entries,
                                   int active, std::function<void(int)> chosen) {
  OptionPicker& picker =
      UI::options(row(caption), entries, active, [this, chosen = std::move(chosen)](int index) {
        // Written before the signal, so that listeners already read the new value.
        if (chosen) chosen(index);
        edited.emit();
      });
  picker.set_spoken_name(caption);
  picker.expand(true, false);
  return picker;
}

OptionPicker& SettingsForm::picker(std::string_view caption, const std::vector<std::string>& entries,
                                   int& value) {
  // The reference is kept by the callback, so `value` must outlive the picker.
  return picker(caption, entries, value, [&value](int index) { value = index; });
}

OptionPicker& SettingsForm::picker(std::string_view caption, const std::vector<std::string>& entries,
                                   const Setting<int>& setting) {
  OptionPicker& made = picker(caption, entries, setting(values_));
  shown_by(made, setting);
  return made;
}

Switch& SettingsForm::toggle(std::string_view caption, const Setting<bool>& setting) {
  Switch& made = add<Switch>({}, caption);
  // Refers into the preferences given to the form, which therefore have to outlive its controls.
  bool& value = shown_by(made, setting);
  made.set_minimum_size({0, ROW_HEIGHT});
  made.set_on(value);
  // Connected after the initial state is set, so building the row cannot count as an edit.
  made.toggled.connect([this, &value](bool on) {
    GameAudio::get().ui();
    value = on;
    edited.emit();
  });
  return made;
}

Slider& SettingsForm::slider(std::string_view caption, const Setting<double>& setting, double low,
                             double high) {
  Row& line = row(caption);
  Slider& made = line.add<Slider>();
  // Binding also registers the default for `restoring`; the callback below keeps this same
  // reference.
  double& value = shown_by(made, setting);
  made.set_range(low, high, SLIDER_STEP);
  made.set_value(value);
  made.set_spoken_name(caption);
  made.set_fit(Fit::FILL, Fit::CENTER);
  made.expand(true, false);
  Label& readout = UI::label(line, percent(value));
  readout.set_align(Align::END);
  readout.set_minimum_size({READOUT_WIDTH, 0});
  // The label is captured by reference, which works because it sits in the same row as the slider.
  made.changed.connect([this, &value, &readout](double moved) {
    value = std::round(moved * 100) / 100;  // 0.85 is 0.85 again, however many steps led there
    readout.set_text(percent(value));
    edited.emit();
  });
  return made;
}

}  // namespace tess
