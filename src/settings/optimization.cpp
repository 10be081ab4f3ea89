/*
 * Settles the developer switches when the node enters the tree. Each is looked up on the command
 * line first, then in optimization.cfg, then among the built-in settings, and last falls back to
 * the default given here. Three results land in static members for other code to read, while the
 * step cap and the profile act on the tree at once. The outcome is logged if a file was loaded or
 * a switch was given.
 */
#include "settings/optimization.hpp"

#include "engine/core/log.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/settings_file.hpp"
#include "engine/scene/tree.hpp"
#include "settings/tick_profile.hpp"

namespace tess {

namespace {

constexpr int CAPPED_STEPS = 3;  // per drawn frame

// "--opt_profile=1" becomes the entry "profile" with the value true. Anything but 0 or 1 after the
// equals sign is passed over, so that the next source decides.
Dict command_line_switches() {
  constexpr std::string_view PREFIX = "--opt_";
  Dict given;
  for (const std::string_view argument : RunFacts::arguments()) {
    const std::size_t equals = argument.find('=');
    if (!argument.starts_with(PREFIX) || equals == argument.npos) continue;
    const std::string_view value = argument.substr(equals + 1);
    if (value != "0" && value != "1") continue;
    given.set(argument.substr(PREFIX.size(), equals - PREFIX.size()), value == "1");
  }
  return given;
}

}  // namespace

void Optimization::entered() {
  const Dict command_line = command_line_switches();
  // MISSING stands for a file that was not looked for, which makes `!file` true below in runs
  // without "debug".
  Loaded<Dict> file{{}, FileError::MISSING};
  if (RunFacts::has("debug")) file = SettingsFile::load(Files::user("optimization.cfg"));
  const Dict stored = file.content.dict("optimization");

  const auto read = [&](const char* name, bool fallback) {
    const bool built_in = RunFacts::setting(std::string("optimization/") + name).flag(fallback);
    return command_line.flag(name, stored.flag(name, built_in));
  };
  preload_reserves = read("preload", true);
  suspension_cache = read("suspension_cache", true);
  turret_pose_cache = read("turret_pose_cache", true);
  // The smaller of the two, so that the cap can only lower the limit: 8 becomes 3, but 2 stays 2.
  if (read("tick_cap", false)) tree()->set_most_steps(std::min(tree()->most_steps(), CAPPED_STEPS));
  const bool profile = read("profile", false);
  if (profile) TickProfile::enable(*tree());

  if (!file && command_line.empty()) return;
  Log::record("OPT_CONFIG", Dict{{"preload", preload_reserves},
                                 {"suspension_cache", suspension_cache},
                                 {"turret_pose_cache", turret_pose_cache},
                                 {"max_physics_steps", tree()->most_steps()},
                                 {"profile", profile}});
}

}  // namespace tess
