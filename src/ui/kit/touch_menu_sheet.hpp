#pragma once

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/popup_menu.hpp"
#include "engine/ui/controls/scroll.hpp"
#include "engine/ui/layer.hpp"

namespace tess {

// Shows the items of a menu over the whole screen. What is chosen there counts as
// chosen in the menu, whatever has become of its items meanwhile.
class TouchMenuSheet : public Layer {
 public:
  static constexpr const char* GROUP = "touch_menu_sheet";

  static TouchMenuSheet* of(const PopupMenu& menu);  // the one that shows it now; null when none does
  static void open(Button& source, PopupMenu& menu);
  void close();

  TouchMenuSheet(Button& source, PopupMenu& menu);

 private:
  void build();
  void add_entry(Column& list, const PopupMenu::Item& item, int index);
  void fit();
  void choose(int index, int id);
  void raw_input(InputEvent& event) override;
  void shown() override;

  Handle<Button> source_;
  Handle<PopupMenu> menu_;
  Panel* card_ = nullptr;
  Scroll* scroll_ = nullptr;
};

}  // namespace tess
