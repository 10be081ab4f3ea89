#include <meshoptimizer.h>

#include "engine/render/mesh_surface.hpp"

namespace tess {

namespace {

constexpr std::size_t FEWEST_TRIANGLES = 150;    // worth the effort
constexpr double SHARES[] = {0.45, 0.18, 0.06};  // of the triangles, for each form
constexpr float MOST_ERROR = 0.08f;              // of the surface's size

}  // namespace

void make_reduced(MeshSurface& surface) {
  surface.reduced.clear();
  auto count = surface.corner_count() / 3 * 3;
  if (surface.kind != MeshSurface::Kind::TRIANGLES || count / 3 < FEWEST_TRIANGLES) return;
  std::vector<std::uint32_t> indices(count), result(count);
  for (std::size_t i = 0; i < count; ++i) indices[i] = surface.corner(i);
  std::vector<glm::vec3> positions(surface.positions.begin(), surface.positions.end());
  double size = meshopt_simplifyScale(&positions[0].x, positions.size(), sizeof positions[0]);

  auto least = count;
  for (double share : SHARES) {
    float error = 0;
    auto wanted = std::size_t(double(count) * share) / 3 * 3;
    auto got = meshopt_simplify(result.data(), indices.data(), count, &positions[0].x, positions.size(),
                                sizeof positions[0], wanted, MOST_ERROR, 0, &error);
    if (got == 0 || got * 4 > least * 3) break;  // hardly fewer: the form will not give more
    least = got;
    surface.reduced.push_back({error * size, {result.begin(), result.begin() + std::ptrdiff_t(got)}});
  }
}

}  // namespace tess
