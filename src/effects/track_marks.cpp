/*
 * Presses prints into the ground as small meshes that follow it, and drops those far from the
 * focus. `lay` samples the ground under a print and adds the corners to the open batch of its
 * square. `frame` prunes first and then rebuilds the changed meshes, so that many prints in one
 * frame cost one rebuild for each batch and none for dropped ones. `open_` names only batches that
 * exist and still have room; `lay` and `prune` both keep it so.
 */
#include "effects/track_marks.hpp"

#include "effects/showable.hpp"
#include "engine/physics/world.hpp"
#include "engine/render/preparation.hpp"
#include "engine/render/shapes.hpp"

namespace tess {

namespace {

constexpr double PRUNE_PAUSE = 0.2;           // s
constexpr double ABOVE = 0.46, BELOW = 0.73;  // m that ground is looked for
constexpr double LEVEL = 0.45;                // cosine: what is steeper is a wall
constexpr double LIFT = 0.021;                // m
constexpr std::uint32_t SUPPORT = 1;

// Zero inside the area. For an area from 0 to 24 both ways, the point (30, 32) is 10 away from the
// corner (24, 24).
double away_from(const Rect& area, const Vec2& point) {
  return distance(glm::clamp(point, area.low, area.high), point);
}

}  // namespace

TrackMarks::TrackMarks(double range) : Node("Track impressions"), range_(range) {
  paint_ = Material::make(Effect::named("effects/track_mark"));
  paint_->mixing = Material::Mixing::ALPHA;
  paint_->priority = -7;
  if (std::isfinite(range_)) paint_->set("radius_squared", range_ * range_);
  show_later(*this, Mesh::make(Shapes::plane({0.1, 0.1})), paint_);
}

bool TrackMarks::in_range(const Vec3& point) const {
  return range_ > 0 && distance(Vec2(point.x, point.z), focus) <= range_;
}

std::optional<TrackMarks::Ground> TrackMarks::ground_below(const Vec3& point, const Vec3& normal) {
  static Ray ray{.mask = SUPPORT, .back_faces = false};
  RayHit hit;
  ray.from = point + normal * ABOVE;
  ray.to = point - normal * BELOW;
  if (!World::current().cast(ray, hit) || dot(hit.normal, normal) <= LEVEL) return {};
  return Ground{hit.point, hit.normal};
}

bool TrackMarks::lay(const Print& print) {
  if (!showable(print.point, print.direction) || !in_range(print.point)) return false;
  const Vec3 across = cross(print.normal, print.direction);
  // All nine are found before anything is stored, so a refused print leaves no trace in a batch.
  std::array<Vec3, 9> corners;
  for (int i = 0; i < 9; ++i) {
    // Three rows along the print, three places in each: i = 5 is row 1, place 2, so halfway along
    // and half the width aside.
    const double along = (i / 3 - 1) * 0.5 * print.length, aside = (i % 3 - 1) * 0.5 * print.width;
    const std::optional<TrackMarks::Ground> ground =
        ground_below(print.point + print.direction * along + across * aside, print.normal);
    if (!ground) return false;
    corners[i] = ground->point + ground->normal * LIFT;
  }

  // The centre alone chooses the square. Corners may reach beyond it, which is why the bounds grow
  // by corners and not by cells.
  const std::pair square{cell(print.point.x, MARK_CELL_SIZE), cell(print.point.z, MARK_CELL_SIZE)};
  const auto [open, fresh] = open_.try_emplace(square, next_);
  if (fresh) {
    Batch& batch = batches_[next_++];
    batch.node = add<MeshNode>("Track impressions", MeshRef(), paint_);
    batch.node->shadow = Casting::OFF;
  }
  Batch& batch = batches_.at(open->second);
  MeshSurface& surface = batch.surface;
  const auto first = std::uint32_t(surface.positions.size());
  for (int i = 0; i < 9; ++i) {
    const Vec3& corner = corners[i];
    surface.positions.push_back(corner);
    surface.normals.push_back(print.normal);
    surface.uv.emplace_back(i % 3 * 0.5, i / 3 * print.tiles * 0.5);
    surface.uv2.push_back(print.mode);
    surface.colors.push_back(print.color);
    batch.bounds.add(Vec2(corner.x, corner.z));
  }
  // The first corners of the four quads; 2 and 5 end their rows and start none.
  for (const std::uint32_t place : {0u, 1u, 3u, 4u}) {
    const std::uint32_t a = first + place;
    surface.indices.insert(surface.indices.end(), {a, a + 1, a + 3, a + 1, a + 4, a + 3});
  }
  batch.changed = true;
  // A full batch leaves `open_`, so the next print in this square starts another batch under a new
  // number.
  if (++batch.prints == STAMPS_PER_BATCH) open_.erase(open);
  return true;
}

void TrackMarks::frame(double seconds) {
  if (std::isfinite(range_)) paint_->set("player_xz", focus);
  prune_wait_ -= seconds;
  if (prune_wait_ <= 0) {
    prune_wait_ = PRUNE_PAUSE;
    prune();
  }
  for (auto& [number, batch] : batches_) {
    if (!std::exchange(batch.changed, false)) continue;
    const bool full = batch.prints == STAMPS_PER_BATCH;
    // A full batch takes no more prints and can give its corners away; one that still grows must
    // keep them for the next rebuild.
    batch.node->mesh = Mesh::make(full ? std::move(batch.surface) : batch.surface);
    if (full) batch.surface = {};
  }
}

void TrackMarks::prune() {
  const auto drop = [&](auto batch) {
    // This must come before the batch is erased, as it reads its number; a stale entry would make
    // `batches_.at` throw in `lay`.
    std::erase_if(open_, [&](const auto& open) { return open.second == batch->first; });
    if (batch->second.node) batch->second.node->free();
    return batches_.erase(batch);
  };
  for (auto batch = batches_.begin(); batch != batches_.end();) {
    const bool kept = away_from(batch->second.bounds, focus) <= range_;
    batch = kept ? std::next(batch) : drop(batch);
  }
  while (batches_.size() > MOST_BATCHES) {
    const auto far = std::ranges::max_element(
        batches_, {}, [&](const auto& batch) { return away_from(batch.second.bounds, focus); });
    drop(far);
  }
}

}  // namespace tess
