#include "main/draft_keeper.hpp"

#include <chrono>
#include <thread>

#include "engine/core/text.hpp"
#include "main/fake_screens.hpp"
#include "main/root.hpp"
#include "sharing/library.hpp"
#include "ui/kit/fresh_stage.hpp"
#include "vehicle/compiler/design.hpp"

namespace tess {
namespace {

// Games that start one after the other, or beside each other, in the same player's folder.
class KeptDrafts : public FreshStage {
 protected:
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
  static void build(const Game& game, double length) {
    game.workshop->design.dict("hull").set("length", length);
    game.workshop->design_changed.emit();
  }
  static double length(const Game& game) { return game.workshop->design.dict("hull").real("length"); }

  // What a crash leaves: the file that the game has written, and no game that holds it.
  void crash(int file) {
    const std::string from = Files::user(Text::format("drafts/%d.json", file));
    for (int i = 0; i < 500 && !Files::exists(from); ++i) {  // workers write it in real time
      stage.seconds(0.1);
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    ASSERT_EQ(Files::copy(from, Files::user(Text::format("drafts/%d.json", file + 1))), FileError::NONE);
  }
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
  EXPECT_TRUE(second.workshop->offers_start);
  build(second, 4.75);
  first.root->free();
  second.root->free();
  EXPECT_EQ(length(start()), 4.25);
  EXPECT_EQ(length(start()), 4.75);
}

TEST_F(KeptDrafts, ACrashLosesNothingButOneThatComesAgainLeavesTheDraftAlone) {
  const Game first = start();
  build(first, 4.25);
  crash(1);
  const Game second = start();
  EXPECT_EQ(length(second), 4.25);
  crash(2);  // at once
  EXPECT_EQ(length(start()), 4.25);
  crash(3);
  save(first, 1);
  first.root->free();  // its file is free, and nothing in it
  const Game fourth = start();
  EXPECT_TRUE(fourth.workshop->offers_start);
  EXPECT_NE(length(fourth), 4.25);
  stage.frames(2);
  stage.click("再打开一次");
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
  EXPECT_EQ(Library::erase(1), FileError::NONE);
  const Game second = start();
  EXPECT_EQ(length(second), 4.5);
  EXPECT_FALSE(second.workshop->design.has("warehouse_slot"));
  save(second, 1);
  build(second, 4.75);
  second.root->free();

  clock.advance(1);
  EXPECT_EQ(Library::save(1, Design::hull_template(0), "别的"), FileError::NONE);  // by another game
  const Game third = start();
  EXPECT_EQ(length(third), 4.75);
  EXPECT_FALSE(third.workshop->design.has("warehouse_slot"));
  third.root->free();
}

TEST_F(KeptDrafts, DamagedFilesAreSetAside) {
  const std::string file = Files::user("drafts/1.json");
  ASSERT_EQ(Files::write(file, std::string_view(R"({"design": {"hull")")), FileError::NONE);
  const Game game = start();
  EXPECT_TRUE(game.workshop->offers_start);
  build(game, 4.25);
  game.root->free();
  stage.frames();
  EXPECT_TRUE(Files::exists(file + ".damaged"));
  EXPECT_EQ(length(start()), 4.25);
}

}  // namespace
}  // namespace tess
