/*
 * Keeps designs in numbered slot files; what is written has to pass the same decode() that reads
 * it back.
 */
#include "vehicle/compiler/storage.hpp"

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"

namespace tess::Design {

std::string slot_file(int slot) {
  return Files::user(Text::format("%s/slot_%d.json", SLOT_DIR, slot));
}

FileError save_slot(int slot, const Dict& design, Files::WriteOptions options) {
  bool readable = true;
  // The verdict outlives the write in `readable`, so refused text gives INVALID whatever error the
  // save itself returns.
  options.check = [&](ByteView written) {
    const std::optional<Value> again = Json::parse(written.chars());
    return readable = again && !decode(*again).empty();
  };
  const FileError error = Json::save(slot_file(slot), design, {.indent = 2}, options);
  return readable ? error : FileError::INVALID;
}

Dict load_slot(int slot) {
  const Loaded<Value> file = Json::load(slot_file(slot));
  return file ? decode(file.content) : Dict();
}

}  // namespace tess::Design
