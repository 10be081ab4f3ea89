/*
 * Checks the built-in catalogs against the data files and against their own rules, then the
 * validation of a design's livery. The first two tests walk through whole lists and mostly print
 * the entry at fault, so a new decoration or preset is covered as soon as it is listed.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/core/files.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/outside/addons.hpp"

namespace tess {
namespace {

TEST(Decor, EveryKindCanBeShownAndMounted) {
  for (const std::string_view kind : Decor::kinds()) {
    EXPECT_TRUE(Addons::spec(kind)) << kind;
    // Both the near and the far model must be there.
    for (const bool far : {false, true})
      EXPECT_TRUE(Files::has_data(Decor::model_file(kind, far))) << Decor::model_file(kind, far);
    EXPECT_TRUE(Files::has_data(Decor::card_file(kind))) << Decor::card_file(kind);
  }
}

TEST(LiveryCatalog, HoldsSoundPresets) {
  std::set<std::string> names;
  std::set<std::pair<std::string, int>> periods;
  for (const auto& preset : LiveryCatalog::presets()) {
    const auto listed = [](const auto& pairs, const std::string& key) {
      return std::ranges::any_of(pairs, [&](const auto& pair) { return pair.first == key; });
    };
    // The insertion fails on a name already seen, which reveals duplicates.
    EXPECT_TRUE(names.insert(preset.name).second) << preset.name;
    EXPECT_TRUE(listed(LiveryCatalog::SERIES, preset.series) && listed(LiveryCatalog::USES, preset.use));
    EXPECT_FALSE(preset.description.empty());
    // Holds both ways: a solid pattern has exactly one colour, and one colour means a solid
    // pattern.
    EXPECT_EQ(preset.pattern == "solid", preset.colors.size() == 1) << preset.id;
    EXPECT_LE(preset.colors.size(), 4u);
    // Eras fall into three bands: 0 to 2, 3 to 5, and 6 upwards. Era 4, for instance, counts as
    // band 1.
    periods.emplace(preset.series, preset.era < 3 ? 0 : preset.era < 6 ? 1 : 2);
  }
  EXPECT_GE(names.size(), 20u);
  EXPECT_GE(periods.size(), 12u);  // most filters of the livery page find something
}

TEST(LiveryCatalog, ChecksTheDesignsChoice) {
  const std::string one = LiveryCatalog::presets().at(0).id, two = LiveryCatalog::presets().at(1).id;
  // The only turret has id 3, so a choice for host 7 below points to nothing.
  const auto design = [&](std::initializer_list<std::pair<Key, Value>> livery) {
    return Dict{{"turrets", Array{Dict{{"id", 3.0}}}}, {LiveryCatalog::FIELD, Dict(livery)}};
  };
  const Dict sound = design({{"id", one}, {"hosts", Dict{{"3", two}}}});
  EXPECT_TRUE(LiveryCatalog::validate(sound));
  const Dict config = LiveryCatalog::config(sound);
  // Wear was not given, so the config fills in the whole number 1.
  EXPECT_EQ(config["wear"].kind(), Kind::WHOLE);
  EXPECT_EQ(config.whole("wear"), 1);
  EXPECT_EQ(LiveryCatalog::selection(config, 3), two);
  // Host 0 has no choice of its own and takes the common one.
  EXPECT_EQ(LiveryCatalog::selection(config, 0), one);
  EXPECT_EQ(LiveryCatalog::selection({}, 0), "");

  // A design without the field is valid, but a field that is there has to be complete.
  EXPECT_TRUE(LiveryCatalog::validate(Dict()));
  EXPECT_FALSE(LiveryCatalog::validate(design({})));
  EXPECT_FALSE(LiveryCatalog::validate(design({{"id", "no such"}})));
  EXPECT_FALSE(LiveryCatalog::validate(design({{"id", one}, {"wear", 1.5}})));
  EXPECT_FALSE(LiveryCatalog::validate(design({{"id", one}, {"wear", 3}})));
  EXPECT_FALSE(LiveryCatalog::validate(design({{"id", one}, {"hosts", Dict{{"7", two}}}})));
  EXPECT_FALSE(LiveryCatalog::validate(design({{"id", one}, {"hosts", Dict{{"0", 1}}}})));

  // Setting this config removes the field from the design instead of storing it.
  LiveryCatalog::set_config(sound, {{"id", ""}, {"wear", 2}, {"hosts", Dict()}});
  EXPECT_FALSE(sound.has(LiveryCatalog::FIELD));
}

}  // namespace
}  // namespace tess
