/*
 * Packs letters, box corners and small pictures into one texture, so that they can be drawn
 * together. Each find() builds a key, returns the known place or makes the image and has put()
 * store it on a shelf, a row of entries of similar height. Pixels are stored multiplied by their
 * alpha. When no room is left a place of width 0 comes back and full_ is set; space returns only
 * through clear(), which invalidates every earlier place and raises the edition.
 */
#include "engine/ui/canvas/sheet.hpp"

#include <algorithm>
#include <cmath>

#include "engine/render/gpu.hpp"
#include "engine/ui/canvas/images.hpp"

namespace tess {

namespace {

constexpr int WIDTH = 2048, FIRST_HEIGHT = 512, MOST_HEIGHT = 4096;
constexpr int GAP = 2;  // empty pixels around pictures: a stretched letter takes some of them along

// Colours are mixed as stored, not as light: without help light letters on a
// dark ground would come out thin and dark ones heavy.
std::array<std::uint8_t, 256> weights(double strength) {
  std::array<std::uint8_t, 256> table{};
  for (int i = 0; i < 256; ++i) {
    const double share = i / 255.0;
    // Bends the middle and leaves both ends alone: coverage 128 becomes 157 for light letters and
    // 122 for dark ones.
    table[i] = std::uint8_t(std::lround(255 * (share + strength * share * (1 - share))));
  }
  return table;
}

Image white_coverage(const GlyphPicture& picture, bool light) {
  static const std::array<std::uint8_t, 256> LIGHT = weights(0.45), DARK = weights(-0.1);
  const std::array<std::uint8_t, 256>& table = light ? LIGHT : DARK;
  Image image(picture.width, picture.height, Image::Format::RGBA);
  std::span<std::uint8_t> bytes = image.bytes();
  // All four channels get the coverage, which is white multiplied by alpha; the letter's colour
  // comes from the corners of its quad.
  for (std::size_t i = 0; i < picture.coverage.size(); ++i)
    std::fill_n(bytes.begin() + std::ptrdiff_t(4 * i), 4, table[picture.coverage[i]]);
  return image;
}

Image multiplied(const Image& source) {
  Image image = source.converted(Image::Format::RGBA);
  std::span<std::uint8_t> bytes = image.bytes();
  for (std::size_t i = 0; i < bytes.size(); i += 4)
    for (std::size_t part = 0; part < 3; ++part)
      bytes[i + part] = std::uint8_t((bytes[i + part] * bytes[i + 3] + 127) / 255);
  return image;
}

constexpr int SAMPLES = 8;  // along each side of a pixel

// Renders the top left corner of a bordered box by testing 64 points in each pixel and counting
// those in the fill and those in the border.
Image drawn(const Sheet::BoxCorner& corner) {
  const double radius = corner.radius;
  // A radius of 8 with a border of 2 leaves 6 inside. A border wider than the radius leaves 0, a
  // square inner corner.
  const Vec2 inner = glm::max(Vec2(radius) - corner.border, Vec2(0.0));  // radii of the border's inside
  const auto inside = [](const Vec2& point, const Vec2& edge, const Vec2& radii) {
    if (point.x < edge.x || point.y < edge.y) return false;
    const Vec2 center = edge + radii;
    // Past the curve on either axis the point is inside. This also catches radii of 0, so the
    // division below does not meet them.
    if (point.x >= center.x || point.y >= center.y) return true;
    const Vec2 away = (point - center) / radii;
    return dot(away, away) <= 1;
  };
  Image image(corner.side, corner.side, Image::Format::RGBA);
  for (int y = 0; y < corner.side; ++y)
    for (int x = 0; x < corner.side; ++x) {
      int filled = 0, lined = 0;
      for (int sample = 0; sample < SAMPLES * SAMPLES; ++sample) {
        const Vec2 point{x + (sample % SAMPLES + 0.5) / SAMPLES, y + (sample / SAMPLES + 0.5) / SAMPLES};
        if (!inside(point, {0, 0}, Vec2(radius))) continue;
        inside(point, corner.border, inner) ? ++filled : ++lined;
      }
      const double fill = filled * corner.fill.a / (SAMPLES * SAMPLES),
                   line = lined * corner.line.a / (SAMPLES * SAMPLES);
      const Color sum{corner.fill.r * fill + corner.line.r * line,
                      corner.fill.g * fill + corner.line.g * line,
                      corner.fill.b * fill + corner.line.b * line, fill + line};
      image.set_pixel(x, y, sum);  // multiplied by its alpha, as all in the sheet
    }
  return image;
}

// The mean of the pixels that each new one covers.
Image shrunk(const Image& source, int width, int height) {
  // Meant for making pictures smaller; the source must be RGBA and already multiplied by alpha, or
  // transparent pixels would bleed their colour into the mean.
  if (width == source.width() && height == source.height()) return source;
  Image image(width, height, Image::Format::RGBA);
  const double across = double(source.width()) / width, down = double(source.height()) / height;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      std::array<double, 4> sum{};
      // The stretch of the source under this pixel: going from 5 to 2 wide, the first covers 0 to
      // 2.5, two whole pixels and half of the third.
      const double left = x * across, right = left + across, top = y * down, bottom = top + down;
      // The tiny subtraction keeps a rounding error from reaching one pixel too far.
      for (int v = int(top); v < std::min(source.height(), int(std::ceil(bottom - 1e-9))); ++v)
        for (int u = int(left); u < std::min(source.width(), int(std::ceil(right - 1e-9))); ++u) {
          const double share = (std::min(right, u + 1.0) - std::max(left, double(u))) *
                               (std::min(bottom, v + 1.0) - std::max(top, double(v)));
          for (std::size_t part = 0; part < 4; ++part)
            sum[part] += share * source.bytes()[4 * (std::size_t(v) * source.width() + u) + part];
        }
      for (std::size_t part = 0; part < 4; ++part)
        image.bytes()[4 * (std::size_t(y) * width + x) + part] =
            std::uint8_t(sum[part] / (across * down) + 0.5);
    }
  return image;
}

}  // namespace

Sheet& Sheet::shared() {
  static Sheet sheet;
  return sheet;
}

Sheet::Sheet() : texture_(std::make_shared<Texture>(Image(), Texture::Options{})) {
  clear();
}

void Sheet::clear() {
  texture_->replace(Image(WIDTH, FIRST_HEIGHT, Image::Format::RGBA));
  shelves_.clear();
  places_.clear();
  owners_.clear();
  // The first shelf starts below a gap, as each entry brings empty pixels only to its right and
  // below.
  below_ = GAP;
  full_ = false;
  ++edition_;
}

Sheet::Place Sheet::find(const Letter& letter) {
  // Sizes are compared in 64ths, so tiny differences in a double do not make a second copy.
  const auto size = std::uint32_t(std::lround(letter.size * 64)),
             outline = std::uint32_t(std::lround(letter.outline * 64));
  const auto shift = std::uint64_t(std::lround(letter.shift * 64));
  // Glyph, face, shift and lightness share one number: the glyph has the low 32 bits, the others
  // start at bits 32, 48 and 60. A shift of 0.25 is stored as 16.
  const Key key{
      letter.font.get(),
      letter.glyph | std::uint64_t(letter.face) << 32 | shift << 48 | std::uint64_t(letter.light) << 60, size,
      outline};
  if (auto known = places_.find(key); known != places_.end()) return known->second;

  const GlyphPicture picture =
      letter.font->picture(letter.face, letter.glyph, letter.size, letter.shift, letter.outline);
  // A letter without ink is remembered with width 0, so its picture is not asked for again.
  Place place;
  if (picture.width > 0 && picture.height > 0) {
    place = put(white_coverage(picture, letter.light));
    // Lack of room is not remembered; the same letter can succeed after clear().
    if (place.width == 0) return place;
    place.left = picture.left;
    place.top = picture.top;
  }
  // Keys hold the bare address of the font. Keeping the font alive prevents another from getting
  // the same address and being given its letters.
  if (std::find(owners_.begin(), owners_.end(), letter.font) == owners_.end()) owners_.push_back(letter.font);
  places_.emplace(key, place);
  return place;
}

Sheet::Place Sheet::find(const BoxCorner& corner) {
  const auto bits = [](const Color& color) {
    const auto part = [](double value) { return std::uint64_t(std::lround(clamp(value, 0, 1) * 255)); };
    return part(color.r) << 24 | part(color.g) << 16 | part(color.b) << 8 | part(color.a);
  };
  // The null owner keeps corners apart from letters and pictures. Both colours fit into one
  // number, with 8 bits a channel.
  const Key key{nullptr, bits(corner.fill) << 32 | bits(corner.line),
                std::uint32_t(std::lround(corner.radius * 64)),
                std::uint32_t(corner.side << 16 | int(corner.border.x) << 8 | int(corner.border.y))};
  if (auto known = places_.find(key); known != places_.end()) return known->second;
  const Place place = put(drawn(corner));
  if (place.width > 0) places_.emplace(key, place);
  return place;
}

Sheet::Place Sheet::find(const TextureRef& texture, int width, int height) {
  const Image& image = texture->image();
  if (image.empty() || image.width() > MOST_PICTURE || image.height() > MOST_PICTURE) return {};
  // Repeating would run into the neighbours in the sheet, and one texture cannot filter each
  // picture its own way.
  if (texture->options().repeat || texture->options().filter == Texture::Filter::NEAREST) return {};
  const bool icon = width == height && is_line_icon(texture);
  // Ordinary pictures are stored at no more than their own size, while icons may exceed it because
  // they are drawn anew from their path.
  width = std::clamp(width, 1, icon ? MOST_PICTURE : image.width());
  height = std::clamp(height, 1, icon ? MOST_PICTURE : image.height());
  // replaced() is part of the key, so when its value changes the picture gets a new place; the old
  // one stays occupied until clear().
  const Key key{texture.get(), texture->replaced(), std::uint32_t(width), std::uint32_t(height)};
  if (auto known = places_.find(key); known != places_.end()) return known->second;
  const Place place =
      put(icon ? multiplied(redrawn_icon(texture, width)) : shrunk(multiplied(image), width, height));
  if (place.width == 0) return place;
  owners_.push_back(texture);
  return places_.emplace(key, place).first->second;
}

Sheet::Place Sheet::put(const Image& image) {
  Place place{0, 0, image.width(), image.height()};
  // Room is reserved with the gap, but the place keeps the image's own width and height.
  if (!reserve(place.width + GAP, place.height + GAP, place)) {
    full_ = true;
    return {};
  }
  texture_->put(place.x, place.y, image);
  return place;
}

// The lowest shelf that wastes little of its height, else a new one.
bool Sheet::reserve(int width, int height, Place& place) {
  Shelf* best = nullptr;
  // For a height of 20 shelves from 20 to 28 will do, and the lowest of them wins. Taller ones are
  // left for taller entries.
  for (Shelf& shelf : shelves_)
    if (shelf.height >= height && shelf.height <= height + height / 3 + 2 && WIDTH - shelf.used >= width &&
        (!best || shelf.height < best->height))
      best = &shelf;
  if (!best) {
    // May double the height several times before the new shelf fits.
    while (below_ + height > texture_->height())
      if (!grow()) return false;
    shelves_.push_back({below_, height, GAP});
    below_ += height;
    best = &shelves_.back();
  }
  place.x = best->used;
  place.y = best->y;
  best->used += width;
  return true;
}

bool Sheet::grow() {
  const int height = texture_->height() * 2;
  // Before the graphics card is ready its limit is unknown and only the sheet's own applies.
  const int most = Gpu::ready() ? std::min(MOST_HEIGHT, Gpu::facts().largest_texture) : MOST_HEIGHT;
  if (height > most) return false;
  Image larger(WIDTH, height, Image::Format::RGBA);
  // The width stays the same, so the old rows are simply the beginning of the new image and the
  // known places keep their positions.
  std::copy(texture_->image().bytes().begin(), texture_->image().bytes().end(), larger.bytes().begin());
  texture_->replace(std::move(larger));
  return true;
}

std::size_t Sheet::Hash::operator()(const Key& key) const {
  // Mixes each field of the key in, with a multiplication after each step, so that keys differing
  // only in glyph or size still spread over the buckets.
  std::uint64_t mixed = reinterpret_cast<std::uintptr_t>(key.owner) * 0x9E3779B97F4A7C15ULL;
  mixed = (mixed ^ key.what) * 0xBF58476D1CE4E5B9ULL;
  mixed = (mixed ^ (mixed >> 29) ^ (std::uint64_t(key.size) << 32 | key.outline)) * 0x94D049BB133111EBULL;
  return std::size_t(mixed ^ (mixed >> 32));
}

}  // namespace tess
