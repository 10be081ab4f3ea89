// Hears a sound for you: its levels, and what it looks like. For whoever makes sounds.

#include <cstdio>
#include <filesystem>

#include "engine/audio/mixer.hpp"
#include "engine/core/files.hpp"
#include "engine/core/text.hpp"
#include "hear.hpp"
#include "sounds/wav_file.hpp"

namespace tess {

namespace {

constexpr const char* HELP = R"(hear levels FILE …                 peak, loudness, loop joint and more of each
hear notes HZ FILE                 power at the multiples of a note
hear picture OUT.png SECONDS FILE … spectrograms, six in a row
hear scene NAME OUT.wav            levels, far, pass, ride, duel or battle-en (-ru, -de, -ja)
)";

// Lays the spectrograms out in a grid, or draws a single one larger. The sheet bears no text, so
// the names are printed in the same order and with the same breaks between rows.
int picture(const std::string& path, double seconds, const std::vector<Heard>& sounds) {
  constexpr int COLUMNS = 6, GAP = 4;
  const bool alone = sounds.size() == 1;
  const int width = alone ? 1400 : 240, height = alone ? 500 : 160;
  // Rounds up: 7 sounds give (7 + 5) / 6 = 2 rows.
  const int rows = (int(sounds.size()) + COLUMNS - 1) / COLUMNS;
  Image sheet((alone ? 1 : COLUMNS) * (width + GAP), rows * (height + GAP), Image::Format::RGB,
              hex_color("1e1e1e"));
  for (std::size_t i = 0; i < sounds.size(); ++i) {
    const Image one = spectrogram(sounds[i], seconds, width, height);
    // The sound at index 7 stands in column 1 of row 1, so its corner is at 244, 164.
    const int left = int(i) % COLUMNS * (width + GAP), top = int(i) / COLUMNS * (height + GAP);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) sheet.set_pixel(left + x, top + y, one.pixel(x, y));
    std::printf("%s%s", sounds[i].name.c_str(), int(i) % COLUMNS == COLUMNS - 1 ? "\n" : "  |  ");
  }
  std::puts("");
  return sheet.save_png(std::filesystem::absolute(path).string()) ? 0 : 1;
}

int scene(const std::string& name, const std::string& path) {
  const std::vector<float> both = play_scene(name);
  if (both.empty()) return std::fprintf(stderr, "there is no scene %s\n", name.c_str()), 1;
  print_heard(name.c_str(), both);
  const std::vector<double> samples(both.begin(), both.end());
  // The samples stay in turn left and right, which is why the file is written with 2 channels.
  const auto error =
      Files::write(std::filesystem::absolute(path).string(), wav_file(samples, Mixer::RATE, false, 2));
  return error == FileError::NONE ? 0 : 1;
}

// Counts the words before it reads any of them, and shows the help when none of the forms fits.
// The result becomes the exit code of the program.
int run(const std::vector<std::string>& words) {
  // Files are loaded only once a form has matched, and listen_to ends the program at the first
  // that is no sound.
  const auto sounds = [&](std::size_t from) {
    std::vector<Heard> all;
    for (std::size_t i = from; i < words.size(); ++i) all.push_back(listen_to(words[i]));
    return all;
  };
  const std::string what = words.empty() ? "" : words[0];
  if (what == "levels" && words.size() > 1) return print_levels(sounds(1)), 0;
  if (what == "notes" && words.size() == 3) return print_notes(sounds(2)[0], std::stod(words[1])), 0;
  // More than 3 words means at least one file, so the sheet has at least one row.
  if (what == "picture" && words.size() > 3) return picture(words[1], std::stod(words[2]), sounds(3));
  if (what == "scene" && words.size() == 3) return scene(words[1], words[2]);
  std::fputs(HELP, stderr);
  return 1;
}

}  // namespace

}  // namespace tess

int main(int count, char** words) {
  // Leaves out the first word, which is the name of the program.
  return tess::run({words + 1, words + count});
}
