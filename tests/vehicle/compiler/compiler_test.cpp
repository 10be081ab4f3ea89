/*
 * Builds vehicle designs as trees of Dict and Array, runs them through Compiler::compile and
 * checks the blueprint that comes back: its errors, its warnings and its optional report of
 * figures. Dict and Array are handles to shared data, so a part fetched from a design and changed
 * there is changed in the design, even through a const handle. The tests rely on this to edit one
 * design between two compiles, and call copy() where edits must stay apart. Errors withhold the
 * report unless a draft is asked for.
 */
#include "vehicle/compiler/compiler.hpp"

#include <gtest/gtest.h>

#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "kernels/core.hpp"
#include "vehicle/compiler/burden.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/battle_tank.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/kit/mutations.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/structure/hull.hpp"

namespace tess {
namespace {

// A draft gets its report in spite of errors, which lets tests dereference the report of a blocked
// design. The mass breakdown supplies the rows that expect_rows_add_up and find_row read.
constexpr Compiler::Options DRAFT{.draft_report = true, .mass_breakdown = true};

// Sums weight and first moment over the samples of all rows. Moment divided by mass must give the
// reported centre, so a part that is missing, counted twice or put in the wrong place shows up
// here. Dry mass may differ from mass by the fuel alone.
void expect_rows_add_up(const Report& report) {
  double mass = 0;
  Vec3 moment{0.0};
  for (const MassRow& row : report.mass_breakdown) {
    for (const MassSample& sample : row.samples) {
      mass += sample.w;
      moment += Vec3(sample) * sample.w;
    }
  }
  EXPECT_NEAR(mass, report.mass, 1e-6);
  EXPECT_NEAR(distance(moment / mass, report.center), 0, 1e-9);
  EXPECT_NEAR(report.mass - report.dry_mass, report.fuel * report.fuel_density, 1e-6);
}

// The pointer leads into the report's own vector and is good only as long as that report lives.
// Null means that no row has this title.
const MassRow* find_row(const Report& report, std::string_view title) {
  const auto row = std::ranges::find(report.mass_breakdown, title, &MassRow::title);
  return row == report.mass_breakdown.end() ? nullptr : &*row;
}

// Gives the first module of the kind, still tied to the design, so that setting a value on it
// changes the next compile. Without a match the result is an empty Dict that belongs to no design.
Dict module(const Dict& design, std::string_view kind) {
  for (const Dict& part : records(design, "modules"))
    if (part.is("type", kind)) return part;
  return {};
}
void remove_module(const Dict& design, std::string_view kind) {
  Array modules = design.array("modules");
  // Runs backwards, since a removal shifts only the entries already visited. The index is tested
  // before it is lowered, so an empty list never enters the loop.
  for (std::size_t i = modules.size(); i-- > 0;)
    if (modules.dict(i).is("type", kind)) modules.remove(i);
}

TEST(Compiler, WeighsEveryPartOnce) {
  for (const Dict& design : {sample_tank(0), sample_tank(2), battle_tank()}) {
    // A separate copy, to prove below that compiling writes nothing into the design it is given.
    const Dict before = design.copy();
    const Blueprint blueprint = Compiler::compile(design, DRAFT);
    ASSERT_TRUE(blueprint.report);
    expect_rows_add_up(*blueprint.report);
    EXPECT_EQ(design, before);

    // Saving and loading must not change the outcome: the design read back from its own text has
    // to compile to an equal record.
    const Dict stored = Json::parse(*Json::write(design))->dict();
    EXPECT_EQ(Compiler::record(Compiler::compile(stored, DRAFT)), Compiler::record(blueprint));
    EXPECT_TRUE(Json::write(Compiler::record(blueprint)));
  }
}

// A finished tank with parts of every kind has no findings, and believable figures.
TEST(Compiler, ReportsOnAWholeVehicle) {
  const Blueprint blueprint = Compiler::compile(battle_tank(), DRAFT);
  ASSERT_TRUE(blueprint.ready()) << texts(blueprint.issues);
  EXPECT_EQ(texts(blueprint.warnings), "");
  const Report& report = *blueprint.report;
  EXPECT_NEAR(report.mass, 21600, 300);
  EXPECT_NEAR(report.center.x, 0, 0.01);
  EXPECT_NEAR(report.armor_mass.fraction, 0.68, 0.03);
  EXPECT_EQ(report.armor, Vec2(6, 33));
  EXPECT_GT(report.armor_mass.external, 100);
  EXPECT_NEAR(*report.armor_mass.era, 37, 1e-9);
  EXPECT_EQ(report.crew, 5);
  EXPECT_EQ(report.usable_hatches, 2);
  EXPECT_TRUE(report.driver_view);
  EXPECT_GT(report.external_size.y, 5.6);
  EXPECT_GT(report.spawn, 1);

  // A belt weighs what its rounds do.
  const MassRow* belt = find_row(report, "机枪弹药");
  // The second gun is the one fed by the belt. The row's weight divided by the mass of one round
  // must give the count of rounds left in stock.
  const Dict gun = blueprint.design.array("guns").dict(1);
  ASSERT_TRUE(belt);
  EXPECT_NEAR(belt->samples[0].w / MG::round_mass(gun), MG::stock(gun).left(), 1e-9);
  EXPECT_EQ(report.ammo, 960 + 48);

  const MassRow* hull = find_row(report, "车体结构装甲");
  // The four regions are shares of one row, so they add up to 1.
  EXPECT_NEAR(hull->regions.x + hull->regions.y + hull->regions.z + hull->regions.w, 1, 1e-9);
  EXPECT_NEAR(hull->regions.x, hull->regions.y, 0.002);  // but for the driver's device
}

// The same vehicle built of free plates is as good as whole: only its turret ring is now cut out.
TEST(Compiler, TreatsFreeStructuresAlike) {
  const Dict design = battle_tank();
  // No draft is needed here: the design has no errors, so the report can be dereferenced.
  const Report plain = *Compiler::compile(design).report;
  const Blueprint blueprint = Compiler::compile(freed(design), DRAFT);
  ASSERT_TRUE(blueprint.ready()) << texts(blueprint.issues);
  const Report& free = *blueprint.report;
  expect_rows_add_up(free);
  // The tolerance spans 0.975 to 0.995, so a ratio of 1, with no ring cut out, would fail.
  EXPECT_NEAR(free.armor_mass.structure / plain.armor_mass.structure, 0.985, 0.01);
  EXPECT_NEAR(free.cabin_volume, plain.cabin_volume, 0.05);
  EXPECT_NEAR(free.spawn, plain.spawn, 1e-6);
  EXPECT_EQ(free.usable_hatches, 2);
}

TEST(Compiler, StopsAtWhatBlocks) {
  const Dict design = sample_tank();
  EXPECT_TRUE(Compiler::compile(design).ready());
  design.array("accessories").clear();  // its exhaust
  const Blueprint stopped = Compiler::compile(design);
  EXPECT_EQ(stopped.errors.size(), 1u);
  EXPECT_FALSE(stopped.report);
  const Blueprint draft = Compiler::compile(design, DRAFT);
  EXPECT_EQ(draft.errors, stopped.errors);
  EXPECT_TRUE(draft.report && !draft.ready());

  // While this object lives the core kernel is off. That adds a second error to the one for the
  // exhaust, and then not even a draft has a report.
  const Kernels::WithoutCore off;
  const Blueprint bare = Compiler::compile(design, DRAFT);
  EXPECT_EQ(bare.errors.size(), 2u);
  EXPECT_FALSE(bare.report);
}

TEST(Compiler, RefusesCompositesThatCoincideOrVanish) {
  const Dict design = sample_tank();
  const auto frames = *Plate::frames(design);
  const Dict module = composite_module(spot_near(frames, {0, 0.3, -4}, 0, 4), 1, 0.3);
  const Dict twin = module.copy(), thicker = module.copy(), lost = module.copy();
  // Reaches three levels down into the copy, so copy() must be deep, or the first module would
  // change as well.
  thicker.dict("composite").dict("scheme").array("layers").dict(0).set("mm", 21.0);
  lost.dict("mount").set("surface_missing", true);
  for (const Dict& part : {module, twin, thicker, lost}) WeaponLayout::insert(design, "armor", part);
  // Four modules at one spot give just two errors. The pair of module and twin is named once, by
  // the twin, and the lost one for its missing surface. The thicker one shares their place but not
  // their solid, so it passes.
  EXPECT_EQ(Compiler::compile(design).errors,
            (std::vector{Composite::label(twin) + " 与另一模块的实体完全重合。请移动或拆除其中一块。",
                         Composite::label(lost) + " 没有可用几何，请重新选择安装面或缩小切口。"}));
}

// Each part is harmless by itself.
TEST(Compiler, RefusesMoreThanAMachineCanBear) {
  const Dict launcher{{"type", Smoke::KIND}, {"smoke", Dict{{"count", double(Smoke::MAX_TUBES)}}}};
  const Dict quad = ERA::new_part(0, ERA::Layout::QUAD);
  const MountFrames frames = *Plate::frames(sample_tank());
  const Dict module = composite_module(spot_near(frames, {0, 0.3, -4}, 0, 4), 0.4, 0.3);
  struct Row {
    const char* list;
    Dict part;
    int ample;  // more than anybody has built
    const char* name;
  };
  const Row rows[]{{"accessories", launcher, 50, "烟雾弹发射器"},
                   {"accessories", Dict{{"type", "opt01"}}, 180, "瞄准与夜视装置"},
                   {"accessories", Dict{{"type", "crate"}}, 240, "车辆装饰"},
                   {"armor", quad, 500, "爆炸反应装甲"},
                   {"armor", External::fresh(0), 360, "裙甲与格栅"},
                   {"armor", module, 100, "复合装甲"}};
  // Each list is filled twice: up to the ample count, which must pass, and then to 700, which must
  // be refused in words that name the kind of part and the count.
  for (const auto& [list, part, ample, name] : rows) {
    SCOPED_TRACE(name);
    Dict design = sample_tank();
    Array parts = design.make_array(list);
    // For accessories this also takes away the exhaust, which is an error in itself. The refusal
    // is still the only error expected, so the check for too many parts comes before the others
    // and ends them.
    parts.clear();
    while (std::ssize(parts) < ample) parts.push(part);
    EXPECT_FALSE(Design::overload(design));
    while (std::ssize(parts) < 700) parts.push(part);
    const std::string refusal = Text::format("整车部件过多，无法试车和出战。请先减少%s（700 件）。", name);
    EXPECT_EQ(Compiler::compile(design).errors, std::vector{refusal});
  }

  // The workshop still opens such a vehicle.
  const Dict design = battle_tank();
  for (int i = 0; i < 600; ++i) design.array("accessories").push(launcher.copy());
  const Blueprint draft = Compiler::compile(design, DRAFT);
  EXPECT_TRUE(draft.report);
  EXPECT_EQ(draft.errors.size(), 1);
}

TEST(Compiler, RefusesModulesThatFollowTooManyPlates) {
  const auto one = std::ranges::find(Samples::SAMPLES, "offensive_tank", &Samples::Sample::stem);
  const Dict design = Samples::read(one->id)->design;
  const MountFrames frames = *Plate::frames(design);
  // The turret's origin in the vehicle turns the offset beside it into a point that can be looked
  // up among the frames.
  const Vec3 turret = WeaponLayout::host_pose(design, 1).origin;
  const Dict module = composite_module(spot_near(frames, turret + Vec3(-2, 0.4, 0), 1, 2), 1.2, 0.7);
  const Array cut{-0.2, -0.2, 0.05, 0.05}, other{0.2, 0.2, 0.05, 0.05};
  module.dict("composite").set("cuts", Array{cut, other});
  for (int i = 0; i < 110; ++i) WeaponLayout::insert(design, "armor", module.copy());
  // The modules are few enough to pass the count of parts, so the refusal below can only come from
  // the plates that they and their cuts follow.
  ASSERT_FALSE(Design::overload(design));
  EXPECT_EQ(Compiler::compile(design).errors,
            std::vector<std::string>{
                "复合装甲贴合的细碎装甲面过多。请减少模块和切口，或将模块改装到平整的装甲面。"});
}

TEST(Compiler, MeasuresTheDrive) {
  const Dict design = sample_tank();
  // Compiles anew at each call, and so sees every edit made to the design since the last one.
  const auto report = [&] { return *Compiler::compile(design, DRAFT).report; };
  const Report whole = report();
  EXPECT_GT(whole.range_km, 10);
  EXPECT_FALSE(find_row(whole, "基础传动机构"));

  Dict radiator = module(design, "radiator");
  radiator.set("capacity", 0.2);
  // Capacity is bounded from below: 0.2 cools exactly as much as 0.5, and both give half the first
  // figure.
  const double least = report().cooling;
  radiator.set("capacity", 0.5);
  EXPECT_EQ(report().cooling, least);
  EXPECT_NEAR(least, whole.cooling / 2, 1e-9);
  EXPECT_EQ(Compiler::compile(design, DRAFT).warnings.back().text, "有效散热不足，持续高负载可能过热。");

  // Of two gearboxes the one nearer to the sprockets is in use, whichever comes first.
  Array modules = design.array("modules");
  Dict far = module(design, "gearbox").copy();
  // Mirrored along the length, which puts the copy at the other end of the vehicle.
  far.set("p", numbers(far.vec3("p") * Vec3(1, 1, -1)));
  const int nearer = whole.gearbox_index;
  modules.push(far);
  EXPECT_EQ(report().gearbox_index, nearer);
  // Swaps the order: a copy of the nearer gearbox goes to the end and the original is removed, so
  // the far one now comes first. The choice must follow the nearer one to the last index.
  modules.push(modules.dict(nearer).copy());
  modules.remove(nearer);
  EXPECT_EQ(report().gearbox_index, std::ssize(modules) - 1);

  remove_module(design, "gearbox");
  // Without a gearbox a basic transmission of 125 is weighed in its place. The temporary report
  // lives to the end of the statement, so the pointer into it holds.
  EXPECT_EQ(find_row(report(), "基础传动机构")->samples[0].w, 125);
  remove_module(design, "engine");
  const Report still = report();
  // With no engine there is nothing to drive: the index is -1, the figures are zero, and the basic
  // transmission goes too.
  EXPECT_EQ(still.engine_index, -1);
  EXPECT_EQ(still.range_km + still.power + still.cooling, 0);
  EXPECT_FALSE(find_row(still, "基础传动机构"));
}

TEST(Compiler, JudgesAWheeledChassis) {
  Dict design = sample_tank();
  design.set("road", RoadLayout::quick(design.dict("hull"), 3));
  const Blueprint blueprint = Compiler::compile(design, DRAFT);
  const Report& report = *blueprint.report;
  ASSERT_TRUE(report.road);
  expect_rows_add_up(report);
  EXPECT_FALSE(find_row(report, "左履带及导轮"));
  EXPECT_TRUE(find_row(report, "第 3 轴右车轮及悬挂"));
  // Three axles of two wheels, each wheel driven.
  EXPECT_EQ(report.road->driven, 6);
  // The start must be high enough to keep the wheels off the ground: with ground_y at -0.9 it is
  // at least 0.937.
  EXPECT_GE(report.spawn, 0.037 - report.road->ground_y);
  EXPECT_NEAR(report.estimated_kph, report.drive.speed * 3.6, 1e-9);
  const bool heavy = report.mass > report.road->capacity;
  // Works both ways: the warning must appear when the load exceeds the tyres, and must not when it
  // doesn't.
  EXPECT_EQ(heavy, texts(blueprint.warnings).find("超过轮胎合计") != std::string::npos);
}

TEST(Compiler, WarnsOfTilesThatSitBadly) {
  const Dict design = sample_tank();
  const auto surfaces = *ReactiveMounts::frames(design);
  const MountSpot front = spot_near(surfaces, {0, -0.3, -4}, 0, 5);
  // Fits each tile at the same point of the same frame, then overrides entries of its mount, so
  // the tiles differ only in what is passed here.
  const auto tile = [&](std::initializer_list<std::pair<Key, Value>> mount) {
    const Dict part = ReactiveMounts::fit(0, *front.frame, front.point, surfaces);
    part.dict("mount").merge(Dict(mount));
    WeaponLayout::insert(design, "armor", part);
  };
  tile({});
  tile({{"gap", 0.15}});
  tile({{"surface_missing", true}});
  tile({{"free", true}, {"surface_missing", true}});
  // Thins the plate under the tiles after they were fitted; the first note quotes these 20 mm.
  design.dict("hull").array("plating").array(5).set(0, 20.0);

  std::vector<std::string> notes;
  for (const Issue& issue : Compiler::compile(design, DRAFT).warnings)
    if (issue.page == ERA::PAGE) notes.push_back(issue.text);
  // Four tiles give three notes, one each and in the order of the list. The fourth is free, so its
  // missing surface doesn't matter.
  ASSERT_EQ(notes.size(), 3u);
  EXPECT_TRUE(notes[0].ends_with(" · 承载装甲 20 mm，触发时有自损风险。"));
  EXPECT_TRUE(notes[1].ends_with(" · 离承载面过远，请重新吸附。"));
  EXPECT_TRUE(notes[2].ends_with(" 的承载面已失效，请重新吸附。"));
}

// Boards in a turret slow it down by the inertia they add.
TEST(Compiler, SlowsTurretsByTheirFittings) {
  const Dict design = sample_tank();
  const TraverseProfile free = Compiler::compile(design).report->traverses.at(1);
  InteriorLayout::add(design, InteriorLayout::BOARDS, InteriorLayout::board("BH01", 1, {0.3, 0.3, 0.4}));
  const Blueprint blueprint = Compiler::compile(design);
  const TraverseProfile& slowed = blueprint.report->traverses.at(1);
  const double added = slowed.inertia - free.inertia, mass = blueprint.report->interior_fittings->mass;
  // The board sits 0.3 across and 0.4 along from the turret's axis: 0.09 + 0.16 = 0.25, the
  // squared distance. Its height adds nothing.
  EXPECT_NEAR(added, mass * 0.25, 1e-6);
  // Speed falls with the square root of the inertia, to which a fixed 2050 is added on both sides.
  EXPECT_NEAR(slowed.speed, free.speed * std::sqrt((2050 + free.inertia) / (2050 + slowed.inertia)), 1e-9);
  EXPECT_NEAR(slowed.mass - free.mass, mass, 1e-9);
}

// Whatever the loader lets through compiles to finite figures.
TEST(Compiler, SurvivesMutations) {
  const Dict whole = battle_tank();
  // A fixed seed gives the same mutants in each run, so a failure can be repeated.
  Random random(11);
  int compiled = 0;
  for (int i = 0; i < 1500; ++i) {
    const Dict design = whole.copy();
    mutate(random, design);
    const Dict decoded = Design::decode(design);
    // The loader answers with an empty Dict when it refuses a design; such mutants are passed
    // over.
    if (decoded.empty()) continue;
    ++compiled;
    const Blueprint blueprint = Compiler::compile(decoded, DRAFT);
    expect_rows_add_up(*blueprint.report);
    EXPECT_TRUE(Json::write(Compiler::record(blueprint)));
  }
  // Guards against a test that checks nothing because the loader refused nearly every mutant.
  EXPECT_GT(compiled, 100);
}

TEST(Compiler, SummarizesForLists) {
  const Dict design = battle_tank();
  const Dict summary = Compiler::summary(design);
  // Compares the whole Dict, so that a key added to the summary fails here too.
  EXPECT_EQ(summary.without({"mass"}),
            (Dict{{"turrets", 1}, {"guns", 3}, {"caliber", 75}, {"weapon", "主炮"}, {"ready", true}}));
  design.array("modules").clear();
  EXPECT_FALSE(Compiler::summary(design).flag("ready"));
  // An empty design must be summed up as well, with no mass, since a list may hold one.
  EXPECT_EQ(Compiler::summary({}).real("mass"), 0);
}

}  // namespace
}  // namespace tess
