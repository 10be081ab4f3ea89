#include "battle/crews/experience.hpp"

#include <algorithm>

namespace tess {

void Experience::note_hit(std::size_t place, RoundKind kind, bool penetrated) {
  const int cost = penetrated ? 1 : 2;
  spent_[place] += cost;
  Record& record = kinds_[kind];
  record.spent += cost;
  record.in_vain = penetrated ? 0 : record.in_vain + 1;
}

std::size_t Experience::place() const {
  return std::size_t(std::ranges::min_element(spent_) - spent_.begin());
}

int Experience::doubts(RoundKind kind) const {
  constexpr int PATIENCE = 4;  // two rounds that bounce, or four that go through
  const auto record = kinds_.find(kind);
  return record == kinds_.end() ? 0 : record->second.spent / PATIENCE;
}

bool Experience::useless(RoundKind kind) const {
  constexpr int ENOUGH = 3;
  const auto record = kinds_.find(kind);
  return record != kinds_.end() && record->second.in_vain >= ENOUGH;
}

}  // namespace tess
