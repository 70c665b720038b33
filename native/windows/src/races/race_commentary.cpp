#include "races/race_commentary.h"

#include <algorithm>

#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/commentary/race_link.h"
#include "ride/ride_hud.h"
#include "toolbox/rider_file.h"

namespace pvw {
namespace {

constexpr std::size_t mostWaiting = 4;

}  // namespace

const pv::commentary::Pack* RaceCommentary::pack() {
  if (!std::exchange(packRead_, true))
    pack_ = pv::commentary::loadPack(pv::joinPath(platform::exeDir(), "assets/commentary"));
  return pack_ ? &*pack_ : nullptr;
}

void RaceCommentary::beginRace(const std::string& rider) {
  rider_ = rider;
  engine_.reset();
  tried = false;
  savedLines_ = 0;
  waiting_.clear();
  shown_.reset();
}

bool RaceCommentary::start(pv::commentary::Setup setup) {
  const pv::commentary::Pack* lines = pack();
  if (!lines) return false;
  setup.heard = heard();
  engine_ = std::make_unique<pv::commentary::Engine>(std::move(setup), *lines);
  return true;
}

std::size_t RaceCommentary::lineCount() const {
  return pack_ ? pack_->lines.size() : 0;
}

void RaceCommentary::feed(const pv::races::RaceBots& race, std::optional<double> riderM, int peopleHome) {
  if (!engine_) return;
  const pv::commentary::Moment moment = pv::commentary::momentOf(race, riderM);
  for (const auto& line : engine_->update(race.clockS(), moment.positions, moment.states, moment.watts,
                                          moment.finishTimes, peopleHome)) {
    for (const auto& turn : line.turns) {
      const auto voice = pack_->voices.find(turn.voice);
      waiting_.push_back(
          {turn.voice, voice == pack_->voices.end() ? turn.voice : voice->second.name, turn.text});
    }
  }
  while (waiting_.size() > mostWaiting) waiting_.pop_front();

  constexpr std::size_t saveEvery = 5;
  const std::size_t spoken = engine_->speaker().history().size();
  if (spoken < savedLines_ + saveEvery && !(engine_->riderFinished() && spoken > savedLines_)) return;
  savedLines_ = spoken;
  saveHeard();
}

void RaceCommentary::show(HudRace& hud, double now, bool wanted) {
  if (shown_ && now >= shownUntil_) shown_.reset();
  if (!shown_ && !waiting_.empty()) {
    shown_ = std::move(waiting_.front());
    waiting_.pop_front();
    shownFrom_ = now;
    shownUntil_ = now + 2.4 + 0.055 * static_cast<double>(shown_->text.size());
  }
  if (!shown_ || !wanted) return;
  hud.commentaryKind = shown_->name;
  hud.commentary = shown_->text;
  hud.commentaryPlay = shown_->voice == "play";
  hud.commentaryAlpha = static_cast<float>(std::min({1.0, (now - shownFrom_) * 4, (shownUntil_ - now) * 2}));
}

// --- the two files ---

pv::commentary::HeardLines RaceCommentary::heard() const {
  if (folder.empty()) return {};
  return pv::commentary::readHeardLines(readRiderFileAt(pv::joinPath(folder, "commentary-heard.json")));
}

void RaceCommentary::saveHeard() {
  if (folder.empty() || !engine_) return;
  keepRiderFileAt(pv::joinPath(folder, "commentary-heard.json"),
                  pv::commentary::writeHeardLines(engine_->speaker().heard()).dump());
}

std::string RaceCommentary::tourFile(const std::string& rider) const {
  return pv::joinPath(folder, ownRiderFile("tour-history.json", rider));
}

void RaceCommentary::forgetRider(const std::string& rider) {
  if (!folder.empty()) (void)removeRiderFileAt(tourFile(rider));
}

std::vector<pv::commentary::TourHistoryStage> RaceCommentary::tourHistory() const {
  if (folder.empty()) return {};
  return pv::commentary::readTourHistory(readRiderFileAt(tourFile(rider_)));
}

void RaceCommentary::appendTourHistory(pv::commentary::TourHistoryStage stage) {
  if (folder.empty()) return;
  std::vector<pv::commentary::TourHistoryStage> stages = tourHistory();
  pv::commentary::addToHistory(stages, std::move(stage));
  keepRiderFileAt(tourFile(rider_), pv::commentary::writeTourHistory(stages).dump());
  saveHeard();
}

}  // namespace pvw
