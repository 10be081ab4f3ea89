#pragma once

// The families of drawn pictures.

namespace tess {

void make_finishes();

}  // namespace tess
