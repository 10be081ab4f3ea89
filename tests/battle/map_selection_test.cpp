/*
 * Works the map selection as a player would, by the texts on its controls, and listens to what it
 * asks for. One test follows vehicle, map and side into the request to drive, the other opens the
 * panel without vehicles.
 */
#include "battle/map_selection.hpp"

#include "ui/kit/fresh_stage.hpp"

namespace tess {
namespace {

class MapSelectionTest : public FreshStage {
 protected:
  // Finds a picker by the text it shows at the moment, so a choice changes what the next call has
  // to look for. The two frames let the panel show the choice.
  void choose(const char* shown, int entry) {
    dynamic_cast<OptionPicker&>(*stage.find(shown)).menu().choose(entry);
    stage.frames(2);
  }
};

TEST_F(MapSelectionTest, StartsWithWhatWasChosen) {
  auto& panel =
      stage.add<MapSelection>({}, std::vector<StoredVehicle>{{.name = "甲", .design = {{"id", 1}}},
                                                             {.name = "乙", .design = {{"id", 2}}}});
  std::string chosen;
  panel.drive_requested.connect([&](const Dict& design, int side, const std::string& map) {
    chosen = std::to_string(design.whole("id")) + map + std::to_string(side);
  });
  stage.frames(2);
  choose("西侧出生点", 1);
  choose("边境小镇", 1);
  EXPECT_TRUE(stage.find("南侧出生点")) << "the side stays, its name is the other map's";
  EXPECT_TRUE(stage.find("Map02 · 242 × 290 米"));
  choose("甲", 1);
  stage.click("自由驾驶");
  // Vehicle 2, map "frontline" and side 1, put together in that order by the listener above.
  EXPECT_EQ(chosen, "2frontline1");
}

TEST_F(MapSelectionTest, NeedsAVehicle) {
  auto& panel = stage.add<MapSelection>({}, std::vector<StoredVehicle>());
  int driven = 0, dismissed = 0;
  panel.drive_requested.connect([&] { ++driven; });
  panel.dismissed.connect([&] { ++dismissed; });
  stage.frames(2);
  stage.click("自由驾驶");
  // Without a vehicle the button asks for nothing, but Escape still closes the panel.
  EXPECT_EQ(driven, 0);
  stage.key(KeyCode::ESCAPE);
  EXPECT_EQ(dismissed, 1);
}

}  // namespace
}  // namespace tess
