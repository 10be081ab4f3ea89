/*
 * Drives the warehouse screen by clicks and keys and checks what it shows, signals and stores. The
 * fixture fills the slots of a temporary library, opens the screen and notes its signals in plain
 * fields that the tests compare. Paging, selection, favourites, renaming and deleting come first,
 * then the way in from other apps and out again on a simulated phone. Thumbnail requests and
 * captures are counted to show that no picture is asked for more often than needed.
 */
#include "sharing/warehouse.hpp"

#include <filesystem>

#include "archive.hpp"
#include "engine/system/fake_phone.hpp"
#include "engine/ui/controls/text_field.hpp"
#include "plain_thumbnails.hpp"
#include "sharing/share_center.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

class WarehouseTest : public FreshStage {
 protected:
  // One compilation serves them all.
  static void fill(int count) {
    for (int id = 1; id <= count; ++id) {
      Dict design = tank().copy();
      // The summary is written along with the design, so the list has its figures ready. The stamp
      // starts with Unix seconds: 1700000000 is 2023-11-14 22:13 in UTC, the time a later test
      // looks for.
      design.set("warehouse", Dict{{"name", "车" + std::to_string(id)},
                                   {"summary", Dict{{"mass", 20000}, {"ready", true}}},
                                   {"stamp", "1700000000.5:12"}});
      ASSERT_EQ(Design::save_slot(id, design), FileError::NONE);
    }
  }
  Warehouse& open(int selected = 0) {
    auto made = std::make_unique<Warehouse>();
    made->thumbnails = thumbnails;
    made->selected = selected;
    // Connected before the screen joins the tree, so signals sent while it opens are noted as
    // well.
    made->record_changed.connect([this](int id) { changed.push_back(id); });
    made->edit_requested.connect([this](const Library::Entry& entry) { edited = entry.id; });
    made->test_requested.connect([this](const Shared<Blueprint>& blueprint) { tested = blueprint; });
    made->dismissed.connect([this] { ++leaves; });
    // The tree owns the screen from here on; the reference is valid only as long as it stays
    // there.
    auto& warehouse = stage.tree().top().add(std::move(made));
    stage.frames(2);
    return warehouse;
  }
  bool shows(const char* text) const { return stage.find(text) != nullptr; }

  PlainThumbnails& thumbnails = stage.add<PlainThumbnails>();
  std::vector<int> changed;
  // Ids start at 1, so an `edited` of 0 means that nobody asked to edit.
  int edited = 0, leaves = 0;
  Shared<Blueprint> tested;
};

TEST_F(WarehouseTest, ListsFourToAPage) {
  fill(9);
  open(7);
  EXPECT_TRUE(shows("已归档 9 辆"));
  EXPECT_TRUE(shows("1 / 3"));
  // The highest id comes first. Nine vehicles at four a page make three pages, with one vehicle on
  // the last.
  EXPECT_EQ(thumbnails.requests, (std::vector{9, 8, 7, 6}));
  ASSERT_EQ(Files::write(Library::thumbnail_path(9), Image(4, 4, Image::Format::RGB).png()), FileError::NONE);
  // The picture for 9 is on disk by now, and this tells the screen so.
  thumbnails.produced.emit(9, nullptr);
  thumbnails.requests.clear();
  stage.click("下一页");
  stage.click("上一页");
  // Turning the page asks for 5 to 2. Turning back asks for 8, 7 and 6 again, but not for 9.
  EXPECT_EQ(thumbnails.requests, (std::vector{5, 4, 3, 2, 8, 7, 6})) << "what was drawn is kept";
  stage.click("车7");
  stage.click("继续编辑");
  EXPECT_EQ(edited, 7);
  stage.click("下一页");
  stage.click("下一页");
  EXPECT_TRUE(shows("3 / 3"));
  // Nothing was clicked on this page, so its only vehicle must have become the chosen one by
  // itself.
  stage.click("继续编辑");
  EXPECT_EQ(edited, 1);

  // The last one of the last page
  stage.click("删除");
  stage.click("确认删除");
  EXPECT_EQ(changed, std::vector{1});
  // With the third page empty the screen falls back to the second; eight vehicles fill exactly
  // two.
  EXPECT_TRUE(shows("2 / 2"));
  EXPECT_TRUE(shows("已从仓库删除。"));
  EXPECT_EQ(Library::ids().size(), 8u);
}

TEST_F(WarehouseTest, DoesWhatThePlayerAsks) {
  fill(3);
  Warehouse& warehouse = open();
  stage.click("车2");
  stage.click("收藏");
  EXPECT_TRUE(shows("已收藏"));
  stage.click("收藏车辆");
  // The filter leaves only the favourite, and the count follows the filter.
  EXPECT_TRUE(shows("已归档 1 辆"));
  EXPECT_TRUE(shows("★  保存于 2023-11-14 22:13"));
  // Taking the mark away removes the vehicle from the filtered list, and the selection goes with
  // it.
  stage.click("已收藏");
  EXPECT_TRUE(shows("暂无收藏车辆"));
  stage.click("继续编辑");
  EXPECT_EQ(edited, 0) << "nothing is chosen";

  stage.click("全部车辆");
  stage.click("车1");
  stage.click("复制");
  EXPECT_TRUE(shows("车1 副本"));
  stage.click("重命名");
  stage.type("虎");
  stage.key(KeyCode::ENTER);
  stage.frames(2);
  EXPECT_TRUE(shows("虎"));
  // The copy took the next id after 3. Typing replaced its old name instead of adding to it.
  EXPECT_EQ(Library::read(4)->name, "虎");
  stage.click("直接试车");
  ASSERT_TRUE(tested);
  EXPECT_TRUE(tested->errors.empty());

  stage.click("删除");
  stage.frames(2);
  // With the question still open, leaving closes only the question; it takes a second attempt to
  // leave the screen.
  warehouse.dismiss();
  EXPECT_EQ(leaves, 0) << "the question goes first";
  stage.frames(2);
  stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(leaves, 1);
}

// ---- With the share centre

TEST_F(WarehouseTest, TakesInWhatOtherAppsSend) {
  fill(1);
  // Has the same name as the stored vehicle, so the import must be given another.
  const Bytes file = ShareBlueprint::pack(tank(), ShareBlueprint::metadata(tank(), "车1", "张三", ""));
  const std::string sent = Files::user("sent.tmk");
  ASSERT_EQ(Files::write(sent, file), FileError::NONE);
  const Dict script{{"features", Array{"android", "mobile"}}, {"share", Dict{{"received", sent}}}};
  // Must exist before the screen is opened and last for the whole test, since the shared file
  // comes from it.
  const FakePhone phone(stage.tree(), stage.window(), script);
  Warehouse& warehouse = open();
  warehouse.receive_share();
  stage.frames(4);
  EXPECT_FALSE(ShareFiles::has_incoming()) << "it was read, and its copy deleted";
  EXPECT_TRUE(shows("车1 · 2"));
  EXPECT_EQ(Library::ids().size(), 1u) << "nothing is stored unasked";
  stage.click("确认导入");
  stage.frames(2);
  EXPECT_TRUE(shows("已导入「车1 · 2」到社区设计。"));
  // Two vehicles are stored by now, but this list shows only the community's.
  EXPECT_TRUE(shows("已归档 1 辆"));
  EXPECT_EQ(Library::read(2)->source.text("via"), "蓝图文件");

  // And out again, one request after the other; what other apps have had for long is tidied up
  for (const char* name : {"123.tmk", "notes.tmk"}) {
    const std::string path = Files::user("blueprint_share/") + name;
    ASSERT_EQ(Files::write(path, "old"), FileError::NONE);
    // A default time point is the start of 1970, older than any age limit.
    std::filesystem::last_write_time(path, std::chrono::file_clock::from_sys(std::chrono::sys_seconds()));
  }
  stage.click("分享设计");
  stage.frames(30);
  EXPECT_TRUE(thumbnails.background_suspended());
  stage.click("导出 .tmk 蓝图");
  // Clicked while the first export is still under way, so it must have no effect: no text file
  // turns up below.
  stage.click("导出 TXT");
  pass(2);
  EXPECT_TRUE(Files::exists(Files::user("phone/saved/车1 · 2.tmk")));
  EXPECT_FALSE(Files::exists(Files::user("phone/saved/车1 · 2-设计码.txt")));
  // Only a name made of digits is taken for one of the game's own files.
  EXPECT_FALSE(Files::exists(Files::user("blueprint_share/123.tmk")));
  EXPECT_TRUE(Files::exists(Files::user("blueprint_share/notes.tmk"))) << "not one of the game's";
  stage.click("返回仓库");
  stage.frames(2);
  // Drawing in the background was held back while the share centre was open and must resume on
  // return.
  EXPECT_FALSE(thumbnails.background_suspended());
}

TEST_F(WarehouseTest, DrawsTheCardOnceThePlayerPauses) {
  fill(1);
  open();
  stage.click("分享设计");
  stage.click("分享卡片");
  stage.click("车辆名称");
  // Long enough for the first drawing, so the count below starts from a card that is finished.
  pass(0.5);
  const int before = thumbnails.captures;
  EXPECT_EQ(before, 1);
  for (const char* letter : {"甲", "乙", "丙"}) {
    stage.type(letter);
    // Three letters take 0.6 seconds, longer than the pause that is enough below, so each letter
    // must start the wait anew.
    pass(0.2);
  }
  EXPECT_EQ(thumbnails.captures, before);
  pass(0.5);
  // All three letters together cost a single capture.
  EXPECT_EQ(thumbnails.captures, before + 1);
}

}  // namespace
}  // namespace tess
