// The pages of skirts and grilles, used as a player would.

#include "vehicle/design/record.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/simulation/field.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/editor/outline_edit.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class ProtectionPages : public Shop {
 protected:
  std::vector<Dict> panels() const {
    std::vector<Dict> found;
    for (const Dict& part : records(shop->design, "armor"))
      if (part.has("external")) found.push_back(part);
    return found;
  }
  // Needs a selected part: the index is used as it is.
  Dict selected() const { return shop->design.array("armor").dict(std::size_t(shop->selected)); }
  bool ready_to_apply() const { return !dynamic_cast<Button*>(stage.find("ApplyGroup"))->disabled(); }
  // Counts by undoing everything, so the design is back at its oldest step afterwards.
  int steps() {
    int count = 0;
    for (; shop->history.can_undo(); ++count) shop->history.undo();
    return count;
  }
};

TEST_F(ProtectionPages, AGroupIsPlannedAppliedChangedAndTakenOff) {
  const std::tuple<const char*, const char*, const char*> PAGES[]{
      {"skirts", "应用分段裙甲", "块裙甲"},
      {"grille", "应用格栅覆盖", "块格栅"},
      {"long_skirts", "应用全长侧裙", "件全长侧裙"}};
  for (const auto& [page, apply, said] : PAGES) {
    SCOPED_TRACE(page);
    enter(sample("offensive_tank"), page);
    shop->design.array("armor").clear();  // the sample's own
    shop->design.array("skirt_groups").clear();
    shop->changed();
    // Clearing the sample's armour must not count as a step, or the check of can_undo() further
    // down would find it.
    forget_steps();
    shop->rebuild_form();
    EXPECT_FALSE(ready_to_apply());  // until the plan is there
    stage.seconds(0.2);
    EXPECT_TRUE(ready_to_apply());
    EXPECT_TRUE(panels().empty());

    SliderRow& gap = row(page == std::string("grille")   ? "四周离车间隙"
                         : page == std::string("skirts") ? "左右两侧离车间隙"
                                                         : "车体外侧附加间距");
    // The signals come in the order of a real pull: grabbed, changed, released. The last value,
    // 0.1, is what the applied group has to hold as "lateral".
    gap.slider().grabbed.emit();
    for (const double value : {0.2, 0.3, 0.1}) gap.slider().changed.emit(value);
    // The arrangement no longer fits the settings while the slider is held, so it can't be applied
    // until a new plan is there.
    EXPECT_FALSE(ready_to_apply());
    gap.slider().released.emit(true);
    stage.seconds(0.2);
    EXPECT_FALSE(shop->history.can_undo());  // only settings have changed

    press(apply);
    const std::size_t count = panels().size();
    EXPECT_GE(count, 2u);
    EXPECT_NE(shop->production.shown().find(said), std::string::npos) << shop->production.shown();
    EXPECT_EQ(shop->design.array("skirt_groups").dict(0).real("lateral"), 0.1);
    expect_it_loads();
    shop->history.undo();
    EXPECT_TRUE(panels().empty());
    shop->history.redo();
    EXPECT_EQ(panels().size(), count);

    const Dict built = shop->design;
    // The shop is freed and opened again with the built design, so the page has to find the group
    // in the design and not in anything it remembered.
    shop->free();
    stage.frames(2);
    enter(built, page);  // on the only group that there is
    press("预览排列");
    stage.seconds(0.2);
    press(apply);
    EXPECT_EQ(panels().size(), count);
    press("拆除整组");
    EXPECT_TRUE(panels().empty() && shop->design.array("skirt_groups").empty());
    // Applying the same arrangement again is expected to leave no step, so removing the group is
    // the only one.
    EXPECT_EQ(steps(), 1);
    shop->free();
    stage.frames(2);
  }
}

TEST_F(ProtectionPages, WhatWasDoneByHandOutlivesTheNextPlan) {
  enter(sample("offensive_tank"), "skirts");
  shop->design.array("armor").clear();
  shop->design.array("skirt_groups").clear();
  shop->changed();
  shop->rebuild_form();
  stage.seconds(0.2);
  press("应用分段裙甲");
  const std::size_t count = panels().size();

  shop->mirror_enabled = true;
  choose("Member", 2);
  // Kept as an id because removing panels moves the others to different indices in the list.
  const int edited = id_of(selected());
  row("高度").enter(0.5);
  expect_it_loads();
  choose("Panel", 0);
  press("拆除");  // with its twin
  // The mirror is on, so one press takes off two panels.
  EXPECT_EQ(panels().size(), count - 2);
  expect_it_loads();

  press("整组裙甲");
  choose("Segments", 0);
  stage.seconds(0.2);
  press("应用分段裙甲");
  // The new plan must not fill the two gaps again, and the panel changed by hand keeps its height
  // of 0.5.
  EXPECT_EQ(panels().size(), count - 2);
  EXPECT_EQ(WeaponLayout::find(shop->design.array("armor"), edited).real("height"), 0.5);
  expect_it_loads();
}

TEST_F(ProtectionPages, APanelIsPutOnASurfaceCopiedAndReshaped) {
  enter(Design::blank(), "skirts");
  stage.seconds(1);
  press("单块裙甲");
  press("点选表面安装");
  // A tap where nothing can be mounted is answered with a message, and the page goes on waiting:
  // the next tap mounts the panel without another press of the button.
  stage.click({200, 500});  // the floor
  EXPECT_EQ(shop->production.shown(), "请选择可安装的车体或炮塔表面。");
  tap(flank(0.4));
  ASSERT_EQ(panels().size(), 1u) << shop->production.shown();
  EXPECT_EQ(selected().dict("external").whole("side"), 1);
  // A panel mounted by hand has slot -1.
  EXPECT_EQ(selected().dict("external").whole("slot"), -1);
  press("复制一块");
  EXPECT_EQ(panels().size(), 2u) << shop->production.shown();
  expect_it_loads();

  choose("BuildLevel", 1);
  // Reads the selected part anew at each call, since every edit changes it.
  const auto corners = [&] { return selected().array("vertices").size(); };
  choose("Outline preset", 2);
  std::size_t before = corners();
  press("顶点倒角");
  EXPECT_EQ(corners(), before + 1);
  press("删除顶点");
  press("边上插点");
  // Chamfering turns one corner into two, deleting takes one away and inserting adds one: from 4
  // it goes to 5, 4 and 5.
  EXPECT_EQ(corners(), before + 1);
  expect_it_loads();

  auto& outline = *shop->sections().find<OutlineEdit>("Outline");
  // A copy, so that the filter is asked about the moved corner without changing the outline
  // itself.
  Polygon far = outline.points;
  far[0].x = -0.65;
  EXPECT_FALSE(outline.point_filter(far));

  choose("PanelKind", 6);  // a grille: it goes on on its own page
  EXPECT_EQ(shop->page, "grille");
  EXPECT_EQ(External::kind(selected()), 6);
  expect_it_loads();
  press("重新吸附");
  // Nothing is selected while the page waits for a new surface; going back selects the panel
  // again.
  EXPECT_FALSE(shop->selection.component());
  shop->go_back();
  EXPECT_TRUE(shop->selection.component());
}

}  // namespace
}  // namespace tess
