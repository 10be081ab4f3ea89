/*
 * Prepares designs through the cache and tells by the report whether one was compiled again.
 * Reports compare by identity: the last line compiles the first design anew and gets a different
 * one.
 */
#include "vehicle/compiler/blueprint_cache.hpp"

#include <gtest/gtest.h>

#include "vehicle/kit/sample_tank.hpp"

namespace tess {
namespace {

Blueprint prepare(const Dict& design) {
  return BlueprintCache::prepare(design, BlueprintCache::key(design));
}

TEST(BlueprintCache, CompilesEachDesignOnce) {
  BlueprintCache::forget();
  const Dict design = sample_tank();
  const Blueprint first = prepare(design);

  Dict renamed = design.copy();
  renamed.set("warehouse", Dict{{"name", "铁砧"}});
  const Blueprint second = prepare(renamed);
  EXPECT_EQ(second.report, first.report);
  EXPECT_EQ(second.design, renamed);
  // Equal in content but a separate object, so later edits by the caller don't reach the
  // blueprint.
  EXPECT_FALSE(second.design.same(renamed));

  // Asking for it does not keep it from being the oldest.
  for (int i = 1; i <= BlueprintCache::CACHE_LIMIT; ++i) {
    // Each new length fills a place. With the last one the first design is pushed out, although it
    // was asked for in every round before.
    Dict other = design.copy();
    other.dict("hull").set("length", 5.3 + i * 0.01);
    EXPECT_NE(prepare(other).report, first.report);
    EXPECT_TRUE(i == BlueprintCache::CACHE_LIMIT || prepare(design).report == first.report);
  }
  EXPECT_NE(prepare(design).report, first.report);
}

}  // namespace
}  // namespace tess
