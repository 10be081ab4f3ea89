/*
 * Puts changed structures into whole vehicles and checks what becomes of the parts on them.
 * Plan::stage takes a design, a host and its new structure, and returns a new design with the
 * affected parts and the change in mass and volume, or an error. The helpers cut and stage lead
 * there from a mesh edit or a reshaped hull and pass errors on as a plan, so that a test can treat
 * all results alike. Where parts stand is compared through pose, before and after.
 */
#include "workshop/planning/structural_plan.hpp"

#include <gtest/gtest.h>

#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/structure_operations.hpp"
#include "workshop/planning/hull_templates.hpp"
#include "workshop/planning/shape_operations.hpp"

namespace tess {
namespace {

using StructureOperations::Command;

bool loads(const Dict& design) {
  return !Design::decode(design.copy()).empty();
}

// The error comes first, without a line break, then one line for each affected part. A plan
// without an error thus gives just the list, which one test compares word for word.
std::string all(const EngineeringPlan& plan) {
  std::string texts = plan.error;
  for (const std::string& text : plan.affected) texts += text + "\n";
  return texts;
}

// The largest face of a zone, with a point on it.
struct Target {
  int id = 0;
  Vec3 point{0.0};
};
// A piece's face is the zone here, and its panel the id of the face in the mesh. Of equally large
// pieces the first one wins; a zone without pieces leaves id 0 and the origin.
Target face_of(const Free::Mesh& mesh, int zone) {
  Target best;
  double largest = 0;
  for (const ArmorPanel& piece : Plan::editable_pieces(mesh)) {
    const auto surface = Armor::area_center(piece.points, false);
    if (piece.face != zone || surface.area <= largest) continue;
    largest = surface.area;
    best = {piece.panel, surface.center()};
  }
  return best;
}

// Fills in both ways of choosing a target: the largest face with a point on it, and the ids of all
// faces in the zone. They come from the very mesh that is then edited, so they fit it. Parts have
// no motion to follow here, unlike in stage below.
EngineeringPlan cut(const Dict& design, int host, Command command, int zone) {
  const Dict structure = DesignContext(design).structure(host);
  const Free::Mesh mesh = Plan::edit_mesh(structure, host);
  const Target target = face_of(mesh, zone);
  command.id = target.id;
  for (const Free::Mesh::Loop& face : mesh.faces)
    if (face.zone == zone) command.ids.push_back(face.id);
  command.point = target.point;
  const auto edited = StructureOperations::edit(mesh, command);
  if (!edited) return {.error = edited.error};
  return Plan::stage(design, host, Plan::free_shape(structure, edited.mesh));
}

// Hands over the motion with the shape, so that parts can be carried along with the points they
// stand on.
EngineeringPlan stage(const Dict& design, int host, const Plan::Shaped& shaped) {
  if (!shaped) return {.error = shaped.error};
  return Plan::stage(design, host, shaped.shape, shaped.motion);
}

// Whatever the tools do to whatever vehicle, the game can read it again, and no part is lost.
TEST(StructuralPlan, EveryResultLoadsAgain) {
  std::vector<Dict> designs{battle_tank()};
  for (const Samples::Sample& one : Samples::SAMPLES) designs.push_back(Samples::read(one.id)->design);
  for (int i = 0; i < int(Plan::TEMPLATE_NAMES.size()); ++i) designs.push_back(Plan::hull_template(i));
  int staged = 0;
  for (const Dict& design : designs) {
    // The plan must build a design of its own. As Dicts share their contents, a careless write
    // would reach the original, and the hash would tell.
    const std::uint64_t untouched = design.hash();
    for (const int host : DesignContext(design).hosts()) {
      const Dict structure = DesignContext(design).structure(host);
      Dict sections = structure.copy();
      // Replaces everything under engineering, so the structure is described by sections alone and
      // a mesh it may have had is gone.
      sections.set("engineering", Dict{{"sections", Plan::seed_sections(structure, host)}});
      const Dict free = Plan::free_shape(structure, Plan::edit_mesh(structure, host));
      std::map<std::string, EngineeringPlan> plans{
          {"sections", Plan::stage(design, host, sections, {.rebuilt = true})},
          {"larger", stage(design, host, Plan::resize(free, host, {1.08, 1.05, 1.1}))},
          {"raised", cut(design, host, {.kind = Command::RAISE, .size = {0.4, 0.4}, .depth = 0.2}, 0)},
          {"split", cut(design, host, {.kind = Command::SPLIT}, 2)},
          {"opened", cut(design, host, {.kind = Command::REMOVE}, 0)}};
      if (host == 0)
        plans["longer"] = stage(design, 0, Plan::reshape_end(free, {.extension = 0.3, .rake = 8}));
      for (const auto& [name, plan] : plans) {
        SCOPED_TRACE(name + " host " + std::to_string(host) + " of " + design.text("name") + "\n" +
                     all(plan));
        // A tool may refuse a vehicle, and that is no failure. The count at the end makes sure
        // that enough plans went through for the test to mean something.
        if (!plan) continue;
        ++staged;
        EXPECT_TRUE(loads(plan.design));
        for (const char* list : {"optics", "armor", "accessories", "hatches"})
          EXPECT_EQ(plan.design.array(list).size(), design.array(list).size());
      }
    }
    EXPECT_EQ(design.hash(), untouched);
  }
  EXPECT_GT(staged, 150);
}

// ---- What stands on the surface

Transform pose(const Dict& design, std::string_view list, int index) {
  const auto frames = Plate::frames(design, true);
  const Dict part = design.array(list).dict(index);
  return list == "accessories" ? Addons::pose(part, *frames, design) : Plate::pose(part, *frames);
}

TEST(StructuralPlan, KeepsPartsInPlaceWhenTheSurfaceStays) {
  for (const Samples::Sample& one : Samples::SAMPLES) {
    const Dict design = Samples::read(one.id)->design;
    for (const int host : DesignContext(design).hosts()) {
      SCOPED_TRACE(std::string(one.stem) + " " + std::to_string(host));
      const Dict structure = DesignContext(design).structure(host);
      const Dict mesh = Plan::free_shape(structure, Plan::edit_mesh(structure, host));
      // Structures that are a free mesh already come back unchanged, and staging them would be
      // refused as no change.
      if (mesh == structure) continue;
      const auto plan = Plan::stage(design, host, mesh);
      EXPECT_NEAR(plan.volume, 0, 0.25);
      for (const char* list : {"armor", "accessories", "optics"}) {
        for (int i = 0; i < int(design.array(list).size()); ++i) {
          const Transform was = pose(design, list, i), is = pose(plan.design, list, i);
          // The shape is the same but its faces are new, so each part has to find its place again:
          // within 1 mm, and with its normal turned by no more than about 8 degrees.
          EXPECT_LT(distance(was.origin, is.origin), 0.001) << list << " " << i;
          EXPECT_GT(dot(was.basis[2], is.basis[2]), 0.99) << list << " " << i;
        }
      }
    }
  }
}

// A section-built hull with a plate, a box, a device and a hatch on its roof, and a plate on its left side.
struct LadenHull {
  Dict design = Plan::hull_template(2);

  LadenHull() {
    const auto frames = *Plate::frames(design);
    const MountSpot roof = spot_near(frames, {0.9, 2, 2}, 0, 0), side = spot_near(frames, {-2, 0, 2}, 0, 2);
    // The order counts: armor 0 is the plate on the roof and armor 1 the one on the left side, and
    // the tests rely on these numbers.
    for (const MountSpot& spot : {roof, side}) {
      Dict armor = Plate::preset(0);
      armor.merge({{"width", 0.3}, {"height", 0.3}, {"thickness", 20.0}});
      Plate::attach(armor, *spot.frame, spot.point);
      design.array("armor").push(armor);
    }
    Mounts::add_accessory(design, "crate", spot_near(frames, {-0.7, 2, 2.2}, 0, 0));
    design.array("optics").push(Observation::recommend(design, 2, {-0.9, 1, 1.5}, 0));
    Dict hatch = Hatch::defaults("hatch_round");
    hatch.merge({{"width", 0.5}, {"length", 0.5}, {"p", numbers(Vec3(0.2, 0.71, 2.1))}});
    WeaponLayout::insert(design, "hatches", hatch);
  }
  // Shares its contents with the design, so copy it before changing anything.
  Dict hull() const { return design.dict("hull"); }
};

TEST(StructuralPlan, CarriesPartsAlongWithSections) {
  const LadenHull laden;
  const Dict next = laden.hull().copy();
  // Raises the roof by 0.3 and widens the hull by 0.2, which is 0.1 on each side. Parts on the
  // roof must therefore rise by 0.3, and the plate on the left must move to x - 0.1. Section is a
  // handle, so setting it changes next.
  for (Dict section : records(next.dict("engineering"), "sections")) {
    section.set("top", section.real("top") + 0.3);
    section.set("upper", section.real("upper") + 0.2);
    section.set("lower", section.real("lower") + 0.2);
  }
  const auto plan = Plan::stage(laden.design, 0, next);
  // Also fixes the order of the report: optics, armor, accessories, hatches.
  EXPECT_EQ(all(plan),
            "棱镜式驾驶员潜望镜 · 跟随安装面\n附加装甲 #1 · 跟随安装面\n附加装甲 #2 · 跟随安装面\n"
            "木制储物箱 · 跟随安装面\n圆形单开舱门 · 底座和开口随动\n");
  const auto way = [&](const char* list, int index) {
    return pose(plan.design, list, index).origin - pose(laden.design, list, index).origin;
  };
  EXPECT_NEAR(way("armor", 0).y, 0.3, 1e-6);
  EXPECT_NEAR(way("armor", 1).x, -0.1, 0.01);
  EXPECT_NEAR(way("accessories", 0).y, 0.3, 1e-6);
  EXPECT_NEAR(way("optics", 0).y, 0.3, 1e-6);
  // The hatch must still fit the raised roof, or it would have no layout.
  EXPECT_EQ(Hatch::layouts(plan.design, 0)->size(), 1u);
  EXPECT_GT(plan.mass, 200);
  EXPECT_GT(plan.volume, 4);
}

TEST(StructuralPlan, NamesAndKeepsWhatLosesItsSurface) {
  const LadenHull laden;
  // Takes away all faces of the roof. The plate on the side keeps its surface and so must not be
  // named.
  const auto opened = cut(laden.design, 0, {.kind = Command::REMOVE}, 0);
  const std::string texts = all(opened);
  EXPECT_NE(texts.find("附加装甲 #1 · 安装面已变化"), std::string::npos) << texts;
  EXPECT_NE(texts.find("圆形单开舱门 · 需重新吸附"), std::string::npos) << texts;
  EXPECT_EQ(texts.find("附加装甲 #2"), std::string::npos) << texts;
  // The plate isn't deleted but marked, and keeps its last pose.
  EXPECT_TRUE(opened.design.array("armor").dict(0).dict("mount").flag("surface_missing"));
  for (const char* list : {"armor", "accessories"}) {  // they stay where they were
    const Transform was = pose(laden.design, list, 0), is = pose(opened.design, list, 0);
    EXPECT_LT(distance(was.origin, is.origin), 1e-6);
    EXPECT_GT(dot(was.basis[1], is.basis[1]), 0.9999);
  }
}

TEST(StructuralPlan, RefusesWhatIsNoChangeOrNoVehicle) {
  const Dict design = Plan::hull_template(0);
  const Dict hull = design.dict("hull");
  const Free::Mesh mesh = Plan::edit_mesh(hull, 0);
  // With all its faces open the hull encloses nothing.
  Free::Mesh bare = mesh;
  for (Free::Mesh::Loop& face : bare.faces) face.open = true;
  // Copied before the loop fills it, since the sections would otherwise be added to the design as
  // well. The loop stops at 129, one more than allowed.
  const Dict crowded = hull.copy();
  Array sections = crowded.dict("engineering").array("sections");
  while (sections.size() <= 128)
    sections.push(Free::section(int(sections.size()) + 1, sections.size(), 0, 1, 1, 1));

  EXPECT_EQ(Plan::stage(design, 0, hull.copy()).error, "没有需要提交的结构变化。");
  // A host that the design doesn't have gets the same answer as a structure without changes.
  EXPECT_EQ(Plan::stage(design, 99, hull).error, "没有需要提交的结构变化。");
  const char* invalid = "该操作会留下无效装甲或过小的封闭轮廓。";
  EXPECT_EQ(Plan::stage(design, 0, Plan::free_shape(hull, bare)).error, invalid);
  EXPECT_EQ(Plan::stage(design, 0, crowded).error, invalid);
}

}  // namespace
}  // namespace tess
