#pragma once

// One large texture (an atlas) that holds every letter and small picture the interface
// shows, so that a whole screen is drawn in a few calls.

#include <array>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "engine/core/math.hpp"
#include "engine/render/texture.hpp"
#include "engine/ui/text/font.hpp"

namespace tess {

class Sheet {
 public:
  // Where a picture lies, in pixels of the sheet.
  struct Place {
    int x = 0, y = 0, width = 0, height = 0;
    int left = 0, top = 0;  // of a letter: as in GlyphPicture
  };

  struct Letter {
    std::shared_ptr<const Font> font;
    int face;
    std::uint32_t glyph;
    double size;     // pixels
    double shift;    // 0 … 1 pixels
    double outline;  // pixels
    bool light;      // light text on a dark ground needs a little more weight than dark text on a light one
  };

  static constexpr int MOST_PICTURE = 128;  // pixels; larger textures are drawn by themselves

  // The upper left corner of a themed box, in pixels; the others are its mirror images.
  struct BoxCorner {
    int side;
    double radius;
    Vec2 border;  // width of the left and the upper one
    Color fill, line;
  };

  static Sheet& shared();

  Place find(const Letter& letter);  // empty when the sheet is full
  Place find(const BoxCorner& corner);
  // A small picture, shrunk to the size it is shown in if that is less than its own; line
  // icons are drawn in that size.
  // Empty when it has to be drawn by itself.
  Place find(const TextureRef& texture, int width, int height);
  void bind(int unit) const { texture_->bind(unit); }
  Vec2 size() const { return {texture_->width(), texture_->height()}; }

  // Drawings hold places: they are good while this number stays.
  unsigned edition() const { return edition_; }
  bool full() const { return full_; }
  void clear();  // a new edition

 private:
  Sheet();
  struct Key {
    const void* owner;  // the font or the texture, which is kept alive meanwhile
    std::uint64_t what;
    std::uint32_t size, outline;
    bool operator==(const Key&) const = default;
  };
  struct Hash {
    std::size_t operator()(const Key& key) const;
  };
  struct Shelf {
    int y, height, used;
  };

  bool reserve(int width, int height, Place& place);
  bool grow();
  Place put(const Image& image);

  std::shared_ptr<Texture> texture_;
  std::vector<Shelf> shelves_;
  int below_ = 0;  // the first row under all shelves
  std::unordered_map<Key, Place, Hash> places_;
  std::vector<std::shared_ptr<const void>> owners_;
  unsigned edition_ = 1;
  bool full_ = false;
};

}  // namespace tess
