/*
 * Reads a picture, writes it again as PNG and prints its size and whether it is translucent.
 */
#include <cstdio>

#include "pv/base/image.h"
#include "shared/command.h"

int pictureCommand(tools::Arguments& arguments) {
  // The two initialisers run from left to right, so the first word is the source.
  const std::string from = arguments.next().value_or(""), to = arguments.next().value_or("");
  pv::RgbaImage image;
  std::string error;
  if (!pv::loadImageFile(from, image, &error)) {
    std::fprintf(stderr, "%s: %s\n", from.c_str(), error.c_str());
    return 1;
  }
  if (!pv::writePng(to, image.width, image.height, image.pixels.data())) {
    std::fprintf(stderr, "cannot write %s\n", to.c_str());
    return 1;
  }
  std::printf("%d x %d%s\n", image.width, image.height, image.translucent ? ", translucent" : "");
  return 0;
}
