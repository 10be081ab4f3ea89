#pragma once

#include <string>
#include <vector>

#include "studio/studio.hpp"

namespace tess {

// ---- The families of cards; each needs its models

void make_decoration_cards();
void make_wheel_cards();

// ---- What they share

// The first mesh of a model file, in the finishes that the game gives it.
MeshRef dressed_model(const std::string& path);
MeshNode& stand(Studio& studio, const MeshRef& mesh, const Transform& pose = {});

// Any models beside each other, to look at them while they are made.
void make_sheet(const std::string& path, int columns, const std::vector<std::string>& models);

}  // namespace tess
