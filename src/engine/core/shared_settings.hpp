#pragma once

// A settings file of the player's that several games may have open at once. Each writes only
// what it has changed itself since it last read or wrote the file; what the others have changed
// meanwhile stays. In records and lists that holds for every element.
//
//   SharedSettings file("settings.cfg");
//   Dict sections = file.load().content;
//   sections.make_dict("game").set("volume", 0.5);
//   auto error = file.save(sections);

#include "engine/core/settings_file.hpp"

namespace tess {

class SharedSettings {
 public:
  // What the game keeps of the file when it reads and writes it: older forms, ranges, lengths.
  using Form = Dict (*)(const Dict& sections);

  explicit SharedSettings(
      const char* name, Form form = [](const Dict& sections) { return sections; })
      : name_(name), form_(form) {}

  Loaded<Dict> load();  // as SettingsFile::load()
  [[nodiscard]] FileError save(const Dict& sections);

 private:
  const char* name_;  // in the player's folder
  Form form_;
  Dict known_;  // as this game has it
};

}  // namespace tess
