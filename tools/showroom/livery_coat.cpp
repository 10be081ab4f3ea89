/*
 * Paints a square tile by mixing up to four livery colours through the channels of a mask, then
 * lays dust and darkening from a second mask over it.
 */
#include "showroom/livery_coat.hpp"

#include "engine/core/files.hpp"

namespace tess {

namespace {

constexpr int SIZE = 512;

Image read(const std::string& file) {
  return Image::read(Files::data(std::string(LiveryCatalog::PATH) + file));
}

}  // namespace

Image livery_coat(const LiveryCatalog::Preset* livery) {
  static const Image service = read("masks/service.png");
  std::vector<Color> colors{hex_color("777d63")};
  Image mask(SIZE, SIZE, Image::Format::RGB);
  if (livery) {
    colors = livery->colors;
    if (livery->pattern != "solid") mask = read("patterns/" + livery->pattern + ".png");
  }
  if (service.empty() || mask.empty()) return {};
  // Missing colours become the main one, so a livery needs at least one.
  colors.resize(4, colors[0]);

  Image coat(SIZE, SIZE, Image::Format::RGB);
  for (int y = 0; y < SIZE; ++y) {
    for (int x = 0; x < SIZE; ++x) {
      const Color share = mask.pixel(x, y), age = service.pixel(x, y);
      // Later channels cover earlier ones: a share of (1, 0.5, 0) gives half colours[1] and half
      // colours[2].
      Color color = lerp(lerp(lerp(colors[0], colors[1], share.r), colors[2], share.g), colors[3], share.b);
      color = lerp(color, hex_color("a59a80"), 0.16 * age.g);
      coat.set_pixel(x, y, color.darkened(0.1 * (1 - age.b)));
    }
  }
  return coat;
}

}  // namespace tess
