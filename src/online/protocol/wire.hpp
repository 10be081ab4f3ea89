#pragma once

// A message as a row of values. One description of it serves both ways, so that writer and
// reader can't differ:
//
//   void carry(Wire& wire, Caption& caption) { wire.text(caption.text, 180); }
//   session.broadcast_battle(Message::EVENT, to_row(caption));
//   if (const auto caption = from_row<Caption>(value)) tell(caption->text);
//
// Whoever reads may be sent anything: one value of the wrong kind, out of its range or too
// many, and there is no message.

#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/math.hpp"
#include "engine/core/value.hpp"

namespace tess {

class Wire {
 public:
  Wire() : writes_(true) {}
  explicit Wire(const Value& said) : row_(said.array()), sound_(said.is_array()) {}

  // ---- The message, piece by piece. Reading never leaves a value outside its range.

  void flag(bool& x);
  void whole(int& x, int low, int high);
  void id(int& x) { whole(x, -1, MOST); }
  void real(double& x, double low, double high);   // with seven digits
  void text(std::string& x, std::size_t longest);  // characters; one clean line
  void point(Vec3& x);                             // of a map; a direction or a speed, too
  void floats(Floats& x, std::size_t most);
  void value(Value& x);  // anything, not looked at
  template <class Choice>
  void one_of(Choice& x) {
    int number = int(x);
    whole(number, 0, count_kinds<Choice>() - 1);
    x = Choice(number);
  }
  template <class T>
  void maybe(std::optional<T>& x);
  template <class T>
  void list(std::vector<T>& items, std::size_t most);  // the rest is not sent
  template <class T>
  void part(T& x);  // a message of its own

  bool writes() const { return writes_; }
  void demand(bool met) { sound_ = sound_ && met; }

  // ---- Afterwards

  const Array& row() const { return row_; }
  bool complete() const { return sound_ && at_ == row_.size(); }

 private:
  static constexpr int MOST = 1'000'000'000;
  const Value& next() { return row_[at_++]; }
  template <class T>
  void any(T& x);

  const bool writes_ = false;
  Array row_;
  std::size_t at_ = 0;
  bool sound_ = true;
};

template <class T>
Value to_row(const T& message) {
  Wire wire;
  carry(wire, const_cast<T&>(message));  // writing changes nothing
  return wire.row();
}

template <class T>
std::optional<T> from_row(const Value& said) {
  Wire wire(said);
  std::optional<T> message(std::in_place);
  carry(wire, *message);
  if (!wire.complete()) message.reset();
  return message;
}

// ---- Templates

template <class T>
void Wire::any(T& x) {
  constexpr std::size_t LONGEST = 100;
  if constexpr (std::is_same_v<T, Vec3>)
    point(x);
  else if constexpr (std::is_same_v<T, int>)
    id(x);
  else if constexpr (std::is_same_v<T, double>)
    real(x, -MOST, MOST);
  else if constexpr (std::is_same_v<T, std::string>)
    text(x, LONGEST);
  else
    part(x);
}

template <class T>
void Wire::part(T& x) {
  if (writes_) return row_.push(to_row(x));
  Wire inner(next());
  carry(inner, x);
  demand(inner.complete());
}

template <class T>
void Wire::maybe(std::optional<T>& x) {
  if (writes_ ? !x : row_[at_].is_none()) {
    writes_ ? row_.push({}) : void(next());
    return x.reset();
  }
  if (!writes_) x.emplace();
  any(*x);
}

template <class T>
void Wire::list(std::vector<T>& items, std::size_t most) {
  Wire inner = writes_ ? Wire() : Wire(next());
  const std::size_t size = writes_ ? std::min(items.size(), most) : inner.row_.size();
  demand(size <= most);
  if (!sound_) return;
  if (!writes_) items.resize(size);
  for (std::size_t i = 0; i < size; ++i) inner.any(items[i]);
  writes_ ? row_.push(inner.row_) : demand(inner.complete());
}

}  // namespace tess
