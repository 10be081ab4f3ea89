// The range, with a sample vehicle: `--subject` is its file stem, and after a colon the kind
// of gun sight that it gets: offensive_tank:opt02. A third word "night" puts out the sun.

#include "engine/core/text.hpp"
#include "engine/render/light_nodes.hpp"
#include "pages.hpp"
#include "range/test_range.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/outside/sights.hpp"

namespace tess {

namespace {

void change_sights(const Dict& design, std::string_view kind) {
  for (const Value& value : design.array("accessories")) {
    Dict part = value.dict();
    if (Sights::contains(part.text("type"))) part.set("type", std::string(kind));
  }
}

void fall_night(Node& field) {
  const auto& sun = field.child<SunNode>("KeyLight");
  const auto& air = field.first<EnvironmentNode>();
  if (!sun || !air) return;
  sun->color = rgb(0xaebfdc);
  sun->energy = 0.07;
  Environment& night = *air->environment;
  night.sky = make_sky({rgb(0x04060c), rgb(0x0d131d), rgb(0x030405), rgb(0x080b10)});
  night.background = night.fog_color = rgb(0x0a0f17);
  night.ambient_energy = 0.035;
}

const Page RANGE{"range", "the test range, driving a sample vehicle", [](Stage& stage) {
                   const auto words = Text::split(wish.subject, ":");
                   const std::string_view stem = wish.subject.empty() ? "offensive_tank" : words[0];
                   const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
                   if (sample == Samples::SAMPLES.end()) return;
                   const Dict design = Samples::read(sample->id)->design;
                   if (words.size() > 1) change_sights(design, words[1]);
                   auto range = std::make_unique<TestRange>();
                   range->blueprint = std::make_shared<Blueprint>(Compiler::compile(design));
                   if (!range->blueprint->ready()) return;
                   auto& shown = stage.tree().top().add(std::move(range));
                   if (words.size() > 2) fall_night(shown.battlefield());
                 }};

}  // namespace

}  // namespace tess
