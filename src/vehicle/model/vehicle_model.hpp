#pragma once

// How a vehicle looks: everything that is seen hangs on the frames of its VehicleBody and
// moves with them. The steps of building one are in files of their own, model_*.cpp.

#include <array>
#include <map>

#include "vehicle/body/armor_shell.hpp"
#include "vehicle/model/running_side.hpp"

namespace tess {

class VehicleModel : public Node {
 public:
  enum class Detail {
    WORKSHOP,  // everything can be opened and looked at
    BATTLE     // what nobody sees is plain, what stands still is drawn together
  };

  // Adds itself to the body. Armoured parts that are modelled (mantlets, hatches, devices …)
  // join the shell.
  static VehicleModel& dress(VehicleBody& body, ArmorShell& armor, Detail detail);

  VehicleModel(VehicleBody& body, ArmorShell& armor, Detail detail);

  const Detail detail;
  std::array<RunningSide*, 2> running_sides{};  // null on wheels

  // Speeds in m/s of the belts, and of the ground for wheels without one.
  void move_belts(const std::array<double, 2>& speed, double seconds,
                  const std::array<double, 2>& rolling = {});

  struct Paints {
    MaterialRef steel;  // the vehicle's coat
    MaterialRef edge;   // machined accents
    MaterialRef dark;   // tubes, recesses and seams
  };
  const Paints& paints() const { return paints_; }

 private:
  void build();
  void add_shell(int host);
  void add_ring(const TurretFrame& turret);
  void add_running_gear();

  VehicleBody& body_;
  ArmorShell& armor_;
  Paints paints_;
};

}  // namespace tess
