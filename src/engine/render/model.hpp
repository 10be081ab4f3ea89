#pragma once

// Imported model files (.glb): a tree of named parts with poses and meshes.
//
//   if (auto model = Model::load("assets/powertrain/v_diesel.glb"))
//     tank.add(model->make_nodes());
//
// Faces are turned to the winding of this engine as they are read. Reading a file
// touches nothing that is shared, so a worker may do it.

#include <memory>
#include <string>
#include <vector>

#include "engine/core/bytes.hpp"
#include "engine/render/mesh.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

class Model;
using ModelRef = std::shared_ptr<const Model>;

class Model {
 public:
  struct Part {
    std::string name;
    Transform pose;  // in the part above
    MeshRef mesh;    // may be null
    std::vector<Part> parts;

    const Part* child(std::string_view part_name) const;  // null when absent
  };

  // Kept for the run. Null, and one line in the log, when it is missing or broken.
  static ModelRef load(const std::string& path);
  // Without the cache and the log. `path` names the textures that lie beside the file.
  static ModelRef read(ByteView file, const std::string& path);

  // A file with one part at its top has it for its root; else the root is empty and
  // bears the file's name.
  const Part& root() const { return root_; }
  MeshRef first_mesh() const;  // depth first; null when there is none

  std::unique_ptr<Node3D> make_nodes() const;  // MeshNodes and plain ones, sharing the meshes

 private:
  friend class ModelReader;
  Part root_;
};

}  // namespace tess
