#pragma once

// The families of drawn pictures.

namespace tess {

void make_finishes();
void make_camouflage();
void make_brand();

}  // namespace tess
