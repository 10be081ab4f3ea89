/*
 * Walks the parts of a vehicle in a fixed order and books point masses, list rows and report
 * figures into one PartPass that the chapters share. A chapter adds the samples of an item and
 * then closes it with row(), so a sample added after that call falls to the next item. Structures
 * go first because they fill report.traverses, which weigh_interior() changes at the end for
 * fittings that ride on a turret.
 */
#include "vehicle/compiler/part_pass.hpp"

#include "engine/core/text.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/interior_layout.hpp"
#include "vehicle/modules/lookouts.hpp"
#include "vehicle/outside/addons.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/observation.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Compiler {

using enum MassRow::Category;

// Context, design and profiles are kept as references and have to outlive the pass.
PartPass::PartPass(const DesignContext& of, const Weapons& profiles, bool with_rows)
    : context(of),
      design(of.design),
      weapons(profiles),
      frames(Plate::frames(of, true)),
      breakdown(with_rows) {}

void PartPass::warn(std::string_view page, std::string text, int index, const Vec3& point) {
  warnings.push_back({.page = std::string(page),
                      .text = std::move(text),
                      .index = index,
                      .point = point,
                      .blocking = false});
}

namespace {

void weigh_optics(PartPass& pass) {
  const Array optics = pass.design.array("optics");
  for (int i = 0; i < std::ssize(optics); ++i) {
    const Dict optic = optics.dict(i);
    const MountFrame* frame = Plate::frame_for(*pass.frames, optic.dict("mount"));
    // An optic that fails here adds no mass and no row and cannot count as the driver's view. The
    // frame is dereferenced below, so nothing may use it before this check.
    if (!Observation::fits(optic, frame)) {
      pass.warn("optics", "观察装置安装面已失效，请重新选择位置。", i);
      continue;
    }
    const int kind = int(optic.whole("type"));
    const Vec3 at = Observation::surface(optic, *frame);
    pass.add(at, Observation::DEVICES[kind].mass);
    pass.row([&] {
      return MassRow{.category = OTHER,
                     .collection = "optics",
                     .index = i,
                     .title = Text::format("观察装置 #%d", i + 1)};
    });
    // The device has to be one for the driver, and crew has to be found for it at this very place.
    // One such optic is enough.
    if (Observation::role(kind) == Duty::DRIVER &&
        !Design::observation_crew(pass.context, kind, frame->host, at).empty())
      pass.report.driver_view = true;
  }
  if (!pass.report.driver_view) pass.warn("optics", "驾驶员缺少可用观察装置，车辆无法正常行驶。");
}

// The vehicle's origin stands this high when its lowest part just clears the ground.
void raise_over_armor(PartPass& pass) {
  constexpr double FLOOR_GAP = 0.1, ARMOR_GAP = 0.035;  // m
  double& height = pass.report.spawn;
  // The plane's d serves as the depth of the floor below the origin: 0.5 m gives a height of 0.6
  // m. A free hull is measured by its lowest point instead.
  if (!Free::active(pass.context.structure(0)))
    height = Hull::profile(pass.context)->shells[0]->planes[Armor::FLOOR].d + FLOOR_GAP;
  // A lowest point at y = -0.8 asks for 0.835 m. With nothing measured both values are still INF,
  // and the height stays as it was.
  height = std::max(height, ARMOR_GAP - std::min(pass.lowest_armor, pass.lowest_shell));
}

void weigh_accessories(PartPass& pass) {
  const Array accessories = pass.design.array("accessories");
  for (int i = 0; i < std::ssize(accessories); ++i) {
    const Dict part = accessories.dict(i);
    pass.add(Addons::pose(part, *pass.frames, pass.context).origin, Addons::mass(part));
    pass.row([&] {
      return MassRow{.category = OTHER,
                     .collection = "accessories",
                     .index = i,
                     .title = Text::format("外部设备 #%d", i + 1)};
    });
  }
}

// A fitting on a turret slows it down.
void slow_turret(TraverseProfile& turret, double mass, const Vec3& at) {
  constexpr double INERTIA_SCALE = 2050;  // kg·m², of the traverse law
  // The distance counts from the turret's upright axis, so `at` is in host space and its y has no
  // say.
  const double inertia = mass * (at.x * at.x + at.z * at.z);
  // 500 kg at 1 m on a turret with no inertia yet gives √(2050 / 2550), about 0.90 of the speed.
  // The old inertia has to be read before it grows; the factors of several fittings then multiply
  // to the same result in any order.
  const double old = INERTIA_SCALE + turret.inertia, factor = std::sqrt(old / (old + inertia));
  turret.mass += mass;
  turret.inertia += inertia;
  turret.speed *= factor;
  turret.hand_speed *= factor;
}

void weigh_interior(PartPass& pass) {
  for (const InteriorLayout::Fitting& fitting : *InteriorLayout::installed(pass.context)) {
    const int host = int(fitting.part.whole("host"));
    const Vec3 local = fitting.pose * fitting.center;
    const Vec3 at = WeaponLayout::host_pose(pass.context, host) * local;
    pass.add(at, fitting.mass);
    // The mass goes along as the fourth component, so dividing the first three by it gives the
    // common centre.
    pass.interior_moment += Vec4(at * fitting.mass, fitting.mass);
    pass.report.armor_mass.internal += fitting.mass;
    pass.row([&] {
      return MassRow{.category = ARMOR,
                     .collection = std::string(fitting.group),
                     .index = id_of(fitting.part),
                     .title = InteriorLayout::name_of(fitting.part)};
    });
    // The entries are keyed by turret id, so a fitting in the hull slows nothing.
    if (const auto turret = pass.report.traverses.find(host); turret != pass.report.traverses.end())
      slow_turret(turret->second, fitting.mass, local);
  }
}

}  // namespace

void weigh_parts(PartPass& pass) {
  weigh_structures(pass);
  weigh_guns(pass);
  weigh_optics(pass);
  weigh_armor(pass);
  // Sets the height outright for an ordinary hull, so it has to come before the running gear,
  // which only raises it.
  raise_over_armor(pass);
  // Fills report.road on a wheeled vehicle, which makes weigh_tracked_gear() return at once.
  weigh_wheeled_chassis(pass);
  weigh_tracked_gear(pass);
  weigh_modules(pass);
  weigh_accessories(pass);
  weigh_interior(pass);
}

}  // namespace tess::Compiler
