// Builds the sample vehicles:
//
//   make_vehicles samples
//   make_vehicles references     those of BvmPerformance, written into the source tree
//   make_vehicles draft STEM …   as far as it has come, to look at
//
// What can't be loaded again is never written, and only drafts may be unfit to drive or have
// things standing in each other, in a turret's way, in the air or in the ground.

#include <algorithm>
#include <cmath>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "kit/outputs.hpp"
#include "vehicle/compiler/bvm_performance.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicles/collisions.hpp"
#include "vehicles/footing.hpp"
#include "vehicles/vehicles.hpp"

namespace tess {

namespace {

// A plain function pointer lets the tables be constexpr, and a vehicle is built only when its turn
// comes. The stem is also the name of the saved file.
struct Recipe {
  std::string_view stem;
  Dict (*build)();
};
constexpr Recipe SAMPLES[]{{"heavy_assault_tank", heavy_assault_tank},
                           {"security_tank_a", security_tank_a},
                           {"offensive_tank", offensive_tank},
                           {"assault_tank", assault_tank},
                           {"utility_assault_tank", utility_assault_tank},
                           {"support_tank_destroyer", support_tank_destroyer},
                           {"security_tank_b", security_tank_b},
                           {"utility_assault_tank_bv", utility_assault_tank_bv},
                           {"utility_assault_tank_b", utility_assault_tank_b},
                           {"offensive_tank_modernized", offensive_tank_modernized},
                           {"utility_assault_tank_bvm", utility_assault_tank_bvm},
                           {"breakthrough_tank", breakthrough_tank},
                           {"breakthrough_tank_av", breakthrough_tank_av},
                           {"breakthrough_tank_avm", breakthrough_tank_avm}};
// Two stems with a recipe each; main passes their designs through BvmPerformance::unfinished
// before they are saved.
constexpr Recipe REFERENCES[]{{"utility_assault_tank_bvm_reference", utility_assault_tank_bvm},
                              {"utility_assault_tank_bvm_reference_04761", early_utility_assault_tank_bvm}};

// To a billionth, so that all computers write the same.
Value rounded(const Value& value) {
  // Dicts and arrays are built anew, level by level, so the value passed in stays as it was.
  if (value.is_dict()) {
    Dict result;
    for (const auto& [key, field] : value.dict()) result.set(key, rounded(field));
    return result;
  }
  if (value.is_array()) {
    Array result;
    for (const Value& element : value.array()) result.push(rounded(element));
    return result;
  }
  // Only reals are rounded; whole numbers, flags and text pass through. Adding 0.0 turns a
  // negative zero into a plain one: -0.0000000001 rounds to -0.0 and would otherwise be written
  // with its sign.
  return value.kind() == Kind::REAL ? Value(std::round(value.real() * 1e9) / 1e9 + 0.0) : value;
}

// The checks run on the design as read back from the text to be written, so they judge what a
// later load will get. save_output comes last and relies on give_up not returning. A draft skips
// the two refusals for driving and placing, but not the one for loading.
void save(std::string_view stem, const Dict& built, bool draft = false) {
  const std::string name(stem);
  // One trip through JSON first leaves plain values for rounded() to walk. If it fails, the empty
  // value ends in the refusal below.
  const Value plain = Json::parse(Json::write(built).value_or("")).value_or(Value());
  // Unsorted, so fields keep the order in which the recipe set them.
  const std::string text = Json::write(rounded(plain), {.sorted = false, .indent = 1}).value_or("");
  const Dict design = Design::decode(Json::parse(text).value_or(Value()));
  if (design.empty()) give_up(name + " can't be loaded");
  const Blueprint blueprint = Compiler::compile(design);
  for (const std::string& error : blueprint.errors)
    std::fprintf(stderr, "%s: %s\n", name.c_str(), error.c_str());
  std::vector<std::string> misplaced = collisions(*blueprint.context);
  std::ranges::move(without_footing(blueprint), std::back_inserter(misplaced));
  // All findings are printed before anything is refused, for drafts too, so one run shows the
  // whole list.
  for (const std::string& what : misplaced) std::fprintf(stderr, "%s: %s\n", name.c_str(), what.c_str());
  if (!blueprint.ready() && !draft) give_up(name + " can't be driven");
  if (!misplaced.empty() && !draft) give_up(name + " has things where they can't be");
  save_output("assets/presets/" + name + ".json", Bytes(text.begin(), text.end()));
}

}  // namespace

}  // namespace tess

int main(int count, char** values) {
  using namespace tess;
  // The program's own name is left out. The views point into the arguments, which last as long as
  // main.
  const std::vector<std::string_view> words(values + 1, values + count);
  const std::string_view task = words.empty() ? "" : words[0];
  if (task == "samples") {
    for (const Recipe& recipe : SAMPLES) save(recipe.stem, recipe.build());
  } else if (task == "references") {
    for (const Recipe& recipe : REFERENCES) save(recipe.stem, BvmPerformance::unfinished(recipe.build()));
  } else if (task == "draft") {
    // The samples' order counts, not that of the words. A stem not in the table is passed over
    // silently, and with no stem nothing is built.
    for (const Recipe& recipe : SAMPLES)
      if (std::ranges::find(words, recipe.stem) != words.end()) save(recipe.stem, recipe.build(), true);
  } else {
    // No task at all ends here as well, since it leaves an empty word that matches none of the
    // three.
    give_up("what is to be made?");
  }
}
