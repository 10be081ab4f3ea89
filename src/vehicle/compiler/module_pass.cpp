// Modules: what they weigh, and what engine, gearbox, tanks, radiators and racks add
// to the report.

#include "engine/core/text.hpp"
#include "vehicle/compiler/part_pass.hpp"
#include "vehicle/design/record.hpp"
#include "vehicle/modules/extinguisher.hpp"
#include "vehicle/modules/modules.hpp"
#include "vehicle/weapons/weapon_layout.hpp"

namespace tess::Compiler {

using enum MassRow::Category;

namespace {

// Kinds without a case of their own, such as drives, radiators and extinguishers, are counted
// under OTHER.
MassRow::Category category(ModuleKind kind) {
  if (kind == ModuleKind::ENGINE) return ENGINE;
  if (kind == ModuleKind::GEARBOX) return TRANSMISSION;
  if (kind == ModuleKind::FUEL) return FUEL;
  if (is_ammunition(kind)) return AMMO;
  return is_crew(kind) ? CREW : OTHER;
}

// Must run before ModulePass is built, whose constructor reads the index and whose methods read
// the profile. Without an engine the profile stays empty and the power untouched.
void find_engine(PartPass& pass) {
  Report& report = pass.report;
  const Array modules = pass.design.array("modules");
  report.engine_index = Power::primary_engine(modules);
  if (report.engine_index < 0) return;
  const EngineProfile& engine =
      report.engine_profile.emplace(Power::drive_profile(modules, report.engine_index));
  report.power = engine.kw;
  report.engine_weights[report.engine_index] = engine.kw;
}

class ModulePass {
 public:
  explicit ModulePass(PartPass& pass) : pass_(pass), report_(pass.report) {
    // Without an engine the position stays zero; cool reads it only when there is a profile, and
    // then there is an index too.
    if (report_.engine_index >= 0)
      engine_ =
          Design::part_pose(pass.context, pass.design.array("modules").dict(report_.engine_index)).origin;
  }

  void weigh(const Dict& part, int index) {
    const ModuleKind kind = module_kind(part);
    // An unknown kind gets neither mass nor row, but its place in the list still counts, so later
    // indices hold.
    if (kind == ModuleKind::UNKNOWN) return;
    const Transform pose = Design::part_pose(pass_.context, part);
    // Rounds are added and get their row before the rack's own mass is added, which keeps the two
    // apart in the report.
    if (is_ammunition(kind)) stow(part, index, pose);
    pass_.add(pose.origin, mass(part, index, kind, pose.origin));
    pass_.row([&] {
      return MassRow{.category = category(kind),
                     .collection = "modules",
                     .index = index,
                     .title = Text::format("%s #%d", Design::module_spec(kind).name, index + 1)};
    });
  }

 private:
  // Call it once per module: tanks, gearboxes, radiators and crew also enter their totals in the
  // report on the way.
  double mass(const Dict& part, int index, ModuleKind kind, const Vec3& at) {
    const ModuleSpec& spec = Design::module_spec(kind);
    if (kind == ModuleKind::ENGINE)
      return index == report_.engine_index ? report_.engine_profile->mass : Power::engine(part).mass;
    if (kind == ModuleKind::FUEL) return fill(part, index, at);
    if (kind == ModuleKind::GEARBOX) return choose_gearbox(part, index, at);
    if (kind == ModuleKind::RADIATOR) return cool(part, index, at);
    if (kind == ModuleKind::EXTINGUISHER) return Extinguisher::MASSES[Extinguisher::variant(part)];
    // Grows with the diagonal, not the volume: a rack twice as large on each side weighs twice as
    // much, not eight times.
    if (kind == ModuleKind::AMMO) return spec.mass * length(Ammo::rack_size(part)) / length(Ammo::RACK_SIZE);
    if (is_drive(kind)) {
      // Drives grow with their volume: 1.2 times on each side gives 1.2 cubed, about 1.73 times
      // the mass.
      const Vec3 ratio = Design::module_size(part, pass_.design) / spec.size;
      return spec.mass * ratio.x * ratio.y * ratio.z;
    }
    report_.crew += is_crew(kind);
    return spec.mass;
  }

  void stow(const Dict& part, int index, const Transform& pose) {
    const ModuleSpec& spec = Design::module_spec(module_kind(part));
    const Magazine& rounds = report_.magazines[index] = Ammo::contents(pass_.design, part);
    report_.ammo += int(rounds.size());
    const double mm = Ammo::caliber(pass_.design, part);
    for (const StowedRound& round : rounds) pass_.add(pose * round.at, Ammo::mass(mm, round.kind));
    // An empty rack keeps its entry in `magazines` but gets no row for rounds.
    if (rounds.empty()) return;
    pass_.row([&] {
      return MassRow{.category = AMMO,
                     .collection = "modules",
                     .index = index,
                     .title = Text::format("%s #%d · 弹药", spec.name, index + 1),
                     .load = MassRow::Load::ROUNDS};
    });
  }

  double fill(const Dict& part, int index, const Vec3& at) {
    // The stored capacity is held between 0 and what the tank can take. `fill` is a percentage,
    // 100 when absent: 400 litres at 50 give 200.
    const double capacity = clamp(part.real("capacity"), 0, Power::fuel_capacity(part));
    const double liters = capacity * clamp(part.real("fill", 100), 0, 100) / 100;
    report_.fuel_cells[index] = {.liters = liters, .capacity = capacity, .point = at};
    report_.fuel += liters;
    report_.fuel_capacity += capacity;
    // Sum of place times litres; divided by the total litres it gives the centre of the fuel.
    pass_.fuel_moment += at * liters;
    return Power::fuel_mass(part);
  }

  // The nearest to what it drives is the one in use.
  double choose_gearbox(const Dict& part, int index, const Vec3& at) {
    const double away = distance(at, pass_.drive_center);
    // The first gearbox is taken at any distance. On a tie the earlier one stays, and those not
    // chosen still add their mass.
    if (report_.gearbox_index < 0 || away < pass_.gearbox_distance) {
      report_.gearbox_index = index;
      pass_.gearbox_distance = away;
    }
    return Power::gearbox(part).mass;
  }

  double cool(const Dict& part, int index, const Vec3& at) {
    const Power::Radiator& radiator = Power::radiator(part);
    double output = 0;
    // Without an engine a radiator cools nothing, yet it keeps its entry and its mass.
    if (report_.engine_profile) {
      output = radiator.cooling * clamp(part.real("capacity"), 0.5, 1.5);
      // Distance costs cooling on legacy engines: 2 m away divides the output by 1 + 0.55 * 2 =
      // 2.1.
      if (report_.engine_profile->legacy) output /= 1 + 0.55 * distance(at, engine_);
      if (report_.engine_profile->turbine()) output *= 0.88;
    }
    report_.radiator_weights[index] = output;
    report_.cooling += output;
    return radiator.mass;
  }

  PartPass& pass_;
  Report& report_;
  Vec3 engine_{0.0};  // where it stands
};

}  // namespace

void weigh_modules(PartPass& pass) {
  find_engine(pass);
  ModulePass modules(pass);
  const Array parts = pass.design.array("modules");
  // The position in the list is the key under which the report files magazines, tanks and
  // radiators, so unknown modules are counted too.
  for (int i = 0; i < std::ssize(parts); ++i) modules.weigh(parts.dict(i), i);
}

}  // namespace tess::Compiler
