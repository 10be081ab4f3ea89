#pragma once

// Notes that any code may leave on a node, a collider or an instance set by key.
//
//   plate.marks().set("thickness", 0.08);
//   plate.marks().set("owner", Handle<Node>(vehicle));
//   if (auto* owner = plate.marks().find<Handle<Node>>("owner")) ...
//
// What is read at every step is a record of its own type and needs no key:
//
//   wall.marks().record<SurfaceMarks>().armor = 40;
//   if (auto* surface = wall.marks().find<SurfaceMarks>()) ...

#include <any>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

class Marks {
 public:
  bool has(std::string_view key) const { return entry(key) != nullptr; }
  const Value& operator[](std::string_view key) const;  // none when absent or no plain value
  bool flag(std::string_view key, bool fallback = false) const { return (*this)[key].flag(fallback); }
  double real(std::string_view key, double fallback = 0) const { return (*this)[key].real(fallback); }

  // What is no plain value: a handle, a function, a record of the game's own.
  template <class T>
  const T* find(std::string_view key) const {
    auto* found = entry(key);
    return found ? std::any_cast<T>(&found->other) : nullptr;
  }

  template <class T>
  void set(std::string_view key, T value) {
    if constexpr (std::is_convertible_v<T, Value>)
      make(key) = {std::string(key), Value(std::move(value)), {}};
    else
      make(key) = {std::string(key), {}, std::any(std::move(value))};
  }
  void remove(std::string_view key);

  // The one record of this type: null when there is none; made when there is none.
  template <class T>
  const T* find() const {
    for (auto& record : records_)
      if (auto* found = std::any_cast<T>(&record)) return found;
    return nullptr;
  }
  template <class T>
  T& record() {
    if (auto* found = find<T>()) return const_cast<T&>(*found);
    return records_.emplace_back().template emplace<T>();
  }

 private:
  struct Entry {
    std::string key;
    Value value;
    std::any other;
  };
  const Entry* entry(std::string_view key) const;
  Entry& make(std::string_view key);

  std::vector<Entry> entries_;  // a handful: a search beats a table
  std::vector<std::any> records_;
};

}  // namespace tess
