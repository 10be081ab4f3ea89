/*
 * Encodes an image as JPEG in memory, then hands the bytes to save_output.
 */
#include "kit/photo.hpp"

#include <SDL_image.h>

#include "kit/outputs.hpp"

namespace tess {

void save_photo(const std::string& path, const Image& image) {
  Image rgb = image.converted(Image::Format::RGB);
  // The surface borrows the pixels, so `rgb` has to outlive it.
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(rgb.bytes().data(), rgb.width(), rgb.height(), 24,
                                                            rgb.width() * 3, SDL_PIXELFORMAT_RGB24);
  // A fixed buffer: raw size plus some room, cut to the written length below.
  Bytes file(std::size_t(rgb.width()) * rgb.height() * 3 + 4096);
  SDL_RWops* out = SDL_RWFromMem(file.data(), int(file.size()));
  if (!surface || IMG_SaveJPG_RW(surface, out, 0, 93) != 0) give_up("cannot write " + path);
  file.resize(std::size_t(SDL_RWtell(out)));
  SDL_RWclose(out);
  SDL_FreeSurface(surface);
  save_output(path, file);
}

}  // namespace tess
