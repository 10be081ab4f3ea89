/*
 * Converts part keys to text and back. Reading splits the text at colons from the front, and
 * anything that is not wholly a valid key gives no key at all, so text from elsewhere cannot name
 * half a part.
 */
#include "vehicle/body/part_key.hpp"

#include <charconv>

namespace tess {

namespace {

std::string_view take_word(std::string_view& text) {
  const std::size_t end = text.find(':');
  // Without a colon `end` is npos: the word is then the whole text, and nothing remains.
  const std::string_view word = text.substr(0, end);
  text = end == text.npos ? std::string_view() : text.substr(end + 1);
  return word;
}

std::optional<int> number(std::string_view word) {
  int value = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  // The number must fill the word: "3x", "-1" and an empty word all fail.
  if (error != std::errc() || end != word.data() + word.size() || value < 0) return {};
  return value;
}

}  // namespace

std::string written(const PartKey& key) {
  if (key.station < 0) return {};
  if (key.kind == PartKind::MODULE) return std::to_string(key.station);
  std::string text = std::string(part_spec(key.kind).key) + ":" + std::to_string(key.station);
  if (key.index < 0) return text;
  // Shields are lettered: index 2 is written as C, and part_key() takes 'A' off again.
  if (key.kind == PartKind::CUPOLA_SHIELD) return text + ":" + char('A' + key.index);
  return text + ":" + std::to_string(key.index);
}

std::optional<PartKey> part_key(std::string_view text) {
  if (const std::optional<int> module = number(text)) return module_key(*module);
  // Each take_word() shortens `text`, so kind must be read before station: "feed:4:0" leaves
  // "4:0", then "0" for the index.
  const std::optional<PartKind> kind = part_kind(take_word(text));
  const std::optional<int> station = number(take_word(text));
  if (!kind || !station) return {};
  PartKey key{*kind, *station};
  if (text.empty()) return key;
  const bool letter = key.kind == PartKind::CUPOLA_SHIELD;
  const std::optional<int> index = !letter ? number(text)
                                   : text.size() == 1 && text[0] >= 'A' && text[0] <= 'Z'
                                       ? std::optional<int>(text[0] - 'A')
                                       : std::nullopt;
  if (!index) return {};
  key.index = *index;
  return key;
}

}  // namespace tess
