/*
 * Turns fingers on a cross of four keys into a direction, and paints the cross. Pressing, moving
 * and lifting keep a list of fingers with the key under each; update() copies the keys so held
 * into pushed_, from which value() makes a vector. Two fingers on one key count as one. The
 * geometry is in shares of the pad's shorter side, so hit areas and drawing grow together.
 */
#include "ui/kit/direction_pad.hpp"

#include "ui/kit/skin.hpp"

namespace tess {

namespace {

using Key = DirectionPad::Key;

// The arm that points up, in shares of the pad's shorter side from its middle. The
// others are the same, turned.
constexpr Vec2 BASE_EDGE[] = {{-0.166, -0.205}, {-0.166, -0.418}, {-0.114, -0.47},
                              {0.114, -0.47},   {0.166, -0.418},  {0.166, -0.205}};
// The end towards the hub is cut at a slant, which leaves a gap between neighbouring faces along
// the diagonals.
constexpr Vec2 KEY_FACE[] = {{-0.133, -0.139}, {-0.133, -0.404}, {-0.1, -0.437}, {0.1, -0.437},
                             {0.133, -0.404},  {0.133, -0.139},  {0.075, -0.08}, {-0.075, -0.08}};
constexpr Vec2 CHEVRON[] = {{-0.058, -0.292}, {0, -0.35}, {0.058, -0.292}};
constexpr double DIAMOND = 0.042;                                         // half its width
// Fingers find a key slightly beyond the drawn arm, 0.48 against 0.47; nearer to the middle than
// 0.07 there is no key.
constexpr double KEY_NEAR = 0.07, KEY_FAR = 0.48, KEY_HALF_WIDTH = 0.17;  // where fingers find a key

constexpr Color SHELL{0x14 / 255.0, 0x19 / 255.0, 0x1d / 255.0, 0xed / 255.0};
constexpr Color SHELL_RIM = rgb(0x727e81), FACE = rgb(0x31393d), FACE_HELD = rgb(0xac7945),
                FACE_RIM = rgb(0x465054), SIGN = rgb(0xe8ebe5), SIGN_HELD = rgb(0x271e17),
                HUB = rgb(0x555f61);

// A point of the arm that points up, on the arm of a key.
Vec2 turned(const Vec2& point, Key key) {
  // y runs down the screen, so the chevron's tip (0, -0.35) becomes (0.35, 0) for RIGHT.
  switch (key) {
    case Key::DOWN:
      return -point;
    case Key::LEFT:
      return {point.y, -point.x};
    case Key::RIGHT:
      return {-point.y, point.x};
    default:
      return point;
  }
}

}  // namespace

// ---- Fingers

bool DirectionPad::press(int pointer, const Vec2& point) {
  const Key key = key_at(point);
  // A finger must start on a key to be taken on. Once listed it stays so until lifted or let go,
  // even while it is beside the keys.
  if (key == NONE || holds(pointer)) return false;
  presses_.push_back({pointer, key});
  update();
  return true;
}

void DirectionPad::move(int pointer, const Vec2& point) {
  for (Press& press : presses_)
    if (press.pointer == pointer) press.key = key_at(point);
  update();
}

void DirectionPad::lift(int pointer) {
  std::erase_if(presses_, [=](const Press& press) { return press.pointer == pointer; });
  update();
}

bool DirectionPad::holds(int pointer) const {
  return std::ranges::find(presses_, pointer, &Press::pointer) != presses_.end();
}

Key DirectionPad::key_at(const Vec2& point) const {
  const double span = std::min(size().x, size().y);
  if (span <= 0) return NONE;
  // On a pad of 200 by 200 the point (150, 110) gives (0.25, 0.05): sideways, 0.25 along and 0.05
  // across, so RIGHT. On an exact diagonal the vertical key wins.
  const Vec2 offset = (point - size() * 0.5) / span;
  const bool sideways = std::abs(offset.x) > std::abs(offset.y);
  const double along = sideways ? offset.x : offset.y, across = sideways ? offset.y : offset.x;
  const bool on_key =
      std::abs(along) >= KEY_NEAR && std::abs(along) <= KEY_FAR && std::abs(across) <= KEY_HALF_WIDTH;
  if (!on_key) return NONE;
  return sideways ? (along < 0 ? LEFT : RIGHT) : (along < 0 ? UP : DOWN);
}

DirectionPad::Keys DirectionPad::held() const {
  Keys keys{};
  for (const Press& press : presses_)
    if (press.key != NONE) keys[press.key] = true;
  return keys;
}

void DirectionPad::update() {
  std::ranges::copy(held(), pushed_.begin());
  redraw();
}

void DirectionPad::let_go() {
  presses_.clear();
  pushed_ = {};
}

Vec2 DirectionPad::value() const {
  // Opposite keys cancel out. UP with RIGHT gives (1, 1), shortened to about (0.71, 0.71); the
  // lower bound of 1 avoids a division by zero when nothing is held.
  const Vec2 sum(pushed_[RIGHT] - pushed_[LEFT], pushed_[UP] - pushed_[DOWN]);
  return sum / std::max(1.0, length(sum));
}

// ---- Look

void DirectionPad::draw_pad(Canvas& canvas, const Rect& area, const Keys& held) {
  const double span = std::min(area.size().x, area.size().y);
  const auto place = [&](std::span<const Vec2> shape, Key key) {
    std::vector<Vec2> points;
    for (const Vec2& point : shape) points.push_back(area.center() + turned(point, key) * span);
    return points;
  };

  std::vector<Vec2> shell;
  // Clockwise, unlike the order of the enum: each arm then begins beside the end of the one
  // before, and the 24 points form one closed outline.
  for (const Key key : {UP, RIGHT, DOWN, LEFT}) {
    const std::vector<Vec2> arm = place(BASE_EDGE, key);
    shell.insert(shell.end(), arm.begin(), arm.end());
  }
  canvas.polygon(shell, SHELL);
  canvas.polyline(shell, SHELL_RIM, std::max(1.0, 0.009 * span), true);

  for (const Key key : {UP, DOWN, LEFT, RIGHT}) {
    const std::vector<Vec2> face = place(KEY_FACE, key);
    canvas.polygon(face, held[key] ? FACE_HELD : FACE);
    canvas.polyline(face, held[key] ? UI::ACCENT : FACE_RIM, std::max(1.0, 0.006 * span), true);
    canvas.polyline(place(CHEVRON, key), held[key] ? SIGN_HELD : SIGN, std::max(1.3, 0.022 * span));
  }
  constexpr Vec2 HUB_SHAPE[] = {{0, -DIAMOND}, {DIAMOND, 0}, {0, DIAMOND}, {-DIAMOND, 0}};
  canvas.polygon(place(HUB_SHAPE, UP), HUB);
}

}  // namespace tess
