/*
 * Turns reports about a vehicle into spoken crew lines. A report goes through take, which refuses
 * it or picks a line and a speaker and queues the call; the timer then runs dispatch, which starts
 * at most one call for each free speaker, and the end of a clip wakes the timer again. Calls point
 * into pack_, so they must be cleared before another pack is read. Reports raise a pressure value,
 * time lowers it, and it decides which mood of line suits best.
 */
#include "audio/crew_voice.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "settings/preferences.hpp"
#include "vehicle/crew/crew_languages.hpp"

namespace tess {

namespace {

// The short wait before a dispatch lets reports of the same moment gather, so that priority can
// choose among them.
constexpr double SOON = 0.09, AFTER_A_LINE = 0.12;  // s until the next calls are made
constexpr std::size_t MOST_CLIPS = 12, MOST_LAST_LINES = 4, MOST_VARIANTS = 2;
constexpr double INTERCOM_DB = -2, RADIO_DB = -4;
constexpr double ACKNOWLEDGE_CHANCE = 0.55;

constexpr double DOWN = 20, HURT = 75;                             // health of a member
constexpr double DAMAGED = 0.65, FAILED = 0.05, PUNCTURED = 0.34;  // … of a module
constexpr std::int64_t CALMING = 8000;                             // ms for one step of the mood
constexpr std::int64_t ATTACK_PAUSE = 2500;                        // ms between two hits that frighten
// Makes the first hit count even when the clock reads 0: 0 + 3000 is more than ATTACK_PAUSE.
constexpr std::int64_t LONG_AGO = -3000;

// Erasing first moves a repeated id to the front instead of listing it twice. The list grows by
// one at most, so a single pop_back keeps the limit.
void remember(std::vector<std::string>& recent, const std::string& id, std::size_t most) {
  std::erase(recent, id);
  recent.insert(recent.begin(), id);
  if (recent.size() > most) recent.pop_back();
}

// What is said of a part that fails, and of one that is only damaged.
struct Complaint {
  Breakable kind;
  std::string_view failed, damaged;
  std::string_view or_else = {};  // when the failure is not news
};
// The first row of a kind is used. An empty "damaged" means that mere damage goes unmentioned.
// Traverse and elevation share "gun_drive_failure", so when one fails soon after the other,
// or_else still names the second.
constexpr Complaint COMPLAINTS[] = {
    {ModuleKind::ENGINE, "engine_failure", "engine_damage"},
    {PartKind::TRACK, "track_failure", "track_damage"},
    {PartKind::TIRE, "tire_failure", "tire_damage"},
    {ModuleKind::GEARBOX, "drive_failure", {}},
    {PartKind::TRANSMISSION, "drive_failure", {}},
    {PartKind::SPROCKET, "drive_failure", {}},
    {PartKind::HUB, "drive_failure", {}},
    {PartKind::BREECH, "weapon_fault", {}},
    {PartKind::BARREL, "weapon_fault", {}},
    {PartKind::FEED, "weapon_fault", {}},
    {ModuleKind::TRAVERSE_UNIT, "gun_drive_failure", "traverse_damage", "traverse_damage"},
    {ModuleKind::ELECTRIC_TRAVERSE_UNIT, "gun_drive_failure", "traverse_damage", "traverse_damage"},
    {ModuleKind::ELEVATION_UNIT, "gun_drive_failure", "elevation_damage", "elevation_damage"},
    {ModuleKind::ELECTRIC_ELEVATION_UNIT, "gun_drive_failure", "elevation_damage", "elevation_damage"},
    {ModuleKind::FUEL, "fuel_damage", "fuel_damage"},
    {ModuleKind::AMMO, "rack_damage", "rack_damage"},
    {ModuleKind::ROUND, "rack_damage", "rack_damage"},
    {ModuleKind::RADIATOR, "cooling_damage", "cooling_damage"},
};

}  // namespace

// The key of active_ and players_. It uses the person, not the seat, so somebody who changes seats
// keeps his player and still can't say two things at once. A person of -1 marks a voice from
// outside.
std::string CrewVoice::Call::speaker() const {
  if (!event) return "preview";
  return person < 0 ? "radio/" + line->actor : "crew/" + std::to_string(person);
}

CrewVoice::CrewVoice() : timer_(add<Timer>("Dispatch")), attacked_at_(LONG_AGO) {
  timer_.ended.connect(this, &CrewVoice::dispatch);
}

// ---- The vehicle and its language

void CrewVoice::bind(Node* vehicle, std::unique_ptr<SpeakingCrew> crew) {
  // Binding the same vehicle again keeps mood, casualties and history; the crew passed in is then
  // discarded.
  if (vehicle && vehicle_ == vehicle) return;
  clear();
  quiet_until_.clear();
  last_lines_.clear();
  recent_.clear();
  casualties_.clear();
  pressure_ = int(Mood::CALM);
  pressure_at_ = 0;
  attacked_at_ = LONG_AGO;
  vehicle_ = vehicle;
  crew_ = vehicle ? std::move(crew) : nullptr;
  // crew_ must be set by now, because wanted_language asks it. configure casts the crew itself,
  // hence the early return.
  if (crew_ && wanted_language() != language_) return configure();
  cast_crew();
}

void CrewVoice::leaving() {
  if (vehicle_) bind(nullptr);
}

SpeakingCrew* CrewVoice::crew() const {
  return vehicle_ ? crew_.get() : nullptr;
}

std::string CrewVoice::wanted_language() const {
  const std::string own = crew() ? crew()->language() : "";
  return CrewLanguages::supported(own) ? own : Preferences::live.crew_language;
}

void CrewVoice::configure() {
  const std::string wanted = wanted_language();
  if (wanted == language_) return;
  // Waiting and spoken calls hold pointers to lines of the old pack, so they go before pack_ is
  // replaced. Clips are cached by id alone, and the same id may be another recording in the new
  // language.
  clear();
  clips_.clear();
  quiet_until_.clear();
  last_lines_.clear();
  recent_.clear();
  language_ = wanted;
  pack_ = CrewPack::read(wanted);
  cast_crew();
}

// Everybody gets the first actor who plays his first role, and keeps him in any seat.
void CrewVoice::cast_crew() {
  // try_emplace leaves an earlier entry alone, so the order of the cast decides. Members with the
  // same first role share an actor; one whose first role no actor plays gets no entry, and offer
  // passes him over.
  actors_.clear();
  if (!crew()) return;
  for (const CrewPack::Actor& actor : pack_.cast)
    for (const auto& [seat, member] : crew()->people().seats)
      if (!member.roles.empty() && std::ranges::count(actor.roles, member.roles[0]))
        actors_.try_emplace(seat, actor.name);
}

void CrewVoice::settings_changed() {
  // With no language loaded yet there is nothing to replace; the next report or preview loads it.
  if (!language_.empty()) configure();
  clear();
  if (!Preferences::live.crew_enabled) clips_.clear();
}

// ---- Reports

CrewVoice::Detail CrewVoice::read(const Dict& record) {
  Detail detail{.gun = int(record.whole("gun", 0)),
                .seat = int(record.whole("seat", -1)),
                .exclude = int(record.whole("exclude", -1)),
                .ammo = record.text("ammo")};
  detail.automatic = record.flag("automatic");
  detail.external = record.flag("external");
  detail.after_kill = record.flag("after_kill");
  detail.start_after = record.flag("start_after");
  detail.primary_role = record.flag("primary_role");
  return detail;
}

bool CrewVoice::report(std::string_view event, const Dict& record, std::function<bool()> still) {
  Detail detail = read(record);
  detail.valid = std::move(still);
  return take(event, std::move(detail));
}

// True means queued, not heard: the call can still become invalid before its turn. The checks run
// from cheap to costly, and nothing is queued until a line has been found.
bool CrewVoice::take(std::string_view name, Detail detail) {
  if (!Preferences::live.crew_enabled) return false;
  configure();
  const CrewEvent* event = CrewEvents::find(name);
  if (!event) return false;

  calm_down();
  const std::int64_t now = Clock::milliseconds();
  // Mood rises even if the report is refused further down, since the event happened all the same.
  // An equal mood restarts the calming time; a calmer one changes nothing.
  if (int(event->mood) >= pressure_) {
    pressure_ = int(event->mood);
    pressure_at_ = now;
  }
  const auto quiet = quiet_until_.find(event->name);
  if (quiet != quiet_until_.end() && now < quiet->second) return false;
  if (event->name == "shot" && pending(CrewEvents::is_shot_result)) return false;
  // Voices from outside need no crew, so a result can be announced without one. A wrecked crew is
  // left with its last words.
  if (!detail.external && (!crew() || (crew()->wrecked() && !CrewEvents::is_last_word(*event)))) return false;

  Call call;
  call.event = event;
  call.id = event->name;
  // With the gun in the id, the reloads of two guns can wait side by side; otherwise the next
  // check would drop the second as a duplicate.
  if (event->name == "reload_done") call.id += "/" + std::to_string(detail.gun);
  if (std::ranges::find(queued_, call.id, &Call::id) != queued_.end()) return false;
  // Assigns only the Pick part of the call and leaves its event and id as they are.
  static_cast<Pick&>(call) = pick(*event, detail);
  if (!call.line) return false;

  // Done only after a line was found, so a result that nobody can voice does not silence the
  // remark about the shot.
  if (CrewEvents::is_shot_result(*event)) {
    std::erase_if(queued_, [](const Call& waiting) { return waiting.is("shot"); });
    stop_all([](const Call& spoken) { return spoken.is("shot"); });
  }
  call.detail = std::move(detail);
  queued_.push_back(std::move(call));
  wake(SOON);
  return true;
}

// ---- Who says it, and how

CrewVoice::Pick CrewVoice::pick(const CrewEvent& event, const Detail& detail) {
  // When a machine loads, no loader is at work, so the gunner reports it.
  const std::optional<Duty> role =
      event.name == "reload_done" && detail.automatic ? Duty::GUNNER : event.speaker;
  // The second list counts only when the first is empty: a qualified speaker with a poorly fitting
  // line still goes before an unqualified one with a perfect line.
  std::vector<Pick> preferred, others;
  for (const CrewLine& line : pack_.lines(event)) {
    if (line.explicit_words && !Preferences::live.crew_explicit) continue;
    if (!line.ammo.empty() && line.ammo != detail.ammo) continue;
    if (line.from_outside != detail.external) continue;
    if (line.from_outside)
      preferred.push_back({&line, -1, -1, true});
    else
      offer(line, event, role, detail, preferred, others);
  }
  const std::vector<Pick>& options = preferred.empty() ? others : preferred;
  // Without options this stays empty, and its null line tells take that nobody can say it.
  Pick best;
  double highest = -INF;
  for (const Pick& option : options) {
    const double now = score(option, event, role);
    if (now > highest) best = option, highest = now;
  }
  return best;
}

void CrewVoice::offer(const CrewLine& line, const CrewEvent& event, std::optional<Duty> role,
                      const Detail& detail, std::vector<Pick>& preferred, std::vector<Pick>& others) const {
  if (!crew()) return;
  const CrewChange& people = crew()->people();
  for (const auto& [seat, person] : people.occupants) {
    const auto member = people.seats.find(seat);
    // The voice belongs to the person, while duties and stations come from the seat he now
    // occupies.
    const auto actor = actors_.find(person);
    if (member == people.seats.end() || actor == actors_.end() || actor->second != line.actor) continue;
    if ((detail.seat >= 0 && detail.seat != seat) || seat == detail.exclude || !aboard(seat)) continue;
    const CrewMember& place = member->second;
    const bool primary = role && !place.roles.empty() && place.roles[0] == *role;
    if (detail.primary_role && !primary) continue;

    // Where nobody loads, the gunner does.
    const bool duty = role && (place.has(*role) || (role == Duty::LOADER && place.has(Duty::GUNNER)));
    // Gun 0 stands for no particular gun. For any other, the seat must serve that station as well
    // as have the duty.
    const bool qualified = !role || (duty && (detail.gun == 0 || place.stations.contains(detail.gun)));
    const Pick pick{&line, seat, person, line.over_radio};
    // Somebody who loads only as a second duty reports a reload only if no member with that first
    // role can.
    if (qualified && (event.name != "reload_done" || primary))
      preferred.push_back(pick);
    else if (qualified || line.by_anybody)
      others.push_back(pick);
  }
}

// Lines that fit how they feel, and not the same ones again.
double CrewVoice::score(const Pick& pick, const CrewEvent& event, std::optional<Duty> role) {
  // Each step between the mood of the line and the pressure costs 2. The random part varies the
  // choice among lines that fit equally well.
  double score = Random::common().real() - 2 * std::abs(pressure_ - int(pick.line->mood));
  const Recent& recent = CrewEvents::is_varied(event) ? recent_[event.name] : last_lines_;
  const auto last = std::ranges::find(recent, pick.line->id);
  // The newest line loses 9, more than the widest mood gap of 2 * (5 - 1) = 8; an older remembered
  // one loses 6, as much as three steps. A repeat is still possible when there is nothing else.
  if (last != recent.end()) score -= last == recent.begin() ? 9 : 6;
  if (!crew() || pick.seat < 0 || !role) return score;
  const std::vector<Duty>& roles = crew()->people().seats.at(pick.seat).roles;
  return !roles.empty() && roles[0] == *role ? score + 0.6 : score;
}

bool CrewVoice::aboard(int seat) const {
  if (!crew()) return false;
  const CrewChange& people = crew()->people();
  const auto member = people.seats.find(seat);
  if (member == people.seats.end() || !people.occupants.contains(seat) || people.departing.contains(seat))
    return false;
  // Health of exactly DOWN already counts as out, matching the test in crew_hurt. A host of 0
  // skips the question whether a turret is gone.
  return crew()->health(seat) > DOWN && (member->second.host == 0 || !crew()->detached(member->second.host));
}

bool CrewVoice::valid(const Call& call) const {
  if (call.detail.valid && !call.detail.valid()) return false;
  // The sample and voices from outside depend on no member, so the caller's condition above is the
  // only one they must meet.
  if (!call.event || call.person < 0) return true;
  if (!crew() || (crew()->wrecked() && !CrewEvents::is_last_word(*call.event))) return false;
  // aboard comes first because it makes sure the seat is occupied, which at() needs. A call lapses
  // when another person has taken the seat.
  return aboard(call.seat) && crew()->people().occupants.at(call.seat) == call.person;
}

template <class Test>
bool CrewVoice::pending(Test test) const {
  // The sample can be active without an event, hence the null test. Queued calls have one, as take
  // sets it.
  return std::ranges::any_of(
             active_, [&](const auto& each) { return each.second.event && test(*each.second.event); }) ||
         std::ranges::any_of(queued_, [&](const Call& call) { return test(*call.event) && valid(call); });
}

// ---- Speaking

void CrewVoice::wake(double seconds) {
  // A running timer is left alone; restarting it would let a steady stream of reports put off the
  // dispatch again and again.
  if (timer_.stopped()) timer_.start(seconds);
}

void CrewVoice::dispatch() {
  // Calls picked for another language are dropped rather than played; the next report loads the
  // new pack.
  if (!Preferences::live.crew_enabled || wanted_language() != language_) return clear();
  std::erase_if(queued_, [this](const Call& call) { return !valid(call); });

  const bool kill_pending = pending([](const CrewEvent& event) { return event.name == "kill"; });
  std::map<std::string, Call*> chosen;
  for (Call& call : queued_) {
    const std::string speaker = call.speaker();
    // Calls of a busy speaker, and those that wait for the news of a kill, stay queued for a later
    // round.
    if (active_.contains(speaker) || (call.detail.after_kill && kill_pending)) continue;
    Call*& best = chosen.try_emplace(speaker, nullptr).first->second;
    // Strictly greater, so the oldest wins among equals. If the driver has "engine_damage" (2) and
    // then "fire" (3) waiting, "fire" is said first.
    if (!best || call.priority() > best->priority()) best = &call;
  }
  // chosen points into queued_, so the calls are copied before the erasure below moves its
  // elements. Ids are unique in the queue, so matching by id removes just these.
  std::vector<Call> calls;
  for (const auto& [speaker, call] : chosen) calls.push_back(*call);
  std::erase_if(
      queued_, [&](const Call& call) { return std::ranges::find(calls, call.id, &Call::id) != calls.end(); });
  for (const Call& call : calls) {
    // The pause runs from here, not from the end of the clip, and also when the clip can't be
    // played. A pause of 12 gives 12000 ms.
    quiet_until_[call.event->name] = Clock::milliseconds() + std::llround(call.event->pause * 1000);
    // A call that fails to start brings no finished signal, so those still waiting need another
    // wake.
    if (!play(call) && !queued_.empty()) wake(SOON);
  }
}

Clip CrewVoice::clip(const std::string& id) {
  const auto known = std::ranges::find(clips_, id, &std::pair<std::string, Clip>::first);
  // Copied rather than referenced, because its entry may be erased below. Putting it back at the
  // end keeps the least recently played clip in front, where it is dropped once MOST_CLIPS are
  // held.
  const Clip clip =
      known != clips_.end() ? known->second : Clip::load_anew(ROOT + language_ + "/" + id + ".ogg");
  if (!clip) return {};
  if (known != clips_.end())
    clips_.erase(known);
  else if (clips_.size() >= MOST_CLIPS)
    clips_.erase(clips_.begin());
  clips_.emplace_back(id, clip);
  return clip;
}

bool CrewVoice::play(const Call& call) {
  const Clip sound = clip(call.line->id);
  if (!sound) return false;
  const std::string speaker = call.speaker();
  SoundPlayer*& player = players_[speaker];
  if (!player) {
    player = &add<SoundPlayer>(speaker);
    player->finished.connect(this, [this, speaker] { finished(speaker); });
  }
  player->set_bus(call.radio ? "RadioVoice" : "CrewVoice");
  player->set_clip(sound);
  // Entered before mix, which counts the active voices, so that the player starts at the right
  // volume and the others step back.
  active_[speaker] = call;
  mix();
  player->play();
  // The sample is no event: it leaves no trace in the history and is not announced through the
  // signal.
  if (!call.event) return true;

  if (CrewEvents::is_varied(*call.event)) remember(recent_[call.event->name], call.line->id, MOST_VARIANTS);
  remember(last_lines_, call.line->id, MOST_LAST_LINES);
  spoken.emit(speaker, *call.event, *call.line);
  return true;
}

// Several voices at once are together as loud as one.
void CrewVoice::mix() {
  // Two voices are lowered by about 3 dB each, so intercom plays at -5 instead of -2. The lower
  // bound of 1 avoids the logarithm of 0 when the last voice has stopped.
  const double headroom = -10 * std::log10(std::max<double>(1, double(active_.size())));
  for (const auto& [speaker, call] : active_)
    players_.at(speaker)->set_volume((call.radio ? RADIO_DB : INTERCOM_DB) + headroom);
}

void CrewVoice::stop(const std::string& speaker) {
  // Erased before the player stops, so a finished signal raised meanwhile would find no entry and
  // do nothing.
  active_.erase(speaker);
  SoundPlayer& player = *players_.at(speaker);
  player.stop();
  player.set_clip({});
  mix();
}

template <class Test>
void CrewVoice::stop_all(Test test) {
  // stop erases from active_, which would invalidate the loop and the key passed along, so the
  // names are copied first.
  std::vector<std::string> speakers;
  for (const auto& [speaker, call] : active_)
    if (test(call)) speakers.push_back(speaker);
  for (const std::string& speaker : speakers) stop(speaker);
}

// Ends speech only: pauses, history, mood and cached clips survive.
void CrewVoice::clear() {
  timer_.stop();
  queued_.clear();
  active_.clear();
  for (const auto& [speaker, player] : players_) {
    player->stop();
    player->free();
  }
  players_.clear();
}

void CrewVoice::finished(const std::string& speaker) {
  const auto found = active_.find(speaker);
  if (found == active_.end()) return;
  // A copy, since stop erases the entry while the call is still needed to decide what follows.
  const Call call = found->second;
  stop(speaker);
  // The chain of ready calls goes on while the vehicle is held, or on the range, where start_after
  // travels along in the detail.
  if (call.event && CrewEvents::is_ready_call(*call.event) && crew() &&
      (crew()->held() || call.detail.start_after)) {
    go_on_with_readiness(*call.event, call.detail);
  } else if (call.is("enemy_seen") && call.detail.valid && call.detail.valid() &&
             Random::common().chance(ACKNOWLEDGE_CHANCE) && crew() && !crew()->wrecked()) {
    // The answer keeps the condition of the sighting, so it lapses with it. The seat of whoever
    // reported the enemy is excluded, so another member acknowledges.
    Detail answer = call.detail;
    for (const auto& [seat, person] : crew()->people().occupants)
      if (person == call.person) answer.exclude = seat;
    take("contact_ack", std::move(answer));
  }
  // If a follow-up has already started the timer, this changes nothing.
  if (!queued_.empty()) wake(AFTER_A_LINE);
}

bool CrewVoice::has_urgent_call() const {
  return std::ranges::any_of(active_, [](const auto& each) { return each.second.priority() >= 2; });
}

void CrewVoice::preview() {
  configure();
  clear();
  if (!Preferences::live.crew_enabled || pack_.preview.id.empty()) return;
  Call sample;
  sample.line = &pack_.preview;
  play(sample);
}

// ---- Announcements

void CrewVoice::announce_readiness(bool for_range) {
  Detail detail;
  detail.start_after = for_range;
  // If nobody can make the first call, the chain goes on as though it had been said.
  if (!take("battle_ready", detail)) go_on_with_readiness(*CrewEvents::find("battle_ready"), detail);
}

void CrewVoice::go_on_with_readiness(const CrewEvent& last, const Detail& detail) {
  // last must be one of READY_CALLS, or the step past the match would leave the array. Both
  // callers see to that.
  const std::string_view* next = std::ranges::find(CrewEvents::READY_CALLS, last.name) + 1;
  for (; next != std::end(CrewEvents::READY_CALLS); ++next) {
    Detail own = detail;
    own.primary_role = true;
    // Stops at the first call accepted; finished returns here once it has been spoken. Without a
    // loader, for example, "loader_ready" is refused and the loop ends, leaving "start" for the
    // range.
    if (take(*next, std::move(own))) return;
  }
  if (detail.start_after) report("start");
}

void CrewVoice::announce_result(std::string_view event) {
  const auto is_kill = [](const CrewEvent& each) { return each.name == "kill"; };
  if (event == "win") {
    // News of a kill may still be heard before a victory. The win then waits in the queue, as
    // dispatch holds back after_kill calls; without such news everything falls silent at once.
    std::erase_if(queued_, [](const Call& call) { return !call.is("kill"); });
    if (pending(is_kill)) {
      stop_all([](const Call& call) { return !call.is("kill"); });
      report(event, {{"external", true}, {"after_kill", true}});
      return;
    }
  }
  clear();
  report(event, {{"external", true}});
}

// ---- What happens to the vehicle

void CrewVoice::crew_hurt(int seat, double health) {
  // Cuts off whoever can no longer speak. valid asks the crew for the health, not the argument, so
  // the crew must know of the injury before this runs.
  stop_all([this](const Call& call) { return !valid(call); });
  if (!queued_.empty()) wake(SOON);
  if (!crew()) return;
  const CrewChange& people = crew()->people();
  if (health <= DOWN) {
    const auto occupant = people.occupants.find(seat);
    const int person = occupant == people.occupants.end() ? seat : occupant->second;
    // Each person is reported down once until another bind, even if he is hit again.
    if (std::ranges::count(casualties_, person)) return;
    casualties_.push_back(person);
    const auto place = people.seats.find(seat);
    const Dict others{{"exclude", seat}};
    if (place != people.seats.end() && !place->second.roles.empty()) {
      const std::string_view role = Staffing::ROLES[place->second.roles[0]];
      // False if this role has no event of its own, or if it is in its pause or already waiting;
      // the general report then takes its place.
      if (report("crew_down_" + std::string(role), others)) return;
    }
    report("crew_down", others);
  } else if (health <= HURT) {
    // Both may be heard, as the speakers differ: a comrade speaks of the injury, and the injured
    // member of his own. At health 50 both are reported, at 20 neither.
    report("crew_injury", {{"exclude", seat}});
    report("self_injury", {{"seat", seat}});
  }
}

void CrewVoice::destroyed(bool by_its_ammunition) {
  clear();
  report(by_its_ammunition ? "catastrophe" : "wreck");
}

void CrewVoice::damaged(const CrewDamage& damage) {
  if (!crew() || crew()->wrecked()) return;
  const std::int64_t now = Clock::milliseconds();
  if (damage.impact) {
    // attacked_at_ moves only with hits that count. Of hits at 0, 1000 and 2600 ms, the first and
    // third count, since the second does not extend the pause.
    if (!damage.machine_gun && now - attacked_at_ >= ATTACK_PAUSE) {
      calm_down();
      if (pressure_ >= int(Mood::TENSE)) {
        pressure_ = std::min(int(Mood::PANIC), pressure_ + 1);
        pressure_at_ = now;
      }
      attacked_at_ = now;
    }
    // Machine-gun fire that stays outside is passed over. A penetrating hit queues both calls for
    // the same priority, so if one speaker has both, "attack" goes first.
    if (!damage.machine_gun || damage.penetrated) report("attack");
    if (damage.penetrated) report("breach");
  }
  if (damage.overheating) report("engine_heat");
  for (const CrewDamage::Part& part : damage.parts) {
    const Complaint* complaint = std::ranges::find(COMPLAINTS, part.kind, &Complaint::kind);
    if (complaint == std::end(COMPLAINTS)) continue;
    const double failed = part.kind == PartKind::TIRE ? PUNCTURED : FAILED;
    // Only crossing a limit is news. A track going from 0.8 to 0.5 is damaged, from 0.5 to 0.03
    // failed; from 0.8 straight to 0 only the failure is reported.
    if (part.before > failed && part.after <= failed) {
      if (!report(complaint->failed) && !complaint->or_else.empty()) report(complaint->or_else);
    } else if (part.before > DAMAGED && part.after <= DAMAGED && !complaint->damaged.empty()) {
      report(complaint->damaged);
    }
  }
}

// ---- Mood

void CrewVoice::calm_down() {
  // Whole steps only, and the rest is kept: 20 s after reaching PANIC (4) makes two steps, so
  // pressure is 2, and pressure_at_ moves on by 16 s, leaving 4 s towards the next.
  const std::int64_t steps = (Clock::milliseconds() - pressure_at_) / CALMING;
  pressure_ = int(std::max<std::int64_t>(int(Mood::CALM), pressure_ - steps));
  pressure_at_ += steps * CALMING;
}

Mood CrewVoice::mood() {
  // Pressure falls only when somebody asks, so it must be brought up to date before it is read.
  calm_down();
  return Mood(pressure_);
}

}  // namespace tess
