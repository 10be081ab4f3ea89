/*
 * Moves single values between variables and a row, in the direction fixed when the Wire was made.
 * Writing appends without checks; reading takes the next value and demands its kind and range. One
 * unmet demand spoils the whole message, which shows only in complete() at the end.
 */
#include "online/protocol/wire.hpp"

#include <algorithm>

#include "online/protocol/protocol.hpp"

namespace tess {

namespace {

constexpr double FARTHEST = 1e5;  // m

bool within(double x, double low, double high) {
  return x >= low && x <= high;  // no number is not
}

}  // namespace

void Wire::flag(bool& x) {
  if (writes_) return row_.push(x);
  const Value& said = next();
  demand(said.kind() == Kind::BOOL);
  x = said.flag();
}

void Wire::whole(int& x, int low, int high) {
  if (writes_) return row_.push(x);
  const Value& said = next();
  demand(said.is_whole() && said.whole() >= low && said.whole() <= high);
  // After any failure, even of an earlier value, x gets the lower bound, so it stays in range
  // while the carrying code runs on.
  x = sound_ ? int(said.whole()) : low;
}

void Wire::real(double& x, double low, double high) {
  if (writes_) return row_.push(double(float(x)));
  const Value& said = next();
  demand(said.is_number() && within(said.real(), low, high));
  x = sound_ ? said.real() : low;
}

void Wire::text(std::string& x, std::size_t longest) {
  if (writes_) return row_.push(x);
  const Value& said = next();
  demand(said.is_text());
  x = OnlineProtocol::clean_text(said.text(), longest);
}

void Wire::point(Vec3& x) {
  if (writes_) return row_.push(Floats{float(x.x), float(x.y), float(x.z)});
  Floats place;
  floats(place, 3);
  // floats() has only ruled out more than three parts; fewer are caught here, before they are
  // indexed.
  demand(place.size() == 3 &&
         std::ranges::all_of(place, [](float part) { return within(part, -FARTHEST, FARTHEST); }));
  x = sound_ ? Vec3(place[0], place[1], place[2]) : Vec3(0.0);
}

void Wire::floats(Floats& x, std::size_t most) {
  if (writes_) return row_.push(x);
  const Value& said = next();
  demand(said.kind() == Kind::FLOATS && said.floats().size() <= most);
  x = sound_ ? said.floats() : Floats();
}

void Wire::value(Value& x) {
  writes_ ? row_.push(x) : void(x = next());
}

}  // namespace tess
