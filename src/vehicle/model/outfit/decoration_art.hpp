#pragma once

// How decorations and stowage look: imported models in the player's colours, spare track
// links and wheels, and what is modelled in code.

#include <string_view>
#include <vector>

#include "engine/core/value.hpp"
#include "engine/render/drawable.hpp"

namespace tess::DecorationArt {

// Adds the art of one part. `parent` stands at its bottom centre; `size` is the kind's own.
// In battle it is drawn more simply. Answers the materials that sway, of aerials and flags
// alone: they take `bend` (of the tip along x and z, m), flags `airflow` (0 … 1) too.
std::vector<MaterialRef> build(Node& parent, std::string_view kind, const Dict& part, const Vec3& size,
                               bool battle = false);

// Null when the kind has no model of its own.
enum class Flag { CLASSIC, PLAIN, DIAMONDS };
MeshRef model_mesh(std::string_view kind, bool battle = false, std::string_view tint = "ffffff",
                   Flag flag = Flag::CLASSIC);

std::string model_file(std::string_view kind, bool battle);  // empty when it has none

MaterialRef scorched(const MaterialRef& paint);  // after a fire; what is no decoration's stays as it is

}  // namespace tess::DecorationArt
