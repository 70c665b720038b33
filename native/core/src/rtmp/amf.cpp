/*
 * Translates between AmfValue trees and the AMF0 bytes that RTMP commands are made of. Encoding
 * walks a tree and appends a marker byte and the content for each value, calling itself for nested
 * ones. Decoding runs through a Reader, whose nested calls all consume the same remaining span, so
 * each continues where the last one stopped. Broken or unfinished input raises no error: decodeAmf
 * returns what it could read up to there.
 */
#include "pv/rtmp/amf.h"

#include <bit>

#include "pv/rtmp/big_endian.h"

namespace pv::rtmp {
namespace {

enum Marker : unsigned char {
  number = 0x00,
  boolean = 0x01,
  shortText = 0x02,
  object = 0x03,
  null = 0x05,
  undefined = 0x06,
  ecmaArray = 0x08,
  objectEnd = 0x09,
  strictArray = 0x0A,
  date = 0x0B,
  longText = 0x0C,
};

constexpr int deepest = 32;  // a server decides how deep its values nest

// Declared ahead because write and writeProperties call each other.
void write(Bytes& out, const AmfValue& value);

void append(Bytes& out, std::string_view text) {
  out.insert(out.end(), text.begin(), text.end());
}

void writeProperties(Bytes& out, const std::vector<AmfProperty>& properties) {
  for (const AmfProperty& property : properties) {
    putBigEndian<2>(out, property.name.size());
    append(out, property.name);
    write(out, property.value);
  }
  // Written as three bytes, 0 0 9: the empty name that closes the list and then the end marker.
  putBigEndian<3>(out, objectEnd);
}

void write(Bytes& out, const AmfValue& value) {
  switch (value.kind) {
    case AmfKind::Null:
      out.push_back(null);
      break;
    case AmfKind::Number:
      out.push_back(number);
      // The double's bits are sent unchanged, highest byte first.
      putBigEndian<8>(out, std::bit_cast<std::uint64_t>(value.number));
      break;
    case AmfKind::Boolean:
      out.push_back(boolean);
      out.push_back(value.boolean);
      break;
    case AmfKind::String:
      // A text of 65535 bytes still fits the two-byte length; one byte more needs the long form.
      if (value.text.size() <= 0xFFFF) {
        out.push_back(shortText);
        putBigEndian<2>(out, value.text.size());
      } else {
        out.push_back(longText);
        putBigEndian<4>(out, value.text.size());
      }
      append(out, value.text);
      break;
    case AmfKind::Object:
      out.push_back(object);
      writeProperties(out, value.properties);
      break;
    case AmfKind::EcmaArray:
      out.push_back(ecmaArray);
      putBigEndian<4>(out, value.properties.size());
      writeProperties(out, value.properties);
      break;
    case AmfKind::StrictArray:
      out.push_back(strictArray);
      putBigEndian<4>(out, value.elements.size());
      for (const AmfValue& element : value.elements) write(out, element);
      break;
  }
}

class Reader {
 public:
  explicit Reader(std::span<const unsigned char> bytes) : left_(bytes) {}

  // Returns false when no value could be read. On true, value has been replaced as a whole, so
  // callers may pass in one they have moved from.
  bool next(AmfValue& value, int depth = 0) {
    // Dropping the rest of the input, rather than just failing, also ends the loops of all
    // enclosing levels.
    if (depth > deepest) left_ = {};
    if (left_.empty()) return false;
    const unsigned char marker = left_[0];
    left_ = left_.subspan(1);
    switch (marker) {
      case number: {
        std::uint64_t bits = 0;
        if (!take<8>(bits)) return false;
        value = std::bit_cast<double>(bits);
        return true;
      }
      case boolean: {
        std::uint64_t byte = 0;
        if (!take<1>(byte)) return false;
        value = byte != 0;
        return true;
      }
      case shortText:
        return readText<2>(value);
      case longText:
        return readText<4>(value);
      case object:
        value = AmfValue(AmfKind::Object, {});
        // Its end is not reported: an object cut off halfway still counts as a value, with the
        // properties read so far.
        readProperties(value, depth + 1);
        return true;
      case ecmaArray: {
        std::uint64_t ignored = 0;  // servers count wrong; the end marker ends it
        if (!take<4>(ignored)) return false;
        value = AmfValue(AmfKind::EcmaArray, {});
        readProperties(value, depth + 1);
        return true;
      }
      case strictArray: {
        std::uint64_t count = 0;
        if (!take<4>(count)) return false;
        value = AmfValue(AmfKind::StrictArray, {});
        // The count comes from the sender, so it only limits the loop and reserves no memory. It
        // is tested before next, which would otherwise consume the value after the list.
        for (AmfValue element; count > 0 && next(element, depth + 1); --count) {
          value.elements.push_back(std::move(element));
        }
        return true;
      }
      case null:
      case undefined:
        value = AmfValue();
        return true;
      case date:
        // A date is eight bytes of time and two of time zone. They are skipped to keep the
        // following values aligned, and the date itself reads as null.
        left_ = left_.subspan(std::min<std::size_t>(left_.size(), 10));
        value = AmfValue();
        return true;
      default:
        return false;
    }
  }

 private:
  template <int Count>
  bool take(std::uint64_t& value) {
    // Nothing is consumed when too few bytes are left.
    if (left_.size() < Count) return false;
    value = getBigEndian<Count>(left_.data());
    left_ = left_.subspan(Count);
    return true;
  }

  bool takeText(std::size_t size, std::string& text) {
    if (left_.size() < size) return false;
    // The text is copied, so decoded values do not depend on the input's lifetime.
    text.assign(reinterpret_cast<const char*>(left_.data()), size);
    left_ = left_.subspan(size);
    return true;
  }

  template <int LengthBytes>
  bool readText(AmfValue& value) {
    std::uint64_t size = 0;
    std::string text;
    if (!take<LengthBytes>(size) || !takeText(size, text)) return false;
    value = std::move(text);
    return true;
  }

  void readProperties(AmfValue& value, int depth) {
    // Three bytes are the shortest possible rest, an empty name and the end marker, so both the
    // length and the byte after it can be read unchecked.
    while (left_.size() >= 3) {
      std::uint64_t size = 0;
      take<2>(size);
      // An empty name ends the list only together with the marker; before any other byte it is an
      // ordinary name.
      if (size == 0 && left_[0] == objectEnd) {
        left_ = left_.subspan(1);
        return;
      }
      AmfProperty property;
      if (!takeText(size, property.name) || !next(property.value, depth)) return;
      value.properties.push_back(std::move(property));
    }
  }

  std::span<const unsigned char> left_;
};

}  // namespace

AmfValue::AmfValue() = default;
AmfValue::AmfValue(double value) : kind(AmfKind::Number), number(value) {}
// Without this overload an int would be ambiguous between double and bool.
AmfValue::AmfValue(int value) : AmfValue(double(value)) {}
AmfValue::AmfValue(bool value) : kind(AmfKind::Boolean), boolean(value) {}
AmfValue::AmfValue(std::string value) : kind(AmfKind::String), text(std::move(value)) {}
// Without this overload a string literal would turn into a bool, since a pointer converts to that
// more readily than to std::string.
AmfValue::AmfValue(const char* value) : AmfValue(std::string(value)) {}
AmfValue::AmfValue(AmfKind container, std::vector<AmfProperty> members)
    : kind(container), properties(std::move(members)) {}

Bytes encodeAmf(std::span<const AmfValue> values) {
  Bytes out;
  for (const AmfValue& value : values) write(out, value);
  return out;
}

std::vector<AmfValue> decodeAmf(std::span<const unsigned char> bytes) {
  std::vector<AmfValue> values;
  Reader reader(bytes);
  for (AmfValue value; reader.next(value);) values.push_back(std::move(value));
  return values;
}

// The first property of that name decides. A null pointer, a missing name and a value that is no
// string all give an empty text.
std::string amfStringProperty(const AmfValue* value, std::string_view name) {
  if (!value) return "";
  for (const AmfProperty& property : value->properties) {
    if (property.name == name) return property.value.kind == AmfKind::String ? property.value.text : "";
  }
  return "";
}

}  // namespace pv::rtmp
