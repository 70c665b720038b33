#pragma once
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/json.h"

namespace pv {

// One typed array of a world package. A view: owner keeps the package's bytes alive, also after the section
// was merged into another pack. data has no alignment beyond what the file gave it: read it through copies.
struct PackSection {
  std::string type;                     // "f32", "f64", "u32", "i32", "u16", "i16", "u8"; else single bytes
  const unsigned char* data = nullptr;  // the first element
  std::int64_t count = 0;               // elements, not bytes
  Json entry;                           // the directory's own entry, with members such as "normalized"
  std::shared_ptr<const void> owner;

  std::size_t elementSize() const;
  std::size_t byteCount() const { return elementSize() * static_cast<std::size_t>(count); }

  // Copies. The first throws std::runtime_error when the elements are no single bytes.
  std::vector<std::uint8_t> bytes() const;
  std::vector<float> toFloats() const;  // "normalized" u8 and u16 become 0 to 1
  Json json() const;                    // null when the text does not parse
};

// A u16 column of codes into a list of texts. Codes are not checked against the list.
struct DictColumn {
  std::vector<std::uint16_t> codes;
  std::vector<std::string> dict;
};

struct RasterColumn {
  std::vector<float> values;
  std::int32_t width = 0;
  std::optional<std::vector<std::uint8_t>> nullMask;
};

// Meshes that a layer added: sections "PREFIX/0/…" to "PREFIX/COUNT-1/…".
struct MeshGroup {
  std::string prefix;
  std::int32_t count = 0;
};

// The content of a world: named sections and a few facts. Opened and merged by the thread that loads the
// world, read only from then on, by any thread.
struct Pack {
  Json meta = Json::object();
  std::int64_t byteSize = 0;  // of all files that were merged into it
  std::vector<MeshGroup> meshGroups;
  std::map<std::string, PackSection, std::less<>> sections;

  // Both throw std::runtime_error with a text for the rider.
  static std::shared_ptr<Pack> open(const std::string& path);
  static std::shared_ptr<Pack> parse(std::shared_ptr<const unsigned char[]> bytes, std::size_t size);

  const PackSection* find(std::string_view name) const;
  Json json(std::string_view name) const;  // null when missing or broken

  // A table is the sections "PREFIX/COLUMN" with its row count in "PREFIX/#schema". A column that is missing
  // or of another kind is absent.
  std::int64_t rowCount(std::string_view prefix) const;
  std::optional<std::vector<std::uint8_t>> bytesColumn(std::string_view prefix,
                                                       std::string_view column) const;
  std::optional<std::vector<std::uint8_t>> nullMask(std::string_view prefix, std::string_view column) const;
  std::optional<std::vector<float>> floatsColumn(std::string_view prefix, std::string_view column) const;
  std::optional<DictColumn> dictColumn(std::string_view prefix, std::string_view column) const;
  std::optional<RasterColumn> rasterColumn(std::string_view prefix, std::string_view column) const;

  // Replaces the scenery plans by those of the low-detail package.
  void mergeLow(const Pack& low);
  // Puts a layer's sections over the present ones.
  void mergeLayer(const Pack& layer);
};

}  // namespace pv
