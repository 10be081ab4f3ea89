/*
 * Finds parts made of many loose leaves and, as the permitted error grows, replaces them by fewer
 * and larger ones. find() splits parts into leaves and numbers these across the whole surface;
 * thin_out() picks by those numbers and always grows the original leaves, never ones already
 * grown.
 */
#include "engine/render/reducing/foliage.hpp"

namespace tess::reducing {

namespace {

// One for each group of triangles that follow each other and share sides.
std::vector<Triangles> leaves_of(const MeshSurface& surface, const Part& part) {
  const auto have_common_side = [&](const Triangle& a, const Triangle& b) {
    int common = 0;
    // Compares positions and not numbers, as vertices at one place may be separate.
    for (const std::uint32_t one : a)
      for (const std::uint32_t other : b) common += surface.positions[one] == surface.positions[other];
    return common >= 2;
  };
  std::vector<Triangles> leaves;
  for (const Triangle& triangle : part.triangles) {
    if (leaves.empty() || !have_common_side(triangle, leaves.back().back())) leaves.emplace_back();
    leaves.back().push_back(triangle);
  }
  return leaves;
}

}  // namespace

std::vector<Foliage> Foliage::find(const MeshSurface& surface, const Parts& parts) {
  constexpr double MANY = 30;   // leaves at least hang together
  constexpr double SEEN = 2.5;  // times as far as one alone
  std::vector<Foliage> found(parts.all.size());
  std::size_t count = 0;
  for (std::size_t i = 0; i < found.size(); ++i) {
    const Part& part = parts.all[i];
    if (part.triangles.size() >= part.places) continue;  // a body
    std::vector<Triangles> leaves = leaves_of(surface, part);
    const double size = part.area / double(leaves.size());
    // The heap must have more than 30 times the area of an average leaf: a part of area 2 with 4
    // leaves needs a heap above 15.
    if (part.heap_area * double(leaves.size()) <= MANY * part.area) continue;
    found[i].first_ = count;
    found[i].gone_ = SEEN * gone_from(size);
    count += leaves.size();
    found[i].leaves_ = std::move(leaves);
  }
  return found;
}

void Foliage::thin_out(Rest& rest, double error, Vertices& vertices) {
  constexpr int LARGEST = 4;
  const int before = grown_;
  while (grown_ <= LARGEST && error > gone_ * grown_) grown_ *= 2;
  // The leaves of the last size still serve, so `rest` stays as it is.
  if (grown_ == before) return;
  rest = {.unseen = gone_ * grown_ / 2};
  if (grown_ > LARGEST) return;
  // With `gone_` 0.1 and an error of 0.25 the size goes from 1 to 4, and one leaf in 16 stays.
  // Beyond 4 none do.
  const std::size_t each = std::size_t(grown_ * grown_);
  for (std::size_t i = 0; i < leaves_.size(); ++i) {
    // Counting on from `first_` keeps parts of a single leaf from all staying or all going
    // together.
    if ((first_ + i) % each != 0) continue;
    const Triangles leaf = vertices.grown(leaves_[i], grown_);
    rest.triangles.insert(rest.triangles.end(), leaf.begin(), leaf.end());
  }
}

}  // namespace tess::reducing
