// Frames at 1280 × 720. What counts is how many times the first one the others take.

#include <benchmark/benchmark.h>

#include <chrono>

#include "engine/render/camera.hpp"
#include "engine/render/drawable.hpp"
#include "engine/render/gpu.hpp"
#include "engine/render/light_nodes.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"
#include "engine/scene/tree.hpp"
#include "engine/system/window.hpp"

namespace tess {
namespace {

constexpr int WIDTH = 1280, HEIGHT = 720;

// One window, one scene and the shared main view, set up alike for each benchmark. Gpu is started
// and stopped with the object, so only one Bench may exist at a time.
class Bench {
 public:
  Bench() {
    // Has to come before the window and the Gpu: Mesa looks at it while starting up, and with the
    // cache on, shaders of an earlier run would make the first pictures look cheap.
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);  // as on a player's first day
    window_.open({.width = WIDTH, .height = HEIGHT, .kind = Window::Kind::OFFSCREEN});
    Gpu::start();
    auto& view = SceneView::main();
    // The main view outlives this object, so whatever an earlier benchmark set is put back to the
    // defaults.
    view.settings = {};
    view.size = {WIDTH, HEIGHT};
    // tree_.frame runs this as its draw stage, so one call both steps and draws the scene.
    tree_.stages.draw = [] {
      Gpu::draw_to_window(WIDTH, HEIGHT);
      SceneView::main().draw({WIDTH, HEIGHT});
    };
    auto& camera = tree_.add<Camera>("Camera");
    // Looking 20° down from a height of 9, the middle of the picture meets the ground 9 / tan 20°
    // = 24.7 ahead, near z = -2.7.
    camera.set_pose(pose_at({0, 9, 22}, {-20, 0, 0}));
    auto environment = Environment::make();
    environment->ambient_color = hex_color("bdcbd3");
    environment->ambient_energy = 0.46;
    tree_.add<EnvironmentNode>("Environment", environment);
    auto& sun = tree_.add<SunNode>("Sun");
    sun.set_angles({-51, -35, 0});
    sun.shadows = true;
    sun.shadow.maps = 1;
    sun.shadow.distance = 60;
  }
  // This body runs before the members go: the Gpu stops first, then the tree is destroyed, then
  // the window.
  ~Bench() { Gpu::stop(); }

  MeshNode& show(const MeshRef& mesh, const Transform& where) {
    auto& node = tree_.add<MeshNode>("Mesh", mesh);
    node.set_pose(where);
    return node;
  }
  // Wall time of one frame, the wait for the card included.
  double frame_ms() {
    auto start = std::chrono::steady_clock::now();
    frame();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  }
  Node& scene() { return tree_.top(); }
  void run(benchmark::State& state) {
    // Three frames go unmeasured, so that making shaders and buffers does not count in the steady
    // time.
    for (int i = 0; i < 3; ++i) frame();
    for (auto step : state) frame();
    // The counters describe the last picture, not a sum over the steps.
    state.counters["calls"] = SceneView::main().counters().calls;
    state.counters["triangles"] = double(SceneView::main().counters().triangles);
    state.counters["processor_ms"] = SceneView::main().counters().processor_ms;
  }

 private:
  void frame() {
    tree_.frame(SceneTree::STEP);
    // Reading a pixel waits until the card is done.
    read_window(1, 1);
  }
  Window window_;
  SceneTree tree_;
};

// The remainders by 3 and 5 repeat together only after 15, so the ten materials of lit_scene all
// differ: 7 gives red 0.4 and blue 0.4.
MaterialRef paint(int i) {
  return Material::make(Material{.albedo = {0.3 + i % 3 * 0.1, 0.4, 0.3 + i % 5 * 0.05}, .roughness = 0.7});
}

void full_screen_quad(benchmark::State& state) {
  Bench bench;
  // Tilted by the same 20° as the camera, the quad faces it squarely and reaches past the edges,
  // so the cost is nearly all in the pixels.
  bench.show(Mesh::make(Shapes::quad({200, 200}), paint(0)), pose_at({0, 0, 0}, {-20, 0, 0}));
  bench.run(state);
}

// Ground that runs to the horizon, read with the filter of a texture.
void textured_ground(benchmark::State& state) {
  Bench bench;
  Image grain(512, 512, Image::Format::RGBA, {0.6, 0.55, 0.5});
  // The argument is the filter as an int, passed by Arg at the registration below.
  auto picture = Texture::make(grain, {.filter = Texture::Filter(state.range(0)), .repeat = true});
  auto ground = Material::make(Material{.albedo_texture = picture,
                                        .mapping = Material::Mapping::WORLD,
                                        .uv_scale = Vec3(0.3),
                                        .blend_sharpness = 4});
  bench.show(Mesh::make(Shapes::plane({2000, 2000}), ground), {});
  bench.run(state);
}

// 300 meshes of ten kinds and ten materials, 200,000 triangles in all, on the ground.
void lit_scene(benchmark::State& state) {
  Bench bench;
  bench.show(Mesh::make(Shapes::plane({200, 200}), paint(1)), {});
  std::vector<MeshRef> kinds;
  // Odd numbers give spheres that differ in their second measure, even ones cylinders of one
  // shape; each is a mesh of its own with its own material.
  for (int i = 0; i < 10; ++i) {
    auto body = i % 2 ? Shapes::sphere(0.5, 0.8 + 0.1 * i, 22, 16)
                      : Shapes::cylinder({.height = 1.2, .sides = 28, .rings = 10});
    kinds.push_back(Mesh::make(body, paint(i)));
  }
  // Twenty columns and, by whole division, fifteen rows: 45 stands in column 5 and row 2, at x =
  // -7 and z = -8.8. As 20 is a multiple of 10, a column holds a single kind.
  for (int i = 0; i < 300; ++i) bench.show(kinds[i % 10], at({i % 20 * 1.6 - 15, 0.6, i / 20 * 1.6 - 12}));
  bench.run(state);
}

// The first picture of a scene, and the first in which a muzzle flash lights it, as the
// player meets them: bare (0), and made ready behind a loading cover (1).
void first_shot(benchmark::State& state) {
  double waited = 0, longest = 0, first = 0, usual = 0, flash = 0;
  for (auto step : state) {
    // A new Bench in each step, so that nothing made before is found again. Its setup falls into
    // the time the benchmark measures itself, so the counters below are the figures to read.
    Bench bench;
    Image grain(256, 256, Image::Format::RGBA, {0.6, 0.55, 0.5});
    auto picture = Texture::make(grain, {.filter = Texture::Filter::MIPMAPS, .repeat = true});
    const Material looks[] = {{},
                              {.albedo_texture = picture},
                              {.albedo_texture = picture, .mapping = Material::Mapping::WORLD},
                              {.albedo_texture = picture, .normal_map = picture},
                              {.metallic = 0.8, .roughness = 0.3},
                              {.albedo_texture = picture, .mixing = Material::Mixing::CUTOUT},
                              {.albedo = {1, 1, 1, 0.5}, .mixing = Material::Mixing::ALPHA},
                              {.unshaded = true}};
    // Each box gets its own copy of one of the eight looks, ten boxes to a look.
    for (int i = 0; i < 80; ++i)
      bench.show(Mesh::make(Shapes::box({1, 1, 1}), Material::make(looks[i % 8])),
                 at({i % 10 * 1.6 - 7, 0.6, i / 10 * 1.6 - 6}));
    if (state.range(0) == 1) {
      auto& view = SceneView::main();
      // Lives only in this block, so that it is gone before the first picture is timed.
      Preparation ready(view);
      ready.add(bench.scene());
      // A frame behind the cover: it counts as waiting, but not towards the longest step.
      waited += bench.frame_ms();
      for (bool done = false; !done;) {
        auto start = std::chrono::steady_clock::now();
        // Between two calls a loading screen could draw, so the longest call is the longest time
        // it would stand still.
        done = ready.work();
        double ms =
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        waited += ms;
        longest = std::max(longest, ms);
      }
    }
    first += bench.frame_ms();
    // Adds the mean of twenty frames, as the measure for the first and the flash.
    for (int i = 0; i < 20; ++i) usual += bench.frame_ms() / 20;
    // Added only now, after any preparation, so that the next frame is the first one lit by a
    // lamp.
    auto& lamp = bench.scene().add<LampNode>("Flash");
    lamp.set_position({0, 2, 0});
    lamp.range = 20;
    flash += bench.frame_ms();
    // Overwritten in each step: it tells what the flash picture of the last step had to make.
    state.counters["made"] = SceneView::main().counters().made;
  }
  auto runs = double(state.iterations());
  state.counters["cover_ms"] = waited / runs;
  // The worst call over all steps, so unlike the sums it is not divided by their number.
  state.counters["longest_ms"] = longest;
  state.counters["first_ms"] = first / runs;
  state.counters["flash_ms"] = flash / runs;
  state.counters["usual_ms"] = usual / runs;
}

// Real time decides, because the processor time leaves out what the card does on its own.
BENCHMARK(full_screen_quad)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(textured_ground)
    ->Arg(int(Texture::Filter::MIPMAPS))
    ->Arg(int(Texture::Filter::ANISOTROPIC))
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK(lit_scene)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// The count is fixed because each step builds a window and a whole scene.
BENCHMARK(first_shot)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
}  // namespace tess
