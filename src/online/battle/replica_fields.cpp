// What everybody sees of a vehicle.

#include "online/battle/replica_fields.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/simulation/part_display.hpp"

namespace tess::Replica {

namespace {

// write_wreck() puts anything farther away at the middle, because read_wreck() refuses it together
// with the whole record.
constexpr double FARTHEST_WOUND = 100;  // m from the vehicle's middle

// ---- Parts

bool carries(const Vehicle& vehicle, const PartKey& key) {
  // Tells which parts a record may name: those already in the condition, and others that the
  // vehicle has. Seats among the modules are left out of the latter, as the people's health goes
  // by "crew".
  if (vehicle.condition.parts.contains(key)) return true;
  const DamageModel& model = vehicle.damage.damage;
  if (key.kind == PartKind::MODULE)
    return key.station >= 0 && key.station < int(vehicle.body.modules().size()) &&
           !vehicle.condition.is_seat(key.station);
  if (key.kind == PartKind::OPTIC && vehicle.model.roof.devices.contains(key.station)) return true;
  return model.fitting_zone(key) || std::ranges::find(model.zones, key, &HitZone::key) != model.zones.end();
}

Value write_parts(const Vehicle& vehicle) {
  Dict parts;
  for (const auto& [key, health] : vehicle.condition.parts) parts.set(written(key), brief(health));
  return parts;
}

void follow_part(Vehicle& copy, const PartKey& key, double health) {
  constexpr double NOTICED = 0.001;
  // Both are read before the health is set. The number is taken over in any case, but the looks
  // are redone only for a step of 0.001 or more, or when the part stops or starts working: 0.5 to
  // 0.5004 changes no picture, while losing the last efficiency does.
  const double before = copy.condition.health(key);
  const bool worked = copy.condition.efficiency(key) > 0;
  copy.condition.set_health(key, health);
  if (std::abs(health - before) < NOTICED && worked == (copy.condition.efficiency(key) > 0)) return;
  show_part_damage(copy.model, copy.armor, copy.electrics, copy.condition, key, {});
  if (key.kind == PartKind::EXTERNAL_ARMOR) copy.model.add_on.set_panel_health(key, health);
  if (copy.road) copy.road->show_damage(copy.condition, key);
}

Change read_parts(Reader& from, const Value& value) {
  std::vector<std::pair<PartKey, double>> parts;
  for (const auto& [name, health] : from.record(value)) {
    const std::optional<PartKey> key = part_key(name.text());
    from.demand(key && carries(from.copy, *key));
    if (from.sound) parts.emplace_back(*key, from.real(health, 0, 1));
  }
  // Run by apply() after this function has returned, so the parts are captured by value; the
  // vehicle is a reference.
  return [&copy = from.copy, parts] {
    for (const auto& [key, health] : parts) follow_part(copy, key, health);
  };
}

// Where the tracks are broken, as a point seen from the side.
Value write_breaks(const Vehicle& vehicle) {
  Array breaks;
  for (const RunningSide* side : vehicle.model.running_sides) {
    // There is one entry for each side, empty when its track is whole or the side is missing: a
    // break on the second side only gives [[], [z, y]].
    const std::optional<Vec2> point = side ? side->rupture() : std::nullopt;
    breaks.push(point ? Array{brief(point->x), brief(point->y)} : Array());
  }
  return breaks;
}

Change read_breaks(Reader& from, const Value& value) {
  std::array<std::optional<Vec3>, 2> points;
  const Array breaks = from.list(value, points.size());
  for (std::size_t side = 0; from.sound && side < points.size(); ++side) {
    const Array point = from.list(breaks[side]);
    if (point.empty()) continue;
    from.demand(point.size() == 2);
    if (!from.sound) break;
    // The side view's x is the vehicle's z, its y stays y. A side whose entry was empty still gets
    // set_break(), with no point.
    const double z = from.real(point[0], -FARTHEST_WOUND, FARTHEST_WOUND);
    points[side] = Vec3(0, from.real(point[1], -FARTHEST_WOUND, FARTHEST_WOUND), z);
  }
  return [&copy = from.copy, points] {
    for (const int side : {0, 1})
      if (RunningSide* gear = copy.model.running_sides[side]) gear->set_break(points[side]);
  };
}

// ---- People

Value write_crew(const Vehicle& vehicle) {
  Dict crew;
  for (const auto& [seat, health] : vehicle.condition.crew) crew.set(seat, brief(health));
  return crew;
}

Change read_crew(Reader& from, const Value& value) {
  Staffing::Health crew;
  // People's health runs from 0 to 100, that of parts from 0 to 1.
  for (const auto& [seat, health] : from.record(value)) crew[from.seat(seat)] = from.real(health, 0, 100);
  return [&copy = from.copy, crew] {
    // All new values are in place before the first signal. Only a loss is signalled: 80 to 60 is,
    // 60 to 80 is not.
    const Staffing::Health before = copy.condition.crew;
    for (const auto& [seat, health] : crew) copy.condition.crew[seat] = health;
    for (const auto& [seat, health] : crew)
      if (health < before.at(seat)) copy.crew_hurt.emit(seat, health);
  };
}

Value write_seats(const Vehicle& vehicle) {
  Dict seats;
  for (const auto& [seat, person] : vehicle.crew_change.occupants) seats.set(seat, person);
  return seats;
}

Change read_seats(Reader& from, const Value& value) {
  std::map<int, int> people;
  // A person goes by the number of a seat module, so both sides of the pair must be seats.
  for (const auto& [seat, person] : from.record(value))
    people[from.seat(seat)] = from.seat(Key(from.whole(person, 0, 1'000'000)));
  return [&copy = from.copy, people] {
    const std::map<int, int> before = copy.crew_change.occupants;
    copy.crew_change.follow(people, std::map(copy.crew_change.jobs));
    for (const auto& [seat, person] : before)
      if (CrewFigure* figure = people.contains(seat) ? nullptr : copy.model.crew.at(seat)) figure->leave();
    for (const auto& [seat, person] : people) {
      const auto known = before.find(seat);
      if ((known != before.end() && known->second == person) || !copy.model.crew.at(seat)) continue;
      // His looks come from the module whose number he bears, not from the seat: when person 3
      // takes seat 5, the figure there gets the appearance of module 3.
      const Dict he = copy.design().array("modules").dict(std::size_t(person));
      copy.model.crew.replace(seat, int(he.whole("appearance")));
    }
  };
}

Value write_departing(const Vehicle& vehicle) {
  Dict leaving;
  for (const auto& [source, target] : vehicle.crew_change.departing) leaving.set(source, target);
  return leaving;
}

Change read_departing(Reader& from, const Value& value) {
  std::map<int, CrewChange::Job> jobs;
  for (const auto& [source, target] : from.record(value)) {
    const int to = from.seat(Key(from.whole(target, 0, 1'000'000)));
    const auto known = from.copy.crew_change.jobs.find(to);
    // The record goes from source to target, the jobs are kept by target: 2 → 5 becomes jobs[5],
    // from seat 2. The time left is not sent; a job already known keeps its own, so that following
    // does not restart it, and a new one gets 0.
    jobs[to] = {from.seat(source), known == from.copy.crew_change.jobs.end() ? 0 : known->second.left};
  }
  return [&copy = from.copy, jobs] { copy.crew_change.follow(std::map(copy.crew_change.occupants), jobs); };
}

// ---- Fire, and the end

Value write_fires(const Vehicle& vehicle) {
  Dict fires;
  // Steps of 0.2 keep a fire that slowly grows from being sent anew with each small change.
  for (const auto& [module, fire] : vehicle.damage.fires)
    fires.set(module, Array{stepped(fire.strength, 0.2), fire.residual});
  return fires;
}

Change read_fires(Reader& from, const Value& value) {
  std::map<int, DamageControl::Fire> fires;
  for (const auto& [key, entry] : from.record(value)) {
    const int module = from.module(key);
    const Array fire = from.list(entry, 2);
    // The label is not sent, but found in the copy's own damage model.
    const HitZone* zone = from.copy.damage.damage.module_zone(module);
    fires[module] = {.label = zone ? zone->label : "",
                     .strength = from.real(fire[0], 0, 2),
                     .residual = from.flag(fire[1])};
  }
  return [&copy = from.copy, fires] {
    // The new map replaces the old one as a whole, so a fire that the record does not name is out.
    // Signals come afterwards and only for fires that begin or end, not for a changed strength.
    const std::map<int, DamageControl::Fire> before = std::exchange(copy.damage.fires, fires);
    for (const auto& [module, fire] : before)
      if (!fires.contains(module)) copy.fire_changed.emit(module, false);
    for (const auto& [module, fire] : fires)
      if (!before.contains(module)) copy.fire_changed.emit(module, true);
  };
}

// How many are left tells which: a crew takes them in the design's order.
Value write_extinguishers(const Vehicle& vehicle) {
  return vehicle.work.extinguishers(vehicle);
}

Change read_extinguishers(Reader& from, const Value& value) {
  const int left = from.whole(value, 0, int(from.copy.body.modules().size()));
  return [&copy = from.copy, left] {
    int module = 0;
    for (const Dict& part : records(copy.design(), "modules")) {
      // The count can only go down here. With extinguishers in modules 4 and 7 and one to be left,
      // module 4 is spent and the next round returns; a count equal to or above the copy's spends
      // nothing.
      if (copy.work.extinguishers(copy) <= left) return;
      if (module_kind(part) == ModuleKind::EXTINGUISHER) copy.work.spend_extinguisher(copy, module);
      ++module;
    }
  };
}

// Some losses have no place of their own: theirs is the vehicle's middle.
Value write_wreck(const Vehicle& vehicle) {
  const Vec3& point = vehicle.damage.wreck_point;
  return Array{int(vehicle.damage.reason), length(point) < FARTHEST_WOUND ? point : Vec3(0.0),
               vehicle.damage.catastrophic};
}

Change read_wreck(Reader& from, const Value& value) {
  const Array wreck = from.list(value, 3);
  const auto reason = WreckReason(from.whole(wreck[0], 0, int(WRECK_REASONS.size()) - 1));
  // What is not a vector becomes infinite and fails the next demand.
  const Vec3 point = wreck[1].vec3(Vec3(INF));
  from.demand(finite(point) && length(point) < FARTHEST_WOUND);
  const bool catastrophic = from.flag(wreck[2]);
  return [&copy = from.copy, reason, point, catastrophic] {
    // Set before destroy(), so that whatever this sets off finds it.
    copy.damage.catastrophic = catastrophic;
    // A vehicle that is already a wreck is not destroyed again. destroy() wants the point in the
    // world, while the record has it in the vehicle's own frame.
    if (reason == WreckReason::NONE || copy.wrecked()) return;
    copy.damage.destroy(reason, copy.world() * point);
    copy.damage.wreck_point = point;
  };
}

Value write_buried(const Vehicle& vehicle) {
  Array thrown;
  for (const TurretFrame& turret : vehicle.body.turrets())
    if (turret.thrown) thrown.push(turret.id);
  return thrown;
}

Change read_buried(Reader& from, const Value& value) {
  std::set<int> thrown;
  for (const Value& entry : from.list(value)) {
    const int id = from.whole(entry, 1, 1'000'000);
    const TurretFrame* turret = from.copy.body.turret(id);
    // Only a turret with ring clearance can be thrown off; a record that names another is refused.
    from.demand(turret && turret->ring_clearance > 0);
    thrown.insert(id);
  }
  return [&copy = from.copy, thrown] {
    constexpr double LIGHTEST = 100, USUAL = 500;  // kg
    for (const int id : thrown) {
      // The list names all that are gone, also earlier ones, which must not be detached twice.
      if (copy.body.turret(id)->thrown) continue;
      const auto traverse = copy.report.traverses.find(id);
      // The mass comes from the report, but is at least 100 kg: 60 gives 100, 850 stays, and a
      // turret that the report lacks gets 500.
      const bool known = traverse != copy.report.traverses.end();
      RigidBody& turret =
          copy.model.detach_turret(id, known ? std::max(LIGHTEST, traverse->second.mass) : USUAL);
      turret.set_mask(Layers::SUPPORT);
      turret.set_linear_velocity(copy.linear_velocity() + UP * 7.5);
    }
  };
}

// ---- Hatches and the engine

Value write_hatches(const Vehicle& vehicle) {
  Dict hatches;
  for (const auto& [id, hatch] : vehicle.model.roof.hatches) {
    Array covers;
    for (const HatchArt::Station::Cover& cover : hatch.art.covers) covers.push(cover.opened);
    hatches.set(id, Array{brief(hatch.angle), covers});
  }
  return hatches;
}

Change read_hatches(Reader& from, const Value& value) {
  struct Wanted {
    double angle = 0;
    std::vector<bool> covers;
  };
  std::map<int, Wanted> wanted;
  std::map<int, RoofFittings::Station>& hatches = from.copy.model.roof.hatches;
  for (const auto& [key, entry] : from.record(value)) {
    const auto hatch = hatches.find(from.whole(key, 0, 1'000'000));
    from.demand(hatch != hatches.end());
    // Leaves before `hatch`, which may be the end of the map, is used.
    if (!from.sound) break;
    const Array pose = from.list(entry, 2);
    Wanted& one = wanted[hatch->first];
    one.angle = from.real(pose[0], -180, 180);
    for (const Value& open : from.list(pose[1], hatch->second.art.covers.size()))
      one.covers.push_back(from.flag(open));
  }
  return [&copy = from.copy, wanted] {
    RoofFittings& roof = copy.model.roof;
    for (const auto& [id, pose] : wanted) {
      const RoofFittings::Station& hatch = roof.hatches.at(id);
      for (std::size_t i = 0; i < pose.covers.size(); ++i) {
        const HatchArt::Station::Cover& cover = hatch.art.covers[i];
        if (cover.opened != pose.covers[i]) roof.operate_hatch(id, cover.shape.number, pose.covers[i]);
      }
      // Compared as a float, as it was sent, so that rounding alone turns nothing. The cupola is
      // turned by the difference: from 30 to 45 is 15.
      if (hatch.art.rotor && brief(hatch.angle) != pose.angle)
        roof.rotate_cupola(id, pose.angle - hatch.angle);
    }
  };
}

Value write_engine(const Vehicle& vehicle) {
  return Array{vehicle.plant.ignition_on, int(vehicle.plant.phase), vehicle.plant.running};
}

Change read_engine(Reader& from, const Value& value) {
  const Array engine = from.list(value, 3);
  const bool ignition = from.flag(engine[0]), running = from.flag(engine[2]);
  // FAULT is the upper bound, so a phase numbered after it would be refused.
  const auto phase = EnginePhase(from.whole(engine[1], 0, int(EnginePhase::FAULT)));
  return [&plant = from.copy.plant, ignition, phase, running] {
    plant.ignition_on = ignition;
    plant.phase = phase;
    plant.running = running;
  };
}

// apply() makes its changes in this order. Some keys also stand in DIVISIBLE and CREW_KEYS of
// replica.cpp, so a renamed one has to be changed there too. A writer must produce what its reader
// takes, or the whole record is refused.
constexpr Field FIELDS[]{
    {"parts", write_parts, read_parts},                          // part → health
    {"breaks", write_breaks, read_breaks},                       // of the left and the right track: z, y
    {"crew", write_crew, read_crew},                             // seat → health
    {"seats", write_seats, read_seats},                          // seat → who sits there
    {"departing", write_departing, read_departing},              // seat → where he goes
    {"fires", write_fires, read_fires},                          // module → strength, whether residual
    {"extinguishers", write_extinguishers, read_extinguishers},  // how many are left
    {"hatches", write_hatches, read_hatches},                    // id → angle, covers
    {"wreck", write_wreck, read_wreck},     // reason, where, whether its ammunition went up
    {"buried", write_buried, read_buried},  // turrets that were thrown off
    {"engine", write_engine, read_engine},  // ignition, phase, whether it runs
};

}  // namespace

std::span<const Field> common_fields() {
  return FIELDS;
}

}  // namespace tess::Replica
