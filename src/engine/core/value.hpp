#pragma once

// The value tree: everything that is stored, sent or edited by key.
//
// Array and Dict are handles: copying one copies the handle, not what it points
// to, so an edit through one holder is seen by all. copy() makes a deep copy.
// Reading never fails: what is absent, of another kind or not finite gives the
// caller's default. What is written into a default is lost; dev builds log it.
//
//   Dict hull = design.dict("hull");
//   double length = hull.real("length", 5.65);
//   hull.set("length", length + 0.1);
//
// A tree belongs to one thread at a time.

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/bytes.hpp"
#include "engine/core/color.hpp"
#include "engine/core/math.hpp"

namespace tess {

class Array;
class Dict;

enum class Kind : std::uint8_t {
  NONE,
  BOOL,
  WHOLE,
  REAL,
  TEXT,
  ARRAY,
  DICT,
  VEC2,
  VEC3,
  COLOR,
  BYTES,
  FLOATS
};

using Floats = std::vector<float>;

namespace detail {

// What a handle points to; counted, freed by the last handle.
struct Box {
  std::uint32_t users = 0;
  Kind kind;
  bool stray = false;  // answered in place of what is not there: what is written here is lost
  explicit Box(Kind k) : kind(k) {}
};
void destroy(Box* box);

class Ref {
 public:
  Ref() = default;
  explicit Ref(Box* box) : box_(box) {
    if (box_) ++box_->users;
  }
  Ref(const Ref& other) : Ref(other.box_) {}
  Ref(Ref&& other) noexcept : box_(std::exchange(other.box_, nullptr)) {}
  Ref& operator=(Ref other) noexcept {
    std::swap(box_, other.box_);
    return *this;
  }
  ~Ref() {
    if (box_ && --box_->users == 0) destroy(box_);
  }
  Box* get() const { return box_; }
  explicit operator bool() const { return box_ != nullptr; }

 private:
  Box* box_ = nullptr;
};

struct ArrayBox;
struct DictBox;

}  // namespace detail

class Value {
 public:
  Value() = default;
  Value(std::nullptr_t) {}
  Value(bool flag) : kind_(Kind::BOOL) { data_.flag = flag; }
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) Value(T number) : kind_(Kind::WHOLE) {
    data_.whole = std::int64_t(number);
  }
  Value(double number) : kind_(Kind::REAL) { data_.real = number; }
  Value(std::string_view text);
  Value(const std::string& text) : Value(std::string_view(text)) {}
  Value(const char* text) : Value(std::string_view(text)) {}
  template <class T>
  Value(T* pointer) = delete;  // would turn into a boolean
  Value(const Array& list);
  Value(const Dict& record);
  Value(const Vec2& v);
  Value(const Vec3& v);
  Value(const Color& c);
  Value(Bytes bytes);
  Value(Floats numbers);

  Value(const Value& other);
  Value(Value&& other) noexcept;
  Value& operator=(Value other) noexcept;
  ~Value();

  Kind kind() const { return kind_; }
  bool is_none() const { return kind_ == Kind::NONE; }
  bool is_text() const { return kind_ == Kind::TEXT; }
  bool is_array() const { return kind_ == Kind::ARRAY; }
  bool is_dict() const { return kind_ == Kind::DICT; }
  bool is_number() const;  // whole or real, and finite
  bool is_whole() const;   // a number without a fraction that fits 64 bits: 3 and 3.0, not 3.5

  bool flag(bool fallback = false) const;
  double real(double fallback = 0) const {  // any finite number
    if (kind_ == Kind::REAL) return std::isfinite(data_.real) ? data_.real : fallback;
    return kind_ == Kind::WHOLE ? double(data_.whole) : fallback;
  }
  double real(double fallback, double low, double high) const;  // also the default when out of range
  std::int64_t whole(std::int64_t fallback = 0) const;          // as is_whole()
  std::int64_t whole(std::int64_t fallback, std::int64_t low, std::int64_t high) const;
  std::string text(std::string_view fallback = {}) const;
  Array array() const;                            // the live list; a new empty one when this is none
  Dict dict() const;                              // the live record; a new empty one when this is none
  Vec2 vec2(const Vec2& fallback = {}) const;     // the vector kind or a list of two finite numbers
  Vec3 vec3(const Vec3& fallback = {}) const;     // the vector kind or a list of three finite numbers
  Color color(const Color& fallback = {}) const;  // the colour kind or hex text
  const Bytes& bytes() const;
  const Floats& floats() const;

  // The content itself, for code that has looked at kind(): double, std::string,
  // Vec2, Vec3 or Color, also when it is not finite.
  template <class T>
  const T& as() const;

  // Equal by content at any depth: 2 equals 2.0, the order of keys does not matter.
  bool operator==(const Value& other) const;
  bool same(const Value& other) const;  // the very same list or record
  std::uint64_t hash() const;           // agrees with ==; good for one run only
  Value copy() const;                   // deep
  // Bytes that it takes beside its place in a list or record; the second one with all that is in it.
  std::size_t own_memory() const;
  std::size_t memory() const;

 private:
  friend class Array;
  friend class Dict;
  explicit Value(const detail::Ref& box);

  Kind kind_ = Kind::NONE;
  union Data {
    bool flag;
    std::int64_t whole;
    double real;
    detail::Box* box;
  } data_{.whole = 0};
};

// A dictionary key: a text or a whole number; 3 is not "3".
class Key {
 public:
  Key(std::string_view text) : text_(text), is_text_(true) {}
  Key(const std::string& text) : text_(text), is_text_(true) {}
  Key(const char* text) : text_(text), is_text_(true) {}
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) Key(T number) : number_(std::int64_t(number)) {}

  bool is_text() const { return is_text_; }
  const std::string& text() const { return text_; }  // empty for a number
  std::int64_t number() const { return number_; }
  std::string written() const { return is_text_ ? text_ : std::to_string(number_); }
  bool operator==(const Key&) const = default;

 private:
  std::string text_;
  std::int64_t number_ = 0;
  bool is_text_ = false;
};

// A key for looking up: no text is copied.
struct KeyView {
  std::string_view text;
  std::int64_t number = 0;
  bool is_text = false;

  KeyView(std::string_view t) : text(t), is_text(true) {}
  KeyView(const std::string& t) : text(t), is_text(true) {}
  KeyView(const char* t) : text(t), is_text(true) {}
  KeyView(const Key& key) : text(key.text()), number(key.number()), is_text(key.is_text()) {}
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool>) KeyView(T n) : number(std::int64_t(n)) {}
};

class Array {
 public:
  Array() = default;
  Array(std::initializer_list<Value> values);
  Array(const Array& other);
  Array(Array&& other) noexcept = default;
  Array& operator=(const Array& other);
  Array& operator=(Array&& other) noexcept = default;

  std::size_t size() const;
  bool empty() const { return size() == 0; }
  const Value& operator[](std::size_t index) const;  // none beyond the end
  const Value* begin() const;
  const Value* end() const;
  const Value& back() const;

  double real(std::size_t index, double fallback = 0) const { return (*this)[index].real(fallback); }
  std::int64_t whole(std::size_t index, std::int64_t fallback = 0) const {
    return (*this)[index].whole(fallback);
  }
  bool flag(std::size_t index, bool fallback = false) const { return (*this)[index].flag(fallback); }
  std::string text(std::size_t index, std::string_view fallback = {}) const {
    return (*this)[index].text(fallback);
  }
  Array array(std::size_t index) const;
  Dict dict(std::size_t index) const;

  void push(Value value);
  void insert(std::size_t index, Value value);
  void set(std::size_t index, Value value);  // grows the list with none up to the index
  void remove(std::size_t index);
  void exchange(std::size_t a, std::size_t b);    // two elements that are there
  void clear();                                   // every holder sees the list emptied
  std::ptrdiff_t find(const Value& value) const;  // −1 when absent
  bool contains(const Value& value) const { return find(value) >= 0; }

  bool operator==(const Array& other) const;
  bool same(const Array& other) const;  // the very same list
  std::uint64_t hash() const { return Value(*this).hash(); }
  Array copy() const;     // deep
  Array shallow() const;  // a new list of the same elements

 private:
  friend class Value;
  detail::ArrayBox* own() const;   // made on demand
  detail::ArrayBox* held() const;  // null when nothing was made yet
  explicit Array(detail::Box* box);
  mutable detail::Ref box_;
};

class Dict {
 public:
  struct Entry {
    Key key;
    Value value;
  };

  Dict() = default;
  Dict(std::initializer_list<std::pair<Key, Value>> entries);
  Dict(const Dict& other);
  Dict(Dict&& other) noexcept = default;
  Dict& operator=(const Dict& other);
  Dict& operator=(Dict&& other) noexcept = default;

  std::size_t size() const;
  bool empty() const { return size() == 0; }
  bool has(KeyView key) const { return find(key) != nullptr; }
  const Value* find(KeyView key) const;        // null when absent
  const Value& operator[](KeyView key) const;  // none when absent
  const Entry* begin() const;                  // in the order of insertion
  const Entry* end() const;
  std::vector<Key> keys() const;  // a snapshot: safe to erase while walking it

  bool flag(KeyView key, bool fallback = false) const { return (*this)[key].flag(fallback); }
  double real(KeyView key, double fallback = 0) const { return (*this)[key].real(fallback); }
  std::int64_t whole(KeyView key, std::int64_t fallback = 0) const { return (*this)[key].whole(fallback); }
  std::string text(KeyView key, std::string_view fallback = {}) const { return (*this)[key].text(fallback); }
  bool is(KeyView key, std::string_view text) const;  // holds exactly this text; copies nothing
  Vec2 vec2(KeyView key, const Vec2& fallback = {}) const { return (*this)[key].vec2(fallback); }
  Vec3 vec3(KeyView key, const Vec3& fallback = {}) const { return (*this)[key].vec3(fallback); }
  Array array(KeyView key) const;  // the live list, or a new empty one that is not stored
  Dict dict(KeyView key) const;    // the live record, or a new empty one that is not stored
  Array make_array(KeyView key);   // the live list, stored first when there is none
  Dict make_dict(KeyView key);

  void set(KeyView key, Value value);  // a known key keeps its place
  bool remove(KeyView key);
  void clear();                   // every holder sees the record emptied
  void merge(const Dict& other);  // other's values win
  void fill(const Dict& other);   // only what is missing here

  bool operator==(const Dict& other) const;
  bool same(const Dict& other) const;  // the very same record
  std::uint64_t hash() const { return Value(*this).hash(); }
  Dict copy() const;                                        // deep
  Dict shallow() const;                                     // a new record of the same values
  Dict without(std::initializer_list<KeyView> keys) const;  // shallow

 private:
  friend class Value;
  detail::DictBox* own() const;
  detail::DictBox* held() const;
  explicit Dict(detail::Box* box);
  mutable detail::Ref box_;
};

Array numbers(const Vec2& v);  // [x, y], the way designs store points
Array numbers(const Vec3& v);  // [x, y, z]

}  // namespace tess
