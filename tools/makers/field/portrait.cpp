/*
 * Draws a plant, triangle by triangle and without perspective, from several level directions into
 * one colour picture and one picture of normals and depth. For each view a fresh canvas takes the
 * plant's triangles and keeps the nearest sample that the leaf or bark picture doesn't cut away;
 * the canvas is then shrunk into that view's quarter. Light stays linear until that last step, as
 * averages of encoded colours would come out too dark. The leaf and bark pictures are read once,
 * before the first view.
 */
#include "field/portrait.hpp"

#include <map>

#include "kit/outputs.hpp"

namespace tess {

namespace {

constexpr int SIZE = 512, FINER = 2, QUARTER = SIZE / 2 * FINER;
// 10 of 512 rows stay empty at the foot of a canvas and become 5 empty rows in the finished
// quarter.
constexpr int EDGE = QUARTER / 50;  // a trunk that ends here doesn't show above the quarter below

// Of the plant's own pictures this share of the pixels is left where its portrait takes over. Their
// outline has then grown, as the leaves' material has it (wind_leaves.glsl).
constexpr int COARSER = 8;
constexpr double CUT = 0.5 / (1 + 0.22 * 3);
constexpr double SHADED = 0.95;  // by the leaves' shadows on each other, which a portrait hasn't

// What leaves and bark look like from there: linear light, read between the pixels.
class CoarsePicture {
 public:
  // Averages blocks of 8 by 8 pixels, alpha included; what is left over at the right and lower
  // edges is dropped. The sizes are declared before the pixels, whose count is worked out from
  // them.
  explicit CoarsePicture(const Image& picture)
      : width_(picture.width() / COARSER),
        height_(picture.height() / COARSER),
        pixels_(std::size_t(width_) * height_, Vec4(0.0)) {
    for (int y = 0; y < height_ * COARSER; ++y) {
      for (int x = 0; x < width_ * COARSER; ++x) {
        const Color shown = linear_light(picture.pixel(x, y));
        pixels_[std::size_t(y / COARSER) * width_ + x / COARSER] +=
            Vec4(shown.r, shown.g, shown.b, shown.a) / double(COARSER * COARSER);
      }
    }
  }

  Vec4 at(const Vec2& uv) const {
    // Pixel middles lie at halves, so uv 0 falls between the last pixel and the first: place -0.5,
    // corner -1, part 0.5. Adding width and height before the remainder keeps that -1 from giving
    // a negative index, and the picture repeats without a seam.
    const Vec2 place = uv * Vec2(width_, height_) - 0.5, corner = glm::floor(place), part = place - corner;
    const auto pixel = [&](int right, int down) {
      const int x = int(corner.x) + right + width_, y = int(corner.y) + down + height_;
      return pixels_[std::size_t(y % height_) * width_ + x % width_];
    };
    return glm::mix(glm::mix(pixel(0, 0), pixel(1, 0), part.x), glm::mix(pixel(0, 1), pixel(1, 1), part.x),
                    part.y);
  }

 private:
  int width_, height_;
  std::vector<Vec4> pixels_;
};

struct Pixel {
  Vec3 light{0.0}, normal{0.0};
  double depth = -INF;
};

class Canvas {
 public:
  Canvas(const Vec3& middle, const Vec2& room, int view)
      : middle_(middle), room_(room), aside_(Portrait::aside(view)), ahead_(cross(aside_, UP)) {}

  void add(const Form::Corner* corners, const CoarsePicture& picture) {
    Vec3 at[3];  // pixels across and down, metres towards the viewer
    for (int i = 0; i < 3; ++i) {
      const Vec3 away = corners[i].at - middle_;
      at[i] = {(dot(away, aside_) / room_.x + 0.5) * QUARTER, (0.5 - away.y / room_.y) * QUARTER,
               dot(away, ahead_)};
    }
    // Twice the area, with its sign. Dividing the shares by it cancels the sign, so triangles
    // count from both sides; those seen edge-on have almost none and are dropped before the
    // division.
    const double area = cross(Vec2(at[1]) - Vec2(at[0]), Vec2(at[2]) - Vec2(at[0]));
    if (std::abs(area) < 1e-6) return;
    const Vec3 low = glm::min(glm::min(at[0], at[1]), at[2]), high = glm::max(glm::max(at[0], at[1]), at[2]);
    for (int y = std::max(int(low.y), 0); y <= std::min(int(high.y), QUARTER - 1 - EDGE); ++y) {
      for (int x = std::max(int(low.x), 0); x <= std::min(int(high.x), QUARTER - 1); ++x) {
        const Vec2 here(x + 0.5, y + 0.5);
        double share[3];
        for (int i = 0; i < 3; ++i)
          share[i] = cross(Vec2(at[(i + 1) % 3]) - here, Vec2(at[(i + 2) % 3]) - here) / area;
        if (std::min({share[0], share[1], share[2]}) < 0) continue;
        Vec2 uv(0.0);
        Vec3 light(0.0), normal(0.0);
        double depth = 0;
        for (int i = 0; i < 3; ++i) {
          const Color lit = linear_light(corners[i].color);
          uv += corners[i].uv * share[i];
          light += Vec3(lit.r, lit.g, lit.b) * share[i];
          normal += corners[i].normal * share[i];
          depth += at[i].z * share[i];
        }
        Pixel& pixel = pixels_[std::size_t(y) * QUARTER + std::size_t(x)];
        if (depth <= pixel.depth) continue;
        uv -= glm::floor(uv);
        const Vec4 shown = picture.at(uv);
        // The depth is written only past this test, so a hole in a leaf lets what is behind it
        // show, whichever is drawn first.
        if (shown.w < CUT) continue;
        normal = normalized(normal);
        pixel = {SHADED * light * Vec3(shown), {dot(normal, aside_), normal.y, dot(normal, ahead_)}, depth};
      }
    }
  }

  const Pixel& at(int x, int y) const { return pixels_[std::size_t(y) * QUARTER + std::size_t(x)]; }

 private:
  Vec3 middle_;
  Vec2 room_;
  Vec3 aside_, ahead_;
  std::vector<Pixel> pixels_ = std::vector<Pixel>(std::size_t(QUARTER) * QUARTER);
};

Color seen(const Vec3& light, double alpha) {
  const auto part = [](double energy) { return clamp(std::pow(energy, 1 / 2.2), 0, 1); };
  return {part(light.x), part(light.y), part(light.z), alpha};
}

// Squeezes -1 to 1 into 0 to 1. With DEEPEST at 5, a depth of 2.5 m becomes 0.75 and one of 0
// becomes 0.5; what lies beyond the range is clamped.
Color stored(const Vec3& normal, double depth) {
  const Vec3 part = 0.5 + 0.5 * normalized(normal);
  return {part.x, part.y, part.z, clamp(0.5 + 0.5 * depth / Portrait::DEEPEST, 0, 1)};
}

// Between the leaves stands the colour of leaves, or edges would turn dark in the distance.
void show(const Canvas& canvas, const Vec2& corner, Portrait& portrait) {
  Vec4 all(0.0);
  // The first pass sums the light of the drawn samples, the second writes the pixels and gives the
  // mean to those without a sample. The mean is taken before the loops, so what the second pass
  // adds changes nothing. The divisor of at least 1 covers an empty canvas.
  for (int pass = 0; pass < 2; ++pass) {
    const Vec3 mean = Vec3(all) / std::max(all.w, 1.0);
    for (int y = 0; y < SIZE / 2; ++y) {
      for (int x = 0; x < SIZE / 2; ++x) {
        Vec4 sum(0.0);
        Vec3 normal(0.0);
        double depth = 0;
        for (int i = 0; i < FINER * FINER; ++i) {
          const Pixel& pixel = canvas.at(FINER * x + i % FINER, FINER * y + i / FINER);
          if (pixel.depth == -INF) continue;
          sum += Vec4(pixel.light, 1);
          normal += pixel.normal;
          depth += pixel.depth;
        }
        all += sum;
        if (pass == 0) continue;
        const int column = int(corner.x * SIZE) + x, row = int(corner.y * SIZE) + y;
        // Alpha is the share of samples that were hit: 3 of 4 give 0.75. The colour is divided by
        // the hits alone, so gaps don't darken it.
        portrait.colors.set_pixel(column, row,
                                  seen(sum.w > 0 ? Vec3(sum) / sum.w : mean, sum.w / (FINER * FINER)));
        portrait.facing.set_pixel(column, row,
                                  sum.w > 0 ? stored(normal, depth / sum.w) : stored({0, 0, 1}, 0));
      }
    }
  }
}

}  // namespace

Vec3 Portrait::aside(int view) {
  // Half a turn shared by 3 views: 60 degrees apart, starting 0.3 radians (17 degrees) off the x
  // axis.
  const double angle = PI * view / VIEWS + 0.3;
  return {std::cos(angle), 0, std::sin(angle)};
}

Portrait Portrait::paint(const Form& plant, const Vec3& middle, const Vec2& room) {
  std::map<std::string, CoarsePicture> pictures;
  for (const Form::Surface& surface : plant.surfaces) {
    const std::string path = "assets/range_vegetation/" + surface.finish.name + ".png";
    const Image picture = Image::read(path);
    if (picture.empty()) give_up(path + " is missing");
    pictures.emplace(surface.finish.name, CoarsePicture(picture));
  }
  Portrait portrait{Image(SIZE, SIZE, Image::Format::RGBA), Image(SIZE, SIZE, Image::Format::RGBA)};
  for (int view = 0; view < VIEWS; ++view) {
    Canvas canvas(middle, room, view);
    for (const Form::Surface& surface : plant.surfaces)
      for (std::size_t i = 0; i + 2 < surface.corners.size(); i += 3)
        canvas.add(&surface.corners[i], pictures.at(surface.finish.name));
    show(canvas, corner(view), portrait);
  }
  return portrait;
}

}  // namespace tess
