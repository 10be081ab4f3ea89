#include "engine/render/mesh.hpp"

#include "engine/render/drawing/surface_buffers.hpp"

namespace tess {

Mesh::Vertices::Vertices(MeshSurface s)
    : surface(std::make_shared<const MeshSurface>(std::move(s))), bounds(tess::bounds(*surface)) {}
Mesh::Vertices::~Vertices() = default;

MeshRef Mesh::make(MeshSurface surface, MaterialRef material) {
  MeshRef mesh = make();
  mesh->add(std::move(surface), std::move(material));
  return mesh;
}

MeshRef Mesh::copy() const {
  return std::make_shared<Mesh>(*this);
}

bool Mesh::has_blend(std::string_view blend) const {
  for (const Part& part : parts_)
    for (const MeshSurface::Blend& known : part.vertices->surface->blends)
      if (known.name == blend) return true;
  return false;
}

void Mesh::add(MeshSurface surface, MaterialRef material) {
  parts_.push_back({std::make_shared<Vertices>(std::move(surface)), std::move(material)});
  measure();
}

void Mesh::replace(int i, MeshSurface surface) {
  std::shared_ptr<Vertices>& vertices = parts_[i].vertices;
  if (vertices.use_count() > 1) {  // a copy of the mesh keeps what was there
    vertices = std::make_shared<Vertices>(std::move(surface));
  } else {
    vertices->surface = std::make_shared<const MeshSurface>(std::move(surface));
    vertices->bounds = tess::bounds(*vertices->surface);
    vertices->uploaded = false;
  }
  measure();
}

void Mesh::clear() {
  parts_.clear();
  measure();
}

const drawing::SurfaceBuffers& Mesh::buffers(int i) const {
  auto& vertices = *parts_[i].vertices;
  if (!vertices.buffers) vertices.buffers = std::make_unique<drawing::SurfaceBuffers>();
  if (!vertices.uploaded || !vertices.buffers->alive()) vertices.buffers->load(*vertices.surface);
  vertices.uploaded = true;
  return *vertices.buffers;
}

void Mesh::measure() {
  bounds_ = Box();
  for (Part& part : parts_) {
    bounds_.low = glm::min(bounds_.low, part.vertices->bounds.low);
    bounds_.high = glm::max(bounds_.high, part.vertices->bounds.high);
  }
}

}  // namespace tess
