// The records of the interior plan.

#include "vehicle/interior/interior_layout.hpp"

#include <algorithm>
#include <set>

#include "engine/core/text.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::InteriorLayout {

namespace {

// Corners are shares of width and height around the middle, so 0.5 is the edge of the nominal
// size; board_shape turns them into metres.
constexpr Vec2 RECT[]{{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};
constexpr Vec2 BEVELED[]{{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.29}, {0.34, 0.5}, {-0.29, 0.5}, {-0.5, 0.24}};

// An unknown kind falls back to the first row, so callers get a name and a thickness whatever the
// record says. valid_board does not use this and refuses such a kind.
const BoardKind& board_kind(std::string_view id) {
  const auto known = std::ranges::find(BOARD_KINDS, id, &BoardKind::id);
  return known == BOARD_KINDS.end() ? BOARD_KINDS[0] : *known;
}

int item_host(const Dict& item) {
  return int(item.whole("host"));
}

Dict placed(int host, const Vec3& point, const Vec3& size) {
  return {
      {"host", double(host)}, {"p", numbers(point)}, {"angles", numbers(Vec3(0.0))}, {"size", numbers(size)}};
}

}  // namespace

// ---- Records

Array items(const Dict& design, std::string_view group) {
  return design.dict(FIELD).array(group);
}

// Liner ids are tried first and the rest is named as a board, so a kind in neither table carries
// the name of BH01.
std::string name_of(const Dict& item) {
  const std::string kind = item.text("kind");
  const auto liner = std::ranges::find(LINER_IDS, kind);
  if (liner == LINER_IDS.end()) return std::string(board_kind(kind).name);
  return std::string(LINER_NAMES[liner - LINER_IDS.begin()]) + "衬层";
}

// Dict and Array act as handles here: what is set on these copies lands in the caller's design,
// which is why only the id is returned.
int add(Dict design, std::string_view group, Dict item) {
  if (!design.has(FIELD))
    design.set(FIELD, Dict{{"next_id", 1.0}, {REGIONS, Array()}, {BOARDS, Array()}, {LINERS, Array()}});
  Dict plan = design.dict(FIELD);
  // The counter only climbs, so the id of a deleted item is not handed out again. With next_id 7
  // the item becomes 7 and 8 is stored, which keeps the id below next_id as valid_item demands.
  const std::int64_t id = plan.whole("next_id", 1);
  item.set("id", double(id));
  plan.set("next_id", double(id + 1));
  plan.make_array(group).push(item);
  return int(id);
}

Dict by_id(const Dict& design, std::string_view group, int id) {
  return WeaponLayout::find(items(design, group), id);
}

// The type indexes the name and colour tables unchecked, so it must lie between 0 and 7.
Dict region(int type, int host, const Vec3& point) {
  Dict record{{"name", REGION_NAMES[type]},   {"purpose", ""},   {"type", double(type)},
              {"color", REGION_COLORS[type]}, {"visible", true}, {"shape", "box"}};
  record.merge(placed(host, point, {1.2, 0.8, 1.1}));
  return record;
}

Dict board(std::string_view kind, int host, const Vec3& point) {
  Dict record{{"kind", kind}};
  record.merge(placed(host, point, {1.35, 0.9, board_kind(kind).thickness}));
  Array outline;
  for (const Vec2& corner : kind == "BH04" ? std::span<const Vec2>(BEVELED) : RECT)
    outline.push(numbers(corner));
  record.set("outline", outline);
  return record;
}

// The uv holds the middle and then the extent, in shares of the wall's rectangle; 0.5, 0.5, 1, 1
// covers the whole wall. With an empty site the sheet hangs free, and its place and size count
// instead.
Dict liner(std::string_view kind, int host, std::string_view site, const Vec3& point) {
  Dict record{{"kind", kind}, {"surface", site}};
  record.merge(placed(host, point, {1.0, 0.65, 0.018}));
  record.merge({{"uv", Array{0.5, 0.5, 1.0, 1.0}}, {"twist", 0.0}});
  return record;
}

// ---- Places

Transform transform(const Dict& item) {
  const Vec3 turned = item.vec3("angles");
  return pose_at(item.vec3("p"), {turned.x, turned.y, turned.z});
}

// The item's own pose applies first and the host's after it, which leads from item space through
// host space to vehicle space.
Transform placement(const DesignContext& context, const Dict& item) {
  return WeaponLayout::host_pose(context, item_host(item)) * transform(item);
}

void remove_hosts(Dict design, std::span<const int> removed) {
  for (const std::string_view group : GROUPS) {
    Array all = items(design, group);
    // Runs backwards, so that removing an entry does not shift those still to be visited.
    for (std::size_t i = all.size(); i-- > 0;) {
      Dict item = all.dict(i);
      if (std::ranges::find(removed, item_host(item)) == removed.end()) continue;
      if (!item.text("surface").empty()) {  // its wall goes too
        all.remove(i);
        continue;
      }
      // Must be worked out before the host is set to 0, because placement reads the host from the
      // item. The hull's space then serves as vehicle space, so the item stays where it was.
      const Transform stands = placement(design, item);
      const Angles turned = angles_of(stands.basis);
      item.set("host", 0.0);
      item.set("p", numbers(stands.origin));
      // The order of the three angles has to match the way transform reads them back.
      item.set("angles", numbers(Vec3(turned.tilt, turned.yaw, turned.roll)));
    }
  }
}

// ---- Checking stored plans

namespace {

bool short_text(const Value& value, std::size_t most) {
  return value.is_text() && Text::length(value.as<std::string>()) <= most;
}

// Regions need 0.04 m in z as well, on top of what valid_item asks of x and y; boards and liners
// may be as thin as 0.006 m.
bool valid_region(const Dict& region) {
  constexpr Rule RULES[]{{"type", Rule::WHOLE, 0, REGION_NAMES.size() - 1}, {"visible", Rule::FLAG}};
  return fits(region, RULES) && region.vec3("size").z >= 0.04 && short_text(region["name"], 36) &&
         short_text(region["purpose"], 96) && is_rgb(region["color"]) && region.is("shape", "box");
}

bool thin(const Dict& item) {
  return item.vec3("size").z <= 0.3;
}

// Count and range come before valid_outline, which compares pairs of edges; the limit of 32
// corners keeps that short. Corners may pass the nominal edge: at 0.75 on a board 1.35 m wide, one
// lies 1.01 m from the middle.
bool valid_board(const Dict& board) {
  const Array points = board.array("outline");
  return thin(board) &&
         std::ranges::any_of(BOARD_KINDS, [&](auto& kind) { return board.is("kind", kind.id); }) &&
         points.size() >= 3 && points.size() <= 32 &&
         std::ranges::all_of(points,
                             [](const Value& point) { return numbers_within(point, 2, -0.75, 0.75); }) &&
         valid_outline(outline(board));
}

// The four numbers of uv are checked before two of them are read as the extent, which may not
// shrink below 0.03 of the wall. Whether the named surface exists is not asked here; lining
// returns nothing for one it can't find.
bool valid_liner(const Dict& liner) {
  const Array uv = liner.array("uv");
  return thin(liner) && std::ranges::any_of(LINER_IDS, [&](auto id) { return liner.is("kind", id); }) &&
         short_text(liner["surface"], 47) && numbers_within(uv, 4, -0.5, 1.5) && uv.real(2) >= 0.03 &&
         uv.real(3) >= 0.03 && real_within(liner["twist"], -180.01, 180.01);
}

// What all three kinds have in common.
bool valid_item(const Dict& design, const Dict& item, double next_id) {
  // With next_id 8 the ids 1 to 7 pass, so the next add can't repeat one. A next_id of 1 admits no
  // item at all.
  const Rule rules[]{{"id", Rule::WHOLE, 1, next_id - 1},
                     {"host", Rule::WHOLE, 0, 999999},
                     {"p", Rule::VEC3, -16, 16},
                     {"angles", Rule::VEC3, -180.01, 180.01},
                     {"size", Rule::VEC3, 0.006, 12}};
  if (!fits(item, rules)) return false;
  const Vec3 size = item.vec3("size");
  const int host = item_host(item);
  return size.x >= 0.04 && size.y >= 0.04 && (!item.has("finish") || is_rgb(item["finish"])) &&
         (host == 0 || !WeaponLayout::turret(design, host).empty());
}

}  // namespace

bool validate(const Dict& design) {
  struct Group {
    std::string_view name;
    std::size_t most;
    bool (*valid)(const Dict&);
  };
  constexpr Group LISTS[]{{REGIONS, MAX_REGIONS, valid_region},
                          {BOARDS, MAX_BOARDS, valid_board},
                          {LINERS, MAX_LINERS, valid_liner}};
  const Value* field = design.find(FIELD);
  // A design without a plan is valid, as add creates the field with the first item.
  if (!field) return true;
  const Dict plan = field->dict();
  if (!field->is_dict() || !whole_within(plan["next_id"], 1, 900000)) return false;
  std::set<std::int64_t> ids;
  for (const Group& group : LISTS) {
    if (!plan[group.name].is_array() || plan.array(group.name).size() > group.most) return false;
    for (const Value& entry : plan.array(group.name)) {
      const Dict item = entry.dict();
      if (!entry.is_dict() || !valid_item(design, item, plan.real("next_id")) || !group.valid(item))
        return false;
      // The set spans the three lists, so a board and a liner may not share an id either.
      if (!ids.insert(item.whole("id")).second) return false;
    }
  }
  return true;
}

}  // namespace tess::InteriorLayout
