/*
 * Flies smoke grenades, keeps the list of open clouds and draws them. `launch` adds a `Round` that
 * ends in `trigger`; the smoke of shells enters there too, so that a region is born in one place.
 * `step` moves the clock, ages the regions and closes the old ones. Walls only group regions for
 * drawing: they hold indices into `regions_` and must be rebuilt whenever a region comes or goes.
 * On phones `frame` redraws them at intervals, elsewhere `step` does. `transmission` reads the
 * regions alone, so what is hidden doesn't depend on how it is drawn.
 */
#include "effects/smoke_field.hpp"

#include "effects/effects.hpp"
#include "effects/puffs.hpp"
#include "effects/showable.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/physics/world.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "ground/surfaces.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr double LONGEST_FLIGHT = 5;      // s
constexpr double PHONE_DISPLAY = 0.06;    // s
constexpr std::size_t MOST_CLOUDS = 128;  // whatever peers send
constexpr std::size_t MOST_JOINED = 8;    // as many as the effect takes
constexpr double TOUCHING = 2.4 * Smoke::CLOUD_RADIUS;

// An egg would hang in the air: it is drawn sunk by this share of its height, with its top where
// it was, and a little wider, as billows eat into it.
constexpr double SUNK = 0.45, WIDER = 1.16;

// Its inner faces are drawn: they are there for whoever stands in the smoke, too.
const MeshRef& room() {
  static const MeshRef mesh = [] {
    MeshSurface box = Shapes::box(Vec3(1));
    // Swapping two corners of a triangle reverses its winding, which turns the box inside out.
    for (std::size_t i = 0; i + 2 < box.indices.size(); i += 3) std::swap(box.indices[i], box.indices[i + 1]);
    return Mesh::make(std::move(box));
  }();
  return mesh;
}

// Smoke drifts into the gap between two clouds as soon as they have grown together.
Smoke::Cloud between(const Smoke::Cloud& one, const Smoke::Cloud& other) {
  // For two clouds with radii of 3 m, 8 m apart gives 0.75 and no density yet; 5 m apart gives 1.2
  // and the full 0.7 of the thinner one. The floor of 0.1 avoids a division by zero where centres
  // coincide.
  const double closeness = (one.radii.x + other.radii.x) / std::max(distance(one.center, other.center), 0.1);
  return {.center = lerp(one.center, other.center, 0.5) - UP * 0.15 * one.radii.y,
          .radii = 0.85 * glm::min(one.radii, other.radii),
          .density = 0.7 * std::min(one.density, other.density) * smoothstep(0.75, 1.1, closeness)};
}

MaterialRef make_paint(int quality) {
  MaterialRef material = Material::make(Effect::named("effects/optical_smoke"));
  material->name = "Smoke screen";
  material->mixing = Material::Mixing::ALPHA;
  material->priority = 4;
  // The faces drawn are the far ones, so a depth test would drop the smoke wherever something
  // solid stands inside the box.
  material->depth_test = false;
  material->set("quality", quality);
  material->set("billows", Puffs::billows());
  return material;
}

}  // namespace

// ---- A grenade in flight

class SmokeField::Round : public Node3D {
 public:
  Round(const SmokeEvent& event, const Handle<Body>& shooter, const MeshRef& canister) : event_(event) {
    ray_.mask = Layers::SUPPORT | Layers::VEHICLE;
    ray_.except = {shooter};
    add<MeshNode>("Canister", canister).shadow = Casting::OFF;
    set_pose({facing_along(event.direction), event.point});
  }

 private:
  static Basis facing_along(const Vec3& way) {
    // Within about 11 degrees of the vertical, UP is too close to the way itself to fix a sideways
    // axis, so RIGHT takes its place.
    return facing(way, std::abs(way.y) > 0.98 * length(way) ? RIGHT : UP);
  }

  void step(double seconds) override {
    age_ += seconds;
    // Worked out from the launch each time, so errors don't pile up. The ray covers the whole way
    // since the last step; a test at the new place alone could miss a thin wall.
    const Vec3 next = Smoke::ballistic(event_.point, event_.velocity, age_);
    ray_.from = world_position();
    ray_.to = next;
    RayHit hit;
    if (World::current().cast(ray_, hit)) return burst(hit.point, hit.normal);
    // Over less than a millimetre the direction means little. The round then stays put, and the
    // next ray starts from the same place, so no stretch goes untested.
    if (distance(ray_.from, next) >= 0.001) set_pose({facing_along(next - ray_.from), next});
    if (age_ >= LONGEST_FLIGHT) burst(next, UP);
  }

  void burst(const Vec3& point, const Vec3& normal) {
    above<SmokeField>()->trigger(point, normal, event_);
    free();
  }

  SmokeEvent event_;
  Ray ray_;
  double age_ = 0;
};

// ---- The field

SmokeField::SmokeField(MeshRef canister)
    : canister_(std::move(canister)),
      quality_(Graphics::level(Graphics::SMOKE)),
      phone_(RunFacts::has("android")),
      paint_(make_paint(quality_)) {
  // Only phones need `frame`; elsewhere `step` has already refreshed the walls.
  listen(FRAME, phone_);
  add_wall().node->set_visible(false);  // for whoever makes the scene ready
}

void SmokeField::launch(SmokeEvent event, const Handle<Body>& shooter) {
  if (!showable(event.point, event.direction, event.velocity)) return;
  event.type = SmokeEvent::Type::LAUNCH;
  event.launch_time = clock_;
  event.cloud_id = next_id_++;
  add<Round>("Smoke round", event, shooter, canister_);
  Effects::smoke_launch(*this, event.point, event.direction);
  smoke_event.emit(event);
}

void SmokeField::shell_burst(const Vec3& point, const Vec3& normal, int vehicle_id) {
  trigger(point, normal,
          {.vehicle_id = vehicle_id, .cannon = true, .cloud_id = next_id_++, .launch_time = clock_});
}

void SmokeField::trigger(const Vec3& point, const Vec3& normal, SmokeEvent event) {
  if (!showable(point, normal)) return;
  // Regions are added in order of their start, so the first is the oldest.
  if (regions_.size() == MOST_CLOUDS) close(0);
  regions_.push_back({event.cloud_id, point, clock_, Smoke::state_at(0, point)});
  // Starts unseen until `show_on_phone` has judged its size; otherwise a tiny cloud would flash up
  // first. It must be set before `build_walls`, which already draws it.
  if (phone_ && quality_ <= Graphics::LOW) regions_.back().opacity = 0;
  build_walls();
  Effects::smoke_trigger(*this, point + normal * 0.035, normal);

  event.type = SmokeEvent::Type::TRIGGER;
  event.trigger_position = point;
  event.start_time = clock_;
  event.duration = Smoke::CLOUD_LIFE;
  event.range = Smoke::state_at(5, point).radii;
  event.density = regions_.back().state.density;
  smoke_event.emit(event);
}

void SmokeField::close(std::size_t i) {
  regions_.erase(regions_.begin() + std::ptrdiff_t(i));
  build_walls();
}

void SmokeField::step(double seconds) {
  clock_ += seconds;
  // Backwards, because `close` moves later regions down by one, and those have had their turn.
  for (std::size_t i = regions_.size(); i-- > 0;) {
    const double age = clock_ - regions_[i].start_time;
    if (age >= Smoke::CLOUD_LIFE)
      close(i);
    else
      regions_[i].state = Smoke::state_at(age, regions_[i].origin);
  }
  if (phone_) return;
  for (const Wall& wall : walls_) show(wall);
}

// Depths add up before the exponent: 0.5 and 1 leave exp(-1.5), about 0.223, which is just under
// `DETECTION_LIMIT`. Without clouds the result is 1.
double SmokeField::transmission(const Vec3& from, const Vec3& to) const {
  double depth = 0;
  for (const Region& region : regions_) depth += Smoke::optical_depth(region.state, from, to);
  return std::exp(-depth);
}

// ---- Showing them

SmokeField::Wall& SmokeField::add_wall() {
  MeshNode& node = add<MeshNode>("Smoke screen", room(), paint_);
  node.shadow = Casting::OFF;
  return walls_.emplace_back(Wall{&node});
}

// Takes the first wall with room and a cloud near enough, then an empty wall, then a new one.
// Walls are not merged: a cloud that touches two joins the first. Origins are compared, not the
// growing state, so the grouping doesn't change with age. The result points into `walls_`, and a
// later `add_wall` may move it.
SmokeField::Wall& SmokeField::wall_for(const Region& region) {
  const auto touches = [&](std::size_t i) { return distance(regions_[i].origin, region.origin) < TOUCHING; };
  for (Wall& wall : walls_)
    if (wall.clouds.size() < MOST_JOINED && std::ranges::any_of(wall.clouds, touches)) return wall;
  const auto unused = std::ranges::find_if(walls_, [](const Wall& wall) { return wall.clouds.empty(); });
  return unused == walls_.end() ? add_wall() : *unused;
}

void SmokeField::build_walls() {
  for (Wall& wall : walls_) wall.clouds.clear();
  for (std::size_t i = 0; i < regions_.size(); ++i) wall_for(regions_[i]).clouds.push_back(i);
  for (const Wall& wall : walls_) show(wall);
}

void SmokeField::show(const Wall& wall) {
  Box room;
  std::vector<Vec4> centers, inverse_radii;
  const auto add_cloud = [&](const Smoke::Cloud& cloud, double opacity) {
    if (opacity <= 0) return;
    // With a centre at 2 m and a radius of 2 m upwards, the centre sinks to 1.1 and the radius
    // becomes 2.9, so the top stays at 4 before `WIDER` is applied.
    const Vec3 center = cloud.center - UP * (SUNK * cloud.radii.y);
    const Vec3 radii = cloud.radii * Vec3(1, 1 + SUNK, 1) * WIDER;
    room.add(Box::around(center, 2.0 * radii));
    centers.emplace_back(center, cloud.density * opacity);
    inverse_radii.emplace_back(1.0 / radii, 0);
  };
  for (auto i = wall.clouds.begin(); i != wall.clouds.end(); ++i) {
    const Region& region = regions_[*i];
    add_cloud(region.state, region.opacity);
    // Only clouds before this one are searched, so each pair is bridged at most once. For the
    // first the range is empty and the search returns `i` itself. Eight clouds thus give up to
    // fifteen ellipsoids.
    const auto nearest = std::ranges::min_element(wall.clouds.begin(), i, {}, [&](std::size_t other) {
      return distance(regions_[other].state.center, region.state.center);
    });
    if (nearest == i) continue;
    const Region& other = regions_[*nearest];
    add_cloud(between(region.state, other.state), std::min(region.opacity, other.opacity));
  }
  wall.node->set_visible(!centers.empty());
  if (centers.empty()) return;
  wall.node->set_pose(at(room.center()) * scaled(room.size()));
  wall.node->set_input("count", int(centers.size()));
  wall.node->set_input("centers", std::move(centers));
  wall.node->set_input("inverse_radii", std::move(inverse_radii));
  wall.node->set_input("phase", clock_ * 0.12);
}

void SmokeField::frame(double seconds) {
  if (regions_.empty()) return;
  display_delay_ -= seconds;
  if (display_delay_ > 0) return;
  display_delay_ = PHONE_DISPLAY;
  show_on_phone();
}

// Tiny clouds fade out, and many large ones lose detail.
void SmokeField::show_on_phone() {
  const Camera* camera = SceneView::of(*this).camera();
  auto footprint = [&](const Region& region) {
    const Vec3& radii = region.state.radii;
    const double radius = std::max({radii.x, radii.y, radii.z});
    // The larger of distance and radius keeps this at 1 or below, also for a camera inside the
    // cloud.
    return radius / std::max(Graphics::projected_distance(camera, region.state.center), radius);
  };
  double coverage = 0;
  // Squared, as area counts: three clouds with a footprint of 0.4 cover 0.48, which leaves a
  // detail of about 0.44 at MEDIUM or below.
  for (Region& region : regions_) coverage += footprint(region) * footprint(region);
  const double detail = quality_ <= Graphics::MEDIUM ? 1 - smoothstep(0.34, 0.6, coverage) : 1;
  for (Region& region : regions_)
    if (quality_ <= Graphics::LOW) region.opacity = smoothstep(0.012, 0.027, footprint(region));
  for (const Wall& wall : walls_) {
    show(wall);
    wall.node->set_input("detail_weight", detail);
  }
}

}  // namespace tess
