#pragma once

// Makers of the controls that screens are built of. Each adds its control as the last
// child of `parent`, set up for the game; whatever else is wanted is set on the result.
//
//   auto& frame = UI::root(*this);                       // screen_root.hpp
//   auto& page = UI::column(UI::panel(frame));
//   UI::label(page, "装甲厚度", 24);
//   UI::prominent(UI::button(page, "保存", [this] { save(); }));
//   UI::options(page, {"小", "标准", "大"}, 1, [this](int index) { resize(index); });

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/dialog.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/controls/simple.hpp"
#include "ui/kit/skin.hpp"

namespace tess::UI {

using Action = std::function<void()>;

// ---- Text

Label& label(Node& parent, std::string_view text, double size = 16, const Color& color = TEXT);
Label& notice(Node& parent, std::string_view text, const Color& color = MUTED);  // smaller, and wraps

// ---- Buttons: they click, then act

Button& button(Node& parent, std::string_view text, Action action = {});
Button& prominent(Button& button);  // the one that leads on
Button& quiet(Button& button);      // no box while nothing happens
Button& with_icon(Button& button, std::string_view key, double most_width = 18);

// A catalogue entry: picture (or none), caption and a line about it.
Button& card(Node& parent, std::string_view caption, std::string_view about, TextureRef picture,
             Action action, bool wrap_title = false);

template <class Rows>  // what the records of a catalogue are called, for a choice among them
std::vector<std::string_view> names(const Rows& rows) {
  std::vector<std::string_view> all;
  for (const auto& row : rows) all.emplace_back(row.name);
  return all;
}

template <class Names>  // of a catalogue: an array or a span of texts
std::vector<std::string> texts(const Names& names) {
  return {std::begin(names), std::end(names)};
}

// Choose one of several. `chosen` is told when the player takes another one.
OptionPicker& options(Node& parent, const std::vector<std::string>& entries, int active,
                      std::function<void(int index)> chosen);
template <class Names>
OptionPicker& options(Node& parent, const Names& names, int active, std::function<void(int index)> chosen) {
  return options(parent, texts(names), active, std::move(chosen));
}

// ---- Layout

Panel& panel(Node& parent, const Color& color = PANEL);
Row& row(Node& parent);
Column& column(Node& parent);
Scroll& form_scroll(Node& parent, double bar_width = 16);  // for every long form
void fill(Control& control);                               // takes all the room there is
Spacer& spacer(Node& parent, bool vertical = false);
Divider& line(Node& parent, const Color& color = SEAM, double height = 1);
void shade(Margins& frame, double strength = 1);  // behind all that is on the layer of this screen root

// A panel in the middle of the frame; answers the column in it.
Column& centered_card(Node& frame, double width);      // as high as its content
Column& large_card(Node& frame, const Vec2& at_most);  // takes all the room there is up to that
ProgressBar& progress(Node& parent, const Color& fill, double height = 4);

// ---- Dialogs. They go away by themselves once they are closed.

// One line to read and one button.
Dialog& message(Node& parent, std::string_view title, std::string_view text);

// What cannot be taken back is asked about; `agree` stands on the button that does it.
Dialog& question(Node& parent, std::string_view title, std::string_view text, std::string_view agree,
                 Action action);

struct NameDialog {
  std::string title = "重命名车辆", placeholder = "输入车辆名称";
  int limit = 24;  // characters
};
Dialog& vehicle_name_dialog(Node& parent, std::string_view name,
                            std::function<void(const std::string& name)> apply, const NameDialog& kind = {});

void dialog_buttons(Dialog& dialog);  // large enough for fingers on a phone

}  // namespace tess::UI
