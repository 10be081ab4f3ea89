#pragma once

// A design that stands still for a while, and what was measured on it.
//
// ArmorSolids, mount frames, gun mounts and openings are asked for thousands of times
// while a vehicle is compiled, inspected or drawn. Functions that need them take
// a DesignContext and remember their answer in it:
//
//   DesignContext context(design);
//   for (const Dict& gun : records(design, "guns")) use(WeaponLayout::gun_pose(context, gun));
//
// A design can be passed where a context is asked for: the call then works alone
// and forgets. While a context lives its design must not change; after an edit make
// a new one. A candidate, a record that does not stand in the design yet, may be
// changed and asked about freely.

#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

class DesignContext {
 public:
  DesignContext(const Dict& of) : design(of) {}
  DesignContext(const DesignContext&) = delete;
  DesignContext& operator=(const DesignContext&) = delete;

  const Dict design;

  // The hull record for host 0, the turret record for a turret's id, else an empty one.
  Dict structure(int host) const;
  std::vector<int> hosts() const;  // 0, then the turrets in their order

  // Whether the record itself, not a copy or a candidate, stands in that list of
  // the design. Answers are remembered for such records only.
  bool owns(std::string_view list, const Dict& record) const;

  // A module's own notes on this design: a struct of its choice, empty at first.
  template <class Notes>
  Notes& notes() const {
    static char key;  // its address names the type
    for (const auto& [type, value] : notes_)
      if (type == &key) return *static_cast<Notes*>(value.get());
    auto made = std::make_shared<Notes>();
    notes_.emplace_back(&key, made);
    return *made;
  }

 private:
  mutable std::vector<std::pair<const void*, std::shared_ptr<void>>> notes_;
};

// One answer about the whole design, worked out when it is first asked for.
template <class Answer>
class Once {
 public:
  template <class Make>
  const Answer& get(Make make) {
    if (!answer_) answer_ = make();
    return *answer_;
  }

 private:
  std::optional<Answer> answer_;
};

// Answers by id or host, each worked out once. What `make` returns may itself
// ask for other answers of the same table.
template <class Answer>
class Remembered {
 public:
  template <class Make>
  const Answer& get(int id, Make make) {
    if (const auto known = answers_.find(id); known != answers_.end()) return known->second;
    Answer answer = make();
    return answers_.insert_or_assign(id, std::move(answer)).first->second;
  }

 private:
  std::map<int, Answer> answers_;
};

}  // namespace tess
