// For weeks a rider rides a series, its stages as one long road, and a tour on the same roads. By chance he breaks off,
// goes on, begins anew, rolls on over a joint, turns his PC off. The pages must always tell what he has ridden.
#include "played_days.h"
#include "program/world_change.h"
#include "ui/ui_numbers.h"

namespace {

using pv::formatString;

// What the server publishes, with the roads of its first tour. All stages are the same short world.
constexpr const char* files[][2] = {
    {"catalog.json", R"({"format": "pelvantir-catalog/1", "worlds": [
        {"id": "marl-valley-1"}, {"id": "marl-valley-2"}, {"id": "home"},
        {"id": "six-gap-choestoe", "stages": ["marl-valley-1", "marl-valley-2", "home"]}]})"},
    {"collections/index.json", R"({"format": "pelvantir-collections/1", "collections": [
        {"id": "series", "url": "/worlds/collections/series.json"}]})"},
    {"collections/series.json", R"({"format": "pelvantir-collection/1", "id": "series", "stages": [
        {"id": "1", "world": "marl-valley-1", "state": "published", "distanceM": 1200, "next": "2"},
        {"id": "2", "world": "marl-valley-2", "state": "published", "distanceM": 1200, "next": "3"},
        {"id": "3", "world": "home", "state": "published", "distanceM": 1200, "next": "1"}]})"}};
constexpr const char* roads[] = {"marl-valley-1", "marl-valley-2", "home", "six-gap-choestoe"};
constexpr std::size_t stages = 3, allOfThem = 3, tour[] = {0, allOfThem, 1};
constexpr double stageM = 1200, noTime = 9999, nearM = 200;  // so near its end a stage is done

class JourneyWeeks : support::PlayedDays {
 public:
  explicit JourneyWeeks(unsigned seed) : PlayedDays(seed, 1'800'000'000'000) {
    const std::string worlds = home_.file("worlds/");
    support::run(support::programFolder() + "/worldgen --short --world sample-pass --out " + worlds + "home");
    support::run("cd " + worlds + "; ln -s home marl-valley-1; ln -s home marl-valley-2; mkdir collections");
    for (const auto& [name, text] : files) EXPECT_TRUE(pv::writeFile(worlds + name, std::string(text)));
    start();
    app().rider.signUp("ada@example.org", "long enough", "Ada", [](const pvw::Outcome&) {});
    EXPECT_TRUE(comes([&] { return app().rider.signedIn(); }));
  }

  void day() {
    trail_ += formatString("\n  day %d:", ++days_);
    useTrainer(200 + static_cast<int>(pick(200)));
    pick(3) == 0 ? rideTour() : rideSeries();
    SCOPED_TRACE(trail_);
    checkTour();
    checkSeries();
    clock_.pass(20 * 3600);
  }

 private:
  // Where the page says, or a road from its beginning. He never stops where a metre more or less changes anything.
  void rideSeries() {
    const bool goesOn = days_ > 1 && pick(2) == 0;
    const std::size_t road = goesOn ? next_ : pick(std::size(roads));
    goesOn ? program_->click(proposal()) : pvw::startRide(app(), {.road = roads[road]});
    const double fromM = goesOn ? nextM_ : 0;
    ride(road, fromM, fromM + (fromM > 0 ? 100 : 225) + 100 * static_cast<double>(pick(12)));
  }
  void rideTour() {
    checkTour();
    if (results_.size() == std::size(tour)) {
      program_->click("Start again");
      program_->click("Sure?");
      results_.clear();
      checkTour();
    }
    const std::size_t road = tour[results_.size()];
    const double lengthM = road == allOfThem ? stages * stageM : stageM;
    program_->click(formatString("Ride stage %zu", results_.size() + 1) + (road == allOfThem ? " · TT" : ""));
    program_->click("Ride the stage");
    const bool breaksOff = pick(3) == 0;
    const double seconds = ride(road, 0, breaksOff ? lengthM / 2 + 25 : lengthM + 10);
    if (!breaksOff) results_.push_back(seconds);
  }

  // Metres from the beginning of the road's first stage. Answers when he came over the last line.
  double ride(std::size_t road, double fromM, double toM) {
    trail_ += formatString(" %s from %.0f to %.0f m", roads[road], fromM, toM);
    EXPECT_TRUE(comes([&] { return app().run.phase == pvw::Phase::riding; })) << program_->canvas->texts();
    double atM = app().rideState.distanceM, seconds = 0, lineS = 0;
    EXPECT_NEAR(atM, fromM, 20) << trail_;
    std::size_t stage = road % stages;
    while (atM < toM && app().run.phase == pvw::Phase::riding) {
      pass(turnS);
      if (app().rideState.hold) continue;  // until the next stage is there
      seconds += turnS;
      atM += app().rideState.speedKmh / 3.6 * turnS;
      if (atM < stageM) continue;
      hasRidden(stage, stageM, fromM == 0 ? seconds - lineS : noTime);
      stage = (stage + 1) % stages;
      atM -= stageM, toM -= stageM, fromM = 0, lineS = seconds;
    }
    hasRidden(stage, atM, noTime);
    if (pick(3) == 0) {
      turnOffAndOn();
    } else {
      if (pick(4) > 0) app().ui.post({.kind = pvw::Action::SaveRide}), trail_ += " and saved";
      app().ui.post({.kind = pvw::Action::EndRide});
      pass(1);
    }
    return lineS;
  }
  void hasRidden(std::size_t stage, double toM, double seconds) {
    bestS_[stage] = std::min(bestS_[stage], seconds);
    riddenM_[stage] = std::max(riddenM_[stage], toM > stageM - nearM ? stageM : toM);
    if (toM > stageM - nearM) {
      ++times_[stage], next_ = ahead_ = (stage + 1) % stages;
      const int* open = std::ranges::find(times_, 0);
      if (times_[next_] > 0 && open != std::end(times_)) next_ = static_cast<std::size_t>(open - times_);
      const bool begun = times_[next_] == 0 && riddenM_[next_] > nearM;
      nextM_ = begun ? riddenM_[next_] : 0;
    } else if (toM > nearM && times_[stage] == 0 && (stage != ahead_ || toM >= riddenM_[stage])) {
      next_ = stage, nextM_ = toM, ahead_ = stages;
    }
  }

  std::string proposal() const {
    return nextM_ > 0 ? formatString("Resume: stage %zu at %.1f km", next_ + 1, nextM_ / 1000)
                      : formatString("Next: stage %zu, ", next_ + 1);
  }
  void checkSeries() {
    const std::vector<pvw::CollectionView>& series = app().journeys.service.view.list;
    ASSERT_TRUE(comes([&] { return !series.empty(); }));
    app().ui.goHome();
    app().ui.open(pvw::Page::Journey, "series");
    EXPECT_TRUE(comes([&] { return program_->shows(proposal()); })) << program_->canvas->texts();
    for (std::size_t i = 0; i < stages; ++i) {
      const pvw::StageView& stage = series[0].stages[i];
      EXPECT_EQ(stage.completions, times_[i]) << i + 1;
      EXPECT_NEAR(stage.riddenM, riddenM_[i], 20) << i + 1;
      EXPECT_NEAR(stage.bestTimeS.value_or(noTime), bestS_[i], 2) << i + 1;
    }
  }
  void checkTour() {
    app().ui.post({.kind = pvw::Action::Tour, .text = "open", .text2 = "t-first"});
    app().ui.openSheet(pvw::Sheet::TourDetail);
    const pvw::SocialTours& tours = app().socialScreens.state.tours;
    ASSERT_TRUE(comes([&] { return !tours.resultWaits && tours.open.results.size() == results_.size(); }));
    for (std::size_t i = 0; i < results_.size(); ++i) {
      const pv::social::TourResult& result = tours.open.results[i];
      const auto isPlaced = [&](const pv::tours::StageRider& one) {
        return one.place < result.place ? one.timeS <= result.timeS : one.timeS >= result.timeS;
      };
      EXPECT_NEAR(result.timeS, results_[i], 1) << i + 1;
      EXPECT_TRUE(std::ranges::all_of(result.field->riders, isPlaced)) << i + 1;
    }
  }

  double riddenM_[stages] = {}, bestS_[stages] = {noTime, noTime, noTime};
  int times_[stages] = {};
  std::size_t next_ = 0;  // the stage to go on with
  double nextM_ = 0;
  std::size_t ahead_ = stages;   // behind the one he has finished: some metres there lose no place further on
  std::vector<double> results_;  // of the tour, in seconds
};

TEST(journey_weeks, eachDayIsToldRightly) {
  for (const unsigned seed : support::seeds(1)) {
    if (HasFailure()) break;
    SCOPED_TRACE("seed " + std::to_string(seed));
    JourneyWeeks weeks(seed);
    for (int day = 0; day < 14 && !HasFailure(); ++day) weeks.day();
  }
}

}  // namespace
