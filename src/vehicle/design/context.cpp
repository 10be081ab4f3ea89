/*
 * Answers which structures a design has by scanning its lists anew on each call, leaving no notes
 * in the context.
 */
#include "vehicle/design/context.hpp"
#include "vehicle/design/record.hpp"

namespace tess {

Dict DesignContext::structure(int host) const {
  if (host == 0) return design.dict("hull");
  // If two turrets share an id, the first one answers.
  for (const Dict& turret : records(design, "turrets"))
    if (turret.whole("id") == host) return turret;
  return {};
}

std::vector<int> DesignContext::hosts() const {
  std::vector<int> all{0};
  for (const Dict& turret : records(design, "turrets")) all.push_back(int(turret.whole("id")));
  return all;
}

// Entries that are not records are passed over.
bool DesignContext::owns(std::string_view list, const Dict& record) const {
  for (const Value& entry : design.array(list))
    if (entry.is_dict() && entry.dict().same(record)) return true;
  return false;
}

}  // namespace tess
