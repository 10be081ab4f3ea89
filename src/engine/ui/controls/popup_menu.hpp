#pragma once

#include "engine/ui/controls/popup.hpp"

namespace tess {

// A list of things to choose from, above everything else until it is closed.
//
//   auto& menu = button.add<PopupMenu>("menu");
//   menu.add_item("复制", COPY);
//   menu.chosen.connect(this, &Page::act);
//   menu.open_below(button);
class PopupMenu : public Popup {
 public:
  struct Item {
    enum Kind : std::uint8_t { PLAIN, TICK, RADIO, SEPARATOR };  // a separator may have a title
    std::string text;
    int id = -1;  // −1: its index when it was added
    Kind kind = PLAIN;
    bool ticked = false, disabled = false;
    TextureRef icon = nullptr;
    Handle<PopupMenu> submenu = nullptr;
  };

  PopupMenu();

  Signal<> about_to_show;            // the last moment to fill it
  Signal<int> chosen, chosen_index;  // by id, then by index

  void add_item(std::string_view text, int id = -1, TextureRef icon = nullptr);
  void add_tick(std::string_view text, int id, bool ticked);
  void add_radio(std::string_view text, int id, bool ticked);
  void add_separator(std::string_view title = {});
  PopupMenu& add_submenu(std::string_view text, int id = -1);
  void insert_item(std::size_t index, Item item);
  void clear_items();
  const std::vector<Item>& items() const { return items_; }
  int index_of(int id) const;  // −1 when absent
  void set_item_text(std::size_t index, std::string_view text);
  void set_item_icon(std::size_t index, TextureRef icon);
  void set_item_disabled(std::size_t index, bool disabled);
  void set_item_ticked(std::size_t index, bool ticked);

  // Emits about_to_show first and stays closed when there is nothing in it.
  void open_at(const Vec2& screen_point, double least_width = 0);
  void open_below(const Control& control);  // as wide as that, above it when there is more room
  void open_centered(double least_width = 0);
  void choose(std::size_t index);  // as the player would; a disabled item does nothing

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  void draw(Canvas& canvas) override;
  void pressed_outside() override;
  bool pointer(const Pointer& event) override;
  bool key(InputEvent& event) override;
  bool keeps_drags() const override { return true; }
  void kind_shown() override;

 private:
  bool prepare();
  void open_around(const Rect& rect, double least_width);
  void items_changed();
  double item_height(const Item& item) const;
  double list_height() const;
  double wanted_height() const;
  Rect item_area(std::size_t index) const;
  int item_at(const Vec2& point) const;  // −1: none that can be chosen
  bool can_choose(std::size_t index) const;
  void light(int index);
  void light_choice();
  void show_lit();
  void step(int direction);
  void open_submenu(std::size_t index);
  void scroll_by(double units);
  void draw_separator(Canvas& canvas, const Rect& area, const std::string& title) const;
  void draw_item(Canvas& canvas, const Rect& area, const Item& item, bool lit) const;
  static void draw_mark(Canvas& canvas, const Vec2& center, const Item& item, const Color& color);
  PopupMenu* above_menu() const;

  std::vector<Item> items_;
  int lit_ = -1;  // under the pointer or chosen by keys
  int pressed_ = -1;
  double offset_ = 0;   // scrolled so far
  double dragged_ = 0;  // by a finger
};

}  // namespace tess
