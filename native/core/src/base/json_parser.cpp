/*
 * Reads JSON text into Json values by recursive descent. document() reads one value and refuses
 * anything but blanks after it; value() looks at the first character and hands over to the
 * function for that kind, and array() and object() call value() again for what they hold. All
 * share one cursor, which stops at the end of the text, and one error; after the first failure
 * each caller returns at once.
 */
#include <algorithm>
#include <cstring>

#include "json_node.h"
#include "pv/base/number.h"
#include "pv/base/text.h"

namespace pv {

namespace {

// Bounds the recursion and so the stack. An empty array may still be the 200th level, but a value
// inside it fails.
constexpr int deepest = 200;
// A longer number is cut here, and its next character is then refused where a comma, a bracket or
// the end is due.
constexpr std::size_t longestNumber = 63;

bool isDigit(char c) {
  return c >= '0' && c <= '9';
}
bool belongsToNumber(char c) {
  return isDigit(c) || c == '.' || c == '-' || c == '+' || c == 'e' || c == 'E';
}

}  // namespace

// One pass over the text. Each function leaves the cursor after what it read, or answers false when something
// has failed; the first failure's message stays.
class JsonParser {
 public:
  JsonParser(const char* text, std::size_t size) : at_(text), end_(text + size) {
    if (size >= 3 && std::memcmp(text, "\xEF\xBB\xBF", 3) == 0) at_ += 3;
  }

  bool document(Json& out) {
    if (!value(out)) return false;
    skipBlanks();
    return at_ == end_ || fail("trailing data");
  }

  const char* error() const { return error_; }

 private:
  bool fail(const char* message) {
    if (!error_) error_ = message;
    return false;
  }

  void skipBlanks() {
    while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
  }

  // Takes the character when it comes next.
  bool take(char c) {
    skipBlanks();
    if (at_ == end_ || *at_ != c) return false;
    ++at_;
    return true;
  }

  // Does not look at what follows: the x of "truex" is left for the caller, which refuses it.
  bool takeWord(std::string_view word) {
    if (static_cast<std::size_t>(end_ - at_) < word.size() ||
        std::memcmp(at_, word.data(), word.size()) != 0) {
      return false;
    }
    at_ += word.size();
    return true;
  }

  bool value(Json& out) {
    skipBlanks();
    if (depth_ == deepest) return fail("too deep");
    if (at_ == end_) return fail("unexpected end");
    const char first = *at_;
    if (isDigit(first) || first == '-') return number(out);
    if (first == '[' || first == '{') {
      ++at_;
      ++depth_;
      const bool read = first == '[' ? array(out) : object(out);
      --depth_;
      return read;
    }
    if (first == '"') {
      std::string text;
      if (!string(text)) return false;
      out = Json(std::move(text));
      return true;
    }
    if (takeWord("true")) {
      out = Json(true);
    } else if (takeWord("false")) {
      out = Json(false);
    } else if (!takeWord("null")) {
      // Whatever starts nothing else ends here: ".5" and "+1" are read as numbers, other text
      // fails. For null nothing is assigned, so out must come in as a null Json.
      return number(out);
    }
    return true;
  }

  bool array(Json& out) {
    out = Json::array();
    if (take(']')) return true;
    // Items wait in one list for all levels, so that each array takes memory once and no more than it needs.
    const std::size_t first = waiting_.size();
    do {
      Json item;
      // After a comma a value must follow, so "[1,]" fails.
      if (!value(item)) return false;
      waiting_.push_back(std::move(item));
    } while (take(','));
    if (!take(']')) return fail("expected ',' or ']'");
    auto& items = static_cast<Json::ArrayNode*>(out.value_.node)->items;
    // For [1,[2,3]] the inner array starts at position 1, moves 2 and 3 out and shrinks the list
    // back to one item before the outer array adds it. A position serves as the mark because
    // growing the list would spoil an iterator.
    const auto begin = waiting_.begin() + static_cast<std::ptrdiff_t>(first);
    items.assign(std::make_move_iterator(begin), std::make_move_iterator(waiting_.end()));
    waiting_.erase(begin, waiting_.end());
    return true;
  }

  bool object(Json& out) {
    out = Json::object();
    if (take('}')) return true;
    auto& node = *static_cast<Json::ObjectNode*>(out.value_.node);
    node.members.reserve(expectedMembers_);
    do {
      skipBlanks();
      std::string key;
      if (!string(key)) return false;
      if (!take(':')) return fail("expected ':'");
      Json item;
      if (!value(item)) return false;
      // A repeated key keeps its first place and takes the last value.
      node.set(std::move(key), std::move(item));
    } while (take(','));
    // Capped, so that one large object does not make a small one after it reserve as much.
    expectedMembers_ = std::min<std::size_t>(node.members.size(), 16);
    return take('}') || fail("expected ',' or '}'");
  }

  bool string(std::string& out) {
    if (at_ == end_ || *at_ != '"') return fail("expected string");
    ++at_;
    for (;;) {
      const char* const run = at_;
      while (at_ != end_ && *at_ != '"' && *at_ != '\\') ++at_;
      out.append(run, at_);
      if (at_ == end_) return fail("unterminated string");
      if (*at_++ == '"') return true;
      if (at_ == end_) return fail("bad escape");
      if (!escape(out)) return false;
    }
  }

  bool escape(std::string& out) {
    const char c = *at_++;
    switch (c) {
      case 'b':
        out += '\b';
        return true;
      case 'f':
        out += '\f';
        return true;
      case 'n':
        out += '\n';
        return true;
      case 'r':
        out += '\r';
        return true;
      case 't':
        out += '\t';
        return true;
      case 'u':
        break;
      default:
        // Covers the quote, the backslash and the slash, and lets any other character stand for
        // itself.
        out += c;
        return true;
    }
    std::uint32_t codePoint = 0;
    if (!fourDigits(codePoint)) return false;
    appendUtf8(out, codePoint);
    return true;
  }

  bool fourDigits(std::uint32_t& out) {
    if (end_ - at_ < 4) return fail("bad \\u");
    for (int i = 0; i < 4; ++i) {
      const char c = *at_++;
      // Setting this bit makes 'A' to 'F' lower case; digits are tested on c itself.
      const char letter = static_cast<char>(c | 0x20);
      if (isDigit(c)) {
        out = out * 16 + static_cast<std::uint32_t>(c - '0');
      } else if (letter >= 'a' && letter <= 'f') {
        out = out * 16 + static_cast<std::uint32_t>(letter - 'a' + 10);
      } else {
        return fail("bad \\u");
      }
    }
    return true;
  }

  bool number(Json& out) {
    // The short way leaves the cursor alone when it refuses, so the general way starts at the same
    // character.
    if (plainNumber(out)) return true;
    const char* const begin = at_;
    while (at_ != end_ && static_cast<std::size_t>(at_ - begin) < longestNumber && belongsToNumber(*at_))
      ++at_;
    if (at_ == begin) return fail("unexpected character");
    // The characters were gathered loosely; parseNumber must use them all, so "1-2" fails here.
    const auto parsed = parseNumber({begin, static_cast<std::size_t>(at_ - begin)});
    if (!parsed) return fail("bad number");
    out = Json(*parsed);
    return true;
  }

  // Nearly every number: at most 15 digits and no exponent. Digits and power of ten are exact doubles then,
  // so one division rounds correctly. Takes nothing when the number is of another kind.
  bool plainNumber(Json& out) {
    static constexpr double powers[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                        1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    const char* at = at_;
    const bool negative = at != end_ && *at == '-';
    if (negative) ++at;
    const char* const first = at;
    std::uint64_t digits = 0;
    const auto readDigits = [&] {
      // More than fit are refused below; until then they may wrap around.
      const char* const limit = end_ - at > 16 ? at + 16 : end_;
      while (at != limit && isDigit(*at)) digits = digits * 10 + static_cast<std::uint64_t>(*at++ - '0');
    };
    readDigits();
    std::ptrdiff_t count = at - first, decimals = 0;
    if (count > 15) return false;
    if (at != end_ && *at == '.') {
      const char* const point = at++;
      readDigits();
      decimals = at - point - 1;
      count += decimals;
    }
    if (count == 0 || count > 15 || (at != end_ && belongsToNumber(*at))) return false;
    // For -12.50 digits is 1250 and decimals 2: 1250 / 100 = 12.5, then the sign. Negating the
    // double keeps "-0" a negative zero.
    const double value = static_cast<double>(static_cast<std::int64_t>(digits)) / powers[decimals];
    out = Json(negative ? -value : value);
    at_ = at;
    return true;
  }

  const char* at_;
  const char* end_;
  int depth_ = 0;
  const char* error_ = nullptr;
  std::vector<Json> waiting_;
  std::size_t expectedMembers_ = 0;  // as many as the object before had: lists hold objects of one kind
};

// Null data reads as empty text and fails with "unexpected end". A failure returns null just as
// the text "null" does, so only error tells them apart.
Json Json::parse(const void* data, std::size_t size, std::string* error) {
  JsonParser parser(data ? static_cast<const char*>(data) : "", data ? size : 0);
  Json document;
  if (parser.document(document)) return document;
  if (error) *error = parser.error();
  return {};
}

}  // namespace pv
