/*
 * Stores looks by kind of control and counts editions, so that a reader can tell when to look
 * again. The count rises when editable Looks are handed out, not when a value is set.
 */
#include "engine/ui/theme.hpp"

#include <algorithm>

namespace tess {

namespace {

unsigned editions = 1;

}  // namespace

void Looks::put(std::uint8_t index, LookValue value, bool keep) {
  const auto place =
      std::find_if(entries_.begin(), entries_.end(), [&](const auto& entry) { return entry.first == index; });
  if (!keep) {
    if (place != entries_.end()) entries_.erase(place);
  } else if (place != entries_.end()) {
    place->second = std::move(value);
  } else {
    entries_.emplace_back(index, std::move(value));
  }
}

Looks& Theme::of(std::string_view kind) {
  ++editions;
  const auto known = kinds_.find(kind);
  // A new kind starts empty; map references stay valid while other kinds are added.
  return known != kinds_.end() ? known->second : kinds_[std::string(kind)];
}

const Looks* Theme::find(std::string_view kind) const {
  const auto known = kinds_.find(kind);
  return known != kinds_.end() ? &known->second : nullptr;
}

Looks& Theme::common() {
  ++editions;
  return common_;
}

unsigned Theme::edition() {
  return editions;
}

}  // namespace tess
