#pragma once

// What the graphics quality test makes of its measurements.
//
// A segment of the test is a record: `frames`, `fps`, `mean`, `p95`, `p99`, `max` (ms)
// and `stutters`, and what else was read while it ran (`physics_ms`, `gpu_ms`). The
// stages of a pass are such records by segment: "map", "fleet", "complex", "combat".

#include <string>
#include <vector>

#include "engine/core/kind_table.hpp"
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
Graphics::Tier candidate(const Dict& stages, double refresh, int ceiling);  // to verify next

// What holds the pictures up.
enum class Bottleneck { UNCLEAR, PROCESSOR, GRAPHICS, MIXED, DRAWING, PERHAPS_DRAWING };
inline constexpr PerKind<Bottleneck, std::string_view> BOTTLENECKS({"暂无法区分 CPU 与 GPU",
                                                                    "可能受 CPU 或物理限制", "GPU 可能偏重",
                                                                    "混合限制或证据不足", "GPU/渲染负载较重",
                                                                    "降低渲染负载有效，可能偏渲染瓶颈"});
Bottleneck bottleneck(const Dict& reference, const Dict& lighter = {});

}  // namespace tess::Policy
