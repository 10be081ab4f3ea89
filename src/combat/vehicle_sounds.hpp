#pragma once

// Lets a vehicle be heard: tells the field's sound what it needs to know of one, and
// passes on what happens there. The driven vehicle's crew speaks too.

#include "audio/crew_voice.hpp"
#include "audio/field_audio.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess::VehicleSounds {

void attach(FieldAudio& audio, Vehicle& vehicle);  // when it comes into the field
void bind_crew(CrewVoice& voice, Vehicle& vehicle);

}  // namespace tess::VehicleSounds
