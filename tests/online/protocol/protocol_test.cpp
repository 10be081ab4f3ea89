/*
 * Checks how room rules, addresses, links, vehicle blueprints and packets are read when they come
 * from other players or from the keyboard. Two treatments recur: rules and texts are brought into
 * their ranges, while an address, blueprint or packet that does not fit is refused as a whole and
 * comes back empty. A blueprint travels as packed text together with the hash of that text, so the
 * same vehicle must give the same bytes wherever it is packed. The tests share no state, and the
 * random ones start from fixed seeds.
 */
#include "online/protocol/protocol.hpp"

#include <gtest/gtest.h>

#include <random>

#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/core/pack.hpp"
#include "engine/core/text.hpp"
#include "support/user_folder.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/samples.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess {
namespace {

using namespace OnlineProtocol;

TEST(RoomRules, AreBroughtIntoTheirRanges) {
  EXPECT_EQ(rules(), (RoomRules{.battle = {.time_limit = 900}}));
  // Mode 1 has its own default time, 600 instead of 900, and no objective even when points are
  // asked for.
  const RoomRules alone = rules({{"mode", 1}, {"points", 1}});
  EXPECT_FALSE(alone.battle.has_objective());
  EXPECT_EQ(alone.battle.time_limit, 600);

  // Each value is wrong in its own way. The password is cut from 60 to 48, 5000 seconds become
  // 1800, the moment ends at 2, and -3 points switch capturing off. The unknown map falls back to
  // the default, whose last weather is 2. What the expected rules do not mention has its default
  // value.
  const RoomRules wild = rules({{"name", 7},
                                {"password", std::string(60, 'p')},
                                {"map", "moon"},
                                {"weather", 4},
                                {"moment", 1e300},
                                {"points", -3},
                                {"seconds", 5000},
                                {"respawns", 1.9},
                                {"start", "2"}});
  EXPECT_EQ(wild, (RoomRules{.password = std::string(48, 'p'),
                             .battle = {.capture_enabled = false, .time_limit = 1800},
                             .weather = 2,
                             .moment = 2}));
  EXPECT_EQ(rules({{"seconds", 30}}).battle.time_limit, 60);
  // What is published is read back alike, without the password.
  EXPECT_FALSE(published(wild).has("password"));
  // The password is never published, so it is taken out of the expected rules before they are
  // compared.
  RoomRules known = wild;
  known.password.clear();
  EXPECT_EQ(rules(published(wild)), known);

  const std::string no_weather = "所选地图不支持当前天气，请重新选择天气。";
  const std::string no_mode = "所选地图不支持当前战斗模式。";
  EXPECT_EQ(environment_problem({}), "");
  EXPECT_EQ(environment_problem({{"weather", 4}}), no_weather);
  // Weather 4 exists in the city but not on the default map.
  EXPECT_EQ(environment_problem({{"weather", 4}, {"map", "city"}}), "");
  EXPECT_EQ(environment_problem({{"mode", 2}}), no_mode);
  // Here an unknown map is a problem to be told, whereas rules() quietly replaces it.
  EXPECT_EQ(environment_problem({{"map", "moon"}}), no_mode);
}

TEST(RoomRules, LeaveToChanceOnlyWhatTheHostDid) {
  std::set<int> weathers, times;
  for (std::uint32_t seed = 0; seed < 100; ++seed) {
    const Conditions drawn = resolve_environment(rules({{"map", "city"}}), seed);
    weathers.insert(int(drawn.weather));
    times.insert(int(drawn.time));
    // Fixing the weather must not shift the other draws: with the same seed, time and wind come
    // out as before.
    const Conditions chosen = resolve_environment(rules({{"map", "city"}, {"weather", 4}}), seed);
    EXPECT_EQ(chosen.weather, WeatherKind::FOG);
    EXPECT_EQ(chosen.time, drawn.time);
    EXPECT_EQ(chosen.wind, drawn.wind);
  }
  // All kinds have to turn up within the hundred seeds, so no weather or time is out of reach of
  // chance.
  EXPECT_EQ(weathers.size(), 5u);
  EXPECT_EQ(times.size(), 3u);
}

TEST(Compatibility, NamesTheFirstDifference) {
  EXPECT_EQ(incompatibility(compatibility()), "");
  const std::string texts[] = {
      "联机协议版本不兼容。",           "游戏版本不兼容（房主为 " + game_version() + "）。",
      "车辆蓝图格式或部件数据不兼容。", "车辆蓝图格式或部件数据不兼容。",
      "地图或战斗规则数据不兼容。",     "地图或战斗规则数据不兼容。"};
  Array remote = compatibility().copy();
  // Goes from the last entry to the first, and what was changed stays changed. At i = 3 the
  // entries 3, 4 and 5 all differ, and the text for 3 must come: the foremost difference is the
  // one named.
  for (std::size_t i = remote.size(); i-- > 0;) {
    remote.set(i, "another");
    EXPECT_EQ(incompatibility(remote), texts[i]);
  }
  // A list of another length, or no list at all, counts as another protocol.
  Array longer = compatibility().copy();
  longer.push(1);
  EXPECT_EQ(incompatibility(longer), texts[0]);
  EXPECT_EQ(incompatibility("none"), texts[0]);
  for (std::size_t i = 3; i < 6; ++i) {
    EXPECT_EQ(compatibility().text(i).size(), 64u);
    // Each must differ from the one before it, so that two parts of the data cannot share one hash
    // by mistake.
    EXPECT_NE(compatibility()[i], compatibility()[i - 1]);
  }
}

TEST(OnlineTexts, LoseTheirTricks) {
  // A tab becomes a space, but the control characters and direction marks below vanish without
  // leaving one.
  EXPECT_EQ(clean_text("  a\tb ", 36), "a b");
  EXPECT_EQ(clean_text("a\u202E\u2066b\x7F\x01", 36), "ab");
  // The limit counts characters, not bytes: these two take six bytes in UTF-8.
  EXPECT_EQ(clean_text("装甲对战", 2), "装甲");
  // Only the beginning is looked at, so that nobody makes us search long.
  EXPECT_EQ(clean_text(std::string(95, '\x01') + "ab", 24), "a");
}

TEST(Endpoints, AreReadAndWritten) {
  struct Row {
    const char* typed;
    const char* understood;  // empty: refused
  };
  // Accepted input comes back in one form: lower case, brackets around IPv6, and port 27180 where
  // none was typed. Ports outside 1 to 65535 are refused, not clamped.
  for (const auto& [typed, understood] : std::vector<Row>{{" 10.0.0.1:9000 ", "10.0.0.1:9000"},
                                                          {"10.0.0.1", "10.0.0.1:27180"},
                                                          {"[::1]:9000", "[::1]:9000"},
                                                          {"[::1]", "[::1]:27180"},
                                                          {"FE80::1", "[fe80::1]:27180"},
                                                          {"Host-1.example:80", "host-1.example:80"},
                                                          // As an input method for Chinese writes them
                                                          {"１０。０．０.1 ： ９０００", "10.0.0.1:9000"},
                                                          {"【：：1】：9000", "[::1]:9000"},
                                                          {"host:port", ""},
                                                          {"host:", ""},
                                                          {"host:0", ""},
                                                          {"host:65536", ""},
                                                          {"host:99999999999999999999", ""},
                                                          {"-host", ""},
                                                          {"a..b", ""},
                                                          {".a", ""},
                                                          {"a b", ""},
                                                          {"主机", ""},
                                                          {"1:2:3", ""},
                                                          {"[]", ""},
                                                          {"", ""}}) {
    const auto place = typed_endpoint(typed);
    EXPECT_EQ(place ? endpoint_text(place->address, place->port) : "", understood) << typed;
  }
  // A host name may have at most 253 characters.
  EXPECT_FALSE(endpoint(std::string(254, 'a'), 1));
}

TEST(RoomLinks, TellWhereARoomIs) {
  const RoomSummary room{.name = "夜战", .version = "1.2", .mode = 1, .port = 27180, .is_protected = true};
  const std::string link = share(room, "[::1]");
  EXPECT_EQ(link.substr(0, 8), "tm-room:");
  // The brackets belong to the written form only; the entry holds the bare address.
  const RoomEntry expected{
      .address = "::1", .port = 27180, .name = "夜战", .version = "1.2", .mode = 1, .is_protected = true};
  EXPECT_EQ(read_share(" " + link + "\n"), expected);
  // The link is found in the middle of a chat message and ends at the Chinese comma, which cannot
  // be part of it.
  EXPECT_EQ(read_share("来打一局：" + link + "，密码 1234"), expected);
  EXPECT_EQ(share(room, "no such host"), "");

  // Wraps any text as a link, to get past the prefix and the encoding to the content.
  const auto read = [](const std::string& text) { return read_share("tm-room:" + base64(text)); };
  EXPECT_TRUE(read(R"({"address":"a","port":1})"));
  // Address and port decide whether a link is taken. The others are only put right: "true" as text
  // does not count as true, and mode 9 becomes 1.
  EXPECT_FALSE(read(R"({"address":"a","port":1,"protected":"true","mode":9})")->is_protected);
  EXPECT_EQ(read(R"({"address":"a","port":1,"protected":"true","mode":9})")->mode, 1);
  for (const char* bad :
       {R"({"address":"a","port":"1"})", R"({"address":"a","port":0})", R"({"port":1})", "[]", "{"})
    EXPECT_FALSE(read(bad)) << bad;
  EXPECT_FALSE(read(R"({"address":"a","port":1,"name":")" + std::string(2000, 'n') + "\"}"));
  EXPECT_FALSE(read_share("tm-room:?"));
  // Without the prefix it is no link, however well the rest is encoded.
  EXPECT_FALSE(read_share(base64("{}")));
  EXPECT_EQ(room_key(expected), "[::1]:27180");
  // With a relay the room is known by that alone, and address and port no longer count.
  EXPECT_EQ(room_key({.address = "a", .port = 1, .relay = "0f"}), "relay:0f");
}

// ---- Vehicles

TEST(OnlineBlueprints, EverySampleTravels) {
  const UserFolder folder;
  const auto samples = Samples::catalog();
  ASSERT_EQ(samples.size(), 14u);
  // As many hashes as samples at the end means that no two samples are taken for the same vehicle.
  std::set<std::string> hashes;
  for (const auto& sample : samples) {
    const auto sent = blueprint(sample.design);
    ASSERT_TRUE(sent) << sample.name;
    const Dict arrived = decode_blueprint(sent->hash, sent->packed);
    EXPECT_FALSE(arrived.empty()) << sample.name;
    hashes.insert(sent->hash);
    // The same vehicle is the same everywhere: at the next player, and out of the archive.
    ASSERT_EQ(Design::save_slot(1, sample.design), FileError::NONE);
    // Both ways round must lead to the same bytes, not merely to an equal design, since the hash
    // is made from them.
    for (const Dict& again : {arrived, Design::load_slot(1)}) {
      const auto packed = blueprint(again);
      ASSERT_TRUE(packed);
      EXPECT_EQ(packed->hash, sent->hash) << sample.name;
      EXPECT_EQ(packed->packed, sent->packed);
    }
    // What a player notes in his own warehouse does not make it another vehicle. The copy keeps
    // the sample itself unchanged.
    Dict kept = sample.design.copy();
    kept.set("warehouse", Dict{{"name", "我的"}});
    EXPECT_EQ(blueprint(kept)->hash, sent->hash);
  }
  EXPECT_EQ(hashes.size(), samples.size());
}

TEST(OnlineBlueprints, OthersAreRefused) {
  const auto design = Samples::catalog()[0].design;
  const auto sent = blueprint(design);
  EXPECT_TRUE(decode_blueprint(sent->hash.substr(1), sent->packed).empty());
  Bytes changed = sent->packed;
  // One changed bit in the middle is enough for the hash to disagree.
  changed[changed.size() / 2] ^= 1;
  EXPECT_TRUE(decode_blueprint(sent->hash, changed).empty());

  // Truthfully signed, and still nothing that the game would take from a stranger.
  const auto take = [](const std::string& text) {
    return decode_blueprint(Digest::sha256(text), compress(text));
  };
  const auto edited = [&](const char* key, const Value& value) {
    Dict other = design.copy();
    other.set(key, value);
    return take(*Json::write(other));
  };
  // The unchanged design passes this way; without that, the refusals below would prove nothing.
  EXPECT_FALSE(take(*Json::write(design)).empty());
  EXPECT_TRUE(edited("version", Design::VERSION - 1).empty());
  EXPECT_TRUE(edited("note", 1e10).empty());
  EXPECT_TRUE(edited("note", "/etc/passwd").empty());
  EXPECT_TRUE(edited("note", std::string(300, 'n')).empty());
  // A million opened lists: the reader must give up on the depth instead of following it down.
  EXPECT_TRUE(take(std::string(1'000'000, '[')).empty());
  // Spaces pack into very little, so this one has to be caught by its unpacked size.
  EXPECT_TRUE(take(std::string(BLUEPRINT_LIMIT + 1, ' ')).empty());
  EXPECT_TRUE(take("").empty());

  Dict large = design.copy();
  // The text alone fills the limit, and the rest of the design takes it over, though it would pack
  // small.
  large.set("note", std::string(BLUEPRINT_LIMIT, 'n'));
  EXPECT_FALSE(blueprint(large));
  std::mt19937 chance(1);
  std::string noise(2 * PACKED_LIMIT, ' ');
  // Random signs out of 64 carry 6 bits each, so twice PACKED_LIMIT of them cannot pack below one
  // and a half times that limit.
  for (char& c : noise) c = char('0' + chance() % 64);
  large.set("note", noise);
  EXPECT_FALSE(blueprint(large));
}

// ---- Packets

TEST(Packets, AreBoundedByWhoReadsThem) {
  const Bytes room = packet(Message::ROOM, Bytes(5000)), design = packet(Message::BLUEPRINT, Bytes(200'000));
  // The flag says who reads. A ROOM is told by the host, so he does not take one himself, while a
  // BLUEPRINT goes both ways.
  EXPECT_TRUE(read_packet(room, false));
  EXPECT_FALSE(read_packet(room, true));
  // The content alone has the full size allowed, and the message around it goes beyond.
  EXPECT_FALSE(read_packet(packet(Message::ROOM, Bytes(CONTROL_PACKET)), false));
  EXPECT_TRUE(read_packet(design, true));
  EXPECT_TRUE(read_packet(design, false));
  EXPECT_FALSE(read_packet(packet(Message::BLUEPRINT, Bytes(LONGEST_PACKET)), false));
  // A packet is a list of exactly two, and the first is a whole number of a known message.
  // MESSAGES is one past the last.
  for (const Value& odd : {Value(Array{1}), Value(Array{1, 2, 3}), Value(Array{"1", 2}), Value(Array{1.0, 2}),
                           Value(Array{-1, 2}), Value(Array{MESSAGES, 2}), Value(Dict())})
    EXPECT_FALSE(read_packet(Pack::bytes(odd), true));
}

// Whatever arrives, reading it neither fails badly nor takes long.
TEST(Packets, SurviveEveryChange) {
  const auto sent = blueprint(Samples::catalog()[3].design);
  const Dict choice{{"hash", sent->hash}, {"name", "铁砧"}};
  // Real packets are the starting point, since mere noise would hardly get beyond the first check.
  std::vector<Bytes> good{
      packet(Message::HELLO, Array{compatibility(), "玩家", "密码"}),
      packet(Message::ROOM, Array{published(rules()), Array{choice, Dict()}, 0, 27180, 3, Array()}),
      packet(Message::CHOOSE, Array{choice, Dict()}),
      packet(Message::POSES, Array{3, Array{1.25, Array{Array{2, Floats{1, 2, 3}}}}}),
      packet(Message::BLUEPRINT, Array{sent->hash, "铁砧", sent->packed})};
  std::mt19937 chance(5);
  int read = 0;
  for (int i = 0; i < 100'000; ++i) {
    // The blueprint has its turn in every hundredth round, 1,000 times in all; the other four
    // share the rest.
    Bytes bytes = good[i % 100 ? i % 4 : 4];
    // One to four changes. A cut can leave nothing, and then there is no place left to change.
    for (std::uint32_t changes = chance() % 4 + 1; changes > 0 && !bytes.empty(); --changes) {
      // Changes fall within the first 400 bytes, where they hit the structure and not just the
      // long packed part.
      const std::size_t at = chance() % std::min<std::size_t>(bytes.size(), 400);
      switch (chance() % 4) {
        case 0:
          bytes[at] = std::uint8_t(chance());
          break;
        case 1:
          bytes.resize(at);
          break;
        case 2:
          bytes.erase(bytes.begin() + std::ptrdiff_t(at));
          break;
        case 3:
          bytes.insert(bytes.begin() + std::ptrdiff_t(at), chance() % 16, std::uint8_t(chance()));
      }
    }
    const auto packet = read_packet(bytes, i % 2);
    if (!packet) continue;
    ++read;
    // The results do not matter, only that the calls return. The data may by now be of any type,
    // or a list too short for what is asked of it.
    incompatibility(packet->data.array()[0]);
    rules(packet->data.array().dict(0));
    if (packet->message == Message::BLUEPRINT)
      decode_blueprint(packet->data.array().text(0), packet->data.array()[2].bytes());
  }
  // If nearly all were refused at once, the readers above would hardly have been tried.
  EXPECT_GT(read, 1000);
  EXPECT_FALSE(read_packet(Bytes(LONGEST_PACKET, 7), true));  // lists in lists
}

}  // namespace
}  // namespace tess
