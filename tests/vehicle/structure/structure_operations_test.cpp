/*
 * Runs structure edits on free meshes and checks that each one either gives a closed mesh or is
 * refused with the right message. Most tests take the simple box, build a Command, and send it
 * through done when it must succeed or straight to edit when its error is of interest. Volumes
 * worked out by hand and the counter `next`, which hands out plate ids, show what an edit cut and
 * how many plates it made. The last test chains random commands from Player on three starting
 * shapes, feeding each accepted mesh into the next edit.
 */
#include "vehicle/structure/structure_operations.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "vehicle/kit/closed_mesh.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

using StructureOperations::Command;
using StructureOperations::Edit;
using StructureOperations::edit;

// Two metres wide, 4 m long, the floor at 0 and the roof at 1.
enum Plate { FLOOR = 1032, RIGHT_SIDE, ROOF, LEFT_SIDE, FRONT = 1062, REAR = 1095 };
// Encloses 2 * 4 * 1 = 8 cubic metres with six plates, the figures the tests below add to and
// subtract from. x runs from -1 to 1 and z from -2 to 2.
Free::Mesh box() {
  return Free::mesh({{"engineering", Dict{{"sections", Array{Free::section(1, -2, 0, 1, 2, 2),
                                                             Free::section(2, 2, 0, 1, 2, 2)}}}}});
}

double volume(const Free::Mesh& mesh) {
  return moments(StructureOperations::triangles(mesh)).volume;
}

// One plate can be made of several loops with the same id, so this counts loops and may exceed 1
// for a single plate.
int count(const Free::Mesh& mesh, int id) {
  return int(std::ranges::count(mesh.faces, id, &Free::Mesh::Loop::id));
}

// The edit, which must succeed and close.
Free::Mesh done(const Free::Mesh& mesh, const Command& command) {
  // A failed check here is recorded but does not stop the test, so the caller goes on with
  // whatever mesh came back.
  Edit result = edit(mesh, command);
  EXPECT_EQ(result.error, "");
  EXPECT_LT(open_length(result.mesh), 1e-9);
  return std::move(result.mesh);
}

Command feature(Command::Kind kind, int id, const Vec3& point, double width, double height,
                double depth = 0) {
  return {.kind = kind, .id = id, .point = point, .size = {width, height}, .depth = depth};
}

// Returns vertices.size() when no vertex lies within a micrometre. Tests use that to ask whether a
// vertex exists, by checking that the result is below the size. Before using the result as an
// index, be sure the vertex is there.
int vertex(const Free::Mesh& mesh, const Vec3& at) {
  const auto near = [&](const Vec3& point) { return distance(point, at) < 1e-6; };
  return int(std::ranges::find_if(mesh.vertices, near) - mesh.vertices.begin());
}

// Puts the smaller index first, so an edge has the same pair whichever end is named first.
std::array<int, 2> edge(const Free::Mesh& mesh, const Vec3& from, const Vec3& to) {
  const auto [low, high] = std::minmax({vertex(mesh, from), vertex(mesh, to)});
  return {low, high};
}

TEST(StructureOperations, CutsFeatures) {
  const Free::Mesh mesh = box();
  const Vec3 top{0.2, 1, 0.3};

  const Free::Mesh opened = done(mesh, feature(Command::OPENING, ROOF, top, 0.4, 0.6));
  EXPECT_EQ(opened.next, mesh.next + 1);
  // The volume stays 8 because the hole remains in the mesh as a face marked open, which still
  // counts in the volume and keeps the surface closed.
  EXPECT_NEAR(volume(opened), 8, 1e-9);
  // The roof around the hole takes more than one loop, and they all keep the roof's id.
  EXPECT_GT(count(opened, ROOF), 1);
  // The new face comes last and takes the first free id, mesh.next. Other tests rely on that order
  // too.
  const Free::Mesh::Loop& hole = opened.faces.back();
  EXPECT_TRUE(hole.id == mesh.next && hole.open && hole.lineage == std::vector<int>{ROOF});
  EXPECT_FALSE(StructureOperations::patch(opened, hole.id, top));

  const Free::Mesh inset = done(mesh, feature(Command::INSET, ROOF, top, 0.4, 0.6));
  EXPECT_TRUE(count(inset, mesh.next) == 1 && !inset.faces.back().open);
  const Free::Mesh raised = done(mesh, feature(Command::RAISE, ROOF, top, 0.4, 0.6, 0.3));
  EXPECT_NEAR(volume(raised), 8 + 0.4 * 0.6 * 0.3, 1e-9);
  // A raised block needs five new ids: one for its end and four for its sides.
  EXPECT_EQ(raised.next, mesh.next + 5);
  EXPECT_NEAR(volume(done(mesh, feature(Command::RECESS, ROOF, top, 0.4, 0.6, 0.3))), 8 - 0.4 * 0.6 * 0.3,
              1e-9);

  // Half of it lies beyond the edge of the roof.
  Command across = feature(Command::NOTCH, ROOF, {1, 1, 0}, 0.4, 0.6, 0.25);
  // The outline reaches from x = 0.8 to 1.2, but the roof ends at 1, so only a width of 0.2 is
  // cut: 0.2 * 0.6 * 0.25 = 0.03.
  EXPECT_NEAR(volume(done(mesh, across)), 8 - 0.2 * 0.6 * 0.25, 1e-6);
  // The same outline is refused as an opening, which must lie wholly on its plate. A notch has the
  // opposite rule and must cross an edge, as the next check shows.
  across.kind = Command::OPENING;
  EXPECT_EQ(edit(mesh, across).error, "加工轮廓超出所选装甲面。可缩小尺寸、移动位置，或使用边缘缺口。");
  EXPECT_EQ(edit(mesh, feature(Command::NOTCH, ROOF, top, 0.4, 0.6, 0.2)).error,
            "边缘缺口需要让轮廓跨过装甲边缘。板面内部请用凹槽或贯穿开口。");
  EXPECT_EQ(edit(mesh, feature(Command::OPENING, 7, top, 0.4, 0.6)).error, "请选择要加工的有效装甲面。");

  // Neither the floor nor another pocket may be in the way, even where the pocket's end is clear of it.
  const std::string blocked = "加工端面会穿过另一块装甲。请缩小范围或减少加工深度。";
  // A depth of 1.1 goes through the floor, since the box is only 1 high.
  EXPECT_EQ(edit(mesh, feature(Command::RECESS, ROOF, top, 0.4, 0.6, 1.1)).error, blocked);
  // This pocket runs from x = 1 in to 0.1, at heights 0.4 to 0.6. The roof recess below ends at
  // height 0.1, well under it, but its shaft has to pass through the pocket.
  const Free::Mesh pocket = done(mesh, feature(Command::RECESS, RIGHT_SIDE, {1, 0.5, 0.3}, 0.2, 0.2, 0.9));
  EXPECT_EQ(edit(pocket, feature(Command::RECESS, ROOF, top, 0.4, 0.6, 0.9)).error, blocked);
}

TEST(StructureOperations, DrawsFootprints) {
  const Polygon circle = StructureOperations::footprint(1, {0.4, 0.2});
  EXPECT_EQ(circle.size(), 16);
  // The circle fits the smaller of the two sizes: 0.2 across gives a radius of 0.1.
  for (const Vec2& point : circle) EXPECT_NEAR(length(point), 0.1, 1e-12);
  for (int form = 0; form < 5; ++form) {
    const Polygon outline = StructureOperations::footprint(form, {0.6, 0.4});
    // A positive area means the outline runs counterclockwise as well as enclosing something.
    EXPECT_GT(signed_area(outline), 0.1);
    // Form 4 is lower than the size asked for: 0.4 * sin(60°) is about 0.346. The other forms fill
    // the full height.
    EXPECT_NEAR(Rect::of(outline).size().y, form == 4 ? 0.4 * std::sin(PI / 3) : 0.4, 1e-12) << form;
  }
}

TEST(StructureOperations, MirrorsFeatures) {
  Command pocket = feature(Command::RECESS, RIGHT_SIDE, {1, 0.5, -0.7}, 0.6, 0.2, 0.1);
  pocket.mirror = true;
  pocket.angle = 30;
  // Together with the angle, the offset makes the pocket lopsided, so a far pocket that was merely
  // copied across and not reflected would fail the corner check below.
  pocket.offset = {0.1, 0.15};
  const Free::Mesh both = done(box(), pocket);
  EXPECT_NEAR(volume(both), 8 - 2 * 0.6 * 0.2 * 0.1, 1e-9);
  for (const auto& face : both.faces) {
    // Each pocket takes five ids, its end first. The far one is made second, so its end has the id
    // five below `next`.
    if (face.id != both.next - 5) continue;  // the far pocket's end
    for (const Vec3& point : both.polygon(face))
      EXPECT_LT(vertex(both, {-point.x, point.y, point.z}), both.vertices.size());
  }

  const Free::Mesh halves =
      done(box(), {.kind = Command::SPLIT, .mirror = true, .id = RIGHT_SIDE, .point = {1, 0.5, 0.6}});
  // One cut on either side adds one plate each: 6 + 2 = 8.
  EXPECT_EQ(halves.faces.size(), 8);
  // Both cuts must run up to the edge of the roof, where they leave a vertex at z = 0.6.
  for (const double x : {-1.0, 1.0}) EXPECT_LT(vertex(halves, {x, 1, 0.6}), halves.vertices.size());
}

TEST(StructureOperations, SplitsAndMerges) {
  const Free::Mesh mesh = box();
  const Free::Mesh halves = done(mesh, {.kind = Command::SPLIT, .id = ROOF, .point = {0.3, 1, 0}});
  EXPECT_EQ(halves.faces.size(), 7);
  EXPECT_EQ(halves.faces.back().lineage, std::vector<int>{ROOF});
  // The cut at x = 1 falls on the roof's own edge and leaves nothing on one side.
  EXPECT_EQ(edit(mesh, {.kind = Command::SPLIT, .id = ROOF, .point = {1, 1, 0}}).error,
            "分割线没有穿过所选装甲面。");

  // Merging takes both ids away and adds one plate at the end, whose lineage names the two it came
  // from.
  const Free::Mesh whole = done(halves, {.kind = Command::MERGE, .ids = {ROOF, mesh.next}});
  EXPECT_EQ(whole.faces.size(), 6);
  EXPECT_EQ(whole.faces.back().lineage, (std::vector{int(ROOF), mesh.next}));
  Free::Mesh mixed = halves;
  // The last face is one half of the roof, so the halves now differ in steel although they still
  // lie in one plane.
  mixed.faces.back().steel = Steel{.mm = 20};
  EXPECT_EQ(edit(mixed, {.kind = Command::MERGE, .ids = {ROOF, mesh.next}}).error,
            "装甲面须共面，且厚度、材质与连接方式相同。");
  // Naming the same plate twice does not make two plates.
  EXPECT_EQ(edit(mesh, {.kind = Command::MERGE, .ids = {ROOF, ROOF}}).error, "请选中两个可合并的装甲面。");

  // Plates that bend a little along their seam leave no slit to their neighbours.
  Free::Mesh bent = halves;
  // The vertex rises by 0.8 mm, little enough for the halves still to count as lying in one plane.
  // It is shared with the rear plate, so a merge that dropped it there would open the surface.
  bent.vertices[vertex(bent, {0.3, 1, 2})].y += 0.0008;
  EXPECT_EQ(done(bent, {.kind = Command::MERGE, .ids = {ROOF, mesh.next}}).faces.size(), 6);

  // Quarters that meet at a corner only.
  Free::Mesh quarters = done(halves, {.kind = Command::SPLIT, .id = ROOF, .point = {0, 1, 0}, .axis = BACK});
  // The first cut across used up mesh.next + 1, so this one makes mesh.next + 2. That quarter lies
  // diagonally opposite the one still called ROOF, and they touch only at (0.3, 1, 0).
  quarters = done(quarters, {.kind = Command::SPLIT, .id = mesh.next, .point = {0.6, 1, 0}, .axis = BACK});
  EXPECT_EQ(edit(quarters, {.kind = Command::MERGE, .ids = {ROOF, mesh.next + 2}}).error,
            "部分选中面不相邻，或合并结果包含洞口。");
}

TEST(StructureOperations, MovesVertices) {
  // The split puts vertices on the middle line, at x = 0, which the mirrored moves below need.
  const Free::Mesh mesh = done(box(), {.kind = Command::SPLIT, .id = ROOF, .point = {0, 1, 0}});
  const auto move = [&](const Vec3& from, const Vec3& shift, bool mirror) {
    return edit(
        mesh,
        {.kind = Command::TRANSFORM, .mirror = mirror, .vertices = {vertex(mesh, from)}, .pose = at(shift)});
  };
  // A vertex on the middle line is its own mirror image, so the sideways 0.2 is lost and only the
  // rise of 0.3 remains.
  const Edit ridge = move({0, 1, -2}, {0.2, 0.3, 0}, true);
  EXPECT_LT(vertex(ridge.mesh, {0, 1.3, -2}), mesh.vertices.size()) << "it stays in the middle";
  // The far vertex gets the mirrored shift: x goes from -1 to -1.2, while the height rises by 0.1
  // on both sides.
  const Edit sides = move({1, 1, 2}, {0.2, 0.1, 0}, true);
  EXPECT_LT(vertex(sides.mesh, {-1.2, 1.1, 2}), mesh.vertices.size());
  // The corner would go from x = 1 to -0.5, past the middle vertex at 0, and fold the rear edge
  // over itself.
  EXPECT_EQ(move({1, 1, 2}, {-1.5, 0, 0}, false).error, "选区变形使相邻装甲面交叉或塌缩。可缩小移动幅度。");
  // Here the middle vertex would drop from 1 to -0.5, below the floor at 0.
  EXPECT_EQ(
      edit(sides.mesh,
           {.kind = Command::TRANSFORM, .vertices = {vertex(mesh, {0, 1, 2})}, .pose = at({0, -1.5, 0})})
          .error,
      "选区变形使相邻装甲面交叉或塌缩。可缩小移动幅度。");

  Free::Mesh crooked = mesh;
  // Raising the far corner by 5 cm leaves nothing at the mirrored place of the corner moved below,
  // so the mirrored edit has no partner to move.
  crooked.vertices[vertex(mesh, {-1, 1, 2})].y += 0.05;
  EXPECT_EQ(edit(crooked, {.kind = Command::TRANSFORM, .mirror = true, .vertices = {vertex(mesh, {1, 1, 2})}})
                .error,
            "选区在另一侧缺少对应顶点，关闭镜像后可独立编辑。");

  const auto remapped = StructureOperations::remap(mesh, [](const Vec3& point) { return point * 1.5; });
  EXPECT_NEAR(volume(remapped.mesh), 8 * 1.5 * 1.5 * 1.5, 1e-9);
  // Turning only x around reverses the winding of the plates, so it is refused although the shape
  // would still be closed.
  EXPECT_EQ(
      StructureOperations::remap(mesh, [](const Vec3& point) { return Vec3(-point.x, point.y, point.z); })
          .error,
      "选区变形翻转了相邻装甲面。可分几次调整或减小角度。");
  EXPECT_FALSE(StructureOperations::remap(mesh, [](const Vec3& point) { return point * 40.0; }))
      << "nothing that could not be stored";
}

TEST(StructureOperations, RemovesAndReconnectsPlates) {
  const Free::Mesh mesh = box();
  const Free::Mesh open = done(mesh, {.kind = Command::REMOVE, .mirror = true, .ids = {RIGHT_SIDE}});
  // Removed plates stay in the list, marked open, which is how the mesh stays closed and why they
  // can be restored later.
  for (const auto& face : open.faces) EXPECT_EQ(face.open, face.id == RIGHT_SIDE || face.id == LEFT_SIDE);
  const Free::Mesh restored = done(open, {.kind = Command::RESTORE, .ids = {RIGHT_SIDE, LEFT_SIDE}});
  // Comparing the whole records shows that removing and restoring leaves no trace.
  EXPECT_EQ(Free::record(restored), Free::record(mesh));

  const Command fill{.kind = Command::CONNECT,
                     .vertices = {vertex(mesh, {1, 1, -2}), vertex(mesh, {1, 1, 2}), vertex(mesh, {-1, 1, 2}),
                                  vertex(mesh, {-1, 1, -2})}};
  // The roof is still there, so these four points have no empty edges between them.
  EXPECT_EQ(edit(mesh, fill).error, "重新连接需要沿现有空边选点。删除的整块装甲可用「恢复装甲面」。");
  Free::Mesh torn = mesh;
  // Erasing the loop itself, unlike REMOVE, leaves a real gap with bare edges for CONNECT to fill.
  std::erase_if(torn.faces, [](const Free::Mesh::Loop& face) { return face.id == ROOF; });
  EXPECT_NEAR(volume(done(torn, fill)), 8, 1e-9)
      << "the plate faces outward whichever way the points were picked";
}

TEST(StructureOperations, BevelsEdges) {
  const Free::Mesh mesh = box();
  const auto right_edge = edge(mesh, {1, 1, -2}, {1, 1, 2});
  const auto bevel = [&](double width, int segments, bool mirror) {
    return done(
        mesh,
        {.kind = Command::BEVEL, .mirror = mirror, .edge = right_edge, .width = width, .segments = segments});
  };
  const Free::Mesh flat = bevel(0.1, 1, false);
  // Two vertices of the edge give way to four: 8 - 2 + 4 = 10.
  EXPECT_NEAR(flat.vertices.size(), 10, 0);
  // The more faces, the nearer to the quarter of a circle.
  const Free::Mesh round = bevel(0.1, 12, true);
  // Twelve faces on each of the two mirrored edges need 24 new ids.
  EXPECT_EQ(round.next, mesh.next + 24);
  // A rounded edge loses the square of its width less a quarter circle: 0.01 * (1 - PI / 4) over 4
  // m is about 0.0086, and twice that for both sides. The tolerance covers the difference between
  // twelve flat faces and a true arc.
  EXPECT_NEAR(volume(round), 8 - 2 * 4 * 0.01 * (1 - PI / 4), 0.0002);

  const Free::Mesh pocket = done(mesh, feature(Command::RECESS, ROOF, {0, 1, 0}, 0.8, 0.8, 0.2));
  // This edge lies at the foot of the pocket's wall, where the plates meet inward, so there is no
  // outer corner to cut off.
  const Command inward{
      .kind = Command::BEVEL, .edge = edge(pocket, {0.4, 0.8, 0.4}, {0.4, 0.8, -0.4}), .width = 0.02};
  EXPECT_EQ(edit(pocket, inward).error, "请选择向外凸出的折边。");
}

// Pulling one corner bends the plates around it. They are worked on like flat ones.
TEST(StructureOperations, WorksOnBentPlates) {
  Free::Mesh mesh = box();
  mesh.vertices[vertex(mesh, {1, 1, 2})].y += 0.05;
  // No two of these four corners share an edge, so going along three axes from each one visits all
  // twelve edges of the box once.
  for (const Vec3& from : {Vec3(-1, 0, -2), {1, 0, 2}, {1, 1, -2}, {-1, 1, 2}}) {
    for (int axis = 0; axis < 3; ++axis) {
      Vec3 to = from;
      // The height flips between 0 and 1, while x and z are centred on zero and just change sign.
      to[axis] = axis == 1 ? 1 - from.y : -from[axis];
      // Turns the plain box corner into its real place, since (1, 1, 2) was raised by 5 cm and
      // vertex would not find it at the old height.
      const auto at = [&](const Vec3& corner) {
        return corner == Vec3(1, 1, 2) ? corner + Vec3(0, 0.05, 0) : corner;
      };
      const Edit rounded = edit(
          mesh, {.kind = Command::BEVEL, .edge = edge(mesh, at(from), at(to)), .width = 0.04, .segments = 2});
      EXPECT_EQ(rounded.error, "") << from.x << from.y << from.z << " axis " << axis;
      EXPECT_LT(open_length(rounded.mesh), 1e-9);
    }
  }

  // A fixed seed gives the same points on each run.
  std::mt19937 random(1);
  std::uniform_real_distribution<double> share(-1, 1);
  int over_fold = 0;
  for (int i = 0; i < 200; ++i) {
    // The ranges keep the 0.3 by 0.2 outline inside the roof: 0.7 + 0.15 is below 1 and 1.7 + 0.1
    // is below 2. A refusal can then come from the fold but not from the rim. The height 1.02 lies
    // between the roof's flat and raised corners.
    const Vec3 point{0.7 * share(random), 1.02, 1.7 * share(random)};
    for (const auto kind : {Command::OPENING, Command::RECESS, Command::INSET, Command::RAISE}) {
      const Edit cut = edit(mesh, feature(kind, ROOF, point, 0.3, 0.2, 0.1));
      if (cut) {
        EXPECT_LT(open_length(cut.mesh), 1e-9);
        continue;
      }
      // Openings and recesses must work across the fold. Only insets and raised blocks may be
      // refused, and only with the message about the fold.
      EXPECT_TRUE(kind == Command::INSET || kind == Command::RAISE)
          << kind << " " << point.x << " " << point.z;
      EXPECT_EQ(cut.error, "加工轮廓跨过装甲面的折线。可移到折线一侧，或改用贯穿开口、凹槽。");
      ++over_fold;
    }
  }
  // Two kinds at 200 points could be refused 400 times, so this asks that more than half of those
  // edits go through.
  EXPECT_LT(over_fold, 200);
}

TEST(StructureOperations, MirrorsWorkOnPlatesAcrossTheMiddle) {
  const auto roof_work = [](Command::Kind kind, double x, double z) {
    Command command = feature(kind, ROOF, {x, 1, z}, 0.4, 0.6, 0.1);
    command.mirror = true;
    return command;
  };
  // Cuts at x = 0.5 and -0.5 turn the roof into three plates, two more than before.
  EXPECT_EQ(done(box(), roof_work(Command::SPLIT, 0.5, 0)).faces.size(), 8u);
  EXPECT_EQ(done(box(), roof_work(Command::SPLIT, 0, 0)).faces.size(), 7u) << "its own mirror image";
  EXPECT_NEAR(volume(done(box(), roof_work(Command::RECESS, 0, 0.3))), 8 - 0.4 * 0.6 * 0.1, 1e-9);
  // The recess spans x from 0.3 to 0.7 and its image from -0.7 to -0.3, so they stay apart and
  // both are cut.
  EXPECT_NEAR(volume(done(box(), roof_work(Command::RECESS, 0.5, 0.3))), 8 - 2 * 0.4 * 0.6 * 0.1, 1e-9);
  // At 0.1 the outline spans -0.1 to 0.3 and its image -0.3 to 0.1. They overlap without
  // coinciding, which can be neither one pocket nor two.
  EXPECT_EQ(edit(box(), roof_work(Command::RECESS, 0.1, 0.3)).error,
            "加工轮廓与它的镜像重叠。可移离中线、对准中线，或关闭镜像。");

  // The bevels on both sides take after the same kind of plate.
  Free::Mesh mesh = box();
  // The roof gets other steel than the sides, so the two bevels would differ if one took after the
  // roof and the other after its side.
  for (Free::Mesh::Loop& face : mesh.faces) face.steel = Steel{.mm = face.id == ROOF ? 20.0 : 80.0};
  const Free::Mesh bevelled =
      done(mesh,
           {.kind = Command::BEVEL, .mirror = true, .edge = edge(mesh, {1, 1, -2}, {1, 1, 2}), .width = 0.1});
  ASSERT_EQ(bevelled.faces.size(), 8u);
  EXPECT_EQ(bevelled.faces[6].steel, bevelled.faces[7].steel);
}

TEST(StructureOperations, CutsWheelArches) {
  const Free::Mesh mesh = box();
  const auto arch = [&](int style, const Box& bounds, bool mirror = true) {
    return StructureOperations::wheel_clearance(mesh, bounds, 1, style, 1, mirror);
  };
  // Inside the box this wheel takes up 0.4 across, 0.5 up from the floor and 1 along, so 0.2 on
  // each side.
  const Box wheel{{0.6, -0.1, -0.5}, {1.2, 0.5, 0.5}};
  for (int style = 0; style < 5; ++style) {
    const Edit cut = arch(style, wheel);
    ASSERT_TRUE(cut) << cut.error;
    EXPECT_LT(open_length(cut.mesh), 1e-9);
    // No style may cut more than the wheel's own box on both sides, which leaves at least 7.6, and
    // each must cut more than 0.24 in all, which leaves less than 7.76.
    EXPECT_GT(volume(cut.mesh), 8 - 2 * 0.4 * 0.5);
    EXPECT_LT(volume(cut.mesh), 8 - 2 * 0.4 * 0.3);
    // Ids below mesh.next belong to plates that were there before. The new ones must lie in zone 2
    // or 3.
    for (const auto& face : cut.mesh.faces)
      EXPECT_TRUE(face.id < mesh.next || face.zone == 2 || face.zone == 3);
  }
  EXPECT_NEAR(volume(arch(4, wheel).mesh), 8 - 2 * 0.4 * 0.47692, 0.0001);
  EXPECT_EQ(arch(0, {{2, 0, 0}, {3, 1, 1}}).error, "避让范围未与车体相交，请检查深度和位置。");
  // The bounds swallow the whole box apart from a slice 9 mm thick at x = -1, too little to be a
  // valid structure.
  EXPECT_EQ(arch(4, {{-0.991, -3, -4}, {5, 9, 4}}, false).error, "这次切削会留下无效结构，原结构已保留。");
}

// Whatever a player does, the structure stays closed or the edit is refused.
class Player {
 public:
  explicit Player(int seed) : random_(seed) {}

  // Fills in the fields for all kinds at once, whichever kind is drawn, and aims them at one
  // random face and one of its edges. Many commands make no sense and are meant to be refused. The
  // mesh needs at least one face.
  Command next(const Free::Mesh& mesh) {
    // NOTCH is listed twice, so it is drawn 2 times in 11 and the others once.
    constexpr std::array KINDS{Command::TRANSFORM, Command::REMOVE, Command::SPLIT,  Command::OPENING,
                               Command::INSET,     Command::RAISE,  Command::RECESS, Command::NOTCH,
                               Command::NOTCH,     Command::BEVEL,  Command::ARCH};
    const auto& face = mesh.faces[pick(mesh.faces.size())];
    const int corner = pick(face.indices.size());
    // The remainder joins the last corner back to the first, so the closing edge can be picked as
    // well.
    const int from = face.indices[corner], to = face.indices[(corner + 1) % face.indices.size()];
    const auto piece = Free::fragments(mesh.polygon(face))[0];
    const Vec3 size{real(0.05, 0.5), real(0.05, 0.5), real(0.05, 0.5)};
    Command command{.kind = KINDS[pick(KINDS.size())], .mirror = pick(3) == 0};
    command.vertices = {from, to};
    command.pose = at(Vec3(real(-0.04, 0.04), real(-0.04, 0.04), real(-0.04, 0.04)));
    command.ids = {face.id};
    command.id = face.id;
    // The point lies between the middle of the fragment and its first corner, going at most nine
    // tenths of the way, so it does not land on the corner itself.
    command.point = lerp(Free::center(piece), piece[0], real(0, 0.9));
    command.form = pick(5);
    command.size = {size.x, size.y};
    command.angle = pick(2) ? 0 : real(-90, 90);
    command.depth = size.z;
    command.taper = real(0.4, 1);
    // Smaller index first, the same order that the helper edge gives.
    command.edge = {std::min(from, to), std::max(from, to)};
    command.width = real(0.01, 0.1);
    command.segments = 1 + pick(3);
    command.bounds = Box::around(command.point, size * 2.0);
    return command;
  }

 private:
  // The count must not be zero, as it is the divisor of the remainder.
  int pick(std::size_t count) { return int(random_() % count); }
  double real(double low, double high) { return std::uniform_real_distribution<double>(low, high)(random_); }

  // Each draw moves this state on, so adding or removing one in next changes the rest of the
  // script for the same seed.
  std::mt19937 random_;
};

TEST(StructureOperations, StayClosedThroughLongScripts) {
  const Dict stepped = sample_hull();
  Dict turret{{"form", 5},     {"width", 1.8},  {"length", 1.9},
              {"height", 0.8}, {"armor", 60.0}, {"cast", Cast::defaults(5)}};
  // The starts are the plain box, the stepped hull and a cast turret, the last two converted from
  // their panels.
  const std::array starts{
      box(), Free::from_legacy(Hull::panel_pieces(Hull::segments(stepped)), stepped),
      Free::from_legacy(Hull::panel_pieces(ArmorSolids{Hull::turret_solid(turret)}), turret)};
  int edits = 0;
  for (int seed = 0; seed < 9; ++seed) {
    // Nine seeds over three starts give each shape three different scripts.
    Free::Mesh mesh = starts[seed % starts.size()];
    Player player(seed);
    for (int step = 0; step < 50; ++step) {
      const Command command = player.next(mesh);
      Edit result = edit(mesh, command);
      // A refused edit leaves the mesh as it was, and the next command is drawn for that same
      // mesh.
      if (!result) continue;
      // The first leak ends the test, as later steps would only build on a broken mesh. Seed and
      // step say how to get back to it.
      ASSERT_LT(open_length(result.mesh), 1e-9)
          << "seed " << seed << " step " << step << " kind " << command.kind;
      mesh = std::move(result.mesh);
      ++edits;
    }
    // The mesh must also pass validation in its recorded form, not just be closed.
    EXPECT_TRUE(Free::validate(Dict{{"mesh", Free::record(mesh)}}));
  }
  // Of the 450 commands more than 200 must be accepted, otherwise the test could pass by refusing
  // nearly everything.
  EXPECT_GT(edits, 200);
}

}  // namespace
}  // namespace tess
