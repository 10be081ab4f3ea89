/*
 * Paints a small made-up vehicle with liveries and checks which parts take the paint, which keep
 * their own, and that all of it can be undone. The fixture builds a hull, a turret, running gear
 * and an antenna; a Coat collects its targets from them when it is constructed, and apply() then
 * changes or restores their materials. Marks and visibility are therefore set before the Coat is
 * made. Materials are mostly compared by reference, which works because equal requests yield the
 * same object.
 */
#include <gtest/gtest.h>

#include "engine/render/shapes.hpp"
#include "engine/scene/marks.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/livery_catalog.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/outfit/decoration_art.hpp"
#include "vehicle/model/paint/livery_art.hpp"
#include "vehicle/model/running/track_wheel_art.hpp"
#include "vehicle/outside/addon_catalog.hpp"

namespace tess {
namespace {

using LiveryArt::Kind;

// A hull with a turret, and one of everything that can be painted or must not be.
struct LiveryArtTest : testing::Test {
  static MaterialRef steel(std::string_view color) {
    return Geometry::finish(hex_color(color), "assets/finish/coated-steel.png", 1.17, 0.3, 0.61, false);
  }
  // A paint can sit on the node or within the mesh; the fixture has parts of both sorts, since a
  // livery has to cover either.
  MeshNode& add(Node& parent, std::string_view name, const MaterialRef& over, const MaterialRef& own = {}) {
    return Geometry::mesh(parent, name, Mesh::make(Shapes::box(Vec3(1)), own), over);
  }
  // Runs after the member initializers below, so the turret and the wheel already exist here.
  LiveryArtTest() {
    turret.set_position({0, 1, 0});
    wheel.marks().set(ArtMarks::WHEEL, true);
    antenna_paints = DecorationArt::build(turret, "dec039", {}, Addons::spec("dec039")->size);
  }
  // One entry per surface in the order of the scene, so two lists can be compared as long as no
  // node is added in between.
  std::vector<MaterialRef> shown() {
    std::vector<MaterialRef> all;
    for (const Drawable* node : root.below<Drawable>())
      for (int i = 0; i < node->shown_mesh()->size(); ++i) all.push_back(node->active_material(i));
    return all;
  }
  // Falls back to the first preset if none is of the wanted sort.
  static const LiveryCatalog::Preset& livery(bool patterned) {
    for (const LiveryCatalog::Preset& preset : LiveryCatalog::presets())
      if ((preset.pattern != "solid") == patterned) return preset;
    return LiveryCatalog::presets()[0];
  }

  // Must stay the first of the nodes: members are initialized in the order of declaration, and
  // each one below is added to a node above it.
  Node3D root;
  Node3D& shell = root.add<Node3D>("Exterior");
  Node3D& side = root.add<Node3D>("Left running gear");
  MeshNode& hull = add(shell, "Hull armor", steel("777d63"));
  MeshNode& own = add(shell, "Own paint", {}, steel("777d63"));
  MeshNode& dark = add(shell, "Dark", steel("3a3c38"));
  MeshNode& layer = add(shell, "Armor layer", Geometry::material({0.1, 0.1, 0.1}));
  Node3D& turret = shell.add<Node3D>("Turret 2");
  MeshNode& roof = add(turret, "Turret shell", steel("6c7563"));
  MeshNode& wheel = add(side, "Wheel assembly", {}, TrackWheelArt::paint());
  MeshNode& arm = add(side, "Arm", Geometry::material(hex_color("787762"), 0.22));
  std::vector<MaterialRef> antenna_paints;
};

TEST_F(LiveryArtTest, PaintsEachBodyAndPutsAllBack) {
  layer.marks().set(ArtMarks::ARMOR_LAYER, true);
  MeshNode& badge = add(hull, "Badge", steel("777d63"));
  badge.marks().set(LiveryArt::EXCLUDED, true);
  // A hidden wheel has to be painted all the same, as checked below.
  wheel.set_visible(false);
  const std::vector<MaterialRef> before = shown();
  const LiveryArt::Coat coat({.shell = shell, .bodies = {{&turret, 2}}, .running_sides = {&side}});

  const LiveryCatalog::Preset &first = livery(true), &second = livery(false);
  // The turret is registered as body 2, so the entry for host "2" gives it the second livery;
  // everything else takes the first.
  coat.apply({{"id", first.id}, {"wear", 2.0}, {"hosts", Dict{{"2", second.id}}}});
  for (const MeshNode* node : {&hull, &own, &layer, &arm}) {
    EXPECT_TRUE(LiveryArt::is_finish(node->active_material(0))) << node->name();
    EXPECT_EQ(node->active_material(0)->name, first.id) << node->name();
  }
  EXPECT_EQ(roof.material, LiveryArt::finish(second.id, 2));  // shared by all that look alike
  EXPECT_EQ(wheel.active_material(0)->name, first.id);
  // The wheel takes the livery's name but keeps a material of its own kind.
  EXPECT_FALSE(LiveryArt::is_finish(wheel.active_material(0)));
  EXPECT_EQ(dark.material, steel("3a3c38"));
  // The badge hangs on the painted hull; only its mark keeps it out.
  EXPECT_EQ(badge.material, steel("777d63"));
  const auto mount = std::ranges::find_if(
      antenna_paints, [](const MaterialRef& paint) { return paint->name.starts_with("MAT_DEC01"); });
  ASSERT_NE(mount, antenna_paints.end());
  // The antenna stands on the turret, so its mount follows the second livery, not the first. The
  // color is written into the existing material, so the reference found above sees it.
  EXPECT_EQ(std::get<Color>((*mount)->get("mount_livery")), second.colors[0].lightened(0.14));

  // Empty settings take the livery off: materials, node inputs and the mount's color all return to
  // their first state.
  coat.apply({});
  EXPECT_EQ(shown(), before);
  EXPECT_TRUE(hull.inputs.empty());
  EXPECT_EQ(std::get<Color>((*mount)->get("mount_livery")), (Color{1, 1, 1}));
}

TEST_F(LiveryArtTest, PatternsStayOnWhatTurns) {
  turret.set_yaw(30);
  roof.set_position({0, 0.2, 0});
  const LiveryArt::Coat coat({.shell = shell, .bodies = {{&turret, 2}}, .height = 0.6});
  for (const auto& target : coat.targets()) {
    if (target.node != &roof) continue;
    // The frame holds the roof's place within the turret and leaves out the yaw of 30; otherwise
    // the pattern would slide over the armour as the turret turns.
    EXPECT_EQ(target.frame, at({0, 0.2, 0}));  // whichever way it looks
    // The given 0.6 and the turret's 1.0 above the hull; the roof's own 0.2 is not in it.
    EXPECT_NEAR(target.height, 1.6, 1e-9);
    return;
  }
  // Reached only if the roof was not among the targets.
  FAIL();
}

TEST_F(LiveryArtTest, ScorchesACopy) {
  const MaterialRef paint = LiveryArt::finish(livery(true).id, 1), burnt = LiveryArt::scorched(paint, 0.58);
  EXPECT_EQ(burnt, LiveryArt::scorched(paint, 0.58));
  EXPECT_EQ(std::get<double>(burnt->get("paint_scorch")), 0.58);
  // The original must stay unburnt, because other parts may share it.
  EXPECT_EQ(std::get<double>(paint->get("paint_scorch")), 0);
}

}  // namespace
}  // namespace tess
