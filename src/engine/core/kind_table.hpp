#pragma once

// Tables with one row for each value of an enum. A row names its value in `kind`, and rows stand in
// whatever order reads best. A forgotten one doesn't compile:
//
//   constexpr auto ROUNDS = kind_table<RoundTraits>({{.kind = RoundKind::AP, …}, …});
//   static_assert(ROUNDS.complete(), "a kind of round without a row, or with two");
//
// Where each kind has only a name, say, the values stand in the order of the enum:
//
//   constexpr PerKind<WeatherKind, const char*> WEATHER_NAMES({"晴天", "大雨", …});
//   tell(WEATHER_NAMES[weather]);

#include <array>
#include <string_view>
#include <type_traits>

namespace tess {

// Whether an enum has a name for the value. The compiler writes the others as numbers: "(Kind)14".
template <auto VALUE>
consteval bool has_name() {
  const std::string_view signature = __PRETTY_FUNCTION__;
  return signature[signature.find("VALUE = ") + 8] != '(';
}

// How many values an enum has that counts from 0 without gaps.
template <class Kind, int KNOWN = 0>
consteval int count_kinds() {
  if constexpr (has_name<Kind(KNOWN)>())
    return count_kinds<Kind, KNOWN + 1>();
  else
    return KNOWN;
}

template <class Kind, class Test>
consteval bool every_kind(const Test& test) {
  for (int kind = 0; kind < count_kinds<Kind>(); ++kind)
    if (!test(Kind(kind))) return false;
  return true;
}

template <class Row, std::size_t ROWS>
class KindTable {
 public:
  using Kind = decltype(Row::kind);

  consteval explicit KindTable(const Row (&rows)[ROWS]) : rows_(std::to_array(rows)) {
    places_.fill(-1);
    for (std::size_t i = 0; i < ROWS; ++i) places_[std::size_t(rows[i].kind)] = int(i);
  }

  constexpr const Row& operator[](Kind kind) const { return rows_[std::size_t(places_[std::size_t(kind)])]; }
  constexpr auto begin() const { return rows_.begin(); }  // as written
  constexpr auto end() const { return rows_.end(); }

  consteval bool complete() const {
    for (const int place : places_)
      if (place < 0) return false;
    return ROWS == places_.size();
  }

 private:
  std::array<Row, ROWS> rows_;
  std::array<int, count_kinds<Kind>()> places_{};
};

template <class Row, std::size_t ROWS>
consteval KindTable<Row, ROWS> kind_table(const Row (&rows)[ROWS]) {
  return KindTable<Row, ROWS>(rows);
}

template <class Kind, class T>
class PerKind {
 public:
  template <std::size_t VALUES>
  constexpr explicit PerKind(const T (&values)[VALUES]) {
    static_assert(VALUES == count_kinds<Kind>(), "a kind without a value, or a value without a kind");
    for (std::size_t i = 0; i < VALUES; ++i) values_[i] = values[i];
  }

  constexpr const T& operator[](Kind kind) const { return values_[std::size_t(kind)]; }
  constexpr const T& operator[](std::size_t number) const requires std::is_convertible_v<Kind, int> {
    return values_[number];  // of an enum that passes for its numbers
  }
  constexpr std::size_t size() const { return values_.size(); }
  constexpr auto begin() const { return values_.begin(); }
  constexpr auto end() const { return values_.end(); }

 private:
  std::array<T, count_kinds<Kind>()> values_{};
};

}  // namespace tess
