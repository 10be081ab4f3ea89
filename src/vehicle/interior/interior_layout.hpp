#pragma once

// The player's plan of the inside: regions, bulkheads and spall liners
// (`interior_layout` of a design). Items lie in their host's space.

#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/polygon.hpp"
#include "engine/core/row_table.hpp"
#include "vehicle/design/context.hpp"
#include "vehicle/design/shapes.hpp"

namespace tess::InteriorLayout {

inline constexpr std::string_view FIELD = "interior_layout", REGIONS = "regions", BOARDS = "bulkheads",
                                  LINERS = "liners";
inline constexpr auto GROUPS = std::to_array<std::string_view>({REGIONS, BOARDS, LINERS});
inline constexpr int MAX_REGIONS = 64, MAX_BOARDS = 64, MAX_LINERS = 200;

inline constexpr auto REGION_NAMES = std::to_array<std::string_view>(
    {"驾驶舱", "战斗舱", "动力舱", "传动舱", "弹药舱", "燃油舱", "电子设备舱", "自定义区域"});
inline constexpr PerRow<REGION_NAMES, std::string_view> REGION_COLORS({"589bdf", "76bc78", "df9b57", "d7bc58",
                                                                       "cf6d68", "a881cb", "59bbb2",
                                                                       "a9ad9a"});

struct BoardKind {
  std::string_view id, name;
  double thickness = 0;  // m
};
inline constexpr auto BOARD_KINDS = std::to_array<BoardKind>({{"BH01", "普通钢制隔板", 0.038},
                                                              {"BH02", "加强筋钢制隔板", 0.052},
                                                              {"BH03", "平面装甲隔板", 0.08},
                                                              {"BH04", "异形装甲隔板", 0.073},
                                                              {"BH05", "防火隔板", 0.058},
                                                              {"BH06", "圆形舱门隔板", 0.057},
                                                              {"BH07", "矩形舱门隔板", 0.057},
                                                              {"BH08", "设备通孔隔板", 0.046}});
inline constexpr auto LINER_IDS =
    std::to_array<std::string_view>({"SL01", "SL02", "SL03", "SL04", "SL05", "SL06"});
inline constexpr PerRow<LINER_IDS, std::string_view> LINER_NAMES({"基础织物式", "复合纤维式", "现代模块化",
                                                                  "柔性曲面", "拼接板式", "带固定扣织物"});

// ---- Records

Array items(const Dict& design, std::string_view group);  // the live list, or an empty one
std::string name_of(const Dict& item);
int add(Dict design, std::string_view group, Dict item);  // its new id
Dict by_id(const Dict& design, std::string_view group, int id);
Dict region(int type, int host, const Vec3& point = Vec3(0.0));
Dict board(std::string_view kind, int host, const Vec3& point = Vec3(0.0));
Dict liner(std::string_view kind, int host, std::string_view site = {}, const Vec3& point = Vec3(0.0));
Transform transform(const Dict& item);                                // host space
Transform placement(const DesignContext& context, const Dict& item);  // vehicle space
bool validate(const Dict& design);
void remove_hosts(Dict design, std::span<const int> removed);  // while the turrets are still there

// ---- Bulkheads

Polygon outline(const Dict& board);  // in shares of width and height
bool valid_outline(std::span<const Vec2> points);
struct BoardShape {
  Polygon outline;
  std::vector<Polygon> holes;
  std::vector<Vec2> triangles;  // three points each, openings left out
  double area = 0;              // m²
  Vec2 center{0.0};
  double depth = 0;  // m
};
BoardShape board_shape(const Dict& board);

// ---- Liners and the walls they cover

struct Site {
  std::string id;
  int face = 0;
  std::vector<Vec3> triangles;  // host space
  std::vector<Vec3> normals;    // one a triangle, into the compartment
  double area = 0;
  Vec3 center{0.0};
  Basis basis{1.0};  // z into the compartment
  Rect rect;         // in the basis' x and y
};
using Sites = std::map<std::string, Site, std::less<>>;
Shared<Sites> surfaces(const DesignContext& context, int host);  // remembered

struct Patch {
  Transform pose;  // host space
  std::vector<Vec3> triangles;
  std::vector<Vec2> uv;  // m, one a point
  double area = 0;
  Vec3 center{0.0};
  Box bounds;
  bool overhead = false;  // on a roof
};
std::optional<Patch> lining(const Dict& liner, const Sites& sites);

// ---- What is installed

struct Fitting {
  std::string_view group;  // BOARDS or LINERS
  Dict part;
  Transform pose;  // host space
  std::optional<BoardShape> board;
  std::optional<Patch> liner;
  Vec3 center{0.0};  // pose space
  double mass = 0;   // kg
  double area = 0;   // m²
};
std::optional<Fitting> resolve(const DesignContext& context, std::string_view group, const Dict& item);
Shared<std::vector<Fitting>> installed(const DesignContext& context);  // boards, then liners; remembered

// ---- Turret rings

// The panels of a host with the way between the hull and its turrets cut: the hull's
// roof, or a turret's floor.
ArmorPanels ring_ports(const DesignContext& context, int host, ArmorPanels panels);

}  // namespace tess::InteriorLayout
