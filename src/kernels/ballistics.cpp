#include "kernels/ballistics.hpp"

#include <array>

namespace tess::Kernels {

namespace {

class Flight {
 public:
  Flight(const Vec3& displacement, const Vec3& carrier, double speed, double drag, double gravity)
      : displacement_(displacement), carrier_(carrier), speed_(speed), drag_(drag), gravity_(gravity) {}

  // The muzzle velocity that arrives after exactly this time.
  Vec3 velocity(double time) const {
    double reach = time, fall = time * time / 2;
    if (drag_ >= 0.00001) {
      reach = -std::expm1(-drag_ * time) / drag_;
      fall = (time - reach) / drag_;
    }
    return (displacement_ + UP * (gravity_ * fall)) / reach - carrier_;
  }

  // No round arrives earlier, however the carrier and gravity help it.
  double earliest() const {
    const double far = length(displacement_), fast = speed_ + length(carrier_);
    return 2 * far / (fast + std::sqrt(fast * fast + 2 * gravity_ * far));
  }

  // The time at which the speed needed falls to that of the gun for the first time, or,
  // for the high way, rises above it for the last; 0 when it never does.
  double arrival(double first, double last, bool high) const {
    std::array<double, SAMPLES + 1> time, over;
    const double ratio = std::pow(last / first, 1.0 / SAMPLES);
    for (int i = 0; i <= SAMPLES; ++i) {
      time[i] = i == 0 ? first : i == SAMPLES ? last : time[i - 1] * ratio;
      over[i] = excess(time[i]);
    }
    if (!high) {
      for (int i = 1; i <= SAMPLES; ++i)
        if (over[i - 1] > 0 && over[i] <= 0) return crossing(time[i - 1], time[i]);
    } else {
      for (int i = SAMPLES; i > 0; --i)
        if (over[i] > 0 && over[i - 1] <= 0) return crossing(time[i], time[i - 1]);
    }
    if (std::ranges::min(over) <= 0) return 0;
    // Near the greatest range both crossings may lie between two samples.
    const int least = int(std::ranges::min_element(over) - over.begin());
    const double before = time[std::max(0, least - 1)], after = time[std::min(SAMPLES, least + 1)];
    const double dip = lowest(before, after);
    return excess(dip) <= 0 ? crossing(high ? after : before, dip) : 0;
  }

 private:
  static constexpr int SAMPLES = 48;

  // How much faster than the gun the round would have to be.
  double excess(double time) const { return length(velocity(time)) - speed_; }

  // Between a time that asks for too much and one that does not: the false position
  // method, with the weight of an end halved each time it stays where it is.
  double crossing(double too_fast, double slow) const {
    double above = excess(too_fast), below = excess(slow), time = slow;
    int stayed = 0;
    for (int i = 0; i < 100 && std::abs(too_fast - slow) > 1e-15 * slow; ++i) {
      time = too_fast + (slow - too_fast) * (above / (above - below));
      const double now = excess(time);
      if (std::abs(now) <= 1e-12 * speed_) break;
      if (now > 0) {
        too_fast = time;
        above = now;
        if (stayed > 0) below /= 2;
        stayed = 1;
      } else {
        slow = time;
        below = now;
        if (stayed < 0) above /= 2;
        stayed = -1;
      }
    }
    return time;
  }

  // Where the excess is least: golden section.
  double lowest(double a, double b) const {
    constexpr double SHARE = 0.6180339887498949;
    for (int i = 0; i < 40; ++i) {
      const double c = b - (b - a) * SHARE, d = a + (b - a) * SHARE;
      if (excess(c) < excess(d))
        b = d;
      else
        a = c;
    }
    return (a + b) / 2;
  }

  const Vec3 displacement_, carrier_;
  const double speed_, drag_, gravity_;
};

}  // namespace

AimSolution solve_game_trajectory(const Vec3& displacement, const Vec3& carrier_velocity, double speed,
                                  double drag, double gravity, double lifetime, bool high) {
  const Flight flight(displacement, carrier_velocity, speed, drag, gravity);
  const double first = flight.earliest() * (1 - 1e-9);
  if (!(speed > 0 && first > 0 && first < lifetime)) return {};
  const double time = flight.arrival(first, lifetime, high);
  return time > 0 ? AimSolution{flight.velocity(time), time} : AimSolution{};
}

}  // namespace tess::Kernels
