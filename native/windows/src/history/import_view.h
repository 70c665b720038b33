#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace pvw {

enum class ImportState { Idle, Running, Done };

// How far the import of a ride history is, and what it brought.
struct ImportView {
  ImportState state = ImportState::Idle;
  std::int32_t filesDone = 0, filesTotal = 0, ridesSoFar = 0;
  std::string file;  // being read
  std::int32_t imported = 0, alreadyInLog = 0, leftOutTotal = 0, failureCount = 0, filesRead = 0;
  double seconds = 0;
  bool cancelled = false;
  std::vector<std::pair<std::string, std::int32_t>> leftOutReasons;  // the most frequent first
  std::vector<std::pair<std::string, std::string>> failures;         // file and message
  std::vector<std::string> notes;
  std::int32_t rideCount = 0;  // imported rides on this PC
  double bytesOnDisk = 0;
  std::string message;
};

}  // namespace pvw
