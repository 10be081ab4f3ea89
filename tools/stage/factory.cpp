// The workshop's hall with a sample vehicle: `--subject` is its file stem, `--inside 1` opens
// it. Words after colons: "showcase" as behind the main menu, "top", "side" and "front" for
// the analysis views.

#include "engine/core/clock.hpp"
#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "vehicle/compiler/samples.hpp"
#include "workshop/hall/workshop_space.hpp"

namespace tess {

namespace {

const Page FACTORY{
    "factory", "the workshop's hall with a sample vehicle", [](Stage& stage) {
      Graphics::apply(SceneView::main());
      const std::string subject = wish.subject.empty() ? "offensive_tank" : wish.subject;
      const auto words = Text::split(subject, ":");
      const auto has = [&](const char* word) { return std::ranges::count(words, word) > 0; };
      const auto sample = std::ranges::find(Samples::SAMPLES, words[0], &Samples::Sample::stem);
      auto& space = stage.add<WorkshopSpace>("Workshop", has("showcase"));
      if (sample == Samples::SAMPLES.end()) return;
      const Dict design = Samples::read(sample->id)->design;
      for (int i = has("time") ? 4 : 1; i > 0; --i) {
        const auto start = Clock::microseconds();
        space.preview(design, {.cutaway = wish.inside});
        if (has("time")) std::printf("%.1f ms\n", double(Clock::microseconds() - start) / 1000);
      }
      using enum WorkshopCamera::Analysis;
      for (const auto& [word, view] : {std::pair("top", TOP), {"side", SIDE}, {"front", FRONT}})
        if (has(word)) space.camera.analysis_view(view);
      if (wish.from) {
        const Vec3 way = normalized(*wish.from);
        auto orbit = space.camera.orbit();
        orbit.heading = std::atan2(way.x, -way.z);
        orbit.pitch = std::asin(way.y);
        space.camera.set_orbit(orbit);
      }
      stage.seconds(1);
    }};

}  // namespace

}  // namespace tess
