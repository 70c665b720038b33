/*
 * Turns one activity of an online training log into a ride in the library's JSON form.
 * rideFromActivity turns away what isn't a usable cycling activity, works out the start and fills
 * a RideMetrics, with readPower and readHeart for the parts that not every activity has. Figures
 * the log leaves out are derived from others where possible. The order matters: moving time, FTP
 * and load must be in the metrics before readPower uses them.
 */
#include "pv/rides/log_activity.h"

#include <algorithm>
#include <cmath>

#include "pv/base/number.h"
#include "pv/tiles/tile_doc.h"
#include "pv/training/ride_metrics.h"
#include "pv/training/training_load.h"

namespace pv {
namespace {

double number(const Json& activity, const char* key) {
  // Missing, not a number and infinite all become 0, so callers take 0 as "not given" and test for
  // more than 0.
  const double value = activity[key].asNumber().value_or(0);
  return std::isfinite(value) ? value : 0;
}

std::string text(const Json& activity, const char* key) {
  return activity[key].asString().value_or("");
}

bool isCycling(const std::string& type) {
  // Finds "Ride" anywhere in the type, so "VirtualRide" passes as well. Case matters.
  return type.find("Ride") != type.npos || type == "Handcycle" || type == "Velomobile";
}

// Milliseconds since 1970.
std::optional<double> startOf(const Json& activity, UtcOffset offset) {
  const std::string exact = text(activity, "startUtc");
  // Only a time marked as UTC is taken as it is; without the Z, or when it can't be parsed, the
  // local start below decides.
  if (exact.ends_with('Z')) {
    if (const auto seconds = tile::parseIsoTime(exact)) return *seconds * 1000;
  }
  // The rider's own clock, read as if it were UTC.
  const auto local = tile::parseIsoTime(text(activity, "start").substr(0, 19) + "Z");
  if (!local) return {};
  const double ms = *local * 1000;
  // A first guess, with the offset looked up at a moment that may be hours off. Say +60 minutes
  // turns into +120 at 01:00 UTC: local 01:30 is looked up as 01:30 UTC, gets 120 and gives 23:30.
  // The second look-up, at 23:30, finds 60 and gives the right 00:30.
  const double first = ms - offset(toInt64(ms)) * 60000.0;
  return ms -
         offset(toInt64(first)) * 60000.0;  // the offset at that moment, which summer time may have changed
}

template <std::size_t Count>
void readZones(const Json& list, std::array<double, Count>& zones) {
  // Entries beyond the last zone are added to it: of eight values for seven zones, the eighth
  // joins the seventh. As it adds, the array has to start at zero.
  for (std::size_t i = 0; i < list.size(); ++i)
    zones[std::min(i, Count - 1)] += list.at(i).asNumber().value_or(0);
}

void readPower(const Json& activity, double power, RideMetrics& metrics) {
  // An intensity of 85 is read as 0.85, while 1.1 stays. Without one, 200 W at an FTP of 250 give
  // 0.8, and without an FTP it is 0.
  const double average = number(activity, "avgW"), intensity = number(activity, "intensity");
  metrics.hasPower = true;
  metrics.normalizedPowerW = power;
  metrics.avgPowerW = average > 0 ? average : power;
  metrics.maxPowerW = number(activity, "maxW");
  // Some say it in percent.
  metrics.intensityFactor = intensity > 3          ? intensity / 100
                            : intensity > 0        ? intensity
                            : metrics.ftpUsedW > 0 ? power / metrics.ftpUsedW
                                                   : 0;
  const double variability = number(activity, "vi"), work = number(activity, "kj");
  // Normalised over average power; without an average there is nothing to compare, and 1 stands
  // for an even ride.
  metrics.variabilityIndex = variability > 0 ? variability : average > 0 ? power / average : 1;
  // Watts times seconds are joules: 200 W over 3600 s are 720 kJ.
  metrics.workKj = work > 0 ? work : power * metrics.movingS / 1000;
  metrics.kjAboveFtp = number(activity, "kjAboveFtp");
  metrics.sweetSpotS = number(activity, "sweetSpotS");
  const Json zones = activity["zones"];
  // The count must match exactly, since the sums below rely on what each zone means: the first two
  // are low, the next two middle, the last three high.
  if (zones.size() == metrics.powerZoneS.size()) {
    readZones(zones, metrics.powerZoneS);
    const auto& z = metrics.powerZoneS;
    const DistributionResult spread = classifyDistribution(z[0] + z[1], z[2] + z[3], z[4] + z[5] + z[6]);
    const double index = number(activity, "pi");
    metrics.distributionClass = spread.distributionClass;
    metrics.polarizationIndex = index > 0 ? index : spread.polarizationIndex;
  }
  // A load from the log takes precedence. Only without one is it worked out from power and marked
  // as estimated.
  if (metrics.load > 0) return;
  metrics.estimated = true;
  metrics.load = intensityLoad(power, metrics.movingS, metrics.ftpUsedW);
}

void readHeart(const Json& activity, RideMetrics& metrics) {
  metrics.avgHeartRate = number(activity, "avgHr");
  metrics.hasHeartRate = metrics.avgHeartRate > 0;
  // Without an average the other heart figures aren't read either, and keep their defaults.
  if (!metrics.hasHeartRate) return;
  metrics.maxHeartRate = number(activity, "maxHr");
  metrics.trimp = number(activity, "trimp");
  metrics.hrLoad = number(activity, "hrLoad");
  // More zones than expected are accepted here, unlike for power, because readZones puts the
  // surplus into the last.
  if (const Json zones = activity["hrZones"]; zones.size() >= metrics.hrZoneS.size())
    readZones(zones, metrics.hrZoneS);
  metrics.powerHrRatio = number(activity, "phr");
  metrics.efficiencyFactor = number(activity, "ef");
  // Goes by the type and not by the value, as a decoupling of 0 is a real result.
  metrics.hasDecoupling = activity["decoupling"].type() == Json::Number;
  metrics.decouplingPct = number(activity, "decoupling");
}

}  // namespace

std::optional<Json> rideFromActivity(const Json& activity, UtcOffset offset) {
  const std::string id = text(activity, "id"), type = text(activity, "type");
  RideMetrics metrics;
  metrics.movingS = number(activity, "movingS");
  // Moving time is also what work and load are derived from, so an activity without any is turned
  // away.
  if (id.empty() || !isCycling(type) || metrics.movingS <= 0) return {};
  const std::optional<double> start = startOf(activity, offset);
  if (!start || *start <= 0) return {};

  metrics.valid = true;
  // Elapsed time can't be shorter than moving time, which also fills in when the log gives none.
  metrics.elapsedS = std::max(number(activity, "elapsedS"), metrics.movingS);
  metrics.coastingS = number(activity, "coastS");
  metrics.distanceM = number(activity, "distanceM");
  metrics.ascentM = number(activity, "ascentM");
  metrics.ftpUsedW = number(activity, "ftp");
  metrics.load = number(activity, "load");
  metrics.avgCadence = number(activity, "cadence");
  const double average = number(activity, "avgW"), normalised = number(activity, "npW");
  // With neither figure readPower is skipped, and the power source below becomes "none".
  if (const double power = normalised > 0 ? normalised : average; power > 0)
    readPower(activity, power, metrics);
  readHeart(activity, metrics);

  // Tells a power meter from computed watts; when the log doesn't say, the power counts as
  // estimated.
  const bool measured = activity["deviceWatts"].asBool().value_or(false);
  // The prefix marks where the ride came from: activity 12 becomes ride "icu-12", while _icu keeps
  // the bare 12.
  Json ride = Json::object()
                  .set("id", "icu-" + id)
                  .set("_icu", id)
                  .set("_icuType", type)
                  .set("name", activity["name"].asString().value_or("Ride"))
                  .set("started_at", std::round(*start))
                  .set("duration_s", metrics.movingS)
                  .set("distance_m", metrics.distanceM)
                  .set("ascent_m", metrics.ascentM)
                  .set("avg_power_w", average)
                  .set("max_power_w", number(activity, "maxW"))
                  .set("sources", Json::object()
                                      .set("power", !metrics.hasPower ? "none"
                                                    : measured        ? "sensor"
                                                                      : "estimated")
                                      .set("hr", metrics.hasHeartRate ? "sensor" : "none"))
                  .set("summary", Json::object().set("an", metrics.toJson()));
  // Heart rate and cadence are left out when unknown, so that a reader doesn't take 0 for a
  // measurement.
  if (metrics.hasHeartRate)
    ride.set("avg_hr_bpm", metrics.avgHeartRate).set("max_hr_bpm", metrics.maxHeartRate);
  if (metrics.avgCadence > 0) ride.set("avg_cadence_rpm", metrics.avgCadence);
  if (const std::string own = text(activity, "pelvantirId"); !own.empty()) ride.set("_pelvantir", own);
  return ride;
}

}  // namespace pv
