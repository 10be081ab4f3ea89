/*
 * Pins down how JSON and the settings format read and write values, mostly by sending a value out
 * and back. Value equality passes over the order of keys and the difference between 2 and 2.0, so
 * where those matter the tests also compare kinds, keys, bits or the written text. Tests that
 * touch the disk hold a UserFolder first and name their files through Files::user.
 */
#include "engine/core/json.hpp"

#include <gtest/gtest.h>

#include <bit>
#include <limits>

#include "engine/core/digest.hpp"
#include "engine/core/random.hpp"
#include "engine/core/settings_file.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

TEST(Json, NumbersKeepTheirKindAndKeysTheirOrder) {
  // 9223372036854775808 is 2^63, one past the greatest signed 64-bit number, so it is read as a
  // real. The second "b" replaces the value of the first but keeps its place at the front.
  const auto value = Json::parse(R"( {"b": 2, "a": 2.0, "big": 9223372036854775808, "b": [-1, 1e3, null]} )");
  ASSERT_TRUE(value);
  const Dict record = value->dict();
  EXPECT_EQ(record["a"].kind(), Kind::REAL);
  EXPECT_EQ(record["big"].kind(), Kind::REAL);
  EXPECT_EQ(record.array("b")[0].kind(), Kind::WHOLE) << "the last of double keys wins";
  EXPECT_EQ(*Json::write(record, {.sorted = false}),
            R"({"b":[-1,1000.0,null],"a":2.0,"big":9223372036854775808.0})");
  // Without sorted = false the keys come out in sorted order, the whole key 10 among them as the
  // text "10".
  EXPECT_EQ(*Json::write(Dict{{"乙", 1}, {"a\n\x01", Dict()}, {10, Array{1}}}, {.indent = 2}),
            "{\n  \"10\": [\n    1\n  ],\n  \"a\\n\\u0001\": {},\n  \"乙\": 1\n}");
}

TEST(Json, WhatIsNotJsonIsToldFromNull) {
  EXPECT_TRUE(Json::parse("null")->is_none());
  // 64 levels are accepted and 65 refused. The 8 MiB of open brackets below would exhaust the
  // stack of a reader that recursed without such a limit.
  const std::string deep(64, '['), closed(64, ']');
  EXPECT_TRUE(Json::parse(deep + closed));
  // The last text is given its length, or it would end at the zero byte and be a valid {}.
  const std::string refused[] = {
      "",
      "nul",
      "{} x",
      "[1,]",
      "NaN",
      "1e999",
      "-1e999",
      "\"\\ud800\"",
      "\"\\udc00x\"",
      "\"\xFF\"",
      "\"\xC0\x80\"",
      "\"\xED\xA0\x80\"",
      "\"\\q\"",
      "\"a\nb\"",
      "01",
      "{1:2}",
      "[" + deep + closed + "]",
      std::string(8 << 20, '['),
      std::string("{}\0x", 4),
  };
  for (const auto& text : refused) EXPECT_FALSE(Json::parse(text)) << text.substr(0, 40);
  EXPECT_FALSE(Json::parse("[1, 2]", 5));

  for (const double bad : {INF, -INF, NOT_A_NUMBER}) EXPECT_FALSE(Json::write(Array{bad}));
  // An array that holds itself has no end to write. Clearing it afterwards undoes the loop.
  Array loop;
  loop.push(loop);
  EXPECT_FALSE(Json::write(loop));
  loop.clear();
}

TEST(Json, AMillionRealsReadBackToTheLastBit) {
  Random random(33);
  Array written;
  while (written.size() < 1'000'000) {
    // Random bits reach the smallest and the greatest exponents, which an even draw over a range
    // hardly would. Infinities and NaN are passed over, as JSON cannot write them.
    const double x = std::bit_cast<double>(std::uint64_t(random.draw()) << 32 | random.draw());
    if (std::isfinite(x)) written.push(x);
  }
  const auto read = Json::parse(*Json::write(written));
  ASSERT_TRUE(read);
  ASSERT_EQ(read->array().size(), written.size());
  // Bits are compared because == would let -0.0 pass for 0.0.
  for (std::size_t i = 0; i < written.size(); ++i)
    ASSERT_EQ(std::bit_cast<std::uint64_t>(read->array()[i].as<double>()),
              std::bit_cast<std::uint64_t>(written[i].as<double>()));
}

TEST(Json, ASavedDesignKeepsItsNames) {
  const UserFolder folder;
  Dict design{{"version", 33}, {"hull", Dict{{"length", 5.65}, {"width", 3}, {"roof", -0.0}}}};
  Array armor = design.make_array("armor");
  Random random(7);
  for (int i = 0; i < 300; ++i)
    armor.push(
        Dict{{"p", numbers(Vec3(random.real(-3, 3), random.real(), 2))}, {"mm", 0.1 * i}, {"name", "甲板"}});
  ASSERT_EQ(Json::save(Files::user("designs/slot_1.json"), design, {.indent = 2}), FileError::NONE);
  const Dict loaded = Json::load(Files::user("designs/slot_1.json")).content.dict();
  EXPECT_EQ(loaded, design);
  EXPECT_EQ(Digest::of(loaded), Digest::of(design));
  EXPECT_EQ(Json::identity_text(loaded), Json::identity_text(design));
  EXPECT_EQ(Json::identity_text(loaded, 1e-11), Json::identity_text(design, 1e-11));
  EXPECT_EQ(Json::write(loaded), Json::write(design)) << "what travels between players";
}

TEST(Json, IdentityTextForgetsWhatEqualDesignsMayDifferIn) {
  // 0.1 + 0.2 is 0.30000000000000004 as a double, yet it must give the same text as 0.3.
  EXPECT_EQ(*Json::identity_text(Dict{{"b", 2}, {"a", -0.0}, {"c", 0.1 + 0.2}}),
            *Json::identity_text(Dict{{"c", 0.3}, {"a", 0}, {"b", 2.0}}));
  // With a step of 1e-11, -4e-12 is less than half a step from zero, so it becomes 0.0 and loses
  // its sign as well.
  EXPECT_EQ(*Json::identity_text(Array{1.000000000004, -4e-12}, 1e-11), "[1.0,0.0]");
}

TEST(SettingsFile, EveryKindSurvivesInOrder) {
  const UserFolder folder;
  const std::string path = Files::user("deep/settings.cfg");
  EXPECT_EQ(SettingsFile::load(path).error, FileError::MISSING);
  // Holds pairs that are easily confused: 3 and "3" as keys, 2 and 2.0 as values, and plain text
  // that begins with a dollar sign.
  const Dict written{
      {"controls", Dict{{"layout", Dict{{"fire", Dict{{"center", Vec2(0.25, 1)}, {"scale", 1.0}}}}}}},
      {"a", Dict{{"whole", 2}, {"real", 2.0}, {"$odd", "$text"}, {"color", Color{0.1, 0.2, 0.3, 0.4}}}},
      {"b", Dict{{"keys", Dict{{3, "x"}, {"3", "y"}}},
                 {"raw", Bytes{0, 255}},
                 {"list", Array{Vec3(1, 2, 3), {}}},
                 {"reals", Floats{0.5f}}}}};
  ASSERT_EQ(SettingsFile::save(path, written), FileError::NONE);
  const auto read = SettingsFile::load(path);
  ASSERT_TRUE(read);
  EXPECT_EQ(read.content, written);
  EXPECT_EQ(read.content.keys(), written.keys());
  EXPECT_EQ(read.content.dict("a")["whole"].kind(), Kind::WHOLE);
  EXPECT_EQ(read.content.dict("a")["real"].kind(), Kind::REAL);

  // A refused save must leave the earlier file as it was.
  EXPECT_EQ(SettingsFile::save(path, Dict{{"a", Dict{{"x", INF}}}}), FileError::INVALID);
  EXPECT_EQ(SettingsFile::load(path).content, written);
}

}  // namespace
}  // namespace tess
