/*
 * Draws a framed box whose title bar hides or shows a column of content. A press on the title
 * flips the state through set_folded and then emits folded_changed, so a call to set_folded from
 * code stays silent. content_height and arrange share the same title height and margins and have
 * to be changed together.
 */
#include "engine/ui/controls/foldable.hpp"

namespace tess {

// The bar that folds and unfolds.
class Foldable::Title : public Button {
 public:
  using Button::Button;

 protected:
  Sides mark_room() const override { return {20, 0, 0, 0}; }
  void draw_marks(Canvas& canvas, const Rect& area) override {
    const Vec2 middle{area.low.x + 5, area.center().y};
    // The state is read from the parent at each drawing, so a Title must be a direct child of a
    // Foldable.
    const bool folded = static_cast<Foldable*>(parent())->folded();
    const auto arrow = folded ? std::array{middle + Vec2(-2, -5), middle + Vec2(3, 0), middle + Vec2(-2, 5)}
                              : std::array{middle + Vec2(-5, -2), middle + Vec2(0, 3), middle + Vec2(5, -2)};
    canvas.polyline(arrow, text_color(), 1.6);
  }
};

Foldable::Foldable(std::string_view title)
    : title_(add<Title>("title", title)), content_(add<Column>("content")) {
  title_.set_align(Align::BEGIN);
  title_.set_ellipsis(true);
  title_.pressed.connect(this, [this] {
    set_folded(!folded_);
    folded_changed.emit(folded_);
  });
}

std::span<const std::string_view> Foldable::kinds() const {
  static constexpr std::string_view KINDS[] = {"Foldable", "Panel"};
  return KINDS;
}

void Foldable::set_folded(bool folded) {
  folded_ = folded;
  content_.set_visible(!folded);
  content_changed();
  // The arrow depends on the state, so the title is redrawn too.
  title_.redraw();
}

double Foldable::content_width() const {
  return std::max(content_.minimum_width() + look(Look::BOX).margins.sum().x, title_.minimum_width());
}

double Foldable::content_height(double width) const {
  const Vec2 margins = look(Look::BOX).margins.sum();
  const double title = title_.minimum_height(width);
  // With a title of 30, content of 100 and margins of 8 in sum, this gives 138 unfolded and 30
  // folded.
  return folded_ ? title : title + content_.minimum_height(width - margins.x) + margins.y;
}

void Foldable::arrange() {
  const Sides& margins = look(Look::BOX).margins;
  const double title = title_.minimum_height(size().x);
  put(title_, {{0, 0}, {size().x, title}});
  if (!folded_)
    put(content_, {{margins.left, title + margins.top}, size() - Vec2(margins.right, margins.bottom)});
}

void Foldable::draw(Canvas& canvas) {
  canvas.box(bounds(), look(Look::BOX));
}

}  // namespace tess
