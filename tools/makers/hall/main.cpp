// Makes the workshop's hall, with its light: make_hall workshop

#include <set>

#include "engine/core/json.hpp"
#include "hall/hall.hpp"
#include "kit/families.hpp"
#include "kit/model_file.hpp"

namespace tess {

namespace {

constexpr const char* FOLDER = "assets/workshop/";

Array numbers(const Vec3& v) {
  return {v.x, v.y, v.z};
}

// Order matters: baking takes the whole plan and may still change its forms, so both add steps
// come before it and the saving after.
void make_workshop() {
  Hall::Plan plan;
  Hall::add_building(plan);
  Hall::add_things(plan);
  const Hall::FloorPictures floor = Hall::bake(plan);
  save_output(FOLDER + std::string("bay-occlusion.png"), floor.open.png());
  save_output(FOLDER + std::string("floor-sun.png"), floor.sunny.png());

  Array instances, obstacles;
  const auto place = [&](const std::string& asset, const Vec3& at = {}, double yaw = 0) {
    instances.push(Dict{{"asset", asset}, {"at", numbers(at)}, {"yaw", yaw}});
  };
  // A mesh for each wall with its things: what lies behind the camera is left out.
  ModelFile building;
  // The nodes hold pointers into the plan, which therefore has to outlive the save.
  for (const Hall::Piece& piece : plan.building) building.nodes.push_back({piece.name, &piece.form});
  building.save(FOLDER + std::string("hall.glb"));
  save_model(FOLDER + std::string("floor.glb"), plan.floor);
  save_model(FOLDER + std::string("deck.glb"), plan.deck);
  // These three stand at the origin, unturned: their vertices are already in the hall's space.
  for (const char* asset : {"hall", "floor", "deck"}) place(asset);
  std::set<std::string> saved;
  for (const Hall::Prop& prop : plan.props) {
    place(prop.asset, prop.at, prop.yaw);
    // Props with the same asset share one file, made from the first of them; forms of later ones
    // are not saved, so equal names must mean equal forms. Each prop still gets its own instance.
    if (saved.insert(prop.asset).second) save_model(FOLDER + prop.asset + ".glb", prop.form);
  }
  // The radius comes between x and z here, as in the struct.
  for (const Hall::Obstacle& one : plan.obstacles) obstacles.push(Array{one.x, one.radius, one.z});
  save_output(FOLDER + std::string("layout.json"),
              Json::write(Dict{{"obstacles", obstacles}, {"instances", instances}}).value_or(""));
}

}  // namespace

}  // namespace tess

int main(int count, char** names) {
  tess::make_families(count, names, {{"workshop", tess::make_workshop}});
}
