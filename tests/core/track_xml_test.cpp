/*
 * Feeds GPX and TCX text built in memory to the track reader and compares the activities it
 * returns. gpx() wraps points in one track with a title and an optional type, point() writes a
 * timed position, and readAll(), read() and refusal() run the reader for all activities, for the
 * first one, or for the message of the failure it throws. The tests go from single samples over
 * riding time and gaps to the splitting and joining of tracks, and end with files that are refused
 * or cut short.
 */
#include "pv/rideimport/track_xml.h"

#include <cmath>

#include "pv/base/text.h"
#include "shared/ride_files.h"
#include "support.h"

namespace {

using namespace pv::rideimport;

std::vector<ParsedActivity> readAll(const std::string& text, TrackFormat format = TrackFormat::Gpx) {
  return readTrackXml(tools::bytesOf(text), format);
}
// at(0) throws when no activity came back, so the test fails instead of reading past an empty
// vector. Further activities are dropped here; tests that look at them call readAll().
ParsedActivity read(const std::string& text, TrackFormat format = TrackFormat::Gpx) {
  return readAll(text, format).at(0);
}

// Only Failure is caught. A file that is read without complaint gives the empty string, which
// equals none of the expected messages.
std::string refusal(const std::string& text, TrackFormat format = TrackFormat::Gpx) {
  try {
    (void)read(text, format);
    return "";
  } catch (const Failure& failure) {
    return failure.what();
  }
}

// The document type holds a '>' of its own inside brackets, and the title has blanks around it, a
// named reference and a numeric one (&#x64; is d), so it has to come out as "Up & down". An empty
// type leaves the whole element out. The points are pasted in as they are, so they may also close
// a segment or track and open the next.
std::string gpx(const std::string& type, const std::string& points) {
  return "<?xml version=\"1.0\"?><!DOCTYPE gpx [<!ELEMENT a>]><gpx><trk><name> Up &amp; &#x64;own </name>" +
         (type.empty() ? "" : "<type>" + type + "</type>") + "<trkseg>" + points + "</trkseg></trk></gpx>";
}
// On a meridian, so many metres north.
std::string point(const std::string& time, double metres, const std::string& more = "") {
  // A degree of latitude is 111194.93 m on a sphere with a radius of 6371 km. to_string() keeps
  // six decimals, about 0.11 m: 20 m become 0.000180 degrees, or 20.015 m, so distances agree only
  // within a tolerance.
  return "<trkpt lat=\"" + std::to_string(metres / 111194.93) + "\" lon='8'><time>" + time + "</time>" +
         more + "</trkpt>";
}

// Four timed points and one without a time leave three samples: the point at 2.3 s is dropped, and
// so is the one that has no time.
TEST(track_xml, pointsBecomeSamples) {
  const ParsedActivity ride =
      read(gpx("", point("2024-06-01T10:00:02Z", 20) +  // out of order
                       "</trkseg><trkseg>" +
                       point("2024-06-01T10:00:00Z", 0,
                             "<ele>12.5</ele><x:hr>140</x:hr>"
                             "<Power>inf</Power>") +
                       point("2024-06-01 10:00:02.3", 21) +       // too close to the one before
                       point("2024-06-01T12:00:03+02:00", 420) +  // no rider is so fast
                       "<trkpt lat=\"0\" lon=\"8\"/>"));
  EXPECT_EQ(ride.title, "Up & down");
  // This is 10:00:00 UTC, the time of the earliest point, which stands second in the file.
  EXPECT_EQ(ride.startS, 1717236000);
  ASSERT_EQ(ride.samples.size(), 3u);
  EXPECT_EQ(ride.samples[0].altitude, 12.5);
  EXPECT_EQ(ride.samples[0].heartRate, 140);
  EXPECT_EQ(ride.samples[0].power, -1);  // no number that a ride can have
  EXPECT_NEAR(ride.samples[1].distance, 20, 0.1);
  // 20 m in the 2 s since the first point.
  EXPECT_NEAR(ride.samples[1].speed, 10, 0.1);
  // 12:00:03+02:00 is 10:00:03 UTC, so this point would need 400 m in one second. It stays as a
  // sample but adds no distance and has no speed.
  EXPECT_NEAR(ride.samples[2].distance, 20, 0.1);
  EXPECT_EQ(ride.samples[2].speed, 0);
}

// Each gap counted as one second: 50 minutes became 150 seconds.
TEST(track_xml, pointsFarApartAreRiddenInTheirRealTime) {
  // Gaps of up to 300 s count in full, and the total is one second more than the gaps: 30 of 20 s
  // give 601 s. With gaps of 301 s, or at 0.9 m/s, each of the 31 points counts as one second. The
  // distance is complete in either case.
  const struct {
    const char* name;
    double seconds;  // between two points
    double mps;
    double movingS;  // of 30 gaps
  } rows[] = {
      {"every second", 1, 8, 31},          {"a phone", 20, 8, 601},
      {"twice a second", 0.5, 8, 16},      {"every 2.35 s", 2.35, 8, 71.5},
      {"a thinned export", 300, 8, 9001},  {"a long pause after each", 301, 8, 31},
      {"a rider who stands", 20, 0.9, 31},
  };
  support::forEachRow(rows, [](const auto& row) {
    std::string points;
    for (int i = 0; i <= 30; ++i) {
      const double at = i * row.seconds;
      // 30 gaps of 300 s are 150 minutes, so the minutes have to carry into the hour, which starts
      // at 8.
      const int minutes = static_cast<int>(at / 60);
      points += point(
          pv::formatString("2024-06-01T%02d:%02d:%05.2fZ", 8 + minutes / 60, minutes % 60, std::fmod(at, 60)),
          at * row.mps);
    }
    const ParsedActivity ride = read(gpx("", points));
    const pv::RideMetrics metrics = pv::computeRideMetrics(ride.samples, 200, 180, 60);
    EXPECT_NEAR(metrics.movingS, row.movingS, 1);
    EXPECT_NEAR(metrics.distanceM, 30 * row.seconds * row.mps, 1);
  });
}

// Two legs of 5 km with 9 km between them.
TEST(track_xml, whileTheDeviceWasOffNobodyRode) {
  // Eleven points, a minute and 500 m apart, make 5000 m at about 8.3 m/s.
  const auto leg = [](const char* day, int hour, double fromM) {
    std::string points;
    for (int minute = 0; minute <= 10; ++minute)
      points += point(pv::formatString("%sT%02d:%02d:00Z", day, hour, minute), fromM + 500 * minute);
    return points;
  };
  const std::string first = leg("2024-06-01", 8, 0), off = "</trkseg><trkseg>",
                    nextTrack = "</trkseg></trk><trk><name>Second day</name><type>run</type><trkseg>";
  // A new segment takes the 9 km out of the total, which leaves 5000 + 5000. Inside one segment
  // the same 9 km in 50 minutes, 3 m/s, are counted and give 19000. With a day between the legs
  // two rides result, whether or not a new track begins, and a new track brings its own title.
  const struct {
    const char* name;
    std::string points;
    std::vector<double> metres;  // of each ride
    const char* lastTitle;
  } rows[] = {
      {"by train", first + off + leg("2024-06-01", 9, 14000), {10000}, "Up & down"},
      {"the device slept, but was on", first + leg("2024-06-01", 9, 14000), {19000}, "Up & down"},
      {"days in one track", first + off + leg("2024-06-02", 8, 0), {5000, 5000}, "Up & down"},
      {"a track for each day", first + nextTrack + leg("2024-06-02", 8, 0), {5000, 5000}, "Second day"},
  };
  support::forEachRow(rows, [](const auto& row) {
    const std::vector<ParsedActivity> rides = readAll(gpx("", row.points));
    // Stops this row when the number of rides is wrong, because the loop below uses the index of a
    // ride for row.metres.
    ASSERT_EQ(rides.size(), row.metres.size());
    for (std::size_t i = 0; i < rides.size(); ++i)
      EXPECT_NEAR(rides[i].samples.back().distance, row.metres[i], 5);
    EXPECT_EQ(rides.back().title, row.lastTitle);
  });
}

// A quarter of an hour at 8 m/s on two devices, and one of them again two hours later.
TEST(track_xml, eachActivityOfAFileStandsForItself) {
  // 900 points one second apart, from 0 to 899 s, cover 899 * 8 = 7192 m.
  const auto track = [](const char* type, int hour) {
    std::string points;
    for (int i = 0; i < 900; ++i)
      points += point(pv::formatString("2024-06-01T%02d:%02d:%02dZ", hour, i / 60, i % 60), 8 * i);
    return "<trk><type>" + std::string(type) + "</type><trkseg>" + points + "</trkseg></trk>";
  };
  // Tracks of the same time count once if their types are words for a ride or say nothing: 7192 m,
  // not twice that. A run stays apart even at the same time. A second ride two hours later is
  // joined to the first and gives 7192 + 7192 = 14384 m, without the way from the end of one track
  // back to the start of the other.
  const struct {
    const char* name;
    std::string tracks;
    std::vector<std::string> sports;  // "": a ride
    double metres;                    // of the last one
  } rows[] = {
      {"two words for one ride", track("cycling", 8) + track("Biking", 8), {""}, 899 * 8},
      {"one word for one ride", track("", 8) + track("cycling", 8) + track("GPS Tracklog", 8), {""}, 899 * 8},
      {"a ride after a run", track("running", 8) + track("cycling", 10), {"Run", ""}, 899 * 8},
      {"a ride during a run", track("running", 8) + track("cycling", 8), {"Run", ""}, 899 * 8},
      {"a ride with a long pause", track("cycling", 8) + track("cycling", 10), {""}, 2 * 899 * 8},
  };
  support::forEachRow(rows, [](const auto& row) {
    const auto activities = readAll("<gpx>" + row.tracks + "</gpx>");
    std::vector<std::string> sports;
    for (const ParsedActivity& activity : activities) sports.push_back(activity.sport);
    EXPECT_EQ(sports, row.sports);
    EXPECT_EQ(activities.back().kind, ActivityKind::Cycling);
    EXPECT_NEAR(activities.back().samples.back().distance, row.metres, 8);
  });
}

// Sorted by time they would zigzag, each time some metres farther.
TEST(track_xml, timesThatGoBackBySomeSecondsLeaveTheWayAsItIs) {
  std::string points;
  for (int i = 0; i < 900; ++i) {
    // In each 20 points, number 7 gets the time of number 11, and number 13 that of number 8.
    // Sorted by time, 13 would stand next to 8, which adds 40 m forth and most of it back again.
    const int second = i + (i % 20 == 7 ? 4 : i % 20 == 13 ? -5 : 0);
    points += point(pv::formatString("2024-06-01T10:%02d:%02dZ", second / 60, second % 60), 8 * i);
  }
  EXPECT_NEAR(read(gpx("", points)).samples.back().distance, 899 * 8, 10);
}

TEST(track_xml, namesInOtherEncodings) {
  std::string text = gpx("", point("2024-06-01T10:00:00Z", 0));
  // The two numeric references are the halves of a surrogate pair and must join into one
  // character. The single byte F6 is ö in Latin-1 but not valid UTF-8.
  text.replace(text.find("Up"), 2, "&#xD83D;&#xDE00; H\xF6he");
  // A byte order mark in front of the declaration must neither stop the reader nor change the
  // title.
  EXPECT_EQ(read("\xEF\xBB\xBF" + gpx("", point("2024-06-01T10:00:00Z", 0))).title, "Up & down");
  EXPECT_EQ(read(text).title, "😀 Höhe & down");
}

TEST(track_xml, theKindOfActivity) {
  const auto tcx = [](const std::string& sport) { return tools::tcxRide({1.7e9, 2}, sport); };
  const std::string one = point("2024-06-01T10:00:00Z", 0);
  using enum ActivityKind;
  // GPX words get a common name: "running" and 9 give "Run", and "open WATER" gives "Open Water",
  // while the TCX word "Running" stays as it is. The sport is empty both for rides and where
  // nothing is stated, so only the kind tells these two apart.
  const struct {
    const char* name;
    std::string text;
    TrackFormat format;
    ActivityKind kind;
    std::string sport;
  } rows[] = {
      {"a number for rides", gpx("1", one), TrackFormat::Gpx, Cycling, ""},
      {"a mountain bike", gpx("MTB", one), TrackFormat::Gpx, Cycling, ""},
      {"a number for runs", gpx("9", one), TrackFormat::Gpx, OtherSport, "Run"},
      {"other words", gpx("open WATER", one), TrackFormat::Gpx, OtherSport, "Open Water"},
      {"literal text", gpx("<![CDATA[running]]>", one), TrackFormat::Gpx, OtherSport, "Run"},
      {"nothing said", gpx("", one), TrackFormat::Gpx, NotStated, ""},
      {"a word for the file", gpx("GPS Tracklog", one), TrackFormat::Gpx, NotStated, ""},
      {"a virtual ride", gpx("VirtualRide", one), TrackFormat::Gpx, Cycling, ""},
      {"biking", tcx("Biking"), TrackFormat::Tcx, Cycling, ""},
      {"other", tcx("Other"), TrackFormat::Tcx, NotStated, ""},
      {"running", tcx("Running"), TrackFormat::Tcx, OtherSport, "Running"},
  };
  support::forEachRow(rows, [](const auto& row) {
    const ParsedActivity activity = read(row.text, row.format);
    EXPECT_EQ(activity.kind, row.kind);
    EXPECT_EQ(activity.sport, row.sport);
    // The expected flag is taken from the text of the row, so the table needs no column for it.
    EXPECT_EQ(activity.isVirtual, row.text.find("Virtual") != std::string::npos);
  });
}

TEST(track_xml, aTcxRideHasItsOwnDistancesAndStandsForItself) {
  std::string text = tools::tcxRide({1.7e9, 30}, "Biking");
  const std::size_t begin = text.find("<Activity "), end = text.find("</Activities>");
  // The copy goes in before the closing tag, so both activities cover the same times. GPX tracks
  // like these would become one ride, as one of them states no sport; TCX activities stay apart.
  text.insert(end, pv::replaceAll(text.substr(begin, end - begin), "Biking", "Other"));
  const auto rides = readAll(text, TrackFormat::Tcx);
  ASSERT_EQ(rides.size(), 2u);
  EXPECT_EQ(rides[0].kind, ActivityKind::Cycling);
  EXPECT_EQ(rides[1].kind, ActivityKind::NotStated);
  for (const ParsedActivity& ride : rides) {
    ASSERT_EQ(ride.samples.size(), 30u);
    // 30 points with 8 m between them end at 232 m.
    EXPECT_EQ(ride.samples.back().distance, 29 * 8);
    EXPECT_EQ(ride.samples.back().speed, 8);
    EXPECT_GT(ride.samples.back().power, 100);
    EXPECT_GT(ride.samples.back().heartRate, 100);
  }
}

TEST(track_xml, filesThatAreNoRides) {
  EXPECT_EQ(refusal("just words"), "This is not a .gpx file this app can read.");
  EXPECT_EQ(refusal("<a", TrackFormat::Tcx), "This is not a .tcx file this app can read.");
  EXPECT_EQ(refusal("<a/>", TrackFormat::Tcx), "It has no recorded points.");
  std::string course = tools::tcxRide({1.7e9, 90}, "Biking");
  // The points stay the same and only the element names change, so it is the names that make this
  // a course.
  for (const auto& [from, to] : {std::pair("Activities", "Courses"), std::pair("Activity", "Course")})
    course = pv::replaceAll(course, from, to);
  EXPECT_EQ(refusal(course, TrackFormat::Tcx), "It is a planned course: a route, not a ride.");
  // A time without seconds counts as no time.
  EXPECT_EQ(refusal(gpx("", "<trkpt lat=\"1\" lon=\"2\"><time>2024-06-01T10:00</time></trkpt>")),
            "It has no times: a route, not a ride.");
  // Without its last 60 characters the text ends inside the opening time tag of the second point.
  // The first point is complete, so the file is still read and gives one sample.
  const std::string cut = gpx("", point("2024-06-01T10:00:00Z", 0) + point("2024-06-01T10:00:01Z", 5));
  EXPECT_EQ(read(cut.substr(0, cut.size() - 60)).samples.size(), 1u);
}

}  // namespace
