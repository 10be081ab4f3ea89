/*
 * Gives the driver's weapon orders to a whole combat screen and checks the line he is told, or the
 * state of the guns where nothing is said. The fixture keeps the last line told, and the tests
 * change the gunnery directly to bring about the cases they need.
 */
#include "combat/firing.hpp"

#include "combat/flat_screen.hpp"

namespace tess {
namespace {

class Weapons : public testing::Test {
 protected:
  Weapons() {
    screen.told.connect([this](const std::string& line) { said = line; });
    stage.frames(2);
    guns = screen.firing.guns();
  }
  // Clears the last line first, so an empty result means that this order was answered with
  // silence.
  std::string after(std::string_view order, const Value& value = {}) {
    said.clear();
    screen.order(order, value);
    return said;
  }

  // The order of these members matters: the screen lives in the stage, and gunnery is taken from
  // the vehicle that the screen already drives by then.
  Stage stage{1280, 720, Window::Kind::HEADLESS};
  FlatScreen& screen = stage.add<FlatScreen>("screen");
  Gunnery& gunnery = screen.driven()->gunnery;
  std::vector<int> guns;  // the main gun, the twin
  std::string said;
};

TEST_F(Weapons, AreChosenFedAndSetByTheDriver) {
  ASSERT_EQ(guns.size(), 2u);
  EXPECT_EQ(after("auto"), "请选择双联装机炮。");
  EXPECT_EQ(after("reload"), "当前无法补充供弹装置。");
  screen.firing.next_gun();
  EXPECT_EQ(gunnery.active_gun, guns[1]);
  // Each order moves on by one mode, so the four make one round.
  for (const char* mode : {"交替射击", "仅左侧", "仅右侧", "同时射击"})
    EXPECT_EQ(after("auto"), std::string("双联机炮 · ") + mode);
  screen.firing.next_gun();
  EXPECT_EQ(gunnery.active_gun, guns[0]);
}

TEST_F(Weapons, TakeTheNextRoundOfWhichThereIsOne) {
  auto& weapon = *gunnery.state(guns[0]);
  const auto kinds = Arms::ammo_types(weapon.gun);
  std::vector<RoundKind> had;
  for (const RoundKind kind : kinds)
    if (weapon.stock.count(kind) > 0) had.push_back(kind);
  ASSERT_GE(had.size(), 2u) << "the sample carries several kinds";
  ASSERT_LT(had.size(), kinds.size()) << "and lacks some";
  for (std::size_t turn = 0; turn < had.size(); ++turn) {
    const auto now = std::ranges::find(had, weapon.kind);
    // The next kind in stock, in the order of ammo_types(), and after the last the first again.
    // With two kinds A and B it goes A, B, A, passing over those that have run out.
    const RoundKind next = now + 1 == had.end() ? had.front() : *(now + 1);
    screen.firing.next_round();
    EXPECT_EQ(weapon.kind, next);
  }
  // Leaves only the loaded kind in stock, so next_round() has nothing to change to and must keep
  // it.
  for (const RoundKind kind : had)
    if (kind != weapon.kind) weapon.stock.add(kind, -weapon.stock.count(kind));
  const RoundKind last = weapon.kind;
  screen.firing.next_round();
  EXPECT_EQ(weapon.kind, last);
}

TEST_F(Weapons, SayWhyTheyDoNotFire) {
  EXPECT_EQ(after("salvo"), "同组开火 · 1 门") << "nobody serves the twin";
  // Straight after the first salvo, so the one gun that could fire is not ready again.
  EXPECT_EQ(after("salvo"), "同组火炮暂不可开火。");
  screen.firing.next_gun();
  EXPECT_EQ(after("fire"), "炮手无法操作");
  screen.overlays.open(Overlays::INSPECTION, {[] {}});
  EXPECT_EQ(after("fire"), "") << "whoever inspects a hit does not shoot";
}

TEST_F(Weapons, MoveTogetherAsTheDriverWishes) {
  gunnery.linked.clear();
  EXPECT_EQ(after("weapon_link", 2), "") << "there is nothing to link";
  gunnery.linked = guns;
  EXPECT_EQ(after("weapon_link", 2), "武器控制 · 开火联动");
  screen.elsewhere = true;
  EXPECT_EQ(after("weapon_link", 0), "");
  // With elsewhere set, the order is written down but not carried out, so the link stays at 2
  // although 0 was asked for.
  EXPECT_EQ(int(gunnery.link), 2) << "the host has to say so first";
}

}  // namespace
}  // namespace tess
