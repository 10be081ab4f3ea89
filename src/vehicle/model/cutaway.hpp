#pragma once

// Looking into a vehicle: its shell is taken away, and the cabin's walls, the crew and
// everything between them are seen.

#include <map>

#include "engine/render/drawable.hpp"
#include "vehicle/design/issue.hpp"
#include "vehicle/model/common/cutaway_view.hpp"

namespace tess {

class VehicleModel;

class Cutaway {
 public:
  explicit Cutaway(VehicleModel& model) : model_(model) {}

  // Again with another view or issue, as often as wanted. In the workshop, parts in each
  // other's way are marked, and so is the wall that `issue` names.
  void open(CutawayView view = CutawayView::ALL, const Issue& issue = {});
  void close();
  bool active() const { return active_; }

  // What is wrong inside; worked out when it is first asked for.
  const Issues& warnings();

 private:
  void show_walls(int host);
  void hide_walls();
  void mark_conflicts();
  void mark_wall(int wall);

  VehicleModel& model_;
  bool active_ = false;
  CutawayView view_{};
  std::map<std::pair<int, bool>, Handle<MeshNode>> walls_;  // by host, and without its floor; once seen
  Handle<MeshNode> conflicting_wall_;
  std::optional<Issues> warnings_;
  bool flagged_ = false;
};

}  // namespace tess
