#pragma once

// The families of sounds.

namespace tess {

void make_interface_sounds();  // menus, workshop and what confirms a hit
void make_ambience();          // backgrounds of places, as loops
void make_voices();            // of the crews, in all languages

}  // namespace tess
