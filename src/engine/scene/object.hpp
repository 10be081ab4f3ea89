#pragma once

// Things that others hold weakly and that may end inside their own handlers.
//
//   Handle<Vehicle> target = &vehicle;
//   if (target) target->hit();                 // null once the vehicle is gone
//   std::unordered_map<ObjectId, double> heat;  // heat[vehicle.id()]: ids never repeat in a run
//
// Deleting an object ends it at once for everybody else: handles turn null, signals
// forget it, its sequences and tweens stop. Its memory stays until the frame is over, so
// code that is still inside the object may run on to its end.

#include <cstdint>
#include <functional>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

namespace tess {

class Object;
using ObjectId = std::uint64_t;  // 0 is nobody

namespace detail {

// Something that must end together with an object, at once.
class Follower {
 public:
  virtual void owner_gone() = 0;

 protected:
  ~Follower() = default;
};

// What handles share; outlives the object.
struct Life {
  Object* object;
  ObjectId id;
  std::vector<Follower*> followers;
};

}  // namespace detail

class Object {
 public:
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;
  virtual ~Object();

  ObjectId id() const { return id_; }
  bool gone() const { return gone_; }  // deleted, and only its memory still stands

  static void* operator new(std::size_t size);
  static void operator delete(void* memory);  // only for a constructor that fails
  static void operator delete(Object* object, std::destroying_delete_t);

  // For the engine: what must hear at once that this object ends.
  void add_follower(detail::Follower& follower) { life()->followers.push_back(&follower); }
  void remove_follower(detail::Follower& follower);

 protected:
  Object();
  void end();  // what deleting does before the memory goes; once
  bool is_ending() const { return deleted_ || ending_; }
  static void destroy(Object* object);  // the memory of one that has ended

 private:
  template <class T>
  friend class Handle;
  friend class Delivery;

  virtual void uproot() {}  // out of whatever holds it, before its end
  virtual void ending() {}  // others still see it
  const std::shared_ptr<detail::Life>& life() const;

  ObjectId id_;
  mutable std::shared_ptr<detail::Life> life_;  // made for the first handle
  bool deleted_ = false, ending_ = false, gone_ = false;
};

// A weak reference: null once the object is gone. Its id stays readable.
template <class T>
class Handle {
 public:
  Handle() = default;
  Handle(std::nullptr_t) {}
  Handle(T* object) : object_(object) {
    if (object) life_ = object->life();
  }
  Handle(T& object) : Handle(&object) {}
  template <class U>
  requires std::is_convertible_v<U*, T*> Handle(const Handle<U>& other)
      : object_(other.get()), life_(other.life_) {}

  T* get() const { return life_ && life_->object ? object_ : nullptr; }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return get() != nullptr; }
  ObjectId id() const { return life_ ? life_->id : 0; }  // also of one that is gone

  bool operator==(const Handle& other) const { return id() == other.id(); }
  bool operator==(const T* object) const { return get() == object; }

 private:
  template <class U>
  friend class Handle;
  T* object_ = nullptr;
  std::shared_ptr<detail::Life> life_;
};

// While one stands, deleted objects keep their memory. The scene tree holds one all the
// time and lets go at the end of each frame; without a tree, whoever calls foreign code
// and still needs the objects afterwards puts one on the stack.
class Delivery {
 public:
  Delivery() { ++depth_; }
  ~Delivery() {
    if (--depth_ == 0 && has_dead_) bury();
  }
  Delivery(const Delivery&) = delete;
  Delivery& operator=(const Delivery&) = delete;

  // Lets the dead go now if this is the only one standing.
  void rest() {
    if (depth_ == 1 && has_dead_) bury();
  }

 private:
  friend class Object;
  static void bury();
  static inline int depth_ = 0;
  static inline bool has_dead_ = false;
};

namespace detail {

// One call without arguments left open: `function` is a method of the target or
// anything callable; bound values follow the signal's own arguments, and a
// function that wants none of the signal's arguments gets only the bound ones.
template <class T, class F, class... Bound>
auto bind(T* target, F function, Bound... bound) {
  return [=](auto&&... args) mutable {
    if constexpr (std::is_member_pointer_v<F>)
      if constexpr (std::is_invocable_v<F, T*, decltype(args)..., Bound&...>)
        std::invoke(function, target, std::forward<decltype(args)>(args)..., bound...);
      else
        std::invoke(function, target, bound...);
    else if constexpr (std::is_invocable_v<F&, decltype(args)..., Bound&...>)
      std::invoke(function, std::forward<decltype(args)>(args)..., bound...);
    else
      std::invoke(function, bound...);
  };
}

void call_later(Object* target, std::function<void()> call);

}  // namespace detail

// Puts a call into the frame's queue: it runs after this frame's updates, in call
// order, and vanishes when the target is gone by then. Calls that queued calls add
// run in the same emptying.
//   call_later(this, &Page::refresh);
//   call_later(this, [this] { select(0); });
template <class T, class F, class... Bound>
void call_later(T* target, F function, Bound... bound) {
  static_assert(std::is_base_of_v<Object, T>, "the target must be an Object: the call dies with it");
  detail::call_later(target, detail::bind(target, function, std::move(bound)...));
}

}  // namespace tess
