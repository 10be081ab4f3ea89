#include "sharing/library.hpp"

#include <algorithm>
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

FileError store(int id, const Dict& design) {
  known().erase(Design::slot_file(id));
  return Design::save_slot(id, design);
}

std::string picture_of(int id) {
  const std::string picture = thumbnail_path(id);
  return Files::exists(picture) ? picture : "";
}

std::string tidy(std::string_view name) {
  return std::string(Text::first(Text::trim(name), LONGEST_NAME));
}

std::string new_stamp() {
  return Text::format("%.3f:%d", Clock::unix_time(), Clock::microseconds());
}

// What the archive notes about a vehicle; made from the entry when its file has no notes.
Dict notes_of(const Entry& entry) {
  if (entry.design["warehouse"].is_dict()) return entry.design.dict("warehouse");
  return {{"name", entry.name}, {"summary", entry.summary}, {"stamp", entry.stamp}};
}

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
    if (id > 0 && Design::slot_file(id).ends_with(name)) ids.push_back(id);
  }
  std::ranges::sort(ids, std::greater());
  return ids;
}

int next_id() {
  int above = LAST_ID + 1;
  for (const int id : ids()) {
    if (id + std::int64_t(1) < above) return id + 1;
    above = std::min(above, id);
  }
  return 1;
}

std::string thumbnail_path(int id) {
  return Files::user(Text::format("%s/slot_%d-ui2.png", Design::SLOT_DIR, id));
}

std::optional<Entry> read(int id) {
  const std::string file = Design::slot_file(id);
  Known& noted = known()[file];
  noted = {Files::edition(file), {}};
  const Dict design = Design::load_slot(id);
  if (design.empty()) return {};
  const Dict notes = design.dict("warehouse");
  const std::string name = notes.text("name");
  noted.entry = Entry{.id = id,
                      .name = name.empty() ? Text::format("车辆 %02d", id) : name,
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
  return entry && entry->design == design.without({"warehouse_slot"});
}

std::optional<Entry> showcase_entry() {
  std::vector<int> candidates = ids();
  for (const Samples::Sample& sample : Samples::SAMPLES) candidates.push_back(sample.id);
  Random::common().shuffle(candidates);
  for (const int id : candidates) {
    std::optional<Entry> entry = id > 0 ? read(id) : Samples::read(id);
    if (entry && entry->summary.flag("ready", true)) return entry;
  }
  return {};
}

// ---- Changing

FileError save(int id, const Dict& design, std::string_view name) {
  Dict stored = Design::decode(design.without({"warehouse_slot"}).copy());
  if (stored.empty()) return FileError::INVALID;
  Dict notes{{"name", tidy(name)}, {"summary", Compiler::summary(stored)}, {"stamp", new_stamp()}};
  if (stored.dict("warehouse").flag("favorite")) notes.set("favorite", true);
  stored.set("warehouse", notes);
  const FileError error = store(id, stored);
  if (error == FileError::NONE) Files::remove(thumbnail_path(id));
  return error;
}

FileError rename(int id, std::string_view name) {
  const std::optional<Entry> entry = read(id);
  const std::string tidied = tidy(name);
  return entry && !tidied.empty() ? note(*entry, "name", tidied) : FileError::INVALID;
}

FileError toggle_favorite(int id) {
  const std::optional<Entry> entry = read(id);
  return entry ? note(*entry, "favorite", !entry->favorite) : FileError::MISSING;
}

FileError duplicate_to(int id, const Entry& entry) {
  constexpr std::string_view COPY = " 副本";
  Dict design = entry.design.copy();
  design.set("warehouse", Dict{{"name", std::string(Text::first(entry.name, 20)) += COPY},
                               {"summary", entry.summary},
                               {"stamp", entry.stamp}});
  const FileError error = store(id, design);
  if (error != FileError::NONE) return error;
  Files::remove(thumbnail_path(id));
  const std::string picture = thumbnail_path(entry.id);
  if (Files::exists(picture)) (void)Files::copy(picture, thumbnail_path(id));  // else it is drawn anew
  return error;
}

std::string reason(FileError error) {
  if (error == FileError::NO_ROOM) return "磁盘空间不足";
  if (error == FileError::WRITE_FAILED) return "存档目录无法写入";
  return Text::format("错误 %d", int(error));
}

FileError erase(int id) {
  if (!Files::exists(Design::slot_file(id))) return FileError::MISSING;
  const FileError error = Files::remove(Design::slot_file(id));
  if (error == FileError::NONE) Files::remove(thumbnail_path(id));
  return error;
}

// ---- Names

std::string available_name(std::string_view name) {
  std::set<std::string> taken;
  for (const Entry& entry : list()) taken.insert(Text::lower(entry.name));
  std::string candidate(Text::first(name, LONGEST_NAME));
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
  const Imported stored{next_id(), available_name(wanted.empty() ? parsed.meta.name : wanted), {}};
  const FileError error = save(stored.id, design, stored.name);
  if (error == FileError::NONE) return stored;
  return {.error = Text::format("无法写入车辆仓库：%s。", reason(error))};
}

}  // namespace tess::Library
