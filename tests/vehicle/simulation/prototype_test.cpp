/*
 * Tests that a prototype built ahead of time makes later vehicles of the same blueprint cheap
 * without making them different. PrototypeTest::build() runs the task to its end, and Look then
 * records what a vehicle shows and collides with, so that vehicles can be compared. Two vehicles
 * of the prepared blueprint must share their meshes, and one of a blueprint without a prototype
 * must look the same.
 */
#include "vehicle/model/prototype.hpp"

#include "engine/system/workers.hpp"
#include "vehicle/simulation/field.hpp"

namespace tess {
namespace {

// What is seen of it and what can be touched, in the tree's order.
struct Look {
  std::vector<std::tuple<std::string, Transform, Box>> parts;
  // Kept as addresses: equal ones prove that a mesh is shared, where equal contents could have
  // been made twice.
  std::vector<const Mesh*> meshes;
  std::vector<Shape> shapes;
  std::size_t faces = 0, tiles = 0;

  explicit Look(Vehicle& vehicle)
      : faces(vehicle.armor.surfaces().size()), tiles(vehicle.armor.tiles().size()) {
    vehicle.walk([&](Node& node) {
      if (const auto* drawn = dynamic_cast<const Drawable*>(&node)) {
        const Mesh* mesh = drawn->shown_mesh();
        // Poses are relative to the vehicle, so where it stands makes no difference.
        parts.emplace_back(node.name(), drawn->relative_to(vehicle), mesh ? mesh->bounds() : Box());
        meshes.push_back(mesh);
      }
    });
    for (const Collider* collider : vehicle.colliders()) shapes.push_back(collider->shape());
  }
};

struct PrototypeTest : testing::Test, Field {
  PrototypeTest() {
    tree.stages.draw = [] {};
  }  // somebody watches

  void build(const Blueprint& blueprint) {
    const Task task = build_prototype(tree.top(), blueprint.context);
    while (task.running()) {
      tree.frame(SceneTree::STEP);
      // Waits for the work given to other threads, so that the next frame can go on with its
      // results.
      Workers::finish();
    }
  }
};

TEST_F(PrototypeTest, LeavesNothingToMakeForOthersAndChangesNone) {
  for (const char* stem : {"breakthrough_tank_avm", "security_tank_b"}) {
    SCOPED_TRACE(stem);
    const Dict design = sample(stem);
    // Compiled twice from one design, so that only the first has a context with a prototype in it.
    const Blueprint one = Compiler::compile(design), other = Compiler::compile(design);
    build(one);
    const auto first = Vehicle::prepare(one), second = Vehicle::prepare(one), plain = Vehicle::prepare(other);
    const Look look(*first), twin(*second), at_once(*plain);
    EXPECT_GT(look.parts.size(), 100);
    ASSERT_EQ(look.meshes.size(), twin.meshes.size());
    for (std::size_t i = 0; i < look.meshes.size(); ++i)
      EXPECT_EQ(look.meshes[i], twin.meshes[i]) << std::get<0>(look.parts[i]) << " is made again";
    EXPECT_EQ(look.shapes, twin.shapes);
    EXPECT_EQ(look.parts, at_once.parts);
    // Between the two blueprints only the number of shapes is compared, not the shapes themselves
    // as between the twins.
    EXPECT_EQ(look.shapes.size(), at_once.shapes.size());
    EXPECT_EQ(look.faces, at_once.faces);
    EXPECT_EQ(look.tiles, at_once.tiles);
  }
}

TEST_F(PrototypeTest, MayEndAtAnyTime) {
  // Stops after 0, 2, 4 up to 10 frames. At 0, 4 and 8 the screen is freed first, which must end
  // the task; at 2, 6 and 10 the task may still be under way when the blueprint goes.
  for (int frames = 0; frames < 12; frames += 2) {
    Dict design = sample("offensive_tank");
    Blueprint blueprint = Compiler::compile(design);
    auto& screen = tree.add<Node>("Screen");
    const Task task = build_prototype(screen, blueprint.context);
    for (int i = 0; i < frames; ++i) tree.frame(SceneTree::STEP);
    if (frames % 4 == 0) {  // the screen goes, and then the design; or the design alone
      screen.free();
      EXPECT_FALSE(task.running());
    }
    // The design changes after it was compiled, and the blueprint must still give a vehicle.
    design.dict("hull").set("length", 9.0);
    EXPECT_GT(tree.top().add(Vehicle::prepare(blueprint)).mass(), 1000);
    blueprint = {};
    tree.frame(SceneTree::STEP);
  }
}

}  // namespace
}  // namespace tess
