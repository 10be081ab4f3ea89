// Hull, turrets, their hatches, and the guns in them.

#include "engine/core/text.hpp"
#include "kernels/armor.hpp"
#include "vehicle/compiler/part_pass.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/interior/armor_openings.hpp"
#include "vehicle/modules/gun_parts.hpp"
#include "vehicle/structure/armor.hpp"
#include "vehicle/structure/free.hpp"
#include "vehicle/structure/hull.hpp"
#include "vehicle/weapons/mg.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Compiler {

using enum MassRow::Category;

namespace {

// Taking the cavity from the outer body leaves the steel between them. Both have to be given in
// the same space.
Moments less(const Moments& whole, const Moments& part) {
  return {whole.first - part.first, whole.volume - part.volume};
}

// Shares of a shell's weight left front, right front, left rear, right rear.
Vec4 quadrants(const Dict& structure, std::span<const ArmorPanel> panels, const Transform& pose) {
  Vec4 shares{0.0};
  const auto weigh = [&](std::vector<Vec3> polygon, const Vec3& inward, double density) {
    // Moves the face to the middle of its plate and into the vehicle's space, where the planes
    // through the origin divide it.
    for (Vec3& point : polygon) point = pose * (point + inward);
    for (int i = 0; i < 4; ++i) {
      // The clip keeps what lies behind a plane, so the normals point away from the wanted
      // quarter: i = 0 cuts with RIGHT and BACK and leaves left front.
      const Vec3 across = i % 2 == 0 ? RIGHT : -RIGHT, along = i < 2 ? BACK : FORWARD;
      const std::vector<Vec3> half = Kernels::clip_armor_polygon(polygon, {across, 0});
      shares[i] += density * Armor::area_center(Kernels::clip_armor_polygon(half, {along, 0}), false).area;
    }
  };
  for (const ArmorPanel& panel : panels) {
    const double depth = Armor::piece_mm(structure, panel) / 1000;
    // Weight per area: 50 mm of a material of 7850 kg/m³ comes to 392.5 kg/m².
    const double density = depth * Armor::DENSITY[Armor::piece_material(structure, panel)];
    const Vec3 inward = panel.normal * (-depth / 2);
    if (!panel.triangles) weigh(panel.points, inward, density);
    // With `triangles` set, every three points are a triangle of their own and are weighed one by
    // one; otherwise the points form a single polygon.
    for (std::size_t i = 0; panel.triangles && i + 2 < panel.points.size(); i += 3)
      weigh({panel.points.begin() + i, panel.points.begin() + i + 3}, inward, density);
  }
  const double total = shares.x + shares.y + shares.z + shares.w;
  // The shares add up to 1. A shell without any area gives zeros instead of a division by zero.
  return total > 0 ? shares / total : Vec4(0.0);
}

// A host's shell: where it stands, what is left of it between its openings, and its weight.
struct Shell {
  int host = 0;
  Dict structure;
  Transform pose;
  ArmorPanels panels;               // retained ones
  std::vector<MassSample> weights;  // host space
};

// `steel` is the outer body less the inner one. The caller works it out, because a hull joins
// several solids and a turret has one.
Shell shell_of(const DesignContext& context, int host, const Moments& steel) {
  const Dict structure = context.structure(host);
  const Shared<OpenedArmor> opened = opened_armor(context, host);
  return {.host = host,
          .structure = structure,
          .pose = WeaponLayout::host_pose(context, host),
          .panels = Armor::retained(structure, opened->panels),
          .weights = Armor::source_moments(structure, opened->panels, steel)};
}

// Takes the weights from host space to the vehicle's and notes the plate thicknesses.
void add_shell(PartPass& pass, const Shell& shell) {
  for (const MassSample& sample : shell.weights) {
    pass.add(shell.pose * Vec3(sample), sample.w);
    pass.report.armor_mass.structure += sample.w;
  }
  for (const ArmorPanel& panel : shell.panels) pass.armor_mm(Armor::piece_mm(shell.structure, panel));
  // An ordinary hull is kept off the ground by its floor plane in raise_over_armor(); a free one
  // has only the points gathered here.
  if (!Free::active(shell.structure)) return;
  for (const ArmorPanel& panel : shell.panels) {
    // Outer and inner face both count, as either may hold the lowest point.
    for (const std::vector<Vec3>* points : {&panel.points, &panel.back})
      for (const Vec3& point : *points)
        pass.lowest_shell = std::min(pass.lowest_shell, (shell.pose * point).y);
  }
}

void weigh_hull(PartPass& pass) {
  const Shared<Hull::Profile> profile = Hull::profile(pass.context);
  // The solids are joined before they are measured, so that room where two cabins overlap counts
  // once.
  const Moments cabins = Hull::union_moments(profile->cabins);
  const Shell shell = shell_of(pass.context, 0, less(Hull::union_moments(profile->shells), cabins));
  // The full room; weigh_guns() takes the breeches off later and so has to run after this.
  pass.report.cabin_volume = cabins.volume;
  add_shell(pass, shell);
  pass.row([&] {
    return MassRow{.category = HULL,
                   .collection = "hull",
                   .title = "车体结构装甲",
                   .regions = quadrants(shell.structure, shell.panels, shell.pose)};
  });
}

// Its own weights go on to the traverse profile.
std::vector<MassSample> weigh_turret(PartPass& pass, const Dict& turret, int index) {
  const int id = id_of(turret);
  const Shared<ArmorSolid> outer = Hull::solids(pass.context, id).front();
  const Moments inner = Hull::moments(*Hull::solids(pass.context, id, ArmorSide::INNER).front());
  const Shell shell = shell_of(pass.context, id, less(Hull::moments(*outer), inner));
  pass.report.turret_volume += inner.volume;
  add_shell(pass, shell);
  // On a free hull no floor plane sets the height, so an ordinary turret that hangs low has to be
  // measured too. A free turret was already measured by add_shell().
  if (!Free::active(turret) && Free::active(pass.context.structure(0)))
    for (const Vec3& point : outer->points)
      pass.lowest_shell = std::min(pass.lowest_shell, (shell.pose * point).y);
  if (WeaponLayout::mount_mode(turret) == WeaponLayout::MountMode::RING) {
    // Half the ring's height below the turret's origin. It joins the turret's row but not
    // shell.weights, so the traverse profile does not receive it among those.
    pass.add(shell.pose.origin - UP * (WeaponLayout::ring_height(turret) / 2),
             WeaponLayout::ring_mass(turret));
  }
  pass.row([&] {
    return MassRow{.category = TURRET,
                   .collection = "turrets",
                   .index = index,
                   .title = WeaponLayout::label(pass.design, "turrets", id),
                   .regions = quadrants(turret, shell.panels, shell.pose)};
  });
  return shell.weights;
}

void weigh_hatches(PartPass& pass, int host) {
  const Transform pose = WeaponLayout::host_pose(pass.context, host);
  for (const Hatch::Fitting& fitting : opened_armor(pass.context, host)->fittings) {
    const double mass = Hatch::mass(fitting.part);
    // From the fitting's own frame to the host's, then to the vehicle's.
    pass.add(pose * (fitting.visual * Vec3(0, Hatch::pivot_height(fitting.part), 0)), mass);
    pass.report.armor_mass.other += mass;
    // Adds 1 for a fitting with a lid and 0 for one without.
    pass.report.usable_hatches += fitting.part.flag("lid");
    pass.row([&] {
      return MassRow{.category = OTHER,
                     .collection = "hatches",
                     .index = fitting.index,
                     .title = std::string(Hatch::name_of(fitting.part))};
    });
  }
}

// The rounds in the belts and boxes of a machine gun, at its feed.
void weigh_belt(PartPass& pass, const Dict& gun, int index, const Vec3& at) {
  const int rounds = MG::stock(gun).left();
  pass.report.ammo += rounds;
  pass.add(at, rounds * MG::round_mass(gun));
  pass.row([&] {
    return MassRow{.category = AMMO,
                   .collection = "guns",
                   .index = index,
                   .title = "机枪弹药",
                   .load = MassRow::Load::BELT};
  });
}

void add_shield(PartPass& pass, const Vec3& at, double mass, double mm) {
  // No mass means no shield. Leaving here also keeps its thickness out of the range, whose lower
  // end a 0 would drag down.
  if (mass <= 0) return;
  pass.add(at, mass);
  pass.report.armor_mass.other += mass;
  pass.armor_mm(mm);
}

// The room that the breech takes from its compartment.
void take_chamber(PartPass& pass, const Dict& gun, double volume) {
  // A turret gun takes its room from the turrets, a secondary gun in the hull from the cabin. A
  // main gun in the hull reduces neither figure.
  if (host_of(gun) > 0)
    pass.report.turret_volume -= volume;
  else if (!is_main_gun(gun))
    pass.report.cabin_volume -= volume;
}

}  // namespace

void weigh_structures(PartPass& pass) {
  weigh_hull(pass);
  const Array turrets = pass.design.array("turrets");
  // Entry i belongs to turret i; the second loop relies on that.
  std::vector<std::vector<MassSample>> weights;
  for (int i = 0; i < std::ssize(turrets); ++i) weights.push_back(weigh_turret(pass, turrets.dict(i), i));
  for (const int host : pass.context.hosts()) weigh_hatches(pass, host);
  for (std::size_t i = 0; i < weights.size(); ++i) {
    const Dict turret = turrets.dict(i);
    // Stored under the turret's id, by which weigh_interior() later finds the profile of a
    // fitting's host and slows it.
    pass.report.traverses[id_of(turret)] =
        Design::traverse_profile(pass.context, turret, weights[i], pass.weapons);
  }
}

void weigh_guns(PartPass& pass) {
  const Array guns = pass.design.array("guns");
  for (int i = 0; i < std::ssize(guns); ++i) {
    const Dict gun = guns.dict(i);
    // Looked up by the gun's id, so the profiles have to be made for this same design.
    const WeaponProfile& profile = pass.weapons.at(id_of(gun));
    const Transform pose = WeaponLayout::gun_pose(pass.context, gun);
    const Design::GunPieces pieces = Design::weapon_parts(gun, pass.design);
    // Comes before the gun's own parts: its row closes with the rounds alone, and the samples that
    // follow belong to the gun.
    if (is_machine_gun(gun)) weigh_belt(pass, gun, i, pose * pieces.recoil_unit.center);

    // These weights are in the gun's space and need its pose, like the shield and frame centres
    // below.
    for (const MassSample& part : Design::gun_weights(gun, pieces, profile.bare_mass))
      pass.add(pose * Vec3(part), part.w);
    add_shield(pass, pose * profile.shield_center, profile.shield_mass, profile.shield_mm);
    add_shield(pass, pose * profile.frame_center, profile.frame_mass, profile.frame_mm);
    pass.row([&] {
      return MassRow{.category = WEAPON,
                     .collection = "guns",
                     .index = i,
                     .title = WeaponLayout::label(pass.design, "guns", id_of(gun))};
    });
    take_chamber(pass, gun, profile.chamber_volume);
  }
}

}  // namespace tess::Compiler
