/*
 * Connects a vehicle to the sound of the field and to the voice of its crew. attach() hands over
 * the lasting facts of engine and running gear once, gives the audio two callbacks for the state
 * of the moment, and then passes on the vehicle's signals. The field audio gets these from each
 * attached vehicle, but the voice gets them only while it belongs to this one, which bind_crew()
 * arranges. The callbacks keep references, so the vehicle has to live for as long as they can be
 * called.
 */
#include "combat/vehicle_sounds.hpp"

#include "audio/game_audio.hpp"
#include "vehicle/model/vehicle_model.hpp"
#include "vehicle/modules/modules.hpp"

namespace tess::VehicleSounds {

namespace {

Dict module_of(const Vehicle& vehicle, int index) {
  return vehicle.design().array("modules").dict(index);
}

// Comes from the design and not from the live part, so it is a fixed place that can be handed over
// once.
Vec3 place_of(const Vehicle& vehicle, int module) {
  return Design::part_pose(*vehicle.context, module_of(vehicle, module)).origin;
}

// ---- Facts

EngineSpec engine_of(const Vehicle& vehicle) {
  EngineSpec spec;
  if (const EngineProfile* engine = vehicle.plant.engine())
    spec = {.sound = std::string(engine->sound),
            .turbine = engine->turbine(),
            .cylinders = engine->cylinders,
            .usual_cylinders = engine->usual_cylinders};
  // A negative index means that there is no such module; the position then keeps its default.
  if (vehicle.report.engine_index >= 0) spec.position = place_of(vehicle, vehicle.report.engine_index);
  return spec;
}

RunningSpec running_of(const Vehicle& vehicle) {
  RunningSpec spec{.wheeled = vehicle.road.has_value(),
                   .wheels = vehicle.road ? int(vehicle.road->wheels.size()) : 0};
  if (vehicle.report.gearbox_index >= 0) spec.gearbox = place_of(vehicle, vehicle.report.gearbox_index);
  for (const RunningSide* side : vehicle.model.running_sides) {
    // A side without a belt is left out, so the list can be shorter than the number of sides.
    if (!side || !side->has_belt()) continue;
    RunningSpec::Side belt{
        .track = RunningSpec::Track(side->track_style), .x = side->track_x, .shoe = side->link_size.z};
    // Takes the first two fixed wheels at most; a side with fewer gets fewer ends.
    for (std::size_t i = 0; i < 2 && i < side->fixed.size(); ++i)
      belt.ends.push_back({side->fixed[i].radius, side->fixed[i].pivot});
    spec.sides.push_back(std::move(belt));
  }
  return spec;
}

EngineState engine_now(const Vehicle& vehicle) {
  const PowerPlant& plant = vehicle.plant;
  // Condition and output are multiplied into one figure: 0.8 and 0.5 are passed on as 0.4.
  return {.phase = plant.phase,
          .rpm = plant.rpm,
          .load = plant.load,
          .condition = plant.condition * plant.output};
}

// Fills a state that the caller owns. Tracks and wheels each write their own fields and leave
// those of the other kind as they were, so a reader has to know which kind it deals with.
void running_now(Vehicle& vehicle, RunningState& state) {
  constexpr double HARDEST = 1;  // m/s × spring ratio that counts as a full blow
  state.velocity = vehicle.linear_velocity();
  state.mass = vehicle.mass();
  state.engine_running = vehicle.plant.running;
  state.has_drive = vehicle.report.drive.installed;
  state.engine_load = vehicle.plant.load;
  state.gear = vehicle.plant.gear;
  state.braking = vehicle.braking || vehicle.operation_locked();
  if (vehicle.tracks) {
    const TrackGround& ground = vehicle.tracks->ground;
    for (const int side : {0, 1}) {
      state.track_speed[side] = vehicle.tracks->speed[side];
      state.track_slip[side] = ground.slip[side];
      state.track_load[side] = ground.contact[side].load;
    }
    state.contacts = ground.contacts;
    // The copy has no bound of its own: the state's array must be at least as long as the
    // ground's.
    std::ranges::copy(ground.surfaces, state.surfaces.begin());
    // A knock of 0.35 gives 0.35, and one of 2.5 is held at 1.
    state.bump = clamp(ground.knock / HARDEST, 0, 1);
    state.bump_at = ground.knock_at;
  } else {
    // Not tested here: a vehicle without tracks must have road motion.
    const RoadMotion& road = *vehicle.road;
    state.rolling = road.rolling;
    state.slipping = road.slipping;
    state.contacts = int(road.contacts.size());
    state.surfaces = road.surfaces;
    state.bump = road.bump;
    state.bump_at = road.bump_at;
  }
  state.traverse = vehicle.gunnery.aim_motion.x;
  state.elevation = vehicle.gunnery.aim_motion.y;
  // Cleared first, so that nothing is left from an earlier call when the active gun has no
  // station.
  state.traverse_at = state.elevation_at = nullptr;
  if (const WeaponStation* weapon = vehicle.model.weapon(vehicle.gunnery.active_gun)) {
    state.elevation_at = weapon->breech;
    const TurretFrame* turret = vehicle.body.turret(weapon->frame().host);
    // A gun whose host is no turret has its traverse heard at the breech.
    state.traverse_at =
        turret ? Handle<const Node3D>(turret->exterior) : Handle<const Node3D>(weapon->breech);
  }
}

// ---- Events

void gun_moved(FieldAudio& audio, Vehicle& vehicle, int gun, std::string_view part) {
  const WeaponStation* station = vehicle.model.weapon(gun);
  const WeaponState* state = vehicle.gunnery.state(gun);
  if (!station || !state || !station->breech) return;
  const Vec3 breech = station->breech->world_position();
  // Cases fall beside the breech, onto the floor of the turret or the hull.
  const int host = station->frame().host;
  // Host 0 is the hull, for which the vehicle itself serves as the deck. Any other host must have
  // a turret.
  const Node3D& deck = host == 0 ? vehicle : *vehicle.body.turret(host)->exterior;
  // Worked out in the deck's own coordinates, so that down and sideways follow a tilted vehicle,
  // and turned back into world coordinates at the end.
  Vec3 floor = deck.world().inverse() * breech;
  // Half the hull's height below the vehicle's origin: a hull 1.2 high has its floor at -0.6. In a
  // turret the floor is at the origin's level.
  floor.y = host == 0 ? -0.5 * vehicle.design().dict("hull").real("height") : 0;
  floor.x += 0.24;
  // A machine gun passes its model number and any other gun -1. The caliber falls back to 75 when
  // the design gives no size.
  audio.gun_moved(vehicle,
                  {.part = part,
                   .breech = breech,
                   .caliber = state->gun.real("size", 75),
                   .machine_gun = state->machine_gun() ? int(state->gun.dict("mg").whole("model")) : -1,
                   .floor = deck.world() * floor});
}

// The crew as its voice sees it.
class Crew : public SpeakingCrew {
 public:
  // Only a reference is kept, so the vehicle must outlive whoever holds this.
  explicit Crew(const Vehicle& vehicle) : vehicle_(vehicle) {}
  const CrewChange& people() const override { return vehicle_.crew_change; }
  double health(int seat) const override {
    // A seat that the condition doesn't list counts as unhurt, with 100.
    const auto found = vehicle_.condition.crew.find(seat);
    return found == vehicle_.condition.crew.end() ? 100 : found->second;
  }
  bool detached(int turret) const override {
    const TurretFrame* frame = vehicle_.body.turret(turret);
    return frame && frame->thrown;
  }
  bool wrecked() const override { return vehicle_.wrecked(); }
  bool held() const override { return vehicle_.battle_hold; }
  std::string language() const override { return vehicle_.design().text("crew_language"); }

 private:
  const Vehicle& vehicle_;
};

Dict detail_of(const CrewCue& cue) {
  Dict detail;
  // Only what applies is set, so a missing key means not given. Gun 0 is none, whereas seat 0 is a
  // real seat and only a negative one is left out: gun 2 with seat -1 gives just the gun.
  if (cue.gun != 0) detail.set("gun", double(cue.gun));
  if (cue.ammo) detail.set("ammo", Arms::key(*cue.ammo));
  if (cue.automatic) detail.set("automatic", true);
  if (cue.seat >= 0) detail.set("seat", double(cue.seat));
  return detail;
}

CrewDamage damage_of(const CombatResult& result) {
  CrewDamage damage{.impact = result.type == CombatResult::Type::IMPACT,
                    .overheating = result.type == CombatResult::Type::OVERHEAT};
  // Without an impact, as when overheating, both flags keep their defaults.
  if (result.impact) {
    damage.machine_gun = result.impact->weapon_kind == WeaponKind::MACHINE_GUN;
    damage.penetrated = result.impact->penetrated;
  }
  for (const PartHit& hit : result.hits) damage.parts.push_back({hit.kind, hit.before, hit.after});
  return damage;
}

}  // namespace

void attach(FieldAudio& audio, Vehicle& vehicle) {
  audio.attach(vehicle, {.has_engine = vehicle.report.engine_index >= 0,
                         .engine = engine_of(vehicle),
                         .running = running_of(vehicle),
                         .engine_now = [&vehicle] { return engine_now(vehicle); },
                         .running_now = [&vehicle](RunningState& state) { running_now(vehicle, state); }});
  // The captures refer to the audio and the vehicle themselves, not to this function's parameters,
  // so they stay valid after attach() returns.
  vehicle.fire_changed.connect(&audio, [&](int module, bool burning) {
    audio.fire_changed(vehicle, *vehicle.body.modules()[module], burning);
  });
  vehicle.mechanical_failure.connect(
      &audio, [&](Breakable kind, const Vec3& at) { audio.module_failed(vehicle, kind, at); });
  vehicle.weapon_mechanical.connect(
      &audio, [&](int gun, std::string_view part) { gun_moved(audio, vehicle, gun, part); });
  vehicle.ammo_explosion.connect(
      &audio, [&](const Vec3& at, bool all) { audio.ammunition_exploded(vehicle, at, all); });
  vehicle.debris_landed.connect(&audio, &FieldAudio::debris_landed);
  vehicle.work_stage.connect(&audio,
                             [&](bool repair, const Vec3& at) { audio.work_stage(vehicle, repair, at); });

  // Only the crew that the player sits among is heard.
  CrewVoice& voice = GameAudio::get().crew_voice;
  auto heard = [&voice, &vehicle] { return voice.vehicle() == &vehicle; };
  // The test is made at each event, so the voice can move to another vehicle without reconnecting
  // anything. `heard` is copied into each handler because it is a local that ends with attach().
  vehicle.crew_voice_event.connect(&voice, [&voice, heard](const CrewCue& cue) {
    if (heard()) voice.report(cue.event, detail_of(cue));
  });
  vehicle.combat_event.connect(&voice, [&voice, heard](const CombatResult& result) {
    if (heard()) voice.damaged(damage_of(result));
  });
  vehicle.crew_hurt.connect(&voice, [&voice, heard](int seat, double health) {
    if (heard()) voice.crew_hurt(seat, health);
  });
  // The voice is told of an outbreak only; the field audio above gets the end of a fire as well.
  vehicle.fire_changed.connect(&voice, [&voice, heard](int, bool burning) {
    if (heard() && burning) voice.fire_started();
  });
  vehicle.destroyed.connect(&voice, [&voice, &vehicle, heard] {
    if (heard()) voice.destroyed(vehicle.damage.catastrophic);
  });
}

void bind_crew(CrewVoice& voice, Vehicle& vehicle) {
  // The voice takes ownership of the new Crew.
  voice.bind(&vehicle, std::make_unique<Crew>(vehicle));
}

}  // namespace tess::VehicleSounds
