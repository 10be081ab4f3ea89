#pragma once

// The player's archive: vehicles in slots that are numbered from 1, each a design file with
// a picture beside it.
//
//   if (const Library::Added added = Library::add(design, "铁砧"); added.id > 0)
//     thumbnails->request(*Library::read(added.id));
//
// The archive notes its own things in the stored design: `warehouse` {`name`, `summary`,
// `stamp`, `favorite`} and, for shared vehicles, `community_share`. The workshop notes in
// `warehouse_slot` where its design came from; that is never stored.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/files.hpp"
#include "sharing/share_blueprint.hpp"
#include "vehicle/compiler/samples.hpp"

namespace tess::Library {

using Entry = StoredVehicle;

inline constexpr std::size_t LONGEST_NAME = 24;  // characters

std::vector<int> ids();                 // highest first, those that cannot be read too
std::string thumbnail_path(int id);     // where its picture stands, or will stand
std::optional<Entry> read(int id);      // none when missing or unreadable
std::optional<Entry> showcase_entry();  // a ready vehicle among the archive and the samples

// All that can be read, highest first, but without their designs: a file is only read again when it
// was written anew, by whichever game.
std::vector<Entry> list();
void read_ahead(int id);           // what list() tells of it, unless that is known
Entry whole(const Entry& listed);  // with its design; as it is when that cannot be read any more
bool holds(const Dict& design);    // exactly this one, where it came from

// What changes the archive answers INVALID for what it refuses. A file is only replaced by
// one that was read back from the disk.

// A new vehicle has a slot of its own, whatever other games store at the same moment.
struct Added {
  int id = 0;  // none: `error` tells why
  FileError error = FileError::NONE;
};

// These compile the design for its summary, so they take a while. They leave `design` itself alone.
// The picture goes: ask the thumbnail service for a new one. The vehicle is a favourite if
// the design says so in its `warehouse`. Without a name it is "车辆 07".
[[nodiscard]] Added add(const Dict& design, std::string_view name);
// TAKEN when another stamp than `opened` is there: a game has saved it since.
[[nodiscard]] FileError save(int id, const Dict& design, std::string_view name,
                             const std::optional<std::string>& opened = {});
[[nodiscard]] FileError rename(int id, std::string_view name);  // INVALID too when there is no such vehicle
[[nodiscard]] FileError toggle_favorite(int id);
[[nodiscard]] Added duplicate(const Entry& entry);  // with its picture, as "… 副本"
[[nodiscard]] FileError erase(int id);
std::string reason(FileError error);  // for the player: "磁盘空间不足"

// Around what is made of an archived vehicle without being asked for. A game that ends meanwhile leaves a
// mark beside the file. After two in a row the vehicle is left alone, as far as that goes, until it is
// saved anew.
enum class Unasked {
  VIEW,  // its picture, the model behind the main menu
  CHECK  // whether it can fight, and its figures
};
class Attempt {
 public:
  explicit Attempt(int id, Unasked what = Unasked::VIEW);
  ~Attempt();
  Attempt(const Attempt&) = delete;
  Attempt& operator=(const Attempt&) = delete;

 private:
  const std::string mark_;  // none for samples
};
bool left_alone(int id, Unasked what = Unasked::VIEW);

std::string available_name(std::string_view name);  // "Panther · 2" while there is a "panther"

// A shared vehicle becomes one of the player's own, in a slot of its own. Without a name
// it keeps the one that it came with.
struct Imported {
  int id = 0;
  std::string name;
  std::string error;  // for the player; empty when it is stored
};
Imported import_design(const ParsedBlueprint& parsed, std::string_view name);

}  // namespace tess::Library
