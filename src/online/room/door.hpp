#pragma once

// Before a room. Strangers may knock as often as they like: they are answered one at a time, so
// that nobody guesses passwords quickly, or makes a noise by coming and going.

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace tess {

class Door {
 public:
  struct Caller {
    int peer = 0;
    std::string address;  // of his machine; empty when it cannot be told
    std::string name, password = {};
  };

  void knock(const Caller& caller);  // once
  void forget(int peer);             // he is answered, or gone
  bool hears(int peer) const;        // he has knocked, and waits
  int count_from(const std::string& address) const;

  std::optional<Caller> next();  // whose turn it is now; whoever takes him tells how it went:
  void let_in();
  int wrong_password();  // how many there were in a row

  void keep_out(const Caller& caller);  // for good
  bool keeps_out(const Caller& caller) const;

 private:
  std::vector<Caller> callers_, unwanted_;  // who came first stands first
  std::string last_address_;
  std::int64_t opens_ = 0, taken_until_ = 0;  // ms of the clock
  int wrong_passwords_ = 0;
};

}  // namespace tess
