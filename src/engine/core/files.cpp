/*
 * Finds the game's files under a user folder and a list of data roots, and reads and writes whole
 * files with failures returned as FileError. The folders, the remembered lookups and the paths
 * marked as damaged share one State behind a mutex. A write goes to a temporary file beside the
 * target, is flushed, read back if a check is given, and only then renamed into place, while
 * streams are written directly. Locks between processes live in shared handles, which close their
 * descriptor with the last owner.
 */
#include "engine/core/files.hpp"

#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <mutex>
#include <set>
#include <utility>

#include "engine/core/text.hpp"

namespace fs = std::filesystem;

namespace tess {
namespace {

// Guarded, since loaders on worker threads ask for data paths too.
struct State {
  std::mutex guard;
  std::string user_folder;
  std::vector<std::string> roots;
  std::map<std::string, std::string, std::less<>> found;  // data path -> absolute path, empty = missing
  std::set<std::string> damaged;                          // to be set aside by the next write()
};

State& state() {
  static State only;
  return only;
}

std::string environment(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

std::string joined(std::string_view folder, std::string_view path) {
  std::string result(folder);
  if (!path.empty()) (result += '/') += path;
  return result;
}

// Works on the text alone: dots are resolved without following links, and the path need not exist.
// Trailing slashes go, since joined() puts in its own, but a lone "/" stays.
std::string absolute(const std::string& path) {
  std::error_code error;
  const fs::path full = fs::absolute(path, error).lexically_normal();
  std::string result = error ? path : full.string();
  while (result.size() > 1 && result.back() == '/') result.pop_back();
  return result;
}

std::string home() {
  const std::string folder = environment("HOME");
  return folder.empty() ? "/tmp" : folder;
}

std::string default_user_folder() {
  if (const std::string folder = environment("TESSMARK_USER"); !folder.empty()) return absolute(folder);
  const std::string shared = environment("XDG_DATA_HOME");
  // A relative XDG_DATA_HOME is passed over, as the result would depend on where the program was
  // started.
  return (shared.starts_with('/') ? shared : home() + "/.local/share") + "/tessmark";
}

// Set by hand, beside the installed program, or where this build was made.
std::vector<std::string> default_roots() {
  std::vector<std::string> result;
  const auto add = [&](std::string_view folder) {
    if (!folder.empty()) result.push_back(absolute(std::string(folder)));
  };
  // Folders named here replace the other sources altogether; they are not searched in addition.
  const std::string wanted = environment("TESSMARK_DATA");
  for (const std::string_view folder : Text::split(wanted, ":")) add(folder);
  if (!result.empty()) return result;

  std::error_code error;
  const fs::path program = fs::read_symlink("/proc/self/exe", error);
  // A program at /opt/game/bin/play gives /opt/game/share/tessmark, which counts only when it has
  // an "assets" folder in it.
  const fs::path installed = program.parent_path().parent_path() / "share/tessmark";
  if (!error && fs::is_directory(installed / "assets", error)) return {installed.string()};
  for (const std::string_view folder : Text::split(TESSMARK_DATA_ROOTS, ":")) add(folder);
  return result;
}

// The caller must hold state().guard, and must not use the reference after letting go of it. An
// empty list means "not set yet", so setting no roots brings the defaults back at the next call.
const std::vector<std::string>& current_roots() {
  if (state().roots.empty()) state().roots = default_roots();
  return state().roots;
}

bool is_file(const std::string& path) {
  struct stat facts;
  return !path.empty() && stat(path.c_str(), &facts) == 0 && S_ISREG(facts.st_mode);
}

// Reads errno, so it must come directly after the call that failed. ENOTDIR counts as missing too:
// part of the path is a file where a folder would have to be.
FileError reading_error() {
  return errno == ENOENT || errno == ENOTDIR ? FileError::MISSING : FileError::UNREADABLE;
}

// Sole owner of a file descriptor. It cannot be copied, since two owners would close the same
// number twice, and by then it might belong to another file.
class Descriptor {
 public:
  explicit Descriptor(int number) : number_(number) {}
  ~Descriptor() { close(); }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  int number() const { return number_; }
  bool opened() const { return number_ >= 0; }
  bool close() {
    // The number is given up before closing, so the destructor does nothing after an explicit
    // close(). Writers look at the result because some file systems report a failed write only
    // here.
    const int number = std::exchange(number_, -1);
    return number < 0 || ::close(number) == 0;
  }

 private:
  int number_;
};

template <class Content>
Loaded<Content> read_whole(const std::string& path, std::size_t limit) {
  if (path.empty()) return {{}, FileError::MISSING};
  const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file.opened()) return {{}, reading_error()};
  struct stat facts;
  if (fstat(file.number(), &facts) != 0 || S_ISDIR(facts.st_mode)) return {{}, FileError::UNREADABLE};

  // The size is a hint only: a file may grow meanwhile, and devices have none.
  Content content;
  const auto expected = std::size_t(std::max<off_t>(facts.st_size, 0));
  if (expected > limit) return {{}, FileError::TOO_LARGE};
  // One byte more than expected leaves room for the read that finds the end. For a file of 10
  // bytes the buffer has 11: the first read brings 10, the second asks for 1 and gets 0, and
  // nothing had to grow.
  content.resize(expected + 1);
  std::size_t filled = 0;
  while (true) {
    // A full buffer must grow before the next read, because asking for 0 bytes would return 0 and
    // look like the end of the file.
    if (filled == content.size()) content.resize(filled + std::max<std::size_t>(filled / 2, 65536));
    const ssize_t got = ::read(file.number(), content.data() + filled, content.size() - filled);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return {{}, FileError::UNREADABLE};
    filled += std::size_t(got);
    // Checked again after each read, as the size reported earlier may have been 0 or out of date.
    // Content of exactly the limit still passes.
    if (filled > limit) return {{}, FileError::TOO_LARGE};
    if (got == 0) break;
  }
  content.resize(filled);
  return {std::move(content), FileError::NONE};
}

// The system may take only part of the content at a time, so the rest is offered again. A write
// that takes nothing counts as failed, or the loop might never end.
bool write_all(int file, ByteView content) {
  while (!content.empty()) {
    const ssize_t wrote = ::write(file, content.data(), content.size());
    if (wrote < 0 && errno == EINTR) continue;
    if (wrote <= 0) return false;
    content = ByteView(content.subspan(std::size_t(wrote)));
  }
  return true;
}

FileError writing_error(int cause) {
  return cause == ENOSPC || cause == EDQUOT || cause == EFBIG ? FileError::NO_ROOM : FileError::WRITE_FAILED;
}

// The content under its final name or not at all, once fsync() has answered.
FileError write_new(const std::string& path, ByteView content) {
  Descriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644));
  // The flush has to come before the caller's rename, or after a power cut the final name could
  // stand for content that never reached the disk. The chain stops at the first step that fails,
  // so errno still tells of that step.
  const bool written =
      file.opened() && write_all(file.number(), content) && fsync(file.number()) == 0 && file.close();
  return written ? FileError::NONE : writing_error(errno);
}

// What is being written is called "NAME.PROCESS.tmp": two games may save at the same moment.
constexpr std::string_view UNFINISHED = ".tmp";

// For "a.cfg.4711.tmp" the suffix is cut off and 4711, after the last dot, is taken as the
// process. Our own number counts as left over as well, from an earlier process that had it, so
// clear_unfinished() must run before this process writes in that folder.
bool left_unfinished(std::string_view name) {
  if (!name.ends_with(UNFINISHED)) return false;
  name.remove_suffix(UNFINISHED.size());
  const std::size_t dot = name.rfind('.');
  const std::optional<std::int64_t> process =
      dot == name.npos ? std::nullopt : Text::to_whole(name.substr(dot + 1));
  if (!process || *process <= 0) return false;
  // Signal 0 only asks whether the process exists. Any error but ESRCH, such as a lack of
  // permission, means that it may be alive, and its file stays.
  return *process == getpid() || (kill(pid_t(*process), 0) != 0 && errno == ESRCH);
}

// Of several games that do this at once with one name, one succeeds.
FileError rename_to_new(const std::string& from, const std::string& to) {
  // Checking for the name and taking it are one step here. A separate look beforehand would leave
  // a gap in which another game could take it.
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return FileError::NONE;
  if (errno == EINVAL || errno == ENOSYS) {  // not on this disk: an empty file takes the name first
    // O_EXCL lets only one process create the name; the others get EEXIST, which becomes TAKEN
    // below. The winner then renames over its own empty file, and removes that again if the rename
    // fails.
    const Descriptor empty(open(to.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644));
    if (empty.opened() && ::rename(from.c_str(), to.c_str()) == 0) return FileError::NONE;
    if (empty.opened()) return unlink(to.c_str()), FileError::WRITE_FAILED;
  }
  return errno == EEXIST ? FileError::TAKEN : writing_error(errno);
}

// A device or a pipe, or what the system has open (/dev/stdout): nothing to replace by renaming.
bool is_stream(const std::string& path) {
  struct stat facts;
  if (stat(path.c_str(), &facts) != 0) return false;
  if (!S_ISREG(facts.st_mode)) return !S_ISDIR(facts.st_mode);
  // With output redirected to a file, stat() follows /dev/stdout to a regular file, and only
  // lstat() shows the link. Renaming over it would replace the link and leave the redirected file
  // without the content.
  return (path.starts_with("/dev/") || path.starts_with("/proc/")) && lstat(path.c_str(), &facts) == 0 &&
         S_ISLNK(facts.st_mode);
}

FileError write_stream(const std::string& path, ByteView content) {
  // Appends, so that what a redirected output already holds is not overwritten. There is no
  // fsync(), which pipes refuse.
  Descriptor stream(open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC));
  const bool written = stream.opened() && write_all(stream.number(), content) && stream.close();
  return written ? FileError::NONE : FileError::WRITE_FAILED;
}

// A second name for the old file, so that it survives the rename over the first.
bool set_aside(const std::string& path) {
  for (int number = 1; number < 100; ++number) {
    const std::string name = path + ".damaged" + (number > 1 ? std::to_string(number) : "");
    // link() never replaces an existing name, so earlier damaged copies survive and the next
    // number is tried: ".damaged", ".damaged2" and on to ".damaged99". If the file itself is gone
    // there is nothing to keep, which counts as success.
    if (link(path.c_str(), name.c_str()) == 0 || errno == ENOENT) return true;
    if (errno == EEXIST) continue;
    std::error_code error;  // a file system without links
    return fs::copy_file(path, name, error);
  }
  return true;  // a hundred damaged ones are enough to look at
}

// A folder that is missing or cannot be read gives an empty list, and an error on the way ends the
// list early. The order is whatever the file system gives; list() sorts it.
std::vector<std::string> names_in(const std::string& folder) {
  std::vector<std::string> names;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    names.push_back(entry->path().filename().string());
  return names;
}

}  // namespace

const char* describe(FileError error) {
  switch (error) {
    case FileError::NONE:
      return "done";
    case FileError::MISSING:
      return "the file is missing";
    case FileError::UNREADABLE:
      return "the file cannot be read";
    case FileError::TOO_LARGE:
      return "the file is too large";
    case FileError::WRITE_FAILED:
      return "the file cannot be written";
    case FileError::INVALID:
      return "the content cannot be written";
    case FileError::NO_ROOM:
      return "the disk is full";
    case FileError::TAKEN:
      return "the name is taken";
  }
  // Reached only by a value outside the enum. Without a default case, compilers can warn when a
  // new error has no text.
  return "";
}

namespace Files {

// ---- The two roots

std::string user(std::string_view path) {
  const std::lock_guard lock(state().guard);
  if (state().user_folder.empty()) state().user_folder = default_user_folder();
  return joined(state().user_folder, path);
}

void set_user_folder(std::string folder) {
  const std::lock_guard lock(state().guard);
  // An empty name is stored as it is, and the next user() then works out the default.
  state().user_folder = folder.empty() ? "" : absolute(folder);
}

std::string data(std::string_view path) {
  const std::lock_guard lock(state().guard);
  if (const auto known = state().found.find(path); known != state().found.end()) return known->second;
  std::string result;
  for (const std::string& root : current_roots()) {
    result = joined(root, path);
    if (is_file(result)) break;
    result.clear();
  }
  // Misses are remembered too, as an empty path. A file that appears in a root later is therefore
  // not found until set_data_roots() clears the map.
  state().found.emplace(path, result);
  return result;
}

bool has_data(std::string_view path) {
  return !data(path).empty();
}

void set_data_roots(std::vector<std::string> folders) {
  const std::lock_guard lock(state().guard);
  for (std::string& folder : folders) folder = absolute(folder);
  state().roots = std::move(folders);
  // The remembered paths point into the old roots and would otherwise go on answering.
  state().found.clear();
}

std::vector<std::string> data_roots() {
  const std::lock_guard lock(state().guard);
  return current_roots();
}

std::string downloads() {
  std::error_code error;
  // The desktop's own note of the folder: XDG_DOWNLOAD_DIR="$HOME/Downloads"
  const std::string settings = environment("XDG_CONFIG_HOME");
  const Loaded<std::string> note =
      read_text((settings.empty() ? home() + "/.config" : settings) + "/user-dirs.dirs", 65536);
  // When the note cannot be read its content is empty, no line matches, and the usual folder below
  // is tried.
  for (std::string_view line : Text::split(note.content, "\n")) {
    line = Text::trim(line);
    constexpr std::string_view KEY = "XDG_DOWNLOAD_DIR=\"";
    // The key ends in a quote itself, so a line holding just the key passes both text tests. The
    // length test drops it, as the length computed below would otherwise wrap around below zero.
    if (!line.starts_with(KEY) || !line.ends_with('"') || line.size() <= KEY.size()) continue;
    const std::string folder =
        Text::replace(line.substr(KEY.size(), line.size() - KEY.size() - 1), "$HOME", home());
    if (folder.starts_with('/') && fs::is_directory(folder, error)) return folder;
  }
  const std::string usual = home() + "/Downloads";
  return fs::is_directory(usual, error) ? usual : home();
}

// ---- Reading

Loaded<Bytes> read(const std::string& path, std::size_t limit) {
  return read_whole<Bytes>(path, limit);
}

Loaded<std::string> read_text(const std::string& path, std::size_t limit) {
  // The limit applies to the raw bytes, before they are checked as UTF-8.
  Loaded<std::string> file = read_whole<std::string>(path, limit);
  if (!file) return file;
  std::optional<std::string> text = Text::from_utf8(file.content);
  if (!text) return {{}, FileError::UNREADABLE};
  return {std::move(*text), FileError::NONE};
}

bool exists(const std::string& path) {
  return is_file(path);
}

double modified(const std::string& path) {
  struct stat facts;
  if (stat(path.c_str(), &facts) != 0) return 0;
  return double(facts.st_mtim.tv_sec) + double(facts.st_mtim.tv_nsec) * 1e-9;
}

Edition edition(const std::string& path) {
  struct stat facts;
  if (stat(path.c_str(), &facts) != 0) return {};
  const auto ns = [](const timespec& time) {
    return std::int64_t(time.tv_sec) * 1'000'000'000 + time.tv_nsec;
  };
  return {facts.st_ino, std::uint64_t(facts.st_size), ns(facts.st_mtim), ns(facts.st_ctim)};
}

std::vector<std::string> list(const std::string& folder) {
  std::vector<std::string> names = names_in(folder);
  std::sort(names.begin(), names.end());
  return names;
}

// ---- Writing

FileError write(const std::string& path, ByteView content, const WriteOptions& options) {
  if (is_stream(path)) return write_stream(path, content);
  const std::string folder = fs::path(path).parent_path().string();
  if (const FileError error = make_folder(folder); error != FileError::NONE) return error;
  // The temporary file must be in the same folder, because a rename works only within one file
  // system. The process number keeps two games from writing into the same one.
  const std::string temporary = path + "." + std::to_string(getpid()) + std::string(UNFINISHED);
  const auto prepare = [&] {
    const FileError error = write_new(temporary, content);
    if (error != FileError::NONE || !options.check) return error;
    // Reads under the default READ_LIMIT, so with a check given, content above that limit is
    // refused.
    const Loaded<Bytes> written = read(temporary);
    return written && options.check(written.content) ? FileError::NONE : FileError::WRITE_FAILED;
  };
  if (const FileError error = prepare(); error != FileError::NONE) {
    remove(temporary);
    return error;
  }

  bool keep;
  {
    const std::lock_guard lock(state().guard);
    // With only_new no file is replaced, so there is nothing to set aside. The lock covers just
    // this lookup, not the slow work on the disk that follows.
    keep = !options.only_new && state().damaged.contains(path);
  }
  // If the damaged file cannot be kept, the write is given up, as the rename would destroy the
  // only copy.
  if (keep && !set_aside(path)) {
    remove(temporary);
    return FileError::WRITE_FAILED;
  }
  const FileError error = options.only_new ? rename_to_new(temporary, path) : rename(temporary, path);
  if (error != FileError::NONE) remove(temporary);
  // The mark goes only after the file was really replaced; a failed write leaves it for the next
  // try.
  if (keep && error == FileError::NONE) {
    const std::lock_guard lock(state().guard);
    state().damaged.erase(path);
  }
  return error;
}

void keep_before_writing(const std::string& path) {
  const std::lock_guard lock(state().guard);
  // Paths are compared as text, so write() must be given exactly the same spelling for the mark to
  // take effect.
  state().damaged.insert(path);
}

void clear_unfinished(const std::string& folder) {
  std::error_code error;
  for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error))
    if (left_unfinished(entry->path().filename().string())) remove(entry->path().string());
}

std::shared_ptr<const void> claim(const std::string& path) {
  if (make_folder(fs::path(path).parent_path().string()) != FileError::NONE) return nullptr;
  // O_CLOEXEC keeps programs started by the game from inheriting the descriptor, which would hold
  // the lock after the game has ended.
  int opened = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
  if (opened < 0) opened = open(path.c_str(), O_RDONLY | O_CLOEXEC);  // where nothing can be written
  auto file = std::make_shared<Descriptor>(opened);
  if (!file->opened()) return nullptr;
  // Where files cannot be locked nobody else has it either, as far as can be told.
  if (flock(file->number(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) return nullptr;
  // The pointer to void still runs Descriptor's destructor with the last handle, and closing the
  // file releases the lock.
  return file;
}

std::shared_ptr<const void> turn(const std::string& folder) {
  constexpr int PATIENCE = 400;  // times 5 ms
  auto place = std::make_shared<Descriptor>(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  // Waits at most 400 times 5 ms, about 2 s, and then goes on without the lock, so a turn is a
  // courtesy and no guarantee. A second request from the same process opens the folder anew, and
  // flock() treats that as a stranger: it would wait for itself. A folder that cannot be opened
  // ends the loop at once.
  for (int i = 0; i < PATIENCE && flock(place->number(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; ++i)
    usleep(5000);
  return place;
}

FileError make_folder(const std::string& folder) {
  std::error_code error;
  // An empty name, the parent of a bare file name, means the current folder and needs nothing
  // made. Folders that exist already are no error.
  if (!folder.empty()) fs::create_directories(folder, error);
  return error ? writing_error(error.value()) : FileError::NONE;
}

FileError copy(const std::string& from, const std::string& to) {
  // Takes files of any size, though the whole content is in memory meanwhile. Going through
  // write() means that the target is replaced in one step here too.
  const Loaded<Bytes> file = read(from, SIZE_MAX);
  return file ? write(to, file.content) : file.error;
}

FileError rename(const std::string& from, const std::string& to) {
  if (::rename(from.c_str(), to.c_str()) == 0) return FileError::NONE;
  return exists(from) ? FileError::WRITE_FAILED : FileError::MISSING;
}

FileError remove(const std::string& path) {
  std::error_code error;
  fs::remove_all(path, error);
  return error ? FileError::WRITE_FAILED : FileError::NONE;
}

}  // namespace Files
}  // namespace tess
