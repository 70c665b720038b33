#include "ride_files.h"

#include <cmath>
#include <ctime>

#include "pv/base/text.h"
#include "pv/rides/fit.h"

namespace tools {
namespace {

constexpr double speedMps = 8;

double wattsAt(int second) {
  return 180 + 40 * std::sin(second / 45.0);
}
double beatsAt(int second) {
  return 135 + 10 * std::sin(second / 90.0);
}
double heightAt(int second) {
  return 400 + 30 * std::sin(second / 200.0);
}
double latitudeAt(int second) {
  return 46 + second * speedMps / 111'195;
}

double timeAt(const MadeRide& ride, int second) {
  return ride.startS + second + (second >= ride.seconds - ride.behindS ? ride.restS : 0);
}

std::string isoTime(double seconds) {
  const auto time = static_cast<std::time_t>(seconds);
  std::tm parts;
  gmtime_r(&time, &parts);
  char text[32];
  std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &parts);
  return text;
}

}  // namespace

pv::Bytes bytesOf(std::string_view text) {
  return {text.begin(), text.end()};
}

pv::Bytes fitRide(const MadeRide& ride) {
  std::vector<pv::FitPoint> points;
  for (int i = 0; i < ride.seconds; ++i) {
    pv::FitPoint point;
    point.timestampMs = timeAt(ride, i) * 1000;
    point.latitude = latitudeAt(i);
    point.longitude = 8;
    point.altitudeM = heightAt(i);
    point.distanceM = i * speedMps;
    point.speedMps = speedMps;
    point.powerW = ride.power ? wattsAt(i) : 0;
    if (ride.heartRate) point.heartRateBpm = beatsAt(i);
    points.push_back(point);
  }
  return pv::writeFitActivity({}, points, 0);
}

std::string gpxRide(const MadeRide& ride, std::string_view type) {
  std::string text = "<?xml version=\"1.0\"?>\n<gpx><trk><type>" + std::string(type) + "</type><trkseg>\n";
  for (int i = 0; i < ride.seconds; ++i) {
    text += pv::formatString("<trkpt lat=\"%.6f\" lon=\"8\"><ele>%.1f</ele><time>%s</time><extensions>",
                             latitudeAt(i), heightAt(i), isoTime(timeAt(ride, i)).c_str());
    if (ride.power) text += pv::formatString("<power>%.0f</power>", wattsAt(i));
    if (ride.heartRate) text += pv::formatString("<gpxtpx:hr>%.0f</gpxtpx:hr>", beatsAt(i));
    text += "</extensions></trkpt>\n";
  }
  return text + "</trkseg></trk></gpx>\n";
}

std::string tcxRide(const MadeRide& ride, std::string_view sport) {
  std::string text = "<?xml version=\"1.0\"?>\n<TrainingCenterDatabase><Activities><Activity Sport=\"" +
                     std::string(sport) + "\"><Lap><Track>\n";
  for (int i = 0; i < ride.seconds; ++i) {
    text += pv::formatString("<Trackpoint><Time>%s</Time><DistanceMeters>%.1f</DistanceMeters>",
                             isoTime(timeAt(ride, i)).c_str(), i * speedMps);
    if (ride.heartRate)
      text += pv::formatString("<HeartRateBpm><Value>%.0f</Value></HeartRateBpm>", beatsAt(i));
    if (ride.power)
      text += pv::formatString("<Extensions><ns3:TPX><ns3:Watts>%.0f</ns3:Watts></ns3:TPX></Extensions>",
                               wattsAt(i));
    text += "</Trackpoint>\n";
  }
  return text + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>\n";
}

FitMessages& FitMessages::define(std::uint8_t local, std::uint16_t global, std::vector<Field> fields,
                                 ByteOrder order) {
  bytes_.insert(bytes_.end(),
                {static_cast<unsigned char>(0x40 | local), 0, static_cast<unsigned char>(order)});
  appendNumber(global, 2, order);
  bytes_.push_back(static_cast<unsigned char>(fields.size()));
  for (const Field& field : fields) bytes_.insert(bytes_.end(), {field.number, field.size, 0x0D});
  definitions_[local] = {std::move(fields), order};
  return *this;
}

FitMessages& FitMessages::data(std::uint8_t local, std::initializer_list<std::uint32_t> values) {
  return message(local, local, values);
}

FitMessages& FitMessages::timedData(std::uint8_t local, std::uint8_t time,
                                    std::initializer_list<std::uint32_t> values) {
  return message(static_cast<std::uint8_t>(0x80 | local << 5 | time), local, values);
}

FitMessages& FitMessages::message(std::uint8_t header, std::uint8_t local,
                                  std::initializer_list<std::uint32_t> values) {
  bytes_.push_back(header);
  const std::uint32_t* value = values.begin();
  for (const Field& field : definitions_[local].fields)
    appendNumber(*value++, field.size, definitions_[local].order);
  return *this;
}

void FitMessages::appendNumber(std::uint32_t value, int size, ByteOrder order) {
  for (int i = 0; i < size; ++i) {
    const int byte = order == ByteOrder::Little ? i : size - 1 - i;
    bytes_.push_back(static_cast<unsigned char>(value >> (8 * byte)));
  }
}

pv::Bytes FitMessages::file() const {
  pv::Bytes file = {14, 0x20, 0, 0};
  for (int shift = 0; shift < 32; shift += 8)
    file.push_back(static_cast<unsigned char>(bytes_.size() >> shift));
  file.insert(file.end(), {'.', 'F', 'I', 'T', 0, 0});  // a header's checksum may be left out
  file.insert(file.end(), bytes_.begin(), bytes_.end());
  file.insert(file.end(), {0, 0});  // the file's is never compared
  return file;
}

pv::Bytes exampleExport() {
  constexpr double firstDay = 1'714'550'400, day = 86'400;  // 1 May 2024, 08:00 UTC
  const auto start = [](int days) { return firstDay + days * day; };
  const pv::Bytes climb = fitRide({start(0), 20 * 60});
  pv::Bytes cut = gzipped(bytesOf(tcxRide({start(5), 10 * 60}, "Biking")));
  cut.resize(cut.size() / 2);
  const std::string table =
      "Activity ID,Activity Date,Activity Name,Activity Type,Filename\n"
      "1,\"May 1, 2024, 8:00:00 AM\",\"Morning climb, the \"\"long\"\" one\",Ride,activities/1.fit.gz\n"
      "2,\"May 2, 2024, 8:00:00 AM\",Along the river,Ride,activities/2.gpx\n"
      "3,\"May 3, 2024, 8:00:00 AM\",Home by dusk,Virtual Ride,activities/3.tcx.gz\n"
      "4,\"May 4, 2024, 8:00:00 AM\",Lunch run,Run,activities/4.fit\n"
      "5,\"May 1, 2024, 8:00:00 AM\",Morning climb,Ride,activities/5.fit\n"
      "6,\"May 5, 2024, 8:00:00 AM\",Stopped early,Ride,activities/6.gpx\n"
      "7,\"May 6, 2024, 8:00:00 AM\",Lost,Ride,activities/7.tcx.gz\n"
      "8,\"May 8, 2024, 8:00:00 AM\",Hotel bike,Ride,\n";
  return zipArchive(
      {{"activities.csv", bytesOf(table)},
       {"activities/1.fit.gz", gzipped(climb), Packing::Stored},
       {"activities/2.gpx", bytesOf(gpxRide({start(1), 15 * 60, false}, "cycling"))},
       {"activities/3.tcx.gz", gzipped(bytesOf(tcxRide({start(2), 30 * 60}, "Biking"))), Packing::Stored},
       {"activities/4.fit", fitRide({start(3), 10 * 60})},
       {"activities/5.fit", climb},
       {"activities/6.gpx", bytesOf(gpxRide({start(4), 40, false}, "cycling"))},
       {"activities/7.tcx.gz", cut, Packing::Stored},
       {"more.zip", zipArchive({{"ride.fit", fitRide({start(6), 25 * 60})}}), Packing::Stored}});
}

}  // namespace tools
