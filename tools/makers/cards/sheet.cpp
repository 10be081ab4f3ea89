/*
 * Composes one sheet from a list of models and PNG pictures, filling a grid row by row in the
 * order given. One Studio photographs the models in turn, while pictures are read from disk.
 * Either kind is blended into its cell by its alpha, so the background shows through, and the
 * finished sheet is saved as a PNG.
 */
#include <filesystem>

#include "cards/cards.hpp"
#include "kit/outputs.hpp"

namespace tess {

void make_sheet(const std::string& path, int columns, const std::vector<std::string>& models) {
  const int width = models.size() <= 6 ? 600 : 320, height = width * 3 / 4;
  // Rounds up: seven models in three columns give (7 + 2) / 3 = 3 rows.
  const int rows = (int(models.size()) + columns - 1) / columns;
  Image sheet(width * columns, height * rows, Image::Format::RGB, hex_color("2b3433"));
  Studio studio;
  for (std::size_t i = 0; i < models.size(); ++i) {
    Image card;
    if (models[i].ends_with(".png")) {
      card = Image::read(std::filesystem::absolute(models[i]).string());
    } else {
      const bool round = models[i].find("gun_system/") != std::string::npos;
      stand(studio, dressed_model(models[i]), scaled({1, 1, round ? 5 : 1}));
      card = studio.shoot({.width = width, .height = height});
    }
    // A picture larger than its cell loses its right and bottom; a smaller one leaves background
    // there.
    for (int y = 0; y < std::min(height, card.height()); ++y) {
      for (int x = 0; x < std::min(width, card.width()); ++x) {
        const int left = int(i) % columns * width + x, top = int(i) / columns * height + y;
        const Color seen = card.pixel(x, y);
        sheet.set_pixel(left, top, lerp(sheet.pixel(left, top), seen.with_alpha(1), seen.a));
      }
    }
  }
  save_output(path, sheet.png());
}

}  // namespace tess
