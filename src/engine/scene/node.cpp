/*
 * Keeps nodes in families that own their children, and carries them into the scene tree, through
 * their stay there and out again. Coming in runs from the parents down and is followed by a second
 * walk that readies the children first. Leaving tells the whole branch while it is still intact,
 * and only then cuts its links to the tree. Callbacks may free, move or add nodes on the way, so
 * these walks look at parent_, tree_ and visit_ again before going on. Depth, visibility and
 * running state derive from the parent's values, so a parent has to be worked out before its
 * children.
 */
#include "engine/scene/node.hpp"

#include <algorithm>
#include <ranges>
#include <typeinfo>
#include <unordered_map>

#include "engine/scene/marks.hpp"
#include "engine/scene/node3d.hpp"
#include "engine/scene/tree.hpp"

namespace tess {

namespace {

// Lowered when a node ends, not when its memory goes, so one that still waits for burial no longer
// counts.
std::size_t living_nodes = 0;

// Callbacks that a class has turned out not to override: its nodes need not be listed.
std::unordered_map<const std::type_info*, std::uint8_t> plain_callbacks;

}  // namespace

Node::Node(std::string_view name) : name_(name) {
  ++living_nodes;
}

Node::~Node() {
  // ~Object() calls end() as well, but by then the virtual ending() would not reach the version of
  // this class and the children would not be told.
  end();
  for (Node* child : children_) {
    child->end();  // added after the end of this one
    destroy(child);
  }
}

std::size_t Node::living() {
  return living_nodes;
}

// ---- Name

// A table of the children's names, for families in which a search would take long.
struct Node::Names {
  std::unordered_map<std::string_view, Node*> nodes;  // the keys are the nodes' own names
  // The number to try next for a wanted name, so that a long row of equal names does not test from
  // 2 upwards each time.
  std::unordered_map<std::string, int> next_number;
};

void Node::set_name(std::string_view name) {
  if (name == name_) return;
  if (!parent_) {
    name_ = name;
    return;
  }
  // The key is a view of name_, so the entry has to go before that text changes.
  if (parent_->names_) parent_->names_->nodes.erase(name_);
  name_.clear();
  parent_->take_name(name, *this);
}

// The child is in the family already, but its name does not count yet.
void Node::take_name(std::string_view wanted, Node& child) {
  constexpr std::size_t MANY = 12;
  // The thirteenth child brings the table about. The child being named stays out of it until its
  // final name is stored below.
  if (!names_ && children_.size() > MANY) {
    names_ = std::make_unique<Names>();
    for (Node* node : children_)
      if (node != &child && !node->name_.empty()) names_->nodes.emplace(node->name_, node);
  }
  if (wanted.empty()) return;
  std::string name(wanted);
  if (this->child(name)) {
    // With "Box" and "Box2" present, a further "Box" tries "Box2", then becomes "Box3". The number
    // replaces whatever follows the wanted text, so digits do not pile up. Without a table the
    // count starts at 2 for each call.
    int first = 2;
    int& number = names_ ? names_->next_number.try_emplace(name, first).first->second : first;
    while (this->child(name)) name.replace(wanted.size(), std::string::npos, std::to_string(number++));
  }
  child.name_ = std::move(name);
  if (names_) names_->nodes.emplace(child.name_, &child);
}

// ---- Family

std::size_t Node::index() const {
  if (!parent_) return 0;
  std::vector<Node*>& siblings = parent_->children_;
  // A binary search, which works because ranks strictly grow along the siblings. Gaps left by
  // departed nodes do no harm.
  auto place = std::lower_bound(siblings.begin(), siblings.end(), rank_,
                                [](const Node* node, std::uint32_t rank) { return node->rank_ < rank; });
  return place - siblings.begin();
}

bool Node::is_below(const Node& other) const {
  for (Node* node = parent_; node; node = node->parent_)
    if (node == &other) return true;
  return false;
}

bool Node::stands_before(const Node& other) const {
  // Lifts the deeper node until both are level, then both together until they are siblings, whose
  // ranks decide. The depths are set on entering, so the answer counts for nodes in the tree. A
  // node does not stand before itself.
  const Node *a = this, *b = &other;
  while (a->depth_ > b->depth_) a = a->parent_;
  while (b->depth_ > a->depth_) b = b->parent_;
  if (a == b) return depth_ < other.depth_;  // one is above the other
  while (a->parent_ != b->parent_) a = a->parent_, b = b->parent_;
  return a->rank_ < b->rank_;
}

void Node::adopt(std::size_t index, Node& child) {
  link(index, child);
  if (!tree_ || closing_) return;
  // The whole branch enters before any of it is set up, so ready() finds the nodes below already
  // in the tree. A callback may have taken the child out meanwhile, hence the second look at its
  // tree_.
  child.enter(*tree_);
  if (child.tree_) child.set_up();
}

void Node::link(std::size_t index, Node& child) {
  index = std::min(index, children_.size());
  child.parent_ = this;
  children_.insert(children_.begin() + index, &child);
  // Appending touches no other rank. Inserting renumbers from the new place on: ranks 0, 3, 4 with
  // a node put at index 1 become 0, 1, 2, 3. The others keep their order among themselves.
  if (index + 1 == children_.size())
    child.rank_ = index == 0 ? 0 : children_[index - 1]->rank_ + 1;
  else
    for (std::size_t i = index; i < children_.size(); ++i)
      children_[i]->rank_ = i ? children_[i - 1]->rank_ + 1 : 0;
  // The name is taken off first, or the child would find itself as the bearer and get a number.
  take_name(std::exchange(child.name_, {}), child);
  child.kind_parent_changed();
  kind_children_changed();
}

void Node::unlink() {
  // Cleared before the hooks run, so that kind_parent_changed() sees a node without a parent.
  Node* parent = std::exchange(parent_, nullptr);
  std::erase(parent->children_, this);
  if (parent->names_) parent->names_->nodes.erase(name_);
  kind_parent_changed();
  parent->kind_children_changed();
}

void Node::move_to_index(std::size_t index) {
  if (!parent_) return;
  Node* parent = parent_;
  std::vector<Node*>& siblings = parent->children_;
  // The index counts the siblings without this node: moving A to 2 in A B C D gives B C A D. Its
  // old place is looked up by rank, so the ranks may be renewed only afterwards.
  siblings.erase(siblings.begin() + this->index());
  siblings.insert(siblings.begin() + std::min(index, siblings.size()), this);
  for (std::size_t i = 0; i < siblings.size(); ++i) siblings[i]->rank_ = i;
  if (tree_) tree_->order_changed();
  parent->kind_children_changed();
}

bool Node::move_to(Node& parent) {
  if (&parent == this || parent.is_below(*this)) return false;
  if (&parent == parent_) return true;
  std::unique_ptr<Node> self = detach();
  if (!self || parent.is_below(*this)) return false;  // a listener took it, or moved the parent into it
  parent.add(std::move(self));
  return true;
}

std::unique_ptr<Node> Node::detach() {
  Node* parent = parent_;
  if (!parent) return nullptr;  // somebody else owns it
  // Keeps a parent that is just entering from taking this child in again while the leaving
  // callbacks run.
  departing_ = true;
  leave_tree();
  departing_ = is_ending();
  if (is_ending() || parent_ != parent || tree_) return nullptr;  // a listener was quicker
  unlink();
  // Without a parent the mode is worked out afresh, so a node that inherited a stop from above
  // does not keep it.
  update_running();
  return std::unique_ptr<Node>(this);
}

std::unique_ptr<Node> Node::kind_copy() const {
  return std::make_unique<Node>();
}

std::unique_ptr<Node> Node::copy() const {
  std::unique_ptr<Node> copy = kind_copy();
  copy->name_ = name_;
  copy->visible_ = visible_;
  copy->mode_ = mode_;
  copy->on_ = on_;
  copy->frame_priority_ = frame_priority_;
  copy->step_priority_ = step_priority_;
  if (marks_) copy->marks() = *marks_;
  // The cast relies on kind_copy(): a kind derived from Node3D has to return a Node3D there as
  // well.
  if (is_3d_) static_cast<Node3D&>(*copy).take_pose(static_cast<const Node3D&>(*this));
  return copy;
}

std::unique_ptr<Node> Node::copy_all() const {
  std::unique_ptr<Node> copy = this->copy();
  for (Node* child : children_) copy->add(child->copy_all());
  return copy;
}

// ---- Ways to go

void Node::uproot() {
  // Stays set, unlike in detach(), because the node ends right after this.
  departing_ = true;
  leave_tree();
  if (parent_) unlink();
}

void Node::ending() {
  --living_nodes;
  // Last child first. The size is checked at each turn because a handler of one child's end may
  // shorten the list.
  for (std::size_t i = children_.size(); i-- > 0;)
    if (i < children_.size()) children_[i]->end();
}

void Node::free_children() {
  Delivery delivery;
  // Each free() takes the child out of children_, so the walk needs a copy. Children that a
  // handler has moved elsewhere meanwhile are spared.
  std::vector<Node*> children = children_;
  for (auto child = children.rbegin(); child != children.rend(); ++child)
    if (is_child(*child)) (*child)->free();
}

bool Node::being_freed() const {
  for (const Node* node = this; node; node = node->parent_)
    if (node->is_ending()) return true;
  return false;
}

// ---- Searching

Node* Node::child(std::string_view name) const {
  if (names_) {
    auto found = names_->nodes.find(name);
    return found == names_->nodes.end() ? nullptr : found->second;
  }
  for (Node* node : children_)
    if (node->name_ == name) return node;
  return nullptr;
}

// ---- Coming into the tree and leaving it. Any callback may change the family, so the
// walks go over copies and look again before each step; a running delivery keeps the
// nodes in the copies standing.

void Node::enter(SceneTree& tree) {
  // Remembers this stay. If a callback takes the node out and puts it back, tree_ looks unchanged
  // but the count differs, and the older walk gives up.
  const std::uint32_t visit = ++visit_;
  tree_ = &tree;
  depth_ = parent_ ? parent_->depth_ + 1 : 0;
  is_service_ = this == tree.services_ || (parent_ && parent_->is_service_);
  update_running();
  shown_ = visible_ && (!parent_ || parent_->shown_);
  // Leaves out callbacks that an earlier node of exactly this class has shown to be plain, so this
  // one is not listed for them.
  if (auto plain = plain_callbacks.find(&typeid(*this)); plain != plain_callbacks.end())
    used_ &= ~plain->second;
  for (Callback callback : {FRAME, STEP, RAW_INPUT, LATE_INPUT}) join_list(callback);
  for (std::string& group : groups_) tree.groups_[group].push_back(this);
  if (is_3d_ && static_cast<Node3D*>(this)->smoothed()) {
    static_cast<Node3D*>(this)->reset_smoothing();
    tree.set_smoothed(static_cast<Node3D&>(*this), true);
  }

  kind_entered();
  if (shown_) kind_shown();
  entered();
  if (stays(visit)) entered_tree.emit();
  if (children_.empty()) return;
  for (Node* child : std::vector(children_)) {
    if (!stays(visit) || closing_) return;
    // A child that a callback added has entered through adopt() already, and its tree_ tells so.
    if (is_child(child) && !child->tree_ && !child->departing_) child->enter(tree);
  }
}

void Node::set_up() {
  if (!children_.empty()) {
    for (Node* child : std::vector(children_))
      if (is_child(child) && child->tree_) child->set_up();
  }
  // set_up_ is never cleared, so coming back into the tree does not call ready() again. A node
  // taken out by a child's ready() stays unmarked and gets its turn at the next entering.
  if (set_up_ || !tree_) return;
  set_up_ = true;
  ready();
}

void Node::leave_tree() {
  if (!tree_) return;
  const std::uint32_t visit = visit_;
  std::vector<Handle<Node>> watched;
  tell_leaving();
  if (stays(visit)) drop_out(watched);
  // The list holds parents before children and later siblings first, so it is read backwards: for
  // P with children A and B it holds P, B, A and tells A, B, P. A listener may free nodes still to
  // come, whose handles are then null.
  for (Handle<Node>& node : std::views::reverse(watched))
    if (node) node->left_tree.emit();
}

void Node::tell_leaving() {
  if (told_leaving_) return;
  const std::uint32_t visit = visit_;
  closing_ = true;  // what is added from now on does not enter
  if (!children_.empty()) {
    std::vector<Node*> children = children_;
    for (auto child = children.rbegin(); child != children.rend(); ++child)
      if (is_child(*child) && (*child)->tree_) (*child)->tell_leaving();
  }
  if (told_leaving_ || !stays(visit)) return;  // a listener below has taken it out already
  told_leaving_ = true;
  kind_leaving();
  leaving();
  leaving_tree.emit();
}

// All have been told, so nobody interferes here. The last to come goes first: the tree finds it at once.
void Node::drop_out(std::vector<Handle<Node>>& watched) {
  if (left_tree.connected()) watched.push_back(this);
  for (Node* child : std::views::reverse(children_))
    if (child->tree_) child->drop_out(watched);
  tree_->forget(*this);
  tree_ = nullptr;
  // Cleared so that the node can enter again; visibility_changed is not emitted for this.
  shown_ = closing_ = told_leaving_ = false;
}

// ---- In the tree

void Node::set_visible(bool visible) {
  if (visible_ == visible) return;
  visible_ = visible;
  if (!tree_) return;
  update_shown();
}

void Node::update_shown() {
  const bool shown = visible_ && (!parent_ || parent_->shown_);
  // Stops at a child that is hidden by itself: its answer stays false whatever happens above, and
  // so does that of everything below it.
  if (shown == shown_) return;
  shown_ = shown;
  kind_shown();
  this->shown();
  visibility_changed.emit();
  if (children_.empty()) return;
  for (Node* child : std::vector(children_))
    if (is_child(child) && child->tree_) child->update_shown();
}

void Node::set_mode(Mode mode) {
  if (mode_ == mode) return;
  mode_ = mode;
  update_running();
}

void Node::update_running() {
  const Running above = parent_ ? parent_->running_ : PAUSABLE;
  // A node's own ALWAYS or DISABLED wins over what is above: below a disabled parent an inheriting
  // child is stopped, while one set to ALWAYS runs on.
  const Running running = mode_ == Mode::ALWAYS ? ALWAYS : mode_ == Mode::DISABLED ? STOPPED : above;
  if (running == running_) return;
  running_ = running;
  if (tree_) kind_processing();
  // This goes over the list itself, not a copy, so kind_processing() must not add or remove
  // siblings of its node.
  for (Node* child : children_) child->update_running();
}

bool Node::can_process() const {
  return tree_ && (running_ == ALWAYS || (running_ == PAUSABLE && !tree_->paused()));
}

void Node::listen(Callback callback, bool on) {
  if (on == listens(callback)) return;
  // Flips one bit: switching STEP off turns 0b1111 into 0b1101. listed_ is left alone, so
  // switching it on again does not list the node twice.
  on_ ^= 1 << callback;
  if (tree_) join_list(callback);
}

void Node::set_priority(Callback callback, int priority) {
  int& own = callback == STEP ? step_priority_ : frame_priority_;
  if (own == priority) return;
  own = priority;
  if (tree_) tree_->order_changed();
}

void Node::join_list(Callback callback) {
  const std::uint8_t bit = 1 << callback;
  if (!(on_ & used_ & bit) || (listed_ & bit)) return;
  listed_ |= bit;
  tree_->listen(*this, callback);
}

// Whoever ends up here has not overridden the callback; no node of its class is asked again.
void Node::frame(double) {
  never_call(FRAME);
}
void Node::step(double) {
  never_call(STEP);
}
void Node::raw_input(InputEvent&) {
  never_call(RAW_INPUT);
}
void Node::late_input(InputEvent&) {
  never_call(LATE_INPUT);
}

void Node::never_call(Callback callback) {
  used_ &= ~(1 << callback);
  // Keyed by the class of the actual object, so a derived class that does override the callback is
  // not affected.
  plain_callbacks[&typeid(*this)] |= 1 << callback;
}

void Node::join(std::string_view group) {
  if (in_group(group)) return;
  groups_.emplace_back(group);
  if (tree_) tree_->groups_[groups_.back()].push_back(this);
}

void Node::leave(std::string_view group) {
  // The group is sure to be found: a node in the tree was put into the list of each of its groups
  // by enter() or join().
  if (std::erase(groups_, group) && tree_) std::erase(tree_->groups_.find(group)->second, this);
}

bool Node::in_group(std::string_view group) const {
  return std::find(groups_.begin(), groups_.end(), group) != groups_.end();
}

const Marks& Node::marks() const {
  // One empty set shared by all nodes without marks, so that reading does not allocate.
  static const Marks NONE;
  return marks_ ? *marks_ : NONE;
}

Marks& Node::marks() {
  if (!marks_) marks_ = std::make_unique<Marks>();
  return *marks_;
}

}  // namespace tess
