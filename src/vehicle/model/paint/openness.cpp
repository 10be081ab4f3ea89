/*
 * Works out how much light reaches places on a vehicle and bakes the answer into vertex colours.
 * Surfaces are first collected as triangles in vehicle space, grouped by the ring they turn with.
 * look() then fixes the common box, its middle and its reach, and draws one depth picture per
 * light direction. at() compares a place with these pictures, and baked() asks it for the corners
 * of a surface while Cutter halves sides along which the light bends. So add() has to come before
 * look(), and look() before at() or baked(); without pictures the answer is 1.
 */
#include "vehicle/model/paint/openness.hpp"

#include <algorithm>
#include <array>
#include <functional>
#include <span>

#include "engine/render/instance.hpp"
#include "vehicle/model/common/painted_value.hpp"
#include "vehicle/model/paint/edges.hpp"

namespace tess {

// ---- What stands in the light

void Openness::add(const MeshSurface& surface, const Transform& pose, const std::optional<Transform>& ring) {
  if (surface.kind != MeshSurface::Kind::TRIANGLES) return;
  auto group = std::ranges::find(groups_, ring, &Group::ring);
  if (group == groups_.end()) group = groups_.insert(group, {ring, {}});

  // The coarsest form that will do.
  constexpr double ENOUGH = 0.05;  // m, a texel
  // The errors are in the surface's own measure: at a stretch of 2 one of 0.02 counts as 0.04 m
  // and passes. The last that passes wins, so the forms must be listed from fine to coarse.
  const double grown = stretch(pose);
  const std::vector<std::uint32_t>* coarse = nullptr;
  for (const MeshSurface::Reduced& form : surface.reduced)
    if (form.error * grown < ENOUGH) coarse = &form.indices;
  const std::size_t count = (coarse ? coarse->size() : surface.corner_count()) / 3 * 3;
  for (std::size_t i = 0; i < count; ++i)
    group->triangles.emplace_back(pose * surface.positions[coarse ? (*coarse)[i] : surface.corner(i)]);
}

Transform Openness::turned(const std::optional<Transform>& ring, int view) {
  constexpr double GOLDEN = 2.399963;  // radians: the steps never fall together
  if (!ring) return {};
  // Turns about the upright axis of the ring's frame. draw() and at() must pass the same view
  // number, or a place would be compared with a picture in which its own part stood at another
  // angle.
  return *ring * Transform{rotation(UP, GOLDEN * view), {}} * ring->rigid_inverse();
}

// ---- Looking

void Openness::look() {
  Box& box = space_;
  for (const Group& group : groups_) {
    for (const glm::vec3& point : group.triangles) {
      box.add(Vec3(point));
      if (!group.ring) continue;
      // A turning point sweeps a circle about the pivot, so the ends of that circle go into the
      // box. A point 3 m and 4 m beside the pivot adds places 5 m to either side.
      const Vec3 pivot = group.ring->origin;
      const double away = length(Vec2(point.x - pivot.x, point.z - pivot.z));
      box.add(pivot + Vec3(away, 0, 0)), box.add(pivot - Vec3(away, 0, 0));
      box.add(pivot + Vec3(0, 0, away)), box.add(pivot - Vec3(0, 0, away));
    }
  }
  if (box.empty()) return;
  middle_ = box.center();
  // Half the diagonal, so the square pictures hold the whole box from whatever side they are
  // drawn. A box of 6 by 2 by 3 m has a reach of 3.55 m, which makes a texel 7.1 / 224, about
  // 0.032 m.
  reach_ = length(box.size()) / 2 + 0.05;

  views_.resize(DIRECTIONS);
  for (int i = 0; i < DIRECTIONS; ++i) {  // evenly over the sphere, on a spiral
    const double y = 1 - 2 * (i + 0.5) / DIRECTIONS, out = std::sqrt(1 - y * y), turn = 2.399963 * i;
    const Basis facing_light = facing({-out * std::cos(turn), -y, -out * std::sin(turn)});
    views_[i] = {facing_light[0], facing_light[1], facing_light[2], {}};
    draw(views_[i], i);
  }
}

// Keeps, for each texel, how far towards the light the foremost surface lies.
void Openness::draw(View& view, int number) const {
  // The start value lies behind everything, so a texel that no triangle covers counts as open in
  // seen().
  view.nearest.assign(SIDE * SIDE, -1e9f);
  const double scale = SIDE / (2 * reach_);
  for (const Group& group : groups_) {
    const Transform turn = turned(group.ring, number);
    // From vehicle space to texels and metres.
    const auto row = [&](const Vec3& axis, double factor, double shift) {
      // Taking the turn into the axis leaves one dot product per picture axis and point.
      const Vec3 along = axis * turn.basis * factor;
      return glm::vec4(glm::vec3(along), float(dot(axis, turn.origin - middle_) * factor + shift));
    };
    const glm::vec4 across = row(view.right, scale, SIDE / 2.0), upward = row(view.up, scale, SIDE / 2.0),
                    toward = row(view.toward, 1, 0);
    for (std::size_t i = 0; i < group.triangles.size(); i += 3) {
      glm::vec3 p[3];
      for (int k = 0; k < 3; ++k) {
        const glm::vec4 point(group.triangles[i + k], 1.f);
        p[k] = {glm::dot(across, point), glm::dot(upward, point), glm::dot(toward, point)};
      }
      // Twice the signed area in texels. Its sign cancels in b and c below, so triangles of either
      // winding cast shade; those seen edge-on would divide by almost nothing.
      const float area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
      if (std::abs(area) < 1e-6f) continue;
      const auto texels = [](float a, float b, float c) {
        // Takes the texels whose centres lie between the ends: from 2.2 to 5.1 these are 2 to 4,
        // with centres at 2.5, 3.5 and 4.5.
        return std::pair(std::max(0, int(std::ceil(std::min({a, b, c}) - 0.5f))),
                         std::min(SIDE - 1, int(std::floor(std::max({a, b, c}) - 0.5f))));
      };
      const auto [left, right] = texels(p[0].x, p[1].x, p[2].x);
      const auto [low, high] = texels(p[0].y, p[1].y, p[2].y);
      for (int y = low; y <= high; ++y) {
        for (int x = left; x <= right; ++x) {
          const float px = float(x) + 0.5f - p[0].x, py = float(y) + 0.5f - p[0].y;
          const float b = (px * (p[2].y - p[0].y) - (p[2].x - p[0].x) * py) / area;
          const float c = ((p[1].x - p[0].x) * py - px * (p[1].y - p[0].y)) / area;
          if (b < 0 || c < 0 || b + c > 1) continue;
          float& nearest = view.nearest[y * SIDE + x];
          nearest = std::max(nearest, p[0].z + b * (p[1].z - p[0].z) + c * (p[2].z - p[0].z));
        }
      }
    }
  }
}

// ---- Asking

// Four texels mixed.
double Openness::seen(const View& view, const Vec3& place, double facing) const {
  // Within a texel a slanting surface lies at many distances.
  const double slant = std::sqrt(1 - std::min(facing * facing, 1.0)) / facing;
  // Keeps a surface from shading itself. With texels of 0.032 m and a facing of 0.6 the slant is
  // 0.8 / 0.6 = 1.33, and the tolerance about 0.072 m. Facing must be above 0, which at() sees to.
  const double tolerance = 0.03 + 2 * reach_ / SIDE * std::min(slant, 8.0);  // m
  const Vec3 away = place - middle_;
  const double scale = SIDE / (2 * reach_), x = dot(away, view.right) * scale + SIDE / 2.0 - 0.5,
               y = dot(away, view.up) * scale + SIDE / 2.0 - 0.5;
  const float depth = float(dot(away, view.toward) + tolerance);
  const int left = int(std::floor(x)), low = int(std::floor(y));
  double sum = 0;
  for (int i = 0; i < 4; ++i) {
    const int column = std::clamp(left + i % 2, 0, SIDE - 1), row = std::clamp(low + i / 2, 0, SIDE - 1);
    // The weights come from the unclamped texel, so the four still add up to 1 at the rim. At x =
    // 10.25 the columns 10 and 11 get 0.75 and 0.25. The answers are mixed, not the depths, which
    // softens the shadow's edge.
    const double weight = (i % 2 ? x - left : 1 - x + left) * (i / 2 ? y - low : 1 - y + low);
    if (view.nearest[row * SIDE + column] <= depth) sum += weight;
  }
  return sum;
}

// Light from below comes off the ground, and little of it from under the vehicle.
double Openness::over_ground(const Vec3& place, const Vec3& toward) const {
  if (toward.y >= 0) return 1;
  // Follows the ray down to the lowest level of the box. Where it lands within the box's outline
  // the light is 0.12, 0.45 m outside it is 0.56, and from 0.9 m on it is full.
  const Vec3 met = place + toward * (std::max(place.y - space_.low.y, 0.0) / -toward.y);
  const double outside = space_.distance({met.x, space_.low.y, met.z});
  return 0.12 + 0.88 * std::min(1.0, outside / 0.9);
}

double Openness::at(const Vec3& place, const Vec3& normal, const std::optional<Transform>& ring) const {
  double light = 0, most = 0;
  for (int i = 0; i < int(views_.size()); ++i) {
    const Transform turn = turned(ring, i);
    const double weight = dot(turn.direction(normal), views_[i].toward);
    if (weight <= 0) continue;
    most += weight;
    const Vec3 here = turn * place;
    light += weight * seen(views_[i], here, weight) * over_ground(here, views_[i].toward);
  }
  // Dividing by the sum of the weights makes the result independent of how many directions the
  // normal faces. A zero normal faces none and gets 1.
  return most > 0 ? light / most : 1;
}

// ---- Into the vertices

namespace {

struct Corner {
  Vec3 place, normal;  // the surface's own
  double open = 1;
  Vec2 own{1, 0};  // of a bead: its light, and the share that soot hides
};
using Triangle = std::array<Corner, 3>;

// Cuts triangles finer where the light changes fast.
class Cutter {
 public:
  // Answers a corner with the light that reaches it.
  using Light = std::function<Corner(const Vec3& place, const Vec3& normal, const Vec2& own)>;

  Cutter(Light light, bool beads)
      : corner_(std::move(light)), shortest_(beads ? 0.9 : 0.4), straight_enough_(beads ? 0.12 : 0.07) {}

  std::vector<Triangle> cut(std::vector<Triangle> triangles) const {
    constexpr int ROUNDS = 5;
    constexpr std::size_t ENOUGH = 100'000;  // triangles
    // The limit is tested before a round, so the last one may go beyond it, up to fourfold. A cut
    // triangle leaves two or more, so an equal count means that nothing was cut.
    for (int round = 0; round < ROUNDS && triangles.size() < ENOUGH; ++round) {
      std::vector<Triangle> finer;
      for (const Triangle& triangle : triangles) cut(triangle, finer);
      const bool done = finer.size() == triangles.size();
      triangles = std::move(finer);
      if (done) break;
    }
    return triangles;
  }

 private:
  Corner between(const Corner& a, const Corner& b, double share) const {
    return corner_(lerp(a.place, b.place, share), normalized(lerp(a.normal, b.normal, share)),
                   lerp(a.own, b.own, share));
  }

  // Where a side is halved, if it is. Neighbours decide alike about a common side, so no gaps open.
  std::optional<Corner> middle(const Corner& a, const Corner& b) const {
    constexpr double LONG = 1.2;  // m
    const double size = distance(a.place, b.place);
    if (size < shortest_) return {};
    // Drawing blends the light evenly along a side, so this asks how far that misses the truth.
    // Between 1.0 and 0.6 it shows 0.8; if 0.7 is measured, plates are halved, while beads let a
    // miss of 0.1 pass.
    const auto straight = [&](double share) {
      return std::abs(between(a, b, share).open - lerp(a.open, b.open, share)) < straight_enough_;
    };
    // Something narrow may darken a long side beside its middle.
    if (straight(0.5) && (size < LONG || (straight(0.25) && straight(0.75)))) return {};
    return between(a, b, 0.5);
  }

  void cut(const Triangle& t, std::vector<Triangle>& finer) const {
    std::array<std::optional<Corner>, 3> halves;  // of the side after each corner
    int cuts = 0;
    for (int k = 0; k < 3; ++k) cuts += (halves[k] = middle(t[k], t[(k + 1) % 3])).has_value();
    if (cuts == 0) {
      finer.push_back(t);
      return;
    }
    if (cuts == 3) {
      for (int k = 0; k < 3; ++k) finer.push_back({t[k], *halves[k], *halves[(k + 2) % 3]});
      finer.push_back({*halves[0], *halves[1], *halves[2]});
      return;
    }
    // With sides 0 and 2 cut and 1 whole, `first` ends at 2, so ab is the middle of side 2 and bc
    // that of side 0.
    int first = 0;  // with two cuts, the side that stays whole comes before it
    while (!halves[first] || (cuts == 2 && halves[(first + 2) % 3])) ++first;
    const Corner &a = t[first], &b = t[(first + 1) % 3], &c = t[(first + 2) % 3], &ab = *halves[first];
    finer.push_back({a, ab, c});
    if (cuts == 1) {
      finer.push_back({ab, b, c});
    } else {
      const Corner& bc = *halves[(first + 1) % 3];
      finer.push_back({ab, b, bc});
      finer.push_back({ab, bc, c});
    }
  }

  Light corner_;
  double shortest_;         // m, of sides that may be halved
  double straight_enough_;  // the change of light that a side may miss
};

MeshSurface surface_of(std::span<const Triangle> triangles, bool beads) {
  MeshSurface surface;
  for (const Triangle& triangle : triangles) {
    for (const Corner& corner : triangle) {
      surface.positions.push_back(corner.place);
      surface.normals.push_back(corner.normal);
      const double light = corner.open * corner.own.x;
      surface.colors.push_back({light, light, light, sooty_value(corner.own.y)});
      if (beads) surface.uv.push_back(corner.own);
    }
  }
  return surface;
}

// Marks its edges and adds its coarser forms. Those have no edges, and so vertices of their own.
void finish_steel(MeshSurface& surface, const Transform& pose) {
  MeshSurface coarse = surface;
  make_index(coarse);
  make_reduced(coarse, {.size = scale(pose)});
  mark_edges(surface);
  make_index(surface);
  if (coarse.reduced.empty()) return;
  const auto own = std::uint32_t(surface.positions.size());
  for (MeshSurface::Reduced& form : coarse.reduced)
    for (std::uint32_t& index : form.indices) index += own;
  const std::size_t corners = surface.indices.size();
  std::vector<MeshSurface::Reduced> reduced = std::move(coarse.reduced);
  coarse.tangents.assign(coarse.positions.size(), Vec4(0, 0, 0, 1));
  add_surface(surface, coarse);
  // add_surface() also brought the full triangles of the coarse copy. Cutting the list back leaves
  // its vertices for the reduced forms, whose indices were moved up by `own`: with 900 vertices
  // before, 5 becomes 905.
  surface.indices.resize(corners);
  surface.reduced = std::move(reduced);
}

}  // namespace

MeshSurface Openness::baked(const MeshSurface& surface, const Transform& pose,
                            const std::optional<Transform>& ring, Steel steel) const {
  const bool beads = steel == Steel::BEADS;
  const auto corner = [&](const Vec3& place, const Vec3& normal, const Vec2& own) {
    // The light is asked in vehicle space, while the corner stays in the surface's own.
    return Corner{place, normal, at(pose * place, pose.normal(normal), ring), own};
  };
  std::vector<Triangle> triangles;
  for (std::size_t i = 0; i + 2 < surface.corner_count(); i += 3) {
    Triangle& triangle = triangles.emplace_back();
    for (int k = 0; k < 3; ++k) {
      const std::uint32_t index = surface.corner(i + k);
      triangle[k] =
          corner(surface.positions[index], index < surface.normals.size() ? surface.normals[index] : UP,
                 beads ? surface.uv[index] : Vec2(1, 0));
    }
  }
  MeshSurface result = surface_of(Cutter(corner, beads).cut(std::move(triangles)), beads);
  if (beads)
    add_bead_forms(result, surface, pose, ring);
  else
    finish_steel(result, pose);
  return result;
}

// Beads bring their coarser forms along, the last of which is nothing.
void Openness::add_bead_forms(MeshSurface& result, const MeshSurface& surface, const Transform& pose,
                              const std::optional<Transform>& ring) const {
  make_index(result);
  for (const MeshSurface::Reduced& form : surface.reduced) {
    MeshSurface coarser = surface;
    coarser.indices = form.indices;
    // Otherwise the inner baked() would go through the same forms again, without end. A form with
    // no indices is passed on as it is, since an empty list would mean all vertices.
    coarser.reduced.clear();
    if (form.indices.empty())
      result.reduced.push_back(form);
    else
      add_reduced(result, baked(coarser, pose, ring, Steel::BEADS), form.error);
  }
}

}  // namespace tess
