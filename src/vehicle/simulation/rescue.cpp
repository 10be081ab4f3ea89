#include "vehicle/simulation/rescue.hpp"

#include "engine/physics/world.hpp"
#include "ground/crushable.hpp"
#include "vehicle/running/contact.hpp"
#include "vehicle/running/road_layout.hpp"

namespace tess {

namespace {

constexpr double RUBS = 0.1;     // friction of its steel, with walls 0.07: it slides along them …
constexpr double SCRAPES = 0.7;  // … but not far on its side
constexpr double TRIES = 0.3;    // of the controls and the driver's ability

// ---- Between trees and things

constexpr double WEDGED = 3;     // s after which they give way to the lightest, sooner to heavy ones …
constexpr double GETS_ON = 1.5;  // … unless he has got so far, in m …
constexpr double TURNS = 1;      // … or has turned so far, in rad
constexpr double CLEAR = 8;      // m that he then passes through them, and rubs on nothing

// ---- At a slant against a wall

constexpr double MEETS = 1.5;    // m ahead of his nose: he is at the wall …
constexpr double SEES = 6;       // … and looks so far along it
constexpr double SLANTS = 1;     // m by which one side of it has more room; else he stands before the wall
constexpr double GLIDES = 0.25;  // of the weight, by which his nose is turned to that side …
constexpr double MOVES = 4;      // m/s … until he slides along so fast

// ---- Between houses

constexpr double TOWED = 15;  // s of standing after which he is put back to where he last drove freely,
constexpr double FREELY = 3;  // m/s,
constexpr double APART = 10;  // m from the place before

// ---- On his belly

constexpr double HANGS = 0.8;     // of the weight; he hangs with less on his wheels
constexpr double SLIPS = 2;       // s after which he slips off
constexpr double SLIPS_BY = 0.5;  // of the weight, by which he is pushed the way he wants

// ---- On his side or his roof

constexpr double UPSET = 0.5, STANDS = 0.95;  // cosines of his lean: he lies; he has been put up again
constexpr double LIES = 3;                    // s before that
constexpr double TURNED = 1.2, LIFTED = 0.7;  // rad/s and m/s

std::uint32_t crushed_by(const Report& report) {
  return Crushable::yields_to(report.mass) ? Layers::LOW | Layers::CRUSHABLE : 0;
}

bool stands(const RigidBody& body) {
  return length_squared(body.linear_velocity()) < 1;
}

// Pushes his nose to the right and his tail to the left, each with so many N.
void turn_aside(RigidBody& body, double length, double push) {
  const Basis& basis = body.world().basis;
  const Vec3 nose = -basis[2] * (length / 2), middle = body.world().direction(body.center());
  body.apply_force(basis[0] * push, middle + nose);
  body.apply_force(-basis[0] * push, middle - nose);
}

struct Ahead {
  double left, right;  // m of room ahead of either end of his nose
  bool wall() const { return std::min(left, right) < MEETS; }
};
Ahead look_ahead(const RigidBody& body, const Vec2& size) {
  constexpr double HEIGHT = 0.3;  // above the middle of his weight: the ground is no wall
  const Vec2 half = size / 2.0;
  const auto room = [&](double side) {
    const Vec3 from = body.center() * UP + Vec3(side * half.x, HEIGHT, 0);
    RayHit hit;
    World::current().cast({.from = body.world() * from,
                           .to = body.world() * (from + FORWARD * (half.y + SEES)),
                           .mask = Layers::SUPPORT | Layers::BORDER},
                          hit);
    return hit.share * (half.y + SEES) - half.y;
  };
  return {room(-1), room(1)};
}

// Who pushes against a wall is turned to where he steers: pressed against it his tracks can't do that.
// Who holds his course is turned along it.
void glide(RigidBody& body, const Vec2& size, const DriveOrder& order) {
  const double speed = length(body.linear_velocity());
  if (order.controls.y < TRIES || speed > MOVES) return;
  const Ahead ahead = look_ahead(body, size);
  if (!ahead.wall()) return;
  const double wish = order.controls.x, slant = ahead.right - ahead.left;
  const double side = std::abs(wish) > 0.1 ? wish : std::abs(slant) > SLANTS ? sign(slant) : 0;
  turn_aside(body, size.y, side * (1 - speed / MOVES) * GLIDES * body.mass() * Contact::GRAVITY);
}

}  // namespace

Rescue::Rescue(RigidBody& body, const Dict& design, const Report& report)
    : body_(body), report_(report), size_(glm::max(RoadLayout::dimensions(design), report.external_size)) {
  body.set_passes(crushed_by(report));
}

void Rescue::crush(double seconds) const {
  if (Crushable::yields_to(report_.mass)) Crushable::give_way(body_, size_, seconds);
}

void Rescue::step(const DriveOrder& order, double carried, double seconds) {
  const bool tries = !order.locked && !order.braking && length(order.controls) * order.ability > TRIES;
  // Who only pushes ahead may just as well stand before a wall: he isn't put back.
  const bool pushes = order.controls.y > TRIES && std::abs(order.controls.x) < TRIES;
  break_out(tries && !(breaks_out_ && pushes), seconds);

  const double lean = body_.world().basis[1].y;
  body_.set_friction(lean < UPSET ? SCRAPES : breaks_out_ ? 0 : RUBS);
  if (tries && body_.touching() && lean > UPSET) glide(body_, size_, order);
  const bool hangs = tries && stands(body_) && body_.touching() && lean > UPSET &&
                     carried < HANGS * body_.mass() * Contact::GRAVITY;
  hung_ = hangs ? hung_ + seconds : std::max(0.0, hung_ - 2 * seconds);
  if (hung_ > SLIPS) slip_off(order);

  const bool rises = upset_ > LIES && lean < STANDS;
  upset_ = rises || (tries && stands(body_) && lean < UPSET) ? upset_ + seconds : 0;
  if (upset_ > LIES) stand_up();
}

void Rescue::break_out(bool tries, double seconds) {
  const Vec3 now = body_.world_position();
  const double yaw = radians(body_.angles().yaw), moved = distance(now, held_at_);
  const bool gets_on =
      breaks_out_ ? moved > CLEAR : moved > GETS_ON || std::abs(wrap_radians(yaw - held_yaw_)) > TURNS;
  if (gets_on) {
    held_ = 0;
    held_at_ = now;
    held_yaw_ = yaw;
    if (std::exchange(breaks_out_, false)) body_.set_passes(crushed_by(report_));
  } else if (tries && stands(body_)) {
    held_ += seconds;
  }
  if (length(body_.linear_velocity()) > FREELY && body_.world().basis[1].y > STANDS && !breaks_out_ &&
      distance(now, came_by_[0].origin) > APART)
    came_by_ = {body_.world(), came_by_[0]};
  if (held_ > TOWED) return tow_back();
  const double holds = WEDGED * std::min(1.0, Crushable::HEAVY / report_.mass);
  if (held_ > holds && !std::exchange(breaks_out_, true))
    body_.set_passes(Layers::LOW | Layers::FRAIL | crushed_by(report_));
}

void Rescue::tow_back() {
  held_ = 0;
  const bool near = distance(body_.world_position(), came_by_[0].origin) < APART / 2;
  const Transform& place = came_by_[near];
  if (place.origin == Vec3(0.0)) return;  // he never got anywhere
  body_.set_world({place.basis, place.origin + UP * 0.2});
  body_.set_linear_velocity(Vec3(0.0));
  body_.set_angular_velocity(Vec3(0.0));
  body_.reset_smoothing();
}

void Rescue::slip_off(const DriveOrder& order) {
  const double push = std::min(1.0, hung_ - SLIPS) * SLIPS_BY * body_.mass() * Contact::GRAVITY;
  body_.apply_force(-body_.world().basis[2] * (push * order.controls.y));
  turn_aside(body_, size_.y, push / 2 * order.controls.x);
}

// As a crane would put him up.
void Rescue::stand_up() {
  const Basis& basis = body_.world().basis;
  const Vec3 axis = cross(basis[1], UP);
  body_.set_angular_velocity((length(axis) < 0.1 ? basis[2] : normalized(axis)) * TURNED);
  body_.set_linear_velocity(UP * LIFTED);
}

}  // namespace tess
