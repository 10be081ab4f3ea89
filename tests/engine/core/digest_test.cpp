/*
 * Pins down results that must not change between builds or programs: random numbers, noise,
 * digests, base64, packed floats, compressed streams and zips. Where a result is fixed it is
 * compared exactly; where it is random, its spread is. Damaged or oversized input has to be
 * refused as a whole, not returned in part.
 */
#include "engine/core/digest.hpp"

#include <gtest/gtest.h>

#include "engine/core/compress.hpp"
#include "engine/core/json.hpp"
#include "engine/core/noise.hpp"
#include "engine/core/random.hpp"
#include "support/user_folder.hpp"

namespace tess {
namespace {

// Hashes the raw 8 bytes of each number, so a difference in the last bit changes the digest.
std::string digest(const std::vector<double>& numbers) {
  return Digest::sha256(std::span(reinterpret_cast<const std::uint8_t*>(numbers.data()), numbers.size() * 8));
}

// The expected digests hold for every compiler and optimisation level.
TEST(Digest, RandomNumbersAndNoiseAreTheSameOnEveryBuild) {
  Random random(451270);
  std::vector<double> draws;
  for (int i = 0; i < 250; ++i) {
    // The order of the four kinds matters, as they all draw from one generator.
    draws.push_back(random.draw());
    draws.push_back(random.real());
    draws.push_back(random.real(-2.5, 7));
    draws.push_back(double(random.whole(-5, 5)));
  }
  EXPECT_EQ(digest(draws), "1c22309c0f8985dba95ed5f65a555861f452aa66ac2ee179c5025207afcce6a8");

  const Noise noise(20273, {.frequency = 0.044, .octaves = 3, .gain = 0.55});
  std::vector<double> field;
  for (int y = -32; y < 32; ++y)
    for (int x = -32; x < 32; ++x) field.push_back(noise.at(x, y));
  EXPECT_EQ(digest(field), "a28108b0713e3178981451359c6b62518a84b908e91a164d9f40b4c531e45cdc");

  // Offsets of 0.0004 vanish before hashing, so nearly equal places get one hash.
  EXPECT_EQ(Digest::hash32(Vec3(1.0004, -2, 0)), 2410575621u);
  EXPECT_EQ(Digest::hash32(Vec3(1, -2.0004, 0)), 2410575621u);
}

TEST(Random, DrawsCoverTheirRangeEvenly) {
  Random random(1);
  std::vector<int> seen(7);
  for (int i = 0; i < 70000; ++i) ++seen[random.whole(-3, 3) + 3];
  // Chance alone strays by about 93 around 10000, so 400 leaves ample room, and the fixed seed
  // makes the result repeat.
  for (const int count : seen) EXPECT_NEAR(count, 10000, 400);
  EXPECT_EQ(random.whole(4, 4), 4);
  // This range has 2^64 values, a count that wraps to 0 in 64 bits. The call only has to return.
  random.whole(INT64_MIN, INT64_MAX);

  std::vector<int> order{0, 1, 2, 3};
  std::vector<int> firsts(4);
  for (int i = 0; i < 40000; ++i) {
    random.shuffle(order);
    ++firsts[order[0]];
  }
  for (const int count : firsts) EXPECT_NEAR(count, 10000, 400);
}

TEST(Digest, KnownValues) {
  EXPECT_EQ(Digest::sha256("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(Digest::crc32("IEND"), 0xAE426082u);
  // Two equal draws of 32 random bytes are too unlikely to ever be met.
  EXPECT_NE(secure_random(32), secure_random(32));
}

TEST(Bytes, Base64RefusesWhatDoesNotEncodeBackToItself) {
  // Lengths 0 to 4 cover all three kinds of padding.
  for (const char* text : {"", "f", "fo", "foo", "foob"})
    EXPECT_EQ(from_base64(base64(text)), ByteView(text).copy()) << text;
  EXPECT_EQ(base64("fo"), "Zm8=");
  // "Zm9=" has stray bits set behind the "fo" it would decode to, so it would not encode back to
  // itself. The others have wrong padding, spaces, line ends or letters of another alphabet.
  for (const char* text : {"Zm8", "Zm9=", "Zm==", "Z===", "====", "Zm8=Zm8=", "Zm 8", "Zm8\n", "Zm_8"})
    EXPECT_FALSE(from_base64(text)) << text;

  EXPECT_EQ(reals_from(Bytes{0, 0, 0x80, 0x3F, 0, 0, 0, 0xC0}), (std::vector<double>{1, -2}));
  EXPECT_FALSE(reals_from(Bytes{0, 0, 0x80}));
  // Infinity is refused, and so is a length that is no multiple of 4.
  EXPECT_FALSE(reals_from(Bytes{0, 0, 0x80, 0x7F}));
}

TEST(Compress, OutputIsCapped) {
  const Bytes zeros(1 << 20);
  const Bytes packed = compress(zeros);
  EXPECT_LT(packed.size(), 5000u);
  EXPECT_EQ(decompress(packed, zeros.size()), zeros);
  // One byte too little room gives nothing at all instead of a shortened result. A stream without
  // its last byte is refused too.
  EXPECT_FALSE(decompress(packed, zeros.size() - 1));
  EXPECT_FALSE(decompress(ByteView(packed).first(packed.size() - 1), zeros.size()));
  EXPECT_EQ(decompress(compress(""), 0), Bytes());
  EXPECT_FALSE(decompress("not a stream", 100));
}

TEST(Compress, OthersCanOpenTheZip) {
  const UserFolder folder;
  const std::string path = Files::user("bundle.zip"), out = Files::user("out");
  // Random bytes do not shrink, so this entry tests the zip with data that compression cannot
  // help.
  const Bytes picture = secure_random(3000);
  ASSERT_EQ(
      Files::write(path,
                   zip({{"车辆-设计码.txt", ByteView("TMK1:").copy()}, {"a.png", picture}, {"empty", {}}})),
      FileError::NONE);
  // CMake unpacks the file as an independent reader. The UTF-8 locale lets it create the Chinese
  // name.
  const std::string command =
      "cmake -E make_directory " + out + " && cd " + out + " && LC_ALL=C.UTF-8 cmake -E tar xf " + path;
  ASSERT_EQ(std::system(command.c_str()), 0);
  EXPECT_EQ(Files::read_text(out + "/车辆-设计码.txt").content, "TMK1:");
  EXPECT_EQ(Files::read(out + "/a.png").content, picture);
  // Empty content would also come with a failed read, so the error is what shows that the file
  // exists.
  EXPECT_EQ(Files::read(out + "/empty").error, FileError::NONE);
}

}  // namespace
}  // namespace tess
