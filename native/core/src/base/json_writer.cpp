/*
 * Writes a Json tree as text. JsonWriter walks the tree depth first and appends to one string,
 * passing the depth down for the indentation; a negative indent gives the compact form on one
 * line. Strings and keys go through appendJsonString, which needs no Json and can be used alone.
 */
#include <charconv>
#include <cmath>

#include "json_node.h"
#include "pv/base/text.h"

namespace pv {

class JsonWriter {
 public:
  JsonWriter(std::string& out, int indent) : out_(out), indent_(indent) {}

  void write(const Json& value, int depth) {
    switch (value.type_) {
      case Json::Null:
        out_ += "null";
        break;
      case Json::Bool:
        out_ += value.value_.boolean ? "true" : "false";
        break;
      case Json::Number:
        number(value.value_.number);
        break;
      case Json::String:
        appendJsonString(out_, static_cast<Json::StringNode*>(value.value_.node)->text);
        break;
      case Json::Array:
        array(value.items(), depth);
        break;
      case Json::Object:
        object(value.members(), depth);
        break;
    }
  }

 private:
  void number(double value) {
    char digits[40];
    std::to_chars_result written = {digits, {}};
    // JSON has no NaN or infinity. written.ptr still points to the start, so no digits follow the
    // null.
    if (!std::isfinite(value)) {
      out_ += "null";
    } else if (value == std::floor(value) && std::fabs(value) < 9e15) {
      // Below 9e15 each whole double fits an int64 exactly, and 3.0 comes out as 3. The cast loses
      // the sign of -0.0, which is why it is written by hand.
      if (value == 0 && std::signbit(value)) out_ += '-';
      written = std::to_chars(digits, digits + sizeof digits, static_cast<std::int64_t>(value));
    } else {
      // Nine significant digits bring back any float exactly, but shorten a double:
      // 3.14159265358979 becomes 3.14159265.
      written = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::general, 9);
    }
    out_.append(digits, written.ptr);
  }

  void array(const std::vector<Json>& items, int depth) {
    out_ += '[';
    for (const Json& item : items) {
      if (&item != items.data()) out_ += ',';
      breakLine(depth + 1);
      write(item, depth + 1);
    }
    // An empty array stays "[]" in either form.
    if (!items.empty()) breakLine(depth);
    out_ += ']';
  }

  void object(const std::vector<std::pair<std::string, Json>>& members, int depth) {
    out_ += '{';
    for (const auto& member : members) {
      if (&member != members.data()) out_ += ',';
      breakLine(depth + 1);
      appendJsonString(out_, member.first);
      out_ += indent_ < 0 ? ":" : ": ";
      write(member.second, depth + 1);
    }
    if (!members.empty()) breakLine(depth);
    out_ += '}';
  }

  void breakLine(int depth) {
    if (indent_ < 0) return;
    out_ += '\n';
    out_.append(static_cast<std::size_t>(indent_) * static_cast<std::size_t>(depth), ' ');
  }

  std::string& out_;
  int indent_;
};

std::string Json::dump(int indent) const {
  std::string out;
  JsonWriter(out, indent).write(*this, 0);
  return out;
}

void appendJsonString(std::string& out, std::string_view text) {
  if (!isUtf8(text)) return appendJsonString(out, mendUtf8(text));  // no strict reader takes anything else
  constexpr char digits[] = "0123456789abcdef";
  out += '"';
  std::size_t written = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // As a signed char, bytes from 0x80 up would be negative and look like control characters.
    const auto byte = static_cast<unsigned char>(c);
    if (byte >= 0x20 && c != '"' && c != '\\') continue;
    out.append(text, written, i - written);
    written = i + 1;
    switch (c) {
      case '\t':
        out += "\\t";
        break;
      case '\n':
        out += "\\n";
        break;
      case '\r':
        out += "\\r";
        break;
      case '"':
        out += "\\\"";
        break;
      case '\\':
        out += "\\\\";
        break;
      default:
        out += {'\\', 'u', '0', '0', digits[byte >> 4], digits[byte & 15]};
    }
  }
  // With a string_view this overload appends from position written to the end.
  out.append(text, written);
  out += '"';
}

}  // namespace pv
