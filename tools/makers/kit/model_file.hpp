#pragma once

// Writes models as .glb files, each with its coarser forms.

#include <functional>
#include <string>
#include <vector>

#include "engine/core/bytes.hpp"
#include "kit/form.hpp"

namespace tess {

struct ModelFile {
  // Another shape of a mesh, that can be mixed in: where each point goes.
  struct Blend {
    std::string name;
    std::function<Vec3(const Vec3&)> shift;
  };
  // Fewer triangles, for when the mesh looks small.
  struct Coarser {
    const Form* mesh;
    double error;  // by which it may be off, in the mesh's own measure
  };
  struct Node {
    std::string name;
    const Form* mesh = nullptr;  // none: only a place
    Vec3 at{0.0};
    std::vector<Blend> blends = {};
    Basis turn{1.0};
    std::vector<Coarser> coarser = {};
  };
  std::vector<Node> nodes;

  Bytes glb() const;
  void save(const std::string& path) const;
};

// One mesh and no more.
void save_model(const std::string& path, const Form& form, std::vector<ModelFile::Coarser> coarser = {});

}  // namespace tess
