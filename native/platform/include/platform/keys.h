#pragma once

// The numbers that a key has all through the program, in stored settings too. Digits and letters have those of
// their ASCII character: '0' to '9' and 'A' to 'Z'. Letters and signs follow the keyboard's layout, digits
// their place.
namespace platform {

enum Key : int {
  keyNone = 0,
  keyBackspace = 8,
  keyTab = 9,
  keyEnter = 13,  // the keypad's too
  keyShift = 16,
  keyControl = 17,
  keyAlt = 18,
  keyEscape = 27,
  keySpace = 32,
  keyPageUp = 33,
  keyPageDown = 34,
  keyEnd = 35,
  keyHome = 36,
  keyLeft = 37,
  keyUp = 38,
  keyRight = 39,
  keyDown = 40,
  keyInsert = 45,
  keyDelete = 46,
  keyPad0 = 96,  // to keyPad0 + 9; without Num Lock the keypad gives the arrows and their neighbours
  keyPadMultiply = 106,
  keyPadPlus = 107,
  keyPadMinus = 109,
  keyPadPoint = 110,
  keyPadDivide = 111,
  keyF1 = 112,  // to keyF1 + 11
  keyF3 = 114,
  keyF5 = 116,
  keyF11 = 122,
  keySemicolon = 186,
  keyPlus = 187,  // = on most layouts
  keyComma = 188,
  keyMinus = 189,
  keyPoint = 190,
  keySlash = 191,
  keyGrave = 192,
  keyLeftBracket = 219,
  keyBackslash = 220,
  keyRightBracket = 221,
  keyQuote = 222,
  keyBesideShift = 226,  // the extra key of European keyboards
};

}  // namespace platform
