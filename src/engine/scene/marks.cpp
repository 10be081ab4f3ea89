/*
 * Looks up keyed notes by walking a short list, where absent keys give an empty value.
 */
#include "engine/scene/marks.hpp"

namespace tess {

const Value& Marks::operator[](std::string_view key) const {
  static const Value NONE;
  const Entry* found = entry(key);
  return found ? found->value : NONE;
}

void Marks::remove(std::string_view key) {
  std::erase_if(entries_, [&](const Entry& entry) { return entry.key == key; });
}

const Marks::Entry* Marks::entry(std::string_view key) const {
  for (const Entry& entry : entries_)
    if (entry.key == key) return &entry;
  return nullptr;
}

Marks::Entry& Marks::make(std::string_view key) {
  if (const Marks::Entry* found = entry(key)) return const_cast<Entry&>(*found);
  // The new entry has no key yet: set() must fill it at once, or no search finds it.
  return entries_.emplace_back();
}

}  // namespace tess
