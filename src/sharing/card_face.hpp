/*
 * Declares the control that paints one share card from content fixed at construction. Another card
 * needs another CardFace.
 */
#pragma once

#include "engine/ui/control.hpp"
#include "sharing/share_card.hpp"

namespace tess {

// Draws a share card, in card units.
class CardFace : public Control {
 public:
  // All that the layouts draw from. The first photograph is the main picture; the second is used
  // by the blueprint and interior forms.
  struct Content {
    CardMetrics metrics;
    ShareMeta byline;
    CardSettings settings;
    bool blueprint_grid = false;
    std::vector<TextureRef> photographs;
    TextureRef qr;  // null: none
  };
  CardFace(const ShareCard::Form& form, Content content);

 private:
  using Figures = std::span<const CardFigure>;

  void draw(Canvas& canvas) override;

  // ---- One for each form
  void draw_standard();
  void draw_blueprint();
  void draw_poster();
  void draw_community();
  void draw_interior();
  void draw_minimal();

  // ---- What they share
  void draw_ground();
  void photograph(std::size_t index, const Rect& area);
  void header();
  void footer(double right, double baseline);
  void rule(double from, double to, double y);
  void text(const Vec2& baseline, std::string_view text, double size, const Color& color, double width);
  void credit(const Vec2& baseline, double width);
  void description(const Vec2& baseline, double width, int lines);
  // Cells for figures(): origin is the label baseline of the first one, pitch the distance to the
  // next column and row.
  struct Grid {
    Vec2 origin;
    int columns;
    Vec2 pitch;
    std::size_t most;
  };
  void figures(const Grid& grid, Figures order);
  bool is_shown(CardFigure figure) const;

  const ShareCard::Form& form_;
  const Content content_;
  // Refers into content_, so it must stay declared after it.
  const CardSettings::Shown& shown_;
  Canvas* canvas_ = nullptr;  // while it draws
};

}  // namespace tess
