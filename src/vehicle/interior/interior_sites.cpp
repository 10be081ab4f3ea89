// The walls that liners may cover: the cabin's panels without their openings.

#include <numeric>

#include "vehicle/design/record.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/structure/opening.hpp"
#include "vehicle/weapons/hatch.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::InteriorLayout {

// ---- Turret rings

namespace {

// Cuts the ring's hole from panels of one zone. The socket gives the centre and axis; a radius of
// zero or less leaves the panels as they are.
ArmorPanels cut_ring(ArmorPanels panels, int zone, const Transform& socket, double radius) {
  constexpr int SIDES = 12;
  constexpr double FARTHEST = 0.3;  // m between the socket and the panel's plane
  if (radius <= 0) return panels;
  Polygon ring;
  for (int i = 0; i < SIDES; ++i) {
    // The twelve-sided ring lies around the circle, not inside it: its sides touch the radius and
    // its corners reach 1.035 times as far. The half step turns the middles of sides, not corners,
    // towards the axes.
    const double angle = TAU * (i - 0.5) / SIDES;
    ring.push_back(Vec2(std::cos(angle), std::sin(angle)) * (radius / std::cos(PI / SIDES)));
  }
  Opening opening(lying_frame(socket), ring);
  // A ring on its edge would cut a trench from end to end.
  opening.reach.low.z = -(radius + FARTHEST);
  // With a radius of 1 m the cut reaches 1.3 m to either side of the socket, enough for a tilted
  // ring.
  opening.reach.high.z = radius + FARTHEST;
  opening.slack = 0;
  // The distance is to the panel's plane, not to the panel itself; it keeps roofs at another
  // height whole.
  return cut_opening(std::move(panels), opening, [&](const ArmorPanel& panel) {
    return panel.face == zone && std::abs(dot(panel.normal, panel.points[0] - socket.origin)) <= FARTHEST;
  });
}

}  // namespace

ArmorPanels ring_ports(const DesignContext& context, int host, ArmorPanels panels) {
  if (host != 0) {
    return cut_ring(std::move(panels), Armor::FLOOR, {},
                    WeaponLayout::ring_aperture(context.structure(host)));
  }
  // The panels pass through once per turret, so several rings can open the same roof.
  for (const Dict& turret : records(context.design, "turrets")) {
    panels = cut_ring(std::move(panels), Armor::ROOF, WeaponLayout::ring_roof_pose(context, turret),
                      WeaponLayout::ring_aperture(turret));
  }
  return panels;
}

// ---- Lining sites

namespace {

// Facets of a cast panel are one site, and so is the step of a hull.
std::string site_id(const ArmorPanel& panel) {
  // The id is what a liner stores as its surface, so a change to its make-up would detach the
  // liners of saved designs. Panels that differ only in their plane share an id when the plane is
  // -1.
  const int plane = panel.cast || panel.triangles ? -1 : panel.plane_index;
  return std::to_string(panel.panel) + "/" + std::to_string(panel.segment) + "/" +
         std::to_string(panel.profile) + "/" + std::to_string(plane);
}

void add_walls(Site& site, const ArmorPanel& panel) {
  constexpr double SMALLEST = 0.0000001;  // m²
  const std::vector<Vec3>& corners = panel.points;
  // A list of triangles advances by three corners; an outline is fanned from its first, so four
  // corners give 0, 1, 2 and 0, 2, 3.
  for (std::size_t i = 2; i < corners.size(); i += panel.triangles ? 3 : 1) {
    const Vec3 &a = corners[panel.triangles ? i - 2 : 0], &b = corners[i - 1], &c = corners[i];
    if (length(cross(b - a, c - a)) < 2 * SMALLEST) continue;
    site.triangles.insert(site.triangles.end(), {a, b, c});
    // Added together with its triangle, as wall_patch finds the normal by the triangle's number.
    site.normals.push_back(-panel.normal);
  }
}

void measure(Site& site) {
  const Armor::AreaCenter walls = Armor::area_center(site.triangles, true);
  site.area = walls.area;
  site.center = walls.center();
  const Vec3 facing = std::accumulate(site.normals.begin(), site.normals.end(), Vec3(0.0));
  // Normals of a closed shape can cancel out; then the first one decides. The site must therefore
  // have at least one triangle.
  site.basis = Hull::face_basis(length(facing) > 1e-9 ? normalized(facing) : site.normals[0]);
  // Measured from the host's origin, not from the site's centre, which is how wall_patch reads it.
  for (const Vec3& point : site.triangles) site.rect.add(Vec2(point * site.basis));
}

ArmorPanels cabin_walls(const DesignContext& context, int host) {
  const Dict structure = context.structure(host);
  ArmorPanels panels =
      Observation::panels(context, host, Hull::panel_pieces(Hull::solids(context, host, ArmorSide::INNER)));
  // Seen from outside, the walls lie behind their armour.
  Hatch::Fittings fittings = *Hatch::layouts(context, host);
  // The fittings are a copy, so this shift does not touch the remembered layouts. Thickness is in
  // millimetres, hence the division.
  for (Hatch::Fitting& fitting : fittings) fitting.low -= Armor::thickness(structure, fitting.zone) / 1000;
  panels = ring_ports(context, host, Hatch::ports(std::move(panels), fittings));
  return Armor::retained(structure, panels);
}

}  // namespace

Shared<Sites> surfaces(const DesignContext& context, int host) {
  struct Notes : Remembered<Shared<Sites>> {};
  return context.notes<Notes>().get(host, [&] {
    auto sites = std::make_shared<Sites>();
    if (context.structure(host).empty()) return sites;
    for (const ArmorPanel& panel : cabin_walls(context, host)) {
      // Panels with the same id gather in one site, which is measured after the last has been
      // added.
      Site& site = (*sites)[site_id(panel)];
      site.face = panel.face;
      add_walls(site, panel);
    }
    // Has to come before measure, which falls back on the first normal.
    std::erase_if(*sites, [](const auto& site) { return site.second.normals.empty(); });
    for (auto& [id, site] : *sites) {
      site.id = id;
      measure(site);
    }
    return sites;
  });
}

}  // namespace tess::InteriorLayout
