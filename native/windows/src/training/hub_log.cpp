/*
 * Gives most of the ride log's methods empty bodies, so calls to them change nothing. Only
 * installSamples acts: it turns on sample mode, keeps the screen's name, adds the sample plan for
 * "program" screens and then refreshes the workout rows.
 */
#include "training/hub_state.h"
#include "training/training_hub.h"

namespace pvw {

void TrainingHub::rebuildRideRows() {}
void TrainingHub::openRideDetail(const std::string&) {}
void TrainingHub::rideDetailStep() {}
void TrainingHub::deleteRide(const std::string&, std::int32_t) {}
void TrainingHub::exportRideFit(const std::string&) {}
void TrainingHub::writeFetchedFit() {}
void TrainingHub::showRideFile(const std::string&) {}
void TrainingHub::loadAnalytics() {}
void TrainingHub::startAnalysis() {}
void TrainingHub::buildCalendar() {}
void TrainingHub::installSamples(const std::string& screen, bool) {
  sampleMode = true;
  state_->sampleScreen = screen;
  if (screen.starts_with("program")) installSamplePlan();
  refreshWorkoutRows();
}

}  // namespace pvw
