#include "engine/render/model.hpp"

#include <map>

#include "engine/core/files.hpp"
#include "engine/core/log.hpp"
#include "engine/render/drawable.hpp"

namespace tess {

namespace {

MeshRef first_mesh_in(const Model::Part& part) {
  if (part.mesh) return part.mesh;
  for (auto& child : part.parts)
    if (auto mesh = first_mesh_in(child)) return mesh;
  return nullptr;
}

std::unique_ptr<Node3D> node_of(const Model::Part& part) {
  auto node = part.mesh ? std::make_unique<MeshNode>(part.mesh) : std::make_unique<Node3D>();
  node->set_name(part.name);
  node->set_pose(part.pose);
  for (auto& child : part.parts) node->add(node_of(child));
  return node;
}

}  // namespace

const Model::Part* Model::Part::child(std::string_view part_name) const {
  for (auto& part : parts)
    if (part.name == part_name) return &part;
  return nullptr;
}

ModelRef Model::load(const std::string& path) {
  static std::map<std::string, ModelRef, std::less<>> known;
  auto [found, is_new] = known.try_emplace(path);
  if (!is_new) return found->second;
  auto file = Files::read(path.starts_with('/') ? path : Files::data(path));
  if (file) found->second = read(file.content, path);
  if (!found->second) Log::error("cannot read the model " + path);
  return found->second;
}

MeshRef Model::first_mesh() const {
  return first_mesh_in(root_);
}

std::unique_ptr<Node3D> Model::make_nodes() const {
  return node_of(root_);
}

}  // namespace tess
