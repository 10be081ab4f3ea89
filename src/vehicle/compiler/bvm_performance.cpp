/*
 * Tells whether a design equals one of the bundled reference presets, apart from decoration, and
 * merges the convex pieces of composite armour into coarser contact volumes. The presets are
 * loaded once, at the first question, and reduced along with the design before they are compared.
 * Both the answer for a context and the merged volumes are remembered.
 */
#include "vehicle/compiler/bvm_performance.hpp"

#include <algorithm>

#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/interior_layout.hpp"

namespace tess::BvmPerformance {

// ---- The references

namespace {

struct Preset {
  const char *file, *digest;  // SHA-256 of the file that the build saw
};
constexpr std::array<Preset, 2> PRESETS{{
    {"assets/presets/utility_assault_tank_bvm_reference.json", BVM_reference},
    {"assets/presets/utility_assault_tank_bvm_reference_04761.json", BVM_reference_04761},
}};

std::vector<Dict> load_references() {
  std::vector<Dict> references;
  for (const auto& [file, digest] : PRESETS) {
    const Loaded<std::string> text = Files::read_text(Files::data(file));
    // A preset that is missing or differs from the expected digest is passed over. If none is
    // left, no design matches.
    if (!text || Digest::sha256(text.content) != digest) continue;
    const Dict design = Design::decode(Json::parse(text.content).value_or(Value()));
    if (!design.empty()) references.push_back(design);
  }
  return references;
}

// Without its paint, what the player hangs on it and what only the archive knows.
Dict bare(const Dict& design) {
  Dict bare = design.without({"warehouse", "crew_language", LiveryCatalog::FIELD, InteriorLayout::FIELD});
  Array accessories;
  for (const Value& accessory : design.array("accessories"))
    if (!Decor::has(accessory.dict().text("type"))) accessories.push(accessory);
  bare.set("accessories", accessories);
  return bare;
}

// Works on a copy, so that the removals don't reach the design that is being compared.
Array unfinished(const Array& sides) {
  Array plain = sides.copy();
  for (const Value& side : plain) {
    for (Dict wheel : records(side.array()))
      for (const char* key : {"model", "disc_layout", "gap", "rubber"}) wheel.remove(key);
  }
  return plain;
}

// Also true when there are no sides or no wheels at all.
bool all_empty(const Array& sides) {
  return std::ranges::all_of(sides, [](const Value& side) {
    return std::ranges::all_of(side.array(), [](const Value& wheel) { return wheel.dict().empty(); });
  });
}

}  // namespace

bool matches(const DesignContext& context) {
  static const std::vector<Dict> references = load_references();
  struct Notes : Once<bool> {};
  return context.notes<Notes>().get([&] {
    return std::ranges::any_of(references, [&](const Dict& one) { return is_same(context.design, one); });
  });
}

// The hull must agree exactly and is compared first, which spares most designs the copying. Only
// the candidate is tried without its wheel finish, so a reference that has one asks for the same
// finish.
bool is_same(const Dict& design, const Dict& reference) {
  if (design["hull"] != reference["hull"]) return false;
  const Dict candidate = bare(design), wanted = bare(reference);
  return candidate == wanted || unfinished(candidate) == wanted;
}

Dict unfinished(const Dict& design) {
  Dict plain = design.shallow();
  plain.set("wheels", unfinished(design.array("wheels")));
  if (Dict running = design.dict("running").shallow(); running.has("end_wheels")) {
    const Array ends = unfinished(running.array("end_wheels"));
    running.set("end_wheels", ends);
    // End wheels that held nothing but finish are now empty. Dropping the key lets the design
    // equal a reference that never had it.
    if (all_empty(ends)) running.remove("end_wheels");
    plain.set("running", running);
  }
  return plain;
}

// ---- Collision

Shared<std::vector<ArmorCollision::Volume>> contact_shapes(const Composite::Run& run, bool compact) {
  constexpr Vec3 CELL{0.24, 0.19, 0.16}, COMPACT_CELL{0.36, 0.28, 0.21};  // m
  auto& known = run.proxies[compact];
  if (known) return known;
  std::vector<std::array<double, 3>> cells;
  auto shapes = std::make_shared<std::vector<ArmorCollision::Volume>>();
  for (const std::vector<Vec3>& convex : run.convexes) {
    // A centre at x 0.5 falls into cell 2 of the fine grid (0.5 / 0.24 = 2.08) and cell 1 of the
    // compact one. Rounding down keeps -0.1 and 0.1 apart.
    const Vec3 at = glm::floor(Box::of(convex).center() / (compact ? COMPACT_CELL : CELL));
    const std::array cell{at.x, at.y, at.z};
    // `cells` and `shapes` grow together, so a cell's place is also that of its volume. For a new
    // cell it equals the old size, which is where the new volume lands.
    const std::size_t place = std::ranges::find(cells, cell) - cells.begin();
    if (place == cells.size()) {
      cells.push_back(cell);
      shapes->emplace_back();
    }
    (*shapes)[place].insert((*shapes)[place].end(), convex.begin(), convex.end());
  }
  return known = std::move(shapes);
}

}  // namespace tess::BvmPerformance
