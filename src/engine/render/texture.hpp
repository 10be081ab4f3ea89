#pragma once

// Pictures on the graphics card: loaded ones, and targets that are drawn into.

#include <compare>
#include <memory>
#include <string>

#include "engine/render/gpu_types.hpp"
#include "engine/render/image.hpp"

namespace tess {

class Texture;
using TextureRef = std::shared_ptr<const Texture>;  // shared, compared by identity

// Made and held without a context too; it travels to the card when first drawn.
class Texture {
 public:
  enum class Filter : std::uint8_t { NEAREST, LINEAR, MIPMAPS, ANISOTROPIC };
  struct Options {
    Filter filter = Filter::LINEAR;
    bool repeat = false;
    auto operator<=>(const Options&) const = default;
  };
  // How the shader wants the parts: PLAIN as stored, COLOR turned into linear light.
  enum class Use : std::uint8_t { PLAIN, COLOR };

  Texture(Image image, const Options& options);
  static TextureRef make(Image image, const Options& options);
  static TextureRef make(Image image) { return make(std::move(image), Options{}); }
  // A picture of the game's data, or a file by its absolute path. Users of the same one share it.
  // Null, and one line in the log, when it cannot be read.
  static TextureRef load(const std::string& path, const Options& options);
  // One that repeats over a surface and stays sharp when it is seen at a slant.
  static TextureRef load_pattern(const std::string& path);
  // Makes a picture known under a path that it has no file for, as long as somebody uses it.
  static TextureRef keep(Image image, const std::string& path, const Options& options);

  int width() const { return size_.width; }
  int height() const { return size_.height; }
  const std::string& path() const { return path_; }  // empty when it was made in code
  const Options& options() const { return options_; }
  void replace(Image image);                     // of any size
  void put(int x, int y, const Image& part);     // same format, inside; only these pixels travel to the card
  const Image& image() const { return image_; }  // empty for one from a file or a target
  unsigned replaced() const { return replaced_; }  // how often

  void bind(int unit, Use use = Use::PLAIN) const;

 private:
  friend class Target;
  unsigned name(Use use) const;
  void upload(Use use) const;

  mutable Image image_;  // until it has been uploaded
  ImageSize size_;
  Options options_;
  std::string path_;
  bool has_file_ = false;
  unsigned replaced_ = 0;
  mutable GpuName names_[2] = {GpuName(GpuName::Kind::TEXTURE), GpuName(GpuName::Kind::TEXTURE)};
};

// A picture to draw into. Its first row is the top one, like any other texture's.
class Target {
 public:
  struct Options {
    bool depth = false;
    bool floats = false;  // 16-bit floats a part, for light beyond 1
    int samples = 1;
  };

  Target(int width, int height, const Options& options);
  Target(int width, int height) : Target(width, height, Options{}) {}

  int width() const { return texture_->width(); }
  int height() const { return texture_->height(); }
  int samples() const { return options_.samples; }
  void resize(int width, int height);  // what was drawn is lost
  void begin();                        // what follows is drawn into it, over all of it
  const TextureRef& texture();         // what was drawn so far; the same object for good
  Image read();                        // empty without a context

 private:
  void build();
  void resolve();

  Options options_;
  std::shared_ptr<Texture> shared_;
  TextureRef texture_;
  GpuName frame_{GpuName::Kind::FRAME}, samples_frame_{GpuName::Kind::FRAME};
  GpuName samples_{GpuName::Kind::RENDER_BUFFER}, depth_{GpuName::Kind::RENDER_BUFFER};
  bool drawn_ = false;
};

Image read_window(int width, int height);  // what has been drawn into the window and not yet shown

}  // namespace tess
