#pragma once

// A vehicle being built with the operations that the garage offers its players.
//
//   Yard yard("铁砧", Yard::HEAVY, {{"length", 6.4}});
//   const int turret = yard.turret(6, {{"width", 2.3}});
//   yard.gun(turret, GunFamily::RIFLED, {{"size", 122.0}});
//   yard.module("engine", {.at = {0, -0.1, 2}});
//
// Whatever an operation refuses ends the program and says so.

#include <optional>
#include <string>
#include <string_view>

#include "vehicle/design/shapes.hpp"
#include "vehicle/equipment/armament.hpp"
#include "vehicle/equipment/machine_gun.hpp"
#include "vehicle/equipment/track_wheel_setup.hpp"

namespace tess {

// Where a module goes. What is left out is chosen for it.
struct Place {
  std::string_view zone = {};
  int host = 0, gun = 0;
  std::optional<Vec3> at = {};  // host space; otherwise a free place is found
  Dict fields = {};
};

class Yard {
 public:
  enum Template { LIGHT, MEDIUM, HEAVY, FREE };
  Yard(std::string_view name, Template hull, const Dict& fields);

  const Dict& design() const { return design_; }
  Dict hull() const { return design_.dict("hull"); }

  // ---- Structure

  void armor(int host, double mm, std::initializer_list<std::pair<int, double>> faces = {});  // by zone
  int turret(int form, const Dict& fields);                                                   // its id

  // ---- Running gear

  struct Gear {
    int wheels = 6;                               // a side
    double radius = 0.4;                          // m
    double front = -0.4, rear = 0.4;              // first and last wheel, shares of the hull's length
    std::string_view road, drive, idler, roller;  // wheel models
    Dict running;                                 // fields of the running gear
    TrackWheels::Arrangement arrangement = TrackWheels::Arrangement::FOLLOW_WHEELS;
  };
  void tracks(const Gear& gear);

  // ---- Weapons. Each answers the gun's id.

  int gun(int host, GunFamily family, const Dict& fields);
  int autocannon(int host, const Dict& fields, const Dict& automatic);
  int machine_gun(int host, int model, MG::Mount mount, int parent = 0, const Dict& settings = {});

  // ---- Inside

  void module(std::string_view kind, const Place& place = {});

  // ---- Outside. Points in host space; each part goes to the nearest face of that zone.

  int hatch(std::string_view style, int host, const Vec2& at,
            const Dict& fields = {});  // on the roof: x and z
  void optic(int kind, int host, const Vec3& near);
  Dict accessory(std::string_view kind, int host, int face, const Vec3& near, const Dict& fields = {});
  // A row of plates, or one cover over each track, on both sides. The settings are those
  // of a skirt group.
  void skirts(int kind, const Dict& settings = {});
  void livery(std::string_view id, int wear = 1);

 private:
  MountSpot spot(const MountFrames& frames, int host, int face, const Vec3& near) const;

  Dict design_;
};

}  // namespace tess
