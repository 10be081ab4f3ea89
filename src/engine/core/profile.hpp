#pragma once

// Where the time of a physics step goes. Pieces of work are bracketed by scopes
// that book their time to a section; sections are small numbers, which the owner
// of the measurement names. Outside a measured step a scope costs next to nothing.
//
//   const Profile::Scope scope(TickProfile::BALLISTICS);

#include <array>
#include <cstdint>
#include <optional>

namespace tess::Profile {

inline constexpr int SECTIONS = 16;

struct Step {  // microseconds
  std::int64_t duration = 0;
  std::array<std::int64_t, SECTIONS> own{};        // without nested scopes
  std::array<std::int64_t, SECTIONS> inclusive{};  // with them
};

void start_step();
std::optional<Step> finish_step();  // none when no step was started

extern bool measuring;  // a step runs
int open_scope();
void close_scope(int section, int depth);

// The depth of the new scope, -1 outside a measured step.
inline int begin() {
  return measuring ? open_scope() : -1;
}
// Scopes left open above this one are dropped.
inline void end(int section, int depth) {
  if (depth >= 0 && measuring) close_scope(section, depth);
}

class Scope {
 public:
  explicit Scope(int section) : section_(section), depth_(begin()) {}
  ~Scope() { end(section_, depth_); }
  Scope(const Scope&) = delete;
  Scope& operator=(const Scope&) = delete;

 private:
  int section_, depth_;
};

}  // namespace tess::Profile
