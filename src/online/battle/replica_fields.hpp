#pragma once

// The entries of a condition: how each is written, and how it is read from somebody who may
// be wrong or lie. Those further up are applied first.

#include <functional>
#include <span>

#include "online/battle/replica.hpp"

namespace tess::Replica {

using Change = std::function<void()>;  // done to the copy once everything in the record is sound

// Every reader answers something usable; whatever is wrong spoils the whole record.
class Reader {
 public:
  explicit Reader(Vehicle& vehicle) : copy(vehicle) {}

  Vehicle& copy;
  bool sound = true;

  void demand(bool met) { sound = sound && met; }
  double real(const Value& value, double low, double high);
  int whole(const Value& value, int low, int high);
  int whole(const Key& key, int low, int high);
  bool flag(const Value& value);
  std::string text(const Value& value);
  RoundKind round(const Value& value);
  Array list(const Value& value, std::size_t size);  // of just so many
  Array list(const Value& value);
  Dict record(const Value& value);
  int module(const Key& key);  // of the design
  int seat(const Key& key);
};

struct Field {
  std::string_view key;
  Value (*write)(const Vehicle& vehicle);
  Change (*read)(Reader& from, const Value& value);
};
std::span<const Field> common_fields();  // what everybody sees
std::span<const Field> player_fields();  // what only its player needs

// Timers are sent in steps, so that they do not differ every time; all numbers short.
double brief(double x);
double stepped(double x, double step);

}  // namespace tess::Replica
