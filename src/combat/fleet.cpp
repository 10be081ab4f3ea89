/*
 * Puts vehicles on the field, hands them to the player, rebuilds and removes them, and arranges
 * the names above them. deploy() tests the design and the place, then enroll() records an item and
 * create() makes its vehicle; dispose() is the way out for rebuild() and remove(). An item
 * outlives its vehicle while it is rebuilt, so most methods test the handle first. items_ holds
 * the records and vehicles_ the bodies, and both have to be kept in step. For the names, frame()
 * sets the pace that arrange_tags() then uses.
 */
#include "combat/fleet.hpp"

#include "combat/combat_screen.hpp"
#include "engine/core/text.hpp"
#include "ui/kit/skin.hpp"
#include "vehicle/compiler/compiler.hpp"

namespace tess {

namespace {

// Tried in this order; the first one with room is taken.
constexpr std::array PLACES{Vec2(-13, 44), Vec2(13, 44), Vec2(19, -26), Vec2(30, -27), Vec2(38, -25),
                            Vec2(-17, 27), Vec2(15, 11), Vec2(-17, 54), Vec2(24, 46)};
constexpr Vec2 LAST_PLACE{30, 52};
constexpr double APART = 7.5;  // m

// The ground there, when it isn't steep.
std::optional<Vec3> firm_ground(const Vec2& point) {
  // A normal of 0.82 upwards allows a slope of about 35 degrees. The ray starts at 11 m, but
  // ground above 4.2 m is refused.
  constexpr double LEVEL = 0.82, HIGHEST = 4.2;
  RayHit hit;
  if (!World::current().cast(
          {.from = {point.x, 11, point.y}, .to = {point.x, -0.5, point.y}, .mask = Layers::SUPPORT}, hit) ||
      hit.normal.y < LEVEL || hit.point.y > HIGHEST)
    return {};
  return hit.point;
}

// And where a whole vehicle can stand on it: none of its corners hangs over an edge.
std::optional<Vec3> firm_ground(const Vec2& point, const Dict& hull, double yaw) {
  constexpr double UNEVEN = 0.4;  // m
  const std::optional<Vec3> middle = firm_ground(point);
  if (!middle) return {};
  const Vec2 half = Vec2(hull.real("width"), hull.real("length")) / 2.0;
  for (const Vec2& corner : {half, Vec2(-half.x, half.y), Vec2(half.x, -half.y), -half}) {
    // The corners turn with the hull. yaw is in radians here, while pose_at() takes degrees.
    const Vec3 at = pose_at(*middle, {0, degrees(yaw), 0}) * Vec3(corner.x, 0, corner.y);
    const std::optional<Vec3> ground = firm_ground({at.x, at.z});
    if (!ground || std::abs(ground->y - middle->y) > UNEVEN) return {};
  }
  return middle;
}

bool is_free(const Dict& hull, const Vec3& ground, double yaw) {
  // The hull with some room around it: one 3 m wide asks for 4 m.
  const Vec3 room{hull.real("width") + 1, 1.55, hull.real("length") + 0.8};
  return !World::current().in_box(room, pose_at(ground + UP, {0, degrees(yaw), 0}),
                                  Layers::SHOT | Layers::VEHICLE);
}

Rect on_screen(const OrbitCamera& eye, const Vec3& at, const Vec2& extent) {
  const Vec2 middle = eye.to_screen(at);
  // One metre along the camera's own up axis is projected to learn how many pixels a metre takes
  // at that distance; the extent in metres is scaled by it.
  const Vec2 size = extent * distance(eye.to_screen(at + eye.world().basis[1]), middle);
  return Rect::at(middle - size / 2.0, size);
}

// How many lines a name has to rise so that it covers none of those that have their place. It
// takes the next one.
double lines_below(std::vector<Rect>& taken, const OrbitCamera& eye, const Vec3& at, const Vec2& extent) {
  // A name behind the camera takes no place, so it pushes no other one up.
  if (eye.behind(at)) return 0;
  const Rect wanted = on_screen(eye, at, extent);
  Rect place = wanted;
  const auto lowest = [](const Rect& one, const Rect& other) { return one.high.y > other.high.y; };
  // Screen y grows downwards and `taken` is sorted with the lowest first, so one pass is enough:
  // moving up can't bring back an overlap with a name already passed. A name at 110 to 130 over
  // one at 100 to 120 moves to 80 to 100, which is 1.5 lines of 20.
  for (const Rect& other : taken)
    if (place.overlaps(other)) place = place.moved({0, other.low.y - place.high.y});
  // Inserted in its sorted place, as the pass for the next name relies on that order.
  taken.insert(std::ranges::upper_bound(taken, place, lowest), place);
  return (wanted.low.y - place.low.y) / std::max(1.0, wanted.size().y);
}

// It shows the way from anywhere. Answers where no name may stand.
std::vector<Rect> place_letter(TextNode* letter, const OrbitCamera& eye) {
  constexpr double NATURAL = 30;  // m away: it never looks smaller
  if (!letter || !letter->visible()) return {};
  const Vec3 at = letter->world_position();
  // Up to 30 m it keeps its real size; from there on it is enlarged with the distance.
  const double size = std::max(1.0, eye.enlarging(at, NATURAL));
  letter->set_scale(size);
  if (eye.behind(at)) return {};
  return {on_screen(eye, at, Vec2(letter->bounds().size()) * size)};
}

// The same text over the picture of a sight.
void write_over(std::vector<SightDisplay::Name>& names, const OrbitCamera& eye, const TextNode& text) {
  const Transform place = text.drawn_world();
  if (eye.behind(place.origin)) return;
  const Vec2 middle = eye.to_screen(place.origin);
  const double metre = distance(eye.to_screen(place.origin + eye.world().basis[1]), middle);
  names.push_back({text.style.text, middle,
                   text.style.size * text.style.pixel * length(place.basis[1]) * metre, text.style.color});
}

}  // namespace

// The pointer leads into items_, so it must not be kept across enroll() or remove(), which can
// move the items.
Fleet::Item* Fleet::find(int id) {
  const auto found = std::ranges::find(items_, id, &Item::id);
  return found == items_.end() ? nullptr : &*found;
}

Fleet::Item* Fleet::item_of(const Vehicle& vehicle) {
  const auto found = std::ranges::find(items_, &vehicle, [](auto& item) { return item.vehicle.get(); });
  return found == items_.end() ? nullptr : &*found;
}

// ---- Coming

Vec2 Fleet::next_free_point() const {
  for (const Vec2& place : PLACES) {
    const bool free = std::ranges::all_of(items_, [&](const Item& item) {
      // An item without a vehicle still holds the place where it was put.
      const Vec3 at = item.vehicle ? item.vehicle->position() : item.origin;
      return distance(Vec2(at.x, at.z), place) >= APART;
    });
    if (free) return place;
  }
  // Given without a test of distance; deploy() still checks whether a vehicle fits there.
  return LAST_PLACE;
}

std::string Fleet::deploy(const StoredVehicle& source, Role role, const Vec2& point, double yaw,
                          Shared<Blueprint> built) {
  if (items_.size() >= LIMIT) return Text::format("场上已达到 %d 辆车。请先移除一辆。", LIMIT);
  // Compiled only if the caller hasn't done so; the errors of a finished blueprint are looked at
  // too.
  if (!built) built = std::make_shared<Blueprint>(Compiler::compile(source.design));
  if (!built->errors.empty()) return built->errors.front();
  const std::optional<Vec3> ground = firm_ground(point, source.design.dict("hull"), yaw);
  if (!ground) return "这个位置无法平稳部署，请选择开阔地面。";
  if (!is_free(source.design.dict("hull"), *ground, yaw)) return "该位置与其他车辆或设施重叠。";
  const int id = enroll(source, std::move(built), role, *ground, yaw);
  if (role == Role::DRIVER) drive(id);
  return "";
}

int Fleet::enroll(const StoredVehicle& source, Shared<Blueprint> built, Role role, const Vec3& origin,
                  double yaw, std::unique_ptr<Vehicle> prepared) {
  const int id = next_id++;
  Item& item = items_.emplace_back(Item{.id = id,
                                        .name = source.name,
                                        .source = source,
                                        .snapshot = std::move(built),
                                        .role = role,
                                        .origin = origin,
                                        .yaw = yaw});
  create(item, origin, yaw, std::move(prepared));
  return id;
}

void Fleet::create(Item& item, const Vec3& origin, double yaw, std::unique_ptr<Vehicle> prepared) {
  if (!prepared) prepared = Vehicle::prepare(*item.snapshot);
  // The origin lies on the ground, so the body is raised by the blueprint's spawn height.
  // rebuild() takes the same height off again.
  prepared->set_pose(pose_at(origin + UP * item.snapshot->report->spawn, {0, degrees(yaw), 0}));
  prepared->combat_id = item.id;
  prepared->ground_wetness = screen_.ground_wetness();
  prepared->set_mask(Layers::SUPPORT | Layers::VEHICLE);
  // It stands frozen with its engine off until drive() releases it.
  prepared->set_frozen(true);
  prepared->battle_hold = screen_.competitive;
  prepared->set_engine(false);
  Vehicle& vehicle = screen_.add(std::move(prepared));
  item.vehicle = &vehicle;
  vehicles_.push_back(&vehicle);

  TextNode& tag = vehicle.add<TextNode>("Name");
  // Measured from the middle of the hull: one 1.5 m high has its name at 0.75 + 1.65 = 2.4 m.
  item.tag_height = item.source.design.dict("hull").real("height") / 2 + 1.65;
  tag.set_position(UP * item.tag_height);
  tag.style = {.text = item.name, .size = 33, .outline = 6, .pixel = 0.009, .over_everything = true};
  item.tag = &tag;
  // The name is copied into the handler because items_ may move its items while the vehicle lives
  // on.
  vehicle.destroyed.connect(&tag, [&tag, &vehicle, name = item.name] {
    tag.style.text = name + " · " + vehicle.damage.destruction_label();
    tag.style.color = UI::WARN;
  });
  // Comes last, so that listeners find the vehicle listed and its tag in place.
  screen_.vehicle_came.emit(vehicle);
}

void Fleet::refresh_tags() {
  for (Item& item : items_) {
    if (!item.vehicle || !item.tag || item.id == driver_id) continue;
    const std::string trouble = item.vehicle->trouble();
    item.tag->style.text = trouble.empty() ? item.name : item.name + " · " + trouble;
  }
}

void Fleet::frame(double seconds) {
  constexpr double PACE = 13;  // per second
  // To be set before arrange_tags() in each picture; at 0 the tags would stay on their old line.
  tag_glide_ = ease(PACE, seconds);
}

void Fleet::arrange_tags() {
  constexpr double NATURAL = 13;    // m away, as seen without a sight: so large it looks from everywhere,
  constexpr double SMALLEST = 0.3;  // unless he stands right before the camera
  constexpr double HALF_LETTER = 0.15;
  const OrbitCamera& eye = screen_.camera();
  TextNode* letter = screen_.battlefield().objective_marker.get();
  // The objective's letter takes its place first, so names give way to it and not the other way
  // round.
  std::vector<Rect> taken = place_letter(letter, eye);
  const bool heat = screen_.gun_sight.shows_heat();
  std::vector<SightDisplay::Name> names;
  if (heat && letter && letter->visible()) write_over(names, eye, *letter);
  for (Item& item : items_) {
    if (!item.vehicle || !item.tag) continue;
    TextNode& tag = *item.tag;
    // Worked out anew each time, since a heat picture hides the tag again further down.
    tag.set_visible(item.named && item.id != driver_id && !screen_.photo.active() &&
                    !screen_.overlays.is_open(Overlays::LAB) &&
                    screen_.inspection.vehicle() != item.vehicle.get());
    if (!tag.visible()) continue;
    const double size = std::max(SMALLEST, eye.enlarging(item.vehicle->world_position(), NATURAL));
    // Enlarged text grows from its middle. Raising it by half a letter's growth keeps its lower
    // edge where it was: at size 3 by 0.3 m.
    const double height = item.tag_height + HALF_LETTER * (size - 1);
    const Vec2 extent = Vec2(tag.bounds().size()) * size;
    // Items are gone through from the oldest, so an older name keeps its place and a later one
    // rises.
    const double wanted = lines_below(taken, eye, item.vehicle->drawn_world() * (UP * height), extent);
    // The line is approached bit by bit, so a name glides instead of jumping when another crosses
    // it.
    item.tag_line = lerp(item.tag_line, wanted, tag_glide_);
    tag.set_scale(size);
    tag.set_position(UP * (height + item.tag_line * extent.y));
    if (!heat) continue;
    // Only now, when scale and position are set, as write_over() reads both from the node. The
    // node is then hidden so that the name doesn't appear twice.
    write_over(names, eye, tag);
    tag.set_visible(false);
  }
  screen_.gun_sight.show_names(std::move(names));
}

// ---- The driver's seat

void Fleet::hand_back(Item& item) {
  item.role = Role::TARGET;
  Vehicle* vehicle = item.vehicle.get();
  if (!vehicle) return;
  vehicle->controls = {};
  vehicle->aim_target.reset();
  vehicle->gunnery.player_controls = false;
  // Returns before the freeze, which would stop a wreck in mid-air.
  if (screen_.competitive && vehicle->wrecked()) return;  // it goes on falling and burning
  vehicle->set_frozen(true);
  vehicle->halt_motion();
  vehicle->set_engine(false);
}

void Fleet::drive(int id, bool mobilize) {
  Item* item = find(id);
  if (!item || !item->vehicle) return;
  // rebuild() calls this with the id that is already driven; handing that item back would make it
  // a target.
  if (auto* before = find(driver_id); before && before != item) hand_back(*before);
  driver_id = id;
  item->role = Role::DRIVER;
  Vehicle& vehicle = *item->vehicle;
  vehicle.gunnery.player_controls = true;
  // A wreck, or a vehicle taken over without `mobilize`, gets the player but isn't unfrozen here.
  if (!vehicle.wrecked() && mobilize) {
    vehicle.battle_hold = false;
    vehicle.set_frozen(false);
  }
  vehicle.halt_motion();
  vehicle.set_engine(true, !vehicle.plant.has_run);
  screen_.driver_changed.emit(*item, mobilize);
}

// ---- Anew, and gone

void Fleet::rebuild(int id, bool in_place) {
  Item* item = find(id);
  if (!item) return;
  Vec3 origin = item->origin;
  double yaw = item->yaw;
  if (item->vehicle && in_place) {
    // create() adds the spawn height again; left in, it would lift the vehicle a little with each
    // rebuild. Only the yaw is carried over, so one that lay on its side stands upright.
    origin = item->vehicle->position() - UP * item->snapshot->report->spawn;
    yaw = radians(item->vehicle->angles().yaw);
  }
  if (item->vehicle) dispose(*item->vehicle);
  create(*item, origin, yaw);
  // The new vehicle comes frozen and without player control, so the driver has to take it over
  // again.
  if (id == driver_id) drive(id);
}

bool Fleet::remove(int id) {
  Item* item = find(id);
  // Outside competitive play the last vehicle stays, which also leaves one to drive further down.
  if (!item || (items_.size() == 1 && !screen_.competitive)) return false;
  if (item->vehicle) dispose(*item->vehicle);
  items_.erase(items_.begin() + (item - items_.data()));
  if (id != driver_id) return true;
  // Cleared before drive(), so that it doesn't look for the removed one to hand it back.
  driver_id = -1;
  if (!screen_.competitive) drive(items_.front().id);
  return true;
}

void Fleet::raise_fallen() {
  constexpr double BELOW = 3, STEP = 4, MARGIN = 8;  // m
  const Battlefield& map = screen_.battlefield();
  for (Item& item : items_) {
    if (!item.vehicle || item.vehicle->frozen()) continue;
    const Vec3 at = item.vehicle->world_position();
    // With the land at 5 m, a vehicle at 1.9 m is raised and one at 2.1 m is left alone.
    if (at.y > map.elevation({at.x, at.z}) - BELOW) continue;
    const Rect area = map.bounds.grown(-MARGIN);
    const double yaw = radians(item.vehicle->angles().yaw);
    const Vec2 start = area.clamped({at.x, at.z});
    // Stays the answer if none of the 200 places is free.
    Vec3 ground = map.on_ground(start);
    for (int i = 0; i < 200; ++i) {  // in a widening spiral
      // The turn is i radians and the radius 2 * sqrt(i) metres: 0 at first, 20 at i = 100 and
      // about 28 at the end. The root spreads the places evenly over the area.
      const Vec2 aside = Vec2(std::cos(i), std::sin(i)) * (STEP / 2 * std::sqrt(i));
      const Vec3 place = map.on_ground(area.clamped(start + aside));
      if (!is_free(item.source.design.dict("hull"), place, yaw)) continue;
      ground = place;
      break;
    }
    item.vehicle->set_pose(pose_at(ground + UP * item.snapshot->report->spawn, {0, degrees(yaw), 0}));
    item.vehicle->halt_motion();
  }
}

void Fleet::dispose(Vehicle& vehicle) {
  // Taken off the list before the signal, so that listeners no longer meet it there, and freed
  // after it, so that they can still read it.
  std::erase(vehicles_, Handle<Vehicle>(&vehicle));
  screen_.vehicle_goes.emit(vehicle);
  vehicle.free();
}

}  // namespace tess
