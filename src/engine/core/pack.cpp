/*
 * Turns value trees into bytes and back. Packer walks the tree recursively and appends to one
 * buffer, which packed hands over only if the whole walk succeeded. Unpacker reads forward with a
 * single cursor and a failure flag that is never cleared: once it is set no bytes count as left,
 * so later reads give zero or empty results and the loops stop. That lets the readers go on
 * without checking every step, because the public value function looks at the flag and the cursor
 * at the end.
 */
#include "engine/core/pack.hpp"

#include <algorithm>
#include <bit>

#include "engine/core/text.hpp"
#include "engine/core/tree_memory.hpp"

// A value is a mark and its content. Counts and whole numbers take seven bits a
// byte, lowest first; reals are little-endian.

namespace tess::Pack {
namespace {

// The positions in this list are the numbers written to the bytes. Inserting or reordering marks
// changes the meaning of existing data and the digests made from it.
enum Mark : std::uint8_t {
  NONE,
  FALSE,
  TRUE,
  WHOLE,   // zigzag: the sign in the lowest bit
  REAL,    // 8 bytes
  SINGLE,  // 4 bytes, for reals that they hold exactly
  TEXT,    // count, UTF-8
  ARRAY,   // count, values
  DICT,    // count, then key and value in turn; a key is a text or a whole number
  VEC2,    // 8 bytes a part
  VEC3,
  COLOR,
  BYTES,  // count, bytes
  FLOATS  // count, 4 bytes each
};

bool key_before(const Dict::Entry* a, const Dict::Entry* b) {
  // Whole-number keys come before text keys. When the kinds differ, a goes first exactly if b is
  // the text.
  if (a->key.is_text() != b->key.is_text()) return b->key.is_text();
  return a->key.is_text() ? a->key.text() < b->key.text() : a->key.number() < b->key.number();
}

// Appends to out as it goes, so after add returns false the buffer holds an incomplete tree and
// must be dropped.
class Packer {
 public:
  Bytes out;

  explicit Packer(bool sorted) : sorted_(sorted) {}

  bool add(const Value& value, int depth = 0) {
    switch (value.kind()) {
      case Kind::NONE:
        mark(NONE);
        return true;
      case Kind::BOOL:
        mark(value.flag() ? TRUE : FALSE);
        return true;
      case Kind::WHOLE:
        whole(value.whole());
        return true;
      case Kind::REAL:
        real(value.as<double>());
        return true;
      case Kind::TEXT:
        text(value.as<std::string>());
        return true;
      case Kind::ARRAY:
        // The root has depth 0, so 64 nested containers pass and the next is refused. Plain values
        // may still sit inside the innermost one. Unpacker applies the same limit.
        return depth < MAX_DEPTH && array(value.array(), depth);
      case Kind::DICT:
        return depth < MAX_DEPTH && dict(value.dict(), depth);
      case Kind::VEC2:
        mark(VEC2);
        for (int i = 0; i < 2; ++i) fixed(value.as<Vec2>()[i]);
        return true;
      case Kind::VEC3:
        mark(VEC3);
        for (int i = 0; i < 3; ++i) fixed(value.as<Vec3>()[i]);
        return true;
      case Kind::COLOR: {
        const Color c = value.color();
        mark(COLOR);
        for (const double part : {c.r, c.g, c.b, c.a}) fixed(part);
        return true;
      }
      case Kind::BYTES:
        mark(BYTES);
        raw(value.bytes());
        return true;
      case Kind::FLOATS:
        mark(FLOATS);
        number(value.floats().size());
        for (const float x : value.floats()) fixed(x);
        return true;
    }
    return false;
  }

 private:
  void mark(Mark mark) { out.push_back(mark); }

  void number(std::uint64_t x) {
    // The high bit says that more bytes follow: 300 becomes 0xAC, 0x02. Zero still takes one byte.
    for (; x >= 0x80; x >>= 7) out.push_back(std::uint8_t(x | 0x80));
    out.push_back(std::uint8_t(x));
  }

  template <class Real>
  void fixed(Real x) {
    using Bits = std::conditional_t<sizeof(Real) == 4, std::uint32_t, std::uint64_t>;
    const Bits bits = std::bit_cast<Bits>(x);
    // Shifting the bits out makes the byte order independent of the machine's own.
    for (std::size_t i = 0; i < sizeof(Real); ++i) out.push_back(std::uint8_t(bits >> 8 * i));
  }

  void raw(ByteView bytes) {
    number(bytes.size());
    out.insert(out.end(), bytes.begin(), bytes.end());
  }

  void whole(std::int64_t x) {
    mark(WHOLE);
    // The shift by 63 gives all ones for a negative number, so 0, -1, 1, -2 become 0, 1, 2, 3 and
    // small negative numbers stay short.
    number(std::uint64_t(x) << 1 ^ std::uint64_t(x >> 63));
  }

  void real(double x) {
    const auto single = float(x);
    // Comparing bits rather than values lets a NaN take the short form too if it survives the
    // round trip, since it never equals itself. 0.5 takes 4 bytes after its mark, 0.1 takes 8.
    if (std::bit_cast<std::uint64_t>(double(single)) == std::bit_cast<std::uint64_t>(x)) {
      mark(SINGLE);
      fixed(single);
    } else {
      mark(REAL);
      fixed(x);
    }
  }

  void text(std::string_view text) {
    mark(TEXT);
    raw(text);
  }

  bool array(const Array& list, int depth) {
    mark(ARRAY);
    number(list.size());
    // Stops at the first value that can't be packed; the count written before it does no harm, as
    // the whole buffer is then dropped.
    return std::all_of(list.begin(), list.end(), [&](const Value& value) { return add(value, depth + 1); });
  }

  bool dict(const Dict& record, int depth) {
    mark(DICT);
    number(record.size());
    // Sorting pointers leaves the record and its values where they are.
    std::vector<const Dict::Entry*> entries;
    entries.reserve(record.size());
    for (const Dict::Entry& entry : record) entries.push_back(&entry);
    if (sorted_) std::sort(entries.begin(), entries.end(), key_before);
    return std::all_of(entries.begin(), entries.end(), [&](const Dict::Entry* entry) {
      // Keys carry the same marks as values, which is how the reader tells the two kinds apart.
      if (entry->key.is_text())
        text(entry->key.text());
      else
        whole(entry->key.number());
      return add(entry->value, depth + 1);
    });
  }

  bool sorted_;
};

// Every count is checked against the bytes left before anything is made of it.
class Unpacker {
 public:
  // Keeps a view, so the bytes must outlive the reader. Input above the limit fails before the
  // first read, and the same limit is given to the memory count.
  Unpacker(ByteView bytes, std::size_t limit)
      : bytes_(bytes), memory_(limit), failed_(bytes.size() > limit) {}

  bool failed() const { return failed_; }
  // Reaching the exact end is part of success, so extra bytes after a complete tree are refused.
  bool finished() const { return !failed_ && at_ == bytes_.size(); }

  Value value(int depth = 0) {
    // Nested values come through here as well, not straight through next, so each one is put to
    // memory_.
    Value read = next(depth);
    return memory_.takes(read) ? read : fail();
  }

 private:
  Value next(int depth) {
    switch (byte()) {
      case NONE:
        return {};
      case FALSE:
        return false;
      case TRUE:
        return true;
      case WHOLE:
        return whole();
      case REAL:
        return fixed<double>();
      case SINGLE:
        return double(fixed<float>());
      case TEXT:
        return text();
      case ARRAY:
        return array(depth);
      case DICT:
        return dict(depth);
      case VEC2: {
        // The parts are read in separate declarators because these run in order; as arguments of
        // one call, their order would not be fixed.
        const double x = fixed<double>(), y = fixed<double>();
        return Vec2(x, y);
      }
      case VEC3: {
        const double x = fixed<double>(), y = fixed<double>(), z = fixed<double>();
        return Vec3(x, y, z);
      }
      case COLOR: {
        const double r = fixed<double>(), g = fixed<double>(), b = fixed<double>(), a = fixed<double>();
        return Color{r, g, b, a};
      }
      case BYTES:
        return ByteView(take(count(1))).copy();
      case FLOATS: {
        // The count is checked before the list is made, so a short message can't claim a huge one
        // and force the allocation.
        Floats numbers(count(sizeof(float)));
        for (float& x : numbers) x = fixed<float>();
        return numbers;
      }
    }
    return fail();
  }

  Value fail() {
    failed_ = true;
    return {};
  }

  // Zero after a failure is what makes the failure stick: byte, take and count all ask here.
  std::size_t left() const { return failed_ ? 0 : bytes_.size() - at_; }

  std::uint8_t byte() {
    if (left() > 0) return bytes_[at_++];
    failed_ = true;
    return NONE;
  }

  std::span<const std::uint8_t> take(std::size_t size) {
    // Comparing with what is left avoids adding size to the cursor, a sum that could overflow.
    if (size > left()) {
      failed_ = true;
      return {};
    }
    at_ += size;
    return bytes_.subspan(at_ - size, size);
  }

  std::uint64_t number() {
    std::uint64_t x = 0;
    for (int shift = 0; shift < 64; shift += 7) {
      const std::uint8_t next = byte();
      // The tenth byte has room for one bit only, so it must be 0 or 1; that also ends the number
      // there.
      if (shift == 63 && next > 1) break;  // beyond 64 bits
      x |= std::uint64_t(next & 0x7F) << shift;
      if (next < 0x80) return x;
    }
    failed_ = true;
    return 0;
  }

  // A count of things that take at least `size` bytes each.
  std::size_t count(std::size_t size) {
    const std::uint64_t n = number();
    // Dividing avoids the overflow that n * size could have. With 10 bytes left and 4 a piece, at
    // most 2 are accepted.
    if (n > left() / size) failed_ = true;
    return failed_ ? 0 : std::size_t(n);
  }

  template <class Real>
  Real fixed() {
    using Bits = std::conditional_t<sizeof(Real) == 4, std::uint32_t, std::uint64_t>;
    Bits bits = 0;
    int shift = 0;
    // A failed take gives an empty span, so the loop is skipped and the result is zero.
    for (const std::uint8_t next : take(sizeof(Real))) {
      bits |= Bits(next) << shift;
      shift += 8;
    }
    return std::bit_cast<Real>(bits);
  }

  std::int64_t whole() {
    const std::uint64_t x = number();
    // The lowest bit becomes a mask of all zeros or all ones: 3 gives 1 with every bit flipped,
    // which is -2.
    return std::int64_t(x >> 1 ^ (0 - (x & 1)));
  }

  std::string_view text() {
    const std::string_view text = ByteView(take(count(1))).chars();
    if (!Text::is_utf8(text)) failed_ = true;
    return failed_ ? std::string_view() : text;
  }

  Value array(int depth) {
    // One byte is the least a value can take, its mark alone.
    const std::size_t size = count(1);
    if (depth >= MAX_DEPTH) return fail();
    Array list;
    for (std::size_t i = 0; i < size && !failed_; ++i) list.push(value(depth + 1));
    return list;
  }

  Value dict(int depth) {
    // Two bytes an entry is a lower bound, enough to keep the count in proportion to the input.
    const std::size_t size = count(2);
    if (depth >= MAX_DEPTH) return fail();
    Dict record;
    for (std::size_t i = 0; i < size && !failed_; ++i) {
      const std::uint8_t kind = byte();
      if (kind != TEXT && kind != WHOLE) return fail();
      // The key is read in a statement before its value, matching the order in the bytes.
      const KeyView key = kind == TEXT ? KeyView(text()) : KeyView(whole());
      record.set(key, value(depth + 1));
      if (record.size() != i + 1) return fail();  // the same key twice
    }
    return record;
  }

  ByteView bytes_;
  std::size_t at_ = 0;
  TreeMemory memory_;
  bool failed_;
};

Bytes packed(const Value& value, bool sorted) {
  Packer packer(sorted);
  // Empty bytes can stand for failure because a packed value has at least its mark.
  return packer.add(value) ? std::move(packer.out) : Bytes();
}

}  // namespace

Bytes bytes(const Value& value) {
  return packed(value, false);
}

Bytes canonical(const Value& value) {
  // Dicts with the same entries in a different order give the same bytes here, but not in bytes.
  return packed(value, true);
}

std::optional<Value> value(ByteView bytes, std::size_t limit) {
  Unpacker unpacker(bytes, limit);
  Value result = unpacker.value();
  // The optional separates a failure from a valid tree that is just NONE.
  if (!unpacker.finished()) return std::nullopt;
  return result;
}

}  // namespace tess::Pack
