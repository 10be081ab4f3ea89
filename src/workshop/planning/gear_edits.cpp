// The wheels of a tracked running gear.

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/running/running_gear_issues.hpp"
#include "vehicle/running/track_wheels.hpp"
#include "vehicle/running/wheels.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/twins.hpp"

namespace tess::Edit {

namespace {

constexpr std::array SIDES{0, 1};

// Answers the design's own list: clearing it or pushing to it changes the design.
Array wheels_of(const Dict& design, int side) {
  return design.array("wheels").array(side);
}

// Lays a side out evenly. The wheels that are there keep their rank, as far as they find room.
void lay_out(Array wheels, const Dict& running, int count) {
  // `count` must be at least 2, since the shares are reckoned over count − 1 gaps. The old wheels
  // are put aside before the list is cleared; those that are kept go back in with a new z.
  std::vector<Dict> before;  // front to back
  for (const Dict& wheel : records(wheels)) before.push_back(wheel);
  std::ranges::stable_sort(before, {}, [](const Dict& wheel) { return wheel.real("z"); });
  wheels.clear();

  const int last = count - 1, last_before = int(before.size()) - 1;
  for (int i = 0; i < count; ++i) {
    const double share = double(i) / last;
    const int rank = int(std::round(share * last_before));
    // When wheels are added, several places can round to the same old rank; the old wheel goes
    // only to the place that its rank maps back to. From 3 to 5 wheels the old ones take places 0,
    // 2 and 4, and new ones fill 1 and 3. From 5 to 3 the ranks 0, 2 and 4 stay.
    const auto is_its_place = [&] {
      return i == int(std::round(double(rank) * last / std::max(1, last_before)));
    };
    const bool keeps = !before.empty() && (last <= last_before || is_its_place());
    Dict wheel = keeps ? before[rank] : TrackWheels::new_road_wheel(running.real("layout_radius", 0.36));
    // With a spacing of 0.8, five wheels stand at −0.4, −0.2, 0, 0.2 and 0.4 of the hull's length.
    wheel.set("z", (share - 0.5) * running.real("layout_spacing", 0.8));
    wheels.push(wheel);
  }
}

// On a short hull the usual wheels would run into each other: they are smaller, and fewer.
void fit_radius(const Dict& design) {
  constexpr double LEAST = 0.18, SHARE = 0.49;  // m; of the way from one axle to the next
  Dict running = design.dict("running");
  const double along = SHARE * running.real("layout_spacing", 0.8) * design.dict("hull").real("length");
  const double usual = std::round(running.real("layout_count", 8));
  // On a hull of 3 m with a spacing of 0.8, `along` is 1.176 m. Radii of 0.18 m allow 6 gaps, so 7
  // wheels instead of 8, and a radius of 0.36 m falls to 1.176 / 6 = 0.196 m.
  const double count = clamp(std::floor(along / LEAST) + 1, 2, usual);
  if (count < usual) running.set("layout_count", count);
  const double most = along / (count - 1);
  if (running.real("layout_radius", 0.36) > most) running.set("layout_radius", most);
}

// Its end wheels come with the second road wheel.
void complete_track(const Dict& design, int side) {
  // Exactly 2, so that a third wheel doesn't install the ends again.
  if (wheels_of(design, side).size() == 2 && design.array("tracks").flag(side))
    TrackWheels::install_track(design, side);
}

}  // namespace

namespace {

void complete_gear(const Dict& design) {
  const Dict running = design.dict("running");
  for (const int side : SIDES) {
    // Asked before wheels and suspension change, so the answer is about the gear as it was found.
    const bool complete = TrackWheels::has_belt(design, side);
    const Array wheels = wheels_of(design, side);
    if (wheels.size() < 2) lay_out(wheels, running, int(std::round(running.real("layout_count", 8))));
    design.array("suspension").set(side, true);
    if (!complete) TrackWheels::install_track(design, side);
  }
}

// How a new gear stands beside the hull.
struct Stance {
  double length = 1;   // share of the usual
  bool moves = false;  // sideways, to the hull
  bool low = false;    // its ends are below the hull's step
};

void lower_ends(const Dict& design) {
  constexpr double BELT = 0.08, LEAST = 0.05;  // m above the wheels; of lift
  const Dict hull = design.dict("hull");
  Dict running = design.dict("running");
  // Reckoned from the middle of the hull: with a height of 1.2 m and the shoulder at 0.7 the step
  // is 0.24 m up.
  const double step = hull.real("height") * (hull.real("shoulder") - 0.5);
  const double room = step - BELT - Design::suspension_height(design) + running.real("rest");
  for (const std::string end : {"drive", "idler"}) {
    const double lift = running.real(end + "_lift"), most = room - running.real(end + "_radius");
    // A lift of 0.30 m with 0.18 m to spare becomes 0.18 m; with nothing to spare it becomes 0.05
    // m.
    running.set(end + "_lift", clamp(most, LEAST, lift));
  }
}

void new_gear(const Dict& design, const Stance& stance) {
  constexpr double BESIDE = 0.13, NEAREST = 0.75, FARTHEST = 2.8;  // m from the hull's side; from its middle
  // Writes to the design's own settings, so the order counts: the spacing is scaled before
  // fit_radius() derives count and radius from it, and complete_gear() lays the wheels out by the
  // results.
  Dict running = design.dict("running");
  running.set("layout_spacing", running.real("layout_spacing", 0.8) * stance.length);
  running.set("end_gap", running.real("end_gap", 0.6) * stance.length);
  if (stance.low) lower_ends(design);
  // A hull 2.0 m wide gives an offset of 1.13 m; one of 1.0 m would give 0.63 m and is held at
  // 0.75 m.
  if (stance.moves)
    running.set("offset", clamp(Design::hull_width_at_tracks(design) / 2 + BESIDE, NEAREST, FARTHEST));
  fit_radius(design);
  complete_gear(design);
}

bool misses_hull(const Issue& issue) {  // a whole side or its end wheels, not one road wheel
  return issue.page == "running" && !issue.blocking && issue.index < 0;
}

// The usual gear may reach beyond a hull that narrows towards its ends, and stand in one that is wide or
// away from one that is narrow.
Stance fitting_stance(const Dict& design) {
  constexpr double SHORTER = 0.05, SHORTEST = 0.65;
  // A shallow copy is enough to swap whole lists for empty ones without touching the design. The
  // parts in them then can't add to the issues that are counted.
  Dict bare = design.shallow();
  for (const char* list : {"modules", "guns", "turrets", "armor", "accessories", "hatches", "optics"})
    bare.set(list, Array());
  std::ptrdiff_t fewest = PTRDIFF_MAX;
  Stance best;
  for (double length = 1; length > SHORTEST; length -= SHORTER) {
    // Goes from the least change to the greatest at each length. As only fewer faults replace the
    // best, a tie goes to the longer and less altered gear.
    for (const auto& [moves, low] : {std::pair(false, false), {true, false}, {true, true}}) {
      const Stance stance{length, moves, low};
      const Dict trial = bare.copy();
      new_gear(trial, stance);
      const std::ptrdiff_t faults = std::ranges::count_if(Design::inspect(trial), misses_hull);
      if (faults >= fewest) continue;
      fewest = faults;
      best = stance;
      if (faults == 0) return best;
    }
  }
  return best;
}

}  // namespace

// A new gear is fitted only if both sides are bare. Once there is a wheel, the settings for the
// layout stay and only what is missing is added.
void generate_gear(Dict design) {
  if (wheels_of(design, 0).empty() && wheels_of(design, 1).empty())
    new_gear(design, fitting_stance(design));
  else
    complete_gear(design);
}

void remove_gear(Dict design, int side) {
  design.array("tracks").set(side, false);
  design.array("suspension").set(side, false);
  wheels_of(design, side).clear();
  TrackWheels::clear_side(design.dict("running"), side);
}

// Bare sides stay bare. A side that had a single wheel gets its end wheels here if its track is
// on, as its second road wheel has just come.
void set_gear_count(Dict design, double count) {
  Dict running = design.dict("running");
  running.set("layout_count", count);
  for (const int side : SIDES) {
    const Array wheels = wheels_of(design, side);
    const std::size_t before = wheels.size();
    if (before == 0 || before == std::size_t(count)) continue;
    lay_out(wheels, running, int(count));
    if (before == 1 && design.array("tracks").flag(side)) TrackWheels::install_track(design, side);
  }
}

void redistribute_wheels(Dict design, int side) {
  const Array wheels = wheels_of(design, side);
  // A single wheel has no gap to even out, and lay_out() would divide by 0. The count stays, so
  // each wheel keeps its rank.
  if (wheels.size() >= 2) lay_out(wheels, design.dict("running"), int(wheels.size()));
}

void update_gear_spread(Dict design, double spread) {
  // Scales the positions instead of laying them out anew, so uneven gaps keep their proportions.
  // LEAST keeps both divisions from 0.
  constexpr double END = 0.49, LEAST = 0.01;  // shares of the hull's length
  Dict running = design.dict("running");
  const double factor = spread / std::max(LEAST, running.real("layout_spacing", 0.8));
  for (const int side : SIDES) {
    double outermost = LEAST;
    for (const Dict& wheel : records(wheels_of(design, side)))
      outermost = std::max(outermost, std::abs(wheel.real("z")));
    // From a spacing of 0.8 to 1.0 the factor is 1.25. An outermost wheel at 0.42 would land at
    // 0.525, so the scale is cut to 0.49 / 0.42 and it stops at 0.49.
    const double scale = std::min(factor, END / outermost);
    for (Dict wheel : records(wheels_of(design, side)))
      wheel.set("z", clamp(wheel.real("z") * scale, -END, END));
  }
  running.set("layout_spacing", spread);
}

// ---- Single wheels

int wheel_peer(const Dict& design, int side, int index) {
  // A wheel with a pair number matches only the same number. One without matches an unpaired wheel
  // at nearly the same z, or else the one at the same index if both sides have equally many. −1
  // means there is none.
  constexpr double NEAR = 0.012;  // share of the hull's length
  const Array own = wheels_of(design, side), others = wheels_of(design, 1 - side);
  const Dict wheel = own.dict(index);
  const double pair = pair_of(wheel);
  for (int i = 0; i < int(others.size()); ++i) {
    const Dict other = others.dict(i);
    if (pair_of(other) != pair) continue;
    if (pair != 0 || std::abs(other.real("z") - wheel.real("z")) < NEAR) return i;
  }
  const bool same_rank = pair == 0 && own.size() == others.size() && pair_of(others.dict(index)) == 0;
  return same_rank ? index : -1;
}

void mirror_wheel(Dict design, int side, int index) {
  Array others = wheels_of(design, 1 - side);
  // Has to come before the wheel gets a pair number: with one, it would no longer match an
  // unpaired wheel by its place.
  const int peer = wheel_peer(design, side, index);
  if (peer < 0 && others.size() >= Design::MAX_WHEELS) return;
  Dict wheel = wheels_of(design, side).dict(index);
  // The number has to be new on both sides, hence the higher of the two.
  if (pair_of(wheel) == 0)
    wheel.set("pair", std::max(next_pair(wheels_of(design, 0)), next_pair(wheels_of(design, 1))));
  if (peer >= 0) {
    others.set(peer, wheel.copy());
  } else {
    others.push(wheel.copy());
    complete_track(design, 1 - side);
  }
}

void remove_wheel(Dict design, int side, int index, bool mirror) {
  // Looked up first, because removing a wheel shifts the indices and counts that the search goes
  // by.
  const int peer = mirror ? wheel_peer(design, side, index) : -1;
  if (peer >= 0) wheels_of(design, 1 - side).remove(peer);
  wheels_of(design, side).remove(index);
}

// Counts from 1 with at least two digits, as in 01; a count of 0 gives no labels.
std::vector<std::string> numbered(int count, std::string_view prefix) {
  std::vector<std::string> labels;
  for (int i = 1; i <= count; ++i) labels.push_back(Text::format("%s %02d", prefix, i));
  return labels;
}

}  // namespace tess::Edit
