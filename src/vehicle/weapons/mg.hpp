#pragma once

// Machine guns: guns with an `mg` sub-record.

#include <array>
#include <string_view>

#include "engine/core/kind_table.hpp"
#include "engine/core/row_table.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/weapons/arms.hpp"
#include "vehicle/weapons/rounds.hpp"

namespace tess::MG {

enum Mount { ROOF, BALL, COAX, FREE };  // values of the sub-record's `mount`
inline constexpr PerKind<Mount, std::string_view> MOUNTS({"车顶旋转架", "车体球形座", "火炮同轴座",
                                                          "自由支架"});
inline constexpr std::array ROLES{Duty::GUNNER, Duty::COMMANDER, Duty::RADIO_OPERATOR, Duty::DRIVER,
                                  Duty::LOADER};
inline constexpr PerRow<ROLES, std::string_view> ROLE_LABELS({"炮手", "车长", "通讯员", "驾驶员", "装填手"});
inline constexpr auto AMMO =
    std::to_array<RoundKind>({RoundKind::MG, RoundKind::MG_AP, RoundKind::MG_TRACER});
inline constexpr int FEED_ROUNDS = 120;  // a box, and a feed

struct Model {
  std::string_view name, nation;
  double caliber = 0;  // mm
  double barrel = 0;   // m
  Vec3 body{0.0};      // receiver, m
  double mass = 0;     // kg
  double rate = 0;     // rounds a minute
  double change = 0;   // s to change the feed
  double spread = 0;   // radius of the scatter at unit distance
  double impulse = 0;  // N·s
};
extern const std::array<Model, 5> MODELS;
inline constexpr int HEAVY = 2;  // the heavy model

Dict defaults();  // a fresh `mg` sub-record
bool valid(const Dict& gun);
int mount(const Dict& gun);
const Model& spec(const Dict& gun);
void change_model(Dict gun, int model);
Duty role(const Dict& gun);  // of the crew member that works it

struct Stock {
  int ball = 0, piercing = 0, tracer = 0;  // MG, MG_AP, MG_TRACER
  int left() const { return ball + piercing + tracer; }
};
Stock stock(const Dict& gun);
Vec3 feed_size(const Dict& gun);     // m
double round_mass(const Dict& gun);  // kg
GunProfile profile(const Dict& gun);

}  // namespace tess::MG
