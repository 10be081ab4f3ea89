#include "kernels/grey_picture.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace tess::Kernels {

GreyPicture GreyPicture::halved() const {
  GreyPicture small{width / 2, height / 2, {}};
  small.grey.reserve(std::size_t(small.width) * small.height);
  for (int y = 0; y < small.height; ++y)
    for (int x = 0; x < small.width; ++x) {
      const int sum =
          at(2 * x, 2 * y) + at(2 * x + 1, 2 * y) + at(2 * x, 2 * y + 1) + at(2 * x + 1, 2 * y + 1);
      small.grey.push_back(std::uint8_t((sum + 2) / 4));
    }
  return small;
}

// Each new pixel leans to the neighbours on its side, which keeps slanted edges straight.
GreyPicture GreyPicture::doubled() const {
  GreyPicture large{2 * width, 2 * height, {}};
  large.grey.reserve(4 * grey.size());
  for (int y = 0; y < large.height; ++y) {
    const int row = y / 2, beside = std::clamp(row + (y % 2 ? 1 : -1), 0, height - 1);
    for (int x = 0; x < large.width; ++x) {
      const int column = x / 2, next = std::clamp(column + (x % 2 ? 1 : -1), 0, width - 1);
      const int sum = 9 * at(column, row) + 3 * at(next, row) + 3 * at(column, beside) + at(next, beside);
      large.grey.push_back(std::uint8_t((sum + 8) / 16));
    }
  }
  return large;
}

GreyPicture GreyPicture::black_and_white(int reach) const {
  constexpr int FAINT = 8;  // what is darker by less is no ink
  GreyPicture result{width, height, {}};
  result.grey.reserve(grey.size());
  std::vector<int> columns(std::size_t(width), 0);  // sums of the rows within reach
  const auto add_row = [&](int y, int sign) {
    if (y < 0 || y >= height) return;
    for (int x = 0; x < width; ++x) columns[std::size_t(x)] += sign * at(x, y);
  };
  const auto within = [=](int place, int end) {
    return std::min(place + reach + 1, end) - std::max(place - reach, 0);
  };
  for (int y = 0; y < reach; ++y) add_row(y, 1);
  for (int y = 0; y < height; ++y) {
    add_row(y + reach, 1);
    add_row(y - reach - 1, -1);
    int sum = 0;
    for (int x = 0; x < std::min(reach, width); ++x) sum += columns[std::size_t(x)];
    for (int x = 0; x < width; ++x) {
      if (x + reach < width) sum += columns[std::size_t(x + reach)];
      if (x > reach) sum -= columns[std::size_t(x - reach - 1)];
      const int pixels = within(x, width) * within(y, height);
      result.grey.push_back((at(x, y) + FAINT) * pixels < sum ? 0 : 255);
    }
  }
  return result;
}

// ---- Marks

namespace {

// Of a line across a mark: dark, light, dark, light, dark. The middle is three times as long.
bool are_rings(const std::array<int, 5>& runs) {
  const double module = (runs[0] + runs[1] + runs[2] + runs[3] + runs[4]) / 7.0, slack = 0.8 * module + 0.6;
  for (std::size_t i = 0; i < runs.size(); ++i)
    if (runs[i] == 0 || std::abs(runs[i] - (i == 2 ? 3 : 1) * module) > slack) return false;
  return true;
}

// From a place in a mark outwards: lengths of what is dark, light and dark there.
std::array<int, 3> half(const GreyPicture& picture, int x, int y, int dx, int dy, int longest) {
  std::array<int, 3> runs{};
  for (std::size_t i = 0; i < runs.size(); ++i)
    for (; runs[i] < longest && picture.has(x, y) && (picture.at(x, y) == 0) == (i != 1); x += dx, y += dy)
      ++runs[i];
  return runs;
}

// How far along the line the middle of the mark lies; nothing if it crosses none.
std::optional<int> middle(const GreyPicture& picture, int x, int y, int dx, int dy, int longest) {
  const std::array<int, 3> back = half(picture, x, y, -dx, -dy, longest),
                           ahead = half(picture, x + dx, y + dy, dx, dy, longest);
  if (!are_rings({back[2], back[1], back[0] + ahead[0], ahead[1], ahead[2]})) return {};
  return (ahead[0] + 1 - back[0]) / 2;
}

struct Mark {
  int x, y;
};

std::optional<Mark> mark_at(const GreyPicture& picture, int x, int y, int longest) {
  if (!middle(picture, x, y, 1, 0, longest)) return {};
  const std::optional<int> down = middle(picture, x, y, 0, 1, longest);
  if (!down) return {};
  y += *down;
  const std::optional<int> across = middle(picture, x, y, 1, 0, longest);
  if (!across) return {};
  x += *across;
  const bool round = middle(picture, x, y, 1, 1, longest) && middle(picture, x, y, 1, -1, longest);
  return round ? std::optional(Mark{x, y}) : std::nullopt;
}

}  // namespace

int corner_marks(const GreyPicture& picture, int most) {
  constexpr int STEP = 3;  // the middle of a mark is at least as many rows high
  std::vector<Mark> found;
  for (int y = STEP / 2; y < picture.height; y += STEP)
    for (int x = 0, end = 0; x < picture.width; x = end + 1) {
      for (end = x; end < picture.width && picture.at(end, y) == 0;) ++end;
      const int wide = end - x;
      if (wide == 0) continue;
      const std::optional<Mark> mark = mark_at(picture, x + wide / 2, y, 4 * wide);
      if (!mark || std::ranges::any_of(found, [&](const Mark& other) {
            return std::max(std::abs(other.x - mark->x), std::abs(other.y - mark->y)) <= wide / 2;
          }))
        continue;
      found.push_back(*mark);
      if (int(found.size()) > most) return int(found.size());
    }
  return int(found.size());
}

}  // namespace tess::Kernels
