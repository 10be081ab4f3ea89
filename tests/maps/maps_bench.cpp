// Battle maps: a picture from where a team drives in, at 1280 × 720, in processor time of all
// cores together, and how long it takes to build each, step by step.

#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/ui/stage.hpp"
#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/shattered_frontline.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

// The argument is the tier of graphics. HIDE in the environment leaves out what is called so.
template <class Map, class Plan>
void driving(benchmark::State& state) {
  Graphics::tier = Graphics::Tier(state.range(0));
  Stage stage;
  Graphics::apply(SceneView::main());
  auto& map = stage.add<Map>("Map", Plan::load());
  const Transform start = map.spawn_pose(0, 0);
  map.template add<Camera>("Camera").set_pose(start * at({0, 2.4, -6}));
  if (const char* hidden = std::getenv("HIDE"))
    for (auto* node : map.template below<Node3D>())
      for (auto& name : Text::split(hidden, ","))
        if (node->name().starts_with(name)) node->set_visible(false);
  stage.frames(3);
  for (auto step : state) {
    stage.frames(1);
    read_window(1, 1);  // waits until all is drawn
  }
  state.counters["calls"] = SceneView::main().counters().calls;
  state.counters["triangles"] = double(SceneView::main().counters().triangles);
  Graphics::tier = Graphics::MEDIUM;
}

// `longest`: of all steps, each of which takes a frame behind the loading screen.
template <class Map, class Plan>
void building(benchmark::State& state) {
  Graphics::tier = Graphics::Tier(state.range(0));
  Stage stage;
  const auto plan = Plan::load();
  double longest = 0;
  for (auto run : state) {
    auto made = std::make_unique<Map>(plan);
    made->staged_build = true;
    auto& map = stage.tree().top().add(std::move(made));
    for (int step = 0; step < map.build_steps; ++step) {
      const auto before = std::chrono::steady_clock::now();
      map.build_step(step);
      const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - before;
      if (std::getenv("STEPS")) std::printf("step %d: %.1f ms\n", step, took.count());
      longest = std::max(longest, took.count());
    }
    map.free();
  }
  state.counters["longest"] = longest;
  Graphics::tier = Graphics::MEDIUM;
}

#define FOR_ALL_TIERS ->Arg(0)->Arg(2)->Arg(5)->Unit(benchmark::kMillisecond)
BENCHMARK(driving<BorderTown, TownPlan>) FOR_ALL_TIERS->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(driving<GreybayDistrict, CityPlan>) FOR_ALL_TIERS->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(driving<ShatteredFrontline, FrontPlan>) FOR_ALL_TIERS->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(building<BorderTown, TownPlan>) FOR_ALL_TIERS;
BENCHMARK(building<GreybayDistrict, CityPlan>) FOR_ALL_TIERS;
BENCHMARK(building<ShatteredFrontline, FrontPlan>) FOR_ALL_TIERS;

}  // namespace
}  // namespace tess
