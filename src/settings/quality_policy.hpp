#pragma once

// What the graphics quality test makes of its measurements.
//
// A segment of the test is a record: `frames`, `fps`, `mean`, `p95`, `p99`, `max` (ms)
// and `stutters`, and what else was read while it ran (`physics_ms`, `gpu_ms`). The
// stages of a pass are such records by segment: "map", "fleet", "complex", "combat".

#include <string>
#include <vector>

#include "settings/graphics.hpp"

namespace tess::Policy {

inline constexpr int REVISION = 1;
inline constexpr int MIN_TAIL_SAMPLES = 120;                      // frames, for percentiles that count
inline constexpr double STUTTER_MS = 50;                          // a frame this long stutters
inline constexpr double MAX_STUTTER_RATE = 0.02;                  // stutters per frame
inline constexpr const char* CRITICAL[] = {"complex", "combat"};  // what decisions are made on

std::string phase_name(std::string_view segment);

std::string renderer();        // the method in use: "desktop", "mobile" or "compatibility"
std::string invitation_key();  // of these rules on this renderer
std::string renderer_name(std::string_view method);

Dict summarize(std::vector<double> frames);  // their times in ms; empty without any

// `refresh` is the screen's rate in Hz, 0 when it does not tell; `ceiling` the highest
// frame rate to aim at.
bool refresh_limited(const Dict& stages, double refresh);
// The rate it sustains: 120, 90, 60, 45, 30 or 0.
int target(const Dict& stages, double refresh, int ceiling);
std::string bottleneck(const Dict& reference, const Dict& lighter = {});    // a text for the player
inline constexpr const char* CPU_BOUND = "可能受 CPU 或物理限制";           // one of them
Graphics::Tier candidate(const Dict& stages, double refresh, int ceiling);  // to verify next

}  // namespace tess::Policy
