#pragma once

// One mesh many times (instancing): what the nodes that draw it share.
//
//   auto grass = InstanceSet::make(tuft);
//   grass->resize(800);
//   grass->set_pose(17, at({3, 0, -2}));

#include <memory>
#include <span>
#include <vector>

#include "engine/render/instance.hpp"
#include "engine/render/mesh.hpp"
#include "engine/scene/marks.hpp"

namespace tess {

class InstanceSet;
using InstanceSetRef = std::shared_ptr<InstanceSet>;

class InstanceSet {
 public:
  static InstanceSetRef make(MeshRef mesh = {});

  MeshRef mesh;  // may be exchanged at any time
  Marks marks;

  int size() const { return int(instances_.size()); }
  void resize(int count);     // new ones stand at the origin; memory stays for as many as there were
  int drawn() const;          // the first so many
  void set_drawn(int count);  // −1: all

  Transform pose(int i) const;  // any scale
  void set_pose(int i, const Transform& pose);
  Color color(int i) const;  // times the material's
  void set_color(int i, const Color& color);
  Vec4 custom(int i) const;  // four numbers for an effect
  void set_custom(int i, const Vec4& numbers);

  // All at once, as the shaders read them: each pose by rows, 3 × 4 numbers, then
  // four of the colour when `with_colors`. The size follows.
  void load(std::span<const float> numbers, bool with_colors);
  std::vector<float> numbers(bool with_colors) const;

  // What encloses all that is drawn.
  const Box& bounds() const;
  double stretch() const;  // of the instance that is largest, against the mesh

  // The instances on the graphics card: first those that stand as the mesh does, then the mirrored.
  struct Runs {
    InstanceRun upright, mirrored;
  };
  Runs runs() const;

 private:
  void changed() {
    sent_ = measured_ = false;
    stretch_ = 0;
  }
  void send() const;

  std::vector<Instance> instances_;
  int drawn_ = -1;
  mutable Box bounds_, mesh_bounds_;
  mutable bool measured_ = false, sent_ = false;
  mutable double stretch_ = 0;  // 0: not known
  mutable int upright_ = 0;
  struct Card {  // a copy has its own
    Card() = default;
    Card(const Card&) {}
    Card& operator=(const Card&) { return *this; }
    GpuName buffer{GpuName::Kind::BUFFER};
  };
  mutable Card card_;
};

}  // namespace tess
