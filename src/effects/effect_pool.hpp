#pragma once

// An object pool: lends mesh nodes, spent casings or streaks of light, from a stock that never grows
// beyond its capacity and is never freed.
//
//   auto& casings = scene.add<EffectPool>("Casing pool", 48);
//   if (auto* casing = casings.acquire(effects, mesh, brass)) fly(*casing);
//   casings.recycle(*casing);

#include "engine/render/drawable.hpp"

namespace tess {

class EffectPool : public Node {
 public:
  explicit EffectPool(int most = 48, int kept_back = 0) : capacity(most), reserve(kept_back) {}

  const int capacity;
  const int reserve;  // of these, only for requests that matter

  // Visible, under `parent`, in its place. Null when all are lent.
  MeshNode* acquire(Node& parent, const MeshRef& mesh, const MaterialRef& material, bool priority = false);
  void recycle(MeshNode& node);

 private:
  std::vector<Handle<MeshNode>> made_, idle_;
};

}  // namespace tess
