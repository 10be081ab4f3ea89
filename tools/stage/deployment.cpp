// The screen before a battle.

#include "battle/deployment.hpp"
#include "maps/map_scenes.hpp"
#include "pages.hpp"
#include "workshop/editor/thumbnail_service.hpp"

namespace tess {

namespace {

const Page DEPLOYMENT{"deployment", "the screen before a battle; --inside 1 as it is when there are battles",
                      [](Stage& stage) {
                        join_maps();
                        if (wish.inside) Screens::encounter = [](const auto&) { return nullptr; };
                        auto made = std::make_unique<Deployment>();
                        made->thumbnails = stage.add<ThumbnailService>();
                        stage.tree().top().add(std::move(made));
                      }};

}  // namespace

}  // namespace tess
