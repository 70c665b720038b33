#pragma once
#include <string>

namespace pvw {

class Ui;
struct Worlds;

// Where a ride from a world's page begins, as chosen on it or by a link. Kept with the interface (Ui::Impl::state).
struct StartPoint {
  std::string world = {};
  double distanceM = -1;  // -1 none, 0 the beginning
};

// Opens a world's page; nothing when it isn't in the list.
void openWorldPage(Worlds& worlds, Ui& ui, const std::string& id);

}  // namespace pvw
