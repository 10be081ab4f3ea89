#pragma once

// The rows of a settings page. Each shows a value and writes what the player makes of it.

#include "engine/ui/controls/slider.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class SettingsForm : public Column {
 public:
  Signal<> edited;  // a value has been written

  OptionPicker& picker(std::string_view caption, const std::vector<std::string>& entries, int active,
                       std::function<void(int index)> chosen);
  OptionPicker& picker(std::string_view caption, const std::vector<std::string>& entries, int& value);
  Switch& toggle(std::string_view caption, bool& value);
  Slider& slider(std::string_view caption, double& value, double low, double high);

 private:
  Row& row(std::string_view caption);
};

}  // namespace tess
