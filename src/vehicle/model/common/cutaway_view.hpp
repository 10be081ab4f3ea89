#pragma once

namespace tess {

enum class CutawayView { ALL, TURRETS, HULL };  // what of the inside is shown of an open vehicle
constexpr bool shows(CutawayView view, int host) {
  return view == CutawayView::ALL || (view == CutawayView::HULL) == (host == 0);
}

// Of the crew: the people, the room they take, both, or neither.
enum class CrewShown { PEOPLE, SPACES, BOTH, NOTHING };

}  // namespace tess
