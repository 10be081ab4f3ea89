// Changes of the design by groups: plates come and go, twins stay twins.

#include <algorithm>
#include <set>

#include "vehicle/design/record.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"
#include "workshop/planning/capacity.hpp"
#include "workshop/planning/protection_group.hpp"

namespace tess::ProtectionLayout {

namespace {

// 0 when the plate has no twin, or no external record at all.
int peer_of(const Dict& part) {
  return int(part.dict("external").whole("peer"));
}

// Writes into the nested record that the plate shares with the design. The plate must have an
// external record already, which is why callers test for it.
void set_peer(const Dict& part, int peer) {
  part.dict("external").set("peer", double(peer));
}

void forget_twins(const Dict& design, const std::set<int>& ids) {
  for (const Dict& part : records(design, "armor"))
    if (part.has("external") && ids.contains(peer_of(part))) set_peer(part, 0);
}

// The peers are cleared before the erasing, so that a plate outside the group doesn't keep the id
// of one that is gone. The group must not be 0: that number marks plates on their own, and they
// would all be removed.
void remove_members(const Dict& design, int group) {
  std::set<int> ids;
  for (const Dict& part : records(design, "armor"))
    if (part.has("external") && group_of(part) == group) ids.insert(id_of(part));
  forget_twins(design, ids);
  remove_records(design.array("armor"),
                 [&](const Dict& part) { return part.has("external") && group_of(part) == group; });
}

// A plan made with `keep` leaves the plate's place empty from now on.
void leave_empty(const Dict& design, const Dict& part) {
  const Place place = place_of(part);
  // A plate on its own finds no group here, and then nothing is noted. A plate on side 1 in slot 3
  // adds the pair 1, 3, once.
  Dict group = WeaponLayout::find(design.array("skirt_groups"), group_of(part));
  if (!group.empty() && !emptied(group, place))
    group.make_array("removed").push(Array{double(place.side), double(place.slot)});
}

// ---- Reactive tiles on long skirts

// Long skirts of older designs were rows of panels. When a cover takes their place, the tiles that
// they carried move on to it.
bool is_old_panel(const Dict& part) {
  return part.has("skirt_panel") && !part.has("skirt_cover");
}

// Carries tiles across the exchange of their supports. It must be made while the old panels are
// still installed, and settle called once the covers are in the design.
class CarriedTiles {
 public:
  CarriedTiles(const Dict& design, int group) {
    // Tiles name their support by id, so this map answers at once whether a tile hangs on one of
    // the group's panels and on which side.
    std::map<int, int> carriers;  // id → side
    for (const Dict& part : records(design, "armor"))
      if (group_of(part) == group && is_old_panel(part)) carriers.emplace(id_of(part), place_of(part).side);
    const DesignContext context(design);
    for (const Dict& tile : records(design, "armor")) {
      const auto carrier = carriers.find(int(tile.dict("mount").whole("support_id")));
      if (!tile.has("era") || carrier == carriers.end()) continue;
      // The pose is kept in vehicle space, because the surface it was measured from is about to
      // go.
      tiles_.push_back({tile, carrier->second, Plate::pose(tile, *ReactiveMounts::frames(context))});
    }
  }

  void settle(const Dict& design, int group) const {
    if (tiles_.empty()) return;
    // A fresh context is needed: the design has changed since the constructor ran, and the covers'
    // faces must be among the frames.
    const DesignContext context(design);
    const Shared<MountFrames> frames = ReactiveMounts::frames(context);
    const std::map<Place, Dict> covers = installed(design, group);
    for (const auto& [tile, side, pose] : tiles_) {
      // A cover takes slot 0 of its side.
      const auto cover = covers.find({side, 0});
      MountFrames faces;
      if (cover != covers.end()) {
        std::ranges::copy_if(*frames, std::back_inserter(faces), [&](const MountFrame& frame) {
          return frame.support_id == id_of(cover->second);
        });
      }
      // Snaps to the nearest point on the cover of the same side. Without a cover or a face there,
      // the tile stands free where it was.
      if (const std::optional<MountSpot> spot = Plate::nearest(faces, pose.origin))
        ReactiveMounts::snap(tile, *spot->frame, spot->point, *frames);
      else
        ReactiveMounts::position_free(tile, 0, pose);
    }
  }

 private:
  struct Tile {
    Dict part;
    int side = 0;
    Transform pose;
  };
  std::vector<Tile> tiles_;
};

}  // namespace

// Stores the group's settings and replaces its plates by the planned ones. A group with id 0, or
// one that isn't stored, is added. Answers the id under which it is stored.
int install_group(Dict design, const Dict& settings, std::span<const Dict> parts, bool keep) {
  // A copy, since `removed` may be reset below and the record itself goes into the design.
  Dict group = settings.copy();
  int id = id_of(group);
  const bool covers = std::ranges::any_of(parts, External::is_covered);
  const bool upgrade = id > 0 && covers && std::ranges::any_of(installed(design, id), [](const auto& member) {
                         return is_old_panel(member.second);
                       });
  std::optional<CarriedTiles> carried;
  // This has to happen before remove_members takes away the panels that the tiles hang on.
  if (upgrade) carried.emplace(design, id);
  // Old panels were counted by slot along a row, so the emptied places of such a row don't carry
  // over to covers.
  if (!keep || upgrade) group.set("removed", Array());

  Array groups = design.array("skirt_groups");
  const Dict stored = id > 0 ? WeaponLayout::find(groups, id) : Dict();
  if (stored.empty())
    id = WeaponLayout::insert(design, "skirt_groups", group);
  else
    groups.set(groups.find(stored), group);

  // This frees the ids that take_over gave to the planned plates, so the search below finds them
  // unused and each plate can keep its number.
  remove_members(design, id);
  std::map<Place, Dict> members;
  for (const Dict& planned : parts) {
    Dict part = planned.copy();
    // A new group had no id when the plan was made, so the real one is written here. Twins are
    // paired afresh below.
    part.dict("external").merge({{"group", double(id)}, {"peer", 0.0}});
    // A plate that left the group after the plan was made took its number along.
    const bool numbered = id_of(part) > 0 && WeaponLayout::find(design.array("armor"), id_of(part)).empty();
    if (numbered)
      design.array("armor").push(part);
    else
      WeaponLayout::insert(design, "armor", part);
    members.emplace(place_of(part), part);
  }
  for (const auto& [place, part] : members) {
    // A second pass, because a twin's id is known only after it was added. The plate at side 1,
    // slot 2 pairs with side −1, slot 2. One at side 0 would find itself and is left out.
    const auto twin = members.find({-place.side, place.slot});
    if (place.side != 0 && twin != members.end()) set_peer(part, id_of(twin->second));
  }
  if (carried) carried->settle(design, id);
  return id;
}

void remove_group(Dict design, int id) {
  remove_members(design, id);
  remove_records(design.array("skirt_groups"), [&](const Dict& group) { return id_of(group) == id; });
}

void remove_module(Dict design, const Dict& part, bool mirror) {
  std::set<int> ids{id_of(part)};
  if (mirror && peer_of(part) > 0) ids.insert(peer_of(part));
  const auto goes = [&](const Dict& other) { return ids.contains(id_of(other)); };
  // The places are noted while the plates still have their group and slot. A twin outside a group
  // has none to note.
  for (const Dict& other : records(design, "armor"))
    if (other.has("external") && goes(other)) leave_empty(design, other);
  forget_twins(design, ids);
  remove_records(design.array("armor"), goes);
}

void release_group(Dict design, Dict part) {
  if (group_of(part) == 0) return;
  // Must come before the merge below, which wipes the group and slot that it reads.
  leave_empty(design, part);
  // A twin that isn't found is an empty record, which has no external part, so nothing is written.
  if (const Dict twin = WeaponLayout::find(design.array("armor"), peer_of(part)); twin.has("external"))
    set_peer(twin, 0);
  part.dict("external").merge({{"group", 0.0}, {"slot", -1.0}, {"peer", 0.0}});
}

// Puts a mirrored copy on the other side, either over the plate that stands there or as a new one.
// `part` must be the design's own record, since its peer is set at the end. The early returns come
// before the design is touched.
void mirror_module(Dict design, Dict part, std::span<const MountFrame> frames) {
  const int group = group_of(part);
  const Place place = place_of(part), opposite{-place.side, place.slot};
  if (group != 0 && place.side == 0) return;
  if (emptied(WeaponLayout::find(design.array("skirt_groups"), group), opposite)) return;

  Dict twin = part.copy();
  const int host = WeaponLayout::paired_id(design.array("turrets"), mount_host(part));
  if (!External::reflect(part, twin, frames, host)) return;

  Array armor = design.array("armor");
  // The size of the list stands for "none found".
  std::size_t at = armor.size();
  for (std::size_t i = 0; i < armor.size(); ++i) {
    const Dict other = armor.dict(i);
    if (!other.has("external")) continue;
    // The known twin wins over a plate that merely takes up the opposite place, so the search ends
    // here.
    if (peer_of(part) > 0 && id_of(other) == peer_of(part)) {
      at = i;
      break;
    }
    if (group != 0 && group_of(other) == group && place_of(other) == opposite && at == armor.size()) at = i;
  }

  twin.dict("external").set("manual", true);
  if (at < armor.size()) {
    const Dict old = armor.dict(at), standing = old.dict("external");
    // The copy takes the id, group and slot of the plate it replaces, so what refers to that plate
    // by id still finds one.
    twin.set("id", old["id"]);
    twin.dict("external").merge({{"group", standing["group"]}, {"slot", standing["slot"]}});
    armor.set(at, twin);
  } else if (Edit::has_room(design, "armor")) {
    // With nothing to replace, the copy stands outside the group, and is added only if there is
    // room.
    twin.dict("external").merge({{"group", 0.0}, {"slot", -1.0}});
    WeaponLayout::insert(design, "armor", twin);
  } else {
    return;
  }
  // Earlier twins of either plate are let go before the two are tied. The other way round, this
  // would undo the new pair.
  forget_twins(design, {id_of(part), id_of(twin)});
  set_peer(part, id_of(twin));
  set_peer(twin, id_of(part));
}

}  // namespace tess::ProtectionLayout
