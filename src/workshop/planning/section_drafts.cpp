/*
 * Puts new cross-sections into a host's list and stages a whole list as that host's surface. Lists
 * are edited in place, and staging copies them, so later edits of a draft leave the plan alone.
 */
#include "workshop/planning/section_drafts.hpp"

#include <algorithm>

#include "vehicle/design/record.hpp"

namespace tess::Plan {

namespace {

// The next one of the series. Once that is used up, the lowest that has become free.
int free_id(const Array& sections) {
  // With ids 1, 2 and 5 this gives 6; if 5 were the limit, the search below would give 3.
  int last = 0;
  for (const Dict& section : records(sections)) last = std::max(last, id_of(section));
  if (last < Free::MAX_SECTION_ID) return last + 1;
  const auto taken = [&](int id) {
    return std::ranges::any_of(sections, [&](const Value& one) { return id_of(one.dict()) == id; });
  };
  int id = 1;
  while (taken(id)) ++id;
  return id;
}

}  // namespace

int insert_section(Array sections, int after, bool copy) {
  constexpr double BEHIND = 0.35;  // m, after the last one
  if (int(sections.size()) >= Free::MAX_SECTIONS || after < 0 || after >= int(sections.size())) return -1;
  const Dict section = sections.dict(after);
  const bool last = after + 1 == int(sections.size());
  const Dict next = last ? section : sections.dict(after + 1);
  // The last section has no next one to blend with, so it is copied and set 0.35 m behind. Between
  // z 1.0 and 2.0 the new one lies at 1.5, copied or not.
  Dict made = copy || last ? section.copy() : Free::interpolate_section(section, next, 0.5);
  made.set("id", double(free_id(sections)));
  made.set("z", last ? section.real("z") + BEHIND : (section.real("z") + next.real("z")) / 2);
  sections.insert(std::size_t(after) + 1, made);
  return after + 1;
}

EngineeringPlan stage_sections(const DesignContext& old, int host, const Array& sections) {
  if (std::string wrong = Free::fit_sections(sections); !wrong.empty()) return {.error = std::move(wrong)};
  const Dict structure = old.structure(host), was = structure.dict("engineering");
  const bool parametric = !Free::active(structure), worked = was.has("mesh");
  // Starting from an empty record is what drops the mesh.
  Dict free{{"sections", sections.copy()}};
  if (was.has("properties") && !worked) free.set("properties", was["properties"].copy());
  Dict next = structure.copy();
  next.set("engineering", free);
  next.remove("open_panels");

  const bool rebuilt = parametric || worked;
  EngineeringPlan plan = stage(old, host, next, {.rebuilt = rebuilt});
  if (plan && rebuilt) plan.warning = "截面重建将采用预览轮廓。";
  return plan;
}

}  // namespace tess::Plan
