/*
 * Holds the table of battlefields and serves lookups in it. A row is found by its id, its scene
 * and picture paths are built from its folder, and a new Battlefield copies its title, minimaps
 * and weather count from its row. Pointers handed out lead into the constant table, so callers
 * must not free them.
 */
#include "maps/battle_maps.hpp"

#include <algorithm>

#include "engine/system/loader.hpp"
#include "world/battlefield.hpp"

namespace tess::BattleMaps {

const std::array<Entry, COUNT> MAPS = std::to_array<Entry>({
    {"town",
     "边境小镇",
     "Map01",
     "Border Town",
     "border_town",
     "245.6 × 248 米",
     "60,908.8 m²",
     {"西侧出生点", "东侧出生点"},
     "中央集市",
     3,
     "围绕中央集市交战，也可以借街巷和村郊掩护绕行。"},
    {"range",
     "试车场",
     "",
     "",
     "proving_ground",
     "",
     "",
     {"", ""},
     "",
     3,
     "开阔的试车区域，以道路、林带和射击设施划分交战路线。"},
    {"frontline",
     "破碎前线",
     "Map02",
     "Shattered Frontline",
     "shattered_frontline",
     "242 × 290 米",
     "70,180 m²",
     {"北侧出生点", "南侧出生点"},
     "中央无人地带",
     4,
     "持续炮火摧毁了前沿阵地。装甲车辆可以沿焦木林侧翼突进，或绕过无人地带的弹坑，从碎石高地展开争夺。"},
    {"city",
     "灰湾城区",
     "Map03",
     "Greybay District",
     "greybay_district",
     "247 × 247 米",
     "61,009 m²",
     {"北侧出生区", "南侧出生区"},
     "新城大道十字口",
     5,
     "高楼围住新城大道，中央十字口连接商业前广场。西侧商业街和东侧停车区、施工区均可沿次路穿行。"},
});

const Entry* find(std::string_view id) {
  const auto found = std::ranges::find(MAPS, id, &Entry::id);
  return found == MAPS.end() ? nullptr : &*found;
}

std::vector<const Entry*> open() {
  std::vector<const Entry*> maps;
  // A row counts only if its scene file exists, so the list can be shorter than the table or
  // empty.
  for (const Entry& map : MAPS)
    if (Loader::exists(map.scene())) maps.push_back(&map);
  return maps;
}

void introduce(Battlefield& map, std::string_view id) {
  // The id must name a row, since the result of the lookup is dereferenced without a test for
  // null.
  const Entry& entry = *find(id);
  map.map_title = entry.name;
  map.minimap_picture = entry.minimap();
  map.open_minimap = entry.open_minimap();
  map.weather_count = entry.weather_count;
}

std::string Entry::scene() const {
  // The row "town" gives maps/border_town/map.scene.
  return std::string("maps/") + folder + "/map.scene";
}

std::string Entry::preview() const {
  return std::string("assets/maps/") + folder + "/preview.jpg";
}

std::string Entry::minimap() const {
  return std::string("assets/maps/") + folder + "/minimap.png";
}

std::string Entry::open_minimap() const {
  return std::string("assets/maps/") + folder + "/minimap_ffa.png";
}

}  // namespace tess::BattleMaps
