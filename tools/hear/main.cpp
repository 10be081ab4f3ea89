// Hears a sound for you: its levels, and what it looks like. For whoever makes sounds.

#include <cstdio>
#include <filesystem>

#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "hear.hpp"

namespace tess {

namespace {

constexpr const char* HELP = R"(hear levels FILE …                 peak, loudness, loop joint and more of each
hear notes HZ FILE                 power at the multiples of a note
hear picture OUT.png SECONDS FILE … spectrograms, six in a row
)";

int picture(const std::string& path, double seconds, const std::vector<Heard>& sounds) {
  constexpr int COLUMNS = 6, WIDTH = 240, HEIGHT = 160, GAP = 4;
  const int rows = (int(sounds.size()) + COLUMNS - 1) / COLUMNS;
  Image sheet(COLUMNS * (WIDTH + GAP), rows * (HEIGHT + GAP), Image::Format::RGB, hex_color("1e1e1e"));
  for (std::size_t i = 0; i < sounds.size(); ++i) {
    const Image one = spectrogram(sounds[i], seconds, WIDTH, HEIGHT);
    const int left = int(i) % COLUMNS * (WIDTH + GAP), top = int(i) / COLUMNS * (HEIGHT + GAP);
    for (int y = 0; y < HEIGHT; ++y)
      for (int x = 0; x < WIDTH; ++x) sheet.set_pixel(left + x, top + y, one.pixel(x, y));
    std::printf("%s%s", sounds[i].name.c_str(), int(i) % COLUMNS == COLUMNS - 1 ? "\n" : "  |  ");
  }
  std::puts("");
  return sheet.save_png(std::filesystem::absolute(path).string()) ? 0 : 1;
}

int run(const std::vector<std::string>& words) {
  const auto sounds = [&](std::size_t from) {
    std::vector<Heard> all;
    for (std::size_t i = from; i < words.size(); ++i) all.push_back(listen_to(words[i]));
    return all;
  };
  const std::string what = words.empty() ? "" : words[0];
  if (what == "levels" && words.size() > 1) return print_levels(sounds(1)), 0;
  if (what == "notes" && words.size() == 3) return print_notes(sounds(2)[0], std::stod(words[1])), 0;
  if (what == "picture" && words.size() > 3) return picture(words[1], std::stod(words[2]), sounds(3));
  std::fputs(HELP, stderr);
  return 1;
}

}  // namespace

}  // namespace tess

int main(int count, char** words) {
  return tess::run({words + 1, words + count});
}
