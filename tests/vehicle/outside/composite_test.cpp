/*
 * Checks the solids built from composite armour: layers, cuts, reliefs, supports, linings and
 * mirrored copies. Most tests put a module of 0.6 by 0.3 in the middle of a face and compare its
 * volume or mass with a sum done by hand. In a layout, z runs outwards from the face; covers are
 * the casings and solids the layers inside them. A random run at the end looks for shapes that
 * fail to close.
 */
#include "vehicle/outside/composite.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/cast.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

// The shell is the thickness in mm of each of the two skins; the layers lie between them from the
// armour outwards.
Dict scheme(double shell, std::initializer_list<std::pair<const char*, double>> layers) {
  Array list;
  for (const auto& [material, mm] : layers) list.push(Dict{{"material", material}, {"mm", mm}});
  return {{"name", "test"}, {"shell", shell}, {"layers", list}};
}
// Without a shell the plate is one solid, which keeps the expected volumes simple.
Dict steel(double mm) {
  return scheme(0, {{"rolled", mm}});
}

class CompositeArmor : public testing::Test {
 protected:
  // The frames are built on first use and then kept, so a test has to change the design before its
  // first call. The face must exist.
  const MountFrame& face(int zone, int host = 0) {
    if (!frames) frames = Plate::frames(design, true);
    return *std::ranges::find_if(
        *frames, [&](const MountFrame& frame) { return frame.face == zone && frame.host == host; });
  }
  // In the middle of a face, changed before it is measured.
  Dict module(const MountFrame& frame, const Dict& layers,
              std::initializer_list<std::pair<Key, Value>> changes = {}, int shape = 0, bool inside = false,
              bool fit = true) {
    // The changes and the size go in before attach, so the module is placed in its final form.
    Dict part = Composite::make(layers, shape, inside, fit);
    part.dict("composite").merge(Dict(changes));
    part.set("width", 0.6);
    part.set("height", 0.3);
    Plate::attach(part, frame, frame.to_vehicle(frame.rect.center()), true, 0);
    return part;
  }
  Shared<Composite::Layout> layout(const Dict& part) const { return Composite::layout(design, part); }

  Dict design{{"hull", sample_hull()}};
  Shared<MountFrames> frames;
};

// On a closed surface the area vectors of the triangles cancel out; a missing or flipped triangle
// leaves a rest. The volume inside the faces must also match the one stored.
void expect_closed(const Composite::Run& run) {
  Vec3 gap{0.0};
  for (std::size_t i = 0; i < run.faces.size(); i += 3)
    gap += area_vector(std::span(run.faces).subspan(i, 3));
  EXPECT_LT(length(gap), 1e-9);
  EXPECT_NEAR(moments(run.faces).volume, run.volume, 1e-12);
}

TEST_F(CompositeArmor, SortsAndNamesModules) {
  const Dict plain = Composite::make(steel(20), 0, false, true);
  EXPECT_EQ(Composite::page(plain), "add_armor");
  // A shell of its own makes it a composite, while an air layer makes it spaced armour.
  EXPECT_EQ(Composite::page(Composite::make(scheme(6, {{"rolled", 20}}), 0, false, true)), "composite");
  EXPECT_EQ(Composite::page(Composite::make(scheme(0, {{"rolled", 9}, {"air", 9}}), 0, true, true)),
            "spaced_armor");
  // A gap of 4 mm still counts as lying on the armour, 5 mm as spaced.
  plain.dict("composite").set("gap", 0.004);
  EXPECT_EQ(Composite::page(plain), "add_armor");
  plain.dict("composite").set("gap", 0.005);
  EXPECT_EQ(Composite::page(plain), "spaced_armor");
  EXPECT_EQ(Composite::label(Composite::make(steel(20), 3, true, true)), "内置 · 圆弧形 #0");
}

TEST_F(CompositeArmor, LayersLieOnTheArmour) {
  const auto made = layout(module(face(3), scheme(5, {{"rolled", 20}, {"air", 30}, {"ceramic", 10}})));
  ASSERT_TRUE(made);
  // The air splits the stack into two casings: 5 + 20 = 25 mm below it and 10 + 5 = 15 mm above.
  ASSERT_EQ(made->covers.size(), 2u);
  ASSERT_EQ(made->solids.size(), 4u);  // two skins, steel, ceramic
  const double area = 0.6 * 0.3;
  EXPECT_NEAR(made->covers[0].volume, area * 0.025, 1e-9);
  EXPECT_NEAR(made->covers[1].volume, area * 0.015, 1e-9);
  EXPECT_NEAR(made->bounds.low.z, Composite::SKIN_GAP, 1e-9);
  // The full height is 5 + 20 + 30 + 10 + 5 = 70 mm, air included.
  EXPECT_NEAR(made->bounds.high.z, Composite::SKIN_GAP + 0.07, 1e-9);
  // The two skins count as steel: 10 + 20 = 30 mm, which with 10 mm of ceramic weighs 0.18 * 271.5
  // = 48.87. The rating adds up the same thicknesses.
  EXPECT_NEAR(made->mass, area * (0.03 * 7850 + 0.01 * 3600), 1e-6);
  const Vec3 rating = Materials::find("rolled")->rating * 30.0 + Materials::find("ceramic")->rating * 10.0;
  EXPECT_LT(distance(made->rating, rating), 1e-9);
  EXPECT_EQ(made->reserved, 0);
  for (const auto& solid : made->solids) {
    expect_closed(solid);
    EXPECT_TRUE(inside(std::span(solid.cells).subspan(0, 5), solid.convexes[0][0], 1e-9));
  }
}

TEST_F(CompositeArmor, CutsGrooveOrGoThrough) {
  const double whole = 0.6 * 0.3 * 0.04;
  const auto volume = [&](std::initializer_list<Value> cuts) {
    const auto made = layout(module(face(3), steel(40), {{"cuts", Array(cuts)}}));
    // If nothing is left of a module it has no layout, which counts as volume 0 here.
    return made ? made->volume / whole : 0;
  };
  // A cut holds its centre, its size as a share of the module, and an optional depth in mm.
  // Without a depth, or with the full 40, it goes through and takes 0.5 * 0.5 = 0.25.
  EXPECT_NEAR(volume({Array{0, 0, 0.5, 0.5}}), 0.75, 1e-6);
  EXPECT_NEAR(volume({Array{0, 0, 0.5, 0.5, 40}}), 0.75, 1e-6);
  EXPECT_NEAR(volume({Array{0, 0, 0.5, 0.5, 10}}), 1 - 0.25 * 0.25, 1e-6);
  // The grooves overlap in 0.25 * 0.5 of the area to a depth of 10 of 40 mm. That 0.03125 may be
  // removed only once, which leaves 0.84375.
  EXPECT_NEAR(volume({Array{0, 0, 0.5, 0.5, 10}, Array{0, 0, 0.25, 1, 20}}), 1 - 0.0625 - 0.125 + 0.03125,
              1e-6);
  EXPECT_EQ(volume({Array{0, 0, 1.2, 1.2}}), 0);
}

TEST_F(CompositeArmor, WedgesAndReliefsChangeTheThickness) {
  const Value relief = Array{0, 0.25, 0.5, 0.4, 16};
  const auto made = layout(module(face(3), steel(60), {{"taper", 0.5}, {"relief", relief}}, 1));
  const auto bare = layout(module(face(3), steel(60), {{"taper", 0.5}}, 1));
  // The wedge thins evenly from full to half thickness, so on average it has 0.75 of it.
  EXPECT_NEAR(bare->volume, 0.6 * 0.3 * 0.06 * 0.75, 1e-6);
  EXPECT_NEAR(made->volume - bare->volume, 0.5 * 0.6 * 0.4 * 0.3 * 0.016, 1e-6);
  // A relief of -90 is deeper than the 60 mm plate, but 4 mm are always left standing.
  const auto thin = layout(module(face(3), steel(60), {{"relief", Array{0, 0, 1.4, 1.4, -90}}}));
  EXPECT_NEAR(thin->volume, 0.6 * 0.3 * 0.004, 1e-6);
}

TEST_F(CompositeArmor, StandsOffOnSupports) {
  const auto spaced = [&](double gap, int fixing) {
    return layout(module(face(3), steel(20), {{"gap", gap}, {"fixing", fixing}}));
  };
  // A gap this small needs no support, so there is just the plate's own casing.
  EXPECT_EQ(spaced(0.004, 2)->covers.size(), 1u);
  for (const auto& [fixing, feet] : {std::pair{0, 1u}, {1, 2u}, {2, 4u}}) {
    const auto made = spaced(0.1, fixing);
    ASSERT_EQ(made->covers.size(), 2u);
    const Composite::Run& brace = made->solids.back();
    EXPECT_TRUE(brace.layer->brace);
    EXPECT_EQ(brace.convexes.size(), feet);
    EXPECT_NEAR(brace.bounds.low.z, 0, 1e-9);
    EXPECT_NEAR(brace.bounds.high.z, 0.1, 1e-9);
    EXPECT_NEAR(made->covers[0].bounds.low.z, 0.1 + Composite::SKIN_GAP, 1e-9);
    // The supports carry the plate but add nothing to its protection.
    EXPECT_NEAR(made->rating.x, 20, 1e-9);
  }
}

TEST_F(CompositeArmor, LinesTheCabin) {
  const Dict part = module(face(3), steel(20), {{"cuts", Array{Array{0, 0, 0.5, 0.5, 10}}}}, 0, true);
  const auto made = layout(part);
  ASSERT_TRUE(made);
  // The whole volume of a lining is taken from the cabin; the module outside reserved nothing.
  EXPECT_NEAR(made->reserved, made->volume, 1e-9);
  const double wall = face(3).armor_mm / 1000;
  // Seen from the outer face the cabin lies at negative z, so the lining starts behind the wall's
  // thickness.
  EXPECT_NEAR(made->bounds.high.z, -wall - Composite::SKIN_GAP, 1e-6);
  part.dict("composite").set("fit", false);
  EXPECT_NEAR(layout(part)->bounds.high.z, -wall - Composite::SKIN_GAP, 1e-6);
}

// Whatever the form and place: closed solids, and layers that fill their casing.
TEST_F(CompositeArmor, FillsItsCasings) {
  Dict turret = WeaponLayout::new_turret();
  // The id is set by hand because the turret goes straight into the array.
  turret.merge({{"form", 5.0}, {"cast", Cast::defaults(5)}, {"id", 3.0}});
  design.set("turrets", Array{turret});
  // A fixed seed makes a failure repeatable.
  Random random(5);
  int made = 0;
  // One context serves all rounds, since the design does not change inside the loop.
  const DesignContext context(design);
  for (int i = 0; i < 300; ++i) {
    // face(0) is called only to build the frames; the comma makes sure that happens before they
    // are read.
    const MountFrame& frame = (face(0), (*frames)[random.whole(0, frames->size() - 1)]);
    Dict part = Composite::make(scheme(4, {{"hard", 16}, {"fiber", 20}}), i % 6, i % 7 == 0, i % 3 != 0);
    part.set("width", random.real(0.1, 3));
    part.set("height", random.real(0.1, 2));
    const Array cut{random.real(-0.5, 0.5), random.real(-0.5, 0.5), random.real(0.1, 0.8),
                    random.real(0.1, 0.8), random.real(0, 60)};
    part.dict("composite").set("cuts", Array{cut});
    if (i % 2) part.dict("composite").set("relief", Array{0, 0, 0.6, 0.5, random.real(-60, 60)});
    const Vec2 at = frame.rect.low + frame.rect.size() * Vec2(random.real(0.2, 0.8), random.real(0.2, 0.8));
    Plate::attach(part, frame, frame.to_vehicle(at), true, random.real(0, 0.05));
    part.set("roll", random.real(-180, 180));
    const auto layout = Composite::layout(context, part);
    // A cut or an awkward place may leave nothing to build; the count at the end keeps this rare.
    if (!layout) continue;
    ++made;
    ASSERT_EQ(layout->covers.size(), 1u);
    expect_closed(layout->covers[0]);
    for (const auto& solid : layout->solids) expect_closed(solid);
    EXPECT_NEAR(layout->volume, layout->covers[0].volume, 1e-9);
    const auto boxes = Composite::boxes(*layout, layout->pose);
    EXPECT_EQ(boxes.size(), layout->covers[0].convexes.size());
  }
  EXPECT_GT(made, 250);
}

TEST_F(CompositeArmor, CoversFacesAndMirrors) {
  const MountFrame& side = face(2);
  Dict part = Composite::make(steel(20), 0, false, true);
  Composite::from_face(part, side, 0.5);
  EXPECT_EQ(part.dict("composite").array("contour").size(), side.polygon.size());
  // Half the size in both directions leaves a quarter of the area.
  const double area = std::abs(signed_area(side.polygon)) / 4;
  EXPECT_NEAR(layout(part)->volume, area * 0.02, 1e-6);

  part.dict("composite").set("cuts", Array{Array{0.2, 0.1, 0.2, 0.2}});
  // Moves the module off centre, so that a copy left unmirrored would show.
  Plate::move(part, *frames, Plate::pose(part, *frames).origin + Vec3(0, 0.05, 0.3));
  Dict copy = part.copy();
  ASSERT_TRUE(Composite::reflect(part, copy, *frames, 0));
  const auto here = layout(part), there = layout(copy);
  EXPECT_NEAR(here->mass, there->mass, 1e-6);
  // The vehicle is mirrored in x, so the centres must agree once one of them changes sign.
  EXPECT_LT(distance(here->pose * here->center * Vec3(-1, 1, 1), there->pose * there->center), 1e-6);
  // Mirroring must write to the copy alone and leave the cuts of the source as they were.
  EXPECT_EQ(part.dict("composite").array("cuts").array(0).real(0), 0.2);
  copy = part.copy();
  EXPECT_FALSE(Composite::reflect(part, copy, *frames, 9));
  // A refused reflection leaves the copy untouched.
  EXPECT_EQ(copy, part);

  Dict turned = part.copy();  // on its plate
  turned.set("yaw", turned.real("yaw") + 60);
  copy = turned.copy();
  ASSERT_TRUE(Composite::reflect(turned, copy, *frames, 0));
  // Turning the module must not lift its mirrored copy off the plate or sink it in.
  EXPECT_NEAR(copy.dict("mount").real("gap"), turned.dict("mount").real("gap"), 1e-6);

  // Faces are found from either side.
  const Vec3 at = side.to_vehicle(side.rect.center());
  for (const double sense : {1.0, -1.0}) {
    const auto spot = Composite::frame_at(*frames, {.face = 2, .point = at, .normal = side.basis[2] * sense});
    ASSERT_TRUE(spot);
    EXPECT_EQ(spot->frame->face, 2);
  }
  // The point and the normal fit, but no frame belongs to host 4.
  EXPECT_FALSE(Composite::frame_at(*frames, {.host = 4, .face = 2, .point = at, .normal = side.basis[2]}));
}

}  // namespace
}  // namespace tess
