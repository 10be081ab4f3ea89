// What a frame costs while a part is pulled at, and while nobody does anything. Without a
// renderer it is the game's own work; at the lowest levels, with it, the whole picture.

#include <benchmark/benchmark.h>

#include <chrono>
#include <ctime>
#include <thread>

#include "audio/game_audio.hpp"
#include "workshop/pages/shop.hpp"

namespace tess {
namespace {

class BusyShop : public Shop {
 public:
  explicit BusyShop(Window::Kind kind) : Shop(kind) { waiting.disconnect(); }  // no player waits for workers
  // A test fixture stays abstract without this. The benchmarks make the object themselves and
  // never run it as a test.
  void TestBody() override {}
  using Shop::shop, Shop::stage, Shop::take;

  // The sample has to be one of the known stems, as the search result is used without asking.
  // False means that the page had no part to choose.
  bool open(std::string_view sample, std::string_view page) {
    const auto known = std::ranges::find(Samples::SAMPLES, sample, &Samples::Sample::stem);
    // Applies the tier that is set at this moment, so Graphics::tier has to be chosen before
    // open().
    Graphics::apply(SceneView::main());
    enter(Samples::read(known->id)->design, page);
    GameAudio::get();  // a player has heard sounds before
    return choose_part() && settle();
  }

  // The camera comes to rest, and workers finish the vehicle's light.
  bool settle() {
    // Forty rounds move the shop's clock by 2 seconds and draw 120 frames, while the sleeps give
    // the workers at least 2 real seconds.
    for (int i = 0; i < 40; ++i) {
      clock.advance(0.05);
      stage.frames(3);
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    // Nothing can fail here; the result only lets open() chain the call.
    return true;
  }

  double frame_ms(const std::function<void()>& act) {
    const auto start = std::chrono::steady_clock::now();
    act();
    read_window(1, 1);  // waits until the card is done
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  }
  void measure(benchmark::State& state, const std::function<void(int)>& act) {
    std::vector<double> times;
    // On POSIX systems this is the processor time of all threads together, so with busy workers
    // the figure can exceed the time that a frame takes.
    const std::clock_t begin = std::clock();
    for (auto _ : state) {
      const int step = int(times.size());
      times.push_back(frame_ms([&] { act(step); }));
      // Moves the clock by one step between the frames, outside the time taken for each.
      clock.advance(SceneTree::STEP);
    }
    state.counters["all_cores_ms"] =
        1e3 * double(std::clock() - begin) / CLOCKS_PER_SEC / double(times.size());
    std::ranges::sort(times);
    state.counters["best_ms"] = times.front();
    // The times are sorted by now; of 200 this is the one at index 100, the upper of the two in
    // the middle.
    state.counters["median_ms"] = times[times.size() / 2];
    state.counters["worst_ms"] = times.back();
  }
};

void pull(benchmark::State& state, const char* sample, const char* page, Window::Kind kind, int tier) {
  Graphics::tier = Graphics::Tier(tier);
  BusyShop busy(kind);
  if (!busy.open(sample, page)) return state.SkipWithError("nothing to pull at");
  // The handle's direction on the screen, along which the hand is moved below.
  const Vec2 way = busy.shop->gizmo().vector(Snap::ALONG);
  Vec2 hand;
  // Taking hold and letting go are timed apart, so that their cost doesn't appear among the frames
  // of the pull.
  state.counters["take_ms"] = busy.frame_ms([&] { hand = busy.take(Snap::ALONG, 0.05); });
  if (!busy.shop->gestures.dragging()) return state.SkipWithError("the handle slipped away");
  const Vec3 before = busy.shop->selection.component().point;
  double farthest = 0;
  busy.measure(state, [&](int step) {
    // Swings to 0.3 of the way on either side. A full swing takes about 63 steps, so 200
    // iterations make a little over three.
    busy.stage.mouse(hand + way * (0.3 * std::sin(0.1 * step)));
    // Reported as "moved": if it stays near zero, the times are those of a pull that moved
    // nothing.
    farthest = std::max(farthest, distance(busy.shop->selection.component().point, before));
  });
  state.counters["moved"] = farthest;
  state.counters["drop_ms"] = busy.frame_ms([&] { busy.stage.mouse_up(hand); });
}

void rest(benchmark::State& state, Window::Kind kind, int tier) {
  Graphics::tier = Graphics::Tier(tier);
  BusyShop busy(kind);
  busy.open("offensive_tank", "gun");
  busy.measure(state, [&](int) { busy.stage.frames(); });
}

// Runs while the program's statics are set up, so that the benchmarks are registered before main()
// looks for them. The value itself is of no use.
const bool known = [] {
  constexpr const char* PAGES[]{"ammo", "gun", "add_armor", "crew", "accessories", "turret", "hatches"};
  for (const char* sample : {"offensive_tank", "breakthrough_tank_avm", "support_tank_destroyer"}) {
    for (const char* page : PAGES) {
      const std::string name = std::string(sample) + "/" + page;
      const auto add = [&](const char* what, Window::Kind kind, int tier) {
        // The sample and page are kept as bare pointers until the benchmark runs, so they have to
        // be string literals.
        benchmark::RegisterBenchmark((what + name).c_str(), pull, sample, page, kind, tier)
            ->Iterations(200)
            ->Unit(benchmark::kMillisecond);
      };
      add("work/", Window::Kind::HEADLESS, 0);
      add("lowest/", Window::Kind::OFFSCREEN, 0);
      add("low/", Window::Kind::OFFSCREEN, 1);
    }
  }
  for (const auto& [name, kind, tier] : {std::tuple("rest/work", Window::Kind::HEADLESS, 0),
                                         {"rest/lowest", Window::Kind::OFFSCREEN, 0},
                                         {"rest/low", Window::Kind::OFFSCREEN, 1},
                                         {"rest/high", Window::Kind::OFFSCREEN, 3}})
    benchmark::RegisterBenchmark(name, rest, kind, tier)->Iterations(200)->Unit(benchmark::kMillisecond);
  return true;
}();

}  // namespace
}  // namespace tess
