#pragma once

// What hits and fires leave on a vehicle for all to see: craters and scrapes that follow the
// armour, holes that one can look through, burnt paint. What they mean for the next round is
// known by the shell's `breaches`.

#include <array>
#include <deque>
#include <map>

#include "engine/render/drawable.hpp"
#include "vehicle/body/armor_shell.hpp"

namespace tess {

class ArmorWear : public Node {
 public:
  ArmorWear(VehicleBody& body, ArmorShell& armor);  // listens to it
  static void prepare(Node& scene);                 // so that no hit waits for its looks

  // Burns the coat around a place in the world. `wreck` above 0: all of it, that strongly.
  void scorch_shell(int host, const Vec3& at, double intensity, double wreck);

 private:
  struct Scar {
    PathLayer layer;
    ArmorMark mark;
    Handle<Node3D> anchor;
    Vec3 way{0.0};        // of the shot over the surface, in the anchor's space
    bool closed = false;  // a hole that the shell doesn't show any more
  };
  struct Batch {
    Handle<MeshNode> node;
    int scars = 0;
    MeshSurface surface;
    bool changed = false;
  };
  // The coat of a hull or turret that was hit.
  struct ShellFinish {
    MaterialRef paint;  // null: its shell can't show it
    std::vector<Vec4> apertures, normals;
    std::vector<Scar> holes;
    int next = 0, count = 0;
    std::vector<Vec4> spots;
  };

  void frame(double seconds) override;
  void record(const PathLayer& layer, const ArmorMark& mark);
  void draw_later(const Scar& scar);
  void build(const Scar& scar);
  Batch& batch_for(Node3D& anchor, bool penetrated);
  ShellFinish& finish_of(int host);
  void pierce(const Scar& scar, double opening);

  VehicleBody& body_;
  const ArmorShell& armor_;
  std::deque<Scar> pending_;
  std::map<std::pair<ObjectId, bool>, std::deque<Batch>> batches_;  // by anchor, and whether pierced
  std::map<int, ShellFinish> finishes_;                             // by host
  int small_impacts_ = 0;
};

}  // namespace tess
