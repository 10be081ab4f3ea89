/*
 * Judges the records of the passes. `sustained` rates a single pass, `next_tier` compares the
 * first two to see whether another is worth measuring, and `recommendation` builds the final
 * record around the pass that counts. A rate of 0 serves as a mark throughout: a battle that was
 * not busy enough gets it, and if the best pass still has it, the result is ULTRA_LOW with
 * `fallback` set.
 */
#include "ui/shell/quality_verdict.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"

namespace tess::QualityVerdict {

namespace {

Graphics::Tier tier_of(const Dict& pass) {
  return Graphics::Tier(pass.whole("tier"));
}

// The pass that counts: the steadiest but the first, of equals the handsomest.
Dict best_of(const Array& passes, int ceiling) {
  // Pairs compare by rate first and by tier only when the rates are equal. Rates above the ceiling
  // are worth no more than the ceiling: at 60, a pass with 90 and one with 60 tie, and the higher
  // tier wins. The tiers' numbers must therefore rise with their quality.
  const auto rank = [ceiling](const Dict& pass) {
    return std::pair(std::min<std::int64_t>(pass.whole("fps"), ceiling), pass.whole("tier"));
  };
  // Entry 0 is never a candidate, so two complete passes are expected here.
  Dict best = passes.dict(1);
  for (std::size_t i = 2; i < passes.size(); ++i)
    if (rank(passes.dict(i)) > rank(best)) best = passes.dict(i);
  return best;
}

bool every_critical(const Dict& stages, auto condition) {
  return std::ranges::all_of(Policy::CRITICAL, [&](const char* key) { return condition(stages.dict(key)); });
}

std::string confidence(int fps, const Dict& stages, bool capped) {
  const auto enough = [](const Dict& segment) { return segment.whole("frames") >= Policy::MIN_TAIL_SAMPLES; };
  const auto timed = [](const Dict& segment) { return segment.has("gpu_ms"); };
  // Too few frames in a single critical segment are enough for the lowest grade; the highest needs
  // an uncapped rate off mobile and GPU times in every critical segment.
  if (fps == 0 || !every_critical(stages, enough)) return "低";
  return capped || RunFacts::has("mobile") || !every_critical(stages, timed) ? "中等" : "较高";
}

std::string today() {
  const Clock::Calendar day = Clock::local(Clock::unix_time());
  return Text::format("%04d-%02d-%02d", day.year, day.month, day.day);
}

}  // namespace

int Conditions::ceiling() const {
  const std::int64_t thermal = device.whole("thermal", -1), saver = device.whole("power_saver", -1);
  if (thermal >= 2 || saver == 1) return 45;
  // Only a known 0 counts as good, so an unknown state (-1) is doubtful as well. On mobile with a
  // cap of 120, both states at 0 allow 120, while an unknown thermal state allows 60.
  const bool doubtful = thermal != 0 || saver != 0 || frame_cap <= 60;
  return RunFacts::has("mobile") && doubtful ? 60 : 120;
}

bool adequate(const Dict& coverage) {
  const bool all_done =
      std::ranges::all_of(std::initializer_list<const char*>{"damage", "era", "fires", "smoke"},
                          [&](const char* key) { return coverage.real(key) > 0; });
  return all_done && coverage.whole("vehicles") == 6 && coverage.real("moved") >= 3 &&
         coverage.real("bvm_m") > 0.75 && coverage.real("bvm_yaw") > 0.025 &&
         coverage.real("bvm_pitch") > 0.007 && coverage.real("shots") >= 2;
}

int sustained(const Dict& pass, const Conditions& conditions) {
  // Without this check a quiet battle would pass for a fast device.
  if (!adequate(pass.dict("coverage"))) return 0;
  return Policy::target(pass.dict("stages"), conditions.refresh(), conditions.ceiling());
}

std::optional<Graphics::Tier> next_tier(const Array& passes, const Conditions& conditions) {
  const Dict reference = passes.dict(0), second = passes.dict(1);
  const Dict stages = reference.dict("stages");
  if (passes.size() == 1) {
    // The first pass ran at MEDIUM too, so this repeats it instead of drawing conclusions from a
    // quiet battle.
    if (!adequate(reference.dict("coverage"))) return Graphics::MEDIUM;
    return Policy::candidate(stages, conditions.refresh(), conditions.ceiling());
  }
  if (passes.size() > 2) return std::nullopt;
  // The first pass cannot be recommended itself, so MEDIUM has to be measured again to become a
  // candidate. With 60 at first and 45 on HIGH, the third pass runs on MEDIUM.
  if (tier_of(second) == Graphics::HIGH && second.whole("fps") < reference.whole("fps"))
    return Graphics::MEDIUM;
  if (tier_of(second) != Graphics::LOW) return std::nullopt;
  const Policy::Bottleneck finding = Policy::bottleneck(stages, second.dict("stages"));
  if (finding == Policy::Bottleneck::PROCESSOR) return Graphics::MEDIUM;
  const bool drawing =
      finding == Policy::Bottleneck::DRAWING || finding == Policy::Bottleneck::PERHAPS_DRAWING;
  // An inadequate battle also has a rate of 0, which is below 60 but says nothing about speed,
  // hence the last condition.
  if (drawing && second.whole("fps") < 60 && adequate(second.dict("coverage"))) return Graphics::ULTRA_LOW;
  return std::nullopt;
}

Dict recommendation(const Array& passes, const Conditions& conditions) {
  const Dict reference = passes.dict(0).dict("stages"), second = passes.dict(1);
  const int ceiling = conditions.ceiling();
  const Dict best = best_of(passes, ceiling), stages = best.dict("stages");
  // Limited once more, because the ceiling can have dropped since the pass was rated: the device
  // keeps the worst state seen up to the end.
  const int fps = int(std::min<std::int64_t>(best.whole("fps"), ceiling));
  // The bottleneck is found by comparing with a lighter tier; a second pass that was no lighter is
  // replaced by an empty record.
  const bool lighter = tier_of(second) < tier_of(passes.dict(0));
  const bool capped = conditions.sync_kept || Policy::refresh_limited(reference, conditions.refresh()) ||
                      Policy::refresh_limited(stages, conditions.refresh());
  return {{"date", today()},
          {"version", RunFacts::version()},
          {"renderer", conditions.device.text("renderer")},
          {"tier", fps > 0 ? int(best.whole("tier")) : int(Graphics::ULTRA_LOW)},
          {"fps", fps},
          {"applied", false},
          {"fallback", fps == 0},
          {"stages", stages},
          {"baseline", reference},
          {"passes", passes},
          {"device", conditions.device},
          {"confidence", confidence(fps, stages, capped)},
          {"bottleneck",
           Policy::BOTTLENECKS[Policy::bottleneck(reference, lighter ? second.dict("stages") : Dict())]},
          {"cap", capped},
          {"coverage", best.dict("coverage")}};
}

Dict failure(std::string_view reason) {
  return {{"date", today()},
          {"version", RunFacts::version()},
          {"renderer", Policy::renderer()},
          {"fps", 0},
          {"error", reason},
          {"applied", false},
          {"fallback", true},
          {"tier", int(Graphics::ULTRA_LOW)}};
}

}  // namespace tess::QualityVerdict
