// The stored mesh of a free structure: packing, reading, writing and checking it.

#include <algorithm>

#include "kernels/armor.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"

namespace tess::Free {

namespace {

constexpr int FIRST_ID = 1000, MAX_ID = 2000000, ZONES = Armor::COUNT;
constexpr std::size_t MIN_COUNT = 4, MAX_COUNT = 16000;              // of vertices and of faces
constexpr std::size_t MAX_FACE_CORNERS = 256, MAX_CORNERS = 200000;  // of one face, of all together
constexpr double REACH = 60;                                         // m

// Indices are taken unchecked, so they must lie within `vertices`; storable() tests that before it
// asks for a polygon.
std::vector<Vec3> corners(const std::vector<Vec3>& vertices, const std::vector<int>& indices) {
  std::vector<Vec3> points;
  points.reserve(indices.size());
  for (const int index : indices) points.push_back(vertices[index]);
  return points;
}

}  // namespace

// ---- Packing

std::vector<Vec3> Mesh::polygon(const Loop& face) const {
  return corners(vertices, face.indices);
}

namespace {

// Gives the same vertex to corners that lie within a step on each axis.
class Welder {
 public:
  // `known_` stores positions in the caller's list, so nothing may remove or reorder vertices
  // while the welder is in use.
  Welder(double step, std::vector<Vec3>& vertices) : step_(step), vertices_(vertices) {}

  // Repeated neighbours collapse, also across the end of the loop: vertices 5, 5, 6, 7, 5 become
  // 5, 6, 7. With fewer than three left the result is empty, and pack() skips the shape.
  std::vector<int> weld(std::span<const Vec3> points) {
    std::vector<int> indices;
    for (const Vec3& point : points) {
      const int vertex = vertex_at(point);
      if (indices.empty() || indices.back() != vertex) indices.push_back(vertex);
    }
    while (indices.size() > 1 && indices.back() == indices.front()) indices.pop_back();
    return indices.size() < 3 ? std::vector<int>() : indices;
  }

 private:
  using Place = std::array<std::int64_t, 3>;

  int vertex_at(const Vec3& point) {
    const Place cell{std::llround(point.x / step_), std::llround(point.y / step_),
                     std::llround(point.z / step_)};
    // The cell is entered ahead of time with the index a new vertex would get. Until push_back
    // that index is past the end of `vertices_`, so the search below must skip its own entry; a
    // match replaces the index by the neighbour's vertex.
    const auto [own, is_new] = known_.try_emplace(cell, int(vertices_.size()));
    if (!is_new) return own->second;
    // With a step of 0.00005, x 0.0000249 falls in cell 0 and 0.0000251 in cell 1, though they are
    // 0.0000002 apart. `i` counts the offsets in base three: 0 is (-1, -1, -1), 13 the cell itself
    // and 26 is (1, 1, 1).
    for (int i = 0; i < 27; ++i) {  // it may have been met on the other side of a grid line
      const Place beside{cell[0] + i % 3 - 1, cell[1] + i / 3 % 3 - 1, cell[2] + i / 9 - 1};
      const auto known = known_.find(beside);
      if (known == known_.end() || known == own) continue;
      const Vec3 away = glm::abs(vertices_[known->second] - point);
      if (std::max({away.x, away.y, away.z}) <= step_) return own->second = known->second;
    }
    vertices_.push_back(point);
    return own->second;
  }

  double step_;
  std::vector<Vec3>& vertices_;
  std::map<Place, int> known_;
};

// Parts a loop where it comes back to a vertex. What encloses nothing is left out.
std::vector<std::vector<int>> simple_loops(const std::vector<int>& loop) {
  std::vector<std::vector<int>> simple;
  // `open` is the path so far, without repeats. In 1, 2, 3, 4, 2, 5 the second 2 cuts off the loop
  // 2, 3, 4, and the rest ends as 1, 2, 5. In 1, 2, 3, 2, 4 the spur 2, 3 has too few corners and
  // is dropped, which leaves 1, 2, 4.
  std::vector<int> open;
  const auto close = [&](std::vector<int>::iterator from) {
    if (open.end() - from >= 3) simple.emplace_back(from, open.end());
    open.erase(from, open.end());
  };
  for (const int vertex : loop) {
    const auto before = std::ranges::find(open, vertex);
    if (before != open.end()) close(before);
    open.push_back(vertex);
  }
  close(open.begin());
  return simple;
}

}  // namespace

// Welding comes first, so that stitching works on common vertices, and parting loops comes last.
// `kept` and `loops` run in parallel, so the stitched loops have to come back in the same number
// and order. The pieces of a parted loop copy one Face and with it the id, so they still count as
// one plate.
Mesh pack(std::span<const Shape> shapes, int next, double weld) {
  Mesh mesh{.next = next};
  Welder welder(weld, mesh.vertices);
  std::vector<const Shape*> kept;
  std::vector<std::vector<int>> loops;
  for (const Shape& shape : shapes) {
    std::vector<int> loop = welder.weld(shape.points);
    if (loop.empty()) continue;
    kept.push_back(&shape);
    loops.push_back(std::move(loop));
  }
  loops = Kernels::stitch_armor_edges(mesh.vertices, loops);
  for (std::size_t i = 0; i < loops.size(); ++i)
    for (std::vector<int>& loop : simple_loops(loops[i])) mesh.faces.push_back({*kept[i], std::move(loop)});
  return mesh;
}

// The id counter is not part of the shapes, so whoever packs them again has to pass `next` on.
Shapes unpack(const Mesh& mesh) {
  Shapes shapes;
  shapes.reserve(mesh.faces.size());
  for (const Mesh::Loop& face : mesh.faces) shapes.push_back({face, mesh.polygon(face)});
  return shapes;
}

// With the lower vertex first, both directions of an edge land under one key: the loop 7, 3, 9
// enters 3-7, 3-9 and 7-9. Where two pieces of one plate meet, its id is listed twice.
std::map<std::pair<int, int>, std::vector<int>> edges(const Mesh& mesh) {
  std::map<std::pair<int, int>, std::vector<int>> users;
  for (const Mesh::Loop& face : mesh.faces) {
    for (std::size_t i = 0; i < face.indices.size(); ++i) {
      const auto [low, high] = std::minmax(face.indices[i], face.indices[(i + 1) % face.indices.size()]);
      users[{low, high}].push_back(face.id);
    }
  }
  return users;
}

// ---- Records

namespace {

std::vector<int> whole_numbers(const Array& list) {
  std::vector<int> numbers;
  numbers.reserve(list.size());
  for (const Value& number : list) numbers.push_back(int(number.whole()));
  return numbers;
}

Array reals(std::span<const int> numbers) {
  Array list;
  for (const int number : numbers) list.push(double(number));
  return list;
}

// Defaults are left out, and read_mesh() puts them back: false for the flags, -1 for `group` and
// `legacy`. A new optional field needs its default in both places.
Dict face_record(const Mesh::Loop& face) {
  Dict record{{"id", double(face.id)}, {"zone", double(face.zone)}, {"indices", reals(face.indices)}};
  if (face.steel) {
    const auto& [mm, material, joint] = *face.steel;
    record.set("armor", Array{mm, double(material), double(joint)});
  }
  if (face.open) record.set("open", true);
  if (face.cast) record.set("cast", true);
  if (face.group >= 0) record.set("group", double(face.group));
  if (!face.lineage.empty()) record.set("lineage", reals(face.lineage));
  if (face.legacy >= 0) record.set("legacy", double(face.legacy));
  return record;
}

}  // namespace

Steel read_steel(const Array& armor) {
  return {armor.real(0), int(armor.whole(1)), int(armor.whole(2))};
}

// Converts without testing ranges or indices; for a stored design valid_mesh() checks the kinds
// before this call and storable() the result after it.
Mesh read_mesh(const Dict& record) {
  // A counter with a fraction must not hand out an id that is taken.
  Mesh mesh{.next = int(std::ceil(record.real("next", FIRST_EDITED_ID)))};
  for (const Value& vertex : record.array("vertices")) mesh.vertices.push_back(vertex.vec3());
  for (const Dict& face : records(record, "faces")) {
    Mesh::Loop& loop = mesh.faces.emplace_back();
    loop.id = int(face.whole("id"));
    loop.zone = int(face.whole("zone"));
    if (const Value& steel = face["armor"]; steel.is_array()) loop.steel = read_steel(steel.array());
    loop.open = face.flag("open");
    loop.cast = face.flag("cast");
    loop.group = int(face.whole("group", -1));
    loop.lineage = whole_numbers(face.array("lineage"));
    loop.legacy = int(face.whole("legacy", -1));
    loop.indices = whole_numbers(face.array("indices"));
  }
  return mesh;
}

Dict record(const Mesh& mesh) {
  Array vertices, faces;
  for (const Vec3& vertex : mesh.vertices) vertices.push(numbers(vertex));
  for (const Mesh::Loop& face : mesh.faces) faces.push(face_record(face));
  return {{"vertices", vertices}, {"faces", faces}, {"next", double(mesh.next)}};
}

// ---- Checks

bool storable(const Mesh& mesh) {
  const auto count_fits = [](std::size_t count) { return count >= MIN_COUNT && count <= MAX_COUNT; };
  if (!count_fits(mesh.vertices.size()) || !count_fits(mesh.faces.size()) || mesh.next > MAX_ID) return false;

  const auto within_reach = [](const Vec3& vertex) {
    return std::max({std::abs(vertex.x), std::abs(vertex.y), std::abs(vertex.z)}) <= REACH;
  };
  if (!std::ranges::all_of(mesh.vertices, within_reach)) return false;

  const auto is_vertex = [&](int index) { return index >= 0 && index < int(mesh.vertices.size()); };
  const auto is_ancestor = [&](int id) { return std::abs(id) <= mesh.next; };
  std::size_t corners = 0;
  for (const Mesh::Loop& face : mesh.faces) {
    corners += face.indices.size();
    if (face.indices.size() < 3 || face.indices.size() > MAX_FACE_CORNERS || corners > MAX_CORNERS)
      return false;
    // Ids stay strictly below `next`, so the counter itself is free to hand out. Lineage is
    // looser: it may reach `next` and may hold negative ids.
    if (face.id < FIRST_ID || face.id >= mesh.next || face.zone < 0 || face.zone >= ZONES) return false;
    if (!std::ranges::all_of(face.indices, is_vertex)) return false;
    if (face.lineage.size() > MAX_LINEAGE || !std::ranges::all_of(face.lineage, is_ancestor)) return false;
    if (triangles(mesh.polygon(face)).empty()) return false;
  }
  return true;
}

namespace {

// Whether a value is of the kind that read_mesh() takes it for.

bool is_id(const Value& value) {
  // The bound lets read_mesh() cast to int without loss. Negative numbers pass here; storable()
  // rejects them for faces and zones.
  return value.is_whole() && std::abs(value.whole()) <= MAX_ID;
}

bool are_ids(const Value& list) {
  return list.is_array() && std::ranges::all_of(list.array(), is_id);
}

bool is_steel(const Value& value) {
  if (!value.is_array() || value.array().size() != 3) return false;
  const Array steel = value.array();
  // The fallback -1 is no index of a material or joint, so comparing with 0 rejects it.
  return steel[0].real(-1) >= Armor::MIN_MM && steel[0].real() <= Armor::MAX_MM &&
         steel[1].whole(-1, 0, Armor::MATERIALS.size() - 1) >= 0 &&
         steel[2].whole(-1, 0, Armor::JOINTS.size() - 1) >= 0;
}

bool is_vertex(const Value& value) {
  return value.is_array() && value.array().size() == 3 &&
         std::ranges::all_of(value.array(), &Value::is_number);
}

bool is_face(const Value& value) {
  if (!value.is_dict()) return false;
  const Dict face = value.dict();
  // An absent key passes, but one that is present must be of the right kind. `id`, `zone` and
  // `indices` have no such leave and are tested directly.
  const auto fits = [&](const char* key, auto check) { return !face.has(key) || check(face[key]); };
  const auto is_flag = [](const Value& flag) { return flag.kind() == Kind::BOOL; };
  return is_id(face["id"]) && is_id(face["zone"]) && are_ids(face["indices"]) && fits("armor", is_steel) &&
         fits("open", is_flag) && fits("cast", is_flag) && fits("lineage", are_ids) && fits("group", is_id) &&
         fits("legacy", is_id);
}

bool valid_mesh(const Value& value) {
  if (!value.is_dict()) return false;
  const Dict mesh = value.dict();
  const Value &vertices = mesh["vertices"], &faces = mesh["faces"], &next = mesh["next"];
  // Sizes are bounded before the entries are walked, and kinds are settled before read_mesh()
  // converts them. The limit on `next` likewise comes before its cast to int.
  if (!vertices.is_array() || vertices.array().size() > MAX_COUNT) return false;
  if (!faces.is_array() || faces.array().size() > MAX_COUNT) return false;
  return next.is_number() && std::abs(next.real()) <= MAX_ID &&
         std::ranges::all_of(vertices.array(), is_vertex) && std::ranges::all_of(faces.array(), is_face) &&
         storable(read_mesh(mesh));
}

bool valid_sections(const Value& value) {
  constexpr double SECTION_REACH = 40;  // m
  if (!value.is_array() || value.array().size() > MAX_SECTIONS) return false;
  std::vector<std::int64_t> ids;
  for (const Value& entry : value.array()) {
    if (!entry.is_dict()) return false;
    const Dict section = entry.dict();
    // The fallback 0 lies outside the permitted 1 to 2999 and so marks a bad id. Ids must differ
    // because face ids are computed from them: two sections with one id would merge their walls
    // into the same plates.
    const std::int64_t id = section["id"].whole(0, 1, MAX_SECTION_ID);
    if (id == 0 || std::ranges::find(ids, id) != ids.end()) return false;
    if (section["join"].whole(-1, 0, JOINS.size() - 1) < 0) return false;
    ids.push_back(id);
    const auto in_reach = [&](std::string_view field) {
      return section[field].is_number() && std::abs(section.real(field)) <= SECTION_REACH;
    };
    if (!std::ranges::all_of(SECTION_FIELDS, in_reach)) return false;
  }
  // An empty list passes, as a mesh can stand without sections; a single section fails in
  // fit_sections().
  return ids.empty() || fit_sections(value.array()).empty();
}

}  // namespace

bool validate(const Value& engineering) {
  if (!engineering.is_dict()) return false;
  const Dict free = engineering.dict();
  if (free.has("sections") && !valid_sections(free["sections"])) return false;
  if (free.has("properties")) {
    if (!free["properties"].is_dict()) return false;
    for (const auto& [face, steel] : free.dict("properties"))
      if (!is_steel(steel)) return false;
  }
  // Two sections are required just where no mesh is stored, but sections beside a mesh have still
  // been checked above.
  return free.has("mesh") ? valid_mesh(free["mesh"]) : free.array("sections").size() >= 2;
}

}  // namespace tess::Free
