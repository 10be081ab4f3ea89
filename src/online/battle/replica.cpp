/*
 * Turns a vehicle's state into records of keyed values and brings such records into a copy. The
 * fields come from tables that pair a writer with a reader. On the host condition() writes them,
 * changes() keeps what differs from an earlier state, and portions() cuts this to size. On a guest
 * apply() reads everything through one Reader before it changes anything, so a record is taken as
 * a whole or not at all.
 */
#include "online/battle/replica.hpp"

#include "engine/core/pack.hpp"
#include "online/battle/replica_fields.hpp"
#include "online/protocol/protocol.hpp"
#include "vehicle/body/vehicle_body.hpp"
#include "vehicle/design/checks.hpp"

namespace tess::Replica {

namespace {

// What a record says of some parts, guns or hatches leaves the others as they are.
constexpr std::string_view DIVISIBLE[]{"parts", "hatches", "weapons", "racks", "optics"};
constexpr std::string_view CREW_KEYS[]{"parts", "crew", "seats", "departing", "jobs", "stun"};

template <std::size_t SIZE>
bool is_one(const Key& key, const std::string_view (&of)[SIZE]) {
  return std::ranges::find(of, key.text()) != std::end(of);
}

class Portioner {
 public:
  explicit Portioner(std::size_t limit) : limit_(limit) {}
  std::vector<Dict> portions;

  void add(const Key& key, const Value& value) {
    constexpr std::size_t FRAME = 8;  // bytes around a key and around a record
    const std::size_t size = Pack::bytes(value).size() + key.text().size() + FRAME;
    if (size + FRAME > limit_ && is_one(key, DIVISIBLE) && value.dict().size() > 1) {
      Dict halves[2];
      std::size_t at = 0;
      // Both halves get something, which ends the recursion: of five entries, 0 to 2 go into the
      // first and 3 and 4 into the second.
      for (const auto& [name, entry] : value.dict()) halves[at++ * 2 / value.dict().size()].set(name, entry);
      for (const Dict& half : halves) add(key, half);
      return;
    }
    // Two halves of one key may not share a record, since the second would replace the first.
    if (portions.empty() || size > left_ || portions.back().has(key)) {
      portions.emplace_back();
      left_ = limit_ - std::min(limit_, FRAME);
    }
    portions.back().set(key, value);
    left_ -= std::min(left_, size);
  }

 private:
  const std::size_t limit_;
  std::size_t left_ = 0;
};

}  // namespace

Dict condition(const Vehicle& vehicle, Audience audience) {
  Dict record;
  for (const Field& field : audience == Audience::PLAYER ? player_fields() : common_fields())
    record.set(field.key, field.write(vehicle));
  return record;
}

Dict changes(const Dict& now, const Dict& before) {
  Dict changed;
  for (const auto& [key, value] : now) {
    // A key that is missing in `now` is not reported. Fires are not divisible and travel as a
    // whole, so one that is out shows by its absence.
    const Value* known = before.find(key);
    if (known && *known == value) continue;
    const bool in_part = known && is_one(key, DIVISIBLE);
    changed.set(key, in_part ? changes(value.dict(), known->dict()) : value);
  }
  return changed;
}

std::vector<Dict> portions(const Dict& changes, std::size_t limit) {
  Portioner portioner(limit);
  for (const auto& [key, value] : changes) portioner.add(key, value);
  return portioner.portions;
}

bool apply(Vehicle& copy, const Dict& record) {
  Reader reader(copy);
  std::vector<Change> wanted;
  // Changes are done in the order of the tables, not of the record; keys that stand in no table
  // are passed over.
  for (const std::span<const Field>& fields : {common_fields(), player_fields()}) {
    for (const Field& field : fields)
      if (const Value* value = record.find(field.key)) wanted.push_back(field.read(reader, *value));
  }
  if (!reader.sound) return false;
  for (const Change& change : wanted) change();
  // Once, after all changes, so that listeners find the crew complete.
  if (std::ranges::any_of(record, [](const Dict::Entry& entry) { return is_one(entry.key, CREW_KEYS); }))
    copy.damage.crew_changed.emit();
  return true;
}

// ---- Reading and writing numbers

double brief(double x) {
  // Differences too small for a float do not make a value count as changed in changes().
  return double(float(x));
}
double stepped(double x, double step) {
  return brief(snap(x, step));
}

double Reader::real(const Value& value, double low, double high) {
  // After a failed demand, an earlier one too, the lowest value stands in; it has no effect, as
  // apply() drops the record.
  demand(real_within(value, low, high));
  return sound ? value.real() : low;
}
int Reader::whole(const Value& value, int low, int high) {
  demand(value.is_whole() && value.whole() >= low && value.whole() <= high);
  return sound ? int(value.whole()) : low;
}
int Reader::whole(const Key& key, int low, int high) {
  demand(!key.is_text() && key.number() >= low && key.number() <= high);
  return sound ? int(key.number()) : low;
}
bool Reader::flag(const Value& value) {
  demand(value.kind() == Kind::BOOL);
  return value.flag();
}
std::string Reader::text(const Value& value) {
  constexpr std::size_t LONGEST = 100;  // characters
  demand(value.is_text());
  return OnlineProtocol::clean_text(value.text(), LONGEST);
}
RoundKind Reader::round(const Value& value) {
  const std::optional<RoundKind> kind = Arms::round_kind(value.text());
  demand(kind.has_value());
  return kind.value_or(RoundKind::AP);
}
Array Reader::list(const Value& value, std::size_t size) {
  demand(value.is_array() && value.array().size() == size);
  return value.array();
}
Array Reader::list(const Value& value) {
  demand(value.is_array());
  return value.array();
}
Dict Reader::record(const Value& value) {
  demand(value.is_dict());
  return value.dict();
}
int Reader::module(const Key& key) {
  // A design without modules makes the range 0 to -1, which no key fits.
  return whole(key, 0, int(copy.body.modules().size()) - 1);
}
int Reader::seat(const Key& key) {
  const int module = this->module(key);
  demand(copy.condition.is_seat(module));
  return module;
}

}  // namespace tess::Replica
