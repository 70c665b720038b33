#pragma once
#include <optional>
#include <span>
#include <vector>

#include "pv/base/file.h"
#include "pv/training/ride_metrics.h"

// The samples of an imported ride, packed: on this PC and in the rider's account. Tenths of seconds and
// metres, hundredths of m/s, whole watts and beats.
namespace pv::rideimport {

// To what a stream holds: figures from the file are then those from its stream.
void roundSamples(std::vector<RideSample>& samples);
Bytes encodeSampleStream(const std::vector<RideSample>& samples);
std::optional<std::vector<RideSample>> decodeSampleStream(std::span<const unsigned char> stream);

}  // namespace pv::rideimport
