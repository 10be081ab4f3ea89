/*
 * Puts the camera at a vision device of the driver or the commander and covers the screen around
 * its window. look() picks a view for a role and open() hands it to the camera; view_ and role_
 * are set and cleared together. step() moves away from a device that fails, while frame() refits
 * the window and leaves once the camera has turned to something else. report() searches one of the
 * commander's views for practice targets and passes a find on by radio.
 */
#include "combat/sight/lookout.hpp"

#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "engine/ui/surface.hpp"
#include "maps/proving_ground.hpp"
#include "vehicle/model/vehicle_model.hpp"

namespace tess {

namespace {

constexpr double VIEW = 35;       // °, until the device's own is worked out
constexpr double TALLEST = 0.42;  // share of the screen's height from its middle to the window's edge
constexpr double WIDEST = 0.48;   // the same across
constexpr double DISTANCE_COST = 0.00065;  // a metre, against the cosine from the line of sight
constexpr double MANNED = 0.05;            // rate from which a post counts as manned
const Vec3 BASE{0, 0, 40};                 // where the radio reports to

}  // namespace

void Lookout::build(Node& layer) {
  mask_ = &layer.add<ColorRect>("ObservationMask");
  mask_->set_effect(Material::make(Effect::named("combat/sight/slot")));
  mask_->set_touch(Touch::IGNORE);
  mask_->fill_parent();
  mask_->set_visible(false);
}

// ---- Orders

void Lookout::look_as(Duty role) {
  look(role, false);
}

void Lookout::next_role() {
  if (!role_) return look(Duty::DRIVER, false);
  if (*role_ == Duty::DRIVER) return look(Duty::COMMANDER, false);
  screen_.step_back();
}

void Lookout::next_direction() {
  if (role_) look(*role_, true);
}

void Lookout::leave() {
  if (!view_) return;
  view_.reset();
  role_.reset();
  slot_ = 0;
  screen_.camera().set_observation(nullptr);
  mask_->set_visible(false);
  changed.emit();
}

void Lookout::look(Duty role, bool next) {
  if (!screen_.can_operate()) return;
  const std::vector<Optics::View> views = screen_.driven()->optics.views(role);
  if (views.empty()) {
    leave();
    return screen_.tell(std::string(role == Duty::DRIVER ? "驾驶员" : "车长") + "没有可用观察装置。");
  }
  // Moves on only within the same role; a change of role begins at its first device. With three
  // views, slot 2 is followed by slot 0.
  slot_ = next && role == role_ ? (slot_ + 1) % views.size() : 0;
  open(role, views[slot_]);
  screen_.tell(Text::format("%s · 方向 %d/%d", view_->title, int(slot_) + 1, int(views.size())));
}

void Lookout::open(Duty role, const Optics::View& view) {
  role_ = role;
  view_ = view;
  last_device_ = view.device;
  OrbitCamera& camera = screen_.camera();
  if (camera.free_look) camera.toggle_free_look();
  camera.set_observation(view_->sight.get(), VIEW, view_->head.get());
  fit();
  mask_->set_visible(true);
  screen_.driven()->aim_target.reset();
  changed.emit();
}

std::optional<Lookout::Place> Lookout::place() const {
  if (!view_) return {};
  return Place{*role_, view_->sight};
}

void Lookout::return_to(const Place& place) {
  if (!screen_.can_operate()) return;
  const std::vector<Optics::View> views = screen_.driven()->optics.views(place.role);
  // Looked up by its sight node, not by its old slot, because the list may have changed. If it is
  // no longer in the list, the present view stays.
  const auto known = std::ranges::find(views, place.sight, &Optics::View::sight);
  if (known == views.end()) return;
  slot_ = std::size_t(known - views.begin());
  open(place.role, *known);
}

void Lookout::driver_changed() {
  leave();
  last_device_ = -1;
}

void Lookout::operate_device() {
  if (screen_.can_operate()) screen_.order("optic", last_device_);
}

// ---- The view

void Lookout::step() {
  if (!view_ || screen_.driven()->optics.available(view_->device)) return;
  // look() does nothing while the vehicle cannot be operated, so a locked one is left directly.
  // Otherwise the role's first device is tried, and look() itself leaves if there is none.
  screen_.driven()->operation_locked() ? leave() : look(*role_, false);
}

void Lookout::frame() {
  if (!view_) return;
  if (!screen_.camera().observing()) return leave();  // it looks at something else now
  fit();
}

// The device's angles fill its window, and the window fits the screen.
void Lookout::fit() {
  const ControlSurface* screen = mask_->surface();
  const double aspect = screen ? screen->size().x / screen->size().y : 16.0 / 9;
  const double across = std::tan(radians(view_->angles.x) / 2), up = std::tan(radians(view_->angles.y) / 2);
  // The window takes its full height unless it would then get too wide. For 40° by 10° on a 16:9
  // screen the width decides: tall is 0.205 instead of 0.42, the half width comes to 0.48 and the
  // lens gets about 24°.
  const double tall = std::min(TALLEST, WIDEST * aspect * up / across);
  const double edge = up / (2 * tall);  // tangent at the screen's upper edge
  mask_->effect()->set("half_width", across / (2 * edge * aspect));
  mask_->effect()->set("half_height", tall);
  screen_.camera().lens.fov = degrees(2 * std::atan(edge));
}

// ---- The commander's report

struct Lookout::Search {
  double distance = 0;
  bool obscured = false;  // smoke hid a target
};

void Lookout::report() {
  // Practice targets exist for this order only on the proving ground and outside competitive play;
  // elsewhere it ends without a message.
  const bool targets = dynamic_cast<const ProvingGround*>(&screen_.battlefield()) && !screen_.competitive;
  if (!targets || !screen_.can_operate()) return;
  Vehicle& vehicle = *screen_.driven();
  const double commander = vehicle.condition.rates[int(Duty::COMMANDER)];
  if (commander <= MANNED) return screen_.tell("车长岗位无人可用。");
  const std::vector<Optics::View> views = vehicle.optics.views(Duty::COMMANDER);
  if (views.empty()) return screen_.tell("车长没有可用观察装置。");

  vehicle.crew_motion.observe();
  Search found;
  // His open view is searched, else his first one. The reach grows with his rate: 0.5 gives 42 +
  // 69 = 111 m, and 1 gives 180 m.
  const FiringTarget* target =
      search(role_ == Duty::COMMANDER ? *view_ : views[0], 42 + 138 * commander, found);
  if (!target) return screen_.tell(found.obscured ? "烟幕遮挡了观察方向。" : "观察未发现靶标。");
  screen_.tell(Text::format("靶标 %.0f m · 装甲 %.0f mm", found.distance, target->plate) + pass_on(*target));
}

const FiringTarget* Lookout::search(const Optics::View& view, double reach, Search& found) const {
  const auto* ground = dynamic_cast<const ProvingGround*>(&screen_.battlefield());
  if (!ground) return nullptr;
  const Transform eye = view.sight->world();
  const Vec2 edge{std::tan(radians(view.angles.x) / 2), std::tan(radians(view.angles.y) / 2)};
  const FiringTarget* best = nullptr;
  double best_score = -INF;
  for (const FiringTarget& target : ground->targets) {
    if (!target.body) continue;
    const Vec3 at = target.body->world_position(), there = eye.inverse() * at;
    const double away = length(there);
    // The view looks along negative z, so zero or more is beside or behind the eye. Very small
    // distances are left out because the score divides by them.
    if (away < 0.01 || away > reach || there.z >= 0) continue;
    // The window widens with depth: at 40° across, a target 100 m ahead may lie up to 36.4 m to
    // either side.
    if (std::abs(there.x) > edge.x * -there.z || std::abs(there.y) > edge.y * -there.z) continue;
    RayHit hit;
    const Ray ray{.from = eye.origin, .to = at, .except = {Handle<Body>(screen_.driven())}};
    // The ray may end on the target itself or hit nothing; any other body hides it.
    if (World::current().cast(ray, hit) && hit.body != target.body) continue;
    // Tested last, so smoke is blamed only for a target that could otherwise be seen. report()
    // reads the flag only if no target was found.
    if (screen_.smoke().transmission(eye.origin, at) < SmokeField::DETECTION_LIMIT) {
      found.obscured = true;
      continue;
    }
    // The cosine favours what is near the line of sight, the second term what is close. Straight
    // ahead at 100 m scores 1 - 0.065 = 0.935, while 15° aside at 20 m scores 0.966 - 0.013 =
    // 0.953 and wins.
    const double score = -there.z / away - DISTANCE_COST * away;
    if (score <= best_score) continue;
    best_score = score;
    best = &target;
    found.distance = away;
  }
  return best;
}

std::string Lookout::pass_on(const FiringTarget& target) {
  Vehicle& vehicle = *screen_.driven();
  const double radio = vehicle.condition.rates[int(Duty::RADIO_OPERATOR)];
  if (radio <= MANNED) return " · 本车观测";
  // Radio range from the base grows with the operator's rate: 125 m at 0.5 and 215 m at 1.
  if (distance(vehicle.world_position(), BASE) > 35 + 180 * radio) return " · 超出通信范围";
  vehicle.crew_motion.call();
  // The set takes each body once, so telling of the same target again does not raise the number.
  reported_.insert(target.body.get());
  return Text::format(" · 已通报 %d", int(reported_.size()));
}

}  // namespace tess
