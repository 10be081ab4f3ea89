#pragma once

// Values that glide (are interpolated over time), in steps one after the other or side by side.
//
//   tween(panel)
//       .wait(0.2)
//       .glide(panel, &Panel::opacity, &Panel::set_opacity, 0.0, 0.3, Ease::SINE_OUT)
//       .together()
//       .run(0.3, [this](double t) { show_ring(t); })
//       .then([&panel] { panel.free(); });
//
// A tween belongs to its owner: it dies with it, and stands still while the owner
// may not process. Keep the Tween to stop it half-way.

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

#include "engine/core/color.hpp"
#include "engine/core/math.hpp"
#include "engine/scene/object.hpp"

namespace tess {

enum class Ease { LINEAR, SINE_IN_OUT, SINE_OUT, CUBIC_OUT };
double eased(Ease ease, double t);  // 0 … 1 → 0 … 1

class Tween {
 public:
  Tween() = default;
  explicit Tween(Object& owner);

  // Calls `show` with t from 0 to 1 every frame; the last call has exactly 1.
  Tween& run(double seconds, std::function<void(double t)> show, Ease ease = Ease::LINEAR);
  Tween& wait(double seconds);
  Tween& then(std::function<void()> call);
  Tween& together();  // the next step starts with the last one, not after it

  // A property from its value when the step begins, or from a given one. The step is
  // skipped when the thing is gone.
  template <class T, class Get, class Set, class V = std::decay_t<std::invoke_result_t<Get, T&>>>
  Tween& glide(T& thing, Get get, Set set, std::type_identity_t<V> to, double seconds,
               Ease ease = Ease::LINEAR) {
    return run(
        seconds,
        [thing = Handle<T>(thing), get, set, to, from = std::optional<V>()](double t) mutable {
          if (!thing) return;
          if (!from) from = std::invoke(get, *thing);
          std::invoke(set, *thing, t == 1 ? to : lerp(*from, to, t));
        },
        ease);
  }
  template <class T, class Set, class V>
  Tween& glide_from(T& thing, Set set, V from, V to, double seconds, Ease ease = Ease::LINEAR) {
    static_assert(!std::is_integral_v<V>, "write 1.0, not 1");
    return run(
        seconds,
        [thing = Handle<T>(thing), set, from, to](double t) {
          if (thing) std::invoke(set, *thing, t == 1 ? to : lerp(from, to, t));
        },
        ease);
  }

  void stop();  // leaves everything where it is
  bool running() const;

 private:
  struct Run;
  std::shared_ptr<Run> run_;
};

inline Tween tween(Object& owner) {
  return Tween(owner);
}

}  // namespace tess
