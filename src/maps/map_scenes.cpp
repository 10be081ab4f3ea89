// One line for each battlefield, under the path that the table of maps names it by.

#include "maps/map_scenes.hpp"

#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/proving_ground.hpp"
#include "maps/shattered_frontline.hpp"

namespace tess {

namespace {

template <class Map>
void add(const char* folder) {
  Loader::add(std::string("maps/") + folder + "/map.scene", [](const std::string&) {
    auto scene = std::make_shared<MapScene>();
    scene->make = [] { return std::make_unique<Map>(); };
    return scene;
  });
}

// Its plan is read on a worker; a broken one makes no map.
template <class Map, class Plan>
void add_planned(const char* folder) {
  Loader::add(std::string("maps/") + folder + "/map.scene",
              [](const std::string&) -> std::shared_ptr<Resource> {
                const auto plan = Plan::load();
                if (!plan) return nullptr;
                auto scene = std::make_shared<MapScene>();
                scene->make = [plan] { return std::make_unique<Map>(plan); };
                return scene;
              });
}

}  // namespace

void join_maps() {
  add<ProvingGround>("proving_ground");
  add_planned<BorderTown, TownPlan>("border_town");
  add_planned<GreybayDistrict, CityPlan>("greybay_district");
  add_planned<ShatteredFrontline, FrontPlan>("shattered_frontline");
}

}  // namespace tess
