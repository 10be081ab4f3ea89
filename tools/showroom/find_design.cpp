#include "showroom/find_design.hpp"

#include <cstdio>

#include "engine/core/files.hpp"
#include "engine/core/json.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {

std::optional<Dict> find_design(const std::string& name) {
  const std::string sample = Files::data("assets/presets/" + name + ".json");
  const Loaded<Value> file = Json::load(sample.empty() ? name : sample);
  const Dict design = file ? Design::decode(file.content) : Dict();
  if (!design.empty()) return design;
  const char* problem = file ? "this is not a valid design" : describe(file.error);
  if (file.error == FileError::MISSING) problem = "there is neither a sample nor a file of that name";
  std::fprintf(stderr, "%s: %s\n", name.c_str(), problem);
  return {};
}

}  // namespace tess
