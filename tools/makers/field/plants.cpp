// Trees, shrubs and grass, as models. A surface called "oak_leaves" or "bark" wears the
// picture of that name beside it.
//
// Leaves are lit as the whole crown is: their normals point away from the middle of the
// heap that they belong to. Colours of vertices say how much light gets there.

#include <algorithm>
#include <vector>

#include "engine/core/random.hpp"
#include "field/field.hpp"
#include "field/portrait.hpp"
#include "kit/model_file.hpp"
#include "kit/outputs.hpp"

namespace tess {

namespace {

// Builds plants out of textured cards and round limbs, and writes each as a model. A Plant gathers
// triangles by finish and owns the random stream that shapes it, so the order of draws is part of
// its look. Broad-leaved trees and the shrub grow from a Habit, whose ellipsoids place the cards
// and also set their normals and light; the pine is built in tiers, grass from single strips.
// Trees are then portrayed from their finished form for a second, far simpler model, so that step
// has to come last.
const Finish BARK{"bark", 0, 0.95}, BIRCH_BARK{"birch_bark", 0, 0.9};
const Finish PINE_LEAVES{"pine_leaves", 0, 0.85}, BIRCH_LEAVES{"birch_leaves", 0, 0.85},
    OAK_LEAVES{"oak_leaves", 0, 0.85}, BLADES{"blades", 0, 0.9};

// The colour that stands for so much light.
Color grey(double light) {
  // Light is linear and the colour is encoded with a gamma of 2.2: 0.5 becomes about 0.73. Light
  // above 1 counts as 1.
  const double seen = std::pow(std::min(light, 1.0), 1 / 2.2);
  return {seen, seen, seen};
}

// Quarters of a picture of leaves.
constexpr Rect quarter(int column, int row) {
  // The inset of 0.012 is about 6 pixels of a picture 512 wide, just past the 5 that are left
  // empty round each quarter. Cards thus show no empty rim and nothing of the neighbouring
  // quarter.
  return {{0.5 * column + 0.012, 0.5 * row + 0.012}, {0.5 * column + 0.488, 0.5 * row + 0.488}};
}
// These follow the order in which the leaf pictures are painted: three boughs, then the thicket at
// the lower right.
const Rect BOUGHS[] = {quarter(0, 0), quarter(1, 0), quarter(0, 1)}, THICKET = quarter(1, 1);

struct Lobe {  // a heap of leaves
  // `reach` holds the half-axes of an ellipsoid, and none of them may be 0.
  Vec3 middle, reach;
  // Dividing by the square of the reach gives the direction square to the ellipsoid's surface; a
  // plain line from the middle would be wrong on flattened heaps.
  Vec3 normal(const Vec3& at) const { return normalized((at - middle) / (reach * reach)); }
  // In shares of the reach: 1.25 m from the middle of a heap that reaches 2.5 m that way gives
  // 0.5.
  double depth(const Vec3& at) const { return length((at - middle) / reach); }  // below 1 inside
};

class Plant {
 public:
  explicit Plant(std::uint64_t seed) : random(seed) {}

  // All builders draw from this one stream. An added draw reshapes everything that is built after
  // it, in this plant alone.
  Random random;
  Form form;

  void triangle(const Finish& finish, const Form::Corner& a, const Form::Corner& b, const Form::Corner& c) {
    auto& corners = surface(finish).corners;
    corners.insert(corners.end(), {a, b, c});
  }
  // Corners counter-clockwise as seen from the front.
  void quad(const Finish& finish, const Form::Corner& a, const Form::Corner& b, const Form::Corner& c,
            const Form::Corner& d) {
    // Split along the diagonal from a to c; both halves keep the direction of turning.
    triangle(finish, a, b, c);
    triangle(finish, a, c, d);
  }

  // A round limb through points, thinner and thinner; `light` at its foot and at its end.
  void limb(const Finish& finish, const std::vector<Vec4>& stations, int sides, Vec2 light = {0.7, 0.6}) {
    // Length so far, which runs the bark along the limb at one repeat for every 2 m, however far
    // apart the stations are. With fewer than two stations nothing is added.
    double along = 0;
    for (std::size_t i = 0; i + 1 < stations.size(); ++i) {
      const Vec3 from(stations[i]), to(stations[i + 1]);
      const double next = along + length(to - from);
      const std::size_t last = stations.size() - 1;
      auto corner = [&](std::size_t station, int side) {
        // Where it bends both parts share one ring, or one would see through between them.
        const Vec4 way = stations[std::min(station + 1, last)] - stations[station > 0 ? station - 1 : 0];
        // The last side reaches a full turn and u = 1 rather than returning to corner 0, or the
        // picture would run backwards across the closing side.
        const double angle = TAU * side / sides;
        const Vec3 out = standing_on(normalized(Vec3(way))) * Vec3(std::cos(angle), 0, -std::sin(angle));
        return Form::Corner{Vec3(stations[station]) + out * stations[station].w,
                            out,
                            {double(side) / sides, -0.5 * (station == i ? along : next)},
                            grey(lerp(light.x, light.y, double(station) / double(last)))};
      };
      for (int side = 0; side < sides; ++side)
        quad(finish, corner(i, side), corner(i, side + 1), corner(i + 1, side + 1), corner(i + 1, side));
      along = next;
    }
  }

  // A card with a picture whose foot stands at `root`.
  template <class Normal, class Light>
  void card(const Finish& finish, const Rect& part, const Vec3& root, const Vec3& up, const Vec3& aside,
            Normal&& normal, Light&& light) {
    // `root` is the middle of the lower edge, `aside` the whole width and `up` the whole height.
    // The front looks along cross(aside, up).
    auto corner = [&](double x, double y) {
      const Vec3 at = root + aside * (x - 0.5) + up * y;
      return Form::Corner{at,
                          normal(at),
                          {lerp(part.low.x, part.high.x, x), lerp(part.high.y, part.low.y, y)},
                          color_of(light(at))};
    };
    quad(finish, corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1));
  }

  void save(const std::string& name) const { save_model("assets/range_vegetation/" + name + ".glb", form); }

 private:
  // Two overloads let a card's `light` answer either with an amount of light or with a finished
  // colour.
  static Color color_of(double light) { return grey(light); }
  static Color color_of(const Color& color) { return color; }

  Form::Surface& surface(const Finish& finish) {
    // Each finish has one surface, made when it is first used.
    for (auto& known : form.surfaces)
      if (known.finish == finish) return known;
    return form.surfaces.emplace_back(Form::Surface{finish, {}});
  }
};

// From afar: pictures of the tree on cards that cross.
void distant(const Plant& tree, const std::string& name, const Finish& bark, const Finish& leaves) {
  Box crown;
  double trunk = 0;
  for (const Form::Surface& surface : tree.form.surfaces) {
    for (const Form::Corner& corner : surface.corners) {
      // Distance from the trunk's axis. Adding it on both sides makes the box symmetric and wide
      // enough for the tree from any side, and keeps the cards centred on the trunk.
      const double away = length(Vec2(corner.at.x, corner.at.z));
      if (surface.finish == leaves)
        for (const double side : {-away, away}) crown.add({side, corner.at.y, side});
      else if (corner.at.y < 0.5)
        trunk = std::max(trunk, 0.7 * away);
    }
  }
  // The margin of 5 % keeps the outermost leaves off the edge. The portrait and the cards have to
  // share this size, or the tree would look stretched.
  const Vec3 middle = crown.center(), size = crown.size() * 1.05;
  const std::string afar = name + "_distant";
  const Portrait portrait = Portrait::paint(tree.form, middle, {size.x, size.y});
  save_output("assets/range_vegetation/" + afar + "_leaves.png", portrait.colors.png());
  save_output("assets/range_vegetation/" + afar + "_leaves_facing.png", portrait.facing.png());

  Plant plant(0);
  // Three sides are enough from afar. The trunk ends a tenth of the height inside the crown, so
  // that no gap shows below the leaves.
  plant.limb(bark, {Vec4(0, -0.25, 0, trunk * 1.2), Vec4(0, crown.low.y + 0.1 * size.y, 0, trunk * 0.8)}, 3,
             {0.6, 0.45});
  const Finish pictures{afar + "_leaves", 0, 0.85};
  for (int view = 0; view < Portrait::VIEWS; ++view) {
    // Each view fills a square with half the picture's side, and its card stands across the
    // direction from which it is seen.
    const Vec2 corner = Portrait::corner(view);
    const Vec3 aside = Portrait::aside(view), ahead = cross(aside, UP);
    plant.card(
        pictures, {corner, corner + Vec2(0.5)}, middle - UP * (size.y / 2), UP * size.y, aside * size.x,
        [&](const Vec3&) { return ahead; }, [](const Vec3&) { return 1.0; });
  }
  plant.save(afar);
}

// ---- Broad-leaved trees

struct Habit {
  // Finishes are held by reference and have to outlive the habit.
  const Finish& bark;
  const Finish& leaves;
  // Only the light is scaled by this. How tall the tree grows is decided by `lobes`, so change
  // both together.
  double height;            // m
  double trunk;             // its radius at the ground
  double fork;              // height at which boughs begin
  // At least one is needed: the first also sets the top of the trunk and has a share in every
  // normal.
  std::vector<Lobe> lobes;  // the first is the largest
  int boughs;
  double bough;     // length of one
  double hang = 0;  // how much they droop
};

double crown_light(const Habit& habit, const Vec3& at) {
  // The smallest depth counts, since a spot deep inside one heap is dark even if it lies outside
  // the others. Starting at 2 is as good as far outside, because light no longer grows beyond 1.1.
  double outside = 2;
  for (auto& lobe : habit.lobes) outside = std::min(outside, lobe.depth(at));
  // Deep inside at the height of the fork this gives 0.62 * 0.82, about 0.51; at the top of the
  // rim it gives 1.06.
  return lerp(0.62, 1, smoothstep(0.55, 1.1, outside)) *
         lerp(0.82, 1.06, smoothstep(habit.fork, habit.height, at.y));
}

Vec3 crown_normal(const Habit& habit, const Vec3& at) {
  const Lobe* nearest = &habit.lobes[0];
  for (auto& lobe : habit.lobes)
    if (lobe.depth(at) < nearest->depth(at)) nearest = &lobe;
  // The nearest heap gives the shape, the first ties all heaps into one crown, and the upward part
  // keeps the lower side from turning fully away from the sky.
  return normalized(nearest->normal(at) + 0.6 * habit.lobes[0].normal(at) + Vec3(0, 0.75, 0));
}

// Answers where it forks.
Vec3 add_trunk(Plant& plant, const Habit& habit, int sides) {
  // The trunk runs from below the ground, so that no gap shows on a slope, up to the middle of the
  // first heap, where leaves hide its open end.
  const double r = habit.trunk, top = habit.lobes[0].middle.y;
  const double lean = plant.random.real(-0.1, 0.1);
  const Vec3 fork(lean, habit.fork, -lean);
  plant.limb(habit.bark,
             {Vec4(0, -0.25, 0, r * 1.5), Vec4(0, 0.35, 0, r), Vec4(fork, r * 0.78),
              Vec4(lean * 1.6, top, lean, r * 0.3)},
             sides, {0.62, 0.4});
  return fork;
}

// Dark boughs behind the others, so that little sky shows through the middle.
void add_core(Plant& plant, const Habit& habit, const Lobe& lobe) {
  constexpr int BOUGHS_INSIDE = 11;
  for (int i = 0; i < BOUGHS_INSIDE; ++i) {
    // An angle of 2.4 is close to the golden angle, so successive boughs spread evenly round the
    // heap without any random draw. Heights stop at about 0.73 either way, which keeps `way` from
    // pointing straight up, where `level` would have no direction.
    const double height = lerp(-0.8, 0.8, (i + 0.5) / BOUGHS_INSIDE), angle = 2.4 * i;
    const Vec3 out(std::cos(angle) * std::sqrt(1 - height * height), height,
                   std::sin(angle) * std::sqrt(1 - height * height));
    const Vec3 way = normalized(out * lobe.reach + Vec3(0, 0.3, 0)), level = normalized(cross(way, UP));
    // Measured by the shortest reach so that the core stays inside: a card ends 0.65 * 1.15, or
    // about 0.75 of that reach, from the middle.
    const double size = 1.15 * std::min({lobe.reach.x, lobe.reach.y, lobe.reach.z});
    plant.card(
        habit.leaves, BOUGHS[i % 3], lobe.middle - way * (0.35 * size), way * size,
        rotation(way, i % 2 ? 0.5 : -0.5) * level * (1.2 * size),
        [&](const Vec3& at) { return crown_normal(habit, at); },
        [&](const Vec3& at) { return 0.62 * crown_light(habit, at); });
  }
}

void add_boughs(Plant& plant, const Habit& habit) {
  Random& random = plant.random;
  double surface = 0;
  for (const Lobe& lobe : habit.lobes) surface += lobe.reach.x * lobe.reach.y;
  // The limit on tries ends the search when the heaps overlap so much that few places are free;
  // the crown then has fewer boughs.
  for (int placed = 0, tries = 0; placed < habit.boughs && tries < 4000; ++tries) {
    // The oak's first heap weighs 2.5 * 2.2 = 5.5 of about 17.8 in all, so it gets some 31 % of
    // the tries. The walk below takes off one weight after another until nothing is left.
    double place = random.real(0, surface);  // large heaps bear more of them
    // Stands if rounding leaves a little over after the last heap.
    const Lobe* chosen = &habit.lobes[0];
    for (const Lobe& one : habit.lobes)
      if ((place -= one.reach.x * one.reach.y) <= 0) {
        chosen = &one;
        break;
      }
    const Lobe& lobe = *chosen;
    // Even heights and even angles spread points evenly over a sphere, which the reach then
    // stretches. The very bottom is left out.
    const double height = random.real(-0.95, 1), angle = random.real(0, TAU),
                 flat = std::sqrt(1 - height * height);
    const Vec3 out(flat * std::cos(angle), height, flat * std::sin(angle));
    const Vec3 tip = lobe.middle + out * lobe.reach * random.real(0.86, 1.04);
    // A tip is at least 0.86 deep in its own heap, so only another heap can reject it.
    const bool buried = std::any_of(habit.lobes.begin(), habit.lobes.end(),
                                    [&](const Lobe& other) { return other.depth(tip) < 0.74; });
    if (buried) continue;
    ++placed;
    const double size = habit.bough * random.real(0.8, 1.2);
    // The bough follows the surface outwards with some disorder; `hang` pulls it down.
    const Vec3 way =
        normalized(lobe.normal(tip) + Vec3(random.real(-0.35, 0.35), random.real(-0.1, 0.35) - habit.hang,
                                           random.real(-0.35, 0.35)));
    // Cards stand rather than lie: trees are looked at from the ground.
    const Vec3 level = normalized(cross(way, UP) + Vec3(0.001, 0, 0));
    // The small push along x in `level` gives a direction even when the bough points straight up.
    // The turn is between 14 and 63 degrees to either side.
    const Vec3 aside = rotation(way, random.real(0.25, 1.1) * (random.chance(0.5) ? 1 : -1)) * level;
    // The card begins 0.62 of its size before the tip and stands out beyond it by the rest, so the
    // crown grows larger than its heaps: by some 0.6 m for an oak bough of 1.65 m.
    plant.card(
        habit.leaves, BOUGHS[placed % 3], tip - way * (0.62 * size), way * size, aside * (size * 0.95),
        [&](const Vec3& at) { return crown_normal(habit, at); },
        [&](const Vec3& at) { return crown_light(habit, at) * 1.02; });
  }
}

void broad_leaved(const std::string& name, const Habit& habit, std::uint64_t seed) {
  Plant plant(seed);
  const Vec3 fork = add_trunk(plant, habit, 6);
  for (std::size_t i = 1; i < habit.lobes.size(); i += 2) {  // boughs that are seen below the leaves
    // Starts a little below the fork, inside the trunk, so that the joint is hidden; it ends short
    // of the heap's middle, among the leaves.
    const Vec3 to = habit.lobes[i].middle, from = fork - UP * 0.1;
    plant.limb(habit.bark, {Vec4(from, habit.trunk * 0.5), Vec4(lerp(from, to, 0.9), habit.trunk * 0.2)}, 4,
               {0.5, 0.35});
  }
  for (auto& lobe : habit.lobes) add_core(plant, habit, lobe);
  add_boughs(plant, habit);
  plant.save(name);
  // Needs the whole crown, since its box and its portrait are taken from the finished form.
  distant(plant, name, habit.bark, habit.leaves);
}

// ---- Spruces

void pine() {
  constexpr double HEIGHT = 11.5, FOOT = 1.3;
  Plant plant(31);
  Random& random = plant.random;
  plant.limb(BARK, {Vec4(0, -0.25, 0, 0.3), Vec4(0, 0.5, 0, 0.21), Vec4(0, HEIGHT * 0.8, 0, 0.05)}, 5,
             {0.6, 0.35});
  // How far boughs reach at a height: 2.47 m at FOOT, about 1.45 m halfway, 0.12 m at HEIGHT.
  // Heights above HEIGHT must not be asked for, as the power of a negative number would not be a
  // number.
  auto reach = [&](double y) { return 2.35 * std::pow(1 - (y - FOOT) / (HEIGHT - FOOT), 0.82) + 0.12; };
  // A dark cone inside, in storeys.
  constexpr int AROUND = 6, STOREYS = 3;
  for (int side = 0; side < AROUND; ++side) {
    for (int storey = 0; storey < STOREYS; ++storey) {
      auto corner = [&](int right, int up) {
        const double angle = TAU * (side + right) / AROUND, share = double(storey + up) / STOREYS;
        // At 0.4 of the reach the cone stays well behind the boughs and closes the view through
        // the tree.
        const double y = lerp(FOOT + 0.5, HEIGHT * 0.86, share), radius = reach(y) * 0.4;
        // The rise of 0.35 only tilts the normal; the corner itself takes its height from `y`.
        const Vec3 out(std::cos(angle), 0.35, std::sin(angle));
        return Form::Corner{{out.x * radius, y, out.z * radius},
                            normalized(out),
                            {right ? THICKET.high.x : THICKET.low.x, up ? THICKET.low.y : THICKET.high.y},
                            grey(lerp(0.45, 0.65, share))};
      };
      // The angle grows to the left as seen from outside, so the quad starts at the far side to
      // keep its front outwards.
      plant.quad(PINE_LEAVES, corner(1, 0), corner(0, 0), corner(0, 1), corner(1, 1));
    }
  }
  constexpr int TIERS = 15;
  double turn = 0;
  for (int tier = 0; tier < TIERS; ++tier) {
    // From 1.3 m to 10.6 m. The power sets the lower tiers slightly further apart.
    const double y = lerp(FOOT, HEIGHT - 0.9, std::pow(tier / double(TIERS - 1), 0.93));
    const int boughs = tier < 10 ? 7 : tier < 13 ? 5 : 4;
    // Outwards from the trunk with a rise that follows the reach of the tier, so the whole tree is
    // lit as one cone.
    const auto normal = [&](const Vec3& at) {
      return normalized(Vec3(at.x, 0, at.z) + Vec3(0, 0.4 * reach(y) + 0.1, 0));
    };
    const auto light = [&](const Vec3& at) {
      // Dark near the trunk and bright at the ends, and brighter overall towards the top.
      return lerp(0.62, 1.04, smoothstep(0.15, 1, length(Vec2(at.x, at.z)) / reach(y))) *
             lerp(0.8, 1.05, y / HEIGHT);
    };
    for (int i = 0; i < boughs; ++i) {
      const double angle = turn + TAU * (i + random.real(-0.16, 0.16)) / boughs,
                   size = reach(y) * random.real(0.86, 1.14);
      const Vec3 out(std::cos(angle), 0, std::sin(angle));
      // Low boughs droop and high ones rise: the slope runs from between -0.42 and -0.2 at the
      // lowest tier to between 0.05 and 0.27 at the highest.
      const Vec3 way = normalized(out + UP * (random.real(-0.42, -0.2) + 0.5 * tier / TIERS));
      const Vec3 level = normalized(cross(way, UP));
      const Vec3 aside = rotation(way, random.real(0.3, 0.75) * (i % 2 ? 1 : -1)) * level;
      plant.card(PINE_LEAVES, BOUGHS[i % 3], Vec3(0, y, 0) + way * (0.08 * size), way * (size * 1.02),
                 aside * (size * 0.86 + 0.2), normal, light);
    }
    // Twigs that hang before the trunk: boughs that point at the viewer hide little.
    for (int i = 0; i < 5; ++i) {
      // Shifted by 0.3 to 0.7 of a step, with five to a tier whatever the number of boughs.
      const double angle = turn + TAU * (i + random.real(0.3, 0.7)) / 5,
                   size = reach(y) * random.real(0.8, 1);
      const Vec3 out(std::cos(angle), 0, std::sin(angle)), down = normalized(0.7 * out - UP);
      plant.card(PINE_LEAVES, BOUGHS[i % 3], Vec3(0, y + 0.45 * size, 0) + out * (0.3 * size),
                 down * (size * 0.85), cross(out, UP) * (size * 0.95), normal, light);
    }
    turn += 0.83;
  }
  for (int i = 0; i < 2; ++i) {  // the top shoot
    const Vec3 aside(std::cos(i * PI / 2), 0, std::sin(i * PI / 2));
    // Two cards at right angles, from 9.8 m to 11.7 m. They rise above HEIGHT, where `reach` does
    // not hold, so they bring their own normal and light.
    plant.card(
        PINE_LEAVES, BOUGHS[i], Vec3(0, HEIGHT - 1.7, 0), UP * 1.9, aside * 1.0,
        [&](const Vec3& at) { return normalized(Vec3(at.x, 0.3, at.z)); }, [](const Vec3&) { return 1.05; });
  }
  plant.save("pine");
  distant(plant, "pine", BARK, PINE_LEAVES);
}

void oak() {
  // Five smaller heaps surround and top the first. Every second one gets a visible limb, three in
  // all here.
  const Habit habit{.bark = BARK,
                    .leaves = OAK_LEAVES,
                    .height = 8.4,
                    .trunk = 0.26,
                    .fork = 2.1,
                    .lobes = {{{0, 5.5, 0}, {2.5, 2.2, 2.5}},
                              {{2.0, 4.8, 0.5}, {1.7, 1.4, 1.6}},
                              {{-0.6, 5.0, 2.0}, {1.7, 1.45, 1.6}},
                              {{-2.0, 4.8, -0.4}, {1.7, 1.45, 1.7}},
                              {{0.5, 4.7, -2.0}, {1.7, 1.4, 1.6}},
                              {{0.3, 6.9, 0.1}, {1.9, 1.35, 1.9}}},
                    .boughs = 150,
                    .bough = 1.65};
  broad_leaved("oak", habit, 33);
}

void birch() {
  // Narrow, high heaps and a positive `hang` make the crown slim and its boughs drooping.
  const Habit habit{.bark = BIRCH_BARK,
                    .leaves = BIRCH_LEAVES,
                    .height = 9.6,
                    .trunk = 0.15,
                    .fork = 2.4,
                    .lobes = {{{0, 5.8, 0}, {1.6, 2.6, 1.6}},
                              {{1.0, 4.3, 0.4}, {1.3, 1.5, 1.25}},
                              {{-0.8, 4.7, 0.8}, {1.25, 1.6, 1.25}},
                              {{-0.5, 4.1, -1.0}, {1.25, 1.5, 1.25}},
                              {{0.1, 7.7, 0.1}, {1.1, 1.6, 1.1}}},
                    .boughs = 150,
                    .bough = 1.4,
                    .hang = 0.4};
  broad_leaved("birch", habit, 39);
}

void shrub() {
  // The heaps reach below the ground, so leaves begin right at it. Only leaves are built, with a
  // core in the largest heap alone.
  const Habit habit{.bark = BARK,
                    .leaves = OAK_LEAVES,
                    .height = 1.5,
                    .trunk = 0.04,
                    .fork = 0.1,
                    .lobes = {{{0, 0.36, 0}, {0.75, 0.62, 0.7}},
                              {{0.55, 0.24, 0.25}, {0.55, 0.45, 0.5}},
                              {{-0.5, 0.27, -0.2}, {0.55, 0.5, 0.55}}},
                    .boughs = 46,
                    .bough = 0.85};
  Plant plant(37);
  add_core(plant, habit, habit.lobes[0]);
  add_boughs(plant, habit);
  plant.save("shrub");
}

// ---- Grass: strips whose blades the material cuts out. Their u runs from 2n to 2n + 1 across
// the strip n, their v from the root to the tips.

struct Grass {
  const char* name;
  int strips;
  // `lean` is a share of the height: 0.55 at 0.42 m moves the tips about 0.23 m aside, before
  // chance alters it.
  double width, height, lean, spread;  // m, but for `lean`; `spread`: strips stand so far from the middle
  Color paint;                         // against the colour of the ground
};

void tuft(const Grass& grass, std::uint64_t seed) {
  Plant plant(seed);
  for (int i = 0; i < grass.strips; ++i) {
    // Half a turn is enough for all strips, since a strip turned by a whole half would lie in the
    // same plane again.
    const double angle = PI * (i + plant.random.real(-0.2, 0.2)) / grass.strips;
    const Vec3 aside(std::cos(angle), 0, std::sin(angle)), out(-std::sin(angle), 0, std::cos(angle));
    // The square root spreads strips evenly over the round patch; without it they would crowd in
    // the middle.
    const double turn = 2.4 * i, away = grass.spread * std::sqrt((i + 0.5) / grass.strips);
    const Vec3 root(std::cos(turn) * away, 0, std::sin(turn) * away);
    const double height = grass.height * plant.random.real(0.82, 1.15);
    // Neighbours lean to opposite sides. The lean is added to the full height, so a leaning strip
    // is longer but no lower.
    const Vec3 up(out * (grass.lean * height * (i % 2 ? 1 : -1) * plant.random.real(0.5, 1.2)) + UP * height);
    auto corner = [&](double x, double y) {
      return Form::Corner{
          root + aside * ((x - 0.5) * grass.width * (1 + 0.2 * y)) + up * y, UP, {2 * i + x, y}, grass.paint};
    };
    plant.quad(BLADES, corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1));
  }
  plant.save(grass.name);
}

}  // namespace

// Every plant has its own seed, so changing one leaves the others as they are.
void make_plants() {
  pine();
  birch();
  oak();
  shrub();
  tuft({"field_grass", 7, 0.95, 0.42, 0.55, 0.62, {1, 1, 0.97}}, 41);
  tuft({"dry_grass", 6, 0.9, 0.52, 0.6, 0.5, {1, 0.97, 0.9}}, 42);
  tuft({"roadside_reeds", 4, 0.5, 0.85, 0.28, 0.16, {0.9, 0.95, 0.84}}, 43);
}

}  // namespace tess
