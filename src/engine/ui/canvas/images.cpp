/*
 * Draws line icons and gradients into images. For an icon, PathReader parses the path and feeds a
 * FreeType stroker, whose outline is rendered to coverage that becomes the image's alpha. The path
 * and style of each icon texture are remembered in icons(), so that redrawn_icon() can draw it
 * sharply at another size instead of scaling pixels.
 */
#include "engine/ui/canvas/images.hpp"

#include <ft2build.h>

#include <charconv>
#include <cmath>
#include <map>
#include <vector>

#include "engine/core/math.hpp"
#include "engine/ui/text/font_face.hpp"
#include FT_OUTLINE_H
#include FT_STROKER_H

namespace tess {

namespace {

// Walks path data and hands its lines and curves to FreeType's stroker.
class PathReader {
 public:
  PathReader(std::string_view data, FT_Stroker stroker, double scale)
      : data_(data), stroker_(stroker), scale_(scale) {}

  // A command letter stays in force until the next one, so bare numbers repeat it. After Z there
  // is nothing to repeat, and a number ends the reading. What was drawn before a mistake is kept.
  void read() {
    char command = 0;
    while (skip_spaces(), at_ < data_.size()) {
      if (std::isalpha(static_cast<unsigned char>(data_[at_])))
        command = data_[at_++];
      else if (command == 'M' || command == 'm')
        command = command == 'M' ? 'L' : 'l';  // further pairs after a move are lines
      else if (command == 'Z' || command == 'z')
        break;
      if (!step(command)) break;
    }
    finish();
  }

 private:
  // Reads the numbers that the command needs, then draws. Returns false on a missing number or
  // unknown command, before anything of this command reaches the stroker.
  bool step(char command) {
    const bool relative = std::islower(static_cast<unsigned char>(command));
    const Vec2 base = relative ? pen_ : Vec2(0.0);
    const char kind = char(std::toupper(static_cast<unsigned char>(command)));
    double n[7];
    const int count = kind == 'Z'                  ? 0
                      : kind == 'H' || kind == 'V' ? 1
                      : kind == 'S' || kind == 'Q' ? 4
                      : kind == 'C'                ? 6
                      : kind == 'A'                ? 7
                                                   : 2;
    for (int i = 0; i < count; ++i)
      if (!number(n[i], kind == 'A' && (i == 3 || i == 4))) return false;

    // Taken before drawing, since cubic() overwrites both. S and T mirror the last control point
    // only after a curve of their own kind; otherwise they start from the pen.
    const Vec2 before = pen_, last_control = control_;
    const bool after_cubic = last_ == 'C' || last_ == 'S', after_quadratic = last_ == 'Q' || last_ == 'T';
    last_ = kind;
    switch (kind) {
      case 'M':
        // A move only sets the pen. The stroker's subpath is opened by the first line or curve, so
        // a move with nothing after it leaves no dot.
        finish();
        pen_ = start_ = base + Vec2(n[0], n[1]);
        return true;
      case 'L':
        line(base + Vec2(n[0], n[1]));
        return true;
      case 'H':
        line({base.x + n[0], pen_.y});
        return true;
      case 'V':
        line({pen_.x, base.y + n[0]});
        return true;
      case 'C':
        cubic(base + Vec2(n[0], n[1]), base + Vec2(n[2], n[3]), base + Vec2(n[4], n[5]));
        return true;
      case 'S':
        // The mirrored point: with the pen at (10, 10) and the last control at (8, 6) it is (12,
        // 14).
        cubic(after_cubic ? before * 2.0 - last_control : before, base + Vec2(n[0], n[1]),
              base + Vec2(n[2], n[3]));
        return true;
      case 'Q':
        quadratic(base + Vec2(n[0], n[1]), base + Vec2(n[2], n[3]));
        return true;
      case 'T':
        quadratic(after_quadratic ? before * 2.0 - last_control : before, base + Vec2(n[0], n[1]));
        return true;
      case 'A':
        arc({std::abs(n[0]), std::abs(n[1])}, radians(n[2]), n[3] != 0, n[4] != 0, base + Vec2(n[5], n[6]));
        return true;
      case 'Z':
        // Closing is an ordinary line back to the start. The subpath remains an open one for the
        // stroker, and its round ends meet there.
        if (open_) line(start_);
        finish();
        // What follows without a move goes on from the start of the closed figure.
        pen_ = start_;
        return true;
      default:
        return false;
    }
  }

  void skip_spaces() {
    while (at_ < data_.size() && (data_[at_] == ' ' || data_[at_] == ',' || data_[at_] == '\n')) ++at_;
  }

  // The flags of an arc may stand together without a space: "a1 1 0 011 1".
  bool number(double& value, bool flag) {
    skip_spaces();
    // std::from_chars does not take a leading plus.
    if (at_ < data_.size() && data_[at_] == '+') ++at_;
    const char* begin = data_.data() + at_;
    const char* end =
        flag ? begin + std::min<std::size_t>(1, data_.size() - at_) : data_.data() + data_.size();
    const auto [after, problem] = std::from_chars(begin, end, value, std::chars_format::fixed);
    // The limit also keeps the later conversion to fixed point within range for ordinary scales.
    if (problem != std::errc{} || std::abs(value) > 10000) return false;
    at_ += std::size_t(after - begin);
    return true;
  }

  // FreeType counts in 64ths of a pixel: 2.5 at scale 2 is 5 pixels, thus 320.
  FT_Vector vector(const Vec2& point) const {
    return {std::lround(point.x * scale_ * 64), std::lround(point.y * scale_ * 64)};
  }

  void begin() {
    if (open_) return;
    // Must run before the pen moves, as the subpath starts where the pen is.
    FT_Vector at = vector(pen_);
    FT_Stroker_BeginSubPath(stroker_, &at, 1);
    open_ = true;
  }

  void finish() {
    if (open_) FT_Stroker_EndSubPath(stroker_);
    open_ = false;
  }

  void line(const Vec2& to) {
    begin();
    FT_Vector at = vector(to);
    FT_Stroker_LineTo(stroker_, &at);
    pen_ = to;
  }

  void cubic(const Vec2& a, const Vec2& b, const Vec2& to) {
    begin();
    FT_Vector first = vector(a), second = vector(b), at = vector(to);
    FT_Stroker_CubicTo(stroker_, &first, &second, &at);
    control_ = b;
    pen_ = to;
  }

  void quadratic(const Vec2& control, const Vec2& to) {
    // A quadratic curve is a cubic one whose controls lie two thirds of the way from each end to
    // its control: (0, 0), (3, 3), (6, 0) gives (2, 2) and (4, 2).
    cubic(lerp(pen_, control, 2.0 / 3), lerp(to, control, 2.0 / 3), to);
    // cubic() has stored its own second control, but a following T has to mirror the quadratic
    // one.
    control_ = control;
  }

  // Finds the centre of the ellipse from its two ends, then draws the arc as cubic curves of at
  // most a quarter turn.
  void arc(Vec2 radii, double turn, bool large, bool clockwise, const Vec2& to) {
    const Vec2 from = pen_;
    if (radii.x < 1e-6 || radii.y < 1e-6 || from == to) return line(to);
    // In the ellipse's own frame it is a unit circle through both ends.
    const Vec2 along{std::cos(turn), std::sin(turn)}, across{-along.y, along.x};
    auto inside = [&](const Vec2& point) { return Vec2(dot(point, along), dot(point, across)) / radii; };
    const Vec2 half = inside(to - from) * 0.5;
    const double reach = length(half);
    // Radii too small to span both ends grow until they just do: radii of 1 for ends 4 apart give
    // a reach of 2 and become 2. `inside` holds the radii by reference, so the calls below already
    // use the new ones.
    if (reach > 1) radii *= reach;
    const Vec2 a = inside(from), b = inside(to), middle = (a + b) * 0.5;
    // Rounding can bring this slightly below zero when the ends are a full diameter apart.
    const double rest = std::sqrt(std::max(0.0, 1 - dot(b - a, b - a) / 4));
    // Two unit circles pass through both ends, with centres on either side of the chord; the two
    // flags together choose one.
    const Vec2 aside = glm::normalize(Vec2(a.y - b.y, b.x - a.x)) * (large == clockwise ? -rest : rest);
    const Vec2 center = middle + aside;

    const double begin = std::atan2(a.y - center.y, a.x - center.x);
    double sweep = std::atan2(b.y - center.y, b.x - center.x) - begin;
    // atan2 gives the shorter or longer way round at random, so a full turn is added or taken off
    // until the sign fits the direction.
    if (clockwise && sweep < 0) sweep += TAU;
    if (!clockwise && sweep > 0) sweep -= TAU;
    // The small subtraction keeps an exact quarter turn from becoming two parts through rounding.
    const int parts = std::max(1, int(std::ceil(std::abs(sweep) / (PI / 2) - 1e-9)));
    // The usual length of the control arms for a circular arc; for a quarter turn about 0.552 of
    // the radius.
    const double step = sweep / parts, reach_out = 4.0 / 3 * std::tan(step / 4);
    auto outside = [&](const Vec2& point) {
      return along * (point.x * radii.x) + across * (point.y * radii.y);
    };
    for (int i = 0; i < parts; ++i) {
      const double start = begin + step * i, end = start + step;
      const Vec2 p{std::cos(start), std::sin(start)}, q{std::cos(end), std::sin(end)};
      // The last part ends at `to` itself, so that rounding cannot leave a gap before the next
      // command.
      cubic(outside(center + p + Vec2(-p.y, p.x) * reach_out),
            outside(center + q - Vec2(-q.y, q.x) * reach_out), i + 1 == parts ? to : outside(center + q));
    }
  }

  std::string_view data_;
  FT_Stroker stroker_;
  double scale_;
  std::size_t at_ = 0;
  Vec2 pen_{0, 0}, start_{0, 0}, control_{0, 0};
  char last_ = 0;
  bool open_ = false;
};

}  // namespace

namespace {

// The pointer is weak, so remembering an icon does not keep its texture alive.
struct Icon {
  std::weak_ptr<const Texture> texture;
  std::string path;
  IconStyle style;
};

std::map<const Texture*, Icon>& icons() {
  static std::map<const Texture*, Icon> known;
  return known;
}

Image draw_icon(std::string_view path, const IconStyle& style) {
  const int side = int(std::lround(style.grid * style.scale));
  // Each pixel has the icon's colour from the start and only alpha is filled in below. Any failure
  // therefore returns a transparent image of the right size.
  Image image(side, side, Image::Format::RGBA, style.color.with_alpha(0));
  FT_Stroker stroker = nullptr;
  if (FT_Stroker_New(font_library(), &stroker)) return image;
  // The stroker wants half the width in 64ths of a pixel, hence 32: 1.55 at scale 2 gives 99.
  FT_Stroker_Set(stroker, std::lround(style.stroke * style.scale * 32), FT_STROKER_LINECAP_ROUND,
                 FT_STROKER_LINEJOIN_ROUND, 0);
  PathReader(path, stroker, style.scale).read();

  FT_UInt points = 0, contours = 0;
  FT_Outline outline{};
  // The bound on points keeps them within the 16-bit counts and indices of an FT_Outline.
  if (!FT_Stroker_GetCounts(stroker, &points, &contours) && points > 0 && points < 30000 &&
      !FT_Outline_New(font_library(), points, int(contours), &outline)) {
    // FT_Outline_New sets the counts to the room allotted, while the export appends behind them,
    // so they have to start at zero.
    outline.n_points = 0;
    outline.n_contours = 0;
    FT_Stroker_Export(stroker, &outline);
    std::vector<std::uint8_t> coverage(std::size_t(side) * side);
    FT_Bitmap bitmap{};
    bitmap.rows = bitmap.width = unsigned(side);
    bitmap.pitch = -side;  // the path's y runs down
    bitmap.buffer = coverage.data();
    bitmap.num_grays = 256;
    bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Get_Bitmap(font_library(), &outline, &bitmap);
    for (std::size_t i = 0; i < coverage.size(); ++i) image.bytes()[4 * i + 3] = coverage[i];
    FT_Outline_Done(font_library(), &outline);
  }
  FT_Stroker_Done(stroker);
  return image;
}

}  // namespace

TextureRef line_icon(std::string_view path, const IconStyle& style) {
  // Drops icons whose textures are gone, so the map does not grow with dead entries.
  std::erase_if(icons(), [](const auto& entry) { return entry.second.texture.expired(); });
  TextureRef texture = Texture::make(draw_icon(path, style));
  icons()[texture.get()] = {texture, std::string(path), style};
  return texture;
}

bool is_line_icon(const TextureRef& texture) {
  const auto known = icons().find(texture.get());
  // An address may be used again by a later texture, so the address alone does not prove that this
  // is the icon.
  return known != icons().end() && known->second.texture.lock() == texture;
}

Image redrawn_icon(const TextureRef& icon, int side) {
  // Throws for a texture that is not a line icon; ask is_line_icon() first.
  const Icon& known = icons().at(icon.get());
  IconStyle style = known.style;
  // The stroke grows along with the grid: 30 pixels for a grid of 20 is a scale of 1.5.
  style.scale = side / style.grid;
  return draw_icon(known.path, style);
}

Image gradient(const std::vector<ColorStop>& stops, int width, int height) {
  Image image(width, height, Image::Format::RGBA);
  if (stops.empty()) return image;
  // Only moves forward, since `at` rises with x; this is why the stops must be in rising order.
  std::size_t next = 0;
  for (int x = 0; x < width; ++x) {
    const double at = width > 1 ? double(x) / (width - 1) : 0;
    while (next < stops.size() && stops[next].at < at) ++next;
    const ColorStop& before = stops[next > 0 ? next - 1 : 0];
    const ColorStop& after = stops[std::min(next, stops.size() - 1)];
    const double way = after.at - before.at;
    // Before the first stop and behind the last one both neighbours are the same stop, `way` is 0
    // and its colour is used flat.
    const Color color = way > 0 ? lerp(before.color, after.color, (at - before.at) / way) : after.color;
    for (int y = 0; y < height; ++y) image.set_pixel(x, y, color);
  }
  return image;
}

}  // namespace tess
