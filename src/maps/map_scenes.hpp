#pragma once

namespace tess {

// Lets the loader know every battlefield that there is; menus offer only those.
void join_maps();

}  // namespace tess
