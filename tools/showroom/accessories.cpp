/*
 * Puts the accessories listed in a vehicle's design onto the showroom model. Each record gets a
 * node of its own at its pose, and its kind then decides which builder fills that node. Kinds that
 * no builder takes end up as a plain pipe or box of the right size.
 */
#include "showroom/parts.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/model/accessory_art.hpp"
#include "vehicle/model/decoration_art.hpp"
#include "vehicle/model/sights_art.hpp"
#include "vehicle/model/smoke_art.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/outside/sights.hpp"

namespace tess::Showroom {

namespace {

// Whose models are still to come: a body of the right size.
void add_stand_in(const Subject& subject, Node3D& node, std::string_view kind, const Vec3& size,
                  bool on_base) {
  // A body aligned to its base stands on the node's origin, others are centred on it: with a
  // height of 0.4 the middle lies at 0.2 or at 0.
  const Vec3 middle{0, on_base ? size.y / 2 : 0, 0};
  if (kind == "exhaust_straight" || kind == "exhaust_twin" || kind == "exhaust_swan") {
    for (const double x : kind == "exhaust_twin" ? std::vector{-0.09, 0.09} : std::vector{0.0})
      Geometry::cylinder(node, "Pipe", 0.07, size.z, middle + Vec3(x, 0, 0), subject.paints.steel, 18)
          .set_angles({90, 0, 0});
  } else {
    Geometry::box(node, "Body", size, middle,
                  Addons::is_exhaust(kind) ? subject.paints.steel : subject.paints.coat);
  }
}

}  // namespace

void add_accessories(const Subject& subject) {
  for (const Dict& part : records(subject.context.design, "accessories")) {
    const std::string kind = part.text("type");
    const Transform pose = Addons::pose(part, subject.frames, subject.context);
    // The size already contains the stretch. Decorations get the bare base size instead, because
    // their node is scaled; passing the full size there would stretch them twice.
    const Vec3 stretch = Addons::stretch(part), size = Addons::base_size(part) * stretch;
    Node3D& node = subject.part("Accessory", pose);
    if (kind == Smoke::KIND) {
      Smoke::build(node, part, UP * pose.basis, subject.paints.coat, subject.paints.dark);
    } else if (Sights::contains(kind)) {
      Sights::build(node, kind, size, subject.paints.coat, false);
    } else if (Decor::has(kind)) {
      node.set_scale(stretch);
      DecorationArt::build(node, kind, part, Addons::base_size(part));
      if (kind == "antenna") AccessoryArt::mast(node, part.real("length", 1.28));
    } else {
      // Without a flag of its own, a part stands on its base exactly when its record has a mount.
      add_stand_in(subject, node, kind, size, part.flag("base_aligned", part.has("mount")));
    }
  }
}

}  // namespace tess::Showroom
