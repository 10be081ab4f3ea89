#include "vehicle/model/prototype.hpp"

#include "engine/render/model.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

Task build_prototype([[maybe_unused]] Node& owner, Shared<DesignContext> design) {
  struct Known {
    bool built = false;
  };
  if (design->notes<Known>().built || SceneTree::current()->headless()) co_return;
  RigidBody solid("Prototype");  // never enters the world
  VehicleBody& body = solid.add(std::make_unique<VehicleBody>(design));
  ArmorShell armor(body);
  VehicleModel& model = VehicleModel::begin(body, armor, &solid);
  co_await next_frame();
  co_await model.build_slowly();
  body.add_contacts(solid);
  armor.index();
  design->notes<Known>().built = true;
  co_await next_frame();
}

std::vector<TextureRef> load_vehicle_art() {
  FigureArt::make_ahead();
  for (const char* part : {"smoothbore_barrel", "smoothbore_receiver", "smoothbore_recoil", "howitzer_barrel",
                           "howitzer_receiver", "howitzer_recoil"})
    Model::load(Assets::model_file(part));
  std::vector<TextureRef> pictures;
  for (const char* file : {"assets/finish/coated-steel.png", "assets/finish/field-canvas.png",
                           "assets/finish/wood-grain.png", "assets/vehicles/camouflage/masks/service.png"})
    pictures.push_back(Texture::load(file, {.filter = Texture::Filter::MIPMAPS, .repeat = true}));
  return pictures;
}

}  // namespace tess
