/*
 * Looks a name up among the bundled presets first and then as a file path, decodes what it finds,
 * and prints to stderr why neither gave a design.
 */
#include "showroom/find_design.hpp"

#include <cstdio>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

std::optional<Dict> find_design(std::string_view name) {
  const std::string path(name);
  const std::string sample = Files::data("assets/presets/" + path + ".json");
  const Loaded<Value> file = Json::load(sample.empty() ? path : sample);
  // An empty Dict stands for failure, so a file that decodes to nothing counts as invalid.
  const Dict design = file ? Design::decode(file.content) : Dict();
  if (!design.empty()) return design;
  const char* problem = file ? "this is not a valid design" : describe(file.error);
  if (file.error == FileError::MISSING) problem = "there is neither a sample nor a file of that name";
  std::fprintf(stderr, "%s: %s\n", path.c_str(), problem);
  return {};
}

}  // namespace tess
