// Vehicles come from strangers: as files, codes and pictures, and in online rooms. Whatever number
// one of them holds, it is refused or does no harm to whoever sees the vehicle.

#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "engine/core/text.hpp"
#include "engine/render/drawable.hpp"
#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {
namespace {

struct Number {  // somewhere in a design
  Value owner;
  Key key{0};  // or, in a list,
  std::size_t place = 0;
  std::string kind;  // of field: what follows the same rules has the same name

  void set(const Value& value) const {
    owner.is_dict() ? Dict(owner.dict()).set(key, value) : Array(owner.array()).set(place, value);
  }
  Value get() const { return owner.is_dict() ? owner.dict()[key] : owner.array()[place]; }
};

// Records of these keys follow the same rules wherever they stand.
bool stands_alone(std::string_view key) {
  return key == "mount" || key == "wheels" || key == "plating" || key == "engineering";
}

std::string tag(const Value& entry) {
  for (const char* kind : {"era", "external", "composite", "mg", "auto", "decor_local", "smoke"})
    if (entry.dict().has(kind)) return std::string("(") + kind + ")";
  return {};
}

void find_numbers(const Value& tree, const std::string& name, std::vector<Number>& found) {
  if (tree.is_dict()) {
    for (const auto& [key, value] : tree.dict()) {
      const std::string kind = (stands_alone(key.text()) ? "" : name + "/") + key.text();
      if (value.is_number()) found.push_back({tree, key, 0, kind});
      find_numbers(value, kind, found);
    }
  } else if (tree.is_array()) {
    for (std::size_t i = 0; i < tree.array().size(); ++i) {
      const Value& value = tree.array()[i];
      const std::string kind = name + tag(value) + (tree.array().size() <= 4 ? std::to_string(i) : "");
      if (value.is_number()) found.push_back({tree, Key(0), i, kind});
      find_numbers(value, value.is_number() ? kind : name + tag(value), found);
    }
  }
}

// m from the vehicle to the farthest thing that is seen of it.
double farthest(const Vehicle& vehicle) {
  const Transform back = vehicle.world().rigid_inverse();
  double away = 0;
  for (const Drawable* drawn : vehicle.below<Drawable>()) {
    const Box box = drawn->bounds();
    if (box.empty()) continue;
    const Box here = transformed(box, back * drawn->world());
    const double far = std::max(length(here.low), length(here.high));
    if (!(far <= away)) away = far;  // it may be no number
  }
  return away;
}

class ExtremeNumbers : public testing::TestWithParam<Value> {};

TEST_P(ExtremeNumbers, AreRefusedOrHarmless) {
  constexpr double LARGEST = 30;  // m: somebody's own hull
  const Value& extreme = GetParam();
  std::set<std::string> seen;
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    const Dict design = Samples::read(sample.id)->design.copy();
    std::vector<Number> numbers;
    find_numbers(design, "", numbers);
    for (const Number& number : numbers) {
      if (!seen.insert(number.kind).second) continue;
      SCOPED_TRACE(Text::format("%s %s = %.3f", sample.stem, number.kind, extreme.real(NAN)));
      const Value before = number.get();
      number.set(extreme);
      const Dict decoded = Design::decode(design.copy());
      number.set(before);
      const Blueprint blueprint = decoded.empty() ? Blueprint() : Compiler::compile(decoded);
      if (!blueprint.ready()) continue;
      EXPECT_LT(blueprint.report->mass, 1e6);
      SceneTree tree;
      tree.add<StaticBody>("Ground").add_shape(Shape::box({400, 2, 400}), at({0, -1, 0}));
      Vehicle& vehicle = tree.top().add(Vehicle::prepare(blueprint));
      for (int i = 0; i < 3; ++i) tree.frame(SceneTree::STEP);
      EXPECT_LT(farthest(vehicle), LARGEST);
      EXPECT_LT(length(vehicle.world().origin), 10);
    }
  }
  EXPECT_GT(seen.size(), 200u);
}

INSTANTIATE_TEST_SUITE_P(, ExtremeNumbers,
                         testing::Values(Value(999999.0), Value(-999999.0), Value(1e-9), Value(11.9),
                                         Value(29.0), Value(NAN), Value("1"), Value()));

}  // namespace
}  // namespace tess
