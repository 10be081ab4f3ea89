/*
 * Tries paints on and checks when one gets into the design: not by the preview itself, but once
 * the player saves, undoes or changes the page while it is shown. Cancelling first leaves the old
 * paint.
 */
#include "settings/preferences.hpp"
#include "sharing/library.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class LiveryPage : public Shop {
 protected:
  static std::string paint(const Dict& design) { return LiveryCatalog::config(design).text("id"); }
  std::string paint() const { return paint(shop->design); }
  void try_on(const LiveryCatalog::Preset& preset) { press(preset.name); }
};

// Whoever goes on with his vehicle has it as he sees it, and can take the paint back.
TEST_F(LiveryPage, AVehicleKeepsThePaintThatItIsSeenIn) {
  enter(Samples::read(-12)->design, "vehicle_livery");
  const LiveryCatalog::Preset &first = LiveryCatalog::presets()[0], &second = LiveryCatalog::presets()[1];
  const std::string before = paint();
  try_on(first);
  EXPECT_EQ(paint(), before) << "only tried on";
  press("取消预览");
  press("保存");
  EXPECT_EQ(paint(), before);

  try_on(first);
  press("保存");
  // Read from the warehouse slot, so this is the paint in the stored file and not just the one in
  // the shop.
  EXPECT_EQ(paint(Library::read(int(shop->design.whole("warehouse_slot")))->design), first.id);
  try_on(second);
  press("撤销");
  EXPECT_EQ(paint(), first.id) << "one step back";
  press("重做");
  EXPECT_EQ(paint(), second.id);
  try_on(first);
  shop->navigation.select_page("gun");
  EXPECT_EQ(paint(), first.id);
  // The paint used last comes first, and though the first one was kept twice it is listed once.
  EXPECT_EQ(Preferences::live.livery_recent, (std::vector{first.id, second.id}));
}

}  // namespace
}  // namespace tess
