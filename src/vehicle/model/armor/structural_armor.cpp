/*
 * Turns the structure of hull and turrets into armour pieces in vehicle space, and takes
 * thicknesses and figures from the same design. Outer panels come from opened_armor(), those of a
 * cutaway from cabin_walls(), which keeps its result per host in the context's notes. pieces()
 * filters either set and then moves turret panels to where the turret stands. limits() measures
 * the pieces, while figures() starts from the solids and weighs the panels in host space.
 */
#include "vehicle/model/armor/structural_armor.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::StructuralArmor {

namespace {

struct CabinWalls : Remembered<Shared<ArmorPanels>> {};

bool stands_on_ring(const Dict& turret) {
  return WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING;
}

Moments less(const Moments& whole, const Moments& part) {
  return {whole.first - part.first, whole.volume - part.volume};
}

}  // namespace

Shared<ArmorPanels> cabin_walls(const DesignContext& context, int host) {
  return context.notes<CabinWalls>().get(host, [&] {
    ArmorPanels panels = Hull::panel_pieces(Hull::solids(context, host, ArmorSide::INNER), true);
    panels = Observation::panels(context, host, std::move(panels), true);
    if (host != 0) panels = InteriorLayout::ring_ports(context, host, std::move(panels));
    return std::make_shared<ArmorPanels>(std::move(panels));
  });
}

std::vector<Piece> pieces(const DesignContext& context, const Sight& sight) {
  std::vector<Piece> all;
  for (const int host : context.hosts()) {
    if (sight.cutaway && !shows(sight.view, host)) continue;
    const Dict structure = context.structure(host);
    const Armor::OpenPanels missing(structure);
    const bool floorless = sight.cutaway && host != 0 && stands_on_ring(structure);
    const Transform stands = WeaponLayout::host_pose(context, host);
    const auto add = [&](const ArmorPanel& panel) {
      // Ports are left out by default. With `include_missing` those marked structural_open pass;
      // other ports still do not.
      if (panel.port && !(sight.include_missing && panel.structural_open)) return;
      if (!sight.include_missing && missing.contains(panel.panel)) return;
      if (floorless && panel.face == Armor::FLOOR) return;
      // The copy is moved, not the source: the remembered walls are shared and have to stay in
      // host space. Points take the whole pose, the normal only its turn, since a shift would
      // spoil a direction.
      Piece& piece = all.emplace_back(host, panel);
      if (host == 0) return;
      for (Vec3& point : piece.panel.points) point = stands * point;
      piece.panel.normal = stands.basis * panel.normal;
    };
    if (sight.cutaway)
      std::ranges::for_each(*cabin_walls(context, host), add);
    else
      std::ranges::for_each(opened_armor(context, host, true)->panels, add);
  }
  return all;
}

double thickness(const DesignContext& context, const Piece& piece) {
  return Armor::piece_mm(context.structure(piece.host), piece.panel);
}

Vec2 limits(const DesignContext& context, const Array& armor) {
  // Starts inside out, so that the first thickness sets both ends: 20 and then 80 give 20 to 80.
  // Without any it stays inverted, which the return turns into zeros.
  Vec2 range{INF, -INF};
  const auto add = [&](double mm) { range = {std::min(range.x, mm), std::max(range.y, mm)}; };
  for (const Piece& piece : pieces(context)) add(thickness(context, piece));
  for (const Dict& part : records(armor)) add(part.real("thickness"));
  return range.x <= range.y ? range : Vec2(0.0);
}

Figures figures(const DesignContext& context, int host) {
  const Dict structure = context.structure(host);
  if (structure.empty()) return {};
  const Moments room = Hull::union_moments(Hull::solids(context, host, ArmorSide::INNER));
  // What the outer solids hold beyond the room: 12 m³ less 10 leave 2 of steel.
  const Moments steel = less(Hull::union_moments(Hull::solids(context, host)), room);
  Figures figures{.volume = room.volume};
  for (const MassSample& sample :
       Armor::source_moments(structure, opened_armor(context, host, true)->panels, steel))
    figures.mass += sample.w;
  const Shared<Composite::Laminate> laminate = Composite::collect(context);
  for (const Dict& part : records(context.design, "armor")) {
    // Plates without a composite, or mounted on another host, take no room from this one.
    if (!part.has("composite") || mount_host(part) != host) continue;
    if (const auto layout = laminate->find(id_of(part)); layout != laminate->end() && layout->second)
      figures.volume -= layout->second->reserved;
  }
  // Laminates that reserve more than the room holds leave zero, not a negative volume.
  figures.volume = std::max(0.0, figures.volume);
  return figures;
}

}  // namespace tess::StructuralArmor
