// Taking parts off, with what cannot be without them.

#include <algorithm>
#include <functional>
#include <set>

#include "engine/core/text.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/outfit.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/plate.hpp"
#include "workshop/planning/edit.hpp"
#include "workshop/planning/twins.hpp"

namespace tess::Edit {

namespace {

// Takes off the guns whose mg record names one of these hatches as its cupola, and answers a line
// of text for each. It walks from the last gun to the first, because remove_station shortens the
// list and would shift the guns still to be visited.
std::string remove_cupola_guns(const Dict& design, std::span<const int> hatches) {
  std::string said;
  const Array guns = design.array("guns");
  for (int i = int(guns.size()); i-- > 0;) {
    const int cupola = int(guns.dict(i).dict("mg").whole("cupola_id"));
    // A cupola_id of 0 or less means that the gun stands on no cupola.
    if (cupola <= 0 || std::ranges::find(hatches, cupola) == hatches.end()) continue;
    // The label is read before the removal, while the gun can still be looked up. The mirror flag
    // stays false on the next call: a twin whose cupola also goes is reached by this loop itself,
    // and one whose cupola stays must stay too.
    said += Text::format("\n一并拆除：%s。", WeaponLayout::label(design, "guns", id_of(guns.dict(i))));
    said += remove_station(design, "guns", i, false);
  }
  return said;
}

// Plates whose mirror twin is gone stand alone.
void forget_peers(const Dict& design) {
  // Two passes: first gather the ids of the external plates still in the list, then reset each
  // peer that isn't among them. If plates 4 and 9 were twins and 9 is gone, the set holds 4 but
  // not 9, so plate 4 gets peer 0.
  std::set<int> plates;
  for (const Dict& part : records(design, "armor"))
    if (part.has("external")) plates.insert(id_of(part));
  for (const Dict& part : records(design, "armor")) {
    Dict external = part.dict("external");
    if (!external.empty() && !plates.contains(int(external.whole("peer")))) external.set("peer", 0.0);
  }
}

}  // namespace

// Dependents are dealt with while the part is still in its list, then the records go, then the
// references to them are cleared up. Dict and Array share their records when copied, so the
// caller's design changes although it is passed by value. The index must be valid in the named
// list.
std::string remove_part(Dict design, std::string_view list, int index, bool mirror) {
  if (list == "turrets" || list == "guns") return remove_station(design, list, index, mirror);

  Array items = design.make_array(list);
  const Dict part = items.dict(index);
  std::vector<int> places{index};
  if (list == "modules") {
    const ModuleKind kind = module_kind(part);
    // An engine, and an autoloader without a pair number, goes alone even if the caller asked for
    // the twin as well.
    if (kind == ModuleKind::ENGINE || (is_autoloader(kind) && pair_of(part) == 0)) mirror = false;
  }
  if (mirror) {
    const double origin = list == "modules" ? Design::part_origin(design, part).x : 0;
    const int peer = part_peer(items, index, origin);
    if (peer >= 0) places.push_back(peer);
  }

  std::string said;
  if (list == "hatches") {
    // Guns name their cupola by id, so the ids are read here, before the hatches are erased.
    // Removing guns leaves the places in the hatch list valid.
    std::vector<int> ids;
    for (const int place : places) ids.push_back(id_of(items.dict(place)));
    said = remove_cupola_guns(design, ids);
  }
  if (list == "accessories") {
    // The frames are taken once, before an accessory leaves the list, so both twins are released
    // against the same surfaces.
    const Shared<MountFrames> frames = Plate::frames(design);
    for (const int place : places) Addons::release_contents(design, items.dict(place), *frames);
  }
  // The higher index goes first. With places 2 and 5, erasing 2 first would move the other part to
  // 4, and erasing 5 would then hit a stranger.
  std::ranges::sort(places, std::greater());
  for (const int place : places) items.remove(place);
  if (list == "accessories") Smoke::prune(design);
  // This has to follow the erasing, or the ids of the lost plates would still be found and their
  // twins would keep them as peers.
  if (list == "armor") forget_peers(design);
  return said;
}

// ---- Turrets and guns

namespace {

// The deck below a place in vehicle space, or close beside that.
std::optional<MountSpot> deck_below(const MountFrames& frames, const std::set<int>& gone, const Vec3& at) {
  // A cosine of 0.85 admits faces tilted up to about 32 degrees.
  constexpr double LEVEL = 0.85, ABOVE = 0.1, BESIDE = 0.25;  // cosine, m
  std::optional<MountSpot> best;
  for (const MountFrame& frame : frames) {
    const Vec3& normal = frame.basis[2];
    // The faces of hosts that are about to go are still among the frames, so the caller names
    // those to pass over. The test of the slope also keeps the division below away from 0.
    if (gone.contains(frame.host) || !frame.present || normal.y < LEVEL) continue;
    // The height over the plane is measured along the normal, so dividing by normal.y turns it
    // into a vertical drop: 0.45 m along a normal with y = 0.9 is 0.5 m straight down. Multiplying
    // by the basis from the right applies its transpose, which gives the frame's own coordinates.
    const Vec3 down = at - UP * ((dot(at, normal) - frame.plane_z) / normal.y), local = down * frame.basis;
    const Vec2 foot = Plate::on_polygon(Vec2(local), frame.polygon);
    const Vec3 found = frame.to_vehicle(foot);
    // Rejects a face whose polygon lies too far sideways of the projected point, and one that is
    // noticeably higher than the place, so that nothing is lifted onto a roof.
    if (distance(foot, Vec2(local)) > BESIDE || found.y > at.y + ABOVE) continue;
    // The highest deck wins, and the first one among equals. The spot points into `frames`, so
    // those must live as long as the answer is used.
    if (!best || found.y > best->point.y) best = MountSpot{&frame, found, at.y - found.y};
  }
  return best;
}

// Removes one turret or gun, or a mirrored pair, and rehouses what depended on it. The constructor
// settles which ids go. carry_out then reads the poses from the untouched design, queues the
// changes that rest on them, and only afterwards edits the lists. An object serves for one
// removal, since its queue and its lists of names are not cleared.
class StationRemoval {
 public:
  StationRemoval(const Dict& design, std::string_view list, int index, bool mirror) : design_(design) {
    const Array stations = design_.array(list);
    const int id = id_of(stations.dict(index));
    std::set<int> targets{id};
    if (mirror) targets.insert(WeaponLayout::paired_id(stations, id));
    // Any list name but "turrets" is treated as guns.
    if (list == "turrets") {
      // This must be set before the loop, because on_removed reads it. Guns on a mirrored turret
      // are found the same way as those on the first.
      turrets_ = targets;
      for (const Dict& gun : records(design_, "guns"))
        if (on_removed(host_of(gun))) guns_.insert(id_of(gun));
    } else {
      // turrets_ stays empty here, so on_removed is false for each host and just the links to the
      // guns are undone.
      guns_ = targets;
    }
  }

  // Answers what became of all that stood there, for the player.
  std::string carry_out() {
    // Ask for the places while all still stands.
    {
      // The context lives in this block alone, so that no pose can be read from it once records
      // have changed.
      const DesignContext context(design_);
      lower_turrets(context);
      free_accessories(context);
      free_armor(context);
      free_modules(context);
    }
    // A module that goes along may also have a change queued by free_modules. That change then
    // writes to a record that is no longer in the list.
    remove_records(design_.array("modules"), [&](const Dict& part) {
      const bool goes = goes_along(part);
      if (goes) removed_.emplace_back(Design::module_spec(module_kind(part)).name);
      return goes;
    });
    // By now the poses are held as values in the closures, so changing one part can't disturb
    // where another is put.
    for (const auto& change : changes_) change();

    if (!turrets_.empty()) remove_fittings();
    remove_records(design_.array("turrets"),
                   [&](const Dict& turret) { return turrets_.contains(id_of(turret)); });
    remove_records(design_.array("guns"), [&](const Dict& gun) { return guns_.contains(id_of(gun)); });
    Addons::update_decoration_hosts(design_);
    // These last steps look at the guns that are left and compare their links with the removed
    // ids, so they come after the erasing.
    unlink_weapons();
    settle_guns();
    std::string said;
    const auto tell = [&](const char* what, const std::vector<std::string>& names) {
      if (!names.empty()) said += Text::format("\n%s：%s。", what, Outfit::listed(names));
    };
    // A list without names adds no line, so the answer is empty when nothing else was affected.
    // Guns that went with their turret are not named.
    tell("一并拆除", removed_);
    tell("移到下方装甲面", lowered_);
    tell("暂留原处，请移动或拆除", stranded_);
    return said;
  }

 private:
  bool on_removed(int host) const { return turrets_.contains(host); }
  bool serves_removed(const Dict& module) const { return guns_.contains(int(module.whole("gun_id"))); }

  bool goes_along(const Dict& module) const {
    const ModuleKind kind = module_kind(module);
    // Elevation, stabilizers and autoloaders go with the gun they serve, and a traverse goes with
    // the turret that hosts it. Other modules stay and are unlinked by free_modules.
    const bool gun_part = is_elevation(kind) || is_stabilizer(kind) || is_autoloader(kind);
    return (gun_part && serves_removed(module)) || (is_traverse(kind) && on_removed(host_of(module)));
  }

  // The change runs after the locals and the context of its maker are gone, so it must capture
  // what it needs by value.
  void later(std::function<void()> change) { changes_.push_back(std::move(change)); }

  // Whatever turret stood on one of them, or in it, takes its seat on the hull.
  void lower_turrets(const DesignContext& context) {
    constexpr double SEATED = 0.12;  // m
    const Shared<MountFrames> frames = Plate::frames(context);
    for (const Dict& turret : records(design_, "turrets")) {
      const int id = id_of(turret);
      Vec3 place = turret.vec3("p");
      // A turret whose stored height is under 0.12 m counts as already seated on the hull.
      if (on_removed(id) || place.y < SEATED) continue;
      const Vec3 foot = WeaponLayout::turret_pose(context, turret).origin;
      // Only the turret's own faces are passed over here, unlike in set_down. The roofs of the
      // turrets that go must still be found, since that is how one standing on them is recognised.
      const std::optional<MountSpot> below = deck_below(*frames, {id}, foot);
      const bool on_one = below && on_removed(below->frame->host);
      // A turret that stands on none of them is still lowered if something covers a small box at
      // its foot.
      if (!on_one && Design::covered(context, at(foot), Vec3(SEATED), id) == 0) continue;
      lowered_.push_back(WeaponLayout::label(design_, "turrets", id));
      place.y = 0;
      // Height 0 is the seat on the hull; the place along x and z is kept.
      later([turret = Dict(turret), place]() mutable { turret.set("p", numbers(place)); });
    }
  }

  void free_accessories(const DesignContext& context) {
    const Shared<MountFrames> frames = Plate::frames(context);
    for (Dict part : records(design_, "accessories")) {
      const int target = int(part.whole("decor_target"));
      const bool stored = part.is("decor_carrier", "storage");  // it goes with what holds it
      const bool on_gun = part.is("decor_carrier", "gun") && guns_.contains(target);
      // decor_target is compared with the gun ids only for the carrier "gun". Stored things are
      // passed over, since their place follows from the holder.
      if (!stored && (on_gun || on_removed(Addons::host(part)))) {
        set_down(part, Addons::pose(part, *frames, context), frames);
      }
      if (guns_.contains(int(part.whole("sight_weapon"))))
        later([part]() mutable { part.remove("sight_weapon"); });
    }
  }

  // On the deck below, upright.
  void set_down(Dict part, const Transform& stood, const Shared<MountFrames>& frames) {
    // The turrets that go are passed over, so the deck found is the one that will remain below
    // them.
    const std::optional<MountSpot> deck = deck_below(*frames, turrets_, stood.origin);
    (deck ? lowered_ : stranded_).push_back(Outfit::name("accessories", part));
    // `deck` holds a pointer into the frames, so the closure keeps the frames alive along with it.
    later([part, stood, deck, frames]() mutable {
      part.remove("sight_weapon");
      // Without a deck the part keeps its place in the vehicle and is marked provisional.
      if (!deck) {
        Addons::unbind(part, stood);
        return part.set("provisional", true);
      }
      // Turns the part by the smallest angle that brings its up axis onto the deck's normal, which
      // keeps its heading as far as possible.
      const Basis upright = shortest_turn(stood.basis[1], deck->frame->basis[2]) * stood.basis;
      Addons::seat(part, *deck->frame, deck->point);
      // The transpose undoes the frame's own rotation, so the angles are stored relative to the
      // deck.
      set_angles(part, glm::transpose(deck->frame->standing()) * upright);
    });
  }

  void free_armor(const DesignContext& context) {
    Shared<MountFrames> surfaces;  // of tiles; they take a while
    for (Dict part : records(design_, "armor")) {
      Dict mount = part.dict("mount");
      // A plate whose host stays loses no more than its link to a removed gun.
      if (!on_removed(mount_host(part))) {
        if (guns_.contains(int(mount.whole("gun_id"))))
          later([mount]() mutable { mount.set("gun_id", 0.0); });
        continue;
      }
      stranded_.push_back(Outfit::name("armor", part));
      if (part.has("era")) {
        // Built for the first tile that needs them and then used for the others.
        if (!surfaces) surfaces = ReactiveMounts::frames(context);
        const Transform stands = Plate::pose(part, *surfaces);
        later([part, stands]() mutable {
          ReactiveMounts::position_free(part, 0, stands);
          part.set("provisional", true);
        });
        continue;
      }
      const Transform stands = Plate::pose(part, *Plate::frames(context, true));
      later([part, mount, stands]() mutable {
        // The pose is written into the plate before its mount is changed or dropped. A composite
        // keeps its mount, moved to the hull and marked as lacking a surface; other plates lose
        // theirs.
        set_pose(part, stands);
        if (part.has("composite"))
          mount.merge({{"host", "hull"}, {"turret_id", 0.0}, {"surface_missing", true}});
        else
          part.remove("mount");
        part.set("provisional", true);
      });
    }
  }

  void free_modules(const DesignContext& context) {
    for (Dict part : records(design_, "modules")) {
      if (serves_removed(part)) {
        // The caliber is asked while the gun is still linked. Ammunition stores it, since gun_id 0
        // leads to no gun.
        const double caliber = Ammo::caliber(design_, part);
        later([part, caliber]() mutable {
          if (is_ammunition(module_kind(part))) part.set("caliber", caliber);
          part.set("gun_id", 0.0);
        });
      }
      // A module inside the turret stays where it was, but belongs to the hull from now on, so its
      // place is rewritten in vehicle space. This and the change above can both hit one module;
      // they set different fields.
      if (on_removed(host_of(part))) {
        const Vec3 stands = Design::part_pose(context, part).origin;
        later([part, stands]() mutable {
          part.remove("wall");
          part.merge({{"p", numbers(stands)}, {"zone", "hull"}, {"turret_id", 0.0}});
        });
      }
    }
  }

  void remove_fittings() {
    const std::vector<int> hosts(turrets_.begin(), turrets_.end());
    InteriorLayout::remove_hosts(design_, hosts);
    // Liveries are keyed by the host's id written as text.
    Dict liveries = design_.dict(LiveryCatalog::FIELD).dict("hosts");
    for (const int host : hosts) liveries.remove(std::to_string(host));
    // The name is noted inside the test, just before the record goes. Optics and hatches are
    // reported; interiors and liveries go without mention.
    remove_records(design_.array("optics"), [&](const Dict& optic) {
      const bool goes = on_removed(mount_host(optic));
      if (goes) removed_.push_back(Outfit::name("optics", optic));
      return goes;
    });
    remove_records(design_.array("hatches"), [&](const Dict& hatch) {
      const bool goes = on_removed(host_of(hatch));
      if (goes) removed_.push_back(Outfit::name("hatches", hatch));
      return goes;
    });
  }

  void unlink_weapons() {
    const Dict controls = design_.dict(Design::CONTROL_FIELD);
    if (!controls.has("guns")) return;
    std::vector<int> linked;
    // Rebuilds the list in its old order: 2, 5, 7 becomes 2, 7 when gun 5 goes. The mode is kept.
    for (const Value& gun : controls.array("guns"))
      if (!guns_.contains(int(gun.whole()))) linked.push_back(int(gun.whole()));
    Design::set_weapon_link(design_, Design::WeaponLink(controls.whole("mode")), linked);
  }

  void settle_guns() {
    for (Dict gun : records(design_, "guns")) {
      if (guns_.contains(int(gun.whole("elevation_link")))) gun.set("elevation_link", 0.0);
      // A gun without an mg record reads parent 0, which matches no removed gun. One that was tied
      // to a removed gun becomes free-standing.
      if (Dict mg = gun.dict("mg"); guns_.contains(int(mg.whole("parent"))))
        mg.merge({{"parent", 0.0}, {"mount", double(MG::FREE)}});
    }
    // Asks for the primary gun among those left and stores the answer.
    WeaponLayout::set_primary(design_, WeaponLayout::primary(design_));
  }

  Dict design_;
  // Ids, not indexes, so they stay right while the lists shrink.
  std::set<int> turrets_, guns_;                // that go
  std::vector<std::function<void()>> changes_;  // once all places are known
  std::vector<std::string> removed_, lowered_, stranded_;
};

}  // namespace

std::string remove_station(Dict design, std::string_view list, int index, bool mirror) {
  return StationRemoval(design, list, index, mirror).carry_out();
}

}  // namespace tess::Edit
