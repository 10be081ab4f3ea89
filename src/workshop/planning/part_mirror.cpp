// Mirror twins of single parts.

#include <algorithm>

#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/twins.hpp"

namespace tess::Edit {

// ---- Who is whose twin

double next_pair(const Array& items) {
  // 0 means unpaired, so an empty list starts at 1.
  double last = 0;
  for (const Dict& item : records(items)) last = std::max(last, pair_of(item));
  return last + 1;
}

namespace {

// Both must carry the same kinds of armour record. For reactive armour the number and the layout
// must agree too.
bool same_armor(const Dict& a, const Dict& b) {
  for (const char* kind : {"external", "composite", "era"})
    if (a.has(kind) != b.has(kind)) return false;
  return !a.has("era") || (a.whole("era") == b.whole("era") && ERA::layout(a) == ERA::layout(b));
}

bool same_place(const Dict& a, const Dict& b) {
  return a["type"] == b["type"] && a["zone"] == b["zone"] && a["turret_id"] == b["turret_id"] &&
         a.dict("composite").flag("inside") == b.dict("composite").flag("inside");
}

}  // namespace

// Finds the twin by pair number or, for an unpaired part, by an unpaired one of the same sort
// within 35 mm of the mirrored place. `before` stands in for the part as it was before a change.
// Returns -1 when there is none.
int part_peer(const Array& items, int index, double origin, const Dict& before) {
  constexpr double NEAR = 0.035;  // m
  const Dict main = before.empty() ? items.dict(index) : before;
  const double pair = pair_of(main);
  if (pair == 0 && main.has("era_asset")) return -1;
  // Stored places count from a frame at x = `origin`, so the mirror image takes it off twice. With
  // origin 0.2 a stored 0.5 is 0.7 in the vehicle; its image at -0.7 is stored as -0.9.
  const Vec3 point = main.vec3("p"), opposite(-point.x - 2 * origin, point.y, point.z);
  // An unpaired part on the centre line is its own mirror image.
  if (pair == 0 && std::abs(point.x + origin) < CENTER_LINE) return -1;

  const auto is_twin = [&](const Dict& other) {
    if (!same_armor(main, other) || pair != pair_of(other)) return false;
    return pair != 0 || (same_place(main, other) && distance(opposite, other.vec3("p")) <= NEAR);
  };
  for (int i = 0; i < int(items.size()); ++i)
    if (i != index && is_twin(items.dict(i))) return i;
  return -1;
}

// ---- Left for right

void negate(Dict record, std::string_view key) {
  // Taking the value from 0 keeps a zero as plain 0, where a minus sign would make it -0. Keys
  // that are missing stay missing.
  if (record.has(key)) record.set(key, 0 - record.real(key));
}

void negate(Dict record, std::string_view key, std::size_t part) {
  if (record.has(key)) record.array(key).set(part, 0 - record.array(key).real(part));
}

void mirror_angles(Dict record) {
  negate(record, "yaw");
  negate(record, "roll");
}

void mirror_shield(Dict gun) {
  // Only the sideways offset and the last two angles change sign; angle 0 is the same on both
  // sides.
  negate(gun, "shield_offset", 0);
  negate(gun, "shield_angles", 1);
  negate(gun, "shield_angles", 2);
}

void mirror_wall(Dict module) {
  // -1 stands for no wall and leaves the record as it is.
  const int wall = int(module["wall"].whole(-1, 0, Armor::COUNT - 1));
  if (wall >= 0) module.set("wall", double(Armor::opposite(wall)));
}

// ---- The mirror image of a part, in place of its twin or as a new one

namespace {

// Makes the mirror image of one part. The constructor looks for an existing twin, and carry_out
// builds the image in `copy_`, checks it and only then stores it, over the twin or as a new part.
// `peer_` below 0 means that there is no twin yet.
class PartMirror {
 public:
  PartMirror(const Dict& design, std::string_view list, int index, const Dict& previous,
             std::span<const MountFrame> frames)
      : design_(design),
        context_(design),
        list_(list),
        items_(design_.make_array(list)),
        index_(index),
        source_(items_.dict(index)),
        frames_(frames) {
    if (list == "modules") kind_ = module_kind(source_);
    // These parts are matched through the turret or gun they serve, not by place, so their search
    // waits for carry_out, where it can fail.
    serves_ = is_drive(kind_) || is_stabilizer(kind_) || is_autoloader(kind_);
    if (!serves_) find_peer(previous);
  }

  bool carry_out() {
    const bool add_on = list_ == "armor" && has_kind("external");
    if (kind_ == ModuleKind::ENGINE || add_on) return false;
    if (serves_ && !find_served_peer()) return false;
    // Both tests matter only for a new twin: replacing one adds nothing to the list.
    if (peer_ < 0 && (stands_alone() || is_full())) return false;
    copy_ = source_.copy();
    const Vec3 point = source_.vec3("p");
    set_point(copy_, {-point.x - 2 * origin(source_), point.y, point.z});
    if (!make_image() || !Design::storable_part(context_, list_, copy_)) return false;
    // Runs last, as it needs the finished image to lay out the hatches with it.
    if (list_ == "hatches" && peer_ < 0 && !finds_room()) return false;
    store();
    return true;
  }

 private:
  Dict peer() const { return peer_ < 0 ? Dict() : items_.dict(peer_); }
  bool has_kind(const char* key) const { return source_.has(key); }

  // Modules on a turret store their place in its frame.
  double origin(const Dict& part) const {
    return list_ == "modules" ? Design::part_origin(context_, part).x : 0;
  }

  void find_peer(const Dict& previous) {
    peer_ = part_peer(items_, index_, origin(source_));
    const bool was_here = !previous.empty() && previous["zone"] == source_["zone"];
    // After a move the old twin still stands opposite the former place. A part moved from x = 0.5
    // to 0.8 finds it at -0.5 this way. A paired part doesn't need this, nor does it apply when
    // the zone has changed.
    if (peer_ < 0 && pair_of(source_) == 0 && was_here)  // it stands opposite where this one was
      peer_ = part_peer(items_, index_, origin(previous), previous);
  }

  // What serves a turret or gun is the twin of what does so for its twin. False: there is none.
  bool find_served_peer() {
    const bool of_turret = is_traverse(kind_);
    const int own = of_turret ? host_of(source_) : int(source_.whole("gun_id"));
    const int other = of_turret ? twin_turret(design_, own) : twin_gun(design_, own);
    // A turret or gun without a twin is given back as itself, so there is nothing to mirror to.
    if (other == own) return false;
    if (is_autoloader(kind_)) {
      if (!WeaponLayout::takes_autoloader(WeaponLayout::gun(design_, other), kind_)) return false;
      peer_ = WeaponLayout::autoloader_index(design_, other);
    } else if (is_stabilizer(kind_)) {
      peer_ = FireControl::installed(design_, kind_, other);
    } else {
      peer_ = WeaponLayout::drive_index(design_, kind_, other);
    }
    // No module there yet means that a new one is made. One of another kind is not overwritten.
    return peer_ < 0 || module_kind(peer()) == kind_;
  }

  bool stands_alone() const {
    return !serves_ && std::abs(source_.vec3("p").x + origin(source_)) < CENTER_LINE;
  }

  bool is_full() const {
    if (list_ == "modules") return items_.size() >= Design::MAX_MODULES;
    // Regular armour has a limit of its own on top of the one for the whole list.
    const bool regular = list_ == "armor" && !has_kind("composite") && !has_kind("era");
    return items_.size() >= MAX_PARTS || (regular && Plate::count_regular(items_) >= Plate::MAX_REGULAR);
  }

  bool make_image() {
    if (list_ == "hatches") return mirror_hatch(), true;
    if (list_ == "armor") return mirror_armor();
    if (list_ == "accessories") return mirror_accessory();
    mirror_angles(copy_);
    if (list_ == "modules") mirror_module();
    return true;
  }

  void mirror_hatch() {
    negate(copy_, "normal", 0);
    negate(copy_, "yaw");
    copy_.set("turret_id", double(twin_turret(design_, host_of(source_))));
  }

  // Beside the middle of a roof a new twin would lie on the hatch itself.
  bool finds_room() const {
    // The new hatch is added to a trial copy of the design, where its index is the present size of
    // the list. If the layout has no fitting with that index, the hatch found no place.
    const Dict trial = design_.copy();
    trial.array("hatches").push(copy_);
    const Shared<Hatch::Fittings> fittings = Hatch::layouts(trial, host_of(copy_));
    return std::ranges::find(*fittings, int(items_.size()), &Hatch::Fitting::index) != fittings->end();
  }

  bool mirror_armor() {
    const int host = twin_turret(design_, mount_host(source_));
    // Composite armour is reflected on frames of its own, built with the extra flag. Reactive
    // armour uses the caller's frames if there are any and builds them otherwise.
    if (has_kind("composite"))
      return Composite::reflect(source_, copy_, *Plate::frames(context_, true), host);
    if (!has_kind("era"))
      Plate::reflect(source_, copy_, *Plate::frames(context_), host);
    else if (!frames_.empty())
      ReactiveMounts::reflect(source_, copy_, frames_, host);
    else
      ReactiveMounts::reflect(source_, copy_, *ReactiveMounts::frames(context_), host);
    return true;
  }

  void mirror_module() {
    int host = twin_turret(design_, host_of(source_));
    if (source_.has("gun_id")) {
      const int gun = twin_gun(design_, int(source_.whole("gun_id")));
      copy_.set("gun_id", double(gun));
      // An autoloader goes where the twin gun is, whatever turret its source stands in.
      if (is_autoloader(kind_)) host = host_of(WeaponLayout::gun(design_, gun));
    }
    copy_.set("turret_id", double(host));
    if (is_autoloader(kind_)) {
      const std::string_view suggested = WeaponLayout::autoloader_zone(design_, host, kind_);
      // The suggested zone is taken, except that a copy already in the turret stays there when the
      // suggestion is the ring.
      if (suggested != "ring" || !copy_.is("zone", "turret")) copy_.set("zone", suggested);
    }
    mirror_wall(copy_);
    // Host and zone must be set by now, because the mirrored point is in vehicle space and is
    // stored in the frame of the copy's host. It replaces the first guess from carry_out, which
    // used the source's origin.
    Design::set_part_point(context_, copy_, mirrored(Design::part_pose(context_, source_).origin));
  }

  // ---- Accessories

  bool mirror_accessory() {
    // `all` owns the frames built here and must outlive the span that looks into them.
    const Shared<MountFrames> all = frames_.empty() ? Plate::frames(context_) : nullptr;
    const std::span<const MountFrame> frames = all ? std::span<const MountFrame>(*all) : frames_;
    if (source_.has("decor_local"))
      bind_to_twin(frames);
    else if (!Addons::reflect(source_, copy_, frames, twin_turret(design_, Addons::host(source_))))
      return false;
    if (source_.is("type", Smoke::KIND)) mirror_launcher();
    if (Decor::has(source_.text("type"))) {  // what is stored on the twin knows it by its own number
      copy_.remove("decor_id");
      if (peer().has("decor_id")) copy_.set("decor_id", peer()["decor_id"]);
    }
    return true;
  }

  void mirror_launcher() {
    Smoke::mirror_config(source_, copy_);
    if (peer_ < 0) return;
    const Dict own = peer().dict("smoke");
    // A launcher that is replaced keeps its own group, bank and name; only the rest of its
    // settings follow the source.
    for (const char* key : {"group", "bank", "name"}) copy_.dict("smoke").set(key, own[key]);
  }

  // A decoration that others carry goes to the twin of what carries it.
  void bind_to_twin(std::span<const MountFrame> frames) {
    // The mirrored pose is fixed first, in vehicle space, and each branch binds the copy to its
    // carrier at that pose. If the gun or storage has no usable twin, the copy falls through to
    // the body of the twin host.
    const Transform there = mirrored(Addons::pose(source_, frames, context_));
    const int carried_by = int(source_.whole("decor_target"));
    if (source_.is("decor_carrier", "gun")) {
      const Dict gun = WeaponLayout::gun(design_, twin_gun(design_, carried_by));
      if (!gun.empty()) {
        const Transform carrier = WeaponLayout::gun_pose(context_, gun);
        return Addons::bind(copy_, Addons::Carrier::GUN, id_of(gun), host_of(gun), carrier, there);
      }
    } else if (source_.is("decor_carrier", "storage")) {
      const Dict holder = twin_of_holder(carried_by);
      if (!holder.empty()) {
        const Transform carrier = Addons::pose(holder, frames, context_);
        const int id = Addons::identify(design_, holder);
        return Addons::bind(copy_, Addons::Carrier::STORAGE, id, Addons::host(holder), carrier, there);
      }
    }
    const int host = twin_turret(design_, Addons::host(source_));
    Addons::bind(copy_, Addons::Carrier::BODY, 0, host, WeaponLayout::host_pose(context_, host), there);
  }

  Dict twin_of_holder(int id) const {  // empty when there is none that can carry the copy
    const std::ptrdiff_t place = items_.find(Addons::decoration_by_id(design_, id));
    // The holder is looked up by its decoration number, then its twin by place or pair. An unknown
    // number gives -1 and so an empty result.
    const int twin = place < 0 ? -1 : part_peer(items_, int(place));
    if (twin < 0) return {};
    const Dict holder = items_.dict(twin);
    return Addons::can_follow(design_, peer_ < 0 ? copy_ : peer(), holder) ? holder : Dict();
  }

  // ----

  void store() {
    // The number is written to the source as well, so from now on the two find each other by pair
    // even after one of them moves.
    if (pair_of(source_) == 0) source_.set("pair", next_pair(items_));
    copy_.set("pair", source_["pair"]);
    const bool numbered =
        list_ == "hatches" || has_kind("composite") || has_kind("era") || source_.is("type", Smoke::KIND);
    if (peer_ >= 0) {
      // The image takes over the twin's id, so whatever refers to the twin by that id still finds
      // it.
      if (numbered) copy_.set("id", peer()["id"]);
      items_.set(peer_, copy_);
    } else if (numbered) {
      WeaponLayout::insert(design_, list_, copy_);
    } else {
      items_.push(copy_);
    }
    // Runs after the list has changed, since the new image may itself carry decorations.
    if (list_ == "accessories") Addons::update_decoration_hosts(design_);
  }

  // The order of these members matters: `context_` and `items_` are made from `design_`, and
  // `source_` from `items_` and `index_`.
  Dict design_;
  const DesignContext context_;
  const std::string_view list_;
  Array items_;
  const int index_;
  Dict source_, copy_;
  const std::span<const MountFrame> frames_;
  ModuleKind kind_ = ModuleKind::UNKNOWN;
  bool serves_ = false;  // a turret or gun, from a seat of its own
  int peer_ = -1;
};

}  // namespace

// Makes or renews the twin of one part and returns false if that can't be done. `previous` is the
// part before the change, or empty. Without `frames`, those needed are built here. Turrets and
// guns take a path of their own.
bool sync_part(Dict design, std::string_view list, int index, const Dict& previous,
               std::span<const MountFrame> frames) {
  if (list == "turrets" || list == "guns") return sync_station(design, list, index);
  return PartMirror(design, list, index, previous, frames).carry_out();
}

}  // namespace tess::Edit
