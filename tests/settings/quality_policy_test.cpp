/*
 * Feeds made-up measurements to the quality policy and checks what it concludes from them. Frame
 * times go through summarize() into one record per scene, and those records decide the target
 * rate, the bottleneck and the candidate tier. No clock or renderer is involved, so every number
 * can be worked out by hand.
 */
#include "settings/quality_policy.hpp"

#include <gtest/gtest.h>

using namespace tess;

namespace {

using Policy::Bottleneck;

// The stutters are part of the frames, not added to them, so there must not be more of them than
// frames.
Dict segment(int frames, double ms, int stutters = 0) {
  std::vector<double> times(frames - stutters, ms);
  times.insert(times.end(), stutters, 50.0);
  return Policy::summarize(times);
}

// The verdicts look at both scenes; with one missing, target() answers 0.
Dict both(const Dict& each) {
  return {{"complex", each}, {"combat", each}};
}

// Skips summarize(), because physics and GPU times cannot be had from frame times alone.
Dict strained(double mean, double physics, double gpu, double p95) {
  return both({{"frames", 500},
               {"fps", 1000 / mean},
               {"mean", mean},
               {"p95", p95},
               {"p99", p95},
               {"physics_ms", physics},
               {"gpu_ms", gpu}});
}

}  // namespace

TEST(QualityPolicy, SummarizesByNearestRank) {
  std::vector<double> frames;
  // Counts down so that the ranks come out right only after sorting. Of 120 values, 95% is rank
  // 114, and 99% is 118.8, rounded up to 119. The values 50 to 120 are the 71 stutters, so 50
  // itself counts.
  for (int i = 120; i > 0; --i) frames.push_back(i);
  const Dict summary = Policy::summarize(frames);
  EXPECT_EQ(summary.real("p95"), 114);
  EXPECT_EQ(summary.real("p99"), 119);
  EXPECT_EQ(summary.real("max"), 120);
  EXPECT_EQ(summary.whole("stutters"), 71);
  EXPECT_EQ(summary.real("mean"), 60.5);
  EXPECT_TRUE(Policy::summarize({}).empty());
}

TEST(QualityPolicy, VerifiesOnlyRatesThatHoldAndCanBeShown) {
  const Dict fast = both(segment(600, 6));
  EXPECT_EQ(Policy::target(fast, 144, 120), 120);
  EXPECT_EQ(Policy::target(fast, 144, 60), 60);
  // 59.94 Hz passes for 60, and an unknown refresh rate of 0 is treated as 60.
  EXPECT_EQ(Policy::target(fast, 59.94, 120), 60);
  EXPECT_EQ(Policy::target(fast, 0, 120), 60);
  EXPECT_EQ(Policy::target(both(segment(119, 6)), 144, 120), 0);
  // Three stutters lie above rank 114, so p95 still shows a smooth 6 ms; they appear only in p99
  // and in the count.
  EXPECT_EQ(Policy::target(both(segment(120, 6, 3)), 144, 120), 0);
  EXPECT_EQ(Policy::target(both(segment(600, 25.6)), 60, 120), 30);
  // The weaker scene decides. Its 30 ms would just fit the 33.3 ms of 30 fps, but that leaves too
  // little room, while 25.6 ms is enough.
  EXPECT_EQ(Policy::target({{"complex", segment(600, 6)}, {"combat", segment(600, 30)}}, 60, 120), 0);
  EXPECT_EQ(Policy::target({{"complex", segment(600, 6)}}, 60, 120), 0);
}

TEST(QualityPolicy, SeesWhatHoldsTheFramesBack) {
  const Dict held{{"map", segment(300, 1000 / 59.0)}, {"combat", segment(300, 1000 / 59.0)}};
  EXPECT_TRUE(Policy::refresh_limited(held, 60));
  EXPECT_FALSE(Policy::refresh_limited(held, 0));
  EXPECT_FALSE(Policy::refresh_limited({{"map", segment(300, 50)}, {"combat", segment(300, 50)}}, 60));

  const Dict processor = strained(20, 12, 5, 24), graphics = strained(20, 2, 16, 24),
             neither = strained(20, 2, 2, 24);
  EXPECT_EQ(Policy::bottleneck(processor), Bottleneck::PROCESSOR);
  EXPECT_EQ(Policy::bottleneck(graphics), Bottleneck::GRAPHICS);
  EXPECT_EQ(Policy::bottleneck(neither), Bottleneck::UNCLEAR);
  // The second record is a run with lighter drawing. No gain leaves the processor to blame, or a
  // mixed cause; a gain from 20 to 15 ms points to drawing, for certain only if the GPU time was
  // high before.
  EXPECT_EQ(Policy::bottleneck(processor, processor), Bottleneck::PROCESSOR);
  EXPECT_EQ(Policy::bottleneck(neither, neither), Bottleneck::MIXED);
  const Dict lighter = strained(15, 2, 2, 20);
  EXPECT_EQ(Policy::bottleneck(graphics, lighter), Bottleneck::DRAWING);
  EXPECT_EQ(Policy::bottleneck(neither, lighter), Bottleneck::PERHAPS_DRAWING);

  EXPECT_EQ(Policy::candidate(both(segment(600, 6)), 60, 120), Graphics::HIGH);
  EXPECT_EQ(Policy::candidate(processor, 60, 120), Graphics::MEDIUM);
  EXPECT_EQ(Policy::candidate(neither, 60, 120), Graphics::LOW);
}
