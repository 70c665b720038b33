/*
 * Keeps a rider joined to a room over a Transport: it connects, says hello, waits for the welcome,
 * then sends the local state at the rate the server sets and feeds rosters and batches to riders_.
 * Lost links are retried with growing delays, while finish ends the client for good until start is
 * called. Two counters guard against late calls: connection ids for transport callbacks and
 * generation_ for delayed actions. working_ is changed without the lock, and publish copies it
 * under mutex_ for status to read.
 */
#include "pv/mp/client.h"

#include <algorithm>
#include <cmath>

#include "pv/base/text.h"

namespace pv::mp {

Client::Client(ClientConfig config, Transport& transport, std::function<double()> clock,
               std::function<double()> jitter)
    : config_(std::move(config)),
      transport_(transport),
      clock_(std::move(clock)),
      jitter_(std::move(jitter)),
      timers_(clock_),
      instance_(config_.room.instance) {}

// --- from any thread ---

void Client::setLocalState(const LocalState& state) {
  const std::lock_guard lock(mutex_);
  local_ = state;
}

LocalState Client::localState() const {
  const std::lock_guard lock(mutex_);
  return local_;
}

Client::Status Client::status() const {
  const std::lock_guard lock(mutex_);
  return published_;
}

void Client::sampleRiders(float dt, std::vector<Rider>& riders) {
  riders_.sample(clock_(), dt, riders);
}

// --- the link ---

void Client::start() {
  stopped_ = false;
  lostLinks_ = 0;
  connectNow();
}

void Client::connectNow() {
  // A link that is already up makes this do nothing, so a second start doesn't open another.
  if (stopped_ || connection_ != 0) return;
  const std::string token = config_.sessionToken ? config_.sessionToken() : "";
  HeaderList headers;
  if (!token.empty()) headers.emplace_back("x-pelvantir-session", token);
  headers.insert(headers.end(), config_.extraHeaders.begin(), config_.extraHeaders.end());
  // With neither a token nor extra headers there is nothing to identify the rider, so no attempt
  // is made.
  if (headers.empty()) return finish("signed-out", "no-session");

  // Delayed actions bound to the earlier generation now do nothing when they fire.
  generation_++;
  joined_ = false;
  userId_ = 0;
  ack_ = 0;
  sent_ = 0;
  pingSentAt_ = 0;
  working_.intervalS = Status().intervalS;
  // The silence limit in tick counts from here; with the old time a new link could be dropped
  // before it had answered.
  lastHeard_ = clock_();
  timers_.cancel(stateTimer_);
  setState(lostLinks_ == 0 ? "connecting" : "reconnecting");

  // Ids are not reused, so callbacks of an earlier link can be told from those of this one.
  connection_ = ++lastConnection_;
  RoomAddress room = config_.room;
  room.instance = instance_;
  transport_.connect(connection_, buildRoomUrl(room), headers);
  sendCounted(helloText(config_.clientName, config_.routeM));
  if (tickTimer_ == 0) tickTimer_ = timers_.every(1, 1, [this] { tick(); });
}

void Client::leaveConnection(int closeCode) {
  if (connection_ != 0) transport_.close(connection_, closeCode);
  connection_ = 0;
  joined_ = false;
  timers_.cancel(stateTimer_);
}

// Nobody is near any more, also for the screens.
void Client::leaveRoom() {
  riders_.clearPeers();
  working_.near.clear();
  working_.nearCount = 0;
}

void Client::stop() {
  stopped_ = true;
  generation_++;
  timers_.cancel(tickTimer_);
  // The goodbye has to go out before leaveConnection, which closes the link and clears its id.
  if (connection_ != 0) transport_.send(connection_, byeText);
  leaveConnection(1000);
  leaveRoom();
  setState("off");
}

// stopped_ blocks later connects and makes tick return early, so the tick timer can stay.
void Client::finish(const std::string& state, const std::string& why) {
  generation_++;
  stopped_ = true;
  leaveConnection(1000);
  leaveRoom();
  event("mp-ended", {{"state", state}, {"why", why}});
  setState(state);
}

void Client::reconnect(const std::string& why, Delay delay) {
  if (stopped_ || connection_ == 0) return;
  leaveConnection(1001);
  generation_++;
  // Doubles with each loss up to 15: after three earlier losses the base is 8, and a jitter of 0.5
  // makes it 9.6 seconds. The exponent is limited as well, so a long outage can't overflow it.
  const double growing = (jitter_() + 0.7) * std::min(std::ldexp(1.0, std::min(lostLinks_, 8)), 15.0);
  const double seconds = delay == Delay::brief ? 0.3 : growing;
  lostLinks_++;
  event("mp-lost", {{"why", why}, {"retryS", formatString("%.1f", seconds)}});
  setState("reconnecting");
  // Must come after generation_ was raised, because ifUnchanged captures the number at this
  // moment.
  timers_.after(seconds, ifUnchanged(&Client::connectNow));
}

std::function<void()> Client::ifUnchanged(void (Client::*action)()) {
  return [this, action, generation = generation_] {
    if (generation == generation_) (this->*action)();
  };
}

void Client::onClosed(std::uint64_t connection, int code) {
  if (isCurrent(connection)) linkEnded(0, code, "closed");
}

void Client::onError(std::uint64_t connection, int httpStatus) {
  if (isCurrent(connection)) linkEnded(httpStatus, 0, "error");
}

void Client::onReceiveFailed(std::uint64_t connection) {
  if (!isCurrent(connection)) return;
  // Leaves a quarter second for a close or error report, which carries a code and so a better
  // reason. If one comes, the link is no longer current and this does nothing.
  timers_.after(0.25, [this, connection] {
    if (isCurrent(connection)) linkEnded(0, 0, "receive");
  });
}

void Client::linkEnded(int httpStatus, int closeCode, const std::string& how) {
  constexpr struct {
    int httpStatus, closeCode;
    const char *state, *why;
  } endings[] = {
      {401, 0, "signed-out", "401"},       {403, 0, "not-invited", "403"}, {404, 0, "unavailable", "404"},
      {409, 0, "world-update", "409"},     {426, 0, "update-app", "426"},  {0, 4002, "elsewhere", "replaced"},
      {0, 4426, "update-app", "protocol"},
  };
  for (const auto& ending : endings) {
    // Zero in the table means that this kind of code doesn't matter, so it must not match the zero
    // the callers pass for an unknown one.
    if ((ending.httpStatus != 0 && ending.httpStatus == httpStatus) ||
        (ending.closeCode != 0 && ending.closeCode == closeCode))
      return finish(ending.state, ending.why);
  }
  // The retry comes after 0.3 seconds, and connectNow asks for the session token anew.
  if (closeCode == 4013) return reconnect("reauth", Delay::brief);
  // 1006 is what WebSocket reports when no close frame came, so it says no more than how does.
  const bool named = closeCode != 0 && closeCode != 1006;
  reconnect(named ? "closed-" + std::to_string(closeCode) : how, Delay::growing);
}

// --- messages ---

void Client::sendCounted(const std::string& text) {
  // Pings and the goodbye bypass this function and are not counted.
  working_.bytesOut += text.size();
  working_.messagesOut++;
  transport_.send(connection_, text);
}

void Client::onMessage(std::uint64_t connection, const std::string& text) {
  if (isCurrent(connection)) handleMessage(text);
}

void Client::handleMessage(const std::string& text) {
  const double now = clock_();
  working_.bytesIn += text.size();
  working_.messagesIn++;
  if (text == "pong") {
    // Clearing the time lets each ping be measured once. A pong returns before lastHeard_ is set,
    // so it alone doesn't keep the link from counting as silent.
    if (pingSentAt_ > 0) working_.rttMs = (now - std::exchange(pingSentAt_, 0)) * 1000;
    return;
  }
  lastHeard_ = now;
  const Json message = Json::parse(text);
  const std::string kind = jsonStringOr(message["t"], "");
  if (kind == "welcome") return welcome(message);
  if (kind == "redirect") return redirect(message);
  if (kind == "rate" && joined_) return applyRate(message);
  if (kind == "error" && jsonStringOr(message["code"], "") == "protocol")
    return finish("update-app", "protocol");
  if (kind == "roster") {
    riders_.takeRoster(message);
    // Just a full roster moves ack_; a partial one is taken without confirming anything.
    if (message["full"].type() == Json::Array) ack_ = readInt(message["q"]).value_or(ack_);
  }
  if (kind != "b" || !joined_) return;
  const auto samples = readBatch(message);
  // An unreadable batch leaves ack_ where it was, so the next state doesn't confirm it.
  if (!samples) return;
  ack_ = readInt(message["q"]).value_or(ack_);
  working_.batches++;
  // The last argument is half the round trip in seconds: 100 ms gives 0.05, and the cap of 400 ms
  // limits it to 0.2.
  riders_.takeBatch(*samples, userId_, now, std::min(working_.rttMs, 400.0) / 2000);
}

void Client::welcome(const Json& message) {
  const std::int64_t version = readInt(message["v"]).value_or(0);
  if (version != protocolVersion) return finish("update-app", "server-protocol-" + std::to_string(version));
  userId_ = readRiderId(message["you"]).value_or(0);
  lane_ = message["lane"].numberOr(0);
  ack_ = readInt(message["q"]).value_or(0);
  working_.room = jsonStringOr(message["room"], "");
  joined_ = true;
  // Riders from before the join are dropped, so the new room starts empty.
  riders_.clear();
  if (lostLinks_ < 1) {
    event("mp-join", {{"room", working_.room}});
  } else {
    working_.reconnects++;
    event("mp-reconnect", {{"room", working_.room}, {"attempts", std::to_string(lostLinks_)}});
  }
  // Reset after the event has reported the attempts; from here the retry delays start small again.
  lostLinks_ = 0;
  setState("riding");
  // connectNow cancelled the state timer, so this call starts the sending again.
  applyRate(message);
}

void Client::redirect(const Json& message) {
  constexpr double window = 60;
  constexpr std::size_t most = 6;
  const std::optional<std::string> instance = message["instance"].asString();
  if (!instance) return;
  const double now = clock_();
  std::erase_if(redirects_, [&](double time) { return now - time >= window; });
  redirects_.push_back(now);
  // Six redirects within a minute are followed. The seventh keeps the present instance and waits
  // like a lost link, which breaks a circle between servers.
  if (redirects_.size() > most) return reconnect("redirect-loop", Delay::growing);
  instance_ = *instance;
  event("mp-redirect", {{"instance", instance_}, {"reason", jsonStringOr(message["reason"], "")}});
  leaveConnection(1000);
  timers_.after(0.2, ifUnchanged(&Client::connectNow));
}

void Client::applyRate(const Json& message) {
  const double interval = stateInterval(message);
  // A repeated rate leaves the running timer alone, so its rhythm isn't disturbed.
  const bool same = std::abs(interval - working_.intervalS) <= 0.001 && stateTimer_ != 0;
  working_.intervalS = interval;
  if (same) return;
  if (interval > 1) event("mp-rate", {{"intervalS", formatString("%.0f", interval)}});
  timers_.cancel(stateTimer_);
  stateTimer_ = timers_.every(0, interval, ifUnchanged(&Client::sendState));
}

void Client::sendState() {
  if (joined_ && connection_ != 0) sendCounted(stateText(++sent_, ack_, localState(), lane_));
}

// Once a second.
void Client::tick() {
  if (stopped_) return;
  ticks_++;
  const double now = clock_();
  // At an interval of 4 seconds the limit is 15; short intervals get at least 12. After reconnect
  // the id is 0, so the ping below is skipped.
  if (connection_ != 0 && now - lastHeard_ > std::max(working_.intervalS * 2.5 + 5, 12.0))
    reconnect("silent", Delay::growing);
  if (joined_ && connection_ != 0 && ticks_ % 5 == 0) {
    pingSentAt_ = now;
    transport_.send(connection_, "ping");
  }
  constexpr std::size_t mostNear = 5;
  working_.near = riders_.nearTo(localState().distance, config_.lapM, now);
  // Counted before the list is cut to five, so the number can be larger than the list.
  working_.nearCount = static_cast<std::uint32_t>(working_.near.size());
  if (working_.near.size() > mostNear) working_.near.resize(mostNear);
  publish();
}

// --- reports ---

void Client::event(const std::string& name, const EventFields& fields) {
  if (eventSink) eventSink(name, fields);
}

void Client::setState(const std::string& state) {
  working_.state = state;
  publish();
}

void Client::publish() {
  const std::lock_guard lock(mutex_);
  published_ = working_;
}

}  // namespace pv::mp
