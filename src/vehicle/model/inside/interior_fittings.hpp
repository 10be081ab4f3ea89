#pragma once

// The bulkheads and spall liners of one vehicle.

#include <map>

#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/model/common/cutaway_view.hpp"
#include "vehicle/model/common/model_parts.hpp"

namespace tess {

class InteriorFittings {
 public:
  struct Entry {
    InteriorLayout::Fitting fitting;
    Handle<Node3D> anchor;
    Handle<MeshNode> mesh;  // of a liner: once it can be seen
    Box bounds;             // in the anchor's space, with a little air
    bool failed = false;    // a liner that is in shreds
  };

  void build(const ModelParts& parts);

  // In the workshop, while somebody works on them: builds those of the design that have changed.
  void exchange(const ModelParts& parts, const Dict& design);

  std::map<int, Entry> entries;  // by id

  void set_liner_operational(int id, bool operational);
  void inspect(bool active, CutawayView view);
  void show();  // after a cabin was opened

 private:
  void add(const ModelParts& parts, const InteriorLayout::Fitting& fitting);
  void present(Entry& entry);

  bool simplified_ = false;
  bool inspected_ = false;
  CutawayView view_{};
};

}  // namespace tess
