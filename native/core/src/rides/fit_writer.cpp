/*
 * Writes a ride as a FIT activity file. totalsOf goes through the points once for the figures that
 * lap, session and activity share; writeFitActivity then emits file id, one record for each point,
 * lap, session and activity, defining each message just before its first data. The tables in
 * fit_tables.h drive both the definitions and the data, so values must be listed in the order of
 * those tables. Helpers turn measurements into scaled integers, or into none where there is
 * nothing to tell. Writer collects the messages and puts the header in front at the end, when
 * their length is known.
 */
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

#include "fit_tables.h"
#include "pv/base/number.h"
#include "pv/rides/fit.h"
#include "pv/training/ride_metrics.h"

namespace pv {
namespace {

using Value = std::optional<std::int64_t>;  // none: the type's mark for "no value"

struct TypeForm {
  std::uint8_t size;
  std::uint8_t code;
  std::uint32_t invalid;
};
// Indexed by the value of BaseType, so the rows must stay in the order of that enumeration.
constexpr TypeForm forms[] = {{1, 0x00, 0xFF},      {1, 0x02, 0xFF},       {2, 0x83, 0x7FFF},
                              {2, 0x84, 0xFFFF},    {4, 0x85, 0x7FFFFFFF}, {4, 0x86, 0xFFFFFFFF},
                              {4, 0x8C, 0x00000000}};
const TypeForm& formOf(fit::BaseType type) {
  return forms[static_cast<std::size_t>(type)];
}

// FIT rounds halves up, also below zero.
std::int64_t roundHalfUp(double value) {
  // -2.5 becomes -2, where std::round would give -3.
  return toInt64(std::floor(value + 0.5));
}
std::int64_t fitTimestamp(double ms) {
  constexpr std::int64_t endOf1989 = 631065600;
  // FIT counts seconds from the end of 1989 instead of 1970: 631065601000 ms becomes 1.
  return roundHalfUp(ms / 1000) - endOf1989;
}

// Takes each byte as two halves, the low one first, which is why sixteen table entries are enough.
// The single byte 0x01 goes from 0 to 0xCC01 and then to 0xC0C1.
std::uint16_t fitCrc(std::span<const unsigned char> bytes) {
  static constexpr std::uint16_t table[16] = {0x0000, 0xCC01, 0xD801, 0x1400, 0xF001, 0x3C00, 0x2800, 0xE401,
                                              0xA001, 0x6C00, 0x7800, 0xB401, 0x5000, 0x9C01, 0x8801, 0x4400};
  std::uint16_t crc = 0;
  const auto step = [&crc](unsigned nibble) {
    crc = static_cast<std::uint16_t>((crc >> 4) ^ table[crc & 0xF] ^ table[nibble]);
  };
  for (const unsigned char byte : bytes) {
    step(byte & 0xFu);
    step(byte >> 4u);
  }
  return crc;
}

class Writer {
 public:
  // A record takes 27 bytes, its header byte and 26 of values. The figures only save
  // reallocations; the buffer still grows when they fall short.
  explicit Writer(std::size_t points) { bytes_.reserve(headerSize + 28 * points + 264); }

  void define(const fit::MessageDef& message) {
    // 0x40 marks a definition. data() writes the local number alone, so local numbers must stay
    // below 16.
    append(0x40u | message.local, 1);
    append(0, 2);  // reserved, little-endian
    append(message.global, 2);
    append(message.fields.size(), 1);
    for (const fit::FieldDef& field : message.fields) {
      append(field.number, 1);
      append(formOf(field.type).size, 1);
      append(formOf(field.type).code, 1);
    }
  }

  // One value for each field of the definition.
  void data(const fit::MessageDef& message, std::initializer_list<Value> values) {
    append(message.local, 1);
    // Fields and values advance together and nothing compares their counts: a list shorter than
    // the table would be read past its end.
    const Value* value = values.begin();
    for (const fit::FieldDef& field : message.fields) {
      const TypeForm& form = formOf(field.type);
      // A negative value becomes its two's complement, of which append keeps the low bytes: -1 in
      // a sint16 field is written as FF FF.
      append(*value ? static_cast<std::uint64_t>(**value) : form.invalid, form.size);
      ++value;
    }
  }

  // The header holds the length of the messages, so they are set aside and the header is built in
  // the emptied buffer. Call it once and last, since it moves the bytes out.
  Bytes finish() {
    Bytes messages;
    messages.swap(bytes_);
    bytes_.reserve(headerSize + messages.size() + 2);
    append(headerSize, 1);
    append(0x20, 1);  // protocol 2.0
    append(2140, 2);  // profile
    append(messages.size(), 4);
    for (const char c : {'.', 'F', 'I', 'T'}) append(static_cast<unsigned char>(c), 1);
    // Covers the twelve header bytes written so far. The checksum at the end covers everything in
    // front of it, this one included, so neither can be taken earlier or later.
    append(fitCrc(bytes_), 2);
    bytes_.insert(bytes_.end(), messages.begin(), messages.end());
    append(fitCrc(bytes_), 2);
    return std::move(bytes_);
  }

 private:
  static constexpr std::size_t headerSize = 14;

  void append(std::uint64_t value, int size) {
    // Lowest byte first, as define() has announced: 2140 is 0x085C and is written as 5C 08.
    for (int i = 0; i < size; ++i) bytes_.push_back(static_cast<unsigned char>(value >> (8 * i)));
  }

  Bytes bytes_;
};

// Clear of the marks for "no value", 65,535 and 255.
constexpr std::int64_t largest16 = 65534;
constexpr std::int64_t largest8 = 254;

struct Mean {
  double sum = 0, count = 0, largest = 0;
  void add(const std::optional<double>& value) {
    // Written this way round, the test leaves out NaN as well as zero and negative values. Heart
    // rates of 140, none, 0 and 150 average 145.
    if (!value || !(*value > 0)) return;
    sum += *value;
    ++count;
    largest = std::max(largest, *value);
  }
  Value average() const { return count > 0 ? Value(std::min(roundHalfUp(sum / count), largest8)) : Value(); }
  Value maximum() const { return count > 0 ? Value(std::min(roundHalfUp(largest), largest8)) : Value(); }
};

Value upTo16(double value) {
  // Zero stays a value, while a negative number or NaN becomes none. 70000 is held at 65534.
  return value >= 0 ? Value(std::min(roundHalfUp(value), largest16)) : Value();
}

// What lap, session and activity tell about the whole ride.
struct Totals {
  std::int64_t start, end, elapsedMs, timerMs, distanceCm;
  Value averagePower, largestPower, averageHeartRate, largestHeartRate, averageCadence, ascent, averageSpeed,
      largestSpeed;
};

Totals totalsOf(double startMs, const std::vector<FitPoint>& points, double pausedMs) {
  // Needs at least one point; writeFitActivity has returned before this when there are none.
  const FitPoint& last = points.back();
  double power = 0, largestPower = 0, largestSpeed = 0;
  Mean heartRate, cadence;
  AscentCounter ascent(AscentStep::OneMetreOrMore);
  for (const FitPoint& point : points) {
    // Unlike heart rate and cadence, power counts at every point: zeros pull the average down,
    // which is divided by the number of points.
    power += point.powerW;
    largestPower = std::max(largestPower, point.powerW);
    largestSpeed = std::max(largestSpeed, point.speedMps);
    heartRate.add(point.heartRateBpm);
    cadence.add(point.cadenceRpm);
    if (point.altitudeM) ascent.add(*point.altitudeM, point.timestampMs / 1000);
  }
  Totals t = {};
  t.start = fitTimestamp(startMs);
  t.end = fitTimestamp(last.timestampMs);
  t.elapsedMs = std::max<std::int64_t>(0, roundHalfUp(last.timestampMs - startMs));
  // Pauses longer than the ride itself give 0, not a negative time.
  t.timerMs = std::max<std::int64_t>(0, t.elapsedMs - roundHalfUp(pausedMs));
  t.distanceCm = roundHalfUp(last.distanceM * 100);
  t.averagePower = upTo16(power / static_cast<double>(points.size()));
  t.largestPower = upTo16(largestPower);
  t.averageHeartRate = heartRate.average();
  t.largestHeartRate = heartRate.maximum();
  t.averageCadence = cadence.average();
  t.ascent = upTo16(ascent.totalM());
  // In mm/s over the time without pauses: 30000 m in 3600 s give 8333. Taking at least one second
  // avoids a division by zero.
  t.averageSpeed = upTo16(last.distanceM / std::max(static_cast<double>(t.timerMs) / 1000, 1.0) * 1000);
  t.largestSpeed = upTo16(largestSpeed * 1000);
  return t;
}

Value semicircles(const std::optional<double>& degrees) {
  if (!degrees) return {};
  // A half turn is 2^31 semicircles, so 90 degrees become 1073741824.
  return std::clamp<std::int64_t>(roundHalfUp(*degrees * 2147483648.0 / 180),
                                  std::numeric_limits<std::int32_t>::min(),
                                  std::numeric_limits<std::int32_t>::max());
}

Value altitudeValue(const std::optional<double>& metres) {
  if (!metres) return {};
  const std::int64_t value = roundHalfUp((*metres + 500) * 5);
  // 20 m become 2600. What doesn't fit is left out instead of clamped, as a height at the limit
  // would look like a measured one.
  return value >= 0 && value <= largest16 ? Value(value) : Value();
}

Value gradeValue(const std::optional<double>& percent) {
  if (!percent) return {};
  // 4.5 % become 450. The upper limit stops one short of 32767, the mark for "no value" in a
  // sint16 field.
  return std::clamp<std::int64_t>(roundHalfUp(*percent * 100), -32768, 32766);
}

Value beatValue(const std::optional<double>& value) {
  // Zero is written as "no value", in keeping with Mean, which doesn't count it either.
  if (!value || !(*value > 0)) return {};
  return std::min(roundHalfUp(*value), largest8);
}

void writeRecord(Writer& out, const FitPoint& p) {
  // In the order of recordFields, timestamp first and grade last. The upper limit for distance
  // stays one below the mark of a uint32 field.
  out.data(fit::record, {fitTimestamp(p.timestampMs), semicircles(p.latitude), semicircles(p.longitude),
                         std::clamp<std::int64_t>(roundHalfUp(p.distanceM * 100), 0, 0xFFFFFFFE),
                         altitudeValue(p.altitudeM),
                         std::clamp<std::int64_t>(roundHalfUp(p.speedMps * 1000), 0, largest16),
                         std::clamp<std::int64_t>(roundHalfUp(p.powerW), 0, largest16),
                         beatValue(p.heartRateBpm), beatValue(p.cadenceRpm), gradeValue(p.gradePct)});
}

}  // namespace

Bytes writeFitActivity(std::optional<double> startMs, const std::vector<FitPoint>& points, double pausedMs) {
  if (points.empty()) return {};
  // Without a start of its own the ride begins at its first point.
  const Totals t = totalsOf(startMs.value_or(points.front().timestampMs), points, pausedMs);
  constexpr std::int64_t activityFile = 4, development = 255, serial = 0x544C5650;  // "PVLT"
  constexpr std::int64_t cycling = 2, generic = 0, manual = 0, activityEvent = 26, stop = 1;

  Writer out(points.size());
  out.define(fit::fileId);
  out.data(fit::fileId, {activityFile, development, 0, serial, t.start});
  out.define(fit::record);
  for (const FitPoint& point : points) writeRecord(out, point);
  out.define(fit::lap);
  out.data(fit::lap, {0, t.end, t.start, t.elapsedMs, t.timerMs, t.distanceCm, t.averagePower, t.largestPower,
                      t.averageHeartRate, t.largestHeartRate, t.averageCadence, t.ascent, t.averageSpeed,
                      t.largestSpeed});
  out.define(fit::session);
  // The 0 and 1 behind sport and sub-sport are the first lap and the number of laps: the whole
  // ride is a single lap, with the same totals as the session.
  out.data(fit::session, {0, t.end, t.start, t.elapsedMs, t.timerMs, t.distanceCm, cycling, generic, 0, 1,
                          t.averagePower, t.largestPower, t.averageHeartRate, t.largestHeartRate,
                          t.averageCadence, t.ascent, t.averageSpeed, t.largestSpeed});
  out.define(fit::activity);
  out.data(fit::activity, {t.end, t.timerMs, 1, manual, activityEvent, stop});
  return out.finish();
}

}  // namespace pv
