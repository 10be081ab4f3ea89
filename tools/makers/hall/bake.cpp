// The light in the hall, for every vertex.

#include <algorithm>
#include <map>
#include <thread>

#include "hall/shapes.hpp"
#include "kit/occlusion.hpp"

namespace tess::Hall {

namespace {

using Triangle = std::array<Form::Corner, 3>;

struct Source {  // a small piece of a window, or a lamp
  Vec3 at, toward;
  Vec3 light;
  double area = 0;  // m²; 0: a lamp
};

std::vector<Source> sources() {
  std::vector<Source> all;
  const Vec3 window{2.1, 2.4, 2.75}, sky{0.97, 1.07, 1.15}, lamp{70, 56, 39};
  // Splits a band of windows into pieces that each act as a point: 25 along the wall, 1.7 m each
  // (42.5 m together), in rows about 2 m high. The area follows from the rounded row count, so the
  // pieces still add up to the whole band.
  const auto glaze = [&](double x, const Span& span, double share) {
    const int rows = int(std::lround((span.high - span.low) / 2));
    const double area = 1.7 * (span.high - span.low) / rows;
    for (int i = 0; i < 25; ++i) {
      for (int row = 0; row < rows; ++row) {
        const double y = lerp(span.low, span.high, (row + 0.5) / rows);
        all.push_back({{x, y, (i - 12) * 1.7}, {-sign(x), 0, 0}, window * share, area});
      }
    }
  };
  // 0.06 m inside the wall's plane: clear of the sill, which add_window lets reach 0.05 m into the
  // room, and of the frames behind the plane.
  glaze(-HALF_WIDTH + 0.06, LEFT_WINDOWS, 1);
  glaze(HALF_WIDTH - 0.06, RIGHT_WINDOWS, 0.5);
  for (const double side : {-1, 1}) {
    for (int i = 0; i < 9; ++i)
      all.push_back({{side * ROOFLIGHT_X, HEIGHT - 0.12, (i - 4) * 4.7}, {0, -1, 0}, sky, 8.4});
    // The light sits 0.2 m below the lamp's place, under the shade, whose rim add_roof puts 0.1 m
    // below it; higher up the shade would block the lamp's own rays.
    for (const double x : LAMPS_X)
      for (int i = 0; i < BAYS; ++i)
        all.push_back({{side * x, LAMP_HEIGHT - 0.2, bay(i)}, {0, -1, 0}, lamp * (x < 10 ? 0.8 : 1.0)});
  }
  return all;
}

// Rays into the half space around +z, evenly.
std::vector<Vec3> directions(int count) {
  std::vector<Vec3> all;
  for (int i = 0; i < count; ++i) {
    // The square root gives the rays equal parts of a disc, and the golden angle spreads them
    // around it. Raised onto the half sphere they crowd towards +z as the cosine does, so a plain
    // count of free rays is already weighted by the angle at which light falls in.
    const double out = std::sqrt((i + 0.5) / count), angle = i * 2.39996323;
    all.push_back({out * std::cos(angle), out * std::sin(angle), std::sqrt(1 - out * out)});
  }
  return all;
}

// Holds what the lighting asks for: solid triangles, sources and a fixed set of rays. light_up and
// sun_picture use one object from several threads at once, so its methods must not change shared
// state.
class Daylight {
 public:
  explicit Daylight(std::vector<glm::vec3> solid) : hall_(std::move(solid), false) {}

  // What a white surface sends out there.
  Vec3 at(const Vec3& place, const Vec3& normal) const {
    // 12 mm off the surface, or rays could hit the triangle they start on. open takes its start as
    // given, so light_up and the floor's picture lift the point themselves.
    const Vec3 from = place + normal * 0.012;
    Vec3 light{0.0};
    for (const Source& source : sources_) {
      const Vec3 way = source.at - from;
      const double distance2 = dot(way, way), distance = std::sqrt(distance2);
      const Vec3 toward = way / distance;
      const double a = dot(normal, toward), b = -dot(source.toward, toward);
      if (a <= 0 || b <= 0) continue;
      // A window's share can't grow past a * b, however near the place, because the area is in the
      // divisor too; area / (PI * distance2) alone would run off to infinity. A rooflight of 8.4
      // m² straight above at 5 m gives 8.4 / 86.9, about 0.1. A lamp is a point with a narrow
      // beam: 30 degrees off its axis the 18th power leaves about 7.5 %.
      const double share = source.area > 0 ? a * b * source.area / (PI * distance2 + source.area)
                                           : a * std::pow(b, 18) / distance2;
      if (share < 1e-5 || blocked(from, toward, distance - 0.05)) continue;
      light += source.light * share;
    }
    const Vec3 around = lerp(Vec3{0.15, 0.14, 0.125}, Vec3{0.21, 0.23, 0.255}, 0.5 + 0.5 * normal.y);
    // Corners stay darker than their few neighbours can tell.
    return (light + around * (0.15 + 0.85 * open(from, normal))) * (0.4 + 0.6 * open(from, normal, 0.6));
  }

  Vec3 sun(const Vec3& place, const Vec3& normal) const {
    const double height = dot(normal, SUN);
    return height > 0 && sunlit(place + normal * 0.012, SUN) ? SUNLIGHT * height : Vec3{0.0};
  }

  // Whether light from there comes through a left window and past everything else.
  bool sunlit(const Vec3& from, const Vec3& sun) const {
    // Needs a direction of length 1 with sun.x below 0, towards the left wall. reach is then
    // metres along the ray to the wall's plane, where two cheap tests come before the costlier
    // ray.
    const double reach = (from.x + HALF_WIDTH) / -sun.x, high = from.y + reach * sun.y;
    if (high < LEFT_WINDOWS.low || high > LEFT_WINDOWS.high) return false;
    const double along = (from.z + reach * sun.z) / BAY;  // bays
    // Takes the windows' middles to lie at whole multiples of BAY from z = 0. With columns at (i -
    // BAYS / 2.0) * BAY that holds for an odd number of bays.
    if (std::abs(along - std::round(along)) * BAY > PANE / 2) return false;
    // The frames lie 0.25 m behind the wall's plane (-WALL + 0.05 in add_window), so the ray goes
    // on until it is 0.28 m behind it, measured along x.
    return !blocked(from, sun, reach + 0.28 / -sun.x);  // past the frames, too
  }

  double open(const Vec3& from, const Vec3& normal, double reach = 3.2) const {
    const Basis turn = shortest_turn(BACK, normal);
    int free = 0;
    for (const Vec3& ray : rays_) free += !blocked(from, turn * ray, reach);
    return free / double(rays_.size());
  }

 private:
  bool blocked(const Vec3& from, const Vec3& toward, double reach) const {
    return hall_.blocked(glm::vec3(from), glm::vec3(toward), float(reach));
  }

  Occlusion hall_;
  std::vector<Source> sources_ = sources();
  std::vector<Vec3> rays_ = directions(72);
};

bool glows(const Form::Surface& surface) {
  return surface.finish == GLOWING || surface.finish == PANES;
}

// Halves the longest side of every triangle until it is no longer than `cell` says of its middle.
void cut(Form& form, const std::function<double(const Vec3&)>& cell) {
  for (Form::Surface& surface : form.surfaces) {
    if (glows(surface)) continue;
    std::vector<Form::Corner> done;
    std::vector<Triangle> open;
    for (std::size_t i = 0; i < surface.corners.size(); i += 3)
      open.push_back({surface.corners[i], surface.corners[i + 1], surface.corners[i + 2]});
    while (!open.empty()) {
      const Triangle triangle = open.back();
      open.pop_back();
      int longest = 0;
      double most = 0;
      for (int i = 0; i < 3; ++i) {
        const double size = distance(triangle[i].at, triangle[(i + 1) % 3].at);
        if (size > most * 1.0001) {
          most = size;
          longest = i;
        }
      }
      // cell is asked at the middle of the side, not of the triangle: neighbours that share it as
      // their longest get the same answer and the same new corner. It must return more than 0, or
      // the halving wouldn't end.
      if (most <= cell((triangle[longest].at + triangle[(longest + 1) % 3].at) * 0.5)) {
        done.insert(done.end(), triangle.begin(), triangle.end());
        continue;
      }
      const Form::Corner &a = triangle[longest], &b = triangle[(longest + 1) % 3],
                         &c = triangle[(longest + 2) % 3];
      const Form::Corner middle{(a.at + b.at) * 0.5, normalized(a.normal + b.normal), (a.uv + b.uv) * 0.5,
                                lerp(a.color, b.color, 0.5)};
      open.push_back({a, middle, c});
      open.push_back({middle, b, c});
    }
    surface.corners = std::move(done);
  }
}

// Files keep linear light; a corner has the colour that stands for it.
Color kept(const Vec3& light) {
  // Light up to 2 fits, more is clamped. The root leaves finer steps to the dark: light 0.5 is
  // kept as the root of 0.25, which is 0.5. To get the light back, square and double it.
  return glow(glm::sqrt(glm::clamp(light * 0.5, 0.0, 1.0)));
}

// The floor takes its sun from a picture. Its alpha tells how freely a place lies, for all that it
// mirrors: what stands there hides the windows.
void light_up(const std::vector<Form*>& forms, const std::vector<Transform>& poses, const Form& floor,
              const Daylight& daylight) {
  struct Vertex {
    Vec3 at, normal;
    bool on_floor = false;
    Vec3 light{0.0};
    double free = 1;
  };
  std::vector<Vertex> vertices;
  std::map<std::array<int, 6>, std::size_t> known;
  // Pointers into the forms' own corners: no surface may gain or lose corners until the colours
  // are written at the end.
  std::vector<std::pair<Form::Corner*, std::size_t>> users;
  for (std::size_t f = 0; f < forms.size(); ++f) {
    for (Form::Surface& surface : forms[f]->surfaces) {
      for (Form::Corner& corner : surface.corners) {
        if (glows(surface)) {
          const Color light = linear_light(corner.color);
          corner.color = kept({light.r, light.g, light.b});
          continue;
        }
        const Vec3 at = poses[f] * corner.at, normal = normalized(poses[f].direction(corner.normal));
        // Places round to 2 mm and normals to steps of 0.05; x = 1.2345 m becomes 617. Corners
        // that agree in both share one vertex and its rays, while a hard edge keeps several, since
        // its normals differ. The first corner with a key decides whether the vertex counts as
        // floor.
        std::array<int, 6> key;
        for (int i = 0; i < 3; ++i) {
          key[i] = int(std::lround(at[i] * 500));
          key[i + 3] = int(std::lround(normal[i] * 20));
        }
        const auto [found, is_new] = known.try_emplace(key, vertices.size());
        if (is_new) vertices.push_back({at, normal, forms[f] == &floor});
        users.push_back({&corner, found->second});
      }
    }
  }
  constexpr std::size_t THREADS = 4;
  std::vector<std::thread> workers;
  for (std::size_t t = 0; t < THREADS; ++t) {
    workers.emplace_back([&, t] {
      // Each vertex is written by one worker alone, so no lock is needed, and the list doesn't
      // grow any more by now.
      for (std::size_t i = t; i < vertices.size(); i += THREADS) {
        Vertex& vertex = vertices[i];
        vertex.light = daylight.at(vertex.at, vertex.normal);
        if (vertex.on_floor)
          vertex.free = daylight.open(vertex.at + UP * 0.012, UP, 0.9);
        else
          vertex.light += daylight.sun(vertex.at, vertex.normal);
      }
    });
  }
  for (std::thread& worker : workers) worker.join();
  for (const auto& [corner, vertex] : users) {
    const Color paint = linear_light(corner->color);
    corner->color = kept(vertices[vertex].light * Vec3{paint.r, paint.g, paint.b});
    corner->color.a = vertices[vertex].free;
  }
}

// Rows of a picture, worked out by all processors.
void for_each_row(const Image& picture, const std::function<void(int y)>& paint) {
  constexpr int THREADS = 4;
  std::vector<std::thread> workers;
  for (int t = 0; t < THREADS; ++t) {
    workers.emplace_back([&, t] {
      for (int y = t; y < picture.height(); y += THREADS) paint(y);
    });
  }
  for (std::thread& worker : workers) worker.join();
}

Image sun_picture(const Daylight& daylight) {
  constexpr int WIDE = 384, LONG = 1152;
  constexpr double DISC = 0.008;  // the sun's, in morning haze: sine of its radius
  Image picture(WIDE, LONG, Image::Format::GREY);
  const std::vector<Vec3> rays = directions(8);
  const Basis turn = shortest_turn(BACK, SUN);
  for_each_row(picture, [&](int y) {
    for (int x = 0; x < WIDE; ++x) {
      const Vec2 share{(x + 0.5) / WIDE, (y + 0.5) / LONG};
      const Vec2 at = SUNNY.low + share * SUNNY.size();
      double lit = 0;
      // Eight points on the sun's disc, so a pixel takes one of nine values. They soften the
      // shadows with distance: 10 m behind an edge the blur is about 0.16 m wide (2 * 0.008 * 10).
      for (const Vec3& ray : rays)
        lit += daylight.sunlit({at.x, 0.01, at.y}, normalized(turn * Vec3{DISC * ray.x, DISC * ray.y, 1}));
      lit /= double(rays.size());
      picture.set_pixel(x, y, {lit, lit, lit});
    }
  });
  return picture;
}

Image floor_picture(const Daylight& daylight) {
  constexpr int WIDE = 192, LONG = 228;
  Image picture(WIDE, LONG, Image::Format::RGBA);
  for (int y = 0; y < LONG; ++y) {
    for (int x = 0; x < WIDE; ++x) {
      const Vec3 at{lerp(-HALF_WIDTH, HALF_WIDTH, (x + 0.5) / WIDE), 0.015,
                    lerp(-HALF_LENGTH, HALF_LENGTH, (y + 0.5) / LONG)};
      const double open = daylight.open(at, UP);
      picture.set_pixel(x, y, {open, open, open});
    }
  }
  return picture;
}

}  // namespace

FloorPictures bake(Plan& plan) {
  // Addresses of forms inside the plan, with their poses at the same index: nothing may be added
  // to its building or props until light_up has returned.
  std::vector<Form*> forms;
  std::vector<Transform> poses;
  const auto add = [&](Form& form, const Transform& pose = {}) {
    forms.push_back(&form);
    poses.push_back(pose);
  };
  for (Piece& piece : plan.building) add(piece.form);
  add(plan.floor);
  add(plan.deck);
  for (Prop& prop : plan.props) add(prop.form, pose_at(prop.at, {0, prop.yaw, 0}));

  // Collected before the cutting: the shape is the same with fewer triangles, and the size test
  // for standing needs them whole, as the pieces of a large wall could pass it.
  std::vector<glm::vec3> solid;
  std::vector<Box> standing;  // on the floor
  for (std::size_t f = 0; f < forms.size(); ++f) {
    for (const Form::Surface& surface : forms[f]->surfaces) {
      if (glows(surface)) continue;
      for (std::size_t i = 0; i < surface.corners.size(); i += 3) {
        Box box;
        for (int k = 0; k < 3; ++k) {
          const Vec3 at = poses[f] * surface.corners[i + k].at;
          solid.push_back(glm::vec3(at));
          box.add(at);
        }
        const Vec3 size = box.size();
        // Triangles that start low, rise more than 5 cm and measure less than 3.7 m each way: the
        // feet of things, but not the flat floor or long walls.
        if (box.low.y < 0.4 && size.y > 0.05 && std::max({size.x, size.y, size.z}) < 3.7)
          standing.push_back(box);
      }
    }
  }
  for (const Form::Surface& surface : plan.frames.surfaces)
    for (const Form::Corner& corner : surface.corners) solid.push_back(glm::vec3(corner.at));
  // Finer where something stands, so that it does not seem to float.
  const auto floor_cell = [&](const Vec3& at) {
    double away = 10;
    for (const Box& box : standing) {
      const Vec3 apart = glm::max(glm::max(box.low - at, at - box.high), 0.0);
      away = std::min(away, std::max(apart.x, apart.z));
    }
    // Cells of 0.42 m up to 0.35 m away from something, 1.02 m at 0.75 m, and the full 1.7 m from
    // about 1.2 m on.
    return clamp(0.42 + 1.5 * (away - 0.35), 0.42, 1.7);
  };
  cut(plan.floor, floor_cell);
  cut(plan.deck, [](const Vec3&) { return 0.8; });
  for (Piece& piece : plan.building) cut(piece.form, [](const Vec3& at) { return at.y < 7.5 ? 2.1 : 4.5; });
  for (Prop& prop : plan.props) cut(prop.form, [](const Vec3&) { return 0.8; });
  const Daylight daylight(std::move(solid));
  light_up(forms, poses, plan.floor, daylight);
  return {floor_picture(daylight), sun_picture(daylight)};
}

}  // namespace tess::Hall
