/*
 * Draws what a round does where it strikes, from two numbers: strength, the size of the contact by
 * calibre and speed, and charge, how much of it explodes. scene_impact turns a strike on scenery
 * into a Strike, hands it to water or dirt and answers the size of the mark, which it does not
 * place itself. impact goes by a vehicle's report: a glance, an explosion or a bare metal contact,
 * then what happens behind the armour. Both share terminal_blast and shell_detonation, while
 * reactive draws a tile by itself.
 */
#include "ballistics/impact_effects.hpp"

#include "ballistics/terminal_style.hpp"
#include "effects/effects.hpp"
#include "effects/showable.hpp"
#include "engine/core/kind_table.hpp"
#include "engine/render/camera.hpp"
#include "engine/render/shapes.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"
#include "vehicle/outside/era.hpp"

namespace tess {

using Family = Arms::TerminalFamily;

double Surfaces::strength(const Round& round, double speed) {
  const double quality = clamp(speed / std::max(round.speed, 1.0), 0.08, 1.18);
  return clamp(std::pow(std::max(round.caliber, 0.0) / 75, 0.9) * lerp(0.48, 1.1, quality * quality), 0.072,
               2.2);
}

// The report's kind goes before the round's. Only bursts scale with damage: 31 gives 1, within
// 0.22 and 1.6. A fused round counts for nothing unless the event or the report says that it went
// off, and the callers take 0 as a plain hit without a blast.
double Surfaces::charge(const Round& round, const Impact* report, bool detonated) {
  switch (Arms::terminal_family(report ? report->kind : round.kind)) {
    case Family::BURST:
      return clamp(round.damage / 31, 0.22, 1.6);
    case Family::JET:
      return 0.32;
    case Family::SCAB:
      return report && report->spall ? 0.62 : 0.45;
    case Family::FUSED:
      return detonated || (report && report->detonated) ? clamp(round.blast_factor, 0, 2) : 0;
    default:
      return 0;
  }
}

namespace Effects {

namespace {

constexpr double AFTER_REACH[] = {22, 43, 66, 92};  // m from the camera, by the level of effects
// A cosine: slopes up to about 41° count as ground.
constexpr double LEVEL = 0.75;                      // normals that point up so far are of the ground
constexpr std::size_t MOST_ORIGINS = 64;

int level() {
  return Graphics::level(Graphics::EFFECTS);
}

int rounded(double count) {
  return int(std::lround(count));
}

bool loose(SurfaceKind surface) {
  return surface == SurfaceKind::SOIL || surface == SurfaceKind::GRASS || surface == SurfaceKind::SAND;
}

// Without a camera everything counts as near: after effects are shown and heavy hits do not grow.
double camera_distance(Node& parent, const Vec3& point) {
  const Camera* camera = SceneView::of(parent).camera();
  return camera ? distance(camera->world_position(), point) : 0;
}

// Jets and scabs have looks of their own that grow with weight alone; charge matters only to what
// goes on to shell_detonation.
void terminal_blast(Node& parent, const Vec3& point, const Vec3& axis, Family family, double charge,
                    double weight) {
  if (family == Family::JET) {
    flash(parent, point, axis, 0.53 + 0.3 * weight, 0.2, 36, rgb(0xfff1cd), rgb(0xff9a51), 4);
    sparks(parent, point, axis, 0.58 + 0.25 * weight, 9, 22, rgb(0xffd8a8));
    cloud(parent, point, axis, 5, 0.91, {0.7, 2.5}, 0.56 + 0.35 * weight, rgb(0x695958));
  } else if (family == Family::SCAB) {
    flash(parent, point, axis, 0.56 + 0.36 * weight, 0.24, 94, rgb(0xffdbad), rgb(0xdb7e47), 5);
    sparks(parent, point, axis, 0.43 + 0.21 * weight, 11, 88, rgb(0xffd19e));
    cloud(parent, point, normalized(axis + UP * 0.15), 6, 1.24, {1.1, 3.2}, 0.81 + 0.46 * weight,
          rgb(0x786c64));
  } else {
    shell_detonation(parent, point, axis, charge, weight);
  }
}

}  // namespace

// Charge outweighs weight: 1 and 1.1 give a size of 1.37, with 12 puffs of smoke that last 2.9 s
// and 10 of fire that last 0.46 s. Smoke is tilted upwards from the axis, while fire follows it.
void shell_detonation(Node& parent, const Vec3& point, const Vec3& axis, double charge, double weight) {
  const double size = 0.23 + 0.88 * charge + 0.24 * weight;
  Particles* smoke = cloud(parent, point, normalized(axis + UP), 5 + rounded(7 * charge), 1.42 + 1.5 * charge,
                           {1.1 * size, 4.8 * size}, size, rgb(0x625953), 2.3, 2.5);
  Particles* fire = burst(parent, Art::glow(), point, axis,
                          {.count = 2 + rounded(8 * charge),
                           .life = 0.21 + 0.25 * charge,
                           .speed = {0.9 * size, 5.3 * size},
                           .spread = 97,
                           .rise = 1.45,
                           .scale = {0.36 * size, 1.43 * size},
                           .colors = {rgb(0xfff8d4), rgb(0xffb364), Color{1, 0.32, 0.06, 0}},
                           .drag = 2.5,
                           .heat = 2.3,
                           .cooling = 6});
  if (axis.y > LEVEL) stand_on({smoke, fire}, point, axis);
  if (level() >= Graphics::MEDIUM && allow_flash_light(parent, point, 0.22))
    Emitters::under(parent).flash(point + axis * 0.4, rgb(0xffb060), 4 * size, 5 + 5 * size, 0.22);
}

// ---- Scenery

namespace {

// How strong a strike on scenery looks, and where.
struct Strike {
  Vec3 point, axis, source;  // the source lies a little above the ground
  const Surfaces::Profile& ground;
  double weight, charge;
  // weight between 0.15 and 1.1, eased: 7.5 mm at full speed gives 0, 75 mm gives 1.
  double hard;     // 0 … 1
  double readout;  // distant heavy hits grow, so that one still can read them
};

void throw_up_water(Node& parent, const Strike& strike) {
  const auto& [point, axis, source, ground, weight, charge, hard, readout] = strike;
  // Half is thrown as splash and the rest drifts as cloud: 9 and 9 when hard is 1. Charge plays no
  // part in water.
  const int count = 6 + rounded(12 * hard), thrown = count / 2;
  const double fast = 0.45 + hard, size = (0.38 + hard) * readout, seconds = 0.62 + 0.62 * hard;
  const Interval speed{1.25 * fast, 6 * fast};
  stand_on({cloud(parent, source, axis, count - thrown, seconds, speed, size, ground.dust)}, point);
  splash(parent, source, axis, thrown, seconds, speed, size, ground.dust, ground.dust);
  surface_fragments(parent, source, axis, ground.chip, 5 + rounded(9 * hard), weight, 0.52, 54);
}

void throw_up_dirt(Node& parent, const Strike& strike, const Vec3& direction, SurfaceKind surface,
                   Family family) {
  const auto& [point, axis, source, ground, weight, charge, hard, readout] = strike;
  // The part of the flight that runs along the surface; it makes the dirt lean the way the round
  // was going.
  const Vec3 along = slide(direction, axis);
  Vec3 grit = normalized(axis * 1.15 + UP * 0.35 + along * 0.46);
  // 75 mm at full speed without charge gives 1.19 before readout; the families below then scale
  // it, a dart to 0.68.
  double plume = (0.22 + std::pow(weight, 0.7) * 0.91 + charge * 0.43) * readout;
  double seconds = ground.linger * lerp(0.46, 1.37, hard) + charge * 1.07;
  if (family == Family::DART) {
    plume *= 0.57;
    seconds *= 0.6;
  } else if (family == Family::JET) {
    plume *= 0.71;
    seconds *= 0.77;
  } else if (family == Family::SCAB) {
    grit = normalized(axis * 0.74 + UP * 0.33 + along * 0.67);
  } else if (family == Family::BURST && loose(surface)) {
    plume *= 1.28;
  }

  // Of loose ground, a part is thrown up in lumps and falls back.
  const int dust = 3 + rounded(11 * hard + 6 * charge), thrown = loose(surface) ? dust * 2 / 3 : 0;
  const Interval speed{0.61, 2.6 + 2.6 * weight};
  Particles* settling = cloud(parent, source, grit, dust - thrown, seconds, speed, plume, ground.dust);
  if (axis.y > LEVEL) stand_on({settling}, point, axis);
  const double force = family == Family::BURST ? 3 : 2;
  if (thrown > 0)
    splash(parent, source, grit, thrown, 0.55 * seconds, {speed.low * 4, speed.high * force}, plume,
           ground.mark, ground.dust);
  // Light hits chip only timber, masonry and road; above 0.14 every surface that gets here does.
  if (weight > 0.14 || surface == SurfaceKind::TIMBER || surface == SurfaceKind::MASONRY ||
      surface == SurfaceKind::ROAD)
    surface_fragments(parent, source, grit, ground.chip, 3 + rounded(15 * hard + 6 * charge),
                      weight + 0.4 * charge, 0.39 + 0.68 * hard, 70);
  if (surface == SurfaceKind::GRASS && hard + charge > 0.47) grass(parent, source, grit, weight + charge);
}

}  // namespace

double scene_impact(Node& parent, const ImpactEvent& event) {
  const Vec3 &point = event.point, &axis = event.normal;
  // A speed that is not finite is refused here, as it would spread through strength into every
  // size below.
  if (!showable(point, axis, event.direction) || !std::isfinite(event.speed)) return 0;
  const double weight = Surfaces::strength(event.round, event.speed);
  const double charge = Surfaces::charge(event.round, nullptr, event.detonated);
  // There is no surface in the air, so the axis is the flight direction and no mark is left.
  if (event.air_burst) {
    shell_detonation(parent, point, event.direction, charge, weight);
    return 0;
  }
  // Both must hold: within 36 m, or with a strength of 0.18 or less, nothing grows; from 138 m and
  // 0.61 on, plumes are 1.55 times as large.
  const double far_and_heavy =
      smoothstep(36, 138, camera_distance(parent, point)) * smoothstep(0.18, 0.61, weight);
  const Strike strike{.point = point,
                      .axis = axis,
                      .source = point + axis * (0.04 + weight * 0.06),
                      .ground = Surfaces::profile(event.surface),
                      .weight = weight,
                      .charge = charge,
                      .hard = smoothstep(0.15, 1.1, weight),
                      .readout = lerp(1, 1.55, far_and_heavy)};
  if (event.surface == SurfaceKind::WATER) {
    throw_up_water(parent, strike);
    return 0;
  }

  const bool ricochet = event.plate && event.plate->ricochet;
  if (strike.ground.sparks > 0)
    sparks(parent, strike.source, ricochet ? mirror(event.direction, axis) : axis, 0.2 + 0.85 * weight,
           strike.ground.sparks + rounded(17 * strike.hard), ricochet ? 21 : 64);
  const Family family = Arms::terminal_family(event.round.kind);
  throw_up_dirt(parent, strike, event.direction, event.surface, family);
  if (charge > 0) terminal_blast(parent, strike.source, axis, family, charge, weight);

  // 75 mm at full speed without charge: 0.065 + 0.616 = 0.68 m; a dart of that strength leaves
  // 0.47 m. The floor of 0.08 keeps a hit on solid scenery from answering 0, which means no mark.
  const double dent = family == Family::BURST ? 1.2 : family == Family::DART ? 0.69 : 1;
  return clamp((0.065 + 0.56 * weight + 0.38 * charge) * dent, 0.08, 2.2);
}

ImpactMarks::Impact mark_of(const ImpactEvent& event) {
  // Only the number of kinds is checked; the cast below goes by position, so both enums have to be
  // kept in the same order by hand.
  static_assert(count_kinds<ImpactMarks::Family>() == count_kinds<Arms::TerminalFamily>(),
                "marks know the same families, in the same order");
  return {.point = event.point,
          .normal = event.normal,
          .direction = event.direction,
          .surface = event.surface,
          .family = ImpactMarks::Family(int(Arms::terminal_family(event.round.kind))),
          .ricochet = event.plate && event.plate->ricochet,
          .machine_gun = event.round.machine_gun};
}

// ---- Vehicles

namespace {

void glance_off(Node& parent, const Vec3& point, const Vec3& normal, const Impact& report, const Color& glint,
                double size, double heavy) {
  const Impact::Bounce bounce = report.bounce.value_or(Impact::Bounce{point, normal, normal});
  sparks(parent, bounce.point + bounce.normal * 0.043, bounce.direction, size * (0.79 + 0.55 * heavy),
         4 + rounded(18 * heavy), 17, lerp(glint, rgb(0xfff3cb), 0.62));
  if (size > 0.5) metal_fragments(parent, bounce.point, bounce.direction, 0.6 * heavy, true);
}

// False: nothing to be seen.
bool show_origin(Node& parent, const EffectOrigin& origin, double scale) {
  // Density thins the sparks but never to none: 0.5 becomes 0.61, so SPALL shows 11 of its 18.
  const double power = clamp(origin.strength, 0.1, 1.3), density = lerp(0.22, 1, clamp(origin.density, 0, 1));
  const Vec3 &point = origin.point, &axis = origin.direction;
  switch (origin.kind) {
    case EffectKind::SCAB:
      surface_fragments(parent, point, axis, rgb(0x8c8c7f), 21, power * scale, 0.52, 68);
      sparks(parent, point, axis, scale * 0.65, 18, 70, rgb(0xd5d7bd));
      return true;
    case EffectKind::DART_SPALL:
      flash(parent, point, axis, 0.35 * scale, 0.13, 25, rgb(0xe7faff), rgb(0x7eb6e6), 3);
      sparks(parent, point, axis, scale, std::max(3, rounded(17 * density)), 25, rgb(0xcff4ff));
      return true;
    case EffectKind::JET_SPALL:
      sparks(parent, point, axis, scale, std::max(2, rounded(12 * density)), 13, rgb(0xffab5c));
      return true;
    case EffectKind::SPALL:
      sparks(parent, point, axis, 0.82 * scale, std::max(3, rounded(18 * density)), 53, rgb(0xffda9c));
      return true;
    case EffectKind::RESIDUAL:
      // False leaves the place free in after_effects, so that a later origin may be shown instead.
      if (level() < Graphics::MEDIUM) return false;
      sparks(parent, point, axis, 0.6 * scale, 3, 9, rgb(0xffba74));
      return true;
    default:
      return false;
  }
}

// What happens inside and behind the armour.
void after_effects(Node& parent, const Vec3& point, const Impact& report, double size) {
  if (camera_distance(parent, point) > AFTER_REACH[level()]) return;
  const double scale = clamp(size, 0.24, 1.65);
  const int most = level() <= Graphics::LOW ? 2 : 4;
  int shown = 0;
  // The burst takes one of the places in most, so at LOW and below only one origin can join it.
  if (report.burst_point) {
    shell_detonation(parent, *report.burst_point, report.direction,
                     scale * (report.family == Family::FUSED ? 0.69 : 0.87), scale);
    sparks(parent, *report.burst_point, report.direction, scale, 18, 175, rgb(0xffce93));
    shown = 1;
  }
  for (std::size_t i = 0; i < std::min(report.origins.size(), MOST_ORIGINS) && shown < most; ++i)
    shown += show_origin(parent, report.origins[i], scale);
  if (report.exit && report.pass_through && !report.open_exit)
    sparks(parent, report.exit->point, report.exit->direction, 0.75 * scale, 9, 55, rgb(0xffe2ac));
}

}  // namespace

void impact(Node& parent, const Vec3& point, const Vec3& normal, const Impact& report, const Round& round,
            double speed) {
  if (!showable(point, normal)) return;
  // Up to 18 mm heavy is 0, at 75 mm it is 0.90, and from 88.5 mm on it is 1.
  const double size = clamp(round.caliber / 75, 0.12, 2), heavy = smoothstep(0.24, 1.18, size);
  const Style::Contact style = Style::kinetic_contact(report.kind);
  const Family family = Arms::terminal_family(report.kind);
  // Ends here, without after effects. A ricochet inside the vehicle goes on as an ordinary hit.
  if (report.ricochet && !report.internal)
    return glance_off(parent, point, normal, report, style.glint, size, heavy);

  const Vec3 source = point + normal * (0.035 + 0.09 * heavy);
  // A fused round that burst inside is drawn there.
  const double charge = family == Family::FUSED && report.burst_point ? 0 : Surfaces::charge(round, &report);
  // An explosion takes the place of the metal contact. With a charge of 0 the contact is drawn
  // outside, and after_effects adds any burst within. If the caller leaves speed at 0, strength
  // still gives a 75 mm round 0.48.
  if (charge > 0) {
    terminal_blast(parent, report.surface_blast.value_or(source), normal, family, charge,
                   Surfaces::strength(round, speed));
  } else {
    // Dust and fragments start at about 44 mm, the flash above 22.5 mm; sparks, at least 4, come
    // with every calibre.
    if (heavy > 0.31 && family != Family::DART)
      cloud(parent, source, normalized(normal + UP * 0.4), 5, 0.63 + 0.35 * heavy, {0.6, 2.8},
            0.32 + 0.72 * heavy, rgb(0x8b7f71));
    if (size > 0.3)
      flash(parent, source, normal, 0.25 + 0.44 * heavy, 0.1 + 0.045 * heavy, 46, style.glint, rgb(0xe59657),
            2 + rounded(3 * heavy));
    sparks(parent, source, normal, size * (0.95 + 0.53 * heavy),
           4 + rounded((family == Family::DART ? 14 : 18) * heavy), style.spread, style.glint);
    if (heavy > 0.3 && level() > Graphics::ULTRA_LOW)
      metal_fragments(parent, source, normal, 0.82 * heavy, false);
  }
  if (report.jet && level() > Graphics::ULTRA_LOW)
    flash(parent, report.jet->point + report.jet->direction * 0.037, report.jet->direction, 0.28, 0.115, 15,
          rgb(0xffe6ab), rgb(0xff883c), 2);
  after_effects(parent, point, report, size);
}

void reactive(Node& parent, const TileBurst& tile) {
  if (!showable(tile.point, tile.normal)) return;
  constexpr double SIZES[] = {0.63, 0.93, 1.22}, SPREADS[] = {49, 29, 68};
  static const EffectArt DEBRIS{
      Mesh::make(Shapes::prism({0.043, 0.057, 0.018}), Geometry::material(rgb(0x56594e), 0.44, 0.79)),
      EffectArt::Kind::SOLID};
  // Both indices are clamped, so a model out of range takes the nearest end of the table, and kind
  // fits SIZES and SPREADS.
  const int model = std::clamp(tile.model, 0, int(ERA::MODELS.size()) - 1);
  const int kind = std::clamp(ERA::MODELS[model].effect, 0, 2);
  // Kind 1 has the narrowest spread, 29. Kind 2 is the largest and widest, 1.22 and 68, with 10
  // puffs, 19 sparks and 7 glows.
  const double size = SIZES[kind], spread = SPREADS[kind];
  const Vec3 &axis = tile.normal, source = tile.point + axis * 0.068;

  cloud(parent, source, normalized(axis + UP * 0.32), 4 + 3 * kind, 0.74 + 0.28 * kind,
        {0.85 * size, 3.1 * size}, size, rgb(0x665c51).darkened(0.08 * kind));
  sparks(parent, source, axis, size, 9 + 5 * kind, spread);
  burst(parent, Art::glow(), source, axis,
        {.count = 3 + 2 * kind,
         .life = 0.14 + 0.045 * kind,
         .speed = {1.1 * size, 4.8 * size},
         .spread = spread,
         .scale = {0.26 * size, 0.68 * size},
         .colors = {rgb(0xfff7db), Color{1, 0.59, 0.22, 0.79}, Color{1, 0.28, 0.09, 0}}});
  if (level() >= Graphics::MEDIUM)
    flash(parent, source, axis, 0.38 * size, 0.12, tile.skin == int(ERA::Layout::SIDE_PACK) ? 39 : 21,
          rgb(0xfff6ce), rgb(0xef7b35), 4 + kind);
  // A rise of −9.8 makes the pieces fall, unlike the glow above, which is given none.
  if (level() > Graphics::ULTRA_LOW)
    burst(parent, DEBRIS, source, axis,
          {.count = 5 + 4 * kind,
           .life = 0.57 + 0.08 * kind,
           .speed = {2.2 * size, 5.9 * size},
           .spread = spread,
           .rise = -9.8,
           .spin = {-522, 499}});
}

}  // namespace Effects
}  // namespace tess
