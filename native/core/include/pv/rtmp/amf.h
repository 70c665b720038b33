#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/file.h"

// The values that commands to a streaming server are made of: Action Message Format, version 0.
namespace pv::rtmp {

enum class AmfKind : std::int32_t { Null, Number, Boolean, String, Object, EcmaArray, StrictArray };

struct AmfProperty;

// Plain data. An Object or EcmaArray has properties, in the order in which they were sent; names may repeat.
struct AmfValue {
  AmfKind kind = AmfKind::Null;
  double number = 0;
  bool boolean = false;
  std::string text;  // bytes as received: a server's text may be no valid UTF-8
  std::vector<AmfProperty> properties;
  std::vector<AmfValue> elements;  // of a StrictArray

  AmfValue();
  AmfValue(double value);
  AmfValue(int value);
  AmfValue(bool value);
  AmfValue(std::string value);
  AmfValue(const char* value);
  AmfValue(AmfKind container, std::vector<AmfProperty> members);
};

struct AmfProperty {
  std::string name;  // at most 65,535 bytes
  AmfValue value;
};

Bytes encodeAmf(std::span<const AmfValue> values);

// Every value up to the first that can't be read. A container that is cut short counts as read, with what was
// whole. Reading ends where more than 32 containers are inside each other.
std::vector<AmfValue> decodeAmf(std::span<const unsigned char> bytes);

// The text of the first property of that name; "" when there is none or it is no text. value may be null.
std::string amfStringProperty(const AmfValue* value, std::string_view name);

}  // namespace pv::rtmp
