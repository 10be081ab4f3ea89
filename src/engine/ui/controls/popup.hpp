#pragma once

#include <optional>

#include "engine/ui/control.hpp"

namespace tess {

// Stands above everything else in its layer while it is open, and takes keys and
// pointer for itself. Afterwards the focus goes back to where it was.
class Popup : public Control {
 public:
  Popup();

  Signal<> closed;  // however it came to that; also when it leaves the tree

  void open(const Rect& rect);  // on the screen; moved and made smaller where it would reach beyond
  void open_centered(const Vec2& size,
                     std::optional<double> top = {});  // … or so far below the screen's edge
  void close();
  virtual void cancel() { close(); }  // without an answer, as the back key does
  bool is_open() const { return visible(); }

 protected:
  bool is_modal() const override { return true; }
  void pressed_outside() override { close(); }
  void kind_shown() override;
  void kind_leaving() override;

  static constexpr double SCREEN_MARGIN = 8;

 private:
  Vec2 needed(const Vec2& wanted) const;
};

}  // namespace tess
