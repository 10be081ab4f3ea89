// What a coat costs: a wall and a dome that fill half of a picture of 1280 × 720, in the
// usual paint and in a livery at three levels of detail.

#include <benchmark/benchmark.h>

#include "engine/render/camera.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/paint/livery_art.hpp"

namespace tess {
namespace {

constexpr int WIDTH = 1280, HEIGHT = 720;

// Draws one body in front of a fixed camera, sun and environment, so that runs differ only in its
// shape and material. A negative tier keeps the usual paint.
void coat(benchmark::State& state, bool round, int tier) {
  Window window;
  window.open({.width = WIDTH, .height = HEIGHT, .kind = Window::Kind::OFFSCREEN});
  Gpu::start();
  {
    // This block ends before Gpu::stop, so that the scene and its materials are released while the
    // GPU is still running.
    SceneTree tree;
    SceneView& view = SceneView::main();
    view.settings = {};
    view.size = {WIDTH, HEIGHT};
    tree.stages.draw = [&] {
      Gpu::draw_to_window(WIDTH, HEIGHT);
      view.draw({WIDTH, HEIGHT});
    };
    tree.add<Camera>("Camera").set_position({0, 0, 4});
    tree.add<EnvironmentNode>("Environment", Environment::make());
    tree.add<SunNode>("Sun").set_angles({-51, -35, 0});

    MaterialRef paint =
        Geometry::finish(Geometry::VEHICLE_PAINT, "assets/finish/coated-steel.png", 1.17, 0.3, 0.61, false);
    if (tier >= 0) {
      // The tier is global and keeps its value after this run. It is set before the livery's
      // finish is made.
      Graphics::tier = Graphics::Tier(tier);
      // There is no break, so the last preset with a pattern is the one drawn.
      for (const LiveryCatalog::Preset& livery : LiveryCatalog::presets())
        if (livery.pattern != "solid") paint = LiveryArt::finish(livery.id, 1, LiveryArt::Kind::STEEL, round);
    }
    tree.add<MeshNode>("Body", Mesh::make(round ? Shapes::sphere(1.85) : Shapes::box({4.6, 2.9, 1})), paint);
    const auto frame = [&] {
      tree.frame(SceneTree::STEP);
      // Reading a pixel back makes the processor wait until the picture is done. Otherwise only
      // the issuing of commands would be timed.
      read_window(1, 1);
    };
    // Three frames go untimed, so that work done on first use does not count.
    for (int i = 0; i < 3; ++i) frame();
    for (auto step : state) frame();
  }
  Gpu::stop();
}

// A tier of −1 is the usual paint.
void wall(benchmark::State& state) {
  coat(state, false, int(state.range(0)));
}
void dome(benchmark::State& state) {
  coat(state, true, int(state.range(0)));
}
// Wall clock time is used because waiting for the GPU hardly shows as processor time.
BENCHMARK(wall)->Arg(-1)->Arg(0)->Arg(2)->Arg(3)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(dome)->Arg(-1)->Arg(0)->Arg(2)->Arg(3)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace tess
