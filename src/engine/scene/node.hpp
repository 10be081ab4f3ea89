#pragma once

// A node: what lives in a scene. It owns its children; everybody else holds it by a
// Handle.
//
//   class Turntable : public Node3D {
//    public:
//     Signal<double> stopped;
//    protected:
//     void ready() override;                   // once, the children are ready already
//     void frame(double seconds) override;     // every drawn frame
//   };
//
//   auto& table = hall.add<Turntable>("Turntable");
//   auto spare = std::make_unique<Turntable>();   // built apart, freed if never added
//   hall.add(std::move(spare));
//
// Callbacks that a class does not override cost nothing.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/object.hpp"
#include "engine/scene/signal.hpp"

namespace tess {

class Marks;
class SceneTree;
struct InputEvent;

// What happens to the whole application; reaches every node, paused ones too.
enum class Notice {
  FOCUS_LOST,
  FOCUS_GAINED,
  APP_PAUSED,  // a phone put the game into the background
  APP_RESUMED,
  BACK,   // the back gesture asks; it never quits by itself
  CLOSE,  // the window is asked to close
  RESIZED,
  LOW_MEMORY,
};

// Whether a node works while the tree is paused.
enum class Mode { INHERIT, ALWAYS, DISABLED };

class Node : public Object {
 public:
  // The callbacks that come again and again.
  enum Callback { FRAME, STEP, RAW_INPUT, LATE_INPUT };

  explicit Node(std::string_view name = {});
  ~Node() override;

  Signal<> entered_tree, leaving_tree;  // told like entered() and leaving()
  Signal<> left_tree;                   // out of it, children too
  Signal<> visibility_changed;          // the answer of visible_in_tree() changed while in the tree

  // ---- Name: any text. One that a sibling bears already gets a number appended.

  const std::string& name() const { return name_; }
  void set_name(std::string_view name);

  // ---- Family

  Node* parent() const { return parent_; }
  const std::vector<Node*>& children() const { return children_; }  // copy it before changing the family
  std::size_t index() const;                                        // among the siblings
  bool is_below(const Node& other) const;
  bool stands_before(const Node& other) const;  // in a walk through the tree, parents first

  template <class T, class... Args>
  T& add(std::string_view name = {}, Args&&... args) {
    auto node = std::make_unique<T>(std::forward<Args>(args)...);
    if (!name.empty()) node->set_name(name);
    return insert(children_.size(), std::move(node));
  }
  template <class T>
  T& add(std::unique_ptr<T> node) {
    return insert(children_.size(), std::move(node));
  }
  template <class T>
  T& add_before(const Node& sibling, std::unique_ptr<T> node) {
    return insert(sibling.index(), std::move(node));
  }
  template <class T>
  T& insert(std::size_t index, std::unique_ptr<T> node) {
    T& child = *node;
    adopt(index, *node.release());
    return child;
  }

  void move_to_index(std::size_t index);  // within the parent
  bool move_to(Node& parent);             // keeps its own pose; false under itself
  // Out of its parent, to be added again or dropped.
  [[nodiscard]] std::unique_ptr<Node> detach();

  // A copy of this node, or of all it holds: the same settings and marks, but no links,
  // groups or sequences. Meshes, clips and shapes are shared.
  std::unique_ptr<Node> copy() const;
  std::unique_ptr<Node> copy_all() const;

  // ---- The end: at once, with everything below. See object.hpp for what a running handler may still do.

  void free() { delete this; }
  void free_children();
  bool being_freed() const;  // itself or something above it, or gone

  // ---- Searching

  Node* child(std::string_view name) const;  // by exact name, null when absent
  template <class T>
  T* child(std::string_view name) const {
    return dynamic_cast<T*>(child(name));
  }
  template <class T>
  T* first() const {  // the first child of the kind
    for (auto* node : children_)
      if (auto* found = dynamic_cast<T*>(node)) return found;
    return nullptr;
  }
  template <class T>
  T* above() const {  // the nearest ancestor of the kind
    for (auto* node = parent_; node; node = node->parent_)
      if (auto* found = dynamic_cast<T*>(node)) return found;
    return nullptr;
  }
  // All descendants of the kind whose name begins so, depth first.
  template <class T = Node>
  std::vector<T*> below(std::string_view beginning = {}) const {
    std::vector<T*> found;
    walk([&](Node& node) {
      if (!node.name_.starts_with(beginning)) return;
      if (auto* match = dynamic_cast<T*>(&node)) found.push_back(match);
    });
    return found;
  }
  template <class T = Node>
  T* find(std::string_view name) const {  // the first descendant of that name
    for (auto* node : below<T>(name))
      if (node->name() == name) return node;
    return nullptr;
  }
  // Visits every descendant, depth first, parents before their children.
  template <class F>
  void walk(F&& visit) const {
    for (auto* node : children_) {
      visit(*node);
      node->walk(visit);
    }
  }

  static std::size_t living();  // all nodes of the run, in the tree or not

  // ---- In the tree

  bool in_tree() const { return tree_ != nullptr; }
  SceneTree* tree() const { return tree_; }  // null while detached

  bool visible() const { return visible_; }
  void set_visible(bool visible);
  bool visible_in_tree() const { return shown_; }  // and so is everything above it

  void set_mode(Mode mode);
  Mode mode() const { return mode_; }
  bool can_process() const;  // in the tree and not paused

  void listen(Callback callback, bool on);  // all that are overridden start switched on
  bool listens(Callback callback) const { return on_ >> callback & 1; }
  void set_priority(Callback callback, int priority);  // FRAME or STEP; lower first, ties in tree order
  int priority(Callback callback) const {
    return callback == FRAME ? frame_priority_ : callback == STEP ? step_priority_ : 0;
  }

  void join(std::string_view group);
  void leave(std::string_view group);
  bool in_group(std::string_view group) const;

  const Marks& marks() const;
  Marks& marks();

 protected:
  // For the engine's own kinds of node, told before the game's callbacks below, so
  // that a game's class can override those without calling its base.
  virtual void kind_entered() {}           // can_process() and visible_in_tree() are right already
  virtual void kind_leaving() {}           // still whole, the children have been told
  virtual void kind_shown() {}             // visible_in_tree() changed, by entering too
  virtual void kind_processing() {}        // can_process() may have changed
  virtual void kind_parent_changed() {}    // also while detached
  virtual void kind_children_changed() {}  // added, taken away or reordered, also while detached
  // A new one with the settings that this kind adds to its base's.
  virtual std::unique_ptr<Node> kind_copy() const;

 private:
  // What a class overrides. Private here: there is no base version to call.
  virtual void entered() {}  // each time it comes into the tree, parents first
  virtual void ready() {}    // once, after the children's
  virtual void leaving() {}  // each time it leaves, still whole, children first
  virtual void shown() {}    // the answer of visible_in_tree() changed while in the tree
  virtual void notice(Notice) {}
  virtual void frame(double seconds);
  virtual void step(double seconds);           // sixty times a second, before the bodies move
  virtual void raw_input(InputEvent& event);   // before the controls, topmost node first
  virtual void late_input(InputEvent& event);  // what nobody has handled

  friend class SceneTree;
  friend class Node3D;

  // Its mode, worked out from those above.
  enum Running : std::uint8_t { PAUSABLE, ALWAYS, STOPPED };

  void uproot() final;
  void ending() final;
  void adopt(std::size_t index, Node& child);
  void link(std::size_t index, Node& child);
  void unlink();
  void enter(SceneTree& tree);
  void set_up();
  void leave_tree();
  void tell_leaving();
  void drop_out(std::vector<Handle<Node>>& watched);
  void update_running();
  void update_shown();
  void join_list(Callback callback);
  void never_call(Callback callback);
  void take_name(std::string_view wanted, Node& child);
  bool is_child(const Node* node) const { return node->parent_ == this; }
  bool stays(std::uint32_t visit) const { return tree_ && visit_ == visit; }

  struct Names;

  std::string name_;
  std::unique_ptr<Names> names_;  // of the children, when they are many
  Node* parent_ = nullptr;
  SceneTree* tree_ = nullptr;
  std::vector<Node*> children_;
  std::vector<std::string> groups_;
  std::unique_ptr<Marks> marks_;
  std::uint32_t rank_ = 0;  // grows along the siblings, with gaps
  std::uint32_t depth_ = 0;
  std::uint32_t visit_ = 0;  // counts its stays in the tree: a callback may take it out and back
  int frame_priority_ = 0, step_priority_ = 0;
  Mode mode_ = Mode::INHERIT;
  Running running_ = PAUSABLE;
  std::uint8_t on_ = 0b1111;    // callbacks switched on
  std::uint8_t used_ = 0b1111;  // callbacks that are overridden, as far as is known
  std::uint8_t listed_ = 0;     // callbacks whose list in the tree it is in
  bool visible_ = true, shown_ = false;
  bool set_up_ = false;
  bool closing_ = false, told_leaving_ = false;  // on its way out of the tree
  bool departing_ = false;                       // about to leave its parent, too
  bool is_3d_ = false, is_service_ = false;
};

}  // namespace tess
