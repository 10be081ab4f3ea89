// A screen of 200 controls, against a frame that only clears and draws one lit quad.

#include <benchmark/benchmark.h>

#include "engine/ui/controls/containers.hpp"
#include "engine/ui/controls/label.hpp"
#include "engine/ui/controls/picker.hpp"
#include "engine/ui/controls/slider.hpp"
#include "engine/ui/stage.hpp"

namespace tess {
namespace {

constexpr const char* VERTEX = R"(
layout(location = 0) in vec2 corner;
out vec3 place;
void main() {
  place = vec3(corner * 4.0, 1.0);
  gl_Position = vec4(corner, 0.0, 1.0);
})";
constexpr const char* FRAGMENT = R"(
in vec3 place;
out vec4 result;
void main() {
  vec3 normal = normalize(vec3(0.2, 0.3, 1.0)), light = normalize(vec3(1.0, 2.0, 3.0) - place);
  vec3 half_way = normalize(light + normalize(vec3(0.0, 0.0, 5.0) - place));
  result = vec4(vec3(0.4) * max(dot(normal, light), 0.0) + pow(max(dot(normal, half_way), 0.0), 32.0), 1.0);
})";

void finish() {
  benchmark::DoNotOptimize(read_window(1, 1));  // waits for the picture
}

// The yardstick for the other measurements: the same stage and the same wait for the picture, but
// hardly any work in between.
void lit_quad(benchmark::State& state) {
  Stage stage;
  Program program("quad", VERTEX, FRAGMENT);
  Vertices vertices({{0, 2}});
  // Corners from -1 to 1 in an order fit for a strip, so two triangles fill the window.
  vertices.load(std::vector<float>{-1, -1, 1, -1, -1, 1, 1, 1});
  stage.tree().stages.draw = [&] {
    Gpu::draw_to_window(1280, 720);
    Gpu::clear({0, 0, 0});
    Gpu::set({});
    program.use();
    vertices.draw(Primitive::TRIANGLE_STRIP, 0, 4);
  };
  for (auto _ : state) {
    stage.frames();
    finish();
  }
}
// Process time counts all threads of the program, where plain CPU time would miss work done beside
// the main thread.
BENCHMARK(lit_quad)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

// Four kinds of control take turns, so 200 controls are 50 of each. The labels carry their number
// and therefore all differ, while the buttons share one text.
Grid& page_of(Node& parent, int controls) {
  auto& grid = parent.add<Grid>("grid", 10);
  grid.fill_parent(10);
  for (int i = 0; i < controls; ++i) {
    if (i % 4 == 0) {
      grid.add<Label>({}, "装甲厚度 " + std::to_string(i));
    } else if (i % 4 == 1) {
      auto& picker = grid.add<OptionPicker>();
      picker.set_entries({"低", "中", "高"});
      picker.select(1);
    } else if (i % 4 == 2) {
      grid.add<Slider>().set_value(0.4);
    } else {
      grid.add<Button>({}, "应用设置");
    }
  }
  return grid;
}

// `changing`: every control is drawn anew in every frame.
void controls(benchmark::State& state, bool changing) {
  Stage stage;
  auto& grid = page_of(stage.tree().top(), 200);
  // Making and laying out the page is done before the clock starts.
  stage.frames(3);
  for (auto _ : state) {
    if (changing)
      for (auto* control : grid.below<Control>()) control->redraw();
    // Without `changing` nothing on the page is different from the frame before, so this shows
    // what a resting screen costs.
    stage.frames();
    finish();
  }
  // Read once after the loop, so the numbers are not added up over the iterations.
  state.counters["calls"] = double(stage.interface().draw_calls());
  state.counters["triangles"] = double(stage.interface().triangles());
}
BENCHMARK_CAPTURE(controls, still, false)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(controls, changing, true)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

// A page of 60 controls is made, shaped, laid out and drawn within one frame.
void page_rebuild(benchmark::State& state) {
  Stage stage;
  stage.frames(3);
  int number = 0;
  for (auto _ : state) {
    auto& page = page_of(stage.tree().top(), 60);
    // A new number each time gives the page a text that no earlier round has shaped.
    page.add<Label>({}, "第" + std::to_string(++number) + "页");
    stage.frames();
    // Freed within the measured loop: the cost of taking a page down belongs to it, and pages do
    // not pile up.
    page.free();
  }
}
BENCHMARK(page_rebuild)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}  // namespace
}  // namespace tess
