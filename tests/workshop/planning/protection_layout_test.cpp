/*
 * Takes groups of armor panels through planning, installing, editing, mirroring and removal. A
 * plan only works out parts, notes and perhaps a problem; install_group writes the parts into the
 * design and returns the group's id, which has to go into the settings before the group is planned
 * again. With the keep flag the plates already there are taken into account, without it the group
 * is made afresh. Plates are found by side and slot, -1 being left and 1 right, and designs are
 * decoded after the steps that edit them.
 */
#include "workshop/planning/protection_layout.hpp"

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/kit/freed.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/running/road_layout.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

using ProtectionLayout::Plan;

using Places = std::map<std::pair<int, int>, Dict>;  // (side, slot) → plate

Places places(const std::vector<Dict>& parts) {
  Places found;
  for (const Dict& part : parts) {
    const Dict external = part.dict("external");
    // Two plates with the same side and slot would overwrite each other here, and the count below
    // would then fall short.
    found[{int(external.whole("side")), int(external.whole("slot"))}] = part;
  }
  EXPECT_EQ(found.size(), parts.size());
  return found;
}

// Reads the design anew on each call, so it has to be called again after a step that adds or
// removes plates.
Places members(const Dict& design, int group) {
  std::vector<Dict> parts;
  for (const Dict& part : records(design, "armor"))
    if (part.dict("external").whole("group") == group) parts.push_back(part);
  return places(parts);
}

// The frames are worked out for the design as it is now, so the place is right after edits to
// plates or hull, too.
Vec3 stands(const Dict& design, const Dict& part) {
  return Plate::pose(part, *Plate::frames(design)).origin;
}

std::string joined(const std::vector<std::string>& notes) {
  std::string all;
  for (const std::string& note : notes) all += note + "\n";
  return all;
}

// The loader refuses a design with twins that don't name each other, with two plates in one
// place, or with a plate that is too large.
void expect_sound(const Dict& design, const char* after) {
  EXPECT_FALSE(Design::decode(design.copy()).empty()) << after;
}

// Coverage 0 means the sides alone, 1 adds the rear and 2 the front as well.
struct Case {
  const char* name;
  Dict design;
  int kind;
  int coverage = 0;
};

// Three hulls times six kinds give 18 cases. Each has its own copy of the design, because the test
// edits it in place.
std::vector<Case> cases() {
  std::vector<Case> all;
  const std::pair<const char*, Dict> hulls[]{
      {"light", sample_tank(0)}, {"heavy", sample_tank(2)}, {"free", freed(sample_tank(1))}};
  for (const auto& [name, design] : hulls)
    for (const auto& [kind, coverage] : {std::pair(0, 0), {5, 2}, {6, 1}, {9, 0}, {13, 0}, {7, 0}})
      all.push_back({name, design.copy(), kind, coverage});
  return all;
}

// Who is always warned reads no warning.
TEST(ProtectionLayout, WarnsOfSkirtsInTheTracksAndOfNoOthers) {
  // Goes on counting from sample to sample, so that different kinds get their turn without trying
  // every kind on every sample.
  int kind = 0;
  for (const Samples::Sample& sample : Samples::SAMPLES) {
    Dict design = Samples::read(sample.id)->design;
    // Designs on road wheels have no tracks for a skirt to hang in.
    if (RoadLayout::active(design)) continue;
    Array bare;
    for (const Dict& part : records(design, "armor"))
      if (!part.has("external") && !part.has("era")) bare.push(part);
    // The sample's own skirts and tiles go first, so that a warning can only come from the group
    // installed below.
    design.merge({{"armor", bare}, {"skirt_groups", Array()}});
    while (External::is_full_length(kind)) ++kind;  // they go round the tracks, however near they hang
    Dict settings = External::group_defaults(kind++ % int(External::PROFILES.size()));
    for (const double inward : {0.0, 0.35}) {
      // The second pass pushes the same group 0.35 m inward. Its id is in the settings by then, so
      // it is replaced and no second group is added.
      settings.set("lateral", settings.real("lateral") - inward);
      const Plan plan = ProtectionLayout::plan(design, settings, false);
      settings.set("id", ProtectionLayout::install_group(design, settings, plan.parts, false));
      const Issues warnings = Compiler::compile(design).warnings;
      const bool warned = std::ranges::any_of(
          warnings, [](const Issue& one) { return one.text.find("行走机构") != one.text.npos; });
      // Holds in both directions: the usual distance must give no warning, and the skirt pushed
      // inward must give one.
      EXPECT_EQ(warned, inward > 0) << sample.stem << " kind " << settings.whole("kind");
    }
  }
}

TEST(ProtectionLayout, GroupsLiveThroughTheirWholeLife) {
  for (auto& [name, design, kind, coverage] : cases()) {
    SCOPED_TRACE(std::string(name) + " hull, kind " + std::to_string(kind));
    // The number of armor parts before there is a group, against which the counts at the end are
    // taken.
    const std::size_t bare = design.array("armor").size();
    Dict settings = External::group_defaults(kind);
    settings.set("coverage", double(coverage));
    // Plans, installs and notes the id, in this order. The id is what lets the next round find
    // this group instead of starting another.
    const auto apply = [&](bool keep) {
      const Plan plan = ProtectionLayout::plan(design, settings, keep);
      EXPECT_EQ(plan.problem, "");
      EXPECT_GT(plan.mass, 0);
      settings.set("id", double(ProtectionLayout::install_group(design, settings, plan.parts, keep)));
      expect_sound(design, keep ? "planned again" : "planned");
    };
    apply(false);
    const int group = id_of(settings);
    const Places first = members(design, group);
    // Later lines take slot 0 on both sides without asking, so the test stops here if one is
    // missing.
    ASSERT_TRUE(first.contains({-1, 0}) && first.contains({1, 0}));
    // Twins know each other by id, so an edit to one can be carried over to the other.
    EXPECT_EQ(first.at({-1, 0}).dict("external").whole("peer"), id_of(first.at({1, 0})));
    EXPECT_EQ(first.contains({0, External::REAR_SLOT}), coverage >= 1);
    EXPECT_EQ(first.contains({0, External::FRONT_SLOT}), coverage >= 2);

    // Edited plates move along with their group, and their twins with them.
    Dict edited = first.at({1, 0});
    // The mark tells the planner that this plate was changed by hand, so that planning again keeps
    // its height.
    edited.dict("external").set("manual", true);
    edited.set("height", edited.real("height") * 0.9);
    // Carries the edit to the left twin. The number of plates must stay the same, so the old twin
    // is changed or replaced and no extra one is added.
    ProtectionLayout::mirror_module(design, edited, *Plate::frames(design));
    expect_sound(design, "mirrored");
    const Places before = members(design, group);
    EXPECT_EQ(before.size(), first.size());
    EXPECT_EQ(before.at({-1, 0}).real("height"), edited.real("height"));
    const Vec3 old = stands(design, edited), twin = stands(design, before.at({-1, 0}));
    // The twin has to stand at the mirror image of the edited plate, to within 2 mm.
    EXPECT_LT(distance(mirrored(old), twin), 0.002);

    const bool in_one_piece = External::is_long(kind) || External::is_full_length(kind);
    // Kinds that hang in one piece have no slots 1 and 2 to take plates from.
    if (!in_one_piece) {
      // With false only the left plate of slot 1 goes. With true the right plate of slot 2 takes
      // its twin along. That makes three plates fewer, and planning again must not bring them
      // back.
      ProtectionLayout::remove_module(design, before.at({-1, 1}), false);
      ProtectionLayout::remove_module(design, before.at({1, 2}), true);
      expect_sound(design, "plates removed");
    }
    // Takes the settings as the design holds them now, so that what was recorded about removed
    // plates is not lost. The copy keeps the design's own entry unchanged until the group is
    // installed.
    settings = WeaponLayout::find(design.array("skirt_groups"), group).copy();
    settings.set("lateral", settings.real("lateral") + 0.1);
    apply(true);
    const Places kept = members(design, group);
    if (!in_one_piece) {
      EXPECT_FALSE(kept.contains({-1, 1}) || kept.contains({1, 2}) || kept.contains({-1, 2}));
      EXPECT_EQ(kept.size(), first.size() - 3);
    }
    if (kind != 7) {  // the older skirts are always planned afresh
      EXPECT_EQ(kept.at({1, 0}).real("height"), edited.real("height"));
      // The group was moved 0.1 m outward, which on the right side is +x, and the edited plate
      // must follow by just that much.
      EXPECT_LT(distance(stands(design, kept.at({1, 0})), old + Vec3(0.1, 0, 0)), 1e-6);
    }
    // Other parts name their plates by id, as tiles do with their support, so a plate that is kept
    // must keep its id.
    for (const auto& [place, plate] : kept) EXPECT_EQ(id_of(plate), id_of(first.at(place)));

    // Without the keep flag the removed plates come back and the group is as large as at first.
    apply(false);
    EXPECT_EQ(members(design, group).size(), first.size());

    const Dict single = members(design, group).at({1, 0});
    // A released plate no longer belongs to the group, so it outlives the group's removal and
    // leaves one armor part more than at the start. Mirroring it then makes a new twin, which is
    // the second.
    ProtectionLayout::release_group(design, single);
    expect_sound(design, "released");
    ProtectionLayout::remove_group(design, group);
    expect_sound(design, "group removed");
    EXPECT_EQ(design.array("armor").size(), bare + 1);
    EXPECT_TRUE(design.array("skirt_groups").empty());
    ProtectionLayout::mirror_module(design, single, *Plate::frames(design));
    expect_sound(design, "a plate of its own mirrored");
    EXPECT_EQ(design.array("armor").size(), bare + 2);
  }
}

// One part more, and the whole design could not be read again.
TEST(ProtectionLayout, MirrorsNothingIntoAFullDesign) {
  const Dict design = sample_tank(1);
  const Plan plan = ProtectionLayout::plan(design, External::group_defaults(), false);
  const int group = ProtectionLayout::install_group(design, External::group_defaults(), plan.parts, false);
  const Dict single = members(design, group).at({1, 0});
  ProtectionLayout::release_group(design, single);
  ProtectionLayout::remove_group(design, group);
  // This is the design's own list, so filling it fills the design. The fillers need no content,
  // because this test never decodes the design.
  Array armor = design.array("armor");
  while (armor.size() < MAX_PARTS) armor.push(Dict{{"id", 0.0}});
  ProtectionLayout::mirror_module(design, single, *Plate::frames(design));
  EXPECT_EQ(armor.size(), MAX_PARTS);
  // With one place free the twin fits in and the design is exactly full. The peer is then set,
  // which shows that the last part is indeed the twin.
  armor.remove(armor.size() - 1);
  ProtectionLayout::mirror_module(design, single, *Plate::frames(design));
  EXPECT_EQ(armor.size(), MAX_PARTS);
  EXPECT_GT(single.dict("external").whole("peer"), 0);
}

TEST(ProtectionLayout, DividesTheStretch) {
  const Dict design = sample_tank(1);
  design.dict("hull").set("length", 8.0);
  // One stretch and how it is divided, either into a number of panels or by a given panel length.
  // The widths expected are those of the panels alone, without the gaps; an empty list means that
  // no panel fits.
  struct Row {
    double length;  // m of the stretch
    int count;      // 0: panels of a given length
    double unit;
    bool rest;
    double gap;
    std::vector<double> widths;
  };
  // Four panels on 6 m have three gaps of 0.1 between them: (6 - 0.3) / 4 = 1.425. On 7.6 m one
  // panel would be too long, so there are two: (7.6 - 0.1) / 2 = 3.75. Panels of 2 m on 5 m use up
  // 4.2 with their gaps, and the remaining 0.8 is filled only when a rest is allowed.
  const Row rows[]{
      {6, 4, 0, true, 0.1, {1.425, 1.425, 1.425, 1.425}},
      {0.15, 1, 0, true, 0, {}},
      {1, 8, 0, true, 0, {}},                // too narrow
      {7.6, 1, 0, true, 0.1, {3.75, 3.75}},  // no plate is longer than 7.1 m
      {7.05, 1, 0, true, 0.1, {7.05}},
      {5, 0, 2, true, 0.1, {2, 2, 0.8}},
      {5, 0, 2, false, 0.1, {2, 2}},
      {4.09995, 0, 2, true, 0.1, {2, 2}},  // ends a hair beyond the stretch
      {1.5, 0, 2, true, 0.1, {1.5}},
      {1.5, 0, 2, false, 0.1, {}},
  };
  for (const Row& row : rows) {
    SCOPED_TRACE(row.length);
    Dict settings = External::group_defaults();
    // Start and end are fractions of the hull's 8 m, counted from its middle, so 6 m becomes
    // -0.375 to 0.375. Without mirroring only one side is planned, and the parts match the widths
    // one to one.
    settings.merge({{"mirror", false},
                    {"start", -row.length / 16},
                    {"end", row.length / 16},
                    {"mode", row.count == 0 ? 1.0 : 0.0},
                    {"count", std::max(1.0, double(row.count))},
                    {"unit", row.unit},
                    {"last", row.rest},
                    {"gap", row.gap}});
    const Plan plan = ProtectionLayout::plan(design, settings, false);
    // An empty plan has to give its reason, and a plan with panels must not name a problem.
    EXPECT_EQ(plan.problem, row.widths.empty() ? "覆盖区间不足，需调整起点、终点或单块长度。" : "");
    ASSERT_EQ(plan.parts.size(), row.widths.size());
    for (std::size_t i = 0; i < row.widths.size(); ++i)
      EXPECT_NEAR(plan.parts[i].real("width"), row.widths[i], 1e-6);
  }
}

TEST(ProtectionLayout, KeepsClearOfTheRunningGear) {
  const Dict design = sample_tank(1);
  // The wider running gear reaches out to where the skirts hang, and these are lowered by half a
  // metre below, so that the two would meet.
  design.dict("running").set("width", 0.9);
  Dict settings = External::group_defaults(0);
  settings.set("vertical", -0.5);
  for (const bool follow : {true, false}) {
    for (const bool clear : {true, false}) {
      settings.merge({{"follow", follow}, {"auto_clearance", clear}});
      const std::string notes = joined(ProtectionLayout::plan(design, settings, false).notes);
      // A note must appear exactly when the automatic clearance is off, whether or not the panels
      // follow the hull.
      EXPECT_EQ(notes.empty(), clear) << follow << notes;
    }
  }
}

// Where the wings of a corner end, its own and the one that turns off.
std::array<Vec3, 2> wing_ends(const Dict& design, const Dict& corner) {
  const Transform pose = Plate::pose(corner, *Plate::frames(design));
  const Dict shape = corner.dict("corner");
  // The first wing runs along the corner plate's own x axis. The second is that axis turned about
  // the vertical by the corner's angle, with a width of its own. Both start at the plate's origin.
  const Vec3 own = pose.basis[0] * shape.real("along") * corner.real("width");
  const Vec3 turned = rotation(UP, radians(shape.real("turn"))) * pose.basis[0];
  return {pose.origin + own, pose.origin + turned * shape.real("across") * shape.real("return_width")};
}

TEST(ProtectionLayout, ClosesCorners) {
  const Dict design = sample_tank(1);
  Dict settings = External::group_defaults(5);
  settings.set("coverage", 2.0);
  settings.set("follow", false);
  const Plan plan = ProtectionLayout::plan(design, settings, false);
  const Places parts = places(plan.parts);
  // Distance from a wing's end to the nearer upright edge of a panel, so the caller needn't know
  // which edge faces the corner.
  const auto edge_gap = [&](const Dict& panel, const Vec3& end) {
    const Transform pose = Plate::pose(panel, *Plate::frames(design));
    const Vec3 half = pose.basis[0] * panel.real("width") / 2.0;
    return std::min(distance(pose.origin + half, end), distance(pose.origin - half, end));
  };
  // Front panels have slots that follow one another without a hole, so counting up to the first
  // missing one gives their number. The left corner meets the first of them, the right corner the
  // last.
  int across = 0;
  while (parts.contains({0, External::FRONT_SLOT + across})) ++across;
  for (const int side : {-1, 1}) {
    ASSERT_TRUE(parts.contains({side, External::CORNER_SLOT + 1}));
    const auto [own, turned] = wing_ends(design, parts.at({side, External::CORNER_SLOT + 1}));
    EXPECT_NEAR(edge_gap(parts.at({side, 0}), own), 0.015, 1e-6);
    EXPECT_NEAR(edge_gap(parts.at({0, External::FRONT_SLOT + (side < 0 ? 0 : across - 1)}), turned), 0.015,
                1e-6);
  }

  // A panel that the player raised meets no corner, and its neighbours stay whole.
  settings.set("id", double(ProtectionLayout::install_group(design, settings, plan.parts, false)));
  const Dict raised = members(design, id_of(settings)).at({1, 0});
  // The panel is lifted 20 cm and then marked as edited, so the new plan leaves it there. Its edge
  // no longer lines up with the corner, which is left out, and a note tells the player.
  Plate::move(raised, *Plate::frames(design), stands(design, raised) + UP * 0.2);
  raised.dict("external").set("manual", true);
  const Plan again = ProtectionLayout::plan(design, settings, true);
  EXPECT_FALSE(places(again.parts).contains({1, External::CORNER_SLOT + 1}));
  EXPECT_NE(joined(again.notes).find("部分转角间距或夹角不足"), std::string::npos);
}

TEST(ProtectionLayout, HangsSkirtsInOnePieceOverTracks) {
  Dict design = sample_tank(1);
  Dict settings = External::group_defaults(9);
  const Plan plan = ProtectionLayout::plan(design, settings, false);
  // One piece on each side, although such a skirt covers the whole run of the track.
  ASSERT_EQ(plan.parts.size(), 2u);
  EXPECT_GT(*plan.ground_gap, settings.real("ground_gap") + 0.1);  // it hangs above the track
  settings.set("height", 1.6);
  // At 1.6 m the skirt would reach lower than allowed, so it is held at the ground gap from the
  // settings.
  EXPECT_NEAR(*ProtectionLayout::plan(design, settings, false).ground_gap, settings.real("ground_gap"), 1e-6);

  // Takes away the left track. The right side is still planned, and for the older kind a note
  // names the side that was passed over.
  design.array("tracks").set(0, false);
  EXPECT_EQ(ProtectionLayout::plan(design, settings, false).parts.size(), 1u);
  const Plan older = ProtectionLayout::plan(design, External::group_defaults(7), false);
  EXPECT_EQ(older.parts.size(), 1u);
  EXPECT_EQ(older.notes.at(0), "左侧缺少履带或负重轮。");

  // On wheels there is nothing for these skirts to hang over, so the plan gives a problem instead
  // of parts. The wording depends on the kind.
  design.set("road", RoadLayout::quick(design.dict("hull"), 3));
  EXPECT_EQ(ProtectionLayout::plan(design, settings, false).problem, "请先安装履带行走机构。");
  EXPECT_EQ(ProtectionLayout::plan(design, External::group_defaults(8), false).problem,
            "全长侧裙需要履带行走机构。");
}

// Long skirts once were rows of panels. A cover takes over what they carried.
TEST(ProtectionLayout, CoversTakeOverReactiveTiles) {
  const Dict design = sample_tank(1);
  Dict settings = External::group_defaults(9);
  const Plan covers = ProtectionLayout::plan(design, settings, false);
  std::vector<Dict> panels;
  for (const Dict& cover : covers.parts) {
    // Imitates a panel of the former kind: a cover without its mark and only 1.2 m wide.
    Dict panel = cover.copy();
    panel.remove("skirt_cover");
    panel.set("width", 1.2);
    panels.push_back(panel);
  }
  const int group = ProtectionLayout::install_group(design, settings, panels, false);
  settings = WeaponLayout::find(design.array("skirt_groups"), group).copy();
  expect_sound(design, "panels of an older design");

  // Where each tile stands now, by id. The id is what finds the tile again once its panel has been
  // replaced.
  std::map<int, Vec3> tiles;
  for (const auto& [place, panel] : members(design, group)) {
    // Worked out anew for each panel, because the tile inserted on the pass before has changed the
    // design. A face names the armor plate it belongs to by support_id.
    const auto frames = *ReactiveMounts::frames(design);
    const auto face = std::ranges::find(frames, id_of(panel), &MountFrame::support_id);
    ASSERT_NE(face, frames.end());
    const Dict tile = ReactiveMounts::fit(0, *face, stands(design, panel), frames);
    tiles[WeaponLayout::insert(design, "armor", tile)] = Plate::pose(tile, frames).origin;
  }
  // The entry stands for side 1, slot 0, yet both sides have to get their cover.
  settings.set("removed", Array{Array{1.0, 0.0}});  // emptied panels are filled again, too
  const Plan upgrade = ProtectionLayout::plan(design, settings, true);
  ASSERT_EQ(upgrade.parts.size(), 2u);
  ProtectionLayout::install_group(design, settings, upgrade.parts, true);
  expect_sound(design, "covered");
  // These frames have to come from the design after the covers are in, as the tiles now sit on the
  // faces of the covers.
  const auto frames = *ReactiveMounts::frames(design);
  for (const auto& [id, old] : tiles) {
    const Dict tile = WeaponLayout::find(design.array("armor"), id);
    const Dict carrier =
        WeaponLayout::find(design.array("armor"), int(tile.dict("mount").whole("support_id")));
    EXPECT_TRUE(External::is_covered(carrier));
    // A tile must stay on its side of the tank, so its carrier's side has to match the sign of its
    // former x.
    EXPECT_EQ(carrier.dict("external").whole("side"), sign(old.x));
    // The new face lies a little differently from the old one, so a tile may shift, but by less
    // than 10 cm.
    EXPECT_LT(distance(Plate::pose(tile, frames).origin, old), 0.1);
  }
}

}  // namespace
}  // namespace tess
