#pragma once

// A crew member in his seat: seen through open hatches and where a vehicle is cut away, and
// hit as he sits there.

#include "engine/render/drawable.hpp"
#include "vehicle/crew/crew_pose.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/inside/figure_art.hpp"

namespace tess {

class CrewFigure : public Node3D {
 public:
  enum class Kind {
    SHOWN,    // in the workshop: at rest, with the outline of the room he takes
    GHOST,    // recommended, not there yet
    WORKING,  // in battle
    HIDDEN    // in battle under closed armour: he can only slump
  };

  // `seat`: the module's record. `language` that the crew speaks: it tells the headgear.
  CrewFigure(const Dict& seat, std::string_view language, Kind kind);

  const Kind kind;

  void mount(const MeshRef& holder);  // what carries the seat, in this node's space
  void display(bool person, bool space);
  void flag_conflict();  // he and something else are in each other's way
  void leave();          // the seat stays
  bool left() const { return !person_->visible(); }

  // In battle, every step. `amount`: 0 at rest … 1.
  void work(CrewActivity work, double amount, double seconds);
  void rest();  // at once

  // Where a ray in this node's space first enters his body, and where it leaves that part of it.
  std::optional<std::pair<double, double>> struck(const Vec3& origin, const Vec3& heading, double near,
                                                  double far) const;

 private:
  void frame(double seconds) override;

  const FigureArt::Look look_;
  CrewPose pose_;
  Anatomy::Joints joints_;
  MeshNode *person_ = nullptr, *seat_ = nullptr, *space_ = nullptr;
  MeshRef moving_;  // his own, once he has moved
  bool blocked_ = false, moved_ = false;
};

}  // namespace tess
