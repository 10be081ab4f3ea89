#pragma once

// One gun as it stands on a vehicle: what is seen of it, what of it moves, and its mantlet,
// which stops rounds and touches things.

#include <vector>

#include "vehicle/model/common/model_parts.hpp"
#include "vehicle/model/guns/gun_art.hpp"

namespace tess {

class WeaponStation {
 public:
  WeaponStation(const ModelParts& parts, const GunFrame& frame);

  int id() const { return frame_->id; }
  const GunFrame& frame() const { return *frame_; }

  // Markers. Rounds leave along a muzzle's −z.
  Handle<Node3D> muzzle, breech, slide;
  Vec3 breech_size{0.0};    // of main guns
  std::vector<Lane> lanes;  // of automatic guns, the left one first
  Handle<MeshNode> mantlet, collar, mg_mount;

  // `stroke`: m that the barrel has come back. `opened`: 0 closed … 1 open.
  void animate(double stroke, double opened);
  void animate_lane(int lane, double stroke, double cycle);  // `cycle`: 0 … 1 of the bolt's way
  void show_feed(int lane, int rounds);

  // All of it that moves by itself, each with what hangs on it; then single pieces that do, or vanish.
  std::vector<Node3D*> frames() const;
  std::vector<MeshNode*> loose_pieces() const;

  // In the workshop, while somebody pulls at a main gun: its shield, collar and barrel as the
  // draft has them. The rest waits for a new model.
  void refit(const DesignContext& draft, const Metals& metals);

  void move_contacts();                    // after anything below it has turned
  std::vector<Collider*> take_contacts();  // they are somebody else's from now on

 private:
  void add_shield(const ModelParts& parts, const Dict& gun);
  void add_ball_frame(const Dict& gun, const Metals& metals);
  void add_main_gun(const ModelParts& parts, const Dict& gun);
  MeshNode& add_armor(const ModelParts& parts, Node3D& parent, std::string_view name,
                      const Mantlet::Shape& shape, const MaterialRef& paint, double mm, int material,
                      const std::string& label);
  void add_contacts(RigidBody& solid, std::span<const std::vector<Mantlet::Ring>> sections,
                    std::vector<Collider*>& contacts);

  VehicleBody* body_;
  const GunFrame* frame_;
  Shared<Mantlet::Fit> fit_;
  Handle<Node3D> rods_, action_;
  std::vector<Handle<MeshNode>> bolts_;  // of the mantlet, one on each of BOLTED_RIMS
  Vec3 breech_center_{0.0};
  int breech_style_ = 0;
  std::vector<Collider*> shield_contacts_, collar_contacts_;
  Transform shield_pose_, collar_pose_;  // last given to them
};

}  // namespace tess
