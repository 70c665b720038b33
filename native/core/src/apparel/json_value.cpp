/*
 * Reads JSON text into JsonValue trees, writes them back without blanks, and offers a few lookups
 * that tolerate wrong types. The Reader goes down through the text recursively with one shared
 * position, and a false from any step passes up until parseJson returns nothing. Reader and writer
 * treat whole numbers below the same limit as integers, so 5.0 and 5 end up as the same text. That
 * matters because the written text is hashed elsewhere.
 */
#include "pv/apparel/json_value.h"

#include <charconv>
#include <cmath>
#include <cstdlib>

#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv::apparel {
namespace {

// Doubles hold whole numbers of this size exactly and they fit into 64 bits, so the casts below
// lose nothing.
constexpr double wholeLimit = 1e15;  // whole numbers below it are integers

// Keeps only a view, so the text must outlive it. The position never goes back, so one Reader
// serves for one document. After a failure the output may be half filled and has to be thrown
// away.
class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {}

  std::optional<JsonValue> document() {
    JsonValue value;
    if (!read(value, 0)) return std::nullopt;
    skipBlanks();
    // Anything but blanks after the value makes the whole document fail.
    if (at_ != text_.size()) return std::nullopt;
    return value;
  }

 private:
  // Bounds the recursion, and with it the stack, on deeply nested input. The outermost value has
  // depth 0, so a value inside 64 containers still reads.
  static constexpr int deepest = 64;

  void skipBlanks() {
    while (at_ < text_.size() && std::string_view(" \t\n\r").find(text_[at_]) != std::string_view::npos)
      ++at_;
  }
  bool take(std::string_view expected) {
    // Moves on only after a full match. The position never passes the end of the text, otherwise
    // substr would throw.
    if (!text_.substr(at_).starts_with(expected)) return false;
    at_ += expected.size();
    return true;
  }
  bool takeAfterBlanks(char expected) {
    skipBlanks();
    return take({&expected, 1});
  }

  bool read(JsonValue& out, int depth) {
    if (depth > deepest) return false;
    skipBlanks();
    if (at_ == text_.size()) return false;
    switch (text_[at_]) {
      case '{':
        return readObject(out, depth);
      case '[':
        return readArray(out, depth);
      case '"': {
        std::string text;
        if (!readString(text)) return false;
        out = std::move(text);
        return true;
      }
      case 't':
        // The value is set before the word has been checked, which does no harm because a false
        // return discards it.
        out = true;
        return take("true");
      case 'f':
        out = false;
        return take("false");
      case 'n':
        out = {};
        return take("null");
      default:
        return readNumber(out);
    }
  }

  bool readObject(JsonValue& out, int depth) {
    JsonValue::Object members;
    ++at_;
    // The empty object is handled apart, so after a comma another key is required and {"a":1,}
    // fails.
    if (!takeAfterBlanks('}')) {
      do {
        skipBlanks();
        std::string key;
        if (!readString(key) || !takeAfterBlanks(':')) return false;
        // A repeated key reads into the same member, so the last value wins.
        if (!read(members[key], depth + 1)) return false;
      } while (takeAfterBlanks(','));
      if (!takeAfterBlanks('}')) return false;
    }
    out = std::move(members);
    return true;
  }

  bool readArray(JsonValue& out, int depth) {
    JsonValue::Array items;
    ++at_;
    if (!takeAfterBlanks(']')) {
      do {
        // The reference to the new item stays valid during the nested read, which fills an array
        // of its own and doesn't touch this one.
        if (!read(items.emplace_back(), depth + 1)) return false;
      } while (takeAfterBlanks(','));
      if (!takeAfterBlanks(']')) return false;
    }
    out = std::move(items);
    return true;
  }

  bool readNumber(JsonValue& out) {
    const std::size_t digit = at_ + (text_[at_] == '-' ? 1 : 0);
    // Turns away a lone minus, a leading dot or plus, and any other character that starts no
    // value.
    if (digit >= text_.size() || text_[digit] < '0' || text_[digit] > '9') return false;
    std::size_t end = text_.find_first_not_of("0123456789.eE+-", at_);
    if (end == std::string_view::npos) end = text_.size();
    const std::string_view run = text_.substr(at_, end - at_);
    at_ = end;
    std::int64_t whole = 0;
    const auto [stop, error] = std::from_chars(run.data(), run.data() + run.size(), whole);
    // The integer counts only if it uses up the whole run. "12" ends here, while "1.5", "1e3" and
    // numbers too large for 64 bits go on as reals.
    if (error == std::errc() && stop == run.data() + run.size()) {
      out = whole;
      return true;
    }
    const std::optional<double> real = parseNumber(run);
    if (!real) return false;
    // A real without a fraction becomes an integer too, so 1e3 is stored as 1000.
    if (std::fabs(*real) < wholeLimit && *real == std::floor(*real)) {
      out = static_cast<std::int64_t>(*real);
    } else {
      out = *real;
    }
    return true;
  }

  bool readString(std::string& out) {
    if (!take("\"")) return false;
    while (at_ < text_.size()) {
      const char c = text_[at_++];
      if (c == '"') return true;
      // Where char is signed, UTF-8 bytes above 0x7F are negative and would be refused as control
      // characters without the cast.
      if (static_cast<unsigned char>(c) < 0x20) return false;
      if (c != '\\') {
        out += c;
      } else if (!readEscape(out)) {
        return false;
      }
    }
    return false;
  }

  bool readEscape(std::string& out) {
    if (at_ == text_.size()) return false;
    const char letter = text_[at_++];
    // Both strings are matched by index, so they must keep the same length and order.
    constexpr std::string_view letters = "\"/\\bfnrt", meanings = "\"/\\\b\f\n\r\t";
    if (const std::size_t i = letters.find(letter); i != std::string_view::npos) {
      out += meanings[i];
      return true;
    }
    std::uint32_t code = 0;
    if (letter != 'u' || !readUnit(code)) return false;
    // A low surrogate can't come first, and a high one must be followed by a low one.
    if (code >= 0xDC00 && code < 0xE000) return false;
    if (code >= 0xD800 && code < 0xDC00) {
      std::uint32_t low = 0;
      if (!take("\\u") || !readUnit(low) || low < 0xDC00 || low >= 0xE000) return false;
      // Each half carries ten bits: D83D and DE00 give 0x10000 + 0xF400 + 0x200 = 0x1F600.
      code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
    }
    appendUtf8(out, code);
    return true;
  }

  bool readUnit(std::uint32_t& code) {
    if (text_.size() - at_ < 4) return false;
    const char* const from = text_.data() + at_;
    const auto [stop, error] = std::from_chars(from, from + 4, code, 16);
    at_ += 4;
    // from_chars stops at the first character that isn't a hex digit, so the end is checked to
    // make sure all four were used.
    return error == std::errc() && stop == from + 4;
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

void writeString(std::string_view text, std::string& out) {
  out += '"';
  for (const char c : text) {
    constexpr std::string_view plain = "\t\n\r\"\\", letters = "tnr\"\\";
    if (const std::size_t i = plain.find(c); i != std::string_view::npos) {
      out += '\\';
      out += letters[i];
    } else if (static_cast<unsigned char>(c) < 0x20) {
      out += formatString("\\u%04x", static_cast<unsigned>(c));
    } else {
      out += c;
    }
  }
  out += '"';
}

// The fewest digits that read back as the same number. Part of what kitKey hashes: it must never change.
std::string formatReal(double value) {
  // JSON has no infinity or NaN.
  if (!std::isfinite(value)) return "null";
  if (std::fabs(value) < wholeLimit && value == std::floor(value))
    return std::to_string(static_cast<std::int64_t>(value));
  char buffer[40];
  // Without a precision to_chars gives the shortest digits that read back exactly. They are taken
  // apart into bare digits and an exponent: 12.5 comes as 1.25e+01, so digits 125 and exponent 1.
  const auto written =
      std::to_chars(buffer, buffer + sizeof buffer, std::fabs(value), std::chars_format::scientific);
  const std::string_view text(buffer, static_cast<std::size_t>(written.ptr - buffer));
  const std::size_t mark = text.find('e');
  const int exponent = std::atoi(std::string(text.substr(mark + 1)).c_str());
  std::string digits(text.substr(0, mark));
  if (digits.size() > 1) digits.erase(1, 1);
  const auto count = static_cast<int>(digits.size());

  std::string out = value < 0 ? "-" : "";
  // Very small and very large numbers keep an exponent of at least two digits: 0.00000015 becomes
  // 1.5e-07.
  if (exponent < -4 || exponent >= 16) {
    if (count > 1) digits.insert(1, ".");
    out += digits + formatString("e%c%02d", exponent < 0 ? '-' : '+', std::abs(exponent));
  } else if (exponent < 0) {
    // For 0.05 the exponent is -2, so one zero goes between the point and the 5.
    out += "0." + std::string(static_cast<std::size_t>(-exponent - 1), '0') + digits;
  } else if (exponent + 1 < count) {
    out += digits.insert(static_cast<std::size_t>(exponent) + 1, ".");
  } else {
    // Only whole numbers from 1e15 up to 1e16 get here. The ".0" makes them read back as reals,
    // not as integers.
    out += digits + std::string(static_cast<std::size_t>(exponent + 1 - count), '0') + ".0";
  }
  return out;
}

void write(const JsonValue& value, std::string& out) {
  if (const auto* flag = value.as<bool>()) {
    out += *flag ? "true" : "false";
  } else if (const auto* whole = value.as<std::int64_t>()) {
    out += std::to_string(*whole);
  } else if (const auto* real = value.as<double>()) {
    out += formatReal(*real);
  } else if (const auto* text = value.as<std::string>()) {
    writeString(*text, out);
  } else if (const auto* items = value.as<JsonValue::Array>()) {
    out += '[';
    for (const JsonValue& item : *items) {
      if (&item != items->data()) out += ',';
      write(item, out);
    }
    out += ']';
  } else if (const auto* members = value.as<JsonValue::Object>()) {
    // The opening brace takes the place of the first comma, so an empty object has written nothing
    // yet and needs both braces at the end.
    char before = '{';
    for (const auto& [key, member] : *members) {
      out += before;
      before = ',';
      writeString(key, out);
      out += ':';
      write(member, out);
    }
    out += members->empty() ? "{}" : "}";
  } else {
    out += "null";
  }
}

}  // namespace

JsonValue::JsonValue() = default;
JsonValue::JsonValue(const JsonValue&) = default;
JsonValue::JsonValue(JsonValue&&) noexcept = default;
JsonValue& JsonValue::operator=(const JsonValue&) = default;
JsonValue& JsonValue::operator=(JsonValue&&) noexcept = default;
JsonValue::~JsonValue() = default;

bool JsonValue::operator==(const JsonValue& other) const {
  return value_ == other.value_;
}

std::optional<JsonValue> parseJson(std::string_view text) {
  return Reader(text).document();
}

std::string writeJson(const JsonValue& value) {
  std::string out;
  write(value, out);
  return out;
}

// Null stands both for a missing key and for a value that isn't an object. The pointer goes into
// the given value and lives no longer than it does.
const JsonValue* findMember(const JsonValue& value, const std::string& key) {
  const auto* const members = value.as<JsonValue::Object>();
  if (!members) return nullptr;
  const auto found = members->find(key);
  return found == members->end() ? nullptr : &found->second;
}

std::optional<std::int64_t> asInteger(const JsonValue& value) {
  if (const auto* whole = value.as<std::int64_t>()) return *whole;
  const auto* const real = value.as<double>();
  // The negated test also catches NaN. The limit lies just below 2^63, so llround can't overflow;
  // it rounds halves away from zero, 2.5 to 3.
  if (!real || !(std::fabs(*real) < 9.2e18)) return std::nullopt;
  return std::llround(*real);
}

std::vector<std::string> stringList(const JsonValue* value) {
  std::vector<std::string> texts;
  const auto* const items = value ? value->as<JsonValue::Array>() : nullptr;
  if (!items) return texts;
  // Items that aren't strings are skipped, so positions in the result can differ from those in the
  // array.
  for (const JsonValue& item : *items)
    if (const auto* text = item.as<std::string>()) texts.push_back(*text);
  return texts;
}

}  // namespace pv::apparel
