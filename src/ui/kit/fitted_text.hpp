#pragma once

#include "engine/ui/controls/label.hpp"

namespace tess::UI {

// As wide as what it says, within these limits; a longer text wraps.
void fit_text(Label& label, double least, double most);

}  // namespace tess::UI
