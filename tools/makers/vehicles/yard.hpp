#pragma once

// A vehicle being built with the operations that the garage offers its players.
//
//   Yard yard("铁砧", Yard::HEAVY, {{"length", 6.4}});
//   const int turret = yard.turret(6, {{"width", 2.3}});
//   const int gun = yard.gun(turret, GunFamily::RIFLED, {{"size", 122.0}});
//   yard.module(AMMO, {.gun = gun, .fields = {{"capacity", 24.0}}});
//
// An operation that is refused ends the program and says so.

#include <optional>
#include <string>
#include <string_view>

#include "vehicle/design/module_kind.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/running/power.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/structure/structure_operations.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess {

// A tracked running gear, the same on both sides.
struct Gear {
  int wheels = 6;                               // a side
  double radius = 0.4;                          // m
  double front = -0.4, rear = 0.4;              // first and last wheel, shares of the hull's length
  std::string_view road, drive, idler, roller;  // wheel models
  Dict running = {};                            // other fields of the running gear
  TrackWheels::Arrangement arrangement = TrackWheels::Arrangement::FOLLOW_WHEELS;
};

// Where a module goes. What is left out is chosen for it.
struct Place {
  std::string_view zone = {};
  int host = 0, gun = 0;
  std::optional<Vec3> at = {};  // host space; otherwise a free place is found
  Dict fields = {};
};

// What makes an engine its own; levels 0 to 2.
struct Tuning {
  int size = 1, power = 1, displacement = 1;
  int cylinders = 0;  // 0: as many as usual
};

// Fields of modules.
Dict engine(std::string_view family, const Tuning& tuning = {});
Dict tank(const Vec3& size);                                               // full
Dict rack(const Vec3& size, int rounds, std::string_view kind);            // of one kind
Dict mixed(int rounds, std::initializer_list<std::pair<Key, Value>> mix);  // for an autoloader

// The place on a face that is nearest to a point in host space.
struct Where {
  int host = 0;
  int face = 0;  // zone
  Vec3 near{0.0};
};

enum class Sides { ONE, BOTH };  // BOTH: and its mirror image

class Yard {
 public:
  enum Template { LIGHT, MEDIUM, HEAVY, FREE };
  Yard(std::string_view name, Template hull, const Dict& fields);

  const Dict& design() const { return design_; }
  Dict hull() const { return design_.dict("hull"); }
  Dict running() const { return design_.dict("running"); }

  // ---- Structure

  void armor(int host, double mm, std::initializer_list<std::pair<int, double>> faces = {});  // by zone
  int turret(int form, const Dict& fields);                                                   // its id
  // The engineering page cuts a feature into the face of that zone under command.point, which
  // may get armour of its own. The first cut turns plane-built walls into a mesh.
  void cut(int host, int zone, StructureOperations::Command command, std::optional<Steel> steel = {});
  void cut_wheel_arches(int style);
  void tracks(const Gear& gear);
  void axles(int count, const Dict& axle, const Dict& wheel);  // a wheeled chassis; fields of all alike

  // ---- Weapons. Guns answer their id.

  int gun(int host, GunFamily family, const Dict& fields);
  int autocannon(int host, const Dict& fields, const Dict& automatic);
  void machine_gun(int host, int model, MG::Mount mount, int parent = 0, const Dict& fields = {});

  // ---- Inside

  void module(ModuleKind kind, const Place& place = {});

  // ---- On the skin

  void hatch(std::string_view style, int host, const Vec2& at, const Dict& fields = {});  // on the roof: x, z
  void optic(int kind, int host, const Vec3& near);
  void accessory(std::string_view kind, const Where& where, const Dict& fields = {},
                 Sides sides = Sides::ONE);
  // Stands at a place beside or above the armour, as on a fender; it follows its host.
  void loose(std::string_view kind, int host, const Transform& at, Sides sides = Sides::ONE);
  // On both covers over the tracks, lengthwise, with its middle at that z. Lay the covers first.
  void fender_load(std::string_view kind, double z);
  void livery(std::string_view id);

  // ---- More armour

  // Rows of reactive tiles round the place.
  void tiles(int model, const Where& where, Cell count, Sides sides = Sides::ONE);
  // One round each side of a turret for every angle from ahead, ° at the ring's centre.
  void girdle(int model, int turret, double height, std::initializer_list<double> angles,
              ERA::Layout layout = ERA::Layout::SINGLE);
  void composite(const Dict& scheme, const Where& where, const Dict& fields, const Dict& settings = {},
                 Sides sides = Sides::ONE);
  // A row of plates, or one cover over each track, on both sides. The settings are those
  // of a skirt group; edits are made on the covers themselves.
  void skirts(int kind, const Dict& settings = {}, const Dict& edits = {});

 private:
  void reshape(int host, const Free::Mesh& mesh);
  MountSpot spot(const MountFrames& frames, const Where& where) const;

  Dict design_;
};

}  // namespace tess
