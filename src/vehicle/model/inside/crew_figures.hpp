#pragma once

// The crew of one vehicle as it is seen.

#include <map>

#include "vehicle/model/common/cutaway_view.hpp"
#include "vehicle/model/common/model_parts.hpp"
#include "vehicle/model/inside/crew_figure.hpp"

namespace tess {

class CrewFigures {
 public:
  void build(const ModelParts& parts);

  CrewFigure* at(int module) const;  // null when that is no seat, or gone with a turret

  // Somebody else sits down there; `uniform`: his.
  CrewFigure& replace(int module, int uniform);

  // In the workshop. `pending`: the record of a recommended seat, or an empty one.
  void present(CrewShown what, const Dict& pending = {}, CutawayView view = CutawayView::ALL);

  void rest();  // all of them

 private:
  CrewFigure& seat(int module, const Dict& record, CrewFigure::Kind kind);

  VehicleBody* body_ = nullptr;
  std::map<int, Handle<CrewFigure>> figures_;  // by module
  Handle<CrewFigure> pending_;
};

}  // namespace tess
