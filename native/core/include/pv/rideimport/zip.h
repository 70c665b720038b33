#pragma once
#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "pv/base/file.h"

// ZIP archives of any size, with stored and deflated files. Every fault is thrown as Failure.
namespace pv::rideimport {

struct ZipEntry {
  std::string name;  // as the archive has it: to show and compare, never a path
  std::uint32_t method = 0, flags = 0;
  std::uint64_t compressedSize = 0, size = 0;
  std::uint64_t headerOffset = 0;
};

// An open archive; one thread at a time. Only its directory is in memory.
class ZipArchive {
 public:
  explicit ZipArchive(const std::string& path);

  const std::vector<ZipEntry>& entries() const { return entries_; }  // without folders
  bool isZip64() const { return zip64_; }

  Bytes readEntry(const ZipEntry& entry, std::uint64_t limit);
  // What a failure leaves of the destination is the caller's to delete.
  void unpackToFile(const ZipEntry& entry, const std::string& path, const std::function<bool()>& cancel);

 private:
  struct Directory {
    std::uint64_t entries = 0, offset = 0, size = 0;
  };
  struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };
  using File = std::unique_ptr<std::FILE, Close>;

  Directory findDirectory();
  Directory findZip64Directory(std::uint64_t endRecord);
  void readDirectory(const Directory& directory);
  void readZip64Sizes(ZipEntry& entry, const unsigned char* extra, std::size_t size);
  std::uint64_t entryDataOffset(const ZipEntry& entry);
  std::size_t readAt(std::uint64_t offset, unsigned char* out, std::size_t size);
  Bytes readAt(std::uint64_t offset, std::size_t size);

  File file_;
  std::uint64_t fileSize_ = 0;
  bool zip64_ = false;
  std::vector<ZipEntry> entries_;
};

// A ride file's bytes, at most 128 MiB.
Bytes loadEntryForImport(ZipArchive& archive, const ZipEntry& entry);
Bytes loadFileForImport(const std::string& path);

}  // namespace pv::rideimport
