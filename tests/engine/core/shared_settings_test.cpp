/*
 * Tests settings that several running games share in one file. A save compares the content with
 * what this object last loaded or saved, and carries only the differences into the file as it is
 * now. So each game keeps its own changes without undoing those of the other with old values.
 * Where the file is missing or unreadable there is nothing to merge into, and the whole content is
 * written.
 */
#include "engine/core/shared_settings.hpp"

#include <gtest/gtest.h>

#include "engine/core/json.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

// Two games read the same file; the first one writes its change, then the second.
TEST(SharedSettings, KeepWhatEachGameHasChanged) {
  // In the first row the second game still holds a = 1, but that is no change of its own, so the 2
  // from the first game stays. In the last row the first game drops "b" and adds "c", the second
  // adds "d", and the list becomes d, a, c.
  const struct {
    const char *before, *first, *second, *after;
  } ROWS[] = {
      {R"({"a": 1, "b": 1})", R"({"a": 2, "b": 1})", R"({"a": 1, "b": 3})", R"({"a":2,"b":3})"},
      {R"({"a": 1, "b": 1})", R"({"b": 1})", R"({"a": 1, "b": 1, "c": 1})", R"({"b":1,"c":1})"},
      {R"({"a": 1})", R"({"a": 2})", R"({"a": 3})", R"({"a":3})"},
      {R"({"rooms": {"x": {"n": 1}}})", R"({"rooms": {"x": {"n": 1}, "y": {}}})",
       R"({"rooms": {"z": {}, "x": {"n": 1}}})", R"({"rooms":{"z":{},"x":{"n":1},"y":{}}})"},
      {R"({"rooms": {"x": 1, "y": 1}})", R"({"rooms": {"x": 1, "y": 1}})", R"({"rooms": {"y": 1, "x": 1}})",
       R"({"rooms":{"y":1,"x":1}})"},
      {R"({"list": ["a", "b"]})", R"({"list": ["c", "a"]})", R"({"list": ["d", "a", "b"]})",
       R"({"list":["d","a","c"]})"},
  };
  for (const auto& row : ROWS) {
    SCOPED_TRACE(row.after);
    const UserFolder folder;
    const auto section = [](const char* text) { return Dict{{"section", *Json::parse(text)}}; };
    ASSERT_EQ(SettingsFile::save(Files::user("s.cfg"), section(row.before)), FileError::NONE);
    SharedSettings one("s.cfg"), two("s.cfg");
    // Both must load before either saves, or the second would start from the first one's change.
    one.load();
    two.load();
    ASSERT_EQ(one.save(section(row.first)), FileError::NONE);
    ASSERT_EQ(two.save(section(row.second)), FileError::NONE);
    // Compared with the file, the old values in row.second would look like changes. Compared with
    // this object's last save, nothing differs.
    ASSERT_EQ(two.save(section(row.second)), FileError::NONE) << "nothing is new";
    const Dict after = SettingsFile::load(Files::user("s.cfg")).content.dict("section");
    // Written unsorted, because the order of keys is part of what is expected.
    EXPECT_EQ(Json::write(after, {.sorted = false}), row.after);
  }
}

TEST(SharedSettings, WriteAllOfItWhereTheFileIsGoneOrDamaged) {
  const UserFolder folder;
  const Dict content{{"section", Dict{{"a", 1}}}};
  SharedSettings file("s.cfg");
  ASSERT_EQ(file.save(content), FileError::NONE);
  for (const char* left : {"", "{\"sec"}) {
    Files::remove(Files::user("s.cfg"));
    // The empty text stands for a file that is gone. In both rounds the content equals the last
    // save, so writing differences alone would write nothing.
    if (*left) {
      ASSERT_EQ(Files::write(Files::user("s.cfg"), left), FileError::NONE);
    }
    ASSERT_EQ(file.save(content), FileError::NONE);
    EXPECT_EQ(SettingsFile::load(Files::user("s.cfg")).content, content);
  }
  EXPECT_TRUE(Files::exists(Files::user("s.cfg.damaged")));

  const char* const broken = R"({"section": {"a": 1}, "other": 5})";  // only one of them
  ASSERT_EQ(Files::write(Files::user("s.cfg"), broken), FileError::NONE);
  EXPECT_EQ(file.load().content, content);
  ASSERT_EQ(file.save(content), FileError::NONE);
  // The first damaged copy still has its name, so this one gets a number and both remain.
  EXPECT_EQ(Files::read_text(Files::user("s.cfg.damaged2")).content, broken);
}

}  // namespace
}  // namespace tess
