// One line for each battlefield, under the path that the table of maps names it by.

#include "maps/map_scenes.hpp"

#include "maps/proving_ground.hpp"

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

}  // namespace

void join_maps() {
  add<ProvingGround>("proving_ground");
}

}  // namespace tess
