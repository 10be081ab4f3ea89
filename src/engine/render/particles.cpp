/*
 * Moves short-lived particles on the CPU and turns the living ones into mesh instances for the
 * painter. start() lays out a fixed row of slots; frame() saves up time and spends it in steps of
 * advance(), which moves each slot's particle, retires it and fills the slot again when its moment
 * comes. show() then rebuilds the instances and bounds and clears `sent_`, so that the next
 * add_to() uploads them. A run ends, and `finished` is emitted, once nothing is emitted any more
 * and show() found nobody alive.
 */
#include "engine/render/particles.hpp"

#include <epoxy/gl.h>

#include <algorithm>
#include <numeric>

#include "engine/render/drawing/scene_painter.hpp"
#include "engine/render/drawing/uploads.hpp"

namespace tess {

namespace {

constexpr double LONGEST_STEP = 0.25;  // s; after a pause nobody waits for minutes of rain

double pick(Random& random, const Interval& span) {
  return random.real(span.low, span.high);
}

// A direction within the cone, evenly spread over it: `height` and `turn` are 0 … 1.
Vec3 in_cone(const Vec3& axis, double degrees, double height, double turn) {
  // Equal steps of the cosine cover equal areas of a sphere, so the cosine is spread evenly and
  // not the angle. At 180 degrees `up` runs from -1 to 1, the whole sphere.
  double up = lerp(std::cos(radians(std::min(degrees, 180.0))), 1, height);
  double around = turn * TAU, out = std::sqrt(std::max(1 - up * up, 0.0));
  // An axis close to vertical would be nearly parallel to UP and leave the sideways turn
  // undefined, so BACK steps in.
  return facing(-axis, std::abs(axis.y) > 0.99 * length(axis) ? BACK : UP) *
         Vec3(out * std::cos(around), out * std::sin(around), up);
}

// 0 … 1, the same for neighbouring directions.
double hindrance(const Vec3& direction, double seed) {
  const Vec3 waves(std::sin(4.1 * direction.x + seed * 11), std::sin(4.7 * direction.y + seed * 23),
                   std::sin(4.3 * direction.z + seed * 37));
  return 0.5 + 0.5 * clamp(waves.x * waves.y + waves.z * 0.7, -1, 1);
}

// Steps by which a row of numbers 0 … 1 stays evenly filled however long it gets: one
// for single numbers, and a pair for places on a surface.
constexpr double EVEN_STEP = 0.6180339887, EVEN_PAIR[] = {0.7548776662, 0.5698402910};

double part(double x) {
  return x - std::floor(x);
}

double value_at(const std::vector<double>& points, double share) {
  if (points.empty()) return 1;
  // With three points and a share of 0.75 the place is 1.5, halfway between the second and the
  // third. A share of 1 finds the last point twice.
  double place = share * double(points.size() - 1);
  std::size_t first = std::min(std::size_t(place), points.size() - 1),
              next = std::min(first + 1, points.size() - 1);
  return lerp(points[first], points[next], place - double(first));
}

Color color_at(const std::vector<RampPoint>& ramp, double share) {
  if (ramp.empty()) return {1, 1, 1};
  // The stop found lies strictly beyond `share` and the one before it does not, so the division
  // below never meets a zero, even with two stops at the same place.
  auto next = std::find_if(ramp.begin(), ramp.end(), [&](auto& stop) { return stop.at > share; });
  if (next == ramp.begin()) return ramp.front().color;
  if (next == ramp.end()) return ramp.back().color;
  const RampPoint& before = next[-1];
  return lerp(before.color, next->color, (share - before.at) / (next->at - before.at));
}

}  // namespace

Particles::Particles(MeshRef shown, MaterialRef paint) : mesh(std::move(shown)) {
  material = std::move(paint);
  shadow = Casting::OFF;
}

std::unique_ptr<Drawable> Particles::same() const {
  auto twin = std::make_unique<Particles>(mesh);
  twin->emission = emission;
  return twin;
}

// ---- Running

void Particles::start() {
  // Even an amount of 0 gives one slot, and each slot begins with a negative age, which means
  // empty.
  particles_.assign(std::max(emission.amount, 1), {});
  time_ = surplus_ = 0;
  shift_ = random_.real();
  emitting_ = running_ = fresh_ = true;
  instances_.clear();
}

void Particles::stop() {
  emitting_ = false;
}

void Particles::resume() {
  // A run that has ended has nothing to go on with and begins anew.
  if (!running_) return start();
  emitting_ = true;
}

void Particles::carry(const Vec3& way) {
  for (Particle& particle : particles_) particle.position += way;
}

void Particles::frame(double seconds) {
  if (!running_ || (!visible_in_tree() && !emission.runs_hidden)) return;
  // Done in the first frame and not in start(), so settings made in between still count.
  if (fresh_ && emission.pre_run > 0) {
    // In steps as short as those of a slow frame, or curved paths would come out wrong.
    for (double left = emission.pre_run; left > 0; left -= 0.05) advance(std::min(left, 0.05));
  }
  fresh_ = false;
  surplus_ += std::min(seconds, LONGEST_STEP);
  // Without a fixed rate the whole surplus is one step. At 20 updates a second, a frame of 0.12 s
  // gives two steps of 0.05 s and leaves 0.02 s for the next.
  double step = emission.updates > 0 ? 1 / emission.updates : surplus_;
  bool changed = false;
  // The tiny allowance keeps rounding from putting off a step that is due. The first condition
  // ends the loop when the step itself is 0, as in a frame that took no time.
  for (; surplus_ > 0 && surplus_ >= step - 1e-9; surplus_ -= step) {
    advance(step);
    changed = true;
  }
  if (!changed) return;
  show();
  if (!instances_.empty() || emitting_) return;
  running_ = false;
  finished.emit();
}

// Each particle has its moment within a life; there it is born again and again.
void Particles::advance(double seconds) {
  double before = time_, life = std::max(emission.life, 0.001);
  time_ += seconds;
  for (std::size_t i = 0; i < particles_.size(); ++i) {
    Particle& particle = particles_[i];
    // Moved before any birth, because a newborn is carried through its share of this step by
    // give_birth() itself.
    if (particle.age >= 0) {
      move(particle, emission.acceleration, seconds);
      particle.age += seconds;
      if (particle.age >= particle.life) particle.age = -1;
    }
    // Four slots, a life of 2 s and no burst give the moments 0, 0.5, 1 and 1.5 s; a burst of 0.5
    // halves them, and 1 puts all at 0.
    double moment = life * (1 - clamp(emission.burst, 0, 1)) * double(i) / double(particles_.size());
    // The latest moment of this slot that has passed: at 4.6 s, with a moment of 0.5 s and a life
    // of 2 s, round 2 makes it due at 4.5 s. It is born if the step began before that, already 0.1
    // s old. Only this latest one counts, so a step longer than a life still gives a slot one
    // birth.
    double round = emission.one_shot ? 0 : std::floor((time_ - moment) / life);
    double due = moment + std::max(round, 0.0) * life;
    // A moment of 0 is not later than a start at 0 and would be missed in the first step.
    bool first = before == 0 && due == 0;
    if (emitting_ && due <= time_ && (due > before || first)) give_birth(i, time_ - due);
  }
  // All moments lie before one full life, so by now each slot has had its turn.
  if (emission.one_shot && time_ >= life) emitting_ = false;
}

void Particles::give_birth(std::size_t number, double age) {
  Particle& particle = particles_[number];
  Random& r = random_;
  double height = r.real(), turn = r.real(), fast = r.real(), large = r.real(), place = double(number);
  if (emission.spaced) {
    // Slot numbers walk through the even rows, and `shift_` moves the directions for each run.
    // Slot 1 gets `fast` 0.818 and so `large` 0.182.
    height = part(shift_ + place * EVEN_PAIR[0]);
    turn = part(shift_ + place * EVEN_PAIR[1]);
    fast = part(0.2 + place * EVEN_STEP);
    large = 1 - fast;
  }
  particle.life = std::max(emission.life, 0.001) * (1 - emission.life_spread * r.real());
  particle.position = emission.source * Vec3(r.real(-1, 1), r.real(-1, 1), r.real(-1, 1));
  Vec3 direction = emission.direction == Vec3(0.0) ? UP : normalized(emission.direction);
  Vec3 flight = in_cone(direction, emission.spread, height, turn);
  particle.velocity = flight * lerp(emission.speed.low, emission.speed.high, fast);
  // A straight flight at the first speed; acceleration, damping and drag only act from here on.
  particle.position += particle.velocity * emission.head_start;
  particle.axis = in_cone(UP, 180, r.real(), r.real());
  particle.damping = pick(r, emission.damping);
  particle.drag = emission.spaced ? lerp(emission.drag.low, emission.drag.high, hindrance(flight, shift_))
                                  : pick(r, emission.drag);
  particle.angle = radians(pick(r, emission.angle));
  particle.spin = radians(pick(r, emission.spin));
  particle.scale = lerp(emission.scale.low, emission.scale.high, large);
  particle.chance = float(r.real());
  if (emission.world_space) {
    // The pose at birth is final for particles in world space. The node's scale stretches the
    // place they come from but not their speed, as the basis is orthonormalized.
    const Transform& pose = world();
    particle.position = pose * particle.position;
    particle.velocity = orthonormalized(pose.basis) * particle.velocity;
  }
  move(particle, emission.acceleration, age);
  // After a long step it may have outlived its life already; then the slot stays empty.
  particle.age = age < particle.life ? age : -1;
}

void Particles::move(Particle& particle, const Vec3& acceleration, double seconds) {
  particle.velocity += acceleration * seconds;
  // Takes off a fixed amount of speed and stops at 0, so it can't turn the motion round: 5 m/s
  // with a damping of 4 is 3 m/s after half a second.
  if (double speed = length(particle.velocity); particle.damping > 0 && speed > 0)
    particle.velocity *= std::max(speed - particle.damping * seconds, 0.0) / speed;
  if (particle.drag > 0) {
    // Drag is worked out exactly over the step, path and speed both, so by itself it gives the
    // same flight with short and long steps. A drag of 2 over 0.5 s keeps 0.368 of the speed and
    // covers 0.316 s worth of path.
    double kept = std::exp(-particle.drag * seconds);
    particle.position += particle.velocity * ((1 - kept) / particle.drag);
    particle.velocity *= kept;
  } else {
    particle.position += particle.velocity * seconds;
  }
  particle.angle += particle.spin * seconds;
}

// ---- Showing

void Particles::show() {
  order_.clear();
  for (std::size_t i = 0; i < particles_.size(); ++i)
    if (particles_[i].age >= 0) order_.push_back(std::uint32_t(i));
  if (emission.newest_on_top) {
    auto left = [&](std::uint32_t i) { return particles_[i].life - particles_[i].age; };
    // Those with the least life left come first, so the newest are drawn last, over the others.
    std::sort(order_.begin(), order_.end(), [&](auto a, auto b) { return left(a) < left(b); });
  }
  instances_.clear();
  bounds_ = Box();
  double most = 0;
  for (std::uint32_t i : order_) {
    instances_.push_back(instance_of(particles_[i]));
    bounds_.add(particles_[i].position);
    most = std::max(most,
                    particles_[i].scale * value_at(emission.growth, particles_[i].age / particles_[i].life));
  }
  if (mesh && !bounds_.empty()) {
    // The farthest a corner of the mesh can lie from its origin, however it is turned; times the
    // largest scale alive it covers each instance around its position.
    Vec3 reach = glm::max(glm::abs(mesh->bounds().low), glm::abs(mesh->bounds().high));
    bounds_ = bounds_.grown(length(reach) * most);
  }
  sent_ = false;
}

Instance Particles::instance_of(const Particle& particle) const {
  double share = particle.age / particle.life;
  double scale = particle.scale * value_at(emission.growth, share);
  Basis turn(1.0);
  if (emission.along_motion && particle.velocity != Vec3(0.0))
    turn = shortest_turn(UP, particle.velocity);
  else if (particle.angle != 0)
    turn = rotation(particle.axis, particle.angle);
  Instance instance;
  instance.set_pose({turn * scale, particle.position});
  Color color = emission.color * color_at(emission.ramp, share);
  const double tint[] = {color.r, color.g, color.b, color.a};
  std::copy_n(tint, 4, instance.tint);
  instance.custom[0] = float(particle.angle);  // for meshes that face the camera
  instance.custom[1] = float(share);
  instance.custom[2] = particle.chance;
  instance.custom[3] = float(length(particle.velocity));
  return instance;
}

void Particles::add_to(drawing::ScenePainter& painter, const drawing::DrawItem& item,
                       const drawing::Reach& reach) const {
  if (instances_.empty()) return;
  // Several draws between two calls of show() share one upload, hence the mutable members in a
  // const method.
  if (!sent_ || buffer_.get() == 0) {
    ++drawing::uploads;
    glBindBuffer(GL_ARRAY_BUFFER, buffer_.make());
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(instances_.size() * sizeof(Instance)), instances_.data(),
                 GL_STREAM_DRAW);
    sent_ = true;
  }
  drawing::DrawItem all = item;
  all.run = {buffer_.get(), 0, int(instances_.size())};
  painter.add(all, reach);
}

}  // namespace tess
