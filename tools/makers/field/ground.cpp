// The grain of the ground. Colours are given by the game: these pictures only say how
// much lighter or darker, warmer or cooler a spot is than all of it, with an even grey
// for "just so". All of them repeat.

#include <algorithm>
#include <vector>

#include "engine/core/random.hpp"
#include "field/field.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"

namespace tess {

namespace {

constexpr int SIZE = 1024;

// Colours and heights that repeat, painted stroke by stroke.
struct Field {
  std::vector<Vec3> color = std::vector<Vec3>(SIZE * SIZE, Vec3(1.0));
  std::vector<double> height = std::vector<double>(SIZE * SIZE, 0.0);

  static int place(int x, int y) { return (y & (SIZE - 1)) * SIZE + (x & (SIZE - 1)); }
};

// As bytes around the even grey.
Image relative(const Field& field) {
  Vec3 mean(0.0);
  for (auto& color : field.color) mean += color / double(SIZE * SIZE);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const Vec3 part = field.color[Field::place(int(uv.x * SIZE), int(uv.y * SIZE))] / mean * 0.5;
    return Color{clamp(part.x, 0, 1), clamp(part.y, 0, 1), clamp(part.z, 0, 1)};
  });
}

Image normals(const Field& field, double steepness) {
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const int x = int(uv.x * SIZE), y = int(uv.y * SIZE);
    auto height = [&](int dx, int dy) { return field.height[Field::place(x + dx, y + dy)]; };
    const Vec3 n = normalized(
        {(height(-1, 0) - height(1, 0)) * steepness, (height(0, 1) - height(0, -1)) * steepness, 1});
    return Color{0.5 + 0.5 * n.x, 0.5 + 0.5 * n.y, 0.5 + 0.5 * n.z};
  });
}

// Turf from above: blades lying over each other, the upper ones lighter. They spread from
// tussocks, which one still tells apart when blades are finer than pixels.
Field turf() {
  constexpr int TUSSOCKS = 14;  // across the picture
  Field field;
  Random random(501);
  const TileNoise noise(502), tussocks(503);
  constexpr int BLADES = 46'000;
  for (int i = 0; i < BLADES; ++i) {
    const double layer = double(i) / BLADES;
    const Vec2 root(random.real(0, SIZE), random.real(0, SIZE));
    const TileNoise::Nearest tussock = tussocks.nearest(root / double(SIZE), TUSSOCKS, TUSSOCKS);
    const double turn = std::atan2(tussock.away.y, tussock.away.x) + random.real(-1.1, 1.1);
    const double long_ = random.real(22, 62), wide = random.real(1.4, 3.4), bend = random.real(-0.5, 0.5);
    const double straw = smoothstep(-0.1, 0.7, noise.at(root / double(SIZE), 7, 2) + random.real(-0.5, 0.5));
    const Vec3 paint = lerp(Vec3(0.89, 1.03, 0.7), Vec3(1.22, 1.14, 0.82), straw) *
                       (lerp(0.42, 1.2, layer) * random.real(0.78, 1.22)) *
                       lerp(1.12, 0.78, smoothstep(0.15, 0.8, tussock.distance));
    for (double along = 0; along < long_; along += 0.7) {
      const double share = along / long_, angle = turn + bend * share;
      const Vec2 at = root + Vec2(std::cos(angle), std::sin(angle)) * along;
      const double half = wide * 0.5 * (1 - share * share);
      const Vec2 aside(-std::sin(angle), std::cos(angle));
      for (double across = -half; across <= half; across += 0.7) {
        const Vec2 spot = at + aside * across;
        const int place = Field::place(int(spot.x), int(spot.y));
        field.color[place] = paint * (0.72 + 0.4 * share + 0.1 * across / wide);
        field.height[place] = layer * 3 + share;
      }
    }
  }
  return field;
}

// Dry earth: crumbs, small stones that catch the light, fine cracks.
Field earth(std::uint32_t seed, double stones, double cracks) {
  Field field;
  const TileNoise noise(seed), crumbs(seed + 1), pebbles(seed + 2);
  for (int y = 0; y < SIZE; ++y) {
    for (int x = 0; x < SIZE; ++x) {
      const Vec2 uv = (Vec2(x, y) + 0.5) / double(SIZE);
      const Vec2 bent = uv + Vec2(noise.at(uv, 9), noise.at(uv + Vec2(0.3, 0.7), 9)) * 0.008;
      double height = 0.5 * noise.at(uv, 6, 3) + 0.3 * noise.at(uv, 60, 3);
      const auto clod = crumbs.nearest(bent, 26, 26);
      const double gap = clod.second - clod.distance;
      height -= cracks * smoothstep(0.12, 0.0, gap) * smoothstep(-0.1, 0.5, noise.at(uv, 4, 2));
      Vec3 color = Vec3(1, 1, 1) * (1 + 0.1 * noise.at(uv, 8, 3));
      color *= Vec3(1 + 0.03 * noise.at(uv, 5), 1, 1 - 0.05 * noise.at(uv, 5));

      for (const int grid : {15, 34, 70}) {
        const auto stone = pebbles.nearest(bent + Vec2(0.37 * grid, 0), grid, grid);
        const double radius = stone.number > 1 - stones ? lerp(0.12, 0.36, glm::fract(stone.number * 37)) : 0;
        if (stone.distance >= radius) continue;
        const double dome = std::sqrt(1 - std::pow(stone.distance / radius, 2));
        height += 2.6 * dome * 15 / grid;
        const double tone = 0.86 + 0.5 * glm::fract(stone.number * 91);
        color = Vec3(1.0, 0.99, 0.99) * tone * (0.8 + 0.3 * dome);
      }
      field.height[Field::place(x, y)] = height;
      field.color[Field::place(x, y)] = color;
    }
  }
  // Light from the upper left, and the little shade that corners have.
  const std::vector<Vec3> flat = field.color;
  for (int y = 0; y < SIZE; ++y) {
    for (int x = 0; x < SIZE; ++x) {
      auto height = [&](int dx, int dy) { return field.height[Field::place(x + dx, y + dy)]; };
      const double slope = height(2, 2) - height(-2, -2);
      const double hollow = (height(5, 0) + height(-5, 0) + height(0, 5) + height(0, -5)) / 4 - height(0, 0);
      field.color[Field::place(x, y)] =
          flat[Field::place(x, y)] * clamp(1 + 0.3 * slope - 0.24 * hollow, 0.35, 1.7);
    }
  }
  return field;
}

// Old concrete: stains that ran down, pores, hairline cracks. Near to white, as all
// finishes are.
Image concrete() {
  const TileNoise noise(535), pores(536), cracks(537);
  return painted(512, 512, Image::Format::RGB, [&](const Vec2& uv) {
    double light =
        0.86 + 0.07 * noise.at(uv, 4, 4) + 0.03 * noise.at(uv, 90, 2) + 0.05 * noise.at(uv, Cell{24, 3}, 2);
    const auto pore = pores.nearest(uv, 44, 44);
    if (pore.number > 0.7) light -= 0.2 * smoothstep(0.22, 0.08, pore.distance);
    const auto piece = cracks.nearest(uv + 0.02 * Vec2(noise.at(uv, 12), noise.at(uv + Vec2(0.5), 12)), 3, 3);
    light -=
        0.16 * smoothstep(0.012, 0.002, piece.second - piece.distance) * smoothstep(0, 0.4, noise.at(uv, 3));
    return Color{clamp(light * 1.01, 0, 1), clamp(light, 0, 1), clamp(light * 0.98, 0, 1)};
  });
}

}  // namespace

void make_ground() {
  const Field grass = turf(), soil = earth(510, 0.34, 0.9), gravel = earth(520, 0.62, 0.1);
  const Image grass_photo = relative(grass), soil_photo = relative(soil);
  save_photo("assets/biomes/battlefield/grass.jpg", grass_photo);
  save_photo("assets/biomes/battlefield/soil.jpg", soil_photo);
  save_photo("assets/biomes/battlefield/grass_normal.jpg", normals(grass, 0.3));
  save_photo("assets/biomes/battlefield/soil_normal.jpg", normals(soil, 0.5));
  save_picture("assets/finish/compacted-road.png", relative(gravel));
  save_picture("assets/finish/concrete.png", concrete());
  // Both in one, for machines that can only afford one.
  save_picture("assets/biomes/battlefield/grain.png",
               painted(512, 512, Image::Format::RGB, [&](const Vec2& uv) {
                 auto grey = [&](const Image& photo) {
                   double sum = 0;
                   for (int i = 0; i < 4; ++i)
                     sum += photo.pixel(int(uv.x * SIZE) - i % 2, int(uv.y * SIZE) - i / 2).g / 4;
                   return sum;
                 };
                 return Color{grey(grass_photo), grey(soil_photo), 0.5};
               }));

  const TileNoise patches(530);
  save_picture("maps/border_town/finish/grass_variation.png",
               painted(256, 256, Image::Format::GREY, [&](const Vec2& uv) {
                 const double light = clamp(0.5 + 0.42 * patches.at(uv, 5, 4), 0, 1);
                 return Color{light, light, light};
               }));
}

// Heaps of clouds: round knolls on each other, large ones first, with clear sky between
// the groups. Red is the whole, green its finest edges.
void make_clouds() {
  const TileNoise groups(540), knolls(541), edges(542), bend(543);
  save_picture("assets/sky/clouds.png", painted(512, 512, Image::Format::RGB, [&](const Vec2& uv) {
                 const Vec2 bent = uv + 0.012 * Vec2(bend.at(uv, 10, 3), bend.at(uv + Vec2(0.5), 10, 3));
                 double heap = 0, strength = 0.5;
                 for (int across = 8; across <= 64; across *= 2, strength *= 0.5)
                   heap += strength *
                           (1 - 1.25 * knolls.nearest(bent + Vec2(0.13 * across), across, across).distance);
                 const double group = groups.at(uv, 5, 1);
                 const double edge = 0.5 + 0.5 * edges.at(bent, 48, 3);
                 return Color{clamp(0.5 + 0.62 * group + 0.75 * (heap - 0.42), 0, 1), clamp(edge, 0, 1), 0};
               }));
}

}  // namespace tess
