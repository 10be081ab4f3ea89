#pragma once

// The rows of a settings page. Each shows a value and writes what the player makes of it.

#include "engine/ui/controls/slider.hpp"
#include "settings/preferences.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

// &Preferences::volume, or a function that finds the value.
template <class T>
using Setting = std::function<T&(Preferences&)>;

class SettingsForm : public Column {
 public:
  explicit SettingsForm(Preferences& values) : values_(values) {}

  Signal<> edited;     // a value has been written
  Signal<> restoring;  // to be emitted: every setting on the page takes its default again

  Switch& toggle(std::string_view caption, const Setting<bool>& setting);
  Slider& slider(std::string_view caption, const Setting<double>& setting, double low, double high);
  OptionPicker& picker(std::string_view caption, const std::vector<std::string>& entries,
                       const Setting<int>& setting);
  template <class T, class List>  // `choices`: a value for each entry
  OptionPicker& picker(std::string_view caption, const std::vector<std::string>& entries,
                       T Preferences::*setting, const List& choices);

  // ---- What is no setting of Preferences, and restored by whoever asks for it

  OptionPicker& picker(std::string_view caption, const std::vector<std::string>& entries, int& value);
  OptionPicker& picker(std::string_view caption, const std::vector<std::string>& entries, int active,
                       std::function<void(int index)> chosen);

 private:
  Row& row(std::string_view caption);
  template <class T>
  T& shown_by(Control& control, const Setting<T>& setting);

  Preferences& values_;
};

template <class T>
T& SettingsForm::shown_by(Control& control, const Setting<T>& setting) {
  restoring.connect(&control, [this, setting] {
    Preferences fresh;
    setting(values_) = setting(fresh);
  });
  return setting(values_);
}

template <class T, class List>
OptionPicker& SettingsForm::picker(std::string_view caption, const std::vector<std::string>& entries,
                                   T Preferences::*setting, const List& choices) {
  const int active = int(std::ranges::find(choices, values_.*setting) - std::begin(choices));
  OptionPicker& made = picker(caption, entries, active,
                              [this, setting, choices](int index) { values_.*setting = choices[index]; });
  shown_by<T>(made, setting);
  return made;
}

}  // namespace tess
