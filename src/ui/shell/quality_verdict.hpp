#pragma once

// What follows from the passes of a quality test: which tier to measure next, and in
// the end which one to recommend.
//
// A pass is a record: `tier`, `stages` (see Policy), `coverage`, `fps` (the rate it
// sustained, or 0) and how long loading and warming up took.

#include <optional>

#include "settings/quality_policy.hpp"

namespace tess::QualityVerdict {

// The device as it was measured, and what was set before.
struct Conditions {
  Dict device;             // as DeviceCapabilities::capture, with the worst state seen
  int frame_cap = 0;       // before the test; 0: none
  bool sync_kept = false;  // the platform would not let go of the screen's rhythm

  int ceiling() const;  // the highest frame rate to aim at
  double refresh() const { return device.real("refresh"); }
};

bool adequate(const Dict& coverage);  // the battle was as busy as it has to be
int sustained(const Dict& pass, const Conditions& conditions);

std::optional<Graphics::Tier> next_tier(const Array& passes, const Conditions& conditions);  // none: enough
Dict recommendation(const Array& passes, const Conditions& conditions);
Dict failure(std::string_view reason);  // the record of a test that came to no end

}  // namespace tess::QualityVerdict
