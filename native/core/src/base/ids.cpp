/*
 * Builds ids from a prefix, a dash and eight random bytes in hex.
 */
#include "pv/base/ids.h"

#include "pv/base/text.h"

namespace pv {

std::string makeId(std::string_view prefix, RandomSource random) {
  unsigned char bytes[8] = {};
  random(bytes, sizeof bytes);
  return std::string(prefix) + "-" + toHex(bytes, sizeof bytes);
}

}  // namespace pv
