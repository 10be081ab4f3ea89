#pragma once

#include <string>
#include <vector>

#include "kit/form.hpp"
#include "studio/studio.hpp"

namespace tess {

// ---- The families of cards; each needs its models

void make_decoration_cards();
void make_wheel_cards();
void make_tire_cards();
void make_sight_cards();
void make_plate_cards();
void make_powertrain_cards();
void make_exhaust_cards();
void make_reactive_cards();
void make_roof_fitting_cards();
void make_interior_cards();
void make_livery_cards();
void make_vehicle_pictures();
void make_workshop_cards();

// ---- What they share

// The first mesh of a model file, in the finishes that the game gives it.
MeshRef dressed_model(const std::string& path);
MeshRef dressed(const Form& form);
MeshNode& stand(Studio& studio, const MeshRef& mesh, const Transform& pose = {});

// Any models beside each other, to look at them while they are made.
void make_sheet(const std::string& path, int columns, const std::vector<std::string>& models);

}  // namespace tess
