/*
 * Settles which world the editor opens for an id that a page asks for, and keeps what those pages
 * show beside it. update() notices when such a page comes into sight, starts the fetching then and
 * lists the drafts from time to time; fillView() copies the last list and the sample's current
 * state, without reading the disk itself.
 */
#include "studio/worlds_to_edit.h"

#include <utility>

#include "roads/known_roads.h"
#include "social/social_hub.h"
#include "toolbox/options.h"
#include "ui/ui.h"
#include "ui/ui_numbers.h"
#include "worlds/world_folders.h"
#include "worlds/worlds.h"

namespace pvw {

EditorWorld worldToEdit(const KnownRoads& roads, const std::string& wanted) {
  constexpr std::string_view practice = "practice:";
  EditorWorld world{.id = wanted, .title = {}};
  if (wanted.empty() || wanted == "sample") {
    world.id = sampleWorldId;
    world.practice = true;
  } else if (wanted.starts_with(practice)) {
    // "practice:abc" becomes the id "abc" with the flag set.
    world.id = wanted.substr(practice.size());
    world.practice = true;
  }
  // "practice:" with nothing behind it ends here, with an empty id and no title.
  if (world.id.empty()) return world;
  // worldsOf() must give at least one world, as front() of an empty list is undefined.
  world.id = roads.worldsOf(world.id).front();  // of a long road its first part
  world.whole = roads.beginningWith(world.id);
  // Asked after the id is settled, so the sample's own id behind "practice:" counts as the sample
  // too.
  world.sample = world.practice && world.id == sampleWorldId;
  world.title = roads.titleOf(world.id);
  return world;
}

void WorldsToEdit::update(double now, bool mayFetch) {
  constexpr double draftsSeconds = 3;
  const bool seen = ui_.page == Page::Studio || ui_.topSheet() == Sheet::WorldEditor;
  // True in the first frame in which a page is seen: exchange() stores the new value and gives the
  // old one.
  const bool arrives = !std::exchange(seen_, seen) && seen;
  if (!seen) return;
  if (arrives && mayFetch) {
    hub_.refresh({SocialList::Creations});  // the rider's worlds are among them
    sample_.start({.apiBase = options_.apiBase,
                   .cacheFolder = cacheRoot(options_),
                   .contentFolder = contentFolder(),
                   .worldId = std::string(sampleWorldId),
                   .tier = options_.tier == "low" ? pv::DetailTier::low : pv::DetailTier::high,
                   .offline = options_.offline});
  }
  // Listing reads the disk, so it isn't done in each frame: on arrival at 10, then from 13 on.
  if (!arrives && now < nextDraftsAt_) return;
  nextDraftsAt_ = now + draftsSeconds;
  drafts_ = edits_.listDrafts();
}

void WorldsToEdit::fillView(EditorView& view) const {
  const SampleWorld::Status sample = sample_.status();
  view.sampleKnown = worlds_.list.find(sampleWorldId) != nullptr;
  view.sampleState = sample.state;
  view.samplePercent = sample.percent;
  view.sampleError = sample.error;
  view.drafts.clear();
  view.draftObjects.clear();
  // The two lists run in step: the same index means the same draft.
  for (const KeptEdits::Draft& draft : drafts_) {
    view.drafts.push_back(draft.key);
    view.draftObjects.push_back(draft.objects);
  }
}

}  // namespace pvw
