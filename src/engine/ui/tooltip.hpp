#pragma once

#include "engine/ui/control.hpp"

namespace tess {

// The small text that explains the control under the mouse.
class Tooltip : public Control {
 public:
  static Tooltip* show(Control& about, std::string_view text, const Vec2& mouse);

  Tooltip();
  std::string text() const override { return text_; }

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void draw(Canvas& canvas) override;

 private:
  TextLayout lines(double width) const;

  std::string text_;
};

}  // namespace tess
