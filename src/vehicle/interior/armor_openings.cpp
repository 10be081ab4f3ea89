/*
 * Cuts the openings into a host's outer armour panels one kind after the other, and keeps the
 * result with the design context, by host and by whether rings are cut.
 */
#include "vehicle/interior/armor_openings.hpp"

#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/observation.hpp"

namespace tess {

Shared<OpenedArmor> opened_armor(const DesignContext& context, int host, bool rings) {
  struct Notes {
    std::array<Remembered<Shared<OpenedArmor>>, 2> hosts;  // without and with rings
  };
  // Settled before the lookup, so that a free structure has one remembered result whichever way it
  // is asked for.
  rings = rings || Free::active(context.structure(host));
  return context.notes<Notes>().hosts[rings].get(host, [&] {
    auto armor = std::make_shared<OpenedArmor>();
    const Shared<Hatch::Fittings> fittings = Hatch::layouts(context, host);
    ArmorPanels panels = Observation::panels(context, host, Hull::panel_pieces(Hull::solids(context, host)));
    if (rings) panels = InteriorLayout::ring_ports(context, host, std::move(panels));
    armor->panels = Hatch::ports(std::move(panels), *fittings);
    // Needs the panels after the hatch cut: they show which hatches got their opening.
    armor->fittings = Hatch::installed(*fittings, armor->panels);
    return armor;
  });
}

}  // namespace tess
