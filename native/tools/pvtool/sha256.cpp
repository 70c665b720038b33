/*
 * Prints the SHA-256 digest of each file named; an unreadable one is reported, makes the result 1
 * and does not stop the rest.
 */
#include "pv/base/sha256.h"

#include <cstdio>

#include "shared/command.h"

int sha256Command(tools::Arguments& arguments) {
  int code = 0;
  while (const auto path = arguments.next()) {
    const std::string digest = pv::sha256FileHex(*path);
    if (digest.empty()) {
      std::fprintf(stderr, "cannot read %s\n", path->c_str());
      code = 1;
    } else {
      std::printf("%s  %s\n", digest.c_str(), path->c_str());
    }
  }
  return code;
}
