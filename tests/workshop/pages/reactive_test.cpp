// The page of reactive armour, used as a player would.

#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/outside/era.hpp"
#include "workshop/pages/reactive/reactive_form.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

using Mode = ReactiveForm::Mode;

// Reactive tiles share the "armor" list with other armour and are told apart by their "era" entry.
// The index of the selection counts through that whole list, so selected() reads it directly and
// not from tiles().
class ReactivePage : public Shop {
 protected:
  void open(const Dict& design) {
    enter(design, "reactive_armor");
    stage.seconds(1);
  }
  std::vector<Dict> tiles() const {
    std::vector<Dict> found;
    for (const Dict& part : records(shop->design, "armor"))
      if (part.has("era")) found.push_back(part);
    return found;
  }
  Dict selected() const { return shop->design.array("armor").dict(std::size_t(shop->selected)); }
  void choose_mode(Mode mode) { choose("Mode", int(mode)); }
  // The text is kept in a member so that the returned reference outlives the call. The next call
  // overwrites it.
  const std::string& said() { return said_ = shop->production.shown(); }

 private:
  std::string said_;
};

TEST_F(ReactivePage, TilesArePutDownMovedCopiedAndRepeated) {
  open(Design::blank());
  press("点击安装爆反");
  tap(flank(0.4));
  ASSERT_EQ(tiles().size(), 1u) << said();
  EXPECT_TRUE(said().starts_with("爆反已吸附")) << said();
  EXPECT_FALSE(selected().dict("mount").flag("free"));
  const int id = id_of(selected());

  // Attaching again moves the selected tile: there is still one, with the same id, now near z =
  // -0.8.
  press("重新吸附");
  tap(flank(-0.8));
  ASSERT_EQ(tiles().size(), 1u);
  EXPECT_EQ(id_of(selected()), id);
  EXPECT_NEAR(selected().vec3("p").z, -0.8, 0.15);
  expect_it_loads();

  press("复制");
  EXPECT_EQ(tiles().size(), 2u);
  shop->mirror_enabled = true;
  press("连续复制");
  row("复制数量").enter(4);
  press("确认复制");
  // Four copies with mirroring on make eight tiles, added to the two that were there. One undo
  // takes back all eight.
  EXPECT_EQ(tiles().size(), 2u + 8u) << said();
  expect_it_loads();
  shop->history.undo();
  EXPECT_EQ(tiles().size(), 2u);
  expect_it_loads();

  press("点击安装爆反");
  stage.click({840, 300});  // beside the vehicle
  EXPECT_EQ(said(), "爆反已自由安装");
  EXPECT_TRUE(selected().dict("mount").flag("free"));
  expect_it_loads();
}

TEST_F(ReactivePage, WholeFacesAreFilledAsTwins) {
  open(armed_hull(1));
  choose_mode(Mode::FILL);
  choose("Region", 5);  // left and right alike
  // A preview leaves the design untouched until it is confirmed.
  EXPECT_TRUE(tiles().empty());
  press("确认安装预览");
  const std::size_t count = tiles().size();
  ASSERT_GT(count, 10u);
  EXPECT_EQ(count % 2, 0u);
  std::map<int, int> pairs;
  // Tiles are counted by pair number. With 24 tiles there must be 12 different numbers, half as
  // many as tiles.
  for (const Dict& tile : tiles()) ++pairs[int(tile.whole("pair"))];
  EXPECT_EQ(pairs.size(), count / 2);
  expect_it_loads();
  shop->history.undo();
  EXPECT_TRUE(tiles().empty());

  choose("Region", 2);  // the turret's front
  press("确认安装预览");
  ASSERT_FALSE(tiles().empty());
  for (const Dict& tile : tiles()) EXPECT_EQ(mount_host(tile), 1);
  expect_it_loads();
}

TEST_F(ReactivePage, TilesWrapRoundAnEdge) {
  open(Design::blank());
  choose_mode(Mode::CORNER);
  press("选取相邻表面");
  // This mode needs two surfaces, so after the first tap the form says that another is missing.
  tap(flank(0.4));
  EXPECT_EQ(said(), "还需要点选一个相邻表面。");
  const Dict hull = shop->design.dict("hull");
  // Heights are measured from the middle of the hull, which puts the roof at half its height.
  tap({0.4, hull.real("height") / 2, 0.4});  // the roof
  press("确认安装预览");
  EXPECT_GT(tiles().size(), 4u) << said();
  expect_it_loads();
}

TEST_F(ReactivePage, ChevronsAreStagedBeforeTheyAreInstalled) {
  open(Design::blank());
  EXPECT_EQ(dynamic_cast<OptionPicker*>(stage.find("Mode"))->entry_count(), 6);
  choose("Asset", 1);
  choose_mode(Mode::CHEVRON_SMART);
  shop->mirror_enabled = true;
  press("点选组合位置");
  tap(flank(0.4));
  EXPECT_TRUE(tiles().empty());
  press("安装并继续");
  EXPECT_EQ(tiles().size(), 2u) << said();
  // No button is pressed before this tap, because installing and continuing leaves the form
  // waiting for the next place. Each installation adds two tiles while mirroring is on.
  tap(flank(-0.8));
  press("安装");
  EXPECT_EQ(tiles().size(), 4u);
  EXPECT_EQ(ERA::layout(selected()), ERA::Layout::CHEVRON);
  expect_it_loads();

  press("点选组合位置");
  // Going back ends the wait for a tap and says so; the page itself stays usable.
  shop->go_back();
  EXPECT_EQ(said(), "已取消〈型安装预览。");
  EXPECT_FALSE(shop->form()->waits_for_tap());
}

}  // namespace
}  // namespace tess
