#pragma once

// What this run of the program is: title, version, kind of build and device, the
// settings built into the game, and what stood on the command line.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/value.hpp"

namespace tess {

namespace RunFacts {

inline constexpr const char* TITLE = "Tessmark";
std::string version();                  // "0.1.0"
void set_version(std::string version);  // for tests; empty: the real one

// Features: "android", "mobile", "tessmark_store", "debug", "headless" and the
// processor: "arm64", "arm32", "x86_64" or "x86_32".
bool has(std::string_view feature);
void set(std::string_view feature, bool on);

// Settings built into the game, from assets/game.cfg: "optimization/preload".
Value setting(std::string_view name);
void set_setting(std::string_view name, const Value& value);
void forget_settings();  // reads them anew when next asked

void start(int count, const char* const* arguments);  // as main() got them
const std::vector<std::string>& arguments();          // without the program's name
void set_arguments(std::vector<std::string> arguments);
bool has_argument(std::string_view argument);                          // "--battle-ai"
std::optional<std::string> argument_value(std::string_view argument);  // "--size" -> what follows "--size="

}  // namespace RunFacts

// Switches a feature for as long as it lives.
class FeatureSwitch {
 public:
  FeatureSwitch(std::string feature, bool on)
      : feature_(std::move(feature)), before_(RunFacts::has(feature_)) {
    RunFacts::set(feature_, on);
  }
  ~FeatureSwitch() { RunFacts::set(feature_, before_); }
  FeatureSwitch(const FeatureSwitch&) = delete;
  FeatureSwitch& operator=(const FeatureSwitch&) = delete;

 private:
  std::string feature_;
  bool before_;
};

}  // namespace tess
