#pragma once

// What the two ends of an online battle say to each other. Each struct is one message:
// to_row() makes it ready to send, from_row<…>() and read_event() check one that has come.
// Whoever takes it still has to see whether it has such a vehicle, member or slot.

#include <variant>

#include "ballistics/projectile.hpp"
#include "battle/encounter_rules.hpp"
#include "online/protocol/wire.hpp"
#include "ui/kit/hit_feedback.hpp"

namespace tess::BattleMessages {

inline constexpr std::size_t MOST_MEMBERS = 6;
inline constexpr std::size_t POSES_A_MESSAGE = 4;

// ---- From a guest

// What he holds down. As it stands here, his vehicle stands still.
struct Controls {
  Vec2 steering{0.0};       // as Vehicle::controls
  std::optional<Vec3> aim;  // in the world
  bool braking = true;
  int triggers = 0;  // bits of OnlineProtocol::Trigger
  bool operator==(const Controls&) const = default;
};

// An order to his vehicle, see VehicleOrders.
struct Action {
  std::string kind;
  Value value;
};

// ---- From the host

struct Spawn {
  int member = 0, slot = 0, vehicle = 0;  // a member's number; a combat id
  Vec3 origin{0.0};                       // on the ground
  double yaw = 0;                         // radians
};

struct BattleClock {
  Standing standing;
  double start_left = 0;  // s of the countdown
};

struct Poses {
  BattleClock clock;
  struct State {
    int vehicle = 0;
    Floats pose;  // see Replica::pose()
  };
  std::vector<State> states;
};

struct Changed {
  int vehicle = 0;
  Dict condition;  // what of it, see Replica::apply()
};

struct Score {
  int member = 0;
  EncounterPlan::Tally tally;
  std::vector<EncounterPlan::Slot> slots;
  bool operator==(const Score&) const = default;
};
struct Scores {
  std::vector<Score> rows;
  bool operator==(const Scores&) const = default;
};
Score score_of(const EncounterPlan::Member& member);
void apply(const Score& score, EncounterPlan::Member& member);

struct Results {
  Scores scores;
  Standing standing;
  EncounterRules::Result result;
};

// ---- Events: what happens once

struct Live {};  // the countdown is over

struct Fired {
  int vehicle = 0, weapon = 0;
  Vec3 muzzle{0.0}, velocity{0.0};
  Round round;
  int serial = 0;
};

struct Struck {
  int target = -1;                     // a vehicle; −1: the scenery, or nothing
  ImpactEvent event;                   // without its target and its result
  std::optional<CombatResult> result;  // of a vehicle
};

struct Scarred {  // what rounds have left on a vehicle's armour
  static constexpr std::size_t MOST = 24;
  int vehicle = 0;
  struct Scar {
    int surface = 0;               // see ArmorShell::layer_at()
    Vec3 point{0.0}, normal{0.0};  // in its space
    ArmorMark mark;
  };
  std::vector<Scar> scars;
};

struct Confirmed {  // a guest has hit somebody
  HitGrade grade = HitGrade::NONE;
  int attacker = 0;
};

struct Spoken {  // something that a crew may speak of
  int vehicle = 0;
  std::string event;
  CrewCue cue;  // without the event
};

struct Caption {  // for one player to read
  std::string text;
};

struct Linked {  // see Gunnery::link
  int vehicle = 0, mode = 0;
};

struct Exploded {  // its ammunition
  int vehicle = 0;
  Vec3 point{0.0};
  bool catastrophic = false;
};

struct Failed {  // a part of its machinery
  int vehicle = 0;
  std::string part;  // see word_of()
  Vec3 point{0.0};
};

struct SmokeFired {
  Vec3 point{0.0}, direction{0.0};
};

struct SmokeOpened {
  Vec3 point{0.0};
  int vehicle = 0, cloud = 0;
};

struct Crushed {  // a parked car
  int car = 0;    // see Battlefield::crushables
};

struct Destroyed {
  int member = 0, vehicle = 0;
  std::string caption;  // for its player
  std::string feed;     // for everybody
};

struct Queued {  // a member's next sortie
  int member = 0, slot = 0;
  double at = 0;  // s of the battle
};

using Event = std::variant<Live, Fired, Struck, Scarred, Confirmed, Spoken, Caption, Linked, Exploded, Failed,
                           SmokeFired, SmokeOpened, Crushed, Destroyed, Queued>;

std::string_view word_of(Breakable part);      // for Failed
Breakable part_called(std::string_view word);  // an unknown module when no part is called so

Value to_row(const Event& event);
std::optional<Event> read_event(const Value& said);

// ---- How each is carried

void carry(Wire& wire, Controls& controls);
void carry(Wire& wire, Action& action);
void carry(Wire& wire, Spawn& spawn);
void carry(Wire& wire, Poses& poses);
void carry(Wire& wire, Changed& change);
void carry(Wire& wire, Scores& scores);
void carry(Wire& wire, Results& results);

}  // namespace tess::BattleMessages
