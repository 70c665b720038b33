/*
 * Stores the figures of a ride under short JSON keys and reads them back. The power and heart rate
 * groups are written only if the ride has them, and fromJson recognises them by "np" and "ah", so
 * the two functions have to change together. Numbers are mostly rounded on the way out, so a ride
 * read back is close to the first one but not always equal.
 */
#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/training/ride_metrics.h"

namespace pv {
namespace {

// One decimal is enough for watts, metres and loads: 247.36 becomes 247.4.
double tenths(double value) {
  return std::round(value * 10) / 10;
}
// Ratios near 1 need more places, as 0.847 would become 0.8 with one.
double thousandths(double value) {
  return std::round(value * 1000) / 1000;
}

// A service may tell the figures of a ride and not its zones: those are unknown, not empty.
template <std::size_t N>
bool hasZones(const std::array<double, N>& zones) {
  return std::ranges::any_of(zones, [](double seconds) { return seconds > 0; });
}

template <std::size_t N>
Json zonesToJson(const std::array<double, N>& zones) {
  Json list = Json::array();
  for (const double seconds : zones) list.push(seconds);
  return list;
}

template <std::size_t N>
void readZones(const Json& list, std::array<double, N>& zones) {
  // A list of another length leaves the zones as they were, since its positions wouldn't mean the
  // same zones.
  if (list.size() != N) return;
  for (std::size_t i = 0; i < N; ++i) zones[i] = list.at(i).asNumber().value_or(0);
}

}  // namespace

Json RideMetrics::toJson() const {
  Json out = Json::object();
  // fromJson refuses a document without "v" equal to 1 or without "mov", so both are written for
  // every ride.
  out.set("v", 1).set("ftp", tenths(ftpUsedW)).set("mov", movingS).set("ela", elapsedS);
  out.set("coast", coastingS).set("dist", tenths(distanceM)).set("asc", tenths(ascentM));
  out.set("load", tenths(load));
  if (estimated) out.set("est", true);
  if (hasPower) {
    out.set("ap", tenths(avgPowerW)).set("mp", tenths(maxPowerW)).set("np", tenths(normalizedPowerW));
    out.set("if", thousandths(intensityFactor)).set("vi", thousandths(variabilityIndex));
    out.set("kj", tenths(workKj)).set("kjFtp", tenths(kjAboveFtp));
    if (hasZones(powerZoneS)) out.set("pz", zonesToJson(powerZoneS));
    out.set("ss", sweetSpotS);
    // Each point is a pair of duration and watts, the shape that fromJson checks for.
    Json curve = Json::array();
    for (const PowerCurvePoint& point : powerCurve)
      curve.push(Json::array().push(point.durationS).push(tenths(point.watts)));
    out.set("curve", curve).set("eftp", tenths(eftpW));
    // The class and the index come from the zones, so they are left out along with them.
    if (hasZones(powerZoneS)) out.set("cls", distributionClass).set("pi", thousandths(polarizationIndex));
  }
  if (hasHeartRate) {
    out.set("ah", tenths(avgHeartRate)).set("mh", maxHeartRate);
    if (hasZones(hrZoneS)) out.set("hz", zonesToJson(hrZoneS));
    out.set("trimp", tenths(trimp)).set("hrLoad", tenths(hrLoad));
    // These ratios need both power and heart rate.
    if (hasPower) out.set("phr", thousandths(powerHrRatio)).set("ef", thousandths(efficiencyFactor));
    // The key itself carries hasDecoupling, so a decoupling of 0 is written and stays different
    // from an unknown one.
    if (hasPower && hasDecoupling) out.set("dec", tenths(decouplingPct));
  }
  if (avgCadence > 0) out.set("cad", tenths(avgCadence));
  return out;
}

std::optional<RideMetrics> RideMetrics::fromJson(const Json& value) {
  // Asks only whether "mov" is a number, so a moving time of 0 is accepted.
  if (value.type() != Json::Object || value["v"].asNumber() != 1 || !value["mov"].asNumber())
    return std::nullopt;
  const auto number = [&value](const char* key) { return value[key].asNumber().value_or(0); };
  RideMetrics m;
  m.valid = true;
  m.movingS = number("mov");
  // Without an elapsed time the ride counts as one without stops.
  m.elapsedS = value["ela"].asNumber().value_or(m.movingS);
  m.coastingS = number("coast");
  m.distanceM = number("dist");
  m.ascentM = number("asc");
  m.ftpUsedW = number("ftp");
  m.load = number("load");
  m.estimated = value["est"].asBool().value_or(false);
  // "np" marks the whole power group; without it, the other power keys aren't read.
  if (value["np"].asNumber()) {
    m.hasPower = true;
    m.normalizedPowerW = number("np");
    m.avgPowerW = number("ap");
    m.maxPowerW = number("mp");
    m.intensityFactor = number("if");
    m.variabilityIndex = number("vi");
    m.workKj = number("kj");
    m.kjAboveFtp = number("kjFtp");
    readZones(value["pz"], m.powerZoneS);
    m.sweetSpotS = number("ss");
    m.eftpW = number("eftp");
    m.distributionClass = jsonStringOr(value["cls"], "");
    m.polarizationIndex = number("pi");
    // The power load has no key of its own, because load holds the same number for rides with
    // power. The heart rate load can differ from load and is stored separately.
    m.powerLoad = m.load;
    for (const Json& point : value["curve"].items())
      if (point.size() == 2)
        m.powerCurve.push_back(
            {toInt32(point.at(0).asNumber().value_or(0)), point.at(1).asNumber().value_or(0)});
  }
  if (value["ah"].asNumber()) {
    m.hasHeartRate = true;
    m.avgHeartRate = number("ah");
    m.maxHeartRate = number("mh");
    m.trimp = number("trimp");
    m.hrLoad = number("hrLoad");
    readZones(value["hz"], m.hrZoneS);
    m.powerHrRatio = number("phr");
    m.efficiencyFactor = number("ef");
    // Must be read from the presence of the key, because the number falls back to 0.
    m.hasDecoupling = value["dec"].asNumber().has_value();
    m.decouplingPct = number("dec");
  }
  // A missing cadence reads as 0, the value for which toJson leaves the key out.
  m.avgCadence = number("cad");
  return m;
}

}  // namespace pv
