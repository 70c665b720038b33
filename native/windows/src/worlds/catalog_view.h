#pragma once
#include <cstdint>
#include <string>

#include "pv/world/world_list.h"

// The worlds as the pages show them. Filled once a frame.
namespace pvw {

enum class UpdateState : std::int32_t { none = 0, downloading = 1, ready = 2, restarting = 3 };

struct CatalogView {
  const pv::WorldList* list = nullptr;
  std::string statusLine;  // "Offline: …", or nothing
  std::string updateLine;
  UpdateState updateState = UpdateState::none;
};

}  // namespace pvw
