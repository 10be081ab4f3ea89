/*
 * Lays a dark sheet on the ground below a vehicle. The nodes share one flat mesh of 4 by 4 corners
 * and one material; each scales the mesh to its own vehicle. frame() casts a ray through every
 * corner and hands the effect the heights found, but only once the sheet has moved since it was
 * last laid. It counts on hanging below the vehicle's shell, so that world() follows it.
 */
#include "combat/ground_shade.hpp"

#include "engine/physics/world.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/scene_view.hpp"
#include "ground/surfaces.hpp"
#include "settings/graphics.hpp"

namespace tess {

namespace {

constexpr int SIDE = 4;                  // corners along either side, as the effect has them
constexpr double MARGIN = 0.85;          // m around the vehicle
constexpr double ABOVE = 0.3, DEEP = 3;  // m that ground is looked for, from the vehicle's origin
constexpr double MOVED = 0.04;           // m after which it is laid anew

MeshRef sheet() {
  static const MeshRef mesh = [] {
    MeshSurface surface;
    for (int i = 0; i < SIDE * SIDE; ++i) {
      const Vec2 place = Vec2(i % SIDE, i / SIDE) / double(SIDE - 1);
      surface.positions.push_back({place.x - 0.5, 0, place.y - 0.5});
      surface.normals.push_back(UP);
      surface.uv.push_back(place);
    }
    for (unsigned row = 0; row + 1 < SIDE; ++row)
      for (unsigned column = 0; column + 1 < SIDE; ++column) {
        const unsigned here = row * SIDE + column, below = here + SIDE;
        surface.indices.insert(surface.indices.end(), {here, here + 1, below, here + 1, below + 1, below});
      }
    return Mesh::make(std::move(surface));
  }();
  return mesh;
}

MaterialRef paint() {
  static const MaterialRef material = [] {
    const MaterialRef made = Material::make(Effect::named("combat/ground_shade"));
    made->mixing = Material::Mixing::ALPHA;
    made->priority = -6;  // over the prints of tracks
    return made;
  }();
  return material;
}

}  // namespace

bool GroundShade::wanted() {
  return Graphics::level(Graphics::SHADOWS) == 0;
}

GroundShade::GroundShade(const Vehicle& vehicle) : MeshNode(sheet(), paint()) {
  const Dict hull = vehicle.design().dict("hull");
  const Vec2& taken = vehicle.report.external_size;
  set_scale({std::max(hull.real("width"), taken.x) + 2 * MARGIN, 1,
             std::max(hull.real("length"), taken.y) + 2 * MARGIN});
  shadow = Casting::OFF;
  // The mesh itself is flat, while heights go down to -DEEP, so culling has to allow for that
  // much.
  cull_margin = DEEP;
  range = {.end = 150, .end_margin = 20};
}

void GroundShade::frame(double) {
  const Transform& shell = world();
  // The height scale is 1, so this is the cosine of the tilt: beyond 60° the shade goes.
  const bool stands = shell.basis[1].y > 0.5;
  if (visible() != stands) set_visible(stands);
  // A corner, unlike the origin, also moves when the vehicle turns on the spot. laid_ starts at
  // INF, so the first frame counts as moved.
  const Vec3 corner = shell * Vec3(0.5, 0, 0.5);
  if (!stands || distance(corner, laid_) < MOVED) return;
  const Camera* eye = SceneView::of(*this).camera();
  // Returns before laid_ is set, so the sheet is laid as soon as the camera comes within 170 m.
  if (eye && distance(eye->world_position(), corner) > range.end + range.end_margin) return;  // not drawn
  laid_ = corner;
  std::vector<Vec4> heights(SIDE, Vec4(0.0));
  const Transform to_own = shell.inverse();
  Ray down{.mask = Layers::SUPPORT};
  RayHit hit;
  for (int i = 0; i < SIDE * SIDE; ++i) {
    const Vec2 place = Vec2(i % SIDE, i / SIDE) / double(SIDE - 1) - 0.5;
    down.from = shell * Vec3(place.x, ABOVE, place.y);
    down.to = shell * Vec3(place.x, -DEEP, place.y);
    const bool on_ground = World::current().cast(down, hit);
    heights[i / SIDE][i % SIDE] = on_ground ? (to_own * hit.point).y : -DEEP;
  }
  set_input("heights", heights);
}

}  // namespace tess
