#include "battle/crews/experience.hpp"

#include <algorithm>
#include <ranges>

namespace tess {

namespace {

constexpr int PIERCED = 1, BOUNCED = 2;  // what a hit costs a place and a round: he fights on all the same
constexpr int PATIENCE = 4;              // so much, until another round is tried
constexpr int ENOUGH = 3;                // hits in a row that bounce: this round is useless

}  // namespace

void Experience::note_hit(std::size_t place, RoundKind kind, bool penetrated) {
  const int cost = penetrated ? PIERCED : BOUNCED;
  spent_[place] += cost;
  Record& record = kinds_[kind];
  record.spent += cost;
  record.in_vain = penetrated ? 0 : record.in_vain + 1;
  pierced_ |= penetrated;
}

std::size_t Experience::place(const std::vector<std::size_t>& seats) const {
  const auto spent = [&](std::size_t place) {
    const auto known = spent_.find(place);
    return known == spent_.end() ? 0 : known->second;
  };
  if (pierced_ && !seats.empty()) return std::ranges::min(seats, {}, spent);
  return std::ranges::min(std::views::iota(std::size_t(0), PLACES.size()), {}, spent);
}

int Experience::doubts(RoundKind kind) const {
  const auto record = kinds_.find(kind);
  return record == kinds_.end() ? 0 : record->second.spent / PATIENCE;
}

bool Experience::useless(RoundKind kind) const {
  const auto record = kinds_.find(kind);
  return record != kinds_.end() && record->second.in_vain >= ENOUGH;
}

void Experience::forget_bounces() {
  for (auto& [kind, record] : kinds_) record.in_vain = 0;
}

}  // namespace tess
