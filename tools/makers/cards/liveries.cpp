// Every livery on the same small vehicle.

#include "cards/cards.hpp"
#include "kit/outputs.hpp"
#include "models/paints.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/paint/livery_art.hpp"

namespace tess {

namespace {

// make_livery_cards() finds the parts to repaint by this name, so the two must stay the same. What
// is painted with GEAR keeps its own colours under every livery.
const Finish COAT{"Livery", 0.2, 0.72, 4};
const Finish GEAR{"Gear", 0.2, 0.8, 4};
const Paint PAINT{&COAT, {1, 1, 1}, 0, {}, 0};
const Paint TRACK{&GEAR, hex_color("4d4a42"), 0.5, hex_color("7d786b"), 0.1};
const Paint TYRE{&GEAR, hex_color("33332f"), 0.3, hex_color("50504a")};

// Half the size of a real one, so that the patterns are seen large. It drives along −z.
void specimen(Form& form) {
  constexpr double LONG = 3.1, WIDE = 1.0;
  form.paint = PAINT;
  // The hull seen from the side: x is the length, from -1.55 at the front to 1.55 at the rear, and
  // y the height.
  const Polygon hull{{-0.5 * LONG, 0.5}, {-0.42 * LONG, 0.24}, {0.46 * LONG, 0.24},
                     {0.5 * LONG, 0.5},  {0.47 * LONG, 0.74},  {-0.28 * LONG, 0.78}};
  const Transform side{rotation(Angles{0, -90, 0}), {}};  // the outline's x runs to the rear
  form.slab(hull, WIDE, side, 0.02);
  for (double x : {-1.0, 1.0}) {
    form.box({0.36, 0.04, 0.95 * LONG}, at({x * 0.66, 0.6, 0.03}), 0.01);
    form.box({0.03, 0.17, 0.88 * LONG}, at({x * 0.83, 0.52, 0.05}), 0.01);
  }
  const Polygon turret{{0.5, -0.62}, {0.62, 0.1},   {0.5, 0.66},   {-0.5, 0.66},
                       {-0.62, 0.1}, {-0.5, -0.62}, {-0.24, -0.8}, {0.24, -0.8}};
  // Three outlines, one for each height: the turret widens up to 0.9 m and narrows to about four
  // fifths at its roof.
  form.add(loft({scaled(turret, {1, 1}), turret, scaled(turret, {0.78, 0.8}, {0, 0.03})},
                std::array{0.76, 0.9, 1.17}),
           at({0, 0, -0.05}));
  form.lathe({{0, 0}, {0.2, 0}, {0.2, 0.09}, {0.16, 0.12}, {0, 0.12}}, at({-0.2, 1.16, 0.18}), 20);
  form.box({0.4, 0.24, 0.16}, at({0, 0.97, -0.8}), 0.04);
  // Pairs of radius and distance along the barrel. A lathe turns about y, so the pose tips it by
  // -90 degrees to point ahead along -z.
  form.lathe({{0.075, 0},
              {0.06, 0.35},
              {0.05, 0.7},
              {0.063, 0.72},
              {0.063, 0.9},
              {0.05, 0.92},
              {0.042, 1.1},
              {0.055, 1.12},
              {0.055, 1.26},
              {0, 1.26}},
             pose_at({0, 0.98, -0.85}, {-90, 0, 0}), 18);
  for (double x : {-1.0, 1.0}) {
    form.paint = TRACK;
    const Polygon belt{{-0.46 * LONG, 0.42}, {-0.44 * LONG, 0.27}, {-0.3 * LONG, 0.03}, {0.32 * LONG, 0.03},
                       {0.45 * LONG, 0.24},  {0.475 * LONG, 0.42}, {0.45 * LONG, 0.54}, {-0.42 * LONG, 0.54}};
    // The inner outline is the belt itself made a little smaller, which leaves a thin band between
    // the two.
    form.add(hoop(scaled(belt, {0.97, 0.92}, {0, 0.03}), belt, 0.3), at({x * 0.67, 0, 0}) * side);
    for (int i = 0; i < 6; ++i) {
      // The angle changes sign with the side, so the axle points outwards on both. The wheels are
      // 0.124 * 3.1 = 0.384 m apart and 0.38 m across, so they almost touch.
      const Transform wheel = pose_at({x * 0.67, 0.25, (-0.3 + 0.124 * i) * LONG}, {0, 0, -90 * x});
      // The paint holds for the shapes added after it, so it is changed between the rubber and the
      // disc of each wheel.
      form.paint = TYRE;
      form.lathe({{0.15, 0.1}, {0.19, 0.1}, {0.19, -0.1}, {0.15, -0.1}}, wheel, 20);
      form.paint = PAINT;
      form.lathe({{0, 0.14}, {0.04, 0.14}, {0.05, 0.08}, {0.155, 0.09}, {0.155, 0}, {0, 0}}, wheel, 18);
    }
  }
  form.paint = PAINT;
  for (double z : {-0.47, 0.46}) {
    for (double x : {-1.0, 1.0})
      form.lathe({{0, 0.12}, {0.12, 0.1}, {0.14, 0}, {0, 0}},
                 pose_at({x * 0.67, 0.4, z * 0.93 * LONG}, {0, 0, -90 * x}), 16);
  }
  form.shade(0.75);
}

}  // namespace

void make_livery_cards() {
  Studio studio;
  Form vehicle;
  specimen(vehicle);
  // Built and dressed once; each livery then works on its own copy.
  const MeshRef mesh = dressed(vehicle);
  const auto shoot = [&](const std::string& id, double meters) {
    // Copied before the rate is set, so that the finish LiveryArt hands out is not changed for
    // other users.
    const MaterialRef paint = LiveryArt::finish(id, 0, LiveryArt::Kind::STEEL, true)->copy();
    // The 2 goes with the vehicle's half size: a pattern of 4 m gets a rate of 0.5, one of 2 m
    // gets 1.
    paint->set("tile_rate", 2 / meters);
    const MeshRef painted = mesh->copy();
    for (int i = 0; i < mesh->size(); ++i)
      if (mesh->material(i)->name == "Livery") painted->set_material(i, paint);
    stand(studio, painted);
    save_output(LiveryCatalog::thumbnail(id), studio.shoot({.from = {-19, 216, 0}}).png());
  };
  for (const LiveryCatalog::Preset& livery : LiveryCatalog::presets()) shoot(livery.id, livery.meters);
  // Shot apart from the presets, with its size given here.
  shoot("classic", 4);
}

}  // namespace tess
