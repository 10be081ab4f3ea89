/*
 * Checks the wheels of a changed design against its hull and, where they strike it, cuts arches
 * into the hull's mesh and stages the result as a free shape. The same check then runs on the
 * staged design, and what still collides becomes the plan's warning.
 */
#include "workshop/planning/road_plans.hpp"

#include "engine/core/text.hpp"
#include "vehicle/running/wheel_clearance.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess::Plan {

EngineeringPlan running_gear(const Dict& next, std::string_view said) {
  return {.design = next, .affected = {std::string(said)}, .running_only = true};
}

EngineeringPlan wheel_arches(const Dict& next, std::string_view said, bool new_gear) {
  const DesignContext context(next);
  if (WheelClearance::conflicts(context).empty()) {
    return new_gear ? running_gear(next, said)
                    : EngineeringPlan{.error = "现有装甲已为全部车轮留出运动空间。"};
  }

  const Dict hull = next.dict("hull"), road = next.dict("road");
  const WheelClearance::Opening arches = WheelClearance::opening(
      hull, edit_mesh(hull, 0), road.array("axles"), int(road.whole("arch_style")), road.real("arch_arc", 1));
  if (arches.created == 0) {
    return new_gear
               ? running_gear(next, std::string(said) + " 当前轮位仍需调整，原车体保留。")
               : EngineeringPlan{.error = "此处无法生成封闭轮拱。可将车轮向外移，或使用工程模式手动修改。"};
  }

  // The context was built from `next`, so the staged plan holds the new gear and the cut hull,
  // while `alternative` keeps that gear with the hull uncut.
  EngineeringPlan plan = stage(context, 0, free_shape(hull, arches.mesh));
  if (!plan) return plan;
  plan.affected.insert(plan.affected.begin(), std::string(said));
  if (new_gear) plan.alternative = next;
  if (const auto left = WheelClearance::conflicts(plan.design).size())
    plan.warning = Text::format("%d 个轮位仍有干涉，可调整轮距、位移或轮拱形状。", left);
  return plan;
}

}  // namespace tess::Plan
