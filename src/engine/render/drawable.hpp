#pragma once

// Nodes that show meshes: one, or many instances of one.
//
//   auto& hull = vehicle.add<MeshNode>("Hull armor", mesh);
//   hull.material = paint;           // over all surfaces; null shows their own again
//   hull.range = {.end = 70, .end_margin = 4};
//
// What a node draws is read when a picture is drawn, so everything may change at
// any time, also while it is hidden.

#include <optional>

#include "engine/render/lights.hpp"
#include "engine/render/mesh.hpp"
#include "engine/render/scene_view.hpp"
#include "engine/scene/node3d.hpp"

namespace tess {

class InstanceSet;

namespace drawing {
class ScenePainter;
struct DrawItem;
struct Reach;
}  // namespace drawing

// Distances from the camera at which a node is shown, m. It fades in and out by
// leaving out pixels (dithering), halfway at the distance itself; where two nodes meet with
// equal margins, one shows exactly the pixels that the other leaves out.
struct VisibleRange {
  double begin = 0, end = 0;  // end 0: no limit
  double begin_margin = 0, end_margin = 0;
  bool operator==(const VisibleRange&) const = default;

  // The share to draw: 0 nothing, 1 all, negative while it comes in.
  float shown(double distance) const;
};

// How a node is shown; may be copied as a whole.
struct Appearance {
  MaterialRef material;                        // instead of every surface's own
  std::vector<MaterialRef> surface_materials;  // instead of single ones; may be shorter, and hold nulls
  MaterialRef overlay;                         // drawn over all of it

  Casting shadow = Casting::ON;
  double transparency = 0;   // 1: invisible
  std::uint32_t layers = 1;  // seen by cameras that share one of them; the shadow falls for all
  int baked_light = 0;       // the caller's own mark; nothing is baked here
  VisibleRange range;
  std::optional<Box> cull_box;  // in its own space, instead of what is measured
  double cull_margin = 0;       // m, all round
  OwnInputs inputs;             // of its materials' effects; see set_input()
};

class Drawable : public Node3D, public Appearance {
 public:
  using Node3D::Node3D;

  void set_surface_material(int surface, MaterialRef material);  // null shows the mesh's own again
  const MaterialRef& active_material(int surface) const;         // what is shown now; may be null

  // For the effects of its materials; names that they do not know do nothing.
  void set_input(std::string_view name, EffectValue value);

  virtual Mesh* shown_mesh() const = 0;  // null when there is none
  Box bounds() const;                    // in its own space; empty without a mesh

  // `detail`: how far a simplified mesh may be off at 1 m, m.
  void draw(drawing::ScenePainter& painter, double detail, std::uint32_t seen_layers) const;

 protected:
  void kind_shown() override;
  void kind_leaving() override;
  std::unique_ptr<Node> kind_copy() const override;

 private:
  friend class Joined<Drawable>;
  virtual std::unique_ptr<Drawable> same() const = 0;  // its kind and what it shows, not its appearance
  virtual Box measured_bounds() const = 0;
  virtual Transform drawn_pose() const { return drawn_world(); }
  virtual double stretch() const { return 1; }                           // of the mesh, in its own space
  virtual Vec3 sorted_at(const Box& box) const { return box.center(); }  // among transparent things
  virtual void add_to(drawing::ScenePainter& painter, const drawing::DrawItem& item,
                      const drawing::Reach& reach) const;
  Box world_box(const Transform& pose) const;

  Joined<Drawable> joined_;
  mutable Transform boxed_pose_;  // what world_box_ was worked out for
  mutable Box boxed_, world_box_;
};

class MeshNode : public Drawable {
 public:
  MeshNode() = default;
  explicit MeshNode(MeshRef shown, MaterialRef paint = {});

  MeshRef mesh;

  // Mixes one of the mesh's other forms in, for this node alone; 0 takes it out.
  void set_blend(std::string_view name, double weight);

  Mesh* shown_mesh() const override { return weights_.empty() ? mesh.get() : reshaped(); }

 private:
  std::unique_ptr<Drawable> same() const override;
  Box measured_bounds() const override { return mesh ? shown_mesh()->bounds() : Box(); }
  Mesh* reshaped() const;

  std::vector<BlendWeight> weights_;
  mutable MeshRef reshaped_, reshaped_from_;  // null: out of date
};

class BatchNode : public Drawable {
 public:
  BatchNode() = default;
  explicit BatchNode(std::shared_ptr<InstanceSet> shown, MaterialRef paint = {});

  std::shared_ptr<InstanceSet> instances;

  Mesh* shown_mesh() const override;

 private:
  std::unique_ptr<Drawable> same() const override { return std::make_unique<BatchNode>(instances); }
  Box measured_bounds() const override;
  double stretch() const override;
  void add_to(drawing::ScenePainter& painter, const drawing::DrawItem& item,
              const drawing::Reach& reach) const override;
};

}  // namespace tess
