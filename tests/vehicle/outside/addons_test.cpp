/*
 * Checks accessories through their whole life: weighing, seating on a face, mirroring, storing in
 * containers, hanging on guns, and validation. The fixture keeps one design with its mounting
 * frames, and most tests compare the pose of a part before and after an operation. A part's place
 * is worked out from what carries it, so binding and releasing have to rewrite the record in a way
 * that leaves the part where it stands.
 */
#include "vehicle/outside/addons.hpp"

#include <gtest/gtest.h>

#include "vehicle/design/record.hpp"
#include "vehicle/kit/sample_tank.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/plate.hpp"

namespace tess {
namespace {

// The third axis is left out because the other two determine it in a rotation.
bool equal(const Transform& a, const Transform& b) {
  return about_equal(a.origin, b.origin) && about_equal(a.basis[0], b.basis[0]) &&
         about_equal(a.basis[1], b.basis[1]);
}

class Addon : public testing::Test {
 protected:
  // Returns the handle of the stored record, so tests see what the operations write into it.
  Dict add(std::string_view kind, std::initializer_list<std::pair<Key, Value>> fields = {}) {
    Dict part{{"type", kind}, {"p", numbers(Vec3(0.4, 1.8, 0.3))}};
    part.merge(Dict(fields));
    design.make_array("accessories").push(part);
    return part;
  }
  Transform pose(const Dict& part) { return Addons::pose(part, frames, design); }
  const MountFrame& roof(int host) {
    return *Plate::nearest(frames, {0.4, 3, 0.3}, {.host = host, .face = 0})->frame;
  }
  // Stores the part in the container and leaves it where it stands.
  void store(const Dict& part, const Dict& container) {
    // The pose is read before binding, since bind changes what it is worked out from.
    const Transform at = pose(part);
    Addons::bind(part, Addons::Carrier::STORAGE, Addons::identify(design, container), Addons::host(container),
                 pose(container), at);
  }

  Dict design = armed_hull(1);
  // Must stay below design, from which it is initialised.
  MountFrames frames = *Plate::frames(design);
};

TEST_F(Addon, WeighsAndMeasures) {
  EXPECT_EQ(Addons::specs().size(), 96u);
  // The stretch factors multiply to 2 * 1 * 0.5 = 1, so this net weighs the plain 10. A scale
  // works in all three directions: 1.5 cubed is 3.375, hence 33.75 on the next line.
  EXPECT_NEAR(Addons::mass(Dict{{"type", "net"}, {"stretch", Array{2, 1, 0.5}}}), 10, 1e-12);
  EXPECT_NEAR(Addons::mass(Dict{{"type", "net"}, {"scale", 1.5}}), 33.75, 1e-12);
  EXPECT_EQ(Addons::base_size(Dict{{"type", "antenna"}}), Vec3(0.17, 0.174 + 1.28, 0.17));
  EXPECT_EQ(Addons::mass(Dict{{"type", Smoke::KIND}}), Smoke::mass({}));
}

TEST_F(Addon, SitsOnAFaceAndFollowsIt) {
  const Dict part = add("toolbox", {{"yaw", 30.0}, {"provisional", true}});
  Addons::seat(part, roof(1), {0.3, 3, 0.2});
  EXPECT_EQ(Addons::host(part), 1);
  // Seating a part makes it final.
  EXPECT_FALSE(part.has("provisional"));
  EXPECT_TRUE(about_equal(pose(part).origin, part.vec3("p")));
  // The part stands upright on the face: its own up axis is the face's normal.
  EXPECT_TRUE(about_equal(pose(part).basis[1], roof(1).basis[2]));
  EXPECT_NEAR(angles_of(pose(part).basis).yaw, 30, 1e-6);

  // A near face takes it, a far one only lets it hover.
  const Vec3 up = roof(1).basis[2], at = pose(part).origin;
  // Both moves start from the same point: 0.05 off the face is kept as a shift, while 0.03 is near
  // enough to snap back and drop it.
  Addons::move(part, frames, at + up * 0.05, true, design);
  EXPECT_LT(distance(part.vec3("shift"), Vec3(0, 0.05, 0)), 1e-9);
  Addons::move(part, frames, at + up * 0.03, true, design);
  EXPECT_FALSE(part.has("shift"));

  const Transform stood = pose(part);
  // Letting go of the face must not move the part, though its host falls back to 0.
  Addons::detach(part, frames);
  EXPECT_TRUE(equal(pose(part), stood));
  EXPECT_EQ(Addons::host(part), 0);
}

TEST_F(Addon, IsMirrored) {
  const Dict seated = add("toolbox", {{"yaw", 30.0}, {"roll", 10.0}}), free = add("log", {{"tilt", 20.0}});
  Addons::seat(seated, roof(1), {0.3, 3, 0.2});
  // Moved off its face, the seated part also has an offset to be mirrored.
  Addons::move(seated, frames, {0.2, 2.6, 0.1}, false, design);
  for (const Dict& source : {seated, free}) {
    const Dict copy = source.copy();
    ASSERT_TRUE(Addons::reflect(source, copy, frames, Addons::host(source)));
    EXPECT_TRUE(equal(pose(copy), mirrored(pose(source))));
  }
  // No frame belongs to host 77, so there is nothing to seat the copy on.
  EXPECT_FALSE(Addons::reflect(seated, seated.copy(), frames, 77));
}

TEST_F(Addon, IsCarriedThroughAChainOfContainers) {
  const Dict basket = add("dec033"), crate = add("crate"), pack = add("pack", {{"yaw", 45.0}});
  Addons::seat(basket, roof(1), {0.4, 3, 0.3});
  store(crate, basket);
  store(pack, crate);
  // Containers are numbered when first asked for: store() asked for the basket, then for the
  // crate.
  EXPECT_EQ(Addons::identify(design, basket), 1);
  EXPECT_EQ(Addons::identify(design, crate), 2);
  EXPECT_EQ(Addons::host(pack), 1);
  // The crate is already in the basket, so this would close a circle; the other way round is fine.
  EXPECT_FALSE(Addons::can_follow(design, basket, crate));
  EXPECT_TRUE(Addons::can_follow(design, crate, basket));
  EXPECT_TRUE(Addons::valid_decoration(pack));

  // The basket moves, and all it holds moves along.
  const Transform before = pose(pack);
  Addons::move(basket, frames, pose(basket).origin + Vec3(0.1, 0, 0.2), false, design);
  EXPECT_TRUE(equal(pose(pack), before.moved({0.1, 0, 0.2})));
  // Normalizing may tidy the records but must not shift a part.
  EXPECT_TRUE(Addons::normalize_decorations(design));
  EXPECT_TRUE(equal(pose(pack), before.moved({0.1, 0, 0.2})));

  // Emptied, it leaves the crate standing, with the pack still in it.
  Addons::release_contents(design, basket, frames);
  // Only what lay directly in the basket is unbound; the pack stays bound to its crate and loses
  // the host with it.
  EXPECT_FALSE(crate.has("decor_local"));
  EXPECT_TRUE(pack.has("decor_local"));
  EXPECT_EQ(Addons::host(pack), 0);
  EXPECT_TRUE(equal(pose(pack), before.moved({0.1, 0, 0.2})));
}

TEST_F(Addon, CirclesOfContainersEnd) {
  Dict one = add("crate"), two = add("toolbox"), pack = add("pack");
  store(one, two);
  store(pack, one);
  // The binding is written by hand to close the circle: one lies in two, and two now in one.
  two.merge({{"decor_local", numbers(Vec3(0, 1, 0))},
             {"decor_carrier", "storage"},
             {"decor_target", Addons::identify(design, one)},
             {"decor_host", 1}});
  // Following the carriers has to stop at some point instead of going round for good.
  EXPECT_TRUE(finite(pose(pack).origin));
  EXPECT_FALSE(Addons::can_follow(design, add("net"), pack));
  Addons::update_decoration_hosts(design);
  EXPECT_EQ(Addons::host(pack), 0);
  EXPECT_FALSE(Addons::normalize_decorations(design));
}

TEST_F(Addon, HangsOnGuns) {
  const Dict flag = add("dec070"), lost = add("dec069", {{"yaw", 20.0}});
  Dict gun = WeaponLayout::gun(design, 2);
  for (const Dict& part : {flag, lost}) {
    const Transform at = pose(part);
    Addons::bind(part, Addons::Carrier::GUN, part.same(flag) ? 2 : 99, 0, WeaponLayout::gun_pose(design, gun),
                 at);
    // The pose is checked for the flag only, as gun 99 does not exist.
    EXPECT_TRUE(part.same(lost) || equal(pose(part), at));
  }
  // A lost carrier is repaired by unbinding the part, so the design still passes.
  EXPECT_TRUE(Addons::normalize_decorations(design));
  EXPECT_EQ(Addons::host(flag), 1);
  EXPECT_FALSE(lost.has("decor_local"));  // its gun is gone
  EXPECT_EQ(pose(lost).origin, Vec3(0.4, 1.8, 0.3));
  gun.set("p", numbers(Vec3(0, 0.1, 0)));
  // The flag hung at height 1.8 and rises by the gun's 0.1.
  EXPECT_NEAR(pose(flag).origin.y, 1.9, 1e-6);
}

TEST_F(Addon, RefusesBrokenDecorations) {
  const auto valid = [](std::string_view kind, const char* key, const Value& value) {
    return Addons::valid_decoration(Dict{{"type", kind}, {key, value}});
  };
  // Colours are six hexadecimal digits in either case, without a leading sign.
  EXPECT_TRUE(valid("crate", "decor_color", "a0B1c2"));
  EXPECT_FALSE(valid("crate", "decor_color", "#a0b1c"));
  EXPECT_TRUE(valid("spare_wheel", "decor_wheel", "RW12"));
  EXPECT_FALSE(valid("spare_wheel", "decor_wheel", "RW13"));
  EXPECT_FALSE(valid("spare_wheel", "decor_wheel", "RW0A"));
  EXPECT_FALSE(valid("crate", "decor_wheel", "RW12"));
  EXPECT_FALSE(valid("spare", "decor_links", 13));
  EXPECT_FALSE(valid("spare", "decor_id", 0));
  EXPECT_FALSE(valid("crate", "decor_target", 1));  // bound to nothing
  // Two parts sharing an id would make every reference to it ambiguous, so the whole design is
  // refused.
  add("crate", {{"decor_id", 4}});
  add("crate", {{"decor_id", 4}});
  EXPECT_FALSE(Addons::normalize_decorations(design));
}

}  // namespace
}  // namespace tess
