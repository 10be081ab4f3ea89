#include "online/room/door.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "online/protocol/protocol.hpp"

namespace tess {

namespace {

constexpr int AFTER_A_GUESS = 400;  // ms until the next is answered
// One guest a second comes in, but friends who arrive together need not wait for each other.
constexpr int FOR_A_GUEST = 1000, IN_ADVANCE = 9 * FOR_A_GUEST;  // ms

}  // namespace

void Door::knock(const Caller& caller) {
  callers_.push_back(caller);
}

void Door::forget(int peer) {
  std::erase_if(callers_, [peer](const Caller& one) { return one.peer == peer; });
}

bool Door::hears(int peer) const {
  return std::ranges::count(callers_, peer, &Caller::peer) > 0;
}

int Door::count_from(const std::string& address) const {
  return int(std::ranges::count(callers_, address, &Caller::address));
}

std::optional<Door::Caller> Door::next() {
  if (callers_.empty() || Clock::milliseconds() < opens_) return std::nullopt;
  // Who comes back again and again does not keep the others waiting.
  const auto another =
      std::ranges::find_if(callers_, [this](const Caller& one) { return one.address != last_address_; });
  const Caller caller = another == callers_.end() ? callers_.front() : *another;
  forget(caller.peer);
  last_address_ = caller.address;
  return caller;
}

void Door::let_in() {
  taken_until_ = std::max(taken_until_, Clock::milliseconds()) + FOR_A_GUEST;
  opens_ = taken_until_ - IN_ADVANCE;
  wrong_passwords_ = 0;
}

int Door::wrong_password() {
  opens_ = Clock::milliseconds() + AFTER_A_GUESS;
  return ++wrong_passwords_;
}

void Door::keep_out(const Caller& caller) {
  unwanted_.push_back(caller);
}

// Machines that cannot be told apart are known by their players' names, unless they never chose one.
bool Door::keeps_out(const Caller& caller) const {
  const bool has_name = !caller.name.starts_with(OnlineProtocol::NAMELESS);
  return std::ranges::any_of(unwanted_, [&](const Caller& one) {
    return one.address == caller.address && (!one.address.empty() || (has_name && one.name == caller.name));
  });
}

}  // namespace tess
