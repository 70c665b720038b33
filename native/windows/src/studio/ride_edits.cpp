#include "studio/ride_edits.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <optional>
#include <set>
#include <utility>

#include "app/app.h"
#include "app/world_folders.h"
#include "backend/social_client.h"
#include "platform/clock.h"
#include "platform/folders.h"
#include "pv/base/file.h"
#include "pv/base/text.h"
#include "pv/edits/edit_doc.h"
#include "studio/editing.h"

namespace pvw {
namespace {

std::string keptPath(const RideEditsInput& input) {
  std::string name = "saved-" + input.worldId + ".json";
  std::ranges::replace_if(name, [](char c) { return c == '/' || c == ':' || c == '\\'; }, '~');
  return pv::joinPath(input.keptFolder, name);
}

pv::Json takeAnswer(const SocialResult& answer, const RideEditsInput& input, RideEditsReport& report) {
  pv::Json document = answer.body["doc"];
  const std::string kept = keptPath(input);
  if (document.type() == pv::Json::Object) {
    report.source = "server";
    static_cast<void>(pv::writeFileAtomically(kept, pv::edits::exactJsonText(document)));
    return document;
  }
  report.source = "server-none";
  static_cast<void>(pv::removeFile(kept));
  return {};
}

pv::Json findDocument(const RideEditsInput& input, SocialClient* server, RideEditsReport& report) {
  if (input.sample) {
    report.source = "sample";
    return input.sample;
  }
  if (server && !input.offline) {
    const SocialResult answer =
        server->requestJson("GET", idPath("/worlds/", input.worldId, "/edits"), {}, input.session);
    if (answer.ok()) return takeAnswer(answer, input, report);
    if (answer.status == 404) {
      report.source = "not-editable";
      return {};
    }
    report.error = answer.message;
  }
  if (!pv::isFile(keptPath(input))) return {};
  report.source = "cache";
  return pv::readJsonFile(keptPath(input));
}

// Also brings them here before the renderer asks.
std::int32_t fetchPictures(const pv::CreatorBatches& batches, Store& assets) {
  std::set<std::string> seen;
  std::int32_t found = 0;
  for (const pv::CreatorCardBatch& cards : batches.cards)
    if (seen.insert(cards.texture).second && assets.fetch(cards.texture, false)) ++found;
  return found;
}

pv::CreatorBatches place(const pv::SceneData& stage, const RideEditsInput& input, SocialClient* server,
                         Store& assets, RideEditsReport& report) {
  const pv::Json document = findDocument(input, server, report);
  if (document["objects"].members().empty()) return {};
  const pv::Json library = pv::readJsonFile(assets, "/assets/library.json", !input.offline);
  if (library["assets"].size() == 0) {
    report.error = "the asset library could not be read (" + assets.lastError + ")";
    return {};
  }
  pv::CreatorBatches batches = placeCreatorObjects(stage, document, library, assets, report.placed);
  report.cardPictures = fetchPictures(batches, assets);
  return batches;
}

pv::Json reportJson(const RideEditsReport& report) {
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

}  // namespace

pv::CreatorBatches applyWorldEdits(const pv::SceneData& stage, const RideEditsInput& input, SocialClient* server,
                                   Store& assets, RideEditsReport& report) {
  report = {};
  if (!stage.refLat || !stage.refLon) {
    report.error = "the world has no geographic datum";
    return {};
  }
  try {
    return place(stage, input, server, assets, report);
  } catch (const std::exception& error) {
    report.error = *error.what() ? error.what() : "reading the saved edits failed";
  }
  return {};
}

void StudioEdits::set(pv::CreatorBatches batches, pv::Json report) {
  const std::lock_guard guard(lock_);
  batches_ = std::move(batches);
  report_ = std::move(report);
}
pv::CreatorBatches StudioEdits::takeBatches() {
  const std::lock_guard guard(lock_);
  return std::exchange(batches_, {});
}
pv::Json StudioEdits::report() const {
  const std::lock_guard guard(lock_);
  return report_;
}

void placeStudioEdits(App& app, const pv::SceneData& stage) {
  const Options& options = app.options;
  if (options.noEdits || app.editing.worldOpen || !(app.run.servicesStarted || options.editsSample)) return;
  app.worldLoad.setStatus("Placing what was built in the Studio…");
  const double begun = platform::nowSeconds();

  Store assets(options.studioBase, cacheRoot(options), app.stores.stop.get_token());
  assets.contentFolder = contentFolder();
  assets.offline = options.offline;
  std::optional<SocialClient> server;
  RideEditsInput input{.worldId = stage.worldId,
                       .session = app.rider.sessionToken(),
                       .keptFolder = draftsFolder(),
                       .offline = options.offline,
                       .sample = {}};
  if (options.editsSample)
    input.sample = pv::edits::makeSampleEdits(stage, app.road.startM());
  else
    server.emplace(options.socialBase, app.stores.stop.get_token());

  RideEditsReport report;
  pv::CreatorBatches batches = applyWorldEdits(stage, input, server ? &*server : nullptr, assets, report);
  pv::Json json = reportJson(report);
  json.set("ms", std::round((platform::nowSeconds() - begun) * 1000)).set("sample", options.editsSample);
  app.log.event("creator-objects", json);
  app.edits.set(std::move(batches), json);
  if (report.placed.objects == 0 && report.error.empty()) return;
  say(pv::formatString("Studio edits (%s): %d of %d objects drawn", report.source.c_str(), report.placed.drawn,
                       report.placed.objects) +
      (report.error.empty() ? "" : " — " + report.error));
}

}  // namespace pvw
