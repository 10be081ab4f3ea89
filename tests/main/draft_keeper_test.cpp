/*
 * Checks that unsaved designs outlive the game that made them, whether it closes, crashes, shares
 * the folder with others or meets files it can't use. The first fixture drives fake workshops, so
 * that several games can stand side by side and a test can look straight at what they were handed.
 * The second runs the real workshop, where one design replaces another and the older ones stay
 * within reach of undo. In both, a design is known by the length of its hull.
 */
#include "main/draft_keeper.hpp"

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "main/fake_screens.hpp"
#include "main/real_screens.hpp"
#include "sharing/library.hpp"
#include "support/full_disk.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/design.hpp"
#include "workshop/editor/workshop.hpp"

namespace tess {
namespace {

// Games that start one after the other, or beside each other, in the same player's folder.
class KeptDrafts : public FreshStage {
 protected:
  // Both pointers are dead once the root is freed, and the workshop also when the root changes its
  // screen.
  struct Game {
    Root* root;
    FakeWorkshop* workshop;
  };
  Game start() {
    auto& root = stage.add<Root>("Root");
    stage.seconds(5);  // the intro
    root.show_workshop();
    return {&root, dynamic_cast<FakeWorkshop*>(root.screen())};
  }
  // The signal has to follow the change, as writing into the design alone announces nothing here.
  static void build(const Game& game, double length) {
    game.workshop->design.dict("hull").set("length", length);
    game.workshop->design_changed.emit();
  }
  static double length(const Game& game) { return game.workshop->design.dict("hull").real("length"); }

  // What a crash leaves: the file that the game has written, and no game that holds it.
  void crash(int file) {
    const std::string from = Files::user(Text::format("drafts/%d.json", file));
    for (int i = 0; i < 500 && !Files::exists(from); ++i) stage.seconds(0.1);
    ASSERT_EQ(Files::copy(from, Files::user(Text::format("drafts/%d.json", file + 1))), FileError::NONE);
  }
  // Besides writing the archive, it notes in the design the slot and the archive's own entry, read
  // back from the slot, and announces the change; the draft is then seen to hold nothing unsaved.
  static void save(const Game& game, int slot) {
    Dict design = game.workshop->design;
    ASSERT_EQ(Library::save(slot, design, "铁砧"), FileError::NONE);
    design.set("warehouse_slot", slot);
    design.set("warehouse", Library::read(slot)->design["warehouse"]);
    game.workshop->design_changed.emit();
  }

  FakeScreens screens;
};

TEST_F(KeptDrafts, WhatWasNotSavedIsThereAgain) {
  const Game first = start();
  EXPECT_TRUE(first.workshop->offers_start);
  build(first, 4.25);
  first.root->free();

  const Game second = start();
  EXPECT_EQ(length(second), 4.25);
  EXPECT_FALSE(second.workshop->offers_start);
  EXPECT_FALSE(second.workshop->greeting.empty());
  // Once saved, the draft must not come back, so the third game below begins like a new one.
  save(second, 1);
  second.root->free();

  const Game third = start();
  EXPECT_TRUE(third.workshop->offers_start) << "nothing was left unsaved";
  EXPECT_TRUE(third.workshop->greeting.empty());
}

TEST_F(KeptDrafts, EachGameKeepsItsOwn) {
  const Game first = start();
  build(first, 4.25);
  const Game second = start();
  // The first game is still running, so its draft is not handed to the second.
  EXPECT_TRUE(second.workshop->offers_start);
  build(second, 4.75);
  first.root->free();
  second.root->free();
  // Neither of these two games is freed, so the second start can't get the draft that the first
  // has taken and receives the other one.
  EXPECT_EQ(length(start()), 4.25);
  EXPECT_EQ(length(start()), 4.75);
}

TEST_F(KeptDrafts, ACrashLosesNothingButOneThatComesAgainLeavesTheDraftAlone) {
  const Game first = start();
  build(first, 4.25);
  crash(1);
  const Game second = start();
  EXPECT_EQ(length(second), 4.25);
  // The second game dies with the draft it had just been given; the third still opens it by
  // itself.
  crash(2);  // at once
  EXPECT_EQ(length(start()), 4.25);
  crash(3);
  save(first, 1);
  first.root->free();  // its file is free, and nothing in it
  const Game fourth = start();
  // After yet another crash the draft is no longer opened by itself: the fourth game starts plain
  // and merely offers it.
  EXPECT_TRUE(fourth.workshop->offers_start);
  EXPECT_NE(length(fourth), 4.25);
  stage.frames(2);
  stage.click("再打开一次");
  // Opening the draft may put another screen in place, so the workshop is asked for anew.
  const Game insisting{fourth.root, dynamic_cast<FakeWorkshop*>(fourth.root->screen())};
  EXPECT_EQ(length(insisting), 4.25);
  EXPECT_FALSE(insisting.workshop->offers_start);
}

TEST_F(KeptDrafts, AnArchiveThatHasChangedMeanwhileKeepsWhatItHas) {
  const Game first = start();
  build(first, 4.25);
  save(first, 1);
  build(first, 4.5);
  first.root->free();
  // The draft still names slot 1, but that archive is gone. The design has to come back with its
  // later length and without the slot.
  EXPECT_EQ(Library::erase(1), FileError::NONE);
  const Game second = start();
  EXPECT_EQ(length(second), 4.5);
  EXPECT_FALSE(second.workshop->design.has("warehouse_slot"));
  save(second, 1);
  build(second, 4.75);
  second.root->free();

  clock.advance(1);
  // Now the slot exists again but holds something else. Were the draft still tied to it, saving
  // would overwrite the other game's design.
  EXPECT_EQ(Library::save(1, Design::hull_template(0), "别的"), FileError::NONE);  // by another game
  const Game third = start();
  EXPECT_EQ(length(third), 4.75);
  EXPECT_FALSE(third.workshop->design.has("warehouse_slot"));
  third.root->free();
}

TEST_F(KeptDrafts, DamagedFilesAreSetAside) {
  const std::string file = Files::user("drafts/1.json");
  // JSON that breaks off in the middle, as a half-written file would.
  ASSERT_EQ(Files::write(file, std::string_view(R"({"design": {"hull")")), FileError::NONE);
  const Game game = start();
  EXPECT_TRUE(game.workshop->offers_start);
  build(game, 4.25);
  game.root->free();
  stage.frames();
  // The unreadable content is kept under another name, and the new draft is found all the same.
  EXPECT_TRUE(Files::exists(file + ".damaged"));
  EXPECT_EQ(length(start()), 4.25);
}

TEST_F(KeptDrafts, AFileThatNobodyCanReadIsLeftToItself) {
  // This makes 1.json a folder with something in it, which can be neither read nor written as a
  // file; the draft has to find another place.
  ASSERT_EQ(Files::make_folder(Files::user("drafts/1.json/others")), FileError::NONE);
  const Game first = start();
  build(first, 4.25);
  first.root->free();
  EXPECT_EQ(length(start()), 4.25);
}

// ---- In the real workshop, where one design takes another's place

class ReplacedDesigns : public FreshStage {
 protected:
  // The members are initialised before this body runs, so the real screens are registered by the
  // time the root asks for one.
  ReplacedDesigns() { start(); }

  void start() {
    root = &stage.add<Root>("Root");
    stage.seconds(5);  // the intro
    root->show_workshop();
    stage.frames(3);
  }
  void close_and_start() {
    root->free();
    start();
  }
  // What is written when the game closes is not there.
  void crash_and_start() {
    stage.tree().notify(Notice::APP_PAUSED);
    const std::string file = Files::user("drafts/1.json"), kept = Files::read_text(file).content;
    root->free();
    stage.frames();
    ASSERT_EQ(Files::write(file, kept), FileError::NONE);
    start();
  }
  Workshop& workshop() { return dynamic_cast<Workshop&>(*root->screen()); }
  double length() { return workshop().design.dict("hull").real("length"); }
  // Each call gives a length not used before, 4.001, 4.002 and so on, so a length tells which
  // design came back.
  double build() {
    Dict(workshop().design.dict("hull")).set("length", next_length_ += 0.001);
    workshop().changed();
    return next_length_;
  }
  void look_at_an_archived_one() {
    stage.click("仓库");
    stage.click("继续编辑");
  }
  void look_at_a_sample() {
    workshop().drafts.open_sample_picker();
    stage.frames(2);
    for (const Button* button : stage.tree().top().below<Button>())
      if (button->text() == "载入样车") return stage.click(button->screen_rect().center());
  }

  const RealScreens screens;
  Root* root = nullptr;

 private:
  double next_length_ = 4;
};

TEST_F(ReplacedDesigns, AreOfferedAgain) {
  stage.click("从零开始");
  const double built = build();
  look_at_a_sample();
  close_and_start();
  stage.click("继续未保存的设计");
  EXPECT_EQ(length(), built);

  look_at_a_sample();
  const double other = build();
  crash_and_start();
  // After a crash the design is open at once, without a click; the one before it is a step back in
  // the undo list.
  EXPECT_EQ(length(), other);
  EXPECT_TRUE(stage.find("已恢复上次未保存的设计。撤销可找回更早的一份。"));
  stage.click("撤销");
  EXPECT_EQ(length(), built);
  build();
  // The first undo takes back the new build, the second reaches the design that was left for the
  // older one.
  workshop().history.undo();
  workshop().history.undo();
  EXPECT_EQ(length(), other) << "who looks at one loses no other";
}

TEST_F(ReplacedDesigns, AreOfferedUntilTheyAreSaved) {
  stage.click("从零开始");
  build();
  stage.click("保存");
  look_at_a_sample();
  close_and_start();
  EXPECT_TRUE(stage.find("从零开始"));
  EXPECT_FALSE(stage.find("继续未保存的设计"));
}

// Whatever the player does, the last state of each vehicle that he has built on can be had again.
TEST_F(ReplacedDesigns, NoneIsLostOnAnyWay) {
  Random random(5);
  std::vector<double> built;  // the one in the workshop last, if he has built on it
  bool touched = false;
  stage.click("从零开始");
  for (int turn = 0; turn < 100 && !HasFailure(); ++turn) {
    const std::int64_t what = random.whole(0, 9);
    if (what < 3) {
      // Building on the same vehicle replaces its last state: 4.001 followed by 4.002 leaves only
      // 4.002, unless another design was opened between.
      if (touched) built.pop_back();
      built.push_back(build());
      touched = true;
    } else if (what < 7) {
      // Without an archive there is nothing to continue, so a sample is taken.
      Library::ids().empty() || random.chance(0.3) ? look_at_a_sample() : look_at_an_archived_one();
      touched = false;
    } else if (what < 8) {
      clock.advance(1);
      stage.click("保存");
      // A saved design is no longer an unsaved one, so it leaves the list.
      if (touched) built.pop_back();
      touched = false;
    } else {
      what == 8 ? close_and_start() : crash_and_start();
      std::vector<double> found;
      for (const DesignSteps::Step& step : workshop().steps->undo)
        found.push_back(step.design.dict("hull").real("length"));
      if (touched) found.push_back(length());
      // Only so many replaced designs are kept, and the open one counts on top of them; the oldest
      // go first.
      const std::ptrdiff_t most = DesignSteps::MOST_REPLACED + touched;
      if (std::ssize(built) > most) built.erase(built.begin(), built.end() - most);
      EXPECT_EQ(found, built) << "turn " << turn;
      if (!touched) stage.click("从零开始");
    }
  }
}

TEST_F(ReplacedDesigns, SoIsOneThatAFullDiskKeepsFromOpening) {
  stage.click("从零开始");
  const double built = build();
  root->free();
  stage.frames();
  {
    // The disk is full only while the game starts. The draft must not be lost by that, just
    // offered later.
    const FullDisk full;
    start();
  }
  EXPECT_NE(length(), built);
  stage.click("继续未保存的设计");
  EXPECT_EQ(length(), built);
}

TEST_F(ReplacedDesigns, ThePlayerIsToldWhenNoneIsKept) {
  // Three ways to have no backup follow: a full disk, every draft number taken, and a file where
  // the folder should be.
  const auto told = [&] { return stage.find("未保存的设计没有备份"); };
  const auto build_until_told = [&] {
    stage.click("从零开始");
    build();
    for (int i = 0; i < 500 && !told(); ++i) pass(0.1);
    EXPECT_TRUE(told());
    root->free();
    stage.frames();
  };
  {
    const FullDisk full;
    build_until_told();
  }
  {
    std::vector<std::shared_ptr<const void>> other_games;
    // Claims the locks of all eight drafts before the game starts; they are held until the end of
    // this block.
    for (int game = 1; game <= 8; ++game)
      other_games.push_back(Files::claim(Files::user(Text::format("drafts/%d.lock", game))));
    start();
    build_until_told();
  }
  Files::remove(Files::user("drafts"));
  ASSERT_EQ(Files::write(Files::user("drafts"), "no folder"), FileError::NONE);
  start();
  build_until_told();
}

}  // namespace
}  // namespace tess
