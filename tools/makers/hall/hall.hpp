#pragma once

// The workshop's hall, in the making. Nothing large moves in it and no lamp lights it: its
// vertices keep the light that they send out. See docs/game-data.md.
//
// Left is −x, the rear wall stands at +z: vehicles look at the front one.

#include <deque>
#include <string>
#include <vector>

#include "engine/render/image.hpp"
#include "kit/form.hpp"

namespace tess::Hall {

inline constexpr double HALF_WIDTH = 18, HALF_LENGTH = 21.45, HEIGHT = 11;  // m
inline constexpr double BAY = 6.1;                                          // from column to column
inline constexpr int BAYS = 7;
inline constexpr double PANE = 5.1;        // width of a window between two columns
inline constexpr double bay(int number) {  // its middle
  return (number - (BAYS - 1) / 2.0) * BAY;
}

// A window, seen from within: left ones are tall, right ones high.
struct Span {
  double low, high;
};
inline constexpr Span LEFT_WINDOWS{1.5, 7.4}, RIGHT_WINDOWS{4.6, 7.4};
inline constexpr double ROOFLIGHT_X = 8, ROOFLIGHT_WIDTH = 1.8;
inline constexpr double LAMPS_X[] = {4.6, 12.5}, LAMP_HEIGHT = 9.55;

inline constexpr Box DECK{{-4.3, 0, -7.2}, {4.3, 0.13, 6}};

// The materials that the game knows by their names; all others are shown as they are baked.
inline const Finish CONCRETE{"Board-formed concrete"}, POURED{"Poured assembly deck"}, PAINTED{"Painted"},
    GLOWING{"Glowing"};
// These have fine lines where their uv are whole numbers, drawn by the game as sharply as it can.
inline const Finish PANES{"Window panes"}, SHEETS{"Wall sheets"};

Paint paint(std::string_view color, const Finish& finish = PAINTED);

// One mesh of the hall.
struct Piece {
  std::string name;
  Form form = Form();
};

// What can be placed on its own.
struct Prop {
  std::string asset;
  Vec3 at{0.0};
  double yaw = 0;      // degrees
  Form form = Form();  // in its own space
};

struct Obstacle {  // for the camera: an upright cylinder
  double x, radius, z;
};

struct Plan {
  std::deque<Piece> building;
  Form floor, deck;
  Form frames;  // of the windows: nothing is left of them but their shadow
  std::vector<Prop> props;
  std::vector<Obstacle> obstacles;
};

void add_building(Plan& plan);  // walls, roof, windows, lamps, crane
void add_things(Plan& plan);    // what stands in it

// Morning sun through the left windows. It ends before the deck.
inline const Vec3 SUN = normalized(Vec3{-0.8, 0.5, 0.33});  // the way to it
inline constexpr Vec3 SUNLIGHT{1.7, 1.33, 0.87};
inline constexpr Rect SUNNY{{-18, -21.45}, {-4, 21.45}};  // of the floor, x and z

struct FloorPictures {
  Image open;   // how much of the hall each place sees
  Image sunny;  // the part that the sun reaches, with all that stands in its way
};

// Cuts all up where the light changes, and works it out.
FloorPictures bake(Plan& plan);

}  // namespace tess::Hall
