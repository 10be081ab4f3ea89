// Add-on armour: reactive tiles, composite modules, add-on plates and plain plates.

#include "engine/core/text.hpp"
#include "vehicle/compiler/clearance.hpp"
#include "vehicle/compiler/part_pass.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/outside/composite.hpp"
#include "vehicle/outside/era.hpp"
#include "vehicle/outside/external.hpp"
#include "vehicle/outside/reactive_mounts.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Compiler {

namespace {

// Width and length that a part takes about the middle of the vehicle. On a turning
// turret it sweeps a circle.
Vec2 span_of(const DesignContext& context, const Box& box, int host) {
  // Per axis this is the farther of the two box faces from `center`, whichever side it lies on:
  // with the centre at 0, a box from x -1 to 2 reaches 2.
  const auto reach = [&](const Vec3& center) {
    const Vec3 far = glm::max(glm::abs(box.low - center), glm::abs(box.high - center));
    return Vec2(far.x, far.z);
  };
  // Host 0 stands for no turret. Its empty record, like a turret that isn't mounted on a ring,
  // takes the plain measure below instead of the swept circle.
  const Dict turret = host == 0 ? Dict() : context.structure(host);
  if (turret.empty() || WeaponLayout::mount_mode(turret) != WeaponLayout::MountMode::RING)
    return 2.0 * reach(Vec3(0.0));
  // Measured from the turret's axis, the farthest corner gives the radius of the circle, and the
  // axis's own offset from the middle is added per direction. With the axis at x 0, z 0.5 and a
  // reach of 1.2 by 1.6 m, the radius is 2, so the part takes 4 m of width and 5 m of length.
  const Vec3 center = WeaponLayout::turret_pose(context, turret).origin;
  return 2.0 * (glm::abs(Vec2(center.x, center.z)) + glm::length(reach(center)));
}

// Sorts each armour record by kind and books it into the shared PartPass: mass, report row, lowest
// point, outer size and warnings. It holds references to the pass and its context, so it must not
// outlive them.
class ArmorPass {
 public:
  explicit ArmorPass(PartPass& pass) : pass_(pass), context_(pass.context) {}

  // The first key found decides, so a record with both `era` and `composite` is weighed once, as a
  // tile. Whatever has none of the three keys counts as a plain plate.
  void weigh(const Dict& part, int index) {
    if (part.has("era"))
      weigh_tile(part, index);
    else if (part.has("composite"))
      weigh_module(part, index);
    else if (part.has("external"))
      weigh_add_on(part, index);
    else
      weigh_plate(part, index);
  }

 private:
  // `kind` refers to one of the subtotals in the report's ArmorMass, so the pass and the subtotal
  // grow by the same mass. The row's builder moves the title away and must not run twice.
  void add(const Vec3& at, double mass, double& kind, int index, std::string title) {
    pass_.add(at, mass);
    kind += mass;
    pass_.row([&] {
      return MassRow{.category = MassRow::Category::ARMOR,
                     .collection = "armor",
                     .index = index,
                     .title = std::move(title)};
    });
  }
  void lower(double y) { pass_.lowest_armor = std::min(pass_.lowest_armor, y); }
  // The larger value is kept per axis, so width and length may come from different parts: 3.0 by
  // 5.0 m and 2.5 by 6.0 m together give 3.0 by 6.0 m.
  void widen(const Box& box, int host) {
    pass_.report.external_size = glm::max(pass_.report.external_size, span_of(context_, box, host));
  }

  // ---- Reactive tiles

  const MountFrame* carrier(const Dict& tile, const std::string& label, int index) {
    // A null result has two meanings: a free tile, which needs no carrier and passes silently, and
    // a tile whose mount is gone, which gets a warning. Either way the caller still weighs the
    // tile.
    const Dict mount = tile.dict("mount");
    if (mount.flag("free")) return nullptr;
    const MountFrame* frame = Plate::frame_for(*ReactiveMounts::frames(context_), mount);
    if (frame && frame->present) return frame;
    pass_.warn(ERA::PAGE, label + " 的承载面已失效，请重新吸附。", index, tile.vec3("p"));
    return nullptr;
  }

  void check_backing(const Dict& tile, const MountFrame& frame, const std::string& label, int index,
                     const Vec3& at) {
    constexpr double MAX_GAP = 0.1;  // m
    std::string note;
    // One note at most: a tile too far from its surface, on either side, is told that first, and
    // the thin backing shows once the gap is right.
    if (std::abs(tile.dict("mount").real("gap")) > MAX_GAP)
      note = "离承载面过远，请重新吸附。";
    else if (frame.armor_mm < ERA::MIN_BACKING_MM)
      note = Text::format("承载装甲 %.0f mm，触发时有自损风险。", frame.armor_mm);
    if (!note.empty()) pass_.warn(ERA::PAGE, label + " · " + note, index, at);
  }

  void weigh_tile(const Dict& tile, int index) {
    const std::string label = ERA::label(tile);
    const MountFrame* frame = carrier(tile, label, index);
    const Transform pose = Plate::pose(tile, frame ? std::span(frame, 1) : std::span<const MountFrame>());
    std::optional<double>& mass = pass_.report.armor_mass.era;
    // The subtotal stays unset until the first tile, which lets the report tell no tiles from
    // tiles of no mass.
    if (!mass) mass = 0;
    add(pose.origin, ERA::mass(tile), *mass, index, label);
    const Box box = ReactiveMounts::bounds(tile, pose);
    lower(box.low.y);
    widen(box, mount_host(tile));
    if (frame) check_backing(tile, *frame, label, index, pose.origin);
    if (Clearance::over_hatch(context_, mount_host(tile), pose, {tile.real("width"), tile.real("height")}))
      pass_.warn(ERA::PAGE, label + " 压住舱门，舱门无法打开。可移动或拆除。", index, pose.origin);
  }

  // ---- Composite modules

  double& kind_of(const Dict& module, bool inside) {
    ArmorMass& mass = pass_.report.armor_mass;
    // Being inside goes before the page, so a spaced module within the vehicle still counts as
    // internal.
    return inside ? mass.internal : Composite::page(module) == "spaced_armor" ? mass.spaced : mass.external;
  }

  void weigh_module(const Dict& module, int index) {
    const Shared<Composite::Layout> found = Composite::layout(context_, module);
    if (!found) return;  // an issue already says so
    const Composite::Layout& layout = *found;
    const bool inside = module.dict("composite").flag("inside");
    const int host = mount_host(module);
    const std::string label = Composite::label(module);

    add(layout.pose * layout.center, layout.mass, kind_of(module, inside), index, label);
    // An inside module takes room from the hull or its turret. It can't lower the armour's lowest
    // point or widen the vehicle, so those steps belong to the other branch.
    if (inside) {
      (host == 0 ? pass_.report.cabin_volume : pass_.report.turret_volume) -= layout.reserved;
    } else {
      const Box box = transformed(layout.bounds, layout.pose);
      lower(box.low.y);
      widen(box, host);
    }
    for (const std::string& note : Clearance::composite_warnings(context_, module, layout)) {
      // The same warning is kept in `clearance` too. `back()` must follow `warn()` at once, as it
      // relies on the newest warning standing last.
      pass_.warn(Composite::page(module), label + " · " + note, index, layout.pose.origin);
      pass_.clearance.push_back(pass_.warnings.back());
    }
    // Braces and runs without a layer are left out, or they would distort the range of armour
    // thickness.
    for (const Composite::Run& run : layout.solids)
      if (run.layer && !run.layer->brace) pass_.armor_mm(run.layer->mm);
  }

  // ---- Add-on plates

  void weigh_add_on(const Dict& plate, int index) {
    const Transform pose = Plate::pose(plate, *pass_.frames);
    const Shared<External::Layout> layout = Clearance::external_layout(context_, plate, pose);
    const External::Metrics metrics = External::metrics(plate, *pass_.frames, layout.get());
    const std::string label = External::label(plate);
    add(pose * metrics.local_center, metrics.mass, pass_.report.armor_mass.other, index, label);
    // Contacts come as a sized box, as points or as both. Each is brought into vehicle space
    // before its height counts.
    for (const External::Contact& contact : External::contacts(plate, *layout)) {
      const Transform at = pose * contact.pose;
      if (contact.size) lower(transformed(Box::around(Vec3(0.0), *contact.size), at).low.y);
      for (const Vec3& point : contact.points) lower((at * point).y);
    }
    widen(transformed(layout->bounds, pose), mount_host(plate));
    for (const std::string& note : Clearance::warnings(context_, plate, pose, *layout))
      pass_.warn(External::page(plate), label + " · " + note, index, pose.origin);
  }

  // ---- Plain plates

  void weigh_plate(const Dict& plate, int index) {
    const Transform pose = Plate::pose(plate, *pass_.frames);
    const double thickness = plate.real("thickness") / 1000;
    const double depth = Plate::layer_center(plate, Plate::layers(plate) - 1);  // of the last layer
    const std::vector<Vec3> face = Plate::slab_triangles(plate, 0);
    const Armor::AreaCenter area = Armor::area_center(face, true);
    // A face with next to no area has no usable centre, so the plate's own origin stands in.
    Vec3 center = area.area > 0.00001 ? area.center() : Vec3(0.0);
    // Along the plate's z the body runs from `thickness` behind the face to `depth` before it, so
    // its middle lies at half the difference: 20 mm and 50 mm give 15 mm forward.
    center.z += (depth - thickness) / 2;

    // The vertical part of the plate's z axis decides which end hangs lower. With the same 20 and
    // 50 mm, a plate facing straight up reaches 20 mm below its face, one facing straight down 50
    // mm.
    const double outward = pose.basis[2].y, below = std::min(-outward * thickness, outward * depth);
    for (const Vec3& point : face) lower((pose * point).y + below);
    add(pose * center, Plate::mass(plate), pass_.report.armor_mass.other, index,
        Text::format("附加装甲 #%d", index + 1));
    pass_.armor_mm(plate.real("thickness"));
  }

  PartPass& pass_;
  const DesignContext& context_;
};

}  // namespace

void weigh_armor(PartPass& pass) {
  ArmorPass armor(pass);
  const Array parts = pass.design.array("armor");
  // The place in the list is passed on, since rows and warnings refer to their part by it.
  for (int i = 0; i < std::ssize(parts); ++i) armor.weigh(parts.dict(i), i);
}

}  // namespace tess::Compiler
