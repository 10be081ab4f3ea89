// The pictures that walls, roofs and streets wear. They only say how much lighter or
// darker a spot is; all but the openings repeat.

#include "kit/photo.hpp"
#include "kit/tile_noise.hpp"
#include "pictures/painting.hpp"
#include "town/town.hpp"

namespace tess::Town {

namespace {

// Draws each picture by handing `painted` a function that turns a place uv into a colour, and
// writes the results out as files. The wall and roof patterns cut uv into whole numbers of rows
// and cells and bring cell numbers back into range, so that opposite edges meet. `Cutout` draws
// one window or door in coordinates of its own, and `openings` picks which one by the place in a
// grid. `Cobbles` answers for one place of the paving, and both paving pictures ask it, so their
// stones coincide. `make_finishes` runs it all.
constexpr int SIZE = 512;

// The clamp comes after the tone, so a light above 1 saturates channel by channel and can shift
// the tint.
Color grey(double light, const Vec3& tone = Vec3(1.0)) {
  return {clamp(light * tone.x, 0, 1), clamp(light * tone.y, 0, 1), clamp(light * tone.z, 0, 1)};
}

// Lime wash over rough plaster: rain has run down, some of it has come off.
Image plaster() {
  const TileNoise noise(710), flakes(711);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    // The grid of 28 by 2 is much finer across than down, which draws the noise out into upright
    // streaks.
    double light =
        0.93 + 0.05 * noise.at(uv, 4, 4) + 0.03 * noise.at(uv, 64, 2) + 0.05 * noise.at(uv, Cell{28, 2}, 2);
    const double off = smoothstep(0.3, 0.42, flakes.at(uv, 5, 4));
    light -= 0.13 * off;
    return grey(light, lerp(Vec3(1.0), Vec3(1.0, 0.95, 0.88), off));
  });
}

// Flat tiles in rows, each a little different, with their shadow on the row below.
Image tiles() {
  // ROWS has to stay even: odd rows are shifted by half a tile, and the last row must differ from
  // the first one it meets when the picture repeats.
  constexpr int ROWS = 12, ACROSS = 12;
  const TileNoise noise(720);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const int row = int(uv.y * ROWS);
    const double down = uv.y * ROWS - row, x = uv.x * ACROSS + (row % 2) * 0.5;
    // A shifted row ends in half a tile that goes on at the left edge. At uv.x 0.99 in row 1, x is
    // 12.38, tile 12, which becomes 0, the same tile as at 0.01.
    const int number = int(std::floor(x)) % ACROSS;
    const double along = x - std::floor(x), own = noise.cell(number, row);
    double light = 0.78 + 0.2 * own + 0.08 * noise.at(uv, 5, 3);
    // `down` is 0 at the top of a row, so the dark band lies right below the row above; the second
    // factor darkens the upright gaps.
    light *= lerp(0.62, 1.0, smoothstep(0.0, 0.16, down)) *
             lerp(0.72, 1, smoothstep(0.0, 0.05, std::min(along, 1 - along)));
    light *= 1 + 0.1 * down;
    const Vec3 tone = own > 0.86 ? Vec3(0.8, 0.88, 0.9) : Vec3(1.0, 1 - 0.08 * own, 1 - 0.1 * own);
    return grey(light, tone);
  });
}

// Stones of all sizes in pale mortar.
Image masonry() {
  const TileNoise noise(730), stones(731);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    // Bending the place before the search makes the joints crooked. The second sample is taken 0.4
    // away, or both axes would bend alike and shift only along the diagonal.
    const Vec2 bent = uv + 0.012 * Vec2(noise.at(uv, 9), noise.at(uv + Vec2(0.4), 9));
    const auto stone = stones.nearest(bent, 6, 9);
    // The nearest and second nearest stone are equally far on the line between them, so a small
    // difference means mortar: full below 0.02, half at 0.06, none from 0.1 on.
    const double joint = smoothstep(0.1, 0.02, stone.second - stone.distance);
    const double light = 0.74 + 0.22 * stone.number + 0.08 * noise.at(uv, 40, 3);
    return lerp(grey(light, {1, 0.985, 0.96}), grey(0.64 + 0.05 * noise.at(uv, 30, 2)), joint);
  });
}

Image brick() {
  constexpr int ROWS = 20, ACROSS = 6;
  const TileNoise noise(740);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const int row = int(uv.y * ROWS);
    const double down = uv.y * ROWS - row, x = uv.x * ACROSS + (row % 2) * 0.5, along = x - std::floor(x);
    const double own = noise.cell(int(std::floor(x)) % ACROSS, row);
    // The limits differ because they are shares of a brick: 0.14 of a twentieth and 0.045 of a
    // sixth both come to about 0.007 of the picture, so lying and upright joints look equally
    // wide.
    const double joint = std::max(smoothstep(0.14, 0.06, std::min(down, 1 - down)),
                                  smoothstep(0.045, 0.02, std::min(along, 1 - along)));
    const double light = 0.78 + 0.2 * own + 0.07 * noise.at(uv, 50, 2);
    return lerp(grey(light), grey(0.93, {1.0, 1.02, 1.0}), joint * 0.7);
  });
}

Image boards() {
  constexpr int COUNT = 8;
  const TileNoise noise(750);
  return painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
    const int board = int(uv.x * COUNT);
    const double along = uv.x * COUNT - board;
    double light =
        0.8 + 0.16 * noise.cell(board, 0) + 0.1 * noise.at(uv, Cell{48, 2}, 3) + 0.04 * noise.at(uv, 6, 2);
    light *= lerp(0.5, 1, smoothstep(0.0, 0.07, std::min(along, 1 - along)));
    return grey(light);
  });
}

// ---- Windows and doors, four across and two down

struct Cutout {
  // Only borrowed: the noise has to outlive the cutout, which `openings` makes anew for each
  // place.
  const TileNoise& noise;
  Vec2 p;  // 0 … 1 from the top left

  // Is 1 on the line, 0 away from it and 0.5 exactly `half` from the middle. Widths are shares of
  // an opening of 256 by 384 pixels, so the same `half` looks one and a half times as thick in a
  // lying line as in an upright one.
  static double line(double x, double middle, double half) {
    return smoothstep(half + 0.006, half - 0.006, std::abs(x - middle));
  }
  static bool in(const Vec2& p, double l, double t, double r, double b) {
    return p.x > l && p.x < r && p.y > t && p.y < b;
  }

  Color glass() const {
    const double sky = 0.5 * smoothstep(0.9, 0.0, p.y + 0.4 * p.x) + 0.06 * noise.at(p, 7, 2);
    return lerp(rgb(0x1d2426), rgb(0x6f8794), clamp(sky, 0, 1));
  }
  Color frame() const { return lerp(rgb(0xb9b2a0), rgb(0x8f8875), 0.5 + 0.5 * noise.at(p, 18, 2)); }
  Color window() const {
    // The largest value wins instead of the sum, so crossing bars don't go beyond 1.
    const double bar = std::max({line(p.x, 0.5, 0.045), line(p.y, 0.36, 0.022), line(p.x, 0.02, 0.07),
                                 line(p.x, 0.98, 0.07), line(p.y, 0.02, 0.05), line(p.y, 0.98, 0.05)});
    Color pane = glass();
    if (p.x < 0.3 || p.x > 0.72) pane = lerp(pane, rgb(0xa09a8a), 0.45);  // curtains
    return lerp(pane, frame(), bar);
  }
  // `lying` swaps the axes, so that the boards are counted downwards and the grain still follows
  // their length. It also serves as the second cell number, which gives lying and upright boards
  // different shades.
  Color planks(const Color& color, int count, bool lying) const {
    const double x = lying ? p.y : p.x, along = x * count - std::floor(x * count);
    const double light = (0.86 + 0.2 * noise.cell(int(x * count), lying)) *
                         lerp(0.45, 1, smoothstep(0, 0.09, std::min(along, 1 - along))) *
                         (1 + 0.14 * noise.at(lying ? Vec2(p.y, p.x) : p, Cell{30, 2}, 2));
    return {clamp(color.r * light, 0, 1), clamp(color.g * light, 0, 1), clamp(color.b * light, 0, 1)};
  }
  Color shutters() const {
    const Color leaf = planks(rgb(0x667058), 16, true);
    return lerp(leaf, rgb(0x525b47),
                std::max({line(p.x, 0.5, 0.025), line(p.x, 0.03, 0.06), line(p.x, 0.97, 0.06),
                          line(p.y, 0.5, 0.03)}));
  }
  Color broken() const {
    const double bar = std::max({line(p.x, 0.5, 0.04), line(p.x, 0.02, 0.07), line(p.x, 0.98, 0.07),
                                 line(p.y, 0.02, 0.05), line(p.y, 0.98, 0.05)});
    // The hole's radius depends on the angle. Its waves need whole multiples, here 7 and 13, or
    // the outline would have a step at the left, where atan2 jumps from π to −π.
    const double angle = std::atan2(p.y - 0.45, p.x - 0.5);
    const double shard = 0.36 + 0.12 * std::sin(angle * 7) + 0.08 * std::sin(angle * 13 + 1);
    const Color pane = length(p - Vec2(0.5, 0.45)) > shard ? glass() : rgb(0x0f1010);
    return lerp(pane, frame(), bar * (p.y > 0.55 || p.x > 0.6 ? 1 : 0.85));
  }
  Color boarded() const {
    // Tilting the coordinate slants all the boards and gaps together, by 0.05 of the height over
    // the whole width.
    const double tilt = p.y + 0.05 * (p.x - 0.5);
    const double along = tilt * 5 - std::floor(tilt * 5);
    if (along < 0.12) return rgb(0x171614);
    const double light =
        0.8 + 0.3 * noise.cell(int(tilt * 5), 3) + 0.1 * noise.at(Vec2(p.y, p.x), Cell{30, 2}, 2);
    return lerp(rgb(0x000000), rgb(0x8a775b), clamp(light, 0, 1));
  }
  Color door() const {
    // The fanlight has to return first, since the planks and panels below would otherwise cover
    // it.
    if (p.y < 0.16) return line(p.x, 0.5, 0.03) > 0.5 || p.y > 0.13 ? rgb(0x574a3a) : glass();
    Color wood = planks(rgb(0x6c553d), 5, false);
    const bool panel = in(p, 0.16, 0.24, 0.84, 0.52) || in(p, 0.16, 0.6, 0.84, 0.93);
    if (panel) wood = wood.darkened(0.16);
    return length(p - Vec2(0.88, 0.56)) < 0.035 ? rgb(0xa08b5a) : wood;
  }
  Color shop() const {
    const double bar = std::max({line(p.x, 0.02, 0.035), line(p.x, 0.98, 0.035), line(p.x, 0.5, 0.014),
                                 line(p.y, 0.02, 0.05), line(p.y, 0.98, 0.06)});
    Color inside = glass();
    // The lowest part is cut into nine places, and the cell value decides for each whether
    // something stands there.
    if (p.y > 0.7 && noise.cell(int(p.x * 9), 7) > 0.4) inside = lerp(inside, rgb(0x8a7a5f), 0.6);
    return lerp(inside, rgb(0x5b4a3a), bar);
  }
  Color gate() const {
    const Color wood = planks(rgb(0x6f5d47), 10, false);
    const double iron = std::max(line(p.y, 0.18, 0.025), line(p.y, 0.82, 0.025));
    return lerp(wood, rgb(0x2f2e2a), std::max(iron, line(p.x, 0.5, 0.012)));
  }
  Color arch() const {
    // Above 0.33 the place is measured on an ellipse, below it only sideways. At (0.9, 0.1) this
    // gives (0.8, 0.7), a length of 1.06, hence wall; at (0.9, 0.5) it is 0.8, hence glass.
    const Vec2 from((p.x - 0.5) * 2, p.y < 0.33 ? (0.33 - p.y) / 0.33 : 0);
    const double edge = length(from);
    if (edge > 1 || std::abs(from.x) > 0.97) return rgb(0x9a9484);
    const double lead = std::max(
        {line(glm::fract(p.x * 4), 0, 0.05), line(glm::fract(p.y * 9), 0, 0.05), line(p.x, 0.5, 0.03)});
    const Color pane = lerp(glass(), rgb(0x4d5a6b), 0.4 * noise.cell(int(p.x * 4), int(p.y * 9)));
    return lerp(lerp(pane, rgb(0x23241f), lead), rgb(0x7c7667), smoothstep(0.86, 0.92, edge));
  }
};

Image openings() {
  const TileNoise noise(760);
  return painted(1024, 768, Image::Format::RGB, [&](const Vec2& uv) {
    const Vec2 place = uv * Vec2(4, 2);
    // Counts row by row, so the constants in the switch must match the places in the grid: uv
    // (0.6, 0.7) is column 2 of row 1, kind 6, at about (0.4, 0.4) inside it.
    const int kind = int(place.y) * 4 + int(place.x);
    const Cutout cutout{noise, glm::fract(place)};
    Color color;
    switch (kind) {
      case WINDOW:
        color = cutout.window();
        break;
      case SHUTTERED:
        color = cutout.shutters();
        break;
      case BROKEN:
        color = cutout.broken();
        break;
      case BOARDED:
        color = cutout.boarded();
        break;
      case DOOR:
        color = cutout.door();
        break;
      case SHOP:
        color = cutout.shop();
        break;
      case GATE:
        color = cutout.gate();
        break;
      default:
        color = cutout.arch();
    }
    // The lintel throws its shade.
    return color.darkened(0.4 * smoothstep(0.16, 0.0, cutout.p.y));
  });
}

// ---- Cobbles in arcs of a hand's breadth, seen from above

struct Cobbles {
  const TileNoise noise{770}, stones{771};
  struct Spot {
    double height, tone, joint;
  };
  Spot at(const Vec2& uv) const {
    constexpr int ACROSS = 16, DOWN = 20;
    // Two full waves fit across the picture, so the arcs meet at its sides.
    const double arc = 0.16 * std::sin(uv.x * TAU * 2);
    const double y = uv.y * DOWN + arc;
    // The arc can push y below 0. Row −1 then becomes 19, and shift and shade are taken from that
    // number, as they are at the bottom edge.
    const int row = int(std::floor(y)), row_of_tile = ((row % DOWN) + DOWN) % DOWN;
    const double down = y - row,
                 x = uv.x * ACROSS + (row_of_tile % 2) * 0.5 + 0.12 * noise.cell(row_of_tile, 9);
    const double along = x - std::floor(x);
    const double own = noise.cell(((int(std::floor(x)) % ACROSS) + ACROSS) % ACROSS, row_of_tile);
    // A cell is 1/16 wide and 1/20 high; the factor 1.25 turns the sideways distance into the same
    // unit, so that joints are equally wide all round.
    const Vec2 edge(std::min(along, 1 - along) * 1.25, std::min(down, 1 - down));
    const double inside = std::min(edge.x, edge.y) + 0.03 * noise.at(uv, 40, 2);
    return {smoothstep(0.02, 0.3, inside), own, smoothstep(0.13, 0.05, inside)};
  }
};

}  // namespace

void make_finishes() {
  const auto save = [](const char* name, const Image& image) {
    save_picture(FOLDER + "finish/" + name + ".png", image);
  };
  save("plaster", plaster());
  save("tiles", tiles());
  save("masonry", masonry());
  save("brick", brick());
  save("boards", boards());
  save("openings", openings());

  const Cobbles cobbles;
  const TileNoise noise(780);
  save_photo(FOLDER + "finish/paving.jpg", painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
               const auto spot = cobbles.at(uv);
               const double light = 0.4 + 0.14 * spot.tone + 0.1 * spot.height + 0.05 * noise.at(uv, 30, 3);
               return lerp(grey(light, {1.0, 0.985, 0.96}), grey(0.26, {1.0, 0.95, 0.84}), spot.joint);
             }));
  save_photo(
      FOLDER + "finish/paving_normal.jpg", painted(SIZE, SIZE, Image::Format::RGB, [&](const Vec2& uv) {
        constexpr double STEP = 1.0 / SIZE;
        // Neighbours beyond the edge are fetched from the opposite side, or a seam would show in
        // the bumps.
        const auto height = [&](double x, double y) {
          return cobbles.at(glm::fract(uv + Vec2(x, y) + 1.0)).height;
        };
        // Slopes come from the neighbours one pixel to either side. The y difference is taken the
        // other way round because uv.y grows downwards while the normal's y points up. Level
        // ground gives (0, 0, 1), stored as (0.5, 0.5, 1).
        const Vec3 n = normalized(
            Vec3((height(-STEP, 0) - height(STEP, 0)) * 1.6, (height(0, STEP) - height(0, -STEP)) * 1.6, 1));
        return Color{0.5 + 0.5 * n.x, 0.5 + 0.5 * n.y, 0.5 + 0.5 * n.z};
      }));
}

}  // namespace tess::Town
