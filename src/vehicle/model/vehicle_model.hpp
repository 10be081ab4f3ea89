#pragma once

// How a vehicle looks: everything that is seen hangs on the frames of its VehicleBody and
// moves with them. The steps of building one are in files of their own, model_*.cpp.

#include <array>
#include <deque>
#include <functional>
#include <map>
#include <set>

#include "engine/scene/task.hpp"
#include "vehicle/model/armor/add_on_armor.hpp"
#include "vehicle/model/armor/armor_wear.hpp"
#include "vehicle/model/armor_display.hpp"
#include "vehicle/model/cutaway.hpp"
#include "vehicle/model/guns/weapon_station.hpp"
#include "vehicle/model/inside/crew_figures.hpp"
#include "vehicle/model/inside/interior_fittings.hpp"
#include "vehicle/model/inside/module_art.hpp"
#include "vehicle/model/outfit/accessories.hpp"
#include "vehicle/model/outfit/roof_fittings.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/running/road_gear.hpp"
#include "vehicle/model/running/running_side.hpp"

namespace tess {

class VehicleModel : public Node {
 public:
  enum class Detail {
    WORKSHOP,  // everything can be opened and looked at
    BATTLE     // what nobody sees is plain, what stands still is drawn together
  };

  // Adds itself to the body. Armoured parts that are modelled (mantlets, hatches, devices …)
  // join the shell. `solid` takes their contacts; without one it is a model for the workshop.
  // Rounds lie as `magazines` say, by module; where they say nothing, as designed.
  static VehicleModel& dress(VehicleBody& body, ArmorShell& armor, RigidBody* solid,
                             const std::map<int, Magazine>& magazines = {});
  // The same over several frames, a few milliseconds of each. The model may go at any time, but is
  // good for nothing before the end. Its light is not asked for, see ShellLight::bake().
  static VehicleModel& begin(VehicleBody& body, ArmorShell& armor, RigidBody* solid);
  Task build_slowly();

  VehicleModel(VehicleBody& body, ArmorShell& armor, RigidBody* solid);

  const Detail detail;

  // ---- Turning and firing; see VehicleBody for the angles

  void set_turret_angle(int id, double radians);
  void swivel_gun(int id, double radians);
  void elevate_gun(int id, double degrees);
  // Their solids turn with them. Those of a copy may wait until it catches up: nothing hits it.
  bool solids_wait = false;
  void catch_up();
  WeaponStation* weapon(int gun);     // null when there is none
  std::deque<WeaponStation> weapons;  // coaxial ones last

  // ---- What battle does to it

  RigidBody& detach_turret(int id, double mass);  // thrown off; the body that it is now
  // Blows the armoured lid off the device that is nearest to a place in the world, and answers its
  // number; −1: none has one.
  int burst_cover(const Vec3& at);
  // Fire blackens it around a place in the world, 0 … 1. `host`: where it burns, −1: everywhere.
  // `wreck` above 0: it has burnt out, that hot.
  void scorch(const Vec3& at, double strength, int host = -1, double wreck = 0);

  // ---- What it carries
  RoofFittings roof;
  AddOnArmor add_on;
  Accessories accessories;
  ModuleArt modules;
  InteriorFittings interior;
  CrewFigures crew;

  // In the workshop, after an edit: only what has changed is built anew. False, and nothing is
  // changed, when that takes a new model.
  bool exchange_panels(const Array& armor);             // of add-on armour, only panels may differ
  bool exchange_accessories(const Array& accessories);  // only sights and decorations may
  void exchange_fittings(const Dict& design);           // bulkheads and liners

  // ---- Running
  std::array<RunningSide*, 2> running_sides{};  // null on tyres …
  RoadGear* road_gear = nullptr;                // … which this has

  // Speeds in m/s of the belts, and of the ground for wheels without one.
  void move_belts(const std::array<double, 2>& speed, double seconds,
                  const std::array<double, 2>& rolling = {});

  void show_running_gear(bool shown);

  std::vector<Vec3> headlamps;  // their glasses, in the hull's space; they look ahead

  // ---- Looking at it in the workshop, and into it everywhere
  Cutaway cutaway{*this};
  ArmorDisplay armor_display{*this};
  void show_trim(bool shown);  // what lies on the structure's armour and isn't any
  void close_cabins();         // hides every inside that nobody can look into

  // ---- Paint. `configured` is a design's choice of liveries, see LiveryCatalog.
  void set_livery(const Dict& configured);
  void clear_livery_targets();  // before parts are exchanged: all paint as it was built

  const Metals& metals() const { return metals_; }
  VehicleBody& body() const { return body_; }

 private:
  void plan(const std::map<int, Magazine>& magazines);
  void add_shell(int host);
  void add_ring(const TurretFrame& turret);
  void add_deck();
  void add_running_gear();
  void find_paint();

  void move_turret_solids(int id);
  void move_gun_solids(int id);
  void scorch_plates(const Vec3& at, bool blast, double wreck);

  ArmorWear* wear_ = nullptr;  // in battle
  bool decorations_scorched_ = false;
  std::set<int> late_turrets_, late_guns_;  // their solids have to catch up

  VehicleBody& body_;
  ArmorShell& armor_;
  RigidBody* solid_;
  Metals metals_;                      // the vehicle's coat, machined accents, and what is dark
  std::map<int, MaterialRef> paints_;  // of the hull and the turrets
  // Of its building, each on those before it. One that answers true has more to do.
  std::vector<std::function<bool()>> steps_;
  std::optional<LiveryArt::Coat> coat_;
  Dict livery_;
  std::vector<Handle<MeshNode>> trim_;  // seams, engine deck, mudguards, lamps, rails
};

}  // namespace tess
