// One line for each screen that stands higher up in the house:
//
//   Screens::workshop = make<Workshop>;

#include "battle/deployment.hpp"
#include "battle/encounter.hpp"
#include "battle/quality_scenario.hpp"
#include "main/root.hpp"
#include "maps/map_scenes.hpp"
#include "online/battle/online_battle.hpp"
#include "online/lobby/lobby.hpp"
#include "online/room/session.hpp"
#include "range/test_range.hpp"
#include "workshop/editor/thumbnail_service.hpp"
#include "workshop/editor/workshop.hpp"
#include "workshop/hall/showcase.hpp"
#include "workshop/pages/join_forms.hpp"

namespace tess {

namespace {

// Fits a slot in Screens, because a unique_ptr to T converts to one to the screen type that the
// slot returns.
template <class T>
std::unique_ptr<T> make() {
  return std::make_unique<T>();
}

}  // namespace

// Fills the slots that Root tests before it opens a screen; an empty one brings a message instead.
// This has to run before Root::ready(), which reads the thumbnail slot just once.
void join_screens() {
  join_maps();
  Screens::deployment = make<Deployment>;
  Screens::lobby = make<OnlineLobby>;
  Screens::range = make<TestRange>;
  Screens::encounter = [](const EncounterPlanRef& plan) { return std::make_unique<Encounter>(plan); };
  Screens::online_battle = [](const Dict& manifest) -> std::unique_ptr<FieldScreen> {
    // The session service must stand in the current tree by now.
    Session& session = *SceneTree::current()->service<Session>(MatchService::NAME);
    const EncounterPlanRef plan = OnlineBattle::make_plan(manifest, session);
    // Null tells Root that there is no plan: it reports a failed load and the lobby stays.
    return plan ? std::make_unique<OnlineBattle>(plan, session) : nullptr;
  };
  QualityBattle::make = [] { return std::make_unique<ScenarioBattle>(); };
  join_forms();
  Screens::workshop = make<Workshop>;
  Screens::thumbnails = make<ThumbnailService>;
  Screens::showcase = make<HallShowcase>;
  Screens::forget_showcase_models = WorkshopSpace::forget_showcase_models;
}

}  // namespace tess
