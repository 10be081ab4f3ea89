// What a new vehicle can start from: `--subject` is the template's number, 0 to 7.

#include "workshop/planning/hull_templates.hpp"
#include "engine/core/text.hpp"
#include "pages.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

// Compiles one of the workshop's starting hulls and exhibits it in a showroom.
const Page HULL_TEMPLATE{"hull-template", "an engineer's starting design; --subject 0 … 7", [](Stage& stage) {
                           const int last = int(Plan::TEMPLATE_NAMES.size()) - 1;
                           // The number is held within the list before it is cut to a whole one:
                           // with eight templates "12" gives 7, "2.9" gives 2, and a subject that
                           // is no number gives 0.
                           const int index = int(clamp(Text::to_real(wish.subject).value_or(0), 0, last));
                           const Blueprint blueprint =
                               Compiler::compile(Plan::hull_template(index), {.draft_report = true});
                           auto& root = stage.add<Node3D>("Showroom");
                           exhibit(root, blueprint, {.from = wish.from.value_or(Exhibit().from)});
                         }};

}  // namespace

}  // namespace tess
