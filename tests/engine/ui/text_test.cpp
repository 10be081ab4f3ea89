/*
 * Checks text from shaping to drawn pixels: shape() turns a string into clusters, TextLayout
 * breaks these into lines for a given format, and labels draw them from a shared sheet of letters.
 * The wrapping tests compare lines as plain strings, while the drawing tests compare pictures and
 * skip where the stage has none to give. Others cover how long shaped texts are kept, how a log
 * follows its end and where a caret may stand.
 */
#include <gtest/gtest.h>

#include "engine/core/text.hpp"
#include "engine/ui/canvas/sheet.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/text_log.hpp"
#include "engine/ui/stage.hpp"

namespace tess {
namespace {

// Lines hold positions that byte() turns into offsets for substr, as one letter may take several
// bytes. The ellipsis of a cut line is not part of the text and is added here.
std::vector<std::string> lines_of(const TextLayout& layout) {
  std::vector<std::string> lines;
  const auto& text = *layout.text();
  for (const auto& line : layout.lines())
    lines.push_back(text.text.substr(text.byte(line.first), text.byte(line.end) - text.byte(line.first)) +
                    (line.cut ? "…" : ""));
  return lines;
}

std::vector<std::string> wrapped(std::string_view text, const TextFormat& format) {
  return lines_of(TextLayout(shape(Font::platform(), text), format));
}

using Lines = std::vector<std::string>;

TEST(Text, BreaksWherePeopleWould) {
  // Ten ideographs of size 20 fill the 200 exactly, so a full line of ten must still count as
  // fitting.
  const TextFormat narrow{.size = 20, .width = 200, .wrap = Wrap::WORDS_FIRST};
  EXPECT_EQ(wrapped("装甲厚度为八十毫米，倾角六十度。", narrow),
            (Lines{"装甲厚度为八十毫米，", "倾角六十度。"}));
  // A closing mark never begins a line, an opening one never ends it.
  EXPECT_EQ(wrapped("一二三四五六七八九十。", narrow), (Lines{"一二三四五六七八九", "十。"}));
  EXPECT_EQ(wrapped("一二三四五六七八九《铁壁》", narrow), (Lines{"一二三四五六七八九", "《铁壁》"}));
  EXPECT_EQ(wrapped("Привет мир 戦車の装甲", narrow), (Lines{"Привет мир", "戦車の装甲"}));
  // Seven letters may be split to fill the line, while the five in the case before moved down
  // whole.
  EXPECT_EQ(wrapped("Привет мир 戦車の装甲板厚", narrow), (Lines{"Привет мир 戦車の", "装甲板厚"}));
  EXPECT_EQ(wrapped("一二三四五六七 0.78 m³", narrow), (Lines{"一二三四五六七", "0.78 m³"}));
  // Both spaces at the break vanish from the two lines.
  EXPECT_EQ(wrapped("乘员舱 四人  机枪弹 960", narrow), (Lines{"乘员舱 四人", "机枪弹 960"}));
  EXPECT_EQ(wrapped("座位外廓 0.47 × 0.81 × 1.3 m", narrow), (Lines{"座位外廓", "0.47 × 0.81 × 1.3 m"}));
  EXPECT_EQ(wrapped("车体前部装甲 厚甲板8 · 估重", narrow), (Lines{"车体前部装甲", "厚甲板8 · 估重"}));
  // Each line feed ends a line, so a final one leaves an empty line after it.
  EXPECT_EQ(wrapped("a\n\nb\n", narrow), (Lines{"a", "", "b", ""}));
  EXPECT_EQ(wrapped("", narrow), (Lines{""}));
  EXPECT_EQ(wrapped("装甲", {.size = 20, .width = -8, .wrap = Wrap::WORDS_FIRST}), (Lines{"装", "甲"}))
      << "margins can be wider than their control";

  const auto broken = wrapped("ab Donaudampfschifffahrtsgesellschaft", narrow);
  ASSERT_EQ(broken.size(), 3u);
  EXPECT_EQ(broken[0], "ab");
  // Where the word splits depends on the platform's font, so just the joined halves are compared.
  EXPECT_EQ(broken[1] + broken[2], "Donaudampfschifffahrtsgesellschaft");
  auto words = narrow;
  // Now a word too long for the width stays whole and runs over it.
  words.wrap = Wrap::WORDS;
  EXPECT_EQ(wrapped("ab Donaudampfschifffahrtsgesellschaft", words),
            (Lines{"ab", "Donaudampfschifffahrtsgesellschaft"}));
}

TEST(Text, FitsItsOwnMeasure) {
  for (const char* text : {"Привет, мир", "装甲 12.5 mm", "戦車 ★", "AVAVA·To"})
    for (double size : {8.0, 13.0, 17.3, 120.0}) {
      const TextLayout free(shape(Font::platform(), text), {.size = size});
      // The measured width is given back as the limit. If rounding made the line the least bit
      // wider than its own measure, it would wrap or be cut.
      const TextLayout tight(
          shape(Font::platform(), text),
          {.size = size, .width = free.size().x, .wrap = Wrap::WORDS_FIRST, .ellipsis = true});
      EXPECT_EQ(tight.lines().size(), 1u) << text << size;
      EXPECT_FALSE(tight.cut()) << text << size;
    }
}

// The ink of each drawn line against the width that was measured.
TEST(Text, DrawsWhatItMeasured) {
  Stage stage;
  const std::string text = "混合文本 Привет 戦車と Donaudampfschifffahrtsgesellschaft 再来";
  auto& label = stage.add<Label>("text", text);
  label.set_wrap(Wrap::WORDS_FIRST, 2);
  label.set_ellipsis(true);
  label.place({}, {20, 20, 220, 20});
  stage.frames(2);
  const auto image = stage.picture();
  if (image.empty()) GTEST_SKIP() << "nothing to draw with";

  // Repeats the label's format by hand: 220 - 20 = 200 wide, at the standard size of 16. The
  // label's size and ink can then be held against it.
  const TextLayout layout(
      shape(Font::platform(), text),
      {.size = 16, .width = 200, .wrap = Wrap::WORDS_FIRST, .most_lines = 2, .ellipsis = true});
  ASSERT_EQ(layout.lines().size(), 2u);
  EXPECT_TRUE(layout.lines()[1].cut);
  EXPECT_EQ(label.size(), Vec2(200, layout.size().y));
  const double pitch = layout.size().y / 2;
  for (int row = 0; row < 2; ++row) {
    // Starts inside out, so a row without ink keeps left at 400 and fails. The scan runs to 400,
    // far beyond the label's edge at 220, to catch ink that spills over.
    int left = 400, right = 0;
    for (int y = int(20 + row * pitch); y < int(20 + (row + 1) * pitch); ++y)
      for (int x = 0; x < 400; ++x)
        if (image.pixel(x, y).g > 0.2) left = std::min(left, x), right = std::max(right, x + 1);
    const double width = layout.lines()[row].width;
    EXPECT_LE(width, 200);
    EXPECT_NEAR(left, 20, 3);
    EXPECT_LE(right, 20 + width + 1);
    EXPECT_GE(right, 20 + width - 4);  // the last letter's own margin
  }
}

// More letters than there is room for on the card: those in use are drawn right all the same.
TEST(Text, OutlivesAFullSheet) {
  Stage stage;
  stage.add<Label>("still", "装甲厚度 12.5 mm");
  auto& passing = stage.add<Label>("passing");
  passing.place({}, {0, 100, 1200, 700});
  passing.set_wrap(Wrap::WORDS_FIRST);
  stage.frames();
  const auto before = stage.picture();
  if (before.empty()) GTEST_SKIP() << "nothing to draw with";
  const unsigned edition = Sheet::shared().edition();
  // Each turn brings 40 new letters, large ones to fill the sheet soon, until its edition changes.
  // The upper bound ends the loop after 423 turns at most.
  for (char32_t next = 0x4E00; Sheet::shared().edition() == edition && next < 0x9000; next += 40) {
    std::string text;
    for (char32_t i = 0; i < 40; ++i) Text::append(text, next + i);
    passing.set(Look::FONT_SIZE, 110);
    passing.set_text(text);
    stage.frames();
  }
  // Without a new edition the equal pictures below would prove nothing.
  EXPECT_GT(Sheet::shared().edition(), edition);
  passing.set_text("");
  stage.frames();
  EXPECT_EQ(stage.picture(), before);
}

// Strangers write long lines: those that nobody shows any more don't stay in memory.
TEST(Text, ForgetsLongTextsSoon) {
  const std::string line(180, 'W');
  const std::shared_ptr<const ShapedText> shown = shape(Font::platform(), "1" + line);
  const std::weak_ptr<const ShapedText> gone = shape(Font::platform(), "2" + line);
  // The space keeps these texts apart from the two above, even for 1 and 2.
  for (int i = 0; i < 2000; ++i) shape(Font::platform(), std::to_string(i) + " " + line);
  EXPECT_TRUE(gone.expired());
  // Compares pointers: a text that is still held is handed out again, not shaped a second time.
  EXPECT_EQ(shape(Font::platform(), "1" + line), shown);
}

TEST(Text, ALogStaysAtItsEndUnlessThePlayerLeavesIt) {
  // Makes at_end callable from the test.
  struct Log : TextLog {
    using TextLog::at_end;
  };
  Stage stage(1280, 720, Window::Kind::HEADLESS);
  Log& log = stage.add<Log>("log");
  const auto high = [&](double height) {
    log.place({}, {0, 0, 400, height});
    stage.frames();
  };
  const auto write = [&] {
    for (int i = 0; i < 10; ++i) log.add_line({{"line", {}}});
  };
  high(100);
  write();
  // The log gets lower after it was filled, and must still show its end.
  high(70);
  EXPECT_TRUE(log.at_end());
  // One step up leaves the end, and new lines must not pull the view back; the long way down takes
  // it up again.
  stage.wheel({200, 30}, 1);
  write();
  EXPECT_FALSE(log.at_end());
  stage.wheel({200, 30}, -100);
  write();
  EXPECT_TRUE(log.at_end());
}

TEST(Text, CaretStepsOverWholeCharacters) {
  // An accent of its own, and a letter that no font has.
  const auto text = shape(Font::platform(), "e\u0301装👍x");
  ASSERT_EQ(text->clusters.size(), 4u);
  const TextLayout layout(text, {.size = 20});
  // Four clusters have five caret places, the one behind the last included.
  for (std::size_t i = 0; i <= 4; ++i) EXPECT_EQ(layout.nearest(layout.caret(i) + Vec2(0.1, 5)), i);
  // Byte 1 begins the accent, which belongs to the same cluster as the e before it.
  EXPECT_EQ(text->cluster_at(1), 0u);
  EXPECT_EQ(text->cluster_at(text->text.size()), 4u);
}

}  // namespace
}  // namespace tess
