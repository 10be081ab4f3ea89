/*
 * Compiles a design or takes the kept blueprint with the same content key, which leaves out the
 * garage notes.
 */
#include "vehicle/compiler/blueprint_cache.hpp"

#include "engine/core/cache.hpp"
#include "engine/core/digest.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess::BlueprintCache {

namespace {

Cache<std::string, Blueprint>& snapshots() {
  static Cache<std::string, Blueprint> kept(CACHE_LIMIT);
  return kept;
}

}  // namespace

std::string key(const Dict& design) {
  return Digest::of(design.without({"warehouse", "warehouse_slot", "community_share"}));
}

Blueprint prepare(const Dict& design, const std::string& key) {
  Blueprint blueprint = snapshots().get(key, [&] { return Compiler::compile(design); });
  // A kept blueprint may stem from a design with other garage notes, so the caller's own design
  // replaces it.
  blueprint.design = design.copy();
  return blueprint;
}

void forget() {
  snapshots().clear();
}

}  // namespace tess::BlueprintCache
