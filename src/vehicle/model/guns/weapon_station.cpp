/*
 * Puts a gun's visible parts, armour and collision shapes on the frames of a GunFrame and moves
 * them when it fires. The constructor fits the shield first, then builds an autocannon, a machine
 * gun or a main gun; the first two are kept as `lanes`, the last as `slide`, `breech` and rods,
 * and later calls tell them apart by which of these exist. Shield and collar each have one shape,
 * which is drawn smoothed, met by rounds as flat faces and touched by other bodies as convex
 * wedges. `animate` sets poses from rest positions, and `refit` reshapes a main gun for a changed
 * design without building the station anew.
 */
#include "vehicle/model/guns/weapon_station.hpp"

#include <algorithm>
#include <functional>
#include <map>
#include <numeric>
#include <span>
#include <tuple>

#include "engine/render/shapes.hpp"
#include "engine/scene/marks.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/guns/autocannon_art.hpp"
#include "vehicle/model/guns/machine_gun_art.hpp"
#include "vehicle/modules/weapon_profile.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/auto.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr const char* COATED_STEEL = "assets/finish/coated-steel.png";

MaterialRef coat(std::string_view color, double repeat, double metallic, double roughness) {
  return Geometry::finish(hex_color(color), COATED_STEEL, repeat, metallic, roughness, false);
}

constexpr const char* BARREL = "barrel";  // marks the pieces of a main gun's

// Indices into a ring's 24 points, in pairs half a ring apart: 3 and 15, 9 and 21, 0 and 12.
// `refit` matches bolts to them by position in this list, so the order has to stay the same for
// both.
constexpr std::array BOLTED_RIMS{3, 9, 15, 21, 0, 12};

// On the rim between the shield's front rings, where its bolts sit.
Vec3 bolt_place(const std::vector<Mantlet::Ring>& rings, int index) {
  // Reads the fifth and sixth ring, so callers first check that there are at least six. The bolt
  // then moves 5 mm forward.
  return lerp(rings[4][index], rings[5][index], 0.17) + Vec3(0, 0, -0.005);
}

// How far a roof bends down around a howitzer that stands on it, m.
double below_deck(const DesignContext& context, const Dict& gun, const Mantlet::Fit& fit) {
  // Looks straight down from 1 m above the foot at eight points of a circle and keeps the deepest
  // drop, plus LEAST so that the ring reaches into the roof. A roof 0.07 m below the foot gives
  // 0.09; a point that hits nothing counts for nothing, and if all miss, LEAST remains. MOST caps
  // the result.
  constexpr double LEAST = 0.02, MOST = 0.5, ABOVE = 1;
  const double stand = Arms::howitzer_stand(gun), wide = 0.4 * Arms::mechanism_scale(gun);
  const Vec3 foot = fit.station.origin - fit.station.basis[1] * stand;
  double sunk = LEAST;
  for (int i = 0; i < 8; ++i) {
    const Vec3 above = foot + rotation(UP, TAU * i / 8) * Vec3(0, ABOVE, wide);
    const std::optional<SkinHit> roof = Hull::skin_hit(Hull::solids(context, host_of(gun)), above, -UP);
    if (roof) sunk = std::max(sunk, foot.y - roof->point.y + LEAST);
  }
  return std::min(sunk, MOST);
}

}  // namespace

// Keeps pointers to the body and the frame, so both have to outlive the station.
WeaponStation::WeaponStation(const ModelParts& parts, const GunFrame& frame)
    : body_(&parts.body), frame_(&frame) {
  const DesignContext& context = parts.body.context();
  const Dict gun = WeaponLayout::gun(context.design, frame.id);
  fit_ = Mantlet::fit(context, gun);
  add_shield(parts, gun);

  const GunFrame::Chain &outer = frame.outer, &inner = frame.inner;
  // The breech side of an exposed weapon hangs on the outer chain with its barrel; otherwise it
  // hangs on the inner one.
  const bool exposed = WeaponLayout::weapon_exposed(context, gun);
  if (is_autocannon(gun)) {
    std::vector<int> rounds;
    const int count = int(Auto::lane_positions(gun).size());
    for (int lane = 0; lane < count; ++lane)
      rounds.push_back(Design::autocannon_capacity(context, gun, lane));
    lanes = AutocannonArt::build(gun, *outer.mount, *outer.barrel, exposed ? *outer.barrel : *inner.barrel,
                                 rounds, parts.metals);
  } else if (is_machine_gun(gun)) {
    const std::optional<WeaponLayout::CupolaSeat> seat = WeaponLayout::cupola_mount(context, gun);
    // Depends on `add_shield` having run: a ball mounting takes the mantlet as its mount, which
    // stays empty if no mantlet was built.
    if (MG::mount(gun) == MG::BALL) {
      add_ball_frame(gun, parts.metals);
      mg_mount = mantlet;
    } else if (seat) {
      // From the frame that the mount stands in to the mount's own, as the bracket is built there.
      // A rigid inverse is enough only while the mount carries no scale.
      const Vec3 anchor = outer.mount->pose().rigid_inverse() * seat->base;
      mg_mount = &MachineGunArt::cupola_bracket(gun, *outer.mount, *outer.yaw, anchor, parts.metals);
    }
    const MachineGunArt::Place place{*outer.mount, *outer.barrel, exposed ? *outer.barrel : *inner.barrel,
                                     seat.has_value()};
    lanes.push_back(MachineGunArt::build(gun, place, MG::FEED_ROUNDS, parts.metals));
  } else {
    add_main_gun(parts, gun);
  }
  // The first lane stands for the whole weapon. A main gun has no lanes and has set both itself.
  if (!lanes.empty()) {
    muzzle = lanes[0].muzzle;
    breech = lanes[0].breech;
  }
  // Comes last, when shield and collar have their poses, so that the contacts start where the
  // armour is.
  move_contacts();
}

// A cast rim on the armour round the opening, and the ball in it, however deep the gun's own mounting lies.
void WeaponStation::add_ball_frame(const Dict& gun, const Metals& metals) {
  if (!fit_->wall) return;
  constexpr double HIGH = 0.05;  // m, half of it in the armour
  // A unit ring for all guns, scaled by the pose below: its hole becomes 1.04 times the socket.
  // The axis along the plate's normal is not scaled, so HIGH stays in metres.
  static const MeshRef RIM = Mesh::make(Geometry::annulus({.outer = 1.62, .inner = 1.04, .height = HIGH}));
  const Vec3& out = fit_->wall->normal;
  const Vec3 level = normalized(cross(UP, out));
  // A hole that is round along the bore grows longer on a leaning plate: at |out.z| = 0.5 it is
  // twice as high. The floor of 0.3 stops this at 3.3 times and keeps the division from zero.
  const Vec2 opening = Mantlet::socket(gun) / std::max(0.3, std::abs(out.z));  // along the leaning plate
  MeshNode& rim = frame_->outer.mount->add<MeshNode>("Fixed armored frame", RIM, metals.steel);
  rim.set_pose({Basis(level * Mantlet::socket(gun).x, out, cross(level, out) * opening.y),
                Vec3(0, 0, fit_->wall->entry)});

  // The centre lies SUNK behind the plate's face, so 0.095 m of the ball stands out. It hangs on
  // the barrel's frame and turns with the gun, while the rim stays on the mount.
  constexpr double RADIUS = 0.13, SUNK = 0.035;  // m
  static const MeshRef BALL = Mesh::make(Shapes::sphere(RADIUS, 2 * RADIUS, 20, 10));
  MeshNode& ball = frame_->outer.barrel->add<MeshNode>("Ball in the armor", BALL, metals.steel);
  ball.set_position(Vec3(0, 0, fit_->wall->entry) - out * SUNK);
}

void WeaponStation::add_main_gun(const ModelParts& parts, const Dict& gun) {
  const DesignContext& context = parts.body.context();
  const GunFrame::Chain &outer = frame_->outer, &inner = frame_->inner;
  const bool exposed = WeaponLayout::weapon_exposed(context, gun);
  if (Arms::family(gun) == GunFamily::HOWITZER && exposed)
    GunArt::howitzer_carriage(*outer.mount, *outer.yaw, gun, below_deck(context, gun, *fit_), parts.metals);
  // Grows more slowly than the calibre: 75 gives 1, 120 gives 1.6^0.64 ≈ 1.35.
  const double size = std::pow(gun.real("size") / 75, 0.64), sleeve = 0.24 * size;
  for (const double x : {-0.76, 0.76}) {
    Machined::bar(exposed ? *outer.yaw : *inner.yaw, "Trunnion bearing", 0.48 * sleeve, 0.06 * size,
                  Machined::Along::X, {x * sleeve, 0, 0}, parts.metals.steel, 12);
  }
  slide = &outer.barrel->add<Node3D>("Moving barrel");
  muzzle = &GunArt::barrel(*slide, gun, *fit_, parts.metals);
  // Marked while the slide holds nothing but the barrel, so that `exchange_barrel` can later tell
  // these pieces from whatever else rides on the gun.
  for (Node* piece : slide->children()) piece->marks().set(BARREL, true);

  const Design::GunPieces pieces = Design::weapon_parts(gun, context.design);
  Node3D& frame = exposed ? *outer.barrel : *inner.barrel;
  breech = &frame.add<Node3D>("Chamber and breech");
  breech->set_position(pieces.breech.center);
  const GunArt::Breech block = GunArt::breech(*breech, pieces.breech, parts.metals);
  action_ = block.action;
  breech_style_ = block.style;
  breech_size = block.size;
  // The rest position that `animate` adds the stroke to.
  breech_center_ = pieces.breech.center;
  // The cradle stays where it is; only the rods in it follow the barrel.
  Node3D& cradle = frame.add<Node3D>("Recoil cradle");
  cradle.set_position(pieces.recoil_unit.center);
  rods_ = &GunArt::recuperator(cradle, pieces.recoil_unit, parts.metals);
}

// ---- The shield and the collar round its opening

void WeaponStation::add_shield(const ModelParts& parts, const Dict& gun) {
  const DesignContext& context = parts.body.context();
  const std::string label = WeaponLayout::label(context.design, "guns", frame_->id);
  if (!fit_->frame.faces.empty()) {
    collar = &add_armor(parts, *frame_->outer.mount, "Fitted armor collar", fit_->frame,
                        coat("5a6657", 2.4, 0.21, 0.76), fit_->frame_mm, 1, label + " · 装甲过渡座");
  }
  // An exposed gun shows a mantlet only if it is an autocannon or a howitzer. Otherwise `mantlet`
  // stays empty, and later steps have to check for that.
  const bool shown = !WeaponLayout::weapon_exposed(context, gun) || is_autocannon(gun) ||
                     Arms::family(gun) == GunFamily::HOWITZER;
  if (!fit_->shape.faces.empty() && shown) {
    const Mantlet::Settings& shield = fit_->shield;
    const MaterialRef paint =
        shield.material == 1 ? coat("707968", 2.48, 0.22, 0.75) : coat("7c806e", 1.65, 0.29, 0.68);
    // A fixed shield stays with the mount, any other follows the gun's aim.
    Node3D& parent = shield.fixed ? *frame_->outer.mount : *frame_->outer.barrel;
    mantlet = &add_armor(parts, parent, "Mantlet", fit_->shape, paint, shield.mm, shield.material,
                         label + (is_machine_gun(gun) ? " · 装甲枪座" : " · 炮盾"));
    mantlet->set_pose(fit_->pose);
    const std::vector<std::vector<Mantlet::Ring>>& sections = fit_->shape.sections;
    if ((shield.style == 1 || shield.style == 3) && !sections.empty() && sections[0].size() >= 6) {
      for (const int rim : BOLTED_RIMS) {
        bolts_.push_back(Machined::bar(*mantlet, "Countersunk bolt", 0.012, 0.008, Machined::Along::Z,
                                       bolt_place(sections[0], rim), parts.metals.dark, 6));
      }
    }
  }
  // Without a solid body there is nothing to collide with and both contact lists stay empty. They
  // are kept apart because shield and collar can move differently.
  if (!parts.solid) return;
  if (mantlet) add_contacts(*parts.solid, fit_->shape.sections, shield_contacts_);
  if (collar) add_contacts(*parts.solid, fit_->frame.sections, collar_contacts_);
}

namespace {

// As it is seen: what bends gently is round, though rounds meet flat faces.
MeshRef cast_mesh(MeshSurface surface) {
  // About 40°: faces that meet at 30° (0.87) are blended, faces at 45° (0.71) keep their edge.
  constexpr double SHARP = 0.76;  // cosine between faces that share an edge all the same
  // Only `points` is a reference; `flat` is a copy. It has to be one, because the loop overwrites
  // `surface.normals` while later corners still need the flat ones.
  const std::vector<Vec3>&points = surface.positions, flat = surface.normals;
  std::vector<std::size_t> order(points.size());
  std::iota(order.begin(), order.end(), std::size_t(0));
  const auto key = [&](std::size_t i) { return std::tie(points[i].x, points[i].y, points[i].z); };
  std::ranges::sort(order, {}, key);
  // Sorting has brought corners with exactly equal coordinates together, and each pass takes one
  // such group. Points that differ in the last digit are not joined and keep an edge between them.
  for (std::size_t begin = 0, end = 0; begin < order.size(); begin = end) {
    while (end < order.size() && key(order[end]) == key(order[begin])) ++end;
    const std::span<const std::size_t> meeting(order.data() + begin, end - begin);
    for (const std::size_t corner : meeting) {
      Vec3 sum{0.0};
      for (const std::size_t other : meeting)
        if (dot(flat[corner], flat[other]) > SHARP) sum += flat[other];
      // A sum of zero has no direction, so such a corner keeps its flat normal.
      if (length_squared(sum) > 0) surface.normals[corner] = normalized(sum);
    }
  }
  return Mesh::make(std::move(surface));
}

// Kept with the design, whose shapes stay where they are.
struct CastArmor {
  MeshRef shown;
  std::vector<Vec3> points, normals;  // that rounds meet
};
struct KnownCastings {
  std::map<const Mantlet::Shape*, CastArmor> castings;
};

// Found by the shape's address, not its content: a shape altered in place would still answer the
// old casting. Callers may hold the reference, since a map does not move its entries when others
// are added.
const CastArmor& cast_armor(const DesignContext& context, const Mantlet::Shape& shape) {
  CastArmor& known = context.notes<KnownCastings>().castings[&shape];
  if (!known.shown) {
    MeshSurface surface{.positions = reversed_winding(shape.faces)};
    make_flat_normals(surface);
    // `cast_mesh` smooths a copy, so the points and normals stored beside it are still the flat
    // ones.
    known = {cast_mesh(surface), surface.positions, surface.normals};
  }
  return known;
}

}  // namespace

MeshNode& WeaponStation::add_armor(const ModelParts& parts, Node3D& parent, std::string_view name,
                                   const Mantlet::Shape& shape, const MaterialRef& paint, double mm,
                                   int material, const std::string& label) {
  const CastArmor& cast = cast_armor(parts.body.context(), shape);
  MeshNode& node = parent.add<MeshNode>(name, cast.shown, paint);
  ArmorSurface face{.points = cast.points, .triangles = true, .normal = FORWARD, .normals = cast.normals};
  face.bounds = Box::of(face.points);
  // The points are in this node's frame, so the anchor is what ties the armour to a shield that
  // turns with the gun.
  face.anchor = &node;
  face.host = frame_->host;
  face.thickness = mm;
  face.material = material;
  face.label = label;
  parts.armor.add(std::move(face));
  return node;
}

namespace {

// The new one wears the old one's paint, and what rides on the gun stays there.
void exchange_barrel(Node3D& slide, const std::function<void()>& build) {
  const std::vector<Node*> before = slide.children();
  // Filled before the renaming, so the keys are the plain names that the new pieces will bear. If
  // several old pieces share a name, the first one's paint counts.
  std::map<std::string, const Drawable*> painted;
  for (const Drawable* piece : slide.below<Drawable>()) painted.emplace(piece->name(), piece);
  for (Node* piece : before)  // the new ones are to have the names
    if (piece->marks().flag(BARREL)) piece->set_name("Old " + piece->name());
  build();
  for (Node* piece : slide.children()) {
    if (std::ranges::count(before, piece)) continue;
    // Marked like the first barrel, or the next exchange would leave these pieces in place.
    piece->marks().set(BARREL, true);
    const auto repaint = [&](Drawable& drawn) {
      const auto old = painted.find(drawn.name());
      // A piece that the old barrel did not have keeps the paint it was built with.
      if (old == painted.end()) return;
      drawn.material = old->second->material;
      drawn.surface_materials = old->second->surface_materials;
      drawn.inputs = old->second->inputs;
    };
    if (auto* drawn = dynamic_cast<Drawable*>(piece)) repaint(*drawn);
    for (Drawable* drawn : piece->below<Drawable>()) repaint(*drawn);
  }
  // Freed only now, because `painted` points into the old pieces until the last one is repainted.
  for (Node* piece : before)
    if (piece->marks().flag(BARREL)) piece->free();
}

}  // namespace

// For main guns alone, as only they have a slide. It changes the frames and what is seen; the
// armour surfaces and contacts made by the constructor are not touched here. Nor does it create a
// shield or collar that was not built, it only hides or reshapes them.
void WeaponStation::refit(const DesignContext& draft, const Metals& metals) {
  if (!slide) return;
  const Dict gun = WeaponLayout::gun(draft.design, frame_->id);
  fit_ = Mantlet::fit(draft, gun);
  for (const GunFrame::Chain* chain : {&frame_->outer, &frame_->inner}) chain->mount->set_pose(fit_->station);
  const auto reshape = [](MeshNode& node, const Mantlet::Shape& shape) {
    node.set_visible(!shape.faces.empty());
    if (shape.faces.empty()) return;
    // Goes past `cast_armor`, so a draft's shapes leave no entries in its store.
    MeshSurface surface{.positions = reversed_winding(shape.faces)};
    make_flat_normals(surface);
    node.mesh = cast_mesh(std::move(surface));
  };
  if (mantlet) {
    mantlet->set_pose(fit_->pose);
    reshape(*mantlet, fit_->shape);
    const std::vector<std::vector<Mantlet::Ring>>& sections = fit_->shape.sections;
    if (!sections.empty() && sections[0].size() >= 6)
      for (std::size_t i = 0; i < bolts_.size(); ++i)
        if (bolts_[i]) bolts_[i]->set_position(bolt_place(sections[0], BOLTED_RIMS[i]));
  }
  if (collar) reshape(*collar, fit_->frame);
  // The muzzle's marker belongs to the barrel and goes with the old one, so the handle has to be
  // set again.
  exchange_barrel(*slide, [&] { muzzle = &GunArt::barrel(*slide, gun, *fit_, metals); });
}

// Each ring set becomes eight wedges round its axis.
void WeaponStation::add_contacts(RigidBody& solid, std::span<const std::vector<Mantlet::Ring>> sections,
                                 std::vector<Collider*>& contacts) {
  // A convex hull round a whole ring would also fill its opening, hence the wedges. Each takes
  // four neighbouring points of every ring and shares its edges with the next; the last takes 21,
  // 22, 23 and, by the remainder, 0.
  for (const std::vector<std::array<Vec3, 24>>& rings : sections) {
    for (int start = 0; start < Mantlet::SEGMENTS; start += 3) {
      std::vector<Vec3> wedge;
      for (const Mantlet::Ring& ring : rings)
        for (int i = start; i <= start + 3; ++i) wedge.push_back(ring[i % Mantlet::SEGMENTS]);
      contacts.push_back(&solid.add_shape(Shape::hull(wedge)));
    }
  }
}

// The contacts belong to the body and do not follow the nodes by themselves, so this has to run
// after the gun's frames have moved. A pose equal to the last one leaves them alone.
void WeaponStation::move_contacts() {
  const auto move = [&](const std::vector<Collider*>& contacts, const Node3D& frame, Transform& last) {
    if (contacts.empty()) return;
    const Transform pose = frame.relative_to(*body_);
    if (pose == last) return;
    last = pose;
    for (Collider* contact : contacts) contact->set_pose(pose);
  };
  if (collar) move(collar_contacts_, *collar, collar_pose_);
  if (mantlet) move(shield_contacts_, *mantlet, shield_pose_);
}

// Leaves both lists empty: from here on the station no longer moves these contacts, and a second
// call answers none.
std::vector<Collider*> WeaponStation::take_contacts() {
  std::vector<Collider*> all = std::exchange(shield_contacts_, {});
  for (Collider* contact : std::exchange(collar_contacts_, {})) all.push_back(contact);
  return all;
}

// ---- Firing

void WeaponStation::animate(double stroke, double opened) {
  // Poses are set from rest and never added up, so repeated calls do not drift and a stroke of 0
  // brings everything home. The rods go a shorter way: a stroke of 0.5 m moves them 0.41 m.
  for (std::size_t lane = 0; lane < lanes.size(); ++lane) animate_lane(int(lane), stroke, opened);
  if (!slide) return;
  slide->set_position({0, 0, stroke});
  breech->set_position(breech_center_ + BACK * stroke);
  if (rods_) rods_->set_position({0, 0, GunArt::ROD_TRAVEL * stroke});
  if (action_) action_->set_pose(GunArt::breech_travel(breech_style_, breech_size, opened));
}

// A number without a lane is ignored. Only z changes, so each barrel keeps its place beside the
// others.
void WeaponStation::animate_lane(int number, double stroke, double cycle) {
  if (number < 0 || number >= int(lanes.size())) return;
  const Lane& lane = lanes[number];
  const auto back = [&](const Handle<Node3D>& node, double rest) {
    if (node) node->set_position({node->position().x, node->position().y, rest + stroke});
  };
  back(lane.slide, 0);
  back(lane.breech, lane.layout.receiver.z);
  // Measured in the receiver's frame: a machine gun's bolt hangs on the breech and so goes back by
  // the stroke as well. At a cycle of 0.5 its own share is 0.0115 m of 0.023.
  if (lane.bolt) lane.bolt->set_position(lane.layout.bolt + BACK * (lane.layout.bolt_travel * cycle));
}

void WeaponStation::show_feed(int number, int rounds) {
  if (number < 0 || number >= int(lanes.size())) return;
  const std::vector<Handle<MeshNode>>& displayed = lanes[number].displayed;
  // With five links and two rounds the first two stay visible. More rounds than pieces show them
  // all, 0 hides them all.
  for (std::size_t i = 0; i < displayed.size(); ++i)
    if (displayed[i]) displayed[i]->set_visible(int(i) < rounds);
}

std::vector<Node3D*> WeaponStation::frames() const {
  const GunFrame::Chain& outer = frame_->outer;
  std::vector<Node3D*> all{outer.mount, outer.yaw, outer.pitch, outer.barrel};
  // Parts that this kind of gun lacks are null and are removed below. For a gun with lanes
  // `breech` is also the first lane's, so it appears twice in the list.
  for (const Handle<Node3D>& part : {slide, breech, rods_, action_}) all.push_back(part.get());
  for (const Lane& lane : lanes)
    for (const Handle<Node3D>& part : {lane.slide, lane.breech}) all.push_back(part.get());
  std::erase(all, nullptr);
  return all;
}

// Bolts and visible rounds, which move or vanish on their own and are not among `frames`.
std::vector<MeshNode*> WeaponStation::loose_pieces() const {
  std::vector<MeshNode*> all;
  for (const Lane& lane : lanes) {
    all.push_back(lane.bolt.get());
    for (const Handle<MeshNode>& round : lane.displayed) all.push_back(round.get());
  }
  std::erase(all, nullptr);
  return all;
}

}  // namespace tess
