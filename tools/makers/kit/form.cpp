/*
 * Collects painted triangles, one list of corners for each finish, and reworks them. Shells enter
 * through the first add, which smooths, colours and cuts them into triangles with the form's
 * current paint; the shape methods build a shell and pass it there. Finished forms enter through
 * the second add and keep their colours. Three corners in a row are one triangle, wound to face
 * outward, and the later steps count on that. Hiding and shading look at the triangles present at
 * the call, so they belong after the last part is added.
 */
#include "kit/form.hpp"

#include <algorithm>
#include <map>

#include "engine/core/geometry.hpp"
#include "engine/core/noise.hpp"
#include "kit/occlusion.hpp"

namespace tess {

namespace {

struct FaceShape {
  Vec3 normal;  // as long as its area
  double cosine(const FaceShape& other) const { return dot(normalized(normal), normalized(other.normal)); }
};

// Sums the cross products of a fan around the first point. The length grows with the area, a unit
// square giving 2, so larger faces weigh more when normals are smoothed.
Vec3 area_normal(const Shell& shell, const Shell::Face& face) {
  const Vec3& origin = shell.points[face.points[0]];
  Vec3 sum(0.0);
  for (int i = 2; i < face.size(); ++i)
    sum += cross(shell.points[face.points[i - 1]] - origin, shell.points[face.points[i]] - origin);
  return sum;
}

// Along the axis that the face looks to; the picture's u runs along x where it can.
Vec2 projected(const Vec3& at, const Vec3& normal) {
  const Vec3 n = glm::abs(normal);
  // Drops the axis with the largest share of the normal: a wall facing x takes u from z, a floor
  // takes x and z. The minus makes v grow downward on walls.
  if (n.x > n.y && n.x > n.z) return {at.z, -at.y};
  return n.y > n.z ? Vec2(at.x, at.z) : Vec2(at.x, -at.y);
}

}  // namespace

double mottled(const Vec3& at, double size) {
  static const Noise noise(77, {.frequency = 1, .octaves = 2});
  const Vec3 p = at / size;
  // Averages two flat slices through the noise, each mixing the axes a little, so that the pattern
  // varies along all three. A larger size gives broader patches.
  return 0.5 * (noise.at(p.x + 0.37 * p.z, p.y + 5) + noise.at(p.z - 0.29 * p.y + 11, p.x));
}

Paint Paint::colored(std::string_view hex) const {
  Paint result = *this;
  result.color = hex_color(hex);
  return result;
}

// A negative amount lightens.
Paint darker(const Paint& paint, double by) {
  Paint result = paint;
  result.color = by >= 0 ? paint.color.darkened(by) : paint.color.lightened(-by);
  return result;
}

// Coarser forms get fewer sides, but not below five unless fewer were asked for: 16 becomes 10 at
// MIDDLE and 6 otherwise, 6 becomes 5, and 4 stays 4.
int Form::sides(int full) const {
  const double share = detail == Detail::FULL ? 1 : detail == Detail::MIDDLE ? 0.6 : 0.4;
  return std::max(std::min(full, 5), int(std::round(full * share)));
}

Form::Surface& Form::surface(const Finish& finish) {
  for (Surface& known : surfaces)
    if (known.finish == finish) return known;
  return surfaces.emplace_back(Surface{finish, {}});
}

void Form::add(const Shell& shell, const Transform& pose) {
  // Without a finish nothing is added, and nothing is reported.
  if (!paint.finish) return;
  Vec3 low(INF), high(-INF);
  for (const Vec3& point : shell.points) {
    low = glm::min(low, point);
    high = glm::max(high, point);
  }
  const double size = length(pose.direction(high - low));
  // Small parts are left out of coarser forms. The diagonal is measured after the pose, so scaling
  // counts; FAR drops what is below `least`, MIDDLE only what is below a third of it.
  if (!full() && size < (detail == Detail::FAR ? least : least / 3)) return;

  std::vector<Vec3> normals;
  std::vector<std::vector<int>> users(shell.points.size());
  for (const Shell::Face& face : shell.faces) {
    for (int i = 0; i < face.size(); ++i) users[face.points[i]].push_back(int(normals.size()));
    normals.push_back(area_normal(shell, face));
  }
  const double flattest = std::cos(radians(shell.crease));
  // The normal of a point as one face sees it: the sum over the faces meeting there that turn from
  // it by no more than the crease angle. With a crease of 30 degrees the limit is 0.866, so the
  // right angles of a box, with a product of 0, stay sharp.
  const auto smooth = [&](int point, int face) {
    const Vec3 own = normalized(normals[face]);
    Vec3 sum(0.0);
    for (int other : users[point])
      if (dot(own, normalized(normals[other])) >= flattest) sum += normals[other];
    return normalized(sum);
  };

  Surface& target = surface(*paint.finish);
  const bool turned = pose.mirrors();
  for (int f = 0; f < int(shell.faces.size()); ++f) {
    const Shell::Face& face = shell.faces[f];
    // A face without area has no direction to light or project.
    if (length(normals[f]) < 1e-12) continue;
    Corner corners[4];
    for (int i = 0; i < face.size(); ++i) {
      const Vec3& own = shell.points[face.points[i]];
      const Vec3 at = pose * own;
      // Noise is taken at the placed position, so equal shells in different places get different
      // patches, while the uv below come from the shell's own space and move with it. A mottle of
      // 0.02 and noise of 0.5 give a factor of 1.01.
      const double patch = 1 + paint.mottle * mottled(at, 0.12);
      Color color{paint.color.r * patch, paint.color.g * patch, paint.color.b * patch, paint.color.a};
      // Only edge faces wear. A wear of 0.5 with noise of 0.2 mixes in 0.5 × 0.92 = 0.46 of the
      // bare colour.
      if (face.edge && paint.wear > 0)
        color = lerp(color, paint.bare, clamp(paint.wear * (0.7 + 1.1 * mottled(at, 0.04)), 0, 1));
      corners[i] = {at, pose.normal(smooth(face.points[i], f)),
                    projected(own, normals[f]) * paint.finish->repeat, color};
    }
    // A face of four becomes 0 1 2 and 0 2 3. A mirroring pose reverses the winding, so the last
    // two corners are swapped to keep the face outward.
    for (int i = 2; i < face.size(); ++i) {
      target.corners.push_back(corners[0]);
      target.corners.push_back(corners[turned ? i : i - 1]);
      target.corners.push_back(corners[turned ? i - 1 : i]);
    }
  }
}

// The part must not be this very form, whose lists would grow while they are read; place() goes
// through a fresh form for that reason.
void Form::add(const Form& part, const Transform& pose) {
  const bool turned = pose.mirrors();
  for (const Surface& from : part.surfaces) {
    Surface& target = surface(from.finish);
    const std::size_t first = target.corners.size();
    for (Corner corner : from.corners) {
      corner.at = pose * corner.at;
      corner.normal = pose.normal(corner.normal);
      target.corners.push_back(corner);
    }
    if (turned)
      for (std::size_t i = first; i < target.corners.size(); i += 3)
        std::swap(target.corners[i + 1], target.corners[i + 2]);
  }
}

void Form::box(const Vec3& size, const Transform& pose, double edge) {
  add(tess::box(size, bevel(edge)), pose);
}

void Form::rod(const Vec3& from, const Vec3& to, double radius, int count) {
  const double radii[] = {radius};
  const Vec3 path[] = {from, to};
  add(tess::tube({path[0], path[1]}, radii, {.sides = sides(count)}));
}

void Form::tube(const Path& path, double radius, int count, bool closed) {
  const double radii[] = {radius};
  add(tess::tube(path, radii, {.sides = sides(count), .closed = closed}));
}

void Form::lathe(std::initializer_list<Vec2> profile, const Transform& pose, int count) {
  add(tess::lathe(profile, sides(count)), pose);
}

void Form::slab(const Polygon& outline, double depth, const Transform& pose, double edge, int steps) {
  // A rounded edge of several steps keeps its given width; a single step goes through bevel().
  // Coarser forms always get one step.
  add(tess::slab(outline, depth, steps > 1 ? edge : bevel(edge), full() ? steps : 1), pose);
}

void Form::bolt(const Transform& pose, double radius) {
  // The head begins a little below the surface, by a tenth of the radius, so no gap shows under
  // it. It has six sides in full detail and five in coarser forms.
  lathe({{0, 0.62 * radius}, {0.8 * radius, 0.62 * radius}, {radius, 0.45 * radius}, {radius, -0.1 * radius}},
        pose, 6);
}

void Form::ring(const Transform& pose, double radius, double thickness, int count) {
  Path path;
  // The pose is applied to the path and not to the tube, so a scaling pose widens the ring but
  // leaves its thickness alone.
  for (const Vec2& p : circle(radius, sides(count))) path.push_back(pose * Vec3(p.x, 0, -p.y));
  tube(path, thickness, 8, true);
}

Box Form::bounds() const {
  // An empty form gives back a low of +INF and a high of −INF.
  Vec3 low(INF), high(-INF);
  for (const Surface& part : surfaces) {
    for (const Corner& corner : part.corners) {
      low = glm::min(low, corner.at);
      high = glm::max(high, corner.at);
    }
  }
  return {low, high};
}

void Form::place(const Transform& pose) {
  Form all(detail);
  all.add(*this, pose);
  surfaces = std::move(all.surfaces);
}

void Form::repaint(const Finish& finish, const std::function<Color(const Color&)>& change) {
  Surface all{finish, {}};
  for (Surface& part : surfaces) {
    for (Corner& corner : part.corners) {
      // The uv already contain the old finish's repeat, so it is divided out: from 2 to 6 they
      // grow by 3.
      corner.uv *= finish.repeat / part.finish.repeat;
      corner.color = change(corner.color);
      all.corners.push_back(corner);
    }
  }
  surfaces = {std::move(all)};
}

void Form::fill(const Vec3& size, bool standing) {
  const Box box = bounds();
  // The form needs some extent along each axis, as a flat one would divide by zero. The middle, or
  // the middle of the base when standing, is moved to the origin before scaling and so stays
  // there.
  const Vec3 factors = size / (box.high - box.low);
  Vec3 middle = (box.low + box.high) * 0.5;
  if (standing) middle.y = box.low.y;
  place(scaled(factors) * at(-middle));
}

void Form::drop_hidden(std::span<const Transform> beside) {
  constexpr int ROWS = 7;  // of places on each triangle that are looked for
  std::vector<glm::vec3> corners;
  for (const Surface& part : surfaces) {
    // The copies beside it only stand in the way; their own triangles are not tested or kept.
    for (const Corner& corner : part.corners) corners.emplace_back(corner.at);
    for (const Transform& pose : beside)
      for (const Corner& corner : part.corners) corners.emplace_back(pose * corner.at);
  }
  const Occlusion world(std::move(corners), false);
  const auto seen = [&](const Corner& a, const Corner& b, const Corner& c) {
    const Vec3 normal = normalized(cross(b.at - a.at, c.at - a.at));
    for (int i = 0; i < ROWS; ++i) {
      for (int j = 0; i + j < ROWS; ++j) {
        // Rows of 7, 6 and so on down to 1 make 28 places. The largest u + v is 6.6 / 7, so all
        // lie inside the triangle. One place that is seen keeps it whole.
        const double u = (i + 0.3) / ROWS, v = (j + 0.3) / ROWS;
        if (world.seen(a.at + (b.at - a.at) * u + (c.at - a.at) * v, normal)) return true;
      }
    }
    return false;
  };
  for (Surface& part : surfaces) {
    std::vector<Corner> kept;
    for (std::size_t i = 0; i + 2 < part.corners.size(); i += 3)
      if (const Corner* t = &part.corners[i]; seen(t[0], t[1], t[2])) kept.insert(kept.end(), t, t + 3);
    part.corners = std::move(kept);
  }
}

void Form::shade(double strength, bool grounded) {
  std::vector<glm::vec3> corners;
  for (const Surface& part : surfaces)
    for (const Corner& corner : part.corners) corners.emplace_back(corner.at);
  const Occlusion world(std::move(corners), grounded);

  // Corners that meet see the same.
  std::map<std::array<int, 6>, double> known;
  // Position is rounded to 1/20000 and the normal to 1/20, so corners shared by triangles are
  // worked out once and get equal light. At a sharp edge the normals differ, and so may the light.
  // Strength 0.5 at an openness of 0.4 gives 0.7.
  const auto light_at = [&](const Corner& corner) {
    std::array<int, 6> place;
    for (int i = 0; i < 3; ++i) {
      place[i] = int(std::lround(corner.at[i] * 2e4));
      place[i + 3] = int(std::lround(corner.normal[i] * 20));
    }
    const auto [found, is_new] = known.try_emplace(place);
    if (is_new) found->second = lerp(1, world.open(corner.at, corner.normal), strength);
    return found->second;
  };
  for (Surface& part : surfaces) {
    for (Corner& corner : part.corners) {
      const double light = light_at(corner);
      corner.color = {corner.color.r * light, corner.color.g * light, corner.color.b * light, corner.color.a};
    }
  }
}

namespace {

// Shares of the six sides that a surface faces.
std::array<double, 6> sides_of(const Vec3& normal) {
  std::array<double, 6> shares{};
  // The squares of a unit normal add up to 1. For (0.6, −0.8, 0) the +x side, at 0, gets 0.36 and
  // the −y side, at 3, gets 0.64.
  for (int axis = 0; axis < 3; ++axis) shares[2 * axis + (normal[axis] < 0)] = normal[axis] * normal[axis];
  return shares;
}

// The mean light of what is seen from each side.
std::array<double, 6> light_of(const Form& form) {
  std::array<double, 6> sum{}, area{};
  for (const Form::Surface& part : form.surfaces) {
    for (std::size_t i = 0; i + 2 < part.corners.size(); i += 3) {
      const Form::Corner* t = &part.corners[i];
      const Vec3 face = cross(t[1].at - t[0].at, t[2].at - t[0].at);
      const auto shares = sides_of(normalized(face));
      double light = 0;
      // Green alone stands for brightness, in linear light so that the mean over areas is right.
      for (int k = 0; k < 3; ++k) light += linear_light(t[k].color).g / 3;
      for (int side = 0; side < 6; ++side) {
        sum[side] += light * shares[side] * length(face);
        area[side] += shares[side] * length(face);
      }
    }
  }
  // A side that nothing faces gets 0, which match_light() takes as nothing to compare.
  for (int side = 0; side < 6; ++side) sum[side] = area[side] > 0 ? sum[side] / area[side] : 0;
  return sum;
}

}  // namespace

// Brings this form's mean light from each side to that of the finer one. Both means are taken
// before any colour changes. Axes given as 0 are left alone, with a factor of 1.
void Form::match_light(const Form& finer, const Vec3& axes) {
  const auto wanted = light_of(finer), own = light_of(*this);
  for (Surface& part : surfaces) {
    for (std::size_t i = 0; i + 2 < part.corners.size(); i += 3) {
      Corner* t = &part.corners[i];
      const auto shares = sides_of(normalized(cross(t[1].at - t[0].at, t[2].at - t[0].at)));
      double factor = 0;
      for (int side = 0; side < 6; ++side)
        factor += shares[side] *
                  (axes[side / 2] != 0 && own[side] > 0 && wanted[side] > 0 ? wanted[side] / own[side] : 1);
      // Light that has to grow by 1.5 multiplies the stored colour by about 1.2. Values are capped
      // at 1, so very bright surfaces may fall short of the wanted mean.
      factor = std::pow(factor, 1 / 2.2);  // colours are as seen
      for (int k = 0; k < 3; ++k) {
        Color& color = t[k].color;
        color = {std::min(1.0, color.r * factor), std::min(1.0, color.g * factor),
                 std::min(1.0, color.b * factor), color.a};
      }
    }
  }
}

}  // namespace tess
