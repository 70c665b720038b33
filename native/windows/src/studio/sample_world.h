#pragma once
#include <mutex>
#include <stop_token>
#include <string>

#include "pv/world/package_tiers.h"
#include "studio/editor_view.h"
#include "toolbox/jobs.h"

namespace pvw {

// Brings the world on which riders practise to this PC, while they look around.
class SampleWorld {
 public:
  ~SampleWorld() { askToStop(); }
  struct Setup {
    std::string apiBase, cacheFolder, contentFolder;
    std::string worldId;
    pv::DetailTier tier = pv::DetailTier::high;
    bool offline = false;
  };
  void start(const Setup& setup);  // nothing while it runs, or once the world is here

  struct Status {
    EditorView::Sample state = EditorView::Sample::nothing;
    int percent = -1;
    std::string error = {};
  };
  Status status() const;

  void askToStop();
  bool joinUntil(double nowSeconds) { return worker_.joinUntil(nowSeconds); }

 private:
  bool download(const Setup& setup);
  void set(const Status& status);

  mutable std::mutex lock_;
  Status status_;  // under the lock
  std::stop_source stop_;
  JobQueue worker_{JobQueue::AtStop::drop};
};

}  // namespace pvw
