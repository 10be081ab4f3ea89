#pragma once

// Every vehicle on the field of one screen, and which of them the player drives.

#include <functional>
#include <string>
#include <vector>

#include "engine/ui/text_node.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

class CombatScreen;

class Fleet {
 public:
  enum class Role { DRIVER, TARGET, ARMOR };  // driven, to be shot at, in the armour lab
  static constexpr int LIMIT = 8;             // that a player can have on the field

  struct Item {
    int id = 0;  // also the vehicle's combat id; never given again
    std::string name;
    StoredVehicle source;
    Shared<Blueprint> snapshot;
    Role role = Role::TARGET;
    Vec3 origin{0.0};  // on the ground
    double yaw = 0;    // radians
    Handle<Vehicle> vehicle;
    bool named = true;      // its name stands above it, unless he drives or inspects it
    Handle<TextNode> tag;   // that name,
    double tag_height = 0;  // m, as long as it is near,
    double tag_line = 0;    // so many lines higher, for other names
  };

  explicit Fleet(CombatScreen& screen) : screen_(screen) {}

  const std::vector<Item>& items() const { return items_; }  // the oldest first
  Item* find(int id);
  Item* item_of(const Vehicle& vehicle);
  const std::vector<Handle<Vehicle>>& vehicles() const { return vehicles_; }  // what shells can meet
  int driver_id = -1;
  int next_id = 1;  // set it before enroll() to give an id that was chosen elsewhere

  // Puts a design there: (x, z) and radians. Empty when it stands, else why it can't. `built`:
  // what the compiler has made of it already.
  std::string deploy(const StoredVehicle& source, Role role, const Vec2& point, double yaw,
                     Shared<Blueprint> built = nullptr);
  Vec2 next_free_point() const;  // a good place for the next one

  // Without any test. `prepared` is a vehicle that was built ahead. Gives its id.
  int enroll(const StoredVehicle& source, Shared<Blueprint> built, Role role, const Vec3& origin, double yaw,
             std::unique_ptr<Vehicle> prepared = nullptr);
  void drive(int id, bool mobilize = true);  // the player takes it over; without `mobilize` it stays held
  void rebuild(int id, bool in_place);       // whole again, where it is or where it was put first
  bool remove(int id);                       // false for the last one of a range
  void dispose(Vehicle& vehicle);
  void raise_fallen();  // whoever got below the ground, however that happened, stands on it again
  void frame(double seconds);
  void refresh_tags();  // they also tell how the vehicles are
  void arrange_tags();  // all can be read, far or near, in line or not, and so can the objective's letter;
                        // before each picture

 private:
  void create(Item& item, const Vec3& origin, double yaw, std::unique_ptr<Vehicle> prepared = nullptr);
  void connect(Vehicle& vehicle);
  void hand_back(Item& item);

  CombatScreen& screen_;
  std::vector<Item> items_;
  std::vector<Handle<Vehicle>> vehicles_;
  double tag_glide_ = 0;  // share of the way to its place that a tag goes in this picture
};

}  // namespace tess
