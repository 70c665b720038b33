#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "studio/kept_edits.h"
#include "studio/sample_world.h"

namespace pvw {

class KnownRoads;
class SocialHub;
class Ui;
struct Options;
struct Worlds;

// The world on which riders practise.
inline constexpr std::string_view sampleWorldId = "six-gap-choestoe";

// As the pages ask for it. "" and "sample": a private copy of the sample; "practice:ID": one of another world.
EditorWorld worldToEdit(const KnownRoads& roads, const std::string& wanted);

// What the pages offer to the world editor: the sample, which comes from the network first, and the drafts on this PC.
// Main thread.
class WorldsToEdit {
 public:
  WorldsToEdit(const Options& options, const Worlds& worlds, const Ui& ui, SocialHub& hub,
               const KeptEdits& edits)
      : options_(options), worlds_(worlds), ui_(ui), hub_(hub), edits_(edits) {}

  void update(double now, bool mayFetch);  // once a frame; seconds of platform/clock.h
  void fillView(EditorView& view) const;

  void askToStop() { sample_.askToStop(); }
  bool joinUntil(double nowSeconds) { return sample_.joinUntil(nowSeconds); }

 private:
  const Options& options_;
  const Worlds& worlds_;
  const Ui& ui_;
  SocialHub& hub_;
  const KeptEdits& edits_;

  bool seen_ = false;  // one of those pages is open
  double nextDraftsAt_ = 0;
  std::vector<KeptEdits::Draft> drafts_;
  SampleWorld sample_;
};

}  // namespace pvw
