#pragma once

// The families of models.

namespace tess {

void make_decorations();
void make_wheels();
void make_links();

}  // namespace tess
