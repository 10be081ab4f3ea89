// Hulls and turrets shaped by hand, as a player would.

#include "engine/core/text.hpp"
#include "engine/ui/controls/number_field.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/free.hpp"
#include "workshop/pages/shop.hpp"
#include "workshop/planning/structural_plan.hpp"

namespace tess {
namespace {

// Hulls, turrets and guns are changed by way of plans: a page makes a proposal, the design stays
// as it is, and confirming puts the change in as one step of the history. The tests press and type
// as a player would, find the spot to tap from the hull's own mesh, and compare copies of the
// design before, during and after. Volume serves as the measure of whether a shape has grown.
// Copies matter because the design is edited in place.
class StructurePage : public Shop {
 protected:
  Dict hull() const { return shop->design.dict("hull"); }
  void type(std::string_view title, double value) {  // and leaves the field by what is pressed next
    auto* number = shop->sections().find<NumberField>(title);
    ASSERT_TRUE(number) << title;
    number->above<Scroll>()->show(*number);
    // The page needs frames after scrolling before the rectangle of the field can be used for a
    // click.
    stage.frames(2);
    stage.click(number->field().screen_rect().center());
    stage.type(Text::format("%.2f", value));
  }
  bool offered(std::string_view what) const { return stage.find(what) != nullptr; }
  void confirm() {
    // Only a waiting proposal can be confirmed; if there is none, the message on the page tells
    // why.
    ASSERT_TRUE(shop->proposal) << shop->production.shown();
    press("确认应用");
    expect_it_loads();
  }
  // The middle of the hull's largest plate that faces there, vehicle space.
  Vec3 plate(const Vec3& normal) const {
    Vec3 place(0.0);
    double most = 0;
    const Free::Mesh mesh = Plan::edit_mesh(hull(), 0);
    for (const Free::Mesh::Loop& face : mesh.faces) {
      const std::vector<Vec3> polygon = mesh.polygon(face);
      // The projection onto the normal ranks the plates, so size and direction both count: 3
      // square metres tilted by 60 degrees count as 1.5 and lose to a level roof of 2. Open loops
      // count as 0 and are passed over. If nothing faces that way, the origin is returned.
      const double facing = face.open ? 0 : dot(area_vector(polygon), normal);
      if (facing <= most) continue;
      most = facing;
      place = Free::center(polygon);
    }
    return place;
  }
  double volume() const { return Plan::stats(shop->design, 0).volume; }
};

TEST_F(StructurePage, ARaisedSectionIsOneStepBack) {
  enter(Samples::read(-12)->design, "hull");
  const Dict parametric = shop->design.copy();
  press("精细建造");
  press("按当前包络生成截面");
  EXPECT_EQ(shop->design, parametric);  // until it is confirmed
  confirm();

  const Dict first = shop->design.copy();
  const double before = volume();
  choose("Section", 1);
  type("顶部高度", hull().dict("engineering").array("sections").dict(1).real("top") + 0.2);
  press("预览截面变更");
  EXPECT_EQ(shop->design, first);
  confirm();
  EXPECT_GT(volume(), before);
  // Two plans were confirmed, so two undos lead to the parametric hull and nothing is left to
  // undo. Typing and previewing add no steps of their own.
  shop->history.undo();
  EXPECT_EQ(shop->design, first);
  shop->history.undo();
  EXPECT_EQ(shop->design, parametric);
  EXPECT_FALSE(shop->history.can_undo());
}

TEST_F(StructurePage, WhatAPageIsAboutIsSeenAndCanBeTapped) {
  enter(Design::blank(), "crew");
  EXPECT_TRUE(shop->interior_open);
  shop->navigation.select_page("exhaust");
  EXPECT_FALSE(shop->interior_open);
  shop->navigation.select_page("power");
  shop->navigation.select_page("base_armor");
  // The interior, opened for the page before, must be closed again, as the tap below is meant for
  // the outer plate.
  EXPECT_FALSE(shop->interior_open);
  stage.seconds(1);
  tap(plate(RIGHT));
  EXPECT_EQ(shop->page, "base_armor");
  EXPECT_GE(shop->selection.armor_face, 0);
}

TEST_F(StructurePage, PlatesAreBuiltUponInTheLevelOfFeatures) {
  enter(Samples::read(-12)->design, "hull");
  press("精细建造");
  choose("ShapingTool", 1);
  // Nothing can be previewed until a plate has been tapped.
  EXPECT_FALSE(offered("预览局部结构"));
  const double before = volume();
  tap(plate(UP));
  press("预览局部结构");
  confirm();
  EXPECT_GT(volume(), before);

  // Wheels go through the sides only.
  choose("Feature", 4);
  tap(plate(UP));
  EXPECT_FALSE(offered("预览局部结构"));
  tap(plate(RIGHT));
  press("预览局部结构");
  confirm();
}

TEST_F(StructurePage, ThePlateLevelPullsBevelsAndCuts) {
  enter(Samples::read(-12)->design, "hull");
  shop->set_build_level(2);
  const Dict start = shop->design.copy();
  tap(plate(UP));
  const double before = volume();
  // The tap before selected the roof and gave it handles. Pulling it up by 0.1 makes a proposal,
  // which still has to be confirmed.
  pull(1, 0.1);
  confirm();
  EXPECT_GT(volume(), before);

  const Vec3 roof = plate(UP);
  choose("Picked", 1);
  tap(roof);
  // A tapped plate only shows its outline; the bevel needs an edge, which a second tap picks.
  EXPECT_FALSE(offered("预览边缘倒角"));
  const ShapeOverlay outline = shop->form()->overlay();
  // The first two points of the wire are the ends of one edge, and their middle is well away from
  // the corners.
  tap((outline.wire[0] + outline.wire[1]) / 2.0);
  press("预览边缘倒角");
  confirm();

  choose("Picked", 2);
  tap(plate(UP));
  choose("PlateWork", 3);
  type("轮廓宽度", 0.4);
  type("轮廓长度", 0.4);
  press("预览局部结构");
  confirm();
  // Pull, bevel and cut were confirmed one by one, so three undos restore the start.
  for (int i = 0; i < 3; ++i) shop->history.undo();
  EXPECT_EQ(shop->design, start);
}

TEST_F(StructurePage, AHullThatWasFoundByATapCanBePulledAt) {
  enter(Samples::read(-12)->design, "optics");
  shop->set_build_level(2);
  press("顶点");
  tap(plate(RIGHT));
  ASSERT_EQ(shop->page, "hull");
  // The tap has led from the page of optics to that of the hull, whose overlay now offers the
  // corners as dots.
  const std::vector<Vec3> corners = shop->form()->overlay().dots;
  ASSERT_FALSE(corners.empty()) << "those of the plate that was tapped";
  tap(corners[0]);
  EXPECT_TRUE(shop->selection.component());
}

TEST_F(StructurePage, ANewHowitzerOnATurretFiresOverHills) {
  enter(Samples::read(-12)->design, "gun");
  press("榴弹炮");
  press("加装榴弹炮");
  press("确认安装");
  const Dict gun = shop->selection.part("guns");
  EXPECT_NE(host_of(gun), 0);
  // The profile is worked out at each call, so the second reading includes the new elevating gear,
  // which adds about 40 degrees.
  const auto highest = [&] { return Design::weapon_profile(shop->context(), gun).elevation; };
  EXPECT_NEAR(highest(), 34, 2);  // by hand
  press("安装独立高低机");
  EXPECT_NEAR(highest(), 74, 2);
}

TEST_F(StructurePage, ThePageOfGunsBeginsWithThoseOfTheVehicle) {
  enter(Samples::read(-24)->design, "gun");
  EXPECT_EQ(Arms::family(shop->selection.part("guns")), GunFamily::SMOOTHBORE);
  press("榴弹炮");
  EXPECT_FALSE(offered("InstalledPart")) << "a family without guns is shown when the player asks for it";
}

TEST_F(StructurePage, GoingBackEndsWaitingForATapBeforeItLeaves) {
  enter(Samples::read(-12)->design, "hull");
  bool left = false;
  // Set if going back leaves the workshop. Here each call may only end the wait for a tap.
  shop->home_requested.connect([&] { left = true; });
  constexpr std::pair<const char*, const char*> BEGIN[]{
      {"optics", "安装"},   {"hatches", "安装"},     {"smoke", "安装"},
      {"crew", "预览安置"}, {"exhaust", "点选安装"}, {"add_armor", "新建装甲模块"}};
  for (const auto& [page, button] : BEGIN) {
    shop->navigation.select_page(page);
    press(button);
    EXPECT_TRUE(shop->form()->waits_for_tap()) << page;
    shop->go_back();
    EXPECT_FALSE(shop->form()->waits_for_tap() || left) << page;
  }
}

TEST_F(StructurePage, CancellingLeadsBackToBeforeTheFirstOfSeveralPlans) {
  enter(Samples::read(-12)->design, "hull");
  shop->set_build_level(1);
  press("按当前包络生成截面");
  const Dict draft = shop->design.copy();
  // A second plan is presented while the first still waits. Cancelling must undo both at once,
  // with the interior closed again and no step in the history.
  shop->proposal.present_install(draft, "modules", 0, "发动机");
  EXPECT_TRUE(shop->interior_open);
  press("取消");
  EXPECT_FALSE(shop->interior_open);
  EXPECT_FALSE(shop->history.can_undo());
}

TEST_F(StructurePage, ANameGivenWhileAPlanWaitsIsKept) {
  enter(Samples::read(-12)->design, "power");
  shop->proposal.present_install(shop->design.copy(), "modules", 0, "发动机");
  // The plan was made from a copy without this name. Confirming must therefore not simply put that
  // copy in place of the design.
  shop->design.make_dict("warehouse").set("name", "铁牛");
  press("确认安装");
  EXPECT_EQ(shop->design.dict("warehouse").text("name"), "铁牛");
}

TEST_F(StructurePage, ATurretTakesAllAlongInOneStep) {
  enter(Samples::read(-10)->design, "turret");
  // The history starts at the design as it was loaded, so that a single undo can be expected to
  // empty it.
  forget_steps();
  const Dict before = shop->design.copy();
  row("炮塔高度").enter(1.4);
  const Dict after = shop->design.copy();
  EXPECT_NE(after["hatches"], before["hatches"]);
  shop->history.undo();
  EXPECT_EQ(shop->design, before);
  EXPECT_FALSE(shop->history.can_undo());
  shop->history.redo();
  EXPECT_EQ(shop->design, after);
}

TEST_F(StructurePage, RowsAndMessageShowWhatAChangeDidElsewhere) {
  enter(Samples::read(-10)->design, "turret");
  const double ring = row("座圈宽度").value();
  row("炮塔宽度").enter(1.4);
  stage.seconds(0.3);
  // The ring has to shrink along with the turret, though only the width was entered. Its row is
  // looked up again to read the new value.
  EXPECT_LT(row("座圈宽度").value(), ring - 0.3);
  EXPECT_NE(shop->production.shown().find("失去安装位"), std::string::npos) << shop->production.shown();
}

// Figures come from the model, also onto a page that is drawn anew without any change.
TEST_F(StructurePage, FiguresStayOnAPageThatIsDrawnAnew) {
  const auto tells = [&](std::string_view figure) {
    return std::ranges::any_of(shop->sections().below<Label>(), [&](const Label* label) {
      return label->text().find(figure) != std::string::npos;
    });
  };
  enter(Samples::read(-12)->design, "gun");
  EXPECT_TRUE(tells("后坐冲量"));
  press("精细建造");
  EXPECT_TRUE(tells("后坐冲量"));
  press("快捷建造");
  shop->navigation.select_page("turret");
  press("高级截面编辑");
  choose("中部截面", 0);
  EXPECT_TRUE(tells("有效舱室"));

  const auto texts = [&] {
    std::string all;
    for (const Label* label : shop->sections().below<Label>()) all += label->text() + "\n";
    return all;
  };
  for (const Pages::Category& category : Pages::CATEGORIES)
    for (const Pages::Page& page : category.pages) {
      shop->navigation.select_page(page.key);
      // Figures arrive from the model with a delay, so the text is read only after a while, both
      // before and after the form is rebuilt.
      stage.seconds(0.2);
      const std::string before = texts();
      shop->rebuild_form();
      stage.seconds(0.2);
      EXPECT_EQ(texts(), before) << page.key;
    }
}

TEST_F(StructurePage, FreeHullsKeepAPageForQuickBuilding) {
  enter(Design::blank(), "hull");
  shop->set_build_level(1);
  press("按当前包络生成截面");
  confirm();
  press("返回车体塑形");
  const double length = hull().real("length");
  row("车体长度").enter(length + 0.5);
  // On a free hull the entered length only waits in the form; the design changes once the preview
  // is confirmed.
  EXPECT_DOUBLE_EQ(hull().real("length"), length);
  press("预览尺寸调整");
  confirm();
  EXPECT_DOUBLE_EQ(hull().real("length"), length + 0.5);
  press("车首");
  press("预览车首调整");
  EXPECT_FALSE(shop->proposal);  // as nothing was asked for
  row("端部倾角调整").enter(10);
  press("预览车首调整");
  confirm();
}

}  // namespace
}  // namespace tess
