/*
 * Turns each entry of a design's armour list into a node, made by one of four builders chosen by
 * the key the entry carries. Later calls for health, moving hosts and contacts are passed on to
 * those same builders. A panel's loss is also reported to the tiles, which may sit on it.
 */
#include "vehicle/model/add_on_armor.hpp"

#include "vehicle/design/record.hpp"

namespace tess {

void AddOnArmor::build(const ModelParts& parts, std::deque<WeaponStation>& weapons,
                       const std::map<int, MaterialRef>& paints) {
  const auto paint_of = [&](const Dict& part) {
    const auto paint = paints.find(mount_host(part));
    return paint == paints.end() ? parts.metals.steel : paint->second;
  };
  for (const Value& entry : parts.body.design().array("armor")) {
    const Dict part = entry.dict();
    // The order decides for an entry with several keys: one with both "era" and "composite"
    // becomes a tile.
    if (part.has("era")) {
      nodes.push_back(tiles.add(parts, part, weapons, paint_of(part)));
    } else if (part.has("composite")) {
      nodes.push_back(modules.add(parts, part));
    } else if (part.has("external")) {
      nodes.push_back(panels.add(parts, part, paint_of(part)));
    } else {
      nodes.push_back(plates.add(parts, part, int(nodes.size()) + 1));
    }
  }
  // Runs once, after the loop has added the last tile.
  tiles.draw();
}

std::optional<ExternalArmor::Loss> AddOnArmor::set_panel_health(const PartKey& key, double health) {
  const auto loss = panels.set_health(key, health);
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
  for (const auto& others : {modules.take_contacts(host), plates.take_contacts(host)})
    taken.insert(taken.end(), others.begin(), others.end());
  return taken;
}

}  // namespace tess
