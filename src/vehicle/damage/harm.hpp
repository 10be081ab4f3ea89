/*
 * Names the causes of damage and the reasons why a vehicle is lost, and ties each to the text that
 * players read. HARMS adds to every cause whether it can set off stowed ammunition. A new cause
 * needs both an enumerator and a row, and the build checks that the two agree.
 */
#pragma once

// What can hurt a vehicle's parts, and what can end it.

#include <string_view>

#include "engine/core/kind_table.hpp"

namespace tess {

enum class Harm {
  SHELL,
  DART,
  JET,
  SHELL_REMAINS,
  SPLINTERS,
  SCABS,
  INNER_BLAST,
  OUTER_BLAST,
  SHELL_BURST,
  SQUASH_HEAD,
  PRESSURE,
  OPTIC_STRUCK,
  SKIRT_STRUCK,
  PLATE_STRUCK,
  ROOF_STRUCK,
  COMPOSITE_STRUCK,
  TILE_SET_OFF,
  TILE_CASING,
  TILE_BACKLASH,
  TILE_SPLINTERS,
  FIRE,
  CHAIN,
  CRASH,
  OVERHEATING
};
struct HarmTraits {
  Harm kind;
  std::string_view name;       // as players read it
  // False for a row that leaves it out. The first eight rows set it, from SHELL to OUTER_BLAST;
  // FIRE and CHAIN do not.
  bool sets_off_ammo = false;  // where it strikes stowed rounds
};
inline constexpr auto HARMS = kind_table<HarmTraits>({
    {Harm::SHELL, "弹体", true},
    {Harm::DART, "侵彻体", true},
    {Harm::JET, "聚能射流", true},
    {Harm::SHELL_REMAINS, "弹体残余", true},
    {Harm::SPLINTERS, "装甲破片", true},
    {Harm::SCABS, "背面剥落", true},
    {Harm::INNER_BLAST, "舱内爆炸破片", true},
    {Harm::OUTER_BLAST, "外部爆炸破片", true},
    {Harm::SHELL_BURST, "弹体冲击"},
    {Harm::SQUASH_HEAD, "碎甲弹爆炸"},
    {Harm::PRESSURE, "爆炸冲击"},
    {Harm::OPTIC_STRUCK, "观察装置命中"},
    {Harm::SKIRT_STRUCK, "侧裙板命中"},
    {Harm::PLATE_STRUCK, "外部防护命中"},
    {Harm::ROOF_STRUCK, "顶部结构命中"},
    {Harm::COMPOSITE_STRUCK, "装甲层命中"},
    {Harm::TILE_SET_OFF, "爆反已触发"},
    {Harm::TILE_CASING, "爆反外壳受击"},
    {Harm::TILE_BACKLASH, "爆反自损"},
    {Harm::TILE_SPLINTERS, "爆反自损破片"},
    {Harm::FIRE, "火势"},
    {Harm::CHAIN, "殉爆"},
    {Harm::CRASH, "撞击"},
    {Harm::OVERHEATING, "过热"},
});
// Stops the build when a cause is added to Harm but not here, so a lookup cannot meet a gap.
static_assert(HARMS.complete(), "a kind of harm without a row, or with two");

// Why a vehicle is a wreck.
enum class WreckReason { NONE, AMMUNITION, STRUCTURE, CREW, ABANDONED, PLAYER_LEFT };
// The texts stand in the order of WreckReason, so a reason put in the middle needs its text at the
// same place.
inline constexpr PerKind<WreckReason, std::string_view> WRECK_REASONS({"", "弹药架殉爆", "车体结构严重破坏",
                                                                       "乘员不足", "弹药耗尽，乘员弃车",
                                                                       "玩家离开对局"});

}  // namespace tess
