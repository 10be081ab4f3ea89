/*
 * Mounts plain armour plates on their host, as nodes to see, hulls to collide with and surfaces
 * for the armour. Plates::add() poses the plate in the host's space and builds its art; it stops
 * there when the parts have no solid, and otherwise gives each layer its contacts and faces.
 * Contacts are kept per host, so that they can follow it when it turns or be taken from it. The
 * slabs noted on the way let show_thickness() tint them later.
 */
#include "vehicle/model/armor/plates.hpp"

#include "engine/scene/marks.hpp"
#include "settings/optimization.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/armor/plate_art.hpp"
#include "vehicle/model/common/art_marks.hpp"
#include "vehicle/model/paint/shell_light.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

// A layer's front and its back, each met from its own side.
void add_faces(const ModelParts& parts, const Dict& plate, int number, int layer, const Transform& stands) {
  const double mm = plate.real("thickness"), depth = Plate::layer_center(plate, layer) + mm / 2000;
  for (const bool back : {false, true}) {
    // Both faces use the outer face's points; the back one is moved inward by the thickness, 0.02
    // m for 20 mm, and its normal is turned round.
    const Transform face = stands * at({0, 0, back ? -mm / 1000 : 0});
    ArmorSurface surface{.points = Plate::slab_triangles(plate, layer),
                         .triangles = true,
                         .normal = stands.basis[2] * (back ? -1.0 : 1.0)};
    for (Vec3& point : surface.points) point = face * point;
    for (const Vec2& corner : Plate::outline(plate)) {
      const Vec2 place = corner * Vec2(plate.real("width"), plate.real("height"));
      surface.outline.push_back(face * Vec3(place, depth));
    }
    // A flat face would have a box without depth, hence the extra millimetre.
    surface.bounds = Box::of(surface.points).grown(0.001);
    surface.host = mount_host(plate);
    surface.thickness = mm;
    surface.material = int(plate["material"].whole(0, 0, 1));
    surface.joint = int(plate.whole("joint"));
    surface.label = "附加装甲 " + std::to_string(number) + " · " + std::to_string(layer + 1) + " 层";
    surface.key = "plate:" + std::to_string(number) + ":" + std::to_string(layer);
    parts.armor.add(std::move(surface));
  }
}

}  // namespace

Node3D& Plates::add(const ModelParts& parts, const Dict& plate, int number) {
  const DesignContext& context = parts.body.context();
  const int host = mount_host(plate);
  Node3D& root = parts.body.outside(host).add<Node3D>("ArmorPlate");
  // Plate::pose() is relative to the vehicle, so the host's pose is taken off to get the place
  // under the host's node.
  root.set_pose(WeaponLayout::host_pose(context, host).rigid_inverse() *
                Plate::pose(plate, *Plate::frames(context, true)));
  const Color tint = hex_color(plate.whole("material") == 0 ? "98916d" : "777c69");
  const std::vector<std::vector<Vec3>> volumes = PlateArt::build(root, plate, tint);
  int layer = 0;
  for (Node* child : root.children()) {
    auto* slab = dynamic_cast<MeshNode*>(child);
    // Spacers and fasteners are children as well; only marked slabs may count, or the numbers in
    // these names would no longer agree with the keys that add_faces() gives the same layers.
    if (!slab || !slab->marks().flag(ArtMarks::ARMOR_LAYER)) continue;
    const std::string part = "plate:" + std::to_string(number) + ":" + std::to_string(layer++);
    ShellLight::share(context, *slab, part, [&] { return slab->mesh; });
    slabs_.push_back({*slab, plate.real("thickness")});
  }
  if (!parts.solid) return root;
  for (layer = 0; layer < std::ssize(volumes); ++layer) {
    const std::vector<Vec3>& volume = volumes[layer];
    // A solid hull needs at least four points; a layer without triangles has none and gets no
    // contact.
    if (volume.size() >= 4) contacts_[host].add(*parts.solid, Shape::hull(volume), root);
    add_faces(parts, plate, number, layer, root.pose());
  }
  // Places the new contacts at once, without waiting for the host's next turn.
  contacts_[host].follow(parts.body);
  return root;
}

void Plates::show_thickness(const std::optional<Vec2>& limits) {
  for (const Slab& slab : slabs_) {
    // The handle may have outlived its node, so it is tested before use. Without limits the
    // overlay is removed again.
    if (!slab.node) continue;
    slab.node->overlay = limits ? Geometry::material(Armor::zone_color(slab.mm, *limits)) : nullptr;
  }
}

void Plates::follow_host(const VehicleBody& body, int host) {
  // Looked up with find(), since operator[] would leave an empty entry for each host that has no
  // plates.
  const auto found = contacts_.find(host);
  if (found == contacts_.end()) return;
  if (Optimization::turret_pose_cache)
    found->second.ride(body.outside(host), body);
  else
    found->second.follow(body);
}

std::vector<Collider*> Plates::take_contacts(int host) {
  const auto found = contacts_.find(host);
  return found == contacts_.end() ? std::vector<Collider*>() : found->second.take();
}

}  // namespace tess
