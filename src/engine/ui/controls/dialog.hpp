#pragma once

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/popup.hpp"

namespace tess {

// A question or a message with buttons. What is added to it stands between its text
// and its buttons, by anchors.
//
//   auto& dialog = add<Dialog>("rename");
//   dialog.set_title("重命名车辆");
//   dialog.confirmed.connect(this, &Garage::rename);
//   dialog.open_centered({430, 146});
class Dialog : public Popup {
 public:
  explicit Dialog(bool with_cancel = true);

  Signal<> confirmed, cancelled;

  void set_title(std::string_view title);
  void set_text(std::string_view text);
  Label& text_label() { return text_; }
  Button& confirm_button() { return confirm_; }
  Button* cancel_button() { return cancel_; }    // null when it has none
  Button& add_button(std::string_view text);     // to the right of the confirm button
  void stay_open(bool on) { stays_open_ = on; }  // after it was confirmed

  // The size of all but the title, which comes on top.
  void open_centered(const Vec2& size, std::optional<double> top = {});
  void confirm();  // as if the button were pressed; nothing while that is disabled
  void cancel() override;

 protected:
  std::span<const std::string_view> kinds() const override;
  std::string text() const override { return title_; }
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;
  void draw(Canvas& canvas) override;
  void pressed_outside() override {}
  bool key(InputEvent& event) override;

 private:
  std::vector<Control*> contents() const;
  double title_height() const;
  double contents_height(double width) const;

  std::string title_;
  Label& text_;
  Row& buttons_;
  Button& confirm_;
  Button* cancel_ = nullptr;
  bool stays_open_ = false;
};

}  // namespace tess
