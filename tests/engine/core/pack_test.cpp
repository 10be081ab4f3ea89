/*
 * Tests the binary packing of value trees: exact round trips, a canonical form, and refusal of
 * damaged input. Global operator new is replaced here for the whole test program, so that the
 * tests can see how much memory a read asks for. A test sets one of the two counters to 0 just
 * before a read and looks at it right after, before other allocations can blur it.
 */
#include "engine/core/pack.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "engine/core/json.hpp"
#include "engine/core/random.hpp"

// The greatest piece of memory asked for since it was last set to 0, and all of them together.
static std::size_t greatest_request = 0, requested = 0;

// The counting sits in this form because the throwing one below calls it, so a request through
// either is counted once.
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  greatest_request = std::max(greatest_request, size);
  requested += size;
  // malloc may answer null for a size of 0, which would look like a failed allocation.
  return std::malloc(size ? size : 1);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
  if (void* memory = operator new(size, std::nothrow)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept {
  std::free(memory);
}
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
  std::free(memory);
}

namespace tess {
namespace {

Value every_kind() {
  return Dict{{"z", Array{{}, true, false, 0, -1, INT64_MAX, INT64_MIN}},
              {"reals", Array{0.5, 0.1, -0.0, INF, 1e300}},
              {7, "seven"},
              {"7", "文字"},
              {"vectors", Array{Vec2(0.1, 2), Vec3(1, 2, INF), Color{0.1, 0.2, 0.3, 0.4}}},
              {"raw", Array{Bytes{0, 255}, Floats{0.5f, -1}, Bytes(), ""}},
              {"a", Dict{{"deep", Array{Dict()}}}}};
}

TEST(Pack, EveryKindComesBackInItsPlace) {
  const Value tree = every_kind();
  const auto read = Pack::value(Pack::bytes(tree));
  ASSERT_TRUE(read);
  EXPECT_EQ(*read, tree);
  EXPECT_EQ(read->dict().keys(), tree.dict().keys());
  EXPECT_EQ(Pack::bytes(*read), Pack::bytes(tree)) << "kinds and the sign of zero too";

  // bytes keeps the order in which keys were added, while canonical sorts them. Even canonical
  // keeps 2 and 2.0 apart, unlike Json::identity_text.
  const Dict mixed{{"b", 2}, {3, 1}, {"a", 1}}, sorted{{3, 1}, {"a", 1}, {"b", 2}};
  EXPECT_NE(Pack::bytes(mixed), Pack::bytes(sorted));
  EXPECT_EQ(Pack::canonical(mixed), Pack::canonical(sorted));
  EXPECT_NE(Pack::canonical(Array{2}), Pack::canonical(Array{2.0}));

  // 64 arrays around the number still pack. With one more, bytes answers with nothing, which is
  // how it reports failure.
  Value deep = 1;
  for (int i = 0; i < 64; ++i) deep = Array{deep};
  EXPECT_TRUE(Pack::value(Pack::bytes(deep)));
  EXPECT_TRUE(Pack::bytes(Array{deep}).empty());
}

TEST(Pack, DamagedBytesAreRefusedWithoutTakingMemoryForThem) {
  Array parts;
  for (int i = 0; i < 40; ++i) parts.push(every_kind());
  const Bytes whole = Pack::bytes(parts);
  const auto try_to_read = [&](ByteView bytes) {
    greatest_request = 0;
    const auto value = Pack::value(bytes);
    // The bound comes from the whole packing even for shorter input, so a damaged count that led
    // to one huge reservation would show here.
    EXPECT_LE(greatest_request, 16 * whole.size());
    return value;
  };
  EXPECT_TRUE(try_to_read(whole));
  // No proper beginning of the packing may pass for a complete value, and neither may the packing
  // with a byte left over.
  for (std::size_t size = 0; size < whole.size(); ++size)
    ASSERT_FALSE(try_to_read(ByteView(whole).first(size))) << size;
  Bytes longer = whole;
  longer.push_back(0);
  EXPECT_FALSE(try_to_read(longer));

  Random random(5);
  for (int i = 0; i < 20000; ++i) {
    Bytes changed(whole.begin(), whole.begin() + 400);
    for (int k = 0; k < 3; ++k) changed[random.whole(0, 399)] = std::uint8_t(random.draw());
    // Changed bytes may still happen to form a value. Then it must be sound enough to be packed
    // again.
    if (const auto value = try_to_read(changed)) Pack::bytes(*value);
  }

  // Counts that no memory could hold, bad texts, doubled keys and unknown marks.
  for (const Bytes& bytes :
       {Bytes{7, 0xFF, 0xFF, 0xFF, 0xFF, 0x0F}, Bytes{13, 0xFF, 0xFF, 0xFF, 0xFF, 0x0F, 1, 2},
        Bytes{6, 1, 0xFF}, Bytes{8, 2, 6, 1, 'a', 0, 6, 1, 'a', 0}, Bytes{99}})
    EXPECT_FALSE(try_to_read(bytes));
}

// A record of a few bytes takes hundreds once it is read.
TEST(Pack, ManySmallThingsTakeLittleMemory) {
  Array records, lists;
  for (int i = 0; i < 50'000; ++i) {
    records.push(Dict{{"", Value()}});
    lists.push(Array{Value()});
  }
  for (const Array& many : {records, lists}) {
    const Bytes packed = Pack::bytes(many);
    const std::string text = *Json::write(many);
    // 35e6 bytes for 50,000 records are about 700 for each, and 5e6 for the lists about 100.
    EXPECT_NEAR(double(Value(many).memory()), many.same(records) ? 35e6 : 5e6, 2e6);
    EXPECT_TRUE(Pack::value(packed));
    EXPECT_TRUE(Json::parse(text));
    requested = 0;
    // The second argument limits the memory of the result. The packed size is far too little for
    // it, so the read has to give up.
    EXPECT_FALSE(Pack::value(packed, packed.size()));
    // requested adds up what has been freed as well, so building the full tree and refusing it
    // afterwards would not go unnoticed.
    EXPECT_LE(requested, 60 * packed.size());
    requested = 0;
    Json::parse(text, text.size());
    EXPECT_LE(requested, 60 * text.size());
  }
}

}  // namespace
}  // namespace tess
