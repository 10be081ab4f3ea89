#pragma once

// "来弹实验": fires rounds of one's choice at a vehicle that stands still, from any side, and
// shows what each of them does. They are real shells.

#include <array>
#include <optional>

#include "ballistics/projectile.hpp"
#include "engine/ui/controls/long_text.hpp"
#include "engine/ui/controls/slider.hpp"
#include "ui/kit/widgets.hpp"

namespace tess {

class DamageView;
class ScreenFrame;
class TestRange;

class ArmorLab : public Node3D {
 public:
  explicit ArmorLab(TestRange& range);

  void show_for(int id);  // a vehicle of the fleet
  void close();

  void input(InputEvent& event);
  void tick(double seconds);              // once in a fixed step
  void impact(const ImpactEvent& event);  // of one of its shells

 private:
  void ready() override;
  void build_header(Node& parent);
  void build_result(Node& parent);
  void build_parameters(Node& parent);
  struct Dial {
    Label* value = nullptr;
    Slider* slider = nullptr;
    void set(double value) const;  // without its effect
  };
  Dial add_dial(Node& parent, std::string_view name, std::string_view title, double low, double high,
                double start, std::function<void(double)> effect);

  // ---- What is tested
  void select_target(int id);
  void release_target();
  void restore();
  void set_inside(bool shown);

  // ---- With what, and from where
  void choose_gun(int entry);
  void choose_caliber(double mm);
  void pick(const Vec2& at);
  void lock_from_camera();
  void turn(const Vec2& angles);  // ° round and up
  Vec3 aim() const;               // in the world
  Vec3 muzzle() const { return aim() + outward_ * distance_; }
  std::optional<Projectile::Solution> solution() const;
  void guide();
  void draw_flight(MeshSurface& lines, const Projectile::Solution& flight) const;

  // ---- Shots
  bool fire();
  void fire_on();  // again and again, or no longer
  void stop();
  void clear();
  void record(const CombatResult& result);
  void blocked(const ImpactEvent& event);
  void show_result();
  void review();  // draws the last hit into the target
  void drop_review();

  TestRange& range_;
  Handle<Vehicle> target_;
  int target_id_ = -1;
  bool was_inside_ = false, was_frozen_ = true;  // as the target was before

  std::optional<Vec3> point_;  // where to hit, target space
  std::string surface_;
  Vec3 outward_{0, 0, 1};  // to the muzzle
  bool locked_ = false;    // that way was chosen
  double distance_ = 40;   // m
  Vec2 angles_{0, 12};     // ° round and up, as the sliders say
  Dict gun_;
  GunProfile profile_;
  RoundKind round_ = Arms::MAIN_GUN_TYPES.front();
  int shots_ = 0, hits_ = 0, counted_ = 0;  // the last shot whose end is known
  bool firing_ = false, inside_ = false, details_ = false;
  double wait_ = 0;  // s to the next shot
  std::optional<CombatResult> last_;
  std::string blocked_;  // what stopped the last shot
  Handle<DamageView> review_;

  MeshNode& lines_;
  const MaterialRef look_;
  ScreenFrame* frame_ = nullptr;
  Control *header_ = nullptr, *parameters_ = nullptr, *result_ = nullptr, *turning_ = nullptr;
  OptionPicker* targets_ = nullptr;
  std::vector<int> target_ids_;
  Button *fold_ = nullptr, *single_ = nullptr, *series_ = nullptr, *see_inside_ = nullptr, *more_ = nullptr;
  Label* notice_ = nullptr;
  LongText* text_ = nullptr;
  Dial caliber_, azimuth_, elevation_;
};

}  // namespace tess
