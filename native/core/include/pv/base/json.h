#pragma once
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pv/math/vector.h"

namespace pv {

// The document model of the whole program. A handle: copies of an array or object share its content, so a
// change through one is seen by all. Handles may be copied on any thread; content must not change while
// another thread reads it. Queries never throw, insert or change anything.
class Json {
 public:
  enum Type : std::int32_t { Null, Bool, Number, String, Array, Object };

  Json() = default;
  Json(bool value) : type_(Bool) { value_.boolean = value; }
  Json(double value) : type_(Number) { value_.number = value; }
  Json(float value) : Json(static_cast<double>(value)) {}
  Json(std::integral auto value) : Json(static_cast<double>(value)) {}
  Json(std::string value);
  Json(std::string_view value) : Json(std::string(value)) {}
  Json(const char* value) : Json(std::string(value ? value : "")) {}
  template <typename T>
  Json(const T*) = delete;  // or a pointer would become a bool
  static Json array();
  static Json object();

  Json(const Json& other) : type_(other.type_), value_(other.value_) { retain(); }
  Json(Json&& other) noexcept : type_(other.type_), value_(other.value_) { other.type_ = Null; }
  Json& operator=(const Json& other) { return *this = Json(other); }
  Json& operator=(Json&& other) noexcept {
    std::swap(type_, other.type_);
    std::swap(value_, other.value_);
    return *this;
  }
  ~Json() { release(); }

  Type type() const { return type_; }
  explicit operator bool() const { return type_ != Null; }

  // The member's value, or null when this is no object or has no such member.
  Json get(std::string_view key) const;
  Json operator[](const char* key) const { return get(key); }
  Json at(std::size_t index) const;       // an array's item, or null
  std::size_t size() const;               // items of an array; 0 for all else, objects included
  std::vector<std::string> keys() const;  // of an object, in the order of insertion

  // The content without copies, empty for other types. Valid until the document changes.
  const std::vector<Json>& items() const;
  const std::vector<std::pair<std::string, Json>>& members() const;

  std::optional<bool> asBool() const;  // a number counts when it is exactly 0 or 1
  std::optional<double> asNumber() const;
  std::optional<std::int64_t> asInt() const;  // by toInt64
  std::optional<std::string> asString() const;
  float numberOr(float fallback) const;  // a float: never for times or ids

  // A handle that holds no array (object) is first pointed to a new one.
  Json& push(Json value);
  Json& set(std::string_view key, Json value);  // a present key keeps its place

  // Null on failure, with the first error's text.
  static Json parse(const void* data, std::size_t size, std::string* error = nullptr);
  static Json parse(std::string_view text, std::string* error = nullptr) {
    return parse(text.data(), text.size(), error);
  }
  // One item a line, indented by so many blanks a level; without any white space when negative.
  std::string dump(int indent = -1) const;

 private:
  struct Node;
  struct StringNode;
  struct ArrayNode;
  struct ObjectNode;
  friend class JsonParser;
  friend class JsonWriter;
  union Value {
    double number;
    bool boolean;
    Node* node;
  };

  bool hasNode() const { return type_ >= String; }
  void retain() const {
    if (hasNode()) retainNode();
  }
  void release() {
    if (hasNode()) releaseNode();
  }
  void retainNode() const;
  void releaseNode();

  Json(Type type, Node* node) : type_(type) { value_.node = node; }

  Type type_ = Null;
  Value value_ = {0};
};

// Appends the text quoted and escaped as dump writes it.
void appendJsonString(std::string& out, std::string_view text);

std::string jsonStringOr(const Json& value, std::string_view fallback);

// A linear colour: [r, g, b] as it stands, or a number 0xRRGGBB converted from sRGB.
float3 jsonColor(const Json& value, float3 fallback);

}  // namespace pv
