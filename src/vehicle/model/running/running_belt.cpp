// How a running side runs: its belt over the ground, its wheels, and what of it is drawn anew.

#include <map>

#include "engine/core/polygon.hpp"
#include "engine/render/instance_set.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/tracks.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/common/seen.hpp"
#include "vehicle/model/running/running_side.hpp"
#include "vehicle/model/running/tracks_art.hpp"

namespace tess {

namespace {

// path_due picks among these by how the side is seen; a longer wait saves route work where nobody
// can tell.
constexpr double PATH_CLOSE = 0.047, PATH_SEEN = 0.094, PATH_FAR = 0.13;  // s between two looks at the ground
constexpr double RENDER_UNSEEN = 0.17, RENDER_FAR = 0.095;  // s between two drawings of the links
// Keeps the pitch in build_belt from a division by zero, and leaves four joined links from afar.
constexpr int FEWEST_LINKS = 16;
constexpr int JOINED_LINKS = 4;  // from afar so many are drawn as one

}  // namespace

// ---- The belt's way

Kernels::BeltRoute RunningSide::route(std::span<const Vec2> ground) const {
  const double pitch = Tracks::pitch_radius(track_thickness);
  // Kept between calls, and shared by all sides, to spare the allocation, so only one route may be
  // worked out at a time.
  static std::vector<Vec3> circles;  // z, y, radius of the pitch line
  circles.clear();
  const auto add_circle = [&](const Node3D& wheel, double radius) {
    circles.emplace_back(wheel.position().z, wheel.position().y, radius + pitch);
  };
  // Road wheels go first: belt_route tells them from the fixed ones only by their count, so the
  // order of these two loops matters.
  for (std::size_t i = 0; i < wheels.size(); ++i) add_circle(*wheels[i], road_radii[i]);
  for (const FixedWheel& wheel : fixed) add_circle(*wheel.pivot, wheel.radius);
  return Kernels::belt_route(circles, int(wheels.size()), ground, nominal_length_, belt.looseness);
}

void RunningSide::build_belt(const Dict& design) {
  // With no ground and nominal_length_ still 0 this gives the belt at rest. If it has no points,
  // links_ is never made, which is why callers of render_links ask has_belt() first.
  belt = route({});
  if (!has_belt()) return;
  const auto add_place = [&](const Vec3& at) {
    lateral_.emplace_back(at.z, centered_belt_ ? track_x : at.x);
  };
  for (const Node3D* wheel : wheels) add_place(wheel->position());
  for (const FixedWheel& wheel : fixed) add_place(wheel.pivot->position());
  // track_x_at searches this list by z, so it must be sorted.
  std::ranges::sort(lateral_, {}, &Vec2::x);

  nominal_length_ = belt.lengths.back();
  // A whole number of links has to close the loop, so the pitch yields: 14.2 m with shoes of 0.15
  // m gives 94.7, hence 95 links of 0.1495 m.
  link_count_ =
      std::max(FEWEST_LINKS, int(std::round(nominal_length_ / Tracks::shoe_length(design.dict("running")))));
  link_size = {track_width, track_thickness, nominal_length_ / link_count_};

  links_ = InstanceSet::make(TracksArt::shoe_mesh(track_style, arrangement_));
  BatchNode& view = add<BatchNode>("Linked track shoes", links_);
  Box box;
  for (const Vec2& point : belt.points) box.add(Vec3(track_x_at(point.x), point.y, point.x));
  // Set once, from the belt at rest; refresh_route leaves it alone, so the margin must take in the
  // belt's later movement.
  view.cull_box = box.grown(0.78);
  render_links();
}

// Interpolates between the wheels on either side of z, and beyond the outermost ones keeps their
// x. Wheels at z 1, x 1.2 and z 2, x 1.3 give 1.25 for z 1.5.
double RunningSide::track_x_at(double z) const {
  if (!lateral_tuned_ || lateral_.empty()) return track_x;
  const auto after = std::ranges::upper_bound(lateral_, z, {}, &Vec2::x);
  if (after == lateral_.begin()) return after->y;
  const Vec2 before = *std::prev(after);
  if (after == lateral_.end()) return before.y;
  const double span = after->x - before.x;
  // Two wheels at nearly the same z would make this a division by about zero.
  return span < 0.0001 ? after->y : lerp(before.y, after->y, (z - before.x) / span);
}

// Adds up time until the wait for this view has passed: with steps of 0.016 s, CLOSE answers true
// at the third call. A true answer starts the count again, so the caller should act on it.
bool RunningSide::path_due(double seconds, Seen seen) {
  if (!has_belt()) return false;
  path_tick_ += seconds;
  if (path_tick_ < (seen == Seen::CLOSE ? PATH_CLOSE : seen == Seen::WELL ? PATH_SEEN : PATH_FAR))
    return false;
  path_tick_ = 0;
  return true;
}

void RunningSide::refresh_route(std::span<const Vec2> ground) {
  Kernels::BeltRoute next = route(ground);
  if (next.points.empty()) return;
  // Taken over even when the outline hardly changes, since the next route() starts from the last
  // looseness.
  belt.lower = std::move(next.lower);
  belt.looseness = next.looseness;
  const auto near = [](const Vec2& a, const Vec2& b) { return distance(a, b) <= 0.0015; };
  // Shifts of up to 1.5 mm do not count, so a belt that hardly stirs is not drawn anew.
  if (std::ranges::equal(belt.points, next.points, near)) return;
  belt.points = std::move(next.points);
  belt.lengths = std::move(next.lengths);
  find_break();
  redraw_ = true;
}

// ---- Breaks

void RunningSide::set_break(const std::optional<Vec3>& point) {
  if (!has_belt()) return;
  // rupture_ keeps the place of the hit, break_point_ the nearest place on the present belt. The
  // first must outlive a change of route so that find_break can work out the second again.
  rupture_.reset();
  if (point) rupture_ = Vec2(point->z, point->y);
  find_break();
  render_links();
}

void RunningSide::find_break() {
  break_point_.reset();
  if (!rupture_) return;
  double nearest = INF;
  for (std::size_t i = 1; i < belt.points.size(); ++i) {
    const Vec2 at = nearest_on_segment(*rupture_, belt.points[i - 1], belt.points[i]);
    const double away = distance(at, *rupture_);
    if (away >= nearest) continue;
    nearest = away;
    break_point_ = at;
  }
}

bool RunningSide::track_gap(const Vec3& point) const {
  // Little more than one link to either side: 0.1575 m for a pitch of 0.15 m.
  return break_point_ && distance(Vec2(point.z, point.y), *break_point_) < link_size.z * 1.05;
}

// ---- Running

void RunningSide::animate(double speed, double seconds, double rolling) {
  fit_arms();
  const bool whole = has_belt() && !break_point_;
  // A whole belt turns the road wheels with it; without one, or with a broken one, they roll by
  // the ground's speed.
  const double way = speed * seconds, rolled = whole ? way : rolling * seconds;
  const auto turn = [](Node3D& wheel, double travel, double radius) {
    // Travel over radius is the angle in radians: 0.1 m on a wheel of 0.4 m is 0.25, or 14.3°.
    // fmod keeps the tilt from growing until it loses precision.
    if (travel != 0) wheel.set_tilt(std::fmod(wheel.angles().tilt - degrees(travel / radius), 360));
  };
  for (std::size_t i = 0; i < wheels.size(); ++i)
    if (!wrecked_.contains(int(i))) turn(*wheels[i], rolled, road_radii[i]);
  if (whole && std::abs(way) > 0.0001) {
    // A share of the belt's length, kept within −0.5 … 0.5: 0.49 and a step of 0.02 give −0.49,
    // the same place on the closed loop.
    phase_ = remainder(phase_ + way / nominal_length_, 1);
    for (const FixedWheel& wheel : fixed) turn(*wheel.pivot, way, wheel.radius);
    redraw_ = true;
  }
  // When deferred, time is only gathered here; batches and links stand still until flush_visuals
  // spends it in one go.
  if (deferred_)
    pending_ += seconds;
  else
    submit(seconds);
}

void RunningSide::flush_visuals() {
  if (pending_ > 0) submit(std::exchange(pending_, 0));
}

void RunningSide::submit(double seconds) {
  batch_delay_ -= seconds;
  if (batch_delay_ <= 0) {
    batch_delay_ = distant_ ? 0.08 : 0;
    refresh_batches();
  }
  if (!has_belt()) return;
  update_dirt();
  // Time counts towards the next drawing only while there is something to draw. redraw_ stays set
  // until render_links has run, so a drawing that is put off is not lost.
  if (!redraw_ && std::abs(dirt - dirt_drawn_) < 0.012 && std::abs(wetness - wetness_drawn_) < 0.03) return;
  render_tick_ += seconds;
  const Seen seen = seen_at(world_position());
  const bool far = distant_ || seen == Seen::FROM_FAR;
  if (render_tick_ < (seen == Seen::NOT ? RENDER_UNSEEN : far ? RENDER_FAR : 0)) return;
  render_tick_ = 0;
  render_links();
}

void RunningSide::render_links() {
  const int joined = distant_ ? JOINED_LINKS : 1;
  // From afar 96 links become 24, each four pitches long. The infinite break point stands for a
  // belt without a break.
  const Kernels::BeltShoes shoes{.count = link_count_ / joined,
                                 .size = link_size * Vec3(1, 1, joined),
                                 .phase = phase_,
                                 .break_point = break_point_.value_or(Vec2(INF)),
                                 .dirt = dirt,
                                 .wetness = wetness};
  const std::span<const Vec2> lateral(lateral_.data(), lateral_tuned_ ? lateral_.size() : 1);
  Kernels::shoe_buffer(belt, lateral, shoes, link_numbers_);
  links_->load(link_numbers_, true);
  dirt_drawn_ = dirt;
  wetness_drawn_ = wetness;
  redraw_ = false;
}

void RunningSide::set_distant_art(bool distant) {
  if (distant_ == distant) return;
  distant_ = distant;
  if (!has_belt()) return;
  links_->mesh =
      distant ? TracksArt::distant_shoe(track_style) : TracksArt::shoe_mesh(track_style, arrangement_);
  redraw_ = true;
}

// ---- Wheels: damage, dirt, and drawing equal ones together

std::vector<MeshNode*> RunningSide::meshes_of(const Node3D& wheel) const {
  std::vector<MeshNode*> meshes;
  for (Node* part : wheel.children())
    if (auto* mesh = dynamic_cast<MeshNode*>(part)) meshes.push_back(mesh);
  return meshes;
}

void RunningSide::set_wheel_damage(int wheel, bool wrecked) {
  if (wheel < 0 || wheel >= int(wheels.size()) || wrecked_.contains(wheel) == wrecked) return;
  if (wrecked)
    wrecked_.insert(wheel);
  else
    wrecked_.erase(wheel);
  const MaterialRef scorched = Geometry::material(hex_color("38312b"), 0.15, 0.9);
  for (MeshNode* mesh : meshes_of(*wheels[wheel])) {
    // A wrecked wheel leaves its batch to wear its own overlay. Visibility is the sign
    // refresh_batches goes by, so that call has to come after this loop.
    mesh->overlay = wrecked ? scorched : soil_;
    if (batched_.contains(mesh)) mesh->set_visible(wrecked);
  }
  refresh_batches();
}

void RunningSide::update_dirt() {
  if (!shows_dirt_) return;
  // The material is made once dirt first reaches 0.025. Wrecked wheels keep their scorched overlay
  // and get soil_ when they are mended.
  if (!soil_) {
    if (dirt < 0.025) return;
    soil_ = Material::make(Effect::named("vehicle/model/running/running_dirt"));
    soil_->mixing = Material::Mixing::ALPHA;
    for (std::size_t i = 0; i < wheels.size(); ++i) {
      if (wrecked_.contains(int(i))) continue;
      for (MeshNode* mesh : meshes_of(*wheels[i])) mesh->overlay = soil_;
    }
    for (const FixedWheel& wheel : fixed)
      for (MeshNode* mesh : meshes_of(*wheel.pivot)) mesh->overlay = soil_;
    for (const WheelBatch& batch : batches_) batch.view->overlay = soil_;
  }
  if (std::abs(dirt - soil_sent_.x) <= 0.006 && std::abs(wetness - soil_sent_.y) <= 0.006) return;
  soil_sent_ = {dirt, wetness};
  soil_->set("soil_load", dirt);
  soil_->set("wetness", wetness);
}

void RunningSide::build_batches() {
  std::vector<MeshNode*> all;
  const auto collect = [&](const Node3D& wheel) {
    for (MeshNode* mesh : meshes_of(wheel)) all.push_back(mesh);
  };
  for (const Node3D* wheel : wheels) collect(*wheel);
  for (const FixedWheel& wheel : fixed) collect(*wheel.pivot);
  std::vector<std::pair<MeshRef, std::vector<MeshNode*>>> groups;
  for (MeshNode* mesh : all) {
    // Compares references, not shapes: equal wheels meet here because merged_wheel and mesh_for
    // hand out the same cached mesh.
    auto group = std::ranges::find(groups, mesh->mesh, [](const auto& known) { return known.first; });
    if (group == groups.end()) group = groups.insert(group, {mesh->mesh, {}});
    group->second.push_back(mesh);
  }
  for (auto& [mesh, members] : groups) {
    if (members.size() < 2) continue;
    BatchNode& view = add<BatchNode>("Moving road wheel batch", InstanceSet::make(mesh));
    view.marks().set(ArtMarks::TURNS, true);
    view.instances->resize(int(members.size()));
    Box box;
    for (MeshNode* member : members) {
      member->set_visible(false);
      batched_.insert(member);
      box.add(transformed(mesh->bounds(), member->relative_to(*this)));
    }
    view.cull_box = box.grown(1.15);
    batches_.push_back({&view, std::move(members)});
  }
  refresh_batches();
}

// Copies the poses of hidden sources into the first slots without gaps: of five wheels with one
// wrecked, slots 0 to 3 are filled and four are drawn.
void RunningSide::refresh_batches() {
  for (const WheelBatch& batch : batches_) {
    int slot = 0;
    for (const MeshNode* source : batch.sources) {
      if (source->visible()) continue;  // wrecked: it is shown by itself
      const Transform pose = static_cast<const Node3D*>(source->parent())->pose() * source->pose();
      InstanceSet& instances = *batch.view->instances;
      if (instances.pose(slot) != pose) instances.set_pose(slot, pose);
      ++slot;
    }
    batch.view->instances->set_drawn(slot);
  }
}

}  // namespace tess
