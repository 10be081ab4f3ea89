/*
 * Draws marks of hits as instances of one quad in a single batch of fixed size. Every place in the
 * batch is either listed in free_ and hidden, or held by one entry of marks_. All marks live
 * equally long and are added at the back, so marks_ stays sorted by end; expiry, fading and
 * replacement of the oldest rely on this order. add_mark() takes a place, while wipe() and frame()
 * give places back.
 */
#include "effects/impact_marks.hpp"

#include "effects/showable.hpp"

#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr int MOST[] = {0, 34, 60, 100};     // by the level of marks
constexpr double LIFE[] = {15, 22, 31, 45};  // s
constexpr double FADE_PAUSE = 0.075, LAST_SECONDS = 4;
constexpr double LIFT = 0.014;  // m above the surface
constexpr Transform HIDDEN{Basis(0.0), Vec3(0.0)};

// What the effect draws.
enum Pattern { STAIN, CRATER, CHIPPED, RING };

Pattern pattern(const ImpactMarks::Impact& impact) {
  using Family = ImpactMarks::Family;
  switch (impact.surface) {
    case SurfaceKind::SOIL:
    case SurfaceKind::SAND:
    case SurfaceKind::GRASS:
      return impact.family == Family::BURST ? CRATER : STAIN;
    case SurfaceKind::ROAD:
    case SurfaceKind::MASONRY:
      return CHIPPED;
    default:
      return impact.family == Family::JET || impact.family == Family::SCAB ? RING : STAIN;
  }
}

// Lies in the surface, its length along the flight.
Basis frame_of(const ImpactMarks::Impact& impact, const Vec3& normal) {
  Vec3 along = slide(impact.direction, normal);
  // A hit almost along the normal leaves no usable direction; for unit vectors the limit is about
  // 6 degrees. UP replaces it, or BACK on nearly level surfaces, where UP would vanish too.
  if (length_squared(along) < 0.01) along = slide(std::abs(normal.y) >= 0.93 ? BACK : UP, normal);
  along = normalized(along);
  return {cross(along, normal), along, normal};
}

}  // namespace

ImpactMarks::ImpactMarks()
    : most_(MOST[Graphics::level(Graphics::MARKS)]), life_(LIFE[Graphics::level(Graphics::MARKS)]) {
  MaterialRef material = Material::make(Effect::named("effects/impact_mark"));
  material->name = "Impact mark";
  material->mixing = Material::Mixing::ALPHA;
  material->priority = -6;
  batch_ = InstanceSet::make(Mesh::make(Shapes::quad({1, 1}), material));
  batch_->resize(most_);
  // Counts down so that place 0 ends up at the back of free_ and is taken first.
  for (int i = most_; i-- > 0;) {
    batch_->set_pose(i, HIDDEN);
    free_.push_back(i);
  }
  add<BatchNode>("Impact marks", batch_).shadow = Casting::OFF;
}

void ImpactMarks::add_mark(const Impact& impact, double size) {
  // With no places at all this must return early, or release_oldest() would take the front of an
  // empty list.
  if (most_ == 0 || impact.surface == SurfaceKind::WATER) return;
  if (impact.machine_gun && impact.surface == SurfaceKind::GRASS) return;
  // Written as a negation so that a NaN size is refused as well.
  if (!showable(impact.point, impact.normal, impact.direction) || !(size > 0)) return;
  const Vec3 normal = normalized(impact.normal);
  if (normal == Vec3(0.0)) return;
  // Used and free places add up to most_, so after this free_ has at least one to give.
  if (int(marks_.size()) >= most_) release_oldest();

  const int place = free_.back();
  free_.pop_back();
  marks_.push_back({place, clock_ + life_});
  size = std::min(size, 6.0);
  const double longer = impact.ricochet ? 2.4 : impact.family == Family::DART ? 1.42 : 1;
  batch_->set_pose(place, Transform{frame_of(impact, normal), impact.point + normal * LIFT} *
                              scaled({size, size * longer, 1}));
  batch_->set_color(place, Surfaces::profile(impact.surface).mark);
  // Derived from the position, so a hit at the same point gets the same seed.
  const double seed = remainder(length(impact.point) * 9.734, TAU);
  batch_->set_custom(place, {1, double(pattern(impact)), seed, 0});
}

void ImpactMarks::wipe(const Vec3& point, double reach) {
  std::erase_if(marks_, [&](const Mark& mark) {
    // Reads the place's pose, so the distance has to be taken before release() hides it.
    const bool there = distance(batch_->pose(mark.place).origin, point) < reach;
    if (there) release(mark);
    return there;
  });
}

void ImpactMarks::release(const Mark& mark) {
  batch_->set_pose(mark.place, HIDDEN);
  free_.push_back(mark.place);
}

void ImpactMarks::release_oldest() {
  release(marks_.front());
  marks_.pop_front();
}

void ImpactMarks::frame(double seconds) {
  clock_ += seconds;
  while (!marks_.empty() && marks_.front().end <= clock_) release_oldest();
  if (clock_ < next_fade_) return;
  next_fade_ = clock_ + FADE_PAUSE;
  for (Mark& mark : marks_) {
    const double left = mark.end - clock_;
    // Marks behind this one end no sooner, so none of them fades yet. With 1 s left, a mark is at
    // 0.25.
    if (left >= LAST_SECONDS) return;
    Vec4 numbers = batch_->custom(mark.place);
    numbers.x = left / LAST_SECONDS;
    batch_->set_custom(mark.place, numbers);
  }
}

}  // namespace tess
