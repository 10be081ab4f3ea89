// One line for each screen that stands higher up in the house:
//
//   Screens::workshop = make<Workshop>;

#include "main/root.hpp"

namespace tess {

void join_screens() {}

}  // namespace tess
