/*
 * Checks how rounds are sized, packed into racks and loaders, and turned into a list of stowed
 * rounds. Arsenal builds one design with four guns and keeps their ids; contents makes an ammo
 * part that points at one of them by gun_id and lays the test's changes over its defaults. The
 * stowage cases mostly reduce the resulting list to round kinds, where the order counts as well as
 * the number.
 */
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/design/module_kind.hpp"
#include "vehicle/weapons/rounds.hpp"

#include <gtest/gtest.h>

#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {
namespace {

using enum RoundKind;

// One rifled gun of 75 mm, a howitzer with split loading, an autocannon and a machine gun.
struct Arsenal {
  Dict design{{"next_station_id", 1.0}, {"guns", Array()}, {"modules", Array()}};
  int rifled, split, cannon, machine_gun;

  Arsenal() {
    rifled = WeaponLayout::insert(design, "guns", WeaponLayout::new_gun(0));
    Dict howitzer = WeaponLayout::new_gun(0);
    Arms::set_template(howitzer, GunFamily::HOWITZER);
    howitzer.set("split_load", true);
    split = WeaponLayout::insert(design, "guns", howitzer);
    cannon = WeaponLayout::insert(design, "guns", WeaponLayout::new_autocannon(0));
    machine_gun = WeaponLayout::insert(design, "guns", WeaponLayout::new_machine_gun(0, 0, 0, 0));
  }

  Magazine contents(int gun, std::initializer_list<std::pair<Key, Value>> changes) const {
    // Unchanged, the part is a rack asked for 30 AP rounds. The merge comes afterwards, so a key
    // in changes replaces the default, even the type.
    Dict part{{"type", "ammo"}, {"round_type", "AP"}, {"capacity", 30.0}, {"gun_id", gun}};
    part.merge(Dict(changes));
    return Ammo::contents(design, part);
  }
};

TEST(Ammo, SizesRoundsAndLoaders) {
  EXPECT_NEAR(Ammo::dimensions(75, AP).x, 0.081, 1e-9);
  EXPECT_NEAR(Ammo::dimensions(75, AP).z, 0.49, 1e-9);
  EXPECT_NEAR(Ammo::mass(75, AP), 6.2, 1e-9);

  const Vec3 carousel = Ammo::loader_size(ModuleKind::CAROUSEL_LOADER, 125);
  EXPECT_NEAR(carousel.x, 1.905, 0.0005);
  EXPECT_NEAR(carousel.y, 0.375, 0.0005);
  const Vec3 bustle = Ammo::loader_size(ModuleKind::BUSTLE_LOADER, 125);
  EXPECT_NEAR(bustle.x, 1.093, 0.0005);
  EXPECT_NEAR(bustle.y, 0.471, 0.0005);
  EXPECT_NEAR(bustle.z, 1.143, 0.0005);

  // Charge and projectile of a cell end at the same radius, within the drum.
  const Vec3 charge = Ammo::carousel_piece_size(125, {}), dart = Ammo::carousel_piece_size(125, APFSDS);
  for (const StowedRound& slot : Ammo::loader_slots(ModuleKind::CAROUSEL_LOADER, 125)) {
    EXPECT_NEAR(length(slot.at), 0.656, 0.0005);
    // Half a unit back is the rear end of a piece only because the pose carries the piece's size
    // as well as its place.
    const Vec3 tail(0, 0, 0.5);
    const Vec3 above = Ammo::carousel_piece_pose(slot, charge, charge, carousel.y / 4, true) * tail;
    const Vec3 below = Ammo::carousel_piece_pose(slot, dart, charge, carousel.y / 4, false) * tail;
    EXPECT_NEAR(std::hypot(above.x, above.z), carousel.x * Ammo::CAROUSEL_TAIL, 1e-9);
    EXPECT_NEAR(std::hypot(below.x, below.z), carousel.x * Ammo::CAROUSEL_TAIL, 1e-9);
    // The last two arguments shift one piece up and the other down by a quarter of the drum's
    // height, so the gap is 0.375 / 2 = 0.1875.
    EXPECT_NEAR(above.y - below.y, carousel.y / 2, 1e-9);
  }
}

TEST(Ammo, PacksRacks) {
  const Dict plain{{"round_type", "AP"}};
  const Ammo::Grid rack = Ammo::grid(plain, 75);
  // The pitch is the round's length of 0.49 plus 0.025.
  EXPECT_NEAR(rack.pitch.z, 0.515, 1e-9);
  EXPECT_EQ(rack.cells, (std::array{6, 5, 1}));
  EXPECT_EQ(rack.capacity, 30);
  EXPECT_EQ(Ammo::grid(plain, 37).capacity, 120);
  const Ammo::Grid mixed = Ammo::grid({{"round_type", "MIX"}}, 75, WeaponLayout::new_gun(0));
  EXPECT_NEAR(mixed.pitch.x, 0.1025, 1e-9);
  EXPECT_EQ(mixed.capacity, 30);

  // A file may claim any size.
  for (const Vec3& size : {Vec3(-10, -10, 0.67), Vec3(0.01, 0.01, 0.67), Vec3(9e5, 9e5, 0.01)})
    EXPECT_EQ(Ammo::grid({{"rack_size", numbers(size)}}, 75).capacity, 0);
  // Room in each direction stops at 120 rounds, while a rack 0.01 deep holds none however wide it
  // is, as a round 0.49 long cannot lie in it.
  EXPECT_EQ(Ammo::grid({{"rack_size", numbers(Vec3(9e5))}}, 75).capacity, 120);
}

TEST(Ammo, StowsRounds) {
  const Arsenal arsenal;
  const auto kinds = [&](int gun, std::initializer_list<std::pair<Key, Value>> changes) {
    std::vector<RoundKind> found;
    for (const StowedRound& round : arsenal.contents(gun, changes)) found.push_back(round.kind);
    return found;
  };
  using List = std::vector<RoundKind>;
  const Value mix("MIX");
  // MIX deals out six kinds in turn, so the seventh round is AP again; the autocannon's cycle has
  // three kinds and wraps at the fourth round.
  EXPECT_EQ(kinds(arsenal.rifled, {{"round_type", mix}, {"capacity", 7.0}}),
            (List{AP, APCBC, APCR, HE, HEAT, APDS, AP}));
  EXPECT_EQ(kinds(arsenal.cannon, {{"round_type", mix}, {"capacity", 4.0}}), (List{AP, HE, APDS, AP}));
  List twenty(20, AP);
  twenty.insert(twenty.end(), 10, HE);
  // The amounts are filled in order until the rack is full: 20 AP leave 10 of 30 places for the 20
  // HE asked for.
  EXPECT_EQ(kinds(arsenal.rifled, {{"round_type", mix}, {"load_mix", Dict{{"AP", 20.0}, {"HE", 20.0}}}}),
            twenty);

  EXPECT_EQ(kinds(arsenal.rifled, {{"capacity", 99.0}}).size(), 30u);
  EXPECT_EQ(kinds(arsenal.rifled, {{"capacity", -3.0}}).size(), 0u);
  // A kind that the gun does not take leaves the rack empty. The machine gun below gets nothing
  // for the same reason, as the default kind is AP.
  EXPECT_EQ(kinds(arsenal.rifled, {{"round_type", "AP_TRACER"}}).size(), 0u);
  EXPECT_EQ(kinds(arsenal.cannon, {{"round_type", "AP_TRACER"}}).size(), 30u);
  EXPECT_EQ(kinds(arsenal.machine_gun, {}).size(), 0u);
  // A loose round counts as one even with a capacity of 0, but it needs a definite kind, so MIX
  // yields nothing.
  EXPECT_EQ(kinds(arsenal.rifled, {{"type", "round"}, {"capacity", 0.0}}), List{AP});
  EXPECT_EQ(kinds(arsenal.rifled, {{"type", "round"}, {"round_type", mix}}), List());
  EXPECT_EQ(kinds(arsenal.rifled, {{"type", "carousel_loader"}}).size(), 0u);
  EXPECT_EQ(kinds(0, {{"type", "carousel_loader"}}).size(), 0u);
  EXPECT_EQ(kinds(arsenal.split, {{"type", "carousel_loader"}}).size(), 10u);
  EXPECT_EQ(kinds(arsenal.rifled, {{"type", "bustle_loader"}}).size(), 12u);

  Vec3 sum{0.0};
  const Magazine rack = arsenal.contents(arsenal.rifled, {});
  for (const StowedRound& round : rack) sum += round.at;
  // Positions are centred on the rack and cancel out. Rounds run along x first, six to a row, so
  // round 6 begins the next row up.
  EXPECT_LT(length(sum), 1e-9);
  EXPECT_LT(rack[0].at.x, rack[1].at.x);
  EXPECT_LT(rack[0].at.y, rack[6].at.y);
}

}  // namespace
}  // namespace tess
