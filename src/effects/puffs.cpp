/*
 * Works out on the processor the pictures that smoke, dust and fire share, and wraps them in
 * meshes. Balls or cells become a field of heights, `paint_relief` turns that into normals,
 * openness and alpha, and the result is kept in a static from the first call on. The outline is
 * measured from the finished heaps, so both are made together in `shared_heaps`. The mesh
 * functions share the pictures but make a new material each time, so inputs set on one don't reach
 * another.
 */
#include "effects/puffs.hpp"

#include <array>

#include "engine/core/noise.hpp"
#include "engine/core/random.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"

namespace tess::Puffs {

namespace {

// Heights on a square grid, and how they become a picture.
struct Relief {
  int side;
  bool repeats;
  std::vector<double> heights;

  Relief(int pixels, bool seamless)
      : side(pixels), repeats(seamless), heights(std::size_t(pixels * pixels)) {}
  double& at(int x, int y) { return heights[inside(y) * side + inside(x)]; }
  // Reading past the edge is allowed, and the blur and the slopes count on it: with a side of 256,
  // -1 becomes 255 if the relief repeats, otherwise 0. The second `%` is needed because -1 % 256
  // is -1 in C++.
  int inside(int i) const { return repeats ? (i % side + side) % side : std::clamp(i, 0, side - 1); }
};

// The mean over a square of 2 · reach + 1, first along the rows, then along the columns.
Relief blurred(Relief from, int reach) {
  for (int pass = 0; pass < 2; ++pass) {
    Relief to(from.side, from.repeats);
    for (int a = 0; a < from.side; ++a) {
      auto value = [&](int b) { return pass ? from.at(a, b) : from.at(b, a); };
      double sum = 0;
      for (int b = -reach; b <= reach; ++b) sum += value(b);
      // The sum slides along, so its cost doesn't grow with `reach`: with a reach of 1 it holds
      // places -1, 0 and 1 at b = 0, then takes in 2 and drops -1.
      for (int b = 0; b < from.side; ++b) {
        (pass ? to.at(a, b) : to.at(b, a)) = sum / (2 * reach + 1);
        sum += value(b + reach + 1) - value(b - reach);
      }
    }
    from = std::move(to);
  }
  return from;
}

// `steepness`: of the normals, for heights measured in half sides of the picture.
void paint_relief(Image& image, int left, int top, Relief& relief, double steepness, double openness,
                  const std::vector<double>& alpha) {
  Relief smooth = blurred(relief, 1), around = blurred(relief, relief.side / 12);
  // The two neighbours compared below are two pixels apart, 4 / side in half sides; dividing by
  // that gives side / 4.
  double slope = steepness * relief.side / 4.0;
  for (int y = 0; y < relief.side; ++y)
    for (int x = 0; x < relief.side; ++x) {
      Vec3 normal = normalized(Vec3((smooth.at(x - 1, y) - smooth.at(x + 1, y)) * slope,
                                    (smooth.at(x, y + 1) - smooth.at(x, y - 1)) * slope, 1));
      // A place level with its surroundings gets 0.55; with an openness of 2.2, one that stands
      // 0.1 higher gets 0.77.
      double open = 0.55 + openness * (relief.at(x, y) - around.at(x, y));
      image.set_pixel(
          left + x, top + y,
          {0.5 + 0.5 * normal.x, 0.5 + 0.5 * normal.y, clamp(open, 0, 1), alpha[y * relief.side + x]});
    }
}

struct Ball {
  Vec3 middle;
  double radius;
};

// A heap as seen from the front: one large ball and many small ones around and upon it.
std::vector<Ball> heap(Random& random) {
  std::vector<Ball> balls{{{0, 0, 0}, 0.5}};
  for (int i = 0; i < 60; ++i) {
    // The root spreads the balls evenly over the disc instead of crowding them in the middle.
    double angle = random.real(0, TAU), out = 0.58 * std::sqrt(random.real());
    double height = std::sqrt(std::max(0.36 - out * out, 0.0)) * random.real();
    balls.push_back({{out * std::cos(angle), out * std::sin(angle), height}, random.real(0.09, 0.3)});
  }
  return balls;
}

void paint_heap(Image& image, int left, int top, int side, Random& random, std::uint32_t seed) {
  const std::vector<Ball> balls = heap(random);
  const Noise bend_x(seed, {.frequency = 2.2, .octaves = 3}),
      bend_y(seed + 50, {.frequency = 2.2, .octaves = 3});
  Relief relief(side, false);
  std::vector<double> alpha(relief.heights.size());
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      Vec2 seen((x + 0.5) / side * 2 - 1, 1 - (y + 0.5) / side * 2);
      // The picture's edge lies at 0.8 in the heap's measure, so the large ball reaches 0.625 of
      // the way out before the noise bends its outline.
      Vec2 at = seen / 1.25 + 0.09 * Vec2(bend_x.at(seen.x, seen.y), bend_y.at(seen.x, seen.y));
      double height = 0, thickness = 0;
      for (const Ball& ball : balls) {
        double inside = ball.radius * ball.radius - length_squared(at - Vec2(ball.middle));
        if (inside <= 0) continue;
        double half = std::sqrt(inside);
        height = std::max(height, ball.middle.z + half);
        thickness += half;
      }
      relief.at(x, y) = height;
      double rim = 1 - smoothstep(0.86, 0.99, length(seen));
      // Density saturates: the large ball alone, 0.5 thick, gives about 0.53. `rim` falls to 0 at
      // 0.99 from the middle, so that balls that reach further aren't cut off hard at the edge.
      alpha[y * side + x] = (1 - std::exp(-1.5 * thickness)) * rim;
    }
  paint_relief(image, left, top, relief, 1, 2.2, alpha);
}

// Rounded cells whose middles lie on a jittered grid that repeats: 1 in a middle, 0 far away.
double cells(const Vec2& at, int across, const std::vector<Vec2>& jitter) {
  Vec2 place = at * double(across);
  int column = int(std::floor(place.x)), row = int(std::floor(place.y));
  double nearest = 2;
  // Nine cells are enough: with shifts from 0 to 1, a middle beyond them is at least a whole cell
  // away, where the result is 0 anyway.
  for (int y = row - 1; y <= row + 1; ++y)
    for (int x = column - 1; x <= column + 1; ++x) {
      const Vec2& shift = jitter[(y + across) % across * across + (x + across) % across];
      nearest = std::min(nearest, length_squared(Vec2(x, y) + shift - place));
    }
  return std::sqrt(std::max(1 - nearest, 0.0));
}

TextureRef make_billows() {
  constexpr int SIDE = 256;
  constexpr struct {
    int across;
    double height;
  } LAYERS[] = {{4, 0.62}, {9, 0.28}, {19, 0.1}};
  Relief relief(SIDE, true);
  Random random(129);
  for (auto& layer : LAYERS) {
    std::vector<Vec2> jitter(std::size_t(layer.across * layer.across));
    for (Vec2& shift : jitter) shift = {random.real(), random.real()};
    for (int y = 0; y < SIDE; ++y)
      for (int x = 0; x < SIDE; ++x)
        relief.at(x, y) += layer.height * cells(Vec2(x + 0.5, y + 0.5) / double(SIDE), layer.across, jitter);
  }
  auto [low, high] = std::minmax_element(relief.heights.begin(), relief.heights.end());
  // Copied before the loop, which overwrites the elements that `low` and `high` point at.
  const double base = *low, span = *high - *low;
  for (double& height : relief.heights) height = (height - base) / span;
  Image image(SIDE, SIDE, Image::Format::RGBA);
  const std::vector<double> heights = relief.heights;
  paint_relief(image, 0, 0, relief, 0.35, 1.2, heights);
  return Texture::make(std::move(image), {.filter = Texture::Filter::MIPMAPS, .repeat = true});
}

constexpr Vec2 CORNERS[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

// A square with its corners cut off as far as all four puffs leave them empty.
std::vector<Vec2> outline_of(const Image& heaps) {
  const int side = heaps.width() / 2;
  // Starting at 0.5 keeps the cuts of two neighbouring corners from crossing on the side they
  // share.
  double nearest[] = {0.5, 0.5, 0.5, 0.5};
  for (int y = 0; y < 2 * side; ++y)
    for (int x = 0; x < 2 * side; ++x) {
      if (heaps.pixel(x, y).a <= 0) continue;
      Vec2 at((x % side + 0.5) / side, (y % side + 0.5) / side);
      for (int i = 0; i < 4; ++i)
        nearest[i] = std::min(nearest[i], std::abs(at.x - CORNERS[i].x) + std::abs(at.y - CORNERS[i].y));
    }
  std::vector<Vec2> points;
  for (int i = 0; i < 4; ++i) {
    // Places with an equal sum of both distances from a corner lie on a diagonal, so the same cut
    // on both sides follows it. A margin stays, as pixels were measured at their centres: 0.4
    // becomes about 0.369.
    double cut = std::max(0.0, nearest[i] - 2.0 / 64);
    points.push_back(lerp(CORNERS[i], CORNERS[(i + 3) % 4], cut));
    points.push_back(lerp(CORNERS[i], CORNERS[(i + 1) % 4], cut));
  }
  return points;
}

struct Heaps {
  TextureRef picture;
  std::vector<Vec2> outline;
};

const Heaps& shared_heaps() {
  static const Heaps made = [] {
    // Read once: a change of the setting after the first call doesn't alter the picture.
    const int side = Graphics::level(Graphics::PARTICLES) == 0 ? 64 : 128;
    Image image(2 * side, 2 * side, Image::Format::RGBA);
    Random random(84);
    for (int i = 0; i < 4; ++i)
      paint_heap(image, i % 2 * side, i / 2 * side, side, random, std::uint32_t(84 + i));
    std::vector<Vec2> outline = outline_of(image);
    return Heaps{Texture::make(std::move(image), {.filter = Texture::Filter::MIPMAPS}), std::move(outline)};
  }();
  return made;
}

MaterialRef smoke() {
  MaterialRef material = Material::make(Effect::named("effects/puff"));
  material->name = "Puff";
  material->mixing = Material::Mixing::ALPHA;
  material->both_faces = true;
  // Phones pay dearly for reading depth.
  material->soft = Graphics::level(Graphics::EFFECTS) >= Graphics::MEDIUM && !RunFacts::has("android");
  material->set("heaps", heaps());
  return material;
}

}  // namespace

const TextureRef& heaps() {
  return shared_heaps().picture;
}

const TextureRef& billows() {
  static const TextureRef made = make_billows();
  return made;
}

const std::vector<Vec2>& outline() {
  return shared_heaps().outline;
}

// Walks along the points with the 25 shares i / 24; `next` is the end of the current stretch. It
// needs at least two points, in rising order of share; outside them the clamp holds the outermost
// factor. With (0, 0.2), (0.25, 1) and (1, 2), entry 12 has share 0.5, a third of the way through
// the second stretch, and becomes 1.33.
std::vector<double> growth(std::initializer_list<Vec2> points) {
  std::vector<double> even(25);
  const Vec2* next = points.begin() + 1;
  for (std::size_t i = 0; i < even.size(); ++i) {
    double share = double(i) / double(even.size() - 1);
    while (next + 1 < points.end() && next->x < share) ++next;
    even[i] = lerp(next[-1].y, next->y, clamp(inverse_lerp(next[-1].x, next->x, share), 0, 1));
  }
  return even;
}

MeshRef billboard(double size, bool additive) {
  MaterialRef material = smoke();
  if (additive) {
    material->set("heat", 3.0);
    material->set("cooling", 2.2);
    material->set("fire", 1.0);
    material->priority = 1;  // it shines through the dust that it throws up
  }
  return Mesh::make(Shapes::quad({size, size}), material);
}

MeshRef cloud(double size, int priority) {
  MaterialRef material = smoke();
  material->priority = priority;
  MeshSurface surface;
  for (const Vec2& place : outline()) {
    surface.positions.push_back(Vec3(place.x - 0.5, 0.5 - place.y, 0) * size);
    surface.normals.push_back(BACK);
    surface.uv.push_back(place);
  }
  // A fan around corner 0: six triangles for the eight points of `outline_of`, whose shape is
  // convex. Another number of points needs another limit here.
  for (std::uint32_t i = 1; i < 7; ++i)
    for (std::uint32_t corner : {0u, i, i + 1}) surface.indices.push_back(corner);
  return Mesh::make(std::move(surface), material);
}

MeshRef tongues(double size) {
  MaterialRef material = Material::make(Effect::named("effects/flame"));
  material->name = "Flame";
  material->mixing = Material::Mixing::ALPHA;
  material->both_faces = true;
  material->set("billows", billows());
  return Mesh::make(Shapes::quad({size, 1.62 * size}), material);
}

}  // namespace tess::Puffs
