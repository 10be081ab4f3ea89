#pragma once

// The wheels of a tracked running gear: road wheels in the design's `wheels`,
// sprockets, idlers and return rollers in `end_wheels` of its running gear.

#include <array>
#include <string_view>
#include <vector>

#include "engine/core/math.hpp"
#include "engine/core/value.hpp"
#include "vehicle/design/track_wheel_catalog.hpp"

namespace tess::TrackWheels {

using TrackWheelCatalog::Role;
enum class Scope { CURRENT, MIRROR, SIDE, VEHICLE };  // of a model swap
enum class Arrangement { FOLLOW_WHEELS, CENTERED, OVERLAPPING, INTERLEAVED };
inline constexpr PerKind<Arrangement, std::string_view> ARRANGEMENTS({"随轮轴对齐", "履带居中", "重叠双排",
                                                                      "交错三排"});

inline constexpr int MAX_ROLLERS = 4;
inline constexpr PerKind<Role, std::string_view> DEFAULT_MODELS({"RW11", "DS06", "ID05", "RR04"});
inline constexpr double GAP_MIN = 0.18, GAP_MAX = 0.48, RUBBER_MIN = 0.65, RUBBER_MAX = 1.4;

int fixed_index(Role role, int slot);
Dict fixed_record(Dict running, int side, Role role, int slot = 0, bool create = false);  // the live record
Dict new_road_wheel(double radius);
bool has_belt(const Dict& design, int side);               // a track and at least two road wheels to carry it
int roller_count(const Dict& running);                     // return rollers a side
int wheel_count(const Dict& design, Role role, int side);  // sprockets, idlers and rollers need a belt
void install_track(Dict design, int side);
void set_roller_count(Dict design, double count);
void clear_side(Dict running, int side);

double road_width(const Dict& running, const Dict& wheel);                      // m
double fixed_width(const Dict& running, const Dict& wheel);                     // m
double drive_radius(const Dict& running);                                       // m, mean of both sides
bool paired(const Dict& wheel);                                                 // twin discs
std::vector<Vec2> wheel_spans(double center, double width, const Dict& wheel);  // low and high x of its discs

Arrangement arrangement(const Dict& running, int side);
void set_arrangement(Dict design, int side, Arrangement arrangement);

struct WheelPick {
  Role role = Role::ROAD;
  int side = 0, slot = 0;
  int peer = -1;  // its mirror twin on the other side
};
// Gives how many wheels it changed.
int apply_model(Dict design, const WheelPick& wheel, Scope scope, std::string_view model, bool uniform);

bool valid_running(const Dict& running);
bool valid_part(const Dict& wheel, Role role);

}  // namespace tess::TrackWheels
