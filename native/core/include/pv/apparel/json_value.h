#pragma once
#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace pv::apparel {

// The document model of the kits: a plain value whose text is the same for the same content, whatever the
// order in which it was made. Kits carry members that this version does not know in it. All else in the
// program uses pv::Json.
class JsonValue {
 public:
  using Array = std::vector<JsonValue>;
  using Object = std::map<std::string, JsonValue>;

  JsonValue();
  JsonValue(const JsonValue&);
  JsonValue(JsonValue&&) noexcept;
  JsonValue& operator=(const JsonValue&);
  JsonValue& operator=(JsonValue&&) noexcept;
  ~JsonValue();
  JsonValue(std::same_as<bool> auto value) : value_(value) {}
  JsonValue(std::integral auto value) requires(!std::same_as<decltype(value), bool>)
      : value_(static_cast<std::int64_t>(value)) {}
  JsonValue(double value) : value_(value) {}
  JsonValue(std::string value) : value_(std::move(value)) {}
  JsonValue(const char* value) : value_(std::string(value)) {}
  JsonValue(Array value) : value_(std::move(value)) {}
  JsonValue(Object value) : value_(std::move(value)) {}
  template <typename T>
  JsonValue(const T*) = delete;  // or a pointer would become a bool

  // The content when it is of this type, else null. A whole number read from text is an int64.
  template <typename T>
  const T* as() const {
    return std::get_if<T>(&value_);
  }
  template <typename T>
  T* as() {
    return std::get_if<T>(&value_);
  }

  bool operator==(const JsonValue& other) const;

 private:
  std::variant<std::monostate, bool, std::int64_t, double, std::string, Array, Object> value_;
};

// Nothing unless the whole text is one value of at most 65 levels.
[[nodiscard]] std::optional<JsonValue> parseJson(std::string_view text);
// Without white space, members in the order of their keys.
std::string writeJson(const JsonValue& value);

const JsonValue* findMember(const JsonValue& value, const std::string& key);  // null: none
std::optional<std::int64_t> asInteger(const JsonValue& value);                // a real one is rounded
std::vector<std::string> stringList(const JsonValue* value);                  // an array's texts, in order

}  // namespace pv::apparel
