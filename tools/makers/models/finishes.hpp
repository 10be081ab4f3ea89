#pragma once

// The materials and paints that the models are made of. The game finds a surface's
// texture and whether it takes the player's colour by the material's name.

#include "kit/form.hpp"

namespace tess {

namespace Stuff {

// Decorations: "MAT_DEC" and the number of the slot.
inline const Finish IRON{"MAT_DEC00", 0.35, 0.72, 5};
inline const Finish PAINTED{"MAT_DEC01", 0.18, 0.7, 5};  // takes the vehicle's livery too
inline const Finish STEEL{"MAT_DEC02", 0.55, 0.5, 6};
inline const Finish BLACKENED{"MAT_DEC03", 0.3, 0.75, 6};
inline const Finish BRASS{"MAT_DEC04", 0.6, 0.45, 6};
inline const Finish CANVAS{"MAT_DEC05", 0, 0.94, 7};
inline const Finish CLOTH{"MAT_DEC06", 0, 0.95, 9};
inline const Finish BLANKET{"MAT_DEC07", 0, 0.97, 6};
inline const Finish EMBLEM{"MAT_DEC08", 0, 0.93, 8};
inline const Finish WOOD{"MAT_DEC09", 0, 0.82, 3};
inline const Finish TIMBER{"MAT_DEC10", 0, 0.84, 3};
inline const Finish BARK{"MAT_DEC11", 0, 0.95, 3.5};
inline const Finish PLASTIC{"MAT_DEC12", 0, 0.6, 4};
inline const Finish RUBBER{"MAT_DEC13", 0, 0.88, 4};
inline const Finish ROPE{"MAT_DEC14", 0, 0.95, 12};
inline const Finish GLASS{"MAT_DEC15", 0.1, 0.15, 4};
inline const Finish LEATHER{"MAT_DEC16", 0, 0.7, 4};
inline const Finish PLUSH{"MAT_DEC17", 0, 1, 10};
inline const Finish BANNER{"MAT_DEC18", 0, 0.9, 7};
inline const Finish SCRIM{"MAT_DEC19", 0, 0.96, 9};
inline const Finish LEAF{"MAT_DEC20", 0, 0.7, 4};
inline const Finish TWIG{"MAT_DEC21", 0, 0.9, 4};

}  // namespace Stuff

}  // namespace tess
