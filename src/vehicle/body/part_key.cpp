#include "vehicle/body/part_key.hpp"

#include <array>
#include <charconv>

namespace tess {

namespace {

constexpr std::array<std::string_view, 29> NAMES{"",
                                                 "breech",
                                                 "barrel",
                                                 "feed",
                                                 "mg_mount",
                                                 "smoke_mount",
                                                 "smoke_tube",
                                                 "optic",
                                                 "rangefinder",
                                                 "sight_device",
                                                 "hatch_frame",
                                                 "hatch_leaf",
                                                 "cupola",
                                                 "cupola_bracket",
                                                 "cupola_shield",
                                                 "external_armor",
                                                 "composite",
                                                 "era",
                                                 "wheel",
                                                 "suspension",
                                                 "track",
                                                 "sprocket",
                                                 "transmission",
                                                 "tire",
                                                 "hub",
                                                 "road_spring",
                                                 "road_joint",
                                                 "interior_bulkhead",
                                                 "interior_liner"};
static_assert(NAMES.size() == size_t(PartKind::INTERIOR_LINER) + 1);

std::string_view take_word(std::string_view& text) {
  const size_t end = text.find(':');
  const std::string_view word = text.substr(0, end);
  text = end == text.npos ? std::string_view() : text.substr(end + 1);
  return word;
}

std::optional<int> number(std::string_view word) {
  int value = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  if (error != std::errc() || end != word.data() + word.size() || value < 0) return {};
  return value;
}

}  // namespace

std::string_view name_of(PartKind kind) {
  return NAMES[size_t(kind)];
}

std::string written(const PartKey& key) {
  if (key.station < 0) return {};
  if (key.kind == PartKind::MODULE) return std::to_string(key.station);
  std::string text = std::string(name_of(key.kind)) + ":" + std::to_string(key.station);
  if (key.index < 0) return text;
  if (key.kind == PartKind::CUPOLA_SHIELD) return text + ":" + char('A' + key.index);
  return text + ":" + std::to_string(key.index);
}

std::optional<PartKey> part_key(std::string_view text) {
  if (const auto module = number(text)) return module_key(*module);
  const std::string_view name = take_word(text);
  PartKey key;
  for (size_t kind = 1; kind < NAMES.size(); ++kind) {
    if (NAMES[kind] == name) key.kind = PartKind(kind);
  }
  const auto station = number(take_word(text));
  if (key.kind == PartKind::MODULE || !station) return {};
  key.station = *station;
  if (text.empty()) return key;
  const bool letter = key.kind == PartKind::CUPOLA_SHIELD;
  const auto index = !letter ? number(text)
                     : text.size() == 1 && text[0] >= 'A' && text[0] <= 'Z'
                         ? std::optional<int>(text[0] - 'A')
                         : std::nullopt;
  if (!index) return {};
  key.index = *index;
  return key;
}

}  // namespace tess
