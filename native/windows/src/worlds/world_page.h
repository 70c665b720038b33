#pragma once
#include <cstdint>

namespace pvw {

class Ui;
struct Worlds;

// Opens a world's page. The index is the one that the rider saw: call it before the list changes.
void openWorldPage(Worlds& worlds, Ui& ui, std::int32_t index);

}  // namespace pvw
