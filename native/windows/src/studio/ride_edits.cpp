/*
 * Puts the objects built in a world onto its stage while that stage is being built. RideEdits::ask
 * posts the request for the edits to a worker at once and returns a function; the thread that
 * builds the stage calls that function later, and the two meet in a shared EditsAnswer. The
 * document comes from a sample, the service or the copy kept on disk, in that order, and is then
 * turned into batches. A failure that is a std::exception ends in the report, so the stage is
 * still built, without the objects. RideEdits keeps its batches and its last report under one
 * lock.
 */
#include "studio/ride_edits.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <exception>
#include <memory>
#include <optional>
#include <set>
#include <utility>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/edits/edit_doc.h"
#include "rider/rider.h"
#include "studio/kept_edits.h"
#include "toolbox/client_log.h"
#include "toolbox/errors.h"
#include "toolbox/options.h"
#include "worlds/store/stores.h"
#include "worlds/world_folders.h"

namespace pvw {
namespace {

std::string keptPath(const RideEditsInput& input) {
  return keptEditsPath(input.keptFolder, input.worldId);
}

// A failed answer leaves the kept copy alone, so that a ride without the service still has
// something to show. A good answer without an object in "doc" removes the copy; otherwise it would
// come back on the next offline ride. Results of the file calls are dropped, as the copy is only a
// fallback.
void keepAnswer(const SocialResult& answer, const RideEditsInput& input) {
  if (!answer.ok()) return;
  const pv::Json document = answer.body["doc"];
  if (document.type() == pv::Json::Object)
    static_cast<void>(pv::writeFileAtomically(keptPath(input), pv::edits::exactJsonText(document)));
  else
    static_cast<void>(pv::removeFile(keptPath(input)));
}

// An answer that is ok or absent is final: even when it holds no document, the kept copy is not
// looked at. Only a late answer or another failure falls through to the copy, and then
// report.error stays set beside the source "cache".
pv::Json findDocument(const RideEditsInput& input, const EditsAnswer* asked, RideEditsReport& report) {
  if (input.sample) {
    report.source = "sample";
    return input.sample;
  }
  if (asked && !input.offline) {
    constexpr double patienceSeconds = 2;
    // After two seconds this gives none and the stage goes on. The worker isn't cancelled by that,
    // so its answer can still be kept for the next ride.
    const std::optional<SocialResult> answer = asked->within(patienceSeconds);
    const pv::Json document = answer ? answer->body["doc"] : pv::Json();
    if (answer && (answer->ok() || answer->absent())) {
      const bool published = document.type() == pv::Json::Object;
      report.source = !answer->ok() ? "not-editable" : published ? "server" : "server-none";
      return answer->ok() && published ? document : pv::Json();
    }
    report.error = answer ? answer->message : "The service hasn't answered yet.";
  }
  // Without a copy the source stays "none" and the null document makes place() stop early.
  if (!pv::isFile(keptPath(input))) return {};
  report.source = "cache";
  return pv::readJsonFile(keptPath(input));
}

// Also brings them here before the renderer asks.
std::int32_t fetchPictures(const pv::CreatorBatches& batches, Store& assets) {
  // Several batches can share a texture. The insert stands before the fetch, so a repeated one is
  // neither fetched nor counted again.
  std::set<std::string> seen;
  std::int32_t found = 0;
  for (const pv::CreatorCardBatch& cards : batches.cards)
    if (seen.insert(cards.texture).second && assets.fetch(cards.texture, false)) ++found;
  return found;
}

pv::CreatorBatches place(const pv::SceneData& stage, const RideEditsInput& input, const EditsAnswer* asked,
                         Store& assets, RideEditsReport& report) {
  const pv::Json document = findDocument(input, asked, report);
  // Leaves before the asset library is read, so a world without edits costs no further requests.
  if (document["objects"].members().empty()) return {};
  // A service that doesn't answer is not waited for a second time.
  const bool reachable = !input.offline && report.error.empty();
  // Or-ed in, so a store that the caller already made offline stays so. It also holds for the
  // models and pictures fetched further down.
  assets.offline |= !reachable;
  const pv::Json library = pv::readJsonFile(assets, "/assets/library.json", reachable);
  // Without the library no object can be matched to an asset. This text replaces an earlier error
  // from the service.
  if (library["assets"].size() == 0) {
    report.error = "the asset library could not be read (" + assets.lastError + ")";
    return {};
  }
  pv::CreatorBatches batches = placeCreatorObjects(stage, document, library, assets, report.placed);
  report.cardPictures = fetchPictures(batches, assets);
  return batches;
}

pv::Json editsReportJson(const RideEditsReport& report) {
  pv::Json notes = pv::Json::array();
  for (const std::string& note : report.placed.notes) notes.push(note);
  return pv::Json::object()
      .set("source", report.source)
      .set("objects", report.placed.objects)
      .set("drawn", report.placed.drawn)
      .set("models", report.placed.models)
      .set("cards", report.placed.cards)
      .set("tris", report.placed.triangles)
      .set("unknownAssets", report.placed.unknownAssets)
      .set("failedAssets", report.placed.failedAssets)
      .set("offGround", report.placed.offGround)
      .set("cardPictures", report.cardPictures)
      .set("error", report.error)
      .set("notes", notes);
}

// For the console; "" when there is nothing to say.
std::string editsReportText(const RideEditsReport& report) {
  if (report.placed.objects == 0 && report.error.empty()) return "";
  // With three of four objects from the kept copy and a late service: "Studio edits (cache): 3 of
  // 4 objects drawn — The service hasn't answered yet."
  return pv::formatString("Studio edits (%s): %d of %d objects drawn", report.source.c_str(),
                          report.placed.drawn, report.placed.objects) +
         (report.error.empty() ? "" : " — " + report.error);
}

}  // namespace

pv::CreatorBatches applyWorldEdits(const pv::SceneData& stage, const RideEditsInput& input,
                                   const EditsAnswer* asked, Store& assets, RideEditsReport& report) {
  // Cleared first, so that a report used before carries nothing over into this one.
  report = {};
  if (!stage.refLat || !stage.refLon) {
    report.error = "the world has no geographic datum";
    return {};
  }
  try {
    return place(stage, input, asked, assets, report);
  } catch (const std::exception& error) {
    // An exception with an empty text gets one here, because the rest of the code takes an empty
    // error for success.
    report.error = *error.what() ? error.what() : "reading the saved edits failed";
  }
  return {};
}

void askForEdits(const RideEditsInput& input, SocialClient& server, EditsAnswer& answer) {
  SocialResult result =
      server.requestJson("GET", idPath("/worlds/", input.worldId, "/edits"), {}, input.session);
  // Has to come before the result is moved into the answer. It also means that the file is up to
  // date when the waiting thread wakes.
  keepAnswer(result, input);
  answer.set(std::move(result));
}

void EditsAnswer::set(SocialResult result) {
  {
    const std::lock_guard guard(lock_);
    result_ = std::move(result);
  }
  // Notified after the lock is released, so the woken thread doesn't run straight into it. The
  // result was set under the lock, so a waiter can't miss it between its check and its sleep.
  came_.notify_all();
}
std::optional<SocialResult> EditsAnswer::within(double seconds) const {
  std::unique_lock guard(lock_);
  // The condition returns at once when the answer came before the wait began, and sends the thread
  // back to sleep after a spurious wake-up.
  came_.wait_for(guard, std::chrono::duration<double>(seconds), [this] { return result_.has_value(); });
  return result_;
}

void RideEdits::set(pv::CreatorBatches batches) {
  const std::lock_guard guard(lock_);
  batches_ = std::move(batches);
}
pv::CreatorBatches RideEdits::takeBatches() {
  const std::lock_guard guard(lock_);
  // Leaves empty batches behind, so a second call gets nothing until set() brings new ones.
  return std::exchange(batches_, {});
}
pv::Json RideEdits::report() const {
  const std::lock_guard guard(lock_);
  return report_;
}

PlaceObjects RideEdits::ask(const std::string& worldId, double startM) {
  // An empty function, which throws when called: the caller has to test it first.
  if (options_.noEdits) return {};
  const RideEditsInput input{.worldId = worldId,
                             .session = rider_.sessionToken(),
                             .keptFolder = draftsFolder(),
                             .offline = options_.offline,
                             .sample = {}};
  // Shared by the job and the returned function, since either can be done first. It stays null for
  // samples and offline rides, where nobody is asked.
  std::shared_ptr<EditsAnswer> asked;
  if (!options_.editsSample && !options_.offline) {
    asked = std::make_shared<EditsAnswer>();
    // Takes copies and not this, so the job doesn't depend on members while it runs.
    worker_.post([asked, socialBase = options_.socialBase, input, stop = stop_.get_token()] {
      SocialClient server(socialBase, stop);
      askForEdits(input, server, *asked);
    });
  }
  // Holds this, so the function mustn't be called once the RideEdits is gone. The sample is made
  // only in here because it needs the built stage.
  return [this, input, asked, startM](const pv::SceneData& stage) {
    RideEditsInput edits = input;
    if (options_.editsSample) edits.sample = pv::edits::makeSampleEdits(stage, startM);
    return place(stage, edits, asked.get());
  };
}

pv::CreatorBatches RideEdits::place(const pv::SceneData& stage, const RideEditsInput& input,
                                    const EditsAnswer* asked) {
  const double begun = platform::nowSeconds();
  Store assets(options_.studioBase, cacheRoot(options_), stores_.stopToken());
  assets.contentFolder = contentFolder();
  assets.offline = options_.offline;
  RideEditsReport report;
  pv::CreatorBatches batches = applyWorldEdits(stage, input, asked, assets, report);
  const double ms = std::round((platform::nowSeconds() - begun) * 1000);
  const pv::Json json = editsReportJson(report).set("ms", ms).set("sample", options_.editsSample);
  log_.event("creator-objects", json);
  if (const std::string text = editsReportText(report); !text.empty()) say(text);
  // Locked only after the slow work, so report() isn't held up by downloads. The batches are
  // returned and not stored; set() does that.
  const std::lock_guard guard(lock_);
  report_ = json;
  return batches;
}

void RideEdits::askToStop() {
  // Stops the client of a running job through its token before the queue itself is told.
  stop_.request_stop();
  worker_.askToStop();
}

}  // namespace pvw
