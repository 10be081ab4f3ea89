/*
 * Holds values of many kinds: none, flags and numbers lie in the Value itself, the others in a
 * counted box on the heap. Array and Dict are handles to such boxes, so a change through one shows
 * in every other holder, until copy(), shallow() or without() makes a new box. A handle may have
 * no box yet: own() makes one at need, while held() gives what is there, and readers test for null
 * first. When the last Value lets go of a box, destroy() deletes it by its kind. Missing elements
 * and keys read as one shared empty Value.
 */
#include "engine/core/value.hpp"

#include <bit>
#include <cstring>
#include <random>

#include "engine/core/log.hpp"

namespace tess {
namespace detail {

// Each box type hands its own kind to Box. destroy() and the casts further down go by that kind
// alone, so a wrong one would make them treat the memory as another type.
struct TextBox : Box {
  std::string text;
  explicit TextBox(std::string_view t) : Box(Kind::TEXT), text(t) {}
};

struct ArrayBox : Box {
  std::vector<Value> values;
  ArrayBox() : Box(Kind::ARRAY) {}
};

struct Vec2Box : Box {
  Vec2 v;
  explicit Vec2Box(const Vec2& x) : Box(Kind::VEC2), v(x) {}
};

struct Vec3Box : Box {
  Vec3 v;
  explicit Vec3Box(const Vec3& x) : Box(Kind::VEC3), v(x) {}
};

struct ColorBox : Box {
  Color c;
  explicit ColorBox(const Color& x) : Box(Kind::COLOR), c(x) {}
};

struct BytesBox : Box {
  Bytes bytes;
  explicit BytesBox(Bytes b) : Box(Kind::BYTES), bytes(std::move(b)) {}
};

struct FloatsBox : Box {
  Floats numbers;
  explicit FloatsBox(Floats n) : Box(Kind::FLOATS), numbers(std::move(n)) {}
};

// Entries in order of insertion. Beside them stands one mark per entry, a cheap
// hash of its key, so that a look-up scans a few packed numbers; long records
// also keep a table of slots by mark. The marks are others in every run: nobody can
// send a record whose keys all have the same one, which would take minutes to read.
struct DictBox : Box {
  std::vector<Dict::Entry> entries;
  // marks[i] belongs to entries[i]. Whatever adds, removes or clears entries has to do the same
  // here, since find() goes by the number of marks.
  std::vector<std::uint32_t> marks;
  std::vector<std::uint32_t> slots;  // entry number + 1, 0 = free; empty = not built

  DictBox() : Box(Kind::DICT) {}

  static constexpr std::size_t SCANNED = 24;
  static constexpr std::uint64_t SPREAD = 0x9E3779B97F4A7C15u;

  // Multiplies to 128 bits and folds the upper half into the lower. Without that the low bits,
  // which choose the slot, would take in nothing of the product's upper half.
  static std::uint64_t folded(std::uint64_t a, std::uint64_t b) {
    __extension__ using Product = unsigned __int128;
    const Product product = Product(a) * b;
    return std::uint64_t(product) ^ std::uint64_t(product >> 64);
  }

  static std::uint32_t mark_of(const KeyView& key) {
    // Drawn at the first call and then kept, as marks already stored must go on matching. A mark
    // means nothing in another run and is not fit to be saved or sent.
    static const std::uint64_t SECRET = std::uint64_t(std::random_device()()) << 32 | std::random_device()();
    std::uint64_t first = std::uint64_t(key.number), last = 0, middle = SECRET;
    if (key.is_text) {
      const char* text = key.text.data();
      const std::size_t size = key.text.size();
      first = 0;
      if (size >= 8) {
        // The last bytes overlap with those before them.
        std::memcpy(&first, text, 8);
        std::memcpy(&last, text + size - 8, 8);
        // With 20 bytes, `first` holds bytes 0 to 7, `last` 12 to 19, and one turn here takes 8 to
        // 15. With 16 or fewer the two cover all and the loop does not run.
        for (std::size_t at = 8; at + 8 < size; at += 8) {
          std::uint64_t next = 0;
          std::memcpy(&next, text + at, 8);
          middle = folded(middle ^ next, SPREAD);
        }
      } else if (size >= 4) {
        std::memcpy(&first, text, 4);
        std::memcpy(&last, text + size - 4, 4);
      } else if (size > 0) {
        // One to three bytes: first, middle and last. Shorter texts read the same byte more than
        // once, so no length needs a case of its own.
        first = static_cast<unsigned char>(text[0]) | std::uint64_t(text[size / 2]) << 8;
        last = static_cast<unsigned char>(text[size - 1]);
      }
      // Without the length "a" and "aa" would get the same mark, as all the bytes read are equal.
      // It also sets the empty text apart from the number 0.
      last ^= (size + 1) * SPREAD;
    }
    return std::uint32_t(folded(first ^ middle, last ^ std::rotl(SECRET, 29)));
  }

  static bool equal(const Key& key, const KeyView& view) {
    // The number 1 and the text "1" are two different keys.
    return key.is_text() == view.is_text &&
           (view.is_text ? key.text() == view.text : key.number() == view.number);
  }

  std::ptrdiff_t find(const KeyView& key) {
    // The entry's index, or -1. Different keys can share a mark, so a match still has the keys
    // compared.
    const std::uint32_t mark = mark_of(key);
    const std::size_t count = marks.size();
    if (count <= SCANNED) {
      for (std::size_t i = 0; i < count; ++i)
        if (marks[i] == mark && equal(entries[i].key, key)) return std::ptrdiff_t(i);
      return -1;
    }
    if (slots.empty()) build_slots();
    // The number of slots is a power of two, so the mask does the work of a division. At least
    // half of them are free, so the search for a missing key meets a 0 and ends.
    const std::size_t mask = slots.size() - 1;
    for (std::size_t at = mark & mask; slots[at]; at = (at + 1) & mask) {
      const std::size_t i = slots[at] - 1;
      if (marks[i] == mark && equal(entries[i].key, key)) return std::ptrdiff_t(i);
    }
    return -1;
  }

  void add(Key key, Value value) {
    // Taken before the key is moved into its entry. Nothing here looks for a duplicate: the caller
    // must know that the key is missing, as Dict::set() does.
    const std::uint32_t mark = mark_of(key);
    if (entries.empty()) entries.reserve(8);  // most records have some keys
    entries.push_back({std::move(key), std::move(value)});
    marks.push_back(mark);
    if (slots.empty()) return;
    // Drops the table when more than half full; the next find() in a long record builds a larger
    // one. 25 entries get 128 slots, which last up to entry 64; with the 65th they go.
    if (entries.size() * 2 > slots.size())
      slots.clear();
    else
      place(entries.size() - 1);
  }

  void remove(std::size_t index) {
    const Value last_holder = std::move(entries[index].value);  // may free a tree that looks at this one
    entries.erase(entries.begin() + std::ptrdiff_t(index));
    marks.erase(marks.begin() + std::ptrdiff_t(index));
    // All entries behind the removed one have moved down, so the numbers in the slots are wrong
    // now. find() builds the table anew when it needs it.
    slots.clear();
  }

 private:
  void build_slots() {
    slots.assign(std::bit_ceil(entries.size() * 4), 0);
    for (std::size_t i = 0; i < entries.size(); ++i) place(i);
  }

  void place(std::size_t index) {
    const std::size_t mask = slots.size() - 1;
    // Takes the next free slot from the mark's own place on, wrapping at the end. find() walks the
    // same way, so it may stop at the first free slot.
    std::size_t at = marks[index] & mask;
    while (slots[at]) at = (at + 1) & mask;
    slots[at] = std::uint32_t(index) + 1;
  }
};

void destroy(Box* box) {
  // Deletes as the type that was made, so that the string or vector inside is freed with it. A new
  // kind with a box needs a case here, or its boxes would leak.
  switch (box->kind) {
    case Kind::TEXT:
      delete static_cast<TextBox*>(box);
      break;
    case Kind::ARRAY:
      delete static_cast<ArrayBox*>(box);
      break;
    case Kind::DICT:
      delete static_cast<DictBox*>(box);
      break;
    case Kind::VEC2:
      delete static_cast<Vec2Box*>(box);
      break;
    case Kind::VEC3:
      delete static_cast<Vec3Box*>(box);
      break;
    case Kind::COLOR:
      delete static_cast<ColorBox*>(box);
      break;
    case Kind::BYTES:
      delete static_cast<BytesBox*>(box);
      break;
    case Kind::FLOATS:
      delete static_cast<FloatsBox*>(box);
      break;
    default:
      break;
  }
}

}  // namespace detail

namespace {

// What look-ups return a reference to when there is nothing. Set up at compile time, so static
// objects of other files can already use it while they are being built.
constinit const Value NOTHING;

#ifdef NDEBUG
constexpr bool WATCHED = false;
#else
constexpr bool WATCHED = true;
#endif

void tell_loss(detail::Box& box, const KeyView& key) {
  // Clears the flag as it reads it, so each stray box is reported once, at the first write,
  // however many follow.
  if (!std::exchange(box.stray, false)) return;
  const std::string name = key.is_text ? std::string(key.text) : std::to_string(key.number);
  Log::error("Lost: \"" + name + "\" was written into a list or record that is not there. " +
             "make_array() and make_dict() store one first.");
}

bool boxed(Kind kind) {
  // Relies on the order of Kind: what has a box stands from TEXT on. A kind put on the wrong side
  // would have its number used as a pointer, or its box not counted.
  return kind >= Kind::TEXT;
}

// A real that is whole and fits 64 bits.
bool whole_real(double x) {
  // The upper bound is left out because 2^63 itself does not fit. NaN and the infinities fail the
  // comparisons.
  return x >= -0x1p63 && x < 0x1p63 && x == std::floor(x);
}

std::uint64_t mixed(std::uint64_t x) {
  // Each step can be undone, so two different numbers do not become the same one here.
  x = (x ^ (x >> 32)) * 0xD6E8FEB86659FD93u;
  x = (x ^ (x >> 32)) * 0xD6E8FEB86659FD93u;
  return x ^ (x >> 32);
}

std::uint64_t hash_real(double x) {
  // 0.0 and -0.0 are equal but differ in their bits, so both are hashed as 0.0.
  return mixed(std::bit_cast<std::uint64_t>(x == 0 ? 0.0 : x));
}

std::uint64_t hash_text(std::string_view text) {
  return std::hash<std::string_view>{}(text);
}

bool equal_numbers(std::int64_t a, double b) {
  // Compared as whole numbers. As reals, 2^53 + 1 would be rounded to 2^53 and seem equal to it.
  return whole_real(b) && std::int64_t(b) == a;
}

}  // namespace

// ---- Value

Value::Value(const detail::Ref& ref) : kind_(ref.get()->kind) {
  // Counts this Value as a user in its own right, so the box lives on when the Ref it came from is
  // gone.
  data_.box = ref.get();
  ++data_.box->users;
}

Value::Value(std::string_view text) : Value(detail::Ref(new detail::TextBox(text))) {}
// Shares the list's box instead of copying it: what is pushed through the handle later appears in
// this Value, too. A list without a box gets one here.
Value::Value(const Array& list) : Value(detail::Ref(list.own())) {}
Value::Value(const Dict& record) : Value(detail::Ref(record.own())) {}
Value::Value(const Vec2& v) : Value(detail::Ref(new detail::Vec2Box(v))) {}
Value::Value(const Vec3& v) : Value(detail::Ref(new detail::Vec3Box(v))) {}
Value::Value(const Color& c) : Value(detail::Ref(new detail::ColorBox(c))) {}
Value::Value(Bytes bytes) : Value(detail::Ref(new detail::BytesBox(std::move(bytes)))) {}
Value::Value(Floats numbers) : Value(detail::Ref(new detail::FloatsBox(std::move(numbers)))) {}

Value::Value(const Value& other) : kind_(other.kind_), data_(other.data_) {
  if (boxed(kind_)) ++data_.box->users;
}

// The source becomes none, so its destructor leaves alone the box whose count has passed to this
// Value.
Value::Value(Value&& other) noexcept : kind_(std::exchange(other.kind_, Kind::NONE)), data_(other.data_) {}

// `other` is already a copy or a moved value. After the swap it carries the old content and frees
// it on leaving, which also makes assigning a Value to itself harmless.
Value& Value::operator=(Value other) noexcept {
  std::swap(kind_, other.kind_);
  std::swap(data_, other.data_);
  return *this;
}

Value::~Value() {
  if (boxed(kind_) && --data_.box->users == 0) detail::destroy(data_.box);
}

bool Value::is_number() const {
  return kind_ == Kind::WHOLE || (kind_ == Kind::REAL && std::isfinite(data_.real));
}

bool Value::is_whole() const {
  return kind_ == Kind::WHOLE || (kind_ == Kind::REAL && whole_real(data_.real));
}

bool Value::flag(bool fallback) const {
  return kind_ == Kind::BOOL ? data_.flag : fallback;
}

double Value::real(double fallback, double low, double high) const {
  const double x = real(NOT_A_NUMBER);
  // NaN fails both comparisons and so ends at the fallback. A number outside the range does, too;
  // it is not moved to the nearer end.
  return x >= low && x <= high ? x : fallback;
}

std::int64_t Value::whole(std::int64_t fallback) const {
  if (kind_ == Kind::WHOLE) return data_.whole;
  // is_whole() has made sure that the real fits 64 bits, without which the cast would be
  // undefined.
  return is_whole() ? std::int64_t(data_.real) : fallback;
}

std::int64_t Value::whole(std::int64_t fallback, std::int64_t low, std::int64_t high) const {
  if (!is_whole()) return fallback;
  const std::int64_t x = whole();
  // Not clamped: 12 with fallback 5 and the range 0 to 10 gives 5, not 10.
  return x >= low && x <= high ? x : fallback;
}

// These as() forms do not look at the kind, so the caller must have done so. The reference points
// into this Value or its box and is good only as long as that is.
template <>
const double& Value::as() const {
  return data_.real;
}
template <>
const std::string& Value::as() const {
  return static_cast<const detail::TextBox*>(data_.box)->text;
}
template <>
const Vec2& Value::as() const {
  return static_cast<const detail::Vec2Box*>(data_.box)->v;
}
template <>
const Vec3& Value::as() const {
  return static_cast<const detail::Vec3Box*>(data_.box)->v;
}
template <>
const Color& Value::as() const {
  return static_cast<const detail::ColorBox*>(data_.box)->c;
}

std::string Value::text(std::string_view fallback) const {
  return is_text() ? as<std::string>() : std::string(fallback);
}

Array Value::array() const {
  // The handle shares the box, so writing through it changes this Value. Any other kind gives a
  // loose empty list, and what is written there reaches nobody.
  if (is_array()) return Array(data_.box);
  Array nothing;
  // own() makes the box at once, as the flag has to sit where copies of the handle will find it,
  // too.
  if (WATCHED) nothing.own()->stray = true;
  return nothing;
}
Dict Value::dict() const {
  if (is_dict()) return Dict(data_.box);
  Dict nothing;
  if (WATCHED) nothing.own()->stray = true;
  return nothing;
}

Vec2 Value::vec2(const Vec2& fallback) const {
  if (kind_ == Kind::VEC2) return finite(as<Vec2>()) ? as<Vec2>() : fallback;
  if (!is_array()) return fallback;
  // A list of exactly two finite numbers counts as a vector as well, which is the form numbers()
  // gives. One wrong element leads to the whole fallback.
  const auto& list = static_cast<const detail::ArrayBox*>(data_.box)->values;
  if (list.size() != 2 || !list[0].is_number() || !list[1].is_number()) return fallback;
  return {list[0].real(), list[1].real()};
}

Vec3 Value::vec3(const Vec3& fallback) const {
  if (kind_ == Kind::VEC3) return finite(as<Vec3>()) ? as<Vec3>() : fallback;
  if (!is_array()) return fallback;
  const auto& list = static_cast<const detail::ArrayBox*>(data_.box)->values;
  if (list.size() != 3 || !list[0].is_number() || !list[1].is_number() || !list[2].is_number())
    return fallback;
  return {list[0].real(), list[1].real(), list[2].real()};
}

Color Value::color(const Color& fallback) const {
  if (kind_ == Kind::COLOR) return as<Color>();
  return is_text() ? hex_color(as<std::string>(), fallback) : fallback;
}

const Bytes& Value::bytes() const {
  static const Bytes none;
  return kind_ == Kind::BYTES ? static_cast<const detail::BytesBox*>(data_.box)->bytes : none;
}

const Floats& Value::floats() const {
  static const Floats none;
  return kind_ == Kind::FLOATS ? static_cast<const detail::FloatsBox*>(data_.box)->numbers : none;
}

bool Value::operator==(const Value& other) const {
  if (kind_ != other.kind_) {
    // A whole and a real number are equal when they have the same value, so 1 equals 1.0. hash()
    // must follow every such rule.
    if (kind_ == Kind::WHOLE && other.kind_ == Kind::REAL)
      return equal_numbers(data_.whole, other.data_.real);
    if (kind_ == Kind::REAL && other.kind_ == Kind::WHOLE)
      return equal_numbers(other.data_.whole, data_.real);
    return false;
  }
  switch (kind_) {
    case Kind::NONE:
      return true;
    case Kind::BOOL:
      return data_.flag == other.data_.flag;
    case Kind::WHOLE:
      return data_.whole == other.data_.whole;
    case Kind::REAL:
      // NaN differs from itself here, yet a list that holds one equals itself, because the same
      // box ends the comparison early.
      return data_.real == other.data_.real;
    case Kind::TEXT:
      return data_.box == other.data_.box || as<std::string>() == other.as<std::string>();
    case Kind::ARRAY: {
      const auto& a = static_cast<const detail::ArrayBox*>(data_.box)->values;
      const auto& b = static_cast<const detail::ArrayBox*>(other.data_.box)->values;
      return &a == &b || a == b;
    }
    case Kind::DICT: {
      const auto* a = static_cast<const detail::DictBox*>(data_.box);
      // Not const, since find() may have to build the slots of a long record.
      auto* b = static_cast<detail::DictBox*>(other.data_.box);
      if (a == b) return true;
      // With equal sizes and each key there once, it is enough to find every entry of one record
      // in the other.
      if (a->entries.size() != b->entries.size()) return false;
      for (std::size_t i = 0; i < a->entries.size(); ++i) {
        const Dict::Entry& entry = a->entries[i];
        // Equal records mostly hold their keys in the same order.
        const std::ptrdiff_t at = b->marks[i] == a->marks[i] && b->entries[i].key == entry.key
                                      ? std::ptrdiff_t(i)
                                      : b->find(entry.key);
        if (at < 0 || !(entry.value == b->entries[at].value)) return false;
      }
      return true;
    }
    case Kind::VEC2:
      return as<Vec2>() == other.as<Vec2>();
    case Kind::VEC3:
      return as<Vec3>() == other.as<Vec3>();
    case Kind::COLOR:
      return color() == other.color();
    case Kind::BYTES:
      return bytes() == other.bytes();
    case Kind::FLOATS:
      return floats() == other.floats();
  }
  return false;
}

bool Value::same(const Value& other) const {
  return kind_ == other.kind_ && boxed(kind_) && data_.box == other.data_.box;
}

std::uint64_t Value::hash() const {
  // Values equal under == must give the same hash. The kind goes in for the others, but numbers
  // leave it out, as a whole one can equal a real one.
  const std::uint64_t seed = mixed(std::uint64_t(kind_) + 0x51ED);
  switch (kind_) {
    case Kind::NONE:
      return seed;
    case Kind::BOOL:
      return seed + data_.flag;
    case Kind::WHOLE:
      // Hashed as a real, so that 1 and 1.0 agree. Large neighbors may round to the same real and
      // share a hash; == still tells them apart.
      return hash_real(double(data_.whole));
    case Kind::REAL:
      return hash_real(data_.real);
    case Kind::TEXT:
      return hash_text(as<std::string>());
    case Kind::ARRAY: {
      std::uint64_t sum = seed;
      // Mixed after each element, so that [1, 2] and [2, 1] come out different.
      for (const Value& value : array()) sum = mixed(sum * 31 + value.hash());
      return sum;
    }
    case Kind::DICT: {
      std::uint64_t sum = seed;  // added up, so that the order of keys does not matter
      for (const auto& [key, value] : dict())
        sum += mixed((key.is_text() ? hash_text(key.text()) : mixed(std::uint64_t(key.number()))) * 31 +
                     value.hash());
      return sum;
    }
    case Kind::VEC2: {
      const Vec2& v = as<Vec2>();
      return mixed(seed + hash_real(v.x) * 31 + hash_real(v.y));
    }
    case Kind::VEC3: {
      const Vec3& v = as<Vec3>();
      return mixed(seed + hash_real(v.x) * 961 + hash_real(v.y) * 31 + hash_real(v.z));
    }
    case Kind::COLOR: {
      const Color c = color();
      return mixed(seed + hash_real(c.r) * 29791 + hash_real(c.g) * 961 + hash_real(c.b) * 31 +
                   hash_real(c.a));
    }
    case Kind::BYTES:
      return seed + hash_text({reinterpret_cast<const char*>(bytes().data()), bytes().size()});
    case Kind::FLOATS: {
      std::uint64_t sum = seed;
      for (const float x : floats()) sum = mixed(sum * 31 + hash_real(x));
      return sum;
    }
  }
  return seed;
}

std::size_t Value::own_memory() const {
  constexpr std::size_t AROUND = 16, SHORT_TEXT = 15;  // the allocator's share; what a text holds in itself
  const auto text_memory = [](const std::string& text) {
    // Counts the capacity, not the length, because reserved room is taken, too. Short texts lie
    // inside the string object, which is already part of the box or entry.
    return text.capacity() > SHORT_TEXT ? text.capacity() + AROUND : 0;
  };
  switch (kind_) {
    case Kind::TEXT:
      return sizeof(detail::TextBox) + AROUND + text_memory(as<std::string>());
    case Kind::ARRAY: {
      const auto& values = static_cast<const detail::ArrayBox*>(data_.box)->values;
      // Two allocations, the box and its buffer. A record has four: the box, entries, marks and
      // slots.
      return sizeof(detail::ArrayBox) + values.capacity() * sizeof(Value) + 2 * AROUND;
    }
    case Kind::DICT: {
      const auto& record = *static_cast<const detail::DictBox*>(data_.box);
      std::size_t sum = sizeof(detail::DictBox) + record.entries.capacity() * sizeof(Dict::Entry) +
                        (record.marks.capacity() + record.slots.capacity()) * sizeof(std::uint32_t) +
                        4 * AROUND;
      for (const Dict::Entry& entry : record.entries) sum += text_memory(entry.key.text());
      return sum;
    }
    case Kind::BYTES:
      return sizeof(detail::BytesBox) + bytes().capacity() + 2 * AROUND;
    case Kind::FLOATS:
      return sizeof(detail::FloatsBox) + floats().capacity() * sizeof(float) + 2 * AROUND;
    default:
      // The vectors are counted like a color; kinds without a box take nothing beyond the Value
      // itself.
      return boxed(kind_) ? sizeof(detail::ColorBox) + AROUND : 0;
  }
}

std::size_t Value::memory() const {
  std::size_t sum = own_memory();
  // array() and dict() give something empty for other kinds, so both loops can stand here without
  // a test. A box reached by two ways is counted twice, and a list that contained itself would
  // never come to an end.
  for (const Value& value : array()) sum += value.memory();
  for (const Dict::Entry& entry : dict()) sum += entry.value.memory();
  return sum;
}

Value Value::copy() const {
  if (is_array()) return array().copy();
  if (is_dict()) return dict().copy();
  return *this;  // the other kinds never change once made
}

// ---- Array

Array::Array(detail::Box* box) : box_(box) {}
// own() gives the source a box even when it is empty. Otherwise two copies of a new list would
// each make their own at the first push and drift apart.
Array::Array(const Array& other) : box_(other.own()) {}
Array& Array::operator=(const Array& other) {
  box_ = detail::Ref(other.own());
  return *this;
}

Array::Array(std::initializer_list<Value> values) {
  own()->values = values;
}

detail::ArrayBox* Array::own() const {
  // Sets box_ even in a const handle, so looking at a list through own() can allocate memory.
  if (!box_) box_ = detail::Ref(new detail::ArrayBox);
  return held();
}

detail::ArrayBox* Array::held() const {
  return static_cast<detail::ArrayBox*>(box_.get());
}

bool Array::same(const Array& other) const {
  // Goes through own() so that two new lists without a box count as two, not as the same null.
  return own() == other.own();
}

std::size_t Array::size() const {
  return box_ ? held()->values.size() : 0;
}
const Value& Array::operator[](std::size_t index) const {
  // The reference points into the list's memory, so adding or removing elements can leave it
  // dangling.
  return index < size() ? held()->values[index] : NOTHING;
}
const Value* Array::begin() const {
  return box_ ? held()->values.data() : nullptr;
}
const Value* Array::end() const {
  // Without a box this is null plus 0, so begin and end are equal and loops do nothing.
  return begin() + size();
}
const Value& Array::back() const {
  // For an empty list size() - 1 wraps to the largest index, which is out of range and gives the
  // empty Value.
  return (*this)[size() - 1];
}
Array Array::array(std::size_t index) const {
  return (*this)[index].array();
}
Dict Array::dict(std::size_t index) const {
  return (*this)[index].dict();
}

// Takes the value as its own copy, so an element of this very list can be pushed even if the
// vector has to move its memory.
void Array::push(Value value) {
  tell_loss(*own(), size());
  own()->values.push_back(std::move(value));
}

void Array::insert(std::size_t index, Value value) {
  tell_loss(*own(), index);
  std::vector<Value>& values = own()->values;
  // An index beyond the end appends; no gap is left as with set().
  values.insert(values.begin() + std::ptrdiff_t(std::min(index, values.size())), std::move(value));
}

void Array::set(std::size_t index, Value value) {
  tell_loss(*own(), index);
  std::vector<Value>& values = own()->values;
  // Fills the gap with none: set(3, x) on a list of one element leaves two empty Values before x.
  if (index >= values.size()) values.resize(index + 1);
  values[index] = std::move(value);
}

void Array::remove(std::size_t index) {
  if (index >= size()) return;
  // Held until the function ends, so that whatever its end sets free finds the list already closed
  // up.
  const Value last_holder = std::move(held()->values[index]);
  held()->values.erase(held()->values.begin() + std::ptrdiff_t(index));
}

void Array::exchange(std::size_t a, std::size_t b) {
  // If either index is out of range, nothing happens.
  if (std::max(a, b) < size()) std::swap(held()->values[a], held()->values[b]);
}

void Array::clear() {
  if (!box_) return;
  // The old elements are freed on leaving, when the list is already empty to anyone who still
  // looks at it.
  const std::vector<Value> last_holders = std::move(held()->values);
  held()->values.clear();
}

std::ptrdiff_t Array::find(const Value& value) const {
  // Goes by ==, so a whole 1 also finds a real 1.0, and an equal list is found even if it is
  // another box.
  const Value* found = std::find(begin(), end(), value);
  return found == end() ? -1 : found - begin();
}

bool Array::operator==(const Array& other) const {
  return std::equal(begin(), end(), other.begin(), other.end());
}

Array Array::copy() const {
  Array result;
  std::vector<Value>& values = result.own()->values;
  values.reserve(size());
  for (const Value& value : *this) values.push_back(value.copy());
  return result;
}

Array Array::shallow() const {
  Array result;
  // Copies the Values alone: lists and records inside remain shared with the original, unlike in
  // copy().
  if (box_) result.own()->values = held()->values;
  return result;
}

// ---- Dict

Dict::Dict(detail::Box* box) : box_(box) {}
Dict::Dict(const Dict& other) : box_(other.own()) {}
Dict& Dict::operator=(const Dict& other) {
  box_ = detail::Ref(other.own());
  return *this;
}

Dict::Dict(std::initializer_list<std::pair<Key, Value>> entries) {
  // With a key given twice the later value wins, at the place of the first.
  for (const auto& [key, value] : entries) set(key, value);
}

detail::DictBox* Dict::own() const {
  if (!box_) box_ = detail::Ref(new detail::DictBox);
  return held();
}

detail::DictBox* Dict::held() const {
  return static_cast<detail::DictBox*>(box_.get());
}

bool Dict::same(const Dict& other) const {
  return own() == other.own();
}

std::size_t Dict::size() const {
  return box_ ? held()->entries.size() : 0;
}

const Value* Dict::find(KeyView key) const {
  const std::ptrdiff_t at = box_ ? held()->find(key) : -1;
  // Points into the entries, so it is valid only until the record gains or loses a key.
  return at < 0 ? nullptr : &held()->entries[at].value;
}

const Value& Dict::operator[](KeyView key) const {
  const Value* found = find(key);
  return found ? *found : NOTHING;
}

const Dict::Entry* Dict::begin() const {
  return box_ ? held()->entries.data() : nullptr;
}
const Dict::Entry* Dict::end() const {
  return begin() + size();
}

std::vector<Key> Dict::keys() const {
  // A copy of the keys, so that the caller can change the record while going through them; a loop
  // over the entries themselves could lose its footing.
  std::vector<Key> result;
  result.reserve(size());
  for (const Entry& entry : *this) result.push_back(entry.key);
  return result;
}

bool Dict::is(KeyView key, std::string_view text) const {
  const Value& value = (*this)[key];
  return value.is_text() && value.as<std::string>() == text;
}

Array Dict::array(KeyView key) const {
  return (*this)[key].array();
}
Dict Dict::dict(KeyView key) const {
  return (*this)[key].dict();
}

Array Dict::make_array(KeyView key) {
  // A value of another kind under this key is replaced. The handle returned shares the stored box,
  // so what is written to it lands in this record.
  if (!(*this)[key].is_array()) set(key, Array());
  return array(key);
}

Dict Dict::make_dict(KeyView key) {
  if (!(*this)[key].is_dict()) set(key, Dict());
  return dict(key);
}

void Dict::set(KeyView key, Value value) {
  detail::DictBox* box = own();
  tell_loss(*box, key);
  const std::ptrdiff_t at = box->find(key);
  // An existing key keeps its place in the order; a new one goes to the end. This search is also
  // what keeps keys from appearing twice.
  if (at >= 0)
    std::swap(box->entries[at].value, value);  // the old value goes last
  else
    box->add(key.is_text ? Key(key.text) : Key(key.number), std::move(value));
}

bool Dict::remove(KeyView key) {
  const std::ptrdiff_t at = box_ ? held()->find(key) : -1;
  if (at >= 0) held()->remove(std::size_t(at));
  return at >= 0;
}

void Dict::clear() {
  if (!box_) return;
  const std::vector<Entry> last_holders = std::move(held()->entries);
  held()->entries.clear();
  // find() goes by the marks, so any left behind would lead it to entries that are gone.
  held()->marks.clear();
  held()->slots.clear();
}

void Dict::merge(const Dict& other) {
  if (same(other)) return;
  // The other record's values win and are shared, not copied. Records under the same key are
  // replaced whole, not merged with each other.
  for (const auto& [key, value] : other) set(key, value);
}

void Dict::fill(const Dict& other) {
  if (same(other)) return;
  // Keys this record has keep their values; the rest are added at the end, in the other's order.
  for (const auto& [key, value] : other)
    if (!has(key)) set(key, value);
}

bool Dict::operator==(const Dict& other) const {
  // Wrapping shares the boxes and copies no entries. The order of keys does not matter in the
  // comparison.
  return Value(*this) == Value(other);
}

Dict Dict::copy() const {
  // Brings keys and marks along; marks depend on the keys alone, so only the values need replacing
  // by copies of their own.
  Dict result = shallow();
  if (box_)
    for (Entry& entry : result.own()->entries) entry.value = entry.value.copy();
  return result;
}

Dict Dict::shallow() const {
  Dict result;
  if (!box_) return result;
  detail::DictBox* box = result.own();
  box->entries = held()->entries;
  // The slots stay behind: if the new record is long enough to need them, its first find() builds
  // them.
  box->marks = held()->marks;
  return result;
}

Dict Dict::without(std::initializer_list<KeyView> keys) const {
  // Works on a new record, so this one keeps its keys. Keys that are not there are passed over.
  Dict result = shallow();
  for (const KeyView& key : keys) result.remove(key);
  return result;
}

Array numbers(const Vec2& v) {
  return {v.x, v.y};
}
Array numbers(const Vec3& v) {
  return {v.x, v.y, v.z};
}

}  // namespace tess
