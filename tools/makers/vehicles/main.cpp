// Builds the sample vehicles: make_vehicles [--draft] [STEM …]. None is written that
// can't be loaded again; only drafts, to look at while one is being made, may be unfit
// to drive.

#include <algorithm>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "kit/outputs.hpp"
#include "vehicle/design/storage.hpp"
#include "vehicle/equipment/compiler.hpp"
#include "vehicles/vehicles.hpp"

namespace tess {

namespace {

struct Recipe {
  std::string_view stem;
  Dict (*build)();
};
constexpr Recipe RECIPES[]{{"heavy_assault_tank", heavy_assault_tank},
                           {"offensive_tank", offensive_tank},
                           {"offensive_tank_modernized", offensive_tank_modernized},
                           {"breakthrough_tank", breakthrough_tank},
                           {"breakthrough_tank_av", breakthrough_tank_av},
                           {"breakthrough_tank_avm", breakthrough_tank_avm},
                           {"assault_tank", assault_tank},
                           {"support_tank_destroyer", support_tank_destroyer},
                           {"security_tank_a", security_tank_a},
                           {"security_tank_b", security_tank_b},
                           {"utility_assault_tank", utility_assault_tank},
                           {"utility_assault_tank_b", utility_assault_tank_b},
                           {"utility_assault_tank_bv", utility_assault_tank_bv},
                           {"utility_assault_tank_bvm", utility_assault_tank_bvm}};

void make(const Recipe& recipe, bool draft) {
  const std::string stem(recipe.stem);
  const Dict design = recipe.build();
  const std::string text = Json::write(design, {.sorted = false, .indent = 1}).value_or("");
  if (Design::decode(Json::parse(text).value_or(Value())).empty()) give_up(stem + " can't be loaded");
  const Blueprint blueprint = Compiler::compile(design);
  for (const std::string& error : blueprint.errors)
    std::fprintf(stderr, "%s: %s\n", stem.c_str(), error.c_str());
  if (!blueprint.ready() && !draft) give_up(stem + " can't be driven");
  save_output("assets/presets/" + stem + ".json", Bytes(text.begin(), text.end()));
}

}  // namespace

}  // namespace tess

int main(int count, char** values) {
  using namespace tess;
  std::vector<std::string_view> wanted(values + 1, values + count);
  const bool draft = std::erase(wanted, "--draft") > 0;
  for (const Recipe& recipe : RECIPES) {
    if (wanted.empty() || std::ranges::find(wanted, recipe.stem) != wanted.end()) make(recipe, draft);
  }
}
