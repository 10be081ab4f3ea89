/*
 * Shows the forces on one vehicle, as a table of text and as lines in the world. bind gives the
 * vehicle a pointer to records_, which its running gear fills with contacts; step, which runs
 * after the vehicles, shows them at intervals and empties the list. unbind takes the pointer back,
 * and hide_probe also stops the steps and removes the lines.
 */
#include "range/physics_probe.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr double PAUSE = 0.12;         // s between two looks
constexpr double WEIGHT_LENGTH = 4.2;  // m of a line for the whole weight
constexpr Color CARD{0.04, 0.07, 0.08, 0.92};
constexpr Rect PLACE{{-272, 86}, {272, 324}};  // from the middle of the upper edge

std::string written(const Vec3& vector, int digits = 2) {
  return digits == 0 ? Text::format("(%.0f, %.0f, %.0f)", vector.x, vector.y, vector.z)
                     : Text::format("(%.2f, %.2f, %.2f)", vector.x, vector.y, vector.z);
}

double weight_of(const Vehicle& vehicle) {
  return vehicle.mass() * length(World::GRAVITY);
}

std::string_view state_of(const ContactRecord& contact) {
  // Load comes first: a contact that carries nothing counts as off the ground, even if it is
  // holding or braking.
  if (contact.load <= 0) return "离地／无支撑";
  return contact.holding ? "静止保持" : contact.braking ? "制动滑移" : "滚动／行驶";
}

void add_cross(MeshSurface& lines, const Vec3& at, const Color& color) {
  constexpr double ARM = 0.06;  // m
  for (const Vec3& way : {RIGHT, UP, FORWARD}) add_line(lines, at - way * ARM, at + way * ARM, color);
}

}  // namespace

void PhysicsProbe::ready() {
  set_priority(STEP, 50);  // after the vehicles
  // Off until bind turns it on for a vehicle.
  listen(STEP, false);
  frame_ = &UI::root(*this, UI::PROBE);
  frame_->layer().set_visible(false);
  Panel& panel = UI::panel(frame_->layer(), CARD);
  panel.place({0.5, 0, 0.5, 0}, {PLACE.low.x, PLACE.low.y, PLACE.high.x, PLACE.high.y});
  Column& column = UI::column(panel);
  Row& head = UI::row(column);
  UI::label(head, "车辆物理调试", 16, UI::ACCENT).expand(true, false);
  UI::button(head, "关闭", [this] { hide_probe(); });
  Scroll& scroll = UI::form_scroll(column);
  scroll.expand(true, true);
  table_ = &UI::label(scroll, "", 13);
  table_->set_wrap(Wrap::WORDS_FIRST);
  lines_ = &add<MeshNode>("Forces");
  lines_->shadow = Casting::OFF;
}

void PhysicsProbe::toggle(Vehicle& vehicle) {
  if (frame_->layer().visible()) return hide_probe();
  // Must precede bind, which refuses to attach while the frame is hidden.
  frame_->layer().set_visible(true);
  bind(&vehicle);
  refresh();
}

// Moves the probe to another vehicle, or just detaches it when given null. A vehicle without
// tracks must have `road`, as the records pointer is then set there.
void PhysicsProbe::bind(Vehicle* vehicle) {
  unbind();
  if (!vehicle || !frame_->layer().visible()) return;
  vehicle_ = vehicle;
  (vehicle->tracks ? vehicle->tracks->records : vehicle->road->records) = &records_;
  listen(STEP, true);
}

void PhysicsProbe::unbind() {
  // The vehicle must let go of records_ before it is forgotten here, or it would go on writing
  // into the list of a probe that no longer clears it.
  if (vehicle_) (vehicle_->tracks ? vehicle_->tracks->records : vehicle_->road->records) = nullptr;
  vehicle_ = nullptr;
  records_.clear();
}

void PhysicsProbe::hide_probe() {
  unbind();
  listen(STEP, false);
  frame_->layer().set_visible(false);
  lines_->mesh = nullptr;
}

void PhysicsProbe::step(double seconds) {
  // With steps of 1/60 s, the display is renewed at each eighth step, the first at which 0.12 s
  // have passed.
  wait_ -= seconds;
  if (wait_ <= 0) {
    wait_ = PAUSE;
    refresh();
  }
  // Cleared on each step, shown or not, so that a refresh sees the contacts of a single step and
  // the list can't grow.
  records_.clear();
}

// ---- What it shows

void PhysicsProbe::refresh() {
  // Without a vehicle the last text and lines stay as they were.
  if (!vehicle_) return;
  std::string text = overview(*vehicle_);
  for (const ContactRecord& contact : records_) text += "\n" + describe(contact);
  table_->set_text(text);
  draw(*vehicle_);
}

std::string PhysicsProbe::overview(const Vehicle& vehicle) const {
  const Basis inverse = vehicle.inverse_inertia();
  // Takes the reciprocal of a diagonal element: 0.0001 gives 10000 kg·m². A zero, which means no
  // rotation about that axis, is shown as 0 instead of dividing by it.
  const auto share = [&](int axis) { return inverse[axis][axis] == 0 ? 0 : 1 / inverse[axis][axis]; };
  const Vec3 velocity = vehicle.linear_velocity();
  // Tracks keep a count of their own; otherwise the records that carry load are counted.
  const int contacts =
      vehicle.tracks
          ? vehicle.tracks->ground.contacts
          : int(std::ranges::count_if(records_, [](const auto& contact) { return contact.load > 0; }));
  const auto bridges =
      std::ranges::count_if(records_, [](const auto& contact) { return contact.id.starts_with("bridge"); });
  return Text::format("质量 %.0f kg · 重心 %s m · 主惯量 %s kg·m²\n", vehicle.mass(),
                      written(vehicle.world_center()), written({share(0), share(1), share(2)}, 0)) +
         Text::format("线速 %s m/s · 角速 %s rad/s · 垂直 %+.2f m/s\n", written(velocity),
                      written(vehicle.angular_velocity()), velocity.y) +
         Text::format("接地 %d · 湿度 %.0f%% · 附加跨隙探测 %d", contacts, 100 * vehicle.ground_wetness,
                      bridges);
}

std::string PhysicsProbe::describe(const ContactRecord& contact) {
  // A distance that is infinite or not a number is written as a dash. Forces below are divided by
  // 1000 to show N as kN.
  const std::string away = std::isfinite(contact.distance) ? Text::format("%.3f", contact.distance) : "—";
  return Text::format("%s · %s · %s\n", contact.id, state_of(contact),
                      contact.terrain ? Ground::profile(*contact.terrain).name : "—") +
         Text::format("接触 %s · 法线 %s · 距离 %s m · 长度 %.3f m · 压缩 %.3f / %.3f m\n",
                      written(contact.point), written(contact.normal), away, contact.extension,
                      contact.compression, contact.travel) +
         Text::format("弹簧 %.1f / 阻尼 %+.1f / 支撑 %.1f kN · μ %.2f · 摩擦 %.1f / %.1f kN\n",
                      contact.spring / 1000, contact.damper / 1000, contact.load / 1000, contact.grip,
                      length(contact.friction) / 1000, contact.limit / 1000) +
         Text::format("制动 %.0f N·m · 旋转 %+.2f rad/s · 滑移 %.2f", contact.brake_torque, contact.omega,
                      contact.slip);
}

void PhysicsProbe::draw(const Vehicle& vehicle) {
  // Made once and shared by later calls. Without the depth test the lines show through the hull
  // and the ground.
  static const MaterialRef PAINT =
      Material::make({.vertex_colors = true, .unshaded = true, .depth_test = false});
  constexpr Color VIOLET = rgb(0xee82ee), RED = rgb(0xff0000), LIME = rgb(0xadff2f), BLUE = rgb(0x1e90ff),
                  ORANGE = rgb(0xffa500), YELLOW = rgb(0xffff00);
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  const Vec3 center = vehicle.world_center();
  add_cross(lines, center, VIOLET);
  // Shows only the direction of gravity; its 1.6 m do not depend on the mass.
  add_line(lines, center, center + normalized(World::GRAVITY) * 1.6, RED);
  // Metres per newton: a contact that bears a quarter of the weight gets a line of 1.05 m.
  // Friction uses the same scale, so the two can be compared by eye.
  const double scale = WEIGHT_LENGTH / weight_of(vehicle);
  for (const ContactRecord& contact : records_) {
    if (contact.load <= 0) continue;
    add_cross(lines, contact.point, LIME);
    add_line(lines, contact.point, contact.point + contact.normal * (contact.load * scale), BLUE);
    add_line(lines, contact.point, contact.point + contact.friction * scale,
             contact.braking ? ORANGE : YELLOW);
  }
  lines_->mesh = Mesh::make(std::move(lines), PAINT);
}

}  // namespace tess
