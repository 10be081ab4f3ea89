/*
 * Turns a design into a blueprint and keeps track of where it came from. On the way out,
 * metadata() describes the design, pack() builds the file and to_code() makes text of it. On the
 * way in, source_record() notes origin and parent; metadata() reads that record from the design's
 * SOURCE field at the next export, so the first author stays known along a line of remixes.
 * Identities are digests of vehicle_data() alone, so archive notes do not change them.
 */
#include "sharing/share_blueprint.hpp"

#include <algorithm>

#include "engine/core/clock.hpp"
#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/core/run_facts.hpp"
#include "engine/core/text.hpp"
#include "sharing/blueprint_rules.hpp"
#include "sharing/share_assets.hpp"
#include "vehicle/compiler/design.hpp"

namespace tess {

namespace {

// What a vehicle may have besides the fields of a blank design.
constexpr std::string_view OPTIONAL[] = {
    "gun", "turret", "road", "crew_language", "vehicle_livery", "interior_layout", "weapon_controls"};

// Designs that were saved and read back differ in the last digits.
constexpr double PROVENANCE_STEP = 1e-11;

// Without an identity text the result is an empty string, not the digest of an empty one.
std::string digest_of(const Dict& design, double step) {
  const std::optional<std::string> text = Json::identity_text(ShareBlueprint::vehicle_data(design), step);
  return text ? Digest::sha256(*text) : std::string();
}

Dict record(const ShareOrigin& origin) {
  return {{"id", origin.id}, {"name", origin.name}, {"author", origin.author}};
}

Dict record(const ShareMeta& meta) {
  Dict all{{"id", meta.id}, {"name", meta.name}, {"author", meta.author}, {"description", meta.description}};
  // A design without an origin gets none of the three fields below; the reader takes their absence
  // as empty texts and false.
  if (meta.origin.id.empty()) return all;
  all.set("origin", record(meta.origin));
  all.set("parent", meta.parent);
  all.set("remix", meta.remix);
  return all;
}

}  // namespace

// ---- Shared by writer and reader

bool BlueprintRules::is_identity(std::string_view text) {
  const auto digit = [](char c) {
    return std::string_view("0123456789abcdefABCDEF").find(c) != std::string_view::npos;
  };
  // SHA-256 has 32 bytes, hence 64 hexadecimal digits; either case is accepted.
  return text.size() == 64 && std::ranges::all_of(text, digit);
}

ShareOrigin BlueprintRules::origin_of(const Dict& record) {
  using ShareBlueprint::clean, ShareBlueprint::LONGEST_TITLE;
  const Dict origin = record.dict("origin");
  // Without a valid id the name and author are dropped too, so callers need to test only
  // origin.id.
  if (!is_identity(origin.text("id"))) return {};
  return {origin.text("id"), clean(origin.text("name"), LONGEST_TITLE),
          clean(origin.text("author"), LONGEST_TITLE)};
}

namespace ShareBlueprint {

// ---- Texts

std::string clean(std::string_view text, std::size_t limit, bool multiline) {
  std::string kept;
  // Cutting to twice the limit first bounds the work on a huge text, yet leaves spare characters
  // for those that are dropped. With a limit of 24, 48 are looked at; if 10 of them go, 38 remain
  // and the result still has its full 24.
  for (const char32_t c : Text::characters(Text::first(text, 2 * limit))) {
    const bool printed = c >= 32 && c != 127 && !Text::turns_writing(c);
    if (printed || (multiline && c == '\n')) Text::append(kept, c);
  }
  return std::string(Text::first(Text::trim(kept), limit));
}

std::string file_stem(std::string_view name) {
  constexpr std::string_view FORBIDDEN = ":/\\?*\"|%<>";
  constexpr std::size_t LONGEST = 32;
  std::string stem = clean(name, LONGEST);
  // Going byte by byte is fine for UTF-8: the forbidden characters are ASCII, and no byte of a
  // longer character is. "a/b." ends up as "a_b".
  for (char& c : stem)
    if (FORBIDDEN.find(c) != std::string_view::npos) c = '_';
  std::string_view tidy = Text::trim(stem);
  if (tidy.ends_with('.')) tidy.remove_suffix(1);
  return std::string(Text::trim(tidy).empty() ? "车辆蓝图" : tidy);
}

std::string credit(const ShareOrigin& origin, std::string_view author, bool remix) {
  std::string line = "原作者 " + (origin.author.empty() ? "匿名" : origin.author);
  // The second name appears only for a changed design whose author is named and differs from the
  // first one.
  if (remix && !author.empty() && author != origin.author) (line += " · 改作 ") += author;
  return line;
}

std::string attribution(const Dict& source) {
  const ShareOrigin origin = BlueprintRules::origin_of(source);
  if (origin.id.empty()) return {};
  return credit(origin, clean(source.text("author"), LONGEST_TITLE), source.flag("remix"));
}

// ---- Out

Dict vehicle_data(const Dict& design) {
  static const std::vector<Key> FIELDS = [] {
    std::vector<Key> fields = Design::blank().keys();
    fields.insert(fields.end(), std::begin(OPTIONAL), std::end(OPTIONAL));
    return fields;
  }();
  Dict data;
  // Fields the design lacks are left out rather than filled in, and unknown ones are dropped. The
  // reader relies on this: a result with fewer fields than its input tells it that there were
  // unknown ones.
  for (const Key& field : FIELDS)
    if (const Value* value = design.find(field)) data.set(field, *value);
  return data;
}

std::string identity(const Dict& design) {
  return digest_of(design, 0);
}

std::string provenance(const Dict& design) {
  return digest_of(design, PROVENANCE_STEP);
}

ShareMeta metadata(const Dict& design, std::string_view name, std::string_view author,
                   std::string_view description) {
  const Dict source = design.dict(SOURCE);
  ShareMeta meta{.id = identity(design),
                 .name = clean(name, LONGEST_TITLE),
                 .author = clean(author, LONGEST_TITLE),
                 .description = clean(description, LONGEST_DESCRIPTION, true),
                 .origin = BlueprintRules::origin_of(source)};
  if (meta.origin.id.empty()) return meta;
  const std::string base = source.text("base");
  meta.parent = source.text("parent");
  // Once set, the flag stays through later exports. Otherwise the design counts as unchanged if
  // `base` equals its exact identity or its provenance; source_record() stores the latter, so
  // rounding from saving and loading makes no remix.
  meta.remix = source.flag("remix") || (base != meta.id && base != provenance(design));
  return meta;
}

Bytes pack(const Dict& design, const ShareMeta& meta, ByteView preview) {
  // The asset list is made from the same reduced data that is written, so it names nothing that
  // the file leaves out.
  const Dict data = vehicle_data(design);
  Dict content{{"design", data},
               {"game", RunFacts::version()},
               {"meta", record(meta)},
               {"assets", ShareAssets::of(data)}};
  if (!preview.empty()) content.set("preview", base64(preview));
  const std::optional<std::string> text = Json::write(content);
  // These are the limits that unpack() applies, so a file that could not be read back is not
  // written. The empty result also makes to_code() return an empty text.
  if (!text || text->size() > MAX_PLAIN) return {};
  const Bytes body = compress(*text);
  if (body.size() > MAX_PACKED) return {};
  Bytes file(MAGIC.begin(), MAGIC.end());
  // The digest covers the compressed body, which lets the reader check it before it decompresses
  // anything. MAGIC's 5 bytes and these 32 make up HEADER_SIZE.
  const Bytes digest = Digest::sha256_raw(body);
  file.insert(file.end(), digest.begin(), digest.end());
  file.insert(file.end(), body.begin(), body.end());
  return file;
}

std::string to_code(ByteView file) {
  return file.empty() ? std::string() : std::string(CODE) + base64(file);
}

Dict source_record(const ParsedBlueprint& parsed) {
  const ShareMeta& meta = parsed.meta;
  // A design that names no origin becomes the origin itself. Otherwise the origin is handed on
  // unchanged, while `parent` always moves to the design just imported.
  const ShareOrigin itself{meta.id, meta.name, meta.author};
  return {{"origin", record(meta.origin.id.empty() ? itself : meta.origin)},
          {"parent", meta.id},
          {"author", meta.author},
          {"base", provenance(parsed.design)},
          {"description", meta.description},
          {"remix", meta.remix},
          {"via", parsed.via},
          {"game", parsed.game},
          {"imported_at", Clock::unix_seconds()}};
}

}  // namespace ShareBlueprint
}  // namespace tess
