// The workshop's hall with a sample vehicle: `--subject` is its file stem, `--inside 1` opens
// it. Words after colons: "showcase" as behind the main menu, "top", "side" and "front" for
// the analysis views.

#include "engine/core/clock.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/controls/simple.hpp"
#include "engine/ui/layer.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "showroom/find_design.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/hall/service_bay.hpp"

namespace tess {

namespace {

// What taps all over the screen would choose, as dots on it.
void paint_picks(Stage& stage, const WorkshopSpace& space) {
  auto& layer = stage.add<Layer>("Taps", 50);
  const Vec2 size = SceneView::main().size;
  const auto start = Clock::microseconds();
  for (int i = 0; i < 1500; ++i) {
    // The screen is divided into 50 by 30 cells, one tap in the middle of each. Tap 51 is column
    // 1, row 1, and so lands at 3 % of the width and 5 % of the height.
    const Vec2 at = (Vec2{i % 50, i / 50} + 0.5) / Vec2{50, 30} * size;
    const ScenePick pick = pick_part(space, at);
    if (!pick) continue;
    // The same pick always yields the same name and so the same colour, which makes the dots of
    // one face run together. Kind 1, index 2, face 3, side 1 in a collection adds 7919 + 62 + 51 +
    // 1 = 8033 to its name.
    const std::string name = pick.collection + std::to_string(int(pick.kind) * 7919 + pick.index * 31 +
                                                              pick.face * 17 + pick.side);
    const std::size_t hue = std::hash<std::string>()(name);
    layer.add<ColorRect>("Tap", rgb(std::uint32_t(hue) & 0xffffff))
        .place({0, 0, 0, 0}, {at.x - 5, at.y - 5, at.x + 5, at.y + 5});
  }
  // Dividing by 1.5e6 spreads the time over 1500 taps and turns microseconds into milliseconds:
  // 30000 µs are 0.02 ms a tap. Making the dots is counted in.
  std::printf("%.2f ms a tap\n", double(Clock::microseconds() - start) / 1.5e6);
}

const Page FACTORY{
    "factory", "the workshop's hall with a sample vehicle", [](Stage& stage) {
      Graphics::apply(SceneView::main());
      const std::string subject = wish.subject.empty() ? "offensive_tank" : wish.subject;
      const auto words = Text::split(subject, ":");
      const auto has = [&](const char* word) { return std::ranges::count(words, word) > 0; };
      const auto design = find_design(words[0]);
      // The hall is added before the design is checked, so an unknown stem still shows it, without
      // a vehicle.
      auto& space = stage.add<WorkshopSpace>("Workshop", has("showcase"));
      if (!design) return;
      // With "time" the same preview is built nine times and each is printed, so the first can be
      // compared with the repeats.
      for (int i = has("time") ? 9 : 1; i > 0; --i) {
        const auto start = Clock::microseconds();
        space.preview(*design, {.cutaway = wish.inside});
        if (has("time")) std::printf("%.1f ms\n", double(Clock::microseconds() - start) / 1000);
      }
      using enum WorkshopCamera::Analysis;
      for (const auto& [word, view] : {std::pair("top", TOP), {"side", SIDE}, {"front", FRONT}})
        if (has(word)) space.camera.analysis_view(view);
      if (wish.from) {
        // The arcsine below needs a unit vector. A wish of (0, 1, -1) becomes heading 0 and pitch
        // 45 degrees. Being set last, it replaces the angles of an analysis view.
        const Vec3 way = normalized(*wish.from);
        auto orbit = space.camera.orbit();
        orbit.heading = std::atan2(way.x, -way.z);
        orbit.pitch = std::asin(way.y);
        space.camera.set_orbit(orbit);
      }
      stage.seconds(1);
      if (has("picks")) paint_picks(stage, space);
      // A single tap, 40 % across and halfway down, chooses what is highlighted; it depends on the
      // view set above.
      if (has("selected")) space.highlight(pick_part(space, SceneView::main().size * Vec2{0.4, 0.5}));
    }};

const Page SERVICE_BAY{
    "service-bay", "equipment for servicing vehicles, around one on a pad", [](Stage& stage) {
      const Blueprint blueprint =
          Compiler::compile(*find_design("heavy_assault_tank"), {.draft_report = true});
      auto& root = stage.add<Node3D>("Showroom");
      exhibit(root, blueprint, {.from = wish.from.value_or(Vec3{0.6, 0.35, -1}), .margin = 1.9});
      auto& bay = root.add<ServiceBay>("Bay");
      // The pad is 0.12 thick and stands on the bay's floor, so lowering the bay by as much brings
      // the pad's top to height 0.
      bay.set_position(UP * -0.12);
      Geometry::box(bay, "Pad", {6.6, 0.12, 9}, {0, 0.06, 0}, Geometry::material(hex_color("6b6f6e")));
    }};

}  // namespace

}  // namespace tess
