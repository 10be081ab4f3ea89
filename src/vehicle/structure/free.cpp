/*
 * Builds the polygon mesh of a free structure from its cross-sections or from the panels of a
 * parametric structure, and swaps such structures left for right. Loft walks the sections from
 * front to rear and collects loose shapes, which join() turns into a mesh with shared vertices; a
 * stored mesh takes precedence over the sections. Face ids are computed from section ids, and
 * armour and open panels are stored under them, so mirroring has to swap the ids of left and right
 * walls too.
 */
#include "vehicle/structure/free.hpp"

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess::Free {

namespace {

enum Join { STRAIGHT, GRADUAL, STEP };

// Numbers the faces of sections: thirty-two for each, counted from its own id.
constexpr int FIRST_ID = 1000, IDS_A_SECTION = 32;
enum Offset { BANDS = 0, SECOND_LINK = 8, REARWARD = 12, FORWARD_FACING = 13, FRONT_CAP = 30, REAR_CAP = 31 };

// The highest section id, 2999, gives at most 1000 + 32 * 2999 + 31 = 96999. That stays below
// FIRST_EDITED_ID, where the counter for edited faces starts.
int face_id(const Dict& section, int offset) {
  return FIRST_ID + IDS_A_SECTION * int(section.whole("id")) + offset;
}

}  // namespace

// ---- Sections

Dict section(int id, double z, double bottom, double top, double lower, double upper) {
  return {{"id", double(id)}, {"z", z},         {"bottom", bottom},        {"top", top},
          {"lower", lower},   {"upper", upper}, {"center", 0.0},           {"lean", 0.0},
          {"left", 0.0},      {"right", 0.0},   {"join", double(STRAIGHT)}};
}

// Widths are halved about a middle line, `lean` shifts the roof against the floor, and `left` and
// `right` widen the roof on one side. With lower 2, upper 1.6, center 0.1, lean 0.2, left 0 and
// right 0.1 the floor spans x -0.9 to 1.1 and the roof -0.5 to 1.2.
std::array<Vec3, 4> section_outline(const Dict& section, double z) {
  const double bottom = section.real("bottom"), top = section.real("top");
  const double lower = section.real("lower") / 2, upper = section.real("upper") / 2;
  const double floor = section.real("center"), roof = floor + section.real("lean");
  return {{{floor - lower, bottom, z},
           {floor + lower, bottom, z},
           {roof + upper + section.real("right"), top, z},
           {roof - upper - section.real("left"), top, z}}};
}

std::string fit_sections(const Array& sections) {
  constexpr double ROUNDING = 1e-9, MIN_HEIGHT = 0.12 - ROUNDING, MIN_WIDTH = 0.16 - ROUNDING;  // m
  if (sections.size() < 2) return "结构至少需要两个截面。";
  double front = -INF;
  for (const Dict& section : records(sections)) {
    const double z = section.real("z");
    // `front` starts at -INF, so the first section may lie anywhere. After one at z 1.0 the next
    // needs at least 1.0599, which also forces ascending z.
    if (z < front + SECTION_GAP - EPS) return "截面必须按车头到车尾排列，相邻截面需间隔至少 6 cm。";
    if (section.real("top") - section.real("bottom") < MIN_HEIGHT) return "截面上下装甲间距不足 12 cm。";
    const double roof = section.real("upper") + section.real("left") + section.real("right");
    if (std::min(section.real("lower"), roof) < MIN_WIDTH) return "截面宽度过小，无法连接装甲。";
    front = z;
  }
  return {};
}

Dict interpolate_section(const Dict& a, const Dict& b, double weight) {
  Dict between = a.copy();
  for (const std::string_view field : SECTION_FIELDS)
    between.set(field, lerp(a.real(field), b.real(field), weight));
  return between;
}

// ---- The mesh that sections span

namespace {

using Ring = std::array<Vec3, 4>;

class Loft {
 public:
  Shapes shapes;

  explicit Loft(const Array& sections) {
    const Dict first = sections[0].dict(), last = sections.back().dict();
    // The walls run along the front outline in its own order, so the cap runs it backwards. Shared
    // edges then have two opposite directions, which gaps() needs to count the mesh as closed.
    add(face_id(first, FRONT_CAP), Armor::FRONT, reversed(outline(first)));
    for (std::size_t i = 1; i < sections.size(); ++i) join(sections[i - 1].dict(), sections[i].dict());
    add(face_id(last, REAR_CAP), Armor::REAR, outline(last));
  }

 private:
  static Ring outline(const Dict& section) { return section_outline(section, section.real("z")); }
  static Ring reversed(const Ring& ring) { return {ring[3], ring[2], ring[1], ring[0]}; }

  void add(int id, int zone, std::span<const Vec3> points) {
    shapes.push_back({{.id = id, .zone = zone}, {points.begin(), points.end()}});
  }

  void link(int id, const Ring& a, const Ring& b) {
    constexpr std::array ZONES{Armor::FLOOR, Armor::RIGHT_SIDE, Armor::ROOF, Armor::LEFT_SIDE};
    for (int i = 0; i < 4; ++i) {
      const int next = (i + 1) % 4;
      const Ring wall{a[i], a[next], b[next], b[i]};
      if (!triangles(wall).empty()) {
        add(id + i, ZONES[i], wall);
        continue;
      }
      // Twisted so much that it has no outline seen from any one side.
      add(id + i, ZONES[i], std::array{wall[0], wall[1], wall[2]});
      add(id + i, ZONES[i], std::array{wall[0], wall[2], wall[3]});
    }
  }

  void join(const Dict& a, const Dict& b) {
    const double from = a.real("z"), to = b.real("z");
    // The rear section of a pair decides the transition, while the face ids count from the front
    // one.
    switch (b.whole("join")) {
      case GRADUAL: {
        Ring last = outline(a);
        for (int band = 0; band < 3; ++band) {
          // The outline changes by 7/27, 20/27 and then 1 of the way while z advances in even
          // thirds, so the surface starts and ends gently. The bands take offsets 0 to 11.
          const double way = (band + 1) / 3.0;
          const Ring ring =
              section_outline(interpolate_section(a, b, smoothstep(0, 1, way)), lerp(from, to, way));
          link(face_id(a, BANDS + 4 * band), last, ring);
          last = ring;
        }
        break;
      }
      case STEP:
        step(a, b, (from + to) / 2);
        break;
      default:
        link(face_id(a, BANDS), outline(a), outline(b));
    }
  }

  // Both sections run on to the middle, where what one shows beyond the other is closed.
  void step(const Dict& a, const Dict& b, double middle) {
    const Ring front = section_outline(a, middle), rear = section_outline(b, middle);
    link(face_id(a, BANDS), outline(a), front);
    link(face_id(a, SECOND_LINK), rear, outline(b));
    // Both outlines lie at the same z, so what one has outside the prism of the other is the ledge
    // left open. The rear outline is reversed below so that its ledge faces forward.
    for (const std::vector<Vec3>& part : difference(front, prism_planes(rear, BACK)).strips)
      add(face_id(a, REARWARD), Armor::LOWER_REAR, part);
    for (const std::vector<Vec3>& part : difference(reversed(rear), prism_planes(front, BACK)).strips)
      add(face_id(a, FORWARD_FACING), Armor::LOWER_FRONT, part);
  }
};

}  // namespace

Mesh mesh(const Dict& structure) {
  const Dict free = structure.dict("engineering");
  if (free.has("mesh")) return read_mesh(free.dict("mesh"));
  const Array sections = free.array("sections");
  return sections.size() < 2 ? Mesh{} : join(Loft(sections).shapes, FIRST_EDITED_ID);
}

// ---- Left for right

namespace {

// Of the four walls between two sections the second is the right one, the fourth the left.
int mirrored_face(int id) {
  // Walls come in fours, so offsets 1, 5 and 9 swap with 3, 7 and 11: 1033 becomes 1035 and back.
  // Floors and roofs have even offsets and keep their ids.
  const int offset = (id - FIRST_ID) % IDS_A_SECTION;
  if (id >= FIRST_EDITED_ID || offset >= REARWARD || offset % 2 == 0) return id;
  return offset % 4 == 1 ? id + 2 : id - 2;
}

void mirror_sections(Dict structure) {
  Dict free = structure.dict("engineering");
  for (Dict section : records(free, "sections")) {
    const Value left = section["left"];
    // Subtracting from 0 keeps a centred section at plain 0, where negation would give -0.
    section.merge({{"center", 0 - section.real("center")},
                   {"lean", 0 - section.real("lean")},
                   {"left", section["right"]},
                   {"right", left}});
  }
  if (free.has("mesh")) return;  // that has ids of its own
  // Filled into a new record, since swapping two ids in place would overwrite the armour of one
  // wall with the other's.
  if (free.has("properties")) {
    Dict steel;
    for (const auto& [face, armor] : free.dict("properties"))
      steel.set(std::to_string(mirrored_face(int(Text::to_whole(face.text()).value_or(0)))), armor);
    free.set("properties", steel);
  }
  Array open = structure.array("open_panels");
  for (std::size_t i = 0; i < open.size(); ++i) open.set(i, double(mirrored_face(int(open.whole(i)))));
}

}  // namespace

void mirror(Dict structure) {
  mirror_sections(structure);
  Dict free = structure.dict("engineering");
  if (!free.has("mesh")) return;
  Mesh mesh = read_mesh(free.dict("mesh"));
  for (Vec3& vertex : mesh.vertices) vertex = mirrored(vertex);
  // Mirrored vertices turn each face inside out; reversing its corners restores the side it faces.
  for (Mesh::Loop& face : mesh.faces) {
    std::ranges::reverse(face.indices);
    face.zone = Armor::opposite(face.zone);
  }
  free.set("mesh", record(mesh));
}

// ---- Parametric structures

Mesh from_legacy(std::span<const ArmorPanel> panels, const Dict& structure) {
  constexpr int CAST_REGION = 700;
  std::vector<std::array<int, 3>> regions;  // each becomes one plate
  Shapes shapes;
  const Armor::OpenPanels open(structure);
  for (const ArmorPanel& panel : panels) {
    if (panel.points.size() < 3) continue;
    const bool facet = panel.cast && panel.group >= 0;
    const std::array region = facet ? std::array{CAST_REGION, panel.panel, panel.group}
                                    : std::array{panel.segment, panel.panel, panel.plane_index};
    const auto known = std::ranges::find(regions, region);
    // A new region is "found" at the end, so its id is the next in line: regions A, B, A get 1000,
    // 1001, 1000. This has to precede push_back, which may invalidate `known`.
    const int id = FIRST_ID + int(known - regions.begin());
    if (known == regions.end()) regions.push_back(region);

    const Face face{.id = id,
                    .zone = panel.face,
                    .open = open.contains(panel.panel),
                    .cast = panel.cast,
                    .group = panel.cast ? panel.group : -1,
                    .legacy = panel.panel};
    // A triangle list of 6 points yields two shapes; an outline is taken whole in one pass.
    const std::size_t corners = panel.triangles ? 3 : panel.points.size();
    for (std::size_t i = 0; i + corners <= panel.points.size(); i += corners) {
      Shape& shape = shapes.emplace_back(
          face, std::vector(panel.points.begin() + i, panel.points.begin() + i + corners));
      if (dot(normal(shape.points), panel.normal) < 0) std::ranges::reverse(shape.points);
    }
  }
  return join(shapes, FIRST_EDITED_ID);
}

}  // namespace tess::Free
