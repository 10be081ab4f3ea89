#pragma once

#include "engine/ui/controls/text_block.hpp"

namespace tess {

// Text that is only read. The pointer passes through it.
class Label : public Control {
 public:
  explicit Label(std::string_view text = {});

  void set_text(std::string_view text);
  std::string text() const override { return text_.text; }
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

 private:
  TextBlock text_;
  std::vector<ColorRun> runs_;
  Align across_ = Align::BEGIN, down_ = Align::CENTER;
};

}  // namespace tess
