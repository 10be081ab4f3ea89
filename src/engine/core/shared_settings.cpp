/*
 * Three-way merge for a settings file: known_ is the state this game last read or wrote,
 * `sections` what it wants stored, and the file on disk what others have left there. load() sets
 * known_; save() reads the file again while it holds the turn, puts this game's changes over it
 * and writes the result. A save() without a load() before it compares with an empty record.
 */
#include "engine/core/shared_settings.hpp"

#include "engine/core/json.hpp"

namespace tess {

namespace {

bool same(const Value& a, const Value& b) {  // in the same order, too
  return Json::write(a, {.sorted = false}) == Json::write(b, {.sorted = false});
}

// What is there by now, with the change that led from `before` to `now`.
Value merged(const Value& before, const Value& now, const Value& there) {
  if (same(before, now)) return there;
  if (same(before, there)) return now;
  if (now.is_dict() && there.is_dict()) {
    const Dict old = before.dict(), mine = now.dict(), theirs = there.dict();
    Dict all = mine.shallow(), result;
    all.fill(theirs);
    // A key missing on one side reads as none. With 5 before, none now and 5 there, merged()
    // returns none and the key is left out, so removals carry over, too.
    for (const Key& key : all.keys())
      if (const Value value = merged(old[key], mine[key], theirs[key]); !value.is_none())
        result.set(key, value);
    return result;
  }
  if (now.is_array() && there.is_array()) {
    const Array old = before.array(), mine = now.array(), theirs = there.array();
    Array result;
    // From before [1, 2], now [1, 2, 3] and there [2, 4] comes [2, 3, 4]: the others dropped 1,
    // this game added 3, they added 4.
    for (const Value& element : mine)
      if (theirs.contains(element) || !old.contains(element)) result.push(element);
    for (const Value& element : theirs)
      if (!mine.contains(element) && !old.contains(element)) result.push(element);
    return result;
  }
  return now;
}

}  // namespace

Loaded<Dict> SharedSettings::load() {
  Loaded<Dict> file = SettingsFile::load(Files::user(name_));
  known_ = form_(file.content).copy();
  return file;
}

FileError SharedSettings::save(const Dict& sections) {
  const std::shared_ptr<const void> turn = Files::turn(Files::user());
  const std::string path = Files::user(name_);
  const Loaded<Dict> there = SettingsFile::load(path);
  const Dict content = there ? form_(merged(known_, sections, form_(there.content)).dict()) : sections;
  const FileError error = SettingsFile::save(path, content);
  // What others wrote stays out of known_, as the next comparison must show this game's own
  // changes alone. A failed write leaves known_ as it was, so the same changes count again next
  // time.
  if (error == FileError::NONE) known_ = sections.copy();
  return error;
}

}  // namespace tess
