#pragma once
#include <vector>

namespace pvw {

struct App;
struct Click;
struct UiAction;

// Riding with others, connected to the program's rides and screens. Main thread.

void prepareCompany(App& app);  // once, before the first ride
void startRooms(App& app);      // what the screens about riding together need

// The ride's stage is in the renderer. Pumped: the frames are the clock, for pictures.
enum class CompanyClock { running, pumped };
void beginCompany(App& app, CompanyClock clock);
void logCompany(App& app);                  // once a frame: what has happened in the room
void logRoomFigures(App& app, double fps);  // beside the ride's own

void toggleCompany(App& app, const UiAction& action);
std::vector<Click> roomClicks(App& app);

}  // namespace pvw
