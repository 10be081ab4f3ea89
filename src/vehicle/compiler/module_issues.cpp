// What is wrong inside: modules, crew and guns in each other's way.

#include <algorithm>

#include "engine/core/text.hpp"
#include "vehicle/compiler/inspection.hpp"
#include "vehicle/compiler/loose_parts.hpp"
#include "vehicle/crew/staffing.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/crew.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/ammo.hpp"
#include "vehicle/weapons/rounds.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Design {

namespace {

// One module with its measurements. Crew have `body` and no boxes, others have boxes and no
// `body`, and crew() tells them apart by that; check crew() before `body` is dereferenced.
struct Module {
  Dict record;
  int index = 0;
  ModuleKind kind = ModuleKind::UNKNOWN;
  Transform local, pose;              // in its host and in the vehicle
  std::optional<Anatomy::Body> body;  // of the crew, vehicle space
  std::vector<Box> shape;             // of all others, in its own frame
  std::vector<Box> boxes;             // round them, vehicle space

  std::string_view name() const { return module_spec(kind).name; }
  std::string_view page() const { return module_spec(kind).page; }
  bool crew() const { return body.has_value(); }
  bool bottle() const { return kind == ModuleKind::EXTINGUISHER; }
  bool drive() const { return is_drive(kind); }
  // Counts from 1 for the reader, so index 2 shows as #3. It ends in a space because messages are
  // appended directly.
  std::string title() const { return Text::format("%s #%d ", name(), index + 1); }
};

// Places the module in its host first, then through the host's pose in the vehicle. Both poses are
// kept: walls are tested in the host's frame, modules against each other in the vehicle's.
Module measured(const DesignContext& context, int index) {
  const Dict part = context.design.array("modules").dict(index);
  Module module{.record = part, .index = index, .kind = module_kind(part)};
  const int host = host_of(part);
  module.local = part_local(context, part);
  module.pose = WeaponLayout::host_pose(context, host) * module.local;
  if (is_crew(module.kind)) {
    module.body = Staffing::body(part, module.pose);
  } else {
    module.shape = local_module_boxes(part, context.design);
    for (const Box& box : module.shape) module.boxes.push_back(transformed(box, module.pose));
  }
  return module;
}

// The smallest side decides: a contact 0.5 m by 0.4 m wide is thin as long as its depth stays
// below the margin.
bool thin(const Box& common) {
  const Vec3 size = common.size();
  return std::min({size.x, size.y, size.z}) < GunClearance::FIT_MARGIN;
}

// Checks the modules in one pass over the list, each alone and then against those before it. It
// keeps a reference to the context, which must outlive it, and serves for a single run, since run
// moves the issues out.
class ModuleCheck {
 public:
  ModuleCheck(const DesignContext& context, const Weapons& weapons)
      : context_(context), swept_(gun_sweep_parts(context, weapons)) {}

  Issues run() {
    const int count = int(context_.design.array("modules").size());
    for (int i = 0; i < count; ++i) {
      Module module = measured(context_, i);
      check_loader(module);
      module.crew() ? check_body(module) : check_walls(module);
      // Comparing with earlier modules meets each pair once: of three, 1 with 0, then 2 with 0 and
      // 2 with 1.
      for (const Module& earlier : earlier_) check_pair(module, earlier);
      // Crew only, as check_recoil dereferences `body`.
      if (module.crew()) check_recoil(module);
      check_rounds(module);
      check_capacity(module);
      // Has to stay last: the module is moved away here, and going in any sooner it would be
      // compared with itself.
      earlier_.push_back(std::move(module));
    }
    return std::move(issues_);
  }

 private:
  // Works in the frame of the host, so what is tested against it must be placed with `local`, not
  // with `pose`.
  Shared<Crew::Room> room(const Module& module) const {
    const int host = host_of(module.record);
    return Crew::room(context_, host, module.record.text("zone", "hull"));
  }

  Dict gun(const Module& module) const { return WeaponLayout::served_gun(context_.design, module.record); }

  void check_loader(const Module& module) {
    if (module.kind != ModuleKind::CAROUSEL_LOADER) return;
    if (WeaponLayout::takes_autoloader(gun(module), module.kind)) return;
    issues_.push_back({.page = "autoloaders",
                       .text = Text::format("%s仅支持分装弹，请检查配属火炮。", module.name()),
                       .index = module.index,
                       .point = module.pose.origin});
  }

  // ---- Walls

  static std::string reaches(const Module& module, std::string_view place, double depth) {
    // Depth comes in metres and is shown in centimetres: 0.083 gives 8.3 cm.
    return module.title() + Text::format("与%s重叠 %.1f cm。", place, depth * 100);
  }

  void check_body(const Module& module) {
    // The body is built anew from the place in the host, because `module.body` stands in vehicle
    // space and the room does not.
    const std::optional<WallContact> contact =
        Crew::body_outside(*room(module), Staffing::body(module.record, module.local));
    if (!contact) return;
    // Crew fit falls smoothly from 0.96 at BODY_WALL_MARGIN to 0.64 here; halfway between the two
    // it is 0.80. Deeper overlap costs no more.
    constexpr double CRAMPED = 0.14;  // m of overlap that cost the most
    issues_.push_back(
        {.page = "crew",
         .text = reaches(module, contact->place, contact->depth),
         .index = module.index,
         .point = contact->point,
         .blocking = false,
         .crew_fit = 0.96 - 0.32 * smoothstep(Crew::BODY_WALL_MARGIN, CRAMPED, contact->depth)});
  }

  // Asked for when the contact brings no name of its own. Segment 0 is looked up in the first list
  // of hull planes, any other in the last, and the zone of the plane picks the name.
  std::string_view wall_name(const WallContact& contact) const {
    const Shared<Hull::PlaneLists> cabins = Hull::walls(context_, 0);
    const bool lower = contact.segment == 0;
    const std::vector<Plane>& planes = lower ? cabins->front() : cabins->back();
    return Hull::WALL_NAMES[Hull::face_zone(planes, contact.wall, lower)];
  }

  // It reaches through the roof; but one that was moved may be anywhere.
  void check_traverse(const Module& module) {
    constexpr double OUTSIDE = 0.4, MOVED = 0.05;  // share that may still be in the vehicle, m
    // A drive within 5 cm of its default place is accepted without measuring: an offset of 3 cm in
    // two directions is 4.2 cm and passes.
    if (length(module.record.vec3("p")) < MOVED) return;
    Box whole;
    for (const Box& box : module.shape) whole.add(box);
    // covered wants the place that a box stands on, so this is the middle of its underside, in the
    // module's frame.
    const Vec3 foot(whole.center().x, whole.low.y, whole.center().z);
    // With 45% of its box in the vehicle the drive passes, with 30% it is reported. The -1 names
    // neither the hull, which is 0, nor a turret.
    if (covered(context_, module.pose * at(foot), whole.size(), -1) > OUTSIDE) return;
    issues_.push_back({.page = std::string(module.page()),
                       .text = module.title() + "离开座圈，位于车外。可移回座圈旁。",
                       .index = module.index,
                       .point = module.pose.origin,
                       .blocking = false});
  }

  void check_walls(const Module& module) {
    if (is_traverse(module.kind)) return check_traverse(module);
    const Shared<Crew::Room> room = this->room(module);
    for (const Box& box : module.shape) {
      const bool stands = module.kind == ModuleKind::CAROUSEL_LOADER;
      const std::optional<WallContact> contact = Crew::outside(*room, transformed(box, module.local), stands);
      // Drives may reach into a wall by less than the margin. For other modules any contact
      // counts.
      if (!contact || (module.drive() && contact->depth < GunClearance::FIT_MARGIN)) continue;
      const std::string_view place = contact->place.empty() ? wall_name(*contact) : contact->place;
      // Walls from 8 up are handed on as -1. Among these issues just those of extinguishers block
      // the design.
      issues_.push_back({.page = std::string(module.page()),
                         .text = reaches(module, place, contact->depth),
                         .index = module.index,
                         .point = contact->point,
                         .wall = contact->wall < 8 ? contact->wall : -1,
                         .blocking = module.bottle()});
      // One wall issue per module is enough: the first box in contact ends the search, even if a
      // later one reaches deeper.
      return;
    }
  }

  // ---- Each other

  void report_pair(const Module& first, const Module& second, const Vec3& point) {
    // The order of the arguments matters. Page and index come from `first`, and the crew rules
    // look at it alone, so a crew member in a mixed pair must be passed first.
    const bool crew = first.crew();
    issues_.push_back({.page = std::string(first.page()),
                       .text = Text::format("%s #%d 与%s #%d 相交。", first.name(), first.index + 1,
                                            second.name(), second.index + 1),
                       .index = first.index,
                       .point = point,
                       .other = second.index,
                       .blocking = !crew && (first.bottle() || second.bottle()),
                       .crew_fit = crew ? 0.85 : 0});
  }

  void check_pair(const Module& module, const Module& earlier) {
    if (!module.crew() && !earlier.crew()) return check_boxes(module, earlier);
    // With two crew members the later one is `member`; with one, it is that one, whichever came
    // first in the list.
    const Module& member = module.crew() ? module : earlier;
    const Module& other = module.crew() ? earlier : module;
    if (other.crew()) {
      if (const std::optional<Vec3> point = Anatomy::contact(*member.body, *other.body))
        report_pair(member, other, *point);
      return;
    }
    // Tests the boxes in the module's own frame together with its pose, and stops at the first
    // that touches.
    for (const Box& box : other.shape)
      if (const std::optional<Vec3> point = Anatomy::box_contact(*member.body, box, other.pose))
        return report_pair(member, other, *point);
  }

  void check_boxes(const Module& module, const Module& earlier) {
    // One drive in the pair is enough to forgive a thin overlap, so that a drive can sit close
    // against its neighbour.
    const bool tolerant = module.drive() || earlier.drive();
    for (const Box& mine : module.boxes) {
      for (const Box& theirs : earlier.boxes) {
        const Box common = mine.intersection(theirs);
        // Faces that merely touch share no volume and are no collision.
        if (!common.has_volume() || (tolerant && thin(common))) continue;
        // Puts an extinguisher first, so that the blocking issue opens its page and points to it.
        const bool bottle_first = earlier.bottle();
        return report_pair(bottle_first ? earlier : module, bottle_first ? module : earlier, common.center());
      }
    }
  }

  void check_recoil(const Module& module) {
    // The swept boxes of all guns' moving parts were gathered once in the constructor. The first
    // one touched is reported, so a crew member gets one such issue at most.
    for (const SweptBox& part : swept_) {
      const std::optional<Vec3> point = Anatomy::box_contact(*module.body, part.box, part.pose);
      if (!point) continue;
      issues_.push_back({.page = "crew",
                         .text = module.title() + "进入炮尾后坐空间。",
                         .index = module.index,
                         .point = *point,
                         .blocking = false});
      return;
    }
  }

  // ---- Contents

  // The gun may have been exchanged, or its barrel.
  void check_rounds(const Module& module) {
    const Dict served = gun(module);
    // A rack without a gun is not reported here, and takes_rounds is not asked about an empty gun.
    if (!is_ammunition(module.kind) || served.empty() || takes_rounds(served, module.record)) return;
    const std::string_view rounds = Arms::ammo_name(module.record.text("round_type", "AP"));
    issues_.push_back({.page = std::string(module.page()),
                       .text = module.title() + Text::format("的%s与配属火炮不兼容，不会装入。", rounds),
                       .index = module.index,
                       .point = module.pose.origin,
                       .blocking = false});
  }

  void check_capacity(const Module& module) {
    const double capacity = module.record.real("capacity");
    if (module.kind == ModuleKind::AMMO) {
      const double caliber = Ammo::caliber(context_.design, module.record);
      // Equal is still fine: a grid for 30 rounds accepts a capacity of 30 and reports 31.
      if (capacity <= Ammo::grid(module.record, caliber, gun(module)).capacity) return;
      issues_.push_back(
          {.page = "ammo",
           .text = Text::format("弹药架 #%d 空间不足，只会装入可容纳的炮弹。", module.index + 1),
           .index = module.index,
           .point = module.pose.origin,
           .blocking = false});
    }
    // Zero and negative values are both reported, as the tank or engine would contribute nothing.
    if ((module.kind == ModuleKind::FUEL || module.kind == ModuleKind::ENGINE) && capacity <= 0) {
      issues_.push_back({.page = "power",
                         .text = module.title() + "的容量或功率须大于零。",
                         .index = module.index,
                         .point = world_bounds(context_, module.record).center()});
    }
  }

  const DesignContext& context_;
  const std::vector<SweptBox> swept_;
  // Modules already checked, kept with their measurements so that each is measured once.
  std::vector<Module> earlier_;
  Issues issues_;
};

}  // namespace

bool takes_rounds(const Dict& gun, const Dict& rack) {
  const std::string text(rack.text("round_type", Arms::key(RoundKind::AP)));
  if (text != Arms::MIX) {
    // A round type that cannot be recognised fits no gun.
    const std::optional<RoundKind> kind = Arms::round_kind(text);
    return kind && std::ranges::count(Arms::ammo_types(gun), *kind) > 0;
  }
  // Entries with a count of zero or less ask for nothing. A mix made of such entries, or an empty
  // one, therefore fits any gun; otherwise mix_types must find at least one type for this gun.
  const auto is_wanted = [](const Dict::Entry& kind) { return kind.value.whole() > 0; };
  return std::ranges::none_of(rack.dict("load_mix"), is_wanted) || !Ammo::mix_types(rack, gun).empty();
}

// Builds a new check for each call, since run leaves its object without issues.
Issues module_issues(const DesignContext& context, const Weapons& weapons) {
  return ModuleCheck(context, weapons).run();
}

}  // namespace tess::Design
