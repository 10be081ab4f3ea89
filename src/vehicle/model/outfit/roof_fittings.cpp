/*
 * Puts vision devices, hatches and cupolas on the hull and the turrets as scene nodes and moves
 * them afterwards. build() goes host by host through the hatches, then through the design's
 * optics, and keeps the body that later movement refers to. A cupola's own optic shares the
 * `devices` map with the separate ones, numbered from CUPOLA_OPTICS up. Armour hangs on the nodes
 * and moves with them, while contacts have to be told: after a cover, a cupola or a whole host has
 * moved, follow() must run. Both are made only when the model is solid.
 */
#include "vehicle/model/outfit/roof_fittings.hpp"

#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/weapons/hatch_parts.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

constexpr double COVER_SECONDS = 0.72;
constexpr double WINDOW_OPEN = 1.82;  // rad, of a vision window's lid
constexpr double MAST_RISE = 0.32;    // m
constexpr double MAST_SECONDS = 0.22;

// A mesh that stops rounds where its node stands.
ArmorSurface face_of(Node3D& anchor, std::vector<Vec3> triangles, std::vector<Vec3> normals, int host,
                     double mm) {
  ArmorSurface face{
      .points = std::move(triangles), .triangles = true, .normal = FORWARD, .normals = std::move(normals)};
  // Measured on face.points, because the list passed in has been moved from by now.
  face.bounds = Box::of(face.points);
  face.anchor = &anchor;
  face.host = host;
  face.thickness = mm;
  return face;
}

// The same from a list that winds as solids do.
ArmorSurface face_of(Node3D& anchor, std::span<const Vec3> solid, int host, double mm) {
  MeshSurface surface{.positions = reversed_winding(solid)};
  make_flat_normals(surface);
  return face_of(anchor, std::move(surface.positions), std::move(surface.normals), host, mm);
}

// The glass, frames and hoods of a vision device stop rounds where they are seen.
std::vector<ArmorSurface> faces_of(const RoofFittings::Device& device, int optic) {
  std::vector<ArmorSurface> faces;
  for (const ObservationArt::DeviceModel::Layer& layer : device.model.layers) {
    if (!layer.mesh) continue;
    MeshSurface surface = layer.mesh->mesh->surface(0);
    // The surface is handed on as plain corners without an index, so shared corners have to be
    // written out first; normals made after this match them one to one.
    dissolve_index(surface);
    if (surface.normals.empty()) make_flat_normals(surface);
    faces.push_back(face_of(*layer.mesh, std::move(surface.positions), std::move(surface.normals),
                            device.host, layer.mm));
    faces.back().optic = optic;
    faces.back().label = layer.label;
  }
  return faces;
}

// Pieces that get the same key count as one part. Leaves and shields keep their numbers, whereas
// everything that falls to the default, windows included, is one CUPOLA part with −1.
PartKey key_of(const Hatch::ArmorPiece& piece, int hatch) {
  using enum Hatch::ArmorPiece::Kind;
  switch (piece.kind) {
    case FRAME:
      return {PartKind::HATCH_FRAME, hatch, -1};
    case COVER:
      return {PartKind::HATCH_LEAF, hatch, piece.number};
    case BRACKET:
      return {PartKind::CUPOLA_BRACKET, hatch, -1};
    case SHIELD:
      return {PartKind::CUPOLA_SHIELD, hatch, piece.number};
    default:
      return {PartKind::CUPOLA, hatch, -1};
  }
}

}  // namespace

// `paints` needs an entry for each host that carries a hatch, since at() throws without one.
void RoofFittings::build(const ModelParts& parts, const std::map<int, MaterialRef>& paints) {
  body_ = &parts.body;
  const DesignContext& context = parts.body.context();
  auto add_host = [&](int host) {
    for (const Hatch::Fitting& fitting : opened_armor(context, host, true)->fittings)
      add_hatch(parts, host, fitting, paints.at(host));
  };
  add_host(0);
  for (const TurretFrame& turret : parts.body.turrets()) add_host(turret.id);

  // Counts devices that do not fit as well, so the number stays the place in `optics`: if the
  // second of three is left out, the others are still 0 and 2.
  int index = 0;
  for (const Value& device : context.design.array("optics")) add_device(parts, index++, device.dict());
}

// ---- Vision devices

void RoofFittings::add_device(const ModelParts& parts, int index, const Dict& part) {
  const DesignContext& context = parts.body.context();
  const MountFrame* frame = Plate::frame_for(*Plate::frames(context), part.dict("mount"));
  if (!Observation::fits(part, frame)) return;
  const int host = int(part.dict("mount").whole("turret_id")), kind = int(part.whole("type"));
  const std::string name(Observation::DEVICES[kind].name);
  const Transform host_pose = WeaponLayout::host_pose(context, host),
                  stands = host_pose.rigid_inverse() * Observation::mount_pose(part, *frame, host_pose);
  Node3D& outer = parts.body.outside(host).add<Node3D>(name);
  Node3D& inner = parts.body.inside(host).add<Node3D>(name + "舱内");
  for (Node3D* node : {&outer, &inner}) node->set_pose(stands);
  Device device{host, ObservationArt::build(outer, inner, kind, parts.metals.steel, parts.metals.dark)};
  if (kind <= 1 && !device.model.sights.empty()) {
    // However the plate leans, one looks level through it.
    const double rise = std::asin(clamp(dot(-stands.basis[2], UP), -1, 1));
    Node3D& sight = *device.model.sights[0];
    // A device whose forward axis points 20° up has a rise of 20°, and its sight is tilted down by
    // as much. The clamp in `rise` keeps rounding from pushing the cosine out of the range of
    // asin.
    sight.set_pose({rotation(RIGHT, -rise) * rotation(UP, radians(clamp(part.real("bearing"), -15, 15))),
                    sight.position()});
  }
  // Matches Device::open, which starts as true, so the first operate_device() closes the lid.
  if (device.model.cover) device.model.cover->set_tilt(degrees(WINDOW_OPEN));

  if (parts.solid) {
    for (ArmorSurface& face : faces_of(device, index)) {
      face.label = name + " · " + face.label;
      parts.armor.add(std::move(face));
    }
  }
  devices.emplace(index, std::move(device));
}

// ---- Hatches and cupolas

void RoofFittings::add_hatch(const ModelParts& parts, int host, const Hatch::Fitting& fitting,
                             const MaterialRef& paint) {
  Node3D& root = parts.body.outside(host).add<Node3D>(Hatch::name_of(fitting.part));
  root.set_pose(fitting.visual);
  const int id = int(fitting.part.whole("id"));
  Station& station = hatches[id];
  station.host = host;
  station.art = HatchArt::build(root, fitting, paint, parts.metals.dark);
  // Guns must already stand at rest here: rotate_cupola() derives each later pose from the one
  // stored now.
  for (const GunFrame& gun : parts.body.guns()) {
    const Dict record = WeaponLayout::gun(parts.body.design(), gun.id);
    if (record.dict("mg").whole("cupola_id") == id)
      station.riders.push_back({gun.id, gun.outer.mount->pose()});
  }
  // Entered before the check for a solid model, so the windows can be looked up in a model without
  // armour too.
  if (station.art.optic) devices.emplace(CUPOLA_OPTICS + id, Device{host, *station.art.optic});
  if (!parts.solid) return;
  add_armor(parts, fitting, station);
  add_contacts(parts, fitting, station);
  station.contacts.follow(parts.body);
}

namespace {

// Keyed by the hatch's id alone, so add_armor() and add_contacts() work from one list. Ids must
// therefore differ across hosts, as they must for `hatches`.
struct KnownPieces : Remembered<std::vector<Hatch::ArmorPiece>> {};

const std::vector<Hatch::ArmorPiece>& armor_of(const VehicleBody& body, const Hatch::Fitting& fitting) {
  return body.context().notes<KnownPieces>().get(int(fitting.part.whole("id")),
                                                 [&] { return Hatch::armor(fitting); });
}

}  // namespace

void RoofFittings::add_armor(const ModelParts& parts, const Hatch::Fitting& fitting, Station& station) {
  const int id = int(fitting.part.whole("id"));
  for (const Hatch::ArmorPiece& piece : armor_of(parts.body, fitting)) {
    // The node decides what moves a piece: the frame stays with the root, a cover swings on its
    // hinge, and the rest turns with the rotor.
    Node3D* anchor =
        piece.kind == Hatch::ArmorPiece::Kind::FRAME ? station.art.root.get() : station.art.rotor.get();
    if (piece.kind == Hatch::ArmorPiece::Kind::COVER)
      anchor = station.art.covers.at(piece.number).hinge.get();
    ArmorSurface face = face_of(*anchor, piece.triangles, station.host, piece.mm);
    face.fitting = key_of(piece, id);
    station.parts.try_emplace(*face.fitting, *anchor, face.bounds);  // the first of several counts
    face.key = written(*face.fitting);
    face.label = Hatch::name_of(fitting.part);
    if (piece.kind == Hatch::ArmorPiece::Kind::WINDOW) face.optic = CUPOLA_OPTICS + id;
    parts.armor.add(std::move(face));
  }
  if (!station.art.optic) return;
  // The optic's faces take the cupola's key, so hits on them count towards the cupola, but they
  // add no entry of their own to station.parts.
  for (ArmorSurface& face : faces_of({station.host, *station.art.optic}, CUPOLA_OPTICS + id)) {
    face.fitting = PartKey{PartKind::CUPOLA, id, -1};
    face.key = written(*face.fitting);
    face.label = Hatch::name_of(fitting.part);
    parts.armor.add(std::move(face));
  }
}

void RoofFittings::add_contacts(const ModelParts& parts, const Hatch::Fitting& fitting, Station& station) {
  for (const Hatch::ArmorPiece& piece : armor_of(parts.body, fitting)) {
    if (piece.kind == Hatch::ArmorPiece::Kind::SHIELD)
      station.contacts.add(*parts.solid, Shape::hull(piece.triangles), *station.art.rotor);
    if (piece.kind == Hatch::ArmorPiece::Kind::COVER)
      station.contacts.add(*parts.solid, Shape::hull(piece.triangles),
                           *station.art.covers.at(piece.number).hinge);
  }
  // The rim and the wall are rings: a wedge for every side.
  const double frame = fitting.part.real("frame"), seat = 0.76 * frame;
  const std::size_t sides = fitting.outer.size();
  // Takes the outer and the inner corner at both ends of a side, each low and high, which makes
  // eight points. A single hull round the ring would close the opening. `opening` needs as many
  // corners as `outer`, since both are read at the same place.
  auto wedge = [&](std::size_t i, double low_i, double low_next, double high, const Node3D& anchor) {
    const std::size_t next = (i + 1) % sides;
    std::vector<Vec3> points;
    for (const auto& [place, low] : {std::pair(i, low_i), std::pair(next, low_next)}) {
      for (const Polygon* line : {&fitting.outer, &fitting.opening}) {
        const Vec2& at = (*line)[place];
        points.insert(points.end(), {{at.x, low, at.y}, {at.x, high, at.y}});
      }
    }
    station.contacts.add(*parts.solid, Shape::hull(points), anchor);
  };
  // The rim's underside follows the skirt corner by corner. The remainder lets the last side ask
  // for corner `sides` and get corner 0.
  auto skin = [&](std::size_t i) { return fitting.skirt[i % sides] - fitting.raise - 0.014; };
  // A frame of 0.05 gives a seat of 0.038, which is used as it is; one of 0.02 would give 0.0152,
  // and the rim's top is held at 0.018.
  for (std::size_t i = 0; i < sides; ++i)
    wedge(i, skin(i), skin(i + 1), std::max(0.018, seat), *station.art.root);
  if (!Hatch::cupola(fitting.part)) return;
  const bool open_ring = fitting.part.is("style", "cupola_open");
  for (std::size_t i = 0; i < sides; ++i) {
    // An open cupola has a wall only at side 0 and from side 13 on; with 16 sides that would be 0,
    // 13, 14 and 15.
    if (open_ring && i > 0 && i < 13) continue;
    wedge(i, seat, seat, frame + fitting.part.real("height") - 0.045, *station.art.rotor);
  }
}

// ---- Moving

bool RoofFittings::operate_device(int index) {
  const auto found = devices.find(index);
  if (found == devices.end()) return false;
  Device& device = found->second;
  if (device.model.cover) {
    device.open = !device.open;
    device.model.cover->set_tilt(device.open ? degrees(WINDOW_OPEN) : 0);
    return true;
  }
  if (device.model.kind != Observation::MAST || !device.model.head) return false;
  device.raised = !device.raised;
  Node3D& head = *device.model.head;
  device.moving.stop();
  // The target is a fixed height and not a step from the present one, so a mast reversed halfway
  // still ends at 0 or at MAST_RISE.
  device.moving = Tween(head).glide(head, &Node3D::position, &Node3D::set_position,
                                    Vec3(0, device.raised ? MAST_RISE : 0, 0), MAST_SECONDS);
  return true;
}

void RoofFittings::operate_hatch(int id, int cover, bool open, bool animate) {
  const auto found = hatches.find(id);
  if (found == hatches.end()) return;
  Station& station = found->second;
  const auto moved = std::ranges::find(station.art.covers, cover, [](auto& one) { return one.shape.number; });
  if (moved == station.art.covers.end()) return;
  // Stopped even when the new state is set at once, because a tween still running would go on to
  // overwrite it.
  station.moving[cover].stop();
  // Changes at once, ahead of the movement: opened() answers by the last order and not by how far
  // the cover has swung.
  moved->opened = open;
  if (open) body_->inside(station.host).set_visible(true);
  // The tween calls this later and holds the station by address. That works because entries of a
  // std::map stay in place when others are added; this object itself must not be moved meanwhile.
  auto show = [this, &station, cover](double opening) {
    station.art.move_cover(cover, opening);
    station.contacts.follow(*body_);
  };
  const double from = moved->open, to = open;
  if (!animate) return show(to);
  station.moving[cover] = Tween(*body_).run(
      COVER_SECONDS, [show, from, to](double t) { show(lerp(from, to, t)); }, Ease::SINE_IN_OUT);
}

bool RoofFittings::opened(int host) const {
  return std::ranges::any_of(hatches, [&](const auto& entry) {
    const Station& station = entry.second;
    return station.host == host &&
           std::ranges::any_of(station.art.covers, [](auto& cover) { return cover.opened; });
  });
}

void RoofFittings::rotate_cupola(int id, double degrees) {
  const auto found = hatches.find(id);
  if (found == hatches.end()) return;
  Station& station = found->second;
  // A cupola at 170° that turns by 20° ends at −170°.
  station.angle = wrap_degrees(station.angle + degrees);
  station.art.rotor->set_yaw(station.angle);
  // Carries a pose into the cupola's seat, turns it about the seat's origin and carries it back,
  // so guns circle the cupola's axis and not the host's. Starting from `rest` each time keeps
  // rounding errors from adding up over many small turns.
  const Transform seat = station.art.root->pose(),
                  turn = seat * Transform{station.art.rotor->pose().basis, {}} * seat.inverse();
  for (const Station::Rider& rider : station.riders) {
    const GunFrame& gun = *body_->gun(rider.gun);
    // Both chains get the pose worked out from the outer mount's rest, which keeps the inner half
    // of the gun in line with the outer.
    for (const GunFrame::Chain* chain : {&gun.outer, &gun.inner}) chain->mount->set_pose(turn * rider.rest);
  }
  station.contacts.follow(*body_);
}

// Call it once the host has its new pose; contacts placed earlier would stay where the turret was.
void RoofFittings::follow_host(int host) {
  for (auto& [id, station] : hatches)
    if (station.host == host) station.contacts.follow(*body_);
}

std::vector<Collider*> RoofFittings::take_contacts(int host) {
  std::vector<Collider*> taken;
  for (auto& [id, station] : hatches) {
    if (station.host != host) continue;
    for (Collider* contact : station.contacts.take()) taken.push_back(contact);
  }
  return taken;
}

}  // namespace tess
