#pragma once

// Accessories: decorations, launchers, rangefinders, sights and exhausts on the
// outside. An item is free, mounted on a frame, or (decorations) bound to the
// body, a gun or a storage item that carries it.

#include "engine/core/kind_table.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess::Addons {

int host(const Dict& part);
Transform pose(const Dict& part, std::span<const MountFrame> frames, const DesignContext& context);
Transform carrier(const Dict& part, const DesignContext& context, std::span<const MountFrame> frames);
double mass(const Dict& part);     // kg
Vec3 stretch(const Dict& part);    // factors
Vec3 base_size(const Dict& part);  // m, unstretched
bool stands(const Dict& part);     // on its origin, which else is its middle
double foot(const Dict& part);     // m from its origin up to its lower side

// ---- Placing

void seat(Dict part, const MountFrame& frame, const Vec3& at);
void move(Dict part, std::span<const MountFrame> frames, const Vec3& at, bool snap,
          const DesignContext& context);
bool reflect(const Dict& source, Dict copy, std::span<const MountFrame> frames, int peer_host);
void detach(Dict part, std::span<const MountFrame> frames);

// ---- Decorations that others carry

enum class Carrier { BODY, GUN, STORAGE };
inline constexpr PerKind<Carrier, std::string_view> CARRIERS({"body", "gun", "storage"});  // in designs
Dict decoration_by_id(const Dict& design, int id);
int identify(Dict design, Dict part);  // its id, given when it has none
void bind(Dict part, Carrier kind, int id, int carrier_host, const Transform& carrier, const Transform& at);
void unbind(Dict part, const Transform& at);
bool can_follow(const Dict& design, const Dict& part, const Dict& target);
void release_contents(Dict design, const Dict& holder, std::span<const MountFrame> frames);
void update_decoration_hosts(Dict design);
bool valid_decoration(const Dict& part);
bool normalize_decorations(Dict design);  // false: the design cannot be loaded

}  // namespace tess::Addons
