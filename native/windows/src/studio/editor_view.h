#pragma once
#include <string>
#include <vector>

namespace pvw {

// The world editor as the pages read it, every frame.
struct EditorView {
  // The world to practise on comes from the network first.
  enum class Sample { nothing, downloading, ready, failed };
  Sample sampleState = Sample::nothing;
  int samplePercent = 0;
  std::string sampleError;

  std::vector<std::string> drafts;  // ids of worlds with changes on this PC; "practice:…" is a copy of the sample
  std::vector<int> draftObjects;    // placed in each
};

}  // namespace pvw
