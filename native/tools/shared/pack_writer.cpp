#include "shared/pack_writer.h"

#include <bit>
#include <cstring>
#include <stdexcept>

#include "pv/world/pack.h"

static_assert(std::endian::native == std::endian::little, "packages are little-endian");

namespace tools {

namespace {

std::size_t roundUp8(std::size_t size) {
  return (size + 7) & ~std::size_t{7};
}

void append(pv::Bytes& out, const void* data, std::size_t size) {
  const auto* bytes = static_cast<const unsigned char*>(data);
  out.insert(out.end(), bytes, bytes + size);
}

}  // namespace

PackWriter::PackWriter() : meta_(pv::Json::object()), sections_(pv::Json::object()) {}

void PackWriter::addRaw(std::string_view name, std::string_view type, const void* data, std::size_t count,
                        std::size_t elementSize, const SectionOptions& options) {
  if (sections_.get(name)) throw std::logic_error("package section written twice: " + std::string(name));
  data_.resize(roundUp8(data_.size()));  // so that any element is aligned in a file that is read as a whole
  pv::Json entry = pv::Json::object();
  entry.set("type", type);
  entry.set("offset", static_cast<std::int64_t>(data_.size()));
  entry.set("length", static_cast<std::int64_t>(count));
  if (options.normalized) entry.set("normalized", true);
  if (options.width > 0) entry.set("width", options.width);
  for (const auto& [key, value] : options.entry.members()) entry.set(key, value);
  if (!options.dict.empty()) {
    pv::Json dict = pv::Json::array();
    for (const std::string& text : options.dict) dict.push(text);
    entry.set("dict", dict);
  }
  sections_.set(name, entry);
  append(data_, data, count * elementSize);
}

void PackWriter::add(std::string_view name, const std::vector<float>& values, const SectionOptions& options) {
  addRaw(name, "f32", values.data(), values.size(), 4, options);
}
void PackWriter::add(std::string_view name, const std::vector<double>& values,
                     const SectionOptions& options) {
  addRaw(name, "f64", values.data(), values.size(), 8, options);
}
void PackWriter::add(std::string_view name, const std::vector<std::uint32_t>& values,
                     const SectionOptions& options) {
  addRaw(name, "u32", values.data(), values.size(), 4, options);
}
void PackWriter::add(std::string_view name, const std::vector<std::int32_t>& values,
                     const SectionOptions& options) {
  addRaw(name, "i32", values.data(), values.size(), 4, options);
}
void PackWriter::add(std::string_view name, const std::vector<std::uint16_t>& values,
                     const SectionOptions& options) {
  addRaw(name, "u16", values.data(), values.size(), 2, options);
}
void PackWriter::add(std::string_view name, const std::vector<std::int16_t>& values,
                     const SectionOptions& options) {
  addRaw(name, "i16", values.data(), values.size(), 2, options);
}
void PackWriter::add(std::string_view name, const std::vector<std::uint8_t>& values,
                     const SectionOptions& options) {
  addRaw(name, "u8", values.data(), values.size(), 1, options);
}

void PackWriter::addJson(std::string_view name, const pv::Json& document) {
  const std::string text = document.dump();
  addRaw(name, "u8", text.data(), text.size(), 1, {});
}

void PackWriter::addRowCount(std::string_view prefix, std::size_t rows) {
  pv::Json schema = pv::Json::object();
  schema.set("n", static_cast<std::int64_t>(rows));
  addJson(std::string(prefix) + "/#schema", schema);
}

pv::Bytes PackWriter::bytes() const {
  pv::Json directory = pv::Json::object();
  directory.set("meta", meta_);
  directory.set("sections", sections_);
  const std::string text = directory.dump();
  const auto textSize = static_cast<std::uint32_t>(text.size());

  pv::Bytes out;
  out.reserve(roundUp8(8 + text.size()) + data_.size());
  append(out, "DHW1", 4);
  append(out, &textSize, 4);
  append(out, text.data(), text.size());
  out.resize(roundUp8(out.size()));
  append(out, data_.data(), data_.size());
  return out;
}

std::shared_ptr<pv::Pack> PackWriter::open() const {
  const pv::Bytes content = bytes();
  std::shared_ptr<unsigned char[]> copy(new unsigned char[content.size()]);
  std::memcpy(copy.get(), content.data(), content.size());
  return pv::Pack::parse(std::move(copy), content.size());
}

bool PackWriter::write(const std::string& path) const {
  const pv::Bytes all = bytes();
  pv::makeParentDirs(path);
  return pv::writeFile(path, all.data(), all.size());
}

}  // namespace tools
