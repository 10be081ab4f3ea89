/*
 * Draws the vehicle from above, turned to its heading, with its parts coloured by health. show()
 * measures outlines and bounds when the vehicle changes and updates the heading each time. draw()
 * works out scale_ before anything else, since on_map() needs it together with bounds_ and
 * heading_, and then paints from the running gear up to the crew and the nose mark. Shapes are
 * kept in metres as (x, z) and become drawing units in on_map().
 */
#include "combat/display/condition_map.hpp"

#include <algorithm>
#include <cmath>

#include "ui/kit/skin.hpp"
#include "vehicle/body/vehicle_body.hpp"

namespace tess {

// Indexed by damage_level(), from intact to failed; the legend of the condition card lists its
// words in the same order.
const Color HEALTH_COLORS[4] = {rgb(0xb2ceb1), rgb(0xf1cf76), rgb(0xff9964), rgb(0xee777b)};

namespace {

constexpr double WIDTH = 196, COMPACT_HEIGHT = 114, HEIGHT = 190, LEAST_HEIGHT = 76;
constexpr double BARREL = 1.65;  // m of it that are shown
constexpr Color PAPER = rgb(0x181b1e), GRID = rgb(0x262b2d), SPENT = rgb(0x79837d), RING = rgb(0x192420),
                LINK = rgb(0x465c50);
constexpr Color HULL{0.2, 0.3, 0.25, 0.6}, TURRET{0.28, 0.36, 0.31, 0.46};

double cross(const Vec2& a, const Vec2& b) {
  return a.x * b.y - a.y * b.x;
}

// The convex line around all points.
std::vector<Vec2> around(std::vector<Vec2> points) {
  // Sorted by x and then y, the points are walked once forwards and once backwards, and each pass
  // builds one side of the line. A square with a fifth point in its middle comes out as its four
  // corners.
  std::ranges::sort(points, {}, [](const Vec2& p) { return std::pair(p.x, p.y); });
  std::vector<Vec2> line;
  for (int side = 0; side < 2; ++side) {
    const std::size_t start = line.size();
    for (const Vec2& point : points) {
      // A turn of zero or less drops the middle point, which also removes points on a straight
      // edge and duplicates. Counting from start keeps the second pass from eating into the first
      // side.
      while (line.size() >= start + 2 && cross(line.back() - line[line.size() - 2], point - line.back()) <= 0)
        line.pop_back();
      line.push_back(point);
    }
    // The last point of each pass is the first of the other, so it would appear twice. A lone
    // point vanishes altogether, and drawing passes over shapes with fewer than three points.
    if (!line.empty()) line.pop_back();
    std::ranges::reverse(points);
  }
  return line;
}

void dot(Canvas& canvas, const Vec2& at, double radius, const Color& color) {
  // The dark disc is one unit wider and painted first, which leaves a rim that sets the dot off
  // from the shapes below.
  canvas.circle(at, radius + 1, RING);
  canvas.circle(at, radius, color);
}

}  // namespace

ConditionMap::ConditionMap() {
  set_touch(Touch::IGNORE);
  // The bounds cover hull and running gear but not the gun, so a long barrel may reach past the
  // edge.
  set_clip(true);
  set_compact(true);
}

void ConditionMap::set_compact(bool compact) {
  compact_ = compact;
  // Infinite room is clamped to the full height of the mode, 114 or 190, until the owner fits it
  // again.
  fit_height(INF);
  redraw();
}

void ConditionMap::fit_height(double room) {
  set_minimum_size({WIDTH, clamp(room, LEAST_HEIGHT, compact_ ? COMPACT_HEIGHT : HEIGHT)});
}

void ConditionMap::show(Vehicle& vehicle) {
  if (vehicle_ != &vehicle) measure(vehicle);
  const Vec3 ahead = -vehicle.world().basis[2];
  // A vehicle standing on its nose or tail has hardly any direction on the ground, so the last
  // heading is kept. The limit is a squared length, that is 0.01. Facing -z gives an angle of 0,
  // facing +x a quarter turn.
  if (ahead.x * ahead.x + ahead.z * ahead.z > 0.0001) heading_ = std::atan2(ahead.x, -ahead.z);
  redraw();
}

void ConditionMap::measure(Vehicle& vehicle) {
  // Set first, because footprint() below reads it.
  vehicle_ = &vehicle;
  outlines_.clear();
  for (const ArmorSurface& face : vehicle.armor.surfaces()) {
    if (!face.structure) continue;
    // Points are gathered by host in the host's own space, so a turning turret needs no new
    // measurement; draw_hosts() applies the pose.
    for (const Vec3& point : face.points) outlines_[face.host].emplace_back(point.x, point.z);
  }
  for (auto& [host, outline] : outlines_) outline = around(std::move(outline));

  bounds_ = {};
  const auto include = [&](const Vec2& point) {
    bounds_ = {glm::min(bounds_.low, point), glm::max(bounds_.high, point)};
  };
  // If no face belongs to host 0 this adds an empty outline for it, which draw_hosts() skips.
  for (const Vec2& point : outlines_[0]) include(point);
  for (const HitZone& zone : vehicle.damage.damage.zones) {
    if (zone.key.kind != PartKind::TRACK && zone.key.kind != PartKind::TIRE) continue;
    for (const Vec2& point : footprint(zone)) include(point);
  }
}

// ---- From the vehicle to the paper

Vec2 ConditionMap::on_map(const Vec3& point) const {
  const Vec2 from_middle = (Vec2(point.x, point.z) - bounds_.center()) * scale_;
  const double c = std::cos(heading_), s = std::sin(heading_);
  return size() * 0.5 + Vec2(c * from_middle.x - s * from_middle.y, s * from_middle.x + c * from_middle.y);
}

// Of its box, in vehicle space.
ConditionMap::Outline ConditionMap::footprint(const HitZone& zone) const {
  if (!zone.anchor) return {};
  // Leads from the anchor's space to the vehicle's, so a zone on a turret turns with it.
  const Transform pose = vehicle_->world().inverse() * zone.anchor->world();
  const Vec3 &low = zone.bounds.low, &high = zone.bounds.high;
  Outline corners;
  // All eight corners are needed: once the box is tilted, upper and lower corners no longer fall
  // on the same spots.
  for (const double x : {low.x, high.x})
    for (const double y : {low.y, high.y})
      for (const double z : {low.z, high.z}) {
        const Vec3 corner = pose * Vec3(x, y, z);
        corners.emplace_back(corner.x, corner.z);
      }
  return around(std::move(corners));
}

bool ConditionMap::aboard(const HitZone& zone) const {
  return zone.anchor && vehicle_->damage.damage_zone_present(zone);
}

// The failure threshold differs by part: tires pass their puncture limit and crew their own, since
// the same health can mean different things for them.
Color ConditionMap::health_color(const PartKey& key, double failure) const {
  return HEALTH_COLORS[damage_level(vehicle_->condition.health(key), failure)];
}

// ---- Drawing

void ConditionMap::draw(Canvas& canvas) {
  canvas.fill(bounds(), PAPER);
  for (double x = 10; x < size().x; x += 18) canvas.line({x, 0}, {x, size().y}, GRID);
  for (double y = 10; y < size().y; y += 18) canvas.line({0, y}, {size().x, y}, GRID);
  if (!vehicle_) return;
  // Half the diagonal is the radius of a circle around the bounds, so the vehicle fits at any
  // heading and does not change size as it turns. Bounds of 6 by 8 m give 5; a control of 196 by
  // 190 then leaves 160 units for 10 m, a scale of 16. The lower limit prevents a division by
  // zero.
  const double radius = std::max(0.05, length(bounds_.size()) / 2);
  scale_ = std::max(0.0, std::min(size().x - 28, size().y - 30)) / (2 * radius);
  draw_running_gear(canvas);
  // Hull first, turrets in the second call, so that they lie on top whatever their host numbers
  // are.
  draw_hosts(canvas, false);
  draw_hosts(canvas, true);
  draw_modules(canvas);
  draw_weapons(canvas);
  draw_crew(canvas);
  draw_nose(canvas);
}

void ConditionMap::draw_shape(Canvas& canvas, const Outline& shape, const Color& color, double fill,
                              double rim) const {
  if (shape.size() < 3) return;
  std::vector<Vec2> points;
  for (const Vec2& point : shape) points.push_back(on_map({point.x, 0, point.y}));
  canvas.polygon(points, color.with_alpha(fill));
  canvas.polyline(points, color.with_alpha(rim), 1, true);
}

void ConditionMap::draw_hosts(Canvas& canvas, bool turrets) const {
  for (const auto& [host, outline] : outlines_) {
    const TurretFrame* turret = vehicle_->body.turret(host);
    // Host 0 is the hull. A turret that was blown off no longer belongs in the picture.
    if ((host != 0) != turrets || (turret && turret->thrown)) continue;
    const Transform pose = vehicle_->world().inverse() * vehicle_->body.outside(host).world();
    std::vector<Vec2> points;
    for (const Vec2& point : outline) points.push_back(on_map(pose * Vec3(point.x, 0, point.y)));
    if (points.size() < 3) continue;
    canvas.polygon(points, turrets ? TURRET : HULL);
    canvas.polyline(points, turrets ? rgb(0x9aaea0) : rgb(0x789186), 1, true);
  }
}

void ConditionMap::draw_running_gear(Canvas& canvas) const {
  for (const HitZone& zone : vehicle_->damage.damage.zones) {
    const bool track = zone.key.kind == PartKind::TRACK;
    if (!track && zone.key.kind != PartKind::TIRE) continue;
    const Outline shape = footprint(zone);
    draw_shape(canvas, shape, health_color(zone.key, track ? Condition::PART_FAILS : RoadMotion::PUNCTURE),
               0.19, 0.72);
    if (track) draw_links(canvas, shape);
  }
  if (!vehicle_->road) return;
  // What carries each wheel, as bad as its weakest part.
  for (const RoadMotion::Wheel& wheel : vehicle_->road->wheels) {
    // The suspension is judged by its worst member: with hub 0.9, spring 0.4 and joint 0.7 the
    // spot takes the colour for 0.4.
    const PartKey weakest =
        std::ranges::min(std::array{wheel.hub, wheel.spring, wheel.joint}, {},
                         [&](const PartKey& key) { return vehicle_->condition.health(key); });
    for (const HitZone& zone : vehicle_->damage.damage.zones) {
      // Wheels have no position of their own here, so the zone of their tire supplies it; the
      // first match is enough.
      if (zone.key != wheel.tire || !zone.anchor) continue;
      const Transform pose = vehicle_->world().inverse() * zone.anchor->world();
      canvas.circle(on_map(pose * zone.bounds.center()), 2.1, health_color(weakest));
      break;
    }
  }
}

void ConditionMap::draw_links(Canvas& canvas, const Outline& strip) const {
  constexpr double FIRST = 5, APART = 6;  // units along the track
  Rect area;
  for (const Vec2& point : strip) area = {glm::min(area.low, point), glm::max(area.high, point)};
  // Dividing by scale_ keeps the links 6 units apart on paper at any zoom. At a scale of 16 the
  // first lies about 0.31 m along and the next 0.375 m further.
  for (double along = FIRST / scale_; along < area.size().y; along += APART / scale_)
    canvas.line(on_map({area.low.x, 0, area.low.y + along}), on_map({area.high.x, 0, area.low.y + along}),
                LINK);
}

void ConditionMap::draw_modules(Canvas& canvas) const {
  const auto spent = [&](int module) {
    const std::map<int, Magazine>& magazines = vehicle_->gunnery.stowage.magazines;
    const std::map<int, FuelCell>& cells = vehicle_->plant.fuel_cells;
    const auto rack = magazines.find(module);
    const auto cell = cells.find(module);
    // A module found in neither map counts as spent only if the work says so. A rack is spent when
    // empty, a fuel cell when no litres are left.
    return (rack != magazines.end() && rack->second.empty()) ||
           (cell != cells.end() && cell->second.liters <= 0) || vehicle_->work.spent(module);
  };
  const BattleWork& work = vehicle_->work;
  for (const HitZone& zone : vehicle_->damage.damage.zones) {
    if (zone.key.kind != PartKind::MODULE || zone.crew || !aboard(zone)) continue;
    // The small map has room for vital modules only.
    if (compact_ && !part_spec(zone.kind()).vital) continue;
    const bool works = vehicle_->condition.health(zone.key) > Condition::PART_FAILS;
    const bool repaired = work.mode == BattleWork::REPAIR && work.current.key == zone.key;
    // Repair outranks the rest. Grey for spent needs a module that still works, so a destroyed
    // empty rack shows its damage and not its emptiness.
    const Color color = repaired                           ? UI::ACCENT
                        : works && spent(zone.key.station) ? SPENT
                                                           : health_color(zone.key);
    const Outline shape = footprint(zone);
    draw_shape(canvas, shape, color, 0.36, 1);
    Rect room;
    for (const Vec2& point : shape) room = {glm::min(room.low, point), glm::max(room.high, point)};
    // Measured along the vehicle's own axes, so whether a letter appears does not flicker as the
    // heading changes.
    if (std::min(room.size().x, room.size().y) * scale_ < letter_size()) continue;  // nobody could read it
    letter(canvas, on_map({room.center().x, 0, room.center().y}), part_spec(zone.kind()).letter, color);
  }
}

void ConditionMap::draw_weapons(Canvas& canvas) const {
  for (const HitZone& zone : vehicle_->damage.damage.zones) {
    const PartKind kind = zone.key.kind;
    if ((kind != PartKind::BARREL && kind != PartKind::BREECH && kind != PartKind::FEED) || !aboard(zone))
      continue;
    const Transform pose = vehicle_->world().inverse() * zone.anchor->world();
    const Vec3 middle = zone.bounds.center();
    const Color color = health_color(zone.key);
    if (kind != PartKind::BARREL) {
      dot(canvas, on_map(pose * middle), (kind == PartKind::BREECH ? 4 : 3) * (compact_ ? 0.5 : 1), color);
      continue;
    }
    // The muzzle lies towards lower z. A barrel from -1 to -5 is drawn from -1 to -2.65, while one
    // shorter than the limit is drawn whole.
    const double rear = zone.bounds.high.z, front = std::max(zone.bounds.low.z, rear - BARREL);
    const bool active = zone.key.station == vehicle_->gunnery.active_gun;
    canvas.line(on_map(pose * Vec3(middle.x, middle.y, rear)), on_map(pose * Vec3(middle.x, middle.y, front)),
                color, active ? 3 : 2);
  }
}

void ConditionMap::draw_crew(Canvas& canvas) const {
  const CrewChange& change = vehicle_->crew_change;
  for (const HitZone& zone : vehicle_->damage.damage.zones) {
    const int seat = zone.key.station;
    const TurretFrame* turret = vehicle_->body.turret(zone.host);
    if (!zone.crew || !zone.anchor || (turret && turret->thrown)) continue;
    const Transform pose = vehicle_->world().inverse() * zone.anchor->world();
    const Vec2 at = on_map(pose * zone.bounds.center());
    const std::string_view name = part_spec(zone.kind()).letter;
    // Seats taking part in a change come first, even if somebody still sits there. After them come
    // vacant seats, and only an occupied one shows health.
    if (change.jobs.contains(seat) || change.departing.contains(seat)) {
      dot(canvas, at, compact_ ? 5 : 7.5, UI::ACCENT);
    } else if (!change.occupants.contains(seat)) {
      canvas.ring(at, 7.5, UI::MUTED);
      letter(canvas, at, name, UI::MUTED);
      // The empty seat already has its muted letter; going on would paint the dark one over it.
      continue;
    } else {
      dot(canvas, at, compact_ ? 5 : 7.5, health_color(zone.key, Condition::CREW_FAILS));
    }
    letter(canvas, at, name, rgb(0x17221b));
  }
}

void ConditionMap::draw_nose(Canvas& canvas) const {
  // The same turn as in on_map(), written out for the direction ahead: heading 0 gives (0, -1),
  // which is up on the paper.
  const Vec2 ahead{std::sin(heading_), -std::cos(heading_)}, right{-ahead.y, ahead.x};
  // Starts from the front edge, the lowest z of the bounds, and goes 12 units beyond it, so the
  // mark keeps its distance at any scale.
  const Vec2 tip = on_map({bounds_.center().x, 0, bounds_.low.y}) + ahead * 12.0;
  canvas.polygon(std::array{tip, tip - ahead * 5.0 + right * 3.5, tip - ahead * 5.0 - right * 3.5},
                 UI::ACCENT);
}

double ConditionMap::letter_size() const {
  return UI::font_size(compact_ ? 9 : 11);
}

void ConditionMap::letter(Canvas& canvas, const Vec2& at, std::string_view text, const Color& color) const {
  if (text.empty()) return;
  const double size = letter_size();
  // Moves the text left by half its width and down by 0.37 of its size, 3.7 units at size 10, to
  // centre it on the point.
  canvas.text(at + Vec2(-canvas.text_width(text, size) / 2, size * 0.37), text, size, color);
}

}  // namespace tess
