#pragma once

// Reactive boxes in true size, the outer face towards +z. Their finish is the vehicle's
// paint, which the vertices' colours shade.
//
// Those with shapes of their own become files of three meshes: the box as it is, what is
// left of it, and the plain form that rounds meet.

#include "kit/form.hpp"

namespace tess {

void reactive_box(Form& form, int model);  // a row of ERA::MODELS
void chevron_wing(Form& form, int model);  // its thick edge below

}  // namespace tess
