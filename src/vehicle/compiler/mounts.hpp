#pragma once

// Installing parts: each operation finds a free place or marks the part
// `provisional`. Designs are changed in place.

#include <optional>
#include <span>
#include <string_view>

#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/weapons/arms.hpp"

namespace tess::Mounts {

struct ChosenSurface {
  Vec3 point{0.0};  // vehicle space
  int host = 0, face = 0;
};
bool add_armor(Dict design, int preset = 0, const std::optional<ChosenSurface>& chosen = {});
bool add_accessory(Dict design, std::string_view kind, const std::optional<MountSpot>& target = {});
std::optional<MountSpot> decoration_site(std::string_view kind, std::span<const MountFrame> frames,
                                         std::span<const Box> occupied, std::span<const Box> turret_shells);

// Where its ring rests on the roof and nothing is below it; false, and unmoved, without such a place.
bool place_turret(const DesignContext& context, Dict turret);

// Behind another turret it looks to the rear, else ahead.
void look_out(const Dict& design, Dict turret);

// These answer the new record's place in its list; −1 at the limit, and for a coaxial
// machine gun whose parent does not exist. A turret is smaller where the roof is.
int install_turret(Dict design, int form = 1);
int install_gun(Dict design, int host, bool automatic = false, GunFamily family = GunFamily::RIFLED);
int install_machine_gun(Dict design, int host, int model, int mount, int parent);
void place_machine_gun(Dict design, Dict gun);

}  // namespace tess::Mounts
