#pragma once
#include <set>
#include <string>
#include <vector>

namespace pvw {

struct App;
struct Click;

// What the ride needs of the worlds on this PC; none but in a ride, or while one is loaded.
std::set<std::string> worldsInUse(const App& app);

std::vector<Click> storageClicks(App& app);

}  // namespace pvw
