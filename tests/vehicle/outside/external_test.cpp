/*
 * Checks add-on armour hung outside the hull: its records, its meshes, its mounting and its
 * weight. A plate is a Dict made by fresh for a numbered kind and then edited; layout turns it
 * into a shared solid, from which contacts and metrics are derived. The outline is stored in the
 * plate as shares of its width and height, so shape edits and mirroring work on the record while
 * sizes enter later. Plates on the vehicle also need mount frames, which the ExternalMounts
 * fixture takes from a sample hull.
 */
#include "vehicle/outside/external.hpp"

#include <gtest/gtest.h>

#include "vehicle/design/record.hpp"
#include "vehicle/kit/expect_pose.hpp"
#include "vehicle/kit/sample_hull.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

// The whole plate in shares of its width and height, centred on the origin and running
// anticlockwise.
const Polygon UNIT{{-0.5, -0.5}, {0.5, -0.5}, {0.5, 0.5}, {-0.5, 0.5}};

Polygon corners(const Dict& plate) {
  return Hull::decoded(plate.array("vertices"));
}

// ---- Records

TEST(ExternalArmor, ReadsItsAuthoredKinds) {
  for (int kind = 0; kind < 15; ++kind) {
    const External::Authored& asset = External::asset(kind);
    EXPECT_FALSE(asset.file.empty());
    // The sign matters as well as the size: an outline that runs the other way round gives a
    // negative area and fails.
    EXPECT_GT(signed_area(asset.outline), 0.8);
    EXPECT_LE(asset.outline.size(), 16u);
    // A detail's size is in shares of the plate, so the product is its share of the plate's box
    // volume; the weight test multiplies it back.
    for (const auto& detail : asset.details)
      EXPECT_NEAR(detail.share, detail.size.x * detail.size.y * detail.size.z, 1e-6);
    EXPECT_EQ(asset.sections.empty(), !External::PROFILES[kind].open);
    if (asset.sections.empty()) continue;
    ASSERT_GT(asset.sections.size(), 4u);
    Rect frame, all;
    // The first four sections are the outer frame and the rest are the bars within it. Order is
    // therefore part of the data: a bar among the first four would spoil both bounds.
    for (std::size_t i = 0; i < asset.sections.size(); ++i) {
      EXPECT_GT(signed_area(asset.sections[i].outline), 0);
      EXPECT_LT(asset.sections[i].low, asset.sections[i].high);
      (i < 4 ? frame : all).add(Rect::of(asset.sections[i].outline));
    }
    EXPECT_EQ(frame, Rect::of(asset.outline));
    // An intersection equal to the bars' own bounds means that no bar reaches beyond the frame.
    EXPECT_EQ(frame.intersection(all), all);
  }
}

TEST(ExternalArmor, MakesPlatesAndGroups) {
  EXPECT_EQ(corners(External::fresh(7)), UNIT);
  EXPECT_FALSE(External::fresh(7).has("skirt_panel"));
  const Dict skirt = External::fresh(12);
  EXPECT_EQ(corners(skirt), Long::outline(12, 0));
  EXPECT_EQ(skirt.dict("skirt_panel"), (Dict{{"rail_x", 0}, {"rail_y", 0}, {"rubber", false}}));
  EXPECT_EQ(corners(External::fresh(5)), External::asset(5).outline);

  const Dict group = External::group_defaults(9);
  EXPECT_EQ(group.text("name"), "苏制传统分段式");
  EXPECT_EQ(group.whole("count"), 5);
  EXPECT_EQ(group.real("gap"), 0.04);
  EXPECT_EQ(group.real("front_angle"), 10);
  EXPECT_EQ(group.real("ground_gap"), 0.2);
  EXPECT_EQ(External::group_defaults(5).text("name"), "格栅组");
  EXPECT_FALSE(External::group_defaults(5).has("lean"));

  Dict cage = External::fresh(6);
  cage.merge({{"id", 17.0}, {"corner", Dict{{"turn", 90.0}}}});
  EXPECT_EQ(External::label(cage), "方格笼式装甲 · L 形转角");
  // The id was stored as the real number 17.0, yet the key has to carry it as a whole number.
  EXPECT_EQ(External::key(cage), "external_armor:17");
  EXPECT_EQ(External::page(cage), "grille");
}

TEST(ExternalArmor, KeepsEditedOutlines) {
  Dict plate = External::fresh(2);
  // Set before set_shape, because the corners are written out already mirrored. The expected list
  // still runs anticlockwise: up the right edge, along the top, down the left.
  plate.dict("external").set("flip", true);
  External::set_shape(plate, 2);
  EXPECT_EQ(corners(plate),
            (Polygon{{0.5, -0.27}, {0.5, 0.5}, {-0.5, 0.5}, {-0.5, -0.34}, {-0.4, -0.5}, {0.37, -0.5}}));
  // An edited outline survives a change of kind, so the six corners stay.
  External::change_kind(plate, 0);
  EXPECT_EQ(External::kind(plate), 0);
  EXPECT_EQ(corners(plate).size(), 6u);
  External::set_shape(plate, 0);
  // Back on shape 0 the plate follows its kind again and takes the outline of kind 4, mirrored
  // because flip is still set.
  External::change_kind(plate, 4);
  EXPECT_EQ(corners(plate), mirrored(External::asset(4).outline));
}

// A cover on a kind that has none is only data left behind.
TEST(ExternalArmor, IgnoresCoversOfOtherKinds) {
  Dict plate = External::fresh(0);
  plate.set("skirt_cover", Dict{{"reach", 1e9}});
  EXPECT_FALSE(External::is_covered(plate));
  EXPECT_EQ(External::outline(plate), External::asset(0).outline);
}

// ---- Long skirts

TEST(LongSkirt, FoldsItsEnds) {
  Dict plate = External::fresh(11);
  plate.merge({{"width", 1.0}, {"height", 0.8}, {"skirt_cover", Long::cover_for(11)}});
  plate.dict("skirt_cover").merge({{"front_run", 0.8}, {"rear_drop", 0.3}, {"mid_depth", 0.5}});
  const auto left = Long::cover_profile(plate);
  EXPECT_NEAR(left[2].x, -0.5 + 0.3, 1e-12);
  // With a height of 0.8 the top lies at 0.4, so this end comes to 0.4 - 0.432 = -0.032.
  EXPECT_NEAR(left[0].y, 0.4 - 0.54 * 0.8, 1e-12);
  const Polygon sheet = Long::cover_outline(plate);
  EXPECT_NEAR(sheet[6].y, 0, 1e-12);                             // at mid-height …
  // The profile is in metres and the sheet in shares of the height: -0.032 / 0.8 = -0.04, less
  // 0.06 / 0.8 = 0.075, gives -0.115.
  EXPECT_NEAR(sheet[7].y, left[0].y / 0.8 - 0.06 / 0.8, 1e-12);  // … or below the fold's end

  plate.dict("external").set("side", 1.0);
  const auto right = Long::cover_profile(plate);
  // Mirroring reverses the winding, so the points are also listed backwards: right[0] answers to
  // left[5].
  for (int i = 0; i < 6; ++i) EXPECT_EQ(right[i], Vec2(-left[5 - i].x, left[5 - i].y));
}

TEST(LongSkirt, TracesShotsThroughItsCells) {
  const auto cells = Long::cells(UNIT, {2, 1, 0.04});
  ASSERT_EQ(cells.size(), 10u);
  // The ten cells form two runs of five. The ray has to meet exactly one run, so neither a gap nor
  // an overlap between them goes unnoticed at this point.
  const auto hit = ray_region({0.3, -0.1, 1}, FORWARD, std::span(cells).subspan(0, 5));
  const auto other = ray_region({0.3, -0.1, 1}, FORWARD, std::span(cells).subspan(5, 5));
  ASSERT_NE(hit.has_value(), other.has_value());
  // The sheet is 0.04 thick about z = 0 and the ray starts at z = 1, so it enters after 0.98 and
  // leaves after 1.02.
  EXPECT_NEAR((hit ? hit : other)->entry, 0.98, 1e-12);
  EXPECT_NEAR((hit ? hit : other)->exit, 1.02, 1e-12);
  // Numbers are grouped by the thousand: 0 to 999 belong to region 0, the next thousand to region
  // 1, and 2000 is past the last.
  EXPECT_EQ(Long::region(999), 0);
  EXPECT_EQ(Long::region(1999), 1);
  EXPECT_EQ(Long::region(2000), -1);
}

// ---- Layouts

Dict grille(std::initializer_list<std::pair<Key, Value>> corner) {
  Dict plate = External::fresh(6);
  plate.set("corner", Dict(corner));
  return plate;
}

// Every layout is a closed solid: its triangles enclose the volume that it weighs.
TEST(ExternalLayout, EnclosesItsVolume) {
  std::vector<Dict> plates;
  for (int kind = 0; kind < 15; ++kind) {
    for (const int shape : {0, 2, 3, 4}) {
      plates.push_back(External::fresh(kind));
      // The flip must be in place before set_shape writes the corners; even shapes are thus tried
      // mirrored and odd ones not.
      plates.back().dict("external").set("flip", shape % 2 == 0);
      External::set_shape(plates.back(), shape);
    }
    if (!External::is_long(kind)) continue;
    plates.push_back(External::fresh(kind));
    plates.back().merge({{"width", 5.0}, {"skirt_cover", Long::cover_for(kind)}});
  }
  plates.push_back(grille({{"return_width", 0.6}, {"along", -1}, {"across", 1}, {"turn", 70}}));
  for (const Dict& plate : plates) {
    const auto layout = External::layout(plate);
    // Summing over the triangles gives the right volume and centre only if the surface is closed
    // and its faces point outward, so a hole or a turned triangle shows up here.
    const Moments solid = moments(layout->triangles);
    EXPECT_GT(layout->volume, 0.0002);
    EXPECT_NEAR(solid.volume, layout->volume, 1e-9) << External::label(plate);
    EXPECT_LT(distance(solid.center(), layout->center), 1e-6);
    ASSERT_EQ(layout->normals.size(), layout->triangles.size());
    for (std::size_t i = 0; i < layout->normals.size(); i += 3) {
      const Vec3 facing = area_vector(std::span(layout->triangles).subspan(i, 3));
      // The 0.999 allows a unit normal to lean about 2.6 degrees from its triangle. A triangle
      // without area passes too, as 0 >= 0.
      EXPECT_GE(dot(facing, layout->normals[i]), length(facing) * 0.999);
    }
    EXPECT_TRUE(layout->bounds.grown(1e-9).contains(Box::of(layout->triangles).low));
    EXPECT_EQ(layout->skirt_cells.empty(), !External::is_long(External::kind(plate)));
  }
}

TEST(ExternalLayout, FramesEditedGrilles) {
  Dict plate = External::fresh(5);
  const auto standard = External::layout(plate);
  EXPECT_TRUE(standard->standard);
  // Layouts are compared by address: a copy with equal content gets the same object, so the lookup
  // goes by content and not by the Dict's identity.
  EXPECT_EQ(External::layout(plate.copy()), standard);  // the very same
  External::set_shape(plate, 3);
  const auto stepped = External::layout(plate);
  EXPECT_FALSE(stepped->standard);
  EXPECT_LT(stepped->volume, standard->volume);
  // Its notch stays free, and its rim follows the outline.
  const Vec3 size{plate.real("width"), plate.real("height"), 1};
  // Shares are scaled to metres here. The depth factor of 1 leaves the ray's start at z = 1, in
  // front of the grille.
  const auto hits = [&](const Vec2& share) {
    for (std::size_t i = 0; i < stepped->triangles.size(); i += 3) {
      const Vec3* corner = &stepped->triangles[i];
      if (ray_triangle(Vec3(share, 1) * size, FORWARD, corner[0], corner[1], corner[2])) return true;
    }
    return false;
  };
  // The three probes bracket the notch at negative x and y: its inside is open, while x = -0.26
  // and y = -0.21 already meet the rim.
  EXPECT_FALSE(hits({-0.4, -0.4}));
  EXPECT_TRUE(hits({-0.26, -0.4}));
  EXPECT_TRUE(hits({-0.4, -0.21}));

  // The edges of this outline cross at the centre, so it encloses no proper area. The result is an
  // empty layout with no contacts instead of a failure.
  plate.set("vertices", Hull::encoded(Polygon{{-0.5, -0.5}, {0.5, 0.5}, {0.5, -0.5}, {-0.5, 0.5}}));
  const auto broken = External::layout(plate);
  EXPECT_EQ(broken->volume, 0);
  EXPECT_TRUE(External::contacts(plate, *broken).empty());
}

TEST(ExternalLayout, KeepsTheLastLayouts) {
  Dict plate = External::fresh(0);
  const auto first = External::layout(plate);
  for (int i = 1; i <= 96; ++i) {
    Dict other = plate.copy();
    // Widths from 1.01 to 1.96 give 96 different layouts, enough to push the first one out. Asking
    // for it again then builds a new object at another address.
    other.set("width", 1 + i * 0.01);
    External::layout(other);
  }
  EXPECT_NE(External::layout(plate), first);
}

TEST(ExternalLayout, CollidesByItsHullOrItsRail) {
  const auto contact = [](const Dict& plate) {
    const auto contacts = External::contacts(plate, *External::layout(plate));
    // The count is checked within the helper, which is why the last call below can ignore its
    // result: a grille with a corner must give two contacts.
    EXPECT_EQ(contacts.size(), plate.has("corner") ? 2u : 1u);
    return contacts[0];
  };
  Dict plate = External::fresh(0);
  // A hull contact holds the outline twice, once for each face of the plate.
  EXPECT_EQ(contact(plate).points.size(), 2 * External::asset(0).outline.size());
  // Changing the height makes the contact a plain box, which has a size instead of relying on
  // points.
  plate.set("height", 0.96);
  EXPECT_TRUE(contact(plate).size);

  const Dict rubber = External::fresh(3);
  const auto rail = contact(rubber);
  ASSERT_TRUE(rail.size);
  EXPECT_NEAR(rail.size->y, 0.075, 1e-12);
  // The rubber skirt collides only by its rail, 0.075 high, whose middle lies 0.38 of the 0.69
  // height above the centre: 0.2622.
  EXPECT_NEAR(rail.pose.origin.y, 0.38 * 0.69, 1e-12);
  contact(grille({{"return_width", 0.6}, {"along", 1}, {"across", 1}, {"turn", 90}}));
}

// A full-length skirt goes round the running gear, however it leans.
TEST(ExternalLayout, WrapsTheRunningGear) {
  const External::Envelope gear{{{-1.9, -0.9, -2.6}, {-1.3, 0.3, 2.7}},
                                {Vec3(-1.6, -0.2, -2.2), Vec3(-1.6, -0.25, 2.3)}};
  for (const double lean : {-8.0, 0.0, 12.0}) {
    // The plate's z axis is its outer face. The lean is applied in the plate's own frame before it
    // is turned to the side, and the assertion below confirms that it still looks towards negative
    // x.
    const Transform pose{facing(RIGHT) * rotation(Angles{-lean, 0, 0}), {-1.95, 0.1, 0}};  // faces left
    ASSERT_LT(pose.basis[2].x, -0.9);
    const Dict plate = External::fresh(7);
    const auto layout = External::wrapped_layout(plate, pose, gear);
    ASSERT_EQ(layout->clearance_pieces.size(), 4u);
    EXPECT_NEAR(moments(layout->triangles).volume, layout->volume, 0.05 * layout->volume);
    int inside = 0;
    // The corners of the mesh have to keep 15 mm clear of the gear, so the box is grown before
    // they are counted.
    const Box tracks = gear.span.grown(0.015);
    for (const Vec3& point : layout->triangles) inside += tracks.contains(pose * point);
    EXPECT_EQ(inside, 0) << lean;
    const Box all = transformed(layout->bounds, pose);
    // The wrapped skirt has to pass both ends and the top by over 50 mm. As it hangs at x = -1.95,
    // reaching past the high x side means that it goes round to the inner face.
    EXPECT_LT(all.low.z, gear.span.low.z - 0.05);
    EXPECT_GT(all.high.z, gear.span.high.z + 0.05);
    EXPECT_GT(all.high.y, gear.span.high.y + 0.05);
    EXPECT_GT(all.high.x, gear.span.high.x);
  }
  // One that lies flat hangs beside nothing.
  const Dict flat = External::fresh(7);
  // A plate turned flat gets its ordinary layout, the same object and not merely an equal one.
  EXPECT_EQ(External::wrapped_layout(flat, {rotation(RIGHT, PI / 2), {}}, gear), External::layout(flat));
}

// ---- On the vehicle

class ExternalMounts : public testing::Test {
 protected:
  // The zone has to be a face of the sample hull, as the search result is dereferenced directly.
  // The reference points into frames and lives no longer than they do.
  const MountFrame& face(int zone) const { return *std::ranges::find(*frames, zone, &MountFrame::face); }

  Shared<MountFrames> frames = Plate::frames(Dict{{"hull", sample_hull()}});
};

TEST_F(ExternalMounts, StandsWhereItIsHungAndMirrors) {
  const MountFrame& side = face(2);
  // The pose is turned by 12 degrees and shifted off the anchor point, so it can only be recovered
  // if the mount stores both offsets.
  const Transform stands{side.basis * rotation(Angles{0, 12, 0}),
                         side.to_vehicle(side.rect.center()) + Vec3(-0.4, 0.1, 0.2)};
  Dict plate = External::fresh(9);
  External::install(plate, side, side.to_vehicle(side.rect.center()), stands);
  expect_same(Plate::pose(plate, *frames), stands);
  // An uneven side and rail make the plate lopsided, so a reflection that left either alone would
  // fail the round trip below.
  plate.dict("external").set("side", -1.0);
  plate.dict("skirt_panel").set("rail_x", 0.2);

  Dict copy = plate.copy();
  ASSERT_TRUE(External::reflect(plate, copy, *frames, 0));
  expect_same(Plate::pose(copy, *frames), mirrored(stands));
  EXPECT_EQ(corners(copy), mirrored(corners(plate)));
  EXPECT_EQ(copy.dict("external").whole("side"), 1);
  Dict again = copy.copy();
  // Reflecting twice has to restore the flip, the panel and the vertices, or repeated mirroring
  // would make plates drift.
  ASSERT_TRUE(External::reflect(copy, again, *frames, 0));
  EXPECT_EQ(again.dict("skirt_panel"), plate.dict("skirt_panel"));
  EXPECT_EQ(again.dict("external").flag("flip"), plate.dict("external").flag("flip"));
  EXPECT_EQ(again.array("vertices"), plate.array("vertices"));

  // Nothing lies opposite the middle.
  const MountFrame& roof = face(0);
  Dict middle = External::fresh(0);
  // At x = 0.01 the mirror image would all but cover the plate itself. The refusal must also leave
  // the target as it was.
  External::install(middle, roof, {0.01, 0.7, 0}, {roof.basis, {0.01, 0.9, 0}});
  copy = middle.copy();
  EXPECT_FALSE(External::reflect(middle, copy, *frames, 0));
  EXPECT_EQ(copy, middle);
}

TEST_F(ExternalMounts, FindsTheFaceBehindIt) {
  const MountFrame& side = face(3);
  const Vec3 on = side.to_vehicle(side.rect.center()), out = side.basis[2];
  const auto far = External::face_inward(*frames, 0, on + out * 0.5, out);
  ASSERT_TRUE(far);
  EXPECT_NEAR(far->distance, 0.5, 1e-9);
  EXPECT_LT(distance(far->point, on), 1e-9);
  // A point may lie slightly behind the face and still find it, with a negative distance: 10 mm is
  // accepted and 20 mm is not.
  const auto sunk = External::face_inward(*frames, 0, on - out * 0.01, out);
  ASSERT_TRUE(sunk);
  EXPECT_NEAR(sunk->distance, -0.01, 1e-9);
  EXPECT_FALSE(External::face_inward(*frames, 0, on - out * 0.02, out));
  EXPECT_FALSE(External::face_inward(*frames, 7, on + out * 0.5, out));
  EXPECT_FALSE(External::face_inward(*frames, 0, on + out * 0.5 + UP * 5.0, out));
}

// ---- Brackets and weight

TEST_F(ExternalMounts, HangsOnBrackets) {
  const MountFrame& side = face(3);
  const auto hung = [&](Dict plate, double away) {
    const Vec3 center = side.to_vehicle(side.rect.center());
    External::install(plate, side, center, {side.basis, center + side.basis[2] * away});
    return plate;
  };
  Dict plate = External::fresh(0);
  // The third bracket comes in at a width of exactly 1.8; 1.79 still makes do with two.
  for (const auto& [width, brackets] : {std::pair{1.79, 2u}, {1.8, 3u}}) {
    plate.set("width", width);
    EXPECT_EQ(External::metrics(hung(plate, 0.3), *frames).braces.size(), brackets);
  }
  const External::Metrics metrics = External::metrics(hung(plate, 0.3), *frames);
  for (const External::Brace& brace : metrics.braces) {
    // Braces are given in the plate's frame, where the hull lies 0.3 behind. Start and end share x
    // and y, so each runs straight back.
    EXPECT_NEAR(brace.end.z, -0.3, 1e-9);
    EXPECT_LT(distance(Vec2(brace.start), Vec2(brace.end)), 1e-9);
  }

  const auto members = [](double reach) {
    const External::Brace brace{{0, 0, 0}, {0, 0, -reach}};
    return External::members({&brace, 1});
  };
  // The number of parts grows with the reach: none at 10 mm, four at 150 mm and a fifth by 170 mm.
  EXPECT_EQ(members(0.01).size(), 0u);
  EXPECT_EQ(members(0.15).size(), 4u);
  EXPECT_EQ(members(0.17).size(), 5u);
  for (const auto& member : members(0.15)) EXPECT_FALSE(Transform{member.axes}.mirrors());
}

TEST_F(ExternalMounts, WeighsBodyDetailsAndBrackets) {
  Dict rubber = External::fresh(3);
  const double box = 1.06 * 0.69 * 0.024;
  double details = 0;
  // Shares become volumes through the box and masses through a density of 1420 for rubber or 7850
  // for the rest, so each detail needs its own material flag.
  for (const auto& detail : External::asset(3).details)
    details += detail.share * box * (detail.rubber ? 1420 : 7850);
  const double body = External::layout(rubber)->volume * 1420;
  const External::Metrics metrics = External::metrics(rubber, *frames);
  EXPECT_TRUE(metrics.braces.empty());  // it hangs nowhere
  EXPECT_NEAR(metrics.mass, body + details, 1e-9);
  External::set_shape(rubber, 1);
  // Shape 1 leaves a plain box without the details: 0.0175536 * 1420 is about 24.93 kg.
  EXPECT_NEAR(External::metrics(rubber, *frames).mass, box * 1420, 1e-9);

  // Moving the mass centre to the origin removes the offset term, leaving m * w * w / 12, about
  // 2.33 here. Neither height nor thickness enters the result.
  const Transform over{Basis(1.0), -metrics.local_center};
  EXPECT_NEAR(External::inertia(rubber, over, metrics), metrics.mass * 1.06 * 1.06 / 12, 1e-9);
}

}  // namespace
}  // namespace tess
