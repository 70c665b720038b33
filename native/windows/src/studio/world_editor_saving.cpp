#include <algorithm>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "rider/rider.h"
#include "studio/kept_edits.h"
#include "studio/world_editor.h"

// Where the edits of a world are kept: with the server, and as a draft on this PC.

namespace pvw {
namespace {

constexpr const char* thisPc = "this PC";

std::string keyOf(const EditorWorld& world) {
  return world.practice ? "practice:" + world.id : world.id;
}

}  // namespace

std::string WorldEditor::draftPath(const EditorWorld& world) const {
  return pv::joinPath(setup_.draftsFolder, pv::edits::draftFileName(keyOf(world)));
}
std::string WorldEditor::draftBasePath(const EditorWorld& world) const {
  return pv::joinPath(setup_.draftsFolder, pv::edits::draftBaseFileName(keyOf(world)));
}

void WorldEditor::onDocumentChanged() {
  constexpr double quietSeconds = 0.4;
  dirty_ = true;
  ++changes_;
  hint_.clear();
  if (status_ == "Saved") status_.clear();
  instancesChanged_ = true;
  draftDue_ = platform::nowSeconds() + quietSeconds;
}

void WorldEditor::writeDraft() {
  draftDue_ = -1;
  if (!document_ || setup_.forPicture || !(dirty_ || world_.practice)) return;
  // The base first: a draft with an older one would give way to the server's copy.
  if (pv::writeFileAtomically(draftBasePath(world_), std::to_string(baseRevision_)) &&
      pv::writeFileAtomically(draftPath(world_), document_->text(pv::edits::EditDoc::History::With)))
    return;
  status_ = "The draft could not be written to " + std::string(thisPc) + ".";
}

void WorldEditor::save() {
  if (!document_ || saving_) return;
  writeDraft();
  if (world_.practice) {
    status_ = std::string("A practice copy is never published: it is kept on ") + thisPc + ".";
    closeRequested_ |= std::exchange(closeAfterSave_, false);
    return;
  }
  saving_ = true;
  hint_.clear();
  post(Turn::next,
       [this, id = world_.id, body = saveBody(*document_, baseRevision_), changes = changes_,
        objects = document_->objectCount(),
        session = host_.rider ? host_.rider->sessionToken() : ""]() -> Continuation {
         SocialResult result = offlineResult();
         if (!setup_.offline)
           result = SocialClient(setup_.socialBase, stop_.get_token())
                        .request("PUT", idPath("/worlds/", id, "/edits"), body, "application/json", session);
         return [this, result, changes, objects] { finishSave(result, changes, objects); };
       });
}

void WorldEditor::finishSave(const SocialResult& result, std::uint32_t changes, std::size_t objects) {
  constexpr int changedElsewhere = 409;
  if (result.status == changedElsewhere) return fetchAndJoin(result);
  if (!result.ok()) return saveFailed(result);
  saving_ = false;
  const auto revision = result.body["revision"].asNumber();
  baseRevision_ = revision ? pv::toInt32(*revision) : baseRevision_ + 1;
  log("editor-save",
      pv::Json::object().set("world", world_.id).set("revision", baseRevision_).set("objects", objects));
  closeRequested_ |= std::exchange(closeAfterSave_, false);
  if (changes != changes_) return writeDraft();  // the rider went on meanwhile
  dirty_ = false;
  status_ = "Saved";
  draftDue_ = -1;
  // The next ride may be one without a network.
  static_cast<void>(pv::writeFileAtomically(keptEditsPath(setup_.draftsFolder, world_.id),
                                            document_->text(pv::edits::EditDoc::History::Without)));
  static_cast<void>(pv::removeFile(draftPath(world_)));
  static_cast<void>(pv::removeFile(draftBasePath(world_)));
}

void WorldEditor::saveFailed(const SocialResult& result) {
  saving_ = closeAfterSave_ = false;
  status_ = pv::edits::saveErrorText(result.status, result.code, result.message, thisPc);
  log("shown-error",
      pv::Json::object().set("text", status_).set("code", result.code).set("status", result.status));
}

// Another PC has saved, or an earlier save from here arrived and its answer didn't.
void WorldEditor::fetchAndJoin(const SocialResult& refusal) {
  post(Turn::next,
       [this, refusal, id = world_.id,
        session = host_.rider ? host_.rider->sessionToken() : ""]() -> Continuation {
         SocialClient client(setup_.socialBase, stop_.get_token());
         const SocialResult answer = client.requestJson("GET", idPath("/worlds/", id, "/edits"), {}, session);
         return [this, refusal, answer] {
           if (!answer.ok()) return saveFailed(answer);
           const std::int32_t revision = pv::toInt32(answer.body["revision"].asNumber().value_or(0));
           if (revision == baseRevision_) return saveFailed(refusal);  // it rests on the latest already
           if (auto theirs = pv::edits::EditDoc::fromJson(answer.body["doc"], source))
             useDocument(join(*document_, std::move(*theirs)));
           baseRevision_ = revision;
           onDocumentChanged();
           log("editor-joined", pv::Json::object().set("world", world_.id).set("revision", revision));
           saving_ = false;
           save();
         };
       });
}

std::vector<WorldEditor::Draft> WorldEditor::listDrafts() const {
  constexpr std::string_view beginning = "draft-", ending = ".json";
  std::vector<pv::FolderEntry> files = pv::listFolder(setup_.draftsFolder);
  std::ranges::stable_sort(files, std::ranges::greater(), &pv::FolderEntry::modifiedMs);
  std::vector<Draft> drafts;
  for (const pv::FolderEntry& file : files) {
    if (file.folder || !file.name.starts_with(beginning) || !file.name.ends_with(ending) ||
        file.name.size() <= beginning.size() + ending.size())
      continue;
    std::string key = file.name.substr(beginning.size(), file.name.size() - beginning.size() - ending.size());
    std::ranges::replace(key, '~', ':');
    auto& [written, objects] = counted_[file.name];
    if (written != file.modifiedMs) {
      const pv::Json document = pv::readJsonFile(pv::joinPath(setup_.draftsFolder, file.name));
      objects = static_cast<int>(document["objects"].members().size());
      written = file.modifiedMs;
    }
    drafts.push_back({key, objects});
  }
  return drafts;
}

}  // namespace pvw
