/*
 * Keeps one entry per bulkhead or liner, each with an anchor node under the body that hosts it.
 * Bulkheads get their mesh at once; liners start with an anchor and bounds, and present() builds
 * their mesh the first time the liner and its cabin are both visible. Damage, inspection and the
 * opening of a cabin lead back to present(), which works out visibility from the whole state.
 */
#include "vehicle/model/inside/interior_fittings.hpp"

#include "vehicle/design/record.hpp"
#include "vehicle/model/inside/interior_art.hpp"

namespace tess {

namespace {

constexpr double AIR = 0.006;  // m

}  // namespace

void InteriorFittings::build(const ModelParts& parts) {
  simplified_ = parts.solid != nullptr;
  for (const InteriorLayout::Fitting& fitting : *InteriorLayout::installed(parts.body.context()))
    add(parts, fitting);
}

void InteriorFittings::add(const ModelParts& parts, const InteriorLayout::Fitting& fitting) {
  Node3D& anchor =
      parts.body.inside(int(fitting.part.whole("host"))).add<Node3D>(InteriorLayout::name_of(fitting.part));
  anchor.set_pose(fitting.pose);
  Entry& entry = entries[int(fitting.part.whole("id"))];
  entry = {.fitting = fitting, .anchor = &anchor};
  entry.fitting.part = fitting.part.copy();  // the design may go on changing
  if (fitting.liner) {                       // drawn when somebody can see it
    entry.bounds = fitting.liner->bounds.grown(AIR);
  } else {
    entry.mesh = &InteriorArt::build(anchor, fitting, simplified_);
    entry.bounds = entry.mesh->mesh->bounds().grown(AIR);
  }
  present(entry);
}

// Entries whose record is unchanged move over with their anchor, mesh and damage; the others are
// resolved and built anew. What then remains in the old map was changed or removed, and its anchor
// is freed.
void InteriorFittings::exchange(const ModelParts& parts, const Dict& design) {
  std::map<int, Entry> before = std::exchange(entries, {});
  for (const std::string_view group : {InteriorLayout::BOARDS, InteriorLayout::LINERS}) {
    for (const Dict& item : records(InteriorLayout::items(design, group))) {
      const int id = int(item.whole("id"));
      const auto known = before.find(id);
      // This can tell a change because the entry holds its own copy of the record; a shared one
      // would change along with the design and look the same.
      if (known != before.end() && known->second.fitting.part == item) {
        entries[id] = std::move(known->second);
        before.erase(known);
      } else if (const std::optional<InteriorLayout::Fitting> fitting =
                     InteriorLayout::resolve(parts.body.context(), group, item)) {
        add(parts, *fitting);
      }
    }
  }
  for (auto& [id, gone] : before)
    if (gone.anchor) gone.anchor->free();
}

void InteriorFittings::present(Entry& entry) {
  if (!entry.anchor) return;
  const bool selected = !inspected_ || shows(view_, int(entry.fitting.part.whole("host")));
  entry.anchor->set_visible(selected && !entry.failed);
  // A liner in a closed cabin stops here without a mesh, so show() has to run after the cabin
  // opens.
  const Node* cabin = entry.anchor->parent();
  if (!entry.fitting.liner || !entry.anchor->visible() || !cabin || !cabin->visible()) return;
  if (!entry.mesh) entry.mesh = &InteriorArt::build(*entry.anchor, entry.fitting, simplified_);
  if (entry.fitting.liner->overhead)
    entry.mesh->material = inspected_ ? InteriorArt::roof_inspection_material() : nullptr;
}

void InteriorFittings::show() {
  for (auto& [id, entry] : entries) present(entry);
}

void InteriorFittings::set_liner_operational(int id, bool operational) {
  const auto found = entries.find(id);
  if (found == entries.end() || found->second.failed == !operational) return;
  found->second.failed = !operational;
  present(found->second);
}

void InteriorFittings::inspect(bool active, CutawayView view) {
  inspected_ = active;
  view_ = view;
  show();
}

}  // namespace tess
