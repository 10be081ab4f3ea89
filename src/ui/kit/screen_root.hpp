#pragma once

// Where a screen stands: a layer of its own and, in it, a frame that keeps clear of
// rounded corners and cameras.
//
//   auto& frame = UI::root(*this, UI::SETTINGS, 20);     // 20 units free all around
//   …
//   frame.layer().free();                                // the whole screen

#include <functional>
#include <vector>

#include "engine/ui/controls/containers.hpp"
#include "engine/ui/layer.hpp"

namespace tess {

class ScreenFrame : public Margins {
 public:
  ScreenFrame(double gutter, bool reclaim_sides);

  Signal<> cutout_changed;  // the cameras at the sides have moved: the device was turned

  Layer& layer() const { return *above<Layer>(); }

 protected:
  Sides inset() const override;

 private:
  void notice(Notice notice) override;
  void look_for_cutouts();

  double gutter_;
  bool reclaims_sides_;
  std::vector<Rect> cutouts_;  // as last seen
};

namespace UI {

// The layers, from the lowest up.
enum ScreenLayer {
  BACKGROUND = 0,  // of the deployment
  SCREEN = 1,      // in a battle the glass of sights
  // All that lies over a running battle. Keys drive and shoot there: they press none of its
  // buttons, and those do not keep the focus when they are clicked.
  BATTLE_DISPLAY = 2,
  BATTLE_EXTRAS = 3,   // the inspector of the computer's crews, the recovery of observers
  WORKSHOP_START = 4,  // its start card, hulls and samples to begin with
  LABORATORY = 5,      // for armour, on the range
  DIALOG = 6,          // warehouse, lists of vehicles, dialogs of the lobby
  SETTINGS = 7,
  SHEET = 8,  // of a battle and before it, maps, the layout of controls, the share centre
  MENU = 10,  // for fingers; the roster of a battle
  CHAT = 12,  // above every sheet of a battle
  PROBE = 16,
  SWITCH_COVER = 17,  // while the screen changes …
  RETURN_COVER = 18,  // … and back to the menu
  GATE = 20,          // pages before the game may be played; frames per second
  PHOTO_MODE = 25,
  QUALITY_TEST = 26,
  INTRO = 32
};

// With `reclaim_sides` a camera at the side costs no whole strip of the screen: only
// the rows made with cutout_row give way to it.
ScreenFrame& root(Node& parent, int layer = SCREEN, double gutter = 10, bool reclaim_sides = false);

Control& cutout_row(Control& parent);                               // on other devices `parent` itself
void watch_cutout(Control& control, std::function<void()> update);  // when the frame around it tells

// ---- In interface units of the window

Rect visible_rect();
Rect safe_rect();
std::vector<Rect> side_cutouts();  // of a phone that lies on its side
Rect reclaim_side_insets(const Rect& area, const Rect& safe, const std::vector<Rect>& cutouts);

// How far a rectangle must move in from either side to clear the cutouts.
struct SidePadding {
  int left = 0, right = 0;
  bool operator==(const SidePadding&) const = default;
};
SidePadding side_padding(const Rect& rect, const std::vector<Rect>& cutouts, double screen_center);

}  // namespace UI
}  // namespace tess
