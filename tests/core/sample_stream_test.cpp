/*
 * Checks that ride samples keep their values, up to rounding, through encodeSampleStream and
 * decodeSampleStream. A helper builds streams by hand, which pins the exact bytes of the format
 * and supplies malformed input. Broken streams must decode to no value at all.
 */
#include "pv/rideimport/sample_stream.h"

#include "pv/rideimport/deflate.h"
#include "support.h"

namespace {

using pv::Bytes;
using pv::RideSample;
using namespace pv::rideimport;

Bytes streamOf(std::uint32_t count, const Bytes& channels) {
  Bytes stream = {'P', 'V', 'S', '1'};
  // The count goes in with its low byte first, so 3 becomes 3, 0, 0, 0; only the channels after it
  // are packed.
  for (int shift = 0; shift < 32; shift += 8) stream.push_back(static_cast<unsigned char>(count >> shift));
  const Bytes packed = deflateFixed(channels);
  stream.insert(stream.end(), packed.begin(), packed.end());
  return stream;
}

TEST(sample_stream, thereAndBack) {
  const std::vector<RideSample> samples = {{0, -1, 0, -1, 0, -10000, 0},
                                           {12.25, 250.4, 141, 90, 8.126, -999.9, 100.04},
                                           {13, 0, 0, 0, -0.5, -1000, 99}};
  const auto read = decodeSampleStream(encodeSampleStream(samples));
  ASSERT_TRUE(read);
  // Time keeps tenths (12.25 becomes 12.3) and speed hundredths; the negative speed becomes 0. An
  // altitude of -1000 comes back as -10000, while -999.9 survives.
  const std::vector<RideSample> expected = {
      {0, -1, 0, -1, 0, -10000, 0}, {12.3, 250, 141, 90, 8.13, -999.9, 100}, {13, 0, 0, 0, 0, -10000, 99}};
  ASSERT_EQ(read->size(), expected.size());
  for (std::size_t i = 0; i < expected.size(); ++i) {
    const RideSample &a = (*read)[i], &b = expected[i];
    EXPECT_EQ(std::tie(a.t, a.power, a.heartRate, a.cadence, a.speed, a.altitude, a.distance),
              std::tie(b.t, b.power, b.heartRate, b.cadence, b.speed, b.altitude, b.distance));
  }
  EXPECT_EQ(encodeSampleStream({}), streamOf(0, {}));
  EXPECT_TRUE(decodeSampleStream(streamOf(0, {})).value().empty());
}

// The account's server keeps these bytes for other versions of the program.
TEST(sample_stream, theFormatStaysAsItIs) {
  // Seven channels in nine bytes, seven bits to a byte with the low ones first. The altitude is 63
  // + 26 * 128 + 12 * 16384 = 199999, the odd code for -100000 tenths, just as 1 stands for -1.
  const Bytes channels = {0, 1, 0, 1, 0, 0xBF, 0x9A, 0x0C, 0};  // a sample at the start with nothing measured
  EXPECT_EQ(encodeSampleStream({{0, -1, 0, -1, 0, -10000, 0}}), streamOf(1, channels));
}

TEST(sample_stream, brokenStreamsGiveNone) {
  const Bytes good = encodeSampleStream(std::vector<RideSample>(50, RideSample{1, 2, 3, 4, 5, 6, 7}));
  Bytes otherMagic = good, extremes;
  otherMagic[3] = '2';
  // Each number has all 64 bits set, and fourteen of them fill two samples of seven channels.
  for (int i = 0; i < 14; ++i)
    extremes.insert(extremes.end(), {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 1});
  // Three samples need at least 21 bytes, one for each value, so 20 are too few. In the last row
  // each byte announces another.
  const struct {
    const char* name;
    Bytes stream;
  } rows[] = {
      {"empty", {}},
      {"another mark", otherMagic},
      {"cut", Bytes(good.begin(), good.end() - 5)},
      {"more samples than data", streamOf(3, Bytes(20, 0))},
      {"too many samples", streamOf(4'000'000, Bytes(100, 0))},
      {"a number without an end", streamOf(1, Bytes(70, 0x80))},
  };
  support::forEachRow(rows, [](const auto& row) { EXPECT_FALSE(decodeSampleStream(row.stream)); });
  EXPECT_TRUE(decodeSampleStream(streamOf(2, extremes)));  // sums that overflow are numbers all the same
}

}  // namespace
