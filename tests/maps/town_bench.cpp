// The border town: a picture from its western road at 1280 × 720, in processor time of all
// cores together, and how long it takes to build it, step by step.

#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/ui/stage.hpp"
#include "maps/border_town.hpp"
#include "settings/graphics.hpp"

namespace tess {
namespace {

// The argument is the tier of graphics. HIDE in the environment leaves out what is called so.
void driving_into_town(benchmark::State& state) {
  Graphics::tier = Graphics::Tier(state.range(0));
  Stage stage;
  Graphics::apply(SceneView::main());
  auto& town = stage.add<BorderTown>("Town", TownPlan::load());
  town.add<Camera>("Camera").set_pose({facing({1, 0.03, 0.06}), town.on_ground({-100, 8}) + UP * 2.4});
  if (const char* hidden = std::getenv("HIDE"))
    for (auto* node : town.below<Node3D>())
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
BENCHMARK(driving_into_town)
    ->Arg(0)
    ->Arg(2)
    ->Arg(5)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// `longest`: of all steps, each of which takes a frame behind the loading screen.
void building_the_town(benchmark::State& state) {
  Graphics::tier = Graphics::Tier(state.range(0));
  SceneTree tree;
  const auto plan = TownPlan::load();
  double longest = 0;
  for (auto run : state) {
    auto made = std::make_unique<BorderTown>(plan);
    made->staged_build = true;
    auto& town = tree.top().add(std::move(made));
    for (int step = 0; step < town.build_steps; ++step) {
      const auto before = std::chrono::steady_clock::now();
      town.build_step(step);
      const double ms =
          std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - before).count();
      if (std::getenv("STEPS")) std::printf("step %d: %.1f ms\n", step, ms);
      longest = std::max(longest, ms);
    }
    town.free();
    tree.frame(0);
  }
  state.counters["longest"] = longest;
  Graphics::tier = Graphics::MEDIUM;
}
BENCHMARK(building_the_town)->Arg(0)->Arg(2)->Arg(5)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
