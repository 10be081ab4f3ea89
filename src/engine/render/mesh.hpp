#pragma once

// A mesh: surfaces with a material each. Shared by all who draw it, compared by
// identity, and readable in full precision at any time.

#include <memory>
#include <string>
#include <vector>

#include "engine/render/material.hpp"
#include "engine/render/mesh_surface.hpp"

namespace tess {

namespace drawing {
class SurfaceBuffers;
}

class Mesh;
using MeshRef = std::shared_ptr<Mesh>;

class Mesh {
 public:
  std::string name;

  static MeshRef make() { return std::make_shared<Mesh>(); }
  static MeshRef make(MeshSurface surface, MaterialRef material = {});
  MeshRef copy() const;  // with its own materials' list; the vertices stay shared

  int size() const { return int(parts_.size()); }  // surfaces
  const MeshSurface& surface(int i) const { return *parts_[i].vertices->surface; }
  // As it is now, for a worker to read while the mesh may change or go.
  std::shared_ptr<const MeshSurface> snapshot(int i) const { return parts_[i].vertices->surface; }
  const MaterialRef& material(int i) const { return parts_[i].material; }
  const Box& bounds() const { return bounds_; }
  bool has_blend(std::string_view blend) const;

  void add(MeshSurface surface, MaterialRef material = {});
  void replace(int i, MeshSurface surface);  // good for every frame
  void set_material(int i, MaterialRef material) { parts_[i].material = std::move(material); }
  void clear();

  // On the graphics card, brought there when first drawn.
  const drawing::SurfaceBuffers& buffers(int i) const;

 private:
  struct Vertices {
    explicit Vertices(MeshSurface s);
    ~Vertices();
    std::shared_ptr<const MeshSurface> surface;
    Box bounds;
    std::unique_ptr<drawing::SurfaceBuffers> buffers;
    bool uploaded = false;
  };
  struct Part {
    std::shared_ptr<Vertices> vertices;
    MaterialRef material;
  };
  void measure();

  std::vector<Part> parts_;
  Box bounds_;
};

}  // namespace tess
