// From the first word in a room to the end of a battle, everything that one player says comes as he said it,
// and again in ways that no player would.
//
//   SPOILT=100000     so many messages; without it a short round for each
//
// Run it with the sanitizers.

#include <sys/resource.h>

#include <chrono>
#include <cstdlib>

#include "engine/core/pack.hpp"
#include "online/battle/battle_players.hpp"
#include "support/spoilt.hpp"

namespace tess {
namespace {

// Stands in the line of the one who listens and rewrites each batch of events before he gets it.
// Only messages from one peer are spoilt; everything else passes in its old order.
class Meddler {
 public:
  using Event = PeerTransport::Event;

  Meddler(int peer, int copies, std::uint64_t seed) : peer_(peer), copies_(copies), random_(seed) {}
  void operator()(std::vector<Event>& events) {
    std::vector<Event> all;
    for (Event& event : events) {
      const bool spoils = event.kind == Event::MESSAGE && event.peer == peer_;
      // The spoilt copies come before the true message, so the listener has to get over them and
      // then still understand what was really said.
      for (int i = 0; spoils && i < copies_; ++i) {
        Event copy = event;
        copy.message = changed(event.message);
        all.push_back(std::move(copy));
      }
      // Remembered before the event is moved away, at most 300 of them, to be said again later at
      // the wrong time.
      if (spoils && said_.size() < 300) said_.push_back(event.message);
      all.push_back(std::move(event));
    }
    events = std::move(all);
  }
  // Shared by all Meddlers, so it counts over all rounds; the test runs until it is high enough.
  static inline int count = 0;

 private:
  Bytes changed(const Bytes& message) {
    ++count;
    Bytes bytes = message;
    // 0 repeats an old message, 1 cuts or lengthens it and then also overwrites a byte, 2 and 3
    // overwrite that many bytes, 4 changes the kind, and 5 to 9 spoil the content.
    const int way = int(random_.whole(0, 9));
    if (way == 0 && !said_.empty()) return said_[std::size_t(random_.whole(0, int(said_.size()) - 1))];
    if (way == 1) bytes.resize(std::size_t(random_.whole(0, int(bytes.size()) + 9)));
    if (way > 3) {  // another kind, or another content
      const std::optional<Value> value = Pack::value(message);
      Array said = value ? value->array().shallow() : Array();
      if (said.size() != 2) return bytes;
      if (way == 4) said.set(0, random_.whole(0, OnlineProtocol::MESSAGES - 1));
      // With these it would soon be over.
      using Message = OnlineProtocol::Message;
      constexpr Message LAST[] = {Message::LEAVE, Message::CLOSE, Message::REJECT, Message::CANCEL,
                                  Message::LOAD_ERROR};
      // Comes after the kind may have been changed, so it also holds back a harmless message that
      // has just become a LEAVE. In 98 of 100 cases the true message goes out instead.
      if (std::ranges::count(LAST, Message(said.whole(0))) && !random_.chance(0.02)) return message;
      if (way > 4) said.set(1, spoilt(said[1], random_));
      return Pack::bytes(said);
    }
    for (int i = 0; i < way && !bytes.empty(); ++i)
      bytes.data()[random_.whole(0, int(bytes.size()) - 1)] = std::uint8_t(random_.whole(0, 255));
    return bytes;
  }

  int peer_, copies_;
  Random random_;
  std::vector<Bytes> said_;
};

// He may be thrown out, or leave: then he comes again.
class Round : public OnlineBattleTest {
 public:
  bool fought = false;

  // Who hears nonsense all the time gets no further than the room.
  enum Victim { HOST, GUEST, GUEST_IN_BATTLE };
  void play(Victim victim, int copies, std::uint64_t seed) {
    // The Meddler sits with the victim and listens for the other side: the host hears nonsense
    // from anna, or anna from the host.
    if (victim == HOST) host.line->meddle = Meddler(anna.session.self_id(), copies, seed);
    if (victim == GUEST) anna.line->meddle = Meddler(PeerTransport::HOST, copies, seed);
    for (int i = 0; i < 3; ++i) {
      anna.act([&] { anna.session.request_seat(5 - i); });
      anna.act([&] { anna.session.talk().send_chat("第" + std::to_string(i) + "句"); });
      pass(1);
    }
    for (Player* player : players) player->act([player] { player->session.ready_local(true); });
    pass(0.3);
    host.act([this] { host.session.start_match(); });
    // 60 turns of 0.1 s: the battle is entered and its countdown hurried, from turn 25 a guest in
    // battle may hear nonsense, from 30 on anna drives and shoots, and at 50 the time limit is
    // pulled in so that the end still falls into the last turns.
    for (int i = 0; i < 60; ++i) {
      for (Player* player : players)
        if (player->stage.find("确认出击")) player->stage.click("确认出击");
      if (host.battle && host.battle->phase() == Phase::COUNTDOWN) host.battle->hurry();
      if (i == 25 && victim == GUEST_IN_BATTLE)
        anna.line->meddle = Meddler(PeerTransport::HOST, copies, seed);
      if (i == 30) anna.stage.key_down(KeyCode::W);
      if (i > 30) anna.stage.key(KeyCode::SPACE);
      fought = fought || (host.battle && host.battle->phase() == Phase::LIVE);
      if (i == 50 && host.battle) host.battle->rules.kind.time_limit = host.battle->rules.elapsed + 0.1;
      pass(0.1);
    }
    EXPECT_TRUE(host.session.joined());
    // ben has done nothing, so what anna sends to the host must not cost him his place.
    EXPECT_TRUE(victim != HOST || ben.session.joined()) << ben.session.notice();
  }

 private:
  // The test framework demands a body, but a Round is made by hand and driven through play().
  void TestBody() override {}
  void pass(double seconds) {
    run(seconds);
    // Resets the mark as it reads it, so a player leaves once for each time he was put out.
    for (Player* player : players)
      if (std::exchange(player->left, 0) > 0) player->leave_battle();
  }
};

TEST(SpoiltTalk, EndsNobodysGame) {
  const char* wanted = std::getenv("SPOILT");
  const int end = wanted ? std::atoi(wanted) : 1;
  // At least three rounds, one for each victim; with SPOILT they go on in turn until so many
  // messages have been spoilt.
  for (int round = 0; round < 3 || Meddler::count < end; ++round) {
    const auto start = std::chrono::steady_clock::now();
    SCOPED_TRACE(round);
    Round players;
    players.play(Round::Victim(round % 3), wanted ? 30 : 2, std::uint64_t(round));
    // Checked in the short run only, where the rounds are 0 to 2 and so equal the victims: a
    // battle must come about unless the guest hears nonsense from the start.
    EXPECT_TRUE(wanted || players.fought == (round != Round::GUEST));
    rusage used{};
    // The peak of the whole process so far, not of this round alone, so it can only stay or grow
    // from line to line.
    getrusage(RUSAGE_SELF, &used);
    if (wanted)
      std::fprintf(stderr, "%d messages, %ld MB at most, %s, %.1f s\n", Meddler::count, used.ru_maxrss / 1024,
                   players.fought ? "to the end" : "no battle",
                   std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
}

}  // namespace
}  // namespace tess
