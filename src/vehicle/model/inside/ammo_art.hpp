#pragma once

// Rounds as they lie in racks and loaders, and what holds them.

#include <map>
#include <optional>

#include "engine/render/drawable.hpp"
#include "vehicle/weapons/ammo.hpp"

namespace tess::AmmoArt {

void clip(Node& parent, const Vec3& round);  // straps a single round of that size to its wall
void rack(Node& parent, const Dict& part);

// Shared meshes of unit size. Of a carousel's pieces, no kind means the charge.
MeshRef round_mesh(RoundKind kind);
MeshRef carousel_piece_mesh(std::optional<RoundKind> projectile);

// The rounds of one module as a batch of instances for each kind. The batches stay
// while rounds come and go.
class RoundBatches {
 public:
  RoundBatches(Node& parent, bool carousel) : parent_(&parent), carousel_(carousel) {}
  void show(double mm, const Magazine& rounds);

 private:
  using Piece = std::optional<RoundKind>;
  void add(const Piece& piece, const Transform& pose);

  Handle<Node> parent_;
  bool carousel_;
  std::map<Piece, Handle<BatchNode>> batches_;
};

}  // namespace tess::AmmoArt
