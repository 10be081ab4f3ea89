/*
 * Keeps vehicles as numbered slot files and answers lists from a cache in memory, known(), which
 * is keyed by file path and checked against each file's edition. Designs given to add() and save()
 * pass through for_storing(), which decodes them and renews their notes, and then store(), which
 * drops the cached entry and writes. Whatever changes a slot holds turn() from its first look at
 * the files until the write. Pictures and attempt marks stand beside the slot files and go when a
 * slot gets other content.
 */
#include "sharing/library.hpp"

#include <algorithm>
#include <fstream>
#include <functional>
#include <map>
#include <set>

#include "engine/core/clock.hpp"
#include "engine/core/random.hpp"
#include "engine/core/text.hpp"
#include "vehicle/compiler/compiler.hpp"
#include "vehicle/compiler/storage.hpp"

namespace tess::Library {

namespace {

constexpr int LAST_ID = 999'999'999;  // line-ups hold no higher ones

// What lists show, by file. A thousand designs would take 200 MB.
struct Known {
  Files::Edition edition;
  std::optional<Entry> entry;  // without its design; none when it cannot be read
};
std::map<std::string, Known>& known() {
  static std::map<std::string, Known> files;
  return files;
}

// Drops the cached entry whatever the outcome, so the next lookup reads the file again.
FileError store(int id, const Dict& design, const Files::WriteOptions& options = {}) {
  known().erase(Design::slot_file(id));
  return Design::save_slot(id, design, options);
}

// Other games wait meanwhile with what they change.
std::shared_ptr<const void> turn() {
  return Files::turn(Files::user(Design::SLOT_DIR));
}

// ids() comes highest first, so this is normally the highest id plus one: {5, 2} gives 6, not the
// gap at 3. Once LAST_ID is taken, the highest gap beneath it is used: {999999999, 7} gives 8. The
// sum is 64 bits wide because a file name may carry the largest int.
int next_id() {
  int above = LAST_ID + 1;
  for (const int id : ids()) {
    if (id + std::int64_t(1) < above) return id + 1;
    above = std::min(above, id);
  }
  return 1;
}

// None if it is damaged, so that it is drawn anew.
std::string picture_of(int id) {
  constexpr std::string_view END{"IEND\xAE\x42\x60\x82"};  // of every PNG
  const std::string picture = thumbnail_path(id);
  std::ifstream file(picture, std::ios::binary);
  std::string end(END.size(), ' ');
  // On a missing file or one shorter than eight bytes the seek fails, `end` keeps its spaces and
  // the picture counts as damaged.
  file.seekg(-std::streamoff(END.size()), std::ios::end).read(end.data(), std::streamsize(end.size()));
  return end == END ? picture : "";
}

std::string tidy(std::string_view name) {
  return std::string(Text::first(Text::trim(name), LONGEST_NAME));
}

std::string numbered_name(int id) {
  return Text::format("车辆 %02d", id);
}

// How often games have ended over that vehicle, in letters.
std::string attempts_file(int id, Unasked what) {
  const char* const name = what == Unasked::VIEW ? "%s/slot_%d.attempts" : "%s/slot_%d.checks";
  return id > 0 ? Files::user(Text::format(name, Design::SLOT_DIR, id)) : "";
}

// What was found out about another design.
void forget_content(int id) {
  Files::remove(thumbnail_path(id));
  for (const Unasked what : {Unasked::VIEW, Unasked::CHECK}) Files::remove(attempts_file(id, what));
}

std::string new_stamp() {
  return Text::format("%.3f:%d", Clock::unix_time(), Clock::microseconds());
}

// What the archive notes about a vehicle; made from the entry when its file has no notes.
Dict notes_of(const Entry& entry) {
  if (entry.design["warehouse"].is_dict()) return entry.design.dict("warehouse");
  return {{"name", entry.name}, {"summary", entry.summary}, {"stamp", entry.stamp}};
}

// Changes one note and leaves the stamp as it was, so a save() that checks the stamp is not
// refused because of a rename or a new favourite.
FileError note(Entry entry, std::string_view key, const Value& value) {
  Dict notes = notes_of(entry);
  notes.set(key, value);
  entry.design.set("warehouse", notes);
  return store(entry.id, entry.design);
}

}  // namespace

// ---- Reading

std::vector<int> ids() {
  constexpr std::string_view BEFORE = "slot_", AFTER = ".json";
  std::vector<int> ids;
  for (const std::string& name : Files::list(Files::user(Design::SLOT_DIR))) {
    std::string_view number = name;
    if (!number.starts_with(BEFORE) || !number.ends_with(AFTER)) continue;
    number.remove_prefix(BEFORE.size());
    number.remove_suffix(std::min(AFTER.size(), number.size()));
    const int id = int(Text::to_whole(number).value_or(0));
    // The id must lead back to this very name. That drops second spellings of a number and ones
    // too wide for int: 4294967303 would be cut to 7, but slot_file(7) does not end in that name.
    if (id > 0 && Design::slot_file(id).ends_with(name)) ids.push_back(id);
  }
  std::ranges::sort(ids, std::greater());
  return ids;
}

std::string thumbnail_path(int id) {
  return Files::user(Text::format("%s/slot_%d-ui2.png", Design::SLOT_DIR, id));
}

std::optional<Entry> read(int id) {
  const std::string file = Design::slot_file(id);
  Known& noted = known()[file];
  // The edition is taken before loading, so a write in between only makes this note outdated. An
  // unreadable file keeps its edition without an entry, and list() skips it without loading it
  // again until it changes.
  noted = {Files::edition(file), {}};
  const Dict design = Design::load_slot(id);
  if (design.empty()) return {};
  const Dict notes = design.dict("warehouse");
  const std::string name = notes.text("name");
  noted.entry = Entry{.id = id,
                      .name = name.empty() ? numbered_name(id) : name,
                      .design = {},
                      .summary = notes.dict("summary").copy(),
                      .picture = picture_of(id),
                      .stamp = notes.text("stamp"),
                      .favorite = notes.flag("favorite"),
                      .source = design.dict(ShareBlueprint::SOURCE).copy()};
  Entry entry = *noted.entry;
  entry.design = design;
  return entry;
}

void read_ahead(int id) {
  const std::string file = Design::slot_file(id);
  const auto noted = known().find(file);
  if (noted == known().end() || noted->second.edition != Files::edition(file)) (void)read(id);
}

std::vector<Entry> list() {
  std::vector<Entry> entries;
  for (const int id : ids()) {
    read_ahead(id);
    const std::optional<Entry>& entry = known()[Design::slot_file(id)].entry;
    if (!entry) continue;
    entries.push_back(*entry);
    // The picture can come or go while the design file stays the same, so the cached path is not
    // relied on.
    entries.back().picture = picture_of(id);
  }
  return entries;
}

Entry whole(const Entry& listed) {
  if (!listed.design.empty() || listed.id <= 0) return listed;
  return read(listed.id).value_or(listed);
}

bool holds(const Dict& design) {
  const int slot = int(design.whole("warehouse_slot"));
  const std::optional<Entry> entry = slot > 0 ? read(slot) : std::nullopt;
  // The notes are compared too, so a design counts as different once its archived copy was renamed
  // or made a favourite.
  return entry && entry->design == design.without({"warehouse_slot"});
}

std::optional<Entry> showcase_entry() {
  std::vector<int> candidates = ids();
  for (const Samples::Sample& sample : Samples::SAMPLES) candidates.push_back(sample.id);
  Random::common().shuffle(candidates);
  for (const int id : candidates) {
    std::optional<Entry> entry = id > 0 ? read(id) : Samples::read(id);
    if (entry && entry->summary.flag("ready", true) && !left_alone(id)) return entry;
  }
  return {};
}

// ---- Changing

namespace {

// As it is stored, with notes of the archive; empty when it is refused.
Dict for_storing(const Dict& design, std::string_view name) {
  Dict stored = Design::decode(design.without({"warehouse_slot"}).copy());
  if (stored.empty()) return {};
  // The notes start afresh: only the favourite flag comes over from the old ones.
  Dict notes{{"name", tidy(name)}, {"summary", Compiler::summary(stored)}, {"stamp", new_stamp()}};
  if (stored.dict("warehouse").flag("favorite")) notes.set("favorite", true);
  stored.set("warehouse", notes);
  return stored;
}

// Nothing is returned: the name reaches `stored` because the Dict from dict() shares its contents
// with it.
void name_by_number(const Dict& stored, int id) {
  Dict notes = stored.dict("warehouse");
  if (notes.text("name").empty()) notes.set("name", numbered_name(id));
}

Added store_new(const Dict& design) {
  const std::shared_ptr<const void> alone = turn();
  Added added{next_id()};
  while (true) {
    // Each try needs a fresh copy, since name_by_number() only fills an empty name: with a single
    // copy, a vehicle that moves on from slot 7 to 8 would stay "车辆 07".
    Dict numbered = design.copy();
    name_by_number(numbered, added.id);
    added.error = store(added.id, numbered, {.only_new = true});
    // A file that appeared since next_id() is not overwritten; the next id is tried instead, and
    // at LAST_ID the error is passed on.
    if (added.error != FileError::TAKEN || added.id == LAST_ID) break;
    ++added.id;
  }
  if (added.error != FileError::NONE) return {0, added.error};
  forget_content(added.id);
  return added;
}

}  // namespace

Added add(const Dict& design, std::string_view name) {
  const Dict stored = for_storing(design, name);
  return stored.empty() ? Added{0, FileError::INVALID} : store_new(stored);
}

FileError save(int id, const Dict& design, std::string_view name, const std::optional<std::string>& opened) {
  // Compiled before turn() is taken, so other games do not wait for it.
  const Dict stored = for_storing(design, name);
  if (stored.empty()) return FileError::INVALID;
  name_by_number(stored, id);
  const std::shared_ptr<const void> alone = turn();
  // Without `opened`, whatever is there is replaced. If the slot was erased meanwhile, there is no
  // stamp to compare and the vehicle is written again.
  if (const std::optional<Entry> there = opened ? read(id) : std::nullopt; there && there->stamp != *opened)
    return FileError::TAKEN;
  const FileError error = store(id, stored);
  if (error == FileError::NONE) forget_content(id);
  return error;
}

FileError rename(int id, std::string_view name) {
  const std::shared_ptr<const void> alone = turn();
  const std::optional<Entry> entry = read(id);
  const std::string tidied = tidy(name);
  return entry && !tidied.empty() ? note(*entry, "name", tidied) : FileError::INVALID;
}

FileError toggle_favorite(int id) {
  const std::shared_ptr<const void> alone = turn();
  const std::optional<Entry> entry = read(id);
  return entry ? note(*entry, "favorite", !entry->favorite) : FileError::MISSING;
}

// `entry` must hold its design, so one from list() has to pass through whole() first. The summary
// is reused, and the favourite flag is not carried over. Twenty characters of the name plus three
// of the suffix stay within LONGEST_NAME.
Added duplicate(const Entry& entry) {
  constexpr std::string_view COPY = " 副本";
  Dict design = entry.design.copy();
  design.set("warehouse", Dict{{"name", std::string(Text::first(entry.name, 20)) += COPY},
                               {"summary", entry.summary},
                               {"stamp", entry.stamp}});
  const Added added = store_new(design);
  const std::string picture = thumbnail_path(entry.id);
  // Copied only now, because store_new() clears the picture of the slot that it fills.
  if (added.id > 0 && Files::exists(picture))
    (void)Files::copy(picture, thumbnail_path(added.id));  // else it is drawn anew
  return added;
}

std::string reason(FileError error) {
  if (error == FileError::NO_ROOM) return "磁盘空间不足";
  if (error == FileError::WRITE_FAILED) return "存档目录无法写入";
  return Text::format("错误 %d", int(error));
}

FileError erase(int id) {
  const std::shared_ptr<const void> alone = turn();
  if (!Files::exists(Design::slot_file(id))) return FileError::MISSING;
  const FileError error = Files::remove(Design::slot_file(id));
  if (error == FileError::NONE) forget_content(id);
  return error;
}

// ---- Vehicles over which the game ends

Attempt::Attempt(int id, Unasked what) : mark_(attempts_file(id, what)) {
  // Letters pile up only when a game ends before the destructor runs: "x" after the first time,
  // "xx" after the second, which is enough for left_alone(). One attempt that ends normally clears
  // the count.
  if (!mark_.empty()) (void)Files::write(mark_, Files::read_text(mark_).content + "x");
}

Attempt::~Attempt() {
  if (!mark_.empty()) Files::remove(mark_);
}

bool left_alone(int id, Unasked what) {
  constexpr std::size_t MOST_ATTEMPTS = 2;
  return Files::read_text(attempts_file(id, what)).content.size() >= MOST_ATTEMPTS;
}

// ---- Names

std::string available_name(std::string_view name) {
  std::set<std::string> taken;
  for (const Entry& entry : list()) taken.insert(Text::lower(entry.name));
  std::string candidate(Text::first(name, LONGEST_NAME));
  // Each candidate is cut from the original name, so suffixes do not stack: " · 2" takes 4 of the
  // 24 characters and leaves 20, " · 10" leaves 19.
  for (int number = 2; taken.contains(Text::lower(candidate)); ++number) {
    const std::string suffix = Text::format(" · %d", number);
    candidate = std::string(Text::first(name, LONGEST_NAME - Text::length(suffix))) + suffix;
  }
  return candidate;
}

Imported import_design(const ParsedBlueprint& parsed, std::string_view name) {
  const std::string wanted = ShareBlueprint::clean(name, LONGEST_NAME);
  Dict design = parsed.design.copy();
  design.set(ShareBlueprint::SOURCE, ShareBlueprint::source_record(parsed));
  const std::string free = available_name(wanted.empty() ? parsed.meta.name : wanted);
  const Added added = add(design, free);
  if (added.id > 0) return {added.id, free, {}};
  return {.error = Text::format("无法写入车辆仓库。%s。", reason(added.error))};
}

}  // namespace tess::Library
