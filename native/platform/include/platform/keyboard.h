#pragma once
#include <string>

#include "platform/window.h"

// What the keys of the active keyboard layout type, and typing without hands. Main thread, with a window.
namespace platform {

// "00000409" for US English; "00000000" for a layout that has no such number.
std::string keyboardLayoutId();

int scanCodeOf(int key);  // as in WindowEvent; 0 when the layout has no such key

struct TypedCharacter {
  char32_t character = 0;  // 0: none
  bool dead = false;       // an accent that waits for the next key
};
TypedCharacter characterOf(int key, bool shift);

// As if the system had reported the key to our own window, with the character that belongs to it.
void queueKey(int key, bool shift);

// As a real keyboard would, through the display's server: whoever has the focus gets it. False when the
// server does not take all of it.
[[nodiscard]] bool typeKey(const NativeWindow& window, int key, bool shift);
void takeKeyboardFocus(const NativeWindow& window);  // also where no window manager runs

}  // namespace platform
