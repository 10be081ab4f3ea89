#pragma once

// Typed signals (the observer pattern): delivered at once, in the order of connecting, and forgotten when
// either side goes.
//
//   Signal<double> stopped;
//   table.stopped.connect(this, &Workshop::show_front);          // a method, also a private one
//   button.pressed.connect(this, &Form::choose, row);            // bound values come last
//   button.pressed.connect(this, [this] { close(); }).once();
//   ...
//   stopped.emit(angle);
//
// During a delivery anything may be connected, disconnected or deleted, the signal
// and its owner too. Who is connected meanwhile hears the next delivery first.

#include <functional>
#include <memory>
#include <tuple>
#include <vector>

#include "engine/scene/object.hpp"

namespace tess {

namespace detail {

struct Link {
  Handle<Object> target;
  bool has_target = false, on = true, once = false;
  virtual ~Link() = default;
  bool live() const { return on && (!has_target || target); }
};

template <class... Args>
struct TypedLink : Link {
  std::function<void(Args...)> call;
};

}  // namespace detail

// One link, for cutting exactly this one. May be dropped, and may outlive both sides.
class Connection {
 public:
  Connection() = default;
  explicit Connection(const std::shared_ptr<detail::Link>& link) : link_(link) {}

  bool connected() const {
    auto link = link_.lock();
    return link && link->live();
  }
  void disconnect() {
    if (auto link = link_.lock()) link->on = false;
  }
  Connection& once() {  // the first delivery is the last
    if (auto link = link_.lock()) link->once = true;
    return *this;
  }

 private:
  std::weak_ptr<detail::Link> link_;
};

template <class... Args>
class Signal {
 public:
  Signal() = default;
  Signal(const Signal&) = delete;
  Signal& operator=(const Signal&) = delete;
  ~Signal() {
    if (links_) links_->gone = true;
  }

  // A function that wants none of the signal's values may leave them all out.
  template <class T, class F, class... Bound>
  Connection connect(T* target, F function, Bound... bound) {
    static_assert(std::is_base_of_v<Object, T>, "the target must be an Object: the link ends with it");
    return add(target, detail::bind(target, std::move(function), std::move(bound)...));
  }
  // Without a target the link lives as long as the signal.
  template <class F>
  Connection connect(F function) {
    return add(nullptr, detail::bind(static_cast<Object*>(nullptr), std::move(function)));
  }
  // Arrives through the frame's queue of calls, with copies of the values.
  template <class T, class F, class... Bound>
  Connection connect_later(T* target, F function, Bound... bound) {
    auto call = detail::bind(target, std::move(function), std::move(bound)...);
    return connect(target, [target, call](Args... args) {
      call_later(target, [call, values = std::tuple<std::decay_t<Args>...>(args...)]() mutable {
        std::apply(call, values);
      });
    });
  }

  void disconnect(const Object* target) {
    if (!links_) return;
    for (auto& link : links_->list)
      if (link->has_target && link->target == target) link->on = false;
  }
  bool connected() const {
    if (!links_) return false;
    for (auto& link : links_->list)
      if (link->live()) return true;
    return false;
  }

  void emit(Args... args) {
    if (!links_) return;
    Delivery delivery;
    auto links = links_;  // outlives the signal, should a listener delete its owner
    ++links->depth;
    const std::size_t count = links->list.size();
    for (std::size_t i = 0; i < count && !links->gone; ++i) {
      auto& link = *links->list[i];
      if (!link.live()) continue;
      if (link.once) link.on = false;
      link.call(args...);
    }
    if (--links->depth == 0) links->sweep();
  }

 private:
  using Link = detail::TypedLink<Args...>;
  struct Links {
    std::vector<std::shared_ptr<Link>> list;
    std::size_t sweep_at = 8;
    int depth = 0;
    bool gone = false;

    void sweep() {
      std::erase_if(list, [](auto& link) { return !link->live(); });
      sweep_at = 2 * list.size() + 8;
    }
  };

  template <class F>
  Connection add(Object* target, F function) {
    if (!links_) links_ = std::make_shared<Links>();
    if (links_->depth == 0 && links_->list.size() >= links_->sweep_at) links_->sweep();
    auto link = std::make_shared<Link>();
    link->has_target = target != nullptr;
    link->target = target;
    link->call = std::move(function);
    links_->list.push_back(link);
    return Connection(link);
  }

  std::shared_ptr<Links> links_;  // none until somebody listens
};

}  // namespace tess
