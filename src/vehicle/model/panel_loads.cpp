#include "vehicle/model/panel_loads.hpp"

#include "vehicle/design/decor.hpp"
#include "vehicle/outside/addons.hpp"

namespace tess {

namespace {

// The panel that carries most of a decoration; none when the vehicle's own armour holds it too.
std::optional<PartKey> panel_below(const ArmorShell& armor, const Node3D& node, const Dict& part) {
  constexpr double NEAR = 0.06;  // m between it and what it stands on
  constexpr std::array GRID{-0.4, 0.0, 0.4};
  const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
  const Transform& stands = node.world();
  std::map<PartKey, int> met;
  for (const double x : GRID) {
    for (const double z : GRID) {
      const Vec3 from = stands * Vec3(x * size.x, Addons::foot(part) + NEAR, z * size.z);
      for (const PathLayer& layer : armor.path(from, -normalized(stands.basis[1]), 2 * NEAR, true)) {
        if (!layer.fitting || layer.fitting->kind != PartKind::EXTERNAL_ARMOR) return {};
        ++met[*layer.fitting];
      }
    }
  }
  if (met.empty()) return {};
  return std::ranges::max_element(met, {}, &std::pair<const PartKey, int>::second)->first;
}

}  // namespace

void load_panels(const ModelParts& parts, const Accessories& accessories, ExternalArmor& panels) {
  struct KnownPanels : Remembered<std::optional<PartKey>> {};  // by place in the list
  KnownPanels& known = parts.body.context().notes<KnownPanels>();
  const Array list = parts.body.design().array("accessories");
  for (std::size_t i = 0; i < accessories.nodes.size(); ++i) {
    Node3D& node = *accessories.nodes[i];
    const Dict part = list[i].dict();
    // What stands on a box or a gun goes where that goes.
    if (!Decor::has(part.text("type")) || node.parent() != &parts.body.outside(Addons::host(part))) continue;
    const std::optional<PartKey>& panel =
        known.get(int(i), [&] { return panel_below(parts.armor, node, part); });
    if (!panel) continue;
    double mass = 0;
    for (std::size_t j = 0; j < accessories.nodes.size(); ++j)
      if (i == j || accessories.nodes[j]->is_below(node)) mass += Addons::mass(list[j].dict());
    panels.load(*panel, node, mass);
  }
}

}  // namespace tess
