#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"

namespace pv {
struct Pack;
}

namespace tools {

// What a section's entry says beside type and length.
struct SectionOptions {
  bool normalized = false;             // u8 and u16 stand for 0 to 1
  std::vector<std::string> dict = {};  // the texts that u16 codes stand for
  int width = 0;                       // of a raster's rows
  pv::Json entry = {};                 // further members, such as a map's cell size
};

// Makes a world package: the writing side of pv::Pack. The same calls give the same bytes.
class PackWriter {
 public:
  PackWriter();

  // The package's own facts, such as "physicalRoads". Set members of it.
  pv::Json& meta() { return meta_; }

  // A name that is there already is refused with std::logic_error.
  void add(std::string_view name, const std::vector<float>& values, const SectionOptions& options = {});
  void add(std::string_view name, const std::vector<double>& values, const SectionOptions& options = {});
  void add(std::string_view name, const std::vector<std::uint32_t>& values,
           const SectionOptions& options = {});
  void add(std::string_view name, const std::vector<std::int32_t>& values,
           const SectionOptions& options = {});
  void add(std::string_view name, const std::vector<std::uint16_t>& values,
           const SectionOptions& options = {});
  void add(std::string_view name, const std::vector<std::int16_t>& values,
           const SectionOptions& options = {});
  void add(std::string_view name, const std::vector<std::uint8_t>& values,
           const SectionOptions& options = {});
  void addJson(std::string_view name, const pv::Json& document);
  // A table is this and its columns, added as "PREFIX/COLUMN"; "PREFIX/COLUMN#null" marks rows without a
  // value.
  void addRowCount(std::string_view prefix, std::size_t rows);

  pv::Bytes bytes() const;
  std::shared_ptr<pv::Pack> open() const;                   // as if it had been written first
  [[nodiscard]] bool write(const std::string& path) const;  // makes missing folders

 private:
  void addRaw(std::string_view name, std::string_view type, const void* data, std::size_t count,
              std::size_t elementSize, const SectionOptions& options);

  pv::Json meta_;
  pv::Json sections_;
  pv::Bytes data_;
};

}  // namespace tools
