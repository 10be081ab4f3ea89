// What the workshop asks of a model: looking into it, and building anew only what changed.

#include <gtest/gtest.h>

#include "engine/scene/tree.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {
namespace {

// The order of the members matters, as they are initialized in it: the body is added to the tree,
// the armor takes the body, and the model is dressed with both. The tree owns the body, so it
// comes first and goes last.
struct Workshop {
  SceneTree tree;
  VehicleBody& body;
  ArmorShell armor{body};
  VehicleModel& model;

  // The vehicle gets a copy of the design, so a test may go on editing its own without changing
  // what was built.
  explicit Workshop(const Dict& design) : Workshop(std::make_shared<DesignContext>(Dict(design).copy())) {}
  // Takes the context as it is, for a test that has put something into it beforehand.
  explicit Workshop(const Shared<DesignContext>& context)
      : body(tree.top().add(std::make_unique<VehicleBody>(context))),
        model(VehicleModel::dress(body, armor, nullptr)) {}
};

// The stem has to be one of those in Samples::SAMPLES.
Dict sample(std::string_view stem) {
  return Samples::read(std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem)->id)->design;
}

TEST(Cutaway, ShowsWhatIsInsideAndClosesAgain) {
  Workshop shop(sample("offensive_tank"));
  // Counts the nodes of that name that are visible together with their parents, so a shown part
  // below a hidden one is not counted.
  const auto seen = [&](std::string_view name) {
    return std::ranges::count_if(shop.body.below<Node>(name), &Node::visible_in_tree);
  };
  EXPECT_EQ(seen("Crew member"), 0) << "closed armour hides them";
  const auto outside = seen("Hull armor") + seen("Turret shell");
  ASSERT_EQ(outside, 2);

  struct View {
    CutawayView view;
    bool hull, turret;
  };
  // The views are opened one after the other without closing, so each has to undo the last: after
  // ALL, TURRETS must hide the inner walls of the hull again. The armor of both is gone in all
  // three views.
  for (const View& wanted : {View{CutawayView::ALL, true, true}, View{CutawayView::TURRETS, false, true},
                             View{CutawayView::HULL, true, false}}) {
    shop.model.cutaway.open(wanted.view);
    EXPECT_EQ(seen("Hull armor") + seen("Turret shell"), 0);
    // A count is compared with a bool, so true asks for exactly one such node.
    EXPECT_EQ(seen("Visible inner walls and floor"), wanted.hull);
    EXPECT_EQ(seen("Turret interior walls"), wanted.turret);
    EXPECT_EQ(shop.model.running_sides[0]->visible(), wanted.hull);
    EXPECT_GT(seen("Crew member"), 0);
  }
  shop.model.cutaway.close();
  EXPECT_EQ(seen("Hull armor") + seen("Turret shell"), outside);
  EXPECT_EQ(seen("Crew member") + seen("Turret interior walls"), 0);
  EXPECT_TRUE(shop.model.running_sides[0]->visible());
}

TEST(StructuralArmor, ListsThePiecesThatCanBeSeen) {
  Dict design = sample("offensive_tank").copy();
  const DesignContext whole(design);
  // Counts the pieces that belong to one host, where 0 is the hull and other numbers are turrets.
  const auto count = [](const DesignContext& context, int host, const StructuralArmor::Sight& sight) {
    return std::ranges::count(StructuralArmor::pieces(context, sight), host, &StructuralArmor::Piece::host);
  };
  const int turret = whole.hosts()[1];
  const auto view = CutawayView::TURRETS;
  EXPECT_GT(count(whole, 0, {.view = view}), 0) << "outside, a view hides nothing";
  // The view takes effect with cutaway set: the hull's pieces drop to none while those of the
  // turret stay.
  EXPECT_EQ(count(whole, 0, {.cutaway = true, .view = view}), 0);
  EXPECT_GT(count(whole, turret, {.cutaway = true, .view = view}), 0);
  for (const auto& piece : StructuralArmor::pieces(whole, {.cutaway = true}))
    EXPECT_FALSE(piece.host == turret && piece.panel.face == Armor::FLOOR) << "it stands on a ring";

  // A plate that is taken out is listed only on request, and then no hatch is.
  const int panel = StructuralArmor::pieces(whole)[0].panel.panel;
  // The number was read from the whole vehicle, since the plate is no longer in the plain list
  // once it is taken out.
  Armor::set_present(design.dict("hull"), panel, false);
  const DesignContext open(design);
  const auto lists = [&](bool missing) {
    return std::ranges::any_of(
        StructuralArmor::pieces(open, {.include_missing = missing}),
        [&](const auto& piece) { return piece.host == 0 && piece.panel.panel == panel; });
  };
  EXPECT_FALSE(lists(false));
  EXPECT_TRUE(lists(true));
}

TEST(StructuralArmor, WeighsAsTheCompilerDoes) {
  const Blueprint blueprint = Compiler::compile(sample("offensive_tank"));
  double mass = 0;
  // Figures are given per host, so the hull and the turrets have to be added up before they
  // compare with the whole structure in the report.
  for (const int host : blueprint.context->hosts())
    mass += StructuralArmor::figures(*blueprint.context, host).mass;
  EXPECT_NEAR(mass, blueprint.report->armor_mass.structure, 0.05 * mass) << "which counts the roof as whole";
  EXPECT_NEAR(StructuralArmor::figures(*blueprint.context, 0).volume, blueprint.report->cabin_volume, 1e-6);
  // An unknown host gives empty figures instead of failing.
  EXPECT_EQ(StructuralArmor::figures(*blueprint.context, 99).volume, 0) << "there is no such turret";
  EXPECT_EQ(StructuralArmor::limits(*blueprint.context).y, blueprint.report->armor.y);
}

TEST(ArmorDisplay, LightsTheChosenPlate) {
  Workshop shop(sample("offensive_tank"));
  // Looks the node up anew at every call, because highlight adds and removes it.
  const auto lit = [&] { return shop.body.child<MeshNode>("Selected structural armor"); };
  shop.model.armor_display.highlight({.face = Armor::FRONT});
  ASSERT_TRUE(lit());
  // The front lies towards negative z, so a center below 0 shows that the right plate was lit.
  EXPECT_LT(lit()->bounds().center().z, 0);
  // A face of -1 chooses nothing and takes the light away.
  shop.model.armor_display.highlight({.face = -1});
  EXPECT_FALSE(lit());
}

TEST(ArmorDisplay, ShowsThicknessOnBareArmor) {
  Workshop shop(sample("offensive_tank"));
  // A part can be hidden by its visibility or by having no layers, so both are asked. Names are
  // gathered in a set, where several parts of one name count once.
  const auto seen = [&] {
    std::set<std::string> names;
    for (const Drawable* part : shop.body.below<Drawable>())
      if (part->visible_in_tree() && part->layers != 0) names.insert(part->name());
    return names;
  };
  const std::set<std::string> before = seen();
  shop.model.armor_display.show_thickness(true);
  const std::set<std::string> now = seen();
  for (const char* trim : {"Armor plate seams", "Engine deck", "Thin sheets", "Lamp glasses"}) {
    EXPECT_TRUE(before.contains(trim)) << trim;
    EXPECT_FALSE(now.contains(trim)) << trim;
  }
  EXPECT_TRUE(now.contains("Hull armor") && now.contains("Armor thickness map"));
  // It is painted meanwhile, as after every edit of panels.
  shop.model.clear_livery_targets();
  // Painting while the map is shown must neither spoil the way back nor miss the parts that are
  // hidden just now.
  shop.model.set_livery({});
  shop.model.armor_display.show_thickness(false);
  EXPECT_EQ(seen(), before);
  // The engine deck was hidden when the livery was set, and must have its finish all the same once
  // it is seen again.
  EXPECT_TRUE(LiveryArt::is_finish(shop.body.find<MeshNode>("Engine deck")->material));
}

TEST(Lookouts, DriversSeeTheGroundHoweverTheirPlateLeans) {
  for (const char* stem : {"security_tank_a", "support_tank_destroyer"}) {
    const Workshop shop(sample(stem));
    const auto& [index, device] = *shop.model.roof.devices.begin();
    // What follows holds for a device in the sloped front, so another kind ends the test here.
    ASSERT_LT(device.model.kind, 2) << "a slit or a window in its sloped front";
    // Taken relative to the body, so that the lean of the plate is part of the pose. A third axis
    // that points straight back means a level view ahead.
    const Transform eye = device.model.sights.at(0)->relative_to(shop.body);
    EXPECT_LT(distance(eye.basis[2], BACK), 1e-6) << stem;
  }
}

// ---- Only what changed

TEST(Workshop, RefitsDecorationsAndSightsInPlace) {
  Dict design = battle_tank();
  const auto frames = *Plate::frames(design, true);
  const Vec3 turret = WeaponLayout::host_pose(design, 1).origin;
  // The crate and the sight go to opposite sides of the turret's center, 0.3 each way, and are
  // looked for from 2 above it.
  Mounts::add_accessory(design, "crate", spot_near(frames, turret + Vec3(0.3, 2, 0.3), 1, 0));
  Mounts::add_accessory(design, "opt01", spot_near(frames, turret + Vec3(-0.3, 2, 0.3), 1, 0));
  Array accessories = design.array("accessories");
  // New accessories are added at the end, so these are the last two: with 7 in the list, the box
  // is 5 and the sight 6.
  const int box = int(accessories.size()) - 2, sight = box + 1;
  Dict rider = accessories.dict(box).copy();  // something that lies on the box
  // The box needs its id before the rider can name it as its target. The rider was copied from the
  // box, so any id it brought along is removed.
  Addons::identify(design, accessories.dict(box));
  rider.remove("decor_id");
  rider.merge({{"type", "dec033"},
               {"decor_carrier", "storage"},
               {"decor_target", accessories.dict(box).real("decor_id")},
               {"decor_local", numbers(Vec3(0, 0.3, 0))}});
  accessories.push(rider);

  Workshop shop(design);
  // This follows the model's list through the edits, while the copy below keeps the nodes as they
  // were, to compare them one by one.
  auto& nodes = shop.model.accessories.nodes;
  const auto before = nodes;
  ASSERT_EQ(nodes.size(), accessories.size());
  ASSERT_EQ(nodes.back()->parent(), nodes[box].get());

  Array edited = accessories.copy();
  edited.dict(box).set("stretch", numbers(Vec3(1.2)));
  ASSERT_TRUE(shop.model.exchange_accessories(edited));
  // The comparison must be false at the box and true everywhere else: one new node, and the others
  // are the same as before.
  for (int i = 0; i < std::ssize(before); ++i) EXPECT_EQ(nodes[i] == before[i], i != box) << i;
  EXPECT_EQ(nodes.back()->parent(), nodes[box].get()) << "it lies on the new box";

  EXPECT_TRUE(shop.model.accessories.sights.contains(sight));
  Array without = edited.copy();
  // The rider moves down by one into the place of the sight, while the box in front of it keeps
  // its index.
  without.remove(std::size_t(sight));
  ASSERT_TRUE(shop.model.exchange_accessories(without));
  // Sights are kept by accessory index, and this index now belongs to the rider. An entry left
  // behind would take the rider for a sight.
  EXPECT_FALSE(shop.model.accessories.sights.contains(sight));
  EXPECT_EQ(nodes.size(), without.size());
  EXPECT_EQ(nodes.back()->parent(), nodes[box].get());

  without.dict(0).set("stretch", numbers(Vec3(1.1)));
  // Makes sure that the first accessory is not a crate, since a stretched crate was exchanged in
  // place above.
  ASSERT_FALSE(without.dict(0).is("type", "crate"));
  EXPECT_FALSE(shop.model.exchange_accessories(without)) << "a smoke launcher takes a new model";
}

TEST(Workshop, ASpareWheelLooksLikeTheRoadWheels) {
  Dict design = battle_tank();
  design.dict("running").set("wheel_style", 2.0);
  Mounts::add_accessory(design, "spare_wheel");
  Workshop shop(design);
  // The hub of the twin wheels is the sign that the spare wheel followed the wheel style set
  // above.
  EXPECT_FALSE(shop.model.accessories.nodes.back()->below<MeshNode>("Twin wheel hub").empty());
}

TEST(Workshop, ABarrelThatIsPulledAtKeepsItsPaintAndWhatRidesOnIt) {
  Workshop shop(sample("utility_assault_tank_bvm"));
  // Null for a gun without a slide or without this part, so it also serves as the condition of the
  // search below.
  const auto tube = [](const WeaponStation& gun) {
    return gun.slide ? gun.slide->child<MeshNode>("Mantlet bearing journal") : nullptr;
  };
  const auto gun = std::ranges::find_if(shop.model.weapons, tube);
  ASSERT_NE(gun, shop.model.weapons.end()) << "it has a smoothbore";
  const MaterialRef paint = tube(*gun)->material;
  ASSERT_TRUE(LiveryArt::is_finish(paint));
  // Stands for anything that others have hung on the slide. The handle tells whether the node
  // still lives after the refit.
  const Handle<Node3D> rider = gun->slide->add<Node3D>("Rider");
  // Counted with the rider, so that both a lost piece and one left over from the old barrel would
  // show.
  const std::size_t pieces = gun->slide->children().size();
  // The second round starts from what the first has left, which brings out pieces that pile up
  // with every pull.
  for (int pull = 0; pull < 2; ++pull) {
    gun->refit(shop.body.context(), shop.model.metals());
    EXPECT_EQ(tube(*gun)->material, paint);
    EXPECT_TRUE(rider);
    EXPECT_EQ(gun->slide->children().size(), pieces);
  }
}

TEST(Workshop, RebuildsOnlyTheFittingsThatChanged) {
  const Dict design = battle_tank();
  Workshop shop(design);
  auto& entries = shop.model.interior.entries;
  ASSERT_EQ(entries.size(), 2u);
  // Finds the entry that is to stay; the edit below takes away the board and leaves the liner
  // alone.
  const auto liner =
      std::ranges::find_if(entries, [](auto& entry) { return bool(entry.second.fitting.liner); });
  const Handle<Node3D> kept = liner->second.anchor;
  Dict edited = design.copy();
  InteriorLayout::items(edited, InteriorLayout::BOARDS).remove(0);
  shop.model.exchange_fittings(edited);
  ASSERT_EQ(entries.size(), 1u);
  // The same anchor as before means that the liner was kept, not built again in the same place.
  EXPECT_EQ(entries.begin()->second.anchor, kept);
}

// A form that folds would be twice as dark in places.
TEST(ShellLight, ShadeOnTheGroundLiesFlatInEveryForm) {
  Workshop shop(sample("offensive_tank"));
  ShellLight::bake_now(shop.body);
  const MeshRef shade = ShellLight::ground_shade(shop.body.context());
  ASSERT_EQ(shade->size(), 1);
  const MeshSurface& ground = shade->surface(0);
  ASSERT_FALSE(ground.reduced.empty());
  // Adds up the triangles by the length of their cross products, which has no sign, so a part
  // folded over adds to the sum instead of cancelling. Corners at (0, 0, 0), (1, 0, 0) and (0, 0,
  // 1) give a length of 1 and an area of 0.5.
  const auto area = [&](const std::vector<std::uint32_t>& corners) {
    double sum = 0;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
      const Vec3& from = ground.positions[corners[i]];
      sum += length(cross(ground.positions[corners[i + 1]] - from, ground.positions[corners[i + 2]] - from));
    }
    return sum / 2;
  };
  for (const MeshSurface::Reduced& form : ground.reduced)
    EXPECT_NEAR(area(form.indices), area(ground.indices), 0.01);
}

// It begins in the light of the last version, in whose hull its hooks and lamps would stand.
TEST(ShellLight, OfAChangedVehicleIsThatOfANewOne) {
  // The shorter design is copied off before the other is lengthened by 0.5, so they differ in
  // nothing but the length of the hull.
  Dict longer = Design::hull_template(3), shorter = longer.copy();
  longer.dict("hull").set("length", longer.dict("hull").real("length") + 0.5);
  // Reduces the baked light to the mean green of the corner colors for each node name, over the
  // nodes that ShellLight::shared accepts. Where names repeat, the last node counts.
  const auto light = [](const Workshop& shop) {
    std::map<std::string, double> means;
    for (const MeshNode* node : shop.body.below<MeshNode>()) {
      if (!ShellLight::shared(*node)) continue;
      const std::vector<Color>& colors = node->mesh->surface(0).colors;
      double sum = 0;
      for (const Color& color : colors) sum += color.g;
      means[node->name()] = sum / double(colors.size());
    }
    return means;
  };
  const Workshop made(shorter);
  ShellLight::bake_now(made.body);
  const Workshop last(longer);
  ShellLight::bake_now(last.body);
  const auto context = std::make_shared<DesignContext>(shorter);
  // The old light has to be in the new context before the vehicle is built from it and baked.
  ShellLight::hand_on(last.body.context(), *context);
  const Workshop changed(context);
  ShellLight::bake(changed.body);
  ASSERT_NE(light(changed), light(made));
  ShellLight::bake_now(changed.body);
  // Compared without a tolerance: the light handed on may serve for the start but must leave no
  // trace in the result.
  EXPECT_EQ(light(changed), light(made));
}

TEST(CrewFigures, SeatsWhoeverIsShown) {
  Workshop shop(sample("offensive_tank"));
  CrewFigures& crew = shop.model.crew;
  const Array modules = shop.body.design().array("modules");
  // Seats are counted as the modules are, and at() gives null for a module that seats nobody. The
  // search stops at the first figure.
  int seat = 0;
  while (!crew.at(seat)) ++seat;
  const auto shown = [&](std::string_view part) { return crew.at(seat)->child(part)->visible(); };
  // The module passed along is shown as a recommended seat too, one figure more besides the crew.
  // The call with NOTHING must take it away again.
  crew.present(CrewShown::SPACES, modules.dict(std::size_t(seat)), CutawayView::ALL);
  EXPECT_TRUE(shown("Occupied space") && !shown("Occupant"));
  EXPECT_EQ(shop.body.below<CrewFigure>("Recommended seat").size(), 1u);
  crew.present(CrewShown::NOTHING, modules.dict(std::size_t(seat)), CutawayView::ALL);
  EXPECT_FALSE(shown("Occupied space") || shown("Occupant"));
  EXPECT_EQ(shop.body.below<CrewFigure>("Recommended seat").size(), 0u);

  crew.present(CrewShown::PEOPLE);
  crew.at(seat)->flag_conflict();
  EXPECT_TRUE(shown("Occupied space")) << "as long as he is seen";
  const CrewFigure* before = crew.at(seat);
  // Hidden before the exchange, to see that the new figure takes over the state of the old one.
  crew.at(seat)->set_visible(false);
  EXPECT_NE(&crew.replace(seat, 2), before);
  EXPECT_FALSE(crew.at(seat)->visible());
}

}  // namespace
}  // namespace tess
