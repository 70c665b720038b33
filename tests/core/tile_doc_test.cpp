/*
 * Checks how tile documents and height files are read, written and named. Reading is lenient about
 * single members but strict about the format, the id and the size of the height file. The storage
 * tests work in a temporary folder and look at what is on the disk afterwards, because a refused
 * load or save must not change or create anything there.
 */
#include "pv/tiles/tile_doc.h"

#include <cmath>

#include "pv/tiles/tile_files.h"
#include "support.h"

namespace {

using namespace pv::tile;

// The members are pasted in behind the id, so a text that isn't empty has to begin with a comma.
// 77 is the time a document gets when it has none of its own.
std::optional<TileDoc> read(const std::string& members) {
  return readTileDoc(pv::Json::parse(R"({"format":"pelvantir-tile/1","id":"a")" + members + "}"), 77);
}

TEST(tile_doc, aForeignOrDamagedMemberNeverTakesTheRestAlong) {
  // Another version of the format, or an id that isn't a string, refuses the whole document. Wrong
  // members further in only lose themselves.
  EXPECT_FALSE(readTileDoc(pv::Json::parse(R"({"format":"pelvantir-tile/2","id":"a"})"), 0));
  EXPECT_FALSE(readTileDoc(pv::Json::parse(R"({"format":"pelvantir-tile/1","id":7})"), 0));
  const auto doc = read(R"(,"name":5,"road":{"points":[[1,"a"],[1,2,3],[true,5]]},"builds":[{},1],
                            "trees":{"auto":0,"strokes":[{"radius":20},3]})");
  ASSERT_TRUE(doc);
  EXPECT_EQ(doc->name, "Tile");
  ASSERT_EQ(doc->road.points.size(), 2u);
  // The 5 shows that [true,5] was kept as the last of two points, so one of the others was
  // dropped. Below, a stroke without points goes, and so do both builds.
  EXPECT_EQ(doc->road.points[1].y, 5);
  EXPECT_EQ(doc->road.maxGrade, 0.2);
  EXPECT_FALSE(doc->trees.automatic);
  EXPECT_TRUE(doc->trees.strokes.empty());
  EXPECT_EQ(doc->builds.size(), 0u);
  EXPECT_EQ(doc->updatedAt, 77);
}

TEST(tile_doc, whatOthersKeepInADocumentSurvives) {
  const auto doc = read(R"(,"weather":{"rain":1},"size":5,"updatedAt":"2024-05-01T10:00:00Z")");
  const pv::Json written = writeTileDoc(*doc);
  EXPECT_EQ(written["weather"]["rain"].asNumber(), 1);
  // The size isn't taken over from the document: 5 comes in and 10000 is written. Unknown members
  // such as the weather go back out as they came.
  EXPECT_EQ(written["size"].asNumber(), 10000);
  EXPECT_EQ(written["updatedAt"].asString(), "2024-05-01T10:00:00Z");
  // Copies of a document share its members: a change makes a new object.
  EXPECT_FALSE((withMember(doc->extra, "roadControls", 1), doc->extra["roadControls"]));
}

TEST(tile_doc, timesAreReadWithTheirZone) {
  EXPECT_EQ(formatIsoTime(0), "1970-01-01T00:00:00Z");
  // Fractions are rounded down, not towards zero, so half a second before 1970 belongs to the
  // second before it.
  EXPECT_EQ(formatIsoTime(-0.5), "1969-12-31T23:59:59Z");
  EXPECT_EQ(formatIsoTime(1709251199.9), "2024-02-29T23:59:59Z");
  const struct {
    const char *text, *same;
  } good[] = {{"2024-05-01T10:00:00+02:00", "2024-05-01T08:00:00Z"},
              {"2024-05-01T10:00:00+0200", "2024-05-01T08:00:00Z"},
              {"2024-05-01 10:00:00.Z", "2024-05-01T10:00:00Z"},
              {"2024-02-31T00:00:00Z", "2024-03-02T00:00:00Z"}};
  // A text that can't be parsed turns into 1970 here and so fails the comparison. The offset is
  // subtracted, and a day beyond the month runs on: 31 February 2024 is 2 March.
  for (const auto& row : good) EXPECT_EQ(formatIsoTime(parseIsoTime(row.text).value_or(0)), row.same);
  EXPECT_EQ(std::fmod(*parseIsoTime("2024-05-01T10:00:00.25Z"), 1), 0.25);
  // A time without a zone is refused, not taken as UTC, and so are hour 24, month 13 and anything
  // after the zone.
  for (const char* bad : {"2024-05-01T10:00:00", "2024-05-01T10:00:00.5", "2024-05-01T24:00:00Z",
                          "2024-05-01T10:00:00+02", "2024-05-01T10:00:00Zx", "2024-13-01T10:00:00Z", ""})
    EXPECT_FALSE(parseIsoTime(bad)) << bad;
}

TEST(tile_doc, heightsOutsideTheirRangeAreHeldAtItsEnds) {
  const pv::Bytes bytes = encodeHeights({100.25f, -3, 3000, NAN});
  // Heights are stored as tenths in two bytes, low byte first: 100.25 becomes 1003. -3 and NAN
  // become 0, and 3000 is held at 2500, which is 25000.
  const pv::Bytes expected = {1003 & 255, 1003 >> 8, 0, 0, 25000 & 255, 25000 >> 8, 0, 0};
  EXPECT_EQ(bytes, expected);
}

TEST(tile_doc, aDamagedHeightFileIsRefusedAndNothingIsLost) {
  const support::TemporaryHome home;
  const std::string folder = home.file("tiles");
  const TileDoc doc = newTileDoc("hill-ab2c", "Hill", "alpine", "flat", 1000);
  const Heights heights(std::size_t{gridSize} * gridSize, 512.3f);
  ASSERT_TRUE(saveTile(folder, doc, &heights));
  ASSERT_TRUE(loadTile(folder, doc.id, 0));
  EXPECT_FLOAT_EQ(loadTile(folder, doc.id, 0)->heights[77], 512.3f);

  pv::Bytes bytes;
  ASSERT_TRUE(pv::readFile(heightsPath(folder, doc.id), bytes));
  // One byte short, one whole value too many, and empty: the size must fit the grid exactly.
  for (const std::size_t size : {bytes.size() - 1, bytes.size() + 2, std::size_t{0}}) {
    pv::Bytes damaged = bytes;
    damaged.resize(size);
    ASSERT_TRUE(pv::writeFile(heightsPath(folder, doc.id), damaged.data(), damaged.size()));
    EXPECT_FALSE(loadTile(folder, doc.id, 0));
    // The refused file must keep its size, so loading has neither repaired nor removed it.
    EXPECT_EQ(pv::fileSize(heightsPath(folder, doc.id)), static_cast<std::int64_t>(size));
  }
  ASSERT_EQ(listTiles(folder, 0).size(), 1u);  // still listed, and its document can be saved alone
  EXPECT_TRUE(saveTile(folder, doc, nullptr));
}

TEST(tile_doc, anIdFromOutsideNeverLeavesTheFolder) {
  const support::TemporaryHome home;
  const std::string folder = home.file("tiles");
  for (const char* id : {"", "../x", "a/b", "a\\b", ".x", "c:x"}) {
    EXPECT_FALSE(saveTile(folder, newTileDoc(id, "", "", "", 0), nullptr)) << id;
    EXPECT_FALSE(loadTileDoc(folder, id, 0)) << id;
  }
  // None of the refused ids may have left anything behind in the folder.
  EXPECT_TRUE(pv::listFolder(folder).empty());
}

TEST(tile_doc, idsComeFromTheName) {
  // The name is lowered in ASCII only, so Ä stays, and runs of other signs become one hyphen.
  // Hyphens at the ends go before the cut at 18 characters, not after it: 17 letters and a space
  // therefore end in two hyphens, one from the space and one before the suffix.
  const struct {
    const char *name, *slug;
  } rows[] = {{"Hill Country!", "hill-country-"},
              {"  --  ", "tile-"},
              {"", "tile-"},
              {"\xC3\x84lpe \xC3", "\xC3\x84lpe-"},
              {"abcdefghijklmnopqrstuvwxyz", "abcdefghijklmnopqr-"},
              {"abcdefghijklmnopq rs", "abcdefghijklmnopq--"}};
  for (const auto& row : rows) {
    const std::string id = newTileId(row.name, 1);
    // The last four characters come from the seed and are cut off here, which leaves the part made
    // from the name.
    EXPECT_EQ(id.substr(0, id.size() - 4), row.slug);
    EXPECT_EQ(id, newTileId(row.name, 1));
    EXPECT_NE(id, newTileId(row.name, 2));
  }
  EXPECT_EQ(newTileId("", 1), "tile-vtd9");  // as every Mersenne Twister of 64 bits has it
}

}  // namespace
