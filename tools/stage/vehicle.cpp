// A vehicle as the compiler sees it: `--subject` is a sample's file stem or a design file.

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "pages.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

namespace {

Dict wished_design() {
  const std::string sample = Files::data("assets/presets/" + wish.subject + ".json");
  return Design::decode(Json::load(sample.empty() ? wish.subject : sample).content);
}

const Page VEHICLE{"vehicle", "a vehicle from all sides, or as seen --from a direction", [](Stage& stage) {
                     const Blueprint blueprint = Compiler::compile(wished_design(), {.draft_report = true});
                     for (const std::string& error : blueprint.errors) std::printf("! %s\n", error.c_str());
                     for (const Issue& issue : blueprint.warnings) std::printf("- %s\n", issue.text.c_str());
                     if (!blueprint.report) return;
                     auto& root = stage.add<Node3D>("Showroom");
                     if (wish.from)
                       exhibit(root, blueprint, {.from = *wish.from});
                     else
                       draw_sheet(root, blueprint, wish.inside ? VehicleLook::INSIDE : VehicleLook::WHOLE);
                   }};

}  // namespace

}  // namespace tess
