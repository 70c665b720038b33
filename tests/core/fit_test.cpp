#include "pv/rides/fit.h"

#include "support.h"

namespace {

using Bytes = pv::Bytes;

// A file around the given messages; the header says that there are more.
Bytes fitFile(const Bytes& messages) {
  Bytes file = {12, 0x20, 0, 0, 0xFF, 0xFF, 0, 0, '.', 'F', 'I', 'T'};
  file.insert(file.end(), messages.begin(), messages.end());
  file.resize(std::max<std::size_t>(file.size(), 14));
  return file;
}

std::string refusal(const Bytes& file) {
  std::string error;
  return pv::decodeFitActivity(file, error) ? "" : error;
}

pv::FitActivity decoded(const Bytes& file) {
  std::string error;
  auto activity = pv::decodeFitActivity(file, error);
  EXPECT_TRUE(activity) << error;
  return activity.value_or(pv::FitActivity());
}

std::vector<pv::FitPoint> climb(int seconds) {
  std::vector<pv::FitPoint> points;
  for (int i = 0; i < seconds; ++i) {
    pv::FitPoint p;
    p.timestampMs = 1.7e12 + i * 1000;
    p.latitude = 46.5;
    p.longitude = 8.25;
    p.altitudeM = 1000 + i * 0.5;
    p.distanceM = i * 5;
    p.speedMps = 5;
    p.powerW = 200 + i % 3;
    p.heartRateBpm = 140;
    p.gradePct = 10;
    points.push_back(p);
  }
  return points;
}

TEST(fit, whatWasWrittenIsReadAgain) {
  const Bytes file = pv::writeFitActivity({}, climb(100), 0);
  const pv::FitActivity samples = decoded(file);
  ASSERT_EQ(samples.size(), 100u);
  const pv::FitSample& last = samples.back();
  EXPECT_EQ(last.t, 99);
  EXPECT_EQ(last.power, 200);
  EXPECT_EQ(last.speed, 5);
  EXPECT_EQ(last.distance, 495);
  EXPECT_NEAR(last.altitude, 1049.5, 0.1);
  EXPECT_EQ(last.heartRate, 140);
  EXPECT_EQ(last.cadence, -1);  // none was measured
}

TEST(fit, aSecondTakes27Bytes) {
  EXPECT_EQ(pv::writeFitActivity({}, climb(101), 0).size() - pv::writeFitActivity({}, climb(100), 0).size(),
            27u);
}

TEST(fit, valuesThatDoNotFitTakeTheNearest) {
  std::vector<pv::FitPoint> points = climb(1);
  points[0].speedMps = 90;
  points[0].powerW = -5;
  points[0].altitudeM = 20000;
  const pv::FitSample sample = decoded(pv::writeFitActivity({}, points, 0)).at(0);
  EXPECT_EQ(sample.speed, 65.534);
  EXPECT_EQ(sample.power, 0);
  EXPECT_EQ(sample.altitude, -10000);  // absent
}

TEST(fit, aFileCutAnywhereGivesWhatItHolds) {
  const Bytes file = pv::writeFitActivity({}, climb(5), 0);
  std::size_t most = 0;
  for (std::size_t size = 16; size <= file.size(); ++size) {
    const std::size_t count = decoded(Bytes(file.begin(), file.begin() + static_cast<long>(size))).size();
    EXPECT_GE(count, most);
    most = count;
  }
  EXPECT_EQ(most, 5u);
}

TEST(fit, foreignAndDamagedFiles) {
  EXPECT_EQ(refusal({1, 2, 3}), "This is not a .fit file.");
  Bytes other = fitFile({});
  other[8] = 'x';
  EXPECT_EQ(refusal(other), "This is not a .fit file.");
  EXPECT_EQ(refusal(fitFile({0x00, 0, 0})), "This .fit file is damaged.");  // data before any definition
}

// A device that went out during the ride left a file that had "no recorded data".
TEST(fit, aFileThatWasNeverEndedIsRead) {
  Bytes file = pv::writeFitActivity({}, climb(100), 0);
  std::fill_n(file.begin() + 4, 4, static_cast<unsigned char>(0));  // the size of what follows
  EXPECT_EQ(decoded(file).size(), 100u);
  ASSERT_EQ(pv::fitFilesIn(file).size(), 1u);
  EXPECT_EQ(pv::fitFilesIn(file)[0].size(), file.size());
}

// The last record of a second counts: a ride whose power stood in the first one had 0 W.
TEST(fit, recordsOfOneSecondAddUp) {
  const Bytes messages = {
      0x40, 0, 0, 20, 0, 2,   253, 4, 0x86, 7, 2, 0x84,  // local 0: time and power
      0x41, 0, 0, 20, 0, 2,   253, 4, 0x86, 3, 1, 0x02,  // local 1: time and heart rate
      0x00, 1, 0, 0,  0, 200, 0,                         // 200 W
      0x01, 1, 0, 0,  0, 140,                            // 140 beats in the same second
      0x01, 2, 0, 0,  0, 141,                            // and one more in the next
  };
  const pv::FitActivity samples = decoded(fitFile(messages));
  ASSERT_EQ(samples.size(), 3u);
  EXPECT_EQ(samples[1].power, 200);
  EXPECT_EQ(samples[1].heartRate, 140);
  EXPECT_EQ(samples[2].power, -1);
}

// Big-endian, with times in the headers, as some bicycle computers write them.
TEST(fit, compressedTimesGoRound) {
  const Bytes messages = {
      0x40, 0,    1,    0, 20, 2, 253, 4, 0x86, 7, 2, 0x84,  // local 0: time and power of a record
      0x00, 0,    0,    0, 30, 0, 200,                       // at 30 s, 200 W
      0x41, 0,    1,    0, 20, 1, 7,   2, 0x84,              // local 1: power alone
      0xA2, 0,    210,                                       // offset 2: four seconds later
      0xA3, 0xFF, 0xFF,                                      // and one more, without a value
  };
  const pv::FitActivity samples = decoded(fitFile(messages));
  ASSERT_EQ(samples.size(), 3u);
  EXPECT_EQ(samples[0].t, 0);
  EXPECT_EQ(samples[1].t, 4);
  EXPECT_EQ(samples[1].power, 210);
  EXPECT_EQ(samples[2].t, 5);
  EXPECT_EQ(samples[2].power, -1);
}

// A few bytes each became samples of 72: a small file took all memory.
TEST(fit, recordsWithoutFieldsAreNoSamples) {
  Bytes messages = {0x40, 0, 0, 20, 0, 0};
  messages.resize(1000);
  EXPECT_TRUE(decoded(fitFile(messages)).empty());
}

}  // namespace
