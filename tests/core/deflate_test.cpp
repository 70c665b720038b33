#include "pv/rideimport/deflate.h"

#include <zlib.h>

#include <random>

#include "pv/rideimport/gzip.h"
#include "pv/rideimport/inflate.h"
#include "pv/rideimport/records.h"
#include "shared/ride_files.h"
#include "support.h"

namespace {

using pv::Bytes;
using namespace pv::rideimport;

Bytes packedByZlib(const Bytes& data, int level, int strategy) {
  z_stream stream = {};
  deflateInit2(&stream, level, Z_DEFLATED, -15, 8, strategy);
  Bytes packed(deflateBound(&stream, data.size()));
  stream.next_in = const_cast<unsigned char*>(data.data());
  stream.avail_in = static_cast<uInt>(data.size());
  stream.next_out = packed.data();
  stream.avail_out = static_cast<uInt>(packed.size());
  EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

Bytes unpackedByZlib(const Bytes& packed, std::size_t size) {
  z_stream stream = {};
  inflateInit2(&stream, -15);
  Bytes data(size + 1);
  stream.next_in = const_cast<unsigned char*>(packed.data());
  stream.avail_in = static_cast<uInt>(packed.size());
  stream.next_out = data.data();
  stream.avail_out = static_cast<uInt>(data.size());
  EXPECT_EQ(inflate(&stream, Z_FINISH), Z_STREAM_END);
  data.resize(stream.total_out);
  inflateEnd(&stream);
  return data;
}

// Texts that repeat at every distance, with noise between them.
std::vector<Bytes> samples() {
  std::mt19937 random(7);
  const auto noise = [&random](std::size_t size, unsigned values) {
    Bytes bytes(size);
    for (unsigned char& byte : bytes) byte = static_cast<unsigned char>(random() % values);
    return bytes;
  };
  Bytes far = noise(32768, 256);
  far.insert(far.end(), far.begin(), far.end());  // one match as far back as there is
  Bytes mixed;
  while (mixed.size() < 300'000) {
    const Bytes piece = noise(random() % 300, 1 + random() % 256);
    mixed.insert(mixed.end(), piece.begin(), piece.end());
    const std::size_t from = random() % (mixed.size() + 1);
    const Bytes again(mixed.begin() + static_cast<std::ptrdiff_t>(from), mixed.end());
    mixed.insert(
        mixed.end(), again.begin(),
        again.begin() + static_cast<std::ptrdiff_t>(std::min<std::size_t>(again.size(), random() % 600)));
  }
  return {{1},
          {1, 2},
          Bytes(70'000, 'a'),
          noise(100'000, 256),
          noise(100'000, 3),
          far,
          mixed,
          tools::bytesOf(tools::gpxRide({1.7e9, 900}, "cycling"))};
}

std::string failureOf(const Bytes& packed, std::uint64_t limit = noInflateLimit) {
  try {
    inflateToMemory(packed, limit);
    return "";
  } catch (const Failure& failure) {
    return failure.what();
  }
}

TEST(deflate, whatZlibPackedIsUnpacked) {
  for (const Bytes& data : samples()) {
    for (const auto& [level, strategy] :
         {std::pair(0, Z_DEFAULT_STRATEGY), {6, Z_FIXED}, {9, Z_DEFAULT_STRATEGY}}) {
      const Bytes packed = packedByZlib(data, level, strategy);
      EXPECT_EQ(inflateToMemory(packed, data.size()), data);

      // From a source that gives a byte at a time. The end is known although more was there to read.
      Bytes more = packed, pieces;
      more.resize(more.size() + 20, 0x55);
      InflateSource all = makeMemorySource(more);
      Inflater slow([&](unsigned char* to, std::size_t) { return all(to, 1); },
                    [&](const unsigned char* piece, std::size_t size) {
                      EXPECT_LE(size, 32768u);
                      pieces.insert(pieces.end(), piece, piece + size);
                    },
                    noInflateLimit);
      slow.run();
      EXPECT_EQ(pieces, data);
      EXPECT_EQ(slow.inputUsed(), packed.size());
      Inflater quick(
          makeMemorySource(more), [](const unsigned char*, std::size_t) {}, noInflateLimit);
      quick.run();
      EXPECT_EQ(quick.inputUsed(), packed.size());
    }
  }
}

TEST(deflate, zlibUnpacksWhatWePack) {
  for (const Bytes& data : samples()) EXPECT_EQ(unpackedByZlib(deflateFixed(data), data.size()), data);
  EXPECT_TRUE(deflateFixed({}).empty());
}

TEST(deflate, damagedDataIsRefused) {
  const std::string damaged = "The compressed data is damaged.", early = "The compressed data ends early.";
  const struct {
    const char* name;
    Bytes data;
    std::string message;
  } rows[] = {
      {"nothing", {}, early},
      {"an empty stored block", {1, 0, 0, 0xFF, 0xFF}, ""},
      {"a stored block whose lengths differ", {1, 5, 0, 5, 0}, damaged},
      {"a stored block that is cut", {1, 5, 0, 0xFA, 0xFF, 'a'}, early},
      {"the block type that does not exist", {7}, damaged},
      {"a match before the first byte", {0x03, 0x02, 0x00, 0x00}, damaged},
      {"31 distance codes", {0x05, 0x1E, 0, 0, 0}, damaged},
      {"a code with more symbols than bits",
       {0x05, 0xE0, 0x49, 0x92, 0x24, 0x49, 0x92, 0x24, 0x49, 0x92},
       damaged},
      {"a fixed block without its end", {0x4B, 0x4C}, early},
  };
  support::forEachRow(rows, [](const auto& row) { EXPECT_EQ(failureOf(row.data), row.message); });
}

TEST(deflate, aLimitHoldsToTheByte) {
  const Bytes packed = deflateFixed(Bytes(100'000, 'a'));
  EXPECT_EQ(failureOf(packed, 100'000), "");
  EXPECT_EQ(failureOf(packed, 99'999), "This file is too large when unpacked.");
}

TEST(deflate, randomDamageDoesNotCrash) {
  std::mt19937 random(3);
  const Bytes packed = packedByZlib(samples().back(), 6, Z_DEFAULT_STRATEGY);
  for (int i = 0; i < 300; ++i) {
    Bytes broken = packed;
    for (int j = 0; j < 3; ++j)
      broken[random() % broken.size()] ^= static_cast<unsigned char>(1 << random() % 8);
    (void)failureOf(broken, 1'000'000);  // any answer will do, but no crash
  }
}

TEST(deflate, gzipMembersAreJoined) {
  const auto read = [](const Bytes& file, std::uint64_t limit) {
    try {
      const Bytes data = gunzipToMemory(file, limit);
      return std::string(data.begin(), data.end());
    } catch (const Failure& failure) {
      return std::string(failure.what());
    }
  };
  const Bytes one = tools::gzipped(tools::bytesOf("first ")),
              two = tools::gzipped(tools::bytesOf("second member"));
  Bytes both = one;
  both.insert(both.end(), two.begin(), two.end());
  Bytes padded = both, named = one, otherMethod = both;
  padded.resize(padded.size() + 100);
  named[3] = 8;  // a name follows, but no zero ends it
  std::replace(named.begin() + 10, named.end(), '\0', 'x');
  otherMethod[one.size() + 2] = 7;
  const struct {
    const char* name;
    Bytes file;
    std::uint64_t limit;
    std::string result;
  } rows[] = {
      {"two members", both, 19, "first second member"},
      {"zeros behind them", padded, 19, "first second member"},
      {"more than the limit", both, 18, "This file is too large when unpacked."},
      {"cut in the data", Bytes(both.begin(), both.end() - 10), 99, "This .gz file ends early."},
      {"a name without an end", named, 99, "This .gz file ends early."},
      {"another method in the second member", otherMethod, 99,
       "This .gz file uses a compression this app does not read."},
      {"something else", tools::bytesOf("<?xml version=\"1.0\"?><gpx/>"), 99, "This is not a .gz file."},
  };
  support::forEachRow(rows, [&](const auto& row) { EXPECT_EQ(read(row.file, row.limit), row.result); });
}

}  // namespace
