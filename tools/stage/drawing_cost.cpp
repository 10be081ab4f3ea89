// What vehicles cost to draw and to build, as numbers: `--subject offensive_tank`, or without one all
// samples. With --inside 1 also which of their parts cost most. Of one alone also what ten cost together.

#include <ctime>
#include <map>
#include <set>

#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/drawing/surface_buffers.hpp"
#include "engine/render/instance_set.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "showroom/vehicle_view.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

namespace {

constexpr std::array DISTANCES{9.0, 25.0, 60.0, 150.0, 400.0};  // m
constexpr std::size_t MOST_PARTS = 40;

// Without shadows, which would count everything again.
Camera& empty_field(Stage& stage) {
  if (auto* last = stage.tree().top().child<Node3D>("Field")) last->free();
  auto& field = stage.tree().top().add<Node3D>("Field");
  field.add<EnvironmentNode>("Environment", Environment::make());
  return field.add<Camera>("Camera");
}

struct Cost {
  int calls = 0;
  std::int64_t triangles = 0;
};

// Of each part by its name, and by the names above it. Equal ones are drawn with one call.
void print_parts(const Node3D& vehicle, const Camera& camera, double height) {
  std::map<std::string, Cost> parts;
  std::set<std::tuple<const void*, const void*, bool>> known;
  const double detail = SceneView::main().settings.detail * 2 * camera.eye().half_view().y / height;
  for (const Drawable* node : vehicle.below<Drawable>()) {
    const Mesh* mesh = node->shown_mesh();
    if (!mesh || !node->visible_in_tree() || node->transparency >= 1) continue;
    std::string name = node->name();
    if (const Node* above = node->parent()) name = above->name() + " / " + name;
    const double away = transformed(node->bounds(), node->world()).distance(camera.world_position());
    const auto* batch = dynamic_cast<const BatchNode*>(node);
    for (int i = 0; i < mesh->size(); ++i) {
      const auto& buffers = mesh->buffers(i);
      const Material* paint = node->active_material(i).get();
      Cost& cost = parts[name];
      const bool own = paint && paint->effect && !node->inputs.empty();
      cost.calls += own || batch || known.emplace(&buffers, paint, node->world().mirrors()).second;
      const double error = detail * away / stretch(node->world()) / (batch ? batch->instances->stretch() : 1);
      cost.triangles += std::int64_t(buffers.triangles(buffers.detail_for(error))) *
                        (batch ? batch->instances->drawn() : 1);
    }
  }
  std::vector<std::pair<std::string, Cost>> sorted(parts.begin(), parts.end());
  std::ranges::sort(sorted, std::greater(), [](const auto& part) { return part.second.triangles; });
  sorted.resize(std::min(sorted.size(), MOST_PARTS));
  for (const auto& [name, cost] : sorted)
    std::printf("    %7lld %3d  %s\n", static_cast<long long>(cost.triangles), cost.calls, name.c_str());
}

void look(Stage& stage, const Node3D& vehicle, Camera& camera, double away) {
  const Vec3 from = normalized(wish.from.value_or(Vec3(-0.6, 0.25, -0.8))) * away;
  camera.set_pose({facing(-from), vehicle.world_position() + from});
  camera.lens.fov = 62;
  stage.frames(3);
  const auto& counters = SceneView::main().counters();
  std::printf("  %4.0f m %4d calls %7lld triangles\n", away, counters.calls,
              static_cast<long long>(counters.triangles));
  if (wish.inside) print_parts(vehicle, camera, stage.window().size().y);
}

// Of this thread alone, whatever else the machine does.
double milliseconds(const std::function<void()>& work) {
  const auto now = [] {
    std::timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e3 * double(time.tv_sec) + 1e-6 * double(time.tv_nsec);
  };
  const double started = now();
  work();
  return now() - started;
}

void measure(Stage& stage, const Samples::Sample& sample) {
  const Blueprint blueprint = Compiler::compile(Samples::read(sample.id)->design);
  std::printf("%s\n", std::string(sample.stem).c_str());
  {
    Camera& camera = empty_field(stage);
    auto& vehicle = show_vehicle(*camera.parent(), blueprint).body();
    std::puts(" workshop");
    look(stage, vehicle, camera, DISTANCES[0]);
  }
  Camera& camera = empty_field(stage);
  const Blueprint fresh = Compiler::compile(Samples::read(sample.id)->design);
  std::unique_ptr<Vehicle> first, second;
  const double once = milliseconds([&] { first = Vehicle::prepare(fresh); }),
               again = milliseconds([&] { second = Vehicle::prepare(fresh); });
  std::printf(" battle: built in %.1f ms, its twin in %.1f ms\n", once, again);
  second.reset();
  Vehicle& vehicle = camera.parent()->add(std::move(first));
  vehicle.set_frozen(true);
  ShellLight::bake_now(vehicle.body);
  camera.set_pose(at({0, 90, 0}));  // sees nothing, so that it takes no time
  stage.seconds(2);                 // workers make reduced forms, and gather what rests
  for (const double away : DISTANCES) look(stage, vehicle, camera, away);
}

// What a frame with ten of them costs the processor.
void measure_crowd(Stage& stage, const Samples::Sample& sample) {
  constexpr int COUNT = 10, FRAMES = 60;
  Camera& camera = empty_field(stage);
  camera.set_pose(at({0, 4, 0}));
  const Blueprint blueprint = Compiler::compile(Samples::read(sample.id)->design);
  for (int i = 0; i < COUNT; ++i) {
    Vehicle& vehicle = camera.parent()->add(Vehicle::prepare(blueprint));
    vehicle.set_frozen(true);
    vehicle.set_pose(pose_at({-20.0 + 10 * (i % 5), 0, i < 5 ? -30.0 : -60.0}, {0, 36.0 * i, 0}));
    ShellLight::bake_now(vehicle.body);
  }
  stage.seconds(2);
  const double spent = milliseconds([&] { stage.frames(FRAMES); }) / FRAMES;
  std::printf(" %d of them: %d calls, %.2f ms a frame\n", COUNT, SceneView::main().counters().calls, spent);
}

void show(Stage& stage) {
  Graphics::apply(SceneView::main());
  for (const Samples::Sample& sample : Samples::SAMPLES)
    if (wish.subject.empty() || wish.subject == sample.stem) measure(stage, sample);
  for (const Samples::Sample& sample : Samples::SAMPLES)
    if (wish.subject == sample.stem) measure_crowd(stage, sample);
}

const Page DRAWING_COST{"drawing-cost", "what samples cost to draw; --inside 1 tells of which parts", show};

}  // namespace

}  // namespace tess
