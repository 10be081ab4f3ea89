#pragma once

#include <string>
#include <string_view>

#include "engine/core/files.hpp"

namespace tess::UI {

// What the player reads when something could not be written: `text`, and the reason if he can remove it.
inline std::string unwritten(FileError error, std::string_view text) {
  std::string told(text);
  if (error != FileError::NO_ROOM) return told;
  if (!told.ends_with("。")) told += "。";
  return told + "磁盘空间不足。";
}

}  // namespace tess::UI
