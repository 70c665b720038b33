#pragma once
#include <vector>

namespace pvw {

struct App;
struct Click;

void startStudio(App& app);
std::vector<Click> studioClicks(App& app);  // with what the lands' pages ask of the whole program

}  // namespace pvw
