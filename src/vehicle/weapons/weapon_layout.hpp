#pragma once

// Turrets and guns: their records and ids, and where they stand.
//
// Every gun stands on a host, the hull (0) or a turret (its id). `next_station_id`
// of the design numbers turrets, guns, hatches, skirt groups, armour parts and
// smoke launchers together and only grows.

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess {
enum class ModuleKind;
}

namespace tess::WeaponLayout {

inline constexpr int MAX_TURRETS = 6, MAX_GUNS = 12;
inline constexpr Vec2 HAND_PITCH{-3, 8};  // ° without an elevation drive
inline constexpr double HAND_ARC = 5;     // ° to each side

int loader_limit(ModuleKind loader);       // rounds
double loader_seconds(ModuleKind loader);  // a cycle

// ---- Records

enum class MountMode { RING, UNSEATED, FIXED };

Dict new_turret();
Dict new_gun(int host);
Dict new_autocannon(int host);
Dict new_machine_gun(int host, int model, int mount, int parent);
int take_id(Dict design);  // the next number of the series that all stations and parts share
int insert(Dict design, std::string_view list, Dict item);  // numbers it and appends it; its id

Dict find(const Array& items, int id);  // the live record; empty when there is none
Dict turret(const Dict& design, int id);
Dict gun(const Dict& design, int id);
Dict served_gun(const Dict& design, const Dict& module);  // by its `gun_id`

std::string label(const Dict& design, std::string_view list, int id);  // "turrets" or "guns"
int primary(const Dict& design);                                       // gun id; 0 without guns
void set_primary(Dict design, int id);
int paired_id(const Array& items, int id);  // the mirror partner, or id
MountMode mount_mode(const Dict& turret);
void turret_form(Dict turret, int form);  // carries its openings along

// ---- Drives and autoloaders: places in `modules`, −1 for none

int drive_index(const Dict& design, ModuleKind kind, int id);  // of that axis, hand or electric
double drive_gain(const Dict& drive);
bool powered(const Dict& drive);
int pitch_owner(const Dict& design, const Dict& gun);  // id of the gun whose elevation it shares

bool takes_autoloader(const Dict& gun, ModuleKind loader);
int autoloader_index(const Dict& design, int gun);
bool uses_carousel(const Dict& design, int gun);
std::string_view autoloader_zone(const Dict& design, int host, ModuleKind loader);

// ---- Poses. Those of the design's own turrets and guns are remembered.

// The hull's height, in vehicle space.
double roof(const DesignContext& context, ArmorSide side = ArmorSide::OUTER, const Vec3& at = Vec3(0.0));
double weapon_deck(const DesignContext& context, int host, const Vec3& at);  // host space
Transform turret_pose(const DesignContext& context, const Dict& turret);
Transform host_pose(const DesignContext& context, int host);         // host space → vehicle space
Transform gun_mount(const DesignContext& context, const Dict& gun);  // the gun frame in host space
Transform gun_pose(const DesignContext& context, const Dict& gun);   // and in vehicle space
Vec3 pivot_offset(const Dict& gun);                                  // of the trunnion, gun frame
Transform pivot_pose(const Vec3& pivot, double pitch, double yaw);   // °; a turn about it

bool weapon_exposed(const DesignContext& context, const Dict& gun);    // it stands outside the armour
double horizontal_arc(const DesignContext& context, const Dict& gun);  // ° to each side on its own mount

// ---- Turret rings

inline constexpr double RING_MIN_SPAN = 0.15, RING_MAX_SPAN = 8.5;
inline constexpr double RING_MIN_HEIGHT = 0.03, RING_MAX_HEIGHT = 1.5, RING_DEFAULT_HEIGHT = 0.12;

Vec2 ring_size(const Dict& turret);  // across, and fore and aft
double ring_radius(const Dict& turret);
double ring_height(const Dict& turret);
double ring_mass(const Dict& turret);
double ring_aperture(const Dict& turret);  // radius of the way into the hull; 0 when closed
double recommended_ring(const Dict& turret);
Transform ring_roof_pose(const DesignContext& context, const Dict& turret);
bool ring_fits(std::span<const Plane> planes, const Vec3& at, double radius, double longitudinal = -1,
               const Basis& facing = Basis(1.0));

// ---- Machine guns on cupolas

struct CupolaSeat {
  Vec3 base{0.0}, pivot{0.0};  // host space
  Basis basis{1.0};
  double arc = 180;            // ° to each side
  int station_id = 0;          // hatches only
  std::optional<Vec3> legacy;  // devices only: the seat of designs before cupola pivots
};
std::optional<CupolaSeat> cupola_mount(const DesignContext& context, const Dict& gun);

// Binds a roof machine gun to the nearest free cupola.
bool bind_cupola(Dict design, Dict gun, bool legacy = false, int preferred = 0);

}  // namespace tess::WeaponLayout
