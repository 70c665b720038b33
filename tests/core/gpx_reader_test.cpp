/*
 * Runs short GPX texts through the parser and compares whether the document was whole, its points,
 * its name and the count of rejected points. The points are first turned into one line of text, so
 * that a row of the table can state its result as a plain string. A text that breaks off or turns
 * wrong still hands out the points that stood complete before that place. The second test leaves
 * the table and pushes the parser past its limits for names, points and bytes.
 */
#include "pv/route/gpx_reader.h"

#include "support.h"

namespace {

// One line a point: latitude, longitude, height or "-", segment.
std::string listed(const std::vector<pv::GpxPoint>& points) {
  std::string text;
  for (const pv::GpxPoint& point : points) {
    char line[80];
    // The height goes in as whole tenths, so 8999.5 becomes 89995 and half a metre still shows.
    // The string from to_string lives until the end of the call, long enough for its c_str().
    std::snprintf(line, sizeof line, "%g,%g,%s,%d ", point.lat, point.lon,
                  point.hasEle ? std::to_string(static_cast<int>(point.ele * 10)).c_str() : "-",
                  point.segment);
    text += line;
  }
  return text;
}

TEST(gpx_reader, readsWhatStandsInTheFile) {
  struct Row {
    const char* name;
    std::string file;
    bool complete;
    const char* points;
    const char* road = "";
    // Points thrown away for their coordinates. The row with six has 0/0, a leading blank, a
    // trailing letter, LAT in capitals, 91 degrees and nan; 0/0.0001 stays, so a zero latitude
    // alone is no reason.
    int invalid = 0;
  };
  const std::string one = "<trkpt lat='1' lon='2'/>";
  // A height out of range costs the point its height, not its place: 8999.5 is kept, 9000 and -600
  // become "-". Segments count from 1, a lone route is segment 1, and points outside a segment
  // have 0.
  const Row rows[] = {
      {"segments and heights",
       "<?xml version='1.0'?><!DOCTYPE gpx [<!ENTITY a '>'>]>\n<GPX><trk><trkseg><trkpt "
       "lat=\"1.5\" "
       "lon=\"-2\"><ele> 8999.5 </ele></trkpt></trkseg><trkseg><TRKPT lon='3' "
       "lat='+1'><ele>9000</ele></TRKPT>"
       "</trkseg></trk></GPX> \n",
       true, "1.5,-2,89995,1 1,3,-,2 "},
      {"a route when there is no track",
       "<gpx><rte><rtept lat='1' lon='2'><ele>-600</ele></rtept></rte></gpx>", true, "1,2,-,1 "},
      {"the track goes first", "<gpx><rte><rtept lat='5' lon='5'/></rte>" + one + "</gpx>", true, "1,2,-,1 "},
      {"coordinates that are none",
       "<gpx><trkpt lat='0' lon='0'/><trkpt lat=' 1' lon='2'/><trkpt lat='1x' lon='2'/><trkpt LAT='1' "
       "lon='2'/>"
       "<trkpt lat='91' lon='2'/><trkpt lat='nan' lon='2'/><trkpt lat='0' lon='0.0001'/></gpx>",
       true, "0,0.0001,-,0 ", "", 6},
      {"cut off", "<gpx>" + one + "<trkpt lat='3' lon='4'><ele>1", false, "1,2,-,0 "},
      {"another document", "<kml>" + one + "</kml>", false, ""},
      {"names of points are not the road's",
       "<gpx><trkpt lat='1' lon='2'><name>Bench</name></trkpt><trk><name> \xC2\xA0 </name><name>\xE2\x80\x83 "
       "A &amp; "
       "&#66;&#xe9;&unknown; </name></trk></gpx>",
       true, "1,2,-,0 ", "A & B\xC3\xA9"},
      {"an empty line first",
       "\n\r\n<?xml version='1.0' encoding='ISO-8859-1'?><gpx><name>H\xF6he</name></gpx>", true, "", "Höhe"},
      {"a declaration in the middle", "<gpx>" + one + "<?xml version='1.0'?></gpx>", false, "1,2,-,0 "},
      {"the first name counts",
       "<gpx><metadata><name><![CDATA[a<b]]></name></metadata><trk><name>c</name></trk></gpx>", true, "",
       "a<b"},
      {"a name that would turn its line round", "<gpx><name>&#x202E;liarT</name></gpx>", true, "", "liarT"},
      {"a character in two halves", "<gpx><name>&#xD83D;&#xDE00;</name></gpx>", true, "", "😀"},
      {"another encoding",
       "<?xml version='1.0' encoding='ISO-8859-1'?><gpx><name>Gr\xF6\xDF"
       "e</name></gpx>",
       true, "", "Größe"},
      {"the root's prefix, and no other",
       "<g:gpx><x:name>x</x:name><g:name>b</g:name><g:trkpt lat='1' "
       "lon='2'><x:ele>7</x:ele></g:trkpt></g:gpx>",
       true, "1,2,-,0 ", "b"},
      {"names deep inside", "<gpx><trk><extensions><name>x</name></extensions></trk></gpx>", true, ""},
      {"end tag in capitals", "<gpx>" + one + "</GPX>", false, "1,2,-,0 "},
      {"an attribute twice", "<gpx><trkpt lat='1' lon='2' lat='3'/></gpx>", false, ""},
      {"an empty reference", "<gpx>" + one + "&;</gpx>", false, "1,2,-,0 "},
      {"a character that is none", "<gpx>" + one + "&#x110000;</gpx>", false, "1,2,-,0 "},
      {"text behind the end", "<gpx/>x", false, ""},
      {"two documents", "<gpx/><gpx/>", false, ""},
      {"a comment without end", "<gpx><!-- </gpx>", false, ""},
      {"nothing", "", false, ""},
  };
  support::forEachRow(rows, [](const Row& row) {
    const pv::GpxParse file = pv::parseGpx(row.file);
    EXPECT_EQ(file.complete, row.complete);
    EXPECT_EQ(listed(file.points()), row.points);
    EXPECT_EQ(file.name, row.road);
    EXPECT_EQ(file.invalidPoints, row.invalid);
  });
}

TEST(gpx_reader, stopsWhereAFileIsTooMuch) {
  std::string file = "<gpx><name>" + std::string(100, 'n') + "</name>";
  for (int i = 0; i < 400'100; ++i) file += "<trkpt lat='1' lon='2'/>";
  const pv::GpxParse read = pv::parseGpx(file);
  EXPECT_EQ(read.name, std::string(80, 'n'));
  EXPECT_TRUE(read.limitHit);
  // Reading stops after 400001 of the 400100 points, and readGpxPoints hands out as many rather
  // than nothing.
  EXPECT_EQ(read.trackPoints.size(), 400'001u);
  EXPECT_EQ(pv::readGpxPoints(file).size(), 400'001u);
  // The blanks alone are as long as the largest file allowed, so with the points before them the
  // text is too long and yields no point at all.
  EXPECT_TRUE(pv::readGpxPoints(file + std::string(pv::largestGpxBytes, ' ')).empty());
}

}  // namespace
