// A picture of the open field at 1280 × 720, in processor time of all cores together.

#include <benchmark/benchmark.h>

#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/ui/stage.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "world/field_landscape.hpp"

namespace tess {
namespace {

class Field : public Landscape {
  void entered() override {
    Geometry::paint_world(*this, false);
    light_field(*this);
    make_field();
    build_range_surroundings();
  }
};

// The argument is the tier of graphics. HIDE in the environment leaves out what is called so.
void driving(benchmark::State& state) {
  Graphics::tier = Graphics::Tier(state.range(0));
  Stage stage;
  Graphics::apply(SceneView::main());
  auto& field = stage.add<Field>("Field");
  field.add<Camera>("Camera").set_pose({facing({0.03, -0.01, -1}), {0, 2.2, 40}});
  if (const char* hidden = std::getenv("HIDE"))
    for (auto* node : field.below<Node3D>())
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
BENCHMARK(driving)
    ->Arg(0)
    ->Arg(2)
    ->Arg(5)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

// Laying out the whole proving ground; models and pictures are known already.
void building(benchmark::State& state) {
  Graphics::tier = Graphics::Tier(state.range(0));
  SceneTree tree;
  tree.top().add<Field>("Field").free();
  for (auto step : state) {
    tree.top().add<Field>("Field").free();
    tree.frame(0);
  }
  Graphics::tier = Graphics::MEDIUM;
}
BENCHMARK(building)->Arg(0)->Arg(2)->Arg(5)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tess
