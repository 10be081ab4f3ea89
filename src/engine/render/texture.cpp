/*
 * Keeps pictures in memory until a shader needs them, then makes one card texture for each Use
 * asked for. bind() goes through name(), which calls upload() while the name is still 0; replace()
 * sets the names back to that state. load() and keep() share textures through one table, guarded
 * by a mutex and keyed by path and options. Pictures from files give up their pixels after an
 * upload and are read again for another Use.
 */
#include "engine/render/texture.hpp"

#include <epoxy/gl.h>

#include <map>
#include <mutex>

#include "engine/core/files.hpp"
#include "engine/core/log.hpp"
#include "engine/render/drawing/uploads.hpp"
#include "engine/render/gpu.hpp"

namespace tess {

namespace {

// How the card stores the pixels, and how they lie in memory.
struct Layout {
  GLint inside;
  GLenum channels, type;
};

// The use changes just the inner format, and just for RGB and RGBA bytes: the sRGB ones make the
// card turn colors into linear light on reading. Alpha stays linear there.
Layout layout(Image::Format format, Texture::Use use) {
  bool color = use == Texture::Use::COLOR;
  switch (format) {
    case Image::Format::GREY:
      return {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
    case Image::Format::RGB:
      return {color ? GL_SRGB8 : GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE};
    case Image::Format::RGBA:
      return {color ? GL_SRGB8_ALPHA8 : GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
    case Image::Format::FLOATS:
      break;
  }
  return {GL_RGBA32F, GL_RGBA, GL_FLOAT};
}

// Of half the size. The root of the mean square comes close to the mean of the light that colours
// stand for.
Image halved(const Image& image, Texture::Use use) {
  const int width = image.width(), height = image.height(), parts = image.pixel_bytes();
  // Alpha, the fourth part, is no color and gets the plain mean.
  const int colors = use == Texture::Use::COLOR ? std::min(parts, 3) : 0;
  Image half(std::max(1, width / 2), std::max(1, height / 2), image.format());
  const std::uint8_t* from = image.bytes().data();
  std::uint8_t* to = half.bytes().data();
  // Where a side is one pixel long the step is 0, so the same pixel counts twice instead of one
  // beyond the edge being read.
  const int right = width > 1 ? parts : 0, below = height > 1 ? width * parts : 0;
  for (int y = 0; y < half.height(); ++y) {
    for (int x = 0; x < half.width(); ++x) {
      for (int part = 0; part < parts; ++part) {
        const std::uint8_t* corner = from + (std::size_t(2 * y) * width + 2 * x) * parts + part;
        // Two parts of 0 and two of 255 give 180 as color, but 128 by the plain mean, whose added
        // 2 rounds to nearest. An odd last column or row is dropped: 5 pixels become 2.
        const int a = corner[0], b = corner[right], c = corner[below], d = corner[right + below];
        *to++ = std::uint8_t(part < colors ? std::lround(std::sqrt((a * a + b * b + c * c + d * d) / 4.0f))
                                           : (a + b + c + d + 2) / 4);
      }
    }
  }
  return half;
}

// Software drivers first build code for every kind of picture that they make mipmaps of, which
// takes them as long as several frames.
void make_mipmaps(const Image& image, Texture::Use use) {
  if (!Gpu::facts().software) return glGenerateMipmap(GL_TEXTURE_2D);
  const auto [inside, channels, type] = layout(image.format(), use);
  Image level = image;
  // Goes down to 1 by 1, as a mipmap filter needs the full chain: 5 by 2, 2 by 1, 1 by 1.
  for (int i = 1; level.width() > 1 || level.height() > 1; ++i) {
    level = halved(level, use);
    glTexImage2D(GL_TEXTURE_2D, i, inside, level.width(), level.height(), 0, channels, type,
                 level.bytes().data());
  }
}

void set_sampling(const Texture::Options& options, bool mipmaps, bool floats) {
  using Filter = Texture::Filter;
  // Float pictures are read pixel by pixel, whatever filter was asked for.
  bool smooth = options.filter != Filter::NEAREST && !floats;
  int wrap = options.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                  mipmaps  ? GL_LINEAR_MIPMAP_LINEAR
                  : smooth ? GL_LINEAR
                           : GL_NEAREST);
  if (options.filter == Filter::ANISOTROPIC && Gpu::facts().anisotropy > 1)
    glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                    float(std::min(Gpu::facts().anisotropy, 8.0)));
}

Image read_picture(const std::string& path) {
  return Image::read(path.starts_with('/') ? path : Files::data(path));
}

// Models are read by workers too, and name their textures.
std::mutex guard;
// Weak, so a texture goes with its last user. The entry stays behind and is filled again by the
// next load. The same path with other options is another texture.
std::map<std::pair<std::string, Texture::Options>, std::weak_ptr<const Texture>> known;

}  // namespace

Texture::Texture(Image image, const Options& options) : image_(std::move(image)), options_(options) {
  size_ = {image_.width(), image_.height()};
}

TextureRef Texture::make(Image image, const Options& options) {
  return std::make_shared<Texture>(std::move(image), options);
}

TextureRef Texture::load(const std::string& path, const Options& options) {
  // The lock ends with this call, so it is not held while the file is read.
  const auto known_one = [&] {
    const std::lock_guard lock(guard);
    return known[{path, options}].lock();
  };
  if (TextureRef texture = known_one()) return texture;
  Image image = read_picture(path);  // meanwhile others get theirs
  if (image.empty()) {
    Log::error_once(path, "cannot read the picture " + path);
    return nullptr;
  }
  auto texture = std::make_shared<Texture>(std::move(image), options);
  texture->path_ = path;
  texture->has_file_ = true;
  const std::lock_guard lock(guard);
  // Looked up again, because two threads may have read the same file. The first to get here wins
  // and the other's copy is dropped, so everybody shares one object.
  auto& shared = known[{path, options}];
  if (TextureRef other = shared.lock()) return other;  // another thread was faster
  shared = texture;
  return texture;
}

TextureRef Texture::load_pattern(const std::string& path) {
  return load(path, {.filter = Filter::ANISOTROPIC, .repeat = true});
}

TextureRef Texture::keep(Image image, const std::string& path, const Options& options) {
  std::lock_guard lock(guard);
  auto& shared = known[{path, options}];
  // A picture already known under this path and options wins over the one passed in, even if that
  // is empty.
  if (TextureRef texture = shared.lock()) return texture;
  if (image.empty()) return nullptr;
  auto texture = std::make_shared<Texture>(std::move(image), options);
  texture->path_ = path;
  shared = texture;
  return texture;
}

// Path and file mark must go too, or upload() would throw the new pixels away afterwards and read
// the old file for the next Use. The released names make the next bind upload again.
void Texture::replace(Image image) {
  image_ = std::move(image);
  size_ = {image_.width(), image_.height()};
  path_.clear();
  has_file_ = false;
  ++replaced_;
  for (GpuName& name : names_) name.release();
}

void Texture::put(int x, int y, const Image& part) {
  ++drawing::uploads;
  auto row = std::size_t(part.width()) * part.pixel_bytes();
  for (int i = 0; i < part.height(); ++i) {
    // In bytes: x 10, y 2 in an RGBA picture 100 wide is (2 * 100 + 10) * 4 = 840.
    std::size_t place = (std::size_t(y + i) * size_.width + x) * part.pixel_bytes();
    std::copy_n(part.bytes().begin() + std::ptrdiff_t(i * row), row,
                image_.bytes().begin() + std::ptrdiff_t(place));
  }
  // Uses not yet uploaded are skipped, as they will start from the changed image_.
  for (GpuName& name : names_) {
    if (name.get() == 0) continue;
    // PLAIN serves both names: channels and type do not depend on the use, and the inner format is
    // already fixed.
    auto [inside, channels, type] = layout(part.format(), Use::PLAIN);
    glBindTexture(GL_TEXTURE_2D, name.get());
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, part.width(), part.height(), channels, type, part.bytes().data());
  }
}

void Texture::bind(int unit, Use use) const {
  // Comes first because name() may upload, which binds to the active unit and would otherwise
  // disturb another one.
  glActiveTexture(GL_TEXTURE0 + unit);
  glBindTexture(GL_TEXTURE_2D, name(use));
}

unsigned Texture::name(Use use) const {
  GpuName& name = names_[int(use)];
  if (name.get() == 0) upload(use);
  return name.get();
}

void Texture::upload(Use use) const {
  // A picture from a file is not kept in memory twice: it is read again when needed.
  if (image_.empty() && has_file_) image_ = read_picture(path_);
  // The name stays 0, so a later bind tries again.
  if (image_.empty() || !Gpu::ready()) return;
  ++drawing::uploads;
  auto [inside, channels, type] = layout(image_.format(), use);
  glBindTexture(GL_TEXTURE_2D, names_[int(use)].make());
  glTexImage2D(GL_TEXTURE_2D, 0, inside, size_.width, size_.height, 0, channels, type, image_.bytes().data());
  names_[int(use)].holds(image_.bytes().size());
  // Only red is stored. Green and blue repeat it, so that shaders see grey and not red.
  if (image_.format() == Image::Format::GREY) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_G, GL_RED);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_B, GL_RED);
  }
  const bool floats = image_.format() == Image::Format::FLOATS;
  // Relies on the order of Filter: MIPMAPS and ANISOTROPIC both count. Floats must stay out, since
  // halved() computes with bytes.
  const bool mipmaps = options_.filter >= Filter::MIPMAPS && !floats;
  if (mipmaps) make_mipmaps(image_, use);
  set_sampling(options_, mipmaps, floats);
  if (has_file_) image_ = Image();
}

}  // namespace tess
