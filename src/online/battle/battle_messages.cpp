/*
 * Turns each message of an online battle into a row and back, and holds what comes in to its
 * limits. One carry() serves both ways: the Wire either writes the struct's fields or fills them,
 * so the order of its calls is the format and both ends must follow the same one. Larger structs
 * hand their parts to smaller carry() functions, directly or through part(), maybe() and list().
 * An event travels as a pair, its word and its row, and the word is tied to its struct by position
 * in the variant. Scores are copied from a member by score_of() and put back into one by apply().
 */
#include "online/battle/battle_messages.hpp"

#include <algorithm>

#include "engine/core/field_count.hpp"
#include "online/protocol/protocol.hpp"
#include "vehicle/structure/armor.hpp"

namespace tess {

namespace {

// These bounds belong to the format: a figure beyond them does not fit its message, so raise a
// bound at both ends together.
constexpr int MOST_COUNT = 1'000'000;      // of anything that is counted in a battle
constexpr double LONGEST_BATTLE = 10'000;  // s
constexpr double BEYOND = 1e6;             // no figure of a round is as large
constexpr std::size_t LONGEST_LINE = 180, LONGEST_WORD = 40;

}  // namespace

// ---- Rounds and what they do. Of a report only so much is sent as fits into a message.

static void carry(Wire& wire, PartKey& key) {
  std::string name = wire.writes() ? written(key) : "";
  wire.text(name, LONGEST_WORD);
  const std::optional<PartKey> known = part_key(name);
  // A name that belongs to no part makes the message unsound, and the key keeps its former value.
  wire.demand(known.has_value());
  if (known) key = *known;
}

static void carry(Wire& wire, RoundKind& kind) {
  // The kind travels as the number in its traits, not as its place in the enum. When reading, this
  // first value only fills the variable until whole() replaces it.
  int number = Arms::round_traits(kind).number;
  wire.whole(number, 0, MOST_COUNT);
  const std::optional<RoundKind> known = Arms::round_kind(number);
  wire.demand(known.has_value());
  // With an unknown number the demand above has already failed; AP merely leaves a valid kind for
  // the code that still runs after it.
  kind = known.value_or(RoundKind::AP);
}

static void carry(Wire& wire, std::optional<WeaponKind>& weapon) {
  std::string key(weapon ? weapon_traits(*weapon).key : "");
  wire.text(key, LONGEST_WORD);
  // There is no demand here, unlike with parts and rounds: the field takes whatever weapon_kind()
  // makes of the word.
  weapon = weapon_kind(key);
}

// How it looks goes by its kind.
static void carry(Wire& wire, Round& round) {
  carry(wire, round.kind);
  wire.real(round.caliber, 1, 1000);
  // A reader builds the whole round from its kind and calibre, so both must come first. The
  // figures below then replace those of the profile; read any earlier, they would be overwritten
  // by it. A writer skips this and leaves its round alone.
  if (!wire.writes())
    round = Arms::round_profile({.kind = Arms::round_traits(round.kind).fired_by, .caliber = round.caliber},
                                round.kind);
  for (double* figure :
       {&round.speed, &round.damage, &round.drag, &round.gravity_scale, &round.blast_factor, &round.impulse})
    wire.real(*figure, 0, BEYOND);
  wire.flag(round.tracer);
  wire.maybe(round.auto_side);
  // A missing side counts as 0 here and passes; one that is given must lie from 0 to 1.
  wire.demand(round.auto_side.value_or(0) >= 0 && round.auto_side.value_or(0) <= 1);
  wire.whole(round.shot_index, 0, MOST_COUNT);
  wire.maybe(round.flight_life);
}

static void carry(Wire& wire, PartHit& hit) {
  carry(wire, hit.key);
  wire.text(hit.label, LONGEST_WORD);
  wire.one_of(hit.source);
  wire.point(hit.point);
  wire.real(hit.before, 0, 1);
  wire.real(hit.after, 0, 1);
  wire.text(hit.crew_before, LONGEST_WORD);
  wire.text(hit.crew_after, LONGEST_WORD);
}

static void carry(Wire& wire, LayerHit& layer) {
  wire.point(layer.point);
  wire.text(layer.label, LONGEST_WORD);
  wire.flag(layer.step.penetrated);
  wire.flag(layer.step.ricochet);
  wire.real(layer.step.remaining, -BEYOND, BEYOND);
  wire.real(layer.incidence_deg, -360, 360);
  wire.real(layer.thickness, 0, BEYOND);
  wire.real(layer.original_thickness, 0, BEYOND);
  wire.real(layer.fraction, 0, 1);
  // An index into Armor::MATERIALS, so the highest one allowed is its size less one.
  wire.whole(layer.material, 0, int(Armor::MATERIALS.size()) - 1);
  wire.maybe(layer.path_mm);
  wire.maybe(layer.tile);
  wire.real(layer.reduction, 0, 1);
}

static void carry(Wire& wire, EffectOrigin& origin) {
  wire.one_of(origin.kind);
  wire.point(origin.point);
  wire.point(origin.direction);
  wire.real(origin.strength, 0, BEYOND);
  wire.real(origin.density, 0, BEYOND);
}

static void carry(Wire& wire, EffectRay& ray) {
  wire.one_of(ray.kind);
  wire.point(ray.from);
  wire.point(ray.to);
  wire.flag(ray.blocked);
  wire.flag(ray.direction_only);
}

static void carry(Wire& wire, TileBurst& tile) {
  wire.point(tile.point);
  wire.point(tile.normal);
  wire.whole(tile.model, 0, MOST_COUNT);
  wire.whole(tile.skin, 0, MOST_COUNT);
}

static void carry(Wire& wire, Impact::Bounce& bounce) {
  wire.point(bounce.point);
  wire.point(bounce.direction);
  wire.point(bounce.normal);
}

static void carry(Wire& wire, Impact::Place& place) {
  wire.point(place.point);
  wire.point(place.direction);
}

// The attacker and the kind of weapon are not carried here; Struck puts them back from its event
// after reading.
static void carry(Wire& wire, Impact& impact) {
  carry(wire, impact.kind);
  wire.one_of(impact.family);
  wire.one_of(impact.outcome);
  wire.one_of(impact.fuse);
  for (double* figure : {&impact.initial, &impact.remaining, &impact.speed, &impact.caliber})
    wire.real(*figure, -BEYOND, BEYOND);
  for (Vec3* point : {&impact.normal, &impact.direction, &impact.end}) wire.point(*point);
  for (bool* fact : {&impact.internal, &impact.penetrated, &impact.outer_penetrated, &impact.ricochet,
                     &impact.pass_through, &impact.open_exit, &impact.detonated, &impact.spall})
    wire.flag(*fact);
  wire.maybe(impact.bounce);
  wire.maybe(impact.jet);
  wire.maybe(impact.exit);
  wire.maybe(impact.burst_point);
  wire.maybe(impact.surface_blast);
  wire.list(impact.path, 36);
  wire.list(impact.layers, 12);
  wire.list(impact.origins, 18);
  wire.list(impact.rays, 18);
  wire.list(impact.era_bursts, 12);
  wire.whole(impact.fragment_samples, 0, MOST_COUNT);
  wire.whole(impact.screen_queries, 0, MOST_COUNT);
}

static void carry(Wire& wire, CombatResult& result) {
  wire.point(result.point);
  wire.maybe(result.impact);
  wire.list(result.hits, 28);
  wire.list(result.events, 24);
  wire.list(result.ignitions, 12);
  for (bool* fact : {&result.ammo_blast, &result.destroyed, &result.wrecked}) wire.flag(*fact);
  wire.one_of(result.reason);
  wire.text(result.status, LONGEST_LINE);
}

namespace Arms {
static void carry(Wire& wire, ImpactResult& plate) {
  for (bool* fact : {&plate.penetrated, &plate.ricochet, &plate.pass_through}) wire.flag(*fact);
  wire.real(plate.damage, 0, BEYOND);
}
}  // namespace Arms

static void carry(Wire& wire, EncounterPlan::Slot& slot) {
  wire.one_of(slot);
}

namespace BattleMessages {

// ---- From a guest

void carry(Wire& wire, Controls& controls) {
  // The steering goes as a list of two floats, which loses some precision against the doubles of
  // Vec2.
  Floats steering{float(controls.steering.x), float(controls.steering.y)};
  wire.floats(steering, 2);
  // The size is tested first, so a list that is too short is never indexed.
  wire.demand(steering.size() == 2 && std::isfinite(steering[0]) && std::isfinite(steering[1]));
  wire.maybe(controls.aim);
  wire.flag(controls.braking);
  wire.id(controls.triggers);
  // A writer stops here with its controls unchanged. A reader with the wrong number of floats
  // stops too, before the two are used below.
  if (wire.writes() || steering.size() != 2) return;
  using namespace OnlineProtocol;
  const Vec2 wish(steering[0], steering[1]);
  // A wish longer than 1 is cut to length 1 and keeps its direction: (3, 4) has length 5 and
  // becomes (0.6, 0.8). A shorter one stays as it is, and the lower bound of 1 also avoids
  // dividing by zero when nothing is steered.
  controls.steering = wish / std::max(1.0, length(wish));
  // Bits other than these three triggers are dropped without refusing the message.
  controls.triggers &= FIRE | MG | SALVO;
}

void carry(Wire& wire, Action& action) {
  wire.text(action.kind, LONGEST_WORD);
  wire.value(action.value);
}

// ---- The state of the battle

void carry(Wire& wire, Spawn& spawn) {
  for (int* number : {&spawn.member, &spawn.slot, &spawn.vehicle}) wire.whole(*number, 0, MOST_COUNT);
  wire.point(spawn.origin);
  wire.real(spawn.yaw, -TAU, TAU);
}

static void carry(Wire& wire, Standing& now) {
  // Stops the build when Standing gains or loses a field. The seven are the elapsed time, the
  // tickets as one, three teams, the contested flag and the influence.
  static_assert(field_count<Standing>() == 7, "carry the new field, then count it");
  wire.real(now.elapsed, 0, LONGEST_BATTLE);
  for (double& left : now.tickets) wire.real(left, -BEYOND, BEYOND);
  for (int* team : {&now.owner, &now.advancing, &now.draining}) wire.whole(*team, -1, 1);
  wire.flag(now.contested);
  wire.real(now.influence, -1, 1);
}

static void carry(Wire& wire, BattleClock& clock) {
  carry(wire, clock.standing);
  wire.real(clock.start_left, -1, LONGEST_BATTLE);
}

static void carry(Wire& wire, Poses::State& state) {
  constexpr std::size_t MOST_NUMBERS = 200;
  wire.whole(state.vehicle, 0, MOST_COUNT);
  // Only the amount of numbers is bounded here; whether they fit the vehicle's pose has to be seen
  // by whoever takes them.
  wire.floats(state.pose, MOST_NUMBERS);
}

void carry(Wire& wire, Poses& poses) {
  wire.part(poses.clock);
  wire.list(poses.states, POSES_A_MESSAGE);
}

void carry(Wire& wire, Changed& change) {
  wire.whole(change.vehicle, 0, MOST_COUNT);
  // Works on a copy, because value() carries a Value while the struct holds a Dict. The demand
  // makes sure that what came really is one before it is put back.
  Value condition(change.condition);
  wire.value(condition);
  wire.demand(condition.is_dict());
  change.condition = condition.dict();
}

static void carry(Wire& wire, Score& score) {
  EncounterPlan::Tally& tally = score.tally;
  // The thirteen fields of the tally alone; the member's number and the slots stand beside it in
  // Score.
  static_assert(field_count<EncounterPlan::Tally>() == 13, "carry the new field, then count it");
  for (int* count : {&score.member, &tally.kills, &tally.assists, &tally.deaths, &tally.sorties, &tally.shots,
                     &tally.hits, &tally.penetrations})
    wire.whole(*count, 0, MOST_COUNT);
  wire.real(tally.capture, 0, LONGEST_BATTLE);
  // The slots have to come before the three numbers below, whose upper bound is taken from how
  // many there are. With three slots a number may be −1 to 2, with none only −1.
  wire.list(score.slots, OnlineProtocol::MAX_SORTIES);
  for (int* slot : {&tally.active_slot, &tally.next_slot, &tally.last_slot})
    wire.whole(*slot, -1, int(score.slots.size()) - 1);
  wire.real(tally.respawn_at, 0, LONGEST_BATTLE);
  wire.flag(tally.left);
}

void carry(Wire& wire, Scores& scores) {
  wire.list(scores.rows, MOST_MEMBERS);
}

void carry(Wire& wire, Results& results) {
  wire.part(results.scores);
  carry(wire, results.standing);
  // Runs from −1 to 5, as MOST_MEMBERS is 6.
  wire.whole(results.result.winner, -1, int(MOST_MEMBERS) - 1);
  wire.text(results.result.reason, LONGEST_LINE);
}

Score score_of(const EncounterPlan::Member& member) {
  // Only the Tally part of the member is copied. Its capture is then replaced by told_capture(),
  // so the score carries that figure and not the raw one.
  Score score{.member = member.number, .tally = member};
  score.tally.capture = member.told_capture();
  for (const EncounterPlan::Sortie& sortie : member.slots) score.slots.push_back(sortie.state);
  return score;
}

void apply(const Score& score, EncounterPlan::Member& member) {
  // A score with another number of slots is dropped before anything has changed. This also keeps
  // the slot numbers in the tally, which were checked against the score's own list, valid for the
  // member's slots.
  if (score.slots.size() != member.slots.size()) return;
  // Assigns just the Tally part, so whatever else the member holds stays. Of each sortie,
  // likewise, only the state is replaced.
  static_cast<EncounterPlan::Tally&>(member) = score.tally;
  for (std::size_t i = 0; i < score.slots.size(); ++i) member.slots[i].state = score.slots[i];
}

// ---- Events

static void carry(Wire&, Live&) {}

static void carry(Wire& wire, Fired& shot) {
  wire.whole(shot.vehicle, 0, MOST_COUNT);
  wire.whole(shot.weapon, 0, MOST_COUNT);
  wire.point(shot.muzzle);
  wire.point(shot.velocity);
  // A shot that does not move is refused, and so is one whose length is not a number, since that
  // comparison is false too.
  wire.demand(length(shot.velocity) > 0);
  wire.part(shot.round);
  wire.whole(shot.serial, 0, MOST_COUNT);
}

static void carry(Wire& wire, Struck& struck) {
  ImpactEvent& event = struck.event;
  // −1 is allowed because a round may strike no vehicle at all.
  wire.whole(struck.target, -1, MOST_COUNT);
  for (Vec3* point : {&event.point, &event.normal, &event.direction}) wire.point(*point);
  wire.part(event.round);
  wire.maybe(struck.result);
  wire.maybe(event.plate);
  wire.one_of(event.surface);
  wire.real(event.speed, 0, BEYOND);
  wire.flag(event.detonated);
  wire.flag(event.air_burst);
  wire.whole(event.attacker_id, -1, MOST_COUNT);
  carry(wire, event.shot.kind);
  wire.whole(event.shot.weapon, 0, MOST_COUNT);
  wire.whole(event.shot.serial, -1, MOST_COUNT);
  // Only a reader with an impact in its result goes on. The two fields below are not sent within
  // the impact but taken from the event, so its attacker and shot must have been read by now.
  if (wire.writes() || !struck.result || !struck.result->impact) return;
  struck.result->impact->attacker_id = event.attacker_id;
  struck.result->impact->weapon_kind = event.shot.kind;
}

static void carry(Wire& wire, Scarred::Scar& scar) {
  wire.whole(scar.surface, 0, MOST_COUNT);
  for (Vec3* point : {&scar.point, &scar.normal, &scar.mark.heading}) wire.point(*point);
  ArmorMark& mark = scar.mark;
  wire.real(mark.caliber, 0, BEYOND);
  for (bool* fact : {&mark.penetrated, &mark.ricochet, &mark.exit, &mark.shown}) wire.flag(*fact);
  wire.one_of(mark.scar);
  wire.maybe(mark.wear);
  // A mark without wear passes as 0; wear that is given must be a share from 0 to 1.
  wire.demand(mark.wear.value_or(0) >= 0 && mark.wear.value_or(0) <= 1);
}

static void carry(Wire& wire, Scarred& scarred) {
  wire.whole(scarred.vehicle, 0, MOST_COUNT);
  wire.list(scarred.scars, Scarred::MOST);
}

static void carry(Wire& wire, Confirmed& hit) {
  wire.one_of(hit.grade);
  wire.whole(hit.attacker, 0, MOST_COUNT);
}

static void carry(Wire& wire, Spoken& word) {
  wire.whole(word.vehicle, 0, MOST_COUNT);
  wire.text(word.event, LONGEST_WORD);
  wire.whole(word.cue.gun, 0, MOST_COUNT);
  wire.maybe(word.cue.ammo);
  wire.flag(word.cue.automatic);
  wire.whole(word.cue.seat, -1, MOST_COUNT);
}

static void carry(Wire& wire, Caption& caption) {
  wire.text(caption.text, LONGEST_LINE);
}

static void carry(Wire& wire, Linked& link) {
  wire.whole(link.vehicle, 0, MOST_COUNT);
  // An index into the names of the link modes, so a new name widens the range by itself.
  wire.whole(link.mode, 0, int(Design::WEAPON_LINK_NAMES.size()) - 1);
}

static void carry(Wire& wire, Exploded& blast) {
  wire.whole(blast.vehicle, 0, MOST_COUNT);
  wire.point(blast.point);
  wire.flag(blast.catastrophic);
}

static void carry(Wire& wire, Failed& failure) {
  wire.whole(failure.vehicle, 0, MOST_COUNT);
  wire.text(failure.part, LONGEST_WORD);
  wire.point(failure.point);
}

static void carry(Wire& wire, SmokeFired& smoke) {
  wire.point(smoke.point);
  wire.point(smoke.direction);
}

static void carry(Wire& wire, SmokeOpened& smoke) {
  wire.point(smoke.point);
  wire.whole(smoke.vehicle, -1, MOST_COUNT);
  wire.whole(smoke.cloud, 0, MOST_COUNT);
}

static void carry(Wire& wire, Crushed& crushed) {
  wire.whole(crushed.car, 0, MOST_COUNT);
}

static void carry(Wire& wire, Destroyed& loss) {
  wire.whole(loss.member, 0, MOST_COUNT);
  wire.whole(loss.vehicle, 0, MOST_COUNT);
  wire.text(loss.caption, LONGEST_LINE);
  wire.text(loss.feed, LONGEST_LINE);
}

static void carry(Wire& wire, Queued& sortie) {
  wire.whole(sortie.member, 0, MOST_COUNT);
  // A place among the sorties, counted from 0, hence one less than their greatest number.
  wire.whole(sortie.slot, 0, OnlineProtocol::MAX_SORTIES - 1);
  wire.real(sortie.at, 0, LONGEST_BATTLE);
}

namespace {

// Failures name these kinds in their own way.
struct Word {
  PartKind part;
  std::string_view text;
};
// word_of() and part_called() both search this table, one by part and one by word, so each part
// and each word may stand here only once.
constexpr Word OWN_WORDS[]{
    {PartKind::OPTIC, "optics"}, {PartKind::COMPOSITE, "composite_armor"}, {PartKind::ERA, "reactive_armor"}};

// In the order of Event.
constexpr std::string_view KINDS[]{"live",         "fire",          "impact",      "armor",     "confirm",
                                   "voice",        "caption",       "weapon_link", "explosion", "mechanical",
                                   "smoke_launch", "smoke_trigger", "crush",       "destroy",   "queued"};
// This compares the counts only. Two words in the wrong order would still compile, and a row would
// then be read as the wrong struct.
static_assert(std::size(KINDS) == std::variant_size_v<Event>, "an event without its name");

// Tries the words one after another, from the first. "impact" fails at 0 and 1, matches at 2 and
// is read as Struck, the alternative with that index. A word that matches none ends with no event.
template <std::size_t I = 0>
std::optional<Event> read_kind(std::string_view kind, const Value& said) {
  // Has to be decided while compiling: past the last word there is no alternative of the variant
  // to name.
  if constexpr (I < std::size(KINDS)) {
    if (kind != KINDS[I]) return read_kind<I + 1>(kind, said);
    return from_row<std::variant_alternative_t<I, Event>>(said);
  } else {
    return {};
  }
}

}  // namespace

std::string_view word_of(Breakable part) {
  // The own words go first, so OPTIC becomes "optics" here; any other part goes by the key of its
  // spec.
  const Word* own = std::ranges::find(OWN_WORDS, part.part, &Word::part);
  return own == std::end(OWN_WORDS) ? part_spec(part).key : own->text;
}

Breakable part_called(std::string_view word) {
  // Searches in the order that undoes word_of(): own words, then the common names of parts, and
  // last the modules.
  const Word* own = std::ranges::find(OWN_WORDS, word, &Word::text);
  if (own != std::end(OWN_WORDS)) return own->part;
  if (const std::optional<PartKind> part = part_kind(word)) return *part;
  return module_kind(word);
}

Value to_row(const Event& event) {
  // The index in the variant picks the word, so Confirmed, at 4, goes as "confirm". The tess:: is
  // needed: without it the name would mean this very function, each struct would turn back into an
  // Event, and the call would never end.
  return Array{KINDS[event.index()], std::visit([](const auto& news) { return tess::to_row(news); }, event)};
}

std::optional<Event> read_event(const Value& said) {
  const Array event = said.array();
  // Anything but a pair of word and row is no event, and neither element is looked at.
  if (event.size() != 2) return {};
  return read_kind(event.text(0), event[1]);
}

}  // namespace BattleMessages
}  // namespace tess
