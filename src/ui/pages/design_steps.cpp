/*
 * Keeps one history of steps across the vehicles that stand in the workshop in turn, and spares
 * the latest steps of the others when it is trimmed. begin() changes the current vehicle without
 * touching the history, and add() records steps under it. Vehicles are told apart by their shared
 * pointer, not by their design.
 */
#include "ui/pages/design_steps.hpp"

#include <algorithm>
#include <ranges>

namespace tess {

namespace {

Dict bare(const Dict& design) {
  return design.without({"warehouse", "warehouse_slot"});
}

}  // namespace

bool DesignSteps::Vehicle::is_safe(const Dict& design) const {
  return !safe.empty() && bare(safe) == bare(design);
}

void DesignSteps::begin(const Dict& design) {
  vehicle = std::make_shared<Vehicle>(design.copy());
}

// What was undone goes, and so do the oldest steps; but no other vehicle goes with them.
void DesignSteps::add(const Dict& before) {
  for (const Step* last : last_of_others())
    if (std::ranges::any_of(redo, [&](const Step& step) { return &step == last; })) undo.push_back(*last);
  redo.clear();
  undo.push_back({before, vehicle});
  while (undo.size() > MOST) {
    // Erasing can invalidate these pointers, so they are gathered afresh on each pass. At most 8
    // are kept of more than 50 steps, so a spare one is always found.
    const std::vector<const Step*> kept = last_of_others();
    const auto spare = std::ranges::find_if(
        undo, [&](const Step& step) { return std::ranges::find(kept, &step) == kept.end(); });
    undo.erase(spare);
  }
}

std::vector<Dict> DesignSteps::replaced() const {
  std::vector<Dict> designs;
  for (const Step* last : last_of_others()) designs.push_back(last->design);
  return designs;
}

std::vector<const DesignSteps::Step*> DesignSteps::last_of_others() const {
  std::vector<const Step*> found;
  const auto see = [&](const Step& step) {
    std::erase_if(found, [&](const Step* other) { return other->vehicle == step.vehicle; });
    if (step.vehicle != vehicle) found.push_back(&step);
  };
  std::ranges::for_each(undo, see);
  // Redo is read backwards to go on in time: with undo A1, B1, A2, redo C2, C1 and B standing
  // there, A2 and C2 are found.
  std::ranges::for_each(redo | std::views::reverse, see);
  std::erase_if(found, [](const Step* last) { return last->vehicle->is_safe(last->design); });
  if (found.size() > MOST_REPLACED) found.erase(found.begin(), found.end() - MOST_REPLACED);
  return found;
}

}  // namespace tess
