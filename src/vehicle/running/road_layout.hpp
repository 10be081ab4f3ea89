#pragma once

// The wheeled chassis (`road` of a design): up to six axles with a wheel on each
// end. Side 0 is the left wheel.

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/core/value.hpp"

namespace tess::RoadLayout {

inline constexpr int MAX_AXLES = 6;
inline constexpr auto STEERING = std::to_array<std::string_view>({"固定", "随前轴同向", "反相转向"});
inline constexpr auto HUBS = std::to_array<std::string_view>({"冲压轮毂", "分体螺栓轮毂", "加强轮毂"});

struct Tire {
  std::string_view name, name_short, file;
  double mass = 1;
  std::array<double, 9> grip{}, drag{};  // by the ground kind under the wheel
};
extern const std::array<Tire, 3> TIRES;

struct Suspension {
  std::string_view name, file;
  double mass = 0;              // kg a wheel
  double rest = 0, travel = 0;  // m, of a new axle
  double spring = 1, damping = 1;
};
extern const std::array<Suspension, 3> SUSPENSIONS;
enum SuspensionType { BEAM, WISHBONE, HYDRAULIC };
const Tire& tire(const Dict& wheel);
const Suspension& suspension(const Dict& axle);

// Ranges of the real fields, as forms and checks use them.
struct Limit {
  std::string_view key;
  double low = 0, high = 0;
};
extern const std::array<Limit, 8> AXLE_LIMITS;
extern const std::array<Limit, 10> WHEEL_LIMITS;

bool active(const Dict& design);  // it runs on wheels
Dict wheel(double radius, double width, int tire);
Dict axle(const Dict& hull, int id, double z, int steer, double radius, double width, int tire,
          int suspension);
Dict quick(const Dict& hull, int count);  // a whole chassis of 2 … 4 axles
bool valid(const Value& road);
// A part's PartKey as text, for who has no built vehicle; damage and displays have the PartKey.
std::string key(std::string_view kind, int axle, int side);

Vec3 anchor(const Dict& axle, int side);
double rest(const Dict& axle, const Dict& wheel);    // m
double travel(const Dict& axle, const Dict& wheel);  // m
Vec3 center(const Dict& axle, int side);             // of the wheel at rest

struct WheelWeight {
  double tire = 0, hub = 0, suspension = 0;  // kg
};
WheelWeight weight(const Dict& axle, const Dict& wheel);
double rated_load(const Dict& wheel);    // kg
Box extent(const Dict& axle, int side);  // all it may fill over stroke and steering
std::vector<Vec3> sweep_points(const Dict& axle, int side, double margin = 0.025);

Vec2 dimensions(const Dict& design);  // footprint: width, length
int drives(const Dict& road);         // driven wheels
std::string drive_label(const Dict& road);

struct Turning {
  double reference = 0;  // z about which the vehicle turns
  double curvature = 0;  // 1/m at most; 0 when it cannot steer
  double radius = INF;   // m
};
Turning turning(const Dict& road);
// How far a wheel can be turned, for whoever turns it in every step.
struct Steering {
  Vec3 anchor{0.0};
  double limit = 0;      // rad; 0: it is fixed
  bool opposed = false;  // turns against the front axle
};
Steering steering(const Dict& axle, int side);
double steer_angle(const Steering& wheel, double reference, double command, double curvature,
                   double health = 1);  // radians

}  // namespace tess::RoadLayout
