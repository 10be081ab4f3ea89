#pragma once

// The map from above, with those one knows of: friends, enemies seen, the zone, oneself.
//
// It draws what it is given; whoever changes that calls redraw().

#include <vector>

#include "engine/ui/control.hpp"
#include "ui/kit/skin.hpp"
#include "vehicle/simulation/vehicle.hpp"
#include "world/battlefield.hpp"

namespace tess {

class BattleMinimap : public Control {
 public:
  BattleMinimap(TextureRef map, const Rect& bounds);

  TextureRef map_texture;
  Handle<Vehicle> vehicle;               // the player's, or the one he watches
  std::vector<Handle<Vehicle>> friends;  // his own may be among them
  std::vector<Vec3> contacts;            // where enemies were seen last
  Vec3 capture_position = NOWHERE;       // of the zone that is fought for
  Color capture_tone = UI::MUTED;

  void set_compact(bool compact);
  void fit(double room);  // height that it may have; it goes where that is too little to see anything

 private:
  void draw(Canvas& canvas) override;
  void draw_heading(Canvas& canvas, const Vehicle& shown, const Color& color, double radius) const;
  Vec2 on_map(const Vec3& point) const;

  Rect area_;  // that the picture shows, as (x, z)
  double usual_size_ = 0;
};

}  // namespace tess
