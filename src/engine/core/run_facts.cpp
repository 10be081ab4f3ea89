/*
 * Holds the facts of the run in variables of this file that the functions read and replace.
 * Features and settings are made at their first use, the settings by loading a file; the arguments
 * stay empty until they are set. Nothing here locks, so changes must not run beside readers in
 * other threads.
 */
#include "engine/core/run_facts.hpp"

#include <algorithm>
#include <set>

#include "engine/core/settings_file.hpp"
#include "engine/core/text.hpp"

namespace tess::RunFacts {
namespace {

using Features = std::set<std::string, std::less<>>;

Features built_features() {
  Features features;
#ifndef NDEBUG
  features.insert("debug");
#endif
#ifdef __ANDROID__
  features.insert({"android", "mobile"});
#endif
#if defined(__aarch64__)
  features.insert("arm64");
#elif defined(__arm__)
  features.insert("arm32");
#elif defined(__x86_64__)
  features.insert("x86_64");
#elif defined(__i386__)
  features.insert("x86_32");
#endif
  return features;
}

Features& features() {
  static Features on = built_features();
  return on;
}

std::string other_version;
std::vector<std::string> user_arguments;

std::optional<Dict> built_settings;

Dict& settings() {
  // The error of the load is dropped: without a readable file the settings are an empty Dict,
  // which is kept and not loaded again until forget_settings().
  if (!built_settings) built_settings = SettingsFile::load(Files::data("assets/game.cfg")).content;
  return *built_settings;
}

std::pair<std::string_view, std::string_view> section_and_key(std::string_view name) {
  // "optimization/preload" gives "optimization" and "preload". Without a slash, both limits fall
  // back to the length: the whole name is the section and the key is empty.
  const std::size_t slash = std::min(name.find('/'), name.size());
  return {name.substr(0, slash), name.substr(std::min(slash + 1, name.size()))};
}

}  // namespace

std::string version() {
  return other_version.empty() ? TESSMARK_VERSION : other_version;
}
void set_version(std::string version) {
  other_version = std::move(version);
}

bool has(std::string_view feature) {
  return features().contains(feature);
}

void set(std::string_view feature, bool on) {
  if (on)
    features().emplace(feature);
  else if (const auto known = features().find(feature); known != features().end())
    features().erase(known);
}

Value setting(std::string_view name) {
  const auto [section, key] = section_and_key(name);
  return settings().dict(section)[key];
}

// Changes the copy in memory only; forget_settings() discards it.
void set_setting(std::string_view name, const Value& value) {
  const auto [section, key] = section_and_key(name);
  settings().make_dict(section).set(key, value);
}

void forget_settings() {
  built_settings.reset();
}

void start(int count, const char* const* arguments) {
  // Skips the program's name; a count of 0 gives an empty range.
  set_arguments({arguments + std::min(count, 1), arguments + count});
}

const std::vector<std::string>& arguments() {
  return user_arguments;
}

void set_arguments(std::vector<std::string> arguments) {
  user_arguments = std::move(arguments);
}

bool has_argument(std::string_view argument) {
  return std::find(user_arguments.begin(), user_arguments.end(), argument) != user_arguments.end();
}

// The first match wins. "--size" finds "5" in "--size=5", passes over "--sizes=5", and gets an
// empty text, not nullopt, from "--size=".
std::optional<std::string> argument_value(std::string_view argument) {
  for (const std::string& given : user_arguments)
    if (given.size() > argument.size() && given.starts_with(argument) && given[argument.size()] == '=')
      return given.substr(argument.size() + 1);
  return std::nullopt;
}

}  // namespace tess::RunFacts
