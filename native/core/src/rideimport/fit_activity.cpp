#include "pv/rideimport/fit_activity.h"

#include <algorithm>

#include "pv/rides/fit.h"

namespace pv::rideimport {
namespace {

constexpr double endOf1989 = 631065600;  // where FIT begins to count
constexpr std::uint8_t timestampField = 253;

// What a file says about itself, apart from its records.
class Summary : public FitVisitor {
 public:
  std::optional<std::uint32_t> fileType, sport, subSport, sessionStart, firstRecord;
  bool hasDistance = false;

  bool visit(const FitMessage& message) override {
    const auto replace = [&](std::optional<std::uint32_t>& value, std::uint8_t field, std::uint8_t bytes) {
      if (const auto found = message.value(field, bytes)) value = found;
    };
    switch (message.global) {
      case 0:
        replace(fileType, 0, 1);
        break;
      case 12:  // sport; the session knows better
        if (!sport) replace(sport, 0, 1);
        if (!subSport) replace(subSport, 1, 1);
        break;
      case 18:
        replace(sport, 5, 1);
        replace(subSport, 6, 1);
        replace(sessionStart, 2, 4);
        break;
      case 20:
        if (!firstRecord) replace(firstRecord, timestampField, 4);
        hasDistance = hasDistance || message.value(5, 4);
        break;
      default:
        break;
    }
    return true;
  }
};

const char* fitSportName(std::uint32_t sport) {
  static constexpr struct {
    std::uint32_t sport;
    const char* name;
  } names[] = {{0, "Workout"},
               {1, "Run"},
               {3, "Transition"},
               {4, "Fitness"},
               {5, "Swim"},
               {6, "Basketball"},
               {7, "Soccer"},
               {8, "Tennis"},
               {10, "Training"},
               {11, "Walk"},
               {12, "Ski"},
               {13, "Alpine ski"},
               {14, "Snowboard"},
               {15, "Rowing"},
               {16, "Mountaineering"},
               {17, "Hike"},
               {18, "Multisport"},
               {19, "Paddle"},
               {37, "Stand-up paddle"},
               {41, "Kayak"},
               {43, "Snowshoe"},
               {53, "Inline skate"}};
  const auto* row = std::ranges::find(names, sport, [](const auto& entry) { return entry.sport; });
  return row == std::end(names) ? "Another sport" : row->name;
}

// Some devices record how fast, but not how far.
void fillDistances(std::vector<RideSample>& samples) {
  constexpr double longestGapS = 10;
  double distance = 0;
  for (std::size_t i = 1; i < samples.size(); ++i) {
    const double seconds = samples[i].t - samples[i - 1].t;
    if (seconds > 0 && seconds <= longestGapS) distance += seconds * samples[i].speed;
    samples[i].distance = distance;
  }
}

}  // namespace

ParsedActivity readFitActivity(std::span<const unsigned char> bytes) {
  constexpr std::uint32_t activityFile = 4, cycling = 2, eBiking = 21, virtualActivity = 58,
                          indoorCycling = 6;
  Summary summary;
  std::string error;
  const bool sound = walkFit(bytes, summary, error);
  if (summary.fileType.value_or(activityFile) != activityFile) throw Failure(notActivity);
  if (!sound) throw Failure(error);

  ParsedActivity activity;
  if (summary.sport) {
    const bool isRide = *summary.sport == cycling || *summary.sport == eBiking;
    activity.kind = isRide ? ActivityKind::Cycling : ActivityKind::OtherSport;
    if (!isRide) activity.sport = fitSportName(*summary.sport);
  }
  activity.isVirtual = summary.subSport == virtualActivity || summary.subSport == indoorCycling;

  std::optional<std::vector<RideSample>> samples = rideSamplesFromFit(bytes, error);
  if (!samples) throw Failure(error);
  const std::optional<std::uint32_t> start = summary.firstRecord ? summary.firstRecord : summary.sessionStart;
  if (!start) throw Failure("It has no recorded data.");
  activity.startS = *start + endOf1989;
  activity.samples = std::move(*samples);
  if (!summary.hasDistance) fillDistances(activity.samples);
  return activity;
}

}  // namespace pv::rideimport
