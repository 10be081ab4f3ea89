/*
 * Runs two workshops by turns on one archive and checks that neither destroys what the other has
 * stored. build() gives each edit a length of its own, so the archive can be compared as a list of
 * numbers. Each Game also notes what its archive page listed last and what it has opened or saved,
 * and from these the helpers work out which vehicle a step may rightly remove. Fixed stories come
 * first, then a long random one that allows no other loss.
 */
#include "engine/core/random.hpp"
#include "sharing/library.hpp"
#include "sharing/warehouse.hpp"
#include "support/full_disk.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/design.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {
namespace {

double length(const Dict& design) {
  return design.dict("hull").real("length");
}

// Two games of one player, with one archive. Each vehicle is known by its length.
class TwoGames : public FreshStage {
 protected:
  struct Game {
    Stage& stage;
    Workshop& workshop;
    // Falling order, the same as that of the cards on the page, so a card's position finds its
    // entry here.
    std::map<int, double, std::greater<>> seen;  // as its archive was listed last
    std::map<int, double> own;                   // what it has opened or saved itself, by number
  };

  static Game start(Stage& stage) {
    auto made = std::make_unique<Workshop>();
    made->design = Design::blank();
    stage.frames();  // it is this one's turn
    auto& workshop = stage.tree().top().add(std::move(made));
    stage.frames(2);
    return {stage, workshop, {}, {}};
  }
  void build(Game& game) {
    // The counter is shared by both games and grows with each call, 4.001, 4.002 and so on, so no
    // two edits can be mistaken for each other.
    Dict(game.workshop.design.dict("hull")).set("length", next_length_ += 0.001);
    game.workshop.changed();
  }
  // Gives the vehicle whose place it may take.
  double save(Game& game, bool as_copy = false) {
    // Time moves on first, so that no two saves fall on the same moment.
    clock.advance(1);
    // Read before saving, since the save may change the number. A number not met yet gives 0,
    // which is no vehicle's length.
    const double before = game.own[int(game.workshop.design.whole("warehouse_slot"))];
    as_copy ? game.workshop.drafts.save(true, "另一辆") : game.stage.click("保存");
    // The number is looked up again, because a save that meets a foreign change ends up under a
    // new one.
    game.own[int(game.workshop.design.whole("warehouse_slot"))] = length(game.workshop.design);
    return as_copy ? 0 : before;
  }
  void open_archive(Game& game) {
    game.stage.click("仓库");
    game.seen = archive();
  }
  static std::map<int, double, std::greater<>> archive() {
    std::map<int, double, std::greater<>> lengths;
    for (const int id : Library::ids()) lengths[id] = length(Library::read(id)->design);
    return lengths;
  }
  static std::vector<double> lengths() {
    std::vector<double> all;
    for (const auto& [id, length] : archive()) all.push_back(length);
    return all;
  }

  Stage other_stage{1280, 720, Window::Kind::HEADLESS};
  Game first = start(stage), second = start(other_stage);

 private:
  double next_length_ = 4;
};

TEST_F(TwoGames, WhatTheOtherHasSavedIsNotWrittenOver) {
  build(first);
  save(first);
  // The second game takes over the stored vehicle and saves its own edit under the same number,
  // while the first still holds the older state.
  open_archive(second);
  second.stage.click("继续编辑");
  build(second);
  save(second);
  const double others = length(second.workshop.design);
  build(first);
  save(first);
  EXPECT_TRUE(first.stage.find("仓库中的「车辆 01」已在别处改动，没有覆盖。当前设计另存为「车辆 01 · 2」。"));
  // By falling number: the copy of the first game stands before the vehicle that the second one
  // saved.
  EXPECT_EQ(lengths(), (std::vector{length(first.workshop.design), others}));

  // From here on that is his own, whatever he steps back to
  first.workshop.history.undo();
  // Undo reaches back to before the conflict. The save must still go to the copy and not to the
  // number that now belongs to the other.
  save(first);
  EXPECT_EQ(lengths(), (std::vector{length(first.workshop.design), others}));
}

TEST_F(TwoGames, TheArchiveActsOnWhatItShows) {
  build(first);
  save(first);
  open_archive(second);
  open_archive(first);
  first.stage.click("删除");
  first.stage.click("确认删除");
  first.stage.click("返回车间");
  build(first);
  save(first);  // with the number that is free again
  // The second page still shows the deleted vehicle, but its number now leads to another one. The
  // number alone must not be enough to delete it.
  second.stage.click("删除");
  EXPECT_TRUE(second.stage.find("「车辆 01」已在别处改动，列表已更新。"));
  EXPECT_FALSE(second.stage.find("确认删除"));
  EXPECT_EQ(Library::ids().size(), 1u);
}

TEST_F(TwoGames, AFullDiskIsCalledThat) {
  build(first);
  save(first);
  // Holds until the end of the test. The save before it went through, so there is a stored vehicle
  // to overwrite and to duplicate.
  const FullDisk full;
  build(first);
  save(first);
  EXPECT_TRUE(first.stage.find("保存失败（磁盘空间不足）。"));
  open_archive(first);
  first.stage.click("复制");
  EXPECT_TRUE(first.stage.find("复制失败。磁盘空间不足。"));
}

// Whatever they do by turns, no vehicle goes but the one that somebody deletes, or saves anew.
class TwoBusyGames : public TwoGames {
 protected:
  // These give the vehicle that may be gone afterwards.
  double work_in_workshop(Game& game) {
    // Of ten draws, 0 saves as a copy, 1 to 3 save, 4 and 5 edit, 6 undoes and 7 to 9 open the
    // archive. Only the plain save can replace a vehicle.
    const std::int64_t what = random.whole(0, 9);
    if (what < 4) return save(game, what == 0);
    if (what < 6) return build(game), 0;
    if (what < 7) return game.workshop.history.undo(), 0;
    return open_archive(game), 0;
  }
  double work_in_archive(Game& game) {
    game.stage.click("全部车辆");  // its first page
    std::vector<const Button*> cards;
    for (const Button* button : game.stage.tree().top().below<Button>())
      if (button->variation() == "CatalogCard") cards.push_back(button);
    if (cards.empty()) return game.stage.click("返回车间"), 0;
    const std::size_t card = cards.size() > 1 && random.chance(0.3);
    // What the page showed, not what the archive holds now: the other game may have changed it
    // since.
    const auto [id, shown] = *std::next(game.seen.begin(), std::ptrdiff_t(card));
    game.stage.click(cards[card]->screen_rect().low + Vec2(random.real(20, 300), 60));

    // Repeated entries are weights: opening comes up three times in seven, deleting twice.
    constexpr const char* ACTIONS[] = {"继续编辑", "继续编辑", "继续编辑", "删除", "删除", "重命名", "复制"};
    const std::string action = ACTIONS[random.whole(0, 6)];
    game.stage.click(action);
    game.stage.frames(2);
    // The archive page has closed, so the vehicle was opened. A later save may now replace it.
    if (!game.stage.find("返回车间")) game.own[id] = shown;
    if (game.stage.find("重命名车辆")) {
      game.stage.type("虎");
      game.stage.key(KeyCode::ENTER);
    }
    // Asked before the click that closes the question. An outdated card never gets this far, and
    // then no vehicle may go.
    const bool deletes = game.stage.find("确认删除");
    if (deletes) game.stage.click("确认删除");
    game.seen = archive();
    return deletes ? shown : 0;
  }

  // A fixed seed, so a failing turn comes up again in the next run.
  Random random{11};
};

TEST_F(TwoBusyGames, LoseNoVehicle) {
  std::vector<double> kept;
  for (int turn = 0; turn < 300 && !HasFailure(); ++turn) {
    clock.advance(1);
    Game& game = random.chance(0.5) ? first : second;
    const double may_go = game.stage.find("返回车间") ? work_in_archive(game) : work_in_workshop(game);
    const std::vector<double> left = lengths();
    // A result of 0 from the helpers matches no vehicle, so after such a turn every one kept so
    // far must still be there.
    for (const double vehicle : kept)
      EXPECT_TRUE(vehicle == may_go || std::ranges::count(left, vehicle)) << "turn " << turn;
    kept = left;
  }
}

}  // namespace
}  // namespace tess
