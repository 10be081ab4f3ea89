// Road wheels, sprockets, idlers and return rollers. Each is built in its own size
// with its outer face up, then laid on its side and brought to radius 1 and width 1.
//
// One surface, whose vertices hold the colour; their alpha is the share of paint, for
// the vehicle's colour to tint.

#include <algorithm>
#include <span>

#include "engine/core/text.hpp"
#include "kit/model_file.hpp"
#include "models/models.hpp"
#include "models/running_gear/running_gear.hpp"
#include "models/running_gear/wheel_looks.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"

namespace tess {

namespace {

// Builds wheel models from lathed profiles and saves each in full with four simpler forms.
// make_wheels walks the catalogue; road_wheel hands a form to WheelBuilder, whose build must set
// the width of a disc before the other steps turn shares into lengths. The form's own detail then
// chooses between full parts (rim, dish, ribs, bolts, cap) and the few bands of add_plain_disc,
// while the two farthest forms come from distant_wheel. All five are finished, the simpler ones
// are matched to the full one, and they are saved together. Paint set on a form serves the adds
// that follow it.
const Finish WHEEL{"Wheel", 0.15, 0.75, 4};
// Of these four only PAINT has alpha 1 in its main colour. darken_windows tells paint from bare
// rubber and steel by alpha, so a new bare material needs 0 there.
const Paint PAINT{&WHEEL, {0.9, 0.9, 0.88, 1}, 0.7, {0.6, 0.59, 0.55, 0}, 0.06};
const Paint RUBBER{&WHEEL, {0.17, 0.17, 0.16, 0}, 0.5, {0.26, 0.26, 0.24, 0}, 0.1};
const Paint STEEL{&WHEEL, {0.46, 0.45, 0.42, 0}, 0.5, {0.66, 0.65, 0.61, 0}, 0.1};
const Paint DARK{&WHEEL, {0.3, 0.3, 0.28, 0}, 0.4, {0.5, 0.5, 0.47, 0}, 0.06};

// Where the dish is at a radius.
double height_at(const std::vector<Vec2>& dish, double radius) {
  // Radii must grow from point to point, as the first segment that reaches the radius is taken.
  // Between (0.2, 0.5) and (0.6, 0.9) a radius of 0.3 lies a quarter of the way along and gives
  // 0.6.
  for (std::size_t i = 1; i < dish.size(); ++i)
    if (radius <= dish[i].x)
      return lerp(dish[i - 1].y, dish[i].y, inverse_lerp(dish[i - 1].x, dish[i].x, radius));
  // Past its last point the dish goes on level. add_dish needs this where it reaches a little way
  // into the rim.
  return dish.back().y;
}

// Builds one wheel around the y axis. Each part of a disc is made about the middle of that disc
// and moved by the pose it is given, so the same steps serve a single wheel and both halves of a
// twin.
class WheelBuilder {
 public:
  // The look's id has to be in the catalogue, as the answer of find is dereferenced at once. Form
  // and look are held by reference and must outlive the builder.
  WheelBuilder(Form& form, const WheelLook& look)
      : form_(form), look_(look), model_(*TrackWheelCatalog::find(look.id)), r_(model_.radius) {}

  // Sets half_ before anything is added, since point and most steps scale by it. place comes last,
  // once, on every way out, because it moves the whole form.
  void build(bool twin) {
    const double width = model_.width;
    if (!twin) {
      half_ = width / 2;
      add_disc({}, true);
      add_back({});
    } else {
      // Two discs and the gap fill the width exactly. With a width of 0.4 and a gap of 0.2, half_
      // is 0.08 and away 0.12: the outer disc spans 0.04 to 0.2 and the open space is 0.08, a
      // fifth of the width.
      half_ = width * (1 - TrackWheelCatalog::NEUTRAL_GAP) / 4;
      const double away = width / 2 - half_;
      // The inner disc is the same disc turned over, so that the outer faces look away from each
      // other.
      const Transform outer = at({0, away, 0}), inner = pose_at({0, -away, 0}, {180, 0, 0});
      if (!form_.full()) add_groove(away - half_);
      add_disc(outer, true);
      add_disc(inner, false);
      // The plain forms stop here: the groove already stands for the hub and the rollers.
      if (!form_.full()) return form_.place(ALONG_X);
      form_.paint = DARK;
      const double hub = 0.24 * r_;
      form_.add(lathe({{hub, -away}, {hub, away}}, form_.sides(14)));
      if (look_.rollers) add_rollers(away);
    }
    form_.place(ALONG_X);
  }

 private:
  // Takes a share of the radius and a share of the half width, so it is of use only once half_ is
  // set. With a radius of 0.3 and a half width of 0.1, (0.9, -1) becomes (0.27, -0.1).
  Vec2 point(const Vec2& share) const { return share * Vec2(r_, half_); }

  // `full` tells whether this is the disc that faces outwards, not how detailed the form is. The
  // inner disc of a twin gets a rim and a dish but no ribs, bolts or cap.
  void add_disc(const Transform& pose, bool full) {
    if (!form_.full()) return add_plain_disc(pose, full);
    look_.teeth > 0 || look_.rollers ? add_toothed_rim(pose) : add_rim(pose);
    add_dish(pose);
    if (!full) return;
    const Disc& disc = look_.disc;
    add_ribs(pose, disc.ribs);
    add_bolts(pose, disc.bolts);
    add_bolts(pose, disc.outer_bolts);
    add_cap(pose, disc.cap);
  }

  // From some metres a disc is a few bands, each beginning where the last one ends; its windows are what
  // stays open between spokes.
  void add_plain_disc(const Transform& pose, bool outer) {
    const Disc& disc = look_.disc;
    const bool near = form_.detail == Detail::MIDDLE, drum = look_.teeth > 0 || look_.rollers;
    // A drum ends at 0.87 so that plain teeth can rise from there to the full radius. On other
    // wheels the rim ends where the rubber begins, or at 0.96 without rubber.
    const double seam = model_.rubber > 0 ? model_.rubber : 0.96, rim = drum ? 0.87 : seam,
                 tread = drum ? rim : 1, edge = disc.dish.back().x;
    const Paint &tyre = model_.rubber > 0 ? RUBBER : STEEL, &outermost = drum ? STEEL : PAINT;
    // Callers name a band from the hub outwards; the ends are swapped here so that the profile
    // runs inwards, as add_dish also has it.
    const auto band = [&](const Paint& paint, const Vec2& from, const Vec2& to) {
      form_.paint = paint;
      form_.add(lathe({point(to), point(from)}, sides()), pose);
    };
    band(tyre, {tread, 0.96}, {tread, -0.96});
    if (!drum) band(tyre, {rim, 0.98}, {tread, 0.96});

    // The middle is left open only where the cap below will cover it, with a fifth of the cap's
    // radius to spare. Elsewhere the band has to start at 0 to close the disc.
    const Vec2 hub(near && outer ? 0.8 * disc.cap.radius : 0, disc.dish.front().y);
    const auto dish = [&](double radius) { return Vec2(radius, height_at(disc.dish, radius)); };
    if (disc.windows.count > 0) {
      const Disc::Windows& windows = disc.windows;
      // Moves the edges of the opening inwards, to make up for the solid parts above and below the
      // holes. Windows from 0.4 to 0.8 with a rim of 0.3 and full rounding have a solid share of
      // 0.398, so the margin is about 0.08 and the opening runs from 0.48 to 0.72.
      const double margin = (windows.to - windows.from) * solid(windows) / 2;
      const Vec2 inner = dish(windows.from + margin), outside = dish(std::min(windows.to - margin, edge));
      band(PAINT, hub, inner);
      band(outermost, outside, {rim, 0.98});
      add_spokes(pose, inner * Vec2(0.92, 1), outside);  // straight ends reach below round rims
      if (near && outer) band(PAINT, outside - Vec2(0, 0.4), outside);  // how deep they are
    } else if (!outer) {
      if (drum) band(PAINT, hub, dish(edge));
      band(outermost, drum ? dish(edge) : hub, {rim, 0.98});
    } else if (const Vec2 bend = main_bend(); bend.x > 0) {
      // Two bands are spent on the dish only if main_bend finds a bend worth showing; otherwise
      // one straight band goes from the hub to the edge.
      band(PAINT, hub, bend);
      band(PAINT, bend, dish(edge));
      band(outermost, dish(edge), {rim, 0.98});
    } else {
      band(PAINT, hub, dish(edge));
      band(outermost, dish(edge), {rim, 0.98});
    }
    if (look_.teeth > 0) add_plain_teeth(pose, rim);
    if (!near || !outer) return;
    // The cap is cut off at the outer edge, so that it does not make the wheel wider than its
    // model.
    const double top = std::min(disc.dish.front().y + disc.cap.rise, 1.0);
    form_.paint = disc.cap.steel ? STEEL : PAINT;
    form_.add(lathe({point({disc.cap.radius, disc.dish.front().y}),
                     point({0.9 * disc.cap.radius, top}),
                     {0, top * half_}},
                    8),
              pose);
    add_spots(pose, disc.bolts);
    add_spots(pose, disc.outer_bolts);
    add_ridges(pose, disc.ribs);
  }

  // What little is seen between two discs.
  void add_groove(double half) {
    const bool near = form_.detail == Detail::MIDDLE;
    // The floor of the groove is sunk to 0.84 of the edge from near, which shows as depth. From
    // far it lies just under the edge, at 0.99, and works as a dark stripe.
    const double edge = look_.teeth > 0 || look_.rollers ? 0.87 : 1, deep = (near ? 0.84 : 0.99) * edge;
    form_.paint = DARK;
    std::vector<Vec2> profile{{deep * r_, -half}, {deep * r_, half}};
    // Adds the side wall of the inner disc, the one that faces the outer side. The opposite wall
    // looks inwards and is left out.
    if (near) profile.insert(profile.begin(), {edge * r_, -half});
    form_.add(lathe(profile, sides()));
  }

  // Where the dish is farthest from a straight line; at 0 when that hardly shows.
  Vec2 main_bend() const {
    // Measures heights against the chord from the first point to the last. The ends themselves are
    // always 0 off it, so a straight dish answers 0, which the caller reads as no bend.
    const std::vector<Vec2>& dish = look_.disc.dish;
    const auto off = [&](const Vec2& p) {
      return std::abs(p.y -
                      lerp(dish.front().y, dish.back().y, inverse_lerp(dish.front().x, dish.back().x, p.x)));
    };
    const Vec2 bend = *std::ranges::max_element(dish, {}, off);
    return off(bend) > 0.12 ? bend : Vec2(0.0);
  }

  // The share between two windows. Round ones leave more of it.
  static double solid(const Disc::Windows& windows) { return lerp(windows.rim, 1, 0.14 * windows.round); }

  void add_spokes(const Transform& pose, const Vec2& from, const Vec2& to) {
    const Disc::Windows& windows = look_.disc.windows;
    form_.paint = PAINT;
    for (int i = 0; i < windows.count; ++i) {
      Shell spoke;
      for (const Vec2& end : {from, to}) {
        // Half of the solid share of one window's stretch of the circle at this radius, so a spoke
        // grows wider outwards just as the space between windows does.
        const double half = PI * solid(windows) * end.x / windows.count * r_;
        for (const double z : {half, -half}) spoke.add(Vec3(point(end), z));
      }
      spoke.face(0, 2, 3, 1);
      // Half a turn back lies the seam of the sheet that add_dish bends, where solid metal is.
      // With five windows the step is 72 degrees and 180 is two and a half steps, so without the
      // shift the spokes would stand in the windows.
      form_.add(spoke, pose * Transform{rotation(Angles{0, 360.0 * i / windows.count - 180, 0}), {}});
    }
  }

  void add_plain_teeth(const Transform& pose, double root) {
    // A tooth takes 0.3 of the pitch to either side at its root, as in add_toothed_rim. The foot
    // starts at 0.94 of the root because the flats of a 16-sided drum lie inside its corners, and
    // a tooth set on the circle would float over them.
    const double ring = 2 * half_ * look_.tooth_ring, half = 0.3 * TAU * r_ * root / look_.teeth,
                 foot = 0.94 * root * r_;
    Shell tooth;
    for (const double y : {half_, half_ - ring})
      for (const double z : {half, -half}) tooth.add({foot, y, z});
    for (const double y : {half_, half_ - ring})
      for (const double z : {half, -half}) tooth.add({r_, y, 0.45 * z});
    tooth.face(0, 4, 5, 1), tooth.face(4, 6, 7, 5);  // its face and its tip
    // The flanks are worth their faces only at the middle detail. The side towards the vehicle is
    // left open in both.
    if (form_.detail == Detail::MIDDLE) tooth.face(0, 2, 6, 4), tooth.face(1, 5, 7, 3);
    form_.paint = STEEL;
    for (int i = 0; i < look_.teeth; ++i)
      form_.add(tooth, pose * Transform{rotation(Angles{0, 360.0 * i / look_.teeth, 0}), {}});
  }

  void add_ridges(const Transform& pose, const Disc::Ribs& ribs) {
    const auto at = [&](double radius, double rise) {
      return point({radius, height_at(look_.disc.dish, radius) + rise});
    };
    const double half = ribs.width * r_ / 2;
    Shell ridge;
    // Corners 0 and 1 are the foot on one side, 2 and 3 the foot on the other; 4 and 5 form the
    // crest. Only the two slopes between foot and crest get faces.
    for (const double z : {half, -half}) ridge.add({at(ribs.from, 0), z}), ridge.add({at(ribs.to, 0), z});
    ridge.add({at(ribs.from, ribs.rise), 0}), ridge.add({at(ribs.to, 0.55 * ribs.rise), 0});
    ridge.face(0, 1, 5, 4), ridge.face(3, 2, 4, 5);
    form_.paint = PAINT;
    // Half a step further than the bolts, which start at 0, and the same turn as in add_ribs, so
    // ribs stay in place when the detail changes.
    for (int i = 0; i < ribs.count; ++i)
      form_.add(ridge, pose * Transform{rotation(Angles{0, 360.0 * (i + 0.5) / ribs.count, 0}), {}});
  }

  void add_spots(const Transform& pose, const Disc::Bolts& bolts) {
    // One flat square stands for a bolt. With a boss it is larger and painted, as the boss shows
    // more than the steel head on it.
    const double half = (bolts.seats ? 1.4 : 0.9) * bolts.size * r_;
    Shell head;
    // The minus turns the circle over with its plane, so that the face looks up along the axle.
    for (const Vec2& p : circle(half, 4)) head.add({p.x, 0, -p.y});
    head.face(0, 1, 2, 3);
    form_.paint = bolts.seats ? PAINT : STEEL;
    for (int i = 0; i < bolts.count; ++i) {
      // Lifted a tenth of the half width off the dish, or the flat square would lie in the surface
      // and be lost in it.
      const double angle = TAU * i / bolts.count, y = height_at(look_.disc.dish, bolts.at) + 0.1;
      form_.add(head,
                pose * at({bolts.at * r_ * std::cos(angle), y * half_, bolts.at * r_ * std::sin(angle)}));
    }
  }

  // The ring that runs on the track: a tyre on a steel band, or steel alone.
  void add_rim(const Transform& pose) {
    const double inner = look_.disc.dish.back().x, seam = model_.rubber > 0 ? model_.rubber : 0.96;
    form_.paint = model_.rubber > 0 ? RUBBER : STEEL;
    // The rounding takes at most 0.6 of the rubber's thickness: rubber from 0.9 gives 0.06, while
    // rubber from 0.7 would give 0.18 and is held at 0.14.
    const double round = model_.rubber > 0 ? std::min(0.14, (1 - seam) * 0.6) : 0.03;
    std::vector<Vec2> tread;
    for (const Vec2& p : {Vec2(seam, -0.94), Vec2(1 - round, -1), Vec2(1, -1 + 1.4 * round),
                          Vec2(1, 1 - 1.4 * round), Vec2(1 - round, 1), Vec2(seam, 0.94)})
      tread.push_back(point(p));
    form_.add(lathe(tread, sides()), pose);
    form_.paint = PAINT;
    std::vector<Vec2> band;
    // Starts and ends at the two points where the tread ends, so tread and band close into one
    // ring. A change to 0.94 has to be made in both.
    for (const Vec2& p : {Vec2(seam, 0.94), Vec2(seam, 1), Vec2(seam - 0.025, 1), Vec2(inner, 0.86),
                          Vec2(inner, -0.86), Vec2(seam - 0.025, -1), Vec2(seam, -1), Vec2(seam, -0.94)})
      band.push_back(point(p));
    form_.add(lathe(band, sides()), pose);
  }

  void add_toothed_rim(const Transform& pose) {
    const double inner = look_.disc.dish.back().x, root = look_.rollers ? 1 : 0.9;
    const int teeth = look_.teeth;
    if (teeth > 0) {
      Polygon outside, inside;
      for (int i = 0; i < teeth; ++i) {
        // Each pair is an angle in steps from the middle of the tooth and a radius: valley, foot,
        // two corners of the tip, foot. The next tooth's -0.5 closes the valley.
        for (const Vec2& p :
             {Vec2(-0.5, root), Vec2(-0.3, root), Vec2(-0.13, 1), Vec2(0.13, 1), Vec2(0.3, root)}) {
          const double angle = TAU * (i + p.x) / teeth;
          const Vec2 out(std::cos(angle), std::sin(angle));
          outside.push_back(out * (p.y * r_));
          // One inner point for each outer one, at the same angle, so that hoop can join them in
          // pairs.
          inside.push_back(out * (inner * r_));
        }
      }
      form_.paint = STEEL;
      const double ring = 2 * half_ * look_.tooth_ring;
      // Turned to lie flat and set flush with the outer edge. With half_ at 0.1 and a tooth_ring
      // of 0.3 the ring is 0.06 wide, its middle at 0.07, and it spans 0.04 to 0.1.
      form_.add(hoop(inside, outside, ring),
                pose * at({0, half_ - ring / 2, 0}) * Transform{rotation(Angles{-90, 0, 0}), {}});
    }
    // The drum that the track lies on.
    form_.paint = PAINT;
    std::vector<Vec2> drum;
    for (const Vec2& p :
         {Vec2(root - 0.04, look_.rollers ? 0.97 : 0.6), Vec2(root - (look_.rollers ? 0 : 0.03), 0.55),
          Vec2(root - (look_.rollers ? 0 : 0.03), -0.9), Vec2(root - 0.07, -1), Vec2(inner, -1),
          Vec2(inner, 0.9), Vec2(root - 0.04, 0.97)})
      drum.push_back(point(p));
    form_.add(lathe(drum, sides()), pose);
  }

  void add_dish(const Transform& pose) {
    const Disc& disc = look_.disc;
    const double thick = 0.16;  // shares of the half width
    // Lathes the stretch of dish between two radii: both ends are interpolated and the dish's own
    // points between them are kept, so neighbouring stretches meet at the same height.
    const auto face = [&](double from, double to) {
      std::vector<Vec2> front{disc.dish.front()};
      if (from > 0)
        front[0] = {from, height_at(disc.dish, from)};
      else
        front[0].x = std::min(front[0].x, 0.8 * disc.cap.radius);  // under the cap, whatever its corners
      for (const Vec2& p : std::span(disc.dish).subspan(1))
        if (p.x > from && p.x < to) front.push_back(p);
      front.emplace_back(to, height_at(disc.dish, to));
      std::vector<Vec2> profile;
      for (const Vec2& p : front) profile.push_back(point(p));
      std::ranges::reverse(profile);
      form_.paint = PAINT;
      form_.add(lathe(profile, sides()), pose);
    };
    // Reaches 0.03 into the rim, so that no slit opens between them.
    const double outer = disc.dish.back().x + 0.03;
    if (disc.windows.count == 0) return face(0, outer);
    const Disc::Windows& w = disc.windows;
    face(0, w.from);
    // A strip outside the windows is made only if it is wide enough to be worth it. With the dish
    // ending at 0.8, outer is 0.83: windows up to 0.78 get a strip, windows up to 0.8 are
    // stretched to 0.83 instead. The choice of `to` below must use the same test, or a gap or an
    // overlap appears.
    if (w.to < outer - 0.04) face(w.to, outer);
    // A ring of cells, bent around the axle.
    form_.paint = PAINT;
    Shell cells = perforated(
        {1, 1}, {.columns = w.count, .rows = 1, .rim = w.rim, .depth = 1, .sides = 8, .round = w.round});
    const double to = w.to < outer - 0.04 ? w.to : outer;
    cells.bend([&](const Vec3& p) {
      // The flat sheet's width becomes one full turn, its height the way from the inner to the
      // outer radius, and its depth a thickness of 0.352 half widths that follows the dish.
      const double angle = TAU * p.x, radius = lerp(w.from, to, p.y + 0.5);
      const double high = height_at(disc.dish, radius) + (p.z - 0.5) * 2.2 * thick;
      return Vec3(std::cos(angle) * radius * r_, high * half_, std::sin(angle) * radius * r_);
    });
    form_.add(cells, pose);
  }

  void add_ribs(const Transform& pose, const Disc::Ribs& ribs) {
    form_.paint = PAINT;
    for (int i = 0; i < ribs.count; ++i) {
      // The foot is sunk 0.12 below the dish to leave no gap under the rib; the same 0.12 is added
      // back for the top, so rise counts from the dish itself.
      const double from = height_at(look_.disc.dish, ribs.from) - 0.12,
                   to = height_at(look_.disc.dish, ribs.to) - 0.12;
      const Polygon side{point({ribs.from, from}), point({ribs.to, to}),
                         point({ribs.to, to + 0.12 + ribs.rise * 0.55}),
                         point({ribs.from, from + 0.12 + ribs.rise})};
      form_.add(slab(side, ribs.width * r_, 0.003),
                pose * Transform{rotation(Angles{0, 360.0 * (i + 0.5) / ribs.count, 0}), {}});
    }
  }

  void add_bolts(const Transform& pose, const Disc::Bolts& bolts) {
    for (int i = 0; i < bolts.count; ++i) {
      const double angle = TAU * i / bolts.count, size = bolts.size * r_;
      const Transform seat =
          pose * at({bolts.at * r_ * std::cos(angle), height_at(look_.disc.dish, bolts.at) * half_,
                     bolts.at * r_ * std::sin(angle)});
      if (bolts.seats) {
        form_.paint = PAINT;
        // Sizes here are shares of the radius in both directions, so bolts keep their shape on
        // narrow and wide wheels alike. The boss is 0.5 of a size high, which is just how far the
        // head is raised below.
        form_.add(lathe({{1.9 * size, -0.3 * size}, {1.7 * size, 0.5 * size}, {0, 0.5 * size}}, 7), seat);
      }
      form_.paint = STEEL;
      form_.add(lathe({{size, -0.1 * size}, {0.92 * size, 0.9 * size}, {0, 0.95 * size}}, 6),
                seat * at({0, bolts.seats ? 0.5 * size : 0, 0}));
    }
  }

  void add_cap(const Transform& pose, const Disc::Cap& cap) {
    const double base = look_.disc.dish.front().y, top = std::min(base + cap.rise, 1.0);
    form_.paint = cap.steel ? STEEL : PAINT;
    // Begins a little under the dish, so the corners of the cap leave no slit. A dome keeps rising
    // to the middle; the other kind is flat from 0.86 of its radius, which gives the plug a level
    // seat.
    std::vector<Vec2> profile{point({cap.radius, base - 0.1}),
                              point({cap.radius * 0.97, lerp(base, top, 0.6)})};
    if (cap.dome) profile.push_back(point({cap.radius * 0.8, lerp(base, top, 0.88)}));
    if (!cap.dome) profile.push_back(point({cap.radius * 0.86, top}));
    profile.push_back({0, top * half_});
    form_.add(lathe(profile, form_.sides(cap.sides)), pose);
    if (cap.dome) return;
    form_.paint = STEEL;  // the filler plug
    form_.add(lathe({{0.2 * cap.radius * r_, top * half_},
                     {0.2 * cap.radius * r_, top * half_ + 0.004},
                     {0, top * half_ + 0.004}},
                    6),
              pose);
  }

  // What little is seen of a single wheel from within: dark, but for a painted rim.
  void add_back(const Transform& pose) {
    const double outer = look_.disc.dish.back().x + 0.03;
    if (!form_.full()) {
      // Road wheels make do with a single painted cone. The others get a painted ring and a dark
      // middle, which meet at `bend`.
      const bool many = look_.id.starts_with("RW");  // one colour has to do for both
      const Vec2 middle(0, -0.6 * half_), bend = many ? middle : point({outer, -0.45});
      form_.paint = PAINT;
      form_.add(lathe({bend, point({0.97, -0.95})}, sides()), pose);
      form_.paint = DARK;
      if (!many) form_.add(lathe({{0, bend.y}, bend}, sides()), pose);
      return;
    }
    form_.paint = DARK;
    form_.add(
        lathe(
            {{0, -0.8 * half_}, {0.24 * r_, -0.8 * half_}, {0.26 * r_, -0.35 * half_}, point({outer, -0.45})},
            form_.sides(20)),
        pose);
  }

  void add_rollers(double away) {
    form_.paint = STEEL;
    for (int i = 0; i < 6; ++i) {
      const double angle = TAU * i / 6;
      const Vec3 place(0.8 * r_ * std::cos(angle), 0, 0.8 * r_ * std::sin(angle));
      // Reaches from the middle of one disc to the middle of the other, so the narrowed ends are
      // buried in them.
      form_.add(
          lathe({{0.075 * r_, -away}, {0.09 * r_, -away * 0.6}, {0.09 * r_, away * 0.6}, {0.075 * r_, away}},
                9),
          at(place));
    }
  }

  int sides() const { return form_.full() ? 28 : 16; }  // an outline that changes is seen

  Form& form_;
  const WheelLook& look_;
  const TrackWheelCatalog::Model& model_;
  // r_ is read from model_ and has to stay declared after it. half_ is half the width of one disc,
  // not of the wheel, and is 0 until build sets it.
  double r_, half_ = 0;
};

}  // namespace

namespace {

// The id must have a look: the found place is dereferenced without a test for the end.
const WheelLook& look_of(std::string_view id) {
  return *std::ranges::find(wheel_looks(), id, &WheelLook::id);
}

// A drum with as much paint as the wheel. Its corners and its tyre are seen until it is a few pixels high.
void distant_wheel(Form& form, const TrackWheelCatalog::Model& model, bool few_pixels) {
  const int sides = few_pixels ? 6 : 8;
  // From very far the paint covers the whole face; nearer, it ends at 0.8 of the rim and a dark
  // ring surrounds it. Only the tread and the outer face are made.
  const double high = model.width / 2, rim = model.rubber > 0 ? 0.97 * model.radius : 0.94 * model.radius,
               disc = few_pixels ? rim : 0.8 * rim;
  form.paint = model.rubber > 0 ? RUBBER : STEEL;
  form.add(lathe({{rim, -high}, {rim, high}}, sides));
  form.paint = DARK;
  if (!few_pixels) form.add(lathe({{rim, high}, {disc, high}}, sides));
  form.paint = {&WHEEL, {0.7, 0.7, 0.68, 1}};
  form.add(lathe({{disc, high}, {0, high}}, sides));
  form.place(ALONG_X);
}

// One looks through its windows into the dark.
void darken_windows(Form& form, const Disc::Windows& windows) {
  constexpr double DARK_SHARE = 0.75;
  // The share of the disc's area that is open. Windows from 0.4 to 0.8 with a rim of 0.3 give 0.7
  // * 0.48 = 0.336, so paint is darkened by about 0.25; bare tyres stay as they are.
  const double open = (1 - windows.rim) * (windows.to * windows.to - windows.from * windows.from);
  if (windows.count > 0)
    form.repaint(WHEEL, [&](const Color& own) { return own.darkened(own.a > 0 ? DARK_SHARE * open : 0); });
}

// Takes the form by value and hands it back, so the caller moves it in and assigns the result.
// Hidden faces go first, to keep them out of the later steps.
Form finished(Form form) {
  form.drop_hidden();
  form.shade(0.6, false);
  form.fill(Vec3(1, 2, 2), false);
  return form;
}

}  // namespace

void road_wheel(Form& form, std::string_view id, bool twin) {
  WheelBuilder(form, look_of(id)).build(twin);
}

void make_wheels() {
  for (const TrackWheelCatalog::Model& model : TrackWheelCatalog::MODELS) {
    for (const bool twin : {false, true}) {
      // Each model gets the variant it is listed with; road wheels get the other one too.
      if (twin != model.paired && !model.id.starts_with("RW")) continue;
      Form whole, middle(Detail::MIDDLE), far(Detail::FAR), round, distant;
      for (Form* form : {&whole, &middle, &far}) road_wheel(*form, model.id, twin);
      distant_wheel(round, model, false);
      distant_wheel(distant, model, true);
      for (Form* form : {&whole, &middle, &far, &round, &distant}) *form = finished(std::move(*form));
      // The full form is the measure here, so it has to be finished before. The windows are
      // darkened only after the match, which therefore does not see that darkening.
      for (Form* form : {&middle, &far, &round, &distant}) form->match_light(whole, RIGHT);
      for (Form* form : {&round, &distant}) darken_windows(*form, look_of(model.id).disc.windows);
      // The listed variant has the plain name. A paired road wheel is saved without a suffix and
      // as \"-single\", an unpaired one without a suffix and as \"-twin\".
      const char* variant = twin == model.paired ? "" : twin ? "-twin" : "-single";
      // Road wheels are many, and return rollers are much wider than high.
      const bool many = model.id.starts_with("RW");
      const double size = model.id.starts_with("RR") ? 0.65 : 1;
      // The limits must rise from form to form. For a return roller they are 0.015, 0.0234, 0.0975
      // and 0.195.
      save_model(Text::format("%s%s%s.glb", TrackWheelCatalog::DIRECTORY, model.id, variant), whole,
                 {{&middle, many ? 0.0105 : 0.015},
                  {&far, 0.036 * size},
                  {&round, 0.15 * size},
                  {&distant, 0.3 * size}});
    }
  }
}

}  // namespace tess
