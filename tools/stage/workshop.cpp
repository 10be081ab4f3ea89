// The workshop. `--subject` is a sample's file stem, with the page after a colon:
// "offensive_tank:gun"; nothing is a blank design.

#include "workshop/editor/workshop.hpp"
#include "engine/core/text.hpp"
#include "pages.hpp"
#include "settings/graphics.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/design.hpp"
#include "workshop/pages/join_forms.hpp"

namespace tess {

namespace {

const Page WORKSHOP{"workshop", "the workshop; --subject SAMPLE:PAGE, as offensive_tank:gun",
                    [](Stage& stage) {
                      Graphics::apply(SceneView::main());
                      join_forms();
                      const auto words = Text::split(wish.subject, ":");
                      auto made = std::make_unique<Workshop>();
                      made->design = Design::blank();
                      if (!words[0].empty()) made->design = find_design(words[0]).value_or(made->design);
                      auto& workshop = stage.add<Node>("Root").add(std::move(made));
                      if (words.size() > 1) workshop.navigation.select_page(words[1]);
                      stage.seconds(1);
                    }};

}  // namespace

}  // namespace tess
