#pragma once
#include <cstdint>
#include <string>

namespace pvw {

class Ui;
struct Worlds;

// Where a ride from a world's page begins, as chosen on it or by a link. Kept with the interface (Ui::Impl::state).
struct StartPoint {
  std::string world = {};
  double distanceM = -1;  // -1 none, 0 the beginning
};

// Opens a world's page. The index is the one that the rider saw: call it before the list changes.
void openWorldPage(Worlds& worlds, Ui& ui, std::int32_t index);

}  // namespace pvw
