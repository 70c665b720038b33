// The star catalogue that is committed under assets/sky: made again only when its source changes.
#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "pv/base/file.h"
#include "pv/base/json.h"
#include "pv/base/number.h"
#include "pv/sky/astronomy.h"
#include "pv/sky/stars.h"

// source: GeoJSON points, right ascension and declination in degrees, with "mag" and "bv".
void makeStars(const std::string& source, const std::string& file) {
  // The whole source is read into memory first, and a failure to read ends the run with an
  // exception before the output file is touched.
  pv::Bytes bytes;
  if (!pv::readFile(source, bytes)) throw std::runtime_error("cannot read " + source);
  struct Row {
    double magnitude, number;
    pv::sky::Star star;
  };
  std::vector<Row> rows;
  const pv::Json features = pv::Json::parse(bytes.data(), bytes.size())["features"];
  for (const pv::Json& feature : features.items()) {
    const pv::Json place = feature["geometry"]["coordinates"], properties = feature["properties"];
    const double a = place.at(0).asNumber().value() * pv::sky::degree;
    const double d = place.at(1).asNumber().value() * pv::sky::degree;
    const double magnitude = properties["mag"].asNumber().value();
    // The colour comes as text, unlike the other values, and a missing or unreadable one counts as
    // 0.3 rather than dropping the star.
    const double colour = pv::parseNumber(properties["bv"].asString().value_or("")).value_or(0.3);
    // Degrees have become radians by here, and the two angles become a unit vector: 90 degrees of
    // right ascension at declination 0 gives (0, 1, 0), the north pole (0, 0, 1).
    rows.push_back(
        {magnitude,
         feature["id"].asNumber().value(),
         {static_cast<float>(std::cos(d) * std::cos(a)), static_cast<float>(std::cos(d) * std::sin(a)),
          static_cast<float>(std::sin(d)), static_cast<float>(magnitude), static_cast<float>(colour)}});
  }
  // Brightest first, as a smaller magnitude is a brighter star. The number settles ties, so the
  // same source gives the same order each time.
  std::ranges::sort(rows, {}, [](const Row& row) { return std::pair(row.magnitude, row.number); });

  // After the four letters and this 32-bit count, the stars follow as they lie in memory, so a
  // change to the fields of pv::sky::Star changes the file format too.
  const auto count = static_cast<std::uint32_t>(rows.size());
  std::string out = "PVS1";
  out.append(reinterpret_cast<const char*>(&count), sizeof count);
  for (const Row& row : rows) out.append(reinterpret_cast<const char*>(&row.star), sizeof row.star);
  if (!pv::writeFileAtomically(file, out)) throw std::runtime_error("cannot write " + file);
}
