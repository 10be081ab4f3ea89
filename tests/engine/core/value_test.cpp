#include "engine/core/value.hpp"

#include <gtest/gtest.h>

namespace tess {
namespace {

TEST(Value, ReadersAnswerTheDefaultForWhatIsAbsentOrOfAnotherKind) {
  const Dict record{{"whole", 3}, {"real", 3.0}, {"half", 3.5}, {"text", "3"}, {"huge", INF}, {"flag", true}};
  EXPECT_EQ(record.whole("whole"), 3);
  EXPECT_EQ(record.whole("real"), 3);
  EXPECT_EQ(record.whole("half", -1), -1);
  EXPECT_EQ(record.whole("text", -1), -1);
  EXPECT_EQ(record.real("huge", 7), 7);
  EXPECT_EQ(record.real("flag", 7), 7);
  EXPECT_EQ(record["whole"].whole(-1, 4, 9), -1);
  EXPECT_EQ(record.dict("absent").real("deep", 2.5), 2.5);
  EXPECT_EQ(Value(1e19).whole(-1), -1);
}

TEST(Value, HandlesShareAndCopiesDoNot) {
  Dict design{{"hull", Dict{{"length", 5.0}}}, {"guns", Array{Dict{{"id", 1}}}}};
  Dict hull = design.dict("hull");
  const Dict draft = design.copy();
  hull.set("length", 6);
  EXPECT_EQ(design.dict("hull").real("length"), 6);
  EXPECT_EQ(draft.dict("hull").real("length"), 5);

  const Dict gun = design.array("guns").dict(0);
  Array guns = design.array("guns");
  guns.clear();
  EXPECT_TRUE(design.array("guns").empty());
  EXPECT_EQ(gun.whole("id"), 1) << "a record cut out of its parent stays alive";

  Dict fresh;
  design.set("fresh", fresh);
  fresh.set("seen", true);
  EXPECT_TRUE(design.dict("fresh").flag("seen"));
  Dict grown = design.make_dict("grown");
  grown.set("seen", true);
  EXPECT_TRUE(design.dict("grown").flag("seen"));
}

#ifndef NDEBUG
TEST(Value, WhatIsWrittenWhereNothingIsStoredIsLogged) {
  Dict design{{"hull", Dict()}};
  testing::internal::CaptureStderr();
  design.dict("hull").set("length", 5);
  design.dict("gun").copy().set("size", 75);
  design.make_dict("gun").set("size", 75);
  design.dict("turret").remove("height");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");

  testing::internal::CaptureStderr();
  const Dict turret = design.dict("turret");
  Dict later = turret;  // as a form keeps it
  later.set("height", 1);
  design.array("modules").push(Dict());
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_NE(log.find("\"height\""), std::string::npos);
  EXPECT_EQ(std::ranges::count(log, '\n'), 2);
}
#endif

TEST(Value, EqualityAndHashGoByContent) {
  const Dict a{{"x", 2}, {"list", Array{1, 2.0, "three"}}, {3, "number"}};
  const Dict b{{3, "number"}, {"list", Array{1.0, 2, "three"}}, {"x", 2.0}};
  EXPECT_EQ(a, b);
  EXPECT_EQ(Value(a).hash(), Value(b).hash());
  EXPECT_FALSE(a.same(b));
  EXPECT_FALSE(a == Dict({{"x", 2}, {"list", Array{1, 2, "three"}}, {"3", "number"}}));
  EXPECT_FALSE(Value(std::int64_t{9007199254740993}) == Value(9007199254740992.0));
}

TEST(Value, DictsKeepTheirOrderWhateverTheirSize) {
  for (const int count : {10, 500}) {
    Dict dict;
    for (int i = 0; i < count; ++i) {
      dict.set("key " + std::to_string(i), i);
      dict.set(i, -i);
    }
    for (const Key& key : dict.keys())
      if (key.is_text() && key.text().back() == '7') dict.remove(key);
    dict.set("key 7", "again");
    EXPECT_EQ(dict.begin()->key, Key("key 0"));
    EXPECT_EQ((dict.end() - 1)->key, Key("key 7"));
    for (int i = 0; i < count; ++i) {
      EXPECT_EQ(dict.whole(i, 1), -i);
      EXPECT_EQ(dict.whole("key " + std::to_string(i), -1), i % 10 == 7 ? -1 : i);
    }
  }
}

// Others choose the keys of what they send. If a look-up went through all that are alike, this would
// take a quarter of an hour.
TEST(Value, AlikeKeysDoNotSlowLongDictsDown) {
  constexpr int COUNT = 500'000;
  Dict dict;
  for (int i = 0; i < COUNT; ++i) dict.set("the same " + std::to_string(1'000'000 + i) + " the same", i);
  EXPECT_EQ(dict.size(), COUNT);
  EXPECT_EQ(dict.whole("the same 1234567 the same"), 234'567);
}

}  // namespace
}  // namespace tess
