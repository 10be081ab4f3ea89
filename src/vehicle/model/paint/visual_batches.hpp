#pragma once

// Draws what stands still in a tree of nodes with few calls: a mesh that occurs more than
// once becomes one batch of instances, all others are merged by their materials.
//
//   const VisualBatches::Recipe recipe = VisualBatches::build(turret);
//   VisualBatches::install(turret, recipe);           // the sources stay, hidden
//   VisualBatches::install(twin_of_turret, recipe);   // shares all meshes, reads none

#include <functional>
#include <set>
#include <vector>

#include "engine/render/drawable.hpp"
#include "engine/render/instance_set.hpp"

namespace tess::VisualBatches {

struct Batch {
  InstanceSetRef instances;  // or else
  MeshRef mesh;
  MaterialRef paint;  // over all surfaces, as on the sources
  std::uint32_t layers = 1;
  Casting shadow = Casting::ON;
  int baked_light = 0;
  bool fine = false;  // made of small parts only
};

struct Recipe {
  using Path = std::vector<int>;  // which child, from the root down
  std::vector<Path> replaced;     // each once
  std::vector<Batch> batches;
};

struct Options {
  bool separate_details =
      false;  // parts of up to 23 cm have batches of their own, so that they can be hidden
  // For things of many small parts, where a call costs more than vertices do: those are merged even
  // when they repeat, and paints that differ in little but colour become one, with the colours in
  // the vertices. Answers true for a paint that somebody looks for, and that stays itself.
  std::function<bool(const MaterialRef&)> keeps_paint = {};
};

// Changes nothing. `excluded` nodes stay out with all below them.
Recipe build(const Node3D& root, const std::set<const Node*>& excluded = {}, const Options& options = {});

// Gives what was merged its coarser forms for afar, which takes longer than a frame has: with an
// owner, workers do it while he stands.
void add_reduced(const Recipe& recipe, Object* owner = nullptr);
void add_reduced(const MeshRef& mesh, Object* owner = nullptr);

// A white paint for all surfaces that differ in little but colour and sides, once each has its own
// colour in its vertices; null when it has to stay itself.
MaterialRef common(const MaterialRef& paint);
MeshSurface colored(const MeshSurface& surface, const Material& paint);

struct Installed {
  std::vector<Handle<Drawable>> batches, details;  // details are among the batches
  std::vector<Handle<Node3D>> replaced;            // hidden; the caller may free them
};
// `root` is the tree that the recipe was made for, or one built in the same way.
Installed install(Node3D& root, const Recipe& recipe);

// All that is seen of a tree, flat under one node, to be copied and shown again and again. For the
// owner see add_reduced().
std::unique_ptr<Node3D> display(const Node3D& root, Object* owner = nullptr);

}  // namespace tess::VisualBatches
