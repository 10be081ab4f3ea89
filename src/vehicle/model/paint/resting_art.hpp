#pragma once

// Draws with few calls what rests on a frame of a vehicle: skirts and hatches, sights, tools
// and all their hardware. Nobody has to tell it what happens to them. What moves, changes its
// paint or falls off is noticed, and drawn by itself from then on.

#include <set>
#include <vector>

#include "engine/render/drawable.hpp"
#include "vehicle/design/context.hpp"

namespace tess {

class RestingArt {
 public:
  // Takes all that hangs on `frame` but for those `apart`. The vehicle must be painted and lit. A
  // worker makes the meshes, once for all vehicles of the same design and paint: false, and
  // nothing has changed, as long as he is at it. `owner` keeps the design.
  bool gather(Node& owner, const DesignContext& context, Node3D& frame, const std::set<const Node*>& apart);

  void look();    // now and then
  void accept();  // everything has been painted over, also what is drawn together

  static constexpr const char* NAME = "Resting art";  // of the nodes that draw it

  // ---- What is made

  struct Span {  // where the vertices of a part lie
    int part = 0, surface = 0;
    std::uint32_t first = 0, last = 0;
  };
  struct Bundle {
    bool casts = true;  // a shadow
    MeshRef mesh;
    std::vector<Span> spans;
  };

 private:
  struct Piece {
    Handle<MeshNode> node;
    MeshRef mesh;
    MaterialRef material;
    std::vector<MaterialRef> surface_materials;
    bool rests = true;
  };
  struct Step {  // between the frame and a piece
    Handle<Node3D> node;
    const Node* parent = nullptr;
    Transform pose;
    std::vector<int> pieces;  // that hang on it
  };
  struct Gathered {
    Handle<MeshNode> drawn;
    std::vector<Span> spans;
    int first = 0;     // of its pieces
    bool own = false;  // its mesh is no longer shared
  };

  static bool rests(const Step& step);
  static bool rests(const Piece& piece);
  void release(Gathered& all) const;

  std::vector<Gathered> gathered_;
  std::vector<Piece> pieces_;  // in the order of their parts
  std::vector<Step> steps_;
};

}  // namespace tess
