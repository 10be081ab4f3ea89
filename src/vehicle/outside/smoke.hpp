#pragma once

// Smoke launchers: accessories with 1 to 16 tubes, fired in groups by profiles.

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "engine/core/math.hpp"
#include "engine/core/value.hpp"
#include "kernels/smoke_cloud.hpp"

namespace tess::Smoke {

inline constexpr std::string_view KIND = "smoke_launcher";
inline constexpr int MAX_TUBES = 16, MAX_GROUP = 12;
inline constexpr double ROUND_MASS = 0.58;             // kg
inline constexpr double TRAVEL_SPEED = 15.6;           // m/s
inline constexpr int LEFT_ONLY = -2, RIGHT_ONLY = -3;  // values of a profile's `single`

enum class Mode { PAIR, ALTERNATE, SINGLE, SALVO, BURST, SEQUENCE };
inline constexpr PerKind<Mode, std::string_view> MODES({"左右同时", "左右交替", "单组发射", "全部齐射",
                                                        "分批发射", "自定义顺序"});
enum Pattern { ROW, CLUSTER, FAN, BOX, LOOSE };
inline constexpr PerKind<Pattern, std::string_view> PATTERNS({"豹2式并排", "挑战者式紧凑簇", "扇形展开",
                                                              "箱式护框", "自由排列"});
enum Arrangement { ONE_ROW, TWO_ROWS, STAGGERED, BY_TUBE };
inline constexpr PerKind<Arrangement, std::string_view> ARRANGEMENTS({"单排", "双排", "上下错列",
                                                                      "逐管自定义"});
inline constexpr auto BANKS = std::to_array<std::string_view>({"按安装位置", "左组", "右组", "指定组"});

// ---- Records

Dict configure(Dict launcher);                // its `smoke` record, made when missing
Dict profile(const Dict& design, int group);  // to read
Dict edit_profile(Dict design, int group);    // to change, made when missing
std::string group_name(const Dict& launcher);
int bank(const Dict& launcher, double local_x);  // 1 left, 2 right, 3 neither
bool valid_part(const Dict& launcher);
bool valid_profiles(const Value& profiles, const Array& accessories);
void prune(Dict design);
void mirror_config(const Dict& source, Dict copy);
Array ensure_trim(Dict smoke, int tube);  // the live trim of a tube

// ---- Geometry, in the launcher's frame: y off its surface, −z forward

struct Tube {
  Vec3 point{0.0};
  double yaw = 0, pitch = 0;  // °
  bool loaded = true;
};
std::vector<Tube> arrangement(const Dict& launcher);
Vec3 dimensions(const Dict& launcher);  // m
double mass(const Dict& launcher);      // kg

// ---- Firing

struct TubeRef {
  int id = 0, tube = 0, bank = 0;
};
std::vector<TubeRef> choose(std::span<const TubeRef> ready, Mode mode, int requested, int amount,
                            int preferred_bank);

struct Launch {
  Vec3 point{0.0}, direction{0.0}, velocity{0.0};  // world
};
Launch flight(const Transform& muzzle, const Vec3& carrier = Vec3(0.0));

}  // namespace tess::Smoke
