#pragma once

// Settings files: sections of keys with typed values. In memory a file is a Dict
// of sections, each a Dict of its keys, so that all its readers and editors serve:
//
//   auto settings = SettingsFile::load(Files::user("settings.cfg"));
//   double volume = settings.content.dict("game").real("volume", 0.85);
//   settings.content.make_dict("game").set("volume", 0.5);
//   auto error = SettingsFile::save(Files::user("settings.cfg"), settings.content);
//
// Every kind of value comes back as it was written, vectors and colours too, and
// sections and keys keep their order.

#include "engine/core/files.hpp"
#include "engine/core/value.hpp"

namespace tess::SettingsFile {

// MISSING is told from UNREADABLE; in both cases the content is empty.
// A section that is none is left out, and the next save() sets the file aside.
Loaded<Dict> load(const std::string& path);
[[nodiscard]] FileError save(const std::string& path, const Dict& sections,
                             const Files::WriteOptions& options = {});

}  // namespace tess::SettingsFile
