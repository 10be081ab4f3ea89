// What drawing still things together saves, printed for one vehicle.

#include <chrono>

#include "pages.hpp"
#include "showroom/find_design.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/paint/visual_batches.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// Prints nodes, draw calls and triangles of one vehicle as built, after batching and after
// painting, with the time that each step took. The livery is taken out of the design before it is
// compiled and laid on at the end, so that painting is timed by itself. Batching comes before the
// coat, which therefore looks for its surfaces among what is drawn by then.
void show(Stage& stage) {
  const std::string stem = wish.subject.empty() ? "utility_assault_tank_bvm" : wish.subject;
  const auto sample = find_design(stem);
  if (!sample) return;
  Dict design = *sample;
  // A copy, since the field it comes from is removed from the design in the next line.
  const Dict livery = LiveryCatalog::config(design).copy();
  design.remove(LiveryCatalog::FIELD);
  const Blueprint blueprint = Compiler::compile(design);
  auto& root = stage.add<Node3D>("Showroom");
  exhibit(root, blueprint);
  auto& vehicle = *root.child<Node3D>("Vehicle");
  vehicle.below<VehicleModel>()[0]->clear_livery_targets();

  const auto report = [&](const char* when) {
    // The counters tell of frames already drawn, so two must pass before they show the latest
    // change.
    stage.frames(2);
    const auto& counters = SceneView::main().counters();
    std::printf("%s: %zu nodes, %d calls, %lld triangles\n", when, vehicle.below<Drawable>().size(),
                counters.calls, static_cast<long long>(counters.triangles));
  };
  using Clock = std::chrono::steady_clock;
  const auto milliseconds = [](auto span) { return std::chrono::duration<double, std::milli>(span).count(); };
  report("as built");
  // Without batching the coat below is timed on the separate nodes, for comparison.
  if (!wish.inside) {
    const auto started = Clock::now();
    const auto recipe = VisualBatches::build(vehicle);
    const auto made = Clock::now();
    VisualBatches::install(vehicle, recipe);
    std::printf("%zu batches for %zu nodes: made in %.1f ms, installed in %.1f ms\n", recipe.batches.size(),
                recipe.replaced.size(), milliseconds(made - started), milliseconds(Clock::now() - made));
    report("batched");
  }
  const auto started = Clock::now();
  // Making the coat finds the surfaces and apply() paints them, hence two times.
  const LiveryArt::Coat coat({.shell = vehicle, .height = blueprint.report->spawn});
  const auto found = Clock::now();
  coat.apply(livery);
  std::printf("%zu surfaces to paint: found in %.1f ms, painted in %.1f ms\n", coat.targets().size(),
              milliseconds(found - started), milliseconds(Clock::now() - found));
  report("painted");
}

const Page BATCHES{"batches", "a vehicle drawn in few calls; with --inside 1 as it was built", show};

}  // namespace

}  // namespace tess
