/*
 * Times the track, armor and aiming kernels on made-up shapes of fixed form. Each benchmark
 * prepares its input before the timed loop, so what is measured is the kernel call and whatever it
 * allocates. DoNotOptimize and ClobberMemory keep the compiler from dropping results that nobody
 * reads. Where a benchmark sets items processed, the rate per item lets its sizes be compared.
 */
#include <benchmark/benchmark.h>

#include "kernels/armor.hpp"
#include "kernels/ballistics.hpp"
#include "kernels/track.hpp"

namespace tess {
namespace {

std::vector<Vec3> running_gear() {
  std::vector<Vec3> supports;
  // These six come first because belt_route is given 6 along with the list; keep the order and
  // that number together.
  for (int i = 0; i < 6; ++i) supports.push_back({-2 + 0.8 * i, 0.42, 0.36});
  supports.insert(supports.end(), {{-2.95, 0.75, 0.3}, {2.95, 0.72, 0.32}, {-1.2, 1, 0.1}, {0.9, 1, 0.1}});
  return supports;
}

void lay_belt(benchmark::State& state) {
  const auto gear = running_gear();
  const std::vector<Vec2> ground{{-0.3, 0.09}, {0, 0.14}, {0.3, 0.11}};
  // A first route without ground gives the length of the bare loop, and 2 cm of slack are added to
  // it for the timed calls.
  const double nominal = Kernels::belt_route(gear, 6, {}, 0).lengths.back() + 0.02;
  for (auto _ : state) benchmark::DoNotOptimize(Kernels::belt_route(gear, 6, ground, nominal));
}
BENCHMARK(lay_belt);

void place_shoes(benchmark::State& state) {
  const auto route = Kernels::belt_route(running_gear(), 6, {}, 0);
  const Kernels::BeltShoes look{.count = 90, .size = {0.5, 0.04, 0.15}, .phase = 0.3};
  // Lives across the iterations, so memory it has gained can be used again.
  std::vector<float> buffer;
  for (auto _ : state) {
    Kernels::shoe_buffer(route, {}, look, buffer);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(place_shoes);

// A bent sheet of n × n squares, two triangles each, facing +z.
struct Sheet {
  // Parallel lists with three entries for each triangle.
  std::vector<Vec3> points, normals;
};
Sheet sheet(int n) {
  Sheet result;
  const auto at = [&](int u, int v) {
    // The bend depends on the index and not on x, so a finer sheet also has more of a wave: nearly
    // a whole one at 20, a fifth of one at 4.
    return Vec3{2.0 * u / n - 1, 2.0 * v / n - 1, 0.1 * std::sin(u * 0.3)};
  };
  for (int u = 0; u < n; ++u) {
    for (int v = 0; v < n; ++v) {
      for (const Vec3& p :
           {at(u, v), at(u + 1, v), at(u + 1, v + 1), at(u, v), at(u + 1, v + 1), at(u, v + 1)}) {
        result.points.push_back(p);
        // All normals are the same, although the surface bends.
        result.normals.push_back(BACK);
      }
    }
  }
  return result;
}

void trace_panel(benchmark::State& state) {
  const Sheet panel = sheet(int(state.range(0)));
  // From 3 m up this meets the sheet near x = 0.7, y = 0.5, well inside its border.
  const Vec3 way = normalized(Vec3{0.2, 0.1, -1});
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        Kernels::trace_external_panel(panel.points, panel.normals, {0.1, 0.2, 3}, way, 100));
  }
  // Two triangles a square: 32 at size 4 and 800 at size 20.
  state.SetItemsProcessed(state.iterations() * int64_t(panel.points.size() / 3));
}
BENCHMARK(trace_panel)->Arg(4)->Arg(20);

void trace_cells(benchmark::State& state) {
  // n² square cells of a plate 0.1 m thick, each cut into two prisms.
  const int n = int(state.range(0));
  const double slope = std::sqrt(0.5);
  std::vector<Plane> planes;
  for (int i = 0; i < n * n; ++i) {
    const Vec3 at{i % n * 0.1, i / n * 0.1, 0};
    const Plane seam = Plane::through(at, {-slope, slope, 0});
    for (const double side : {1.0, -1.0}) {
      // A corner that lies on both outer sides of the prism: the right and lower ones for the
      // first, the left and upper ones for the second.
      const Vec3 far = at + (side > 0 ? Vec3{0.1, 0, 0} : Vec3{0, 0.1, 0});
      planes.insert(planes.end(), {{BACK, 0},
                                   {FORWARD, 0.1},
                                   Plane::through(far, RIGHT * side),
                                   Plane::through(far, UP * -side),
                                   side > 0 ? seam : seam.flipped()});
    }
  }
  const Vec3 way = normalized(Vec3{0.2, 0.1, -1});
  for (auto _ : state)
    benchmark::DoNotOptimize(Kernels::trace_armor_cells(planes, Vec3{0.22, 0.17, 0} - way * 3.0, way, 100));
  // Each prism has five planes, so the items are 18 prisms at size 3 and 288 at size 12.
  state.SetItemsProcessed(state.iterations() * int64_t(planes.size() / 5));
}
BENCHMARK(trace_cells)->Arg(3)->Arg(12);

void find_outside_points(benchmark::State& state) {
  auto solid = sheet(int(state.range(0))).points;  // closed by its own mirror image behind
  // Fixed before the loop, because the list grows while its first part is being mirrored.
  const std::size_t front = solid.size();
  for (std::size_t i = 0; i < front; i += 3)
    for (const std::size_t k : {i, i + 2, i + 1}) solid.push_back(solid[k] * Vec3{1, 1, -1} - Vec3{0, 0, 1});
  // A 3 × 3 × 3 grid between the two sheets, with z at −0.2, −0.5 and −0.8.
  std::vector<Vec3> points;
  for (int i = 0; i < 27; ++i)
    points.push_back({i % 3 * 0.7 - 0.7, i / 3 % 3 * 0.7 - 0.7, i / 9 * -0.3 - 0.2});
  for (auto _ : state) benchmark::DoNotOptimize(Kernels::outside_armor_samples(solid, points));
  // An item is one pair of triangle and point: 100 × 27 at size 5, 3600 × 27 at size 30.
  state.SetItemsProcessed(state.iterations() * int64_t(solid.size() / 3 * points.size()));
}
BENCHMARK(find_outside_points)->Arg(5)->Arg(30);

void stitch_edges(benchmark::State& state) {
  const int n = int(state.range(0));  // n² vertices, (n − 1)² faces
  std::vector<Vec3> positions;
  std::vector<std::vector<int>> loops;
  for (int i = 0; i < n * n; ++i) {
    positions.push_back({i % n * 0.05, i / n * 0.05, std::sin(i % n * 0.1)});
    // The first column and the first row have no neighbour to the left or below, so they start no
    // face. Faces share the indices of their common corners from the start.
    if (i % n && i / n) loops.push_back({i - n - 1, i - n, i, i - 1});
  }
  for (auto _ : state) benchmark::DoNotOptimize(Kernels::stitch_armor_edges(positions, loops));
}
BENCHMARK(stitch_edges)->Arg(10)->Arg(126)->Unit(benchmark::kMillisecond);

void aim(benchmark::State& state) {
  // The argument picks the arc, and with it a slow round for the high one and a fast one for the
  // flat.
  const bool high = state.range(0);
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        Kernels::solve_game_trajectory({300, 12, -700}, {5, 0, 2}, high ? 120 : 900, 0.05, 9.81, 40, high));
  }
}
BENCHMARK(aim)->Arg(0)->Arg(1);

}  // namespace
}  // namespace tess
