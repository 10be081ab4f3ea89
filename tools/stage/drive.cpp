// The range, with a sample vehicle: `--subject` is its file stem; security_tank_a:4 puts it
// on four axles with tyres.

#include "engine/core/text.hpp"
#include "pages.hpp"
#include "range/test_range.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

const Page RANGE{"range", "the test range, driving a sample vehicle", [](Stage& stage) {
                   const std::string subject = wish.subject.empty() ? "offensive_tank" : wish.subject;
                   const auto wanted = Text::split(subject, ":");
                   const auto sample = std::ranges::find(Samples::SAMPLES, wanted[0], &Samples::Sample::stem);
                   if (sample == Samples::SAMPLES.end()) return;
                   Dict design = Samples::read(sample->id)->design;
                   if (wanted.size() > 1) {
                     const int axles = int(Text::to_whole(wanted[1]).value_or(4));
                     design.set("road", RoadLayout::quick(design.dict("hull"), std::clamp(axles, 2, 4)));
                     for (const char* key : {"wheels", "tracks", "suspension"})
                       design.set(key, Design::blank()[key]);
                   }
                   auto range = std::make_unique<TestRange>();
                   range->blueprint = std::make_shared<Blueprint>(Compiler::compile(design));
                   for (const auto& error : range->blueprint->errors) std::puts(error.c_str());
                   if (range->blueprint->ready()) stage.tree().top().add(std::move(range));
                 }};

}  // namespace

}  // namespace tess
