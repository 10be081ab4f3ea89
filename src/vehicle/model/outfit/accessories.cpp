/*
 * Turns the design's accessory list into scene nodes and records what else is needed of them:
 * exhaust ports, smoke launchers, rangefinders, sights and aerials. A Builder goes through the
 * list twice: first it builds each entry that has no node, then it seats decorations on the gun or
 * box that carries them. exchange() frees the changed entries and runs the same Builder again, so
 * unchanged nodes survive. The place in the list is the key to nodes, sights and rangefinders,
 * while launchers go by their part's id.
 */
#include "vehicle/model/outfit/accessories.hpp"

#include "engine/render/camera.hpp"
#include "engine/render/scene_view.hpp"
#include "vehicle/design/decor.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/guns/assets.hpp"
#include "vehicle/model/outfit/accessory_art.hpp"
#include "vehicle/model/outfit/decoration_art.hpp"
#include "vehicle/model/outfit/exhaust_art.hpp"
#include "vehicle/model/outfit/sights_art.hpp"
#include "vehicle/model/running/running_side.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/armor_collision.hpp"
#include "vehicle/outside/sights.hpp"
#include "vehicle/outside/smoke.hpp"
#include "vehicle/weapons/fire_control.hpp"
#include "vehicle/weapons/plate.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess {

namespace {

// Standing on the ground of its own space.
Box standing_box(const Vec3& size) {
  // The origin lies in the middle of the base: a size of (2, 1, 4) spans (-1, 0, -2) to (1, 1, 2).
  return {{-size.x / 2, 0, -size.z / 2}, {size.x / 2, size.y, size.z / 2}};
}

}  // namespace

// Lives for one build() or exchange() and refers to their arguments, so it must not outlast the
// call. Its raw pointers in anchors_ hold because no node is freed during a run.
class Accessories::Builder {
 public:
  Builder(Accessories& all, const ModelParts& parts, std::deque<WeaponStation>& weapons,
          const MaterialRef& coat)
      : all_(all),
        parts_(parts),
        weapons_(weapons),
        coat_(coat),
        frames_(Plate::frames(parts.body.context())) {}

  // Those of the list that have no node yet.
  void add(const Array& accessories) {
    // New slots start empty and are built below. Slots cut off at the end have already been freed
    // by exchange().
    all_.nodes.resize(accessories.size());
    for (std::size_t i = 0; i < accessories.size(); ++i) {
      const Dict part = accessories[i].dict();
      if (!all_.nodes[i]) all_.nodes[i] = build(part, int(i));
      // Nodes kept from an earlier run are entered too, so that a new decoration finds a box that
      // was built before it. Id 0 cannot be a target.
      if (const int id = int(part.whole("decor_id")); id != 0) anchors_[id] = all_.nodes[i].get();
    }
    // A decoration may come before its box in the list, hence the second pass. It covers kept
    // nodes as well, which brings back the riders that exchange() has parked on the hull.
    for (std::size_t i = 0; i < accessories.size(); ++i)  // what carries them exists now
      if (accessories[i].dict().has("decor_local")) seat(*all_.nodes[i], accessories[i].dict());
  }

 private:
  struct Place {
    int host = 0;
    Transform pose;  // host space
    const AccessoryKind& spec;
    Node3D& parent;
  };

  Node3D& build(const Dict& part, int index) {
    const std::string kind = part.text("type");
    const int host = Addons::host(part);
    const DesignContext& context = parts_.body.context();
    // Takes the host's own pose out of the accessory's, which leaves the pose in host space that
    // Place holds.
    const Transform pose =
        WeaponLayout::host_pose(context, host).rigid_inverse() * Addons::pose(part, *frames_, context);
    const Place place{host, pose, *Addons::spec(kind), parts_.body.outside(host)};
    if (Sights::contains(kind)) return add_sight(place, part, index);
    if (Decor::has(kind)) return add_decoration(place, part);
    if (Addons::is_exhaust(kind)) return add_exhaust(place, part);
    Node3D& node = place.parent.add<Node3D>(place.spec.name);
    node.set_pose(place.pose);
    Node3D& art = model_node(node, part, place.spec.size.y);
    kind == Smoke::KIND ? add_launcher(place, part, index, art) : add_rangefinder(place, part, index, art);
    // Exhausts, sights and decorations deal with their stretch themselves. Here the node carries
    // it, so add_rangefinder() builds its art in the base size.
    const Vec3 stretch = Addons::stretch(part);
    if (stretch != Vec3(1.0)) node.set_scale(stretch);
    return node;
  }

  // The art has its origin at its foot, but the pose of a part that does not stand marks its
  // middle. Such art is lowered by half its height: 0.4 m puts it at y = -0.2.
  static Node3D& model_node(Node3D& node, const Dict& part, double height) {
    Node3D& art = node.add<Node3D>("Accessory model");
    if (!Addons::stands(part)) art.set_position({0, -height / 2, 0});
    return art;
  }

  Node3D& add_exhaust(const Place& place, const Dict& part) {
    const Vec3 stretch = Addons::stretch(part);
    Node3D& exhaust = place.parent.add<Node3D>(place.spec.name);
    // The reverse of model_node(): the exhaust is placed by its middle, so a standing one goes up
    // by half its stretched height. A height of 0.4 with a stretch of 1.5 gives 0.3.
    exhaust.set_pose(Addons::stands(part) ? place.pose * at({0, place.spec.size.y / 2 * stretch.y, 0})
                                          : place.pose);
    for (Handle<Node3D>& port : ExhaustArt::build(exhaust, part.text("type"), stretch))
      all_.exhaust_ports.push_back(port);
    return exhaust;
  }

  void add_launcher(const Place& place, const Dict& part, int index, Node3D& art) {
    Launcher& launcher = all_.smoke_launchers[int(part.whole("id"))];
    launcher.part = part;
    launcher.host = place.host;
    launcher.pose = place.pose * art.pose();
    launcher.bank = Smoke::bank(part, place.pose.origin.x);
    launcher.accessory = index;
    launcher.root = &art;
    const Basis stands = WeaponLayout::host_pose(parts_.body.context(), place.host).basis * place.pose.basis;
    // The transpose of a rotation is its inverse, so the art gets the vehicle's upward direction
    // in the launcher's own axes, whichever way the part is turned.
    launcher.model =
        SmokeArt::build(art, part, glm::transpose(stands) * UP, parts_.metals.steel, parts_.metals.dark);
    if (!parts_.solid) return;
    constexpr std::size_t MOST = 6;  // nobody feels single tubes of many
    std::vector<ArmorCollision::Volume> touched;
    // Eight corners in the art's space make one volume. The body's bounds lie in that space
    // already and take the identity, while each tube's bounds have to go through the pose of its
    // axis.
    const auto touch = [&](const Box& box, const Transform& pose) {
      ArmorCollision::Volume& volume = touched.emplace_back();
      for (const Vec3& corner : box.corners()) volume.push_back(pose * corner);
    };
    touch(launcher.model.bounds, {});
    for (const SmokeArt::LauncherModel::Tube& tube : launcher.model.tubes)
      touch(tube.bounds, tube.axis->pose());
    for (const ArmorCollision::Volume& volume : ArmorCollision::gathered(std::move(touched), MOST))
      launcher.contacts.add(*parts_.solid, Shape::hull(volume), art);
    launcher.contacts.follow(parts_.body);
  }

  void add_rangefinder(const Place& place, const Dict& part, int index, Node3D& art) {
    const Vec3 size = Addons::base_size(part);
    Assets::mount(art, part.text("type"), size);
    Node3D& axis = art.add<Node3D>("Rangefinder objective");
    // The front face is at -0.5 of the length, so -0.53 puts the marker just outside it: for 0.4 m
    // at z = -0.212, with the face at -0.2.
    axis.set_position(size * Vec3(0, 0.33, -0.53));
    const std::string_view kind =
        part.is("type", FireControl::LASER) ? FireControl::LASER : FireControl::OPTICAL;
    // Pose, stretch and art offset follow in the order of the node tree. The stretch must be put
    // in by hand, because build() scales the node after this has run.
    const Transform stands = place.pose * Transform{scaled(Addons::stretch(part)).basis, {}} * art.pose();
    all_.rangefinders[index] = {.kind = kind,
                                .host = place.host,
                                .axis = &axis,
                                .root = &art,
                                .bounds = standing_box(size),
                                .extent = transformed(standing_box(size), stands)};
  }

  // ---- Sights

  Node3D& add_sight(const Place& place, const Dict& part, int index) {
    // The stretch is part of the size from here on, so the node must not be scaled again.
    const Vec3 size = Addons::base_size(part) * Addons::stretch(part);
    Node3D* parent = &place.parent;
    Transform stands = place.pose;
    const GunFrame* gun = carrier_gun(int(part.whole("sight_weapon")), place.host);
    if (gun) {  // it rises with the gun
      parent = gun->outer.pitch;
      // The same place seen from the gun's pitch node: the sight stays where the design puts it at
      // the gun's present elevation, and moves with the gun from there.
      stands = parent->relative_to(place.parent).inverse() * place.pose;
    }
    Node3D& node = parent->add<Node3D>(place.spec.name);
    node.set_pose(stands);
    Node3D& art = model_node(node, part, size.y);
    Node3D& axis = SightsArt::build(art, part.text("type"), size, coat_, parts_.solid != nullptr);
    Box extent = transformed(standing_box(size), stands * art.pose());
    if (gun) {  // wherever the gun points
      // The sight turns about the pitch node's origin, so a cube around that point holds it at any
      // angle. A farthest reach of (0.3, 0.4, 0) is 0.5 long and gives a cube 1 m wide.
      const Vec3 far = glm::max(glm::abs(extent.low), glm::abs(extent.high));
      extent = Box::around(parent->relative_to(place.parent).origin, Vec3(2 * length(far)));
    }
    all_.sights[index] = {.kind = place.spec.kind,
                          .host = place.host,
                          .axis = &axis,
                          .root = &art,
                          .bounds = standing_box(size),
                          .weapon = gun ? gun->id : 0,
                          .extent = extent};
    return node;
  }

  // Null leaves the sight on its host. That happens for id 0, a gun that is not found, one on
  // another host, and one with a coax_id.
  const GunFrame* carrier_gun(int id, int host) const {
    const GunFrame* gun = id == 0 ? nullptr : parts_.body.gun(id);
    return gun && gun->host == host && gun->coax_id == 0 ? gun : nullptr;
  }

  // ---- Decorations

  Node3D& add_decoration(const Place& place, const Dict& part) {
    const std::string kind = part.text("type");
    const Vec3 size = place.spec.size, stretch = Addons::stretch(part);
    Node3D& node = place.parent.add<Node3D>(place.spec.name);
    node.set_pose(place.pose);
    Node3D& art = node.add<Node3D>("Decoration art");
    art.set_scale(stretch);
    art.set_position({0, Addons::foot(part), 0});

    std::vector<MaterialRef> swaying;
    // A spare wheel for which the design names no decor_wheel copies the road wheels' style, and
    // has no material that sways.
    if (kind == "spare_wheel" && !part.has("decor_wheel"))
      add_spare_wheel(art);
    else
      swaying = DecorationArt::build(art, kind, part, size, parts_.solid != nullptr);
    Aerial aerial;
    aerial.root = &art;
    aerial.length = size.y;
    aerial.strength = part.real("antenna_strength", 1);
    if (kind == "antenna") {
      // The mast has a length of its own, 1.28 m by default, and its material joins those that
      // sway.
      aerial.length = part.real("length", 1.28);
      swaying.push_back(AccessoryArt::mast(art, aerial.length).material);
    }
    if (kind == "dec041") aerial.strength *= 0.27;  // a disc catches less wind than a rod
    aerial.banner = kind == "dec070" || kind == "dec071";
    aerial.materials = std::move(swaying);
    // Without solid parts nothing is kept to sway. A strength of 0 holds a rod still, but a banner
    // is kept even then.
    if (parts_.solid && !aerial.materials.empty() && (aerial.strength > 0 || aerial.banner))
      all_.aerials.push_back(std::move(aerial));
    return node;
  }

  void add_spare_wheel(Node3D& art) {
    Node3D& wheel = RunningSide::build_wheel(art, "Spare road wheel", {0, 0.081, 0}, 0.34, 0.145, 1, false,
                                             int(parts_.body.design().dict("running").whole("wheel_style")));
    wheel.set_roll(90);
    for (int i = 0; i < 5; ++i) {
      const double turn = i * TAU / 5;
      // The bolts hang on the art and not on the wheel, so its roll does not turn them. Their
      // circle of radius 0.111 already lies flat in x and z.
      Geometry::cylinder(art, "Hub retaining bolt", 0.012, 0.017,
                         {0.111 * std::cos(turn), 0.179, 0.111 * std::sin(turn)}, parts_.metals.edge, 6);
    }
  }

  // Onto the gun or the box that carries it.
  void seat(Node3D& node, const Dict& part) {
    // The parent has to change first, since decor_local counts in the carrier's space.
    node.move_to(decoration_carrier(part));
    node.set_pose({rotation(part), part.vec3("decor_local")});
  }

  Node3D& decoration_carrier(const Dict& part) {
    const int target = int(part.whole("decor_target"));
    if (part.is("decor_carrier", "storage")) {
      if (const auto found = anchors_.find(target); found != anchors_.end()) return *found->second;
    } else if (part.is("decor_carrier", "gun")) {
      // The first slide that exists carries the decoration, that of the first lane before that of
      // the station. A gun without either offers its mount.
      for (WeaponStation& weapon : weapons_) {
        if (weapon.id() != target) continue;
        if (!weapon.lanes.empty() && weapon.lanes[0].slide) return *weapon.lanes[0].slide;
        return weapon.slide ? *weapon.slide : *weapon.frame().outer.mount;
      }
    }
    // A box or gun that cannot be found ends here too, and decor_local then counts from the host.
    return parts_.body.outside(Addons::host(part));
  }

  Accessories& all_;
  const ModelParts& parts_;
  std::deque<WeaponStation>& weapons_;
  const MaterialRef& coat_;
  const Shared<MountFrames> frames_;
  std::map<int, Node3D*> anchors_;  // decorations by id
};

void Accessories::build(const ModelParts& parts, std::deque<WeaponStation>& weapons,
                        const MaterialRef& coat) {
  const Array accessories = parts.body.design().array("accessories");
  // This is what exchange() compares with. A copy keeps later edits to the design's list from
  // changing both sides of the comparison.
  if (!parts.solid) shown_ = accessories.copy();
  Builder(*this, parts, weapons, coat).add(accessories);
}

bool Accessories::exchange(const ModelParts& parts, std::deque<WeaponStation>& weapons,
                           const MaterialRef& coat, const Array& accessories) {
  // Only sights and decorations can be exchanged. Other kinds leave ports, launchers or
  // rangefinder records behind, which the clearing below does not touch.
  const auto stands = [](const Value& entry) {
    const std::string kind = entry.dict().text("type");
    return !Sights::contains(kind) && !Decor::has(kind);
  };
  std::vector<std::size_t> changed;
  for (std::size_t i = 0; i < std::max(shown_.size(), accessories.size()); ++i) {
    const bool was = i < shown_.size(), is = i < accessories.size();
    if (was && is && shown_[i] == accessories[i]) continue;
    // Nothing has been freed yet, so after false the old model still stands whole.
    if ((was && stands(shown_[i])) || (is && stands(accessories[i]))) return false;
    // From a, b to a, c, d only place 1 is listed for freeing. Place 2 is new, and the Builder
    // finds its slot empty.
    if (was) changed.push_back(i);
  }
  for (const std::size_t i : changed) {
    if (!nodes[i]) continue;
    // Riders must leave before free(). The seating pass puts them on the new box, or on their host
    // when there is none.
    for (const Handle<Node3D>& rider : nodes)  // what it carries waits on the hull
      if (rider && rider->parent() == nodes[i].get()) rider->move_to_in_place(parts.body.shell());
    nodes[i]->free();
    nodes[i] = nullptr;
    // The record points into the freed node. For a decoration there is none, and erase() does
    // nothing.
    sights.erase(int(i));
  }
  shown_ = accessories.copy();
  Builder(*this, parts, weapons, coat).add(accessories);
  return true;
}

void Accessories::sway(double seconds) {
  const Camera* camera = SceneView::main().camera();
  const Vec3 eye = camera ? camera->world_position() : Vec3(0.0);
  for (Aerial& aerial : aerials) aerial.sway(camera ? &eye : nullptr, seconds);
}

void Accessories::follow_host(const VehicleBody& body, int host) {
  for (auto& [id, launcher] : smoke_launchers)
    if (launcher.host == host) launcher.contacts.follow(body);
}

std::vector<Collider*> Accessories::take_contacts(int host) {
  std::vector<Collider*> taken;
  for (auto& [id, launcher] : smoke_launchers) {
    if (launcher.host != host) continue;
    for (Collider* contact : launcher.contacts.take()) taken.push_back(contact);
  }
  return taken;
}

}  // namespace tess
