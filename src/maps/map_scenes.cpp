// One line for each battlefield, under the path that the table of maps names it by.

#include "maps/map_scenes.hpp"

#include "engine/core/files.hpp"
#include "maps/border_town.hpp"
#include "maps/greybay_district.hpp"
#include "maps/proving_ground.hpp"
#include "maps/shattered_frontline.hpp"
#include "world/terrain.hpp"

namespace tess {

namespace {

// What a map is made from, and what it will show. The last one's is kept, for a map often comes again.
struct Supplies {
  std::shared_ptr<const void> plan;
  std::vector<TextureRef> pictures;
};
void keep(const Supplies& supplies) {
  static Supplies last;
  last = supplies;
}

// On a worker, which also reads plants, ground and the pictures of its finish.
template <class Make>
std::shared_ptr<MapScene> scene_of(const std::string& finish, Make make,
                                   std::shared_ptr<const void> plan = nullptr) {
  Supplies supplies{std::move(plan), Terrain::load_ahead()};
  for (const std::string& folder : {finish, std::string("assets/range_vegetation/")})
    for (const std::string& root : Files::data_roots())
      for (const std::string& name : Files::list(root + "/" + folder))
        if (!name.ends_with(".glb")) supplies.pictures.push_back(Texture::load_pattern(folder + name));
  Plants::load_ahead();
  auto scene = std::make_shared<MapScene>();
  scene->make = [make = std::move(make), supplies = std::move(supplies)] {
    keep(supplies);
    return make();
  };
  return scene;
}

template <class Map>
void add(const char* folder, const char* finish) {
  Loader::add(std::string("maps/") + folder + "/map.scene", [finish](const std::string&) {
    return scene_of(finish, [] { return std::make_unique<Map>(); });
  });
}

// Its plan is read on a worker; a broken one makes no map.
template <class Map, class Plan>
void add_planned(const char* folder, const char* finish) {
  Loader::add(std::string("maps/") + folder + "/map.scene",
              [finish](const std::string&) -> std::shared_ptr<Resource> {
                const auto plan = Plan::load();
                if (!plan) return nullptr;
                return scene_of(
                    finish, [plan] { return std::make_unique<Map>(plan); }, plan);
              });
}

}  // namespace

void join_maps() {
  add<ProvingGround>("proving_ground", "assets/finish/");
  add_planned<BorderTown, TownPlan>("border_town", "assets/maps/border_town/finish/");
  add_planned<GreybayDistrict, CityPlan>("greybay_district", "assets/urban_environment/textures/streets/");
  add_planned<ShatteredFrontline, FrontPlan>("shattered_frontline", "assets/war_environment/materials/");
}

}  // namespace tess
