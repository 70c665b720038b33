#pragma once

namespace pvw {

struct App;

// A run that rides for a while in the window and leaves a file that says how fast the pictures came.

// The run was asked for and has ridden long enough. Before the last picture is shown: takes it, when wanted.
bool benchIsOver(App& app, double now);

// After the frame loop, or when there was none: writes the file and answers the exit code. code: what the run
// gives without a file, 0 when it has none.
int finishBench(App& app, int code);

}  // namespace pvw
