/*
 * Lists the files in a .zip archive and unpacks them one at a time, into memory under a limit or
 * piece by piece to a file on disk. The constructor does the listing: it finds the end record near
 * the end of the file, goes on to the ZIP64 record when a field there is full, and fills entries_
 * from the directory. An entry is then handed back to readEntry or unpackToFile, which both go
 * through entryDataOffset to check its header and bounds before touching the data. Archive reads
 * share one file position, so each one seeks first. Problems are thrown as Failure with a text.
 */
#include "pv/rideimport/zip.h"

#include <algorithm>
#include <string>

#include "pv/base/disk_room.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "pv/rideimport/inflate.h"
#include "pv/rideimport/records.h"

namespace pv::rideimport {
namespace {

constexpr std::uint64_t mebibyte = 1024 * 1024;
constexpr std::uint64_t largestRideFile = 128 * mebibyte;
// The directory is held in memory whole, so its stated size is checked against this before the
// read.
constexpr std::uint64_t directoryLimit = 512 * mebibyte;
// The comment behind the end record has a 16-bit length, so the record starts at most 22 + 65535 =
// 65557 bytes before the end of the file.
constexpr std::size_t endRecordSize = 22, longestComment = 65535, fileHeaderSize = 46, localHeaderSize = 30;
constexpr std::uint32_t in64Bits = 0xFFFFFFFF;  // "see the ZIP64 record"
constexpr const char* archiveDamaged = "This .zip file is damaged.";
constexpr const char* noRoom = "No room to unpack it.";
constexpr const char* cutShort = "The archive is cut short at this file.";

// Zip numbers are little-endian. Starting at the last byte makes the result the same on any
// machine: the bytes 34 12 (hex) give 0x1234.
std::uint64_t read(const unsigned char* at, int bytes) {
  std::uint64_t value = 0;
  for (int i = bytes; i-- > 0;) value = value << 8 | at[i];
  return value;
}
std::uint32_t read16(const unsigned char* at) {
  return static_cast<std::uint32_t>(read(at, 2));
}
std::uint32_t read32(const unsigned char* at) {
  return static_cast<std::uint32_t>(read(at, 4));
}
std::uint64_t read64(const unsigned char* at) {
  return read(at, 8);
}
bool hasMark(const unsigned char* at, unsigned char third, unsigned char fourth) {
  return at[0] == 'P' && at[1] == 'K' && at[2] == third && at[3] == fourth;
}

}  // namespace

ZipArchive::ZipArchive(const std::string& path) : file_(openFile(path, "rb")) {
  if (!file_) throw Failure("The file could not be opened.");
  // ftello answers -1 when it fails. Raising that to 0 lets findDirectory refuse the file as too
  // short, where a plain cast would give an enormous size.
  if (fseeko(file_.get(), 0, SEEK_END) == 0)
    fileSize_ = static_cast<std::uint64_t>(std::max<off_t>(0, ftello(file_.get())));
  readDirectory(findDirectory());
}

// Returns how much was really read, which is less than asked at the end of the file or on a read
// error. A caller that needs all of it has to compare.
std::size_t ZipArchive::readAt(std::uint64_t offset, unsigned char* out, std::size_t size) {
  if (offset > fileSize_ || fseeko(file_.get(), static_cast<off_t>(offset), SEEK_SET) != 0)
    throw Failure("The file could not be read.");
  return std::fread(out, 1, size, file_.get());
}

Bytes ZipArchive::readAt(std::uint64_t offset, std::size_t size) {
  Bytes bytes(size);
  bytes.resize(readAt(offset, bytes.data(), size));
  return bytes;
}

ZipArchive::Directory ZipArchive::findDirectory() {
  if (fileSize_ < endRecordSize) throw Failure("This is not a .zip file.");
  const std::size_t tailSize = std::min<std::uint64_t>(fileSize_, endRecordSize + longestComment);
  const Bytes tail = readAt(fileSize_ - tailSize, tailSize);
  if (tail.size() < tailSize) throw Failure("The file could not be read.");
  // Searches backwards, so the mark nearest the end wins. The decrement comes before the body:
  // with a file of exactly 22 bytes the loop starts at 1 and looks at position 0.
  for (std::size_t at = tailSize - endRecordSize + 1; at-- > 0;) {
    const unsigned char* record = &tail[at];
    if (!hasMark(record, 5, 6)) continue;
    const Directory directory = {read16(record + 10), read32(record + 16), read32(record + 12)};
    // A field with all bits set means that the number did not fit and stands in the ZIP64 record.
    // The position in the tail is turned into one in the file, because the way to that record is
    // measured from here.
    if (directory.entries == 0xFFFF || directory.size == in64Bits || directory.offset == in64Bits)
      return findZip64Directory(fileSize_ - tailSize + at);
    return directory;
  }
  throw Failure("This is not a .zip file (or it is cut short: the list of its files is at the end).");
}

// The 20-byte locator stands directly before the end record and holds, from its byte 8, the
// position of the real ZIP64 record.
ZipArchive::Directory ZipArchive::findZip64Directory(std::uint64_t endRecord) {
  constexpr std::size_t locatorSize = 20, recordSize = 56;
  constexpr const char* missing = "This large .zip file is damaged (its ZIP64 record is missing).";
  if (endRecord < locatorSize) throw Failure(archiveDamaged);
  const Bytes locator = readAt(endRecord - locatorSize, locatorSize);
  if (locator.size() < locatorSize || !hasMark(locator.data(), 6, 7)) throw Failure(missing);
  const std::uint64_t at = read64(&locator[8]);
  if (!fits(fileSize_, at, 1, recordSize)) throw Failure(missing);
  const Bytes record = readAt(at, recordSize);
  if (record.size() < recordSize || !hasMark(record.data(), 6, 6)) throw Failure(missing);
  zip64_ = true;
  // The record stores the size (byte 40) before the offset (byte 48), while Directory takes the
  // offset first.
  return {read64(&record[32]), read64(&record[48]), read64(&record[40])};
}

void ZipArchive::readDirectory(const Directory& directory) {
  if (!fits(fileSize_, directory.offset, 1, directory.size) || directory.size >= directoryLimit)
    throw Failure(archiveDamaged);
  const Bytes bytes = readAt(directory.offset, directory.size);
  // The stated number of entries is just a claim. An entry takes at least 46 bytes, so a directory
  // of 4600 bytes reserves room for 100 at most, whatever it states.
  entries_.reserve(std::min({directory.entries, bytes.size() / fileHeaderSize, mebibyte}));
  // A header is accepted only if all of it lies inside the bytes, so "at" cannot pass their end
  // and the subtraction cannot wrap around.
  for (std::size_t at = 0; bytes.size() - at >= fileHeaderSize;) {
    const unsigned char* header = &bytes[at];
    const std::size_t nameSize = read16(header + 28), extraSize = read16(header + 30);
    const std::size_t size = fileHeaderSize + nameSize + extraSize + read16(header + 32);
    // A broken header ends the list, and the entries read before it are kept.
    if (!hasMark(header, 1, 2) || size > bytes.size() - at) break;
    const auto* name = reinterpret_cast<const char*>(header + fileHeaderSize);
    ZipEntry entry;
    entry.name = mendUtf8({name, nameSize});
    entry.flags = read16(header + 8);
    entry.method = read16(header + 10);
    entry.compressedSize = read32(header + 20);
    entry.size = read32(header + 24);
    entry.headerOffset = read32(header + 42);
    readZip64Sizes(entry, header + fileHeaderSize + nameSize, extraSize);
    // A name that ends in a slash is a folder and has no data to unpack.
    if (!entry.name.ends_with('/')) entries_.push_back(std::move(entry));
    at += size;
  }
  // An archive that states no entries is accepted as an empty one.
  if (entries_.empty() && directory.entries != 0) throw Failure(archiveDamaged);
}

// Replaces the full 32-bit fields of an entry with their 64-bit values. The extra data is a row of
// blocks, each with a 2-byte id and a 2-byte length in front; id 1 is the ZIP64 block.
void ZipArchive::readZip64Sizes(ZipEntry& entry, const unsigned char* extra, std::size_t size) {
  const unsigned char* const end = extra + size;
  while (end - extra >= 4) {
    const std::uint32_t id = read16(extra), dataSize = read16(extra + 2);
    extra += 4;
    if (id == 1) {
      zip64_ = true;
      const unsigned char* value = extra;
      // The block holds values just for the fields that are full, in this fixed order. If the
      // offset alone is full, the first 8 bytes are the offset, so a skipped field must not move
      // "value" on.
      for (std::uint64_t* field : {&entry.size, &entry.compressedSize, &entry.headerOffset}) {
        if (*field != in64Bits || end - value < 8) continue;
        *field = read64(value);
        value += 8;
      }
    }
    // A block that claims more bytes than are left ends the search; stepping over it would leave
    // the extra data.
    if (dataSize > static_cast<std::size_t>(end - extra)) return;
    extra += dataSize;
  }
}

std::uint64_t ZipArchive::entryDataOffset(const ZipEntry& entry) {
  // Bit 0 of the flags marks an encrypted entry.
  if (entry.flags & 1) throw Failure("It is password-protected.");
  if (entry.method != 0 && entry.method != 8)
    throw Failure("It uses a compression this app does not read (method " + std::to_string(entry.method) +
                  ").");
  constexpr const char* noHeader = "The archive is damaged at this file.";
  if (!fits(fileSize_, entry.headerOffset, 1, localHeaderSize)) throw Failure(noHeader);
  const Bytes header = readAt(entry.headerOffset, localHeaderSize);
  if (header.size() < localHeaderSize || !hasMark(header.data(), 3, 4)) throw Failure(noHeader);
  // The name and extra lengths come from the local header, since its extra data may differ in
  // length from the directory's. With a name of 8 bytes and no extra data, the contents start 38
  // bytes after the header's own start.
  const std::uint64_t offset =
      entry.headerOffset + localHeaderSize + read16(&header[26]) + read16(&header[28]);
  if (!fits(fileSize_, offset, 1, entry.compressedSize)) throw Failure(cutShort);
  return offset;
}

// Both stated sizes are checked before anything is allocated. The stated size of a compressed
// entry can be wrong, so the limit is handed to inflateToMemory as well.
Bytes ZipArchive::readEntry(const ZipEntry& entry, std::uint64_t limit) {
  if (entry.size > limit || entry.compressedSize > limit)
    throw Failure("It is too large (" + std::to_string(entry.size / mebibyte) + " MB).");
  const std::uint64_t offset = entryDataOffset(entry);
  Bytes bytes = readAt(offset, entry.compressedSize);
  if (bytes.size() < entry.compressedSize) throw Failure(cutShort);
  return entry.method == 8 ? inflateToMemory(bytes, limit) : bytes;
}

void ZipArchive::unpackToFile(const ZipEntry& entry, const std::string& path,
                              const std::function<bool()>& cancel) {
  // This comes before the output is opened, because "wb" empties an existing file: an entry that
  // is refused here leaves the file at path as it was. After a later failure this method does not
  // remove what it has written.
  std::uint64_t offset = entryDataOffset(entry), left = entry.compressedSize;
  const File out(openFile(path, "wb"));
  if (!out || std::max(entry.size, entry.compressedSize) > diskRoom(path)) throw Failure(noRoom);

  // Hands out the next piece of the packed data and returns 0 once all is read, which also ends
  // the copying loop below. Cancelling is asked before each piece, so it takes effect between
  // pieces.
  const auto source = [&](unsigned char* buffer, std::size_t capacity) -> std::size_t {
    if (left == 0) return 0;
    if (cancel && cancel()) throw Failure("Cancelled.");
    const std::size_t size = std::min<std::uint64_t>(left, capacity);
    if (readAt(offset, buffer, size) < size) throw Failure(cutShort);
    offset += size;
    left -= size;
    return size;
  };
  const auto sink = [&](const unsigned char* piece, std::size_t size) {
    if (std::fwrite(piece, 1, size, out.get()) != size) throw Failure(noRoom);
  };
  if (entry.method == 8) {
    Inflater(source, sink, entry.size).run();
  } else {
    Bytes buffer(65536);
    while (const std::size_t size = source(buffer.data(), buffer.size())) sink(buffer.data(), size);
  }
  // fwrite may still hold data in its buffer, so a full disk can show up as late as here. Closing
  // the file without this check would hide it.
  if (std::fflush(out.get()) != 0) throw Failure(noRoom);
}

Bytes loadEntryForImport(ZipArchive& archive, const ZipEntry& entry) {
  return archive.readEntry(entry, largestRideFile);
}

Bytes loadFileForImport(const std::string& path) {
  // Asking the size first gives a large file its own message. The cast keeps the comparison
  // signed, so a negative size would go on to readFileLimited and not count as huge.
  if (fileSize(path) > static_cast<std::int64_t>(largestRideFile)) throw Failure("It is too large.");
  Bytes bytes;
  if (!readFileLimited(path, largestRideFile, bytes)) throw Failure("It could not be opened.");
  return bytes;
}

}  // namespace pv::rideimport
