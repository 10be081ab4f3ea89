// Armour modules made of layers, used as a player would.

#include "vehicle/outside/composite.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/simulation/field.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class CompositePages : public Shop {
 protected:
  std::vector<Vec3> modules() const {
    std::vector<Vec3> found;
    for (const Dict& part : records(shop->design, "armor"))
      if (part.has("composite")) found.push_back(part.vec3("p"));
    return found;
  }
  // Casts inwards from x = 9 and uses the hit without asking, so y and z have to lie where there
  // is armour.
  Vec3 side(double y, double z) const {  // the armour on the right
    return ReactiveMounts::cast(*ReactiveMounts::frames(shop->context()), {9, y, z}, -RIGHT, 9)->point;
  }
};

TEST_F(CompositePages, AModuleThatFindsAnotherPlaceTakesItsTwinAlong) {
  const Dict design = sample("breakthrough_tank_av");
  // The sample must hold at least one armour part with layers; nothing else ends this search.
  int index = 0;
  while (!design.array("armor").dict(std::size_t(index)).has("composite")) ++index;
  enter(design, Composite::page(design.array("armor").dict(std::size_t(index))));
  shop->selection.select(index);
  shop->rebuild_form();
  stage.click("左右镜像");
  const std::vector<Vec3> before = modules();
  EXPECT_TRUE(shop->selection.component());
  press("新建装甲");
  EXPECT_FALSE(shop->selection.component()) << "the next tap is for another one";
  press("新建装甲");

  press("安装与位置");
  press("重新选面");
  // A place 0.4 further along z, cast onto the surface so that the tap hits armour there.
  const Vec3 next = side(before[0].y, before[0].z + 0.4);
  tap(next);
  press("确认安装");
  const std::vector<Vec3> now = modules();
  ASSERT_EQ(now.size(), 2u);
  EXPECT_NEAR(now[0].z, next.z, 0.05);
  // The twin is the mirror image in x: (-1.2, 0.5, 2) times (-1, 1, 1) has to give (1.2, 0.5, 2)
  // again.
  EXPECT_LT(distance(now[0], now[1] * Vec3(-1, 1, 1)), 1e-6);
}

TEST_F(CompositePages, UndoStaysWithThePlainPlatesAndAnotherDesignBeginsAnew) {
  enter(sample("breakthrough_tank_av"), "add_armor");
  press("传统装甲板");
  press("添加");
  shop->history.undo();
  stage.frames(2);
  // The way back to the modules is still offered, so undo has not left the plates.
  EXPECT_TRUE(stage.find("返回装甲模块"));

  shop->navigation.select_page("hull");
  press("高级轮廓 · 俯视");
  EXPECT_TRUE(stage.find("返回参数编辑"));
  // The outline editor was open on the earlier design, so it has to close when another takes its
  // place.
  shop->drafts.replace(Design::hull_template(1), "");
  stage.frames(2);
  EXPECT_FALSE(stage.find("返回参数编辑"));
}

}  // namespace
}  // namespace tess
