// Shows what the game makes of a vehicle, as JSON, and what rounds do to it. For whoever builds
// or mends one.

#include <cstdio>
#include <optional>

#include "ballistics/duel.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "guns.hpp"
#include "showroom/find_design.hpp"
#include "suggestions.hpp"
#include "trial.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

namespace {

constexpr const char* HELP = R"(workbench compile VEHICLE   errors, issues, warnings and report of a design
workbench breakdown VEHICLE the same with the mass of every part
workbench inspect VEHICLE   its issues alone
workbench template 0..3     a new design of that hull
workbench guns              every gun and round against plates
workbench duel A B [SEED]   two vehicles fire at each other until one is a wreck
workbench drive VEHICLE [MINUTES [SEED]]
                            speed, brakes, turning, slopes, and so long over rough ground
workbench shoot VEHICLE KIND CALIBER X,Y,Z [BEARING [SEED]]
                            what one round does, APFSDS 120 say, that comes from that side
                            (0 ahead, 90 right) to a point in the vehicle's space
workbench suggestions [HULLS [SEED [NAME]]]
                            takes whatever the workshop proposes, on templates, samples and so many
                            random hulls, or those with that name, and tells what doesn't fit

A vehicle is a sample's name, offensive_tank say, or the file of a design.
)";

// The values leave the process through main() as its exit code, so their order matters: 0 for
// sound, 1 for a design with errors or blocking issues, 2 for a request that could not be carried
// out.
enum Result { SOUND, BLOCKED, UNREADABLE };

// Writes to stderr, so that stdout holds nothing but results. Returns UNREADABLE to let a caller
// report and leave in one statement. The length is passed along because a string_view need not end
// in a zero.
Result fail(std::string_view text) {
  std::fprintf(stderr, "workbench: %.*s\n", int(text.size()), text.data());
  return UNREADABLE;
}

void print(const Value& value) {
  std::puts(Json::write(value, {.sorted = false, .indent = 2}).value_or("null").c_str());
}

// The whole record is printed even when there are errors; they only change the exit code.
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
    // No early end here: the list must hold every issue, while one blocking issue is enough for
    // BLOCKED.
    if (issue.blocking) result = BLOCKED;
  }
  print(issues);
  return result;
}

// A missing word and one that is no number both give the usual value, so "duel A B x" runs with
// seed 1 and says nothing about it.
double number(const std::vector<std::string>& words, std::size_t place, double usual) {
  return place < words.size() ? Text::to_real(words[place]).value_or(usual) : usual;
}

Result tell(const std::string& story) {
  std::fputs(story.c_str(), stdout);
  return SOUND;
}

Result duel(const std::vector<std::string>& words) {
  const auto first = find_design(words[1]), second = find_design(words[2]);
  if (!first || !second) return UNREADABLE;
  const Blueprint one = Compiler::compile(*first), other = Compiler::compile(*second);
  if (!one.ready() || !other.ready()) return fail("a vehicle is not fit for battle");
  // Three arguments lead to the duel of two blueprints from ballistics/duel.hpp, not back into
  // this function.
  return tell(duel(one, other, int(number(words, 3, 1))));
}

Result drive(const std::vector<std::string>& words) {
  const auto design = find_design(words[1]);
  if (!design) return UNREADABLE;
  const Blueprint blueprint = Compiler::compile(*design);
  if (!blueprint.ready()) return fail("the vehicle is not fit for battle");
  // Minutes are held between 0 and 600: 900 drives for 600, and none given drives for 1.
  return tell(trial(blueprint, clamp(number(words, 2, 1), 0, 600), int(number(words, 3, 1))));
}

Result shoot(const std::vector<std::string>& words) {
  const auto kind = Arms::round_kind(words[2]);
  // An unreadable caliber becomes 0 and so fails the test for 5 to 250 below.
  const double caliber = number(words, 3, 0);
  Vec3 point;
  const auto parts = Text::split(words[4], ",");
  if (!kind || caliber < 5 || caliber > 250 || parts.size() != 3) return fail("no such round or point");
  for (int i = 0; i < 3; ++i) {
    const auto value = Text::to_real(parts[i]);
    if (!value) return fail("a point is three numbers: 0.4,0.9,-1");
    point[i] = *value;
  }
  // The vehicle is looked up and compiled once round and point have passed, so a slip in those is
  // told first.
  const auto design = find_design(words[1]);
  if (!design) return UNREADABLE;
  const Blueprint blueprint = Compiler::compile(*design);
  if (!blueprint.ready()) return fail("the vehicle is not fit for battle");
  // No gun of a vehicle stands behind this shot, just a profile made from the caliber: 120 gives a
  // pierce of 120 * 1.7 = 204. The speed is the same for every caliber.
  GunProfile gun;
  gun.caliber = caliber;
  gun.speed = 170;
  gun.pierce = caliber * 1.7;
  return tell(shot_at(blueprint, Arms::round_profile(gun, *kind), point, number(words, 5, 0),
                      int(number(words, 6, 1))));
}

// The word counts tested here are what lets duel(), drive() and shoot() index their required words
// without a check of their own; whoever adds a required word must raise them too.
Result run(const std::vector<std::string>& words) {
  const std::string command = words.empty() ? "" : words[0], argument = words.size() > 1 ? words[1] : "";
  if (command == "duel" && words.size() >= 3) return duel(words);
  if (command == "drive" && words.size() >= 2) return drive(words);
  if (command == "shoot" && words.size() >= 5) return shoot(words);
  if (command == "suggestions")
    return tell(try_suggestions(int(number(words, 1, 100)), int(number(words, 2, 1)),
                                words.size() > 3 ? words[3] : ""));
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
  // A known command with too few words ends here as well: "duel A" matches none of these three
  // names and gets the help.
  if (argument.empty() || (command != "compile" && command != "breakdown" && command != "inspect")) {
    std::fputs(HELP, stderr);
    return UNREADABLE;
  }
  const auto design = find_design(argument);
  if (!design) return UNREADABLE;
  return command == "inspect" ? inspect(*design) : compile(*design, command == "breakdown");
}

}  // namespace

}  // namespace tess

// Skips the first word, the program's name. max() keeps the range from ending before it begins
// when count is 0.
int main(int count, char** words) {
  return tess::run({words + 1, words + std::max(count, 1)});
}
