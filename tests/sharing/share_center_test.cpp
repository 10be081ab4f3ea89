/*
 * Clicks through the share centre as a player would: a vehicle is exported as a picture card,
 * found again in the file dialog and imported as a second vehicle. The other half draws cards with
 * QR codes, makes them smaller and squeezes them through JPEG, then reads the codes back. Both
 * need a stage that really draws and use a temporary user folder, with flat grey thumbnails in
 * place of rendered ones. Drawing is spread over frames, so the helpers keep the stage running
 * until something is ready.
 */
#include "sharing/share_center.hpp"

#include <SDL_image.h>

#include "archive.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/system/desktop.hpp"
#include "engine/ui/stage.hpp"
#include "plain_thumbnails.hpp"
#include "sharing/share_card.hpp"
#include "sharing/share_png.hpp"
#include "sharing/warehouse.hpp"
#include "support/patience.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

// With pictures, on a desktop whose downloads lie in the player's folder.
class ShareCenterTest : public testing::Test {
 protected:
  void SetUp() override {
    if (stage.picture().empty()) GTEST_SKIP() << "no renderer";
    wait_for_workers(stage.tree());
    // The desktop's downloads folder is found through HOME, so this has to be set before any
    // dialog opens.
    setenv("HOME", Files::user().c_str(), 1);
    ASSERT_EQ(Files::make_folder(Files::user("Downloads")), FileError::NONE);
  }
  void wait_until_saved(const char* file) {
    // Drawing and packing take a varying number of frames, so it waits for the dialog's button,
    // for 200 frames at most.
    for (int frame = 0; frame < 200 && !stage.find("保存"); ++frame) stage.frames();
    stage.click("保存");
    stage.frames(2);
    ASSERT_TRUE(Files::exists(downloads(file)));
  }
  static std::string downloads(const char* file) { return Files::user("Downloads/") + file; }

  // Declared before the stage, so the folder is there when the stage is built and is removed only
  // after the stage is gone.
  UserFolder folder;
  Stage stage{1280, 720};
  PlainThumbnails& thumbnails = stage.add<PlainThumbnails>();
};

TEST_F(ShareCenterTest, ACardBringsItsVehicleBack) {
  const Dict design = tank().copy();
  ASSERT_EQ(Library::save(1, design, "铁砧"), FileError::NONE);
  auto made = std::make_unique<Warehouse>();
  // Set before the warehouse joins the tree, so it has its pictures from the start.
  made->thumbnails = thumbnails;
  stage.tree().top().add(std::move(made));
  stage.frames(2);
  stage.click("分享设计");
  stage.click("分享卡片");
  stage.click("PNG 同时包含完整车辆蓝图");
  stage.click("导出 PNG");
  wait_until_saved("铁砧.png");
  stage.click("返回仓库");
  stage.frames(2);

  stage.click("导入车辆");
  stage.frames(2);
  stage.click("从文件导入");
  stage.frames(2);
  stage.click("车辆蓝图 (*.tmk)");
  stage.key(KeyCode::DOWN);  // to the pictures
  stage.key(KeyCode::ENTER);
  stage.click("铁砧.png");
  stage.click("打开");
  stage.frames(4);
  stage.click("确认导入");
  stage.frames(2);
  // The name was already taken by the first vehicle, so the import gets a number.
  EXPECT_TRUE(stage.find("铁砧 · 2"));
  EXPECT_TRUE(stage.find("已归档 1 辆")) << "among the community's designs";
  const auto back = Library::read(2);
  ASSERT_TRUE(back);
  // The identities agree although the names differ.
  EXPECT_EQ(ShareBlueprint::identity(back->design), ShareBlueprint::identity(Library::read(1)->design));
}

// ---- Codes on cards

Image card_with_code(Stage& stage, Thumbnails& thumbnails, const std::string& code, double scale) {
  // The task only advances with the stage's frames, so the loop below has to run them before the
  // result can be taken.
  const auto drawn = ShareCard::render(stage.tree().top(), &thumbnails, tank(), ShareCard::metrics(tank()),
                                       {}, {.form = ShareCard::COMMUNITY}, scale, SharePng::make_qr(code));
  while (drawn.running()) stage.frames();
  return *drawn.result();
}

// As a chat would pass it on: smaller, softer, squeezed by JPEG.
Image photographed(const Image& card, double scale) {
  const int width = int(card.width() * scale), height = int(card.height() * scale);
  Image small(width, height, Image::Format::RGB);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      Color sum{0, 0, 0};
      for (int i = 0; i < 9; ++i) {
        // Averages nine points within each new pixel. At scale 0.8, column 10 reads the old
        // columns 12, 13 and 13: 10.1, 10.43 and 10.77, each divided by 0.8 and rounded down.
        const Color part =
            card.pixel(int((x + (i % 3) / 3.0 + 0.1) / scale), int((y + (i / 3) / 3.0 + 0.1) / scale));
        sum = {sum.r + part.r / 9, sum.g + part.g / 9, sum.b + part.b / 9};
      }
      small.set_pixel(x, y, sum);
    }
  // The surface borrows the pixels of `small` without copying them, so `small` must outlive it.
  // Rows are three bytes a pixel with no padding.
  SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(small.bytes().data(), width, height, 24,
                                                            width * 3, SDL_PIXELFORMAT_RGB24);
  const std::string path = Files::user("photo.jpg");
  EXPECT_EQ(IMG_SaveJPG(surface, path.c_str(), 70), 0);
  SDL_FreeSurface(surface);
  return Image::read(path);
}

TEST_F(ShareCenterTest, CodesOnCardsSurviveAChat) {
  const Dict chassis = Design::decode(Design::hull_template(0));
  const std::string code = ShareBlueprint::to_code(
      ShareBlueprint::pack(chassis, ShareBlueprint::metadata(chassis, "底盘", "张三", "")));
  const Image card = card_with_code(stage, thumbnails, code, 2);
  EXPECT_EQ(SharePng::read_qr(card.png()), code);
  // The code has to come back letter for letter, not just be found.
  EXPECT_EQ(SharePng::read_qr(photographed(card, 0.8).png()), code);

  // One that would need modules of less than two pixels is left out.
  const std::string longest = "TMK1:" + std::string(SharePng::LONGEST_QR_CODE - 5, 'A');
  // The text has exactly the greatest length that still gives a QR code, so it is the card that
  // leaves it out.
  EXPECT_EQ(SharePng::read_qr(card_with_code(stage, thumbnails, longest, 1).png()), "");
}

}  // namespace
}  // namespace tess
