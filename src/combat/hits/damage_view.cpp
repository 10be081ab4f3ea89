/*
 * Turns a CombatResult into coloured line meshes in the vehicle's own space. captured() makes a
 * copy of the result with its places and directions moved there, and show() expects such a copy.
 * It draws the round's path and effects into one node, notes in struck_ which parts were hit and
 * then calls refresh(), which builds the boxes of the parts in a second node from the vehicle's
 * present state. refresh() can be called again alone, as struck_ is kept until the next show().
 */
#include "combat/hits/damage_view.hpp"

#include <algorithm>

#include "ballistics/terminal_style.hpp"
#include "combat/display/condition_map.hpp"
#include "engine/core/text.hpp"

namespace tess {

namespace {

constexpr Color FLIGHT = rgb(0xfff0a6), DART = rgb(0xd5efff), JET = rgb(0xffaf54), FRAGMENT = rgb(0x67d4d4),
                BOUNCE = rgb(0xa6b7ff), SCAB = rgb(0x75b7ff), BLAST = rgb(0xf4ae7b), PRESSURE = rgb(0xe497ce);

Color color_of(EffectKind kind) {
  switch (kind) {
    case EffectKind::SCAB:
      return SCAB;
    case EffectKind::DART_SPALL:
      return DART;
    case EffectKind::JET_SPALL:
      return JET;
    case EffectKind::CASE:
    case EffectKind::HE_CASE:
    case EffectKind::OUTSIDE:
      return BLAST;
    case EffectKind::RESIDUAL:
      return FLIGHT;
    case EffectKind::PRESSURE:
      return PRESSURE;
    default:
      return FRAGMENT;
  }
}

Color flight_color(const Impact& impact) {
  return impact.family == Arms::TerminalFamily::DART ? DART : FLIGHT;
}

void cross(MeshSurface& lines, const Vec3& at, double half, const Color& color) {
  for (int axis = 0; axis < 3; ++axis) {
    Vec3 way(0.0);
    way[axis] = half;
    add_line(lines, at - way, at + way, color);
  }
}

}  // namespace

// Without a depth test the lines show through the armour; both nodes share this one material.
DamageView::DamageView(Vehicle& vehicle)
    : vehicle_(vehicle),
      hit_(add<MeshNode>("Way of the round")),
      parts_(add<MeshNode>("Parts")),
      look_(Material::make({.vertex_colors = true,
                            .unshaded = true,
                            .fog = false,
                            .mixing = Material::Mixing::ALPHA,
                            .depth_test = false,
                            .priority = 8})) {
  hit_.shadow = parts_.shadow = Casting::OFF;
}

// ---- A hit to keep

CombatResult DamageView::captured(const Vehicle& vehicle, const CombatResult& result) {
  const Transform local = vehicle.world().inverse();
  CombatResult kept = result;
  const auto place = [&](Vec3& point) { point = local * point; };
  // A direction takes the basis alone; the vehicle's position must not shift it.
  const auto turn = [&](Vec3& way) { way = local.basis * way; };
  place(kept.point);
  for (PartHit& hit : kept.hits) place(hit.point);
  if (!kept.impact) return kept;
  Impact& impact = *kept.impact;
  turn(impact.normal);
  turn(impact.direction);
  place(impact.end);
  std::ranges::for_each(impact.path, place);
  if (impact.bounce) {
    place(impact.bounce->point);
    turn(impact.bounce->direction);
    turn(impact.bounce->normal);
  }
  for (std::optional<Impact::Place>* spot : {&impact.jet, &impact.exit}) {
    if (!*spot) continue;
    place((*spot)->point);
    turn((*spot)->direction);
  }
  for (std::optional<Vec3>* point : {&impact.burst_point, &impact.surface_blast})
    if (*point) place(**point);
  for (LayerHit& layer : impact.layers) place(layer.point);
  for (EffectOrigin& origin : impact.origins) {
    place(origin.point);
    turn(origin.direction);
  }
  for (EffectRay& ray : impact.rays) {
    place(ray.from);
    place(ray.to);
  }
  return kept;
}

// A dart and its fragments are so pale a blue that it reads as white beside that of a ricochet.
std::string DamageView::legend(const CombatResult& result) {
  const bool dart = result.impact && result.impact->family == Arms::TerminalFamily::DART;
  return dart ? "白色弹体与破片 · 蓝色跳弹" : "黄色弹体 · 青色破片 · 蓝色跳弹";
}

std::string DamageView::effect_caption(const CombatResult& result) {
  if (!result.impact) return {};
  const Impact& impact = *result.impact;
  std::vector<std::string> names;
  // Names stay in the order first added and each appears once, however many origins share a kind.
  const auto name = [&names](std::string_view text) {
    if (std::ranges::find(names, text) == names.end()) names.emplace_back(text);
  };
  if (impact.family == Arms::TerminalFamily::DART && impact.internal) name(HARMS[Harm::DART].name);
  if (impact.jet || std::ranges::any_of(result.hits, [](auto& hit) { return hit.source == Harm::JET; }))
    name(HARMS[Harm::JET].name);
  for (const EffectOrigin& origin : impact.origins) name(Style::effect_label(origin.kind));
  return Text::join(names, " · ");
}

// ---- The drawing

void DamageView::show(const CombatResult& captured) {
  // struck_ has to be filled before refresh() reads it, and hits are drawn even when there is no
  // impact.
  struck_.clear();
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  if (captured.impact) {
    const Impact& impact = *captured.impact;
    const Color color = flight_color(impact);
    add_line(lines, captured.point - impact.direction * 0.65, captured.point, color);
    cross(lines, captured.point, 0.105, {1, 1, 1});
    draw_path(lines, impact);
    draw_effects(lines, impact);
  }
  for (const PartHit& hit : captured.hits) {
    struck_.insert(hit.key);
    cross(lines, hit.point, 0.045, HEALTH_COLORS[2]);
  }
  show_lines(hit_, std::move(lines));
  refresh();
}

void DamageView::draw_path(MeshSurface& lines, const Impact& impact) const {
  const Color flight = flight_color(impact);
  bool jet = false;
  for (std::size_t i = 1; i < impact.path.size(); ++i) {
    const Vec3& from = impact.path[i - 1];
    // Once the path reaches the jet's start, within 3 mm, the flag stays set, so the rest of the
    // path has the jet's colour.
    jet |= impact.jet && distance(from, impact.jet->point) < 0.003;
    add_line(lines, from, impact.path[i], jet ? JET : flight);
  }
  // Colour 0 of HEALTH_COLORS marks a layer that was pierced, colour 3 one that held.
  for (const LayerHit& layer : impact.layers)
    cross(lines, layer.point, 0.075, HEALTH_COLORS[layer.step.penetrated ? 0 : 3]);
  if (impact.exit) cross(lines, impact.exit->point, 0.097, flight);
  if (impact.burst_point) cross(lines, *impact.burst_point, 0.14, BLAST);
  if (!impact.bounce || !impact.ricochet || impact.internal) return;
  // Dashes of 0.17 m start every 0.27 m, which leaves gaps of 0.1 m; the last ends at 4 * 0.27 +
  // 0.17 = 1.25 m.
  for (int dash = 0; dash < 5; ++dash) {
    const Vec3 from = impact.bounce->point + impact.bounce->direction * (0.27 * dash);
    add_line(lines, from, from + impact.bounce->direction * 0.17, BOUNCE);
  }
}

void DamageView::draw_effects(MeshSurface& lines, const Impact& impact) const {
  for (const EffectRay& ray : impact.rays) {
    const Color color = color_of(ray.kind);
    add_line(lines, ray.from, ray.to, ray.direction_only ? color.with_alpha(0.38) : color);
    if (ray.blocked) cross(lines, ray.to, 0.034, HEALTH_COLORS[3]);
  }
  for (const EffectOrigin& origin : impact.origins) cross(lines, origin.point, 0.075, color_of(origin.kind));
}

// Boxes are placed by their anchors as these stand now, so when parts have moved or lost health
// the picture is old until the next call.
void DamageView::refresh() {
  MeshSurface lines{.kind = MeshSurface::Kind::LINES};
  const Transform local = vehicle_.world().inverse();
  for (const HitZone& zone : vehicle_.damage.damage.zones) {
    if (!show_parts || !zone.anchor) continue;
    const bool struck = struck_.contains(zone.key);
    const double health = vehicle_.condition.health(zone.key);
    // A failed liner is left out even when this hit struck it.
    if (zone.key.kind == PartKind::INTERIOR_LINER && health <= Condition::PART_FAILS) continue;
    // Other parts that weren't struck are left out when they are whole and have no host (below 0),
    // or when they are no longer there. A struck part is shown in either case, so one that this
    // hit destroyed stays visible.
    if (!struck && ((zone.host < 0 && health > 0.995) || !vehicle_.damage.damage_zone_present(zone)))
      continue;
    const int level = damage_level(health, zone.crew ? Condition::CREW_FAILS : Condition::PART_FAILS);
    // Opaque for struck parts, 0.85 for damaged ones and 0.44 for those at level 0, so what was
    // hit stands out.
    const Color color = HEALTH_COLORS[level].with_alpha(struck ? 1.0 : level == 0 ? 0.44 : 0.85);
    const Transform pose = local * zone.anchor->world();
    for (const auto& [a, b] : zone.bounds.edges()) add_line(lines, pose * a, pose * b, color);
  }
  show_lines(parts_, std::move(lines));
}

// No lines means no mesh at all, which also clears what an earlier call drew.
void DamageView::show_lines(MeshNode& node, MeshSurface lines) const {
  node.mesh = lines.positions.empty() ? nullptr : Mesh::make(std::move(lines), look_);
}

}  // namespace tess
