// The range, with a sample vehicle: `--subject` is its file stem.

#include "pages.hpp"
#include "range/test_range.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

const Page RANGE{"range", "the test range, driving a sample vehicle", [](Stage& stage) {
                   const std::string stem = wish.subject.empty() ? "offensive_tank" : wish.subject;
                   const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
                   if (sample == Samples::SAMPLES.end()) return;
                   auto range = std::make_unique<TestRange>();
                   range->blueprint =
                       std::make_shared<Blueprint>(Compiler::compile(Samples::read(sample->id)->design));
                   if (range->blueprint->ready()) stage.tree().top().add(std::move(range));
                 }};

}  // namespace

}  // namespace tess
