/*
 * Keeps a world's edits as a draft on disk and sends them to the server. A change marks the
 * document dirty and sets a time for the draft, which tick() has written; save() writes it too and
 * then posts the request to the worker. finishSave() runs on the main thread and ends the save,
 * starts another for newer changes, or hands a conflict to fetchAndJoin(), which merges and saves
 * again. saving_ stays set through all of this, so one save runs at a time, and baseRevision_ is
 * the server's revision on which the edits rest.
 */
#include <algorithm>

#include "platform/clock.h"
#include "pv/base/file.h"
#include "pv/base/number.h"
#include "pv/base/text.h"
#include "rider/rider.h"
#include "studio/kept_edits.h"
#include "studio/world_editor.h"
#include "toolbox/rider_file.h"

// Where the edits of a world are kept: with the server, and as a draft on this PC.

namespace pvw {
namespace {

constexpr const char* thisPc = "this PC";

// Keeps the practice copy of a world apart from its real edits: "practice:abc" and "abc" have
// separate drafts.
std::string keyOf(const EditorWorld& world) {
  return world.practice ? "practice:" + world.id : world.id;
}

// "" for a file that is none.
std::string keyOfDraft(const std::string& name) {
  constexpr std::string_view beginning = "draft-", ending = ".json";
  if (!name.starts_with(beginning) || !name.ends_with(ending) ||
      name.size() <= beginning.size() + ending.size())
    return {};
  // "draft-practice~abc.json" gives "practice~abc", then "practice:abc": a Windows file name can't
  // hold a colon.
  std::string key = name.substr(beginning.size(), name.size() - beginning.size() - ending.size());
  std::ranges::replace(key, '~', ':');
  return key;
}

int countObjects(const std::string& draft) {
  return static_cast<int>(pv::Json::parse(draft)["objects"].members().size());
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
  // finishSave() compares this count with the one at sending, to see whether the rider went on
  // meanwhile.
  ++changes_;
  hint_.clear();
  // Other texts, such as that of a failed save, stay in place.
  if (status_ == "Saved") status_.clear();
  instancesChanged_ = true;
  // Each change moves the time on: changes at 10.0 and 10.3 lead to one draft at 10.7 or later.
  draftDue_ = platform::nowSeconds() + quietSeconds;
}

void WorldEditor::writeDraft() {
  // Cleared even if nothing gets written below, or tick() would come back in every frame.
  draftDue_ = -1;
  // A practice copy is written even when it isn't dirty, since the draft is where its edits live.
  if (!document_ || setup_.forPicture || !(dirty_ || world_.practice)) return;
  // The base first: a draft with an older one would give way to the server's copy.
  writeRiderFileAt(draftBasePath(world_), std::to_string(baseRevision_));
  writeRiderFileAt(draftPath(world_), document_->text(pv::edits::EditDoc::History::With));
  if (world_.whole.empty()) return;
  // The copy keeps the practice flag, so keyOf() finds the draft of the same kind.
  EditorWorld whole = world_;
  whole.id = world_.whole;
  removeDraft(whole);  // it is in this one
}

void WorldEditor::removeDraft(const EditorWorld& world) const {
  removeRiderFileAt(draftPath(world));
  removeRiderFileAt(draftBasePath(world));
}

void WorldEditor::save() {
  if (!document_) return;
  if (saving_) {
    // Not sent now; finishSave() looks at it if there are newer changes.
    saveAgain_ = true;
    return;
  }
  saveAgain_ = false;
  // Before the request, so that a refusal or a lost connection doesn't cost the rider the edits.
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
  // saving_ stays set, so a save asked for during the join is noted and not sent beside it.
  if (result.status == changedElsewhere) return fetchAndJoin(result);
  if (!result.ok()) return saveFailed(result);
  saving_ = false;
  const auto revision = result.body["revision"].asNumber();
  // An answer without a revision counts as one step: 7 becomes 8.
  baseRevision_ = revision ? pv::toInt32(*revision) : baseRevision_ + 1;
  log("editor-save",
      pv::Json::object().set("world", world_.id).set("revision", baseRevision_).set("objects", objects));
  // Sent at change 5 and now at 6, say: the server lacks the newest edit, so dirty_ stays set. A
  // wish to save or close sends it too; otherwise a draft keeps it, now with the new base.
  if (changes != changes_) return saveAgain_ || closeAfterSave_ ? save() : writeDraft();  // the rider went on
  closeRequested_ |= std::exchange(closeAfterSave_, false);
  dirty_ = false;
  status_ = "Saved";
  draftDue_ = -1;
  // The next ride may be one without a network.
  static_cast<void>(pv::writeFileAtomically(keptEditsPath(setup_.draftsFolder, world_.id),
                                            document_->text(pv::edits::EditDoc::History::Without)));
  // Only now, when the server has just what the document holds.
  removeDraft(world_);
}

void WorldEditor::saveFailed(const SocialResult& result) {
  // With the flags cleared the rider can try again, and the editor doesn't close on unsaved edits.
  // dirty_ and the draft stay.
  saving_ = saveAgain_ = closeAfterSave_ = false;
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
           // Without this, an answer that refuses the latest revision would lead to the same
           // request again and again.
           if (revision == baseRevision_) return saveFailed(refusal);  // it rests on the latest already
           if (auto theirs = pv::edits::EditDoc::fromJson(answer.body["doc"], source))
             useDocument(join(*document_, std::move(*theirs)));
           // Before save(), which sends it along: edits based on 7 that were joined with revision
           // 9 go out as based on 9.
           baseRevision_ = revision;
           onDocumentChanged();
           log("editor-joined", pv::Json::object().set("world", world_.id).set("revision", revision));
           // Must come before save(), which would otherwise just note the wish and return.
           saving_ = false;
           save();
         };
       });
}

// Drafts still waiting to be written come first, then those on disk, the last modified first.
std::vector<WorldEditor::Draft> WorldEditor::listDrafts() const {
  std::vector<Draft> drafts;
  const std::vector<std::string> waiting = waitingRiderFiles(setup_.draftsFolder);
  for (const std::string& name : waiting)  // the newest, which are not on the disk yet
    if (const std::string key = keyOfDraft(name); !key.empty())
      drafts.push_back({key, countObjects(readRiderText(pv::joinPath(setup_.draftsFolder, name)).text)});
  std::vector<pv::FolderEntry> files = pv::listFolder(setup_.draftsFolder);
  std::ranges::stable_sort(files, std::ranges::greater(), &pv::FolderEntry::modifiedMs);
  for (const pv::FolderEntry& file : files) {
    const std::string key = file.folder ? "" : keyOfDraft(file.name);
    // A waiting file may also have an older copy on disk; its world is listed once, with the newer
    // count.
    if (key.empty() || std::ranges::find(waiting, file.name) != waiting.end()) continue;
    auto& [written, objects] = counted_[file.name];
    // Counting parses the whole draft, so it is done again only when the file's time has changed.
    if (written != file.modifiedMs) {
      objects = countObjects(readRiderText(pv::joinPath(setup_.draftsFolder, file.name)).text);
      written = file.modifiedMs;
    }
    drafts.push_back({key, objects});
  }
  return drafts;
}

}  // namespace pvw
