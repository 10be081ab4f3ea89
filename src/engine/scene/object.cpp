/*
 * Splits the death of an object in two: it ends at once, telling its followers, but its memory
 * stays until the dead are buried. Handlers still running inside it therefore keep valid ground
 * under them.
 */
#include "engine/scene/object.hpp"

#include <algorithm>

namespace tess {

namespace {

ObjectId last_id = 0;
std::vector<Object*> dead;  // ended, but a running delivery may still be inside them
bool burying = false;

}  // namespace

Object::Object() : id_(++last_id) {}

Object::~Object() {
  end();  // one that was never deleted: a member or a variable
}

void* Object::operator new(std::size_t size) {
  return ::operator new(size);
}

void Object::operator delete(void* memory) {
  ::operator delete(memory);
}

void Object::operator delete(Object* object, std::destroying_delete_t) {
  if (object->is_ending()) return;  // deleted again by a handler of its own end
  Delivery delivery;
  // No destructor has run yet in this form of delete, so uproot() and end() still reach the
  // overrides of the full class.
  object->deleted_ = true;
  object->uproot();
  object->end();
  dead.push_back(object);
  Delivery::has_dead_ = true;
}

void Object::destroy(Object* object) {
  // Finds the start of the whole allocation, which has to happen while the object still has its
  // type.
  void* memory = dynamic_cast<void*>(object);
  object->~Object();
  ::operator delete(memory);
}

void Object::end() {
  if (ending_) return;
  ending_ = true;
  ending();
  gone_ = true;
  if (!life_) return;
  life_->object = nullptr;
  while (!life_->followers.empty()) {
    detail::Follower* follower = life_->followers.back();
    // Taken off before it is told, so the loop advances even if the follower changes the list.
    life_->followers.pop_back();
    follower->owner_gone();
  }
}

const std::shared_ptr<detail::Life>& Object::life() const {
  // Asked for after the end, it starts out with a null object.
  if (!life_) life_.reset(new detail::Life{gone_ ? nullptr : const_cast<Object*>(this), id_, {}});
  return life_;
}

void Object::remove_follower(detail::Follower& follower) {
  if (life_) std::erase(life_->followers, &follower);
}

void Delivery::bury() {
  if (burying) return;
  burying = true;
  // Destructors may delete more objects, which land in a new batch.
  while (!dead.empty()) {
    std::vector<Object*> batch = std::exchange(dead, {});
    for (Object* object : batch) Object::destroy(object);
  }
  has_dead_ = false;
  burying = false;
}

}  // namespace tess
