/*
 * Tests the player's vehicle library on real files in a folder of its own: slots, names, marks,
 * pictures, and several games working at once. Files are often written past the Library, through
 * put() or Files, to stand for older games, other games or damage, and the Library is then asked
 * what it makes of them. Other games are real child processes, so they share nothing with the test
 * but the folder.
 */
#include "sharing/library.hpp"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <map>

#include "archive.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

class LibraryTest : public testing::Test {
 protected:
  static void put(int id, std::string_view name) {
    // Works on a copy, because the sample is shared. Saving through Design and not Library leaves
    // out the stamp and summary, and an empty name leaves out the whole warehouse record.
    Dict design = tank().copy();
    if (!name.empty()) design.set("warehouse", Dict{{"name", name}});
    ASSERT_EQ(Design::save_slot(id, design), FileError::NONE);
  }
  static void put_picture(int id, const char* content) {
    ASSERT_EQ(Files::write(Library::thumbnail_path(id), content), FileError::NONE);
  }
  static std::string picture(int id) { return Files::read_text(Library::thumbnail_path(id)).content; }

  // Other games, at the same time.
  template <class Do>
  static void play(int games, const Do& act) {
    // Children run act() and end; only the parent goes on to the checks. A failed expectation in a
    // child is not reported here, so results have to be checked afterwards through the files.
    std::vector<pid_t> others;
    for (int game = 1; game <= games; ++game) {
      others.push_back(fork());
      if (others.back() != 0) continue;
      act(game);
      // Leaves without running destructors: a normal return would go on with the test inside the
      // child and remove the folder the others still use.
      _exit(0);
    }
    for (const pid_t other : others) waitpid(other, nullptr, 0);
  }

  UserFolder folder;
};

TEST_F(LibraryTest, CountsOnlySlots) {
  EXPECT_TRUE(Library::ids().empty());
  for (const char* name : {"slot_0.json", "slot_-3.json", "slot_x.json", "slot_3.json.tmp", "slot_.json",
                           "slot_05.json", "slot_12.json"})
    ASSERT_EQ(Files::write(Files::user("designs/") + name, "{}"), FileError::NONE);
  put(5, "");
  // Higher ids come first.
  EXPECT_EQ(Library::ids(), (std::vector{12, 5}));
  // The highest possible id has no successor, so it is passed over and the new vehicle follows 12.
  // The "{}" in slot 12 cannot be read as a design, but its number is taken all the same.
  ASSERT_EQ(Files::write(Files::user("designs/slot_2147483647.json"), "{}"), FileError::NONE);
  const Library::Added added = Library::add(tank(), "");
  EXPECT_EQ(added.id, 13);
  EXPECT_EQ(Library::read(13)->design.dict("warehouse").text("name"), "车辆 13");
  EXPECT_FALSE(Library::read(12)) << "not a design";

  const auto bare = Library::read(5);
  ASSERT_TRUE(bare);
  EXPECT_EQ(bare->name, "车辆 05");
  // A blank name falls back to the one made from the id, padded to two digits.
  ASSERT_EQ(Library::save(5, bare->design, " "), FileError::NONE);
  EXPECT_EQ(Library::read(5)->name, "车辆 05");
  EXPECT_TRUE(bare->stamp.empty() && bare->summary.empty() && bare->source.empty() && !bare->favorite);
}

TEST_F(LibraryTest, SavesWithNameSummaryAndMark) {
  Dict design = tank().copy();
  design.set("warehouse_slot", 9);
  design.set("warehouse", Dict{{"name", "旧"}, {"favorite", true}});
  put_picture(4, "old");
  // The name is trimmed and then cut to 24 characters, not bytes: two rounds of ten and four more.
  ASSERT_EQ(Library::save(4, design, "  一二三四五六七八九十一二三四五六七八九十一二三四五六七八九十 "),
            FileError::NONE);
  EXPECT_EQ(design.whole("warehouse_slot"), 9) << "the caller's own stays as it was";
  // The old picture showed the design that has just been replaced.
  EXPECT_FALSE(Files::exists(Library::thumbnail_path(4)));

  const auto saved = Library::read(4);
  ASSERT_TRUE(saved);
  EXPECT_EQ(saved->name, "一二三四五六七八九十一二三四五六七八九十一二三四");
  EXPECT_TRUE(saved->favorite);
  EXPECT_TRUE(saved->summary.flag("ready"));
  EXPECT_GT(saved->summary.real("mass"), 10000);
  EXPECT_FALSE(saved->design.has("warehouse_slot"));

  ASSERT_EQ(Library::save(4, tank(), "无标记"), FileError::NONE);
  EXPECT_FALSE(Library::read(4)->favorite) << "the mark comes with the design, not from the old file";
  EXPECT_NE(Library::read(4)->stamp, saved->stamp);

  // Without a hull the design is refused before anything is written, so the saved one survives.
  design.remove("hull");
  EXPECT_EQ(Library::save(4, design, "坏"), FileError::INVALID);
  EXPECT_EQ(Library::read(4)->name, "无标记");
}

TEST_F(LibraryTest, NamesAndMarksLeaveThePictureAlone) {
  ASSERT_EQ(Library::save(1, tank(), "一号"), FileError::NONE);
  put_picture(1, "new");
  // The stamp marks the content of a design. Renaming and marking must keep it, and with it the
  // picture that still fits.
  const std::string stamp = Library::read(1)->stamp;
  EXPECT_EQ(Library::rename(1, " \t"), FileError::INVALID);
  EXPECT_EQ(Library::rename(2, "二号"), FileError::INVALID);
  EXPECT_EQ(Library::rename(1, " 二号 "), FileError::NONE);
  EXPECT_EQ(Library::toggle_favorite(2), FileError::MISSING);
  EXPECT_EQ(Library::toggle_favorite(1), FileError::NONE);
  const auto entry = Library::read(1);
  EXPECT_EQ(entry->name, "二号");
  EXPECT_TRUE(entry->favorite);
  EXPECT_EQ(entry->stamp, stamp);
  EXPECT_EQ(picture(1), "new");

  // The copy has the same content, so it takes over stamp and picture, but not the mark.
  ASSERT_EQ(Library::duplicate(*entry).id, 2);
  const auto copy = Library::read(2);
  EXPECT_EQ(copy->name, "二号 副本");
  EXPECT_EQ(copy->stamp, stamp);
  EXPECT_FALSE(copy->favorite);
  EXPECT_EQ(picture(2), "new");

  EXPECT_EQ(Library::erase(1), FileError::NONE);
  EXPECT_NE(Library::erase(1), FileError::NONE);
  EXPECT_EQ(Library::ids(), std::vector{2});
  EXPECT_FALSE(Files::exists(Library::thumbnail_path(1)));
}

TEST_F(LibraryTest, ListsWhatOtherGamesHaveChanged) {
  const auto names = [] {
    std::vector<std::string> all;
    for (const Library::Entry& entry : Library::list()) all.push_back(entry.name);
    return all;
  };
  for (const int id : {1, 2, 3}) put(id, "甲");
  EXPECT_EQ(names(), (std::vector<std::string>{"甲", "甲", "甲"}));
  // The new name is as long as the old one, so the size of the file does not give the change away.
  put(2, "乙");
  ASSERT_EQ(Files::remove(Design::slot_file(3)), FileError::NONE);
  ASSERT_EQ(Files::write(Design::slot_file(1), "{}"), FileError::NONE);
  EXPECT_EQ(names(), std::vector<std::string>{"乙"});
  EXPECT_EQ(Library::whole(Library::list()[0]).design.dict("hull"), tank().dict("hull"));
}

TEST_F(LibraryTest, OneBadFileSpoilsNoList) {
  put(1, "甲");
  // Nested so deeply that a parser calling itself for each bracket could run out of stack.
  const std::string deep(100'000, '[');
  int id = 1;
  for (const std::string& content : {std::string(), std::string("{\"version\": 33, \"hull\""), deep,
                                     std::string("null"), std::string("\xFF\xFE")})
    ASSERT_EQ(Files::write(Design::slot_file(++id), content), FileError::NONE);
  // A folder and a link to nowhere can also stand where a slot file belongs.
  ASSERT_EQ(Files::make_folder(Design::slot_file(++id)), FileError::NONE);
  std::filesystem::create_symlink("nowhere", Design::slot_file(++id));
  put_picture(1, "half a picture");
  ASSERT_EQ(Library::list().size(), 1u);
  EXPECT_EQ(Library::list()[0].picture, "") << "it is drawn anew";
  // The bad ones fill ids 2 to 8 and are not listed, yet their numbers stay taken, so the new
  // vehicle gets 9 and overwrites none of them.
  EXPECT_EQ(Library::add(tank(), "乙").id, id + 1);
  EXPECT_EQ(Library::list().size(), 2u);
  EXPECT_EQ(Library::ids().size(), std::size_t(id) + 1) << "nothing else was touched";
}

TEST_F(LibraryTest, GamesThatSaveAtTheSameMomentLoseNothing) {
  constexpr int GAMES = 4, EACH = 12;
  put(1, "甲");
  const std::string opened = Library::read(1)->stamp;
  const Library::Entry entry = *Library::read(1);
  play(GAMES, [&](int game) {
    for (int i = 0; i < EACH; ++i) {
      Library::Entry own = entry;
      own.name = Text::format("%d-%d", game, i);
      // A failed copy ends this game early, which shows later as a missing name.
      if (Library::duplicate(own).id == 0) return;
    }
    // All games opened slot 1 with the same stamp. The first to save changes it; the others are
    // told TAKEN and add their version as a new vehicle.
    if (Library::save(1, tank(), "改", opened) == FileError::TAKEN) (void)Library::add(tank(), "改");
  });
  std::set<std::string> names;
  // Copies share a stamp and differ by name, while the saved versions share a name and differ by
  // stamp, so both are needed to tell the vehicles apart.
  for (const Library::Entry& each : Library::list()) names.insert(each.name + each.stamp);
  // 4 * 12 copies, and one saved version from each of the 4 games: 52.
  EXPECT_EQ(names.size(), std::size_t(GAMES) * EACH + GAMES);
}

TEST_F(LibraryTest, LeavesAVehicleAloneOverWhichGamesEnd) {
  put(1, "甲");
  // _exit() skips the destructor of the attempt, so it stays open on disk as after a real crash.
  const auto crash = [] {
    play(1, [](int) {
      const Library::Attempt attempt(1);
      _exit(1);
    });
  };
  crash();
  EXPECT_FALSE(Library::left_alone(1));
  { const Library::Attempt attempt(1); }
  // Two crashes in a row are needed. The attempt that ended well in between has cleared the first,
  // so this one counts as the first again.
  crash();
  EXPECT_FALSE(Library::left_alone(1)) << "it went well since";
  crash();
  EXPECT_TRUE(Library::left_alone(1));
  Files::set_data_roots({Files::user()});  // no samples
  // The vehicle is kept out of the showcase but remains in the list, and saving it anew gives it
  // another chance.
  EXPECT_FALSE(Library::showcase_entry());
  Files::set_data_roots({});
  EXPECT_EQ(Library::list().size(), 1u);
  ASSERT_EQ(Library::save(1, tank(), "乙"), FileError::NONE);
  EXPECT_FALSE(Library::left_alone(1));
}

TEST_F(LibraryTest, FindsFreeNames) {
  EXPECT_EQ(Library::available_name("Tiger"), "Tiger");
  put(1, "tiger");
  // Names are compared without regard to case.
  EXPECT_EQ(Library::available_name("Tiger"), "Tiger · 2");
  put(2, "TIGER · 2");
  EXPECT_EQ(Library::available_name("Tiger"), "Tiger · 3");
  put(3, "abcdefghijklmnopqrstuvwx");
  // The name is cut to 24 letters and is then taken. To make room for the 4 characters of the
  // ending, only 20 letters remain.
  EXPECT_EQ(Library::available_name("abcdefghijklmnopqrstuvwxyz"), "abcdefghijklmnopqrst · 2");
}

TEST_F(LibraryTest, ShowsReadyVehicles) {
  Files::set_data_roots({Files::user()});  // no samples
  Dict unready = tank().copy();
  unready.set("warehouse", Dict{{"summary", Dict{{"ready", false}}}});
  ASSERT_EQ(Design::save_slot(2, unready), FileError::NONE);
  EXPECT_FALSE(Library::showcase_entry());
  // A design without a summary is not held to be unready, so it may be shown, unlike slot 2.
  put(5, "");
  EXPECT_EQ(Library::showcase_entry()->id, 5);
  const std::string sample = Samples::design_file(Samples::SAMPLES[0]);
  ASSERT_EQ(Json::save(Files::user() + "/" + sample, tank()), FileError::NONE);
  Files::set_data_roots({Files::user()});  // forgets what was missing
  std::map<int, int> shown;
  // Asked often enough that both vehicles should have had their turn.
  for (int i = 0; i < 20; ++i) ++shown[Library::showcase_entry()->id];
  Files::set_data_roots({});
  EXPECT_EQ(shown.size(), 2u) << "the player's own and the game's";
}

}  // namespace
}  // namespace tess
