/*
 * Checks the list's size with the additions against MAX_PARTS, which may be reached exactly, then
 * the design's load.
 */
#include "workshop/planning/capacity.hpp"

#include "vehicle/compiler/burden.hpp"
#include "vehicle/design/checks.hpp"

namespace tess::Edit {

bool has_room(const Dict& design, std::string_view list, std::size_t more) {
  return design.array(list).size() + more <= MAX_PARTS && !Design::overload(design);
}

}  // namespace tess::Edit
