/*
 * Reads FIT files in two layers. walkFit finds the header and the extent of the messages, then
 * Walk steps through them: definition messages fill a table of sixteen slots, and each data
 * message is laid out by its slot and handed to a visitor. decodeFitActivity supplies Samples as
 * that visitor, which turns record messages into a list of samples. A file that was cut off still
 * yields what came before the cut; a missing header or a data message without a definition is an
 * error. fitFilesIn splits bytes that hold several files one behind the other.
 */
#include <algorithm>
#include <array>

#include "pv/rides/fit.h"

namespace pv {
namespace {

constexpr std::uint8_t timestampField = 253;
constexpr std::uint16_t recordMessage = 20;
constexpr std::size_t mostSamples = 2000000;

// Takes the most significant byte first in either order: the little-endian bytes 10 27 are read
// from the back and give 0x2710, 10000. The caller must have checked that size bytes are there,
// and size may be at most 4.
std::uint32_t readNumber(const unsigned char* data, std::size_t size, bool bigEndian) {
  std::uint32_t value = 0;
  for (std::size_t i = 0; i < size; ++i) value = value << 8 | data[bigEndian ? i : size - 1 - i];
  return value;
}

// What a definition message says about the data messages of its local type.
struct Definition {
  bool defined = false;
  bool bigEndian = false;
  std::uint16_t global = 0;
  std::vector<FitField> fields;
  std::size_t size = 0;           // of all fields
  std::size_t developerSize = 0;  // of fields that only another program could explain
};

// Of a file's header; 0 when the bytes don't begin with one.
std::size_t headerSizeOf(std::span<const unsigned char> bytes) {
  const std::string_view tag = ".FIT";
  // Fourteen bytes are the shortest header of 12 plus a checksum, so the tag at 8 to 11 can be
  // compared without running past the end.
  const std::size_t size = bytes.size() < 14 ? 0 : bytes[0];
  // The two bytes asked for behind the header let dataSizeOf subtract checksumSize without going
  // below zero.
  return size >= 12 && bytes.size() >= size + 2 && std::equal(tag.begin(), tag.end(), &bytes[8]) ? size : 0;
}

constexpr std::size_t checksumSize = 2;

// Of the messages behind the header. A device writes it there when the ride ends: until then it is 0, and zeros may
// stand where the next messages would have come.
std::size_t dataSizeOf(std::span<const unsigned char> bytes, std::size_t headerSize) {
  const std::size_t said = readNumber(&bytes[4], 4, false), left = bytes.size() - headerSize;
  // A file cut off in transfer says more than it has, hence the smaller of the two.
  if (said != 0) return std::min(said, left);
  const auto messages = bytes.subspan(headerSize);
  // Searches from the back for the last byte that isn't zero. With 50 bytes left of which the last
  // 10 are zeros, rend() - written is 40; when all are zeros it is 0.
  const auto written = std::find_if(messages.rbegin(), messages.rend(), [](auto byte) { return byte != 0; });
  return std::min(left - checksumSize, static_cast<std::size_t>(messages.rend() - written));
}

// At the top of each turn position_ stands on a message's header byte. A later definition with the
// same local number replaces the earlier one, so messages have to be read strictly in order.
class Walk {
 public:
  Walk(std::span<const unsigned char> messages, FitVisitor& visitor) : bytes_(messages), visitor_(visitor) {}

  // False when a message has no definition.
  bool run() {
    while (position_ < bytes_.size()) {
      const unsigned char header = bytes_[position_];
      // Has to be tested before 0x40, because in a compressed header that bit belongs to the local
      // type. 0xA5, for example, is local type 1 with time offset 5.
      const bool compressed = header & 0x80;
      if (!compressed && header & 0x40) {
        if (!readDefinition(header)) return true;
        continue;
      }
      const Definition& definition = definitions_[compressed ? header >> 5 & 3 : header & 0x0F];
      if (!definition.defined) return false;
      // The 1 is the header byte. It also keeps the loop moving when a definition has no fields at
      // all.
      const std::size_t size = 1 + definition.size + definition.developerSize;
      if (size > bytes_.size() - position_) return true;  // cut off
      // A visitor that has had enough ends the walk, but that is no damage, so the result is still
      // true.
      if (!visit(definition, compressed ? std::optional<std::uint32_t>(header & 0x1F) : std::nullopt))
        return true;
      position_ += size;
    }
    return true;
  }

 private:
  std::size_t left() const { return bytes_.size() - position_; }

  // False when the definition is cut off.
  bool readDefinition(unsigned char header) {
    // Header, reserved byte, byte order, two bytes of global number and the field count.
    if (left() < 6) return false;
    const unsigned char* at = &bytes_[position_];
    Definition& definition = definitions_[header & 0x0F];
    // Without this a redefinition would add its fields and sizes to those of the one before.
    definition = {};
    definition.defined = true;
    definition.bigEndian = at[2] == 1;
    definition.global = static_cast<std::uint16_t>(readNumber(at + 3, 2, definition.bigEndian));
    const std::size_t count = at[5];
    if (left() < 6 + 3 * count) return false;
    for (std::size_t i = 0; i < count; ++i) {
      // Each entry has three bytes: number, size and base type. The type is passed over, since
      // value() goes by size alone.
      definition.fields.push_back({at[6 + 3 * i], at[7 + 3 * i]});
      definition.size += at[7 + 3 * i];
    }
    position_ += 6 + 3 * count;
    const bool developerFields = header & 0x20;
    // The developer fields have a count of their own right behind the ordinary ones, so position_
    // must have moved there first.
    return !developerFields || skipDeveloperFields(definition);
  }

  bool skipDeveloperFields(Definition& definition) {
    if (left() < 1) return false;
    const std::size_t count = bytes_[position_];
    if (left() < 1 + 3 * count) return false;
    // Only the sizes are kept, the second of three bytes in each entry, so that run() can step
    // over the values.
    for (std::size_t i = 0; i < count; ++i) definition.developerSize += bytes_[position_ + 2 + 3 * i];
    position_ += 1 + 3 * count;
    return true;
  }

  bool visit(const Definition& definition, std::optional<std::uint32_t> offset) {
    FitMessage message;
    message.global = definition.global;
    message.bigEndian = definition.bigEndian;
    message.fields = definition.fields;
    message.data = bytes_.data() + position_ + 1;
    if (definition.global == recordMessage && offset) {
      // Five bits of a clock that runs on: a smaller offset means that they went round.
      const std::uint32_t round = *offset < (lastTime_ & 0x1F) ? 32 : 0;
      message.time = (lastTime_ & ~0x1Fu) + *offset + round;
    } else {
      message.time = message.value(timestampField, 4);
    }
    // The time of any message counts here, not just that of a record, as the base for the next
    // compressed offset.
    if (message.time) lastTime_ = *message.time;
    return visitor_.visit(message);
  }

  std::span<const unsigned char> bytes_;
  FitVisitor& visitor_;
  std::size_t position_ = 0;
  std::array<Definition, 16> definitions_;
  std::uint32_t lastTime_ = 0;
};

std::optional<double> degrees(std::optional<std::uint32_t> semicircles) {
  constexpr std::uint32_t none = 0x7FFFFFFF;
  // value() filters out only the mark of unsigned fields; signed ones have this mark of their own.
  // The cast below makes the upper half negative: 0x40000000 is 90 degrees, 0xC0000000 is -90.
  if (!semicircles || *semicircles == none) return std::nullopt;
  return static_cast<std::int32_t>(*semicircles) * (180.0 / 2147483648.0);
}

class Samples : public FitVisitor {
 public:
  FitActivity samples;

  bool visit(const FitMessage& message) override {
    if (message.global != recordMessage || message.fields.empty()) return true;
    // Ends the walk and keeps the samples so far, which bounds the memory a huge file can take.
    if (samples.size() >= mostSamples) return false;
    FitSample s;
    if (!samples.empty()) s.t = samples.back().t;
    if (message.time) {
      if (!start_) start_ = message.time;
      // Seconds since the first record that has a time. Subtracting as doubles lets an earlier
      // time come out negative instead of wrapping round.
      s.t = static_cast<double>(*message.time) - static_cast<double>(*start_);
      // Some devices write a record for each sensor: what this one leaves out the one before has said.
      if (!samples.empty() && samples.back().t == s.t) s = samples.back();
    }
    // From here on a field overwrites s only when the message has it. Power 200 and then heart
    // rate 140 in the same second give two samples, the second with both values.
    if (const auto power = message.value(7, 2)) s.power = *power;
    if (const auto cadence = message.value(4, 1)) s.cadence = *cadence;
    if (const auto rate = message.value(3, 1)) s.heartRate = *rate;
    // The enhanced fields hold the same with a wider range.
    auto altitude = message.value(78, 4);
    if (!altitude) altitude = message.value(2, 2);
    // 2600 stands for 2600 / 5 - 500 = 20 m.
    if (altitude) s.altitude = *altitude / 5.0 - 500;
    auto speed = message.value(73, 4);
    if (!speed) speed = message.value(6, 2);
    if (speed) s.speed = *speed / 1000.0;
    // Or-ed, because s may be a copy of the sample before, whose speed is still in it.
    s.hasSpeed |= speed.has_value();
    const auto distance = message.value(5, 4);
    if (distance) s.distance = *distance / 100.0;
    s.hasDistance |= distance.has_value();
    if (const auto latitude = degrees(message.value(0, 4))) s.latitude = latitude;
    if (const auto longitude = degrees(message.value(1, 4))) s.longitude = longitude;
    samples.push_back(s);
    return true;
  }

 private:
  std::optional<std::uint32_t> start_;
};

}  // namespace

std::optional<std::uint32_t> FitMessage::value(std::uint8_t number, std::uint8_t bytes) const {
  // All bits set in the width asked for: 0xFF for 1 byte, 0xFFFF for 2. bytes must be from 1 to 4,
  // as 0 would shift by the full 32 bits.
  const std::uint32_t none = 0xFFFFFFFFu >> (32 - 8 * bytes);
  const unsigned char* at = data;
  std::optional<std::uint32_t> found;
  for (const FitField& field : fields) {
    // A narrower field counts as missing; of a wider one only the first bytes are read. When a
    // number occurs twice the last valid value wins.
    if (field.number == number && field.size >= bytes) {
      const std::uint32_t value = readNumber(at, bytes, bigEndian);
      if (value != none) found = value;
    }
    at += field.size;
  }
  return found;
}

bool walkFit(std::span<const unsigned char> bytes, FitVisitor& visitor, std::string& error) {
  const std::size_t headerSize = headerSizeOf(bytes);
  if (headerSize == 0) {
    error = "This is not a .fit file.";
    return false;
  }
  // On an error the visitor may already have received the messages in front of the bad one.
  if (Walk(bytes.subspan(headerSize, dataSizeOf(bytes, headerSize)), visitor).run()) return true;
  error = "This .fit file is damaged.";
  return false;
}

std::vector<std::span<const unsigned char>> fitFilesIn(std::span<const unsigned char> bytes) {
  std::vector<std::span<const unsigned char>> files;
  // Each turn takes off at least a header, so the loop ends. Bytes behind the last file that don't
  // begin with a header are dropped.
  while (const std::size_t headerSize = headerSizeOf(bytes)) {
    const std::size_t size = headerSize + dataSizeOf(bytes, headerSize) + checksumSize;
    files.push_back(bytes.first(std::min(size, bytes.size())));
    bytes = bytes.subspan(files.back().size());
  }
  // The result is never empty: bytes without a header come back whole, and walkFit then gives the
  // error for them.
  if (files.empty()) files.push_back(bytes);
  return files;
}

std::optional<FitActivity> decodeFitActivity(std::span<const unsigned char> bytes, std::string& error) {
  Samples visitor;
  if (!walkFit(bytes, visitor, error)) return std::nullopt;
  return std::move(visitor.samples);
}

}  // namespace pv
