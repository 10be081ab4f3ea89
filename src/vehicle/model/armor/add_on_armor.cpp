/*
 * Builds the nodes of a design's armour list a few at a time and can later swap changed panels
 * while keeping the other nodes. The nodes lie in the order of the list, and their number marks
 * how far the building has come. The list as built is kept beside them, and exchange_panels
 * compares a new list with it, so building must be finished first.
 */
#include "vehicle/model/armor/add_on_armor.hpp"

#include "vehicle/design/record.hpp"

namespace tess {

// Call again for as long as it returns true. A list of 20 entries takes three calls, which end at
// 8, 16 and 20 nodes; the last one draws the tiles and returns false.
bool AddOnArmor::build_next(const ModelParts& parts, std::deque<WeaponStation>& weapons,
                            const std::map<int, MaterialRef>& paints) {
  constexpr std::size_t SOME = 8;
  const Array armor = parts.body.design().array("armor");
  if (nodes.empty()) {
    paints_ = paints;
    // A copy, because the design's own list may change later and would then show no difference.
    if (!parts.solid) shown_ = armor.copy();
  }
  for (const std::size_t end = std::min(armor.size(), nodes.size() + SOME); nodes.size() < end;) {
    const Dict part = armor[nodes.size()].dict();
    if (part.has("era"))
      nodes.push_back(tiles.add(parts, part, weapons, paint_of(parts, part)));
    else if (part.has("composite"))
      nodes.push_back(modules.add(parts, part));
    else if (part.has("external"))
      nodes.push_back(panels.add(parts, part, paint_of(parts, part)));
    else
      nodes.push_back(plates.add(parts, part, int(nodes.size()) + 1));
  }
  if (nodes.size() < armor.size()) return true;
  tiles.draw();
  return false;
}

MaterialRef AddOnArmor::paint_of(const ModelParts& parts, const Dict& part) const {
  const auto paint = paints_.find(mount_host(part));
  return paint == paints_.end() ? parts.metals.steel : paint->second;
}

// Returns false before anything has changed if the new list has tiles or if its other parts
// differ; the caller must then build anew.
bool AddOnArmor::exchange_panels(const ModelParts& parts, const Array& armor) {
  const auto is_panel = [](const Value& entry) { return entry.dict().has("external"); };
  struct Known {
    Value entry;
    Handle<Node3D> node;
  };
  std::map<int, Known> known;  // panels by id
  std::deque<Known> others;
  for (std::size_t i = 0; i < shown_.size(); ++i)
    if (is_panel(shown_[i]))
      known[id_of(shown_[i].dict())] = {shown_[i], nodes[i]};
    else
      others.push_back({shown_[i], nodes[i]});
  // Tiles may sit on panels; whoever has any builds anew.
  std::size_t kept = 0;
  for (const Value& entry : armor) {
    if (entry.dict().has("era")) return false;
    // Parts other than panels must be equal and in the same order, though panels may come and go
    // between them.
    if (!is_panel(entry) && (kept >= others.size() || others[kept++].entry != entry)) return false;
  }
  if (kept != others.size()) return false;

  std::vector<Handle<Node3D>> now;
  for (const Value& entry : armor) {
    if (!is_panel(entry)) {
      now.push_back(others.front().node);
      others.pop_front();
      continue;
    }
    const Dict plate = entry.dict();
    const auto same = known.find(id_of(plate));
    // An unchanged panel keeps its node and leaves the map. What remains there was removed or
    // altered, and its node is freed below.
    if (same != known.end() && same->second.entry == entry) {
      now.push_back(same->second.node);
      known.erase(same);
    } else {
      now.push_back(panels.add(parts, plate, paint_of(parts, plate), false));
    }
  }
  for (auto& [id, gone] : known)
    if (gone.node) gone.node->free();
  // Both are replaced together, as the next exchange pairs them by position.
  nodes = std::move(now);
  shown_ = armor.copy();
  return true;
}

std::optional<ExternalArmor::Loss> AddOnArmor::set_panel_health(const PartKey& key, double health) {
  const std::optional<ExternalArmor::Loss> loss = panels.set_health(key, health);
  if (loss) tiles.lose_carrier(written(key));
  return loss;
}

void AddOnArmor::follow_host(const VehicleBody& body, int host) {
  panels.follow_host(host);
  modules.follow_host(host);
  plates.follow_host(body, host);
}

std::vector<Collider*> AddOnArmor::take_contacts(int host) {
  std::vector<Collider*> taken = panels.take_contacts(host);
  for (const std::vector<Collider*>& others : {modules.take_contacts(host), plates.take_contacts(host)})
    taken.insert(taken.end(), others.begin(), others.end());
  return taken;
}

}  // namespace tess
