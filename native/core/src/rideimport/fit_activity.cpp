#include "pv/rideimport/fit_activity.h"

#include <algorithm>

#include "pv/rides/fit.h"
#include "way.h"

namespace pv::rideimport {
namespace {

constexpr double endOf1989 = 631065600;  // where FIT begins to count
constexpr std::uint8_t timestampField = 253;

// One sport of a file, in seconds since the end of 1989.
struct Session {
  std::optional<std::uint32_t> sport, start, end;
};

bool isCycling(std::uint32_t sport) {
  constexpr std::uint32_t cycling = 2, eBiking = 21;
  return sport == cycling || sport == eBiking;
}

// What a file says about itself, apart from its records.
class Summary : public FitVisitor {
 public:
  std::optional<std::uint32_t> fileType, sport, subSport, sessionStart, firstRecord;
  std::vector<Session> sessions;

  bool visit(const FitMessage& message) override {
    const auto replace = [&](std::optional<std::uint32_t>& value, std::uint8_t field, std::uint8_t bytes) {
      if (const auto found = message.value(field, bytes)) value = found;
    };
    knowsTime_ |= message.value(timestampField, 4).has_value();
    switch (message.global) {
      case 0:
        replace(fileType, 0, 1);
        break;
      case 12:  // sport; the session knows better
        if (!sport) replace(sport, 0, 1);
        if (!subSport) replace(subSport, 1, 1);
        break;
      case 18:
        takeSession(message);
        replace(sessionStart, 2, 4);
        break;
      case 20:
        if (!firstRecord && knowsTime_) firstRecord = message.time;
        break;
      default:
        break;
    }
    return true;
  }

  bool hasOtherSports() const {
    return std::ranges::any_of(sessions,
                               [](const Session& one) { return one.sport && !isCycling(*one.sport); });
  }

 private:
  // The last one tells what the whole file is, but no other sport takes a ride away.
  void takeSession(const FitMessage& message) {
    constexpr std::uint8_t elapsedField = 7;
    const Session session = {message.value(5, 1), message.value(2, 4), endOf(message, elapsedField)};
    const bool rode =
        std::ranges::any_of(sessions, [](const Session& one) { return one.sport && isCycling(*one.sport); });
    sessions.push_back(session);
    if (rode && session.sport && !isCycling(*session.sport)) return;
    if (session.sport) sport = session.sport;
    if (const auto found = message.value(6, 1)) subSport = found;
  }

  static std::optional<std::uint32_t> endOf(const FitMessage& message, std::uint8_t elapsedField) {
    const auto start = message.value(2, 4), elapsedMs = message.value(elapsedField, 4);
    return start && elapsedMs ? std::optional(*start + *elapsedMs / 1000) : message.value(timestampField, 4);
  }

  bool knowsTime_ = false;  // the five bits in a record's header say nothing without one that is whole
};

const char* fitSportName(std::uint32_t sport) {
  static constexpr struct {
    std::uint32_t sport;
    const char* name;
  } names[] = {{0, "Workout"},       {1, "Run"},         {3, "Transition"},
               {4, "Fitness"},       {5, "Swim"},        {6, "Basketball"},
               {7, "Soccer"},        {8, "Tennis"},      {10, "Training"},
               {11, "Walk"},         {12, "Ski"},        {13, "Alpine ski"},
               {14, "Snowboard"},    {15, "Rowing"},     {16, "Mountaineering"},
               {17, "Hike"},         {18, "Multisport"}, {19, "Paddle"},
               {30, "Inline skate"}, {35, "Snowshoe"},   {37, "Stand-up paddle"},
               {41, "Kayak"},        {43, "Windsurf"},   {53, "Dive"}};
  const auto* row = std::ranges::find(names, sport, [](const auto& entry) { return entry.sport; });
  return row == std::end(names) ? "Another sport" : row->name;
}

// Some devices record where or how fast, but not how far.
void fillDistances(const FitActivity& records, std::vector<RideSample>& samples) {
  constexpr double longestGapS = 10;
  const bool hasPlaces =
      std::ranges::any_of(records, [](const FitSample& s) { return s.latitude && s.longitude; });
  double distance = 0;
  const FitSample* place = nullptr;  // the last one that was known
  for (std::size_t i = 0; i < samples.size(); ++i) {
    const FitSample& record = records[i];
    if (!hasPlaces) {
      const double seconds = i > 0 ? record.t - records[i - 1].t : 0;
      if (seconds > 0 && seconds <= longestGapS) distance += seconds * record.speed;
    } else if (record.latitude && record.longitude) {
      if (place)
        distance += wayM({*place->latitude, *place->longitude}, {*record.latitude, *record.longitude},
                         record.t - place->t);
      place = &record;
    }
    samples[i].distance = distance;
  }
}

// Of a triathlon the ride. startS: of the first sample, in seconds since the end of 1989.
void keepCycling(const std::vector<Session>& sessions, double& startS, std::vector<RideSample>& samples) {
  const auto ridden = [&](const RideSample& sample) {
    const double at = startS + sample.t;
    return std::ranges::any_of(sessions, [at](const Session& session) {
      return session.sport && isCycling(*session.sport) && at >= session.start.value_or(0) &&
             (!session.end || at < *session.end);
    });
  };
  std::vector<RideSample> kept;
  double elsewhereM = 0, lastM = 0;
  bool inside = false;
  for (const RideSample& sample : samples) {
    const bool rode = ridden(sample);
    if (rode) {
      if (!inside) elsewhereM += sample.distance - lastM;
      kept.push_back(sample);
      kept.back().distance -= elsewhereM;
      lastM = sample.distance;
    }
    inside = rode;
  }
  if (kept.empty()) return;  // its sessions say nothing of their times
  const double firstS = kept.front().t;
  for (RideSample& sample : kept) sample.t -= firstS;
  startS += firstS;
  samples = std::move(kept);
}

}  // namespace

ParsedActivity readFitActivity(std::span<const unsigned char> bytes) {
  constexpr std::uint32_t activityFile = 4, virtualActivity = 58, indoorCycling = 6;
  Summary summary;
  std::string error;
  const bool sound = walkFit(bytes, summary, error);
  if (summary.fileType.value_or(activityFile) != activityFile) throw Failure(notActivity);
  if (!sound) throw Failure(error);

  ParsedActivity activity;
  if (summary.sport) {
    const bool isRide = isCycling(*summary.sport);
    activity.kind = isRide ? ActivityKind::Cycling : ActivityKind::OtherSport;
    if (!isRide) activity.sport = fitSportName(*summary.sport);
  }
  activity.isVirtual = summary.subSport == virtualActivity || summary.subSport == indoorCycling;

  const std::optional<FitActivity> records = decodeFitActivity(bytes, error);
  if (!records) throw Failure(error);
  const std::optional<std::uint32_t> start = summary.firstRecord ? summary.firstRecord : summary.sessionStart;
  if (!start) throw Failure("It has no recorded data.");
  double startS = *start;
  activity.samples = rideSamples(*records);
  if (std::ranges::none_of(*records, &FitSample::hasDistance)) fillDistances(*records, activity.samples);
  if (activity.kind == ActivityKind::Cycling && summary.hasOtherSports())
    keepCycling(summary.sessions, startS, activity.samples);
  activity.startS = startS + endOf1989;
  mendSamples(activity.samples);
  return activity;
}

std::vector<ParsedActivity> readFitActivities(std::span<const unsigned char> bytes) {
  std::vector<ParsedActivity> activities;
  std::string refusal;
  for (const auto file : fitFilesIn(bytes)) {
    try {
      activities.push_back(readFitActivity(file));
    } catch (const Failure& failure) {
      if (refusal.empty() || refusal == notActivity) refusal = failure.what();
    }
  }
  if (activities.empty()) throw Failure(refusal);
  return activities;
}

}  // namespace pv::rideimport
