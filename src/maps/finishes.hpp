#pragma once

// What the walls of the old villages are made of, whole or in ruins: their models name it, the
// pictures lie with the border town.

#include <array>

#include "engine/render/model.hpp"

namespace tess {

inline constexpr std::array PLASTERS = {rgb(0xd6c49e), rgb(0xc8bda6), rgb(0xdcd4be), rgb(0xbd9c7d),
                                        rgb(0xb4baa2)};

// The material with the picture of its name, shared by all. Plaster comes in one of the
// colours above; negative: as it is.
MaterialRef finished(const Material& material, int plaster = -1);

// Walls lose their windows when they are simplified from afar: what closes a hole in a flat wall
// changes no outline, nor does a picture of a window that is stretched over others.
enum class Windows { HOLES, PICTURES };
void keep_windows(const Model::Part& part, Windows windows);

}  // namespace tess
