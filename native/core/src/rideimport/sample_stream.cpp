#include "pv/rideimport/sample_stream.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <exception>

#include "pv/base/number.h"
#include "pv/rideimport/deflate.h"
#include "pv/rideimport/inflate.h"
#include "way.h"

namespace pv::rideimport {
namespace {

constexpr std::array<unsigned char, 4> magic = {'P', 'V', 'S', '1'};
constexpr std::size_t headerSize = 8, longestNumber = 10, channelCount = 7;
constexpr std::uint32_t countLimit = 4'000'000;

// How one member of the samples is stored: a whole number of steps.
struct Channel {
  double RideSample::*member;
  double stepsPerUnit;
  double (*prepare)(double value);  // what is missing, before it is stored
};
double asItIs(double value) {
  return value;
}
double missingIsMinusOne(double value) {
  return value < 0 ? -1 : value;
}
double notNegative(double value) {
  return std::max(value, 0.0);
}
double altitudeOrMark(double value) {
  return value <= -1000 ? noAltitudeM : value;
}
// The order is the format's.
constexpr std::array<Channel, channelCount> channels = {{
    {&RideSample::t, 10, asItIs},
    {&RideSample::power, 1, missingIsMinusOne},
    {&RideSample::heartRate, 1, asItIs},
    {&RideSample::cadence, 1, missingIsMinusOne},
    {&RideSample::speed, 100, notNegative},
    {&RideSample::altitude, 10, altitudeOrMark},
    {&RideSample::distance, 10, asItIs},
}};

// Numbers near zero become short, whatever their sign. Unsigned, since a broken stream overflows.
std::uint64_t zigzag(std::uint64_t difference) {
  return difference << 1 ^ (difference >> 63 ? ~std::uint64_t{0} : 0);
}
std::uint64_t undoZigzag(std::uint64_t value) {
  return value >> 1 ^ (0 - (value & 1));
}

void appendVarint(Bytes& out, std::uint64_t value) {
  for (; value >= 0x80; value >>= 7) out.push_back(static_cast<unsigned char>(value | 0x80));
  out.push_back(static_cast<unsigned char>(value));
}

double stepsOf(const RideSample& sample, const Channel& channel) {
  return std::round(channel.prepare(sample.*channel.member) * channel.stepsPerUnit);
}

void writeSampleChannel(Bytes& out, const std::vector<RideSample>& samples, const Channel& channel) {
  std::uint64_t previous = 0;
  for (const RideSample& sample : samples) {
    const auto value = static_cast<std::uint64_t>(toInt64(stepsOf(sample, channel)));
    appendVarint(out, zigzag(value - previous));
    previous = value;
  }
}

// Takes the first number off the data; none when it is cut or longer than any number.
std::optional<std::uint64_t> readVarint(std::span<const unsigned char>& data) {
  std::uint64_t value = 0;
  for (std::size_t i = 0; i < std::min(data.size(), longestNumber); ++i) {
    value |= std::uint64_t{data[i] & 0x7Fu} << (7 * i);
    if (data[i] & 0x80) continue;
    data = data.subspan(i + 1);
    return value;
  }
  return std::nullopt;
}

bool readSampleChannel(std::span<const unsigned char>& data, std::vector<RideSample>& samples,
                       const Channel& channel) {
  std::uint64_t sum = 0;
  for (RideSample& sample : samples) {
    const std::optional<std::uint64_t> value = readVarint(data);
    if (!value) return false;
    sum += undoZigzag(*value);
    sample.*channel.member = static_cast<double>(static_cast<std::int64_t>(sum)) / channel.stepsPerUnit;
  }
  return true;
}

}  // namespace

void roundSamples(std::vector<RideSample>& samples) {
  for (RideSample& sample : samples)
    for (const Channel& channel : channels)
      sample.*channel.member = stepsOf(sample, channel) / channel.stepsPerUnit;
}

Bytes encodeSampleStream(const std::vector<RideSample>& samples) {
  Bytes data;
  data.reserve(8 * samples.size());
  for (const Channel& channel : channels) writeSampleChannel(data, samples, channel);
  const Bytes packed = deflateFixed(data);

  Bytes stream(magic.begin(), magic.end());
  for (int shift = 0; shift < 32; shift += 8)
    stream.push_back(static_cast<unsigned char>(samples.size() >> shift));
  stream.insert(stream.end(), packed.begin(), packed.end());
  return stream;
}

std::optional<std::vector<RideSample>> decodeSampleStream(std::span<const unsigned char> stream) {
  if (stream.size() < headerSize || !std::equal(magic.begin(), magic.end(), stream.begin()))
    return std::nullopt;
  std::uint32_t count = 0;
  for (std::size_t i = headerSize; i-- > magic.size();) count = count << 8 | stream[i];
  if (count == 0) return std::vector<RideSample>();
  if (count >= countLimit) return std::nullopt;
  try {
    const Bytes unpacked =
        inflateToMemory(stream.subspan(headerSize), channelCount * longestNumber * count + 64);
    if (unpacked.size() < channelCount * count) return std::nullopt;
    std::vector<RideSample> samples(count);
    std::span<const unsigned char> data(unpacked);
    for (const Channel& channel : channels)
      if (!readSampleChannel(data, samples, channel)) return std::nullopt;
    for (RideSample& sample : samples)
      if (sample.altitude <= noAltitudeM) sample.altitude = noAltitudeM;
    dropImpossiblePower(samples);  // older imports kept it
    return samples;
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

}  // namespace pv::rideimport
