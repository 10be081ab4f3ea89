/*
 * Makes one mesh that carries a crew seat. make() works out the cushion's underside and the boots
 * from the posture, then chooses by the seat's distance from the turret's axis between an arm to
 * the ring and a post to the floor, and adds a footrest where the boots need one. mesh() keeps the
 * result with the design context.
 */
#include "vehicle/model/inside/seat_mount.hpp"

#include "engine/render/shapes.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/inside/figure_art.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::SeatMount {

namespace {

// A type of its own keeps these meshes apart from the context's other notes.
struct Mounts : Remembered<MeshRef> {};

void add_tube(MeshSurface& surface, const Vec3& from, const Vec3& to) {
  constexpr double RADIUS = 0.017, SHORTEST = 0.01;  // m
  const double reach = distance(from, to);
  // Points this close give no usable direction, and at zero the division below would fail.
  if (reach < SHORTEST) return;
  const MeshSurface tube = Shapes::cylinder({.bottom = RADIUS, .top = RADIUS, .height = reach, .sides = 8});
  add_surface(surface, tube, {shortest_turn(UP, (to - from) / reach), (from + to) / 2.0});
}

// From below the cushion out past the elbow, up or down to the ring, and along its plane to it.
void add_arm(MeshSurface& surface, const Vec3& cushion, const Transform& pose, double ring) {
  constexpr double ELBOW = 0.27, BELOW_RING = 0.06;  // m
  // The elbow goes to the side of the seat that faces away from the turret's axis. With the origin
  // at x = -0.4 and the seat's x axis along the turret's, the product is negative and the elbow
  // comes to -0.67.
  const double outward = dot(pose.basis[0], pose.origin) < 0 ? -ELBOW : ELBOW;
  const Vec3 beside = pose * (cushion + Vec3(outward, 0, 0));
  const Vec3 away = normalized(Vec3(beside.x, 0, beside.z)) * ring;
  // An elbow beyond the ring is pulled in to the ring's radius at its own height. The last two
  // points of the way then coincide, and add_tube() drops the leg between them.
  const Vec3 post = length(Vec2(beside.x, beside.z)) < ring ? beside : Vec3(away.x, beside.y, away.z);
  const std::array<Vec3, 4> way{pose * cushion, post, Vec3(post.x, -BELOW_RING, post.z),
                                Vec3(away.x, -BELOW_RING, away.z)};
  // The way is laid out in the turret's frame, but the mesh belongs to the seat's.
  const Transform inward = pose.rigid_inverse();
  for (std::size_t i = 1; i < way.size(); ++i) add_tube(surface, inward * way[i - 1], inward * way[i]);
}

void add_footrest(MeshSurface& surface, const Vec3& cushion, const Box& boots) {
  constexpr double THICK = 0.014;  // m
  // Half the thickness lower, so that the plate's top touches the soles.
  const Vec3 middle{0, boots.low.y - THICK / 2, boots.center().z};
  Geometry::add_box(surface, {boots.size().x + 0.04, THICK, boots.size().z}, at(middle));
  add_tube(surface, cushion, middle);
}

Box boots_of(int posture, double raised) {
  const Anatomy::Body& body = Anatomy::neutral(posture);
  Box boots;
  for (std::size_t i = 0; i < body.pieces.size(); ++i)
    if (Anatomy::PIECES[i].name == "Boot L" || Anatomy::PIECES[i].name == "Boot R")
      for (const Vec3& corner : body.corners(body.pieces[i])) boots.add(corner + UP * raised);
  return boots;
}

MeshRef make(const DesignContext& context, const Dict& seat) {
  constexpr double RIM = 0.03, HIGHEST = 0.08;  // m: of the ring that holds the arm; boots above the floor
  const int posture = Staffing::posture(seat), host = host_of(seat);
  if (!FigureArt::seat({}, posture)) return nullptr;
  const Transform pose = Design::part_local(context, seat);
  const double raised = seat.real("seat_height");
  const Vec3 cushion = FigureArt::seat_place(posture) + Vec3(0, raised - 0.07, 0.05);  // its underside
  const Box boots = boots_of(posture, raised);

  const Dict turret = host ? context.structure(host) : Dict();
  const double passage = turret.empty() ? 0 : WeaponLayout::ring_aperture(turret);
  // In the hull the passage is 0, which no distance is below, so those seats stand on a post.
  const bool hangs = length(Vec2(pose.origin.x, pose.origin.z)) < passage;
  // Measured from the seat's origin: a floor at 0.3 under a seat at 0.5 gives -0.2.
  const double floor = Hull::cabin_floor(context, host) - pose.origin.y;
  MeshSurface surface;
  // On a post, a floor above the cushion is cut to the cushion's height, which leaves a tube of no
  // length and so none.
  if (hangs)
    add_arm(surface, cushion, pose, WeaponLayout::ring_radius(turret) - RIM);
  else
    add_tube(surface, cushion, {cushion.x, std::min(floor, cushion.y), cushion.z});
  // A hanging seat gets a rest at any height, as its boots turn with the turret and the floor may
  // not.
  if (hangs || boots.low.y > floor + HIGHEST) add_footrest(surface, cushion, boots);
  return surface.positions.empty() ? nullptr : Mesh::make(std::move(surface));
}

}  // namespace

MeshRef mesh(const DesignContext& context, int module, const Dict& seat) {
  return context.notes<Mounts>().get(module, [&] { return make(context, seat); });
}

}  // namespace tess::SeatMount
