// Houses are grids of bays, 2.7 m wide and a floor high, each one field of the common picture.
// Surfaces called "night" glow when it gets dark.

#include <algorithm>

#include "city/city.hpp"
#include "engine/core/random.hpp"

namespace tess::City {

namespace {

const Finish WALL{"city", 0, 0.89, 1}, GLOW{"city night", 0, 0.89, 1};

// The paint points at WALL instead of copying it. Paints made here therefore share one finish, and
// their corners gather in one surface of the form.
Paint paint(const Color& color, double mottle = 0.05) {
  return {&WALL, color, 0, {}, mottle};
}
// The picture shines at night; by day it is only as bright as its paint.
const Paint DARK_GLASS{&GLOW, rgb(0x2a4055), 0, {}, 0};
const Paint STEEL = paint(rgb(0x5a5e60)), CONCRETE = paint(rgb(0xa9a59a)), TIMBER = paint(rgb(0x8d7657));

// Gives what was added since `first` one field of the picture.
void wear(Form& form, std::size_t first, Field field, double metres = 2.7) {
  // Fields are numbered row by row: DOOR is 5, so column 1, row 1, and its corner lies at 0.25 +
  // 0.004 = 0.254 both ways. The edge is taken off on both sides, leaving 0.242 of the 0.25, so
  // that a face does not touch the neighbouring field.
  const Vec2 cell(0.25), edge(0.004), from = Vec2(field % 4, field / 4) * cell + edge,
                                      size = cell - 2.0 * edge;
  // Finds the surface by the current paint, so form.paint must still have the finish with which
  // the corners were added, and something must have been added with it.
  auto& corners = std::ranges::find(form.surfaces, *form.paint.finish, &Form::Surface::finish)->corners;
  // Corners come in threes, one triangle each, and each triangle is fitted by itself to its own
  // bounds.
  for (std::size_t i = first; i < corners.size(); i += 3) {
    Vec2 low(INF), high(-INF);
    for (std::size_t j = 0; j < 3; ++j) {
      low = glm::min(low, corners[i + j].uv);
      high = glm::max(high, corners[i + j].uv);
    }
    // A triangle smaller than `metres` shows a matching share of the field: 0.9 m of 2.7 m covers
    // a third. A larger one is squeezed into the field once, because repeating would run into the
    // neighbouring fields.
    const Vec2 span = glm::max(high - low, Vec2(metres));
    for (std::size_t j = 0; j < 3; ++j) corners[i + j].uv = from + size * (corners[i + j].uv - low) / span;
  }
}
// Taken before adding a shape, this is the `first` that wear() needs. The paint has to be set
// beforehand, as the count belongs to that paint's surface; a surface that does not exist yet
// counts as 0.
std::size_t corners(const Form& form) {
  const auto found = std::ranges::find(form.surfaces, *form.paint.finish, &Form::Surface::finish);
  return found == form.surfaces.end() ? 0 : found->corners.size();
}

// `hidden`: where the face looks that stands against something else and is left out.
void add_box(Form& form, const Vec3& size, const Transform& pose, Field field = PLAIN,
             const Vec3& hidden = Vec3(0.0)) {
  const std::size_t first = corners(form);
  form.box(size, pose, 0);
  auto& all = std::ranges::find(form.surfaces, *form.paint.finish, &Form::Surface::finish)->corners;
  const auto is_hidden = [&](const Form::Corner& corner) {
    // `hidden` is given in the box's own axes and turned with its pose. The default of zero gives
    // a product of 0, so nothing is left out.
    return dot(corner.normal, pose.basis * hidden) > 0.9;
  };
  // Searches just the new box, so earlier shapes keep their faces. Whole triangles have to go,
  // since wear() afterwards reads the corners in threes from `first`.
  all.erase(std::remove_if(all.begin() + std::ptrdiff_t(first), all.end(), is_hidden), all.end());
  wear(form, first, field);
}
// Round a house. Its top slants up to the wall: a flat one would lie at the eyes' height and glint in dashes.
void add_band(Form& form, const Vec2& house, const Vec3& foot) {
  constexpr double HALF = 0.14, OUT = 0.24;  // m; both sides together
  const auto outline = [&](const Vec2& size) {
    const double x = size.x / 2, z = size.y / 2;
    return Polygon{{-x, -z}, {x, -z}, {x, z}, {-x, z}};
  };
  // The lower outline stands out by half of OUT, 0.12 m on each side, and the upper one is flush
  // with the wall. `foot` marks the middle of the band's height.
  const double heights[] = {-HALF, HALF};
  const std::size_t first = corners(form);
  form.add(loft({outline(house + OUT), outline(house)}, heights), at(foot));
  wear(form, first, STONE);
}
// The corners run counterclockwise seen from the pose's +z, so that is where the quad faces. With
// 0.01 m as the least span, an area of ordinary size shows exactly one whole field; both triangles
// have the same bounds and so join without a seam.
void add_quad(Form& form, const Transform& pose, const Rect& area, Field field) {
  Shell quad;
  for (const Vec2& p : {area.low, Vec2(area.high.x, area.low.y), area.high, Vec2(area.low.x, area.high.y)})
    quad.add({p, 0});
  quad.face(0, 1, 2, 3);
  const std::size_t first = corners(form);
  form.add(quad, pose);
  wear(form, first, field, 0.01);
}

// Where the glass of a bay is, as shares of the bay from its lower left corner, and how many
// panes stand side by side in it. None: nothing shines there.
struct Glass {
  Vec2 low{0.0}, high{0.0};
  int panes = 0;
};
// These shares must agree with where the common picture shows its panes, or the light would lie
// across frames and wall. BRICK counts as a window here, while SHUTTERED falls to the default and
// stays dark.
Glass glass_of(Field field) {
  switch (field) {
    case WINDOW:
    case CURTAINED:
      return {{0.28, 0.28}, {0.72, 0.8}, 2};
    case TALL_WINDOW:
      return {{0.26, 0.14}, {0.74, 0.86}, 2};
    case BRICK:
      return {{0.26, 0.24}, {0.74, 0.8}, 2};
    case SMALL_WINDOW:
      return {{0.34, 0.4}, {0.66, 0.7}, 1};
    case OFFICE:
      return {{0.03, 0.34}, {0.97, 0.84}, 2};
    case GLASS:
      return {{0, 0.28}, {1, 1}, 3};
    default:
      return {};
  }
}

// Bays are drawn evenly from the lists, so repeating a field raises its odds: SHOPS gives a shop
// in three of five cases. Neither list may be empty, because add_side() draws an index up to size
// - 1.
struct Facade {
  Color wall;
  std::vector<Field> ground, upper;  // what its bays show, by chance
  double bay = 2.7, floor = 3.3;     // m
  double lit = 0.12;                 // share of the windows that shine at night
  bool balconies = false;
};

// The panes of a bay behind which somebody is at home; its frame and bars stay.
void light_up(Form& form, const Transform& pose, const Rect& bay, Field field) {
  constexpr double BAR = 0.035, BEFORE = 0.012;  // m
  const Glass glass = glass_of(field);
  form.paint = DARK_GLASS;
  for (int pane = 0; pane < glass.panes; ++pane) {
    const double width = (glass.high.x - glass.low.x) / glass.panes, left = glass.low.x + pane * width;
    const Vec2 low = bay.low + bay.size() * Vec2(left, glass.low.y),
               high = bay.low + bay.size() * Vec2(left + width, glass.high.y);
    add_quad(form, pose * at({0, 0, BEFORE}), {low + Vec2(BAR), high - Vec2(BAR)}, LIT);
  }
}

// Rounds to whole bays and floors, at least one of each, then stretches them to fill the side
// without a gap: 10 m at 2.7 m per bay gives 4 bays of 2.5 m. The pose stands at the middle of the
// side's foot and looks outward along +z.
void add_side(Form& form, const Transform& pose, double width, double height, const Facade& facade,
              Random& random) {
  const int across = std::max(1, int(std::lround(width / facade.bay)));
  const int floors = std::max(1, int(std::lround(height / facade.floor)));
  const double bay = width / across, floor = height / floors;
  for (int level = 0; level < floors; ++level) {
    for (int i = 0; i < across; ++i) {
      const auto& choice = level == 0 ? facade.ground : facade.upper;
      // The draws come from one sequence shared by the four sides of a house. Adding, dropping or
      // reordering a draw changes the bays that follow it.
      const Field field = choice[random.whole(0, std::int64_t(choice.size()) - 1)];
      const Vec2 corner(-width / 2 + i * bay, level * floor);
      // Varies the wall's brightness a little from bay to bay, so that the grid does not look like
      // one flat sheet.
      const double light = random.real(0.94, 1.04);
      form.paint = paint({facade.wall.r * light, facade.wall.g * light, facade.wall.b * light});
      add_quad(form, pose, {corner, corner + Vec2(bay, floor)}, field);
      // The ground floor does not light up, and for it no chance is drawn either, as the first
      // condition already fails.
      if (level > 0 && random.chance(facade.lit))
        light_up(form, pose, {corner, corner + Vec2(bay, floor)}, field);
      // Balconies stand on bays 1, 4, 7 and so on, one above the other: two columns on a side of
      // six bays. The slab is 0.9 m deep with its middle 0.45 m out, so its back touches the wall
      // and can be left out.
      if (facade.balconies && level > 0 && i % 3 == 1) {
        form.paint = CONCRETE;
        const Vec3 at_floor(corner.x + bay / 2, corner.y + 0.1, 0.45);
        add_box(form, {bay - 0.3, 0.12, 0.9}, pose * at(at_floor), PLAIN, {0, 0, -1});
        form.paint = STEEL;
        // The railing begins 0.05 m above the slab's middle, inside the 0.12 m thick slab, so its
        // underside is never seen.
        add_box(form, {bay - 0.3, 0.9, 0.05}, pose * at(at_floor + Vec3(0, 0.5, 0.42)), METAL, -UP);
      }
    }
  }
}

// Four façades, bands between them, and a roof with its edge.
void add_block(Form& form, const Vec3& size, const Facade& facade, std::uint64_t seed,
               const Vec3& foot = Vec3(0.0)) {
  // A fixed seed for each house keeps its façades the same from run to run.
  Random random(seed);
  // The top 0.9 m belongs to the parapet; the bays fill what is below. Apartments 20.7 m high thus
  // have 19.8 m of wall, six floors of 3.3 m.
  const double wall = size.y - 0.9;
  // Each pose turns a side's +z outward. The odd ones look along x, so their width is the house's
  // size.z.
  const Transform sides[] = {pose_at({0, 0, size.z / 2}, {}), pose_at({size.x / 2, 0, 0}, {0, 90, 0}),
                             pose_at({0, 0, -size.z / 2}, {0, 180, 0}),
                             pose_at({-size.x / 2, 0, 0}, {0, -90, 0})};
  for (int i = 0; i < 4; ++i)
    add_side(form, at(foot) * sides[i], i % 2 ? size.z : size.x, wall, facade, random);
  const Color edge = facade.wall.lightened(0.12);
  form.paint = paint(edge);
  add_band(form, {size.x, size.z}, foot + Vec3(0, facade.floor, 0));
  // Reaches 0.25 m beyond the walls on each side and covers the upper end of the bays.
  add_box(form, {size.x + 0.5, 0.4, size.z + 0.5}, at(foot + Vec3(0, wall - 0.1, 0)), STONE);
  for (const double side : {-1.0, 1.0}) {  // parapets
    add_box(form, {size.x, 0.9, 0.25}, at(foot + Vec3(0, size.y - 0.45, side * (size.z / 2 - 0.125))), STONE,
            -UP);
    // Shorter by twice the 0.25 m thickness, to fit between the front and rear parapets instead of
    // overlapping them at the corners.
    add_box(form, {0.25, 0.9, size.z - 0.5}, at(foot + Vec3(side * (size.x / 2 - 0.125), size.y - 0.45, 0)),
            STONE, -UP);
  }
  form.paint = paint(rgb(0x8a867c));
  // Its top lies at wall + 0.15 m, just above the cornice's top at wall + 0.1 m, so the two do not
  // share a plane. The boxes below span 0.1 to 0.8 m above the wall: their feet sink into this
  // slab, and their tops stay under the 0.9 m parapet.
  add_box(form, {size.x - 0.5, 0.1, size.z - 0.5}, at(foot + Vec3(0, wall + 0.1, 0)), ROOF);
  // What roofs carry stays below the parapet's height, so that stretching fits.
  form.paint = STEEL;
  for (int i = 0; i < 4; ++i)
    add_box(
        form, {random.real(1, 2.2), 0.7, random.real(0.9, 1.6)},
        at(foot + Vec3(random.real(-0.35, 0.35) * size.x, wall + 0.45, random.real(-0.35, 0.35) * size.z)),
        METAL, -UP);
}

// ---- Houses

const std::vector<Field> SHOPS{SHOP, SHOP, DOOR, SHOP, GATE},
    HOMES{WINDOW, CURTAINED, WINDOW, SHUTTERED, WINDOW},
    PLAIN_FLOOR{SMALL_WINDOW, DOOR, SMALL_WINDOW, SMALL_WINDOW, GATE};

void apartments(const House& self, Form& form) {
  add_block(form, self.size, {.wall = rgb(0xcdb894), .ground = SHOPS, .upper = HOMES, .balconies = true},
            801);
}
void tenement(const House& self, Form& form) {
  add_block(form, self.size,
            {.wall = rgb(0xc4a98a), .ground = PLAIN_FLOOR, .upper = {WINDOW, TALL_WINDOW, CURTAINED}}, 802);
}
void brick_house(const House& self, Form& form) {
  add_block(form, self.size, {.wall = rgb(0xcfb5a0), .ground = SHOPS, .upper = {BRICK}}, 803);
}
void corner_house(const House& self, Form& form) {
  add_block(
      form, self.size,
      {.wall = rgb(0xd8c9a8), .ground = SHOPS, .upper = {TALL_WINDOW, TALL_WINDOW, WINDOW}, .lit = 0.18},
      804);
}
void office(const House& self, Form& form) {
  add_block(form, self.size,
            {.wall = rgb(0xb9bab2), .ground = {SHOP, SHOP, DOOR}, .upper = {OFFICE}, .lit = 0.2}, 805);
}
void department_store(const House& self, Form& form) {
  add_block(form, self.size,
            {.wall = rgb(0xd3c6ad),
             .ground = {SHOP},
             .upper = {GLASS, GLASS, PLAIN},
             .bay = 3.6,
             .floor = 4.2,
             .lit = 0.25},
            806);
  form.paint = paint(rgb(0x9a4f3c));
  // The sign spans 4.45 to 5.75 m in height, clear of the band round the 4.2 m floor line, which
  // ends at 4.34 m. Its rear 0.1 m is sunk into the façade.
  add_box(form, {self.size.x * 0.6, 1.3, 0.4}, at({0, 5.1, self.size.z / 2 + 0.1}));
}
void garage(const House& self, Form& form) {
  add_block(
      form, self.size,
      {.wall = rgb(0xa8a49a), .ground = {GATE, PLAIN, GATE}, .upper = {PLAIN, SMALL_WINDOW}, .lit = 0.04},
      807);
}
void skyline(const House& self, Form& form) {
  add_block(form, self.size,
            {.wall = rgb(0xbdb09a),
             .ground = {GATE, SHOP},
             .upper = {WINDOW, TALL_WINDOW},
             .bay = 4.2,
             .floor = 5,
             .lit = 0.1},
            808);
}

// A frame of concrete, its top floor begun. The ground floor has its walls already.
void construction(const House& self, Form& form) {
  const Vec3& size = self.size;
  constexpr int FLOORS = 4;
  constexpr double SET_BACK = 0.12;  // m behind the columns
  Random random(809);
  // Even sides run along x with four bays, odd ones along z with three, matching the spacing of
  // the columns below. Each wall is turned first and then pushed out along its own z.
  for (int side = 0; side < 4; ++side) {
    const double width = side % 2 ? size.z : size.x, depth = side % 2 ? size.x : size.z;
    const int bays = side % 2 ? 3 : 4;
    const Transform wall = pose_at({}, {0, 90.0 * side, 0}) * at({0, 0, depth / 2 - SET_BACK});
    for (int bay = 0; bay < bays; ++bay) {
      const double left = -width / 2 + width * bay / bays, floor = size.y * 0.8 / FLOORS;
      // One floor is 16 * 0.8 / 4 = 3.2 m, so the unfinished walls on the first floor are 0.64 to
      // 1.6 m high.
      const double high = floor * random.real(0.2, 0.5);
      form.paint = paint(rgb(0xb89a83));
      add_quad(form, wall, {{left, 0}, {left + width / bays, floor}}, random.chance(0.4) ? GATE : BRICK);
      add_box(form, {width / bays, high, 0.24}, wall * at({left + width / bays / 2, floor + high / 2, -0.14}),
              PLAIN);
    }
  }
  form.paint = CONCRETE;
  // Five slabs for four floors, the last being the deck at 12.8 m. The lowest is raised to 0.18 m,
  // since half of its 0.35 m thickness would otherwise be in the ground.
  for (int level = 0; level <= FLOORS; ++level) {
    const double y = size.y * 0.8 * level / FLOORS;
    add_box(form, {size.x, 0.35, size.z}, at({0, std::max(y, 0.18), 0}));
  }
  // Five by four columns, as high as the whole size, so they stand out 3.2 m above the last slab.
  // The loop's limit lies 0.4 m beyond the last column, which rounding errors in the sum therefore
  // cannot drop.
  for (double x = -size.x / 2 + 0.4; x <= size.x / 2; x += (size.x - 0.8) / 4)
    for (double z = -size.z / 2 + 0.4; z <= size.z / 2; z += (size.z - 0.8) / 3)
      add_box(form, {0.6, size.y, 0.6}, at({x, size.y / 2, z}));
  form.paint = paint(rgb(0xb7925f));
  for (int level = 0; level < FLOORS; ++level)  // boards against falling
    for (const double side : {-1.0, 1.0})
      add_box(form, {size.x - 0.6, 0.2, 0.05},
              at({0, size.y * 0.8 * level / FLOORS + 1.2, side * (size.z / 2 - 0.1)}));
  form.paint = paint(rgb(0x8d8574));
  add_box(form, {size.x * 0.45, size.y * 0.2 - 0.3, 0.25},
          at({-size.x * 0.2, size.y * 0.1, size.z / 2 - 0.2}), BRICK);
}

// ---- Props

void wheels(Form& form, double half_width, std::initializer_list<double> axles, double radius) {
  form.paint = paint(rgb(0x26282a));
  for (const double z : axles) {
    for (const double x : {-half_width, half_width}) {
      if (!form.full()) {  // only what is seen below the steel
        // Moves the quad to the tyre's inner face, where it looks toward the other side of the
        // vehicle. It stands in for the lower half of the inner disc, which the coarse wheel below
        // does not have.
        const double out = x < 0 ? -0.1 : 0.1;
        add_quad(form, pose_at({x - out, radius, z}, {0, x < 0 ? 90.0 : -90.0, 0}),
                 {{-0.6 * radius, -0.9 * radius}, {0.6 * radius, 0}}, PLAIN);
        const std::size_t first = corners(form);
        // Just the tread and one disc. The opposite turns for left and right bring that disc to
        // the outside; the full wheel further down is closed at both ends, so one turn serves both
        // sides.
        form.add(lathe({{radius, -0.1}, {radius, 0.1}, {0, 0.1}}, 9),
                 pose_at({x, radius, z}, {0, 0, x < 0 ? 90.0 : -90.0}));
        wear(form, first, PLAIN);
        continue;
      }
      const std::size_t first = corners(form);
      form.add(lathe({{0, -0.1}, {radius, -0.1}, {radius, 0.1}, {0, 0.1}}, 9),
               pose_at({x, radius, z}, {0, 0, 90}));
      wear(form, first, PLAIN);
    }
  }
}
// Vehicles face −z, so `front` is the smaller value. The coarse form replaces each lamp box by one
// quad 0.03 m off the body, turned to look outward, about where the box's outer face would be.
void lights(Form& form, double half_width, double front, double rear, double y) {
  for (const double x : {-half_width, half_width}) {
    if (!form.full()) {
      constexpr double PROUD = 0.03;
      const Rect lamp{{-0.15, -0.07}, {0.15, 0.07}};
      form.paint = paint(rgb(0xe8e2cf));
      add_quad(form, pose_at({x, y, front - PROUD}, {0, 180, 0}), lamp, PLAIN);
      form.paint = paint(rgb(0x99382c));
      add_quad(form, at({x, y, rear + PROUD}), lamp, PLAIN);
      continue;
    }
    form.paint = paint(rgb(0xe8e2cf));
    add_box(form, {0.3, 0.14, 0.05}, at({x, y, front}));
    form.paint = paint(rgb(0x99382c));
    add_box(form, {0.28, 0.14, 0.05}, at({x, y, rear}));
  }
}
void add_car(Form& form, const Color& color) {
  const Polygon side{{-2.1, 0.32}, {2.05, 0.32}, {2.1, 0.72}, {1.95, 0.86}, {-1.0, 0.94}, {-2.05, 0.86}};
  form.paint = paint(color);
  std::size_t first = corners(form);
  // The turn by 90 degrees takes the outline's +x to −z, so the bonnet is drawn at positive x
  // here, the reverse of van().
  form.slab(side, 1.74, pose_at({}, {0, 90, 0}), form.bevel(0.05));
  wear(form, first, METAL);
  form.paint = paint(rgb(0x39454b));
  first = corners(form);
  // The cabin's lower ring at 0.86 m sinks into the body, whose top rises to 0.94 m, so no gap
  // opens between them. The roof plate is centred on the upper ring, at z = (-0.65 + 0.85) / 2 =
  // 0.1, and slightly larger.
  form.add(loft({{{-0.78, -1.15}, {0.78, -1.15}, {0.78, 1.3}, {-0.78, 1.3}},
                 {{-0.62, -0.65}, {0.62, -0.65}, {0.62, 0.85}, {-0.62, 0.85}}},
                std::array{0.86, 1.42})
               .outward());
  wear(form, first, PLAIN);
  form.paint = paint(color);
  add_box(form, {1.26, 0.05, 1.52}, at({0, 1.43, 0.1}), METAL);
  lights(form, 0.62, -2.1, 2.08, 0.64);
  wheels(form, 0.82, {-1.3, 1.25}, 0.32);
}
void car(Form& form) {
  add_car(form, rgb(0x8f9a9c));
}
void car_red(Form& form) {
  add_car(form, rgb(0x8a4a3a));
}
void car_sand(Form& form) {
  add_car(form, rgb(0xb8a884));
}
void van(Form& form) {
  const Transform across = pose_at({}, {0, -90, 0});  // outlines look from the side, the bow is at −x
  form.paint = paint(rgb(0xc4c1b4));
  std::size_t first = corners(form);
  form.slab({{-2.4, 0.4}, {2.45, 0.4}, {2.45, 2.18}, {2.3, 2.28}, {-1.25, 2.28}, {-1.95, 1.3}, {-2.4, 1.08}},
            1.96, across, form.bevel(0.05));
  wear(form, first, METAL);
  form.paint = paint(rgb(0x39454b));
  first = corners(form);
  // Wider than the 1.96 m body by 0.03 m, so the side windows show 0.015 m proud on each side
  // without holes being cut. The narrower slab after it follows the slanting front as the
  // windscreen.
  form.slab({{-1.9, 1.34}, {-0.75, 1.34}, {-0.75, 2.02}, {-1.4, 2.02}}, 1.99, across, 0);
  form.slab({{-1.93, 1.38}, {-1.88, 1.34}, {-1.3, 2.14}, {-1.35, 2.2}}, 1.74, across, 0);
  wear(form, first, PLAIN);
  form.paint = paint(rgb(0x8f8d83));
  add_box(form, {0.03, 1.5, 0.03}, at({0, 1.35, 2.45}));
  add_box(form, {1.9, 0.22, 0.12}, at({0, 0.5, -2.42}));
  lights(form, 0.75, -2.42, 2.47, 0.85);
  wheels(form, 0.91, {-1.55, 1.5}, 0.38);
}
void bus(Form& form) {
  form.paint = paint(rgb(0xb9763f));
  add_box(form, {2.5, 1.15, 10.6}, at({0, 0.95, 0}), METAL);
  form.paint = paint(rgb(0x3b474d));
  add_box(form, {2.44, 0.95, 10.56}, at({0, 1.95, 0}));
  form.paint = paint(rgb(0xd8d2bf));
  add_box(form, {2.5, 0.35, 10.6}, at({0, 2.6, 0}), METAL);
  // Eight posts, from -5.2 to 5.16 m. In the full form each is a box right across the bus, 2.52 m
  // wide; the coarse form keeps just its two outer faces, as quads at the same 1.26 m from the
  // middle.
  for (double z = -5.2; z < 5.3; z += 1.48) {
    if (form.full()) {
      add_box(form, {2.52, 1.0, 0.1}, at({0, 1.95, z}), METAL);
      continue;
    }
    for (const double side : {-1.0, 1.0})
      add_quad(form, pose_at({side * 1.26, 1.95, z}, {0, side * 90, 0}), {{-0.05, -0.5}, {0.05, 0.5}}, METAL);
  }
  lights(form, 0.95, -5.32, 5.32, 0.8);
  wheels(form, 1.18, {-3.3, 3.1}, 0.5);
}
void barrier(Form& form) {
  form.paint = CONCRETE;
  const std::size_t first = corners(form);
  const Polygon side{{-0.34, 0}, {0.34, 0}, {0.28, 0.25}, {0.12, 0.9}, {-0.12, 0.9}, {-0.28, 0.25}},
      simple{{-0.32, 0}, {0.32, 0}, {0.12, 0.9}, {-0.12, 0.9}};
  form.slab(form.full() ? side : simple, 3, {}, form.bevel(0.01));
  wear(form, first, PLAIN);
}
void container(Form& form) {
  form.paint = paint(rgb(0x55707a));
  add_box(form, {2.4, 2.55, 6.0}, at({0, 1.3, 0}), METAL);
  form.paint = paint(rgb(0x455c65));
  // Seventeen ribs on each side. They are centred 0.01 m outside the 1.2 m wall, so their inner
  // faces are buried in it.
  for (double z = -2.8; z < 2.9; z += 0.35)
    for (const double x : {-1.21, 1.21}) add_box(form, {0.05, 2.3, 0.16}, at({x, 1.3, z}), METAL);
}
void planter(Form& form) {
  form.paint = CONCRETE;
  add_box(form, {2.4, 0.6, 1.1}, at({0, 0.3, 0}), STONE);
  form.paint = paint(rgb(0x55683a), 0.5);
  const std::size_t first = corners(form);
  // The cushion reaches down to about 0.35 m, well inside the box, so that the greenery seems to
  // grow out of it.
  form.add(cushion({2.1, 0.8, 0.9}, 0.6, 10, 5), at({0, 0.75, 0}));
  wear(form, first, PLAIN);
}
void bench(Form& form) {
  form.paint = TIMBER;
  for (const double z : {-0.15, 0.0, 0.15}) add_box(form, {1.7, 0.05, 0.12}, at({0, 0.45, z}));
  add_box(form, {1.7, 0.3, 0.05}, pose_at({0, 0.75, 0.26}, {12, 0, 0}));
  form.paint = STEEL;
  for (const double x : {-0.7, 0.7}) add_box(form, {0.06, 0.45, 0.45}, at({x, 0.22, 0}), METAL);
}
void kiosk(Form& form) {
  form.paint = paint(rgb(0x6d7f68));
  add_box(form, {3.2, 2.5, 2.4}, at({0, 1.25, 0}), METAL);
  // White paint leaves the shop field untinted by the kiosk's green. The quad hangs 0.02 m in
  // front of the wall at z = 1.2 to stay clear of its plane.
  form.paint = paint({1, 1, 1});
  add_quad(form, at({0, 0, 1.22}), {{-1.3, 0.9}, {1.3, 2.2}}, SHOP);
  form.paint = STEEL;
  add_box(form, {3.7, 0.16, 3.1}, at({0, 2.6, 0.1}), METAL);
}
void monument(Form& form) {
  form.paint = paint(rgb(0xb5ab96));
  add_box(form, {4.6, 0.35, 4.6}, at({0, 0.17, 0}), STONE);
  add_box(form, {3.6, 0.5, 3.6}, at({0, 0.5, 0}), STONE);
  add_box(form, {2.9, 2.6, 2.9}, at({0, 2.0, 0}), STONE);
  add_box(form, {3.3, 0.24, 3.3}, at({0, 3.2, 0}), STONE);
  const std::size_t first = corners(form);
  form.add(loft({{{-1.05, -1.05}, {1.05, -1.05}, {1.05, 1.05}, {-1.05, 1.05}},
                 {{-0.6, -0.6}, {0.6, -0.6}, {0.6, 0.6}, {-0.6, 0.6}},
                 {{-0.02, -0.02}, {0.02, -0.02}, {0.02, 0.02}, {-0.02, 0.02}}},
                std::array{3.3, 11.2, 12.2})
               .outward());
  wear(form, first, STONE);
}
void street_lamp(Form& form) {
  form.paint = STEEL;
  add_box(form, {0.3, 0.6, 0.3}, at({0, 0.3, 0}), METAL);
  add_box(form, {0.13, 5.9, 0.13}, at({0, 3.2, 0}), METAL);
  add_box(form, {1.5, 0.1, 0.1}, at({0.65, 6.1, 0}), METAL);
  // A paint with another finish goes to another surface. The corners must therefore be counted
  // after this line, or wear() would start at the wrong place.
  form.paint = DARK_GLASS;
  const std::size_t first = corners(form);
  form.box({0.7, 0.1, 0.26}, at({1.15, 6.02, 0}), 0);
  wear(form, first, LIT);
}
void traffic_light(Form& form) {
  form.paint = STEEL;
  add_box(form, {0.12, 3.6, 0.12}, at({0, 1.8, 0}), METAL);
  form.paint = paint(rgb(0x2a2d2c));
  add_box(form, {0.34, 0.95, 0.3}, at({0, 3.3, 0.12}));
  const Color lamps[] = {rgb(0x8e2f26), rgb(0xa07a2e), rgb(0x3e7a4a)};
  for (int i = 0; i < 3; ++i) {
    form.paint = paint(lamps[i]);
    add_box(form, {0.2, 0.2, 0.04}, at({0, 3.6 - 0.3 * i, 0.28}));
  }
}
void cone(Form& form) {
  form.paint = paint(rgb(0xb5562f));
  const std::size_t first = corners(form);
  form.lathe({{0.2, 0}, {0.2, 0.04}, {0.13, 0.05}, {0.03, 0.6}, {0, 0.6}}, {}, 7);
  wear(form, first, PLAIN);
}
void refuse_bin(Form& form) {
  form.paint = paint(rgb(0x4c5a45));
  add_box(form, {1.2, 1.1, 0.8}, at({0, 0.62, 0}), METAL);
  form.paint = paint(rgb(0x3c4838));
  add_box(form, {1.28, 0.14, 0.9}, pose_at({0, 1.22, 0}, {6, 0, 0}), METAL);
}
void pallet_stack(Form& form) {
  form.paint = TIMBER;
  // One box about as high as the stack, whose top pallet ends at 0.88 m. The full form turns its
  // six pallets from -7 to 8 degrees, 3 degrees apart, so the edges do not line up.
  if (!form.full()) return add_box(form, {1.2, 0.85, 0.9}, at({0, 0.45, 0}));
  for (int i = 0; i < 6; ++i)
    add_box(form, {1.2, 0.1, 0.9}, pose_at({0, 0.08 + 0.15 * i, 0}, {0, i * 3.0 - 7, 0}));
}
void crane(Form& form) {  // a mast with its arm far above the roofs
  form.paint = paint(rgb(0xc09a44));
  for (const double x : {-0.7, 0.7})
    for (const double z : {-0.7, 0.7}) add_box(form, {0.14, 30, 0.14}, at({x, 15, z}), METAL);
  // Braces alternate in slant from level to level. Starting at 0.8 m puts y / 1.45 near the middle
  // between whole numbers, 0.55, 1.55 and so on, so rounding errors cannot flip the parity. A 2 m
  // bar at 45 degrees spans about 1.41 m, the distance between the posts.
  for (double y = 0.8; y < 29; y += 1.45)
    for (int side = 0; side < 4; ++side)
      add_box(form, {2.0, 0.08, 0.08},
              pose_at({0, y, 0}, {0, 90.0 * side, 0}) *
                  pose_at({0, 0, 0.7}, {0, 0, int(y / 1.45) % 2 ? 45.0 : -45.0}),
              METAL);
  // The arm reaches from x = -8 to 28 m, with the block at its short end and the cable hanging
  // from x = 19 m.
  add_box(form, {36, 0.9, 0.9}, at({10, 30.6, 0}), METAL);
  add_box(form, {2.6, 2.2, 1.6}, at({-7, 30, 0}));
  form.paint = paint(rgb(0x4a4d4b));
  add_box(form, {0.05, 14, 0.05}, at({19, 23, 0}));
}

}  // namespace

// Widths and heights are chosen so that add_side() gets whole bays without stretching: 16.2 m is
// six bays of 2.7 m, and the department store's 17.7 m less 0.9 m is four floors of 4.2 m. Keep
// this in mind when changing a size or a Facade.
const std::vector<House> HOUSES = {
    {"apartments", {16.2, 20.7, 13.5}, apartments},
    {"tenement", {16.2, 17.4, 13.5}, tenement},
    {"brick_house", {16.2, 14.1, 13.5}, brick_house},
    {"corner_house", {16.2, 20.7, 13.5}, corner_house},
    {"office", {18.9, 24, 16.2}, office},
    {"department_store", {32.4, 17.7, 21.6}, department_store},
    {"garage", {32.4, 7.5, 13.5}, garage},
    {"skyline", {25.2, 25.9, 16.8}, skyline},
    {"construction", {22, 16, 22}, construction},
};

const std::vector<Prop> PROPS = {
    {"car", {1.8, 1.4, 4.3}, "metal", car},
    {"car_red", {1.8, 1.4, 4.3}, "metal", car_red},
    {"car_sand", {1.8, 1.4, 4.3}, "metal", car_sand},
    {"van", {2.0, 2.3, 4.9}, "metal", van},
    {"bus", {2.6, 2.8, 10.7}, "metal", bus},
    {"barrier", {0.7, 0.9, 3.0}, "masonry", barrier},
    {"container", {2.5, 2.6, 6.0}, "metal", container},
    {"planter", {2.4, 0.7, 1.1}, "masonry", planter},
    {"kiosk", {3.2, 2.6, 2.4}, "metal", kiosk},
    {"monument", {3.4, 4.0, 3.4}, "masonry", monument},
    {"street_lamp", {}, "", street_lamp},
    {"traffic_light", {}, "", traffic_light},
    {"bench", {}, "", bench},
    {"cone", {}, "", cone},
    {"refuse_bin", {}, "", refuse_bin},
    {"pallet_stack", {}, "", pallet_stack},
    {"crane", {2.0, 20, 2.0}, "metal", crane},
};

void make_models() {
  // Shades the form before saving it, so callers pass it unshaded. Coarser forms that are separate
  // objects have to be shaded by the caller, as `far` is below.
  const auto save = [](std::string_view key, Form& form, std::vector<ModelFile::Coarser> coarser = {}) {
    form.shade(0.45);
    save_model(KIT + "models/" + std::string(key) + ".glb", form, std::move(coarser));
  };
  for (const House& house : HOUSES) {
    Form form;
    house.build(house, form);
    save(house.key, form);
  }
  for (const Prop& prop : PROPS) {
    // The same build function runs twice; the helpers ask form.full() to decide which shapes to
    // simplify.
    Form form, far(Detail::FAR);
    prop.build(form);
    prop.build(far);
    far.shade(0.45);
    // Panes lie so close to the steel that no automatic form would keep them in sight, wheels would lose
    // their corners, pallets their edges, and slanting sides would take their light from the worn edges.
    constexpr double PANES = 0.04, GAPS = 0.15, EDGES = 0.0085;  // m
    // The entries hold pointers to the local `form` and `far`, which must outlive the call to
    // save().
    std::vector<ModelFile::Coarser> coarser;
    // The prefix covers car, car_red and car_sand alike.
    if (prop.key.starts_with("car") || prop.key == "van" || prop.key == "bus")
      coarser.push_back({&far, PANES});
    // Here the full form itself serves as the first coarser step, and the single box follows as
    // the second.
    if (prop.key == "pallet_stack") coarser = {{&form, PANES}, {&far, GAPS}};
    if (prop.key == "barrier") coarser.push_back({&far, EDGES});
    save(prop.key, form, std::move(coarser));
  }
}

}  // namespace tess::City
