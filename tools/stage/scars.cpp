// A sample after so many hits from the side that is seen: `--subject offensive_tank:20`. More words
// after colons: "flat" lets the air out of its tyres, "wreck" burns it out, "blast" throws its turret.

#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "engine/render/camera.hpp"
#include "pages.hpp"
#include "shapes/geometry.hpp"
#include "showroom/find_design.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/simulation/vehicle.hpp"

namespace tess {

namespace {

struct Gun {
  RoundKind kind;
  double caliber, pierce;
};
constexpr std::array GUNS{Gun{RoundKind::AP, 100, 260}, Gun{RoundKind::HEAT, 105, 380},
                          Gun{RoundKind::AP, 100, 70},  Gun{RoundKind::AP, 30, 45},
                          Gun{RoundKind::AP, 12.7, 12}, Gun{RoundKind::HE, 122, 30}};

void shoot(Vehicle& vehicle, const Vec3& from, int hits) {
  for (auto& [module, rounds] : vehicle.gunnery.stowage.magazines) rounds.clear();
  Random random(7);
  for (int i = 0, tries = 0; i < hits && tries < 50 * hits; ++tries) {
    const Gun& gun = GUNS[std::size_t(i) % GUNS.size()];
    GunProfile profile;
    profile.caliber = gun.caliber;
    profile.speed = 900;
    profile.pierce = gun.pierce;
    const Round round = Arms::round_profile(profile, gun.kind);
    const Vec3 eye = vehicle.world_position() + from + Vec3(random.real(-6, 6), random.real(-1, 1), 0);
    const Vec3 at =
        vehicle.world() * Vec3(random.real(-1.3, 1.3), random.real(-0.4, 1.5), random.real(-2.6, 2.6));
    i += vehicle.damage.receive_round(round, eye, normalized(at - eye), round.speed).has_value();
    vehicle.damage.fires.clear();
    for (auto& [seat, health] : vehicle.condition.crew) health = 100;  // it is to live through them all
  }
}

void show(Stage& stage) {
  const std::string subject = wish.subject.empty() ? "offensive_tank" : wish.subject;
  const auto words = Text::split(subject, ":");
  const auto design = find_design(words[0]);
  if (!design) return;
  const Blueprint blueprint = Compiler::compile(*design);
  Node3D& field = open_ground(stage, 190);
  Vehicle& vehicle = field.add(Vehicle::prepare(blueprint));
  vehicle.set_frozen(true);
  ShellLight::bake_now(vehicle.body);
  stage.seconds(1);  // what rests is drawn together by then, as in a battle
  const Vec3 from = wish.from.value_or(Vec3(-6.3, 2.8, -7.5));  // m: how near, too
  auto& camera = field.add<Camera>("Camera");
  camera.set_pose({facing(Vec3(0, 0.9, 0) - from), from});
  camera.lens.fov = 38;

  int hits = 20;
  for (const auto& word : words) hits = int(Text::to_whole(word).value_or(hits));
  shoot(vehicle, normalized(from) * 30.0, hits);
  const Vec3 middle = vehicle.world() * Vec3(0, 0.2, 0.5);
  if (words.back() == "flat" && vehicle.road) {
    for (const RoadMotion::Wheel& wheel : vehicle.road->wheels) vehicle.condition.set_health(wheel.tire, 0);
    vehicle.set_frozen(false);
    stage.seconds(3);
  }
  if (words.back() == "wreck") vehicle.damage.destroy(WreckReason::STRUCTURE, middle);
  if (words.back() == "blast") {
    vehicle.set_frozen(false);
    vehicle.damage.destroy(WreckReason::AMMUNITION, middle, 0);
  }
  stage.frames(5);  // scars are built a few a frame
}

const Page SCARS{"scars", "a sample after many hits: --subject offensive_tank:20:wreck", show};

}  // namespace

}  // namespace tess
