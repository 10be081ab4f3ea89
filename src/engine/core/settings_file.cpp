/*
 * Translates between typed values and what JSON can hold. On the way out plain() rewrites a value
 * from the inside outwards, wrapping the kinds that JSON lacks in tags; on the way in full() walks
 * the parsed tree and hands tagged records to from_tag(). The two must stay mirror images: a tag
 * added to one needs its counterpart in the other, or the value is lost on loading.
 */
#include "engine/core/settings_file.hpp"

#include "engine/core/json.hpp"

// The file is JSON. Kinds that JSON lacks stand in a record with one key that
// begins with "$": {"$vec2": [0.5, 1.0]}. Keys that begin with "$" themselves get
// a second one, and records with whole-number keys are lists of pairs.

namespace tess::SettingsFile {
namespace {

Value tagged(const char* tag, const Value& content) {
  return Dict{{tag, content}};
}

Value plain(const Value& value) {
  switch (value.kind()) {
    case Kind::VEC2:
      return tagged("$vec2", numbers(value.as<Vec2>()));
    case Kind::VEC3:
      return tagged("$vec3", numbers(value.as<Vec3>()));
    case Kind::COLOR: {
      const Color c = value.color();
      return tagged("$color", Array{c.r, c.g, c.b, c.a});
    }
    case Kind::BYTES:
      return tagged("$bytes", base64(value.bytes()));
    case Kind::FLOATS: {
      Array list;
      for (const float x : value.floats()) list.push(x);
      return tagged("$floats", list);
    }
    case Kind::ARRAY: {
      Array list;
      for (const Value& element : value.array()) list.push(plain(element));
      return list;
    }
    case Kind::DICT: {
      // Both forms are built in one pass, as only the last key settles which is needed. A single
      // number among the keys selects the pairs: {1: Vec2(0.5, 1)} becomes {"$dict": [[1,
      // {"$vec2": [0.5, 1]}]]}.
      Dict record;
      Array pairs;
      bool texts = true;
      for (const auto& [key, element] : value.dict()) {
        texts &= key.is_text();
        const Value content = plain(element);
        // Only the record form needs the second "$"; in pairs a key can't be taken for a tag and
        // stands as it is.
        record.set(key.text().starts_with('$') ? "$" + key.text() : key.text(), content);
        pairs.push(Array{key.is_text() ? Value(key.text()) : Value(key.number()), content});
      }
      return texts ? Value(record) : tagged("$dict", pairs);
    }
    default:
      return value;
  }
}

Value full(const Value& value);

Value from_tag(const std::string& tag, const Value& content) {
  if (tag == "$vec2") return content.vec2();
  if (tag == "$vec3") return content.vec3();
  const Array list = content.array();
  // A colour of three numbers is opaque.
  if (tag == "$color") return Color{list.real(0), list.real(1), list.real(2), list.real(3, 1)};
  // Text that can't be decoded gives empty bytes, not an error.
  if (tag == "$bytes") return from_base64(content.text()).value_or(Bytes());
  if (tag == "$floats") {
    Floats numbers;
    for (const Value& x : list) numbers.push_back(float(x.real()));
    return numbers;
  }
  if (tag == "$dict") {
    Dict record;
    for (const Value& pair : list) {
      const Value key = pair.array()[0];
      record.set(key.is_text() ? KeyView(key.text()) : KeyView(key.whole()), full(pair.array()[1]));
    }
    return record;
  }
  // An unknown tag yields an empty value.
  return {};
}

Value full(const Value& value) {
  if (value.is_array()) {
    Array list;
    for (const Value& element : value.array()) list.push(full(element));
    return list;
  }
  if (!value.is_dict()) return value;
  // "$$name" comes back as "$name". A key with a single "$" turns the whole record into the tagged
  // value, and its other keys are dropped.
  Dict record;
  for (const auto& [key, element] : value.dict())
    if (!key.text().starts_with('$'))
      record.set(key, full(element));
    else if (key.text().starts_with("$$"))
      record.set(key.text().substr(1), full(element));
    else
      return from_tag(key.text(), element);
  return record;
}

}  // namespace

Loaded<Dict> load(const std::string& path) {
  const Loaded<Value> file = Json::load(path);
  if (!file) return {{}, file.error};
  const Value content = full(file.content);
  Dict sections;  // without those that are none
  for (const auto& [name, section] : content.dict())
    if (section.is_dict()) sections.set(name, section);
  // With two sections and one stray number, the two are returned without an error, but the file
  // counts as incomplete. UNREADABLE is left for files in which no section remains; an empty
  // record is complete and loads as an empty Dict.
  const bool complete = content.is_dict() && sections.size() == content.dict().size();
  if (!complete) Files::keep_before_writing(path);
  return {sections, complete || !sections.empty() ? FileError::NONE : FileError::UNREADABLE};
}

FileError save(const std::string& path, const Dict& sections, const Files::WriteOptions& options) {
  return Json::save(path, plain(sections), {.sorted = false, .indent = 2}, options);
}

}  // namespace tess::SettingsFile
