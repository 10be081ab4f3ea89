/*
 * Paints the mark into whatever rectangle the control has: it takes the largest scale at which
 * SIZE fits, centres it, then draws three plates and the title in capitals, all in SIZE's own
 * coordinates.
 */
#include "ui/game_mark.hpp"

#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "ui/skin.hpp"

namespace tess {

namespace {

constexpr Color BONE = rgb(0xe9e5d8), STEEL = rgb(0xb7b6ac);
constexpr double LETTERS = 41, TRACKING = 3.5;

// Three plates with a gap of 9 between them.
constexpr Vec2 UPPER[] = {{10, 23}, {74, 23}, {84, 33}, {84, 50}, {0, 50}, {0, 33}};
constexpr Vec2 LOWER_LEFT[] = {{0, 59}, {37.5, 59}, {37.5, 122}, {5, 96}, {0, 84}};
constexpr Vec2 LOWER_RIGHT[] = {{46.5, 59}, {84, 59}, {84, 84}, {79, 96}, {46.5, 122}};

}  // namespace

void GameMark::draw(Canvas& canvas) {
  // In a rectangle of 720 by 146 the scale is min(2, 1) = 1, which leaves 180 units free on either
  // side.
  const double scale = std::min(size().x / SIZE.x, size().y / SIZE.y);
  canvas.set_place((size() - SIZE * scale) * 0.5, scale);
  canvas.polygon(UPPER, UI::ACCENT);
  canvas.polygon(LOWER_LEFT, BONE);
  canvas.polygon(LOWER_RIGHT, STEEL);

  double x = 108;
  // Goes byte by byte, so the title has to be plain ASCII.
  for (char letter : std::string_view(RunFacts::TITLE)) {
    const std::string one(1, letter >= 'a' ? char(letter - 'a' + 'A') : letter);
    canvas.text({x, 87}, one, LETTERS, BONE);
    x += canvas.text_width(one, LETTERS) + TRACKING;
  }
}

}  // namespace tess
