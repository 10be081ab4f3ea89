#pragma once

// Buttons that open a menu.

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/popup_menu.hpp"

namespace tess {

class MenuButton : public Button {
 public:
  explicit MenuButton(std::string_view text = {});

  Signal<> about_to_open;  // before the menu's own signal: the moment to fill it
  PopupMenu& menu() { return menu_; }

 protected:
  std::span<const std::string_view> kinds() const override;
  void act() override;

 private:
  PopupMenu& menu_;
};

// Shows one of several entries and lets the player choose another.
//
//   auto& picker = row.add<OptionPicker>("quality");
//   for (auto& name : names) picker.add_entry(name);
//   picker.select(2);
//   picker.chosen.connect(this, &Page::set_quality);
class OptionPicker : public Button {
 public:
  OptionPicker();

  Signal<int> chosen;  // by the player, and another one than before

  void add_entry(std::string_view text, TextureRef icon = nullptr);
  void set_entries(const std::vector<std::string>& texts);  // the selection stays when it still exists
  void set_entry_text(int index, std::string_view text);
  void set_entry_disabled(int index, bool disabled);
  void set_placeholder(std::string_view text);  // shown while none is selected
  int entry_count() const { return int(menu_.items().size()); }
  void select(int index);  // −1: none
  int selected() const { return selected_; }
  PopupMenu& menu() { return menu_; }  // an ordinary one: choosing there chooses here

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;  // of the longest entry, unless it ends in an ellipsis
  Sides mark_room() const override { return {0, 0, 22, 0}; }
  void draw_marks(Canvas& canvas, const Rect& area) override;
  Color text_color() const override;
  void act() override;

 private:
  void take(int index);
  void show();

  PopupMenu& menu_;
  std::string placeholder_;
  int selected_ = -1;
};

}  // namespace tess
