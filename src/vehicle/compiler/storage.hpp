#pragma once

// Reading designs from outside and keeping them in the archive's slot files.

#include <string>
#include <string_view>

#include "engine/core/files.hpp"
#include "engine/core/value.hpp"
#include "vehicle/design/context.hpp"

namespace tess::Design {

// The one gate for every design from a file, a code, a picture or a peer: brings
// any older schema up to date, checks every field and mends references. The very
// record given comes back, or an empty one when it is refused.
Dict decode(const Value& data);

// The checks of decode(). Each may put machine guns and free tiles in order.
bool valid_tree(Dict design);    // shape and part lists
bool draft_limits(Dict design);  // ranges, ids and references

// Whether a part of one of the lists could be stored like that: the garage asks before it moves one.
bool storable_part(const DesignContext& design, std::string_view list, const Dict& part);

// ---- Slots of the archive, numbered from 1

inline constexpr std::string_view SLOT_DIR = "designs";  // in the user's data folder
std::string slot_file(int slot);                         // its absolute path
// Replaces the old file only with one that load_slot() can read; INVALID when it could not.
[[nodiscard]] FileError save_slot(int slot, const Dict& design, Files::WriteOptions options = {});
Dict load_slot(int slot);  // decoded; empty when missing or refused

}  // namespace tess::Design
