#pragma once

// The questions that every check of a stored record asks. Records come from files,
// codes and peers, so nothing about them is taken for granted.
//
//   constexpr Rule TANK[]{{"capacity", Rule::REAL}, {"fill", Rule::REAL, 0, 100, Rule::OPTIONAL}};
//   return fits(tank, TANK);

#include <span>
#include <string_view>

#include "engine/core/value.hpp"

namespace tess {

inline constexpr double NUMBER_LIMIT = 1e6;  // every stored number is smaller

// How far parts may stand from their host's origin, m to either side. Hulls of one's own form can be
// larger, and their parts stand farther away: see Hull::reach().
inline constexpr double TURRET_REACH = 8.5;          // as far as the garage moves turrets
inline constexpr double REACH = TURRET_REACH + 3.5;  // with what stands on them

// Bounds are inclusive.
bool real_within(const Value& value, double low, double high);
bool whole_within(const Value& value, double low, double high);
bool numbers_within(const Value& list, std::size_t count, double low, double high);

// Of parts in any list: far more than any vehicle carries, and few enough that a stranger's
// design compiles in a moment.
inline constexpr std::size_t MAX_PARTS = 2000;

// Launchers and decorations number themselves far beyond that.
inline constexpr std::int64_t MAX_ID = 99'999'999;
bool is_id(const Value& value, std::int64_t lowest = 1);

bool is_rgb(const Value& value);  // six hex digits

struct Rule {
  enum Kind { FLAG, TEXT, REAL, WHOLE, VEC2, VEC3, LIST, RECORD };
  enum Presence { REQUIRED, OPTIONAL };

  constexpr Rule(std::string_view k, Kind what, Presence p = REQUIRED) : key(k), kind(what), presence(p) {}
  constexpr Rule(std::string_view k, Kind what, double from, double to, Presence p = REQUIRED)
      : key(k), kind(what), presence(p), low(from), high(to) {}

  std::string_view key;
  Kind kind;
  Presence presence;
  double low = -NUMBER_LIMIT, high = NUMBER_LIMIT;  // of a number, or of every part of a vector
};
bool fits(const Dict& record, std::span<const Rule> rules);

// Whether a value is built like the model: a record has all of its fields (and maybe
// more), a list as many entries, every number is a number, and so on down.
bool matches(const Value& model, const Value& value);

}  // namespace tess
