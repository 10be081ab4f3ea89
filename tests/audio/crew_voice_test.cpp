/*
 * Checks which remarks CrewVoice accepts, which it speaks and in what order, with a crew made of
 * plain data. A test changes the crew's facts, reports events or damage, and lets time pass in
 * frames. The spoken signal collects the names of events in said, which hear() hands over and
 * empties. The clock is held, so seconds pass only when a test asks for them.
 */
#include "audio/crew_voice.hpp"

#include <gtest/gtest.h>

#include <set>

#include "engine/core/clock.hpp"
#include "engine/core/files.hpp"
#include "engine/scene/tree.hpp"
#include "settings/preferences.hpp"
#include "vehicle/crew/crew_languages.hpp"

namespace tess {
namespace {

// A crew on paper.
struct Crew : SpeakingCrew {
  struct Facts {
    CrewChange people;
    std::map<int, double> health;
    bool wrecked = false, held = false;
    std::string language;

    // One person for each seat, with the seat's own number and full health. The number also has to
    // be the key under which tests change that health.
    void seat(int number, std::vector<Duty> roles) {
      people.seats[number] = {.index = number, .roles = std::move(roles), .stations = {{1, {}}}};
      people.occupants[number] = number;
      health[number] = 100;
    }
  };
  // Keeps a reference, so what a test changes in the facts after binding is seen at once.
  explicit Crew(Facts& all) : facts(all) {}
  const CrewChange& people() const override { return facts.people; }
  double health(int seat) const override { return facts.health.at(seat); }
  bool detached(int) const override { return false; }
  bool wrecked() const override { return facts.wrecked; }
  bool held() const override { return facts.held; }
  std::string language() const override { return facts.language; }

  Facts& facts;
};

// The values are the seat numbers that the fixture gives out.
enum Seat { COMMANDER, GUNNER, DRIVER, LOADER };

struct CrewVoiceTest : testing::Test {
  HeldClock clock;
  SceneTree tree;
  Node& tank = tree.add<Node>("Tank");
  CrewVoice& voice = tree.add<CrewVoice>("CrewVoice");
  Crew::Facts crew;
  std::vector<std::string> said;  // events

  CrewVoiceTest() {
    // The preferences are shared by all tests, and one of them switches the crew off.
    Preferences::live = {};
    clock.advance(100);
    crew.seat(COMMANDER, {Duty::COMMANDER});
    crew.seat(GUNNER, {Duty::GUNNER});
    crew.seat(DRIVER, {Duty::DRIVER});
    crew.seat(LOADER, {Duty::LOADER});
    voice.bind(&tank, std::make_unique<Crew>(crew));
    voice.spoken.connect(&voice, [this](const std::string&, const CrewEvent& event, const CrewLine&) {
      said.emplace_back(event.name);
    });
  }
  void pass(double seconds) {
    // Whole frames of a sixtieth: 0.2 s are 12. The clock goes first, so that nodes see the new
    // time in their frame.
    for (int i = 0; i < std::lround(seconds * 60); ++i) {
      clock.advance(1 / 60.0);
      tree.frame(1 / 60.0);
    }
  }
  std::vector<std::string> hear(double seconds) {
    pass(seconds);
    // Also returns what was said in an earlier pass() that nobody has fetched or cleared.
    return std::exchange(said, {});
  }
  using Said = std::vector<std::string>;
};

TEST_F(CrewVoiceTest, EveryLanguageHasALineForEveryEventAndCrew) {
  // A full crew, one of two with doubled duties and one of three, so that lines are also found
  // where somebody speaks for a duty he shares.
  const std::vector<std::vector<std::vector<Duty>>> crews = {
      {{Duty::COMMANDER}, {Duty::GUNNER}, {Duty::DRIVER}, {Duty::LOADER}, {Duty::RADIO_OPERATOR}},
      {{Duty::COMMANDER, Duty::GUNNER}, {Duty::DRIVER, Duty::RADIO_OPERATOR}},
      {{Duty::COMMANDER, Duty::LOADER}, {Duty::GUNNER}, {Duty::DRIVER}}};
  for (const char* language : CrewLanguages::IDS) {
    for (const auto& roles : crews) {
      crew = {};
      // The number of seats so far is the next free number: 0, 1, 2 and so on.
      for (const auto& duties : roles) crew.seat(int(crew.people.seats.size()), duties);
      crew.language = language;
      for (const CrewEvent& event : CrewEvents::EVENTS) {
        if (event.name == "loader_ready" || event.name == "gunner_ready") continue;  // of those who have one
        const bool outside = event.speaker == Duty::RADIO_OPERATOR || event.name == "win" ||
                             event.name == "loss" || event.name == "draw";
        // A new binding for each event, so that what was said before cannot hold the next one
        // back.
        voice.bind(nullptr);
        voice.bind(&tank, std::make_unique<Crew>(crew));
        EXPECT_TRUE(voice.report(event.name, {{"external", outside}})) << language << " " << event.name;
        EXPECT_EQ(hear(0.2), Said{std::string(event.name)}) << language << " has no clip";
      }
    }
    // The other way round: a pack may name known events only, and each of its lines needs a sound
    // file.
    const CrewPack pack = CrewPack::read(language);
    for (const auto& [event, lines] : pack.events) {
      EXPECT_TRUE(CrewEvents::find(event)) << event;
      for (const CrewLine& line : lines)
        EXPECT_TRUE(
            Files::exists(Files::data(CrewVoice::ROOT + std::string(language) + "/" + line.id + ".ogg")))
            << line.id;
    }
  }
}

TEST_F(CrewVoiceTest, ResultsTakeThePlaceOfRemarksAndOneSpeakerSaysOneThing) {
  EXPECT_TRUE(voice.report("shot"));
  EXPECT_FALSE(voice.report("shot")) << "it waits already";
  // Spoken as "hit", and the waiting "shot" is dropped for it rather than said afterwards.
  EXPECT_TRUE(voice.report("penetrated"));
  EXPECT_EQ(hear(0.2), Said{"hit"});
  EXPECT_FALSE(voice.report("hit")) << "just said";
  EXPECT_FALSE(voice.report("shot")) << "while the result is told";
  pass(20);

  // Reported from the least to the most important, so the order heard cannot be that of the
  // reports.
  for (const char* event : {"engine_running", "repair_done", "fire"}) EXPECT_TRUE(voice.report(event));
  EXPECT_EQ(hear(0.2), Said{"fire"}) << "what matters most";
  EXPECT_EQ(hear(8), (Said{"repair_done", "engine_running"}));
  EXPECT_TRUE(voice.report("reload_done", {{"gun", 1}}));
  EXPECT_TRUE(voice.report("reload_done", {{"gun", 0}})) << "another gun is other news";
  EXPECT_FALSE(voice.report("reload_done", {{"gun", 1}}));
  EXPECT_EQ(hear(8), (Said{"reload_done", "reload_done"}));

  bool true_still = true;
  // The condition is asked again when the line's turn comes. It held at the report but no longer
  // does, so nothing is said.
  EXPECT_TRUE(voice.report("enemy_seen", {}, [&] { return true_still; }));
  true_still = false;
  EXPECT_EQ(hear(3), Said{});
  EXPECT_FALSE(voice.report("no_such_event"));
  Preferences::live.crew_enabled = false;
  EXPECT_FALSE(voice.report("attack"));
}

TEST_F(CrewVoiceTest, FeelingsRiseWithDangerAndCalmDown) {
  // The mood sinks one step at a time: panic at once, tense after 8.1 s, calm after 24.1 s.
  voice.report("fire");
  EXPECT_EQ(voice.mood(), Mood::PANIC);
  pass(8.1);
  EXPECT_EQ(voice.mood(), Mood::TENSE);
  pass(16);
  EXPECT_EQ(voice.mood(), Mood::CALM);
}

TEST_F(CrewVoiceTest, DamageIsToldOnceByWhoeverIsLeft) {
  // The same drop of 0.10 is a failure for a tyre that ends at 0.30, mere damage at 0.60, and not
  // worth a word for an engine at 0.50. Machine-gun hits count only if they penetrate.
  const struct {
    CrewDamage damage;
    Said told;
  } CASES[] = {
      {{.parts = {{PartKind::TIRE, 0.40, 0.30}}}, {"tire_failure"}},
      {{.parts = {{PartKind::TIRE, 0.70, 0.60}}}, {"tire_damage"}},
      {{.parts = {{ModuleKind::ENGINE, 0.90, 0.03}}}, {"engine_failure"}},
      {{.parts = {{ModuleKind::ENGINE, 0.60, 0.50}}}, {}},
      {{.impact = true, .machine_gun = true}, {}},
      {{.impact = true, .machine_gun = true, .penetrated = true}, {"attack", "breach"}},
  };
  for (const auto& [damage, told] : CASES) {
    voice.damaged(damage);
    EXPECT_EQ(hear(8), told);
    // All cases share one voice, so a long pause keeps one from bearing on the next.
    pass(12);
  }
  crew.health[DRIVER] = 15;
  voice.crew_hurt(DRIVER, 15);
  // The second wound of the same driver adds no second call.
  voice.crew_hurt(DRIVER, 5);
  EXPECT_EQ(hear(6), Said{"crew_down_driver"});
  EXPECT_TRUE(voice.report("engine_damage")) << "somebody else says it";
  pass(6);
  crew.health[GUNNER] = 75;
  voice.crew_hurt(GUNNER, 75);
  said.clear();
  pass(6);
  // Two people speak here, and the test leaves open who is first, hence the sets.
  EXPECT_EQ(std::set(said.begin(), said.end()), (std::set<std::string>{"crew_injury", "self_injury"}));

  voice.report("start");
  // The "start" that was waiting is lost with the vehicle. From then on inside remarks are
  // refused, and the result gets through as an external one.
  crew.wrecked = true;
  voice.destroyed(false);
  said.clear();
  EXPECT_EQ(hear(5), Said{"wreck"});
  EXPECT_FALSE(voice.report("attack"));
  EXPECT_TRUE(voice.report("loss", {{"external", true}}));
}

TEST_F(CrewVoiceTest, ReadinessGoesRoundAndVictoryWaitsForTheKill) {
  voice.announce_readiness(true);
  EXPECT_EQ(hear(20), (Said{"battle_ready", "driver_ready", "gunner_ready", "loader_ready", "start"}));
  // While the vehicle is held the round begins; once it is let go, the remaining reports are
  // dropped.
  crew.held = true;
  voice.announce_readiness();
  pass(0.2);
  crew.held = false;
  EXPECT_EQ(hear(10), Said{"battle_ready"}) << "the battle began";

  voice.report("engine_running");
  voice.report("kill");
  pass(0.2);
  voice.announce_result("win");
  const Said end = hear(6);
  // Asserted, not just expected, because the next line reads the third entry.
  ASSERT_EQ(end.size(), 3);
  EXPECT_EQ(end[2], "win");
  EXPECT_FALSE(voice.has_urgent_call());
}

}  // namespace
}  // namespace tess
