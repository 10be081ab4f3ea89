/*
 * Checks that a write through Files leaves either the whole old content or the whole new one,
 * whether it is refused, killed or out of room, and that each failure has its own error. The tests
 * work in a UserFolder, which has to exist before Files::user() is asked for paths. Some fork real
 * processes, since only those can be killed halfway. Data roots and environment outlive a test, so
 * tests that change them put them back.
 */
#include "engine/core/files.hpp"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <set>

#include "engine/core/json.hpp"
#include "engine/core/random.hpp"
#include "support/full_disk.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

TEST(Files, ErrorsAreToldApart) {
  const UserFolder folder;
  const std::string path = Files::user("a/b.txt");
  EXPECT_EQ(Files::read(path).error, FileError::MISSING);
  // The write also creates the missing folder "a". The mark of 3 bytes in front counts in read(),
  // 7 bytes in all, but read_text() drops it.
  ASSERT_EQ(Files::write(path, "\xEF\xBB\xBFtext"), FileError::NONE);
  EXPECT_EQ(Files::read_text(path).content, "text");
  EXPECT_EQ(Files::read(path).content.size(), 7u);
  EXPECT_EQ(Files::read(path, 6).error, FileError::TOO_LARGE);
  // A folder is there but cannot be read, which differs from MISSING.
  EXPECT_EQ(Files::read(Files::user("a")).error, FileError::UNREADABLE);
  EXPECT_EQ(Files::write(Files::user("a/b.txt/c.txt"), "x"), FileError::WRITE_FAILED);
  EXPECT_EQ(Files::write(Files::user("a"), "x"), FileError::WRITE_FAILED);
  EXPECT_EQ(Files::list(Files::user("a")), std::vector<std::string>{"b.txt"});
  EXPECT_EQ(Files::rename(Files::user("none"), path), FileError::MISSING);
}

TEST(Files, AWriteThatFailsItsCheckLeavesTheOldFile) {
  const UserFolder folder;
  const std::string path = Files::user("design.json");
  ASSERT_EQ(Files::write(path, "old"), FileError::NONE);
  // The check gets the written bytes, and its false makes the write fail before the old file is
  // replaced. The list below shows that no temporary file stays.
  const auto refuse = [](ByteView written) { return written.chars() != "new"; };
  EXPECT_EQ(Files::write(path, "new", {.check = refuse}), FileError::WRITE_FAILED);
  EXPECT_EQ(Files::read_text(path).content, "old");
  EXPECT_EQ(Files::list(Files::user()), std::vector<std::string>{"design.json"});
}

TEST(Files, DataMayStandInSeveralFolders) {
  const UserFolder folder;
  ASSERT_EQ(Files::write(Files::user("second/sample.txt"), "found"), FileError::NONE);
  setenv("TESSMARK_DATA", (Files::user("first") + ":" + Files::user("second")).c_str(), 1);
  // An empty list means the default roots, taken from the environment at this call. So it has to
  // follow setenv(), and again unsetenv() at the end.
  Files::set_data_roots({});
  EXPECT_EQ(Files::data_roots(), (std::vector{Files::user("first"), Files::user("second")}));
  EXPECT_EQ(Files::data("sample.txt"), Files::user("second/sample.txt"));
  unsetenv("TESSMARK_DATA");
  Files::set_data_roots({});
}

// Contents of one letter, whose number tells whether all of them are there.
std::string letters(int i) {
  // 0 gives one "a", 1 gives 40,001 times "b", 25 gives 1,000,001 times "z", and 26 starts over. A
  // cut or mixed file thus never matches the length of its first letter.
  return std::string(1 + std::size_t(i) % 26 * 40'000, char('a' + i % 26));
}

TEST(Files, AKilledProgramLeavesTheOldFileOrTheNewOne) {
  const UserFolder folder;
  const std::string path = Files::user("design.json");
  ASSERT_EQ(Files::write(path, letters(0)), FileError::NONE);
  Random random(3);
  std::set<char> seen;
  for (int kill_number = 0; kill_number < 60; ++kill_number) {
    int first_done[2];
    ASSERT_EQ(pipe(first_done), 0);
    const pid_t child = fork();
    if (child == 0) {
      // Writes without end until it is killed. Starting at the round's number varies the letters
      // and sizes from round to round.
      for (int i = kill_number;; ++i) {
        if (Files::write(path, letters(i)) != FileError::NONE) _exit(1);
        // One byte tells the parent that the first write is complete, so the kill hits a child
        // that is at work.
        if (i == kill_number && write(first_done[1], "", 1) != 1) _exit(1);
      }
    }
    // With its own writing end closed, the parent's read() returns 0 if the child gives up,
    // instead of waiting forever.
    close(first_done[1]);
    char done;
    ASSERT_EQ(read(first_done[0], &done, 1), 1);
    close(first_done[0]);
    // A wait of 0 to 5 ms lets the kill fall into different stages of a write.
    usleep(useconds_t(random.whole(0, 5000)));
    kill(child, SIGKILL);
    int state = 0;
    waitpid(child, &state, 0);
    // A child that left by _exit(1) after a failed write is caught here.
    ASSERT_TRUE(WIFSIGNALED(state));
    const std::string text = Files::read_text(path).content;
    ASSERT_FALSE(text.empty());
    ASSERT_EQ(text, letters(text[0] - 'a'));
    seen.insert(text[0]);
  }
  EXPECT_GT(seen.size(), 2u);
}

TEST(Files, AFullDiskIsReportedAndLeavesTheOldFile) {
  const UserFolder folder;
  const std::string path = Files::user("design.json");
  ASSERT_EQ(Files::write(path, "old"), FileError::NONE);
  {
    // The 40,001 bytes of letters(1) do not fit into 10,000. The block ends the shortage before
    // the last write.
    const FullDisk full(10'000);
    EXPECT_EQ(Files::write(path, letters(1)), FileError::NO_ROOM);
  }
  EXPECT_EQ(Files::read_text(path).content, "old");
  EXPECT_EQ(Files::write(path, "new"), FileError::NONE);
}

TEST(Files, ADeviceIsWrittenToAndStaysOne) {
  const UserFolder folder;
  const std::string pipe = Files::user("pipe");
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  // The reader has to be open first, since opening a pipe for writing waits for one. O_NONBLOCK
  // keeps this open() from waiting for a writer in turn.
  const int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
  // The bytes must go into the pipe itself: a new file renamed over it would leave the reader with
  // nothing.
  EXPECT_EQ(Files::write(pipe, "picture"), FileError::NONE);
  char text[16];
  EXPECT_EQ(read(reader, text, sizeof text), 7);
  close(reader);
  EXPECT_EQ(Files::list(Files::user()), std::vector<std::string>{"pipe"});
}

TEST(Files, ADamagedFileIsKeptBeforeItIsFirstOverwritten) {
  const UserFolder folder;
  const std::string path = Files::user("schemes.json");
  ASSERT_EQ(Files::write(path, "[1, 2"), FileError::NONE);
  EXPECT_EQ(Json::load(path).error, FileError::UNREADABLE);
  ASSERT_EQ(Json::save(path, Array{3}), FileError::NONE);
  // The second save must not put the sound [3] in place of the damaged text that was kept.
  ASSERT_EQ(Json::save(path, Array{4}), FileError::NONE);
  EXPECT_EQ(Json::load(path).content, Array{4});
  EXPECT_EQ(Files::read_text(path + ".damaged").content, "[1, 2");
  EXPECT_EQ(Files::list(Files::user()).size(), 2u);
}

TEST(Files, WhatKilledGamesLeftHalfWrittenGoes) {
  const UserFolder folder;
  const pid_t killed = fork();
  // A child that has ended and been waited for supplies the number of a process that no longer
  // runs. _exit() skips the destructors of the copied test.
  if (killed == 0) _exit(0);
  waitpid(killed, nullptr, 0);
  const auto written_by = [](pid_t game) { return "designs/slot_1.json." + std::to_string(game) + ".tmp"; };
  for (const std::string& file : {written_by(killed), written_by(getpid()), written_by(getppid()),
                                  std::string("designs/slot_1.json"), std::string("designs/notes.tmp")})
    ASSERT_EQ(Files::write(Files::user(file), file), FileError::NONE);
  Files::clear_unfinished(Files::user());
  EXPECT_FALSE(Files::exists(Files::user(written_by(killed))));
  EXPECT_FALSE(Files::exists(Files::user(written_by(getpid())))) << "of an earlier game with this number";
  // Left are the file of the parent process, which still runs, the finished design, and notes.tmp,
  // which carries no process number.
  EXPECT_EQ(Files::list(Files::user("designs")).size(), 3u) << "another game is still writing";
}

TEST(Files, GameDataComesFromTheFirstRootThatHasIt) {
  const UserFolder folder;
  for (const char* file : {"one/assets/a.txt", "two/assets/a.txt", "two/assets/b.txt"})
    ASSERT_EQ(Files::write(Files::user(file), file), FileError::NONE);
  Files::set_data_roots({Files::user("one"), Files::user("two")});
  EXPECT_EQ(Files::read_text(Files::data("assets/a.txt")).content, "one/assets/a.txt");
  EXPECT_EQ(Files::read_text(Files::data("assets/b.txt")).content, "two/assets/b.txt");
  EXPECT_FALSE(Files::has_data("assets/c.txt"));
  // For a file in no root, data() still gives a path, and reading it reports MISSING.
  EXPECT_EQ(Files::read(Files::data("assets/c.txt")).error, FileError::MISSING);
  Files::set_data_roots({});
}

}  // namespace
}  // namespace tess
