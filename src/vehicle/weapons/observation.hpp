#pragma once

// Vision devices: the crew's eyes, bound to mount frames (`optics` of a design).

#include <array>
#include <optional>
#include <string_view>

#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::Observation {

inline constexpr int LIMIT = 16;

struct Device {
  std::string_view name;
  Vec2 aperture{0.0};                      // m, of the port
  Vec3 size{0.0};                          // m
  Vec2 view{0.0};                          // ° of one sight
  double glass = 0, frame = 0, cover = 0;  // mm
  double mass = 0;                         // kg
  int sectors = 1;
};
inline constexpr auto DEVICES = std::to_array<Device>({
    {"装甲观察缝", {0.28, 0.055}, {0.44, 0.18, 0.11}, {30, 12}, 7, 26, 0, 13, 1},
    {"可开闭观察窗", {0.42, 0.2}, {0.55, 0.34, 0.15}, {54, 28}, 21, 31, 32, 28, 1},
    {"棱镜式驾驶员潜望镜", {0.24, 0.18}, {0.31, 0.28, 0.25}, {62, 33}, 14, 24, 0, 19, 1},
    {"低矮车体潜望镜", {0.33, 0.25}, {0.42, 0.16, 0.36}, {74, 33}, 19, 29, 0, 27, 1},
    {"多观察缝指挥塔", {0.39, 0.39}, {0.69, 0.35, 0.69}, {44, 18}, 9, 35, 29, 116, 6},
    {"环形棱镜观察指挥塔", {0.41, 0.41}, {0.75, 0.29, 0.75}, {66, 31}, 17, 37, 32, 138, 6},
    {"旋转潜望镜", {0.23, 0.23}, {0.3, 0.34, 0.3}, {58, 35}, 14, 24, 0, 25, 1},
    {"升降潜望镜", {0.25, 0.26}, {0.3, 0.46, 0.31}, {61, 36}, 14, 22, 0, 31, 1},
});
constexpr bool is_cupola(int kind) {
  return kind == 4 || kind == 5;
}
inline constexpr int MAST = 7;  // a periscope that can be raised
constexpr bool turns(int kind) {
  return kind == 6 || kind == MAST;
}

Duty role(int kind);  // DRIVER or COMMANDER: who looks through it
bool eligible(int kind, const MountFrame& frame);
Dict make(int kind, const MountFrame& frame, const Vec3& position);  // a new record, or empty
bool fits(const Dict& device, const MountFrame* frame);
Vec3 surface(const Dict& device, const MountFrame& frame);  // vehicle space
Transform mount_pose(const Dict& device, const MountFrame& frame, const Transform& host_pose);
Dict recommend(const DesignContext& context, int kind, const Vec3& near, int host);  // or empty

// The panels with gun ports and vision ports cut. `inside`: cabin walls, normals turned round.
ArmorPanels panels(const DesignContext& context, int host, ArmorPanels pieces, bool inside = false);

}  // namespace tess::Observation
