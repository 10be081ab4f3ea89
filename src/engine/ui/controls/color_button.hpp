#pragma once

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/popup.hpp"
#include "engine/ui/controls/text_field.hpp"

namespace tess {

// Chooses a colour, without alpha, by shade and hue or by its hex digits.
class ColorPicker : public Popup {
 public:
  ColorPicker();

  Signal<const Color&> changed;  // by the player

  void set_color(const Color& color);
  Color color() const;

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;
  void draw(Canvas& canvas) override;
  bool pointer(const Pointer& event) override;
  bool keeps_drags() const override { return true; }
  bool key(InputEvent& event) override;

 private:
  enum class Grip : std::uint8_t { NONE, SHADE, HUE };
  Rect shades() const;
  Rect hues() const;
  void pick(const Vec2& at);
  void type(const std::string& digits);

  TextField& digits_;
  Vec3 hsv_{0, 0, 0};  // hue, saturation and value, 0 … 1
  Grip grip_ = Grip::NONE;
};

// Shows a colour and opens the picker.
class ColorButton : public Button {
 public:
  ColorButton();

  Signal<> opened;
  Signal<const Color&> changed;  // live, while the player looks for one
  Signal<const Color&> closed;   // with the last one

  void set_color(const Color& color);

 protected:
  Sides mark_room() const override;
  void draw_marks(Canvas& canvas, const Rect& area) override;
  void act() override;

 private:
  ColorPicker& picker_;
  Color color_{1, 1, 1};
};

}  // namespace tess
