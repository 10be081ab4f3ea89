/*
 * Covers free structures from their record to the armor they become. A record holds either
 * sections, which Free::mesh() joins into faces, or a mesh of its own, often one converted from an
 * ordinary hull or turret. Free::solid() then makes outer or inner armor of it, which answers rays
 * and tells whether things fit. Two checks recur throughout: no edge may stay open, and volumes
 * must agree with those worked out by hand or by the older code. Random shapes come from fixed
 * seeds.
 */
#include "vehicle/structure/free.hpp"

#include <gtest/gtest.h>

#include <random>

#include "vehicle/kit/closed_mesh.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

// Sections in the engineering entry make the sample hull free; its thickness still comes from the
// sample.
Dict free_structure(const Array& sections) {
  return with(sample_hull(), {{"engineering", Dict{{"sections", sections}}}});
}

// Two metres wide, 4 m long, the floor at 0 and the roof at 1.
Dict box() {
  // A section takes its id, its place along the hull, the heights of floor and roof, and the
  // widths below and above.
  return free_structure({Free::section(1, -2, 0, 1, 2, 2), Free::section(2, 2, 0, 1, 2, 2)});
}

std::vector<int> ids(const Free::Mesh& mesh) {
  std::vector<int> all;
  for (const auto& face : mesh.faces) all.push_back(face.id);
  return all;
}

TEST(Free, ConvertedStructuresKeepTheirVolume) {
  // The hulls below cover the templates, sloped plates, an outline with many corners and one
  // nearly degenerate front; the turrets all nine forms.
  const Array octagon = Hull::encoded(Hull::outline({}));
  std::vector<std::pair<ArmorSolids, Dict>> structures;
  const auto add_hull = [&](const Dict& hull) { structures.emplace_back(Hull::segments(hull), hull); };
  for (int index = 0; index < 4; ++index) add_hull(Design::hull_template(index).dict("hull"));
  add_hull(with(sample_hull(), {{"front_upper", 62.0}, {"front_lower", 41.0}, {"rear_shift", 0.4}}));
  add_hull(with(sample_hull(), {{"outline", octagon}, {"rear_upper", 30.0}}));
  // The front plate and the outline's front lie less than a millimetre apart.
  add_hull(with(sample_hull(), {{"outline", octagon}, {"front_upper", 0.03}, {"recess", 0.0}}));
  for (int form = 0; form <= 8; ++form) {
    Dict turret{{"form", form}, {"width", 1.8}, {"length", 1.9}, {"height", 0.8}, {"armor", 60.0}};
    // Cast forms need their sliders, which the plain ones don't have.
    if (form >= Cast::FIRST) turret.set("cast", Cast::defaults(form));
    structures.emplace_back(ArmorSolids{Hull::turret_solid(turret)}, turret);
  }
  for (const auto& [solids, structure] : structures) {
    const Free::Mesh mesh = Free::from_legacy(Hull::panel_pieces(solids), structure);
    const Dict free = with(structure.copy(), {{"engineering", Dict{{"mesh", Free::record(mesh)}}}});
    EXPECT_LT(open_length(mesh), 1e-9);
    // A hull may consist of several overlapping solids, so their union is what the single free
    // solid must match.
    EXPECT_NEAR(Free::solid(free)->moments.volume, Hull::union_moments(solids).volume, 1e-6);
    EXPECT_TRUE(Free::validate(free["engineering"]));
  }
}

// Plates share their corners whatever rounding does to them: a pulled corner takes all along.
TEST(Free, ConvertedHullsHangTogether) {
  std::mt19937 random(7);
  const auto real = [&](double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(random);
  };
  for (int i = 0; i < 3000; ++i) {
    const Dict hull = with(sample_hull(), {{"length", real(4, 8)},
                                           {"width", real(2, 4)},
                                           {"nose", real(0, 0.3)},
                                           {"tail", real(0, 0.3)},
                                           {"roof", real(0, 0.3)},
                                           {"front_upper", real(0, 70)},
                                           {"rear_upper", real(0, 50)},
                                           {"rear_shift", real(-0.5, 0.5)}});
    const Free::Mesh mesh = Free::from_legacy(Hull::panel_pieces(Hull::segments(hull)), hull);
    // The index tells which of the 3000 hulls came apart.
    ASSERT_LT(open_length(mesh), 1e-9) << i;
  }
}

TEST(Free, JoinsSections) {
  const auto joined = [](Dict section, double join) { return with(section, {{"join", join}}); };
  const Dict front = Free::section(3, -2, 0, 1, 2, 2), same = Free::section(7, 2, 0, 1, 2, 2);
  const Dict lower = Free::section(7, 2, -0.4, 0.5, 1.6, 2.4);

  // Without a join value the sides run straight from one section to the next: two ends and four
  // sides.
  const Free::Mesh straight = Free::mesh(free_structure({front, same}));
  // An id is 1000 plus 32 times its section's id plus a slot: 0 to 3 for floor, right, roof and
  // left, 30 for the front end and 31 for the rear. So section 3 starts at 1096, its front end is
  // 1126, and the end of section 7 is 1000 + 224 + 31 = 1255.
  EXPECT_EQ(ids(straight), (std::vector{1126, 1096, 1097, 1098, 1099, 1255}));
  // Bent joins need more faces between the two ends: twelve here, eight for the next kind.
  EXPECT_EQ(Free::mesh(free_structure({front, joined(same, 1)})).faces.size(), 14);
  EXPECT_EQ(Free::mesh(free_structure({front, joined(same, 2)})).faces.size(), 10);

  // The front is 1 m high and 2 m wide, the rear 0.9 m high and (1.6 + 2.4) / 2 = 2 m wide on
  // average.
  const double front_area = 2, rear_area = 0.9 * 2;
  const auto volume = [&](double join) {
    const Dict structure = free_structure({front, joined(lower, join)});
    EXPECT_LT(open_length(Free::mesh(structure)), 1e-9) << join;
    return Free::solid(structure)->moments.volume;
  };
  // This join carries either section unchanged over half of the 4 m, so the volume is 2 * (2 +
  // 1.8) = 7.6.
  EXPECT_NEAR(volume(2), 2 * (front_area + rear_area), 1e-9);
  EXPECT_NEAR(volume(0), volume(1), 0.2);  // both bend about the middle

  // From wide above to wide below within 10 cm: the sides twist, and none may go missing.
  const Free::Mesh twisted =
      Free::mesh(free_structure({Free::section(1, 0, 0, 1, 0.4, 1), Free::section(2, 0.1, 0, 1, 1.6, 0.4)}));
  EXPECT_LT(open_length(twisted), 1e-9);
  EXPECT_TRUE(Free::storable(twisted));
}

TEST(Free, RefusesSectionsThatDontFit) {
  // Puts a second section behind a plain one at 0, with the gap, the height and the two widths
  // under test.
  const auto problem = [](double gap, double height, double lower, double upper) {
    const Dict second = with(Free::section(2, gap, 0, height, lower, upper), {{"left", 0.05}});
    return Free::fit_sections({Free::section(1, 0, 0, 1, 1, 1), second});
  };
  const std::string order = "截面必须按车头到车尾排列，相邻截面需间隔至少 6 cm。";
  const std::string width = "截面宽度过小，无法连接装甲。";
  EXPECT_EQ(Free::fit_sections({Free::section(1, 0, 0, 1, 1, 1)}), "结构至少需要两个截面。");
  EXPECT_EQ(problem(0.06, 0.12, 0.16, 0.11), "");
  // The limit of 6 cm has a small tolerance: 5.99 cm pass, 5.9 cm don't.
  EXPECT_EQ(problem(0.0599, 1, 1, 1), "");
  EXPECT_EQ(problem(0.059, 1, 1, 1), order);
  // The gap and the height are both wrong here, and the order is reported first.
  EXPECT_EQ(problem(-1, 0.1, 1, 1), order);
  // Likewise the height is reported before the width, which is too small as well.
  EXPECT_EQ(problem(1, 0.11, 0.1, 1), "截面上下装甲间距不足 12 cm。");
  EXPECT_EQ(problem(1, 1, 0.15, 1), width);
  EXPECT_EQ(problem(1, 1, 1, 0.1), width);
}

// Sections and meshes alike, with the steel and the openings of single plates.
TEST(Free, Mirrors) {
  // The rear is off centre, leaning and uneven, so a mirror that did nothing would be noticed.
  Dict rear = Free::section(2, 2, 0, 1, 2, 1.6);
  rear.merge({{"center", 0.2}, {"lean", 0.1}, {"left", 0.3}});
  const Dict lofted = free_structure({Free::section(1, -2, 0, 1, 2, 2), rear});
  const Dict meshed =
      with(lofted.copy(), {{"engineering", Dict{{"mesh", Free::record(Free::mesh(lofted))}}}});
  // The right side of section 1, by the numbering of the faces: slot 1. The roof opened below is
  // slot 2.
  const int right = 1000 + 32 + 1;
  for (Dict structure : {lofted, meshed}) {
    // Thickness and opening hang on the ids of the faces, so both must follow their plates to the
    // other side.
    structure.dict("engineering").set("properties", Dict{{std::to_string(right), Array{90.0, 0.0, 0.0}}});
    structure.set("open_panels", Array{1000.0 + 32 + 2});
    const Dict before = structure.copy();
    const Moments moments = Free::solid(structure)->moments;
    Free::mirror(structure);
    EXPECT_TRUE(Free::validate(structure["engineering"]));
    EXPECT_LT(open_length(Free::mesh(structure)), 1e-9);
    const auto mirrored_solid = Free::solid(structure);
    EXPECT_NEAR(mirrored_solid->moments.volume, moments.volume, 1e-9);
    // Mirroring keeps the volume and only turns the sign of the moment across.
    EXPECT_NEAR(mirrored_solid->moments.first.x, -moments.first.x, 1e-9);
    for (const ArmorPanel& panel : mirrored_solid->pieces) {
      // Written as equalities, so the one plate on the left must have 90 mm and no other plate
      // may.
      EXPECT_EQ(Armor::piece_mm(structure, panel) == 90, panel.normal.x < -0.7) << panel.panel;
      EXPECT_EQ(panel.structural_open, panel.normal.y > 0.7) << panel.panel;
      // Face 2 was the right side, after the front end and the floor. It keeps its number and now
      // looks left.
      EXPECT_EQ(panel.face == 2, panel.normal.x < -0.7) << panel.panel;
    }
    Free::mirror(structure);
    // Twice mirrored, the record itself must be the same again, not merely its shape.
    EXPECT_EQ(structure, before);
  }
}

TEST(Free, WeldsCornersOfOnePlace) {
  const Vec3 a{0, 0, 0}, b{1, 0, 0}, c{1, 1, 0}, d{0, 1, 0};
  const auto welded = [&](const Vec3& b_again, const Vec3& d_again) {
    // Two triangles share the corners of a square. The third has b twice but for a tiny shift;
    // once both are welded it has only two corners left and must vanish.
    return Free::pack(
        Free::Shapes{{{.id = 1}, {a, b, c}}, {{.id = 2}, {c, d, a}}, {{.id = 3}, {b_again, d_again, b}}}, 9);
  };
  EXPECT_EQ(welded(b + Vec3(0.00002), d).vertices.size(), 4);  // the third face falls together
  EXPECT_EQ(welded(b + Vec3(0.00002), d).faces.size(), 2);
  EXPECT_EQ(welded(b + Vec3(0, 0, 0.00003), d).vertices.size(), 4) << "whatever grid line lies between them";
  // A shift of 0.2 mm is a real distance, so the corner stays on its own.
  EXPECT_EQ(welded(b + Vec3(0, 0, 0.0002), d).vertices.size(), 5);
}

// Plates that aren't flat fold alike on both sides, whichever way their corners run.
TEST(Free, TwistedPlatesKeepTheBalance) {
  for (const double join : {0.0, 1.0}) {
    const Dict rear = with(Free::section(2, 2, -0.1, 0.7, 1.1, 2.4), {{"join", join}});
    const Dict hull = free_structure({Free::section(1, -2, 0, 1, 2, 1), rear});
    // The hull is the same left and right, so its centre lies in the middle, unless a twisted side
    // folds along another diagonal than its counterpart.
    EXPECT_NEAR(Free::solid(hull)->moments.center().x, 0, 1e-9) << join;
  }

  std::mt19937 random(3);
  std::uniform_real_distribution<double> wave(-0.1, 0.1);
  // Adds up the pieces a polygon is folded into. Another fold of a crooked polygon gives another
  // area, so equal areas stand for equal folds.
  const auto area = [](std::span<const Vec3> polygon) {
    double sum = 0;
    for (const auto& piece : Free::fragments(polygon)) sum += length(area_vector(piece));
    return sum;
  };
  for (int i = 0; i < 300; ++i) {
    // Polygons with four to nine corners take turns.
    const int corners = 4 + i % 6;
    std::vector<Vec3> right, left;
    for (int k = 0; k < corners; ++k) {
      const double turn = TAU * k / corners;
      right.emplace_back(1 + wave(random), std::cos(turn) + wave(random), std::sin(turn) + wave(random));
    }
    // Mirroring turns a polygon inside out; inserting at the front reverses the corners and makes
    // it face outward again.
    for (const Vec3& point : right) left.insert(left.begin(), {-point.x, point.y, point.z});
    // Starting at another corner shows that the fold doesn't depend on which one comes first.
    std::ranges::rotate(left, left.begin() + i % corners);
    EXPECT_NEAR(area(left), area(right), 1e-9) << i;
  }
}

TEST(Free, CutsKeepTheWhole) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> anywhere(-1, 1);
  // A square seen from above, 2 m wide, but tilted: z falls from 0.2 to -0.2.
  const std::vector<Vec3> face{{-1, -1, 0.2}, {1, -1, 0.2}, {1, 1, -0.2}, {-1, 1, -0.2}};
  const double whole = length(area_vector(face));
  int cut_in_two = 0;
  for (int i = 0; i < 2000; ++i) {
    std::vector<Vec3> outline;
    const double turn = anywhere(random) * PI, size = std::abs(anywhere(random));
    for (int corner = 0; corner < 5; ++corner) {
      const double angle = turn + TAU * corner / 5;
      outline.emplace_back(anywhere(random) * 0.001 + size * std::cos(angle), size * std::sin(angle), 3);
    }
    const Vec3 shift{anywhere(random) * 1.6, anywhere(random) * 1.6, 0};
    for (Vec3& point : outline) point += shift;
    // The outline runs one way round while the direction changes from cut to cut, so both ways
    // round are tried.
    const auto parts = Free::difference(face, Free::prism_planes(outline, i % 2 ? BACK : FORWARD));
    // The part inside and the strips around it must make up the whole face: a gap would lessen the
    // sum, an overlap add to it.
    double sum = length(area_vector(parts.inside));
    for (const auto& strip : parts.strips) sum += length(area_vector(strip));
    EXPECT_NEAR(sum, whole, 1e-6);
    cut_in_two += !parts.inside.empty() && !parts.strips.empty();
  }
  // If the outline missed the face or covered it, the sum would hold trivially, so more than half
  // must be real cuts.
  EXPECT_GT(cut_in_two, 1000);
}

TEST(Free, AcceptsOnlySoundRecords) {
  const auto sections = [](int count) {
    Array list;
    // Sections 10 cm apart with ids of their own, so only their number is at stake.
    for (int i = 0; i < count; ++i) list.push(Free::section(i + 1, i * 0.1, 0, 1, 1, 1));
    return list;
  };
  EXPECT_TRUE(Free::validate(Dict{{"sections", sections(128)}}));
  EXPECT_FALSE(Free::validate(Dict{{"sections", sections(129)}}));
  EXPECT_FALSE(Free::validate(Dict{{"sections", sections(1)}}));
  // The same section twice: neither its id nor its place may repeat.
  EXPECT_FALSE(Free::validate(Dict{{"sections", Array{sections(2)[0], sections(2)[0]}}}));

  const Dict sound{{"mesh", Free::record(Free::mesh(box()))}};
  EXPECT_TRUE(Free::validate(sound));
  // Changes a deep copy of the sound record and asks whether it still passes, so no change carries
  // over to the next case.
  const auto accepts = [&](auto change) {
    const Dict record = sound.copy();
    change(record.dict("mesh"), record.dict("mesh").array("faces").dict(0));
    return Free::validate(record);
  };
  const auto face_with = [&](std::string_view key, const Value& value) {
    return accepts([&](const Dict&, Dict face) { face.set(key, value); });
  };
  // A face may name up to 64 ancestors; the 65th is refused.
  Array ancestors;
  for (int i = 0; i < 64; ++i) ancestors.push(1000 + i);
  EXPECT_TRUE(face_with("lineage", ancestors));
  ancestors.push(1064);
  EXPECT_FALSE(face_with("lineage", ancestors));
  EXPECT_TRUE(face_with("id", 99999));
  EXPECT_FALSE(face_with("id", 100000));
  // Ids must be whole, and the next one is 2^32 + 1000: cut to 32 bits it would pass for 1000.
  EXPECT_FALSE(face_with("id", 1000.5));
  EXPECT_FALSE(face_with("id", 4294968296.0));
  EXPECT_FALSE(face_with("zone", 11));
  // A number isn't accepted in place of a truth value.
  EXPECT_FALSE(face_with("open", 1));
  // A face needs three different corners out of the box's eight, numbered 0 to 7.
  EXPECT_FALSE(face_with("indices", Array{0, 1}));
  EXPECT_FALSE(face_with("indices", Array{0, 1, 8}));
  EXPECT_FALSE(face_with("indices", Array{0, 1, 0}));
  // 8 mm is the least thickness, and the second number may be 1 but not 2.
  EXPECT_TRUE(face_with("armor", Array{8, 1, 2}));
  EXPECT_FALSE(face_with("armor", Array{7, 1, 2}));
  EXPECT_FALSE(face_with("armor", Array{8, 2, 2}));
  // Coordinates are limited in size, and a vertex has exactly three of them.
  EXPECT_FALSE(accepts([](const Dict& mesh, const Dict&) { mesh.array("vertices").array(0).set(1, 60.5); }));
  EXPECT_FALSE(accepts([](const Dict& mesh, const Dict&) { mesh.array("vertices").array(0).push(0); }));
  Array flood;  // a face must not list vertices without end
  for (int i = 0; i < 200000; ++i) flood.push(i % 8);
  EXPECT_FALSE(face_with("indices", flood));
}

TEST(Free, BecomesArmor) {
  const Dict structure = box();
  const int roof = 1034, floor = 1032;
  // This shares its content with the structure, so the 50 mm roof set next is part of the hull
  // below.
  Dict free = structure.dict("engineering");
  free.set("properties", Dict{{std::to_string(roof), Array{50.0, 1.0, 2.0}}});
  const auto outer = Free::solid(structure), inner = Free::solid(structure, ArmorSide::INNER);
  const double mm = structure.real("armor");
  // An equal copy is answered with the very same solid.
  EXPECT_EQ(outer, Free::solid(structure.copy()));
  EXPECT_NEAR(outer->moments.volume, 8, 1e-9);
  // Roof and floor have 8 m² each, the two sides 8 m² together and the two ends 4 m². Plain area
  // times thickness is taken off, without regard to shared corners.
  const double steel = 8 * (mm + 50) / 1000 + (8 + 4) * mm / 1000;
  EXPECT_NEAR(inner->moments.volume, 8 - steel, 1e-9);

  const auto top = Free::roof_at(*outer, {0.5, 9, 1}), ceiling = Free::roof_at(*inner, {0.5, 9, 1});
  ASSERT_TRUE(top && ceiling);
  EXPECT_EQ(top->panel, roof);
  EXPECT_NEAR(top->point.y, 1, 1e-9);
  // The 50 mm roof ends 5 cm below its outer face at 1.
  EXPECT_NEAR(ceiling->point.y, 0.95, 1e-9);
  EXPECT_EQ(Free::floor_at(*outer, Vec3(0.0))->panel, floor);

  const auto open = Free::solid(with(structure.copy(), {{"open_panels", Array{roof}}}), ArmorSide::INNER);
  // The ray passes the hole and meets the floor only from behind. The volume below doesn't change:
  // an open plate still bounds the room.
  EXPECT_FALSE(Free::hit(*open, {0.5, 9, 1}, -UP));
  EXPECT_EQ(open->moments.volume, inner->moments.volume);
}

TEST(Free, TellsWhatFits) {
  const Dict structure = box();
  const auto outer = Free::solid(structure);
  // The roof reaches 1 m to either side and 2 m to either end. A radius of 0.9 fits, 1.1 doesn't,
  // and 5 cm above the plate still count as on it, 13 cm don't.
  EXPECT_TRUE(Free::fit_at_plane(*outer, {0, 1.05, 0}, UP, 0.9));
  EXPECT_FALSE(Free::fit_at_plane(*outer, {0, 1.05, 0}, UP, 1.1));
  EXPECT_TRUE(Free::fit_at_plane(*outer, {0, 1, 0}, UP, 0.9, 1.9));
  // Turned by a quarter, the long side of 1.9 lies across the roof and sticks out.
  EXPECT_FALSE(Free::fit_at_plane(*outer, {0, 1, 0}, UP, 0.9, 1.9, rotation(UP, PI / 2)));
  EXPECT_FALSE(Free::fit_at_plane(*outer, {0, 1.13, 0}, UP, 0.9));

  const auto room = Free::solid(structure, ArmorSide::INNER);
  const double wall = structure.real("armor") / 1000;
  const auto issue = [&](const Vec3& low, const Vec3& high, bool skip_floor = false) {
    return Free::extent_issue(*room, {low, high}, skip_floor);
  };
  // Standing on the floor and 1 mm into the side wall: so little is let pass.
  EXPECT_FALSE(issue({-0.5, wall, -1}, {1 - wall + 0.001, 0.5, 1}));
  const auto plate = issue({-0.5, wall, -1}, {1 - wall / 2, 0.5, 1});
  ASSERT_TRUE(plate);
  EXPECT_EQ(plate->wall, 3);
  EXPECT_NEAR(plate->depth, wall / 2, 1e-9);
  const auto side = issue({-0.5, 0.2, -1}, {1.3, 0.5, 1});
  // The box ends at 1.3 and the wall's inner face is at 1 - wall, so it sticks out by 0.3 + wall.
  ASSERT_TRUE(side);
  EXPECT_EQ(side->place, "右上侧板");
  EXPECT_NEAR(side->depth, 0.3 + wall, 1e-9);
  EXPECT_TRUE(issue({-0.5, 0, -1}, {0.5, 0.5, 1}));
  // The box reaches down to the outer face of the floor, which is fine only when the floor is to
  // be skipped.
  EXPECT_FALSE(issue({-0.5, 0, -1}, {0.5, 0.5, 1}, true));
  const auto beyond = issue({0.9, 0.2, -1}, {1.9, 0.5, 1});  // its middle, too
  ASSERT_TRUE(beyond);
  EXPECT_EQ(beyond->place, "右上侧板");
  // With its middle outside, the depth counts from there: 1.4 - (1 - wall), not from the far end
  // at 1.9.
  EXPECT_NEAR(beyond->depth, 0.4 + wall, 1e-9);
  const auto far = issue({5, 8, 0}, {6, 9, 1});
  // Nowhere near a wall there is no plate to name, so a general place and a fixed depth are given.
  ASSERT_TRUE(far);
  EXPECT_EQ(far->place, "局部舱壁");
  EXPECT_EQ(far->depth, 0.06);
}

}  // namespace
}  // namespace tess
