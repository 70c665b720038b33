#include "pv/rideimport/zip.h"

#include "pv/rideimport/records.h"
#include "shared/ride_files.h"
#include "support.h"

namespace {

using pv::Bytes;
using namespace pv::rideimport;
using tools::bytesOf;

const std::string text = "a ride, a ride, a ride";

Bytes archiveOf(tools::ZipFormat format = tools::ZipFormat::Classic) {
  return tools::zipArchive(
      {{"folder/", {}}, {"stored.gpx", bytesOf(text), tools::Packing::Stored}, {"packed.gpx", bytesOf(text)}},
      format);
}

// The first file's text, or why there is none.
std::string readFirst(const Bytes& archive, std::uint64_t limit = 1000) {
  const support::TemporaryHome home;
  const std::string path = home.file("a.zip");
  EXPECT_TRUE(pv::writeFile(path, archive.data(), archive.size()));
  try {
    ZipArchive zip(path);
    if (zip.entries().empty()) return "no files";
    const Bytes data = zip.readEntry(zip.entries()[0], limit);
    return std::string(data.begin(), data.end());
  } catch (const Failure& failure) {
    return failure.what();
  }
}

// Overwrites bytes behind the last (or first) place of a mark.
Bytes changed(Bytes archive, const char* mark, std::size_t offset, const Bytes& value) {
  const std::string all(archive.begin(), archive.end());
  std::copy(value.begin(), value.end(),
            archive.begin() + static_cast<std::ptrdiff_t>(all.find(mark) + offset));
  return archive;
}

TEST(zip, storedAndDeflatedFilesAreReadAndUnpacked) {
  for (const auto format : {tools::ZipFormat::Classic, tools::ZipFormat::Zip64}) {
    const support::TemporaryHome home;
    const Bytes archive = archiveOf(format);
    ASSERT_TRUE(pv::writeFile(home.file("a.zip"), archive.data(), archive.size()));
    ZipArchive zip(home.file("a.zip"));
    EXPECT_EQ(zip.isZip64(), format == tools::ZipFormat::Zip64);
    ASSERT_EQ(zip.entries().size(), 2u);  // the folder is none
    for (const ZipEntry& entry : zip.entries()) {
      EXPECT_EQ(zip.readEntry(entry, 1000), bytesOf(text));
      zip.unpackToFile(entry, home.file("out"), {});
      Bytes unpacked;
      ASSERT_TRUE(pv::readFile(home.file("out"), unpacked));
      EXPECT_EQ(unpacked, bytesOf(text));
      EXPECT_THROW(zip.unpackToFile(entry, home.file("out"), [] { return true; }), Failure);
      ZipEntry larger = entry;  // than any disk
      larger.size = std::uint64_t{1} << 60;
      EXPECT_THROW(zip.unpackToFile(larger, home.file("out"), {}), Failure);
      EXPECT_EQ(pv::fileSize(home.file("out")), 0) << "nothing was unpacked";
    }
  }
}

// A few megabytes filled the disk, whatever size the archive named.
TEST(zip, aFileEndsAtTheSizeThatItsEntryNames) {
  const support::TemporaryHome home;
  constexpr std::size_t thirdEntry = 46 + 7 + 46 + 10;  // behind "folder/" and "stored.gpx"
  const Bytes archive = changed(archiveOf(), "PK\1\2", thirdEntry + 24, {5});
  ASSERT_TRUE(pv::writeFile(home.file("a.zip"), archive.data(), archive.size()));
  ZipArchive zip(home.file("a.zip"));
  ASSERT_EQ(zip.entries().back().size, 5u);
  EXPECT_THROW(zip.unpackToFile(zip.entries().back(), home.file("out"), {}), Failure);
}

TEST(zip, whatIsWrongIsSaid) {
  const Bytes good = archiveOf(), large = archiveOf(tools::ZipFormat::Zip64);
  const std::string damaged = "This .zip file is damaged.", cut = "The archive is cut short at this file.";
  const std::string noDirectory =
      "This is not a .zip file (or it is cut short: the list of its files is at the end).";
  const std::string noRecord = "This large .zip file is damaged (its ZIP64 record is missing).";
  const Bytes highest(8, 0xFF);
  Bytes commented = good, fartherThanAnyComment = good;
  commented.resize(good.size() + 65535, 'x');
  fartherThanAnyComment.resize(good.size() + 65536, 'x');
  constexpr std::size_t secondEntry = 46 + 7;  // in the directory, behind "folder/"
  const struct {
    const char* name;
    Bytes archive;
    std::string result;
  } rows[] = {
      {"whole", good, text},
      {"with the longest comment", commented, text},
      {"with more behind it", fartherThanAnyComment, noDirectory},
      {"21 bytes", Bytes(21, 0), "This is not a .zip file."},
      {"cut in the middle", Bytes(good.begin(), good.end() - 60), noDirectory},
      {"without files", tools::zipArchive({}), "no files"},
      {"with folders alone", tools::zipArchive({{"a/", {}}}), damaged},
      {"its directory begins beyond the end", changed(good, "PK\5\6", 16, {0, 0, 0, 0x7F}), damaged},
      {"a ZIP64 directory whose end wraps around to 0", changed(large, "PK\6\6", 48, highest), damaged},
      {"no ZIP64 locator", changed(large, "PK\6\7", 0, {'x'}), noRecord},
      {"a ZIP64 record far away", changed(large, "PK\6\7", 8, highest), noRecord},
      {"encrypted, by an unknown method",
       changed(changed(good, "PK\1\2", secondEntry + 8, {1}), "PK\1\2", secondEntry + 10, {99}),
       "It is password-protected."},
      {"an unknown method", changed(good, "PK\1\2", secondEntry + 10, {99}),
       "It uses a compression this app does not read (method 99)."},
      {"no header where the file should be", changed(good, "PK\1\2", secondEntry + 42, {1}),
       "The archive is damaged at this file."},
      {"a file longer than the archive", changed(good, "PK\1\2", secondEntry + 20, {0xE0, 3}), cut},
      {"a file of 200 MiB", changed(good, "PK\1\2", secondEntry + 24, {0, 0, 0x80, 0x0C}),
       "It is too large (200 MB)."},
  };
  support::forEachRow(rows, [](const auto& row) { EXPECT_EQ(readFirst(row.archive), row.result); });
}

}  // namespace
