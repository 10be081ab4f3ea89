#pragma once

// The battlefields, as menus, rooms and they themselves know them.

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace tess {
class Battlefield;
}

namespace tess::BattleMaps {

inline constexpr const char* MODES[] = {"3v3 团队战", "4 人自由混战"};

struct Entry {
  const char* id;  // in rooms, files and messages
  const char* name;
  const char *number, *english;  // "Map01", "Border Town"; empty for the proving ground
  const char* folder;
  const char *span, *area;           // of the playing field, as shown
  std::array<const char*, 2> sides;  // where the teams start
  const char* field;                 // the objective in the middle
  int weather_count;                 // kinds of weather, from the first on
  const char* description;

  static constexpr int points = 1;  // that can be captured

  std::string scene() const;
  std::string preview() const;  // a picture; may be missing, then the minimap serves
  std::string minimap() const;
  std::string open_minimap() const;  // where nothing is to be captured
};

inline constexpr int COUNT = 4;
extern const std::array<Entry, COUNT> MAPS;

const Entry* find(std::string_view id);  // null when there is none
std::vector<const Entry*> open();        // those that one can drive on, in the order of the table
void introduce(Battlefield& map, std::string_view id);  // tells a new map what its row says

}  // namespace tess::BattleMaps
