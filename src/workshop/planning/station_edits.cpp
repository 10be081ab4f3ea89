// Turrets and guns: their mirror twins, and copies with all that belongs to them.

#include <algorithm>
#include <map>

#include "vehicle/compiler/mounts.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/twins.hpp"

namespace tess::Edit {

namespace {

bool is_coaxial(const Dict& gun) {
  return MG::mount(gun) == MG::COAX;
}

// Where a gun stands without the cupola that carries it: on the roof below.
Vec3 own_point(const Dict& design, const Dict& gun) {
  // On a cupola, "p" is an offset from the pivot of the cupola's seat: a pivot at x 0.4, z -0.3
  // and an offset of 0.1, 0.2 give x 0.5, z -0.1, with the height set to 0. Where no seat is
  // found, the stored point is used as it is.
  const Vec3 point = gun.vec3("p");
  if (!gun.dict("mg").has("cupola_id")) return point;
  const std::optional<WeaponLayout::CupolaSeat> seat = WeaponLayout::cupola_mount(design, gun);
  return seat ? Vec3(seat->pivot.x + point.x, 0, seat->pivot.z + point.z) : point;
}

// ---- Left for right

void mirror_turret(Dict turret) {
  if (turret.has("outline"))
    turret.set("outline", Hull::encoded(mirrored(Hull::decoded(turret.array("outline")))));
  const bool free = Free::active(turret);
  // The outline is mirrored for every turret that has one. What follows concerns free and cast
  // shapes, whose plating is keyed by side.
  if (!free && !Cast::uses(turret)) return;
  turret.array("plating").exchange(Armor::LEFT_SIDE, Armor::RIGHT_SIDE);
  if (free) {
    turret.array("plating").exchange(Armor::LOWER_LEFT_SIDE, Armor::LOWER_RIGHT_SIDE);
    return Free::mirror(turret);
  }
  Cast::mirror(turret);
  Array open = turret.array("open_panels");
  for (std::size_t i = 0; i < open.size(); ++i) {
    const std::int64_t zone = open.whole(i);
    // The sum of both zones minus one of them is the other: were they 2 and 3, zone 2 would become
    // 5 - 2 = 3. Panels that are not sides stay as they are.
    if (Armor::is_side(int(zone))) open.set(i, double(Armor::LEFT_SIDE + Armor::RIGHT_SIDE - zone));
  }
}

void mirror_coaxial(Dict gun) {
  negate(gun.dict("mg"), "side");
  negate(gun.dict("mg"), "feed_trim", 0);
}

void mirror_gun(const Dict& design, const Dict& source, Dict copy) {
  mirror_shield(copy);
  for (const char* part : {"breech_trim", "recoil_unit_trim"}) negate(copy, part, 0);
  // The twin belongs on the twin of the host turret. A coaxial gun overrides this below, since it
  // has to share the turret of its new parent.
  int host = twin_turret(design, host_of(source));
  if (Dict mg = copy.dict("mg"); is_machine_gun(copy)) {
    // The copy's point was already worked out on the roof by own_point, so a link to the cupola
    // would make it count as an offset again.
    mg.remove("cupola_id");
    mirror_coaxial(copy);
    if (is_coaxial(copy)) {
      const int parent = twin_gun(design, int(mg.whole("parent")));
      mg.set("parent", double(parent));
      host = host_of(WeaponLayout::gun(design, parent));
    }
  }
  copy.set("turret_id", double(host));

  // Twins never lead each other: then neither would have a drive of its own.
  const int link = int(source.whole("elevation_link")), other = twin_gun(design, link);
  // On the same turret the link can stay as it is. On a twin turret it holds only if the leading
  // gun has a twin too: if gun 4 on turret 1 follows gun 3 and gun 3 has no twin, the copy on
  // turret 2 gets 0 instead of a link across turrets.
  const bool shared = (host == host_of(source) || other != link) && other != id_of(source);
  copy.set("elevation_link", shared ? double(other) : 0.0);
}

// Makes a copy of a station its mirror image.
void mirror_station(const Dict& design, std::string_view list, const Dict& source, Dict copy) {
  // The pair number is taken from the source, so a caller that makes a new twin has to number the
  // source first, as StationCopy::place does.
  copy.set("pair", source["pair"]);
  set_point(copy, mirrored(own_point(design, source)));
  mirror_angles(copy);
  if (list == "turrets")
    mirror_turret(copy);
  else
    mirror_gun(design, source, copy);
}

// What the twin of a gun keeps for itself.
void keep_own_settings(const Dict& design, const Dict& source, const Dict& twin, Dict copy) {
  copy.set("primary", twin["primary"]);
  // Asked of the twin's id and not of the copy, because the carousel depends on the gun as it is
  // installed in the design.
  if (WeaponLayout::uses_carousel(design, id_of(twin))) copy.set("split_load", true);
  if (!is_machine_gun(copy)) return;
  Dict mg = copy.dict("mg");
  const Dict own = twin.dict("mg");
  mg.remove("preferred");
  if (own.has("preferred")) mg.set("preferred", own["preferred"]);
  // With both guns on cupolas, the twin stays on its own one and its point is an offset again. The
  // raw offset is mirrored here, replacing the roof point that mirror_station has set.
  if (source.dict("mg").has("cupola_id") && own.has("cupola_id")) {
    mg.set("cupola_id", own["cupola_id"]);
    set_point(copy, mirrored(source.vec3("p")));
  }
}

}  // namespace

// Brings the twin of a station in line with it, or makes one where there is none. Returns false
// when nothing was done: the station has no twin and needs none, or its copy doesn't fit.
bool sync_station(Dict design, std::string_view list, int index) {
  const Array items = design.array(list);
  const Dict source = items.dict(index);
  const bool gun = list == "guns";
  const int id = WeaponLayout::paired_id(items, id_of(source));
  // A station without a twin gets its own id back. It is given one if it stands off the centre
  // line, if its turret has a twin to carry the new gun, or if it is coaxial, where the side
  // within the mount counts and not the point.
  if (id == id_of(source)) {
    const bool aside = std::abs(source.vec3("p").x) >= CENTER_LINE;
    const bool twin_host = gun && twin_turret(design, host_of(source)) != host_of(source);
    return (aside || twin_host || (gun && is_coaxial(source))) &&
           duplicate_station(design, list, index, true) >= 0;
  }

  // A Dict is a handle on a shared record, so the mirroring works on a real copy and the source
  // stays untouched.
  Dict twin = WeaponLayout::find(items, id), copy = source.copy();
  mirror_station(design, list, source, copy);
  copy.set("id", double(id));
  // Has to come before the twin is cleared, since it reads the twin's old settings.
  if (gun) keep_own_settings(design, source, twin, copy);
  // The record is refilled in place, so its position in the list stays the same, and clearing it
  // first drops keys that the source doesn't have.
  twin.clear();
  twin.merge(copy);
  if (gun) follow_gun(design, twin);
  return true;
}

// ---- Copies

namespace {

Array as_array(const std::vector<Dict>& records) {
  Array list;
  for (const Dict& record : records) list.push(record);
  return list;
}

// A copied gun starts as a secondary one, beside no cupola.
void make_secondary(Dict gun) {
  gun.set("primary", false);
  if (!is_machine_gun(gun)) return;
  gun.dict("mg").remove("cupola_id");
  gun.dict("mg").remove("preferred");
}

// Copies one station with its children. The constructor gathers the children before anything is
// inserted, so copies can't be taken for originals; carry_out checks the limits, places and
// inserts the station, and then copies what hangs on it, translating old ids to new ones through
// guns_ and host_. Use an object for one copy only.
class StationCopy {
 public:
  // Members are initialised in the order of their declaration, and this relies on it: stations_
  // comes from design_, source_ from stations_ and copy_ from source_.
  StationCopy(const Dict& design, std::string_view list, int index, bool reflect)
      : design_(design),
        list_(list),
        turret_(list == "turrets"),
        reflect_(reflect),
        stations_(design_.make_array(list)),
        source_(stations_.dict(index)),
        copy_(source_.copy()) {
    gather_children();
  }

  // Returns the index of the new station, or -1 with the design unchanged when a limit would be
  // passed. The station goes in first because its children need its id, and guns precede modules
  // and armour, which look up their new gun ids in guns_.
  int carry_out() {
    if (!fits()) return -1;
    // A plain copy must not count as a twin of the source's partner. For a mirrored one, place()
    // sets a fresh number afterwards.
    copy_.remove("pair");
    place();
    if (!turret_) make_secondary(copy_);
    const int id = WeaponLayout::insert(design_, list_, copy_);
    if (turret_) {
      host_ = id;
      copy_guns();
    } else {
      // Read from the copy, not the source: a mirrored gun may have moved to the twin turret, and
      // its modules go there with it.
      host_ = host_of(copy_);
      guns_[id_of(source_)] = id;
    }
    copy_modules();
    if (turret_) copy_armor();
    return int(stations_.size()) - 1;
  }

 private:
  // ---- What goes with it

  void gather_children() {
    const int id = id_of(source_);
    const Array modules = design_.array("modules");
    if (!turret_) {
      // A gun takes along its own drive, stabilizers and autoloader; a negative index means that
      // it has none. Other modules, ammunition among them, stay with the original.
      for (const int place : {WeaponLayout::drive_index(design_, ModuleKind::ELEVATION_UNIT, id),
                              FireControl::installed(design_, ModuleKind::AZIMUTH_STABILIZER, id),
                              FireControl::installed(design_, ModuleKind::ELEVATION_STABILIZER, id),
                              WeaponLayout::autoloader_index(design_, id)})
        if (place >= 0) child_modules_.push_back(modules.dict(place));
      return;
    }
    for (const Dict& gun : records(design_, "guns"))
      if (host_of(gun) == id) child_guns_.push_back(gun);
    // Engines are left out, so a copied turret doesn't bring a second one.
    for (const Dict& part : records(modules))
      if (host_of(part) == id && module_kind(part) != ModuleKind::ENGINE) child_modules_.push_back(part);
    for (const Dict& part : records(design_, "armor"))
      if (mount_host(part) == id) child_armor_.push_back(part);
  }

  bool fits() const {
    const Array armor = design_.array("armor");
    const std::size_t most = turret_ ? WeaponLayout::MAX_TURRETS : WeaponLayout::MAX_GUNS;
    // Everything is counted before the first change, so a copy is made whole or not at all. Were 8
    // guns allowed, a turret with 3 could not be copied into a design that has 6, since 6 + 3 > 8.
    return stations_.size() < most &&
           design_.array("guns").size() + child_guns_.size() <= WeaponLayout::MAX_GUNS &&
           design_.array("modules").size() + child_modules_.size() <= Design::MAX_MODULES &&
           armor.size() + child_armor_.size() <= MAX_PARTS &&
           Plate::count_regular(armor) + Plate::count_regular(as_array(child_armor_)) <= Plate::MAX_REGULAR;
  }

  // ---- Where it stands

  void place() {
    constexpr double BEHIND = 0.22, BESIDE = 0.43;  // m
    if (reflect_) {
      // The number must be on the source before mirror_station copies it from there.
      source_.set("pair", next_pair(stations_));
      return mirror_station(design_, list_, source_, copy_);
    }
    Vec3 point = own_point(design_, source_);
    // A free place is preferred. Only when none is found does the turret go behind the original,
    // marked as provisional.
    if (turret_ && Mounts::place_turret(design_, copy_)) {
      copy_.remove("provisional");
      return;
    }
    if (turret_) {
      const double behind = point.z + source_.real("length") + BEHIND;
      // Positive z runs to the rear. A turret at z 0.5 with length 2 would go to 0.5 + 2 + 0.22 =
      // 2.72, but no further back than TURRET_REACH; one that already stands beyond that limit
      // keeps its z.
      point.z = std::min(behind, std::max(point.z, TURRET_REACH));
      copy_.set("provisional", true);
    } else {
      // The step leads towards the centre line and may cross it: x -0.3 becomes 0.13, and 0.3
      // becomes -0.13. A gun at 0 goes to 0.43.
      point.x += point.x <= 0 ? BESIDE : -BESIDE;
    }
    set_point(copy_, point);
  }

  // Makes a child and its copy twins.
  static void pair_up(const Array& items, Dict child, Dict clone) {
    // This changes the original child in the design as well, replacing the pair number it had.
    child.set("pair", next_pair(items));
    clone.set("pair", child["pair"]);
  }

  // ---- Guns

  int copied_gun(int id) const {
    const auto known = guns_.find(id);
    // 0 stands for no gun, so a reference to a gun that was not copied is cut instead of pointing
    // back at the old station.
    return known == guns_.end() ? 0 : known->second;
  }

  void copy_guns() {
    const Array guns = design_.make_array("guns");
    std::vector<Dict> clones;
    for (const Dict& gun : child_guns_) {
      Dict clone = gun.copy();
      // Taken before make_secondary drops the cupola, without which the stored offset could no
      // longer be turned into a point on the roof.
      set_point(clone, own_point(design_, gun));
      clone.set("turret_id", double(host_));
      clone.remove("pair");
      make_secondary(clone);
      if (reflect_) {
        pair_up(guns, gun, clone);
        set_point(clone, mirrored(clone.vec3("p")));
        mirror_angles(clone);
        mirror_shield(clone);
      }
      guns_[id_of(gun)] = WeaponLayout::insert(design_, "guns", clone);
      clones.push_back(clone);
    }
    // A second pass, because a gun may refer to one later in the list and all new ids have to be
    // known. If guns 3 and 4 became 7 and 8 and gun 4 followed 3, gun 8 now follows 7. The clones
    // are handles, so this reaches the inserted records.
    for (Dict clone : clones) {
      clone.set("elevation_link", double(copied_gun(int(clone.whole("elevation_link")))));
      if (!is_coaxial(clone)) continue;
      Dict mg = clone.dict("mg");
      mg.set("parent", double(copied_gun(int(mg.whole("parent")))));
      if (reflect_) mirror_coaxial(clone);
    }
  }

  // ---- Modules

  void copy_modules() {
    Array modules = design_.make_array("modules");
    for (const Dict& part : child_modules_) {
      if (!turret_ && !reflect_ && is_autoloader(module_kind(part))) {  // it needs room of its own
        duplicate_module(design_, int(modules.find(part)), id_of(copy_));
        continue;
      }
      Dict clone = part.copy();
      clone.remove("pair");
      clone.set("turret_id", double(host_));
      if (const int gun = int(part.whole("gun_id")); gun > 0) {
        // The calibre is written down while the old gun can still be asked; the new gun id may be
        // 0 if that gun isn't part of the copy.
        if (is_ammunition(module_kind(part))) clone.set("caliber", Ammo::caliber(design_, part));
        clone.set("gun_id", double(copied_gun(gun)));
      }
      if (reflect_) {
        pair_up(modules, part, clone);
        mirror_module(part, clone);
      }
      modules.push(clone);
    }
  }

  void mirror_module(const Dict& part, Dict clone) const {
    mirror_angles(clone);
    mirror_wall(clone);
    const DesignContext context(design_);
    const Vec3 stands = Design::part_pose(context, part).origin;
    // Between two hosts the mirror is the vehicle's centre plane. Within one host it is the host's
    // own: on an unrotated turret at x 0.5, a part at 0.8 lies 0.3 to one side and goes to 0.2,
    // not to -0.8.
    if (host_ != host_of(part)) return Design::set_part_point(context, clone, mirrored(stands));
    const Transform host = WeaponLayout::host_pose(context, host_);
    Design::set_part_point(context, clone, host * mirrored(host.rigid_inverse() * stands));
  }

  // ---- Armour

  struct Surfaces {
    DesignContext context;
    Shared<MountFrames> frames;
    Transform move;  // from the old turret to the new one

    // The new turret has to be in the design already, since its pose is read here. Undoing the old
    // pose and applying the new one carries a part along: if the turret went from z 0 to 2.72
    // unrotated, a part at 0.5 lands at 3.22.
    Surfaces(const Dict& design, int from, int to)
        : context(design),
          frames(Plate::frames(context, true)),
          move(WeaponLayout::host_pose(context, to) *
               WeaponLayout::host_pose(context, from).rigid_inverse()) {}
  };

  static void rehang(Dict clone, int host, const Surfaces& surfaces) {
    Dict mount = clone.dict("mount");
    mount.set("turret_id", double(host));
    const Transform stands = surfaces.move * own_pose(clone);
    set_point(clone, stands.origin);
    // Only parts that don't lie on a found surface get turned angles; the others keep those they
    // have stored.
    if (mount.flag("free") || mount.flag("surface_missing")) set_angles(clone, stands.basis);
  }

  void copy_armor() {
    if (child_armor_.empty()) return;
    const Surfaces surfaces(design_, id_of(source_), host_);
    std::map<int, int> carriers;  // of tiles: old id → new id
    for (const Dict& part : child_armor_) {
      // Tiles wait until every composite and add-on is in, because they may sit on one and need
      // its new id.
      if (part.has("era")) continue;
      if (part.has("composite"))
        copy_composite(part, surfaces, carriers);
      else if (part.has("external"))
        copy_add_on(part, surfaces, carriers);
      else
        copy_plate(part, surfaces);
    }
    copy_tiles(surfaces, carriers);
  }

  Dict unpaired(const Dict& part) const {
    Dict clone = part.copy();
    clone.remove("pair");
    return clone;
  }

  void copy_composite(const Dict& part, const Surfaces& surfaces, std::map<int, int>& carriers) {
    Dict clone = unpaired(part);
    if (!reflect_)
      rehang(clone, host_, surfaces);
    else if (Composite::reflect(part, clone, *surfaces.frames, host_))
      pair_up(design_.array("armor"), part, clone);
    else
      return;
    carriers[id_of(part)] = WeaponLayout::insert(design_, "armor", clone);
  }

  void copy_add_on(const Dict& part, const Surfaces& surfaces, std::map<int, int>& carriers) {
    Dict clone = unpaired(part), external = part.dict("external"), own = clone.dict("external");
    // Add-ons name their twin by id instead of by a pair number. The copied value would name the
    // original's partner, so it is cleared first.
    own.set("peer", 0.0);
    if (!reflect_)
      rehang(clone, host_, surfaces);
    else if (!External::reflect(part, clone, *surfaces.frames, host_))
      return;
    else if (external.whole("peer") == 0)
      own.set("peer", double(id_of(part)));
    const int id = WeaponLayout::insert(design_, "armor", clone);
    carriers[id_of(part)] = id;
    // The back reference needs the new id and so follows the insertion: part 12 and its copy 19
    // end up naming each other. An original that already had a peer keeps it, and the copy has
    // none.
    if (own.whole("peer") != 0) external.set("peer", double(id));
  }

  void copy_plate(const Dict& part, const Surfaces& surfaces) {
    Array armor = design_.array("armor");
    Dict clone = unpaired(part);
    if (reflect_) {
      pair_up(armor, part, clone);
      Plate::reflect(part, clone, *surfaces.frames, host_);
    } else {
      rehang(clone, host_, surfaces);
    }
    armor.push(clone);
  }

  void copy_tiles(const Surfaces& surfaces, const std::map<int, int>& carriers) {
    Shared<MountFrames> mirrors;  // what tiles can sit on, the new carriers with it
    if (reflect_) mirrors = ReactiveMounts::frames(design_);
    for (const Dict& part : child_armor_) {
      if (!part.has("era")) continue;
      Dict clone = unpaired(part), mount = clone.dict("mount");
      if (reflect_) {
        pair_up(design_.array("armor"), part, clone);
        ReactiveMounts::reflect(part, clone, *mirrors, host_);
      } else {
        // A tile carried by part 5 moves to the copy of part 5. If that carrier isn't among those
        // copied with this turret, the tile is left out.
        if (const int support = int(mount.whole("support_id")); support > 0) {
          const auto carrier = carriers.find(support);
          if (carrier == carriers.end()) continue;
          mount.set("support_id", double(carrier->second));
        }
        rehang(clone, host_, surfaces);
      }
      if (part.dict("mount").flag("free")) {  // maybe carried by a gun
        const int gun = int(part.dict("mount").whole("gun_id"));
        clone.dict("mount").set("gun_id", double(copied_gun(gun)));
      }
      WeaponLayout::insert(design_, "armor", clone);
    }
  }

  Dict design_;
  const std::string_view list_;
  const bool turret_, reflect_;
  Array stations_;
  Dict source_, copy_;
  std::vector<Dict> child_guns_, child_modules_, child_armor_;
  int host_ = 0;             // of the copied children
  std::map<int, int> guns_;  // old id → new id
};

}  // namespace

int duplicate_station(Dict design, std::string_view list, int index, bool reflect) {
  return StationCopy(design, list, index, reflect).carry_out();
}

}  // namespace tess::Edit
