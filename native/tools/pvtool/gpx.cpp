/*
 * Imports a route from a GPX file and prints it as indented JSON; an exception on the way becomes
 * a message and exit status 1.
 */
#include <cstdio>
#include <exception>

#include "pv/route/gpx_document.h"
#include "road.h"
#include "shared/command.h"

int gpxCommand(tools::Arguments& arguments) {
  try {
    const pv::Json document = pv::routeDocument(importGpxFile(arguments.next().value_or("")));
    std::printf("%s\n", document.dump(2).c_str());
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
