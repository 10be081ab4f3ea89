/*
 * Builds visible things from code: nodes with meshes and materials, bare surfaces for rings,
 * lathed solids and hulls, and the light of a scene. The material and node helpers look their
 * results up in static caches by the values they are made from, so equal requests hand out one
 * object. The surface builders share no state: they append triangles and then compute normals,
 * which need the finished geometry. Batches collects surfaces under their materials until mesh()
 * turns them into a single mesh.
 */
#include "shapes/geometry.hpp"

#include <algorithm>
#include <tuple>

#include "engine/core/cache.hpp"
#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"

namespace tess::Geometry {

namespace {

using Parts = std::array<double, 4>;

Parts parts(const Color& color) {
  return {color.r, color.g, color.b, color.a};
}

}  // namespace

// Alpha is part of the key, so a translucent paint and its opaque twin are two materials.
MaterialRef material(const Color& color, double metallic, double roughness) {
  static Cache<std::tuple<Parts, double, double>, MaterialRef> known(384);
  return known.get({parts(color), metallic, roughness}, [&] {
    return Material::make({.albedo = color, .metallic = metallic, .roughness = roughness});
  });
}

// Every argument goes into the key. One left out would hand a later caller the look of whoever
// asked first.
MaterialRef finish(const Color& color, const std::string& texture, double repeat, double metallic,
                   double roughness, bool world_anchored) {
  static Cache<std::tuple<Parts, std::string, double, double, double, bool>, MaterialRef> known(96);
  return known.get({parts(color), texture, repeat, metallic, roughness, world_anchored}, [&] {
    return Material::make(
        {.albedo = color,
         .albedo_texture = Texture::load(texture, {.filter = Texture::Filter::MIPMAPS, .repeat = true}),
         .metallic = metallic,
         .roughness = roughness,
         .mapping = world_anchored ? Material::Mapping::WORLD : Material::Mapping::OBJECT,
         .uv_scale = Vec3(repeat)});
  });
}

MeshNode& mesh(Node& parent, std::string_view name, MeshRef shape, MaterialRef paint, const Vec3& at) {
  auto node = std::make_unique<MeshNode>(std::move(shape), std::move(paint));
  node->set_name(name);
  node->set_position(at);
  return parent.add(std::move(node));
}

// Equal ones share their mesh, and are drawn in one call.
MeshNode& box(Node& parent, std::string_view name, const Vec3& size, const Vec3& at, MaterialRef paint) {
  static Cache<std::array<double, 3>, MeshRef> known(512);
  const MeshRef& shape = known.get({size.x, size.y, size.z}, [&] { return Mesh::make(Shapes::box(size)); });
  return mesh(parent, name, shape, std::move(paint), at);
}

// The number of sides belongs to the key too: the same radius and height with another count is
// another mesh.
MeshNode& cylinder(Node& parent, std::string_view name, double radius, double height, const Vec3& at,
                   MaterialRef paint, int sides) {
  static Cache<std::tuple<double, double, int>, MeshRef> known(512);
  const MeshRef& shape = known.get({radius, height, sides}, [&] {
    return Mesh::make(Shapes::cylinder({.bottom = radius, .top = radius, .height = height, .sides = sides}));
  });
  return mesh(parent, name, shape, std::move(paint), at);
}

// The pose sits on the body and the visible box below it has no offset of its own, so picture and
// solid shape coincide however the body is turned.
StaticBody& body(Node& parent, std::string_view name, const Vec3& size, const Vec3& at, MaterialRef paint,
                 const Angles& turned) {
  auto node = std::make_unique<StaticBody>(name);
  node->set_pose(pose_at(at, turned));
  node->add_shape(Shape::box(size));
  box(*node, "Surface", size, {}, std::move(paint));
  return parent.add(std::move(node));
}

// Walks once around the ring and closes each sector with four quads: top, bottom, outer wall and
// bore. A toothed ring gets four sectors per tooth, so 12 teeth make 48; a plain one has 24.
MeshSurface annulus(const Annulus& ring) {
  constexpr double OUTER_ROOT = 0.957, INNER_ROOT = 1.045;  // of the radius
  const int sectors = ring.teeth > 0 ? 4 * ring.teeth : 24;
  struct Corner {
    Vec3 inner, outer;  // on the top face
  };
  const auto corner = [&](int i) {
    const double angle = TAU * i / sectors;
    const Vec3 out{std::cos(angle), 0, std::sin(angle)};
    // Of each four corners the first and last lie at the root and the middle two at the tip. That
    // gives a rising flank, the tip, a falling flank and the gap to the next tooth.
    const bool root = ring.teeth > 0 && (i % 4 == 0 || i % 4 == 3);
    const Vec3 top{0, ring.height / 2, 0}, axes{ring.outer_axes.x, 0, ring.outer_axes.y};
    // Only the rim that carries the teeth moves: outer roots sink, so a radius of 0.5 becomes
    // 0.4785, while inward roots widen the bore, so 0.2 becomes 0.209.
    return Corner{top + out * ring.inner * (root && ring.inward ? INNER_ROOT : 1),
                  top + out * axes * ring.outer * (root && !ring.inward ? OUTER_ROOT : 1)};
  };
  const Vec3 down{0, ring.height, 0};
  MeshSurface surface;
  for (int i = 0; i < sectors; ++i) {
    const Corner a = corner(i), b = corner(i + 1);
    add_quad(surface, a.inner, a.outer, b.outer, b.inner);
    add_quad(surface, a.outer - down, a.inner - down, b.inner - down, b.outer - down);
    add_quad(surface, a.outer, a.outer - down, b.outer - down, b.outer);
    add_quad(surface, b.inner, b.inner - down, a.inner - down, a.inner);
  }
  make_smooth_normals(surface);
  return surface;
}

// Joins each pair of neighbouring stations with a band of quads, two triangles per side. Fewer
// than two stations give an empty surface.
MeshSurface lathe(std::span<const Station> stations, int sides) {
  MeshSurface surface;
  std::vector<int> bands;
  const auto point = [&](const Station& station, int side) {
    // Wrapping the side makes the last point of a ring exactly equal to the first, without the
    // rounding error of a full turn.
    const double angle = TAU * (side % sides) / sides;
    return Vec3(station.radius * std::cos(angle), station.radius * std::sin(angle), station.z);
  };
  for (int band = 1; band < std::ssize(stations); ++band) {
    const Station &from = stations[band - 1], &to = stations[band];
    for (int side = 0; side < sides; ++side) {
      const Vec3 a = point(from, side), b = point(from, side + 1), c = point(to, side + 1),
                 d = point(to, side);
      // A station of radius 0 is a single point on the axis, where one triangle of the quad would
      // have no area, so it is left out. bands gets one entry for each triangle added and must
      // stay in step with them.
      if (from.radius > 0) add_triangle(surface, a, b, c), bands.push_back(band);
      if (to.radius > 0) add_triangle(surface, a, c, d), bands.push_back(band);
    }
    // Growing the list fills just the new vertices, so earlier bands keep their colours.
    surface.colors.resize(surface.positions.size(), to.color);
  }
  make_smooth_normals(surface, bands);
  return surface;
}

void add_box(MeshSurface& surface, const Vec3& size, const Transform& pose) {
  static const MeshSurface UNIT = Shapes::box(Vec3(1.0));
  // The size is applied first, in the box's own axes, and the pose after it; the other order would
  // skew a turned box.
  add_surface(surface, UNIT, pose * scaled(size));
}

// Sorts the source's surfaces into the batch of their material, opening a new one at the end when
// none matches. Sources that share a material object therefore end up in one surface.
void Batches::add(const Mesh& source, const Transform& pose, const MaterialRef& paint) {
  for (int i = 0; i < source.size(); ++i) {
    const MaterialRef& shown = paint ? paint : source.material(i);
    auto batch = std::ranges::find(surfaces_, shown, &std::pair<MaterialRef, MeshSurface>::first);
    if (batch == surfaces_.end()) batch = surfaces_.insert(batch, {shown, {}});
    add_surface(batch->second, source.surface(i), pose);
  }
}

// Makes a new mesh on each call and keeps the batches, so more can be added afterwards.
MeshRef Batches::mesh() const {
  const MeshRef whole = Mesh::make();
  for (const auto& [paint, surface] : surfaces_) whole->add(surface, paint);
  return whole;
}

std::array<Vec3, 8> hull_corners(const Dict& hull) {
  const Vec3 half = Vec3(hull.real("width"), hull.real("height"), hull.real("length")) / 2.0;
  std::array<Vec3, 8> corners;
  for (int i = 0; i < 8; ++i) {
    const bool upper = i & 4, rear = i & 2, right = i & 1;
    // The share of the half width that is left. With width 3, nose 0.1 and roof 0.2, the front
    // corners lie at 1.35 below and 1.05 on the roof.
    const double width = 1 - hull.real(rear ? "tail" : "nose") - (upper ? hull.real("roof") : 0);
    corners[i] = half * Vec3(right ? width : -width, upper ? 1 : -1, rear ? 1 : -1);
  }
  return corners;
}

// Each face lists its four corners by their index and is added in reverse, which sets the side it
// faces. A new face must follow the same winding.
MeshSurface hull_mesh(const std::array<Vec3, 8>& corners) {
  MeshSurface surface;
  for (const auto& [a, b, c, d] : {std::array{0, 1, 3, 2}, std::array{4, 6, 7, 5}, std::array{0, 4, 5, 1},
                                   std::array{2, 3, 7, 6}, std::array{0, 2, 6, 4}, std::array{1, 5, 7, 3}})
    add_quad(surface, corners[a], corners[d], corners[c], corners[b]);
  make_flat_normals(surface);
  return surface;
}

// Sky and fog belong to the open field and the fill lamp to the workshop. The returned references
// point at nodes that the root owns, so they last no longer than those nodes.
Scenery paint_world(Node& root, bool indoor) {
  EnvironmentNode& surroundings = root.add<EnvironmentNode>("Environment");
  Environment& air = *surroundings.environment;
  air.background = hex_color("242b2b");
  air.ambient_color = hex_color(indoor ? "c1c8cb" : "bdcbd3");
  air.ambient_energy = indoor ? 0.43 : 0.46;
  if (!indoor) {
    air.sky = make_sky({.top = hex_color("597e9d"),
                        .horizon = hex_color("a3b4ba"),
                        .ground_bottom = hex_color("667166"),
                        .ground_horizon = hex_color("8c9e99"),
                        .curve = 0.24,
                        .sun_glow = 18});
    // Read once, when the scene is built; this function does not follow later changes of the
    // setting.
    air.fog = Graphics::level(Graphics::FOG) > 0;
    air.fog_color = hex_color("97a7aa");
    air.fog_density = 0.0026;
  }

  SunNode& sun = root.add<SunNode>("KeyLight");
  sun.set_angles({-51, -35, 0});
  sun.color = hex_color(indoor ? "f2e4d0" : "fff4dc");
  sun.energy = indoor ? 0.67 : 0.86;
  Graphics::light_shadows(sun, indoor ? 29 : 95);

  if (indoor) {
    LampNode& fill = root.add<LampNode>("WorkshopFill");
    fill.set_position({4.3, 4.0, -3.0});
    fill.color = hex_color("acccdf");
    fill.energy = 0.82;
    fill.range = 15;
  }
  return {surroundings, sun};
}

}  // namespace tess::Geometry
