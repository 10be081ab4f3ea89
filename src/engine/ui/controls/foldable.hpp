#pragma once

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/containers.hpp"

namespace tess {

// A box with a title that folds its content away.
//
//   auto& box = column.add<Foldable>("drive", "传动");
//   box.content().add<Label>(…);
class Foldable : public Control {
 public:
  explicit Foldable(std::string_view title = {});

  Signal<bool> folded_changed;  // by the player

  Column& content() { return content_; }
  void set_folded(bool folded);
  bool folded() const { return folded_; }

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void arrange() override;
  void draw(Canvas& canvas) override;

 private:
  class Title;

  Button& title_;
  Column& content_;
  bool folded_ = false;
};

}  // namespace tess
