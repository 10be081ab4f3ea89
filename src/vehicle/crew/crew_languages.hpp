/*
 * Lists the crew languages in three parallel arrays, where one index means the same language, and
 * checks an id for an exact match in IDS.
 */
#pragma once

// The languages that vehicle crews speak.

#include <algorithm>
#include <string_view>

namespace tess::CrewLanguages {

inline constexpr const char* IDS[] = {"en", "ru", "de", "ja"};
inline constexpr const char* NAMES[] = {"英语车组", "俄语车组", "德语车组", "日语车组"};
inline constexpr const char* NATIVE_NAMES[] = {"English", "Русский", "Deutsch", "日本語"};

constexpr bool supported(std::string_view language) {
  return std::ranges::find(IDS, language) != std::end(IDS);
}

}  // namespace tess::CrewLanguages
