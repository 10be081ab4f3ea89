/*
 * Checks how armour schemes are summed, rescaled, refused and stored, starting from the records of
 * Materials::presets(). A scheme is one skin thickness plus a list of layers; the skin lies on
 * both faces, so it counts twice in a total. Rescaling and layer changes answer with an empty
 * record when the wish cannot be met. The library test works through a file on disk and its steps
 * build on one another, so their order matters.
 */
#include "vehicle/design/materials.hpp"

#include <gtest/gtest.h>

#include "engine/core/json.hpp"
#include "support/user_folder.hpp"
#include "vehicle/design/record.hpp"

namespace tess {
namespace {

using Thicknesses = std::vector<double>;

// The skin, then the layers; nothing for an empty record.
Thicknesses thicknesses(const Dict& scheme) {
  Thicknesses all;
  if (!scheme.empty()) all.push_back(scheme.real("shell"));
  for (const Dict& layer : records(scheme, "layers")) all.push_back(layer.real("mm"));
  return all;
}

void expect_near(const Thicknesses& found, const Thicknesses& expected) {
  // ASSERT_EQ leaves just this helper, which keeps the loop from reading past the shorter list;
  // the calling test goes on.
  ASSERT_EQ(found.size(), expected.size());
  for (std::size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 0.001) << i;
}

TEST(Materials, BuildsThePresets) {
  std::vector<double> totals;
  for (const Dict& scheme : Materials::presets()) {
    EXPECT_TRUE(Materials::valid(scheme));
    totals.push_back(Materials::thickness(scheme));
  }
  // For the first preset: 6 + 28 + 23 + 6 = 63.
  EXPECT_EQ(totals, (std::vector<double>{63, 94, 74, 24}));
  const auto stack = Materials::stack(Materials::presets()[0]);
  ASSERT_EQ(stack.size(), 4);
  EXPECT_TRUE(stack[0].shell && stack[3].shell && stack[0].material->key == "rolled" && stack[3].mm == 6);
  EXPECT_TRUE(stack[2].material->key == "fiber" && stack[2].mm == 23 && !stack[2].shell);
}

TEST(Materials, RescalesSchemes) {
  const std::vector<Dict> presets = Materials::presets();
  expect_near(thicknesses(Materials::scaled(presets[0], 126)), {12, 56, 46});
  // The skin stops at 2 mm a side, and the other 6 mm are shared as 28 : 23, so the first layer
  // gets 6 * 28 / 51 = 3.294.
  expect_near(thicknesses(Materials::scaled(presets[0], 10)), {2, 3.294, 2.705});
  // A plain share would leave the 9 mm layer 16 * 9 / 78 = 1.85, below 2 mm. So each layer gets 2
  // mm first, then its share of the remaining 8: 2 + 8 * 9 / 78 = 2.923.
  expect_near(thicknesses(Materials::scaled(presets[1], 20)), {2, 3.641, 5.692, 2.923, 3.743});
  // Two skins and two layers of 2 mm need 8 mm.
  EXPECT_TRUE(Materials::scaled(presets[0], 7).empty());
  EXPECT_TRUE(Materials::scaled(presets[3], 1.5).empty());

  expect_near(thicknesses(Materials::change_layer(presets[1], 0, 20, false)), {8, 20, 36, 9, 17});
  // With the total held, the other layer pays for the change: 23 - 2 = 21. Asking for 50 would
  // leave it 1 mm.
  expect_near(thicknesses(Materials::change_layer(presets[0], 0, 30, true)), {6, 30, 21});
  EXPECT_TRUE(Materials::change_layer(presets[0], 0, 50, true).empty());
  EXPECT_TRUE(Materials::change_layer(presets[0], 0, 130, false).empty());
  EXPECT_TRUE(Materials::change_layer(presets[3], 0, 25, true).empty());
  // Records are shared handles, so this shows that the calls above changed copies.
  expect_near(thicknesses(presets[0]), {6, 28, 23});
}

TEST(Materials, RefusesWhatCannotBeBuilt) {
  // Needs fresh records from presets() at each call: if the refused 49-letter name stuck, the skin
  // of 2 mm tried next would be refused as well.
  const auto accepts = [](std::string_view key, const Value& value) {
    Dict scheme = Materials::presets()[3];
    scheme.set(key, value);
    return Materials::valid(scheme);
  };
  const auto layers = [](int count, double mm, const char* material = "rolled") {
    Array list;
    for (int i = 0; i < count; ++i) list.push(Dict{{"material", material}, {"mm", mm}});
    return list;
  };
  EXPECT_TRUE(accepts("name", std::string(48, 'n')));
  EXPECT_FALSE(accepts("name", std::string(49, 'n')));
  EXPECT_TRUE(accepts("shell", 2));
  EXPECT_FALSE(accepts("shell", 1));
  EXPECT_FALSE(accepts("shell", 32.5));
  EXPECT_TRUE(accepts("layers", layers(12, 2)));
  EXPECT_FALSE(accepts("layers", layers(13, 2)));
  EXPECT_FALSE(accepts("layers", layers(1, 1.9)));
  EXPECT_FALSE(accepts("layers", layers(1, 20, "air")));
  EXPECT_FALSE(accepts("layers", layers(1, 20, "wood")));
  EXPECT_TRUE(accepts("layers", layers(1, 150.0005)));
  EXPECT_FALSE(accepts("layers", layers(1, 150.01)));
}

TEST(Materials, KeepsThePlayersSchemes) {
  const UserFolder folder;
  const std::string path = Files::user("armor_schemes.json");
  const auto names = [] {
    std::string all;
    for (const Dict& scheme : Materials::library()) all += scheme.text("name") + " ";
    return all;
  };
  const std::vector<Dict> presets = Materials::presets();
  EXPECT_EQ(names(), "");
  EXPECT_EQ(Materials::save(presets[0], " one "), FileError::NONE);
  EXPECT_EQ(Materials::save(presets[1], "two"), FileError::NONE);
  // Equals the trimmed " one ", so the older entry goes and the new one lands at the end.
  EXPECT_EQ(Materials::save(presets[2], "one"), FileError::NONE);
  EXPECT_EQ(Materials::save(presets[2], "  "), FileError::INVALID);
  EXPECT_EQ(names(), "two one ");
  EXPECT_EQ(Materials::thickness(Materials::library()[1]), 74);

  ASSERT_EQ(Files::write(path, R"([{"name": "thin", "shell": 1, "layers": []}, )"
                               R"({"name": "kept", "shell": 2, "layers": [{"material": "air", "mm": 9}]}])"),
            FileError::NONE);
  // A skin of 1 mm is under the least 2 mm, so "thin" is not listed, yet it has to survive the
  // next save.
  EXPECT_EQ(names(), "kept ");
  // What this version cannot build may come from a later one.
  EXPECT_EQ(Materials::save(presets[0], "new"), FileError::NONE);
  EXPECT_EQ(names(), "kept new ");
  EXPECT_EQ(Json::load(path).content.array().dict(0).text("name"), "thin");

  // A file that a person could still mend is set aside, not written over.
  for (const char* broken : {R"([{"name": "lost")", R"({"name": "no list"})"}) {
    // The first text is cut off in the middle, the second is sound JSON without a list at its
    // root.
    ASSERT_EQ(Files::write(path, broken), FileError::NONE);
    EXPECT_EQ(names(), "");
    EXPECT_EQ(Materials::save(presets[0], "new"), FileError::NONE);
    EXPECT_EQ(names(), "new ");
    EXPECT_EQ(Files::read_text(path + ".damaged").content, broken);
    // Lets the second round start without the first one's copy.
    Files::remove(path + ".damaged");
  }
}

}  // namespace
}  // namespace tess
