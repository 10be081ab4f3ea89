/*
 * Works out which vision devices, gun sights and rangefinders of one vehicle can be used right
 * now. The constructor lists the vision devices once, with the seats that reach them; later
 * queries read damage, crew, turrets and the carrier's state afresh, so nobody has to report a
 * broken part here. Vision devices are judged by works(), whichever query asks. sights() lists
 * candidates whether they work or not and leaves the verdict to sight_fault(), while rangefinder()
 * filters and ranks in one go.
 */
#include "vehicle/simulation/optics.hpp"

#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/outside/addon_catalog.hpp"
#include "vehicle/weapons/observation.hpp"

namespace tess {

namespace {

constexpr double CONSCIOUS = 20;              // health of a member who still looks out
// 0.5 is a cone of 60° to each side of the axis.
constexpr double WIDEST = 0.5;                // cosine between a rangefinder's axis and its target
constexpr double LASER = 1.6, OPTICAL = 0.8;  // how gladly a whole one is taken …
constexpr double OWN_TURRET = 0.3;            // … and how much more on the gun's own turret

PartKey optic(int device) {
  return {PartKind::OPTIC, device};
}

}  // namespace

Optics::Optics(const Parts& parts) : parts_(parts) {
  // Two passes put the cupola devices in front. The order counts later: views() keeps the first of
  // equally good views, and sights() appends periscopes in this order.
  for (const bool cupolas : {true, false}) {
    for (const auto& [index, device] : parts_.model.roof.devices) {
      if (cupolas != (index >= RoofFittings::CUPOLA_OPTICS)) continue;
      const int kind = device.model.kind;
      const Vec3 eye = device.model.inside->relative_to(parts_.frames).origin;
      lookouts_.push_back({index, Observation::role(kind),
                           Design::observation_crew(parts_.frames.context(), kind, device.host, eye)});
    }
  }
}

bool Optics::thrown(int host) const {
  // A host without a turret frame counts as not thrown.
  const TurretFrame* turret = parts_.frames.turret(host);
  return turret && turret->thrown;
}

// ---- Vision devices

bool Optics::works(const Lookout& lookout) const {
  const RoofFittings::Device& device = parts_.model.roof.devices.at(lookout.device);
  if (!device.open || thrown(device.host) || parts_.condition.efficiency(optic(lookout.device)) == 0)
    return false;
  // One conscious member at any of the seats is enough. A seat missing from active_health counts
  // as empty, and health of exactly 20 is too little.
  return std::ranges::any_of(lookout.seats, [&](int seat) {
    const auto health = parts_.crew.active_health.find(seat);
    return health != parts_.crew.active_health.end() && health->second > CONSCIOUS;
  });
}

bool Optics::available(int device) const {
  if (!parts_.carrier.operation_fault().empty()) return false;
  // An index that isn't in the list gives false, not an error.
  const auto lookout = std::ranges::find(lookouts_, device, &Lookout::device);
  return lookout != lookouts_.end() && works(*lookout);
}

bool Optics::driver_sees() const {
  return parts_.carrier.operation_fault().empty() &&
         std::ranges::any_of(lookouts_, [&](const Lookout& lookout) {
           return lookout.role == Duty::DRIVER && works(lookout);
         });
}

std::vector<Optics::View> Optics::views(Duty role) const {
  std::vector<View> views;
  if (!parts_.carrier.operation_fault().empty()) return views;
  for (const Lookout& lookout : lookouts_) {
    if (lookout.role != role || !works(lookout)) continue;
    const ObservationArt::DeviceModel& model = parts_.model.roof.devices.at(lookout.device).model;
    const Observation::Device& device = Observation::DEVICES[model.kind];
    const Handle<Node3D> head = Observation::turns(model.kind) ? model.head : Handle<Node3D>();
    // Each sight of a device becomes a view of its own, so one device may appear several times in
    // a row.
    for (const Handle<Node3D>& sight : model.sights)
      views.push_back({lookout.device, sight, head, device.view, device.name});
  }
  // They go round, and begin with the one that looks ahead.
  const auto ahead = [&](const View& view) {
    const int host = parts_.model.roof.devices.at(view.device).host;
    // Both axes point backwards, so their product is 1 for a view straight along its host and −1
    // for one to the rear.
    return dot(view.sight->world().basis[2], parts_.frames.outside(host).world().basis[2]);
  };
  // Rotating keeps the neighbours in order: A B C D with C looking ahead becomes C D A B. An empty
  // list stays empty.
  std::ranges::rotate(views, std::ranges::max_element(views, {}, ahead));
  return views;
}

bool Optics::operate(int device) {
  // The roof is asked last, so nothing moves on a faulty carrier or a broken device. Crew and lid
  // aren't checked: a closed device must be operable to be opened.
  return parts_.carrier.operation_fault().empty() && parts_.condition.efficiency(optic(device)) > 0 &&
         parts_.model.roof.operate_device(device);
}

// ---- Gun sights

std::vector<Optics::Sight> Optics::sights(int gun) const {
  // A gun without a state leaves host at −1, which switches off both host filters below.
  const GunFrame* frame = parts_.gunnery.state(gun) ? parts_.frames.gun(gun) : nullptr;
  const int host = frame ? frame->host : -1;  // −1: any
  std::vector<Sight> own, others;
  for (const auto& [index, sight] : parts_.model.accessories.sights) {
    // Sights on host 0 also serve guns on other hosts; the periscopes further down must share the
    // gun's host exactly.
    if (host >= 0 && sight.host != host && sight.host != 0) continue;
    if (sight.weapon != 0 && sight.weapon != gun) continue;
    (host > 0 && sight.host == host ? own : others)
        .push_back({.kind = sight.kind,
                    .title = std::string(Addons::spec(sight.kind)->name),
                    .axis = sight.axis,
                    .host = sight.host,
                    .mode = Sights::mode(sight.kind),
                    .key = {PartKind::SIGHT_DEVICE, index}});
  }
  own.insert(own.end(), others.begin(), others.end());
  for (const Lookout& lookout : lookouts_) {
    const RoofFittings::Device& device = parts_.model.roof.devices.at(lookout.device);
    // The check for empty sights guards the access to sights[0] below.
    if (!Observation::turns(device.model.kind) || device.model.sights.empty()) continue;
    if (host >= 0 && device.host != host) continue;
    own.push_back({.kind = Sights::LEGACY,
                   .title = "基础光学 · " + std::string(Observation::DEVICES[device.model.kind].name),
                   .axis = device.model.sights[0],
                   .host = device.host,
                   .key = optic(lookout.device)});
  }
  return own;
}

std::string Optics::sight_fault(const Sight& sight) const {
  if (!sight.axis || thrown(sight.host)) return "设备离线";
  if (parts_.condition.efficiency(sight.key) == 0) return "设备损坏";
  if (Sights::powered(sight.kind) && !parts_.carrier.electrical_online()) return "供电不足";
  // Periscopes carry an OPTIC key whose station is the device index, so the lid and the crew are
  // checked for them too.
  if (sight.key.kind == PartKind::OPTIC && !available(sight.key.station)) return "观察镜无法使用";
  return {};
}

// ---- Rangefinders

std::optional<Optics::Ranger> Optics::rangefinder(int gun, const std::optional<Vec3>& target,
                                                  bool laser_only) const {
  const WeaponState* weapon = parts_.gunnery.state(gun);
  const GunFrame* frame = parts_.frames.gun(gun);
  if (!weapon || !frame || weapon->gunner <= Condition::UNMANNED || !parts_.carrier.operation_fault().empty())
    return {};
  std::optional<Ranger> best;
  double best_score = 0;
  for (const auto& [index, device] : parts_.model.accessories.rangefinders) {
    // As with sights, a rangefinder on host 0 serves every gun.
    if ((device.host != frame->host && device.host != 0) || !device.axis || thrown(device.host)) continue;
    const bool laser = device.kind == FireControl::LASER;
    const double health = parts_.condition.efficiency({PartKind::RANGEFINDER, index});
    // Only lasers need electricity; optical ones drop out when a laser is demanded.
    if (health == 0 || (laser ? !parts_.carrier.electrical_online() : laser_only)) continue;
    const FireControl::RangerStats& stats = FireControl::RANGER_STATS[laser];
    if (target) {
      const Transform& axis = device.axis->world();
      const Vec3 way = *target - axis.origin;
      if (length(way) > stats.limit || dot(-axis.basis[2], normalized(way)) < WIDEST) continue;
    }
    // A laser at half health scores 0.8, level with a whole optical one. On the gun's own turret
    // the optical one gets 1.1 and beats a laser on host 0 with less than about 0.69 health.
    const double score =
        (laser ? LASER : OPTICAL) * health + (frame->host != 0 && device.host == frame->host) * OWN_TURRET;
    // Among equals the earlier one stays.
    if (score <= best_score) continue;
    best_score = score;
    best = Ranger{index, laser, stats, device.axis, health};
  }
  return best;
}

}  // namespace tess
