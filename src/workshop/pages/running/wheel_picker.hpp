#pragma once

// Exchanges the models of wheels. While it is open it is the page, and the picture shows the
// vehicle with the choice; the design stays as it is until "应用更换".

#include "engine/ui/controls/button.hpp"
#include "engine/ui/controls/label.hpp"
#include "workshop/pages/running/track_gear.hpp"

namespace tess {

class WheelPicker {
 public:
  WheelPicker(Workshop& workshop, GearView& view) : editor_(workshop), view_(view) {}

  // For that wheel of the side under edit; `batch`: for all of its kind on the vehicle.
  void launch(TrackWheels::Role role, int slot, bool batch);
  void draw();
  void close();
  void cancel();  // the same, and back to the page

  bool is_open() const { return open_; }
  const Dict& shown() const;  // the design with the choice

 private:
  void draw_targets();
  void draw_models();
  void update(bool aim);  // after every choice
  void show_outcome(int changed);
  void aim_camera();
  void apply();

  bool for_one() const {
    return scope_ == TrackWheels::Scope::CURRENT || scope_ == TrackWheels::Scope::MIRROR;
  }
  TrackWheels::WheelPick wheel(const Dict& design) const;
  std::string installed_model() const;

  Workshop& editor_;
  GearView& view_;
  bool open_ = false;
  TrackWheels::Role role_ = TrackWheels::Role::ROAD;
  int side_ = 0, slot_ = 0;
  TrackWheels::Scope scope_ = TrackWheels::Scope::VEHICLE;
  std::string model_;     // empty: the classic wheel
  bool uniform_ = false;  // with the model's own diameter and width
  Dict draft_;            // empty while the choice changes nothing
  bool aimed_ = false;    // the camera, since it was opened

  std::shared_ptr<ButtonGroup> models_;
  Handle<Label> outcome_;
  Handle<Button> apply_, resize_;
};

}  // namespace tess
