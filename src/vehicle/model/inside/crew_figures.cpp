/*
 * Puts a figure on each crew module of a vehicle's design and keeps a handle to it under the
 * module's index. build() has to come first, because it stores the body that seating, replacing
 * and the recommended ghost reach into. After that, single figures can be swapped, the workshop
 * display switched, or the whole crew brought to rest at once.
 */
#include "vehicle/model/inside/crew_figures.hpp"

#include "vehicle/model/inside/seat_mount.hpp"
#include "vehicle/modules/battle_interior.hpp"
#include "vehicle/modules/modules.hpp"

namespace tess {

void CrewFigures::build(const ModelParts& parts) {
  using Kind = CrewFigure::Kind;
  body_ = &parts.body;
  const Shared<std::vector<std::uint8_t>> hidden =
      parts.solid ? BattleInterior::plan(parts.body.context()) : nullptr;
  // Counts all modules, not just the crew, since figures_ and the plan are both indexed by the
  // place in the design's list.
  int index = -1;
  for (const Dict& part : records(parts.body.design(), "modules")) {
    ++index;
    if (!is_crew(module_kind(part))) continue;
    seat(index, part, !hidden ? Kind::SHOWN : (*hidden)[index] ? Kind::HIDDEN : Kind::WORKING);
  }
}

CrewFigure& CrewFigures::seat(int module, const Dict& record, CrewFigure::Kind kind) {
  CrewFigure& figure = body_->modules()[module]->add(
      std::make_unique<CrewFigure>(record, body_->design().text("crew_language"), kind));
  figure.set_name("Crew member");
  if (kind != CrewFigure::Kind::HIDDEN) figure.mount(SeatMount::mesh(body_->context(), module, record));
  figures_[module] = figure;
  return figure;
}

CrewFigure* CrewFigures::at(int module) const {
  const auto found = figures_.find(module);
  return found == figures_.end() ? nullptr : found->second.get();
}

CrewFigure& CrewFigures::replace(int module, int uniform) {
  CrewFigure& before = *at(module);
  Dict record = body_->design().array("modules")[module].dict().copy();
  record.set("appearance", double(uniform));
  // seat() has already put the new figure into the map, so the old one can only be freed through
  // the reference taken before.
  CrewFigure& now = seat(module, record, before.kind);
  now.set_visible(before.visible());
  before.free();
  return now;
}

void CrewFigures::present(CrewShown what, const Dict& pending, CutawayView view) {
  const bool people = what == CrewShown::PEOPLE || what == CrewShown::BOTH,
             spaces = what == CrewShown::SPACES || what == CrewShown::BOTH;
  // Entries outlive their figures, so a handle may be empty here.
  for (auto& [module, figure] : figures_)
    if (figure) figure->display(people, spaces);
  // The ghost is built anew at each call, so the last one goes first, even when no other follows.
  if (pending_) pending_->free();
  pending_ = nullptr;
  if (pending.empty() || what == CrewShown::NOTHING || !shows(view, host_of(pending))) return;
  CrewFigure& ghost = body_->inside(host_of(pending))
                          .add(std::make_unique<CrewFigure>(pending, body_->design().text("crew_language"),
                                                            CrewFigure::Kind::GHOST));
  ghost.set_name("Recommended seat");
  ghost.set_pose(Design::part_local(body_->context(), pending));
  ghost.display(true, true);
  pending_ = ghost;
}

void CrewFigures::rest() {
  for (auto& [module, figure] : figures_)
    if (figure) figure->rest();
}

}  // namespace tess
