// Reads vehicles that strangers have sent.

#include <algorithm>
#include <chrono>
#include <cmath>

#include "engine/core/compress.hpp"
#include "engine/core/digest.hpp"
#include "engine/core/json.hpp"
#include "engine/core/text.hpp"
#include "engine/system/workers.hpp"
#include "sharing/blueprint_rules.hpp"
#include "sharing/share_assets.hpp"
#include "sharing/share_png.hpp"
#include "vehicle/compiler/burden.hpp"
#include "vehicle/compiler/design.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess::ShareBlueprint {

namespace {

constexpr std::size_t LONGEST_FILE = MAX_PACKED + HEADER_SIZE;
// Base64 takes 4 characters for every 3 bytes. The longest file, 2097189 bytes, needs 2796252
// characters; this allows 2796265.
constexpr std::size_t LONGEST_BASE64 = 4 * ((MAX_PACKED + 40) / 3 + 1) + 5;
constexpr std::size_t LONGEST_CODE = LONGEST_BASE64 + 16384;  // with line breaks and spaces
constexpr std::size_t LONGEST_PREVIEW = 768 * 1024;           // in Base64
constexpr std::size_t LONGEST_GAME = 32;                      // characters, of its version
constexpr std::chrono::seconds LONGEST_SEARCH{10};            // for a QR code in a picture
constexpr std::string_view BROKEN_CODE = "设计码不完整，请重新复制或使用蓝图文件。";

ParsedBlueprint failure(std::string_view message, bool damaged = false) {
  ParsedBlueprint result;
  result.error = message;
  result.damaged = damaged;
  return result;
}

// ---- Values of a design

constexpr int DEEPEST = 24;
constexpr std::size_t LONGEST_KEY = 72, LONGEST_TEXT = 256;
constexpr double LARGEST = 1e9;
constexpr std::size_t MOST_VALUES = 1'000'000;  // a vehicle writes ten bytes for each, so none has more

// What could lead to a file or a server when it is taken for the place of one.
bool is_path(std::string_view text) {
  // "C:\x" is caught by its backslash and "C:/x" by the last test. A slash inside a text, as in
  // "a/b", is allowed.
  return text.find("://") != std::string_view::npos || text.starts_with('/') ||
         text.find('\\') != std::string_view::npos || Text::part(text, 1, 2) == ":/";
}

// `left`: so many more values the vehicle may have.
bool is_sound_value(const Value& value, int depth, bool free_text, std::size_t& left) {
  // The budget is one counter for the whole walk, passed by reference. Containers use it up as
  // well as what they hold, so many empty lists cannot get round it.
  if (left == 0) return false;
  --left;
  switch (value.kind()) {
    case Kind::NONE:
    case Kind::BOOL:
      return true;
    case Kind::WHOLE:
    case Kind::REAL:
      // NaN and infinity fail the comparison too, as neither is below the limit.
      return value.is_number() && std::abs(value.real()) < LARGEST;
    case Kind::TEXT: {
      const std::string& text = value.as<std::string>();
      return Text::length(text) <= LONGEST_TEXT && (free_text || !is_path(text));
    }
    case Kind::ARRAY:
      // The vehicle itself has depth 0, so containers are accepted down to depth 24 and plain
      // values one level further. This also bounds the recursion.
      return depth <= DEEPEST && std::ranges::all_of(value.array(), [&](const Value& item) {
               return is_sound_value(item, depth + 1, free_text, left);
             });
    case Kind::DICT:
      // The key directly above a value decides whether it may look like a path: names and purposes
      // are free text. Lists pass the permission on to their items, while a dictionary decides
      // anew for each key.
      return depth <= DEEPEST && std::ranges::all_of(value.dict(), [&](const Dict::Entry& entry) {
               const std::string& key = entry.key.text();
               return Text::length(key) <= LONGEST_KEY &&
                      is_sound_value(entry.value, depth + 1, key == "name" || key == "purpose", left);
             });
    default:
      return false;
  }
}

// ---- Contents

struct Content {
  Dict design, meta;
  std::string game, via;
  Value assets;
  Bytes preview;
  bool old_file = false;  // of the archive; may hold what vehicles are not made of
};

ShareMeta meta_of(const Dict& stated, const Dict& design) {
  // The id is computed from the decoded design; one stated in the file is ignored. Texts are
  // cleaned again here, since the writer's cleaning cannot be relied upon.
  ShareMeta meta{.id = identity(design),
                 .name = clean(stated.text("name"), LONGEST_TITLE),
                 .author = clean(stated.text("author"), LONGEST_TITLE),
                 .description = clean(stated.text("description"), LONGEST_DESCRIPTION, true),
                 .origin = BlueprintRules::origin_of(stated),
                 .parent = stated.text("parent"),
                 .remix = stated.flag("remix")};
  if (meta.name.empty()) meta.name = "导入车辆";
  if (!BlueprintRules::is_identity(meta.parent)) meta.parent.clear();
  return meta;
}

ParsedBlueprint prepare(const Content& content) {
  // Every container ends up here, and the order of checks matters. The version comes first, so
  // that a newer design leads to advice to update instead of a complaint about its fields.
  // Soundness and assets are checked before Design::decode() sees the data.
  const Value& version = content.design["version"];
  if (!version.is_whole() || version.whole() < 1) return failure("缺少有效的车辆设计版本。");
  if (version.whole() > Design::VERSION)
    return failure(Text::format("此车辆使用设计格式 %d。请更新游戏后再导入。", version.whole()));
  const Dict data = vehicle_data(content.design);
  // vehicle_data() copies known fields only, so a smaller result means that the file had others.
  // Old files are excused, as they may carry archive notes.
  if (!content.old_file && data.size() != content.design.size())
    return failure("蓝图包含当前游戏无法识别的车辆字段。请更新游戏。");
  if (!is_sound(data)) return failure("车辆设计包含无效数值、路径或结构。");
  if (const std::string lacking = ShareAssets::missing(data, content.assets); !lacking.empty())
    return failure(lacking);
  ParsedBlueprint parsed{.design = Design::decode(data), .game = content.game, .via = content.via};
  if (parsed.design.empty()) return failure("当前游戏无法还原该结构或部件。请更新游戏或重新导出完整蓝图。");
  if (const std::optional<Issue> overload = Design::overload(parsed.design)) return failure(overload->text);
  // Taken after decoding, so the identity is that of the design as this game stores it.
  parsed.meta = meta_of(content.meta, parsed.design);
  parsed.image = SharePng::preview(content.preview);
  return parsed;
}

// ---- Containers

ParsedBlueprint unpack(ByteView file, std::string_view via) {
  const std::string_view chars = file.chars();
  // A file that starts with "TMK" but not with the full mark is taken for another format, not for
  // damage. For "TMK2\n" from_code() therefore keeps this message instead of calling the code
  // incomplete.
  if (!chars.starts_with(MAGIC))
    return failure("蓝图格式不受支持，请确认文件完整或更新游戏。", !chars.starts_with("TMK"));
  // A header with no body is refused as well. The two subspans below need this check, as they cut
  // at HEADER_SIZE.
  if (file.size() <= HEADER_SIZE || file.size() > LONGEST_FILE)
    return failure("蓝图数据不完整或超过读取上限。", true);
  const ByteView body = file.subspan(HEADER_SIZE);
  if (!std::ranges::equal(Digest::sha256_raw(body), file.subspan(MAGIC.size(), HEADER_SIZE - MAGIC.size())))
    return failure("蓝图内容不完整或已损坏。", true);
  const std::optional<Bytes> plain = decompress(body, MAX_PLAIN);
  if (!plain || plain->empty()) return failure("蓝图解压失败或解压后超过 8 MiB。", true);

  // Text that is not JSON becomes an empty dictionary here and fails the next check, so it needs
  // no message of its own.
  const Dict content = Json::parse(ByteView(*plain).chars(), MAX_PLAIN).value_or(Value()).dict();
  if (!content["design"].is_dict() || !content["meta"].is_dict()) return failure("蓝图数据结构不完整。");
  // The picture is optional: if it is too long or not valid Base64, it is dropped and the vehicle
  // still arrives. 768 KiB of Base64 hold 576 KiB of picture.
  const std::string preview = content.text("preview");
  return prepare(
      {.design = content.dict("design"),
       .meta = content.dict("meta"),
       .game = clean(content.text("game"), LONGEST_GAME),
       .via = std::string(via),
       .assets = content["assets"],
       .preview = preview.size() <= LONGEST_PREVIEW ? from_base64(preview).value_or(Bytes()) : Bytes()});
}

ParsedBlueprint from_qr(std::string_view code) {
  if (!code.empty()) return from_code(code, "二维码");
  return failure("这张图片不包含车辆蓝图。请使用原始 PNG、完整设计二维码或 .tmk 文件。");
}

// Nothing when only its pixels can tell.
std::optional<ParsedBlueprint> carried_by(ByteView picture) {
  // An extraction error is final. Only a picture with neither error nor blueprint yields nothing,
  // which sends the caller on to the QR search.
  const auto [blueprint, error] = SharePng::extract(picture, LONGEST_FILE);
  if (!error.empty()) return failure(error);
  if (!blueprint.empty()) return unpack(blueprint, "蓝图图片");
  return {};
}

ParsedBlueprint from_old_file(const Dict& design) {
  // The empty asset list satisfies missing(), which wants a dictionary; the ids that the design
  // itself uses are still looked up.
  const std::string name = clean(design.dict("warehouse").text("name"), LONGEST_TITLE);
  return prepare(
      {.design = design, .meta = {{"name", name}}, .via = "旧车辆文件", .assets = Dict(), .old_file = true});
}

}  // namespace

bool is_sound(const Dict& vehicle) {
  std::size_t left = MOST_VALUES;
  return is_sound_value(vehicle, 0, false, left);
}

ParsedBlueprint from_code(std::string_view text, std::string_view via) {
  if (Text::length(text) > LONGEST_CODE) return failure("设计码太大，请改用原始蓝图文件。");
  std::string code(Text::trim(text));
  // Messengers and editors may break a long code into lines, so white space is removed throughout,
  // not only at the ends. The length checks below count what remains.
  std::erase_if(code, [](char c) { return c == '\n' || c == '\r' || c == '\t' || c == ' '; });
  if (!code.starts_with(CODE)) return failure("无法识别设计码。请粘贴以 TMK1: 开头的完整内容。");
  const std::string_view packed = std::string_view(code).substr(CODE.size());
  if (packed.empty() || packed.size() % 4 != 0 || packed.size() > LONGEST_BASE64) return failure(BROKEN_CODE);
  const std::optional<Bytes> file = from_base64(packed);
  if (!file) return failure("设计码不完整或含有无效字符。");
  ParsedBlueprint parsed = unpack(*file, via);
  // Messages about damage speak of a file, so they are replaced by one about the code. Other
  // failures, such as a lacking asset, pass through.
  return parsed.damaged ? failure(BROKEN_CODE) : parsed;
}

ParsedBlueprint from_bytes(ByteView file) {
  const std::string_view start = file.chars().substr(0, MAGIC.size());
  // Four of the five bytes are compared, so "TMK2\n" also reaches unpack() and its message about
  // the format. A pasted "TMK1:" has no line break there and is treated as text further down.
  if (start.size() == MAGIC.size() && start.starts_with("TMK") && start.ends_with('\n'))
    return unpack(file, "蓝图文件");
  if (SharePng::is_png(file)) {
    const std::optional<ParsedBlueprint> carried = carried_by(file);
    return carried ? *carried : from_qr(SharePng::read_qr(file));
  }
  // Larger files cannot be a valid code and are not converted to text. Bytes that are not UTF-8
  // become an empty text and end at the last message.
  if (file.size() <= LONGEST_CODE) {
    const std::string text = Text::from_utf8(file.chars()).value_or("");
    const std::string_view tidy = Text::trim(text);
    if (tidy.starts_with(CODE)) return from_code(tidy);
    const Dict design =
        tidy.starts_with('{') ? Json::parse(tidy, MAX_PLAIN).value_or(Value()).dict() : Dict();
    if (design.has("version") && design.has("hull")) return from_old_file(design);
  }
  return failure("无法识别文件。可导入 .tmk、设计码 TXT、原始蓝图 PNG 或旧车辆 JSON。");
}

TaskOf<ParsedBlueprint> from_file(Object& owner, std::string path) {
  // Only the QR search is handed to a worker. Other files, and pictures that carry a blueprint in
  // their data, are finished before that.
  const Loaded<Bytes> file = Files::read(path, MAX_FILE);
  if (file.error == FileError::TOO_LARGE || (file && file.content.empty()))
    co_return failure("选中的文件为空或超过 40 MiB。");
  if (!file) co_return failure("无法打开选中的文件。");
  if (!SharePng::is_png(file.content)) co_return from_bytes(file.content);
  if (const std::optional<ParsedBlueprint> carried = carried_by(file.content)) co_return *carried;
  // Who waits for it may go, or take another file.
  const auto waits = std::make_shared<const bool>(true);
  // The search may outlive this coroutine, so it holds its own copy of the picture and only a weak
  // pointer to `waits`. When the coroutine is destroyed, `waits` goes with it and the search is
  // told to stop, as it is after ten seconds.
  const auto search = [picture = file.content, waits = std::weak_ptr(waits)] {
    const auto end = std::chrono::steady_clock::now() + LONGEST_SEARCH;
    return SharePng::read_qr(picture,
                             [&] { return !waits.expired() && std::chrono::steady_clock::now() < end; });
  };
  co_return from_qr((co_await Workers::result(owner, search)).value_or(""));
}

}  // namespace tess::ShareBlueprint
