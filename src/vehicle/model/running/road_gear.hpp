#pragma once

// How the running gear of a wheeled vehicle looks: tyres, hubs, and the arms and springs
// that hold them.

#include <array>
#include <vector>

#include "engine/render/drawable.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

class RoadGear : public Node3D {
 public:
  explicit RoadGear(const Dict& design);

  // One wheel; in the order of the axles, the left one first.
  struct Station {
    Dict axle, wheel;
    int side = 0;  // 0 left
    RoadLayout::SuspensionType suspension{};
    bool steers = false;
    double inboard = 0;       // m from the wheel's middle to its knuckle
    Node3D* pivot = nullptr;  // steers, at the wheel's centre
    Node3D* tire = nullptr;   // where it can be hit
    std::array<Node3D*, 2> spinning{};
    Vec3 mount{0.0};  // the hinge on the hull
    std::vector<Drawable*> links;
    MeshNode* rim = nullptr;
    std::vector<MeshNode*> rubber;
    Node3D *spring = nullptr, *joint = nullptr;  // where those can be hit
    double dirt = -1, water = -1, casing = 1;    // as shown
  };
  std::vector<Station> stations;

  // `casing`: 1 … 0.75, how round the tyre is. `hub`: its health; a bad one wobbles.
  void pose_wheel(Station& station, const Vec3& center, double steer, double spin, double casing, double hub);
  void pose_axles();  // once all wheels stand
  void wear(Station& station, double dirt, double water);

 private:
  struct Pair {
    Drawable *beam = nullptr, *rack = nullptr;
    Vec3 rack_middle{0.0}, rack_reach{0.0};
    std::array<Node3D*, 2> pivots{};
  };
  void add_side(Node3D& parent, Pair& pair, const Dict& axle, int side);
  std::vector<Pair> pairs_;
};

}  // namespace tess
