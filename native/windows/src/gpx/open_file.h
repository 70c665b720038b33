#pragma once
#include <string>

namespace pvw {

struct App;

// A file that the rider dropped on the window or named on the command line: its content decides what it is.
// For what the program does not know, a notice says what it can open.
void openFile(App& app, const std::string& path);

// Keeps the road and opens its page, or says why it is none.
void importGpx(App& app, const std::string& path);

// A sheet that waits for the rider's "OK".
void showRoadNotice(App& app, const std::string& title, const std::string& text);
// A line on the front page for a while; the sheet on any other page.
void tellRider(App& app, const std::string& title, const std::string& text, double seconds);

}  // namespace pvw
