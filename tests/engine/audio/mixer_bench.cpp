#include "engine/audio/mixer.hpp"

#include <benchmark/benchmark.h>

#include <cmath>

#include "engine/core/math.hpp"

namespace tess {
namespace {

Clip tone(int rate, double hz) {
  std::vector<std::int16_t> samples(rate);
  for (int i = 0; i < rate; ++i) samples[i] = std::int16_t(8000 * std::sin(TAU * hz * i / rate));
  return Clip::from_samples(std::move(samples), rate);
}

// One second of sound with all voices resampled, panned and losing treble, as
// in a battle. Share of one core = time of an iteration in seconds.
void BM_MixOneSecond(benchmark::State& state) {
  Mixer mixer;
  const Clip clip = tone(44100, 220).looped();
  for (int i = 0; i < state.range(0); ++i) {
    mixer.start(clip,
                {.bus = 1 + i % 9, .left = 0.02, .right = 0.01, .pitch = 0.6 + 0.01 * i, .treble = 0.7});
  }
  std::vector<float> second(2 * Mixer::RATE);
  for (auto _ : state) {
    mixer.render(second);
    benchmark::DoNotOptimize(second.data());
  }
}
BENCHMARK(BM_MixOneSecond)->Arg(0)->Arg(16)->Arg(128)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
