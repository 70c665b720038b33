/*
 * Turns kit designs into JSON and back, and derives a short key from that text. Decoders work on a
 * copy of the object and take out what they understand; the rest ends in the design's, pattern's
 * or mark's extra. Parts of a known map or list that do not fit go into extra as a bag, and
 * encoding merges each bag back into its member. Most encoders therefore start from extra without
 * its bags and write the known fields over it.
 */
#include <charconv>

#include "pv/apparel/kit_design.h"
#include "pv/base/number.h"
#include "pv/base/sha256.h"
#include "pv/base/text.h"

namespace pv::apparel {
namespace {

using Object = JsonValue::Object;
using Array = JsonValue::Array;

// What an earlier read could not place in a map or list is kept in extra under the member's key and "+".
template <typename T>
T bagOf(const Object& extra, const std::string& key) {
  // A bag that is missing or of another type counts as empty.
  const auto found = extra.find(key);
  const T* const bag = found == extra.end() ? nullptr : found->second.as<T>();
  return bag ? *bag : T{};
}

// Encoders read the bags from the untouched extra and merge them, so the bags themselves must not
// be written as members of their own.
Object withoutBags(const Object& extra) {
  Object out = extra;
  std::erase_if(out, [](const auto& member) { return member.first.ends_with('+'); });
  return out;
}

// An empty value leaves the member out, and decoding reads an absent member as empty again.
template <typename T>
void setUnlessEmpty(Object& to, const char* key, T value) {
  if (!value.empty()) to[key] = std::move(value);
}

// The member out of a working copy of an object: what remains there in the end is unknown and kept.
template <typename T>
std::optional<T> takeMember(Object& from, const char* key) {
  const auto found = from.find(key);
  T* const value = found == from.end() ? nullptr : found->second.template as<T>();
  // A member of the wrong type is not taken, so it stays in the working copy and the caller
  // decides what becomes of it.
  if (!value) return std::nullopt;
  std::optional<T> taken = std::move(*value);
  from.erase(found);
  return taken;
}

// Wraps instead of clamping: 4294967297, which is 2^32 + 1, becomes 1.
std::int32_t lowBits(std::int64_t value) {
  return static_cast<std::int32_t>(static_cast<std::uint32_t>(value));
}

// When the member is absent or no integer, the target keeps its value and the member stays in the
// object.
void takeNumber(Object& from, const char* key, std::int32_t& to) {
  const auto found = from.find(key);
  if (found == from.end()) return;
  const std::optional<std::int64_t> value = asInteger(found->second);
  if (!value) return;
  to = lowBits(*value);
  from.erase(found);
}

std::optional<std::uint32_t> colourOf(const JsonValue& value) {
  const auto* const text = value.as<std::string>();
  return text ? parseHexColour(*text) : std::nullopt;
}

Array toTexts(const std::vector<std::string>& list) {
  return {list.begin(), list.end()};
}

JsonValue encodePattern(const KitPattern& pattern) {
  Object out = withoutBags(pattern.extra);
  out["t"] = pattern.kind;
  setUnlessEmpty(out, "on", toTexts(pattern.on));
  setUnlessEmpty(out, "off", toTexts(pattern.off));
  Array colours;
  for (const std::uint32_t colour : pattern.colours) colours.push_back(hexColour(colour));
  setUnlessEmpty(out, "c", std::move(colours));
  auto params = bagOf<Object>(pattern.extra, "a+");
  // Written after the bag, so a parameter set since the last read wins over a kept one of the same
  // name.
  for (const auto& [name, value] : pattern.params) params[name] = value;
  setUnlessEmpty(out, "a", std::move(params));
  return out;
}

// Takes the object by value, as its own working copy. Without a string under "t" nothing is
// answered, and the caller still holds the original to keep.
std::optional<KitPattern> decodePattern(Object from) {
  std::optional<std::string> kind = takeMember<std::string>(from, "t");
  if (!kind) return std::nullopt;
  KitPattern pattern;
  pattern.kind = std::move(*kind);
  // The square brackets create absent members as they look them up. The erase of the known keys
  // below removes those too, so they do not end in extra.
  pattern.on = stringList(&from["on"]);
  pattern.off = stringList(&from["off"]);
  if (const auto* colours = from["c"].as<Array>())
    for (const JsonValue& item : *colours)
      if (const auto colour = colourOf(item)) pattern.colours.push_back(*colour);
  if (auto* params = from["a"].as<Object>()) {
    // Sorts while it erases: integers move to params and leave the object, and what remains goes
    // into the bag.
    std::erase_if(*params, [&](const auto& param) {
      const auto* const number = param.second.template as<std::int64_t>();
      if (number) pattern.params[param.first] = lowBits(*number);
      return number != nullptr;
    });
    setUnlessEmpty(pattern.extra, "a+", std::move(*params));
  }
  for (const char* const known : {"on", "off", "c", "a"}) from.erase(known);
  for (auto& [key, value] : from) pattern.extra[key] = std::move(value);
  return pattern;
}

JsonValue encodeMark(const KitMark& mark) {
  Object out = mark.extra;
  out["s"] = mark.slot;
  // The usual kind and zero offsets are left out to keep the text short. Decoding fills them from
  // the defaults of KitMark, so those defaults must agree with the values tested here.
  if (mark.kind != "text") out["k"] = mark.kind;
  setUnlessEmpty(out, "t", mark.text);
  out["c"] = hexColour(mark.colour);
  out["h"] = mark.height;
  if (mark.x != 0) out["x"] = mark.x;
  if (mark.y != 0) out["y"] = mark.y;
  return out;
}

std::optional<KitMark> decodeMark(const JsonValue& value) {
  const auto* const members = value.as<Object>();
  if (!members) return std::nullopt;
  Object from = *members;
  std::optional<std::string> slot = takeMember<std::string>(from, "s");
  if (!slot) return std::nullopt;
  KitMark mark;
  mark.slot = std::move(*slot);
  mark.kind = takeMember<std::string>(from, "k").value_or(mark.kind);
  mark.text = takeMember<std::string>(from, "t").value_or("");
  // takeMember leaves these two in place when they are no strings. They are dropped here rather
  // than kept in extra.
  from.erase("k");
  from.erase("t");
  const auto ink = from.find("c");
  // A colour that cannot be read leaves the mark's default in force and goes into extra as it was.
  const auto colour = ink == from.end() ? std::nullopt : colourOf(ink->second);
  if (colour) {
    mark.colour = *colour;
    from.erase(ink);
  }
  takeNumber(from, "h", mark.height);
  takeNumber(from, "x", mark.x);
  takeNumber(from, "y", mark.y);
  mark.extra = std::move(from);
  return mark;
}

// Items that do not decode as marks keep their order among themselves, and encoding appends them
// after the marks.
void takeMarks(Object& from, KitDesign& design) {
  const std::optional<Array> list = takeMember<Array>(from, "l");
  if (!list) return;
  Array others;
  for (const JsonValue& item : *list) {
    if (std::optional<KitMark> mark = decodeMark(item)) {
      design.marks.push_back(std::move(*mark));
    } else {
      others.push_back(item);
    }
  }
  setUnlessEmpty(design.extra, "l+", std::move(others));
}

}  // namespace

std::string hexColour(std::uint32_t colour) {
  // The mask drops anything above 24 bits, so the text has six digits: 0xFF15171A gives "15171A".
  return formatString("%06X", colour & 0xFFFFFFu);
}

// The six characters are counted after an optional '#' and include a sign. from_chars accepts a
// minus for a signed type but no plus, hence the plus is taken off by hand: "+12345" reads as
// 0x012345, and "-00001" as -1, which the mask turns into 0xFFFFFF. Text left over after the
// digits refuses the whole.
std::optional<std::uint32_t> parseHexColour(std::string_view text) {
  if (text.starts_with('#')) text.remove_prefix(1);
  if (text.size() != 6) return std::nullopt;
  if (text.starts_with('+')) text.remove_prefix(1);
  std::int32_t colour = 0;
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), colour, 16);
  if (error != std::errc() || stop != text.data() + text.size()) return std::nullopt;
  return static_cast<std::uint32_t>(colour) & 0xFFFFFFu;
}

JsonValue encodeKitDesign(const KitDesign& design, WithName withName) {
  Object out = withoutBags(design.extra);
  out["v"] = design.version;
  if (withName == WithName::yes) setUnlessEmpty(out, "n", design.name);
  auto colours = bagOf<Object>(design.extra, "c+");
  // Set colours replace kept ones for the same region.
  for (const auto& [region, colour] : design.colours) colours[region] = hexColour(colour);
  setUnlessEmpty(out, "c", std::move(colours));
  if (design.pattern) out["p"] = encodePattern(*design.pattern);
  Array marks;
  for (const KitMark& mark : design.marks) marks.push_back(encodeMark(mark));
  for (JsonValue& other : bagOf<Array>(design.extra, "l+")) marks.push_back(std::move(other));
  setUnlessEmpty(out, "l", std::move(marks));
  auto variants = bagOf<Object>(design.extra, "o+");
  for (const auto& [id, value] : design.variants) variants[id] = value;
  setUnlessEmpty(out, "o", std::move(variants));
  return out;
}

std::optional<KitDesign> decodeKitDesign(const JsonValue& value) {
  const auto* const members = value.as<Object>();
  if (!members) return std::nullopt;
  Object from = *members;
  // Asking contains first keeps the lookup from adding a "v" that was not there. A design needs a
  // version above zero to be accepted.
  const auto version = from.contains("v") ? asInteger(from["v"]) : std::nullopt;
  if (!version || *version <= 0) return std::nullopt;
  from.erase("v");
  KitDesign design;
  design.version = toInt32(static_cast<double>(*version));
  design.name = takeMember<std::string>(from, "n").value_or("");
  if (std::optional<Object> colours = takeMember<Object>(from, "c")) {
    std::erase_if(*colours, [&](const auto& member) {
      const auto colour = colourOf(member.second);
      if (colour) design.colours[member.first] = *colour;
      return colour.has_value();
    });
    setUnlessEmpty(design.extra, "c+", std::move(*colours));
  }
  if (const auto found = from.find("p"); found != from.end()) {
    if (const auto* pattern = found->second.as<Object>()) design.pattern = decodePattern(*pattern);
    // Erased just when it decoded. Otherwise the whole member stays and reaches extra, from where
    // encoding writes it back until the design gets a pattern.
    if (design.pattern) from.erase(found);
  }
  takeMarks(from, design);
  if (std::optional<Object> variants = takeMember<Object>(from, "o")) {
    std::erase_if(*variants, [&](const auto& member) {
      const auto* const text = member.second.template as<std::string>();
      if (text) design.variants[member.first] = *text;
      return text != nullptr;
    });
    setUnlessEmpty(design.extra, "o+", std::move(*variants));
  }
  // Has to come last, when each known member has been taken and what is left is unknown or
  // unreadable.
  for (auto& [key, left] : from) design.extra[key] = std::move(left);
  return design;
}

std::string kitDesignText(const KitDesign& design) {
  return writeJson(encodeKitDesign(design, WithName::yes));
}

std::optional<KitDesign> parseKitDesign(std::string_view text) {
  const std::optional<JsonValue> value = parseJson(text);
  return value ? decodeKitDesign(*value) : std::nullopt;
}

// The first 16 hex digits, or 64 bits, of the hash. The name is left out, so renaming a design
// keeps its key, while a changed colour, mark or unknown member alters the text that is hashed.
std::string kitKey(const KitDesign& design) {
  const std::string text = writeJson(encodeKitDesign(design, WithName::no));
  return sha256Hex(text.data(), text.size()).substr(0, 16);
}

}  // namespace pv::apparel
