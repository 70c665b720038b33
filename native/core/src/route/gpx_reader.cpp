#include "pv/route/gpx_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "pv/base/dates.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/base/text_of_file.h"
#include "pv/social/rider_text.h"

namespace pv {

namespace {

constexpr std::size_t mostPoints = 400'000;
constexpr std::size_t nameCharacters = 80;
constexpr std::size_t textCharacters = 256;  // enough for a name or a height; descriptions may be endless

enum class Element { other, gpx, waypoint, segment, point, routePoint, elevation, name, time };

Element elementOf(std::string_view name) {
  struct Known {
    std::string_view name;
    Element element;
  };
  static constexpr Known known[] = {
      {"trkpt", Element::point},    {"ele", Element::elevation}, {"rtept", Element::routePoint},
      {"trkseg", Element::segment}, {"rte", Element::segment},   {"name", Element::name},
      {"gpx", Element::gpx},        {"wpt", Element::waypoint},  {"time", Element::time},
  };
  for (const Known& row : known) {
    if (row.name.size() == name.size() && equalsIgnoringCase(row.name, name)) return row.element;
  }
  return Element::other;
}

bool isSpace(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}

constexpr std::array<bool, 256> nameBytes = [] {
  std::array<bool, 256> table = {};
  for (std::size_t c = 0; c < 256; ++c) {
    table[c] = c >= 0x80 || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               c == '-' || c == '.' || c == ':' || c == '_';
  }
  return table;
}();

// The length of the Unicode white space at the start of text, 0 when there is none.
std::size_t spaceLength(std::string_view text) {
  static constexpr std::string_view wide[] = {"\xC2\x85",     "\xC2\xA0",     "\xE2\x80\xA8",
                                              "\xE2\x80\xA9", "\xE2\x80\xAF", "\xE3\x80\x80"};
  if (text.empty()) return 0;
  if (isSpace(text[0])) return 1;
  for (const std::string_view space : wide) {
    if (text.starts_with(space)) return space.size();
  }
  const bool narrow = text.starts_with("\xE2\x80") && text.size() > 2;
  return narrow && static_cast<unsigned char>(text[2]) <= 0x8A ? 3 : 0;
}

std::string_view trimUnicodeSpace(std::string_view text) {
  while (const std::size_t size = spaceLength(text)) text.remove_prefix(size);
  while (!text.empty()) {
    const std::size_t start = prevCharStart(text, text.size());
    if (spaceLength(text.substr(start)) != text.size() - start) break;
    text = text.substr(0, start);
  }
  return text;
}

// The character that "#233" or "#xE9" names.
std::optional<std::uint32_t> characterReference(std::string_view digits) {
  const bool hexadecimal = digits.starts_with("#x");
  digits.remove_prefix(hexadecimal ? 2 : 1);
  if (digits.empty()) return std::nullopt;
  std::uint32_t value = 0;
  for (const char c : digits) {
    const bool letter = (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
    if (!(c >= '0' && c <= '9') && !(hexadecimal && letter)) return std::nullopt;
    const int digit = letter ? (c | 0x20) - 'a' + 10 : c - '0';
    value = value * (hexadecimal ? 16 : 10) + static_cast<std::uint32_t>(digit);
    if (value > 0x10FFFF) return std::nullopt;
  }
  return value == 0 ? std::nullopt : std::optional(value);
}

enum class XmlText { content, attribute };

// Appends the text with its references resolved. Names that only a document type could explain are dropped.
bool decodeXmlText(std::string_view text, XmlText kind, std::string& out) {
  constexpr std::size_t longestReference = 40;  // with its ";"
  struct Named {
    std::string_view name;
    char character;
  };
  static constexpr Named named[] = {{"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}};
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char c = text[at];
    if (c == '&') {
      const std::size_t length = text.substr(at + 1, longestReference).find(';');
      if (length == std::string_view::npos || length == 0) return false;
      const std::string_view reference = text.substr(at + 1, length);
      at += length + 1;
      if (reference[0] == '#') {
        const auto character = characterReference(reference);
        if (!character) return false;
        appendUtf8(out, *character);
      }
      for (const Named& row : named) {
        if (row.name == reference) out += row.character;
      }
    } else if (kind == XmlText::attribute && c == '<') {
      return false;
    } else {
      out += kind == XmlText::attribute && (c == '\t' || c == '\n' || c == '\r') ? ' ' : c;
    }
  }
  return true;
}

// One reading. Walks the tags without building a tree; every step answers whether the file is sound so far.
class GpxReader {
 public:
  GpxReader(std::string_view file, GpxParse& result) : data(file), out(result) {}

  void read() {
    skipSpace();  // some programs begin with an empty line
    start = at;
    while (at < data.size()) {
      if (!(data[at] == '<' ? readMarkup() : readText())) return;
    }
    out.complete = rootSeen && open.empty();
  }

 private:
  struct OpenElement {
    std::string_view name;
    Element element;
  };

  std::string_view rest() const { return data.substr(at); }

  bool skipPast(std::string_view end) {
    const std::size_t found = data.find(end, at);
    if (found == std::string_view::npos) return false;
    at = found + end.size();
    return true;
  }

  void skipSpace() {
    while (at < data.size() && isSpace(data[at])) ++at;
  }

  std::string_view readName() {
    const std::size_t from = at;
    while (at < data.size() && nameBytes[static_cast<unsigned char>(data[at])]) ++at;
    return data.substr(from, at - from);
  }

  bool readMarkup() {
    const char next = at + 1 < data.size() ? data[at + 1] : '\0';
    if (next == '/') return readEndTag();
    if (next != '?' && next != '!') return readStartTag();
    if (next == '?') {
      const bool declaration = rest().starts_with("<?xml") && at + 5 < data.size() &&
                               (isSpace(data[at + 5]) || data[at + 5] == '?');
      return !(declaration && at != start) && skipPast("?>");
    }
    if (rest().starts_with("<!--")) {
      at += 4;
      return skipPast("-->");
    }
    if (rest().starts_with("<![CDATA[")) {
      at += 9;
      const std::size_t from = at;
      if (open.empty() || !skipPast("]]>")) return false;
      appendText(data.substr(from, at - 3 - from));
      return true;
    }
    if (rest().starts_with("<!DOCTYPE") || rest().starts_with("<!doctype"))
      return !rootSeen && skipDocumentType();
    return false;
  }

  bool skipDocumentType() {
    int brackets = 0;
    for (; at < data.size(); ++at) {
      const char c = data[at];
      if (c == '"' || c == '\'') {
        at = data.find(c, at + 1);
        if (at == std::string_view::npos) return false;
      } else if (c == '[') {
        ++brackets;
      } else if (c == ']') {
        --brackets;
      } else if (c == '>' && brackets <= 0) {
        ++at;
        return true;
      }
    }
    return false;
  }

  bool readEndTag() {
    at += 2;
    const std::string_view name = readName();
    skipSpace();
    if (at >= data.size() || data[at] != '>' || open.empty() || open.back().name != name) return false;
    ++at;
    const Element element = open.back().element;
    const bool goOn = endElement(element);
    open.pop_back();
    return goOn;
  }

  bool readStartTag() {
    ++at;
    const std::string_view name = readName();
    if (name.empty() || (open.empty() && rootSeen)) return false;
    if (!rootSeen) prefix = name.substr(0, name.find(':') + 1);
    const Element element = elementOf(name.substr(name.starts_with(prefix) ? prefix.size() : 0));
    attributeNames.clear();
    latitude.reset();
    longitude.reset();
    while (true) {
      skipSpace();
      if (at >= data.size()) return false;
      if (data[at] == '>' || rest().starts_with("/>")) break;
      if (!readAttribute()) return false;
    }
    if (attributeNames.size() > 1) {
      std::sort(attributeNames.begin(), attributeNames.end());
      const auto twice = std::adjacent_find(attributeNames.begin(), attributeNames.end());
      if (twice != attributeNames.end()) return false;
    }

    const bool closed = data[at] == '/';
    at += closed ? 2 : 1;
    rootSeen = true;
    open.push_back({name, element});
    if (!startElement(element)) return false;
    if (!closed) return true;
    const bool goOn = endElement(element);
    open.pop_back();
    return goOn;
  }

  bool readAttribute() {
    const std::string_view name = readName();
    skipSpace();
    if (name.empty() || at >= data.size() || data[at] != '=') return false;
    ++at;
    skipSpace();
    if (at >= data.size() || (data[at] != '"' && data[at] != '\'')) return false;
    const std::size_t from = at + 1;
    const std::size_t to = data.find(data[at], from);
    if (to == std::string_view::npos) return false;
    at = to + 1;
    attributeNames.push_back(name);

    std::string_view value = data.substr(from, to - from);
    if (value.find_first_of("&<") != std::string_view::npos) {
      decoded.clear();
      if (!decodeXmlText(value, XmlText::attribute, decoded)) return false;
      value = decoded;
    }
    if (name == "lat") latitude = parseNumber(value);
    if (name == "lon") longitude = parseNumber(value);
    return true;
  }

  bool readText() {
    const std::size_t end = std::min(data.find('<', at), data.size());
    const std::string_view chunk = data.substr(at, end - at);
    at = end;
    if (open.empty()) return std::all_of(chunk.begin(), chunk.end(), isSpace);
    if (chunk.find('&') == std::string_view::npos) {
      appendText(chunk);
      return true;
    }
    decoded.clear();
    if (!decodeXmlText(chunk, XmlText::content, decoded)) return false;
    appendText(decoded);
    return true;
  }

  void appendText(std::string_view chunk) {
    if (characters >= textCharacters) return;
    text += chunk;
    for (const char c : chunk) characters += (c & '\xC0') != '\x80';
  }

  bool startElement(Element element) {
    text.clear();
    characters = 0;
    if (open.size() == 1) out.rootIsGpx = element == Element::gpx;
    if (!out.rootIsGpx) return false;
    if (element == Element::segment) ++segment;
    if (element != Element::point && element != Element::routePoint) return true;

    // (0, 0) is what devices write before they know where they are.
    inRoutePoint = element == Element::routePoint;
    inPoint = latitude && longitude && std::abs(*latitude) <= 90 && std::abs(*longitude) <= 180 &&
              !(*latitude == 0 && *longitude == 0);
    if (inPoint) {
      current = {*latitude, *longitude, 0, false, segment, {}};
    } else {
      ++out.invalidPoints;
    }
    return true;
  }

  // Whether a name that ends here is the file's or a track's, not that of something in them or of a place.
  bool namesRoad() const {
    constexpr std::size_t deepest = 3;
    return !inPoint && open.size() <= deepest &&
           (open.size() < 2 || open[open.size() - 2].element != Element::waypoint);
  }

  // False when the file has more points than are read.
  bool endElement(Element element) {
    constexpr double lowestM = -500, highestM = 9000;
    if (element == Element::elevation && inPoint) {
      const double height = parseNumber(trimUnicodeSpace(text)).value_or(lowestM);
      if (height > lowestM && height < highestM) current.ele = height, current.hasEle = true;
    } else if (element == Element::time && inPoint) {
      current.timeS = trackTime(trimUnicodeSpace(text));
    } else if (element == Element::name && namesRoad() && out.name.empty()) {
      out.name = truncateCodePoints(trimUnicodeSpace(social::shownText(text, text.size())), nameCharacters);
    } else if ((element == Element::point || element == Element::routePoint) && inPoint) {
      (inRoutePoint ? out.routePoints : out.trackPoints).push_back(current);
      inPoint = false;
      out.limitHit = out.trackPoints.size() + out.routePoints.size() > mostPoints;
    }
    return !out.limitHit;
  }

  std::string_view data;
  GpxParse& out;
  std::size_t at = 0, start = 0;
  bool rootSeen = false;
  std::string_view prefix;  // "gpx:" in a document whose root is <gpx:gpx>: it goes before every name
  std::vector<OpenElement> open;

  std::vector<std::string_view> attributeNames;  // of the tag being read
  std::optional<double> latitude, longitude;
  std::string decoded;

  std::string text;  // of the element being read
  std::size_t characters = 0;
  std::int32_t segment = 0;
  GpxPoint current;
  bool inPoint = false, inRoutePoint = false;
};

}  // namespace

GpxParse parseGpx(std::string_view bytes) {
  GpxParse result;
  const std::string text = textOfFile(bytes);
  GpxReader(text, result).read();
  return result;
}

std::vector<double2> readGpxPoints(std::string_view bytes) {
  std::vector<double2> places;
  if (bytes.size() > largestGpxBytes) return places;
  const GpxParse file = parseGpx(bytes);
  for (const GpxPoint& point : file.points()) places.push_back({point.lat, point.lon});
  return places;
}

}  // namespace pv
