#include "window/key_codes.h"

#include <SDL_keycode.h>

#include <array>
#include <utility>

#include "platform/keys.h"

namespace platform {
namespace {

constexpr std::pair<int, int> fixedPlaces[] = {
    {SDL_SCANCODE_BACKSPACE, keyBackspace},
    {SDL_SCANCODE_TAB, keyTab},
    {SDL_SCANCODE_RETURN, keyEnter},
    {SDL_SCANCODE_KP_ENTER, keyEnter},
    {SDL_SCANCODE_LSHIFT, keyShift},
    {SDL_SCANCODE_RSHIFT, keyShift},
    {SDL_SCANCODE_LCTRL, keyControl},
    {SDL_SCANCODE_RCTRL, keyControl},
    {SDL_SCANCODE_LALT, keyAlt},
    {SDL_SCANCODE_RALT, keyAlt},
    {SDL_SCANCODE_ESCAPE, keyEscape},
    {SDL_SCANCODE_SPACE, keySpace},
    {SDL_SCANCODE_PAGEUP, keyPageUp},
    {SDL_SCANCODE_PAGEDOWN, keyPageDown},
    {SDL_SCANCODE_END, keyEnd},
    {SDL_SCANCODE_HOME, keyHome},
    {SDL_SCANCODE_LEFT, keyLeft},
    {SDL_SCANCODE_UP, keyUp},
    {SDL_SCANCODE_RIGHT, keyRight},
    {SDL_SCANCODE_DOWN, keyDown},
    {SDL_SCANCODE_INSERT, keyInsert},
    {SDL_SCANCODE_DELETE, keyDelete},
    {SDL_SCANCODE_KP_MULTIPLY, keyPadMultiply},
    {SDL_SCANCODE_KP_PLUS, keyPadPlus},
    {SDL_SCANCODE_KP_MINUS, keyPadMinus},
    {SDL_SCANCODE_KP_DIVIDE, keyPadDivide},
    {SDL_SCANCODE_NONUSBACKSLASH, keyBesideShift},
};

constexpr std::pair<int, int> signs[] = {
    {';', keySemicolon},   {'=', keyPlus},       {'+', keyPlus},         {',', keyComma},
    {'-', keyMinus},       {'.', keyPoint},      {'/', keySlash},        {'`', keyGrave},
    {'[', keyLeftBracket}, {'\\', keyBackslash}, {']', keyRightBracket}, {'\'', keyQuote},
};

// Where the signs stand on the keyboard whose layout gave the numbers.
constexpr std::pair<int, int> signPlaces[] = {
    {SDL_SCANCODE_SEMICOLON, keySemicolon}, {SDL_SCANCODE_EQUALS, keyPlus},
    {SDL_SCANCODE_COMMA, keyComma},         {SDL_SCANCODE_MINUS, keyMinus},
    {SDL_SCANCODE_PERIOD, keyPoint},        {SDL_SCANCODE_SLASH, keySlash},
    {SDL_SCANCODE_GRAVE, keyGrave},         {SDL_SCANCODE_LEFTBRACKET, keyLeftBracket},
    {SDL_SCANCODE_BACKSLASH, keyBackslash}, {SDL_SCANCODE_RIGHTBRACKET, keyRightBracket},
    {SDL_SCANCODE_NONUSHASH, keyBackslash}, {SDL_SCANCODE_APOSTROPHE, keyQuote},
};

template <typename Rows, typename Wanted>
int lookUp(const Rows& rows, Wanted wanted) {
  for (const auto& [from, to] : rows) {
    if (from == wanted) return to;
  }
  return keyNone;
}

// 0 to 9 and the point.
constexpr std::array<int, 11> keypadWithoutNumLock = {keyInsert, keyEnd,    keyDown,  keyPageDown,
                                                      keyLeft,   keyNone,   keyRight, keyHome,
                                                      keyUp,     keyPageUp, keyDelete};

int keypadKey(int place, bool numLock) {
  int digit = -1;
  if (place >= SDL_SCANCODE_KP_1 && place <= SDL_SCANCODE_KP_9) digit = place - SDL_SCANCODE_KP_1 + 1;
  if (place == SDL_SCANCODE_KP_0) digit = 0;
  if (place == SDL_SCANCODE_KP_PERIOD) digit = 10;
  if (digit < 0) return keyNone;
  if (!numLock) return keypadWithoutNumLock[static_cast<std::size_t>(digit)];
  return digit == 10 ? keyPadPoint : keyPad0 + digit;
}

}  // namespace

int keyFromSdl(int place, std::int32_t sign, bool numLock) {
  if (const int key = lookUp(fixedPlaces, place)) return key;
  if (const int key = keypadKey(place, numLock)) return key;
  if (place >= SDL_SCANCODE_F1 && place <= SDL_SCANCODE_F12) return keyF1 + (place - SDL_SCANCODE_F1);
  if (place == SDL_SCANCODE_0) return '0';
  if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_9) return '1' + (place - SDL_SCANCODE_1);
  if (sign >= 'a' && sign <= 'z') return 'A' + (sign - 'a');
  if (const int key = lookUp(signs, sign)) return key;
  // Layouts of other scripts have no Latin letters; shortcuts then work by place.
  if (place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z) return 'A' + (place - SDL_SCANCODE_A);
  return lookUp(signPlaces, place);
}

}  // namespace platform
