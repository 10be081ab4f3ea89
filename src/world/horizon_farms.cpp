// What people built around the proving ground: farms, a power line, marker posts.

#include "shapes/geometry.hpp"
#include "world/horizon.hpp"

namespace tess {
namespace {

struct House {
  const char* batch;
  double width, wall, depth, ridge;  // m; the ridge above the wall
  Color plaster, tiles;
  std::vector<double> windows;  // heights of the rows on the front
  bool chimney;                 // without one it is a shed with a door
};

// The order counts: build_farms picks by index, 2 for the shed and 0 or 1 for the dwellings. Its
// array and the one in house_mesh have three places, so a fourth form needs both enlarged.
const House HOUSES[] = {
    {"Farm cottages", 7.8, 3.3, 5.9, 1.68, rgb(0xe3d3ae), rgb(0x9a6049), {1.37}, true},
    {"Masonry houses", 7.2, 4.8, 7.1, 2.15, rgb(0xe6dec8), rgb(0x8a5a4a), {1.23, 3.0}, true},
    {"Agricultural sheds", 12.0, 4.0, 8.5, 1.56, rgb(0xb0a287), rgb(0x7f6555), {}, false},
};

// Walls around the middle, a roof whose ridge runs along x, and a front towards +z.
class Builder {
 public:
  // The walls, roof, front and chimney have to be in the surface before the normals are made, and
  // the texture coordinates come last because they are chosen by normal.
  explicit Builder(const House& house) : house_(house) {
    walls();
    roof();
    front();
    if (house.chimney) chimney();
    make_flat_normals(surface_);
    for (std::size_t i = 0; i < surface_.positions.size(); ++i) {
      const Vec3 &p = surface_.positions[i], n = surface_.normals[i];
      // Walls facing along x have the same x throughout, so z runs along them instead; with x the
      // pattern would smear into streaks.
      surface_.uv.push_back(Vec2(std::abs(n.x) > 0.7 ? p.z : p.x, p.y + 0.48 * p.z) * 0.22);
    }
  }

  // Moves the surface out, so a Builder gives its mesh only once. The forms can share one material
  // because plaster, tiles and stone differ by vertex colour.
  MeshRef mesh() {
    static const MaterialRef material =
        Material::make(Material{.name = "Distant house",
                                .albedo_texture = Texture::load_pattern("assets/finish/concrete.png"),
                                .vertex_colors = true,
                                .roughness = 0.92,
                                .uv_scale = Vec3(1.43)});
    return Mesh::make(std::move(surface_), material);
  }

 private:
  // Corners clockwise seen from outside.
  void quad(const Color& color, const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d) {
    add_quad(surface_, a, b, c, d);
    // Only the corners just added get this colour, since resize leaves earlier entries alone. This
    // holds as long as a part is coloured right after it is added.
    surface_.colors.resize(surface_.positions.size(), color);
  }
  void triangle(const Color& color, const Vec3& a, const Vec3& b, const Vec3& c) {
    add_triangle(surface_, a, b, c);
    surface_.colors.resize(surface_.positions.size(), color);
  }

  void walls() {
    const double x = house_.width / 2, z = house_.depth / 2, h = house_.wall, top = h + house_.ridge;
    const Color back = house_.plaster.darkened(0.07), low_side = house_.plaster.darkened(0.04);
    constexpr double CELLAR = -3, PLINTH = 0.45;  // many stand on a slope
    const Color stone = rgb(0x9a927e);
    const auto around = [&](double low, double high, const Color& front, const Color& rear,
                            const Color& left) {
      quad(front, {-x, low, z}, {-x, high, z}, {x, high, z}, {x, low, z});
      quad(rear, {x, low, -z}, {x, high, -z}, {-x, high, -z}, {-x, low, -z});
      quad(front, {x, low, z}, {x, high, z}, {x, high, -z}, {x, low, -z});
      quad(left, {-x, low, -z}, {-x, high, -z}, {-x, high, z}, {-x, low, z});
    };
    around(CELLAR, PLINTH, stone, stone, stone);
    around(PLINTH, h, house_.plaster, back, low_side);
    triangle(house_.plaster, {x, h, z}, {x, top, 0}, {x, h, -z});
    triangle(low_side, {-x, h, -z}, {-x, top, 0}, {-x, h, z});
  }

  void roof() {
    const double x = house_.width / 2 + 0.33, z = house_.depth / 2 + 0.28, top = house_.wall + house_.ridge;
    // The overhang continues the pitch of the gables, so the eaves hang below the top of the wall:
    // for the cottages 4.98 - 1.68 * 3.23 / 2.95 gives about 3.14 m against a wall of 3.3 m.
    const double eaves = top - house_.ridge * z / (house_.depth / 2);
    quad(house_.tiles, {-x, eaves, z}, {-x, top, 0}, {x, top, 0}, {x, eaves, z});
    quad(house_.tiles.darkened(0.1), {x, eaves, -z}, {x, top, 0}, {-x, top, 0}, {-x, eaves, -z});
  }

  void opening(double left, double right, double low, double high) {
    const double z = house_.depth / 2 + 0.03;
    quad(rgb(0x413e34), {left, low, z}, {left, high, z}, {right, high, z}, {right, low, z});
  }

  void front() {
    if (!house_.chimney) opening(-1.88, 1.42, 0.12, 2.82);
    // Sheds have no rows and skip this; masonry houses get two rows of two, the upper one ending
    // at 3.78 m under a wall top of 4.8 m.
    for (double height : house_.windows)
      for (double left : {-1.88, 1.18}) opening(left, left + 0.77, height, height + 0.78);
  }

  void chimney() {
    // The stack starts inside the roof and so needs no bottom face: on cottages at about 4.32 m,
    // where the roof over its front edge is at about 4.44 m.
    const double low = house_.wall + 0.61 * house_.ridge, high = low + 1.32;
    const double l = 0.9, r = 1.67, b = 0.19, f = 0.94;
    quad(house_.plaster.darkened(0.21), {l, low, f}, {l, high, f}, {r, high, f}, {r, low, f});
    quad(house_.plaster.darkened(0.17), {r, low, b}, {r, high, b}, {l, high, b}, {l, low, b});
    quad(house_.plaster, {r, low, f}, {r, high, f}, {r, high, b}, {r, low, b});
    quad(house_.plaster, {l, low, b}, {l, high, b}, {l, high, f}, {l, low, f});
    quad(house_.tiles, {0.85, high, 0.99}, {0.85, high, 0.14}, {1.72, high, 0.14}, {1.72, high, 0.99});
  }

  const House& house_;
  MeshSurface surface_;
};

// Builds a form on first request and keeps it for the run, so later horizons share it; form must
// be 0 to 2.
MeshRef house_mesh(int form) {
  static std::array<MeshRef, 3> known;
  MeshRef& mesh = known[form];
  if (!mesh) mesh = Builder(HOUSES[form]).mesh();
  return mesh;
}

}  // namespace

void Horizon::build_farms() {
  const struct {
    Vec2 center;
    int houses;
    double turned;  // radians
  } farms[] = {{{-81, -294}, 9, 0.2},
               {{-113, -285}, 4, 0.1},
               {{117, -273}, 4, -0.21},
               {{36, 184}, 4, 0.19},
               {{-156, 55}, 2, -0.31}};
  std::array<std::vector<Transform>, 3> houses;
  for (auto& farm : farms) {
    const double c = std::cos(farm.turned), s = std::sin(farm.turned);
    for (int i = 0; i < farm.houses; ++i) {
      // Rows of four, with 13.6 m between columns: i = 5 gives column -1 and row 1, so (-13.6,
      // 11.4) before the farm is turned.
      const Vec2 plot((i % 4 - 2) * 13.6, i / 4 * 11.4);
      Vec2 point = farm.center + Vec2(c * plot.x - s * plot.y, s * plot.x + c * plot.y);
      // A house takes four numbers from random_: two for its place, then size, then heading.
      // Another draw in between would change the houses after it too.
      point.x += random_.real(-2.1, 2.1);
      point.y += random_.real(-3.2, 3.2);
      // The first house of a farm is its shed, then masonry houses and cottages take turns: a farm
      // of four gets forms 2, 1, 0, 1.
      const std::size_t form = i == 0 ? 2 : i % 2 == 0 ? 0 : 1;
      const double size = random_.real(0.78, 1.21);
      houses[form].push_back(placed(point, farm.turned + random_.real(-0.16, 0.16), Vec3(size), 0.3));
    }
  }
  for (int form = 0; form < 3; ++form) add_batch(HOUSES[form].batch, house_mesh(form), houses[form]);
}

void Horizon::build_power_line() {
  const MaterialRef iron = Geometry::material(hex_color("504f3e"), 0.05, 0.87),
                    timber = Geometry::material(hex_color("796f54"), 0, 0.94);
  auto without_shadow = [](MeshNode& node) { node.shadow = Casting::OFF; };
  // The y of a map point is z in the world; the height comes from the land as drawn, so that poles
  // and posts meet the visible ground.
  auto ground = [&](const Vec2& point) { return Vec3(point.x, height_at(point), point.y); };

  MeshSurface wires;
  wires.kind = MeshSurface::Kind::LINES;
  Vec3 before(0.0);
  for (int i = 0; i < 12; ++i) {
    const Vec3 foot = ground({-26.5 - 6.1 * i, -149 - 13.3 * i + 5.8 * std::sin(0.49 * i)});
    without_shadow(Geometry::cylinder(*this, "Utility pole", 0.184, 7.75, foot + UP * 3.77, timber, 7));
    without_shadow(Geometry::box(*this, "Crossarm", {1.45, 0.14, 0.18}, foot + UP * 7.25, iron));
    const Vec3 top = foot + UP * 7.43;
    for (double aside : {-0.59, 0.59}) {
      constexpr int PIECES = 7;
      auto hanging = [&](int piece) {
        const double t = double(piece) / PIECES;
        // 4t(1 - t) is 0 at both poles and 1 halfway, for a sag of 0.65 m; with seven pieces the
        // lowest corners, at t = 3/7 and 4/7, hang about 0.64 m down.
        return lerp(before, top, t) + Vec3(aside, -0.65 * 4 * t * (1 - t), 0);
      };
      // The first pole has none before it, so i = 0 draws no wire and the initial value of before
      // is not used.
      for (int piece = 0; i > 0 && piece < PIECES; ++piece)
        add_line(wires, hanging(piece), hanging(piece + 1), {1, 1, 1});
    }
    before = top;
  }
  without_shadow(Geometry::mesh(*this, "Sagging utility lines", Mesh::make(std::move(wires)), iron));

  for (const Vec2& post : {Vec2(-32, -156), Vec2(-49, -192), Vec2(-72, -231)}) {
    const Vec3 foot = ground(post);
    without_shadow(Geometry::box(*this, "Roadside marker", {0.19, 1.46, 0.22}, foot + UP * 0.7, timber));
    without_shadow(Geometry::box(*this, "Marker reflector", {0.26, 0.33, 0.048}, foot + Vec3(0, 1.2, 0.114),
                                 Geometry::material(hex_color("c8bf9d"))));
  }
}

}  // namespace tess
