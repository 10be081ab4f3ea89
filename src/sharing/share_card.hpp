#pragma once

// Pictures of a vehicle to show around: photographs, name and figures in one of six forms.
//
//   auto card = co_await ShareCard::render(*this, thumbnails, design, ShareCard::metrics(design),
//                                          meta, {.form = 3}, 1.5);
//   if (card && !card->empty()) …

#include <array>
#include <string>
#include <string_view>

#include "engine/core/kind_table.hpp"
#include "engine/scene/task.hpp"
#include "sharing/share_blueprint.hpp"
#include "ui/pages/screens.hpp"

namespace tess {

enum class CardFigure { WEIGHT, ENGINE, SPECIFIC, SPEED, CREW, SIZE, WEAPONS, ROOMS, BULKHEADS, LINERS };

struct CardMetrics {
  struct Figure {
    std::string label, value;  // empty: there is no such figure
  };
  std::string category;
  bool ready = false;  // can be driven
  std::array<Figure, count_kinds<CardFigure>()> figures;

  const Figure& operator[](CardFigure figure) const { return figures[std::size_t(figure)]; }
};

struct CardSettings {
  int form = 0;           // index of FORMS
  int backdrop = -1;      // of Thumbnails; −1: the form's own
  Vec3 angle{0.0};        // from the vehicle to the camera; zero: the form's own
  bool regions = false;   // planned rooms in the cutaway
  bool clean = false;     // the photograph alone
  bool embedded = false;  // the file will carry the whole vehicle

  struct Shown {
    bool author = true, description = true, dimensions = true, power = true, weapons = true, crew = true,
         engineer = true, version = true;
  } shown;
};

namespace ShareCard {

struct Form {
  std::string_view name;
  Vec2 size;     // card units
  int backdrop;  // of Thumbnails
  Color base, panel, accent;
  Rect main;    // the photograph, card units
  Rect second;  // another one; empty: none
};
extern const std::array<Form, 6> FORMS;
inline constexpr int COMMUNITY = 3, INTERIOR = 4;  // the forms that can show a QR code, and planned rooms
inline constexpr double SCALES[] = {1, 1.5, 2};    // of exported cards
inline constexpr double PREVIEW_SCALE = 0.68;

// Directions from the vehicle to the camera: quarter front and rear, side, front, top.
inline constexpr auto ANGLES =
    std::to_array<Vec3>({Thumbnails::FRONT_QUARTER, {-1, 0.56, 1.1}, {1, 0, 0}, {0, 0.05, -1}, {0, 1, 0}});

std::string vehicle_class(const Dict& design);
CardMetrics metrics(const Dict& design);  // compiles it

// Empty without a renderer or photographs. `qr` as SharePng::make_qr() gives it; it is left
// out where its modules would be too small to be read.
TaskOf<Image> render(Node& host, Handle<Thumbnails> thumbnails, Dict design, CardMetrics metrics,
                     ShareMeta byline, CardSettings settings, double scale, Image qr = {});

}  // namespace ShareCard
}  // namespace tess
