#pragma once

// The families of models.

namespace tess {

void make_decorations();
void make_wheels();
void make_sights();
void make_ammunition();
void make_guns();
void make_powertrain();
void make_exhausts();
void make_reactive_boxes();
void make_plates();
void make_links();
void make_roof_fittings();

}  // namespace tess
