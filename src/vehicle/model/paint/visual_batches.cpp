/*
 * Turns the many mesh nodes below a root into few draws. The Builder walks the tree and collects
 * the nodes that qualify, makes instance sets of meshes that repeat, then merges the remaining
 * surfaces by paint and look. Its Recipe holds the batches and, as paths of child indices, the
 * nodes they replace. install() applies it to a tree by hiding those nodes and adding the batches,
 * while display() leaves the tree alone and builds a separate scene. add_reduced() gives merged
 * meshes their coarser forms, on a worker if there is an owner.
 */
#include "vehicle/model/paint/visual_batches.hpp"

#include <algorithm>
#include <array>
#include <map>

#include "engine/system/workers.hpp"

namespace tess::VisualBatches {

// Moves the paint's colour into the vertices, in linear light, so that a white material with
// linear vertex colours can stand for it. Colours the paint would ignore are dropped first, and
// vertices without one count as white.
MeshSurface colored(const MeshSurface& surface, const Material& paint) {
  MeshSurface colored = surface;
  if (!paint.vertex_colors) colored.colors.clear();
  if (!paint.vertex_colors_linear)
    for (Color& color : colored.colors) color = linear_light(color);
  colored.colors.resize(surface.positions.size(), {1, 1, 1});
  const Color base = linear_light(paint.albedo);
  for (Color& color : colored.colors) color = color * base;
  return colored;
}

namespace {

// A little above 0.23, so that rounding does not push out a part of just that size.
constexpr double FINE_SIZE = 0.230001;  // m

using Paints = std::vector<MaterialRef>;                     // of a mesh's surfaces
using Look = std::tuple<std::uint32_t, Casting, int, bool>;  // layers, shadow, baked light, fine

struct Source {
  const MeshNode* node;
  Transform pose;  // in the root's space
  Recipe::Path path;
  Paints paints;
  Look look;
  bool replaced = false;
};

bool eligible(const MeshNode& node) {
  if (!node.mesh || node.mesh->size() == 0) return false;
  for (int i = 0; i < node.mesh->size(); ++i)
    if (!node.mesh->surface(i).blends.empty()) return false;  // it may change its form
  // These are settings of the single node. A batch carries none of them, so such a node goes on
  // drawing itself.
  return !node.overlay && node.transparency == 0 && node.range.begin == 0 && node.range.end == 0;
}

bool opaque(const MaterialRef& material) {
  return !material || (material->standard() && !material->transparent());
}

// Pictures that lie in the node's own space would slip when its vertices move to another. Of
// the plain finishes nobody sees it.
bool tied_to_node(const MaterialRef& material) {
  if (!material) return false;
  if (material->faces_camera) return true;
  if (material->mapping != Material::Mapping::OBJECT) return false;
  return std::ranges::any_of(
      std::array{material->albedo_texture, material->normal_map, material->emission_texture},
      [](const TextureRef& picture) { return picture && !picture->path().starts_with("assets/finish/"); });
}

// ---- Paints that differ in little but colour

bool plain(const Material& paint) {
  // white_like() tells paints apart by metal, roughness, faces and picture, and colour goes into
  // the vertices. Any other property in which two paints may differ has to be refused here, or one
  // would be drawn like the other.
  return paint.standard() && paint.mixing == Material::Mixing::OPAQUE && !paint.normal_map &&
         !paint.unshaded && !paint.emission_texture && paint.emission == Color{0, 0, 0} &&
         paint.priority == 0 && paint.fog && paint.depth_test && paint.depth_write &&
         paint.fade_from == paint.fade_to;
}

// A white one for all that are like it.
MaterialRef white_like(const Material& paint, bool both_faces) {
  constexpr double STEPS = 2.5, GLOSSY = 0.35;  // of metal; roughness: nobody sees less
  const int metal = int(std::lround(paint.metallic * STEPS));
  // Two grades remain: roughness 0.36 and 0.9 both become 0.7, and 0.35 becomes 0.2.
  const bool rough = paint.roughness > GLOSSY;
  const bool pictured = paint.albedo_texture != nullptr;
  // Mapping and scale mean nothing without a picture; left in the key, they would split paints
  // that look the same.
  const Material::Mapping mapping = pictured ? paint.mapping : Material::Mapping::UV;
  const Vec3 scale = pictured ? paint.uv_scale : Vec3(1.0);
  using Look = std::tuple<int, bool, bool, TextureRef, Material::Mapping, double, double, double>;
  static std::map<Look, MaterialRef> known;
  // A reference into the map, so filling `white` below also stores it for later calls.
  MaterialRef& white =
      known[{metal, rough, both_faces, paint.albedo_texture, mapping, scale.x, scale.y, scale.z}];
  if (white) return white;
  white = paint.copy();
  white->name = "Shades";
  white->both_faces = both_faces;
  white->albedo = {1, 1, 1};
  white->vertex_colors = white->vertex_colors_linear = true;
  white->metallic = metal / STEPS;
  white->roughness = rough ? 0.7 : 0.2;
  return white;
}

// Visits all that is seen below `node`, depth first. The walk leaves out what `visit` refuses.
template <class Visit>
void walk(const Node3D& node, const Transform& pose, Recipe::Path& path, const Visit& visit) {
  // Refusing a node drops its whole branch. The callers start with an empty pose, so poses are in
  // the root's space and leave out the root's own.
  if (!node.visible() || !visit(node, pose, path)) return;
  // The index counts all children, also those passed over, because install() follows the path
  // through children(). The path is one vector that changes along the walk, so a visitor must copy
  // what it keeps.
  for (std::size_t i = 0; i < node.children().size(); ++i) {
    const auto* child = dynamic_cast<const Node3D*>(node.children()[i]);
    if (!child || !child->follows_parent()) continue;
    path.push_back(int(i));
    walk(*child, pose * child->pose(), path, visit);
    path.pop_back();
  }
}

class Builder {
 public:
  explicit Builder(const Options& options) : options_(options) {}

  Recipe build(const Node3D& root, const std::set<const Node*>& excluded) {
    Recipe::Path path;
    walk(root, {}, path, [&](const Node3D& node, const Transform& pose, const Recipe::Path& at) {
      if (excluded.contains(&node)) return false;
      const auto* mesh = dynamic_cast<const MeshNode*>(&node);
      // The root, whose path is empty, is not batched itself. Where a node does not qualify, the
      // walk still goes on to its children.
      if (mesh && !at.empty() && eligible(*mesh)) add(*mesh, pose, at);
      return true;
    });
    // Instances come first, as merge() passes over the sources they have marked as replaced.
    make_instances();
    merge();
    for (const Source& source : sources_)
      if (source.replaced) recipe_.replaced.push_back(source.path);
    return std::move(recipe_);
  }

 private:
  void add(const MeshNode& node, const Transform& pose, const Recipe::Path& path) {
    Paints paints;
    for (int i = 0; i < node.mesh->size(); ++i) paints.push_back(node.active_material(i));
    bool fine = false;
    if (options_.separate_details) {
      // Measured along the root's axes: a flat square of 0.2 m turned by 45 degrees spans 0.28 m
      // and is not fine.
      const Vec3 size = transformed(node.mesh->bounds(), pose).size();
      fine = std::max({size.x, size.y, size.z}) <= FINE_SIZE;
    }
    // Small parts whose shadows nobody would miss cost less with them than in a batch of their own.
    const Casting shadow = few_calls() && node.shadow == Casting::OFF ? Casting::ON : node.shadow;
    sources_.push_back({&node, pose, path, std::move(paints), {node.layers, shadow, node.baked_light, fine}});
  }

  static Batch batch_of(const Look& look) {
    const auto& [layers, shadow, baked_light, fine] = look;
    return {.layers = layers, .shadow = shadow, .baked_light = baked_light, .fine = fine};
  }

  // ---- The same mesh more than once

  static bool can_repeat(const Source& source) {
    const MeshNode& node = *source.node;
    for (int i = 0; i < node.mesh->size(); ++i) {
      if (!opaque(source.paints[i])) return false;
      // A batch of instances has one paint for the whole mesh, or none and then the mesh's own.
      // Paints set on the node for single surfaces would be lost.
      if (!node.material && source.paints[i] != node.mesh->material(i)) return false;
    }
    return true;
  }

  // A `keeps_paint` in the options switches on the thriftier way: similar paints become white
  // ones, vertex channels no longer separate groups, and small repeated meshes are merged.
  bool few_calls() const { return bool(options_.keeps_paint); }

  static bool is_small(const std::vector<Source*>& group) {
    constexpr std::size_t MANY = 6000;  // corners, all together
    std::size_t corners = 0;
    for (int i = 0; i < group[0]->node->mesh->size(); ++i)
      corners += group[0]->node->mesh->surface(i).corner_count();
    // Four copies of 1200 corners make 4800 and are left to merge(); a fifth makes 6000, and they
    // become instances.
    return corners * group.size() < MANY;
  }

  void make_instances() {
    std::map<std::tuple<const Mesh*, Paints, Look>, std::size_t> known;
    // The map holds places in this list, so batches follow the order of the walk and not that of
    // the pointers in the keys.
    std::vector<std::vector<Source*>> groups;  // as they were met first
    for (Source& source : sources_) {
      if (glm::determinant(source.pose.basis) <= 0) continue;  // mirrored, or squashed
      const auto [group, is_new] =
          known.try_emplace({source.node->mesh.get(), source.paints, source.look}, groups.size());
      if (is_new) groups.emplace_back();
      groups[group->second].push_back(&source);
    }
    for (const std::vector<Source*>& group : groups) {
      if (group.size() < 2 || !can_repeat(*group[0]) || (few_calls() && is_small(group))) continue;
      Batch& batch = recipe_.batches.emplace_back(batch_of(group[0]->look));
      batch.instances = InstanceSet::make(group[0]->node->mesh);
      batch.instances->resize(int(group.size()));
      // Nodes of a group have the same active paints, so the first one's override, or the lack of
      // it, does for the rest.
      batch.paint = group[0]->node->material;
      for (std::size_t i = 0; i < group.size(); ++i) {
        batch.instances->set_pose(int(i), group[i]->pose);
        group[i]->replaced = true;
      }
    }
  }

  // ---- All others

  static bool can_merge(const Source& source) {
    if (about_zero(glm::determinant(source.pose.basis))) return false;
    for (int i = 0; i < source.node->mesh->size(); ++i) {
      const MeshSurface& surface = source.node->mesh->surface(i);
      if (surface.kind != MeshSurface::Kind::TRIANGLES) return false;
      if (!opaque(source.paints[i]) || tied_to_node(source.paints[i])) return false;
    }
    return true;
  }

  // Surfaces with other channels would have to invent them.
  static int channels(const MeshSurface& surface) {
    // One bit for each channel: normals and uv alone give 1 + 8 = 9.
    return (surface.normals.empty() ? 0 : 1) | (surface.tangents.empty() ? 0 : 2) |
           (surface.colors.empty() ? 0 : 4) | (surface.uv.empty() ? 0 : 8) | (surface.uv2.empty() ? 0 : 16);
  }

  MaterialRef paint_for(const MaterialRef& paint) const {
    const bool alike = few_calls() && paint && plain(*paint) && !options_.keeps_paint(paint);
    return alike ? white_like(*paint, paint->both_faces) : paint;
  }

  void merge() {
    struct Part {
      Source* source;
      int surface;
    };
    struct Group {
      MaterialRef material;
      Look look;
      std::vector<Part> parts;
    };
    std::map<std::tuple<MaterialRef, Look, int>, std::size_t> known;
    std::vector<Group> groups;
    for (Source& source : sources_) {
      if (source.replaced || !can_merge(source)) continue;
      for (int i = 0; i < source.node->mesh->size(); ++i) {
        const MaterialRef paint = paint_for(source.paints[i]);
        const int kind = few_calls() ? 0 : channels(source.node->mesh->surface(i));
        const auto [group, is_new] = known.try_emplace({paint, source.look, kind}, groups.size());
        if (is_new) groups.push_back({paint, source.look, {}});
        groups[group->second].parts.push_back({&source, i});
      }
    }
    // A surface that meets no other gains nothing, and its node would be drawn anyway.
    std::set<const Source*> alone;
    for (const Group& group : groups)
      if (group.parts.size() == 1) alone.insert(group.parts[0].source);
    // A node with one shared paint and one of its own is otherwise left out. Here it is merged
    // whole, and its lone surface goes along as a group of one.
    if (few_calls())  // unless the node's other surfaces do meet some
      for (const Group& group : groups)
        if (group.parts.size() > 1)
          for (const Part& part : group.parts) alone.erase(part.source);

    // One mesh for each look; the groups become its surfaces, each with its own material.
    std::map<Look, MeshRef> merged;
    for (const Group& group : groups) {
      MeshSurface all;
      for (const Part& part : group.parts) {
        if (alone.contains(part.source)) continue;
        const MeshSurface& surface = part.source->node->mesh->surface(part.surface);
        const MaterialRef& own = part.source->paints[part.surface];
        // The two differ just where paint_for() has put a white one, which it does for no null
        // paint, so `*own` can be read.
        add_surface(all, own == group.material ? surface : colored(surface, *own), part.source->pose);
        part.source->replaced = true;
      }
      if (all.positions.empty()) continue;
      MeshRef& mesh = merged[group.look];
      if (!mesh) {
        mesh = Mesh::make();
        recipe_.batches.push_back(batch_of(group.look));
        recipe_.batches.back().mesh = mesh;
      }
      mesh->add(std::move(all), group.material);
    }
  }

  const Options& options_;
  std::vector<Source> sources_;
  Recipe recipe_;
};

std::unique_ptr<Drawable> make_node(const Batch& batch) {
  std::unique_ptr<Drawable> node;
  if (batch.instances)
    node = std::make_unique<BatchNode>(batch.instances, batch.paint);
  else
    node = std::make_unique<MeshNode>(batch.mesh, batch.paint);
  node->set_name(batch.fine ? "Vehicle detail batch" : "Vehicle surface batch");
  node->layers = batch.layers;
  node->shadow = batch.shadow;
  node->baked_light = batch.baked_light;
  return node;
}

}  // namespace

MaterialRef common(const MaterialRef& paint) {
  // A missing paint is judged as the plain material. Null comes back where no white one can stand
  // in.
  const Material& own = paint ? *paint : *Material::plain();
  return plain(own) && !tied_to_node(paint) ? white_like(own, false) : nullptr;
}

Recipe build(const Node3D& root, const std::set<const Node*>& excluded, const Options& options) {
  return Builder(options).build(root, excluded);
}

void add_reduced(const MeshRef& mesh, Object* owner) {
  for (int i = 0; i < mesh->size(); ++i) {
    // The worker reduces a copy. `take` puts it back under the same number, so the mesh's surfaces
    // must keep their order until then.
    const auto reduce = [before = mesh->snapshot(i)] {
      MeshSurface surface = *before;
      make_reduced(surface);
      return surface;
    };
    const auto take = [mesh, i](MeshSurface surface) {
      if (!surface.reduced.empty()) mesh->replace(i, std::move(surface));
    };
    owner ? Workers::start(owner, reduce, take) : take(reduce());
  }
}

void add_reduced(const Recipe& recipe, Object* owner) {
  for (const Batch& batch : recipe.batches)
    if (batch.mesh) add_reduced(batch.mesh, owner);
}

Installed install(Node3D& root, const Recipe& recipe) {
  Installed installed;
  // The children of `root` must stand in the same order as in the tree from which the recipe was
  // built, or the indices lead to other nodes.
  for (const Recipe::Path& path : recipe.replaced) {
    Node* node = &root;
    for (const int child : path) node = node->children()[child];
    installed.replaced.push_back(dynamic_cast<Node3D*>(node));
  }
  for (const Handle<Node3D>& node : installed.replaced) node->set_visible(false);
  for (const Batch& batch : recipe.batches) {
    Drawable& node = root.add(make_node(batch));
    installed.batches.push_back(node);
    if (batch.fine) installed.details.push_back(node);
  }
  return installed;
}

std::unique_ptr<Node3D> display(const Node3D& root, Object* owner) {
  const Recipe recipe = build(root);
  // Without an owner the coarser forms are made before this returns; with one they reach the same
  // shared meshes later.
  add_reduced(recipe, owner);
  const std::set<Recipe::Path> replaced(recipe.replaced.begin(), recipe.replaced.end());
  auto scene = std::make_unique<Node3D>("Display");
  for (const Batch& batch : recipe.batches) scene->add(make_node(batch));
  Recipe::Path path;
  walk(root, {}, path, [&](const Node3D& node, const Transform& pose, const Recipe::Path& at) {
    // Returning true for a replaced node keeps the walk going to its children, which may not be in
    // a batch.
    if (!dynamic_cast<const Drawable*>(&node) || replaced.contains(at)) return true;
    std::unique_ptr<Node> twin = node.copy();
    auto& shown = static_cast<Node3D&>(scene->add(std::move(twin)));
    // The twin hangs directly below the scene, so it needs the pose from the root and not the one
    // from its former parent.
    shown.set_pose(pose);
    return true;
  });
  return scene;
}

}  // namespace tess::VisualBatches
