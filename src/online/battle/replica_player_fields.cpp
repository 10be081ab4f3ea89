// What only the player of a vehicle needs of it: his weapons, his load and his crew's work.

#include "online/battle/replica_fields.hpp"
#include "vehicle/design/checks.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess::Replica {

namespace {

constexpr int MOST_ROUNDS = 100'000;
constexpr double LONGEST = 3600;  // s

Value word(RoundKind kind) {
  return Arms::key(kind);
}

// ---- Crew

Value write_jobs(const Vehicle& vehicle) {
  // Seconds are rounded up, so 0.2 s left is still sent as 1, and the entry changes once a second
  // at most.
  Dict jobs;
  for (const auto& [target, job] : vehicle.crew_change.jobs)
    jobs.set(target, Array{job.source, int(std::ceil(job.left))});
  return jobs;
}

// As in the other readers here, values are checked and gathered first, and the copy is touched in
// the returned function alone. That function holds the vehicle by reference, so the vehicle must
// outlive it.
Change read_jobs(Reader& from, const Value& value) {
  std::map<int, CrewChange::Job> jobs;
  for (const auto& [target, entry] : from.record(value)) {
    const Array job = from.list(entry, 2);
    // seat takes a key, while the source arrives as a value; whole makes a number of it first, so
    // both seats pass the same check.
    const int source = from.seat(Key(from.whole(job[0], 0, 1'000'000)));
    jobs[from.seat(target)] = {source, from.real(job[1], 0, LONGEST)};
  }
  // The occupants are not part of this entry. They are handed back as they stand, in a map of
  // their own, so that the argument is not the very member being updated.
  return [&copy = from.copy, jobs] { copy.crew_change.follow(std::map(copy.crew_change.occupants), jobs); };
}

Value write_stun(const Vehicle& vehicle) {
  Dict stun;
  for (const auto& [seat, left] : vehicle.condition.stun) stun.set(seat, stepped(left, 0.5));
  return stun;
}

Change read_stun(Reader& from, const Value& value) {
  std::map<int, double> stun;
  for (const auto& [seat, left] : from.record(value)) stun[from.seat(seat)] = from.real(left, 0, LONGEST);
  // The whole map is replaced, so a seat that the record leaves out is no longer stunned.
  return [&copy = from.copy, stun] { copy.condition.stun = stun; };
}

// ---- Weapons

Array write_lane(const FeedLane& lane) {
  Array loaded;  // kind and number in turn, the last one fires next
  // Each pass covers one run of equal rounds, from i up to end. A lane holding A, A, B gives A, 2,
  // B, 1; an empty lane gives an empty list.
  for (std::size_t i = 0, end = 0; i < lane.loaded.size(); i = end) {
    const RoundKind kind = lane.loaded[i].round.kind;
    while (end < lane.loaded.size() && lane.loaded[end].round.kind == kind) ++end;
    loaded.push(word(kind));
    loaded.push(end - i);
  }
  // read_lane takes these seven by position, so both must change together.
  return {lane.count,
          lane.ap,
          lane.tracers,
          loaded,
          stepped(lane.reload, 0.25),
          lane.hot,
          stepped(lane.heat, 0.2)};
}

// The lane comes in as a copy of the known one, which is where its capacity is from; capacity is
// not sent.
void read_lane(Reader& from, const Value& value, FeedLane& lane) {
  const Array row = from.list(value, 7);
  // The count has to be read first, as it is the upper limit for the two numbers after it.
  lane.count = from.whole(row[0], 0, lane.capacity);
  lane.ap = from.whole(row[1], 0, lane.count);
  lane.tracers = from.whole(row[2], 0, lane.count);
  lane.loaded.clear();
  const Array loaded = from.list(row[3]);
  for (std::size_t i = 0; i < loaded.size(); i += 2) {
    const FeedLane::Loaded round{.round = {.kind = from.round(loaded[i])}};
    // Room left shrinks with every run: with a capacity of 10 and 7 rounds in, the next run may
    // bring 3 at most. However many runs are sent, the lane is not overfilled.
    const int free = lane.capacity - int(lane.loaded.size());
    lane.loaded.insert(lane.loaded.end(), std::size_t(from.whole(loaded[i + 1], 0, free)), round);
  }
  lane.reload = from.real(row[4], 0, LONGEST);
  lane.hot = from.flag(row[5]);
  lane.heat = from.real(row[6], 0, 10);
}

Value write_weapons(const Vehicle& vehicle) {
  Dict weapons;
  for (const WeaponState& weapon : vehicle.gunnery.states) {
    Dict stock;
    for (const auto& [kind, count] : weapon.stock.kinds()) stock.set(Arms::key(kind), count);
    Array lanes;
    for (const FeedLane& lane : weapon.lanes) lanes.push(write_lane(lane));
    // Nine places, read back by index in read_weapons. Lanes carry no number of their own, so
    // their order in the list is what matches them to the weapon.
    weapons.set(weapon.id, Array{word(weapon.kind), stock, stepped(weapon.cooldown, 0.25),
                                 word(weapon.load_kind), int(weapon.mode), weapon.high_arc, lanes,
                                 stepped(weapon.load_progress, 0.2), weapon.next_side});
  }
  return weapons;
}

Change read_weapons(Reader& from, const Value& value) {
  std::vector<WeaponState> weapons;
  for (const auto& [key, entry] : from.record(value)) {
    const WeaponState* known = from.copy.gunnery.state(from.whole(key, 1, 1'000'000));
    const Array row = from.list(entry, 9);
    // The number of lanes must agree as well, because the loop below walks the weapon's lanes and
    // takes the sent ones by the same index.
    from.demand(known && row.size() == 9 && row[6].array().size() == known->lanes.size());
    // It has to stop here, since known may be null and is dereferenced next.
    if (!from.sound) break;
    // Starting from the copy's own state keeps everything that the record does not carry, such as
    // the capacity of the lanes.
    WeaponState& weapon = weapons.emplace_back(*known);
    weapon.kind = from.round(row[0]);
    for (const auto& [name, count] : from.record(row[1])) {
      const RoundKind kind = from.round(name.text());
      // Stock is changed by a difference: with 12 held and 9 heard, −3 is added. A kind that is
      // not named keeps its count.
      weapon.stock.add(kind, from.whole(count, 0, MOST_ROUNDS) - weapon.stock.count(kind));
    }
    weapon.cooldown = from.real(row[2], 0, LONGEST);
    weapon.load_kind = from.round(row[3]);
    // Mode and side are read for every weapon, so that a wrong one spoils the record, but are
    // taken over for automatic ones only.
    const int mode = from.whole(row[4], 0, WeaponState::RIGHT_ONLY);
    weapon.high_arc = from.flag(row[5]);
    const Array lanes = from.list(row[6]);
    for (std::size_t i = 0; i < weapon.lanes.size(); ++i) read_lane(from, lanes[i], weapon.lanes[i]);
    weapon.load_progress = from.real(row[7], 0, 1);
    const int side = from.whole(row[8], 0, 1);
    if (!weapon.automatic()) continue;
    weapon.mode = WeaponState::Mode(mode);
    weapon.next_side = side;
  }
  return [&copy = from.copy, weapons] {
    for (const WeaponState& weapon : weapons) {
      WeaponState& state = *copy.gunnery.state(weapon.id);
      // The old arc is set aside and put back after the state is overwritten. The new one then
      // goes in through set_high_arc and does not slip in with the rest.
      const bool high = std::exchange(state.high_arc, false);
      state = weapon;
      state.high_arc = high;
      copy.gunnery.set_high_arc(weapon.id, weapon.high_arc);  // howitzers only
      // A gun may have a state but no station in the model; then there is no feed to show.
      WeaponStation* station = copy.model.weapon(weapon.id);
      for (const FeedLane& lane : weapon.lanes)
        if (station) station->show_feed(lane.side, copy.gunnery.loaded_count(lane));
    }
  };
}

// The selected gun, and what is left in all.
Value write_active(const Vehicle& vehicle) {
  return vehicle.gunnery.active_gun;
}

Change read_active(Reader& from, const Value& value) {
  const int gun = from.whole(value, 0, 1'000'000);
  return [&gunnery = from.copy.gunnery, gun] {
    // Whether the gun exists is asked when the change is made. An unknown one leaves the selection
    // as it was and does not spoil the record; 0 is accepted without a gun.
    if (gun == 0 || gunnery.state(gun)) gunnery.active_gun = gun;
  };
}

Value write_ammo(const Vehicle& vehicle) {
  return Array{vehicle.gunnery.ammo, vehicle.gunnery.bow_ammo};
}

Change read_ammo(Reader& from, const Value& value) {
  const Array left = from.list(value, 2);
  const int ammo = from.whole(left[0], 0, MOST_ROUNDS), bow = from.whole(left[1], 0, MOST_ROUNDS);
  return [&gunnery = from.copy.gunnery, ammo, bow] {
    gunnery.ammo = ammo;
    gunnery.bow_ammo = bow;
  };
}

// Rounds in an autoloader lie in its slots, others where they are.
Value write_racks(const Vehicle& vehicle) {
  Dict racks;
  for (const auto& [module, rounds] : vehicle.gunnery.stowage.magazines) {
    Array rack;
    for (const StowedRound& round : rounds) {
      // The reader tells the two forms apart by type: a whole number is a slot, three floats are a
      // point.
      const Value place = round.cell >= 0
                              ? Value(round.cell)
                              : Value(Floats{float(round.at.x), float(round.at.y), float(round.at.z)});
      rack.push(Array{word(round.kind), place});
    }
    racks.set(module, rack);
  }
  return racks;
}

Change read_racks(Reader& from, const Value& value) {
  constexpr float FARTHEST = 10;  // m
  std::map<int, Magazine> racks;
  for (const auto& [key, entry] : from.record(value)) {
    const int module = from.module(key);
    const Array rack = from.list(entry);
    from.demand(from.copy.gunnery.stowage.magazines.contains(module) && rack.size() <= Ammo::MAX_LOAD);
    // Nothing may be looked up in the design for a module that failed the check above.
    if (!from.sound) break;
    const Dict part = from.copy.design().array("modules").dict(std::size_t(module));
    const ModuleKind kind = module_kind(part);
    Magazine slots;
    // Slots are worked out from the design, so a slot number is enough to find the place of a
    // round. For other modules the list stays empty.
    if (is_autoloader(kind)) slots = Ammo::loader_slots(kind, Ammo::caliber(from.copy.design(), part));
    for (const Value& round : rack) {
      const Array row = from.list(round, 2);
      StowedRound placed;
      if (row[1].kind() == Kind::FLOATS) {
        const Floats& at = row[1].floats();
        // Size is asked before the numbers are used, and NaN fails the comparison.
        from.demand(at.size() == 3 &&
                    std::ranges::all_of(at, [](float x) { return std::abs(x) < FARTHEST; }));
        if (from.sound) placed.at = {at[0], at[1], at[2]};
      } else {
        // With 8 slots the numbers 0 to 7 will do. Without slots the range is 0 to −1, which holds
        // nothing.
        const int slot = from.whole(row[1], 0, int(slots.size()) - 1);
        // An unsound record may leave a number that fits no slot, so it must not be used as an
        // index.
        if (from.sound) placed = slots[slot];
      }
      // Set last, because taking over a slot overwrites the whole round, its kind included.
      placed.kind = from.round(row[0]);
      racks[module].push_back(placed);
    }
    // An emptied rack has no rounds to create its entry above. Without this line it would be
    // missing from the change and the copy would keep its old rounds.
    racks.try_emplace(module);
  }
  return [&copy = from.copy, racks] {
    for (const auto& [module, rounds] : racks) {
      // The stowage and the rounds seen in the model are set together, or they would disagree.
      // Modules not in the record are left alone.
      copy.gunnery.stowage.magazines[module] = rounds;
      copy.model.modules.lay_rounds(module, rounds);
    }
  };
}

// ---- The crew's work

Value write_work(const Vehicle& vehicle) {
  const BattleWork& work = vehicle.work;
  return Array{int(work.mode),
               work.current.label,
               stepped(work.remaining, 0.25),
               brief(work.total),
               stepped(work.finished, 0.25),
               work.paused,
               brief(work.current.duration)};
}

Change read_work(Reader& from, const Value& value) {
  const Array row = from.list(value, 7);
  const auto mode = BattleWork::Mode(from.whole(row[0], 0, BattleWork::EXTINGUISH));
  const std::string label = from.text(row[1]);
  std::array<double, 4> times{};
  // Pairs of place in times and place in the row: remaining, total, finished and duration come
  // from 2, 3, 4 and 6. Place 5 is the pause flag and is read apart.
  for (const auto& [time, place] : {std::pair(0, 2), {1, 3}, {2, 4}, {3, 6}})
    times[time] = from.real(row[place], 0, 100 * LONGEST);
  const bool paused = from.flag(row[5]);
  return [&work = from.copy.work, mode, label, times, paused] {
    work.mode = mode;
    // The current job is built anew from label and duration; its other members fall back to their
    // defaults.
    work.current = {.label = label, .duration = times[3]};
    work.remaining = times[0];
    work.total = times[1];
    work.finished = times[2];
    work.paused = paused;
  };
}

// ---- Smoke

Value write_smoke(const Vehicle& vehicle) {
  const SmokeControl& smoke = vehicle.smoke;
  Dict launchers;
  for (const auto& [id, launcher] : vehicle.model.accessories.smoke_launchers) {
    Array loaded;
    for (const SmokeArt::LauncherModel::Tube& tube : launcher.model.tubes) loaded.push(tube.loaded);
    launchers.set(id, loaded);
  }
  // An override that is not set goes out as an empty value, which keeps it distinct from a mode or
  // number of 0.
  return Array{smoke.group, smoke.override_mode ? Value(int(*smoke.override_mode)) : Value(),
               smoke.override_single ? Value(*smoke.override_single) : Value(), launchers, smoke.running()};
}

Change read_smoke(Reader& from, const Value& value) {
  const Array row = from.list(value, 5);
  // Built from scratch and assigned whole later, so an override that arrives empty is cleared in
  // the copy too.
  SmokeControl smoke;
  smoke.group = from.whole(row[0], 0, Smoke::MAX_GROUP);
  if (!row[1].is_none()) smoke.override_mode = Smoke::Mode(from.whole(row[1], 0, int(Smoke::Mode::SEQUENCE)));
  if (!row[2].is_none()) smoke.override_single = from.whole(row[2], Smoke::RIGHT_ONLY, int(MAX_ID));
  smoke.show_running(from.flag(row[4]));
  std::map<int, std::vector<bool>> tubes;
  std::map<int, Accessories::Launcher>& launchers = from.copy.model.accessories.smoke_launchers;
  for (const auto& [key, entry] : from.record(row[3])) {
    const auto launcher = launchers.find(from.whole(key, 0, int(MAX_ID)));
    // Must hold before the iterator is used for the number of tubes.
    from.demand(launcher != launchers.end());
    if (!from.sound) break;
    for (const Value& loaded : from.list(entry, launcher->second.model.tubes.size()))
      tubes[launcher->first].push_back(from.flag(loaded));
  }
  return [&copy = from.copy, smoke, tubes] {
    copy.smoke = smoke;
    for (const auto& [id, loaded] : tubes) {
      auto& launcher = copy.model.accessories.smoke_launchers.at(id);
      // The list was read with just as many entries as the launcher has tubes, so the index fits.
      for (std::size_t i = 0; i < loaded.size(); ++i) {
        SmokeArt::LauncherModel::Tube& tube = launcher.model.tubes[i];
        tube.loaded = loaded[i];
        if (tube.round) tube.round->set_visible(tube.loaded);
      }
    }
  };
}

// ---- Vision devices

Value write_optics(const Vehicle& vehicle) {
  Dict optics;
  for (const auto& [index, device] : vehicle.model.roof.devices)
    optics.set(index, Array{device.open, device.raised});
  return optics;
}

Change read_optics(Reader& from, const Value& value) {
  std::map<int, std::pair<bool, bool>> optics;
  for (const auto& [key, entry] : from.record(value)) {
    const Array state = from.list(entry, 2);
    const int index = from.whole(key, 0, 2 * RoofFittings::CUPOLA_OPTICS);
    from.demand(from.copy.model.roof.devices.contains(index));
    optics[index] = {from.flag(state[0]), from.flag(state[1])};
  }
  return [&roof = from.copy.model.roof, optics] {
    for (const auto& [index, state] : optics) {
      const RoofFittings::Device& device = roof.devices.at(index);
      // operate_device is not told which state to reach, so it is called only where the two
      // differ; a device already as reported is left alone.
      if (std::pair(device.open, device.raised) != state) roof.operate_device(index);
    }
  };
}

// Writer and reader of a row must agree on the shape of the value, since nothing but the key names
// it.
constexpr Field FIELDS[]{
    {"jobs", write_jobs, read_jobs},           // seat → who comes, in how many seconds
    {"stun", write_stun, read_stun},           // seat → seconds
    {"active", write_active, read_active},     // gun
    {"ammo", write_ammo, read_ammo},           // rounds for all guns, and for the one in the bow
    {"weapons", write_weapons, read_weapons},  // gun → its loading
    {"work", write_work, read_work},           // repairs and fire fighting
    {"smoke", write_smoke, read_smoke},  // group, its rule, launchers → loaded tubes, whether a sequence runs
    {"racks", write_racks, read_racks},     // module → rounds
    {"optics", write_optics, read_optics},  // number → whether open, whether raised
};

}  // namespace

// The table lives as long as the program, so the span may be kept.
std::span<const Field> player_fields() {
  return FIELDS;
}

}  // namespace tess::Replica
