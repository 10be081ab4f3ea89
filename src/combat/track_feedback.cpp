/*
 * Turns the ground contacts of tracks and wheels into prints, dust, clods and sounds. In each step
 * every attached vehicle's contacts become a Path from the runner's previous point to the present
 * one; press spaces prints along it, and throw_up feeds the two particle pools, which move then
 * advances and draws. All vehicles draw on one print budget per step, and the graphics level
 * chooses ranges, pool sizes and pauses.
 */
#include "combat/track_feedback.hpp"

#include "effects/puffs.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

// By the level of tracks.
constexpr std::array MARK_RANGE{0.0, 36.0, 100.0, INF};     // m, around the focus
// The lowest level lays no prints but still raises dust, up to 26 m away.
constexpr std::array EFFECT_RANGE{26.0, 42.0, 62.0, 92.0};  // m, from the camera
// Vehicles attached earlier are served first. Prints beyond the budget are dropped, not made up
// for later.
constexpr std::array BUDGET{0, 15, 25, 42};                 // prints in a step, of all vehicles
// Most particles alive at once. The lowest level throws no debris, so its single place stays
// empty.
constexpr std::array<std::size_t, 4> DUST{26, 48, 78, 148}, DEBRIS{1, 18, 54, 110};
// Factors on the wait between two puffs: the lower the level, the longer the wait.
constexpr std::array TRACK_PAUSE{1.85, 1.4, 1.12, 1.0}, TIRE_PAUSE{2.0, 1.48, 1.25, 1.0};

// This also keeps press from dividing by a zero distance.
constexpr double STILL = 0.001;  // m: nothing to print between

bool hard(TravelGround kind) {
  return kind == TravelGround::ASPHALT || kind == TravelGround::COBBLES;
}

}  // namespace

// Filled by follow_track or follow_tires' follow_tire, then read by time_to and press. The field
// moved must be set before time_to is called.
struct TrackFeedback::Path {
  Vec3 at{0.0}, normal{0.0}, direction{0.0};
  double moved = 0;      // m since the previous point
  double interval = 0;   // m between prints
  bool unbroken = true;  // false: it was lifted or has jumped
  double width = 0, length = 0, tiles = 1;
  Vec2 mode{0.0};
  Color color;
  TravelGround ground{};
};

TrackFeedback::TrackFeedback(Landscape& meadow, FieldAudio& audio)
    : Node3D("Running gear contact effects"),
      meadow_(meadow),
      audio_(audio),
      level_(std::clamp(Graphics::level(Graphics::TRACKS), 0, 3)) {
  // The constructor has clamped the level to 0..3, so it can index the four-element tables here
  // and in the other methods.
  const auto level = std::size_t(level_);
  set_priority(STEP, 20);  // after the vehicles
  if (level_ > 0) marks_ = &add(std::make_unique<TrackMarks>(MARK_RANGE[level]));
  const auto pool = [&](const char* name, const MeshRef& mesh, std::size_t most, double rise) {
    Pool made{.most = most, .drawn = InstanceSet::make(mesh), .rise = rise};
    // Room for the whole pool is made once; afterwards only the number of drawn instances changes.
    made.drawn->resize(int(most));
    made.drawn->set_drawn(0);
    BatchNode& node = add<BatchNode>(name, made.drawn);
    node.shadow = Casting::OFF;
    node.set_input("body", 1.1);  // of dust: a veil, not balls
    node.set_input("low", 1.0);
    return made;
  };
  // The last argument is vertical acceleration: dust drifts slowly upwards, while clods fall.
  dust_ = pool("Dust", Puffs::cloud(1.1), DUST[level], 0.28);
  const MaterialRef clod = Material::make({.roughness = 0.91});
  debris_ = pool("Debris", Mesh::make(Shapes::box({0.079, 0.055, 0.042}), clod), DEBRIS[level], -9.81);
}

// Attach a vehicle only once, because each entry is followed on its own and would leave its own
// prints.
void TrackFeedback::attach(Vehicle& vehicle) {
  attached_.push_back({.vehicle = &vehicle});
}

void TrackFeedback::step(double seconds) {
  const auto level = std::size_t(level_);
  budget_ = BUDGET[level];
  const Camera* camera = SceneView::of(*this).camera();
  // Prints are kept around the vehicle that the player drives, or around the camera if there is
  // none.
  const Node3D* focus = audio_.driver() ? audio_.driver() : camera;
  if (focus && marks_) marks_->focus = {focus->world_position().x, focus->world_position().z};
  std::erase_if(attached_, [](const Attached& one) { return !one.vehicle; });
  for (Attached& one : attached_) {
    Vehicle& vehicle = *one.vehicle;
    // Without a camera the distance is infinite, which rules out dust, clods and sounds but not
    // prints.
    const double away = camera ? distance(camera->world_position(), vehicle.world_position()) : INF;
    if (vehicle.road) {
      follow_tires(one, away, seconds);
      continue;
    }
    for (const int side : {0, 1}) {
      const RunningSide* gear = vehicle.model.running_sides[side];
      const bool runs =
          !vehicle.wrecked() && gear && gear->has_belt() && vehicle.tracks->ground.contact[side].load > 0;
      // A belt that is off the ground, missing or wrecked forgets its last point, so that no
      // prints bridge the gap when it bears load again.
      runs ? follow_track(one, side, away, seconds) : one.sides[side].reset();
    }
  }
  // Runs after the vehicles so that particles thrown in this step are drawn in it, and runs
  // without vehicles too, so that old ones fade out.
  for (Pool* pool : {&dust_, &debris_}) move(*pool, seconds);
}

// ---- Prints

// Seconds in which it has come there. Copies of vehicles don't look at the ground in every step.
double TrackFeedback::time_to(const Path& path, Runner& runner, double seconds) {
  constexpr double LONGEST = 0.15;
  const double time = std::min(LONGEST, runner.since + seconds);
  // Waiting time adds up while the point stands still. With steps of 1/60 s and a contact that
  // changes every third step, the third call returns 0.05 s, and the count starts again. Call this
  // once per runner and step, as it changes the runner.
  runner.since = path.moved > 0 ? 0 : time;
  return time;
}

void TrackFeedback::press(Runner& runner, const Path& path) {
  if (!marks_ || !runner.previous || !marks_->in_range(path.at) || path.moved < STILL) return;
  // After a jump nothing is laid along the way, and spacing starts afresh from the new point.
  if (!path.unbroken) {
    runner.remainder = 0;
    return;
  }
  // The interval changes with the distance.
  const double carried = std::min(runner.remainder, path.interval);
  // With an interval of 0.5 m, 0.2 m carried over and 1 m moved, prints fall at 0.3 m and 0.8 m.
  // Capping what is carried keeps the first one from landing before the previous point when the
  // interval has shrunk.
  for (double way = path.interval - carried; budget_ > 0 && way <= path.moved; way += path.interval) {
    --budget_;
    const Vec3 point = lerp(*runner.previous, path.at, way / path.moved);
    marks_->lay({.point = point,
                 .normal = path.normal,
                 .direction = path.direction,
                 .width = path.width,
                 .length = path.length,
                 .tiles = path.tiles,
                 .mode = path.mode,
                 .color = path.color});
    if (level_ >= Graphics::MEDIUM && path.ground == TravelGround::GRASS)
      meadow_.flatten_grass(point, path.direction, path.width, path.length);
  }
  runner.remainder = remainder(carried + path.moved, path.interval);
}

// ---- Tracks

void TrackFeedback::follow_track(Attached& one, int side, double away, double seconds) {
  const auto place = std::size_t(side);
  Vehicle& vehicle = *one.vehicle;
  Runner& runner = one.sides[place];
  const TrackGround& felt = vehicle.tracks->ground;
  const TrackContact& contact = felt.contact[place];
  const RunningSide& gear = *vehicle.model.running_sides[place];
  const Vec3 &at = contact.position, &normal = contact.normal;
  // Both vectors are laid into the plane of the ground, so that slopes don't tilt speed or
  // direction.
  const Vec3 motion = slide(contact.velocity, normal),
             facing = normalized(slide(-vehicle.world().basis[2], normal));
  const double speed = length(motion), slip = std::abs(felt.slip[place]);
  // A load of 4.9 times the mass counts as 1. The limits keep light contact from vanishing and
  // hard knocks from exaggerating prints and dust.
  const double load = clamp(contact.load / (vehicle.mass() * 4.9), 0.05, 1.4);
  const Ground::Profile& ground = Ground::profile(contact.kind);
  const double pitch = gear.link_size.z, belt = std::abs(vehicle.tracks->speed[place]);

  runner.audio_wait -= seconds;
  if (audio_.driver() != &vehicle && away < 37 && runner.audio_wait <= 0 && belt > 0.7) {
    // Distant vehicles clatter less often: every 0.4 s at 20 m.
    runner.audio_wait = 0.22 + 0.009 * away;
    // The knock is one value for both tracks, so only side 0 sounds it.
    audio_.cue({.clip = side == 0 && felt.knock > 0.32 ? "track_obstacle" : "shoe_pin",
                .at = at,
                .decibels = (gear.track_style <= 1 ? -16 : -20) + 2 * load,
                .pitch = clamp(0.68 + 0.05 * belt, 0.7, 1.48),
                .reach = 6.5});
  }

  const double moved = runner.previous ? length(slide(at - *runner.previous, normal)) : 0;
  const double drag = clamp(0.28 * slip, 0, 1);
  // One print spans this many links. With links of 0.15 m that is 0.45 m near by and 1.05 m far
  // off, which spares the budget.
  const int tiles = level_ <= Graphics::LOW || away > 74 ? 7 : 3;
  Path path{.at = at, .normal = normal, .moved = moved, .interval = std::max(0.01, pitch * tiles)};
  // Movement beyond what the speed explains counts as a jump. At 10 m/s over 0.05 s the limit is
  // 1.37 m; the fixed 0.52 m allows for small shifts at low speed.
  path.unbroken = moved <= 0.52 + 1.7 * speed * time_to(path, runner, seconds);
  // Motion is flipped when reversing, so that prints keep facing the way the vehicle does. A belt
  // at rest uses the facing and avoids dividing by zero.
  const Vec3 sliding = speed > 0 ? motion / speed * (dot(motion, facing) < 0 ? -1.0 : 1.0) : facing;
  path.direction = normalized(lerp(facing, sliding, 0.34 * drag));
  path.width = gear.track_width;
  // Slightly longer than the interval, so that neighbouring prints overlap without gaps.
  path.length = path.interval * (1.06 + 0.22 * drag);
  path.tiles = tiles;
  path.mode = {gear.track_style, drag};
  path.color = ground.mark.with_alpha(ground.alpha * clamp(0.56 + 0.43 * load + 0.21 * drag, 0, 1));
  path.ground = contact.kind;
  // A broken path is passed on even when slow, because press must clear the remainder.
  if (speed > 0.18 || !path.unbroken) press(runner, path);
  // Moves on even if nothing was printed; otherwise the next path would start too far back.
  runner.previous = at;

  // Dust and clods fly from where the belt leaves the ground, towards the hull's middle.
  runner.effect_wait -= seconds;
  // Slip counts too, so a belt that spins on the spot throws dirt once its slip reaches about
  // 1.36.
  if (runner.effect_wait > 0 || away > EFFECT_RANGE[level_] || speed + 0.53 * slip < 0.72) return;
  const double intensity = clamp((0.054 * speed + 0.22 * slip) * std::sqrt(load), 0.09, 1.35);
  // Stronger effects come closer together: at the highest level and near by, intensity 0.54 waits
  // about 0.16 s. Setting this before the ground is probed means that a miss also waits.
  runner.effect_wait =
      lerp(0.24, 0.094, clamp(intensity, 0, 1)) * (away > 37 ? 1.4 : 1) * TRACK_PAUSE[level_];
  // Dirt goes backwards unless the vehicle clearly reverses; standing still counts as forwards.
  const Vec3 trail = facing * (dot(motion, facing) < -0.15 ? 1.0 : -1.0);
  // The cross product points to the vehicle's left, so side 0, the left track, needs the negative
  // sign.
  const Vec3 inward = cross(normal, facing) * (side == 0 ? -1.0 : 1.0);
  const std::optional<TrackMarks::Ground> kick =
      TrackMarks::ground_below(at + trail * (0.48 + pitch) + inward * (0.27 * gear.track_width), normal);
  // No ground under the belt's end means nothing to throw.
  if (!kick) return;
  const Vec3 from = kick->point + kick->normal * 0.055;
  if (const double power = intensity * ground.puff; power > 0.095)
    throw_up(dust_, {.at = from,
                     .velocity = trail * (0.6 + 0.15 * speed) + inward * 0.29 + normal * 0.2,
                     .color = ground.dust.with_alpha(clamp(2.4 * power, 0.06, 0.7)),
                     .life = lerp(1.2, 3.4, power),
                     .size = 0.75 + 1.1 * power});
  const double bits = ground.bits * intensity;
  if (level_ == 0 || away > 43 || bits <= 0.1) return;
  // From 1 to 4 clods: bits of 0.3 give 2, and about 0.8 or more gives 4.
  for (int i = std::min(4, int(1 + 3.8 * bits)); i > 0; --i) {
    const Vec3 way = trail * 0.49 + inward * chance_.real(0.18, 0.84) + normal * chance_.real(0.42, 1.48);
    throw_up(debris_, {.at = from,
                       .velocity = way * (1.45 + 2.5 * intensity),
                       .color = ground.chip,
                       .life = chance_.real(0.29, 0.67),
                       .size = chance_.real(0.38, 0.93)});
  }
}

// ---- Tyres

void TrackFeedback::follow_tires(Attached& one, double away, double seconds) {
  Vehicle& vehicle = *one.vehicle;
  if (vehicle.wrecked() || (!marks_ && away > EFFECT_RANGE[level_])) return;
  // Wheels that have left the ground forget their last point, like a lifted track. Their entries
  // stay for the next touch, and a wheel seen for the first time gets one below.
  for (auto& [id, runner] : one.wheels) {
    const auto bears = [&](const TireContact& contact) { return contact.id == id; };
    if (std::ranges::none_of(vehicle.road->contacts, bears)) runner.reset();
  }
  for (const TireContact& contact : vehicle.road->contacts)
    follow_tire(one.wheels[contact.id], contact, away, seconds);

  // One timer for the whole vehicle, so its wheels don't each sound.
  one.audio.audio_wait -= seconds;
  const double rolling = std::abs(vehicle.road->rolling);
  if (audio_.driver() == &vehicle || away >= 40 || one.audio.audio_wait > 0 || rolling <= 1.8) return;
  one.audio.audio_wait = 0.44 + 0.008 * away;
  audio_.cue({.clip = "tire_pass",
              .at = vehicle.world_position(),
              .decibels = -20,
              .pitch = clamp(0.66 + 0.058 * rolling, 0.75, 1.45),
              .reach = 7});
}

void TrackFeedback::follow_tire(Runner& runner, const TireContact& contact, double away, double seconds) {
  constexpr std::array TREAD{0.38, 0.58, 0.79};  // of the width, between its lugs
  const Ground::Profile& ground = Ground::profile(contact.kind);
  const double speed = std::abs(contact.along), slip = clamp(contact.slip, 0, 1);
  const double load = clamp(contact.load, 0.15, 1.65);
  const int tread = std::clamp(contact.tread, 0, 2);

  Path path{.at = contact.position, .normal = contact.normal, .direction = contact.forward};
  path.moved = runner.previous ? distance(path.at, *runner.previous) : 0;
  // A tyre 0.3 m wide prints every 0.41 m, or every 0.58 m when far off or at a low level.
  path.interval = std::max(0.26, 1.37 * contact.width) * (level_ <= Graphics::LOW || away > 51 ? 1.42 : 1);
  path.unbroken = path.moved < 0.43 + 2 * speed * time_to(path, runner, seconds);
  path.width = contact.width;
  path.length = 1.09 * path.interval;
  // How often the tread repeats within one print. For that tyre with tread 1, 0.411 / 0.174 gives
  // about 2.4; the floor limits the count on very narrow tyres.
  path.tiles = path.interval / std::max(0.075, contact.width * TREAD[tread]);
  path.mode = {4 + tread, slip};
  // Only tyres that slide mark a hard road.
  const double alpha = ground.alpha * clamp(0.43 + 0.3 * load + 0.26 * slip, 0, 1) *
                       (hard(contact.kind) ? lerp(0.2, 1.6, slip) : 1);
  path.color = ground.mark.with_alpha(alpha);
  path.ground = contact.kind;
  // The alpha limit drops faint prints. On a hard road with ground alpha 0.3 and load 1, a rolling
  // tyre reaches 0.044 and prints nothing, while a slip of 0.1 gives 0.077 and does.
  if (!path.unbroken || (path.moved > 0.015 && speed > 0.16 && alpha > 0.045)) press(runner, path);
  runner.previous = path.at;

  runner.effect_wait -= seconds;
  if (away > EFFECT_RANGE[level_] || runner.effect_wait > 0 || speed + 2 * slip < 1.25) return;
  const double amount = clamp((0.063 * speed + 0.44 * slip) * std::sqrt(load), 0.08, 1.25);
  runner.effect_wait = lerp(0.35, 0.12, clamp(amount, 0, 1)) * TIRE_PAUSE[level_];
  // Against the direction of travel, so forwards when the wheel rolls back.
  const Vec3 backwards = contact.forward * (contact.along < 0 ? 1.0 : -1.0);
  const Vec3 from = path.at + path.normal * 0.062 + backwards * (0.58 * contact.width);
  if (const double power = amount * ground.puff; power > 0.08)
    throw_up(dust_, {.at = from,
                     .velocity = backwards * (0.56 + 0.18 * speed) + path.normal * 0.33,
                     .color = ground.dust.with_alpha(std::min(0.61, 1.6 * power)),
                     .life = lerp(0.8, 2.4, amount),
                     .size = 0.3 + 0.6 * power});
  if (level_ == 0 || away > 36 || ground.bits * amount <= 0.2) return;
  for (int i = contact.kind == TravelGround::WET_MUD ? 2 : 1; i > 0; --i)
    throw_up(debris_, {.at = from,
                       .velocity = backwards * chance_.real(0.7, 2.2) + path.normal * chance_.real(0.6, 1.55),
                       .color = ground.chip,
                       .life = 0.43,
                       .size = 0.49 + 0.22 * amount});
}

// ---- Particles

void TrackFeedback::throw_up(Pool& pool, const Particle& particle) {
  // A full pool gives up its oldest particle for the new one. Every pool has room for at least
  // one, so the queue isn't empty here.
  if (pool.live.size() >= pool.most) pool.live.pop_front();
  pool.live.push_back(particle);
  pool.live.back().seed = chance_.real(0, TAU);
}

void TrackFeedback::move(Pool& pool, double seconds) {
  static const Vec3 TUMBLES = normalized(Vec3(0, 1, 1));
  for (Particle& particle : pool.live) {
    particle.age += seconds;
    particle.velocity.y += pool.rise * seconds;
    particle.at += particle.velocity * seconds;
  }
  // Comes before drawing, so that the share of life used stays below 1.
  std::erase_if(pool.live, [](const Particle& particle) { return particle.age >= particle.life; });
  int i = 0;
  for (const Particle& particle : pool.live) {
    const double share = particle.age / particle.life;
    if (&pool == &dust_) {
      const double size = particle.size * lerp(0.54, 2.36, share);
      // Fades in over the first 11 % of its life and out from 21 % to the end.
      const double shown = smoothstep(0, 0.11, share) * (1 - smoothstep(0.21, 1, share));
      // Raised with its size, so that a growing puff doesn't sink further into the ground.
      pool.drawn->set_pose(i, at(particle.at + UP * (0.3 * size)) * scaled(Vec3(size)));
      pool.drawn->set_color(i, particle.color.with_alpha(particle.color.a * shown));
      pool.drawn->set_custom(i, {particle.seed, 0.5 * share, particle.seed / TAU, 0});
    } else {
      // The random seed is the starting angle, so clods thrown together don't turn in step.
      const Basis turn = rotation(TUMBLES, particle.seed + 10 * particle.age);
      pool.drawn->set_pose(i, Transform{turn, particle.at} * scaled(Vec3(particle.size)));
      pool.drawn->set_color(i, particle.color);
    }
    ++i;
  }
  // Live particles fill the first places without gaps; those left over from earlier steps are
  // hidden by this count.
  pool.drawn->set_drawn(i);
}

}  // namespace tess
