#pragma once

// The Greybay district: its plan, its models and their pictures.

#include <string>
#include <string_view>
#include <vector>

#include "kit/model_file.hpp"
#include "kit/outputs.hpp"

namespace tess::City {

inline const std::string FOLDER = "assets/maps/greybay_district/", KIT = "assets/urban_environment/";

void make_plan();      // layout, street and outskirts plans
void make_models();    // houses and what stands in the streets
void make_pictures();  // the palette of walls, the finishes of streets

// One picture serves all models: four fields across, four down.
enum Field {
  WINDOW,
  CURTAINED,
  TALL_WINDOW,
  SHUTTERED,
  SHOP,
  DOOR,
  GATE,
  SMALL_WINDOW,
  GLASS,
  OFFICE,
  PLAIN,
  BRICK,
  STONE,
  ROOF,
  METAL,
  LIT
};

// What stands there is stretched to the size that the plan gives it; these are the sizes
// they were drawn for.
struct House {
  std::string_view key;
  Vec3 size;  // m
  void (*build)(const House& self, Form& form);
};
extern const std::vector<House> HOUSES;

struct Prop {
  std::string_view key;
  Vec3 solid;  // m; nothing: one passes through it
  std::string_view material;
  void (*build)(Form& form);
};
extern const std::vector<Prop> PROPS;

}  // namespace tess::City
