/*
 * Walks through a file dialog once for opening and once for saving, by clicking the names and
 * buttons that a player sees.
 */
#include "engine/ui/controls/file_dialog.hpp"

#include <gtest/gtest.h>

#include "engine/ui/stage.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

TEST(FileDialogTest, OpensAndReplacesOnlyWhenAsked) {
  const UserFolder folder;
  // The third name ends in capitals and must still pass the filter *.tmk below.
  for (const char* name : {"甲.tmk", "乙.txt", "仓库/丙.TMK"})
    ASSERT_EQ(Files::write(Files::user(name), "x"), FileError::NONE);

  Stage stage(1280, 720, Window::Kind::HEADLESS);
  for (auto mode : {FileDialog::Mode::OPEN, FileDialog::Mode::SAVE}) {
    auto& dialog = stage.add<FileDialog>("dialog", mode);
    std::string chosen;
    dialog.chosen.connect([&](const std::string& path) { chosen = path; });
    dialog.set_filters({{"*.tmk", "蓝图"}});
    dialog.set_folder(Files::user("gone/deeper"));  // the nearest one that exists
    dialog.open_centered({800, 500});
    stage.frames();
    EXPECT_TRUE(stage.find("甲.tmk"));
    EXPECT_FALSE(stage.find("乙.txt"));
    stage.click("仓库");
    stage.click("丙.TMK");
    // Clicking a file only selects it.
    EXPECT_EQ(chosen, "");
    stage.click(mode == FileDialog::Mode::OPEN ? "打开" : "保存");
    if (mode == FileDialog::Mode::SAVE) {
      // The file exists, so saving asks first. Escape answers that question alone: the dialog
      // stays open, nothing is chosen, and the player has to save again and agree to replace.
      EXPECT_EQ(chosen, "");
      stage.key(KeyCode::ESCAPE);
      EXPECT_TRUE(dialog.is_open());
      stage.click("保存");
      stage.click("替换");
    }
    EXPECT_EQ(chosen, Files::user("仓库/丙.TMK"));
    EXPECT_FALSE(dialog.is_open());
    dialog.free();
  }
}

}  // namespace
}  // namespace tess
