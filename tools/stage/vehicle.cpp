// A vehicle as the compiler sees it: `--subject` is a sample's file stem or a design file;
// with ":portrait" behind it, as lists of vehicles show it.

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "pages.hpp"
#include "showroom/scene.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

namespace {

Dict wished_design(const std::string& subject) {
  const std::string sample = Files::data("assets/presets/" + subject + ".json");
  return Design::decode(Json::load(sample.empty() ? subject : sample).content);
}

const Page VEHICLE{
    "vehicle", "a vehicle from all sides, or as seen --from a direction; --subject SAMPLE or a file",
    [](Stage& stage) {
      const std::string subject = wish.subject.substr(0, wish.subject.find(':'));
      const Blueprint blueprint = Compiler::compile(wished_design(subject), {.draft_report = true});
      for (const std::string& error : blueprint.errors) std::printf("! %s\n", error.c_str());
      for (const Issue& issue : blueprint.warnings) std::printf("- %s\n", issue.text.c_str());
      if (!blueprint.report) return;
      auto& root = stage.add<Node3D>("Showroom");
      if (subject != wish.subject)
        portray(root, blueprint);
      else if (wish.from)
        exhibit(root, blueprint, {.from = *wish.from});
      else
        draw_sheet(root, blueprint, wish.inside ? VehicleLook::INSIDE : VehicleLook::WHOLE);
    }};

}  // namespace

}  // namespace tess
