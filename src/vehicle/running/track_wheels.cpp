/*
 * Keeps the records of a tracked side's wheels: reads them with fallbacks, fills in defaults, lays
 * out rows of road wheels, swaps models and checks loaded values. Dicts are handles, so functions
 * that take one by value still write into the design. Sprocket, idler and rollers stand in one
 * fixed-size list a side, which fixed_record finds and, when asked, creates. Road wheels stand in
 * a list of their own that may have any length here. Setup goes through install_default, and the
 * checks at the end expect the same list shape that fixed_record builds.
 */
#include "vehicle/running/track_wheels.hpp"

#include <algorithm>
#include <cmath>

#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/running/power.hpp"

namespace tess::TrackWheels {

namespace {

constexpr int FIXED = MAX_ROLLERS + 2;  // records of a side: sprocket, idler, rollers
constexpr double MOST_TRIM = 0.36;      // m; the garage offers all of it, or 0.22 for road wheels

// Overwrites the model and drops gap and rubber, but leaves a stored radius, width or trim as it
// was. It asks for creation, so it also works on a running gear that has no end wheels yet.
void install_default(Dict running, int side, Role role, int slot = 0) {
  Dict wheel = fixed_record(running, side, role, slot, true);
  wheel.set("model", DEFAULT_MODELS[role]);
  wheel.remove("gap");
  wheel.remove("rubber");
}

// The sprocket's own radius comes first, then the shared drive_radius, then 0.43 m.
double fixed_radius(const Dict& running, int side) {
  return fixed_record(running, side, Role::DRIVE).real("radius", running.real("drive_radius", 0.43));
}

}  // namespace

// ---- Records

int fixed_index(Role role, int slot) {
  // Sprocket 0, idler 1, rollers from 2 on, the order that valid_side checks; roller slot 2 gives
  // 4. The slot counts for rollers alone, and road wheels have no place in this list.
  return int(role) - 1 + (role == Role::ROLLER ? slot : 0);
}

Dict fixed_record(Dict running, int side, Role role, int slot, bool create) {
  // Both sides are built at once, each with all its places, because valid_running accepts nothing
  // less.
  if (create && !running.has("end_wheels")) {
    Array sides{Array(), Array()};
    // Each place gets a Dict of its own; one shared handle would make all the places the same
    // wheel.
    for (const Value& wheels : sides)
      for (int i = 0; i < FIXED; ++i) wheels.array().push(Dict());
    running.set("end_wheels", sides);
  }
  return running.array("end_wheels").array(side).dict(fixed_index(role, slot));
}

Dict new_road_wheel(double radius) {
  return {{"y", 0.0}, {"radius", radius}, {"model", DEFAULT_MODELS[Role::ROAD]}};
}

bool has_belt(const Dict& design, int side) {
  return design.array("tracks").flag(side) && design.array("wheels").array(side).size() >= 2;
}

// The stored count may be a fraction or out of range: 2.6 gives 3 and 9 gives 4. Loops over
// rollers use this result, which keeps their slots within the fixed list.
int roller_count(const Dict& running) {
  return int(clamp(std::round(running.real("return_rollers")), 0, MAX_ROLLERS));
}

int wheel_count(const Dict& design, Role role, int side) {
  if (role == Role::ROAD) return int(design.array("wheels").array(side).size());
  // Without a belt the end wheels count as none, even if their records are still stored.
  if (!has_belt(design, side)) return 0;
  return role == Role::ROLLER ? roller_count(design.dict("running")) : 1;
}

// Doesn't look at the number of road wheels itself; the belt exists only once there are two, which
// is when Design::add_wheel calls this.
void install_track(Dict design, int side) {
  design.array("tracks").set(side, true);
  const Dict running = design.dict("running");
  install_default(running, side, Role::DRIVE);
  install_default(running, side, Role::IDLER);
  for (int slot = 0; slot < roller_count(running); ++slot) install_default(running, side, Role::ROLLER, slot);
}

void set_roller_count(Dict design, double count) {
  Dict running = design.dict("running");
  // Read before the new count is stored, so that only added rollers get defaults. Going from 2 to
  // 4 sets up slots 2 and 3; going from 4 to 2 touches no record and leaves those two stored.
  const int before = roller_count(running);
  running.set("return_rollers", count);
  for (const int side : {0, 1}) {
    // A side without a belt gets its rollers later, from install_track.
    if (!has_belt(design, side)) continue;
    for (int slot = before; slot < roller_count(running); ++slot)
      install_default(running, side, Role::ROLLER, slot);
  }
}

void clear_side(Dict running, int side) {
  // Empties the records in place: the list must keep its length to pass valid_side.
  for (Dict wheel : records(running.array("end_wheels").array(side))) wheel.clear();
  // 0 is FOLLOW_WHEELS.
  if (running.has("wheel_arrangement")) running.array("wheel_arrangement").set(side, 0.0);
}

// ---- Measures

double road_width(const Dict& running, const Dict& wheel) {
  return wheel.real("width", running.real("width") * Power::wheel(running, wheel).width_scale);
}

double fixed_width(const Dict& running, const Dict& wheel) {
  // A track of 0.5 m gives 0.36 m.
  return wheel.real("width", 0.72 * running.real("width"));
}

double drive_radius(const Dict& running) {
  return (fixed_radius(running, 0) + fixed_radius(running, 1)) / 2;
}

// The wheel's own disc_layout outranks its catalog model. With neither a layout nor a known model
// it counts as a single disc.
bool paired(const Dict& wheel) {
  const std::string layout = wheel.text("disc_layout");
  if (!layout.empty()) return layout == "twin";
  const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(wheel.text("model"));
  return model && model->paired;
}

// The gap is a share of the half width. Center 1.5, width 0.4 and gap 0.25 give an inner edge of
// 0.05 from the center, so discs from 1.3 to 1.45 and from 1.55 to 1.7. A wheel without a model is
// one span, whatever its layout says.
std::vector<Vec2> wheel_spans(double center, double width, const Dict& wheel) {
  const double half = width / 2;
  if (wheel.text("model").empty() || !paired(wheel)) return {{center - half, center + half}};
  const double inner = half * wheel.real("gap", TrackWheelCatalog::NEUTRAL_GAP);
  return {{center - half, center - inner}, {center + inner, center + half}};
}

// ---- Arrangement

Arrangement arrangement(const Dict& running, int side) {
  // 0 to 3 are the four values of Arrangement, the range that valid_running admits too.
  return static_cast<Arrangement>(running.array("wheel_arrangement")[side].whole(0, 0, 3));
}

void set_arrangement(Dict design, int side, Arrangement arrangement) {
  Dict running = design.dict("running");
  if (!running.has("wheel_arrangement")) running.set("wheel_arrangement", Array{0.0, 0.0});
  running.array("wheel_arrangement").set(side, double(arrangement));
  // These two only store the choice; widths, layouts and trims of the wheels stay as they are.
  if (arrangement == Arrangement::FOLLOW_WHEELS || arrangement == Arrangement::CENTERED) return;

  std::vector<Dict> row;  // front to back
  for (const Dict& wheel : records(design.array("wheels").array(side))) row.push_back(wheel);
  // Even and odd below mean the place along the hull, not in the list. Wheels at the same z keep
  // their list order. The rows hold handles, so the merges reach the design.
  std::ranges::stable_sort(row, {}, [](const Dict& wheel) { return wheel.real("z"); });

  const double track = running.real("width");
  for (std::size_t i = 0; i < row.size(); ++i) {
    Dict wheel = row[i];
    const bool even = i % 2 == 0;
    // wheel_spans ignores a twin layout on a wheel without a model.
    if (!wheel.has("model")) wheel.set("model", "RW04");
    if (arrangement == Arrangement::OVERLAPPING) {
      // Even wheels go outward, odd ones inward. For a track of 0.5 m they shift by 0.1225 and are
      // 0.16 wide, so each row begins 0.0425 from the middle and the rows pass each other.
      const double aside = std::min(0.22, 0.245 * track);
      wheel.merge({{"disc_layout", "single"}, {"width", 0.32 * track}, {"x_trim", even ? aside : -aside}});
    } else if (even) {
      // The widest gap lets the odd single discs run between the twins: for a track of 0.5 m the
      // twins' inner edges lie 0.11 from the middle, and a single disc reaches only 0.07.
      wheel.merge({{"disc_layout", "twin"}, {"width", 0.92 * track}, {"gap", GAP_MAX}, {"x_trim", 0.0}});
    } else {
      wheel.merge({{"disc_layout", "single"}, {"width", 0.28 * track}, {"x_trim", 0.0}});
    }
  }
}

// ---- Model swaps

namespace {

bool set_model(Dict wheel, std::string_view id, bool uniform) {
  // A real copy, since the handle itself would change along with the wheel and always compare
  // equal.
  const Dict before = wheel.copy();
  if (id.empty())
    wheel.remove("model");
  else
    wheel.set("model", id);
  if (const TrackWheelCatalog::Model* model = TrackWheelCatalog::find(id); model && uniform) {
    wheel.set("radius", model->radius);
    wheel.set("width", model->width);
  }
  return !(wheel == before);
}

}  // namespace

int apply_model(Dict design, const WheelPick& pick, Scope scope, std::string_view id, bool uniform) {
  const bool every = scope == Scope::SIDE || scope == Scope::VEHICLE;
  const bool both_sides = scope == Scope::MIRROR || scope == Scope::VEHICLE;
  int changed = 0;
  for (const int side : {pick.side, 1 - pick.side}) {
    if (side != pick.side && !both_sides) continue;
    // Road wheels of the two sides needn't match by slot, so the other side uses the peer; −1
    // matches no slot and changes nothing there. End wheels have the same slot on both sides.
    const int chosen = pick.role == Role::ROAD && side != pick.side ? pick.peer : pick.slot;
    for (int slot = 0; slot < wheel_count(design, pick.role, side); ++slot) {
      if (!every && slot != chosen) continue;
      // Taking a model away needs no new records, so only a real id creates them.
      const Dict wheel = pick.role == Role::ROAD
                             ? design.array("wheels").array(side).dict(slot)
                             : fixed_record(design.dict("running"), side, pick.role, slot, !id.empty());
      changed += set_model(wheel, id, uniform);
    }
  }
  return changed;
}

// ---- Checks

bool valid_part(const Dict& wheel, Role role) {
  constexpr Rule RULES[]{{"model", Rule::TEXT, Rule::OPTIONAL},
                         {"disc_layout", Rule::TEXT, Rule::OPTIONAL},
                         {"width", Rule::REAL, 0.07, 0.91, Rule::OPTIONAL},
                         {"gap", Rule::REAL, GAP_MIN, GAP_MAX, Rule::OPTIONAL},
                         {"rubber", Rule::REAL, RUBBER_MIN, RUBBER_MAX, Rule::OPTIONAL},
                         {"x_trim", Rule::REAL, -MOST_TRIM, MOST_TRIM, Rule::OPTIONAL},
                         {"rest_trim", Rule::REAL, -MOST_TRIM, MOST_TRIM, Rule::OPTIONAL}};
  if (!fits(wheel, RULES)) return false;
  const std::string model = wheel.text("model"), layout = wheel.text("disc_layout");
  // The prefix ties a model to its role: a roller's id is refused on a sprocket even though the
  // catalog knows it.
  if (!model.empty() &&
      !(model.starts_with(TrackWheelCatalog::PREFIXES[role]) && TrackWheelCatalog::find(model)))
    return false;
  // Only road wheels may choose a disc layout.
  return layout.empty() || (role == Role::ROAD && (layout == "single" || layout == "twin"));
}

namespace {

bool valid_fixed(const Value& wheel, Role role) {
  const Vec2 radius = role == Role::ROLLER ? Vec2(0.09, 0.28) : Vec2(0.22, 0.68);
  const Rule rules[]{{"radius", Rule::REAL, radius.x, radius.y, Rule::OPTIONAL},
                     {"y_trim", Rule::REAL, -MOST_TRIM, MOST_TRIM, Rule::OPTIONAL},
                     {"z_trim", Rule::REAL, -MOST_TRIM, MOST_TRIM, Rule::OPTIONAL}};
  return wheel.is_dict() && valid_part(wheel.dict(), role) && fits(wheel.dict(), rules);
}

bool valid_side(const Value& wheels) {
  // The full length is required even with fewer rollers in use, and unused places are checked as
  // well.
  if (!wheels.is_array() || wheels.array().size() != FIXED) return false;
  for (int i = 0; i < FIXED; ++i) {
    const Role role = i == 0 ? Role::DRIVE : i == 1 ? Role::IDLER : Role::ROLLER;
    if (!valid_fixed(wheels.array()[i], role)) return false;
  }
  return true;
}

}  // namespace

// Both lists may be missing, but one that is there must cover both sides.
bool valid_running(const Dict& running) {
  constexpr Rule RULES[]{{"rear_drive", Rule::FLAG, Rule::OPTIONAL},
                         {"wheel_arrangement", Rule::LIST, Rule::OPTIONAL},
                         {"end_wheels", Rule::LIST, Rule::OPTIONAL}};
  if (!fits(running, RULES)) return false;
  if (running.has("wheel_arrangement")) {
    const Array sides = running.array("wheel_arrangement");
    if (sides.size() != 2 || !whole_within(sides[0], 0, 3) || !whole_within(sides[1], 0, 3)) return false;
  }
  if (!running.has("end_wheels")) return true;
  const Array sides = running.array("end_wheels");
  return sides.size() == 2 && valid_side(sides[0]) && valid_side(sides[1]);
}

}  // namespace tess::TrackWheels
