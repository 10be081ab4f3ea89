#pragma once

// What players see and touch (a widget): a node with a rectangle on the screen.
//
//   auto& page = screen.add<Column>("Page");
//   page.fill_parent(20);
//   page.add<Label>().set_text("装甲厚度");
//   auto& save = page.add<Button>();
//   save.set_text("保存");
//   save.pressed.connect(this, &Page::save);
//
// Coordinates are interface units, x right and y down, from the corner of the parent.
// A control placed in a container (Row, Column, Grid …) stands where that puts it;
// in a plain control it stands at its anchors and offsets. Both happen once a frame,
// after all updates: read sizes later, or through after_layout of the tree.
//
// Setting a value never emits a signal; only what the player does is told.
//
// Custom controls override draw(), pointer() and key(), and the minimum size.

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/node.hpp"
#include "engine/ui/canvas/canvas.hpp"
#include "engine/ui/pointer.hpp"
#include "engine/ui/theme.hpp"

namespace tess {

class Layer;
class ControlSurface;

enum class Fit : std::uint8_t { FILL, BEGIN, CENTER, END };  // in the room that a container gives it
enum class Touch : std::uint8_t {
  TAKE,   // the pointer ends here
  PASS,   // what it does not use goes on to its parent
  IGNORE  // what lies behind it gets the pointer; its children still do
};
enum class Focus : std::uint8_t { NONE, CLICK, ALL };  // what gives it the keys: nothing, clicks, Tab too

class Control : public Node {
 public:
  Control() = default;
  ~Control() override;

  Signal<> resized, placed;       // its size; its size or position: told after the layout
  Signal<> minimum_size_changed;  // the same
  Signal<> pointer_entered, pointer_left;
  Signal<> focus_entered, focus_left;

  // ---- Place in a plain parent: anchors are shares of its size, offsets are units from there

  void place(const Sides& anchors, const Sides& offsets);
  void fill_parent(double margin = 0) { place({0, 0, 1, 1}, {margin, margin, -margin, -margin}); }
  void center_in_parent(const Vec2& size);
  void set_position(const Vec2& position);  // keeps the size
  void set_size(const Vec2& size);          // keeps the corner
  // Where it grows when its content needs more room than the offsets leave: END is right or down.
  void set_growth(Align across, Align down);

  // ---- Place in a container

  void set_fit(Fit across, Fit down);
  void expand(bool across = true, bool down = true);  // takes a share of the room that is left over
  void set_stretch(double share);                     // how large a share, 1 at first
  bool expands(bool down) const { return expand_[down]; }
  double stretch() const { return stretch_; }

  // ---- Size

  const Vec2& size() const { return size_; }
  const Vec2& position() const { return position_; }
  Rect bounds() const { return Rect::at({0, 0}, size_); }   // in its own coordinates
  Rect rect() const { return Rect::at(position_, size_); }  // in the parent's
  void set_minimum_size(const Vec2& size);                  // its content may need more
  void set_maximum_size(const Vec2& size);
  const Vec2& own_minimum_size() const { return own_minimum_; }
  double minimum_width() const;               // all that it needs
  double minimum_height(double width) const;  // text wraps: it depends on the width
  Vec2 minimum_size() const;                  // with as little width as possible

  // ---- Look

  // Drawn larger or smaller; the pivot, in shares of the size, stays where it is.
  void set_scale(double scale, const Vec2& pivot = {0, 0});
  void set_opacity(double opacity);  // of everything in it
  double opacity() const { return tint_.a; }
  void set_tint(const Color& factors);
  void set_clip(bool clip);  // what reaches beyond its rectangle is not shown
  bool clips() const { return clip_; }
  void redraw();

  void set_theme(std::shared_ptr<const Theme> theme);  // for itself and all below it
  void set_variation(std::string_view variation);
  const std::string& variation() const { return variation_; }
  template <class T>
  void set(LookEntry<T> entry, std::type_identity_t<T> value) {
    own_looks_.set(entry, std::move(value));
    look_changed();
  }
  template <class T>
  void clear(LookEntry<T> entry) {
    own_looks_.clear(entry);
    look_changed();
  }
  template <class T>
  const T& look(LookEntry<T> entry) const {
    for (const auto* looks : looks_chain())
      if (const T* found = looks->find(entry)) return *found;
    static const T NONE{};
    return NONE;
  }

  // ---- On the screen

  Vec2 to_screen(const Vec2& point) const;  // from own coordinates to those of the screen
  Vec2 from_screen(const Vec2& point) const;
  Rect screen_rect() const;
  bool covers(const Vec2& screen_point) const;          // inside its rectangle, whatever lies above it
  Control* control_above() const;                       // that it stands in; null for a floating one
  ControlSurface* surface() const { return surface_; }  // null while out of the tree
  bool is_floating() const { return floating_; }        // above all else in its layer, placed by itself

  // ---- Pointer and keys

  void set_touch(Touch touch) { touch_ = touch; }
  Touch touch() const { return touch_; }
  bool hovered() const;

  void set_focus(Focus focus);
  void grab_focus();
  void release_focus();
  bool has_focus() const;
  bool shows_focus() const;  // has it, and the player is to see that

  void set_tooltip(std::string_view text) { tooltip_ = text; }
  virtual std::string tooltip() const { return tooltip_; }
  void set_spoken_name(std::string_view name) { spoken_name_ = name; }  // for screen readers and tests
  virtual std::string spoken_name() const { return spoken_name_; }
  virtual std::string text() const { return {}; }  // what it shows

 protected:
  // ---- For custom controls

  virtual void draw(Canvas&) {}
  virtual void draw_over(Canvas&) {}  // above the children

  // True: used. Who uses a press gets that pointer's moves and its end.
  virtual bool pointer(const Pointer&) { return false; }
  virtual bool key(InputEvent&) { return false; }

  virtual double content_width() const;  // the least it needs
  virtual double content_height(double width) const;
  void content_changed();  // those, or the places of its children

  virtual bool can_focus() const { return true; }
  virtual void focus_changed(bool) {}                       // before the signals
  virtual bool wants_text() const { return false; }         // a press elsewhere ends its editing
  virtual void look_changed();                              // theme, variation or a value of its own
  virtual std::span<const std::string_view> kinds() const;  // names in themes, the most special first
  TextLook text_look(const Color& color) const;             // with the theme's outline and shadow

  // ---- For what scrolls

  virtual bool keeps_drags() const { return false; }       // a finger that moves on it scrolls no page
  virtual bool claims_drag(const Vec2&) { return false; }  // a finger moved so far below it: take it over?
  virtual void pressed_below() {}                          // a press began on it or below it
  virtual void reveal(Control&) {}                         // something below it got the focus by key or code

  // ---- For containers

  virtual void arrange();                             // gives each child its place
  static void put(Control& child, const Rect& slot);  // as the child's fit says
  static void put_by_anchors(Control& child, const Rect& room) { child.put_by_anchors(room); }
  static double fitted_width(const Control& child, double slot);
  // How wide (axis 0) or high a plain parent must be for a child that needs so much.
  static double anchored_room(const Control& child, int axis, double needed);
  std::vector<Control*> arranged_children() const;  // visible and not floating

  // ---- For what opens above the page

  void set_floating() { floating_ = true; }        // in the constructor
  virtual bool is_modal() const { return false; }  // nothing behind it gets pointer or keys
  virtual void pressed_outside() {}                // while modal

  void kind_entered() override;
  void kind_leaving() override;
  void kind_shown() override;
  void kind_processing() override;
  void kind_children_changed() override;

 private:
  friend class ControlSurface;
  friend class Interface;

  const std::vector<const Looks*>& looks_chain() const;
  void put_by_anchors(const Rect& room);
  void set_rect(const Rect& rect);
  Vec2 room_above() const;  // that its anchors are shares of
  Rect anchored(const Vec2& room) const;

  Sides anchors_, offsets_;
  Align growth_[2] = {Align::END, Align::END};
  Fit fit_[2] = {Fit::FILL, Fit::FILL};
  bool expand_[2] = {false, false};
  double stretch_ = 1;
  Vec2 own_minimum_{0, 0}, maximum_{INF, INF};
  Vec2 position_{0, 0}, size_{0, 0};
  double scale_ = 1;
  Vec2 pivot_{0, 0};
  Color tint_{1, 1, 1, 1};

  std::shared_ptr<const Theme> theme_;
  std::string variation_;
  Looks own_looks_;
  mutable std::vector<const Looks*> chain_;
  mutable unsigned chain_edition_ = 0;

  ControlSurface* surface_ = nullptr;
  Drawing drawing_, over_;
  Canvas::Grid grid_;
  bool stale_ = true;                  // its drawing
  bool disarranged_ = true;            // its children or something below them
  mutable double least_width_ = -1;    // −1: to be worked out
  mutable Vec2 least_height_{-1, -1};  // for a width
  Vec2 told_minimum_{-1, -1};

  Touch touch_ = Touch::TAKE;
  Focus focus_ = Focus::NONE;
  bool clip_ = false, floating_ = false;
  unsigned opened_ = 0;  // a floating one's turn; 0: not floating
  std::string tooltip_, spoken_name_;
};

}  // namespace tess
