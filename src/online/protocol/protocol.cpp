/*
 * Turns packets, room rules, addresses, links and vehicle designs into the form in which they
 * travel, and back. The way in does the checking: numbers are clamped, texts are cut or cleaned,
 * and what can't be mended comes back as none or empty. One description in carry() serves the
 * rules in both directions, while share() with read_share() and blueprint() with
 * decode_blueprint() are pairs that have to agree on keys, limits and hash. The functions share no
 * changing state, so none has to be called before another.
 */
#include "online/protocol/protocol.hpp"

#include <algorithm>
#include <cmath>

#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"
#include "engine/core/field_count.hpp"
#include "engine/core/half_width.hpp"
#include "engine/core/json.hpp"
#include "engine/core/pack.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "engine/net/address.hpp"
#include "engine/net/peer_transport.hpp"
#include "maps/battle_maps.hpp"
#include "online/protocol/content_signature.hpp"
#include "sharing/share_blueprint.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/storage.hpp"
#include "vehicle/interior/interior_layout.hpp"

namespace tess::OnlineProtocol {

namespace {

constexpr std::size_t LONGEST_VERSION = 24, LONGEST_ADDRESS = 253, LONGEST_LINK = 2048;  // characters
// Raising PACKED_LIMIT or BRIEF_PACKET alone stops the build here until the transport takes
// packets of that length too.
static_assert(LONGEST_PACKET == PeerTransport::LONGEST);
constexpr std::string_view LINK_DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=";
constexpr int MODES = int(std::size(BattleMaps::MODES));

// Knows lower case only and lets an empty name through; endpoint() lowers the text and turns away
// empty ones first.
bool is_host_name(std::string_view name) {
  constexpr std::string_view ALLOWED = "abcdefghijklmnopqrstuvwxyz0123456789.-";
  return !name.starts_with('.') && !name.starts_with('-') && name.find("..") == std::string_view::npos &&
         name.find_first_not_of(ALLOWED) == std::string_view::npos;
}

// Characters that take no place, or an empty one that is no white space.
bool is_unseen(char32_t c) {
  constexpr std::pair<char32_t, char32_t> UNSEEN[] = {
      {0x7F, 0x9F},     {0xAD, 0xAD},      {0x34F, 0x34F},   {0x61C, 0x61C},   {0x115F, 0x1160},
      {0x17B4, 0x17B5}, {0x180B, 0x180F},  {0x200B, 0x200F}, {0x2028, 0x202E}, {0x2060, 0x206F},
      {0x2800, 0x2800}, {0x3164, 0x3164},  {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}, {0xFFA0, 0xFFA0},
      {0xFFF0, 0xFFFB}, {0xE0000, 0xE0FFF}};
  return std::ranges::any_of(UNSEEN,
                             [c](const auto& range) { return c >= range.first && c <= range.second; });
}

}  // namespace

// ---- Messages

Bytes packet(Message message, const Value& data) {
  // The kind travels as its position in Message, so a kind put in the middle shifts the numbers of
  // all after it.
  return Pack::bytes(Array{int(message), data});
}

std::optional<Packet> read_packet(ByteView bytes, bool at_host) {
  // Only blueprints are long. The others are not even unpacked then.
  static const Bytes BLUEPRINT = packet(Message::BLUEPRINT, {});  // up to its content, which is one byte
  // The length is compared first, because std::equal would otherwise read past the end of a short
  // packet.
  const bool is_blueprint =
      bytes.size() >= BLUEPRINT.size() && std::equal(BLUEPRINT.begin(), BLUEPRINT.end() - 1, bytes.begin());
  const std::optional<Value> value = Pack::value(bytes, is_blueprint ? LONGEST_PACKET
                                                        : at_host    ? BRIEF_PACKET
                                                                     : CONTROL_PACKET);
  if (!value || value->array().size() != 2) return std::nullopt;
  const Value& kind = value->array()[0];
  // The range is checked before the cast: with 32 kinds, 31 still becomes a Message and 32 is
  // refused.
  if (kind.kind() != Kind::WHOLE || kind.whole() < 0 || kind.whole() >= MESSAGES) return std::nullopt;
  return Packet{Message(kind.whole()), value->array()[1]};
}

// ---- Who fits together

std::string game_version() {
  return RunFacts::version();
}

// incompatibility() compares these by position, so a new or moved entry needs its index changed
// there as well.
Array compatibility() {
  return {VERSION,
          game_version(),
          Design::VERSION,
          ContentSignature::PARTS,
          ContentSignature::MAPS,
          ContentSignature::RULES};
}

std::string incompatibility(const Value& remote) {
  const Array theirs = remote.array(), ours = compatibility();
  const auto differs = [&](std::size_t i) { return !(theirs[i] == ours[i]); };
  // Lists of unequal length end here, before a later index could reach past the shorter one. The
  // first difference decides the text: if both the parts and the maps differ, only the vehicles
  // are named.
  if (theirs.size() != ours.size() || differs(0)) return "联机协议版本不兼容。";
  // Names the local version as the host's, so the text is right only when the host makes the
  // comparison.
  if (differs(1)) return Text::format("游戏版本不兼容（房主为 %s）。", game_version());
  if (differs(2) || differs(3)) return "车辆蓝图格式或部件数据不兼容。";
  if (differs(4) || differs(5)) return "地图或战斗规则数据不兼容。";
  return {};
}

// ---- Rules of rooms

namespace {

// The rules of a room by their keys, on their way out or in. What is missing there, or of another kind,
// leaves a rule as it is.
class RuleRecord {
 public:
  RuleRecord() : writes_(true) {}
  explicit RuleRecord(const Dict& told) : told_(told), writes_(false) {}

  bool writes() const { return writes_; }
  const Dict& told() const { return told_; }

  void flag(const char* key, bool& x) { writes_ ? told_.set(key, x) : void(x = told_.flag(key, x)); }
  void text(const char* key, std::string& x) { writes_ ? told_.set(key, x) : void(x = told_.text(key, x)); }
  // Only a number that was read is clamped. The fallback x stays as it is and has to be in range
  // beforehand, and writing passes x on unchanged.
  void whole(const char* key, int& x, int low, int high) {
    writes_ ? told_.set(key, x) : void(x = clamped(told_[key], x, low, high));
  }

 private:
  Dict told_;
  const bool writes_;
};

// Every rule that a host can set. So it reaches his guests, and from there the battle of each of them.
void carry(RuleRecord& record, RoomRules& room) {
  static_assert(field_count<RoomRules>() == 10 && field_count<BattleKind>() == 3,
                "a new rule doesn't reach the battle yet: give it a line here, then count it");
  BattleKind& battle = room.battle;

  record.text("name", room.name);
  room.name = clean_text(room.name, LONGEST_ROOM);
  // Read but never written, which is what keeps the password out of published(). It is cut to
  // length without being cleaned.
  if (!record.writes()) room.password = Text::first(record.told().text("password"), LONGEST_PASSWORD);
  record.flag("public", room.is_public);

  // The mode isn't stored in the room but derived from free_for_all, so it passes through a local
  // number and is put back as that flag.
  int mode = room.mode();
  record.whole("mode", mode, 0, MODES - 1);
  battle.free_for_all = mode == FREE_FOR_ALL;

  record.text("map", room.map);
  const BattleMaps::Entry* map = BattleMaps::find(room.map);
  // From here on the map is taken to exist, since its counts bound the weather and the points
  // below. An unknown name is therefore replaced by the default map, and the map has to be read
  // before them.
  if (!map) map = BattleMaps::find(room.map = RoomRules().map);
  // With three kinds of weather the range is -1 to 2: a 7 becomes 2, and -1 still means chance.
  record.whole("weather", room.weather, RANDOM_ENVIRONMENT, map->weather_count - 1);
  record.whole("moment", room.moment, RANDOM_ENVIRONMENT, int(TIME_NAMES.size()) - 1);
  record.flag("allow_observers", room.allow_observers);

  // The room keeps no number of points, only whether capturing is on. So the map's own count
  // stands in for it on the way out, and also when the source doesn't tell one.
  int points = battle.has_objective() ? map->points : 0;  // to be captured
  record.whole("points", points, 0, map->points);
  battle.capture_enabled = points > 0 && !battle.free_for_all;

  int seconds = int(battle.duration());
  record.whole("seconds", seconds, room.SHORTEST_BATTLE, room.LONGEST_BATTLE);
  battle.time_limit = seconds;

  // The first sortie isn't a respawn: with MAX_SORTIES at 2, the range is 0 to 1.
  record.whole("respawns", room.respawns, 0, MAX_SORTIES - 1);
  record.whole("start", room.start, 0, int(std::size(START_OPTIONS)) - 1);
}

}  // namespace

RoomRules rules(const Dict& source) {
  RuleRecord record(source);
  // Starts from the defaults, so an empty source gives a room with default rules.
  RoomRules room;
  carry(record, room);
  return room;
}

Dict published(const RoomRules& rules) {
  RuleRecord record;
  // A copy, because carry() also assigns to the room while it writes.
  RoomRules told = rules;
  carry(record, told);
  return record.told();
}

std::string environment_problem(const Dict& settings) {
  const BattleMaps::Entry* map = BattleMaps::find(settings.text("map", RoomRules().map));
  const std::int64_t mode = settings.whole("mode"), weather = settings.whole("weather", RANDOM_ENVIRONMENT);
  // Unlike rules(), which clamps, this refuses, so that a host learns of a bad choice. The map has
  // to be known before its weather_count is read below.
  if (!map || mode < 0 || mode >= MODES) return "所选地图不支持当前战斗模式。";
  if (weather < RANDOM_ENVIRONMENT || weather >= map->weather_count)
    return "所选地图不支持当前天气，请重新选择天气。";
  return {};
}

Conditions resolve_environment(const RoomRules& rules, std::uint32_t seed) {
  const BattleMaps::Entry* map = BattleMaps::find(rules.map);
  // Both values are drawn first and the chosen ones put over them, so fixing the weather doesn't
  // change how the time is drawn. An unknown map counts as having one kind of weather.
  Conditions conditions = drawn_conditions(seed, map ? map->weather_count : 1);
  if (rules.weather != RANDOM_ENVIRONMENT) conditions.weather = WeatherKind(rules.weather);
  if (rules.moment != RANDOM_ENVIRONMENT) conditions.time = TimeOfDay(rules.moment);
  return conditions;
}

// ---- Texts and addresses from others

std::string clean_text(std::string_view text, std::size_t limit) {
  std::string kept;
  std::size_t count = 0;
  // Looks at no more than four times the limit, 144 characters for a limit of 36. This bounds the
  // work on long texts and still leaves room for characters that are dropped.
  for (char32_t c : Text::characters(Text::first(text, 4 * limit))) {
    // Has to come before control characters are dropped, or the words of two lines would run
    // together: "a", a line break and "b" give "a b".
    if (c == '\t' || c == '\n' || c == '\r') c = ' ';
    if (c < 32 || c == 127 || Text::turns_writing(c)) continue;
    Text::append(kept, c);
    if (++count == limit) break;
  }
  return std::string(Text::trim(kept));
}

std::string player_name(std::string_view text) {
  std::string name;
  // A run of white space becomes one space and unseen characters vanish: "A", a soft hyphen, two
  // spaces and "B" give "A B". A space at the front is still kept here and trimmed by
  // clean_text().
  for (const char32_t c : Text::characters(Text::first(text, 4 * LONGEST_PLAYER)))
    if (Text::is_space(c) && !name.ends_with(' '))
      name += ' ';
    else if (!Text::is_space(c) && !is_unseen(c))
      Text::append(name, c);
  name = clean_text(name, LONGEST_PLAYER);
  return name.empty() ? NAMELESS : name;
}

int clamped(const Value& number, int fallback, int low, int high) {
  if (!number.is_number()) return fallback;
  // Clamped while still a double, because casting a value such as 1e300 to int is undefined.
  // Fractions are cut towards zero, so 2.9 gives 2.
  return int(std::clamp(std::trunc(number.real()), double(low), double(high)));
}

RoomEntry told_room(const Dict& summary, int untold) {
  const auto text = [&](const char* key) { return clean_text(summary.text(key), LONGEST_ROOM); };
  // The fallback isn't clamped, so an untold of -1 survives although the range starts at 0.
  const auto number = [&](const char* key) { return clamped(summary[key], untold, 0, MAX_CONNECTIONS); };
  return {.name = text("name"),
          .host = text("host"),
          .version = text("version"),
          .map = text("map"),
          .mode = number("mode"),
          .phase = number("phase"),
          .ai = number("ai"),
          .capacity = number("capacity"),
          .players = number("players"),
          .fighters = number("fighters"),
          .observers = number("observers"),
          .battle_capacity = number("battle_capacity"),
          .is_protected = summary.flag("protected"),
          .waiting = summary.flag("waiting"),
          .full = summary.flag("full")};
}

std::optional<Endpoint> endpoint(std::string_view address, std::int64_t port) {
  std::string place = Text::lower(Text::trim(address));
  // Brackets come off before the checks and the result: "[::1]" is kept as "::1", and
  // endpoint_text() puts them back.
  if (place.starts_with('[') && place.ends_with(']')) place = place.substr(1, place.size() - 2);
  if (port < 1 || port > 65535 || place.empty() || place.size() > LONGEST_ADDRESS) return std::nullopt;
  if (!is_ip(place) && !is_host_name(place)) return std::nullopt;
  return Endpoint{place, int(port)};
}

std::string endpoint_text(std::string_view address, int port) {
  const bool ipv6 = address.find(':') != std::string_view::npos;
  return Text::format(ipv6 ? "[%s]:%d" : "%s:%d", address, port);
}

std::optional<Endpoint> typed_endpoint(std::string_view text, int default_port) {
  // Has to outlive typed and what is cut from it, which are views into this string.
  const std::string plain = Text::half_width(text);
  const std::string_view typed = Text::trim(plain);
  std::size_t colon = std::string_view::npos;
  // In "[::1]:5" the bracket is at 4 and the colon before the port at 5. Without brackets, only a
  // single colon parts off a port; "::1" has two, so it is taken as an address with the default
  // port.
  if (const std::size_t bracket = typed.find("]:");
      typed.starts_with('[') && bracket != std::string_view::npos)
    colon = bracket + 1;
  else if (std::ranges::count(typed, ':') == 1)
    colon = typed.find(':');
  if (colon == std::string_view::npos) return endpoint(typed, default_port);
  const std::optional<std::int64_t> port = Text::to_whole(Text::trim(typed.substr(colon + 1)));
  // A port that can't be read refuses the whole text instead of falling back to the default.
  return port ? endpoint(typed.substr(0, colon), *port) : std::nullopt;
}

std::string room_key(const RoomEntry& room) {
  // A room with a relay number is known by that alone, so a change of its address doesn't make it
  // another room.
  return room.relay.empty() ? endpoint_text(room.address, room.port) : "relay:" + room.relay;
}

std::string share(const RoomSummary& room, std::string_view address) {
  const std::optional<Endpoint> place = endpoint(address, room.port);
  if (!place) return {};
  const Dict link{{"address", place->address}, {"port", place->port}, {"name", room.name},
                  {"version", room.version},   {"mode", room.mode},   {"protected", room.is_protected}};
  const std::optional<std::string> text = Json::write(link, {.sorted = false});
  return text ? std::string(SHARE_PREFIX) + base64(*text) : std::string();
}

std::optional<RoomEntry> read_share(std::string_view text) {
  const std::size_t begin = text.size() > LONGEST_LINK ? text.npos : text.find(SHARE_PREFIX);
  if (begin == text.npos) return std::nullopt;
  const std::string_view rest = text.substr(begin + SHARE_PREFIX.size());
  // The link ends at the first character that isn't a base64 digit, such as a space, so words may
  // follow it. If there is none, the rest of the text is taken.
  const std::optional<Bytes> bytes = from_base64(rest.substr(0, rest.find_first_not_of(LINK_DIGITS)));
  const Dict room =
      bytes ? Json::parse(ByteView(*bytes).chars(), LONGEST_LINK).value_or(Value()).dict() : Dict();
  // Bad base64 and broken JSON both arrive here as an empty dictionary and are refused together.
  if (!room["address"].is_text() || !room["port"].is_number()) return std::nullopt;
  // The range is one wider than valid ports at both ends, so that bad ones stay bad: 70000 becomes
  // 65536, which endpoint() refuses, whereas a limit of 65535 would turn it into a usable port.
  const std::optional<Endpoint> place = endpoint(room.text("address"), clamped(room["port"], 0, 0, 65536));
  if (!place) return std::nullopt;
  return RoomEntry{.address = place->address,
                   .port = place->port,
                   .name = clean_text(room.text("name"), LONGEST_ROOM),
                   .version = clean_text(room.text("version"), LONGEST_VERSION),
                   .mode = clamped(room["mode"], 0, 0, MODES - 1),
                   .is_protected = room.flag("protected")};
}

// ---- Vehicles

std::optional<PackedBlueprint> blueprint(const Dict& design) {
  // These entries go before the text is hashed, so they have no part in the identity of a vehicle.
  Dict sent = design.without({"warehouse", "warehouse_slot", ShareBlueprint::SOURCE});
  if (sent.has(InteriorLayout::FIELD)) {
    // Regions only help to build.
    Dict layout = sent.dict(InteriorLayout::FIELD).shallow();
    layout.set(InteriorLayout::REGIONS, Array());
    // A layout that held nothing but regions is dropped altogether.
    if (layout.array(InteriorLayout::BOARDS).empty() && layout.array(InteriorLayout::LINERS).empty())
      sent.remove(InteriorLayout::FIELD);
    else
      sent.set(InteriorLayout::FIELD, layout);
  }
  const std::optional<std::string> text = Json::write(sent);
  // The plain text is measured as well as the packed bytes, because decode_blueprint() unpacks no
  // further than BLUEPRINT_LIMIT.
  if (!text || text->size() > BLUEPRINT_LIMIT) return std::nullopt;
  Bytes packed = compress(*text);
  if (packed.empty() || packed.size() > PACKED_LIMIT) return std::nullopt;
  return PackedBlueprint{Digest::sha256(*text), std::move(packed)};
}

Dict decode_blueprint(std::string_view hash, ByteView packed) {
  if (hash.size() != 64 || packed.empty() || packed.size() > PACKED_LIMIT) return {};
  // The limit holds during unpacking, since a few packed bytes can stand for a very long text.
  const std::optional<Bytes> text = decompress(packed, BLUEPRINT_LIMIT);
  // The hash is that of the unpacked text, so it can only be compared now, and it is compared
  // before the text is parsed.
  if (!text || text->empty() || Digest::sha256(*text) != hash) return {};
  const Dict design = Json::parse(ByteView(*text).chars(), BLUEPRINT_LIMIT).value_or(Value()).dict();
  if (design.whole("version") != Design::VERSION || !ShareBlueprint::is_sound(design)) return {};
  return Design::decode(design);
}

}  // namespace tess::OnlineProtocol
