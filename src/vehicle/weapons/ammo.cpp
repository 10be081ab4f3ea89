/*
 * Works out the size and mass of rounds at a given calibre, how many fit a rack or autoloader, and
 * where each one lies. Cartridge rows from Arms are scaled by powers of the calibre. contents()
 * ties it together: it finds the gun served, refuses modules that cannot feed it, takes a limit
 * from grid() or the loader, lets load() choose the kinds in order, then places them.
 */
#include "vehicle/weapons/ammo.hpp"

#include <algorithm>
#include <cmath>

#include "vehicle/design/module_kind.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Ammo {

namespace {

const Arms::RoundTraits::Cartridge& row(RoundKind kind) {
  return Arms::round_traits(kind).cartridge;
}

// Loaders take one fixed kind for width and another for length, so their shape depends on calibre
// alone, not on the load.
double widest(double mm) {
  return dimensions(mm, RoundKind::HESH).x;
}

double longest(double mm) {
  return dimensions(mm, RoundKind::APFSDS).z;
}

bool mixed(const Dict& part) {
  return part.is("round_type", Arms::MIX);
}

// None for a mixture and for what is no round.
std::optional<RoundKind> own_kind(const Dict& part) {
  return Arms::round_kind(part.text("round_type", Arms::key(RoundKind::AP)));
}

int wanted(const Dict& part, RoundKind kind) {
  return int(part.dict("load_mix")[Arms::key(kind)].whole(0, 0, MAX_LOAD));
}

// What the module takes, round by round.
std::vector<RoundKind> load(const Dict& part, const Dict& gun, std::size_t limit) {
  // own_kind() must hold a value here; contents() ensures it by asking stows_for() first.
  if (!mixed(part)) return std::vector(limit, *own_kind(part));
  const std::vector<RoundKind> kinds = mix_types(part, gun);
  std::vector<RoundKind> rounds;
  if (part["load_mix"].is_dict()) {
    for (const RoundKind kind : kinds) rounds.insert(rounds.end(), wanted(part, kind), kind);
    // Kinds are served in order and the tail is cut: wanting 15 and 10 with a limit of 20 gives 15
    // and 5.
    rounds.resize(std::min(rounds.size(), limit));
  } else if (!kinds.empty()) {
    for (std::size_t i = 0; i < limit; ++i) rounds.push_back(kinds[i % kinds.size()]);
  }
  return rounds;
}

bool stows_for(const Dict& part, const Dict& gun) {
  if (is_machine_gun(gun)) return false;
  const ModuleKind module = module_kind(part);
  if (module == ModuleKind::CAROUSEL_LOADER && !WeaponLayout::takes_autoloader(gun, module)) return false;
  if (mixed(part)) return module != ModuleKind::ROUND;
  const std::optional<RoundKind> kind = own_kind(part);
  return kind && std::ranges::count(Arms::ammo_types(gun), *kind) > 0;
}

}  // namespace

// ---- Rounds

double caliber(const Dict& design, const Dict& part) {
  const Dict gun = WeaponLayout::served_gun(design, part);
  return gun.empty() ? part.real("caliber", 75) : gun.real("size");
}

// A row diameter of 0.5 is the full bore, 0.1 m at 100 mm. Length grows more slowly than width:
// about 1.77 times from 75 to 150 mm.
Vec3 dimensions(double mm, RoundKind kind) {
  const double diameter = mm * 0.002 * row(kind).diameter;
  return {diameter, diameter, row(kind).length * std::pow(mm / 75, 0.82)};
}

double mass(double mm, RoundKind kind) {
  return row(kind).mass * std::pow(mm / 75, 1.9);
}

// ---- Loaders

Vec3 single_deck_carousel_size(double mm) {
  const double span = 2 * (longest(mm) + std::max(0.12, 1.68 * widest(mm)) + 0.037);
  return {span, 1.24 * widest(mm) + 0.11, span};
}

Vec3 loader_size(ModuleKind loader, double mm) {
  const double d = widest(mm);
  if (loader == ModuleKind::BUSTLE_LOADER)
    return {6 * (d + 0.018) + 0.1, 2 * (d + 0.024) + 0.128, longest(mm) + 0.14};
  // Two decks hold what one held on a wider ring.
  const Vec3 single = single_deck_carousel_size(mm);
  // Keeps the box at 70% of the single deck's volume. With d = 0.1 the height goes from 0.234 to
  // 0.28 and the span shrinks to about 0.76 of the single ring.
  const double height = 2 * d + 0.08, span = single.x * std::sqrt(0.7 * single.y / height);
  return {span, height, span};
}

Vec3 carousel_piece_size(double mm, std::optional<RoundKind> projectile) {
  if (!projectile) return {widest(mm), widest(mm), 0.47 * longest(mm)};
  return dimensions(mm, *projectile) * Vec3(1, 1, 0.55);
}

Magazine loader_slots(ModuleKind loader, double mm) {
  const Vec3 size = loader_size(loader, mm);
  const int count = WeaponLayout::loader_limit(loader);
  Magazine slots;
  for (int cell = 0; cell < count; ++cell) {
    StowedRound slot{.cell = cell};
    if (loader == ModuleKind::BUSTLE_LOADER) {
      // Takes off the margins added in loader_size(), so both must change together. Cell 8 is
      // column 2 of the upper row: side −0.5, level 0.25.
      const double side = cell % 6 - 2.5, level = cell < 6 ? -0.25 : 0.25;
      slot.at = {side * (size.x - 0.1) / 6, level * (size.y - 0.128), 0};
    } else {
      slot.basis = rotation(UP, TAU * cell / count);
      slot.at = slot.basis * BACK * (size.x * CAROUSEL_TAIL - carousel_piece_size(mm, {}).z / 2);
    }
    slots.push_back(slot);
  }
  return slots;
}

Transform carousel_piece_pose(const StowedRound& slot, const Vec3& size, const Vec3& charge, double deck,
                              bool upper) {
  // Lines up the outer ends of piece and charge: a 0.3 m piece with a 0.4 m charge moves out by
  // 0.05 m.
  const Vec3 outward = slot.basis * BACK * ((charge.z - size.z) / 2);
  return {slot.basis * scaled(size).basis, slot.at + outward + UP * (upper ? deck : -deck)};
}

// ---- Racks and what they hold

Vec3 rack_size(const Dict& part) {
  return glm::max(part.vec3("rack_size", RACK_SIZE), 0.0);
}

Grid grid(const Dict& part, double mm, const Dict& gun) {
  std::vector<RoundKind> kinds;
  if (mixed(part))
    kinds = mix_types(part, gun);
  else
    kinds = {own_kind(part).value_or(RoundKind::AP)};
  // A mixture whose counts are all 0 has no kinds; without a fallback the pitch would be bare
  // clearance and the capacity far too high.
  if (kinds.empty()) kinds = {RoundKind::HEAT};
  Vec3 envelope{0.0};
  for (const RoundKind kind : kinds) envelope = glm::max(envelope, dimensions(mm, kind));

  Grid grid;
  grid.pitch = envelope + Vec3(0.017, 0.016, 0.025);
  const Vec3 usable = rack_size(part) - Vec3(0.024, 0.024, 0.028);
  double capacity = 1;
  for (int axis = 0; axis < 3; ++axis) {
    // A rack smaller than its margins counts as 0 cells. The default rack with an envelope of 0.15
    // × 0.15 × 0.6 m gets 3 × 3 × 1.
    grid.cells[axis] = int(clamp(std::floor(usable[axis] / grid.pitch[axis]), 0, 1e6));
    capacity *= grid.cells[axis];
  }
  grid.capacity = int(std::min<double>(MAX_LOAD, capacity));
  return grid;
}

int storage_limit(const Dict& part, double mm, const Dict& gun) {
  const ModuleKind kind = module_kind(part);
  return is_autoloader(kind) ? WeaponLayout::loader_limit(kind) : grid(part, mm, gun).capacity;
}

std::vector<RoundKind> mix_types(const Dict& part, const Dict& gun) {
  std::vector<RoundKind> kinds = Arms::ammo_types(gun);
  // Explicit counts win over the defaults by gun type. Autocannons come before family(), which
  // reports a gun without a template as rifled.
  if (part["load_mix"].is_dict())
    std::erase_if(kinds, [&](RoundKind kind) { return wanted(part, kind) == 0; });
  else if (is_autocannon(gun))
    kinds.resize(3);
  else if (Arms::family(gun) == GunFamily::RIFLED)
    std::erase_if(kinds, [](RoundKind kind) { return std::ranges::count(Arms::LEGACY_TYPES, kind) == 0; });
  return kinds;
}

Magazine contents(const Dict& design, const Dict& part) {
  const Dict gun = WeaponLayout::served_gun(design, part);
  if (!stows_for(part, gun)) return {};
  const ModuleKind kind = module_kind(part);
  if (kind == ModuleKind::ROUND) return {{.kind = *own_kind(part)}};

  const double mm = caliber(design, part);
  const bool loader = is_autoloader(kind);
  const Grid rack = loader ? Grid{.capacity = WeaponLayout::loader_limit(kind)} : grid(part, mm, gun);
  const auto limit = std::size_t(clamp(part.real("capacity"), 0, rack.capacity));
  const std::vector<RoundKind> rounds = load(part, gun, limit);

  Magazine magazine;
  if (loader) magazine = loader_slots(kind, mm);
  // Rounds fill the first slots and the rest are dropped. The limit never exceeds the loader's
  // count, so this cannot append a slot without a cell.
  magazine.resize(rounds.size());
  const auto [across, up, deep] = rack.cells;
  for (int i = 0; i < int(rounds.size()); ++i) {
    magazine[i].kind = rounds[i];
    if (loader) continue;
    // Integer division fills across, then up, then deep: in a 3 × 2 × 2 grid round 7 is cell (1,
    // 0, 1), at (0, −0.5, 0.5) pitches from the centre. A zero axis makes the capacity 0, so the
    // loop never divides by it.
    const Vec3 cell(i % across, i / across % up, i / (across * up));
    magazine[i].at = (cell - (Vec3(across, up, deep) - 1.0) / 2.0) * rack.pitch;
  }
  return magazine;
}

}  // namespace tess::Ammo
