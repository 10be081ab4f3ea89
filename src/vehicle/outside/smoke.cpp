/*
 * Turns the stored settings of smoke launchers into tube positions, size, mass and a choice of
 * tubes to fire, and keeps those settings consistent. Readers fall back to default records where
 * none is stored, while the editing calls store one first so that changes last. Records are passed
 * by value yet edited in place, so a Dict or Array acts here as a handle to shared data. Size and
 * mass both rest on the tubes that arrangement lays out afresh from the record. Firing keeps no
 * state: it picks from the list of ready tubes in the order the caller gives.
 */
#include "vehicle/outside/smoke.hpp"

#include <algorithm>
#include <set>

#include "engine/core/text.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"

namespace tess::Smoke {

namespace {

using enum Rule::Kind;

// Built anew on each call, so a launcher that stores the result can be edited without touching
// another's settings.
Dict launcher_defaults() {
  return {{"pattern", 0.0}, {"count", 4.0},   {"arrangement", 0.0}, {"spacing", 0.182},
          {"fan", 32.0},    {"azimuth", 0.0}, {"elevation", 31.0},  {"group", 1.0},
          {"bank", 0.0},    {"name", ""},     {"mirrored", false},  {"tubes", Array()}};
}

Dict profile_defaults() {
  return {{"mode", double(Mode::ALTERNATE)}, {"batch", 2.0}, {"single", 0.0}, {"steps", Array()}};
}

// Offsets in x, y and z, then yaw and pitch, then whether the tube is loaded. arrangement and
// mirror_config read them by position.
Array plain_trim() {
  return {0.0, 0.0, 0.0, 0.0, 0.0, true};
}

// For reading: defaults returned here are not stored in the launcher, so an edit to them would be
// lost. Edits go through configure.
Dict settings_of(const Dict& launcher) {
  return launcher.has("smoke") ? launcher.dict("smoke") : launcher_defaults();
}

bool valid_trim(const Value& value) {
  const Array trim = value.array();
  if (!value.is_array() || trim.size() != 6 || trim[5].kind() != Kind::BOOL) return false;
  for (int i = 0; i < 5; ++i) {
    // Entries 0 to 2 are offsets and 3 to 4 angles: at i = 2 the bound is 0.85 m, at i = 3 it is
    // 75°.
    const double most = i < 3 ? 0.85 : 75;  // m, °
    if (!real_within(trim[i], -most, most)) return false;
  }
  return true;
}

// A pair of launcher id and tube index. The index counts from 0, so 15 is the highest.
bool valid_tube_reference(const Value& value) {
  const Array reference = value.array();
  return value.is_array() && reference.size() == 2 && is_id(reference[0]) &&
         whole_within(reference[1], 0, MAX_TUBES - 1);
}

// A step without tubes passes, since all_of holds for an empty list; prune keeps such a step too.
bool valid_step(const Value& value) {
  constexpr Rule RULES[]{{"delay", REAL, 0.15, 3}, {"tubes", LIST}};
  const Array tubes = value.dict().array("tubes");
  return fits(value.dict(), RULES) && tubes.size() <= 64 && std::ranges::all_of(tubes, valid_tube_reference);
}

bool valid_profile(const Value& value) {
  constexpr Rule RULES[]{
      {"mode", WHOLE, 0, MODES.size() - 1}, {"batch", WHOLE, 1, MAX_TUBES}, {"steps", LIST}};
  const Dict profile = value.dict();
  const Value& single = profile["single"];
  // The two side markers are negative numbers, not launcher ids, so they are accepted apart from
  // the id check.
  const bool side = single.is_whole() && (single.whole() == LEFT_ONLY || single.whole() == RIGHT_ONLY);
  const Array steps = profile.array("steps");
  return fits(profile, RULES) && (side || is_id(single, 0)) && steps.size() <= 32 &&
         std::ranges::all_of(steps, valid_step);
}

}  // namespace

// ---- Records

Dict configure(Dict launcher) {
  if (!launcher.has("smoke")) launcher.set("smoke", launcher_defaults());
  return launcher.dict("smoke");
}

Dict profile(const Dict& design, int group) {
  // An empty record counts as none. The defaults are handed out without being stored in the
  // design.
  const Dict stored = design.dict("smoke_profiles").dict(std::to_string(group));
  return stored.empty() ? profile_defaults() : stored;
}

Dict edit_profile(Dict design, int group) {
  Dict profiles = design.make_dict("smoke_profiles");
  const std::string key = std::to_string(group);
  if (!profiles.has(key)) profiles.set(key, profile_defaults());
  return profiles.dict(key);
}

// The id is part of both forms, so launchers that share a name can still be told apart: name A
// with id 3 gives A · 03.
std::string group_name(const Dict& launcher) {
  const std::string name = settings_of(launcher).text("name");
  const int id = id_of(launcher);
  return name.empty() ? Text::format("发射组 %02d", id) : Text::format("%s · %02d", name, id);
}

int bank(const Dict& launcher, double local_x) {
  constexpr double MIDDLE = 0.08;  // m to each side
  const std::int64_t stored = settings_of(launcher)["bank"].whole(0, 0, 3);
  if (stored > 0) return int(stored);
  return local_x < -MIDDLE ? 1 : local_x > MIDDLE ? 2 : 3;
}

bool valid_part(const Dict& launcher) {
  constexpr Rule RULES[]{{"pattern", WHOLE, 0, PATTERNS.size() - 1},
                         {"count", WHOLE, 1, MAX_TUBES},
                         {"arrangement", WHOLE, 0, ARRANGEMENTS.size() - 1},
                         {"spacing", REAL, 0.13, 0.48},
                         {"fan", REAL, 0, 120},
                         {"azimuth", REAL, -180, 180},
                         {"elevation", REAL, -15, 75},
                         {"group", WHOLE, 1, MAX_GROUP},
                         {"bank", WHOLE, 0, BANKS.size() - 1},
                         {"name", TEXT},
                         {"mirrored", FLAG},
                         {"tubes", LIST}};
  const Dict smoke = launcher.dict("smoke");
  const Array tubes = smoke.array("tubes");
  // The number of trims is not compared with the tube count: arrangement gives tubes without a
  // trim a plain one and ignores any surplus.
  return is_id(launcher["id"]) && fits(smoke, RULES) && Text::length(smoke.text("name")) <= 18 &&
         tubes.size() <= MAX_TUBES && std::ranges::all_of(tubes, valid_trim);
}

// Profiles refer to launchers by id, so two launchers with the same id fail the check.
bool valid_profiles(const Value& profiles, const Array& accessories) {
  std::set<int> ids;
  for (const Dict& part : records(accessories))
    if (part.is("type", KIND) && !ids.insert(id_of(part)).second) return false;
  return profiles.is_dict() && profiles.dict().size() <= MAX_GROUP &&
         std::ranges::all_of(profiles.dict(), [](const Dict::Entry& entry) {
           // The keys are group numbers written as text, so a key that does not parse as a whole
           // number is refused.
           const std::optional<std::int64_t> group = Text::to_whole(entry.key.text());
           return group && *group >= 1 && *group <= MAX_GROUP && valid_profile(entry.value);
         });
}

// Drops references that no longer lead to a tube of the profile's own group, as after a launcher
// is removed, regrouped or given fewer tubes.
void prune(Dict design) {
  const auto tubes_of = [&](std::int64_t id, int group) {  // 0 unless it belongs to the group
    for (const Dict& launcher : records(design, "accessories")) {
      const Dict smoke = launcher.dict("smoke");
      if (!launcher.is("type", KIND) || launcher.whole("id") != id) continue;
      return smoke.whole("group") == group ? smoke.whole("count") : 0;
    }
    // The cast matters: the lambda's return type is deduced, so both returns must have the same
    // one.
    return std::int64_t(0);
  };
  for (const auto& [key, value] : design.dict("smoke_profiles")) {
    const int group = int(Text::to_whole(key.text()).value_or(0));
    Dict profile = value.dict();
    const std::int64_t single = profile.whole("single");
    // 0 and the negative side markers name no launcher and stay. A lost id becomes 0, with which
    // choose_single takes the first ready tube.
    if (single > 0 && tubes_of(single, group) == 0) profile.set("single", 0.0);

    Array steps = profile.array("steps");
    // Runs backwards, so that removing an entry does not shift those still to be visited.
    for (std::size_t i = steps.size(); i-- > 0;) {
      Array tubes = steps.dict(i).array("tubes");
      if (tubes.empty()) continue;  // still being composed
      for (std::size_t j = tubes.size(); j-- > 0;) {
        const Array reference = tubes.array(j);
        // With a count of 4, indices 0 to 3 stay and 4 goes. A missing launcher counts 0 tubes, so
        // its references go too.
        if (reference.whole(1) >= tubes_of(reference.whole(0), group)) tubes.remove(j);
      }
      // Emptied by the loop above, unlike the steps skipped before it.
      if (tubes.empty()) steps.remove(i);
    }
  }
}

// Flips the values that the copy already holds, so the source's settings must be in it beforehand;
// just the name is read from the source.
void mirror_config(const Dict& source, Dict copy) {
  Dict smoke = configure(copy);
  const std::int64_t bank = smoke.whole("bank");
  smoke.set("azimuth", -smoke.real("azimuth"));
  smoke.set("mirrored", !smoke.flag("mirrored"));
  // 3 − bank swaps 1 and 2. Banks 0 and 3 belong to no side and stay.
  if (bank == 1 || bank == 2) smoke.set("bank", double(3 - bank));
  // Sideways offset and yaw change sign; height, depth and pitch look the same in a mirror.
  for (const Value& tube : smoke.array("tubes")) {
    Array trim = tube.array();
    trim.set(0, -trim.real(0));
    trim.set(3, -trim.real(3));
  }
  smoke.set("name", settings_of(source).text("name"));
}

// The list has no gaps, so it is filled with plain trims up to the wanted tube: asking an empty
// list for tube 3 adds four. The index must not be negative, as the cast would make it huge.
Array ensure_trim(Dict smoke, int tube) {
  Array tubes = smoke.make_array("tubes");
  while (tubes.size() <= std::size_t(tube)) tubes.push(plain_trim());
  return tubes.array(tube);
}

// ---- Geometry

std::vector<Tube> arrangement(const Dict& launcher) {
  const Dict smoke = settings_of(launcher);
  // At least one tube, so that columns, by which the loop divides, is not 0.
  const int count = int(smoke["count"].whole(4, 1, MAX_TUBES));
  const int pattern = int(smoke.whole("pattern")), layout = int(smoke.whole("arrangement"));
  const double spacing = smoke.real("spacing", 0.182), fan = smoke.real("fan", 32);
  const double hand = smoke.flag("mirrored") ? -1 : 1;
  const Array trims = smoke.array("tubes");

  // Laying out by tube starts from two rows for the block-like patterns, and from a single line
  // for ROW and FAN.
  const bool by_tube_in_rows =
      layout == BY_TUBE && (pattern == CLUSTER || pattern == BOX || pattern == LOOSE);
  const bool rows = layout == TWO_ROWS || layout == STAGGERED || by_tube_in_rows;
  // An odd tube goes to the first row: five tubes make rows of three and two.
  const int columns = rows ? (count + 1) / 2 : count;

  std::vector<Tube> tubes;
  for (int i = 0; i < count; ++i) {
    // Each row is centred by its own width. With five tubes 0.182 m apart, the two of the second
    // row stand at −0.091 and 0.091 m.
    const int row = i / columns, width = std::min(columns, count - row * columns);
    Vec3 at{(i % columns - (width - 1) / 2.0) * spacing, 0.16 + 0.139 * row, 0};
    if (layout == STAGGERED) at += row == 1 ? Vec3(0.034, 0, -0.047) : Vec3(-0.021, 0, 0.036);

    // A lone tube gets the middle share, which points it straight ahead and avoids a division by
    // zero.
    const double share = count > 1 ? double(i) / (count - 1) : 0.5;
    double sweep = 0;
    if (pattern == FAN) {
      // Runs from −1 to 1 across the tubes, so a fan of 32° turns the outermost ones by 16° to
      // either side.
      const double out = 2 * share - 1;
      sweep = out * fan / 2;
      // Sets the outer tubes back along an arc-like V, and replaces the depth that staggering
      // gave.
      at.z = std::abs(out) * spacing * 0.67;
    } else if (pattern == ROW) {
      // However wide the stored fan, a row spreads by no more than 11° to each side.
      sweep = (share - 0.5) * std::min(fan, 22.0);
    }
    // Mirrors the computed layout before the trims are added, because mirror_config has already
    // flipped those.
    at.x *= hand;
    sweep *= hand;

    const Array trim = std::size_t(i) < trims.size() ? trims.array(i) : plain_trim();
    // A trim cannot sink a tube below 0.09 m: 0.16 m lowered by 0.85 m ends at 0.09 m.
    tubes.push_back({.point = {at.x + trim.real(0), std::max(0.09, at.y + trim.real(1)), at.z + trim.real(2)},
                     .yaw = sweep + trim.real(3),
                     .pitch = trim.real(4),
                     .loaded = trim.flag(5, true)});
  }
  return tubes;
}

// The box is symmetric in x and z, so the farthest tube sets both halves, while height counts up
// from the surface. One untrimmed tube in a row gives 0.17 × 0.35 × 0.45 m.
Vec3 dimensions(const Dict& launcher) {
  Vec3 reach{0.0};
  for (const Tube& tube : arrangement(launcher))
    reach = glm::max(reach, Vec3(std::abs(tube.point.x), tube.point.y, std::abs(tube.point.z)));
  return {2 * reach.x + 0.17, reach.y + 0.19, 2 * reach.z + 0.45};
}

// Four loaded tubes without guards weigh 3.7 + 4 × (2.42 + 0.58) = 15.7 kg; an unloaded tube
// leaves out its 0.58 kg.
double mass(const Dict& launcher) {
  constexpr double BRACKET = 3.7, TUBE = 2.42, GUARDED_TUBE = 3.1;  // kg
  const double tube_mass = settings_of(launcher).whole("pattern") == BOX ? GUARDED_TUBE : TUBE;
  double sum = BRACKET;
  for (const Tube& tube : arrangement(launcher)) sum += tube_mass + (tube.loaded ? ROUND_MASS : 0);
  return sum;
}

// ---- Firing

namespace {

// The order of the ready list decides between several matches. No match gives an empty list.
std::vector<TubeRef> first_of(std::span<const TubeRef> ready, auto fits) {
  const auto found = std::ranges::find_if(ready, fits);
  return found == ready.end() ? std::vector<TubeRef>() : std::vector{*found};
}

std::vector<TubeRef> first_of_bank(std::span<const TubeRef> ready, int bank) {
  return first_of(ready, [&](const TubeRef& tube) { return tube.bank == bank; });
}

// One tube a side, both from the same place in their launchers.
std::vector<TubeRef> choose_pair(std::span<const TubeRef> ready) {
  // The lowest ready index on the left or right becomes the lane. With tubes 0 and 1 ready on the
  // left but just 1 on the right, the lane is 0 and the left fires alone.
  int lane = MAX_TUBES;
  for (const TubeRef& tube : ready)
    if (tube.bank != 3) lane = std::min(lane, tube.tube);
  std::vector<TubeRef> chosen;
  bool taken[3]{};
  for (const TubeRef& tube : ready) {
    // Bank 3 has to be ruled out first, as `taken` ends at index 2.
    if (tube.bank == 3 || tube.tube != lane || taken[tube.bank]) continue;
    taken[tube.bank] = true;
    chosen.push_back(tube);
  }
  // When the ready tubes are all in bank 3, the first of them fires alone. The list must not be
  // empty here, which choose sees to.
  return chosen.empty() ? std::vector{ready.front()} : chosen;
}

// No other launcher steps in for a requested one that has nothing ready: the result is then empty.
std::vector<TubeRef> choose_single(std::span<const TubeRef> ready, int requested) {
  if (requested == LEFT_ONLY) return first_of_bank(ready, 1);
  if (requested == RIGHT_ONLY) return first_of_bank(ready, 2);
  return first_of(ready, [&](const TubeRef& tube) { return requested == 0 || tube.id == requested; });
}

// Tries the preferred side, then the other, then bank 3. The preferred bank must be 1 or 2 for the
// subtraction to give the other side, and the turn is not remembered here.
std::vector<TubeRef> choose_alternate(std::span<const TubeRef> ready, int preferred_bank) {
  for (const int bank : {preferred_bank, 3 - preferred_bank, 3})
    if (std::vector<TubeRef> chosen = first_of_bank(ready, bank); !chosen.empty()) return chosen;
  return {};
}

}  // namespace

std::vector<TubeRef> choose(std::span<const TubeRef> ready, Mode mode, int requested, int amount,
                            int preferred_bank) {
  if (ready.empty()) return {};
  switch (mode) {
    case Mode::PAIR:
      return choose_pair(ready);
    case Mode::ALTERNATE:
      return choose_alternate(ready, preferred_bank);
    case Mode::SINGLE:
      return choose_single(ready, requested);
    case Mode::SALVO:
      return {ready.begin(), ready.end()};
    case Mode::BURST:
      // Clamped to keep the end within the list: six asked of four gives four, a negative amount
      // gives none.
      return {ready.begin(), ready.begin() + std::clamp<std::ptrdiff_t>(amount, 0, std::ssize(ready))};
    case Mode::SEQUENCE:  // runs by the profile's steps
      return {};
  }
  return {};
}

Launch flight(const Transform& muzzle, const Vec3& carrier) {
  // The direction is the muzzle's alone, but the velocity includes the carrier's: at 10 m/s
  // straight ahead, a round fired forward leaves at 25.6 m/s.
  const Vec3 direction = normalized(muzzle.direction(FORWARD));
  return {muzzle.origin, direction, direction * TRAVEL_SPEED + carrier};
}

}  // namespace tess::Smoke
