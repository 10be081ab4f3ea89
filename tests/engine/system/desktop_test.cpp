/*
 * Clipboard, links, folders, machine facts and the system's file dialog are tried without touching
 * the player's real programs. Links and folders go to an opener that merely records addresses. The
 * dialog gets a shell script under the name it looks for, so its arguments, its output and its
 * exit code are all in the test's hands. Since that script is a process of its own, frames have to
 * run until its answer is in.
 */
#include "engine/system/desktop.hpp"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>

#include "engine/core/files.hpp"
#include "engine/system/device.hpp"
#include "engine/system/system_dialog.hpp"
#include "support/patience.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

TEST(Desktop, CopiesTextAndOpensOnlyWhatIsSafe) {
  Desktop::copy("设计码 42");
  EXPECT_EQ(Desktop::clipboard(), "设计码 42");
  Desktop::copy("");
  EXPECT_EQ(Desktop::clipboard(), "");

  std::vector<std::string> opened;
  // The opener sees what passed the checks, so the size of `opened` at the end also shows that no
  // refused address got this far.
  Desktop::set_opener([&](const std::string& address) {
    opened.push_back(address);
    return true;
  });
  EXPECT_TRUE(Desktop::open_link("https://example.org/privacy?a=1"));
  for (const char* unsafe : {"file:///etc/passwd", "/usr/bin/xterm", "-h", "javascript:alert(1)", ""})
    EXPECT_FALSE(Desktop::open_link(unsafe)) << unsafe;
  const UserFolder player;
  const std::string folder = Files::user("两 folders");
  ASSERT_EQ(Files::make_folder(folder), FileError::NONE);
  EXPECT_TRUE(Desktop::show_folder(folder));
  EXPECT_FALSE(Desktop::show_folder(folder + "/missing"));
  EXPECT_EQ(opened.size(), 2u);
  // A folder is handed over as a file address in percent form: the three UTF-8 bytes of 两 become
  // %E4%B8%A4 and the space %20.
  EXPECT_TRUE(opened.back().starts_with("file:///") && opened.back().ends_with("%E4%B8%A4%20folders"));
  // The opener holds a reference to the local `opened`, so it must be gone before this function
  // returns.
  Desktop::set_opener({});
}

TEST(Device, KnowsItself) {
  const auto facts = Device::facts();
  EXPECT_FALSE(facts.system.empty());
  EXPECT_GT(facts.cores, 0);
  EXPECT_GT(facts.memory, Device::memory_in_use());
  EXPECT_GT(Device::memory_in_use(), 1 << 20);
}

// A stand-in for the dialog program, found first on the path.
class SystemDialogTest : public testing::Test {
 protected:
  // The test's folder goes in front of the old path, so that its zenity is found before an
  // installed one.
  void SetUp() override { setenv("PATH", (folder + ":" + path).c_str(), 1); }
  void TearDown() override { setenv("PATH", path.c_str(), 1); }
  // Writes the body as a shell script and marks it executable; without the mode bits the search
  // along the path would not run it.
  void program(const std::string& script) {
    ASSERT_EQ(Files::write(folder + "/zenity", "#!/bin/sh\n" + script), FileError::NONE);
    chmod((folder + "/zenity").c_str(), 0755);
  }
  void wait() {
    comes_true([this] { return !dialog.is_open(); }, [this] { tree.frame(0.001); });
  }

  const UserFolder player;
  // Members are built in this order: `player` comes first so that its folder is in place when
  // Files::user() is asked, and `path` keeps the old value before SetUp changes it.
  const std::string folder = Files::user(), path = std::getenv("PATH");
  SceneTree tree;
  SystemDialog& dialog = tree.add<SystemDialog>("Dialog");
  std::vector<std::string> answers;
  Connection chosen = dialog.chosen.connect([this](const std::string& file) { answers.push_back(file); });
  Connection cancelled = dialog.cancelled.connect([this] { answers.push_back("cancelled"); });
};

TEST_F(SystemDialogTest, AnswersWithThePlayersChoice) {
  // printf repeats its format for each argument, which leaves them in a file separated by bars.
  // The echoed line is the player's choice; its line end must not become part of the answer.
  program("printf '%s|' \"$@\" > " + folder + "/arguments; echo '/home/虎 式.tmk'");
  // The title is full of shell syntax and must arrive letter for letter. The name starts with a
  // dash, which would read as an option if it stood alone; joined to the folder in --filename it
  // cannot.
  ASSERT_TRUE(dialog.open({.save = true,
                           .title = "保存 $(id) `x`",
                           .folder = "/home",
                           .name = "-虎式.tmk",
                           .filters = {{"车辆蓝图", "*.tmk"}}}));
  EXPECT_FALSE(dialog.open({})) << "one at a time";
  wait();
  EXPECT_EQ(answers, std::vector<std::string>{"/home/虎 式.tmk"});
  EXPECT_EQ(Files::read_text(folder + "/arguments").content,
            "--file-selection|--title=保存 $(id) `x`|--filename=/home/-虎式.tmk|--save|--confirm-overwrite|"
            "--file-filter=车辆蓝图 | *.tmk|");
}

TEST_F(SystemDialogTest, CanBeCancelledAndHidden) {
  // A failing exit code without output counts as cancelling.
  program("exit 1");
  ASSERT_TRUE(dialog.open({}));
  wait();
  EXPECT_EQ(answers, std::vector<std::string>{"cancelled"});

  // With exec the sleep takes the place of the shell, so the process that was started is the one
  // that lasts. Closing must not wait for it, nor add an answer to the one from above.
  program("exec sleep 60");
  ASSERT_TRUE(dialog.open({}));
  tree.frame(0.01);
  dialog.close();
  EXPECT_FALSE(dialog.is_open());
  EXPECT_EQ(answers.size(), 1u);
}

}  // namespace
}  // namespace tess
