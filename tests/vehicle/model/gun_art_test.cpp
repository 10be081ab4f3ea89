/*
 * Builds guns, autocannons, machine guns and autoloaders from Dict settings and checks the scene
 * nodes that come out. Most tests take one path: cannon() makes the settings, an art builder hangs
 * meshes under a new root, and drawn() or floating() reduces them to boxes in the space of that
 * root. These boxes, and the poses of the markers, are compared with what the layout code computes
 * for the same settings or with numbers worked out by hand.
 */
#include "vehicle/model/guns/gun_art.hpp"

#include <gtest/gtest.h>

#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/guns/autocannon_art.hpp"
#include "vehicle/model/guns/machine_gun_art.hpp"
#include "vehicle/model/inside/autoloader_art.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"

namespace tess {
namespace {

Metals metals() {
  return {Geometry::material(hex_color("777d63")), Geometry::material(hex_color("949884")),
          Geometry::material(hex_color("3c4440"))};
}

// The order matters: defaults, then the family's template, then the test's own numbers, which so
// win over the template. Size is in mm and barrel length in calibers: 75 and 38 make 75 · 38 =
// 2850 mm.
Dict cannon(double mm, double calibers, int profile, GunFamily family = GunFamily::RIFLED) {
  Dict gun = Arms::gun_defaults();
  Arms::set_template(gun, family);
  gun.merge({{"size", mm}, {"calibers", calibers}, {"wall", 26.0}, {"profile", double(profile)}});
  return gun;
}

// Each box is moved into the space of the root before it is added; without that, a nested part
// would be measured around its own origin.
Box drawn(const Node3D& root) {
  Box box;
  for (const MeshNode* node : root.below<MeshNode>())
    box.add(transformed(node->bounds(), node->relative_to(root)));
  return box;
}

// The parts that hang in the air: no chain of parts that meet leads from the first one to them.
std::string floating(const Node3D& root) {
  constexpr double LINK = 0.004;  // m, between the rounds of a belt
  struct Part {
    std::string name;
    Box box;
  };
  std::vector<Part> held, loose;
  // Each box grows by half the link, so two parts may be up to 4 mm apart and still meet, 2 mm
  // from either side.
  for (const MeshNode* node : root.below<MeshNode>())
    loose.push_back({node->name(), transformed(node->bounds(), node->relative_to(root)).grown(LINK / 2)});
  // There must be at least one mesh, as front() of an empty vector is undefined. The first part is
  // only copied, so the first round finds it again in the loose list and takes it out there.
  held.push_back(loose.front());
  // The held list grows while it is walked, which spreads the search from part to part until
  // nothing new is met. An index is used because push_back may move the elements and invalidate
  // iterators.
  for (std::size_t i = 0; i < held.size(); ++i) {
    // A copy, since the push_back below may reallocate the list and leave a reference dangling.
    const Box reached = held[i].box;
    // The test also moves the part: whatever meets the box is copied to the held list, then erased
    // from the loose one, so no part is followed up twice.
    std::erase_if(loose, [&](const Part& part) {
      const bool meets = part.box.touches(reached);
      if (meets) held.push_back(part);
      return meets;
    });
  }
  // What is left never met the chain. An empty string means that all parts hold together, judged
  // by their boxes and not by their true surfaces.
  std::string names;
  for (const Part& part : loose) names += part.name + ", ";
  return names;
}

TEST(GunModel, FollowsItsPatternInMuzzleDevices) {
  using namespace GunArt;
  const std::array<Device, 5> rifled{DOUBLE_CHAMBER, NO_BRAKE, NO_BRAKE, SINGLE_CHAMBER, NO_BRAKE};
  for (int profile = 0; profile < 5; ++profile)
    EXPECT_EQ(muzzle_device(cannon(75, 38, profile)), rifled[profile]);
  EXPECT_EQ(muzzle_device(cannon(75, 38, 0, GunFamily::SMOOTHBORE)), NO_BRAKE);
  // Profile 1 alone gives no brake, so the ring of ports can only come from the explicit setting.
  Dict chosen = cannon(75, 38, 1);
  chosen.set("muzzle_device", 4.0);
  EXPECT_EQ(muzzle_device(chosen), RING_OF_PORTS);
}

TEST(GunModel, BlowsGasOutOfItsPorts) {
  // 75 mm, 2.85 m long: the brake is 0.12 m long and its baffles 1.32 · 1.34 · 63.5 mm in radius.
  const Muzzle muzzle = GunArt::muzzle(cannon(75, 38, 0));
  // The gun points along -z: 2.925 is the 2.85 m of the barrel and 0.075 m more.
  EXPECT_TRUE(about_equal(muzzle.point, Vec3(0, 0, -2.925)));
  ASSERT_EQ(muzzle.gas_ports.size(), 4u);
  // About 0.1163 m: the baffle's 0.1123 m and 4 mm beyond it.
  const double out = 1.32 * 1.34 * 0.0635 + 0.004;
  // The order counts: the loop takes the first two ports as those on the +x side and the last two
  // as those on the -x side.
  const Vec3 places[] = {{out, 0, 0.115}, {out, 0, 0.175}, {-out, 0, 0.115}, {-out, 0, 0.175}};
  for (int i = 0; i < 4; ++i) {
    EXPECT_LT(distance(muzzle.gas_ports[i].offset, places[i]), 1e-9);
    // The gas goes sideways and, with +0.18 in z, a little backwards, against the direction of the
    // shot.
    EXPECT_LT(distance(muzzle.gas_ports[i].direction, normalized(Vec3(i < 2 ? 1 : -1, 0, 0.18))), 1e-9);
  }
}

// What a battle reckons with is where the pictures show it, on every gun with every device.
TEST(GunModel, FiresWhereItsBarrelEnds) {
  // Indexed by device number. The loop starts at 1, so the first entry only fills the place of 0.
  constexpr std::array<std::size_t, 5> PORTS{0, 0, 2, 4, 6};
  for (const GunFamily family : {GunFamily::RIFLED, GunFamily::SMOOTHBORE, GunFamily::HOWITZER}) {
    for (const double calibers : {12, 50}) {
      for (int device = 1; device <= 4; ++device) {
        // The device number also serves as the profile, which varies the barrel's pattern along
        // with its device.
        Dict gun = cannon(100, calibers, device, family);
        gun.set("muzzle_device", double(device));
        const Muzzle muzzle = GunArt::muzzle(gun);
        Node3D slide;
        const Node3D& marker = GunArt::barrel(slide, gun, {}, metals());
        EXPECT_EQ(marker.pose(), at(muzzle.point));
        const double end = (muzzle.point + muzzle.bore_exit).z;
        // A caliber is 0.1 m here, so 12 calibers must end at z = -1.2 and 50 at -5.
        EXPECT_NEAR(end, -calibers * 0.1, 1e-9);
        // The mesh may miss the computed end by 12 mm, while the computed numbers must agree
        // almost exactly.
        EXPECT_NEAR(drawn(slide).low.z, end, 0.012);
        EXPECT_EQ(muzzle.gas_ports.size(), PORTS[device]);
      }
    }
  }
}

// A wrong number in any row would put a part aside.
TEST(GunModel, EveryWeaponHoldsTogether) {
  for (int pattern = 0; pattern < 7; ++pattern) {
    for (int device = 1; device <= 4; ++device) {
      for (int style = 0; style < 3; ++style) {
        // Patterns 0 to 4 are profiles of the rifled gun; 5 and 6 become the families numbered 1
        // and 2, at 110 mm and 40 calibers.
        Dict gun = pattern < 5 ? cannon(75, 38, pattern) : cannon(110, 40, 0, GunFamily(pattern - 4));
        gun.merge({{"muzzle_device", double(device)},
                   {"breech_variant", double(style)},
                   {"recoil_unit_variant", double(style)}});
        Node3D root;
        GunArt::barrel(root, gun, {}, metals());
        const Design::GunPieces pieces = Design::weapon_parts(gun, {});
        // Gives each piece a node at its planned center, so that the gaps between the pieces are
        // those of the assembled gun.
        const auto stand = [&](const Design::GunPiece& piece) -> Node3D& {
          auto& node = root.add<Node3D>("Piece");
          node.set_position(piece.center);
          return node;
        };
        GunArt::breech(stand(pieces.breech), pieces.breech, metals());
        GunArt::recuperator(stand(pieces.recoil_unit), pieces.recoil_unit, metals());
        if (Arms::howitzer_stand(gun) > 0) GunArt::howitzer_carriage(root, root, gun, 0.1, metals());
        // The digits name the failing case: "512" is pattern 5, device 1, style 2.
        EXPECT_EQ(floating(root), "") << pattern << device << style;
      }
    }
  }
  for (int pattern = 0; pattern < int(Auto::PATTERNS.size()); ++pattern) {
    for (int feed = 0; feed < int(Auto::FEEDS.size()); ++feed) {
      for (const bool twin : {false, true}) {
        Dict gun = cannon(30, 60, pattern);
        Dict settings = Auto::defaults();
        settings.merge({{"twin", twin}, {"open", twin}, {"feed", double(feed)}});
        gun.set("auto", settings);
        // Asked only after the settings are in the gun, because capacity is read from them.
        const int rounds = Auto::capacity(gun);
        Node3D root;
        AutocannonArt::build(gun, root, root, root, std::array{rounds, rounds}, metals());
        EXPECT_EQ(floating(root), "") << pattern << feed << twin;
      }
    }
  }
  for (int model = 0; model < int(MG::MODELS.size()); ++model) {
    for (const int mount : {MG::ROOF, MG::BALL, MG::COAX}) {
      Dict gun = cannon(75, 38, 0);
      gun.set("mg", MG::defaults());
      MG::change_model(gun, model);
      // Set after the change of model, so that the mount under test is the one that gets built.
      gun.dict("mg").set("mount", double(mount));
      Node3D root;
      MachineGunArt::build(gun, {root, root, root, false}, 120, metals());
      EXPECT_EQ(floating(root), "") << model << mount;
    }
  }
}

TEST(GunModel, ShowsABoxForWhatIsMissing) {
  // Makes a new name for each repeat within one process; a name already reported would leave the
  // log empty and fail the test.
  static int runs = 0;  // a run of the game tells it once
  const std::string name = "lost" + std::to_string(++runs) + "_barrel";
  testing::internal::CaptureStderr();
  Node3D root;
  for (int i = 0; i < 2; ++i) Assets::mount(root, name, {0.1, 0.1, 4}, {0, 0, -1});
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_NE(log.find(name), std::string::npos);
  // First and last occurrence coincide, so two mounts of the same name wrote it once.
  EXPECT_EQ(log.find(name), log.rfind(name));
  // The size counts to both sides in x and y but forward only in z: 0.1 spans -0.1 to 0.1, while 4
  // from z = -1 ends at -5.
  EXPECT_LT(distance(drawn(root).low, Vec3(-0.1, -0.1, -5)), 1e-9);
  EXPECT_LT(distance(drawn(root).high, Vec3(0.1, 0.1, -1)), 1e-9);
}

TEST(AutocannonModel, BuildsItsLanes) {
  Dict gun = cannon(30, 60, 0);
  const auto shown = [&](bool twin, int feed, int rounds) {
    Dict settings = Auto::defaults();
    settings.merge({{"twin", twin}, {"feed", double(feed)}});
    gun.set("auto", settings);
    Node3D root;
    const auto lanes = AutocannonArt::build(gun, root, root, root, std::array{rounds, rounds}, metals());
    std::vector<std::size_t> counts;
    for (const Lane& lane : lanes) {
      EXPECT_EQ(lane.slide->position().x, lane.layout.x);
      EXPECT_EQ(lane.muzzle->position(), lane.layout.muzzle.point);
      // A lane in the middle, at x = 0, ejects to the left like the left one.
      EXPECT_EQ(lane.layout.eject.x < 0, lane.layout.x <= 0);
      counts.push_back(lane.displayed.size());
    }
    return counts;
  };
  using Counts = std::vector<std::size_t>;
  EXPECT_EQ(shown(false, 0, 12), (Counts{0}));  // a magazine hides them
  EXPECT_EQ(shown(false, 1, 3), (Counts{3}));
  // Of 40 rounds five are displayed in each lane, whereas the 3 rounds above are all shown.
  EXPECT_EQ(shown(true, 1, 40), (Counts{5, 5}));
  EXPECT_EQ(shown(true, 2, 0), (Counts{0, 0}));
  // Relies on the last call of shown(), which left the gun with twin lanes; the two lie equally
  // far from the middle.
  const double apart = 0.75 * Auto::receiver(gun).x + 0.035;
  EXPECT_NEAR(AutocannonArt::layout(gun, 0).x, -apart, 1e-9);
  EXPECT_NEAR(AutocannonArt::layout(gun, 1).x, apart, 1e-9);
}

TEST(MachineGunModel, StandsOnItsMount) {
  Dict gun = cannon(75, 38, 0);
  gun.set("mg", MG::defaults());
  MG::change_model(gun, 1);
  const auto built = [&](int mount, bool cupola) {
    gun.dict("mg").set("mount", double(mount));
    Node3D root;
    auto& yaw = root.add<Node3D>("Yaw");
    if (cupola) MachineGunArt::cupola_bracket(gun, root, yaw, {0, -0.3, 0.3}, metals());
    const Lane lane = MachineGunArt::build(gun, {root, yaw, yaw, cupola}, 120, metals());
    EXPECT_EQ(lane.displayed.size(), 5u);
    // One letter per part, x for found: "x--" is a pedestal without collar or race.
    std::string parts;
    for (const char* name : {"Tapered pedestal", "Socket collar", "Traverse bearing race"})
      parts += root.find<Node>(name) ? 'x' : '-';
    return parts;
  };
  EXPECT_EQ(built(MG::ROOF, false), "x--");
  EXPECT_EQ(built(MG::BALL, false), "-x-");
  EXPECT_EQ(built(MG::ROOF, true), "--x");
  // The gun still has the roof mount from the last build.
  EXPECT_GT(MachineGunArt::layout(gun).feed.origin.x, 0);
  gun.dict("mg").merge({{"mount", double(MG::COAX)}, {"side", 1.0}});
  EXPECT_LT(MachineGunArt::layout(gun).feed.origin.x, 0);  // away from the main gun
}

TEST(AutoloaderModel, SharesItsHousings) {
  Node3D root;
  for (const ModuleKind loader : {ModuleKind::CAROUSEL_LOADER, ModuleKind::BUSTLE_LOADER}) {
    const MeshNode &full = AutoloaderArt::build(root, loader, {1, 2, 3}, false),
                   &compact = AutoloaderArt::build(root, loader, Vec3(1.0), true);
    // The same mesh serves sizes 1 · 2 · 3 and 1 · 1 · 1, so the size must come from the pose of
    // the node.
    EXPECT_EQ(AutoloaderArt::build(root, loader, Vec3(1.0), false).mesh, full.mesh);
    EXPECT_NE(compact.mesh, full.mesh);
    EXPECT_EQ(compact.shadow, Casting::OFF);
    EXPECT_LT(distance(transformed(full.bounds(), full.pose()).size(), Vec3(1, 2, 3)), 0.08);
  }
}

}  // namespace
}  // namespace tess
