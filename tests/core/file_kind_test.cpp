/*
 * Writes small files and checks what kind their content makes them, whatever their names say, then
 * which program arguments count as files or as links. The contents are mostly fragments, with just
 * enough text or leading bytes to decide. Things that aren't ordinary files are tried as well and
 * must give no kind.
 */
#include "pv/base/file_kind.h"

#include <sys/stat.h>

#include "pv/base/file.h"
#include "support.h"

namespace {

TEST(file_kind, isToldByContent) {
  // With six more spaces and "<gpx" this makes exactly 4000 bytes, the stretch that is looked at.
  // One space more pushes the "x" out, and the tag is no longer seen.
  const std::string filler(3990, ' ');
  const struct {
    // Serves as the file's name too, and some endings mislead on purpose: "b.gpx" holds a workout
    // and "d.erg" nothing known.
    const char* name;
    // Contents with zero bytes are given with their length, as a plain literal would end at the
    // first zero.
    std::string content;
    // Empty when the content is of no known kind. A file with the marks of both a workout and a
    // track is a workout.
    const char* kind;
  } rows[] = {
      {"b.gpx", "<Workout_File><author>", "workout"},
      {"c.zwo", "\n[COURSE HEADER]\nMINUTES WATTS", "workout"},
      {"a.txt", "<?xml version=\"1.0\"?><GPX>", "gpx"},
      {"no root", "<?xml?><trk><trkpt lat=\"1\">", "gpx"},
      {"a prefix", "<?xml?><ns0:gpx xmlns:ns0=\"\">", "gpx"},
      {"a name with a prefix in an attribute", "<kml xmlns:gpx=\"\">", ""},
      {"two bytes a character", std::string("\xFF\xFE<\0g\0p\0x\0>\0", 12), "gpx"},
      {"points alone", "<trkpt lat=\"1\">", ""},
      {"both", "<gpx><workout_file>", "workout"},
      {"last bytes that count", filler + "      <gpx", "gpx"},
      {"one byte later", filler + "       <gpx", ""},
      {"export.zip", "PK\x03\x04", "rides"},
      {"stored.zip", "PK\x03\x04 a.gpx<?xml?><gpx>", "rides"},
      {"ride.fit", std::string("\x0E\x10\0\0\0\0\0\0.FIT", 12), "rides"},
      {"ride.gz", "\x1F\x8B\x08", "rides"},
      {"ride.tcx", "<?xml?><TrainingCenterDatabase>", "rides"},
      {"d.erg", "hello", ""},
      {"empty", "", ""},
  };
  const support::TemporaryHome home;
  support::forEachRow(rows, [&](const auto& row) {
    ASSERT_TRUE(pv::writeFile(home.file(row.name), row.content));
    EXPECT_EQ(pv::sniffFileKind(home.file(row.name)), row.kind);
  });
  EXPECT_EQ(pv::sniffFileKind(home.file("missing")), "");
  EXPECT_EQ(pv::sniffFileKind(home.path()), "");
  // Opening a pipe for reading normally waits for a writer, and none ever comes here.
  ASSERT_EQ(mkfifo(home.file("pipe").c_str(), 0600), 0);
  EXPECT_EQ(pv::sniffFileKind(home.file("pipe")), "") << "and the program hung";
}

TEST(file_kind, argumentsThatAreLinksOrFiles) {
  const support::TemporaryHome home;
  ASSERT_TRUE(pv::writeFile(home.file("ride"), "x"));
  EXPECT_TRUE(pv::isFileArgument(home.file("ride")));  // also with its whole path
  EXPECT_FALSE(pv::isFileArgument(home.path()));
  EXPECT_FALSE(pv::isFileArgument(home.file("missing")));
  // The scheme may be in capitals, but something must follow the colon, and a longer word that
  // merely begins like it doesn't count.
  EXPECT_TRUE(pv::isLinkArgument("PELVANTIR:x"));
  EXPECT_FALSE(pv::isLinkArgument("pelvantir:"));
  EXPECT_FALSE(pv::isLinkArgument("pelvantirs:x"));
}

}  // namespace
