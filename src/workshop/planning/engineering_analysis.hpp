#pragma once

// The engineering figures of a compiled design in four states of loading: mass and balance,
// what everything weighs, how it rests on its wheels, and what an engineer would object to.
//
//   const Blueprint blueprint = Compiler::compile(design, {.draft_report = true, .mass_breakdown = true});
//   const Analysis::Result full = Analysis::evaluate(blueprint, Analysis::FULL);

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/kind_table.hpp"
#include "vehicle/compiler/blueprint.hpp"
#include "vehicle/running/balance.hpp"

namespace tess::Analysis {

enum Load { DESIGNED, FULL, HALF, EMPTY };
inline constexpr PerKind<Load, std::string_view> LOADS({"设计装载", "满油 / 已配置弹种满载", "半油 / 半弹",
                                                        "空油 / 空弹"});

// The quarters of a vehicle, and the ways it may tip over: the order of all lists of four.
inline constexpr std::array<std::string_view, 4> REGIONS{"左前", "右前", "左后", "右后"};
inline constexpr std::array<std::string_view, 4> DIRECTIONS{"向左", "向右", "向前", "向后"};

// What a vehicle's mass is made of.
inline constexpr PerKind<MassRow::Category, std::string_view> CATEGORIES(
    {"车体结构装甲", "炮塔与座圈", "附加防护", "武器系统", "发动机", "传动", "悬挂与行走", "油箱与燃油",
     "弹架与弹药", "乘员", "设备与其他"});

struct Part {
  MassRow::Category category = MassRow::Category::OTHER;
  std::string collection;  // the design list that holds it, and its place there; see MassRow
  int index = 0, side = -1;
  std::string title;
  double mass = 0;   // kg
  Vec3 center{0.0};  // vehicle space
};

struct Result {
  Load load = DESIGNED;
  double mass = 0;                                 // kg
  Vec3 center{0.0};                                // vehicle space
  Vec4 regions{0.0};                               // kg, by REGIONS
  std::array<double, CATEGORIES.size()> groups{};  // kg, by CATEGORIES; 0 for those without a part
  std::vector<Part> parts;                         // the heaviest first

  // How it rests on level ground. Where that can't be told the ground is that of the workshop.
  Balance::Result balance;

  double fuel = 0;   // L on board
  int ammo = 0;      // rounds on board, for all guns
  int belted = 0;    // of these in machine guns
  double power = 0;  // kW that drive it
  double kw_t = 0;   // kW/t
  std::string drive_label, engine;
  bool mixed_saved = false;  // it drives on tyres, but a track is still switched on

  std::vector<std::string> diagnoses;  // for the player
};

// The blueprint must have a report with its mass breakdown; without a report all is empty.
Result evaluate(const Blueprint& blueprint, Load load);

}  // namespace tess::Analysis
