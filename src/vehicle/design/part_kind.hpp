#pragma once

// Everything aboard that can break, and all that its kind decides. Whoever adds a kind
// gives it a value in its enum (modules: module_kind.hpp) and a row in part_kind.cpp.

#include <cstdint>
#include <optional>
#include <string_view>

#include "engine/core/math.hpp"
#include "vehicle/design/module_kind.hpp"

namespace tess {

enum class PartKind : std::uint8_t {
  MODULE,  // a crew seat too; which one tells its ModuleKind
  BREECH,
  BARREL,
  FEED,
  MG_MOUNT,
  SMOKE_MOUNT,
  SMOKE_TUBE,
  OPTIC,
  RANGEFINDER,
  SIGHT_DEVICE,
  HATCH_FRAME,
  HATCH_LEAF,
  CUPOLA,
  CUPOLA_BRACKET,
  CUPOLA_SHIELD,  // its number is written as a letter
  EXTERNAL_ARMOR,
  COMPOSITE,
  ERA,
  WHEEL,
  SUSPENSION,
  TRACK,
  SPROCKET,
  TRANSMISSION,  // a side's final drive
  TIRE,
  HUB,
  ROAD_SPRING,
  ROAD_JOINT,
  INTERIOR_BULKHEAD,
  INTERIOR_LINER
};

// The kind of a module or of any other part.
struct Breakable {
  PartKind part = PartKind::MODULE;
  ModuleKind module = ModuleKind::UNKNOWN;

  constexpr Breakable() = default;
  constexpr Breakable(ModuleKind kind) : module(kind) {}
  constexpr Breakable(PartKind kind) : part(kind) {}
  constexpr bool operator==(const Breakable&) const = default;
};

struct ModuleSpec {
  std::string_view name;   // as players read it
  std::string_view page;   // of the workshop; empty for gun parts of old designs
  Vec3 size{0.0};          // m, where nothing else decides it
  double mass = 0;         // kg
  double capacity = 0;     // of a new module
  std::string_view color;  // of its plain box
  Vec2 place{0.0};         // where it would rather stand: shares of the bay's width and length
  double reserve = 0;      // s for which a full battery feeds all devices
};

struct PartSpec {
  Breakable kind;
  std::string_view key;        // its text in designs, keys of parts and messages
  double cover = -1;           // mm of penetration that crossing 0.43 m of it costs
  double durability = -1;      // divides every loss
  double screening = -1;       // share of a fragment's energy that it stops
  double repair_seconds = -1;  // of work for the crew; 0: it can do nothing
  // What a crew can't do without it. The computer's crews mend LATER ones after the battle.
  enum Need : std::uint8_t { UNKNOWN, LATER, DRIVING, SEEING, GUN, MACHINE_GUN } needed_for = UNKNOWN;
  bool listed = true;            // among the parts whose state players read
  std::string_view letter = {};  // on the condition map
  bool vital = false;            // the small map shows it too
  ModuleSpec module = {};
};
const PartSpec& part_spec(Breakable kind);

std::optional<PartKind> part_kind(std::string_view key);  // never MODULE

}  // namespace tess
