// The coarser forms of a surface. What goes into them lies in reducing/, to be read in this order: places,
// parts, simplifier, vertices, splinters, foliage.

#include "engine/render/reducing/foliage.hpp"
#include "engine/render/reducing/simplifier.hpp"
#include "engine/render/reducing/splinters.hpp"

namespace tess {

namespace {

using namespace reducing;

class Reducer {
 public:
  Reducer(MeshSurface& surface, double size, const Reducing& rules)
      : places_(surface, size),
        parts_(find_parts(surface, places_, size, !rules.patchwork)),
        simplifier_(surface, places_, parts_, size),
        vertices_(surface, places_, parts_, rules.new_vertices),
        splinters_(Splinter::find(places_, parts_)),
        foliage_(rules.new_vertices ? Foliage::find(surface, parts_)
                                    : std::vector<Foliage>(parts_.all.size())) {
    for (const Part& part : parts_.all) rests_.push_back({part.triangles});
  }

  // To be asked with growing errors. Answers by how much the result is off.
  double reduce(double most) {
    const auto [left, error] = simplifier_.simplified(most);
    double off = error;
    for (std::size_t i = 0; i < rests_.size(); ++i) {
      if (!parts_.all[i].is_patchwork) reduce(i, left[i], most);
      off = std::max(off, rests_[i].unseen);
    }
    return off;
  }

  std::size_t triangle_count() const {
    std::size_t count = 0;
    for (const Rest& rest : rests_) count += rest.triangles.size();
    return count;
  }

  Numbers indices() {
    Numbers indices;
    indices.reserve(3 * triangle_count());
    for (Rest& rest : rests_) {
      if (rest.choosing > 0) rest = {vertices_.of(rest.triangles, rest.choosing), rest.unseen};
      for (const Triangle& triangle : rest.triangles)
        indices.insert(indices.end(), triangle.begin(), triangle.end());
    }
    return indices;
  }

 private:
  void reduce(std::size_t number, const Triangles& left, double most) {
    constexpr double STUBBORN = 1.5;  // times as far as it may vanish a part goes that can't be reduced
    const Part& part = parts_.all[number];
    Rest& rest = rests_[number];
    if (!foliage_[number].empty()) {
      foliage_[number].thin_out(rest, most, vertices_);
    } else if (splinters_[number].takes_over(most)) {
      rest = splinters_[number].rest(most);
    } else if (most > STUBBORN * part.gone) {
      rest = {.unseen = part.gone};
    } else if (const double unseen = part.unseen_from(places_.area(left), most); unseen < most) {
      rest = {left, unseen, most};
    }
  }

  Places places_;
  Parts parts_;
  Simplifier simplifier_;
  Vertices vertices_;
  std::vector<Splinter> splinters_;
  std::vector<Foliage> foliage_;
  std::vector<Rest> rests_;  // of the parts, as reduced so far
};

void stretch(MeshSurface& surface, const Vec3& by) {
  for (Vec3& place : surface.positions) place *= by;
  for (Vec3& normal : surface.normals) normal = normalized(normal / by);
}

void reduce(MeshSurface& surface, double size, const Reducing& rules) {
  // How much the forms may be off, as shares of the surface's size: each so many times as much as the last.
  constexpr double FIRST_ERROR = 0.0006, LAST_ERROR = 0.17, STEP = 1.5;
  constexpr double SAVING = 0.8;  // each has so many of the last one's triangles at most
  Reducer reducer(surface, size, rules);
  std::size_t least = surface.corner_count() / 3;
  for (double most = FIRST_ERROR; most < LAST_ERROR && least > 0; most *= STEP) {
    const double error = reducer.reduce(most * size);
    if (double(reducer.triangle_count()) > SAVING * double(least)) continue;
    least = reducer.triangle_count();
    surface.reduced.push_back({error, reducer.indices()});
  }
}

}  // namespace

void make_reduced(MeshSurface& surface, const Reducing& rules) {
  constexpr std::size_t FEWEST_TRIANGLES = 20;  // worth the effort
  const double longest = std::max({rules.size.x, rules.size.y, rules.size.z});
  if (const Vec3 shape = rules.size / longest; shape != Vec3(1.0) && shape.x * shape.y * shape.z > 0) {
    stretch(surface, shape);
    make_reduced(surface, {.patchwork = rules.patchwork, .new_vertices = rules.new_vertices});
    return stretch(surface, Vec3(1.0) / shape);
  }
  surface.reduced.clear();
  if (surface.kind != MeshSurface::Kind::TRIANGLES || surface.corner_count() / 3 < FEWEST_TRIANGLES) return;
  const Vec3 extent = bounds(surface).size();
  const double size = std::max({extent.x, extent.y, extent.z});
  if (size <= 0) return;
  reduce(surface, size, {rules.patchwork, rules.new_vertices && !surface.normals.empty()});
}

}  // namespace tess
