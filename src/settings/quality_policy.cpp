/*
 * Turns frame times into segment records and draws conclusions from them: the frame rate that is
 * sustained, what holds it back and which tier to try next. summarize() makes the record of one
 * segment, and target() holds the critical segments against a table of thresholds. bottleneck()
 * weighs processor against graphics time and, given a lighter pass, compares the two passes.
 * candidate() joins both verdicts, and no result is kept between calls.
 */
#include "settings/quality_policy.hpp"

#include <algorithm>
#include <numeric>

#include "engine/core/math.hpp"
#include "engine/core/text.hpp"

namespace tess::Policy {

namespace {

struct Threshold {
  int rate;  // frames per second
  double least_mean;
  double most_p95, most_p99;  // ms
};
// From the highest rate down, since target() takes the first that fits. The mean has to lie about
// 30% above the rate, 78 for 60, and p99 within one frame at that rate: 1000 / 60 = 16.7 ms.
constexpr Threshold THRESHOLDS[] = {{120, 156, 7.0, 8.3},
                                    {90, 117, 9.5, 11.1},
                                    {60, 78, 14.0, 16.7},
                                    {45, 59, 19.0, 22.2},
                                    {30, 39, 28.0, 33.3}};

// Missing percentiles count as infinite and fail. The minimum of frames is checked first, which
// also keeps the division away from zero. Of 200 frames, 4 may stutter.
bool passes(const Dict& segment, const Threshold& threshold) {
  const double frames = segment.real("frames");
  return frames >= MIN_TAIL_SAMPLES && segment.real("fps") >= threshold.least_mean &&
         segment.real("p95", INF) <= threshold.most_p95 && segment.real("p99", INF) <= threshold.most_p99 &&
         segment.real("stutters") / frames <= MAX_STUTTER_RATE;
}

// One of the critical segments spends this share of its frames on `reading`.
bool strained(const Dict& stages, const char* reading, double share) {
  return std::ranges::any_of(CRITICAL, [&](const char* key) {
    const Dict segment = stages.dict(key);
    // Without a mean the bar is infinite, so such a segment does not count as strained.
    return segment.has(reading) && segment.real(reading) >= share * segment.real("mean", INF);
  });
}

double worst_p95(const Dict& stages) {
  return std::max(stages.dict(CRITICAL[0]).real("p95"), stages.dict(CRITICAL[1]).real("p95"));
}

}  // namespace

std::string phase_name(std::string_view segment) {
  static const Dict NAMES{
      {"map", "地图"}, {"fleet", "六车行驶"}, {"complex", "BVM 行驶与转塔"}, {"combat", "集中交火"}};
  return NAMES.text(segment);
}

std::string renderer() {
  return Graphics::renderer();
}

std::string invitation_key() {
  return Text::format("%d/%s", REVISION, renderer());
}

std::string renderer_name(std::string_view method) {
  if (method == "compatibility") return "Compatibility（OpenGL）";
  if (method == "mobile") return "Mobile（Vulkan）";
  if (method == "desktop") return "Forward+";
  return std::string(method);
}

Dict summarize(std::vector<double> frames) {
  if (frames.empty()) return {};
  std::ranges::sort(frames);
  const double count = double(frames.size()), total = std::accumulate(frames.begin(), frames.end(), 0.0);
  // By nearest rank. The small step back keeps 0.95 × 120 from being more than 114.
  const auto percentile = [&](double share) {
    // Ranks start at 1, hence the step down to an index: for 120 frames, p99 has rank ceil(118.8)
    // = 119 and index 118. The frames must be sorted by now.
    return frames[std::size_t(std::ceil(count * share - 1e-9)) - 1];
  };
  return {{"frames", frames.size()},
          {"fps", 1000 * count / total},
          {"mean", total / count},
          {"p95", percentile(0.95)},
          {"p99", percentile(0.99)},
          {"max", frames.back()},
          {"stutters", std::ranges::count_if(frames, [](double time) { return time >= STUTTER_MS; })}};
}

bool refresh_limited(const Dict& stages, double refresh) {
  if (refresh <= 0) return false;
  // Tries the full rate, then a half, a third and a quarter, down to 24 Hz. At 60 Hz the half is
  // 30 with a budget of 33.3 ms: 28.95 to 31.05 fps and a p95 of 30 to 36.7 ms fit, and two such
  // segments suffice.
  for (int divisor = 1; divisor <= 4 && refresh / divisor >= 24; ++divisor) {
    const double cadence = refresh / divisor, budget = 1000 / cadence;
    const auto held = std::ranges::count_if(stages, [&](const Dict::Entry& entry) {
      const Dict segment = entry.value.dict();
      return std::abs(segment.real("fps") - cadence) <= 0.035 * cadence &&
             std::abs(segment.real("p95") - budget) <= 0.1 * budget;
    });
    if (held >= 2) return true;
  }
  return false;
}

int target(const Dict& stages, double refresh, int ceiling) {
  // The extra 1 lets a screen that reports 59.94 Hz still qualify for 60. An unknown rate counts
  // as 60, which rules out 90 and 120.
  const double shown = refresh > 0 ? refresh + 1 : 60;
  for (const Threshold& threshold : THRESHOLDS) {
    if (threshold.rate > ceiling || threshold.rate > shown) continue;
    const auto holds = [&](const char* key) { return passes(stages.dict(key), threshold); };
    if (std::ranges::all_of(CRITICAL, holds)) return threshold.rate;
  }
  return 0;
}

Bottleneck bottleneck(const Dict& reference, const Dict& lighter) {
  const bool processor = strained(reference, "physics_ms", 0.58),
             graphics = strained(reference, "gpu_ms", 0.75);
  if (lighter.empty()) {
    // One pass alone gives a verdict only if exactly one side is strained; both or neither is
    // unclear.
    if (processor != graphics) return processor ? Bottleneck::PROCESSOR : Bottleneck::GRAPHICS;
    return Bottleneck::UNCLEAR;
  }
  const double before = worst_p95(reference), after = worst_p95(lighter);
  // With a p95 of 20 ms before, 16.8 or less points to drawing. From 18.4 up the lighter pass
  // hardly helped, which points to the processor if that was strained.
  if (after <= 0.84 * before) return graphics ? Bottleneck::DRAWING : Bottleneck::PERHAPS_DRAWING;
  return processor && after >= 0.92 * before ? Bottleneck::PROCESSOR : Bottleneck::MIXED;
}

Graphics::Tier candidate(const Dict& stages, double refresh, int ceiling) {
  // A ceiling below 60 keeps target() below 60 too, so HIGH cannot come out then.
  if (target(stages, refresh, ceiling) >= 60) return Graphics::HIGH;
  return bottleneck(stages) == Bottleneck::PROCESSOR ? Graphics::MEDIUM : Graphics::LOW;
}

}  // namespace tess::Policy
