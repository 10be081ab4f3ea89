// One picture of leaves for each kind of tree, in four quarters: three boughs, growing up from the
// middle of their lower edge, and leaves that cover everything. Boughs stand on nothing; models cut
// them out.

#include <algorithm>
#include <vector>

#include "engine/core/geometry.hpp"
#include "engine/core/random.hpp"
#include "field/field.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"

namespace tess {

namespace {

// Paints the leaf pictures and the two barks that the plant models wear. For each kind a Painter
// walks the four quarters of its Canvas in turn, and its single random stream decides every twig
// and leaf, so one more draw changes all that is painted after it. Strokes simply overwrite what
// lies below: whatever comes later is on top, which is why light rises with the order of painting.
// Only at the end does the Canvas halve the picture and turn coverage into alpha.
constexpr int SIZE = 512, FINE = 1024;  // painted at twice its size
constexpr double QUARTER = FINE / 2;

Vec3 light_of(const Color& color) {
  return {color.r, color.g, color.b};
}

class Canvas {
 public:
  // Nothing is painted yet where w is 0; a stroke sets w to 1, so w counts covered points when
  // pixels are summed.
  Canvas() : pixels_(std::size_t(FINE) * FINE, Vec4(0.0)) {}

  // What follows stays within one quarter, with a little room to the others. Places
  // run from 0 to 1 inside it, y down.
  void enter(int column, int row) { corner_ = Vec2(column, row) * QUARTER; }

  // A leaf from its stalk to its tip, folded along the middle.
  void leaf(const Vec2& from, const Vec2& to, double width, const Vec3& color) {
    const Vec2 along = (to - from) * QUARTER, start = from * QUARTER;
    const double size = length(along), half = width * QUARTER / 2;
    // Too short to be seen, and a length of zero would have no direction to divide by.
    if (size < 0.5) return;
    const Vec2 way = along / size, aside(-way.y, way.x);
    visit(Rect::of(std::vector<Vec2>{start, start + along}).grown(half + 1),
          [&](const Vec2& at, Vec4& pixel) {
            const Vec2 offset = at - start;
            const double share = dot(offset, way) / size, side = dot(offset, aside);
            if (share < 0 || share > 1) return;
            // The sine of a bent share puts the widest place at about 0.4 of the length, nearer to
            // the stalk than to the tip. The added 0.4 keeps the ends, where the sine is 0, from
            // thinning to nothing.
            const double edge = half * std::sin(PI * std::pow(share, 0.75)) + 0.4;
            if (std::abs(side) > edge) return;
            // One half is lighter than the other and the middle line lighter still, so that the
            // fold shows without any lighting.
            const double fold = side > 0 ? 1.1 : 0.86, rib = std::abs(side) < 0.7 ? 1.12 : 1;
            pixel = Vec4(color * (fold * rib * (0.9 + 0.2 * share)), 1);
          });
  }

  void twig(const Vec2& from, const Vec2& to, double from_width, double to_width, const Vec3& color) {
    const Vec2 start = from * QUARTER, along = to * QUARTER - start;
    // The lower bound keeps a twig of no length from dividing by zero; it becomes a dot.
    const double square = std::max(dot(along, along), 1e-6);
    // The room to paint in is measured by `from_width`, so the twig should not widen much towards
    // its end, or it would be cut off.
    visit(Rect::of(std::vector<Vec2>{start, start + along}).grown(from_width * QUARTER + 1),
          [&](const Vec2& at, Vec4& pixel) {
            const double share = clamp(dot(at - start, along) / square, 0, 1);
            const double half = lerp(from_width, to_width, share) * QUARTER / 2;
            // Measured to the nearest point of the line, so ends are round and consecutive pieces
            // join without a notch. At least 0.6 is kept as radius, or thin twigs would break into
            // dots.
            if (distance(at, start + along * share) < std::max(half, 0.6)) pixel = Vec4(color, 1);
          });
  }

  // Halved in size. Between the leaves stands the colour of leaves, or edges would
  // turn dark in the distance.
  Image finish() const {
    Vec4 all(0.0);
    for (auto& pixel : pixels_) all += pixel;
    // The bound matters for an empty canvas, which gets black instead of a division by zero.
    const Vec3 mean = Vec3(all) / std::max(all.w, 1.0);
    Image image(SIZE, SIZE, Image::Format::RGBA);
    for (int y = 0; y < SIZE; ++y) {
      for (int x = 0; x < SIZE; ++x) {
        Vec4 sum(0.0);
        for (int i = 0; i < 4; ++i) sum += pixels_[std::size_t(2 * y + i / 2) * FINE + 2 * x + i % 2];
        // Colour is averaged over the covered points alone, and coverage goes to alpha: with three
        // of four points painted, the colour is the mean of those three and alpha is 0.75.
        Vec3 color = sum.w > 0 ? Vec3(sum) / sum.w : mean;
        color = glm::clamp(color, 0.0, 1.0);
        image.set_pixel(x, y, {color.x, color.y, color.z, sum.w / 4});
      }
    }
    return image;
  }

 private:
  template <class F>
  void visit(const Rect& part, F&& change) {
    // Ten fine pixels stay empty along each side of a quarter, five in the finished picture, so
    // neighbours do not bleed into each other when the picture is shrunk. Models cut slightly
    // further inside than that.
    constexpr int MARGIN = 10;
    const int left = std::max(int(part.low.x), MARGIN),
              right = std::min(int(part.high.x) + 1, int(QUARTER) - MARGIN);
    const int top = std::max(int(part.low.y), MARGIN),
              bottom = std::min(int(part.high.y) + 1, int(QUARTER) - MARGIN);
    for (int y = top; y < bottom; ++y)
      for (int x = left; x < right; ++x)
        change(Vec2(x + 0.5, y + 0.5),
               pixels_[std::size_t(y + corner_.y) * FINE + std::size_t(x + corner_.x)]);
  }

  std::vector<Vec4> pixels_;
  Vec2 corner_{0.0};
};

struct Foliage {
  const char* name;
  Color young, old, bark;
  // An oak leaf of 0.095 is about 49 fine pixels long, or 24 in the finished picture, and 0.58 of
  // that wide.
  double leaf, slender;  // length of a leaf as a share of a quarter; its width against that
  bool needles = false;
};

Vec2 turned(const Vec2& v, double angle) {
  // As y runs down, a positive angle turns clockwise on the picture.
  return {v.x * std::cos(angle) - v.y * std::sin(angle), v.x * std::sin(angle) + v.y * std::cos(angle)};
}

class Painter {
 public:
  // The kind is kept by reference and has to outlive the painter.
  Painter(const Foliage& kind, std::uint64_t seed) : kind_(kind), random_(seed) {}

  Image paint() {
    for (int i = 0; i < 3; ++i) {
      // Boughs go to the upper left, upper right and lower left, the thicket to the lower right.
      // The models look for them in just these places.
      canvas_.enter(i % 2, i / 2);
      kind_.needles ? frond() : bough();
    }
    canvas_.enter(1, 1);
    thicket();
    return canvas_.finish();
  }

 private:
  Vec3 green(double light) {
    return lerp(light_of(kind_.old), light_of(kind_.young), random_.real()) *
           (light * random_.real(0.85, 1.15));
  }

  // `whole`: none where the quarter's edge would cut it off.
  void leaf_at(const Vec2& stalk, const Vec2& way, double size, double light, bool whole = true) {
    constexpr double EDGE = 0.025;
    const double length = kind_.leaf * size * random_.real(0.75, 1.2), half = 0.5 * length * kind_.slender;
    const Vec2 tip = stalk + way * length;
    // The room shrinks by half a leaf's width and by 0.025, or 12.8 fine pixels, which is more
    // than the canvas's empty margin of 10. A leaf that passes is therefore never clipped.
    const Rect room = Rect{Vec2(0.0), Vec2(1.0)}.grown(-EDGE - half);
    const Vec3 color = green(light);
    if (!whole || (room.contains(stalk) && room.contains(tip))) canvas_.leaf(stalk, tip, 2 * half, color);
  }

  // A twig that carries others, and leaves all along.
  void branch(const Vec2& from, const Vec2& way, double length, int depth) {
    constexpr int STEPS = 7;
    Vec2 at = from, heading = way;
    // Depth 2 gives 0.0198 of a quarter, about 10 fine pixels. Each step starts as wide as the
    // last one ended, down to 0.44 of this.
    const double thick = 0.011 * (depth + 1) * 0.6;
    for (int i = 0; i < STEPS; ++i) {
      heading = turned(heading, random_.real(-0.16, 0.16));
      const Vec2 next = at + heading * (length / STEPS);
      canvas_.twig(at, next, thick * (1 - 0.08 * i), thick * (0.92 - 0.08 * i), light_of(kind_.bark));
      // Six of the seven steps carry a side branch, left and right in turn, shorter towards the
      // end. A twig of depth 0 leaves 7 stalks, depth 1 leaves 7 + 6 * 7 = 49, and depth 2 leaves
      // 7 + 6 * 49 = 301.
      if (depth > 0 && i > 0)
        branch(next, turned(heading, (i % 2 ? 1 : -1) * random_.real(0.55, 0.95)),
               length * lerp(0.5, 0.24, i / double(STEPS)), depth - 1);
      at = next;
      leaves_.push_back({at, heading});
    }
  }

  void bough() {
    leaves_.clear();
    branch({0.5, 0.98}, {random_.real(-0.06, 0.06), -1}, 0.78, 2);
    // Stalks were gathered branch by branch. Unshuffled, light and overlap would follow the order
    // of growth, and whole branches would come out dark or bright.
    random_.shuffle(leaves_);
    const std::size_t count = leaves_.size();
    for (std::size_t i = 0; i < count; ++i) {
      const double light = lerp(0.62, 1.12, i / double(count));
      // Of 301 stalks about 180 get a leaf.
      if (!random_.chance(0.6)) continue;
      const int side = random_.chance(0.5) ? 1 : -1;
      leaf_at(leaves_[i].at, turned(leaves_[i].way, side * random_.real(0.2, 1.3)), 1, light);
    }
  }

  // Needles stand on both sides of every twig.
  void needled(const Vec2& from, const Vec2& to, double size, double light) {
    const Vec2 way = normalized(to - from);
    // A pair of needles for every 1/190 of a quarter, some 2.7 fine pixels.
    const int count = int(distance(from, to) * 190);
    for (int i = 0; i <= count; ++i) {
      const Vec2 at = lerp(from, to, i / double(std::max(count, 1)));
      for (int side : {-1, 1}) leaf_at(at, turned(way, side * random_.real(0.35, 0.95)), size, light);
    }
  }

  void frond() {
    const Vec2 root(0.5, 0.98), tip(0.5 + random_.real(-0.05, 0.05), 0.05);
    canvas_.twig(root, tip, 0.014, 0.004, light_of(kind_.bark));
    constexpr int TWIGS = 17;
    // A dark layer first, then a bright one over it, which gives the frond depth.
    for (int layer = 0; layer < 2; ++layer) {
      for (int i = 0; i < TWIGS; ++i) {
        const double share = (i + random_.real(-0.3, 0.3)) / TWIGS;
        const Vec2 from = lerp(root, tip, clamp(0.08 + 0.9 * share, 0, 1));
        // Twigs shorten towards the tip, and the smoothstep also shortens those next to the foot.
        const double reach =
            lerp(0.46, 0.1, share * share) * random_.real(0.75, 1.08) * smoothstep(-0.25, 0.12, share);
        for (int side : {-1, 1}) {
          const Vec2 to = from + turned({0, -1}, side * random_.real(0.75, 1.1)) * reach;
          needled(from, to, 1, layer ? random_.real(0.85, 1.15) : 0.6);
        }
      }
    }
    needled(lerp(root, tip, 0.6), tip, 0.9, 1.1);
  }

  void thicket() {
    // A needle covers about a sixteenth of what an oak leaf does, so many more are needed to close
    // the gaps.
    const int count = kind_.needles ? 22'000 : 5200;
    for (int i = 0; i < count; ++i) {
      const double angle = random_.real(0, TAU), light = lerp(0.5, 1.05, i / double(count));
      // Leaves may cross the edge here: the quarter has to be full right up to its margin.
      leaf_at({random_.real(), random_.real()}, {std::cos(angle), std::sin(angle)}, 0.8, light, false);
    }
  }

  struct Stalk {
    Vec2 at, way;
  };
  const Foliage& kind_;
  Random random_;
  Canvas canvas_;
  std::vector<Stalk> leaves_;
};

// Furrowed bark, upright; birches have it white with dark scars.
Image bark(bool white) {
  const TileNoise noise(white ? 560 : 550), scars(561);
  return painted(256, 256, Image::Format::RGB, [&](const Vec2& uv) {
    // Fewer cells down than across stretch the noise into upright furrows, and the small sideways
    // shift makes them waver.
    const double furrow = noise.at(uv + Vec2(0.02 * noise.at(uv, 8), 0), Cell{14, 4}, 3);
    if (!white) {
      const double light = 0.72 + 0.5 * furrow;
      return Color{clamp(light, 0, 1), clamp(0.95 * light, 0, 1), clamp(0.88 * light, 0, 1)};
    }
    const auto scar = scars.nearest(uv, 3, 18);
    // Height counts more than width, so scars lie flat; cells with a low number have none. In the
    // middle of a scar a quarter of the light is left.
    const double dark = scar.number > 0.45
                            ? smoothstep(0.5, 0.2, std::abs(scar.away.y) * 2.2 + std::abs(scar.away.x) * 0.6)
                            : 0;
    const double light = clamp((0.88 + 0.1 * noise.at(uv, Cell{3, 20}, 2)) * (1 - 0.75 * dark), 0, 1);
    return Color{light, 0.98 * light, 0.93 * light};
  });
}

}  // namespace

void make_foliage() {
  const Foliage kinds[] = {
      {"pine", hex_color("5f7440"), hex_color("34482c"), hex_color("55483a"), 0.05, 0.13, true},
      {"birch", hex_color("8a9a50"), hex_color("596f35"), hex_color("6b6355"), 0.072, 0.72},
      {"oak", hex_color("748741"), hex_color("435b2b"), hex_color("54493a"), 0.095, 0.58},
  };
  // The file names have to agree with the finishes that the models name, such as "oak_leaves". The
  // first letter sets the seed, so kinds keep their pictures when their order changes.
  for (auto& kind : kinds)
    save_picture(std::string("assets/range_vegetation/") + kind.name + "_leaves.png",
                 Painter(kind, 570 + kind.name[0]).paint());
  save_picture("assets/range_vegetation/bark.png", bark(false));
  save_picture("assets/range_vegetation/birch_bark.png", bark(true));
}

}  // namespace tess
