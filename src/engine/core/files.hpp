#pragma once

// Files of the game live under two roots: the player's folder, which is written,
// and the game data, which is only read. Both give absolute paths, and every
// other function takes such a path:
//
//   auto policy = Files::read_text(Files::data("assets/legal/privacy.txt"));
//   auto error = Files::write(Files::user("notes/first.txt"), text);

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/bytes.hpp"

namespace tess {

enum class FileError {
  NONE,
  MISSING,
  UNREADABLE,    // cannot be opened or read, or does not hold what was asked for
  TOO_LARGE,     // above the caller's limit
  WRITE_FAILED,  // the old file, if any, is untouched
  INVALID,       // the content cannot be written at all
  NO_ROOM,       // on the disk; as WRITE_FAILED
  TAKEN          // another file has that name already
};
const char* describe(FileError error);  // for the log

// What was read, or why not.
template <class T>
struct Loaded {
  T content{};
  FileError error = FileError::NONE;
  explicit operator bool() const { return error == FileError::NONE; }
};

namespace Files {

inline constexpr std::size_t READ_LIMIT = 256u << 20;  // bytes

// ---- The two roots

std::string user(std::string_view path = {});  // "settings.cfg" -> its absolute path
void set_user_folder(std::string folder);      // empty: the default of this device

// The first root that holds the file answers; empty when none does. Cheap: remembered.
std::string data(std::string_view path);
bool has_data(std::string_view path);
void set_data_roots(std::vector<std::string> folders);  // empty: the default of this build
std::vector<std::string> data_roots();

std::string downloads();  // where the player looks for saved files

// ---- Reading

Loaded<Bytes> read(const std::string& path, std::size_t limit = READ_LIMIT);
Loaded<std::string> read_text(const std::string& path, std::size_t limit = READ_LIMIT);  // strict UTF-8

bool exists(const std::string& path);                      // a file
double modified(const std::string& path);                  // Unix seconds, 0 when missing
std::vector<std::string> list(const std::string& folder);  // names of the files and folders in it, sorted

// Another one whenever the file was written anew, by whatever program. All 0 when missing.
struct Edition {
  std::uint64_t file = 0, size = 0;
  std::int64_t written = 0, changed = 0;  // ns
  bool operator==(const Edition&) const = default;
};
Edition edition(const std::string& path);

// ---- Writing

struct WriteOptions {
  std::function<bool(ByteView)> check = {};  // sees what the disk gives back; false refuses
  bool only_new = false;                     // TAKEN rather than replace a file
};

// The only way to replace a file: writes beside it, then renames. Folders are
// made on demand. Until the very last step the old file stays as it was. Devices and pipes
// (/dev/stdout) are written to.
[[nodiscard]] FileError write(const std::string& path, ByteView content, const WriteOptions& options = {});

// For whoever found a file unreadable: the next write() sets it aside as
// "name.damaged" first, so that nothing is lost which a person could still save.
void keep_before_writing(const std::string& path);

// For the start: removes what games left in that folder, and below it, that were killed while they wrote.
void clear_unfinished(const std::string& folder);

// For one game at a time: null while another has that file, which is made on demand and stays empty.
// Given up with the last handle, and however the game ends.
std::shared_ptr<const void> claim(const std::string& path);

// For whoever reads a file to write it changed: other games that ask for a turn in the same folder
// wait until the last handle is gone, though not for ever. Who has one must not ask again.
std::shared_ptr<const void> turn(const std::string& folder);

[[nodiscard]] FileError make_folder(const std::string& folder);
[[nodiscard]] FileError copy(const std::string& from, const std::string& to);
[[nodiscard]] FileError rename(const std::string& from, const std::string& to);  // over an existing file
FileError remove(const std::string& path);  // a file, or a folder with all it holds; fine when missing

}  // namespace Files
}  // namespace tess
