// Places for the crew.

#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class CrewPage : public Shop {
 protected:
  std::string offered() const { return dynamic_cast<OptionPicker*>(stage.find("ModuleType"))->text(); }
};

TEST_F(CrewPage, OffersWhoIsMissingUntilThePlayerChooses) {
  enter(Samples::read(-12)->design, "crew");
  // With no modules the whole crew is missing, and the offer starts from the beginning.
  shop->design.set("modules", Array());
  shop->rebuild_form();
  stage.frames(2);
  EXPECT_EQ(offered(), "驾驶员");
  press("添加");
  press("确认安装");
  EXPECT_EQ(offered(), "炮手");
  // From here the choice is the player's: it stays through both passes, which makes 1 + 2 = 3
  // modules.
  choose("ModuleType", 3);
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(offered(), "装填手");
    press("添加");
    press("确认安装");
  }
  EXPECT_EQ(shop->design.array("modules").size(), 3u);
}

}  // namespace
}  // namespace tess
