// The range, with a sample vehicle: `--subject` is its file stem, and after a colon the kind
// of gun sight that it gets: offensive_tank:opt02.

#include "engine/core/text.hpp"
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

const Page RANGE{"range", "the test range, driving a sample vehicle", [](Stage& stage) {
                   const auto words = Text::split(wish.subject, ":");
                   const std::string_view stem = wish.subject.empty() ? "offensive_tank" : words[0];
                   const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
                   if (sample == Samples::SAMPLES.end()) return;
                   const Dict design = Samples::read(sample->id)->design;
                   if (words.size() > 1) change_sights(design, words[1]);
                   auto range = std::make_unique<TestRange>();
                   range->blueprint = std::make_shared<Blueprint>(Compiler::compile(design));
                   if (range->blueprint->ready()) stage.tree().top().add(std::move(range));
                 }};

}  // namespace

}  // namespace tess
