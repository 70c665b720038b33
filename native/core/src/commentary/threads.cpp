/*
 * Opens stories and chooses, each time speak() is called, who may talk. News waits in pending_; a
 * story that was told may be asked about, and the thread then sits in awaiting_ until its answer
 * is due. Answers, news, questions and filler compete in that order, except that urgent news goes
 * before an answer. A thread records its progress in saidAt, questionAt and answerAt, which the
 * code that ends stories reads too. Pauses are measured from the speaker's last line.
 */
#include <algorithm>

#include "pv/commentary/engine.h"

// Stories, and who may speak when. Times are seconds.
namespace pv::commentary {
namespace {

constexpr std::size_t mostOpen = 3;
constexpr double pauseBeforeUrgent = 4, pauseBeforeNormal = 10, pauseBeforeAnswer = 3,
                 pauseBeforeQuestion = 7;
constexpr double answerAfter = 4, answerPatience = 20;
constexpr double questionsApart = 150, afterAnyAnswer = 240;

}  // namespace

// Takes a thread whose kind, subject and members are already set, since the start position and the
// missing rider are worked out from them. The returned pointer is shared, so a pending line or
// awaiting_ can keep a thread alive after it has left threads_.
Engine::ThreadPtr Engine::openThread(Thread thread) {
  std::vector<ThreadPtr> open;
  for (const ThreadPtr& other : threads_) {
    if (!other->closed) open.push_back(other);
  }
  if (open.size() >= mostOpen) {
    // Room is made by giving up what listeners would miss least: first a story not yet told, then
    // one never asked about, and otherwise the oldest. It closes without an ending.
    auto least = std::find_if(open.begin(), open.end(), [](const ThreadPtr& t) { return t->saidAt < 0; });
    if (least == open.end())
      least = std::find_if(open.begin(), open.end(), [](const ThreadPtr& t) { return t->questionAt == -1; });
    (least == open.end() ? open.front() : *least)->closed = true;
  }
  if (const auto position = now_.positionOf(thread.subject)) thread.startM = *position;
  if (thread.kind == "break" || thread.kind == "solo" || thread.kind == "me-break") findMissingRider(thread);
  threads_.push_back(std::make_shared<Thread>(std::move(thread)));
  std::erase_if(threads_, [](const ThreadPtr& t) { return t->closed; });
  return threads_.back();
}

// The one whom everybody would have expected in the break.
void Engine::findMissingRider(Thread& thread) const {
  const auto isIn = [&](int rider) {
    return std::find(thread.members.begin(), thread.members.end(), rider) != thread.members.end();
  };
  const auto missing = [&](int rider, const char* kind) {
    thread.missingRider = rider;
    thread.missingKind = kind;
  };
  if (setup_.tour) {
    const auto leader = setup_.tour->leaders.find("gc");
    if (leader != setup_.tour->leaders.end() && leader->second >= 0 && leader->second != me_ &&
        !isIn(leader->second)) {
      return missing(leader->second, "leader");
    }
  }
  int strongest = -1;
  for (int rider = 0; rider < riderCount_; ++rider) {
    const RiderInfo* info = infoOf(rider);
    if (info && info->kg > 0 && !isIn(rider) && (strongest < 0 || info->wkg() > infoOf(strongest)->wkg()))
      strongest = rider;
  }
  if (strongest >= 0) return missing(strongest, "strongest");
  for (int rider = 0; rider < riderCount_; ++rider) {
    const RiderInfo* info = infoOf(rider);
    if (info && info->archetype == "sprinter" && !isIn(rider)) return missing(rider, "sprinter");
  }
}

// At most one line a second.
std::vector<Utterance> Engine::speak() {
  // Old news goes before anything is chosen, so a stale line can't win by its urgency.
  std::erase_if(pending_, [&](const Pending& line) { return now_.time - line.at > line.maxWait; });
  if (awaiting_ && now_.time - answerDue_ > answerPatience) {
    // The mark -2 means asked in vain. ask() wants exactly -1, so this story isn't asked about
    // again. With the answer due 4 seconds after the question, it is given up after 24.
    awaiting_->questionAt = -2;
    awaiting_.reset();
  }
  const bool urgent =
      std::any_of(pending_.begin(), pending_.end(), [](const Pending& line) { return line.urgency <= 1; });
  const bool answerNow = awaiting_ && now_.time >= answerDue_ &&
                         now_.time - speaker_.lastLineTime >= pauseBeforeAnswer && !urgent;
  // When an answer is due but something urgent waits, the news is tried and the answer keeps its
  // place for a later second.
  std::optional<Utterance> said = answerNow ? answer() : sayPending();
  // Evaluated afresh before each step, so a question just asked also rules out filler. News that
  // still waits for its pause holds both back.
  const auto quiet = [&] { return !said && pending_.empty() && !awaiting_; };
  if (quiet()) said = ask();
  if (quiet()) said = fill();
  std::vector<Utterance> lines;
  if (said) lines.push_back(std::move(*said));
  return lines;
}

void Engine::restartFiller() {
  // Between 150 and 270 seconds; a draw of 0.5 gives 210. The variation keeps filler from coming
  // at a regular beat.
  fillerGap_ = 150 + 120 * speaker_.draw();
}

std::optional<Utterance> Engine::answer() {
  // The thread is taken out before anything is said, so an answer for which no line fits is
  // dropped and not tried every second.
  const ThreadPtr thread = std::exchange(awaiting_, nullptr);
  const Facts facts = threadFacts(*thread);
  // The voice that asked may not begin the answer.
  auto said = speaker_.say(now_.time, "a." + thread->kind, threadWords(*thread), facts,
                           {.notFirst = thread->questionVoice});
  if (!said) return {};
  // The answer is also the starting point for Engine::followBreak(): its first check comes at the
  // earliest 150 seconds later and compares with this margin.
  thread->answerAt = thread->lastCheckAt = now_.time;
  thread->lastMargin = numberOf(facts, "ruleMargin");
  restartFiller();
  return said;
}

std::optional<Utterance> Engine::sayPending() {
  if (pending_.empty()) return {};
  // Among equals min_element returns the first, so news of the same urgency is told in the order
  // it came.
  const auto best =
      std::min_element(pending_.begin(), pending_.end(),
                       [](const Pending& a, const Pending& b) { return a.urgency < b.urgency; });
  if (now_.time - speaker_.lastLineTime < (best->urgency <= 1 ? pauseBeforeUrgent : pauseBeforeNormal))
    return {};
  // Moved out before the erase, which ends the life of the element that best points to. If no line
  // fits, the news is lost and not put back.
  const Pending line = std::move(*best);
  pending_.erase(best);
  auto said = speaker_.say(now_.time, line.topic, line.words, line.facts);
  if (!said) return {};
  lastEventLineAt_ = now_.time;
  // Only now does the story count as told, which allows a question about it and an ending.
  if (line.thread) line.thread->saidAt = now_.time;
  restartFiller();
  return said;
}

// One voice asks the other about a story that was just told.
std::optional<Utterance> Engine::ask() {
  const double now = now_.time;
  // A recent answer blocks questions about every story, but only while its own thread is still
  // open.
  const auto justAnswered = [&](const ThreadPtr& t) {
    return !t->closed && t->answerAt >= 0 && now - t->answerAt < afterAnyAnswer;
  };
  if (anyFinished() || !now_.leaderM || setup_.route.lengthM - *now_.leaderM < 1500 ||
      now - speaker_.lastLineTime < pauseBeforeQuestion || now - lastQuestionAt_ < questionsApart ||
      std::any_of(threads_.begin(), threads_.end(), justAnswered)) {
    return {};
  }
  // The newest story comes first. It must have been told 8 to 90 seconds ago: time to sink in, but
  // not long enough to be forgotten.
  for (auto it = threads_.rbegin(); it != threads_.rend(); ++it) {
    Thread& thread = **it;
    if (thread.closed || thread.questionAt != -1 || thread.saidAt < 0 || now - thread.saidAt < 8 ||
        now - thread.saidAt > 90)
      continue;
    const Words words = threadWords(thread);
    const Facts facts = threadFacts(thread);
    const std::vector<const Line*> answers = speaker_.candidates("a." + thread.kind, words, facts);
    // One time in four colour is tried first as the one who asks, otherwise play; the second voice
    // is the fallback.
    const bool colourFirst = speaker_.draw() < 0.25;
    for (const std::string voice : {colourFirst ? "colour" : "play", colourFirst ? "play" : "colour"}) {
      // Nobody asks what the other can't answer.
      const auto isTheOthers = [&](const Line* line) { return line->turns.front().voice != voice; };
      if (std::none_of(answers.begin(), answers.end(), isTheOthers)) continue;
      auto said = speaker_.say(now, "q." + thread.kind, words, facts, {.notFirst = {}, .last = voice});
      if (!said) continue;
      // Set only once a question was really spoken, so a story for which none fitted can be tried
      // again.
      thread.questionAt = lastQuestionAt_ = now;
      thread.questionVoice = said->turns.back().voice;
      awaiting_ = *it;
      answerDue_ = now + answerAfter;
      restartFiller();
      return said;
    }
  }
  return {};
}

// Something about the road, a rider or the tour, when nothing has happened for long.
std::optional<Utterance> Engine::fill() {
  const double now = now_.time;
  // Filler needs a long silence, and also 25 seconds since the last news.
  if (!startSaid_ || meFinished_ || now - speaker_.lastLineTime < fillerGap_ || now - lastEventLineAt_ < 25)
    return {};
  std::vector<std::string> topics;
  if (now - lastBanterAt_ >= 900 && now > 240 && speaker_.draw() < 0.25) topics.push_back("banter");
  std::vector<std::string> ambient = {"terrain", "road", "standings", "history", "rider", "tactics", "race"};
  speaker_.shuffleList(ambient);
  // The last topic moves to the end of the list, so it is repeated only if nothing else has a
  // line.
  std::erase(ambient, lastFillerTopic_);
  topics.insert(topics.end(), ambient.begin(), ambient.end());
  if (!lastFillerTopic_.empty()) topics.push_back(lastFillerTopic_);
  if (anyFinished()) {
    // After the first finisher the road ahead no longer matters, and the list built above is
    // replaced. The swap lets the two topics take turns.
    topics = {"after", "standings"};
    if (lastFillerTopic_ == "after") std::swap(topics[0], topics[1]);
  }
  std::optional<Utterance> said;
  for (const std::string& topic : topics) {
    Words words = now_.words;
    Facts facts = now_.facts;
    if (topic == "rider") {
      const int rider = riderToFeature();
      if (rider < 0) continue;
      merge(words, riderWords(rider));
      merge(facts, riderFacts(rider));
    }
    said = speaker_.say(now, topic, words, facts);
    if (!said) continue;
    lastFillerTopic_ = topic;
    if (topic == "banter") lastBanterAt_ = now;
    break;
  }
  // A new gap is drawn even if nothing fitted; otherwise all topics would be tried again at the
  // next call.
  restartFiller();
  if (!said) speaker_.lastLineTime = now;  // the quiet counts again
  return said;
}

// Somebody at the head of the race or near the rider who hasn't been talked about.
int Engine::riderToFeature() {
  std::vector<int> clusters;
  if (!now_.groups.empty()) {
    // Group numbers start at 1 and cluster indices at 0: a first group with number 1 and two
    // clusters gives 0 and 1.
    for (int i = 0; i < now_.groups[0].clusterCount; ++i) clusters.push_back(now_.groups[0].number - 1 + i);
  }
  clusters.push_back(now_.clusterOf(me_));
  for (const int cluster : clusters) {
    if (cluster < 0 || cluster >= static_cast<int>(now_.clusters.size())) continue;
    for (const int rider : now_.clusters[static_cast<std::size_t>(cluster)]) {
      // The insert comes last in the test, so only a rider who is really returned is marked, and
      // no one is returned twice. The mark stays even if fill() then finds no line for him.
      if (rider != me_ && infoOf(rider) && featured_.insert(rider).second) return rider;
    }
  }
  return -1;
}

}  // namespace pv::commentary
