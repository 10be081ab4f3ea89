#pragma once

// One side of a running gear on tracks: wheels, arms and springs, and the belt that runs
// round them. Its nodes are the wheels that the suspension moves, whether they are seen or
// not. Everything lies in the hull's space; a point (z, y) is one seen from the side.

#include <optional>
#include <set>
#include <span>
#include <vector>

#include "engine/render/drawable.hpp"
#include "engine/render/instance_set.hpp"
#include "kernels/track.hpp"
#include "vehicle/model/common/seen.hpp"
#include "vehicle/running/running_layout.hpp"

namespace tess {

class Camera;

class RunningSide : public Node3D {
 public:
  // `battle`: equal wheels are drawn together.
  RunningSide(const Dict& design, int side, bool battle = false);

  // A wheel of plain forms, by one of the three classic styles; also for spares and stores.
  static Node3D& build_wheel(Node& parent, std::string_view name, const Vec3& center, double radius,
                             double width, double handed, bool teeth, int style = 0);

  // ---- What stands where

  struct FixedWheel {  // drive sprocket, idler, then the return rollers
    Handle<Node3D> pivot;
    double radius = 0;
    TrackWheels::Role role{};
    int slot = 0;
  };
  std::vector<Node3D*> wheels;  // road wheels, in the design's order; the suspension moves them
  std::vector<double> road_radii;
  std::vector<MeshNode*> arms;  // none without suspension
  std::vector<FixedWheel> fixed;
  Handle<MeshNode> drive_axle;
  double track_x = 0, track_width = 0, track_thickness = 0;  // m
  int track_style = 0;

  double track_x_at(double z) const;  // the belt's middle

  // ---- The belt

  bool has_belt() const { return !belt.points.empty(); }
  Kernels::BeltRoute belt;
  Vec3 link_size{0.0};  // width, thickness and pitch
  int link_count() const { return link_count_; }

  bool path_due(double seconds, Seen seen);  // the ground below should be felt again
  void delay_path(double seconds) { path_tick_ = seconds; }
  void refresh_route(std::span<const Vec2> ground);
  void set_break(const std::optional<Vec3>& point);  // where it was hit; none mends it
  const std::optional<Vec2>& rupture() const { return rupture_; }
  bool track_gap(const Vec3& point) const;

  // ---- Running

  // m/s of the belt, and of the ground for wheels that no belt turns.
  void animate(double speed, double seconds, double rolling = 0);
  void flush_visuals();  // what a phone has put off until the frame is drawn
  void set_wheel_damage(int wheel, bool wrecked);
  void set_distant_art(bool distant);
  void fit_arms();

  double dirt = 0, wetness = 0;  // 0 … 1

 private:
  struct Spring {
    MeshNode* mesh;
    Vec3 rest;
    int wheel, peer;
    bool coil;
  };
  struct WheelBatch {
    BatchNode* view;
    std::vector<MeshNode*> sources;
  };

  Node3D& add_wheel(std::string_view name, const Vec3& center, double radius, double width, bool teeth,
                    int style, const Dict& record);
  void add_suspension(const Dict& design, std::span<const Vec3> centers);
  void add_fixed(const Dict& design, double mount_x);
  void build_belt(const Dict& design);
  Kernels::BeltRoute route(std::span<const Vec2> ground) const;
  void find_break();

  void build_batches();
  void refresh_batches();
  void submit(double seconds);
  void render_links();
  void update_dirt();
  std::vector<MeshNode*> meshes_of(const Node3D& wheel) const;

  const int side_;
  const bool battle_;
  const double handed_;
  bool deferred_ = false, shows_dirt_ = true;
  bool centered_belt_ = false, lateral_tuned_ = false;
  TrackWheels::Arrangement arrangement_{};

  std::vector<double> rest_y_;
  std::vector<Vec3> arm_origins_, arm_positions_;
  std::vector<Spring> springs_;

  double nominal_length_ = 0, phase_ = 0;
  int link_count_ = 0;
  std::vector<Vec2> lateral_;  // z, x
  InstanceSetRef links_;
  std::vector<float> link_numbers_;
  std::optional<Vec2> rupture_, break_point_;
  std::set<int> wrecked_;

  double path_tick_ = 0, render_tick_ = 0, batch_delay_ = 0, pending_ = 0;
  bool redraw_ = false, distant_ = false;
  double dirt_drawn_ = -1, wetness_drawn_ = -1;
  std::vector<WheelBatch> batches_;
  std::set<const MeshNode*> batched_;
  MaterialRef soil_;
  Vec2 soil_sent_{-1};
};

}  // namespace tess
