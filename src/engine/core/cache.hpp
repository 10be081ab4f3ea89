#pragma once

#include <deque>
#include <functional>
#include <utility>

namespace tess {

// Remembers the last results by key (memoization). When it is full the oldest one goes; finding
// a result does not make it younger. Keys are compared by value, and lists and
// records among them are copied, so that later edits do not reach them.
template <class Key, class T>
class Cache {
 public:
  explicit Cache(std::size_t limit) : limit_(limit) {}

  T* find(const Key& key) {
    const std::size_t mark = mark_of(key);
    for (Entry& entry : entries_)
      if (entry.mark == mark && entry.key == key) return &entry.value;
    return nullptr;
  }

  // The result lives until it is the oldest of a full cache.
  T& add(const Key& key, T value) {
    if (T* known = find(key)) return *known = std::move(value);
    if (entries_.size() >= limit_) entries_.pop_front();
    entries_.push_back({mark_of(key), own(key), std::move(value)});
    return entries_.back().value;
  }

  template <class Make>
  T& get(const Key& key, Make make) {
    T* known = find(key);
    return known ? *known : add(key, make());
  }

  void clear() { entries_.clear(); }

 private:
  struct Entry {
    std::size_t mark;
    Key key;
    T value;
  };

  static std::size_t mark_of(const Key& key) {
    if constexpr (requires { key.hash(); })
      return std::size_t(key.hash());
    else if constexpr (requires { std::hash<Key>{}(key); })
      return std::hash<Key>{}(key);
    else
      return 0;
  }

  static Key own(const Key& key) {
    if constexpr (requires { key.copy(); })
      return key.copy();
    else
      return key;
  }

  std::size_t limit_;
  std::deque<Entry> entries_;
};

}  // namespace tess
