#include "combat/impacts.hpp"

#include "audio/game_audio.hpp"
#include "ballistics/impact_effects.hpp"
#include "ballistics/terminal_style.hpp"
#include "combat/combat_screen.hpp"
#include "combat/hit_confirmation.hpp"
#include "combat/hits/damage_view.hpp"
#include "combat/hits/hit_report.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/render/scene_view.hpp"
#include "maps/proving_ground.hpp"
#include "settings/graphics.hpp"
#include "shapes/geometry.hpp"

namespace tess {

namespace {

constexpr std::size_t MOST_WAITING = 24;

std::string_view family_name(Arms::TerminalFamily family) {
  using enum Arms::TerminalFamily;
  switch (family) {
    case DART:
      return "dart";
    case FUSED:
      return "fused";
    case JET:
      return "jet";
    case SCAB:
      return "scab";
    case BURST:
      return "burst";
    case SMOKE:
      return "smoke";
    default:
      return "projectile";
  }
}

// Where to look for who has fired.
std::string side_hit(const ImpactEvent& event) {
  const Basis hull = event.vehicle->world().basis;
  const double right = -dot(event.direction, hull[0]), behind = -dot(event.direction, hull[2]);
  if (std::abs(right) > std::abs(behind)) return right > 0 ? "右侧" : "左侧";
  return behind > 0 ? "后部" : "正面";
}

ImpactSound sound_of(const ImpactEvent& event, bool own) {
  const Impact* report = event.result && event.result->impact ? &*event.result->impact : nullptr;
  const RoundKind kind = report ? report->kind : event.round.kind;
  ImpactSound sound{.point = event.point,
                    .surface = Surfaces::profile(event.surface).sound,
                    .family = family_name(Arms::terminal_family(kind)),
                    .caliber = event.round.caliber,
                    .pitch = Style::kinetic_contact(kind).pitch,
                    .strength = Surfaces::strength(event.round, event.speed),
                    .charge = Surfaces::charge(event.round, report, event.detonated),
                    .target = event.vehicle,
                    .own = own,
                    .report = report || event.plate};
  if (event.plate) {
    sound.ricochet = event.plate->ricochet;
    sound.penetrated = event.plate->penetrated;
  }
  if (!report) return sound;
  sound.ricochet = report->ricochet;
  sound.internal = report->internal;
  sound.penetrated = report->penetrated;
  sound.layers = !report->layers.empty();
  sound.detonated = report->detonated;
  sound.passed_through = report->pass_through;
  if (report->bounce) sound.bounce = report->bounce->point;
  if (report->exit) sound.exit = report->exit->point;
  sound.surface_blast = report->surface_blast;
  sound.burst = report->burst_point;
  return sound;
}

}  // namespace

bool Impacts::by_driver(const ImpactEvent& event) const {
  return screen_.driven() && event.attacker_id == screen_.driven()->combat_id;
}

// ---- Of one's own shells

void Impacts::watch(Projectile& shell) {
  const int attacker = shell.attacker_id;
  if (shell.laboratory || !screen_.tracks_hit_confirmation(attacker)) return;
  auto tracker = std::make_shared<HitConfirmation>();
  shell.impact_event.connect(&screen_, [this, tracker, attacker](const ImpactEvent& event) {
    if (event.vehicle && event.result && screen_.valid_hit_confirmation(attacker, *event.vehicle))
      screen_.show_hit_confirmation(tracker->record(*event.result), attacker);
  });
  shell.flight_finished.connect(
      &screen_, [this, tracker, attacker] { screen_.show_hit_confirmation(tracker->finish(), attacker); });
}

// ---- Every impact

void Impacts::present(const ImpactEvent& event) {
  Vehicle* driven = screen_.driven();
  const bool own = driven && event.vehicle == driven;
  screen_.audio().impact(sound_of(event, own));
  if (Arms::terminal_family(event.round.kind) == Arms::TerminalFamily::SMOKE) {
    screen_.smoke().shell_burst(event.point, event.normal, event.attacker_id);
    if (by_driver(event)) screen_.tell("炮射烟幕已展开");
    return;
  }
  if (show_marker && by_driver(event))
    marker = {event.point + event.normal * 0.11, distance(driven->world_position(), event.point), 1.85};
  queue_art(event);
  event.vehicle ? vehicle_hit(event) : scenery_hit(event);
}

void Impacts::vehicle_hit(const ImpactEvent& event) {
  const CombatResult* result = event.result;
  const Impact* report = result && result->impact ? &*result->impact : nullptr;
  if (by_driver(event) && report && screen_.voice_enemy_target(*event.vehicle) &&
      (!result->wrecked || result->destroyed) && event.shot.kind != WeaponKind::MACHINE_GUN) {
    const std::string_view verdict = result->destroyed    ? "kill"
                                     : report->penetrated ? "penetrated"
                                     : report->ricochet   ? "ricochet"
                                                          : "blocked";
    GameAudio::get().crew_voice.report(verdict, {{"gun", double(event.shot.weapon)}});
  }
  const double force = smoothstep(24, 136, event.round.caliber);
  kick(event.point, force * (report && report->ricochet ? 0.34 : 0.84), 13, 0.21);
  if (!report) return;
  if (screen_.competitive && !by_driver(event)) {
    if (event.vehicle != screen_.driven()) return;
    // Ten harmless bullets a second would hide what his own last shot has done.
    if (event.round.machine_gun && result->hits.empty()) return;
  }

  latest = {event.vehicle, DamageView::captured(*event.vehicle, *result)};
  screen_.inspection.show_latest();
  const bool counts = screen_.competitive || counted_.insert(event.vehicle->combat_id).second;
  if (event.vehicle != screen_.driven() && counts) ++shots_hit;
  if (event.vehicle != screen_.driven() && result->wrecked && !result->destroyed) {
    // Its state would read like a kill.
    screen_.tell(
        Text::format("残骸 · %s · %s\n此前已被击毁", Arms::ammo_name(report->kind), hit_outcome(*result)));
    return hit_recorded.emit(latest);
  }
  std::set<PartKey> parts;
  for (const PartHit& hit : result->hits) parts.insert(hit.key);
  const std::string who = event.vehicle == screen_.driven() ? "本车" + side_hit(event) : "目标";
  std::string line = Text::format("%s · %s · %s", who, Arms::ammo_name(report->kind), hit_outcome(*result));
  if (!parts.empty()) line += Text::format(" · %d\u00a0个部件", parts.size());
  line += "\n" + event.vehicle->combat_status();
  const bool tells_losses = event.vehicle == screen_.driven() && !result->wrecked;
  const std::string lost = tells_losses ? hit_losses(*result) : "";
  screen_.tell(lost.empty() ? line : line + " · " + lost);
  hit_recorded.emit(latest);
}

void Impacts::scenery_hit(const ImpactEvent& event) {
  if (event.round.caliber >= 40) {
    const double weight = event.surface == SurfaceKind::WATER ? 0.12 : 0.36;
    kick(event.point,
         weight * Surfaces::strength(event.round, event.speed) +
             0.33 * Surfaces::charge(event.round, nullptr, event.detonated),
         16, 0.22);
  }
  target_hit(event);
}

// A plate of the firing range.
void Impacts::target_hit(const ImpactEvent& event) {
  auto* field = dynamic_cast<ProvingGround*>(&screen_.battlefield());
  FiringTarget* target = field && event.plate ? field->target_at(event.point) : nullptr;
  if (!target) return;
  const double damage = event.plate->damage;
  target->health = std::max(0.0, target->health - damage);
  struct Verdict {
    std::string_view text, color;
  };
  const Verdict verdict = target->health == 0       ? Verdict{"靶标失效", "6f472f"}
                          : event.plate->penetrated ? Verdict{"击穿", "c0d37a"}
                          : event.plate->ricochet   ? Verdict{"跳弹", "6e7e87"}
                          : damage > 0              ? Verdict{"爆炸损伤", "df9e5a"}
                                                    : Verdict{"未击穿", "6e7e87"};
  if (target->face) target->face->material = Geometry::material(hex_color(verdict.color));
  if (screen_.competitive && !by_driver(event)) return;
  if (!std::exchange(target->hit, true)) ++shots_hit;
  screen_.tell(Text::format("%s · %s · 损伤 %.0f · 靶标 %.0f%%", Arms::ammo_name(event.round.kind),
                            verdict.text, damage, target->health));
}

void Impacts::kick(const Vec3& point, double strength, double reach, double seconds) {
  const Overlays& overlays = screen_.overlays;
  if (overlays.is_open(Overlays::LAB) || overlays.is_open(Overlays::INSPECTION)) return;
  const double left = 1 - smoothstep(3.5, reach, distance(screen_.camera().world_position(), point));
  if (left > 0.05 && strength > 0.015) screen_.camera().kick(strength * left, seconds);
}

// ---- Sparks and dust. On phones a battle spreads them over frames.

void Impacts::queue_art(const ImpactEvent& event) {
  Art art{event, {}};
  if (event.result) art.report = event.result->impact;
  art.event.result = nullptr;  // it is gone when the art is shown
  if (!screen_.competitive || !RunFacts::has("android")) return show(art);

  const bool local = by_driver(event) || (event.vehicle && event.vehicle == screen_.driven());
  const double away = distance(screen_.camera().world_position(), event.point);
  std::deque<Art>& queue = local || (event.round.caliber >= 20 && away < 45) ? near_ : far_;
  const bool repeated =
      &queue == &far_ && event.round.machine_gun && std::ranges::any_of(far_, [&](const Art& other) {
        return other.event.round.machine_gun && distance(other.event.point, event.point) <= 2;
      });
  if (repeated) return;
  if (queue.size() >= MOST_WAITING) queue.pop_front();
  queue.push_back(std::move(art));
}

void Impacts::flush_art() {
  int budget = Graphics::level(Graphics::EFFECTS) <= Graphics::LOW ? 4 : 7;
  for (std::deque<Art>* queue : {&near_, &far_}) {
    for (; budget > 0 && !queue->empty(); --budget) {
      show(queue->front());
      queue->pop_front();
    }
  }
}

void Impacts::show(const Art& art) {
  const ImpactEvent& event = art.event;
  if (!event.vehicle) {
    const double size = Effects::scene_impact(screen_.effects(), event);
    const bool stays = !dynamic_cast<const RigidBody*>(event.target.get());  // marks don't move with things
    if (size > 0 && stays) screen_.marks().add_mark(Effects::mark_of(event), size);
  } else if (art.report) {
    Effects::impact(screen_.effects(), event.point, event.normal, *art.report, event.round, event.speed);
    for (const TileBurst& tile : art.report->era_bursts) Effects::reactive(screen_.effects(), tile);
  }
}

void Impacts::clear() {
  near_.clear();
  far_.clear();
}

}  // namespace tess
