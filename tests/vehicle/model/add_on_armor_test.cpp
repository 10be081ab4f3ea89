/*
 * Shoots rays at whole vehicles and checks what add-on panels, composite modules and reactive
 * tiles do to the path, and how they are lost, swung, rebuilt and drawn. Subject builds the scene:
 * a body from a design, the armour shell over it and the model that dresses both.
 * ArmorShell::path() lists the layers along a ray in order, and crossing() and shell() find a part
 * or a host's own armour in that list. State lasts within a Subject, so later steps in a test see
 * earlier losses.
 */
#include "vehicle/model/armor/add_on_armor.hpp"

#include <gtest/gtest.h>

#include "engine/core/random.hpp"
#include "engine/render/camera.hpp"
#include "engine/scene/tree.hpp"
#include "settings/optimization.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

// A vehicle in battle, turned and tilted in the world, its turrets traversed.
struct Subject {
  // Members are built in this order: the shell needs the body, and the model needs both.
  SceneTree tree;
  RigidBody& solid = tree.top().add<RigidBody>("Vehicle");
  VehicleBody& body;
  ArmorShell armor{body};
  VehicleModel& model;

  explicit Subject(const Dict& design, bool indexed = true)
      : body(solid.add(std::make_unique<VehicleBody>(std::make_shared<DesignContext>(design)))),
        model(VehicleModel::dress(body, armor, &solid)) {
    solid.set_frozen(true);
    solid.set_pose(pose_at({40, 3, -20}, {12, 130, -7}));
    for (const TurretFrame& turret : body.turrets()) model.set_turret_angle(turret.id, 0.8);
    // Comes after the pose and the turret angles are set. Without an index, path() has to find the
    // same layers.
    if (indexed) armor.index();
  }

  // Straight at a place on a part, from `away` metres outside it.
  std::vector<PathLayer> shoot(const Node3D& part, const Vec3& place, const Vec3& outward,
                               double away) const {
    // The direction is given in the part's own space, so the shot stays straight on however the
    // vehicle is tilted or its turret turned.
    const Vec3 out = normalized(part.world().direction(outward));
    // Starts outside and runs inward for 6 m, so the place aimed at lies at a distance of `away`.
    return armor.path(part.world() * place + out * away, -out, 6);
  }
};

Dict sample(std::string_view stem) {
  // The stem must be one of SAMPLES; a miss is not caught here.
  return Samples::read(std::ranges::find(Samples::SAMPLES, stem, &Samples::Sample::stem)->id)->design;
}

// Index of the first layer that belongs to the part, or -1 when the ray does not meet it.
int crossing(const std::vector<PathLayer>& path, const PartKey& part) {
  for (int i = 0; i < std::ssize(path); ++i)
    if (path[i].fitting == part || path[i].tile == part) return i;
  return -1;
}
// Index where the ray first enters the host's own structure, or -1.
int shell(const std::vector<PathLayer>& path, int host) {
  for (int i = 0; i < std::ssize(path); ++i)
    if (path[i].structure && path[i].entering && path[i].host == host) return i;
  return -1;
}

TEST(AddOnArmor, StopsRoundsBeforeTheHullUntilItFallsOff) {
  for (const char* stem : {"heavy_assault_tank", "breakthrough_tank_av", "utility_assault_tank_bvm"}) {
    Subject subject(sample(stem));
    ASSERT_FALSE(subject.model.add_on.panels.panels.empty());
    for (auto& [key, panel] : subject.model.add_on.panels.panels) {
      SCOPED_TRACE(stem + (" " + written(key)));
      const Vec3 middle = panel.bounds.center();
      // The surface pointer is copied, so the shot after the loss does not rest on what the
      // panel's field holds by then. No frame runs between the shots.
      const auto shoot = [&, surface = panel.surface] { return subject.shoot(*surface, middle, BACK, 2); };
      const std::vector<PathLayer> before = shoot();
      const int met = crossing(before, key), hull = shell(before, panel.host);
      ASSERT_GE(met, 0);
      // Fails as well if the hull was missed, since that gives -1.
      EXPECT_LT(met, hull);
      // The shot is aimed at the middle from 2 m, so it meets the front about half a thickness
      // earlier.
      EXPECT_NEAR(before[met].distance, 2, 0.7 * panel.bounds.size().z + 0.01);

      // At 0.3 the panel still hangs; at 0.04 it falls and the call reports the mass and centre
      // that went with it.
      subject.model.add_on.set_panel_health(key, 0.3);
      EXPECT_GE(crossing(shoot(), key), 0) << "what is damaged still hangs there";
      const std::size_t contacts = subject.solid.colliders().size();
      const auto loss = subject.model.add_on.set_panel_health(key, 0.04);
      ASSERT_TRUE(loss);
      EXPECT_GT(loss->mass, 10);
      EXPECT_LT(distance(loss->center, panel.root->relative_to(subject.body).origin), 3);
      const std::vector<PathLayer> after = shoot();
      EXPECT_EQ(crossing(after, key), -1);
      ASSERT_GE(shell(after, panel.host), 0);
      // The hull is met where it was before, so the loss did not shift the wall.
      EXPECT_NEAR(after[shell(after, panel.host)].distance, before[hull].distance, 0.01);
      EXPECT_FALSE(subject.model.add_on.set_panel_health(key, 0)) << "it is lost once";
      // The contact shapes are counted after a frame has run.
      subject.tree.frame(SceneTree::STEP);
      EXPECT_LT(subject.solid.colliders().size(), contacts);
      EXPECT_FALSE(panel.root && panel.root->is_below(subject.body));
    }
    // Nine or ninety fallen panels, no more than four may remain as debris.
    int debris = 0;
    for (const Node* child : subject.solid.children()) debris += child->name().starts_with("Detached panel");
    EXPECT_LE(debris, 4);
  }
}

TEST(AddOnArmor, IsMetWithAndWithoutIndexAlsoWhenItSwings) {
  for (const char* stem : {"heavy_assault_tank", "breakthrough_tank_av", "utility_assault_tank_bvm"}) {
    SCOPED_TRACE(stem);
    Subject indexed(sample(stem)), scanned(sample(stem), false);
    for (Subject* subject : {&indexed, &scanned}) {
      ExternalArmor& panels = subject->model.add_on.panels;
      for (const auto& [key, panel] : panels.panels) subject->model.add_on.set_panel_health(key, 0.3);
      // The index was built in the constructor, so it has to follow panels that move afterwards.
      for (int i = 0; i < 30; ++i) panels.swing(Vec3(0.4 * i, 0, 0.4 * i), 1, SceneTree::STEP);
    }
    // A fixed seed gives the same 500 shots in each run.
    Random random(5);
    const auto anywhere = [&] { return Vec3(random.real(-1, 1), random.real(-1, 1), random.real(-1, 1)); };
    int met = 0;
    for (int i = 0; i < 500; ++i) {
      const Vec3 from = indexed.body.world() * (normalized(anywhere()) * 9.0);
      // From 9 m away towards a random point in a box of 3.6 by 2.4 by 6 m around the body. Both
      // vehicles stand in the same pose, so one ray serves for both.
      const Vec3 way = normalized(indexed.body.world() * (anywhere() * Vec3(1.8, 1.2, 3)) - from);
      const std::vector<PathLayer> found = indexed.armor.path(from, way, 20),
                                   all = scanned.armor.path(from, way, 20);
      ASSERT_EQ(found.size(), all.size()) << i;
      for (std::size_t k = 0; k < found.size(); ++k) {
        EXPECT_EQ(found[k].armor_key, all[k].armor_key);
        // Exact equality: the index may choose what to test but not change how it is computed.
        EXPECT_EQ(found[k].distance, all[k].distance);
        met += found[k].fitting || found[k].tile;
      }
    }
    // Two empty paths would agree as well, so enough of the shots must meet a panel or a tile.
    EXPECT_GT(met, 50);
  }
}

TEST(AddOnArmor, TakesAlongWhatStandsOnIt) {
  const Dict design = sample("offensive_tank");
  Subject loaded(design);
  // Walks records and nodes side by side; the counter moves on for an accessory without a node
  // too, or the names would slip.
  const auto aboard = [&] {
    std::string names;
    for (int i = 0; const Dict& part : records(design, "accessories"))
      if (const Node3D* node = loaded.model.accessories.nodes[i++].get())
        if (node->is_below(loaded.body)) names += part.text("type") + " ";
    return names;
  };
  EXPECT_EQ(aboard(), "exhaust_recessed antenna dec028 dec028 dec030 dec030 toolbox toolbox drum log opt04 ");
  double mass = 0;
  // A lost panel keeps its entry in the map, so the loop can go on while panels fall.
  for (const auto& [key, panel] : loaded.model.add_on.panels.panels)
    mass += loaded.model.add_on.set_panel_health(key, 0)->mass;
  loaded.tree.frame(SceneTree::STEP);
  // Two dec028, two dec030 and both toolboxes went with the panels.
  EXPECT_EQ(aboard(), "exhaust_recessed antenna drum log opt04 ");

  // A copy, so that the accessories stay in the design that is read again below.
  Dict bare = design.copy();
  bare.set("accessories", Array());
  for (const auto& [key, panel] : Subject(bare).model.add_on.panels.panels) mass -= panel.mass;
  double stowage = 0;
  for (const Dict& part : records(design, "accessories"))
    if (part.has("decor_carrier")) stowage += Addons::mass(part);
  // What fell weighs more than the bare panels by just the parts that name a carrier.
  EXPECT_NEAR(mass, stowage, 0.01);
}

TEST(AddOnArmor, CoversWhatStandsBehindItOnTurrets) {
  Subject subject(sample("breakthrough_tank_av"));
  for (const auto& [key, module] : subject.model.add_on.modules.modules) {
    const auto path = subject.shoot(*module.root, module.layout->bounds.center(), BACK, 1);
    const int met = crossing(path, key), turret = shell(path, module.host);
    ASSERT_GE(met, 0) << written(key);
    EXPECT_LT(met, turret);
    // One ray meets the module several times, once for each layer.
    EXPECT_GT(std::ranges::count(path, key, &PathLayer::fitting), 1) << "every layer of it is met";
  }
  EXPECT_EQ(subject.model.add_on.modules.modules.size(), 2u);

  int backed = 0;
  for (const ReactiveTile& tile : subject.armor.tiles()) {
    const Transform stands = tile.parent->world() * tile.pose;
    // Starts 20 cm out along the tile's own outward axis, so the tile has to be the first thing
    // met.
    const Vec3 out = normalized(stands.basis[2]), from = stands.origin + out * 0.2;
    const auto path = subject.armor.path(from, -out, 2);
    const int met = crossing(path, tile.key);
    ASSERT_EQ(met, 0) << written(tile.key);
    const auto wall = subject.armor.backing(tile, path[0].point);
    backed += wall && wall->wall.host == tile.host;
    // Spent tiles stay in the list but no longer stop a ray.
    subject.model.add_on.tiles.spend(tile.key);
    EXPECT_EQ(crossing(subject.armor.path(from, -out, 2), tile.key), -1);
  }
  EXPECT_EQ(backed, 16);
}

TEST(AddOnArmor, PlatesTurnWithTheirTurretWithAndWithoutTheCache) {
  const Dict design = sample("offensive_tank").copy();
  const MountFrames frames = *Plate::frames(design);
  for (const MountFrame& frame : frames) {
    if (frame.host == 0) continue;
    Dict plate = Plate::preset(4);  // of several layers
    plate.merge({{"width", 0.3}, {"height", 0.2}, {"thickness", 20.0}});
    // The face's centre is given in the plane of the frame; its basis turns that into the point
    // attach() needs.
    Plate::attach(plate, frame, frame.basis * Vec3(frame.rect.center(), frame.plane_z));
    design.array("armor").push(plate);
  }
  const auto places = [&](bool cached) {
    // A global switch, set before the model is built. The calls below end with it on.
    Optimization::turret_pose_cache = cached;
    Subject subject(design);
    // The constructor has already turned the turrets to 0.8, so a cached pose has to give way to a
    // new angle.
    subject.model.set_turret_angle(subject.body.turrets()[0].id, -2.1);
    std::vector<Transform> all;
    for (const Collider* solid : subject.solid.colliders()) all.push_back(solid->pose());
    return all;
  };
  const std::vector<Transform> alone = places(false), together = places(true);
  ASSERT_EQ(alone.size(), together.size());
  // Two points are compared: the origin shows a shift, and (1, 2, 3) shows a wrong rotation too.
  for (std::size_t i = 0; i < alone.size(); ++i)
    for (const Vec3& point : {Vec3(0.0), Vec3(1, 2, 3)})
      EXPECT_LT(distance(alone[i] * point, together[i] * point), 1e-9);
}

TEST(AddOnArmor, SwingsWhatIsOfRubber) {
  constexpr int RUBBER = 3;
  Dict design = sample("heavy_assault_tank").copy();
  // Edits the plates through their handles; the design is a copy.
  for (const Value& plate : design.array("armor")) External::change_kind(plate.dict(), RUBBER);
  Subject subject(design);
  ExternalArmor& panels = subject.model.add_on.panels;
  const auto& panel = panels.panels.begin()->second;
  const Node3D& pivot = *panel.pivot;
  subject.tree.add<Camera>("Camera").set_pose(subject.body.world());
  // Runs the swing for a time and gives the largest tilt met. The pivot keeps its state from one
  // call to the next.
  const auto drive = [&](const Vec3& velocity, double seconds) {
    double most = 0;
    for (int i = 0; i < seconds * SceneTree::STEPS_PER_SECOND; ++i) {
      panels.swing(velocity, 0, SceneTree::STEP);
      most = std::max(most, std::abs(pivot.angles().tilt));
    }
    return most;
  };
  // At most 0.16 rad, about 9.2 degrees. For plates taller than roughly 0.40 m the second term is
  // the smaller one.
  const double limit = degrees(std::min(0.16, 0.053 / (0.82 * design.array("armor").dict(0).real("height"))));
  EXPECT_EQ(drive(Vec3(0.0), 1), 0);
  const double blown = drive(panel.surface->world().basis[2] * 15.0, 1);  // it drifts sideways
  EXPECT_GT(blown, 0.5 * limit);
  EXPECT_LE(blown, limit + 1e-9);
  // Three seconds at rest, to let the swing die down.
  drive(Vec3(0.0), 3);
  EXPECT_NEAR(pivot.angles().tilt, 0, 0.01);
}

TEST(AddOnArmor, RebuildsOnlyThePanelThatSomebodyWorksOn) {
  const Dict design = sample("heavy_assault_tank");
  SceneTree tree;
  VehicleBody& body =
      tree.top().add(std::make_unique<VehicleBody>(std::make_shared<DesignContext>(design.copy())));
  ArmorShell armor(body);
  VehicleModel& model = VehicleModel::dress(body, armor, nullptr);
  // A copy of the node references; one turns null once its node is gone, which is what the check
  // after the exchange relies on.
  const auto before = model.add_on.nodes;
  // Without this copy the edit would also change the plates of `design`.
  Array edited = design.array("armor").copy();
  edited.dict(1).set("height", 1.2 * edited.dict(1).real("height"));
  ASSERT_TRUE(model.exchange_panels(edited));
  ASSERT_EQ(model.add_on.nodes.size(), before.size());
  // Each node must be the same one as before, except number 1, whose plate was made higher.
  for (std::size_t i = 0; i < before.size(); ++i) EXPECT_EQ(model.add_on.nodes[i] == before[i], i != 1);
  EXPECT_FALSE(before[1]) << "the old one is gone";

  edited.push(Dict{{"width", 1.0}, {"height", 0.5}, {"thickness", 20.0}});
  EXPECT_FALSE(model.exchange_panels(edited)) << "a plain plate is no panel";
}

TEST(AddOnArmor, ShowsTilesWhereTheyStandWhenTheArmourIsHidden) {
  Subject subject(sample("utility_assault_tank_bv"));
  ReactiveTiles& tiles = subject.model.add_on.tiles;
  const auto seen = [&](std::string_view name) {
    std::vector<Transform> places;
    // Gathers the instances that visible batches of that name really draw, in the space of the
    // body, so hidden batches count as nothing.
    for (const BatchNode* node : subject.body.below<BatchNode>())
      for (int i = 0; node->name().starts_with(name) && node->visible() && i < node->instances->drawn(); ++i)
        places.push_back(node->relative_to(subject.body) * node->instances->pose(i));
    return places;
  };
  const auto outside = seen("Reactive tiles");
  ASSERT_EQ(outside.size(), 60u);
  tiles.show_inside(true);
  EXPECT_EQ(seen("Reactive tiles").size(), 0u);
  const auto inside = seen("ERA internal view");
  ASSERT_EQ(inside.size(), outside.size());
  // The inner view may list the tiles in another order, so each place is looked for among all of
  // them.
  for (const Transform& place : outside) {
    EXPECT_TRUE(std::ranges::any_of(
        inside, [&](const Transform& other) { return distance(place.origin, other.origin) < 1e-5; }));
  }
  tiles.show_inside(true, CutawayView::TURRETS);
  // The turrets carry 24 of the 60.
  EXPECT_EQ(seen("ERA internal view").size(), 24u);
  tiles.show_inside(false);
  EXPECT_EQ(seen("ERA internal view").size(), 0u);
  EXPECT_EQ(seen("Reactive tiles").size(), outside.size());
}

// Every tile that is drawn stands in its place, in its own paint.
TEST(AddOnArmor, DrawsAnyNumberOfTilesInTwoBatches) {
  // More than 256, so a tile's number needs both parts of the custom value read below.
  constexpr int MANY = 300;
  Dict design = sample("offensive_tank").copy();
  Array armor;
  for (int i = 0; i < MANY; ++i) {
    // A grid of 20 columns and 15 rows at one height: x from -2 to 1.8, z from -2.1 to 2.1. The
    // integer division gives the row.
    Dict part =
        ReactiveMounts::position_free(ERA::new_part(0), 0, at({(i % 20 - 10) * 0.2, 2, (i / 20 - 7) * 0.3}));
    part.set("id", 1000.0 + i);
    armor.push(part);
  }
  design.set("armor", armor);
  Subject subject(design);
  const auto batches = [&] {
    std::vector<const InstanceSet*> found;
    for (const BatchNode* node : subject.body.below<BatchNode>())
      if (node->name().starts_with("Reactive tiles")) found.push_back(node->instances.get());
    return found;
  };
  ASSERT_EQ(batches().size(), 2u);

  std::vector<PartKey> keys;
  for (const ReactiveTile& tile : subject.armor.tiles()) keys.push_back(tile.key);
  Random random(3);
  for (int i = 0; i < 100; ++i) {
    const int chosen = random.whole(0, int(keys.size()) - 1);
    subject.model.add_on.tiles.spend(keys[chosen]);
    // The same key again: a second charge here would spoil the count of 100.
    subject.model.add_on.tiles.spend(keys[chosen]);  // it can't go off twice
    // Leaves the list, so the 100 rounds pick 100 different tiles.
    keys.erase(keys.begin() + chosen);
  }
  // Asked for again after the spending; the first batch holds the ready tiles, the second the
  // spent ones.
  const auto shown = batches();
  EXPECT_EQ(shown[0]->drawn(), MANY - 100);
  EXPECT_EQ(shown[1]->drawn(), 100);
  int row = 0;
  for (const ReactiveTile& tile : subject.armor.tiles()) {
    const InstanceSet& set = *shown[tile.stage == ReactiveTile::Stage::READY ? 0 : 1];
    int found = 0;
    for (int i = 0; i < set.drawn(); ++i) {
      // The custom value carries the tile's place in the list in base 256: tile 299 has x = 43 and
      // y = 1.
      if (set.custom(i).x + 256 * set.custom(i).y != row) continue;
      ++found;
      EXPECT_LT(distance(set.pose(i).origin, tile.pose.origin), 1e-5);
    }
    // Neither missing nor drawn twice in the batch for its stage.
    EXPECT_EQ(found, 1) << row;
    ++row;
  }
}

}  // namespace
}  // namespace tess
