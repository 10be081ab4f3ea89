#pragma once

#include <map>

#include "vehicle/structure/free.hpp"

namespace tess {

// The length of all edges along which a face has no neighbour running the other way.
// A closed mesh has none.
inline double open_length(const Free::Mesh& mesh) {
  std::map<std::pair<int, int>, int> balance;
  for (const Free::Mesh::Loop& face : mesh.faces) {
    for (std::size_t i = 0; i < face.indices.size(); ++i) {
      const int from = face.indices[i], to = face.indices[(i + 1) % face.indices.size()];
      balance[std::minmax(from, to)] += from < to ? 1 : -1;
    }
  }
  double sum = 0;
  for (const auto& [edge, left] : balance)
    sum += std::abs(left) * distance(mesh.vertices[edge.first], mesh.vertices[edge.second]);
  return sum;
}

}  // namespace tess
