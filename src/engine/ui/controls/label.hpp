#pragma once

#include "engine/ui/control.hpp"

namespace tess {

// Text that is only read. The pointer passes through it.
class Label : public Control {
 public:
  explicit Label(std::string_view text = {});

  void set_text(std::string_view text);
  std::string text() const override { return text_; }
  struct Part {
    std::string text;
    Color color;
  };
  void set_parts(const std::vector<Part>& parts);  // one text in several colours
  void set_align(Align across, Align down = Align::CENTER);
  void set_wrap(Wrap wrap, int most_lines = 0);  // 0: any number
  void set_ellipsis(bool ellipsis);              // where there is no room; then it needs no width of its own

 protected:
  std::span<const std::string_view> kinds() const override;
  double content_width() const override;
  double content_height(double width) const override;
  void draw(Canvas& canvas) override;
  void look_changed() override;

 private:
  const TextLayout& lines(double width) const;

  std::string text_;
  std::vector<ColorRun> runs_;
  Align across_ = Align::BEGIN, down_ = Align::CENTER;
  Wrap wrap_ = Wrap::NONE;
  int most_lines_ = 0;
  bool ellipsis_ = false;
  mutable TextLayout lines_;
  mutable bool fresh_ = false;
};

}  // namespace tess
