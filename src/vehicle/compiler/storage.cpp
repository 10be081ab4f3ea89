#include "vehicle/compiler/storage.hpp"

#include <algorithm>
#include <functional>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"

namespace tess::Design {

std::string slot_file(int slot) {
  return Files::user(Text::format("%s/slot_%d.json", SLOT_DIR, slot));
}

std::string slot_picture(int slot) {
  return Files::user(Text::format("%s/slot_%d-ui2.png", SLOT_DIR, slot));
}

std::vector<int> slot_ids() {
  constexpr std::string_view BEFORE = "slot_", AFTER = ".json";
  std::vector<int> ids;
  for (const std::string& name : Files::list(Files::user(SLOT_DIR))) {
    std::string_view number = name;
    if (!number.starts_with(BEFORE) || !number.ends_with(AFTER)) continue;
    number.remove_prefix(BEFORE.size());
    number.remove_suffix(std::min(AFTER.size(), number.size()));
    const int id = static_cast<int>(Text::to_whole(number).value_or(0));
    if (id > 0 && slot_file(id).ends_with(name)) ids.push_back(id);
  }
  std::ranges::sort(ids, std::greater());
  return ids;
}

FileError save_slot(int slot, const Dict& design) {
  return Json::save(slot_file(slot), design, {.indent = 2});
}

Dict load_slot(int slot) {
  const auto file = Json::load(slot_file(slot));
  return file ? decode(file.content) : Dict();
}

}  // namespace tess::Design
