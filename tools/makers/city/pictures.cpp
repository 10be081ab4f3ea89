// The palette of walls: sixteen fields, each a bay of a façade or a stuff. The paint of the
// vertices tints them. And the grain of asphalt and paving, grey where all is as usual.

#include "city/city.hpp"
#include "kit/photo.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"

namespace tess::City {

namespace {

// Computes the wall picture, its normal map and four street pictures from formulas and noise, and
// saves them. For the walls, make_pictures finds the field a pixel lies in and builds a Bay for
// that one point, whose at() chooses the colour. Its methods lean on one another: glass fills
// windows and shop fronts, window serves brick too. relief reads the finished walls back, so a
// change of colour also changes the normals.
constexpr int FIELD = 256;

// A soft line. The edges go to smoothstep in falling order: with half 0.05 the result is 1 up to
// 0.048 from the middle and 0 from 0.058. Where x is stretched by a repeat count, the soft rim
// shrinks with it.
double band(double x, double middle, double half) {
  return smoothstep(half + 0.008, half - 0.002, std::abs(x - middle));
}
bool in(const Vec2& p, double left, double top, double right, double bottom) {
  return p.x > left && p.x < right && p.y > top && p.y < bottom;
}
Color grey(double light) {
  light = clamp(light, 0, 1);
  return {light, light, light};
}

struct Bay {
  const TileNoise& noise;
  Vec2 p;  // 0 … 1 from the top left

  double plaster() const {
    return 0.92 + 0.05 * noise.at(p, 5, 4) + 0.04 * noise.at(p, Cell{24, 2}, 2) -
           0.1 * smoothstep(0.9, 1.0, p.y);
  }
  Color glass(double left, double top, double right, double bottom) const {
    const Vec2 own((p.x - left) / (right - left), (p.y - top) / (bottom - top));
    // A mirror of the houses across the street, and of the sky above them. The paint of the wall
    // will tint it, so it is brighter and bluer here than it shall look.
    const double roofs = 0.62 + 0.1 * noise.at({p.x, 0.5}, 6, 2);
    // 1 above the roofs and 0 below, since y grows downwards. The share of own.x tilts the line:
    // with roofs at 0.62 it sinks to 0.62 on the left, but to 0.50 on the right.
    const double sky = smoothstep(roofs + 0.03, roofs - 0.03, own.y + 0.12 * own.x);
    return lerp(lerp(rgb(0x27343d), rgb(0x4a5a64), 1 - own.y), lerp(rgb(0xb4d2e6), rgb(0x7fa6c6), own.y),
                clamp(sky * 0.8 + 0.06 * noise.at(p, 9), 0, 1));
  }
  // A window in its frame, with a sill, in a plastered bay.
  Color window(double left, double top, double right, double bottom, int panes, bool curtains,
               bool shutters) const {
    // Sill and strip are settled first, as they reach further sideways than the frame. With bottom
    // at 0.72 the sill ends at 0.755 and the darker strip at 0.79.
    if (in(p, left - 0.05, bottom, right + 0.05, bottom + 0.035)) return grey(0.98);
    if (in(p, left - 0.05, bottom + 0.035, right + 0.05, bottom + 0.07)) return grey(0.6);
    if (in(p, left - 0.035, top - 0.035, right + 0.035, bottom)) {
      if (!in(p, left, top, right, bottom)) return grey(1.0);
      if (shutters) return lerp(rgb(0x6a6152), rgb(0x8d8270), glm::fract(p.y * 22) > 0.25 ? 1 : 0);
      // The added 0.5 puts a bar wherever x * panes is whole: two panes give bars at 0, 0.5 and 1.
      // The crossbar is measured in the field, not in the window.
      const double x = (p.x - left) / (right - left),
                   bar = std::max({band(glm::fract(x * panes + 0.5), 0.5, 0.09), band(x, 0, 0.04),
                                   band(x, 1, 0.04), band(p.y, top + 0.3 * (bottom - top), 0.012)});
      Color pane = glass(left, top, right, bottom);
      if (curtains && (x < 0.32 || x > 0.68)) pane = lerp(pane, rgb(0xc3b9a4), 0.55);
      pane = lerp(pane, rgb(0xcfc9ba), bar);
      return pane.darkened(0.4 * smoothstep(top + 0.06, top, p.y));
    }
    return grey(plaster());
  }
  Color shop() const {
    if (p.y < 0.2) return in(p, 0.04, 0.04, 0.96, 0.17) ? rgb(0x5d4a3b) : grey(plaster());
    if (in(p, 0.06, 0.23, 0.94, 0.86)) {
      const double bar = std::max(band(p.x, 0.5, 0.012), band(p.y, 0.36, 0.01));
      Color inside = glass(0.06, 0.23, 0.94, 0.86);
      if (p.y > 0.66 && noise.cell(int(p.x * 12), 4) > 0.45) inside = lerp(inside, rgb(0xa08a68), 0.5);
      return lerp(inside, rgb(0x4d4f4c), bar);
    }
    return p.y > 0.86 ? grey(0.62 + 0.05 * noise.at(p, 20, 2)) : grey(0.8);
  }
  Color door() const {
    if (!in(p, 0.27, 0.2, 0.73, 1.0)) return grey(plaster());
    if (!in(p, 0.31, 0.23, 0.69, 1.0)) return grey(0.95);
    if (p.y < 0.36) return glass(0.31, 0.23, 0.69, 0.36);
    const bool panel = in(p, 0.35, 0.42, 0.485, 0.92) || in(p, 0.515, 0.42, 0.65, 0.92);
    return panel ? rgb(0x4c3f33) : rgb(0x5e4e3f);
  }
  Color gate() const {
    if (!in(p, 0.08, 0.16, 0.92, 1.0)) return grey(plaster());
    return grey(0.5 + 0.12 * std::sin(p.y * 150) + 0.04 * noise.at(p, 7, 2));
  }
  Color curtain_wall() const {
    const double bar =
        std::max({band(glm::fract(p.x * 3 + 0.5), 0.5, 0.035), band(p.y, 0.0, 0.03), band(p.y, 0.72, 0.012)});
    if (p.y > 0.78) return lerp(rgb(0x4d5a60), rgb(0x9a9c98), bar);
    return lerp(glass(0, 0, 1, 0.72), rgb(0xa9aaa5), bar);
  }
  Color office() const {
    if (in(p, 0.03, 0.16, 0.97, 0.66)) {
      const double bar = std::max(band(glm::fract(p.x * 2 + 0.5), 0.5, 0.03), band(p.y, 0.16, 0.012));
      return lerp(glass(0.03, 0.16, 0.97, 0.66).darkened(0.3 * smoothstep(0.24, 0.16, p.y)), rgb(0xc8c6bd),
                  bar);
    }
    // The seam stands at the left edge alone, so bays side by side share one. The two steps
    // multiplied make a shadow under the glass: none at 0.66, about 0.12 at 0.72, none from 0.9.
    return grey(0.86 + 0.05 * noise.at(p, 6, 3) - 0.12 * band(p.x, 0, 0.012) -
                0.14 * smoothstep(0.66, 0.72, p.y) * smoothstep(0.9, 0.66, p.y));
  }
  Color brick() const {
    // Odd courses shift by half a brick, so x reaches 7.5. The % 7 gives the half brick at the
    // right edge the number of the one at the left, 0, and the wall can repeat sideways.
    const double y = p.y * 22, x = p.x * 7 + (int(y) % 2) * 0.5, own = noise.cell(int(x) % 7, int(y));
    const double joint =
        std::max(band(glm::fract(y + 0.5), 0.5, 0.09), band(glm::fract(x + 0.5), 0.5, 0.035));
    const Color wall = lerp(lerp(rgb(0xa87a64), rgb(0xcf9f86), own), rgb(0xd5cdbf), joint * 0.7);
    const Bay own_window{noise, p};
    // The cut-out must hold all that window draws: the frame begins at 0.165 and the strip under
    // the sill ends at 0.83, within 0.14 to 0.84. Plaster fills the remainder.
    return in(p, 0.2, 0.14, 0.8, 0.84) ? own_window.window(0.26, 0.2, 0.74, 0.76, 2, false, false) : wall;
  }
  Color stone() const {
    const double joint = std::max(band(glm::fract(p.y * 4 + 0.5), 0.5, 0.025),
                                  band(glm::fract(p.x * 2 + (int(p.y * 4) % 2) * 0.5 + 0.5), 0.5, 0.014));
    return grey(0.88 + 0.06 * noise.at(p, 9, 4) - 0.2 * joint);
  }

  Color at(int field) const {
    switch (field) {
      case WINDOW:
        return window(0.28, 0.2, 0.72, 0.72, 2, false, false);
      case CURTAINED:
        return window(0.28, 0.2, 0.72, 0.72, 2, true, false);
      case TALL_WINDOW:
        return window(0.26, 0.14, 0.74, 0.86, 2, true, false);
      case SHUTTERED:
        return window(0.28, 0.2, 0.72, 0.72, 2, false, true);
      case SHOP:
        return shop();
      case DOOR:
        return door();
      case GATE:
        return gate();
      case SMALL_WINDOW:
        return window(0.34, 0.3, 0.66, 0.6, 1, false, false);
      case GLASS:
        return curtain_wall();
      case OFFICE:
        return office();
      case PLAIN:
        return grey(0.93 + 0.05 * noise.at(p, 5, 4));
      case BRICK:
        return brick();
      case STONE:
        return stone();
      case ROOF:
        return grey(0.78 + 0.1 * noise.at(p, 40, 3));
      case METAL:
        return grey(0.93 + 0.04 * noise.at(p, 6, 3));
      default:
        return lerp(rgb(0xffe9b8), rgb(0xf0c47c), 0.5 + 0.5 * noise.at(p, 4, 2));
    }
  }
};

// What is dark lies deep: glass, joints.
Image relief(const Image& picture) {
  return painted(picture.width(), picture.height(), Image::Format::RGB, [&](const Vec2& uv) {
    const int x = int(uv.x * picture.width()), y = int(uv.y * picture.height());
    const auto height = [&](int dx, int dy) { return picture.pixel(x + dx, y + dy).luminance(); };
    // The normal leans away from the brighter side. Rows count downwards, so a brighter pixel
    // below gives a positive y, which means up in the picture. A flat spot becomes 0.5, 0.5, 1.
    const Vec3 n =
        normalized(Vec3((height(-1, 0) - height(1, 0)) * 0.8, (height(0, 1) - height(0, -1)) * 0.8, 1));
    return Color{0.5 + 0.5 * n.x, 0.5 + 0.5 * n.y, 0.5 + 0.5 * n.z};
  });
}

}  // namespace

void make_pictures() {
  const TileNoise noise(910), grains(911), slabs(912);
  const Image walls = painted(4 * FIELD, 4 * FIELD, Image::Format::RGB, [&](const Vec2& uv) {
    // Fields count row by row: uv (0.3, 0.6) gives place (1.2, 2.4), so field 2 * 4 + 1 = 9 at the
    // point (0.2, 0.4). Renumbering a field moves it in the picture.
    const Vec2 place = uv * 4.0;
    return Bay{noise, glm::fract(place)}.at(int(place.y) * 4 + int(place.x));
  });
  save_picture(KIT + "textures/architecture.png", walls);
  save_picture(KIT + "textures/architecture_normal.png", relief(walls));

  const auto street = [&](const std::string& name, auto light) {
    return std::pair(KIT + "textures/streets/" + name,
                     painted(512, 512, Image::Format::RGB, [&](const Vec2& uv) { return grey(light(uv)); }));
  };
  const auto asphalt = street("asphalt.jpg", [&](const Vec2& uv) {
    const auto crack =
        slabs.nearest(uv + 0.03 * Vec2(noise.at(uv, 8, 2), noise.at(uv + Vec2(0.5), 8, 2)), 3, 3);
    // A crack runs where the two nearest points are almost equally far: a difference of 0.004 is
    // full crack, 0.018 none. The second step keeps cracks to patches where the broad noise
    // exceeds 0.1.
    const double cracked =
        smoothstep(0.018, 0.004, crack.second - crack.distance) * smoothstep(0.1, 0.4, noise.at(uv, 4));
    return 0.5 + 0.07 * noise.at(uv, 5, 4) + 0.06 * noise.at(uv, 120, 2) - 0.2 * cracked;
  });
  const auto pavement = street("pavement.jpg", [&](const Vec2& uv) {
    const Vec2 place = uv * 4.0, own = glm::fract(place);
    // Each slab carries half a joint along its edges and its neighbour the other half, also across
    // the border when the picture repeats.
    const double joint = std::max(band(own.x, 0, 0.018) + band(own.x, 1, 0.018),
                                  band(own.y, 0, 0.018) + band(own.y, 1, 0.018));
    return 0.5 + 0.09 * (noise.cell(int(place.x), int(place.y)) - 0.5) + 0.05 * noise.at(uv, 30, 3) -
           0.16 * std::min(joint, 1.0);
  });
  const auto fine = street("asphalt_detail.png", [&](const Vec2& uv) {
    const auto stone = grains.nearest(uv, 60, 60);
    // A grain is brightest within 0.2 of its middle and gone from 0.6 on; with number 0.5 it rises
    // from 0.42 to 0.52.
    return 0.42 + 0.2 * stone.number * smoothstep(0.6, 0.2, stone.distance);
  });
  const auto fine_paving =
      street("pavement_detail.png", [&](const Vec2& uv) { return 0.5 + 0.1 * noise.at(uv, 90, 3); });
  // Pointers, since a list of the pairs themselves would copy the pictures.
  for (const auto* photo : {&asphalt, &pavement}) save_photo(photo->first, photo->second);
  for (const auto* picture : {&fine, &fine_paving}) save_picture(picture->first, picture->second);
}

}  // namespace tess::City
