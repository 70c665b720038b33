/*
 * Checks keyFromSdl, which turns a key's place, the sign it types and the Num Lock state into one
 * key code. The sign decides where it names a key, otherwise the place does.
 */
#include "platform/keys.h"

#include "../../native/platform/src/window/key_codes.h"
#include "support.h"

namespace {

using namespace platform;

TEST(keys, followLayoutOrPlace) {
  struct Row {
    const char* name;
    int place;  // USB usage number
    int sign;
    bool numLock;
    int key;
  };
  // The French A sits at place 20 and gives 'A' by its sign. "&" names no key, so place 30 gives
  // '1', and the Cyrillic sign 0x441 likewise falls back to place 6, 'C'. A key that fits neither
  // way gives keyNone.
  const Row rows[] = {
      {"A", 4, 'a', true, 'A'},
      {"the French A stands where Q does", 20, 'a', true, 'A'},
      {"the French 1 types &", 30, '&', true, '1'},
      {"the Russian letter on C", 6, 0x441, true, 'C'},
      {"the German minus", 56, '-', true, keyMinus},
      {"the German ö", 51, 0xF6, true, keySemicolon},
      {"beside the left Shift, where Britons have a backslash", 100, '\\', true, keyBesideShift},
      {"keypad 7", 95, 0, true, keyPad0 + 7},
      {"keypad 7 without Num Lock", 95, 0, false, keyHome},
      {"keypad point", 99, 0, true, keyPadPoint},
      {"keypad Enter", 88, 13, true, keyEnter},
      {"F12", 69, 0, true, keyF1 + 11},
      {"a key for the volume", 128, 0, true, keyNone},
  };
  support::forEachRow(
      rows, [](const Row& row) { EXPECT_EQ(keyFromSdl(row.place, row.sign, row.numLock), row.key); });
}

}  // namespace
