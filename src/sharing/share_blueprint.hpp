#pragma once

// Vehicles on their way between players: as a blueprint file (.tmk), as a design code to
// be pasted ("TMK1:…"), in a picture that carries either, or as an old design file.
//
//   const ShareMeta meta = ShareBlueprint::metadata(design, "铁砧", "张三", "");
//   const Bytes file = ShareBlueprint::pack(design, meta);
//   …
//   const ParsedBlueprint parsed = ShareBlueprint::from_bytes(file);
//   if (!parsed.error.empty()) return say(parsed.error);
//
// A blueprint file: "TMK1\n", the SHA-256 digest of what follows, and the vehicle as JSON
// in a zlib stream. Whatever a stranger's file holds is bounded and checked before the
// game's own reader of designs sees it.

#include <string>
#include <string_view>

#include "engine/core/bytes.hpp"
#include "engine/core/value.hpp"
#include "engine/render/image.hpp"
#include "engine/scene/task.hpp"

namespace tess {

// The first of a line of shared designs.
struct ShareOrigin {
  std::string id;  // identity of that design; empty: the design is no descendant of another
  std::string name, author;
};

// What a shared vehicle says about itself.
struct ShareMeta {
  std::string id;  // identity of the design
  std::string name, author, description;
  ShareOrigin origin;
  std::string parent;  // the identity of what this design was imported as, or empty
  bool remix = false;  // changed since
};

struct ParsedBlueprint {
  std::string error;     // for the player; empty when the vehicle has arrived
  bool damaged = false;  // then: bytes are missing or changed

  Dict design;  // as the game stores it, without notes of an archive
  ShareMeta meta;
  std::string game;  // version that wrote it; empty when unknown
  std::string via;   // "蓝图文件", "蓝图图片", "二维码", "设计码" or "旧车辆文件"
  Image image;       // the picture that came with it, or an empty one
};

namespace ShareBlueprint {

inline constexpr int FORMAT = 1;
inline constexpr std::string_view MAGIC = "TMK1\n", CODE = "TMK1:";
inline constexpr std::string_view SOURCE = "community_share";  // where designs keep their source_record()
inline constexpr std::size_t MAX_PLAIN = 8u << 20;             // bytes of the JSON text
inline constexpr std::size_t MAX_PACKED = 2u << 20;            // and of what it is packed into
inline constexpr std::size_t HEADER_SIZE = 37;
inline constexpr std::size_t MAX_FILE = 40u << 20;  // of any file that is read or written
inline constexpr std::size_t LONGEST_TITLE = 24, LONGEST_DESCRIPTION = 180;  // characters

// ---- Texts

// Without control characters, and without those that turn the direction of writing.
std::string clean(std::string_view text, std::size_t limit, bool multiline = false);
std::string file_stem(std::string_view name);  // a safe name for files
std::string credit(const ShareOrigin& origin, std::string_view author, bool remix);
std::string attribution(const Dict& source);  // of a source_record(); empty for the player's own designs

// ---- Out

Dict vehicle_data(const Dict& design);  // the vehicle itself, without notes of the archive; shares its values
std::string identity(const Dict& design);    // equal for equal vehicles
std::string provenance(const Dict& design);  // the same, but blind to rounding
ShareMeta metadata(const Dict& design, std::string_view name, std::string_view author,
                   std::string_view description);
Bytes pack(const Dict& design, const ShareMeta& meta, ByteView preview = {});  // a PNG; empty: too large
std::string to_code(ByteView file);                                            // empty for nothing

// ---- In

ParsedBlueprint from_code(std::string_view text, std::string_view via = "设计码");
ParsedBlueprint from_bytes(ByteView file);  // of any kind
// A picture may have to be searched for a QR code: that takes a while and happens beside the game.
TaskOf<ParsedBlueprint> from_file(Object& owner, std::string path);
// Whether a stranger's vehicle holds only finite numbers, short texts, no paths and no deep nesting.
bool is_sound(const Dict& vehicle);
Dict source_record(const ParsedBlueprint& parsed);

}  // namespace ShareBlueprint
}  // namespace tess
