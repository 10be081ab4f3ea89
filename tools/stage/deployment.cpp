// The screen before a battle.

#include "battle/deployment.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"

namespace tess {

namespace {

const Page DEPLOYMENT{"deployment", "the screen before a battle; --inside 1 as it is when there are battles",
                      [](Stage& stage) {
                        join_maps();
                        if (wish.inside) Screens::encounter = [](const auto&) { return nullptr; };
                        stage.add<Deployment>();
                      }};

}  // namespace

}  // namespace tess
