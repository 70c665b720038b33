#include "pv/world/pack.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "pv/base/file.h"
#include "pv/base/number.h"

namespace pv {

namespace {

constexpr std::size_t headerSize = 8;
constexpr std::string_view magic = "DHW1";

std::size_t sizeOfType(std::string_view type) {
  if (type == "f64") return 8;
  if (type == "f32" || type == "u32" || type == "i32") return 4;
  if (type == "u16" || type == "i16") return 2;
  return 1;
}

template <typename T>
std::vector<T> copyOf(const PackSection& section) {
  if (section.elementSize() != sizeof(T)) throw std::runtime_error("pack section: element size mismatch");
  std::vector<T> values(static_cast<std::size_t>(section.count));
  if (!values.empty()) std::memcpy(values.data(), section.data, section.byteCount());
  return values;
}

template <typename T>
std::vector<float> floatsOf(const PackSection& section, float scale = 1) {
  std::vector<float> values(static_cast<std::size_t>(section.count));
  const unsigned char* from = section.data;
  for (float& value : values) {
    T element;
    std::memcpy(&element, from, sizeof element);
    from += sizeof element;
    value = static_cast<float>(element) * scale;
  }
  return values;
}

std::string sectionName(std::string_view prefix, std::string_view column, std::string_view suffix = {}) {
  std::string name;
  name.reserve(prefix.size() + 1 + column.size() + suffix.size());
  return name.append(prefix).append("/").append(column).append(suffix);
}

std::optional<std::vector<std::uint8_t>> bytesOf(const PackSection* section) {
  if (!section || section->elementSize() != 1) return std::nullopt;
  return section->bytes();
}

}  // namespace

// --- sections ---

std::size_t PackSection::elementSize() const {
  return sizeOfType(type);
}

std::vector<std::uint8_t> PackSection::bytes() const {
  return copyOf<std::uint8_t>(*this);
}

std::vector<float> PackSection::toFloats() const {
  const bool normalized = entry.get("normalized").asBool().value_or(false);
  if (type == "f32") return copyOf<float>(*this);
  if (type == "f64") return floatsOf<double>(*this);
  if (type == "u32") return floatsOf<std::uint32_t>(*this);
  if (type == "i32") return floatsOf<std::int32_t>(*this);
  if (type == "u16") return floatsOf<std::uint16_t>(*this, normalized ? 1.0f / 65535 : 1.0f);
  if (type == "i16") return floatsOf<std::int16_t>(*this);
  if (type == "u8") return floatsOf<std::uint8_t>(*this, normalized ? 1.0f / 255 : 1.0f);
  return floatsOf<std::int8_t>(*this);
}

Json PackSection::json() const {
  return Json::parse(data, byteCount());
}

// --- opening ---

std::shared_ptr<Pack> Pack::open(const std::string& path) {
  const auto close = [](std::FILE* file) { std::fclose(file); };
  const std::unique_ptr<std::FILE, decltype(close)> file(openFile(path, "rb"), close);
  const std::int64_t size = file ? fileSize(path) : -1;
  if (size >= 0) {
    // Not cleared first, and past the stream's own buffer: the file is read once into fresh memory.
    std::setvbuf(file.get(), nullptr, _IONBF, 0);
    const auto count = static_cast<std::size_t>(size);
    std::shared_ptr<unsigned char[]> bytes(new unsigned char[count]);
    if (std::fread(bytes.get(), 1, count, file.get()) == count) return parse(std::move(bytes), count);
  }
  throw std::runtime_error("world package: cannot read " + path);
}

std::shared_ptr<Pack> Pack::parse(std::shared_ptr<const unsigned char[]> bytes, std::size_t size) {
  if (size <= headerSize || std::memcmp(bytes.get(), magic.data(), magic.size()) != 0) {
    throw std::runtime_error("world package: bad magic");
  }
  std::uint32_t directorySize = 0;
  std::memcpy(&directorySize, bytes.get() + 4, 4);
  Json directory;
  if (fits(size, headerSize, directorySize, 1))
    directory = Json::parse(bytes.get() + headerSize, directorySize);
  const Json entries = directory.get("sections");
  if (entries.type() != Json::Object) throw std::runtime_error("world package: bad directory");

  auto pack = std::make_shared<Pack>();
  pack->byteSize = static_cast<std::int64_t>(size);
  if (const Json meta = directory.get("meta"); meta.type() == Json::Object) pack->meta = meta;

  const std::uint64_t dataStart = (headerSize + std::uint64_t{directorySize} + 7) & ~std::uint64_t{7};
  for (const auto& [name, entry] : entries.members()) {
    const auto type = entry.get("type").asString();
    const auto offset = entry.get("offset").asInt();
    const auto length = entry.get("length").asInt();
    if (!type || !offset || !length) continue;
    const std::uint64_t dataSize = size - std::min<std::uint64_t>(dataStart, size);
    if (*offset < 0 || *length < 0 ||
        !fits(dataSize, static_cast<std::uint64_t>(*offset), static_cast<std::uint64_t>(*length),
              sizeOfType(*type))) {
      throw std::runtime_error("world package: section out of range: " + name);
    }
    PackSection& section = pack->sections[name];
    section.type = *type;
    section.data = bytes.get() + std::min<std::uint64_t>(dataStart, size) + *offset;
    section.count = *length;
    section.entry = entry;
    section.owner = bytes;
  }
  return pack;
}

// --- reading ---

const PackSection* Pack::find(std::string_view name) const {
  const auto at = sections.find(name);
  return at == sections.end() ? nullptr : &at->second;
}

Json Pack::json(std::string_view name) const {
  const PackSection* section = find(name);
  return section ? section->json() : Json();
}

std::int64_t Pack::rowCount(std::string_view prefix) const {
  return std::max<std::int64_t>(json(sectionName(prefix, "#schema")).get("n").asInt().value_or(0), 0);
}

std::optional<std::vector<std::uint8_t>> Pack::bytesColumn(std::string_view prefix,
                                                           std::string_view column) const {
  return bytesOf(find(sectionName(prefix, column)));
}

std::optional<std::vector<std::uint8_t>> Pack::nullMask(std::string_view prefix,
                                                        std::string_view column) const {
  return bytesOf(find(sectionName(prefix, column, "#null")));
}

std::optional<std::vector<float>> Pack::floatsColumn(std::string_view prefix, std::string_view column) const {
  const PackSection* section = find(sectionName(prefix, column));
  if (!section) return std::nullopt;
  return section->toFloats();
}

std::optional<DictColumn> Pack::dictColumn(std::string_view prefix, std::string_view column) const {
  const PackSection* section = find(sectionName(prefix, column));
  if (!section || section->type != "u16") return std::nullopt;
  const Json dict = section->entry.get("dict");
  if (dict.type() != Json::Array) return std::nullopt;
  DictColumn result{copyOf<std::uint16_t>(*section), {}};
  for (const Json& text : dict.items()) result.dict.push_back(jsonStringOr(text, ""));
  return result;
}

std::optional<RasterColumn> Pack::rasterColumn(std::string_view prefix, std::string_view column) const {
  const PackSection* section = find(sectionName(prefix, column));
  const auto width = section ? section->entry.get("width").asNumber() : std::nullopt;
  if (!width) return std::nullopt;
  return RasterColumn{section->toFloats(), toInt32(*width), nullMask(prefix, column)};
}

// --- merging ---

namespace {

void putOver(Pack& base, const Pack& top) {
  for (const auto& [name, section] : top.sections) base.sections.insert_or_assign(name, section);
  base.byteSize += top.byteSize;
}

}  // namespace

void Pack::mergeLow(const Pack& low) {
  std::erase_if(sections, [](const auto& item) {
    return item.first.starts_with("forest/") || item.first.starts_with("meadow/") ||
           item.first.starts_with("scenery/plan/");
  });
  putOver(*this, low);
  meta.set("tier", "low");
}

void Pack::mergeLayer(const Pack& layer) {
  putOver(*this, layer);
  for (const Json& mesh : layer.meta.get("meshes").items()) {
    std::string prefix = jsonStringOr(mesh.get("prefix"), "");
    if (prefix.empty()) continue;
    meshGroups.push_back({std::move(prefix), toInt32(mesh.get("count").asNumber().value_or(0))});
  }
}

}  // namespace pv
