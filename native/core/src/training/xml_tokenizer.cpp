/*
 * Reads XML in one pass and hands its tags and texts to a sink. Each reading step cuts what it has
 * read off the front of rest_, and the first one that answers false ends the run. open_ holds the
 * names of the elements that are still open; end tags are matched against its last entry, and
 * while it is empty only blanks may stand between the markup. After a stop the sink keeps what it
 * got, without end events for elements left open.
 */
#include "xml_tokenizer.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>

#include "pv/base/text.h"

namespace pv {
namespace {

constexpr std::string_view blanks = " \t\n\r";
constexpr std::size_t mostAttributes = 200;  // of one tag: each is compared with all before it

// The character of "#233" or "#xE9".
std::optional<std::uint32_t> numberedCharacter(std::string_view reference) {
  // Drops the "#", which the caller has already seen.
  reference.remove_prefix(1);
  const bool hexadecimal = reference.starts_with('x');
  if (hexadecimal) reference.remove_prefix(1);
  std::uint32_t code = 0;
  const char* const end = reference.data() + reference.size();
  const auto [stop, error] = std::from_chars(reference.data(), end, code, hexadecimal ? 16 : 10);
  // Zero, the surrogates and anything above the Unicode range are refused. The check below also
  // wants every character used, so "#12a" fails although 12 was read.
  const bool exists = code > 0 && code <= 0x10FFFF && (code < 0xD800 || code > 0xDFFF);
  if (error != std::errc() || stop != end || !exists) return std::nullopt;
  return code;
}

bool appendReference(std::string_view reference, std::string& out) {
  constexpr std::pair<std::string_view, char> named[] = {
      {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};
  for (const auto& [name, character] : named) {
    if (reference != name) continue;
    out += character;
    return true;
  }
  const auto code = reference.starts_with('#') ? numberedCharacter(reference) : std::nullopt;
  if (code) appendUtf8(out, *code);
  return code.has_value();
}

// None when an "&" begins no reference that XML knows.
std::optional<std::string> decodeXmlEntities(std::string_view raw) {
  std::string out;
  // Decoded characters go to out and are not looked at again, so "&amp;lt;" gives "&lt;" and not
  // "<". The last round finds no "&" and takes the whole rest.
  for (;;) {
    const std::size_t start = raw.find('&');
    out += raw.substr(0, start);
    if (start == std::string_view::npos) return out;
    const std::size_t end = raw.find(';', start);
    if (end == std::string_view::npos || !appendReference(raw.substr(start + 1, end - start - 1), out))
      return std::nullopt;
    raw.remove_prefix(end + 1);
  }
}

class Tokenizer {
 public:
  Tokenizer(std::string_view text, XmlSink& sink) : rest_(text), sink_(sink) {}

  void run() {
    // A byte order mark would otherwise count as text before the root and end the run at once.
    if (rest_.starts_with("\xEF\xBB\xBF")) rest_.remove_prefix(3);
    while (!rest_.empty() && (rest_.front() == '<' ? markup() : characters())) {
    }
  }

 private:
  // Each of these takes one thing off the text, or answers false when it can't be read.
  bool characters() {
    const std::string_view raw = takeUntil("<");
    if (open_.empty()) return raw.find_first_not_of(blanks) == std::string_view::npos;
    const auto decoded = decodeXmlEntities(raw);
    if (decoded) sink_.text(*decoded);
    return decoded.has_value();
  }

  bool markup() {
    // The longer openings must be tried first: "<!" would also match a comment or a CDATA section,
    // and "<" would match them all.
    if (take("<!--")) return skipPast("-->");
    if (take("<![CDATA[")) {
      // The end is looked for first, because takeUntil would take the whole rest without it. What
      // stands inside goes to the sink undecoded.
      if (open_.empty() || rest_.find("]]>") == std::string_view::npos) return false;
      sink_.text(takeUntil("]]>"));
      return take("]]>");
    }
    if (take("<?")) return skipPast("?>");
    if (take("<!")) return declaration();
    if (take("</")) return endTag();
    return take("<") && startTag();
  }

  bool declaration() {
    int depth = 0;  // an internal subset stands in brackets and has tags of its own
    // In "<!DOCTYPE a [<!ENTITY b 'c'>]>" the first ">" stands at depth 1 and is passed over. What
    // is declared there is not kept, so a later "&b;" stops the reading.
    for (std::size_t i = 0; i < rest_.size(); ++i) {
      if (rest_[i] == '[') ++depth;
      if (rest_[i] == ']') --depth;
      if (rest_[i] != '>' || depth > 0) continue;
      rest_.remove_prefix(i + 1);
      return true;
    }
    return false;
  }

  bool endTag() {
    const std::string name = takeName();
    skipBlanks();
    // Only the innermost open element may end, in the same letter case: "<a><b></a>" stops at
    // "</a>".
    if (open_.empty() || open_.back() != name || !take(">")) return false;
    close(name);
    return true;
  }

  bool startTag() {
    const std::string name = takeName();
    // A second root is refused, while comments and blanks may still follow the first.
    if (name.empty() || rootClosed_) return false;
    XmlSink::Attributes attributes;
    for (;;) {
      const bool apart = skipBlanks();
      if (take(">")) {
        open_.push_back(name);
        sink_.startElement(name, attributes);
        return true;
      }
      if (take("/>")) {
        // Gives the sink the same two events as an element with a separate end tag.
        open_.push_back(name);
        sink_.startElement(name, attributes);
        close(name);
        return true;
      }
      // An attribute needs a blank before it, so a="1"b="2" stops at b.
      if (!apart || !attribute(attributes)) return false;
    }
  }

  bool attribute(XmlSink::Attributes& attributes) {
    const std::string name = takeName();
    skipBlanks();
    if (name.empty() || !take("=")) return false;
    skipBlanks();
    const std::string_view quote = rest_.substr(0, 1);
    if (quote != "\"" && quote != "'") return false;
    rest_.remove_prefix(1);
    // Without this check a missing closing quote would let the value run to the end of the text.
    if (rest_.find(quote) == std::string_view::npos) return false;
    const std::string_view raw = takeUntil(quote);
    rest_.remove_prefix(1);
    auto value = decodeXmlEntities(raw);
    // A repeated name makes the whole tag unreadable, and so does attribute number 201.
    const bool known = std::any_of(attributes.begin(), attributes.end(),
                                   [&](const auto& attribute) { return attribute.first == name; });
    if (!value || known || raw.find('<') != std::string_view::npos || attributes.size() == mostAttributes)
      return false;
    for (char& c : *value)
      if (c == '\t' || c == '\n' || c == '\r') c = ' ';
    attributes.emplace_back(name, std::move(*value));
    return true;
  }

  void close(const std::string& name) {
    // Destroys the last entry of open_, so name must not refer to it; the callers pass their own
    // copy.
    open_.pop_back();
    rootClosed_ = open_.empty();
    sink_.endElement(name);
  }

  std::string takeName() {
    // The length is given because the last of the 13 characters is a zero byte, where a plain
    // literal would end.
    constexpr std::string_view ends(" \t\n\v\f\r\"'/<=>\0", 13);
    const std::string name(rest_.substr(0, rest_.find_first_of(ends)));
    rest_.remove_prefix(name.size());
    return name;
  }

  bool skipBlanks() {  // whether there were any
    // When only blanks are left the search finds nothing, and min turns that into the full size.
    const std::size_t count = std::min(rest_.find_first_not_of(blanks), rest_.size());
    rest_.remove_prefix(count);
    return count > 0;
  }

  bool take(std::string_view token) {
    if (!rest_.starts_with(token)) return false;
    rest_.remove_prefix(token.size());
    return true;
  }

  // Takes everything when the token is absent, and leaves the token itself in place when it is
  // there.
  std::string_view takeUntil(std::string_view token) {
    const std::string_view taken = rest_.substr(0, rest_.find(token));
    rest_.remove_prefix(taken.size());
    return taken;
  }

  bool skipPast(std::string_view token) {
    takeUntil(token);
    return take(token);
  }

  // A view into the caller's text, which has to outlive the run.
  std::string_view rest_;
  XmlSink& sink_;
  std::vector<std::string> open_;
  bool rootClosed_ = false;
};

}  // namespace

void parseXml(std::string_view text, XmlSink& sink) {
  Tokenizer(text, sink).run();
}

}  // namespace pv
