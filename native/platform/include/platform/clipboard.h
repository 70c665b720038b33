#pragma once
#include <string>

// The desktop's clipboard, as text. It needs a window; without one reading gives "" and writing does nothing.
// What was written can be pasted elsewhere for as long as this program runs.
namespace platform {

std::string clipboardText();
void setClipboardText(const std::string& text);

}  // namespace platform
