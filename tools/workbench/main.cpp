// Shows what the game makes of a vehicle, as JSON. For whoever builds or mends one.

#include <cstdio>
#include <optional>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "guns.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

namespace {

constexpr const char* HELP = R"(workbench compile FILE      errors, issues, warnings and report of a design
workbench breakdown FILE    the same with the mass of every part
workbench inspect FILE      its issues alone
workbench template 0..3     a new design of that hull
workbench guns              every gun and round against plates
)";

enum Result { SOUND, BLOCKED, UNREADABLE };

Result fail(std::string_view text) {
  std::fprintf(stderr, "workbench: %.*s\n", int(text.size()), text.data());
  return UNREADABLE;
}

void print(const Value& value) {
  std::puts(Json::write(value, {.sorted = false, .indent = 2}).value_or("null").c_str());
}

std::optional<Dict> load_design(const std::string& path) {
  const Loaded<Value> file = Json::load(path);
  const Dict design = file ? Design::decode(file.content) : Dict();
  if (!file)
    fail(path + ": " + describe(file.error));
  else if (design.empty())
    fail(path + ": this is not a valid design");
  return design.empty() ? std::nullopt : std::optional(design);
}

Result compile(const Dict& design, bool breakdown) {
  const Blueprint blueprint = Compiler::compile(design, {.draft_report = true, .mass_breakdown = breakdown});
  print(Compiler::record(blueprint));
  return blueprint.errors.empty() ? SOUND : BLOCKED;
}

Result inspect(const Dict& design) {
  Array issues;
  Result result = SOUND;
  for (const Issue& issue : Design::inspect(design)) {
    issues.push(Compiler::record(issue));
    if (issue.blocking) result = BLOCKED;
  }
  print(issues);
  return result;
}

Result run(const std::string& command, const std::string& argument) {
  if (command == "guns") {
    print(gun_table());
    return SOUND;
  }
  if (command == "template") {
    const auto index = Text::to_whole(argument);
    if (!index || *index < 0 || *index > 3) return fail("there are the templates 0 to 3");
    print(Design::hull_template(int(*index)));
    return SOUND;
  }
  if (argument.empty() || (command != "compile" && command != "breakdown" && command != "inspect")) {
    std::fputs(HELP, stderr);
    return UNREADABLE;
  }
  const auto design = load_design(argument);
  if (!design) return UNREADABLE;
  return command == "inspect" ? inspect(*design) : compile(*design, command == "breakdown");
}

}  // namespace

}  // namespace tess

int main(int count, char** words) {
  return tess::run(count > 1 ? words[1] : "", count > 2 ? words[2] : "");
}
