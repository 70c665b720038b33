/*
 * Builds gzip and ZIP files whole in memory. gzipped() puts a header and a trailer around one
 * deflate stream. zipArchive() writes each file behind its own header and collects the directory
 * entries on the way, because the directory with its offsets follows after the last file. Both
 * take the checksum over the unpacked data and write their numbers through Record.
 */
#include "pv/rideimport/deflate.h"
#include "ride_files.h"

namespace tools {
namespace {

// Little-endian numbers, one behind the other.
class Record {
 public:
  explicit Record(std::string_view mark) : bytes(mark.begin(), mark.end()) {}
  // Lowest byte first: put(0x1234, 2) adds 34 12. Bits above the given size are dropped.
  Record& put(std::uint64_t value, int size) {
    for (int i = 0; i < size; ++i) bytes.push_back(static_cast<unsigned char>(value >> (8 * i)));
    return *this;
  }
  Record& put(std::string_view text) {
    bytes.insert(bytes.end(), text.begin(), text.end());
    return *this;
  }
  pv::Bytes bytes;
};

void append(pv::Bytes& out, const pv::Bytes& more) {
  out.insert(out.end(), more.begin(), more.end());
}

// Other programs refuse a wrong one.
std::uint32_t checksum(const pv::Bytes& data) {
  // CRC-32, bit by bit from the lowest. "123456789" gives CBF43926, and empty data gives 0.
  std::uint32_t crc = 0xFFFFFFFF;
  for (const unsigned char byte : data) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
  }
  return ~crc;
}

// In a 32-bit field this value sends the reader to the 64-bit one.
constexpr std::uint64_t in64Bits = 0xFFFFFFFF;
// The lower half is the time, 0. The upper half, 0x21, is month 1 times 32 plus day 1, in year 0
// of the format, 1980.
constexpr std::uint64_t noDate = 0x210000;  // the first day that the format knows

}  // namespace

pv::Bytes gzipped(const pv::Bytes& data) {
  pv::Bytes member = {0x1F, 0x8B, 8, 0, 0, 0, 0, 0, 0, 255};
  append(member, pv::rideimport::deflateFixed(data));
  // The length is that of the unpacked data, cut to its lower 32 bits as the format wants.
  append(member, Record("").put(checksum(data), 4).put(data.size(), 4).bytes);
  return member;
}

pv::Bytes zipArchive(const std::vector<ArchiveFile>& files, ZipFormat format) {
  const bool large = format == ZipFormat::Zip64;
  pv::Bytes archive, directory;
  for (const ArchiveFile& file : files) {
    // An empty file is stored plain even if packing was asked for, so its packed size is 0 too.
    const bool deflated = file.packing == Packing::Deflated && !file.data.empty();
    const pv::Bytes data = deflated ? pv::rideimport::deflateFixed(file.data) : file.data;
    // The offset must be taken before the header is appended, as it points to the header's first
    // byte.
    const std::uint64_t method = deflated ? 8 : 0, offset = archive.size();
    const std::uint64_t crc = checksum(file.data);
    Record header("PK\3\4");
    header.put(20, 2)
        .put(0, 2)
        .put(method, 2)
        .put(noDate, 4)
        .put(crc, 4)
        .put(data.size(), 4)
        .put(file.data.size(), 4);
    header.put(file.name.size(), 2).put(0, 2).put(file.name);
    append(archive, header.bytes);
    append(archive, data);

    Record extra("");
    // 24 is the length of the three numbers behind it. Here the unpacked size comes first, in the
    // entry below the packed one.
    if (large) extra.put(1, 2).put(24, 2).put(file.data.size(), 8).put(data.size(), 8).put(offset, 8);
    Record entry("PK\1\2");
    entry.put(20, 2).put(20, 2).put(0, 2).put(method, 2).put(noDate, 4).put(crc, 4);
    entry.put(large ? in64Bits : data.size(), 4).put(large ? in64Bits : file.data.size(), 4);
    entry.put(file.name.size(), 2)
        .put(extra.bytes.size(), 2)
        .put(0, 6)
        .put(0, 4)
        .put(large ? in64Bits : offset, 4);
    append(directory, entry.put(file.name).bytes);
    append(directory, extra.bytes);
  }
  const std::uint64_t start = archive.size(), size = directory.size(), count = files.size();
  append(archive, directory);
  if (large) {
    const std::uint64_t record = archive.size();
    // 44 counts the bytes behind this field: 2 + 2 + 8 and four times 8. Version 45 is the first
    // with Zip64.
    append(archive, Record("PK\6\6")
                        .put(44, 8)
                        .put(45, 2)
                        .put(45, 2)
                        .put(0, 8)
                        .put(count, 8)
                        .put(count, 8)
                        .put(size, 8)
                        .put(start, 8)
                        .bytes);
    // Tells where the record above begins, since readers search for it from the archive's end.
    append(archive, Record("PK\6\7").put(0, 4).put(record, 8).put(1, 4).bytes);
  }
  const std::uint64_t shownCount = large ? 0xFFFF : count;
  append(archive, Record("PK\5\6")
                      .put(0, 4)
                      .put(shownCount, 2)
                      .put(shownCount, 2)
                      .put(large ? in64Bits : size, 4)
                      .put(large ? in64Bits : start, 4)
                      .put(0, 2)
                      .bytes);
  return archive;
}

}  // namespace tools
