/*
 * Checks the hall space that turns a design into a model: picking parts on the screen, hiding
 * panels, overlays, comparison of shapes, placing and the showcases. show() loads a sample,
 * previews it and lets a second pass, so that screen positions from place() belong to a settled
 * camera. Several tests hold on to the pointer of the model, because small changes have to be
 * taken into the same model, while refresh calls must refuse whatever goes further.
 */
#include "workshop/hall/workshop_space.hpp"
#include "vehicle/model/vehicle_model.hpp"

#include <gtest/gtest.h>

#include "engine/ui/stage.hpp"
#include "engine/ui/text_node.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/design/record.hpp"
#include "workshop/hall/aids.hpp"
#include "workshop/hall/picking.hpp"
#include "workshop/hall/seams.hpp"
#include "workshop/hall/showcase.hpp"

namespace tess {
namespace {

class Space : public testing::Test {
 protected:
  void show(std::string_view stem, const VehicleSight& sight = {}) {
    // Looks the sample up by its stem, which has to be one of the list.
    const auto sample = std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem);
    design = Samples::read(sample->id)->design;
    space.preview(design, sight);
    stage.seconds(1);
  }
  // The centre is taken in the node's own space, then carried into the world and on to the screen.
  Vec2 place(const Node3D& node) const {
    return space.camera.to_screen(node.world() * seen_bounds(node).center());
  }

  Stage stage{1280, 720, Window::Kind::HEADLESS};
  WorkshopSpace& space = stage.add<WorkshopSpace>("Workshop");
  Dict design;
};

TEST(Seams, OnlyTheRimOfAnOpeningIsSeen) {
  const auto box = [](double x0, double y0, double x1, double y1) {
    return Polygon{{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
  };
  // An opening in the middle, and the four pieces around it.
  const std::vector<Polygon> plate{box(0, 0, 1, 4), box(2, 0, 3, 4), box(1, 0, 2, 1), box(1, 3, 2, 4)};
  // The line runs along x = 1 from y = 0 to 4, and the opening lies beside it from 1 to 3. The
  // parts come as shares of the line, so 0.25 to 0.75 is left, which makes 0.5.
  double seen = 0;
  for (const Vec2& part : rim_of({1, 0}, {1, 4}, plate)) seen += part.y - part.x;
  EXPECT_NEAR(seen, 0.5, 1e-9);
}

TEST_F(Space, EveryPartInSightCanBePicked) {
  show("breakthrough_tank_avm");
  // What is hit along a line must be what was picked.
  std::set<std::string> found;
  int taps = 0;
  for (int i = 0; i < 400; ++i) {
    // A grid of 25 by 16 points, each in the middle of its cell: the first is at 25.6, 22.5.
    const Vec2 at = (Vec2{i % 25, i / 25} + 0.5) / Vec2{25, 16} * Vec2{1280, 720};
    const ScenePick pick = pick_part(space, at);
    if (!pick) continue;
    ++taps;
    // Parts are noted by their collection, and the other kinds by their number, as they have no
    // collection to go by.
    found.insert(pick.kind == ScenePick::Kind::PART ? pick.collection : std::to_string(int(pick.kind)));
    // The point is given in the body's space. Projected again, it must fall on the pixel that was
    // tapped.
    const Vec2 back = space.camera.to_screen(space.model()->body().world() * pick.point);
    EXPECT_LT(distance(back, at), 0.01);
  }
  EXPECT_GT(taps, 60);
  for (const char* kind : {"1", "2", "3", "guns", "accessories"}) EXPECT_TRUE(found.contains(kind)) << kind;
  EXPECT_FALSE(pick_part(space, {5, 715})) << "the floor";
}

TEST_F(Space, AddedArmorCanBePickedThroughEverythingElse) {
  show("breakthrough_tank_avm");
  const Array armor = design.array("armor");
  int picked = 0;
  for (std::size_t i = 0; i < armor.size(); ++i) {
    // Nodes and armor records run in the same order, so one index serves both.
    const Node3D& node = *space.model()->add_on.nodes[i];
    const ScenePick pick = pick_addon(space, place(node));
    if (!pick) continue;
    EXPECT_EQ(pick.kind, ScenePick::Kind::ADD_ON);
    EXPECT_FALSE(armor[pick.face].dict().has("composite")) << "they have a page of their own";
    // Another panel may stand in front of this one, so hits are counted instead of being demanded
    // for each. For an add-on, face is the index into the armor list.
    picked += pick.face == int(i);
  }
  EXPECT_GT(picked, 3);
  EXPECT_FALSE(pick_addon(space, {5, 715})) << "the floor";
}

TEST_F(Space, AnOpenVehicleShowsItsModules) {
  show("breakthrough_tank_avm", {.cutaway = true});
  int modules = 0;
  for (const ScenePick& part : pickable_parts(space)) {
    if (part.collection != "modules") continue;
    const ScenePick pick = pick_part(space, place(*part.node));
    // A module may be covered by its neighbour, so here too only enough hits are asked for. What
    // must never happen is that the hull gets in the way.
    modules += pick.collection == "modules" && pick.index == part.index;
    EXPECT_FALSE(pick.structure());
  }
  EXPECT_GT(modules, 5);
}

TEST_F(Space, HiddenProtectionIsOutOfTheWay) {
  show("breakthrough_tank_avm");
  const auto shown = [&] {
    int count = 0;
    const Array armor = design.array("armor");
    for (std::size_t i = 0; i < armor.size(); ++i)
      count += armor[i].dict().has("external") && space.model()->add_on.nodes[i]->visible();
    return count;
  };
  const int all = shown();
  ASSERT_GT(all, 3);
  // Hides one side only, so some panels have to be left.
  space.set_external_hidden("side:-1", true);
  const int right = shown();
  EXPECT_TRUE(0 < right && right < all);
  space.preview(design);
  EXPECT_EQ(shown(), right) << "it holds for the next model";
  // Showing all again also lifts the setting made for the single side.
  space.set_external_hidden("all", false);
  EXPECT_EQ(shown(), all);
  space.preview(design, {.bare_gear = true});
  EXPECT_EQ(shown(), 0);
}

TEST_F(Space, PanelsAreRefreshedWithoutANewModel) {
  show("breakthrough_tank_avm");
  const VehicleModel* model = space.model();
  EXPECT_TRUE(space.refresh_external(design, {}));
  // Changed on a copy, so the design that is shown stays as it was for the comparison.
  Dict other = design.copy();
  for (Dict part : records(other, "armor")) {
    if (!part.has("external")) continue;
    part.set("thickness", part.real("thickness") + 2);
    // One altered panel is enough: its thickness is something the existing model can take over.
    break;
  }
  EXPECT_TRUE(space.refresh_external(other, {}));
  EXPECT_EQ(space.model(), model);
  EXPECT_EQ(space.design(), other);
  // Another way of looking at the vehicle needs another model, so the refresh refuses even though
  // the design is the same.
  EXPECT_FALSE(space.refresh_external(other, {.cutaway = true}));
  other.set("name", "another");
  EXPECT_FALSE(space.refresh_external(other, {})) << "something else has changed, too";
}

TEST_F(Space, DecorationsComeAndGoWithoutANewModel) {
  show("breakthrough_tank_avm");
  const VehicleModel* model = space.model();
  const Vec3 above(0, 4, 0);
  Dict other = design.copy();
  // Added at the end, so its node is the last one of the accessories.
  other.make_array("accessories").push(Dict{{"type", "crate"}, {"p", numbers(above)}});
  ASSERT_TRUE(space.refresh_accessories(other, {}));
  ASSERT_EQ(space.model(), model);
  EXPECT_EQ(model->body().design(), other);
  // A handle turns empty when its node goes, so it can still be asked after the removal, where a
  // bare pointer would dangle.
  const Handle<Node3D> crate = model->accessories.nodes.back();
  EXPECT_LT(distance(crate->relative_to(model->body()).origin, above), 0.01);
  ASSERT_TRUE(space.refresh_accessories(design, {}));
  // The node is only gone after the stage has run on.
  stage.frames(2);
  EXPECT_FALSE(crate);
  EXPECT_EQ(space.model(), model);
}

TEST_F(Space, OutlinesDoNotCountAsTheVehicle) {
  show("offensive_tank");
  const Box before = seen_bounds(space.model()->body());
  ScenePick gun{.kind = ScenePick::Kind::PART, .collection = "guns", .index = 0};
  space.highlight(gun);
  weapon_arc_preview(space,
                     {.gun = id_of(*records(design, "guns").begin()), .elevation = {-10, 20}, .barrel = 4});
  // The outline and the arc hang below the body, yet the bounds must not grow, or the camera would
  // frame them as well.
  EXPECT_EQ(seen_bounds(space.model()->body()), before);
  std::vector<std::string> labels;
  for (const TextNode* label : space.model()->body().below<TextNode>()) labels.push_back(label->style.text);
  // The lower limit of -10 is written as a depression of 10°, without its sign.
  EXPECT_EQ(labels, (std::vector<std::string>{"", "仰角 20°", "俯角 10°"}));
  clear_weapon_arc(space);
  space.highlight({});
  // Whatever is still found here is a leftover of the outline, and each one is reported by name.
  for (const Node3D* node : space.model()->body().below<Node3D>("Selected")) ADD_FAILURE() << node->name();
}

TEST_F(Space, AChangeOfShapeIsShown) {
  show("offensive_tank");
  const auto drawn = [&] {
    std::set<std::string> names;
    for (const char* name : {"Removed faces", "Added faces"})
      if (space.model()->body().child(name)) names.insert(name);
    return names;
  };
  // Compared with itself, a design has no faces to show.
  space.geometry_diff(design, design, 0);
  EXPECT_TRUE(drawn().empty());
  Dict longer = design.copy();
  // A longer hull moves faces: the old places count as removed and the new ones as added, so both
  // groups must appear.
  longer.dict("hull").set("length", longer.dict("hull").real("length") + 0.4);
  space.geometry_diff(design, longer, 0);
  EXPECT_EQ(drawn().size(), 2u);
}

TEST_F(Space, BackFromASlopeItIsFramedAsBefore) {
  show("offensive_tank");
  const Box before = space.camera.bounds();
  const Transform level = space.model()->body().pose();
  // Tilted by half a radian about its own axis, the vehicle stands higher, and the bounds follow.
  space.place_vehicle(level * Transform{rotation(BACK, 0.5), {}});
  EXPECT_GT(space.camera.bounds().size().y, before.size().y + 0.5);
  space.place_vehicle(level);
  // Exactly equal: the bounds are taken anew from the pose and do not keep what the slope had
  // added.
  EXPECT_EQ(space.camera.bounds(), before);
}

TEST_F(Space, TheMenusShowcaseAppearsWithItsVehicle) {
  show("offensive_tank");
  const auto parts_when_it_appears = [&](const Dict& shown) {
    auto& showcase = stage.add<HallShowcase>();
    std::optional<std::size_t> parts;
    // Counted within the signal itself, so a vehicle that came only after the hall had appeared
    // would be missing from the number.
    showcase.appeared.connect([&] { parts = showcase.below<Drawable>().size(); });
    showcase.preview(shown);
    while (!parts) stage.frames();
    return *parts;
  };
  const std::size_t empty_hall = parts_when_it_appears({});
  EXPECT_GT(parts_when_it_appears(design), empty_hall);
  // Finished models are kept beyond the life of a showcase and would otherwise be carried into the
  // next test.
  WorkshopSpace::forget_showcase_models();
}

TEST_F(Space, AShowcaseKeepsItsVehicles) {
  auto& showcase = stage.add<WorkshopSpace>("Showcase", true);
  show("offensive_tank");
  showcase.preview(design);
  while (showcase.building()) stage.frames();
  // A showcase draws its vehicle without offering a model to work on.
  EXPECT_FALSE(showcase.model());
  const auto parts = showcase.below<Drawable>().size();
  showcase.preview(design);
  // The second time the kept vehicle is used at once, and it replaces the first instead of
  // standing beside it, so the number of parts stays the same.
  EXPECT_FALSE(showcase.building());
  EXPECT_EQ(showcase.below<Drawable>().size(), parts);
  WorkshopSpace::forget_showcase_models();
}

}  // namespace
}  // namespace tess
