#pragma once

// What a part of a model is, for whoever looks for it later. Names are for people.
//
//   lining.marks().set(ArtMarks::ARMOR_LAYER, true);

#include <string_view>

#include "engine/render/drawable.hpp"
#include "engine/scene/marks.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {

namespace ArtMarks {
inline constexpr std::string_view SKIN = "armor_skin";          // see armor_skin()
inline constexpr std::string_view ARMOR_LAYER = "armor_layer";  // steel of layered armour and add-on plates
inline constexpr std::string_view UNFRAMED = "unframed";        // may run out of a picture of the vehicle
inline constexpr std::string_view WHEEL = "whole_wheel";        // of a track, with all its parts
inline constexpr std::string_view OWN_FORMS = "own_forms";      // for afar: batches would make others
inline constexpr std::string_view TURNS = "turns";              // a wheel's part; patterns turn with it
}  // namespace ArtMarks

// The armour of the hull (0) or a turret, as it is seen from outside; null while it is not built.
MeshNode* armor_skin(const VehicleBody& body, int host);

}  // namespace tess
