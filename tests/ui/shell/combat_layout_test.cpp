/*
 * Works the editor for the combat buttons as a player would: drag, select, apply, leave. The
 * fixture opens the editor, keeps its board and turns control names into points on the screen.
 * Changes live on the board until they are applied, and so the tests compare the board, the live
 * preferences and the file on disk.
 */
#include "settings/combat_layout.hpp"

#include "ui/kit/fresh_stage.hpp"
#include "ui/pages/combat_layout_screen.hpp"
#include "ui/shell/settings_screen.hpp"

namespace tess {
namespace {

// The place in the CONTROLS array, found by subtracting pointers, so the id has to be one of that
// array's.
int index_of(std::string_view id) {
  return int(CombatLayout::find(id) - CombatLayout::CONTROLS);
}

class CombatLayoutEditor : public FreshStage {
 protected:
  // Two frames lay out the board before its places are read. The editor is freed once dismissed,
  // so board is good only until then, and a test that goes on has to open again.
  CombatLayoutScreen& open() {
    auto& editor = stage.add<CombatLayoutScreen>();
    editor.dismissed.connect([this] { ++dismissed; });
    editor.dismissed.connect(&editor, &Node::free);
    stage.frames(2);
    board = editor.below<LayoutBoard>().front();
    return editor;
  }
  Vec2 middle(std::string_view id) { return board->to_screen(board->place(index_of(id)).center()); }
  Dict& stored() { return Preferences::live.combat_layout; }

  LayoutBoard* board = nullptr;
  int dismissed = 0;
};

TEST_F(CombatLayoutEditor, KeepsWhatFingersArranged) {
  open();
  const Vec2 from = middle("repair"), away{-60, -120};
  // The finger lands 5 units off the centre. The button has to move as far as the finger does, not
  // jump to it.
  stage.touch(2, from + Vec2(5, 5));
  stage.touch(3, middle("fire"));  // only one at a time
  stage.drag(3, {400, 300});
  stage.drag(2, from + Vec2(5, 5) + away);
  stage.lift(2);
  stage.lift(3);
  EXPECT_EQ(board->selected(), index_of("repair"));
  const Vec2 to = middle("repair");
  EXPECT_NEAR(to.y, from.y + away.y, 0.01);
  EXPECT_TRUE(stored().empty()) << "nothing counts before it is applied";

  stage.click("应用布局");
  EXPECT_EQ(dismissed, 1);
  // Emptied and read again, so that what follows comes from the file. One entry is left, since
  // just the moved button is stored.
  Preferences::live = {};
  Preferences::load_values();
  EXPECT_EQ(stored().size(), 1u);
  open();
  EXPECT_NEAR(middle("repair").x, to.x, 0.01);
  EXPECT_NEAR(middle("repair").y, to.y, 0.01);
}

TEST_F(CombatLayoutEditor, TakesTheSelectedOneOfTwoThatOverlap) {
  open();
  stage.mouse_down(middle("salvo"));
  stage.mouse(middle("gun") + Vec2(4, 4));
  stage.mouse_up(middle("gun"));
  EXPECT_TRUE(stage.find("按键有重叠，建议错开位置。"));
  // Both buttons lie under this point; the one selected before wins.
  stage.click(middle("gun"));
  EXPECT_EQ(board->selected(), index_of("salvo"));
  stage.click("复原选中按键");
  EXPECT_FALSE(stage.find("按键有重叠，建议错开位置。"));
  EXPECT_FALSE(board->place(board->selected()).contains(board->from_screen(middle("gun"))));

  stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(dismissed, 1);
  // Leaving without applying writes no file.
  EXPECT_FALSE(Files::exists(Files::user("settings.cfg")));
}

TEST_F(CombatLayoutEditor, StaysOpenWhenItCannotSave) {
  stored() = Dict{{"brake", Dict{{"scale", 1.25}}}};  // from before the present geometry
  open();
  stage.click(middle("brake"));
  EXPECT_TRUE(stage.find("125%"));
  stage.mouse_down(middle("brake"));
  // Far beyond the right edge: the button stops at the edge of its range, which is stored as 1
  // below.
  stage.mouse({5000, 300});
  stage.mouse_up({5000, 300});
  const std::string home = Files::user();
  // /dev/null is no folder, so nothing can be written below it.
  Files::set_user_folder("/dev/null/nowhere");
  stage.click("应用布局");
  EXPECT_TRUE(stage.find("布局保存失败，请重试。"));
  EXPECT_EQ(dismissed, 0);
  // A failed save leaves the live preferences as they were, and the editor stays open for another
  // try.
  EXPECT_FALSE(stored().dict("brake").has("center"));

  Files::set_user_folder(home);
  stage.click("应用布局");
  EXPECT_EQ(dismissed, 1);
  EXPECT_EQ(stored().dict("brake").vec2("center").x, 1);
  EXPECT_FALSE(stored().dict("brake").has("current_geometry")) << "it stays as old as it was";
}

TEST_F(CombatLayoutEditor, LeavesFingersToTheMenuAboveIt) {
  const FeatureSwitch mobile("mobile", true);
  open();
  stage.tap("开火");
  stage.frames(2);
  const Vec2 entry = stage.place("○  制动");
  // The menu entry lies above the board, so a tap that went through would reach the board as well.
  EXPECT_TRUE(board->covers(entry));
  stage.tap(entry);
  stage.frames(2);
  EXPECT_EQ(board->selected(), index_of("brake"));
  EXPECT_FALSE(stage.find("关闭"));
}

TEST_F(CombatLayoutEditor, LeadsBackToTheSettings) {
  auto& settings = stage.add<Settings>();
  settings.dismissed.connect([this] { ++dismissed; });
  stage.frames(2);
  stage.click("操作");
  for (bool by_key : {true, false}) {
    stage.click("编辑战斗按键布局");
    EXPECT_TRUE(stage.find("应用布局"));
    if (by_key)
      stage.key(KeyCode::ESCAPE);
    else
      settings.go_back();
    stage.frames();
    EXPECT_FALSE(stage.find("应用布局"));
  }
  // Both ways back close the editor alone; the settings stay open.
  EXPECT_EQ(dismissed, 0);
}

}  // namespace
}  // namespace tess
