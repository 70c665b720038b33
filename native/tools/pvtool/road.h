#pragma once
#include <memory>
#include <optional>
#include <string>

#include "pv/base/json.h"
#include "pv/route/gpx_import.h"
#include "pv/route/package_road.h"

namespace pv {
struct Pack;
}

// What a command means by ROAD: a package, a world's folder, a route document or a GPX file.
struct Road {
  pv::Json document;               // the route document; null when a package has none
  std::shared_ptr<pv::Pack> pack;  // null for a document alone
  pv::PackageRoad road;
  std::optional<pv::ImportedRoute> imported;  // of a GPX file
};

// The path of a package in a world's folder: of the pass in which packages of its kind are opened
// (packageTier). Both throw std::runtime_error with the reason.
std::string packageInFolder(const std::string& folder, int pass = 0);
Road openRoad(const std::string& path);
pv::ImportedRoute importGpxFile(const std::string& path);
