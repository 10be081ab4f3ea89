#pragma once

// Controls that only show something.

#include "engine/ui/control.hpp"

namespace tess {

// A rectangle of one colour, or filled by a screen effect.
class ColorRect : public Control {
 public:
  explicit ColorRect(const Color& color = {1, 1, 1}) : color_(color) {}
  void set_color(const Color& color);
  void set_effect(MaterialRef effect);  // instead of the colour; null: none
  const MaterialRef& effect() const { return effect_; }

 protected:
  void draw(Canvas& canvas) override;

 private:
  Color color_;
  MaterialRef effect_;
};

// A thin line between sections.
class Divider : public ColorRect {
 public:
  explicit Divider(const Color& color, double height = 1);
};

// Takes the room that others leave.
class Spacer : public Control {
 public:
  explicit Spacer(bool down = false);
};

enum class Scaling : std::uint8_t {
  STRETCH,  // over the whole rectangle
  FIT,      // whole and in its proportions, in the middle
  COVER     // in its proportions over all of it; what reaches beyond is cut off
};

// A picture. Without one it is empty.
class PictureBox : public Control {
 public:
  explicit PictureBox(TextureRef texture = nullptr, Scaling scaling = Scaling::FIT);
  void set_texture(TextureRef texture);
  void set_file(const std::string& path);  // read when it comes into view; empty: none
  const TextureRef& texture() const { return texture_; }

 protected:
  void draw(Canvas& canvas) override;

 private:
  TextureRef texture_;
  std::string file_;  // whose texture it shows
  bool unread_ = false;
  Scaling scaling_;
};

// How far something has come.
class ProgressBar : public Control {
 public:
  ProgressBar();
  void set_value(double share);  // 0 … 1
  double value() const { return value_; }
  void set_backward(bool backward);  // grows from the right

 protected:
  std::span<const std::string_view> kinds() const override;
  void draw(Canvas& canvas) override;

 private:
  double value_ = 0;
  bool backward_ = false;
};

}  // namespace tess
