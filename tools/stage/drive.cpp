// The range, with a sample vehicle: `--subject` is its file stem. Words after colons change
// it: a kind of gun sight (offensive_tank:opt02), a number of axles with tyres
// (security_tank_a:4), or "night", which puts out the sun.

#include "engine/core/text.hpp"
#include "engine/render/light_nodes.hpp"
#include "pages.hpp"
#include "range/test_range.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

void change_sights(const Dict& design, std::string_view kind) {
  for (const Value& value : design.array("accessories")) {
    Dict part = value.dict();
    if (Sights::contains(part.text("type"))) part.set("type", std::string(kind));
  }
}

void put_on_wheels(Dict design, int axles) {
  design.set("road", RoadLayout::quick(design.dict("hull"), std::clamp(axles, 2, 4)));
  for (const char* key : {"wheels", "tracks", "suspension"}) design.set(key, Design::blank()[key]);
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
                   const std::string subject = wish.subject.empty() ? "offensive_tank" : wish.subject;
                   const auto words = Text::split(subject, ":");
                   const auto sample = std::ranges::find(Samples::SAMPLES, words[0], &Samples::Sample::stem);
                   if (sample == Samples::SAMPLES.end()) return;
                   Dict design = Samples::read(sample->id)->design;
                   for (const auto& word : words) {
                     if (Sights::contains(word)) change_sights(design, word);
                     if (const auto axles = Text::to_whole(word)) put_on_wheels(design, int(*axles));
                   }
                   auto range = std::make_unique<TestRange>();
                   range->blueprint = std::make_shared<Blueprint>(Compiler::compile(design));
                   for (const auto& error : range->blueprint->errors) std::puts(error.c_str());
                   if (!range->blueprint->ready()) return;
                   auto& shown = stage.tree().top().add(std::move(range));
                   if (words.back() == "night") fall_night(shown.battlefield());
                 }};

}  // namespace

}  // namespace tess
