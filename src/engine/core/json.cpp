/*
 * Reads JSON text into value trees and writes trees back as text, for files and for identities.
 * Parsing is driven by events: the library calls `Builder`, which keeps a stack of open containers
 * and ends the parse by answering false. Writing is a recursive walk in `Writer`, which appends to
 * one string and gives up at the first value that has no JSON form. Loading and saving wrap these
 * two around the file functions.
 */
#include "engine/core/json.hpp"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <deque>
#include <nlohmann/json.hpp>

#include "engine/core/text.hpp"
#include "engine/core/tree_memory.hpp"

namespace tess::Json {
namespace {

using Tokens = nlohmann::json;

// Builds the tree as the parser reports what it meets; answering false stops it.
class Builder {
 public:
  Value result;

  explicit Builder(std::size_t limit) : memory_(limit) {}

  bool null() { return add({}); }
  bool boolean(bool flag) { return add(flag); }
  bool number_integer(Tokens::number_integer_t number) { return add(number); }
  bool number_unsigned(Tokens::number_unsigned_t number) {
    // Above the signed 64-bit range a number becomes a real and may lose its last digits.
    return number <= INT64_MAX ? add(number) : add(double(number));
  }
  bool number_float(Tokens::number_float_t number, const std::string&) { return add(number); }
  bool string(std::string& text) {
    // Text is put to the memory limit at once, containers when they close.
    const Value value(text);
    return memory_.takes(value) && add(value);
  }
  bool binary(Tokens::binary_t&) { return false; }

  bool start_array(std::size_t) { return open(Array()); }
  bool start_object(std::size_t) { return open(Dict()); }
  bool end_array() { return close(); }
  bool end_object() { return close(); }
  bool key(std::string& key) {
    // Waits in the level until the value comes. A nested object has its own level, so its keys do
    // not disturb this one.
    open_.back().key = std::move(key);
    return true;
  }
  bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) { return false; }

 private:
  // One open container. `is_dict` tells which of the two handles is in use.
  struct Level {
    Array array;
    Dict dict;
    bool is_dict;
    std::string key;
  };

  bool add(const Value& value) {
    if (open_.empty())
      result = value;
    else if (open_.back().is_dict)
      open_.back().dict.set(open_.back().key, value);
    else
      open_.back().array.push(value);
    return true;
  }

  // The container joins its parent while still empty and is filled later through the handles in
  // its level, so copies of an Array or Dict must share their contents.
  bool open(const Value& value) {
    // 64 containers may be open at once; the 65th ends the parse.
    if (open_.size() == MAX_DEPTH) return false;
    add(value);
    open_.push_back({value.array(), value.dict(), value.is_dict(), {}});
    return true;
  }

  bool close() {
    const Level& done = open_.back();
    // Put to the limit now that its members are in place, and before the pop, which destroys
    // `done`.
    const bool fits = memory_.takes(done.is_dict ? Value(done.dict) : Value(done.array));
    open_.pop_back();
    return fits;
  }

  std::vector<Level> open_;
  TreeMemory memory_;
};

class Writer {
 public:
  std::string out;

  Writer(Style style, bool identity, double step) : style_(style), identity_(identity), step_(step) {}

  bool write(const Value& value, int depth = 0) {
    switch (value.kind()) {
      case Kind::NONE:
        out += "null";
        return true;
      case Kind::BOOL:
        out += value.flag() ? "true" : "false";
        return true;
      case Kind::WHOLE:
        // Makes 2 and 2.0 give the same identity, "2.0".
        if (identity_) return real(double(value.whole()));
        out += std::to_string(value.whole());
        return true;
      case Kind::REAL:
        return real(value.as<double>());
      case Kind::TEXT:
        return text(value.as<std::string>());
      case Kind::ARRAY:
        return array(value.array(), depth);
      case Kind::DICT:
        return dict(value.dict(), depth);
      case Kind::VEC2:
        return array(numbers(value.as<Vec2>()), depth);
      case Kind::VEC3:
        return array(numbers(value.as<Vec3>()), depth);
      case Kind::COLOR:
        return text(value.color().hex());
      case Kind::BYTES:
        return text(base64(value.bytes()));
      case Kind::FLOATS: {
        Array list;
        for (const float x : value.floats()) list.push(x);
        return array(list, depth);
      }
    }
    return false;
  }

 private:
  bool real(double x) {
    // Halves go up: with a step of 0.25, 0.3 becomes floor(1.7) · 0.25 = 0.25. The test for finite
    // numbers comes after this, as the division can overflow.
    if (identity_ && step_ > 0) x = std::floor(x / step_ + 0.5) * step_;
    if (!std::isfinite(x)) return false;
    if (identity_ && x == 0) x = 0;  // -0 is 0
    // The longest shortest form of a double has 24 characters, so the result fits.
    std::array<char, 32> digits;
    char* const last = digits.data() + digits.size();
    const std::to_chars_result end =
        identity_ ? std::to_chars(digits.data(), last, x, std::chars_format::general, 15)
                  : std::to_chars(digits.data(), last, x);
    const std::string_view written(digits.data(), std::size_t(end.ptr - digits.data()));
    out += written;
    // Without a point or exponent the text would be read back as a whole number; "1e+30" needs
    // nothing added.
    if (written.find_first_of(".e") == std::string_view::npos) out += ".0";
    return true;
  }

  bool text(std::string_view text) {
    if (!Text::is_utf8(text)) return false;
    if (std::none_of(text.begin(), text.end(), is_escaped)) {
      ((out += '"') += text) += '"';
      return true;
    }
    constexpr std::string_view DIGITS = "0123456789abcdef";
    // The two strings run in step: a line feed is found at 4, where LETTERS has the n.
    constexpr std::string_view ESCAPED = "\"\\\b\f\n\r\t", LETTERS = "\"\\bfnrt";
    out += '"';
    for (const char c : text)
      if (const std::size_t at = ESCAPED.find(c); at != std::string_view::npos)
        (out += '\\') += LETTERS[at];
      else if (static_cast<unsigned char>(c) < 0x20)
        ((out += "\\u00") += DIGITS[c >> 4]) += DIGITS[c & 15];
      else
        out += c;
    out += '"';
    return true;
  }

  // The cast keeps the bytes of multi-byte UTF-8 characters from counting as negative and so as
  // control characters; they are written unchanged.
  static bool is_escaped(char c) { return static_cast<unsigned char>(c) < 0x20 || c == '"' || c == '\\'; }

  void line(int depth) {
    if (style_.indent == 0) return;
    out += '\n';
    out.append(std::size_t(depth * style_.indent), ' ');
  }

  bool array(const Array& list, int depth) {
    // The outermost list has depth 0, so 64 levels pass, as in `Builder::open`. Vectors and float
    // lists come through here and count as a level too.
    if (depth == MAX_DEPTH) return false;
    out += '[';
    for (const Value& value : list) {
      if (&value != list.begin()) out += ',';
      line(depth + 1);
      if (!write(value, depth + 1)) return false;
    }
    if (!list.empty()) line(depth);
    out += ']';
    return true;
  }

  bool dict(const Dict& record, int depth) {
    if (depth == MAX_DEPTH) return false;
    std::vector<std::pair<std::string_view, const Value*>> members;
    members.reserve(record.size());
    // `members` holds views into these strings. A deque leaves them in place as it grows; a vector
    // would move them and leave the views dangling.
    std::deque<std::string> written;  // keys that are whole numbers
    for (const auto& [key, value] : record)
      members.emplace_back(key.is_text() ? key.text() : written.emplace_back(key.written()), &value);
    // Comparing UTF-8 by bytes gives code point order. Keys with equal text, such as a whole 1 and
    // the text "1", stay in the order of insertion.
    if (style_.sorted)
      std::stable_sort(members.begin(), members.end(), [](auto& a, auto& b) { return a.first < b.first; });
    out += '{';
    for (const auto& [key, value] : members) {
      if (&key != &members.front().first) out += ',';
      line(depth + 1);
      if (!text(key)) return false;
      out += style_.indent ? ": " : ":";
      if (!write(*value, depth + 1)) return false;
    }
    if (!members.empty()) line(depth);
    out += '}';
    return true;
  }

  Style style_;
  bool identity_;
  double step_;
};

// On failure the text written so far is dropped with the writer, so callers get a whole text or
// none.
std::optional<std::string> written(const Value& value, Writer writer) {
  if (!writer.write(value)) return std::nullopt;
  return std::move(writer.out);
}

}  // namespace

std::optional<Value> parse(std::string_view text, std::size_t limit) {
  // The parser would take a zero byte for the end of the text.
  if (text.size() > limit || text.find('\0') != std::string_view::npos) return std::nullopt;
  Builder builder(limit);
  // False both for bad syntax and when the builder refuses a value; the partly built tree is then
  // discarded.
  if (!Tokens::sax_parse(text, &builder)) return std::nullopt;
  return std::move(builder.result);
}

std::optional<std::string> write(const Value& value, Style style) {
  return written(value, Writer(style, false, 0));
}

std::optional<std::string> identity_text(const Value& value, double step) {
  // The default style is compact and sorted, so the order of insertion does not affect the
  // identity.
  return written(value, Writer({}, true, step));
}

Loaded<Value> load(const std::string& path, std::size_t limit) {
  const Loaded<std::string> file = Files::read_text(path, limit);
  std::optional<Value> value = file ? parse(file.content, limit) : std::nullopt;
  if (value) return {std::move(*value), FileError::NONE};
  // A missing file has nothing to keep aside. Files that exist but fail to read or parse go on to
  // the next step.
  if (file.error == FileError::MISSING) return {{}, FileError::MISSING};
  Files::keep_before_writing(path);
  return {{}, file ? FileError::UNREADABLE : file.error};
}

FileError save(const std::string& path, const Value& value, Style style, const Files::WriteOptions& options) {
  // The text is complete before the file is touched, so a tree that cannot be written leaves the
  // old file as it was.
  const std::optional<std::string> text = write(value, style);
  return text ? Files::write(path, *text, options) : FileError::INVALID;
}

}  // namespace tess::Json
