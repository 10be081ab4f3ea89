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

constexpr int SEGMENTS[] = {18, 20, 24, 30}, RINGS[] = {9, 10, 12, 15};  // by the level of smoke
constexpr double LONGEST_FLIGHT = 5;                                     // s
constexpr double PHONE_DISPLAY = 0.06;                                   // s
constexpr std::size_t MOST_CLOUDS = 128;                                 // whatever peers send
constexpr double SUNK = 0.45;                                            // of its height
constexpr double DRAWN_SIZE = 1.045;  // of the cloud, so that its soft edge fits in

MaterialRef make_paint(int quality) {
  MaterialRef material = Material::make(Effect::named("effects/optical_smoke"));
  material->name = "Smoke screen";
  material->mixing = Material::Mixing::ALPHA;
  material->priority = 4;
  material->depth_test = false;
  material->set("quality", quality);
  material->set("billows", Puffs::billows());
  return material;
}

// Its inner faces are drawn: they are there for whoever stands in the smoke, too.
MeshRef make_ball(int quality) {
  MeshSurface ball = Shapes::sphere(1, 2, SEGMENTS[quality], RINGS[quality]);
  for (std::size_t i = 0; i + 2 < ball.indices.size(); i += 3)
    std::swap(ball.indices[i], ball.indices[i + 1]);
  return Mesh::make(std::move(ball), make_paint(quality));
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
    return facing(way, std::abs(way.y) > 0.98 * length(way) ? RIGHT : UP);
  }

  void step(double seconds) override {
    age_ += seconds;
    const Vec3 next = Smoke::ballistic(event_.point, event_.velocity, age_);
    ray_.from = world_position();
    ray_.to = next;
    RayHit hit;
    if (World::current().cast(ray_, hit)) return burst(hit.point, hit.normal);
    if (distance(ray_.from, next) >= 0.001) set_pose({facing_along(next - ray_.from), next});
    if (age_ >= LONGEST_FLIGHT) burst(next, UP);
  }

  void burst(const Vec3& point, const Vec3& normal) {
    above<SmokeField>()->trigger(point, normal, event_);
    free_later();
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
      ball_(make_ball(quality_)) {
  listen(FRAME, phone_);
  idle_.push_back(&add_cloud());  // for whoever makes the scene ready
  idle_[0]->set_visible(false);
}

MeshNode& SmokeField::add_cloud() {
  MeshNode& cloud = add<MeshNode>("Smoke cloud", ball_);
  cloud.shadow = Casting::OFF;
  return cloud;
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
  if (regions_.size() == MOST_CLOUDS) close(0);
  MeshNode* cloud = nullptr;
  if (idle_.empty()) {
    cloud = &add_cloud();
  } else {
    cloud = idle_.back();
    idle_.pop_back();
  }
  cloud->set_visible(true);
  clouds_.push_back(cloud);
  regions_.push_back({event.cloud_id, point, clock_, Smoke::state_at(0, point)});
  cloud->set_input("display_alpha", phone_ && quality_ <= Graphics::LOW ? 0.0 : 1.0);
  cloud->set_input("detail_weight", 1.0);
  show(regions_.size() - 1);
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
  clouds_[i]->set_visible(false);
  idle_.push_back(clouds_[i]);
  clouds_.erase(clouds_.begin() + std::ptrdiff_t(i));
  regions_.erase(regions_.begin() + std::ptrdiff_t(i));
}

void SmokeField::step(double seconds) {
  clock_ += seconds;
  for (std::size_t i = regions_.size(); i-- > 0;) {
    const double age = clock_ - regions_[i].start_time;
    if (age >= Smoke::CLOUD_LIFE) {
      close(i);
      continue;
    }
    regions_[i].state = Smoke::state_at(age, regions_[i].origin);
    if (!phone_) show(i);
  }
}

double SmokeField::transmission(const Vec3& from, const Vec3& to) const {
  double depth = 0;
  for (const Region& region : regions_) depth += Smoke::optical_depth(region.state, from, to);
  return std::exp(-depth);
}

// ---- Showing them

void SmokeField::show(std::size_t i) {
  Region& region = regions_[i];
  MeshNode& cloud = *clouds_[i];
  const Smoke::Cloud& state = region.state;
  // An egg would hang in the air: it is sunk into the ground, and its top stays where it is.
  const Vec3 center = state.center - UP * (SUNK * state.radii.y), radii = state.radii * Vec3(1, 1 + SUNK, 1);
  cloud.set_pose(at(center) * scaled(radii * DRAWN_SIZE));
  cloud.set_input("center", center);
  cloud.set_input("inverse_radii", 1.0 / radii);
  cloud.set_input("density", state.density);
  cloud.set_input("phase", (clock_ - region.start_time) * 0.12 + region.cloud_id * 0.431);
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
    return radius / std::max(Graphics::projected_distance(camera, region.state.center), radius);
  };
  double coverage = 0;
  for (Region& region : regions_) coverage += footprint(region) * footprint(region);
  const double detail = quality_ <= Graphics::MEDIUM ? 1 - smoothstep(0.34, 0.6, coverage) : 1;
  for (std::size_t i = 0; i < regions_.size(); ++i) {
    const double opacity = quality_ <= Graphics::LOW ? smoothstep(0.012, 0.027, footprint(regions_[i])) : 1;
    clouds_[i]->set_visible(opacity > 0);
    if (opacity <= 0) continue;
    clouds_[i]->set_input("display_alpha", opacity);
    clouds_[i]->set_input("detail_weight", detail);
    show(i);
  }
}

}  // namespace tess
