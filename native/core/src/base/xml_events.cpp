#include "pv/base/xml_events.h"

#include <charconv>
#include <cstdint>

#include "pv/base/text.h"

namespace pv {
namespace {

constexpr std::string_view whiteSpace = " \t\n\v\f\r";

// "&name;" at the start of text. Unknown names stay as they are.
void appendReference(std::string& out, std::string_view reference) {
  const std::string_view name = reference.substr(1, reference.size() - 2);
  if (name == "lt")
    out += '<';
  else if (name == "gt")
    out += '>';
  else if (name == "amp")
    out += '&';
  else if (name == "quot")
    out += '"';
  else if (name == "apos")
    out += '\'';
  else if (name.size() >= 2 && name[0] == '#') {
    const bool hex = name[1] == 'x' || name[1] == 'X';
    const std::string_view digits = name.substr(hex ? 2 : 1);
    std::uint32_t code = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), code, hex ? 16 : 10);
    appendUtf8(out, code);
  } else {
    out += reference;
  }
}

std::string decodeXmlText(std::string_view text) {
  constexpr std::size_t longestReference = 12;
  std::string out;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t next = std::min(text.find('&', at), text.size());
    out += text.substr(at, next - at);
    at = next;
    if (at == text.size()) break;
    const std::size_t end = text.substr(at, longestReference).find(';');
    if (end == std::string_view::npos) {
      out += text[at++];
    } else {
      appendReference(out, text.substr(at, end + 1));
      at += end + 1;
    }
  }
  return out;
}

class Reader {
 public:
  Reader(std::string_view text, XmlHandler& handler) : text_(text), handler_(handler) {}

  bool run() {
    while (at_ < text_.size())
      if (!step()) return false;
    return anyElement_ && depth_ == 0;
  }

 private:
  bool step() {
    const std::string_view rest = text_.substr(at_);
    if (rest[0] != '<') return readText();
    if (rest.starts_with("<?")) return skipPast("?>", 2);
    if (rest.starts_with("<!--")) return skipPast("-->", 4);
    if (rest.starts_with("<![CDATA[")) return readLiteralText();
    if (rest.starts_with("<!")) return skipDeclaration();
    if (rest.starts_with("</")) return readEnd();
    return readStart();
  }

  bool skipPast(std::string_view end, std::size_t opening) {
    const std::size_t found = text_.find(end, at_ + opening);
    if (found == std::string_view::npos) return false;
    at_ = found + end.size();
    return true;
  }

  bool readLiteralText() {
    constexpr std::size_t opening = 9, closing = 3;
    const std::size_t begin = at_ + opening;
    if (!skipPast("]]>", opening)) return false;
    if (depth_ > 0) handler_.characters(text_.substr(begin, at_ - closing - begin));
    return true;
  }

  bool skipDeclaration() {
    int open = 0;
    for (at_ += 2; at_ < text_.size(); ++at_) {
      if (text_[at_] == '[') ++open;
      if (text_[at_] == ']') --open;
      if (text_[at_] == '>' && open < 1) {
        ++at_;
        return true;
      }
    }
    return false;
  }

  bool readEnd() {
    const std::size_t end = text_.find('>', at_);
    if (end == std::string_view::npos || depth_ == 0) return false;
    const std::string name = trimText(text_.substr(at_ + 2, end - at_ - 2));
    if (name.empty()) return false;
    handler_.endElement(name);
    --depth_;
    at_ = end + 1;
    return true;
  }

  bool readStart() {
    ++at_;
    const std::string_view name = readName();
    if (name.empty()) return false;
    attributes_.clear();
    while (true) {
      skipWhiteSpace();
      const std::string_view rest = text_.substr(at_);
      const bool empty = rest.starts_with("/>");
      if (empty || rest.starts_with(">")) {
        at_ += empty ? 2 : 1;
        anyElement_ = true;
        handler_.startElement(name, attributes_);
        if (empty)
          handler_.endElement(name);
        else
          ++depth_;
        return true;
      }
      if (!readAttribute()) return false;
    }
  }

  bool readAttribute() {
    const std::string_view name = readName();
    skipWhiteSpace();
    if (name.empty() || at_ == text_.size() || text_[at_] != '=') return false;
    ++at_;
    skipWhiteSpace();
    if (at_ == text_.size() || (text_[at_] != '"' && text_[at_] != '\'')) return false;
    const std::size_t end = text_.find(text_[at_], at_ + 1);
    if (end == std::string_view::npos) return false;
    attributes_.emplace_back(name, decodeXmlText(text_.substr(at_ + 1, end - at_ - 1)));
    at_ = end + 1;
    return true;
  }

  bool readText() {
    const std::size_t end = std::min(text_.find('<', at_), text_.size());
    const std::string_view text = text_.substr(at_, end - at_);
    at_ = end;
    if (depth_ > 0) handler_.characters(decodeXmlText(text));
    return depth_ > 0 || text.find_first_not_of(whiteSpace) == std::string_view::npos;
  }

  std::string_view readName() {
    const std::size_t end = std::min(text_.find_first_of("\t\n\r /<=>", at_), text_.size());
    const std::string_view name = text_.substr(at_, end - at_);
    at_ = end;
    return name;
  }

  void skipWhiteSpace() { at_ = std::min(text_.find_first_not_of(whiteSpace, at_), text_.size()); }

  std::string_view text_;
  XmlHandler& handler_;
  XmlAttributes attributes_;
  std::size_t at_ = 0;
  int depth_ = 0;
  bool anyElement_ = false;
};

}  // namespace

bool readXml(std::string_view text, XmlHandler& handler) {
  return Reader(text, handler).run();
}

}  // namespace pv
