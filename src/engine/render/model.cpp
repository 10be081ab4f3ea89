/*
 * Turns a loaded tree of parts into scene nodes and keeps each model read by load for the whole
 * run. The first caller for a path reads the file while later ones wait on the same future; nodes
 * made from one model share its meshes.
 */
#include "engine/render/model.hpp"

#include <future>
#include <map>
#include <mutex>

#include "engine/core/files.hpp"
#include "engine/core/log.hpp"
#include "engine/render/drawable.hpp"

namespace tess {

namespace {

MeshRef first_mesh_in(const Model::Part& part) {
  if (part.mesh) return part.mesh;
  for (const Model::Part& child : part.parts)
    if (MeshRef mesh = first_mesh_in(child)) return mesh;
  return nullptr;
}

std::unique_ptr<Node3D> node_of(const Model::Part& part) {
  std::unique_ptr<Node3D> node =
      part.mesh ? std::make_unique<MeshNode>(part.mesh) : std::make_unique<Node3D>();
  node->set_name(part.name);
  node->set_pose(part.pose);
  for (const Model::Part& child : part.parts) node->add(node_of(child));
  return node;
}

}  // namespace

const Model::Part* Model::Part::child(std::string_view part_name) const {
  for (const Part& part : parts)
    if (part.name == part_name) return &part;
  return nullptr;
}

ModelRef Model::load(const std::string& path) {
  static std::mutex guard;
  static std::map<std::string, std::shared_future<ModelRef>, std::less<>> known;
  std::promise<ModelRef> mine;
  std::unique_lock lock(guard);
  auto [found, is_new] = known.try_emplace(path);
  // The entry is made under the lock but filled after it, so a slow file holds up only those who
  // ask for the same path.
  if (is_new) found->second = mine.get_future().share();
  const std::shared_future<ModelRef> model = found->second;
  lock.unlock();
  if (!is_new) return model.get();  // waits while another thread reads it

  Loaded<Bytes> file = Files::read(path.starts_with('/') ? path : Files::data(path));
  // A failure is kept as null as well: the file is not tried again, and only the thread that read
  // it writes to the log.
  mine.set_value(file ? read(file.content, path) : nullptr);
  if (!model.get()) Log::error("cannot read the model " + path);
  return model.get();
}

MeshRef Model::first_mesh() const {
  return first_mesh_in(root_);
}

std::unique_ptr<Node3D> Model::make_nodes() const {
  return node_of(root_);
}

}  // namespace tess
