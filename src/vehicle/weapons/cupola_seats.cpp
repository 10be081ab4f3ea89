// Machine guns on commander's cupolas, be they hatches or vision devices.

#include "engine/core/polygon.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::WeaponLayout {

namespace {

double mount_height(const Dict& gun) {
  return gun.dict("mg").real("height", 0.2);
}

// Brackets 0 and 1 both have an arc of 0 but differ: 0 means that the hatch offers no seat at all,
// 1 gives a seat without any arc.
std::optional<CupolaSeat> hatch_seat(const DesignContext& context, const Dict& gun, int id) {
  constexpr std::array<double, 4> ARCS{0, 0, 80, 180};  // by `bracket`
  const std::optional<Hatch::Fitting> fitting = Hatch::station(context, id, host_of(gun));
  if (!fitting) return {};
  const Dict& hatch = fitting->part;
  const std::int64_t bracket = hatch["bracket"].whole(0, 0, ARCS.size() - 1);
  if (bracket == 0) return {};

  const Transform& cupola = fitting->visual;
  // Forward is −z, so the gun stands just beyond the front edge, which lies at half the length.
  const double front = -0.51 * hatch.real("length");
  const double top = hatch.real("frame") + hatch.real("height") - Hatch::SEAT;
  return CupolaSeat{.base = cupola * Vec3(0, 0.6 * top, front),
                    .pivot = cupola * Vec3(0, top + mount_height(gun) + 0.06, front - 0.065),
                    .basis = cupola.basis,
                    .arc = ARCS[bracket],
                    .station_id = id};
}

// The host's roof on which a vision device stands; empty when there is none.
std::vector<Vec3> roof_outline(const DesignContext& context, int host, const Dict& mount) {
  // An ordinary shell has one roof face. A free structure may have many roof pieces, so there the
  // mount's panel and plane pick the piece.
  const ArmorSolids solids = Hull::solids(context, host);
  if (solids.empty()) return {};
  const ArmorSolid& shell = *solids.back();
  if (shell.kind != ArmorSolid::Kind::FREE) {
    const ArmorFace* roof = shell.face(Armor::ROOF);
    return roof ? roof->points : std::vector<Vec3>();
  }
  const std::int64_t panel = mount.whole("panel_id", -1), plane = mount.whole("plane_index", -1);
  const ArmorPanel* found = nullptr;
  for (const ArmorPanel& piece : shell.pieces) {
    // An exact plane match wins at once. Otherwise the first piece of the same panel serves, so a
    // mount whose plane index matches nothing still finds a roof.
    if (piece.port || piece.face != Armor::ROOF || piece.panel != panel) continue;
    if (piece.plane_index == plane) return piece.points;
    if (!found) found = &piece;
  }
  return found ? found->points : std::vector<Vec3>();
}

// Gives a seat only for a cupola device on a present roof of the gun's own host, and only if its
// opening fits on that roof. `kind` may be −1 here, so it must pass `is_cupola` before it indexes
// DEVICES.
std::optional<CupolaSeat> device_seat(const DesignContext& context, const Dict& gun, const Dict& device) {
  const int kind = int(device["type"].whole(-1, 0, Observation::DEVICES.size() - 1));
  const Dict mount = device.dict("mount");
  const int host = host_of(gun);
  if (!Observation::is_cupola(kind) || host_of(mount) != host || mount.whole("face", -1) != Armor::ROOF)
    return {};
  if (!Armor::present(context.structure(host), Armor::ROOF)) return {};
  const std::vector<Vec3> roof = roof_outline(context, host, mount);
  if (roof.empty()) return {};

  const Transform pose = host_pose(context, host);
  const Basis level = Hull::face_basis(pose.basis[1]);
  Polygon outline;
  double height = 0;
  for (const Vec3& corner : roof) {
    // Multiplying with the vector on the left applies the transpose, which takes the point into
    // the axes of `level`. The x and y then form a flat outline in which the opening can be
    // tested; z is kept for the way back.
    const Vec3 at = (pose * corner) * level;  // in the roof's own axes
    outline.emplace_back(at.x, at.y);
    height = at.z;
  }
  const Vec2 middle = Plate::mounted_at(mount, Rect::of(outline));
  const Observation::Device& model = Observation::DEVICES[kind];
  // The opening must lie inside the outline with 2 mm to spare, so a device over the roof's edge
  // carries no gun.
  if (!contains_rect(outline, middle, model.aperture / 2.0 + 0.002)) return {};

  // Undoes both changes of axes, so the seat is in the host's space like that of a hatch.
  const Vec3 foot = pose.rigid_inverse() * (level * Vec3(middle, height));
  const Basis turned = rotation(UP, radians(device.real("bearing")));
  const Vec3& size = model.size;
  const double stand = size.y + mount_height(gun);
  // Base and pivot swing round the foot with the device's bearing. `legacy` lies straight above
  // the foot and ignores the bearing; hatch seats leave it empty.
  return CupolaSeat{.base = foot + turned * Vec3(0, 0.68 * size.y, -0.48 * size.z),
                    .pivot = foot + turned * Vec3(0, stand + 0.1, -0.55 * size.z - 0.13),
                    .basis = turned,
                    .legacy = foot + Vec3(0, stand + 0.035, 0)};
}

// The gun itself is passed over, so it can be bound again to the station it already holds.
bool is_taken(const Dict& design, const Dict& gun, int station) {
  for (const Dict& other : records(design, "guns"))
    if (id_of(other) != id_of(gun) && other.dict("mg").whole("cupola_id") == station) return true;
  return false;
}

struct Candidate {
  Dict cupola;               // a hatch or a vision device
  const char* id = nullptr;  // the key of its station id
  double distance = INF;
};

// Without `legacy`, free hatches and devices compete by distance from the gun to their pivots.
// With it, hatches are left out and a device counts only within 55 mm of its legacy point. A
// `preferred` id narrows the search to that one hatch. `id` stays null when nothing qualifies,
// which is how the caller tells failure.
Candidate nearest_cupola(const DesignContext& context, const Dict& gun, bool legacy, int preferred) {
  constexpr double SAME_PLACE = 0.055;  // m
  const Vec3 stands = gun_mount(context, gun).origin;
  Candidate best;
  const auto consider = [&](const Dict& cupola, const char* key, const Vec3& place, double reach) {
    const double away = distance(stands, place);
    // The strict comparison keeps the first of equals, so a hatch wins over a device at the same
    // distance.
    if (away < best.distance && away <= reach) best = {cupola, key, away};
  };

  if (!legacy) {
    for (const Dict& hatch : records(context.design, "hatches")) {
      const int id = id_of(hatch);
      if (host_of(hatch) != host_of(gun) || (preferred != 0 && id != preferred)) continue;
      if (is_taken(context.design, gun, id)) continue;
      if (const std::optional<CupolaSeat> seat = hatch_seat(context, gun, id))
        consider(hatch, "id", seat->pivot, INF);
    }
  }
  if (preferred != 0) return best;
  for (const Dict& device : records(context.design, "optics")) {
    const int station = int(device.whole("station_id"));
    // Station 0 means that the device has carried no gun yet, so there is nothing to be taken.
    if (station != 0 && is_taken(context.design, gun, station)) continue;
    const std::optional<CupolaSeat> seat = device_seat(context, gun, device);
    if (!seat) continue;
    consider(device, "station_id", legacy ? *seat->legacy : seat->pivot, legacy ? SAME_PLACE : INF);
  }
  return best;
}

}  // namespace

std::optional<CupolaSeat> cupola_mount(const DesignContext& context, const Dict& gun) {
  const int id = int(gun.dict("mg").whole("cupola_id"));
  if (id == 0 || MG::mount(gun) != MG::ROOF) return {};
  // Hatch ids and the station ids of devices are looked up as one set of numbers, hatches first.
  // Once a hatch has the id its answer is final, even an empty one; devices are not tried after
  // it.
  if (!find(context.design.array("hatches"), id).empty()) return hatch_seat(context, gun, id);
  for (const Dict& device : records(context.design, "optics"))
    if (device.whole("station_id") == id) return device_seat(context, gun, device);
  return {};
}

bool bind_cupola(Dict design, Dict gun, bool legacy, int preferred) {
  if (!is_machine_gun(gun) || MG::mount(gun) != MG::ROOF) return false;
  // The search comes before any change, so a call that returns false has taken no id and written
  // nothing to the design or the gun.
  auto [cupola, id, away] = nearest_cupola(design, gun, legacy, preferred);
  if (!id) return false;
  if (!cupola.has(id)) cupola.set(id, double(take_id(design)));  // a device that carries its first gun
  // Must follow the line above, which may only just have given the device its station id.
  gun.dict("mg").set("cupola_id", cupola[id]);
  gun.set("p", numbers(Vec3(0.0)));
  return true;
}

}  // namespace tess::WeaponLayout
